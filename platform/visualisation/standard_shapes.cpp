// What the modelers' own objects look like: curves of a view's plane, elements of sketches, bodies and faces.
#include <functional>

#include "platform/features/fields.h"
#include "platform/geometry/tessellation.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/elements.h"
#include "platform/visualisation/objects.h"

// ---- Curves of a view's plane ----

namespace {

// Builds the pictures of geometry: flat curves become lines, arcs or fitted cubic curves, while
// bodies and faces become tessellated primitives in one representation. Three extension classes
// are the entrances, each with a BuildRep that returns null when there is nothing to show. Curves
// with an exact counterpart among the primitives are translated directly, and ArcFitter takes the
// rest by sampling points and derivatives. Geometry is computed in double precision and narrowed
// to single only when it is handed to a primitive.
void Narrow(const VekSurParam& point, float xy[2]) {
  xy[0] = static_cast<float>(point.GetU());
  xy[1] = static_cast<float>(point.GetV());
}

// A point of a curve and the derivative there.
struct Sample {
  double parameter;
  VekMathPoint2D point;
  // The derivative by the parameter, with its length. A unit vector would not do, as Fit
  // multiplies it by a step of the parameter.
  VekMathVector2D tangent;
};

// Cubic arcs with the curve's ends and tangents, halved until they lie on it.
class ArcFitter {
 public:
  explicit ArcFitter(std::function<Sample(double parameter)> at) : at_(std::move(at)) {}

  // For one call per fitter: the control points gather in a member that is not cleared. The start
  // is added once here, and each arc then adds only its three further points.
  VekRep* Fit(double from, double to) {
    constexpr int kPieces = 4;  // a first arc over the whole curve might agree by chance
    Sample last = at_(from);
    Add(last.point);
    for (int i = 1; i <= kPieces; ++i) {
      Sample next = at_(from + (to - from) * i / kPieces);
      Fit(last, next, 0);
      last = next;
    }
    // With n arcs there are 6n + 2 floats, and the integer division drops the start: four arcs
    // give 26 / 6 = 4.
    return Vek2DLineRep::CreateRep(
        new Vek2DCurveGP(controls_.data(), static_cast<int>(controls_.size()) / 6));
  }

 private:
  void Fit(const Sample& a, const Sample& b, int depth) {
    constexpr double kTolerance = 0.001;
    // Bounds the work at kinks, where halving may not help: at most 4 * 1024 = 4096 arcs for a
    // curve.
    constexpr int kMaxDepth = 10;
    double third = (b.parameter - a.parameter) / 3;
    // A cubic arc leaves its end with three times the way to the next control point, hence a third
    // of the step. Over parameters 0 to 3, a start (0, 0) with tangent (2, 0) gives p = (2, 0).
    VekMathPoint2D p = a.point + a.tangent * third, q = b.point - b.tangent * third;
    Sample middle = at_((a.parameter + b.parameter) / 2);
    VekMathVector2D toStart = a.point - middle.point, toP = p - middle.point, toQ = q - middle.point,
                    toEnd = b.point - middle.point;
    // The middle of a cubic arc is (a + 3p + 3q + b) / 8. The weights add up to 8, so measuring
    // from the curve's middle gives the gap at once. Points (0, 0), (1, 1), (2, 1), (3, 0) meet at
    // (1.5, 0.75); if the curve is at (1.5, 0.8), the gap is 0.05 and the arc is halved.
    VekMathVector2D error = (toStart + toP * 3 + toQ * 3 + toEnd) * 0.125;
    if (error.Norm() > kTolerance && depth < kMaxDepth) {
      // The first half goes first, since the points are appended in the order of the curve.
      Fit(a, middle, depth + 1);
      Fit(middle, b, depth + 1);
    } else {
      // The start of this arc is already the last point in the list.
      Add(p);
      Add(q);
      Add(b.point);
    }
  }

  void Add(const VekMathPoint2D& point) {
    controls_.push_back(static_cast<float>(point.GetX()));
    controls_.push_back(static_cast<float>(point.GetY()));
  }

