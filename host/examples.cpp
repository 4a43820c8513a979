#include "host/examples.h"

#include "platform/math/transformations.h"
#include "platform/part/constraints.h"
#include "platform/products/assembly.h"

namespace {

const VekMathDirection kDown(0, 0, -1);

}  // namespace

ExampleSketch::ExampleSketch(const ExamplePart& part, double height, const VekIBRepAccess_var& support)
    : sketch_(part.factory->CreateSketch(
          part.body, VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
          support)) {}

ExampleSketch& ExampleSketch::AddPolygon(const std::vector<VekMathPoint2D>& corners) {
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const VekMathPoint2D &from = corners[i], &to = corners[(i + 1) % corners.size()];
    double start[2] = {from.GetX(), from.GetY()}, end[2] = {to.GetX(), to.GetY()};
    VekI2DWFFactory_var(sketch_)->CreateLine(start, end);
  }
  return *this;
}
ExampleSketch& ExampleSketch::AddRectangle(double left, double low, double right, double high) {
  return AddPolygon({{left, low}, {right, low}, {right, high}, {left, high}});
}
ExampleSketch& ExampleSketch::AddCircle(double x, double y, double radius) {
  double center[2] = {x, y};
  VekI2DWFFactory_var(sketch_)->CreateCircle(center, radius);
  return *this;
}

ExampleSketch& ExampleSketch::AddSizes() {
  VekListValVekI2DWFGeometry_var sides, circles;
  sketch_->GetComponents(VekI2DLine::ClassName(), sides);
  sketch_->GetComponents(VekI2DCircle::ClassName(), circles);
  const VekISpecObject_var sketch = sketch_;
  for (const int side : {1, 2})
    if (sides.Size() == 4) VekCreateConstraint(sketch, {.first = sides[side], .second = sides[side + 2]});
  for (const VekI2DWFGeometry_var& circle : circles)
    VekCreateConstraint(sketch,
                        {.type = VekCstCylinder, .first = circle, .isDiameter = true, .alongAxis = true});
  return *this;
}

ExamplePart::ExamplePart(const char* name)
    : document(VekPartServices::CreatePart(name)),
      factory(document->GetSpecContainer()),
      part(VekIPrtContainer_var(factory)->GetPart()),
      body(VekPartServices::GetMainBody(document)) {}

VekBody_var ExamplePart::GetBody() const {
  VekListValVekBody_var bodies;
  if (VekIShapeFeatureBody_var shape = VekIMechanicalTool_var(body)->GetLastShape()) shape->GetBodies(bodies);
  return bodies.Size() ? bodies[1] : nullptr;
}

void ExamplePart::AddDistance(const VekMathPoint& from, const VekMathPoint& to) const {
  VekCreateConstraint(
      part, {.first = VekPartServices::PickFace(body, from), .second = VekPartServices::PickFace(body, to)});
}

Bracket::Bracket() : ExamplePart("Bracket") {
  plate = factory->CreatePad(ExampleSketch(*this, 0).AddRectangle(0, 0, 100, 60).AddSizes(), 10);
  Update();  // faces and edges can be picked once they are there
  VekIBRepAccess_var top = VekPartServices::PickFace(body, {50, 30, 10});
  boss = factory->CreatePad(ExampleSketch(*this, 10, top).AddCircle(72, 30, 12).AddSizes(), 15);
  VekThreadData thread{"M10", 10, 16};
  tappedHole = factory->CreateHole(body, {72, 30, 25}, kDown, 8.5, 20, &thread);
  pocket = factory->CreatePocket(ExampleSketch(*this, 10, top).AddRectangle(20, 18, 50, 42).AddSizes(), 4);
  Update();

  VekListValVekIBRepAccess_var corner, foot;
  for (const VekMathPoint& point : {VekMathPoint(0, 0, 5), {100, 0, 5}, {100, 60, 5}, {0, 60, 5}})
    corner.Append(VekPartServices::PickEdge(body, point));
  foot.Append(VekPartServices::PickEdge(body, {84, 30, 10}));
  corners = factory->CreateFillet(corner, 8);
  bossFillet = factory->CreateFillet(foot, 2);
  hole = factory->CreateHole(body, {10, 10, 10}, kDown, 6.6, 0);
  holes = factory->CreatePattern(hole, {{80, 0, 0}, 2}, {{0, 40, 0}, 2});
  Update();

  const VekMathPoint left(0, 30, 5), front(50, 0, 5), inHole(13.3, 10, 5), onBoss(84, 30, 20);
  AddDistance(left, {20, 30, 8});
  AddDistance(front, {35, 18, 8});
  AddDistance(left, onBoss);
  AddDistance(front, onBoss);
  AddDistance(left, inHole);
  AddDistance(front, inHole);
  AddDistance(inHole, {93.3, 10, 5});
  AddDistance({93.3, 10, 5}, {93.3, 50, 5});
}

