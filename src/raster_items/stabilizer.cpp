#include "raster_items/stabilizer.h"

#include <cmath>
#include <cstdlib>
#include <unordered_set>

#include "early_items/copied_element.h"
#include "interfaces/view_feature.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/sheets.h"
#include "platform/features/feature.h"
#include "platform/math/transformations.h"
#include "raster_items/gen_rep.h"
#include "raster_items/raster_item.h"
#include "visualisation/hrv_toolbox.h"

VEK_EXTENSION(VekEarlyHRVStabilizerExt, VekDataExtension, "VekEarlyHRVStabilizer")
VEK_ANSWERS(VekEarlyHRVStabilizerExt, VekIDftHRVStabilizer)
VEK_ANSWERS(VekEarlyHRVStabilizerExt, VekIDftGenResetData)

namespace {

// Fields of the data block.
enum IntegerField { kBodyTag = 1, kCut = 2 };
enum ObjectField { kPlacement = 1, kSecondPlacement = 2, kProduct = 3, kSectionData = 5 };
constexpr int kInstanceName = 1;  // text
constexpr int kGenRep = 1;        // owned object

}  // namespace

VekEarlyHRVStabilizerExt::~VekEarlyHRVStabilizerExt() {
  Take(nullptr);
}

// ---- What it comes from ----

HRESULT VekEarlyHRVStabilizerExt::SetRepInstance(VekIDftLinkableObject* instance) {
  const VekIEarlySpec_var early = Early();
  if (!instance) return E_INVALIDARG;
  if (!early) return E_FAIL;
  early->OpenModification();
  if (VekIHlrViewLists_var view = early->GetOwner()) {
    early->SetObject(view->AddProduct(instance), kProduct);
  } else {
    const VekISpecAttrAccess_var access = GetImpl(0);
    VekDfsLinksToolbox::SetExternalObject(instance, access, access->GetAttrKey("Product"));
  }
  instance_ = instance;
  const VekINavigateObject_var named = instance;
  const std::unique_ptr<VekListValVekUnicodeString> names(named ? named->GetIdentificators() : nullptr);
  if (names && names->Size()) early->SetString((*names)[1], kInstanceName);
  early->CloseModification();
  return S_OK;
}

HRESULT VekEarlyHRVStabilizerExt::GetRepInstance(VekIDftLinkableObject** instance) {
  if (!instance) return E_INVALIDARG;
  *instance = nullptr;
  const VekISpecAttrAccess_var access = GetImpl(0);
  if (!instance_ && access) {
    VekIDftGenExternalLink_var link = access->GetSpecObject(access->GetAttrKey("ProductPtr"));
    if (link && !link->IsNull())
      link->GetProductLink(instance_.Receive());
    else
      VekDfsLinksToolbox::GetExternalObject(access, access->GetAttrKey("Product"), 0, 3, 0, nullptr,
                                            instance_.Receive());
  }
  return instance_ ? instance_.GiveTo(instance) : E_FAIL;
}

HRESULT VekEarlyHRVStabilizerExt::ResetData() {
  instance_ = nullptr;
  return S_OK;
}

HRESULT VekEarlyHRVStabilizerExt::SetBodyTag(int tag) {
  if (!Early()) return E_FAIL;
  Early()->SetInteger(tag, kBodyTag);
  return S_OK;
}
HRESULT VekEarlyHRVStabilizerExt::GetBodyTag(int* tag) {
  if (!tag) return E_INVALIDARG;
  *tag = Early() ? Early()->GetInteger(kBodyTag) : 0;
  return S_OK;
}

HRESULT VekEarlyHRVStabilizerExt::Place(VekMathTransformation* transformation, int field) {
  if (!transformation) return E_INVALIDARG;
  const VekIEarlySpec_var early = Early();
  const VekIHlrView_var view = early ? early->GetOwner() : VekISpecObject_var();
  if (!view) return E_FAIL;
  early->SetObject(view->AddTransfo(*transformation), field);
  return S_OK;
}
HRESULT VekEarlyHRVStabilizerExt::ReadPlacement(int field, VekMathTransformation* transformation) {
  if (!transformation) return E_INVALIDARG;
  const VekIDftGenPersistentTransfo_var kept = Early() ? Early()->GetObject(field) : VekISpecObject_var();
  return kept && !kept->IsNull() ? kept->GetTransfo(transformation) : E_FAIL;
}
HRESULT VekEarlyHRVStabilizerExt::SetTransformation(VekMathTransformation* transformation) {
  return Place(transformation, kPlacement);
}
HRESULT VekEarlyHRVStabilizerExt::SetSecondTransformation(VekMathTransformation* transformation) {
  return Place(transformation, kSecondPlacement);
}
HRESULT VekEarlyHRVStabilizerExt::GetTransformation(VekMathTransformation* transformation) {
  return ReadPlacement(kPlacement, transformation);
}
HRESULT VekEarlyHRVStabilizerExt::GetSecondTransformation(VekMathTransformation* transformation) {
  return ReadPlacement(kSecondPlacement, transformation);
}

