// A 3D source that marks faces of a part, which views then fill.
//
// It registers classes: one file of a test program includes it, and some file says VEK_MODULE().
#pragma once

#include "platform/drafting/generation_requests.h"
#include "platform/features/services.h"
#include "tests/support/products.h"

// Shows bodies, with all faces marked that lie higher than this.
class MarkingSource : public VekDftGenRequestAdpt {
  VEK_COMPONENT(MarkingSource, VekDftGenRequestAdpt)
 public:
  static inline std::vector<VekBody_var> bodies;
  static inline double level = 0;
  static inline bool areDrawn = true;  // else the marks alone show
  static inline VekISpecObject_var source;

  // During one test.
  struct Shown {
    explicit Shown(const ExamplePart& part) {
      bodies = {part.GetBody()};
      VekOsmSUHandler("TestMarkingSource").Instanciate(source, part.document->GetSpecContainer());
    }
    ~Shown() {
      bodies.clear();
      source = nullptr;
      areDrawn = true;
    }
  };
  HRESULT GetPublicResults(const Context&, const Info&, const Factory& factory,
                           VekListValVekIDftGenResult_var& results) override {
    for (const VekBody_var& body : bodies) results.Append(Show(factory, body));
    return S_OK;
  }

 private:
  static VekIDftGenResult_var Show(const Factory& factory, const VekBody_var& body) {
    VekIDftGenResult_var result;
    factory->CreateGenResult(result);
    result->SetBody(body);
    if (!areDrawn) {
      VekHandle<VekListOfVekDftGenOperatorType> inhibited = new VekListOfVekDftGenOperatorType;
      inhibited->Append(VekDftGenNotComputed);
      result->SetViewOperatorsToInhibit(inhibited);
    }
    VekIDftGenResultInternal_var details = result;
    details->SetFilledTag(7);
    VekListPtrVekFace faces;
    body->GetCells(2, faces);
    for (VekFace* face : faces) {
      VekMathBox box;
      face->GetBoundingBox(box);
      if (box.GetZMin() > level) details->SetFilledFace(face);
    }
    return result;
  }
};
VEK_FEATURE_TYPES(marks, {.name = "TestMarkingSource"})
VEK_EXTENSION(MarkingSource, VekDataExtension, "TestMarkingSource")
VEK_ANSWERS(MarkingSource, VekIDftPublicGenRequest)

// Shows it in place of products that are marked.
class MarkingProvider : public VekIDftGenRequestProvider {
  VEK_COMPONENT(MarkingProvider)
 public:
  HRESULT GetGenRequest(VekBaseUnknown*, VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count,
                        bool* overload) override {
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(MarkingSource::source);
    *count = 1;
    *overload = true;
    return S_OK;
  }
};
VEK_EXTENSION(MarkingProvider, VekCodeExtension, "DftGenDiscipline_TestMarks")
VEK_ANSWERS(MarkingProvider, VekIDftGenRequestProvider)

struct MarkedProduct {
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Product");

  void Add(const ExamplePart& part, bool isMarked, const VekMathVector& place = {}) const {
    const VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Part");
    VekProductServices::AddRepresentation(product, part.document);
    VekProductServices::AddInstance(root, product, VekMathTransformation(place));
    if (isMarked) VekProductServices::SetAttribute(product, "V_discipline", "TestMarks");
  }
};
