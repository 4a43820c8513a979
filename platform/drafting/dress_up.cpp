// Axis lines, center lines, threads, area fills and breaks as features of their view.
//
// An element made for a 3D face looks at it again whenever it is built, and is to be removed when the face is
// gone or no longer looks the part. One drawn by hand follows the points that it was drawn on.
#include "platform/drafting/dress_up.h"

#include "platform/drafting/connector_services.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/topology.h"
#include "platform/part/threads.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketch.h"
#include "platform/styles/pattern_descriptions.h"

using namespace vek::dress_up;

VEK_FEATURE_TYPES(dress_up,
                  {.name = kDressUp,
                   .attributes = {{.name = kConnector, .kind = VekComponentAttribute},
                                  {.name = kLinkedObject, .kind = VekExternalAttribute},
                                  {.name = kReferenceFeature, .kind = VekExternalAttribute},
                                  {.name = kPoints, .kind = VekFeatureAttribute, .list = true}}},
                  {.name = kAxisLine,
                   .base = kDressUp,
                   .attributes = {{.name = kGeometry, .kind = VekRealAttribute, .list = true},
                                  {.name = kOverruns, .kind = VekRealAttribute, .list = true},
                                  {.name = kAgainstFace, .kind = VekBooleanAttribute},
                                  {.name = kRoom, .kind = VekRealAttribute, .list = true}}},
                  {.name = kCenterLine,
                   .base = kDressUp,
                   .attributes = {{.name = kGeometry, .kind = VekRealAttribute, .list = true},
                                  {.name = kOverruns, .kind = VekRealAttribute, .list = true},
                                  {.name = kDirection, .kind = VekRealAttribute, .list = true},
                                  {.name = kReaches, .kind = VekRealAttribute, .list = true},
                                  {.name = kRoom, .kind = VekRealAttribute, .list = true}}},
                  {.name = kThread,
                   .base = kCenterLine,
                   .attributes = {{.name = kThreadRadius, .kind = VekRealAttribute},
                                  {.name = kOfResult, .kind = VekBooleanAttribute, .value = false},
                                  {.name = kAxisReach, .kind = VekRealAttribute, .value = 0.0}}},
                  {.name = kAreaFill,
                   .attributes = {{.name = kGeometry, .kind = VekRealAttribute, .list = true},
                                  {.name = kLoops, .kind = VekRealAttribute, .list = true},
                                  {.name = kOwnPattern, .kind = VekComponentAttribute},
                                  {.name = kSharedPattern, .kind = VekFeatureAttribute},
                                  {.name = kReferenceFeature, .kind = VekExternalAttribute}}},
                  {.name = kBreakS,
                   .base = kDressUp,
                   .attributes = {{.name = kGeometry, .kind = VekRealAttribute, .list = true},
                                  {.name = kOperator, .kind = VekFeatureAttribute},
                                  {.name = kSide, .kind = VekIntegerAttribute, .value = 0},
                                  {.name = kHollow, .kind = VekBooleanAttribute, .value = false},
                                  {.name = kReplacedItems, .kind = VekFeatureAttribute, .list = true}}},
                  {.name = "HlrViewFeat",
                   .attributes = {{.name = kBreakEdges, .kind = VekComponentAttribute, .list = true},
                                  {.name = kMarksOutOfSight, .kind = VekComponentAttribute, .list = true}}})

// ---- What all of them share ----

void vek::dress_up::StoreLink(VekBaseUnknown* feature, const char* attribute, VekBaseUnknown* object) {
  VekISpecAttrAccess_var access = feature;
  access->SetExternalObject(access->GetAttrKey(attribute), object);
}

VekIDftLinkableObject_var vek::dress_up::ReadLink(VekBaseUnknown* feature, const char* attribute) {
  VekISpecAttrAccess_var access = feature;
  VekISpecAttrKey_var key = access->GetAttrKey(attribute);
  VekIDftLinkableObject_var link;
  if (access->HasValue(key))
    VekDfsLinksToolbox::GetExternalObject(access, key, 0, 0, 0, nullptr, link.Receive());
  return link;
}

