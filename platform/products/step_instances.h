// Placing the parts of an assembly while a STEP file is read. Inside this service only.
#pragma once

#include <STEPControl_ActorRead.hxx>

class XSControl_WorkSession;

namespace vek::step {

// What makes shapes of the session's records, ready for any of them.
Handle(STEPControl_ActorRead) StartTransfer(XSControl_WorkSession& session);

// Whether the kernel has made a shape of this record that shows anything.
bool HasFaces(const XSControl_WorkSession& session, const Handle(Standard_Transient) & record);

// Puts every instance of the file's assemblies in its place, before the kernel asks for it. The kernel finds
// the same places, but looks through all instances of a part for each of them. False when the file puts a
// product into itself: what stands beside it there may be missing.
bool PlaceInstances(XSControl_WorkSession& session);

// Whether the kernel, once it has made all shapes, left out an instance of a part that it could make. It does
// so without a word where a damaged file lacks the record that places one.
bool HasLostInstances(const XSControl_WorkSession& session);

}  // namespace vek::step
