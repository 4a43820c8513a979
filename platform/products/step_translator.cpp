// Reads a STEP file with the geometry kernel, and takes out of it what products need.
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Surface.hxx>
#include <Interface_Check.hxx>
#include <Interface_InterfaceModel.hxx>
#include <Quantity_ColorRGBA.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeFix_Solid.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Vertex.hxx>
#include <XSControl_WorkSession.hxx>
#include <algorithm>
#include <map>

#include "platform/geometry/kernel.h"
#include "platform/products/step_common.h"
#include "platform/products/step_content.h"
#include "platform/products/step_distance.h"
#include "platform/products/step_instances.h"
#include "platform/products/step_records.h"
#include "platform/products/step_repair.h"

namespace vek::step {

namespace {

// ---- Solids ----

// Every edge lies between two faces: cheap, and what broken files fail in.
bool IsClosed(const TopoDS_Shape& solid) {
  TopTools_IndexedDataMapOfShapeListOfShape facesOfEdge;
  TopExp::MapShapesAndAncestors(solid, TopAbs_EDGE, TopAbs_FACE, facesOfEdge);
  if (facesOfEdge.IsEmpty()) return false;
  for (int i = 1; i <= facesOfEdge.Extent(); ++i)
    if (facesOfEdge(i).Extent() < 2 && !BRep_Tool::Degenerated(TopoDS::Edge(facesOfEdge.FindKey(i))))
      return false;
  return true;
}

double SizeOf(const Bnd_Box& box) {
  return box.IsVoid() ? 0 : std::sqrt(box.SquareExtent());
}

// A single wrong one bends a curve far out, where its box doesn't show it.
void AddPoles(const TopoDS_Edge& edge, Bnd_Box& box) {
  double first = 0, last = 0;
  const auto curve = Handle(Geom_BSplineCurve)::DownCast(BRep_Tool::Curve(edge, first, last));
  if (curve.IsNull()) return;
  for (const gp_Pnt& pole : curve->Poles()) box.Add(pole);
}

// Between parameters that all but coincide the kernel would look for points for ever.
bool HasParameters(const TopoDS_Shape& face) {
  double u1, u2, v1, v2;
  BRep_Tool::Surface(TopoDS::Face(face))->Bounds(u1, u2, v1, v2);
  return std::min(u2 - u1, v2 - v1) > Precision::PConfusion();
}

// Where records are wrong, the kernel makes ends meet by tolerances as wide as the gaps between them, and
// faces reach far beyond their edges. What is left has no shape that could be drawn.
constexpr double kWidestTolerance = 0.05;  // of the solid's size
bool IsInShape(const TopoDS_Shape& solid) {
  constexpr double kLargest = 1.0e7;  // 10 km
  constexpr double kFarthestFace = 1000;
  Bnd_Box edges, faces, poles;
  double tolerance = 0;
  for (TopExp_Explorer cell(solid, TopAbs_EDGE); cell.More(); cell.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(cell.Current());
    BRepBndLib::Add(edge, edges, false);
    tolerance = std::max(tolerance, BRep_Tool::Tolerance(edge));
    AddPoles(edge, poles);
  }
  for (TopExp_Explorer cell(solid, TopAbs_FACE); cell.More(); cell.Next())
    if (!HasParameters(cell.Current())) return false;
  BRepBndLib::Add(solid, faces, false);
  const double size = SizeOf(edges);
  return size < kLargest && tolerance < kWidestTolerance * size && SizeOf(faces) < kFarthestFace * size &&
         SizeOf(poles) < kFarthestFace * size;
}

// By any corner: one that is wrong lies apart from the others.
bool StandsTooFar(const TopoDS_Shape& solid) {
  const TopExp_Explorer corner(solid, TopAbs_VERTEX);
  return corner.More() && IsTooFar(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())));
}

// It may be drawn all the same, but some lines may be missing, or wrong.
bool IsFaulty(const Content::Solid& solid) {
  Bnd_Box extent;
  BRepBndLib::Add(solid.shape, extent, false);
  const double widest = kWidestTolerance * SizeOf(extent);
  for (TopExp_Explorer corner(solid.shape, TopAbs_VERTEX); corner.More(); corner.Next())
    if (BRep_Tool::Tolerance(TopoDS::Vertex(corner.Current())) > widest) return true;
  return !HasCrowdedFace(solid.shape) && !BRepCheck_Analyzer(solid.shape).IsValid();
}

