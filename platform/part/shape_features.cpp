// The features that shape bodies.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepGProp.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <ElCLib.hxx>
#include <GProp_GProps.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <IntCurvesFace_ShapeIntersector.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <gp_Lin.hxx>
#include <map>
#include <sstream>

#include "platform/geometry/kernel.h"
#include "platform/part/constraints.h"
#include "platform/part/part_model.h"
#include "platform/part/threads.h"

using vek::FeatureContext;
using vek::NamedShape;

// ---- What all share ----

// A step on the way to the body: a sketch, or a feature that shapes it.
class VekPrtStep : public VekIShapeBuilder, public VekIMechanicalFeature, public VekIMechanicalProperties {
  VEK_COMPONENT(VekPrtStep)
 public:
  NamedShape MakeTool(const NamedShape&) override { return {}; }
  bool AddsMaterial() override { return false; }

  VekISpecObject_var GetPart() override {
    VekISpecObject_var body = Self()->GetFather();
    return body ? body->GetFather() : nullptr;
  }
  int IsDeactivated() override { return VekFields(Self()).GetBoolean("Deactivated"); }

 protected:
  VekISpecObject_var Self() { return GetImpl(); }
  FeatureContext Context() { return {Self()->GetName().ToStdString(), Self()->GetDisplayName()}; }
};
VEK_EXTENSION(VekPrtStep, VekCodeExtension, VekNull)
VEK_ANSWERS(VekPrtStep, VekIShapeBuilder)
VEK_ANSWERS(VekPrtStep, VekIMechanicalFeature)
VEK_ANSWERS(VekPrtStep, VekIMechanicalProperties)

class VekPrtShape : public VekPrtStep,
                    public VekIShapeFeatureProperties,
                    public VekIShapeFeatureBody,
                    public VekITerTechRes {
  VEK_COMPONENT(VekPrtShape, VekPrtStep)
 public:
  NamedShape Shape(const NamedShape& body) override {
    return vek::Combine(Context(), body, {MakeTool(body)}, AddsMaterial());
  }
  HRESULT GetBaseFeatures(VekListValVekISpecObject_var&) override { return S_OK; }
  HRESULT GetBodies(VekListValVekBody_var& bodies) override {
    if (VekPrtBody* body = VekPrtBody::Of(Self()))
      for (const VekPrtBody::Piece& piece : body->ListPiecesOf(Self())) bodies.Append(piece.body);
    return S_OK;
  }
  HRESULT GetBRepAccesses(VekBaseUnknown*, VekListValVekBaseUnknown_var&) override { return S_OK; }
};
VEK_EXTENSION(VekPrtShape, VekCodeExtension, VekNull)
VEK_ANSWERS(VekPrtShape, VekIShapeFeatureProperties)
VEK_ANSWERS(VekPrtShape, VekIShapeFeatureBody)
VEK_ANSWERS(VekPrtShape, VekITerTechRes)

// ---- Sketches, pads and pockets ----

// Keeps to the face that it was drawn on.
class VekPrtSketch : public VekPrtStep, public VekITerTechRes {
  VEK_COMPONENT(VekPrtSketch, VekPrtStep)
 public:
  // The edges around the walls that pads and pockets raised on the element, then the walls.
  HRESULT GetBRepAccesses(VekBaseUnknown* element, VekListValVekBaseUnknown_var& accesses) override {
    const VekListValVekBaseUnknown_var walls = VekListWalls(element);
    for (const VekIBRepAccess_var wall : walls) {
      VekListPtrVekCell cells;
      wall->GetCells(cells);
      for (const VekFace_var face : cells) {
        VekListPtrVekEdge edges;
        if (face) face->GetEdges(edges);
        for (VekEdge* edge : edges)
          if (VekIBRepAccess_var name = VekBRepDecode(Self()->GetFeatContainer(), edge, wall->GetBody()))
            accesses.Append(name);
      }
    }
    accesses.Append(walls);
    return S_OK;
  }
  NamedShape Shape(const NamedShape& body) override {
    std::vector<TopoDS_Shape> support = body.Find(VekFields(Self()).GetString("Support").ToStdString());
    if (support.empty()) return body;
    BRepAdaptor_Surface face(TopoDS::Face(support[0]));
    gp_Ax3 plane = PlaneOf(Self());
    if (face.GetType() != GeomAbs_Plane || !face.Plane().Axis().IsParallel(plane.Axis(), 1.0e-6)) return body;
    gp_Vec normal(plane.Direction());
    double offset = gp_Vec(plane.Location(), face.Plane().Location()).Dot(normal);
    if (std::abs(offset) < Precision::Confusion()) return body;
    double origin[3], u[3], v[3];
    VekISketch_var sketch = Self();
    sketch->GetAbsoluteAxis(origin, u, v);
    for (int i = 0; i < 3; ++i) origin[i] += normal.Coord(i + 1) * offset;
    sketch->SetAbsoluteAxis(origin, u, v);
    return body;
  }

