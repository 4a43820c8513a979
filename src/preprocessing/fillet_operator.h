// The operator that makes lines of fillets, and its work on the bodies of a view.
#pragma once

#include "interfaces/view_request.h"
#include "platform/drafting/operators.h"
#include "preprocessing/document_instance.h"
#include "preprocessing/fillet_processor.h"

// `sight`: in the space of the view; may be null.
HRESULT VekCreateFilletOperator(int mode, int version, const VekMathDirection* sight,
                                VekIDftGenOperator** made, bool leavesOutEdgeOn);

// Adds a record with the lines behind each body that has fillets. Nothing when the view shows them otherwise.
void AddFilletLines(const VekIView_var& view, const ViewRequest& request, VekDocumentInstance& instance);
