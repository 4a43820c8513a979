// Asks requests for their bodies or pictures, and keeps these as records in document instances.
#pragma once

#include <memory>
#include <vector>

#include "loading/body_treatment.h"
#include "loading/content_box.h"
#include "platform/drafting/generation_protocol.h"
#include "preprocessing/document_instance.h"

class ResultRecorder {
 public:
  using Request = VekIDftGenRequestWithMatrix;
  using Node = VekIDftGenUpdateBufferNode;

  // The factory is handed on to the requests. View and box must outlive the recorder.
  ResultRecorder(RetrievedView& view, VekIDftGenRequestFactory* factory, ContentBox& box)
      : view_(view), factory_(factory), box_(box) {}
  // Releases the geometry that was made for this computation only.
  ~ResultRecorder();
  ResultRecorder(const ResultRecorder&) = delete;

  // One context serves all requests: each sets its place anew.
  void Record(Request* request, Node& place, VekDftGenContext* context);

  const DocumentInstances& GetInstances() const { return instances_; }
  // They are the caller's from then on. Polyhedral content of older models goes with the parts.
  DocumentInstances TakeParts();
  DocumentInstances TakeModels();
  bool HasTemporaryGeometry() const { return !temporary_.empty(); }
  // Names of the representations whose mesh is damaged, each once.
  const VekListValVekUnicodeString& GetUnreadable() const { return unreadable_; }

 private:
  template <class Result>
  bool AddResults(VekDftGenContext* context, Node& place, Request* request,
                  const VekListVal<VekHandle<Result>>& results, bool temporary);
  template <class Result>
  std::shared_ptr<VekDrwSolStruct> CreateRecord(VekDftGenContext* context, Node& place, Request* request,
                                                Result* result, bool isModel, bool temporary);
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
  template <class Result>
  void SetTreatment(VekDrwSolStruct& record, Result& result, Node& place, Request* request) const;

  void AddPictures(VekDftGenContext* context, Node& place, Request* request,
                   const VekListValVekIDftGenLightResult_var& results);
  std::shared_ptr<VekDrwSolStruct> CreatePictureRecord(VekIDftGenLightResult& result, Node& place,
                                                       Request* request,
                                                       const VekMathTransformation& ofRequest);
  void AddBoxOf(VekRep& picture, const VekMathTransformation& placement);

  RetrievedView& view_;
  VekIDftGenRequestFactory_var factory_;
  ContentBox& box_;
  DocumentInstances instances_;
  std::vector<VekIDftPublicGenRequest_var> temporary_;  // who made geometry for this computation only
  VekListValVekUnicodeString unreadable_;
};

// Adds the name of the representation, when it has one that is not there yet.
void AddNameOf(VekBaseUnknown* representation, VekListValVekUnicodeString& names);
