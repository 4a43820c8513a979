/*
 * Answers what a generative view needs to know about its links: a summed stamp that shows change,
 * placements, and a preview with its box. A caller opens a use for its context with InitUse, asks,
 * and closes it with EndUse. VekDftGenViewLinksAnalyzerExt counts uses per context, and Ask routes
 * each question to that context's VekDftViewLinkAnalyzerBuffer. The buffer holds links, context
 * and preview during the use, and gives stamps, placements and previews only while ready_ is set.
 * Stamps of links are kept under VekDftTSData keys in a generation buffer, so they need not be
 * worked out again.
 */
#include "loading/links_analyzer.h"

#include "links/generation_context.h"
#include "links/link_table.h"
#include "links/pvs_services.h"
#include "links/update_stamps.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/updates.h"
#include "platform/features/fields.h"
#include "platform/part/features.h"
#include "platform/products/components.h"
#include "platform/products/filters.h"
#include "platform/products/structure.h"
#include "platform/runtime/system.h"
#include "platform/styles/styles.h"
#include "startup/alias.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDftTSData, VekStandalone, VekNull)
VEK_EXTENSION(VekDftViewLinkAnalyzerBuffer, VekStandalone, VekNull)
VEK_ANSWERS(VekDftViewLinkAnalyzerBuffer, VekIDftGenViewLinksAnalyzer)
VEK_EXTENSION(VekDftGenViewLinksAnalyzerExt, VekDataExtension, "DrwGenViewLinks", "VekDftGenTmpViewLinks")
VEK_ANSWERS(VekDftGenViewLinksAnalyzerExt, VekIDftGenViewLinksAnalyzer)
VEK_ANSWERS(VekDftGenViewLinksAnalyzerExt, VekIDftGenLinksUse)

using Stamps = VekDftGenUpdateStampServices;

// Writes only when both the development stage and the trace are on. The callers build the text
// beforehand in either case.
static void Note(const std::string& text, int stamp) {
  if (VekDevelopmentStage() && Trace::DRW_GEN_UPDATE_STATUS.IsActive())
    Trace::DRW_GEN_UPDATE_STATUS.TraPutLN("DRW_GEN_UPDATE_STATUS: " + text + std::to_string(stamp));
}
// ---- Keys ----

VekDftTSData::VekDftTSData(const Links& links, VekIDftGenVersion* version, const vekDftGenRepPolicy* policy,
                           const int* algorithms)
    : links_(links), isList_(true), policy_(policy ? *policy : 0), algorithms_(algorithms ? *algorithms : 0) {
  // Without a version, version_ keeps its initial value, and such keys still compare equal to each
  // other.
  if (version) version->GetGenVersion(&version_);
}
// Delegates to the list constructor, with an empty list for a null link, and then corrects
// isList_. The flag keeps a single link apart from a list that happens to hold just that link,
// because the two are stamped in different ways.
VekDftTSData::VekDftTSData(VekIDftLinkableObject* link, VekIDftGenVersion* version,
                           const vekDftGenRepPolicy* policy, const int* algorithms)
    : VekDftTSData(link ? Links{link} : Links(), version, policy, algorithms) {
  isList_ = false;
}

// A key without links equals nothing, not even itself, so a result stored under it is never found
// by comparison. The links must match in number and in order: the keys (A, B) and (B, A) differ.
int VekDftTSData::IsEqual(const VekBaseUnknown* object) const {
  auto* other = dynamic_cast<const VekDftTSData*>(object);
  return other && links_.Size() && isList_ == other->isList_ && policy_ == other->policy_ &&
         version_ == other->version_ && algorithms_ == other->algorithms_ &&
         std::equal(links_.begin(), links_.end(), other->links_.begin(), other->links_.end(),
                    [](const auto& a, const auto& b) { return SUCCEEDED(a->Compare(b)); });
}

// Only the links count here, which is enough for equal keys to share a hash. Keys that differ in
// version, policy or algorithms land on the same value and are told apart by IsEqual. The sum
// wraps harmlessly, being unsigned.
std::size_t VekDftTSData::GetHash() const {
  std::size_t hash = 0;
  for (const VekIDftLinkableObject_var& link : links_) hash += VekHashOfTarget(*link);
  return hash;
}

