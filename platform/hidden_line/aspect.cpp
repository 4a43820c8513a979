#include "platform/hidden_line/aspect.h"

#include <functional>
#include <numbers>
#include <span>
#include <utility>

#include "platform/hidden_line/parallel.h"

namespace vek::hlr {

namespace {

// What is nearer to a border lies on it.
constexpr double kOnBorder = 1e-6;
// Sine of an angle: a fitted face that is seen like this may have its outline there.
constexpr double kNearlyFromSide = 0.01;
// Where to look at an edge, as shares of its length.
constexpr double kAlongEdge[] = {0.5, 0.05, 0.95};

}  // namespace

class AspectMaker {
 public:
  AspectMaker(Aspect& aspect, const Frame& turn)
      : aspect_(aspect), shape_(aspect.shape_), turn_(turn), towards_(turn.TurnBack({0, 0, 1}).Unit()) {}

  void Make() {
    int edges = static_cast<int>(shape_.GetEdges().size()),
        faces = static_cast<int>(shape_.GetFaces().size());
    std::vector<Found> atEdges(edges), onFaces(faces);
    isFromSide_.resize(faces);
    ForEach(faces, 16, [&](int i) {
      const Face& face = shape_.GetFaces()[i];
      isFromSide_[i] = face.surface.IsSeenFromSide(face.place.TurnBack(towards_));
    });
    ForEach(edges, 64, [&](int i) { LookAtEdge(i, atEdges[i]); });
    ForEach(faces, 16, [&](int i) { LookAtFace(i, onFaces[i]); });
    aspect_.lines_.reserve(edges);
    boxes_.resize(edges);
    for (int i = 0; i < edges; ++i) {
      Take(atEdges[i]);
      boxes_[i] = atEdges[i].box;
    }
    for (int i = 0; i < faces; ++i) {
      AddCover(i, onFaces[i].box);
      Take(onFaces[i]);
    }
  }

 private:
  // What one edge or face gives.
  struct Found {
    std::vector<Line> lines;
    std::vector<Arc> arcs;  // count lines and pieces from 0
    std::vector<Piece> pieces;
    Box box;
  };

  void Take(Found& found) {
    int firstLine = static_cast<int>(aspect_.lines_.size()),
        firstPiece = static_cast<int>(aspect_.pieces_.size());
    for (Line& line : found.lines) aspect_.lines_.push_back(std::move(line));
    for (Arc arc : found.arcs) {
      arc.line += firstLine;
      arc.firstPiece += firstPiece;
      aspect_.arcs_.push_back(arc);
    }
    aspect_.pieces_.insert(aspect_.pieces_.end(), found.pieces.begin(), found.pieces.end());
  }

  static void AddPieces(Found& found, const Arc& arc) {
    // Where a curve runs along the line of sight it is a point in the view, and no part of the drawing.
    constexpr double kPoint = 1e-6;
    std::vector<Piece> pieces;
    found.lines[arc.line].curve.Cut(arc.from, arc.to, std::numbers::pi / 8, pieces);
    bool isPoint = true;
    for (Piece& piece : pieces) {
      found.box.Add(piece.GetBox());
      bool wasPoint = std::exchange(isPoint, Length2(piece.q - piece.p) + piece.bulge <= kPoint);
      if (isPoint) {
        if (!wasPoint) found.pieces.back().last = true;
        continue;
      }
      if (wasPoint) {
        found.arcs.push_back(arc);
        found.arcs.back().from = piece.s;
        found.arcs.back().firstPiece = static_cast<int>(found.pieces.size());
        piece.first = true;
      }
      found.arcs.back().to = piece.t;
      ++found.arcs.back().pieceCount;
      found.pieces.push_back(piece);
    }
    if (!isPoint) found.pieces.back().last = true;
  }

  // ---- Edges ----