namespace {

enum LineType { kSolid = 1, kDashed = 3, kChain = 4 };

constexpr double kOverrunOnPaper = 3;  // millimetres that a line runs on beyond what it marks

VekMathPoint2D PositionOf(const VekISpecObject_var& element) {
  double x = 0, y = 0;
  if (VekI2DPoint_var point = element) point->GetCoordinates(x, y);
  return {x, y};
}

void Redraw(VekBaseUnknown* element) {
  VekDibVisuEventsToolbox::DispatchModify(element);
}
// Whoever listens is told of real changes only: updates say again where each line stands.
HRESULT Change(VekBaseUnknown* element, const char* attribute, const VekRawColldouble& values) {
  const VekRawColldouble old = VekFields(element).GetDoubles(attribute);
  if (std::equal(old.begin(), old.end(), values.begin(), values.end())) return S_OK;
  HRESULT rc = VekFields(element).SetDoubles(attribute, values);
  Redraw(element);
  return rc;
}

// The lines of an unfolded section behind which it shows the face. The edges of whole bodies know none: then
// any.
VekListValVekBaseUnknown_var ListSegments(const VekISection_var& section, VekFace* face,
                                          const VekIView_var& view, const VekIDftLinkableObject_var& object) {
  VekListValVekBaseUnknown_var segments;
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  VekListPtrVekGeometry faces;
  faces.Append(face);
  if (generated)
    for (const VekIDrawItem_var& item : generated->SearchListDrawItem(&faces, object)) {
      VekISpecObject_var segment;
      int cut = 0;
      if (SUCCEEDED(item->GetSectionDataCut(segment.Receive(), cut)) && segment && !segments.Locate(segment))
        segments.Append(segment);
    }
  if (segments.Size()) return segments;
  VekListValVekI2DWFGeometry_var lines;
  if (VekISketch_var profile = section->GetSketch()) profile->GetComponents("VekI2DLine", lines);
  for (const VekI2DWFGeometry_var& line : lines) segments.Append(line);
  return segments;
}

// Unfolded sections lay each piece of a body in a place of its own. An element stays with the piece where it
// is.
struct Piece {
  VekMathTransformation placement;
  VekBaseUnknown_var line = nullptr;  // of the section's profile; null for a whole body
};
Piece FindPiece(VekFace* face, VekBaseUnknown* element, const VekIView_var& view,
                const VekIDftLinkableObject_var& object, const VekMathTransformation& folded) {
  const VekIGenerSpec_var parameters = view;
  const VekISection_var section = parameters->GetSection();
  const VekRawColldouble present = VekFields(element).GetDoubles(kGeometry);
  if (!face || !section || !VekFields(section).GetInteger("Depli") || present.Size() < 2) return {folded};
  VekMathPoint2D place(present[1], present[2]);
  GetPointInUnbreakView(view, place, place);
  auto* cylinder = dynamic_cast<VekCylinder*>(face->GetSurface()->GetBasicSurface());
  VekSurParam inside;
  face->GetInteriorParam(inside);
  const VekMathPoint marked =
      cylinder ? cylinder->GetAxis().GetOrigin() : face->GetSurface()->EvalPoint(inside);
  Piece found{folded};
  double nearest = VekMathInfinite;
  for (const VekBaseUnknown_var& segment : ListSegments(section, face, view, object)) {
    VekMathTransformation* answer = nullptr;
    if (FAILED(section->GetUnfoldTransformation(segment, &answer)) || !answer) continue;
    const VekMathTransformation piece = *std::unique_ptr<VekMathTransformation>(answer) * folded;
    double x = 0, y = 0;
    parameters->GetProjectionPlane().Project(piece * marked, x, y);
    const double distance = place.DistanceTo({x, y});
    if (distance >= nearest) continue;
    nearest = distance;
    found = {piece, segment};
  }
  return found;
}

// A face of what the element belongs to, as its view shows it. Null when it lies in no view, or the view's
// copy of the part is gone.
std::unique_ptr<VekDrwFaceAnalyzer> LookAt(VekFace* face, VekBaseUnknown* element) {
  VekIDrwEltInView_var inView = element;
  VekIView_var view = inView ? inView->GetView() : VekIView_var();
  VekIGenerSpec_var parameters = view;
  if (!parameters) return nullptr;
  VekIDftLinkableObject_var object = ReadLink(element, kLinkedObject);
  if (!object && VekFields(element).IsSet(kLinkedObject)) return nullptr;
  VekMathTransformation placement;
  if (object) VekDfsLinksToolbox::GetRelativeTransfo(object, view, placement);
  const Piece piece = FindPiece(face, element, view, object, placement);
  auto analyzer = std::make_unique<VekDrwFaceAnalyzer>(face, parameters->GetProjectionPlane(), view, object,
                                                       &piece.placement);
  analyzer->KeepToPiece(piece.line);
  return analyzer;
}

// The face that an element was made for.
class ShownFace {
 public:
  explicit ShownFace(VekBaseUnknown* element) {
    VekListPtrVekCell cells;
    VekCntrTopoUtilities::GetTopology(VekFields(element).GetFeature(kConnector), cells);
    face = cells.Size() ? VekFace_var(cells[1]) : VekFace_var();
    if (face) analyzer = LookAt(face, element);
  }
  VekFace_var face;
  std::unique_ptr<VekDrwFaceAnalyzer> analyzer;  // null when the face is gone
};

}  // namespace

// In its father's view; breaks, and the letters and arrows of marks, lie one level deeper.
class VekEElementInView : public VekIDrwEltInView, public VekIDftElementInView {
  VEK_COMPONENT(VekEElementInView)
 public:
  VekIView_var GetView() override {
    for (VekISpecObject_var father = VekISpecObject_var(GetImpl(0))->GetFather(); father;
         father = father->GetFather())
      if (VekIView_var view = father) return view;
    return nullptr;
  }
  HRESULT GetView(VekIDftView** view) override {
    VekIDftView_var found = GetView();
    return found ? found.GiveTo(view) : E_FAIL;
  }
};
VEK_EXTENSION(VekEElementInView, VekCodeExtension, kDressUp, kAreaFill, "DrwPicture", "DrwAnnotation",
              "DrwCallout", "MarkupArrow", "DrwSubSketchWithLink")
VEK_ANSWERS(VekEElementInView, VekIDrwEltInView)
VEK_ANSWERS(VekEElementInView, VekIDftElementInView)

class VekEDressUp : public virtual VekIDrwDressUp,
                    public VekIGenDrwDelete,
                    public VekIBuild,
                    public VekIMove2D,
                    public VekIMovePoints2D {
  VEK_COMPONENT(VekEDressUp)
 public:
  HRESULT Move(const VekMathTransformation2D& transformation) override {
    return MovePoints([&](const VekMathPoint2D& point) { return transformation * point; });
  }
  VekIDftLinkableObject_var GetLinkableObject() override { return ReadLink(GetImpl(0), kLinkedObject); }
  VekISpecObject_var GetReferenceFeature() override {
    VekIDftLinkableObject_var link = ReadLink(GetImpl(0), kReferenceFeature);
    return link ? link->GetLinkedObject(1) : VekBaseUnknown_var();
  }
  void SetReferenceFeature(const VekISpecObject_var& feature) override {
    StoreLink(GetImpl(0), kReferenceFeature, feature);
  }
  int GetInvalidState() override { return invalid_; }
  // What a 3D source published lives as long as the source says.
  HRESULT GetState(int& state) override {
    state = VekDrwAxlCtrlThdServices::IsGeneratedSR(GetImpl(0)) ? 1 : 0;
    return S_OK;
  }
  int Build() override {
    const VekIView_var view = VekIDrwEltInView_var(GetImpl(0))->GetView();
    const bool staysAsItIs = IsTiedToFace() && view && view->GetViewKind() != 0;
    invalid_ = !staysAsItIs && !Follow() && !VekDrwAxlCtrlThdServices::WaitsForItsFile(this);
    Redraw(GetImpl(0));
    return 0;
  }

 protected:
  // Takes the place of what it marks now; false when that is gone.
  virtual bool Follow() = 0;
  bool IsTiedToFace() { return VekFields(GetImpl(0)).IsSet(kConnector); }
  void GetCellAndBody(VekCell_var& cell, VekBody_var& body) {
    VekISpecObject_var connector = VekFields(GetImpl(0)).GetFeature(kConnector);
    VekListPtrVekCell cells;
    VekCntrTopoUtilities::GetTopology(connector, cells);
    cell = cells.Size() ? VekCell_var(cells[1]) : VekCell_var();
    VekCntrTopoUtilities::GetBodyFromConnector(connector, body.Receive());
  }

 private:
  int invalid_ = 0;
};
VEK_EXTENSION(VekEDressUp, VekCodeExtension)

