// Cuts of many bodies at once, as a section needs them through a large assembly.
#pragma once

#include <vector>

#include "platform/geometry/operators.h"

// Works out on all cores what these operators of `VekPGMCreateTopRelimitBody` will answer. Nothing enters a
// document or a journal before each of them is run, in whatever order; one that fails throws only then. Until
// that the bodies must not change.
void VekRelimitSideBySide(const std::vector<VekPGMOperator*>& relimitations);
