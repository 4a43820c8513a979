/*
 * Hashes a link by adding up the hashes of the objects it leads through, so that equal sums may
 * still come from different links and a match needs a comparison.
 */
#include "links/link_table.h"

static unsigned HashOf(VekBaseUnknown* object) {
  return object ? VekSimpleHashIt(object->GetImpl(0)) : 0;
}

static unsigned HashOfPath(VekIDftLinkableObject& link) {
  unsigned hash = HashOf(link.GetRootProduct());
  VekListValVekIPrdObject_var path;
  link.GetPathOfInstances(path);
  for (const VekIPrdObject_var& instance : path) hash += HashOf(instance);
  return hash;
}

unsigned VekHashOfPlace(VekIDftLinkableObject& link) {
  return HashOfPath(link) + HashOf(link.GetRepInstance());
}
unsigned VekHashOfTarget(VekIDftLinkableObject& link) {
  return HashOfPath(link) + HashOf(link.GetTarget());
}
