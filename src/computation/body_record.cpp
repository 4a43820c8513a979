#include "computation/body_record.h"

VekDrwHLRBodyRecord::VekDrwHLRBodyRecord(const HlrBodyInput& input) : HlrBodyInput(input) {
  for (const VekDrwHLRInfo_var& info : infos) {
    if (auto* ofBody = VekSysDynamicCast<VekDrwHLR3DSpecInfo>(info)) {
      if (ofBody->Get3DSpecification()) specification = ofBody->Get3DSpecification();
      continue;
    }
    FaceInfo face{info->GetGeometry(), info->GetPolyFace(), info->GetAssociatedInfo(), 0, 0};
    if (auto* tools = VekSysDynamicCast<VekDrwHLRInfoTools>(face.tool)) {
      face.code = tools->code;
      face.segmentNumber = tools->segmentNumber;
      // What closes a breakout is no element of its profile: it belongs to the operator.
      const bool isOfFace = face.face || face.polyFace;
      const bool isOfOperator = !isOfFace || face.code == VekDrwHLRInfoTools::kBreakout;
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
