#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <BRepBuilderAPI_Sewing.hxx>
#include <BRep_Tool.hxx>
#include <Interface_Check.hxx>
#include <Interface_InterfaceModel.hxx>
#include <Interface_Static.hxx>
#include <Quantity_Color.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeFix_Solid.hxx>
#include <ShapeFix_Wire.hxx>
#include <ShapeProcess_ShapeContext.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Solid.hxx>
#include <XSAlgo.hxx>
#include <XSAlgo_AlgoContainer.hxx>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <map>

#include "platform/features/feature.h"
#include "platform/geometry/kernel.h"
#include "platform/part/exchange.h"
#include "platform/part/modeling.h"
#include "platform/products/assembly.h"
#include "platform/products/step_common.h"
#include "platform/runtime/errors.h"

using vek::step::Throw;

namespace {

// ---- The file ----

// What the kernel would only call unreadable is told apart here.
void CheckFile(const VekUnicodeString& path) {
  std::error_code error;
  std::filesystem::path file = path.ToStdString();
  if (!std::filesystem::exists(file, error)) Throw("FileMissing", {path});
  std::ifstream in(file, std::ios::binary);
  if (!std::filesystem::is_regular_file(file, error) || !in) Throw("FileUnreadable", {path});
  auto size = static_cast<std::streamoff>(std::filesystem::file_size(file, error));
  if (size == 0) Throw("FileEmpty", {path});

  // Comments may stand before the first line and behind the last one.
  constexpr std::streamoff kEnough = 4096;
  std::string start(std::min(size, kEnough), ' '), end = start;
  in.read(start.data(), static_cast<std::streamsize>(start.size()));
  in.seekg(size - static_cast<std::streamoff>(end.size()));
  in.read(end.data(), static_cast<std::streamsize>(end.size()));
  if (start.find("ISO-10303-21") == std::string::npos) Throw("FileForeign", {path});
  if (end.find("END-ISO-10303-21") == std::string::npos) Throw("FileCut", {path});
}

// ---- Faces with very many holes ----

// The kernel repairs each loop of a face against all others, and copies the whole face for it: a plate with
// thousands of holes would take minutes. In shapes with such faces the loops stay as they are.
class RepairInTime : public XSAlgo_AlgoContainer {
 public:
  TopoDS_Shape ProcessShape(const TopoDS_Shape& shape, double precision, double widest, const char* file,
                            const char* sequence, Handle(Standard_Transient) & context,
                            const Message_ProgressRange& progress, bool isNonManifold) const override {
    if (!HasCrowdedFace(shape))
      return XSAlgo_AlgoContainer::ProcessShape(shape, precision, widest, file, sequence, context, progress,
                                                isNonManifold);
    Handle(ShapeFix_Shape) repair = new ShapeFix_Shape(shape);
    repair->SetPrecision(precision);
    repair->SetMaxTolerance(widest);
    repair->FixFaceTool()->FixIntersectingWiresMode() = false;
    repair->FixWireTool()->FixSelfIntersectionMode() = false;
    repair->Perform(progress);

    // By this the kernel finds the faces again that names and colours belong to.
    Handle(ShapeProcess_ShapeContext) changes =
        new ShapeProcess_ShapeContext(shape, Interface_Static::CVal(file));
    changes->SetDetalisation(TopAbs_EDGE);
    changes->RecordModification(repair->Context());
    changes->SetResult(repair->Shape());
    context = changes;
    return repair->Shape();
  }

 private:
  static bool HasCrowdedFace(const TopoDS_Shape& shape) {
    constexpr int kManyLoops = 200;
    for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
      if (face.Current().NbChildren() > kManyLoops) return true;
    return false;
  }
};

// Applies to all that the kernel reads while it lives.
class RepairsInTime {
 public:
  RepairsInTime() { XSAlgo::SetAlgoContainer(new RepairInTime); }
  ~RepairsInTime() { XSAlgo::SetAlgoContainer(usual_); }

