/*
 * Checks the update monitor itself: its switch, the values and folders it stores, and the
 * processor times it reports. Values go into named folders of a JSON storage, and probes are
 * started and stopped around work that may contain further probes. An export writes both to files
 * in the temporary folder and empties them for the next update. The monitor is shared by the
 * tests, so the fixture switches it on, exports what is left and switches it off again.
 */
#include "startup/update_monitor.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <ctime>
#include <fstream>
#include <nlohmann/json.hpp>

#include "platform/runtime/errors.h"

namespace {

using Json = nlohmann::json;

// Files of this test alone, and the monitor switched on.
struct UpdateMonitor : testing::Test {
  void SetUp() override {
    monitor->SetActivation(true);
    monitor->InitStorage();
    // Without this a test could read the files of an earlier run and pass by mistake.
    for (const char* name : {"VekGDDataDump.json", "VekGDCPUDump.json", "VekGDRawCPUDump.json"})
      unlink((VekGetTempDirectory() + name).ConvertToChar());
  }
  void TearDown() override {
    // Must come before the monitor is switched off, since an export fails after that. It also
    // empties the storage for the next test.
    monitor->ExportData();
    monitor->SetActivation(false);
    monitor->SetRawCPUExport(false);
  }
  static Json File(const char* name) {
    std::ifstream file((VekGetTempDirectory() + name).ToStdString());
    // With exceptions off, a file that is absent or broken gives a discarded value instead of
    // ending the test with an exception.
    return Json::parse(file, nullptr, false);
  }
  Json Store() { return Json::parse(monitor->GetStorage().ToText().ToStdString()); }

  void Run(const char* name, int milliseconds, std::function<void()> inside = {}) {
    VekDftProbeToken* probe = nullptr;
    ASSERT_EQ(monitor->StartProbe(name, "Global", &probe), S_OK);
    // std::clock counts processor time, which a sleep would not use up. With a million ticks a
    // second, 5 milliseconds are 5000 ticks.
    std::clock_t end = std::clock() + milliseconds * CLOCKS_PER_SEC / 1000;
    while (std::clock() < end) {  // works, so that processor time passes
    }
    // Runs while the probe is still open, so probes started inside become its children.
    if (inside) inside();
    ASSERT_EQ(monitor->StopProbe(probe), S_OK);
  }
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
};

}  // namespace

TEST_F(UpdateMonitor, RecordsNothingWhileItIsOff) {
  monitor->SetInhibitorState(VekDftUpdateInhibitor::DetailOperator, true);
  EXPECT_TRUE(monitor->GetInhibitorState(VekDftUpdateInhibitor::DetailOperator));
  EXPECT_FALSE(monitor->GetInhibitorState(VekDftUpdateInhibitor::SectionOperator));
  monitor->SetActivation(false);
  VekDftProbeToken* probe = nullptr;
  VekDftFolderToken* folder = nullptr;
  EXPECT_EQ(monitor->StartProbe("AllUpdate", "Global", &probe), E_INVALIDARG);
  EXPECT_EQ(monitor->StopProbe(probe), E_FAIL);
  EXPECT_EQ(monitor->AddInteger("Number", 1, "Scan"), E_FAIL);
  EXPECT_EQ(monitor->GetJsonFolder("Scan", &folder), E_FAIL);
  EXPECT_EQ(monitor->ExportData(), E_FAIL);
  EXPECT_EQ(monitor->SetInhibitorState(VekDftUpdateInhibitor::DetailOperator, false), E_INVALIDARG);
  // While the monitor is off the answer is false, even for a bit that is set in the mask.
  EXPECT_FALSE(monitor->GetInhibitorState(VekDftUpdateInhibitor::DetailOperator));
  EXPECT_NE(access((VekGetTempDirectory() + "VekGDDataDump.json").ConvertToChar(), F_OK), 0);
  monitor->SetActivation(true);
  EXPECT_TRUE(monitor->GetInhibitorState(VekDftUpdateInhibitor::DetailOperator)) << "the mask is kept";
  // The mask outlives the test, so the bit has to be cleared here.
  monitor->SetInhibitorState(VekDftUpdateInhibitor::DetailOperator, false);
}

