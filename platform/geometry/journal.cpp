#include <TopTools_ListOfShape.hxx>
#include <algorithm>
#include <atomic>

#include "platform/geometry/body.h"

using vek::geometry::VekCXBody;

namespace vek {

// What one operation made of its operands, by the numbers of their cells. Never changes once it is recorded.
class HistoryBlock {
 public:
  // A cell of a body, or an object by itself: then the number is 0.
  struct Node {
    VekGeometry* owner;
    int cell;
    bool operator==(const Node&) const = default;
    VekGeometry* GetObject() const { return cell ? static_cast<VekCXBody*>(owner)->CellAt(cell) : owner; }
  };
  static Node NodeOf(VekGeometry* object) {
    if (auto* cell = dynamic_cast<VekCell*>(object))
      if (kernel::CellPlace* place = cell->InKernel(); place && place->body)
        return {place->body, place->index};
    return {object, 0};
  }

  HistoryBlock(VekBody* result, bool isCreation) : isCreation_(isCreation), result_(result) {
    static std::atomic<std::uint64_t> moments = 0;
    moment_ = ++moments;
  }
  std::uint64_t GetMoment() const { return moment_; }
  VekBody* GetResult() const { return result_; }
  bool IsCreation() const { return isCreation_; }

  int AddOperand(VekGeometry* operand) {
    operands_.emplace_back(operand);
    return static_cast<int>(operands_.size()) - 1;
  }
  // `isImage`: the cell has become it. Otherwise the cell only had a part in it, as two faces have in their
  // edge.
  void AddLink(int operand, int cell, int made, bool isImage) {
    if (made) links_.push_back({operand, cell, made, isImage});
  }
  void Close() {
    std::sort(links_.begin(), links_.end());
    links_.erase(std::unique(links_.begin(), links_.end()), links_.end());
    for (int i = 0; i < static_cast<int>(links_.size()); ++i) byMade_.push_back(i);
    std::stable_sort(byMade_.begin(), byMade_.end(),
                     [&](int a, int b) { return links_[a].made < links_[b].made; });
  }

  // False when the operation did not take the object.
  bool FindImages(const Node& node, std::vector<Node>& images) const {
    int operand = FindOperand(node.owner);
    if (operand < 0) return false;
    auto at = std::lower_bound(links_.begin(), links_.end(), Link{operand, node.cell, 0, false});
    for (; at != links_.end() && at->operand == operand && at->cell == node.cell; ++at)
      if (at->isImage) images.push_back({result_.Get(), at->made});
    return true;
  }
  void FindSources(const Node& node, std::vector<Node>& sources) const {
    if (node.owner != result_.Get()) return;
    auto at = std::lower_bound(byMade_.begin(), byMade_.end(), node.cell,
                               [&](int link, int made) { return links_[link].made < made; });
    for (; at != byMade_.end() && links_[*at].made == node.cell; ++at)
      sources.push_back({operands_[links_[*at].operand].Get(), links_[*at].cell});
  }

 private:
  struct Link {
    int operand, cell, made;
    bool isImage;
    auto operator<=>(const Link&) const = default;
  };
  int FindOperand(const VekGeometry* object) const {
    for (std::size_t i = 0; i < operands_.size(); ++i)
      if (operands_[i].Get() == object) return static_cast<int>(i);
    return -1;
  }

  std::uint64_t moment_;
  bool isCreation_;
  VekBody_var result_;
  std::vector<VekGeometry_var> operands_;
  std::vector<Link> links_;
  std::vector<int> byMade_;  // positions of links, in the order of what was made
};

}  // namespace vek

using vek::HistoryBlock;

// ---- Journal ----

VekZulJournalList::VekZulJournalList(VekSoftwareConfiguration*, VekZulJournalList* parent) {
  InsertJournal(parent);
}

VekZulJournalList* VekZulJournalList::Duplicate(VekZulJournalList* parent, int) const {
  VekZulJournalList* target = parent ? parent : new VekZulJournalList;
  target->InsertJournal(this);
  return target;
}

void VekZulJournalList::InsertJournal(const VekZulJournalList* other) {
  if (!other || other == this) return;
  std::size_t middle = blocks_.size();
  auto before = [](const auto& a, const auto& b) { return a->GetMoment() < b->GetMoment(); };
  blocks_.insert(blocks_.end(), other->blocks_.begin(), other->blocks_.end());
  std::inplace_merge(blocks_.begin(), blocks_.begin() + middle, blocks_.end(), before);
  blocks_.erase(std::unique(blocks_.begin(), blocks_.end()), blocks_.end());
  items_.clear();
}

void VekZulJournalList::Add(std::shared_ptr<const HistoryBlock> block) {
  blocks_.push_back(std::move(block));
  items_.clear();
}

