/*
 * Takes raster pictures of 3D representations as a drawing view sees them. After Init,
 * representations are placed and gathered in one scene, each with the material set last by
 * SetBodyContext. The three public ways to a picture differ in how they choose the region, the
 * pixel density and the look; all end in Capture, which splits the picture into tiles and has the
 * viewer draw them. Viewer and scene are kept from one picture to the next, so Capture takes the
 * scene out again when it is done.
 */
#include "computation/image_computer.h"

#include <cmath>
#include <cstdlib>

#include "computation/line_cutter.h"
#include "links/process_manager.h"
#include "loading/box_renders.h"
#include "loading/element_filter.h"
#include "platform/drafting/tolerances.h"
#include "platform/visualisation/capture.h"
#include "startup/switches.h"
#include "startup/view_errors.h"

VEK_EXTENSION(VekDrwImageComputer, VekStandalone, VekNull)

namespace {
enum ViewMode { kLinesOnly = 0x20, kHiddenEdges = 0x40 };
constexpr double kMostPixelsOfTile = 4e6;

// Tells whoever watches the update of each tile. The viewer's function knows nothing of whose picture it is,
// so there is one capture at a time.
class TileProgress {
 public:
  // The state is static because the capture takes a plain function without context. The object
  // must therefore live as long as the grab runs.
  TileProgress(const VekIView_var& view, int tiles) {
    view_ = view;
    tiles_ = tiles;
  }
  // Lets go of the view, which the static member would otherwise hold on to after the picture.
  ~TileProgress() { view_ = nullptr; }
  TileProgress(const TileProgress&) = delete;
  TileProgress& operator=(const TileProgress&) = delete;

  static void Report(int) {
    // With 2 tiles along each side the very first report is 2 * 2 + 2 = 6, and then come 2, 3, 4.
    const int pass = next_ == 1 ? tiles_ * tiles_ + 2 : next_;  // the plain step stands for the first one
    ++next_;
    VekDftGenProcessMgrServices::SetNextTask(view_, "HLR", "Step 3/5", nullptr, pass);
  }

 private:
  static inline VekIView_var view_;
  static inline int tiles_ = 1;  // along each side
  static inline int next_ = 1;   // goes on from picture to picture: no step is taken for an earlier one
};
}  // namespace

VekDrwImageComputer::VekDrwImageComputer() : scene_(Vek3DBagRep::CreateRep()) {}
VekDrwImageComputer::~VekDrwImageComputer() {
  scene_->Destroy();
}

// Does not return, and callers rely on that: MeasureScene goes on to draw without a check of its
// own. Width and height are added to the message only when the width is above 0.
void VekDrwImageComputer::Fail(const char* key, const char* catalog, double width, double height) const {
  auto* error = new VekDrwViewError(VekBaseUnknown_var(view_), key, catalog);
  if (width > 0) {
    // Whole pixels, with up to 12 digits, so that large sizes are not written with an exponent.
    const VekUnicodeString size[] = {VekUnicodeString().BuildFromNum(std::floor(width), "%.12g"),
                                     VekUnicodeString().BuildFromNum(std::floor(height), "%.12g")};
    error->SetNLSParameters(2, size[0], size[1]);
  }
  VekThrow(error);
  std::abort();
}

// ---- The scene ----

HRESULT VekDrwImageComputer::Init(VekBaseUnknown* view, const ViewRequest& request, double density,
                                  int lineWidth) {
  constexpr int kSide = 100;
  // Written as a negation so that a density that is not a number is refused along with 0 and
  // negative ones.
  if (!(density > 0) || FAILED(VekDrwComputer::Init(view, request))) return E_FAIL;
  ReadDressup(MayRasterFollowStyle());
  density_ = density;
  lineWidth_ = lineWidth;
  // The size is only a start; Capture resizes the viewer to its tiles.
  viewer_ = new Vek3DViewer(nullptr, "Viewer", 0, kSide, kSide);
  viewer_->SetBackgroundColor(1, 1, 1);
  filter_ = std::make_unique<VekDrwFilter>(view_, request_);
  filter_->InitProjectedBoxFilter(true, true);
  return S_OK;
}

