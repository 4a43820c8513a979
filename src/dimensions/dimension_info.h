// What a dimension stands for in 3D: element, feature and geometry, and how they come into the view.
#pragma once

#include "platform/annotation/generated_dimensions.h"
#include "platform/drafting/links.h"
#include "platform/features/behaviour.h"

// Apart from the identifier and the section data it keeps no state outside the link, so two
// handles to the same object see the same values.
class VekDrwGenDimInfoExt : public VekSpecObjectExt, public VekIDftGenDimInfo {
  VEK_COMPONENT(VekDrwGenDimInfoExt, VekSpecObjectExt)
 public:
  // Needs a main object. May be called again: the link is reused and its objects are replaced.
  HRESULT SetLinkedElements(VekIDftLinkableObject* main, VekISpecObject* sectionData,
                            VekIDftLinkableObject* second) override;
  HRESULT AddStableTransfo(VekISpecObject* element, const VekString& name,
                           VekMathTransformation* transformation) override;
  // Without main, second is still passed on to be filled, but the result is E_FAIL.
  HRESULT GetElementFeatures(VekISpecObject** main, VekISpecObject** second) override;
  HRESULT GetElementProduct(VekIProduct** product) override;
  HRESULT GetProductOccurrenceLink(VekIDftLinkableObject** link) override;
  // The caller has to delete the transformation. The object must not be null, but it isn't used
  // otherwise.
  HRESULT GetTransformation(VekBaseUnknown* object, VekMathTransformation** transformation) override;
  HRESULT SetElementStamp(int stamp) override;
  HRESULT Operation8() override { return E_NOTIMPL; }
  HRESULT SetApplicativeIdentifier(const VekUnicodeString& identifier) override;
  HRESULT GetApplicativeIdentifier(VekUnicodeString& identifier) override;
  HRESULT SetLinkedFeature(VekISpecObject* feature) override;
  HRESULT GetLinkedFeature(VekISpecObject** feature) override;
  HRESULT SetLinkedGeometry(VekBaseUnknown* geometry) override;
  HRESULT GetLinkedGeometry(VekIBRepAccess** geometry) override;

 private:
  // Never creates anything, so reading doesn't change the document.
  VekIDftGenExternalLink_var GetLink();
  VekIDftGenExternalLink_var GetOrMakeLink();
  bool IsPlacedByRoot();
};