void VekZulJournalList::FindLasts(VekGeometry* object, VekListPtrVekGeometry& images, int) const {
  if (!object) return;
  // Operations come in their order, so one walk follows every line of descent. A tool that cut several bodies
  // has an image in each.
  struct Stage {
    HistoryBlock::Node node;
    bool wentOn;
  };
  std::vector<Stage> stages{{HistoryBlock::NodeOf(object), false}};
  for (const auto& block : blocks_)
    for (std::size_t i = 0, known = stages.size(); i < known; ++i) {
      std::vector<HistoryBlock::Node> next;
      if (!block->FindImages(stages[i].node, next)) continue;
      stages[i].wentOn = true;
      for (const HistoryBlock::Node& node : next) stages.push_back({node, false});
    }
  for (const Stage& stage : stages)
    if (!stage.wentOn) images.Append(stage.node.GetObject());
}

void VekZulJournalList::FindFirsts(VekGeometry* object, VekListPtrVekGeometry& ancestors, int request) const {
  if (!object) return;
  std::vector<HistoryBlock::Node> nodes{HistoryBlock::NodeOf(object)}, first;
  for (auto block = blocks_.rbegin(); block != blocks_.rend(); ++block) {
    std::vector<HistoryBlock::Node> older;
    for (const HistoryBlock::Node& node : nodes) {
      std::size_t before = older.size();
      (*block)->FindSources(node, older);
      if (older.size() == before) older.push_back(node);
    }
    bool found = older != nodes;
    nodes.clear();
    for (const HistoryBlock::Node& node : older)
      if (std::find(nodes.begin(), nodes.end(), node) == nodes.end()) nodes.push_back(node);
    if (found && request == 1) break;
  }
  for (const HistoryBlock::Node& node : nodes) ancestors.Append(node.GetObject());
}

VekZulJournalItem* VekZulJournalList::GetFirst() const {
  if (items_.empty())
    for (const auto& block : blocks_) {
      VekListPtrVekCell faces;
      if (block->GetResult()) block->GetResult()->GetCells(2, faces);
      for (VekCell* face : faces) {
        items_.emplace_back();
        items_.back().type_ =
            block->IsCreation() ? VekZulJournalItem::kMadeFace : VekZulJournalItem::kChangedFace;
        items_.back().object_ = face;
      }
    }
  for (std::size_t i = 1; i < items_.size(); ++i) items_[i - 1].next_ = &items_[i];
  return items_.empty() ? nullptr : &items_[0];
}

static VekZulJournalList* currentJournal = nullptr;
void VekZulJournalList::SetCurrentJournal(VekZulJournalList* journal) {
  currentJournal = journal;
}
VekZulJournalList* VekZulJournalList::GetCurrentJournal() {
  return currentJournal;
}

// ---- Recording ----

namespace vek::kernel {

void RecordHistory(VekZulJournalList* journal, const std::vector<VekBody*>& operands, VekBody* result,
                   const Handle(BRepTools_History) & history) {
  if (!journal) return;
  auto* made = static_cast<VekCXBody*>(result);  // null: nothing is left of the operands
  auto block = std::make_shared<HistoryBlock>(result, false);
  for (VekBody* operand : operands) {
    auto& body = static_cast<VekCXBody&>(*operand);
    int number = block->AddOperand(operand);
    for (int dimension = 0; made && dimension <= 2; ++dimension)
      for (int cell : body.CellsOfDimension(dimension)) {
        const TopoDS_Shape& shape = body.ShapeAt(cell);
        bool isMarked = dimension == 2 && body.IsMarkedFillet(cell);
        auto addImage = [&](const TopoDS_Shape& image) {
          int index = made->FindIndex(image);
          block->AddLink(number, cell, index, true);
          if (isMarked && index) made->MarkFillet(index);
        };
        const TopTools_ListOfShape* modified = history.IsNull() ? nullptr : &history->Modified(shape);
        if (modified && !modified->IsEmpty())
          for (const TopoDS_Shape& image : *modified) addImage(image);
        else if (history.IsNull() || !history->IsRemoved(shape))
          addImage(shape);
        if (!history.IsNull())
          for (const TopoDS_Shape& part : history->Generated(shape))
            block->AddLink(number, cell, made->FindIndex(part), false);
      }
  }
  block->Close();
  journal->Add(block);
}

void RecordCopy(VekZulJournalList* journal, VekBody* original, VekBody* copy) {
  if (!journal) return;
  auto block = std::make_shared<HistoryBlock>(copy, false);
  int number = block->AddOperand(original);
  for (int cell = static_cast<VekCXBody*>(original)->CountCells(); cell > 0; --cell)
    block->AddLink(number, cell, cell, true);
  block->Close();
  journal->Add(block);
}

void RecordCreation(VekZulJournalList* journal, const std::vector<MadeFrom>& parts, VekBody* result) {
  if (!journal) return;
  auto& made = static_cast<VekCXBody&>(*result);
  auto block = std::make_shared<HistoryBlock>(result, true);
  VekGeometry* latest = nullptr;
  int operand = -1;
  for (const MadeFrom& one : parts) {
    if (one.source != latest) operand = block->AddOperand(latest = one.source);
    block->AddLink(operand, 0, made.FindIndex(one.part), true);
  }
  block->Close();
  journal->Add(block);
}

}  // namespace vek::kernel
