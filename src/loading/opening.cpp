/*
 * Opens the 3D data that views or other objects link to, and keeps one error for each object that
 * had a problem. Opening::Run first reads all objects, which fills the tables of components and
 * roots, and then opens the components in a single call. After that the applications are asked,
 * editors are opened if wanted, filters are reloaded and the views of the drawing lose their
 * stored status. OpenRoots goes a shorter way: it opens given roots without reading links or
 * gathering errors.
 */
#include "loading/opening.h"

#include <map>

#include "interfaces/view_feature.h"
#include "interfaces/view_filters.h"
#include "links/data_toolbox.h"
#include "links/generation_context.h"
#include "links/navigation_services.h"
#include "links/pvs_services.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/products/assembly.h"
#include "platform/runtime/links.h"
#include "platform/runtime/system.h"
#include "startup/alias.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/view_errors.h"

using Objects = VekListValVekBaseUnknown_var;

namespace {

constexpr int kWithoutEditors = 0x4000000;

void Note(const char* what, VekBaseUnknown* component) {
  if (VekDevelopmentStage() && Trace::DRW_OPEN_VIEWSPEC.IsActive())
    Trace::DRW_OPEN_VIEWSPEC.TraPutLN(std::string("==> DRW_OPEN_VIEWSPEC - ") + what + " = " +
                                      GetAliasOf(component).ToStdString());
}

// What is opened for a drawing is not to be shaded for it.
class PlainRendering {
 public:
  PlainRendering() { VekDftLoadToolbox::DrwWriteRenderingStyleToSettings(1); }
  ~PlainRendering() { VekDftLoadToolbox::DrwWriteRenderingStyleToSettings(before_); }
  PlainRendering(const PlainRendering&) = delete;

 private:
  // Initialised before the constructor body runs, so it holds the style from before the 1 was
  // written. The destructor writes it back, also when an exception leaves the scope.
  const int before_ = VekDftLoadToolbox::DrwReadRenderingStyleFromSettings();
};

// Components without repeats, in the order in which they were met.
class ComponentTable {
 public:
  // Its position.
  std::size_t FindOrAdd(const VekIPLMComponent_var& component) {
    VekIAdpPLMIdentificator_var identificator;
    component->GetAdpIdentificator(identificator.Receive());
    const GUID id = identificator ? identificator->GetIdentity() : GUID();
    // The identity only narrows the search; the handles themselves decide whether two components
    // are the same. Those without an identificator share the group of the default GUID and are
    // still told apart.
    std::vector<std::size_t>& alike = positions_[{id.low, id.high}];
    for (std::size_t position : alike)
      if (all_[position] == component) return position;
    alike.push_back(all_.size());
    all_.push_back(component);
    return alike.back();
  }
  const std::vector<VekIPLMComponent_var>& GetAll() const { return all_; }
  VekListPtrVekIPLMComponent List() const {
    VekListPtrVekIPLMComponent list;
    for (const VekIPLMComponent_var& component : all_) list.Append(component);
    return list;
  }

