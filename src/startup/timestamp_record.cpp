#include "startup/timestamp_record.h"

#include <algorithm>

#include "platform/drafting/generation_buffers.h"
#include "platform/drafting/generation_context.h"

VEK_EXTENSION(VekDebugTimestamp, VekStandalone, VekNull)

VekDebugTimestamp_var VekDebugTimestamp::GetDebugTimestampContainer() {
  constexpr int kTextKeys = 3, kObjects = 4;
  constexpr char kName[] = "DebugTimestamp";
  VekDrwGenBuffer* buffer =
      VekDrwGenBufferMgr::GetDrwGenBuffer(VekDrwStatusTestBuffer, kName, kTextKeys, kObjects);
  if (!buffer) return nullptr;
  if (!buffer->GetObject(kName)) buffer->AddObject(kName, VekDebugTimestamp_var(new VekDebugTimestamp));
  return buffer->GetObject(kName);
}

HRESULT VekDebugTimestamp::BeginViewTSRecord(VekDftGenContext* context) {
  if (viewIsOpen_) return E_FAIL;
  if (!context) return S_FALSE;
  for (const View& view : views_)
    if (VekDftGenContext_var(view.context)->Compare(context) == 0) return S_OK;
  views_.push_back({VekDftGenContext_var(new VekDftGenContext(*context)), {}});
  viewIsOpen_ = true;
  return S_OK;
}

HRESULT VekDebugTimestamp::AddGVSTSInfo(int styleStamp) {
  if (!viewIsOpen_) return E_FAIL;
  views_.back().style = styleStamp;
  return S_OK;
}

HRESULT VekDebugTimestamp::BeginLinkTSRecord(VekBaseUnknown* key) {
  if (!viewIsOpen_ || linkIsOpen_ || !key || !key->IsAKindOf("VekDftTSData")) return E_FAIL;
  auto known =
      std::find_if(links_.begin(), links_.end(), [&](const auto& link) { return link->key->IsEqual(key); });
  linkIsOpen_ = known == links_.end();
  if (linkIsOpen_) {
    links_.push_back(std::make_unique<Link>());
    links_.back()->key = key;
    known = links_.end() - 1;
  }
  views_.back().links.push_back(known->get());
  return S_OK;
}

HRESULT VekDebugTimestamp::AddLinkIdentifierInfo(const VekUnicodeString& text) {
  if (!linkIsOpen_) return E_FAIL;
  links_.back()->identifier += text;
  return S_OK;
}

HRESULT VekDebugTimestamp::AddLine(std::vector<Line> Link::* list, const char* kind, const char* name,
                                   std::vector<int> stamps) {
  if (!linkIsOpen_) return E_FAIL;
  std::vector<Line>& lines = (*links_.back()).*list;
  std::string text = kind + std::to_string(lines.size() + 1) + " | " + (name ? name : "");
  lines.push_back({text, std::move(stamps)});
  return S_OK;
}

HRESULT VekDebugTimestamp::AddProductTSInfo(int first, int second, int third, int fourth, const char* name) {
  return AddLine(&Link::products, "Product ", name, {first, second, third, fourth});
}
HRESULT VekDebugTimestamp::AddRepTSInfo(int stamp, const char* reference) {
  std::string name = reference ? std::string("Ref ID is ") + reference : "No Ref ID";
  return AddLine(&Link::representations, "Rep ", name.c_str(), {stamp});
}
HRESULT VekDebugTimestamp::AddFeatureTSInfo(int first, int second, const char* name) {
  return AddLine(&Link::features, "Feature ", name, {first, second});
}
HRESULT VekDebugTimestamp::AddPathOfInstancesTSInfo(int stamp, const char* path) {
  return AddLine(&Link::paths, "Path ", path, {stamp});
}

HRESULT VekDebugTimestamp::EndLinkTSRecord(int cumulated) {
  if (!linkIsOpen_) return E_FAIL;
  linkIsOpen_ = false;
  Link& link = *links_.back();
  unsigned total = 0;  // stamps are added up and wrap around as the computation does it
  for (auto* lines : {&link.products, &link.representations, &link.features, &link.paths})
    for (const Line& line : *lines)
      for (int stamp : line.stamps) total += static_cast<unsigned>(stamp);
  link.cumulated = link.total = cumulated;
  if (total != static_cast<unsigned>(cumulated))
    for (auto* lines : {&link.products, &link.representations, &link.features, &link.paths}) lines->clear();
  return S_OK;
}

HRESULT VekDebugTimestamp::EndViewTSRecord(int cumulated) {
  if (viewIsOpen_) views_.back().cumulated = cumulated;
  viewIsOpen_ = linkIsOpen_ = false;
  return S_OK;
}
