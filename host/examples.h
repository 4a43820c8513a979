// Small models to try drawings on, built anew each time.
#pragma once

#include "platform/features/feature.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/part/modeling.h"
#include "platform/part/naming.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "platform/sketch/sketches.h"

// A part of one body, with what one needs to change it.
struct ExamplePart {
  explicit ExamplePart(const char* name);
  // Builds what was changed.
  void Update() { part->Update(); }
  VekBody_var GetBody() const;
  // How far the face at one point is from that at the other one, as a size of the part.
  void AddDistance(const VekMathPoint& from, const VekMathPoint& to) const;

  VekDocument_var document;
  VekIPrtFactory_var factory;
  VekISpecObject_var part, body;
};

// A sketch that lies flat at some height of a part, or on one of its faces.
class ExampleSketch {
 public:
  ExampleSketch(const ExamplePart& part, double height, const VekIBRepAccess_var& support = nullptr);
  ExampleSketch& AddPolygon(const std::vector<VekMathPoint2D>& corners);
  ExampleSketch& AddRectangle(double left, double low, double right, double high);
  ExampleSketch& AddCircle(double x, double y, double radius);
  // Sizes of the part: how wide and how high a rectangle is, and the diameter of a circle.
  ExampleSketch& AddSizes();
  operator VekISketch*() const { return sketch_; }

 private:
  VekISketch_var sketch_;
};

// A plate of 100 × 60 × 10 with a boss in which an M10 thread is tapped, a pocket, rounded corners, a fillet
// around the boss, and four holes in two rows. Its corner is the origin; the boss stands upwards.
struct Bracket : ExamplePart {
  Bracket();
  VekISpecObject_var plate, boss, tappedHole, pocket, corners, bossFillet, hole, holes;
};

// An M6 × 25 bolt with a hexagonal head. The head stands on the origin, the shaft points downwards.
struct Bolt : ExamplePart {
  Bolt();
  VekISpecObject_var head, shaft, thread;
};

// A bracket on a base plate, held by two bolts: one from above, one from below.
struct Assembly {
  Assembly();
  VekDocument_var document;
  VekIPrdObject_var root;                                  // a reference, as all products in it
  VekIPrdObject_var base, bracket, firstBolt, secondBolt;  // instances
  Bracket bracketPart;
  Bolt boltPart;
  ExamplePart basePart;
};
