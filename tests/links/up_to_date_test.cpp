// Whether a view knows that something which it shows has changed, and only then.
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"
#include "tests/support/products.h"
#include "view_feature/hlr_view.h"

namespace {

VekIHlrView_var FeatureOf(const VekIView_var& view) {
  VekIHlrView_var feature;
  VekIDftView_var(view)->GetGenView(VekIHlrView::ClassId(), feature.ReceiveAny());
  return feature;
}
VekIDftGenViewLinks_var LinksOf(const VekIView_var& view) {
  VekIDftGenViewLinks_var links;
  FeatureOf(view)->GetViewLinks(links.Receive());
  return links;
}
bool IsCurrent(const VekIView_var& view) {
  return VekSysDynamicCast<VekHlrView>(FeatureOf(view)->GetImpl(1))->AreTSEqual();
}

struct UpToDateTest : testing::Test {
  // A view of these objects as if it had just been computed.
  VekIView_var Show(std::initializer_list<VekBaseUnknown_var> objects) {
    VekIView_var view = drawing.AddView(100, 100, "View");
    for (const VekBaseUnknown_var& object : objects) EXPECT_EQ(LinksOf(view)->AddPositiveLink(object), S_OK);
    EXPECT_EQ(LinksOf(view)->ValuateDocStamp(), S_OK);
    EXPECT_TRUE(IsCurrent(view));
    return view;
  }
  VekBaseUnknown_var At(std::initializer_list<VekIPrdObject_var> path) { return FindOccurrence(assembly.root, path); }

  Assembly assembly;
  DrawingFixture drawing;
};

}  // namespace

TEST_F(UpToDateTest, FollowsWhatItShows) {
  VekIView_var whole = Show({assembly.root}), bracket = Show({At({assembly.bracket})}),
               bolt = Show({At({assembly.firstBolt})}),
               several = Show({At({assembly.base}), At({assembly.secondBolt})});
  VekMathTransformation moved;
  VekIMovable_var(assembly.secondBolt)->GetPosition(moved);
  moved = VekMathTransformation(VekMathVector(0, 0, 5)) * moved;

  struct {
    const char* what;
    std::function<void()> change;
    bool whole, bracket, bolt, several;
  } cases[] = {
      {"nothing", [] {}, true, true, true, true},
      {"a hole of the bracket",
       [&] {
         VekFields(assembly.bracketPart.hole).SetDouble("Diameter", 7);
         assembly.bracketPart.Update();
       },
       false, false, true, true},
      {"the part that is used twice",
       [&] {
         VekFields(assembly.boltPart.shaft).SetDouble("Length", 30);
         assembly.boltPart.Update();
       },
       false, true, false, false},
      {"the place of one bolt", [&] { VekProductServices::SetPosition(assembly.secondBolt, moved); }, false, true,
       true, false},
      {"an instance taken out", [&] { VekProductServices::Remove(assembly.firstBolt); }, false, true, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    c.change();
    EXPECT_EQ(IsCurrent(whole), c.whole);
    EXPECT_EQ(IsCurrent(bracket), c.bracket);
    EXPECT_EQ(IsCurrent(bolt), c.bolt);
    EXPECT_EQ(IsCurrent(several), c.several);
    for (const VekIView_var& view : {whole, bracket, bolt, several}) LinksOf(view)->ValuateDocStamp();
  }
}
