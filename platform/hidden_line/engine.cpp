#include "platform/hidden_line/engine.h"

#include <TopoDS_TShape.hxx>
#include <array>
#include <deque>
#include <numbers>

#include "platform/hidden_line/kept_shapes.h"
#include "platform/hidden_line/overlap.h"
#include "platform/hidden_line/parallel.h"
#include "platform/hidden_line/repeated.h"
#include "platform/hidden_line/straight_view.h"

namespace vek::hlr {

namespace {

constexpr int kGroupSize = 8;
// What is shorter is no line of a drawing, and too short to judge. Of tiny bodies it is a share of their
// size.
constexpr double kShortest = 3e-3, kShareOfTinyBodies = 1e-3;

// What an arc turned out to be: visible or not at its start, and where that changes.
struct Sight {
  bool startsVisible = false;
  std::vector<double> changes;
};

}  // namespace

struct Engine::Scene {
  struct Instance {
    const Aspect* aspect;
    Vec shift;
    int firstArc;  // among the arcs of all instances
    bool skipsHidden;
    // An equal one that stands in its place or exactly before it, or itself: that one hides all that this one
    // would hide, and has its lines over those of this one.
    int foremost = 0;
    bool isBehind = false;  // the foremost one
  };
  // Some neighbouring pieces of an arc.
  struct Group {
    int instance, arc, first, count;
  };
  struct PlacedCover {
    int instance, cover;
  };
  // Where to look towards the eye from. What is nearer than the margin touches it.
  struct Spot {
    Vec point;
    double margin;
    // The line that it belongs to, if any.
    int instance = -1;
    const Line* line = nullptr;
    double t = 0;
  };
  // What stood before the spot that was asked about last.
  struct Known {
    int cover = -1;  // -1: nothing yet
    std::vector<Hit> hits;
  };

  Frame view;
  std::vector<std::unique_ptr<const Aspect>> aspects;
  std::vector<Instance> instances;
  std::vector<Group> contours;
  std::vector<PlacedCover> covers;
  BoxTree contourTree, coverTree;
  double loosestContour = 0;  // how far any of their lines may be off its faces
  std::vector<Sight> sights;
  double tolerance = 1e-6;
  double shortest = kShortest;
  Result result;
  std::deque<Curve> joined;  // of stretches that run over the start of their line

  // ---- What stands where ----

  void Place(const std::vector<Body>& bodies, const std::vector<std::shared_ptr<const Shape>>& shapes,
             const Frame& wantedView) {
    std::vector<PlacedShape> placed;
    for (const Body& body : bodies) {
      const Shape* shape = shapes[body.shape].get();
      placed.push_back({shape, body.place * Frame{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, shape->GetOrigin()}});
    }
    view = Straighten(wantedView, placed);
    Frame toView = view.Inverted();
    std::map<std::pair<int, std::array<double, 9>>, int> known;
    std::vector<std::pair<int, Frame>> wanted;
    std::vector<int> aspectOf;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
      const Body& body = bodies[i];
      Frame place = toView * placed[i].place;
      const Vec &x = place.x, &y = place.y, &z = place.z;
      std::array<double, 9> turn = {x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z};
      auto [entry, isNew] = known.try_emplace({body.shape, turn}, static_cast<int>(wanted.size()));
      if (isNew) wanted.push_back({body.shape, {x, y, z, {}}});
      aspectOf.push_back(entry->second);
      instances.push_back({nullptr, place.o, 0, body.skipsHidden});
    }
    for (const auto& [shape, turn] : wanted)
      aspects.push_back(std::make_unique<Aspect>(*shapes[shape], turn));
    int arcs = 0;
    for (std::size_t i = 0; i < instances.size(); ++i) {
      instances[i].aspect = aspects[aspectOf[i]].get();
      instances[i].firstArc = arcs;
      arcs += static_cast<int>(instances[i].aspect->GetArcs().size());
    }
    sights.resize(arcs);
    FindForemostOnes();
  }

