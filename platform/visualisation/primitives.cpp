/*
 * Works out the extent of 2D primitives, turns cubic curves into lines, fills areas with hatching
 * and hands out the triangles of 3D faces. Primitives made of points get their box from the
 * points, arcs from their ends and turning points, texts from the four corners of their turned
 * rectangle. Drawing goes from the primitive to the matching operation of the render. Tessellation
 * comes in a pair: what GetTessellation hands out goes back to Clear, and the allocated flag tells
 * both who owns the arrays.
 */
#include "platform/visualisation/primitives.h"

#include "platform/visualisation/fonts.h"
#include "platform/visualisation/renders.h"

VEK_EXTENSION(VekGraphicPrimitive, VekStandalone)
VEK_EXTENSION(Vek2DLineGP, VekStandalone)
VEK_EXTENSION(Vek2DPolylineGP, VekStandalone)
VEK_EXTENSION(Vek2DCurveGP, VekStandalone)
VEK_EXTENSION(Vek2DMarkerGP, VekStandalone)
VEK_EXTENSION(Vek2DArcCircleGP, VekStandalone)
VEK_EXTENSION(Vek2DArcEllipseGP, VekStandalone)
VEK_EXTENSION(Vek2DRectangleGP, VekStandalone)
VEK_EXTENSION(Vek2DAreaGP, VekStandalone)
VEK_EXTENSION(Vek2DTextGP, VekStandalone)
VEK_EXTENSION(Vek3DBoundingGP, VekStandalone)
VEK_EXTENSION(Vek3DFaceGP, VekStandalone)
VEK_EXTENSION(Vek3DLineGP, VekStandalone)
VEK_EXTENSION(Vek3DMarkerGP, VekStandalone)
VEK_EXTENSION(Vek3DAnnotationTextGP, VekStandalone)
VEK_EXTENSION(Vek3DArrowGP, VekStandalone)

void VekGraphicPrimitive::Draw(VekRender& render) {
  // Types without an override of Draw, such as the 2D ones, arrive here; faces, lines and markers
  // in space have operations of their own.
  render.DrawPrimitive(*this);
}

// Without points the box stays empty, which callers can ask with IsEmpty.
static Vek2DBoundingBox BoxOf(const std::vector<float>& xy) {
  Vek2DBoundingBox box;
  for (std::size_t i = 0; i + 1 < xy.size(); i += 2) box.AddPoint(xy[i], xy[i + 1]);
  return box;
}

// ---- Lines, curves and markers ----

Vek2DBoundingBox Vek2DLineGP::GetBox() const {
  // Curves inherit this, so their box spans the flattened points and not the control points, which
  // may lie well outside the curve.
  return BoxOf(xy_);
}

// Points on the arcs, no farther from them than a hundredth of a unit.
static std::vector<float> Flatten(const float* c, int arcs) {
  std::vector<float> xy;
  if (arcs > 0) xy = {c[0], c[1]};
  // Neighbouring arcs share a point, so c moves on by three points, six floats, and the steps
  // below begin at 1: the start of an arc is already in the list.
  for (int arc = 0; arc < arcs; ++arc, c += 6) {
    // The larger second difference of the control points limits how far the arc strays from its
    // chords: with n equal steps the gap is at most 0.75 · bend / n². Solved for n with a gap of
    // 0.01, a bend of 4 gives √300 ≈ 17.3, hence 18 steps.
    double bend = std::max(std::hypot(c[0] - 2 * c[2] + c[4], c[1] - 2 * c[3] + c[5]),
                           std::hypot(c[2] - 2 * c[4] + c[6], c[3] - 2 * c[5] + c[7]));
    // At least one step, so that a straight arc with a bend of 0 still gets its end point; at most
    // 100, so that a huge arc cannot flood the list.
    int steps = static_cast<int>(std::clamp(std::ceil(std::sqrt(0.75 * bend / 0.01)), 1.0, 100.0));
    for (int i = 1; i <= steps; ++i) {
      double t = double(i) / steps, s = 1 - t;
      for (int k = 0; k < 2; ++k)
        xy.push_back(static_cast<float>(s * s * s * c[k] + 3 * s * s * t * c[2 + k] +
                                        3 * s * t * t * c[4 + k] + t * t * t * c[6 + k]));
    }
  }
  return xy;
}

// The base class wants the points at once, so they are computed here and passed to the private
// constructor, which copies them while the temporary still lives.
Vek2DCurveGP::Vek2DCurveGP(const float* controls, int arcs)
    : Vek2DCurveGP(controls, arcs, Flatten(controls, arcs)) {}