// ---- Axis lines ----

// The axis line another one, as it is drawn now.
static bool RunsAgainst(VekBaseUnknown* element, const VekMathLine2D& line) {
  const VekRawColldouble ends = VekFields(element).GetDoubles(kGeometry);
  return ends.Size() == 4 &&
         VekMathVector2D(ends[3] - ends[1], ends[4] - ends[2]) * (line.Eval(1) - line.GetOrigin()) < 0;
}

class VekEAxisLine : public VekEDressUp, public VekIDrwAxisLine {
  VEK_COMPONENT(VekEAxisLine)
 public:
  HRESULT GetReference(VekCell_var& cell, VekBody_var& body, VekIDftLinkableObject_var& object,
                       VekMathLine2D& line, unsigned char& valid) override {
    GetCellAndBody(cell, body);
    object = GetLinkableObject();
    valid = GetLine(line);
    return S_OK;
  }
  HRESULT SetLine(const VekMathLine2D& line) override {
    VekMathPoint2D start = line.GetOrigin(), end = start + line.GetDirection() * line.GetLength();
    return Change(GetImpl(0), kGeometry, {start.GetX(), start.GetY(), end.GetX(), end.GetY()});
  }
  HRESULT GetLines(VekListVal<VekMathLine2D>& lines, VekRawColldouble& starts,
                   VekRawColldouble& ends) override {
    VekMathLine2D line;
    if (!GetLine(line)) return E_FAIL;
    lines.Append(line);
    starts.Append(0);
    ends.Append(line.GetLength());
    return S_OK;
  }
  HRESULT MovePoints(const VekPointMotion& move) override {
    return Change(GetImpl(0), kGeometry, VekMovePoints(VekFields(GetImpl(0)).GetDoubles(kGeometry), 2, move));
  }
  HRESULT SetOverruns(const VekRawColldouble& starts, const VekRawColldouble& ends) override {
    if (!starts.Size() || !ends.Size()) return E_INVALIDARG;
    VekMathLine2D line;
    if (IsTiedToFace() && LookAtFace(line))
      VekFields(GetImpl(0)).SetBoolean(kAgainstFace, RunsAgainst(GetImpl(0), line));
    return Change(GetImpl(0), kOverruns, {starts[1], ends[1]});
  }
  bool GetLine(VekMathLine2D& line) {
    const VekRawColldouble ends = VekFields(GetImpl(0)).GetDoubles(kGeometry);
    return ends.Size() == 4 && SUCCEEDED(line.Set({ends[1], ends[2]}, VekMathPoint2D(ends[3], ends[4])));
  }

 protected:
  bool Follow() override {
    VekMathLine2D line;
    if (IsTiedToFace()) {
      if (!LookAtFace(line)) return false;
      // The view may have been turned over since. Older drawings don't tell.
      const VekFields fields(GetImpl(0));
      if (fields.IsSet(kOverruns) && fields.GetBoolean(kAgainstFace, RunsAgainst(GetImpl(0), line)))
        line.Set(line.Eval(1), line.GetOrigin());
    } else {
      VekListValVekISpecObject_var points = VekFields(GetImpl(0)).GetFeatures(kPoints);
      if (points.Size() < 2) return !VekFields(GetImpl(0)).IsSet(kPoints);
      if (FAILED(line.Set(PositionOf(points[1]), PositionOf(points[2])))) return false;
    }
    SetLine(line);
    return true;
  }

 private:
  bool LookAtFace(VekMathLine2D& line) {
    ShownFace shown(GetImpl(0));
    int mode = 1, version = 0;
    return shown.analyzer && shown.analyzer->GetRelimitedAxis2D(line, mode, version) == S_OK;
  }
};
VEK_EXTENSION(VekEAxisLine, VekDataExtension, kAxisLine)
VEK_ANSWERS(VekEAxisLine, VekIDrwDressUp)
VEK_ANSWERS(VekEAxisLine, VekIDrwAxisLine)
VEK_ANSWERS(VekEAxisLine, VekIGenDrwDelete)
VEK_ANSWERS(VekEAxisLine, VekIBuild)
VEK_ANSWERS(VekEAxisLine, VekIMove2D)
VEK_ANSWERS(VekEAxisLine, VekIMovePoints2D)

HRESULT vek::dress_up::PlaceAxisLine(VekBaseUnknown* element, const VekMathLine2D& line) {
  VekMathPoint2D start = line.GetOrigin(), end = line.Eval(1);
  if (VekFields(element).IsSet(kOverruns) && RunsAgainst(element, line)) std::swap(start, end);
  return Change(element, kGeometry, {start.GetX(), start.GetY(), end.GetX(), end.GetY()});
}

// ---- Center lines and threads ----

HRESULT vek::dress_up::PlaceCenterLine(VekBaseUnknown* element, const VekMathPoint2D& center,
                                       const VekRawColldouble& arms) {
  VekRawColldouble values = {center.GetX(), center.GetY()};
  values.VekList1::Append(arms);
  return Change(element, kGeometry, values);
}

