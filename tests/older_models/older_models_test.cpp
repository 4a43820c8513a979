/*
 * Checks the functions that reach elements of older models, first with no model to read from and
 * then on models that OlderModel builds in memory. Elements are looked up by their object, by
 * their number and by walking from one set to the next. The numbers that Add hands out are what
 * the functions take, so the tests pass them on instead of fixed ones, and the model has to live
 * while it is asked.
 */
#include "platform/older_models/older_models.h"

#include <gtest/gtest.h>

#include "platform/geometry/operators.h"
#include "tests/support/older_model.h"

VEK_MODULE()

// Documents of the older generation are not read here: whoever asks hears so.
TEST(OlderModels, RefuseWithoutData) {
  VekBaseUnknown_var stranger = new VekObject("Vek_16_1");
  double* block = nullptr;
  int first = 7, color = 3;
  unsigned char flags[255];
  // Each function has its own sign for having nothing: a null pointer, 0 as a number, a nonzero
  // return code, or -1 as a type.
  EXPECT_EQ(GetMorvaEntity(stranger), nullptr);
  EXPECT_EQ(GetMorvaJele(stranger), 0);
  EXPECT_NE(adresc(1, 2, block), 0);
  EXPECT_NE(lecdpa(1, first), 0);
  EXPECT_NE(ReadLayFil(nullptr, 0, flags), 0);
  EXPECT_EQ(gisset(1, 0), 0);
  EXPECT_EQ(lectyp(1), -1);
  EXPECT_TRUE(GetColorFromFR(nullptr, nullptr, color));
}

TEST(OlderModels, ElementsAreReachedByNumberAndByObject) {
  OlderModel model;
  OlderObject* solid = model.Add(16, 1);
  solid->layer = 12;
  solid->placement[9] = 50;
  VekGeoFactory_var factory = VekCreateGeoFactory();
  solid->body = factory->CreateBody();
  model.hiddenLayers = {12};

  VekBaseUnknown* object = solid->GetImpl();
  MorvaEntity *entity = GetMorvaEntity(object), *owner = nullptr, *again = nullptr;
  ASSERT_TRUE(entity);
  int code = 0;
  // A code comes with the owner that can decode it, and the way there and back must end at the
  // same object.
  EXPECT_EQ(entity->CodeNumele(code, owner), 0);
  EXPECT_EQ(owner->DecodeNumele(code, again), 0);
  EXPECT_EQ(again->GetObject(), object);
  EXPECT_EQ(MorvaBindInterface(entity->IsOfModel(), GetMorvaJele(object), "VekBaseUnknown"), object);
  EXPECT_EQ(MorvaBindInterface(entity->IsOfModel(), 99, "VekBaseUnknown"), nullptr);
  EXPECT_NE(owner->DecodeNumele(99, again), 0);

  double* block = nullptr;
  ASSERT_EQ(adresc(solid->number, 2, block), 0);
  EXPECT_EQ(block[9], 50);
  unsigned char flags[255];
  ASSERT_EQ(ReadLayFil(entity->IsOfModel(), 0, flags), 0);
  // The solid's layer serves as index into the flags. Its layer is hidden and has 0 there, while
  // the shown layer 11 has 1.
  EXPECT_EQ(flags[lecniv(solid->number)], 0);
  EXPECT_EQ(flags[11], 1);

  // A solid is a body to others, though none of the modeler's own.
  VekIContainer_var root = model.GetRoot();
  VekIContainer_var container = root->ListMembersHere("VekIContainer")[1];
  VekListValVekBaseUnknown_var bodies = container->ListMembersHere("VekBody");
  ASSERT_EQ(bodies.Size(), 1);
  EXPECT_TRUE(VekBody_var(bodies[1]));
  EXPECT_TRUE(bodies[1]->GetImpl()->IsAKindOf("Vek_16_1"));
  EXPECT_FALSE(bodies[1]->GetImpl()->IsAKindOf("VekCXBody"));
}

// A detail is walked set by set, and element by element.
TEST(OlderModels, DittosLeadToTheirDetail) {
  OlderModel model;
  OlderObject* ditto = model.Add(28, 1);
  int first = model.Add(0, 1)->number;
  OlderObject *a = model.Add(17, 1, first), *b = model.Add(5, 1, first);
  int second = model.Add(0, 1)->number;
  OlderObject* c = model.Add(64, 1, second);
  // lecdpa hands this number out for the ditto, and the walk below starts from it.
  ditto->firstSet = first;

  std::vector<int> found;
  int set = 0;
  ASSERT_EQ(lecdpa(ditto->number, set), 0);
  // gisset gives the set after the one passed, and gisels the element after the one passed, where
  // 0 asks for the first. Both return 0 at the end, which stops the loops.
  for (; set; set = gisset(1, set))
    for (int element = gisels(1, set, 0); element; element = gisels(1, set, element))
      found.push_back(element);
  EXPECT_EQ(found, (std::vector<int>{a->number, b->number, c->number}));
  SetListMembersOnDittosOn();
  EXPECT_TRUE(model.listsThroughDittos);
  SetListMembersOnDittosOff();
  EXPECT_FALSE(model.listsThroughDittos);

  VekIUnknownList_var children;
  *children.Receive() = VekINavigateModel_var(model.GetRoot()->children[0].Get())->GetChildren();
  unsigned count = 0;
  children->Count(&count);
  EXPECT_EQ(count, 1u);
}
