// Draws a 3D model: its main views on one sheet, and what the options add to them.
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>

#include "host/checked_drawing.h"
#include "host/drawing.h"
#include "host/kept_drawing.h"
#include "host/model.h"
#include "host/new_folder.h"
#include "host/options.h"
#include "host/refusal.h"
#include "host/scripted_drawing.h"
#include "platform/drafting/drawing_model.h"
#include "platform/runtime/document_file.h"
#include "platform/visualisation/print.h"

VEK_MODULE()

// Also by another name, or through links.
static bool IsSameFile(const std::string& one, const std::string& other) {
  std::error_code error;
  return std::filesystem::equivalent(one, other, error);
}

static void CheckPlace(const Request& request) {
  const std::string& drawing = request.drawing;
  if (drawing.ends_with(kKeptDrawing)) return CheckDrawingFolder(drawing);
  for (const std::string& read : {request.model, request.script})
    if (IsSameFile(drawing, read))
      throw Refusal(drawing + " is the same file as " + read + ", which would be lost. Choose another name " +
                    "for the drawing.");
  if (IsDocumentFile(drawing))
    throw Refusal(drawing + " holds a saved model or drawing, which would be lost. Choose another name.");
  if (!VekSheetPrinter::HasFormat(drawing.c_str()))
    throw Refusal("\"" + drawing + "\" tells no format: end it with .svg, .pdf or .png, or with " +
                  kKeptDrawing + " to keep the drawing with its model.");
  if (const VekUnicodeString problem = VekSheetPrinter::FindProblem(drawing.c_str()); !problem.IsEmpty())
    throw Refusal(problem.ConvertToChar());
}

static bool HasWork(const Request& request) {
  return !request.work.IsEmpty() || !request.script.empty();
}

static void CheckIsToBePrinted(const Request& request) {
  if (HasWork(request))
    throw Refusal(request.model + " is drawn already. Leave out all options but -o and --clean.");
  if (request.drawing.ends_with(kKeptDrawing))
    throw Refusal(request.model + " is kept already. Copy the folder, or choose a file to print it to.");
}

static void Print(const VekISheet_var& sheet, const std::string& path) {
  if (const VekUnicodeString problem = VekPrintSheet(sheet, path.c_str()); !problem.IsEmpty())
    throw Refusal(problem.ConvertToChar());
}

// As it was kept, unless something is to be mended first. What is wrong is told, and nothing else changed.
static void PrintAgain(const Request& request) {
  CheckIsToBePrinted(request);
  const VekDocument_var document = OpenKeptDrawing(request.model);
  if (!request.cleaning.empty() && MendFaults(document, request.cleaning))
    document->Save(document->GetPath());
  Print(VekGetDrawing(document)->GetSheets()[1], request.drawing);
  TellFaults(document);
}

template <class Drawn>
static void PutOut(const Drawn& drawing, const Model& model, const std::string& place) {
  if (place.ends_with(kKeptDrawing))
    KeepDrawing(drawing.GetDocument(), model.root, place);
  else
    Print(drawing.GetSheet(), place);
}

// False when the drawing lacks something; what it is was told.
static bool Draw(const Request& request) {
  const Model model(request.model);
  Drawing drawing(model.root);
  const bool isComplete = drawing.Make(request.work), isRight = ListErrors(drawing.GetSheet());
  PutOut(drawing, model, request.drawing);
  return isComplete && isRight;
}
static bool RunScript(const Request& request) {
  if (!request.work.IsEmpty())
    throw Refusal("A script draws by itself. Leave out all options but --script and -o.");
  CheckScript(request.script);
  const Model model(request.model);
  ScriptedDrawing drawing(model.root, request.script);
  const bool isComplete = drawing.Finish(), isRight = ListErrors(drawing.GetSheet());
  PutOut(drawing, model, request.drawing);
  return isComplete && isRight;
}
static bool DrawModel(const Request& request) {
  if (!request.cleaning.empty())
    throw Refusal("Only a drawing that was kept can be cleaned. Name its folder, or leave out --clean.");
  return request.script.empty() ? Draw(request) : RunScript(request);
}

static int Answer(const Request& request) {
  CheckPlace(request);  // now, for large models take long
  FinishReplacing(request.model);
  bool isRight = true;
  std::error_code error;
  if (std::filesystem::is_directory(request.model, error))
    PrintAgain(request);
  else
    isRight = DrawModel(request);
  std::printf("The drawing is in %s.\n", request.drawing.c_str());
  return isRight ? 0 : 1;
}

// Files that are opened later would take the numbers of closed streams, and get what is printed.
static void OpenClosedStreams() {
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
    if (fcntl(stream, F_GETFD) < 0) open("/dev/null", O_RDWR);  // takes the lowest number that is free
}

static void TellWhyNot(const char* reason) {
  std::fprintf(stderr, "The drawing can't be made: %s. Close other programs, then try again.\n", reason);
}

// Libraries that find no room for another thread end the program without asking.
[[noreturn]] static void GiveUp() {
  try {
    if (const std::exception_ptr reason = std::current_exception()) std::rethrow_exception(reason);
  } catch (const std::exception& error) {
    TellWhyNot(error.what());
    std::_Exit(1);
  } catch (...) {  // a fault of the program
  }
  std::abort();
}

int main(int count, char** arguments) {
  std::set_terminate(GiveUp);
  OpenClosedStreams();
  Request request;
  try {
    request = ReadArguments({arguments + 1, arguments + count}, ListOptions());
  } catch (const Refusal& refusal) {
    std::fprintf(stderr, "%s ./draw --help says more.\n", refusal.what());
    return 1;
  }
  if (request.help) {
    std::fputs(DescribeUsage(ListOptions()).c_str(), stdout);
    return 0;
  }
  try {
    return Answer(request);
  } catch (const Refusal& refusal) {
    std::fprintf(stderr, "%s\n", refusal.what());
  } catch (const VekErrorPtr<VekError>& error) {
    std::fprintf(stderr, "%s\n", error->GetNLSMessage().ConvertToChar());
  } catch (const std::exception& error) {  // no memory, or no thread
    TellWhyNot(error.what());
  }
  return 1;
}
