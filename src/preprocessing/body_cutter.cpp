/*
 * Cuts bodies, exact or meshed, by a shape and remembers each outcome, so that the same cut is
 * worked out once. Cut first settles by the bounding box whether the shape reaches the body at
 * all; if so, Begin prepares a tool and a copy of the record, and Finish does the cutting. An
 * exact body goes through the modeler first and falls back to its mesh. Callers may announce cuts
 * beforehand and have them relimited side by side: Announce for each, then WorkOutAnnounced, then
 * Cut, which picks up what was begun.
 */
#include "preprocessing/body_cutter.h"

#include "platform/geometry/side_by_side.h"
#include "platform/polyhedral/operators.h"
#include "preprocessing/operator_body.h"
#include "preprocessing/software_configuration.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwCutError, VekStandalone, VekNull)

// ---- Exact bodies ----

// Where one operator of the modeler fails, another one may get through. Null when nothing is left.
static VekBody_var CutExact(VekPGMOperator& relimitation, CuttingTool& tool, VekBody* body, bool keepsInside,
                            VekZulJournalList& journal) {
  // The relimitation is tried first, then a dynamic boolean on the same two bodies. Only when both
  // fail does a VekDrwCutError leave here.
  VekBody_var result;
  // To see how it is reported.
  if (Switch::DRW_Boolean_Debug_Mode) VekThrow(new VekDrwCutError({body, tool.GetBody(), nullptr}));
  try {
    relimitation.Run();
    result = relimitation.GetResult();
  } catch (const VekErrorPtr<VekError>&) {
    const VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
    VekTopData data(configuration.get(), &journal);
    try {
      VekOwned<VekIZulDynBoolean> boolean(VekPGMCreateDynBoolean(
          tool.GetFactory(), &data, keepsInside ? VekDynCommon : VekDynDifference, body, tool.GetBody()));
      boolean->Run();
      result = boolean->GetResult();
    } catch (const VekErrorPtr<VekError>& error) {
      VekThrow(new VekDrwCutError({body, tool.GetBody(), error.Get()}));
    }
  }
  if (result) tool.Own(result);
  // A result without cells counts as nothing left, the same as no result.
  return result && result->GetNbCells() ? result : VekBody_var();
}

// ---- Meshes ----

