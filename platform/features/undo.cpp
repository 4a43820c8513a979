/*
 * Saves how features stood before a transaction changed them, and swaps that state with the
 * present one to undo or redo. A Keep method has to be called before the change; it puts at most
 * one record of the feature into the open transaction, and the feature points to that record until
 * the transaction closes. Commit moves the transaction to the done stack, and Undo and Redo pass
 * it between that stack and the undone one. A swap is its own reverse, so one record serves both
 * directions.
 */
#include "platform/features/undo.h"

#include "platform/features/storage.h"
#include "platform/features/undo_visitors.h"

using vek::Attribute;
using vek::AttributeKey;
using vek::Box;
using vek::FeatureChange;
using vek::ListStep;
using vek::UndoLog;
using vek::Value;
using vek::ValueList;

namespace {

struct ServiceStep {
  std::function<void()> undo, redo, forget;
};

struct Transaction {
  // Runs however the transaction ends: with forgotten stacks, when new work replaces the undone
  // ones, or after an abort. The callbacks run before the changes are destroyed.
  ~Transaction() {
    for (const ServiceStep& step : steps)
      if (step.forget) step.forget();
  }

  unsigned number;
  VekUnicodeString name;
  std::vector<std::unique_ptr<FeatureChange>> changes;  // in the order of the first change
  std::vector<ServiceStep> steps;
};

struct Log {
  std::unique_ptr<Transaction> open;
  std::vector<std::unique_ptr<Transaction>> undone, done;
  bool isTelling = false;  // features hear of an undo, and may change what follows from it

  void Forget() {
    // What is forgotten may itself have an opinion on undo: empty the stacks first.
    auto oldUndone = std::exchange(undone, {}), oldDone = std::exchange(done, {});
  }
};
Log& TheLog() {
  static Log& log = *new Log;
  return log;
}

}  // namespace

// ---- Steps of lists ----

// To the other state, last step first. The steps then lead back.
static void Go(std::vector<ListStep>& steps, Value& value) {
  if (!std::holds_alternative<Box<ValueList>>(value)) value = Box(ValueList());
  ValueList& list = *std::get<Box<ValueList>>(value);
  std::reverse(steps.begin(), steps.end());
  // Each step is turned round while it runs. An X inserted at 1 was saved as {1, takes out,
  // nothing}; going back takes X from 1 and leaves {1, takes nothing, X}, which inserts it again
  // next time.
  for (ListStep& step : steps) {
    std::optional<Value> taken;
    if (step.takesOut) {
      taken = std::move(list[step.index]);
      list.Erase(step.index);
    }
    step.takesOut = step.putsIn.has_value();
    if (step.takesOut) list.Insert(step.index, std::move(*step.putsIn));
    step.putsIn = std::move(taken);
  }
  if (list.Size() == 0) value = Value();
}

// The elements that the steps will take out. Each lies where the later steps moved it.
template <class Function>
static void ForEachLeaving(const std::vector<ListStep>& steps, Value& value, Function function) {
  // Follows each element through the later steps: a removal at its own index means it is gone, one
  // before it moves it down, an insertion at or before it moves it up. An element inserted at 2
  // lies at 3 once a later step has inserted at 0. After a swap the steps are turned round, and
  // the same walk finds the elements that came back.
  for (auto step = steps.begin(); step != steps.end(); ++step) {
    int index = step->index;
    bool isThere = step->takesOut;
    for (auto later = step + 1; isThere && later != steps.end(); ++later) {
      if (later->putsIn && later->index == index) isThere = false;
      if (later->putsIn && later->index < index) --index;
      if (later->takesOut && later->index <= index) ++index;
    }
    if (isThere) function((*std::get<Box<ValueList>>(value))[index]);
  }
}

// ---- What features tell ----

static FeatureChange* Keep(VekFeature& feature, bool isContent) {
  // One record for a feature in a transaction: it holds the first state, and later calls get the
  // same one. Features in the clipboard get no new record.
  if (feature.change || feature.IsInClipboard()) return feature.change;
  Log& log = TheLog();
  if (!log.open) {
    // A content change outside a transaction makes the saved states stale, so both stacks go.
    // Marks do not count, nor do changes that features make while they hear of an undo.
    if (isContent && !log.isTelling && !(log.undone.empty() && log.done.empty())) log.Forget();
    return nullptr;
  }
  log.open->changes.push_back(std::make_unique<FeatureChange>(feature));
  return feature.change = log.open->changes.back().get();
}

