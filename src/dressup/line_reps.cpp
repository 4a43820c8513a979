/*
 * Draws the axes and circles that a 3D source publishes as axis lines and center lines of a view,
 * and carries them over from one update to the next. The source first fills an object through its
 * setters, then CreateInView projects the geometry and drops it where a section, a break or the
 * view's border takes it away. What remains goes into the line that EarlierLines finds from the
 * last update, or into a new one. An earlier line with nothing to show is handed to
 * DismissPublishedLine. Wishes of the source are recorded on the line itself, so that an unchanged
 * wish doesn't overwrite what the user did.
 */
#include "dressup/line_reps.h"

#include <algorithm>

#include "dressup/earlier_lines.h"
#include "dressup/face_analysis.h"
#include "dressup/marks_out_of_sight.h"
#include "dressup/section_front.h"
#include "interfaces/generated_view.h"
#include "interfaces/view_request.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/visualisation/events.h"
#include "view_spec/annotation_views.h"

VEK_EXTENSION(VekDrwSRAxisLineWithProvImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSRAxisLineWithProvImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSRAxisLineWithProvImpl, VekIDftGenAxisLineWithProvSR)
VEK_EXTENSION(VekDrwSRCenterLineImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSRCenterLineImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSRCenterLineImpl, VekIDftGenSRCenterLine)

// ---- What both have ----

VekIDftLinkableObject_var VekDrwSRLineImpl::LinkToInstance() const {
  // The link stays null without an instance context. Both CreateInView methods need it and fail
  // then, while BuildOriginLink can do without.
  VekIDftLinkableObject_var link;
  if (instanceContext_) VekDfsLinksToolbox::BuildDftLink(instanceContext_, link.Receive());
  return link;
}

HRESULT VekDrwSRLineImpl::BuildOriginLink(VekIDftLinkableObject** link) {
  if (!link) return E_INVALIDARG;
  const VekILinkableObject_var element = element_;
  if (!element) return E_FAIL;
  VekIProduct_var product;
  VekIPrdRepInstance_var representation;
  if (const VekIDftLinkableObject_var instance = LinkToInstance()) {
    product = instance->GetProduct();
    representation = instance->GetRepInstance();
  }
  // The instance context is asked only when the link gave no product. The representation may stay
  // null.
  if (!product) QueryOnInstanceContext(VekIProduct::ClassId(), product.ReceiveAny());
  return VekDfsLinksToolbox::BuildDftLink(element, product, representation, link);
}

static double LengthTolerance(const VekIView_var& view) {
  return VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
}

// What the user changed stays until the source wants something else than before.
static bool IsNewWish(VekBaseUnknown* line, const char* name, const VekRawColldouble& wish) {
  // The last wish is recorded on the line under `name`, apart from the value in use. If the source
  // wanted 3 and the user made it 5, another wish for 3 equals the record and the 5 stays; a wish
  // for 4 differs, is recorded and gets applied. A record of another length counts as different
  // too.
  const VekFields fields(line);
  const VekRawColldouble before = fields.GetDoubles(name);
  if (std::equal(before.begin(), before.end(), wish.begin(), wish.end())) return false;
  fields.SetDoubles(name, wish);
  return true;
}

// ---- Axis lines ----

HRESULT VekDrwSRAxisLineWithProvImpl::SetElement(VekBaseUnknown* element) {
  if (!element) return E_FAIL;
  element_ = element;
  return S_OK;
}
HRESULT VekDrwSRAxisLineWithProvImpl::GetElement(VekBaseUnknown** element) {
  if (!element) return E_FAIL;
  element_.GiveTo(element);
  return S_OK;
}
HRESULT VekDrwSRAxisLineWithProvImpl::SetAxis(const VekMathLine* line, VekBaseUnknown* secondary,
                                              VekBaseUnknown* primary) {
  // Without a line the call fails, but it still takes effect: the old axis is gone, and
  // CreateInView refuses until a new one is set.
  if (line)
    axis_ = *line;
  else
    axis_.reset();
  secondary_ = secondary;
  primary_ = primary;
  return line ? S_OK : E_FAIL;
}
HRESULT VekDrwSRAxisLineWithProvImpl::GetAxis(VekMathLine** line, VekBaseUnknown** secondary,
                                              VekBaseUnknown** primary) {
  if (secondary) secondary_.GiveTo(secondary);
  if (primary) primary_.GiveTo(primary);
  // The caller owns the copy made here. While no axis is set it gets null together with S_OK.
  if (!line) return E_FAIL;
  *line = axis_ ? new VekMathLine(*axis_) : nullptr;
  return S_OK;
}
void VekDrwSRAxisLineWithProvImpl::SetColor(int red, int green, int blue) {
  // Red alone decides: when it is negative, green and blue are ignored too.
  if (red >= 0) looks_.SetColor(red, green, blue);
}
void VekDrwSRAxisLineWithProvImpl::SetLineType(int type) {
  if (type >= 0) looks_.SetLineType(type);
}
void VekDrwSRAxisLineWithProvImpl::SetThickness(int thickness) {
  if (thickness >= 0) looks_.SetWidth(thickness);
}
HRESULT VekDrwSRAxisLineWithProvImpl::SetOverruns(const VekRawColldouble& values) {
  // ApplyOverruns reads both values without checking again, at 1 and 2, since these arrays count
  // from 1.
  if (values.Size() != 2) return E_INVALIDARG;
  overruns_ = values;
  return S_OK;
}

