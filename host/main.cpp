// Draws a 3D model: front, top, left and isometric views on one sheet.
#include <chrono>
#include <cstdio>
#include <string>

#include "host/examples.h"
#include "host/sheet_layout.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "startup/view_errors.h"

VEK_MODULE()

namespace {

constexpr char kUsage[] =
    "Usage: ./draw [MODEL] [-o FILE] [--hidden]\n"
    "Draws the 3D model of a STEP file, or an example when none is given.\n"
    "  -o FILE    the drawing: .svg, .pdf or .png (drawing.svg when nothing is said)\n"
    "  --hidden   show hidden lines too, dashed, in all views but the isometric one\n";

struct Options {
  std::string model, drawing = "drawing.svg";
  bool hiddenLines = false, help = false;
};

// A sentence when the arguments make no sense.
std::string Read(int count, char** arguments, Options& options) {
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    if (argument == "-h" || argument == "--help")
      options.help = true;
    else if (argument == "--hidden")
      options.hiddenLines = true;
    else if (argument == "-o" && i + 1 < count)
      options.drawing = arguments[++i];
    else if (argument == "-o")
      return "Say which file to write after -o.";
    else if (argument.size() > 1 && argument[0] == '-')
      return "There is no option " + argument + ".";
    else if (!options.model.empty())
      return "Only one model can be drawn at a time: " + options.model + " or " + argument + ".";
    else
      options.model = argument;
  }
  return {};
}

// ---- Model ----

struct Model {
  explicit Model(const std::string& path) {
    std::vector<VekUnicodeString> remarks;
    if (path.empty()) {
      example = std::make_unique<Bracket>();
      document = VekProductServices::CreateDocument();
      root = VekProductServices::CreateProduct(document, "Bracket");
      VekProductServices::AddRepresentation(root, example->document);
    } else {
      document = VekReadStep(path.c_str(), &remarks);
      root = VekProductServices::GetRoot(document);
    }
    for (const VekUnicodeString& remark : remarks) std::fprintf(stderr, "%s\n", remark.ConvertToChar());
  }

  std::unique_ptr<Bracket> example;
  VekDocument_var document;
  VekIPrdObject_var root;
};

// ---- Drawing ----

class Drawing {
 public:
  explicit Drawing(const Model& model)
      : document_(VekCreateDrawing(VekIAlias_var(model.root)->GetAlias())),
        sheet_(VekGetDrawing(document_)->GetSheets()[1]),
        sources_(new VekIUnknownListImpl) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(model.root, link.Receive());
    sources_->Add(0, link);
  }

  // The isometric view comes first: it tells how large the model is, and so how the others are laid out.
  bool AddViews(bool hiddenLines) {
    if (!AddView(kIsometricView, false, false)) return false;
    VekMathBox model;
    VekIHlrView_var feature;
    views_[kIsometricView]->GetGenView(VekIHlrView::ClassId(), feature.ReceiveAny());
    if (FAILED(feature->GetBox3DResult(&model)) || model.IsEmpty()) return false;
    const VekSheetSize size = VekGetSheetSize(sheet_);
    const SheetLayout layout(model, size.width, size.height);
    VekFields(sheet_).SetDouble("Scale", layout.GetScale());
    bool complete = true;
    for (DrawnView view : {kFrontView, kTopView, kLeftView}) complete &= AddView(view, hiddenLines, true);
    for (int view = 0; view < kDrawnViews; ++view) {
      const VekMathPoint2D position = layout.GetPosition(DrawnView(view));
      views_[view]->SetScale(layout.GetScale());
      views_[view]->SetPosition(position.GetX(), position.GetY());
    }
    return complete;
  }

  // As the panel of view errors does it: sheet, view, severity, description.
  void ListErrors() const {
    constexpr const char* kSeverities[] = {"Error", "Critical", "Fatal", "Warning", "Information"};
    for (const VekIDftView_var& view : views_) {
      VekIHlrView_var feature;
      VekListPtr<VekDrwViewError> errors;
      int lost = 0;
      if (!view || FAILED(view->GetGenView(VekIHlrView::ClassId(), feature.ReceiveAny()))) continue;
      feature->GetPossibleGenerationErrors(errors, lost);
      for (VekDrwViewError* error : errors) {
        VekDrwViewError_var owned;
        *owned.Receive() = error;
        const int severity = error->GetInformationOnErrorType();
        std::fprintf(stderr, "%s, %s: %s: %s\n", VekIAlias_var(sheet_)->GetAlias().ConvertToChar(),
                     VekIAlias_var(view)->GetAlias().ConvertToChar(),
                     kSeverities[severity >= 1 && severity <= 4 ? severity : 0],
                     error->GetNLSMessage().ConvertToChar());
      }
    }
  }

  VekUnicodeString Print(const std::string& path) const { return VekPrintSheet(sheet_, path.c_str()); }

 private:
  bool AddView(DrawnView view, bool hiddenLines, bool withAxes) {
    constexpr const char16_t* kNames[] = {u"Front view", u"Top view", u"Left view", u"Isometric view"};
    VekIDftGenViewFactory_var factory = sheet_;
    const VekMathPlane& plane = SheetLayout::GetPlane(view);
    HRESULT rc =
        view == kIsometricView
            ? factory->CreateIsometricView(0, 0, plane, sources_, views_[view].Receive(), "", 0, nullptr)
            : factory->CreateFrontView(0, 0, plane, sources_, views_[view].Receive(), "", 0, nullptr, 0);
    if (FAILED(rc) || !views_[view]) return false;
    VekIView_var(views_[view])->SetName(kNames[view]);
    VekIDftGenView_var parameters;
    VekIDftGenViewUpdate_var update;
    views_[view]->GetGenView(VekIDftGenView::ClassId(), parameters.ReceiveAny());
    views_[view]->GetGenView(VekIDftGenViewUpdate::ClassId(), update.ReceiveAny());
    parameters->SetHiddenLinesMode(hiddenLines);
    for (const char* dressUp :
         {VekIDrwAxisLine::ClassName(), VekIDrwCenterLine::ClassName(), VekIDrwThread::ClassName()})
      parameters->SetDressUpMode(dressUp, withAxes);
    // Without them rounded bodies would seem to float in the isometric view.
    parameters->SetDressUpMode(VekGenSmoothEdges, view == kIsometricView);
    return update->UpdateView(1) == S_OK;
  }

  VekDocument_var document_;
  VekISheet_var sheet_;
  VekHandle<VekIUnknownListImpl> sources_;
  VekIDftView_var views_[kDrawnViews];
};

int Draw(const Options& options) {
  const Model model(options.model);
  Drawing drawing(model);
  const bool complete = drawing.AddViews(options.hiddenLines);
  drawing.ListErrors();
  if (const VekUnicodeString problem = drawing.Print(options.drawing); !problem.IsEmpty()) {
    std::fprintf(stderr, "%s\n", problem.ConvertToChar());
    return 1;
  }
  std::printf("%s\n", ("The drawing is in " + options.drawing + ".").c_str());
  return complete ? 0 : 1;
}

}  // namespace

// ---- Progress ----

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

int main(int count, char** arguments) {
  Options options;
  if (const std::string problem = Read(count, arguments, options); !problem.empty()) {
    std::fprintf(stderr, "%s\n%s", problem.c_str(), kUsage);
    return 1;
  }
  if (options.help) {
    std::fputs(kUsage, stdout);
    return 0;
  }
  try {
    return Draw(options);
  } catch (const VekErrorPtr<VekError>& error) {
    std::fprintf(stderr, "%s\n", error->GetNLSMessage().ConvertToChar());
    return 1;
  }
}
