/*
 * Lets a generated point act as a drawing item: it answers for the point's origin, position and
 * look, and passes data on to the point extension. One slot holds the origin, be it vertex or
 * edge, so the methods tell the two apart by casting. A flag decides whether the temporary or the
 * persistent origin counts, and it has to change together with the temporary geometry. Colour,
 * layer and symbol are fetched from 3D through the persistent origin, colour and layer only where
 * the style or the view allows it.
 */
#include "early_items/point_item.h"

#include "early_items/gen_item_data.h"
#include "early_items/point.h"
#include "items/item_style.h"
#include "platform/drafting/links.h"
#include "platform/drafting/sheets.h"
#include "platform/geometry/measures.h"
#include "platform/math/transformations.h"
#include "platform/older_models/older_models.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "platform/styles/style_services.h"
#include "platform/styles/styles.h"
#include "platform/visualisation/objects.h"

VEK_EXTENSION(VekDftGenPointItem, VekDataExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekDftGenPointItem, VekIDrawItem)
VEK_ANSWERS(VekDftGenPointItem, LifeCycleObject)
VEK_ANSWERS(VekDftGenPointItem, VekIDftGenReadFields)

void VekDftGenPointItem::ForgetReadFields() {
  // Both levels keep things they have read; clearing only one would mix old and new answers.
  VekDrwItemAdpt::ForgetReadFields();
  if (const VekIDftGenResetData_var point = GetImpl(0)) point->ResetData();
}

// ---- Provenance ----

VekBaseUnknown_var VekDftGenPointItem::Persistent(unsigned char load) {
  // Gives an empty handle on failure, so callers can cast the result without checking a return
  // code.
  VekBaseUnknown_var geometry;
  if (Point()) Point()->GetPersistentProv(geometry.Receive(), load);
  return geometry;
}
VekBaseUnknown_var VekDftGenPointItem::Provenance(unsigned char load) {
  // The flag decides, not the content: if it is set while no temporary geometry is there, the
  // answer is empty and the persistent origin is not tried.
  if (!HasTemporaryProvenance()) return Persistent(load);
  VekBaseUnknown_var geometry;
  if (Point()) Point()->GetTemporaryProv(geometry.Receive());
  return geometry;
}
bool VekDftGenPointItem::ComesFromVertex() {
  // Asks with load 0 and looks at the persistent origin only. If that cannot be found, this and
  // ComesFromOneEdge are both false.
  return VekVertex_var(Persistent(0));
}
bool VekDftGenPointItem::ComesFromOneEdge() {
  return VekEdge_var(Persistent(0));
}

// The caller receives a reference of its own, or null when the origin is an edge or is not found.
VekVertex* VekDftGenPointItem::GetProvVertex(unsigned char load, unsigned char) {
  VekVertex* vertex = nullptr;
  VekVertex_var(Provenance(load)).GiveTo(&vertex);
  return vertex;
}
// The list is new and belongs to the caller. A point from a vertex gives null, not an empty list.
VekListPtrVekEdge* VekDftGenPointItem::GetProvEdges(unsigned char load, unsigned char) {
  VekEdge_var edge = Provenance(load);
  if (!edge) return nullptr;
  auto* edges = new VekListPtrVekEdge;
  edges->Append(edge);
  return edges;
}
// Its field for such data holds the link to the 3D feature, which is nobody's section.
HRESULT VekDftGenPointItem::GetSectionDataCut(VekISpecObject**, int& cut) {
  // The call fails in every case but still tells through cut whether the point comes from an edge:
  // 1 if so, else 0. The unique_ptr frees the list that was made only for this test.
  if (Early()) cut = std::unique_ptr<VekListPtrVekEdge>(GetProvEdges(1, 0)) ? 1 : 0;
  return E_FAIL;
}

static HRESULT OnlyEdge(const VekIDrawItem::Objects& edges, VekEdge_var& edge) {
  // A wrong number of edges is a bad argument, while a single entry that is no edge is a failure.
  // Lists count from 1.
  if (edges.Size() != 1) return E_INVALIDARG;
  edge = edges[1];
  return edge ? S_OK : E_FAIL;
}
static HRESULT HandOut(const VekBaseUnknown_var& geometry, VekIDrawItem::Objects** edges) {
  if (!edges || *edges) return E_INVALIDARG;
  // Checked before the list is created, so a failure leaves the output null and nothing to free.
  // On success the caller owns the list.
  if (!VekEdge_var(geometry)) return E_FAIL;
  *edges = new VekIDrawItem::Objects;
  (*edges)->Append(geometry);
  return S_OK;
}

