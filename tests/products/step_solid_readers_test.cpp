#include "platform/products/step_solid_readers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRep_Builder.hxx>
#include <Geom2d_Curve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <cstring>
#include <fstream>
#include <sstream>
#include <thread>

#include "host/examples.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"
#include "platform/products/step_content.h"
#include "platform/visualisation/properties.h"

using namespace vek::step;

namespace {

// Plates of different thickness with many holes: large enough for several processes.
std::string WriteStack(double x) {
  const VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var stack = VekProductServices::CreateProduct(document, "Stack");
  for (int i = 1; i <= 3; ++i) {
    const std::string name = "Plate " + std::to_string(i);
    ExamplePart plate(name.c_str());
    ExampleSketch profile(plate, 0);
    profile.AddRectangle(x, 0, x + 80, 60);
    for (int hole = 0; hole < 48; ++hole) profile.AddCircle(x + 5 + hole % 8 * 10, 5 + hole / 8 * 10, 3);
    plate.factory->CreatePad(profile, i);
    const VekISpecObject_var withHoles = plate.body;
    if (i == 1) {  // one part, two solids
      plate.body = plate.factory->CreateBody();
      plate.factory->CreatePad(ExampleSketch(plate, i).AddRectangle(x + 2, 2, x + 8, 8), 15);
    }
    plate.Update();
    VekVisPropertiesValues red;
    red.SetColor(255, 0, static_cast<unsigned>(i));
    VekIVisProperties_var(VekPartServices::PickFace(withHoles, {x + 1, 1, double(i)}))
        ->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces);
    VekIPrdObject_var product = VekProductServices::CreateProduct(document, name);
    VekProductServices::AddRepresentation(product, plate.document);
    VekProductServices::AddInstance(stack, product, VekMathTransformation(VekMathVector(0, 0, 20 * i)));
  }
  const std::string path = testing::TempDir() + "stack.step";
  VekWriteStep(stack, path);
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

bool IsReadSideBySide(const std::string& text) {
  STEPCAFControl_Reader reader;
  std::optional<Records> records = Records::Find(text);
  return records && SolidReaders(reader, *records).AreAtWork();
}

}  // namespace

TEST(SolidReaders, FindWhatOneFindsAlone) {
  const std::string sound = WriteStack(0);
  std::string lost = sound;
  auto eraseFace = [&](std::size_t shell) {
    const std::size_t face = shell + std::strlen("CLOSED_SHELL('',(");
    return std::string(sound).erase(face, sound.find(',', face) + 1 - face);
  };
  lost.insert(lost.rfind("#") + 1, "1");
  std::string empty = sound;
  const std::size_t faces = empty.rfind("CLOSED_SHELL('',(") + std::strlen("CLOSED_SHELL('',(");
  empty.erase(faces, empty.find(')', faces) - faces);
  auto setLastValue = [&](const char* record, const char* value) {
    const std::size_t end = sound.find(");", sound.find(record)), start = sound.rfind(',', end) + 1;
    return std::string(sound).replace(start, end - start, value);
  };
  std::string wide;
  for (const char letter : sound)
    wide += letter == '=' || letter == ',' ? std::string{' ', letter, '\n'} : std::string{letter};
  struct {
    const char* name;
    std::string text;
    bool isSideBySide;
    std::vector<std::string> remarks;
  } cases[] = {
      {"sound", sound, true, {}},
      {"4,000 km from the origin", WriteStack(4e9), true, {}},
      {"blanks and new lines between all words", wide, true, {}},
      {"a plate lacks a face", eraseFace(sound.rfind("CLOSED_SHELL")), true, {"SurfacesLeftOut"}},
      {"one of two solids lacks a face", eraseFace(sound.find("CLOSED_SHELL")), true, {"SurfacesLeftOut"}},
      {"one of two solids has no shape", setLastValue("CIRCLE(", "-3."), true, {"PartDamaged"}},
      {"a plate has no faces", empty, true, {"PartDamaged"}},
      {"an edge does not say which way it runs", setLastValue("EDGE_CURVE(", "*"), true, {"RecordsLost"}},
      {"a point has no name",
       std::string(sound).replace(sound.find("CARTESIAN_POINT(") + 16, 2, "$"),
       true,
       {}},
      {"a record is lost", lost, false, {"RecordsLost"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    if (std::thread::hardware_concurrency() > 1) {
      EXPECT_EQ(IsReadSideBySide(c.text), c.isSideBySide);
    }
    const std::string path = testing::TempDir() + "stack.step";
    std::ofstream(path) << c.text;
    const Content found = ReadContent(path);
    std::vector<std::string> remarks;
    for (const Content::Remark& remark : found.remarks) remarks.push_back(remark.key);
    EXPECT_EQ(remarks, c.remarks);
    // As another process gets them.
    auto handOver = [](const Content& content) { return ToBytes(FromBytes(ToBytes(content))); };
    EXPECT_TRUE(handOver(found) == handOver(ReadContent(path, kReadAlone)));
  }
}

// Who cuts it would crash.
TEST(Judge, EdgesWithoutPlaceOnARoundFaceAreDamage) {
  const TopoDS_Shape cylinder = BRepPrimAPI_MakeCylinder(5, 10).Shape();
  EXPECT_EQ(Judge(cylinder).state, Verdict::kSound);
  const TopoDS_Face side = TopoDS::Face(TopExp_Explorer(cylinder, TopAbs_FACE).Current());
  const TopoDS_Edge edge = TopoDS::Edge(TopExp_Explorer(side, TopAbs_EDGE).Current());
  BRep_Builder().UpdateEdge(edge, Handle(Geom2d_Curve)(), side, 0);
  EXPECT_EQ(Judge(cylinder).state, Verdict::kDamaged);
}