  static gp_Ax3 PlaneOf(const VekISketch_var& sketch) {
    double origin[3], u[3], v[3];
    sketch->GetAbsoluteAxis(origin, u, v);
    gp_Vec x(u[0], u[1], u[2]), y(v[0], v[1], v[2]);
    return {gp_Pnt(origin[0], origin[1], origin[2]), x.Crossed(y), x};
  }
};
VEK_EXTENSION(VekPrtSketch, VekCodeExtension, "PartSketch")
VEK_ANSWERS(VekPrtSketch, VekITerTechRes)

VekListValVekBaseUnknown_var VekListWalls(const VekBaseUnknown_var& sketchElement) {
  VekListValVekBaseUnknown_var shapes, walls;
  const VekISpecObject_var element = VekI2DWFGeometry_var(sketchElement);
  const VekISpecAttrAccess_var sketch = element ? element->GetFather() : VekISpecObject_var();
  if (sketch) sketch->ListPointingObjects(VekITerTechRes::ClassName(), shapes);
  for (const VekITerTechRes_var shape : shapes) shape->GetBRepAccesses(element, walls);
  return walls;
}

class VekPrtPrism : public VekPrtShape {
  VEK_COMPONENT(VekPrtPrism, VekPrtShape)
 public:
  NamedShape MakeTool(const NamedShape&) override {
    VekISketch_var sketch = VekFields(Self()).GetFeature("Profile");
    if (!sketch) vek::ThrowFeatureError("NoProfile", Self()->GetDisplayName());
    double length =
        AddsMaterial() ? VekFields(Self()).GetDouble("Length") : -VekFields(Self()).GetDouble("Depth");
    gp_Ax3 plane = VekPrtSketch::PlaneOf(sketch);
    return vek::Extrude(Context(), ListCurves(sketch), plane, gp_Vec(plane.Direction()) * length);
  }
  bool AddsMaterial() override { return Self()->IsSubTypeOf("Pad"); }

  HRESULT GetBaseFeatures(VekListValVekISpecObject_var& features) override {
    if (VekISpecObject_var sketch = VekFields(Self()).GetFeature("Profile")) features.Append(sketch);
    return S_OK;
  }
  HRESULT GetBRepAccesses(VekBaseUnknown* sketchElement, VekListValVekBaseUnknown_var& accesses) override {
    VekISpecObject_var element = sketchElement, body = Self()->GetFather();
    if (!element || !VekPrtBody::Of(body)) return E_INVALIDARG;
    std::string face = Context().tag + "/" + element->GetName().ToStdString();
    if (!VekPrtBody::Of(body)->GetShape().Find(face).empty()) accesses.Append(new VekPrtCellName(body, face));
    return S_OK;
  }

 private:
  static std::vector<vek::ProfileCurve> ListCurves(const VekISketch_var& sketch) {
    VekGeoFactory_var scratch = VekCreateGeoFactory();
    VekListValVekI2DWFGeometry_var elements;
    sketch->GetComponents("VekI2DCurve", elements);
    std::vector<vek::ProfileCurve> curves;
    for (const VekI2DWFGeometry_var& element : elements) {
      VekGeometry_var curve;
      VekI2DEquivalentGeometry_var(element)->Get2DEquivalentGeometry(scratch, curve.Receive(), nullptr);
      auto stretch = vek::kernel::CurveInSpace(VekCurve_var(curve));
      curves.push_back({BRepBuilderAPI_MakeEdge(stretch.curve, stretch.first, stretch.last).Edge(),
                        VekISpecObject_var(element)->GetName().ToStdString()});
    }
    return curves;
  }
};
VEK_EXTENSION(VekPrtPrism, VekCodeExtension, "Prism")