  void FindForemostOnes() {
    constexpr double kSamePlace = 1e-7, kBehind = 1e-3;
    std::vector<PlacedPart> parts;
    for (const Instance& instance : instances) parts.push_back({instance.aspect, instance.shift});
    const std::vector<int> foremost = FindForemost(parts, kSamePlace);
    for (std::size_t i = 0; i < instances.size(); ++i) {
      instances[i].foremost = foremost[i];
      instances[i].isBehind = instances[i].shift.z < instances[foremost[i]].shift.z - kBehind;
    }
  }

  static Box BoxOf(const Piece* pieces, int count) {
    Box box;
    for (int i = 0; i < count; ++i) box.Add(pieces[i].GetBox());
    return box;
  }

  void IndexCovers() {
    std::vector<Box> boxes;
    for (int i = 0; i < static_cast<int>(instances.size()); ++i) {
      if (instances[i].foremost != i) continue;
      const std::vector<Cover>& all = instances[i].aspect->GetCovers();
      for (int c = 0; c < static_cast<int>(all.size()); ++c) {
        covers.push_back({i, c});
        boxes.push_back(all[c].box.Moved(instances[i].shift));
      }
    }
    coverTree = BoxTree(boxes);
    tolerance = std::max(1e-6, 1e-9 * coverTree.GetWhole().Size());
  }

  // What passes behind a contour that is hidden itself was hidden before, and stays so.
  void IndexContours(const std::vector<char>& isHidden) {
    std::vector<Box> boxes;
    for (int i = 0; i < static_cast<int>(instances.size()); ++i) {
      if (instances[i].foremost != i) continue;
      const Aspect* aspect = instances[i].aspect;
      const std::vector<Arc>& arcs = aspect->GetArcs();
      for (int a = 0; a < static_cast<int>(arcs.size()); ++a) {
        if (!arcs[a].isContour || arcs[a].isBuried || isHidden[instances[i].firstArc + a]) continue;
        for (int first = 0; first < arcs[a].pieceCount; first += kGroupSize) {
          int count = std::min(kGroupSize, arcs[a].pieceCount - first);
          contours.push_back({i, a, first, count});
          loosestContour = std::max(loosestContour, aspect->GetLines()[arcs[a].line].tolerance);
          boxes.push_back(BoxOf(aspect->GetPieces(arcs[a]) + first, count).Moved(instances[i].shift));
        }
      }
    }
    contourTree = BoxTree(boxes);
  }

  // ---- Visibility ----

  // With `marksCovered`, what lies under other lines need not be looked at.
  void Look(bool marksCovered) {
    std::vector<int> instanceOf(sights.size());
    for (int i = 0; i < static_cast<int>(instances.size()); ++i)
      for (std::size_t a = 0; a < instances[i].aspect->GetArcs().size(); ++a)
        instanceOf[instances[i].firstArc + a] = i;
    auto forEachArc = [&](const auto& act) {
      ForEach(static_cast<int>(sights.size()), 32, [&](int i) {
        const Instance& instance = instances[instanceOf[i]];
        const int arc = i - instance.firstArc;
        const bool liesUnderAnother = instance.isBehind && marksCovered;
        if (!liesUnderAnother && !instance.aspect->GetArcs()[arc].isBuried) act(i, instanceOf[i], arc);
      });
    };
    const BoxTree bodies = IndexBodies();
    shortest = std::min(kShortest, kShareOfTinyBodies * bodies.GetWhole().Size());
    std::vector<char> isFree(sights.size());
    forEachArc([&](int i, int instance, int arc) { isFree[i] = StandsFree(bodies, instance, arc); });
    const std::vector<int> alike = FindAlike(isFree);
    std::vector<char> isHidden(sights.size());
    forEachArc([&](int i, int instance, int arc) {
      if (alike[i] == i) isHidden[i] = IsBehindOneFace(instance, arc);
    });
    for (std::size_t i = 0; i < sights.size(); ++i) isHidden[i] = isHidden[alike[i]];
    IndexContours(isHidden);
    forEachArc([&](int i, int instance, int arc) {
      if (alike[i] == i && !isHidden[i]) sights[i] = LookAt(instance, arc);
    });
    for (std::size_t i = 0; i < sights.size(); ++i)
      if (alike[i] != static_cast<int>(i)) sights[i] = sights[alike[i]];
  }

