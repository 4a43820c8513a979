// How marks of section and auxiliary views are drawn: their profile, with an arrow and a letter at each end.
#include "interfaces/callout_profile.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/renders.h"
#include "startup/switches.h"
#include "visualisation/callout_visu.h"
#include "visualisation/mark_trace.h"

namespace {

// Draws the marks for both classes below: the profile is traced first, then AddEnd sets an arrow
// and its letter at each end that the trace shows. Sections add only how a pick is read;
// projections take everything as it is.
class ProfileCalloutVisu : public VekExtIVisuCallout {
 protected:
  HRESULT BuildCalloutGeometry(const Drawing& drawing) override;

 private:
  void AddEnd(const Drawing& drawing, const VekIDrwMarkupArrow_var& arrow, const VekISpecObject_var& letter,
              const ProfileEnd& end);
};

// ---- Arrows and letters ----

static VekMathPoint2D Apply(const Vek3x3Matrix& matrix, const VekMathPoint2D& point) {
  float x = static_cast<float>(point.GetX()), y = static_cast<float>(point.GetY());
  matrix.Apply(x, y);
  return {x, y};
}

// Scale 1 and angle 0 leave a placement that only shifts.
static Vek3x3Matrix Translate(const VekMathVector2D& way) {
  return Vek3x3Matrix::Placement(1, 0, way.GetX(), way.GetY());
}

// Since the mark was built, its profile may have moved or turned, which leads an arrow from the old end to
// the new one.
static Vek3x3Matrix FindMove(VekIDrwMarkupArrow& arrow, bool isAttached, const ProfileEnd& end) {
  constexpr double kDegree = VekPI / 180, kNoAngle = 1e-6;
  const VekMathPoint2D former = FindEndOnProfile(arrow, isAttached);
  // The arrow keeps its angle in degrees, the sight gives it in radians. A sight of (0,1) stands
  // at 90 degrees: an arrow built at 90 needs no turn, one built at 0 needs a quarter turn.
  const double turn = VekMathVector2D(1, 0).GetAngleTo(end.sight) - arrow.GetAngle() * kDegree;
  const VekMathVector2D move = end.point - former;
  // Half the angle is tested so that a full turn counts as none, the sine of 180 degrees being 0,
  // while a half turn still counts, with a sine of 1. The arrow is then brought from its former
  // end to the origin, turned there and set down at the new end.
  if (std::abs(std::sin(turn / 2)) > kNoAngle)
    return Translate(VekMathPoint2D() - former) *
           Vek3x3Matrix::Placement(1, turn, end.point.GetX(), end.point.GetY());
  // A shift within the tolerance gives a plain matrix, by which AddEnd knows that nothing moved.
  return move.Norm() > VekGetDefaultTolerance().GetLength() ? Translate(move) : Vek3x3Matrix();
}

void ProfileCalloutVisu::AddEnd(const Drawing& drawing, const VekIDrwMarkupArrow_var& arrow,
                                const VekISpecObject_var& letter, const ProfileEnd& end) {
  // Without an arrow its letter is left out too.
  if (!arrow) return;
  Vek2DBagRep* group = Vek2DBagRep::CreateRep();
  const Vek3x3Matrix move = FindMove(*arrow, VekFindProfileCallout(GetImpl(0))->GetArrowsAttachement(), end);
  if (move.IsIdentity()) {
    AddElement(drawing, *group, arrow);
    AddElement(drawing, *group, letter);
  } else {
    // Arrow and letter go into separate bags because only the arrow may turn; the letter has to
    // stay readable.
    Vek2DBagRep *moved = Vek2DBagRep::CreateRep(), *upright = Vek2DBagRep::CreateRep();
    AddElement(drawing, *moved, arrow);
    AddElement(drawing, *upright, letter);
    moved->SetMatrix(move);
    // The letter follows the place where the move takes its middle, but is only shifted: if (10,0)
    // goes to (0,10), it moves by (-10,10) and stays upright. An empty box has no middle, so
    // nothing is set then.
    if (const Vek2DBoundingBox box = upright->GetBoundingElement(); !box.IsEmpty()) {
      float low[2], high[2];
      box.GetCorners(low, high);
      const VekMathPoint2D middle((low[0] + high[0]) / 2, (low[1] + high[1]) / 2);
      upright->SetMatrix(Translate(Apply(move, middle) - middle));
    }
    group->AddChild(moved);
    group->AddChild(upright);
  }
  // Shifts the whole group, so arrow and letter keep their places to each other whatever was done
  // inside.
  TranslateBagRepWithPoint(group, end.point, drawing.parent);
  drawing.bag->AddChild(group);
}

HRESULT ProfileCalloutVisu::BuildCalloutGeometry(const Drawing& drawing) {
  VekDrwProfileCallout* callout = VekFindProfileCallout(GetImpl(0));
  const CalloutProfile profile = ReadCalloutProfile(drawing.viewOperator, drawing.parent);
  // Fewer than two points make neither a segment nor an end; failing here leaves the bag as it
  // was.
  if (!callout || profile.points.size() < 2) return E_FAIL;
  // Corners have their own thickness and line type, so two sets are prepared and each traced line
  // picks one.
  const VekGraphicAttributeSet thin =
      drawing.pen.GetLine(callout->GetProfileThickness(), callout->GetProfileLinetype());
  const VekGraphicAttributeSet thick =
      drawing.pen.GetLine(callout->GetCornerThickness(), callout->GetCornerLinetype());
  const ProfileTrace trace = TraceProfile(*callout, profile, drawing.parent);
  for (const ProfileTrace::Line& line : trace.lines)
    AddLine(*drawing.bag, line.from, line.to, line.isCorner ? thick : thin);
  const ProfileEnds ends(profile);
  // The first text belongs to the start arrow and the second to the end arrow; exchanging them
  // would swap the letters.
  if (trace.showsStart) AddEnd(drawing, callout->GetStartArrow(), callout->GetText1(), ends.start);
  if (trace.showsEnd) AddEnd(drawing, callout->GetEndArrow(), callout->GetText2(), ends.end);
  return S_OK;
}

}  // namespace

