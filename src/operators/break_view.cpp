// The breaks of a view that leaves out parts of a long model.
#include <algorithm>
#include <memory>

#include "interfaces/mapping.h"
#include "interfaces/view_operators.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "view_feature/view_operators.h"

using Curves = VekListValVekISpecObject_var;

// The attribute in which the operator lists its breaks. Once it is empty, the operator is removed
// as well.
static constexpr char kBreaks[] = "BrokenLn";

// ---- The operator ----

class VekBrokenImpl : public VekIDrwBreakView {
  VEK_COMPONENT(VekBrokenImpl)
 public:
  void SetDirection(double h, double v) override {
    // A feature without the horizontal part is left untouched, and the vertical part is written
    // only where the feature has it.
    if (!Fields().Has("H_Direction")) return;
    Fields().SetDouble("H_Direction", h);
    if (Fields().Has("V_Direction")) Fields().SetDouble("V_Direction", v);
  }
  VekMathVector2D GetDirection() override {
    // Without stored values the breaks follow one another along (1, 0), from left to right.
    return {Fields().GetDouble("H_Direction", 1), Fields().GetDouble("V_Direction", 0)};
  }
  VekISketch_var GetSketchSupport() override { return Fields().GetFeature("SketchSupport"); }
  HRESULT GetBreakLines(int, VekIUnknownList** lines) override;
  HRESULT AddBreakLines(const VekIDrwBrokenLines_var& lines) override;
  HRESULT RemoveBreakLines(const VekIDrwBrokenLines_var& lines, int* remaining) override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
};
VEK_EXTENSION(VekBrokenImpl, VekDataExtension, "DrwBreakView")
VEK_ANSWERS(VekBrokenImpl, VekIDrwBreakView)

static HRESULT ReadStart(const Curves& line, VekMathPoint2D& out) {
  // Only the start of the first curve counts; a line without curves has no start and fails.
  VekI2DCurve_var curve = line.Size() ? line[1] : VekISpecObject_var();
  double start[2], end[2];
  if (!curve || FAILED(curve->GetEndPoints(start, end))) return E_FAIL;
  out = {start[0], start[1]};
  return S_OK;
}

// The first line is the one that comes first in the direction; `place` tells where it begins, along the
// direction.
static HRESULT PutInOrder(VekIDrwBrokenLines& lines, const VekMathVector2D& direction, double& place) {
  Curves *first = nullptr, *second = nullptr;
  if (FAILED(lines.GetSketchElements(&first, &second))) return E_FAIL;
  // GetSketchElements creates both lists for its caller, who has to delete them.
  const std::unique_ptr<Curves> ownedFirst(first), ownedSecond(second);
  VekMathPoint2D firstStart, secondStart;
  if (FAILED(ReadStart(*first, firstStart)) || FAILED(ReadStart(*second, secondStart))) return E_FAIL;
  // With direction (1, 0), a first line that starts at x = 80 and a second at x = 50 give -30:
  // they are turned, and the place is 50.
  const bool isTurned = (secondStart - firstStart) * direction < 0;
  place = ((isTurned ? secondStart : firstStart) - VekMathPoint2D()) * direction;
  // This writes to the feature, so merely reading breaks can change it. Lines already in order are
  // not written again.
  return isTurned ? lines.SetSketchElements(*second, *first) : S_OK;
}

// Breaks of older drawings may lie as they were drawn.
HRESULT VekBrokenImpl::GetBreakLines(int, VekIUnknownList** lines) {
  struct Break {
    VekIDrwBrokenLines_var lines;
    double place = 0;
  };
  std::vector<Break> breaks;
  for (const VekISpecObject_var& feature : Fields().GetFeatures(kBreaks)) {
    Break& one = breaks.emplace_back(Break{feature});
    // One break that cannot be read fails the whole call, so callers never get a list with gaps.
    // The reference is used only until the next break is appended, which may move the vector's
    // contents.
    if (!one.lines || FAILED(PutInOrder(*one.lines, GetDirection(), one.place))) return E_FAIL;
  }
  if (breaks.empty()) return E_FAIL;
  // Breaks stored at places 120 and 40 come out as 40, then 120. Those at the same place keep the
  // order in which they are stored.
  std::stable_sort(breaks.begin(), breaks.end(),
                   [](const Break& a, const Break& b) { return a.place < b.place; });
  VekIUnknownList_var list = new VekIUnknownListImpl;
  // The indices handed out start at 0, unlike those of the platform's own lists.
  for (std::size_t i = 0; i < breaks.size(); ++i) list->Add(static_cast<int>(i), breaks[i].lines);
  return list.GiveTo(lines);
}