HRESULT VekEarlyHRVStabilizerExt::SetSectionData(VekBaseUnknown* sectionData, int cut) {
  if (!sectionData) return E_INVALIDARG;
  if (!Early()) return E_FAIL;
  Early()->SetObject(sectionData, kSectionData);
  Early()->SetInteger(cut, kCut);
  return S_OK;
}
HRESULT VekEarlyHRVStabilizerExt::GetSectionData(VekBaseUnknown** sectionData, int* cut) {
  if (!sectionData) return E_INVALIDARG;
  *sectionData = nullptr;
  const VekISpecObject_var data = Early() ? Early()->GetObject(kSectionData) : VekISpecObject_var();
  if (!data) return E_FAIL;
  if (cut) *cut = Early()->GetInteger(kCut);
  return VekBaseUnknown_var(data).GiveTo(sectionData);
}

// ---- Primitives ----

HRESULT VekEarlyHRVStabilizerExt::AddPrimitive(VekGraphicPrimitive* primitive,
                                               const VekGraphicAttributeSet& attributes) {
  if (!primitive) return E_INVALIDARG;
  const VekGraphicPrimitive_var given = primitive;
  VekGraphicPrimitive* form = primitive;
  if (!GetRep()) Take(new VekDrw2DCustomRep);  // also for no line at all: only damaged results have none
  if (attributes.GetLineType() == 0 && FAILED(VekDrwHRVToolbox::CreateZigZagGP(primitive, &form, GetImpl(0))))
    return S_OK;
  rep_->AddGP(form, attributes);
  return S_OK;
}
HRESULT VekEarlyHRVStabilizerExt::RemovePrimitiveAt(int index) {
  VekGraphicPrimitive* primitive = GetPrimitive(index);
  return primitive ? RemovePrimitive(primitive) : E_FAIL;
}
HRESULT VekEarlyHRVStabilizerExt::RemovePrimitive(VekGraphicPrimitive* primitive) {
  if (!primitive) return E_INVALIDARG;
  if (!GetRep()) return E_FAIL;
  rep_->RemoveGP(primitive);
  return S_OK;
}
VekGraphicPrimitive* VekEarlyHRVStabilizerExt::GetPrimitive(int index) {
  return GetRep() ? rep_->GetGP(index) : nullptr;
}
HRESULT VekEarlyHRVStabilizerExt::GetPrimitiveAttributes(int index, VekGraphicAttributeSet* attributes) {
  if (!attributes) return E_INVALIDARG;
  if (!GetRep()) return E_FAIL;
  rep_->GetAttribut(index, *attributes);
  return S_OK;
}
HRESULT VekEarlyHRVStabilizerExt::GetNbPrimitives(int* count) {
  if (!count) return E_INVALIDARG;
  *count = GetRep() ? rep_->GetSize() : 0;
  return rep_ ? S_OK : E_FAIL;
}

// An arc of an ellipse counts as the rectangle around the whole of it.
static Vek2DBoundingBox GetBoxOf(const VekGraphicPrimitive& primitive) {
  auto* ellipse = dynamic_cast<const Vek2DArcEllipseGP*>(&primitive);
  if (!ellipse) return primitive.GetBox();
  const float major = std::max(ellipse->GetFirstRadius(), ellipse->GetSecondRadius());
  const float minor = std::min(ellipse->GetFirstRadius(), ellipse->GetSecondRadius());
  const float cosine = std::cos(ellipse->GetAxisAngle()), sine = std::sin(ellipse->GetAxisAngle());
  float center[2];
  ellipse->GetCenter(center);
  Vek2DBoundingBox box;
  for (float a : {-major, major})
    for (float b : {-minor, minor})
      box.AddPoint(center[0] + a * cosine + b * sine, center[1] + a * sine - b * cosine);
  return box;
}

