#include <gtest/gtest.h>

#include <filesystem>
#include <nlohmann/json.hpp>

#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/representations.h"
#include "startup/update_monitor.h"
#include "tests/support/features.h"

namespace {

using OrderedJson = nlohmann::ordered_json;
using Path = VekListValVekIPrdObject_var;

// An object to generate, and the instances that lead to it.
class Request : public VekIDftGenRequestWithMatrixInternal {
  VEK_COMPONENT(Request)
 public:
  Request() = default;
  Request(const VekBaseUnknown_var& object, const Path& path) : object_(object), path_(path) {}
  HRESULT GetGenRequest(VekBaseUnknown_var& object) override {
    object = object_;
    return S_OK;
  }
  // Each call gives a new copy of the path that the caller has to delete. The request keeps its
  // own.
  HRESULT GetAbsolutePathOfInstances(Path** path) override {
    *path = new Path(path_);
    return S_OK;
  }
  // The object and the path come from the constructor, so the setters refuse.
  HRESULT SetGenRequest(const VekBaseUnknown_var&) override { return E_NOTIMPL; }
  HRESULT SetAbsolutePathOfInstances(const Path*) override { return E_NOTIMPL; }
  HRESULT SetTransfo(const VekMathTransformation*) override { return E_NOTIMPL; }
  HRESULT GetTransfo(VekMathTransformation**) override { return E_NOTIMPL; }
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer**, bool) override {
    return E_NOTIMPL;
  }
  HRESULT GetGVSOverload(VekIDftGenGVSOverload**) override { return E_NOTIMPL; }
  void SetExcluded() override {}
  bool IsExcluded() override { return false; }
  HRESULT ComputeGVSSpecValues(VekIDftGenRequestWithMatrixInternal*, VekBaseUnknown*) override {
    return E_NOTIMPL;
  }
  int GetUseWhenProjected() override { return -1; }
  int GetCutInSection() override { return -1; }
  int GetHiddenLines() override { return -1; }
  // False even for the request itself, and the hash below is the same for all requests. A test
  // that needs requests to be compared has to change both.
  bool IsSameRequest(VekIDftGenRequestWithMatrix*) override { return false; }
  unsigned GetHashKey() override { return 0; }
  void SetLinkOnTool() override {}
  bool IsLinkOnTool() override { return false; }
  HRESULT AddGVSAttributeDescriptions(const VekListValVekIDftGenGVSAttributeDescription&) override {
    return E_NOTIMPL;
  }

 private:
  VekBaseUnknown_var object_;
  Path path_;
};
VEK_EXTENSION(Request, VekStandalone)

// A group of two empty ones.
class Light : public VekIDftGenLightResult {
  VEK_COMPONENT(Light)
 public:
  // Lends the address of a member. The caller must not destroy it or use it after this object is
  // gone.
  HRESULT GetRep(VekRep** rep) override {
    *rep = &rep_;
    return S_OK;
  }
  HRESULT SetRep(VekRep*) override { return E_NOTIMPL; }
  HRESULT SetAbsolutePathOfInstances(const Path*) override { return E_NOTIMPL; }
  HRESULT GetAbsolutePathOfInstances(Path**) override { return E_NOTIMPL; }
  HRESULT SetRelativeTransformation(const VekMathTransformation*) override { return E_NOTIMPL; }
  HRESULT GetRelativeTransformation(VekMathTransformation**) override { return E_NOTIMPL; }
  HRESULT SetRepToDestroy(bool) override { return E_NOTIMPL; }
  HRESULT GetRepToDestroy(bool&) override { return E_NOTIMPL; }
  HRESULT DestroyRep() override { return E_NOTIMPL; }
  HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer**, bool) override {
    return E_NOTIMPL;
  }

 private:
  Vek3DBagRep rep_;
};
VEK_EXTENSION(Light, VekStandalone)
VEK_ANSWERS(Light, VekIDftGenLightResult)

struct UpdateDumps : testing::Test {
  // The monitor is a single object for all tests, so each of them prepares the storage again.
  void SetUp() override {
    monitor->SetActivation(true);
    monitor->InitStorage();
  }
  // Both settings would otherwise stay on for the tests that follow.
  void TearDown() override {
    monitor->SetActivation(false);
    monitor->SetDumpBodies(false);
  }
  // A key that does not exist gives null instead of an error. This JSON type keeps the order of
  // keys and compares it too, so an expected object must list its keys in the order of the dump.
  OrderedJson Store(const char* stage, const char* key) {
    return OrderedJson::parse(monitor->GetStorage().ToText().ToStdString())[stage][key];
  }
  void Dump(VekBaseUnknown* object, const Path& path, const VekListValVekBaseUnknown_var& results,
            VekDftUpdatePublicResType::Enum kind, HRESULT answer) {
    // Opens the dump for one request, and the next line closes it with the results. The answer is
    // the outcome of the generation that is to be recorded, not that of the dump.
    monitor->InitateResDump(VekIDftGenRequestWithMatrixInternal_var(new Request(object, path)));
    EXPECT_EQ(monitor->PublicResDump(results, kind, answer), S_OK);
  }
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  VekDocument_var document = VekProductServices::CreateDocument();
};

}  // namespace

