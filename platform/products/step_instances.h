// Placing the parts of an assembly while a STEP file is read. Inside this service only.
#pragma once

class XSControl_WorkSession;

namespace vek::step {

// Puts every instance of the file's assemblies in its place, before the kernel asks for it. The kernel finds
// the same places, but looks through all instances of a part for each of them.
void PlaceInstances(XSControl_WorkSession& session);

}  // namespace vek::step