 private:
  Handle(XSAlgo_AlgoContainer) usual_ = XSAlgo::AlgoContainer();
};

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

// Sews faces whose borders nearly meet. What is closed then is a solid; nothing when holes remain.
std::vector<TopoDS_Shape> Mend(const TopoDS_Shape& shape) {
  constexpr double kWidestGap = 0.05;
  BRepBuilderAPI_Sewing sewing(kWidestGap);
  sewing.Add(shape);
  sewing.Perform();
  std::vector<TopoDS_Shape> solids;
  for (TopExp_Explorer shell(sewing.SewedShape(), TopAbs_SHELL); shell.More(); shell.Next())
    if (IsClosed(shell.Current()))
      solids.push_back(ShapeFix_Solid().SolidFromShell(TopoDS::Shell(shell.Current())));
  return solids;
}

// ---- Products ----

bool HasLostRecords(const Interface_InterfaceModel& records) {
  if (records.GlobalCheck()->HasFailed()) return true;
  for (int i = 1; i <= records.NbEntities(); ++i)
    if (records.Check(i, true)->HasFailed()) return true;
  return false;
}

// The kernel trusts that every record is there, and goes down with the whole program when one is missing. So
// a child process tries it first.
template <class Action>
bool Survives(Action action) {
  constexpr unsigned kSeconds = 120;
  const pid_t child = fork();
  if (child == 0) {
    const rlimit noCoreDump{0, 0};
    setrlimit(RLIMIT_CORE, &noCoreDump);
    alarm(kSeconds);
    for (int fatal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL})
      std::signal(fatal, SIG_DFL);  // it dies without a word
    try {
      action();
    } catch (const Standard_Failure&) {  // the caller meets it again, and says so
    }
    _exit(0);
  }
  int status = 0;
  return child > 0 && waitpid(child, &status, 0) == child && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

class StepReader {
 public:
  StepReader(const VekUnicodeString& path, std::vector<VekUnicodeString>& remarks)
      : path_(path),
        remarks_(remarks),
        document_(vek::step::MakeDocument()),
        shapes_(XCAFDoc_DocumentTool::ShapeTool(document_->Main())),
        colors_(XCAFDoc_DocumentTool::ColorTool(document_->Main())),
        products_(VekProductServices::CreateDocument()) {}

  VekDocument_var Read() {
    CheckFile(path_);
    Transfer();
    TDF_LabelSequence roots;
    shapes_->GetFreeShapes(roots);
    if (roots.IsEmpty()) Throw("NoShape", {path_});

    // Several products side by side get one that holds them.
    VekUnicodeString fileName = std::filesystem::path(path_.ToStdString()).stem().string();
    VekIPrdObject_var assembly =
        roots.Length() > 1 ? VekProductServices::CreateProduct(products_, fileName) : VekIPrdObject_var();
    bool isEmpty = true;
    for (const TDF_Label& root : roots) {
      VekIPrdObject_var product = Convert(root);
      if (product && assembly) VekProductServices::AddInstance(assembly, product, {});
      isEmpty = isEmpty && !product;
    }
    if (isEmpty && !hadSolids_) Throw("OnlySurfaces", {path_});
    if (isEmpty) Throw("NoSoundSolid", {path_, remarks_.empty() ? "" : remarks_.back()});
    return products_;
  }

 private:
  void Transfer() {
    STEPCAFControl_Reader reader;
    for (auto ignore : {&STEPCAFControl_Reader::SetLayerMode, &STEPCAFControl_Reader::SetPropsMode,
                        &STEPCAFControl_Reader::SetGDTMode, &STEPCAFControl_Reader::SetMatMode,
                        &STEPCAFControl_Reader::SetViewMode})
      (reader.*ignore)(false);
    RepairsInTime repairs;
    try {
      if (reader.ReadFile(path_.ConvertToChar()) != IFSelect_RetDone) Throw("FileDamaged", {path_});
      Handle(Interface_InterfaceModel) records = reader.Reader().Model();
      if (records->NbEntities() == 0) Throw("NoShape", {path_});
      if (records->GlobalCheck()->HasFailed()) Remark("RecordsLost", path_);
      if (HasLostRecords(*records) && !Survives([&] { reader.Transfer(document_); }))
        Throw("FileDamaged", {path_});
      if (!reader.Transfer(document_)) Throw("FileDamaged", {path_});
    } catch (const Standard_Failure&) {
      Throw("FileDamaged", {path_});
    }
  }

  // Of a part that is placed in several spots, the same product each time. Null when it holds no solid.
  VekIPrdObject_var Convert(const TDF_Label& label) {
    std::string key = Entry(label);
    auto known = converted_.find(key);
    if (known != converted_.end()) return known->second;
    return converted_[key] = shapes_->IsAssembly(label) ? ConvertAssembly(label) : ConvertPart(label);
  }

  VekIPrdObject_var ConvertAssembly(const TDF_Label& label) {
    TDF_LabelSequence components;
    shapes_->GetComponents(label, components);
    VekIPrdObject_var assembly;
    for (const TDF_Label& component : components) {
      TDF_Label placed;
      shapes_->GetReferredShape(component, placed);
      VekIPrdObject_var product = Convert(placed);
      if (!product) continue;
      if (!assembly) assembly = VekProductServices::CreateProduct(products_, NameOf(label));
      VekProductServices::AddInstance(
          assembly, product, vek::kernel::FromKernel(shapes_->GetLocation(component).Transformation()),
          InstanceNameOf(component));
    }
    return assembly;
  }

