// Sheets whose views were cut loose from the model.
#include <cairo.h>
#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "host/drawing.h"
#include "host/examples.h"
#include "host/model.h"
#include "host/options.h"
#include "platform/annotation/dimensions.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_services.h"
#include "platform/features/fields.h"
#include "platform/features/undo.h"
#include "platform/products/assembly.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/print.h"
#include "tests/support/changed_view.h"

namespace {

// A printed sheet, one byte a pixel.
class Print {
 public:
  explicit Print(const VekISheet_var& sheet) {
    const std::string path = testing::TempDir() + "isolated.png";
    EXPECT_EQ(VekPrintSheet(sheet, path.c_str()), "");
    const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> image(
        cairo_image_surface_create_from_png(path.c_str()), cairo_surface_destroy);
    std::remove(path.c_str());
    width_ = cairo_image_surface_get_width(image.get());
    height_ = cairo_image_surface_get_height(image.get());
    const int stride = cairo_image_surface_get_stride(image.get());
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x)
        pixels_.push_back(cairo_image_surface_get_data(image.get())[y * stride + 4 * x]);
  }
  // How many pixels are drawn where the other one is empty all around.
  int CountStrange(const Print& other) const {
    constexpr int kDark = 100, kEmpty = 200;
    int strange = 0;
    for (int y = 1; y + 1 < height_; ++y)
      for (int x = 1; x + 1 < width_; ++x) {
        bool isNew = At(x, y) < kDark;
        for (int i = 0; isNew && i < 9; ++i) isNew = other.At(x + i % 3 - 1, y + i / 3 - 1) > kEmpty;
        strange += isNew;
      }
    return strange;
  }

 private:
  int At(int x, int y) const { return pixels_[y * width_ + x]; }

  int width_ = 0, height_ = 0;
  std::vector<unsigned char> pixels_;
};

void ExpectAlike(const Print& before, const Print& now) {
  EXPECT_EQ(before.CountStrange(now), 0) << "what is missing";
  EXPECT_EQ(now.CountStrange(before), 0) << "what was added";
}

std::vector<VekIView_var> ListViews(const VekISheet_var& sheet) {
  std::vector<VekIView_var> views;
  for (const VekIView_var view : sheet->GetViews())
    if (VekFields(view).GetFeature("HlrViewattr")) views.push_back(view);
  return views;
}
// Some lines are red, some hidden, some zig-zags.
void ChangeLines(const VekIView_var& view) {
  int number = 0;
  for (const VekIDrawItem_var& line : GenerationOf(view)->GetDrawItemList()) switch (++number % 7) {
      case 1:
        ChangedView::Color(line, 255, 0, 0);
        break;
      case 3:
        ChangedView::Hide(line);
        break;
      case 5:
        ChangedView::MakeZigZag(line);
        break;
    }
}
void Isolate(const VekIView_var& view) {
  EXPECT_EQ(VekIIsolate_var(VekFields(view).GetFeature("HlrViewattr"))->Isolate(), S_OK);
}

}  // namespace

TEST(IsolatedSheets, LookAsBefore) {
  const struct {
    std::vector<std::string> arguments;
    double scale;
  } cases[] = {
      {{"--section", "0,30,100,30", "--auxiliary", "35", "--detail", "30,10,5", "--break", "60,85"}, 0},
      {{"--section", "0,30,100,30", "--auxiliary", "35", "--detail", "30,10,5", "--break", "60,85"}, 0.1},
      {{"--section", "0,30,100,30", "--auxiliary", "35", "--detail", "30,10,5", "--break", "60,85"}, 5},
      {{"--raster", "--section", "0,30,100,30", "--auxiliary", "35", "--detail", "30,10,5"}, 0},
      {{"--section", "-21,0,72,30,105,30", "--shaded", "--hidden"}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.arguments[0] + " " + std::to_string(c.scale));
    const Request request = ReadArguments(c.arguments, ListOptions());
    const Model model(request.model);
    Drawing drawing(model.root);
    EXPECT_TRUE(drawing.Make(request.work));
    const std::vector<VekIView_var> views = ListViews(drawing.GetSheet());
    for (const VekIView_var& view : views) ChangeLines(view);
    if (c.scale > 0)
      for (const VekIView_var& view : views) VekFindViewMakeUp(view)->SetScale(c.scale);
    const Print before(drawing.GetSheet());
    for (const VekIView_var& view : views) Isolate(view);
    ExpectAlike(before, Print(drawing.GetSheet()));
  }
}

namespace {

// All that could follow the model does so, whether it asks for it or not.
void ForceUpdate(const VekISheet_var& sheet) {
  for (const VekIView_var& view : ListViews(sheet)) {
    const VekISpecObject_var feature = view;
    const VekIDftGenViewUpdate_var generated = VekFields(view).GetFeature("HlrViewattr");
    generated->UpdateView(1);
    generated->RunUpdate(2);
    for (const VekISpecObject_var& element : VekFields(view).GetFeatures(kViewElements)) {
      element->SetUpToDate(false);
      element->Update();
      if (const VekIDrwDimDimensionMdl_var dimension = element) dimension->Update();
    }
    feature->SetUpToDate(false);
    feature->Update();
  }
  if (const VekIGenDimSheet_var dimensions = sheet) dimensions->GenerateDimensions();
}

}  // namespace

TEST(IsolatedSheets, StayWhenTheModelChanges) {
  Bracket bracket;
  const VekDocument_var document = VekProductServices::CreateDocument();
  const VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Product"),
                          part = VekProductServices::AddRepresentation(root, bracket.document);
  Drawing drawing(root);
  ASSERT_TRUE(drawing.Make(
      ReadArguments({"--dimensions", "--section", "0,30,100,30", "--detail", "72,20,12"}, ListOptions())
          .work));
  for (const VekIView_var& view : ListViews(drawing.GetSheet())) Isolate(view);
  const Print before(drawing.GetSheet());
  const struct {
    const char* name;
    std::function<void()> happens;
  } events[] = {{"nothing", [] {}},
                {"a thicker plate",
                 [&] {
                   VekFields(bracket.plate).SetDouble("Length", 14);
                   bracket.Update();
                 }},
                {"no tapped hole",
                 [&] {
                   VekDibProtectedServices::DeleteSpecAndConnection(bracket.tappedHole);
                   bracket.Update();
                 }},
                {"no part", [&] { VekProductServices::Remove(part); }}};
  for (const auto& event : events) {
    SCOPED_TRACE(event.name);
    event.happens();
    ForceUpdate(drawing.GetSheet());
    ExpectAlike(before, Print(drawing.GetSheet()));
  }
}