Vek2DCurveGP::Vek2DCurveGP(const float* controls, int arcs, const std::vector<float>& points)
    : Vek2DLineGP(points.data(), static_cast<int>(points.size()) / 2, 1, kOpen) {
  // 6 · arcs + 2 floats; GetControls gets the number of arcs back by dividing by 6, which drops
  // the remainder of 2.
  if (arcs > 0) controls_.assign(controls, controls + 6 * arcs + 2);
  SetPolyline(1);
}

Vek2DBoundingBox Vek2DMarkerGP::GetBox() const {
  return BoxOf(xy_);
}

// ---- Arcs ----

double VekGetSweep(double start, double end) {
  // From 3 to 1 the difference is -2; one whole turn is added and the sweep is about 4.28. From 0
  // to 7 it is cut to 2π. Equal angles give 0, not a whole turn.
  double sweep = end - start;
  if (sweep < 0) sweep += 2 * VekPI * std::ceil(-sweep / (2 * VekPI));
  // Whole turns added to large angles leave something below 0, those to infinite ones no number.
  return sweep > 0 ? std::min(sweep, 2 * VekPI) : 0;
}

// Extent of center + a·cos t + b·sin t.
static Vek2DBoundingBox BoxOfArc(const float center[2], const double a[2], const double b[2], double start,
                                 double end) {
  Vek2DBoundingBox box;
  double sweep = VekGetSweep(start, end);
  auto add = [&](double t) {
    box.AddPoint(static_cast<float>(center[0] + a[0] * std::cos(t) + b[0] * std::sin(t)),
                 static_cast<float>(center[1] + a[1] * std::cos(t) + b[1] * std::sin(t)));
  };
  add(start);
  add(start + sweep);
  // Each coordinate has its turning points where the tangent of t is b/a, half a turn apart. The
  // first one not before the start is taken, and the next. For a circle from 0 to π, y turns at
  // π/2, which is added, and at 3π/2, which lies beyond the end.
  for (int k = 0; k < 2; ++k) {
    const double extreme = std::atan2(b[k], a[k]),
                 first = extreme + VekPI * std::ceil((start - extreme) / VekPI);
    for (double t :
         {first, first + VekPI})  // a whole turn has no more, whatever rounding does to large angles
      if (t < start + sweep) add(t);
  }
  return box;
}

Vek2DBoundingBox Vek2DArcCircleGP::GetBox() const {
  const double a[] = {radius_, 0}, b[] = {0, radius_};
  return BoxOfArc(center_, a, b, start_, end_);
}

Vek2DBoundingBox Vek2DArcEllipseGP::GetBox() const {
  // The axis angle belongs to the larger radius, whichever was passed first. The second vector is
  // the first direction turned a quarter counter-clockwise.
  double major = std::max(radius1_, radius2_), minor = std::min(radius1_, radius2_);
  double cosine = std::cos(axisAngle_), sine = std::sin(axisAngle_);
  const double a[] = {major * cosine, major * sine}, b[] = {-minor * sine, minor * cosine};
  return BoxOfArc(center_, a, b, start_, end_);
}

// ---- Areas ----

Vek2DAreaGP::Vek2DAreaGP(const float* xy, const int* pointsOfLoop, int loops)
    : loops_(pointsOfLoop, pointsOfLoop + std::max(loops, 0)) {
  std::size_t points = 0;
  // Negative counts are stored as 0 as well, so that the loop sizes always add up to the points
  // copied below.
  for (int& count : loops_) points += count = std::max(count, 0);
  xy_.assign(xy, xy + 2 * points);
}

Vek2DBoundingBox Vek2DAreaGP::GetBox() const {
  return BoxOf(xy_);
}

