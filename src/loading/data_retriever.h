// Fetches what one computation of a view shows: from the links of the view down to placed bodies.
//
// Make one, call RetrieveData, and read what it found; it lives no longer than the computation.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "interfaces/view_links.h"
#include "interfaces/view_request.h"
#include "links/link_table.h"
#include "loading/detail_extent.h"
#include "loading/element_filter.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/links.h"
#include "platform/geometry/topology.h"
#include "platform/products/filters.h"
#include "preprocessing/document_instance.h"
#include "preprocessing/selective_loading.h"

// What the view, its style and the user ask of one body.
struct BodyOptions {
  bool notProjected = false, uncutInSections = false, hiddenLines = false, hiddenLinesSet = false;
};

// How operators and hidden lines treat a body.
struct BodyModes {
  int uncutInSections = 0;  // 0 cut, 1 or 2 not
  bool skipsBreakouts = false, skipsScrewNut = false;
  int hiddenLines = VekDrwNoHiddenLines;  // VekDrwHiddenLines
};

class VekDrwGenDataRetriever : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwGenDataRetriever)
 public:
  using Path = VekListValVekIPrdObject_var;
  using Requests = VekListValVekIDftGenRequestWithMatrix_var;

  // The context is copied. `filterMask`: which kinds of operators may leave something out of the view, as
  // VekDrwFilter::Mask; what they do is not loaded any further.
  VekDrwGenDataRetriever(VekIDftGenViewLinks* links, const VekDftGenContext& context, int filterMask = 0);
  ~VekDrwGenDataRetriever() override;

  // S_OK also when some sources could not be read. E_FAIL without links, E_UNEXPECTED without reference
  // element.
  HRESULT RetrieveData();
  // After a retrieval of representations: the exact bodies of the same places. Who needs both looks for the
  // places only once.
  DocumentInstances RetrieveExactBodies();

  // ---- What was found
  // The caller owns the instances from then on. Polyhedral content of older models goes with the parts.
  DocumentInstances TakePartInstances();
  DocumentInstances TakeModelInstances();
  // Of everything; incomplete when filtered elements are missing in it.
  const VekMathBox& GetBoundingBox(bool* incomplete = nullptr) const;
  // All bodies, placed.
  std::vector<VekDftGenResult> GetBodyResults() const;
  // To be asked for symbolic representations.
  const Requests& GetRequestsWithMatrix() const { return requestsWithMatrix_; }
  bool HasNoPublicRequest() const { return publicRequests_.empty(); }
  // Names of the representations whose file cannot be found, and of those whose mesh is damaged, each once.
  const VekListValVekUnicodeString& GetMissing() const { return missing_; }
  const VekListValVekUnicodeString& GetUnreadable() const { return unreadable_; }
  // Names of linked products that the view leaves out: it shows what stands in one root.
  const VekListValVekUnicodeString& GetElsewhere() const { return elsewhere_; }
  static void PrepareModelsForBoolean(const std::vector<VekDocumentInstance*>& instances);
  // The link may be null. S_FALSE without a view.
  HRESULT GetBodyGenerationOptions(VekBaseUnknown* object, Path path, VekIDftLinkableObject* link,
                                   BodyOptions& options);

  // ---- Instead of RetrieveData
  // What the view would show, as it is displayed in 3D, for its preview. The representation is the caller's;
  // S_FALSE when it has no extent.
  HRESULT RetrieveVisuAndBbox(Vek3DBagRep** rep, VekMathBox& box);
  HRESULT ComputeListOfResultRepresentations(const Requests& requests,
                                             VekListValVekIDftLinkableObject_var& out);

 private:
  using Request = VekIDftGenRequestWithMatrix;
  using Node = VekIDftGenUpdateBufferNode;

  // How far the 3D data of this retrieval must be loaded.
  enum class Need { Visualisation = 1, Geometry = 2, Everything = 3 };
  // Reasons for needing more than geometry.
  struct Needs {
    bool unfolded = false, threads = false, filledFaces = false, patterns = false;
  };
  // Where the requests begin. The request is null when the link leads to none.
  struct Entry {
    VekIDftGenRequestWithMatrix_var request;
    VekDftGenContext_var context;
  };
  // A request and what is below it, as far as somebody went.
  struct Scanned {
    VekIDftGenRequestWithMatrix_var request;
    VekDftGenContext_var context;  // that of its place
    VekIDftGenUpdateBufferNode_var node;
    std::optional<std::vector<Scanned>> below;
  };
  struct SwitchCounts {
    int conditions = 0, unknown = 0, toMode[4] = {};
  };

  // ---- Construction
  void CheckContext() const;
  void ReadRootProduct();
  VekListValVekIWSPPVSResult_var ListFilterResults();
  void RefuseFailedFilter() const;
  void ReadView();
  void ReadWantedDimensions();

  // ---- Loading: which requests there are, which of them the view can show at all, and how far they are
  // loaded
  HRESULT LoadNodes(Need need, bool seeksMultiFilter);
  Need ChooseNeed();
  HRESULT LoadData(Need need);
  bool UsesFilter(Need need) const;
  bool IsBeyondDetail(VekBaseUnknown* object, const VekDftGenContext& context);
  bool ScanLinks(bool seeksMultiFilter);
  std::vector<Entry> EnterLinks(bool seeksMultiFilter);
  Entry EnterLink(VekIDftLinkableObject* link);
  VekIPrdObject_var FindReferenceProduct();
  VekBaseUnknown_var FindMultiFilterRequest();
  VekIDftGenRequestWithMatrix_var CreateRequest(VekBaseUnknown* object, const Path& path,
                                                const VekMathTransformation* placement, bool isTool);
  HRESULT PrepareSelectiveLoading(Request* request, Request* parent, VekDftGenContext* context,
                                  Node* parentNode, std::vector<Scanned>& level);
  HRESULT FilterBufferedNodes();
  HRESULT AddToFilter(VekDrwSelectiveLoadingCondition& condition, const VekDrwSelectiveLoadingItem& item);
  // How many elements lie fully inside the view.
  int ReadFilter(double tolerance);
  int GetNodeFilterStatus(Node* node);
  SwitchCounts CountLoadingModeSwitches(Need need);
  HRESULT SwitchByNeed(Need need, const SwitchCounts& counts);
  HRESULT SwitchLoadingModes(int target, bool strict);
  bool IsToBeSwitched(const VekDrwSelectiveLoadingCondition& condition, int target, bool strict) const;
  bool NeedsSwitch(int wanted, int current) const;

  // ---- Requests
  bool UsesStyle();
  HRESULT SetStyleAccessOfContext(VekBaseUnknown* object, VekDftGenContext* context);
  VekDftGenContext_var CreateChildContext(VekBaseUnknown* object, const VekDftGenContext& context);
  HRESULT RecurseRequests(Request* request, VekDftGenContext* context, Node* node,
                          VekDrwSelectiveLoadingItem& item);
  void GenerateItems();
  void ExcludeItems();
  void PreparePictures() const;
  void NoteIfElsewhere(VekIDftLinkableObject& link);
  void NoteIfMissing(VekBaseUnknown* object);
  static void NoteName(VekBaseUnknown* representation, VekListValVekUnicodeString& names);
  void AskClientApplications();
  VekIDftGenUpdateBufferNode_var GetNodeOfRequest(Request* request, Node* parent);
  VekIDftGenUpdateBufferNode_var GetNodeOfPath(const Path& path, Node* parent);
  void DumpRequest(Request* request);

  // ---- Results
  void RetrieveResults(VekDftGenContext* context, Node* node);
  void RetrieveResultsOfRequest(VekDftGenContext* context, Node* node, Request* request);
  template <class Result>
  HRESULT AddResults(VekDftGenContext* context, Node* node, Request* request,
                     const VekListVal<VekHandle<Result>>& results, bool temporary);
  template <class Result>
  std::shared_ptr<VekDrwSolStruct> CreateRecord(VekDftGenContext* context, Node* node, Request* request,
                                                Result* result, bool isModel, bool temporary);
  // From the view, by the user.
  bool IsDiscarded(Node* node, VekBaseUnknown* body);
  void MarkView(VekDftGenResultInternals& result);
  template <class Result>
  std::shared_ptr<VekDrwSolStruct> CreateShownRecord(Result& result, VekMathTransformation placement,
                                                     bool isModel);
  std::shared_ptr<VekDrwSolStruct> CreateBodyRecord(VekBody* body, const VekMathTransformation& placement,
                                                    bool wiresAsked, bool pointsAsked, bool hasFilledFaces);
  std::shared_ptr<VekDrwSolStruct> CreateModelRecord(VekBody* element,
                                                     const VekMathTransformation& placement);
  std::shared_ptr<VekDrwSolStruct> CreatePolyRecord(VekPolyBody* body, const VekMathTransformation& placement,
                                                    bool isModel, bool wiresAsked, bool pointsAsked);
  HRESULT AddLightResults(VekDftGenContext* context, Node* node, Request* request,
                          const VekListValVekIDftGenLightResult_var& results);
  std::unique_ptr<VekDocumentInstance> CreateInstance(VekBaseUnknown* object, Node* node, bool isModel,
                                                      const VekMathTransformation& placement);
  BodyModes GetNodeGenerationModes(Node* node) const;
  BodyModes GetGenerationModes(Node* node, Request* request, int cutMode, int hiddenLineMode) const;
  unsigned FlagsOf(const BodyModes& modes, Node* node) const;
  template <class Result>
  void SetTreatment(VekDrwSolStruct& record, Result& result, Node* node, Request* request) const;
  static void SetGenerationInfo(VekDrwSolStruct& record, Request* request,
                                VekIDftGenApplicativeInfoContainer* ofResult);
  bool GetRepBox(VekRep* rep, VekMathBox& box);
  static bool IsInBackground(Node* node);

  // ---- Preview and representations
  HRESULT RetrieveVisuAndBbox(const Scanned& scanned, Vek3DBagRep& bag, VekMathBox& box);
  std::vector<Scanned> ScanBelow(const Scanned& scanned);
  void ShowLightResults(const VekListValVekIDftGenLightResult_var& results, const VekDftGenContext& context,
                        Vek3DBagRep& bag, VekMathBox& box);
  HRESULT RecurseAndListRepresentations(Request* request, Request* parent, VekDftGenContext* context,
                                        Node* parentNode, VekListValVekIDftLinkableObject_var& out);

  VekIDftGenViewLinks_var links_;
  VekDftGenContext_var context_;
  int filterMask_;
  VekListValVekIDftLinkableObject_var linkedObjects_;  // where the computation enters the 3D model
  VekIPrdObject_var rootProduct_;
  VekIPLMState_var scene_;
  VekIWSPPVS_var failedFilter_;  // among those that the view shows
  VekIDftGenRequestFactory_var requestFactory_;

  VekIView_var view_;
  VekIGenerSpec_var parameters_;
  ViewRequest request_;
  VekIHlrView_var feature_;
  VekLinkTable<std::vector<VekBody_var>> discarded_;  // bodies, by their place
  int representationMode_ = VekDftExact;
  bool visualPropertiesFrom3D_ = false;
  bool isMultiFiltered_ = false, isFrom2DLayout_ = false, showsSelection_ = false;
  std::optional<bool> usesStyle_;  // every request asks for it
  bool boxHoldsFiltered_ = false;  // filtered elements count in the box
  bool acceptsPoints_ = false, acceptsWires_ = false;
  Needs needs_;

  VekIDftGenUpdateBufferTree_var tree_;
  std::vector<Scanned> scanned_;
  std::set<VekBaseUnknown_var> shownWhole_;  // objects of requests below which nothing else is to be seen
  std::vector<VekDrwSelectiveLoadingItem> items_;
  RepLoadingModes loadingModes_;
  std::unique_ptr<VekDrwFilter> filter_;
  std::unique_ptr<DetailExtent> detailExtent_;  // null where more counts than what it keeps
  int depth_ = 0;                               // of requests below requests, for traces

  // The box of a turned body is too large. It is only measured where that matters.
  struct TurnedBody {
    VekBody_var body;
    VekMathTransformation placement;
    VekMathBox box;
  };
  void AddTurnedBodies();

  VekMathBox box_;
  std::vector<TurnedBody> turnedBodies_;
  bool boxIsIncomplete_ = false;
  DocumentInstances instances_;
  std::vector<VekIDftPublicGenRequest_var> publicRequests_;  // that made geometry for this computation only
  Requests requestsWithMatrix_;
  VekListValVekUnicodeString missing_, unreadable_, elsewhere_;
  VekHandle<VekSupport> boxSupport_;
  VekHandle<Vek3DBoundingBoxRender> boxRender_;
};
VEK_HANDLES(VekDrwGenDataRetriever);
