// Threads as their 3D sources describe them. Before hidden lines are removed they become bodies and symbols.
#pragma once

#include "dressup/symbolic_rep.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/links.h"
#include "platform/geometry/topology.h"

// Threads are never relimited.
class ThreadRep : public VekDrwSRImpl, public VekIDftGenSRThreadBase {
 public:
  HRESULT SetRelimitation(int, const VekDftListOfOperatorType*) override { return E_NOTIMPL; }
};

class VekDrwSRThreadImpl : public ThreadRep, public VekIDftGenSRThread {
  VEK_COMPONENT(VekDrwSRThreadImpl, VekDrwSRImpl)
 public:
  // It becomes a body: there is nothing to draw.
  HRESULT StoreInView(VekIUnknownList*, Objects*) override { return S_OK; }
  HRESULT CreateInView(VekIUnknownList*, Objects*) override { return S_OK; }
  HRESULT GetThreadKind(IID* kind) override;

  HRESULT SetThreadObjects(VekBaseUnknown* thread, VekBaseUnknown* second, VekBaseUnknown* third) override;
  HRESULT GetThreadObject(VekBaseUnknown** thread) override;
  HRESULT GetSecondObject(VekBaseUnknown** second) override;
  HRESULT SetThreadMode(int mode) override {
    mode_ = mode;
    return S_OK;
  }
  HRESULT GetThreadMode(int* mode) override;
  HRESULT SetThreadPlacement(const VekDftGenThreadPlacement* placement, VekBaseUnknown* object,
                             const VekUnicodeString* name) override;
  HRESULT GetThreadPlacementAndQuery(VekDftGenThreadPlacement* placement, const IID& iid, void** out,
                                     VekUnicodeString* name) override;
  HRESULT SetQueryObject(VekBaseUnknown* object) override;
  HRESULT QueryOnQueryObject(const IID& iid, void** out) override;
  HRESULT SetFirstEdges(const VekListPtrVekEdge* edges) override { return Copy(firstEdges_, edges); }
  HRESULT GetFirstEdges(VekListPtrVekEdge** edges) override { return HandOutCopy(firstEdges_, edges); }
  HRESULT SetFaces(const VekListPtrVekFace* faces) override { return Copy(faces_, faces); }
  HRESULT GetFaces(VekListPtrVekFace** faces) override { return HandOutCopy(faces_, faces); }
  HRESULT SetAuxiliaryObject(VekBaseUnknown* object) override { return Keep(auxiliary_, object); }
  HRESULT GetAuxiliaryObject(VekBaseUnknown** object) override { return HandOut(auxiliary_, object); }
  HRESULT SetSecondEdges(const VekListPtrVekEdge* edges) override { return Copy(secondEdges_, edges); }
  HRESULT GetSecondEdges(VekListPtrVekEdge** edges) override { return HandOutCopy(secondEdges_, edges); }

 private:
  template <class List>
  static HRESULT Copy(std::optional<List>& member, const List* list) {
    if (!list) return E_FAIL;
    member = *list;
    return S_OK;
  }
  template <class List>
  static HRESULT HandOutCopy(const std::optional<List>& member, List** list) {
    if (!member || !list) return E_FAIL;
    *list = new List(*member);
    return S_OK;
  }

  VekBaseUnknown_var thread_, second_, third_, auxiliary_, placementObject_, queryObject_;
  std::optional<VekListPtrVekEdge> firstEdges_, secondEdges_;
  std::optional<VekListPtrVekFace> faces_;
  int mode_ = 1;
  VekUnicodeString placementName_;
  VekDftGenThreadPlacement placementOfThread_;
};