  std::function<Sample(double)> at_;
  std::vector<float> controls_;
};

VekRep* ShowEllipse(VekPEllipse& ellipse) {
  double major = ellipse.GetMajorRadius(), minor = ellipse.GetMinorRadius(),
         axis = ellipse.GetMajorAxisAngle();
  VekCrvLimits limits;
  ellipse.GetLimits(limits);
  // Turns the arm into the ellipse's own axes and divides by the radii, which gives the angle of
  // the parametric form, not the direction seen from the center. With radii 2 and 1 and no turn of
  // the axis, the point (1.414, 0.707) has 45 degrees, though it is seen at about 27.
  auto angleAt = [&](double ratio) {
    VekSurParam point;
    ellipse.EvalOnSurface(limits.GetParam(ratio), &point);
    VekMathVector2D arm = point - ellipse.GetCenter();
    double along = arm.GetX() * std::cos(axis) + arm.GetY() * std::sin(axis);
    double across = arm.GetY() * std::cos(axis) - arm.GetX() * std::sin(axis);
    return std::atan2(across / minor, along / major);
  };
  double start = angleAt(0), end = angleAt(1), quarter = angleAt(0.25);
  // A quarter of the way along, a full turn has gone 90 degrees one way, or 270 when measured
  // against its direction; above 180 the ends are exchanged.
  if (VekGetSweep(start, quarter) > VekPI) std::swap(start, end);  // it runs clockwise
  // Where both ends meet it is a full turn, on whichever side of the start rounding has put the end.
  constexpr double kSmallestSweep = 1e-6;
  double sweep = VekGetSweep(start, end);
  if (sweep < kSmallestSweep || sweep > 2 * VekPI - kSmallestSweep) sweep = 2 * VekPI;
  // Counted on from the start, so that the end is the greater even across the jump of atan2: from
  // 3.0 to -3.0 the sweep is 0.283 and the end becomes 3.283.
  end = start + sweep;
  float center[2];
  Narrow(ellipse.GetCenter(), center);
  return new Vek2DPrimitiveRep(new Vek2DArcEllipseGP(center, static_cast<float>(major),
                                                     static_cast<float>(minor), static_cast<float>(start),
                                                     static_cast<float>(end), static_cast<float>(axis)));
}

// The curve must not be null; both callers test that. Lines, circles and ellipses are taken first
// because they have exact primitives, and only the others are fitted.
VekRep* ShowCurve(VekPCurve* curve) {
  float a[2], b[2];
  if (auto* line = dynamic_cast<VekPLine*>(curve)) {
    Narrow(line->GetStart(), a);
    Narrow(line->GetEnd(), b);
    return Vek2DLineRep::CreateRep(a, b);
  }
  if (auto* circle = dynamic_cast<VekPCircle*>(curve)) {
    Narrow(circle->GetCenter(), a);
    return Vek2DArcCircleRep::CreateRep(a, static_cast<float>(circle->GetRadius()),
                                        static_cast<float>(circle->GetStartAngle()),
                                        static_cast<float>(circle->GetEndAngle()));
  }
  if (auto* ellipse = dynamic_cast<VekPEllipse*>(curve)) return ShowEllipse(*ellipse);
  VekCrvLimits limits;
  curve->GetLimits(limits);
  // The lambda refers to the local curve. That holds because the fitter is a temporary that has
  // finished its work when the statement ends.
  return ArcFitter([&](double parameter) {
           VekSurParam point;
           VekMathVector2D tangent;
           curve->EvalOnSurface(parameter, &point, &tangent);
           return Sample{parameter, point, tangent};
         })
      .Fit(limits.GetStart(), limits.GetEnd());
}

}  // namespace

class VekCurveShape : public VekExtIVisu {
  VEK_COMPONENT(VekCurveShape, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    const VekPCurve_var curve = GetImpl(0);
    return curve ? ShowCurve(curve) : nullptr;
  }
};
VEK_EXTENSION(VekCurveShape, VekDataExtension, "VekPCurve")
VEK_ANSWERS(VekCurveShape, VekI2DGeoVisu)

// ---- Elements of sketches ----

