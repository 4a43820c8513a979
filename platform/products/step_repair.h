// Repair of the shapes in a STEP file while it is read. Inside this service only.
#pragma once

#include <XSAlgo_AlgoContainer.hxx>

namespace vek::step {

// While it lives, the kernel repairs the faces that it reads only where they need it.
class RepairsOnlyWhatNeedsIt {
 public:
  RepairsOnlyWhatNeedsIt();
  ~RepairsOnlyWhatNeedsIt();
  RepairsOnlyWhatNeedsIt(const RepairsOnlyWhatNeedsIt&) = delete;

 private:
  Handle(XSAlgo_AlgoContainer) usual_;
};

// With so many loops that the kernel takes minutes to compare each with all others.
bool HasCrowdedFace(const TopoDS_Shape& shape);

}  // namespace vek::step
