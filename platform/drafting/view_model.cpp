// Views, their make-ups and names.
#include <cmath>
#include <unordered_set>

#include "platform/drafting/callouts.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/leaders.h"
#include "platform/drafting/letter_room.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_letters.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/scripting.h"
#include "platform/sketch/sketch.h"
#include "platform/styles/style_services.h"
#include "platform/visualisation/objects.h"

namespace {
constexpr char kParameter[] = "DrwParameter";
constexpr char kViewName[] = "DrwViewName";
constexpr char kPositionReference[] = "PositionReference";
constexpr char kCallouts[] = "Callouts";
constexpr char kLinked[] = "LinkedObject";
}  // namespace

// ViewKind has no starting value on purpose of its reader: GetViewKind passes a default that
// depends on the state of the view. Ident is a feature of its own and not a plain string, so a
// parameter can be handed out for it.
VEK_FEATURE_TYPES(views,
                  {.name = kParameter,
                   .attributes = {{.name = "Value", .kind = VekRealAttribute},
                                  {.name = "Text", .kind = VekStringAttribute}}},
                  {.name = kViewName,
                   .attributes = {{.name = "Prefix", .kind = VekStringAttribute},
                                  {.name = "Ident", .kind = VekComponentAttribute, .made = kParameter},
                                  {.name = "Suffix", .kind = VekStringAttribute},
                                  {.name = "Formula", .kind = VekStringAttribute}}},
                  {.name = "ViewMakeUp",
                   .attributes = {{.name = "Scale", .kind = VekRealAttribute, .value = 1.0},
                                  {.name = "Angle", .kind = VekRealAttribute, .value = 0.0},
                                  {.name = kPositionReference, .kind = VekFeatureAttribute}}},
                  {.name = "View",
                   .attributes = {{.name = "ViewName", .kind = VekComponentAttribute, .made = kViewName},
                                  {.name = "ViewType", .kind = VekIntegerAttribute, .value = 0},
                                  {.name = "ViewKind", .kind = VekIntegerAttribute},
                                  {.name = "GenerativeState", .kind = VekIntegerAttribute},
                                  {.name = "Locked", .kind = VekBooleanAttribute, .value = false},
                                  {.name = kCallouts, .kind = VekComponentAttribute, .list = true},
                                  {.name = kLinked, .kind = VekExternalAttribute}}})

VEK_EXTENSION(VekEViewMakeUp, VekDataExtension, "ViewMakeUp")
VEK_ANSWERS(VekEViewMakeUp, VekIDftViewMakeUp)
VEK_ANSWERS(VekEViewMakeUp, VekIDibViewMakeUp)
VEK_ANSWERS(VekEViewMakeUp, VekIDftVMUObservable)

VEK_EXTENSION(VekEView, VekCodeExtension, "View")
VEK_ANSWERS(VekEView, VekIView)
VEK_ANSWERS(VekEView, VekIDftView)
VEK_ANSWERS(VekEView, VekIDibView)
VEK_ANSWERS(VekEView, VekIADrawingView)
VEK_ANSWERS(VekEView, VekIViewNameOwner)
VEK_ANSWERS(VekEView, VekIDrwLock)
VEK_ANSWERS(VekEView, VekIDibViewMakeUp)
VEK_ANSWERS(VekEView, VekIDrwDressUpContainer)
VEK_ANSWERS(VekEView, VekIDrwDressUpMediator)
VEK_ANSWERS(VekEView, VekIDftGenSpecsOwner)
VEK_ANSWERS(VekEView, VekIDftGenCalloutOwner)
VEK_ANSWERS(VekEView, VekIDrwEltInView)
VEK_ANSWERS(VekEView, VekIDftElementInView)

// ---- Parameters and names ----

// A number or a text that others follow.
class VekEDrwParameter : public VekICkeParm {
  VEK_COMPONENT(VekEDrwParameter)
 public:
  // Cuts off the fraction: 2.9 gives 2, and -2.9 gives -2.
  int AsInteger() override { return static_cast<int>(AsReal()); }
  double AsReal() override { return VekFields(GetImpl(0)).GetDouble("Value"); }
  // A text that has been set wins over the number, so SetValue doesn't change what such a
  // parameter shows.
  VekUnicodeString AsString() override {
    VekFields fields(GetImpl(0));
    return fields.IsSet("Text") ? fields.GetString("Text") : VekUnicodeString().BuildFromNum(AsReal());
  }
  bool AsBoolean() override { return AsReal() != 0; }
  VekBaseUnknown* AsObject() override { return nullptr; }
  double GetReal() override { return AsReal(); }
  HRESULT SetValue(double value) override { return VekFields(GetImpl(0)).SetDouble("Value", value); }
};
VEK_EXTENSION(VekEDrwParameter, VekCodeExtension, kParameter)
VEK_ANSWERS(VekEDrwParameter, VekIValue)
VEK_ANSWERS(VekEDrwParameter, VekICkeParm)

constexpr char kNameChanged[] = "VekViewNameChanged";