// As the view shows it; nothing when it is seen from its end, or a break left it out.
std::optional<VekMathLine2D> VekDrwSRAxisLineWithProvImpl::Project(const VekIView_var& view) const {
  const VekDftGenCoordConvertor convertor(view);
  VekMathPoint2D start, end, moved;
  const VekMathPoint inSpace = placement_ * axis_->Eval(0);
  // The unfolding is looked up once, where the axis starts, and used for both ends, so that the
  // axis stays straight and in one piece of an unfolded section.
  const VekMathTransformation unfolding = VekGetUnfoldingAt(view, inSpace);
  convertor.SpaceToView(unfolding * inSpace, start);
  convertor.SpaceToView(unfolding * placement_ * axis_->Eval(1), end);
  const VekMathVector2D along = end - start;
  if (const HRESULT kept = GetPointInBrokenView(view, start, moved); SUCCEEDED(kept)) {
    start = moved;
    // Only what runs along the breaks gets shorter by them.
    const VekIDrwBreakView_var breaks = VekIGenerSpec_var(view->GetGenerSpec())->GetBreakView();
    const bool getsShorter = breaks && breaks->GetDirection().IsParallel(along);
    if (kept != S_OK && !getsShorter) return std::nullopt;
    // An axis across the breaks keeps its length and only follows its start. If it runs from (100,
    // 0) to (100, 40) and the start moves to (70, 0), it ends at (70, 40).
    end = getsShorter && SUCCEEDED(GetPointInBrokenView(view, end, moved)) ? moved : start + along;
  }
  // Seen from its end, an axis shrinks to a point, which no line can be drawn through.
  if (start.DistanceTo(end) <= LengthTolerance(view)) return std::nullopt;
  return VekMathLine2D(start, end);
}

// Newer views let axes run out of what they show, unless something cuts it off.
static bool EndsAtBorderOfView(const VekIView_var& view) {
  constexpr int kRunsOut = 5018004;
  // Older views end their axes at the border, unless the view carries the field that asks for the
  // newer way. From here on only a detail or a 3D box can cut them off.
  if (ReadGenerationVersion(view) < kRunsOut && !VekFields(view).GetBoolean("ForceNewBehSRAxis")) return true;
  const VekIGenerSpec_var parameters = view->GetGenerSpec();
  if (!parameters) return false;
  if (parameters->GetDetail()) return true;
  const VekListValVekISpecObject_var operators = ListUsed3DOperators(*parameters);
  return !VekDftGenModelerTPSToolBox::IsViewTPS(view) &&
         std::any_of(operators.begin(), operators.end(),
                     [](const VekISpecObject_var& each) { return bool(VekIDftGenBox3D_var(each)); });
}

// Narrows the stretch from 0 to 1 of the line, first by x and then by y. A line from (0, 5) to
// (10, 5) in a box with x from 2 to 8 and y from 0 to 10 keeps 0.2 to 0.8, which is (2, 5) to (8,
// 5). Outside the box the stretch turns negative and nothing is returned.
static std::optional<VekMathLine2D> CutToBox(const VekMathLine2D& line, const VekMathBox2D& box,
                                             double tolerance) {
  const VekMathPoint2D start = line.Eval(0), end = line.Eval(1);
  const VekMathVector2D along = end - start;
  double from = 0, to = 1;
  auto cut = [&](double position, double step, double low, double high) {
    // A line that hardly moves in this direction can't be divided by its step: it is wholly
    // between the two borders or wholly outside.
    if (std::abs(step) < tolerance) return position >= low - tolerance && position <= high + tolerance;
    const auto [first, last] = std::minmax({(low - position) / step, (high - position) / step});
    from = std::max(from, first);
    to = std::min(to, last);
    return true;
  };
  if (!cut(start.GetX(), along.GetX(), box.GetXMin(), box.GetXMax()) ||
      !cut(start.GetY(), along.GetY(), box.GetYMin(), box.GetYMax()) ||
      (to - from) * along.Norm() <= tolerance)
    return std::nullopt;
  return VekMathLine2D(start + along * from, start + along * to);
}

