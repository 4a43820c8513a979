// The features that shape bodies.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <Bnd_Box.hxx>
#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <IntCurvesFace_ShapeIntersector.hxx>
#include <gp_Circ.hxx>
#include <gp_Lin.hxx>

#include "platform/geometry/kernel.h"
#include "platform/part/part_model.h"

using vek::Attributes;
using vek::FeatureContext;
using vek::NamedShape;

// ---- What all share ----

// Marks its body whenever it is marked itself: the body does the building.
class VekPrtShape : public VekIBuild,
                    public VekIShapeBuilder,
                    public VekIMechanicalFeature,
                    public VekIMechanicalProperties,
                    public VekIShapeFeatureProperties,
                    public VekIShapeFeatureBody {
  VEK_COMPONENT(VekPrtShape)
 public:
  int Build() override {
    VekISpecObject_var body = Self()->GetFather();
    if (body) body->SetUpToDate(false);
    return 1;
  }

  NamedShape Shape(const NamedShape& body) override {
    return vek::Combine(Context(), body, {MakeTool(body)}, AddsMaterial());
  }
  NamedShape MakeTool(const NamedShape&) override { return {}; }
  bool AddsMaterial() override { return false; }

  VekISpecObject_var GetPart() override {
    VekISpecObject_var body = Self()->GetFather();
    return body ? body->GetFather() : nullptr;
  }
  int IsDeactivated() override { return Attributes(Self()).Boolean("Deactivated"); }
  HRESULT GetBaseFeatures(VekListValVekISpecObject_var&) override { return S_OK; }
  HRESULT GetBodies(VekListValVekBody_var& bodies) override {
    VekPrtBody* body = VekPrtBody::Of(Self());
    VekBody_var built = body ? body->GetBody() : nullptr;
    if (built) bodies.Append(built);
    return S_OK;
  }

 protected:
  VekISpecObject_var Self() { return GetImpl(); }
  FeatureContext Context() { return {Self()->GetName().ToStdString(), Self()->GetDisplayName()}; }
};
VEK_EXTENSION(VekPrtShape, VekCodeExtension, VekNull)
VEK_ANSWERS(VekPrtShape, VekIBuild)
VEK_ANSWERS(VekPrtShape, VekIShapeBuilder)
VEK_ANSWERS(VekPrtShape, VekIMechanicalFeature)
VEK_ANSWERS(VekPrtShape, VekIMechanicalProperties)
VEK_ANSWERS(VekPrtShape, VekIShapeFeatureProperties)
VEK_ANSWERS(VekPrtShape, VekIShapeFeatureBody)

// ---- Pads and pockets ----

class VekPrtPrism : public VekPrtShape {
  VEK_COMPONENT(VekPrtPrism, VekPrtShape)
 public:
  NamedShape MakeTool(const NamedShape& body) override {
    Attributes values(Self());
    double length = AddsMaterial() ? values.Real("Length") : -values.Real("Depth");
    gp_Pln plane = GetPlane(body);
    return vek::Extrude(Context(), GetCurves(plane), plane, gp_Vec(plane.Axis().Direction()) * length);
  }
  bool AddsMaterial() override { return Self()->IsSubTypeOf("Pad"); }

 private:
  gp_Pln GetPlane(const NamedShape& body) {
    VekISpecAttribute_var numbers = Self()->GetAttribute("Plane");
    auto triple = [&](int first) {
      return gp_XYZ(numbers->GetDouble(first), numbers->GetDouble(first + 1), numbers->GetDouble(first + 2));
    };
    gp_Pln plane(gp_Ax3(triple(1), triple(4), triple(7)));
    std::vector<TopoDS_Shape> support = body.Find(Attributes(Self()).Text("Support").ToStdString());
    if (support.empty()) return plane;
    BRepAdaptor_Surface surface(TopoDS::Face(support[0]));
    if (surface.GetType() == GeomAbs_Plane && surface.Plane().Axis().IsParallel(plane.Axis(), 1.0e-6)) {
      gp_Vec offset(plane.Location(), surface.Plane().Location());
      gp_Vec normal(plane.Axis().Direction());
      plane.Translate(normal * offset.Dot(normal));
    }
    return plane;
  }

