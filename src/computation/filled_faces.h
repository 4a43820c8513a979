// Faces that their source marked, filled wherever they can be seen.
#pragma once

#include <vector>

#include "computation/body_record.h"
#include "computation/visible_areas.h"
#include "interfaces/view_request.h"

// `undrawn`: bodies of which only the marked faces show. Areas end where cuts end. Answers the records of
// faces that cannot be filled.
std::vector<const VekDrwHLRBodyRecord*> FillMarkedFaces(const VekIView_var& view, const ViewRequest& request,
                                                        const BodyRecords& drawn, const BodyRecords& undrawn,
                                                        const ZigZagEnds& zigZags);
