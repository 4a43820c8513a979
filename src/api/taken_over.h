// What a new view takes over from the view that it derives from, or is made beside.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"

// Masks are bits of VekDrwTakenOver. Clients may give them, and settings may overrule them.
struct TakenOver {
  // What the client's mask comes to for a view of that style.
  static int ComputeCreationOptions(int mask, VekIDftView* reference, const VekUnicodeString& style);
  // The same where the library makes the view: the style is its own affair.
  static int GetCreationPropagationMask(int mask);

  // Axis system and positioning, and the settings when the mask says so.
  static HRESULT ApplyCreationOrientation(const VekIView_var& reference, const VekIView_var& view, int mask);
  // Everything that decides which lines are drawn.
  static HRESULT CopyDressUpSettings(const VekIGenerSpec_var& from, const VekIGenerSpec_var& to);
};
