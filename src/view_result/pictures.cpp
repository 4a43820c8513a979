/*
 * Turns the bodies fetched for a view into raster pictures and keeps them in the view, either as
 * the whole result or as a shaded background behind its lines. PictureDensity settles how many
 * pixels a millimetre gets, CapturePicture paints each solid through a Painter and hands it to an
 * image computer, and KeepPicture stores what comes out. Printing repeats the capture at a finer
 * density and cuts the result as the view is cut, without storing it. The simplified path skips
 * the bodies and captures a preview that the view links supply. Reading the view, fetching and
 * cutting the bodies must come before a capture.
 */
#include "view_result/pictures.h"

#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "links/generation_context.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/geometry/topology.h"
#include "platform/material/material.h"
#include "platform/polyhedral/body.h"
#include "platform/styles/styles.h"
#include "platform/visualisation/objects.h"
#include "startup/view_errors.h"
#include "view_feature/properties_from_3d.h"
#include "view_result/broken_view.h"
#include "view_spec/drafting_material.h"

// ---- How fine ----

// Of a line of usual width: it is to be seen in the picture.
static double GetLineThickness(const VekIView_var& view) {
  constexpr int kUsualLine = 2;
  constexpr double kOtherwise = 0.35;
  // Without a standard the thickness stays 0 and kOtherwise applies; a standard that lacks the
  // entry falls back to the platform's own table. The result is above 0, so callers may divide by
  // it.
  const VekIDftElementWithStandard_var styled = view;
  const VekIDftStandard_var standard = styled ? styled->GetStandard() : VekIDftStandard_var();
  double thickness = 0;
  if (standard && FAILED(standard->GetDouble("LineThickness.mm", kUsualLine, thickness)))
    thickness = VekGetMMThickness(kUsualLine);
  return thickness > 0 ? thickness : kOtherwise;
}

static constexpr double kPixelsAcrossLine = 2;  // usually

PictureDensity::PictureDensity(const VekIView_var& view) {
  constexpr double kInch = 25.4;
  constexpr double kLevels[] = {0.25, 1, 4};
  int screenLevel = 1, printLevel = 1;  // of a view that says nothing
  double screenDpi = 0, printDpi = 0;
  if (const VekIGenerSpec_var parameters = view)
    parameters->GetRasterResolutionModes(&screenLevel, &printLevel, &screenDpi, &printDpi);
  const double scale = VekGetScaleOnPaper(view);
  // Gives a line of usual width two pixels. At scale 0.5 and 0.35 mm this is 0.5 * 2 / 0.35, about
  // 2.86 pixels a millimetre of the model.
  usual_ = scale * kPixelsAcrossLine / GetLineThickness(view);
  auto atLevel = [&](int level, double dpi) {
    // Levels 0 to 2 are factors of the usual density: 2.86 becomes 0.71, 2.86 or 11.4. From level
    // 3 on the view's own dpi counts: 300 dpi at scale 0.5 gives 0.5 * 300 / 25.4, about 5.9.
    return level < 3 ? usual_ * kLevels[level] : scale * dpi / kInch;
  };
  screen = atLevel(screenLevel, screenDpi);
  print = atLevel(printLevel, printDpi);
}

// Grows in step with the density: the usual one gives 2 pixels, four times that gives 8. A quarter
// gives 0.5, which becomes 1, since a line needs at least one pixel.
int PictureDensity::GetLineWidth(double density) const {
  constexpr double kWidest = 100;
  return static_cast<int>(std::clamp(std::round(kPixelsAcrossLine * density / usual_), 1.0, kWidest));
}

// ---- Bodies in their colours ----

namespace {

// Gives each body a representation in the right colours and owns it. Results are kept by body and
// by the looks painted into it, so the same cut body in two places with different looks is painted
// twice.
class Painter {
 public:
  using Looks = VekVisPropertiesValues;

