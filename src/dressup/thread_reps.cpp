/*
 * Keeps the data of the thread representations between the step that sets it and the step that
 * reads it, and registers the interfaces through which each kind is found. The setters check for
 * the arguments they need before they change a member, so a refused call leaves the earlier data
 * in place. Small shared helpers tell the kind, exchange a held object and pass interface queries
 * on to it. The 2D symbol does more than store: its bodies are emptied when they are replaced or
 * cleaned. It holds one body or several, and one pair of values or a pair for each face, so what a
 * getter returns depends on which setter ran before it.
 */
#include "dressup/thread_reps.h"

#include "platform/drafting/generated_items.h"
#include "platform/features/services.h"

// The symbolic representation and the kind of thread are known by interface.
#define THREAD_REP(Class, Interface)           \
  VEK_EXTENSION(Class, VekStandalone, VekNull) \
  VEK_ANSWERS(Class, VekIDftGenSymbolicRep)    \
  VEK_ANSWERS(Class, VekIDftGenSRThreadBase)   \
  VEK_ANSWERS(Class, Interface)
THREAD_REP(VekDrwSRThreadImpl, VekIDftGenSRThread)
THREAD_REP(VekDrwSRThread2DSymbolImpl, VekIDftGenSRThread2DSymbol)
THREAD_REP(VekDrwSRThreadTopFromTRImpl, VekIDftGenSRThreadTopFromTR)
THREAD_REP(VekDrwSRThreadTopImpl, VekIDftGenSRThreadTop)

template <class Interface>
static HRESULT TellKind(IID* kind) {
  // The kind is the id of the interface itself, so a caller can use it directly to query for that
  // interface.
  if (!kind) return E_INVALIDARG;
  *kind = Interface::ClassId();
  return S_OK;
}

// S_FALSE when it is kept already.
static HRESULT Replace(VekBaseUnknown_var& member, VekBaseUnknown* object) {
  // Null is refused and the member keeps its object, so nothing can be taken back this way. Clean
  // therefore empties queryObject_ directly.
  if (!object) return E_INVALIDARG;
  if (member && member == object) return S_FALSE;
  member = object;
  return S_OK;
}

// When no object is held, the call fails and leaves `out` untouched, so callers must check the
// result before they use it.
static HRESULT Query(const VekBaseUnknown_var& object, const IID& iid, void** out) {
  return object ? object->QueryInterface(iid, out) : E_FAIL;
}

// ---- Thread ----

HRESULT VekDrwSRThreadImpl::GetThreadKind(IID* kind) {
  return TellKind<VekIDftGenSRThread>(kind);
}

HRESULT VekDrwSRThreadImpl::SetThreadObjects(VekBaseUnknown* thread, VekBaseUnknown* second,
                                             VekBaseUnknown* third) {
  // The second object is optional, the other two are not. This is why GetSecondObject succeeds
  // even when there is none, while GetThreadObject fails until a thread was set.
  if (!thread || !third) return E_FAIL;
  thread_ = thread;
  second_ = second;
  third_ = third;
  return S_OK;
}
HRESULT VekDrwSRThreadImpl::GetThreadObject(VekBaseUnknown** thread) {
  return thread_ && thread ? thread_.GiveTo(thread) : E_FAIL;
}
HRESULT VekDrwSRThreadImpl::GetSecondObject(VekBaseUnknown** second) {
  if (!second) return E_FAIL;
  second_.GiveTo(second);
  return S_OK;
}
HRESULT VekDrwSRThreadImpl::GetThreadMode(int* mode) {
  if (!mode) return E_INVALIDARG;
  *mode = mode_;
  return S_OK;
}

HRESULT VekDrwSRThreadImpl::SetThreadPlacement(const VekDftGenThreadPlacement* placement,
                                               VekBaseUnknown* object, const VekUnicodeString* name) {
  if (!placement || !object || !name) return E_INVALIDARG;
  placementOfThread_ = *placement;
  placementName_ = *name;
  // Placement and name are already stored here, so S_FALSE says only that the object is the same
  // as before, not that nothing changed.
  return Replace(placementObject_, object);
}
HRESULT VekDrwSRThreadImpl::GetThreadPlacementAndQuery(VekDftGenThreadPlacement* placement, const IID& iid,
                                                       void** out, VekUnicodeString* name) {
  // The object marks whether a placement was ever set. Placement and name are optional outputs and
  // are filled before the query, so they can hold values even when the query fails.
  if (!placementObject_) return E_FAIL;
  if (placement) *placement = placementOfThread_;
  if (name) *name = placementName_;
  return Query(placementObject_, iid, out);
}
HRESULT VekDrwSRThreadImpl::SetQueryObject(VekBaseUnknown* object) {
  return Replace(queryObject_, object);
}
HRESULT VekDrwSRThreadImpl::QueryOnQueryObject(const IID& iid, void** out) {
  return Query(queryObject_, iid, out);
}

