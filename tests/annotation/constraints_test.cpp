// Constraints of a part, and where their dimensions lie.
#include "platform/annotation/constraints.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"

namespace {

const VekMathPlane kFromAbove, kFromFront(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));

struct Constraints : testing::Test {
  Bracket bracket;  // a plate of 100 × 60 × 10 with its corner in the origin
  VekBaseUnknown_var Face(double x, double y, double z) const {
    return VekPartServices::PickFace(bracket.body, {x, y, z});
  }
  VekIDimCst_var Add(const VekConstraintDefinition& definition) const {
    return VekCreateConstraint(bracket.plate, definition);
  }
  // The dimensions seen from these sides.
  VekDimSolution Solve(const std::vector<VekMathPlane>& supports) const {
    VekDimContext context;
    context.SetSupports(static_cast<int>(supports.size()), supports.data());
    VekDimSolution solution(context, bracket.part);
    VekIDimVisualization_var(bracket.plate)->BuildThreadDimensions(solution);
    return solution;
  }
};

TEST_F(Constraints, TellWhatTheyWereMadeFrom) {
  VekIDimCst_var height =
      Add({.first = Face(50, 30, 0), .second = Face(3, 30, 10), .value = 10, .tolerance = {{0.2, -0.1}}});
  ASSERT_TRUE(height);
  VekBaseUnknown_var value = height->GetValueParameter(), e1, e2, e3;
  EXPECT_EQ(10, VekIParmAsStored_var(value)->GetStoredValue());
  double first = 0, second = 0;
  ASSERT_TRUE(VekIParmTolerance_var(value)->HasTolerance());
  VekIParmTolerance_var(value)->GetTolerance(first, second);
  EXPECT_EQ(0.2, first);
  EXPECT_EQ(S_OK, height->GetElements(nullptr, e1, e2, e3));
  EXPECT_TRUE(e1 == Face(50, 30, 0));
  EXPECT_FALSE(e3);
  EXPECT_TRUE(VekICstInternal_var(height));
  EXPECT_TRUE(VekISpecObject_var(height)->GetFather() == bracket.plate);

  VekIDimCst_var angle =
      Add({.type = VekCstAngle, .first = Face(50, 0, 5), .second = Face(0, 30, 5), .value = 90});
  EXPECT_NEAR(90, VekIParmAsStored_var(angle->GetValueParameter())->GetStoredValue(), 1e-9);
  EXPECT_FALSE(VekICstInternal_var(angle));
  EXPECT_FALSE(Add({}));
  EXPECT_FALSE(VekIDimVisualization_var(bracket.pocket)) << "no constraints, no dimensions";
}

TEST_F(Constraints, LieInThePlanesThatShowThem) {
  struct {
    const char* what;
    VekConstraintDefinition definition;
    std::vector<int> supports;
    double length;  // of the dimension line
  } cases[] = {{"height", {.first = Face(50, 30, 0), .second = Face(3, 30, 10)}, {2}, 10},
               {"width", {.first = Face(0, 30, 5), .second = Face(100, 30, 5)}, {1, 2}, 100},
               {"hole", {.type = VekCstCylinder, .first = Face(13.3, 10, 5), .isDiameter = true}, {1}, 6.6},
               {"hole from the side",
                {.type = VekCstCylinder, .first = Face(13.3, 10, 5), .isDiameter = true, .alongAxis = true},
                {2},
                6.6},
               {"radius", {.type = VekCstRadius, .first = Face(13.3, 10, 5)}, {1}, 3.3},
               {"corner",
                {.type = VekCstAngle, .first = Face(50, 0, 5), .second = Face(0, 30, 5), .value = 90},
                {1},
                -1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    VekIDimCst_var constraint = Add(c.definition);
    VekDimSolution solution = Solve({kFromAbove, kFromFront});
    VekRawCollint supports;
    solution.GetListIndex(supports);
    std::vector<int> found(supports.begin(), supports.end());
    EXPECT_EQ(c.supports, found);
    ASSERT_GT(solution.GetDimMathCount(), 0);
    VekMathPoint start, end, middle;
    solution.GetDimMath(0)->GetDimLinePoints(start, end);
    solution.GetDimMath(0)->GetDimLineMiddle(middle);
    if (c.length > 0) {
      EXPECT_NEAR(c.length, start.DistanceTo(end), 1e-6);
    }
    EXPECT_NEAR(0, middle.DistanceTo(start + (end - start) * 0.5), 1e-9);
    VekIDimCst_var behind;
    VekBaseUnknown_var e1, e2, e3;
    solution.GetDimRepresentation(0)->GetDimMath(0)->GetElements(behind, e1, e2, e3);
    EXPECT_TRUE(behind == constraint);
    EXPECT_FALSE(solution.GetDimMath(solution.GetDimMathCount()));
    VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(constraint));
  }
}

// The dimension line stands clear of the body.
TEST_F(Constraints, KeepTheirLineOutsideOfTheBody) {
  Add({.first = Face(0, 30, 5), .second = Face(100, 30, 5)});
  VekDimSolution solution = Solve({kFromAbove});
  VekMathPoint start, end;
  solution.GetDimMath(0)->GetDimLinePoints(start, end);
  EXPECT_TRUE(start.GetY() < -9 || start.GetY() > 69) << start.GetY();
}

}  // namespace
