// What a view follows: its axis system and its operators, brought up to date before the view itself.
#pragma once

#include <vector>

#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/generation_spec.h"

// Updates them. One that cannot follow the model stays as it is, and gives a warning. True when the view
// looks elsewhere now, or an operator changed.
bool UpdateOperators(const VekISpecObject_var& view, const VekBaseUnknown_var& context,
                     std::vector<VekDrwViewUpdateError_var>& warnings);

// False when an operator changed since the view was drawn.
bool AreOperatorsUpToDate(const VekISpecObject_var& view);
// From now on the view shows them as they are.
void KeepOperators(const VekISpecObject_var& view);

// ---- Around a computation
// What an operator took from a 3D element that is gone goes, too.
void RemoveLostReferences(VekIGenerSpec& spec, int version);
// The view looks where its operator says.
void OrientView(VekIGenerSpec& spec);
void MarkOperatorsAsUsed(VekIGenerSpec& spec);
// The middle of what the view shows lies in the middle of its frame. A view that was never updated does not
// know that yet.
void CenterContent(VekIGenerSpec& spec);
