/*
 * Builds the instance of a part and adds records for its threads to its solids. PrepareThreads
 * first looks for an equal part among those already done and copies its records; otherwise a
 * Threads object asks the request of each solid, and those of its children, for representations
 * and sorts them into thread bodies, tops and symbols. Thread bodies are noted as created, and the
 * destructor settles whether they stay for the view. Kept ones are listed in a table by view, and
 * a view's entry is cleared when its threads are prepared anew.
 */
#include "preprocessing/part_instance.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "interfaces/generated_view.h"
#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/operators.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/documents.h"
#include "preprocessing/body_cutter.h"
#include "preprocessing/info_records.h"
#include "preprocessing/placed_box.h"
#include "startup/traces.h"

// A feature leads to the container of its part.
static VekIPrtContainer_var FindPrtContainer(const VekBaseUnknown_var& part) {
  if (VekIPrtContainer_var container = part) return container;
  VekILinkableObject_var feature = part;
  VekIContainerOfDocument_var document =
      feature ? VekBaseUnknown_var(feature->GetDocument()) : VekBaseUnknown_var();
  return document ? VekIPrtContainer_var(document->GetSpecContainer()) : VekIPrtContainer_var();
}

VekPartInstance::VekPartInstance(const VekBaseUnknown_var& part, const VekBaseUnknown_var& product,
                                 const VekMathTransformation* placement)
    : VekDocumentInstance("VekPart", part, product, placement), partContainer_(FindPrtContainer(part)) {
  if (partContainer_) SetContainer(partContainer_->GetGeometricContainer());
}

// Points of threads lead to bodies that were made for the view. They stay until it is computed anew, or the
// part is saved.
static std::unordered_map<const VekBaseUnknown*, std::vector<VekBaseUnknown_WR>>& KeptThreads() {
  // Allocated once and never deleted, so no destructor runs for it at exit.
  static auto& kept = *new std::unordered_map<const VekBaseUnknown*, std::vector<VekBaseUnknown_WR>>;
  return kept;
}
static void RemoveKeptThreads(const VekBaseUnknown* view) {
  // Takes the entry out before touching the bodies, so a second call for the same view finds
  // nothing. A body that is gone or already null is passed over.
  const auto kept = KeptThreads().extract(view);
  if (kept.empty()) return;
  for (const VekBaseUnknown_WR& known : kept.mapped())
    if (const VekBody_var body = known.Get(); body && !body->IsNull()) body->remove(0);
}

// Enters the created bodies in the table when the view keeps them. This must come before
// RemoveCreatedBodies, which is called in either case.
VekPartInstance::~VekPartInstance() {
  if (threadsAreKeptFor_)
    for (const VekBody_var& body : created_) {
      constexpr int kLetGo = 1;
      if (body->IsNull()) continue;
      body->SetState(kLetGo);
      KeptThreads()[threadsAreKeptFor_].emplace_back(body);
    }
  RemoveCreatedBodies(!threadsAreKeptFor_);
}

// ---- Threads ----

// Asks the requests of a part for their thread representations, and makes records of what they hold.
class VekPartInstance::Threads {
 public:
  Threads(VekPartInstance& part, ThreadPreparation& preparation);
  void AddOfRecord(const std::shared_ptr<VekDrwSolStruct>& record);

 private:
  using Representations = std::vector<VekBaseUnknown_var>;
  VekBaseUnknown_var FindRequest(const VekDrwSolStruct& record);
  void SetViewVersion();
  void AppendRepresentations(VekIDftGenRequest& request, VekDftGenContext& context, Representations& out,
                             VekBaseUnknown* source);
  void AppendThoseOfChildren(VekIDftGenRequest& request, Representations& out);
  void AddThread(VekIDftGenSRThread& thread, const VekDrwSolStruct& record);
  void AddThreadTop(const VekBaseUnknown_var& representation);
  void AddSymbol(VekIDftGenSRThread2DSymbol& symbol, VekDrwSolStruct& record);
  std::shared_ptr<VekDrwSolStruct> AddRecord(VekBody* body, const VekDrwSolStruct& like, int bodyClass);

