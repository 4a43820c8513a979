// Fetches what one computation of a view shows: from the links of the view down to placed bodies.
//
// Make one, call RetrieveData, and read what it found; it lives no longer than the computation. It hands the
// work on to the objects below, in the order in which they stand there.
#pragma once

#include "loading/body_options.h"
#include "loading/loading_pass.h"
#include "loading/result_recorder.h"

class VekDrwGenDataRetriever : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwGenDataRetriever)
 public:
  using Path = VekListValVekIPrdObject_var;
  using Requests = VekListValVekIDftGenRequestWithMatrix_var;

  // The context is copied. `filterMask`: which kinds of operators may leave something out of the view, as
  // VekDrwFilter::Mask; what they do is not loaded any further.
  VekDrwGenDataRetriever(VekIDftGenViewLinks* links, const VekDftGenContext& context, int filterMask = 0);

  // S_OK also when some sources could not be read. E_FAIL without links, E_UNEXPECTED without reference
  // element.
  HRESULT RetrieveData();
  // After a retrieval of representations: the exact bodies of the same places. Who needs both looks for the
  // places only once.
  DocumentInstances RetrieveExactBodies();

  // ---- What was found
  // The caller owns the instances from then on. Polyhedral content of older models goes with the parts.
  DocumentInstances TakePartInstances() { return results_.TakeParts(); }
  DocumentInstances TakeModelInstances() { return results_.TakeModels(); }
  // Of everything; incomplete when filtered elements are missing in it.
  const VekMathBox& GetBoundingBox(bool* incomplete = nullptr) const;
  // All bodies, placed.
  std::vector<VekDftGenResult> GetBodyResults() const;
  // To be asked for symbolic representations.
  const Requests& GetRequestsWithMatrix() const { return requestsWithMatrix_; }
  bool HasNoPublicRequest() const { return !results_.HasTemporaryGeometry(); }
  // Names of the representations whose file cannot be found, and of those whose mesh is damaged, each once.
  const VekListValVekUnicodeString& GetMissing() const { return missing_; }
  const VekListValVekUnicodeString& GetUnreadable() const { return results_.GetUnreadable(); }
  // Names of linked products that the view leaves out: it shows what stands in one root.
  const VekListValVekUnicodeString& GetElsewhere() const { return entries_.elsewhere; }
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
  void GenerateItems();
  void ExcludeItems();
  void PreparePictures();
  void NoteIfMissing(VekBaseUnknown* object);
  void AskClientApplications();
  void RecordResults();
  void RecordResults(VekIDftGenUpdateBufferNode& place, VekDftGenContext* context);

  ModelEntries entries_;
  RetrievedView view_;
  RequestTree requests_;
  ContentBox box_;
  LoadingPass loading_;
  ResultRecorder results_;
  Requests requestsWithMatrix_;
  VekListValVekUnicodeString missing_;
};
VEK_HANDLES(VekDrwGenDataRetriever);
