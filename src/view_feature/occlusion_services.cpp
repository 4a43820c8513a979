// Edges that others cover, for client applications.
#include "interfaces/early_objects.h"
#include "platform/features/services.h"
#include "startup/switches.h"
#include "view_feature/hlr_view.h"

// Answers client applications about covered edges by passing their calls to the feature behind a
// view. FeatureOf turns the interface into a VekHlrView; where that yields null, the searches
// return an empty list and persisting returns E_FAIL. The type and the removal of an item need
// only the item itself, and whether detection is active is read from an attribute of the view. The
// class keeps no state between calls.
class VekDrwGenOcclusionToolBox : public VekIDftGenOcclusionServices {
  VEK_COMPONENT(VekDrwGenOcclusionToolBox)
 public:
  Items SearchListOccludedDrawItem(VekIHlrView* view, VekGeometry* geometry,
                                   const VekIDftLinkableObject_var& repInstance) override {
    VekHlrView* feature = FeatureOf(view);
    return feature ? feature->SearchListOccludedDrawItem(geometry, repInstance) : Items();
  }
  Items SearchListOccludedDrawItemFromFeature(VekIHlrView* view, const VekISpecObject_var& source,
                                              const VekIDftLinkableObject_var& repInstance) override {
    VekHlrView* feature = FeatureOf(view);
    return feature ? feature->SearchListOccludedDrawItemFromFeature(source, repInstance) : Items();
  }
  Items SearchListOccludedAndVisibleDrawItem(VekIHlrView* view, VekGeometry* geometry,
                                             const VekIDftLinkableObject_var& repInstance) override {
    VekHlrView* feature = FeatureOf(view);
    return feature ? feature->SearchListOccludedAndVisibleDrawItem(geometry, repInstance) : Items();
  }
  Items GetOccludedDrawItemList(VekIHlrView* view) override {
    VekHlrView* feature = FeatureOf(view);
    return feature ? feature->GetOccludedDrawItemList() : Items();
  }
  VekDftGenOcclusionType GetOcclusionType(VekIDrawItem* item) override {
    VekICoverableEdge_var edge = item;
    // An item that is not a coverable edge gets the type for no occlusion, not an error.
    return edge ? edge->GetOcclusionType() : VekDftNoOcclusionType;
  }

  HRESULT RemoveDrawItemFromView(VekIHlrView*, VekIDrawItem* item) override {
    // The switch keeps the item, yet the caller gets S_OK: success does not prove that the item is
    // gone.
    if (Switch::DRW_KeepOccludedGenItems) return S_OK;
    return VekDibProtectedServices::DeleteSpecAndConnection(item);
  }
  HRESULT PersistOccludedDrawItemInView(VekIHlrView* view, VekIDrawItem* item) override {
    VekHlrView* feature = FeatureOf(view);
    return feature && item ? feature->PersistOccludedDrawItem(item) : E_FAIL;
  }
  HRESULT IsHLROcclusionActive(VekIHlrView* view, unsigned char* active) override {
    constexpr char kWanted[] = "DrwForceHLROcclusionDetection";
    if (!active) return E_INVALIDARG;
    const VekFields fields(view);
    *active = fields.GetBoolean(kWanted, true);
    // The result tells whether the view has the attribute, not whether detection is on. Without
    // it, *active has been written all the same, from the default true, and E_FAIL is returned.
    return view && fields.Has(kWanted) ? S_OK : E_FAIL;
  }

 private:
  static VekHlrView* FeatureOf(VekIHlrView* view) {
    // The cast gives null for an implementation of another class, which callers treat like a
    // missing view.
    return view ? VekSysDynamicCast<VekHlrView>(view->GetImpl(1)) : nullptr;
  }
};
VEK_EXTENSION(VekDrwGenOcclusionToolBox, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwGenOcclusionToolBox, VekIDftGenOcclusionServices)
VEK_CREATES(VekDrwGenOcclusionToolBox)