  VekPartInstance& part_;
  ThreadPreparation& preparation_;
  VekDftGenContext_var context_;
  // Belongs to the record in work, without its decorator; AddOfRecord sets it, and AddRecord puts
  // it into the new records.
  VekBaseUnknown_var request_;
  // Holds the implementations already asked, so that records which share a feature yield its
  // threads only once.
  std::unordered_set<VekBaseUnknown*> prepared_;
};

static VekDftGenContext_var CreateThreadContext(const ThreadPreparation& preparation, bool unfolded) {
  VekDftGenContext_var context = new VekDftGenContext;
  for (const VekMathPlane& plane : preparation.planes) context->AddProjectionPlane(plane);
  context->AddDescription(preparation.screwsAsWhole ? "Screw" : "Thread");
  context->AddDescription("BeforeHlr");
  context->AddDescription("Thread2DSymbol");
  for (const VekMathPlane& cut : preparation.cuts) context->AddCut(cut);
  if (unfolded) context->AddDescription("Unfolded");
  if (preparation.simplifiedScrews) context->AddDescription("BodyScrewSimplified");
  if (preparation.isCut) context->AddDescription("Cut");
  return context;
}

// Also tells the part, through threadsAreKeptFor_, that its bodies must outlive it; this takes a
// view feature that reports mode 1.
VekPartInstance::Threads::Threads(VekPartInstance& part, ThreadPreparation& preparation)
    : part_(part), preparation_(preparation), context_(CreateThreadContext(preparation, part.unfolded_)) {
  if (VekIDftGenView_var view = FindViewFeature(preparation.view)) {
    VekIUnknownList_var views = new VekIUnknownListImpl;
    views->Add(0, view);
    context_->SetViews(views);
    int keeps = 0;
    if (SUCCEEDED(view->GetWireframeModeB(&keeps)) && keeps == 1) part.threadsAreKeptFor_ = view->GetImpl(0);
  }
  context_->Transform(part.GetTransformation());
  SetViewVersion();
}

void VekPartInstance::Threads::SetViewVersion() {
  const int version = VekGetViewVersion(FindViewFeature(preparation_.view));
  if (version >= 0) context_->SetCurrentViewVersion(version);
}

// Null when the record has no feature, or when the feature was asked before. The check uses the
// feature as the record holds it, before a decorator is taken off.
VekBaseUnknown_var VekPartInstance::Threads::FindRequest(const VekDrwSolStruct& record) {
  VekBaseUnknown_var request = record.LinkableFeature;
  if (!request || !prepared_.insert(request->GetImpl(0)).second) return nullptr;
  if (VekI2DLGenRequestDecorator_var decorator = request) request = decorator->GetDecorated();
  if (VekIMechanicalTool_var body = request) context_->SetLastShapeFeature(body->GetLastShape());
  return request;
}

// Collects all representations before making records of them. Each is treated as the first kind
// that fits, in the order thread, top, symbol; one that fits none is dropped.
void VekPartInstance::Threads::AddOfRecord(const std::shared_ptr<VekDrwSolStruct>& record) {
  request_ = FindRequest(*record);
  VekIDftGenRequest_var request = request_;
  if (!request) return;
  Representations representations;
  AppendRepresentations(*request, *context_, representations, nullptr);
  AppendThoseOfChildren(*request, representations);
  for (const VekBaseUnknown_var& representation : representations) {
    if (VekIDftGenSRThread_var thread = representation)
      AddThread(*thread, *record);
    else if (VekIDftGenSRThreadTopFromTR_var(representation))
      AddThreadTop(representation);
    else if (VekIDftGenSRThread2DSymbol_var symbol = representation)
      AddSymbol(*symbol, *record);
  }
}

