#include "computation/raster_computer.h"

#include <cmath>
#include <numbers>

#include "computation/body_record.h"
#include "links/data_toolbox.h"
#include "links/process_manager.h"
#include "loading/element_filter.h"
#include "platform/drafting/tolerances.h"
#include "startup/switches.h"
#include "startup/view_errors.h"

VEK_EXTENSION(VekDrwHRVComputer, VekStandalone, VekNull)

VekDrwHRVComputer::VekDrwHRVComputer() = default;
VekDrwHRVComputer::~VekDrwHRVComputer() {
  Clean();
}

// ---- Set-up ----

HRESULT VekDrwHRVComputer::Init(VekBaseUnknown* view, const ViewRequest& request, bool wires, bool points) {
  constexpr int kFollowsStyles = 5016002;
  if (FAILED(VekDrwComputer::Init(view, request))) return E_FAIL;
  if (request_.version >= kFollowsStyles) {
    constexpr int kOlderZigZag = 8;
    ReadDressup();
    for (LineDressup* line : {&vivid_, &hidden_, &section_, &skinSection_, &breakout_, &solidSection_})
      if (line->lineType == kOlderZigZag) line->lineType = 0;
  }
  parameters_->GetExtractionMode("GenSmoothEdges", &drawsSmoothEdges_);
  parameters_->Get3DPointsSymbol(&pointSymbol_);

  engine_ = std::make_unique<VekHRVComputer>();
  engine_->SetOutputContext(TakeStretch, 0, 0, this);
  engine_->SetOutputContextForPoints(TakePoint, 0, this);
  engine_->SetKeepWireframe(wires);
  engine_->SetKeepPoints(points);
  filter_ = std::make_unique<VekDrwFilter>(view_, request_);
  filter_->InitProjectedBoxFilter(wires, points);
  return S_OK;
}

HRESULT VekDrwHRVComputer::Add(const HlrBodyInput& input) {
  if (!engine_ || !input.solid) return E_INVALIDARG;
  auto* rep = dynamic_cast<Vek3DRep*>(input.solid->Rep.Get());
  if (!rep) return S_OK;
  Vek4x4Matrix matrix;
  VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(&input.placement, matrix);
  Vek3DBagRep* bag = Vek3DBagRep::CreateRep();
  bag->AddChild(*rep);
  bag->SetMatrix(matrix);
  if (filter_->IsProjectedBoxFilterActive() &&
      filter_->ComputeProjectedBoxStatus(bag) == VekDrwFilterStatus::kOut) {
    bag->Destroy();
    return S_OK;
  }
  engine_->AddBody(bag, input.hiddenLines);
  drawsHiddenLines_ |= input.hiddenLines != 0;
  bodies_.push_back({input.solid, input.owner, input.placement, bag});
  return S_OK;
}

HRESULT VekDrwHRVComputer::Clean() {
  for (const Body& body : bodies_) body.bag->Destroy();
  bodies_.clear();
  stabilizers_.clear();
  engine_.reset();
  filter_.reset();
  return S_OK;
}

// ---- The image ----

void VekDrwHRVComputer::Compute() {
  auto fail = [&](const char* key) { VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), key)); };
  if (!engine_) fail("UnspecifiedViewError");
  if (bodies_.empty()) fail("NoElementToProject");
  VekDftGenProcessMgrServices::SetNextTask(view_, "HLR", "Step 3/5", nullptr);
  engine_->SetOcclusion(drawsHiddenLines_ ? 0 : 1);
  SetUpEngine(request_.plane, FindExtent(request_.plane));
  engine_->Compute();
  if (!count_) fail("NoGeometryViewError");
}

VekMathBox2D VekDrwHRVComputer::FindExtent(const VekMathPlane& plane) const {
  VekMathBox2D extent;
  for (const Body& body : bodies_)
    if (const VekMathBox box = body.bag->GetBox(); !box.IsEmpty()) extent.AddBox(box.ProjectOnPlane(plane));
  return extent;
}

// The eye looks at the middle of what is to be seen. Each level of detail has four times the cells of the one
// before.
void VekDrwHRVComputer::SetUpEngine(const VekMathPlane& plane, VekMathBox2D seen) {
  constexpr double kMargin = 1.05, kLongest = 64, kHalfSight = std::numbers::pi / 12;
  constexpr int kUsual = 4, kCellsOfLevel0 = 1 << 14;
  int level = 0, mostColumns = 0, mostRows = 0;
  parameters_->GetApproximateLevelOfDetail(&level);
  if (level < 1) level = kUsual;
  const double cells = kCellsOfLevel0 * std::pow(4, std::min(level, kUsual));

  const VekMathPoint2D middle((seen.GetXMin() + seen.GetXMax()) / 2, (seen.GetYMin() + seen.GetYMax()) / 2);
  const double longer = std::max({seen.GetXMax() - seen.GetXMin(), seen.GetYMax() - seen.GetYMin(), 1e-3});
  const double width = std::max(seen.GetXMax() - seen.GetXMin(), longer / kLongest);
  const double height = std::max(seen.GetYMax() - seen.GetYMin(), longer / kLongest);
  GetMaxPBufferSize(&mostColumns, &mostRows);
  const double most = std::min(mostColumns, mostRows);
  const double cell = std::max(std::sqrt(width * height / cells), longer / most);
  engine_->SetSupport(new VekSupport(static_cast<int>(std::ceil(width / cell)),  //
                                     static_cast<int>(std::ceil(height / cell))));

  const VekMathPoint target = plane.Eval(middle.GetX(), middle.GetY());
  const double distance = kMargin * longer / (2 * std::tan(kHalfSight));
  engine_->SetViewParameters(target + plane.GetNormal() * distance, target, 0);
  engine_->SetUpVector(plane.GetSecondDirection());
}
