// Bases from which the library derives what drawings ask of its features.
#pragma once

#include "platform/drafting/assembly_update.h"
#include "platform/drafting/elements.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/updates.h"

// Keeps the generation version on the feature itself.
class VekDftGenVersionAdpt : public VekIDftGenVersion {
  VEK_COMPONENT(VekDftGenVersionAdpt)
 public:
  // Fails for a feature without version: it was made outside.
  HRESULT GetGenVersion(int* version) override;
  HRESULT Upgrade() override;
  HRESULT GetVersionStatus(int* status) override;
  static HRESULT GetCurrentSoftwareVersion(int* version);
};

// Puts a new or pasted object into the hands of its owner, whose interface the derived class names:
// VekIDftGenCalloutOwner or VekIDftGenSpecsOwner.
class VekEDftAggrObjectAdapter : public VekIDftAggregatedObject {
  VEK_COMPONENT(VekEDftAggrObjectAdapter)
 public:
  HRESULT AddToOwner(const VekBaseUnknown_var& owner) override;

 protected:
  virtual IID GetOwnerIID() = 0;
};

class VekDrwElement : public VekIDrwElement {
  VEK_COMPONENT(VekDrwElement)
 public:
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override { return S_OK; }
  HRESULT GetPointedElements(VekListValVekBaseUnknown_var& elements) override { return S_OK; }
};

// Containers: in the clipping, to be copied, without children and extent.
class VekEDrwCopyViewProtocolAdapter : public VekIDrwCopyViewProtocol {
  VEK_COMPONENT(VekEDrwCopyViewProtocolAdapter)
 public:
  HRESULT GetCopyViewChildrens(const VekBaseUnknown_var& target, int& flag,
                               VekListValVekBaseUnknown_var& children) override;
  HRESULT IsInClipping(const VekBaseUnknown_var& target, int& inside, int& cut) override;
  HRESULT CopyInTarget(const VekBaseUnknown_var& target, int& flag,
                       VekListValVekBaseUnknown_var& copies) override;
  HRESULT GetResultOfClipping(const VekBaseUnknown_var& target, const VekBaseUnknown_var& element,
                              VekListValVekBaseUnknown_var& result) override;
  HRESULT IsClippingAuthorize(int& authorized) override;
  HRESULT GetAmICopied(int& copied) override;
  HRESULT GetChildrenToAnalyse(VekListValVekBaseUnknown_var& children) override;

 protected:
  virtual HRESULT GetDirectDescendant(const char* interfaceName, VekListValVekBaseUnknown_var& descendants);
  // Corners in the order x, y, x, y.
  virtual HRESULT IsInBoundingBox(int, float xmin, float ymin, float xmax, float ymax, int& inside, int& cut);
  virtual HRESULT GetElementBoundingBox(float& xmin, float& ymin, float& xmax, float& ymax);
};

// Elements that copy themselves.
class VekEDrwCopyViewProtocolForLeafAdapter : public VekEDrwCopyViewProtocolAdapter {
  VEK_COMPONENT(VekEDrwCopyViewProtocolForLeafAdapter, VekEDrwCopyViewProtocolAdapter)
};

class VekDibUseEntityAdapter : public VekIUseEntity {
  VEK_COMPONENT(VekDibUseEntityAdapter)
 public:
  HRESULT IsUpToDate(bool& upToDate) override;
  HRESULT Update() override;
  HRESULT CanDelete(bool& allowed) override;
  HRESULT Delete() override;
  HRESULT ForbidCCPServices(bool& asSource, bool& asTarget) override;

 protected:
  virtual HRESULT IsUseEntity(bool& useEntity) = 0;
  virtual HRESULT DeleteDibComponent();
  virtual HRESULT IsDibUpToDate(bool& upToDate);
  virtual HRESULT UpdateDibComponent();
  virtual HRESULT AllowDibCCPAsTarget(bool& allowed);
  virtual HRESULT AllowDibCCPAsSource(bool& allowed);
};
using VekEUseEntityFeatureAdaptor = VekDibUseEntityAdapter;

// Keeps who is to be marked and told; the derived class says how things stand.
class VekCompLeafDrwUpdateAdapter : public VekIDrwUpdateObservable {
  VEK_COMPONENT(VekCompLeafDrwUpdateAdapter)
 public:
  bool IsDrwUpToDate() override;
  HRESULT AddUpdateImpact(VekBaseUnknown* object) override;
  HRESULT RemoveUpdateImpact(VekBaseUnknown* object) override;
  HRESULT AddApplicativeUpdateListener(VekBaseUnknown* listener) override;
  HRESULT RemoveApplicativeUpdateListener(VekBaseUnknown* listener) override;

 protected:
  virtual bool IsObservedUpToDate() = 0;
  virtual bool HasOwnUpdateImpact() = 0;

 private:
  std::vector<VekBaseUnknown_WR> impacts_, listeners_;
};

// Every operation answers E_NOTIMPL.
class VekAssemblyUpdateActorADP : public VekIAssemblyUpdateActor {
  VEK_COMPONENT(VekAssemblyUpdateActorADP)
 public:
  HRESULT GetInDependencies(VekPLMUpdateDepIterator** dependencies) override { return E_NOTIMPL; }
  HRESULT GetUpdateStatus(int* status) override { return E_NOTIMPL; }
  HRESULT GetActorFlags(int* flags) override { return E_NOTIMPL; }
  HRESULT Update(VekIPLMUpdateErrorIterator** errors) override { return E_NOTIMPL; }
};

class VekPLMUpdateGlobalCacheADP : public VekIPLMUpdateGlobalCache {
  VEK_COMPONENT(VekPLMUpdateGlobalCacheADP)
 public:
  bool IsGlobalStatusInitialized() override { return initialized_; }
  // Fails until a status was set.
  HRESULT GetGlobalStatus(int& status) override;
  HRESULT SetGlobalStatus(int status) override;

 private:
  bool initialized_ = false;
  int status_ = 0;
};