TEST_F(UpdateMonitor, AKeyAddedAgainHoldsAllItsValues) {
  EXPECT_EQ(monitor->AddInteger("Number", 1, "Scan"), S_OK);
  EXPECT_EQ(Store()["Scan"]["Number"], 1);
  std::unique_ptr<VekDftFolderToken> scan;
  VekDftFolderToken* token = nullptr;
  ASSERT_EQ(monitor->GetJsonFolder("Scan", &token), S_OK);
  // The caller owns the token, and scan deletes it at the end of the test.
  scan.reset(token);
  // A text cannot join a number. The answer is E_UNEXPECTED beside a single value and E_FAIL once
  // the key holds a list.
  EXPECT_EQ(monitor->AddString("Number", "one", scan.get()), E_UNEXPECTED);
  monitor->AddInteger("Number", 2, "Scan");
  monitor->AddInteger("Number", 3, "Scan");
  EXPECT_EQ(monitor->AddString("Number", "four", scan.get()), E_FAIL);
  EXPECT_EQ(Store()["Scan"]["Number"], (Json{1, 2, 3}));
  EXPECT_EQ(monitor->GetJsonFolder("Number", scan.get(), &token), E_FAIL)
      << "no folder takes the place of a value";
}

// Both tokens once kept copies of their parent, and the later one brought the old copy back.
TEST_F(UpdateMonitor, TwoOpenFoldersKeepWhatTheOtherAdded) {
  VekDftFolderToken *providers = nullptr, *requests = nullptr;
  ASSERT_EQ(monitor->GetJsonFolder("Providers", "Scan", &providers), S_OK);
  ASSERT_EQ(monitor->GetJsonFolder("Requests", "Scan", &requests), S_OK);
  monitor->AddString("alias", "Bracket", providers);
  monitor->AddDouble("size", 2.5, requests);
  // Adds to the parent by its name while both folders inside it are still open.
  monitor->AddInteger("count", 2, "Scan");
  // Compared before the tokens are deleted: what was added must be in the storage at once.
  EXPECT_EQ(Store()["Scan"],
            (Json{{"Providers", {{"alias", "Bracket"}}}, {"Requests", {{"size", 2.5}}}, {"count", 2}}));
  delete providers;
  delete requests;
}

TEST_F(UpdateMonitor, ReportsProbesAsATree) {
  monitor->SetRawCPUExport(true);
  VekDftContextToken* neverStopped = nullptr;
  ASSERT_EQ(monitor->GetContext("Idle", &neverStopped), S_OK);
  // The context has no probe, yet it must appear in the report with empty entries.
  delete neverStopped;
  Run("AllUpdate", 5, [&] {
    Run("Scan", 10, [&] { Run("Filter", 3); });
    Run("Scan", 5);
  });
  Run("Clean", 2);
  monitor->AddInteger("count", 1, "HLR");
  ASSERT_EQ(monitor->ExportData(), S_OK);

  Json report = File("VekGDCPUDump.json");
  Json roots = report["CPUMaps"]["Global"];
  ASSERT_EQ(roots.size(), 2u) << report.dump(2);
  EXPECT_EQ(roots[0]["_probe"], "AllUpdate");
  EXPECT_FALSE(roots[0].contains("_perCentCpu"));
  EXPECT_EQ(roots[1]["_probe"], "Clean");
  Json scans = roots[0]["children"];
  ASSERT_EQ(scans.size(), 2u);
  EXPECT_EQ(scans[0]["children"][0]["_probe"], "Filter");
  // The share is cut to a whole number. With 13 of 23 milliseconds it would be 1300 / 23 = 56.
  EXPECT_EQ(scans[0]["_perCentCpu"], scans[0]["_cpu"].get<int>() * 100 / roots[0]["_cpu"].get<int>());

  Json scan = report["ProbesData"]["Global"]["Scan"];
  EXPECT_EQ(scan["nbCall"], 2);
  // The longer call works 10 milliseconds itself and contains the 3 of Filter.
  EXPECT_GE(scan["ElapsedTime"]["maxElaps"], 13);
  EXPECT_LE(scan["ElapsedTime"]["minElaps"], scan["ElapsedTime"]["avgElaps"]);
  EXPECT_EQ(report["ProbesData"]["Idle"], Json::object());
  EXPECT_EQ(report["CPUMaps"]["Idle"], Json::array());
  // One entry for each run: AllUpdate, Scan twice, Filter and Clean.
  EXPECT_EQ(File("VekGDRawCPUDump.json")["Global"].size(), 5u);

  EXPECT_EQ(File("VekGDDataDump.json")["HLR"]["count"], 1);
  EXPECT_EQ(Store()["HLR"], Json::object()) << "the next update begins with empty folders";
  // The export has used up the probes, so a new report replaces the file with an empty one.
  monitor->GenerateCPUReport();
  EXPECT_TRUE(File("VekGDCPUDump.json")["ProbesData"].empty());
}
