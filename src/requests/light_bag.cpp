#include "requests/light_bag.h"

#include "links/data_toolbox.h"

VEK_EXTENSION(VekDftGenLightBagRep, VekStandalone, VekNull)

Vek3DBagRep* PutIntoBag(VekRep& rep, bool owns) {
  Vek3DBagRep* bag = owns ? Vek3DBagRep::CreateRep() : new VekDftGenLightBagRep;
  bag->AddChild(rep);
  return bag;
}

Vek3DBagRep* PutIntoBag(VekRep& rep, bool owns, const VekMathTransformation& placement) {
  Vek4x4Matrix matrix;
  VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(&placement, matrix);
  Vek3DBagRep* bag = PutIntoBag(rep, owns);
  bag->SetMatrix(matrix);
  return bag;
}
