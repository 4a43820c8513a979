// The 3D axes and planes that profiles in a drawing stand on. Each is made from a cell of a model, which a
// connector finds again after every change.
#include <optional>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/geometry/curves_surfaces.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

// The attribute that holds the connector, for axes as well as planes, even where the cell is an
// edge.
static constexpr char kConnector[] = "Face";

// What both have in common.
class VekDrwProjectedGeometry : public VekSpecObjectExt,
                                public VekIDrwImportedGeometry,
                                public VekIDftExternalLinkForOpen {
  VEK_COMPONENT(VekDrwProjectedGeometry, VekSpecObjectExt)
 public:
  // Until CreateConnector is called, the geometry is built straight from this cell. Afterwards the
  // cell is looked up through the connector, and the placement may come from the view.
  HRESULT SetTopology(const VekIContainer_var& container, const VekCell_var& cell, const VekBody_var& body,
                      const VekIDftLinkableObject_var& link, const VekISpecObject_var& feature) override;
  // After CreateConnector has got through, the cell, body and link come back null, while the
  // container and the feature remain.
  HRESULT GetTopology(VekIContainer_var& container, VekCell_var& cell, VekBody_var& body,
                      VekIDftLinkableObject_var& link, VekISpecObject_var& feature) override;
  VekIConnector_var GetConnector() override { return VekFields(GetImpl(0)).GetFeature(kConnector); }
  // Always answers E_FAIL: whether there is a connector is told by GetConnector.
  HRESULT CreateConnector() override;
  HRESULT SetTransformation(const VekMathTransformation* transformation) override;
  // The one that was set serves for the next geometry in a view only.
  HRESULT SetTransformationTemporary() override {
    // Has to come after SetTransformation, which takes the mark away again.
    isTemporary_ = true;
    return S_OK;
  }
  // The axis or plane as it stands in the view: one object, or none when the model has lost it.
  VekListValVekBaseUnknown_var* GetImplementationValue(int which) override;
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override;

 protected:
  using Placement = std::optional<VekMathTransformation>;
  // Null when the cell is of a kind that gives no such geometry. Without a placement the result
  // stays where the model has it.
  virtual VekBaseUnknown_var Create(VekGeoFactory& factory, VekCell* cell, const Placement& placement) = 0;
  // Whether a placement that was set goes before the one in the view.
  virtual bool KeepsPlacement() const = 0;
  // What the connector is told about the section that the view shows.
  virtual VekISpecObject_var GetSectionData() const { return nullptr; }

  // Outlives the connector's creation, unlike the cell; the plane passes it on as section data.
  VekISpecObject_var feature_;

 private:
  VekISpecObject_var GetView();
  // Not a mere query: in a view it uses up a temporary placement.
  Placement FindPlacement();

  VekIContainer_var container_;
  // Tells the two states apart: set while the geometry still depends on the cell itself, null once
  // the connector has taken over.
  VekCell_var cell_;
  VekBody_var body_;
  VekIDftLinkableObject_var link_;
  Placement placement_;
  bool isTemporary_ = false;
};

VEK_EXTENSION(VekDrwProjectedGeometry, VekDataExtension, VekNull)
VEK_ANSWERS(VekDrwProjectedGeometry, VekISpecObject)
VEK_ANSWERS(VekDrwProjectedGeometry, VekIDrwImportedGeometry)
VEK_ANSWERS(VekDrwProjectedGeometry, VekIDftExternalLinkForOpen)

HRESULT VekDrwProjectedGeometry::SetTopology(const VekIContainer_var& container, const VekCell_var& cell,
                                             const VekBody_var& body, const VekIDftLinkableObject_var& link,
                                             const VekISpecObject_var& feature) {
  container_ = container;
  cell_ = cell;
  body_ = body;
  link_ = link;
  feature_ = feature;
  return S_OK;
}
HRESULT VekDrwProjectedGeometry::GetTopology(VekIContainer_var& container, VekCell_var& cell,
                                             VekBody_var& body, VekIDftLinkableObject_var& link,
                                             VekISpecObject_var& feature) {
  container = container_;
  cell = cell_;
  body = body_;
  link = link_;
  feature = feature_;
  return S_OK;
}
HRESULT VekDrwProjectedGeometry::SetTransformation(const VekMathTransformation* transformation) {
  if (!transformation) return E_INVALIDARG;
  // A copy, so the caller's object may go. A null pointer is refused and leaves the earlier
  // placement in force.
  placement_ = *transformation;
  isTemporary_ = false;
  return S_OK;
}

