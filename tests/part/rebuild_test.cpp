// Names of faces and edges must outlast every change of a part: what a user did in a drawing hangs on them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <set>

#include "host/examples.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"

using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using Places = std::vector<VekMathPoint>;

VekMathPoint PlaceOf(VekCell* cell) {
  VekMathBox box;
  cell->GetBoundingBox(box);
  return box.GetCenter();
}

// The names of all faces, edges and vertices, each with the place of its cell.
std::vector<std::pair<VekIBRepAccess_var, VekMathPoint>> ListNames(const ExamplePart& part) {
  std::vector<std::pair<VekIBRepAccess_var, VekMathPoint>> names;
  VekBody_var body = part.GetBody();
  for (int dimension : {2, 1, 0}) {
    VekListPtrVekCell cells;
    body->GetCells(dimension, cells);
    for (VekCell* cell : cells) names.emplace_back(VekBRepDecodeCellInBody(cell, body), PlaceOf(cell));
  }
  return names;
}

// How many of the names designate one cell, several, or none.
struct Found {
  int one = 0, several = 0, none = 0, moved = 0;
};
Found Find(const std::vector<std::pair<VekIBRepAccess_var, VekMathPoint>>& names) {
  Found found;
  for (const auto& [name, place] : names) {
    VekListPtrVekCell cells;
    name->GetCells(cells);
    ++(cells.Size() == 1 ? found.one : cells.Size() ? found.several : found.none);
    if (!cells.Size()) std::cout << "LOST " << name->GetFeature()->GetDisplayName().ConvertToChar() << " " << place.GetX() << " " << place.GetY() << " " << place.GetZ() << "\n";
    if (cells.Size() == 1 && PlaceOf(cells[1]).DistanceTo(place) > 0.01) ++found.moved;
  }
  return found;
}

double Volume(const ExamplePart& part) { return VekPartServices::GetVolume(part.body); }

}  // namespace

TEST(Rebuild, EveryCellHasANameOfItsOwn) {
  Bracket bracket;
  Found found = Find(ListNames(bracket));
  EXPECT_EQ(found.one, bracket.GetBody()->GetNbCells() - 1);  // less the volume
  EXPECT_EQ(found.several + found.none + found.moved, 0);
}

TEST(Rebuild, NamesOutlastChangesOfValues) {
  struct {
    const char* name;
    std::function<void(Bracket&)> change;
    int gone;
  } cases[] = {
      {"nothing", [](Bracket& b) {}, 0},
      {"longer plate", [](Bracket& b) { b.plate->GetAttribute("Length")->SetDouble(14); }, 0},
      {"higher boss", [](Bracket& b) { b.boss->GetAttribute("Length")->SetDouble(40); }, 0},
      {"wider hole", [](Bracket& b) { b.hole->GetAttribute("Diameter")->SetDouble(5); }, 0},
      {"smaller corners", [](Bracket& b) { b.corners->GetAttribute("Radius")->SetDouble(4); }, 0},
      {"deeper pocket", [](Bracket& b) { b.pocket->GetAttribute("Depth")->SetDouble(7); }, 0},
      {"more holes", [](Bracket& b) { b.holes->GetAttribute("Count1")->SetInteger(1); }, 12},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Bracket bracket;
    auto names = ListNames(bracket);
    c.change(bracket);
    bracket.Update();
    Found found = Find(names);
    EXPECT_EQ(found.none, c.gone);
    EXPECT_EQ(found.several, 0);
    std::cout << found.one << " " << found.several << " " << found.none << " " << found.moved << "\n";
  }
}
