// What the computation of hidden lines is told about the bodies and faces that it gets: where they come from,
// and what dresses their edges.
#pragma once

#include "platform/features/feature.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "preprocessing/solid_record.h"

class VekPolyFace;
VEK_HANDLES(VekILinkableObject);

// Of one face.
class VekDrwHLRInfo : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwHLRInfo)
 public:
  explicit VekDrwHLRInfo(VekGeometry* geometry = nullptr, VekBaseUnknown* associatedInfo = nullptr,
                         VekPolyFace* polyFace = nullptr)
      : geometry_(geometry), associatedInfo_(associatedInfo), polyFace_(polyFace) {}
  VekGeometry* GetGeometry() const { return geometry_; }  // a face; null when there is none
  // One of the records below, or the operator itself.
  VekBaseUnknown* GetAssociatedInfo() const { return associatedInfo_; }
  VekPolyFace* GetPolyFace() const { return polyFace_; }

 private:
  VekGeometry_var geometry_;
  VekBaseUnknown_var associatedInfo_;
  VekPolyFace* polyFace_;  // its body's
};
VEK_HANDLES(VekDrwHLRInfo);

// Of a whole body: the feature that it is.
class VekDrwHLR3DSpecInfo : public VekDrwHLRInfo {
  VEK_COMPONENT(VekDrwHLR3DSpecInfo)
 public:
  VekDrwHLR3DSpecInfo(const VekBaseUnknown_var& linkable, const VekISpecObject_var& specification)
      : linkable_(linkable), specification_(specification) {}
  const VekISpecObject_var& Get3DSpecification() const { return specification_; }

 private:
  VekBaseUnknown_var linkable_;
  VekISpecObject_var specification_;
};

// The operator that made a face.
class VekDrwHLRInfoTools : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwHLRInfoTools)
 public:
  VekDrwHLRInfoTools(VekBaseUnknown* tool, FaceMaker maker, int segmentNumber, VekISpecObject* viewOperator)
      : tool(tool), maker(maker), segmentNumber(segmentNumber), viewOperator(viewOperator) {}

  const VekBaseUnknown_var tool;
  const FaceMaker maker;
  const int segmentNumber;
  const VekISpecObject_var viewOperator;
};

// A thread that the body stands for.
class VekDrwHLRInfoThread : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwHLRInfoThread)
 public:
  VekDrwHLRInfoThread(VekISpecObject* thread, VekISpecObject* pattern, const VekString& label,
                      const VekMathTransformation& placement)
      : thread(thread), pattern(pattern), label(label), placement(placement) {}

  const VekISpecObject_var thread, pattern;  // the pattern feature that repeats it, or null
  const VekString label;
  const VekMathTransformation placement;
};

// What a section says of a body that it cuts.
class VekDrwHLRInfoDataSection : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwHLRInfoDataSection)
 public:
  explicit VekDrwHLRInfoDataSection(VekBaseUnknown* dataSection) : dataSection(dataSection) {}
  const VekBaseUnknown_var dataSection;
};
