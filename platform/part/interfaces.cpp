// Identifiers by which other libraries ask for these interfaces: never change one.
#include "platform/part/naming.h"
#include "platform/part/threads.h"

VEK_INTERFACE(VekIBRepFeatures, "8E32B520-A376-11D4-85B3-00D0B7512352")
VEK_INTERFACE(VekITerBody, "DD404FC5-8FFC-4B39-AA23-AB7647B50A0F")
VEK_INTERFACE(VekITerDocument, "6AC3DA9F-6805-46C8-9FD3-1767BFF97F56")
VEK_INTERFACE(VekITerTechRes, "3480BAA9-2076-47A5-B40E-85FF1DB213DD")
VEK_INTERFACE(VekITerTechResBase, "57ACDF38-106F-4E09-83F5-CF4CCFE131B7")
