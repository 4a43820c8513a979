#include "platform/geometry/nearby_boolean.h"

#include <BOPTools_AlgoTools3D.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <IntTools_Context.hxx>
#include <Standard_NoSuchObject.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <functional>
#include <numbers>
#include <vector>

#include "platform/geometry/section_edge.h"
#include "platform/geometry/tool_reach.h"
#include "platform/geometry/volume_check.h"
#include "platform/geometry/wall_clearance.h"
#include "platform/geometry/wall_splitter.h"

namespace vek::geometry {

namespace {

using Faces = std::vector<TopoDS_Face>;

// Each with its own outside: of solids without hollows, which have one shell each. Empty for other shapes.
Faces ListFaces(const TopoDS_Shape& solids) {
  Faces faces;
  TopTools_IndexedMapOfShape known;
  for (TopExp_Explorer face(solids, TopAbs_FACE); face.More(); face.Next()) {
    faces.push_back(TopoDS::Face(face.Current()));
    known.Add(face.Current());
  }
  bool isSound = known.Extent() == static_cast<int>(faces.size());  // none between two solids
  isSound = isSound && !TopExp_Explorer(solids, TopAbs_FACE, TopAbs_SOLID).More();
  for (TopExp_Explorer solid(solids, TopAbs_SOLID); solid.More(); solid.Next())
    isSound = isSound && solid.Current().NbChildren() == 1;
  return isSound ? faces : Faces();
}

TopoDS_Shape Gather(const Faces& faces) {
  TopoDS_Compound all;
  BRep_Builder builder;
  builder.MakeCompound(all);
  for (const TopoDS_Face& face : faces) builder.Add(all, face);
  return all;
}

// Pieces of faces, and how they hang together.
class Pieces {
 public:
  struct Piece {
    TopoDS_Face face;
    bool isOfTool = false;
    std::vector<int> edges;
  };
  // An edge of a piece, as it runs around it.
  struct Use {
    int piece;
    TopAbs_Orientation orientation;
  };
  using Edge = std::vector<Use>;

  void Add(const TopoDS_Face& face, bool isOfTool) {
    const int number = static_cast<int>(all_.size());
    all_.push_back({face, isOfTool, {}});
    leader_.push_back(number);
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) continue;
      const int place = edges_.Add(edge.Current()) - 1;
      uses_.resize(edges_.Extent());
      uses_[place].push_back({number, edge.Current().Orientation()});
      all_[number].edges.push_back(place);
    }
  }
  int Count() const { return static_cast<int>(all_.size()); }
  const Piece& operator[](int number) const { return all_[number]; }
  const std::vector<Edge>& GetEdges() const { return uses_; }

  void Join(int a, int b) { leader_[FindGroup(a)] = FindGroup(b); }
  int FindGroup(int piece) {
    while (leader_[piece] != piece) piece = leader_[piece] = leader_[leader_[piece]];
    return piece;
  }

  // Groups of pieces that hang together, each from neighbour to neighbour. The kernel walks in the same
  // order, in which lines are drawn later on.
  std::vector<std::vector<int>> Walk(const std::function<bool(int)>& isWanted) const {
    std::vector<std::vector<int>> groups;
    std::vector<bool> isKnown(all_.size(), false);
    for (int start = 0; start < Count(); ++start) {
      if (isKnown[start] || !isWanted(start)) continue;
      std::vector<int>& group = groups.emplace_back();
      auto add = [&](int piece) {
        if (isKnown[piece] || !isWanted(piece)) return;
        isKnown[piece] = true;
        group.push_back(piece);
      };
      add(start);
      for (std::size_t i = 0; i < group.size(); ++i)
        for (int edge : all_[group[i]].edges)
          for (const Use& use : uses_[edge]) add(use.piece);
    }
    return groups;
  }

 private:
  std::vector<Piece> all_;
  std::vector<int> leader_;  // another one of the same group, or itself
  TopTools_IndexedMapOfShape edges_;
  std::vector<Edge> uses_;
};

class NearbyBoolean {
 public:
  // `mesh`: splits the object along the plane walls of the tool. Without one, the kernel splits it.
  NearbyBoolean(Operation operation, const TopoDS_Shape& object, const TopoDS_Shape& tool,
                const SplittingMesh& mesh = {0})
      : operation_(operation), object_(object), tool_(tool), mesh_(mesh), atWalls_(mesh.sag > 0) {}

