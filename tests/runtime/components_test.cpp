#include "platform/runtime/components.h"

#include <gtest/gtest.h>

#include "platform/runtime/errors.h"
#include "platform/runtime/lists.h"

VEK_MODULE()

namespace {
int extensionsAlive = 0;
int roundAnswers = 1;
}  // namespace

class VekINamed : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekINamed)
  virtual int Touch() = 0;
};
class VekISized : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekISized)
  virtual int Size() = 0;
};
class VekIRound : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIRound)
  virtual int Turns() = 0;
};
VEK_HANDLES(VekINamed);
VEK_HANDLES(VekISized);
VEK_HANDLES(VekIRound);

class PlainThing : public VekISized {
  VEK_COMPONENT(PlainThing)
 public:
  int Size() override { return 7; }
};
VEK_EXTENSION(PlainThing, VekStandalone, VekNull)
VEK_ANSWERS(PlainThing, VekISized)
VEK_CREATES(PlainThing)

// Counts its calls, so a second instance would show.
class ThingMemory : public VekINamed {
  VEK_COMPONENT(ThingMemory)
 public:
  ThingMemory() { ++extensionsAlive; }
  ~ThingMemory() override { --extensionsAlive; }
  int Touch() override { return ++touched_; }

 private:
  int touched_ = 0;
};
VEK_EXTENSION(ThingMemory, VekDataExtension, "PlainThing", "BaseType")
VEK_ANSWERS(ThingMemory, VekINamed)

class RoundThing : public VekIRound {
  VEK_COMPONENT(RoundThing)
 public:
  int Turns() override { return 1; }
};
VEK_EXTENSION(RoundThing, VekCodeExtension, "BaseType")
VEK_ANSWERS(RoundThing, VekIRound)
static int IsRound(VekBaseUnknown*) {
  return roundAnswers;
}
VEK_PRECONDITION(RoundThing, IsRound)

// Answers for the derived type what its base answers for the base type.
class DerivedMemory : public ThingMemory {
  VEK_COMPONENT(DerivedMemory, ThingMemory)
 public:
  int Touch() override { return 100 + ThingMemory::Touch(); }
};
VEK_EXTENSION(DerivedMemory, VekDataExtension, "DerivedType")

TEST(Components, EveryInterfaceLeadsToEveryOther) {
  {
    VekISized_var sized = new PlainThing;
    VekINamed_var named = sized;
    ASSERT_TRUE(named);
    EXPECT_EQ(1, named->Touch());
    EXPECT_EQ(2, VekINamed_var(VekISized_var(named))->Touch());
    EXPECT_EQ(sized->GetImpl(0), named->GetImpl(0));
    EXPECT_NE(nullptr, VekSysDynamicCast<ThingMemory>(named->GetImpl(1)));
    EXPECT_TRUE(sized == named);
    EXPECT_FALSE(VekIRound_var(sized));
    EXPECT_EQ(1, VekHandle<ThingMemory>(sized).Get() == VekSysDynamicCast<ThingMemory>(named->GetImpl(1)));
    sized = nullptr;
    EXPECT_EQ(7, VekISized_var(named)->Size());  // the extension keeps the object alive
    EXPECT_EQ(1, extensionsAlive);
  }
  EXPECT_EQ(0, extensionsAlive);
}

TEST(Components, LateTypesHaveTheExtensionsOfTheirBases) {
  VekLateType::Derive("DerivedType", "BaseType");
  VekBaseUnknown_var object = new VekObject("DerivedType");
  EXPECT_EQ(101, VekINamed_var(object)->Touch());  // the most special extension answers
  EXPECT_TRUE(VekIRound_var(object));
  EXPECT_STREQ("DerivedType", object->IsA());
  EXPECT_TRUE(object->IsAKindOf("BaseType"));
  EXPECT_FALSE(object->IsAKindOf("PlainThing"));
}

TEST(Components, PreconditionsAreAskedAtEachBinding) {
  VekBaseUnknown_var object = new VekObject("BaseType");
  EXPECT_TRUE(VekIRound_var(object));
  roundAnswers = 0;
  EXPECT_FALSE(VekIRound_var(object));
  roundAnswers = 1;
  EXPECT_TRUE(VekIRound_var(object));
}

TEST(Components, MadeAndFoundByName) {
  VekISized_var sized;
  EXPECT_TRUE(SUCCEEDED(VekInstantiateComponent("PlainThing", VekISized::ClassId(), sized.ReceiveAny())) &&
              sized);
  EXPECT_EQ(7, sized->Size());
  EXPECT_TRUE(FAILED(VekInstantiateComponent("NoSuchThing", VekISized::ClassId(), (void**)sized.Receive())));
  VekBaseUnknown_var byName;
  *byName.Receive() = VekBaseUnknown_var(new PlainThing)->QueryInterface("VekISized");
  EXPECT_TRUE(byName);
  std::unique_ptr<VekListValVekUnicodeString> classes(VekMetaClass::ListOfSupportingClasses("VekIRound"));
  ASSERT_TRUE(classes);
  EXPECT_TRUE(classes->Locate("BaseType"));
}

TEST(Components, WeakReferencesEndWithTheObject) {
  VekBaseUnknown_var object = new PlainThing;
  VekBaseUnknown_WR weak(object);
  EXPECT_TRUE(weak.Get() == object);
  object = nullptr;
  EXPECT_FALSE(weak.Get());
}

TEST(Lists, HaveNothingOutsideOfThem) {
  const VekRawCollint list = {5, 6};
  EXPECT_EQ(list[2], 6);
  for (int outside : {0, 3, -1}) EXPECT_THROW(list[outside], VekErrorPtr<VekError>) << outside;
}

TEST(Errors, HandlersOfABaseClassCatchDerivedErrors) {
  VekISized_var empty;
  EXPECT_THROW(empty->Size(), VekErrorPtr<VekNullHandleError>);
  try {
    VekThrow(new VekDrwError("A text of its own", "NoCatalog"));
    FAIL();
  } catch (const VekErrorPtr<VekError>& error) {
    EXPECT_TRUE(error->IsAKindOf("VekDrwError"));
    EXPECT_EQ("A text of its own", error->GetNLSMessage());
    EXPECT_GT(error->GetSourceLine(), 0);
  }
}

TEST(Lists, HashTableKeepsTheOrderOfInsertion) {
  int entries[5] = {};
  VekSysSimpleHashTable table;
  for (int& entry : entries) EXPECT_EQ(1, table.Insert(&entry));
  EXPECT_EQ(0, table.Insert(&entries[2]));
  EXPECT_EQ(&entries[1], table.Remove(&entries[1]));
  EXPECT_EQ(&entries[2], table.Get(1));
  EXPECT_EQ(&entries[4], table.Locate(&entries[4]));
  EXPECT_EQ(nullptr, table.Locate(&entries[1]));
  EXPECT_EQ(4, table.Size());
}

TEST(Texts, PositionsCountCharacters) {
  VekUnicodeString text("Größe Ø12");
  EXPECT_EQ(9, text.GetLength());
  EXPECT_EQ(6, text.SearchSubString("Ø"));
  EXPECT_EQ("Ø12", text.SubString(6, 10));
  std::unique_ptr<char16_t[]> wide(text.ConvertToUTF16());
  EXPECT_EQ(text, VekUnicodeString().BuildFromUTF16(wide.get()));
}
