// How a material looks on shaded bodies, and how its image lies on them.
#pragma once

#include "platform/images/images.h"
#include "platform/math/transformations.h"
#include "platform/visualisation/properties.h"

// A new one looks as a body without material does.
class VekGraphicMaterial : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekGraphicMaterial)
 public:
  VekVisPropertiesValues looks;  // colour and opacity; what is not set, faces have of their own
  float shine = 1;               // of highlights; 0 is dull
  int sharpness = 20;            // the greater, the smaller they are
  VekPixelImage_var image;       // shown instead of the colour, where textures are wanted
};
VEK_HANDLES(VekGraphicMaterial);

class VekMaterialApplication : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekMaterialApplication)
 public:
  enum Projection {
    kFromAllSides,  // each face shows it from the side to which it looks most
    kAlongZ,
    kAroundZ,  // as a label lies on a bottle; the ends as from all sides
  };
  Projection projection = kFromAllSides;
  VekMathTransformation place;       // of the image in the body: its lower left corner is the origin
  double width = 100, height = 100;  // in millimetres; beyond, it is repeated
};
VEK_HANDLES(VekMaterialApplication);