// Lengths that dimensions of the drawing show.
class VekEParameterFactory : public VekICkeParmFactory {
  VEK_COMPONENT(VekEParameterFactory)
 public:
  // Null if the feature cannot be made in this container. The name and the value are in place
  // before anybody gets to see the parameter.
  VekICkeParm* CreateLength(const VekUnicodeString& name, double metres) override {
    VekISpecObject_var made;
    if (FAILED(VekOsmSUHandler(kParameter).Instanciate(made, VekIContainer_var(GetImpl(0))))) return nullptr;
    made->SetDisplayName(name);
    VekFields(made).SetDouble("Value", metres);
    return VekICkeParm_var(made);  // the container holds it
  }
};
VEK_EXTENSION(VekEParameterFactory, VekCodeExtension, "VekDrwCont")
VEK_ANSWERS(VekEParameterFactory, VekICkeParmFactory)

class VekEViewName : public VekIViewName, public VekIParmEvents {
  VEK_COMPONENT(VekEViewName)
 public:
  // The same event that SetViewName and GiveLetter send from the name feature. Whoever listens
  // under another name misses both.
  VekUnicodeString GetChangeEventName() override { return kNameChanged; }
  // The identifier is the one part that can be followed as a parameter. Prefix, suffix and formula
  // are plain strings, and asking for them gives null.
  VekICkeParm_var GetParameter(const VekUnicodeString& name) override {
    return name == "Ident" ? VekFields(GetImpl(0)).GetFeature("Ident") : VekISpecObject_var();
  }
};
VEK_EXTENSION(VekEViewName, VekCodeExtension, kViewName)
VEK_ANSWERS(VekEViewName, VekIViewName)
VEK_ANSWERS(VekEViewName, VekIParmEvents)

HRESULT VekDbiViewToolbox::GetViewNameValues(VekBaseUnknown* view, VekUnicodeString& prefix,
                                             VekUnicodeString& identifier, VekUnicodeString& suffix,
                                             VekUnicodeString& formula, VekUnicodeString& name) {
  VekFields fields(VekFields(view).GetFeature("ViewName"));
  // A view without a name feature fails here, before any of the results is touched.
  if (!fields.Has("Prefix")) return E_FAIL;
  prefix = fields.GetString("Prefix");
  identifier = VekFields(fields.GetFeature("Ident")).GetString("Text");
  suffix = fields.GetString("Suffix");
  formula = fields.GetString("Formula");
  // "Detail ", "B" and an empty suffix give "Detail B". The formula is handed out on its own and
  // is no part of the name.
  name = prefix + identifier + suffix;
  return S_OK;
}
// Writes the parts, reserves the letter, renames the feature and tells the listeners, in this
// order. The formula is stored as text and not evaluated here.
HRESULT VekDbiViewToolbox::SetViewName(VekBaseUnknown* view, const VekUnicodeString& prefix,
                                       const VekUnicodeString& identifier, const VekUnicodeString& suffix,
                                       const VekUnicodeString& formula) {
  VekISpecObject_var name = VekFields(view).GetFeature("ViewName");
  if (!name) return E_FAIL;
  VekFields fields(name);
  fields.SetString("Prefix", prefix);
  VekFields(fields.GetFeature("Ident")).SetString("Text", identifier);
  fields.SetString("Suffix", suffix);
  fields.SetString("Formula", formula);
  // A view that lies in no drawing still gets its name, but there is nowhere to reserve the
  // letter.
  VekIDrawing_var drawing;
  if (VekIDftView_var owner = view;
      owner && SUCCEEDED(owner->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny())))
    VekKeepViewLetter(drawing, identifier);
  VekISpecObject_var(view)->SetDisplayName(prefix + identifier + suffix);
  // Last, so that listeners who read the name in answer to the event find all its parts and the
  // display name renewed.
  VekSendEvent(name, kNameChanged, nullptr);
  return S_OK;
}

// ---- Make-ups ----

VekIDftViewMakeUp_var VekFindViewMakeUp(VekBaseUnknown* view) {
  // The make-up is the direct father of its view. The result is null if there is no father or if
  // it doesn't answer as a make-up.
  VekISpecObject_var feature = view;
  return feature ? feature->GetFather() : VekISpecObject_var();
}
HRESULT VekDftModelToolbox::FindMakeup(VekBaseUnknown* view, const IID& iid, void** makeUp) {
  VekIDftViewMakeUp_var found = VekFindViewMakeUp(view);
  return found ? found->QueryInterface(iid, makeUp) : E_FAIL;
}

// Null tells VekEViewLifeCycle that the make-up is empty and can be deleted.
VekIView_var VekEViewMakeUp::GetView() {
  return VekFields(GetImpl(0)).GetFeature("ViewList");
}

// Each coordinate is a feature with a value of its own, not a number in the make-up, hence the two
// steps to reach it.
HRESULT VekEViewMakeUp::GetPosition(double& x, double& y) {
  VekFields fields(GetImpl(0));
  x = VekFields(fields.GetFeature("X")).GetDouble("Value");
  y = VekFields(fields.GetFeature("Y")).GetDouble("Value");
  return S_OK;
}