// Overrides only what the looks really give. Without a colour but with opacity 128, the bag gets
// (0, 0, 0, 128) and only opacity is set to be inherited, so the black does not count; opaque and
// without a colour, it stays untouched.
static void ApplyLooks(Vek3DBagRep& bag, const VekVisPropertiesValues& looks) {
  constexpr unsigned kOpaque = 255;
  unsigned red = 0, green = 0, blue = 0, opacity = kOpaque;
  const bool hasColor = SUCCEEDED(looks.GetColor(red, green, blue));
  if (FAILED(looks.GetOpacity(opacity))) opacity = kOpaque;
  if (hasColor) bag.SetInheritanceMode(VekInheritColor);
  if (opacity < kOpaque) {
    bag.SetTransparentMode(1);
    bag.SetInheritanceMode(VekInheritOpacity);
  }
  if (hasColor || opacity < kOpaque) bag.SetColorRGBA(red, green, blue, opacity);
}

HRESULT VekDrwImageComputer::SetBodyContext(VekGraphicMaterial* material,
                                            VekMaterialApplication* application) {
  // Half a material is none: if either is missing, both are cleared, and the representations added
  // next do not take over the material of the body before.
  const bool isWhole = material && application;
  material_ = isWhole ? material : nullptr;
  application_ = isWhole ? application : nullptr;
  return isWhole ? S_OK : S_FALSE;
}

void VekDrwImageComputer::ApplyMaterial(Vek3DBagRep& bag) const {
  constexpr int kWithImages = 9;
  if (!material_) return;
  bag.AddMaterialApplication(application_);
  bag.SetGraphicMaterial(material_);
  bag.SetMaterialInheritance(1);
  if (request_.hasShadedBackground)
    bag.SetViewMode(kWithImages);  // a picture alone says whether it wants them
}

// E_FAIL means a missing representation or a call before Init; S_FALSE means that the filter did
// not place the body, which is then simply left out of the picture.
HRESULT VekDrwImageComputer::AddRep(Vek3DRep* rep, const VekMathTransformation& placement,
                                    const VekVisPropertiesValues* looks) {
  if (!rep || !viewer_) return E_FAIL;
  Vek3DBagRep* bag = filter_->Place(*rep, placement);
  if (!bag) return S_FALSE;
  if (looks) ApplyLooks(*bag, *looks);
  ApplyMaterial(*bag);
  scene_->AddChild(*bag);
  return S_OK;
}

VekMathBox2D VekDrwImageComputer::MeasureScene() const {
  if (!scene_->GetChildren().Size()) Fail("VekDrwError.NothingToExtract", "VekDrwError");
  constexpr int kSide = 100;
  // Draws the scene into a render that collects only its bounds, in the coordinates of the view's
  // plane.
  const VekHandle<Vek2DBoundingBoxRender> render = new Vek2DBoundingBoxRender(
      new VekSupport(kSide, kSide), Vek4x4Matrix(), request_.plane,
      VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLargestCoordinate, view_));
  scene_->Draw(*render, 1);
  return render->GetBoundingBox2D();
}

// ---- Pictures ----

VekDrwImageComputer::Look VekDrwImageComputer::ReadLook() const {
  Look look{0, true, false, dressup_.inheritsSolidColor ? VekPixelImage::kRGB : VekPixelImage::kGrey};
  parameters_->GetRasterMode(&look.viewMode, &look.isLit);
  if (parameters_->GetHiddenLinesMode()) look.viewMode |= kHiddenEdges;
  // Black lines need both a mode that draws only lines and a dress-up that does not take the
  // solid's colours.
  look.isBlack = look.viewMode & kLinesOnly && !dressup_.inheritsSolidColor;
  return look;
}

