// What scripts learn of a view, and what it is made from: style, operators, reference view and links.
#include <string>

#include "interfaces/operator_place.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/drafting_keys.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/part/features.h"
#include "platform/products/occurrences.h"
#include "scripting/gen_view.h"
#include "scripting/script_arguments.h"
#include "scripting/scripted_object.h"
#include "startup/switches.h"

static constexpr char kUsualStyle[] = "DefaultGenerativeStyle.xml";

static VARIANT_BOOL AsScriptBoolean(bool value) {
  return value ? VARIANT_TRUE : VARIANT_FALSE;
}

// ---- Style and operators ----

HRESULT VekDrwGenViewExt::GetStyleName(BSTR* name) {
  return Ask<VekIDftGenerSpec>(26, [&](VekIDftGenerSpec& view) {
    VekUnicodeString text = kUsualStyle;
    if (!name) return E_INVALIDARG;
    if (!VekDemand(SUCCEEDED(view.GetGPSName(&text)), kNoStyle)) return E_FAIL;
    text.ConvertToBSTR(name);
    return S_OK;
  });
}
HRESULT VekDrwGenViewExt::SetStyleName(const char16_t* name) {
  return Ask<VekIDftGenerSpec>(27, [&](VekIDftGenerSpec& view) {
    const auto text = ReadStyleName(name);
    if (!text) return E_INVALIDARG;
    const HRESULT rc = view.SetGPSName(&*text);
    VekDemand(SUCCEEDED(rc), kNoSuchStyle);
    return rc;
  });
}
HRESULT VekDrwGenViewExt::RemoveStyle() {
  return Ask<VekIDftGenerSpec>(28, [](VekIDftGenerSpec& view) { return view.RemoveGVS(); });
}

HRESULT VekDrwGenViewExt::GetBrokenLineCount(int& count) {
  count = 0;
  return Ask<VekIDftGenerSpec>(29, [&](VekIDftGenerSpec& view) { return view.GetNbBrokenLines(&count); });
}
HRESULT VekDrwGenViewExt::GetBreakoutCount(int& count) {
  count = 0;
  return Ask<VekIDftGenerSpec>(30, [&](VekIDftGenerSpec& view) { return view.GetNbBreakouts(&count); });
}
HRESULT VekDrwGenViewExt::IsClipping(VARIANT_BOOL& clipping) {
  clipping = VARIANT_FALSE;
  return Ask<VekIDftGenerSpec>(31, [&](VekIDftGenerSpec& view) {
    const HRESULT rc = view.IsDetailClipped();
    clipping = AsScriptBoolean(rc == S_OK);
    return SUCCEEDED(rc) ? S_OK : E_FAIL;
  });
}
HRESULT VekDrwGenViewExt::HasBox3D(VARIANT_BOOL& has) {
  has = VARIANT_FALSE;
  return Ask<VekIDftGenView>(32, [&](VekIDftGenView& view) {
    bool found = false;
    view.HasBox3D(&found);
    has = AsScriptBoolean(found);
    return S_OK;
  });
}

HRESULT VekDrwGenViewExt::GetReferenceView(VekIADrawingView** view) {
  return Report(17, [&] {
    if (!view) return E_INVALIDARG;
    *view = nullptr;
    const VekIGenerSpec_var parameters = VekGetGenerated<VekIGenerSpec>(VekIDftView_var(this));
    if (!parameters) return E_FAIL;
    for (const VekISpecObject_var& viewOperator :
         {parameters->GetDetail(), parameters->GetSection(), parameters->GetProjection()})
      if (viewOperator)
        return FAILED(VekIADrawingView_var(FindCalloutView(viewOperator)).GiveTo(view)) ? E_FAIL : S_OK;
    VekExplainRefusal("the view was taken from no other one");
    return E_FAIL;
  });
}

// ---- Axis system ----

static VekBaseUnknown_var GetObject(VekIABase* scripted) {
  const VekIBaseAccess_var access = scripted;
  VekBaseUnknown_var object;
  if (!access || FAILED(access->GetObject(object.Receive()))) object = scripted;
  return object;
}

HRESULT VekDrwGenViewExt::SetAxisSystemReference(VekIABase* scriptedProduct, VekIABase* scriptedElement) {
  return Ask<VekIGenerSpec>(18, [&](VekIGenerSpec& view) {
    if (!scriptedProduct || !scriptedElement) return E_INVALIDARG;
    const VekIProduct_var product = GetObject(scriptedProduct);
    const VekILinkableObject_var element = GetObject(scriptedElement);
    if (!VekDemand(product, "product must be the model, or a part of it")) return E_NOINTERFACE;
    // In case that any of the following fails.
    VekExplainRefusal("element must be an axis system of the product");
    if (!element) return E_NOINTERFACE;
    VekIDftLinkableObject_var link;
    const HRESULT rc = VekDfsLinksToolbox::BuildDftLinkOcc(element, product, nullptr, link.Receive());
    return SUCCEEDED(rc) ? view.SetAxisSystemLink(link) : rc;
  });
}

