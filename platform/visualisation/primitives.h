// Boxes, the 2D placement, and graphic primitives: what representations are made of.
//
// Points of 2D primitives are packed x, y in single precision. Angles are in radians, counter-clockwise; an
// end angle below the start means one turn more.
#pragma once

#include <algorithm>
#include <limits>
#include <vector>

#include "platform/math/transformations.h"
#include "platform/visualisation/properties.h"

class VekRender;

// ---- Placement and extent ----

// Places a 2D representation, in single precision. `A * B` applies A first.
class Vek3x3Matrix {
 public:
  Vek3x3Matrix() = default;
  explicit Vek3x3Matrix(const float translation[2]) : x_(translation[0]), y_(translation[1]) {}
  Vek3x3Matrix(float xScale, float yScale, const float origin[2])
      : a_(xScale), d_(yScale), x_(origin[0]), y_(origin[1]) {}
  // Scales, then turns, then moves: as a view lies on its sheet.
  static Vek3x3Matrix Placement(double scale, double angle, double x, double y) {
    Vek3x3Matrix m;
    m.a_ = m.d_ = static_cast<float>(scale * std::cos(angle));
    m.b_ = static_cast<float>(scale * std::sin(angle));
    m.c_ = -m.b_;
    m.x_ = static_cast<float>(x);
    m.y_ = static_cast<float>(y);
    return m;
  }

  bool IsIdentity() const { return *this == Vek3x3Matrix(); }
  bool operator==(const Vek3x3Matrix&) const = default;
  void Apply(float& x, float& y) const {
    float oldX = x;
    x = a_ * oldX + c_ * y + x_;
    y = b_ * oldX + d_ * y + y_;
  }
  Vek3x3Matrix operator*(const Vek3x3Matrix& next) const {
    Vek3x3Matrix m;
    m.a_ = next.a_ * a_ + next.c_ * b_;
    m.b_ = next.b_ * a_ + next.d_ * b_;
    m.c_ = next.a_ * c_ + next.c_ * d_;
    m.d_ = next.b_ * c_ + next.d_ * d_;
    m.x_ = x_;
    m.y_ = y_;
    next.Apply(m.x_, m.y_);
    return m;
  }
  // The identity when there is none.
  Vek3x3Matrix Inverse() const {
    Vek3x3Matrix m;
    float determinant = a_ * d_ - b_ * c_;
    if (determinant == 0) return m;
    m.a_ = d_ / determinant;
    m.b_ = -b_ / determinant;
    m.c_ = -c_ / determinant;
    m.d_ = a_ / determinant;
    float x = -x_, y = -y_;
    m.Apply(x, y);
    m.x_ = x;
    m.y_ = y;
    return m;
  }

  // Images of the two axes, and of the origin.
  void GetComponents(float xAxis[2], float yAxis[2], float origin[2]) const {
    xAxis[0] = a_;
    xAxis[1] = b_;
    yAxis[0] = c_;
    yAxis[1] = d_;
    origin[0] = x_;
    origin[1] = y_;
  }
  void SetComponents(const float xAxis[2], const float yAxis[2], const float origin[2]) {
    a_ = xAxis[0];
    b_ = xAxis[1];
    c_ = yAxis[0];
    d_ = yAxis[1];
    x_ = origin[0];
    y_ = origin[1];
  }
  // Length of the first axis's image.
  double GetScale() const { return std::hypot(a_, b_); }
  double GetAngle() const { return std::atan2(b_, a_); }
  bool IsMirrored() const { return a_ * d_ - b_ * c_ < 0; }

 private:
  float a_ = 1, b_ = 0, c_ = 0, d_ = 1, x_ = 0, y_ = 0;
};

class Vek2DBoundingBox {
 public:
  Vek2DBoundingBox() = default;
  Vek2DBoundingBox(const float a[2], const float b[2]) {
    AddPoint(a[0], a[1]);
    AddPoint(b[0], b[1]);
  }

  void AddPoint(float x, float y) {
    low_[0] = std::min(low_[0], x);
    high_[0] = std::max(high_[0], x);
    low_[1] = std::min(low_[1], y);
    high_[1] = std::max(high_[1], y);
  }
  void Add(const Vek2DBoundingBox& box) {
    if (box.IsEmpty()) return;
    AddPoint(box.low_[0], box.low_[1]);
    AddPoint(box.high_[0], box.high_[1]);
  }
  bool IsEmpty() const { return !(low_[0] <= high_[0]); }
  bool IsInfinite() const {
    return !IsEmpty() && !(std::isfinite(high_[0] - low_[0]) && std::isfinite(high_[1] - low_[1]));
  }
  void SetEmpty() { *this = {}; }
  // Meaningless while the box is empty.
  void GetCorners(float low[2], float high[2]) const {
    std::copy_n(low_, 2, low);
    std::copy_n(high_, 2, high);
  }
  void GetCenter(float center[2]) const {
    for (int i = 0; i < 2; ++i) center[i] = low_[i] / 2 + high_[i] / 2;
  }