HRESULT VekDrwSRAxisLineWithProvImpl::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!views || !elements) return E_INVALIDARG;
  if (!axis_ || !element_) return E_FAIL;
  const std::vector<VekIView_var> shown = GetViews(views);
  if (shown.size() != 1) return E_INVALIDARG;
  const VekIView_var& view = shown.front();
  const VekIDftLinkableObject_var instance = LinkToInstance();
  if (!view || !instance) return E_FAIL;

  std::optional<VekMathLine2D> line = Project(view);
  // The section front is asked in space, with the placed ends before any unfolding. Without
  // relimits_ neither it nor the box below shortens or removes the axis.
  if (relimits_ &&
      SectionFront::Of(view)->Takes(*instance, placement_ * axis_->Eval(0), placement_ * axis_->Eval(1)))
    line.reset();
  EarlierLines::Taken earlier;
  // The earlier line is taken before it is clear whether the axis is shown, because the branch
  // without a line has to dismiss it. A line for one update only never looks for an earlier one.
  if (IsKeptForNextUpdate())
    earlier = EarlierLines::Of(view)->TakeAxisLine(element_, instance, VekCell_var(primary_));
  const double tolerance = LengthTolerance(view);
  VekMathBox2D box;
  const VekIHlrView_var generated = FindViewFeature(view);
  if (line && relimits_ && EndsAtBorderOfView(view) && generated && SUCCEEDED(generated->GetBox2D(&box)) &&
      !box.IsEmpty())
    line = CutToBox(*line, box, tolerance);
  if (!line) {
    DismissPublishedLine(view, earlier.line);
    return E_FAIL;
  }
  VekIDrwAxisLine_var axisLine = earlier.line;
  if (axisLine) {
    // The earlier line may be waiting out of sight, so it goes back into the view before it is
    // changed.
    RecallPublishedLine(earlier.line);
    Update(*axisLine, *line, tolerance);
  } else {
    axisLine = Create(view, instance, *line);
  }
  if (!axisLine) return E_FAIL;
  if (IsKeptForNextUpdate()) earlier.Number(axisLine);
  elements->Append(axisLine);
  return S_OK;
}

void VekDrwSRAxisLineWithProvImpl::ApplyOverruns(VekIDrwAxisLine& axisLine) const {
  // An empty list means that the source has no wish, and then nothing is recorded either.
  if (overruns_.Size() && IsNewWish(&axisLine, "PublishedOverruns", overruns_))
    axisLine.SetOverruns({overruns_[1]}, {overruns_[2]});
}

static void SetLooks(VekBaseUnknown* line, VekVisPropertiesValues looks) {
  const vek::dress_up::NobodysChoice choice;
  if (VekIVisProperties_var properties = line)
    properties->SetPropertiesAtt(looks, VekPropertyAll, VekGeomLines);
}

static void SetWantedLooks(VekBaseUnknown* line, const VekVisPropertiesValues& looks) {
  unsigned red = 0, green = 0, blue = 0, type = 0, width = 0;
  const bool hasColor = SUCCEEDED(looks.GetColor(red, green, blue)),
             hasType = SUCCEEDED(looks.GetLineType(type)), hasWidth = SUCCEEDED(looks.GetWidth(width));
  // Without any wish the style stays in charge and the record is left alone.
  if (!hasColor && !hasType && !hasWidth) return;
  // The record holds doubles, so the color is packed into one: red 255, green 128, blue 0 become
  // 16744448. No real value is negative, so -1 marks a missing wish, and dropping one of several
  // wishes counts as a change.
  const double color = hasColor ? red << 16 | green << 8 | blue : -1.0;
  if (IsNewWish(line, "PublishedLooks", {color, hasType ? type : -1.0, hasWidth ? width : -1.0}))
    SetLooks(line, looks);
}

