/*
 * Declares the info records as standalone extensions; all their members are defined in the header.
 */
#include "preprocessing/info_records.h"

VEK_EXTENSION(VekDrwHLRInfo, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwHLR3DSpecInfo, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwHLRInfoTools, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwHLRInfoThread, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwHLRInfoDataSection, VekStandalone, VekNull)