HRESULT VekDftGenPointItem::AddTemporaryProvEdges(const Objects& edges) {
  VekEdge_var edge;
  HRESULT rc = OnlyEdge(edges, edge);
  // The vertex setter takes any geometry, so an edge goes into the same slot and sets the same
  // flag.
  return SUCCEEDED(rc) ? SetTemporaryProvVertex(edge) : rc;
}
HRESULT VekDftGenPointItem::SetTemporaryProvVertex(VekBaseUnknown* vertex) {
  HRESULT rc = Point() ? Point()->SetTemporaryProv(vertex) : E_FAIL;
  // The flag follows only a successful store; set too early, it would make Provenance turn from
  // the persistent origin to an empty slot.
  if (SUCCEEDED(rc)) SetTemporaryProvenance(true);
  return rc;
}
HRESULT VekDftGenPointItem::GetTemporaryProvEdgeList(Objects** edges) {
  VekBaseUnknown_var geometry;
  if (Point()) Point()->GetTemporaryProv(geometry.Receive());
  return HandOut(geometry, edges);
}
HRESULT VekDftGenPointItem::GetTemporaryProvVertex(VekVertex_var& vertex) {
  VekBaseUnknown_var geometry;
  // Read straight from the point, whatever the flag says. An edge in the slot ends as an empty
  // vertex and E_FAIL.
  if (Point()) Point()->GetTemporaryProv(geometry.Receive());
  vertex = geometry;
  return vertex ? S_OK : E_FAIL;
}
HRESULT VekDftGenPointItem::AddPersistentProvEdges(const Objects& edges) {
  VekEdge_var edge;
  HRESULT rc = OnlyEdge(edges, edge);
  if (FAILED(rc)) return rc;
  return Point() ? Point()->SetPersistentProv(edge) : E_FAIL;
}
HRESULT VekDftGenPointItem::GetProvEdgesList(Objects** edges, unsigned char load) {
  return HandOut(Persistent(load), edges);
}
HRESULT VekDftGenPointItem::SetPersistentProvVertex(const VekVertex_var& vertex) {
  return Point() ? Point()->SetPersistentProv(vertex) : E_FAIL;
}
HRESULT VekDftGenPointItem::GetPersistentProvVertex(VekVertex_var& vertex, unsigned char load) {
  vertex = Persistent(load);
  return vertex ? S_OK : E_FAIL;
}

HRESULT VekDftGenPointItem::ActivatePersistentProvApplicativeFlag() {
  if (!Early()) return E_FAIL;
  Early()->SetInteger(VekGenItemData::kClosed, VekEarlyGenPointExt::kClosedMark);
  return S_OK;
}
HRESULT VekDftGenPointItem::IsProvenanceClosed(bool* closed) {
  if (!Early() || !closed) return E_FAIL;
  *closed = Early()->GetInteger(VekEarlyGenPointExt::kClosedMark) == VekGenItemData::kClosed;
  return S_OK;
}

HRESULT VekDftGenPointItem::SetProvenance(const VekBody_var& body, const Objects& faces, const Objects& edges,
                                          const VekVertex_var& vertex) {
  // A point needs a body without a Morva entity, takes no faces, and comes from one edge or one
  // vertex, not both. Neither is accepted as well; then only the body and the closed mark are
  // stored.
  if (!body || GetMorvaEntity(body) || faces.Size() > 0 || edges.Size() > 1 || (vertex && edges.Size() == 1))
    return E_INVALIDARG;
  VekIEarlySpec_var early = Early();
  // Provenance is set once: a body tag or geometry tag above 0 refuses a second call before
  // anything is changed.
  if (!early || early->GetInteger(VekEarlyGenPointExt::kBodyTag) > 0 ||
      early->GetInteger(VekEarlyGenPointExt::kProvenanceTag) > 0)
    return E_FAIL;
  // Every step is tried, whatever became of those before.
  bool done = SUCCEEDED(SetPersistentProvBody(body));
  // The operator &= evaluates its right side even when done is already false; with && a failed
  // step would skip the later ones.
  if (edges.Size() == 1) done &= SUCCEEDED(AddPersistentProvEdges(edges));
  if (vertex) done &= SUCCEEDED(SetPersistentProvVertex(vertex));
  done &= SUCCEEDED(ActivatePersistentProvApplicativeFlag());
  return done ? S_OK : E_FAIL;
}

