#include "platform/runtime/system.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/runtime/errors.h"
#include "platform/runtime/scripting.h"

namespace {

std::string FileText(const VekUnicodeString& path) {
  std::ifstream file(path.ToStdString());
  return {std::istreambuf_iterator<char>(file), {}};
}

VekOmxJsonObject Object(const VekOmxKeyString& key, const VekOmxAny& value) {
  VekOmxJsonObject object;
  object.Set(key, value);
  return object;
}

}  // namespace

TEST(Settings, AMissingKeyLeavesTheDefault) {
  EXPECT_EQ(VekSysSettingRepository::GetRepository("Elsewhere"), nullptr);
  VekSysSettingRepository* settings = VekSettingRepository::GetRepository("DraftingOptions");
  ASSERT_TRUE(settings);
  int number = 7;
  double gap = 5.0;
  EXPECT_EQ(settings->ReadSetting("GenAxisCreate", &number, 1), 0);
  EXPECT_EQ(number, 7);
  settings->WriteSetting("GenAxisCreate", 1);
  settings->WriteSetting("VekDrwBreakLinesGap", 2.5);
  EXPECT_EQ(settings->ReadAttr("GenAxisCreate", &number), 1);
  EXPECT_EQ(settings->ReadSetting("VekDrwBreakLinesGap", &gap), 1);
  EXPECT_EQ(number, 1);
  EXPECT_EQ(gap, 2.5);
  settings->RemoveSetting("GenAxisCreate");
  settings->RemoveSetting("VekDrwBreakLinesGap");
  EXPECT_EQ(settings->ReadSetting("GenAxisCreate", &number), 0);
}

TEST(Times, TimersAdvance) {
  unsigned seconds1, ticks1, seconds2, ticks2, elapsed, whole;
  VekGetCurrentTime(seconds1, ticks1);
  unsigned timer = VekResetTimes(0xFFFFFFFF);
  EXPECT_NE(timer, 0u);
  VekDrwTimer stopwatch;
  stopwatch.Start();
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  stopwatch.Stop();
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  VekGetTimes(timer, elapsed, whole);
  VekGetCurrentTime(seconds2, ticks2);
  EXPECT_GE(elapsed, 24u);
  EXPECT_LT(std::pair(seconds1, ticks1), std::pair(seconds2, ticks2));
  EXPECT_LT(ticks2, 100000u);
  EXPECT_GE(stopwatch.GetElapsed(), 20);
  EXPECT_LE(stopwatch.GetElapsed(), static_cast<int>(elapsed)) << "it stood still after the stop";
  EXPECT_LT(stopwatch.GetCPU(), stopwatch.GetElapsed()) << "sleeping costs no processor time";
}