// Beside its own children a pad or pocket hands out the constraints of its profile: who looks for sizes asks
// shapes, and leaves out the sketches that they are made from.
class VekPrtPrismChildren : public VekIDescendants {
  VEK_COMPONENT(VekPrtPrismChildren)
 public:
  void Append(VekISpecObject* feature) override { Own().Append(feature); }
  void Insert(int position, VekISpecObject* feature) override { Own().Insert(position, feature); }
  void RemovePosition(int position) override { Own().RemovePosition(position); }
  void RemoveAll() override { Own().RemoveAll(); }
  int GetNumberOfDirectChildren() override { return Own().GetNumberOfDirectChildren(); }
  void SetPosition(VekISpecObject* feature, int position) override { Own().SetPosition(feature, position); }
  VekISpecObject_var GetElementAt(int position) override { return Own().GetElementAt(position); }
  int GetPositionOf(VekISpecObject* feature) override { return Own().GetPositionOf(feature); }
  void GetDirectChildren(const char* interfaceName, VekListValVekISpecObject_var& children) override {
    Own().GetDirectChildren(interfaceName, children);
  }
  void GetAllChildren(const char* interfaceName, VekListValVekISpecObject_var& children) override {
    if (interfaceName != std::string_view(VekIDimCst::ClassName()))
      Own().GetAllChildren(interfaceName, children);
    else
      children.Append(VekListConstraints(VekISpecObject_var(GetImpl(0))));
  }

 private:
  VekIDescendants& Own() { return dynamic_cast<VekIDescendants&>(*GetImpl(0)); }
};
VEK_EXTENSION(VekPrtPrismChildren, VekCodeExtension, "Prism")
VEK_ANSWERS(VekPrtPrismChildren, VekIDescendants)

// ---- Holes and threads ----

class VekPrtHole : public VekPrtShape {
  VEK_COMPONENT(VekPrtHole, VekPrtShape)
 public:
  NamedShape MakeTool(const NamedShape& body) override {
    VekFields values(Self());
    gp_Lin axis(vek::ReadTriple(Self(), "Position"), vek::ReadTriple(Self(), "Direction"));
    Bnd_Box box;
    if (!body.IsNull()) BRepBndLib::Add(body.Shape(), box);
    const double diameter = values.GetDouble("Diameter");
    double depth = values.GetDouble("Depth");
    const TopoDS_Face entered = GoToEntry(body, axis, diameter / 2);
    if (depth <= 0)
      depth = box.IsVoid() ? 1 : axis.Location().Distance(box.CornerMin()) + std::sqrt(box.SquareExtent());
    const double before = entered.IsNull() ? 0 : MeasureMouth(entered, axis, diameter / 2);
    return vek::Cylinder(Context(), gp_Ax2(ElCLib::Value(-before, axis), axis.Direction()), diameter,
                         depth + before);
  }

 private:
  struct Entry {
    double at = RealLast();  // along the line
    TopoDS_Face face;
  };

  // Where the axis enters the material, next to the position: it moves with the face that it lies on.
  static TopoDS_Face GoToEntry(const NamedShape& body, gp_Lin& axis, double radius) {
    if (body.IsNull()) return {};
    Entry entry = FindEntry(body.Shape(), axis);
    if (std::abs(entry.at) > Precision::Confusion())
      entry = PassNarrowerBores(entry, body.Shape(), axis, radius);
    if (!entry.face.IsNull()) axis.SetLocation(ElCLib::Value(entry.at, axis));
    return entry.face;
  }

  static Entry FindEntry(const TopoDS_Shape& shape, const gp_Lin& axis) {
    IntCurvesFace_ShapeIntersector crossings;
    crossings.Load(shape, Precision::Confusion());
    crossings.Perform(axis, RealFirst(), RealLast());
    Entry nearest;
    for (int i = 1; i <= crossings.NbPnt(); ++i)
      if (crossings.Transition(i) == IntCurveSurface_In &&
          std::abs(crossings.WParameter(i)) < std::abs(nearest.at))
        nearest = {crossings.WParameter(i), crossings.Face(i)};
    return nearest;
  }

  // The drill takes narrower bores away, and bosses that it is wider than: it begins in the face around their
  // first rim, and neither at their bottom nor on what they stand on.
  static Entry PassNarrowerBores(const Entry& onAxis, const TopoDS_Shape& body, const gp_Lin& axis,
                                 double radius) {
    Entry mouth;
    TopTools_MapOfShape passed;
    for (const auto& [at, faces] : ListRims(body, axis, radius)) {
      bool isFirst = true;
      for (const TopoDS_Shape& face : faces) isFirst &= passed.Add(face);
      if (!isFirst) continue;
      for (const TopoDS_Shape& face : faces) {
        const BRepBuilderAPI_MakeFace whole(BRep_Tool::Surface(TopoDS::Face(face)), Precision::Confusion());
        const Entry entry = FindEntry(whole.Face().Oriented(face.Orientation()), axis);
        if (std::abs(entry.at) < std::abs(mouth.at)) mouth = entry;
      }
    }
    return passed.Contains(onAxis.face) || std::abs(mouth.at) < std::abs(onAxis.at) ? mouth : onAxis;
  }