VekIDrwAxisLine_var VekDrwSRAxisLineWithProvImpl::Create(const VekIView_var& view,
                                                         VekIDftLinkableObject* instance,
                                                         const VekMathLine2D& line) {
  CntrFactCtx context(view, instance);
  const VekCell_var cell = primary_;
  const VekBody_var body = secondary_;
  CntrFactTopoSpecK2 topology(cell, body);
  VekIDrwAxisLine_var created;
  // The topology is passed only when the source named a cell or a body; otherwise the line hangs
  // on its element alone.
  const HRESULT rc = VekDrwAxlCtrlThdServices::CreateGenDrwAxisLine(
      context, nullptr, primary_ || secondary_ ? &topology : nullptr, element_, 0, line, created.Receive());
  // A failed call may leave a half-made line behind, which must not stay in the view. Null makes
  // CreateInView fail.
  if (FAILED(rc)) {
    VekDibProtectedServices::DeleteSpecAndConnection(created);
    return nullptr;
  }
  // The general properties come first, so that the looks the source asked for by SetColor,
  // SetLineType or SetThickness win where both say something.
  if (graphicProperties_) SetLooks(created, *graphicProperties_);
  SetWantedLooks(created, looks_);
  ApplyOverruns(*created);
  if (!IsKeptForNextUpdate()) ApplyUpdateStatus(created, 0);
  return created;
}

static bool HaveSameEnds(const VekMathLine2D& a, const VekMathLine2D& b, double tolerance) {
  // The direction doesn't matter: a line from A to B is the same as one from B to A, and isn't
  // touched for that.
  auto meet = [&](double ofA, double ofB) { return a.Eval(ofA).DistanceTo(b.Eval(ofB)) <= tolerance; };
  return (meet(0, 0) && meet(1, 1)) || (meet(0, 1) && meet(1, 0));
}

void VekDrwSRAxisLineWithProvImpl::Update(VekIDrwAxisLine& axisLine, const VekMathLine2D& line,
                                          double tolerance) {
  // Looks are compared before the geometry, because they can change while the line stays where it
  // is.
  SetWantedLooks(&axisLine, looks_);
  VekListVal<VekMathLine2D> lines;
  VekRawColldouble starts, ends;
  // Only a single line can be compared and moved. When the line can't be read, or consists of
  // several, its geometry stays as it is.
  if (FAILED(axisLine.GetLines(lines, starts, ends)) || lines.Size() != 1 ||
      HaveSameEnds(lines[1], line, tolerance))
    return;
  axisLine.SetLine(line);
  VekDibVisuEventsToolbox::DispatchModify(&axisLine);
  ApplyOverruns(axisLine);
}

// ---- Center lines ----

HRESULT VekDrwSRCenterLineImpl::SetCircle(const VekMathCircle* circle) {
  if (!circle) return E_INVALIDARG;
  circle_ = *circle;
  return S_OK;
}
HRESULT VekDrwSRCenterLineImpl::GetCircle(VekMathCircle** circle) {
  if (!circle) return E_INVALIDARG;
  // Unlike GetAxis, this fails while nothing is set. The caller owns the copy it gets.
  if (!circle_) return E_FAIL;
  *circle = new VekMathCircle(*circle_);
  return S_OK;
}
HRESULT VekDrwSRCenterLineImpl::SetDefaultExtensions(bool byDefault) {
  hasDefaultExtensions_ = byDefault;
  return S_OK;
}
HRESULT VekDrwSRCenterLineImpl::GetDefaultExtensions(bool& byDefault) {
  byDefault = hasDefaultExtensions_;
  return S_OK;
}
HRESULT VekDrwSRCenterLineImpl::SetExtensions(const VekRawColldouble& values) {
  // One value for each of the four branches, which ApplyBranches reads at 1 to 4.
  if (values.Size() != 4) return E_INVALIDARG;
  extensions_ = values;
  return S_OK;
}
HRESULT VekDrwSRCenterLineImpl::SetReferencePoint(const VekMathPoint2D& point) {
  // Point and direction exclude each other: whichever was set last clears the other.
  referenceDirection_.reset();
  referencePoint_ = point;
  return S_OK;
}
HRESULT VekDrwSRCenterLineImpl::SetReferenceDirection(const VekMathVector2D& direction) {
  // A direction of length 0 points nowhere. It is refused before anything is changed, so an
  // earlier reference stays.
  if (direction.SquareNorm() == 0) return E_INVALIDARG;
  referencePoint_.reset();
  referenceDirection_ = direction;
  return S_OK;
}

