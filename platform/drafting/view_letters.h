// The capitals that tell the views of a drawing apart, as in "Section A-A".
#pragma once

#include "platform/runtime/values.h"

class VekBaseUnknown;

// The drawing's next one: A to Z, then AA, without those that look like digits or like each other. None is
// given twice, also not after its view is gone: papers may still speak of it.
VekUnicodeString VekTakeViewLetter(VekBaseUnknown* drawing);
// Somebody chose it for a view; it will not be given to another.
void VekKeepViewLetter(VekBaseUnknown* drawing, const VekUnicodeString& letter);
