/*
 * Computes the lines and points of a view from the bodies of its document instances. ComputeLines
 * chooses an exact or a raster computer, and FeedInstance hands it the bodies with their
 * placement, infos and type bits, while the point generator and the body window are fed from the
 * same loop. The computation runs only when all instances are in, and the points are created after
 * it. A body that the computer refuses ends the run with an error for the view.
 */
#include "computation/hlr_computer.h"
#include "computation/raster_computer.h"
#include "preprocessing/cutting_tool.h"
#include "startup/view_errors.h"
#include "view_result/body_window.h"
#include "view_result/points_generator.h"
#include "view_result/view_run.h"

namespace {

[[noreturn]] void Fail(const ViewRun& run) {
  VekThrow(new VekDrwViewError(VekBaseUnknown_var(run.view), "UnspecifiedViewError"));
  // Not reached when VekThrow throws; it keeps the noreturn promise should that call come back.
  std::abort();
}

// ---- The computer ----

VekHandle<VekDrwLineComputer> MakeExactComputer(const ViewRun& run) {
  VekHandle<VekDrwHLRComputer> computer = new VekDrwHLRComputer;
  computer->Init(run.view, run.request, run.filterMask);
  const VekGeoFactory_var factory = GetDrawingFactory(run.view);
  // The factory is tested first, since the plane is created with it.
  if (!factory || FAILED(computer->SetGeoFactory(factory, factory->CreatePlane(run.request.plane))))
    Fail(run);
  return computer;
}

VekHandle<VekDrwLineComputer> MakeRasterComputer(const ViewRun& run) {
  VekHandle<VekDrwHRVComputer> computer = new VekDrwHRVComputer;
  if (FAILED(computer->Init(run.view, run.request, run.extractsWires, run.extractsPoints))) Fail(run);
  return computer;
}

// The one place that knows which computers there are.
VekHandle<VekDrwLineComputer> MakeComputer(const ViewRun& run) {
  return run.request.mode == VekDrwApproximateMode ? MakeRasterComputer(run) : MakeExactComputer(run);
}

// ---- What it gets ----

unsigned GetTypeOfInstance(const ViewRun& run, const VekDocumentInstance& instance) {
  unsigned type = 0;
  if (!run.request.breakouts.empty()) type |= HlrBodyInput::kCutFaces;
  if (run.request.detail) type |= HlrBodyInput::kDetail;
  if (!run.request.section) return type;
  // Bits add up: breakouts together with a section of another type give kCutFaces and
  // kSkinSection. A section of faces only takes kSolidSection instead, with kWireInfos unless the
  // instance is a "model".
  if (run.request.section->type != VekSectionFacesOnly) return type | HlrBodyInput::kSkinSection;
  if (!instance.IsOfType("model")) type |= HlrBodyInput::kWireInfos;
  return type | HlrBodyInput::kSolidSection;
}

// The cut faces of older models are skins without wires: their edges are known by the faces.
bool IsSkinOfOlderModel(unsigned type) {
  // True when the solid section bit is set and the wire bit is not; a skin section, or none at
  // all, gives false.
  return (type & (HlrBodyInput::kWireInfos | HlrBodyInput::kSolidSection)) == HlrBodyInput::kSolidSection;
}

// Of the faces that operators made, and of the body itself.
std::vector<VekDrwHLRInfo_var> ListInfos(const VekDocumentInstance& instance, int position, unsigned& type,
                                         VekListPtrVekFace& facesToRelateTo) {
  using Tools = VekDrwHLRInfoTools;
  // Positions count from 1, the solids from 0; the caller has made sure that this one is not null.
  const VekDrwSolStruct& solid = *instance.GetSolids()[position - 1];
  std::vector<VekDrwHLRInfo_var> infos;
  for (const VekDrwFacStruct& face : instance.GetFunctionnalFaces(position)) {
    Tools* tools = new Tools(face.Tool, face.Maker, face.SegmentNumber, face.Operator);
    infos.emplace_back(new VekDrwHLRInfo(face.Face, tools, face.PolyFace));
    if (face.Face && IsSkinOfOlderModel(type)) facesToRelateTo.Append(face.Face);
    // Screw faces alone do not make the body one with cut faces.
    if (face.Maker != FaceMaker::kScrew) type |= HlrBodyInput::kCutFaces;
  }
  if (solid.BodyFeature)
    infos.emplace_back(new VekDrwHLR3DSpecInfo(solid.LinkableFeature, solid.BodyFeature));
  if (solid.ThreadInfo) infos.emplace_back(new VekDrwHLRInfo(nullptr, solid.ThreadInfo));
  if (solid.ProvenanceObject) {
    const bool isFillet = solid.ProvenanceObject->IsAKindOf("VekDrwFilletFaceProv");
    // The provenance of a fillet is itself the info; any other is wrapped first.
    VekBaseUnknown* info =
        isFillet ? solid.ProvenanceObject.Get() : new VekDrwHLRInfoDataSection(solid.ProvenanceObject);
    infos.emplace_back(new VekDrwHLRInfo(nullptr, info));
    if (isFillet) type |= HlrBodyInput::kFillet;
  }
  return infos;
}

// What one body adds to the type holds for those of the instance behind it too.
HlrBodyInput DescribeBody(const ViewRun& run, const VekDocumentInstance& instance, int position,
                          unsigned& type) {
  HlrBodyInput input;
  input.solid = instance.GetSolids()[position - 1];
  const VekDrwSolStruct& solid = *input.solid;
  input.infos = ListInfos(instance, position, type, input.facesToRelateTo);
  // Taken after ListInfos, which may have added bits to the type.
  input.type = type;
  input.placement = instance.GetPlacementOf(solid);
  // The automatic flag counts only together with the one for hidden lines; alone it changes
  // nothing.
  if (solid.Flags & VekDrwSolStruct::kHiddenLines)
    input.hiddenLines =
        solid.Flags & VekDrwSolStruct::kAutoHide ? VekDrwAutomaticHiddenLines : VekDrwAllHiddenLines;
  input.filletMode = run.request.fillets;
  input.owner = instance.GetDftLinkableObject();
  return input;
}

void FeedInstance(const ViewRun& run, const VekDocumentInstance& instance, VekDrwLineComputer& computer,
                  VekDrw3DPointsGenerator& points, BodyWindow& window) {
  unsigned type = GetTypeOfInstance(run, instance);
  const int count = static_cast<int>(instance.GetSolids().size());
  for (int i = 1; i <= count; ++i) {
    const auto& solid = instance.GetSolids()[i - 1];
    if (!solid || !solid->State) continue;
    if (solid->Inhibits(VekDftGenNotComputed)) {
      // A copy, so that a body that is not computed leaves no bits to those after it.
      unsigned ofBody = type;
      computer.AddUndrawn(DescribeBody(run, instance, i, ofBody));
      continue;
    }
    const HlrBodyInput input = DescribeBody(run, instance, i, type);
    // Bodies that are not drawn still go into the window; those not computed never get here.
    window.Add(input);
    if (solid->SecondVisualProperties)
      run.lists->UpdateProdTableWithProductVP(input.owner, &*solid->SecondVisualProperties);
    if (solid->Flags & VekDrwSolStruct::kNotDrawn)
      computer.AddUndrawn(input);
    else if (FAILED(computer.Add(input)))
      Fail(run);
    // This holds for bodies that are not drawn too, as it does not depend on the choice above.
    if (run.extractsPoints || (solid->Flags & VekDrwSolStruct::kPoints))
      points.AddBody(solid, input.placement, instance.GetDftLinkableObject());
  }
}

}  // namespace

void ComputeLines(ViewRun& run) {
  const VekHandle<VekDrwLineComputer> computer = MakeComputer(run);
  VekDrw3DPointsGenerator points(run.view, run.request);
  BodyWindow window;
  for (const auto& instance : run.instances) FeedInstance(run, *instance, *computer, points, window);
  window.Show();
  // All bodies have to be in before this: one can hide lines of another, whatever instance it
  // comes from.
  computer->Compute();
  points.CreatePointsFromVertices();
  points.CreatePointsFromPolyBodies();
  computer->Clean();
}
