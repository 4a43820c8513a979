// A 3D source that marks faces of a part, which views then fill.
//
// It registers classes: one file of a test program includes it, and some file says VEK_MODULE().
#pragma once

#include <map>

#include "platform/drafting/generation_requests.h"
#include "platform/features/services.h"
#include "tests/support/products.h"
#include "tests/support/source_provider.h"

// Shows bodies, with all faces marked that lie higher than this.
class MarkingSource : public VekDftGenRequestAdpt {
  VEK_COMPONENT(MarkingSource, VekDftGenRequestAdpt)
 public:
  // Static, because the platform creates the source itself and a test holds no instance to set
  // these on.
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
    // The marks must go along with the bodies: they are kept under a body's address, which a body
    // of a later test may get again.
    ~Shown() {
      bodies.clear();
      marked_.clear();
      source = nullptr;
      areDrawn = true;
    }
  };
  // Context and request are ignored, so each view that asks gets the same bodies.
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
    // One tag for all marked faces of the body, however many there are.
    details->SetFilledTag(7);
    for (VekFace* face : FindMarked(body)) details->SetFilledFace(face);
    return result;
  }

  // Found once: a source knows what it marked.
  static const std::vector<VekFace*>& FindMarked(const VekBody_var& body) {
    // Adds an empty entry if this body was not yet asked about at this level. A changed level
    // makes a new entry instead of reusing the old marks.
    const auto [known, isNew] = marked_.try_emplace({body.Get(), level});
    VekListPtrVekFace faces;
    // For a known entry the list of faces stays empty, so the loop below adds nothing twice.
    if (isNew) body->GetCells(2, faces);
    for (VekFace* face : faces) {
      VekMathBox box;
      face->GetBoundingBox(box);
      // The whole face must lie above the level. At level 10, a side from 0 to 20 is not marked,
      // nor is a face at exactly 10, but a top at 20 is.
      if (box.GetZMin() > level) known->second.push_back(face);
    }
    return known->second;
  }

  static inline std::map<std::pair<VekBody*, double>, std::vector<VekFace*>> marked_;
};
// The name ties three places together: this type, the extension below and the feature that Shown
// instantiates.
VEK_FEATURE_TYPES(marks, {.name = "TestMarkingSource"})
VEK_EXTENSION(MarkingSource, VekDataExtension, "TestMarkingSource")
VEK_ANSWERS(MarkingSource, VekIDftPublicGenRequest)

class MarkingProvider : public SourceProvider<MarkingSource> {
  VEK_COMPONENT(MarkingProvider)
};
// The end of this name is the discipline that MarkedProduct gives to marked products. Change both
// together.
VEK_EXTENSION(MarkingProvider, VekCodeExtension, "DftGenDiscipline_TestMarks")
VEK_ANSWERS(MarkingProvider, VekIDftGenRequestProvider)

struct MarkedProduct {
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Product");

  // Returns the product itself, not its instance below the root. The place applies to the instance
  // only.
  VekIPrdObject_var Add(const ExamplePart& part, bool isMarked, const VekMathVector& place = {}) const {
    const VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Part");
    VekProductServices::AddRepresentation(product, part.document);
    VekProductServices::AddInstance(root, product, VekMathTransformation(place));
    if (isMarked) VekProductServices::SetAttribute(product, "V_discipline", "TestMarks");
    return product;
  }
};