 private:
  static constexpr float kMax = std::numeric_limits<float>::infinity();
  float low_[2] = {kMax, kMax}, high_[2] = {-kMax, -kMax};
};

class Vek3DBoundingSphere {
 public:
  Vek3DBoundingSphere() = default;  // no sphere
  Vek3DBoundingSphere(const VekMathPoint& center, float radius, float pixelSize = 0)
      : center_(center), radius_(radius), pixelSize_(pixelSize) {}

  bool IsValid() const { return radius_ >= 0; }
  const VekMathPoint& GetCenter() const { return center_; }
  float GetRadius() const { return radius_; }
  // Of what keeps its size on the screen, such as a symbol; 0 for all else.
  float GetPixelSize() const { return pixelSize_; }

 private:
  VekMathPoint center_;
  float radius_ = -1, pixelSize_ = 0;
};

// ---- Primitives ----

// A primitive is counted, and may lie in several representations. A new one has no reference yet.
class VekGraphicPrimitive : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekGraphicPrimitive)
 public:
  // Identifier of the 3D element behind it; kept with the representation.
  unsigned GetTag() const { return tag_; }
  void SetTag(unsigned tag) { tag_ = tag; }

  // Hands itself to the operation of the render that draws its kind.
  virtual void Draw(VekRender& render);
  virtual Vek2DBoundingBox GetBox() const { return {}; }

 private:
  unsigned tag_ = 0;
};
VEK_HANDLES(VekGraphicPrimitive);

// Points joined by lines.
class Vek2DLineGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DLineGP, VekGraphicPrimitive)
 public:
  enum LineKind { kSegments = 0, kOpen = 1, kClosed = 2 };
  Vek2DLineGP(const float* xy, int count, int = 1, int kind = kSegments)
      : xy_(xy, xy + 2 * std::max(count, 0)), kind_(kind) {}

  // Valid as long as the primitive.
  void GetPoints(const float*& xy, int& count) const {
    xy = xy_.data();
    count = static_cast<int>(xy_.size()) / 2;
  }
  int GetLineKind() const { return kind_; }
  void SetPolyline(int polyline) { polyline_ = polyline; }
  int IsPolyline() const { return polyline_; }
  Vek2DBoundingBox GetBox() const override;

 private:
  std::vector<float> xy_;
  int kind_, polyline_ = 0;
};

class Vek2DPolylineGP : public Vek2DLineGP {
  VEK_COMPONENT(Vek2DPolylineGP, Vek2DLineGP)
 public:
  Vek2DPolylineGP(const float* xy, int count, int = 1) : Vek2DLineGP(xy, count, 1, kOpen) {}
};

// A smooth curve of cubic arcs. Whoever knows only lines meets it as an open one, close enough for the eye.
class Vek2DCurveGP : public Vek2DLineGP {
  VEK_COMPONENT(Vek2DCurveGP, Vek2DLineGP)
 public:
  // Start, then two control points and the end of each arc.
  Vek2DCurveGP(const float* controls, int arcs);
  // 3 * arcs + 1 points.
  void GetControls(const float*& xy, int& arcs) const {
    xy = controls_.data();
    arcs = static_cast<int>(controls_.size()) / 6;
  }

 private:
  Vek2DCurveGP(const float* controls, int arcs, const std::vector<float>& points);
  std::vector<float> controls_;
};

class Vek2DMarkerGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DMarkerGP, VekGraphicPrimitive)
 public:
  Vek2DMarkerGP(const float* xy, int count, VekSymbolType symbol)
      : xy_(xy, xy + 2 * std::max(count, 0)), symbol_(symbol) {}
  void GetPoints(const float*& xy, int& count) const {
    xy = xy_.data();
    count = static_cast<int>(xy_.size()) / 2;
  }
  VekSymbolType GetSymbolType() const { return symbol_; }
  Vek2DBoundingBox GetBox() const override;

 private:
  std::vector<float> xy_;
  VekSymbolType symbol_;
};

// How far an arc turns from its start to its end: at most once around.
double VekGetSweep(double start, double end);

class Vek2DArcCircleGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DArcCircleGP, VekGraphicPrimitive)
 public:
  Vek2DArcCircleGP(const float center[2], float radius, float start, float end, int first = 0, int = 0)
      : center_{center[0], center[1]}, radius_(radius), start_(start), end_(end), first_(first) {}
  void GetCenter(float center[2]) const { std::copy_n(center_, 2, center); }
  float GetRadius() const { return radius_; }
  float GetStartAngle() const { return start_; }
  float GetEndAngle() const { return end_; }
  int GetFirstInteger() const { return first_; }
  Vek2DBoundingBox GetBox() const override;

 private:
  float center_[2], radius_, start_, end_;
  int first_;
};