// Make-ups of the same sheet that are positioned on this one move along with it. A stored ring of them ends
// where it began.
HRESULT VekEViewMakeUp::SetPosition(double x, double y) {
  // A NaN would differ from every stored position and spread to all dependents through the sums
  // below.
  if (!std::isfinite(x) || !std::isfinite(y)) return E_INVALIDARG;
  // The call has come back to a make-up that is being moved further up the stack. Answering S_OK
  // ends the ring without shifting it twice.
  if (isMoving_) return S_OK;
  // The destructor clears the flag on every way out, also on the early return for an unchanged
  // position. A flag left standing would make the view immovable.
  struct Moving {
    explicit Moving(bool& flag) : flag(flag) { flag = true; }
    ~Moving() { flag = false; }
    bool& flag;
  } moving(isMoving_);
  // Read before anything is written, since the dependents move by the difference and not to the
  // new position.
  double oldX = 0, oldY = 0;
  GetPosition(oldX, oldY);
  if (x == oldX && y == oldY) return S_OK;
  VekFields fields(GetImpl(0));
  VekFields(fields.GetFeature("X")).SetDouble("Value", x);
  VekFields(fields.GetFeature("Y")).SetDouble("Value", y);
  Changed(2);
  VekListValVekBaseUnknown_var dependents;
  // Whatever make-up points at this one is found through the back links; there is no list of
  // dependents to keep in step.
  VekISpecAttrAccess_var(GetImpl(0))->ListPointingObjects(VekIDftViewMakeUp::ClassName(), dependents);
  const VekISpecObject_var sheet = VekISpecObject_var(GetImpl(0))->GetFather();
  for (const VekIDftViewMakeUp_var dependent : dependents) {
    // A make-up on another sheet may refer to this one, but has its own place on paper.
    if (VekISpecObject_var(dependent)->GetFather() != sheet) continue;
    double dependentX = 0, dependentY = 0;
    dependent->GetPosition(dependentX, dependentY);
    // From (10, 20) to (15, 20), a dependent at (10, 50) goes to (15, 50). Its own SetPosition
    // carries those that are positioned on it in turn, so a whole chain follows.
    dependent->SetPosition(dependentX + x - oldX, dependentY + y - oldY);
  }
  return S_OK;
}
// A make-up whose scale was not set counts as 1.
HRESULT VekEViewMakeUp::GetScale(double& scale) {
  scale = VekFields(GetImpl(0)).GetDouble("Scale", 1);
  return S_OK;
}

// The gaps of its breaks keep their size on paper: the next update moves the parts of the view.
static void OutdateBreaks(const VekIDftView_var& view) {
  constexpr int kNoStamp = -1;
  const VekIGenerSpec_var parameters = view;
  VekIDftGenViewLinks_var links;
  // Views without generation parameters or without breaks keep their stamp: a new scale alone
  // doesn't send them through another update from here.
  if (!parameters || !parameters->GetBreakView()) return;
  const auto generated = VekGetGenerated<VekIHlrView>(view);
  if (generated && SUCCEEDED(generated->GetViewLinks(links.Receive())) && links)
    links->ValuateDocStamp(kNoStamp);
}

// The order matters: the new scale is stored first, then the callouts adapt, then observers are
// told, and room for the letters is made at the end, when everything has its new size.
HRESULT VekEViewMakeUp::SetScale(double scale) {
  // Zero or a negative scale would collapse or mirror the view. The comparison alone would let a
  // NaN through, hence the first test.
  if (!std::isfinite(scale) || scale <= 0) return E_INVALIDARG;
  // Kept for the callouts. By the time they are asked to follow, the make-up already answers with
  // the new scale, so they need the former one to work out the change.
  double former = 1;
  GetScale(former);
  if (scale == former) return S_OK;
  VekFields(GetImpl(0)).SetDouble("Scale", scale);
  VekIView_var view = GetView();
  const VekListValVekISpecObject_var callouts = view ? view->GetCallouts() : VekListValVekISpecObject_var();
  {
    // Destroyed at the end of the block, before the observers are told and before
    // VekMakeRoomForLetters takes all the callouts in one go.
    const VekLettersWait wait;
    for (const VekIDrwCalloutOnPaper_var callout : callouts)
      if (callout) callout->FollowScale(former);
  }
  Changed(0);
  if (view) OutdateBreaks(view);
  VekMakeRoomForLetters(view, callouts);
  return S_OK;
}
HRESULT VekEViewMakeUp::GetAngle(double& angle) {
  angle = VekFields(GetImpl(0)).GetDouble("Angle");
  return S_OK;
}
// The angle is stored as given, without bringing it into one turn. Unlike position and scale,
// setting the same value again is announced again.
HRESULT VekEViewMakeUp::SetAngle(double angle) {
  if (!std::isfinite(angle)) return E_INVALIDARG;
  VekFields(GetImpl(0)).SetDouble("Angle", angle);
  Changed(1);
  return S_OK;
}

// What ties a make-up to its reference. It is active as long as there is one.
class VekPositionRelation : public VekICkeRelation {
  // Has no state and belongs to no feature: GetPositionReference makes a new one for each caller
  // that wants it.
  VEK_COMPONENT(VekPositionRelation)
 public:
  int GetState() override { return 1; }
};
VEK_EXTENSION(VekPositionRelation, VekStandalone, VekNull)
VEK_ANSWERS(VekPositionRelation, VekICkeRelation)