HRESULT VekDftGenPointItem::ResetTempoProv() {
  if (!Early()) return E_FAIL;
  // The tables are cleared first, while the point still holds the geometry they were filled with.
  if (VekIDftGenHlrViewInternal_var tables = Tables()) {
    tables->RemoveTemporaryBodyProvenanceAssoc(this);
    tables->RemoveTemporaryGeomProvenanceAssoc(this);
  }
  HRESULT rc = Point() ? Point()->ResetTemporaryProv() : E_FAIL;
  temporaryBody_ = nullptr;
  // From here Provenance answers with the persistent origin again. Flag and body are reset even if
  // the point itself reported a failure.
  SetTemporaryProvenance(false);
  return rc;
}

// ---- Position ----

HRESULT VekDftGenPointItem::GetMathPoint(VekMathPoint2D** point) {
  // The output is null after any later failure; on success the caller must delete the new point.
  if (!point) return E_INVALIDARG;
  *point = nullptr;
  if (!Early() || !Point()) return E_FAIL;
  double x = 0, y = 0;
  Point()->GetCoordinates(x, y);
  *point = new VekMathPoint2D(x, y);
  return S_OK;
}
HRESULT VekDftGenPointItem::SetMathPoint(VekMathPoint2D* point) {
  if (!point || !Early() || !Point()) return E_FAIL;
  Point()->SetCoordinates(point->GetX(), point->GetY());
  return S_OK;
}
VekMathBox2D VekDftGenPointItem::Get2DBox() {
  VekMathPoint2D* found = nullptr;
  GetMathPoint(&found);
  std::unique_ptr<VekMathPoint2D> point(found);
  // A point has no extent, so both corners are the same: (3, 4) gives a box from (3, 4) to (3, 4).
  // Without a position the default box is returned.
  return point ? VekMathBox2D(*point, *point) : VekMathBox2D();
}
void VekDftGenPointItem::SetTransfo(const VekISpecObject_var& transformation) {
  // The 1 asks for composing, so repeated calls add up and do not replace the placement.
  if (Point()) Point()->SetTransfo(transformation, 1);
}

HRESULT VekDftGenPointItem::Get3DMathPointInView(VekMathPoint* out) {
  if (!out) return E_INVALIDARG;
  VekVertex_var vertex;
  *vertex.Receive() = GetProvVertex(0, 0);
  VekMathPoint position;
  VekIGenerSpec_var parameters = VekGetViewOfItem(GetImpl(0));
  VekMathPoint2D* found = nullptr;
  // GetMathPoint comes last because it allocates: when an earlier test fails, no point has been
  // created that would need deleting.
  if (!vertex || !parameters || FAILED(vertex->GetMathPoint(position)) || FAILED(GetMathPoint(&found)))
    return E_FAIL;
  std::unique_ptr<VekMathPoint2D> inView(found);
  std::unique_ptr<VekMathTransformation> placement(GetTransfo());
  // The vertex has to be moved to its place in the view before its distance from the plane is
  // measured.
  if (placement) position = *placement * position;
  VekMathPlane plane = parameters->GetProjectionPlane();
  // x and y are the saved 2D position, and z is the signed distance from the projection plane.
  // With the origin at (0, 0, 5), the normal (0, 0, 1) and the vertex at (2, 3, 12), z is 7.
  out->SetCoord(inView->GetX(), inView->GetY(), (position - plane.GetOrigin()) * plane.GetNormal());
  return S_OK;
}

// ---- What the point takes from 3D ----

namespace {

// A point in the colour of the paper would vanish: it gets the opposite colour.
void KeepVisible(const VekIView_var& view, VekBaseUnknown* item, VekVisPropertiesValues& values) {
  constexpr int kAsksForPaper = 5022003;
  unsigned red = 0, green = 0, blue = 0;
  if (FAILED(values.GetColor(red, green, blue))) return;
  // White is assumed for features below the version limit, and also when the sheet's background
  // cannot be read or has no colour.
  unsigned paper[3] = {255, 255, 255};
  int version = 1, noColor = 0;
  if (VekIDftGenVersion_var feature = VekISpecObject_var(item)->GetFather()) feature->GetGenVersion(&version);
  float rgb[3];
  if (version >= kAsksForPaper &&
      SUCCEEDED(VekDftVisuToolbox::GetSheetBackgroundColor(view->GetSheet(), rgb, noColor)) && noColor == 0)
    for (int i = 0; i < 3; ++i) paper[i] = static_cast<unsigned>(rgb[i] * 255);
  // Only an exact match is changed: white on white paper, 255 in all three parts, becomes 0, 0, 0.
  if (red == paper[0] && green == paper[1] && blue == paper[2])
    values.SetColor(255 - red, 255 - green, 255 - blue, 0);
}

}  // namespace