// How far a line runs on at one of its ends, which may be less than nothing.
static double GetOverrun(VekBaseUnknown* element, int end) {
  const VekRawColldouble rooms = VekFields(element).GetDoubles(kRoom);
  const double usual = kOverrunOnPaper / VekGetScaleOnPaper(element);
  return end <= rooms.Size() ? std::min(usual, rooms[end]) : usual;
}

std::optional<std::array<VekMathPoint2D, 2>> vek::dress_up::GetDrawnEnds(VekBaseUnknown* element) {
  const VekFields fields(element);
  const VekRawColldouble ends = fields.GetDoubles(kGeometry), overruns = fields.GetDoubles(kOverruns);
  if (ends.Size() < 4) return {};
  const VekMathPoint2D start(ends[1], ends[2]), end(ends[3], ends[4]);
  const VekMathDirection2D along = end - start;
  const double atStart = overruns.Size() ? overruns[1] : GetOverrun(element, 1),
               atEnd = overruns.Size() ? overruns[2] : GetOverrun(element, 2);
  if (start.DistanceTo(end) + atStart + atEnd <= 0) return {};
  return {{start - along * atStart, end + along * atEnd}};
}

std::optional<Cross> vek::dress_up::ReadCross(VekBaseUnknown* element) {
  const VekFields fields(element);
  const VekRawColldouble place = fields.GetDoubles(kGeometry), direction = fields.GetDoubles(kDirection);
  if (place.Size() < 3) return {};
  double atLeast = 0;
  if (VekISpecObject_var(element)->IsSubTypeOf(kThread)) {
    const double reach = fields.GetDouble(kAxisReach);
    if (reach < 0) return {};
    atLeast = std::max(fields.GetDouble(kThreadRadius, place[3]), reach);
  }
  Cross cross{{place[1], place[2]}, {1, 0}, {}};
  if (direction.Size() == 2) cross.right = VekMathDirection2D(VekMathVector2D(direction[1], direction[2]));
  const VekRawColldouble reaches = fields.GetDoubles(kReaches);
  for (int arm = 0; arm < 4; ++arm) {
    cross.arms[arm] = std::max(place.Size() >= 3 + arm ? place[3 + arm] : place[3], atLeast);
    if (reaches.Size() == 4) cross.arms[arm] = std::min(cross.arms[arm], reaches[arm + 1]);
  }
  return cross;
}

void vek::dress_up::EndAtOpening(VekBaseUnknown* element) {
  const VekRawColldouble place = VekFields(element).GetDoubles(kGeometry);
  const std::optional<Cross> cross = ReadCross(element);
  const ShownFace shown(element);
  if (!cross || !shown.analyzer) return;
  const VekMathVector2D right = cross->right, up(-right.GetY(), right.GetX());
  VekRawColldouble reaches;
  bool isOpen = false;
  for (const VekMathVector2D& way : {right, -right, up, -up}) {
    reaches.Append(shown.analyzer->GetReach(way));
    isOpen |= reaches[reaches.Size()] < place[3];
  }
  Change(element, kReaches, isOpen ? reaches : VekRawColldouble());
}

static bool PlaceOn(VekDrwFaceAnalyzer* face, VekBaseUnknown* element) {
  VekMathPoint2D center;
  double radius = 0;
  if (!face || face->GetCenter(center) != S_OK || face->GetRadius(radius) != S_OK) return false;
  PlaceCenterLine(element, center, {radius});
  return true;
}
bool vek::dress_up::FollowFace(VekBaseUnknown* element) {
  return PlaceOn(ShownFace(element).analyzer.get(), element);
}

class VekECenterLine : public VekEDressUp, public virtual VekIDrwCenterLine {
  VEK_COMPONENT(VekECenterLine)
 public:
  HRESULT GetReference(VekCell_var& cell, VekBody_var& body, VekIDftLinkableObject_var& object,
                       VekMathPoint2D& center, double& radius) override {
    GetCellAndBody(cell, body);
    object = GetLinkableObject();
    VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kGeometry);
    if (values.Size() < 3) return E_FAIL;
    center = {values[1], values[2]};
    radius = values[3];
    return S_OK;
  }
  HRESULT Move(const VekMathTransformation2D& transformation) override {
    const VekRawColldouble direction = VekFields(GetImpl(0)).GetDoubles(kDirection);
    const VekMathVector2D right =
        direction.Size() == 2 ? VekMathVector2D(direction[1], direction[2]) : VekMathVector2D(1, 0);
    const VekMathVector2D turned = transformation * right;
    if ((turned - right).Norm() > 0) SetReferenceDirection(turned);
    return VekEDressUp::Move(transformation);
  }
  HRESULT MovePoints(const VekPointMotion& move) override {
    return Change(GetImpl(0), kGeometry, VekMovePoints(VekFields(GetImpl(0)).GetDoubles(kGeometry), 1, move));
  }
  HRESULT SetExtensions(double left, double right, double down, double up) override {
    return Change(GetImpl(0), kOverruns, {left, right, down, up});
  }
  HRESULT SetReferenceDirection(const VekMathVector2D& direction) override {
    return Change(GetImpl(0), kDirection, {direction.GetX(), direction.GetY()});
  }
  // One arm points to it.
  HRESULT SetReferencePoint(const VekMathPoint2D& point) override {
    VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kGeometry);
    return values.Size() < 2 ? E_FAIL : SetReferenceDirection(point - VekMathPoint2D(values[1], values[2]));
  }

 protected:
  bool Follow() override {
    VekFields fields(GetImpl(0));
    if (IsTiedToFace()) return FollowFace(GetImpl(0));
    VekListValVekISpecObject_var points = fields.GetFeatures(kPoints);
    VekRawColldouble values = fields.GetDoubles(kGeometry);
    if (!points.Size() || values.Size() < 3) return !fields.IsSet(kPoints);
    VekMathPoint2D center = PositionOf(points[1]);
    double middle[2], radius = 0;
    VekI2DCircle_var circle = points.Size() > 1 ? points[2] : VekISpecObject_var();
    values[1] = center.GetX();
    values[2] = center.GetY();
    if (circle && SUCCEEDED(circle->GetCenterAndRadius(middle, &radius))) values[3] = radius;
    fields.SetDoubles(kGeometry, values);
    return true;
  }
};
VEK_EXTENSION(VekECenterLine, VekDataExtension, kCenterLine)
VEK_ANSWERS(VekECenterLine, VekIDrwDressUp)
VEK_ANSWERS(VekECenterLine, VekIDrwCenterLine)
VEK_ANSWERS(VekECenterLine, VekIGenDrwDelete)
VEK_ANSWERS(VekECenterLine, VekIBuild)
VEK_ANSWERS(VekECenterLine, VekIMove2D)
VEK_ANSWERS(VekECenterLine, VekIMovePoints2D)