// Points and curves alike; a parameter of theirs is a length.
class VekSketchElementShape : public VekExtFeatureVisu {
  VEK_COMPONENT(VekSketchElementShape, VekExtFeatureVisu)
 public:
  // Asks from the particular to the general: point, free curve, line, polyline, circle, then any
  // curve that can be evaluated. The order matters, as the last branch would accept shapes that
  // have a simpler primitive.
  VekRep* BuildRep() override {
    if (VekI2DPoint_var point = GetImpl(0)) {
      double x = 0, y = 0;
      return SUCCEEDED(point->GetCoordinates(x, y)) ? Vek2DPointRep::CreateRep(x, y) : nullptr;
    }
    const VekHandle<VekESketchFreeCurve> free = GetImpl(0);
    // A free curve that yields no curve is not given up; it goes on to the general questions
    // below.
    if (const VekPCurve_var drawn = free ? free->GetCurve() : VekPCurve_var()) return ShowCurve(drawn);
    VekI2DCurve_var curve = GetImpl(0);
    double start[2], end[2], from = 0, to = 0;
    if (!curve || FAILED(curve->GetEndPoints(start, end)) || FAILED(curve->GetParamRange(&from, &to)))
      return nullptr;
    if (VekI2DLine_var line = curve) {
      const float xy[] = {static_cast<float>(start[0]), static_cast<float>(start[1]),
                          static_cast<float>(end[0]), static_cast<float>(end[1])};
      return Vek2DLineRep::CreateRep(xy, xy + 2);
    }
    if (VekISpecObject_var(GetImpl(0))->IsSubTypeOf(kSketchPolyline)) {
      const VekRawColldouble corners = VekFields(GetImpl(0)).GetDoubles(kCoordinates);
      const std::vector<float> xy(corners.begin(), corners.end());
      const int count = static_cast<int>(xy.size()) / 2;
      // Closed means that the first and last corners are equal as floats. Five corners of which
      // the last repeats the first become a polygon of 4; with three, only two different corners
      // would remain, so they stay a line. The count is tested first, which keeps the iterators
      // within the list.
      const bool isClosed = count > 3 && std::equal(xy.begin(), xy.begin() + 2, xy.end() - 2);
      if (isClosed) return Vek2DPolygonRep::CreateRep(xy.data(), count - 1, 1);
      return Vek2DLineRep::CreateRep(xy.data(), count);
    }
    double center[2], radius = 0;
    VekI2DCircle_var circle = curve;
    // A radius of 0 would be divided by below, so such a circle goes on to the general branch.
    if (circle && SUCCEEDED(circle->GetCenterAndRadius(center, &radius)) && radius != 0) {
      const float middle[] = {static_cast<float>(center[0]), static_cast<float>(center[1])};
      double angle = std::atan2(start[1] - center[1], start[0] - center[0]);
      // As the parameter is a length, dividing by the radius gives the angle: a range from 0 to 3
      // with radius 2 sweeps 1.5 radians. The absolute values take care of a negative radius and
      // of a range that runs backwards.
      return Vek2DArcCircleRep::CreateRep(middle, static_cast<float>(std::abs(radius)),
                                          static_cast<float>(angle),
                                          static_cast<float>(angle + std::abs((to - from) / radius)));
    }
    IDMCurve2D_var shape = curve;
    if (!shape) return nullptr;
    return ArcFitter([&](double parameter) {
             double point[2] = {}, tangent[2] = {};
             shape->EvalPoints(1, &parameter, point);
             shape->EvalTangents(1, &parameter, tangent);
             return Sample{parameter, {point[0], point[1]}, {tangent[0], tangent[1]}};
           })
        .Fit(from, to);
  }
};
// The extension is declared for VekFeature; this narrows it to those objects that answer
// VekI2DWFGeometry.
static int IsSketchElement(VekBaseUnknown* object) {
  return VekI2DWFGeometry_var(object) ? 1 : 0;
}
VEK_EXTENSION(VekSketchElementShape, VekDataExtension, "VekFeature")
VEK_ANSWERS(VekSketchElementShape, VekI2DGeoVisu)
VEK_PRECONDITION(VekSketchElementShape, IsSketchElement)

// ---- Bodies and faces ----

// Fine enough for a picture that fills a large sheet, and in large parts for their details. Huge ones would
// fill the memory: they are not as fine.
double VekGetSagOfShapes(double size) {
  constexpr double kFinest = 1e-6, kOfDetails = 0.1;
  return std::clamp(size / 5000, kFinest, std::max(kOfDetails, size / 20000));
}

