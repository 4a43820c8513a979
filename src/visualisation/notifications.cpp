/*
 * Registers the two notification classes as standalone, naming no further type.
 */
#include "visualisation/notifications.h"

VEK_EXTENSION(VekHlrViewNotifPreUpdate, VekStandalone, VekNull)
VEK_EXTENSION(VekDeleteUser, VekStandalone, VekNull)