// It belongs to an operator of the view.
VekISpecObject_var VekDrwProjectedGeometry::GetView() {
  VekISpecObject_var father = GetFather();
  return father ? father->GetFather() : VekISpecObject_var();
}

HRESULT VekDrwProjectedGeometry::CreateConnector() {
  // A missing part or an invalid link ends the call before anything changes, so it can be made
  // again after another SetTopology.
  if (!cell_ || !body_ || !link_ || !link_->IsValid()) return E_FAIL;
  VekISpecAttrAccess_var own = GetImpl(0);
  CntrFactCtx context(GetView(), link_);
  // Has to be in the context before the connector is made from it. An axis has no section data and
  // skips this.
  if (VekISpecObject_var section = GetSectionData()) context.SetSectionData(section, 0);
  // Makes the connector the value of this object's own attribute, where GetConnector looks for it.
  context.SetOwner(own, own->GetAttrKey(kConnector), 0);
  // The two kinds of cell need different descriptions of the topology; the context is the same for
  // both.
  if (VekCntrTopoUtilities::IsK1ZulObject(cell_)) {
    CntrFactTopoSpecK1 topology(cell_, body_);
    VekDbiDrwConnectorFact::CreateDrwConnector(context, topology);
  } else {
    CntrFactTopoSpecK2 topology(cell_, body_);
    VekDbiDrwConnectorFact::CreateDrwConnector(context, topology);
  }
  // From here on the connector answers for the cell. If `cell_` were kept, GetImplementationValue
  // would go on using it and miss later changes of the model.
  cell_ = nullptr;
  body_ = nullptr;
  link_ = nullptr;
  return E_FAIL;
}

VekDrwProjectedGeometry::Placement VekDrwProjectedGeometry::FindPlacement() {
  // While the cell is held the view is left out of account: the placement that was set is returned
  // as it is, and a temporary one is not used up.
  VekIView_var view = cell_ ? VekISpecObject_var() : GetView();
  if (!view) return placement_;
  // For an axis a placement that was set wins; for a plane it is passed over and the one in the
  // view is looked up. Without a connector there may be none at all.
  Placement placement = KeepsPlacement() ? placement_ : std::nullopt;
  VekIDrwConnector_var connector = GetConnector();
  VekIDrwGenerativeToolBox_var toolbox;
  if (!placement && connector && SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive()))) {
    // The toolbox writes into an existing transformation, so one is made first.
    placement.emplace();
    toolbox->GetTransfoFromElemAccordingToView(view, connector->GetLinkedElement(), *placement);
  }
  // If T was set and marked temporary, the first call in a view gives an axis T, and the next one
  // the placement in the view. The mark goes even where T was passed over, as for a plane.
  if (isTemporary_) placement_.reset();
  isTemporary_ = false;
  return placement;
}

VekListValVekBaseUnknown_var* VekDrwProjectedGeometry::GetImplementationValue(int) {
  // The caller owns the list. It is never null: a lost cell, a missing factory or an unsuitable
  // cell leaves it empty.
  auto geometry = std::make_unique<VekListValVekBaseUnknown_var>();
  VekIDrwAccessContainer_var container = GetFeatContainer();
  VekGeoFactory_var factory;
  VekListPtrVekCell cells;
  if (cell_)
    cells.Append(cell_);
  else
    VekCntrTopoUtilities::GetTopology(GetConnector(), cells);
  // Asked for before the cells are checked, so a temporary placement is spent in a view even if no
  // geometry comes of it.
  const Placement placement = FindPlacement();
  if (cells.Size() && container &&
      SUCCEEDED(container->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny())))
    if (VekBaseUnknown_var created = Create(*factory, cells[1], placement)) geometry->Append(created);
  return geometry.release();
}

HRESULT VekDrwProjectedGeometry::GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys,
                                                  int* count, unsigned char* mandatory) {
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  *access = nullptr;
  // The link is reported as the connector and its first key; further keys are left out. On failure
  // `access` is null, and the other results are not written.
  VekIDbiSynchronizableObject_var connector = GetConnector();
  VekListValVekISpecAttrKey own;
  if (!connector || FAILED(connector->GetKeys(own)) || !own.Size()) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  // The array comes from new[] and passes to the caller together with the key in it.
  VekISpecAttrKey_var(own[1]).GiveTo(*keys);
  *count = 1;
  *mandatory = 0;
  return VekISpecAttrAccess_var(connector).GiveTo(access);
}

