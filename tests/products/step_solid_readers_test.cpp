#include "platform/products/step_solid_readers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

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
VekIPrdObject_var MakeStack(const VekDocument_var& document, int plates) {
  VekIPrdObject_var stack = VekProductServices::CreateProduct(document, "Stack");
  for (int i = 1; i <= plates; ++i) {
    const std::string name = "Plate " + std::to_string(i);
    ExamplePart plate(name.c_str());
    ExampleSketch profile(plate, 0);
    profile.AddRectangle(0, 0, 80, 60);
    for (int hole = 0; hole < 48; ++hole) profile.AddCircle(5 + hole % 8 * 10, 5 + hole / 8 * 10, 3);
    plate.factory->CreatePad(profile, i);
    plate.Update();
    VekVisPropertiesValues red;
    red.SetColor(255, 0, static_cast<unsigned>(i));
    VekIVisProperties_var(VekPartServices::PickFace(plate.body, {1, 1, double(i)}))
        ->SetPropertiesAtt(red, VekPropertyColor, VekGeomFaces);
    VekIPrdObject_var product = VekProductServices::CreateProduct(document, name);
    VekProductServices::AddRepresentation(product, plate.document);
    VekProductServices::AddInstance(stack, product, VekMathTransformation(VekMathVector(0, 0, 20 * i)));
  }
  return stack;
}

bool IsReadSideBySide(const std::string& text) {
  STEPCAFControl_Reader reader;
  std::optional<Records> records = Records::Find(text);
  return records && SolidReaders(reader, *records).AreAtWork();
}

}  // namespace

TEST(SolidReaders, FindWhatOneFindsAlone) {
  const std::string path = testing::TempDir() + "stack.step";
  const VekDocument_var document = VekProductServices::CreateDocument();
  VekWriteStep(MakeStack(document, 3), path);
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  const std::string sound = text.str();
  std::string open = sound, lost = sound;
  const std::size_t face = open.rfind("CLOSED_SHELL('',(") + std::strlen("CLOSED_SHELL('',(");
  open.erase(face, open.find(',', face) + 1 - face);
  lost.insert(lost.rfind("#") + 1, "1");
  struct {
    const char* name;
    std::string text;
    bool isSideBySide;
    std::vector<std::string> remarks;
  } cases[] = {
      {"sound", sound, true, {}},
      {"a plate lacks a face", open, true, {"SurfacesLeftOut"}},
      {"a record is lost", lost, false, {"RecordsLost"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    if (std::thread::hardware_concurrency() > 1) EXPECT_EQ(IsReadSideBySide(c.text), c.isSideBySide);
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