// The kinks of a zig-zag stand beside what is shown, as they do in exact views.
HRESULT VekEarlyHRVStabilizerExt::ComputeBox(Vek2DBoundingBox* box) {
  if (!box) return E_INVALIDARG;
  box->SetEmpty();
  if (!GetRep() || !rep_->GetSize()) return E_FAIL;
  for (int i = 0; i < rep_->GetSize(); ++i) {
    VekGraphicAttributeSet attributes;
    rep_->GetAttribut(i, attributes);
    VekGraphicPrimitive* plain = rep_->GetGP(i);
    if (attributes.GetLineType() == 0) VekDrwHRVToolbox::CreateUnZigZagGP(plain, &plain);
    box->Add(GetBoxOf(*VekGraphicPrimitive_var(plain)));
  }
  return S_OK;
}

VekListValVekIDrawItem_var VekEarlyHRVStabilizerExt::GetDrawItems() {
  VekListValVekIDrawItem_var items;
  for (int i = 0; GetRep() && i < rep_->GetSize(); ++i)
    if (VekGraphicPrimitive* primitive = rep_->GetGP(i); !dynamic_cast<Vek2DMarkerGP*>(primitive))
      if (VekIDrawItem_var item = MakeRasterItem(primitive, i, this)) items.Append(item);
  return items;
}

VekListValVekIDrawItem_var VekEarlyHRVStabilizerExt::GetDrawItemsOfTag(int tag) {
  VekListValVekIDrawItem_var items;
  if (GetRep())
    for (const VekGraphicPrimitive_var& line : rep_->GetLinesOfTag(tag))
      if (VekIDrawItem_var item = MakeRasterItem(line, 0, this)) items.Append(item);
  return items;
}

// ---- Their representation ----

// Holds it, in the place of the one before.
void VekEarlyHRVStabilizerExt::Take(VekDrw2DCustomRep* rep) {
  if (rep) rep->Hold();
  if (rep && rep_) rep_->ReplaceBy(*rep);
  if (rep_) {
    rep_->LetGo();
    rep_->Destroy();
  }
  rep_ = rep;
}

// What has no place, or lies where no model reaches, would spoil the extent of the whole view.
static bool HasPlace(const VekGraphicPrimitive& primitive) {
  constexpr float kFarthest = 1e9;
  const Vek2DBoundingBox box = primitive.GetBox();
  float low[2], high[2];
  box.GetCorners(low, high);
  for (int i = 0; i < 2; ++i)
    if (!box.IsEmpty() && !(low[i] > -kFarthest && high[i] < kFarthest)) return false;
  auto* line = dynamic_cast<const Vek2DLineGP*>(&primitive);
  const float* xy = nullptr;
  int count = 0;
  if (line) line->GetPoints(xy, count);
  return std::all_of(xy, xy + 2 * count, [](float value) { return std::isfinite(value); });
}

namespace {

// The lines of an earlier state. Whoever holds one goes on to meet it after an undo.
class EarlierLines {
 public:
  explicit EarlierLines(VekDrw2DCustomRep* rep) : rep_(rep) {}
  // The line that looked the same, or the given one.
  VekGraphicPrimitive* Find(VekGraphicPrimitive* primitive) {
    auto* line = dynamic_cast<Vek2DLineGP*>(primitive);
    if (!rep_ || !line) return primitive;
    for (const VekGraphicPrimitive_var& earlier : rep_->GetLinesOfTag(line->GetTag()))
      if (AreSame(dynamic_cast<Vek2DLineGP&>(*earlier), *line) && taken_.insert(earlier.Get()).second)
        return earlier;
    return primitive;
  }

 private:
  static bool AreSame(const Vek2DLineGP& a, const Vek2DLineGP& b) {
    const float *ofA = nullptr, *ofB = nullptr;
    int countA = 0, countB = 0;
    a.GetPoints(ofA, countA);
    b.GetPoints(ofB, countB);
    return a.GetLineKind() == b.GetLineKind() && std::equal(ofA, ofA + 2 * countA, ofB, ofB + 2 * countB);
  }
  VekDrw2DCustomRep* rep_;
  std::unordered_set<const VekGraphicPrimitive*> taken_;
};

}  // namespace

// What was read becomes a representation of our own kind. Null when it is none at all, as in a damaged
// drawing.
static VekDrw2DCustomRep* Adopt(VekRep* read, VekDrw2DCustomRep* before, VekBaseUnknown* holder) {
  EarlierLines earlier(before);
  auto* given = dynamic_cast<Vek2DCustomRep*>(read);
  VekDrw2DCustomRep* rep = given ? new VekDrw2DCustomRep : nullptr;
  for (int i = 0; given && i < given->GetSize(); ++i) {
    VekGraphicPrimitive_var primitive = given->GetGP(i);
    VekGraphicAttributeSet attributes;
    given->GetAttribut(i, attributes);
    // The view may have got another scale since it was stored.
    if (attributes.GetLineType() == 0) primitive = VekDrwHRVToolbox::RenewZigZag(primitive, holder);
    if (primitive && HasPlace(*primitive)) rep->AddGP(earlier.Find(primitive), attributes);
  }
  if (read) read->Destroy();
  return rep;
}

