/*
 * Keeps the contours, the face tag and the table reference of a generated area in numbered fields
 * of its early spec, and finds the area's 3D object and pattern from there. SetContours writes the
 * cleaned points as one flat list, and GetContours rebuilds two member vectors from the fields and
 * lends out pointers into them. Questions about the 3D object go through Object(), which falls
 * back on the table when no object was set. FindPattern and ComputePattern look up by that same
 * object, so it has to be known before either runs. GetPattern takes the table's pattern first,
 * then searches the view's index, and at last borrows or makes one.
 */
#include "early_items/shape.h"

#include <numeric>

#include "early_items/item_services.h"
#include "early_items/pattern_index.h"
#include "early_items/shape_pattern.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/material/material.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"
#include "startup/traces.h"
#include "view_spec/drafting_material.h"

VEK_EXTENSION(VekEarlyGenShapeDrawShapeExt, VekDataExtension, "VekEarlyGenShape")
VEK_ANSWERS(VekEarlyGenShapeDrawShapeExt, VekIDrawShape)
VEK_ANSWERS(VekEarlyGenShapeDrawShapeExt, VekIAreaOfFace)

// Fields of the data block: the number of contours, then the points of each, and far behind them the tag of a
// marked face; x and y of every point; and the table.
static constexpr int kContours = 1, kFaceTag = 1 << 20, kTable = 1;

VekEarlyGenShapeDrawShapeExt::~VekEarlyGenShapeDrawShapeExt() {
  Trace::GEN_DRW_RSLT.TraPutXLN(7, "GEN_DRW_RSLT : VekEarlyGenShape::~VekEarlyGenShape");
}

// Searched anew at each call and null when no view is found above the area, which is why the
// pattern methods test it before they ask for the index.
VekIView_var VekEarlyGenShapeDrawShapeExt::View() {
  return FindViewAbove(GetImpl(0));
}

// ---- Contours ----

// Points that lie on the last one kept are left out, and the first one when the contour comes back to it.
static int AppendContour(const double* xy, int count, double tolerance, VekRawColldouble& kept) {
  // Compares squares and so needs no root. The test is strict: points exactly one tolerance apart
  // stay separate, and with a tolerance of 0 even equal points would both be kept.
  auto isNear = [&](const double* a, const double* b) {
    const double x = a[0] - b[0], y = a[1] - b[1];
    return x * x + y * y < tolerance * tolerance;
  };
  const int before = kept.Size();
  const double* last = xy;
  for (int i = 0; i < count; ++i) {
    const double* point = xy + 2 * i;
    // The first point is compared with the last of the input, the others with the last one kept.
    // For (0,0) (10,0) (10,10) (0,10) (0,0) the first point goes, as the contour comes back to it,
    // and four remain. A contour whose points all coincide shrinks to none and returns 0.
    if (isNear(point, i ? last : xy + 2 * (count - 1))) continue;
    kept.Append(point[0]);
    kept.Append(point[1]);
    last = point;
  }
  return (kept.Size() - before) / 2;
}

void VekEarlyGenShapeDrawShapeExt::SetContours(int count, const int* pointCounts, const double* coordinates) {
  const VekIEarlySpec_var early = Early();
  if (!early) return;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, this);
  VekRawColldouble kept;
  // Room for x and y of each input point, which is the most that can be kept. A negative count
  // becomes 0 here, so that the summed range does not run backwards.
  kept.Reserve(2 * std::accumulate(pointCounts, pointCounts + std::max(count, 0), 0));
  early->OpenModification();
  early->SetInteger(count, kContours);
  for (int contour = 1; contour <= count; ++contour) {
    const int points = pointCounts[contour - 1];
    // Stores how many points were kept, not how many came in. Contours of 5 and 4 points, the
    // first of which loses one, give the integer fields 1 to 3 the values 2, 4 and 4.
    early->SetInteger(AppendContour(coordinates, points, tolerance, kept), kContours + contour);
    // Steps over the input and therefore by the original number, including the points that were
    // left out.
    coordinates += 2 * points;
  }
  // Written once for all contours: the reader finds where a contour starts by adding up the counts
  // before it.
  early->SetDoubleList(kept);
  early->CloseModification();
}

