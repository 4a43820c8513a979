// Filters as products keep them, their copies for drawings, and the views that show them.
#include "links/pvs_services.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/products/occurrences.h"
#include "startup/alias.h"
#include "startup/traces.h"

using Services = VekDftGenPVSServices;
using Filters = VekListValVekBaseUnknown_var;

// Adds to what the caller's list already holds. Finding no connection is also E_FAIL, so the code
// does not tell an empty product from a failed search.
HRESULT Services::GetAllPVSConnections(const VekIPrdObject_var& product, Filters& connections) {
  if (!product) return E_INVALIDARG;
  VekBaseUnknown_var type;
  Filters found;
  if (FAILED(VekPLMTypeH("PLMWspSpecPVS").GetIAdpType(type.Receive())) ||
      FAILED(VekWMMPConnections(product).ListConnections(type, "", found)))
    return E_FAIL;
  connections.Append(found);
  return found.Size() ? S_OK : E_FAIL;
}

HRESULT Services::GetAllPVSConnections(const VekIPrdObject_var& product,
                                       VekListPtrVekIAdpPLMIdentificator& connections) {
  Filters found;
  if (!product) return E_INVALIDARG;
  if (FAILED(GetAllPVSConnections(product, found))) return E_FAIL;
  // The list may arrive filled, so success is measured by growth: at least one identificator must
  // have been added. Connections that yield none are passed over.
  const int before = connections.Size();
  for (const VekBaseUnknown_var& connection : found) {
    VekIAdpPLMIdentificator* identificator = nullptr;
    if (SUCCEEDED(VekAdpAccessToolbox::GetAdpIdentificatorFromLoaded(connection, &identificator)))
      connections.Append(identificator);
  }
  return connections.Size() > before ? S_OK : E_FAIL;
}

// ---- Copies ----

static void CopyTexts(VekIWSPPVS* filter, VekIWSPPVS* copy) {
  // The texts are read through the reference interface and written through the connection
  // interface; if either is missing, nothing is copied. A text that cannot be read leaves the one
  // in the copy as it is.
  const VekIWSPContextReference_var from = filter;
  const VekIWSPContextConnection_var to = copy;
  VekUnicodeString text;
  if (!from || !to) return;
  if (SUCCEEDED(from->GetText1(text))) to->SetText1(text);
  if (SUCCEEDED(from->GetText2(text))) to->SetText2(text);
}

// Returns S_FALSE with the existing copy if the product already has one for drawings under either
// name, so repeated calls do not pile up copies. The product must be one for which the filter is
// valid.
HRESULT Services::InstanciatePVSRef(VekIPLMComponent* product, VekIWSPPVS* filter,
                                    const VekUnicodeString* name, VekIWSPPVS** copy) {
  if (!product || !filter) return E_INVALIDARG;
  if (!IsAValidPVS(filter, product)) return E_FAIL;
  // Two names are recognised, the alias with "_Drafting" and the alias with kEndOfCopies. A name
  // given by the caller replaces both.
  const VekUnicodeString alias = GetAliasOf(filter), older = name ? *name : alias + "_Drafting",
                         usual = name ? *name : alias + kEndOfCopies;
  Filters connections;
  VekListValVekUnicodeString namesOfUser;
  // The result is ignored on purpose: a product without connections gives E_FAIL but an empty
  // list, and a first copy can still be made.
  GetAllPVSConnections(VekBaseUnknown_var(product), connections);
  for (const VekBaseUnknown_var& connection : connections) {
    const VekUnicodeString known = GetAliasOf(connection);
    if (known != older && known != usual) continue;
    if (!IsCopyForDrawings(connection)) {
      // A filter of the user's own with this name is not taken for a copy, but its name is no
      // longer free.
      namesOfUser.Append(known);
      continue;
    }
    if (Trace::DRW_PVS.IsActive())
      Trace::DRW_PVS.TraPutLN("DRW_PVS: PVS connexion" + known.ToStdString() +
                              " already exists in product reference " + GetAliasOf(product).ToStdString());
    if (copy) VekIWSPPVS_var(connection).GiveTo(copy);
    return S_FALSE;
  }
  // New copies get the usual name, or the older form if the user holds the usual one. If both are
  // taken, or a given name is, the call fails instead of making a duplicate.
  const VekUnicodeString& free = namesOfUser.Locate(usual) ? older : usual;
  VekWSPPVSCopyFactory* factory = VekWSPPVSCopyManager::GetFactory();
  VekIWSPPVS_var made;
  if (!factory || namesOfUser.Locate(free) || FAILED(factory->Copy(filter, product, free, made.Receive())) ||
      !made)
    return E_FAIL;
  CopyTexts(filter, made);
  return copy ? made.GiveTo(copy) : S_OK;
}

