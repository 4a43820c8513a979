#include "platform/annotation/dimensions.h"

#include "platform/annotation/dimension_figure.h"
#include "platform/annotation/dimension_layout.h"
#include "platform/annotation/dimension_reading.h"
#include "platform/annotation/generated_dimensions.h"
#include "platform/annotation/tied_leaders.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/updates.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/sketch/planes.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketch.h"
#include "platform/visualisation/events.h"

namespace {
using Keys = vek::DimensionKeys;
constexpr char kMainFormat[] = "ToleranceFormat";
constexpr char kDualFormat[] = "DualToleranceFormat";
constexpr char kNoFormat[] = "                ";
constexpr char kInfo[] = "GenDimInfo";
constexpr char kSubstitute[] = "Substitute";  // a constraint that measures the same
constexpr char kEarly[] = "DimensionEarly";   // holds what the dimension stands for
constexpr char kEarlyType[] = "DrwDimensionEarly";
}  // namespace

VEK_FEATURE_TYPES(
    dimensions,
    {.name = Keys::kFeature,
     .base = "DrwAnnotation",
     .attributes = {{.name = Keys::kType, .kind = VekIntegerAttribute, .value = int(VekDimDistance)},
                    {.name = Keys::kConstraint, .kind = VekExternalAttribute},
                    {.name = kSubstitute, .kind = VekExternalAttribute},
                    {.name = Keys::kThread, .kind = VekExternalAttribute},
                    {.name = Keys::kEdge, .kind = VekComponentAttribute},
                    {.name = Keys::kPoints, .kind = VekRealAttribute, .list = true},
                    {.name = Keys::kValue, .kind = VekRealAttribute},
                    {.name = Keys::kText, .kind = VekStringAttribute},
                    {.name = Keys::kTextValue, .kind = VekRealAttribute},
                    {.name = Keys::kThreadText, .kind = VekStringAttribute},
                    {.name = Keys::kCount, .kind = VekIntegerAttribute},
                    {.name = Keys::kTolerance, .kind = VekRealAttribute, .list = true},
                    {.name = Keys::kDrawsCircle, .kind = VekBooleanAttribute},
                    {.name = Keys::kOutOfSight, .kind = VekBooleanAttribute},
                    {.name = Keys::kPlacedByHand, .kind = VekBooleanAttribute},
                    {.name = Keys::kRepeats, .kind = VekBooleanAttribute},
                    {.name = kMainFormat, .kind = VekStringAttribute, .value = kNoFormat},
                    {.name = kDualFormat, .kind = VekStringAttribute},
                    {.name = kEarly, .kind = VekComponentAttribute, .made = kEarlyType}},
     .label = "Dimension"},
    {.name = kEarlyType, .attributes = {{.name = kInfo, .kind = VekComponentAttribute, .made = kInfo}}})

// ---- Description ----

static VekDrwDimType TypeOf(const VekDimMath& math) {
  VekIDimCst_var constraint;
  VekBaseUnknown_var e1, e2, e3;
  math.GetElements(constraint, e1, e2, e3);
  if (!constraint) {
    const VekDimMathDftDim* extension = math.GetMathExtension();
    return extension && extension->GetLabel() == "Thread Diameter" ? VekDimDiameter : VekDimLength;
  }
  return vek::GetDimensionType(constraint);
}

VekGenDimDescription::VekGenDimDescription(const VekDimMath* math, VekIView* view, VekISpecObject*,
                                           VekBaseUnknown*, const VekMathTransformation& toRoot) {
  constexpr double kFlat = 1e-4;
  VekIGenerSpec_var parameters = view;
  VekISketch_var sketch = view;
  const std::optional<VekMathPlane> plane = VekGetSketchPlane(sketch);
  if (!math || !plane) return;
  const VekMathVector eye = (parameters ? parameters->GetProjectionPlane() : *plane).GetNormal();
  VekMathVector direction;
  math->GetDirection(direction);
  mode_ = TypeOf(*math);
  bool along = std::abs((toRoot * direction) * eye) < kFlat;
  bool faces = math->GetNormal().Norm() == 0 || ((toRoot * math->GetNormal()) ^ eye).Norm() < kFlat;
  if (along && faces) status_ = vek::ShownArea(view).ShowsEndsOf(*math, toRoot) ? VekDimGood : VekDimPoor;
}

