// Making and changing products, and reading them from files. Every change makes the stamps of what it changes
// grow.
#pragma once

#include <vector>

#include "platform/products/structure.h"

class VekDocument;

class VekProductServices {
 public:
  // A reference that nothing holds yet.
  static VekIPrdObject_var CreateProduct(const VekUnicodeString& name);
  // Places a reference in another one; null when that would put a product into itself.
  static VekIPrdObject_var AddInstance(VekIPrdObject* father, VekIPrdObject* reference,
                                       const VekMathTransformation& position,
                                       const VekUnicodeString& name = {});
  // Gives a reference its content, shown in views. The representation keeps the document.
  static VekIPrdObject_var AddRepresentation(VekIPrdObject* reference, VekDocument* document,
                                             const VekUnicodeString& name = {});
  // Takes an instance of a product or representation out of its father.
  static HRESULT Remove(VekIPrdObject* instance);
  static HRESULT SetPosition(VekIPrdObject* instance, const VekMathTransformation& position);
  // A PLM attribute of a reference or instance: a text, number or truth value; an empty one takes it away.
  static HRESULT SetAttribute(VekIPrdObject* object, const VekUnicodeString& name,
                              const VekUnicodeString& value);
  static HRESULT SetAttribute(VekIPrdObject* object, const VekUnicodeString& name, bool value);
};

// Reads a STEP file: its products with their parts, names, colours and placements. What was left out or
// mended is told in `remarks`, one sentence each. Throws a VekError that says what is wrong with the file
// when there is no solid to be had from it.
VekIPrdObject_var VekReadStep(const VekUnicodeString& path, std::vector<VekUnicodeString>* remarks = nullptr);
// Throws a VekError when the file cannot be written.
void VekWriteStep(VekIPrdObject* product, const VekUnicodeString& path);
