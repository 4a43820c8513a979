#include "platform/geometry/factory.h"

#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
#include <algorithm>
#include <cstdlib>
#include <unordered_map>

#include "platform/features/services.h"
#include "platform/geometry/body.h"
#include "platform/geometry/curves.h"
#include "platform/geometry/surfaces.h"

using namespace vek::geometry;
using vek::kernel::ToKernel;

VEK_EXTENSION(VekGeoCont, VekStandalone)
VEK_ANSWERS(VekGeoCont, VekGeoFactory)
VEK_CREATES(VekGeoCont)

VekGeoFactory_var VekCreateGeoFactory() {
  return new VekGeoCont;
}

// ---- Undo ----

// Objects that the transaction made, removed or changed. Tags only grow, so what it made is known by its
// tags.
struct VekGeoCont::Step {
  void Undo(VekGeoCont& container) {
    std::vector<VekGeometry_var> present;
    for (const Range& range : container.ranges_)
      if (range.object && range.first == range.object->tag_ && range.first >= firstTag &&
          range.first < endTag)
        present.push_back(range.object);
    for (const VekGeometry_var& object : present) Append(made, container.TakeOut(object));
    for (const Range& range : removed)
      if (range.first == range.object->tag_) missing.push_back(range.object);
    container.PutBack(std::exchange(removed, {}));
    SwapStates();
  }
  void Redo(VekGeoCont& container) {
    SwapStates();
    for (const VekGeometry_var& object : std::exchange(missing, {}))
      Append(removed, container.TakeOut(object));
    container.PutBack(std::exchange(made, {}));
  }
  void Forget(VekGeoCont& container) {
    container.released_.insert(container.released_.end(), released.begin(), released.end());
    released.clear();
  }
  static void Append(std::vector<Range>& to, std::vector<Range> ranges) {
    to.insert(to.end(), std::make_move_iterator(ranges.begin()), std::make_move_iterator(ranges.end()));
  }
  void SwapStates() {
    for (auto& [object, state] : changed) {
      VekGeometry_var present = object->Copy();
      object->TakeOver(*state);
      state = present;
    }
  }

  unsigned transaction, firstTag, endTag;
  std::vector<Range> made, removed;                           // those that are out at present
  std::vector<VekGeometry_var> missing;                       // to be removed again by a redo
  std::unordered_map<VekGeometry*, VekGeometry_var> changed;  // with the other state
  std::vector<VekGeometry_var> kept;                          // the keys of `changed`
  std::vector<unsigned> released;                             // until it is forgotten
};

VekGeoCont::Step* VekGeoCont::OpenStep() {
  unsigned transaction = VekUndoManager::GetOpenNumber();
  if (transaction == 0) return nullptr;
  if (!step_ || step_->transaction != transaction) {
    step_ = std::make_shared<Step>();
    step_->transaction = transaction;
    step_->firstTag = step_->endTag = nextTag_;
    std::erase_if(steps_, [](const std::weak_ptr<Step>& step) { return step.expired(); });
    steps_.push_back(step_);
    auto act = [step = step_, container = VekBaseUnknown_WR(this)](void (Step::*way)(VekGeoCont&)) {
      if (VekHandle<VekGeoCont> alive = container.Get()) (step.get()->*way)(*alive);
    };
    VekUndoManager::Record([act] { act(&Step::Undo); }, [act] { act(&Step::Redo); },
                           [act] { act(&Step::Forget); });
  }
  return step_.get();
}

void VekGeoCont::KeepState(VekGeometry* object) {
  Step* step = OpenStep();
  if (!step || object->tag_ >= step->firstTag || step->changed.count(object)) return;
  VekGeometry_var state = object->Copy();
  if (!state) return;
  step->changed.emplace(object, state);
  step->kept.push_back(object);
}

// ---- Objects and tags ----

VekGeoCont::~VekGeoCont() {
  for (const Range& range : ranges_)
    if (range.object) range.object->SetFactory(nullptr);
}

std::vector<VekGeoCont::Range>::iterator VekGeoCont::FindRange(unsigned tag) {
  auto after = std::upper_bound(ranges_.begin(), ranges_.end(), tag,
                                [](unsigned wanted, const Range& range) { return wanted < range.first; });
  if (after == ranges_.begin()) return ranges_.end();
  auto found = after - 1;
  return found->object && tag < found->first + found->count ? found : ranges_.end();
}

void VekGeoCont::TakeIn(VekGeometry* object) {
  VekGeometry_var held = object;
  Step* step = OpenStep();
  object->tag_ = ReserveTags(object, 1);
  if (step) step->endTag = nextTag_;
  object->SetFactory(this);
  ChangeSupport(*object, nullptr, object->GetSupport());
}