HRESULT VekEViewMakeUp::GetPositionReference(VekIDftViewMakeUp** reference, VekICkeRelation** relation) {
  // Cleared before the search, so that a caller finds null here when there is no reference and the
  // method fails. Callers that don't need the relation pass null.
  if (relation) *relation = nullptr;
  VekIDftViewMakeUp_var found = VekFields(GetImpl(0)).GetFeature(kPositionReference);
  if (!found) return E_FAIL;
  if (relation) VekICkeRelation_var(new VekPositionRelation).GiveTo(relation);
  return found.GiveTo(reference);
}
// Observers are held by weak references: registering doesn't keep one alive, and one that dies
// needs no removal. Registering twice is accepted, and SortOutObservers drops the copy later.
HRESULT VekEViewMakeUp::AddObserver(VekIDftVMUObserver* observer) {
  if (!observer) return E_INVALIDARG;
  // Now and then: a view may have thousands of marks, and each observes it.
  if (observers_.size() == observers_.capacity()) SortOutObservers();
  observers_.emplace_back(observer);
  return S_OK;
}
// Some have died, and some came twice.
void VekEViewMakeUp::SortOutObservers() {
  // Remembers the addresses met so far. An insertion that fails means that the same object is in
  // the list already, and this entry goes.
  std::unordered_set<VekBaseUnknown*> known;
  std::erase_if(observers_, [&](const VekBaseUnknown_WR& observer) {
    const VekBaseUnknown_var object = observer.Get();
    return !object || !known.insert(object.Get()).second;
  });
}
HRESULT VekEViewMakeUp::RemoveObserver(VekIDftVMUObserver* observer) {
  if (!observer) return E_INVALIDARG;
  // The entries are compared with the object behind the interface, since two interface pointers to
  // one object may differ. All copies go at once, and E_FAIL says that there was none.
  const auto isIt = [&](const VekBaseUnknown_WR& known) { return known.Get().Get() == observer->GetImpl(0); };
  return std::erase_if(observers_, isIt) ? S_OK : E_FAIL;
}
// SetScale passes 0, SetAngle 1 and SetPosition 2. The display hears of all three, the observers
// only of the first two.
void VekEViewMakeUp::Changed(int kind) {
  constexpr int kPosition = 2;
  VekDibVisuEventsToolbox::DispatchModifyPositionMatrix(GetImpl(0), kind);
  if (kind == kPosition) return;  // what the view shows stays as it is
  // Without this an observer that registered twice would be told twice.
  SortOutObservers();
  // Goes through a copy, because an observer may add or remove observers while it is being told,
  // which would invalidate the iteration over the list itself.
  for (const VekBaseUnknown_WR& known : std::vector<VekBaseUnknown_WR>(observers_))
    if (VekIDftVMUObserver_var observer = known.Get(); observer && !observer->IsNull())
      observer->OnFrameModified();
}

// ---- Views ----

VekIDftViewMakeUp_var VekEView::MakeUp() {
  return VekFindViewMakeUp(GetImpl(0));
}

// Climbs past the make-up and whatever else lies between, up to the nearest sheet. Null for a view
// that lies in none.
VekISheet_var VekEView::GetSheet() {
  for (VekISpecObject_var father = Self()->GetFather(); father; father = father->GetFather())
    if (VekISheet_var sheet = father) return sheet;
  return nullptr;
}
// Profiles may keep a box there, and show nothing.
static bool IsGenerative(VekBaseUnknown* view) {
  const VekFields fields(view);
  return fields.IsSet("HlrViewattr") && fields.GetInteger("ViewType") != VekDrwProfileSketch;
}
// Null for views that were drawn by hand, and for profiles even when they have a generation
// feature. Callers take null as "nothing to generate".
VekIGenerSpec_var VekEView::GetGenerSpec() {
  return IsGenerative(GetImpl(0)) ? VekIGenerSpec_var(GetImpl(0)) : VekIGenerSpec_var();
}
// One that was isolated still has its generation feature.
int VekEView::GetViewKind() {
  // A stored kind wins. Otherwise 0 stands for a view that follows its model and 1 for one that
  // doesn't: an isolated view has its generation feature, yet gives 1.
  const VekFields fields(GetImpl(0));
  const bool followsModel = IsGenerative(GetImpl(0)) && !fields.GetBoolean("GenViewIsolated");
  return fields.GetInteger("ViewKind", followsModel ? 0 : 1);
}
int VekEView::GetViewType() {
  return VekFields(GetImpl(0)).GetInteger("ViewType");
}
void VekEView::SetViewType(int type) {
  VekFields(GetImpl(0)).SetInteger("ViewType", type);
}

// ---- Callouts

VekEView::Features VekEView::GetCallouts() {
  return VekFields(GetImpl(0)).GetFeatures(kCallouts);
}