// `source` is the child that is asked, or null for the request of the record itself; only with a
// child is the origin set.
void VekPartInstance::Threads::AppendRepresentations(VekIDftGenRequest& request, VekDftGenContext& context,
                                                     Representations& out, VekBaseUnknown* source) {
  VekIUnknownList_var list;
  // Stays a failure when the call throws, so that the list is then ignored.
  HRESULT rc = E_FAIL;
  try {
    rc = request.GetSymbolicRep(&context, preparation_.factory, VekIDftGenSymbolicRep::ClassId(),
                                list.Receive());
  } catch (const VekErrorPtr<VekError>&) {  // a thread that cannot be computed leaves the others
  }
  if (FAILED(rc) || !list) return;
  unsigned count = 0;
  list->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var representation;
    list->Item(i, representation.Receive());
    if (!representation) continue;
    if (VekIDftGenSymbolicRep_var symbolic = source ? representation : VekBaseUnknown_var())
      if (VekILinkableObject_var(source)) symbolic->SetOrigin(source);
    out.push_back(representation);
  }
}

// Of a body of technological results, only those are asked.
static bool AsksTechnologicalResultsOnly(const VekBaseUnknown_var& request) {
  // True only for a thread body whose second object has mechanical properties and is not
  // deactivated. If one of the questions fails, the children are not restricted.
  VekITerBody_var body = request;
  int isThread = 0;
  if (!body || FAILED(body->IsThread(&isThread)) || !isThread) return false;
  VekBaseUnknown_var first, second;
  if (FAILED(body->GetFirstObject(first.Receive())) || FAILED(body->GetSecondObject(second.Receive())))
    return false;
  VekIMechanicalProperties_var properties = second;
  return properties && properties->IsDeactivated() != 1;
}

void VekPartInstance::Threads::AppendThoseOfChildren(VekIDftGenRequest& request, Representations& out) {
  VekDftGenRequestWithMatrix* array = nullptr;
  int count = 0;
  if (FAILED(request.GetGenRequest(context_, &array, &count)) || !count) return;
  std::unique_ptr<VekDftGenRequestWithMatrix[]> children(array);
  const bool resultsOnly = AsksTechnologicalResultsOnly(request_);
  for (int i = 0; i < count; ++i) {
    VekIDftGenRequest_var child = children[i].GetGenRequest();
    if (!child || (resultsOnly && !VekITerTechRes_var(child))) continue;
    // Each child starts from a copy of the part's context, so the matrix of one does not move the
    // next.
    VekDftGenContext_var context = new VekDftGenContext(*context_);
    if (children[i].GetTransfo()) context->Transform(*children[i].GetTransfo());
    AppendRepresentations(*child, *context, out, child);
  }
}

// PrepareThreads relies on the new record landing at the end of the part's solids to tell new from
// old. The feature comes from request_, so this may be called only while AddOfRecord is at work.
std::shared_ptr<VekDrwSolStruct> VekPartInstance::Threads::AddRecord(VekBody* body,
                                                                     const VekDrwSolStruct& like,
                                                                     int bodyClass) {
  auto record = std::make_shared<VekDrwSolStruct>();
  record->Body = record->RetrievedBody = body;
  record->LinkableFeature = request_;
  record->JournalList.emplace();
  record->Flags = like.Flags;
  record->RequestInfo = like.RequestInfo;
  record->ResultInfo = like.ResultInfo;
  record->BodyClass = bodyClass;
  part_.AddSolid(record);
  return record;
}

// Deletes the list that the caller received and returns a copy of it; null gives an empty list.
template <class T>
static T TakeList(T* list) {
  std::unique_ptr<T> owned(list);
  return owned ? *owned : T();
}