 private:
  std::vector<VekIPLMComponent_var> all_;
  std::map<std::pair<std::uint64_t, std::uint64_t>, std::vector<std::size_t>> positions_;
};

// ---- Editors ----

HRESULT ShowInEditor(VekIPLMComponent* root) {
  VekIPLMNavOccurrence_var occurrence;
  VekDftGenNavigationServices::GetOccurrenceFromPrdObject(VekIPrdObject_var(root), occurrence);
  if (!occurrence) {
    VekSysLogAbend(
        "VekDrwGenerativeToolBoxImpl::SwitchAllRepsForEditor ERROR : Failed to retrieve the root "
        "occurrence.");
    return E_FAIL;
  }
  Objects representations, notLoaded;
  VekDftGenNavigationServices::RetrieveAllOccurrencesUnderProduct(occurrence, nullptr, &representations);
  for (const VekIPLMNavRepOccurrence_var representation : representations) {
    VekIPsiRepresentationReference_var reference;
    representation->GetRepReference(VekIPsiRepresentationReference::ClassId(), reference.ReceiveAny());
    // Starts as not loaded, so a representation whose mode the call below leaves unset is switched
    // too.
    VekIPrdWorkMode::RepMode mode = VekIPrdWorkMode::NotLoaded;
    VekDrwGenDataToolBox::GetRepLoadingMode(representation, mode);
    if (reference && reference->Is3DRepresentation() && mode == VekIPrdWorkMode::NotLoaded)
      notLoaded.Append(representation);
  }
  return notLoaded.Size()
             ? VekDrwGenDataToolBox::SwitchAllRepsLoadingMode(notLoaded, VekIPrdWorkMode::VisualisationMode)
             : S_FALSE;
}

// Gives up silently when the editors cannot be opened. The representations are switched after
// that, and the result of ShowInEditor is ignored, so one root that fails does not stop the next.
void OpenEditors(VekIPLMOpen& services, const VekListPtrVekIPLMComponent& roots) {
  VekBaseUnknown_var editorRoots;
  Objects editors;
  if (!roots.Size() || FAILED(VekPLMServices::CreatePLMEditorRoots(roots, editorRoots.Receive())) ||
      !editorRoots || FAILED(services.OpenEditors(editorRoots, editors)))
    return;
  for (VekIPLMComponent* root : roots) ShowInEditor(root);
}

// ---- Views forget what they knew ----

void ForgetStatus(const VekIDrawing_var& drawing) {
  constexpr int kNotComputed = -1;
  VekListValVekISpecObject_var views;
  if (VekIDftDrawing_var all = drawing) all->ListViews(views);
  for (const VekIDftView_var view : views) {
    const VekIHlrView_var feature = VekGetGenerated<VekIHlrView>(view);
    VekIDftGenViewLinks_var links;
    if (!feature) continue;
    // The status and the cache of the links go together, as both can hold what was known before
    // the data was opened.
    feature->ForceUTDSt(kNotComputed);
    if (SUCCEEDED(feature->GetViewLinks(links.Receive())) && links) links->ResetCache();
  }
}

VekIDrawing_var DrawingOf(const VekIDftView_var& view) {
  VekIDrawing_var drawing;
  if (view) view->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny());
  return drawing;
}

// ---- Errors ----

// One object to open, and the worst that was found on the way.
struct Specification {
  VekBaseUnknown_var object;
  VekIView_var view;  // null when it is none
  bool isRefused = false;
  // Counted before a link is tested, so broken and unset ones are included.
  int links = 0;
  VekDrwViewLoadError_var error;

  // What is missing for good counts more than what the view can do without.
  void Report(const VekDrwViewLoadError_var& found, bool isMandatory) {
    if (!isMandatory) found->SetInformationOnErrorType(VekErrorWarning);
    // A mandatory problem replaces whatever is there, while a warning only fills an empty place.
    // Of a warning, a mandatory error and another warning, in this order, the mandatory error
    // remains.
    if (isMandatory || !error) error = found;
  }
};

// The links that one of its features holds.
struct LinkHolder {
  explicit LinkHolder(const VekISpecObject_var& feature)
      : feature(feature), isViewLinks(VekIDftGenViewLinks_var(feature) != nullptr) {
    VekIDftExternalLinkForOpen_var holder = feature;
    VekISpecAttrKey** received = nullptr;
    int count = 0;
    if (!holder || FAILED(holder->GetExternalLinks(access.Receive(), &received, &count, &mandatory))) return;
    // Each pointer is written straight into a new handle through Receive, as if the call had
    // filled it. The array around the pointers is then freed separately.
    for (int i = 0; i < count; ++i) *keys.emplace_back().Receive() = received[i];
    delete[] received;
  }
  VekISpecObject_var feature;
  bool isViewLinks;
  VekISpecAttrAccess_var access;
  std::vector<VekISpecAttrKey_var> keys;
  // One flag for all links of the holder, not one for each key.
  unsigned char mandatory = 0;
};

