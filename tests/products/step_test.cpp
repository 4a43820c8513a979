#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepOffsetAPI_MakeThickSolid.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Interface_Static.hxx>
#include <STEPControl_Controller.hxx>
#include <STEPControl_Writer.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "host/examples.h"
#include "platform/features/fields.h"
#include "platform/math/transformations.h"
#include "platform/part/exchange.h"
#include "platform/products/assembly.h"
#include "platform/products/filters.h"
#include "platform/products/occurrences.h"
#include "platform/products/step_common.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/properties.h"
#include "tests/support/paths.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

const std::string kExamples = InProject("examples/");

std::string ReadText(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}
VekUnicodeString WriteText(const std::string& text) {
  std::string path = testing::TempDir() + "model.step";
  std::ofstream(path, std::ios::binary) << text;
  return path;
}

std::string ReadError(const VekUnicodeString& path) {
  try {
    VekReadStep(path);
  } catch (const VekErrorPtr<VekError>& error) {
    return error->GetNLSMessage().ToStdString();
  }
  return "It was read.";
}

// The part that a reference shows; null for an assembly.
VekDocument* ContentOf(const VekIPrdObject_var& reference) {
  std::unique_ptr<VekListValVekBaseUnknown_var> children(VekINavigateObject_var(reference)->GetChildren());
  VekIPLMNavRepInstance_var representation = children->Size() ? (*children)[1] : nullptr;
  VekILinkableObject_var content;
  if (representation) representation->GetReference(VekILinkableObject::ClassId(), content.ReceiveAny());
  return content ? content->GetDocument() : nullptr;
}
double VolumeOf(VekDocument* part) {
  return VekPartServices::GetVolume(VekPartServices::GetMainBody(part));
}

// -1 when the object has no colour of its own.
int ColourOf(const VekIVisProperties_var& object) {
  VekVisPropertiesValues values;
  unsigned red = 0, green = 0, blue = 0;
  if (object->GetPropertiesAtt(values, VekPropertyColor, VekGeomFaces) != S_OK) return -1;
  values.GetColor(red, green, blue);
  return static_cast<int>(red << 16 | green << 8 | blue);
}

struct Placed {
  VekIPrdObject_var instance, reference;
  std::string name;
};
std::vector<Placed> ListInstances(const VekIPrdObject_var& product) {
  std::vector<Placed> all;
  VekListValVekBaseUnknown_var children;
  VekIPLMProducts_var(product)->ListChildren(VekIPrdObject::ClassId(), children);
  for (const VekBaseUnknown_var& child : children) {
    all.push_back({child, nullptr, VekIAlias_var(child)->GetAlias().ToStdString()});
    all.back().instance->GetReference(VekIPrdObject::ClassId(), all.back().reference.ReceiveAny());
  }
  return all;
}

// As views ask for them; -1 where the part's own counts.
std::vector<int> ColoursOfPlaces(const VekDocument_var& document) {
  PLMIPersistentGraphicalPropertiesServices_var services;
  VekInstantiateComponent("PLMPersistentGraphicalPropertiesServices",
                          PLMIPersistentGraphicalPropertiesServices::ClassId(), services.ReceiveAny());
  std::vector<int> colours;
  for (const Placed& placed : ListInstances(VekProductServices::GetRoot(document))) {
    VekListPtr<VekVisPropertiesValues> found;
    services->GetProperties(VekIPLMComponent_var(placed.instance), VekPropertyColor, 5, found);
    colours.push_back(-1);
    for (VekVisPropertiesValues* values : found) {
      unsigned red = 0, green = 0, blue = 0;
      int inheritance = 0;
      values->GetColor(red, green, blue, &inheritance);
      EXPECT_EQ(inheritance, 1) << "all that stands there has it";
      colours.back() = static_cast<int>(red << 16 | green << 8 | blue);
      delete values;
    }
  }
  return colours;
}

}  // namespace

TEST(ReadStep, Assembly) {
  testing::internal::CaptureStdout();
  std::vector<VekUnicodeString> remarks;
  VekDocument_var document = VekReadStep(kExamples + "assembly.step", &remarks);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  EXPECT_THAT(remarks, IsEmpty());

  VekIPrdObject_var root = VekProductServices::GetRoot(document);
  EXPECT_EQ(VekIAlias_var(root)->GetAlias(), "Assembly");
  std::vector<Placed> instances = ListInstances(root);
  Assembly built;
  struct {
    const char* name;
    const ExamplePart& part;
    VekIPrdObject_var instance;
  } expected[] = {{"Base plate.1", built.basePart, built.base},
                  {"Bracket.1", built.bracketPart, built.bracket},
                  {"Bolt.1", built.boltPart, built.firstBolt},
                  {"Bolt.2", built.boltPart, built.secondBolt}};
  ASSERT_EQ(instances.size(), std::size(expected));
  for (std::size_t i = 0; i < instances.size(); ++i) {
    SCOPED_TRACE(expected[i].name);
    EXPECT_EQ(instances[i].name, expected[i].name);
    EXPECT_NEAR(VolumeOf(ContentOf(instances[i].reference)),
                VekPartServices::GetVolume(expected[i].part.body), 1e-3);
    VekMathTransformation read, wanted;
    VekIMovable_var(instances[i].instance)->GetPosition(read);
    VekIMovable_var(expected[i].instance)->GetPosition(wanted);
    EXPECT_TRUE((read.Inverse() * wanted).IsIdentity(1e-6));
  }
  EXPECT_EQ(instances[2].reference, instances[3].reference);
}

