#include "platform/older_models/older_models.h"

namespace {
VekMorvaData none;
VekMorvaData* data = &none;
}  // namespace

void VekMorvaData::Install(VekMorvaData* installed) {
  data = installed ? installed : &none;
}

MorvaEntity* GetMorvaEntity(VekBaseUnknown* object) {
  return object ? data->FindEntity(object) : nullptr;
}

int GetMorvaJele(VekBaseUnknown* object) {
  MorvaEntity* entity = GetMorvaEntity(object);
  return entity ? entity->GetJele() : 0;
}

VekBaseUnknown* MorvaBindInterface(MorvaModel* model, int element, const char*) {
  return model && element > 0 ? data->FindObject(model, element) : nullptr;
}

int adresc(int element, int block, double*& values) {
  values = data->FindBlock(element, block);
  return values ? 0 : 1;
}
int lectyp(int element) {
  return data->GetType(element);
}
int lecniv(int element) {
  return data->GetLayer(element);
}
int lecdpa(int ditto, int& firstSet) {
  firstSet = data->GetFirstSet(ditto);
  return firstSet > 0 ? 0 : 1;
}
int gisset(int model, int set) {
  return data->GetNextSet(model, set);
}
int gisels(int model, int set, int element) {
  return data->GetNextElement(model, set, element);
}

int ReadLayFil(MorvaModel* model, int filter, unsigned char flags[255]) {
  if (!model) return 1;
  for (int layer = 0; layer < 255; ++layer) flags[layer] = data->IsLayerShown(model, filter, layer);
  return 0;
}
void SetListMembersOnDittosOn() {
  data->ListThroughDittos(true);
}
void SetListMembersOnDittosOff() {
  data->ListThroughDittos(false);
}

bool GetColorFromFR(VekFace*, VekBody*, int& index) {
  index = 0;
  return true;
}
void SetColorTable(MorvaModel*) {}
void ColorK1ToRGB(int, int& r, int& g, int& b) {
  r = g = b = 0;
}
