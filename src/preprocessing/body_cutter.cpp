#include "preprocessing/body_cutter.h"

#include "platform/polyhedral/operators.h"
#include "preprocessing/operator_body.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwCutError, VekStandalone, VekNull)

// ---- Exact bodies ----

// Where one operator of the modeler fails, another one may get through. Null when nothing is left.
static VekBody_var CutExact(CuttingTool& tool, VekBody* body, bool keepsInside, VekZulJournalList& journal) {
  const VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  VekTopData data(configuration.get(), &journal);
  VekGeoFactory* factory = tool.GetFactory();
  VekBody_var result;
  // To see how it is reported.
  if (Switch::DRW_Boolean_Debug_Mode) VekThrow(new VekDrwCutError({body, tool.GetBody(), nullptr}));
  try {
    VekOwned<VekPGMOperator> relimitation(
        VekPGMCreateTopRelimitBody(factory, &data, tool.GetBody(), body, keepsInside ? 1 : -1));
    relimitation->Run();
    result = relimitation->GetResult();
  } catch (const VekErrorPtr<VekError>&) {
    try {
      VekOwned<VekIZulDynBoolean> boolean(VekPGMCreateDynBoolean(
          factory, &data, keepsInside ? VekDynCommon : VekDynDifference, body, tool.GetBody()));
      boolean->Run();
      result = boolean->GetResult();
    } catch (const VekErrorPtr<VekError>& error) {
      VekThrow(new VekDrwCutError({body, tool.GetBody(), error.Get()}));
    }
  }
  if (result) tool.Own(result);
  return result && result->GetNbCells() ? result : VekBody_var();
}

// ---- Meshes ----

// A skin leaves what of it lies in the body: the cut face of a section.
static HRESULT CutOnce(CuttingTool& tool, VekPolyBody* body, bool keepsInside,
                       VekPolyBodyBinaryObserver& observer, VekHandle<VekPolyBody>& result) {
  if (tool.GetBody()->GetDimension() > 2)
    return VekPolyBodyBoolean().Run(body, nullptr, tool.GetMesh(), nullptr,
                                    keepsInside ? VekPolyCommon : VekPolyDifference, &observer,
                                    *result.Receive());
  VekPolyBodySplitter splitter;
  const HRESULT answer = splitter.Run(tool.GetMesh(), {}, 0, body, {}, 1, 0);
  *result.Receive() = splitter.GetResult(&observer, 1, 0);
  return answer;
}

// Files often bring solids inside out, or one of several. The cut would take them for holes in all that is
// around them.
static void TurnRightSideOut(VekPolyBody* mesh) {
  int openEdges = 0;
  if (VekPolyBodySolidOrientationChecker(VekGetDefaultTolerance()).Run(mesh, 2) == 1 &&
      SUCCEEDED(VekPolyBodyIsClosed::IsBodyClosed(mesh, openEdges)) && openEdges == 0)
    VekPolyBodyFlipTrianglesOper(mesh).Run();
  VekPolyTurnShells(*mesh);
}

// Meshes often have gaps: one that cannot be cut is repaired, more boldly each time. Null when nothing is
// left.
static VekHandle<VekPolyBody> CutMesh(CuttingTool& tool, VekDrwPolyBody& body, bool keepsInside,
                                      VekDrwPolyBodyJournal_var& journal) {
  constexpr int kAttempts = 4;
  const VekDrwPolyBodyJournal_var earlier = journal;
  VekHandle<VekPolyBody> operand = body.GetPolyBody(), result;
  if (!earlier) TurnRightSideOut(operand);
  PolyBodyCorrections corrections;
  double tolerance = -1;
  int openEdges = -1;
  for (int attempt = 0; attempt < kAttempts && openEdges != 0; ++attempt) {
    if (attempt) {
      VekPolyBody* repaired = nullptr;
      operand.GiveTo(&repaired);
      AutoCorrectPolyBody(repaired, tolerance, openEdges, corrections);
      *operand.Receive() = repaired;
    }
    journal = new VekDrwPolyBodyJournal(earlier);
    VekDrwPolyBodyJournalObserver observer(journal);
    if (FAILED(CutOnce(tool, operand, keepsInside, observer, result))) continue;
    if (attempt) ShowPolyBodyCorrectionInfo(corrections);
    journal->Keep(tool.GetMesh());
    journal->Keep(operand);
    journal->Keep(result);
    return result;
  }
  VekThrow(new VekDrwCutError({&body, tool.GetBody(), nullptr, corrections.level0 + corrections.level1}));
  return nullptr;
}

