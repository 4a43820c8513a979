// The feature that keeps the representation of a raster result in the drawing, as bytes.
#include <cstdlib>
#include <limits>

#include "interfaces/view_feature.h"
#include "platform/drafting/generated_items.h"
#include "platform/features/fields.h"
#include "platform/visualisation/representations.h"

class VekDrwGenRepExt : public VekIDftGenRep {
  VEK_COMPONENT(VekDrwGenRepExt)
 public:
  HRESULT SetGenRep(VekRep* rep, unsigned char** data, unsigned* length) override;
  HRESULT GetGenRep(VekRep** rep) override;
  HRESULT SetGenRepStream(const unsigned char* data, unsigned length) override;

 private:
  VekISpecAttribute_var Stream() { return VekISpecObject_var(GetImpl(0))->GetAttribute("GenRep"); }
  bool IsOfOlderView();
};
VEK_EXTENSION(VekDrwGenRepExt, VekCodeExtension, "DrwGenRep")
VEK_ANSWERS(VekDrwGenRepExt, VekIDftGenRep)

HRESULT VekDrwGenRepExt::SetGenRep(VekRep* rep, unsigned char** data, unsigned* length) {
  if (!rep) return E_INVALIDARG;
  char* buffer = nullptr;
  int size = 0;
  if (FAILED(VekWriteSceneGraph(rep, 32, buffer, size))) return E_FAIL;
  const std::unique_ptr<char, decltype(&std::free)> owned(buffer, std::free);
  const auto* bytes = reinterpret_cast<const unsigned char*>(buffer);
  if (data) *data = std::copy_n(bytes, size, new unsigned char[size]) - size;
  if (length) *length = size;
  return SetGenRepStream(bytes, size);
}

HRESULT VekDrwGenRepExt::SetGenRepStream(const unsigned char* data, unsigned length) {
  if (!data && length) return E_INVALIDARG;
  const VekISpecAttribute_var stream = Stream();
  return stream ? stream->SetOctets(VekOctets(data, data + length)) : E_FAIL;
}

// It belongs to the stabilizer, and that one to the view.
bool VekDrwGenRepExt::IsOfOlderView() {
  const VekISpecObject_var stabilizer = VekISpecObject_var(GetImpl(0))->GetFather();
  const VekIHlrViewLists_var view = stabilizer ? stabilizer->GetFather() : VekISpecObject_var();
  constexpr int kToday = 1;
  int version = 0;
  return !view || FAILED(view->GetVersionStreamHpt(version)) || version != kToday;
}

// Nothing reads the format of older views: an update draws them anew.
HRESULT VekDrwGenRepExt::GetGenRep(VekRep** rep) {
  if (!rep) return E_FAIL;
  *rep = nullptr;
  const VekISpecAttribute_var stream = Stream();
  if (!stream || !VekFields(GetImpl(0)).GetBoolean("Is2D", true) || IsOfOlderView()) return E_FAIL;
  const VekOctets bytes = stream->GetOctets();
  if (bytes.size() > std::size_t(std::numeric_limits<int>::max())) return E_FAIL;
  *rep = VekReadSceneGraph(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size()));
  return *rep ? S_OK : E_FAIL;
}