unsigned VekGeoCont::ReserveTags(VekGeometry* owner, unsigned count) {
  if (count >= 0x80000000u - nextTag_)
    VekThrow(new VekZulInternalError(
        "The document has used up its numbers for geometry: copy it into a new one."));
  ranges_.push_back({nextTag_, count, owner});
  nextTag_ += count;
  return ranges_.back().first;
}

std::vector<VekGeoCont::Range> VekGeoCont::TakeOut(VekGeometry* object) {
  std::vector<Range> taken;
  if (object->factory_ != this) return taken;
  VekGeometry_var held = object;
  ChangeSupport(*object, object->GetSupport(), nullptr);
  object->SetFactory(nullptr);
  auto take = [&](Range& range) {
    taken.push_back(range);
    range.object = nullptr;
    ++gaps_;
  };
  take(*FindRange(object->tag_));
  for (unsigned first : object->GetPartTags()) take(*FindRange(first));
  if (gaps_ > 64 && gaps_ > ranges_.size() / 2) {
    std::erase_if(ranges_, [](const Range& range) { return !range.object; });
    gaps_ = 0;
  }
  return taken;
}

void VekGeoCont::PutBack(std::vector<Range> ranges) {
  auto before = [](const Range& a, const Range& b) { return a.first < b.first; };
  std::erase_if(ranges_, [](const Range& range) { return !range.object; });
  gaps_ = 0;
  std::sort(ranges.begin(), ranges.end(), before);
  std::size_t middle = ranges_.size();
  ranges_.insert(ranges_.end(), ranges.begin(), ranges.end());
  std::inplace_merge(ranges_.begin(), ranges_.begin() + middle, ranges_.end(), before);
  for (const Range& range : ranges) {
    if (range.object->factory_) continue;
    range.object->SetFactory(this);
    ChangeSupport(*range.object, nullptr, range.object->GetSupport());
  }
}

void VekGeoCont::ChangeSupport(VekGeometry& user, VekGeometry* from, VekGeometry* to) {
  if (!user.factory_) return;
  if (from) --from->users_;
  if (to) ++to->users_;
}

VekGeometry_var VekGeoCont::FindObject(unsigned tag, int) {
  auto range = FindRange(tag);
  return range == ranges_.end() ? nullptr : range->object->FindPart(tag);
}

void VekGeoCont::Remove(VekIZulObject* object, int mode, VekZulJournalList*) {
  VekGeometry_var geometry = static_cast<VekGeometry*>(object);
  if (!geometry || !geometry->factory_) return;  // removed before
  if (geometry->factory_ != this) VekThrow(new VekGeoObInError("The object lives in another document."));
  auto range = FindRange(geometry->GetPersistentTag());
  if (range == ranges_.end()) return;
  if (range->object.Get() != geometry.Get()) {
    // A piece that was cut off an edge is the only cell of its body.
    VekBody_var body = range->object;
    VekCell_var cell = geometry;
    if (!body || !cell || body->GetNbDomains() != 1 || body->GetDomain(1)->GetNbCells() != 1 ||
        body->GetDimension() != cell->GetDimension())
      VekThrow(new VekGeoObInError("A cell is removed with its body only."));
    geometry = body;
  }
  if (geometry->users_ > 0)
    VekThrow(new VekGeoObInError("Other geometry stands on this object: remove that first."));
  VekGeometry_var support = geometry->GetSupport();
  Step* step = OpenStep();
  std::vector<Range> taken = TakeOut(geometry);
  if (step && geometry->tag_ < step->firstTag) Step::Append(step->removed, std::move(taken));
  if (mode == 1 && support && support->users_ == 0 && support->factory_ == this &&
      FindRange(support->tag_)->object == support)
    Remove(support, mode, nullptr);
}

// ---- What nobody needs any more ----

void VekGeoCont::NoteRelease(VekGeometry& object) {
  auto range = FindRange(object.tag_);
  if (range == ranges_.end() || range->object.Get() != &object) return;  // a cell goes with its body
  Step* step = OpenStep();
  (step ? step->released : released_).push_back(object.tag_);
}

void VekGeoCont::DropReleased() {
  // All features must be looked through: it pays when much can go.
  if (released_.size() > ranges_.size() / 4) DropUnused();
}

void VekGeoCont::DropUnused() {
  std::optional<std::unordered_set<int>> used;
  if (!released_.empty() || !shared_.empty()) used = VekListGeometryOfFeatures(this);
  if (!used) return;
  std::vector<unsigned> released = std::exchange(released_, {});
  released.insert(released.end(), shared_.begin(), shared_.end());
  shared_.clear();
  for (const std::weak_ptr<Step>& step : steps_)
    if (auto alive = step.lock()) used->insert(alive->released.begin(), alive->released.end());
  for (unsigned tag : released) {
    auto range = FindRange(tag);
    if (range == ranges_.end() || range->object->users_ > 0) continue;
    if (used->contains(static_cast<int>(tag))) {
      shared_.push_back(tag);
      continue;
    }
    VekGeometry_var object = range->object, support = object->GetSupport();
    TakeOut(object);
    if (support && support->users_ == 0 && support->factory_ == this &&
        FindRange(support->tag_)->object == support)
      TakeOut(support);
  }
}

