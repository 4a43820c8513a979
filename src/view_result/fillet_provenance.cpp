/*
 * Registers VekDrwFilletFaceProv with the object runtime as a standalone component.
 */
#include "view_result/fillet_provenance.h"

VEK_EXTENSION(VekDrwFilletFaceProv, VekStandalone, VekNull)