// ---- One use ----

VekDftViewLinkAnalyzerBuffer::VekDftViewLinkAnalyzerBuffer(VekIDftGenViewLinks* links) : viewLinks_(links) {}

// Resets everything left from an earlier use before it looks at the new context. A view with
// broken links still answers S_OK, but ready_ stays false and links_ stays empty, so the later
// questions fail with E_FAIL rather than this call.
HRESULT VekDftViewLinkAnalyzerBuffer::InitUse(VekDftGenContext* context) {
  if (!viewLinks_) return E_UNEXPECTED;
  ready_ = false;
  links_.RemoveAll();
  preview_.Reset();
  context_ = context;
  if (!context) return E_INVALIDARG;
  unsigned broken = 0;
  // Set only after context_ is known to be non-null. ComputePreview and GetBoundingBox rely on
  // this when they dereference context_ after testing ready_ alone.
  ready_ = SUCCEEDED(viewLinks_->GetNbBrokenLinks(&broken)) && !broken;
  if (ready_) viewLinks_->GetPositiveEntryFeatures(links_);
  return S_OK;
}

// Clears ready_ together with context_, so that no question can reach a context that is gone. A
// null context is refused and leaves the use as it was.
HRESULT VekDftViewLinkAnalyzerBuffer::EndUse(VekDftGenContext* context) {
  if (!viewLinks_) return E_UNEXPECTED;
  if (!context) return E_INVALIDARG;
  ready_ = false;
  links_.RemoveAll();
  preview_.Reset();
  context_ = nullptr;
  return S_OK;
}

// The links are themselves a feature, and the view is its father. The answer is null if the links
// are no feature.
VekISpecObject_var VekDftViewLinkAnalyzerBuffer::View() const {
  VekISpecObject_var feature = viewLinks_;
  return feature ? feature->GetFather() : VekISpecObject_var();
}

// True for an empty list as well, so the caller tests the number of links first.
static bool AreWorkspaceFilters(const VekDftTSData::Links& links) {
  return std::all_of(links.begin(), links.end(),
                     [](const auto& link) { return VekIWSPPVS_var(link->GetLinkedObject(0)) != nullptr; });
}

// Adds up the stamps of all links and the style stamp of the view. A change in any of them
// normally moves the total, although two opposite changes could cancel out: 10 + 20 and 11 + 19
// both give 30. The total is meant for comparing with an earlier one, not for ordering in time.
HRESULT VekDftViewLinkAnalyzerBuffer::GetCumulatedTS(VekDftGenContext* context, int& stamp, int& second) {
  if (!viewLinks_) return E_UNEXPECTED;
  if (!ready_ || !links_.Size()) return E_FAIL;
  constexpr int kObjectKeys = 4, kIntegers = 1;
  VekDrwGenBuffer* known = VekDrwGenBufferMgr::GetDrwGenBuffer(VekDrwStatusTestBuffer, "TimeStampLinkable",
                                                               kObjectKeys, kIntegers);
  // Policy and algorithms become part of each key, so results found under other settings are not
  // reused. If the context has no policy to give, 0 stands in for it.
  vekDftGenRepPolicy policy;
  if (FAILED(GetRepPolicyFromGenContext(context, policy))) policy = vekDftGenRepPolicy(0);
  int algorithms = 0;
  GetTSAlgoFromGenContext(context, algorithms);
  VekISpecObject_var view = View();
  VekIDftGenVersion_var version = view;
  VekDebugTimestamp_var record = VekGetTimestampRecord();
  if (record) record->BeginViewTSRecord(context);

  // Unsigned, because overflow of a signed int would be undefined. The final cast brings the same
  // bits back into an int.
  unsigned total = 0;  // wraps
  auto add = [&](const VekHandle<VekDftTSData>& key) {
    total += static_cast<unsigned>(GetLinkTS(key, known));
  };
  // Several workspace filters are stamped together through their common manager, under one list
  // key. As soon as one link is something else, each link gets a key and a stamp of its own.
  if (links_.Size() > 1 && AreWorkspaceFilters(links_))
    add(new VekDftTSData(links_, version, &policy, &algorithms));
  else
    for (const VekIDftLinkableObject_var& link : links_)
      add(new VekDftTSData(link, version, &policy, &algorithms));
  VekIDftComponentWithGVS_var styled = view;
  int style = styled ? styled->GetGVSTimeStamp() : 0;
  total += static_cast<unsigned>(style);

  stamp = static_cast<int>(total);
  // A constant: only the first stamp carries information.
  second = 1;
  if (record) {
    record->AddGVSTSInfo(style);
    record->EndViewTSRecord(stamp);
  }
  Note("Final Cumulated TS = ", stamp);
  return S_OK;
}

