/*
 * Moves marks between two lists: the elements of a view, and the marks out of sight that hang on
 * its view feature. A mark that the user changed goes to the second list instead of being deleted,
 * and so keeps its changes. The view's own marks come back by RecallMarks; published lines come
 * back one by one by RecallPublishedLine, when their source shows them again. Which list a mark is
 * in can be told from its father.
 */
#include "dressup/marks_out_of_sight.h"

#include <algorithm>
#include <array>

#include "dressup/published_elements.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/dressup_services.h"
#include "platform/features/fields.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/properties.h"

using vek::dress_up::kMarksOutOfSight;

// Goes through the connector of the mark to the topology in the model. No cells means that the
// face can't be found there now.
static bool HasFace(VekBaseUnknown* mark) {
  VekListPtrVekCell cells;
  VekCntrTopoUtilities::GetTopology(VekFields(mark).GetFeature(vek::dress_up::kConnector), cells);
  return cells.Size() > 0;
}

bool IsChangedByUser(VekBaseUnknown* mark) {
  const VekFields fields(mark);
  if (fields.IsSet(vek::dress_up::kOverruns) || fields.IsSet(vek::dress_up::kDirection)) return true;
  const VekIVisProperties_var looks = mark;
  // Looks count as changed when they differ from the standard ones, for the mark as an object or
  // for its lines.
  return looks && std::ranges::any_of(std::array{VekGeomObject, VekGeomLines}, [&](int type) {
           VekVisPropertiesValues own, standard;
           looks->GetPropertiesAtt(own, VekPropertyAll, type);
           // Color and visibility that come from the product are no choice of the user, so they
           // are replaced by the standard before the comparison and can't make a difference.
           looks->GetStandardProperties(standard, VekPropertyAll, type);
           for (const VekVisPropertyType property : {VekPropertyColor, VekPropertyShow})
             if (vek::dress_up::IsOfProduct(mark, property)) own.Take(standard, property);
           return !(own == standard);
         });
}

// Threads are found again by the view, whoever published them.
static bool WaitsForItsSource(const VekIDrwDressUp_var& mark) {
  return VekDrwAxlCtrlThdServices::IsGeneratedSR(mark) && !VekIDrwThread_var(mark);
}

// An axis or center line, or a thread.
static VekIDrwDressUp_var AsMark(const VekBaseUnknown_var& element) {
  if (const VekIDrwAxisLine_var axisLine = element) return axisLine;
  return VekIDrwCenterLine_var(element);
}

// Returns a list of its own, so callers may move or remove marks while they go through it.
static std::vector<VekIDrwDressUp_var> ListOutOfSight(const VekIView_var& view) {
  std::vector<VekIDrwDressUp_var> marks;
  for (const VekISpecObject_var& element : VekFields(FindViewFeature(view)).GetFeatures(kMarksOutOfSight))
    if (const VekIDrwDressUp_var mark = AsMark(element)) marks.push_back(mark);
  return marks;
}

// The mark has to be among the elements of a view now, as it is taken from that attribute of its
// father. For one that already waits, the move would start from the wrong list.
static void PutOutOfSight(const VekISpecObject_var& mark, const VekISpecObject_var& viewFeature) {
  mark->ChangeFather(mark->GetFather()->GetAttribute(kViewElements), viewFeature,
                     viewFeature->GetAttribute(kMarksOutOfSight));
}

// The reverse move, for a mark that hangs on the view feature.
static void PutBack(const VekISpecObject_var& mark, const VekISpecObject_var& view) {
  mark->ChangeFather(mark->GetFather()->GetAttribute(kMarksOutOfSight), view,
                     view->GetAttribute(kViewElements));
}

