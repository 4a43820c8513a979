/*
 * Turns an element of an older model into two numbering codes and back, one for the element within
 * its owner and one for the owner within the model.
 */
#include "requests/older_models.h"

#include "platform/older_models/older_models.h"

HRESULT GetK1ElementNumeles(VekBaseUnknown* element, int& owner, int& code) {
  MorvaEntity *entity = GetMorvaEntity(element), *of = nullptr, *model = nullptr;
  if (!entity) return E_INVALIDARG;
  // CodeNumele also hands out the entity in which the code counts; asked in turn, that owner gives
  // its own code.
  if (entity->CodeNumele(code, of) != 0 || !of) return E_FAIL;
  return of->CodeNumele(owner, model) == 0 ? S_OK : E_FAIL;
}

HRESULT GetK1ElementFromNumeles(int owner, int code, VekBaseUnknown* inModel, const IID& iid,
                                void** element) {
  MorvaEntity* entity = GetMorvaEntity(inModel);
  if (!entity || !element) return E_INVALIDARG;
  MorvaEntity *model = entity->IsOfModel(), *of = nullptr, *found = nullptr;
  // Decoding runs from the model down, because `code` means something only within its owner.
  if (!model || model->DecodeNumele(owner, of) != 0 || !of || of->DecodeNumele(code, found) != 0 || !found)
    return E_FAIL;
  VekBaseUnknown* object = found->GetObject();
  return object ? object->QueryInterface(iid, element) : E_FAIL;
}
