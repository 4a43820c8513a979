#include "preprocessing/poly_body.h"

#include <algorithm>

#include "platform/dialogs/application.h"
#include "platform/dialogs/widgets.h"
#include "platform/polyhedral/operators.h"
#include "platform/runtime/system.h"
#include "startup/switches.h"
#include "startup/traces.h"

VEK_EXTENSION(VekDrwPolyBody, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwPolyBodyJournal, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwPolyBody, VekIPolyBodyHolder)

unsigned GetPolyFaceSurfaceID(VekPolyCell* cell) {
  VekPolyFace* face = cell ? cell->CastToFace() : nullptr;
  return face ? VekPolyGetID(face->GetSurface()) : 0;
}

// ---- Journal ----

VekDrwPolyBodyJournal::VekDrwPolyBodyJournal(const VekDrwPolyBodyJournal* earlier) {
  if (!earlier) return;
  operations_ = earlier->operations_;
  ofSource_ = earlier->ofSource_;
  kept_ = earlier->kept_;
}

HRESULT VekDrwPolyBodyJournal::AddOperation(VekPolyFace* result, VekPolyFace* operand, VekPolyFace* tool) {
  auto source = [](VekPolyFace* face) { return Source{face, GetPolyFaceSurfaceID(face)}; };
  if (operand) ofSource_[operand].push_back(operations_.size());
  if (tool && tool != operand) ofSource_[tool].push_back(operations_.size());
  operations_.push_back({source(result), source(operand), source(tool)});
  return S_OK;
}

int VekDrwPolyBodyJournal::FindLast(VekPolyFace* face, VekRawCollPV& lasts) const {
  if (Trace::DRWPolyBody.IsActive()) {
    Trace::DRWPolyBody.TraPut(" FindLast: iFace =");
    Trace::DRWPolyBody.TraPutLN(VekUnicodeString().BuildFromNum(GetPolyFaceSurfaceID(face)));
  }
  std::vector<VekPolyFace*> way;
  return Follow(face, way, lasts);
}

// A face may come back as its own descendant: such a way ends where it meets itself.
bool VekDrwPolyBodyJournal::Follow(VekPolyFace* face, std::vector<VekPolyFace*>& way,
                                   VekRawCollPV& lasts) const {
  const auto operations = ofSource_.find(face);
  if (operations == ofSource_.end()) return false;
  bool hasSuccessor = false;
  way.push_back(face);
  for (const std::size_t number : operations->second) {
    VekPolyFace* next = operations_[number].result.face;
    if (!next || std::find(way.begin(), way.end(), next) != way.end()) continue;
    hasSuccessor = true;
    if (!Follow(next, way, lasts)) lasts.Append(next);
  }
  way.pop_back();
  return hasSuccessor;
}

HRESULT VekDrwPolyBodyJournal::DUMP(const VekUnicodeString& title) const {
  if (!VekDevelopmentStage() || !Trace::DRWPolyBody.IsActive()) return S_OK;
  const VekTrace& trace = Trace::DRWPolyBody;
  trace.TraPutLN(VekUnicodeString("VekDrwPolyBodyJournal::DUMP --- ") + title);
  auto put = [&](const char* name, const Source& source) {
    trace.TraPut(name);
    trace.TraPut(source.face);
    trace.TraPut(VekUnicodeString(" (ID=") + VekUnicodeString().BuildFromNum(source.surface) + ")");
  };
  for (const Operation& operation : operations_) {
    put("  @Oper=", operation.operand);
    put(",  @Tool=", operation.tool);
    put(", @Res=", operation.result);
    trace.TraPutLN();
  }
  return S_OK;
}

// ---- Boxes ----

VekPolyBody* CreatePolyBodyFromBox(const double corners[24], bool solid) {
  static constexpr int kFaces[6][4] = {{0, 1, 2, 3}, {1, 5, 3, 7}, {5, 4, 7, 6},
                                       {4, 0, 6, 2}, {2, 3, 6, 7}, {4, 5, 0, 1}};
  VekPolyBody* body = VekPolyBody::CreateNative();
  for (int i = 0; i < 8; ++i)
    body->AddPoint(VekMathPoint(corners[3 * i], corners[3 * i + 1], corners[3 * i + 2]));
  for (const auto& c : kFaces) body->AddFace({{c[0], c[2], c[1]}, {c[1], c[2], c[3]}});
  body->SetDomainDimension(solid ? 3 : 2);
  return body;
}

// ---- Repair ----

static double WidenTolerance(double tolerance, PolyBodyCorrections& corrections) {
  if (tolerance == -1) {
    ++corrections.level0;
    return 0;
  }
  ++corrections.level1;
  return tolerance == 0 ? 0.001 : tolerance * 10;
}

void AutoCorrectPolyBody(VekPolyBody*& body, double& tolerance, int& openEdges,
                         PolyBodyCorrections& corrections) {
  if (!body) return;
  VekPolyBodyIsClosed::IsBodyClosed(body, openEdges);
  if (openEdges != 0) {
    tolerance = WidenTolerance(tolerance, corrections);
    VekPolyBodyJoinDecimateBuilder builder;
    builder.Add(body);
    builder.SetStitchTolerance(tolerance);
    builder.SetInsideFaceStitchTolerance(0);
    VekOwned<VekPolyBody> repaired(builder.Run());
    int stillOpen = 0;
    if (repaired && SUCCEEDED(VekPolyBodyIsClosed::IsBodyClosed(repaired.get(), stillOpen))) {
      VekOwned<VekPolyBody>(body).reset();
      body = repaired.release();
      openEdges = std::min(openEdges, stillOpen);
    }
  }
  if (VekPolyBodySolidOrientationChecker(VekGetDefaultTolerance()).Run(body, 2) == 1) {
    ++corrections.level1;
    VekPolyBodyFlipTrianglesOper(body).Run();
  }
}

void ShowPolyBodyCorrectionInfo(const PolyBodyCorrections& corrections) {
  VekApplicationFrame* frame = VekApplicationFrame::GetFrame();
  if (!Switch::DRW_SURGERY_INFO_DISPLAY || !VekDevelopmentStage() ||
      (!corrections.level0 && !corrections.level1) || !frame)
    return;
  VekUnicodeString text = VekUnicodeString().BuildFromNum(corrections.level0) + " (lev0) & " +
                          VekUnicodeString().BuildFromNum(corrections.level1) +
                          " (Lev1) polybody auto correction processed.";
  VekDlgNotify().DisplayBlocked(text, "Information");
}