// Vertices have no look of their own: they take that of the feature that made them.
static HRESULT FindPropertyOfMaker(VekVertex* vertex, VekBody* body, VekVisPropertyType type,
                                   VekVisPropertiesValues& values) {
  VekISpecObject_var maker;
  // Without a name for the vertex in this body the maker stays empty, and so the search ends in
  // E_FAIL.
  if (VekIBRepAccess_var name = VekBRepDecodeCellInBody(vertex, body))
    VekMfProceduralServices::GetMasterFeature(name->GetFeature(), maker.Receive());
  VekIVisProperties_var look = maker;
  return look && SUCCEEDED(look->GetPropertiesAtt(values, type, VekGeomPoints)) ? S_OK : E_FAIL;
}

HRESULT VekDftGenPointItem::ComputePropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) {
  VekIHlrView_var view = Early() ? Early()->GetOwner() : VekISpecObject_var();
  VekIDftLinkableObject_var instance = VekDrwItemAdpt::GetRepInstance();
  // The view's colour table has to be ready before a property is looked up in 3D.
  if (!view || FAILED(view->InitColorTable()) || !instance) return E_FAIL;
  VekBody_var body;
  GetPersistentProvBody(body, 0, 0);
  VekVertex_var vertex = Persistent(0);
  VekEdge_var edge = Persistent(0);
  if (vertex)
    return SUCCEEDED(view->FindPropertyFrom3DGeom(vertex, body, instance, type, values))
               ? S_OK
               : FindPropertyOfMaker(vertex, body, type, values);
  // An edge hands on colour and layer only, and has no second source; a vertex may still ask the
  // feature that made it.
  if (!edge || (type != VekPropertyColor && type != VekPropertyLayer)) return E_FAIL;
  return SUCCEEDED(view->FindPropertyFrom3DGeom(edge, body, instance, type, values)) ? S_OK : E_FAIL;
}

HRESULT VekDftGenPointItem::GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) {
  VekIView_var view = VekGetViewOfItem(GetImpl(0));
  if (!view) return E_FAIL;
  bool inherits = false, decided = false;
  if (VekIDftGenParamAccess_var style = VekGetStyleOfItem(view, GetImpl(0))) {
    if (type == VekPropertyColor) {
      // One yes is enough for colours: the general switch or the one for the kind of origin.
      // Layers have no general switch, so a point of unknown origin never inherits one.
      inherits = VekStyleSaysYes(style, "Generate.Using3DColors", decided);
      if (ComesFromVertex())
        inherits |= VekStyleSaysYes(style, "ViewDressup.3DInheritance.3DPoints.Color", decided);
      if (ComesFromOneEdge())
        inherits |= VekStyleSaysYes(style, "ViewDressup.3DInheritance.Wireframe.Color", decided);
    } else if (type == VekPropertyLayer) {
      if (ComesFromVertex())
        inherits = VekStyleSaysYes(style, "ViewDressup.3DInheritance.3DPoints.Layer", decided);
      if (ComesFromOneEdge())
        inherits |= VekStyleSaysYes(style, "ViewDressup.3DInheritance.Wireframe.Layer", decided);
    }
  } else if (VekIGenerSpec_var parameters = view; parameters && type == VekPropertyColor) {
    // Without a style the view's own setting decides, and for colours alone.
    int inherited = 0;
    decided = SUCCEEDED(parameters->Get3DColorInheritance(&inherited, nullptr));
    inherits = inherited != 0;
  }
  // A yes counts only if a setting was really found.
  if (!inherits || !decided) return E_FAIL;
  HRESULT rc = ComputePropertyFrom3D(type, values);
  // Runs whatever the result was; KeepVisible leaves values alone when they hold no colour.
  if (type == VekPropertyColor) KeepVisible(view, GetImpl(0), values);
  return rc;
}

// Symbol 0 stands for that of the 3D point.
HRESULT VekDftGenPointItem::GetTypeFrom3D(int& symbol) {
  int styleSymbol = 0;
  if (HRESULT rc = VekFindPointSymbol(GetImpl(0), symbol, styleSymbol); FAILED(rc)) return rc;
  // A positive symbol is the point's own and is final, a negative one is a failure, and only 0
  // goes on to 3D.
  if (symbol != 0) return symbol > 0 ? S_OK : E_FAIL;
  VekVisPropertiesValues values;
  HRESULT rc = ComputePropertyFrom3D(VekPropertySymbol, values);
  if (SUCCEEDED(rc)) return values.GetSymbolType(symbol);
  // The style's symbol is the last resort: if 3D gives none and the style says 3, the result is 3.
  // If the style has 0 as well, the failure from 3D is returned.
  symbol = styleSymbol;
  return styleSymbol != 0 ? S_OK : rc;
}
