// Raster items as generated geometry: where they come from, and how they look. All of it is asked of their
// stabilizer and their primitive at each call.
#include "interfaces/operator_place.h"
#include "interfaces/view_request.h"
#include "items/item_adapter.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/sketches.h"
#include "raster_items/raster_item.h"
#include "visualisation/hrv_toolbox.h"

// What lines and points have in common.
class VekDrwItemExtAdapter : public VekDrawItemBase,
                             public VekIAlias,
                             public VekIDrwEltInView,
                             public VekISketchElement {
  VEK_COMPONENT(VekDrwItemExtAdapter)
 public:
  // The adapter compares by the item it sits on, so without an item the answer is 0 whatever is
  // passed in.
  int IsEqual(const VekBaseUnknown* other) const override { return Item() && Item()->IsEqual(other); }

  // ---- Where it comes from: without `compute` nobody looks for 3D cells
  VekBody_var GetBody(unsigned char load, unsigned char compute, unsigned char* temporary) override {
    // Callers without interest in the flag pass null, as GetProvFaces does.
    if (temporary) *temporary = 0;
    VekBody_var body;
    // The result code can be dropped here: after a failed search the body is empty, and that is
    // what the caller gets.
    GetPersistentProvBody(body, load, compute);
    return body;
  }
  HRESULT GetPersistentProvBody(VekBody_var& body, unsigned char load, unsigned char compute) override {
    int tag = 0;
    // Without `compute`, or without a stabilizer, the tag stays 0, and the search in the part runs
    // with that 0. This differs from Cell, which gives up before it searches.
    if (compute && Stabilizer()) Stabilizer()->GetBodyTag(&tag);
    body = FindInPart(Place(), tag, load);
    return body ? S_OK : E_FAIL;
  }
  VekIPrdObject_var GetProduct() override { return Item() ? Item()->GetProduct() : VekIProduct_var(); }
  HRESULT SetRepInstance(VekIDftLinkableObject*) override { return S_OK; }
  HRESULT GetRepInstance(VekIDftLinkableObject** instance) override {
    if (!instance) return E_INVALIDARG;
    *instance = nullptr;
    // The instance has been cleared by now, so a caller that ignores E_FAIL finds null and no
    // stale pointer.
    const VekIDftLinkableObject_var place = Place();
    return place ? place.GiveTo(instance) : E_FAIL;
  }
  void SetSectionData(const VekISpecObject_var&) override {}
  VekISpecObject_var GetSectionData() override {
    VekISpecObject_var data;
    int cut = 0;
    // Data alone is not enough: if the stabilizer reports a cut of 0, the caller gets an empty
    // handle although section data exists.
    return SUCCEEDED(GetSectionDataCut(data.Receive(), cut)) && cut ? data : VekISpecObject_var();
  }
  HRESULT GetSectionDataCut(VekISpecObject** sectionData, int& cut) override {
    VekBaseUnknown_var data;
    if (!sectionData) return E_INVALIDARG;
    *sectionData = nullptr;
    // `cut` is written by the stabilizer alone. On the early ways out it keeps what the caller put
    // in, which is why callers start it at 0.
    if (!Stabilizer() || FAILED(Stabilizer()->GetSectionData(data.Receive(), &cut))) return E_FAIL;
    return VekISpecObject_var(data).GiveTo(sectionData);
  }
  VekMathTransformation* GetTransfo() override { return Item() ? Item()->GetTransformation() : nullptr; }
  // Stands for "no segment". Points keep this answer, lines replace it.
  int GetOperatorSegmentNumber() override { return -1; }
  HRESULT IsVolatile() override { return S_OK; }

  // ---- How it looks: written into the primitive's attributes
  HRESULT SetColor(VekLookOwner, unsigned red, unsigned green, unsigned blue) override {
    // The whole set is read, changed in one value and written back through Change, so that line
    // type, thickness and the rest survive. Attributes() gives a copy: without the Change nothing
    // would reach the item.
    VekGraphicAttributeSet attributes = Attributes();
    attributes.SetColor(red, green, blue);
    return Item() ? Item()->Change(Item()->GetGP(), attributes) : E_FAIL;
  }
  HRESULT SetLayer(VekLookOwner, unsigned) override { return E_NOTIMPL; }
  HRESULT CopyGraphicPropertiesDef(const VekIDrawItem_var&) override { return E_NOTIMPL; }

  // ---- Its name and its view
  void SetAlias(const VekUnicodeString&) override {}
  VekUnicodeString GetAlias() override {
    const VekUnicodeString name = VekMsgCatalog::BuildMessage("VekDrwItemCurveExt", GetNameKey());
    // The index counts from 0 and the name from 1: the item with index 0 ends in "1". Without an
    // item the bare name is returned, with no number.
    return Item() ? name + VekUnicodeString().BuildFromNum(Item()->GetGPIndex() + 1) : name;
  }
  VekIView_var GetView() override {
    const VekIDrwEltInView_var result = Stabilizer();
    return result ? result->GetView() : VekIView_var();
  }
  HRESULT GetSketch(const IID& iid, void** out) override {
    const VekISketchElement_var result = Stabilizer();
    return result ? result->GetSketch(iid, out) : E_FAIL;
  }

 protected:
  virtual const char* GetNameKey() const = 0;
  VekDrwItem* Item() const {
    // GetImpl gives the object that this extension was attached to. The cast yields null if that
    // is no VekDrwItem, hence the tests of Item() in the methods above and below.
    return dynamic_cast<VekDrwItem*>(const_cast<VekDrwItemExtAdapter*>(this)->GetImpl(0));
  }
  VekIDftHRVStabilizer* Stabilizer() const { return Item() ? Item()->GetFather() : nullptr; }
  VekIDftLinkableObject_var Place() const {
    return Item() ? Item()->GetRepInstance() : VekIDftLinkableObject_var();
  }
  // A copy, as it is returned by value. Without an item it is a freshly constructed set, so
  // reading from it needs no test.
  VekGraphicAttributeSet Attributes() const {
    VekGraphicAttributeSet attributes;
    if (Item()) Item()->GetAttribut(attributes);
    return attributes;
  }
  // The 3D cell that the primitive was drawn for.
  VekGeometry_var Cell(unsigned char load, unsigned char compute) const {
    VekGraphicPrimitive* primitive = Item() ? Item()->GetGP() : nullptr;
    // Leaves before any search, so the question costs nothing without `compute`. The key is the
    // tag of the primitive itself, whereas GetBody takes the body tag of the stabilizer.
    if (!primitive || !compute) return nullptr;
    return FindInPart(Place(), static_cast<int>(primitive->GetTag()), load);
  }
};
VEK_EXTENSION(VekDrwItemExtAdapter, VekStandalone, VekNull)