// ---- A dimension and its value ----

// One of the formats that a dimension keeps.
class VekEDimValueComponent : public VekIDrwDimValueComponent, public VekIDrwDimTolerance {
  VEK_COMPONENT(VekEDimValueComponent)
 public:
  VekEDimValueComponent() = default;
  VekEDimValueComponent(VekBaseUnknown* dimension, const char* format)
      : dimension_(dimension), format_(format) {}
  VekIDrwDimTolerance_var GetTolerance() override { return this; }
  HRESULT GetName(VekUnicodeString& name) override {
    name = VekFields(dimension_).GetString(format_);
    return S_OK;
  }
  HRESULT SetName(const VekUnicodeString& name) override {
    return VekFields(dimension_).SetString(format_, name);
  }

 private:
  VekBaseUnknown_var dimension_;
  const char* format_ = kMainFormat;
};
VEK_EXTENSION(VekEDimValueComponent, VekStandalone)
VEK_ANSWERS(VekEDimValueComponent, VekIDrwDimValueComponent)
VEK_ANSWERS(VekEDimValueComponent, VekIDrwDimTolerance)

class VekEDrwDimension : public VekIDrwDimDimension,
                         public VekIDrwDimValue,
                         public VekIDrwDimDimensionMdl,
                         public VekIDrwDrwDimMdl,
                         public VekIDrwProperties,
                         public VekIMove2D,
                         public VekIMovePoints2D {
  VEK_COMPONENT(VekEDrwDimension)
 public:
  HRESULT Move(const VekMathTransformation2D& transformation) override;
  HRESULT MovePoints(const VekPointMotion& move) override;
  VekIDimCst_var GetConstraint() override {
    VekBaseUnknown_var constraint;
    VekISpecObject_var(GetImpl(0))->GetAttribute(Keys::kConstraint)->GetExternalObject(0, 0, constraint);
    return constraint;
  }
  bool IsConstraintDeleted() override {
    const VekISpecAttrAccess_var access = GetImpl(0);
    const VekISpecAttrKey_var key = access->GetAttrKey(Keys::kConstraint);
    if (!key || !access->HasValue(key)) return false;
    int status = VekDfsLinkStatus::kOther;
    VekIDftLinkableObject_var constraint;
    VekDfsLinksToolbox::GetExternalObject(access, key, 0, 0, 1, &status, constraint.Receive());
    return !constraint && status == VekDfsLinkStatus::kTargetMissing;
  }
  bool IsInSight() override { return !Fields().GetBoolean(Keys::kOutOfSight); }
  HRESULT PutOutOfSight() override {
    if (SUCCEEDED(Update())) return S_FALSE;
    return Changed(Fields().SetBoolean(Keys::kOutOfSight, true));
  }
  int GetStatus() override { return Fields().GetInteger("Forced"); }
  int GetType() override { return Fields().GetInteger(Keys::kType); }
  HRESULT SetTolerance(double first, double second, int, int) override {
    return Changed(Fields().SetDoubles(Keys::kTolerance, {first, second}));
  }
  VekIDrwDimValue_var GetValue() override { return this; }

  VekIDrwDimValueComponent_var GetMainComponent() override {
    return new VekEDimValueComponent(GetImpl(0), kMainFormat);
  }
  VekIDrwDimValueComponent_var GetDualComponent() override {
    if (!Fields().IsSet(kDualFormat)) return nullptr;
    return new VekEDimValueComponent(GetImpl(0), kDualFormat);
  }
  HRESULT AddComponent(const VekIDrwDimValueComponent_var&) override {
    return Fields().IsSet(kDualFormat) ? S_FALSE : Fields().SetString(kDualFormat, kNoFormat);
  }

  HRESULT Update() override {
    return vek::DimensionReader(VekIDrwEltInView_var(GetImpl(0))->GetView()).Read(GetImpl(0));
  }
  HRESULT SetText(const VekUnicodeString& text) override {
    if (Fields().IsSet(Keys::kValue)) Fields().SetDouble(Keys::kTextValue, Fields().GetDouble(Keys::kValue));
    return Changed(Fields().SetString(Keys::kText, text));
  }
  int GetSecondKind() override { return 0; }
  int GetState() override { return Fields().GetInteger("State"); }
  HRESULT SetState(int state) override { return Fields().SetInteger("State", state); }
  HRESULT ChangeView(VekIDftView* view) override {
    VekISpecObject_var self = GetImpl(0), from = self->GetFather(), into = view;
    if (!into || !into->GetAttribute(kViewElements)) return E_INVALIDARG;
    if (from == into) return S_FALSE;
    HRESULT rc =
        self->ChangeFather(from->GetAttribute(kViewElements), into, into->GetAttribute(kViewElements));
    if (Fields().IsSet(Keys::kConstraint)) {
      for (const char* place : {Keys::kPoints, Keys::kShift, Keys::kLeader, Keys::kPlacedByHand})
        Fields().Unset(place);
      Update();
    }
    VekDibVisuEventsToolbox::DispatchModify(from);
    VekDibVisuEventsToolbox::DispatchModify(into);
    return rc;
  }
  HRESULT ChangePlace(VekIDftLinkableObject* place) override;
  HRESULT ChangeConstraint(VekIDimCst* constraint) override;
  VekIDimCst_var GetSubstitute() override;
  HRESULT SetSubstitute(VekIDimCst* constraint) override;
  HRESULT ApplyDefaults(int) override { return S_OK; }

 private:
  HRESULT MoveWhole(const VekMathTransformation2D& transformation);
  VekFields Fields() { return VekFields(GetImpl(0)); }
  bool IsTied() {
    return Fields().IsSet(Keys::kConstraint) || Fields().IsSet(Keys::kThread) || Fields().IsSet(Keys::kEdge);
  }
  HRESULT Changed(HRESULT rc) {
    VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
    return rc;
  }
};
VEK_EXTENSION(VekEDrwDimension, VekCodeExtension, Keys::kFeature)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDimDimension)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDimValue)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDimDimensionMdl)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDrwDimMdl)
VEK_ANSWERS(VekEDrwDimension, VekIDrwProperties)
VEK_ANSWERS(VekEDrwDimension, VekIMove2D)
VEK_ANSWERS(VekEDrwDimension, VekIMovePoints2D)

