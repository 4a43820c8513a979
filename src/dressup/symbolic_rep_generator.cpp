/*
 * Fills one view with the symbolic representations of its 3D sources. ComputeSR drives it:
 * PublishFrom runs each request in its own copy of the context, and StoreGenericSRs puts the
 * answers into the table of the view. Then StoreAdded stores the representations given to AddSR,
 * which may mark dress-up elements as used again, and RemoveUnusedThreads deletes certain threads
 * left without such a mark. AddSR therefore has to come before ComputeSR. A source that fails is
 * undone alone, and count_ gathers the total across both paths.
 */
#include "dressup/symbolic_rep_generator.h"

#include <deque>

#include "dressup/earlier_lines.h"
#include "dressup/face_analysis.h"
#include "dressup/marks_out_of_sight.h"
#include "dressup/published_elements.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_requests.h"
#include "platform/features/services.h"
#include "platform/runtime/system.h"
#include "platform/styles/style_services.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDrwSRGenerator, VekStandalone, VekNull)

static VekUnicodeString TextOf(int value) {
  return VekUnicodeString().BuildFromNum(value);
}

VekDrwSRGenerator::VekDrwSRGenerator(const VekListValVekIDftLinkableObject_var& links, VekIDftGenView* view,
                                     VekDftGenContext* context)
    : context_(context), factory_(view), links_(links) {
  links_.RemoveNulls();
  // Without a view views_ stays null, and ComputeSR answers E_INVALIDARG before anything reads it.
  if (!view) return;
  views_ = new VekIUnknownListImpl;
  views_->Add(0, view);
}

HRESULT VekDrwSRGenerator::AddSR(VekIUnknownList* representations) {
  if (!representations) return E_FAIL;
  added_ = representations;
  return S_OK;
}

// Steps from the generated view in the list to its father, which holds the drawn elements. The
// answer is null when item 0 is no generated view, so callers test it; views_ itself must exist.
VekIView_var VekDrwSRGenerator::FindView() const {
  VekISpecObject_var generated;
  views_->Item(0, VekISpecObject::ClassId(), generated.ReceiveAny());
  return VekIHlrView_var(generated) ? generated->GetFather() : VekISpecObject_var();
}

HRESULT VekDrwSRGenerator::ComputeSR(const Requests* requests, int* count) {
  if (!context_ || !views_) return E_INVALIDARG;
  VekDrwTimer timer;
  timer.Start();
  ZulTkCompatCtx compatibility;
  const std::unique_ptr<VekGeometricModelTransaction> transaction(VekGeometricModelTransaction::Create(1));
  count_ = 0;
  HRESULT rc = E_FAIL;
  const VekIView_var view = FindView();
  // Taken before the first source draws, so that ReplaceOwnLines receives the stamp with which the
  // update began.
  const int before = view ? VekISpecObject_var(view)->GetUpdateStamp() : 0;

  VekIDftGenRequestFactory_var factory;
  // rc goes through the loop: an entry that cannot be used hands the former value back. After S_OK
  // from one request and then a null entry, rc is still S_OK. Without the request factory nothing
  // is published and E_FAIL stays.
  if (requests &&
      SUCCEEDED(VekInstantiateComponent("VekDftGenRequestFactoryImpl", VekIDftGenRequestFactory::ClassId(),
                                        factory.ReceiveAny())))
    for (const VekIDftGenRequestWithMatrix_var& entry : *requests) rc = PublishFrom(entry, *factory, rc);

  // tags holds pointers into this container. A deque keeps its elements in place when it grows at
  // the end; a vector would move them and leave the pointers dangling.
  std::deque<VekDftGenDrsupTags> marks;
  VekListPtr<VekDftGenDrsupTags> tags;
  VekListValVekBaseUnknown_var lines;
  if (VekIDrwDressUpContainer_var container =
          view ? view->GetElementContainer() : VekIDrwDressUpContainer_var())
    container->ListElements(VekIDrwCenterLine::ClassId(), lines);
  for (const VekBaseUnknown_var& line : lines) tags.Append(&marks.emplace_back(line));
  // Storing comes before removal, because it sets the marks that RemoveUnusedThreads reads; the
  // other way round, threads about to be used again could be deleted.
  StoreAdded(tags);
  RemoveUnusedThreads(view, tags);
  if (view) {
    EarlierLines::Of(view)->RemoveLeftOver();
    ReplaceOwnLines(view, before);
  }

  timer.Stop();
  Trace::GEN_DRW_GETRESULT.TraPutLN(
      VekUnicodeString("GEN_DRW_GETRESULT : VekDrwSRGenerator::ComputeSR : Nb SR extraites : ") +
      TextOf(count_));
  Trace::GEN_DRW_PERF.TraPutLN(
      VekUnicodeString("GEN_DRW_PERF VekDrwSRGenerator__ComputeSR : Temps extraction SR  : cpu=") +
      TextOf(timer.GetCPU()) + " ell=" + TextOf(timer.GetElapsed()));
  if (count) *count = count_;
  return rc;
}

