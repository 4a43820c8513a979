// Makes the symbolic representations that 3D sources fill for a view.
#include "dressup/annotation_duplicator.h"
#include "dressup/area_fill_rep.h"
#include "dressup/geometry_reps.h"
#include "dressup/line_reps.h"
#include "dressup/symbol_rep.h"
#include "dressup/text_rep.h"
#include "dressup/thread_reps.h"
#include "platform/drafting/generated_items.h"
#include "platform/features/services.h"

// A view from 3D annotations as a representation. It has an identity only: nobody can ask it for anything.
class VekDrwSRTPSViewImpl : public VekDrwSRImpl {
  VEK_COMPONENT(VekDrwSRTPSViewImpl, VekDrwSRImpl)
};
VEK_EXTENSION(VekDrwSRTPSViewImpl, VekStandalone, VekNull)

class VekDrwSRFactory : public VekIDftGenSRFactory {
  VEK_COMPONENT(VekDrwSRFactory)
 public:
  // The view comes from GetImpl(0) on each call; the class itself keeps no fields. A missing view,
  // a missing document and a failing query all end as E_FAIL, so the caller does not learn which
  // step broke.
  HRESULT QueryOnDocument(const IID& iid, void** out) override {
    if (!out) return E_INVALIDARG;
    VekILinkableObject_var view = GetImpl(0);
    VekDocument* document = view ? view->GetDocument() : nullptr;
    return document && SUCCEEDED(document->QueryInterface(iid, out)) ? S_OK : E_FAIL;
  }
  // Finds the container through the geometry of the first drawn item. A view that has drawn
  // nothing therefore gives E_FAIL, while an object that is no generated view gives E_NOINTERFACE.
  HRESULT GetGeometryContainer(VekBaseUnknown* view, VekBaseUnknown** container) override {
    if (!view || !container) return E_INVALIDARG;
    VekIHlrView_var generated = view;
    if (!generated) return E_NOINTERFACE;
    VekIHlrView::Items items = generated->GetDrawItemList();
    // Platform lists count from 1, so items[1] is the first item; an empty list must be ruled out
    // before it is read.
    VekPCurve* curve = items.Size() ? items[1]->GetGeom() : nullptr;
    VekGeoFactory* factory = curve ? curve->GetContainer() : nullptr;
    return factory ? VekBaseUnknown_var(factory).GiveTo(container) : E_FAIL;
  }

  // The methods from here on differ in the class that they name; the null check and the query are
  // left to Create.
  HRESULT CreateThreadSR(const IID& iid, void** out) override { return Create<VekDrwSRThreadImpl>(iid, out); }
  HRESULT CreateThreadTopSR(const IID& iid, void** out) override {
    return Create<VekDrwSRThreadTopImpl>(iid, out);
  }
  HRESULT CreateThreadTopFromTRSR(const IID& iid, void** out) override {
    return Create<VekDrwSRThreadTopFromTRImpl>(iid, out);
  }
  HRESULT CreateThread2DSymbolSR(const IID& iid, void** out) override {
    return Create<VekDrwSRThread2DSymbolImpl>(iid, out);
  }
  HRESULT CreateTPSViewSR(const IID& iid, void** out) override {
    return Create<VekDrwSRTPSViewImpl>(iid, out);
  }
  HRESULT CreateAreaFillSR(const IID& iid, void** out) override {
    return Create<VekDrwSRAreaFillImpl>(iid, out);
  }
  HRESULT CreateDressSR(const IID& iid, void** out) override { return Create<VekDrwSRDressImpl>(iid, out); }
  HRESULT CreateSymbolSR(const IID& iid, void** out) override { return Create<VekDrwSRSymbolImpl>(iid, out); }
  HRESULT Create2DGeometrySR(const IID& iid, void** out) override {
    return Create<VekDrwSR2DGeomImpl>(iid, out);
  }
  HRESULT CreateCenterLineSR(const IID& iid, void** out) override {
    return Create<VekDrwSRCenterLineImpl>(iid, out);
  }
  HRESULT CreateAxisLineWithProvSR(const IID& iid, void** out) override {
    return Create<VekDrwSRAxisLineWithProvImpl>(iid, out);
  }
  HRESULT CreateGeoReplTextSR(const IID& iid, void** out) override {
    return Create<VekDrwSRGeoReplTextImpl>(iid, out);
  }
  HRESULT CreateADSRDuplicator(const IID& iid, void** out) override {
    return Create<VekDrwADSRDuplicatorImpl>(iid, out);
  }

 private:
  // Makes a new object on each call and lets it out through the interface that iid names, so two
  // calls give two separate representations.
  template <class Representation>
  static HRESULT Create(const IID& iid, void** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    // *out was cleared before, so a class that does not answer iid leaves null there along with
    // the failure code.
    return VekBaseUnknown_var(new Representation)->QueryInterface(iid, out);
  }
};
VEK_EXTENSION(VekDrwSRFactory, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekDrwSRFactory, VekIDftGenSRFactory)
