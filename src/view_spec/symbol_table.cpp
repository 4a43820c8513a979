// What 3D sources published for a view, and what became of it there. The table keeps one element for each
// published symbol, finds those of a 3D or a 2D object, and lets go of what an update does not renew.
#include <optional>

#include "links/link_table.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/features/feature.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"

// Three calls of an update share the pending mark of the elements. PrepareSRMappingForUpdate sets
// it to 1, FindOrCreateSRMappingElement puts it back to 0 when the symbol is published again, and
// CleanSRMappingAfterUpdate removes what still has 1. The list attribute of the feature holds the
// elements; index_ is only a cache over it, which can be dropped and rebuilt.
class VekEDftGenSRMappingTable : public VekIDftGenSRMgr {
  VEK_COMPONENT(VekEDftGenSRMappingTable)
 public:
  using Objects = VekListValVekBaseUnknown_var;
  HRESULT GetAllSRMappingElements(VekIUnknownList** elements) override;
  HRESULT GetSRMappingElementsOf3DObject(VekIDftLinkableObject* link, Objects& elements) override;
  HRESULT GetSRMappingElementsOf2DObject(const VekBaseUnknown_var& object, Objects& elements) override;
  HRESULT FindOrCreateSRMappingElement(VekIDftGenSymbolicRepresentationSpecification* specification,
                                       VekIDftGenSRMappingElement** element) override;
  HRESULT RemoveSRMappingElement(VekIDftGenSymbolicRepresentation* element,
                                 unsigned char withObject) override;
  HRESULT PrepareSRMappingForUpdate() override;
  HRESULT CleanSRMappingAfterUpdate() override;

 private:
  VekISpecAttribute_var List() { return VekISpecObject_var(GetImpl(0))->GetAttribute("ListOfSRMappingElts"); }
  VekListValVekISpecObject_var Elements() { return VekFields(GetImpl(0)).GetFeatures("ListOfSRMappingElts"); }
  void Index();
  void Enter(const VekBaseUnknown_var& element);
  // index_ is tested first, so the initial 0 of indexStamp_ never passes for a match. A different
  // stamp makes the whole index stale, and Index() then builds it anew.
  bool IsIndexed() { return index_ && indexStamp_ == List()->GetStamp(); }
  VekIDftGenSRMappingElement_var NewElement();
  VekIDftGenSRMappingElement_var Create(VekIDftGenSymbolicRepresentationSpecification& specification);
  HRESULT Remove(VekIDftGenSymbolicRepresentation& element, bool withObject);
  template <class Decide>
  void RemoveIf(const Decide& isOver);

  // By the 3D feature. An undo changes the list of elements behind its back: the stamp of the list tells.
  std::optional<VekLinkTable<Objects>> index_;
  int indexStamp_ = 0;
};
VEK_EXTENSION(VekEDftGenSRMappingTable, VekDataExtension, "DrwSRMappingTable")
VEK_ANSWERS(VekEDftGenSRMappingTable, VekIDftGenSRMgr)

// ---- Lists ----

HRESULT VekEDftGenSRMappingTable::GetAllSRMappingElements(VekIUnknownList** elements) {
  if (!elements) return E_INVALIDARG;
  const VekListValVekISpecObject_var all = Elements();
  if (!all.Size()) return E_FAIL;
  VekIUnknownList_var list = new VekIUnknownListImpl;
  int position = 0;
  // Only elements that answer the interface take a position, so the result has no gaps: if the
  // second of three does not, the others stand at 0 and 1.
  for (const VekIDftGenSRMappingElement_var element : all)
    if (element) list->Add(position++, element);
  return list.GiveTo(elements);
}

HRESULT VekEDftGenSRMappingTable::GetSRMappingElementsOf2DObject(const VekBaseUnknown_var& object,
                                                                 Objects& elements) {
  VekISpecAttrAccess_var pointed = object;
  // Collected apart, because elements may already hold entries and the result must tell whether
  // this object has any.
  Objects pointing;
  if (!pointed) return E_FAIL;
  pointed->ListPointingObjects(VekIDftGenSRMappingElement::ClassName(), pointing);
  elements.Append(pointing);
  return pointing.Size() ? S_OK : E_FAIL;
}

// ---- By the 3D feature ----

