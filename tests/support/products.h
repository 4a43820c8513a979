// Product structures, and ways to their places.
#pragma once

#include "host/examples.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/products/occurrences.h"

// A part alone in a product: what views are linked to.
struct PartInProduct {
  explicit PartInProduct(const ExamplePart& part) {
    VekProductServices::AddRepresentation(root, part.document);
  }
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Product");
};

// A part that stands twice in a product. Both copies lie in the same place unless `apart` moves the second.
struct PartTwice {
  explicit PartTwice(const ExamplePart& shown, const VekMathVector& apart = {}) {
    VekProductServices::AddRepresentation(part, shown.document);
    second = VekProductServices::AddInstance(root, part, VekMathTransformation(apart));
  }
  VekDocument_var document = VekProductServices::CreateDocument();
  VekIPrdObject_var root = VekProductServices::CreateProduct(document, "Root"),
                    part = VekProductServices::CreateProduct(document, "Part"),
                    first = VekProductServices::AddInstance(root, part, {}), second;
};

// What stands at the end of a path of instances below the root.
inline VekBaseUnknown_var FindOccurrence(const VekIPrdObject_var& root,
                                         const VekListValVekIPrdObject_var& instances) {
  VekIPLMNavOccurrence_var top;
  VekIDftGenRootOccurrenceMgt_var(root)->GetRootOccurrence(top.Receive());
  return VekPLMOccurrenceWrapper(top, instances).GetOccurrence();
}