HRESULT VekDrwGenViewExt::GetAxisSystemReference(VekIABase** product, VekIABase** element) {
  return Ask<VekIGenerSpec>(19, [&](VekIGenerSpec& view) {
    if (!product || !element) return E_INVALIDARG;
    *product = *element = nullptr;
    VekIDftLinkableObject_var link;
    const HRESULT rc = view.GetAxisSystemLink(link.Receive());
    VekDemand(SUCCEEDED(rc) && link, "the view is tied to no axis system");
    if (FAILED(rc)) return rc;
    if (!link || FAILED(VekIABase_var(link->GetLinkedObject(0)).GiveTo(element))) return E_FAIL;
    return SUCCEEDED(GiveScripted(link->GetProduct(0), product)) ? S_OK : E_FAIL;
  });
}

// ---- Links ----

using Links = VekIDftGenViewLinks::Links;

// A view of a model that is not loaded does not know its root.
static void LoadViewLinks(const VekIView_var& view, VekIDftGenViewLinks& links) {
  VekIPrdObject_var root;
  if (SUCCEEDED(links.GetRootContext(root.Receive())) && !Switch::DRW_GEN_VBFORCELOAD) return;
  VekIDrwGenerativeToolBox_var toolbox;
  VekListValVekBaseUnknown_var views;
  views.Append(view);
  if (SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive()))) toolbox->OpenViewSpec(views);
}

template <class Work>
HRESULT VekDrwGenViewExt::AskLinks(int operation, Work work) {
  return Ask<VekIDftGenView>(operation, [&](VekIDftGenView& view) {
    VekIDftGenViewLinks_var links;
    if (FAILED(view.GetViewLinks(links.Receive())) || !links) return E_FAIL;
    LoadViewLinks(this, *links);
    return work(*links);
  });
}

HRESULT VekDrwGenViewExt::GetRootProduct(VekIABase** product) {
  return AskLinks(16, [&](VekIDftGenViewLinks& links) {
    if (!product) return E_INVALIDARG;
    *product = nullptr;
    VekIPrdObject_var root;
    return SUCCEEDED(links.GetRootContext(root.Receive())) ? GiveScripted(root, product) : E_FAIL;
  });
}

HRESULT VekDrwGenViewExt::GetLinkCount(int& count) {
  count = 0;
  return Ask<VekIDftGenView>(20, [&](VekIDftGenView& view) {
    VekIDftGenViewLinks_var links;
    const VekISpecAttrAccess_var access =
        SUCCEEDED(view.GetViewLinks(links.Receive())) ? links : VekIDftGenViewLinks_var();
    if (!access) return E_FAIL;
    count = access->GetListSize(VekKeySetDraftCatalog::GetKeyDrwGenViewLinksPositiveLinks(access));
    return S_OK;
  });
}

// Null when there is no such link.
static VekIDftLinkableObject_var FindLink(VekIDftGenViewLinks& links, int position) {
  Links all;
  if (FAILED(links.GetPositiveLinks(all))) return nullptr;
  const bool isThere = position >= 1 && position <= all.Size();
  const std::string otherwise = "the number of the last link is " + std::to_string(all.Size());
  return VekDemand(isThere, otherwise.c_str()) ? all[position] : VekIDftLinkableObject_var();
}

// From the most precise one to the product; none when one of them is missing.
static VekListValVekBaseUnknown_var ListObjects(VekIDftLinkableObject& link) {
  enum { kProduct = 1, kRepresentation, kElement, kOccurrence };
  const int type = link.GetType();
  VekListValVekBaseUnknown_var objects;
  if (type == kElement) objects.Append(link.GetLinkedObject(1));
  if (type == kElement || type == kRepresentation) {
    const VekIPLMNavRepOccurrence_var occurrence = link.GetRepOccurrence(1);
    objects.Append(occurrence ? VekBaseUnknown_var(occurrence) : VekBaseUnknown_var(link.GetRepInstance(1)));
  }
  if (type >= kProduct && type <= kOccurrence) objects.Append(link.GetProduct(1));
  VekListValVekBaseUnknown_var scripted;
  for (const VekBaseUnknown_var& object : objects) {
    VekIABase_var one;
    if (!object || FAILED(GiveScripted(object, one.Receive()))) return {};
    scripted.Append(one);
  }
  return scripted;
}

