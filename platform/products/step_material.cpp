#include "platform/products/step_material.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepGProp_Domain.hxx>
#include <BRepGProp_Face.hxx>
#include <BRepGProp_Vinert.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Solid.hxx>
#include <Standard_Failure.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>

namespace vek::step {

namespace {

bool HasNoBorder(const TopoDS_Shape& solid) {
  TopTools_MapOfShape waiting;
  for (TopExp_Explorer edge(solid, TopAbs_EDGE); edge.More(); edge.Next()) {
    const TopoDS_Shape& use = edge.Current();
    if (!waiting.Remove(use) && !BRep_Tool::Degenerated(TopoDS::Edge(use))) waiting.Add(use.Reversed());
  }
  return waiting.IsEmpty();
}

// Below 0 when the faces look inwards.
double MeasureVolume(const TopoDS_Shape& solid, const gp_Pnt& from) {
  constexpr double kRoughly = 0.1;
  double volume = 0;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    BRepGProp_Face surface(TopoDS::Face(face.Current()));
    BRepGProp_Domain borders(TopoDS::Face(face.Current()));
    volume += BRepGProp_Vinert(surface, borders, from, kRoughly).Mass();
  }
  return volume;
}

// False also when it can't be told. Measured from far apart, a volume only comes out the same when it is
// right.
bool ClearlyHasVolume(const TopoDS_Shape& solid) {
  constexpr double kSame = 0.8;
  if (solid.NbChildren() != 1) return false;  // one shell may hide that another one is wrong
  try {
    Bnd_Box extent;
    BRepBndLib::Add(solid, extent, false);
    const auto [smaller, larger] =
        std::minmax({MeasureVolume(solid, extent.CornerMin()), MeasureVolume(solid, extent.CornerMax())});
    return smaller > 0 && smaller > kSame * larger;
  } catch (const Standard_Failure&) {
    return false;
  }
}

// The kernel shoots a ray through the solid, and looks for each place where it meets a face.
bool LiesInside(const TopoDS_Shape& solid) {
  BRepClass3d_SolidClassifier classifier(solid);
  classifier.PerformInfinitePoint(Precision::Confusion());
  return classifier.State() == TopAbs_OUT;
}

// The kernel may still find the side by itself, after all else.
class SolidRepair : public ShapeFix_Solid {
 public:
  Standard_Boolean Perform(const Message_ProgressRange& progress) override {
    FixShellMode() = true;
    FixShellOrientationMode() = false;
    const bool isChanged = ShapeFix_Solid::Perform(progress);
    const TopoDS_Shape solid = Context()->Apply(myShape);
    if (solid.ShapeType() == TopAbs_SOLID && HasNoBorder(solid) && ClearlyHasVolume(solid)) return isChanged;
    FixShellMode() = false;
    FixShellOrientationMode() = true;
    return ShapeFix_Solid::Perform() || isChanged;
  }
};

}  // namespace

bool IsSoundSolid(const TopoDS_Shape& shape) {
  return shape.ShapeType() == TopAbs_SOLID && HasNoBorder(shape) &&
         ((HasLongFaces(shape) && ClearlyHasVolume(shape)) || LiesInside(shape));
}

QuickRepair::QuickRepair(const TopoDS_Shape& shape) {
  myFixSolid = new SolidRepair;
  Init(shape);
}

TopoDS_Shape TurnOutwards(const TopoDS_Shape& solid) {
  try {
    if (solid.NbChildren() != 1 || LiesInside(solid)) return solid;
    const TopoDS_Shape turned =
        BRepBuilderAPI_MakeSolid(TopoDS::Shell(TopoDS_Iterator(solid).Value().Reversed())).Solid();
    return ClearlyHasVolume(turned) ? turned : solid;
  } catch (const Standard_Failure&) {
    return solid;
  }
}

bool HasLongFaces(const TopoDS_Shape& shape) {
  constexpr int kManyPoles = 50;  // for each face of the shape
  int poles = 0, faces = 0;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next(), ++faces) {
    const BRepAdaptor_Surface surface(TopoDS::Face(face.Current()), false);
    if (surface.GetType() == GeomAbs_BSplineSurface) poles += surface.NbUPoles() * surface.NbVPoles();
  }
  return poles > kManyPoles * faces;
}

}  // namespace vek::step