// ---- 2D symbol ----

HRESULT VekDrwSRThread2DSymbolImpl::GetThreadKind(IID* kind) {
  return TellKind<VekIDftGenSRThread2DSymbol>(kind);
}

void VekDrwSRThread2DSymbolImpl::RemoveBody(VekBody* body, VekIHlrView* generated,
                                            VekIDftLinkableObject* link) {
  if (!body) return;
  // The drawn items are looked up through the body, so they have to go before it is emptied.
  // Without a view and a link only the body is dealt with.
  if (generated && link) {
    generated->InitSearch(0);
    for (const VekIDrawItem_var& item : generated->SearchListDrawItemFromBody(body, link))
      VekDibProtectedServices::DeleteSpecAndConnection(item);
  }
  // A body that is null already has nothing left to remove.
  if (!body->IsNull()) body->remove(0);
}

HRESULT VekDrwSRThread2DSymbolImpl::SetSymbolBody(VekBody* body, const Faces* faces) {
  if (!body || !faces) return E_INVALIDARG;
  // Setting the same body again must not empty it, as it is about to be kept. The check has to
  // come before single_ is overwritten.
  if (single_ != body) RemoveBody(single_, nullptr, nullptr);
  bodyFaces_ = *faces;
  single_ = body;
  return S_OK;
}
HRESULT VekDrwSRThread2DSymbolImpl::GetSymbolBody(VekBody** body, Faces** faces) {
  // Both outputs are handed over: the face list is a new copy that the caller must delete. Having
  // no single body fails above, before anything is allocated.
  if (!body || !faces || !single_) return E_INVALIDARG;
  *faces = new Faces(bodyFaces_);
  return single_.GiveTo(body);
}

HRESULT VekDrwSRThread2DSymbolImpl::SetSymbolBodies(const Bodies* bodies, const Faces* faces) {
  if (!bodies || !faces) return E_INVALIDARG;
  // Locate counts from 1 and gives 0 for a body that is not in the list. If A and B are held and B
  // and C come in, A is emptied, B stays as it is and C is added.
  auto goesOn = [&](const VekBody_var& body) { return body && bodies->Locate(body) > 0; };
  for (const VekBody_var& body : bodies_)
    if (!goesOn(body)) RemoveBody(body, nullptr, nullptr);
  if (!goesOn(single_)) RemoveBody(single_, nullptr, nullptr);
  // The lists may be emptied only after the loop above, which needs them to find the bodies that
  // are dropped.
  bodyFaces_.RemoveAll();
  bodies_.RemoveAll();
  single_ = nullptr;
  // An empty list is a valid way to drop all bodies; the faces passed with it are ignored.
  if (!bodies->Size()) return S_OK;
  bodyFaces_ = *faces;
  if (bodies->Size() == 1)
    single_ = (*bodies)[1];
  else
    for (VekBody* body : *bodies) bodies_.Append(body);
  return S_OK;
}
HRESULT VekDrwSRThread2DSymbolImpl::GetSymbolBodies(Bodies** bodies, Faces** faces) {
  if (!bodies || !faces) return E_INVALIDARG;
  *bodies = new Bodies;
  // A lone body is not in this list, because SetSymbolBodies puts it in single_, where
  // GetSymbolBody finds it.
  for (const VekBody_var& body : bodies_) (*bodies)->Append(body);
  *faces = new Faces(bodyFaces_);
  return S_OK;
}