void UndoLog::KeepState(VekFeature& feature) {
  Keep(feature, true);
}
void UndoLog::KeepMark(VekFeature& feature) {
  Keep(feature, false);
}
void UndoLog::KeepCreation(VekFeature& feature) {
  if (FeatureChange* change = Keep(feature, true)) change->isPresent = false;
}

void UndoLog::KeepAttribute(VekFeature& feature, AttributeKey* key) {
  FeatureChange* change = Keep(feature, true);
  if (!change || !change->isPresent) return;  // a new feature keeps its last state in itself
  const Attribute* written = feature.attributes.Find(key);
  // A record without steps already holds the whole first state and stays. One with steps becomes a
  // whole one: the steps are run back from the present value, which gives the value from before
  // the first step.
  if (FeatureChange::SavedAttribute* saved = change->Find(key)) {
    if (saved->steps.empty()) return;
    saved->attribute->value = written->value;
    Go(saved->steps, saved->attribute->value);
    saved->steps.clear();
    return;
  }
  // Without a written attribute the record stays empty, and undo then takes the attribute away.
  change->attributes.push_back({key, std::nullopt, {}});
  if (written) change->attributes.back().attribute = *written;
}

void UndoLog::KeepElement(VekFeature& feature, AttributeKey* key, int index, bool goes, bool comes) {
  constexpr int kFew = 32;
  FeatureChange* change = Keep(feature, true);
  if (!change || !change->isPresent) return;
  FeatureChange::SavedAttribute* saved = change->Find(key);
  const Attribute* written = feature.attributes.Find(key);
  const auto* list = written ? std::get_if<Box<ValueList>>(&written->value) : nullptr;
  const bool isWhole = saved && saved->steps.empty();
  // Single steps spare saving a whole list for a small change. The 33rd step on one attribute goes
  // to KeepAttribute, which folds the 32 saved ones into a whole value; from then on further calls
  // change nothing.
  if (isWhole || !list || (saved && saved->steps.size() == kFew)) return KeepAttribute(feature, key);
  if (!saved) {
    change->attributes.push_back(
        {key, Attribute{key, written->order, written->stamp, written->isAdded, written->isInput, {}}, {}});
    saved = &change->attributes.back();
  }
  std::optional<Value> gone;
  if (goes) gone = (**list)[index];
  // Saved as the way back: an insertion at 2 becomes {2, true, nothing}, a removal {2, false, old
  // element}, a replacement {2, true, old element}.
  saved->steps.push_back({index, comes, std::move(gone)});
}

void UndoLog::KeepFields(VekFeature& feature) {
  FeatureChange* change = Keep(feature, true);
  if (!change || !change->isPresent || change->hasBlock) return;
  // Set even when there is no block, to tell a block that was missing from one that was never
  // saved.
  change->hasBlock = true;
  if (feature.block) change->block = std::make_unique<EarlyBlock>(*feature.block);
}

void UndoLog::Forget(const VekFeatureContainer* container) {
  Log& log = TheLog();
  auto isInvolved = [&](const std::unique_ptr<Transaction>& transaction) {
    return transaction &&
           std::any_of(transaction->changes.begin(), transaction->changes.end(),
                       [&](const auto& change) { return change->feature->container == container; });
  };
  // One feature of the container is enough: the open transaction then drops all its changes but
  // keeps its service steps.
  if (isInvolved(log.open)) log.open->changes.clear();
  if (std::any_of(log.done.begin(), log.done.end(), isInvolved) ||
      std::any_of(log.undone.begin(), log.undone.end(), isInvolved))
    log.Forget();
}

// ---- FeatureChange ----

FeatureChange::FeatureChange(VekFeature& feature)
    : feature(&feature),
      isPresent(feature.isPresent),
      isUpToDate(feature.isUpToDate),
      mustBuild(feature.mustBuild),
      stamp(feature.stamp) {
  if (feature.names) displayName = feature.names->second;
}

FeatureChange::~FeatureChange() {
  // The feature may already point to a record in a later transaction, which must stay.
  if (feature->change == this) feature->change = nullptr;
  if (!feature->isPresent && !feature->change) feature->DropValues();  // nobody can bring it back
}