Bolt::Bolt() : ExamplePart("Bolt") {
  std::vector<VekMathPoint2D> hexagon;
  for (int i = 0; i < 6; ++i)
    hexagon.emplace_back(10 / std::sqrt(3.0) * std::cos(i * VekPI / 3),
                         10 / std::sqrt(3.0) * std::sin(i * VekPI / 3));
  head = factory->CreatePad(ExampleSketch(*this, 0).AddPolygon(hexagon), 4);
  shaft = factory->CreatePad(ExampleSketch(*this, 0).AddCircle(0, 0, 3), -25);
  Update();
  thread = factory->CreateThread(VekPartServices::PickFace(body, {3, 0, -20}), {"M6", 6, 18});
  Update();
  const double acrossFlats = 5;
  AddDistance({acrossFlats * std::cos(VekPI / 6), acrossFlats / 2, 2},
              {-acrossFlats * std::cos(VekPI / 6), -acrossFlats / 2, 2});
}

Assembly::Assembly() : document(VekProductServices::CreateDocument()), basePart("Base plate") {
  basePart.factory->CreatePad(ExampleSketch(basePart, 0).AddRectangle(0, 0, 140, 100).AddSizes(), 12);
  basePart.factory->CreateHole(basePart.body, {30, 30, 12}, kDown, 6.6, 0);
  basePart.factory->CreateHole(basePart.body, {110, 70, 12}, kDown, 6.6, 0);
  basePart.Update();
  for (const VekMathPoint& inHole : {VekMathPoint(33.3, 30, 6), VekMathPoint(113.3, 70, 6)}) {
    basePart.AddDistance({0, 50, 6}, inHole);
    basePart.AddDistance({70, 0, 6}, inHole);
  }

  auto addPart = [&](const char* name, const ExamplePart& part) {
    VekIPrdObject_var product = VekProductServices::CreateProduct(document, name);
    VekProductServices::AddRepresentation(product, part.document);
    return product;
  };
  auto place = [&](const VekIPrdObject_var& product, const char* name,
                   const VekMathTransformation& position) {
    return VekProductServices::AddInstance(root, product, position, name);
  };
  root = VekProductServices::CreateProduct(document, "Assembly");
  base = place(addPart("Base plate", basePart), "Base plate.1", {});
  bracket =
      place(addPart("Bracket", bracketPart), "Bracket.1", VekMathTransformation(VekMathVector(20, 20, 12)));
  VekIPrdObject_var bolt = addPart("Bolt", boltPart);
  firstBolt = place(bolt, "Bolt.1", VekMathTransformation(VekMathVector(30, 30, 22)));
  VekMathTransformation turned(VekPI, VekMathPoint(0, 0, 0), VekMathDirection(1, 0, 0));
  secondBolt = place(bolt, "Bolt.2", VekMathTransformation(VekMathVector(110, 70, 0)) * turned);
}