VekISpecObject_var VekEarlyHRVStabilizerExt::Stored() {
  const VekIEarlySpec_var early = Early();
  return early ? early->GetOwnedObject(kGenRep) : VekISpecObject_var();
}

Vek2DCustomRep* VekEarlyHRVStabilizerExt::GetRep() {
  const VekISpecObject_var stored = Stored();
  const int stamp = stored ? stored->GetUpdateStamp() : 0;
  if (stamp == stamp_) return rep_;
  stamp_ = stamp;
  VekRep* read = nullptr;
  if (VekIDftGenRep_var bytes = stored; !bytes || FAILED(bytes->GetGenRep(&read))) return rep_;
  auto* lines = dynamic_cast<Vek2DCustomRep*>(read);
  const int size = lines ? lines->GetSize() : 0;
  Take(Adopt(read, rep_, GetImpl(0)));
  if (rep_ && rep_->GetSize() == size) rep_->TakeChanges();  // it is as it was stored
  return rep_;
}

Vek2DBagRep* VekEarlyHRVStabilizerExt::BuildBagRep() {
  if (!GetRep()) return nullptr;
  Vek2DBagRep* group = Vek2DBagRep::CreateRep();
  VekGraphicAttributeSet attributes = group->GetGraphicAttributeSet();
  attributes.attributes &= ~0x80u;
  attributes.color = 0xFFFFFFFF;
  group->SetGraphicAttributeSet(attributes);
  group->SetInheritanceMode(VekInheritOpacity);
  group->AddChild(rep_);
  return group;
}

// With primitives of its own: lines of both results would count as one.
HRESULT VekEarlyHRVStabilizerExt::CopyRep(VekIDftHRVStabilizer* source) {
  if (!source) return E_INVALIDARG;
  GetRep();  // else what is stored would take the place of the copy
  Vek2DCustomRep* original = source->GetCustomRep();
  if (!original) {
    Take(nullptr);
    return S_OK;
  }
  char* buffer = nullptr;
  int size = 0;
  if (FAILED(VekWriteSceneGraph(original, 32, buffer, size))) return E_FAIL;
  const std::unique_ptr<char, decltype(&std::free)> bytes(buffer, std::free);
  Take(Adopt(VekReadSceneGraph(buffer, size), nullptr, GetImpl(0)));
  return S_OK;
}

// Of a view that is copied. The drawing may not have stored yet what the user changed.
class VekCCPEarlyHRVStabilizer : public VekCopiedElement {
  VEK_COMPONENT(VekCCPEarlyHRVStabilizer, VekCopiedElement)
 public:
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override {
    VekCopiedElement::Update(copies, format, landing);
    const VekIDftHRVStabilizer_var copy = GetImpl(0), source = copies.WasAssociatedTo(GetImpl(0));
    if (format && format->GetName() == "VekDrwCont") copy->CopyRep(source);
    return 1;
  }
};
VEK_EXTENSION(VekCCPEarlyHRVStabilizer, VekDataExtension, "VekEarlyHRVStabilizer")
VEK_ANSWERS(VekCCPEarlyHRVStabilizer, VekICutAndPastable)

// ---- In the drawing ----

HRESULT VekEarlyHRVStabilizerExt::CreateGenRep() {
  const VekIEarlySpec_var early = Early();
  const VekIDrwFactory_var factory = early ? VekIContainer_var(early->GetContainer()) : VekIContainer_var();
  if (!early) return E_FAIL;
  VekISpecObject_var stored;
  if (factory && SUCCEEDED(factory->CreateGenRep(VekISpecObject::ClassId(), stored.ReceiveAny())))
    early->SetOwnedObject(stored, kGenRep);
  return S_OK;
}

HRESULT VekEarlyHRVStabilizerExt::SetStoreLock(unsigned char locked) {
  isLocked_ = locked;
  return S_OK;
}

HRESULT VekEarlyHRVStabilizerExt::StoreRep() {
  constexpr int kToday = 1;
  if (!GetRep() || isLocked_) return E_INVALIDARG;
  if (const VekISpecObject_var stored = Stored()) {
    StoreRaster(stored, *rep_);
    stamp_ = stored->GetUpdateStamp();
  }
  int version = 0;
  if (VekIHlrViewLists_var view = Early()->GetOwner())
    if (FAILED(view->GetVersionStreamHpt(version)) || version != kToday) view->SetVersionStreamHpt(kToday);
  return S_OK;
}
