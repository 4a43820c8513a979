#include "platform/drafting/view_services.h"

VEK_EXTENSION(VekDrwCont, VekStandalone, "VekDrwCont")
VEK_CREATES(VekDrwCont)
