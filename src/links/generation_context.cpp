/*
 * Builds the context that goes along with requests for a view, and reads single facts back out of
 * it. NewGenContext finds the view for the given object, describes its links, version, scale and
 * drawing, and then adds keywords, the representation policy and the filter names. Facts without a
 * setter of their own travel as keywords in the description, so writer and reader have to agree on
 * the spelling. Most of the describing steps skip what they cannot obtain, and the context simply
 * lacks that fact.
 */
#include "links/generation_context.h"

#include "interfaces/view_feature.h"
#include "interfaces/view_filters.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"
#include "startup/alias.h"
#include "startup/drafting_settings.h"

VekIView_var FindView(VekBaseUnknown* object) {
  if (VekIView_var view = object) return view;
  // An element in a view answers for itself: when it has no view the result is null, and its
  // fathers are not searched.
  if (VekIDftElementInView_var element = object) {
    VekIDftView_var view;
    element->GetView(view.Receive());
    return view;
  }
  VekISpecObject_var father = object;
  // The climb starts at the father, since the object itself was tested above, and ends with null
  // at the top of the tree.
  while (father && (father = father->GetFather()))
    if (VekIView_var view = father) return view;
  return nullptr;
}

bool IsMadeFrom3D(VekIView* view) {
  VekIOwner_var owner = view;
  VekUnicodeString name;
  return owner && SUCCEEDED(owner->GetOwnerName(&name)) &&
         (name == "ViewFromTPSView" || name == "ViewFrom2DLView");
}