// What is no section, projection or detail is taken for a break. Each name has to begin with the
// three letters "Drw", since CreateCallout cuts them off to get the name of the style.
static const char* CalloutTypeOf(const VekISpecObject_var& viewOperator) {
  if (viewOperator->IsSubTypeOf("Section")) return "DrwSectionCallout";
  if (viewOperator->IsSubTypeOf("Projection")) return "DrwProjectionCallout";
  if (viewOperator->IsSubTypeOf("Detail")) return "DrwDetailCallout";
  return "DrwBreakCallout";
}

static VekISpecObject_var FindCallout(const VekISpecObject_var& view,
                                      const VekISpecObject_var& viewOperator) {
  // Searches from the operator, which few features point at, instead of going through the callouts
  // of the view.
  VekListValVekBaseUnknown_var pointing;
  VekISpecAttrAccess_var(viewOperator)->ListPointingObjects(VekISpecObject::ClassName(), pointing);
  // The father decides, because an operator may be called out in more than one view, and each
  // callout points at the same operator.
  for (const VekISpecObject_var feature : pointing)
    if (feature->IsSubTypeOf("DrwCallout") && feature->GetFather() == view) return feature;
  return nullptr;
}

// Break lines lie one level deeper than other operators.
static VekISpecObject_var FindViewOf(VekISpecObject_var viewOperator) {
  while (viewOperator && !VekIView_var(viewOperator)) viewOperator = viewOperator->GetFather();
  // A view given as argument comes back itself, which AddSpec relies on when it passes a father.
  // Null if no view lies above.
  return viewOperator;
}

// Marks and titles show it. Break lines mark the view that they lie in, which needs none for that.
static void GiveLetter(const VekISpecObject_var& marked) {
  // Does nothing if the view has an identifier already, so a chosen one stays and a second callout
  // of the same view shows the same letter.
  VekISpecObject_var name = VekFields(marked).GetFeature("ViewName");
  const VekFields identifier(VekFields(name).GetFeature("Ident"));
  VekIDrawing_var drawing;
  if (!name || !identifier.GetString("Text").IsEmpty() ||
      FAILED(VekIDftView_var(marked)->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny())))
    return;
  // Taking a letter uses it up for good, so it happens after all the tests have passed and the
  // letter can be written.
  identifier.SetString("Text", VekTakeViewLetter(drawing));
  VekSendEvent(name, kNameChanged, nullptr);
}

// Makes the callout of an operator in this view, or rebuilds the one that is there, so repeated
// calls don't pile up callouts. The second argument has no effect.
HRESULT VekEView::CreateCallout(const VekISpecObject_var& viewOperator, int) {
  constexpr int kShown = 1;
  if (!viewOperator) return E_INVALIDARG;
  if (VekISpecObject_var callout = FindCallout(Self(), viewOperator)) {
    callout->Build();
    return S_OK;
  }
  const std::string type = CalloutTypeOf(viewOperator);
  VekISpecObject_var callout;
  HRESULT rc = VekOsmSUHandler(type.c_str()).Instanciate(callout, Self()->GetFeatContainer());
  if (FAILED(rc)) return rc;
  VekFields fields(callout);
  // FindCallout recognises the callout by this link. Without it the next call would make a second
  // one.
  fields.SetLink("FeatureDef", viewOperator);
  // Only some types of callout have these attributes. An arrow that cannot be made is left out,
  // and the callout is finished without it.
  for (const char* arrow : {"StartArrow", "EndArrow"}) {
    VekISpecObject_var made;
    if (fields.Has(arrow) &&
        SUCCEEDED(VekOsmSUHandler("MarkupArrow").Instanciate(made, Self()->GetFeatContainer())))
      callout->GetAttribute(arrow)->SetSpecObject(made);
  }
  // From here on the callout has this view as its father, the other half of what FindCallout
  // tests. S_FALSE doesn't count as a failure.
  if (rc = AddCallout(callout); FAILED(rc)) return rc;
  fields.SetInteger("VisibilityMode", kShown);
  // The letter goes to the view in which the operator lies, not to this one, which merely shows
  // the mark.
  if (VekISpecObject_var marked = FindViewOf(viewOperator); marked && marked != Self()) GiveLetter(marked);
  // The standard names its styles like the types. What has none keeps the values of its type.
  VekDftStyleToolbox::ApplyStyle(callout, type.substr(3).c_str());
  callout->Build();  // only now, since its texts take the letter and the style
  callout->SetUpToDate(true);
  return S_OK;
}
// S_FALSE says that it was listed before, and then it isn't connected a second time. Callers that
// test with FAILED can treat both answers alike.
HRESULT VekEView::AddCallout(const VekISpecObject_var& callout) {
  if (!callout) return E_INVALIDARG;
  // Only what is in the view already can be among its callouts.
  if (callout->GetFather() == Self() && GetCallouts().Locate(callout)) return S_FALSE;
  HRESULT rc = VekFields(GetImpl(0)).AddFeature(kCallouts, callout);
  VekConnectSubscriber(callout);
  return rc;
}
// Deletes the callout itself and not just its entry, so it must not be used afterwards. One that
// belongs to another view is refused.
HRESULT VekEView::RemoveCallout(const VekISpecObject_var& callout) {
  return GetCallouts().Locate(callout) ? VekDibProtectedServices::DeleteSpecAndConnection(callout) : E_FAIL;
}
HRESULT VekEView::AddSpec(const VekISpecObject_var& viewOperator) {
  if (!viewOperator) return E_INVALIDARG;
  // Break lines belong to an operator of the view, and stay there.
  const VekISpecObject_var father = viewOperator->GetFather();
  // An operator directly below the view must be in its list to count. Anything deeper counts if
  // the climb ends at this view: a break line has the break operator as father, and that one leads
  // here.
  const bool isInPlace = father == Self()
                             ? VekFields(GetImpl(0)).GetFeatures("Operator").Locate(viewOperator) != 0
                             : FindViewOf(father) == Self();
  if (isInPlace) return S_FALSE;
  HRESULT rc = VekFields(GetImpl(0)).AddFeature("Operator", viewOperator);
  VekConnectSubscriber(viewOperator);
  return rc;
}
// Reaches the direct operators alone. A break line is not in this list and gives E_FAIL.
HRESULT VekEView::RemoveSpec(const VekISpecObject_var& viewOperator) {
  return VekFields(GetImpl(0)).GetFeatures("Operator").Locate(viewOperator)
             ? VekDibProtectedServices::DeleteSpecAndConnection(viewOperator)
             : E_FAIL;
}