  // By the boxes of whole bodies.
  BoxTree IndexBodies() const {
    std::map<const Aspect*, Box> boxes;
    for (const auto& aspect : aspects) {
      Box& box = boxes[aspect.get()];
      for (const Cover& cover : aspect->GetCovers()) box.Add(cover.box);
      for (const Arc& arc : aspect->GetArcs()) box.Add(BoxOf(aspect->GetPieces(arc), arc.pieceCount));
    }
    std::vector<Box> placed;
    for (const Instance& instance : instances) placed.push_back(boxes[instance.aspect].Moved(instance.shift));
    return BoxTree(placed);
  }

  // Whether no other body comes near the arc, or stands before it.
  bool StandsFree(const BoxTree& bodies, int instance, int number) const {
    const Aspect& aspect = *instances[instance].aspect;
    const Arc& arc = aspect.GetArcs()[number];
    Box box = BoxOf(aspect.GetPieces(arc), arc.pieceCount).Moved(instances[instance].shift).Grown(tolerance);
    box.high.z = 1e300;
    return !bodies.Search([&](const Box& other) { return other.Meets(box); },
                          [&](int other) { return other != instance; });
  }

  // Of each arc the first one that looks the same: in equal bodies those do that stand free, or in one place.
  std::vector<int> FindAlike(const std::vector<char>& isFree) const {
    std::map<const Aspect*, std::vector<int>> firstFree;
    std::vector<int> alike(isFree.size());
    for (const Instance& instance : instances) {
      const Instance& seen = instance.isBehind ? instance : instances[instance.foremost];
      std::vector<int>& first = firstFree[instance.aspect];
      first.resize(instance.aspect->GetArcs().size(), -1);
      for (int a = 0; a < static_cast<int>(first.size()); ++a) {
        const int arc = seen.firstArc + a;
        if (isFree[arc] && first[a] < 0) first[a] = arc;
        alike[instance.firstArc + a] = isFree[arc] ? first[a] : arc;
      }
    }
    return alike;
  }

  Sight LookAt(int instance, int number) const {
    const Aspect& aspect = *instances[instance].aspect;
    const Arc& arc = aspect.GetArcs()[number];
    const Line& line = aspect.GetLines()[arc.line];
    const std::vector<Range> underLines = FindRangesUnderLines(instance, number);
    std::vector<double> ends = FindChanges(instance, number, underLines);
    ends.push_back(arc.to);
    Sight sight;
    double from = arc.from;
    bool isFirst = true, isVisible = false;
    Known known;
    for (double to : ends) {
      if (IsShort(line.curve, from, to) && !(isFirst && to == arc.to)) continue;
      auto isVisibleAt = [&](double aside) { return IsVisible(instance, line, from, to, aside, known); };
      const bool isNext = !Hold(underLines, (from + to) / 2, (from + to) / 2) &&
                          (isVisibleAt(0) || (arc.aside != 0 && isVisibleAt(arc.aside)));
      if (isFirst) sight.startsVisible = isNext;
      if (!isFirst && isNext != isVisible) sight.changes.push_back(from);
      isVisible = isNext;
      isFirst = false;
      from = to;
    }
    return sight;
  }