// A single part needs no assembly around it.
TEST(ReadStep, FreeFormBody) {
  VekDocument_var document = VekReadStep(kExamples + "knob.step");
  VekIPrdObject_var knob = VekProductServices::GetRoot(document);
  ASSERT_TRUE(knob);
  EXPECT_THAT(ListInstances(knob), IsEmpty());
  VekDocument* part = ContentOf(knob);
  ASSERT_TRUE(part);
  EXPECT_GT(VolumeOf(part), VekPI * 20 * 20 * 40);
  VekListPtrVekCell faces;
  VekPartServices::PickFace(VekPartServices::GetMainBody(part), {25, 0, 15})->GetCells(faces);
  ASSERT_EQ(faces.Size(), 1);
  VekSurface* side = dynamic_cast<VekFace*>(faces[1])->GetSurface();
  for (VekGeometryKind kind : {VekKindPlane, VekKindCylinder, VekKindCone, VekKindRevolution})
    EXPECT_FALSE(side->IsATypeOf(kind));
}

// The kernel's writer fills in a name of its own.
TEST(ReadStep, AProductWithoutNameIsCalledAsItsFile) {
  std::string text = ReadText(kExamples + "knob.step");
  for (const char* name : {"'Knob 2'", "'Open CASCADE STEP translator 7.6 1'", "''"}) {
    const std::string before = "PRODUCT('Knob 2','Knob 2'",
                      after = std::string("PRODUCT(") + name + "," + name;
    ASSERT_NE(text.find(before), std::string::npos);
    std::string changed = text;
    changed.replace(text.find(before), before.size(), after);
    const VekDocument_var document = VekReadStep(WriteText(changed));
    EXPECT_EQ(VekIAlias_var(VekProductServices::GetRoot(document))->GetAlias(),
              name == std::string("'Knob 2'") ? "Knob 2" : "model")
        << name;
  }
}

TEST(ReadStep, BadFilesSayWhatIsWrong) {
  EXPECT_THAT(ReadError("/nowhere/model.step"), StartsWith("\"/nowhere/model.step\" does not exist."));
  EXPECT_THAT(ReadError(testing::TempDir()), HasSubstr("cannot be opened."));
  const std::string pipe = testing::TempDir() + "pipe.step";
  std::filesystem::remove(pipe);
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_THAT(ReadError(pipe), HasSubstr("cannot be opened.")) << "nobody writes into it";

  const std::string assembly = ReadText(kExamples + "assembly.step"),
                    sheet = ReadText(InProject("tests/products/sheet.step"));
  std::string noShape = sheet;
  noShape.replace(noShape.find("(#11,#15)"), 9, "(#11)");
  struct {
    const char* name;
    std::string text;
    const char* message;
  } cases[] = {
      {"empty", "", "is empty."},
      {"a picture", "\x89PNG\r\n", "is no STEP file."},
      {"first half", assembly.substr(0, assembly.size() / 2), "breaks off before its end."},
      {"last line missing", assembly.substr(0, assembly.rfind("END-ISO")), "breaks off before its end."},
      {"no data", assembly.substr(0, assembly.find("DATA;")) + "DATA;\nENDSEC;\nEND-ISO-10303-21;\n",
       "holds no shape."},
      {"a product without shape", noShape, "holds no shape."},
      {"surfaces only", sheet, "holds no solid, only surfaces or curves."},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    testing::internal::CaptureStdout();
    std::string message = ReadError(WriteText(c.text));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_THAT(message, HasSubstr(c.message));
  }
}

