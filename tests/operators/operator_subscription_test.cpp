// Operators hear when the origin of their view moves.
#include <gtest/gtest.h>

#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"
#include "tests/support/drawings.h"

namespace {

// Stands in for the origin of a view's axis system, so that a test can move it at will and see how
// the profile of a section reacts. Send() sets the new origin and dispatches a modification
// through the axis system that the view refers to; the section, if connected, shifts its sketch
// there and changes the line's coordinates the other way. Places() then tells whether the line has
// kept its place in space.
struct MovingOrigin : VekIDftAxisSysteme {
  VEK_COMPONENT(MovingOrigin)
 public:
  HRESULT SetAxisLink(VekIDftLinkableObject*) override { return E_NOTIMPL; }
  HRESULT SetAxisReference(VekIProduct*, VekBaseUnknown*) override { return E_NOTIMPL; }
  HRESULT GetAxisReference(VekIProduct**, const IID&, void**) override { return E_NOTIMPL; }
  HRESULT GetAxisLink(VekIDftLinkableObject**) override { return E_NOTIMPL; }
  HRESULT GetOriginShift(double*, double*) override { return E_NOTIMPL; }
  HRESULT GetOrigin(double* x, double* y, double* z) override {
    *x = origin.GetX();
    *y = origin.GetY();
    *z = origin.GetZ();
    return S_OK;
  }
  VekMathPoint origin;
};
VEK_EXTENSION(MovingOrigin, VekStandalone)
VEK_ANSWERS(MovingOrigin, VekIDftAxisSysteme)

struct OperatorSubscriptionTest : testing::Test {
  OperatorSubscriptionTest() {
    // The view gets its axis system before the section is created, so that the section finds one
    // to listen to.
    drawing.factory->CreateAxisSystem(VekISpecObject::ClassId(), axisSystem.ReceiveAny());
    VekISpecObject_var(view)->GetAttribute("AxisSysteme")->SetSpecObject(axisSystem);
    const double origin[] = {0, 0, 0}, u[] = {1, 0, 0}, v[] = {0, 1, 0}, start[] = {5, 20}, end[] = {60, 20};
    sketch = VekISketchFactory_var(drawing.sheet)->CreateSketch(origin, u, v);
    line = VekI2DWFFactory_var(sketch)->CreateLine(start, end);
    VekIGenerSpec_var(view)->CreateSection(sketch, 0, 0, {0, 1, 0}, parent, 0, nullptr, nullptr);
  }
  void Send(const VekMathPoint& to) const {
    moving->origin = to;
    // The event names the movable origin as what has changed, but it is sent out by the axis
    // system.
    VekModify modified(moving);
    VekIModelEvents_var(axisSystem)->Dispatch(modified);
  }
  // Of the sketch, and where its line starts in space.
  std::pair<VekMathPoint, VekMathPoint> Places() const {
    double origin[3], u[3], v[3], start[2], end[2];
    sketch->GetAbsoluteAxis(origin, u, v);
    line->GetEndPoints(start, end);
    // Adding the line's coordinates to the origin is enough here, because the sketch's axes run
    // along X and Y.
    const VekMathPoint own(origin[0], origin[1], origin[2]);
    return {own, own + VekMathVector(start[0], start[1], 0)};
  }

  DrawingFixture drawing;
  VekIView_var parent = drawing.AddView(0, 0, "Top"), view = drawing.AddView(100, 100, "Section");
  VekHandle<MovingOrigin> moving = new MovingOrigin;
  VekISpecObject_var axisSystem;
  VekISketch_var sketch;
  VekI2DLine_var line;
};

}  // namespace

TEST_F(OperatorSubscriptionTest, ProfilesStayInSpaceWhenTheirOriginMoves) {
  const auto before = Places();
  // The sketch's origin goes to (10, -3), so the line's start has to change from (5, 20) to (-5,
  // 23) to stay at (5, 20) in space.
  Send({10, -3, 0});
  EXPECT_EQ(Places().first, VekMathPoint(10, -3, 0));
  EXPECT_EQ(Places().second, before.second);
  Send({10, -3, 1e-9});
  EXPECT_EQ(Places().first, VekMathPoint(10, -3, 0)) << "it stands there already";

  VekIDrwSubscriber_var subscriber = VekIGenerSpec_var(view)->GetSection();
  EXPECT_TRUE(subscriber->IsConnected());
  EXPECT_EQ(subscriber->RemoveConnection(), S_OK);
  Send({0, 0, 0});
  EXPECT_EQ(Places().first, VekMathPoint(10, -3, 0)) << "it does not listen any more";
  // Connecting twice is allowed: both calls succeed, and the next move still brings sketch and
  // line back to where they began.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(subscriber->DoConnection(), S_OK);
  Send({0, 0, 0});
  EXPECT_EQ(Places(), before);
}

TEST_F(OperatorSubscriptionTest, LinesThatAreTiedToTheModelStayWithTheirSketch) {
  VekI2DWFFactory_var factory = sketch;
  const double start[] = {60, 20}, end[] = {60, 50};
  VekI2DLine_var second = factory->CreateLine(start, end);
  // This coincidence ties the second line, so it keeps x = 60 in the sketch and travels along by
  // 10 in space. The first line has a mere fixture: that is taken out, and its start goes from 5
  // to 5 - 10 = -5.
  factory->CreateConstraint(second, factory->CreatePoint(60, 50), nullptr, VekSketchCoincidence);
  VekI2DConstraint_var fixture = factory->CreateConstraint(line, nullptr, nullptr, VekSketchFixture);
  Send({10, 0, 0});
  double from[2], to[2];
  line->GetEndPoints(from, to);
  EXPECT_EQ(from[0], -5);
  second->GetEndPoints(from, to);
  EXPECT_EQ(from[0], 60);
  EXPECT_FALSE(VekISpecObject_var(fixture)->GetFather()) << "it would have held its line";
}