class Vek2DArcEllipseGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DArcEllipseGP, VekGraphicPrimitive)
 public:
  // The axis angle is that of the larger radius. Start and end are parameters: cos t goes along this axis,
  // sin t across it.
  Vek2DArcEllipseGP(const float center[2], float radius1, float radius2, float start, float end,
                    float axisAngle, int = 0, int = 0)
      : center_{center[0], center[1]},
        radius1_(radius1),
        radius2_(radius2),
        start_(start),
        end_(end),
        axisAngle_(axisAngle) {}
  void GetCenter(float center[2]) const { std::copy_n(center_, 2, center); }
  float GetFirstRadius() const { return radius1_; }
  float GetSecondRadius() const { return radius2_; }
  float GetStartAngle() const { return start_; }
  float GetEndAngle() const { return end_; }
  float GetAxisAngle() const { return axisAngle_; }
  Vek2DBoundingBox GetBox() const override;

 private:
  float center_[2], radius1_, radius2_, start_, end_, axisAngle_;
};

class Vek2DRectangleGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DRectangleGP, VekGraphicPrimitive)
 public:
  enum Type { kFilled = 1, kFrame = 2 };
  Vek2DRectangleGP(const float a[2], const float b[2], int type) : box_(a, b), type_(type) {}
  int GetType() const { return type_; }
  Vek2DBoundingBox GetBox() const override { return box_; }

 private:
  Vek2DBoundingBox box_;
  int type_;
};

// An area with holes, filled evenly. Loops close themselves; a point inside an odd number of them is filled.
class Vek2DAreaGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DAreaGP, VekGraphicPrimitive)
 public:
  // The points of all loops one after another.
  Vek2DAreaGP(const float* xy, const int* pointsOfLoop, int loops);
  void GetLoops(const float*& xy, const int*& pointsOfLoop, int& loops) const {
    xy = xy_.data();
    pointsOfLoop = loops_.data();
    loops = static_cast<int>(loops_.size());
  }
  // Parallel lines that fill the area, as separate segments. The lines pass at the pitch from each other,
  // one of them at the offset from the origin, so that areas side by side are hatched alike.
  // Null when no line meets the area, or the pitch is no length.
  Vek2DLineGP* CreateHatching(double angle, double pitch, double offset = 0) const;
  Vek2DBoundingBox GetBox() const override;

 private:
  std::vector<float> xy_;
  std::vector<int> loops_;
};

// One line of text.
class Vek2DTextGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek2DTextGP, VekGraphicPrimitive)
 public:
  enum Horizontal { kLeft = 0, kMiddle = 1, kRight = 2 };
  enum Vertical { kBaseLine = 0, kCenterLine = 1, kTopLine = 2 };
  // The height is that of capitals.
  Vek2DTextGP(const float position[2], const VekUnicodeString& text, float height, float angle = 0,
              int horizontal = kLeft, int vertical = kBaseLine)
      : position_{position[0], position[1]},
        text_(text),
        height_(height),
        angle_(angle),
        horizontal_(horizontal),
        vertical_(vertical) {}
  void GetPosition(float position[2]) const { std::copy_n(position_, 2, position); }
  const VekUnicodeString& GetText() const { return text_; }
  float GetHeight() const { return height_; }
  float GetAngle() const { return angle_; }
  int GetHorizontal() const { return horizontal_; }
  int GetVertical() const { return vertical_; }
  // Width of the text as it is drawn, in the unit of its height.
  static double GetWidth(const VekUnicodeString& text, double height);
  Vek2DBoundingBox GetBox() const override;

 private:
  float position_[2];
  VekUnicodeString text_;
  float height_, angle_;
  int horizontal_, vertical_;
};

// ---- Primitives in space ----

// Base of all 3D primitives. Those without faces answer no triangles.
class Vek3DBoundingGP : public VekGraphicPrimitive {
  VEK_COMPONENT(Vek3DBoundingGP, VekGraphicPrimitive)
 public:
  // Lengths count floats; three normals' floats are one normal for all. An index is the offset of a vertex in
  // the float array. Faces turn counter-clockwise seen from outside. When `allocated` is set the caller hands
  // all of it to Clear, otherwise the arrays are the primitive's.
  virtual void GetTessellation(int& allocated, float*& vertices, int& vertexLength, float*& normals,
                               int& normalLength, int*& triangles, int& triangleCount, int*& strips,
                               int& stripCount, int*& stripSizes, int*& fans, int& fanCount,
                               int*& fanSizes) const;
  void Clear(int& allocated, float*& vertices, int& vertexLength, float*& normals, int& normalLength,
             int*& triangles, int& triangleCount, int*& strips, int& stripCount, int*& stripSizes, int*& fans,
             int& fanCount, int*& fanSizes) const;
  // Every point that counts for the extent, three floats each.
  virtual void GetVertices(const float*& xyz, int& count) const {
    xyz = nullptr;
    count = 0;
  }
};
VEK_HANDLES(Vek3DBoundingGP);