class VekEThread : public VekECenterLine, public VekIDrwThread {
  VEK_COMPONENT(VekEThread, VekECenterLine)
 public:
  bool IsBuiltOn(VekITerTechResBase* result) override {
    VekBaseUnknown_var object;
    return result && SUCCEEDED(GetLinkedObject(object)) && object == result;
  }
  HRESULT RelinkTo(VekITerTechResBase* result) override {
    if (!result) return E_INVALIDARG;
    StoreLink(GetImpl(0), kReferenceFeature, result);
    return VekFields(GetImpl(0)).SetBoolean(kOfResult, true);
  }
  HRESULT GetLinkedObject(VekBaseUnknown_var& object) override {
    object = GetReferenceFeature();
    return object ? S_OK : E_FAIL;
  }
  VekListValVekBaseUnknown_var GetConnectors() override {
    VekListValVekBaseUnknown_var connectors;
    if (VekISpecObject_var connector = VekFields(GetImpl(0)).GetFeature(kConnector))
      connectors.Append(connector);
    return connectors;
  }

 protected:
  // Its face tells where it lies, its feature how wide it is.
  bool Follow() override {
    VekIGenDrwThreadableList_var threaded = GetReferenceFeature();
    VekIDrwEltInView_var inView = GetImpl(0);
    VekIGenerSpec_var parameters = inView->GetView();
    if (!threaded || !parameters) return VekECenterLine::Follow();
    VekListPtrVekFace* list = nullptr;
    VekRawColldouble diameters, unused;
    VekMathDirection sight = VekMathVector() - parameters->GetProjectionPlane().GetNormal();
    if (FAILED(threaded->GetThreadFaces(sight, "", nullptr, &list, diameters, unused)) || !list) return false;
    std::unique_ptr<VekListPtrVekFace> faces(list);
    if (IsTiedToFace())
      return SUCCEEDED(VekDrwThreadServices::BuildFast(VekIDrwThread_var(GetImpl(0)), *faces, diameters));
    return FollowAnyOf(*faces, diameters);
  }
  // Made for the feature alone, it stands where the view shows one of its threads from the end.
  bool FollowAnyOf(const VekListPtrVekFace& faces, const VekRawColldouble& diameters) {
    for (int i = 1; i <= faces.Size(); ++i) {
      if (!PlaceOn(LookAt(faces[i], GetImpl(0)).get(), GetImpl(0))) continue;
      if (i <= diameters.Size()) VekFields(GetImpl(0)).SetDouble(kThreadRadius, diameters[i] / 2);
      return true;
    }
    return false;
  }
};
VEK_EXTENSION(VekEThread, VekDataExtension, kThread)
VEK_ANSWERS(VekEThread, VekIDrwDressUp)
VEK_ANSWERS(VekEThread, VekIDrwThread)
VEK_ANSWERS(VekEThread, VekIDrwCenterLine)
VEK_ANSWERS(VekEThread, VekIGenDrwDelete)
VEK_ANSWERS(VekEThread, VekIBuild)
VEK_ANSWERS(VekEThread, VekIMove2D)
VEK_ANSWERS(VekEThread, VekIMovePoints2D)

// ---- Area fills ----

class VekEAreaFill : public VekIDrwAreaFill,
                     public VekIDftAreaFill,
                     public VekIMove2D,
                     public VekIMovePoints2D {
  VEK_COMPONENT(VekEAreaFill)
 public:
  HRESULT Move(const VekMathTransformation2D& transformation) override {
    return MovePoints([&](const VekMathPoint2D& point) { return transformation * point; });
  }
  HRESULT MovePoints(const VekPointMotion& move) override {
    const VekRawColldouble points = VekFields(GetImpl(0)).GetDoubles(kGeometry);
    return Change(GetImpl(0), kGeometry, VekMovePoints(points, points.Size() / 2, move));
  }
  HRESULT SetPattern(const VekBaseUnknown_var& pattern) override {
    VekISpecObject_var feature = pattern, self = GetImpl(0);
    if (pattern && !VekIDrwPattern_var(pattern)) return E_INVALIDARG;
    VekFields fields(self);
    if (feature && feature == fields.GetFeature(kOwnPattern)) return S_OK;
    // A pattern that nobody holds becomes the area's own.
    bool own = feature && !feature->GetFather();
    self->GetAttribute(kOwnPattern)->SetSpecObject(own ? feature : VekISpecObject_var());
    fields.SetLink(kSharedPattern, own ? VekISpecObject_var() : feature);
    Redraw(self);
    return S_OK;
  }
  VekBaseUnknown_var GetPattern() override {
    VekISpecObject_var own = VekFields(GetImpl(0)).GetFeature(kOwnPattern);
    return own ? own : VekFields(GetImpl(0)).GetFeature(kSharedPattern);
  }
  HRESULT AddInnerBoundary(const VekListVal<VekMathPoint2D>& points) override {
    if (points.Size() < 3) return E_INVALIDARG;
    VekFields fields(GetImpl(0));
    VekRawColldouble all = fields.GetDoubles(kGeometry), loops = fields.GetDoubles(kLoops);
    for (const VekMathPoint2D& point : points) {
      all.Append(point.GetX());
      all.Append(point.GetY());
    }
    loops.Append(points.Size());
    fields.SetDoubles(kGeometry, all);
    fields.SetDoubles(kLoops, loops);
    Redraw(GetImpl(0));
    return S_OK;
  }
};
VEK_EXTENSION(VekEAreaFill, VekCodeExtension, kAreaFill)
VEK_ANSWERS(VekEAreaFill, VekIDrwAreaFill)
VEK_ANSWERS(VekEAreaFill, VekIDftAreaFill)
VEK_ANSWERS(VekEAreaFill, VekIMove2D)
VEK_ANSWERS(VekEAreaFill, VekIMovePoints2D)