// ---- Moving dimensions

// The text takes the line with it, beside what is measured.
static void MoveLine(const VekMathPoint2D& text, const VekMathVector2D& motion, double paper,
                     vek::DimensionPlace& place) {
  const VekMathVector2D along = (place.lineTo - place.lineFrom).Normalized();
  const double farther = motion * along;
  const VekMathVector2D aside = motion - along * farther;
  const VekMathPoint2D middle = place.lineFrom + (place.lineTo - place.lineFrom) / 2 + place.shift * paper;
  if (farther != 0) place.leader = ((text - middle) * along + farther) / paper;
  place.lineFrom += aside;
  place.lineTo += aside;
}

// The leader turns around the middle of its circle.
static void MoveLeader(const VekMathVector2D& motion, bool isRadius, double paper,
                       vek::DimensionPlace& place) {
  const VekMathPoint2D center = isRadius ? place.from : place.from + (place.to - place.from) / 2;
  const VekMathVector2D reach = place.to - center;
  const VekMathVector2D way = reach + reach.Normalized() * (place.leader * paper) + motion;
  if (way.Norm() == 0) return;
  place.to = place.lineTo = center + way.Normalized() * reach.Norm();
  if (!isRadius) place.from = place.lineFrom = center - (place.to - center);
  place.leader = (way.Norm() - reach.Norm()) / paper;
}

static void MoveArc(const vek::DimensionFigure& figure, const VekMathVector2D& motion, double paper,
                    vek::DimensionPlace& place) {
  const VekMathVector2D before = figure.textMiddle - figure.arc.center, now = before + motion;
  const double radius = std::max(figure.arc.radius + now.Norm() - before.Norm(), paper);
  const bool isBeyondCorner = (place.leader < 0) != (now * before < 0);
  place.leader = (isBeyondCorner ? -radius : radius) / paper;
}

