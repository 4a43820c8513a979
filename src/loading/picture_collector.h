// All that a view would show, as it is displayed in 3D, for its preview.
#pragma once

#include <set>

#include "loading/content_box.h"
#include "loading/request_scan.h"

class Vek3DBagRep;

class PictureCollector {
 public:
  // The pictures go into the bag.
  PictureCollector(const ModelEntries& entries, const RetrievedView& view, RequestTree& requests,
                   Vek3DBagRep& bag)
      : entries_(entries), view_(view), requests_(requests), bag_(bag), box_(view) {}

  // With all below it. False when nothing there has a picture.
  bool Add(const ScannedRequest& scanned);
  const VekMathBox& GetBox() const { return box_.Get(); }

 private:
  std::vector<ScannedRequest> ScanBelow(const ScannedRequest& scanned);
  void Add(VekIDftGenLightResult& result, const VekMathTransformation& ofRequest);

  const ModelEntries& entries_;
  const RetrievedView& view_;
  RequestTree& requests_;
  Vek3DBagRep& bag_;
  ContentBox box_;
  std::set<VekBaseUnknown_var> shownWhole_;  // objects of requests below which nothing else is to be seen
};