// Sewing shrinks short edges into points, some of which have no place on their face: who cuts the body would
// crash on them.
TopoDS_Shape MakeSolid(const TopoDS_Shape& shell) {
  const TopoDS_Shape solid = ShapeFix_Solid().SolidFromShell(TopoDS::Shell(shell));
  if (HasCrowdedFace(solid)) return solid;
  ShapeFix_Shape repair(solid);
  repair.Perform();
  return repair.Shape();
}

// Sews faces whose borders nearly meet. What is closed then is a solid; nothing when holes remain.
std::vector<TopoDS_Shape> Mend(const TopoDS_Shape& shape) {
  constexpr double kWidestGap = 0.05;
  BRepBuilderAPI_Sewing sewing(kWidestGap);
  sewing.Add(shape);
  sewing.Perform();
  std::vector<TopoDS_Shape> solids;
  for (TopExp_Explorer shell(sewing.SewedShape(), TopAbs_SHELL); shell.More(); shell.Next())
    if (IsClosed(shell.Current()) && IsInShape(shell.Current())) solids.push_back(MakeSolid(shell.Current()));
  return solids;
}

// ---- Names ----

std::string ReadName(const TDF_Label& label) {
  Handle(TDataStd_Name) name;
  if (!label.FindAttribute(TDataStd_Name::GetID(), name)) return {};
  std::string text(name->Get().LengthOfCString() + 1, '\0');
  Standard_PCharacter start = text.data();
  text.resize(name->Get().ToUTF8CString(start));
  return text;
}
std::string NameOf(const TDF_Label& label) {
  const std::string name = ReadName(label);
  return name.empty() ? "Part " + std::to_string(label.Tag()) : name;
}
// Where the file names no instance, the kernel names it after its label or its record: the product does
// better.
std::string InstanceNameOf(const TDF_Label& component) {
  const std::string name = ReadName(component);
  return name.starts_with("=>") || name.starts_with("NAUO") ? "" : name;
}

std::string EntryOf(const TDF_Label& label) {
  TCollection_AsciiString entry;
  TDF_Tool::Entry(label, entry);
  return entry.ToCString();
}

// ---- Products ----

class Translator {
 public:
  Translator()
      : document_(MakeDocument()),
        shapes_(XCAFDoc_DocumentTool::ShapeTool(document_->Main())),
        colors_(XCAFDoc_DocumentTool::ColorTool(document_->Main())) {}

  Content Read(const std::string& path) {
    content_.problem = Transfer(path);
    if (!content_.problem.empty()) return content_;
    TDF_LabelSequence roots;
    shapes_->GetFreeShapes(roots);
    if (roots.IsEmpty()) content_.problem = "NoShape";
    for (const TDF_Label& root : roots)
      if (const int product = Convert(root); product >= 0) content_.roots.push_back(product);
    if (!roots.IsEmpty() && content_.roots.empty())
      content_.problem = hadSolids_ ? "NoSoundSolid" : "OnlySurfaces";
    return std::move(content_);
  }

 private:
  static constexpr int kNothing = -1;

  // The key of what is wrong.
  std::string Transfer(const std::string& path) {
    // The process ends before anybody needs its memory: freeing a million records takes its time, too.
    STEPCAFControl_Reader& reader = *new STEPCAFControl_Reader;
    for (auto ignore : {&STEPCAFControl_Reader::SetLayerMode, &STEPCAFControl_Reader::SetPropsMode,
                        &STEPCAFControl_Reader::SetGDTMode, &STEPCAFControl_Reader::SetMatMode,
                        &STEPCAFControl_Reader::SetViewMode})
      (reader.*ignore)(false);
    reader.Reader().WS()->SetLibrary(new RecordReader);
    const RepairsOnlyWhatNeedsIt repairs;
    if (reader.ReadFile(path.c_str()) != IFSelect_RetDone) return "FileDamaged";
    const Handle(Interface_InterfaceModel) records = reader.Reader().Model();
    if (records->NbEntities() == 0) return "NoShape";
    if (records->GlobalCheck()->HasFailed()) content_.remarks.push_back({"RecordsLost", path});
    wayBack_ = BringPartsNear(*reader.Reader().WS());
    PlaceInstances(*reader.Reader().WS());
    return reader.Transfer(document_) ? "" : "FileDamaged";
  }

  // Of a part that is placed in several spots, the same product each time. Nothing when it holds no solid.
  int Convert(const TDF_Label& label) {
    const std::string key = EntryOf(label);
    const auto known = converted_.find(key);
    if (known != converted_.end()) return known->second;
    Content::Product product = shapes_->IsAssembly(label) ? ReadAssembly(label) : ReadPart(label);
    int& position = converted_[key];
    if (product.solids.empty() && product.instances.empty()) return position = kNothing;
    content_.products.push_back(std::move(product));
    return position = static_cast<int>(content_.products.size()) - 1;
  }

