/*
 * Relieves a boolean operation of the features that its tool does not come near. The constructor
 * collects the inner loops of plane faces, gathers faces into groups by union-find, and decides
 * which groups can go. TakeOut builds the object without them, for the caller to run the operation
 * on. PutBack follows the bared faces through the operation's history, hands each kept loop to the
 * piece that now surrounds it, adds the features' faces and chains the histories. TakeOut must run
 * before PutBack, since it fills bare_ and trims gone_.
 */
#include "platform/geometry/distant_features.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepTools.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Precision.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <numeric>

namespace vek::geometry {

namespace {

Bnd_Box BoxOf(const TopoDS_Shape& shape) {
  Bnd_Box box;
  BRepBndLib::Add(shape, box);
  return box;
}

// `false` spares the computation of the face's parameter bounds, which the type of its surface
// does not need.
bool IsPlane(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane;
}

// The same shape with other faces; `change` answers null for one that goes. Faces may join those of a shell.
TopoDS_Shape Rebuild(const TopoDS_Shape& shape,
                     const std::function<TopoDS_Shape(const TopoDS_Shape&)>& change,
                     const std::function<void(const TopoDS_Shape&, TopoDS_Shape&)>& complete) {
  if (shape.ShapeType() == TopAbs_FACE) return change(shape);
  if (shape.ShapeType() > TopAbs_FACE) return shape;
  // The empty copy keeps orientation and location. The iterator hands out parts with both applied
  // and Add takes them off again, so a reversed or moved shape comes out as it went in.
  TopoDS_Shape copy = shape.EmptyCopied();
  BRep_Builder builder;
  for (TopoDS_Iterator part(shape); part.More(); part.Next())
    if (const TopoDS_Shape changed = Rebuild(part.Value(), change, complete); !changed.IsNull())
      builder.Add(copy, changed);
  if (shape.ShapeType() == TopAbs_SHELL) complete(shape, copy);
  copy.Closed(shape.Closed());
  return copy;
}

TopoDS_Shape WithLoops(const TopoDS_Shape& face, const std::vector<TopoDS_Shape>& loops,
                       const std::function<bool(const TopoDS_Shape&)>& keeps) {
  // Loop wires are stored as they run in a forward host. On a reversed copy Add would turn them
  // round, so the orientation comes back only at the end.
  const TopoDS_Shape forward = face.Oriented(TopAbs_FORWARD);
  TopoDS_Shape copy = forward.EmptyCopied();
  BRep_Builder builder;
  for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
    if (keeps(wire.Value())) builder.Add(copy, wire.Value());
  for (const TopoDS_Shape& loop : loops) builder.Add(copy, loop);
  return copy.Oriented(face.Orientation());
}

}  // namespace

// The kernel's maps count from 1: number 0 is faces_(1).
const TopoDS_Face& DistantFeatures::GetFace(int number) const {
  return TopoDS::Face(faces_(number + 1));
}

// ---- What stands on what ----

static bool IsSolid(const TopoDS_Shape& shape) {
  return TopExp_Explorer(shape, TopAbs_SOLID).More();
}

// Only decides, and leaves the object as it is. After an early return gone_ is empty, so AreMany
// answers false.
DistantFeatures::DistantFeatures(const TopoDS_Shape& object, const TopoDS_Shape& tool, bool keepsInside)
    : object_(object), tool_(tool), keepsInside_(keepsInside), reach_(tool) {
  // A skin leaves its own faces, or nothing changes.
  if (!IsSolid(object) || !(IsSolid(tool) || keepsInside)) return;
  TopExp::MapShapes(object, TopAbs_FACE, faces_);
  for (int i = 0; i < faces_.Extent(); ++i) {
    const TopoDS_Shape host = GetFace(i).Oriented(TopAbs_FORWARD);
    if (host.NbChildren() < 2 || !IsPlane(GetFace(i))) continue;
    const TopoDS_Wire outer = BRepTools::OuterWire(TopoDS::Face(host));
    for (TopoDS_Iterator wire(host); wire.More(); wire.Next())
      if (wire.Value().ShapeType() == TopAbs_WIRE && !wire.Value().IsSame(outer))
        loops_.push_back({i, wire.Value()});
  }
  if (loops_.empty()) return;
  FindGroups();
  for (std::size_t i = 0; i < loops_.size(); ++i) {
    const Loop& loop = loops_[i];
    // Loops whose host goes as well are still among these, such as a hole in the top of a boss
    // that is taken out. TakeOut drops them.
    if (loop.feature >= 0 && IsTakenOut(loop.feature)) gone_.push_back(static_cast<int>(i));
  }
}

// Faces that share an edge outside the loops fall into one group. In a plate with one round
// through hole, top, bottom and sides make one group and the hole's cylinder another, which stands
// on two loops and carries none. Inner loops of curved faces are not in loops_, so a hole there
// belongs to the group of that face.
void DistantFeatures::FindGroups() {
  TopTools_IndexedDataMapOfShapeListOfShape facesOf;
  TopExp::MapShapesAndAncestors(object_, TopAbs_EDGE, TopAbs_FACE, facesOf);
  std::vector<int> loopOf(facesOf.Extent(), -1);
  for (std::size_t i = 0; i < loops_.size(); ++i)
    for (TopoDS_Iterator edge(loops_[i].wire); edge.More(); edge.Next())
      loopOf[facesOf.FindIndex(edge.Value()) - 1] = static_cast<int>(i);

  std::vector<int> group(faces_.Extent());
  std::iota(group.begin(), group.end(), 0);
  // Each step also hooks the face to its grandparent, which keeps the chains short.
  auto find = [&](int face) {
    while (group[face] != face) face = group[face] = group[group[face]];
    return face;
  };
  // An edge without faces has an empty list; First is asked only inside the loop over that list.
  for (int i = 0; i < facesOf.Extent(); ++i)
    if (loopOf[i] < 0)
      for (const TopoDS_Shape& face : facesOf(i + 1))
        group[find(faces_.FindIndex(face) - 1)] = find(faces_.FindIndex(facesOf(i + 1).First()) - 1);

  // A group has the number of its root face. The entries of other faces stay empty, and no loop
  // refers to them.
  groups_.resize(faces_.Extent());
  for (int i = 0; i < faces_.Extent(); ++i) groups_[find(i)].faces.push_back(i);
  // Tells a loop not yet looked at from one where several groups meet, as both have feature -1.
  std::vector<bool> isMet(loops_.size(), false);
  for (int i = 0; i < facesOf.Extent(); ++i) {
    if (loopOf[i] < 0) continue;
    Loop& loop = loops_[loopOf[i]];
    for (const TopoDS_Shape& face : facesOf(i + 1)) {
      const int number = faces_.FindIndex(face) - 1, other = find(number);
      if (number == loop.host) continue;
      if (!isMet[loopOf[i]]) loop.feature = other;
      isMet[loopOf[i]] = true;
      if (loop.feature == other) continue;
      if (loop.feature >= 0) groups_[loop.feature].state = Group::kStays;
      groups_[other].state = Group::kStays;
      loop.feature = -1;
    }
  }
  for (std::size_t i = 0; i < loops_.size(); ++i) {
    const int host = find(loops_[i].host), feature = loops_[i].feature;
    groups_[host].carries.push_back(static_cast<int>(i));
    // A feature can be its own host's group: a pocket that also cuts the border of a side face is
    // joined to the body by that border's edges.
    if (feature < 0 || feature == host)
      groups_[host].state = Group::kStays;
    else
      groups_[feature].stands.push_back(static_cast<int>(i));
  }
}

// With all that stands on it.
bool DistantFeatures::IsTakenOut(int number) {
  Group& group = groups_[number];
  if (group.state != Group::kUnknown) return group.state == Group::kTakenOut;
  group.state = Group::kStays;  // also for whoever asks on the way: what stands on itself is no feature
  // The main body stands on nothing and stays.
  if (group.stands.empty()) return false;
  for (int face : group.faces) group.box.Add(BoxOf(GetFace(face)));
  if (reach_.IsNear(group.box)) return false;
  // A group goes only with all that it carries, else a feature that stays would lose its host. If
  // a hole in a boss is near the tool, the boss stays; if only the boss is near, the hole can
  // still go alone.
  for (int loop : group.carries)
    if (loops_[loop].feature < 0 || !IsTakenOut(loops_[loop].feature)) return false;
  group.state = Group::kTakenOut;
  return true;
}

// ---- Out and in ----

TopoDS_Shape DistantFeatures::TakeOut() {
  std::vector<bool> isGone(faces_.Extent(), false);
  for (const Group& group : groups_)
    if (group.state == Group::kTakenOut)
      for (int face : group.faces) isGone[face] = true;
  // A wire on a face that goes leaves with it, and AddFeature brings both back together.
  std::erase_if(gone_, [&](int loop) { return isGone[loops_[loop].host]; });
  std::map<int, TopTools_IndexedMapOfShape> loopsOf;
  for (int loop : gone_) loopsOf[loops_[loop].host].Add(loops_[loop].wire);
  for (const auto& [host, loops] : loopsOf)
    bare_.Bind(faces_(host + 1),
               WithLoops(faces_(host + 1), {},
                         [&, &gone = loops](const TopoDS_Shape& wire) { return !gone.Contains(wire); }));
  return Rebuild(
      object_,
      [&](const TopoDS_Shape& face) {
        if (isGone[faces_.FindIndex(face) - 1]) return TopoDS_Shape();
        const TopoDS_Shape* bare = bare_.Seek(face);
        // The map ignores orientation, so the bare face takes that of the place where it is used.
        return bare ? bare->Oriented(face.Orientation()) : face;
      },
      [](const TopoDS_Shape&, TopoDS_Shape&) {});
}

// None crosses the skin of the tool: any point of a feature tells.
std::vector<bool> DistantFeatures::FindKept() const {
  std::vector<bool> isKept(groups_.size(), false);
  // A tool without volume has no inside, so nothing that was taken out comes back.
  if (!IsSolid(tool_)) return isKept;
  const Bnd_Box around = BoxOf(tool_);
  BRepClass3d_SolidClassifier inside(tool_);
  for (std::size_t i = 0; i < groups_.size(); ++i) {
    if (groups_[i].state != Group::kTakenOut) continue;
    bool isInside = !around.IsOut(groups_[i].box);
    if (isInside) {
      const TopExp_Explorer vertex(GetFace(groups_[i].faces[0]), TopAbs_VERTEX);
      inside.Perform(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())), Precision::Confusion());
      isInside = inside.State() == TopAbs_IN;
    }
    // With keepsInside false, a feature outside gives false == false and is kept, and one inside
    // is dropped.
    isKept[i] = isInside == keepsInside_;
  }
  return isKept;
}

