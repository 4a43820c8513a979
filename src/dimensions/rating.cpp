#include "dimensions/rating.h"

#include "dimensions/part_scan.h"
#include "dimensions/view_scan.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/geometry/objects.h"
#include "platform/geometry/topology.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/curves.h"

using Items = VekListValVekIDrawItem_var;

namespace {

constexpr char kNotFound = 'x';

// What the items that show an element tell of it.
struct Shown {
  VekIDrawItem_var first;
  char mode = kNotFound;  // visible when one of them is, else that of the last one
  bool isVisible = false;
  void Add(const VekIDrawItem_var& item) {
    if (isVisible) return;
    if (!first) first = item;
    mode = item->GetShowMode();
    isVisible = mode == VekDrwVisible;
  }
};

class ElementRating {
 public:
  ElementRating(const DimensionedObject& object, const RatedView& view, const VekISpecObject_var& feature)
      : object_(object), view_(view), feature_(feature) {}
  Shown Rate(const VekBaseUnknown_var& element) const;

 private:
  Shown RateCell(VekGeometry* cell) const;
  Shown RateReference(const VekBaseUnknown_var& element) const;
  Shown RateSketchElement(const VekBaseUnknown_var& element) const;
  Shown RateThread(const VekISpecObject_var& thread) const;
  bool IsOfObject(const VekIDrawItem_var& item) const;

  const DimensionedObject& object_;
  const RatedView& view_;
  const VekISpecObject_var& feature_;
};

Shown ElementRating::Rate(const VekBaseUnknown_var& element) const {
  if (!element || !view_.generated || !object_.instance) return {};
  if (VekFace_var(element) || VekEdge_var(element)) return RateCell(VekGeometry_var(element));
  if (VekIBRepAccess_var(element) || VekIMfFsur_var(element)) return RateReference(element);
  if (VekI2DWFGeometry_var(element)) return RateSketchElement(element);
  if (VekIPrtThreadStandard_var(element)) return RateThread(element);
  return {};
}

Shown ElementRating::RateCell(VekGeometry* cell) const {
  Shown shown;
  VekListPtrVekGeometry cells = {cell};
  for (const VekIDrawItem_var& item : view_.generated->SearchListDrawItem(&cells, object_.instance))
    shown.Add(item);
  return shown;
}

// Another instance of the part shows the same faces.
bool ElementRating::IsOfObject(const VekIDrawItem_var& item) const {
  VekIDftLinkableObject_var instance;
  item->GetRepInstance(instance.Receive());
  VekOmbObjectInContext *own = instance ? instance->GetObjectInContext() : nullptr,
                        *wanted = object_.instance->GetObjectInContext();
  return !own || (wanted && wanted->IsEqual(own));
}

// Raster views know by its cells alone what a line comes from.
Shown ElementRating::RateReference(const VekBaseUnknown_var& element) const {
  Shown shown;
  if (VekListPtrVekFace faces; SUCCEEDED(view_.generated->IsAResultHRV()) &&
                               SUCCEEDED(VekCntrTopoUtilities::GetFacesFromElem(element, 0, faces))) {
    for (VekFace* face : faces)
      if (const Shown one = RateCell(VekGeometry_var(face)); !shown.isVisible && one.first) shown = one;
    return shown;
  }
  for (const VekIDrawItem_var& item :
       view_.generated->SearchListDrawItemFromFBRep(element, nullptr, feature_))
    if (IsOfObject(item)) shown.Add(item);
  return shown;
}

// What was not drawn itself is seen by the edges that were made from it.
Shown ElementRating::RateSketchElement(const VekBaseUnknown_var& element) const {
  if (VekI2DDirection_var(element) || VekI2DPoint_var(element)) return {};
  Shown shown = RateReference(element);
  if (shown.first) return shown;
  const VekISpecObject_var inSketch = element;
  const VekITerTechRes_var results = inSketch ? inSketch->GetFather() : VekISpecObject_var();
  VekListValVekBaseUnknown_var accesses;
  if (results) results->GetBRepAccesses(element, accesses);
  for (const VekIBRepAccess_var access : accesses) {
    VekListPtrVekEdge edges;
    if (!access || FAILED(access->GetEdges(edges))) continue;
    for (VekEdge* edge : edges)
      for (const VekIDrawItem_var& item :
           view_.generated->SearchListDrawItemFromEdge(edge, object_.instance->GetProduct()))
        shown.Add(item);
  }
  if (shown.first) return shown;
  // Where a groove meets its flanks, lines are known as those of the flanks: its wall tells.
  for (const VekBaseUnknown_var& access : accesses)
    if (const Shown wall = RateReference(access); wall.first && !shown.isVisible) shown = wall;
  return shown;
}

Shown ElementRating::RateThread(const VekISpecObject_var& thread) const {
  Shown shown;
  const std::unique_ptr<Items> items(view_.generated->SearchListDrawItemFromFeature(thread));
  if (items)
    for (const VekIDrawItem_var& item : *items) shown.Add(item);
  if (shown.isVisible) return shown;
  VekListValVekISpecObject_var constraints;
  VekIDescendants_var(thread)->GetAllChildren(VekIDimCst::ClassName(), constraints);
  for (const VekIDimCst_var constraint : constraints) {
    const VekBaseUnknown_var first = ConstrainedElements(constraint).first;
    if (!first || VekIPrtThreadStandard_var(first)) continue;
    Shown face = Rate(first);
    if (shown.first) face.first = shown.first;
    return face;
  }
  if (shown.mode == VekDrwNotDrawn) shown.mode = kNotFound;
  return shown;
}

// The thread behind a feature of a part, or behind a user's feature made from it.
VekIPrtThreadStandard_var FindThread(const VekISpecObject_var& feature) {
  if (const VekIPrtThreadStandard_var thread = feature) return thread;
  VekListValVekBaseUnknown_var inputs;
  const VekIUdfFeature_var own = feature;
  return own && SUCCEEDED(own->GetInputs(inputs)) && inputs.Size() == 1 ? inputs[1] : VekBaseUnknown_var();
}

int RateTogether(const Shown& first, const Shown& second) {
  // Visible, behind something, not found.
  constexpr int kRatings[3][3] = {{5, 4, 2}, {4, 3, 1}, {2, 1, 0}};
  const auto rank = [](char mode) {
    if (mode == VekDrwVisible) return 0;
    if (mode == kNotFound) return 2;
    return mode == VekDrwHidden || mode == VekDrwHiddenByClient || mode == VekDrwNotDrawn ? 1 : -1;
  };
  const int row = rank(first.mode), column = rank(second.mode);
  return row < 0 || column < 0 ? 0 : kRatings[row][column];
}

void RateVisibility(const DimensionedObject& object, const VekIDimCst_var& constraint, const RatedView& view,
                    VekGenDimCell& cell) {
  ConstrainedElements elements(constraint);
  const VekIPrtThreadStandard_var thread = FindThread(cell.feature);
  if (thread && thread->GetStandardIndicator()) {
    bool isDrawn = false;
    const VekIDftGenView_var parameters = view.generated;
    if (parameters && (FAILED(parameters->GetDressUpMode(VekIDrwThread::ClassName(), &isDrawn)) || !isDrawn))
      return;
    elements.first = thread;
  }
  const ElementRating rating(object, view, cell.feature);
  const Shown first = rating.Rate(elements.first), second = rating.Rate(elements.second);
  cell.item = second.first ? second.first : first.first;
  cell.visibility = RateTogether(first, second);
}

}  // namespace