// ---- Sections ----

class VekDrwSectionCalloutVisu : public ProfileCalloutVisu {
  VEK_COMPONENT(VekDrwSectionCalloutVisu, VekExtIVisuCallout)
 public:
  HRESULT DecodeGraphic(VekPickPath& pick, VekPathElement& path) override;

 private:
  int FindPickedSegment(VekPickPath& pick);
};
VEK_EXTENSION(VekDrwSectionCalloutVisu, VekDataExtension, "DrwSectionCallout")
VEK_ANSWERS(VekDrwSectionCalloutVisu, VekI2DGeoVisu)
VEK_ANSWERS(VekDrwSectionCalloutVisu, VekIDrwPrintable)

// Counted from 1; 0 when the pick hit none.
int VekDrwSectionCalloutVisu::FindPickedSegment(VekPickPath& pick) {
  Vek2DRep* picked = VekSysDynamicCast<Vek2DRep>(pick.GetRepAboveLeaf());
  VekIView_var parent = VekISpecObject_var(GetImpl(0))->GetFather();
  if (!picked || !parent) return 0;
  float low[2], high[2];
  // The middle of the box around a straight line is the middle of the line: from (2,2) to (10,6)
  // it is (6,4). That point stands for the picked line below.
  picked->GetBoundingElement().GetCorners(low, high);
  const VekMathPoint2D center((low[0] + high[0]) / 2, (low[1] + high[1]) / 2);
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, parent);
  std::vector<VekMathPoint2D> points =
      ReadCalloutProfile(VekIDrwCallout_var(GetImpl(0))->GetFeature(), parent).points;
  // The picked line was drawn in the broken view, so the profile has to be moved the same way
  // before the two are compared.
  for (VekMathPoint2D& point : points) GetPointInBrokenView(parent, VekMathPoint2D(point), point);
  // Segment i runs from point i - 1 to point i. The cross product vanishes when the centre is in
  // line with both: for (0,0) and (10,0), centre (5,0) gives 0 and returns 1, while centre (5,2)
  // gives 20 in size. The first match wins.
  for (std::size_t i = 1; i < points.size(); ++i)
    if (std::abs((points[i] - center) ^ (points[i - 1] - center)) < tolerance) return static_cast<int>(i);
  return 0;
}

// A dimension can be attached to a single segment.
HRESULT VekDrwSectionCalloutVisu::DecodeGraphic(VekPickPath& pick, VekPathElement& path) {
  const bool isShown = VekIDrwCallout_var(GetImpl(0))->GetVisibilityMode() >= 1;
  // With the switch off or the mark not shown, the segment stays 0 and the base class decodes the
  // pick for the mark as a whole.
  const int segment = Switch::DRW_CALLOUT_DIMENSION && isShown ? FindPickedSegment(pick) : 0;
  VekITechnoLink_var elements = GetImpl(0);
  VekIPathObjectFactory_var paths = GetImpl(0);
  if (!segment || !elements || !paths) return VekExtIVisuCallout::DecodeGraphic(pick, path);
  // The mark comes first in the path, and the object for the segment after it.
  path.AddChildElement(GetImpl(0));
  VekHandle<VekIUnknownListImpl> list = new VekIUnknownListImpl;
  // Segments are asked for by their number as text, so segment 2 is the element named "2". The
  // list holds the segment before the mark.
  list->Add(0, elements->GetObjectFromName(VekUnicodeString().BuildFromNum(segment)));
  list->Add(1, GetImpl(0));
  VekBaseUnknown_var object;
  // If no such object can be made, the path ends at the mark and the pick still succeeds.
  if (SUCCEEDED(paths->CreatePathObject(list, object.Receive()))) path.AddChildElement(object);
  return S_OK;
}

// ---- Projections ----

class VekDrwProjectionCalloutVisu : public ProfileCalloutVisu {
  VEK_COMPONENT(VekDrwProjectionCalloutVisu, VekExtIVisuCallout)
};
VEK_EXTENSION(VekDrwProjectionCalloutVisu, VekDataExtension, "DrwProjectionCallout")
VEK_ANSWERS(VekDrwProjectionCalloutVisu, VekI2DGeoVisu)
VEK_ANSWERS(VekDrwProjectionCalloutVisu, VekIDrwPrintable)