// ---- Lines ----

class VekDrwItemCurveExt : public VekDrwItemExtAdapter {
  VEK_COMPONENT(VekDrwItemCurveExt, VekDrwItemExtAdapter)
 public:
  VekListPtrVekFace GetProvFaces(unsigned char load, unsigned char compute) override {
    const VekGeometry_var cell = Cell(load, compute);
    // The body is fetched only if the cell is an edge; for other cells the list is made without
    // one. Its own flags are fixed at 1: a cell has been found, so the caller did ask for
    // `compute`.
    return ListFacesAt(cell, VekEdge_var(cell) ? GetBody(1, 1, nullptr) : VekBody_var());
  }
  VekListPtrVekEdge* GetProvEdges(unsigned char load, unsigned char compute) override {
    // With no edge the list is empty, not null. It is released to the caller, who must delete it;
    // GetProvEdgesList does so by taking it into a unique_ptr.
    auto edges = std::make_unique<VekListPtrVekEdge>();
    if (VekEdge_var edge = Cell(load, compute)) edges->Append(edge);
    return edges.release();
  }
  HRESULT GetProvFacesList(Objects** faces, unsigned char load) override {
    return HandOutCells(GetProvFaces(load, 1), faces);
  }
  HRESULT GetProvEdgesList(Objects** edges, unsigned char load) override {
    const std::unique_ptr<VekListPtrVekEdge> found(GetProvEdges(load, 1));
    return HandOutCells(*found, edges);
  }

  int GetOperatorSegmentNumber() override;

  HRESULT SetLineType(VekLookOwner, unsigned lineType) override;
  HRESULT SetWidth(VekLookOwner, unsigned thickness) override {
    VekGraphicAttributeSet attributes = Attributes();
    attributes.SetThickness(thickness);
    return Item() ? Item()->Change(Item()->GetGP(), attributes) : E_FAIL;
  }
  HRESULT GetDiscretisation(double start, double end, double sag, int* count,
                            VekMathPoint2D** points) override;

 protected:
  const char* GetNameKey() const override { return "VekDrwItemCurveExt.Alias"; }
};
VEK_EXTENSION(VekDrwItemCurveExt, VekCodeExtension, "VekDrwItemCurve")
VEK_ANSWERS(VekDrwItemCurveExt, VekIDrawItem)
VEK_ANSWERS(VekDrwItemCurveExt, VekIAlias)
VEK_ANSWERS(VekDrwItemCurveExt, VekIDrwEltInView)
VEK_ANSWERS(VekDrwItemCurveExt, VekISketchElement)

