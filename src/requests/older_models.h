// Elements of older models in drawings: a drawing keeps a pair of numbering codes for each.
#pragma once

#include "platform/runtime/components.h"

// The owner within the model, and the element within its owner. E_INVALIDARG for what is no element.
HRESULT GetK1ElementNumeles(VekBaseUnknown* element, int& owner, int& code);
// `inModel`: any object of the same model.
HRESULT GetK1ElementFromNumeles(int owner, int code, VekBaseUnknown* inModel, const IID& iid, void** element);