  std::optional<Outcome> Run() {
    if (!FindNearFaces() || !Split()) return std::nullopt;
    GroupPieces();
    if (!PlaceBody() || !PlaceTool()) return std::nullopt;
    const std::optional<TopoDS_Shape> result = CloseUp();
    if (!result) return std::nullopt;
    return Outcome{*result, Record(*result)};
  }

 private:
  enum Fate { kUnknown, kStays, kGoes };

  // What both have in common may be asked either way round: the one with more faces is the body.
  bool FindNearFaces() {
    body_ = ListFaces(object_);
    cutter_ = ListFaces(tool_);
    isSwapped_ = !atWalls_ && operation_ == Operation::Common && cutter_.size() > body_.size();
    if (isSwapped_) std::swap(body_, cutter_);
    if (cutter_.empty() || body_.empty()) return false;
    const ToolReach reach(isSwapped_ ? object_ : tool_);
    for (const TopoDS_Face& face : body_) {
      Bnd_Box box;
      BRepBndLib::Add(face, box);
      box_.Add(box);
      if (reach.IsNear(box)) near_.push_back(face);
    }
    return atWalls_ || near_.size() < body_.size();
  }

  bool Split() {
    if (atWalls_ && !near_.empty()) {
      split_ = SplitAtWalls(near_, cutter_, mesh_);
    } else if (!near_.empty()) {
      TopTools_ListOfShape shapes;
      shapes.Append(Gather(isSwapped_ ? cutter_ : near_));
      shapes.Append(Gather(isSwapped_ ? near_ : cutter_));
      BRepAlgoAPI_BuilderAlgo split;
      split.SetArguments(shapes);
      split.SetNonDestructive(true);
      split.SetRunParallel(false);
      split.Build();
      if (split.HasErrors() || split.HasWarnings()) return false;
      split_ = split.History();
    }
    TopTools_IndexedMapOfShape known;
    auto addPieces = [&](const Faces& faces, bool isOfTool) {
      for (const TopoDS_Face& face : faces) {
        const TopTools_ListOfShape& images = split_->Modified(face);
        if (images.IsEmpty()) {
          known.Add(face);
          pieces_.Add(face, isOfTool);
        }
        for (const TopoDS_Shape& image : images) {
          known.Add(image);
          pieces_.Add(TopoDS::Face(image.Oriented(face.Orientation())), isOfTool);
        }
      }
    };
    if (isSwapped_) addPieces(cutter_, true);
    addPieces(body_, false);
    if (!isSwapped_) addPieces(cutter_, true);
    // Where faces of both lie in each other, a piece belongs to two of them.
    return known.Extent() == pieces_.Count();
  }

  // Pieces of one body that share an edge lie on the same side of the other body, unless that runs through
  // it.
  void GroupPieces() {
    for (const Pieces::Edge& edge : pieces_.GetEdges())
      if (!IsCrossing(edge))
        for (const Pieces::Use& use : edge) pieces_.Join(use.piece, edge.front().piece);
    fates_.assign(pieces_.Count(), kUnknown);
  }
  bool IsCrossing(const Pieces::Edge& edge) const {
    return std::any_of(edge.begin(), edge.end(), [&](const Pieces::Use& use) {
      return pieces_[use.piece].isOfTool != pieces_[edge.front().piece].isOfTool;
    });
  }
  Fate& FateOf(int piece) { return fates_[pieces_.FindGroup(piece)]; }