// The others are read all the same.
TEST(ReadStep, ABrokenPartIsLeftOutAndNamed) {
  const std::string assembly = ReadText(kExamples + "assembly.step");
  const std::size_t bolt = assembly.find("PRODUCT('Bolt'");
  ASSERT_NE(bolt, std::string::npos);
  // The first item of a list.
  auto replaceFirst = [&](std::string_view list, const char* replacement) {
    std::string text = assembly;
    const std::size_t start = text.find(list, bolt) + list.size();
    return text.replace(start, text.find(',', start) + 1 - start, replacement);
  };
  struct {
    const char* name;
    std::string text;
    const char* remark;
  } cases[] = {
      {"a face is missing", replaceFirst("CLOSED_SHELL('',(", ""), "it has surfaces"},
      {"a corner lies far away", replaceFirst("CARTESIAN_POINT('',(", "1.E10,"), "its shape is damaged"},
      {"it stands far away", replaceFirst("CARTESIAN_POINT('',(", "1.E100,"), "it stands too far away"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<VekUnicodeString> remarks;
    VekDocument_var document = VekReadStep(WriteText(c.text), &remarks);
    ASSERT_EQ(remarks.size(), 1u);
    EXPECT_THAT(remarks[0].ToStdString(), StartsWith("Bolt was left out: " + std::string(c.remark)));
    std::vector<std::string> names;
    for (const Placed& placed : ListInstances(VekProductServices::GetRoot(document)))
      names.push_back(placed.name);
    EXPECT_THAT(names, ElementsAre("Base plate.1", "Bracket.1"));
  }
}

// Nobody sees it in the box of the part, whose corners are where they were.
TEST(ReadStep, CurvesThatBendFarOutAreDamage) {
  std::string knob = ReadText(kExamples + "knob.step");
  const std::string curve = "B_SPLINE_CURVE_WITH_KNOTS('',";
  const std::size_t second = knob.find(",#", knob.find(curve) + curve.size()) + 1;
  const std::string pole = knob.substr(second, knob.find(',', second) - second) + " = CARTESIAN_POINT('',(";
  ASSERT_NE(knob.find(pole), std::string::npos);
  const std::size_t end = knob.find(')', knob.find(pole) + pole.size()), z = knob.rfind(',', end) + 1;
  knob.replace(z, end - z, "1.E300");
  EXPECT_THAT(ReadError(WriteText(knob)), HasSubstr("was left out: its shape is damaged"));
}

// Who cuts it would wait for ever.
TEST(ReadStep, SurfacesWithoutParametersAreDamage) {
  std::string knob = ReadText(kExamples + "knob.step");
  const std::string parameters = "(0.,1.),.UNSPECIFIED.) ";
  const std::size_t end = knob.find(parameters) + parameters.find("1.)") + 2;
  EXPECT_THAT(ReadError(WriteText(knob.insert(end, "E-12"))),
              HasSubstr("was left out: its shape is damaged"));
}

// The knots of its surface run on beyond both ends, where the kernel must not look.
TEST(ReadStep, APipeMayMissItsEdgesByAHair) {
  constexpr int kPieces = 5;  // a list of these fills its memory to the last byte
  constexpr int kPoles = 2 * kPieces + 1;
  TColgp_Array2OfPnt poles(1, kPoles, 1, 2);
  for (int i = 1; i <= kPoles; ++i)
    for (const int j : {1, 2}) {
      const double angle = VekPI * (i - 1) / kPieces;
      poles(i, j) = gp_Pnt(10 * std::cos(angle), 10 * std::sin(angle), 5 * j);
    }
  TColStd_Array1OfReal around(0, kPieces + 2), along(0, 1);
  for (TColStd_Array1OfReal* knots : {&around, &along})
    for (int i = 0; i <= knots->Upper(); ++i) knots->SetValue(i, i);
  TColStd_Array1OfInteger timesAround(0, kPieces + 2), timesAlong(0, 1);
  timesAround.Init(2);
  timesAround(0) = timesAround(kPieces + 2) = 1;
  timesAlong.Init(2);
  const Handle(Geom_BSplineSurface) pipe =
      new Geom_BSplineSurface(poles, around, along, timesAround, timesAlong, 2, 1);
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(pipe, Precision::Confusion());
  pipe->SetPole(1, 1, gp_Pnt(10.01, 0, 5));
  STEPControl_Writer writer;
  writer.Transfer(face, STEPControl_AsIs);
  const std::string path = testing::TempDir() + "turned.step";
  writer.Write(path.c_str());
  EXPECT_THAT(ReadError(path), HasSubstr("holds no solid, only surfaces or curves."));
}

TEST(ReadStep, LostRecordsAreTold) {
  std::string text = ReadText(kExamples + "assembly.step"), ring = text;
  text.replace(text.size() / 2, 400, "#12 = ((( ;;; 'x");
  const std::size_t holder = ring.find('#', ring.find("NEXT_ASSEMBLY")), held = ring.find('#', holder + 1);
  ring.replace(held, ring.find(',', held) - held, ring, holder, ring.find(',', holder) - holder);
  // The one that places a bolt, of which there is another, and the one that tells the shape of both.
  std::string unplaced = ReadText(kExamples + "assembly.step"), shapeless = unplaced;
  for (auto& [damaged, record] : {std::pair(&unplaced, "#2772 ="), std::pair(&shapeless, "#2183 =")}) {
    const std::size_t start = damaged->find(record);
    ASSERT_NE(start, std::string::npos);
    damaged->erase(start, damaged->find(';', start) + 1 - start);
  }
  for (const std::string& damaged : {text, ring, unplaced, shapeless}) {
    std::vector<VekUnicodeString> remarks;
    VekReadStep(WriteText(damaged), &remarks);
    ASSERT_FALSE(remarks.empty());
    EXPECT_THAT(remarks[0].ToStdString(), HasSubstr("is damaged in places"));
  }
}

TEST(ReadStep, SolidsThatNoPartHoldsAnyMoreAreTold) {
  std::string text = ReadText(kExamples + "assembly.step");
  const std::string held = ",#2191)";
  ASSERT_NE(text.find(held), std::string::npos);
  text.replace(text.find(held), held.size(), ")");
  std::vector<VekUnicodeString> remarks;
  VekReadStep(WriteText(text), &remarks);
  ASSERT_EQ(remarks.size(), 1u);
  EXPECT_THAT(remarks[0].ToStdString(), HasSubstr("was left out: its shape is damaged"));
}

// Of a small and a large block, each in a file of its own beside it.
void WriteInParts(const std::filesystem::path& path, double size) {
  std::filesystem::create_directories(path.parent_path());
  const Handle(TDocStd_Document) document = vek::step::MakeDocument();
  const Handle(XCAFDoc_ShapeTool) shapes = XCAFDoc_DocumentTool::ShapeTool(document->Main());
  const TDF_Label assembly = shapes->NewShape();
  for (const auto& [name, side] : {std::pair("Small", size), std::pair("Large", 2 * size)}) {
    const TDF_Label part = shapes->AddShape(BRepPrimAPI_MakeBox(side, side, side).Shape(), false);
    TDataStd_Name::Set(part, name);
    shapes->AddComponent(assembly, part, TopLoc_Location());
  }
  shapes->UpdateAssemblies();
  STEPCAFControl_Writer writer;
  writer.Transfer(document, STEPControl_AsIs, "");
  writer.Write(path.c_str());
}

// Of all blocks that stand somewhere in the product.
std::vector<double> ListSides(const VekIPrdObject_var& product) {
  if (VekDocument* part = ContentOf(product)) return {std::round(std::cbrt(VolumeOf(part)))};
  std::vector<double> sides;
  for (const Placed& placed : ListInstances(product))
    for (double side : ListSides(placed.reference)) sides.push_back(side);
  return sides;
}

// Wherever the user is, and whatever other folders have under the same names.
TEST(ReadStep, PartsInFilesOfTheirOwnLieBesideTheirAssembly) {
  namespace fs = std::filesystem;
  const fs::path project = testing::TempDir() + "a project", before = fs::current_path();
  fs::remove_all(project);
  WriteInParts(project / "left/assembly.step", 1);
  WriteInParts(project / "right/assembly.step", 10);
  std::string both = ReadText(project / "left/assembly.step");
  for (const auto& [part, assembly] :
       {std::pair("Small.stp", "left/assembly.step"), std::pair("Large.stp", "right/assembly.step")})
    for (std::size_t at = 0; (at = both.find(part, at)) != std::string::npos;)
      both.replace(at, std::strlen(part), assembly);
  std::ofstream(project / "both.step") << both;
  fs::create_directory(project / "links");
  fs::create_symlink("../both.step", project / "links/both.step");

  fs::current_path(project / "left");
  std::vector<VekUnicodeString> remarks;
  auto read = [&](const char* path) {
    return ListSides(VekProductServices::GetRoot(VekReadStep(path, &remarks)));
  };
  EXPECT_THAT(read("../right/assembly.step"), ElementsAre(10, 20));
  EXPECT_THAT(read("../both.step"), ElementsAre(1, 2, 10, 20));
  EXPECT_THAT(read("../links/both.step"), ElementsAre(1, 2, 10, 20));
  EXPECT_THAT(remarks, IsEmpty());

  fs::remove(project / "right/Large.stp");
  EXPECT_THAT(read("../both.step"), ElementsAre(1, 2, 10));
  ASSERT_EQ(remarks.size(), 1u);
  EXPECT_THAT(remarks[0].ToStdString(), StartsWith("\"../right/Large.stp\" is missing"));
  fs::remove(project / "right/Small.stp");
  const std::string error = ReadError("../right/assembly.step");
  for (const char* missing : {"Small.stp", "Large.stp"}) EXPECT_THAT(error, HasSubstr(missing));
  fs::current_path(before);
}

// The terminal would obey them. Long names may go on in the next line of the file.
TEST(ReadStep, NamesHaveNoControlSigns) {
  std::string text = ReadText(kExamples + "knob.step");
  const std::string name = "PRODUCT('Knob 2'";
  ASSERT_NE(text.find(name), std::string::npos);
  text.replace(text.find(name), name.size(), "PRODUCT('Kn\nob\x1b 2'");
  const VekDocument_var document = VekReadStep(WriteText(text));
  EXPECT_EQ(VekIAlias_var(VekProductServices::GetRoot(document))->GetAlias(), "Knob 2");
}

TEST(ReadStep, NothingIsSaidWhereNothingIsMissing) {
  std::string text = ReadText(kExamples + "assembly.step");
  const std::pair<std::string, const char*> changes[] = {
      {"('Author')", "$"},               // programs take the header lightly
      {"('',(#11,#2191)", "('',(#11)"},  // and write parts without any shape
      {"#2191 = MANIFOLD_SOLID_BREP('',#2192);", ""}};
  for (const auto& [old, usual] : changes) {
    ASSERT_NE(text.find(old), std::string::npos);
    text.replace(text.find(old), old.size(), usual);
  }
  text.insert(0, "\xEF\xBB\xBF");  // a mark of the text's encoding
  std::vector<VekUnicodeString> remarks;
  VekReadStep(WriteText(text), &remarks);
  EXPECT_THAT(remarks, IsEmpty());
}

// Some programs write each face with edges of its own: that alone is no gap.
TEST(ReadStep, GapsAreClosed) {
  const std::string box = ReadText(kExamples + "loose_box.step");
  std::string open = box;
  const std::string corner = "#97 = CARTESIAN_POINT('',(40.,0.,20.";
  ASSERT_NE(open.find(corner), std::string::npos);
  open.insert(open.find(corner) + corner.size(), "01");
  for (const std::string& text : {box, open}) {
    std::vector<VekUnicodeString> remarks;
    VekDocument_var document = VekReadStep(WriteText(text), &remarks);
    ASSERT_EQ(remarks.size(), text == box ? 0u : 1u);
    for (const VekUnicodeString& remark : remarks)
      EXPECT_THAT(remark.ToStdString(), EndsWith("had gaps in its surface, which were closed."));
    EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(document))), 40 * 30 * 20, 1e-6);
  }
}