TEST_F(UpdateDumps, PropertiesThatWereNotSetAreLeftOut) {
  VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
  properties->SetAutoHiddenLinesMode(true);
  properties->Set3DPointExtractionMode(true);
  properties->SetBckColorPropertyForOp(true, 255, 0, 0);
  properties->SetLimitRepSize(0.5);
  monitor->DumpGenerSpec(*properties);
  // Four setters give five keys, because the colour has a mode and a value. The space after
  // AutoHiddenLinesMode belongs to the key, and its 1 is a number where the other modes are
  // booleans, which JSON does not treat as equal.
  EXPECT_EQ(Store("Other", "VekGenerSpec"), (OrderedJson{{"AutoHiddenLinesMode ", 1},
                                                         {"3DPointExtractionMode", true},
                                                         {"BckColorProperty_Mode", true},
                                                         {"BckColorProperty_RGB", "255,0,0"},
                                                         {"LimitBoundingBox", 0.5}}));
  monitor->SetActivation(false);
  EXPECT_EQ(monitor->DumpGenerSpec(*properties), E_INVALIDARG);
}

TEST_F(UpdateDumps, ChangesOfItemsAreListed) {
  FeatureDocument drawing;
  VekISpecObject_var table = drawing.Make("GenItemMappingTable");
  VekISpecAttribute_var list = table->GetAttribute("ListOfGME");
  monitor->DumpGMT(table);
  // An empty table leaves no entry at all.
  EXPECT_TRUE(Store("PostProcessing", "GenItemMappingTable").is_null());

  VekISpecObject_var old = drawing.Make("GenItemMappingElt"), light = drawing.Make("LigthGenItemMappingElt"),
                     section = drawing.Make("Section");
  old->GetAttribute("DeletedByUser")->SetInteger(1);
  // 0x208 is 0x200 + 0x8 and leaves the lowest bit clear, so IsDeleted is false below. The old
  // item has the value 1 and counts as deleted.
  light->GetAttribute("DeletedByUser")->SetInteger(0x208);  // hidden, drawn by an operator in an exact view
  light->AddAttribute("OperatorReference", VekFeatureAttribute)->SetSpecObject(section);
  light->AddAttribute("SegmentNo", VekIntegerAttribute)->SetInteger(3);
  list->SetSpecObject(old);
  // Setting an object on a list adds it, so the table now holds two items in this order.
  list->SetSpecObject(light);
  ASSERT_EQ(monitor->DumpGMT(table), S_OK);

  OrderedJson dump = Store("PostProcessing", "GenItemMappingTable");
  EXPECT_EQ(dump["GMECount"], 2);
  EXPECT_EQ(dump["GMTDump"][0]["GMEtype"], "OldGME");
  EXPECT_EQ(dump["GMTDump"][0]["IsDeleted"], true);
  EXPECT_EQ(dump["GMTDump"][0]["IsHidden"], false);
  // A light item keeps its flags under Data, while an old one has them directly in its entry.
  EXPECT_EQ(dump["GMTDump"][1]["Data"]["IsHidden"], true);
  EXPECT_EQ(dump["GMTDump"][1]["Data"]["IsDeleted"], false);
  EXPECT_EQ(dump["GMTDump"][1]["Data"]["IsFromWireOnly"], "No");
  // The type comes from the feature that OperatorReference points to, and the segment from the
  // attribute of the item.
  EXPECT_EQ(dump["GMTDump"][1]["OperatorRelated"],
            (OrderedJson{{"Type", "Section"}, {"Segment_No", 3}, {"Mode", "Exact"}}));
  monitor->SetActivation(false);
  // While the monitor is off this dump still answers S_OK, unlike DumpGenerSpec.
  EXPECT_EQ(monitor->DumpGMT(table), S_OK);
}

TEST_F(UpdateDumps, TheTimeIsKeptWhateverTheViewTells) {
  // The call fails for want of a view, yet the time must already be in the storage.
  EXPECT_EQ(monitor->DumpComputerData(), E_FAIL) << "no view is monitored";
  // Compares the length alone, 19 characters, since the time itself differs in every run.
  EXPECT_EQ(Store("Other", "Time").get<std::string>().size(), std::string("2000-12-31 23:59:59").size());
}

