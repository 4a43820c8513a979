// How drawings show the threads of a part.
#include <array>
#include <optional>

#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/geometry/operators.h"
#include "platform/part/threads.h"

static int IsThreaded(VekBaseUnknown* object) {
  return VekIThreadedFaces_var(object) ? 1 : 0;
}

// ---- Seen along their axis ----

class VekPrtThreadableList : public VekIGenDrwThreadableList {
  VEK_COMPONENT(VekPrtThreadableList)
 public:
  HRESULT GetThreadFaces(const VekMathDirection&, const VekUnicodeString& keyword, VekBaseUnknown*,
                         VekListPtrVekFace** faces, VekRawColldouble& diameters, VekRawColldouble&) override {
    if (!faces) return E_INVALIDARG;
    *faces = new VekListPtrVekFace;
    VekListPtrVekFace asked;
    VekITerTechResBase_var(GetImpl(0))->GetFaces(asked, keyword);
    for (const VekThreadedFace& thread : VekIThreadedFaces_var(GetImpl(0))->ListThreadedFaces())
      if (asked.Locate(thread.face)) {
        (*faces)->Append(thread.face);
        diameters.Append(thread.drawnDiameter);
      }
    return S_OK;
  }
};
VEK_EXTENSION(VekPrtThreadableList, VekCodeExtension, "ThreadedFeature")
VEK_ANSWERS(VekPrtThreadableList, VekIGenDrwThreadableList)
VEK_PRECONDITION(VekPrtThreadableList, IsThreaded)

// ---- Seen from the side ----

// From the axis of the thread to the cut that opens it, along the sight: 0 when none does.
static double FindCut(const VekThreadedFace& thread, const VekMathVector& sight,
                      const VekDftGenContext& context) {
  constexpr double kParallel = 1e-6;
  double nearest = thread.diameterOfFace / 2;
  double found = 0;
  for (const VekMathPlane& cut : context.GetCuts()) {
    const VekMathVector normal = cut.GetNormal();
    if ((normal ^ sight).Norm() > kParallel || std::abs(thread.along * normal) > kParallel) continue;
    const double distance = (cut.GetOrigin() - thread.start) * sight;
    if (std::abs(distance) >= nearest) continue;
    nearest = std::abs(distance);
    found = distance;
  }
  return found;
}

// From where to where the wall of a thread reaches along its axis, on one side of that: it may end aslant.
using WallReach = std::array<double, 2>;

// Nothing where the hole is open.
static std::optional<WallReach> FindReach(const VekThreadedFace& thread, const VekMathVector& aside) {
  constexpr int kSteps = 48, kHalvings = 40;
  constexpr double kSame = 1e-7;
  const VekMathVector upwards = thread.along ^ aside;
  WallReach reach = {INFINITY, -INFINITY};
  VekListPtrVekEdge edges;
  thread.face->GetEdges(edges);
  for (VekEdge* edge : edges) {
    VekCrvLimits limits;
    edge->GetLimits(limits);
    const auto look = [&](double at) {
      const double parameter = limits.GetStart() + (limits.GetEnd() - limits.GetStart()) * at;
      return edge->GetCurve()->EvalPoint(parameter) - thread.start;
    };
    const auto isThere = [&](const VekMathVector& place) { return std::abs(place * upwards) < kSame; };
    for (int i = 0; i <= kSteps; ++i) {
      double from = static_cast<double>(std::max(i - 1, 0)) / kSteps, to = static_cast<double>(i) / kSteps;
      if (!isThere(look(to)) && (look(from) * upwards) * (look(to) * upwards) > 0) continue;
      for (int half = 0; half < kHalvings && !isThere(look(to)); ++half) {
        const double middle = (from + to) / 2;
        ((look(middle) * upwards) * (look(from) * upwards) > 0 ? from : to) = middle;
      }
      const VekMathVector found = look(to);
      if (found * aside <= 0) continue;
      reach = {std::min(reach[0], found * thread.along), std::max(reach[1], found * thread.along)};
    }
  }
  if (reach[0] >= reach[1]) return {};
  return reach;
}

