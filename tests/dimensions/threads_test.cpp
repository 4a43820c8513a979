// Diameter and depth of threads: as they tell them, and picked in a view.
#include "platform/part/threads.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

#include "host/examples.h"
#include "platform/annotation/dimensions.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/dress_up.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/constraints.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

namespace {

const VekMathPlane kFront = FrontViewFixture::Front(), kTop;

// The M6 thread of a bolt begins at its end, 25 below the origin, and reaches 18 up.
TEST(ThreadDimensions, AreToldToDimensionsOfDrawings) {
  const Bolt bolt;
  const Bracket bracket;
  const VekMathPlane askew(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 1));
  struct {
    const char* name;
    const char* identifier;
    VekMathPlane support;
    std::vector<double> lengths;
  } cases[] = {{"both", "", kFront, {18, 6}},
               {"depth", "TRThreadDepth", kFront, {18}},
               {"diameter", "TRThreadDiameter", kFront, {6}},
               {"another", "Pitch", kFront, {}},
               {"along the axis", "", kTop, {}},
               {"askew", "", askew, {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIValue_var value = VekParmDictionary::CreateReal("", 0);
    const VekDimContextDftDim asked(c.identifier, nullptr, value);
    VekDimContext context;
    context.SetSupports(1, &c.support);
    context.SetCtxExtension(&asked);
    VekDimSolution solution(context, nullptr);
    VekIDimVisualization_var(bolt.thread)->BuildThreadDimensions(solution);
    ASSERT_EQ(c.lengths.size(), solution.GetDimMathCount());
    for (std::size_t i = 0; i < c.lengths.size(); ++i) {
      const VekDimMath& math = *solution.GetDimMath(static_cast<int>(i));
      VekMathPoint from, to, lineFrom, lineTo;
      math.GetMeasuredPoints(from, to);
      math.GetDimLinePoints(lineFrom, lineTo);
      EXPECT_NEAR(c.lengths[i], from.DistanceTo(to), 1e-6);
      EXPECT_NEAR(5, from.DistanceTo(lineFrom), 1e-6);
      EXPECT_NEAR(-25, from.GetZ(), 1e-6);
      const bool isDepth = c.lengths[i] == 18;
      EXPECT_EQ(isDepth ? "Thread Depth" : "Thread Diameter", math.GetMathExtension()->GetLabel());
      EXPECT_TRUE(math.GetMathExtension()->GetValue() == value);
    }
    EXPECT_NEAR(c.lengths.empty() ? 0 : c.lengths.back() / 1000, value->AsReal(), 1e-12);
  }
  // A generation still gets the constraints, and a hole without thread has nothing else.
  VekDimContext context;
  context.SetSupports(1, &kFront);
  for (const auto& [feature, count] : {std::pair(bolt.thread, 2), std::pair(bracket.hole, 1)}) {
    VekDimSolution solution(context, nullptr);
    VekIDimVisualization_var(feature)->BuildThreadDimensions(solution);
    EXPECT_EQ(count, solution.GetDimMathCount());
  }
}

TEST(ThreadDimensions, ComeWithTheThreadThatAHoleGetsLater) {
  ExamplePart part("Plate");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 20), 15);
  const VekISpecObject_var hole = part.factory->CreateHole(part.body, {20, 10, 15}, {0, 0, -1}, 6.8, 12);
  const auto listSizes = [&] {
    part.Update();
    std::set<double> sizes;
    for (const VekIDimCst_var constraint : VekListConstraints(hole))
      if (const VekIParmAsStored_var size = constraint->GetValueParameter())
        sizes.insert(size->GetStoredValue());
    return sizes;
  };
  EXPECT_EQ((std::set<double>{6.8, 12}), listSizes());
  VekFields(hole).SetString("ThreadText", "M8");
  VekFields(hole).SetDouble("ThreadDiameter", 8);
  VekFields(hole).SetDouble("ThreadDepth", 10);
  EXPECT_EQ((std::set<double>{8, 10, 12}), listSizes());
  VekFields(hole).SetDouble("Depth", 9);
  EXPECT_EQ((std::set<double>{8, 9}), listSizes()) << "the thread ends with the hole";
}

