/*
 * Makes, ties down and removes the geometry that views are built from, and tells whether a profile
 * crosses the breaks of a view. A pick is resolved once, when PickedElement is constructed; its
 * link and its product list are then built from the info kept there. New views and imported
 * geometry come from the factory of the container that holds the given sheet or view. Some calls
 * end the edition of a sketch that the caller may have had open. Deletion starts from the view and
 * finds what belongs to it from there.
 */
#include "api/creation_geometry.h"

#include "interfaces/operator_place.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/products/structure.h"
#include "platform/sketch/planes.h"
#include "view_spec/axis_system.h"

static VekIDrwFactory_var FactoryOf(const VekISpecObject_var& feature) {
  return feature ? feature->GetFeatContainer() : VekIContainer_var();
}

// A constructor cannot report a failure: if the pick has no info, both members stay null, and Link
// then returns null.
PickedElement::PickedElement(VekBaseUnknown* picked) {
  if (SUCCEEDED(
          VekDfsLinksToolbox::GetPLOInfoFromOmbObjInCtx(VekOmbObjectInContext_var(picked), info.Receive())))
    info->GetObject(object.Receive());
}
VekIDftLinkableObject_var PickedElement::Link() const {
  VekOmbObjectInContext_var inContext;
  VekIDftLinkableObject_var link;
  if (info && SUCCEEDED(info->GetObjectInContext(inContext.Receive())))
    VekDfsLinksToolbox::BuildDftLink(inContext, link.Receive());
  return link;
}

// ---- Profiles ----

VekISketch_var CreationGeometry::CreateSketch(const VekISheet_var& sheet, const VekMathPlane& plane) {
  return VekCreateSketch(FactoryOf(sheet), plane);
}

HRESULT CreationGeometry::CreateWorkSketch(const VekISheet_var& sheet, VekISketch_var& sketch,
                                           const VekMathPlane& plane, const VekMathPoint2D* origin) {
  VekISpecObject_var feature = sheet;
  VekISketch_var current = sheet ? sheet->GetCurrentView() : VekIView_var();
  VekIDrwFactory_var factory = FactoryOf(feature);
  if (!feature || !current || !factory) return E_FAIL;
  // The edition of the current view ends here and is not reopened, even if the creation below
  // fails.
  if (current->IsInEdition()) current->CloseEdition();
  VekIView_var view;
  HRESULT rc = factory->CreateView(VekIView::ClassId(), view.ReceiveAny());
  sketch = view;
  if (!view) return rc;
  view->SetViewType(VekDrwProfileSketch);
  if (VekIGenerSpec_var parameters = view) {
    parameters->SetProjectionPlane(plane);
    if (origin) parameters->SetViewVector2D(origin->GetX(), origin->GetY());
  }
  return rc;
}

// ---- What a view was made from ----

HRESULT CreationGeometry::SetImportedGeometry(ImportedKind kind, const VekIView_var& view,
                                              const VekIPLMNavRepOccurrence_var& occurrence,
                                              const VekFace_var& face, const VekBody_var& body) {
  constexpr char kImported[] = "ImportedGeomList";
  if (!view || !occurrence || !face || !body) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  // A section takes precedence over a projection; the imported geometry is stored on whichever of
  // them is used.
  const VekISpecObject_var section = parameters->GetSection(),
                           viewOperator = section ? section : parameters->GetProjection();
  const VekISketch_var sketch = FindProfile(viewOperator);
  VekIDrwFactory_var factory = FactoryOf(view);
  if (!sketch || !factory) return E_FAIL;

  VekIDrwImportedGeometry_var imported;
  kind == kProjectedAxis
      ? factory->CreateProjectedAxis(VekIDrwImportedGeometry::ClassId(), imported.ReceiveAny())
      : factory->CreateProjectedPlane(VekIDrwImportedGeometry::ClassId(), imported.ReceiveAny());
  if (!imported) return E_FAIL;
  // Geometry and constraints are added while the sketch is open. It is closed at the end even if
  // the caller had opened it.
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  // The list attribute is made on the first import only; later ones are added to the same list.
  if (!VekFields(viewOperator).Has(kImported))
    viewOperator->AddListAttribute(kImported, VekComponentAttribute);
  VekFields(viewOperator).AddFeature(kImported, imported);
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLink(occurrence, link.Receive());
  imported->SetTopology(VekISpecObject_var(view)->GetFeatContainer(), face, body, link, nullptr);
  imported->CreateConnector();

  // The profile follows the face, where it sees it as a line. A profile that lies in the face has nothing to
  // be tied to, and is as good.
  VekListValVekI2DWFGeometry_var lines;
  sketch->GetComponents(VekI2DLine::ClassName(), lines);
  VekI2DWFFactory_var geometry = sketch;
  VekI2DWFGeometry_var element = geometry->CreateFromImportedGeometry(imported);
  // The list counts from 1, so lines[1] is the first line of the profile. Without a line or an
  // element no constraint is made, and the answer is still S_OK.
  if (lines.Size() && element) {
    // A projected axis makes the line coincide with it. A projected plane only keeps it parallel;
    // for a section a distance is added, so that the cut keeps its offset from the face as well as
    // its direction.
    geometry->CreateConstraint(lines[1], element, nullptr,
                               kind == kProjectedAxis ? VekSketchCoincidence : VekSketchParallelism);
    if (kind == kProjectedPlane && section)
      geometry->CreateConstraint(lines[1], element, nullptr, VekSketchDistance);
  }
  if (sketch->IsInEdition()) sketch->CloseEdition();
  return S_OK;
}

