/*
 * Turns the notes of a part into generation requests for a view. SetPart stores the part, and
 * GetGenRequest then works in stages: it looks at the mode of the context, asks AreWanted whether
 * the style and the kind of view allow such areas, and collects the notes through ListNotes. Each
 * stage can end the call before anything is allocated. A separate class supplies the fixed name
 * under which the style values for these areas are kept.
 */
#include "view_spec/technological_areas.h"

#include <unordered_set>

#include "platform/drafting/annotation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/runtime/errors.h"
#include "platform/styles/style_services.h"

// Which values of the view's style are meant for such areas.
class VekEDftGenHatchAreaParamAccess : public VekDftGenGVSAccessAdpt {
  VEK_COMPONENT(VekEDftGenHatchAreaParamAccess, VekDftGenGVSAccessAdpt)
 public:
  HRESULT GetGPSName(VekUnicodeString* name) override {
    if (!name) return E_UNEXPECTED;
    *name = "FunctionalTolerancingAndAnnotation.NoteObjectAttribute.TechnologicalAreaGeneration";
    return S_OK;
  }
};
VEK_EXTENSION(VekEDftGenHatchAreaParamAccess, VekDataExtension, "VekEDftGenHatchAreaReq")
VEK_ANSWERS(VekEDftGenHatchAreaParamAccess, VekIDftGenParamAccess)

VEK_EXTENSION(VekEDftGenHatchAreaReq, VekStandalone, VekNull)
VEK_ANSWERS(VekEDftGenHatchAreaReq, VekIDftGenRequest)
VEK_ANSWERS(VekEDftGenHatchAreaReq, VekIDftPublicGenRequest)

HRESULT VekEDftGenHatchAreaReq::SetPart(VekBaseUnknown* part) {
  // A refusal leaves an earlier part_ in place. A null part fails the same test as an object of
  // another type.
  const VekISpecObject_var feature = part;
  if (!feature || !feature->IsSubTypeOf("MechanicalPart")) return E_FAIL;
  part_ = feature;
  return S_OK;
}

// Cut faces alone show no areas of other faces.
static bool ShowsCutsOnly(const VekIView_var& view) {
  // Without a view, parameters or a section the answer is false, so a missing piece does not
  // suppress the areas.
  const VekIGenerSpec_var parameters = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  const VekISection_var section = parameters ? parameters->GetSection() : VekISpecObject_var();
  constexpr int kCut = 1;
  return section && section->GetType() == kCut;
}

// The order of the tests matters: each one makes sure of what the next one uses, so views is read
// only after GetViews has succeeded. Any failure counts as not wanted. The first view of the
// context, at index 0, decides whether a style is used at all, and only the exact text "Yes"
// switches the areas on.
static bool AreWanted(const VekDftGenContext& context) {
  VekIUnknownList_var views;
  VekIDftGenView_var generative;
  VekIDftGenParamAccess_var style;
  VekIView_var view;
  VekUnicodeString mode;
  bool usesStyle = false;
  context.GetView(VekIView::ClassId(), view.ReceiveAny());
  return SUCCEEDED(context.GetViews(VekIDftGenView::ClassId(), views.Receive())) &&
         SUCCEEDED(views->Item(0, VekIDftGenView::ClassId(), generative.ReceiveAny())) &&
         SUCCEEDED(VekDftGVSToolbox::GetUseGVSSetting(generative, usesStyle)) && usesStyle &&
         SUCCEEDED(context.GetGenParamAccess(style.Receive())) && style &&
         SUCCEEDED(style->GetAttribute("TechnologicalAreaGenerationMode", mode)) && mode == "Yes" &&
         !ShowsCutsOnly(view);
}

// A note may belong to several sets.
static HRESULT ListNotes(const VekISpecObject_var& part, std::vector<VekISpecObject_var>& notes) {
  const VekIDescendants_var tree = part;
  VekListValVekISpecObject_var sets;
  // Holds the implementation of each note already taken, as one note can be reached through
  // different interface pointers. Sets with notes 1, 2 and 2, 3 give 1, 2, 3, in the order of the
  // first meeting.
  std::unordered_set<const void*> met;
  if (!VekAssert(tree)) return E_UNEXPECTED;
  tree->GetAllChildren(VekITPSSet::ClassName(), sets);
  for (const VekIDescendants_var set : sets) {
    VekListValVekISpecObject_var inSet;
    if (!VekAssert(set)) return E_UNEXPECTED;
    set->GetAllChildren(VekITPSNoa::ClassName(), inSet);
    for (const VekISpecObject_var& note : inSet)
      if (met.insert(note->GetImpl(0)).second) notes.push_back(note);
  }
  return S_OK;
}

HRESULT VekEDftGenHatchAreaReq::GetGenRequest(VekDftGenContext* context,
                                              VekDftGenRequestWithMatrix** requests, int* count) {
  if (!VekAssert(part_)) return E_UNEXPECTED;
  if (!context || !requests || !count) return E_FAIL;
  int mode = 0;
  // A mode other than 0 leaves with the successful rc, before count or requests is touched.
  if (HRESULT rc = context->GetRepresentationMode(mode); FAILED(rc) || mode != 0) return rc;
  if (!AreWanted(*context)) return E_FAIL;
  std::vector<VekISpecObject_var> notes;
  if (HRESULT rc = ListNotes(part_, notes); FAILED(rc)) return rc;
  *count = static_cast<int>(notes.size());
  // count is already 0 here, while requests has not been written, so there is no array to release.
  if (notes.empty()) return E_FAIL;
  const VekMathTransformation identity;
  *requests = new VekDftGenRequestWithMatrix[notes.size()];
  // A note that does not answer the request interface keeps its place without a request, so count
  // is the number of notes. This class keeps no pointer to the array.
  for (std::size_t i = 0; i < notes.size(); ++i) {
    if (VekIDftGenRequest_var request = notes[i]) (*requests)[i].SetGenRequest(request);
    (*requests)[i].SetTransfo(&identity);
  }
  return S_OK;
}