  // `ofCuts`: of the faces that operators cut; none: they look like their body.
  explicit Painter(std::optional<Looks> ofCuts) : ofCuts_(std::move(ofCuts)) {}
  // Lives as long as the painter. A body that stands in many places is painted once. `ofPlace` goes over all
  // of it, unless a cut is to stand out: then it is taken, and painted around that.
  Vek3DRep* Paint(const VekDrwSolStruct& solid, Looks& ofPlace) {
    // The exact body goes first; the polyhedral one serves when there is no exact one.
    VekPolyBody* mesh = !solid.Body && solid.PolyBody ? solid.PolyBody->GetPolyBody() : nullptr;
    const void* body = mesh;
    if (!mesh) body = solid.Body.Get();
    if (!body) return nullptr;
    // A body is cut when a journal came with it and it is no longer the body that was retrieved.
    // Taking the looks out of ofPlace leaves the caller's copy empty, so that they cannot cover
    // the colour of the cut faces when the representation is added.
    const bool isCut = !mesh && solid.JournalList && solid.Body != solid.RetrievedBody;
    const Looks around = isCut && ofCuts_ ? std::exchange(ofPlace, {}) : Looks();
    // A failed painting is kept too, as null, and is not tried again for the same key.
    const auto [known, isNew] = painted_.try_emplace({body, around.ToText()});
    if (isNew)
      known->second.Reset(mesh ? VekPolyBodyRepExporter::Export(mesh, Vek4x4Matrix())
                               : PaintBody(solid, around));
    return dynamic_cast<Vek3DRep*>(known->second.Get());
  }

 private:
  Vek3DRep* PaintBody(const VekDrwSolStruct& solid, const Looks& around) {
    VekI3DGeoVisu_var visualisation = solid.Body;
    auto* shown = visualisation ? dynamic_cast<Vek3DRep*>(visualisation->GetRep()) : nullptr;
    if (!shown) return nullptr;
    std::map<unsigned, VekFace*> faces;
    VekListPtrVekFace all;
    solid.Body->GetCells(2, all);
    // The representation knows its faces by persistent tag alone, so this map leads from a tag
    // back to the topological face.
    for (VekFace* face : all) faces[face->GetPersistentTag()] = face;

    return VekShowInColors(*shown, [&](unsigned tag, Looks& looks) {
      const auto face = faces.find(tag);
      VekCell* origin = face != faces.end() ? FindOrigin(solid, face->second) : nullptr;
      // A face that stems from the part has its own looks joined with those Paint took from the
      // place. A face made by the cut, or one whose tag is unknown, gets the colour of cuts or
      // else the usual looks of the part.
      if (origin)
        looks = ReadLooks(origin, solid.RetrievedBody) + around;
      else
        looks = ofCuts_ ? *ofCuts_ : FindUsualLooks(solid.RetrievedBody);
      return true;
    });
  }

  // Without a colour for a face that nobody knows.
  static Looks ReadLooks(VekCell* face, VekBody* body) {
    Looks looks;
    ReadPropertiesIn3D(face, body, VekPropertyColor, looks);
    ReadPropertiesIn3D(face, body, VekPropertyOpacity, looks);
    return looks;
  }

  // Those of most faces: what the body is inside has none of its own.
  const Looks& FindUsualLooks(VekBody* body) {
    const auto [known, isNew] = usualLooks_.try_emplace(body);
    if (!isNew) return known->second;
    std::map<std::string, int> counts;
    int most = 0;
    VekListPtrVekFace faces;
    body->GetCells(2, faces);
    for (VekFace* face : faces) {
      const Looks looks = ReadLooks(face, body);
      const int count = ++counts[looks.ToText()];
      // Strictly more is needed to take the lead, so on a tie the looks that reached the count
      // first stay. For red, blue, blue, red the answer is blue. A body without faces yields empty
      // looks.
      if (count > most) known->second = looks;
      most = std::max(most, count);
    }
    return known->second;
  }

  // The face of the part that a cut left this one of; null for a cut face.
  static VekCell* FindOrigin(const VekDrwSolStruct& solid, VekFace* face) {
    // In an uncut body each face is its own origin.
    if (!solid.JournalList || solid.Body == solid.RetrievedBody) return face;
    VekListPtrVekGeometry ancestors;
    // The ancestors may also hold geometry of the cutting tool, hence the test that the face
    // belongs to the retrieved body.
    solid.JournalList->FindFirsts(face, ancestors);
    for (VekGeometry* ancestor : ancestors)
      if (VekFace_var origin = ancestor; origin && solid.RetrievedBody->BelongsTo(origin)) return origin;
    return nullptr;
  }

