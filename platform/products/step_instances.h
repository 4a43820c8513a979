// Placing the parts of an assembly while a STEP file is read. Inside this service only.
#pragma once

#include <STEPControl_ActorRead.hxx>

class XSControl_WorkSession;

namespace vek::step {

// What makes shapes of the session's records, ready for any of them.
Handle(STEPControl_ActorRead) StartTransfer(XSControl_WorkSession& session);

// Puts every instance of the file's assemblies in its place, before the kernel asks for it. The kernel finds
// the same places, but looks through all instances of a part for each of them. False when the file puts a
// product into itself: what stands beside it there may be missing.
bool PlaceInstances(XSControl_WorkSession& session);

}  // namespace vek::step
