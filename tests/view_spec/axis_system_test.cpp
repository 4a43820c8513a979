// A view keeps its origin on an axis system of the model, wherever that goes.
#include "view_spec/axis_system.h"

#include <gtest/gtest.h>

#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/part/features.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "tests/support/front_view.h"

struct AxisSystemTest : testing::Test, FrontViewFixture {
  AxisSystemTest() {
    part = assembly.bracketPart.factory->CreateAxisSystem(assembly.bracketPart.body, {10, 0, 5});
    assembly.bracketPart.Update();
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(part), assembly.root, {assembly.bracket},
                                        nullptr, link.Receive());
    EXPECT_EQ(parameters->SetAxisSystemLink(link), S_OK);
  }
  void Move(double x) const {
    VekRawColldouble origin;
    for (double coordinate : {x, 0.0, 5.0}) origin.Append(coordinate);
    VekFields(part).SetDoubles("Origin", origin);
    assembly.bracketPart.part->Update();
  }
  void ExpectOrigin(double x, double y, double z) const {
    const VekMathPoint origin = parameters->GetProjectionPlane().GetOrigin();
    EXPECT_LT(origin.DistanceTo({x, y, z}), 1e-6)
        << origin.GetX() << ' ' << origin.GetY() << ' ' << origin.GetZ();
  }
  VekISpecObject_var part;
  VekIGenerSpec_var parameters = front;
  VekIDftGenViewUpdate_var update = VekGetGenerated<VekIDftGenViewUpdate>(front);
};

TEST_F(AxisSystemTest, TheViewFollowsTheAxisSystemAndItsProduct) {
  ExpectOrigin(30, 20, 17);  // the bracket stands at 20, 20, 12
  EXPECT_EQ(update->UpdateView(1), 0);
  const VekMathPoint2D before = OnSheet(front, {0, 0, 0});
  Move(40);
  EXPECT_EQ(update->UpdateView(1), 0);
  ExpectOrigin(60, 20, 17);
  EXPECT_NEAR(OnSheet(front, {0, 0, 0}).DistanceTo(before), 0, 1e-6) << "the drawing stays where it is";

  VekProductServices::SetPosition(assembly.bracket, VekMathTransformation(VekMathVector(0, 0, 100)));
  EXPECT_EQ(update->UpdateView(1), 0);
  ExpectOrigin(40, 0, 105);
}

TEST_F(AxisSystemTest, WhenItIsDeletedTheOriginStays) {
  VekDibProtectedServices::DeleteSpecAndConnection(part);
  assembly.bracketPart.part->Update();
  EXPECT_EQ(update->UpdateView(1), 0);
  ExpectOrigin(30, 20, 17);
}

TEST_F(AxisSystemTest, WhatIsNoneIsRefused) {
  const VekIDftView_var other = NewView(300, 100, Front());
  for (const VekIDftView_var& view : {front, other}) {
    const VekMathPoint origin = VekIGenerSpec_var(view)->GetProjectionPlane().GetOrigin();
    const VekIDftGenerSpec_var client = VekGetGenerated<VekIDftGenerSpec>(view);
    VekOmbObjectInContext_var bolt, kept;
    const VekIPLMComponent_var component = assembly.firstBolt;
    VekListPtrVekIPLMComponent path;
    path.Append(component);
    VekOmbObjectInContext::CreateObjectInContext(path, component, bolt.Receive());
    EXPECT_EQ(client->SetAxisSystem(bolt), E_FAIL);
    VekGetGenerated<VekIDftGenViewUpdate>(view)->UpdateView(1);
    EXPECT_LT(VekIGenerSpec_var(view)->GetProjectionPlane().GetOrigin().DistanceTo(origin), 1e-9);
    if (view == other) {
      EXPECT_FALSE(VekFields(view).GetFeature("AxisSysteme"));
      continue;
    }
    ASSERT_EQ(client->GetAxisSystem(kept.Receive()), S_OK) << "the one that it had";
    VekISpecObject_var axes;
    kept->QueryInterface(VekISpecObject::ClassId(), axes.ReceiveAny());
    EXPECT_EQ(axes, part);
    EXPECT_EQ(client->SetAxisSystem(kept), S_OK);
    ExpectOrigin(30, 20, 17);
  }
}

TEST_F(AxisSystemTest, AnOriginThatIsGivenTakesTheViewOffTheAxisSystem) {
  const VekMathPlane plane({1, 2, 3}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  EXPECT_EQ(VekGetGenerated<VekIDftGenViewModification>(front)->ChangeProjectionPlane(plane, false, true),
            S_OK);
  ExpectOrigin(1, 2, 3);
  Move(40);
  EXPECT_EQ(update->UpdateView(1), 0);
  ExpectOrigin(1, 2, 3);
}

TEST_F(AxisSystemTest, IsolatedItStaysWhereItIs) {
  VekISpecObject_var axes = VekFields(front).GetFeature("AxisSysteme");
  VekIDftAxisSysteme_var system = axes;
  VekIProduct_var product;
  VekIMf3DAxisSystem_var linked;
  EXPECT_EQ(system->GetAxisReference(product.Receive(), VekIMf3DAxisSystem::ClassId(), linked.ReceiveAny()),
            S_OK);
  EXPECT_TRUE(linked);
  EXPECT_EQ(VekIIsolate_var(axes)->Isolate(), S_OK);
  Move(40);
  EXPECT_EQ(update->UpdateView(1), 0);
  ExpectOrigin(30, 20, 17);
  VekIDftLinkableObject_var link;
  EXPECT_TRUE(FAILED(system->GetAxisLink(link.Receive())));
}
