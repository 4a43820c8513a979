// Graphic properties that an application keeps on instances, for tests: the platform itself keeps none.
#pragma once

#include "platform/products/filters.h"
#include "platform/products/structure.h"
#include "platform/visualisation/properties.h"

// Answers requests for graphic properties from one static list, which tests fill beforehand. A
// request for a path asks for each of its components in turn, so the results stand in path order.
// Finding nothing is no failure: the list stays as it was.
class PLMPersistentGraphicalPropertiesServices : public PLMIPersistentGraphicalPropertiesServices {
  VEK_COMPONENT(PLMPersistentGraphicalPropertiesServices)
 public:
  // Emptied by whoever filled it.
  static inline std::vector<std::pair<VekIPrdObject_var, VekVisPropertiesValues>> kept;

  HRESULT GetProperties(const VekListPtrVekIPLMComponent& path, int kind, int mode,
                        VekListPtr<VekVisPropertiesValues>& properties) override {
    for (VekIPLMComponent* component : path) GetProperties(component, kind, mode, properties);
    return S_OK;
  }
  HRESULT GetProperties(VekIPLMComponent* component, int kind, int,
                        VekListPtr<VekVisPropertiesValues>& properties) override {
    for (const auto& [object, values] : kept) {
      // Fresh for each entry, so nothing carries over from the one before. Several entries for one
      // object each add a result.
      VekVisPropertiesValues asked;
      if (object == VekBaseUnknown_var(component) && asked.Take(values, kind))
        properties.Append(new VekVisPropertiesValues(asked));
    }
    return S_OK;
  }
};
