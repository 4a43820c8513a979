// Draws a 3D model: its main views on one sheet, and what the options add to them.
#include <cstdio>

#include "host/drawing.h"
#include "host/model.h"
#include "host/options.h"
#include "host/refusal.h"
#include "platform/visualisation/print.h"

VEK_MODULE()

static int Draw(const Request& request) {
  if (const VekUnicodeString problem = VekSheetPrinter::FindProblem(request.drawing.c_str());
      !problem.IsEmpty())
    throw Refusal(problem.ConvertToChar());  // now, for large models take long
  const Model model(request.model);
  Drawing drawing(model.root);
  const bool isComplete = drawing.Make(request.work), isRight = drawing.ListErrors();
  if (const VekUnicodeString problem = drawing.Print(request.drawing); !problem.IsEmpty()) {
    std::fprintf(stderr, "%s\n", problem.ConvertToChar());
    return 1;
  }
  std::printf("The drawing is in %s.\n", request.drawing.c_str());
  return isComplete && isRight ? 0 : 1;
}

int main(int count, char** arguments) {
  const std::string usage = DescribeUsage(ListOptions());
  Request request;
  try {
    request = ReadArguments({arguments + 1, arguments + count}, ListOptions());
  } catch (const Refusal& refusal) {
    std::fprintf(stderr, "%s\n%s", refusal.what(), usage.c_str());
    return 1;
  }
  if (request.help) {
    std::fputs(usage.c_str(), stdout);
    return 0;
  }
  try {
    return Draw(request);
  } catch (const Refusal& refusal) {
    std::fprintf(stderr, "%s\n", refusal.what());
  } catch (const VekErrorPtr<VekError>& error) {
    std::fprintf(stderr, "%s\n", error->GetNLSMessage().ConvertToChar());
  }
  return 1;
}