// Of a body that the modeler cannot cut. What it looks like is nearly the same; false when that fails, too.
static bool CutItsMesh(VekDrwSolStruct& solid, CuttingTool& tool, bool keepsInside) {
  if (solid.BodyClass != VekDrwSolStruct::kOrdinary || Switch::DRW_Boolean_Debug_Mode) return false;
  const VekHandle<VekPolyBody> whole = MeshBody(solid.Body);
  if (!whole || whole.Get()->GetDomainDimension() != 3) return false;
  try {
    const VekDrwPolyBody_var mesh = new VekDrwPolyBody(whole, solid.Tag);
    const VekHandle<VekPolyBody> left = CutMesh(tool, *mesh, keepsInside, solid.PolyJournal);
    if (!left) return false;
    solid.PolyBody = new VekDrwPolyBody(left, solid.Tag);
    solid.Body = nullptr;
    return true;
  } catch (const VekErrorPtr<VekDrwCutError>&) {
    return false;
  }
}

// ---- Any body ----

VekMathBox GetBoxOf(const VekDrwSolStruct& solid) {
  VekMathBox box;
  if (solid.Body)
    solid.Body->GetBoundingBox(box);
  else if (solid.PolyBody && solid.PolyBody->GetPolyBody())
    VekPolyGetBoundingBox(solid.PolyBody->GetPolyBody(), nullptr, box);
  return box;
}

static BodyCutter::Record CutNew(const BodyCutter::Record& record, const std::shared_ptr<CuttingTool>& tool,
                                 bool keepsInside) {
  if (!tool) VekThrow(new VekDrwCutError({record->Body, nullptr, nullptr}));
  auto cut = std::make_shared<VekDrwSolStruct>(*record);
  cut->Tools.push_back(tool);
  if (cut->Body) {
    if (!cut->JournalList) cut->JournalList.emplace();
    cut->JournalList->InsertJournal(&tool->GetJournal());
    try {
      cut->Body = CutExact(*tool, cut->Body, keepsInside, *cut->JournalList);
    } catch (const VekErrorPtr<VekDrwCutError>&) {
      if (CutItsMesh(*cut, *tool, keepsInside)) return cut;
      throw;
    }
    return cut->Body ? cut : nullptr;
  }
  const VekHandle<VekPolyBody> mesh = CutMesh(*tool, *record->PolyBody, keepsInside, cut->PolyJournal);
  cut->PolyBody = new VekDrwPolyBody(mesh, record->PolyBody->GetTag());
  return mesh ? cut : nullptr;
}

BodyCutter::Record BodyCutter::Cut(const Record& record, const VekGeoFactory_var& factory,
                                   const VekMathTransformation& toView, const CuttingShape& shape,
                                   ViewRegion::Side stays) {
  using Meeting = CuttingShape::Meeting;
  const VekMathBox box = GetBoxOf(*record);
  if (box.IsEmpty()) return record;
  const Meeting meeting = shape.Meet(box, toView);
  const bool keepsInside = stays == ViewRegion::kInside;
  if (meeting.place != Meeting::kReached)
    return (meeting.place == Meeting::kInside) == keepsInside ? record : nullptr;

  const void* body = record->Body.Get();
  const Key key(body ? body : record->PolyBody->GetPolyBody(), &shape, keepsInside, meeting.faces);
  auto known = known_.find(key);
  if (known == known_.end()) {
    const Record cut = CutNew(record, shape.Make(factory, box, toView), keepsInside);
    known = known_.emplace(key, Known{record, cut}).first;
  }
  const Record& cut = known->second.cut;
  if (!cut || known->second.source == record) return cut;
  auto equal = std::make_shared<VekDrwSolStruct>(*record);
  equal->Body = cut->Body;
  equal->JournalList = cut->JournalList;
  if (cut->PolyBody) {
    const unsigned tag = record->PolyBody ? record->PolyBody->GetTag() : record->Tag;
    equal->PolyBody = new VekDrwPolyBody(cut->PolyBody->GetPolyBody(), tag);
  }
  equal->PolyJournal = cut->PolyJournal;
  equal->Tools = cut->Tools;
  return equal;
}
