/*
 * Keeps one entry for each curve, keyed by the address of its implementation, so that edges lying
 * on each other end up in one item. Join is asked first; when it returns false, the item made for
 * the edge goes to Add, which prepares the entry for later edges. Both note outlines of round
 * faces, and MoveOutlinesTo passes on those of curves that several bodies share.
 */
#include "computation/shared_curves.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "computation/edge_provenance.h"
#include "platform/hidden_line/exact.h"

bool SharedCurves::Join(VekPCurve& curve, const VekDrwHLRBodyRecord& record, const EdgeProvenance& provenance,
                        const VekHLRResultBrowser& browser) {
  const auto known = curves_.find(curve.GetImpl(0));
  if (known == curves_.end()) return false;
  Curve& shared = known->second;
  if (provenance.isOfDetail) return shared.ofDetail != nullptr;
  // So far only the boundary of a detail runs here. Add will put the item of the model into the
  // same entry, beside that of the detail.
  if (!shared.ofModel) return false;
  AddProvenance(shared, record, provenance);
  NoteOutline(shared, record, provenance, browser);
  return true;
}

void SharedCurves::Add(VekPCurve& curve, const VekIDrawItem_var& item, const VekDrwHLRBodyRecord& record,
                       const EdgeProvenance& provenance, const VekHLRResultBrowser& browser) {
  Curve& shared = curves_[curve.GetImpl(0)];
  shared.curve = &curve;
  if (provenance.isOfDetail) {
    shared.ofDetail = item;
    return;
  }
  shared.ofModel = item;
  shared.source = &record;
  NoteOutline(shared, record, provenance, browser);
}

// An item names its cells within one body and one place: what another body adds would be looked for there,
// and in equal parts even found, on another edge. Lines of fillets name none, whatever runs on in them.
void SharedCurves::AddProvenance(const Curve& shared, const VekDrwHLRBodyRecord& record,
                                 const EdgeProvenance& provenance) {
  const VekDrwHLRBodyRecord& source = *shared.source;
  const bool isSameBody = source.solid->RetrievedBody == record.solid->RetrievedBody;
  if (source.owner == record.owner && !source.Is(VekDrwHLRBodyRecord::kFillet) &&
      (isSameBody || !source.HasProvenance()))
    provenance.AddTo(*shared.ofModel, record);
}

// Only straight ones.
void SharedCurves::NoteOutline(Curve& shared, const VekDrwHLRBodyRecord& record,
                               const EdgeProvenance& provenance, const VekHLRResultBrowser& browser) {
  const VekDrwHLRBodyRecord& source = *shared.source;
  // Once set it stays. The same body in another place counts as another one, too. When Add calls,
  // the record is the source itself, and nothing changes.
  shared.isOfSeveral |=
      source.solid->RetrievedBody != record.solid->RetrievedBody || !(source.owner == record.owner);
  const bool isStraight = dynamic_cast<VekPLine*>(shared.curve.Get());
  // Without any faces this is true, so an edge that names none leaves no outline.
  const bool areFlat = std::all_of(provenance.faces.begin(), provenance.faces.end(),
                                   [](VekFace* face) { return face->GetPlane(); });
  double* ends = nullptr;
  int count = 0;
  if (!isStraight || areFlat || FAILED(browser.GetPoints2D(ends, count))) return;
  // The array has to be freed here. It holds x and y by turns: of five points the last begins at
  // index 8.
  const std::unique_ptr<double[]> owned(ends);
  const double* last = ends + 2 * (count - 1);
  shared.ofRoundFaces.push_back(
      {provenance.faces, record.owner, record.solid->ProfileElement, {ends[0], ends[1]}, {last[0], last[1]}});
}

void SharedCurves::MoveOutlinesTo(SharedOutlines& outlines) {
  // The exchange empties each list, so a second call hands over only what was noted since.
  for (auto& [curve, shared] : curves_)
    if (shared.isOfSeveral && !shared.ofRoundFaces.empty())
      outlines.Add(shared.ofModel, std::exchange(shared.ofRoundFaces, {}));
}
