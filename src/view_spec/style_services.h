// Styles of generative views: applying one, and carrying older views over to it.
#pragma once

#include "platform/drafting/generation_spec.h"

class VekDftGVSModelerServices {
 public:
  // Not there yet: views keep the style that they have.
  static HRESULT ApplyGVSToView(const VekUnicodeString& style, VekIDftGenView* view) { return E_NOTIMPL; }
  static HRESULT Migrate(VekIDftGenView* view) { return E_NOTIMPL; }
};