HRESULT VekBrokenImpl::AddBreakLines(const VekIDrwBrokenLines_var& lines) {
  VekISpecObject_var self = GetImpl(0);
  if (!VekAssert(lines) || !VekAssert(Fields().Has(kBreaks))) return E_UNEXPECTED;
  // Whoever draws the view reads them, and must find nothing to change.
  double place = 0;
  PutInOrder(*lines, GetDirection(), place);
  Fields().AddFeature(kBreaks, lines);
  VekIDrwResult_var view = self->GetFather();
  if (!VekAssert(view) || !VekAssert(VekIHlrView_var(view->GetViewFeature()))) return E_UNEXPECTED;
  // Comes after the break is stored, so that whoever is told finds it among the operator's breaks.
  AnnounceOperator(view, lines);
  return S_OK;
}

HRESULT VekBrokenImpl::RemoveBreakLines(const VekIDrwBrokenLines_var& lines, int* remaining) {
  VekISpecObject_var feature = lines;
  VekISpecObject_var father = feature ? feature->GetFather() : VekISpecObject_var();
  if (remaining) *remaining = 0;
  if (!father) return E_FAIL;
  // Counted before the removal, since the operator itself goes with its last break. Of three
  // breaks two remain; of one, none.
  const int count = Fields().GetFeatures(kBreaks).Size();
  if (remaining && count > 0) *remaining = count - 1;
  // The father's Remove does the rest: for this operator it also takes away the curves and the
  // mark, and marks the view out of date. Mode 0 lets it send the notice that operators have
  // changed.
  father->Remove(feature, 0);
  return S_OK;
}

// ---- Its life as a feature ----

// Break lines take their curves and their mark along, and the last ones the operator itself.
class VekEDrwBreakViewSO : public VekSpecObjectExt {
  VEK_COMPONENT(VekEDrwBreakViewSO, VekSpecObjectExt)
 public:
  void Remove(const VekBaseUnknown_var& child, int mode) override;
};
VEK_EXTENSION(VekEDrwBreakViewSO, VekDataExtension, "DrwBreakView")
VEK_ANSWERS(VekEDrwBreakViewSO, VekISpecObject)

static void RemoveCurves(VekIDrwBrokenLines& lines) {
  Curves *first = nullptr, *second = nullptr;
  if (FAILED(lines.GetSketchElements(&first, &second))) return;
  // Deletes only the lists. The curves are features of the sketch and are removed through it
  // below.
  const std::unique_ptr<Curves> ownedFirst(first), ownedSecond(second);
  for (const Curves* line : {first, second})
    for (const VekISpecObject_var& curve : *line)
      if (VekISpecObject_var sketch = curve->GetFather()) sketch->Remove(curve, 0);
}

// All other marks, and the dimensions, look again where they stand: the break no longer moves them.
static void RemoveMark(const VekIView_var& view, const VekISpecObject_var& lines) {
  if (VekIDftGenSpecsOwner_var owner = view) owner->RemoveSpec(lines);
  for (const VekISpecObject_var& feature : view->GetCallouts()) {
    VekIDrwCallout_var callout = feature;
    // A mark is known by the feature it points to, so the break lines must still exist at this
    // point.
    if (callout && callout->GetFeature() == lines)
      VekDibProtectedServices::DeleteSpecAndConnection(feature);
    else
      feature->SetUpToDate(false);
  }
  for (const VekISpecObject_var& dimension : view->GetDimensions()) dimension->SetUpToDate(false);
}

