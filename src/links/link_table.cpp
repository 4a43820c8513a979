#include "links/link_table.h"

static unsigned HashOf(VekBaseUnknown* object) {
  return object ? VekSimpleHashIt(object->GetImpl(0)) : 0;
}

unsigned VekHashOfPlace(VekIDftLinkableObject& link) {
  unsigned hash = HashOf(link.GetRootProduct()) + HashOf(link.GetRepInstance());
  VekListValVekIPrdObject_var path;
  link.GetPathOfInstances(path);
  for (const VekIPrdObject_var& instance : path) hash += HashOf(instance);
  return hash;
}
unsigned VekHashOfTarget(VekIDftLinkableObject& link) {
  return VekHashOfPlace(link) + HashOf(link.GetTarget());
}