  // Most that is hidden lies behind one face, as that of a housing: that is found fast, whatever else stands
  // around. What runs straight may run along the border of that face, as edges of parts on one floor do.
  bool IsBehindOneFace(int instance, int number) const {
    const Aspect& aspect = *instances[instance].aspect;
    const Arc& arc = aspect.GetArcs()[number];
    const Line& line = aspect.GetLines()[arc.line];
    const Vec& shift = instances[instance].shift;
    const Box box = BoxOf(aspect.GetPieces(arc), arc.pieceCount).Moved(shift);
    const std::vector<Vec> around = Enclose(line.curve, arc, box, shift);
    const bool isStraight = around.size() == 2;
    const double slack = isStraight ? tolerance : 0;
    return coverTree.Search(
        [&](const Box& cover) {
          return cover.low.x - slack < box.low.x && box.high.x < cover.high.x + slack &&
                 cover.low.y - slack < box.low.y && box.high.y < cover.high.y + slack &&
                 box.high.z < cover.high.z;
        },
        [&](int item) {
          const Instance& other = instances[covers[item].instance];
          const Cover& cover = other.aspect->GetCovers()[covers[item].cover];
          std::vector<Vec> own = around;
          for (Vec& point : own) point = point - other.shift;
          const bool isHidden =
              (isStraight && Aspect::HidesEdge(cover, own[0], own[1], line.tolerance + tolerance)) ||
              Aspect::HidesAll(cover, own, tolerance);
          // An edge that lies a little under its own face only seems to be hidden by it.
          return isHidden && !(covers[item].instance == instance && aspect.FindUse(line, cover));
        });
  }

  // Points with all of the arc between or behind them: two where it runs straight in the view.
  static std::vector<Vec> Enclose(const Curve& curve, const Arc& arc, const Box& box, const Vec& shift) {
    Vec from = curve.At(arc.from) + shift, to = curve.At(arc.to) + shift;
    if (curve.GetKind() == Curve::kLine) return {from, to};
    if (curve.GetKind() == Curve::kConic && curve.IsFolded()) {
      from.z = to.z = box.high.z;
      return {from, to};
    }
    std::vector<Vec> corners;
    for (double x : {box.low.x, box.high.x})
      for (double y : {box.low.y, box.high.y}) corners.push_back({x, y, box.high.z});
    return corners;
  }

  bool IsShort(const Curve& curve, double from, double to) const {
    return (curve.At(to) - curve.At(from)).Length() < shortest &&
           Length2(curve.Derivative(from)) * (to - from) < 300 * shortest;
  }

  // Between two parameters of an arc.
  using Range = std::pair<double, double>;

  static bool Hold(const std::vector<Range>& ranges, double from, double to) {
    return std::any_of(ranges.begin(), ranges.end(),
                       [&](const Range& range) { return range.first <= from && to <= range.second; });
  }

  // Where the arc runs under nearer lines, as closely as edges lie on their faces. So do the turns of a
  // thread that is seen along it: they peep out here and there by less than anybody sees, but thousands of
  // times.
  std::vector<Range> FindRangesUnderLines(int instance, int number) const {
    const Aspect& aspect = *instances[instance].aspect;
    const Arc& arc = aspect.GetArcs()[number];
    const Line& line = aspect.GetLines()[arc.line];
    std::vector<Range> ranges;
    if (line.tolerance + loosestContour <= kSweptTolerance) return ranges;
    for (int i = 0; i < arc.pieceCount; ++i) {
      const Piece& piece = aspect.GetPieces(arc)[i];
      Box before = piece.GetBox().Moved(instances[instance].shift).Grown(kWidestGap);
      before.low.z = before.high.z;
      before.high.z = 1e300;
      contourTree.Search([&](const Box& other) { return other.Meets(before); },
                         [&](int item) {
                           AddRangesUnder(contours[item], before.low.z, instance, arc, piece, ranges);
                           return false;
                         });
    }
    return Join(line.curve, std::move(ranges));
  }

