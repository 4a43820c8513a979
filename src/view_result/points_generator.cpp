/*
 * Draws the isolated points of bodies as items of a view. AddBody sorts out the solids that have
 * such points, and the two creating methods then walk the gathered exact and polyhedral bodies, so
 * it must be called before them. Both move a point by the placement of its body, project it onto
 * the plane of the request and finish the item through Dress. Exact points also get a name and a
 * link to the vertex or edge of the part they stem from, which is traced back through the journal
 * of the cut.
 */
#include "view_result/points_generator.h"

#include <algorithm>

#include "interfaces/generated_view.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/sheets.h"
#include "platform/part/naming.h"
#include "platform/styles/style_services.h"
#include "preprocessing/cell_helpers.h"

bool NamesPoints(const VekIHlrView_var& view) {
  VekIDftGenParamAccess_var style = view;
  if (!style) return false;
  VekUnicodeString answer;
  // The style is told which view it is read for before the attribute is asked. A failure, or an
  // answer other than exactly "Yes", means no names.
  style->SetViewForGVSAccess(VekIDftGenView_var(view));
  return SUCCEEDED(
             VekDftGVSToolbox::GetGVSAttribute(style, "ViewDressup.3DInheritance.3DPoints.Name", answer)) &&
         answer == "Yes";
}

VekDrw3DPointsGenerator::VekDrw3DPointsGenerator(VekIView* view, const ViewRequest& request)
    : view_(view), request_(request) {
  feature_ = FindViewFeature(view_);
  // Null when there is no view feature or it cannot make items; both creating methods then return
  // E_FAIL.
  factory_ = feature_;
  namesPoints_ = NamesPoints(feature_);
}

// A lone point sits in a domain of dimension 0. Vertices that merely end an edge lie in domains of
// higher dimension and do not count. Domains are numbered from 1, so the last index is included.
static bool HasLonePoints(VekBody* body) {
  for (int i = 1; i <= body->GetNbDomains(); ++i)
    if (body->GetDomain(i)->GetDimension() == 0) return true;
  return false;
}

void VekDrw3DPointsGenerator::AddBody(const std::shared_ptr<VekDrwSolStruct>& solid,
                                      const VekMathTransformation& placement, VekIDftLinkableObject* owner) {
  // The two tests are independent: a solid with both kinds of body can enter both lists.
  if (solid->Body && HasLonePoints(solid->Body)) bodies_.push_back({solid, placement, owner});
  if (solid->PolyBody && solid->PolyBody->GetPolyBody() &&
      HasIsolatedPolyVertices(solid->PolyBody->GetPolyBody()))
    polyBodies_.push_back({solid, placement, owner});
}

// Drops the depth by taking the components along the plane's two directions. With the origin at
// (10, 0, 5), directions X and Z and the point (13, 7, 9), the difference is (3, 7, 4) and the
// result (3, 4).
static VekMathPoint2D Project(const VekMathPlane& plane, const VekMathPoint& point) {
  const VekMathVector fromOrigin = point - plane.GetOrigin();
  return {fromOrigin * plane.GetFirstDirection(), fromOrigin * plane.GetSecondDirection()};
}

// ---- Exact bodies ----

HRESULT VekDrw3DPointsGenerator::CreatePointsFromVertices() {
  if (!factory_) return E_FAIL;
  VekIDrwAccessContainer_var access = feature_;
  VekGeoFactory_var geometry;
  // The plane is made when there are exact bodies and the view gives access to a container.
  // Without it the points are still drawn, but no geometry is attached to them.
  if (!bodies_.empty() && access &&
      SUCCEEDED(access->GetContainer(VekGeoFactory::ClassId(), geometry.ReceiveAny())))
    surface_ = geometry->CreatePlane(request_.plane);
  bool made = false;
  for (const Body& body : bodies_)
    for (int i = 1; i <= body.solid->Body->GetNbDomains(); ++i) {
      VekDomain* domain = body.solid->Body->GetDomain(i);
      // The test on the dimension in the loop condition passes over domains that are not points.
      // CreatePoint runs for each vertex even after one has succeeded, since |= does not stop
      // early.
      for (int k = 1; domain->GetDimension() == 0 && k <= domain->GetNbCells(); ++k)
        if (VekVertex_var vertex = domain->GetCell(k)) made |= CreatePoint(body, vertex);
    }
  return made ? S_OK : E_FAIL;
}

// The edge or vertex of the part that a cut made the point from; null when it is a point of the part.
VekGeometry_var VekDrw3DPointsGenerator::FindOrigin(const Body& body, VekVertex* vertex) const {
  const VekDrwSolStruct& solid = *body.solid;
  // Nothing was cut, so the vertex itself is one of the part.
  if (!solid.JournalList || solid.Body == solid.RetrievedBody) return nullptr;
  VekListPtrVekGeometry ancestors;
  solid.JournalList->FindFirsts(vertex, ancestors);
  for (VekGeometry* ancestor : ancestors)
    if (VekCell_var cell = ancestor;
        cell && cell->GetDimension() <= 1 && solid.RetrievedBody->BelongsTo(cell))
      return ancestor;
  return nullptr;
}