  // Six numbers a piece, as VekProfile has them.
  std::vector<vek::ProfileCurve> GetCurves(const gp_Pln& plane) {
    VekISpecAttribute_var numbers = Self()->GetAttribute("Outline");
    std::vector<vek::ProfileCurve> curves;
    for (int first = 1; first + 5 <= numbers->GetListSize(); first += 6) {
      auto number = [&](int i) { return numbers->GetDouble(first + i); };
      auto point = [&](int i) { return ElSLib::Value(number(i), number(i + 1), plane); };
      std::string name = "Side." + std::to_string(first / 6 + 1);
      if (number(0)) {
        gp_Circ circle(gp_Ax2(point(1), plane.Axis().Direction(), plane.XAxis().Direction()), number(3));
        curves.push_back({BRepBuilderAPI_MakeEdge(circle, number(4), number(5)).Edge(), name});
      } else {
        curves.push_back({BRepBuilderAPI_MakeEdge(point(1), point(3)).Edge(), name});
      }
    }
    return curves;
  }
};
VEK_EXTENSION(VekPrtPrism, VekCodeExtension, "Prism")

// ---- Holes and threads ----

class VekPrtHole : public VekPrtShape {
  VEK_COMPONENT(VekPrtHole, VekPrtShape)
 public:
  NamedShape MakeTool(const NamedShape& body) override {
    Attributes values(Self());
    gp_Lin axis(values.Triple("Position"), values.Triple("Direction"));
    Bnd_Box box;
    if (!body.IsNull()) BRepBndLib::Add(body.Shape(), box);
    axis.SetLocation(FindEntry(axis, body));
    double depth = values.Real("Depth");
    if (depth <= 0)
      depth = box.IsVoid() ? 1 : axis.Location().Distance(box.CornerMin()) + std::sqrt(box.SquareExtent());
    return vek::Cylinder(Context(), gp_Ax2(axis.Location(), axis.Direction()), values.Real("Diameter"),
                         depth);
  }

 private:
  // Where the axis enters the material, next to the position: it moves with the face that it lies on.
  static gp_Pnt FindEntry(const gp_Lin& axis, const NamedShape& body) {
    if (body.IsNull()) return axis.Location();
    IntCurvesFace_ShapeIntersector crossings;
    crossings.Load(body.Shape(), Precision::Confusion());
    crossings.Perform(axis, RealFirst(), RealLast());
    double nearest = RealLast();
    for (int i = 1; i <= crossings.NbPnt(); ++i)
      if (crossings.Transition(i) == IntCurveSurface_In &&
          std::abs(crossings.WParameter(i)) < std::abs(nearest))
        nearest = crossings.WParameter(i);
    return nearest == RealLast() ? axis.Location() : ElCLib::Value(nearest, axis);
  }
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
    Attributes values(Self());
    std::vector<std::string> edges;
    for (int i = 1; i <= values.Count("Edges"); ++i) edges.push_back(values.Text("Edges", i).ToStdString());
    return vek::Round(Context(), body, edges, values.Real("Radius"));
  }
};
VEK_EXTENSION(VekPrtFillet, VekCodeExtension, "EdgeFillet")

class VekPrtPattern : public VekPrtShape, public VekIPattern {
  VEK_COMPONENT(VekPrtPattern, VekPrtShape)
 public:
  NamedShape Shape(const NamedShape& body) override {
    VekIShapeBuilder_var source = Attributes(Self()).Feature("Source");
    if (!source) vek::ThrowFeatureError("SourceGone", Self()->GetDisplayName());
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
    Attributes values(Self());
    gp_XYZ first = values.Triple("Step1"), second = values.Triple("Step2");
    std::vector<Instance> instances;
    for (int i = 0; i < std::max(values.Integer("Count1"), 1); ++i) {
      for (int j = 0; j < std::max(values.Integer("Count2"), 1); ++j) {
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

class VekPrtImport : public VekPrtShape {
  VEK_COMPONENT(VekPrtImport, VekPrtShape)
 public:
  NamedShape MakeTool(const NamedShape&) override {
    VekIPrtContainer_var container = Self()->GetFeatContainer();
    VekGeoFactory_var factory = container->GetGeometricContainer();
    VekBody_var source = factory->FindObject(Attributes(Self()).Integer("SourceTag"));
    if (!source) vek::ThrowFeatureError("SourceShapeGone", Self()->GetDisplayName());
    return NamedShape::Numbered(vek::kernel::ShapeOf(source), Context().tag + "/Face.");
  }
  bool AddsMaterial() override { return true; }
};
VEK_EXTENSION(VekPrtImport, VekCodeExtension, "Import")