// Looks the key up first and computes only when there is no buffer or no entry. A single link is
// worth its target plus the path that leads there, for instance 40 + 7 = 47; a list key goes to
// GetMultiPVSTS. The result is stored even when it is 0, so a later lookup of an equal key can
// return that 0 without asking again.
int VekDftViewLinkAnalyzerBuffer::GetLinkTS(VekDftTSData* key, VekDrwGenBuffer* known) {
  VekDebugTimestamp_var record = VekGetTimestampRecord();
  if (record) record->BeginLinkTSRecord(key);
  int stamp = 0;
  if (!known || FAILED(known->GetInfo(key, 1, &stamp))) {
    if (VekIDftLinkableObject* link = key->GetLink())
      stamp = static_cast<int>(static_cast<unsigned>(GetFeatureTS(link->GetLinkedObject(1))) +
                               static_cast<unsigned>(GetPathOfInstancesTS(*key)));
    else
      stamp = GetMultiPVSTS(key->GetLinks());
    Note("global TS for link = ", stamp);
    if (known) known->AddInfo(key, 1, 0, &stamp);
  }
  if (record) record->EndLinkTSRecord(stamp);
  return stamp;
}

// ---- What a link leads to ----

static constexpr int kFirstWithToolGraphics = 6212000;

// -1 when they count for nothing.
static int GraphicStamp(const VekISpecObject_var& feature, int version, bool withoutTools) {
  // With withoutTools set, a tool yields -1 and anything else its own graphic stamp. Otherwise a
  // tool in a recent enough view has its own persistent stamp, while for the rest the stamp of the
  // whole part is taken, or of the feature itself if it is not a mechanical one.
  bool isTool = VekIBasicTool_var(feature) != nullptr;
  if (withoutTools) return isTool ? -1 : VekMfPartGraphicTimeStamp(feature);
  if (isTool && version >= kFirstWithToolGraphics)
    return VekMmrGraphicPersistentServices::GetGraphicTimeStamp(feature);
  VekIMechanicalFeature_var mechanical = feature;
  return VekMfPartGraphicTimeStamp(mechanical ? mechanical->GetPart() : feature);
}

// An object that can detect its own updates is asked first, and nothing else is added to its
// answer; a failure counts as 0. Only other features fall back on their update stamp plus a
// graphic stamp. An object of neither kind, or a null target, gives 0.
int VekDftViewLinkAnalyzerBuffer::GetFeatureTS(VekBaseUnknown* target) {
  if (!target) return 0;
  int stamp = 0, second = 0;
  if (VekIDftGenUpdateDetection_var source = target) {
    if (FAILED(source->GetUpdateStamp(stamp, second, context_))) stamp = 0;
  } else if (VekISpecObject_var feature = target) {
    // The default applies when there is no context, and it makes tools count with their own
    // graphics as in recent views.
    int version = kFirstWithToolGraphics;
    if (context_) context_->GetCurrentViewVersion(version);
    // The lower bound of 0 turns the -1 of a tool that does not count into no contribution: an own
    // stamp of 40 then stays 40 instead of becoming 39.
    int graphic = std::max(GraphicStamp(feature, version, VekFields(View()).GetBoolean("DrwOldToolTS")), 0);
    int own = feature->GetUpdateStamp();
    if (VekDebugTimestamp_var record = VekGetTimestampRecord())
      record->AddFeatureTSInfo(graphic, own, nullptr);
    stamp = own + graphic;
  }
  if (VekDevelopmentStage() && Trace::DRW_GEN_UPDATE_STATUS.IsActive()) {
    std::string name = GetAliasOf(target).ToStdString();
    // Walks up through the fathers and puts each name in front, so the outermost one comes first
    // in the trace.
    for (VekISpecObject_var father = target; father && (father = father->GetFather());)
      name = GetAliasOf(father).ToStdString() + "\\" + name;
    Note("object name = " + name + ", type = " + target->IsA() + ", TS = ", stamp);
  }
  if (VekDebugTimestamp_var record = VekGetTimestampRecord())
    record->AddLinkIdentifierInfo(GetAliasOf(target));
  return stamp;
}