// Read anew each time: an undo changes the fields behind this extension.
void VekEarlyGenShapeDrawShapeExt::GetContours(int& count, const int*& pointCounts,
                                               const double*& coordinates) {
  // Without an early spec the three outputs stay as the caller set them, so they need starting
  // values.
  const VekIEarlySpec_var early = Early();
  if (!early) return;
  // This ends the life of the pointers given out before. They hold until the next GetContours on
  // this area, and GetBox2D calls it too.
  pointCounts_.clear();
  coordinates_.clear();
  // A damaged drawing may promise more than it holds.
  for (int contour = 1; contour <= early->GetInteger(kContours); ++contour) {
    // A missing count ends the reading; the contours before it are kept.
    if (!early->HasField(VekIntegerAttribute, kContours + contour)) break;
    int points = 0;
    for (int wanted = early->GetInteger(kContours + contour); points < wanted; ++points) {
      // Real fields count from 1. With two points read, four numbers are in the vector, so the
      // next x is field 5 and its y field 6.
      const int field = static_cast<int>(coordinates_.size()) + 1;
      // Looks for the y, so that a lone x at the end is not taken as a point.
      if (!early->HasField(VekRealAttribute, field + 1)) break;
      coordinates_.insert(coordinates_.end(), {early->GetDouble(field), early->GetDouble(field + 1)});
    }
    // Records the points really read, not those promised, so the counts always add up to half the
    // size of coordinates_.
    pointCounts_.push_back(points);
  }
  count = static_cast<int>(pointCounts_.size());
  pointCounts = pointCounts_.data();
  coordinates = coordinates_.data();
}

VekMathBox2D VekEarlyGenShapeDrawShapeExt::GetBox2D() {
  int count = 0;
  const int* pointCounts = nullptr;
  const double* xy = nullptr;
  GetContours(count, pointCounts, xy);
  VekMathBox2D box;
  for (std::size_t i = 0; i + 1 < coordinates_.size(); i += 2)
    box.AddPoint({coordinates_[i], coordinates_[i + 1]});
  return box;
}

// ---- The 3D object ----

void VekEarlyGenShapeDrawShapeExt::SetLinkableObject(VekIDftLinkableObject* object,
                                                     unsigned char noTableSearch) {
  // The object is set before the search because FindPattern and ComputePattern use it as their
  // key. A nonzero noTableSearch goes straight to a new table. One is also made when the search
  // finds a table that has no pattern.
  const VekIEarlySpec_var early = Early();
  if (!early || !object) return;
  early->OpenModification();
  object_ = object;
  if (noTableSearch || !FindPattern()) ComputePattern();
  early->CloseModification();
}

// After reopening, the table alone knows it.
VekIDftLinkableObject_var VekEarlyGenShapeDrawShapeExt::Object() {
  // An object once found is kept in object_. A failed lookup is not remembered, so the table is
  // asked again at the next call.
  if (!object_)
    if (VekIPatternMappingTable_var table = GetPatternMappingTable()) table->GetDftLink(object_.Receive());
  return object_;
}

HRESULT VekEarlyGenShapeDrawShapeExt::GetLinkableObject(VekIDftLinkableObject** object) {
  if (!object) return E_INVALIDARG;
  return Object() ? object_.GiveTo(object) : E_FAIL;
}
VekBaseUnknown_var VekEarlyGenShapeDrawShapeExt::GetLinkedElement() {
  return Object() ? object_->GetLinkedObject(1) : VekBaseUnknown_var();
}
VekIProduct_var VekEarlyGenShapeDrawShapeExt::GetProduct() {
  return Object() ? object_->GetProduct() : VekIProduct_var();
}

// The occurrence as a whole, without an element of its geometry.
HRESULT VekEarlyGenShapeDrawShapeExt::GetLinkOccurrence(VekIDftLinkableObject** occurrence) {
  // Built at the first request and then kept, unless SetLinkOccurrence has supplied one before.
  if (!occurrence) return E_INVALIDARG;
  if (!occurrence_ && Object())
    VekDfsLinksToolbox::BuildDftLinkOcc(nullptr, object_->GetProduct(), object_->GetRepOccurrence(),
                                        occurrence_.Receive());
  return occurrence_ ? occurrence_.GiveTo(occurrence) : E_FAIL;
}
// Null is ignored and cannot be used to clear the occurrence.
void VekEarlyGenShapeDrawShapeExt::SetLinkOccurrence(VekIDftLinkableObject* occurrence) {
  if (occurrence) occurrence_ = occurrence;
}

HRESULT VekEarlyGenShapeDrawShapeExt::GetDrwMaterial(VekIDrwMaterial** material) {
  if (!material) return E_INVALIDARG;
  const VekIDrwMaterial_var found = FindDraftingMaterial(Object());
  return found ? found.GiveTo(material) : E_FAIL;
}

