#include "platform/hidden_line/patch_grid.h"

#include <GeomAdaptor_Surface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <bit>

#include "platform/hidden_line/curve.h"

namespace vek::hlr {

namespace {

// The kernel's surface with the parameters scaled.
class Source {
 public:
  Source(const Handle(Geom_Surface) & surface, double scaleU, double scaleV)
      : adaptor_(surface), scaleU_(scaleU), scaleV_(scaleV) {}

  // Null when it is none.
  Handle(Geom_BSplineSurface) GetSpline() const {
    return adaptor_.GetType() == GeomAbs_BSplineSurface ? adaptor_.BSpline() : Handle(Geom_BSplineSurface)();
  }

  PatchGrid::Corner At(double u, double v) const {
    gp_Pnt point;
    gp_Vec du, dv, duu, dvv, duv;
    adaptor_.D2(u / scaleU_, v / scaleV_, point, du, dv, duu, dvv, duv);
    auto toVec = [](const gp_XYZ& p, double scale) { return Vec{p.X(), p.Y(), p.Z()} * (1 / scale); };
    return {toVec(point.XYZ(), 1), toVec(du.XYZ(), scaleU_), toVec(dv.XYZ(), scaleV_),
            toVec(duv.XYZ(), scaleU_ * scaleV_)};
  }

  // Lines of constant u, or v, so close that the surface turns little from one to the next, and cubics
  // between them are as good as the surface.
  std::vector<double> ChooseLines(const Box& parameters, bool ofU) const {
    const Vec &low = parameters.low, &high = parameters.high;
    double begin = ofU ? low.x : low.y, end = ofU ? high.x : high.y;
    std::vector<double> breaks = FindBreaks(begin, end, ofU), lines = {breaks.front()};
    const std::vector<double> places =
        ofU ? ListPlaces(low.y, high.y, false) : ListPlaces(low.x, high.x, true);
    auto at = [&](double value) {
      Line line;
      for (double across : places) {
        const PatchGrid::Corner corner = ofU ? At(value, across) : At(across, value);
        line.push_back({{value, corner.point, ofU ? corner.alongU : corner.alongV},
                        (corner.alongU ^ corner.alongV).Unit()});
      }
      return line;
    };
    const std::vector<double> knots = ListIntervals(GeomAbs_CN, ofU);
    // A bump may rise from a few spans of a large face.
    std::vector<Line> between;
    for (double middle : ListMiddles(knots, begin, end)) between.push_back(at(middle));
    auto isEven = [&](const Line& from, const Line& to) {
      return std::ranges::all_of(between, [&](const Line& line) {
        const double t = line[0].knot.t;
        return t <= from[0].knot.t || t >= to[0].knot.t || AreClose(from, line, to, kSweptTolerance);
      });
    };
    // A thread turns dozens of times on one surface, which has hundreds of spans: each needs some lines.
    const int deepest = std::max(7, 3 + static_cast<int>(std::bit_width(knots.size())));
    auto refine = [&](auto& self, const Line& from, const Line& to, int depth) -> void {
      const double begin = from[0].knot.t, end = to[0].knot.t;
      const Line middle = at(FindMiddle(knots, begin, end));
      if (depth == 0 || (AreClose(from, middle, to, kFitTolerance) && isEven(from, to))) {
        lines.push_back(end);
      } else {
        self(self, from, middle, depth - 1);
        self(self, middle, to, depth - 1);
      }
    };
    Line from = at(breaks.front());
    for (std::size_t i = 1; i < breaks.size(); ++i) {
      const Line to = at(breaks[i]);
      refine(refine, from, to, deepest);
      from = to;
    }
    return lines;
  }

 private:
  struct Sample {
    Curve::Knot knot;  // on the way to the next line
    Vec normal;
  };
  // Of constant u or v, by its samples: first those at some shares of the way across the surface, then one in
  // the middle of each span, where ripples of swept surfaces don't count.
  using Line = std::vector<Sample>;
  static constexpr double kAcross[] = {0.02, 0.5, 0.98};

  std::vector<double> ListPlaces(double begin, double end, bool ofU) const {
    std::vector<double> places = ListMiddles(ListIntervals(GeomAbs_CN, ofU), begin, end);
    for (double share : kAcross) places.insert(places.begin(), begin + share * (end - begin));
    return places;
  }

  static bool AreClose(const Line& a, const Line& middle, const Line& b, double tolerance) {
    for (std::size_t i = 0; i < a.size(); ++i)
      if (!AreClose(a[i], middle[i], b[i], i < std::size(kAcross) ? tolerance : kSweptTolerance))
        return false;
    return true;
  }

