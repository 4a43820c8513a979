// Making and changing products, and reading them from files. Every change makes the stamps of what it changes
// grow.
#pragma once

#include <vector>

#include "platform/products/structure.h"
#include "platform/runtime/any.h"

class VekVisPropertiesValues;
VEK_HANDLES(VekDocument);

class VekProductServices {
 public:
  // An empty document for a whole assembly. Hold it as long as you work with the products in it.
  static VekDocument_var CreateDocument();
  // The product that stands in no other one; null when there is none. Of several it is the first that holds
  // others, and none that was taken out of another one.
  static VekIPrdObject_var GetRoot(VekDocument* document);
  // What a reference shows and nobody finds, or can read: the files, or the names of parts that were never
  // saved. Opens all others.
  static std::vector<VekUnicodeString> ListMissingParts(VekIPrdObject* reference);

  // A reference that nothing places yet.
  static VekIPrdObject_var CreateProduct(VekDocument* document, const VekUnicodeString& name);
  // Places a reference in another one of its document; null when that would put a product into itself.
  // Without a name it gets that of the reference and a number.
  static VekIPrdObject_var AddInstance(VekIPrdObject* father, VekIPrdObject* reference,
                                       const VekMathTransformation& position,
                                       const VekUnicodeString& name = {});
  // Gives a reference its content, which views show and which holds the part's document from now on.
  static VekIPrdObject_var AddRepresentation(VekIPrdObject* reference, VekDocument* content,
                                             const VekUnicodeString& name = {});
  // Takes an instance of a product or representation out of its father.
  static HRESULT Remove(VekIPrdObject* instance);
  static HRESULT SetPosition(VekIPrdObject* instance, const VekMathTransformation& position);
  // How an instance looks where it stands, whatever its parts say, with all that is below it. What one above
  // it says is stronger. Empty looks leave it to the parts again.
  static HRESULT SetLooks(VekIPrdObject* instance, const VekVisPropertiesValues& looks);
  // A PLM attribute of a reference or instance; an empty value takes it away. Sections leave a reference
  // whole that has "E_DrwUncutInSections", true: a screw, say.
  static HRESULT SetAttribute(VekIPrdObject* object, const VekUnicodeString& name, const CORBAAny& value);
};

// Reads a STEP file: its products with their parts, names, colours and placements. What was left out or
// mended is told in `remarks`, one sentence each. Throws a VekError that says what is wrong with the file
// when no solid is to be had from it. Hold the document as long as views show it.
//
// Each part is a document of its own, and a saved product or drawing only names those that were saved before:
// save the parts, then the product, then the drawings. The containers of the product's document list the
// parts as their members that answer VekIPsiRepresentationReference; VekILinkableObject leads to the
// document.
VekDocument_var VekReadStep(const VekUnicodeString& path, std::vector<VekUnicodeString>* remarks = nullptr);
// Throws a VekError when the file cannot be written.
void VekWriteStep(VekIPrdObject* product, const VekUnicodeString& path);
