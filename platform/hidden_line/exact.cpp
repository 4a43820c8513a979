#include "platform/hidden_line/exact.h"

#include <Geom2d_BSplineCurve.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <ctime>
#include <numbers>

#include "platform/hidden_line/pass.h"

using namespace vek;
using namespace vek::hlr;

// ---- Faces of a pass ----

void VekHLRCoedge::GetLimits(VekCrvLimits& limits) const {
  limits = VekCrvLimits(start_, end_);
}
VekFace* VekHLRFace::Get3DFace() const {
  return face_.face;
}
VekPolyFace* VekHLRFace::GetPolyFace() const {
  return face_.polyFace;
}
int VekHLRFace::GetNbLoops() const {
  return static_cast<int>(face_.GetLoops().size());
}
VekHLRLoop* VekHLRFace::GetLoop(int position) const {
  return &face_.GetLoops().at(position - 1);
}
HRESULT VekHLRFace::GetNormal(double a, double b, VekMathVector& normal) const {
  return face_.GetNormal(a, b, normal);
}
int VekHLRFace::GetOrientation() const {
  return face_.GetOrientation();
}

// ---- The classic engine ----

VekHLRComputerBase::VekHLRComputerBase() : pass_(std::make_unique<Pass>()) {
  pass_->withHidden = false;
}
VekHLRComputerBase::~VekHLRComputerBase() = default;

void VekHLRComputerBase::SetViewParameters(const VekMathPoint& eye, const VekMathPoint& target, int) {
  target_ = target;
  toEye_ = eye - target;
}
void VekHLRComputerBase::SetUpVector(const VekMathVector& up) {
  up_ = up;
}
void VekHLRComputerBase::SetOutputHiddenLines() {
  pass_->withHidden = true;
}
void VekHLRComputerBase::DeactivateDRW_HLRemoveBackSuperimposedEdges() {
  pass_->marksCovered = false;
}
void VekHLRComputerBase::Compute() {
  pass_->SetView(target_, toEye_, up_);
  pass_->Compute();
}
void VekHLRComputerBase::ReleaseResult() {
  pass_->Release();
}

VekHLRComputer::VekHLRComputer(VekSoftwareConfiguration*, int) {}

int VekHLRComputer::AddBody(VekBaseUnknown* body, const VekMathTransformation* placement,
                            VekHLRComputerFlag) {
  return pass_->Add(body, placement);
}
VekBaseUnknown* VekHLRComputer::GetBody(int index, int* found) const {
  VekBaseUnknown* body = pass_->GetBody(index);
  if (found) *found = body != nullptr;
  return body;
}
void VekHLRComputer::SetNoRealComputation() {
  pass_->listsFacesOnly = true;
}
void VekHLRComputer::GetFaces(VekRawCollPV& faces) {
  for (VekHLRFace* face : pass_->ListFaces()) faces.Append(face);
}
VekHLRResultBrowser* VekHLRComputer::GetResult() {
  return pass_->GetBrowser();
}
void VekHLRComputer::Reset() {
  pass_->Reset();
}

// ---- The advanced engine ----

VekAdvancedExactHLR::VekAdvancedExactHLR(bool) : pass_(std::make_unique<Pass>()) {}
VekAdvancedExactHLR::~VekAdvancedExactHLR() = default;

int VekAdvancedExactHLR::AddBody(VekBaseUnknown* body, const VekMathTransformation* placement, int) {
  return pass_->Add(body, placement);
}
int VekAdvancedExactHLR::AddBody(VekPolyBody* body, const VekMathTransformation* placement, int) {
  return pass_->Add(body, placement);
}
void VekAdvancedExactHLR::SkipHidden(int body) {
  pass_->SkipHidden(body);
}
void VekAdvancedExactHLR::SetView(VekPlane* plane) {
  VekMathPlane view;
  plane->GetMathPlane(view);
  pass_->SetView(view.GetOrigin(), view.GetNormal(), view.GetSecondDirection());
}
void VekAdvancedExactHLR::DeactivateRemoveBackSuperimposedEdges() {
  pass_->marksCovered = false;
}
void VekAdvancedExactHLR::Compute() {
  pass_->Compute();
}
VekHLRResultBrowser* VekAdvancedExactHLR::GetResult() {
  return pass_->GetBrowser();
}
void VekAdvancedExactHLR::ReleaseResult() {
  pass_->Release();
}

VekAdvancedExactHLR* VekCreateAdvancedExactHLR(VekGeoFactory*, VekSoftwareConfiguration*, int option) {
  return new VekAdvancedExactHLR(option == 1);
}

// ---- The result ----

namespace vek::hlr {

struct BrowserState {
  explicit BrowserState(Pass& pass) : pass(pass) {}