// One corner of a face lies where another one should be. The body shows nearly what it was.
TEST(ReadStep, FaultyBodiesAreNamed) {
  std::string box = ReadText(kExamples + "loose_box.step");
  const std::string corner = "#97 = CARTESIAN_POINT('',(40.,0.,";
  const std::size_t height = box.find(corner) + corner.size();
  ASSERT_EQ(box.substr(height, 3), "20.");
  std::vector<VekUnicodeString> remarks;
  VekReadStep(WriteText(box.replace(height, 3, "-5.")), &remarks);
  ASSERT_EQ(remarks.size(), 1u);
  EXPECT_THAT(remarks[0].ToStdString(), HasSubstr("has faulty faces, and may be drawn wrongly"));
}

TEST(WriteStep, NamesAndColoursComeBack) {
  Assembly assembly;
  VekIAlias_var(assembly.root)->SetAlias("Träger für Ø 10");
  VekVisPropertiesValues green, red;
  green.SetColor(0, 128, 64);
  red.SetColor(255, 0, 0);
  VekISpecObject_var last = VekIMechanicalTool_var(assembly.bracketPart.body)->GetLastShape();
  VekIVisProperties_var(last)->SetPropertiesAtt(green, VekPropertyColor, VekGeomFaces);
  VekIVisProperties_var floor = VekPartServices::PickFace(assembly.bracketPart.body, {35, 30, 6});
  floor->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces);
  VekUnicodeString path = testing::TempDir() + "colours.step";
  VekWriteStep(assembly.root, path);

  VekDocument_var document = VekReadStep(path);
  VekDocument* part = ContentOf(ListInstances(VekProductServices::GetRoot(document))[1].reference);
  VekISpecObject_var body = VekPartServices::GetMainBody(part);
  EXPECT_EQ(VekIAlias_var(VekProductServices::GetRoot(document))->GetAlias(), "Träger für Ø 10");
  EXPECT_EQ(ColourOf(VekIMechanicalTool_var(body)->GetLastShape()), 0x008040);
  EXPECT_EQ(ColourOf(VekPartServices::PickFace(body, {35, 30, 6})), 0xFF0000);
  EXPECT_EQ(ColourOf(VekPartServices::PickFace(body, {5, 30, 10})), -1);  // the part's
}

