// Reading the solids of a STEP file side by side. Inside this service only.
#pragma once

#include <NCollection_DataMap.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS_Shape.hxx>
#include <memory>
#include <vector>

#include "platform/products/step_common.h"
#include "platform/products/step_content.h"
#include "platform/products/step_records.h"
#include "platform/products/step_solids.h"

class Transfer_TransientProcess;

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

  // Around all parts of the file.
  const VekMathBox& GetExtent() const { return extent_; }

  // Waits for them, and gives the session the solids that it has not read. False when one has failed, or
  // knows another way back from the origin: then one process must read the whole file alone.
  bool HandOver(XSControl_WorkSession& session, const TopLoc_Location& wayBack);

  // Of a solid that was handed over the verdict is known.
  Verdict Judge(const TopoDS_Shape& solid) const;
  // Tells of a solid where it is among the parcels.
  void Trace(Content::Solid& solid) const;
  std::vector<std::string> TakeParcels() { return std::move(parcels_); }

 private:
  template <class Known>
  using ByShape = NCollection_DataMap<TopoDS_Shape, Known, TopTools_ShapeMapHasher>;

  bool Receive(std::string_view bytes, const TopLoc_Location& wayBack,
               const std::vector<Handle(Standard_Transient)>& entities, Transfer_TransientProcess& results);

  VekMathBox extent_;
  std::vector<bool> rest_;
  std::vector<std::unique_ptr<SeparateProcess>> readers_;
  std::vector<std::string> parcels_;
  ByShape<Verdict> verdicts_;
  ByShape<Content::Source> sources_;
};

}  // namespace vek::step