FeatureChange::SavedAttribute* FeatureChange::Find(const AttributeKey* key) {
  for (SavedAttribute& saved : attributes)
    if (saved.key == key) return &saved;
  return nullptr;
}

// A feature that comes or goes is connected as a whole.
template <class Function>
void FeatureChange::ForEachLead(Function function) {
  // While presence stays the same, only saved attributes and a saved block are visited, and in a
  // list with steps only the elements that go; other links remain connected.
  if (isPresent != feature->isPresent) return feature->ForEachLead(function);
  if (feature->attributes.LeadToFeatures())
    for (Attribute& attribute : feature->attributes.Change()) {
      const SavedAttribute* saved = attribute.MayLead() ? Find(attribute.key) : nullptr;
      if (!saved) continue;
      if (saved->steps.empty())
        vek::ForEachIn(attribute.value, function);
      else
        ForEachLeaving(saved->steps, attribute.value, function);
    }
  if (hasBlock && feature->block)
    for (auto& field : feature->block->others.All()) function(field.value);
}
void FeatureChange::Disconnect() {
  if (feature->isPresent) ForEachLead([&](Value& value) { feature->Disconnect(value); });
}
void FeatureChange::Connect() {
  if (feature->isPresent) ForEachLead([&](Value& value) { feature->Connect(value); });
}

void FeatureChange::SwapElements(SavedAttribute& saved) {
  const auto place = feature->attributes.Find(saved.key) - feature->attributes.begin();
  Attribute& present = feature->attributes.Change()[place];
  std::swap(saved.attribute->stamp, present.stamp);
  Go(saved.steps, present.value);
}

void FeatureChange::Swap() {
  if (isPresent != feature->isPresent) {
    // From here on it holds how the feature stood until now, so true means that it has to leave
    // the storage.
    isPresent = feature->isPresent;
    VekFeatureStorage* storage = VekFeatureStorage::Of(feature->container);
    isPresent ? storage->Remove(*feature) : storage->Add(*feature);
  }
  std::swap(isUpToDate, feature->isUpToDate);
  std::swap(mustBuild, feature->mustBuild);
  std::swap(stamp, feature->stamp);
  if (feature->names) std::swap(displayName, feature->names->second);
  for (SavedAttribute& saved : attributes) {
    if (!saved.steps.empty()) {
      SwapElements(saved);
      continue;
    }
    std::optional<Attribute> present = feature->attributes.Take(saved.key);
    if (saved.attribute) feature->attributes.Insert(std::move(*saved.attribute));
    saved.attribute = std::move(present);
  }
  if (hasBlock) block.swap(feature->block);
}

// ---- Undo and redo ----

// First everything is taken apart, then put together in its other state: the order of the changes does not
// matter.
static void Toggle(Transaction& transaction) {
  for (const auto& change : transaction.changes) change->Disconnect();
  for (const auto& change : transaction.changes) change->Swap();
  for (const auto& change : transaction.changes) change->Connect();
}

static unsigned FlagsOf(const FeatureChange& change, bool isUndo) {
  // Called after the swap, when the record holds the state the feature has just left. The flags
  // name what the transaction did, in both directions: undoing a creation finds the feature absent
  // and the record present, and still answers Created.
  bool before = isUndo ? change.feature->isPresent : change.isPresent;
  bool after = isUndo ? change.isPresent : change.feature->isPresent;
  if (before == after) return VekSpecState::Modified;
  return after ? VekSpecState::Created : VekSpecState::Deleted;
}

// What features change now follows from the undo: it is no change of its own.
static void TellFeatures(const Transaction& transaction, bool isUndo) {
  struct Telling {
    Telling() { TheLog().isTelling = true; }
    ~Telling() { TheLog().isTelling = false; }
  } telling;
  for (const auto& change : transaction.changes)
    if (change->feature->isPresent)
      if (VekIDrwUndoRedo_var listener = change->feature->As<VekIDrwUndoRedo>()) listener->AfterUndoRedo();
  for (const auto& change : transaction.changes) {
    VekIRichAppUndo_var display = change->feature->As<VekIRichAppUndo>();
    if (!display) continue;
    VekTransSynthesis synthesis;
    synthesis.Add(change->feature, FlagsOf(*change, isUndo));
    auto extension = VekSysDynamicCast<VekRichAppUndoExt>(display->GetImpl(1));
    if (extension) extension->SetSynthesis(&synthesis);
    VekIUndoVisitor_var visitor;
    if (SUCCEEDED(isUndo ? display->GetVisitorForAbort(visitor.Receive(), 0)
                         : display->GetVisitorForRedo(visitor.Receive(), 0)))
      visitor->DoVisit();
    // The synthesis dies with this turn of the loop, so the extension must let go of it.
    if (extension) extension->SetSynthesis(nullptr);
  }
}

