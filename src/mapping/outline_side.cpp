#include "mapping/outline_side.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "mapping/line_piece.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/sketch/curves.h"
#include "view_spec/point_projection.h"

namespace {

// Where the face's normal points in the view, in the middle of the outline. Of a bent one that varies;
// whether it points to its inside does not.
struct Side {
  enum Bend { kStraight, kOutwards, kInwards };
  // Beside the axis of a round face, a cut runs close to its outline, and on the same side.
  enum Kind { kUnknown, kOutline, kCut };  // unknown in older drawings, and of flat faces
  static constexpr int kFullTurn = 360, kForBend = 1000, kForKind = 10000;

  explicit Side(int number)
      : kind(Kind(number / kForKind)), bend(Bend(number % kForKind / kForBend)), degrees(number % kForBend) {}
  Side(Kind kind, Bend bend, int degrees) : kind(kind), bend(bend), degrees(degrees) {}
  int Number() const { return kind * kForKind + bend * kForBend + degrees; }

  Kind kind;
  Bend bend;
  int degrees;  // 1 to 360, counter-clockwise from the view's first axis; 0 when it is closed
};

// Older raster results don't tell what a 3D box cut.
bool MayBeCutByBox(VekIDrawItem& line) {
  VekISpecObject_var cutBy;
  int isCut = 0;
  if (line.IsVolatile() != S_OK || SUCCEEDED(line.GetSectionDataCut(cutBy.Receive(), isCut))) return false;
  const VekIDrwEltInView_var element = &line;
  const VekIGenerSpec_var parameters = element ? element->GetView() : VekIView_var();
  return parameters && parameters->Get3DOperators().Size();
}
Side::Kind FindKind(VekIDrawItem& line, VekFace& face) {
  if (face.GetPlane()) return Side::kUnknown;
  if (line.GetSectionData()) return Side::kCut;
  return MayBeCutByBox(line) ? Side::kUnknown : Side::kOutline;
}

// In degrees; nothing when they cannot be one.
std::optional<int> Compare(const Side& a, const Side& b) {
  constexpr int kFarthest = 90;
  if (a.kind != b.kind && a.kind && b.kind) return std::nullopt;
  const bool isStraight = a.bend == Side::kStraight && b.bend == Side::kStraight;
  if (a.bend != b.bend && a.bend != Side::kStraight && b.bend != Side::kStraight) return std::nullopt;
  if (a.bend != b.bend || !a.degrees || !b.degrees) return 0;  // bent, closed or cut open meanwhile
  const int between = std::abs(a.degrees - b.degrees);
  const int difference = std::min(between, Side::kFullTurn - between);
  return isStraight && difference >= kFarthest ? std::nullopt : std::optional(difference);
}

constexpr int kAlike = 5, kAlikeWhenBent = 45;  // degrees

}  // namespace

static VekMathPoint2D PointAt(IDMCurve2D& curve, double share) {
  double start = 0, end = 0, point[2] = {};
  curve.GetParamRange(&start, &end);
  const double parameter = start + share * (end - start);
  curve.EvalPoints(1, &parameter, point);
  return {point[0], point[1]};
}

// Where the face comes nearest to a point of the view: looked for in ever smaller pieces of it.
static VekSurParam FindBelow(const VekMathPoint2D& point, VekFace& face,
                             const VekMathTransformation& placement, const VekMathPlane& projection) {
  constexpr int kSteps = 7, kRounds = 5;
  VekSurLimits limits;
  face.GetSurLimits(limits);
  double a = 0.5, b = 0.5, width = 1;
  for (int round = 0; round < kRounds; ++round, width *= 2.0 / kSteps) {
    double nearest = HUGE_VAL;
    const double lowA = a - width / 2, lowB = b - width / 2;
    for (int i = 0; i < kSteps * kSteps; ++i) {
      const double tryA = std::clamp(lowA + (i % kSteps + 0.5) / kSteps * width, 0.0, 1.0),
                   tryB = std::clamp(lowB + (i / kSteps + 0.5) / kSteps * width, 0.0, 1.0);
      double u = 0, v = 0;
      projection.Project(placement * face.GetSurface()->EvalPoint(limits.GetParam(tryA, tryB)), u, v);
      if (const double distance = point.DistanceTo({u, v}); distance < nearest) {
        nearest = distance;
        a = tryA;
        b = tryB;
      }
    }
  }
  return limits.GetParam(a, b);
}

// The face turns away along its outline: there its normal stands upright on the line. Where the sight goes
// aslant past the face, the place found below the line may lie far from it.
static VekMathVector2D TurnUpright(const VekMathVector2D& normal, IDMCurve2D& outline) {
  constexpr double kNearMiddle = 0.1;
  const VekMathVector2D along = PointAt(outline, 0.5 + kNearMiddle) - PointAt(outline, 0.5 - kNearMiddle);
  const VekMathVector2D upright(-along.GetY(), along.GetX());
  return upright * normal < 0 ? upright * -1 : upright;
}

