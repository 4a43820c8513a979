/*
 * Writes STEP files of plates and boxes with Open CASCADE alone, and reads such files with it,
 * leaving shapes as they come. Both assembly writers go through WriteInRows, which asks a callback
 * for the part at each place. The callback thereby decides whether the places share one shape or
 * have one each. Reading and writing change settings of the whole process: the printers of the
 * default messenger and, for reading, the container of the shape algorithms.
 */
#include "bench/products/bare_kernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <STEPCAFControl_Reader.hxx>
#include <STEPCAFControl_Writer.hxx>
#include <STEPControl_Writer.hxx>
#include <TDocStd_Document.hxx>
#include <TopoDS.hxx>
#include <XCAFDoc_DocumentTool.hxx>
#include <XCAFDoc_ShapeTool.hxx>
#include <XSAlgo.hxx>
#include <functional>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>

#include "platform/geometry/kernel_releases.h"

namespace {

// Stands in for the step that would heal shapes during a transfer: it returns each one as it came
// and leaves the last argument alone.
class NoRepair : public vek::kernel::ShapeFinisher {
 public:
  std::optional<TopoDS_Shape> Finish(const TopoDS_Shape& shape, const Request&,
                                     Handle(Standard_Transient) &) const override {
    return shape;
  }
};

// Holes of radius 3 stand 10 apart, which leaves 4 between neighbours and 7 to the border. With 8
// in a row the side is 90 and there are 64 holes.
TopoDS_Shape MakePlateOfHoles(int holesInARow, double thickness) {
  constexpr double kStep = 10;
  const double side = kStep * (holesInARow + 1);
  BRepBuilderAPI_MakeFace plate(gp_Pln(), 0, side, 0, side);
  for (int i = 1; i <= holesInARow; ++i) {
    for (int j = 1; j <= holesInARow; ++j) {
      const gp_Circ hole(gp_Ax2(gp_Pnt(i * kStep, j * kStep, 0), gp::DZ()), 3);
      BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(hole).Edge());
      // The circle runs the same way round as the outer border. A hole must run the other way, so
      // that the material lies outside it.
      plate.Add(TopoDS::Wire(border.Wire().Reversed()));
    }
  }
  return BRepPrimAPI_MakePrism(plate.Face(), gp_Vec(0, 0, thickness)).Shape();
}

// Side by side, in an assembly.
void WriteInRows(const std::string& path, int count, double step,
                 const std::function<TDF_Label(XCAFDoc_ShapeTool& shapes, int number)>& getPart) {
  Message::DefaultMessenger()->ChangePrinters().Clear();
  constexpr int kInARow = 100;
  Handle(TDocStd_Document) document = new TDocStd_Document("BinXCAF");
  Handle(XCAFDoc_ShapeTool) shapes = XCAFDoc_DocumentTool::ShapeTool(document->Main());
  const TDF_Label assembly = shapes->NewShape();
  for (int i = 0; i < count; ++i) {
    gp_Trsf place;
    // The whole-number division comes before the multiplication: with a step of 10, part 250
    // stands at (500, 20).
    place.SetTranslation(gp_Vec(i % kInARow * step, i / kInARow * step, 0));
    shapes->AddComponent(assembly, getPart(*shapes, i), place);
  }
  // Adding components does not bring the assembly's own shape up to date, so this comes before the
  // transfer.
  shapes->UpdateAssemblies();
  STEPCAFControl_Writer writer;
  writer.Transfer(document);
  writer.Write(path.c_str());
}

}  // namespace

void ReadWithBareKernel(const std::string& path) {
  Message::DefaultMessenger()->ChangePrinters().Clear();
  // This setting outlives the call and holds for later transfers in the same process.
  XSAlgo::SetAlgoContainer(new NoRepair);
  Handle(TDocStd_Document) document = new TDocStd_Document("BinXCAF");
  STEPCAFControl_Reader reader;
  reader.ReadFile(path.c_str());
  reader.Transfer(document);
}

void WritePlateOfHoles(const std::string& path, int holesInARow) {
  Message::DefaultMessenger()->ChangePrinters().Clear();
  STEPControl_Writer writer;
  writer.Transfer(MakePlateOfHoles(holesInARow, 5), STEPControl_AsIs);
  writer.Write(path.c_str());
}

void WriteDifferentPlates(const std::string& path, int count) {
  WriteInRows(path, count, 100, [](XCAFDoc_ShapeTool& shapes, int number) {
    // Thickness grows from 1 to 1.99 over 100 plates, so no two are equal and none can stand for
    // another. Their side of 90 fits the step of 100.
    return shapes.AddShape(MakePlateOfHoles(8, 1 + 0.01 * number), false);
  });
}

void WriteInstances(const std::string& path, int count) {
  TDF_Label part;
  WriteInRows(path, count, 10, [&](XCAFDoc_ShapeTool& shapes, int) {
    // The first call adds the box and later ones return its label, so the file holds one shape and
    // many references. The label must outlive the single call, hence the capture by reference.
    if (part.IsNull()) part = shapes.AddShape(BRepPrimAPI_MakeBox(5, 5, 5).Shape(), false);
    return part;
  });
}