// ---- Breaks ----

class VekEBreakS : public VekIDrwBreakS {
  VEK_COMPONENT(VekEBreakS)
 public:
  void Open() override { confirmed_ = false; }
  void Close() override { toRemove_ = !confirmed_; }
  bool IsToRemove() override { return toRemove_; }
  HRESULT GetStatus() override { return GetOperator() ? S_OK : E_FAIL; }
  VekIDftLinkableObject_var GetLinkableObject() override { return ReadLink(GetImpl(0), kLinkedObject); }
  VekListPtrVekFace* GetFaces() override {
    auto faces = std::make_unique<VekListPtrVekFace>();
    VekISpecObject_var connector = VekFields(GetImpl(0)).GetFeature(kConnector);
    return SUCCEEDED(VekCntrTopoUtilities::GetFacesFromElem(connector, 0, *faces)) ? faces.release()
                                                                                   : nullptr;
  }
  VekBody* GetBody() override {
    VekBody_var body;
    VekCntrTopoUtilities::GetBodyFromConnector(VekFields(GetImpl(0)).GetFeature(kConnector), body.Receive());
    return body;  // its part holds it
  }
  VekISpecObject_var GetOperator() override { return VekFields(GetImpl(0)).GetFeature(kOperator); }
  int GetSideIndex() override { return VekFields(GetImpl(0)).GetInteger(kSide); }
  HRESULT Update(const VekMathPoint2D& center, const VekMathVector2D& direction, double radius,
                 double angle) override {
    confirmed_ = true;
    toRemove_ = false;
    return Change(
        GetImpl(0), kGeometry,
        {center.GetX(), center.GetY(), direction.GetX(), direction.GetY(), std::abs(radius), angle});
  }
  HRESULT Translate(double dx, double dy) override {
    VekRawColldouble values = VekFields(GetImpl(0)).GetDoubles(kGeometry);
    if (values.Size() < 2) return E_FAIL;
    values[1] += dx;
    values[2] += dy;
    return Change(GetImpl(0), kGeometry, values);
  }
  HRESULT SetItems(const VekListValVekIDrawItem_var& items) override {
    const VekFields fields(GetImpl(0));
    fields.Unset(kReplacedItems);
    for (const VekIDrawItem_var& item : items) fields.AddFeature(kReplacedItems, VekISpecObject_var(item));
    return S_OK;
  }
  bool KeepsItems() override { return false; }

 private:
  bool confirmed_ = false, toRemove_ = false;
};
VEK_EXTENSION(VekEBreakS, VekDataExtension, kBreakS)
VEK_ANSWERS(VekEBreakS, VekIDrwBreakS)

class VekEBreakElem : public VekIDrwBreakElem {
  VEK_COMPONENT(VekEBreakElem)
};
VEK_EXTENSION(VekEBreakElem, VekCodeExtension, "BrokenLines")
VEK_ANSWERS(VekEBreakElem, VekIDrwBreakElem)

// ---- Factory, on the view ----

class VekEDressUpFactory : public VekIDrwDressUpFactory {
  VEK_COMPONENT(VekEDressUpFactory)
 public:
  VekIDrwAreaFill_var CreateAreaFill(const VekListVal<VekMathPoint2D>& boundary,
                                     const VekBaseUnknown_var& pattern,
                                     const VekBaseUnknown_var& reference) override {
    if (boundary.Size() < 3) return nullptr;
    VekIDrwAreaFill_var area = VekAddViewElement(GetImpl(0), kAreaFill);
    if (!area) return nullptr;
    area->AddInnerBoundary(boundary);
    if (pattern) area->SetPattern(pattern);
    if (reference) StoreLink(area, kReferenceFeature, reference);
    return area;
  }
  VekIDrwCenterLine_var CreateCenterLine(const VekBaseUnknown_var& point,
                                         const VekBaseUnknown_var& circle) override {
    if (!VekI2DPoint_var(point)) return nullptr;
    VekISpecObject_var line = VekAddViewElement(GetImpl(0), kCenterLine);
    if (!line) return nullptr;
    VekFields fields(line);
    fields.AddFeature(kPoints, point);
    if (circle) fields.AddFeature(kPoints, circle);
    fields.SetDoubles(kGeometry, {0, 0, 0});
    line->Build();
    return line;
  }
  VekIDrwAxisLine_var CreateAxisLine(const VekBaseUnknown_var& point1,
                                     const VekBaseUnknown_var& point2) override {
    if (!VekI2DPoint_var(point1) || !VekI2DPoint_var(point2)) return nullptr;
    VekISpecObject_var line = VekAddViewElement(GetImpl(0), kAxisLine);
    if (!line) return nullptr;
    VekFields(line).AddFeature(kPoints, point1);
    VekFields(line).AddFeature(kPoints, point2);
    line->Build();
    return line;
  }
};
VEK_EXTENSION(VekEDressUpFactory, VekCodeExtension, "Sketch")
VEK_ANSWERS(VekEDressUpFactory, VekIDrwDressUpFactory)

