// The informations that applications keep with generated edges and points, views, and symbolic
// representations.
#include <memory>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

// The view's container holds an information, which links to its objects.
class VekDftGenPersistentApplicativeInfoAccessAdpt : public VekIDftGenPersistentApplicativeInfoAccess {
  // Two kinds of storage meet here: current informations register with the manager of the view and
  // point at this object, while legacy ones sit in a list attribute of the object itself. The base
  // class handles both; a derived class only tells through GetView where the view is and, if its
  // objects have the older storage, through GetLegacyList which attribute to read.
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoAccessAdpt)
 public:
  HRESULT CreatePersistentApplicativeInfo(const VekUnicodeString& owner,
                                          VekIDftGenPersistentBasicInfo** info) override;
  HRESULT AddPersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo* info) override;
  HRESULT RemovePersistentApplicativeInfo(VekIDftGenPersistentApplicativeInfo* info,
                                          unsigned char deleteOrphan) override;
  HRESULT RemovePersistentApplicativeInfosOfOwner(const VekUnicodeString& owner,
                                                  unsigned char deleteOrphan) override {
    // Remove takes an empty owner to mean all owners, so it is turned away here. Otherwise a
    // caller with a blank name would strip the object of the informations of everyone.
    return owner.IsEmpty() ? E_INVALIDARG : Remove(owner, deleteOrphan);
  }
  HRESULT RemoveAllPersistentApplicativeInfos(unsigned char deleteOrphan) override {
    return Remove("", deleteOrphan);
  }
  HRESULT GetPersistentApplicativeInfosOfOwner(const VekUnicodeString& owner, Infos** infos) override {
    // The same guard as for removal: Give would answer an empty owner with the informations of all
    // owners.
    return owner.IsEmpty() ? E_FAIL : Give(owner, infos);
  }
  HRESULT GetAllPersistentApplicativeInfos(Infos** infos) override { return Give("", infos); }

 protected:
  // Asked only by Register; listing and removing do without the view. An empty handle makes
  // Register fail.
  virtual VekISpecObject_var GetView() = 0;
  // Name of the attribute with which older objects hold their informations themselves.
  virtual const char* GetLegacyList() { return nullptr; }
  VekISpecObject_var Self() { return GetImpl(0); }

 private:
  using Info = VekIDftGenPersistentApplicativeInfoInternal_var;

  VekISpecAttribute_var LegacyList() {
    // The handle is empty when the object gives no spec object or its class names no list.
    // ListLegacy and RemoveLegacy take that as nothing stored the older way.
    return Self() && GetLegacyList() ? Self()->GetAttribute(GetLegacyList()) : VekISpecAttribute_var();
  }
  // Those of one owner, or all when it is empty.
  VekListValVekBaseUnknown_var ListLegacy(const VekUnicodeString& owner);
  VekListValVekBaseUnknown_var ListCurrent(const VekUnicodeString& owner);
  HRESULT Give(const VekUnicodeString& owner, Infos** infos);
  HRESULT Remove(const VekUnicodeString& owner, unsigned char deleteOrphan);
  HRESULT RemoveLegacy(const Info& info, unsigned char deleteOrphan);
  HRESULT Register(const Info& info);
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoAccessAdpt, VekStandalone, VekNull)

// ---- Finding them ----

static VekListValVekBaseUnknown_var KeepThoseOf(const VekUnicodeString& owner,
                                                const VekListValVekBaseUnknown_var& infos) {
  // Without an owner nothing is checked, so informations whose owner cannot be read stay in the
  // list too.
  if (owner.IsEmpty()) return infos;
  VekListValVekBaseUnknown_var kept;
  for (const VekIDftGenPersistentApplicativeInfo_var info : infos) {
    VekUnicodeString found;
    // Order is kept: from owners A, B, A, asking for A gives the first and the third. An element
    // without the interface arrives as an empty handle and is dropped, as is one whose owner
    // cannot be read.
    if (info && SUCCEEDED(info->GetOwner(found)) && found == owner) kept.Append(info);
  }
  return kept;
}