void DismissMark(const VekIView_var& view, const VekIDrwDressUp_var& mark) {
  const VekISpecObject_var element = mark, feature = FindViewFeature(view);
  const VekISpecObject_var father = element ? element->GetFather() : VekISpecObject_var();
  if (!father) return;
  // While the file is missing no face can be found, which doesn't prove that it is gone. Such a
  // mark waits too, if the user changed it.
  if (feature && IsChangedByUser(mark) && (HasFace(mark) || VekDrwAxlCtrlThdServices::WaitsForItsFile(mark)))
    PutOutOfSight(element, feature);
  else
    father->Remove(element, 0);
}

void RecallMarks(const VekIView_var& view) {
  for (const VekIDrwDressUp_var& mark : ListOutOfSight(view)) {
    if (VekDrwAxlCtrlThdServices::WaitsForItsFile(mark)) continue;
    // The view's own marks go back at once and the view decides anew. Published ones stay until
    // their source asks for them, unless their reference feature is gone: then nobody would, and
    // they are removed.
    if (!WaitsForItsSource(mark))
      PutBack(mark, view);
    else if (!mark->GetReferenceFeature())
      RemovePublished(view, mark);
  }
}

// ---- Published lines ----

static bool IsOutOfSight(const VekISpecObject_var& mark) {
  // A waiting mark hangs on the view feature, a shown one on the view itself.
  return bool(VekIHlrView_var(mark->GetFather()));
}

void DismissPublishedLine(const VekIView_var& view, const VekIDrwDressUp_var& line) {
  if (!line) return;
  const VekISpecObject_var feature = FindViewFeature(view);
  const bool waits = IsOutOfSight(line);
  // A line that waits already goes on waiting without being tested again. One in the view must
  // have been changed by the user and still have its reference feature, or it is removed.
  if (!waits && !(feature && IsChangedByUser(line) && line->GetReferenceFeature())) {
    RemovePublished(view, line);
    return;
  }
  if (!ForgetPublished(view, line)) KeepPublished(view, line);
  // Only a line from the view is moved; one that waits is in that list already.
  if (!waits) PutOutOfSight(line, feature);
}

void DismissTemporaryLines(const VekIView_var& view, VekIDftGenSRMgr& symbols) {
  VekIUnknownList_var all;
  unsigned count = 0;
  if (FAILED(symbols.GetAllSRMappingElements(all.Receive()))) return;
  all->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    VekIDftGenSymbolicRepresentation_var symbol;
    VekBaseUnknown_var element;
    int type = 0;
    all->Item(i, VekIDftGenSymbolicRepresentation::ClassId(), symbol.ReceiveAny());
    // Symbols that are kept between updates are skipped, since CreateInView finds their lines
    // again through EarlierLines.
    if (!symbol || FAILED(symbol->GetSRType(&type)) || type != VekDftGenSRType::kTemporary ||
        FAILED(symbol->GetFirstImpact(element.Receive())))
      continue;
    const VekIDrwDressUp_var line = AsMark(element);
    // Lines without changes are left to the update, which removes them. Threads never pass here,
    // as they don't wait for a source.
    if (line && WaitsForItsSource(line) && IsChangedByUser(line)) DismissPublishedLine(view, line);
  }
}

void RecallPublishedLine(const VekBaseUnknown_var& element) {
  const VekIDrwDressUp_var line = AsMark(element);
  if (!line || !IsOutOfSight(line)) return;
  // The father of a waiting line is the view feature, and the father of that is the view.
  PutBack(line, VekISpecObject_var(line)->GetFather()->GetFather());
  // Its stamp tells that it is new there: it takes the place of what the view drew meanwhile.
  const VekFields fields(line);
  // Writing the same values back looks idle, but it is what renews the stamp.
  fields.SetDoubles(vek::dress_up::kGeometry, fields.GetDoubles(vek::dress_up::kGeometry));
}

std::vector<VekIDrwDressUp_var> ListPublishedOutOfSight(const VekIView_var& view) {
  std::vector<VekIDrwDressUp_var> lines = ListOutOfSight(view);
  // Leaves out the view's own marks and threads, which RecallMarks looks after.
  std::erase_if(lines, [](const VekIDrwDressUp_var& line) { return !WaitsForItsSource(line); });
  return lines;
}