HRESULT VekDrwSRThread2DSymbolImpl::SetSymbol(const int* kind, const Faces* faces, const double* first,
                                              const double* second, const Lines* lines) {
  if (!kind || !faces || !first || !second || !lines) return E_INVALIDARG;
  kind_ = *kind;
  faces_ = *faces;
  firstValue_ = *first;
  secondValue_ = *second;
  lines_ = *lines;
  return S_OK;
}
HRESULT VekDrwSRThread2DSymbolImpl::GetSymbol(int* kind, Faces* faces, double* first, double* second,
                                              Lines* lines) {
  if (!kind || !faces || !first || !second || !lines) return E_INVALIDARG;
  *kind = kind_;
  *faces = faces_;
  *first = firstValue_;
  *second = secondValue_;
  *lines = lines_;
  return S_OK;
}
HRESULT VekDrwSRThread2DSymbolImpl::SetSymbolValues(const int* kind, const Faces* faces,
                                                    const VekRawColldouble* first,
                                                    const VekRawColldouble* second, const Lines* lines) {
  if (!kind || !faces || !first || !second || !lines) return E_INVALIDARG;
  kind_ = *kind;
  faces_ = *faces;
  firstValues_ = *first;
  secondValues_ = *second;
  lines_ = *lines;
  return S_OK;
}
HRESULT VekDrwSRThread2DSymbolImpl::GetSymbolValues(int* kind, Faces* faces, VekRawColldouble* first,
                                                    VekRawColldouble* second, Lines* lines) {
  if (!kind || !faces || !first || !second || !lines) return E_INVALIDARG;
  *kind = kind_;
  *faces = faces_;
  *first = firstValues_;
  *second = secondValues_;
  *lines = lines_;
  // One value that was given for all counts for each.
  for (int i = 0; !secondValues_.Size() && i < faces_.Size(); ++i) {
    // With three faces, no lists stored and the single values 8 and 6.5, the caller gets 8, 8, 8
    // and 6.5, 6.5, 6.5. The loop tests the member secondValues_, not the output, so filling the
    // output does not end it early.
    first->Append(firstValue_);
    second->Append(secondValue_);
  }
  return S_OK;
}
HRESULT VekDrwSRThread2DSymbolImpl::SetQueryObject(VekBaseUnknown* object) {
  return Replace(queryObject_, object);
}
HRESULT VekDrwSRThread2DSymbolImpl::QueryOnQueryObject(const IID& iid, void** out) {
  return Query(queryObject_, iid, out);
}

HRESULT VekDrwSRThread2DSymbolImpl::Clean(VekIHlrView* generated, VekIDftLinkableObject* link) {
  bodyFaces_.RemoveAll();
  // The bodies are emptied before the list lets go of them. The destructor comes here without a
  // view, so it leaves drawn items alone. A second call finds no bodies and does no harm.
  for (const VekBody_var& body : bodies_) RemoveBody(body, generated, link);
  bodies_.RemoveAll();
  RemoveBody(single_, generated, link);
  single_ = nullptr;
  faces_.RemoveAll();
  firstValues_.RemoveAll();
  secondValues_.RemoveAll();
  lines_.RemoveAll();
  queryObject_ = nullptr;
  return S_OK;
}

// ---- Thread from its technological result ----

HRESULT VekDrwSRThreadTopFromTRImpl::GetThreadKind(IID* kind) {
  return TellKind<VekIDftGenSRThreadTopFromTR>(kind);
}
HRESULT VekDrwSRThreadTopFromTRImpl::SetOriginObject(VekBaseUnknown* object) {
  VekILinkableObject_var linkable = object;
  // An object that does not answer VekILinkableObject gives null here and is refused like a null
  // argument.
  return linkable ? SetOrigin(linkable) : E_INVALIDARG;
}
HRESULT VekDrwSRThreadTopFromTRImpl::QueryOnOrigin(const IID& iid, void** out) {
  return Query(origin_, iid, out);
}
void VekDrwSRThreadTopFromTRImpl::SetDressUpTags(VekListPtr<VekDftGenDrsupTags>* tags) {
  // Only the pointer is kept, so the list must outlive its use here. Null leaves the earlier tags
  // in place.
  if (tags) tags_ = tags;
}
HRESULT VekDrwSRThreadTopFromTRImpl::SetOwnedArray(VekRawCollPV* array) {
  if (!array) return E_INVALIDARG;
  // Ownership passes to this object, which deletes the array it held before. The caller must not
  // delete the new one, except after a failure, when it was not taken.
  array_.reset(array);
  return S_OK;
}