namespace {

constexpr char kPolicyKeyword[] = "vekDftGenRepPolicy", kTimeStampAlgorithm[] = "TSAlgoComputation";

void AddKeywordWhen(bool condition, VekDftGenContext& context, const char* keyword) {
  if (condition) context.AddDescription(keyword);
}

bool TellsDetailsApart(int version) {
  // True from 6422014 to 6422999 and again from 6423011 on. Version 6423005 lies in the gap and
  // gives false, although it is higher than 6422500.
  return version >= 6423011 || (version >= 6422014 && version < 6423000);
}

// Some versions of such views leave the keyword out when the view is a detail.
bool CountsAsAnnotationView(VekIView* view, VekIDftGenView* generative, int version) {
  if (!VekDftGenViewLinksToolBox::IsAViewOf(generative, VekIDftGenSelectTPSView::ClassId())) return false;
  // A version of 0, which stands for unknown, also ends here, so such a view gets the keyword
  // without a look at its detail.
  if (!TellsDetailsApart(version)) return true;
  VekIGenerSpec_var spec = view->GetGenerSpec();
  VekISpecObject_var detail = spec ? spec->GetDetail() : VekISpecObject_var();
  // A detail still counts when its Clipping value is not 0; only a detail with 0 goes without the
  // keyword.
  return !detail || VekFields(detail).GetInteger("Clipping") != 0;
}

void DescribeLinks(VekIDftGenView* generative, VekDftGenContext& context, bool withRootOccurrence) {
  VekIDftGenViewLinks_var links;
  if (FAILED(generative->GetViewLinks(links.Receive())) || !links) return;
  VekIUnknownList_var objects;
  if (SUCCEEDED(links->GetPositiveLinks(VekBaseUnknown::ClassId(), objects.Receive())))
    context.SetLinkList(objects);
  VekIPrdObject_var root;
  if (SUCCEEDED(links->GetRootContext(root.Receive()))) context.SetPLMReferenceProduct(root);
  VekIPLMNavOccurrence_var occurrence;
  if (withRootOccurrence && SUCCEEDED(links->GetRootOccurrence(occurrence.Receive())))
    context.SetRootOccurrence(occurrence);
}

void DescribeGenerativeView(VekIView* view, VekIDftGenView* generative, VekDftGenContext& context,
                            bool withRootOccurrence) {
  VekIUnknownList_var views = new VekIUnknownListImpl;
  // Position 0 matters: GetTSAlgoFromGenContext reads the attribute from the first view in this
  // list.
  views->Add(0, generative);
  DescribeLinks(generative, context, withRootOccurrence);
  context.SetViews(views);

  AddKeywordWhen(IsMadeFrom3D(view), context, "ViewFrom3D");
  bool extract = false;
  AddKeywordWhen(SUCCEEDED(VekDftGVSToolbox::GetWeldExtractionContext(view, extract, 1)) && extract, context,
                 "WeldExtraction");
  // Reset so that the answer about welds cannot pass for one about filled faces.
  extract = false;
  AddKeywordWhen(SUCCEEDED(VekDftGVSToolbox::GetFilledFacesExtractionContext(view, extract)) && extract,
                 context, "FilledFacesExtraction");
  // Stays 0 when the view has no version, and CountsAsAnnotationView below relies on that value.
  int version = 0;
  VekIDftGenVersion_var versioned = generative;
  if (versioned && SUCCEEDED(versioned->GetGenVersion(&version))) context.SetCurrentViewVersion(version);
  AddKeywordWhen(CountsAsAnnotationView(view, generative, version), context, "ViewFromTPSView");
  VekFields fields(generative);
  // Set only when the view has the attribute, so that a missing value is not passed on as
  // algorithm 0.
  if (fields.IsSet(kTimeStampAlgorithm)) context.SetTimeStampAlgo(fields.GetInteger(kTimeStampAlgorithm));
  VekIHlrViewLists_var feature = generative;
  AddKeywordWhen(feature && feature->GetConfigUpdate() == 1, context, "NoConfigCIDUpdate");
}

void DescribeView(VekIView* view, VekDftGenContext& context, bool withProperties, bool withRootOccurrence) {
  VekIDftView_var drawn = view;
  // An object without this interface leaves the context undescribed, which NewGenContext does not
  // treat as an error.
  if (!drawn) return;
  const auto spec = VekGetGenerated<VekIDftGenerSpec>(drawn);
  if (withProperties && spec) {
    VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
    if (SUCCEEDED(spec->GetGenerationProperties(properties))) context.SetViewProperties(properties);
  }
  if (const auto generative = VekGetGenerated<VekIDftGenView>(drawn))
    DescribeGenerativeView(view, generative, context, withRootOccurrence);

  VekBaseUnknown_var drawing;
  if (SUCCEEDED(drawn->GetDrawing(VekBaseUnknown::ClassId(), drawing.ReceiveAny())))
    context.SetCurrentDrawing(drawing);
  context.SetCurrentViewScale(VekGetScaleOnPaper(view));
  AddKeywordWhen(VekFields(view).GetInteger("UnfoldedView") != 0, context, "Unfolded");
}

void AddKeywords(VekIStringList* keywords, VekDftGenContext& context) {
  unsigned count = 0;
  if (!keywords || FAILED(keywords->Count(&count))) return;
  for (unsigned i = 0; i < count; ++i) {
    char16_t* text = nullptr;
    if (FAILED(keywords->Item(i, &text))) continue;
    // The text belongs to this function once Item has returned it, and is released at the end of
    // each round.
    std::unique_ptr<char16_t[]> owned(text);
    VekUnicodeString keyword;
    if (!keyword.BuildFromUTF16(text).IsEmpty()) context.AddDescription(keyword);
  }
}

// Translates the setting to the policy number, and the two differ from 3 on: setting 3 gives
// policy 4, and 4 gives 5. Any other value, or no setting, gives 0.
int PolicyOfSettings() {
  switch (ReadDraftingSetting("Drw3DExtractedRepresentations", 0)) {
    case 1:
      return 1;
    case 2:
      return 2;
    case 3:
      return 4;
    case 4:
      return 5;
    default:
      return 0;
  }
}

HRESULT AddFilterNamesToGenContext(VekDftGenContext* context, VekIView* view) {
  if (!context || !view) return E_INVALIDARG;
  const auto filtered = VekGetGenerated<VekIDftInternalGenMultiFilteredView>(view);
  bool hasSome = false;
  VekListValVekUnicodeString names;
  if (!filtered || FAILED(filtered->HasFilterFeatures(&hasSome)) || !hasSome ||
      FAILED(filtered->GetFilterNames(names)))
    return E_FAIL;
  // The result is that of the last name added, and an empty list of names counts as a failure.
  HRESULT rc = E_FAIL;
  for (const VekUnicodeString& name : names) rc = context->AddDescription(name);
  return rc;
}

}  // namespace

