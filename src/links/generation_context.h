// The context that travels with the requests of a view: what it is made from and what it tells.
#pragma once

#include "platform/drafting/generation_context.h"

VEK_HANDLES(VekIView);

// The view itself, or the one in which the element, or the feature below one, lies. Null when there is none.
VekIView_var FindView(VekBaseUnknown* object);

// Whether it was made from a view that stands in the model, with its annotations.
bool IsMadeFrom3D(VekIView* view);

// For a view, an element of a view, or a feature below one; without object a context with keywords only.
// E_FAIL when the object leads to no view.
HRESULT NewGenContext(VekBaseUnknown* object, VekDftGenContext** context, VekIStringList* keywords = nullptr,
                      bool withViewProperties = false, bool withRootOccurrence = true);
// Both arguments behind the context may be null.
HRESULT AddRepPolicyToGenContext(VekDftGenContext* context, VekIView* view,
                                 const vekDftGenRepPolicy* otherwise = nullptr);
// 2 when the context has none, which is a failure.
HRESULT GetRepPolicyFromGenContext(const VekDftGenContext* context, vekDftGenRepPolicy& policy);
// 0 when the context has none, which is a failure.
HRESULT GetTSAlgoFromGenContext(const VekDftGenContext* context, int& algorithm);

// The name of a linked representation, and the instances that lead to it; empty for anything else.
VekUnicodeString GetNodeName(const VekBaseUnknown_var& node);
