// The text of a STEP file, record by record. Inside this service only.
#pragma once

#include <StepData_Protocol.hxx>
#include <StepData_StepModel.hxx>
#include <StepSelect_WorkLibrary.hxx>
#include <optional>
#include <string>
#include <vector>

namespace vek::step {

class Records {
 public:
  // Nothing when the text is damaged, or unusual in any way: the kernel knows what can be saved of it.
  static std::optional<Records> Find(std::string text);

  // What the kernel makes of them. Once: it takes the text to pieces.
  Handle(StepData_StepModel) Load(const Handle(StepData_Protocol) & protocol);

 private:
  struct Record {
    std::size_t start;  // in the text
    int lists, values;
  };

  std::string text_;
  std::vector<Record> records_;
  std::size_t inHeader_ = 0;
};

// Reads files for a session of the kernel, in half the time: the kernel's own parser fetches the text letter
// by letter, and looks at each word again with every letter.
class RecordReader : public StepSelect_WorkLibrary {
 public:
  int ReadFile(const char* path, Handle(Interface_InterfaceModel) & model,
               const Handle(Interface_Protocol) & protocol) const override;
};

}  // namespace vek::step
