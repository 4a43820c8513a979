// A sheet that scripts draw on, with a front view and a top view of the example assembly.
#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>

#include "platform/drafting/generation_context.h"
#include "platform/features/services.h"
#include "platform/python/python.h"
#include "tests/support/dump.h"
#include "tests/support/front_view.h"

// FrontViewFixture is a base and so is complete before the members here are built. That is why top
// can already be drawn with NewView, and material can be put into the document.
class ScriptedSheet : public testing::Test, public FrontViewFixture {
 protected:
  ScriptedSheet() : top(NewView(100, 200, {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)})) {
    VekOsmSUHandler("DrwFeatureMaterial").Instanciate(material, document->GetSpecContainer());
  }
  ~ScriptedSheet() override { std::remove(path.c_str()); }

  // What the script was told when it failed, without its place.
  std::string Run(const std::string& lines) const {
    // These lines stand before each script. The function refuses lets exceptions other than
    // ValueError through, so an operation that fails in another way fails the test too.
    constexpr char kUsual[] =
        "FRONT, TOP = [1, 0, 0, 0, 0, 1], [1, 0, 0, 0, 1, 0]\n"
        "def make(x=200): return sheet.MakeFrontView(x, 100, [model], FRONT, '', True, properties)\n"
        "def refuses(what, *values):\n"
        "  try: what(*values)\n"
        "  except ValueError as error: return str(error)\n"
        "  raise AssertionError(f'{what} took {values}')\n";
    // The stream is a temporary that closes at the end of this statement. The script is thus
    // completely written before Python opens it.
    std::ofstream(path) << kUsual << lines;
    // The properties are new for each run, so what one script sets in them does not reach the
    // next. The sheet and its views stay, and so do changes made to them.
    const std::string said = VekRunPython(path.c_str(), {{"sheet", sheet},
                                                         {"model", assembly.root},
                                                         {"front", front},
                                                         {"top", top},
                                                         {"material", material},
                                                         {"properties", new VekDftGenViewProperties}})
                                 .ToStdString();
    return said.substr(0, path.size()) == path ? said.substr(path.size()) : said;
  }
  VekIView_var LastView() const {
    // The list counts from 1, so its size is also the place of the newest view.
    const VekListValVekISpecObject_var all = sheet->GetViews();
    return all[all.Size()];
  }

  VekIDftView_var top;
  VekISpecObject_var material;
  // The number of the process keeps tests that run side by side from writing over each other's
  // script.
  const std::string path = testing::TempDir() + "script_" + std::to_string(getpid()) + ".py";
};

// The edges of a dumped view, wherever it stands on its sheet.
inline std::string LinesOf(const VekIView_var& view) {
  // The first line of a dump is cut off, since it tells where the view stands. A dump without a
  // line break is kept whole, as npos + 1 is 0.
  const std::string dump = Dump(view);
  return dump.substr(dump.find('\n') + 1);
}
