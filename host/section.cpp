#include "host/section.h"

#include <cmath>

#include "host/refusal.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_enums.h"
#include "platform/drafting/generation_spec.h"

// Its steps stand at right angles to the cuts, which begin and end it.
static bool IsStraightOrStepped(const ProfileLine& line) {
  constexpr double kRightAngle = 1e-6;
  const VekMathVector2D first = line[1] - line[0];
  for (std::size_t i = 1; i < line.size(); ++i) {
    const VekMathVector2D side = line[i] - line[i - 1];
    const double off = i % 2 ? first.GetX() * side.GetY() - first.GetY() * side.GetX()
                             : first.GetX() * side.GetX() + first.GetY() * side.GetY();
    if (std::abs(off) > kRightAngle * first.Norm() * side.Norm()) return false;
  }
  return line.size() % 2 == 0;
}

// Its cuts would hide each other in the view.
static bool HasCutsInBothDirections(const ProfileLine& steppedLine) {
  const VekMathVector2D first = steppedLine[1] - steppedLine[0];
  for (std::size_t i = 3; i < steppedLine.size(); i += 2)
    if (first * (steppedLine[i] - steppedLine[i - 1]) < 0) return true;
  return false;
}

static void CheckMeetsModel(Drawing& drawing, const ProfileLine& line) {
  const DrawnView& top = drawing.GetMainView(kTopPlace);
  const VekMathBox2D shown = drawing.GetShown(top);
  VekMathBox2D whole;
  for (std::size_t i = 1; i < line.size(); ++i) {
    VekMathBox2D segment;
    segment.AddPoint(line[i - 1]);
    segment.AddPoint(line[i]);
    if (shown.Intersects(segment)) return;
    whole.AddPoint(line[i - 1]);
    whole.AddPoint(line[i]);
  }
  drawing.CheckIsWithin(top, whole, "The section line");
}

// Ends far outside are cut off, but corners would leave next to no room for the model.
static void CheckCorners(Drawing& drawing, const ProfileLine& line) {
  constexpr double kFarthest = 10;  // times the size of the model
  const DrawnView& top = drawing.GetMainView(kTopPlace);
  const VekMathBox2D shown = drawing.GetShown(top);
  for (std::size_t i = 1; i + 1 < line.size(); ++i) {
    VekMathBox2D around(line[i], line[i]);
    around.Inflate(kFarthest * shown.GetLow().DistanceTo(shown.GetHigh()));
    drawing.CheckIsWithin(top, around, "A far corner of the section line");
  }
}

// An end far outside would lead the mark across other views, or off the sheet. But a section shows only what
// lies beside its line, and a slanting one leaves the box of the model before it has passed the corners.
static VekMathPoint2D LeaveModel(const VekMathPoint2D& from, const VekMathPoint2D& end,
                                 const VekMathBox2D& model) {
  constexpr double kMargin = 0.08;  // of the model: the mark ends well outside of it
  constexpr double kOnOutline = 0.01;
  const double margin =
      kMargin * std::max(model.GetXMax() - model.GetXMin(), model.GetYMax() - model.GetYMin());
  VekMathBox2D inside = model;
  inside.Inflate(-kOnOutline);
  const VekMathVector2D way = end - from;
  const double length = way.Norm();
  double passed = 0;
  for (double x : {model.GetXMin(), model.GetXMax()})
    for (double y : {model.GetYMin(), model.GetYMax()})
      passed = std::max(passed, (VekMathPoint2D(x, y) - from) * way / length);
  if (inside.Contains(end) || passed == 0) return end;
  return from + way * (std::clamp(length, passed, passed + margin) / length);
}
static ProfileLine TrimToModel(ProfileLine line, const VekMathBox2D& model) {
  const std::size_t last = line.size() - 1;
  line[0] = LeaveModel(line[1], line[0], model);
  line[last] = LeaveModel(line[last - 1], line[last], model);
  return line;
}