// ---- Elements

HRESULT VekEView::ListElements(const IID& iid, VekListValVekBaseUnknown_var& elements) {
  // Break edges hang on the generation feature and not on the view, so a caller that looked at the
  // view's own lists would miss them. Results are added to what the caller's list holds already.
  VekFields view(GetImpl(0)), generated(view.GetFeature("HlrViewattr"));
  for (const auto& list : {view.GetFeatures(kViewElements), view.GetFeatures("PictureList"),
                           generated.GetFeatures(vek::dress_up::kBreakEdges)})
    for (const VekISpecObject_var& element : list)
      if (element->Supports(iid)) elements.Append(element);
  return S_OK;
}
VekIDrwDressUpContainer_var VekEView::GetElementContainer() {
  return this;
}

// Adds to the list and doesn't clear it. The interface is given by its name because the attribute
// filters its components by name.
static void ListBy(const char* interfaceName, VekBaseUnknown* view, VekListValVekISpecObject_var& found) {
  if (VekISpecAttribute_var list = VekISpecObject_var(view)->GetAttribute(kViewElements))
    for (const VekBaseUnknown_var& element : list->ListComponents(interfaceName)) found.Append(element);
}
HRESULT VekEView::GetElements(Features& dimensions, Features& texts, Features& symbols, Features& others) {
  ListBy("VekIDrwDimDimension", GetImpl(0), dimensions);
  ListBy("VekIDrwText", GetImpl(0), texts);
  // What is neither a dimension nor a text ends up in `others`. The two searches above have to
  // come first, as this test reads their results.
  for (const VekISpecObject_var& element : VekFields(GetImpl(0)).GetFeatures(kViewElements))
    if (!dimensions.Locate(element) && !texts.Locate(element)) others.Append(element);
  return S_OK;
}
VekEView::Features VekEView::GetDimensions() {
  Features dimensions;
  ListBy("VekIDrwDimDimension", GetImpl(0), dimensions);
  return dimensions;
}
HRESULT VekEView::GetAnnotations(VekListValVekBaseUnknown_var& tied, VekListValVekBaseUnknown_var& free) {
  Features annotations;
  ListBy("VekIDrwAnnotation", GetImpl(0), annotations);
  // A text whose leader belongs to an element follows that one, also while the view doesn't show it.
  for (const VekISpecObject_var& annotation : annotations) {
    // Annotations that cannot have leaders skip the loop and count as free.
    VekIDrwEltWithLeader_var leaders = annotation;
    // One leader on an element is enough: with three leaders of which one has an element, the text
    // is tied.
    bool isTied = false;
    for (int i = 1; leaders && i <= leaders->GetLeaderCount(); ++i)
      isTied |= leaders->GetLeader(i)->HasElement();
    (isTied ? tied : free).Append(annotation);
  }
  return S_OK;
}
HRESULT VekEView::RemoveElement(VekISpecObject* element) {
  return VekDibProtectedServices::DeleteSpecAndConnection(element);
}

// ---- Links and names

HRESULT VekEView::SetLink(const VekILinkableObject_var& object) {
  if (object) {
    VekISpecAttrAccess_var access = GetImpl(0);
    return access->SetExternalObject(access->GetAttrKey(kLinked), object);
  }
  VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
  return S_OK;
}
VekILinkableObject_var VekEView::GetLinkedObject() {
  VekISpecAttrAccess_var access = GetImpl(0);
  VekBaseUnknown_var object;
  access->GetExternalObject(access->GetAttrKey(kLinked), 0, 2, object);
  return object;
}
VekIViewName_var VekEView::GetViewName() {
  return VekFields(GetImpl(0)).GetFeature("ViewName");
}
// Changes the display name alone. Prefix, identifier and suffix stay, and GetViewNameValues still
// puts the name together from them; SetViewName changes both.
HRESULT VekEView::SetName(const char16_t* name) {
  Self()->SetDisplayName(VekUnicodeString().BuildFromUTF16(name));
  return S_OK;
}
void VekEView::SetGenerativeState(int state) {
  VekFields(GetImpl(0)).SetInteger("GenerativeState", state);
}