// Faces, then edges, then lone points; the tag of each primitive is that of its cell. What lies far from the
// origin is told from near by, and stands in a group that moves it to its place.
class VekBodyShape : public VekExtIVisu {
  VEK_COMPONENT(VekBodyShape, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    VekGeometry_var geometry = GetImpl(0);
    if (!geometry) return nullptr;
    const VekMathBox box = FindBox(geometry);
    // Chosen before the tessellation, which needs it, and used again at the end to move the result
    // back. Both places must get the same point.
    const VekMathPoint origin = VekChooseOrigin(box);
    VekTessellation tessellation =
        VekTessellate(geometry, VekGetSagOfShapes(box.IsEmpty() ? 1 : box.GetDiagonal()), origin);
    VekSurfacicRep* rep = VekSurfacicRep::CreateRep();
    MarkKind(*rep, *geometry);
    VekGraphicAttributeSet faces, edges;
    faces.SetColor(210, 210, 220);
    edges.SetColor(0, 0, 0);
    for (VekTessellation::Face& face : tessellation.faces) {
      if (face.triangles.empty()) continue;
      // The primitive wants the place of a corner's first number, not the number of the vertex:
      // vertex 2 begins at 6. The list is changed in place, so this may happen only once for a
      // face.
      for (int& corner : face.triangles) corner *= 3;
      Add(*rep, *face.face,
          new Vek3DFaceGP(
              {face.vertices, face.normals, face.triangles, {}, {}, {}, {}, face.hasExactNormals}),
          faces);
    }
    for (const VekTessellation::Edge& edge : tessellation.edges) {
      auto* line = new Vek3DLineGP(edge.points.data(), static_cast<int>(edge.points.size()) / 3);
      line->SetBend(edge.isSmooth ? Vek3DLineGP::kSmooth : Vek3DLineGP::kSharp);
      // Comes after the other call so that it wins: a seamless edge is marked so whether or not it
      // is smooth.
      if (edge.isSeamless) line->SetBend(Vek3DLineGP::kSeamless);
      Add(*rep, *edge.edge, line, edges);
    }
    constexpr VekSymbolType kCross = 1;
    for (const VekTessellation::Point& point : tessellation.points)
      Add(*rep, *point.vertex, new Vek3DMarkerGP(point.place.data(), 1, kCross), edges);
    // A representation without primitives is destroyed here, as nobody else holds it yet, and the
    // object then has no picture.
    if (rep->GetSize()) return MoveTo(origin, rep);
    rep->Destroy();
    return nullptr;
  }
  VekRep* GiveRep() override { return GetRep(); }

 private:
  static void Add(VekSurfacicRep& rep, VekGeometry& cell, Vek3DBoundingGP* primitive,
                  const VekGraphicAttributeSet& attributes) {
    primitive->SetTag(cell.GetPersistentTag());
    rep.AddGP(primitive, attributes);
  }
  // Only what has an inside shows it when it is cut.
  static void MarkKind(VekRep& rep, VekGeometry& geometry) {
    auto* body = dynamic_cast<VekBody*>(&geometry);
    // A geometry that is not a body counts as a surface. Bodies of wires or points have a smaller
    // dimension and keep the attributes they came with.
    const int dimension = body ? body->GetDimension() : 2;
    if (dimension < 2) return;
    // Read, changed in one point and set again, so that the other attributes of the representation
    // are kept.
    VekGraphicAttributeSet attributes = rep.GetGraphicAttributeSet();
    attributes.SetKind(dimension == 3 ? VekGraphicAttributeSet::kSolid : VekGraphicAttributeSet::kSkin);
    rep.SetGraphicAttributeSet(attributes);
  }
  static VekRep* MoveTo(const VekMathPoint& origin, VekSurfacicRep* rep) {
    // Without a shift the extra group would only add a level to the tree, so the representation is
    // returned as it is.
    if (origin == VekMathPoint()) return rep;
    Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
    // The axes stay as they are and only the place changes. With an origin of (100000, 0, 0), a
    // corner at 100000.001 can be kept as 0.001, while floats near 100000 are about 0.008 apart.
    bag->SetMatrix(Vek4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, origin));
    bag->AddChild(*rep);
    return bag;
  }
  static VekMathBox FindBox(VekGeometry* geometry) {
    // Stays as constructed if the geometry is neither a body nor a cell; BuildRep asks for IsEmpty
    // before it uses the diagonal.
    VekMathBox box;
    if (auto* body = dynamic_cast<VekBody*>(geometry)) body->GetBoundingBox(box);
    if (auto* cell = dynamic_cast<VekCell*>(geometry)) cell->GetBoundingBox(box);
    return box;
  }
};
VEK_EXTENSION(VekBodyShape, VekDataExtension, "VekBody", "VekFace")
VEK_ANSWERS(VekBodyShape, VekI3DGeoVisu)