// A skin leaves what of it lies in the body: the cut face of a section.
static HRESULT CutOnce(CuttingTool& tool, VekPolyBody* body, bool keepsInside,
                       VekPolyBodyBinaryObserver& observer, VekHandle<VekPolyBody>& result) {
  // A solid tool is combined with the body by a boolean. With a skin the roles are swapped: the
  // skin is what gets split, by the body, so keepsInside has no say.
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
  // Flipping the whole mesh is only considered when it is closed, as an open one has no clear
  // inside. Single shells are dealt with afterwards.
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
  // A journal from before means that this mesh has been cut already, and so was turned then.
  if (!earlier) TurnRightSideOut(operand);
  PolyBodyCorrections corrections;
  double tolerance = -1;
  int openEdges = -1;
  // The first attempt takes the mesh as it is, the other three repair it first. Once a repair
  // leaves no open edges, its attempt is the last, as openEdges of 0 ends the loop.
  for (int attempt = 0; attempt < kAttempts && openEdges != 0; ++attempt) {
    if (attempt) {
      VekPolyBody* repaired = nullptr;
      operand.GiveTo(&repaired);
      AutoCorrectPolyBody(repaired, tolerance, openEdges, corrections);
      *operand.Receive() = repaired;
    }
    // Each attempt gets a fresh journal on top of the earlier one, so entries of a failed attempt
    // do not linger.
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
  // In debug mode the error has to reach the caller, so the mesh does not step in.
  if (solid.BodyClass != VekDrwSolStruct::kOrdinary || Switch::DRW_Boolean_Debug_Mode) return false;
  std::vector<std::pair<VekFace_var, VekPolyFace*>> faces;
  const VekHandle<VekPolyBody> whole = MeshBody(solid.Body, [&](VekFace* face, VekPolyFace* meshed) {
    VekListPtrVekGeometry sources;
    if (solid.JournalList && !solid.JournalList->IsEmpty()) solid.JournalList->FindFirsts(face, sources);
    // A face is traced to its origin only when the journal names exactly one; with none or several
    // it stands for itself.
    faces.emplace_back(sources.Size() == 1 ? VekFace_var(sources[1]) : VekFace_var(face), meshed);
  });
  if (!whole || whole.Get()->GetDomainDimension() != 3) return false;
  try {
    const VekDrwPolyBody_var mesh = new VekDrwPolyBody(whole, solid.Tag);
    const VekHandle<VekPolyBody> left = CutMesh(tool, *mesh, keepsInside, solid.PolyJournal);
    if (!left) return false;
    solid.PolyBody = new VekDrwPolyBody(left, solid.Tag);
    // From here on the record is a meshed one: GetBoxOf and Cut look at Body first, so it must be
    // null for PolyBody to count.
    solid.Body = nullptr;
    solid.MeshedFaces = std::move(faces);
    return true;
  } catch (const VekErrorPtr<VekDrwCutError>&) {
    return false;
  }
}

// ---- Any body ----

VekMathBox GetBoxOf(const VekDrwSolStruct& solid) {
  // Stays empty when the record has neither a body nor a mesh, which Cut and Announce take as
  // nothing to cut.
  VekMathBox box;
  if (solid.Body)
    solid.Body->GetBoundingBox(box);
  else if (solid.PolyBody && solid.PolyBody->GetPolyBody())
    VekPolyGetBoundingBox(solid.PolyBody->GetPolyBody(), nullptr, box);
  return box;
}

static BegunCut Begin(const BodyCutter::Record& record, const std::shared_ptr<CuttingTool>& tool,
                      bool keepsInside) {
  if (!tool) return {};
  // The cut works on a copy, so the caller's record keeps its body and journals. The copy also
  // holds on to the tool through Tools.
  BegunCut begun{tool, std::make_shared<VekDrwSolStruct>(*record), nullptr};
  VekDrwSolStruct& left = *begun.left;
  left.Tools.push_back(tool);
  if (!left.Body) return begun;
  // The list must exist before the modeler's data takes its address. It lives in the shared copy,
  // so moving the BegunCut does not move it.
  if (!left.JournalList) left.JournalList.emplace();
  left.JournalList->InsertJournal(&tool->GetJournal());
  const VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  VekTopData data(configuration.get(), &*left.JournalList);
  begun.relimitation.reset(VekPGMCreateTopRelimitBody(tool->GetFactory(), &data, tool->GetBody(), left.Body,
                                                      keepsInside ? 1 : -1));
  return begun;
}

static BodyCutter::Record Finish(const BegunCut& begun, const BodyCutter::Record& record, bool keepsInside) {
  const auto& [tool, cut, relimitation] = begun;
  if (!tool) VekThrow(new VekDrwCutError({record->Body, nullptr, nullptr}));
  if (cut->Body) {
    try {
      cut->Body = CutExact(*relimitation, *tool, cut->Body, keepsInside, *cut->JournalList);
    } catch (const VekErrorPtr<VekDrwCutError>&) {
      // CutExact threw before anything was assigned, so cut still has the uncut body to mesh. If
      // that fails as well, the modeler's error goes on.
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
  // Out of reach means all or nothing. A box wholly inside is returned as it is when the inside
  // stays, and gives null when the outside stays.
  if (meeting.place != Meeting::kReached)
    return (meeting.place == Meeting::kInside) == keepsInside ? record : nullptr;

  const void* body = record->Body.Get();
  // The box was not empty, so without a Body there is a mesh to take. Body and shape count by
  // address: an equal shape at another address is a new cut.
  const Key key(body ? body : record->PolyBody->GetPolyBody(), &shape, keepsInside, meeting.faces);
  auto known = known_.find(key);
  if (known == known_.end()) {
    // A begun cut is taken out for good, as it can be finished only once. Should Finish throw,
    // nothing is remembered and the next call begins anew.
    auto announced = announced_.extract(key);
    const BegunCut begun = announced ? std::move(announced.mapped())
                                     : Begin(record, shape.Make(factory, box, toView), keepsInside);
    const Record cut = Finish(begun, record, keepsInside);
    known = known_.emplace(key, Known{record, cut}).first;
  }
  const Record& cut = known->second.cut;
  if (!cut || known->second.source == record) return cut;
  // Another record with the same body shares the outcome but keeps its own identity. If the first
  // had tag 5 and this one has tag 9, the cut mesh is wrapped again under 9.
  auto equal = std::make_shared<VekDrwSolStruct>(*record);
  equal->Body = cut->Body;
  equal->JournalList = cut->JournalList;
  if (cut->PolyBody) {
    const unsigned tag = record->PolyBody ? record->PolyBody->GetTag() : record->Tag;
    equal->PolyBody = new VekDrwPolyBody(cut->PolyBody->GetPolyBody(), tag);
  }
  equal->PolyJournal = cut->PolyJournal;
  equal->MeshedFaces = cut->MeshedFaces;
  equal->Tools = cut->Tools;
  return equal;
}

// ---- Side by side ----

void BodyCutter::Announce(const Record& record, const VekGeoFactory_var& factory,
                          const VekMathTransformation& toView, const CuttingShape& shape,
                          ViewRegion::Side stays) {
  // Only exact bodies can be prepared; meshes wait for Cut.
  if (!record->Body) return;
  const VekMathBox box = GetBoxOf(*record);
  if (box.IsEmpty()) return;
  const CuttingShape::Meeting meeting = shape.Meet(box, toView);
  if (meeting.place != CuttingShape::Meeting::kReached) return;
  const bool keepsInside = stays == ViewRegion::kInside;
  const Key key(record->Body.Get(), &shape, keepsInside, meeting.faces);
  if (known_.contains(key)) return;
  const auto [announced, isNew] = announced_.try_emplace(key);
  if (!isNew) return;
  announced->second = Begin(record, shape.Make(factory, box, toView), keepsInside);
  // These are bare pointers to operators that announced_ owns, so WorkOutAnnounced has to run
  // before Cut takes the entries out. Without a tool there is no relimitation to queue, and Finish
  // throws when Cut gets there.
  if (announced->second.relimitation) waiting_.push_back(announced->second.relimitation.get());
}

void BodyCutter::WorkOutAnnounced() {
  // The queue is emptied as it is handed over, so a second call does not run the same operators
  // again.
  VekRelimitSideBySide(std::exchange(waiting_, {}));
}
