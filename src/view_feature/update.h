// The update of a view: the old result goes, the new one is computed, and the user's changes are put on it
// again.
#pragma once

#include "platform/drafting/generation_spec.h"

class ExternalLinks;
class FollowedStyle;
class PropertiesFrom3D;
class ProvenanceIndex;
class ResultLists;
class UpdateErrors;
class UpdateStatus;

// What an update works on: the generation feature, and what that knows of its result.
struct UpdatedView {
  VekIHlrView_var feature;
  ResultLists& results;
  ExternalLinks& links;
  ProvenanceIndex& provenance;
  FollowedStyle& style;
  PropertiesFrom3D& properties;
  UpdateStatus& status;
  UpdateErrors& errors;
};

// 0 also when the view may not be updated; 1 when it could not be computed, and says why.
int BuildView(const UpdatedView& view);
