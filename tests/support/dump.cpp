/*
 * Writes a view as text by reading its generated feature, with one string for each edge, point or
 * area. These strings are sorted together, because the order in which the generator lists its
 * items carries no meaning here. The origin and directions go in front. The dress-up lines, which
 * DumpDressUp also gives alone, follow with the extent and the errors. Coordinates go through
 * Round before they are printed, so that noise in the last digits cannot change the text.
 */
#include "tests/support/dump.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>
#include <sstream>
#include <utility>
#include <vector>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/topology.h"
#include "platform/part/naming.h"
#include "platform/products/structure.h"
#include "platform/sketch/curves.h"
#include "startup/view_errors.h"

namespace {

using Lines = std::vector<std::string>;

// Works on its own copy of the lines. Equal lines are all kept, so an edge generated twice shows
// twice. An empty list gives an empty string, without a newline.
std::string Sorted(Lines lines) {
  std::sort(lines.begin(), lines.end());
  std::string all;
  for (const std::string& line : lines) all += line + "\n";
  return all;
}

// In thousandths, and never "-0".
double Round(double value) {
  // Adding 0.0 turns a negative zero into a positive one: -0.0004 becomes -0.4, rounds to -0, and
  // would print with its sign.
  return std::round(value * 1000) / 1000 + 0.0;
}
struct Point {
  double x, y;
  // Compares x first and y only if x is equal. The std::min and std::max calls below rely on this
  // to put the ends of lines in order.
  auto operator<=>(const Point&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Point& point) {
  return out << Round(point.x) << ',' << Round(point.y);
}
std::ostream& operator<<(std::ostream& out, const VekMathDirection& direction) {
  return out << Point{direction.GetX(), direction.GetY()} << ',' << Round(direction.GetZ());
}

// An object that does not offer VekIAlias still gets a word, so its place in a path or a list of
// features stays visible.
std::string NameOf(const VekBaseUnknown_var& object) {
  VekIAlias_var alias = object;
  return alias ? alias->GetAlias().ToStdString() : std::string("nameless");
}

// ---- Edges ----

std::string DescribeMode(char showMode) {
  switch (showMode) {
    case VekDrwVisible:
      return "visible";
    case VekDrwHidden:
      return "hidden";
    case VekDrwHiddenByClient:
      return "hidden-by-client";
    case VekDrwNotDrawn:
      return "not-drawn";
    case VekDrwZigZag:
      return "zig-zag";
    case VekDrwReplaced:
      return "replaced";
    case VekDrwUnmarked:
      return "unmarked";
  }
  // A mode without a word appears as its own character. The braces make a string of that one
  // character.
  return {showMode};
}

// From the lower left end to the other one, whichever way the curve runs.
void DescribeCurve(IDMCurve2D& curve, std::ostream& out) {
  double start = 0, end = 0;
  curve.GetParamRange(&start, &end);
  // The share is one of the parameter range, not of the length: with a range from 2 to 6, 0.5
  // evaluates the curve at 4.
  auto at = [&](double share) {
    const double parameter = start + share * (end - start);
    double point[2] = {};
    curve.EvalPoints(1, &parameter, point);
    // Rounded here already, so that the comparison of ends sees what is printed. Ends at x
    // 10.00001 and 10.00002 count as equal in x, and y decides.
    return Point{Round(point[0]), Round(point[1])};
  };
  IDMCurve2D_var held = &curve;
  const bool isLine = IDMLine2D_var(held);
  out << (isLine                   ? "line "
          : IDMCircle2D_var(held)  ? "circle "
          : IDMEllipse2D_var(held) ? "ellipse "
                                   : "curve ");
  out << std::min(at(0), at(1)) << ' ';
  // The ends alone cannot tell an arc from the rest of its circle, and on a closed curve they
  // coincide. The middle parameter is the same from either direction, so it needs no ordering.
  if (!isLine) out << at(0.5) << ' ';
  out << std::max(at(0), at(1));
}

// The features that made its faces, below the instance that shows them.
void DescribeSource(VekIDrawItem& item, std::ostream& out) {
  // If there is no instance, the path stays empty and the features stand without a prefix.
  VekIDftLinkableObject_var instance;
  VekListValVekIPrdObject_var path;
  if (SUCCEEDED(item.GetRepInstance(instance.Receive()))) instance->GetPathOfInstances(path);
  for (const VekIPrdObject_var& product : path) out << NameOf(product) << '/';

  // A set, since several faces often come from one feature and their order must not matter: faces
  // of Pocket.1, Pad.1 and Pad.1 give "Pad.1, Pocket.1".
  std::set<std::string> features;
  VekBody_var body = item.GetBody(1, 1);
  for (VekFace* face : item.GetProvFaces(1, 1))
    if (VekIBRepAccess_var name = VekBRepDecodeCellInBody(face, body))
      features.insert(NameOf(name->GetFeature()));
  // Asked only if no face led to a feature, for instance because the item has no faces or their
  // names could not be decoded.
  VekISpecObject_var feature;
  if (features.empty() && SUCCEEDED(item.Get3DFeature(feature.Receive(), 1)))
    features.insert(NameOf(feature));
  const char* separator = "";
  for (const std::string& name : features) out << std::exchange(separator, ", ") << name;
}

// The zeros stand for whatever the item does not supply. Black is left out of the text, so it
// reads the same as no color at all.
void DescribeLook(const VekIDrawItem_var& item, std::ostream& out) {
  int width = 0, lineType = 0, red = 0, green = 0, blue = 0, isHidden = 0;
  if (VekILineicGraphicProperties_var properties = item) properties->GetThickness(width);
  VekDftVisPropertiesToolbox::GetLineType(item, lineType);
  VekDftVisPropertiesToolbox::GetColor(item, red, green, blue);
  // Apart from the mode that begins the line: that one comes from the item itself, this one from
  // its visual properties.
  VekDftVisPropertiesToolbox::GetShowMode(item, isHidden);
  out << "; width " << width << ", type " << lineType;
  if (red || green || blue) out << ", color " << red << ' ' << green << ' ' << blue;
  if (isHidden) out << ", not shown";
}

std::string Describe(const VekIDrawItem_var& item) {
  std::ostringstream out;
  out << DescribeMode(item->GetShowMode()) << ' ';
  if (IDMCurve2D_var curve = item) {
    DescribeCurve(*curve, out);
  } else {
    VekMathPoint2D* point = nullptr;
    item->GetMathPoint(&point);
    // The point is handed over to the caller, so it is freed here. It may also be null, and then
    // the line goes straight on to the source.
    std::unique_ptr<VekMathPoint2D> owned(point);
    if (point) out << "point " << Point{point->GetX(), point->GetY()};
  }
  out << " of ";
  DescribeSource(*item, out);
  DescribeLook(item, out);
  return out.str();
}

// ---- Areas ----

// The shoelace formula, holes taken off.
double MeasureArea(int count, const int* pointCounts, const double* xy) {
  // The contours follow each other in one flat array of x,y pairs. The first is the outline and
  // each later one a hole: a square of 10 by 10 with a hole of 2 by 2 gives 100 - 4 = 96.
  double area = 0;
  for (int contour = 0; contour < count; ++contour) {
    double doubled = 0;
    const int points = pointCounts[contour];
    for (int i = 0; i < points; ++i) {
      // The remainder leads from the last point back to the first, so contours need not repeat
      // their starting point.
      const double *a = xy + 2 * i, *b = xy + 2 * ((i + 1) % points);
      doubled += a[0] * b[1] - a[1] * b[0];
    }
    // The sum is negative for a clockwise contour. Its absolute value makes the result independent
    // of the way each contour runs.
    area += (contour ? -1 : 1) * std::abs(doubled) / 2;
    // Two numbers for each point: this moves on to the first point of the next contour.
    xy += 2 * points;
  }
  return area;
}

std::string Describe(VekIDrawShape& shape) {
  int count = 0;
  const int* pointCounts = nullptr;
  const double* xy = nullptr;
  shape.GetContours(count, pointCounts, xy);
  const VekMathBox2D box = shape.GetBox2D();
  std::ostringstream out;
  // Areas are rounded to tenths, more coarsely than coordinates, since small shifts of many points
  // add up: 950.46 becomes 950.5.
  out << "area " << std::round(MeasureArea(count, pointCounts, xy) * 10) / 10 << " in "
      << Point{box.GetXMin(), box.GetYMin()} << ' ' << Point{box.GetXMax(), box.GetYMax()};
  if (count > 1) out << " with " << count - 1 << (count > 2 ? " holes" : " hole");
  VekIDftLinkableObject_var object;
  VekListValVekIPrdObject_var path;
  if (SUCCEEDED(shape.GetLinkableObject(object.Receive()))) object->GetPathOfInstances(path);
  // Printed before the first name only, then replaced by a slash. An empty path thus leaves out
  // the "of" as well.
  const char* separator = " of ";
  for (const VekIPrdObject_var& product : path) out << std::exchange(separator, "/") << NameOf(product);
  VekUnicodeString name;
  const VekIDrwPattern_var pattern = shape.GetPattern();
  // Null for a pattern that is not a hatching. Such a pattern shows its name but no angle.
  VekIDrwHatchingPattern_var hatching = pattern;
  if (pattern) pattern->GetName(name);
  out << "; " << name.ToStdString();
  if (hatching) out << " at " << hatching->GetAngle();
  return out.str();
}

// ---- The rest ----

template <class Interface>
VekListValVekISpecObject_var List(const VekIView_var& view) {
  VekListValVekBaseUnknown_var elements;
  view->ListElements(Interface::ClassId(), elements);
  VekListValVekISpecObject_var features;
  for (const VekBaseUnknown_var& element : elements) features.Append(element);
  return features;
}

std::string DescribeErrors(VekIHlrView& feature) {
  // By VekErrorSeverity.
  constexpr const char* kSeverities[] = {"error", "critical", "fatal", "warning", "information"};
  std::string all;
  VekListPtr<VekDrwViewError> errors;
  int lost = 0;
  feature.GetPossibleGenerationErrors(errors, lost);
  for (VekDrwViewError* error : errors) {
    // The raw pointer goes into the handle's own slot, as an out parameter would, so that the
    // handle owns the error from here on.
    VekDrwViewError_var owned;
    *owned.Receive() = error;
    // The remainder keeps the index within the five words, whatever number the error reports.
    all += std::string(kSeverities[error->GetInformationOnErrorType() % 5]) + ": " +
           error->GetNLSMessage().ToStdString() + "\n";
  }
  return all;
}

}  // namespace

std::string DumpDressUp(const VekIView_var& view) {
  Lines lines;
  auto add = [&](const auto&... parts) {
    std::ostringstream out;
    (out << ... << parts);
    lines.push_back(out.str());
  };
  for (const VekISpecObject_var& axis : List<VekIDrwAxisLine>(view)) {
    // Counted from 1: x and y of one end, then x and y of the other.
    const VekRawColldouble ends = VekFields(axis).GetDoubles(vek::dress_up::kGeometry);
    const Point a{ends[1], ends[2]}, b{ends[3], ends[4]};
    add("axis ", std::min(a, b), ' ', std::max(a, b));
  }
  for (const VekISpecObject_var& line : List<VekIDrwCenterLine>(view)) {
    const VekRawColldouble place = VekFields(line).GetDoubles(vek::dress_up::kGeometry);
    // Threads are found in the list of center lines too, so only this test tells the two apart.
    add(VekIDrwThread_var(line) ? "thread " : "center ", Point{place[1], place[2]}, ' ',
        Round(VekFields(line).GetDouble(vek::dress_up::kThreadRadius, place[3])));
  }
  return Sorted(lines);
}

std::string Dump(const VekIView_var& view) {
  // The view must have been generated: its edges, areas, extent and errors are all read from this
  // feature.
  VekIHlrView_var feature = VekFields(view).GetFeature("HlrViewattr");
  const VekMathPlane plane = VekIGenerSpec_var(view)->GetProjectionPlane();
  Lines edges;
  for (const VekIDrawItem_var& item : feature->GetDrawItemList()) edges.push_back(Describe(item));
  for (const VekIDrawShape_var shape : feature->GetShapeList()) edges.push_back(Describe(*shape));
  double x = 0, y = 0;
  // The view's own 0,0 in sheet coordinates, so a view that was moved differs in this line while
  // its edges stay the same.
  VekDftGenCoordConvertor(view).ViewToSheet(0, 0, x, y);
  std::ostringstream out;
  out << "origin " << Point{x, y} << ", right " << plane.GetFirstDirection() << ", up "
      << plane.GetSecondDirection() << '\n'
      << Sorted(edges) << DumpDressUp(view);
  VekMathBox2D box;
  if (SUCCEEDED(feature->GetBox2D(&box)) && !box.IsEmpty())
    out << "extent " << Point{box.GetXMin(), box.GetYMin()} << ' ' << Point{box.GetXMax(), box.GetYMax()}
        << '\n';
  out << DescribeErrors(*feature);
  return out.str();
}