  static std::vector<double> ListMiddles(const std::vector<double>& knots, double begin, double end) {
    std::vector<double> middles;
    for (std::size_t i = 1; i < knots.size(); ++i)
      if (const double middle = (knots[i - 1] + knots[i]) / 2; middle > begin && middle < end)
        middles.push_back(middle);
    return middles;
  }

  static bool AreClose(const Sample& a, const Sample& middle, const Sample& b, double tolerance) {
    constexpr double kCosine = 0.97;  // 14 degrees
    auto turns = [](const Sample& p, const Sample& q) {
      return p.normal * q.normal < kCosine ||
             p.knot.d * q.knot.d < kCosine * p.knot.d.Length() * q.knot.d.Length();
    };
    return !turns(a, middle) && !turns(middle, b) && !turns(a, b) &&
           (Hermite(a.knot, b.knot, middle.knot.t) - middle.knot.p).Length() <= tolerance;
  }

  // The parameters between which it is as smooth as that, scaled.
  std::vector<double> ListIntervals(GeomAbs_Shape smoothness, bool ofU) const {
    const int count = ofU ? adaptor_.NbUIntervals(smoothness) : adaptor_.NbVIntervals(smoothness);
    TColStd_Array1OfReal intervals(1, count + 1);
    ofU ? adaptor_.UIntervals(intervals, smoothness) : adaptor_.VIntervals(intervals, smoothness);
    std::vector<double> scaled;
    for (double value : intervals) scaled.push_back(value * (ofU ? scaleU_ : scaleV_));
    return scaled;
  }

  // Where to divide a stretch: at a knot, if one stands well within it. Between two of them cubics are as
  // good as a cubic surface.
  static double FindMiddle(const std::vector<double>& knots, double begin, double end) {
    const double middle = (begin + end) / 2;
    const auto next = std::lower_bound(knots.begin() + 1, knots.end() - 1, middle);
    const double knot = next[0] - middle < middle - next[-1] ? next[0] : next[-1];
    return std::abs(knot - middle) < (end - begin) / 4 ? knot : middle;
  }

  std::vector<double> FindBreaks(double begin, double end, bool ofU) const {
    // Some surfaces have spans without width, mostly at their ends. Slopes there mean nothing, and a patch
    // that begins with them reaches anywhere: it begins right behind them.
    double least = 1e-6 * (end - begin), behind = 1e-4 * least;
    std::vector<double> breaks = {begin};
    for (double value : ListIntervals(GeomAbs_C2, ofU)) {
      if (value <= begin + behind || value >= end - behind) continue;
      if (value > end - least)
        end = value - behind;
      else if (value < breaks.back() + least)
        breaks.back() = value + behind;
      else
        breaks.push_back(value);
    }
    breaks.push_back(end);
    return breaks;
  }

  GeomAdaptor_Surface adaptor_;
  double scaleU_, scaleV_;
};

// The splines of a knot sequence that are not 0 at one place: the first of them, their values and slopes.
struct Basis {
  int first;
  std::vector<double> values, slopes;
};

Basis FindBasis(const TColStd_Array1OfReal& sequence, int degree, double at) {
  const double* knots = &sequence.First();
  const int count = sequence.Length() - degree - 1;
  int span = static_cast<int>(std::upper_bound(knots + degree, knots + count, at) - knots) - 1;
  while (span > degree && knots[span] == knots[count]) --span;
  span = std::max(span, degree);
  Basis basis = {span - degree, {1}, {}};
  std::vector<double>&values = basis.values, lower;
  for (std::vector<double>* list : {&values, &basis.slopes, &lower}) list->reserve(degree + 1);
  for (int order = 1; order <= degree; ++order) {
    lower = values;
    values.assign(order + 1, 0);
    basis.slopes.assign(order + 1, 0);
    for (int i = 0; i < order; ++i) {
      const double begin = knots[span + 1 + i - order], end = knots[span + 1 + i];
      const double share = lower[i] / (end - begin);
      values[i] += (end - at) * share;
      values[i + 1] += (at - begin) * share;
      basis.slopes[i] -= order * share;
      basis.slopes[i + 1] += order * share;
    }
  }
  return basis;
}

}  // namespace

// The surface of a spring has tens of thousands of corners, but few poles. Of each row it keeps what its line
// makes of them, and works out a corner when somebody asks.
class PatchGrid::SplineRows {
 public:
  SplineRows(const Handle(Geom_BSplineSurface) & surface, double scaleU, double scaleV,
             const std::vector<double>& us, const std::vector<double>& vs)
      : order_(surface->UDegree() + 1) {
    Handle(Geom_BSplineSurface) open = Handle(Geom_BSplineSurface)::DownCast(surface->Copy());
    if (open->IsUPeriodic()) open->SetUNotPeriodic();
    if (open->IsVPeriodic()) open->SetVNotPeriodic();
    // The kernel leaves weights of 0 where it opened a surface that has none.
    const bool hasWeights = open->IsURational() || open->IsVRational();
    double lowU, highU, lowV, highV;
    surface->Bounds(lowU, highU, lowV, highV);
    for (double u : us) {
      const double at = surface->IsUPeriodic() ? Wrapped(u / scaleU, lowU, highU) : u / scaleU;
      const Basis basis = FindBasis(open->UKnotSequence(), open->UDegree(), at);
      firstPoles_.push_back(basis.first);
      for (int i = 0; i < order_; ++i) weights_.push_back({basis.values[i], basis.slopes[i] / scaleU});
    }
    width_ = open->NbUPoles();
    poles_.reserve(vs.size() * width_);
    for (double v : vs) {
      const double at = surface->IsVPeriodic() ? Wrapped(v / scaleV, lowV, highV) : v / scaleV;
      const Basis basis = FindBasis(open->VKnotSequence(), open->VDegree(), at);
      for (int i = 1; i <= width_; ++i) {
        RowPole pole;
        for (int j = 0; j <= open->VDegree(); ++j) {
          const double weight = hasWeights ? open->Weight(i, basis.first + j + 1) : 1;
          const gp_Pnt& point = open->Pole(i, basis.first + j + 1);
          const Pole own = {Vec{point.X(), point.Y(), point.Z()} * weight, weight};
          pole.value.Add(own, basis.values[j]);
          pole.slope.Add(own, basis.slopes[j] / scaleV);
        }
        poles_.push_back(pole);
      }
    }
  }

