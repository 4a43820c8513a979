#include "computation/body_record.h"

#include <algorithm>

#include "platform/drafting/link_services.h"
#include "platform/hidden_line/exact.h"
#include "preprocessing/cutting_tool.h"

// What closes a breakout is no element of its profile: it belongs to the operator.
static bool IsOfOperator(FaceMaker maker) {
  return maker == FaceMaker::kBreakoutEnd;
}

VekDrwHLRBodyRecord::VekDrwHLRBodyRecord(const HlrBodyInput& input) : HlrBodyInput(input) {
  for (const VekDrwHLRInfo_var& info : infos) {
    if (auto* ofBody = VekSysDynamicCast<VekDrwHLR3DSpecInfo>(info)) {
      if (ofBody->Get3DSpecification()) specification = ofBody->Get3DSpecification();
      continue;
    }
    FaceInfo face{info->GetGeometry(), info->GetPolyFace(), info->GetAssociatedInfo(), FaceMaker::kNone, 0};
    if (auto* tools = VekSysDynamicCast<VekDrwHLRInfoTools>(face.tool)) {
      face.maker = tools->maker;
      face.segmentNumber = tools->segmentNumber;
      const bool isOfFace = face.face || face.polyFace;
      face.tool =
          !isOfFace || IsOfOperator(face.maker) ? VekBaseUnknown_var(tools->viewOperator) : tools->tool;
    }
    faceInfos.push_back(face);
  }
  infos.clear();
}

int VekDrwHLRBodyRecord::GetBodyDimension() const {
  if (dimension_ < 0) dimension_ = solid->Body ? std::max(solid->Body->GetDimension(), 0) : 3;
  return dimension_;
}

VekListPtrVekGeometry VekDrwHLRBodyRecord::GetAncestors(VekGeometry* object, int request) const {
  VekListPtrVekGeometry ancestors;
  if (!object) return ancestors;
  if (const VekZulJournalList* journal = Journal())
    journal->FindFirsts(object, ancestors, request);
  else
    ancestors.Append(object);
  return ancestors;
}

VekIDftLinkableObject_var VekDrwHLRBodyRecord::MakeLink() const {
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(solid->LinkableFeature), owner, link.Receive());
  return link;
}

// The face as it came may be in pieces now: each of them leads to its info.
const VekDrwHLRBodyRecord::FaceInfo* VekDrwHLRBodyRecord::FindInfo(const VekHLRFace& face) const {
  if (faceInfos.empty()) return nullptr;
  if (!infoOfFace_) {
    infoOfFace_.emplace();
    for (std::size_t i = 0; i < faceInfos.size(); ++i) {
      if (!faceInfos[i].face) continue;
      VekListPtrVekGeometry images;
      if (const VekZulJournalList* journal = Journal()) journal->FindLasts(faceInfos[i].face, images);
      images.Append(faceInfos[i].face);
      for (VekGeometry* image : images)
        if (image) infoOfFace_->emplace(image->GetImpl(0), i);
    }
  }
  if (VekFace* exact = face.Get3DFace()) {
    auto found = infoOfFace_->find(exact->GetImpl(0));
    return found == infoOfFace_->end() ? nullptr : &faceInfos[found->second];
  }
  for (const FaceInfo& info : faceInfos)
    if (info.polyFace && info.polyFace == face.GetPolyFace()) return &info;
  return nullptr;
}

// The face itself, or an edge of it: a surface may lie in the end of the tool.
static bool IsOfFace(VekGeometry* cell, const VekFace_var& face) {
  VekListPtrVekEdge edges;
  if (VekEdge_var(cell)) face->GetEdges(edges);
  return face == cell || std::find(edges.begin(), edges.end(), cell) != edges.end();
}

// The sides of a tool come before its ends.
static const VekDrwFacStruct* FindFaceOfTool(const VekDrwSolStruct& solid,
                                             const VekListPtrVekGeometry& ancestors, bool cutsSurfaces) {
  for (const auto& tool : solid.Tools)
    for (const VekDrwFacStruct& face : tool->GetFaces())
      for (VekGeometry* ancestor : ancestors)
        if (face.Face && (cutsSurfaces || face.Maker != FaceMaker::kSection) && IsOfFace(ancestor, face.Face))
          return &face;
  return nullptr;
}

// An edge that a later cut has shortened descends from the one before.
std::optional<VekDrwHLRBodyRecord::FaceInfo> VekDrwHLRBodyRecord::FindCutOfSurface(VekEdge* edge) const {
  constexpr int kDirect = 1;
  if (!Journal() || solid->Tools.empty() || GetBodyDimension() == 3) return std::nullopt;
  const bool cutsSurfaces = Is(kSkinSection) || GetBodyDimension() == 1;  // cuts leave surfaces of solids
  for (VekEdge_var child = edge; child;) {
    const VekListPtrVekGeometry ancestors = GetAncestors(child, kDirect);
    if (const VekDrwFacStruct* face = FindFaceOfTool(*solid, ancestors, cutsSurfaces))
      return FaceInfo{face->Face, nullptr,
                      IsOfOperator(face->Maker) ? VekBaseUnknown_var(face->Operator) : face->Tool,
                      face->Maker, face->SegmentNumber};
    const VekEdge_var former = ancestors.Size() == 1 ? ancestors[1] : nullptr;
    if (former == child) break;
    child = former;
  }
  return std::nullopt;
}