// Carries definition and texts of a filter over to the first matching copy only. E_FAIL also means
// that no copy was found.
HRESULT Services::UpdateCopy(VekIWSPPVS* filter, const VekUnicodeString& name) {
  VekIPrdObject_var root;
  Filters connections;
  VekIWSPDefinition_var definition;
  if (!filter || FAILED(GetPVSFilteredRoot(filter, root)) ||
      FAILED(GetAllPVSConnections(root, connections)) || FAILED(filter->GetDefinition(definition.Receive())))
    return E_FAIL;
  const VekUnicodeString own = name.IsEmpty() ? GetAliasOf(filter) : name;
  for (const VekIWSPPVS_var connection : connections) {
    const VekUnicodeString known = GetAliasOf(connection);
    // The filter itself is left out, as it may be a copy in the same product with a matching name.
    if (!IsCopyForDrawings(connection) || connection->IsEqual(filter) ||
        (known != own && known != own + "_Drafting" && known != own + kEndOfCopies))
      continue;
    const HRESULT rc = connection->SetDefinition(definition);
    CopyTexts(filter, connection);
    return rc;
  }
  return E_FAIL;
}

// ---- What lies in them ----

HRESULT Services::IsPartOfPVSScope(VekIWSPPVS* filter, VekIDftLinkableObject* link) {
  if (!filter || !link) return E_INVALIDARG;
  VekIWSPPVSResult_var result;
  VekListPtr<VekListPtrVekIPLMComponent> paths;
  if (FAILED(GetPVSResult(filter, result)) || !result || FAILED(result->GetComponentPaths(paths)))
    return E_FAIL;
  // The chain runs from the root product through the instances to the representation, if there is
  // one, and is matched against the start of each path.
  VekListValVekIPrdObject_var chain = {link->GetRootProduct()}, instances;
  link->GetPathOfInstances(instances);
  chain.Append(instances);
  if (VekIPrdObject_var representation = link->GetRepInstance()) chain.Append(representation);
  bool isInside = false;
  // The loop does not stop at the first match: each received list must still be deleted and the
  // reference of each component released.
  for (VekListPtrVekIPLMComponent* received : paths) {
    const std::unique_ptr<VekListPtrVekIPLMComponent> path(received);
    std::vector<VekIPLMComponent_var> components;  // each brings a reference
    for (VekIPLMComponent* component : *path) *components.emplace_back().Receive() = component;
    // The length is tested first because std::equal reads as many components as the chain has. A
    // chain of 3 fits a path of 4 with the same first 3, but never a path of 2.
    isInside |= static_cast<int>(components.size()) >= chain.Size() &&
                std::equal(chain.begin(), chain.end(), components.begin());
  }
  if (Trace::DRW_PVS.IsActive())
    Trace::DRW_PVS.TraPutLN("DRW_PVS: " + GetAliasOf(link->GetLinkedObject(0)).ToStdString() +
                            (isInside ? " is in scope of PVS " : " is out of scope of PVS ") +
                            GetAliasOf(filter).ToStdString());
  return isInside ? S_OK : E_FAIL;
}

// ---- The views that show them ----

VekListValVekISpecObject_var Services::GetViewsLinkedToSamePLMFilter(VekIDftGenFilter* filter) {
  constexpr int kSheetsOwnViews = 2;  // they show nothing of a model
  VekListValVekISpecObject_var linked;
  VekUnicodeString name = "NoName";
  if (!filter) return linked;
  filter->GetFilterName(name);
  VekISpecObject_var holder = filter;
  // The view is expected three fathers above the filter; if the ascent ends earlier or elsewhere,
  // the list comes back empty.
  for (int level = 0; holder && level < 3; ++level) holder = holder->GetFather();
  const VekIView_var view = holder;
  const VekISheet_var sheet = view ? view->GetSheet() : VekISheet_var();
  const VekIDrawing_var drawing = sheet ? sheet->GetDrawing() : VekIDrawing_var();
  if (!drawing) return linked;
  for (const VekISheet_var one : drawing->GetSheets()) {
    const VekListValVekISpecObject_var views = one->GetViews();
    // Views are counted from 1, so the search starts with the third. The view of the filter itself
    // is not excluded.
    for (int i = kSheetsOwnViews + 1; i <= views.Size(); ++i) {
      const VekIDftView_var candidate = views[i];
      const auto filtered = VekGetGenerated<VekIDftInternalGenMultiFilteredView>(candidate);
      VekListValVekUnicodeString names;
      if (filtered && SUCCEEDED(filtered->GetFilterNames(names)) && names.Locate(name))
        linked.Append(views[i]);
    }
  }
  return linked;
}

// On success the caller owns the specification and must delete it; on a failure after the argument
// check it receives null.
HRESULT Services::NewExpandSpecification(VekIWSPPVS* filter, VekAdpPLMExpandSpecification** specification) {
  if (!filter || !specification) return E_INVALIDARG;
  *specification = nullptr;
  VekIPrdObject_var root;
  VekIWSPDefinition_var definition;
  VekBaseUnknown_var other;
  VekIPLMQueryFilter_var query;
  if (FAILED(filter->GetRootProduct(root.Receive())) || FAILED(filter->GetDefinition(definition.Receive())) ||
      FAILED(definition->GetFilters(other.Receive(), query.Receive())))
    return E_FAIL;
  // Held by a unique_ptr until it is filled, so that a failure deletes it.
  auto made = std::make_unique<VekAdpPLMExpandSpecification>(root, VekAdpPLMExpandFilter());
  const HRESULT rc = VekAdpExpandSpecification::FillPyrSpecFromExistingFilter(query, made.get());
  if (SUCCEEDED(rc)) *specification = made.release();
  return rc;
}