  Content::Product ReadAssembly(const TDF_Label& label) {
    TDF_LabelSequence components;
    shapes_->GetComponents(label, components);
    Content::Product assembly{NameOf(label), {}, {}, {}};
    for (const TDF_Label& component : components) {
      TDF_Label placed;
      shapes_->GetReferredShape(component, placed);
      const int product = Convert(placed);
      const gp_Trsf place = shapes_->GetLocation(component).Transformation();
      if (product == kNothing) continue;
      if (IsTooFar(place.TranslationPart()))
        content_.remarks.push_back({"PartTooFar", NameOf(placed)});
      else
        assembly.instances.push_back(
            {product, kernel::FromKernel(place), InstanceNameOf(component), ColorOf(component)});
    }
    return assembly;
  }

  Content::Product ReadPart(const TDF_Label& label) {
    const TopoDS_Shape shape = shapes_->GetShape(label);
    Content::Product part{NameOf(label), {}, ColorsOf(label, shape), {}};
    try {
      part.solids = SoundSolidsOf(shape, part.name);
    } catch (const Standard_Failure&) {
      content_.remarks.push_back({"PartDamaged", part.name});
    }
    for (Content::Solid& solid : part.solids) solid.shape.Move(wayBack_);
    for (auto& [face, color] : part.colors.faces) face.Move(wayBack_);
    return part;
  }

  // Faces that belong to no solid may still enclose one.
  std::vector<Content::Solid> SoundSolidsOf(const TopoDS_Shape& shape, const std::string& name) {
    std::vector<Content::Solid> sound;
    bool hasSolid = false;
    auto mend = [&](const TopoDS_Shape& broken) {
      const std::vector<TopoDS_Shape> mended = Mend(broken);
      for (const TopoDS_Shape& solid : mended) sound.push_back({solid, ColorOf(broken)});
      const char* remark = !mended.empty() ? "PartMended" : "PartLeftOut";
      content_.remarks.push_back({mended.empty() && !hasSolid ? "SurfacesLeftOut" : remark, name});
    };
    for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) {
      hasSolid = hadSolids_ = true;
      if (StandsTooFar(solid.Current()))
        content_.remarks.push_back({"PartTooFar", name});
      else if (!IsInShape(solid.Current()))
        content_.remarks.push_back({"PartDamaged", name});
      else if (IsClosed(solid.Current()))
        sound.push_back({solid.Current(), ColorOf(solid.Current())});
      else
        mend(solid.Current());
    }
    if (!hasSolid) mend(shape);
    if (std::any_of(sound.begin(), sound.end(), IsFaulty)) content_.remarks.push_back({"PartFaulty", name});
    return sound;
  }

  VekSolidColors ColorsOf(const TDF_Label& label, const TopoDS_Shape& shape) {
    VekSolidColors colors;
    colors.all = ColorOf(label);
    TDF_LabelSequence parts;
    shapes_->GetSubShapes(label, parts);
    for (const TDF_Label& part : parts) {
      const std::optional<VekSolidColors::Color> color = ColorOf(part);
      const TopoDS_Shape cell = shapes_->GetShape(part);
      if (!color || cell.IsNull()) continue;
      if (cell.ShapeType() == TopAbs_FACE) colors.faces.emplace_back(cell, *color);
    }
    return colors;
  }

  // Of a label, or of a shape that has one.
  template <class Colored>
  std::optional<VekSolidColors::Color> ColorOf(const Colored& colored) {
    Quantity_ColorRGBA color;
    if (!colors_->GetColor(colored, XCAFDoc_ColorSurf, color) &&
        !colors_->GetColor(colored, XCAFDoc_ColorGen, color))
      return {};
    double red, green, blue;
    color.GetRGB().Values(red, green, blue, Quantity_TOC_sRGB);
    auto byte = [](double tone) { return static_cast<unsigned>(std::lround(tone * 255)); };
    return byte(1 - color.Alpha()) << 24 | byte(red) << 16 | byte(green) << 8 | byte(blue);
  }

  Handle(TDocStd_Document) document_;
  Handle(XCAFDoc_ShapeTool) shapes_;
  Handle(XCAFDoc_ColorTool) colors_;
  Content content_;
  TopLoc_Location wayBack_;  // of solids, to where they lie in their part
  std::map<std::string, int> converted_;
  bool hadSolids_ = false;
};

}  // namespace

Content ReadContent(const std::string& path) {
  try {
    return Translator().Read(path);
  } catch (const Standard_Failure&) {
    Content nothing;
    nothing.problem = "FileDamaged";
    return nothing;
  }
}

}  // namespace vek::step