HRESULT VekDrwSRCenterLineImpl::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!views || !elements || !element_ || !circle_) return E_INVALIDARG;
  const std::vector<VekIView_var> shown = GetViews(views);
  const VekIDftLinkableObject_var instance = LinkToInstance();
  if (shown.empty()) return E_INVALIDARG;
  HRESULT rc = E_FAIL;
  // One circle may get a center line in each view, unlike an axis line, which takes exactly one
  // view.
  for (const VekIView_var& view : shown)
    if (view && instance) rc = Show(view, instance, *elements);
  return rc;
}

// Where the circle is seen as one; nothing when it is seen from the side, or a break or detail left it out.
std::optional<VekMathPoint2D> VekDrwSRCenterLineImpl::FindCenter(const VekIView_var& view) const {
  const VekIGenerSpec_var parameters = view->GetGenerSpec();
  if (!parameters) return std::nullopt;
  // The unfolding belongs to the place of the center in space, so the center is placed first and
  // then unfolded together with the axis.
  const VekMathTransformation placement =
      VekGetUnfoldingAt(view, placement_ * circle_->GetCenter()) * placement_;
  // The two directions span the plane of the circle, so their cross product is its axis. Only when
  // that is parallel to the normal of the projection is a circle seen; a tilted one would be an
  // ellipse and gets no center line.
  const VekMathVector axis = placement * (circle_->GetFirstDirection() ^ circle_->GetSecondDirection());
  VekMathPoint2D center, moved;
  if (!axis.IsParallel(parameters->GetProjectionPlane().GetNormal()) ||
      FAILED(VekDftGenCoordConvertor(view).SpaceToView(placement * circle_->GetCenter(), center)))
    return std::nullopt;
  // The clipping is tested with the place before the breaks move it.
  if (!PointRelimiter(view).IsInsideViewClipping(center)) return std::nullopt;
  const HRESULT kept = GetPointInBrokenView(view, center, moved);
  // A failure means that there is nothing to move, and the center stays. S_OK gives the moved
  // place, and any other success says that the break took the point away.
  if (FAILED(kept)) return center;
  return kept == S_OK ? std::optional(moved) : std::nullopt;
}

HRESULT VekDrwSRCenterLineImpl::Show(const VekIView_var& view, VekIDftLinkableObject* instance,
                                     Objects& elements) {
  EarlierLines::Taken earlier;
  // Taken before the center is known, so that an earlier line can be dismissed when there is none.
  if (IsKeptForNextUpdate()) earlier = EarlierLines::Of(view)->TakeCenterLine(element_, instance);
  std::optional<VekMathPoint2D> center = FindCenter(view);
  // The section front needs both the hole's place in space, before unfolding, and its place in the
  // view.
  if (center && SectionFront::Of(view)->TakesHole(*instance, placement_ * circle_->GetCenter(), *center))
    center.reset();
  if (!center) {
    DismissPublishedLine(view, earlier.line);
    return E_FAIL;
  }
  VekIDrwCenterLine_var centerLine = earlier.line;
  if (centerLine) {
    RecallPublishedLine(earlier.line);
    VekDrwAxisLineServices::ModifyCenterLine(centerLine, *center, circle_->GetRadius());
  } else {
    CntrFactCtx context(view, instance);
    const HRESULT rc = VekDrwAxlCtrlThdServices::CreateGenDrwCenterLine(
        context, nullptr, nullptr, element_, 0, *center, circle_->GetRadius(), centerLine.Receive());
    if (FAILED(rc)) {
      // Removes what a failed creation may have left behind.
      VekDibProtectedServices::DeleteSpecAndConnection(centerLine);
      return rc;
    }
    // Only a new line loses its extensions. Doing this to an earlier one would wipe out what the
    // user pulled it to at each update.
    if (!hasDefaultExtensions_) centerLine->SetExtensions(0, 0, 0, 0);
    if (!IsKeptForNextUpdate()) ApplyUpdateStatus(centerLine, 0);
  }
  if (IsKeptForNextUpdate()) earlier.Number(centerLine);
  ApplyBranches(*centerLine);
  elements.Append(centerLine);
  return S_OK;
}

void VekDrwSRCenterLineImpl::ApplyBranches(VekIDrwCenterLine& centerLine) const {
  // Comes after the zero extensions of a new line, so that values the source gave replace them.
  if (extensions_.Size() && IsNewWish(&centerLine, "PublishedExtensions", extensions_))
    centerLine.SetExtensions(extensions_[1], extensions_[2], extensions_[3], extensions_[4]);
  if (referenceDirection_)
    centerLine.SetReferenceDirection(*referenceDirection_);
  else if (referencePoint_)
    centerLine.SetReferencePoint(*referencePoint_);
}