// Of what the model holds the ends stay.
HRESULT VekEDrwDimension::Move(const VekMathTransformation2D& transformation) {
  vek::DimensionPlace place(Fields());
  if (!place.isComplete) return E_FAIL;
  if (!IsTied()) return MoveWhole(transformation);
  const double paper = 1 / VekGetScaleOnPaper(VekIDrwEltInView_var(GetImpl(0))->GetView());
  const vek::DimensionFigure figure(Fields(), place, paper);
  if (figure.heads.empty()) return E_FAIL;  // nothing is drawn
  const VekMathVector2D motion = transformation * figure.textMiddle - figure.textMiddle;
  if (VekDimIsAngle(GetType()))
    MoveArc(figure, motion, paper, place);
  else if (place.IsOnCircle())
    MoveLeader(motion, VekDimIsRadius(GetType()), paper, place);
  else
    MoveLine(figure.textMiddle, motion, paper, place);
  place.Keep(Fields());
  Fields().SetBoolean(Keys::kPlacedByHand, true);
  return Changed(S_OK);
}

HRESULT VekEDrwDimension::MoveWhole(const VekMathTransformation2D& transformation) {
  vek::DimensionPlace place(Fields());
  for (VekMathPoint2D* point : {&place.from, &place.to, &place.lineFrom, &place.lineTo})
    *point = transformation * *point;
  place.shift = transformation * place.shift;
  place.Keep(Fields());
  return Changed(S_OK);
}

// It goes on measuring the same: circles stay whole, and the line as far off. A line that runs along what is
// measured goes on to do so, any other one keeps its direction.
HRESULT VekEDrwDimension::MovePoints(const VekPointMotion& move) {
  vek::DimensionPlace place(Fields());
  if (!place.isComplete) return E_FAIL;
  const bool isRadius = VekDimIsRadius(GetType());
  if (place.IsOnCircle() && (isRadius || VekDimIsDiameter(GetType()))) {
    const VekMathPoint2D center = isRadius ? place.from : place.from + (place.to - place.from) / 2;
    return MoveWhole(VekMathTransformation2D(move(center) - center));
  }
  const VekMathVector2D before = place.to - place.from, line = place.lineTo - place.lineFrom;
  VekMathVector2D first = place.lineFrom - place.from, second = place.lineTo - place.to;
  place.from = move(place.from);
  place.to = move(place.to);
  const VekMathVector2D now = place.to - place.from;
  const bool isLength = !VekDimIsAngle(GetType()) && line.Norm() > 0 && now.Norm() > 0;
  const bool isAlong = isLength && before.Norm() > 0 && before.IsParallel(line);
  if (isAlong) {
    const VekMathTransformation2D turn(std::atan2(before ^ now, before * now), VekMathPoint2D());
    first = turn * first;
    second = turn * second;
  }
  place.lineFrom = place.from + first;
  place.lineTo = place.to + second;
  if (isLength && !isAlong)
    place.lineTo = place.lineFrom + line * ((place.lineTo - place.lineFrom) * line / line.SquareNorm());
  place.Keep(Fields());
  return Changed(S_OK);
}

// ---- Making dimensions ----

static VekIDrwDimDimension_var MakeDimension(VekBaseUnknown* view, int type, const VekMathPoint2D& position) {
  VekISpecObject_var made = VekAddViewElement(view, Keys::kFeature);
  if (!made) return nullptr;
  VekFields fields(made);
  fields.SetInteger(Keys::kType, type);
  fields.SetDoubles(Keys::kPosition, {position.GetX(), position.GetY()});
  const VekISpecObject_var early = fields.GetFeature(kEarly);
  fields.SetLink(kInfo, early ? VekFields(early).GetFeature(kInfo) : VekISpecObject_var());
  return made;
}