HRESULT VekEView::GetGenView(const IID& iid, void** out) {
  // Without a generation feature every interface fails, the parameters included, even though the
  // view itself is the one that answers for those.
  VekISpecObject_var feature = VekFields(GetImpl(0)).GetFeature("HlrViewattr");
  // The generation parameters are the view's own.
  if (feature && iid == VekIGenerSpec::ClassId()) return GetImpl(0)->QueryInterface(iid, out);
  return feature ? feature->QueryInterface(iid, out) : E_FAIL;
}
HRESULT VekEView::GetSheet(const IID& iid, void** sheet) {
  VekISheet_var own = GetSheet();
  return own ? own->QueryInterface(iid, sheet) : E_FAIL;
}
// Fails for a view on no sheet, which SetViewName and GiveLetter use to leave the letters alone.
HRESULT VekEView::GetDrawing(const IID& iid, void** drawing) {
  VekIDftSheet_var sheet = GetSheet();
  return sheet ? sheet->GetDrawing(iid, drawing) : E_FAIL;
}

// ---- Position: that of the make-up

HRESULT VekEView::GetPosition(double& x, double& y) {
  // Position, scale and angle are stored in the make-up, so these methods give E_FAIL for a view
  // that has none.
  return MakeUp() ? MakeUp()->GetPosition(x, y) : E_FAIL;
}
HRESULT VekEView::SetPosition(double x, double y) {
  return MakeUp() ? MakeUp()->SetPosition(x, y) : E_FAIL;
}
// Goes through SetPosition, so views that are positioned on this one come along. If the position
// cannot be read, nothing moves.
HRESULT VekEView::Move(double dx, double dy) {
  double x = 0, y = 0;
  const HRESULT rc = GetPosition(x, y);
  return FAILED(rc) ? rc : SetPosition(x + dx, y + dy);
}
// Starts at 1 because the other GetScale leaves its argument alone when there is no make-up.
// Callers get a usable factor in that case too.
double VekEView::GetScale() {
  double scale = 1;
  GetScale(scale);
  return scale;
}
HRESULT VekEView::GetScale(double& scale) {
  return MakeUp() ? MakeUp()->GetScale(scale) : E_FAIL;
}
HRESULT VekEView::SetScale(double scale) {
  return MakeUp() ? MakeUp()->SetScale(scale) : E_FAIL;
}
HRESULT VekEView::GetAngle(double& angle) {
  return MakeUp() ? MakeUp()->GetAngle(angle) : E_FAIL;
}
HRESULT VekEView::SetAngle(double angle) {
  return MakeUp() ? MakeUp()->SetAngle(angle) : E_FAIL;
}

// Links the make-ups, not the views, and leaves the position as it is; the next move of the
// reference is the first to have an effect here. The two numbers are ignored.
HRESULT VekEView::SetReferenceView(VekIDftView* reference, int, int) {
  VekIDftViewMakeUp_var own = MakeUp(), target = VekFindViewMakeUp(reference);
  // A null reference is allowed and takes the view out of line. One that has no make-up is an
  // error.
  if (!own || (reference && !target)) return E_FAIL;
  // A ring of references would move for ever.
  VekListValVekISpecObject_var chain;
  // Follows the references upwards from the target. The chain ends the loop if older data contains
  // a ring that doesn't pass through this make-up.
  for (VekISpecObject_var up = target; up && !chain.Locate(up);
       up = VekFields(up).GetFeature(kPositionReference)) {
    // If B stands on A, setting B as the reference of A starts at B, climbs to A and is refused. A
    // view set on itself is caught in the first step.
    if (up == own) return E_INVALIDARG;
    chain.Append(up);
  }
  return VekFields(own).SetLink(kPositionReference, target);
}
HRESULT VekEView::get_ReferenceView(VekIADrawingView** view) {
  VekIDftViewMakeUp_var reference = VekFields(MakeUp()).GetFeature(kPositionReference);
  VekDemand(reference, "the view stands in line with no other one");
  return reference ? VekIADrawingView_var(reference->GetView()).GiveTo(view) : E_FAIL;
}
// The sketch of the first detail operator bounds the view, and further ones are not looked at.
// Null means that the view isn't clipped.
VekISketch_var VekEView::GetClipping() {
  for (const VekIDetail_var detail : VekFields(GetImpl(0)).GetFeatures("Operator"))
    if (detail) return detail->GetSketch();
  return nullptr;
}
HRESULT VekEView::IsLocked(const VekUnicodeString&, bool& locked) {
  // There is one lock for the whole view, whatever name is asked for.
  locked = VekFields(GetImpl(0)).GetBoolean("Locked");
  return S_OK;
}
VekIView_var VekEView::GetView() {
  return this;
}
HRESULT VekEView::GetView(VekIDftView** view) {
  return VekIDftView_var(this).GiveTo(view);
}