// The kernel reads it near the origin, where it is exact.
TEST(WriteStep, APartFarFromItsOriginComesBack) {
  constexpr double kX = 4.5e9, kY = 5.3e9, kZ = 3e5;  // as buildings stand in the grid of their country
  ExamplePart slab("Slab");
  slab.factory->CreatePad(
      ExampleSketch(slab, kZ).AddRectangle(kX, kY, kX + 100, kY + 60).AddCircle(kX + 50, kY + 30, 20), 10);
  slab.Update();
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  const VekMathPoint onTop(kX + 10, kY + 10, kZ + 10);
  VekIVisProperties_var(VekPartServices::PickFace(slab.body, onTop))
      ->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces);
  VekDocument_var document = VekProductServices::CreateDocument();
  VekProductServices::AddRepresentation(VekProductServices::CreateProduct(document, "Slab"), slab.document);
  const VekUnicodeString path = testing::TempDir() + "slab.step";
  for (const char* times : {"once", "again"}) {
    SCOPED_TRACE(times);
    VekWriteStep(VekProductServices::GetRoot(document), path);
    document = VekReadStep(path);
    VekDocument* part = ContentOf(VekProductServices::GetRoot(document));
    EXPECT_NEAR(VolumeOf(part), (100 * 60 - VekPI * 20 * 20) * 10, 0.01);
    EXPECT_EQ(ColourOf(VekPartServices::PickFace(VekPartServices::GetMainBody(part), onTop)), 0xFF0000);
  }
}

TopoDS_Shape BlockWithBall(double height) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), 30, 20, 10).Shape();
  return BRepAlgoAPI_Fuse(block, BRepPrimAPI_MakeSphere(gp_Pnt(0, 10, height), 7).Shape()).Shape();
}
TopoDS_Shape NotchedRing() {
  const TopoDS_Shape notch = BRepPrimAPI_MakeBox(gp_Pnt(-20, 2, -1), 16, 7, 10).Shape();
  const TopoDS_Shape ring = BRepAlgoAPI_Cut(BRepPrimAPI_MakeTorus(8, 3).Shape(), notch).Shape();
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(ring, TopAbs_EDGE, edges);
  BRepFilletAPI_MakeFillet rounded(ring);
  rounded.Add(0.5, TopoDS::Edge(edges(4)));
  return rounded.Shape();
}

// Its tip stands 15 above the origin.
TopoDS_Shape ConeWithBall() {
  return BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCone(9, 0, 15).Shape(),
                          BRepPrimAPI_MakeSphere(gp_Pnt(5, 3, 4), 3).Shape())
      .Shape();
}

// With a long face all around, and one at each end.
TopoDS_Shape Spring() {
  constexpr double kRadius = 10, kRise = 0.6, kLength = 30;  // along the wire
  const Handle(Geom_Surface) coil = new Geom_CylindricalSurface(gp_Ax3(), kRadius);
  const TopoDS_Edge line =
      BRepBuilderAPI_MakeEdge(new Geom2d_Line(gp::Origin2d(), {1, kRise}), coil, 0, kLength).Edge();
  BRepLib::BuildCurves3d(line);
  const gp_Circ profile(gp_Ax2({kRadius, 0, 0}, {0, kRadius, kRise}), 1);
  BRepOffsetAPI_MakePipeShell wire(BRepBuilderAPI_MakeWire(line).Wire());
  wire.SetMode(true);
  wire.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(profile).Edge()).Wire());
  wire.Build();
  wire.MakeSolid();
  return wire.Shape();
}
TopoDS_Shape InsideOut(const TopoDS_Shape& solid) {
  return BRepBuilderAPI_MakeSolid(TopoDS::Shell(TopoDS_Iterator(solid).Value().Reversed())).Solid();
}

