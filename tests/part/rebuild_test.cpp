#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/part/modeling.h"
#include "platform/part/naming.h"

namespace {
const VekMathPlane kGround(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
}

TEST(Scratch, Plate) {
  VekDocument_var part = VekPartServices::CreatePart("Plate");
  VekIPrtFactory_var factory = part->GetSpecContainer();
  VekISpecObject_var body = VekPartServices::GetMainBody(part);
  ASSERT_TRUE(factory && body);
  VekISpecObject_var pad = factory->CreatePad(body, VekProfile(kGround).AddRectangle({0, 0}, {100, 60}), 10);
  VekISpecObject_var hole = factory->CreateHole(body, {20, 20, 10}, {0, 0, -1}, 8, 0);
  VekISpecObject_var pattern = factory->CreatePattern(hole, {{30, 0, 0}, 3});
  VekIPrtContainer_var container = part->GetSpecContainer();
  container->GetPart()->Update();
  VekISpecObject_var last = VekIMechanicalTool_var(body)->GetLastShape();
  VekListValVekBody_var bodies;
  VekIShapeFeatureBody_var(last)->GetBodies(bodies);
  ASSERT_EQ(bodies.Size(), 1);
  VekListPtrVekFace faces;
  bodies[1]->GetCells(2, faces);
  EXPECT_EQ(faces.Size(), 9);
  for (VekFace* face : faces) {
    VekIBRepAccess_var name = VekBRepDecodeCellInBody(face, bodies[1]);
    ASSERT_TRUE(name);
    std::cout << name->GetFeature()->GetDisplayName().ConvertToChar() << "\n";
  }
}