// ---- How they look ----

static constexpr char kLookOwners[] = "LookOwners";  // bits: chosen by the user, then those of the product
static constexpr int kToProduct = 16;
static int nobodysChoices = 0;

vek::dress_up::NobodysChoice::NobodysChoice() {
  ++nobodysChoices;
}
vek::dress_up::NobodysChoice::~NobodysChoice() {
  --nobodysChoices;
}

static void SetOwner(VekBaseUnknown* mark, int bits, bool isOwner) {
  const VekFields fields(mark);
  const int before = fields.GetInteger(kLookOwners), now = isOwner ? before | bits : before & ~bits;
  if (now == before) return;
  VekISpecObject_var(mark)->AddAttribute(kLookOwners, VekIntegerAttribute);
  fields.SetInteger(kLookOwners, now);
}

bool vek::dress_up::IsChosenByUser(VekBaseUnknown* mark, VekVisPropertyType type) {
  return VekFields(mark).GetInteger(kLookOwners) >> type & 1;
}
bool vek::dress_up::IsOfProduct(VekBaseUnknown* mark, VekVisPropertyType type) {
  return VekFields(mark).GetInteger(kLookOwners) >> type >> kToProduct & 1;
}

static VekVisGeomType GeometryOf(VekVisPropertyType type) {
  return type == VekPropertyShow ? VekGeomObject : VekGeomLines;
}
void vek::dress_up::SetLookOfProduct(VekBaseUnknown* mark, VekVisPropertyType type,
                                     VekVisPropertiesValues& values) {
  const NobodysChoice choice;
  if (const VekIVisProperties_var properties = mark)
    properties->SetPropertiesAtt(values, type, GeometryOf(type));
  SetOwner(mark, 1 << type << kToProduct, true);
}
void vek::dress_up::TakeBackLookOfProduct(VekBaseUnknown* mark, VekVisPropertyType type) {
  const NobodysChoice choice;
  if (const VekIVisProperties_var properties = mark) properties->ResetPropertiesAtt(type, GeometryOf(type));
  SetOwner(mark, 1 << type << kToProduct, false);
}

// Thin chain lines, until somebody wants them otherwise.
class VekDressUpProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekDressUpProperties, VekExtIVisProperties)
 public:
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned option,
                           int flag) override {
    const HRESULT rc = VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType, option, flag);
    VekVisPropertiesValues given;
    for (const VekVisPropertyType type : {VekPropertyColor, VekPropertyShow})
      if (SUCCEEDED(rc) && given.Take(values, type)) NoteChoice(type, propertyType, geomType, true);
    return rc;
  }
  HRESULT ResetPropertiesAtt(int propertyType, int geomType) override {
    const HRESULT rc = VekExtIVisProperties::ResetPropertiesAtt(propertyType, geomType);
    for (const VekVisPropertyType type : {VekPropertyColor, VekPropertyShow})
      if (SUCCEEDED(rc)) NoteChoice(type, propertyType, geomType, false);
    return rc;
  }

 private:
  void NoteChoice(VekVisPropertyType type, int propertyType, int geomType, bool isChosen) {
    const bool isMeant = propertyType == type || propertyType == VekPropertyAll;
    if (nobodysChoices || !isMeant || geomType != GeometryOf(type)) return;
    SetOwner(GetImpl(0), 1 << type, isChosen);
    SetOwner(GetImpl(0), 1 << type << kToProduct, false);
  }

 protected:
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override {
    if (propertyType == VekPropertyLineType) {
      values.SetLineType(kChain);
      return 0;
    }
    return VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
  }
};
VEK_EXTENSION(VekDressUpProperties, VekDataExtension, kDressUp)
VEK_ANSWERS(VekDressUpProperties, VekIVisProperties)

namespace {

class Drawing {
 public:
  explicit Drawing(VekBaseUnknown* element) : bag_(Vek2DBagRep::CreateRep()) {
    if (VekIVisProperties_var properties = element)
      properties->GetGraphicAttributSet(attributes_, VekGeomLines);
  }
  void SetLineType(LineType lineType) { attributes_.SetLineType(lineType); }
  void AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to) {
    const float a[] = {static_cast<float>(from.GetX()), static_cast<float>(from.GetY())},
                b[] = {static_cast<float>(to.GetX()), static_cast<float>(to.GetY())};
    Add(Vek2DLineRep::CreateRep(a, b));
  }
  void AddArc(const VekMathPoint2D& center, double radius, double start, double end) {
    const float middle[] = {static_cast<float>(center.GetX()), static_cast<float>(center.GetY())};
    Add(Vek2DArcCircleRep::CreateRep(middle, static_cast<float>(radius), static_cast<float>(start),
                                     static_cast<float>(end)));
  }
  void Add(VekRep* rep) {
    rep->SetGraphicAttributeSet(attributes_);
    bag_->AddChild(rep);
  }
  Vek2DBagRep* Finish() { return bag_; }

 private:
  Vek2DBagRep* bag_;
  VekGraphicAttributeSet attributes_;
};

VekRep* DrawAxisLine(VekBaseUnknown* element) {
  if (VekFields(element).GetDoubles(kGeometry).Size() < 4) return nullptr;
  Drawing drawing(element);
  if (const auto ends = GetDrawnEnds(element)) drawing.AddLine((*ends)[0], (*ends)[1]);
  return drawing.Finish();
}

void AddCross(Drawing& drawing, VekBaseUnknown* element, const Cross& cross) {
  constexpr int kExtensionOfArm[] = {2, 1, 4, 3};  // they come as left, right, down, up
  const VekRawColldouble extensions = VekFields(element).GetDoubles(kOverruns);
  const VekMathVector2D up(-cross.right.GetY(), cross.right.GetX());
  double lengths[4];
  for (int arm = 0; arm < 4; ++arm)
    lengths[arm] = std::max(0.0, cross.arms[arm] + (extensions.Size() == 4 ? extensions[kExtensionOfArm[arm]]
                                                                           : GetOverrun(element, arm + 1)));
  if (lengths[0] + lengths[1] > 0)
    drawing.AddLine(cross.center - cross.right * lengths[1], cross.center + cross.right * lengths[0]);
  if (lengths[2] + lengths[3] > 0)
    drawing.AddLine(cross.center - up * lengths[3], cross.center + up * lengths[2]);
}