// Position 0 means the attribute itself, which must have a value. From 1 on it means an element of
// a list, which counts as set when a document id can be read for it.
bool IsValuated(const LinkHolder& holder, const VekISpecAttrKey_var& key, int position) {
  return position ? VekSpecLinkServices::GetPointedDocId(holder.access, key, position) != nullptr
                  : holder.access->HasValue(key);
}

const char* KeyOf(int status, bool isMandatory) {
  switch (status) {
    case VekDfsLinkStatus::kComponentMissing:
      return isMandatory ? "Load3DSpecKOComponentError" : "Load3DSpecKOComponentWarning";
    case VekDfsLinkStatus::kTargetMissing:
      return isMandatory ? "Load3DSpecKOTargetError" : "Load3DSpecKOTargetWarning";
    // kOther, with which FollowLink starts, ends here, and so does a failure for which the call
    // names no status.
    default:
      return isMandatory ? "Load3DSpecUnexpectedLinkError" : "Load3DSpecUnexpectedLinkWarning";
  }
}

// The root component that would bring the missing data along.
void NameRoot(VekDrwViewLoadError& error, const VekISpecAttrAccess_var& viewLinks) {
  VekIDftLinkableObject_var reference;
  VekDfsLinksToolbox::GetExternalObject(viewLinks,
                                        VekKeySetDraftCatalog::GetKeyDrwGenViewLinksRefElt(viewLinks), 0, 0,
                                        0, nullptr, reference.Receive());
  if (reference) error.SetRootOptionalLoad(reference->GetPLMComponent());
}

VekUnicodeString ListMissingFiles(VekIPLMComponent* component) {
  VekIPLMComponent_var known;
  VekIPrdObject_var reference;
  // The missing parts are asked of the product's reference, which is reached through the
  // counterpart of the component. Two names come out as "A, B".
  VekQemNavPLMServices::GetCompInTOSFromNavPLMComp(component, known.Receive());
  if (VekIPrdObject_var product = known)
    product->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  VekUnicodeString names;
  for (const VekUnicodeString& name : VekProductServices::ListMissingParts(reference))
    names += names.IsEmpty() ? name : VekUnicodeString(", ") + name;
  return names;
}

// ---- One call ----

class Opening {
 public:
  explicit Opening(const VekVUDNavOpenParameters* parameters) {
    if (parameters) parameters_ = *parameters;
    // Holds if GetMode leaves the value untouched: then data is loaded and no editor is opened.
    int mode = kWithoutEditors;
    parameters_.GetMode(&mode);
    loadsOnly_ = mode & kWithoutEditors;
    // Applications are asked as soon as a bit besides kOwnDataOnly is set. A mode of 0x4000000
    // still has that bit after masking, so they are asked; 0x800000 alone becomes 0, so they are
    // not.
    asksApplications_ = !Switch::DRW_GEN_NOLOAD3DFORAPPLI && (mode & ~kOwnDataOnly);
  }

  void Run(const Objects& objects);
  void GetErrors(Objects& errors) const {
    errors.RemoveAll();
    // Objects without a problem get a null entry, so that the errors stay in step with the objects
    // by position.
    for (const Specification& specification : specifications_) errors.Append(specification.error);
  }

 private:
  static constexpr int kOwnDataOnly = 0x800000;

  VekDrwViewLoadError_var MakeError(const Specification& specification, const char* key) const {
    return new VekDrwViewLoadError(specification.view, loadsOnly_, key);
  }
  void Check(Specification& specification) const;
  void Read(Specification& specification);
  void FollowLinks(Specification& specification, const LinkHolder& holder);
  void FollowLink(Specification& specification, const LinkHolder& holder, const VekISpecAttrKey_var& key,
                  int position);
  void AskRequest(Specification& specification, VekIDftLinkableObject& link);
  void ReadFilterError(Specification& specification, VekIWSPPVS* filter) const;
  void Need(const VekIPLMComponent_var& component, const VekIPLMComponent_var& root);
  void OpenComponents();
  void AskApplications();
  void PrepareRoots() const;
  void ReloadFilters() const;

