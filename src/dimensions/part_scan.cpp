#include "dimensions/part_scan.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "platform/annotation/constraints.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/objects.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/features.h"
#include "platform/runtime/errors.h"
#include "platform/sketch/sketches.h"

using Features = VekListValVekISpecObject_var;
using Objects = VekListValVekBaseUnknown_var;

// ---- Reading constraints ----

template <class Read>
static void ReadSafely(const Read& read) {
  const ZulTkCompatCtx context;
  try {
    read();
  } catch (const VekErrorPtr<VekError>&) {
    // It is judged by what was read.
  }
}

int GetConstraintType(const VekIDimCst_var& constraint) {
  int type = 0;
  ReadSafely([&] { type = constraint->GetTypeCode(); });
  return type;
}

ConstrainedElements::ConstrainedElements(const VekIDimCst_var& constraint) {
  const VekISpecObject_var feature = constraint;
  ReadSafely([&] {
    constraint->GetElements(feature ? feature->GetFeatContainer() : VekIContainer_var(), first, second,
                            third);
  });
}

static bool IsShownAsDimension(const VekIDimCst_var& constraint) {
  if (!constraint) return false;
  const int type = GetConstraintType(constraint);
  return type == VekCstLength || type == VekCstRadius || type == VekCstAngle || type == VekCstCylinder;
}

static bool IsDeactivated(const VekBaseUnknown_var& object) {
  const VekIMechanicalProperties_var properties = object;
  return properties && properties->IsDeactivated() == 1;
}

// Answers whether an object comes for the first time.
class FirstOnly {
 public:
  bool operator()(const VekBaseUnknown_var& object) { return known_.insert(object->GetImpl(0)).second; }
  bool Knows(const VekBaseUnknown_var& object) const { return known_.count(object->GetImpl(0)); }

 private:
  std::unordered_set<VekBaseUnknown*> known_;
};

// ---- Features ----

static Features ListDimensionedFeatures(const DimensionedObject& shown) {
  const char* wanted = VekIDimVisualization::ClassName();
  Features found;
  VekISpecObject_var top = shown.object;
  if (const VekIPrtContainer_var container = shown.object; container && !VekIBasicTool_var(shown.object))
    top = container->GetPart();
  if (!top) return found;
  Objects components;
  if (const VekIUserViewComponents_var tool = shown.object) {
    tool->GetComponents(wanted, components);
    for (const VekISpecObject_var component : components) found.Append(component);
  } else {
    VekIDescendants_var(top)->GetAllChildren(wanted, found);
  }
  if (VekIDimVisualization_var(top)) found.Append(top);
  return found;
}

static Features GetBaseFeatures(const VekISpecObject_var& feature) {
  Features base;
  if (const VekIShapeFeatureProperties_var shape = feature) shape->GetBaseFeatures(base);
  return base;
}

ScannedFeatures ScanFeatures(const DimensionedObject& shown) {
  ScannedFeatures found;
  if (shown.kind == DimensionedObject::kNone || shown.kind == DimensionedObject::kProduct) return found;
  Features sketches;
  FirstOnly consumed;
  const Features all = ListDimensionedFeatures(shown);
  for (const VekISpecObject_var& feature : all) {
    if (VekISketch_var(feature)) {
      sketches.Append(feature);
      continue;
    }
    for (const VekISpecObject_var& base : GetBaseFeatures(feature)) consumed(base);
    if (!IsDeactivated(feature)) found.active.Append(feature);
  }
  for (int i = all.Size(); i > 0; --i)
    if (!VekISketch_var(all[i]) && IsDeactivated(all[i])) found.deactivated.Append(all[i]);
  for (const VekISpecObject_var& sketch : sketches)
    if (!consumed.Knows(sketch)) found.active.Append(sketch);
  return found;
}

// ---- Constraints ----

static Objects ListConstraintsOf(const VekISpecObject_var& feature) {
  Objects found;
  if (feature->IsSubTypeOf("UdfFeature")) {
    const VekIParmPublisher_var publisher = feature;
    Objects published;
    const std::unique_ptr<VekCkeVisitor> visitor(
        VekCkeCreateStandardVisitor(VekISpecObject::ClassName(), &published));
    if (publisher) publisher->Visit(visitor.get(), 1);
    for (const VekBaseUnknown_var& object : published)
      if (VekIDimGraphicalAnnotation_var(object)) found.Append(object);
    return found;
  }
  Features constraints;
  VekIDescendants_var(feature)->GetAllChildren(VekIDimCst::ClassName(), constraints);
  for (const VekISpecObject_var& constraint : constraints) found.Append(constraint);
  return found;
}

static Objects ListOfDeactivatedFeatures(const Features& features) {
  Objects found;
  FirstOnly isNew;
  const auto add = [&](const VekISpecObject_var& feature) {
    Features constraints;
    VekIDescendants_var(feature)->GetAllChildren(VekIDimCst::ClassName(), constraints);
    for (const VekISpecObject_var& constraint : constraints)
      if (IsShownAsDimension(constraint) && isNew(constraint)) found.Append(constraint);
  };
  for (const VekISpecObject_var& feature : features) {
    add(feature);
    for (const VekISpecObject_var& base : GetBaseFeatures(feature)) add(base);
  }
  return found;
}

static bool HasValue(const VekIDimCst_var& constraint) {
  constexpr double kFullTurn = 360;
  VekIParmAsStored_var parameter;
  ReadSafely([&] { parameter = constraint->GetValueParameter(); });
  if (!parameter) return false;
  const double value = parameter->GetStoredValue(),
               zero = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekNumberTolerance);
  return std::abs(value) > zero &&
         (GetConstraintType(constraint) != VekCstAngle || std::abs(value - kFullTurn) > zero);
}

static bool IsWanted(const VekIDimCst_var& constraint, const ConstraintOptions& options) {
  VekUnicodeString mode = CstMode_Undefined;
  ReadSafely([&] { constraint->GetMode(mode); });
  if (mode == VekCstVal_Mode_Measured) return options.measured;
  const ConstrainedElements elements(constraint);
  return VekI2DWFGeometry_var(elements.first) ? options.wiresOfSketches : options.wires;
}

ScannedConstraints ScanConstraints(const DimensionedObject& shown, const ScannedFeatures& features,
                                   const ConstraintOptions& options) {
  ScannedConstraints found;
  if (shown.kind != DimensionedObject::kPart && shown.kind != DimensionedObject::kTool) return found;
  found.deactivated = ListOfDeactivatedFeatures(features.deactivated);
  FirstOnly isNew;
  for (const VekBaseUnknown_var& constraint : found.deactivated) isNew(constraint);
  Objects own;  // deactivated themselves
  for (const VekISpecObject_var& feature : features.active)
    for (const VekISpecObject_var constraint : ListConstraintsOf(feature)) {
      if (!constraint || !isNew(constraint) || !constraint->GetFather() || !IsShownAsDimension(constraint))
        continue;
      if (IsDeactivated(constraint))
        own.Append(constraint);
      else if (!HasValue(constraint))
        found.unmeasured.Append(constraint);
      else if (IsWanted(constraint, options))
        found.offered.Append(constraint);
    }
  for (int i = own.Size(); i > 0; --i) found.deactivated.Append(own[i]);
  return found;
}