VekRep* DrawCenterLine(VekBaseUnknown* element) {
  const std::optional<Cross> cross = ReadCross(element);
  if (!cross) return nullptr;
  Drawing drawing(element);
  AddCross(drawing, element, *cross);
  return drawing.Finish();
}

// Three quarters of a circle; the open one is the upper right unless the thread says otherwise.
VekRep* DrawThread(VekBaseUnknown* element) {
  constexpr int kOpenQuadrant = 3, kNothingVisible = 0x200;
  VekFields fields(element);
  VekRawColldouble place = fields.GetDoubles(kGeometry);
  if (place.Size() < 3) return nullptr;
  double radius = fields.GetDouble(kThreadRadius, place[3]);
  int quadrant = fields.GetInteger("Quadrant");
  Drawing drawing(element);
  if (const std::optional<Cross> cross = ReadCross(element)) AddCross(drawing, element, *cross);
  drawing.SetLineType(quadrant & kNothingVisible ? kDashed : kSolid);
  double start = VekPIBY2 * ((quadrant & kOpenQuadrant) + 1);
  drawing.AddArc({place[1], place[2]}, radius, start, start + 3 * VekPIBY2);
  return drawing.Finish();
}

// In degrees.
double GetTurnOnPaper(const VekIDftView_var& view) {
  double radians = 0;
  if (view) view->GetAngle(radians);
  return radians * 180 / VekPI;
}

VekRep* DrawAreaFill(VekBaseUnknown* element) {
  VekFields fields(element);
  VekRawColldouble points = fields.GetDoubles(kGeometry), sizes = fields.GetDoubles(kLoops);
  VekIDrwPattern_var pattern = VekIDrwAreaFill_var(element)->GetPattern();
  std::vector<int> loops;
  int all = 0;
  for (double size : sizes) {
    loops.push_back(static_cast<int>(size));
    all += static_cast<int>(size);
  }
  if (!pattern || loops.empty() || points.Size() < 2 * all) return nullptr;
  std::unique_ptr<VekPatternVisu> description(pattern->GetDescription());
  const VekIView_var view = VekIDrwEltInView_var(element)->GetView();
  return VekFillLoops(*description, loops, &points[1], VekGetScaleOnPaper(element), GetTurnOnPaper(view),
                      view);
}

// An S across the cylinder. Of a solid one it also shows half of the cut, as a lens.
VekRep* DrawBreak(VekBaseUnknown* element) {
  constexpr double kBulge = 0.4;  // of the radius: where the curve is drawn to
  const VekRawColldouble values = VekFields(element).GetDoubles(kGeometry);
  if (values.Size() < 6) return nullptr;
  const VekMathPoint2D center(values[1], values[2]);
  const VekMathDirection2D along = VekMathVector2D(values[3], values[4]);
  const VekMathVector2D across(-along.GetY(), along.GetX());
  const double radius = values[5], slant = std::tan(values[6]);
  // From one side of the axis to the other, in radii.
  auto draw = [&](std::initializer_list<std::pair<double, double>> places) {
    std::vector<float> controls;
    for (const auto& [side, forward] : places) {
      const VekMathPoint2D point =
          center + across * (side * radius) + along * (radius * (side * slant + forward * kBulge));
      controls.push_back(static_cast<float>(point.GetX()));
      controls.push_back(static_cast<float>(point.GetY()));
    }
    return Vek2DLineRep::CreateRep(new Vek2DCurveGP(controls.data(), static_cast<int>(places.size()) / 3));
  };
  Drawing drawing(element);
  drawing.Add(draw({{-1, 0}, {-2 / 3., 1}, {-1 / 3., 1}, {0, 0}, {1 / 3., -1}, {2 / 3., -1}, {1, 0}}));
  if (!VekFields(element).GetBoolean(kHollow)) drawing.Add(draw({{0, 0}, {1 / 3., 1}, {2 / 3., 1}, {1, 0}}));
  return drawing.Finish();
}

VekRep* DrawByType(VekBaseUnknown* element) {
  const VekISpecObject_var feature = element;
  if (feature->IsSubTypeOf(kThread)) return DrawThread(element);
  if (feature->IsSubTypeOf(kCenterLine)) return DrawCenterLine(element);
  if (feature->IsSubTypeOf(kAxisLine)) return DrawAxisLine(element);
  if (feature->IsSubTypeOf(kAreaFill)) return DrawAreaFill(element);
  return DrawBreak(element);
}

}  // namespace

class VekDressUpShape : public VekExtElementVisu {
  VEK_COMPONENT(VekDressUpShape, VekExtElementVisu)
 public:
  VekRep* BuildRep() override {
    VekBaseUnknown* element = GetImpl(0);
    VekRep* rep = DrawByType(element);
    if (rep) VekShowObject(*rep, element);
    return rep;
  }

 protected:
  int GetStamp() override {
    const int stamp = MixStamps({GetImpl(0), VekFields(GetImpl(0)).GetFeature(kSharedPattern)});
    const VekISpecObject_var element = GetImpl(0);
    if (!element->IsSubTypeOf(kAreaFill)) return stamp;
    constexpr double kSteps = 1000;  // of a degree: a pattern stays upright when its view is turned
    return MixStamps(stamp, static_cast<int>(std::lround(GetTurnOnPaper(element->GetFather()) * kSteps)));
  }
};
VEK_EXTENSION(VekDressUpShape, VekDataExtension, kDressUp, kAreaFill)
VEK_ANSWERS(VekDressUpShape, VekI2DGeoVisu)