  // The edges that run around the axis within the drill, in the order in which it meets them, and the faces
  // on their sides.
  static std::multimap<double, TopTools_ListOfShape> ListRims(const TopoDS_Shape& body, const gp_Lin& axis,
                                                              double radius) {
    // How near the axis the middle of an edge is, against the whole of it: that of a circle 0, that of a side
    // of a square 0.87, that of what runs past 1.
    constexpr double kAround = 0.88;
    constexpr double kWidestFirst = 1e-6;  // of those at one height
    constexpr double kNarrower = 1e-3;     // a hole as wide as this one is drilled on from its bottom
    TopTools_IndexedDataMapOfShapeListOfShape facesAtEdges;
    TopExp::MapShapesAndAncestors(body, TopAbs_EDGE, TopAbs_FACE, facesAtEdges);
    std::multimap<double, TopTools_ListOfShape> rims;
    for (int i = 1; i <= facesAtEdges.Extent(); ++i) {
      const TopoDS_Edge& edge = TopoDS::Edge(facesAtEdges.FindKey(i));
      const bool isFar = axis.Distance(BRep_Tool::Pnt(TopExp::FirstVertex(edge))) > 2 * radius;
      if (isFar || BRep_Tool::Degenerated(edge)) continue;  // most are, and to measure them takes longer
      GProp_GProps line;
      BRepGProp::LinearProperties(edge, line);
      const gp_Pnt middle = line.CentreOfMass();
      const double distance = line.RadiusOfGyration(axis.Position());
      if (distance < radius - kNarrower && axis.Distance(middle) < kAround * distance)
        rims.emplace(ElCLib::Parameter(axis, middle) - kWidestFirst * distance, facesAtEdges(i));
    }
    return rims;
  }

  // How far the face comes towards the drill beside the axis: where that enters aslant, or from within a
  // bore.
  static double MeasureMouth(const TopoDS_Face& face, const gp_Lin& axis, double radius) {
    constexpr int kSides = 24;
    const BRepAdaptor_Surface surface(face, false);
    if (surface.GetType() == GeomAbs_Plane &&
        surface.Plane().Axis().IsParallel(axis.Position(), Precision::Angular()))
      return 0;
    const gp_Ax2 frame(axis.Location(), axis.Direction());
    IntCurvesFace_Intersector crossings(face, Precision::Confusion());
    double farthest = 0;
    for (int side = 0; side < kSides; ++side) {
      const gp_Lin beside(ElCLib::CircleValue(2 * VekPI * side / kSides, frame, radius), axis.Direction());
      crossings.Perform(beside, -kMostSlanted * radius, 0);
      for (int i = 1; i <= crossings.NbPnt(); ++i)
        if (crossings.Transition(i) == IntCurveSurface_In)
          farthest = std::max(farthest, -crossings.WParameter(i));
    }
    const double betweenSides = farthest * 0.01;
    return farthest < Precision::Confusion() ? 0 : farthest + betweenSides;
  }
  static constexpr double kMostSlanted = 10;
};
VEK_EXTENSION(VekPrtHole, VekCodeExtension, "Hole")

// A thread is drawn, not cut.
class VekPrtThread : public VekPrtShape {
  VEK_COMPONENT(VekPrtThread, VekPrtShape)
 public:
  NamedShape Shape(const NamedShape& body) override { return body; }
};
VEK_EXTENSION(VekPrtThread, VekCodeExtension, "VekTRThread")

// ---- Fillets, patterns, imported shapes ----

class VekPrtFillet : public VekPrtShape {
  VEK_COMPONENT(VekPrtFillet, VekPrtShape)
 public:
  NamedShape Shape(const NamedShape& body) override {
    std::istringstream names(VekFields(Self()).GetString("Edges").ToStdString());
    std::vector<std::string> edges;
    for (std::string name; std::getline(names, name);) edges.push_back(name);
    return vek::Round(Context(), body, edges, VekFields(Self()).GetDouble("Radius"));
  }
};
VEK_EXTENSION(VekPrtFillet, VekCodeExtension, "EdgeFillet")

class VekPrtPattern : public VekPrtShape, public VekIPattern {
  VEK_COMPONENT(VekPrtPattern, VekPrtShape)
 public:
  NamedShape Shape(const NamedShape& body) override {
    VekIShapeBuilder_var source = VekFields(Self()).GetFeature("Source");
    if (!source) vek::ThrowFeatureError("SourceGone", Self()->GetDisplayName());
    if (VekIMechanicalProperties_var(source)->IsDeactivated() == 1) return body;  // with its copies
    NamedShape tool = source->MakeTool(VekPrtBody::Of(Self())->GetShapeBefore(source));
    std::vector<NamedShape> copies;
    for (const Instance& instance : ListInstances())
      if (!instance.isOriginal)
        copies.push_back(vek::Moved(tool, instance.position, Context().tag + "/" + instance.name + "/"));
    return vek::Combine(Context(), body, copies, source->AddsMaterial());
  }

