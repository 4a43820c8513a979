// Reading the solids of a STEP file side by side. Inside this service only.
#pragma once

#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Shape.hxx>
#include <memory>
#include <vector>

#include "platform/products/step_common.h"
#include "platform/products/step_records.h"

namespace vek {
class SeparateProcess;
}

namespace vek::step {

// Processes that each read some solids of a large file, for the one that reads all else. They must be
// processes: whatever the kernel reads goes by the same settings and tables.
class SolidReaders {
 public:
  // Starts them if they pay.
  SolidReaders(STEPCAFControl_Reader& reader, Records& records);
  ~SolidReaders();

  bool AreAtWork() const { return !readers_.empty(); }
  // What the session itself has to read; empty for all records.
  const std::vector<bool>& GetRest() const { return rest_; }

  // Waits for them, and gives the session their solids for those that it has not read. False when one has
  // failed: the file must be read by one process then, as whatever is wrong with it concerns the whole.
  bool HandOver(XSControl_WorkSession& session);

  // It can be drawn, and has no fault: a reader has looked.
  bool IsSound(const TopoDS_Shape& solid) const { return sound_.Contains(solid); }

 private:
  std::vector<bool> rest_;
  std::vector<std::unique_ptr<SeparateProcess>> readers_;
  TopTools_MapOfShape sound_;
};

}  // namespace vek::step
