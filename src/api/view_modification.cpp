#include "api/view_modification.h"

VEK_EXTENSION(VekEDftGenViewModification, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenViewModification, VekIDftGenViewModification)
VEK_ANSWERS(VekEDftGenViewModification, VekIDftIternalGenViewModification)