std::unordered_set<const VekGeometry*> VekGeoCont::ListKeptForUndo() {
  std::vector<unsigned> released;
  for (const std::weak_ptr<Step>& step : steps_)
    if (auto alive = step.lock())
      released.insert(released.end(), alive->released.begin(), alive->released.end());
  std::optional<std::unordered_set<int>> used;
  if (!released.empty()) used = VekListGeometryOfFeatures(this);
  if (!used) return {};

  std::unordered_set<const VekGeometry*> kept;
  std::unordered_map<VekGeometry*, int> usersOfSupport;
  for (unsigned tag : released) {
    auto range = FindRange(tag);
    if (range == ranges_.end() || used->contains(static_cast<int>(tag))) continue;
    if (!kept.insert(range->object.Get()).second) continue;
    if (VekGeometry* support = range->object->GetSupport()) ++usersOfSupport[support];
  }
  for (const auto& [support, users] : usersOfSupport)
    if (users == support->users_) kept.insert(support);
  return kept;
}

// ---- Curves and surfaces ----

namespace {

[[noreturn]] void Refuse(const char* text) {
  VekThrow(new VekGeoObInError(text));
  std::abort();
}

// The same end angle, behind the start.
double EndBehind(double start, double end) {
  return end > start ? end : end + (std::floor((start - end) / (2 * VekPI)) + 1) * 2 * VekPI;
}

// Interpolation cannot stop at a point twice.
template <class Point, class MakePoint>
std::vector<Point> DistinctPoints(const VekMathSetOfPointsND& points, MakePoint make) {
  std::vector<Point> distinct;
  for (int i = 0; i < points.GetNbPoints(); ++i) {
    Point point = make(points.GetPoint(i));
    if (distinct.empty() || distinct.back().Distance(point) > Precision::Confusion())
      distinct.push_back(point);
  }
  if (distinct.size() < 2) Refuse("A curve through points needs two different points.");
  return distinct;
}

}  // namespace

VekLine* VekGeoCont::CreateLine(const VekMathPoint& from, const VekMathPoint& to, VekCrvLimits* limits) {
  double length = from.DistanceTo(to);
  if (length < Precision::Confusion()) Refuse("A line needs two different points.");
  Handle(Geom_Line) line = new Geom_Line(ToKernel(from), gp_Dir(ToKernel(to - from)));
  if (limits) *limits = {0.0, length};
  return Adopt(new VekLineZul(vek::kernel::SpaceCurve{{line, 0, length, 1}}));
}

VekCircle* VekGeoCont::CreateCircle(const VekMathPlane& plane, double radius, bool full) {
  if (radius < Precision::Confusion()) Refuse("A circle needs a radius above 0.");
  Handle(Geom_Circle) circle = new Geom_Circle(ToKernel(plane).Ax2(), radius);
  return Adopt(new VekCircleZul(vek::kernel::SpaceCurve{{circle, 0, full ? 2 * VekPI : VekPI, radius}}));
}

VekCurve* VekGeoCont::CreateCurveThroughPoints(const VekMathSetOfPointsND& points, int x, int y, int z) {
  auto distinct = DistinctPoints<gp_Pnt>(points, [&](const double* p) { return gp_Pnt(p[x], p[y], p[z]); });
  return vek::kernel::Run("No curve passes through these points.", [&] {
    Handle(TColgp_HArray1OfPnt) array = new TColgp_HArray1OfPnt(1, static_cast<int>(distinct.size()));
    std::copy(distinct.begin(), distinct.end(), array->begin());
    GeomAPI_Interpolate through(array, false, Precision::Confusion());
    through.Perform();
    const Handle(Geom_BSplineCurve)& curve = through.Curve();
    return Adopt(NewCurve(curve, curve->FirstParameter(), curve->LastParameter()));
  });
}

VekPlane* VekGeoCont::CreatePlane(const VekMathPlane& plane) {
  if (plane.GetFirstDirection().IsParallel(plane.GetSecondDirection()))
    Refuse("A plane needs two directions that are not parallel.");
  return Adopt(new VekPlaneZul(plane));
}

VekPLine* VekGeoCont::CreatePLine(const VekSurParam& start, const VekSurParam& end, VekSurface* support) {
  VekMathVector2D along = end - start;
  double length = along.Norm();
  if (length < Precision::Confusion()) Refuse("A line needs two different points.");
  return Adopt(new VekPLineZul(support, start, along / length, 0, length));
}

