// The thread that a technological result wants to be drawn where it is seen from its end.
#include <algorithm>

#include "dressup/face_analysis.h"
#include "dressup/thread_reps.h"
#include "links/navigation_services.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/part/threads.h"

using Top = VekDrwSRThreadTopFromTRImpl;

// The result as one view shows it.
struct Top::Drawn {
  VekIView_var view;
  VekIHlrView_var generated;
  VekITerTechResBase_var result;
  VekIDftLinkableObject_var instance;  // null when nobody said which: then it may be any
  // Filled by the first call of Faces() and kept as long as this Drawn lives. An empty list counts
  // as asked too.
  std::optional<VekListPtrVekFace> asked = {};

  const VekListPtrVekFace& Faces() {
    if (!asked)
      result->GetFaces(asked.emplace(), VekFields(view).GetInteger("UnfoldedView") ? "UnfoldedView" : "");
    return *asked;
  }
  bool IsOfInstance(VekIDrwDressUp& element) const {
    const VekIDftLinkableObject_var object = element.GetLinkableObject();
    // What is not known on either side counts as a match; only two known objects that differ rule
    // an element out.
    return !instance || !object || instance->Compare(object) == S_OK;
  }
  // What an element was made for: its face, where it lies, and how large it is.
  struct Mark {
    VekIDftLinkableObject_var object;
    VekMathPoint2D center;
    double radius = 0;
  };
  std::optional<Mark> FindMark(VekIDrwCenterLine& element) {
    Mark mark;
    VekCell_var cell;
    VekBody_var body;
    // An element counts only if its instance fits, its reference can be read and its cell is one
    // of the faces of the result. Centre and radius come from that reference.
    if (!IsOfInstance(element) ||
        FAILED(element.GetReference(cell, body, mark.object, mark.center, mark.radius)) || !cell)
      return std::nullopt;
    for (VekFace* face : Faces())
      if (cell->IsEqual(face)) return mark;
    return std::nullopt;
  }
  bool ShowsFace(VekFace* face) const {
    generated->InitSearch(0);
    VekListPtrVekGeometry one{face};
    return generated->SearchListDrawItem(&one, instance).Size() > 0;
  }
  // A section may have taken them away.
  bool ShowsFaces() {
    const VekListPtrVekFace& faces = Faces();
    return std::any_of(faces.begin(), faces.end(), [&](VekFace* face) { return ShowsFace(face); });
  }
  // Of a product, the representation that has the thread.
  void GoToPlace() {
    // The first place that shows a face of the result wins. If none does, the instance stays at
    // the last place tried, so the caller has to ask ShowsFaces() again.
    for (const VekIDftLinkableObject_var& place : VekDftGenNavigationServices::ListPlacesOfItems(instance)) {
      instance = place;
      if (ShowsFaces()) return;
    }
  }
  VekIDrwThread_var Draw(VekBaseUnknown* object, const VekMathPoint2D* center, const double* radius) {
    CntrFactCtx context(view, object);
    VekIDrwThread_var thread;
    const HRESULT rc = VekDrwAxlCtrlThdServices::CreateGenDrwThread(
        context, nullptr, nullptr, result, 0, center, radius, nullptr, thread.Receive());
    // Success alone is not enough: a thread with a nonzero invalid state is deleted again, and the
    // caller gets null.
    if (SUCCEEDED(rc) && thread->GetInvalidState() == 0) return thread;
    VekDibProtectedServices::DeleteSpecAndConnection(thread);
    return nullptr;
  }
};

HRESULT Top::CreateInView(VekIUnknownList* views, Objects* elements) {
  Drawn drawn;
  if (!views || !elements || !tags_ ||
      FAILED(views->Item(0, VekIHlrView::ClassId(), drawn.generated.ReceiveAny())))
    return E_INVALIDARG;
  drawn.view = GetViews(views).front();
  drawn.result = origin_;
  if (!drawn.view || !drawn.result) return E_FAIL;
  if (instanceContext_) VekDfsLinksToolbox::BuildDftLink(instanceContext_, drawn.instance.Receive());
  // This may change the instance, so it comes before the check of the faces and before any element
  // is compared with the instance or drawn for it.
  drawn.GoToPlace();
  if (!drawn.ShowsFaces()) return E_FAIL;

  // Old elements come first. Reusing one needs neither a known instance nor the test of the view
  // direction, while a new thread needs both.
  VekBaseUnknown_var thread = Reuse(drawn);
  if (!thread) {
    if (!drawn.instance) {
      VekSysLogAbend("Error : Symbolic Representation without origin RepInstance");
      return E_FAIL;
    }
    if (IsSeenFromItsEnd(drawn)) thread = drawn.Draw(drawn.instance, nullptr, nullptr);
  }
  if (!thread) return E_FAIL;
  elements->Append(thread);
  return S_OK;
}

