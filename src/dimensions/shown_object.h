// What dimensions are generated for: a part, a body or a product, and where the views show it.
#pragma once

#include "platform/drafting/links.h"
#include "platform/math/transformations.h"

struct DimensionedObject {
  enum Kind { kNone, kPart, kTool, kProduct };

  void Set(const VekBaseUnknown_var& wanted);
  // Another one after each change of what is shown.
  int ReadStamp() const;
  // From the object to the root that the views show.
  VekMathTransformation GetPlace() const;

  VekBaseUnknown_var object;
  VekIDftLinkableObject_var instance;  // of its representation; may be null
  Kind kind = kNone;
};
