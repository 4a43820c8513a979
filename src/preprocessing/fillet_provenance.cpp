/*
 * Ties the class that pairs fillet faces with edges into the component system.
 */
#include "preprocessing/fillet_provenance.h"

VEK_EXTENSION(VekDrwFilletFaceProv, VekStandalone, VekNull)