// A face of the result that a plane face with loops became, wholly or in part.
struct DistantFeatures::Piece {
  bool Surrounds(const gp_Pnt2d& point) {
    // Made at first need and kept for further loops; a host left in one piece never asks.
    if (!inside) inside = std::make_unique<BRepTopAdaptor_FClass2d>(face, Precision::Confusion());
    return inside->Perform(point) == TopAbs_IN;
  }
  TopoDS_Face face;
  std::unique_ptr<BRepTopAdaptor_FClass2d> inside;
  std::vector<TopoDS_Shape> loops;
  std::vector<int> features;  // that stand on them
};

class DistantFeatures::Pieces {
 public:
  explicit Pieces(const TopoDS_Shape& result) { TopExp::MapShapes(result, TopAbs_FACE, faces_); }
  // What became of the face.
  std::vector<Piece*> Follow(const TopoDS_Shape& face, BRepTools_History& history) {
    // The history lists nothing for a face that is unchanged or deleted. Looking up the face
    // itself tells them apart: a deleted one has index 0 and is skipped.
    TopTools_ListOfShape images = history.Modified(face);
    if (images.IsEmpty()) images.Append(face);
    std::vector<Piece*> found;
    for (const TopoDS_Shape& image : images) {
      const int number = faces_.FindIndex(image);
      if (!number) continue;
      // Callers hold these pointers while more pieces are added, which a std::map allows. Hosts
      // merged into one face share a piece.
      found.push_back(&pieces_[number]);
      found.back()->face = TopoDS::Face(faces_(number));
    }
    return found;
  }
  // Null for other faces.
  const Piece* Find(const TopoDS_Shape& face) const {
    const auto found = pieces_.find(faces_.FindIndex(face));
    return found == pieces_.end() ? nullptr : &found->second;
  }