// Two thin lines along the bottom of the thread, and a thick one where it ends. They are wires: those of a
// bolt lie on its surface, or they would be hidden by it. Where a section may cut it along its axis, they lie
// there as well, or in the cut that runs beside the axis.
class ThreadWires {
 public:
  // `cut`: from the axis to the cut, along the sight.
  ThreadWires(const VekThreadedFace& thread, const VekMathVector& sight, double cut, bool liesInAxis)
      : thread_(thread),
        sight_(sight),
        aside_(thread.along ^ sight),
        towardsViewer_(thread.along ^ aside_),
        cut_(cut),
        liesInAxis_(liesInAxis) {}

  void DrawBottom() {
    const VekMathVector ways[] = {-aside_, aside_};
    const std::optional<WallReach> reaches[] = {FindReach(thread_, ways[0]), FindReach(thread_, ways[1])};
    for (const int side : {0, 1}) {
      if (!reaches[side]) continue;
      const WallReach &own = *reaches[side], other = reaches[1 - side].value_or(own);
      if (!thread_.inHole)
        AddLineAlong(ways[side], own, other, radius_,
                     towardsViewer_ * std::sqrt(before_ * before_ - radius_ * radius_));
      if (liesInAxis_ && std::abs(cut_) < radius_)  // or it misses it
        AddLineAlong(ways[side], own, other, InCut(radius_), sight_ * cut_);
    }
  }
  void DrawEnd() {
    constexpr double kSeenFromTheSide = 1e-3;
    const VekMathPoint end = thread_.start + thread_.along * thread_.length, inCut = end + sight_ * cut_;
    const double reach = thread_.inHole ? radius_ : before_;
    const bool isEdgeOn = std::abs(thread_.along * sight_) < kSeenFromTheSide;
    if (!thread_.inHole || !isEdgeOn) {
      VekCurve* circle = factory_->CreateCircle({end, aside_, towardsViewer_}, reach);
      VekCrvLimits limits;
      circle->GetLimits(limits);
      AddWire(circle, limits);
    }
    if (liesInAxis_ && isEdgeOn) AddLine(inCut - aside_ * InCut(reach), inCut + aside_ * InCut(reach));
  }
  const VekBody_var& GetBody() const { return body_; }

 private:
  double InCut(double fromAxis) const { return std::sqrt(fromAxis * fromAxis - cut_ * cut_); }

  // As far from the axis it ends between where the wall does on this side and on the other one.
  void AddLineAlong(const VekMathVector& aside, const WallReach& own, const WallReach& other, double fromAxis,
                    const VekMathVector& shift) {
    const auto getEnd = [&](int end) {
      const double middle = (own[end] + other[end]) / 2;
      const double slope = (own[end] - middle) / (thread_.diameterOfFace / 2);
      return std::min(middle + slope * fromAxis, thread_.endsBeforeFace ? thread_.length : INFINITY);
    };
    const VekMathPoint from = thread_.start + aside * fromAxis + shift;
    if (getEnd(0) < getEnd(1)) AddLine(from + thread_.along * getEnd(0), from + thread_.along * getEnd(1));
  }
  void AddLine(const VekMathPoint& from, const VekMathPoint& to) {
    VekCrvLimits limits;
    VekCurve* line = factory_->CreateLine(from, to, &limits);
    AddWire(line, limits);
  }
  // The body has a copy: nothing else stays in the part.
  void AddWire(VekCurve* curve, const VekCrvLimits& limits) {
    VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(factory_, nullptr, curve, limits));
    wire->Run();
    VekBody_var made = wire->GetResult();
    body_->AddDomain(made->GetDomain(1));
    made->remove(0);
    curve->remove(0);
  }

  static constexpr double kGap = 0.01;
  const VekThreadedFace& thread_;
  const VekMathVector sight_;
  const VekMathDirection aside_, towardsViewer_;
  const double cut_;
  const bool liesInAxis_;
  const double radius_ = thread_.drawnDiameter / 2, before_ = thread_.diameterOfFace / 2 + kGap;
  const VekGeoFactory_var factory_ = thread_.face->GetContainer();
  const VekBody_var body_ = factory_->CreateBody();
};

