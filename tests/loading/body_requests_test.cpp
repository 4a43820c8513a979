// The lists of bodies that drawings ask for, on parts and on features that exist for this test alone.
#include <gmock/gmock.h>

#include "host/examples.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/part/requests.h"

namespace {

std::vector<std::string> NamesOf(const VekListValVekBaseUnknown_var& objects) {
  std::vector<std::string> names;
  for (const VekBaseUnknown_var& object : objects)
    names.push_back(VekIAlias_var(object)->GetAlias().ToStdString());
  return names;
}

}  // namespace

TEST(BodyRequests, ListWhatADrawingShows) {
  const Bracket bracket;
  ExamplePart part("Copies");
  const VekISpecObject_var set = part.factory->CreateGeometricalSet("Set");
  for (const char* name : {"First", "Second"})
    VekIAlias_var(part.factory->CreateImport(set, bracket.GetBody()))->SetAlias(name);
  part.Update();
  const VekIGenBodyRequest_var bodies = set;
  ASSERT_TRUE(bodies);
  VekListValVekBaseUnknown_var found;
  EXPECT_EQ(bodies->GetBodies(IID(), "MfDefault3DView", found), S_OK);
  EXPECT_THAT(NamesOf(found), testing::ElementsAre("Second", "First"));
  EXPECT_EQ(bodies->GetOtherBodies(), E_FAIL);

  const VekIGenPartRequest_var ofPart = part.part;
  ASSERT_TRUE(ofPart);
  VekListValVekBaseUnknown_var sets, unfolded;
  EXPECT_EQ(ofPart->GetGeometricalSets("", sets), S_OK);
  EXPECT_THAT(NamesOf(sets), testing::ElementsAre("Set"));
  EXPECT_EQ(ofPart->GetGeometricalSets("Unfolded", unfolded), S_OK);
  EXPECT_EQ(unfolded.Size(), 0) << "there is no flat pattern";
  VekListValVekBaseUnknown_var damaged = {set, nullptr};
  EXPECT_EQ(ofPart->RemoveExcluded(damaged), E_FAIL);
}

// They answer through their body request only where the part modeler gives them one.
TEST(BodyRequests, OfGenericFeaturesNeedTheirModeler) {
  VekBaseUnknown_var feature = new VekObject("GenericFeature");
  EXPECT_FALSE(VekIDftGenRequest_var(feature));
}
