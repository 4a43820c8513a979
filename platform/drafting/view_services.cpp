/*
 * Answers whether drawing views are up to date, and implements dittos, which are placed instances
 * of one sketch inside another. Status runs upward: a view is judged by its links and then by its
 * generated feature, a sheet adds up its views, and a drawing adds up its sheets. A ditto keeps
 * its source and matrix as attributes of the feature, so the extensions that move, copy and draw
 * it share their state through those attributes. Small helpers for make-ups, settings and a batch
 * update process complete the set.
 */
#include "platform/drafting/view_services.h"

#include "platform/drafting/drawing_model.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/runtime/system.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketch.h"

VEK_EXTENSION(VekDrwCont, VekStandalone, "VekDrwCont")
VEK_CREATES(VekDrwCont)

// ---- Make-ups ----

static constexpr char kAlgorithm[] = "PositioningAlgorithm";

HRESULT VekDftGenerativeModelToolbox::SetDrwAlgoPosOnMakeUp(VekBaseUnknown* makeUp, int algorithm) {
  return VekFields(makeUp).SetInteger(kAlgorithm, algorithm);
}
// S_FALSE also passes SUCCEEDED, so a caller who must tell a stored 0 from a value never set has
// to compare the result with S_OK.
HRESULT VekDftGenerativeModelToolbox::GetDrwAlgoPosOnMakeUp(VekBaseUnknown* makeUp, int& algorithm) {
  VekFields fields(makeUp);
  algorithm = fields.GetInteger(kAlgorithm);
  return fields.IsSet(kAlgorithm) ? S_OK : S_FALSE;
}

// The make-up must not be null, since it is used unchecked. The reference comes first in the list
// when there is one; a make-up without one is no error and yields just the features that point at
// it.
VekListValVekBaseUnknown_var VekListLinkedByPosition(const VekIDftViewMakeUp_var& makeUp) {
  VekListValVekBaseUnknown_var linked;
  VekIDftViewMakeUp_var reference;
  if (SUCCEEDED(makeUp->GetPositionReference(reference.Receive(), nullptr))) linked.Append(reference);
  VekISpecAttrAccess_var(makeUp)->ListPointingObjects("", linked);
  return linked;
}

// ---- States ----

HRESULT VekDfuDSVToolbox::GetLockStatus(VekBaseUnknown* view, int& locked, int) {
  VekIDrwLock_var lock = view;
  bool answer = false;
  // On failure `locked` is left untouched, so callers must give it a value first, as
  // GetSheetUpdateStatus does.
  if (!lock || FAILED(lock->IsLocked("", answer))) return E_FAIL;
  locked = answer;
  return S_OK;
}

// A view whose links all lead nowhere cannot be judged: the first one tells why.
static int StateOfLinks(const VekISpecObject_var& generated) {
  VekISpecAttrAccess_var links = VekFields(generated).GetFeature("ViewLinks");
  VekISpecAttrKey_var key = links ? links->GetAttrKey("PositiveLinks") : VekISpecAttrKey_var();
  // Without links the count is 0 and the answer is VekDftUpToDate, which here means only that
  // nothing stops the caller from judging further.
  int count = key ? links->GetListSize(key) : 0, state = VekDftUpToDate;
  for (int i = 1; i <= count; ++i) {
    constexpr int kAsItStands = 2;
    VekIDftLinkableObject_var link;
    int status = VekDfsLinkStatus::kOther;
    // One link that resolves is enough. If link 1 lacks its component and link 2 is found, the
    // answer is VekDftUpToDate; if link 2 fails as well, the state noted for link 1 stands,
    // VekDftNo3DDataLoaded.
    if (SUCCEEDED(
            VekDfsLinksToolbox::GetExternalObject(links, key, i, kAsItStands, 0, &status, link.Receive())))
      return VekDftUpToDate;
    if (i == 1)
      state = status == VekDfsLinkStatus::kComponentMissing ? VekDftNo3DDataLoaded : VekDft3DDataDeleted;
  }
  return state;
}