TEST(ThreadNames, FollowTheDiameterWhereTheyTellIt) {
  const Bolt bolt;
  const std::string endless = "M" + std::string(100'000, '1');
  const struct {
    const char* given;
    double diameter;
    const char* told;
  } cases[] = {{"M6", 6, "M6"},
               {"M10x1.25", 12, "M12x1.25"},
               {"M6", 2.5, "M2.5"},
               {"M2,5 LH", 3, "M3 LH"},
               {"Tr 20x4", 24, "Tr 24x4"},
               {"M10", 9.97, "M10"},  // with its deviation
               {"", 8, "M8"},
               {"1/4-20 UNC", 8, "1/4-20 UNC"},
               {"G1", 33.249, "G1"},
               {endless.c_str(), 8, endless.c_str()},
               {"Special", 8, "Special"}};
  for (const auto& c : cases) {
    VekFields(bolt.thread).SetString("ThreadText", c.given);
    VekFields(bolt.thread).SetDouble("ThreadDiameter", c.diameter);
    VekUnicodeString text;
    VekIPrtTechResThread_var(bolt.thread)->GetText(text);
    EXPECT_EQ(c.told, text);
  }
}

struct PickedThread : testing::Test, DrawingFixture {
  PickedThread() { setenv("BRQ_XTU_IN", "1", 1); }
  ~PickedThread() override { unsetenv("BRQ_XTU_IN"); }

  VekIView_var Draw(const ExamplePart& part, const VekMathPlane& plane) {
    product.emplace(part);
    VekIDftLinkableObject_var source;
    VekDfsLinksToolbox::BuildDftLink(product->root, source.Receive());
    const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    sources->Add(0, source);
    VekIDftView_var view;
    VekIDftGenViewFactory_var(sheet)->CreateFrontView(100, 100, plane, sources, view.Receive(), "", 0,
                                                      nullptr, 0);
    VekIGenerSpec_var(view)->SetHiddenLinesMode(1);
    VekIGenerSpec_var(view)->SetExtractionMode(VekIDrwThread::ClassName(), 1);
    Update(view);
    return view;
  }
  static void Update(const VekIView_var& view) {
    const auto update = VekGetGenerated<VekIDftGenViewUpdate>(view);
    update->UpdateView(0);
  }
  static std::vector<VekIDrwTmpCreateThreadDim_var> ListLines(const VekIView_var& view) {
    std::vector<VekIDrwTmpCreateThreadDim_var> lines;
    for (const VekIDrawItem_var& item : VekGetGenerated<VekIHlrView>(view)->GetDrawItemList()) {
      VekISpecObject_var feature;
      if (SUCCEEDED(item->Get3DFeature(feature.Receive(), 1)) && VekIPrtTechResThread_var(feature))
        lines.push_back(item);
    }
    return lines;
  }
  std::optional<PartInProduct> product;
};

TEST_F(PickedThread, GetsItsDimensionsFromAnyLine) {
  Bolt bolt;
  Bracket bracket;
  struct {
    const char* name;
    ExamplePart& part;
    VekISpecObject_var thread;
    double diameter, depth;
  } cases[] = {{"bolt", bolt, bolt.thread, 6, 18}, {"hole", bracket, bracket.tappedHole, 10, 16}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const VekIView_var view = Draw(c.part, kFront);
    const auto lines = ListLines(view);
    EXPECT_GE(lines.size(), 3u);
    VekIDrwDimDimension_var diameter, depth;
    for (const VekIDrwTmpCreateThreadDim_var& line : lines) {
      ASSERT_EQ(S_OK, line->CreateThreadDimensions(diameter, depth));
      EXPECT_NEAR(c.diameter, VekFields(diameter).GetDouble("Value"), 1e-9);
      EXPECT_NEAR(c.depth, VekFields(depth).GetDouble("Value"), 1e-9);
    }
    // Both follow.
    VekFields(c.thread).SetDouble("ThreadDiameter", 8);
    VekFields(c.thread).SetDouble("ThreadDepth", 12);
    c.part.Update();
    Update(view);
    EXPECT_NEAR(8, VekFields(diameter).GetDouble("Value"), 1e-9);
    const VekRawColldouble ends = VekFields(depth).GetDoubles("Points");
    EXPECT_NEAR(12, VekFields(depth).GetDouble("Value"), 1e-9);
    EXPECT_NEAR(12, std::abs(ends[4] - ends[2]), 1e-6);
    VekMathBox2D box;
    VekGetGenerated<VekIHlrView>(view)->GetBox2D(&box);
    EXPECT_LT(box.GetLow().DistanceTo(box.GetHigh()), 200) << "the bolt is too thin for its thread now";
  }
  unsetenv("BRQ_XTU_IN");
  VekIDrwDimDimension_var diameter, depth;
  EXPECT_EQ(E_NOTIMPL, ListLines(Draw(bolt, kFront)).front()->CreateThreadDimensions(diameter, depth));
}

// Each line stands for the copy that it was drawn of.
TEST_F(PickedThread, OfAPatternIsTheOneThatWasPicked) {
  ExamplePart part("Strip");
  part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 100, 20), 15);
  const VekThreadData m8{"M8", 8, 10};
  const VekISpecObject_var hole = part.factory->CreateHole(part.body, {20, 10, 15}, {0, 0, -1}, 6.8, 12, &m8);
  part.factory->CreatePattern(hole, {{30, 0, 0}, 3});
  part.Update();
  std::set<long> places;
  for (const VekIDrwTmpCreateThreadDim_var& line : ListLines(Draw(part, kFront))) {
    VekIDrwDimDimension_var diameter, depth;
    ASSERT_EQ(S_OK, line->CreateThreadDimensions(diameter, depth));
    const VekRawColldouble ends = VekFields(diameter).GetDoubles("Points");
    const double middle = (ends[1] + ends[3]) / 2;
    EXPECT_NEAR(VekIDrawItem_var(line)->Get2DBox().GetXMin(), middle, 4.01);
    places.insert(std::lround(middle));
  }
  EXPECT_EQ((std::set<long>{20, 50, 80}), places);
}