VekPCircle* VekGeoCont::CreatePCircle(const VekSurParam& start, const VekSurParam& middle,
                                      const VekSurParam& end, VekSurface* support) {
  VekMathVector2D a = middle - start, b = end - start;
  if (b.Norm() < Precision::Confusion()) {  // a full circle: the middle lies across
    VekMathPoint2D center = start + a * 0.5;
    double angle = VekMathVector2D(1, 0).GetAngleTo(start - center);
    return CreatePCircle(center, a.Norm() / 2, angle, angle + 2 * VekPI, support);
  }
  double area = 2 * (a ^ b);
  if (std::abs(area) < 1.0e-9 * a.Norm() * b.Norm()) Refuse("An arc needs three points that lie on no line.");
  VekMathVector2D toCenter =
      (VekMathVector2D(b.GetY(), -b.GetX()) * (a * a) + VekMathVector2D(-a.GetY(), a.GetX()) * (b * b)) /
      area;
  VekMathPoint2D center = start + toCenter;
  double from = VekMathVector2D(1, 0).GetAngleTo(start - center),
         to = VekMathVector2D(1, 0).GetAngleTo(end - center);
  return area > 0 ? CreatePCircle(center, toCenter.Norm(), from, to, support)
                  : CreatePCircle(center, toCenter.Norm(), to, from, support);
}

VekPCircle* VekGeoCont::CreatePCircle(const VekSurParam& center, double radius, double startAngle,
                                      double endAngle, VekSurface* support) {
  if (radius < Precision::Confusion()) Refuse("A circle needs a radius above 0.");
  return Adopt(new VekPCircleZul(support, center, radius, startAngle, EndBehind(startAngle, endAngle)));
}

VekPEllipse* VekGeoCont::CreatePEllipse(const VekSurParam& center, double majorRadius, double minorRadius,
                                        double majorAxisAngle, double start, double end,
                                        VekSurface* support) {
  if (minorRadius < Precision::Confusion() || majorRadius < minorRadius)
    Refuse("An ellipse needs radii above 0, the major one not below the minor one.");
  return Adopt(new VekPEllipseZul(support, center, majorRadius, minorRadius, majorAxisAngle, start,
                                  EndBehind(start, end)));
}

VekPSpline* VekGeoCont::CreatePSpline(const VekMathSetOfPointsND& points, VekSurface* support, int u, int v) {
  auto distinct = DistinctPoints<gp_Pnt2d>(points, [&](const double* p) { return gp_Pnt2d(p[u], p[v]); });
  return vek::kernel::Run("No curve passes through these points.", [&] {
    Handle(TColgp_HArray1OfPnt2d) array = new TColgp_HArray1OfPnt2d(1, static_cast<int>(distinct.size()));
    std::copy(distinct.begin(), distinct.end(), array->begin());
    Geom2dAPI_Interpolate through(array, false, Precision::Confusion());
    through.Perform();
    const Handle(Geom2d_BSplineCurve)& curve = through.Curve();
    return Adopt(new VekPSplineZul(support, curve, curve->FirstParameter(), curve->LastParameter()));
  });
}

VekPointOnSurface* VekGeoCont::CreatePointOnSurface(VekSurface* support, const VekSurParam& point) {
  if (!support) Refuse("A point on a surface needs the surface.");
  return Adopt(new VekPointOnSurfaceZul(support, point));
}

VekBody* VekGeoCont::CreateBody(const char*) {
  return Adopt(new VekCXBody);
}

// ---- Container of a document ----

VekUnicodeString VekGeoCont::GetLinkName(VekBaseUnknown* member) {
  VekGeometry_var geometry = member;
  return geometry && geometry->factory_ == this ? std::to_string(geometry->GetPersistentTag()) : "";
}

VekBaseUnknown_var VekGeoCont::FindLinked(const VekUnicodeString& linkName) {
  return FindObject(static_cast<unsigned>(std::strtoul(linkName.ConvertToChar(), nullptr, 10)));
}

VekListValVekBaseUnknown_var VekGeoCont::ListMembersHere(const char* interfaceName) {
  VekListValVekBaseUnknown_var members;
  for (const Range& range : ranges_) {
    if (!range.object || range.first != range.object->tag_) continue;
    VekBaseUnknown_var answer;
    *answer.Receive() = range.object->QueryInterface(interfaceName);
    if (answer) members.Append(answer);
  }
  return members;
}

HRESULT VekGeoCont::RemoveObject(VekBaseUnknown* object, int mode) {
  VekGeometry_var geometry = object;
  if (!geometry) return E_INVALIDARG;
  Remove(geometry, mode);
  return S_OK;
}
