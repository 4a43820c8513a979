// Links from the drawing to 3D objects.
#include <gtest/gtest.h>

#include "platform/drafting/link_services.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"
#include "tests/support/features.h"

namespace {

// A car with two wheels, each a bolt on an axle; the bolt's document holds a feature.
struct Car {
  FeatureDocument boltDocument;
  VekISpecObject_var thread = boltDocument.Make("Section");  // any feature will do
  VekDocument_var assembly = VekProductServices::CreateDocument();
  VekIPrdObject_var car = VekProductServices::CreateProduct(assembly, "Car"),
                    wheel = VekProductServices::CreateProduct(assembly, "Wheel"),
                    bolt = VekProductServices::CreateProduct(assembly, "Bolt");
  VekIPrdObject_var left =
      VekProductServices::AddInstance(car, wheel, VekMathTransformation(VekMathVector(0, 100, 0)));
  VekIPrdObject_var right =
      VekProductServices::AddInstance(car, wheel, VekMathTransformation(VekMathVector(0, -100, 0)));
  VekIPrdObject_var boltInWheel =
      VekProductServices::AddInstance(wheel, bolt, VekMathTransformation(VekMathVector(7, 0, 0)));
  VekIPrdObject_var content = VekProductServices::AddRepresentation(bolt, boltDocument.document);

  VekIDftLinkableObject_var LinkToThread(const VekIPrdObject_var& side) const {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(thread), car, {side, boltInWheel}, nullptr,
                                        link.Receive());
    return link;
  }
};

double HeightOf(const VekIDftLinkableObject_var& link) {
  VekMathTransformation placement;
  EXPECT_EQ(link->GetTransformation(placement), S_OK);
  return placement.GetVector().GetY();
}

}  // namespace

TEST(Links, NameAnElementInItsPlace) {
  Car car;
  VekIDftLinkableObject_var left = car.LinkToThread(car.left), right = car.LinkToThread(car.right);
  ASSERT_TRUE(left && right);
  EXPECT_EQ(left->GetLinkedObject(0), car.thread);
  EXPECT_EQ(left->GetRootProduct(), car.car);
  EXPECT_EQ(HeightOf(left), 100);
  EXPECT_EQ(HeightOf(right), -100);
  EXPECT_TRUE(left->GetRepInstance(0)) << "found by the document of the element";
  EXPECT_EQ(left->Compare(right), E_FAIL);
  EXPECT_EQ(left->Compare(car.LinkToThread(car.left)), S_OK);

  VekListValVekIPrdObject_var path;
  left->GetPathOfInstances(path);
  ASSERT_EQ(path.Size(), 2);
  EXPECT_EQ(path[1], car.left);
  EXPECT_EQ(left->GetObjectInContext(), car.LinkToThread(car.left)->GetObjectInContext())
      << "one object an occurrence";
  EXPECT_NE(left->GetObjectInContext(), right->GetObjectInContext());
}

TEST(Links, LeadToWhatTheyAreGiven) {
  Car car;
  VekIDftLinkableObject_var link;
  EXPECT_TRUE(FAILED(VekDfsLinksToolbox::BuildDftLink(nullptr, nullptr, nullptr, link.Receive())));
  ASSERT_EQ(VekDfsLinksToolbox::BuildDftLink(nullptr, VekIProduct_var(car.car), nullptr, link.Receive()),
            S_OK);
  EXPECT_EQ(link->GetLinkedObject(0), car.car);
  EXPECT_EQ(link->GetType(), 1);
  ASSERT_EQ(VekDfsLinksToolbox::BuildDftLink(car.car, {car.left, car.boltInWheel},
                                             VekIPrdRepInstance_var(car.content), link.Receive()),
            S_OK);
  EXPECT_EQ(link->GetType(), 2);
  EXPECT_EQ(link->GetRepInstance(0), car.content);
  EXPECT_EQ(HeightOf(link), 100);
  VekBaseUnknown_var data;
  ASSERT_EQ(
      VekDftRepManagementToolbox::GetRepresentationReferenceData2(link->GetRepOccurrence(0), data.Receive()),
      S_OK);
  EXPECT_EQ(VekILinkableObject_var(data)->GetDocument(), car.boltDocument.document.Get());
  EXPECT_TRUE(FAILED(VekDfsLinksToolbox::BuildDftLink(car.car, {car.boltInWheel}, nullptr, link.Receive())))
      << "the bolt is not in the car itself";
}

TEST(Links, AreFoundAgainInAttributes) {
  Car car;
  FeatureDocument drawing;
  VekISpecAttrAccess_var access = drawing.Make("DrwGenViewLinks");
  VekISpecAttrKey_var list = access->GetAttrKey("PositiveLinks"), single = access->GetAttrKey("RefElt");
  for (const VekIPrdObject_var& side : {car.left, car.right}) {
    EXPECT_EQ(VekDfsLinksToolbox::SetExternalObject(car.LinkToThread(side), access, list), S_OK);
    EXPECT_EQ(VekDfsLinksToolbox::SetExternalObject(car.LinkToThread(side), access, single), S_OK);
  }
  ASSERT_EQ(access->GetListSize(list), 2) << "a list grows, a single value is replaced";
  auto read = [&](VekISpecAttrKey* key, int position) {
    VekIDftLinkableObject_var link;
    EXPECT_EQ(VekDfsLinksToolbox::GetExternalObject(access, key, position, 3, 0, nullptr, link.Receive()),
              S_OK);
    return link;
  };
  EXPECT_EQ(read(list, 1)->Compare(car.LinkToThread(car.left)), S_OK);
  EXPECT_EQ(HeightOf(read(list, 2)), -100);
  EXPECT_EQ(HeightOf(read(single, 3)), -100) << "a single value has no positions";

  VekDibProtectedServices::DeleteSpecAndConnection(car.thread);
  VekIDftLinkableObject_var gone;
  int status = VekDfsLinkStatus::kOther;
  EXPECT_TRUE(FAILED(VekDfsLinksToolbox::GetExternalObject(access, list, 1, 3, 0, &status, gone.Receive())));
  EXPECT_EQ(status, VekDfsLinkStatus::kTargetMissing);
}