// What is cut off later is not drawn in the first place: as large as details are, it might be too much.
void VekDrwImageComputer::CutToDetail(VekMathBox2D& seen) const {
  if (!request_.detail || seen.IsEmpty()) return;
  VekMathBox2D detail;
  // The box around the outline, so the corners around a round detail stay in the picture.
  for (const VekMathPoint2D& point : TraceRegion(SeeFrom(request_.plane, request_.detail->region)))
    detail.AddPoint(point);
  // A region without points leaves the picture uncut, whereas a detail that misses the scene is an
  // error.
  if (detail.IsEmpty()) return;
  seen.SetToIntersection(detail);
  if (seen.IsEmpty()) Fail("NoGeometryViewError", "VekMessageForViewUpdate");
}

VekDrwCapturedImage VekDrwImageComputer::Compute() {
  constexpr double kMostBytes = 1 << 28;  // what is made of them takes ten times as much
  if (!viewer_) return {};
  VekDftGenProcessMgrServices::SetNextTask(view_, "PrePro", "Step 2/5", nullptr);
  VekMathBox2D seen = MeasureScene();
  if (request_.detail && request_.detail->isQuick) CutToDetail(seen);  // bodies of others come cut
  if (seen.IsEmpty()) return {};
  // Half the line width in pixels, at least 1, divided by the density: width 5 at density 10 gives
  // 2 / 10 = 0.2 of the plane's units.
  seen.Inflate(std::max(lineWidth_ / 2, 1) / density_);  // outlines reach across the border
  const double width = (seen.GetXMax() - seen.GetXMin()) * density_,
               height = (seen.GetYMax() - seen.GetYMin()) * density_;
  // Three bytes for each pixel: a square of 9459 pixels a side still passes, one of 9460 does not.
  // The check comes before anything is captured, and the negation also catches sizes that are not
  // numbers.
  if (!(width * height * 3 <= kMostBytes))
    Fail(request_.hasShadedBackground ? "ShadedBackgroundViewError" : "RasterViewError",
         "VekMessageForViewUpdate", width, height);
  return Capture(seen, density_, ReadLook());
}

VekDrwCapturedImage VekDrwImageComputer::CaptureSimplifiedImage() {
  constexpr int kUsual = 400, kMost = 4000;
  if (!viewer_) return {};
  VekMathBox2D seen = MeasureScene();
  CutToDetail(seen);
  if (seen.IsEmpty()) return {};
  seen.Inflate(1.01);
  const int asked = Switch::DRW_NUMBER_PIXEL_SIMPLIFIEDVIEW.Integer(kUsual);
  // A value out of range gives the usual 400, not the nearest limit: 5000 becomes 400, not 4000.
  const int pixels = asked >= 1 && asked <= kMost ? asked : kUsual;
  const double longer = std::max(seen.GetXMax() - seen.GetXMin(), seen.GetYMax() - seen.GetYMin());
  // The longer side gets the chosen number of pixels: 400 over 200 units are 2 for each unit.
  return Capture(seen, pixels / longer, {kLinesOnly, false, true, VekPixelImage::kGrey, true});
}

VekDrwCapturedImage VekDrwImageComputer::CaptureBoxImage(const VekMathBox2D& region) {
  constexpr double kUsual = 1000, kOfLargeOnes = 2000;
  if (!viewer_ || region.IsEmpty()) return {};
  const double longer = std::max(region.GetXMax() - region.GetXMin(), region.GetYMax() - region.GetYMin());
  // Up to 1000 units the longer side gets 1000 pixels, so 500 units have density 2. Beyond that it
  // gets 2000, so 4000 units have 0.5 instead of 0.25.
  const double density = kUsual / longer < 1 ? kOfLargeOnes / longer : kUsual / longer;
  return Capture(region, density, {1, false, false, VekPixelImage::kGrey});
}