// Sums the stamps of what lies between the root and the target, so that a change to an instance on
// the way is noticed even if the target itself is untouched. The names are gathered for the trace
// only and do not affect the result.
int VekDftViewLinkAnalyzerBuffer::GetPathOfInstancesTS(const VekDftTSData& key) {
  VekIDftLinkableObject* link = key.GetLink();
  if (!link) return 0;
  VekDebugTimestamp_var record = VekGetTimestampRecord();
  unsigned total = 0;  // wraps
  std::string names;
  auto add = [&](VekBaseUnknown* object, int stamp) {
    total += static_cast<unsigned>(stamp);
    std::string name = GetAliasOf(object).ToStdString();
    names += (names.empty() ? "" : "\\") + name;
    if (record) record->AddPathOfInstancesTSInfo(stamp, name.c_str());
  };

  // With the path algorithm the graphic properties count too, for the product and for every
  // instance. The product adds nothing but those properties, whereas an instance also adds its own
  // stamp.
  if (Stamps::DecodeAlgoTS(key.GetAlgorithms(), VekDftTSPath)) {
    auto graphics = [&](VekBaseUnknown* object) {
      return Stamps::GetPrdGraphicPropsTS(VekIPrdObject_var(object), key.GetVersion(), key.GetAlgorithms());
    };
    VekIProduct_var product = link->GetProduct();
    if (product) add(product, graphics(product));
    VekListValVekIPrdObject_var path;
    link->GetPathOfInstances(path);
    // Without the path algorithm, only components on the path are counted, and a link that leads
    // to products gets 0 from here.
    for (const VekIPrdObject_var& instance : path)
      add(instance, Stamps::GetPrdObjectTS(instance) + graphics(instance));
  } else if (!VekIPLMProducts_var(link->GetLinkedObject(1))) {
    VekListPtrVekIPLMComponent components;
    link->GetComponentsOfPath(components);
    for (VekIPLMComponent* component : components)
      if (component) add(component, Stamps::GetPrdObjectTS(VekBaseUnknown_var(component)));
  }
  Note("path of instances : " + names + ", TS = ", static_cast<int>(total));
  return static_cast<int>(total);
}

// Links that do not lead to a workspace filter are skipped. Fewer than two filters need no common
// manager and give 0, as does a manager that cannot be found or cannot tell its stamp.
int VekDftViewLinkAnalyzerBuffer::GetMultiPVSTS(const VekDftTSData::Links& links) {
  VekListValVekBaseUnknown_var filters;
  for (const VekIDftLinkableObject_var& link : links)
    if (VekIWSPPVS_var filter = link->GetLinkedObject(0)) filters.Append(filter);
  VekBaseUnknown_var manager;
  int stamp = 0, second = 0;
  if (filters.Size() < 2 || FAILED(VekDftGenPVSServices::GetMultiPVSManager(filters, manager))) return 0;
  VekIDftGenUpdateDetection_var source = manager;
  return source && SUCCEEDED(source->GetUpdateStamp(stamp, second, context_)) ? stamp : 0;
}

// ---- Placements ----

HRESULT VekDftViewLinkAnalyzerBuffer::GetRelativeTransformation(VekDftGenContext*, VekBaseUnknown* support,
                                                                VekBaseUnknown* object,
                                                                VekMathTransformation** transformation) {
  // Succeeds with a default placement if the object cannot be moved. The caller receives a newly
  // allocated transformation and has to delete it; on a failure the pointer is left untouched.
  if (!viewLinks_ || !links_.Size()) return E_UNEXPECTED;
  if (!object || !support || !transformation) return E_INVALIDARG;
  if (!ready_) return E_FAIL;
  auto placement = std::make_unique<VekMathTransformation>();
  VekIPrdObject_var root;
  viewLinks_->GetRootContext(root.Receive());
  if (VekIMovable_var movable = object) {
    // A position is already relative to the root context, so the relative computation is needed
    // only for another support.
    if (root == support)
      movable->GetPosition(*placement);
    else
      movable->GetRelativePosition(*placement, support, 0, 1);
  }
  *transformation = placement.release();
  return S_OK;
}