// What a face is made of. Indices are offsets into the vertices; sizes count the indices of each strip or
// fan.
struct VekFaceMesh {
  std::vector<float> vertices, normals;
  std::vector<int> triangles, strips, stripSizes, fans, fanSizes;
  bool hasExactNormals = false;  // those of the surface: triangles tell them only roughly
  // All indices lead to vertices: readers follow them without looking.
  bool IsSound() const;
  // The offsets of the three corners of each triangle, strips and fans taken apart.
  std::vector<int> ListTriangles() const;
};

class Vek3DFaceGP : public Vek3DBoundingGP {
  VEK_COMPONENT(Vek3DFaceGP, Vek3DBoundingGP)
 public:
  explicit Vek3DFaceGP(VekFaceMesh mesh) : mesh_(std::move(mesh)) {}
  const VekFaceMesh& GetMesh() const { return mesh_; }
  void Draw(VekRender& render) override;
  void GetTessellation(int& allocated, float*& vertices, int& vertexLength, float*& normals,
                       int& normalLength, int*& triangles, int& triangleCount, int*& strips, int& stripCount,
                       int*& stripSizes, int*& fans, int& fanCount, int*& fanSizes) const override;
  void GetVertices(const float*& xyz, int& count) const override;
  std::vector<int> ListTriangles() const { return mesh_.ListTriangles(); }

 private:
  VekFaceMesh mesh_;
};

class Vek3DLineGP : public Vek3DBoundingGP {
  VEK_COMPONENT(Vek3DLineGP, Vek3DBoundingGP)
 public:
  // What somebody knows of the faces beside an edge. Triangles tell it only roughly. Where both are curved
  // alike as well, nobody sees the edge on the part.
  enum Bend { kUnknown, kSharp, kSmooth, kSeamless };
  Vek3DLineGP(const float* xyz, int count, int = 1, int = 0) : xyz_(xyz, xyz + 3 * std::max(count, 0)) {}
  void GetPoints(const float*& xyz, int& count) const { GetVertices(xyz, count); }
  void SetBend(Bend bend) { bend_ = bend; }
  Bend GetBend() const { return bend_; }
  void Draw(VekRender& render) override;
  void GetVertices(const float*& xyz, int& count) const override {
    xyz = xyz_.data();
    count = static_cast<int>(xyz_.size()) / 3;
  }

 private:
  std::vector<float> xyz_;
  Bend bend_ = kUnknown;
};
using VekViz3DLine = Vek3DLineGP;

class Vek3DMarkerGP : public Vek3DBoundingGP {
  VEK_COMPONENT(Vek3DMarkerGP, Vek3DBoundingGP)
 public:
  Vek3DMarkerGP(const float* xyz, int count, VekSymbolType symbol)
      : xyz_(xyz, xyz + 3 * std::max(count, 0)), symbol_(symbol) {}
  void GetPoints(const float*& xyz, int& count) const { GetVertices(xyz, count); }
  VekSymbolType GetSymbolType() const { return symbol_; }
  void Draw(VekRender& render) override;
  void GetVertices(const float*& xyz, int& count) const override {
    xyz = xyz_.data();
    count = static_cast<int>(xyz_.size()) / 3;
  }

 private:
  std::vector<float> xyz_;
  VekSymbolType symbol_;
};
using VekViz3DMarker = Vek3DMarkerGP;

class Vek3DAnnotationTextGP : public Vek3DBoundingGP {
  VEK_COMPONENT(Vek3DAnnotationTextGP, Vek3DBoundingGP)
 public:
  Vek3DAnnotationTextGP(const float position[3], const VekUnicodeString& text, int anchor, float = 0, int = 0,
                        int = 0)
      : position_{position[0], position[1], position[2]}, text_(text), anchor_(anchor) {}
  const VekUnicodeString& GetText() const { return text_; }
  int GetAnchor() const { return anchor_; }
  void GetVertices(const float*& xyz, int& count) const override {
    xyz = position_;
    count = 1;
  }

 private:
  float position_[3];
  VekUnicodeString text_;
  int anchor_;
};

class Vek3DArrowGP : public Vek3DBoundingGP {
  VEK_COMPONENT(Vek3DArrowGP, Vek3DBoundingGP)
 public:
  Vek3DArrowGP(const float origin[3], const float direction[3], int length, int head, int = 0);
  int GetHead() const { return head_; }
  // Tail and tip.
  void GetVertices(const float*& xyz, int& count) const override {
    xyz = ends_;
    count = 2;
  }

 private:
  float ends_[6];
  int head_;
};