TEST_F(UpdateDumps, RequestsStandUnderThoseThatTheyWereMadeFor) {
  VekIPrdObject_var engine = VekProductServices::CreateProduct(document, "Engine"),
                    pump = VekProductServices::CreateProduct(document, "Pump"),
                    bolt = VekProductServices::CreateProduct(document, "Bolt");
  // The instances give the paths used below: the bolt in the pump is reached through Pump.1 and
  // Bolt.1, the other bolt directly through Bolt.2.
  VekIPrdObject_var pump1 = VekProductServices::AddInstance(engine, pump, {}, "Pump.1"),
                    bolt1 = VekProductServices::AddInstance(pump, bolt, {}, "Bolt.1"),
                    bolt2 = VekProductServices::AddInstance(engine, bolt, {}, "Bolt.2");
  using Kind = VekDftUpdatePublicResType;
  Dump(engine, {}, {}, Kind::Hybrid, E_NOTIMPL);
  Dump(pump, {pump1}, {}, Kind::Exact, E_FAIL);
  // This path begins with that of the pump, so the bolt becomes a child of the pump's entry.
  // Bolt.2 on the next line shares nothing with it and stays at the top.
  Dump(bolt, {pump1, bolt1}, {bolt}, Kind::Exact, S_OK);
  Dump(bolt, {bolt2}, {bolt, bolt}, Kind::Light, S_FALSE);
  ASSERT_EQ(monitor->FinalizePublicResDump(), S_OK);

  OrderedJson tree = Store("Scan", "PublicResultDump");
  // Engine, pump and the second bolt. The empty path of the engine does not make it the parent of
  // the others.
  ASSERT_EQ(tree.size(), 3u) << tree.dump(2);
  EXPECT_EQ(tree[0].size(), 2u) << "a kind of results that the request does not know leaves no trace";
  EXPECT_EQ(tree[1]["Exact Bodies_HR"], "E_FAIL");
  EXPECT_EQ(tree[1]["children"][0]["GenReqAlias"], "Bolt");
  EXPECT_EQ(tree[1]["children"][0]["Exact Bodies"], 1);
  EXPECT_FALSE(tree[1].contains("PathElt"));
  // S_FALSE is written as an empty text, and the results are counted all the same. The two spaces
  // belong to the key.
  EXPECT_EQ(tree[2]["Light  Bodies_HR"], "");
  EXPECT_EQ(tree[2]["Light  Bodies"], 2);
  EXPECT_EQ(monitor->FinalizePublicResDump(), E_UNEXPECTED) << "nothing was opened since";
}

// Names of objects come from documents; they once led files out of the folder.
TEST_F(UpdateDumps, BodiesStayInTheirFolder) {
  namespace fs = std::filesystem;
  const fs::path temp = VekGetTempDirectory().ToStdString();
  // Folders left by an earlier run would add to the number of files counted below.
  for (const auto& entry : fs::directory_iterator(temp))
    if (entry.path().filename().string().starts_with("VekGDBodyDump-")) fs::remove_all(entry);
  monitor->SetDumpBodies(true);
  monitor->FolderGeneration();
  VekIPrdObject_var evil = VekProductServices::CreateProduct(document, "../../evil\\name");
  // The object's name becomes part of a folder name, and the light result supplies the body that
  // is written.
  Dump(evil, {}, {VekBaseUnknown_var(new Light)}, VekDftUpdatePublicResType::Light, S_OK);

  std::vector<fs::path> files;
  // Searches the whole temporary folder, so that a file written beside the dump folder would be
  // found as well.
  for (const auto& entry : fs::recursive_directory_iterator(temp))
    if (entry.is_regular_file() && entry.path().extension() == ".hpt") files.push_back(entry.path());
  // Has to stop the test on failure, because files[0] is used from here on.
  ASSERT_EQ(files.size(), 1u);
  // Each slash and backslash has become an underscore, so the name forms one folder and climbs
  // nowhere.
  EXPECT_TRUE(files[0].parent_path().filename().string().starts_with(".._.._evil_name-"));
  EXPECT_TRUE(files[0].parent_path().parent_path().filename().string().starts_with("VekGDBodyDump-"));
  VekRep* read = VekReadHpt(files[0].string());
  EXPECT_TRUE(read);
  // A failed EXPECT does not end the test, hence the check before the call.
  if (read) read->Destroy();
  fs::remove_all(files[0].parent_path().parent_path());
}
