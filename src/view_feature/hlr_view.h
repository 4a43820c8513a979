// The generation feature of a view, as everybody else knows it. It checks what it is given and hands it on to
// the objects below: what the last update produced, and what the next one needs.
//
// Everything lasting stands in attributes. What the objects keep besides are caches, which an update, undo or
// redo drops and the next reader fills again.
#pragma once

#include <optional>

#include "interfaces/view_feature.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "view_feature/external_links.h"
#include "view_feature/followed_style.h"
#include "view_feature/pattern_tables.h"
#include "view_feature/placements.h"
#include "view_feature/properties_from_3d.h"
#include "view_feature/provenance_index.h"
#include "view_feature/result_lists.h"
#include "view_feature/subscriptions.h"
#include "view_feature/up_to_date.h"
#include "view_feature/update_bracket.h"
#include "view_feature/update_errors.h"
#include "view_feature/update_status.h"
#include "view_feature/view_extent.h"

// Joins the many interfaces of the generation feature to a handful of member objects, each with
// one concern. Generation calls the Add and Store methods between BeginUpdate and EndUpdate; lists
// and searches read the same objects afterwards. Most inline methods only forward, and those
// defined elsewhere combine several members or must keep an order between them. A new cache has to
// be dropped in RemovePrivateData as well, or it would outlive an undo.
class VekHlrView : public VekSpecObjectExt,
                   public VekIHlrView,
                   public VekIHlrViewLists,
                   public VekIDftGenHlrViewInternal,
                   public VekIDftGenUpdateErrorLog,
                   public VekIDrwSubscriber,
                   public VekIDrwUndoRedo {
  VEK_COMPONENT(VekHlrView, VekSpecObjectExt)
 public:
  VekHlrView();
  ~VekHlrView() override;

  // ---- The feature's life
  void remove(int mode = 0) override;
  void Remove(const VekBaseUnknown_var& child, int mode = 0) override;
  // Pairs with RemoveConnection, which ends the same subscriptions.
  HRESULT DoConnection() override {
    subscriptions_.Begin(GetImpl(0));
    return S_OK;
  }
  HRESULT RemoveConnection() override;
  // Answers 1 whether or not subscriptions_ has begun. Code that tests a subscriber before ending
  // its connection, as Remove does with its children, therefore goes on to call RemoveConnection.
  int IsConnected() override { return 1; }
  // The interface demands this method, but an event that arrives this way changes nothing in the
  // feature.
  void OnEventCalled(const VekUnicodeString&, void*, VekNotification*, void*, int) override {}
  void AfterUndoRedo() override;
  HRESULT RemoveGVS() override {
    style_.Remove();
    return S_OK;
  }
  // Must leave the stored result alone: it also runs after undo and redo, when the attributes have
  // just come back.
  void RemovePrivateData() override;

  // ---- Update
  int Update(const VekBaseUnknown_var& context = nullptr) override;
  int Build() override;
  bool IsUpToDate(const VekBaseUnknown_var& context = nullptr) override;
  void SetUpToDate(bool upToDate) override;
  bool IsHlrViewUpToDate() override { return IsUpToDate(nullptr); }
  // During post-processing the drawing counts as current without a test, the same exception that
  // SearchListDrawItem makes for raster results.
  bool Is2DRepUpToDate() override { return status_.IsPostProcessing() || IsHlrViewUpToDate(); }
  // Puts an answer in place of a tested one. It takes the values that SetUpToDate passes on, and
  // holds at the latest until the answer is forgotten, as UpdateLigth and the two StatusCache
  // methods do.
  HRESULT ForceUTDSt(int status) override {
    status_.SetAnswer(status);
    return S_OK;
  }
  HRESULT InitStatusCache() override;
  HRESULT ReleaseStatusCache() override;
  // This attribute is separate from status_: setting it does not change what IsUpToDate or
  // Updating answer.
  int GetUpdateStatus() override { return Fields().GetInteger("UpdateStatus"); }
  void SetUpdateStatus(int status) override { Fields().SetInteger("UpdateStatus", status); }
  HRESULT BeginUpdate() override;
  HRESULT EndUpdate() override;
  // True between BeginUpdate and EndUpdate. AddError and GetGPSName depend on it.
  bool Updating() override { return status_.IsUpdating(); }
  HRESULT UpdateLigth() override;
  // Removes the generated geometry itself, while RemovePrivateData drops only what was derived
  // from it.
  void ClearResult(int mode) override;
  bool AreTSEqual() { return AreStampsEqual(GetImpl(0)); }
  // Where this is false, Update does not run the operators and an unreadable raster does not make
  // the view out of date.
  bool AllowUpdate() { return IsUpdateAllowed(GetImpl(0)); }
  // Needs EndPostProcessing afterwards. Until then raster searches answer without testing whether
  // the view is up to date.
  HRESULT StartPostProcessing() override {
    status_.SetPostProcessing(true);
    return S_OK;
  }
  HRESULT EndPostProcessing() override {
    status_.SetPostProcessing(false);
    return S_OK;
  }
  int GetConfigUpdate() override;
  void ComputeEncombrancy2D() override { extent_.ComputeBox2D(); }

  // ---- Errors of the running update
  HRESULT AddError(VekDrwViewUpdateError* error) override;
  // Tells a caller beforehand whether AddError would keep an error or answer S_FALSE.
  bool IsLogActive() override { return Updating(); }
  // Counts the errors gathered in memory, not those kept in the attributes.
  int GetNbError() override { return errors_.Size(); }
  VekDrwViewError* GetPossibleGenerationError() override;
  HRESULT GetPossibleGenerationErrors(VekListPtr<VekDrwViewError>& errors, int& lost) override;
  // The mere presence of the attribute means failure, whatever it holds. BeginUpdate removes it,
  // so the answer is false again once a new update starts.
  bool GetPossibleGenerationErrorStatus() override { return Fields().Has(kFailure); }

  // ---- Boxes and settings
  void SetBox2D(VekDraftingBox2D* box) override { extent_.SetBox2D(box); }
  void SetBox3D(VekDraftingBox3D* box) override { extent_.SetBox3D(box); }
  // Kept apart from the box of SetBox3D; each has its own getter.
  void SetBox3DResult(VekDraftingBox3D* box) override { extent_.SetResultBox3D(box); }
  HRESULT GetBox3DResult(VekMathBox* box) override { return extent_.GetResultBox3D(box); }
  HRESULT GetBox2D(VekMathBox2D* box) override;
  // Gives a new box that the caller must delete. The overload with an argument calls this one,
  // copies the values and deletes the box itself.
  VekDraftingBox2D* GetBox2D() override { return extent_.GetBox2D(); }
  HRESULT GetBox3D(VekMathBox* box) override;
  // The same ownership as for the 2D box: the caller deletes what it gets.
  VekDraftingBox3D* GetBox3D() override { return extent_.GetBox3D(); }
  HRESULT GetGPSName(VekUnicodeString* name) override;
  HRESULT SetGPSName(const VekUnicodeString* name, unsigned char = 0) override;
  HRESULT GetVersionStreamHpt(int& version) override;
  HRESULT SetVersionStreamHpt(int version) override;
  HRESULT GetGenShapeOVPmode(int& mode) override;
  HRESULT SetGenShapeOVPmode(int mode);
  bool GetGenShapesOnBodiesMode() override;
  HRESULT SetGenerateGeometryFrom2DLView(unsigned char generate) override;
  HRESULT GetGenerateGeometryFrom2DLView(unsigned char& generate) override;
  HRESULT MarkWithIdentifier(int identifier) override;
  HRESULT GetMarkedIdentifier(int& identifier) override;
  // Anything but 0 marks the removals that follow as the program's own. Update and ClearResult set
  // the flag themselves and leave it at 0, so a value set before them has to be set again.
  void SetNoUserEvent(int flag) override { noUserEvent_ = flag; }
  HRESULT Get3DMgt(const IID& iid, void** manager) override;
  HRESULT GetViewLinks(VekIDftGenViewLinks** links) override;
  // Fails for a view without a container; ProvenanceInfos() then works with an empty list.
  HRESULT GetApplicativeInfoMgr(VekIDftGenApplicativeInfoMgr** manager) override;

  // ---- Result lists
  void AddDrawItem(const VekIDrawItem_var& item) override;
  void AddOccludedDrawItem(const VekIDrawItem_var& item) override {
    if (!item) return;
    results_.AddOccluded(item);
    // The index of occluded items was made without the new one, so it is dropped and the next
    // search for occluded items starts from the current list.
    provenance_.ForgetOccluded();
  }
  HRESULT PersistOccludedDrawItem(const VekIDrawItem_var& item) override;
  void AddDrawShape(const VekIDrawShape_var& shape, VekIDftLinkableObject* object,
                    unsigned char noTableSearch) override;
  // The stabilizers kept here are what GetHRVStabilizerList gives back, for the whole view or for
  // one product.
  HRESULT AddHRVStabilizer(VekIDftHRVStabilizer* stabilizer) override {
    return results_.AddStabilizer(stabilizer);
  }
  // Goes through a search before adding, as AddProduct and AddExternalSpec do, so a caller must
  // not count on getting a feature of its own.
  VekISpecObject_var AddTransfo(VekMathTransformation& transformation) override {
    return placements_.FindOrAdd(transformation);
  }
  VekISpecObject_var AddProduct(VekIDftLinkableObject* product) override {
    return links_.FindOrAddProduct(product);
  }
  VekISpecObject_var AddExternalSpec(VekIDftLinkableObject* feature) override {
    return links_.FindOrAddFeature(feature);
  }
  HRESULT AddInternally_used_objects(VekISpecObject* feature, unsigned char replace) override {
    return AddUsedObject(GetImpl(0), feature, replace != 0);
  }
  Items GetDrawItemList() override { return results_.GetItems(); }
  Items GetOccludedDrawItemList() override { return results_.GetOccluded(); }
  VekIHlrView::Objects GetShapeList() override { return results_.GetShapes(); }
  VekIHlrView::Objects GetShapeListFromTag(int tag) override { return results_.GetShapesOfTag(tag); }
  // Pictures have no list of their own; they are picked by interface name from the objects that
  // are neither items nor shapes.
  VekIHlrView::Objects GetImageList() override { return results_.GetOthers(VekIDrwPicture::ClassName()); }
  Vek2DRep* GetImageRep() override {
    VekIDrwPrintedPictures_var pictures = GetImpl(0);
    // Null when the feature does not answer the picture interface, so callers must test the
    // result.
    return pictures ? pictures->BuildPictures() : nullptr;
  }
  // A yes or no in the form of an HRESULT. S_OK is 0, so it has to be tested with SUCCEEDED and
  // not as a truth value.
  HRESULT IsAResultHRV() override { return results_.IsRaster() ? S_OK : E_FAIL; }
  bool IsEmpty() override { return results_.IsEmpty(); }
  HRESULT GetHRVStabilizerList(VekIUnknownList** stabilizers) override;
  HRESULT GetHRVStabilizerListFromProduct(VekIUnknownList** stabilizers, VekIProduct* product) override;
  HRESULT GetListOfSeenRepInstances(VekListValVekIDftLinkableObject_var& instances) override;
  bool IsSeen(VekIDftLinkableObject* place) override { return links_.Has(place); }
  HRESULT GetListOfSeenProduct(VekIHlrView::Objects& products) override;
  // Counts the same links that IsSeen looks through. When it is 0, GetListOfSeenProduct fails.
  int GetNbSeenRepInstances() override { return links_.Size(); }

  // ---- Provenance tables
  HRESULT StoreRepInstanceProvenanceAssoc(VekIDrawItem* item) override {
    // Each Store method writes to the table of one Source, and the Remove method of the same name
    // must use that Source too. An item stored under kInstance, for example, is not touched by a
    // removal under kFeature.
    return provenance_.Add(Source::kInstance, item);
  }
  // Here the caller names the geometry; the overload with the item alone leaves it to provenance_
  // to find the geometry.
  HRESULT StorePersistentGeomProvenanceAssoc(VekGeometry* geometry, VekIDrawItem* item) override {
    return provenance_.Add(Source::kPersistentGeometry, geometry, item);
  }
  HRESULT StorePersistentGeomProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Add(Source::kPersistentGeometry, item);
  }
  // Temporary geometry has a table of its own, so it can be stored and removed without touching
  // the persistent one.
  HRESULT StoreTemporaryGeomProvenanceAssoc(VekGeometry* geometry, VekIDrawItem* item) override {
    return provenance_.Add(Source::kTemporaryGeometry, geometry, item);
  }
  HRESULT StoreTemporaryGeomProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Add(Source::kTemporaryGeometry, item);
  }
  HRESULT StorePersistentBodyProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Add(Source::kPersistentBody, item);
  }
  HRESULT StoreTemporaryBodyProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Add(Source::kTemporaryBody, item);
  }
  HRESULT StoreFeatureProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Add(Source::kFeature, item);
  }
  // These take an item out of one table. When an item is deleted for good, RemoveItem takes it out
  // of all of them at once.
  HRESULT RemoveRepInstanceProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Remove(Source::kInstance, item);
  }
  HRESULT RemovePersistentGeomProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Remove(Source::kPersistentGeometry, item);
  }
  HRESULT RemoveTemporaryGeomProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Remove(Source::kTemporaryGeometry, item);
  }
  HRESULT RemovePersistentBodyProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Remove(Source::kPersistentBody, item);
  }
  HRESULT RemoveTemporaryBodyProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Remove(Source::kTemporaryBody, item);
  }
  HRESULT RemoveFeatureProvenanceAssoc(VekIDrawItem* item) override {
    return provenance_.Remove(Source::kFeature, item);
  }
  // Also drops the properties found so far, since these are looked up through the provenance
  // tables.
  HRESULT RemoveHashTable(int all) override;
  // S_FALSE when they are there already.
  HRESULT _InitializeZulProvenanceBuffers() { return provenance_.BuildGeometry(); }
  // True while the geometry tables are being built.
  bool ColorBuffering() const { return provenance_.IsBuilding(); }
  HRESULT GetProvenanceBySpecObject(const VekISpecObject_var& feature,
                                    VekIDftGenProvenanceInfoInternal_var& info) override;
  // Reads the informations from their container on first use, so even this question can fill the
  // cache.
  HRESULT GetAllProvenanceInfo(VekListValVekIDftGenProvenanceInfoInternal_var& infos) override;

  // ---- Searches
  void InitSearch(int = 0) override;
  // The definition uses the element alone; neither the second argument nor the context narrows the
  // result.
  Items SearchListDrawItemFromFBRep(const VekBaseUnknown_var& element, const VekBaseUnknown_var&,
                                    const VekBaseUnknown_var& context) override;
  Items SearchListDrawItemFromFace(const VekFace_var& face, const VekIProduct_var& product) override;
  Items SearchListDrawItemFromEdge(const VekEdge_var& edge, const VekIProduct_var& product) override;
  Items SearchListDrawItemFromVertex(const VekVertex_var& vertex, const VekIProduct_var& product) override;
  // There is no search by product alone. Null is also how the other searches that return a pointer
  // say that nothing was found.
  Items* SearchListDrawItemFromProduct(const VekIProduct_var& product) override { return nullptr; }
  Items* SearchListDrawItemFromThreadStabilizer(const VekISpecObject_var& stabilizer) override;
  // The caller deletes the list; null means no items.
  Items* SearchListDrawItemFromFeature(const VekISpecObject_var& feature) override;
  // The geometries may be null if a context is given, and the context may be empty if geometries
  // are given.
  Items SearchListDrawItem(VekListPtrVekGeometry* geometries,
                           const VekIDftLinkableObject_var& context) override;
  Items SearchListDrawItemFromBody(const VekBody_var& body,
                                   const VekIDftLinkableObject_var& context) override;
  // The searches for occluded items override nothing, so callers need the class itself and not one
  // of its interfaces.
  Items SearchListOccludedDrawItem(VekGeometry* geometry, const VekIDftLinkableObject_var& context);
  Items SearchListOccludedAndVisibleDrawItem(VekGeometry* geometry, const VekIDftLinkableObject_var& context);
  Items SearchListOccludedDrawItemFromFeature(const VekISpecObject_var& feature,
                                              const VekIDftLinkableObject_var& context);

  // ---- Visual properties from 3D
  HRESULT UpdateProdTableWithProductVP(const VekIDftLinkableObject_var& representation,
                                       VekVisPropertiesValues* values) override {
    return properties_.KeepProduct(representation, values);
  }
  // Whether the style is followed is settled here, before the first FindPropertyFrom3DGeom.
  // ReleaseColorTable ends the period.
  HRESULT InitColorTable() override { return properties_.Decide(style_.IsFollowed()); }
  HRESULT ReleaseColorTable() override {
    properties_.Release();
    return S_OK;
  }
  HRESULT FindPropertyFrom3DGeom(VekCell* cell, const VekBody_var& body,
                                 const VekIDftLinkableObject_var& representation, VekVisPropertyType type,
                                 VekVisPropertiesValues& values) override {
    return properties_.Find(cell, body, representation, type, values);
  }
  // Goes directly to the properties of the product and takes no body, unlike
  // FindPropertyFrom3DGeom.
  HRESULT InternalFindPropertyFromProduct(VekCell* cell, const VekIDftLinkableObject_var& representation,
                                          VekVisPropertyType type, VekVisPropertiesValues& values) {
    return properties_.FindOfProduct(cell, representation, type, values);
  }

 private:
  static constexpr char kFailure[] = "DrwViewErrorCatalog";  // why the last update failed
  // Made anew on each call from the feature itself, so no access object has to be kept valid or
  // reset.
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // The father in the feature tree. It can be empty, so users test the interface they get from it
  // before calling it.
  VekISpecObject_var View() { return VekSpecObjectExt::GetFather(); }
  void RemoveItem(const VekIDrawItem_var& item, int mode);
  // Refers into the optional below, so the reference must not be used after RemovePrivateData has
  // reset it.
  VekListValVekIDftGenProvenanceInfoInternal_var& ProvenanceInfos();

  // The order of these members matters, since they are constructed from top to bottom and
  // destroyed in reverse. provenance_ and extent_ take results_, and properties_ takes
  // provenance_, so each must stand below what it uses.
  ResultLists results_{*this};
  Placements placements_{*this};
  ExternalLinks links_{*this};
  ProvenanceIndex provenance_{results_};
  PropertiesFrom3D properties_{*this, provenance_};
  ViewExtent extent_{*this, results_};
  FollowedStyle style_{*this};
  UpdateStatus status_;
  UpdateBracket bracket_;
  UpdateErrors errors_;
  Subscriptions subscriptions_;

  std::optional<VekListValVekIDftGenProvenanceInfoInternal_var> provenanceInfos_;  // once somebody asks
  // 0 when the view has no mark.
  int markedIdentifier_ = 0;
  // Not 0 while the program itself removes items, as in Update and ClearResult.
  int noUserEvent_ = 0;
  int configUpdate_ = -1;  // until somebody asks
};
