#include "mapping/changed_areas.h"

#include <algorithm>

#include "interfaces/early_objects.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/products/structure.h"

void ChangedAreas::Forget() {
  areas_.reset();
  changed_.clear();
  edition_ = 0;
}

static Contours Unbreak(Contours contours, const VekIView_var& view) {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : contours.front()) box.AddPoint(point);
  const VekMathPoint2D middle = box.GetLow() + (box.GetHigh() - box.GetLow()) * 0.5;
  const VekMathVector2D way = VekGetWayBack(view, middle);
  for (std::vector<VekMathPoint2D>& contour : contours)
    for (VekMathPoint2D& point : contour) point = point + way;
  return contours;
}

VekPartAreas& ChangedAreas::AreasOf(const VekIDftLinkableObject_var& place) {
  if (!areas_) {
    areas_.emplace();
    const VekIView_var view = elements_.GetView();
    const VekReadBreaksOnce breaks(view);
    for (const VekIDrawShape_var area : elements_.GetViewFeature()->GetShapeList()) {
      VekIDftLinkableObject_var own;
      if (area && SUCCEEDED(area->GetLinkOccurrence(own.Receive())))
        areas_->FindOrAdd(own).Add({area, Unbreak(ReadContours(*area), view)});
    }
  }
  return areas_->FindOrAdd(place);
}

std::vector<VekIDrawShape_var> ChangedAreas::Find(VekGenItemMappingElt2& element) {
  std::vector<VekIDrawShape_var> found;
  const VekIGenerSpec_var parameters = elements_.GetView();
  const std::optional<VekAreaPlace> known = element.GetAreaPlace();
  const VekIDftLinkableObject_var place = element.GetRepOccurrence();
  if (!parameters || !known || !place || element.IsAway()) return found;
  const VekLineFrame frame = element.GetAreaFrame(parameters->GetProjectionPlane());
  for (const VekPartAreas::Area* area : AreasOf(place).FindNear(known->GetSurroundings(frame)))
    if (element.MayShow(VekIAreaOfFace_var(area->shape)->GetFaceTag()) &&
        known->IsContinuedBy(area->contours, frame))
      found.push_back(area->shape);
  return found;
}

VekISpecObject_var& ChangedAreas::ElementOf(const VekIDrawShape_var& area) {
  if (edition_ != elements_.GetEdition()) {
    edition_ = elements_.GetEdition();
    changed_.clear();
    for (const VekISpecObject_var& element : elements_.Read()) {
      const VekGenItemMappingElt2_var light = element;
      if (!light || FAILED(light->IsFromArea()) || SUCCEEDED(light->IsDeleted())) continue;
      const std::vector<VekIDrawShape_var> areas = Find(*light);
      const bool wasParted = areas.size() > 1;  // then each part gets an element of its own
      for (const VekIDrawShape_var& known : areas)
        changed_[known->GetImpl(0)] = wasParted ? VekISpecObject_var() : element;
    }
  }
  return changed_[area->GetImpl(0)];
}

// What a source shows in place of a product has the product as its place, and its areas the representation.
VekListValVekIDrawItem_var ChangedAreas::FindLinesAt(const VekIDftLinkableObject_var& place) const {
  const VekListValVekIDrawItem_var lines = elements_.GetViewFeature()->SearchListDrawItem(nullptr, place);
  if (lines.Size()) return lines;
  VekIDftLinkableObject_var product;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, place->GetProduct(), nullptr, product.Receive());
  return product ? elements_.GetViewFeature()->SearchListDrawItem(nullptr, product) : lines;
}

static VekFace* FindFace(const VekBody_var& body, unsigned tag) {
  VekListPtrVekFace faces;
  if (body && tag) body->GetCells(2, faces);
  const auto found = std::find_if(faces.begin(), faces.end(),
                                  [&](VekFace* face) { return face->GetPersistentTag() == tag; });
  return found == faces.end() ? nullptr : *found;
}

VekISpecObject_var ChangedAreas::CreateElement(const VekIDrawShape_var& area,
                                               const VekIDftLinkableObject_var& place) {
  constexpr unsigned char kPlain = 0;
  const VekIView_var view = elements_.GetView();
  const VekIGenerSpec_var parameters = view;
  const Contours contours = Unbreak(ReadContours(*area), view);
  const VekISpecObject_var made = elements_.Make("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return nullptr;
  element->SetFromArea();
  VekPartAreas& part = AreasOf(place);
  if (!part.HasLines()) part.SetLines(FindLinesAt(place));
  VekBody_var body;
  VekListPtrVekFace faces = part.FindFacesAround(contours.front(), body);
  VekFace* shown = FindFace(body, VekIAreaOfFace_var(area)->GetFaceTag());
  if (shown) {
    faces.InsertAt(1, shown);
    faces.RemoveDuplicates();
  }
  element->SetInternalParameter(body, place, 0);
  if (FAILED(element->SetProvFaces(faces, view, kPlain))) element->SetInternalParameter(nullptr, place, 1);
  if (const VekFaceGroups named = element->ArrangeProvFacesInGroup();
      shown && named.Size() && named[1].Locate(shown))
    element->SetFromShownFace();

  std::vector<Contours> others;
  for (const VekPartAreas::Area* other : part.FindNear(VekAreaPlace::GetSurroundings(contours)))
    if (other->shape != area) others.push_back(other->contours);
  element->SetAreaPlace({contours, others, element->GetAreaFrame(parameters->GetProjectionPlane())});
  elements_.Enter(made);
  return made;
}

void ChangedAreas::Record(const VekIDrawShape_var& area, VekVisPropertiesValues* values) {
  const VekIView_var view = elements_.GetView();
  VekIDftLinkableObject_var place;
  if (!VekIGenerSpec_var(view) || !elements_.IsThere() || FAILED(area->GetLinkOccurrence(place.Receive())) ||
      area->GetBox2D().IsEmpty() || !readiness_.TakesChanges(view))
    return;
  VekISpecObject_var& known = ElementOf(area);
  if (!values) {
    // Each deletion gets an element of its own.
    if (VekGenItemMappingElt2_var deleted = CreateElement(area, place)) deleted->SetDeleted(1);
    return;
  }
  if (!known) known = CreateElement(area, place);
  copier_.DuplicateProperties(values, known, false);
}