HRESULT VekDfuDSVToolbox::GetViewUpdateStatus(VekBaseUnknown* view, int& status) {
  VekIView_var drawn = view;
  if (!drawn) return E_FAIL;
  status = VekDftUpToDate;
  VekISpecObject_var generated = VekFields(drawn).GetFeature("HlrViewattr");
  // A view with no generated feature, or of a kind other than 0, has nothing to recompute and
  // counts as up to date, with S_OK.
  if (!generated || drawn->GetViewKind() != 0) return S_OK;
  status = StateOfLinks(generated);
  // Missing or deleted 3D data takes precedence: the feature is asked whether it is up to date
  // only when its links gave no reason to stop.
  if (status != VekDftUpToDate) return S_OK;
  // The view remembers what it answers: it is to look anew, and so is whoever asks it next.
  VekIHlrView_var feature = generated;
  if (feature) feature->InitStatusCache();
  if (!generated->IsUpToDate()) status = VekDftNotUpToDate;
  if (feature) feature->ReleaseStatusCache();
  return S_OK;
}

HRESULT VekDfuDSVToolbox::GetSheetUpdateStatus(VekBaseUnknown* object, int& kind, int& views,
                                               int& notUpToDate, int& locked, int& deleted, int& notLoaded) {
  VekISheet_var sheet = object;
  // Set before the check of the sheet, so that a failed call still leaves kind 2 and zero counts.
  // GetDrawingUpdateStatus relies on this.
  kind = 2;
  views = notUpToDate = locked = deleted = notLoaded = 0;
  if (!sheet) return E_FAIL;
  for (const VekIView_var view : sheet->GetViews()) {
    int status = VekDftUpToDate, lock = 0;
    if (view->GetViewKind() != 0) continue;
    // Both results are ignored on purpose of the presets above: a view that cannot answer counts
    // as up to date and unlocked, yet is still included in `views`.
    GetViewUpdateStatus(view, status);
    GetLockStatus(view, lock);
    ++views;
    locked += lock;
    // Each comparison adds 0 or 1, and a view falls under at most one of these three states,
    // though it may be locked too. Two views, one locked and out of date, the other with deleted
    // data, give views 2, locked 1, notUpToDate 1, deleted 1.
    notUpToDate += status == VekDftNotUpToDate;
    deleted += status == VekDft3DDataDeleted;
    notLoaded += status == VekDftNo3DDataLoaded;
  }
  kind = views ? 0 : 1;
  return S_OK;
}

HRESULT VekDfuDSVToolbox::GetDrawingUpdateStatus(VekBaseUnknown* object, int& views, int& locked,
                                                 int& deleted, int& notLoaded, int& notUpToDate) {
  VekIDrawing_var drawing = object;
  views = locked = deleted = notLoaded = notUpToDate = 0;
  if (!drawing) return E_FAIL;
  for (const VekISpecObject_var& sheet : drawing->GetSheets()) {
    int kind, counts[5];
    // The counts need no initial values because the callee zeroes them even when it fails. Its
    // order differs from this method's parameters: counts[1] is notUpToDate, which comes last
    // here.
    GetSheetUpdateStatus(sheet, kind, counts[0], counts[1], counts[2], counts[3], counts[4]);
    views += counts[0];
    notUpToDate += counts[1];
    locked += counts[2];
    deleted += counts[3];
    notLoaded += counts[4];
  }
  return S_OK;
}

// ---- Features ----

int VekDftCleanToolbox::GetNbFeaturePointingElements(VekBaseUnknown* feature) {
  // Test for -1 before using the result as a number: 0 means that the question was answered and
  // nothing points here.
  VekISpecAttrAccess_var access = feature;
  VekListValVekBaseUnknown_var pointing;
  return access && SUCCEEDED(access->ListPointingObjects(VekBaseUnknown::ClassName(), pointing))
             ? pointing.Size()
             : -1;
}