unsigned VekEarlyGenShapeDrawShapeExt::GetFaceTag() {
  const VekIEarlySpec_var early = Early();
  return early ? early->GetInteger(kFaceTag) : 0;
}
// The tag goes through int and comes back as unsigned with the same bits. Its field is far enough
// from the counts that contour number 1048575 would be the first to reach it.
void VekEarlyGenShapeDrawShapeExt::SetFaceTag(unsigned tag) {
  if (const VekIEarlySpec_var early = Early()) early->SetInteger(static_cast<int>(tag), kFaceTag);
}

// ---- The table ----

VekIPatternMappingTable_var VekEarlyGenShapeDrawShapeExt::GetPatternMappingTable() {
  // Objects are numbered apart from integers: object field 1 is the table, while integer field 1
  // is the number of contours.
  const VekIEarlySpec_var early = Early();
  return early ? early->GetObject(kTable) : VekISpecObject_var();
}

HRESULT VekEarlyGenShapeDrawShapeExt::SetPatternMappingTable(const VekBaseUnknown_var& table) {
  const VekIEarlySpec_var early = Early();
  if (!VekISpecObject_var(table)) return E_INVALIDARG;
  if (!early) return E_FAIL;
  early->SetObject(table, kTable);
  return S_OK;
}

void VekEarlyGenShapeDrawShapeExt::FindPatternOfMarks(VekIDftLinkableObject* object, int tagOfMarks) {
  const VekIView_var view = View();
  if (!view) return;
  const VekHandle<PatternIndex> index = PatternIndex::Of(view);
  // A table found for this object and tag is shared, and the object is then learnt from it.
  // Otherwise the area gets a table of its own, and the tag is written last because SetHFRTag
  // needs that table to write to.
  if (const VekIPatternMappingTable_var table = index->FindOfMarks(object, tagOfMarks)) {
    FollowMaterial(*table, view, *index);
    SetPatternMappingTable(table);
  } else {
    SetLinkableObject(object, 1);
    SetHFRTag(tagOfMarks);
  }
}

VekIDrwPattern_var VekEarlyGenShapeDrawShapeExt::FindPattern() {
  const VekIEarlySpec_var early = Early();
  const VekIView_var view = View();
  if (!early || !view) return nullptr;
  const VekHandle<PatternIndex> index = PatternIndex::Of(view);
  index->GoTo(this);
  const VekIPatternMappingTable_var table = index->Find(Object());
  if (!table) return nullptr;
  // Must come before the pattern is read below, since it may replace the table's pattern.
  FollowMaterial(*table, view, *index);
  early->SetObject(table, kTable);
  return table->GetPattern();
}

// Makes a new table without looking for an existing one. If none can be made, the reference that
// the area has stays untouched.
void VekEarlyGenShapeDrawShapeExt::ComputePattern(const VekIView_var& given) {
  const VekIEarlySpec_var early = Early();
  const VekIView_var view = given ? given : View();
  if (!early || !view) return;
  const VekHandle<PatternIndex> index = PatternIndex::Of(view);
  index->GoTo(this);
  if (VekIPatternMappingTable_var table = CreatePatternTable(Object(), view, *index))
    early->SetObject(table, kTable);
}

VekIDrwPattern_var VekEarlyGenShapeDrawShapeExt::GetPattern() {
  const VekIEarlySpec_var early = Early();
  if (!early) return nullptr;
  VekIDrwPattern_var pattern;
  // An error ends the search quietly and leaves the pattern as far as it was found, so a caller
  // still has to expect null.
  try {
    if (VekIPatternMappingTable_var table = GetPatternMappingTable())
      pattern = table->GetPattern();
    else if (!early->GetObject(kTable))
      pattern = FindPattern();
    // An area always has one, if only a borrowed one.
    VekIContainer* container = early->GetContainer();
    if (!pattern && container) {
      // Lists count from 1, so others[1] is the first pattern of the container. A pattern from
      // this step is only returned; the area's table reference is not changed by it.
      const VekListValVekBaseUnknown_var others = container->ListMembersHere(VekIDrwPattern::ClassName());
      pattern = others.Size() ? VekIDrwPattern_var(others[1]) : CreatePlainHatching(container, 45);
    }
  } catch (const VekErrorPtr<VekError>&) {
  }
  return pattern;
}