VekDocument_var MakePart(const TopoDS_Shape& shape) {
  const VekDocument_var part = VekPartServices::CreatePart("Part");
  VekImportSolid(part, TopExp_Explorer(shape, TopAbs_SOLID).Current());
  VekIPrtContainer_var(part->GetSpecContainer())->GetPart()->Update();
  return part;
}
VekUnicodeString WritePart(const VekDocument_var& part) {
  const VekDocument_var document = VekProductServices::CreateDocument();
  VekProductServices::AddRepresentation(VekProductServices::CreateProduct(document, "Part"), part);
  const VekUnicodeString path = testing::TempDir() + "part.step";
  VekWriteStep(VekProductServices::GetRoot(document), path);
  return path;
}

// Either the edge names its ends the wrong way round, and would run around the rest of its circle, or its
// loops run along it the wrong way.
TEST(ReadStep, ArcsMayBeListedBackwards) {
  const VekDocument_var part = MakePart(BRepPrimAPI_MakeCylinder(10, 5, VekPI / 2).Shape());
  const std::string sound = ReadText(WritePart(part).ToStdString()), curve = " = EDGE_CURVE('',";
  const std::size_t edge = sound.rfind(curve, sound.find("CIRCLE(")), start = edge + curve.size(),
                    comma = sound.find(',', start), end = sound.find(',', comma + 1);
  std::string wrongEnds = sound, wrongLoops = sound;
  wrongEnds.replace(start, end - start,
                    sound.substr(comma + 1, end - comma - 1) + "," + sound.substr(start, comma - start));
  const std::size_t number = sound.rfind('#', edge);
  const std::string use = "*,*," + sound.substr(number, edge - number) + ",.";
  for (std::size_t at = sound.find(use); at != std::string::npos; at = sound.find(use, at + 1)) {
    char& way = wrongLoops[at + use.size()];
    way = way == 'T' ? 'F' : 'T';
  }
  for (const std::string& text : {wrongEnds, wrongLoops}) {
    std::vector<VekUnicodeString> remarks;
    const VekDocument_var read = VekReadStep(WriteText(text), &remarks);
    EXPECT_THAT(remarks, IsEmpty());
    EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(read))), VolumeOf(part), 1e-6);
  }
}

// Views would see its inside.
TEST(ReadStep, ASpringInsideOutIsTurned) {
  const TopoDS_Shape spring = Spring();
  const double volume = VolumeOf(MakePart(spring));
  for (const TopoDS_Shape& shape : {spring, InsideOut(spring)}) {
    const VekDocument_var read = VekReadStep(WritePart(MakePart(shape)));
    EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(read))), volume, 0.01 * volume);
  }
}

TopoDS_Shape InFreeForm(const TopoDS_Shape& shape) {
  return BRepBuilderAPI_NurbsConvert(shape, true).Shape();
}
TopoDS_Shape BallWithDents(const std::vector<gp_Pnt>& dents) {
  TopoDS_Shape ball = BRepPrimAPI_MakeSphere(7).Shape();
  for (const gp_Pnt& dent : dents)
    ball = BRepAlgoAPI_Cut(ball, BRepPrimAPI_MakeSphere(dent, 3).Shape()).Shape();
  return ball;
}
// Bent, and open at one end. The surface inside lies beside the outer one, and is longer than its face.
TopoDS_Shape HollowHorn() {
  TColgp_Array1OfPnt way(1, 4);
  way(2) = {0.5, 0.3, 5};
  way(3) = {2, -1, 10};
  way(4) = {4, -3, 15};
  const Handle(Geom_BSplineCurve) middle = GeomAPI_PointsToBSpline(way).Curve();
  gp_Pnt start;
  gp_Vec along;
  middle->D1(middle->FirstParameter(), start, along);
  const TopoDS_Wire outline =
      BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(start, along), 1)).Edge());
  BRepOffsetAPI_MakePipe horn(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(middle).Edge()),
                              BRepBuilderAPI_MakeFace(outline).Face());
  TopTools_ListOfShape open;
  open.Append(horn.LastShape());
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(horn.Shape(), open, -0.3, 1e-3);
  return hollow.Shape();
}

// The kernel by itself takes some edges to the wrong side of a seam, and the face becomes the rest of its
// ball.
TEST(WriteStep, BallsAndRingsComeBack) {
  int count = 0;
  for (const TopoDS_Shape& shape :
       {BlockWithBall(4), BlockWithBall(6), BlockWithBall(8), NotchedRing(), ConeWithBall(),
        InFreeForm(BlockWithBall(4)), InFreeForm(BallWithDents({{7, 0, 0}})),
        InFreeForm(BallWithDents({{-7, 0, 0}, {0, 7, 0}}))}) {
    SCOPED_TRACE(++count);
    const VekDocument_var part = MakePart(shape);
    // Files of parts kilometres away have corners as inexact as that.
    std::string text = ReadText(WritePart(part).ToStdString());
    const std::string tip = "(0.,0.,15.";
    if (const std::size_t at = text.find(tip); at != std::string::npos)
      text.insert(at + tip.size(), "000002");
    const VekDocument_var read = VekReadStep(WriteText(text));
    EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(read))), VolumeOf(part), 0.01);
  }
}