static constexpr char kRenderingStyle[] = "Drw_RenderingStyle";
int VekDftLoadToolbox::DrwReadRenderingStyleFromSettings() {
  // The 0 is what callers get if reading the setting leaves the variable alone.
  int style = 0;
  VekSettingRepository::GetRepository("DraftingOptions")->ReadSetting(kRenderingStyle, &style);
  return style;
}
void VekDftLoadToolbox::DrwWriteRenderingStyleToSettings(int style) {
  VekSettingRepository::GetRepository("DraftingOptions")->WriteSetting(kRenderingStyle, style);
}

// One flag for the whole process, not a counter: after two calls of Activate a single Deactivate
// switches it off.
static bool theLightWeightMode = false;
bool VekDfsDetailServices::IsActive() {
  return theLightWeightMode;
}
void VekDfsDetailServices::Activate() {
  theLightWeightMode = true;
}
void VekDfsDetailServices::Deactivate() {
  theLightWeightMode = false;
}

// ---- Instances of sketches ----

namespace {
constexpr char kDitto[] = "DrwDitto";
constexpr char kDittoSource[] = "Source";
constexpr char kCopy[] = "Copy";  // of a source in another document
constexpr char kMatrix[] = "Matrix";
}  // namespace

// A ditto refers to its source either by a link (Source) or by a copy that it holds as a component
// (Copy). SourceOf hides the difference from the rest of the code.
VEK_FEATURE_TYPES(dittos, {.name = kDitto,
                           .attributes = {{.name = kDittoSource, .kind = VekFeatureAttribute},
                                          {.name = kCopy, .kind = VekComponentAttribute},
                                          {.name = kMatrix, .kind = VekRealAttribute, .list = true}}})

// What a link out of the document leads to is gone when the drawing is opened again.
static void KeepSource(const VekISpecObject_var& ditto, const VekISpecObject_var& source) {
  const VekIContainer_var container = ditto->GetFeatContainer();
  // A plain link will do when both features share a container, or when the ditto's container is a
  // clip source. Otherwise the source is copied into the ditto's container.
  if (source->GetFeatContainer() == container || VekSpecIsClipSource(container)) {
    VekFields(ditto).SetLink(kDittoSource, source);
    return;
  }
  const VekISpecObject_var copy = InstanciateForCopy(source, "", container, VekISpecObject::ClassName());
  // The outward link is cleared so that the copy is the one source left. The branch above does not
  // clear Copy, so this function is meant for dittos that have no source yet, which both callers
  // see to.
  VekFields(ditto).SetLink(kDittoSource, nullptr);
  ditto->GetAttribute(kCopy)->SetSpecObject(copy);
}

// The copy wins over the link; the result is null when the ditto has neither.
static VekISpecObject_var SourceOf(VekBaseUnknown* ditto) {
  const VekFields fields(ditto);
  const VekISpecObject_var copy = fields.GetFeature(kCopy);
  return copy ? copy : fields.GetFeature(kDittoSource);
}