  void LookAtEdge(int position, Found& found) {
    const Edge& edge = shape_.GetEdges()[position];
    found.lines.push_back(
        {edge.curve.Placed(turn_), position, -1, edge.tolerance + Slack(edge.curve), edge.isClosed});
    if (edge.to <= edge.from) return;  // a pole
    std::vector<double> breaks = {edge.from, edge.to};
    if (edge.isDrawn) {
      if (IsPoint(edge.curve)) return;
      for (int i = 0; i < edge.useCount; ++i) FindTurns(edge, shape_.GetUses(edge)[i], breaks);
    }
    found.lines[0].curve.FindFolds(edge.from, edge.to, breaks);
    Divide(breaks, edge.to - edge.from,
           [&](double from, double to) { AddPieces(found, JudgeEdge(edge, from, to)); });
    if (!edge.isDrawn) found.arcs.clear(), found.pieces.clear();
  }

  static double Slack(const Curve& curve) {
    return curve.GetKind() == Curve::kChain ? 10 * kFitTolerance : 0;
  }

  // Calls `act` for each stretch between neighbouring parameters.
  template <class Act>
  static void Divide(std::vector<double>& breaks, double length, const Act& act) {
    std::sort(breaks.begin(), breaks.end());
    double from = breaks.front(), end = breaks.back();
    for (double to : breaks) {
      if (to - from <= 1e-9 * length) continue;
      if (end - to <= 1e-9 * length) to = end;
      act(from, to);
      from = to;
    }
  }

  bool IsPoint(const Curve& curve) const {
    return curve.GetKind() == Curve::kLine &&
           (curve.A() ^ towards_).Length() <= kFromSide * curve.A().Length();
  }

  // The face turns away from the eye all along the edge: there it is seen from the side.
  bool RunsBeside(const Edge& edge, const Use& use) const {
    if (isFromSide_[use.face]) return true;
    const Curve& normal = use.normal;
    if (normal.GetKind() == Curve::kChain)
      return std::all_of(normal.Knots().begin(), normal.Knots().end(), [&](const Curve::Knot& knot) {
        return std::abs(knot.p * towards_) < 100 * kFromSide;
      });
    return std::abs(normal.Origin() * towards_) + std::abs(normal.A() * towards_) +
                   std::abs(normal.B() * towards_) <
               kFromSide ||
           HasOutlineBeside(edge, use);
  }

  // All along the edge: the outline of a bent face may run there.
  bool IsNearlyFromSide(const Edge& edge, const Use& use) const {
    if (shape_.GetFaces()[use.face].surface.GetKind() == Surface::kPlane) return false;
    for (double ratio : kAlongEdge)
      if (std::abs(use.normal.At(edge.from + ratio * (edge.to - edge.from)) * towards_) > kNearlyFromSide)
        return false;
    return true;
  }

  // Outlines that are as good as on the border of their face are left to the edge there.
  bool HasOutlineBeside(const Edge& edge, const Use& use) const {
    if (!IsNearlyFromSide(edge, use)) return false;
    for (double ratio : kAlongEdge) {
      double t = edge.from + ratio * (edge.to - edge.from);
      Vec normal = use.normal.At(t);
      Vec step = Inwards(use, normal, edge.curve.Derivative(t).Unit()) * (10 * kOnBorder);
      if (std::abs(normal * towards_) > (NormalBeside(use, t, edge.curve.At(t), step) - normal).Length())
        return false;
    }
    return true;
  }

  // So are those within the tolerance of a loose edge: where a fillet runs into a wall, it may turn away
  // beside it.
  bool MayTurnBeside(const Edge& edge, const Use& use) const {
    constexpr double kLoose = 1e-5;  // nobody sees a narrower gap
    return edge.tolerance >= kLoose && IsNearlyFromSide(edge, use);
  }

  // Above 0 where the face looks to the eye beyond all outlines that are left to its edge.
  double TowardsBeyond(const Edge& edge, const Use& use, double t) const {
    const Vec inwards = Inwards(use, use.normal.At(t), edge.curve.Derivative(t).Unit());
    return NormalBeside(use, t, edge.curve.At(t), inwards * edge.tolerance) * towards_;
  }

  // From an edge into its face.
  static Vec Inwards(const Use& use, const Vec& normal, const Vec& along) {
    return (normal ^ along) * (use.isToLeft ? 1 : -1);
  }