  const std::optional<Looks> ofCuts_;
  std::map<std::pair<const void*, std::string>, OwnedRep> painted_;
  std::map<VekBody*, Looks> usualLooks_;
};

// Only shaded backgrounds have one: pictures alone show nothing cut.
std::optional<VekVisPropertiesValues> FindLooksOfCuts(VekIGenerSpec& parameters) {
  bool isInherited = false;
  int red = 0, green = 0, blue = 0;
  // An inherited colour means that cut faces do not stand out, the same as when none can be read.
  if (FAILED(parameters.GetBckColorPropertyForOp(&isInherited, &red, &green, &blue)) || isInherited)
    return std::nullopt;
  VekVisPropertiesValues looks;
  looks.SetColor(red, green, blue);
  return looks;
}

// What a place says is stronger than what its part does.
VekVisPropertiesValues GetLooks(const VekDrwSolStruct& solid) {
  using Values = VekVisPropertiesValues;
  return solid.VisualProperties.value_or(Values()) + solid.SecondVisualProperties.value_or(Values());
}

// Of the body, or of the part that it belongs to.
void SetMaterial(VekDrwImageComputer& computer, const VekDocumentInstance& instance,
                 const VekDrwSolStruct& solid) {
  const VekIDftLinkableObject_var object = instance.GetDftLinkableObject();
  const VekI3DGeoVisu_var material =
      object ? FindAppliedMaterial(*object, solid.RetrievedBody) : VekIMatNewMaterialInstance_var();
  const auto* shown = material ? dynamic_cast<Vek3DBagRep*>(material->GetRep()) : nullptr;
  // Called with nulls when there is no material, so that the context set for the solid before does
  // not stay in force.
  computer.SetBodyContext(shown ? shown->GetGraphicMaterial() : nullptr,
                          shown ? shown->GetMaterialApplication() : nullptr);
}

}  // namespace

// ---- The picture ----

VekDrwCapturedImage CapturePicture(const ViewRun& run, double density) {
  // Declared before the computer and so destroyed after it: the representations handed over below
  // belong to the painter.
  Painter painter(FindLooksOfCuts(*run.parameters));
  const VekHandle<VekDrwImageComputer> computer = new VekDrwImageComputer;
  const int lineWidth = PictureDensity(run.view).GetLineWidth(density);
  if (FAILED(computer->Init(run.view, run.request, density, lineWidth))) return {};
  bool isEmpty = true;
  for (const auto& instance : run.instances)
    for (const auto& solid : instance->GetSolids()) {
      if (!solid || !solid->State || solid->Flags & VekDrwSolStruct::kNotDrawn) continue;
      // Such solids are left out of a background, but a view that is a picture still shows them.
      if (!run.isPicture && solid->Flags & VekDrwSolStruct::kUnshaded) continue;
      // Made anew for each solid, because Paint may empty it.
      VekVisPropertiesValues looks = GetLooks(*solid);
      Vek3DRep* rep = painter.Paint(*solid, looks);
      // Solids without a paintable body may still bring a representation of their own.
      if (!rep) rep = dynamic_cast<Vek3DRep*>(solid->Rep.Get());
      SetMaterial(*computer, *instance, *solid);
      // Just S_OK counts as something drawn; other success codes leave the picture empty.
      if (rep && computer->AddRep(rep, instance->GetPlacementOf(*solid), &looks) == S_OK) isEmpty = false;
    }
  const bool standsAlone = run.isPicture;  // else its lines may show what no picture can
  return isEmpty && !standsAlone ? VekDrwCapturedImage() : computer->Compute();
}

// Applies the detail first and the breaks second, to each piece by itself. A whole picture with
// one break that leaves two parts gives two pictures.
static std::vector<VekDrwCapturedImage> CutAsInView(const ViewRun& run, const VekDrwCapturedImage& whole) {
  std::vector<VekDrwCapturedImage> pieces{whole};
  if (run.request.detail)
    pieces = CutPicture(whole, LineCutter({run.request.detail->region}, run.request.plane));
  if (!run.request.breaks) return pieces;
  std::vector<VekDrwCapturedImage> moved;
  for (const VekDrwCapturedImage& piece : pieces)
    for (const VekDrwCapturedImage& part :
         VekDrwBrokenViewProcessor(run.view, *run.feature, run.request).Break(piece))
      moved.push_back(part);
  return moved;
}

// An object whose mode cannot be read counts as shown.
static bool IsHidden(const VekBaseUnknown_var& object) {
  int mode = 0;
  return SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(object, mode)) && mode == 1;
}

std::vector<VekDrwCapturedImage> CapturePicturesForPrint(const VekISpecObject_var& feature) {
  ViewRun run(feature);
  if (!run.CanStart()) return {};
  const VekListValVekBaseUnknown_var kept = run.feature->GetImageList();
  // One hidden picture is enough to give up: a new capture would bring it back.
  if (!kept.Size() || std::any_of(kept.begin(), kept.end(), IsHidden)) return {};
  const PictureDensity density(run.view);
  bool isSimplified = false;
  if (VekIDftGenViewSimplifiedUpdate_var delayed = feature) delayed->IsASimplifiedView(&isSimplified);
  // A print density equal to that of the screen gains nothing, and a view that is simplified or
  // out of date does not show what its bodies would give now.
  if (density.print <= density.screen || isSimplified || !run.feature->IsHlrViewUpToDate()) return {};
  try {
    ReadView(run);
    if (!FetchBodies(run)) return {};
    if (run.request.CutsBodies()) CutBodies(run);
    const VekDrwCapturedImage whole = CapturePicture(run, density.print);
    if (!whole.image) return {};
    std::vector<VekDrwCapturedImage> pieces = CutAsInView(run, whole);
    if (static_cast<int>(pieces.size()) != kept.Size()) pieces.clear();  // the user deleted some
    return pieces;
  } catch (const VekErrorPtr<VekError>&) {
    return {};  // too large, for instance
  }
}