  Pass& pass;
  VekGeoFactory_var factory;
  VekPlane_var plane;
  double sag = 0.1;
  bool unites = true;

  std::vector<const Stretch*> stretches;  // those that come out
  std::vector<int> groups, parts;         // of each stretch
  std::vector<int> firstOfBody;           // in `stretches`
  std::vector<int> drawnAs;               // of each stretch
  // What is drawn as one curve.
  struct Drawn {
    const Stretch* stretch;  // one of them
    double begin, end;       // on its support
    VekPCurve_var curve;
  };
  std::vector<Drawn> drawn;
  int current = -1, end = 0;  // positions in `stretches`
  int facesOf = -1;           // the position whose faces are these
  std::vector<VekHLRFace*> faces;

  const std::vector<VekHLRFace*>& Faces() {
    if (facesOf != current) faces = current < 0 ? std::vector<VekHLRFace*>() : pass.GetFaces(Current());
    facesOf = current;
    return faces;
  }

  void Unite();
  void UniteOnSupport(const int* first, const int* last);
  const Stretch& Current() const { return *stretches[current]; }
};

namespace {

// The chain as one spline of degree 3, within the stretch.
Handle(Geom2d_BSplineCurve) ToSpline(const Stretch& stretch) {
  std::vector<double> knots = {stretch.from};
  for (const Curve::Knot& knot : stretch.curve->Knots())
    if (knot.t > knots.back() + 1e-9 && knot.t < stretch.to - 1e-9) knots.push_back(knot.t);
  knots.push_back(stretch.to);
  int count = static_cast<int>(knots.size());
  // Two inner poles for each piece, and its ends.
  TColgp_Array1OfPnt2d poles(1, 3 * count - 2);
  TColStd_Array1OfReal places(1, count);
  TColStd_Array1OfInteger multiplicities(1, count);
  auto setPole = [&](int position, const Vec& p) { poles.SetValue(position, {p.x, p.y}); };
  for (int i = 0; i < count; ++i) {
    places.SetValue(i + 1, knots[i]);
    multiplicities.SetValue(i + 1, i == 0 || i == count - 1 ? 4 : 3);
    Vec at = stretch.At(knots[i]);
    setPole(3 * i + 1, at);
    if (i + 1 == count) break;
    // The derivatives inside the piece: at its ends they may jump.
    double third = (knots[i + 1] - knots[i]) / 3;
    Vec next = stretch.At(knots[i + 1]), one = stretch.At(knots[i] + third),
        two = stretch.At(knots[i] + 2 * third);
    setPole(3 * i + 2, (at * -5 + one * 18 - two * 9 + next * 2) * (1.0 / 6));
    setPole(3 * i + 3, (at * 2 - one * 9 + two * 18 - next * 5) * (1.0 / 6));
  }
  return new Geom2d_BSplineCurve(poles, places, multiplicities, 3);
}

VekPCurve* MakeCurve(VekGeoFactory* factory, VekPlane* plane, const Support& support, const Stretch& stretch,
                     double begin, double end) {
  auto at = [](const Vec& p) { return VekSurParam(p.x, p.y); };
  if (support.kind == Support::kStraight)
    return factory->CreatePLine(at(support.At(begin)), at(support.At(end)), plane);
  if (support.IsCircle()) return factory->CreatePCircle(at(support.anchor), support.a.x, begin, end, plane);
  if (support.kind == Support::kRound)
    return factory->CreatePEllipse(at(support.anchor), Length2(support.a), Length2(support.b),
                                   std::atan2(support.a.y, support.a.x), begin, end, plane);
  return kernel::Run(
      [&] { return kernel::CreatePCurve(factory, ToSpline(stretch), stretch.from, stretch.to, plane); });
}

}  // namespace

// Stretches that cover or continue each other on one line or circle are drawn as one, when they look alike.
void BrowserState::Unite() {
  drawn.clear();
  drawnAs.assign(stretches.size(), -1);
  std::vector<int> order(stretches.size());
  for (std::size_t i = 0; i < order.size(); ++i) order[i] = static_cast<int>(i);
  auto key = [&](int i) {
    const Stretch& s = *stretches[i];
    return std::tuple(s.support, s.visibility, s.IsFaint(), s.isWire, groups[i]);
  };
  std::sort(order.begin(), order.end(), [&](int a, int b) {
    return std::tuple(key(a), stretches[a]->begin, a) < std::tuple(key(b), stretches[b]->begin, b);
  });
  for (std::size_t first = 0, last; first < order.size(); first = last) {
    for (last = first + 1; last < order.size() && key(order[last]) == key(order[first]);) ++last;
    UniteOnSupport(order.data() + first, order.data() + last);
  }
}

void BrowserState::UniteOnSupport(const int* first, const int* last) {
  constexpr double kGap = 1e-4;
  const Support& support = pass.GetResult().supports[stretches[*first]->support];
  bool unitesHere = unites && support.kind != Support::kFree;
  double gap = support.kind == Support::kRound ? kGap / Length2(support.a) : kGap;
  std::size_t firstDrawn = drawn.size();
  const int partOfFirst = parts[*first];
  int partOfLast = partOfFirst;
  for (const int* i = first; i != last; ++i) {
    const Stretch& stretch = *stretches[*i];
    const bool goesOn = unitesHere && i != first && stretch.begin <= drawn.back().end + gap;
    if (goesOn && (parts[*i] == partOfLast || stretch.end <= drawn.back().end + gap)) {
      drawn.back().end = std::max(drawn.back().end, stretch.end);
    } else {
      drawn.push_back({&stretch, goesOn ? drawn.back().end : stretch.begin, stretch.end, {}});
      partOfLast = parts[*i];
    }
    drawnAs[*i] = static_cast<int>(drawn.size()) - 1;
  }
  if (!unitesHere || support.kind != Support::kRound || partOfLast != partOfFirst) return;
  // Across the start of the ellipse the last one may run into the first one.
  BrowserState::Drawn &begin = drawn[firstDrawn], &end = drawn.back();
  if (drawn.size() > firstDrawn + 1 && end.end - kTurn >= begin.begin - gap) {
    end.end = std::max(end.end, begin.end + kTurn);
    for (const int* i = first; i != last; ++i)
      if (drawnAs[*i] == static_cast<int>(firstDrawn)) drawnAs[*i] = static_cast<int>(drawn.size()) - 1;
  }
  if (end.end - end.begin > kTurn - gap) end.end = end.begin + kTurn;
}

}  // namespace vek::hlr