  // Appends where the face turns away from the eye along its edge. Where all of the edge is seen from the
  // side, it is the face within that turns; only tubes and free surfaces do.
  void FindTurns(const Edge& edge, const Use& use, std::vector<double>& turns) const {
    if (!RunsBeside(edge, use)) {
      use.normal.FindZeros(towards_, 0, edge.from, edge.to, turns);
      if (MayTurnBeside(edge, use))
        FindFlips(PlacesOn(edge.curve, edge.from, edge.to), turns,
                  [&](double t) { return TowardsBeyond(edge, use, t) > 0; });
      return;
    }
    if (!CanFold(shape_.GetFaces()[use.face].surface) || isFromSide_[use.face]) return;
    FindFlips(PlacesOn(edge.curve, edge.from, edge.to), turns, [&](double t) {
      Vec along = edge.curve.Derivative(t).Unit();
      return SideWithin(use, t, edge.curve.At(t), Inwards(use, use.normal.At(t), along));
    });
  }

  // Whether it may turn to the eye and away again along one line.
  static bool CanFold(const Surface& surface) {
    return surface.GetKind() == Surface::kTorus || surface.GetKind() == Surface::kFree;
  }

  // An outline that is left to the edge counts where the edge is none by itself. Whatever else the edge
  // shows, it goes on showing.
  Arc JudgeEdge(const Edge& edge, double from, double to) const {
    const Arc arc = JudgeEdge(edge, from, to, kAtEdge);
    const std::span uses(shape_.GetUses(edge), edge.useCount);
    if (std::ranges::none_of(uses, [&](const Use& use) { return MayTurnBeside(edge, use); })) return arc;
    const Arc beyond = JudgeEdge(edge, from, to, kBeyondOutlines);
    return arc.isBuried || beyond.isOutline ? beyond : arc;
  }

  // Where the faces are asked which way they look.
  enum Place { kAtEdge, kBeyondOutlines };
  Arc JudgeEdge(const Edge& edge, double from, double to, Place place) const {
    Arc arc = {0, from, to, false, edge.useCount > 0, false};
    if (edge.useCount != 2) return arc;
    // Off the middle, where symmetric shapes have their special points.
    double t = from + 0.47 * (to - from);
    Vec point = edge.curve.At(t), along = edge.curve.Derivative(t).Unit();
    const Use* uses = shape_.GetUses(edge);
    Vec normals[2], inwards[2];
    double towards[2];
    int sides[2];
    for (int i : {0, 1}) {
      normals[i] = uses[i].normal.At(t);
      inwards[i] = Inwards(uses[i], normals[i], along);
      towards[i] = place == kAtEdge ? normals[i] * towards_ : TowardsBeyond(edge, uses[i], t);
      if (RunsBeside(edge, uses[i])) towards[i] = 0;
      sides[i] = towards[i] != 0 ? SideOf(towards[i]) : SideWithin(uses[i], t, point, inwards[i]);
    }
    arc.isContour = sides[0] != sides[1] || sides[0] == 0;
    arc.isOutline = (edge.isSmooth || edge.isDoubtful) && sides[0] != sides[1];
    if (!edge.isSolid) return arc;
    if (arc.isOutline) arc.aside = FindAside(along, normals[0], edge.tolerance);
    if (edge.isSmooth) {
      bool isBeside = towards[0] == 0 || towards[1] == 0;
      // Smooth or not, both faces may look to different sides.
      arc.isBuried = isBeside ? BendsBefore(uses[0], t, point) || BendsBefore(uses[1], t, point)
                              : towards[0] < 0 && towards[1] < 0;
    } else if (IsRidge(uses, t, point, normals, inwards)) {
      arc.isBuried = towards[0] < 0 && towards[1] < 0;
    } else {
      arc.isBuried = towards[0] < 0 || towards[1] < 0;
    }
    return arc;
  }

  // Whether the material lies between both faces of a sharp edge. Where a cut touches a round wall they lie
  // back to back: then it is how they part that tells.
  bool IsRidge(const Use* uses, double t, const Vec& point, const Vec* normals, const Vec* inwards) const {
    constexpr double kBackToBack = 1e-9;
    if (normals[0] * normals[1] > kBackToBack - 1) return inwards[0] * normals[1] < 0;
    auto turnsFrom = [&](int face, int other) {
      return inwards[other] * NormalBeside(uses[face], t, point, inwards[face] * StepOn(uses[face]));
    };
    return turnsFrom(0, 1) + turnsFrom(1, 0) < 0;
  }