  Vec GetPoint(int i, int j) const {
    const RowPole* poles = &poles_[static_cast<std::size_t>(j) * width_ + firstPoles_[i]];
    const Weight* weights = &weights_[static_cast<std::size_t>(i) * order_];
    Pole at;
    for (int k = 0; k < order_; ++k) at.Add(poles[k].value, weights[k].value);
    return at.point * (1 / at.weight);
  }

  Corner GetCorner(int i, int j) const {
    const RowPole* poles = &poles_[static_cast<std::size_t>(j) * width_ + firstPoles_[i]];
    const Weight* weights = &weights_[static_cast<std::size_t>(i) * order_];
    Pole at, alongU, alongV, twist;
    for (int k = 0; k < order_; ++k) {
      at.Add(poles[k].value, weights[k].value);
      alongU.Add(poles[k].value, weights[k].slope);
      alongV.Add(poles[k].slope, weights[k].value);
      twist.Add(poles[k].slope, weights[k].slope);
    }
    const double share = 1 / at.weight;
    Corner corner;
    corner.point = at.point * share;
    corner.alongU = (alongU.point - corner.point * alongU.weight) * share;
    corner.alongV = (alongV.point - corner.point * alongV.weight) * share;
    corner.twist = (twist.point - corner.alongU * alongV.weight - corner.alongV * alongU.weight -
                    corner.point * twist.weight) *
                   share;
    return corner;
  }

 private:
  // The point times the weight.
  struct Pole {
    Vec point;
    double weight = 0;

    void Add(const Pole& other, double factor) {
      point = point + other.point * factor;
      weight += other.weight * factor;
    }
  };
  // On the line of constant v, and how it changes across it.
  struct RowPole {
    Pole value, slope;
  };
  struct Weight {
    double value, slope;
  };

  static double Wrapped(double at, double low, double high) {
    while (at < low) at += high - low;
    while (at > high) at -= high - low;
    return at;
  }

  int order_, width_ = 0;
  std::vector<int> firstPoles_;  // of each line of constant u
  std::vector<Weight> weights_;  // there
  std::vector<RowPole> poles_;   // row by row
};

PatchGrid::PatchGrid(const Handle(Geom_Surface) & surface, const Box& parameters, double scaleU,
                     double scaleV) {
  constexpr std::size_t kMany = 4096;
  const Source source(surface, scaleU, scaleV);
  us_ = source.ChooseLines(parameters, true);
  vs_ = source.ChooseLines(parameters, false);
  if (us_.size() * vs_.size() > kMany && !source.GetSpline().IsNull()) {
    spline_ = std::make_unique<const SplineRows>(source.GetSpline(), scaleU, scaleV, us_, vs_);
    return;
  }
  corners_.reserve(us_.size() * vs_.size());
  for (double v : vs_)
    for (double u : us_) corners_.push_back(source.At(u, v));
}

PatchGrid::~PatchGrid() = default;

PatchGrid::Corner PatchGrid::GetCorner(int i, int j) const {
  return spline_ ? spline_->GetCorner(i, j) : corners_[j * us_.size() + i];
}

Vec PatchGrid::GetPoint(int i, int j) const {
  return spline_ ? spline_->GetPoint(i, j) : corners_[j * us_.size() + i].point;
}

}  // namespace vek::hlr