void VekPartInstance::Threads::AddThread(VekIDftGenSRThread& thread, const VekDrwSolStruct& record) {
  VekBaseUnknown_var object, simplified, face;
  if (FAILED(thread.GetThreadObject(object.Receive()))) return;
  VekBody_var body = object;
  if (!body) return;
  part_.AddCreatedBody(body);
  // Applies if the thread does not tell its mode: 1 makes a kThread, while 0 or less makes a
  // kThreadInHole.
  int mode = 1;
  thread.GetThreadMode(&mode);
  auto made = AddRecord(body, record, mode > 0 ? VekDrwSolStruct::kThread : VekDrwSolStruct::kThreadInHole);

  VekListPtrVekEdge* edges = nullptr;
  VekListPtrVekFace* faces = nullptr;
  // Each list is optional: where a call fails, the record keeps what it had. `edges` can serve
  // twice because TakeList has deleted the first list by then.
  if (SUCCEEDED(thread.GetFirstEdges(&edges))) made->Edges = TakeList(edges);
  if (SUCCEEDED(thread.GetFaces(&faces))) made->Faces = TakeList(faces);
  if (SUCCEEDED(thread.GetSecondEdges(&edges))) made->SecondEdges = TakeList(edges);
  if (SUCCEEDED(thread.GetSecondObject(face.Receive()))) made->AuxiliaryFace = face;

  if (SUCCEEDED(thread.GetAuxiliaryObject(simplified.Receive())))
    if (VekBody_var screw = simplified) {
      // Registered even when simplified screws are not wanted, since the body exists in any case.
      // The two lists below grow together, so a body and its owner have the same index.
      part_.AddCreatedBody(screw);
      if (preparation_.simplifiedScrews) {
        preparation_.simplifiedBodies.push_back(screw);
        preparation_.simplifiedOwners.push_back(&part_);
      }
    }

  VekISpecObject_var feature, placementFeature;
  if (FAILED(thread.QueryOnQueryObject(VekISpecObject::ClassId(), feature.ReceiveAny()))) return;
  VekDftGenThreadPlacement placement;
  VekUnicodeString label;
  if (FAILED(thread.GetThreadPlacementAndQuery(&placement, VekISpecObject::ClassId(),
                                               placementFeature.ReceiveAny(), &label))) {
    // A failed call may have filled these in part, so the record gets a default placement and an
    // empty label instead.
    placement = VekDftGenThreadPlacement();
    label = "";
  }
  made->ThreadInfo = VekBaseUnknown_var(new VekDrwHLRInfoThread(
      feature, placementFeature, VekString(label.ConvertToChar()), placement.transformation));
}

void VekPartInstance::Threads::AddThreadTop(const VekBaseUnknown_var& representation) {
  // The count serves as the index, which puts the top at the end; PrepareThreads notices new tops
  // by the same count.
  unsigned count = 0;
  preparation_.threadTops->Count(&count);
  preparation_.threadTops->Add(count, representation);
  VekIDftGenSymbolicRep_var symbolic = representation;
  if (!symbolic) return;
  if (VekIDftLinkableObject_var link = part_.GetDftLinkableObject())
    symbolic->SetInstanceContext(link->GetObjectInContext());
  symbolic->SetPlacement(&part_.GetTransformation());
}

void VekPartInstance::Threads::AddSymbol(VekIDftGenSRThread2DSymbol& symbol, VekDrwSolStruct& record) {
  record.ThreadSymbols.Append(VekBaseUnknown_var(&symbol));
  part_.threadSymbols_.emplace_back(&symbol);
  VekBody_var one;
  VekListPtrVekFace* faces = nullptr;
  VekListPtrVekBody* bodies = nullptr;
  VekListPtrVekBody all;
  if (SUCCEEDED(symbol.GetSymbolBody(one.Receive(), &faces)) && one)
    all.Append(one);
  else if (SUCCEEDED(symbol.GetSymbolBodies(&bodies, &faces)))
    all = TakeList(bodies);
  // The faces are not needed here, but their list must still be deleted.
  TakeList(faces);
  for (VekBody* body : all)
    if (body) AddRecord(body, record, VekDrwSolStruct::kSymbol);
}

// How far the cut runs from the part's own origin; the same for all parts that it does not reach.
static double DescribeCut(const VekMathPlane& cut, const VekPartInstance& part) {
  const bool isReached =
      std::any_of(part.GetSolids().begin(), part.GetSolids().end(), [&](const auto& record) {
        const VekMathBox box = GetBoxOf(*record);
        return !box.IsEmpty() &&
               !PlacedBox(box, part.GetPlacementOf(*record)).IsApart(cut.GetNormal(), cut.GetOrigin());
      });
  const VekMathPoint origin = part.GetTransformation() * VekMathPoint();
  // Measured along the normal and rounded to steps of 1e-8: a cut 12.5 from the origin gives
  // 1250000000. Equal parts that the cut meets at the same depth thus get the same value, wherever
  // they stand.
  return isReached ? std::round((cut.GetOrigin() - origin) * cut.GetNormal() * 1e8) : VekMathInfinite;
}

