#include "platform/part/shape_operations.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <ElSLib.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <set>

namespace vek {

void ThrowFeatureError(const char* key, const VekUnicodeString& feature, std::vector<VekUnicodeString> more) {
  auto* error = new VekError(key, "VekPart");
  more.insert(more.begin(), feature);
  error->SetNLSParameterList(std::move(more));
  VekThrow(error);
  std::abort();  // never reached
}

namespace {

// Curve ends that a sketch lets meet.
constexpr double kJoined = 1.0e-4;
// Cells that share their geometry from two places are mixed up when colours are written to files.
constexpr bool kOwnGeometry = true;

// ---- Profiles ----

struct Loop {
  TopoDS_Wire wire;
  ShapeMap<std::string> names;  // of the edges as they stand in the wire
  Bnd_Box box;
  int depth = 0;  // how many loops lie around this one
};

std::pair<gp_Pnt, gp_Pnt> EndsOf(const TopoDS_Edge& edge) {
  BRepAdaptor_Curve curve(edge);
  return {curve.Value(curve.FirstParameter()), curve.Value(curve.LastParameter())};
}

// Takes the next loop out of the curves; null when they do not close.
TopoDS_Wire TakeLoop(std::vector<ProfileCurve>& curves, ShapeMap<std::string>& names) {
  BRepBuilderAPI_MakeWire maker;
  auto add = [&](std::size_t i) {
    maker.Add(curves[i].edge);
    if (!maker.IsDone()) return false;
    names[maker.Edge()] = curves[i].name;  // the wire may hold a copy of the edge
    curves.erase(curves.begin() + i);
    return true;
  };

  auto [start, end] = EndsOf(curves.front().edge);
  if (!add(0)) return {};
  while (!end.IsEqual(start, kJoined)) {
    std::size_t next = 0;
    for (; next < curves.size(); ++next) {
      auto [from, to] = EndsOf(curves[next].edge);
      if (from.IsEqual(end, kJoined) || to.IsEqual(end, kJoined)) {
        end = from.IsEqual(end, kJoined) ? to : from;
        break;
      }
    }
    if (next == curves.size() || !add(next)) return {};
  }
  return maker.Wire();
}

bool LiesWithin(const Loop& inner, const Loop& outer, const gp_Pln& plane) {
  if (outer.box.IsOut(inner.box)) return false;
  BRepBuilderAPI_MakeFace face(plane, outer.wire);
  if (!face.IsDone()) return false;
  TopExp_Explorer edges(inner.wire, TopAbs_EDGE);
  double u, v;
  ElSLib::Parameters(plane,
                     BRepAdaptor_Curve(TopoDS::Edge(edges.Current()))
                         .Value(BRepAdaptor_Curve(TopoDS::Edge(edges.Current())).FirstParameter()),
                     u, v);
  return BRepTopAdaptor_FClass2d(face.Face(), Precision::Confusion()).Perform({u, v}) == TopAbs_IN;
}

std::vector<Loop> MakeLoops(const FeatureContext& feature, std::vector<ProfileCurve> curves,
                            const gp_Pln& plane) {
  std::vector<Loop> loops;
  while (!curves.empty()) {
    Loop loop;
    loop.wire = TakeLoop(curves, loop.names);
    if (loop.wire.IsNull()) ThrowFeatureError("OpenProfile", feature.label);
    BRepBndLib::Add(loop.wire, loop.box);
    loops.push_back(std::move(loop));
  }
  for (Loop& loop : loops)
    loop.depth = std::count_if(loops.begin(), loops.end(), [&](const Loop& other) {
      return &other != &loop && LiesWithin(loop, other, plane);
    });
  return loops;
}

// One face for each loop of even depth, with the loops just inside as holes.
TopoDS_Shape MakeFaces(const std::vector<Loop>& loops, const gp_Pln& plane) {
  BRep_Builder builder;
  TopoDS_Compound faces;
  builder.MakeCompound(faces);
  for (const Loop& outer : loops) {
    if (outer.depth % 2) continue;
    BRepBuilderAPI_MakeFace face(plane, outer.wire);
    for (const Loop& hole : loops) {
      if (hole.depth != outer.depth + 1 || !LiesWithin(hole, outer, plane)) continue;
      // As the border of a face of its own the loop runs the right way round; as a hole the other way.
      TopExp_Explorer border(BRepBuilderAPI_MakeFace(plane, hole.wire).Face(), TopAbs_WIRE);
      face.Add(TopoDS::Wire(border.Current().Reversed()));
    }
    builder.Add(faces, face.Face());
  }
  return faces;
}

// ---- Booleans ----

TopTools_ListOfShape ListOf(const std::vector<NamedShape>& shapes) {
  TopTools_ListOfShape list;
  for (const NamedShape& shape : shapes) list.Append(shape.Shape());
  return list;
}

// The solids alone, without a compound around a single one.
TopoDS_Shape SolidsOf(const TopoDS_Shape& shape) {
  BRep_Builder builder;
  TopoDS_Compound solids;
  builder.MakeCompound(solids);
  TopoDS_Shape last;
  int count = 0;
  for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next(), ++count)
    builder.Add(solids, last = solid.Current());
  if (count == 1) return last;
  return count ? solids : TopoDS_Shape();
}

// Hands the names of a shape's faces on to what became of them.
template <class Operation>
void PassNames(const NamedShape& from, Operation& operation, const TopTools_IndexedMapOfShape& facesOfResult,
               NamedShape& result) {
  for (const TopoDS_Shape& face : CellsOf(from.Shape(), TopAbs_FACE)) {
    if (operation.IsDeleted(face)) continue;
    const TopTools_ListOfShape& images = operation.Modified(face);
    for (const std::string& name : from.NamesOfFace(face)) {
      if (images.IsEmpty() && facesOfResult.Contains(face)) result.Name(face, name);
      for (const TopoDS_Shape& image : images)
        if (facesOfResult.Contains(image)) result.Name(image, name);
    }
  }
}

template <class Operation>
NamedShape RunBoolean(const FeatureContext& feature, const NamedShape& body,
                      const std::vector<NamedShape>& tools, double fuzzy = 0) {
  Operation operation;
  TopTools_ListOfShape arguments;
  arguments.Append(body.Shape());
  operation.SetArguments(arguments);
  operation.SetTools(ListOf(tools));
  operation.SetNonDestructive(true);  // the operands stay in use as results of earlier features
  operation.SetFuzzyValue(fuzzy);
  operation.Build();
  if (operation.HasErrors()) {
    if (fuzzy > 0) ThrowFeatureError("CannotCombine", feature.label);
    return RunBoolean<Operation>(feature, body, tools, 1.0e-4);  // for faces that nearly touch
  }
  operation.SimplifyResult();

  NamedShape result(SolidsOf(operation.Shape()));
  if (result.IsNull()) ThrowFeatureError("NothingLeft", feature.label);
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(result.Shape(), TopAbs_FACE, faces);
  PassNames(body, operation, faces, result);
  for (const NamedShape& tool : tools) PassNames(tool, operation, faces, result);
  return result;
}

}  // namespace