  VekVUDNavOpenParameters parameters_;
  bool loadsOnly_ = true, asksApplications_ = true;
  std::vector<Specification> specifications_;
  // Open receives components_ alone. The roots serve to judge errors, to open editors and to be
  // prepared; a root is opened as a component only if Need was also given it as one or had nothing
  // else.
  ComponentTable components_, roots_;
  std::vector<std::vector<std::size_t>> neededBy_;  // of each component the specifications
  VekDftGenContext_var context_;  // of the view that is being read, once a link asked for it
  Objects views_, released_, filters_;
};

void Opening::Run(const Objects& objects) {
  specifications_.reserve(objects.Size());
  for (const VekBaseUnknown_var& object : objects) {
    Specification& specification = specifications_.emplace_back();
    specification.object = object;
    specification.view = object;
    Check(specification);
    if (!specification.isRefused) Read(specification);
  }
  // Taken after the last object was read, so that each error found so far is judged against the
  // roots that later objects brought along, too.
  const VekListPtrVekIPLMComponent roots = roots_.List();
  for (Specification& specification : specifications_)
    if (specification.error) specification.error->ComputeValidity(roots);
  OpenComponents();
  AskApplications();
  if (!loadsOnly_) OpenEditors(*VekPLMServices::GetOpenServices(), roots);
  ReloadFilters();
  // Done once the data and the filters are in place, so that status tests do not go on with
  // entries from before the opening.
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ResetAndReleaseAllBuffer(VekDrwStatusTestBuffer);
  VekDrwGenBufferMgr::GetDrwGenBufferMgr()->ActivateBuffer(VekDrwStatusTestBuffer);
  // The first object alone decides which drawing is meant; lists count from 1. All views of that
  // drawing are reset, also those that were not asked for. An object that is no view leads to no
  // drawing, and then nothing is reset.
  if (VekIDrawing_var drawing = DrawingOf(objects[1])) ForgetStatus(drawing);
  PrepareRoots();
}

// ---- What the views lead to ----

// Locked views keep what they show, and some only show what is loaded anyhow. Isolated ones need nothing.
void Opening::Check(Specification& specification) const {
  // A refused object is not read, so it adds no components. With a view kind other than 0 and
  // parameters present this happens without a message, in the cases below with a warning. Objects
  // that are no views pass, and with the switch DRW_ALL_REPS everything does.
  if (!specification.view || Switch::DRW_ALL_REPS) return;
  if (specification.view->GetViewKind() != 0 && specification.view->GetGenerSpec()) {
    specification.isRefused = true;
    return;
  }
  constexpr int kOnlyLoaded = 2;
  int isLocked = 0, scanMode = 0;
  const char* reason = nullptr;
  // The lock is tested first, so a locked view gets the lock warning even if its scan mode would
  // refuse it as well.
  if (SUCCEEDED(VekDfuDSVToolbox::GetLockStatus(specification.view, isLocked)) && isLocked) {
    reason = "Load3DSpecLockWarning";
  } else if (specification.view->GetViewKind() == 0) {
    const VekIGenerSpec_var parameters = specification.view->GetGenerSpec();
    if (parameters && SUCCEEDED(parameters->GetScan3DRepsMode(&scanMode)) && scanMode == kOnlyLoaded)
      reason = "Load3DSpecRepPolicyWarning";
  }
  specification.isRefused = reason;
  if (reason) specification.Report(MakeError(specification, reason), false);
}

