#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeHalfSpace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>
#include <atomic>
#include <chrono>
#include <future>
#include <gp_Pln.hxx>
#include <random>

#include "platform/hidden_line/parallel.h"
#include "tests/hidden_line/measured_lines.h"

using namespace vek::hlr;

namespace {

// Same numbers on every machine.
class Dice {
 public:
  explicit Dice(unsigned seed) : engine_(seed) {}
  double operator()(double low, double high) { return low + (high - low) * (engine_() / 4294967296.0); }
  int Below(int count) { return static_cast<int>(engine_() % count); }
  gp_Pnt Point(double size) { return {(*this)(-size, size), (*this)(-size, size), (*this)(-size, size)}; }
  // Every other one along the axes of the body, where things fall on one another.
  gp_Dir Direction() {
    const gp_Dir straight[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    return Below(2) ? straight[Below(3)] : gp_Dir((*this)(-1, 1), (*this)(-1, 1), (*this)(0.1, 1));
  }

 private:
  std::mt19937 engine_;
};

TopoDS_Shape RollTool(Dice& roll) {
  gp_Ax2 axes(roll.Point(10), roll.Direction());
  // Cutting with a torus takes the kernel longer than all the rest.
  switch (roll.Below(20) == 0 ? 4 : roll.Below(4)) {
    case 0:
      return BRepPrimAPI_MakeBox(axes, roll(4, 20), roll(4, 20), roll(4, 20)).Shape();
    case 1:
      return BRepPrimAPI_MakeCylinder(axes, roll(2, 8), roll(5, 25)).Shape();
    case 2:
      return BRepPrimAPI_MakeCone(axes, roll(2, 8), roll.Below(2) ? 0 : 1, roll(5, 20)).Shape();
    case 3:
      return BRepPrimAPI_MakeSphere(axes, roll(3, 10)).Shape();
    default:
      return BRepPrimAPI_MakeTorus(axes, roll(6, 10), roll(1, 4)).Shape();
  }
}

// A prism over a polygon that crosses itself.
TopoDS_Shape RollKnot(Dice& roll) {
  BRepBuilderAPI_MakePolygon polygon;
  for (int i = 0; i < 7; ++i) polygon.Add(gp_Pnt(roll(-10, 10), roll(-10, 10), 0));
  polygon.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(gp_Pln(), polygon.Wire()), gp_Vec(0, 0, 8)).Shape();
}

struct Lengths {
  double visible = 0, other = 0;
  bool operator==(const Lengths&) const = default;
};

Lengths Draw(const TopoDS_Shape& shape, const gp_Ax2& view) {
  Engine engine;
  engine.Add(shape);
  auto toVec = [](const gp_Dir& d) { return Vec{d.X(), d.Y(), d.Z()}; };
  engine.SetView({}, toVec(view.XDirection()), toVec(view.YDirection()));
  Lengths lengths;
  for (const Stretch& stretch : engine.Compute().stretches)
    (stretch.visibility == kVisible ? lengths.visible : lengths.other) +=
        Length2(stretch.At(stretch.to) - stretch.At(stretch.from)) + stretch.to - stretch.from;
  return lengths;
}

// Ends the test program when a body takes for ever: there is no other way out of a hang.
template <class Work>
auto WithinAMinute(const std::string& what, Work work) {
  auto result = std::async(std::launch::async, work);
  if (result.wait_for(std::chrono::minutes(1)) != std::future_status::ready) {
    std::fprintf(stderr, "No end in sight: %s\n", what.c_str());
    std::abort();
  }
  return result.get();
}

TEST(HiddenLinesOfAnything, ComeToAnEnd) {
  constexpr int kBodies = 2000;
  std::atomic<int> drawn = 0;
  ForEach(kBodies, 1, [&](int seed) {
    Dice roll(seed);
    TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(-12, -12, -8), 24, 24, 16).Shape();
    TopoDS_Shape shape = seed % 10 == 0 ? RollKnot(roll) : BRepAlgoAPI_Cut(block, RollTool(roll)).Shape();
    if (shape.IsNull()) return;
    gp_Ax2 view({0, 0, 0}, roll.Direction());
    WithinAMinute("seed " + std::to_string(seed), [&] {
      try {
        Lengths first = Draw(shape, view);
        EXPECT_TRUE(std::isfinite(first.visible + first.other)) << "seed " << seed;
        EXPECT_GT(first.visible, 0) << "seed " << seed;
        // The same again is the same.
        EXPECT_TRUE(seed % 10 != 1 || Draw(shape, view) == first) << "seed " << seed;
        ++drawn;
      } catch (const NotComputable&) {
      }
      return 0;
    });
  });
  EXPECT_GT(drawn, kBodies * 0.95);
}

TEST(HiddenLinesOfAnything, SayWhatCannotBeDrawn) {
  TopoDS_Face ground = BRepBuilderAPI_MakeFace(gp_Pln());
  TopoDS_Shape below = BRepPrimAPI_MakeHalfSpace(ground, gp_Pnt(0, 0, -1)).Solid();
  EXPECT_THROW(Draw(ground, gp_Ax2()), NotComputable);
  EXPECT_THROW(Draw(below, gp_Ax2()), NotComputable);
  TopoDS_Compound nothing;
  BRep_Builder().MakeCompound(nothing);
  EXPECT_EQ(Draw(nothing, gp_Ax2()), Lengths());
}

}  // namespace
