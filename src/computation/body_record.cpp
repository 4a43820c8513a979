#include "computation/body_record.h"

#include "platform/drafting/link_services.h"
#include "platform/hidden_line/exact.h"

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
      // What closes a breakout is no element of its profile: it belongs to the operator.
      const bool isOfFace = face.face || face.polyFace;
      const bool isOfOperator = !isOfFace || face.maker == FaceMaker::kBreakoutEnd;
      face.tool = isOfOperator ? VekBaseUnknown_var(tools->viewOperator) : tools->tool;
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
