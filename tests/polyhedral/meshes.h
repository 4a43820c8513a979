// Meshes of simple shapes.
#pragma once

#include <gtest/gtest.h>

#include "platform/polyhedral/operators.h"

using Body = VekOwned<VekPolyBody>;

// A prism over a polygon in the plane z = low: bottom, top, and one face a side.
inline Body MakePrism(const std::vector<VekMathPoint2D>& polygon, double low, double high) {
  Body body(VekPolyBody::CreateNative());
  int n = static_cast<int>(polygon.size());
  // Corner i of the polygon becomes point i below and point n + i above; the indices further down
  // rely on this order.
  for (double z : {low, high})
    for (const VekMathPoint2D& p : polygon) body->AddPoint({p.GetX(), p.GetY(), z});
  std::vector<VekPolyTriangle> bottom, top;
  for (int i = 1; i + 1 < n; ++i) {
    // The bottom runs the other way round than the top, so that with a counterclockwise polygon
    // both faces look outwards.
    bottom.push_back({0, i + 1, i});
    top.push_back({n, n + i, n + i + 1});
  }
  body->AddFace(bottom);
  body->AddFace(top);
  for (int i = 0; i < n; ++i) {
    int j = (i + 1) % n;
    body->AddFace({{i, j, n + j}, {i, n + j, n + i}});
  }
  return body;
}
inline Body MakeBox(const VekMathPoint& low, const VekMathPoint& high) {
  double x = low.GetX(), y = low.GetY(), X = high.GetX(), Y = high.GetY();
  return MakePrism({{x, y}, {X, y}, {X, Y}, {x, Y}}, low.GetZ(), high.GetZ());
}
inline Body MakeCylinder(const VekMathPoint2D& center, double radius, int sides, double low, double high) {
  std::vector<VekMathPoint2D> polygon;
  for (int i = 0; i < sides; ++i)
    polygon.push_back(
        center + VekMathVector2D(std::cos(2 * VekPI * i / sides), std::sin(2 * VekPI * i / sides)) * radius);
  return MakePrism(polygon, low, high);
}

// Adds up the signed volumes of the tetrahedra between the origin and each triangle. Where the
// origin lies makes no difference as long as the body is closed and its triangles turn outwards. A
// null body gives 0.
inline double VolumeOf(const VekPolyBody* body) {
  double six = 0;
  for (int i = 0; body && i < body->GetNbFaces(); ++i)
    for (const VekPolyTriangle& t : body->GetFace(i)->GetTriangles()) {
      VekMathVector a = body->GetPoints()[t[0]] - VekMathPoint(),
                    b = body->GetPoints()[t[1]] - VekMathPoint(),
                    c = body->GetPoints()[t[2]] - VekMathPoint();
      six += a * (b ^ c);
    }
  return six / 6;
}
// Counts each triangle with its full size whichever way it turns, so it suits open skins too. A
// null body gives 0.
inline double AreaOf(const VekPolyBody* body) {
  double twice = 0;
  for (int i = 0; body && i < body->GetNbFaces(); ++i)
    for (const VekPolyTriangle& t : body->GetFace(i)->GetTriangles())
      twice += ((body->GetPoints()[t[1]] - body->GetPoints()[t[0]]) ^
                (body->GetPoints()[t[2]] - body->GetPoints()[t[0]]))
                   .Norm();
  return twice / 2;
}
// A null body counts as closed, so empty results need no case of their own.
inline int OpenEdgesOf(const VekPolyBody* body) {
  int open = 0;
  if (body) VekPolyBodyIsClosed::IsBodyClosed(body, open);
  return open;
}