NamedShape Extrude(const FeatureContext& feature, const std::vector<ProfileCurve>& profile,
                   const gp_Pln& plane, const gp_Vec& path) {
  if (profile.empty()) ThrowFeatureError("NoProfile", feature.label);
  if (path.Magnitude() < kJoined) ThrowFeatureError("NoLength", feature.label);
  std::vector<Loop> loops = MakeLoops(feature, profile, plane);
  BRepPrimAPI_MakePrism prism(MakeFaces(loops, plane), path, kOwnGeometry);

  NamedShape solid(SolidsOf(prism.Shape()));
  for (const Loop& loop : loops)
    for (const auto& [edge, name] : loop.names)
      for (const TopoDS_Shape& side : prism.Generated(edge)) solid.Name(side, feature.tag + "/" + name);
  for (const TopoDS_Shape& cap : CellsOf(prism.FirstShape(), TopAbs_FACE))
    solid.Name(cap, feature.tag + "/Start");
  for (const TopoDS_Shape& cap : CellsOf(prism.LastShape(), TopAbs_FACE))
    solid.Name(cap, feature.tag + "/End");
  return solid;
}

NamedShape Cylinder(const FeatureContext& feature, const gp_Ax2& axis, double diameter, double depth) {
  if (diameter < kJoined || depth < kJoined) ThrowFeatureError("NoDiameter", feature.label);
  BRepPrimAPI_MakeCylinder maker(axis, diameter / 2, depth);
  NamedShape cylinder(maker.Solid());
  cylinder.Name(maker.Cylinder().LateralFace(), feature.tag + "/Wall");
  cylinder.Name(maker.Cylinder().BottomFace(), feature.tag + "/Mouth");
  cylinder.Name(maker.Cylinder().TopFace(), feature.tag + "/Bottom");
  return cylinder;
}

