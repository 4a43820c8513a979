/*
 * Wraps a representation in a new bag and, when a placement is given, sets a matrix on the bag
 * whose origin makes up for the rounding of its axes.
 */
#include "requests/light_bag.h"

#include "links/data_toolbox.h"
#include "platform/geometry/tessellation.h"

VEK_EXTENSION(VekDftGenLightBagRep, VekStandalone, VekNull)

Vek3DBagRep* PutIntoBag(VekRep& rep, bool owns) {
  Vek3DBagRep* bag = owns ? Vek3DBagRep::CreateRep() : new VekDftGenLightBagRep;
  bag->AddChild(rep);
  return bag;
}

Vek4x4Matrix GetMatrixFor(VekRep& rep, const VekMathTransformation& placement) {
  Vek4x4Matrix matrix;
  VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(&placement, matrix);
  VekMathVector x, y, z;
  VekMathPoint origin;
  matrix.GetComponents(x, y, z, origin);
  const bool isRounded =
      x != placement.GetColumn(1) || y != placement.GetColumn(2) || z != placement.GetColumn(3);
  auto* shown = isRounded ? dynamic_cast<Vek3DRep*>(&rep) : nullptr;
  const VekMathPoint middle = shown ? VekChooseOrigin(shown->GetBox()) : VekMathPoint();
  if (middle == VekMathPoint()) return matrix;
  const VekMathVector turned = x * middle.GetX() + y * middle.GetY() + z * middle.GetZ();
  // The matrix sends the middle to turned + origin, which is placement * middle. With an identity
  // placement, x rounded to 0.9999 and a middle at (1000, 0, 0), turned is 999.9 along x, and the
  // origin adds the missing 0.1.
  matrix.SetComponents(x, y, z, placement * middle - turned);
  return matrix;
}

Vek3DBagRep* PutIntoBag(VekRep& rep, bool owns, const VekMathTransformation& placement) {
  Vek3DBagRep* bag = PutIntoBag(rep, owns);
  bag->SetMatrix(GetMatrixFor(rep, placement));
  return bag;
}