// Places an object either through a scene or by its own position. The scene is considered only
// with a non-zero mode and exactly one positive link, whose target must be an IPLM state. The
// result is cleared early, so once the arguments are accepted, a failure leaves null there. On
// success the caller owns the transformation.
HRESULT VekDftViewLinkAnalyzerBuffer::GetObjectTransformation(VekDftGenContext*, VekBaseUnknown* object,
                                                              VekMathTransformation** transformation,
                                                              int mode) {
  if (!viewLinks_) return E_UNEXPECTED;
  if (!object || !context_ || !transformation) return E_INVALIDARG;
  *transformation = nullptr;
  if (!ready_) return E_FAIL;
  auto placement = std::make_unique<VekMathTransformation>();
  VekDftTSData::Links links;
  if (mode) viewLinks_->GetPositiveLinks(links);
  // The list counts from 1, so links[1] is its only entry.
  VekIPLMState_var scene = links.Size() == 1 ? links[1]->GetLinkedObject(1) : VekBaseUnknown_var();
  VekIMovable_var movable = object;
  // Stays at its default unless the old positioning mode applies, and then holds the reference
  // position. If that position cannot be had, the condition below fails and so does the whole
  // call.
  VekMathTransformation reference;
  HRESULT rc = E_FAIL;
  if (scene)
    rc = scene->GetTransformation(object, *placement);
  else if (movable && !(mode && viewLinks_->IsAnOldPositioningMode() &&
                        FAILED(viewLinks_->GetReferencePosition(reference))))
    rc = movable->GetPosition(*placement);
  if (FAILED(rc)) return rc;
  // Expresses the position relative to the reference: a reference shifted by 10 and an object at
  // 25 give 15. A scene's answer is used as it comes.
  if (!scene) *placement = reference.Inverse() * *placement;
  *transformation = placement.release();
  return rc;
}

// ---- Previews ----

HRESULT VekDftViewLinkAnalyzerBuffer::ComputePreview() {
  if (!viewLinks_) return E_UNEXPECTED;
  return ready_ ? preview_.Compute(viewLinks_, *context_) : E_FAIL;
}

// Computes the preview if possible and hands out its rep, which is to be given back through
// ReleasePrevisualisationRep. On failure rep and state keep what the caller had in them.
HRESULT VekDftViewLinkAnalyzerBuffer::GetPrevisualisationRep(VekDftGenContext*, Vek3DRep** rep, int& state) {
  if (!rep) return E_INVALIDARG;
  HRESULT answer = ComputePreview();
  if (FAILED(answer)) return answer;
  *rep = preview_.HandOutRep();
  state = preview_.GetState();
  return answer;
}

HRESULT VekDftViewLinkAnalyzerBuffer::ReleasePrevisualisationRep(VekDftGenContext*) {
  if (!viewLinks_) return E_UNEXPECTED;
  preview_.TakeBackRep();
  return S_OK;
}

// Uses Measure rather than ComputePreview, and hands out a copy of the box that the caller must
// delete. The copy stays valid after the use ends.
HRESULT VekDftViewLinkAnalyzerBuffer::GetBoundingBox(VekDftGenContext*, VekMathBox** box) {
  if (!box) return E_INVALIDARG;
  if (!viewLinks_) return E_UNEXPECTED;
  HRESULT answer = ready_ ? preview_.Measure(viewLinks_, *context_) : E_FAIL;
  if (SUCCEEDED(answer)) *box = new VekMathBox(preview_.GetBox());
  return answer;
}

// ---- All uses of a view's links ----

std::vector<VekDftGenViewLinksAnalyzerExt::Use>::iterator VekDftGenViewLinksAnalyzerExt::Find(
    VekDftGenContext* context) {
  // Buffers in uses_ have had a successful InitUse with a non-null context, so GetGenContext can
  // be dereferenced here.
  return std::find_if(uses_.begin(), uses_.end(),
                      [&](const Use& use) { return use.buffer->GetGenContext()->Compare(context) == 0; });
}

