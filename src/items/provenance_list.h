// The 3D faces and edges that one generated item comes from.
#pragma once

#include "platform/runtime/lists.h"

VEK_HANDLES(VekFace);
VEK_HANDLES(VekEdge);

// Each face and edge is held with a reference. Faces come first, the last one added in front; edges follow in
// the order in which they were added. The iterators hand out the pointers without reference.
class VekDftGenProvList {
 public:
  VekDftGenProvList() = default;
  VekDftGenProvList(const VekDftGenProvList&) = delete;
  VekDftGenProvList& operator=(const VekDftGenProvList&) = delete;

  HRESULT AddFace(VekFace* face);
  HRESULT AddEdge(VekEdge* edge);
  int GetNbFaces() const { return faceCount_; }
  int GetNbEdges() const { return Size() - faceCount_; }
  int Size() const { return entries_.Size(); }

  VekFace* FirstFace();
  VekFace* NextFace();
  VekEdge* FirstEdge();
  VekEdge* NextEdge();

  // New lists for the caller, in the order of addition; E_FAIL and nothing when there is none.
  HRESULT GetListOfFace(VekListPtrVekFace** faces) const;
  HRESULT GetListOfFaces(VekListValVekBaseUnknown_var** faces) const;
  HRESULT GetListOfEdge(VekListPtrVekEdge** edges) const;
  HRESULT GetListOfEdges(VekListValVekBaseUnknown_var** edges) const;

  HRESULT Reset();

 private:
  VekFace* FaceAt(int position) const;
  VekEdge* EdgeAt(int position) const;

  VekListValVekBaseUnknown_var entries_;
  int faceCount_ = 0;
  int cursor_ = 0;  // position of the entry that an iterator answered last
};
