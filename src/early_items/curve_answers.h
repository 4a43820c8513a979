// What the curves of generated items have in common when dimensions and sketches look at them.
#pragma once

#include "interfaces/polyline.h"
#include "platform/math/basics.h"
#include "platform/sketch/curves.h"

class VekItemCurve2D : public IDMCurve2D {
 public:
  HRESULT GetDimension(int* dimension) override {
    if (!dimension) return E_INVALIDARG;
    *dimension = 2;
    return S_OK;
  }
  HRESULT GetOrientation(int* orientation) override {
    if (!orientation) return E_INVALIDARG;
    *orientation = 1;
    return S_OK;
  }

 protected:
  // Writes a point or vector into one place of an array.
  template <class Coordinates>
  static void Put(const Coordinates& from, double* to, int position = 0) {
    // Arrays hold pairs of x and y: position 2 fills the numbers 4 and 5. Take() reads the same
    // layout.
    to[2 * position] = from.GetX();
    to[2 * position + 1] = from.GetY();
  }
  static VekMathPoint2D Take(const double* from, int position) {
    return {from[2 * position], from[2 * position + 1]};
  }
};

// Points joined by straight lines; the parameter is the length along them.
class VekPolylineCurve2D : public VekItemCurve2D {
 public:
  HRESULT GetInterfaceID(IID* id) override {
    // Only a single segment is answered as a line; several, or none, are a general curve.
    if (!id) return E_INVALIDARG;
    *id = Line().CountSegments() == 1 ? IDMLine2D::ClassId() : IDMCurve2D::ClassId();
    return S_OK;
  }

  HRESULT GetBoundingBox(double minimum[2], double maximum[2]) override {
    if (!minimum || !maximum) return E_INVALIDARG;
    VekMathBox2D box;
    for (const VekMathPoint2D& point : Line().GetPoints()) box.AddPoint(point);
    if (box.IsEmpty()) return E_FAIL;
    Put(box.GetLow(), minimum);
    Put(box.GetHigh(), maximum);
    // Points without any segment still fill in the corners, but the answer is then E_FAIL.
    return IsLine() ? S_OK : E_FAIL;
  }

  HRESULT GetEndPoints(double start[2], double end[2]) override {
    if (!start || !end) return E_INVALIDARG;
    if (!IsLine()) return E_FAIL;
    Put(Line().GetPoints().front(), start);
    // Segments count from 0, so the last of three is number 2.
    Put(Line().GetSegment(Line().CountSegments() - 1).to, end);
    return S_OK;
  }

  HRESULT GetParamRange(double* start, double* end) override {
    if (!start || !end) return E_INVALIDARG;
    if (!IsLine()) return E_FAIL;
    *start = 0;
    *end = Line().GetLength();
    return S_OK;
  }

  // Who follows the line finds the next foot beside the last one.
  HRESULT ProjectPoints(int count, const double* points, const void*, double* distances, double* parameters,
                        int* flags) override {
    if (!points || !parameters) return E_INVALIDARG;
    if (!IsLine()) return E_FAIL;
    HRESULT answer = E_FAIL;
    for (int i = 0; i < count; ++i) {
      // The hint goes from point to point and from one call to the next, so the order in which
      // points are asked for can matter.
      const std::optional<Polyline::Foot> foot = Line().Project(Take(points, i), lastSegment_);
      // A point without a foot leaves its places in the arrays as they were. One foot is enough
      // for S_OK; a count of 0 gives E_FAIL.
      if (!foot) continue;
      lastSegment_ = foot->segment;
      parameters[i] = foot->length;
      if (distances) distances[i] = foot->distance;
      if (flags) flags[i] = 0;
      answer = S_OK;
    }
    return answer;
  }

  HRESULT EvalPoints(int count, const double* parameters, double* points) override {
    if (!parameters || !points) return E_INVALIDARG;
    if (!IsLine()) return E_FAIL;
    for (int i = 0; i < count; ++i) Put(Line().GetPoint(parameters[i]), points, i);
    return S_OK;
  }
  HRESULT EvalTangents(int count, const double* parameters, double* tangents) override {
    if (!parameters || !tangents) return E_INVALIDARG;
    if (!IsLine()) return E_FAIL;
    for (int i = 0; i < count; ++i) Put(Line().GetDirection(parameters[i]), tangents, i);
    return S_OK;
  }
  // Straight lines have their centre at their side, infinitely far away; other ones have none.
  HRESULT EvalCenterDirections(int count, const double* parameters, double* directions,
                               double* curvatures) override {
    if (!parameters) return E_INVALIDARG;
    if (Line().CountSegments() != 1) return E_NOTIMPL;
    const VekMathDirection2D along = Line().GetDirection(0);
    for (int i = 0; i < count; ++i) {
      // The direction turned left by a quarter: along (1, 0) this gives (0, 1). It is the same
      // everywhere on the line, so the values of the parameters are not read.
      if (directions) Put(VekMathVector2D(-along.GetY(), along.GetX()), directions, i);
      if (curvatures) curvatures[i] = 0;
    }
    return S_OK;
  }
  HRESULT EvalDerivatives(int count, const double* parameters, double* first, double* second,
                          double* third) override {
    const HRESULT answer = EvalTangents(count, parameters, first);
    // The first derivative must be asked for, the higher ones may be null. On straight pieces they
    // are 0: for three parameters that makes 6 numbers each.
    for (double* higher : {second, third})
      if (higher && SUCCEEDED(answer)) std::fill_n(higher, 2 * count, 0.0);
    return answer;
  }

  HRESULT GetParamAtLength(double parameter, double length, double* out) override {
    if (!out) return E_INVALIDARG;
    // The start is raised to 0 and the result held to the end. On a length of 10, parameter -2
    // with length 3 gives 3, parameter 8 with length 5 gives 10, and parameter 12 gives 10.
    const double end = GetEnd();
    *out = parameter > end ? end : std::min(std::max(parameter, 0.0) + length, end);
    return S_OK;
  }
  HRESULT GetLengthBetween(double from, double to, double* length) override {
    // The start is raised to 0 and the end lowered to that of the line: from -1 to 12 on a length
    // of 10 gives 10.
    if (!length) return E_INVALIDARG;
    *length = std::min(to, GetEnd()) - std::max(from, 0.0);
    return S_OK;
  }
  HRESULT GetPeriodicity(double periodAndOrigin[2], int* degenerate) override {
    if (!periodAndOrigin || !degenerate) return E_INVALIDARG;
    periodAndOrigin[0] = periodAndOrigin[1] = 0;
    *degenerate = 0;
    return S_OK;
  }

 protected:
  // As it is now.
  virtual const Polyline& Line() = 0;
  // To be called when the line became another one.
  void ForgetFoot() { lastSegment_ = 0; }

 private:
  bool IsLine() { return Line().CountSegments() > 0; }
  // Without segments the end counts as 1, so GetParamAtLength() and GetLengthBetween() still
  // answer S_OK.
  double GetEnd() { return IsLine() ? Line().GetLength() : 1; }

  // Kept between calls as the hint for Project(). It is a number within the present line, so a
  // subclass has to call ForgetFoot() when the line changes.
  int lastSegment_ = 0;
};