VekHLRResultBrowser::VekHLRResultBrowser(Pass& pass) : state_(std::make_unique<BrowserState>(pass)) {}
VekHLRResultBrowser::~VekHLRResultBrowser() = default;

void VekHLRResultBrowser::SetProjectionDatas(VekGeoFactory* factory, VekPlane* plane) {
  state_->factory = factory;
  state_->plane = plane;
}
void VekHLRResultBrowser::SetUnificationMode(int mode) {
  state_->unites = mode != 0;
}

void VekHLRResultBrowser::Prepare() {
  BrowserState& s = *state_;
  s.stretches.clear();
  s.firstOfBody = {0};
  for (const Stretch& stretch : s.pass.GetResult().stretches) {
    s.firstOfBody.resize(stretch.body, static_cast<int>(s.stretches.size()));
    if (stretch.visibility != kHidden || s.pass.withHidden) s.stretches.push_back(&stretch);
  }
  s.groups.assign(s.stretches.size(), 0);
  s.parts = s.groups;
  s.current = s.facesOf = -1;
}

void VekHLRResultBrowser::Evaluate(double sag) {
  if (sag > 0) state_->sag = sag;
  state_->Unite();
}

void VekHLRResultBrowser::KeepApart(int group, int part) {
  if (state_->current < 0) return;
  state_->groups[state_->current] = group;
  state_->parts[state_->current] = part;
}

bool VekHLRResultBrowser::MoveToBody(int index) {
  BrowserState& s = *state_;
  auto firstOf = [&](int body) {
    return body <= static_cast<int>(s.firstOfBody.size()) ? s.firstOfBody[body - 1]
                                                          : static_cast<int>(s.stretches.size());
  };
  s.current = -1;
  if (index < 1 || firstOf(index) == firstOf(index + 1)) return false;
  s.current = firstOf(index);
  s.end = firstOf(index + 1);
  return true;
}

static bool AreOneGroup(const Stretch& a, const Stretch& b) {
  return a.edge == b.edge && (a.edge >= 0 || a.curve == b.curve);
}

int VekHLRResultBrowser::NextEdge() {
  BrowserState& s = *state_;
  if (s.current < 0 || s.current + 1 >= s.end || !AreOneGroup(s.Current(), *s.stretches[s.current + 1]))
    return 0;
  ++s.current;
  return 1;
}

int VekHLRResultBrowser::NextEdgeGroup() {
  while (NextEdge()) {
  }
  BrowserState& s = *state_;
  if (s.current < 0 || s.current + 1 >= s.end) return 0;
  ++s.current;
  return 1;
}

int VekHLRResultBrowser::GetVisibility() const {
  return state_->current < 0 ? 2 : state_->Current().visibility;
}