  // The face's normal beside the edge.
  Vec NormalBeside(const Use& use, double t, const Vec& point, const Vec& step) const {
    const Face& face = shape_.GetFaces()[use.face];
    Frame back = face.place.Inverted();
    Vec parameters = face.surface.GetKind() == Surface::kFree ? use.onSurface.At(t) : Vec();
    Vec normal = face.surface.NormalBeside(back.Place(point), parameters, back.Turn(step));
    return face.place.Turn(normal) * (face.outwards / face.place.Scale());
  }

  // So far that a face that bends has turned there.
  double StepOn(const Use& use) const {
    return 1e-4 * std::max(1e-3, shape_.GetFaces()[use.face].region.GetBox().Size());
  }

  // Which way a face looks that is seen from the side along its edge: 1 to the eye, -1 away, 0 to neither.
  int SideWithin(const Use& use, double t, const Vec& point, const Vec& inwards) const {
    if (isFromSide_[use.face]) return 0;
    double towards = NormalBeside(use, t, point, inwards * StepOn(use)) * towards_;
    return std::abs(towards) < kFromSide ? 0 : SideOf(towards);
  }

  static int SideOf(double towards) { return towards > 0 ? 1 : -1; }

  // A face that is seen from the side at the edge rises before it.
  bool BendsBefore(const Use& use, double t, const Vec& point) const {
    Vec turn = NormalBeside(use, t, point, towards_ * StepOn(use)) - NormalBeside(use, t, point, {});
    return turn * towards_ < -kFromSide;
  }

  // ---- Faces ----

  void LookAtFace(int position, Found& found) {
    const Face& face = shape_.GetFaces()[position];
    if (face.surface.GetKind() == Surface::kPlane || isFromSide_[position]) return;
    Vec direction = face.place.TurnBack(towards_);
    std::vector<Outline> outlines;
    face.surface.FindOutlines(direction, outlines);
    std::vector<std::vector<double>> breaks = FindBreaks(position, outlines);
    Frame place = turn_ * face.place;
    double gap = 0;
    for (int edge : face.edges) gap = std::max(gap, shape_.GetEdges()[edge].tolerance);
    gap = std::min(gap, kWidestGap);
    for (std::size_t i = 0; i < outlines.size(); ++i) {
      const Outline& outline = outlines[i];
      int line = static_cast<int>(found.lines.size());
      found.lines.push_back(
          {outline.curve.Placed(place), -1, position, gap + Slack(outline.curve), outline.isClosed});
      found.lines[line].curve.FindFolds(outline.from, outline.to, breaks[i]);
      Divide(breaks[i], outline.to - outline.from, [&](double from, double to) {
        double t = from + 0.47 * (to - from);
        Vec point = outline.curve.At(t);
        Vec parameters = face.surface.GetKind() == Surface::kFree
                             ? face.surface.Wrapped(outline.parameters.At(t))
                             : face.surface.ParametersOf(point);
        if (face.Locate(parameters, kOnBorder) != Region::kInside) return;
        double bend = Bend(face, point, parameters, direction);
        Arc arc = {line, from, to, face.isSolid && bend < 0, true, true};
        Vec outwards =
            face.surface.NormalBeside(point, parameters, {}) * (bend < 0 ? -face.outwards : face.outwards);
        arc.aside = FindAside(face.place.Turn(outline.curve.Derivative(t)), face.place.Turn(outwards), gap);
        AddPieces(found, arc);
      });
    }
  }

  // Where an outline is clear of faces that reach over it; see Arc.
  double FindAside(const Vec& along, const Vec& outwards, double gap) const {
    constexpr double kFitting = 1e-5;  // nobody sees this, and looking twice takes time
    if (gap <= kFitting) return 0;
    return std::copysign(std::min(gap, kWidestGap), (along ^ outwards) * towards_);
  }

