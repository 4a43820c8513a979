/*
 * Builds representations of objects, ties them to their objects and keeps them up to date. An
 * extension builds its representation at the first GetRep and holds it; from then on events go
 * through ModifyRep, which either sets a mode or calls Renew to put a new one in its place.
 * Features also compare a stamp and a scale at each GetRep, as they change without events. All
 * replacement ends in Keep, which decides whether the former representation is destroyed. The
 * services below add such representations to groups, and make recoloured ones.
 */
#include "platform/visualisation/objects.h"

#include "platform/features/feature.h"

VEK_EXTENSION(VekExtIVisu, VekDataExtension)
VEK_EXTENSION(VekExtFeatureVisu, VekDataExtension)
VEK_EXTENSION(VekDftPrintGeoVisuAdapter, VekDataExtension)

// ---- The representation of an object ----

void VekShowObject(VekRep& rep, VekBaseUnknown* object) {
  if (!object) return;
  // A representation that already names an object keeps it.
  if (!rep.GetModelObject()) rep.SetNewId(VekModelIdentificator(object));
  VekIVisProperties_var properties = object;
  if (!properties) return;
  int hidden = 0;
  VekDftVisPropertiesToolbox::GetShowMode(object, hidden);
  if (hidden) rep.SetShowMode(1);
  // Groups know best how their parts look.
  if (rep.GetChildren().Size() || rep.IsAKindOf("Vek2DBagRep") || rep.IsAKindOf("Vek3DBagRep")) return;
  VekGraphicAttributeSet attributes = rep.GetGraphicAttributeSet();
  const bool isPoint = rep.IsAKindOf("Vek2DPointRep");
  // Points look first for the looks of points, all others for those of lines; the other type is
  // only the fallback. The first that is defined and can be read wins, the two are not mixed.
  for (int geomType : {isPoint ? VekGeomPoints : VekGeomLines, isPoint ? VekGeomLines : VekGeomPoints})
    if (SUCCEEDED(properties->IsGeomTypeDefined(geomType)) &&
        SUCCEEDED(properties->GetGraphicAttributSet(attributes, geomType))) {
      rep.SetGraphicAttributeSet(attributes);
      return;
    }
}

VekExtIVisu::~VekExtIVisu() {
  Keep(nullptr);
}

// The new one is held before the old one is let go, so it survives even if the old one's end would
// take it along. `rep_` changes first, too: nobody finds the old one here while it is destroyed.
void VekExtIVisu::Keep(VekRep* rep) {
  if (rep == rep_) return;
  VekRep* old = rep_;
  if (rep) rep->Hold();
  rep_ = rep;
  if (!old) return;
  old->LetGo();
  if (!old->IsHeld()) old->Destroy();
}

// Null is not remembered: an object that shows nothing is asked again by each call.
VekRep* VekExtIVisu::GetRep() {
  if (rep_) return rep_;
  VekRep* rep = BuildRep();
  if (rep) VekShowObject(*rep, GetImpl(0));
  Keep(rep);
  return rep_;
}

// Unlike Keep this does not destroy it, even when the last hold is gone.
void VekExtIVisu::UnreferenceRep() {
  if (rep_) rep_->LetGo();
  rep_ = nullptr;
}

int VekExtIVisu::ModifyRep(VekNotification& notification) {
  if (!rep_) return 1;
  VekVisPropertiesValues values;
  VekIVisProperties_var properties = GetImpl(0);
  auto* change = dynamic_cast<VekModifyVisProperties*>(&notification);
  int type = change ? change->GetPropertyType() : -1;
  if (notification.IsAKindOf("VekModifyShowAttribut") || type == VekPropertyShow) {
    int hidden = 0;
    if (SUCCEEDED(VekDftVisPropertiesToolbox::GetShowMode(GetImpl(0), hidden))) rep_->SetShowMode(hidden);
  } else if (notification.IsAKindOf("VekModifyPickAttribut") || type == VekPropertyPick) {
    int pick = 1;
    // The attribute and the mode are opposites: attribute 1 sets mode 0, and attribute 0 sets mode
    // 1.
    if (properties && SUCCEEDED(properties->GetPropertiesAtt(values, VekPropertyPick, VekGeomObject)) &&
        SUCCEEDED(values.GetPickAttr(pick)))
      rep_->SetPickMode(!pick);
  } else if (!notification.IsAKindOf("VekModifyLayerFilter") && type != VekPropertyLayer) {
    // Colour, geometry and whatever else is not told apart above. A change of layer alone builds
    // nothing.
    Renew();
  }
  return 0;
}

// Needs an existing representation: ModifyRep and VekExtFeatureVisu::GetRep check that before.
// ReplaceBy must come before Keep, which may destroy the old one while groups still contain it.
void VekExtIVisu::Renew() {
  VekRep* rep = BuildRep();
  if (rep == rep_) return;
  if (!rep) rep = Vek2DCustomRep::CreateRep();  // an empty one keeps the place for later
  VekShowObject(*rep, GetImpl(0));
  rep_->ReplaceBy(*rep);
  Keep(rep);
}

HRESULT VekExtIVisu::BuildRepPath(VekPathElement&, VekRepPath& reps) {
  reps.AddRep(rep_);
  return S_OK;
}

HRESULT VekExtIVisu::BuildHighlightLook(VekPathElement&, VekRepPath& reps) {
  reps.AddRep(rep_);
  return S_OK;
}

HRESULT VekExtIVisu::DecodeGraphic(VekPickPath&, VekPathElement& path) {
  path.AddChildElement(GetImpl(0));
  return S_OK;
}

// ---- Features ----