// ---- Deletion ----

// The make-up goes along: empty, it would stay in the drawing for good.
class VekEViewLifeCycle : public VekSpecLifeCycleObjectExt {
  VEK_COMPONENT(VekEViewLifeCycle, VekSpecLifeCycleObjectExt)
 public:
  void remove(int mode) override {
    // Looked up before the view is removed, since the make-up is found as its father and the way
    // there ends with the removal. The handle keeps it within reach until the test below.
    const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(GetImpl(0));
    VekSpecLifeCycleObjectExt::remove(mode);
    // A make-up that still has a view stays, as does one whose view could not be removed.
    if (makeUp && !makeUp->GetView()) VekDibProtectedServices::DeleteSpecAndConnection(makeUp);
  }
};
VEK_EXTENSION(VekEViewLifeCycle, VekCodeExtension, "View")
VEK_ANSWERS(VekEViewLifeCycle, LifeCycleObject)

// ---- Selection ----

// A view is selected through its sheet.
class VekViewPathAccess : public VekIPathAccess {
  VEK_COMPONENT(VekViewPathAccess)
 public:
  VekPathElement* GetPath() override {
    // Climbs by type up to the sheet and leaves out the make-up between the two: the path consists
    // of the sheet and the view.
    VekISpecObject_var view = GetImpl(0), sheet = view ? view->GetFather() : nullptr;
    while (sheet && !sheet->IsSubTypeOf("Sheet")) sheet = sheet->GetFather();
    // A new path for each call, and nothing here keeps hold of it.
    auto* path = new VekPathElement(sheet);
    path->AddChildElement(view);
    return path;
  }
};
VEK_EXTENSION(VekViewPathAccess, VekCodeExtension, "View")
VEK_ANSWERS(VekViewPathAccess, VekIPathAccess)

// ---- Display: what was generated, then what was drawn by hand ----

class VekEViewShape : public VekExtFeatureVisu, public VekIDrwPrintable {
  VEK_COMPONENT(VekEViewShape, VekExtFeatureVisu)
 public:
  // Screen and paper are built by the same steps and differ in the medium, which decides about the
  // operators and is passed on with each element.
  VekRep* BuildRep() override { return Build(kScreen); }
  VekRep* BuildPrintRep() override { return Build(kPaper); }
  // An element that changed takes its place in the group again when it is asked for.
  VekRep* GetRep() override {
    // The results are dropped: asking is what puts a changed element back in its place. It has to
    // happen before the group itself is handed out below.
    for (const VekI2DGeoVisu_var element : ListShown(kScreen))
      if (element) element->GetRep();
    return VekExtFeatureVisu::GetRep();
  }

 private:
  enum Medium { kScreen = 0, kPaper = 2 };

  // Fills a new group in the order of ListShown and applies the view's own visibility last, to the
  // group as a whole.
  VekRep* Build(Medium medium) {
    auto* bag = new Vek2DBagRep;
    for (const VekISpecObject_var& element : ListShown(medium))
      VekDftVisuToolbox::RetrieveAndAddRep(bag, element, medium);
    VekShowObject(*bag, GetImpl(0));
    return bag;
  }

  // What is listed here is what GetRep refreshes and Build draws, so anything new that a view
  // shows belongs in this one list.
  VekListValVekISpecObject_var ListShown(Medium medium) {
    VekFields view(GetImpl(0));
    VekListValVekISpecObject_var all;
    VekISpecObject_var generated = view.GetFeature("HlrViewattr");
    // First in the list, so that pictures, drawn elements and callouts follow the generated
    // geometry.
    if (generated) all.Append(generated);
    for (const char* list : {"PictureList", kViewElements, kCallouts})
      all.VekList1::Append(view.GetFeatures(list));
    all.VekList1::Append(VekFields(generated).GetFeatures(vek::dress_up::kBreakEdges));
    // Operators are aids for working on the view and don't belong on the printed sheet. Their
    // callouts are in the list above and are printed.
    if (medium == kScreen) AppendOperators(all);
    return all;
  }
  // They show what an update will change. Break lines stand below the operator of their view.
  void AppendOperators(VekListValVekISpecObject_var& all) {
    for (const VekISpecObject_var& viewOperator : VekFields(GetImpl(0)).GetFeatures("Operator")) {
      all.Append(viewOperator);
      // Lines one level down would be missed by the list of operators alone. Each group follows
      // its own operator.
      all.VekList1::Append(VekFields(viewOperator).GetFeatures("BrokenLn"));
    }
  }
};
VEK_EXTENSION(VekEViewShape, VekDataExtension, "View")
VEK_ANSWERS(VekEViewShape, VekI2DGeoVisu)
VEK_ANSWERS(VekEViewShape, VekIDrwPrintable)

class VekEViewPrint : public VekDftPrintGeoVisuAdapter {
  VEK_COMPONENT(VekEViewPrint, VekDftPrintGeoVisuAdapter)
};
VEK_EXTENSION(VekEViewPrint, VekDataExtension, "View")
VEK_ANSWERS(VekEViewPrint, VekIDibPrintGeoVisu)