  // Of pieces whose group has no fate yet.
  template <class Act>
  void ForEachOpenCorner(bool ofTool, Act act) {
    for (int i = 0; i < pieces_.Count(); ++i) {
      if (pieces_[i].isOfTool != ofTool) continue;
      for (TopExp_Explorer corner(pieces_[i].face, TopAbs_VERTEX); corner.More() && !FateOf(i); corner.Next())
        act(i, BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())));
    }
  }

  // Any point of a group tells. Corners of modelled threads may lie on the wrong side of a wall when they are
  // near it, and films beside it are thinner than other faces.
  bool PlaceBody() {
    const double besideCorner = atWalls_ ? 0.02 : 1.0e-4, besideFace = atWalls_ ? 1.0e-7 : 1.0e-4;
    const Fate inside = operation_ == Operation::Common ? kStays : kGoes;
    BRepClass3d_SolidClassifier classifier(isSwapped_ ? object_ : tool_);
    auto decide = [&](int piece, const gp_Pnt& point, double beside) {
      classifier.Perform(point, beside);
      if (classifier.State() == TopAbs_IN) FateOf(piece) = inside;
      if (classifier.State() == TopAbs_OUT) FateOf(piece) = inside == kStays ? kGoes : kStays;
    };
    ForEachOpenCorner(false, [&](int piece, const gp_Pnt& point) { decide(piece, point, besideCorner); });
    const Handle(IntTools_Context) context = new IntTools_Context;
    for (int i = 0; i < pieces_.Count(); ++i) {
      if (pieces_[i].isOfTool || FateOf(i)) continue;
      gp_Pnt point;
      gp_Pnt2d onFace;
      if (!BOPTools_AlgoTools3D::PointInFace(pieces_[i].face, point, onFace, context))
        decide(i, point, besideFace);
      if (!FateOf(i)) return false;
    }
    return true;
  }

  // What of the tool lies in the body becomes the wall of the cut. It runs along the edges of what stays of
  // the body, so that both together have one outside.
  bool PlaceTool() {
    const bool isReversed = operation_ == Operation::Cut;
    for (const Pieces::Edge& edge : pieces_.GetEdges()) {
      if (!IsCrossing(edge)) continue;
      const Pieces::Use* kept = nullptr;
      int count = 0;
      for (const Pieces::Use& use : edge)
        if (!pieces_[use.piece].isOfTool && FateOf(use.piece) == kStays) {
          kept = &use;
          ++count;
        }
      if (count != 1) continue;
      for (const Pieces::Use& use : edge) {
        if (!pieces_[use.piece].isOfTool) continue;
        const Fate fate = (use.orientation == kept->orientation) == isReversed ? kStays : kGoes;
        if (FateOf(use.piece) && FateOf(use.piece) != fate) return false;
        FateOf(use.piece) = fate;
      }
    }
    // A part of the tool that the body does not touch lies around it, or far away, when any point does.
    ForEachOpenCorner(true, [&](int piece, const gp_Pnt& point) {
      if (box_.IsOut(point)) FateOf(piece) = kGoes;
    });
    for (int i = 0; i < pieces_.Count(); ++i)
      if (!FateOf(i)) return false;
    return true;
  }

  // Solids of what stays; null for nothing. All of them are without hollows, as both bodies are, and the tool
  // does not lie within the body.
  std::optional<TopoDS_Shape> CloseUp() {
    Pieces kept;
    const auto isOfObject = [&](int piece) { return pieces_[piece].isOfTool == isSwapped_; };
    for (const auto& group : pieces_.Walk([&](int i) { return isOfObject(i) || FateOf(i) == kStays; }))
      for (int i : group) {
        if (FateOf(i) != kStays) continue;
        TopoDS_Face face = pieces_[i].face;
        if (pieces_[i].isOfTool && operation_ == Operation::Cut) face.Reverse();
        kept.Add(face, pieces_[i].isOfTool);
      }
    if (!kept.Count()) return TopoDS_Shape();
    for (const Pieces::Edge& edge : kept.GetEdges())
      if (edge.size() != 2 || edge[0].orientation != TopAbs::Reverse(edge[1].orientation))
        return std::nullopt;
    BRep_Builder builder;
    TopoDS_Compound solids;
    builder.MakeCompound(solids);
    for (const auto& group : kept.Walk([](int) { return true; })) {
      TopoDS_Shell shell;
      builder.MakeShell(shell);
      for (int piece : group) builder.Add(shell, kept[piece].face);
      shell.Closed(true);
      TopoDS_Solid solid;
      builder.MakeSolid(solid);
      builder.Add(solid, shell);
      builder.Add(solids, solid);
    }
    return solids;
  }

  Handle(BRepTools_History) Record(const TopoDS_Shape& result) const {
    Handle(BRepTools_History) history = new BRepTools_History;
    TopTools_IndexedMapOfShape left, operands;
    if (!result.IsNull()) TopExp::MapShapes(result, left);
    TopExp::MapShapes(object_, operands);
    TopExp::MapShapes(tool_, operands);
    for (int i = 1; i <= operands.Extent(); ++i) {
      const TopoDS_Shape& shape = operands(i);
      if (!BRepTools_History::IsSupportedType(shape)) continue;
      const TopTools_ListOfShape& images = split_->Modified(shape);
      bool isLeft = images.IsEmpty() && left.Contains(shape);
      for (const TopoDS_Shape& image : images) {
        if (!left.Contains(image)) continue;
        history->AddModified(shape, image);
        isLeft = true;
      }
      if (!isLeft) history->Remove(shape);
      for (const TopoDS_Shape& made : split_->Generated(shape))
        if (left.Contains(made)) history->AddGenerated(shape, made);
    }
    return history;
  }

  Operation operation_;
  TopoDS_Shape object_, tool_;
  SplittingMesh mesh_;
  bool atWalls_;
  bool isSwapped_ = false;  // the tool is the larger one
  Faces body_, cutter_, near_;
  Bnd_Box box_;  // of the body
  Handle(BRepTools_History) split_ = new BRepTools_History;
  Pieces pieces_;
  std::vector<Fate> fates_;  // of groups
};

}  // namespace

