// Results of the operators that cut bodies before the hidden lines are computed.
#pragma once

#include <memory>
#include <vector>

#include "platform/math/transformations.h"
#include "platform/polyhedral/operators.h"
#include "preprocessing/poly_body.h"

class CuttingTool;

// A body that an operator cuts or made, with the journal that leads back to what it was made from.
class VekDrwAdvBody : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwAdvBody)
 public:
  // A VekBody, or the holder of a polyhedral one. Body and journal may be null.
  VekDrwAdvBody(VekBaseUnknown* body, VekBaseUnknown* journal, const VekMathTransformation& transformation)
      : body_(body), journal_(journal), transformation_(transformation) {}
  VekBaseUnknown* GetBody() const { return body_; }
  VekBaseUnknown* GetJournal() const { return journal_; }
  const VekMathTransformation* GetTransformation() const { return &transformation_; }
  bool HasBody() const { return body_ != nullptr; }
  // What cut it: some of its faces are theirs.
  const std::vector<std::shared_ptr<CuttingTool>>& GetTools() const { return tools_; }
  void SetTools(std::vector<std::shared_ptr<CuttingTool>> tools) { tools_ = std::move(tools); }

 private:
  std::vector<std::shared_ptr<CuttingTool>> tools_;
  VekBaseUnknown_var body_, journal_;
  VekMathTransformation transformation_;
};
VEK_HANDLES(VekDrwAdvBody);

// Writes into the journal where the faces of a polyhedral Boolean come from.
class VekDrwPolyBodyJournalObserver : public VekPolyBodyBinaryObserver {
 public:
  // Without a journal it records into one of its own.
  explicit VekDrwPolyBodyJournalObserver(VekDrwPolyBodyJournal* journal)
      : journal_(journal ? journal : new VekDrwPolyBodyJournal) {}
  void OnCell(VekPolyCell* result, VekPolyCell* operand, VekPolyCell* tool) override;

 private:
  VekDrwPolyBodyJournal_var journal_;
};
