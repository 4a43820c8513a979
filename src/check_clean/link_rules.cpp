// Links to the model that have lost their target, or that nothing needs.
#include "check_clean/rules.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/products/structure.h"

using Keys = VekKeySetDraftCatalog;

// What stands in a file that is away may come back.
static bool IsFileAway(const VekISpecAttrAccess_var& link, const char* attribute) {
  int status = VekDfsLinkStatus::kOther;
  VekIDftLinkableObject_var target;
  return FAILED(VekDfsLinksToolbox::GetExternalObject(link, link->GetAttrKey(attribute), 1, 0, 1, &status,
                                                      target.Receive())) &&
         status == VekDfsLinkStatus::kComponentMissing;
}

struct PointedFeatures {
  explicit PointedFeatures(const VekIDftGenExternalLink_var& link) {
    constexpr int kOpenDocuments = 1;
    link->GetLinkedFeatures(first.Receive(), kOpenDocuments, second.Receive(), nullptr, nullptr);
  }
  VekISpecObject_var first, second;
};

// E_UNEXPECTED tells that the link leads to no product, which is no fault by itself.
static bool HasLostProduct(const VekIDftGenExternalLink_var& link) {
  VekIProduct_var product;
  const HRESULT found = link->GetProduct(product.Receive());
  return FAILED(found) && found != E_UNEXPECTED;
}

// ---- Axis systems ----

static VekISpecObject_var FindAxisLink(const VekISpecObject_var& axisSystem) {
  const VekISpecAttrAccess_var access = axisSystem;
  return access ? access->GetSpecObject(Keys::GetKeyDrwAxisSystemeProductAndAxis(access)) : nullptr;
}

// While one of its view's links is broken, nobody can tell.
static bool IsModelWhole(const VekIDftView_var& view) {
  const auto generated = VekGetGenerated<VekIDftGenView>(view);
  VekIDftGenViewLinks_var links;
  unsigned broken = 0;
  return generated && SUCCEEDED(generated->GetViewLinks(links.Receive())) &&
         SUCCEEDED(links->GetNbBrokenLinks(&broken)) && broken == 0;
}

int HasNeedlessAxisLink(const VekISpecObject_var& axisSystem) {
  const VekISpecObject_var father = axisSystem->GetFather(), link = FindAxisLink(axisSystem);
  const VekIView_var view = father;
  if (!link || (father && !view)) return 0;
  if (!father || view->GetViewKind() != 0) return 1;
  const VekIDftGenExternalLink_var external = link;
  if (!external || !IsModelWhole(father)) return 0;
  return HasLostProduct(external) || (!PointedFeatures(external).first && !IsFileAway(link, "SpecFeature"));
}

Repair DropAxisLink(const VekISpecObject_var& axisSystem) {
  const VekISpecAttrAccess_var access = axisSystem;
  if (!access) return E_FAIL;
  access->Unset(Keys::GetKeyDrwAxisSystemeProductAndAxis(access));
  return S_OK;
}

// ---- Links of 2D elements ----

static bool BelongsToGeneration(const VekISpecObject_var& link) {
  const VekIDftGenView_var view = link->GetFather();
  VekIDftGenViewLinks_var links;
  VekIPrdObject_var root;
  return view && SUCCEEDED(view->GetViewLinks(links.Receive())) &&
         SUCCEEDED(links->GetRootContext(root.Receive()));
}

static bool HasLostFeatures(const VekIDftGenExternalLink_var& link) {
  const PointedFeatures pointed(link);
  if (link->HasSecondLink2() == S_OK && !pointed.first) return !IsFileAway(link, "SpecFeature");
  return link->HasSecondLink3() == S_OK && !pointed.second && !IsFileAway(link, "SecondSpecFeat");
}

// Its view alone does not count.
static bool IsUsed(const VekIDftGenExternalLink_var& link) {
  VekListValVekBaseUnknown_var pointing;
  if (FAILED(VekISpecAttrAccess_var(link)->ListPointingObjects(VekISpecObject::ClassName(), pointing)))
    return true;
  const bool isViewAlone = pointing.Size() == 1 && pointing[1] == VekISpecObject_var(link)->GetFather();
  return !isViewAlone && SUCCEEDED(link->IsShared());
}

int IsExternalLinkLost(const VekISpecObject_var& link) {
  const VekIDftGenExternalLink_var external = link;
  if (!external || external->IsFlagSet() != S_OK || !BelongsToGeneration(link)) return 0;
  return HasLostProduct(external) || HasLostFeatures(external) || !IsUsed(external);
}