  // Below 0 the material begins right before the outline.
  static double Bend(const Face& face, const Vec& point, const Vec& parameters, const Vec& direction) {
    Vec unit = direction.Unit();
    double size = std::max(1e-3, face.region.GetBox().Size());
    return face.surface.NormalBeside(point, parameters, unit * (1e-4 * size)) * unit * face.outwards;
  }

  // Where outlines leave the face, or turn from the near to the far side of a bulge.
  std::vector<std::vector<double>> FindBreaks(int position, const std::vector<Outline>& outlines) const {
    const Face& face = shape_.GetFaces()[position];
    std::vector<std::vector<double>> breaks;
    for (const Outline& outline : outlines) breaks.push_back({outline.from, outline.to});
    if (outlines.empty() || face.region.IsWhole()) return breaks;
    std::vector<std::vector<Box>> boxes;
    for (const Outline& outline : outlines) boxes.push_back(BoxChords(outline.curve));
    Frame back = face.place.Inverted();
    auto add = [&](const Vec& point) {
      Vec own = back.Place(point);
      Nearest nearest = {0, 1e300};
      std::size_t found = 0;
      for (std::size_t i = 0; i < outlines.size(); ++i) {
        Nearest here = FindNearest(outlines[i].curve, outlines[i].from, outlines[i].to, own, false, boxes[i]);
        if (here.distance < nearest.distance) {
          nearest = here;
          found = i;
        }
      }
      if (nearest.t > outlines[found].from && nearest.t < outlines[found].to)
        breaks[found].push_back(nearest.t);
    };
    std::vector<double> zeros;
    for (int number : face.edges) {
      const Edge& edge = shape_.GetEdges()[number];
      const Use* uses = shape_.GetUses(edge);
      for (int i = 0; i < edge.useCount; ++i) {
        if (uses[i].face != position) continue;
        zeros.clear();
        FindTurns(edge, uses[i], zeros);
        // From the end of an edge that runs along it, an outline goes on within the face.
        for (double end : {edge.from, edge.to})
          if (std::abs(uses[i].normal.At(end) * towards_) < kNearlyFromSide) zeros.push_back(end);
        for (double zero : zeros) add(edge.curve.At(zero));
      }
    }
    for (std::size_t i = 0; i < outlines.size(); ++i) FindCusps(face, outlines[i], breaks[i]);
    return breaks;
  }

  void FindCusps(const Face& face, const Outline& outline, std::vector<double>& breaks) const {
    if (!CanFold(face.surface)) return;
    Vec direction = face.place.TurnBack(towards_);
    auto bendsBefore = [&](double t) {
      Vec parameters = face.surface.GetKind() == Surface::kFree ? outline.parameters.At(t) : Vec();
      return Bend(face, outline.curve.At(t), parameters, direction) < 0;
    };
    FindFlips(PlacesOn(outline.curve, outline.from, outline.to), breaks, bendsBefore);
  }

  // Places along an arc, so close that what is asked there changes once at most from one to the next.
  static std::vector<double> PlacesOn(const Curve& curve, double from, double to) {
    constexpr int kSteps = 15;
    std::vector<double> places = {from};
    for (const Curve::Knot& knot : curve.Knots())
      if (knot.t > places.back() && knot.t < to) places.push_back(knot.t);
    if (places.size() < kSteps) {
      places.resize(1);
      for (int i = 1; i < kSteps; ++i) places.push_back(from + i * (to - from) / kSteps);
    }
    places.push_back(to);
    return places;
  }

  // Appends where the answer changes between two places.
  template <class Ask>
  static void FindFlips(const std::vector<double>& places, std::vector<double>& flips, const Ask& ask) {
    auto before = ask(places.front());
    for (std::size_t i = 1; i < places.size(); ++i) {
      auto after = ask(places[i]);
      if (before != after) {
        double low = places[i - 1], high = places[i];
        for (int step = 0; step < 30; ++step) {
          double middle = (low + high) / 2;
          (ask(middle) == before ? low : high) = middle;
        }
        flips.push_back(low);
      }
      before = after;
    }
  }

