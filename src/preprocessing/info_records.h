// What the computation of hidden lines is told about the bodies and faces that it gets: where they come from,
// and what dresses their edges.
#pragma once

#include "platform/features/feature.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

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
  // What the number says of the face.
  enum Code {
    kNone = 0,
    kSectionFace = 1,
    kSection = 11,
    kBreakout = 12,
    kBox3D = 13,
    kDefaultDressup = 14,
    kScrew = 100,
  };
  // Such faces show the material that was cut.
  static bool IsOfCut(int code) {
    return code == kSectionFace || code == kSection || code == kBreakout || code == kBox3D;
  }
  VekDrwHLRInfoTools(VekBaseUnknown* tool, int code, int segmentNumber, VekISpecObject* viewOperator)
      : tool(tool), code(code), segmentNumber(segmentNumber), viewOperator(viewOperator) {}

  const VekBaseUnknown_var tool;
  const int code, segmentNumber;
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
