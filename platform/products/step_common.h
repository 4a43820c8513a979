// What reading and writing STEP files share. Inside this service only.
#pragma once

// The documents of the kernel come with a type of this name: include their headers here only.
#define GUID KernelGUID
#include <STEPCAFControl_Reader.hxx>
#include <STEPCAFControl_Writer.hxx>
#include <TDF_LabelSequence.hxx>
#include <TDF_Tool.hxx>
#include <TDataStd_Name.hxx>
#include <TDocStd_Document.hxx>
#include <XCAFDoc_ColorTool.hxx>
#include <XCAFDoc_DocumentTool.hxx>
#include <XCAFDoc_ShapeTool.hxx>
#undef GUID
#include <vector>

#include "platform/runtime/values.h"

namespace vek::step {

// An empty document of the kernel for shapes with names and colours. From here on the kernel keeps its
// messages for itself: it would write them into the program's output.
Handle(TDocStd_Document) MakeDocument();

// Seconds of computing for so many bytes of a file: ten times what the largest sound ones need.
inline unsigned LimitReading(std::size_t bytes) {
  constexpr unsigned kSeconds = 10, kSecondsForMegabyte = 10;
  return kSeconds + static_cast<unsigned>(bytes >> 20) * kSecondsForMegabyte;
}

// A key of the catalog "VekProducts"; the first parameter is the file or part that it is about.
[[noreturn]] void Throw(const char* key, std::vector<VekUnicodeString> parameters);

}  // namespace vek::step