  VekIPrdObject_var ConvertPart(const TDF_Label& label) {
    VekUnicodeString name = NameOf(label);
    TopoDS_Shape shape = shapes_->GetShape(label);
    VekSolidColors colors = ColorsOf(label, shape);
    std::vector<TopoDS_Shape> solids = SoundSolidsOf(shape, name);
    if (solids.empty()) return nullptr;
    VekDocument_var part = VekPartServices::CreatePart(name);
    for (const TopoDS_Shape& solid : solids) VekImportSolid(part, solid, colors);
    VekIPrtContainer_var(part->GetSpecContainer())->GetPart()->Update();
    VekIPrdObject_var product = VekProductServices::CreateProduct(products_, name);
    VekProductServices::AddRepresentation(product, part);
    return product;
  }

  // Faces that belong to no solid may still enclose one.
  std::vector<TopoDS_Shape> SoundSolidsOf(const TopoDS_Shape& shape, const VekUnicodeString& name) {
    std::vector<TopoDS_Shape> sound;
    bool hasSolid = false;
    auto mend = [&](const TopoDS_Shape& broken) {
      std::vector<TopoDS_Shape> mended = Mend(broken);
      sound.insert(sound.end(), mended.begin(), mended.end());
      Remark(!mended.empty() ? "PartMended" : hasSolid ? "PartLeftOut" : "SurfacesLeftOut", name);
    };
    for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) {
      hasSolid = hadSolids_ = true;
      if (IsClosed(solid.Current()))
        sound.push_back(solid.Current());
      else
        mend(solid.Current());
    }
    if (!hasSolid) mend(shape);
    return sound;
  }

  void Remark(const char* key, const VekUnicodeString& part) {
    remarks_.push_back(VekMsgCatalog::BuildMessage("VekProducts", key, &part, 1, key));
  }

  VekSolidColors ColorsOf(const TDF_Label& label, const TopoDS_Shape& shape) {
    VekSolidColors colors;
    colors.all = ColorOf(label);
    TDF_LabelSequence parts;
    shapes_->GetSubShapes(label, parts);
    for (const TDF_Label& part : parts) {
      std::optional<VekSolidColors::Color> color = ColorOf(part);
      TopoDS_Shape cell = shapes_->GetShape(part);
      if (!color || cell.IsNull()) continue;
      if (cell.ShapeType() == TopAbs_FACE) colors.faces.emplace_back(cell, *color);
      if (cell.ShapeType() == TopAbs_SOLID && !colors.all) colors.all = color;
    }
    return colors;
  }

  std::optional<VekSolidColors::Color> ColorOf(const TDF_Label& label) {
    Quantity_Color color;
    if (!colors_->GetColor(label, XCAFDoc_ColorSurf, color) &&
        !colors_->GetColor(label, XCAFDoc_ColorGen, color))
      return {};
    double red, green, blue;
    color.Values(red, green, blue, Quantity_TOC_sRGB);
    auto byte = [](double tone) { return static_cast<unsigned>(std::lround(tone * 255)); };
    return byte(red) << 16 | byte(green) << 8 | byte(blue);
  }

  static std::string Entry(const TDF_Label& label) {
    TCollection_AsciiString entry;
    TDF_Tool::Entry(label, entry);
    return entry.ToCString();
  }

  VekUnicodeString NameOf(const TDF_Label& label) {
    VekUnicodeString name = ReadName(label);
    return name.IsEmpty() ? VekUnicodeString("Part ") + VekUnicodeString().BuildFromNum(label.Tag()) : name;
  }
  // Where the file names no instance, the kernel names it after its label or its record: the product does
  // better.
  VekUnicodeString InstanceNameOf(const TDF_Label& component) {
    VekUnicodeString name = ReadName(component);
    bool isMadeUp = name.ToStdString().rfind("=>", 0) == 0 || name.ToStdString().rfind("NAUO", 0) == 0;
    return isMadeUp ? VekUnicodeString() : name;
  }
  static VekUnicodeString ReadName(const TDF_Label& label) {
    Handle(TDataStd_Name) name;
    if (!label.FindAttribute(TDataStd_Name::GetID(), name)) return {};
    std::string text(name->Get().LengthOfCString() + 1, '\0');
    Standard_PCharacter start = text.data();
    text.resize(name->Get().ToUTF8CString(start));
    return text;
  }

  VekUnicodeString path_;
  std::vector<VekUnicodeString>& remarks_;
  Handle(TDocStd_Document) document_;
  Handle(XCAFDoc_ShapeTool) shapes_;
  Handle(XCAFDoc_ColorTool) colors_;
  VekDocument_var products_;
  std::map<std::string, VekIPrdObject_var> converted_;
  bool hadSolids_ = false;
};

}  // namespace

VekDocument_var VekReadStep(const VekUnicodeString& path, std::vector<VekUnicodeString>* remarks) {
  std::vector<VekUnicodeString> own;
  return StepReader(path, remarks ? *remarks : own).Read();
}