// ---- What an earlier update left ----

VekBaseUnknown_var Top::Reuse(Drawn& drawn) {
  // Tags count from 1 and are tried from the last to the first. One already marked is passed over,
  // so its element is not handed out again; one that fails stays unmarked.
  for (int i = tags_->Size(); i > 0; --i) {
    VekDftGenDrsupTags* tag = (*tags_)[i];
    if (tag->IsReused()) continue;
    VekBaseUnknown_var reused;
    if (VekIDrwThread_var thread = tag->GetElement())
      reused = ReuseThread(drawn, *thread);
    else if (VekIDrwCenterLine_var centerLine = tag->GetElement())
      reused = ReplaceCenterLine(drawn, *centerLine);
    if (!reused) continue;
    tag->SetReused();
    return reused;
  }
  return nullptr;
}

VekBaseUnknown_var Top::ReuseThread(Drawn& drawn, VekIDrwThread& thread) const {
  constexpr int kOfResult = 0x10, kOfFaceOrFeature = 4 | 8;
  const int type = VekDrwThreadServices::GetLinkType(&thread);
  // The bit of the result is asked first: type 0x14 is decided here and never tries the faces,
  // type 8 goes on to FindMark(), and type 1 has neither and is refused.
  if (type & kOfResult)
    return drawn.IsOfInstance(thread) && thread.IsBuiltOn(drawn.result) &&
                   SUCCEEDED(thread.RelinkTo(drawn.result))
               ? VekBaseUnknown_var(&thread)
               : nullptr;
  const auto mark = type & kOfFaceOrFeature ? drawn.FindMark(thread) : std::nullopt;
  if (!mark) return nullptr;
  // The context takes the object from the thread's own reference, as drawn.instance may be null.
  CntrFactCtx context(drawn.view, mark->object);
  VekDrwAxlCtrlThdServices::ReplaceReference(&thread, context, nullptr, nullptr, drawn.result, mark->center,
                                             mark->radius);
  return &thread;
}

// Only one that the view drew by itself. It goes when the thread is there.
VekBaseUnknown_var Top::ReplaceCenterLine(Drawn& drawn, VekIDrwCenterLine& centerLine) const {
  VekUnicodeString owner;
  VekIOwner_var owned = &centerLine;
  if (!owned || FAILED(owned->GetOwnerName(&owner)) || owner != "GenDrw") return nullptr;
  const auto mark = drawn.FindMark(centerLine);
  if (!mark) return nullptr;
  const VekIDrwThread_var thread = drawn.Draw(mark->object, &mark->center, &mark->radius);
  // Deleting comes last: when no thread could be drawn, the centre line stays and Reuse() goes on
  // to the next tag.
  if (thread) VekDibProtectedServices::DeleteSpecAndConnection(&centerLine);
  return thread;
}

// ---- New ones ----

// At least half of a circle, as drawn of one of its faces.
bool Top::IsSeenFromItsEnd(Drawn& drawn) const {
  const VekIGenerSpec_var parameters = drawn.view->GetGenerSpec();
  if (!parameters) return false;
  // Pi less the tolerance, which is taken as degrees: a tolerance of 1.8 gives pi * (1 - 0.01), or
  // 0.99 pi. An arc that falls just short of half a circle still passes.
  const double half =
      VekPI * (1 - VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekAngleTolerance) / 180);
  const VekMathPlane plane = parameters->GetProjectionPlane();
  // One visible face with a large enough arc decides. A hidden face is passed over, and so is one
  // that gives no radius or no angle.
  for (VekFace* face : drawn.Faces()) {
    if (!drawn.ShowsFace(face)) continue;
    VekDrwFaceAnalyzer seen(face, plane, drawn.view, drawn.instance, &placement_);
    double radius = 0, angle = 0;
    if (seen.GetRadius(radius) == S_OK && seen.GetAngle(angle, 0) == S_OK && angle >= half) return true;
  }
  return false;
}