  // Where a piece of an arc runs under those of a contour that are nearer than `depth`.
  void AddRangesUnder(const Group& before, double depth, int instance, const Arc& arc, const Piece& piece,
                      std::vector<Range>& ranges) const {
    const Aspect &aspect = *instances[instance].aspect, &other = *instances[before.instance].aspect;
    const Arc& contour = other.GetArcs()[before.arc];
    const Line &line = aspect.GetLines()[arc.line], &otherLine = other.GetLines()[contour.line];
    const double apart = std::min(line.tolerance + otherLine.tolerance, kWidestGap);
    if (apart <= kSweptTolerance) return;
    const Vec& shift = instances[before.instance].shift;
    const Piece* first = other.GetPieces(contour) + before.first;
    for (const Piece* next = first; next != first + before.count; ++next) {
      if (next->GetBox().low.z + shift.z < depth) continue;
      if (const auto range =
              FindCommon(line.curve, piece, otherLine.curve, *next, shift - instances[instance].shift, apart))
        ranges.push_back(*range);
    }
  }

  // Also those between which there is a gap that nobody sees, as where one turn of a thread ends.
  static std::vector<Range> Join(const Curve& curve, std::vector<Range> ranges) {
    std::sort(ranges.begin(), ranges.end());
    std::vector<Range> joined;
    for (const auto& [from, to] : ranges) {
      if (joined.empty() || (from > joined.back().second &&
                             Length2(curve.At(from) - curve.At(joined.back().second)) > kWidestGap))
        joined.emplace_back(from, to);
      else
        joined.back().second = std::max(joined.back().second, to);
    }
    return joined;
  }

  // Where the arc's visibility may change, rising.
  std::vector<double> FindChanges(int instance, int number, const std::vector<Range>& underLines) const {
    const Aspect& aspect = *instances[instance].aspect;
    const Arc& arc = aspect.GetArcs()[number];
    std::vector<double> changes;
    for (int first = 0; first < arc.pieceCount; first += kGroupSize) {
      Group group = {instance, number, first, std::min(kGroupSize, arc.pieceCount - first)};
      const Piece* pieces = aspect.GetPieces(arc) + first;
      if (Hold(underLines, pieces[0].s, pieces[group.count - 1].t)) continue;
      Box box =
          BoxOf(aspect.GetPieces(arc) + first, group.count).Moved(instances[instance].shift).Grown(tolerance);
      FindEntries(group, box, changes);
      box.high.z = 1e300;  // whatever stands before it
      FindPassages(group, box, changes);
    }
    std::erase_if(changes, [&](double change) { return Hold(underLines, change, change); });
    for (const auto& [from, to] : underLines) changes.insert(changes.end(), {from, to});
    std::sort(changes.begin(), changes.end());
    // Parts in a row change it at the same places, thousands of times.
    changes.erase(std::unique(changes.begin(), changes.end()), changes.end());
    return changes;
  }

  // The turns of a coil look the same along its axis. As exactly as other curves are compared, they would
  // cross each other everywhere.
  double FindTolerance(const Curve& a, const Curve& b) const {
    const bool isFree = a.GetKind() == Curve::kChain || b.GetKind() == Curve::kChain;
    return isFree ? std::max(tolerance, kSweptTolerance) : tolerance;
  }

  // Where it passes behind a contour.
  void FindPassages(const Group& group, const Box& box, std::vector<double>& changes) const {
    const Instance& instance = instances[group.instance];
    const Arc& arc = instance.aspect->GetArcs()[group.arc];
    const Curve& curve = instance.aspect->GetLines()[arc.line].curve;
    const Piece* pieces = instance.aspect->GetPieces(arc);
    std::vector<Contact> contacts;
    contourTree.Search([&](const Box& other) { return other.Meets(box); },
                       [&](int item) {
                         const Group& before = contours[item];
                         const Instance& other = instances[before.instance];
                         const Arc& contour = other.aspect->GetArcs()[before.arc];
                         const Piece* others = other.aspect->GetPieces(contour);
                         const Curve& otherCurve = other.aspect->GetLines()[contour.line].curve;
                         bool isSame = before.instance == group.instance && before.arc == group.arc;
                         double apart = FindTolerance(curve, otherCurve);
                         for (int i = group.first; i < group.first + group.count; ++i) {
                           for (int j = before.first; j < before.first + before.count; ++j) {
                             if (isSame && std::abs(i - j) <= 1) continue;
                             contacts.clear();
                             FindContacts(curve, pieces[i], otherCurve, others[j],
                                          other.shift - instance.shift, apart, contacts);
                             for (const Contact& contact : contacts)
                               if (contact.ahead >= -tolerance) changes.push_back(contact.s);
                           }
                         }
                         return false;
                       });
  }