static void MarkViewOutOfDate(const VekIDftView_var& view) {
  const auto generative = VekGetGenerated<VekIDftGenView>(view);
  // The tree is redrawn only when the view is a generated one and could be marked.
  if (generative && SUCCEEDED(MarkOutOfDate(generative)))
    VekDfuSpecsTreeToolbox::RedrawSpecsTreeFromObjectToLeaf(nullptr);
}

static void PrepareChanges(const VekIView_var& view) {
  VekIGenItemMappingTable_var changes;
  const auto feature = VekGetGenerated<VekIHlrView>(view);
  // The recorded changes must take hold of the breaks they were made with while these are still
  // there. Hence both ways of removal call this before they remove anything.
  if (feature && SUCCEEDED(feature->Get3DMgt(VekIGenItemMappingTable::ClassId(), changes.ReceiveAny())))
    changes->KeepBreaksOfOlderChanges();
}

// The order matters: the curves are reached through the break lines, and the mark is matched
// against them, so both go before the lines themselves. What is left to do for the view follows at
// the end.
void VekEDrwBreakViewSO::Remove(const VekBaseUnknown_var& child, int mode) {
  const VekIView_var view = GetFather();
  PrepareChanges(view);
  const VekIDrwBrokenLines_var lines = child;
  if (lines) RemoveCurves(*lines);
  if (lines && view) RemoveMark(view, lines);
  VekSpecObjectExt::Remove(child, mode);
  if (!view) return;
  if (lines) {
    // Read after the removal, so the break just removed no longer counts.
    if (!VekFields(GetImpl(0)).GetFeatures(kBreaks).Size())
      VekISpecObject_var(view)->Remove(GetImpl(0), mode);
    MarkViewOutOfDate(view);
  }
  // Left null for any mode other than 0, and then no notice is sent.
  VekIDftGenViewOperatorsEvents_var events = mode == 0 ? view : VekIView_var();
  if (events) events->NotifyOperatorsChanged();
}

// The sketch that breaks are drawn in is theirs alone, but no component of anything: it is copied and deleted
// with them.
class VekSketchOfBreaks : public ObjectCCP_SPEC, public VekSpecLifeCycleObjectExt {
  VEK_COMPONENT(VekSketchOfBreaks, ObjectCCP_SPEC)
 public:
  int Create(VekBaseUnknown_Associations& copies, VekFormat* format) override {
    // Copying the operator alone would not bring the sketch along, as it is no component of it.
    if (const VekICutAndPastable_var sketch = FindSketch()) sketch->Create(copies, format);
    return ObjectCCP_SPEC::Create(copies, format);
  }
  void remove(int mode) override {
    // Sketch and father are both looked up first, while the operator still has its links.
    const VekISpecObject_var sketch = FindSketch();
    PrepareChanges(VekISpecObject_var(GetImpl(0))->GetFather());
    VekSpecLifeCycleObjectExt::remove(mode);
    VekListValVekBaseUnknown_var others;  // copies in older drawings share it
    // Asked once this operator is gone, so that only others that still use the sketch are found.
    // One of them is enough to keep it.
    if (sketch) VekISpecAttrAccess_var(sketch)->ListPointingObjects(VekIDrwBreakView::ClassName(), others);
    if (sketch && !others.Size()) VekDibProtectedServices::DeleteSpecAndConnection(sketch);
  }

 private:
  VekISpecObject_var FindSketch() {
    const VekISpecObject_var sketch = VekFields(GetImpl(0)).GetFeature("SketchSupport");
    // A sketch that has a father belongs to that one, so it is neither copied nor deleted from
    // here.
    return sketch && !sketch->GetFather() ? sketch : VekISpecObject_var();
  }
};
VEK_EXTENSION(VekSketchOfBreaks, VekDataExtension, "DrwBreakView")
VEK_ANSWERS(VekSketchOfBreaks, VekICutAndPastable)
VEK_ANSWERS(VekSketchOfBreaks, LifeCycleObject)
