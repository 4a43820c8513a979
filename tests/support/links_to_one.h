// The links of a view to one object, which need not be able to live in a drawing.
#pragma once

#include "links/view_links.h"
#include "platform/drafting/link_services.h"

class LinksToOne : public VekDftGenViewLinksAdpt {
 public:
  explicit LinksToOne(VekBaseUnknown* object, VekBaseUnknown* product = nullptr)
      : link_(new VekDftLinkableObject(object, product)) {}
  HRESULT GetPositiveLinks(Links& links) override {
    links.Append(link_);
    return S_OK;
  }
  HRESULT GetReferenceFeature(const IID& iid, void** out) override { return link_->QueryInterface(iid, out); }

 private:
  VekIDftLinkableObject_var link_;
};