// After the feature that made the point. The name of a feature may stand for another one behind it.
VekUnicodeString VekDrw3DPointsGenerator::GetName(const Body& body, VekVertex* vertex) const {
  // When the style wants no names the access stays null, and so does everything derived from it:
  // the name comes out empty.
  VekIBRepAccess_var name =
      namesPoints_ ? VekBRepDecodeCellInBody(vertex, body.solid->RetrievedBody) : VekIBRepAccess_var();
  VekIAlias_var source = name ? name->GetFeature() : VekISpecObject_var();
  VekListValVekISpecObject_var behind;
  if (VekIBRepFeatures_var features = source; features && SUCCEEDED(features->GetFeatures(behind)))
    if (behind.Size() == 1) source = behind[1];
  if (!source) return "";
  return VekMsgCatalog::BuildMessage("VekEarlyGenPoint", "VekEarlyGenPoint.Alias") + " " + source->GetAlias();
}

bool VekDrw3DPointsGenerator::CreatePoint(const Body& body, VekVertex* vertex) {
  constexpr int kEndsOfCutEdgesVanish = 5019000;
  const VekGeometry_var origin = FindOrigin(body, vertex);
  const bool comesFromEdge = VekEdge_var(origin) != nullptr;
  // A point where a cut crosses a wire is dropped when wires are not drawn. Requests of an earlier
  // version keep it, so that their views do not change.
  if (comesFromEdge && request_.wires == VekDrwNoWires && request_.version >= kEndsOfCutEdgesVanish)
    return false;

  VekMathPoint inSpace;
  vertex->GetPoint()->GetMathPoint(inSpace);
  VekMathPoint2D position = Project(request_.plane, body.placement * inSpace);
  VekIDrawItem_var item = factory_->CreateGenPointInView(&position);
  if (!item) return false;
  if (surface_) {
    VekGeoFactory_var geometry = surface_->GetContainer();
    if (geometry) item->SetGeometry(geometry->CreatePointOnSurface(surface_, VekSurParam(position)));
  }
  // Null when the point comes from an edge; the edge is then recorded below in place of a vertex.
  const VekVertex_var ofPart = origin ? VekVertex_var(origin) : VekVertex_var(vertex);
  if (VekIAlias_var alias = item) alias->SetAlias(GetName(body, ofPart));
  item->SetRepInstance(body.owner);

  // Decides for the body and for its edge or vertex alike, so that the links of one item are of
  // the same kind.
  const bool isPersistent = body.solid->BodyClass == VekDrwSolStruct::kOrdinary;
  if (isPersistent)
    item->SetPersistentProvBody(body.solid->RetrievedBody);
  else
    item->SetTemporaryProvBody(body.solid->RetrievedBody);
  if (comesFromEdge) {
    VekIDrawItem::Objects edges{VekBaseUnknown_var(origin)};
    isPersistent ? item->AddPersistentProvEdges(edges) : item->AddTemporaryProvEdges(edges);
  } else {
    isPersistent ? item->SetPersistentProvVertex(ofPart) : item->SetTemporaryProvVertex(ofPart);
  }
  Dress(body, *item);
  VekIDftLinkableObject_var feature;
  if (VekILinkableObject_var linkable = body.solid->LinkableFeature)
    VekDfsLinksToolbox::BuildDftLinkOcc(linkable, body.owner, feature.Receive());
  if (feature) item->Set3DFeature(feature);
  if (VekIDftGenGeomInfoAccessInternal_var info = item)
    info->SetGenerationInfo(body.solid->RequestInfo, body.solid->ResultInfo);
  return true;
}

// Hands on the section data, looks and layer of the solid; a solid without looks leaves the item
// as the factory made it, apart from the section data.
void VekDrw3DPointsGenerator::Dress(const Body& body, VekIDrawItem& item) const {
  constexpr int kPointsHavePropertiesOfTheirOwn = 5018000;
  if (body.solid->ProvenanceObject) item.SetSectionData(body.solid->ProvenanceObject);
  if (!body.solid->VisualProperties) return;
  // A copy, so that the shared record of the solid stays as it is.
  VekVisPropertiesValues values = *body.solid->VisualProperties;
  if (VekIVisProperties_var properties = &item)
    properties->SetPropertiesAtt(
        values, VekPropertyAll,
        request_.version >= kPointsHavePropertiesOfTheirOwn ? VekGeomPoints : VekGeomObject);
  // The layer is set on its own, and only if the looks name one.
  unsigned layer = 0;
  if (SUCCEEDED(values.GetLayer(layer))) item.SetLayer(VekLookOfItem, layer);
}

// ---- Polyhedral bodies ----

HRESULT VekDrw3DPointsGenerator::CreatePointsFromPolyBodies() {
  if (!factory_) return E_FAIL;
  bool made = false;
  for (const Body& body : polyBodies_) {
    const VekPolyBody* poly = body.solid->PolyBody->GetPolyBody();
    const VekPolyAttributes* attributes = poly->GetAttributes();
    // Without attributes there is no identifier to tie the items to, so the body is passed over.
    // These vertices count from 0, unlike the domains of exact bodies.
    for (int i = 0; attributes && i < poly->GetNbVertices(); ++i) {
      double xyz[3];
      poly->GetVertex(i)->GetPoint().GetCoordinates(xyz);
      const VekMathPoint2D position =
          Project(request_.plane, body.placement * VekMathPoint(xyz[0], xyz[1], xyz[2]));
      VekIDrawItem_var item = factory_->CreateHybridItemInView(&position, 1, attributes->GetIdentifier(),
                                                               poly->GetVertex(i)->GetTag());
      // A vertex that the factory refuses does not stop the others; E_FAIL is left for the case
      // that none was made.
      if (!item) continue;
      item->SetRepInstance(body.owner);
      Dress(body, *item);
      made = true;
    }
  }
  return made ? S_OK : E_FAIL;
}