class VekEDitto : public VekI2DDitto, public VekIMove2D, public VekIMovePoints2D, public VekIFeatureCopied {
  VEK_COMPONENT(VekEDitto)
 public:
  HRESULT GetMatrix(double& c0, double& c1, double& c2, double& c3, double& x, double& y) override {
    VekRawColldouble m = VekFields(GetImpl(0)).GetDoubles(kMatrix);
    // The list is indexed from 1. With fewer than six values the ditto counts as unmoved: first
    // axis (1, 0), second axis (0, 1), origin (0, 0).
    if (m.Size() < 6) m = {1, 0, 0, 1, 0, 0};
    c0 = m[1];
    c1 = m[2];
    c2 = m[3];
    c3 = m[4];
    x = m[5];
    y = m[6];
    return S_OK;
  }
  HRESULT SetMatrix(double c0, double c1, double c2, double c3, double x, double y) override {
    HRESULT rc = VekFields(GetImpl(0)).SetDoubles(kMatrix, {c0, c1, c2, c3, x, y});
    // Announces the change so that the display can follow. Move and MovePoints store their results
    // through SetMatrix and so need no event of their own.
    VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
    return rc;
  }
  VekBaseUnknown_var GetBaseObject() override { return SourceOf(GetImpl(0)); }
  // A link that would lead out of the document was not copied.
  void CopyFrom(VekISpecObject* original, VekBaseUnknown_Associations&) override {
    // Acts only if the new ditto came out with neither copy nor link; KeepSource then chooses
    // between them anew for the container the ditto is now in.
    if (const VekISpecObject_var source = SourceOf(original); source && !SourceOf(GetImpl(0)))
      KeepSource(GetImpl(0), source);
  }
  HRESULT Move(const VekMathTransformation2D& transformation) override {
    double c0, c1, c2, c3, x, y;
    GetMatrix(c0, c1, c2, c3, x, y);
    // The axes are transformed as vectors and the origin as a point, so a shift affects the origin
    // alone. A quarter turn counterclockwise followed by a shift of (10, 0) takes an unmoved ditto
    // to axes (0, 1) and (-1, 0) with origin (10, 0).
    VekMathVector2D first = transformation * VekMathVector2D(c0, c1);
    VekMathVector2D second = transformation * VekMathVector2D(c2, c3);
    VekMathPoint2D origin = transformation * VekMathPoint2D(x, y);
    return SetMatrix(first.GetX(), first.GetY(), second.GetX(), second.GetY(), origin.GetX(), origin.GetY());
  }
  HRESULT MovePoints(const VekPointMotion& move) override {
    double c0, c1, c2, c3, x, y;
    GetMatrix(c0, c1, c2, c3, x, y);
    // Only the origin follows the motion; the axes stay, so the instance is neither turned nor
    // stretched. If the motion adds (2, 0), an origin of (5, 5) becomes (7, 5).
    const VekMathPoint2D origin = move({x, y});
    return SetMatrix(c0, c1, c2, c3, origin.GetX(), origin.GetY());
  }
};
VEK_EXTENSION(VekEDitto, VekCodeExtension, kDitto)
VEK_ANSWERS(VekEDitto, VekI2DDitto)
VEK_ANSWERS(VekEDitto, VekIMove2D)
VEK_ANSWERS(VekEDitto, VekIMovePoints2D)
VEK_ANSWERS(VekEDitto, VekIFeatureCopied)

// Its elements look as in their sketch, until somebody wants them otherwise.
class VekDittoProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekDittoProperties, VekExtIVisProperties)
 protected:
  // Refuses a standard value for the three looks that ForceLooks could impose on the elements;
  // other properties get their usual default.
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override {
    const bool isOfElements = propertyType == VekPropertyColor || propertyType == VekPropertyLineType ||
                              propertyType == VekPropertyWidth;
    return isOfElements ? E_FAIL
                        : VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
  }
};
VEK_EXTENSION(VekDittoProperties, VekDataExtension, kDitto)
VEK_ANSWERS(VekDittoProperties, VekIVisProperties)

static void ForceLooks(Vek2DBagRep& bag, VekIVisProperties& ditto) {
  VekVisPropertiesValues looks;
  for (int geomType : {VekGeomDittos, VekGeomLines})  // the last one wins
    ditto.GetPropertiesAtt(looks, VekPropertyAll, geomType);
  VekGraphicAttributeSet forced = bag.GetGraphicAttributeSet();
  // `mode` gathers one bit for each look that was really obtained. What stays unset is not
  // imposed, and with mode 0 nothing is.
  unsigned mode = 0, red = 0, green = 0, blue = 0, value = 0;
  if (SUCCEEDED(looks.GetColor(red, green, blue))) {
    forced.SetColor(red, green, blue);
    mode |= VekInheritColor;
  }
  if (SUCCEEDED(looks.GetLineType(value))) {
    forced.SetLineType(value);
    mode |= VekInheritLineType;
  }
  if (SUCCEEDED(looks.GetWidth(value))) {
    forced.SetThickness(value);
    mode |= VekInheritThickness;
  }
  bag.SetGraphicAttributeSet(forced);
  bag.SetInheritanceMode(mode);
}

