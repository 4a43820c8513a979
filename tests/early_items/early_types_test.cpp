/*
 * Checks objects that keep their data in a block of numbered fields, by writing through a typed
 * interface and reading the raw fields back through VekIEarlySpec. The tests pin down which value
 * stands in which field, so a change to the order of storage fails here even if the typed getters
 * still agree with their setters. Each test makes its objects in a FeatureDocument of its own.
 * They also cover new objects, undefined boxes, replaced placements and the codes returned for bad
 * calls.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "interfaces/early_objects.h"
#include "platform/drafting/generated_items.h"
#include "platform/math/transformations.h"
#include "platform/part/features.h"
#include "tests/support/features.h"

using testing::ElementsAre;

// Field numbers start at 1, so the loop runs from 1 up to and including count.
static std::vector<double> Reals(const VekIEarlySpec_var& early, int count) {
  std::vector<double> values;
  for (int i = 1; i <= count; ++i) values.push_back(early->GetDouble(i));
  return values;
}

TEST(EarlyTypes, HaveTheirBlockFromTheStartButPoints) {
  FeatureDocument drawing;
  for (const char* type :
       {"VekEarlyGenItem", "VekEarlyBox", "VekEarlyBox2D", "VekEarlyGenShape", "VekEarlyHRVStabilizer",
        "VekEarlyMathPlane", "VekEarlyTransfo", "VekEarlyTransfoStable", "VekEarlyGenPoint"}) {
    SCOPED_TRACE(type);
    VekIEarlySpec_var early = drawing.MakeEarly(type);
    ASSERT_TRUE(early);
    EXPECT_STREQ(early->IsA(), type);
    // The value comes first and the field second: this puts 5 in field 1. A point has no block
    // yet, so the write is lost and the field reads 0.
    early->SetInteger(5, 1);
    EXPECT_EQ(early->GetInteger(1), std::string(type) == "VekEarlyGenPoint" ? 0 : 5);
  }
  EXPECT_FALSE(drawing.MakeEarly("VekEarlyNothing"));
  // An ordinary feature exists but does not answer to the interface, so the handle is empty.
  EXPECT_FALSE(VekIEarlySpec_var(drawing.Make("View")));
}

TEST(EarlyBoxes, AreUndefinedIn3DAndDefinedIn2DWhenNew) {
  FeatureDocument drawing;
  VekIEarlyBox_var box = drawing.MakeEarly("VekEarlyBox");
  std::unique_ptr<VekMathBox> held;
  // GetBox gives away the box it makes, and held frees it. As answer starts as null, a failed call
  // also empties held, so no box of an earlier call is mistaken for a new one.
  auto get = [&] {
    VekMathBox* answer = nullptr;
    HRESULT code = box->GetBox(&answer);
    held.reset(answer);
    return code;
  };
  EXPECT_FALSE(box->IsDefined());
  EXPECT_EQ(get(), E_FAIL);
  EXPECT_FALSE(held);
  EXPECT_EQ(box->SetBox(VekMathBox({0, 0, 0}, {1, 2, 3})), S_OK);
  EXPECT_TRUE(box->IsDefined());
  EXPECT_EQ(get(), S_OK);
  EXPECT_EQ(held->GetZMax(), 3);
  // The low corner fills fields 1 to 3 and the high corner fields 4 to 6.
  EXPECT_THAT(Reals(box, 6), ElementsAre(0, 0, 0, 1, 2, 3));

  box->SetUndefined();
  EXPECT_EQ(get(), E_FAIL);
  EXPECT_EQ(VekIEarlySpec_var(box)->GetDouble(6), 3);  // the values stay
  // Empty is not the same as undefined: an empty box that was set is returned with S_OK.
  box->SetBox(VekMathBox());
  EXPECT_EQ(get(), S_OK);
  EXPECT_TRUE(held->IsEmpty());

  VekIEarlyBox2D_var flat = drawing.MakeEarly("VekEarlyBox2D");
  EXPECT_TRUE(flat->IsDefined());
  flat->SetBox(VekMathBox2D({1, 2}, {3, 4}));
  VekMathBox2D* answer = nullptr;
  EXPECT_EQ(flat->GetBox(&answer), S_OK);
  EXPECT_EQ(std::unique_ptr<VekMathBox2D>(answer)->GetYMax(), 4);
}

TEST(EarlyPlacements, KeepPlanesAndTransformationsInTheirFields) {
  FeatureDocument drawing;
  VekIEarlyMathPlane_var plane = drawing.MakeEarly("VekEarlyMathPlane");
  plane->SetPlane(VekMathPlane({1, 2, 3}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // The origin comes first, then the two directions, three fields apiece.
  EXPECT_THAT(Reals(plane, 9), ElementsAre(1, 2, 3, 1, 0, 0, 0, 1, 0));
  EXPECT_EQ(plane->GetPlane().GetOrigin().GetZ(), 3);

  VekIDftGenPersistentTransfo_var placement = drawing.MakeEarly("VekEarlyTransfo");
  placement->SetTransfo(VekMathTransformation(VekMathVector(1, 2, 3)));
  // Nine matrix coefficients come first, here those of the identity, then the translation in
  // fields 10 to 12.
  EXPECT_THAT(Reals(placement, 12), ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 2, 3));
  // A turn has coefficients of opposite sign across the diagonal, so rows mixed up with columns
  // would show. The identity above could not tell.
  VekMathTransformation turned(0.5, VekMathPoint(), VekMathDirection(0, 0, 1)), back;
  placement->SetTransfo(turned);
  EXPECT_EQ(placement->GetTransfo(&back), S_OK);
  EXPECT_EQ(back.GetMatrix().GetCoef(1, 2), turned.GetMatrix().GetCoef(1, 2));
  EXPECT_NE(back.GetMatrix().GetCoef(1, 2), back.GetMatrix().GetCoef(2, 1));
  EXPECT_EQ(placement->GetTransfo(nullptr), E_INVALIDARG);
}

TEST(EarlyPlacements, OfAPatternInstanceAreStoredOnce) {
  FeatureDocument drawing;
  VekIDftGen3DTransfoStable_var stable = drawing.MakeEarly("VekEarlyTransfoStable");
  VekIEarlySpec_var early = stable;
  VekMathTransformation placement;
  EXPECT_EQ(stable->ComputeTransfo(&placement), E_UNEXPECTED);  // no pattern
  EXPECT_EQ(VekISpecObject_var(stable)->Build(), S_OK);
  EXPECT_FALSE(early->GetOwnedObject(1));

  EXPECT_EQ(stable->StoreTransfo(VekMathTransformation(VekMathVector(4, 5, 6))), S_OK);
  // The placement is kept in a separate object that field 1 refers to, and whose father is the
  // stable one.
  VekISpecObject_var first = early->GetOwnedObject(1);
  EXPECT_EQ(first->GetFather(), VekISpecObject_var(stable));
  EXPECT_EQ(stable->GetTransfo(&placement), S_OK);
  EXPECT_EQ(placement.GetVector().GetY(), 5);
  // Storing again deletes the earlier object, so a handle to it becomes null instead of showing
  // old values.
  stable->StoreTransfo(VekMathTransformation());
  EXPECT_TRUE(first->IsNull());  // replaced
  VekString name;
  EXPECT_EQ(stable->SetInstanceName("Hole.3"), S_OK);
  EXPECT_EQ(stable->GetInstanceName(&name), S_OK);
  EXPECT_EQ(name, "Hole.3");
  VekOctets octets;
  EXPECT_EQ(stable->GetOctetData(&octets), E_FAIL);
}
