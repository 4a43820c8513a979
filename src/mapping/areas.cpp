// What the user did to areas: each update generates them again.
#include "mapping/mapping_table.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/products/structure.h"

void VekGenItemMappingTable::ForgetAreas() {
  areas_.reset();
  elementsOfAreas_.reset();
}
// A break moves everything behind it: what the user changed is known by where it would lie without one. An
// area never runs across a break, so its middle tells the way for all of it.
static Contours Unbreak(Contours contours, const VekIView_var& view) {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : contours.front()) box.AddPoint(point);
  const VekMathPoint2D middle = box.GetLow() + (box.GetHigh() - box.GetLow()) * 0.5;
  VekMathPoint2D unbroken;
  if (FAILED(GetPointInUnbreakView(view, middle, unbroken))) return contours;
  for (std::vector<VekMathPoint2D>& contour : contours)
    for (VekMathPoint2D& point : contour) point = point + (unbroken - middle);
  return contours;
}

VekPartAreas& VekGenItemMappingTable::AreasOf(const VekIDftLinkableObject_var& place) {
  if (!areas_) {
    areas_.emplace();
    const VekReadBreaksOnce breaks(View());
    for (const VekIDrawShape_var area : ViewFeature()->GetShapeList()) {
      VekIDftLinkableObject_var own;
      if (area && SUCCEEDED(area->GetLinkOccurrence(own.Receive())))
        areas_->FindOrAdd(own).Add({area, Unbreak(ReadContours(*area), View())});
    }
  }
  return areas_->FindOrAdd(place);
}

std::vector<VekIDrawShape_var> VekGenItemMappingTable::FindAreasOf(VekGenItemMappingElt2& element) {
  std::vector<VekIDrawShape_var> found;
  const VekIGenerSpec_var parameters = View();
  const std::optional<VekAreaPlace> known = element.GetAreaPlace();
  const VekIDftLinkableObject_var place = element.GetRepOccurrence();
  if (!parameters || !known || !place) return found;
  const VekLineFrame frame = element.GetAreaFrame(parameters->GetProjectionPlane());
  for (const VekPartAreas::Area* area : AreasOf(place).FindNear(known->GetSurroundings(frame)))
    if (element.MayShow(VekIAreaOfFace_var(area->shape)->GetFaceTag()) &&
        known->IsContinuedBy(area->contours, frame))
      found.push_back(area->shape);
  return found;
}

VekISpecObject_var& VekGenItemMappingTable::ElementOf(const VekIDrawShape_var& area) {
  if (!IsIndexed()) elementsOfAreas_.reset();
  Index();
  if (!elementsOfAreas_) {
    elementsOfAreas_.emplace();
    for (const VekISpecObject_var& element : Elements())
      if (VekGenItemMappingElt2_var light = element;
          light && SUCCEEDED(light->IsFromArea()) && FAILED(light->IsDeleted()))
        for (const VekIDrawShape_var& known : FindAreasOf(*light))
          (*elementsOfAreas_)[known->GetImpl(0)] = element;
  }
  return (*elementsOfAreas_)[area->GetImpl(0)];
}

// What a source shows in place of a product has the product as its place, and its areas the representation.
VekListValVekIDrawItem_var VekGenItemMappingTable::FindLinesAt(const VekIDftLinkableObject_var& place) {
  const VekListValVekIDrawItem_var lines = ViewFeature()->SearchListDrawItem(nullptr, place);
  if (lines.Size()) return lines;
  VekIDftLinkableObject_var product;
  VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, place->GetProduct(), nullptr, product.Receive());
  return product ? ViewFeature()->SearchListDrawItem(nullptr, product) : lines;
}

static VekFace* FindFace(const VekBody_var& body, unsigned tag) {
  VekListPtrVekFace faces;
  if (body && tag) body->GetCells(2, faces);
  const auto found = std::find_if(faces.begin(), faces.end(),
                                  [&](VekFace* face) { return face->GetPersistentTag() == tag; });
  return found == faces.end() ? nullptr : *found;
}

VekISpecObject_var VekGenItemMappingTable::CreateElementOfArea(const VekIDrawShape_var& area,
                                                               const VekIDftLinkableObject_var& place) {
  constexpr unsigned char kPlain = 0;
  const VekIGenerSpec_var parameters = View();
  const Contours drawn = ReadContours(*area), contours = Unbreak(drawn, View());
  const VekISpecObject_var made = NewElement("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return nullptr;
  element->SetFromArea();
  VekPartAreas& part = AreasOf(place);
  if (!part.HasLines()) part.SetLines(FindLinesAt(place));
  VekBody_var body;
  VekListPtrVekFace faces = part.FindFacesAround(drawn.front(), body);
  VekFace* shown = FindFace(body, VekIAreaOfFace_var(area)->GetFaceTag());
  if (shown) {
    faces.InsertAt(1, shown);
    faces.RemoveDuplicates();
  }
  element->SetInternalParameter(body, place, 0);
  if (FAILED(element->SetProvFaces(faces, View(), kPlain))) element->SetInternalParameter(nullptr, place, 1);
  if (const VekFaceGroups named = element->ArrangeProvFacesInGroup();
      shown && named.Size() && named[1].Locate(shown))
    element->SetFromShownFace();

  std::vector<Contours> others;
  for (const VekPartAreas::Area* other : part.FindNear(VekAreaPlace::GetSurroundings(contours)))
    if (other->shape != area) others.push_back(other->contours);
  element->SetAreaPlace({contours, others, element->GetAreaFrame(parameters->GetProjectionPlane())});
  AddToIndex(made);
  return made;
}

void VekGenItemMappingTable::RecordChangeOfArea(const VekIDrawShape_var& area,
                                                VekVisPropertiesValues* values) {
  VekIDftLinkableObject_var place;
  if (!MayRecord() || !VekIGenerSpec_var(View()) || !GetAttribute(kElements) ||
      FAILED(area->GetLinkOccurrence(place.Receive())) || area->GetBox2D().IsEmpty() || !IsViewReady())
    return;
  VekISpecObject_var& known = ElementOf(area);
  if (!values) {
    // Each deletion gets an element of its own.
    if (VekGenItemMappingElt2_var deleted = CreateElementOfArea(area, place)) deleted->SetDeleted(1);
    return;
  }
  if (!known) known = CreateElementOfArea(area, place);
  DuplicateProperties(values, known, 0);
}

void VekGenItemMappingTable::UpdateArea(const VekISpecObject_var& element, Removals& lost,
                                        const VekIHlrView_var& view, unsigned mode) {
  const VekGenItemMappingElt2_var record = element;
  if (IsLost(Revalidate(element, view, lost))) return;
  const std::vector<VekIDrawShape_var> areas = FindAreasOf(*record);
  // An area that goes together with a face is not only out of sight: what comes there later is new.
  const int lostFaces = record->CountLostCells(), lostBefore = record->GetLostAround();
  if (areas.empty() && lostFaces > lostBefore) lost.push_back(element);
  if (!areas.empty() && lostFaces != lostBefore) record->SetLostAround(lostFaces);
  for (const VekIDrawShape_var& area : areas)
    if (FAILED(record->IsDeleted()))
      DuplicateProperties(element, area, 0, mode, 0);
    else if (!(mode & VekKeepDeleted))
      RemoveItem(view, area);
}