// What the threads depend on: the bodies, how they are treated, from where they are seen, and the cuts.
static std::vector<double> DescribeThreads(const VekPartInstance& part,
                                           const ThreadPreparation& preparation) {
  // The key has 3 settings, 2 values for each solid, 9 for the turned axes and 1 for each cut, so
  // two solids and one cut give 17.
  std::vector<double> key{double(part.IsUnfolded()), double(preparation.screwsAsWhole),
                          double(preparation.simplifiedScrews)};
  for (const auto& record : part.GetSolids()) {
    const void* request = record->LinkableFeature ? record->LinkableFeature->GetImpl(0) : nullptr;
    key.push_back(static_cast<double>(reinterpret_cast<std::uintptr_t>(request)));
    key.push_back(record->Flags);
  }
  // Only the directions of the axes enter the key. Rounding lets those match that differ by mere
  // arithmetic noise; 0.7071067811865 becomes 70710678.
  for (const VekMathVector& axis : {VekMathVector(1, 0, 0), {0, 1, 0}, {0, 0, 1}}) {
    const VekMathVector placed = part.GetTransformation() * axis;
    for (double value : {placed.GetX(), placed.GetY(), placed.GetZ()}) key.push_back(std::round(value * 1e8));
  }
  for (const VekMathPlane& cut : preparation.cuts) key.push_back(DescribeCut(cut, part));
  return key;
}

void VekPartInstance::PrepareThreads(ThreadPreparation& preparation) {
  // Happens once for a preparation, at the first part for which the view is found, and before new
  // thread bodies are made. Without it, bodies kept from the last computation would remain beside
  // the new ones.
  if (const VekIHlrView_var view = FindViewFeature(preparation.view);
      view && !std::exchange(preparation.hasBegun, true))
    RemoveKeptThreads(view->GetImpl(0));
  const std::vector<double> key = DescribeThreads(*this, preparation);
  if (auto known = preparation.known.find(key); known != preparation.known.end()) {
    // The record is copied, so each part can change its own. AddCreatedBody is not called here:
    // only the part that made the bodies answers for them.
    for (const auto& record : known->second.records) AddSolid(std::make_shared<VekDrwSolStruct>(*record));
    for (const VekBody_var& screw : known->second.simplifiedBodies) {
      preparation.simplifiedBodies.push_back(screw);
      preparation.simplifiedOwners.push_back(this);
    }
    return;
  }
  // Marks where the entries of this part begin: with 4 screws before and 6 after, the last 2 are
  // remembered for equal parts.
  const std::size_t screws = preparation.simplifiedBodies.size();
  unsigned topsBefore = 0, tops = 0;
  preparation.threadTops->Count(&topsBefore);
  Threads threads(*this, preparation);
  const SolidRecords records = GetSolids();  // those that come in meanwhile are threads themselves
  for (const auto& record : records) threads.AddOfRecord(record);
  preparation.threadTops->Count(&tops);
  // Symbols and tops know where their part stands.
  const bool hasSymbols = std::any_of(records.begin(), records.end(),
                                      [](const auto& record) { return record->ThreadSymbols.Size() > 0; });
  // Such a part is not remembered, so an equal one goes through the requests again and gets its
  // own.
  if (tops != topsBefore || hasSymbols) return;
  // What AddRecord appended starts behind the old solids: with 3 before and 5 after, the last 2
  // are remembered. A part without threads is entered too, with empty lists, which spares equal
  // parts the requests.
  preparation.known[key] = {
      {GetSolids().begin() + records.size(), GetSolids().end()},
      {preparation.simplifiedBodies.begin() + screws, preparation.simplifiedBodies.end()}};
}