void Opening::Read(Specification& specification) {
  // A context belongs to one view. Without this, AskRequest would go on with that of the view read
  // before.
  context_ = nullptr;
  VekListValVekISpecObject_var holders;
  if (specification.view) {
    views_.Append(specification.view);
    VekListAllBelow(specification.view, VekIDftExternalLinkForOpen::ClassName(), holders);
  } else if (VekISpecObject_var feature = specification.object) {
    holders.Append(feature);
  }
  for (const VekISpecObject_var& feature : holders) FollowLinks(specification, LinkHolder(feature));

  const int type = specification.view ? specification.view->GetViewType() : VekDrwNoView;
  // Zero links means that no holder offered a single one, since failed links count too.
  if (VekDrwMayShowModel(type) && !specification.links && !specification.error)
    specification.Report(MakeError(specification, "Load3DSpecNoLinkWarning"), false);
}

void Opening::FollowLinks(Specification& specification, const LinkHolder& holder) {
  for (const VekISpecAttrKey_var& key : holder.keys) {
    const bool isList = key->GetKind() == VekListAttribute;
    const int last = isList ? holder.access->GetListSize(key) : 0;
    // The flag serves as the first position. A list of 3 runs from 1 to 3, an empty list not at
    // all because 1 exceeds 0, and a single attribute once, at 0.
    for (int position = isList; position <= last; ++position)
      FollowLink(specification, holder, key, position);
  }
  if (VekIDftGenFilter_var(holder.feature)) filters_.Append(holder.feature);
  // Waits until the links of this holder are followed, as they may be what sets the error. The
  // error can also stem from a holder read earlier.
  if (specification.error && holder.isViewLinks) NameRoot(*specification.error, holder.feature);
}

// Tests first whether the link is set and then whether it resolves, so that each failure gets its
// own message. Mandatory view links go on to AskRequest, which can find further components; the
// others enter the tables directly through Need.
void Opening::FollowLink(Specification& specification, const LinkHolder& holder,
                         const VekISpecAttrKey_var& key, int position) {
  ++specification.links;
  if (!IsValuated(holder, key, position)) {
    specification.Report(MakeError(specification, "Load3DSpecUnsetLinkError"), holder.mandatory);
    return;
  }
  int status = VekDfsLinkStatus::kOther;
  VekIDftLinkableObject_var link;
  if (FAILED(VekDfsLinksToolbox::GetExternalObject(holder.access, key, position, 0, 0, &status,
                                                   link.Receive())) ||
      !link) {
    specification.Report(MakeError(specification, KeyOf(status, holder.mandatory)), holder.mandatory);
    return;
  }
  if (holder.mandatory && holder.isViewLinks)
    AskRequest(specification, *link);
  else
    Need(link->GetPLMComponent(), VekBaseUnknown_var(link->GetRootProduct()));
}

// What a view shows says itself what it consists of.
void Opening::AskRequest(Specification& specification, VekIDftLinkableObject& link) {
  VekBaseUnknown_var object = link.GetLinkedObject(1);
  if (VekIPLMNavInstance_var(object)) object = link.GetOccurrence(1);  // it stands for what it places
  const VekIDftPublicGenRequest_var request = object;
  const VekIWSPPVS_var filter = object;
  // Each filter is released once for the whole opening, even if several views show it. Releasing
  // it again could throw away what the request of an earlier view has just built.
  if (filter && !Switch::DRW_GEN_NoFilterQueryAtLoad3DData && !released_.Locate(filter)) {
    released_.Append(filter);
    VekDftGenPVSServices::ReleasePVSBuffer(filter);
  }
  // Made for the first link that gets here and shared by the other links of the same view.
  if (!context_) NewGenContext(specification.view, context_.Receive(), nullptr, true, false);
  VekListValVekIPrdObject_var path;
  link.GetPathOfInstances(path);
  VekIDftGenRequestFactory_var factory;
  VekIDftGenRequestWithMatrix_var place;
  VekListValVekIPLMComponent_var components, roots;
  if (request && context_ && SUCCEEDED(VekCreateVekIDftGenRequestFactory(factory.Receive())) &&
      SUCCEEDED(factory->CreateGenRequestWithMatrix(place))) {
    // The path goes to both the context and the place, before the dependencies are asked, because
    // they are wanted for the object where it stands in the assembly. If a condition above fails,
    // both lists stay empty and the link's own component is needed instead.
    context_->SetCurrentPathOfInstances(path);
    place->SetGenRequest(request);
    place->SetAbsolutePathOfInstances(&path);
    VekDftGenRequestServices::GetPublicOpenDependencies(context_, place, components, roots);
  }
  // A representation names nothing beyond itself.
  if (!components.Size() && !roots.Size())
    Need(link.GetPLMComponent(), VekBaseUnknown_var(link.GetRootProduct()));
  for (const VekIPLMComponent_var& component : components) Need(component, nullptr);
  for (const VekIPLMComponent_var& root : roots) roots_.FindOrAdd(root);
  if (filter) ReadFilterError(specification, filter);
}