class VekPrtThreadRequest : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekPrtThreadRequest, VekDftGenRequestAdpt)
 public:
  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID&,
                         VekIUnknownList** representations) override {
    if (!context || !factory || !representations) return E_INVALIDARG;
    VekIUnknownList_var all = new VekIUnknownListImpl;
    if (SUCCEEDED(context->IsStringContainedInDescription("BeforeHlr")))
      for (const VekThreadedFace& thread : VekIThreadedFaces_var(GetImpl(0))->ListThreadedFaces())
        for (const VekMathPlane* plane : context->GetProjectionPlanes())
          if (VekIDftGenSRThread_var shown = Describe(thread, -plane->GetNormal(), *context, *factory))
            all->Add(~0u, shown);
    return all.GiveTo(representations);
  }

 private:
  // Null when nothing of the thread shows from there.
  VekIDftGenSRThread_var Describe(const VekThreadedFace& thread, const VekMathVector& sight,
                                  const VekDftGenContext& context, VekIDftGenSRFactory& factory) {
    constexpr double kSeenFromTheTop = 1e-3;
    if (thread.length == 0 || (thread.along ^ sight).Norm() < kSeenFromTheTop) return nullptr;
    const auto isAsked = [&](const char* keyword) {
      return SUCCEEDED(context.IsStringContainedInDescription(keyword));
    };
    ThreadWires wires(thread, sight, FindCut(thread, sight, context), thread.inHole || isAsked("Cut"));
    const VekBody_var body = wires.GetBody();
    wires.DrawBottom();
    const int lines = body->GetNbDomains();
    if (thread.endsBeforeFace) wires.DrawEnd();
    if (!body->GetNbDomains()) return nullptr;
    VekIDftGenSRThread_var shown;
    if (FAILED(factory.CreateThreadSR(VekIDftGenSRThread::ClassId(), shown.ReceiveAny()))) return nullptr;
    VekListPtrVekEdge edges, thin, thick;
    body->GetCells(1, edges);
    for (VekEdge* edge : edges) (thin.Size() < lines ? thin : thick).Append(edge);
    shown->SetThreadObjects(body, nullptr, GetImpl(0));
    shown->SetThreadMode(thread.inHole ? 0 : 1);
    shown->SetFirstEdges(&thin);
    shown->SetSecondEdges(&thick);
    shown->SetQueryObject(GetImpl(0));
    if (!thread.inHole && isAsked("BodyScrewSimplified")) shown->SetAuxiliaryObject(Simplify(thread));
    return shown;
  }

  // As if it had no thread.
  static VekBody_var Simplify(const VekThreadedFace& thread) {
    VekGeoFactory_var geometry = thread.face->GetContainer();
    const VekMathVector any =
        std::abs(thread.along.GetX()) < 0.9 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
    const VekMathVector u = thread.along ^ any;
    VekPlane* support = geometry->CreatePlane(thread.start, u, thread.along ^ u);
    VekMathPlane plane;
    support->GetMathPlane(plane);
    VekCircle* circle = geometry->CreateCircle(plane, thread.diameterOfFace / 2);
    VekListPtrVekGeometry contour;
    contour.Append(circle);
    VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(geometry, nullptr, thread.along, contour, support));
    prism->SetLimit(0, 0.0);
    prism->SetLimit(1, thread.length);
    prism->Run();
    const VekBody_var body = prism->GetResult();
    circle->remove(0);
    support->remove(0);
    return body;
  }
};
VEK_EXTENSION(VekPrtThreadRequest, VekCodeExtension, "ThreadedFeature")
VEK_ANSWERS(VekPrtThreadRequest, VekIDftGenRequest)
VEK_PRECONDITION(VekPrtThreadRequest, IsThreaded)
