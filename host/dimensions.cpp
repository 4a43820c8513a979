#include "host/dimensions.h"

#include <set>

#include "dimensions/generation_record.h"
#include "host/marks.h"
#include "host/refusal.h"
#include "host/view_places.h"
#include "platform/annotation/constraints.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/dimensions_scripting.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/part/features.h"
#include "platform/products/occurrences.h"

// Each part is looked at once, wherever it stands.
static bool HasSizes(const VekIPLMNavOccurrence_var& product, std::set<const void*>& met) {
  VekIPLMNavReference_var reference;
  product->GetRelatedReference(reference.Receive());
  if (!reference || !met.insert(reference->GetImpl(0)).second) return false;
  VekListValVekBaseUnknown_var representations, products;
  product->ListRepOccurrences(representations);
  product->ListChildren(products);
  for (const VekIPLMNavRepOccurrence_var representation : representations) {
    const VekIContainerOfDocument_var document =
        VekBaseUnknown_var(VekDftRepManagementToolbox::GetDocument(representation));
    const VekIPrtContainer_var part = document ? document->GetSpecContainer() : VekIContainer_var();
    VekListValVekISpecObject_var constraints;
    if (part) VekIDescendants_var(part->GetPart())->GetAllChildren(VekIDimCst::ClassName(), constraints);
    if (constraints.Size()) return true;
  }
  for (const VekIPLMNavOccurrence_var child : products)
    if (HasSizes(child, met)) return true;
  return false;
}

void CheckHasSizes(Drawing& drawing) {
  VekIPLMNavOccurrence_var root;
  VekIDftGenRootOccurrenceMgt_var(drawing.GetModel())->GetRootOccurrence(root.Receive());
  std::set<const void*> met;
  if (!HasSizes(root, met))
    throw Refusal("The model has no sizes of its own, as parts from STEP files: leave --dimensions out.");
}

// Those that the designer gave show with the sizes, which a sheet does only when it is told to.
static void ShowTolerances(const VekISheet_var& sheet) {
  const VekISpecObject_var feature = sheet;
  VekIDrwGenDim_var options;
  if (FAILED(VekGenDimEarlyServices::CreateGenDim(feature->GetFeatContainer(), VekIDrwGenDim::ClassId(),
                                                  options.ReceiveAny())))
    return;
  for (int option = VekGenDimWires; option <= VekGenDimAssembly; ++option)
    options->SetRootAttribute(option, 1);
  VekIGenerativeSheet_var(sheet)->SetGenDim(options);
}

// ---- Those of a sheet ----

static void ShowHiddenLines(DrawnView& view, bool isShown) {
  VekGetGenerated<VekIDftGenView>(view.view)->SetHiddenLinesMode(isShown);
  view.Compute();
}

static bool IsCut(const DrawnView& view) {
  const VekIGenerSpec_var parameters = view.view;
  return parameters->GetSection() || parameters->GetBreakout();
}

// The isometric view shows slanted ones in full length, too, but nobody looks for sizes there.
static void GenerateDimensions(Drawing& drawing) {
  const VekFields isometric(drawing.GetMainView(kIsometricPlace).view);
  isometric.SetBoolean("Locked", true);
  VekIGenDimSheet_var(drawing.GetSheet())->GenerateDimensions();
  isometric.SetBoolean("Locked", false);
}

// Those that cut views lack, when this one shows them with its hidden lines.
static void MoveDimensionsTo(DrawnView& to, Drawing& drawing) {
  const VekIView_var view = to.view;
  const int count = view->GetDimensions().Size();
  bool hadHiddenLines = false;
  VekGetGenerated<VekIDftGenView>(to.view)->GetHiddenLinesMode(&hadHiddenLines);
  if (!hadHiddenLines) ShowHiddenLines(to, true);
  GenerateDimensions(drawing);
  if (!hadHiddenLines && view->GetDimensions().Size() == count) ShowHiddenLines(to, false);
}

// Sizes may end at edges that their view hides: it shows them then. A cut may have taken them away: these
// look for another view that shows them.
static void ShowMeasuredEdges(Drawing& drawing) {
  for (DrawnView& view : drawing.GetViews())
    if (!IsCut(view) && VekHasDimensionsOfUnseenEdges(VekIView_var(view.view))) ShowHiddenLines(view, true);
  for (const DrawnView& cut : drawing.GetViews())
    for (const SheetPlace place : {kFrontPlace, kTopPlace, kLeftPlace}) {
      DrawnView& other = drawing.GetMainView(place);
      if (IsCut(cut) && !IsCut(other) && VekHasDimensionsOfUnseenEdges(VekIView_var(cut.view)))
        MoveDimensionsTo(other, drawing);
    }
}

void AddDimensions(Drawing& drawing, ViewPlaces& places) {
  ShowTolerances(drawing.GetSheet());
  GenerateDimensions(drawing);
  ShowMeasuredEdges(drawing);
  places.MakeRoomForDimensions();
  VekListValVekIView_var marked;
  for (const DrawnView& view : drawing.GetViews())
    if (const VekIView_var drawn = view.view; drawn->GetCallouts().Size()) marked.Append(drawn);
  if (!marked.Size()) return;
  // They go around the letters of marks, farther out than before.
  PlaceLetters(drawing.GetSheet());
  for (const VekIView_var& view : marked) VekLayOutDimensions(view);
  places.MakeRoomForDimensions();
}