HRESULT VekHLRResultBrowser::GetCurve(VekPCurve*& curve, double& start, double& end, int) {
  BrowserState& s = *state_;
  curve = nullptr;
  if (s.current < 0 || !s.factory || !s.plane || s.drawnAs.empty() || s.pass.IsPolyhedral(s.Current()))
    return E_FAIL;
  BrowserState::Drawn& drawn = s.drawn[s.drawnAs[s.current]];
  if (!drawn.curve)
    drawn.curve = MakeCurve(s.factory, s.plane, s.pass.GetResult().supports[drawn.stretch->support],
                            *drawn.stretch, drawn.begin, drawn.end);
  curve = drawn.curve;
  start = curve->GetStartParam();
  end = curve->GetEndParam();
  return S_OK;
}

HRESULT VekHLRResultBrowser::GetPoints2D(double*& xy, int& n) const {
  xy = nullptr;
  n = 0;
  if (state_->current < 0) return E_FAIL;
  const Stretch& stretch = state_->Current();
  std::vector<Piece> pieces;
  double size = stretch.curve->GetKind() == Curve::kConic
                    ? std::max(Length2(stretch.curve->A()), Length2(stretch.curve->B()))
                    : 0;
  // An arc of the angle a rises by r (1 - cos(a / 2)) above its chord.
  double step = size > state_->sag ? 2 * std::acos(1 - state_->sag / size) : std::numbers::pi / 4;
  stretch.curve->Cut(stretch.from, stretch.to, std::min(step, std::numbers::pi / 4), pieces);
  n = static_cast<int>(pieces.size()) + 1;
  xy = new double[2 * n];
  for (int i = 0; i < n; ++i) {
    Vec p = (i < n - 1 ? pieces[i].p : pieces[i - 1].q) + stretch.shift;
    xy[2 * i] = p.x;
    xy[2 * i + 1] = p.y;
  }
  return S_OK;
}

int VekHLRResultBrowser::GetNbFaces() const {
  return static_cast<int>(state_->Faces().size());
}
VekHLRFace* VekHLRResultBrowser::GetFace(int position) const {
  return position < 1 || position > GetNbFaces() ? nullptr : state_->Faces()[position - 1];
}
VekEdge* VekHLRResultBrowser::Get3DEdge() const {
  return state_->current < 0 ? nullptr : state_->pass.GetEdge(state_->Current());
}
VekPolyEdge* VekHLRResultBrowser::GetPolyEdge() const {
  return state_->current < 0 ? nullptr : state_->pass.GetPolyEdge(state_->Current());
}
VekPolyFace* VekHLRResultBrowser::GetPolyFace() const {
  return state_->current < 0 ? nullptr : state_->pass.GetPolyFace(state_->Current());
}
std::optional<bool> VekHLRResultBrowser::IsCovered(const VekMathPoint& point) const {
  return state_->pass.IsCovered(point);
}
int VekHLRResultBrowser::IsSilhouette() const {
  return state_->current >= 0 && state_->Current().isOutline;
}
int VekHLRResultBrowser::IsTangent() const {
  return state_->current >= 0 && state_->Current().isSmooth;
}
bool VekHLRResultBrowser::IsTangencyDoubtful() const {
  return state_->current >= 0 && state_->pass.IsTangencyDoubtful(state_->Current());
}
double VekHLRResultBrowser::GetCurvatureStep(double tolerance) const {
  return VekPGMTopTools::GetCurvatureStep(Get3DEdge(), nullptr, nullptr, tolerance);
}

// ---- Helpers ----

VekHLRDiscretizer::VekHLRDiscretizer(VekCurve* curve, double start, double end) {
  constexpr double kSag = 0.1;
  points_.push_back(curve->EvalPoint(start));
  auto refine = [&](auto& self, double from, double to, int depth) -> void {
    VekMathPoint p = points_.back(), q = curve->EvalPoint(to);
    double farthest = 0;
    // A wave may cross its chord in the middle.
    for (double ratio : {0.3, 0.5, 0.75}) {
      VekMathPoint point = curve->EvalPoint(from + ratio * (to - from));
      farthest = std::max(farthest, p == q ? point.DistanceTo(p) : VekMathLine(p, q).DistanceTo(point));
    }
    if (farthest > 0.9 * kSag && depth > 0) {
      double middle = (from + to) / 2;
      self(self, from, middle, depth - 1);
      self(self, middle, to, depth - 1);
    } else {
      points_.push_back(q);
    }
  };
  refine(refine, start, end, 12);
}

void VekTimer::Start() {
  start_ = std::chrono::steady_clock::now();
  cpuStart_ = static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}
void VekTimer::Stop() {
  elapsed_ = std::chrono::duration<double>(std::chrono::steady_clock::now() - start_).count();
  cpu_ = static_cast<double>(std::clock()) / CLOCKS_PER_SEC - cpuStart_;
}
