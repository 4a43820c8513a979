// The text of a STEP file, record by record. Inside this service only.
#pragma once

#include <StepData_Protocol.hxx>
#include <StepData_StepModel.hxx>
#include <StepSelect_WorkLibrary.hxx>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vek::step {

class Records {
 public:
  // Nothing when the text is damaged or unusual in any way, or refers to records that aren't there, or are
  // there twice: the kernel knows what can be saved of it.
  static std::optional<Records> Find(std::string text);

  std::size_t GetSize() const { return text_.size(); }  // in bytes
  // Those behind the header, by their place in the file.
  int GetCount() const { return static_cast<int>(data_.size()); }
  // Empty when it has several.
  std::string_view GetType(int record) const;
  // All that it tells, as it stands there.
  std::string_view GetText(int record) const;
  // To which records it refers, in their order.
  std::span<const int> GetReferences(int record) const;

  // What the kernel makes of the header and of the chosen records; an empty list chooses all. References to
  // others are left out of lists. Once: it takes the text to pieces.
  Handle(StepData_StepModel)
      Load(const Handle(StepData_Protocol) & protocol, const std::vector<bool>& chosen);

 private:
  struct Record {
    std::size_t start;  // in the text
    int lists, values;
    int firstReference;
  };

  bool FindReferences();

  std::string text_;
  std::vector<Record> header_, data_;
  std::vector<int> references_;
};

// Whether some cannot be read. Those of the header, that tell author and date, don't count.
bool HasLostRecords(const Interface_InterfaceModel& records);

// Whether the kernel had to guess what some records of shapes say. Texts in them mean nothing to it, and many
// programs leave them out.
bool HasGuessedShapes(const Interface_InterfaceModel& records);

// Reads them into a session of the kernel, whatever file that asks for. In half the time of the kernel's own
// parser, which fetches the text letter by letter, and looks at each word again with every letter.
class RecordReader : public StepSelect_WorkLibrary {
 public:
  RecordReader(Records& records, std::vector<bool> chosen) : records_(records), chosen_(std::move(chosen)) {}
  int ReadFile(const char* path, Handle(Interface_InterfaceModel) & model,
               const Handle(Interface_Protocol) & protocol) const override;

 private:
  Records& records_;
  std::vector<bool> chosen_;
};

}  // namespace vek::step
