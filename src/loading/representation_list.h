// Which representations a view would show, without loading or computing any.
#pragma once

#include "loading/request_tree.h"

// As they stand at the places below the requests.
VekListValVekIDftLinkableObject_var ListRepresentations(const ModelEntries& entries,
                                                        const RetrievedView& view, RequestTree& requests,
                                                        const RequestTree::Requests& from);