 private:
  TopTools_IndexedMapOfShape faces_;
  std::map<int, Piece> pieces_;  // by the number of their face
};

// Null when the loop does not fit into any.
DistantFeatures::Piece* DistantFeatures::FindAround(const Loop& loop,
                                                    const std::vector<Piece*>& pieces) const {
  const TopoDS_Face& host = GetFace(loop.host);
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) curve =
      BRep_Tool::CurveOnSurface(TopoDS::Edge(TopoDS_Iterator(loop.wire).Value()), host, first, last);
  if (curve.IsNull()) return nullptr;
  Piece* around = nullptr;
  // The middle of the loop's first edge stands for the whole loop. A single piece is taken
  // untested; with no piece, the answer is null.
  for (Piece* piece : pieces)
    if (pieces.size() == 1 || piece->Surrounds(curve->Value((first + last) / 2))) around = piece;
  TopLoc_Location here, there;
  // The parameters of another surface may be others.
  const bool isSameSurface =
      around && BRep_Tool::Surface(around->face, here) == BRep_Tool::Surface(host, there) && here == there;
  return isSameSurface ? around : nullptr;
}

bool DistantFeatures::PlaceLoops(Pieces& pieces, BRepTools_History& history) const {
  std::map<int, std::vector<Piece*>> piecesOf;  // of a host
  const std::vector<bool> isKept = FindKept();
  for (int number : gone_) {
    const Loop& loop = loops_[number];
    // Without its loop the host stays whole where a dropped feature stood.
    if (!isKept[loop.feature]) continue;
    const auto [ofHost, isNew] = piecesOf.try_emplace(loop.host);
    // The operation saw the bare face, so the history knows that one and not the original.
    if (isNew) ofHost->second = pieces.Follow(bare_(faces_(loop.host + 1)), history);
    Piece* around = FindAround(loop, ofHost->second);
    if (!around) return false;
    around->loops.push_back(loop.wire);
    around->features.push_back(loop.feature);
  }
  return true;
}

