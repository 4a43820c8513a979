/*
 * Stores a raster representation in a feature as one stream of bytes plus a list of later line
 * changes, and rebuilds it from both. StoreRaster appends changes while they are few and otherwise
 * goes through SetGenRep, which writes everything and drops the list. GetGenRep reads the stream,
 * then repeats the changes on it in list order. Stream and list belong together: changes name
 * lines by position, so they mean something only for the bytes they were recorded against.
 */
#include "raster_items/gen_rep.h"

#include <cstdlib>
#include <limits>

#include "interfaces/view_feature.h"
#include "platform/drafting/generated_items.h"
#include "platform/features/fields.h"
#include "platform/runtime/bytes.h"
#include "platform/runtime/documents.h"

static constexpr char kChanges[] = "Changes";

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
  // copy_n returns the end of the copy, hence the subtraction. The caller owns this array and
  // frees it with delete[]. It is handed out before storing, so it must be freed even when the
  // call then fails.
  if (data) *data = std::copy_n(bytes, size, new unsigned char[size]) - size;
  if (length) *length = size;
  return SetGenRepStream(bytes, size);
}

HRESULT VekDrwGenRepExt::SetGenRepStream(const unsigned char* data, unsigned length) {
  if (!data && length) return E_INVALIDARG;
  const VekISpecAttribute_var stream = Stream();
  // The recorded changes refer to the old bytes. Left in place, they would be repeated on the new
  // ones and alter lines that are already up to date.
  VekFields(GetImpl(0)).Unset(kChanges);
  return stream ? stream->SetOctets(VekOctets(data, data + length)) : E_FAIL;
}

// It belongs to the stabilizer, and that one to the view.
bool VekDrwGenRepExt::IsOfOlderView() {
  const VekISpecObject_var stabilizer = VekISpecObject_var(GetImpl(0))->GetFather();
  const VekIHlrViewLists_var view = stabilizer ? stabilizer->GetFather() : VekISpecObject_var();
  constexpr int kToday = 1;
  int version = 0;
  // In doubt the answer is yes: without a view, or with a version that cannot be read, GetGenRep
  // refuses the bytes.
  return !view || FAILED(view->GetVersionStreamHpt(version)) || version != kToday;
}

// ---- Lines that changed since ----

struct DestroyRep {
  // Representations end through Destroy, so a plain unique_ptr with delete would not do.
  void operator()(VekRep* rep) const { rep->Destroy(); }
};
using OwnRep = std::unique_ptr<VekRep, DestroyRep>;

// The position, and the line as it is now; nothing behind the position of one that was taken out.
static VekOctets Write(const VekDrw2DCustomRep::LineChange& change) {
  VekByteWriter bytes;
  bytes.Number(change.index);
  if (change.primitive) {
    // The scene graph is written from a representation, not from a bare primitive, so the line
    // travels in a representation of its own. Repeat counts on finding exactly one in it.
    Vek2DCustomRep* line = Vek2DCustomRep::CreateRep();
    const OwnRep owned(line);
    line->AddGP(change.primitive, change.attributes);
    char* buffer = nullptr;
    int size = 0;
    VekWriteSceneGraph(line, 32, buffer, size);
    const std::unique_ptr<char, decltype(&std::free)> text(buffer, std::free);
    bytes.Text({buffer, std::size_t(size)});
  }
  const std::string written = bytes.Take();
  return VekOctets(written.begin(), written.end());
}

static void Repeat(const VekOctets& change, Vek2DCustomRep& rep) {
  VekByteReader bytes({reinterpret_cast<const char*>(change.data()), change.size()});
  // The highest position goes along with the read: 4 for five lines, and 0 rather than -1 for an
  // empty representation.
  VekGraphicPrimitive* before = rep.GetGP(static_cast<int>(bytes.Number(std::max(rep.GetSize(), 1) - 1)));
  if (bytes.AtEnd()) {
    rep.RemoveGP(before);
    return;
  }
  const std::string_view text = bytes.Text();
  const OwnRep read(VekReadSceneGraph(text.data(), static_cast<int>(text.size())));
  auto* line = dynamic_cast<Vek2DCustomRep*>(read.get());
  if (!line || line->GetSize() != 1) VekByteReader::ThrowDamaged();
  VekGraphicAttributeSet attributes;
  line->GetAttribut(0, attributes);
  rep.ModifyGP(before, line->GetGP(0), attributes);
}

static HRESULT RepeatChanges(const VekISpecAttribute_var& changes, VekRep* rep) {
  // For any other kind of representation the loop does not run, and the result is still S_OK.
  auto* lines = dynamic_cast<Vek2DCustomRep*>(rep);
  try {
    for (int i = 1; lines && changes && i <= changes->GetListSize(); ++i)
      Repeat(changes->GetOctets(i), *lines);
  } catch (const VekErrorPtr<VekDocumentError>&) {
    // Changes before the damaged one have been made by then, so the representation is half updated
    // and must be dropped, as GetGenRep does.
    return E_FAIL;
  }
  return S_OK;
}

HRESULT StoreRaster(const VekISpecObject_var& kept, VekDrw2DCustomRep& rep) {
  constexpr int kGoodPart = 4;
  const auto changes = rep.TakeChanges();
  // An empty list means nothing to store; no list at all means that single changes are not known,
  // and everything is written.
  if (changes && changes->empty()) return S_OK;
  const VekISpecAttribute_var earlier = kept->AddListAttribute(kChanges, VekExternalAttribute);
  // With 400 lines the limit is 100: 90 stored changes and 10 new ones are still appended, an
  // eleventh has all written anew. Below 4 lines the limit is 0, so any change writes the whole.
  if (!changes || earlier->GetListSize() + int(changes->size()) > rep.GetSize() / kGoodPart)
    return VekIDftGenRep_var(kept)->SetGenRep(&rep, nullptr, nullptr);
  for (const VekDrw2DCustomRep::LineChange& change : *changes) earlier->SetOctets(Write(change));
  return S_OK;
}

// ---- All of it ----

// Nothing reads the format of older views: an update draws them anew.
HRESULT VekDrwGenRepExt::GetGenRep(VekRep** rep) {
  if (!rep) return E_FAIL;
  *rep = nullptr;
  const VekISpecAttribute_var stream = Stream();
  if (!stream || !VekFields(GetImpl(0)).GetBoolean("Is2D", true) || IsOfOlderView()) return E_FAIL;
  const VekOctets bytes = stream->GetOctets();
  // The reader takes its length as an int, and a larger size would be cut off by the cast.
  if (bytes.size() > std::size_t(std::numeric_limits<int>::max())) return E_FAIL;
  OwnRep read(VekReadSceneGraph(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size())));
  if (!read || FAILED(RepeatChanges(VekISpecObject_var(GetImpl(0))->GetAttribute(kChanges), read.get())))
    return E_FAIL;
  *rep = read.release();
  return S_OK;
}
