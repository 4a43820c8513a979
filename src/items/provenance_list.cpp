/*
 * Keeps faces and edges in one sequence that faceCount_ splits: positions 1 to faceCount_ are
 * faces, those after it edges. The iterators share a single cursor_, so a walk over faces and one
 * over edges cannot be interleaved. The methods that build lists leave the cursor alone and can be
 * called during a walk.
 */
#include "items/provenance_list.h"

#include <memory>

#include "platform/geometry/topology.h"

HRESULT VekDftGenProvList::AddFace(VekFace* face) {
  if (!face) return E_INVALIDARG;
  entries_.Insert(face, 1);
  ++faceCount_;
  // With the cursor on 2, that entry moves to 3. The new face lies in front of it, so a walk under
  // way does not meet it.
  if (cursor_ > 0) ++cursor_;  // it keeps pointing at the same entry
  return S_OK;
}

HRESULT VekDftGenProvList::AddEdge(VekEdge* edge) {
  if (!edge) return E_INVALIDARG;
  entries_.Append(edge);
  return S_OK;
}

VekFace* VekDftGenProvList::FaceAt(int position) const {
  return VekSysDynamicCast<VekFace>(entries_[position].Get());
}
VekEdge* VekDftGenProvList::EdgeAt(int position) const {
  return VekSysDynamicCast<VekEdge>(entries_[position].Get());
}

VekFace* VekDftGenProvList::FirstFace() {
  if (faceCount_ == 0) return nullptr;
  return FaceAt(cursor_ = 1);
}
VekFace* VekDftGenProvList::NextFace() {
  // A cursor of 0 leads to the first face, even without FirstFace. At the end the cursor stays, so
  // further calls give null too.
  return cursor_ < faceCount_ ? FaceAt(++cursor_) : nullptr;
}

VekEdge* VekDftGenProvList::FirstEdge() {
  if (GetNbEdges() == 0) return nullptr;
  return EdgeAt(cursor_ = faceCount_ + 1);
}
VekEdge* VekDftGenProvList::NextEdge() {
  // The next position must lie behind the faces. With 2 faces and 3 edges, a cursor of 2 leads to
  // the first edge at 3, while 1 and 5 give null.
  return cursor_ + 1 > faceCount_ && cursor_ < Size() ? EdgeAt(++cursor_) : nullptr;
}

// Hands out a list that holds something; an empty one is a failure.
template <class List>
static HRESULT HandOut(std::unique_ptr<List> list, List** out) {
  // On both failures the unique_ptr still owns the list and frees it.
  if (!out) return E_INVALIDARG;
  if (list->Size() == 0) return E_FAIL;
  *out = list.release();
  return S_OK;
}

HRESULT VekDftGenProvList::GetListOfFace(VekListPtrVekFace** faces) const {
  auto list = std::make_unique<VekListPtrVekFace>();
  // Backwards, because the latest face is at 1: A, B, C are stored as C, B, A.
  for (int i = faceCount_; i >= 1; --i) list->Append(FaceAt(i));
  return HandOut(std::move(list), faces);
}
HRESULT VekDftGenProvList::GetListOfFaces(VekListValVekBaseUnknown_var** faces) const {
  auto list = std::make_unique<VekListValVekBaseUnknown_var>();
  for (int i = faceCount_; i >= 1; --i) list->Append(entries_[i]);
  return HandOut(std::move(list), faces);
}
HRESULT VekDftGenProvList::GetListOfEdge(VekListPtrVekEdge** edges) const {
  auto list = std::make_unique<VekListPtrVekEdge>();
  for (int i = faceCount_ + 1; i <= Size(); ++i) list->Append(EdgeAt(i));
  return HandOut(std::move(list), edges);
}
HRESULT VekDftGenProvList::GetListOfEdges(VekListValVekBaseUnknown_var** edges) const {
  auto list = std::make_unique<VekListValVekBaseUnknown_var>();
  for (int i = faceCount_ + 1; i <= Size(); ++i) list->Append(entries_[i]);
  return HandOut(std::move(list), edges);
}

HRESULT VekDftGenProvList::Reset() {
  entries_.RemoveAll();
  faceCount_ = 0;
  return S_OK;
}