VekListValVekBaseUnknown_var VekDftGenPersistentApplicativeInfoAccessAdpt::ListLegacy(
    const VekUnicodeString& owner) {
  VekISpecAttribute_var list = LegacyList();
  if (!list) return {};
  return KeepThoseOf(owner, list->ListComponents(VekIDftGenPersistentApplicativeInfo::ClassName()));
}
VekListValVekBaseUnknown_var VekDftGenPersistentApplicativeInfoAccessAdpt::ListCurrent(
    const VekUnicodeString& owner) {
  VekListValVekBaseUnknown_var infos;
  // Current informations are not stored on this object. They point at it, so they are found by
  // following those links backwards.
  if (VekISpecAttrAccess_var access = GetImpl(0))
    access->ListPointingObjects(VekIDftGenPersistentApplicativeInfo::ClassName(), infos);
  return KeepThoseOf(owner, infos);
}

HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::Give(const VekUnicodeString& owner, Infos** infos) {
  // The caller must pass a pointer that is still null; a list already there would be overwritten
  // and lost.
  if (!infos || *infos) return E_INVALIDARG;
  auto found = std::make_unique<Infos>();
  // Legacy informations come before the current ones in the answer.
  for (const VekListValVekBaseUnknown_var& list : {ListLegacy(owner), ListCurrent(owner)})
    for (const VekBaseUnknown_var& info : list) found->Append(info);
  // Finding none is a failure that leaves *infos null. On success the caller receives the list
  // from release and has to delete it.
  if (!found->Size()) return E_FAIL;
  *infos = found.release();
  return S_OK;
}

// ---- Making and adding them ----

HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::Register(const Info& info) {
  VekUnicodeString owner;
  // The owner has to be set before this call. Legacy informations are refused because
  // RemovePersistentApplicativeInfo looks for them in the list attribute, not among the links made
  // here.
  if (!info || info->IsLegacy() || FAILED(info->GetOwner(owner))) return E_FAIL;
  VekIHlrView_var view = GetView();
  VekIDftGenApplicativeInfoMgr_var manager;
  if (!view || FAILED(view->GetApplicativeInfoMgr(manager.Receive())) || !manager) return E_FAIL;
  // First the manager of the view takes the information, then the information links to this
  // object, which is how ListCurrent finds it again. The result of the second step is the answer.
  return SUCCEEDED(manager->AddGenericInfo(info)) ? info->AddRelatedObject(GetImpl(0)) : E_FAIL;
}

HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::AddPersistentApplicativeInfo(
    VekIDftGenPersistentApplicativeInfo* info) {
  // The pointer turns into an internal handle in the call; one without that interface becomes
  // empty, and Register answers E_FAIL.
  return info ? Register(info) : E_INVALIDARG;
}

HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::CreatePersistentApplicativeInfo(
    const VekUnicodeString& owner, VekIDftGenPersistentBasicInfo** out) {
  // An empty owner is refused because the queries by owner refuse it as well, so such an
  // information could not be asked for by its owner.
  if (!out || *out || owner.IsEmpty()) return E_INVALIDARG;
  VekISpecObject_var feature;
  if (!Self() ||
      FAILED(
          VekOsmSUHandler("DftGenPersistentAppliInfoBasic").Instanciate(feature, Self()->GetFeatContainer())))
    return E_FAIL;
  Info info = feature;
  // The order matters: Register reads the owner, so it is set first, and the caller gets the
  // pointer only once everything is linked. A step that fails leads to the deletion below, so that
  // a half-made feature does not stay behind.
  if (info && SUCCEEDED(info->SetOwner(owner)) && SUCCEEDED(Register(info)) &&
      SUCCEEDED(VekIDftGenPersistentBasicInfo_var(feature).GiveTo(out)))
    return S_OK;
  VekDibProtectedServices::DeleteSpecAndConnection(feature);
  return E_FAIL;
}

// ---- Removing them ----

HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::RemoveLegacy(const Info& info,
                                                                   unsigned char deleteOrphan) {
  VekISpecAttribute_var list = LegacyList();
  // Positions count from 1, which leaves 0 for not found. The search runs from the end: if the
  // second of three matches, it tries 3, then 2, and stops.
  int position = list ? list->GetListSize() : 0;
  while (position > 0 && !(list->GetSpecObject(position) == info)) --position;
  // Tells the caller that the list is missing or does not hold the information. Remove counts this
  // as a failure, since it accepts only S_OK.
  if (!position) return S_FALSE;
  if (FAILED(list->RemoveElement(position))) return E_FAIL;
  // The orphan check comes after the element has left the list, when this object no longer holds
  // the information.
  return deleteOrphan ? info->DeleteIfOrphan() : S_OK;
}

HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::RemovePersistentApplicativeInfo(
    VekIDftGenPersistentApplicativeInfo* given, unsigned char deleteOrphan) {
  if (!given) return E_INVALIDARG;
  Info info = given;
  if (!info) return E_FAIL;
  // The information itself knows how it is stored, so callers can pass either kind without telling
  // them apart.
  return info->IsLegacy() ? RemoveLegacy(info, deleteOrphan)
                          : info->RemoveRelatedObject(GetImpl(0), deleteOrphan);
}

// One that stays does not keep the others. S_FALSE when there were none.
HRESULT VekDftGenPersistentApplicativeInfoAccessAdpt::Remove(const VekUnicodeString& owner,
                                                             unsigned char deleteOrphan) {
  bool removed = false, failed = false;
  // Both lists are filled before the first removal, so the loop goes over what was there at the
  // start. An empty handle among them counts as a failure.
  for (const VekListValVekBaseUnknown_var& list : {ListLegacy(owner), ListCurrent(owner)})
    for (const VekIDftGenPersistentApplicativeInfo_var info : list)
      (RemovePersistentApplicativeInfo(info, deleteOrphan) == S_OK ? removed : failed) = true;
  // Failure wins over success: when two of three go and one stays, the answer is E_FAIL although
  // the two are gone.
  if (failed) return E_FAIL;
  return removed ? S_OK : S_FALSE;
}

// ---- Who has them ----

class VekDftGenPersistentApplicativeInfoAccessGenItemExt
    : public VekDftGenPersistentApplicativeInfoAccessAdpt {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoAccessGenItemExt,
                VekDftGenPersistentApplicativeInfoAccessAdpt)
 protected:
  // The item lies directly below its view, so one step up is enough.
  VekISpecObject_var GetView() override { return Self()->GetFather(); }
  // The name has to match the attribute in stored objects, or their older informations are no
  // longer found.
  const char* GetLegacyList() override { return "ProductPtr"; }
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoAccessGenItemExt, VekCodeExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoAccessGenItemExt, VekIDftGenPersistentApplicativeInfoAccess)

class VekDftGenPersistentApplicativeInfoAccessGenPointExt
    : public VekDftGenPersistentApplicativeInfoAccessAdpt {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoAccessGenPointExt,
                VekDftGenPersistentApplicativeInfoAccessAdpt)
 protected:
  VekISpecObject_var GetView() override { return Self()->GetFather(); }
  // Points keep their older informations under another attribute than items do; everything else
  // works the same way.
  const char* GetLegacyList() override { return "SketcherData"; }
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoAccessGenPointExt, VekCodeExtension, "VekEarlyGenPoint")
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoAccessGenPointExt, VekIDftGenPersistentApplicativeInfoAccess)

class VekDftGenPersistentApplicativeInfoAccessHlrViewExt
    : public VekDftGenPersistentApplicativeInfoAccessAdpt {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoAccessHlrViewExt,
                VekDftGenPersistentApplicativeInfoAccessAdpt)
 protected:
  // The view is itself the object that carries the informations. It names no legacy list, so only
  // those that point at it are found.
  VekISpecObject_var GetView() override { return Self(); }
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoAccessHlrViewExt, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoAccessHlrViewExt, VekIDftGenPersistentApplicativeInfoAccess)

// Below the mapping table of its view.
class VekDftGenPersistentApplicativeInfoAccessSRExt : public VekDftGenPersistentApplicativeInfoAccessAdpt {
  VEK_COMPONENT(VekDftGenPersistentApplicativeInfoAccessSRExt, VekDftGenPersistentApplicativeInfoAccessAdpt)
 protected:
  VekISpecObject_var GetView() override {
    // Two steps up, through the table to the view. Without a table the handle is empty and
    // Register fails. There is no legacy list here either.
    VekISpecObject_var table = Self()->GetFather();
    return table ? table->GetFather() : VekISpecObject_var();
  }
};
VEK_EXTENSION(VekDftGenPersistentApplicativeInfoAccessSRExt, VekCodeExtension, "DrwSRMappingElement")
VEK_ANSWERS(VekDftGenPersistentApplicativeInfoAccessSRExt, VekIDftGenPersistentApplicativeInfoAccess)