// Works in coordinates turned by the angle: each edge is cut with the lines it spans, the cuts are
// sorted, and each pair of them bounds a filled stretch. A square from 0 to 10 with angle 0, pitch
// 5 and offset 0 gives segments at y = 0 and y = 5; its upper edge at 10 gets none.
Vek2DLineGP* Vek2DAreaGP::CreateHatching(double angle, double pitch, double offset) const {
  // Finer than this no pen can draw, and a pitch by mistake would fill the memory.
  constexpr double kMostLines = 100000;
  double cosine = std::cos(angle), sine = std::sin(angle);
  struct Crossing {
    double line, along;
    bool operator<(const Crossing& other) const {
      return line < other.line || (line == other.line && along < other.along);
    }
  };
  std::vector<Crossing> crossings;
  double lowest = 0, highest = 0;
  // In units of the pitch across the lines.
  auto across = [&](const float* p) { return (-sine * p[0] + cosine * p[1] - offset) / pitch; };
  auto along = [&](const float* p) { return cosine * p[0] + sine * p[1]; };
  // Must come before the first call of across, which divides by the pitch. Written as a negation
  // so that a pitch that is no number is refused too; the same holds for the limit below.
  if (!(pitch > 0)) return nullptr;
  for (std::size_t i = 0; i + 1 < xy_.size(); i += 2) {
    double line = across(&xy_[i]);
    lowest = i ? std::min(lowest, line) : line;
    highest = i ? std::max(highest, line) : line;
  }
  if (!(highest - lowest < kMostLines)) return nullptr;

  const float* loop = xy_.data();
  for (int count : loops_) {
    for (int i = 0; i < count; ++i) {
      const float *p = loop + 2 * i, *q = loop + 2 * ((i + 1) % count);
      double from = across(p), to = across(q);
      // Edges are made to rise, so that lower ends count and upper ends don't, whichever way the
      // loop runs. An edge parallel to the lines has from equal to to, is skipped, and never
      // causes a division by zero.
      if (from > to) {
        std::swap(from, to);
        std::swap(p, q);
      }
      // A line through a corner crosses one of its two edges, or both, or none: never half of them.
      for (double line = std::ceil(from); line < to; ++line)
        crossings.push_back({line, along(p) + (along(q) - along(p)) * (line - from) / (to - from)});
    }
    loop += 2 * count;
  }
  // A closed loop crosses each line an even number of times, so after sorting by line and then by
  // position, neighbours pair up within one line. Holes split a line into several pairs, which
  // gives the even filling.
  std::sort(crossings.begin(), crossings.end());

  std::vector<float> segments;
  for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
    if (crossings[i + 1].along - crossings[i].along <= 1e-3 * pitch) continue;  // loops that touch
    for (const Crossing& end : {crossings[i], crossings[i + 1]}) {
      // Turns the cut back into the coordinates of the area; this must stay the inverse of across
      // and along.
      double height = end.line * pitch + offset;
      segments.push_back(static_cast<float>(end.along * cosine - height * sine));
      segments.push_back(static_cast<float>(end.along * sine + height * cosine));
    }
  }
  if (segments.empty()) return nullptr;
  // The new primitive has no reference yet; the caller takes the first one.
  return new Vek2DLineGP(segments.data(), static_cast<int>(segments.size()) / 2, 1, Vek2DLineGP::kSegments);
}

// ---- Texts ----

double Vek2DTextGP::GetWidth(const VekUnicodeString& text, double height) {
  return vek::GetTextWidth(vek::CleanText(text.ToStdString())) * height;
}

Vek2DBoundingBox Vek2DTextGP::GetBox() const {
  float width = static_cast<float>(GetWidth(text_, height_));
  // The alignment values 0, 1 and 2 shift by none, half or all of the size. A text 10 wide and 4
  // high, centred and hung from its top line, starts at -5, -4 before it is turned.
  float left = -width * static_cast<float>(horizontal_) / 2,
        low = -height_ * static_cast<float>(vertical_) / 2;
  Vek3x3Matrix placement = Vek3x3Matrix::Placement(1, angle_, position_[0], position_[1]);
  Vek2DBoundingBox box;
  for (float x : {left, left + width})
    for (float y : {low, low + height_}) {
      float cornerX = x, cornerY = y;
      placement.Apply(cornerX, cornerY);
      box.AddPoint(cornerX, cornerY);
    }
  return box;
}

// ---- In space ----

void Vek3DBoundingGP::GetTessellation(int& allocated, float*& vertices, int& vertexLength, float*& normals,
                                      int& normalLength, int*& triangles, int& triangleCount, int*& strips,
                                      int& stripCount, int*& stripSizes, int*& fans, int& fanCount,
                                      int*& fanSizes) const {
  vertices = normals = nullptr;
  triangles = strips = stripSizes = fans = fanSizes = nullptr;
  allocated = vertexLength = normalLength = triangleCount = stripCount = fanCount = 0;
}

void Vek3DBoundingGP::Clear(int& allocated, float*& vertices, int& vertexLength, float*& normals,
                            int& normalLength, int*& triangles, int& triangleCount, int*& strips,
                            int& stripCount, int*& stripSizes, int*& fans, int& fanCount,
                            int*& fanSizes) const {
  // Only arrays made for the caller are deleted. Otherwise they belong to the primitive, and just
  // the caller's variables are reset.
  if (allocated) {
    delete[] vertices;
    delete[] normals;
    for (int* indices : {triangles, strips, stripSizes, fans, fanSizes}) delete[] indices;
  }
  // Named with its class to avoid the virtual call: the override of a face would fill the
  // variables again instead of emptying them.
  Vek3DBoundingGP::GetTessellation(allocated, vertices, vertexLength, normals, normalLength, triangles,
                                   triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes);
}