// On which side of the profile the border of a breakout lies: numbered as exact views do it.
static int FindSide(VekIDftGenBreakOut& breakout, const Polyline& border, const VekIView_var& view) {
  // The corners are in the plane of the profile, not in the view. They have to be carried over
  // before any distance means something.
  const ViewRegion region = ReadRegion(FindProfile(&breakout), ViewRegion::kOutside);
  const VekIGenerSpec_var parameters = view;
  // Side 1 is also the answer if the border has no segments or the view no generation parameters,
  // since nothing can be measured then.
  if (region.corners.empty() || !border.CountSegments() || !parameters) return 1;  // a circle has one
  const VekMathPlane projection = parameters->GetProjectionPlane();
  std::vector<VekMathPoint2D> corners;
  for (const VekMathPoint2D& corner : region.corners) {
    double x = 0, y = 0;
    // Eval leads from the profile's plane into space, Project from there into the 2D coordinates
    // of the projection plane.
    projection.Project(region.plane.Eval(corner.GetX(), corner.GetY()), x, y);
    corners.emplace_back(x, y);
  }
  VekMathPoint2D start, end;
  // Only the ends of the border go through this step; the corners come straight from the
  // projection. Both must be in the same coordinates for the comparison below.
  GetPointInUnbreakView(view, border.GetPoints().front(), start);
  GetPointInUnbreakView(view, border.GetPoints().back(), end);
  int nearest = 0;
  double least = VekMathInfinite;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // The remainder closes the profile: with four corners, the side for i = 3 runs from corner 3
    // back to corner 0.
    const Polyline::Segment side{corners[i], corners[(i + 1) % corners.size()], 0, 0};
    // Both ends count, since one alone can't tell neighbours apart. In a square with corners
    // (0,0), (10,0), (10,10), (0,10), a border from (0,0) to (10,0) scores 0 on the first side.
    // The second and the fourth score 10 each, though each touches one end. So the first side
    // wins.
    const double distance = start.DistanceTo(side.FindNearest(start)) + end.DistanceTo(side.FindNearest(end));
    // On a tie the side with the lower number stays.
    if (distance >= least) continue;
    least = distance;
    nearest = static_cast<int>(i) + 1;
  }
  return nearest;
}

// What an operator drew by itself has no tag.
int VekDrwItemCurveExt::GetOperatorSegmentNumber() {
  VekGraphicPrimitive* primitive = Item() ? Item()->GetGP() : nullptr;
  VekISpecObject_var drawnBy;
  int isCut = 0;
  // A tag means that the primitive was drawn for a 3D cell, so no operator side fits it. The call
  // wants `isCut`, but its value plays no part here.
  if (!primitive || primitive->GetTag() || FAILED(GetSectionDataCut(drawnBy.Receive(), isCut))) return -1;
  // The conversion picks the case: if the section data is no breakout the handle is empty and the
  // answer is -1.
  const VekIDftGenBreakOut_var breakout = drawnBy;
  return breakout ? FindSide(*breakout, ReadPolyline(primitive), GetView()) : -1;
}

// A line of type 0 is kept as a zig-zag, any other one in its plain form.
HRESULT VekDrwItemCurveExt::SetLineType(VekLookOwner, unsigned lineType) {
  if (!Item() || !Item()->GetGP()) return E_FAIL;
  VekGraphicAttributeSet attributes = Attributes();
  // The old type must be read before the new one is set below. Only a crossing between 0 and
  // another type needs a new primitive: 1 to 0 makes the zig-zag, 0 to 3 undoes it, and 1 to 3
  // changes the attribute alone.
  const bool wasZigZag = attributes.GetLineType() == 0, isZigZag = lineType == 0;
  // Starts as the present primitive, so that Change gets a valid form if neither conversion runs.
  VekGraphicPrimitive* form = Item()->GetGP();
  if (isZigZag && !wasZigZag) VekDrwHRVToolbox::CreateZigZagGP(Item()->GetGP(), &form, Item()->GetFather());
  if (wasZigZag && !isZigZag) VekDrwHRVToolbox::CreateUnZigZagGP(Item()->GetGP(), &form);
  attributes.SetLineType(lineType);
  return Item()->Change(form, attributes);
}

