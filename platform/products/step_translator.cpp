// Reads a STEP file with the geometry kernel, and takes out of it what products need.
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Interface_Check.hxx>
#include <Interface_InterfaceModel.hxx>
#include <Quantity_ColorRGBA.hxx>
#include <STEPConstruct_ExternRefs.hxx>
#include <Standard_Failure.hxx>
#include <StepBasic_ProductDefinition.hxx>
#include <StepShape_ShapeRepresentation.hxx>
#include <StepShape_SolidModel.hxx>
#include <TCollection_HAsciiString.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Vertex.hxx>
#include <TransferBRep.hxx>
#include <Transfer_TransientProcess.hxx>
#include <XSControl_TransferReader.hxx>
#include <XSControl_WorkSession.hxx>
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>

#include "platform/geometry/kernel.h"
#include "platform/products/step_common.h"
#include "platform/products/step_content.h"
#include "platform/products/step_distance.h"
#include "platform/products/step_edge_ends.h"
#include "platform/products/step_instances.h"
#include "platform/products/step_records.h"
#include "platform/products/step_repair.h"
#include "platform/products/step_solid_readers.h"
#include "platform/products/step_solids.h"

namespace vek::step {

namespace {

// ---- Names ----

// The terminal would obey what a file smuggles into its names; and long ones go on in the next line there.
std::string WithoutControlSigns(std::string text) {
  std::erase_if(text, [](unsigned char sign) { return sign < ' ' || sign == 0x7f; });
  return text;
}

// Empty when nobody gave one: programs write one of their own then.
std::string ReadName(const TDF_Label& label) {
  Handle(TDataStd_Name) name;
  if (!label.FindAttribute(TDataStd_Name::GetID(), name)) return {};
  std::string text(name->Get().LengthOfCString() + 1, '\0');
  Standard_PCharacter start = text.data();
  text.resize(name->Get().ToUTF8CString(start));
  if (text.starts_with("Open CASCADE STEP translator")) return {};
  for (const char* unnamed : {"(Unsaved)", "Unnamed", "Untitled"})
    if (text == unnamed) return {};
  return WithoutControlSigns(text);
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

std::string ReadText(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::error_code error;
  std::string text(std::filesystem::file_size(path, error), ' ');
  file.read(text.data(), static_cast<std::streamsize>(text.size()));
  constexpr char kByteOrderMark[] = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.erase(0, std::strlen(kByteOrderMark));
  return text;
}

// ---- Products ----

class Translator {
 public:
  Translator()
      : document_(MakeDocument()),
        shapes_(XCAFDoc_DocumentTool::ShapeTool(document_->Main())),
        colors_(XCAFDoc_DocumentTool::ColorTool(document_->Main())) {}

  // Alone, or with the help of other processes where that pays. Nothing when one of these has failed.
  std::optional<Content> Read(const std::string& path, bool isAlone) {
    const std::optional<std::string> problem = Transfer(path, isAlone);
    if (!problem) return {};
    content_.problem = *problem;
    if (!problem->empty()) return content_;
    TDF_LabelSequence roots;
    shapes_->GetFreeShapes(roots);
    if (roots.Length() == 1) nameOfWhole_ = {roots.First(), std::filesystem::path(path).stem()};
    for (const TDF_Label& root : roots)
      if (const int product = Convert(root); product >= 0) content_.roots.push_back(product);
    if (content_.roots.empty()) content_.problem = FindWhatIsMissing(roots);
    if (readers_) content_.parcels = readers_->TakeParcels();
    return std::move(content_);
  }

 private:
  static constexpr int kNothing = -1;

  // Whatever was found, and left out, has a remark. Some programs write products without any shape.
  const char* FindWhatIsMissing(const TDF_LabelSequence& roots) const {
    if (roots.IsEmpty() || content_.remarks.empty()) return "NoShape";
    return hadSolids_ ? "NoSoundSolid" : "OnlySurfaces";
  }

  std::string NameOf(const TDF_Label& label) const {
    const std::string name = ReadName(label);
    if (!name.empty()) return name;
    return label == nameOfWhole_.first ? nameOfWhole_.second : "Part " + std::to_string(label.Tag());
  }

  // The key of what is wrong, or an empty one. Nothing when another process has failed.
  std::optional<std::string> Transfer(const std::string& path, bool isAlone) {
    // The process ends before anybody needs its memory: freeing a million records takes its time, too.
    STEPCAFControl_Reader& reader = *new STEPCAFControl_Reader;
    for (auto ignore : {&STEPCAFControl_Reader::SetLayerMode, &STEPCAFControl_Reader::SetPropsMode,
                        &STEPCAFControl_Reader::SetGDTMode, &STEPCAFControl_Reader::SetMatMode,
                        &STEPCAFControl_Reader::SetViewMode})
      (reader.*ignore)(false);
    XSControl_WorkSession& session = *reader.Reader().WS();
    const RepairsOnlyWhatNeedsIt repairs;
    std::optional<Records> text = Records::Find(ReadText(path));
    if (text && !isAlone) readers_.emplace(reader, *text);
    const bool hasHelp = readers_ && readers_->AreAtWork();
    if (text)
      session.SetLibrary(new RecordReader(*text, hasHelp ? readers_->GetRest() : std::vector<bool>()));
    if (reader.ReadFile(path.c_str()) != IFSelect_RetDone) return "FileDamaged";
    session.SetLibrary({});  // it has all
    text.reset();
    const Handle(Interface_InterfaceModel) records = reader.Reader().Model();
    if (records->NbEntities() == 0) return "NoShape";
    // Those of shapes that others read are checked there.
    bool isDamaged = HasLostRecords(*records) || (!hasHelp && HasGuessedShapes(*records));
    ExchangeWrongEnds(*records);
    wayBack_ = BringPartsNear(session, hasHelp ? readers_->GetExtent() : MeasureParts(session));
    if (hasHelp && !readers_->HandOver(session, wayBack_)) return {};
    isDamaged |= !PlaceInstances(session);
    // The kernel takes parts in files of their own for the same when only their folders differ. Here it finds
    // none.
    session.SetLoadedFile("/dev/null/none");
    if (!reader.Transfer(document_)) return "FileDamaged";
    if (isDamaged || HasLostInstances(session)) content_.remarks.push_back({"RecordsLost", path});
    ListFiles(reader.Reader().WS());
    NameLostSolids(session, path);
    return "";
  }

  // Of products that have one of their own.
  void ListFiles(const Handle(XSControl_WorkSession) & session) {
    STEPConstruct_ExternRefs files(session);
    files.LoadExternRefs();
    const Handle(Transfer_TransientProcess) results = session->TransferReader()->TransientProcess();
    for (int i = 1; i <= files.NbExternRefs(); ++i) {
      const char* name = files.FileName(i);
      const Handle(StepBasic_ProductDefinition) product = files.ProdDef(i);
      if (!name || product.IsNull()) continue;
      TDF_Label label;
      if (const TopoDS_Shape shape = TransferBRep::ShapeResult(results, product);
          !shape.IsNull() && shapes_->FindShape(shape, label))
        files_[EntryOf(label)] = WithoutControlSigns(name);
    }
  }

  // Solids of which the kernel made nothing, or which no part holds any more: it drops them without a word.
  void NameLostSolids(const XSControl_WorkSession& session, const std::string& path) {
    const Handle(Interface_InterfaceModel) records = session.Model();
    // A part of which surfaces alone are left is named as such.
    std::vector<bool> isTold(records->NbEntities() + 1);
    for (int i = 1; i <= records->NbEntities(); ++i) {
      const auto part = Handle(StepShape_ShapeRepresentation)::DownCast(records->Value(i));
      if (part.IsNull() || !HasFaces(session, part)) continue;
      std::vector<int> solids;
      for (int item = 1; item <= part->NbItems(); ++item)
        if (const auto solid = Handle(StepShape_SolidModel)::DownCast(part->ItemsValue(item)))
          solids.push_back(records->Number(solid));
      if (std::ranges::none_of(solids, [&](int solid) { return HasFaces(session, records->Value(solid)); }))
        for (const int solid : solids) isTold[solid] = true;
    }
    for (int i = 1; i <= records->NbEntities(); ++i)
      if (const auto solid = Handle(StepShape_SolidModel)::DownCast(records->Value(i));
          !solid.IsNull() && !isTold[i] && !HasFaces(session, solid))
        content_.remarks.push_back({"PartDamaged", NameOf(*solid, path)});
  }

  static std::string NameOf(const StepShape_SolidModel& solid, const std::string& path) {
    const Handle(TCollection_HAsciiString) name = solid.Name();
    const bool isNamed = !name.IsNull() && !name->IsEmpty() && !name->String().IsEqual("NONE");
    return isNamed ? WithoutControlSigns(name->ToCString())
                   : "A body of " + std::filesystem::path(path).stem().string();
  }

  // Of a part that is placed in several spots, the same product each time. Nothing when it holds no solid.
  int Convert(const TDF_Label& label) {
    const std::string key = EntryOf(label);
    const auto known = converted_.find(key);
    if (known != converted_.end()) return known->second;
    Content::Product product = shapes_->IsAssembly(label) ? ReadAssembly(label) : ReadPart(label);
    int& position = converted_[key];
    if (product.solids.empty() && product.instances.empty()) {
      const auto file = files_.find(key);
      if (file == files_.end()) return position = kNothing;
      product.file = file->second;
    }
    content_.products.push_back(std::move(product));
    return position = static_cast<int>(content_.products.size()) - 1;
  }

  Content::Product ReadAssembly(const TDF_Label& label) {
    TDF_LabelSequence components;
    shapes_->GetComponents(label, components);
    Content::Product assembly{NameOf(label), {}, {}, {}, {}};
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
    Content::Product part{NameOf(label), {}, ColorsOf(label, shape), {}, {}};
    part.solids = SoundSolidsOf(shape, part.name);
    for (Content::Solid& solid : part.solids) {
      if (readers_) readers_->Trace(solid);
      solid.shape.Move(wayBack_);
    }
    for (auto& [face, color] : part.colors.faces) face.Move(wayBack_);
    return part;
  }

  std::vector<Content::Solid> SoundSolidsOf(const TopoDS_Shape& shape, const std::string& name) {
    std::vector<Content::Solid> sound;
    std::vector<const char*> leftOut;  // why, for each body
    bool hasSolid = false, isMended = false, isFaulty = false;
    auto add = [&](const TopoDS_Shape& found, const Verdict& verdict) {
      for (const TopoDS_Shape& solid : verdict.solids) sound.push_back({solid, ColorOf(found), {}});
      isMended |= verdict.state == Verdict::kMended;
      isFaulty |= verdict.isFaulty;
      if (verdict.state == Verdict::kOpen)
        leftOut.push_back(found.ShapeType() == TopAbs_SOLID ? "PartLeftOut" : "SurfacesLeftOut");
      if (verdict.state == Verdict::kTooFar) leftOut.push_back("PartTooFar");
      if (verdict.state == Verdict::kDamaged) leftOut.push_back("PartDamaged");
    };
    for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) {
      hasSolid = hadSolids_ = true;
      add(solid.Current(), readers_ ? readers_->Judge(solid.Current()) : Judge(solid.Current()));
    }
    // Some programs write parts without any shape, too: nothing is missing there.
    const TopoDS_Shape surfaces = hasSolid ? FindLooseFaces(shape) : shape;
    if (TopExp_Explorer(surfaces, TopAbs_VERTEX).More()) add(surfaces, JudgeSurfaces(surfaces));
    for (const char* reason : leftOut)
      content_.remarks.push_back({reason, sound.empty() ? name : "A body of " + name});
    if (isMended) content_.remarks.push_back({"PartMended", name});
    if (isFaulty) content_.remarks.push_back({"PartFaulty", name});
    return sound;
  }

  // They may still enclose a solid: the kernel makes nothing else of one that lacks a face.
  static TopoDS_Shape FindLooseFaces(const TopoDS_Shape& shape) {
    TopoDS_Compound loose;
    BRep_Builder builder;
    builder.MakeCompound(loose);
    for (TopExp_Explorer face(shape, TopAbs_FACE, TopAbs_SOLID); face.More(); face.Next())
      builder.Add(loose, face.Current());
    return loose;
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
  std::pair<TDF_Label, std::string> nameOfWhole_;  // of the only product that stands in no other
  TopLoc_Location wayBack_;                        // of solids, to where they lie in their part
  std::map<std::string, std::string> files_;       // of products, by their labels
  std::map<std::string, int> converted_;
  bool hadSolids_ = false;
  std::optional<SolidReaders> readers_;
};

}  // namespace

Content ReadContent(const std::string& path, ReadingMode mode) {
  for (const bool isAlone : {mode == kReadAlone, true}) {
    try {
      if (std::optional<Content> content = Translator().Read(path, isAlone)) return *std::move(content);
    } catch (const Standard_Failure&) {
    }
  }
  Content nothing;
  nothing.problem = "FileDamaged";
  return nothing;
}

}  // namespace vek::step
