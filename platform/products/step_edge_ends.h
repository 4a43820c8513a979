// Edges of which a STEP file tells the ends the wrong way round. Inside this service only.
#pragma once

class Interface_InterfaceModel;

namespace vek::step {

// Some programs exchange the ends of short arcs, which run around the rest of their circle then. Exchanges
// those back that meet their neighbours the other way round only, in every loop that tells. An arc that runs
// the short way has its ends right: there the loops are wrong, which the kernel mends.
void ExchangeWrongEnds(const Interface_InterfaceModel& records);

}  // namespace vek::step