// ---- What requests publish ----

// An error costs what its own source draws, not what the others do.
template <class Action>
static HRESULT RunAlone(Action action) {
  // Catches platform errors of this one type and turns them into E_FAIL, so callers handle a throw
  // like a returned failure; other exceptions pass through.
  try {
    return action();
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN(
        "GEN_DRW_ERR : VekDrwSRGenerator::ComputeSR : Pb dans une source : on continue");
    return E_FAIL;
  }
}

// Nobody handed it over: it would stay, and be drawn once more by each update.
static void RemoveDrawnSince(int stamp, const VekIView_var& view) {
  VekListValVekBaseUnknown_var elements;
  view->ListElements(VekISpecObject::ClassId(), elements);
  // With a stamp of 40, a generated element stamped 41 goes and one stamped 40 stays. Elements
  // that are not generated stay whatever their stamp.
  for (const VekISpecObject_var element : elements)
    if (static_cast<int>(element->GetTimeStamp()) > stamp && VekDrwAxlCtrlThdServices::IsGenerated(element))
      VekDibProtectedServices::DeleteSpecAndConnection(element);
}

// An entry without a source, or whose context cannot be transformed, returns the value of
// otherwise and so leaves the result of the loop in ComputeSR as it was.
HRESULT VekDrwSRGenerator::PublishFrom(const VekIDftGenRequestWithMatrix_var& entry,
                                       VekIDftGenRequestFactory& factory, HRESULT otherwise) {
  VekBaseUnknown_var source;
  if (!entry || FAILED(entry->GetGenRequest(source)) || !source) return otherwise;
  // The context is that of the whole view: this request needs its own place in it.
  VekDftGenContext_var context = new VekDftGenContext(*context_);
  if (FAILED(VekDftGenRequestServices::TransformContext(context, entry))) return otherwise;
  VekDftGVSToolbox::TransformContextForGVSAccess(source, context);
  if (Trace::GEN_DRW_GETRESULT.IsActive()) {
    VekIAlias_var named = source;
    Trace::GEN_DRW_GETRESULT.TraPutLN(VekUnicodeString("GEN_DRW_GETRESULT : --------------o SR for : ") +
                                      (named ? named->GetAlias() : VekUnicodeString(source->IsA())));
  }
  Specifications specifications;
  const VekISpecObject_var view = FindView();
  const int before = view ? view->GetUpdateStamp() : 0;
  if (view) EarlierLines::Of(view)->BeginSource();
  const HRESULT rc = RunAlone([&] {
    return VekDftGenRequestServices::GetPublicSymbolicRepresentations(context, &factory, entry,
                                                                      specifications);
  });
  if (FAILED(rc) && view) {
    EarlierLines::Of(view)->TakeBack();
    // An unchanged stamp is taken to mean that nothing was drawn, which saves going through the
    // elements of the view.
    if (view->GetUpdateStamp() > before) RemoveDrawnSince(before, view);
  }
  if (SUCCEEDED(rc) && specifications.Size()) {
    count_ += specifications.Size();
    StoreGenericSRs(views_, entry, specifications);
  }
  return rc;
}