void Opening::ReadFilterError(Specification& specification, VekIWSPPVS* filter) const {
  VekError_var failure;
  if (FAILED(VekDftGenPVSServices::GetPVSExecutionError(filter, failure.Receive())) || !failure) return;
  // Critical and fatal failures become a fatal error that displaces one already noted. Others
  // become a warning, which is kept only if nothing was noted before.
  const int severity = failure->GetInformationOnErrorType();
  const bool isFatal = severity == VekErrorCritical || severity == VekErrorFatal;
  const VekDrwViewLoadError_var error = MakeError(specification, "Load3DSpecPVSLinkError");
  error->SetInformationOnErrorType(isFatal ? VekErrorFatal : VekErrorWarning);
  error->SetMoreInfo(GetAliasOf(filter) + " " + failure->GetNLSMessage());
  specification.Report(error, isFatal);
}

// Both may be missing; the one that is there then stands for the other.
void Opening::Need(const VekIPLMComponent_var& component, const VekIPLMComponent_var& root) {
  const VekIPLMComponent_var toOpen = component ? component : root;
  if (!toOpen) return;
  const std::size_t position = components_.FindOrAdd(toOpen);
  // FindOrAdd appends one component at most, so this adds an empty entry at the same position or
  // changes nothing. The positions in both tables must stay equal.
  neededBy_.resize(components_.GetAll().size());
  std::vector<std::size_t>& needing = neededBy_[position];
  const std::size_t present = specifications_.size() - 1;
  // Objects are read one after the other, so looking at the last entry is enough to avoid repeats.
  // If object 2 needs what object 0 needed, {0} becomes {0, 2}, and a second need of object 2
  // leaves it so.
  if (needing.empty() || needing.back() != present) needing.push_back(present);
  if (root) roots_.FindOrAdd(root);
}

// ---- Loading ----

void Opening::OpenComponents() {
  PlainRendering plain;
  int mode = 0;
  parameters_.GetMode(&mode);
  // The bit is set whatever the caller asked for, because Run opens the editors itself once the
  // applications have been asked.
  const VekVUDNavOpenParameters quietly(mode | kWithoutEditors);
  for (const VekIPLMComponent_var& component : components_.GetAll()) Note("Expanding component", component);
  Objects loaded;
  const HRESULT rc = VekPLMServices::GetOpenServices()->Open(components_.List(), quietly, 1, 0, loaded);
  for (int i = 1; i <= loaded.Size(); ++i) {
    if (SUCCEEDED(rc)) Note("Open3DData result : loaded component", loaded[i]);
    if (SUCCEEDED(rc) || loaded[i]) continue;
    // Lists count from 1 and the tables from 0: if loaded[3] is null after a failed call, the
    // objects in neededBy_[2] get the error.
    for (std::size_t needing : neededBy_[i - 1]) {
      Specification& specification = specifications_[needing];
      // What was found while the links were read is more precise than this general error, so it
      // stays.
      if (specification.error) continue;
      specification.error = MakeError(specification, "Load3DSpecUnexpectedError");
      specification.error->SetMoreInfo(ListMissingFiles(components_.GetAll()[i - 1]));
    }
  }
  PrepareRoots();
}