NamedShape Moved(const NamedShape& shape, const gp_Trsf& position, const std::string& prefix) {
  BRepBuilderAPI_Transform copy(shape.Shape(), position, kOwnGeometry);
  NamedShape moved(copy.Shape());
  for (const auto& [face, names] : shape.Faces())
    for (const std::string& name : names) moved.Name(copy.ModifiedShape(face), prefix + name);
  return moved;
}

NamedShape PutTogether(const std::vector<NamedShape>& shapes) {
  std::vector<const NamedShape*> there;
  for (const NamedShape& shape : shapes)
    if (!shape.IsNull()) there.push_back(&shape);
  if (there.empty()) return {};
  if (there.size() == 1) return *there[0];
  BRep_Builder builder;
  TopoDS_Compound all;
  builder.MakeCompound(all);
  for (const NamedShape* one : there) builder.Add(all, one->Shape());
  NamedShape result(all);
  for (const NamedShape* one : there)
    for (const auto& [face, names] : one->Faces())
      for (const std::string& name : names) result.Name(face, name);
  return result;
}

NamedShape Combine(const FeatureContext& feature, const NamedShape& body,
                   const std::vector<NamedShape>& tools, bool add) {
  if (tools.empty()) return body;
  if (!body.IsNull())
    return add ? RunBoolean<BRepAlgoAPI_Fuse>(feature, body, tools)
               : RunBoolean<BRepAlgoAPI_Cut>(feature, body, tools);
  if (!add) ThrowFeatureError("NothingToCut", feature.label);
  return tools.size() == 1 ? tools[0] : Combine(feature, tools[0], {tools.begin() + 1, tools.end()}, true);
}

namespace {

// A fillet runs on along tangent edges, as one contour. Its faces are called after the edge that was asked
// for.
void NameFilletFaces(const FeatureContext& feature, BRepFilletAPI_MakeFillet& fillet,
                     const std::vector<std::size_t>& edgeOfContour, const TopTools_IndexedMapOfShape& faces,
                     NamedShape& result) {
  ShapeMap<std::set<std::size_t>> edgesAtVertex;
  auto name = [&](const TopoDS_Shape& source, const std::string& text) {
    for (const TopoDS_Shape& face : fillet.Generated(source))
      if (faces.Contains(face) && result.NamesOfFace(face).empty()) result.Name(face, feature.tag + text);
  };
  for (int contour = 1; contour <= fillet.NbContours(); ++contour) {
    for (int i = 1; i <= fillet.NbEdges(contour); ++i) {
      const TopoDS_Edge& edge = fillet.Edge(contour, i);
      name(edge, "/Edge." + std::to_string(edgeOfContour[contour - 1]));
      for (const TopoDS_Shape& vertex : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)})
        edgesAtVertex[vertex].insert(edgeOfContour[contour - 1]);
    }
  }
  for (const auto& [vertex, edges] : edgesAtVertex) {
    std::string corner = "/Corner";
    for (std::size_t edge : edges) corner += "." + std::to_string(edge);
    name(vertex, corner);
  }
}

}  // namespace

NamedShape Round(const FeatureContext& feature, const NamedShape& body, const std::vector<std::string>& edges,
                 double radius) {
  if (body.IsNull()) ThrowFeatureError("NothingToRound", feature.label);
  BRepFilletAPI_MakeFillet fillet(body.Shape());
  std::vector<std::size_t> edgeOfContour;  // counts from 1
  for (std::size_t i = 0; i < edges.size(); ++i) {
    for (const TopoDS_Shape& edge : body.Find(edges[i])) {
      if (fillet.Contour(TopoDS::Edge(edge))) continue;
      fillet.Add(radius, TopoDS::Edge(edge));
      edgeOfContour.resize(fillet.NbContours(), i + 1);
    }
  }
  if (edgeOfContour.empty()) ThrowFeatureError("EdgesGone", feature.label);

  VekUnicodeString radiusText = VekUnicodeString().BuildFromNum(radius);
  try {
    fillet.Build();
  } catch (const Standard_Failure&) {
  }
  if (!fillet.IsDone()) ThrowFeatureError("RadiusTooLarge", feature.label, {radiusText});

  NamedShape result(SolidsOf(fillet.Shape()));
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(result.Shape(), TopAbs_FACE, faces);
  PassNames(body, fillet, faces, result);
  NameFilletFaces(feature, fillet, edgeOfContour, faces, result);
  return result;
}

}  // namespace vek
