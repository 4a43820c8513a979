#include "platform/runtime/components.h"

// First of the library's globals: it hands the object modeler the table of all registrations.
VEK_MODULE()