void VekEDftGenSRMappingTable::Enter(const VekBaseUnknown_var& element) {
  // An element without a 3D feature stays out of the index, so the search by 3D object does not
  // meet it.
  VekIDftLinkableObject_var feature;
  if (SUCCEEDED(VekIDftGenSRMappingElement_var(element)->Get3DFeature(feature.Receive())) && feature)
    index_->FindOrAdd(feature).Append(element);
}

void VekEDftGenSRMappingTable::Index() {
  if (IsIndexed()) return;
  index_.emplace(VekHashOfTarget);
  indexStamp_ = List()->GetStamp();
  for (const VekIDftGenSRMappingElement_var element : Elements())
    if (element) Enter(element);
}

HRESULT VekEDftGenSRMappingTable::GetSRMappingElementsOf3DObject(VekIDftLinkableObject* link,
                                                                 Objects& elements) {
  if (!link) return E_INVALIDARG;
  Index();
  const Objects* found = index_->Find(link);
  // An entry stays behind, empty, when RemoveSRMappingElement takes out its last element; that
  // counts as not found. A hit replaces the content of elements, whereas the search by 2D object
  // appends.
  if (!found || !found->Size()) return E_FAIL;
  elements = *found;
  return S_OK;
}

// ---- New elements ----

VekIDftGenSRMappingElement_var VekEDftGenSRMappingTable::NewElement() {
  VekISpecObject_var table = GetImpl(0), element;
  // The feature is made in the container of the table itself and joins the list only once it
  // exists, so a failure leaves the list as it was.
  if (!table || FAILED(VekOsmSUHandler("DrwSRMappingElement", "", "DraftCatalog.feat")
                           .Instanciate(element, table->GetFeatContainer())))
    return nullptr;
  VekFields(table).AddFeature("ListOfSRMappingElts", element);
  return element;
}

VekIDftGenSRMappingElement_var VekEDftGenSRMappingTable::Create(
    VekIDftGenSymbolicRepresentationSpecification& specification) {
  int type = VekDftGenSRType::kTemporary;
  VekBaseUnknown_var object2D, object3D;
  VekIDftLinkableObject_var link;
  specification.GetKind(type);
  // The refusals here and below come before NewElement, so that a refused specification leaves no
  // half-filled element in the list.
  if (type < VekDftGenSRType::kTemporary || type > VekDftGenSRType::kPermanent ||
      FAILED(specification.GetObject2D(object2D.Receive())) || !object2D)
    return nullptr;
  if (SUCCEEDED(specification.GetReference(object3D.Receive())) && object3D)
    VekDfsLinksToolbox::BuildDftLink(object3D, link.Receive());
  if (!link && type != VekDftGenSRType::kTemporary) return nullptr;  // it lives as long as its 3D feature

  VekUnicodeString name, tag;
  VekListValVekUnicodeString eventsToListen, eventsJournal;
  specification.GetFirstText(name);
  specification.GetSecondText(tag);
  specification.GetFirstTextList(eventsToListen);
  specification.GetSecondTextList(eventsJournal);
  VekIDftGenSRMappingElement_var element = NewElement();
  if (!element) return nullptr;
  // Only a temporary element can get here with a null link, and it alone is not given the two
  // lists of events.
  if (type == VekDftGenSRType::kTemporary)
    element->InitTemporary(object2D, link, name, tag);
  else if (type == VekDftGenSRType::kSavable)
    element->InitTemporarySavable(object2D, link, name, tag, eventsToListen, eventsJournal);
  else
    element->InitPermanent(object2D, link, name, tag, eventsToListen, eventsJournal);
  return element;
}