int VekExtFeatureVisu::GetStamp() {
  // A list of one feature: 0 * kSpread + stamp is just its update stamp, or 0 without a feature.
  return MixStamps({GetImpl(0)});
}

// Unsigned, so that overflow wraps instead of being undefined. The order counts: stamps 1 and 2
// give 0x9E3779B3, 2 and 1 give 0x3C6EF363.
int VekExtFeatureVisu::MixStamps(int first, int second) {
  constexpr unsigned kSpread = 0x9E3779B1;
  return static_cast<int>(first * kSpread + second);
}
int VekExtFeatureVisu::MixStamps(const VekListValVekISpecObject_var& features) {
  int mixed = 0;
  for (const VekISpecObject_var& feature : features)
    mixed = MixStamps(mixed, feature ? feature->GetUpdateStamp() : 0);
  return mixed;
}

// Without a representation the stamp is taken before the base builds one, so a change during the
// build is noticed at the next call.
VekRep* VekExtFeatureVisu::GetRep() {
  if (!VekExtIVisu::GiveRep())
    Remember();
  else if (stamp_ != GetStamp() || scale_ != GetScale())
    Renew();
  return VekExtIVisu::GetRep();
}

// Events renew it, too.
void VekExtFeatureVisu::Renew() {
  Remember();
  VekExtIVisu::Renew();
}
void VekExtFeatureVisu::Remember() {
  stamp_ = GetStamp();
  scale_ = GetScale();
}

// ---- Print ----

VekRep* VekDftPrintGeoVisuAdapter::BuildRep() {
  // Once the object is printable, its answer counts even when it is null; the screen is not asked
  // then.
  if (VekIDrwPrintable_var printable = GetImpl(0)) return printable->BuildPrintRep();
  VekI2DGeoVisu_var visualisation = GetImpl(0);
  return visualisation ? visualisation->BuildRep() : nullptr;
}

// What was printed before may be out of date.
VekRep* VekDftPrintGeoVisuAdapter::GetRep() {
  // With nothing kept, the base has to build. What an earlier call returned may be destroyed by
  // this, unless somebody else holds it.
  Keep(nullptr);
  return VekExtIVisu::GetRep();
}

// ---- Services ----

HRESULT VekDftVisuToolbox::RetrieveAndAddRep(Vek2DBagRep* bag, VekBaseUnknown* object, int mode, int,
                                             const IID& visualisation, void*) {
  constexpr int kPrint = 2;
  if (!bag || !object) return E_INVALIDARG;
  VekRep* rep = nullptr;
  VekIDibPrintGeoVisu_var print = mode == kPrint ? VekIDibPrintGeoVisu_var(object) : nullptr;
  VekI2DGeoVisu_var inPlane = object;
  VekI3DGeoVisu_var inSpace = visualisation == VekI3DGeoVisu::ClassId() ? VekI3DGeoVisu_var(object) : nullptr;
  // Print goes first, then space, if asked for, then the plane. Print mode thus falls back to the
  // screen's representation.
  if (print)
    rep = print->GetRep();
  else if (inSpace)
    rep = inSpace->GetRep();
  else if (inPlane)
    rep = inPlane->GetRep();
  else
    return E_NOINTERFACE;
  bag->AddChild(rep);
  return rep ? S_OK : S_FALSE;
}

void VekDftVisuToolbox::EmptyRepAndDestroyOrphans(VekRep* rep) {
  if (rep) rep->DropChildren();
}

HRESULT VekDftVisuToolbox::GetSheetBackgroundColor(VekBaseUnknown* sheet, float rgb[3], int& noColor) {
  if (!sheet) return E_INVALIDARG;
  std::fill_n(rgb, 3, 1.0f);
  noColor = 0;
  return S_OK;
}

using FindLooks = std::function<bool(unsigned, VekVisPropertiesValues&)>;

// Takes over the matrix, so that the parts stay in place, and calls VekShowInColors for each
// child, which comes back here for nested groups. Children that are not 3D representations are
// left out.
static Vek3DBagRep* ShowPartsInColors(const Vek3DBagRep& shown, const FindLooks& find) {
  Vek3DBagRep* rep = Vek3DBagRep::CreateRep();
  if (shown.GetMatrix()) rep->SetMatrix(*shown.GetMatrix());
  for (VekRep* child : shown.GetChildren())
    if (const auto* part = dynamic_cast<Vek3DRep*>(child)) rep->AddChild(*VekShowInColors(*part, find));
  return rep;
}

Vek3DRep* VekShowInColors(const Vek3DRep& shown, const FindLooks& find) {
  if (const auto* bag = dynamic_cast<const Vek3DBagRep*>(&shown)) return ShowPartsInColors(*bag, find);
  VekSurfacicRep* rep = VekSurfacicRep::CreateRep();
  rep->SetGraphicAttributeSet(shown.GetGraphicAttributeSet());
  const auto* leaf = dynamic_cast<const Vek3DLeafRep*>(&shown);
  for (int i = 0; leaf && i < leaf->GetSize(); ++i) {
    Vek3DBoundingGP* primitive = leaf->GetGP(i);
    // Starts with the primitive's own attributes. Edges, and faces for which no colour is found,
    // go on with these unchanged.
    VekGraphicAttributeSet looks;
    VekVisPropertiesValues values;
    unsigned red = 0, green = 0, blue = 0, opacity = 255;
    leaf->GetAttribut(i, looks);
    if (auto* face = dynamic_cast<Vek3DFaceGP*>(primitive);
        face && find(face->GetTag(), values) && SUCCEEDED(values.GetColor(red, green, blue))) {
      values.GetOpacity(opacity);
      looks.SetColor(red, green, blue, opacity);
    }
    rep->AddGP(primitive, looks);
  }
  return rep;
}