  void AddCover(int position, const Box& outlines) {
    if (isFromSide_[position]) return;
    const Face& face = shape_.GetFaces()[position];
    Frame place = turn_ * face.place;
    // Who looks at a solid sees the faces that look back.
    if (face.isSolid && face.surface.GetKind() == Surface::kPlane && place.z.z * face.outwards < 0) return;
    Box box = outlines;
    for (int edge : face.edges) box.Add(boxes_[edge]);
    if (const Box& space = face.surface.GetSpace(); !space.IsEmpty()) {
      Box around;
      for (int corner = 0; corner < 8; ++corner)
        around.Add(
            place.Place({corner & 1 ? space.low.x : space.high.x, corner & 2 ? space.low.y : space.high.y,
                         corner & 4 ? space.low.z : space.high.z}));
      if (face.surface.GetKind() == Surface::kFree) box = around;
      box.low.z = around.low.z;
      box.high.z = around.high.z;
    }
    aspect_.covers_.push_back({&face, place, place.TurnBack({0, 0, 1}), box});
  }

  Aspect& aspect_;
  const Shape& shape_;
  Frame turn_;
  Vec towards_;  // the eye, from the shape
  std::vector<Box> boxes_;
  std::vector<char> isFromSide_;  // of each face
};

Aspect::Aspect(const Shape& shape, const Frame& turn) : shape_(shape) {
  AspectMaker(*this, turn).Make();
}

Region::Place Aspect::IsCovered(const Cover& cover, const Vec& point, double tolerance, Search search,
                                std::vector<Hit>& hits) {
  const Face& face = *cover.face;
  Region::Place result = Region::kOutside;
  auto covers = [&](const Hit& hit) {
    // How far the point is from the surface, measured across it.
    const double slope = cover.place.Turn(hit.normal).z * face.outwards / cover.place.Scale();
    if (hit.distance * std::abs(slope) <= tolerance || (face.isSolid && slope < 0)) return false;
    const Region::Place place = face.Locate(hit.parameters, kOnBorder);
    if (place != Region::kOutside) result = place;
    return IsEnough(place, search);
  };
  face.surface.FindCover(cover.place.PlaceBack(point), cover.direction, face.isSolid ? face.outwards : 0,
                         std::cref(covers), hits);
  return result;
}

const Use* Aspect::FindUse(const Line& line, const Cover& cover) const {
  if (line.edge < 0) return nullptr;
  const Edge& edge = shape_.GetEdges()[line.edge];
  const Use *first = shape_.GetUses(edge), *end = first + edge.useCount;
  const Use* found =
      std::find_if(first, end, [&](const Use& use) { return &shape_.GetFaces()[use.face] == cover.face; });
  return found == end ? nullptr : found;
}

bool Aspect::MayEnter(const Line& line, const Cover& cover) const {
  const bool isOnFace = line.face >= 0 && &shape_.GetFaces()[line.face] == cover.face;
  return shape_.CrossesItself() && !isOnFace && !FindUse(line, cover);
}

Vec Aspect::FindGap(const Line& line, double t, const Use& use, const Cover& cover) {
  const Vec point = line.curve.At(t);
  const Vec onFace = cover.face->surface.PointFor(cover.place.PlaceBack(point), use.onSurface.At(t));
  return cover.place.Place(onFace) - point;
}

bool Aspect::HidesAll(const Cover& cover, const std::vector<Vec>& points, double tolerance) {
  const Face& face = *cover.face;
  if (face.isSolid && face.surface.GetKind() != Surface::kPlane && face.outwards < 0) return false;
  std::vector<Vec> own;
  for (const Vec& point : points) own.push_back(cover.place.PlaceBack(point));
  Box before;
  return face.surface.StandsBefore(own, cover.direction, tolerance, before) &&
         face.region.Surrounds(before.Grown(kOnBorder));
}

bool Aspect::HidesEdge(const Cover& cover, const Vec& from, const Vec& to, double tolerance) {
  const Surface& surface = cover.face->surface;
  if (surface.GetKind() != Surface::kPlane) return false;
  std::vector<Hit> hits;
  for (const Vec& end : {from, to}) surface.FindHits(cover.place.PlaceBack(end), cover.direction, hits);
  // Seen askew, the face may be nearer than it is along the line of sight.
  const double slope = std::abs(cover.place.z.z) / cover.place.Scale();
  return hits.size() == 2 && std::min(hits[0].distance, hits[1].distance) * slope > tolerance &&
         cover.face->region.Holds(hits[0].parameters, hits[1].parameters, kOnBorder / 2);
}

// Finds where a curve goes through a face: maybe many times, as through the turns of a spring.
class EntrySearch {
 public:
  EntrySearch(const Cover& cover, const Curve& curve, const Vec& shift, double tolerance,
              std::vector<double>& entries)
      : cover_(cover),
        surface_(cover.face->surface),
        curve_(curve),
        shift_(shift),
        tolerance_(tolerance),
        entries_(entries) {}