// What the dimension stands for in 3D: the feature, its constraint, and the element that is measured.
static void KeepSource(VekBaseUnknown* dimension, const VekISpecObject_var& feature,
                       const VekIDimCst_var& constraint, const VekBaseUnknown_var& element,
                       VekIDftLinkableObject* repInstance, VekISpecObject* sectionData) {
  const VekIDftGenDimInfo_var info = VekFields(dimension).GetFeature(kInfo);
  VekIDftLinkableObject_var source;
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(feature), repInstance, source.Receive());
  if (!info || !source) return;
  info->SetLinkedElements(source, sectionData, nullptr);
  info->SetLinkedFeature(VekISpecObject_var(constraint));
  if (element) info->SetLinkedGeometry(element);
}

static void CopyLink(const VekISpecAttrAccess_var& from, const VekISpecAttrAccess_var& to,
                     const char* attribute) {
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::GetExternalObject(from, from->GetAttrKey(attribute), 0, 0, 0, nullptr, link.Receive());
  if (link) VekDfsLinksToolbox::SetExternalObject(link, to, to->GetAttrKey(attribute));
}

static HRESULT TieTo(const VekIDimCst_var& constraint, VekBaseUnknown* dimension, const char* attribute,
                     VekIDftLinkableObject* repInstance) {
  VekIDftLinkableObject_var inContext;
  VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(constraint), repInstance, inContext.Receive());
  return VekISpecObject_var(dimension)->GetAttribute(attribute)->SetExternalObject(
      inContext ? VekBaseUnknown_var(inContext) : VekBaseUnknown_var(constraint));
}

static bool HasTolerance(const VekIDimCst_var& constraint) {
  const VekIParmTolerance_var value = constraint->GetValueParameter();
  return value && value->HasTolerance();
}

HRESULT VekEDrwDimension::ChangePlace(VekIDftLinkableObject* place) {
  const VekIDimCst_var constraint = GetConstraint();
  const VekIDftGenDimInfo_var info = Fields().GetFeature(kInfo);
  if (!constraint || !place) return E_FAIL;
  VekISpecObject_var feature;
  VekIBRepAccess_var element;
  if (info) info->GetElementFeatures(feature.Receive(), nullptr);
  if (info) info->GetLinkedGeometry(element.Receive());
  TieTo(constraint, GetImpl(0), Keys::kConstraint, place);
  if (feature) KeepSource(GetImpl(0), feature, constraint, element, place, nullptr);
  return Update();
}

HRESULT VekEDrwDimension::ChangeConstraint(VekIDimCst* constraint) {
  if (!constraint) return E_INVALIDARG;
  const VekIDimCst_var last = GetConstraint();
  const VekIDftLinkableObject_var place = vek::FindPlace(GetImpl(0), Keys::kConstraint);
  VekBaseUnknown_var e1, e2, e3;
  constraint->GetElements(nullptr, e1, e2, e3);
  TieTo(constraint, GetImpl(0), Keys::kConstraint, place);
  KeepSource(GetImpl(0), VekISpecObject_var(constraint)->GetFather(), constraint, e1, place, nullptr);
  Fields().SetInteger(Keys::kType, vek::GetDimensionType(constraint));
  // A tolerance goes with the constraint that told it.
  if ((!last || HasTolerance(last)) && !HasTolerance(constraint)) Fields().Unset(Keys::kTolerance);
  return Update();
}

VekIDimCst_var VekEDrwDimension::GetSubstitute() {
  const VekISpecAttrAccess_var access = GetImpl(0);
  VekIDftLinkableObject_var link;
  VekDfsLinksToolbox::GetExternalObject(access, access->GetAttrKey(kSubstitute), 0, 0, 0, nullptr,
                                        link.Receive());
  return link ? link->GetLinkedObject(0) : VekBaseUnknown_var();
}

HRESULT VekEDrwDimension::SetSubstitute(VekIDimCst* constraint) {
  if (!constraint) {
    if (Fields().IsSet(kSubstitute)) Fields().Unset(kSubstitute);
    return S_OK;
  }
  if (constraint->IsEqual(GetSubstitute())) return S_OK;
  return TieTo(constraint, GetImpl(0), kSubstitute, vek::FindPlace(GetImpl(0), Keys::kConstraint));
}

