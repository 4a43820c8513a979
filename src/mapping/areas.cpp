// What the user did to areas: each update generates them again.
#include "mapping/mapping_table.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"

// Those that were deleted since are null.
const VekGenItemMappingTable::Areas& VekGenItemMappingTable::AreasOf(const VekIDftLinkableObject_var& place) {
  if (!areas_) {
    areas_.emplace();
    for (const VekIDrawShape_var area : ViewFeature()->GetShapeList()) {
      VekIDftLinkableObject_var own;
      if (area && SUCCEEDED(area->GetLinkOccurrence(own.Receive()))) areas_->FindOrAdd(own).Append(area);
    }
  }
  return areas_->FindOrAdd(place);
}

static bool RunsThrough(const Polyline& line, const std::vector<VekMathPoint2D>& points, double near) {
  for (int i = 0; i < line.CountSegments(); ++i) {
    const Polyline::Segment segment = line.GetSegment(i);
    for (const VekMathPoint2D& point : points)
      if (segment.FindNearest(point).DistanceTo(point) < near) return true;
  }
  return false;
}

// The faces whose lines bound the area, and their body. A few are enough to know when it is gone.
static VekListPtrVekFace FindFacesAround(const std::vector<VekMathPoint2D>& contour,
                                         const VekListValVekIDrawItem_var& lines, VekBody_var& body) {
  constexpr int kPoints = 32, kEnough = 8;
  constexpr double kNear = 0.002;  // of the contour's length
  const Polyline outline(contour, Polyline::kClosed);
  std::vector<VekMathPoint2D> points;
  for (int i = 0; i < kPoints && outline.CountSegments(); ++i)
    points.push_back(outline.GetPoint(outline.GetLength() * (i + 0.5) / kPoints));
  VekListPtrVekFace faces;
  for (const VekIDrawItem_var& line : lines) {
    if (faces.Size() >= kEnough) break;
    if (!RunsThrough(VekReadLine(*line), points, kNear * outline.GetLength())) continue;
    const VekBody_var own = line->GetBody(1, 1);
    if (!body) body = own;
    if (own != body) continue;
    for (VekFace* face : line->GetProvFaces(1, 1))
      if (!faces.Locate(face)) faces.Append(face);
  }
  return faces;
}

VekISpecObject_var VekGenItemMappingTable::FindElementOfArea(const Contours& area,
                                                             const VekIDftLinkableObject_var& place) {
  const VekIGenerSpec_var parameters = View();
  for (const VekISpecObject_var& element : Elements()) {
    const VekGenItemMappingElt2_var light = element;
    if (!light || FAILED(light->IsFromArea()) || SUCCEEDED(light->IsDeleted())) continue;
    const VekIDftLinkableObject_var own = light->GetRepOccurrence();
    if (!own || own->Compare(place) != S_OK) continue;
    const std::optional<VekAreaPlace> known = light->GetAreaPlace();
    if (known && known->IsContinuedBy(area, light->GetAreaFrame(parameters->GetProjectionPlane())))
      return element;
  }
  return nullptr;
}

VekISpecObject_var VekGenItemMappingTable::CreateElementOfArea(const VekIDrawShape_var& area,
                                                               const Contours& contours,
                                                               const VekIDftLinkableObject_var& place) {
  constexpr unsigned char kPlain = 0;
  const VekIGenerSpec_var parameters = View();
  const VekISpecObject_var made = NewElement("LigthGenItemMappingElt");
  const VekGenItemMappingElt2_var element = made;
  if (!element) return nullptr;
  element->SetFromArea();
  VekBody_var body;
  const VekListPtrVekFace faces =
      FindFacesAround(contours[0], ViewFeature()->SearchListDrawItem(nullptr, place), body);
  element->SetInternalParameter(body, place, 0);
  if (FAILED(element->SetProvFaces(faces, View(), kPlain))) element->SetInternalParameter(nullptr, place, 1);

  std::vector<Contours> others;
  for (const VekIDrawShape_var& other : AreasOf(place))
    if (!other->IsNull() && other != area) others.push_back(ReadContours(*other));
  element->SetAreaPlace({contours, others, element->GetAreaFrame(parameters->GetProjectionPlane())});
  return made;
}

void VekGenItemMappingTable::RecordChangeOfArea(const VekIDrawShape_var& area,
                                                VekVisPropertiesValues* values) {
  VekIDftLinkableObject_var place;
  if (!MayRecord() || !VekIGenerSpec_var(View()) || !GetAttribute(kElements) ||
      FAILED(area->GetLinkOccurrence(place.Receive())) || !IsViewReady())
    return;
  const Contours contours = ReadContours(*area);
  if (contours.empty()) return;
  VekISpecObject_var element = values ? FindElementOfArea(contours, place) : VekISpecObject_var();
  if (!element) {
    const bool isIndexed = IsIndexed();
    element = CreateElementOfArea(area, contours, place);
    if (isIndexed) AddToIndex(element);
  }
  if (values)
    DuplicateProperties(values, element, 0);
  else if (VekGenItemMappingElt2_var deleted = element)
    deleted->SetDeleted(1);
}

void VekGenItemMappingTable::UpdateArea(const VekISpecObject_var& element, Removals& lost,
                                        const VekIHlrView_var& view, unsigned mode) {
  const VekGenItemMappingElt2_var record = element;
  const VekIGenerSpec_var parameters = View();
  if (IsLost(Revalidate(element, view, lost)) || !parameters) return;
  const std::optional<VekAreaPlace> known = record->GetAreaPlace();
  const VekIDftLinkableObject_var place = record->GetRepOccurrence();
  if (!known || !place) return;
  const VekLineFrame frame = record->GetAreaFrame(parameters->GetProjectionPlane());
  for (const VekIDrawShape_var& area : AreasOf(place))
    if (area->IsNull() || !known->IsContinuedBy(ReadContours(*area), frame))
      continue;
    else if (FAILED(record->IsDeleted()))
      DuplicateProperties(element, area, 0, mode, 0);
    else if (!(mode & VekKeepDeleted))
      RemoveItem(view, area);
}