// With all that stands on it.
void DistantFeatures::AddFeature(int number, std::vector<bool>& isBack, TopoDS_Shape& shell) const {
  // A through hole is reached from both its loops, but its faces may enter the shell only once.
  if (isBack[number]) return;  // it joins a boss to its plate
  isBack[number] = true;
  for (int face : groups_[number].faces) BRep_Builder().Add(shell, faces_(face + 1));
  // Carried loops have a feature here, since IsTakenOut refuses a group with a loop at -1.
  for (int loop : groups_[number].carries) AddFeature(loops_[loop].feature, isBack, shell);
}

static bool HasClosedShells(const TopoDS_Shape& shape) {
  for (TopExp_Explorer shell(shape, TopAbs_SHELL); shell.More(); shell.Next())
    if (!BRep_Tool::IsClosed(shell.Current())) return false;
  return true;
}

// The caller's history is replaced only on success; either empty answer leaves it as it was.
std::optional<TopoDS_Shape> DistantFeatures::PutBack(const TopoDS_Shape& result,
                                                     Handle(BRepTools_History) & history) const {
  Pieces pieces(result);
  if (!PlaceLoops(pieces, *history)) return std::nullopt;

  Handle(BRepTools_History) whole = new BRepTools_History, filled = new BRepTools_History;
  auto fill = [&](const TopoDS_Shape& face) {
    const Piece* piece = pieces.Find(face);
    // When a host was split, one of its pieces may have received no loop.
    if (!piece || piece->loops.empty()) return face;
    const TopoDS_Shape withLoops = WithLoops(face, piece->loops, [](const TopoDS_Shape&) { return true; });
    filled->AddModified(face, withLoops);
    return withLoops;
  };
  std::vector<bool> isBack(groups_.size(), false);
  // Searches the old shell, because the copy already holds filled faces that `pieces` does not
  // know.
  auto addFeatures = [&](const TopoDS_Shape& old, TopoDS_Shape& shell) {
    for (TopoDS_Iterator face(old); face.More(); face.Next())
      if (const Piece* piece = pieces.Find(face.Value()))
        for (int feature : piece->features) AddFeature(feature, isBack, shell);
  };
  const TopoDS_Shape answer = Rebuild(result, fill, addFeatures);
  // Edges of a loop that found no matching faces leave a shell open, and the answer is refused.
  if (!HasClosedShells(answer)) return std::nullopt;

  // Three steps are chained: if host A was bared to B, the operation split B into P and Q, and P
  // was filled as R, then A leads to R and Q.
  for (TopTools_DataMapOfShapeShape::Iterator face(bare_); face.More(); face.Next())
    whole->AddModified(face.Key(), face.Value());
  whole->Merge(history);
  whole->Merge(filled);
  history = whole;
  return answer;
}

}  // namespace vek::geometry
