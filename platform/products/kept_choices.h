// Where the document of a product keeps its filters and scenes. Inside this service only.
#pragma once

#include "platform/products/product_model.h"

// The feature that holds those of one product; null when it has none and none shall be made.
VekISpecObject_var VekFindChoiceHolder(VekPrdReference* product, bool makes);
// The product of the holder, or of a filter or scene in it.
VekPrdReference* VekFindChoosingProduct(VekBaseUnknown* feature);
// A new one, named, in the list "Filters" or "Scenes" of the product.
VekISpecObject_var VekAddChoice(VekPrdReference* product, const char* list, const char* type,
                                const VekUnicodeString& name);

// An occurrence as a text that names it in every session; empty when it does not stand below the product.
VekUnicodeString VekNameOccurrence(VekPrdReference* product, VekBaseUnknown* occurrence);
VekPrdPlace_var VekFindNamedOccurrence(VekPrdReference* product, const VekUnicodeString& name);
