// Making dimensions from constraints.
#pragma once

#include "platform/annotation/dimensions.h"
#include "platform/annotation/generated_dimensions.h"

VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekISheet);

class VekGenDimServices {
 public:
  // One constraint in a view in which the engine found that it can be shown. The feature is the one that the
  // engine rated there; an index of 0 is looked up. Toolbar and its flag: 0 hands the new dimension to it.
  static HRESULT GenerateDimension(VekIDrwDimDimension_var& dimension, VekIGenDimStorage* engine,
                                   const VekIDimCst_var& constraint, int& index, const VekIView_var& view,
                                   VekISpecObject_var& feature, VekIDrwPropTBManager_var toolbar,
                                   int& toolbarFlag);
  // Diameter and depth of the thread that an item draws. E_NOTIMPL without the switch BRQ_XTU_IN, or when one
  // of them can't be made.
  static HRESULT GenerateThreadDimensions(VekIDrwDimDimension_var& diameter, VekIDrwDimDimension_var& depth,
                                          VekIDrawItem_var& item);
  // The format of tolerances that the standard of a drawing's element allows.
  static VekUnicodeString GetTolDescription(VekBaseUnknown_var& element);
  // The parts that the views show, each once, and the place where it is seen. Without views, those of the
  // sheet that may have dimensions. Loads what the views need.
  static HRESULT ComputeSpec(VekListValVekBaseUnknown_var views, VekISheet_var sheet, unsigned char,
                             VekListValVekIDftLinkableObject_var& places,
                             VekListValVekBaseUnknown_var& parts);
};

// ---- For engines

// Gives a dimension the tolerance of its constraint, in the format for this element of the drawing.
void CopyTolerance(VekIDrwDimDimension& dimension, const VekIDimCst_var& constraint,
                   VekBaseUnknown_var formatFor, int isReused);
// The names under which a toolbar knows dimensions of this kind.
VekListValVekUnicodeString ListToolbarTypes(VekDrwDimType kind);