class VekEAnnFactory : public VekIAnnFactory {
  VEK_COMPONENT(VekEAnnFactory)
 public:
  VekIDrwDimDimension_var CreateDimensionFromConstraint(
      VekDrwDimType type, const VekIDimRepresentation_var& representation, const VekISpecObject_var& feature,
      const VekBaseUnknown_var&, VekIDftLinkableObject* repInstance, int mathIndex,
      const VekMathPoint2D& position, int, const VekMathTransformation&,
      VekISpecObject* sectionData) override {
    const VekDimMath* math = representation ? representation->GetDimMath(mathIndex) : nullptr;
    VekIDimCst_var constraint;
    VekBaseUnknown_var e1, e2, e3;
    if (math) math->GetElements(constraint, e1, e2, e3);
    if (!constraint) return nullptr;
    const VekIDrwDimDimension_var dimension = MakeDimension(GetImpl(0), type, position);
    TieTo(constraint, dimension, Keys::kConstraint, repInstance);
    KeepSource(dimension, feature, constraint, e1, repInstance, sectionData);
    VekIDrwDimDimensionMdl_var(dimension)->Update();
    return dimension;
  }

  VekIDrwDimDimension_var CreateDimensionFrom(VekIDrwDimDimension* dimension) override {
    VekFields from(dimension);
    VekRawColldouble position = from.GetDoubles(Keys::kPosition);
    if (!dimension || position.Size() < 2) return nullptr;
    VekIDrwDimDimension_var copy =
        MakeDimension(GetImpl(0), from.GetInteger(Keys::kType), {position[1], position[2]});
    const VekFields to(copy);
    for (const char* flag : {Keys::kOutOfSight, Keys::kDrawsCircle, Keys::kPlacedByHand, Keys::kRepeats})
      if (from.IsSet(flag)) to.SetBoolean(flag, from.GetBoolean(flag));
    for (const char* numbers : {Keys::kPoints, Keys::kShift, Keys::kTolerance})
      if (from.IsSet(numbers)) to.SetDoubles(numbers, from.GetDoubles(numbers));
    for (const char* number : {Keys::kValue, Keys::kTextValue, Keys::kLeader})
      if (from.IsSet(number)) to.SetDouble(number, from.GetDouble(number));
    for (const char* text : {Keys::kText, Keys::kThreadText})
      if (from.IsSet(text)) to.SetString(text, from.GetString(text));
    if (from.IsSet(Keys::kCount)) to.SetInteger(Keys::kCount, from.GetInteger(Keys::kCount));
    for (const char* source : {Keys::kConstraint, kSubstitute, Keys::kThread})
      if (from.IsSet(source))
        CopyLink(VekISpecAttrAccess_var(dimension), VekISpecAttrAccess_var(copy), source);
    return copy;
  }
};
VEK_EXTENSION(VekEAnnFactory, VekCodeExtension, "View")
VEK_ANSWERS(VekEAnnFactory, VekIAnnFactory)

void VekDimensionDefinition::SetDimElement(int index, VekBaseUnknown* element, const VekMathPoint2D&, int) {
  if (index == 0)
    element_ = element;
  else
    hasSecondElement_ = element != nullptr;
}

VekDrwDimFactory::VekDrwDimFactory(VekIView* view) : view_(view) {}

// The thread that a line of a view stands for, where the view shows it.
static VekIDftLinkableObject_var FindThreadBehind(const VekIDrawItem_var& line) {
  VekIDftLinkableObject_var feature;
  if (!line || FAILED(line->Get3DFeature(feature.Receive(), 1)) || !feature) return nullptr;
  return VekIPrtTechResThread_var(feature->GetLinkedObject(1)) ? feature : nullptr;
}