// The corners between two lengths along the line.
HRESULT VekDrwItemCurveExt::GetDiscretisation(double start, double end, double, int* count,
                                              VekMathPoint2D** points) {
  if (!count || !points) return E_INVALIDARG;
  const double tolerance =
      VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekGeneralTolerance, 0.001, GetImpl(0));
  const Polyline line = ReadPolyline(Item() ? Item()->GetGP() : nullptr);
  std::vector<VekMathPoint2D> corners;
  for (int i = 0; i < line.CountSegments(); ++i) {
    const Polyline::Segment segment = line.GetSegment(i);
    // The loop collects the corners in which segments end. The very first corner ends none and has
    // to be added apart.
    if (i == 0 && start <= tolerance) corners.push_back(segment.from);
    // Nothing is interpolated at `start` or `end`; only real corners between them count. With
    // segment ends at 5 and 12, the range 0 to 12 gives three points and 1 to 12 gives two. The
    // range 1 to 10 gives only the corner at 5, which fails below.
    if (segment.end - start > -tolerance && end - segment.end > -tolerance) corners.push_back(segment.to);
  }
  // One corner makes no line. The caller's count and pointer are untouched in that case.
  if (corners.size() < 2) return E_FAIL;
  *count = static_cast<int>(corners.size());
  *points = new VekMathPoint2D[corners.size()];
  // The array comes from new[] and passes to the caller, who has to free it with delete[].
  std::copy(corners.begin(), corners.end(), *points);
  return S_OK;
}

// ---- Points ----

class VekDrwItemPointExt : public VekDrwItemExtAdapter, public IDMPoint2D {
  VEK_COMPONENT(VekDrwItemPointExt, VekDrwItemExtAdapter)
 public:
  HRESULT GetPersistentProvVertex(VekVertex_var& vertex, unsigned char load) override {
    // The tag of the marker leads to the vertex, as the tag of a line leads to its edge.
    vertex = Cell(load, 1);
    return vertex ? S_OK : E_FAIL;
  }
  VekVertex* GetProvVertex(unsigned char load, unsigned char compute) override {
    // Stays null if no vertex is found, so callers have to test the pointer.
    VekVertex* out = nullptr;
    if (VekVertex_var vertex = Cell(load, compute)) vertex.GiveTo(&out);
    return out;
  }

  HRESULT GetPointCoordinates(double point[2]) override {
    const float* xy = nullptr;
    int count = 0;
    if (!point) return E_INVALIDARG;
    if (Marker()) Marker()->GetPoints(xy, count);
    // One test covers both a missing marker and a marker without points, as the count starts at 0.
    if (!count) return E_FAIL;
    // The first point alone is the position. It is kept in float and only widened to double here.
    point[0] = xy[0];
    point[1] = xy[1];
    return S_OK;
  }
  HRESULT GetMathPoint(VekMathPoint2D** point) override {
    // The object made below belongs to the caller; on failure the pointer is null.
    double xy[2];
    if (!point) return E_INVALIDARG;
    *point = nullptr;
    if (FAILED(GetPointCoordinates(xy))) return E_FAIL;
    *point = new VekMathPoint2D(xy[0], xy[1]);
    return S_OK;
  }

  // A point keeps its symbol where a line has its type.
  HRESULT GetTypeFrom3D(int& symbol) override {
    if (!Marker()) return E_FAIL;
    symbol = Marker()->GetSymbolType();
    return S_OK;
  }
  HRESULT SetLineType(VekLookOwner, unsigned symbol) override {
    if (!Marker()) return E_FAIL;
    const float* xy = nullptr;
    int count = 0;
    Marker()->GetPoints(xy, count);
    // The symbol is given to the constructor, so a change means a new marker with the old points.
    const VekGraphicPrimitive_var marker = new Vek2DMarkerGP(xy, count, static_cast<int>(symbol));
    // Without the tag the new marker would lose its link to the 3D vertex, since Cell searches by
    // it.
    marker->SetTag(Marker()->GetTag());
    // Item() needs no test: a marker was found, and Marker() only finds one through the item.
    return Item()->Change(marker, Attributes());
  }
  HRESULT SetWidth(VekLookOwner, unsigned) override { return E_NOTIMPL; }

 protected:
  const char* GetNameKey() const override { return "VekDrwItemPointExt.Alias"; }

 private:
  // Null in three cases: no item, no primitive, or a primitive of another kind.
  Vek2DMarkerGP* Marker() const { return dynamic_cast<Vek2DMarkerGP*>(Item() ? Item()->GetGP() : nullptr); }
};
VEK_EXTENSION(VekDrwItemPointExt, VekCodeExtension, "VekDrwItemPoint")
VEK_ANSWERS(VekDrwItemPointExt, VekIDrawItem)
VEK_ANSWERS(VekDrwItemPointExt, VekIAlias)
VEK_ANSWERS(VekDrwItemPointExt, VekIDrwEltInView)
VEK_ANSWERS(VekDrwItemPointExt, VekISketchElement)
VEK_ANSWERS(VekDrwItemPointExt, IDMPoint2D)