void Opening::PrepareRoots() const {
  // With editors wanted, the roots are left to OpenEditors.
  if (!loadsOnly_) return;
  for (const VekIPLMComponent_var& root : roots_.GetAll())
    if (VekIDftGenRootOccurrenceMgt_var holder = root; holder && VekIPLMNavReference_var(root))
      holder->Prepare();
}

void Opening::AskApplications() {
  if (!asksApplications_) return;
  const std::unique_ptr<VekListValVekUnicodeString> names(
      VekMetaClass::ListOfSupportingClasses(VekIDftGenLoad3DDataDelegation::ClassName()));
  if (!names) return;
  // Keeps the worst answer: S_FALSE replaces S_OK, a failure replaces both, and nothing improves
  // it again. S_FALSE, a failure and S_OK in turn end as E_FAIL. An application that cannot be
  // created counts as S_OK.
  HRESULT all = S_OK;
  for (const VekUnicodeString& name : *names) {
    VekIDftGenLoad3DDataDelegation_var application;
    VekInstantiateComponent(name.ConvertToChar(), VekIDftGenLoad3DDataDelegation::ClassId(),
                            application.ReceiveAny());
    const HRESULT own = application ? application->LoadViews(views_) : S_OK;
    if (FAILED(own)) all = E_FAIL;
    if (own != S_OK && SUCCEEDED(all)) all = S_FALSE;
  }
  if (all == S_OK) return;
  // The answer concerns all views together, so the error names none and is put on the first
  // object. There must be one, which OpenSpecifications ensures by refusing an empty list.
  VekDrwViewLoadError_var& error = specifications_.front().error;
  error = new VekDrwViewLoadError(nullptr, loadsOnly_, "Load3DSpecExternalApplicationError");
  if (SUCCEEDED(all)) error->SetInformationOnErrorType(VekErrorWarning);
}

void Opening::ReloadFilters() const {
  Objects reloaded;
  for (const VekIDftGenFilter_var feature : filters_) {
    VekBaseUnknown_var filter;
    // Several features can lead to the same filter object, which is then reloaded once.
    if (FAILED(feature->GetFilterObject(VekBaseUnknown::ClassId(), filter.ReceiveAny())) || !filter ||
        reloaded.Locate(filter))
      continue;
    reloaded.Append(filter);
    VekDftGenPVSServices::ReloadPVSSpec(filter);
  }
}

}  // namespace

// S_OK means that the objects were gone through, not that their data is there. Failed links and
// components show up in the errors alone.
HRESULT OpenSpecifications(const Objects& objects, Objects* errors,
                           const VekVUDNavOpenParameters* parameters) {
  if (!objects.Size()) return E_INVALIDARG;
  Opening opening(parameters);
  opening.Run(objects);
  if (errors) opening.GetErrors(*errors);
  return S_OK;
}

HRESULT OpenRoots(const VekListPtrVekIPLMComponent& roots, VekIDrawing* drawing, bool withEditors) {
  VekIPLMOpen* services = VekPLMServices::GetOpenServices();
  if (!roots.Size() || !services) return E_FAIL;
  HRESULT rc = E_FAIL;
  {
    // The block ends before the drawing is redrawn, so the former rendering style is back by then.
    PlainRendering plain;
    // Both values contain the bit 0x4000000 of kWithoutEditors, so even with editors wanted Open
    // is told to leave them out, and OpenEditors follows as a step of its own. The two differ only
    // in 0x1000.
    constexpr int kWithEditorsToo = 0x4804020, kDataOnly = 0x4805020;
    const VekVUDNavOpenParameters parameters(withEditors ? kWithEditorsToo : kDataOnly);
    Objects loaded;
    if (SUCCEEDED(services->Open(roots, parameters, 1, 0, loaded))) rc = S_OK;
    if (withEditors) OpenEditors(*services, roots);
  }
  // Happens after a failed opening too, since part of the data may have been loaded; the result
  // still tells of the failure.
  if (drawing) {
    ForgetStatus(drawing);
    VekDbiSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(drawing);
  }
  return rc;
}