// The library draws a section along its line. In the place of a main view the model must stand as it does
// there.
static void StandUpright(const DrawnView& view) {
  const VekMathPlane plane = VekIGenerSpec_var(view.view)->GetProjectionPlane();
  double x = 0, y = 0;
  plane.Project(plane.GetOrigin() + VekMathVector(0, 0, 1), x, y);
  view.view->SetAngle(VekPI / 2 - std::atan2(y, x));
}

// The pieces of an angled line lie side by side, and may reach farther than the model does.
static VekMathBox2D GetUnfolded(const Drawing& drawing, const DrawnView& view, const ProfileLine& line,
                                const VekMathPlane& top) {
  double length = 0;
  for (std::size_t i = 1; i < line.size(); ++i) length += (line[i] - line[i - 1]).Norm();
  const VekMathPlane plane = VekIGenerSpec_var(view.view)->GetProjectionPlane();
  VekMathPoint2D first, second;
  for (auto [point, drawn] : {std::pair(line[0], &first), {line[1], &second}}) {
    double x = 0, y = 0;
    plane.Project(top.Eval(point.GetX(), point.GetY()), x, y);
    *drawn = {x, y};
  }
  const VekMathVector2D along = (second - first) * (1 / (second - first).Norm());
  const VekMathBox2D model = drawing.GetShown(view);
  VekMathBox2D unfolded = model;
  for (double x : {model.GetXMin(), model.GetXMax()})
    for (double y : {model.GetYMin(), model.GetYMax()}) {
      const VekMathPoint2D corner(x, y);
      const VekMathPoint2D start = corner + along * ((first - corner) * along);
      unfolded.AddPoint(start);
      unfolded.AddPoint(start + along * length);
    }
  return unfolded;
}

void AddSection(Drawing& drawing, const ProfileLine& lineInModel) {
  const VekIDftView_var top = drawing.GetMainView(kTopPlace).view;
  const VekMathPlane plane = VekIGenerSpec_var(top)->GetProjectionPlane();
  ProfileLine wholeLine;
  for (const VekMathPoint2D& point : lineInModel) {
    double x = 0, y = 0;
    plane.Project(VekMathPoint(point.GetX(), point.GetY(), 0), x, y);
    wholeLine.emplace_back(x, y);
  }
  CheckMeetsModel(drawing, wholeLine);
  CheckCorners(drawing, wholeLine);
  const ProfileLine line = TrimToModel(wholeLine, drawing.GetShown(drawing.GetMainView(kTopPlace)));
  const VekMathVector2D along = line[1] - line[0];  // the view is drawn in its direction
  const bool runsBack = std::abs(along.GetY()) > std::abs(along.GetX());
  const bool isAngled = !IsStraightOrStepped(line);
  const Refusal runsBackOnItself("The section line must not run back on itself, or end where it starts.");
  if (!isAngled && HasCutsInBothDirections(line)) throw runsBackOnItself;
  VekListVal<VekMathPoint2D> profile;
  for (const VekMathPoint2D& point : line) profile.Append(point);
  VekIDftView_var view;
  drawing.GetFactory()->CreateSectionView(0, 0, isAngled ? VekDrwAlignedSection : VekDrwOffsetSection,
                                          profile, runsBack ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0),
                                          top, view.Receive(), "", 0, nullptr, 0);
  if (!view) throw runsBackOnItself;
  DrawnView& section = drawing.AddView(view, "Section view", runsBack ? kLeftPlace : kFrontPlace);
  section.hasSeveralCuts = line.size() > 2;
  StandUpright(section);
  for (const VekMathPoint2D& point : line) {
    const VekMathPoint inModel = plane.Eval(point.GetX(), point.GetY());
    section.cut.emplace_back(inModel.GetX(), inModel.GetY());
    if (!isAngled && section.cut.size() == 2) break;  // steps stand at right angles to what one sees
  }
  if (isAngled) section.shown = GetUnfolded(drawing, section, line, plane);
}