HRESULT VekDrwGenViewExt::GetLinkObjectCount(int position, int& count) {
  count = 0;
  return AskLinks(21, [&](VekIDftGenViewLinks& links) {
    const VekIDftLinkableObject_var link = FindLink(links, position);
    if (link) count = ListObjects(*link).Size();
    return count ? S_OK : E_FAIL;
  });
}
HRESULT VekDrwGenViewExt::GetLinkObjects(int position, SAFEARRAY** array) {
  return AskLinks(22, [&](VekIDftGenViewLinks& links) {
    if (!array) return E_INVALIDARG;
    *array = nullptr;
    const VekIDftLinkableObject_var link = FindLink(links, position);
    const VekListValVekBaseUnknown_var objects = link ? ListObjects(*link) : VekListValVekBaseUnknown_var();
    if (!objects.Size()) return E_FAIL;
    *array = BuildSafeArrayVariant(objects, objects.Size());
    return S_OK;
  });
}

HRESULT VekDrwGenViewExt::RemoveLinkAt(int position) {
  return AskLinks(23, [&](VekIDftGenViewLinks& links) {
    Links all;
    const VekIDftLinkableObject_var link = FindLink(links, position);
    if (!link) return E_FAIL;
    links.GetPositiveLinks(all);
    if (all.Size() > 1) return links.RemoveLink(link);
    VekIPrdObject_var root;
    if (FAILED(links.GetRootContext(root.Receive())) || FAILED(links.RemoveAllLinks())) return E_FAIL;
    links.AddPositiveLink(root);
    return S_OK;
  });
}

// ---- New links ----

// Of the objects from this position on, which moves behind them. Null when they make no link.
static VekIDftLinkableObject_var BuildLink(const VekListValVekBaseUnknown_var& objects, int& position) {
  // In case that they don't.
  VekExplainRefusal("objects must hold products, or each body with its representation and product");
  VekIDftLinkableObject_var link;
  if (const VekIProduct_var product = objects[position]) {
    ++position;
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, product, nullptr, link.Receive());
    return link;
  }
  const VekILinkableObject_var body = VekIBasicTool_var(objects[position]);
  if (!body || position + 2 > objects.Size()) return nullptr;
  const VekIPLMNavRepOccurrence_var occurrence = objects[position + 1];
  const VekIPrdRepInstance_var instance = objects[position + 1];
  const VekIProduct_var product = objects[position + 2];
  if (!product || (!occurrence && !instance)) return nullptr;
  position += 3;
  if (occurrence)
    VekDfsLinksToolbox::BuildDftLinkOcc(body, product, occurrence, link.Receive());
  else
    VekDfsLinksToolbox::BuildDftLink(body, product, instance, link.Receive());
  return link;
}

HRESULT VekDrwGenViewExt::ReplaceLinks(int, SAFEARRAY* array) {
  return AskLinks(24, [&](VekIDftGenViewLinks&) {
    const auto objects = ReadObjects(array);
    if (!objects) return E_FAIL;
    const VekHandle<VekIUnknownListImpl> links = new VekIUnknownListImpl;
    unsigned count = 0;
    for (int next = 1; next <= objects->Size();) {
      const VekIDftLinkableObject_var link = BuildLink(*objects, next);
      if (!link) return E_FAIL;
      links->Add(count++, link);
    }
    return count ? VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this))
                       ->ReplaceLinks(links, false)
                 : S_OK;
  });
}

HRESULT VekDrwGenViewExt::SetLink(SAFEARRAY* array) {
  return AskLinks(25, [&](VekIDftGenViewLinks& links) {
    const auto objects = ReadObjects(array);
    if (!objects) return E_FAIL;
    if (!objects->Size()) return S_OK;
    int next = 1;
    const VekIDftLinkableObject_var link = BuildLink(*objects, next);
    VekIPrdObject_var root;
    Links present;
    if (!link || next <= objects->Size() || FAILED(links.GetRootContext(root.Receive())) ||
        FAILED(links.GetPositiveLinks(present)))
      return E_FAIL;
    if (!root->IsEqual(GetRootOfLink(link))) {
      const VekHandle<VekIUnknownListImpl> only = new VekIUnknownListImpl;
      only->Add(0, link);
      return VekGetGenerated<VekIDftGenViewModification>(VekIDftView_var(this))->ReplaceLinks(only, false);
    }
    const bool showsAll = present.Size() == 1 && vek::SameObject(present[1]->GetTarget(), root);
    if (showsAll) links.RemoveAllLinks();
    return links.AddPositiveLink(link);
  });
}