HRESULT VekDrwDimFactory::CreateDimension(const VekDimensionDefinition& definition,
                                          VekIDrwDimDimension_var& dimension) {
  const VekIDrwEltInView_var place = definition.GetElement();
  if (definition.HasSecondElement() || (place && place->GetView() != view_)) return E_INVALIDARG;
  const VekIDrawItem_var line = definition.GetElement();
  if (const VekIDftLinkableObject_var thread = FindThreadBehind(line))
    return CreateThreadDimension(definition, line, thread, dimension);
  const std::optional<VekMeasure> measure = VekMeasureCurve(
      definition.GetElement(), vek::GetMeasureKind(definition.GetType()), definition.GetShift());
  const VekISpecObject_var made = measure ? MakeDimension(view_, definition.GetType(), {}) : nullptr;
  if (!made) return E_FAIL;
  vek::KeepMeasure(made, *measure);
  if (line && definition.IsAssociative()) VekTieToEdge(view_, made, Keys::kEdge, line);
  dimension = made;
  return S_OK;
}

HRESULT VekDrwDimFactory::CreateThreadDimension(const VekDimensionDefinition& definition,
                                                const VekIDrawItem_var& line,
                                                const VekIDftLinkableObject_var& thread,
                                                VekIDrwDimDimension_var& dimension) {
  const VekISpecObject_var made = MakeDimension(view_, definition.GetType(), {});
  if (!made) return E_FAIL;
  // Where it was picked, which tells the copies of a pattern apart.
  const VekMathBox2D box = line->Get2DBox();
  const VekMathPoint2D picked = box.GetLow() + (box.GetHigh() - box.GetLow()) * 0.5;
  vek::KeepMeasure(made, {picked, picked, picked, picked});
  made->GetAttribute(Keys::kThread)->SetExternalObject(thread);
  const HRESULT answer = vek::DimensionReader(view_).Read(made);
  if (FAILED(answer)) {
    VekDibProtectedServices::DeleteSpecAndConnection(made);
    return answer;
  }
  if (!definition.IsAssociative()) VekFields(made).Unset(Keys::kThread);
  if (const VekIDftGenDimInfo_var info = VekFields(made).GetFeature(kInfo))
    info->SetLinkedElements(thread, nullptr, nullptr);
  dimension = made;
  return S_OK;
}

// ---- Dimensions and leaders follow the model ----

// Takes part in each update of a view, and reads its dimensions once all edges are there.
class VekDimensionUpdates : public VekIDftGenViewUpdateTransactions,
                            public VekIDftGenViewUpdateTransactionsInternal,
                            public VekIDftGenViewUpdateTransactionsPrivate {
  VEK_COMPONENT(VekDimensionUpdates)
 public:
  HRESULT GetKey(VekUnicodeString& key) override {
    key = "DimensionUpdates";
    return S_OK;
  }
  HRESULT BeginUpdate(VekDftGenContext*) override { return S_OK; }
  HRESULT AfterObjectsRetrieval(VekDftGenContext*, VekIDftGenRequestFactory*, Requests&, Requests&,
                                Requests&) override {
    return S_OK;
  }
  HRESULT EndUpdate(VekDftGenContext* context) override {
    VekIDftGenView_var generated;
    if (FAILED(VekDftGenContextToolbox::GetGenerativeView(context, generated.Receive()))) return E_FAIL;
    VekISpecObject_var feature = generated;
    const VekIView_var view = feature->GetFather();
    if (!view) return E_FAIL;
    vek::DimensionReader reader(view);
    for (const VekISpecObject_var& dimension : view->GetDimensions()) reader.Read(dimension);
    VekLayOutDimensions(view);
    vek::FollowEdges(view);
    return S_OK;
  }
  HRESULT HasAffectedTheUpdate(VekDftGenContext*, bool& affected) override {
    affected = false;
    return S_OK;
  }
  HRESULT IsCalledLast(bool& last) override {
    last = true;
    return S_OK;
  }
  HRESULT NeedsRequestOverrideMode(VekDftGenContext*, bool& needed) override {
    needed = false;
    return S_OK;
  }
};
VEK_EXTENSION(VekDimensionUpdates, VekStandalone)
VEK_ANSWERS(VekDimensionUpdates, VekIDftGenViewUpdateTransactions)
VEK_ANSWERS(VekDimensionUpdates, VekIDftGenViewUpdateTransactionsInternal)
VEK_ANSWERS(VekDimensionUpdates, VekIDftGenViewUpdateTransactionsPrivate)
VEK_CREATES(VekDimensionUpdates)