  // Where it goes into another body, or into its own one where that crosses itself.
  void FindEntries(const Group& group, const Box& box, std::vector<double>& changes) const {
    const Instance& instance = instances[group.instance];
    const Arc& arc = instance.aspect->GetArcs()[group.arc];
    const Line& line = instance.aspect->GetLines()[arc.line];
    const Piece* pieces = instance.aspect->GetPieces(arc);
    coverTree.Search([&](const Box& other) { return other.Meets(box); },
                     [&](int item) {
                       const Instance& other = instances[covers[item].instance];
                       const Cover& cover = other.aspect->GetCovers()[covers[item].cover];
                       if (covers[item].instance == group.instance && !instance.aspect->MayEnter(line, cover))
                         return false;
                       for (int i = group.first; i < group.first + group.count; ++i)
                         Aspect::FindEntries(cover, line.curve, pieces[i], instance.shift - other.shift,
                                             tolerance, changes);
                       return false;
                     });
  }

  // Looks so far to the left of the line.
  bool IsVisible(int instance, const Line& line, double from, double to, double aside, Known& known) const {
    auto probe = [&](double ratio, Aspect::Search search) {
      const double t = from + ratio * (to - from);
      const Vec along = line.curve.Derivative(t), toLeft = Vec{-along.y, along.x, 0}.Unit();
      const Vec point = line.curve.At(t) + instances[instance].shift + toLeft * aside;
      return Probe({point, line.tolerance + tolerance, instance, &line, t}, search, known);
    };
    // Right behind the edge of two faces nothing can be told: then another place must do.
    constexpr std::array kPlaces = {0.48, 0.37, 0.71, 0.13};
    for (std::size_t i = 0; i < kPlaces.size(); ++i) {
      const Region::Place place = probe(kPlaces[i], Aspect::kAnything);
      if (place == Region::kInside) return false;
      if (place == Region::kBorder) continue;
      // Whether anything else covered the places before is asked only now: hundreds of edges may stand behind
      // each other, of parts on one floor or of the waves of a long face.
      return std::none_of(kPlaces.begin(), kPlaces.begin() + i, [&](double ratio) {
        return probe(ratio, Aspect::kInsideBeforeBorder) == Region::kInside;
      });
    }
    return false;
  }

  // Whether anything stands before the spot. Mostly that is the face that stood before the last one, too.
  Region::Place Probe(const Spot& spot, Aspect::Search search, Known& known) const {
    Region::Place result = Region::kOutside;
    auto ask = [&](int item) {
      const Region::Place place = ProbeCover(item, spot, search, known.hits);
      if (place == Region::kOutside) return false;
      result = place;
      known.cover = item;
      return Aspect::IsEnough(place, search);
    };
    const int last = known.cover;
    if (last >= 0 && IsBefore(GetBox(last), spot.point) && ask(last)) return result;
    coverTree.Search([&](const Box& box) { return IsBefore(box, spot.point); },
                     [&](int item) { return item != last && ask(item); });
    return result;
  }