bool FillCell(const DimensionedObject& object, const VekIDimCst_var& constraint, const RatedView& view,
              const VekDimMath& math, int mathIndex, const VekIDimRepresentation_var& representation,
              const VekISpecObject_var& feature, VekGenDimCell& cell) {
  const VekIParmAsStored_var value = constraint ? constraint->GetValueParameter() : VekBaseUnknown_var();
  if (!value || value->GetStoredValue() == 0) return false;
  const VekGenDimDescription description(&math, view.view, feature, nullptr, object.GetPlace());
  if (description.GetStatus() == VekDimHidden) return false;
  cell.state = description.GetStatus();
  cell.kind = description.GetMode();
  cell.feature = feature;
  cell.representation = representation;
  cell.mathIndex = mathIndex;
  // Cuts may have taken an end away; from the side, milled flats that of a diameter.
  const bool isAtRisk = VekDimIsDiameter(cell.kind) ||
                        (IsCut(view.view) && !VekDimIsAngle(cell.kind) && !VekDimIsRadius(cell.kind));
  cell.endsAtNothing = isAtRisk && !view.ends.AreThereFor(math, object.GetPlace());
  const ZulTkCompatCtx context;
  try {
    cell.visibility = 5;
    if (object.kind == DimensionedObject::kProduct) return true;
    cell.visibility = 0;
    RateVisibility(object, constraint, view, cell);
  } catch (const VekErrorPtr<VekError>&) {
    // What was found so far counts.
  }
  return true;
}
