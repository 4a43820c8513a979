/*
 * Collects elements and tells which are outside the view, hidden or too small. The constructor
 * reads the version and the smallest size from the view, and these choose between two
 * classifications and between a size test in space and one in the view plane. ComputeStatus hands
 * the collected elements to a pass made for that one call, while the size tests draw a single
 * element into a render that is kept and emptied for the next one.
 */
#include "loading/element_filter.h"

#include "loading/box_renders.h"
#include "loading/filter_passes.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/tessellation.h"
#include "requests/light_bag.h"
#include "startup/drafting_settings.h"

using Status = VekDrwFilterStatus;

static VekSupport_var SmallSupport() {
  return new VekSupport(100, 100);
}

VekDrwFilter::VekDrwFilter(const VekIView_var& view, const ViewRequest& request)
    : view_(view), request_(request) {
  if (!view) return;
  parameters_ = view->GetGenerSpec();
  genView_ = VekGetGenerated<VekIDftGenView>(view);
  int version = 0;
  if (VekIDftGenViewVersioning_var versioning = genView_) versioning->GetFilteringAlgoVersion(version);
  // The lowest bit decides: version 3 uses plane sets, version 2 does not, nor does a view that
  // tells no version.
  usesPlaneSets_ = version & 1;
  if (parameters_) ReadSmallestSize();
}
VekDrwFilter::~VekDrwFilter() = default;

// The view's own, else that of the user's settings.
void VekDrwFilter::ReadSmallestSize() {
  double size = -1;
  if (FAILED(parameters_->GetSmallestDimensionForPart(&size)) || size < 0) {
    const bool isActive = ReadDraftingSetting("DrwGenerationForBox", 0) == 1;
    size = isActive ? ReadDraftingSetting("DrwGenerationForBoxTol", 0.0) : 0;
  }
  // A size of practically zero leaves both tests off, and the size functions then answer kIn for
  // whatever element they get.
  if (size < VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance)) return;
  smallestSize_ = size;
  (usesPlaneSets_ ? boxIsTested_ : projectedBoxIsTested_) = true;
}

// ---- Elements ----

VekRep* ShowCorners(const std::vector<VekMathBox>& boxes) {
  if (boxes.empty()) return nullptr;
  VekMathBox whole;
  for (const VekMathBox& box : boxes) whole.AddBox(box);
  const VekMathPoint origin = VekChooseOrigin(whole);
  Vek3DBagRep* all = Vek3DBagRep::CreateRep();
  // The vertices below are floats, which lose digits far from zero. They are therefore stored
  // relative to the origin, and this matrix moves them back.
  if (origin != VekMathPoint()) all->SetMatrix(Vek4x4Matrix({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, origin));
  for (const VekMathBox& box : boxes) {
    VekFaceMesh corners;
    for (int i = 0; i < 8; ++i) {
      const VekMathVector corner = box.GetCorner(i) - origin;
      for (double value : {corner.GetX(), corner.GetY(), corner.GetZ()})
        corners.vertices.push_back(static_cast<float>(value));
    }
    VekSurfacicRep* body = VekSurfacicRep::CreateRep();
    body->AddGP(new Vek3DFaceGP(std::move(corners)), {});
    all->AddChild(*body);
  }
  return all;
}

int VekDrwFilter::AddElement(const VekDrwFilteredElement& element) {
  if (!element.element) return 0;
  elements_.push_back(element);
  return static_cast<int>(elements_.size());
}

void VekDrwFilter::RemoveElements(bool destroyElements) {
  if (destroyElements)
    for (VekDrwFilteredElement& element : elements_) element.element->Destroy();
  elements_.clear();
}

HRESULT VekDrwFilter::ComputeStatus(int mask) {
  // Plane sets have no size test. A mask of 12 becomes 8 here, and a mask of 4 becomes 0, which
  // ends in S_FALSE before missing data can cause E_FAIL.
  if (usesPlaneSets_) mask &= ~kBoxSize;
  if (!mask) return S_FALSE;
  if (!view_ || elements_.empty() || !parameters_ || !genView_) return E_FAIL;
  VekDrwFilterPass pass(view_, genView_, request_, mask, projectedBoxIsTested_ ? smallestSize_ : 0);
  return usesPlaneSets_ ? pass.ClassifyWithPlaneSets(elements_) : pass.ClassifyPlainly(elements_);
}

// ---- Size ----

int VekDrwFilter::ComputeBoxSizeStatus(VekRep* element) {
  if (!element) return Status::kUndecided;
  if (!boxIsTested_) return Status::kIn;
  if (!boxRender_) boxRender_ = new Vek3DBoundingBoxRender(SmallSupport(), Vek4x4Matrix());
  element->Draw(*boxRender_, 1);
  float low[3], high[3];
  // The longest edge counts: with a smallest size of 2, a box of 3 x 0.5 x 0.1 is kept. An element
  // that yields no box is out.
  const bool isLarge = SUCCEEDED(boxRender_->GetBox(low, high)) &&
                       std::max({high[0] - low[0], high[1] - low[1], high[2] - low[2]}) >= smallestSize_;
  boxRender_->Reset();
  return isLarge ? Status::kIn : Status::kOut;
}

// Must run before ComputeProjectedBoxStatus, which answers kUndecided as long as there is no
// render. Once the render exists, further calls change nothing, so the two flags of the call that
// made it stay in force.
void VekDrwFilter::InitProjectedBoxFilter(bool lineicElements, bool markerElements) {
  if (!projectedBoxIsTested_ || projectedBoxRender_) return;
  VekIDftGenerSpec_var spec = genView_;
  VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
  int mode = 0;
  if (!spec || FAILED(spec->GetGenerationProperties(properties)) ||
      FAILED(properties->GetRepresentationMode(mode)) || (mode != 2 && mode != 3))
    return;
  projectedBoxRender_ =
      new Vek2DBoundingBoxRender(SmallSupport(), Vek4x4Matrix(), request_.plane,
                                 VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLargestCoordinate));
  if (!lineicElements) projectedBoxRender_->DisableLineicElements();
  if (!markerElements) projectedBoxRender_->DisableMarkerElements();
}

int VekDrwFilter::ComputeProjectedBoxStatus(VekRep* element) {
  if (!element) return Status::kUndecided;
  if (!projectedBoxIsTested_) return Status::kIn;
  if (!projectedBoxRender_) return Status::kUndecided;
  element->Draw(*projectedBoxRender_, 1);
  const VekMathBox2D box = projectedBoxRender_->GetBoundingBox2D();
  // The render gathers whatever is drawn into it; without this the next element would be measured
  // together with this one.
  projectedBoxRender_->ReInitialize(request_.plane);
  const bool isLarge = !box.IsEmpty() && std::max(box.GetXMax() - box.GetXMin(),
                                                  box.GetYMax() - box.GetYMin()) >= smallestSize_;
  return isLarge ? Status::kIn : Status::kOut;
}

Vek3DBagRep* VekDrwFilter::Place(Vek3DRep& rep, const VekMathTransformation& placement) {
  Vek3DBagRep* bag = PutIntoBag(rep, true, placement);
  // The bag is measured, not the bare representation, so that the placement counts. An undecided
  // size keeps the bag.
  if (ComputeProjectedBoxStatus(bag) != Status::kOut) return bag;
  bag->Destroy();
  return nullptr;
}