  void Search(const Piece& piece) {
    constexpr double kShare = 1e-4;  // of its length, which nobody sees
    straight_ = std::max(kSweptTolerance, kShare * (piece.q - piece.p).Length());
    SearchIn(piece, 20);
  }

 private:
  // Halves the piece until it is as good as straight.
  void SearchIn(const Piece& piece, int depth) {
    if (!MayMeet(piece) || RunsOnSurface(piece)) return;
    if (depth == 0 || piece.bulge + piece.depth <= straight_) return MeetStraight(piece);
    const double middle = (piece.s + piece.t) / 2;
    const Vec at = curve_.At(middle);
    SearchIn(curve_.MakePiece(piece.s, middle, piece.p, at), depth - 1);
    SearchIn(curve_.MakePiece(middle, piece.t, at, piece.q), depth - 1);
  }

  Vec PlaceBack(const Vec& point) const { return cover_.place.PlaceBack(point + shift_); }

  bool MayMeet(const Piece& piece) const {
    return surface_.MayMeet(PlaceBack(piece.p), PlaceBack(piece.q),
                            (piece.bulge + piece.depth + tolerance_) / cover_.place.Scale());
  }

  // As where bodies touch: it goes nowhere in or out.
  bool RunsOnSurface(const Piece& piece) const {
    // Off the middle, where symmetric shapes meet once more.
    const double between = piece.s + 0.47 * (piece.t - piece.s),
                 margin = surface_.GetKind() == Surface::kFree ? kSweptTolerance : tolerance_;
    auto isOn = [&](const Vec& point) {
      return surface_.IsNear(PlaceBack(point), margin / cover_.place.Scale());
    };
    return isOn(piece.p) && isOn(piece.q) && isOn(curve_.At(between));
  }

  void MeetStraight(const Piece& piece) {
    const Vec middle = PlaceBack((piece.p + piece.q) * 0.5),
              half = cover_.place.TurnBack((piece.q - piece.p) * 0.5);
    hits_.clear();
    surface_.FindHits(middle, half, hits_, 1);
    for (const Hit& hit : hits_)
      if (std::abs(hit.distance) <= 1 + 1e-9 &&
          cover_.face->Locate(hit.parameters, tolerance_ + straight_) != Region::kOutside)
        entries_.push_back(FindOnCurve(piece, middle + half * hit.distance, hit));
  }

  // From where the chord goes through the face to where the curve does.
  double FindOnCurve(const Piece& piece, const Vec& at, const Hit& hit) const {
    const double t = piece.s + (hit.distance + 1) / 2 * (piece.t - piece.s);
    if (curve_.GetKind() == Curve::kLine) return t;
    const double speed = cover_.place.TurnBack(curve_.Derivative(t)) * hit.normal;
    if (speed == 0) return t;
    return std::clamp(t + (at - PlaceBack(curve_.At(t))) * hit.normal / speed, piece.s, piece.t);
  }

  const Cover& cover_;
  const Surface& surface_;
  const Curve& curve_;
  Vec shift_;
  double tolerance_;
  double straight_ = 0;  // what bends by less
  std::vector<double>& entries_;
  std::vector<Hit> hits_;
};

void Aspect::FindEntries(const Cover& cover, const Curve& curve, const Piece& piece, const Vec& shift,
                         double tolerance, std::vector<double>& entries) {
  EntrySearch(cover, curve, shift, tolerance, entries).Search(piece);
}

}  // namespace vek::hlr