void Vek3DFaceGP::Draw(VekRender& render) {
  render.Draw3DFace(*this);
}
void Vek3DLineGP::Draw(VekRender& render) {
  render.Draw3DLine(*this);
}
void Vek3DMarkerGP::Draw(VekRender& render) {
  render.Draw3DMarker(*this);
}

// Pointers lead straight into the mesh and hold only as long as the primitive. Triangles are
// counted in threes of indices, strips and fans by their number of sizes.
void Vek3DFaceGP::GetTessellation(int& allocated, float*& vertices, int& vertexLength, float*& normals,
                                  int& normalLength, int*& triangles, int& triangleCount, int*& strips,
                                  int& stripCount, int*& stripSizes, int*& fans, int& fanCount,
                                  int*& fanSizes) const {
  // The arrays stay ours, and readers leave them as they are.
  auto hand = [](auto& array, auto*& out) {
    out = const_cast<std::remove_reference_t<decltype(out)>>(array.data());
    return static_cast<int>(array.size());
  };
  allocated = 0;
  vertexLength = hand(mesh_.vertices, vertices);
  normalLength = hand(mesh_.normals, normals);
  triangleCount = hand(mesh_.triangles, triangles) / 3;
  hand(mesh_.strips, strips);
  stripCount = hand(mesh_.stripSizes, stripSizes);
  hand(mesh_.fans, fans);
  fanCount = hand(mesh_.fanSizes, fanSizes);
}

void Vek3DFaceGP::GetVertices(const float*& xyz, int& count) const {
  xyz = mesh_.vertices.data();
  count = static_cast<int>(mesh_.vertices.size()) / 3;
}

bool VekFaceMesh::IsSound() const {
  // Offsets count floats, so they are multiples of 3 with room for three floats: 12 floats allow
  // 0, 3, 6 and 9.
  auto inside = [&](const std::vector<int>& offsets) {
    return std::all_of(offsets.begin(), offsets.end(), [&](int offset) {
      return offset >= 0 && offset % 3 == 0 && std::size_t(offset) + 3 <= vertices.size();
    });
  };
  // Takes each size off what is left instead of summing up, so large sizes cannot overflow. In the
  // end nothing may be left over.
  auto adds = [](const std::vector<int>& sizes, std::size_t all) {
    for (int size : sizes) {
      if (size < 0 || std::size_t(size) > all) return false;
      all -= size;
    }
    return all == 0;
  };
  // Normals may be missing, one for all, or one per vertex.
  return triangles.size() % 3 == 0 && inside(triangles) && inside(strips) && inside(fans) &&
         adds(stripSizes, strips.size()) && adds(fanSizes, fans.size()) &&
         (normals.size() <= 3 || normals.size() == vertices.size());
}

// Needs a sound mesh, since the sizes steer the pointers unchecked. The indices 0, 3, 6, 9 give 0
// 3 6 and 0 6 9 as a fan, but 0 3 6 and 3 9 6 as a strip. Sizes below 3 add no triangle, yet their
// indices are passed over.
std::vector<int> VekFaceMesh::ListTriangles() const {
  std::vector<int> result = triangles;
  auto add = [&](int a, int b, int c) {
    for (int corner : {a, b, c}) result.push_back(corner);
  };
  const int* v = fans.data();
  for (int size : fanSizes) {
    for (int i = 2; i < size; ++i) add(v[0], v[i - 1], v[i]);
    v += size;
  }
  v = strips.data();
  for (int size : stripSizes) {
    // Every second triangle of a strip runs the other way.
    for (int i = 2; i < size; ++i) add(v[i - 2], v[i % 2 ? i : i - 1], v[i % 2 ? i - 1 : i]);
    v += size;
  }
  return result;
}

// The direction isn't normalised: its own length multiplies the given one. From the origin along
// 0, 0, 2 with length 5 the tip lies at 0, 0, 10.
Vek3DArrowGP::Vek3DArrowGP(const float origin[3], const float direction[3], int length, int head, int)
    : head_(head) {
  for (int i = 0; i < 3; ++i) {
    ends_[i] = origin[i];
    ends_[3 + i] = origin[i] + direction[i] * static_cast<float>(length);
  }
}