// ---- The axis of a round face, or the line between the ends of an edge ----

class VekDrwProjectedAxis : public VekDrwProjectedGeometry {
  VEK_COMPONENT(VekDrwProjectedAxis, VekDrwProjectedGeometry)
 protected:
  // An axis can thus be held at a given placement, even when its connector would lead to another.
  bool KeepsPlacement() const override { return true; }
  VekBaseUnknown_var Create(VekGeoFactory& factory, VekCell* cell, const Placement& placement) override;
};
VEK_EXTENSION(VekDrwProjectedAxis, VekDataExtension, "ProjectedAxis")

static std::optional<std::pair<VekMathPoint, VekMathPoint>> FindAxis(VekCell* cell) {
  // A face gives its axis as a point and a direction, an edge the line between its ends. A null or
  // other cell matches neither cast and gives nothing.
  if (auto* face = dynamic_cast<VekFace*>(cell)) {
    VekMathPoint* point = nullptr;
    VekMathVector* direction = nullptr;
    GetAxisForProjection(face->GetSurface(), point, direction);
    // Both objects are the caller's to delete. They are owned before the test, so that one is
    // freed even if the other is missing.
    const std::unique_ptr<VekMathPoint> ownsPoint(point);
    const std::unique_ptr<VekMathVector> ownsDirection(direction);
    // The second point only fixes the direction: (1, 2, 0) with (0, 0, 1) gives the points (1, 2,
    // 0) and (1, 2, 1). A direction of length zero would give no line.
    if (point && direction && direction->Norm() > 0) return std::pair(*point, *point + *direction);
  } else if (auto* edge = dynamic_cast<VekEdge*>(cell)) {
    VekPoint *start = nullptr, *end = nullptr;
    edge->GetEndPoints(start, end);
    std::pair<VekMathPoint, VekMathPoint> ends;
    if (!start || !end) return std::nullopt;
    start->GetMathPoint(ends.first);
    end->GetMathPoint(ends.second);
    // The ends of a closed edge, such as a full circle, coincide within the tolerance and span no
    // line. Ends at (0, 0, 0) and (0, 0, 8) are 8 apart and do.
    const bool isClosed = ends.first.DistanceTo(ends.second) <= VekGetDefaultTolerance().GetLength();
    return isClosed ? std::nullopt : std::optional(ends);
  }
  return std::nullopt;
}

VekBaseUnknown_var VekDrwProjectedAxis::Create(VekGeoFactory& factory, VekCell* cell,
                                               const Placement& placement) {
  const auto axis = FindAxis(cell);
  if (!axis) return nullptr;
  // Both points are moved alike, so the line turns with the placement. Without one they stay as in
  // the model.
  const VekMathTransformation place = placement.value_or(VekMathTransformation());
  return factory.CreateLine(place * axis->first, place * axis->second, nullptr);
}

// ---- The plane of a face ----

class VekDrwProjectedPlane : public VekDrwProjectedGeometry {
  VEK_COMPONENT(VekDrwProjectedPlane, VekDrwProjectedGeometry)
 protected:
  bool KeepsPlacement() const override { return false; }
  // The feature given to SetTopology; if that was null, the connector is made without section
  // data.
  VekISpecObject_var GetSectionData() const override { return feature_; }
  VekBaseUnknown_var Create(VekGeoFactory& factory, VekCell* cell, const Placement& placement) override;
};
VEK_EXTENSION(VekDrwProjectedPlane, VekDataExtension, "ProjectedPlane")

VekBaseUnknown_var VekDrwProjectedPlane::Create(VekGeoFactory& factory, VekCell* cell,
                                                const Placement& placement) {
  auto* face = dynamic_cast<VekFace*>(cell);
  // Null for a face that is not flat, which then gives no plane.
  VekPlane* surface = face ? face->GetPlane() : nullptr;
  if (!surface) return nullptr;
  VekMathPlane plane;
  surface->GetMathPlane(plane);
  // Moves the local copy; the surface of the model keeps its place.
  if (placement) plane.Transform(*placement);
  return factory.CreatePlane(plane);
}