static void TakeBack(Transaction& transaction) {
  // Service steps run before the features are swapped, here last one first, in Repeat in their
  // recorded order.
  for (auto step = transaction.steps.rbegin(); step != transaction.steps.rend(); ++step)
    if (step->undo) step->undo();
  Toggle(transaction);
  TellFeatures(transaction, true);
}

static void Repeat(Transaction& transaction) {
  for (const ServiceStep& step : transaction.steps)
    if (step.redo) step.redo();
  Toggle(transaction);
  TellFeatures(transaction, false);
}

// The open transaction, closed: later changes belong to others.
static std::unique_ptr<Transaction> Close() {
  std::unique_ptr<Transaction> transaction = std::move(TheLog().open);
  // Without this, Keep would go on answering the closed record, and the next transaction would
  // save nothing of the feature.
  for (const auto& change : transaction->changes) change->feature->change = nullptr;
  return transaction;
}

bool VekUndoManager::IsOpen() {
  return TheLog().open != nullptr;
}
unsigned VekUndoManager::GetOpenNumber() {
  return IsOpen() ? TheLog().open->number : 0;
}

HRESULT VekUndoManager::Begin(const VekUnicodeString& name) {
  if (IsOpen()) return E_FAIL;
  static unsigned number = 0;
  TheLog().open = std::make_unique<Transaction>();
  TheLog().open->number = ++number;
  TheLog().open->name = name;
  return S_OK;
}

HRESULT VekUndoManager::Commit() {
  if (!IsOpen()) return E_FAIL;
  Log& log = TheLog();
  // Those that were undone led elsewhere. They go while features still know the open one, which may bring
  // back what it deleted.
  if (!log.open->changes.empty() || !log.open->steps.empty()) std::exchange(log.undone, {}).clear();
  std::unique_ptr<Transaction> transaction = Close();
  // An empty transaction leaves nothing to undo, and those undone before can still be redone.
  if (transaction->changes.empty() && transaction->steps.empty()) return S_OK;
  log.done.push_back(std::move(transaction));
  return S_OK;
}

HRESULT VekUndoManager::Abort() {
  if (!IsOpen()) return E_FAIL;
  // The transaction goes on neither stack: it is destroyed on return, so it cannot be redone, and
  // its forget callbacks run.
  std::unique_ptr<Transaction> transaction = Close();
  TakeBack(*transaction);
  return S_OK;
}

static HRESULT Step(std::vector<std::unique_ptr<Transaction>> Log::* from,
                    std::vector<std::unique_ptr<Transaction>> Log::* to, void (*act)(Transaction&)) {
  Log& log = TheLog();
  if (log.open) return E_FAIL;
  if ((log.*from).empty()) return S_FALSE;
  // Off the stack before it runs: a content change by a service step forgets both stacks, and the
  // running transaction must not be destroyed with them.
  std::unique_ptr<Transaction> transaction = std::move((log.*from).back());
  (log.*from).pop_back();
  act(*transaction);
  (log.*to).push_back(std::move(transaction));
  return S_OK;
}

HRESULT VekUndoManager::Undo() {
  return Step(&Log::done, &Log::undone, TakeBack);
}
HRESULT VekUndoManager::Redo() {
  return Step(&Log::undone, &Log::done, Repeat);
}

void VekUndoManager::Record(std::function<void()> undo, std::function<void()> redo,
                            std::function<void()> forget) {
  ServiceStep step{std::move(undo), std::move(redo), std::move(forget)};
  // Outside a transaction nothing could call undo or redo later, so the service hears at once that
  // the step is forgotten.
  if (IsOpen())
    TheLog().open->steps.push_back(std::move(step));
  else if (step.forget)
    step.forget();
}