  Region::Place ProbeCover(int item, const Spot& spot, Aspect::Search search, std::vector<Hit>& hits) const {
    const Instance& instance = instances[covers[item].instance];
    const Cover& cover = instance.aspect->GetCovers()[covers[item].cover];
    const Vec point = spot.point - instance.shift;
    const Region::Place place = Aspect::IsCovered(cover, point, spot.margin, search, hits);
    if (place == Region::kOutside || covers[item].instance != spot.instance) return place;
    // An edge that lies a little under its own face is not hidden by it.
    const Use* use = instance.aspect->FindUse(*spot.line, cover);
    if (!use) return place;
    const Vec gap = Aspect::FindGap(*spot.line, spot.t, *use, cover);
    return Aspect::IsCovered(cover, point + gap, spot.margin, search, hits);
  }

  // As it stands in the tree of covers.
  Box GetBox(int item) const {
    const Instance& instance = instances[covers[item].instance];
    return instance.aspect->GetCovers()[covers[item].cover].box.Moved(instance.shift);
  }

  static bool IsBefore(const Box& box, const Vec& point) {
    return box.low.x <= point.x && point.x <= box.high.x && box.low.y <= point.y && point.y <= box.high.y &&
           box.high.z > point.z;
  }

  // ---- Result ----

  void Collect() {
    std::size_t count = 0;
    for (const Sight& sight : sights) count += 1 + sight.changes.size();
    result.stretches.reserve(count);
    for (int i = 0; i < static_cast<int>(instances.size()); ++i) {
      const std::vector<Arc>& arcs = instances[i].aspect->GetArcs();
      for (std::size_t a = 0; a < arcs.size();) {
        std::size_t end = a + 1;
        while (end < arcs.size() && arcs[end].line == arcs[a].line) ++end;
        CollectLine(i, static_cast<int>(a), static_cast<int>(end));
        a = end;
      }
    }
  }

  void CollectLine(int instance, int firstArc, int endArc) {
    const Aspect& aspect = *instances[instance].aspect;
    const Line& line = aspect.GetLines()[aspect.GetArcs()[firstArc].line];
    const Edge* edge = line.edge >= 0 ? &aspect.GetShape().GetEdges()[line.edge] : nullptr;
    bool isSmooth = edge && edge->isSmooth, isWire = edge && !edge->useCount;
    std::vector<Stretch>& stretches = result.stretches;
    std::size_t first = stretches.size();
    for (int a = firstArc; a < endArc; ++a) {
      const Arc& arc = aspect.GetArcs()[a];
      const Sight& sight = sights[instances[instance].firstArc + a];
      bool isVisible = sight.startsVisible;
      double from = arc.from;
      for (std::size_t i = 0; i <= sight.changes.size(); ++i, isVisible = !isVisible) {
        double to = i < sight.changes.size() ? sight.changes[i] : arc.to;
        Stretch next = {instance + 1,
                        line.edge,
                        line.face,
                        isVisible ? kVisible : kHidden,
                        arc.isOutline,
                        isSmooth,
                        isWire,
                        &line.curve,
                        instances[instance].shift,
                        from,
                        to};
        if (stretches.size() > first && Continues(stretches.back(), next))
          stretches.back().to = to;
        else
          stretches.push_back(next);
        from = to;
      }
    }
    auto isPoint = [&](const Stretch& stretch) { return IsPoint(stretch); };
    stretches.erase(std::remove_if(stretches.begin() + first, stretches.end(), isPoint), stretches.end());
    if (line.isClosed && stretches.size() > first + 1) JoinEnds(line, first);
    if (!instances[instance].skipsHidden) return;
    auto isHidden = [](const Stretch& stretch) { return stretch.visibility == kHidden; };
    stretches.erase(std::remove_if(stretches.begin() + first, stretches.end(), isHidden), stretches.end());
  }

  bool IsPoint(const Stretch& stretch) const {
    // Seen along its axis a coil of an even number of turns has its middle above its start.
    constexpr double kOffTheMiddle = 0.382;
    const Vec start = stretch.At(stretch.from),
              between = stretch.At(stretch.from + kOffTheMiddle * (stretch.to - stretch.from));
    return Length2(stretch.At(stretch.to) - start) < shortest && Length2(between - start) < shortest;
  }