TEST_F(PickedThread, IsCalledAfterItsDiameterInGeneratedDimensions) {
  Bracket bracket;
  const VekIView_var view = Draw(bracket, kTop);
  VekIGenDimSheet_var(sheet)->GenerateDimensions();
  const auto count = [&](const char* text) {
    int found = 0;
    for (const VekISpecObject_var& dimension : view->GetDimensions())
      found += VekFields(dimension).GetString("Text") == text;
    return found;
  };
  EXPECT_EQ(1, count("M10"));
  VekIPrtThreadStandard_var(bracket.tappedHole)->GetParameter()->SetValue(0.012);
  bracket.Update();
  Update(view);
  EXPECT_EQ(1, count("M12"));
  EXPECT_EQ(0, count("M10"));
  VekFields(bracket.tappedHole).SetDouble("ThreadDiameter", 8);
  bracket.Update();
  Update(view);
  EXPECT_EQ(1, count("M8"));

  // Threads come and go, and holes are drilled all the same.
  for (const double diameter : {0, 12}) {
    VekFields(bracket.tappedHole).SetDouble("ThreadDiameter", diameter);
    bracket.Update();
    Update(view);
    VekIGenDimSheet_var(sheet)->GenerateDimensions();
    EXPECT_EQ(0, count("M8"));
    EXPECT_EQ(diameter > 0, count("M12"));
  }
}

}  // namespace