VekDrwCapturedImage VekDrwImageComputer::Capture(VekMathBox2D seen, double density, const Look& look) {
  const double smallest = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance, view_);
  const double width = seen.GetXMax() - seen.GetXMin(), height = seen.GetYMax() - seen.GetYMin();
  // Too thin a region gives an empty picture instead of an error; the negation also covers sizes
  // that are not numbers.
  if (!(width >= smallest && height >= smallest)) return {};

  // In tiles that the viewer can draw and that memory holds easily.
  int mostColumns = 0, mostRows = 0;
  GetMaxPBufferSize(&mostColumns, &mostRows);
  const double columns = std::max(1.0, std::floor(width * density + 0.5)),
               rows = std::max(1.0, std::floor(height * density + 0.5));
  // The same number of tiles along both sides, from the strictest of three limits. For 6000 by
  // 3000 pixels and a viewer limit of 4096 these are 2, 1 and ceil(sqrt(4.5)) = 3, so there are 9
  // tiles of 2000 by 1000.
  const int tiles = static_cast<int>(std::max({std::ceil(columns / mostColumns), std::ceil(rows / mostRows),
                                               std::ceil(std::sqrt(columns * rows / kMostPixelsOfTile))}));
  const int tileWidth = static_cast<int>(std::ceil(columns / tiles)),
            tileHeight = static_cast<int>(std::ceil(rows / tiles));
  // Rounding tiles up adds pixels: 5001 columns in 2 tiles become 2 * 2501 = 5002. The region
  // grows by the same amount, half on each side, so the density stays exact and the content
  // centred.
  const double moreX = (tiles * tileWidth / density - width) / 2,
               moreY = (tiles * tileHeight / density - height) / 2;
  seen = VekMathBox2D(VekMathPoint2D(seen.GetXMin() - moreX, seen.GetYMin() - moreY),
                      VekMathPoint2D(seen.GetXMax() + moreX, seen.GetYMax() + moreY));

  VekDftGenProcessMgrServices::SetNextTask(view_, "HLR", "Step 3/5", nullptr);
  SetUpViewer(seen, look);
  viewer_->Resize(tileWidth, tileHeight);
  const TileProgress progress(view_, tiles);
  VekCaptureViewer capture(viewer_, 1, TileProgress::Report);
  capture.SetImageFormat(look.format);
  capture.SetMultiThreadMode(tiles > 1);
  capture.SetRough(look.isRough);
  capture.SetCaptureViewerViewport(0, 0, tileWidth, tileHeight);
  const VekPixelImage_var image = capture.GrabTiledViewer(tileWidth * tiles, tileHeight * tiles);
  // The viewer is used again, and SetUpViewer adds the scene for each picture.
  viewer_->RemoveRep(scene_);
  // The corner is that of the widened region, so a pixel column c lies at xMin + c / density in
  // the plane.
  return {image, seen.GetXMin(), seen.GetYMin(), density};
}

void VekDrwImageComputer::SetUpViewer(const VekMathBox2D& seen, const Look& look) {
  constexpr int kThicknessIsInherited = 5017006;
  // Clears what an earlier picture set on the shared scene, such as the black of a simplified
  // image.
  scene_->SetInheritanceMode(0);
  if (look.isBlack) {
    scene_->SetInheritanceMode(VekInheritColor | VekInheritOpacity);
    scene_->SetColorRGBA(0, 0, 0, 255);
  }
  // Lines keep the thickness of their solids only if the dress-up says so and the request is at
  // least 5017006; otherwise the scene imposes lineWidth_ on them.
  if (!dressup_.inheritsSolidThickness || request_.version < kThicknessIsInherited) {
    scene_->SetInheritanceMode(VekInheritThickness);
    scene_->SetFixedThickness(lineWidth_);
  }
  // Without lamps and with full ambient light, colours come out flat, with no shading by the slope
  // of a face.
  if (!look.isLit) {
    viewer_->SetLightSourceReps(nullptr);
    viewer_->SetGlobalAmbientLight(1, 1, 1);
  }
  Vek3DViewpoint* eye = viewer_->GetMain3DViewpoint();
  // The eye looks against the plane's normal, and the plane's second direction points up in the
  // picture.
  eye->SetSightDirection(request_.plane.GetNormal() * -1);
  eye->SetUpDirection(request_.plane.GetSecondDirection());
  viewer_->AddRep(scene_);
  viewer_->SetViewMode(look.viewMode);
  // Comes last, when the directions are set, and frames the widened region rather than the whole
  // scene.
  viewer_->ReframeOn(Vek2DBoundingBoxRender::GetEquivalent3DBoundingSphere(request_.plane, seen));
}
