// Edges of which a STEP file tells the ends the wrong way round. Inside this service only.
#pragma once

class Interface_InterfaceModel;

namespace vek::step {

// Some programs exchange the ends of arcs, which run around the rest of their circle then. Exchanges those
// back that meet their neighbours the other way round only, in every loop that tells.
void ExchangeWrongEnds(const Interface_InterfaceModel& records);

}  // namespace vek::step