class VekDittoShape : public VekExtElementVisu {
  VEK_COMPONENT(VekDittoShape, VekExtElementVisu)
 public:
  VekRep* BuildRep() override {
    double c0, c1, c2, c3, x, y;
    VekI2DDitto_var ditto = GetImpl(0);
    ditto->GetMatrix(c0, c1, c2, c3, x, y);
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    // Each instance has representations of its own: a shared one would be lost with the first.
    for (const VekISpecObject_var& element : VekFields(ditto->GetBaseObject()).GetFeatures(kViewElements))
      if (VekI2DGeoVisu_var shape = element) bag->AddChild(shape->BuildRep());
    // The pairs are the images of the two axes, then the origin. With axes (0, 1) and (-1, 0) and
    // origin (10, 0), the source point (2, 3) appears at (7, 2).
    const float first[] = {float(c0), float(c1)}, second[] = {float(c2), float(c3)},
                origin[] = {float(x), float(y)};
    Vek3x3Matrix matrix;
    matrix.SetComponents(first, second, origin);
    bag->SetMatrix(matrix);
    if (VekIVisProperties_var looks = ditto) ForceLooks(*bag, *looks);
    VekShowObject(*bag, ditto);
    return bag;
  }

 protected:
  // What is drawn depends on the ditto and on its source, so both enter the stamp.
  int GetStamp() override { return MixStamps({GetImpl(0), SourceOf(GetImpl(0))}); }
};
VEK_EXTENSION(VekDittoShape, VekDataExtension, kDitto)
VEK_ANSWERS(VekDittoShape, VekI2DGeoVisu)

static bool Shows(const VekISpecObject_var& sketch, const VekISpecObject_var& other) {
  // Searches the sketch and, through its dittos, whatever they show at any depth. It ends only as
  // long as the existing dittos form no cycle.
  if (sketch == other) return true;
  for (const VekISpecObject_var& element : VekFields(sketch).GetFeatures(kViewElements))
    if (VekI2DDitto_var ditto = element; ditto && Shows(ditto->GetBaseObject(), other)) return true;
  return false;
}

HRESULT VekDfsDittoServices::CreateDitto(VekISketch* target, VekISketch* source, VekI2DDitto** ditto) {
  VekISpecObject_var from = source, into = target;
  // If A already holds a ditto of B, putting A into B is refused: the search from A reaches B. A
  // sketch placed in itself is refused by the first comparison.
  if (Shows(from, into)) return E_INVALIDARG;  // it would show itself for ever
  VekISpecObject_var made = from && into ? VekAddViewElement(into, kDitto) : VekISpecObject_var();
  if (!made) return E_FAIL;
  // The ditto must already be in the target, because KeepSource compares its container with that
  // of the source. No matrix is written here.
  KeepSource(made, from);
  return VekI2DDitto_var(made).GiveTo(ditto);
}

// ---- Updates ----

class VekDrwUpdateProcess : public VekIDrwUpdateProcess {
  VEK_COMPONENT(VekDrwUpdateProcess)
 public:
  HRESULT Init(const VekListValVekISpecObject_var& features, const VekUnicodeString& option, int,
               const VekUnicodeString&) override {
    // Init must precede Run: without it the list is empty and Run does nothing. A second Init
    // replaces both the list and the option.
    features_ = features;
    forced_ = option == "Force";
    return S_OK;
  }
  HRESULT Run() override {
    for (const VekISpecObject_var& feature : features_) {
      // Marking the feature as out of date first makes the update happen even if nothing has
      // changed.
      if (forced_) feature->SetUpToDate(false);
      // Features are updated in the order of the list, and the outcome of one does not stop the
      // next; Run answers S_OK in any case.
      feature->Update();
    }
    return S_OK;
  }

 private:
  VekListValVekISpecObject_var features_;
  bool forced_ = false;
};
VEK_EXTENSION(VekDrwUpdateProcess, VekStandalone)
VEK_ANSWERS(VekDrwUpdateProcess, VekIDrwUpdateProcess)

HRESULT VekCreateVekIDrwUpdateProcess(VekIDrwUpdateProcess** process) {
  return VekIDrwUpdateProcess_var(new VekDrwUpdateProcess).GiveTo(process);
}