HRESULT CreationGeometry::CreateViewAxisSystem(const VekMathPlane& plane, const VekIView_var& view) {
  if (!view) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  SetAxisSystemOrigin(view, plane.GetOrigin());
  parameters->SetProjectionPlane(plane);
  return S_OK;
}

HRESULT CreationGeometry::DeleteView(const VekIView_var& view) {
  // Looked up before the deletion, since it is found through the view. If deleting the view fails,
  // the make-up stays. A view without one, such as a work sketch, gives the result of its own
  // deletion.
  VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(view);
  HRESULT rc = VekDibProtectedServices::DeleteSpecAndConnection(view);
  return SUCCEEDED(rc) && makeUp ? VekDibProtectedServices::DeleteSpecAndConnection(makeUp) : rc;
}

HRESULT CreationGeometry::DeleteSectionReferenceView(const VekIView_var& view) {
  if (!view) return E_INVALIDARG;
  VekIGenerSpec_var parameters = view->GetGenerSpec();
  // Found through the section, so this has to run while the view still has it, before DeleteView
  // is called on the view itself.
  const VekIView_var reference =
      FindCalloutView(parameters ? parameters->GetSection() : VekISpecObject_var());
  return reference ? DeleteView(reference) : E_FAIL;
}

// ---- Products ----

HRESULT PickedElement::ListProduct(VekIUnknownList_var& sources) const {
  VekIPrdObject_var product;
  VekIPLOInfo_var productInfo;
  info->GetProduct(product.Receive());
  if (HRESULT rc = CreationGeometry::BuildProductPLOInfo(product, productInfo.Receive()); FAILED(rc))
    return rc;
  sources = new VekIUnknownListImpl;
  sources->Add(0, productInfo);
  return S_OK;
}

HRESULT CreationGeometry::BuildProductPLOInfo(VekBaseUnknown* product, VekIPLOInfo** info) {
  if (!product || !info) return E_INVALIDARG;
  *info = nullptr;
  VekIPLOFactory* factory = VekGetPLOFactory();
  VekListValVekIPrdObject_var path;
  VekIPrdObject_var object = product;
  if (!factory || !object) return E_FAIL;
  if (HRESULT rc = factory->GetProductPath(product, path); FAILED(rc)) return rc;
  VekILinkableObject_var occurrence = object;
  VekIPrdObject_var root;
  // An object outside a context is its own occurrence. One inside a context is looked up from the
  // root product along the path; the first call has to come first, as it yields the root for the
  // second.
  if (object->IsInContext() && (FAILED(object->GetRootProduct(VekIPrdObject::ClassId(), root.ReceiveAny())) ||
                                FAILED(factory->GetLinkableOccurrence(root, path, occurrence.Receive()))))
    return E_FAIL;
  VekIPLOInfo_var created;
  if (!occurrence || FAILED(factory->CreatePLOInfo(created.Receive())) || !created) return E_FAIL;
  HRESULT rc = created->SetOccurrence(occurrence);
  // Hands the reference over to the caller. If SetOccurrence failed, `*info` stays null.
  return SUCCEEDED(rc) ? created.GiveTo(info) : rc;
}

// ---- Broken views ----

bool CreationGeometry::IsProfileAcrossBreak(const VekIView_var& view,
                                            const VekListValVekMathPoint2D& points) {
  VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  VekIDrwBreakView_var breakView = parameters ? parameters->GetBreakView() : VekISpecObject_var();
  VekIUnknownList_var lines;
  if (!breakView || points.Size() < 2 || FAILED(breakView->GetBreakLines(1, lines.Receive())) || !lines)
    return false;
  const VekMathVector2D direction = breakView->GetDirection();
  // Everything is compared along one sheet axis, that of the larger component: a direction of (0,
  // 1) compares y, (1, 0) compares x, and a tie falls to x.
  const bool vertical = std::abs(direction.GetY()) > std::abs(direction.GetX());
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekBoxTolerance, view);
  auto coordinate = [&](double x, double y) { return vertical ? y : x; };
  auto startOf = [&](const VekListValVekISpecObject_var* curves) {
    double start[2] = {}, end[2] = {};
    if (VekI2DCurve_var curve = curves && curves->Size() ? (*curves)[1] : VekISpecObject_var())
      curve->GetEndPoints(start, end);
    return coordinate(start[0], start[1]);
  };

  double gapStart = VekMathInfinite, gapEnd = -VekMathInfinite;
  unsigned count = 0;
  lines->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDrwBrokenLines_var broken;
    VekListValVekISpecObject_var *first = nullptr, *second = nullptr;
    if (FAILED(lines->Item(i, VekIDrwBrokenLines::ClassId(), broken.ReceiveAny())) ||
        FAILED(broken->GetSketchElements(&first, &second)))
      continue;
    // GetSketchElements leaves its two lists to the caller, who has to free them.
    std::unique_ptr<VekListValVekISpecObject_var> ownsFirst(first), ownsSecond(second);
    // All breaks count as one gap, from the lowest first line to the highest second line. Breaks
    // at 40 to 60 and 100 to 120 give 40 to 120: a profile from 30 to 130 runs across, one from 30
    // to 80 does not.
    gapStart = std::min(gapStart, startOf(first));
    gapEnd = std::max(gapEnd, startOf(second));
  }
  double low = VekMathInfinite, high = -VekMathInfinite;
  for (const VekMathPoint2D& point : points) {
    low = std::min(low, coordinate(point.GetX(), point.GetY()));
    high = std::max(high, coordinate(point.GetX(), point.GetY()));
  }
  return low < gapStart + tolerance && high > gapEnd + tolerance;
}
