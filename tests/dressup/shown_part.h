// A part in a view that is updated as often as the part changes.
#pragma once

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/dump.h"
#include "tests/support/generated.h"

// Puts a part or product into one view of a new drawing, generates the view, and lets a test read
// back the resulting 2D features. Each constructor ends by linking a product to the view and
// updating it. A bare part is first wrapped in a product of a document that the fixture holds.
// Later calls of Update take the same path as that first update, so a test can change the model
// and generate again.
inline VekMathPlane Look(const VekMathVector& right, const VekMathVector& up) {
  return {VekMathPoint(), right, up};
}
inline VekMathPlane FromAbove() {
  return Look({1, 0, 0}, {0, 1, 0});
}
inline VekMathPlane FromTheFront() {
  return Look({1, 0, 0}, {0, 0, 1});
}

inline void UpdateAgain(const VekIView_var& view) {
  const VekIHlrView_var feature = GenerationOf(view);
  feature->BeginUpdate();
  // The feature is marked out of date first, so that Update has work to do even when nothing
  // reported the change.
  VekISpecObject_var(feature)->SetUpToDate(false);
  VekISpecObject_var(feature)->Update();
  feature->EndUpdate();
}

class ShownPart {
 public:
  // `prepare` gets the drawing and the view before the first update.
  template <class Function>
  ShownPart(const ExamplePart& part, const VekMathPlane& plane, Function prepare)
      : view(drawing.AddView(100, 100, "View", plane)) {
    prepare(drawing, view);
    VekIPrdObject_var product = VekProductServices::CreateProduct(products_, "Part");
    VekProductServices::AddRepresentation(product, part.document);
    Show(product);
  }
  ShownPart(const ExamplePart& part, const VekMathPlane& plane)
      : ShownPart(part, plane, [](const DrawingFixture&, const VekIView_var&) {}) {}
  ShownPart(const Assembly& assembly, const VekMathPlane& plane) : ShownPart(assembly.root, plane) {}
  ShownPart(const VekIPrdObject_var& product, const VekMathPlane& plane)
      : view(drawing.AddView(100, 100, "View", plane)) {
    Show(product);
  }

  void Update() const { UpdateAgain(view); }

  template <class Interface>
  VekListValVekISpecObject_var List() const {
    VekListValVekBaseUnknown_var elements;
    view->ListElements(Interface::ClassId(), elements);
    VekListValVekISpecObject_var features;
    for (const VekBaseUnknown_var& element : elements) features.Append(element);
    return features;
  }

  std::string Dump() const { return DumpDressUp(view); }

  // Must stay declared before `view`: members are initialised in this order, and the initialiser
  // of `view` calls AddView on the drawing.
  DrawingFixture drawing;
  VekIView_var view;

 private:
  void Show(VekBaseUnknown* object) const {
    LinksOf(view)->AddPositiveLink(object);
    Update();
  }

  VekDocument_var products_ = VekProductServices::CreateDocument();
};
