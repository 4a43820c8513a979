// What the update stamps of views were made of, recorded when the computation of stamps runs in its debug
// mode.
#pragma once

#include <memory>
#include <vector>

#include "platform/runtime/components.h"

VEK_HANDLES(VekDebugTimestamp);
VEK_HANDLES(VekDftGenContext);

// One record for all views, kept as long as the buffer of status tests. A view is described the first time
// that its context is seen, a link the first time that its key is; later views refer to the same description.
class VekDebugTimestamp : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDebugTimestamp)
 public:
  struct Line {
    VekUnicodeString text;
    std::vector<int> stamps;
  };
  struct Link {
    VekBaseUnknown_var key;
    VekUnicodeString identifier = "Link | ";
    std::vector<Line> products, representations, features, paths;
    int cumulated = 0;
    int total = 0;  // of all lines; they are dropped when it is not the cumulated stamp
  };
  struct View {
    VekBaseUnknown_var context;
    std::vector<const Link*> links;
    int style = 0, cumulated = 0;
  };

  // Null while no status test runs.
  static VekDebugTimestamp_var GetDebugTimestampContainer();

  // Each operation fails unless what it belongs to was begun and is not ended. S_FALSE without a context;
  // nothing is begun for a context that was seen before.
  HRESULT BeginViewTSRecord(VekDftGenContext* context);
  HRESULT AddGVSTSInfo(int styleStamp);
  // `key`: a VekDftTSData.
  HRESULT BeginLinkTSRecord(VekBaseUnknown* key);
  HRESULT AddLinkIdentifierInfo(const VekUnicodeString& text);
  // Names may be null.
  HRESULT AddProductTSInfo(int first, int second, int third, int fourth, const char* name);
  HRESULT AddRepTSInfo(int stamp, const char* reference);
  HRESULT AddFeatureTSInfo(int first, int second, const char* name);
  HRESULT AddPathOfInstancesTSInfo(int stamp, const char* path);
  HRESULT EndLinkTSRecord(int cumulated);
  // Always 0.
  HRESULT EndViewTSRecord(int cumulated);

  const std::vector<View>& GetViews() const { return views_; }

 private:
  VekDebugTimestamp() = default;
  HRESULT AddLine(std::vector<Line> Link::* list, const char* kind, const char* name,
                  std::vector<int> stamps);

  bool viewIsOpen_ = false, linkIsOpen_ = false;
  std::vector<View> views_;                   // the last one is the present one
  std::vector<std::unique_ptr<Link>> links_;  // likewise
};
