// What a STEP file holds: plain values, which one process can hand to another.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/math/transformations.h"
#include "platform/part/exchange.h"

namespace vek::step {

struct Content {
  struct Instance {
    int product = 0;  // its position among all products
    VekMathTransformation position;
    std::string name;                            // empty where the file gives none
    std::optional<VekSolidColors::Color> color;  // of all that stands there; else each part has its own
  };
  struct Source {
    int parcel = -1, number = 0;  // in `parcels`; none for other solids
  };
  struct Solid {
    TopoDS_Shape shape;
    std::optional<VekSolidColors::Color> color;  // its own; else that of its part
    Source source;
  };
  // A part, or an assembly of others.
  struct Product {
    std::string name;
    std::vector<Solid> solids;
    VekSolidColors colors;
    std::vector<Instance> instances;
    std::string file;  // which holds all else of it, from the folder of this one; empty for most
  };
  // Keys are those of the catalog VekProducts.
  struct Remark {
    std::string key, about;
  };

  // Solids as other processes have written them, each a list at the end of a compound. They are handed on
  // like that: every writing and reading rounds a little.
  std::vector<std::string> parcels;
  std::string problem;            // key of what makes the file useless; empty when it has a solid
  std::vector<Product> products;  // each after those that it places
  std::vector<int> roots;         // those that no other one places
  std::vector<Remark> remarks;
};

std::string WriteShape(const TopoDS_Shape& shape);
TopoDS_Shape ReadShape(std::string_view bytes);
std::vector<TopoDS_Shape> ListParts(const TopoDS_Shape& compound);

std::string ToBytes(const Content& content);
Content FromBytes(std::string_view bytes);

// Reads the file with the geometry kernel, which damaged ones can crash, or keep busy for ever. For a process
// of its own. Others help it where that pays; when one of them fails, it starts again alone.
enum ReadingMode { kReadWithHelp, kReadAlone };
Content ReadContent(const std::string& path, ReadingMode mode = kReadWithHelp);

}  // namespace vek::step
