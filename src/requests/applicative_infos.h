// What applications attach to the objects of one view update.
#pragma once

#include <optional>

#include "platform/drafting/generation_protocol.h"

class VekDftGenApplicativeInfoContainerImpl : public VekIDftGenApplicativeInfoContainer {
  VEK_COMPONENT(VekDftGenApplicativeInfoContainerImpl)
 public:
  HRESULT AddApplicativeInfo(VekIDftGenApplicativeInfo* info) override;
  HRESULT RemoveAllApplicativeInfos() override;
  HRESULT RemoveApplicativeInfoHavingIdentifier(const VekUnicodeString& identifier) override;
  HRESULT RetrieveAllApplicativeInfos(VekListValVekIDftGenApplicativeInfo_var** infos) override;
  HRESULT RetrieveApplicativeInfoHavingIdentifier(const VekUnicodeString& identifier,
                                                  VekIDftGenApplicativeInfo** info) override;

 private:
  // 0 when there is none.
  int Locate(const VekUnicodeString& identifier) const;

  std::optional<VekListValVekIDftGenApplicativeInfo_var> infos_;  // none before the first one comes
};

// Hands out the container that an object holds, and makes it first when asked to.
HRESULT GiveApplicativeInfos(VekIDftGenApplicativeInfoContainer_var& held,
                             VekIDftGenApplicativeInfoContainer** out, bool create);
