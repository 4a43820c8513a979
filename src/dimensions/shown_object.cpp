#include "dimensions/shown_object.h"

#include "links/update_stamps.h"
#include "platform/features/feature.h"
#include "platform/part/features.h"
#include "platform/products/structure.h"

void DimensionedObject::Set(const VekBaseUnknown_var& wanted) {
  object = wanted;
  if (VekIProduct_var(object))
    kind = kProduct;
  else if (VekIBasicTool_var(object))
    kind = kTool;
  else if (VekIPrtContainer_var(object))
    kind = kPart;
}

int DimensionedObject::ReadStamp() const {
  if (const VekIPrtContainer_var container = object) {
    const VekISpecObject_var part = container->GetPart();
    return part ? part->GetUpdateStamp() : 1;
  }
  if (VekIBasicTool_var(object)) {
    const VekISpecObject_var tool = object;
    return tool ? tool->GetUpdateStamp() : 1;
  }
  const VekIPrdObject_var product = object;
  return product ? VekDftGenUpdateStampServices::GetPrdObjectTS(product) : 0;
}

VekMathTransformation DimensionedObject::GetPlace() const {
  VekMathTransformation place;
  if (instance) instance->GetTransformation(place);
  return place;
}