// Throws when there is no image, no factory, or the view does not take the picture, so a normal
// return means that it is stored.
static void KeepPicture(const ViewRun& run, const VekDrwCapturedImage& picture) {
  const VekIDrwHLREltFactory_var factory = VekBaseUnknown_var(run.feature.Get());
  if (picture.image && factory &&
      factory->CreatePictureInView(picture.image, picture.x, picture.y, picture.density))
    return;
  auto* error = new VekDrwViewError(VekBaseUnknown_var(run.view), "RasterBuildImageViewError");
  error->SetMoreInfo("What it shows is too small, or has no surfaces.");
  VekThrow(error);
}

void DrawPicture(ViewRun& run) {
  try {
    const VekDrwCapturedImage picture = CapturePicture(run, PictureDensity(run.view).screen);
    // A view that is a picture goes in even without an image, so that KeepPicture raises the
    // error. A background without one is skipped silently.
    if (picture.image || run.isPicture) KeepPicture(run, picture);
  } catch (const VekErrorPtr<VekError>& error) {
    if (run.isPicture) throw;
    // The lines are worth more than what stands behind them.
    VekListValVekUnicodeString reasons;
    reasons.Append(error->GetNLSMessage());
    WarnOf(reasons, "ShadedBackgroundWarning", run.feature);
  }
}

static VekDrwCapturedImage CaptureSimplified(const ViewRun& run, Vek3DRep& preview) {
  const VekHandle<VekDrwImageComputer> computer = new VekDrwImageComputer;
  // One pixel a millimetre of the model, whatever the style of the view asks for.
  if (FAILED(computer->Init(run.view, run.request, 1))) return {};
  computer->AddRep(&preview, VekMathTransformation(), nullptr);
  return computer->CaptureSimplifiedImage();
}

void DrawSimplifiedPicture(ViewRun& run) {
  run.request = ReadViewRequest(run.view);
  VekIDftGenViewLinks_var links;
  run.feature->GetViewLinks(links.Receive());
  const VekIDftGenViewLinksAnalyzer_var analyzer = links;
  if (!analyzer || FAILED(NewGenContext(run.view, run.context.Receive()))) return;
  run.context->AddDescription("SimplifiedContext");
  // Pairs InitUse with EndUse on each way out, also when KeepPicture throws.
  struct Use {
    VekIDftGenViewLinksAnalyzer& analyzer;
    VekDftGenContext* context;
    Use(VekIDftGenViewLinksAnalyzer& analyzer, VekDftGenContext* context)
        : analyzer(analyzer), context(context) {
      analyzer.InitUse(context);
    }
    ~Use() { analyzer.EndUse(context); }
  } use(*analyzer, run.context);
  Vek3DRep* preview = nullptr;
  int state = 0;
  VekDrwCapturedImage picture;
  if (SUCCEEDED(analyzer->GetPrevisualisationRep(run.context, &preview, state)) && preview) {
    // The preview belongs to the analyzer, so it is captured before it is released.
    picture = CaptureSimplified(run, *preview);
    analyzer->ReleasePrevisualisationRep(run.context);
  }
  VekMathBox* box = nullptr;
  // The box is the caller's to delete. The view gets two copies, one for each setter, before that
  // happens.
  if (SUCCEEDED(analyzer->GetBoundingBox(run.context, &box)) && box) {
    run.feature->SetBox3DResult(new VekDraftingBox3D(*box));
    run.feature->SetBox3D(new VekDraftingBox3D(*box));
  }
  delete box;
  KeepPicture(run, picture);
  // These work on the picture in the view, so they follow KeepPicture, which throws when there is
  // none.
  if (run.request.detail) CutQuickDetail(run, run.view);
  if (run.request.breaks) VekDrwBrokenViewProcessor(run.view, *run.feature, run.request).Process();
  // Sends PostProcess down its branch for pictures, which does not touch the lists of lines.
  run.isPicture = true;
  PostProcess(run);
}