bool VekIsOutlineOnSeam(const VekListPtrVekFace& facesOfItem) {
  return facesOfItem.Size() > 1 && std::all_of(facesOfItem.begin(), facesOfItem.end(),
                                               [&](VekFace* face) { return face->IsEqual(facesOfItem[1]); });
}

bool VekIsSeenFromItsSide(VekFace& face, const VekMathTransformation& placement,
                          const VekMathPlane& projection) {
  constexpr double kUpright = 1e-4, kShares[] = {0.2, 0.5, 0.8};
  VekSurLimits limits;
  face.GetSurLimits(limits);
  for (double a : kShares)
    for (double b : kShares) {
      const VekMathVector normal = placement * face.GetSurface()->EvalNormal(limits.GetParam(a, b));
      if (std::abs(normal * projection.GetNormal()) > kUpright) return false;
    }
  return true;
}

bool VekHasEdges(VekIDrawItem& item) {
  const std::unique_ptr<VekListPtrVekEdge> edges(item.GetProvEdges(1, 0));
  return edges && edges->Size();
}

// Older drawings looked for the face where the line was shown, also when something had moved it away.
static VekMathPoint2D GetShownThen(const VekMathPoint2D& shown, VekIDrawItem& line,
                                   const VekRawColldouble& breaksThen) {
  const VekIDrwEltInView_var element = &line;
  const VekMathPoint2D unbroken = shown + VekGetWayBack(element ? element->GetView() : VekIView_var(), shown);
  return unbroken + VekGetMoveByBreaks(breaksThen, unbroken);
}

int VekFindOutlineSide(VekIDrawItem& outline, VekFace& face, const VekMathPlane& projection,
                       const VekRawColldouble& breaksThen) {
  constexpr double kStraight = 0.02;  // of its length
  const IDMCurve2D_var curve = &outline;
  VekIDftLinkableObject_var place;
  VekMathTransformation placement, shownAt;  // unfolded sections and breaks move it
  if (!curve || FAILED(outline.GetRepInstance(place.Receive())) ||
      FAILED(place->GetTransformation(placement)))
    return 0;
  const bool isOlder = breaksThen.Size() > 0;
  if (!isOlder) GetUnfoldTransformation(&outline, shownAt);
  placement = shownAt * placement;
  const VekMathPoint2D start = PointAt(*curve, 0), middle = PointAt(*curve, 0.5), end = PointAt(*curve, 1),
                       shown = isOlder ? GetShownThen(middle, outline, breaksThen) : middle;
  const VekMathVector inSpace =
      placement * face.GetSurface()->EvalNormal(FindBelow(shown, face, placement, projection));
  VekMathVector2D normal(inSpace * projection.GetFirstDirection(), inSpace * projection.GetSecondDirection());
  const Side::Kind kind = FindKind(outline, face);
  if (kind == Side::kOutline && !isOlder) normal = TurnUpright(normal, *curve);

  const double angle = std::atan2(normal.GetY(), normal.GetX()) * 180 / VekPI;
  const int degrees = std::lround(angle > 0.5 ? angle : angle + Side::kFullTurn);
  const double length = start.DistanceTo(end);
  const VekMathVector2D bulge = middle - (start + (end - start) * 0.5);
  if (bulge.Norm() <= kStraight * length) return Side(kind, Side::kStraight, degrees).Number();
  const bool isClosed = length <= kStraight * bulge.Norm();
  const Side::Bend bend = normal * bulge > 0 ? Side::kOutwards : Side::kInwards;
  return Side(kind, bend, isClosed ? 0 : degrees).Number();
}

bool VekIsSameOutlineSide(int a, int b) {
  if (!a || !b) return a == b;
  return Compare(Side(a), Side(b)).value_or(Side::kFullTurn) <= kAlike;
}

bool VekTellsOutlinesFromCuts(int side) {
  return Side(side).kind != Side::kUnknown;
}

void VekKeepOutline(VekListValVekIDrawItem_var& outlines, VekFace& face, int side,
                    const VekMathPlane& projection, const VekRawColldouble& breaksThen) {
  if (!side) return;
  std::vector<int> differences;
  for (const VekIDrawItem_var& item : outlines) {
    const int found = VekFindOutlineSide(*item, face, projection, breaksThen);
    differences.push_back(found ? Compare(Side(side), Side(found)).value_or(Side::kFullTurn) : 0);
  }
  if (differences.empty()) return;
  const int least = *std::min_element(differences.begin(), differences.end());
  const int most = least + (Side(side).bend == Side::kStraight ? kAlike : kAlikeWhenBent);
  VekListValVekIDrawItem_var kept;
  for (int i = 1; i <= outlines.Size(); ++i)
    if (differences[i - 1] < Side::kFullTurn && differences[i - 1] <= most) kept.Append(outlines[i]);
  outlines = kept;
}