  // Of a closed line that was cut open at its start.
  void JoinEnds(const Line& line, std::size_t first) {
    std::vector<Stretch>& stretches = result.stretches;
    Stretch &begin = stretches[first], &last = stretches.back();
    bool isChain = line.curve.GetKind() == Curve::kChain;
    double turn = isChain ? line.curve.Knots().back().t - line.curve.Knots().front().t : 2 * std::numbers::pi;
    if (std::abs(last.to - begin.from - turn) > 1e-9 || last.visibility != begin.visibility ||
        last.isOutline != begin.isOutline || line.curve.IsTurningAt(begin.from))
      return;
    if (isChain) {
      joined.push_back(line.curve.OverTheEnd(last.from, begin.to));
      last.curve = &joined.back();
    }
    last.to = begin.to + turn;
    stretches.erase(stretches.begin() + first);
  }

  static bool Continues(const Stretch& before, const Stretch& next) {
    return before.visibility == next.visibility && before.isOutline == next.isOutline &&
           std::abs(next.from - before.to) < 1e-9 && !next.curve->IsTurningAt(next.from);
  }
};

Engine::Engine() = default;
Engine::~Engine() = default;

int Engine::Add(const TopoDS_Shape& shape, const gp_Trsf& placement) {
  // Where a shape stands is part of its placement: so copies that were moved are still the same.
  auto [entry, isNew] = knownShapes_.try_emplace(shape.TShape().get(), static_cast<int>(shapes_.size()));
  if (isNew) {
    sources_.push_back(shape.Located({}));
    shapes_.push_back(nullptr);
  }
  return AddBody(entry->second, placement * shape.Location().Transformation());
}

int Engine::Add(std::shared_ptr<const Shape> shape, const gp_Trsf& placement) {
  auto [entry, isNew] = knownShapes_.try_emplace(shape.get(), static_cast<int>(shapes_.size()));
  if (isNew) {
    sources_.emplace_back();
    shapes_.push_back(std::move(shape));
  }
  return AddBody(entry->second, placement);
}

int Engine::AddBody(int shape, const gp_Trsf& placement) {
  bodies_.push_back({shape, ToFrame(placement)});
  return static_cast<int>(bodies_.size());
}

void Engine::SetView(const Vec& origin, const Vec& right, const Vec& up) {
  view_ = {right, up, right ^ up, origin};
}

void Engine::Clear() {
  scene_.reset();
  shapes_.clear();
  sources_.clear();
  knownShapes_.clear();
  bodies_.clear();
}

const Result& Engine::Compute(bool marksCovered) {
  KeptShapes::Tidy();
  ForEach(static_cast<int>(shapes_.size()), 1, [&](int i) {
    if (!shapes_[i]) shapes_[i] = KeptShapes::Get(sources_[i]);
  });
  scene_ = std::make_unique<Scene>();
  scene_->Place(bodies_, shapes_, view_);
  scene_->IndexCovers();
  scene_->Look(marksCovered);
  scene_->Collect();
  scene_->result.supports = FindSupports(scene_->result.stretches, marksCovered);
  // What is left of a line between two cuts.
  std::erase_if(scene_->result.stretches, [&](const Stretch& stretch) { return scene_->IsPoint(stretch); });
  return scene_->result;
}

Region::Place Engine::IsCovered(const Vec& point) const {
  constexpr double kTouching = 1e-4;  // what lies on the point's own face
  Scene::Known known;
  return scene_->Probe({scene_->view.PlaceBack(point), kTouching}, Aspect::kInsideBeforeBorder, known);
}

const Shape& Engine::GetShape(int body) const {
  return *shapes_[bodies_[body - 1].shape];
}

}  // namespace vek::hlr