HRESULT VekEDftGenSRMappingTable::FindOrCreateSRMappingElement(
    VekIDftGenSymbolicRepresentationSpecification* specification, VekIDftGenSRMappingElement** element) {
  if (!specification || !element) return E_INVALIDARG;
  VekBaseUnknown_var object2D;
  Objects known;
  specification->GetObject2D(object2D.Receive());
  // A 2D object that already has an element gets no second one. Lists count from 1, so known[1] is
  // the first one found, and S_FALSE tells this case from a creation.
  if (object2D && SUCCEEDED(GetSRMappingElementsOf2DObject(object2D, known))) {
    if (VekIDftGenSymbolicRepresentation_var symbol = known[1]) symbol->SetPendingMark(0);  // it is wanted
    VekIDftGenSRMappingElement_var(known[1]).GiveTo(element);
    return S_FALSE;
  }

  // Asked before Create, because the new element changes the list and with it the stamp. If the
  // index was current, adding this one element and renewing the stamp keeps it so. If it was
  // stale, it must stay stale: a renewed stamp would hide the other elements that it lacks.
  const bool wasIndexed = IsIndexed();
  VekIDftGenSRMappingElement_var created = Create(*specification);
  if (!created) {
    // Without an element, the table could no longer find this 2D object to remove it, so it goes
    // at once.
    specification->DeleteObject2D();
    VekSysLogAbend(
        "VekEDftGenSRMappingTable : The creation of a SR has failed, its 2D object is destroyed !");
    return E_FAIL;
  }
  if (wasIndexed) {
    Enter(created);
    indexStamp_ = List()->GetStamp();
  }
  return created.GiveTo(element);
}

// ---- Removal ----

HRESULT VekEDftGenSRMappingTable::Remove(VekIDftGenSymbolicRepresentation& element, bool withObject) {
  VekBaseUnknown_var object2D;
  // Asked before the deletion, since the element is what leads to its 2D object. The result tells
  // about the element alone.
  if (withObject) element.GetFirstImpact(object2D.Receive());
  const HRESULT deleted = VekDibProtectedServices::DeleteSpecAndConnection(&element);
  if (object2D) VekDibProtectedServices::DeleteSpecAndConnection(object2D);
  return deleted;
}

HRESULT VekEDftGenSRMappingTable::RemoveSRMappingElement(VekIDftGenSymbolicRepresentation* element,
                                                         unsigned char withObject) {
  if (!element) return E_INVALIDARG;
  const bool wasIndexed = IsIndexed();
  VekIDftGenSRMappingElement_var mapping = element;
  VekIDftLinkableObject_var feature;
  // The element must leave the index while it can still name its 3D feature; after Remove there is
  // nothing left to ask.
  if (wasIndexed && mapping && SUCCEEDED(mapping->Get3DFeature(feature.Receive())))
    if (Objects* entry = index_->Find(feature)) entry->RemoveValue(element);
  const HRESULT deleted = Remove(*element, withObject);
  if (wasIndexed) indexStamp_ = List()->GetStamp();
  return deleted;
}

// ---- Around an update ----

// From the last to the first, so that those that stay need not move up each time.
template <class Decide>
void VekEDftGenSRMappingTable::RemoveIf(const Decide& isOver) {
  // Remove does not keep the index in step, so it is dropped here, and the next search by 3D
  // object rebuilds it.
  index_.reset();
  const VekListValVekISpecObject_var elements = Elements();
  for (int i = elements.Size(); i > 0; --i) {
    VekIDftGenSymbolicRepresentation_var element = elements[i];
    int type = 0;
    if (element && SUCCEEDED(element->GetSRType(&type)) && isOver(element, type)) Remove(*element, true);
  }
}

HRESULT VekEDftGenSRMappingTable::PrepareSRMappingForUpdate() {
  RemoveIf([](const VekIDftGenSymbolicRepresentation_var& element, int type) {
    VekIDftGenSRMappingElement_var mapping = element;
    if (type == VekDftGenSRType::kTemporary) return true;
    // A failure removes the element, S_FALSE keeps it with mark 0 so that the clean-up passes it
    // by, and S_OK marks it with 1 until it is published again. An element that is no mapping is
    // treated like S_OK.
    const HRESULT feature = mapping ? mapping->Check3DFeature() : S_OK;
    if (FAILED(feature)) return true;
    // While its document is missing, its source cannot say that it still wants it.
    element->SetPendingMark(feature == S_FALSE ? 0 : 1);
    return false;
  });
  return S_OK;
}

HRESULT VekEDftGenSRMappingTable::CleanSRMappingAfterUpdate() {
  RemoveIf([](const VekIDftGenSymbolicRepresentation_var& element, int) {
    // Done for the elements that stay as well as for those about to go. An element goes only if
    // its mark can be read and is 1.
    if (VekIDftGenSymbolicRepresentationInfoAccessInternal_var infos = element) infos->ResetGenerationInfo();
    unsigned mark = 0;
    return SUCCEEDED(element->GetPendingMark(&mark)) && mark == 1;
  });
  return S_OK;
}