TopoDS_Shape Rounded(const TopoDS_Shape& shape, int edge, double radius) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(shape, TopAbs_EDGE, edges);
  BRepFilletAPI_MakeFillet rounded(shape);
  rounded.Add(radius, TopoDS::Edge(edges(edge)));
  return rounded.Shape();
}

// Their faces are profiles turned about an axis, or lie beside a surface that closes around. They go wrong
// like balls, unless the file lays them out.
TEST(WriteStep, SmallRoundingsAndHollowBodiesComeBack) {
  STEPControl_Controller::Init();
  Interface_Static::SetIVal("write.surfacecurve.mode", 0);
  const TopoDS_Shape pin = Rounded(BRepPrimAPI_MakeCylinder(0.4, 3).Shape(), 1, 0.3),
                     lid = Rounded(Rounded(BRepPrimAPI_MakeBox(3, 2, 1).Shape(), 1, 0.2), 1, 0.15);
  for (const TopoDS_Shape& shape : {pin, lid, HollowHorn()}) {
    const VekDocument_var part = MakePart(shape);
    std::vector<VekUnicodeString> remarks;
    const VekDocument_var read = VekReadStep(WritePart(part), &remarks);
    EXPECT_THAT(remarks, IsEmpty());
    EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(read))), VolumeOf(part), 1e-4);
  }
  Interface_Static::SetIVal("write.surfacecurve.mode", 1);
}

// From three slots to a tip. The kernel's repair turns it inside out.
TEST(WriteStep, ALoftKeepsItsMaterialInside) {
  struct {
    gp_Pnt middle;
    gp_Dir normal;
    double size;
  } slots[] = {{{-0.2, 0.65, 0}, {0.085, -0.097, 0.99}, 0.865},
               {{0.38, -0.27, 4.25}, {-0.008, 0.071, 0.99}, 0.855},
               {{0.61, -0.13, 8.4}, {-0.134, 0.024, 0.99}, 1.69}};
  BRepOffsetAPI_ThruSections loft(true, true);
  for (const auto& [middle, normal, size] : slots) {
    const gp_Ax2 axes(middle, normal, gp::DX());
    auto at = [&](double x, double y) {
      return middle.Translated((gp_Vec(axes.XDirection()) * x + gp_Vec(axes.YDirection()) * y) * size);
    };
    BRepBuilderAPI_MakeWire outline;
    for (double side : {1, -1}) {
      outline.Add(BRepBuilderAPI_MakeEdge(at(-side, -side), at(side, -side)));
      const Handle(Geom_TrimmedCurve) end =
          GC_MakeArcOfCircle(at(side, -side), at(2 * side, 0), at(side, side)).Value();
      outline.Add(BRepBuilderAPI_MakeEdge(end));
    }
    loft.AddWire(outline);
  }
  loft.AddVertex(BRepBuilderAPI_MakeVertex({0, 0, 21}));
  loft.Build();
  if (!loft.IsDone()) GTEST_SKIP() << "Newer releases of the kernel don't make this loft.";
  const VekDocument_var part = MakePart(loft.Shape()), read = VekReadStep(WritePart(part));
  EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(read))), VolumeOf(part), 0.01);
}

// Beside its length a whole turn around it is little.
TEST(WriteStep, ALongConeComesBackSound) {
  std::vector<VekUnicodeString> remarks;
  const VekDocument_var part = MakePart(BRepPrimAPI_MakeCone(9e3, 0, 15e3).Shape()),
                        read = VekReadStep(WritePart(part), &remarks);
  EXPECT_THAT(remarks, IsEmpty());
  EXPECT_NEAR(VolumeOf(ContentOf(VekProductServices::GetRoot(read))) / VolumeOf(part), 1, 1e-6);
}

TEST(WriteStep, PlacesKeepTheirColours) {
  const Assembly assembly;
  VekVisPropertiesValues blue;
  blue.SetColor(0, 0, 255, 1);
  VekProductServices::SetLooks(assembly.secondBolt, blue);
  const VekUnicodeString path = testing::TempDir() + "places.step";
  VekWriteStep(assembly.root, path);
  const VekDocument_var document = VekReadStep(path);
  EXPECT_THAT(ColoursOfPlaces(document), ElementsAre(-1, -1, -1, 0x0000FF));
}

