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
      // Of a face, only a breakout is told by name; the code says the rest.
      const bool isNamed = !(face.face || face.polyFace) || face.code == VekDrwHLRInfoTools::kBreakout;
      face.tool = isNamed ? VekBaseUnknown_var(tools->viewOperator) : VekBaseUnknown_var();
    }
    faceInfos.push_back(face);
  }
  infos.clear();
}

int VekDrwHLRBodyRecord::GetBodyDimension() const {
  if (dimension_ < 0) dimension_ = solid->Body ? std::max(solid->Body->GetDimension(), 0) : 3;
  return dimension_;
}