std::optional<Outcome> CombineNearby(Operation operation, const TopoDS_Shape& object,
                                     const TopoDS_Shape& tool) {
  try {
    return NearbyBoolean(operation, object, tool).Run();
  } catch (const Standard_Failure&) {
    return std::nullopt;
  }
}

// `walls`: the tool as it cuts, and what became of those that it had. Throws a GrazedFace where that is why
// it fails.
static std::optional<Outcome> CombineAtWalls(Operation operation, const TopoDS_Shape& object,
                                             const Outcome& walls) {
  constexpr SplittingMesh kMeshes[] = {{1e-3}, {2e-4}, {1e-3, true}};  // sags of its size
  Bnd_Box box;
  BRepBndLib::Add(object, box);
  VolumeCheck check(operation, object, walls.shape, true);
  bool isGrazed = false;
  bool isOpen = false;  // a cut ends at an edge, and does not go on beside it: no better mesh helps
  for (SplittingMesh mesh : kMeshes) {
    if (mesh.isOurs && isOpen) break;
    mesh.sag *= std::sqrt(box.SquareExtent());
    try {
      const std::optional<Outcome> outcome = NearbyBoolean(operation, object, walls.shape, mesh).Run();
      if (!outcome || !check.IsRight(outcome->shape)) continue;
      walls.history->Merge(outcome->history);
      return Outcome{outcome->shape, walls.history};
    } catch (const Standard_NoSuchObject&) {
      isOpen = true;
    } catch (const GrazedFace&) {
      isGrazed = true;
    } catch (const Standard_Failure&) {
    }
  }
  if (isGrazed) throw GrazedFace("The tool runs along a face.");
  return std::nullopt;
}

std::optional<Outcome> CombineAtWalls(Operation operation, const TopoDS_Shape& object,
                                      const TopoDS_Shape& tool) {
  if (HasPlaneWalls(tool)) {
    for (const double aside : {0.0, 0.03}) {
      try {
        return CombineAtWalls(operation, object,
                              ClearWalls(tool, object, operation == Operation::Cut, aside));
      } catch (const GrazedFace&) {
      }
    }
    return std::nullopt;
  }
  // What both have in common may be asked either way round.
  return operation == Operation::Common && HasPlaneWalls(object) ? CombineAtWalls(operation, tool, object)
                                                                 : std::nullopt;
}

// The face around a cylinder with straight ends; null for other solids.
static TopoDS_Face FindRoundWall(const TopoDS_Shape& solid) {
  const Faces faces = ListFaces(solid);
  for (TopExp_Explorer edge(solid, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).GetType() > GeomAbs_Circle) return {};
  const auto wall = std::ranges::find_if(faces, [](const TopoDS_Face& face) {
    return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Cylinder;
  });
  return faces.size() == 3 && wall != faces.end() ? *wall : TopoDS_Face();
}

// So many walls are too narrow to be moved: their corners would pass each other.
std::optional<Outcome> CombineAtRoundWall(const TopoDS_Shape& object, const TopoDS_Shape& cylinder) {
  constexpr int kSides = 128;
  const TopoDS_Face round = FindRoundWall(cylinder);
  if (round.IsNull()) return std::nullopt;
  const BRepAdaptor_Surface surface(round);
  const double start = surface.FirstVParameter(), end = surface.LastVParameter();
  BRepBuilderAPI_MakePolygon outline;
  for (int side = 0; side < kSides; ++side)
    outline.Add(surface.Value(2 * std::numbers::pi * (side + 0.3) / kSides, start));  // seams lie at 0
  outline.Close();
  BRepPrimAPI_MakePrism prism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(),
                              gp_Vec(surface.Value(0, start), surface.Value(0, end)));
  const Outcome walls{prism.Shape(), new BRepTools_History};
  for (TopExp_Explorer edge(outline.Wire(), TopAbs_EDGE); edge.More(); edge.Next())
    walls.history->AddModified(round, prism.Generated(edge.Current()).First());
  try {
    return CombineAtWalls(Operation::Common, object, walls);
  } catch (const GrazedFace&) {
    return std::nullopt;
  }
}

}  // namespace vek::geometry