TEST(WriteStep, EachBodyOfAPartKeepsItsLooks) {
  ExamplePart lamp("Lamp");
  lamp.factory->CreatePad(ExampleSketch(lamp, 0).AddRectangle(0, 0, 10, 10), 5);
  const VekISpecObject_var foot = lamp.body;
  lamp.body = lamp.factory->CreateBody();
  lamp.factory->CreatePad(ExampleSketch(lamp, 5).AddRectangle(0, 0, 10, 10), 20);
  lamp.Update();
  VekVisPropertiesValues brass, glass;
  brass.SetColor(180, 140, 60);
  brass.SetOpacity(255);
  glass.SetColor(0, 128, 255);
  glass.SetOpacity(102);
  const std::pair<VekISpecObject_var, VekVisPropertiesValues> looks[] = {{foot, brass}, {lamp.body, glass}};
  for (auto [body, values] : looks)
    VekIVisProperties_var(VekIMechanicalTool_var(body)->GetLastShape())
        ->SetPropertiesAtt(values, VekPropertyAll, VekGeomFaces);
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Lamp");
  VekProductServices::AddRepresentation(product, lamp.document);
  const VekUnicodeString path = testing::TempDir() + "lamp.step";
  VekWriteStep(product, path);

  VekDocument_var read = VekReadStep(path);
  VekIPrtContainer_var part = ContentOf(VekProductServices::GetRoot(read))->GetSpecContainer();
  const VekListValVekISpecObject_var bodies = VekFields(part->GetPart()).GetFeatures("Bodies");
  ASSERT_EQ(bodies.Size(), 2);
  for (int i = 0; i < 2; ++i) {
    VekVisPropertiesValues values;
    VekIVisProperties_var(VekIMechanicalTool_var(bodies[i + 1])->GetLastShape())
        ->GetPropertiesAtt(values, VekPropertyAll, VekGeomFaces);
    EXPECT_EQ(values.ToText(), looks[i].second.ToText());
  }
}

// An assembly that stands twice in another one, and in another order than its parts.
TEST(WriteStep, AssembliesKeepTheirPlacesInAssemblies) {
  Bolt bolt;
  VekDocument_var document = VekProductServices::CreateDocument();
  auto make = [&](const char* name) { return VekProductServices::CreateProduct(document, name); };
  VekIPrdObject_var machine = make("Machine"), flange = make("Flange"), part = make("Bolt");
  VekProductServices::AddRepresentation(part, bolt.document);
  const VekMathTransformation turned(VekPI / 3, VekMathPoint(5, 0, 0), VekMathDirection(0, 1, 1));
  const VekMathTransformation places[] = {turned, VekMathTransformation(VekMathVector(0, 200, 30))};
  const VekMathTransformation bolts[] = {VekMathTransformation(VekMathVector(40, 0, 0)), turned * turned};
  for (const VekMathTransformation& place : places) VekProductServices::AddInstance(machine, flange, place);
  for (const VekMathTransformation& place : bolts) VekProductServices::AddInstance(flange, part, place);
  VekUnicodeString path = testing::TempDir() + "machine.step";
  VekWriteStep(machine, path);

  auto expectPlaces = [](const std::vector<Placed>& placed, const VekMathTransformation(&expected)[2]) {
    ASSERT_EQ(placed.size(), 2u);
    for (int i = 0; i < 2; ++i) {
      VekMathTransformation position;
      VekIMovable_var(placed[i].instance)->GetPosition(position);
      EXPECT_TRUE((position.Inverse() * expected[i]).IsIdentity(1e-6));
    }
  };
  VekDocument_var read = VekReadStep(path);
  std::vector<Placed> flanges = ListInstances(VekProductServices::GetRoot(read));
  expectPlaces(flanges, places);
  EXPECT_EQ(flanges[0].reference, flanges[1].reference);
  expectPlaces(ListInstances(flanges[0].reference), bolts);
}

// Such faces take a way of their own through the reader.
TEST(WriteStep, AFaceWithHundredsOfHolesKeepsItsColour) {
  ExamplePart sieve("Sieve");
  ExampleSketch profile(sieve, 0);
  profile.AddRectangle(0, 0, 160, 160);
  for (int i = 0; i < 225; ++i) profile.AddCircle(10 + i % 15 * 10, 10 + i / 15 * 10, 3);
  sieve.factory->CreatePad(profile, 2);
  sieve.Update();
  VekVisPropertiesValues blue;
  blue.SetColor(0, 0, 255);
  VekIVisProperties_var(VekPartServices::PickFace(sieve.body, {1, 1, 2}))
      ->SetPropertiesAtt(blue, VekPropertyColor, VekGeomFaces);
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var product = VekProductServices::CreateProduct(document, "Sieve");
  VekProductServices::AddRepresentation(product, sieve.document);
  VekUnicodeString path = testing::TempDir() + "sieve.step";
  VekWriteStep(product, path);
  const std::string sound = ReadText(path.ToStdString());
  // The first faces are the sides, the last ones those with the holes.
  std::string wrong = sound;
  const std::size_t flag = wrong.find(",.", wrong.rfind("= FACE_BOUND(")) + 2;
  wrong[flag] = wrong[flag] == 'T' ? 'F' : 'T';

  for (const std::string& text : {sound, wrong}) {
    SCOPED_TRACE(text == sound ? "as it was written" : "a hole turns the wrong way");
    VekDocument_var read = VekReadStep(WriteText(text));
    VekDocument* part = ContentOf(VekProductServices::GetRoot(read));
    ASSERT_TRUE(part);
    EXPECT_NEAR(VolumeOf(part), VekPartServices::GetVolume(sieve.body), 1e-3);
    VekISpecObject_var body = VekPartServices::GetMainBody(part);
    EXPECT_EQ(ColourOf(VekPartServices::PickFace(body, {1, 1, 2})), 0x0000FF);
    EXPECT_EQ(ColourOf(VekPartServices::PickFace(body, {1, 1, 0})), -1);
  }
}
