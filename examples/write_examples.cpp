// Writes the models of this folder anew: `write_examples FOLDER`.
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Builder.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Interface_Static.hxx>
#include <STEPControl_Writer.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <cstdio>
#include <string>

#include "host/examples.h"
#include "platform/products/assembly.h"
#include "platform/runtime/errors.h"

namespace {

// A closed curve with four waves around the axis.
TopoDS_Wire MakeWavyLoop(double height, double radius, double wave) {
  constexpr int kPoints = 16;
  Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, kPoints);
  for (int i = 0; i < kPoints; ++i) {
    double angle = 2 * VekPI * i / kPoints, r = radius + wave * std::cos(4 * angle);
    points->SetValue(i + 1, gp_Pnt(r * std::cos(angle), r * std::sin(angle), height));
  }
  GeomAPI_Interpolate curve(points, true, 1.0e-6);
  curve.Perform();
  return BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(curve.Curve()).Edge());
}

// A knob whose side swells and twists from a round foot to a wavy top.
TopoDS_Shape MakeKnob() {
  BRepOffsetAPI_ThruSections loft(true, false);
  loft.AddWire(MakeWavyLoop(0, 30, 0));
  loft.AddWire(MakeWavyLoop(15, 20, 0.5));
  loft.AddWire(MakeWavyLoop(40, 32, 3));
  loft.Build();
  return loft.Shape();
}

// A box whose faces only touch: each has edges of its own.
TopoDS_Shape MakeLooseBox() {
  BRep_Builder builder;
  TopoDS_Shell shell;
  builder.MakeShell(shell);
  for (TopExp_Explorer face(BRepPrimAPI_MakeBox(40, 30, 20).Shape(), TopAbs_FACE); face.More(); face.Next())
    builder.Add(shell, BRepBuilderAPI_Copy(face.Current()).Shape());
  TopoDS_Solid solid;
  builder.MakeSolid(solid);
  builder.Add(solid, shell);
  return solid;
}

// A wedge. Its slanting face has a bore in the middle and four screw holes around, all square to the face.
TopoDS_Shape MakeWedge() {
  constexpr double kWidth = 50;
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner :
       {gp_Pnt(0, 0, 0), gp_Pnt(90, 0, 0), gp_Pnt(90, 0, 14), gp_Pnt(30, 0, 56), gp_Pnt(0, 0, 56)})
    outline.Add(corner);
  outline.Close();
  TopoDS_Shape wedge =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, kWidth, 0)).Shape();
  const gp_Dir inwards(-42, 0, -60), down(60, 0, -42);
  const gp_Pnt middle(60, kWidth / 2, 35);
  auto drill = [&](double along, double across, double radius, double depth) {
    const gp_Pnt mouth = middle.Translated(gp_Vec(down) * along + gp_Vec(0, across, 0));
    const gp_Ax2 axis(mouth, inwards);
    wedge = BRepAlgoAPI_Cut(wedge, BRepPrimAPI_MakeCylinder(axis, radius, depth).Shape()).Shape();
  };
  drill(0, 0, 11, 16);
  for (double along : {-26, 26})
    for (double across : {-17, 17}) drill(along, across, 3, 9);
  return wedge;
}

// A long stepped shaft along X, with holes across it, and a bore in its left end.
TopoDS_Shape MakeShaft() {
  auto cylinder = [](const gp_Pnt& from, const gp_Dir& direction, double radius, double length) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2(from, direction), radius, length).Shape();
  };
  const gp_Dir along(1, 0, 0), across(0, 1, 0);
  TopoDS_Shape shaft = cylinder({0, 0, 0}, along, 15, 60);
  shaft = BRepAlgoAPI_Fuse(shaft, cylinder({60, 0, 0}, along, 20, 440));
  shaft = BRepAlgoAPI_Fuse(shaft, cylinder({500, 0, 0}, along, 12, 100));
  for (double x : {90.0, 460.0, 560.0}) shaft = BRepAlgoAPI_Cut(shaft, cylinder({x, -30, 0}, across, 5, 60));
  return BRepAlgoAPI_Cut(shaft, cylinder({0, 0, 0}, along, 7, 40));
}

void Write(const TopoDS_Shape& shape, const std::string& path, const char* name) {
  STEPControl_Writer writer;
  Interface_Static::SetCVal("write.step.product.name", name);
  writer.Transfer(shape, STEPControl_AsIs);
  writer.Write(path.c_str());
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) {
    std::fprintf(stderr, "Name the folder that the examples go to.\n");
    return 1;
  }
  std::string folder = std::string(arguments[1]) + "/";
  try {
    VekWriteStep(Assembly().root, folder + "assembly.step");
  } catch (const VekErrorPtr<VekError>& error) {
    std::fprintf(stderr, "%s\n", error->GetNLSMessage().ConvertToChar());
    return 1;
  }
  Write(MakeKnob(), folder + "knob.step", "Knob");
  Write(MakeLooseBox(), folder + "loose_box.step", "Box");
  Write(MakeWedge(), folder + "wedge.step", "Wedge");
  Write(MakeShaft(), folder + "shaft.step", "Shaft");
  return 0;
}
