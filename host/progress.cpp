#include <chrono>
#include <cstdio>

#include "platform/dialogs/application.h"

// Hears of each step of a view's update, and says so once the work takes long.
class DrawProgress : public VekIProcessManager {
  VEK_COMPONENT(DrawProgress)
 public:
  int GoToTask(const VekUnicodeString&, const VekUnicodeString& name, const VekUnicodeString& text, int,
               int) override {
    using namespace std::chrono;
    const VekUnicodeString step = name + ": " + text;
    if (steady_clock::now() - start_ > 1s && !(step == last_))
      std::fprintf(stderr, "%s\n", step.ConvertToChar());
    last_ = step;
    return 0;
  }

 private:
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
  VekUnicodeString last_;
};
VEK_EXTENSION(DrawProgress, VekDataExtension, "DrwDrawing")
VEK_ANSWERS(DrawProgress, VekIProcessManager)
