// Values that replace those of a view's style.
#pragma once

#include "platform/styles/styles.h"

// What both overloads share. A name may come twice; the first one counts.
class VekDftGenGVSOverloadAdpt : public VekIDftGenGVSOverload {
  VEK_COMPONENT(VekDftGenGVSOverloadAdpt)
 public:
  HRESULT HasAttribute(const VekUnicodeString& name, bool& has) override;
  HRESULT GetAttributeDescription(const VekUnicodeString& name,
                                  VekIDftGenGVSAttributeDescription_var& description) override;
  HRESULT GetAttributeDescriptions(VekListValVekIDftGenGVSAttributeDescription** descriptions) override;
  HRESULT GetIntegerAttribute(const VekUnicodeString& name, int& value) override;
  HRESULT GetTextAttribute(const VekUnicodeString& name, VekUnicodeString& value) override;
  HRESULT GetRealAttribute(const VekUnicodeString& name, double& value) override;
  HRESULT GetTripleAttribute(const VekUnicodeString& name, int& first, int& second, int& third) override;

 protected:
  // 0 when there is none.
  int Locate(const VekUnicodeString& name) const;
  VekListValVekIDftGenGVSAttributeDescription descriptions_;
};

// Of a request: what a 3D source sets for all that lies below it. Only the source changes it.
class VekDftGenGVSOverloadGenRequest : public VekDftGenGVSOverloadAdpt {
  VEK_COMPONENT(VekDftGenGVSOverloadGenRequest, VekDftGenGVSOverloadAdpt)
 public:
  HRESULT AppendAttributeDescriptions(const VekListValVekIDftGenGVSAttributeDescription& descriptions);

  HRESULT SetIntegerAttribute(const VekUnicodeString&, int) override { return E_FAIL; }
  HRESULT SetTextAttribute(const VekUnicodeString&, const VekUnicodeString&) override { return E_FAIL; }
  HRESULT SetRealAttribute(const VekUnicodeString&, double) override { return E_FAIL; }
  HRESULT SetTripleAttribute(const VekUnicodeString&, int, int, int) override { return E_FAIL; }
  HRESULT RemoveAttribute(const VekUnicodeString&) override { return E_FAIL; }
  HRESULT RemoveAllAttributes() override { return E_FAIL; }
};
VEK_HANDLES(VekDftGenGVSOverloadGenRequest);

// Filled name by name. The style reader judges names and values, E_INVALIDARG tells that it refused one.
class VekDftGenGVSOverloadQuery : public VekDftGenGVSOverloadAdpt {
  VEK_COMPONENT(VekDftGenGVSOverloadQuery, VekDftGenGVSOverloadAdpt)
 public:
  explicit VekDftGenGVSOverloadQuery(VekIDftGenGVSReader* reader) : reader_(reader) {}

  HRESULT SetIntegerAttribute(const VekUnicodeString& name, int value) override;
  HRESULT SetTextAttribute(const VekUnicodeString& name, const VekUnicodeString& value) override;
  HRESULT SetRealAttribute(const VekUnicodeString& name, double value) override;
  HRESULT SetTripleAttribute(const VekUnicodeString& name, int first, int second, int third) override;
  // S_FALSE when there is none.
  HRESULT RemoveAttribute(const VekUnicodeString& name) override;
  HRESULT RemoveAllAttributes() override;

 private:
  template <class Describe>
  HRESULT Set(const VekUnicodeString& name, Describe describe);

  VekIDftGenGVSReaderInternal_var reader_;
};
