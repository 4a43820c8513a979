// A document with an empty container of features, and short ways to make and read what is in it.
#pragma once

#include "platform/features/services.h"

struct FeatureDocument {
  VekDocument_var document = new VekDocument("VekDrawing");
  VekFeatureContainer_var container = new VekFeatureContainer;
  FeatureDocument() { document->AddContainer(container); }

  VekISpecObject_var Make(const char* type, const char* name = "") const {
    VekISpecObject_var feature;
    VekOsmSUHandler(type).Instanciate(feature, container, name);
    return feature;
  }
  VekIEarlySpec_var MakeEarly(const char* type) const { return VekCreateEarlySpec(type, type, container); }
};

inline VekISpecAttrKey_var KeyOf(const VekISpecAttrAccess_var& access, const char* name) {
  return access->GetAttrKey(name);
}
