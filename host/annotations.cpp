#include "host/annotations.h"

#include <set>

#include "host/refusal.h"
#include "platform/annotation/annotation_views.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_services.h"
#include "platform/part/requests.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/sketch/planes.h"

// ---- All views of the model ----

namespace {

// In the coordinates of the annotation view: the part, and its notes.
VekMathBox2D GetExtent(const VekIView_var& view) {
  const VekMathPlane plane = *VekGetSketchPlane(view);
  VekMathBox2D extent;
  for (const VekMathBox& box : VekListBodyBoxes(VekISpecObject_var(view)->GetFather()))
    extent.AddBox(box.ProjectOnPlane(plane));
  VekListValVekBaseUnknown_var notes;
  view->ListElements(VekIDrwText::ClassId(), notes);
  for (const VekIDrwText_var note : notes) {
    VekMathPoint2D corners[4];
    if (SUCCEEDED(note->GetBoundingBox(corners)))
      for (const VekMathPoint2D& corner : corners) extent.AddPoint(corner);
  }
  return extent;
}

class Finder {
 public:
  explicit Finder(Drawing& drawing) : drawing_(drawing) {}

  // `way`: from the root of the model to the product that holds this one.
  void Visit(const VekIPLMNavOccurrence_var& product, VekListPtrVekIPLMComponent way) {
    VekIPLMNavReference_var reference;
    VekIPLMComponent_var component;
    product->GetRelatedReference(reference.Receive());
    product->GetRelatedObject(VekIPLMComponent::ClassId(), component.ReceiveAny());
    if (!reference || !met_.insert(reference->GetImpl(0)).second) return;
    way.Append(component);
    VekListValVekBaseUnknown_var representations, products;
    product->ListRepOccurrences(representations);
    product->ListChildren(products);
    for (const VekIPLMNavRepOccurrence_var representation : representations) AddViewsOf(representation, way);
    for (const VekIPLMNavOccurrence_var child : products) Visit(child, way);
  }

 private:
  void AddViewsOf(const VekIPLMNavRepOccurrence_var& representation, const VekListPtrVekIPLMComponent& way) {
    for (const VekIView_var& source :
         VekAnnotationViews::ListOf(VekDftRepManagementToolbox::GetDocument(representation))) {
      VekOmbObjectInContext_var inContext;
      VekIDftView_var view;
      VekOmbObjectInContext::CreateElementInContext(way, source, inContext.Receive());
      drawing_.GetFactory()->CreateViewFrom3DAnnotationView(0, 0, inContext, view.Receive(), "", 0, nullptr);
      const std::string name = VekISpecObject_var(source)->GetDisplayName().ToStdString();
      drawing_.AddView(view, name).shown = GetExtent(source);
    }
  }

  Drawing& drawing_;
  std::set<const void*> met_;
};

}  // namespace

void AddAnnotationViews(Drawing& drawing) {
  const std::size_t before = drawing.GetViews().size();
  VekIPLMNavOccurrence_var root;
  VekIDftGenRootOccurrenceMgt_var(drawing.GetModel())->GetRootOccurrence(root.Receive());
  Finder(drawing).Visit(root, {});
  if (drawing.GetViews().size() == before)
    throw Refusal("The model has no annotation views: leave --annotations out.");
}

// ---- The example ----

void Annotate(const Bracket& bracket) {
  const VekIView_var view = VekAnnotationViews::Create(
      bracket.document, "Tapped hole", {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)});
  constexpr int kFilledArrow = 17, kLowerRight = 9;
  VekIDrwLeader_var leader;
  const VekIDrwText_var note = VekIAnnBaseFactory_var(view)->CreateTextWithLeader(
      kFilledArrow, 60, 68, "M10, 16 deep", leader.Receive());
  note->SetAnchorPoint(kLowerRight);
  leader->SetPoint(1, 69, 33);

  // A triangle that stands for the datum face, on the edge of the plate.
  const VekISketch_var symbol = VekCreateSketch(view, {});
  const double corners[][2] = {{-3, 0}, {3, 0}, {0, 5}};
  for (int i = 0; i < 3; ++i) VekI2DWFFactory_var(symbol)->CreateLine(corners[i], corners[(i + 1) % 3]);
  VekI2DDitto_var ditto;
  VekDfsDittoServices::CreateDitto(VekISketch_var(view), symbol, ditto.Receive());
  ditto->SetMatrix(1, 0, 0, 1, 20, 60);
}
