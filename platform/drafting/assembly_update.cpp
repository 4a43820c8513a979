/*
 * Walks the actors of an assembly depth first, so that what an actor depends on is updated before
 * it. VekUpdateAssembly holds what the whole walk shares, VisitActor recurses through the
 * dependencies and remembers whom it met, and UpdateActor updates one actor and moves its errors
 * into the caller's list. The component classes carry those errors: a factory makes them and the
 * iterators that collect them.
 */
#include "platform/drafting/assembly_update.h"

#include <memory>

#include "platform/drafting/generation_buffers.h"
#include "platform/hidden_line/kept_shapes.h"
#include "platform/runtime/object_set.h"

// ---- Errors ----

class VekPLMUpdateError : public VekIPLMUpdateError {
  VEK_COMPONENT(VekPLMUpdateError)
 public:
  VekPLMUpdateError() = default;
  VekPLMUpdateError(VekBaseUnknown* object, const VekUnicodeString& title, const VekUnicodeString& text)
      : object_(object), title_(title), text_(text) {}
  VekBaseUnknown_var GetObject() override { return object_; }
  VekUnicodeString GetTitle() override { return title_; }
  VekUnicodeString GetText() override { return text_; }

 private:
  VekBaseUnknown_var object_;
  VekUnicodeString title_, text_;
};
VEK_EXTENSION(VekPLMUpdateError, VekStandalone)
VEK_ANSWERS(VekPLMUpdateError, VekIPLMUpdateError)

class VekPLMUpdateErrorIterator : public VekIPLMUpdateErrorIterator {
  VEK_COMPONENT(VekPLMUpdateErrorIterator)
 public:
  HRESULT Add(VekBaseUnknown* error) override {
    const VekIPLMUpdateError_var added = error;
    // Null and objects without the error interface both end here, so Next has no empty entry to
    // hand out.
    if (!added) return E_INVALIDARG;
    errors_.Append(added);
    return S_OK;
  }
  HRESULT Next(VekIPLMUpdateError** error) override {
    return last_ < errors_.Size() ? errors_[++last_].GiveTo(error) : E_FAIL;
  }

 private:
  VekListValVekIPLMUpdateError_var errors_;
  // Index of the error handed out last. Lists count from 1: with two errors Next reads 1, then 2,
  // then fails, until another is added.
  int last_ = 0;
};
VEK_EXTENSION(VekPLMUpdateErrorIterator, VekStandalone)
VEK_ANSWERS(VekPLMUpdateErrorIterator, VekIPLMUpdateErrorIterator)

class StandardPLMUpdateErrorFactory : public VekIPLMUpdateErrorFactory {
  VEK_COMPONENT(StandardPLMUpdateErrorFactory)
 public:
  HRESULT CreateIterator(VekIPLMUpdateErrorIterator** errors) override {
    return VekIPLMUpdateErrorIterator_var(new VekPLMUpdateErrorIterator).GiveTo(errors);
  }
  VekBaseUnknown_var CreateError(VekBaseUnknown* object, const VekUnicodeString& title,
                                 const VekUnicodeString& text) override {
    return new VekPLMUpdateError(object, title, text);
  }
};
VEK_EXTENSION(StandardPLMUpdateErrorFactory, VekStandalone)
VEK_ANSWERS(StandardPLMUpdateErrorFactory, VekIPLMUpdateErrorFactory)
VEK_CREATES(StandardPLMUpdateErrorFactory)

// ---- The walk ----

static bool UpdateActor(VekIAssemblyUpdateActor& actor, VekListValVekIPLMUpdateError_var& errors) {
  int status = VekAssemblyStatusUnknown;
  // If the status cannot be read, the actor is updated all the same.
  if (SUCCEEDED(actor.GetUpdateStatus(&status)) && status == VekAssemblyUpToDate) return true;
  VekIPLMUpdateErrorIterator_var told;
  const HRESULT rc = actor.Update(told.Receive());
  VekIPLMUpdateError_var error;
  while (told && SUCCEEDED(told->Next(error.Receive()))) errors.Append(error);
  return SUCCEEDED(rc);
}

// Who was met is not visited again, also when actors depend on each other in a ring.
static bool VisitActor(const VekIAssemblyUpdateActor_var& actor, VekObjectSet& met,
                       VekListValVekIPLMUpdateError_var& errors) {
  // Entered before the descent, which ends rings: from A to B and back to A, B is updated first,
  // then A. A repeated meeting answers true, since the first visit reports the outcome.
  if (!met.Insert(actor->GetImpl(0))) return true;
  bool isRight = true;
  VekPLMUpdateDepIterator* found = nullptr;
  // On failure the pointer stays null, and the actor counts as having no dependencies.
  actor->GetInDependencies(&found);
  const std::unique_ptr<VekPLMUpdateDepIterator> dependencies(found);
  VekIAssemblyUpdateActor_var next;
  while (dependencies && SUCCEEDED(dependencies->Next(next.Receive())) && next)
    isRight &= VisitActor(next, met, errors);
  // UpdateActor stands first because && would skip it after a failed dependency.
  return UpdateActor(*actor, errors) && isRight;
}

bool VekUpdateAssembly(VekIAssemblyUpdateActor* actor, VekListValVekIPLMUpdateError_var& errors) {
  const VekDrwGenBufferSpan statuses(
      VekDrwStatusTestBuffer);  // of this walk: the next one finds other models
  // The views of a drawing show the same bodies.
  const vek::hlr::KeptShapes shapes;
  VekObjectSet met;
  return !actor || VisitActor(actor, met, errors);
}
