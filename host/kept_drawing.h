// Drawings that are kept: a folder, which can be moved as one, holds the drawing, the product that it shows,
// and all parts.
#pragma once

#include <string>

#include "platform/runtime/components.h"

VEK_HANDLES(VekDocument);
VEK_HANDLES(VekIPrdObject);

constexpr const char* kKeptDrawing = ".drawing";  // the ending of such a folder
constexpr const char* kKeptProduct = "model.product";

// Refuses a place where it can't be kept, or where other files would be lost. Ask before long work.
void CheckDrawingFolder(const std::string& folder);
// Takes the place of an older one once it is complete. Throws a VekError or a Refusal.
void KeepDrawing(const VekDocument_var& drawing, const VekIPrdObject_var& model, const std::string& folder);
// Throws a VekError or a Refusal when there is none in the folder.
VekDocument_var OpenKeptDrawing(const std::string& folder);
