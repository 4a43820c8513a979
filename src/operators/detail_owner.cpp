// Which application a reusable 2D detail belongs to.
#include "platform/features/fields.h"
#include "platform/runtime/documents.h"

// Both text forms lead to one string attribute of the feature, so a name set as UTF-16 can be read
// as a Unicode string and the other way round. A null argument gives E_INVALIDARG before the
// feature is touched.
class VekDrwDetailOwnerExt : public VekIOwner {
  VEK_COMPONENT(VekDrwDetailOwnerExt)
 public:
  HRESULT SetOwnerName(const char16_t* name) override {
    if (!name) return E_INVALIDARG;
    VekUnicodeString text;
    return SetOwnerName(&text.BuildFromUTF16(name));
  }
  HRESULT SetOwnerName(const VekUnicodeString* name) override {
    return name ? VekFields(GetImpl(0)).SetString(kName, *name) : E_INVALIDARG;
  }
  HRESULT GetOwnerName(char16_t** name) override {
    if (!name) return E_INVALIDARG;
    *name = VekFields(GetImpl(0)).GetString(kName).ConvertToUTF16();
    return S_OK;
  }
  HRESULT GetOwnerName(VekUnicodeString* name) override {
    if (!name) return E_INVALIDARG;
    *name = VekFields(GetImpl(0)).GetString(kName);
    return S_OK;
  }

 private:
  // The name is stored under this key, so changing it would leave names already stored unread.
  static constexpr char kName[] = "ApplicationString";
};
VEK_EXTENSION(VekDrwDetailOwnerExt, VekDirectExtension, "DrwDetail")
VEK_ANSWERS(VekDrwDetailOwnerExt, VekIOwner)