HRESULT NewGenContext(VekBaseUnknown* object, VekDftGenContext** out, VekIStringList* keywords,
                      bool withViewProperties, bool withRootOccurrence) {
  if (!out) return E_INVALIDARG;
  VekIView_var view = object ? FindView(object) : VekIView_var();
  // An object that leads to no view is an error, while no object at all is allowed and gives a
  // context without a description of a view.
  if (object && !view) return E_FAIL;
  VekDftGenContext_var context = new VekDftGenContext;
  if (view) DescribeView(view, *context, withViewProperties, withRootOccurrence);
  AddKeywords(keywords, *context);
  // Works without a view too: the policy then comes from the settings, so a context made here is
  // given a policy in either case.
  AddRepPolicyToGenContext(context, view);
  // Fails for a view without filters and when there is no view. Neither stops the context from
  // being handed out.
  AddFilterNamesToGenContext(context, view);
  return context.GiveTo(out);
}

HRESULT AddRepPolicyToGenContext(VekDftGenContext* context, VekIView* view,
                                 const vekDftGenRepPolicy* otherwise) {
  if (!context) return E_INVALIDARG;
  int policy = 0;
  VekIGenerSpec_var spec = view ? view->GetGenerSpec() : VekIGenerSpec_var();
  // The view's own mode goes first, then the caller's value, and the settings last. The settings
  // are read only when the other two are missing.
  if (!spec || FAILED(spec->GetScan3DRepsMode(&policy))) policy = otherwise ? *otherwise : PolicyOfSettings();
  // Keyword and number form one string, for example "vekDftGenRepPolicy4", which
  // GetRepPolicyFromGenContext takes apart again.
  return context->AddDescription(kPolicyKeyword + VekUnicodeString().BuildFromNum(policy).ToStdString());
}

HRESULT GetRepPolicyFromGenContext(const VekDftGenContext* context, vekDftGenRepPolicy& policy) {
  policy = vekDftGenRepPolicy(2);
  if (!context) return E_INVALIDARG;
  VekIStringList_var keywords;
  unsigned count = 0;
  if (FAILED(context->GetDescription(keywords.Receive())) || !keywords || FAILED(keywords->Count(&count)))
    return E_FAIL;
  for (unsigned i = 0; i < count; ++i) {
    char16_t* text = nullptr;
    if (FAILED(keywords->Item(i, &text))) continue;
    std::unique_ptr<char16_t[]> owned(text);
    VekUnicodeString number;
    number.BuildFromUTF16(text);
    int found = 0;
    // Removing the keyword from "vekDftGenRepPolicy4" leaves "4", which becomes policy 4. Texts
    // without the keyword, or without a number after it, are passed over, and the first match
    // decides.
    if (!number.RemoveSubString(kPolicyKeyword) || number.ConvertToNum(found) != 1) continue;
    policy = vekDftGenRepPolicy(found);
    return S_OK;
  }
  return E_FAIL;
}

HRESULT GetTSAlgoFromGenContext(const VekDftGenContext* context, int& algorithm) {
  algorithm = 0;
  if (!context) return E_INVALIDARG;
  VekIUnknownList_var views;
  // The value stored in the context serves only when the views cannot be had. Otherwise the first
  // view decides, and a view without the attribute is a failure.
  if (FAILED(context->GetViews(VekISpecAttrAccess::ClassId(), views.Receive())))
    return context->GetTimeStampAlgo(algorithm);
  VekBaseUnknown_var view;
  views->Item(0, view.Receive());
  VekFields fields(view);
  if (!fields.IsSet(kTimeStampAlgorithm)) return E_FAIL;
  algorithm = fields.GetInteger(kTimeStampAlgorithm);
  return S_OK;
}

VekUnicodeString GetNodeName(const VekBaseUnknown_var& node) {
  VekIDftLinkableObject_var link = node;
  if (!link) return "";
  VekUnicodeString name;
  if (VekINavigateObject_var representation = link->GetRepInstance(0))
    if (std::unique_ptr<VekListValVekUnicodeString> names(representation->GetIdentificators());
        names && names->Size())
      name = (*names)[1];
  VekListValVekIPrdObject_var path;
  if (FAILED(link->GetPathOfInstances(path))) return name;
  for (int i = 1; i <= path.Size(); ++i) {
    // For a representation "Shape" below the instances "Root" and "Part" this builds "Shape --
    // Root\Part". With an empty path the name stands alone.
    name.Append(i == 1 ? " -- " : "\\").Append(GetAliasOf(path[i]));
  }
  return name;
}