  HRESULT GetInstanceTransformations(const VekListValVekUnicodeString& names,
                                     VekListPtrVekMathTransformation& transformations) override {
    std::vector<Instance> instances = ListInstances();
    HRESULT answer = S_OK;
    auto give = [&](const Instance& instance) {
      transformations.Append(new VekMathTransformation(vek::kernel::FromKernel(instance.position)));
    };
    if (!names.Size()) std::for_each(instances.begin(), instances.end(), give);
    for (const VekUnicodeString& name : names) {
      auto found = std::find_if(instances.begin(), instances.end(),
                                [&](const Instance& instance) { return name == instance.name.c_str(); });
      if (found == instances.end())
        answer = S_FALSE;
      else
        give(*found);
    }
    return answer;
  }

 private:
  struct Instance {
    std::string name;  // its places in both rows: "1.1" is the original
    gp_Trsf position;
    bool isOriginal;
  };
  std::vector<Instance> ListInstances() {
    VekFields values(Self());
    gp_XYZ first = vek::ReadTriple(Self(), "Step1"), second = vek::ReadTriple(Self(), "Step2");
    std::vector<Instance> instances;
    for (int i = 0; i < std::max(values.GetInteger("Count1"), 1); ++i) {
      for (int j = 0; j < std::max(values.GetInteger("Count2"), 1); ++j) {
        Instance instance{std::to_string(i + 1) + "." + std::to_string(j + 1), {}, i + j == 0};
        instance.position.SetTranslation(first * i + second * j);
        instances.push_back(instance);
      }
    }
    return instances;
  }
};
VEK_EXTENSION(VekPrtPattern, VekCodeExtension, "RectPattern")
VEK_ANSWERS(VekPrtPattern, VekIPattern)

static VekBody_var GetImported(const VekISpecObject_var& import) {
  VekIPrtContainer_var container = import->GetFeatContainer();
  VekGeoFactory_var factory = container->GetGeometricContainer();
  return factory->FindObject(VekFields(import).GetInteger("SourceTag"));
}

class VekPrtImport : public VekPrtShape {
  VEK_COMPONENT(VekPrtImport, VekPrtShape)
 public:
  // What is in a set stays as it is, one beside the other.
  NamedShape Shape(const NamedShape& body) override {
    return Self()->GetFather()->IsSubTypeOf("GSMTool") ? vek::PutTogether({body, MakeTool(body)})
                                                       : VekPrtShape::Shape(body);
  }
  NamedShape MakeTool(const NamedShape&) override {
    VekBody_var source = GetImported(Self());
    if (!source) vek::ThrowFeatureError("SourceShapeGone", Self()->GetDisplayName());
    return NamedShape::Numbered(vek::kernel::ShapeOf(source), Context().tag + "/Face.");
  }
  bool AddsMaterial() override { return true; }
};
VEK_EXTENSION(VekPrtImport, VekCodeExtension, "Import")

// ---- Curves and axis systems ----

static int IsCurve(VekBaseUnknown* object) {
  VekBody_var body = GetImported(object);
  return body && body->GetDimension() == 1;
}

class VekPrtCurve : public VekIMfMonoDimResult {
  VEK_COMPONENT(VekPrtCurve)
 public:
  VekBody_var GetBody() override { return GetImported(GetImpl()); }
};
VEK_EXTENSION(VekPrtCurve, VekCodeExtension, "Import")
VEK_ANSWERS(VekPrtCurve, VekIMfMonoDimResult)
VEK_PRECONDITION(VekPrtCurve, IsCurve)

class VekPrtAxisSystem : public VekPrtStep, public VekIMf3DAxisSystem {
  VEK_COMPONENT(VekPrtAxisSystem, VekPrtStep)
 public:
  NamedShape Shape(const NamedShape& body) override { return body; }
  HRESULT GetOrigin(VekMathPoint& origin) override {
    origin = vek::kernel::FromKernel(gp_Pnt(vek::ReadTriple(Self(), "Origin")));
    return S_OK;
  }
};
VEK_EXTENSION(VekPrtAxisSystem, VekCodeExtension, "AxisSystem")
VEK_ANSWERS(VekPrtAxisSystem, VekIMf3DAxisSystem)