// A specification that the table refuses is traced and skipped; the others are still stored. A
// view without such a table is no error: nothing is stored and the answer is S_OK.
HRESULT VekDrwSRGenerator::StoreGenericSRs(VekIUnknownList* views, VekIDftGenRequestWithMatrix* request,
                                           const Specifications& specifications) {
  unsigned count = 0;
  if (!views || !request || FAILED(views->Count(&count)) || !count) return E_INVALIDARG;
  VekIDftGenSymbolicRepresentationTable_var table;
  if (!specifications.Size() ||
      FAILED(views->Item(0, VekIDftGenSymbolicRepresentationTable::ClassId(), table.ReceiveAny())))
    return S_OK;
  VekIDftGenApplicativeInfoContainer_var information;
  request->GetApplicativeInfoContainer(information.Receive(), false);
  for (const VekIDftGenSymbolicRepresentationSpecification_var& specification : specifications) {
    VekIDftGenSymbolicRepresentation_var element;
    if (FAILED(table->AddSymbolicRepresentation(specification, element.Receive())) || !element) {
      Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwSRGenerator::StoreGenericSRs, Store d'une SR KO");
      continue;
    }
    VekIDftGenSymbolicRepresentationInfoAccessInternal_var access = element;
    if (information && access) access->SetGenerationInfo(information);
    VekBaseUnknown_var shown;
    if (SUCCEEDED(element->GetFirstImpact(shown.Receive()))) RecallPublishedLine(shown);
  }
  return S_OK;
}

// ---- What was made earlier in the update ----

void VekDrwSRGenerator::StoreAdded(VekListPtr<VekDftGenDrsupTags>& tags) {
  unsigned count = 0;
  if (added_) added_->Count(&count);
  // These lists count from 0, unlike the value lists, where 1 is the first position.
  for (unsigned i = 0; i < count; ++i) {
    VekBaseUnknown_var object;
    added_->Item(i, object.Receive());
    // It marks the elements that it uses again.
    if (VekIDftGenSRThreadTopFromTR_var thread = object) thread->SetDressUpTags(&tags);
    VekIDftGenSymbolicRep_var representation = object;
    VekIDftGenSymbolicRep::Objects elements;
    if (!representation) continue;
    // Goes through RunAlone so that a representation that throws is traced like one that fails,
    // and the next ones are still stored.
    if (SUCCEEDED(RunAlone([&] { return representation->StoreInView(views_, &elements); })))
      ++count_;
    else
      Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwSRGenerator::ComputeSR : Store d'une SR KO");
  }
}

// Those that stand for a technological result which draws them no more. Newer views leave those of the user
// alone.
void VekDrwSRGenerator::RemoveUnusedThreads(const VekIView_var& view,
                                            const VekListPtr<VekDftGenDrsupTags>& tags) {
  constexpr int kKeepsUserThreads = 6212000, kOfTechnologicalResult = 0x10;
  const bool keepsUserThreads = ReadGenerationVersion(view) >= kKeepsUserThreads;
  for (int i = tags.Size(); i > 0; --i) {
    VekIDrwThread_var thread = tags[i]->GetElement();
    if (!thread || tags[i]->IsReused()) continue;
    if (keepsUserThreads && !VekDrwAxlCtrlThdServices::IsGenerated(thread)) continue;
    // Tests one bit of the link type: 0x13 contains 0x10 and leads to deletion, 0x03 does not.
    if (VekDrwThreadServices::GetLinkType(thread) & kOfTechnologicalResult)
      VekDibProtectedServices::DeleteSpecAndConnection(thread);
  }
}
