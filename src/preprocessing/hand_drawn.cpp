/*
 * Replaces a straight segment by a slightly wavering line of points, as if drawn by hand.
 * SeedHandDrawnStyle sets the random generator, and ApplyHandDrawnStyle reads the segment and the
 * style of the view, then draws from that generator. Both share the one generator, and each stroke
 * moves it on, so a drawing repeats only if the same seed is followed by the same strokes in the
 * same order.
 */
#include "preprocessing/hand_drawn.h"

#include <memory>
#include <optional>
#include <random>

#include "interfaces/early_objects.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/feature.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/math/transformations.h"
#include "platform/styles/style_services.h"

// The library's own: that of the process belongs to the host.
static std::minstd_rand theRandom;
// Gives 0 to count - 1, so Draw(3) is 0, 1 or 2. The count must be above zero.
static int Draw(int count) {
  return static_cast<int>(theRandom() % count);
}

// ---- The seed ----

// The last provenance counts.
static VekISpecObject_var FindProvenance(const VekIDrawItem_var& item) {
  VekIDftGenPersistentApplicativeInfoAccess_var access = item;
  VekIDftGenPersistentApplicativeInfoAccess::Infos* infos = nullptr;
  VekISpecObject_var provenance;
  if (!access || FAILED(access->GetAllPersistentApplicativeInfos(&infos)) || !infos) return provenance;
  // The list is handed over to this function, which frees it on return.
  const std::unique_ptr<VekIDftGenPersistentApplicativeInfoAccess::Infos> owned(infos);
  for (const VekIDftGenProvenanceInfoInternal_var info : *infos) {
    VekISpecObject_var object;
    if (info && SUCCEEDED(info->GetProvenanceObject(object)) && object) provenance = object;
  }
  return provenance;
}

// A given seed wins over the item. Otherwise it is the time stamp two levels above the provenance;
// a provenance without a father gives 0, a father without one of its own gives E_FAIL. Failures
// leave the generator as it was.
HRESULT SeedHandDrawnStyle(const VekIDrawItem_var& item, const unsigned* seed) {
  unsigned found = 0;
  if (seed) {
    found = *seed;
  } else {
    const VekISpecObject_var provenance = FindProvenance(item);
    if (!provenance) return E_FAIL;
    if (VekISpecObject_var father = provenance->GetFather()) {
      VekISpecObject_var grandfather = father->GetFather();
      if (!grandfather) return E_FAIL;
      found = grandfather->GetTimeStamp();
    }
  }
  // This kind of generator replaces a state of 0 by 1, so the seeds 0 and 1 give the same strokes.
  theRandom.seed(found);
  return S_OK;
}

// ---- The stroke ----

namespace {

struct Segment {
  VekMathPoint2D start, end;
};

struct HandStyle {
  double step = 5;          // per cent of the segment, one to three of them at a time
  double amplitude = 0.15;  // to the side, relative to the way just made
};

}  // namespace

static std::optional<Segment> ReadSegment(const VekIDrawItem_var& item) {
  if (VekIDftGenHybridItemData_var data = item) {
    double* coordinates = nullptr;
    int count = 0;
    const HRESULT rc = data->GetCoordinates(&coordinates, &count);
    // Taken over before the checks, so that the coordinates are freed on failure too. Two points
    // are four numbers: x and y of the start, then of the end.
    const std::unique_ptr<double[]> owned(coordinates);
    if (FAILED(rc) || count != 2) return std::nullopt;
    return Segment{{coordinates[0], coordinates[1]}, {coordinates[2], coordinates[3]}};
  }
  auto* line = item ? dynamic_cast<VekPLine*>(item->GetGeom()) : nullptr;
  if (!line) return std::nullopt;
  const VekSurParam start = line->GetStart(), end = line->GetEnd();
  return Segment{{start.GetU(), start.GetV()}, {end.GetU(), end.GetV()}};
}

static std::optional<HandStyle> ReadStyle(const VekIHlrView_var& view) {
  constexpr char kStep[] = "ViewDressup.GeneratedGeometry.HandDrawnEdges.Step",
                 kAmplitude[] = "ViewDressup.GeneratedGeometry.HandDrawnEdges.Amplitude";
  HandStyle style;
  VekIDftGenParamAccess_var access = view;
  // A view without parameters gets the defaults, whereas values out of range give no style at all
  // and so no stroke.
  if (!access) return style;
  if (VekIDftGenView_var generative = view) access->SetViewForGVSAccess(generative);
  VekDftGVSToolbox::GetGVSAttribute(access, kStep, style.step);
  VekDftGVSToolbox::GetGVSAttribute(access, kAmplitude, style.amplitude);
  // The lower bound of the step also keeps the loop of the stroke finite: each pass moves on by at
  // least a thousandth of the length.
  const bool isUsable =
      style.step >= 0.1 && style.step <= 20 && style.amplitude >= 0.001 && style.amplitude <= 0.3;
  return isUsable ? std::optional(style) : std::nullopt;
}

HRESULT ApplyHandDrawnStyle(const VekIDrawItem_var& item, const VekIHlrView_var& view,
                            VekMathSetOfPointsND* points) {
  const std::optional<Segment> segment = points && view ? ReadSegment(item) : std::nullopt;
  const std::optional<HandStyle> style = segment ? ReadStyle(view) : std::nullopt;
  if (!style) return E_FAIL;
  const VekMathVector2D way = segment->end - segment->start;
  const double length = way.Norm(),
               tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
  // Checked before the division by the length. No point has been added yet, so a failure leaves
  // the caller's points alone.
  if (length <= tolerance) return E_FAIL;
  const VekMathVector2D along = way * (1 / length), across(-along.GetY(), along.GetX());
  auto add = [&](const VekMathPoint2D& point) {
    const double coordinates[] = {point.GetX(), point.GetY()};
    points->AddPoint(coordinates, tolerance);
  };

  constexpr double kLastStep = 0.95;  // of the length: the end itself is where it was
  add(segment->start);
  double before = 0, at = 0;
  while (true) {
    // With a length of 100 and a step of 5 this moves on by 5, 10 or 15. The way is drawn before
    // the side; swapping the two draws would change the strokes of a given seed.
    at += (Draw(3) + 1) * length * style->step / 100;
    if (at > kLastStep * length) break;
    // The draw gives -2, -1, 0 or 1. After a way of 10 with an amplitude of 0.15, a -2 puts the
    // point 3 to the right of the segment and a 1 puts it 1.5 to the left.
    const double aside = (Draw(4) - 2) * style->amplitude * (at - before);
    add(segment->start + along * at + across * aside);
    before = at;
  }
  add(segment->end);
  return S_OK;
}