HRESULT VekDftGenViewLinksAnalyzerExt::InitUse(VekDftGenContext* context) {
  if (!context) return E_INVALIDARG;
  VekIDftGenViewLinks_var links = GetImpl(0);
  if (links) context->Lock();
  auto use = Find(context);
  // A further use of the same context only raises the count and does not read the links again, so
  // it sees the state the first use found.
  if (use != uses_.end()) {
    ++use->count;
    return S_OK;
  }
  if (!links) return E_UNEXPECTED;
  VekHandle<VekDftViewLinkAnalyzerBuffer> buffer = new VekDftViewLinkAnalyzerBuffer(links);
  HRESULT rc = buffer->InitUse(context);
  // A buffer that could not start is not kept, so no EndUse is owed for it.
  if (SUCCEEDED(rc)) uses_.push_back({buffer, 1});
  return rc;
}

HRESULT VekDftGenViewLinksAnalyzerExt::EndUse(VekDftGenContext* context) {
  if (!context) return E_INVALIDARG;
  auto use = Find(context);
  if (use == uses_.end()) return E_UNEXPECTED;
  // Two calls of InitUse need two of EndUse: the first brings the count from 2 to 1 and keeps the
  // buffer, the second reaches 0 and drops it.
  if (--use->count) return S_OK;
  // This handle keeps the buffer alive after erase, which removes the other one and makes the
  // iterator invalid.
  VekHandle<VekDftViewLinkAnalyzerBuffer> buffer = use->buffer;
  uses_.erase(use);
  buffer->EndUse(context);
  return S_OK;
}

// Finds the buffer for the context and calls the given operation on it. Without an open use the
// answer is E_FAIL. The parameter types come from the operation, and the arguments are passed on
// as lvalues so that references such as stamp and second reach the caller's own variables.
template <class... Parameters, class... Arguments>
HRESULT VekDftGenViewLinksAnalyzerExt::Ask(
    HRESULT (VekDftViewLinkAnalyzerBuffer::*operation)(VekDftGenContext*, Parameters...),
    VekDftGenContext* context, Arguments&&... arguments) {
  if (!context) return E_INVALIDARG;
  auto use = Find(context);
  if (use == uses_.end()) return E_FAIL;
  // Holds the buffer for the length of the call, even if the operation should lead to the end of
  // this use and its removal from uses_.
  VekHandle<VekDftViewLinkAnalyzerBuffer> buffer = use->buffer;
  return (buffer.Get()->*operation)(context, arguments...);
}

using Buffer = VekDftViewLinkAnalyzerBuffer;
HRESULT VekDftGenViewLinksAnalyzerExt::GetCumulatedTS(VekDftGenContext* context, int& stamp, int& second) {
  return Ask(&Buffer::GetCumulatedTS, context, stamp, second);
}
HRESULT VekDftGenViewLinksAnalyzerExt::GetPrevisualisationRep(VekDftGenContext* context, Vek3DRep** rep,
                                                              int& state) {
  return Ask(&Buffer::GetPrevisualisationRep, context, rep, state);
}
HRESULT VekDftGenViewLinksAnalyzerExt::ReleasePrevisualisationRep(VekDftGenContext* context) {
  return Ask(&Buffer::ReleasePrevisualisationRep, context);
}
HRESULT VekDftGenViewLinksAnalyzerExt::GetBoundingBox(VekDftGenContext* context, VekMathBox** box) {
  return Ask(&Buffer::GetBoundingBox, context, box);
}
HRESULT VekDftGenViewLinksAnalyzerExt::GetRelativeTransformation(VekDftGenContext* context,
                                                                 VekBaseUnknown* support,
                                                                 VekBaseUnknown* object,
                                                                 VekMathTransformation** transformation) {
  return Ask(&Buffer::GetRelativeTransformation, context, support, object, transformation);
}
HRESULT VekDftGenViewLinksAnalyzerExt::GetObjectTransformation(VekDftGenContext* context,
                                                               VekBaseUnknown* object,
                                                               VekMathTransformation** transformation,
                                                               int mode) {
  return Ask(&Buffer::GetObjectTransformation, context, object, transformation, mode);
}