// A thread drawn as a symbol. Its bodies are temporary: they leave the part when others take their place, and
// when it dies. The lines stay the caller's, who keeps them as long as the update runs.
class VekDrwSRThread2DSymbolImpl : public ThreadRep, public VekIDftGenSRThread2DSymbol {
  VEK_COMPONENT(VekDrwSRThread2DSymbolImpl, VekDrwSRImpl)
 public:
  ~VekDrwSRThread2DSymbolImpl() override { Clean(); }
  HRESULT GetThreadKind(IID* kind) override;

  HRESULT SetSymbolBody(VekBody* body, const Faces* faces) override;
  HRESULT GetSymbolBody(VekBody** body, Faces** faces) override;
  HRESULT SetSymbolBodies(const Bodies* bodies, const Faces* faces) override;
  HRESULT GetSymbolBodies(Bodies** bodies, Faces** faces) override;
  HRESULT SetSymbol(const int* kind, const Faces* faces, const double* first, const double* second,
                    const Lines* lines) override;
  HRESULT GetSymbol(int* kind, Faces* faces, double* first, double* second, Lines* lines) override;
  HRESULT SetSymbolValues(const int* kind, const Faces* faces, const VekRawColldouble* first,
                          const VekRawColldouble* second, const Lines* lines) override;
  HRESULT GetSymbolValues(int* kind, Faces* faces, VekRawColldouble* first, VekRawColldouble* second,
                          Lines* lines) override;
  HRESULT SetQueryObject(VekBaseUnknown* object) override;
  HRESULT QueryOnQueryObject(const IID& iid, void** out) override;

  // Drops the bodies, and what a view drew of them when it is given, with the link that they were seen
  // through.
  HRESULT Clean(VekIHlrView* generated = nullptr, VekIDftLinkableObject* link = nullptr);
  // One for each face of the symbol: above 0 when nothing of it is visible.
  const VekRawCollint& GetFlags() const { return flags_; }
  void AppendFlags(const VekRawCollint& flags) { flags_.Append(flags); }

 private:
  static void RemoveBody(VekBody* body, VekIHlrView* generated, VekIDftLinkableObject* link);

  Faces bodyFaces_, faces_;
  VekListValVekBody bodies_;
  VekBody_var single_;
  Lines lines_;
  int kind_ = 1;
  double firstValue_ = 0, secondValue_ = 0;
  VekRawColldouble firstValues_, secondValues_;
  VekBaseUnknown_var queryObject_;
  VekRawCollint flags_;
};

// A thread seen from the top, to be drawn from its technological result.
class VekDrwSRThreadTopFromTRImpl : public ThreadRep, public VekIDftGenSRThreadTopFromTR {
  VEK_COMPONENT(VekDrwSRThreadTopFromTRImpl, VekDrwSRImpl)
 public:
  HRESULT GetThreadKind(IID* kind) override;
  HRESULT SetOriginObject(VekBaseUnknown* object) override;
  HRESULT QueryOnOrigin(const IID& iid, void** out) override;
  void SetDressUpTags(VekListPtr<VekDftGenDrsupTags>* tags) override;
  HRESULT SetOwnedArray(VekRawCollPV* array) override;
  // A thread that an earlier update made stays, and takes the place of a center line that the view drew.
  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;

 private:
  struct Drawn;
  VekBaseUnknown_var Reuse(Drawn& drawn);
  VekBaseUnknown_var ReuseThread(Drawn& drawn, VekIDrwThread& thread) const;
  VekBaseUnknown_var ReplaceCenterLine(Drawn& drawn, VekIDrwCenterLine& centerLine) const;
  bool IsSeenFromItsEnd(Drawn& drawn) const;

  VekListPtr<VekDftGenDrsupTags>* tags_ = nullptr;
  std::unique_ptr<VekRawCollPV> array_;
};

class VekDrwSRThreadTopImpl : public ThreadRep, public VekIDftGenSRThreadTop {
  VEK_COMPONENT(VekDrwSRThreadTopImpl, VekDrwSRImpl)
 public:
  HRESULT GetThreadKind(IID*) override { return E_NOTIMPL; }
};