TEST(Files, TheTempDirectoryIsTheUsersOwn) {
  VekUnicodeString folder = VekGetTempDirectory();
  EXPECT_EQ(folder.ToStdString().back(), '/');
  struct stat status{};
  ASSERT_EQ(stat(folder.ConvertToChar(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);
  EXPECT_EQ(status.st_uid, geteuid());
}

TEST(Files, ATrapInPlaceOfTheTempDirectoryIsAvoided) {
  VekUnicodeString root = VekGetTempDirectory() + "trap-" + VekUnicodeString().BuildFromNum(getpid());
  ASSERT_EQ(VekCreateDirectory(root), S_OK);
  ASSERT_EQ(VekCreateDirectory(root), S_OK) << "there already is fine";
  std::string open = root.ToStdString() + "/plendor-" + std::to_string(geteuid());
  std::filesystem::create_directory(open);
  std::filesystem::permissions(open, std::filesystem::perms::all);
  setenv("TMPDIR", root.ConvertToChar(), 1);
  VekUnicodeString folder = VekGetTempDirectory();
  unsetenv("TMPDIR");
  EXPECT_NE(folder, open + "/");
  struct stat status{};
  ASSERT_EQ(stat(folder.ConvertToChar(), &status), 0);
  EXPECT_EQ(status.st_mode & 077, 0u);
  std::filesystem::remove_all(root.ToStdString());
}

TEST(Files, TextIsNeverWrittenThroughALink) {
  VekUnicodeString target = VekGetTempDirectory() + "target.txt", link = VekGetTempDirectory() + "link.txt";
  VekOmxTextStream stream;
  ASSERT_EQ(stream.Open(target), S_OK);
  EXPECT_EQ(stream.Write("größer"), S_OK);
  stream.Close();
  EXPECT_TRUE(FAILED(stream.Write("too late")));
  unlink(link.ConvertToChar());
  ASSERT_EQ(symlink(target.ConvertToChar(), link.ConvertToChar()), 0);
  EXPECT_TRUE(FAILED(stream.Open(link)));
  EXPECT_EQ(FileText(target), "größer");
  unlink(link.ConvertToChar());
  unlink(target.ConvertToChar());
}

TEST(Json, ValuesAreCopiedAndMembersKeepTheirPlace) {
  VekOmxJsonArray list;
  list.Append(1);
  list.Append("two");
  VekOmxJsonObject object = Object("b", list);
  object.Set("a", true);
  list.Set(1, 9);
  EXPECT_EQ(object.Get("b").GetArray().Get(1).GetInteger(), 1);
  object.Set("b", 2.5);
  EXPECT_EQ(object.GetKeys(), (std::vector<VekUnicodeString>{"b", "a"}));
  EXPECT_EQ(object.Get("b").GetKind(), VekOmxAny::Double);
  EXPECT_EQ(object.Get("none").GetKind(), VekOmxAny::Empty);
  EXPECT_EQ(object.Get("a").GetInteger(), 0) << "a value of another kind";
  object.Remove("b");
  EXPECT_EQ(object, Object("a", true));
  // Bytes that are no text, from a foreign file name, say, must not stop a dump.
  EXPECT_NE(Object("x", "\xFF\"").ToText().SearchSubString("\\\""), -1);
}

TEST(Any, ANumberThatWasNotGivenIsToldFromZero) {
  std::int16_t small = 5;
  std::int32_t whole = 5;
  double real = 5;
  EXPECT_TRUE(FAILED(CORBAAny().GetLong(whole)));
  EXPECT_TRUE(FAILED(CORBAAny("3").GetDouble(real)));
  EXPECT_TRUE(FAILED(CORBAAny(2.5).GetLong(whole)));
  EXPECT_TRUE(FAILED(CORBAAny(70000).GetShort(small)));
  EXPECT_EQ(std::pair(small, whole), std::pair(std::int16_t{5}, 5));
  EXPECT_EQ(CORBAAny(3.0).GetLong(whole), S_OK) << "scripts count in doubles";
  EXPECT_EQ(whole, 3);
  VekUnicodeString text;
  EXPECT_EQ(CORBAAny("3").GetString(text), S_OK);
  VekBaseUnknown_var thing = new VekError(1), back;
  EXPECT_EQ(CORBAAny(thing).GetObject(back), S_OK);
  EXPECT_EQ(back, thing);
}

TEST(Scripts, ArraysNeverWriteBeyondTheBuffer) {
  double values[] = {1, 2.5, 3}, buffer[] = {-1, -1, -1};
  std::unique_ptr<SAFEARRAY> array(BuildSafeArrayVariant(values, 3));
  EXPECT_EQ(ConvertSafeArrayVariant(array.get(), buffer, 2), 3);
  EXPECT_EQ(buffer[1], 2.5);
  EXPECT_EQ(buffer[2], -1);
  VARIANT* variants = nullptr;
  int count = 0;
  ASSERT_EQ(ConvertToVariantArray(array.get(), &variants, count), S_OK);
  ASSERT_EQ(count, 3);
  EXPECT_EQ(BuildAnyFromVariant(variants[2]).GetDouble(buffer[2]), S_OK);
  EXPECT_EQ(buffer[2], 3);
  delete[] variants;
  VekListValVekBaseUnknown_var objects;
  EXPECT_EQ(ConvertVariant(array.get(), objects), 0);
}

TEST(Messages, ParametersAreNotReadAgainAndBlanksStay) {
  auto message = [](const char* catalog, const char* key, std::vector<VekUnicodeString> parameters = {}) {
    return VekMsgCatalog::BuildMessage(catalog, key, parameters.data(), static_cast<int>(parameters.size()),
                                       "none");
  };
  EXPECT_EQ(message("VekDrwViewErrorDlg", "TitleViewsInError", {"12"}), "Errors in views (12)");
  EXPECT_NE(message("VekMessageForViewUpdate", "BooleanPartViewError", {"{2}", "Body.1"})
                .SearchSubString("\"Body.1\" of \"{2}\""),
            -1);
  EXPECT_EQ(message("VekDrwMaterialDomainAuthoring", "VekDrwMaterialDomainAuthoring.PatternName.Copy"),
            "Copy of ");
  EXPECT_EQ(message("VekDrwViewErrorDlg", "NoSuchKey"), "none");
  EXPECT_EQ(message("../messages/VekDrwViewErrorDlg", "View"), "none") << "a catalog is a name, never a path";
}
