#include "platform/annotation/dimensions.h"

#include <cstdio>

#include "platform/annotation/measured_edges.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/updates.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/sketch/planes.h"
#include "platform/sketch/sketch.h"

namespace {
constexpr char kDimension[] = "DrwDimension";
constexpr char kType[] = "DimensionType";
constexpr char kConstraint[] = "Constraint";
constexpr char kEdge[] = "MeasuredEdge";  // the tie to a generated edge
constexpr char kPoints[] = "Points";      // what is measured, then the dimension line: each from, to
constexpr char kPosition[] = "Position";  // of the text
constexpr char kValue[] = "Value";
constexpr char kText[] = "Text";
constexpr char kTolerance[] = "Tolerance";
constexpr char kMainFormat[] = "ToleranceFormat";
constexpr char kDualFormat[] = "DualToleranceFormat";
constexpr char kNoFormat[] = "                ";
constexpr char kInfo[] = "GenDimInfo";
constexpr char kOwnInfo[] = "OwnGenDimInfo";
}  // namespace

VEK_FEATURE_TYPES(dimensions,
                  {.name = kDimension,
                   .base = "DrwAnnotation",
                   .attributes = {{.name = kType, .kind = VekIntegerAttribute, .value = int(VekDimDistance)},
                                  {.name = kConstraint, .kind = VekExternalAttribute},
                                  {.name = kEdge, .kind = VekComponentAttribute},
                                  {.name = kPoints, .kind = VekRealAttribute, .list = true},
                                  {.name = kValue, .kind = VekRealAttribute},
                                  {.name = kText, .kind = VekStringAttribute},
                                  {.name = kTolerance, .kind = VekRealAttribute, .list = true},
                                  {.name = kMainFormat, .kind = VekStringAttribute, .value = kNoFormat},
                                  {.name = kDualFormat, .kind = VekStringAttribute},
                                  {.name = kOwnInfo, .kind = VekComponentAttribute}}})

static bool IsAngle(int type) {
  return type == VekDimAngle || type == VekDimSecondAngle;
}
static bool IsRadius(int type) {
  return (type >= VekDimRadius && type < VekDimDiameter) || type == 23;
}
static bool IsDiameter(int type) {
  return type >= VekDimDiameter && type <= 12;
}

// ---- Description ----

static VekDrwDimType TypeOf(const VekDimMath& math) {
  VekIDimCst_var constraint;
  VekBaseUnknown_var e1, e2, e3;
  math.GetElements(constraint, e1, e2, e3);
  if (!constraint) {
    const VekDimMathDftDim* extension = math.GetMathExtension();
    return extension && extension->GetLabel() == "Thread Diameter" ? VekDimDiameter : VekDimLength;
  }
  int radiusOrDiameter = 0;
  constraint->GetIntegerAttribute(0x4000, radiusOrDiameter);
  switch (constraint->GetTypeCode()) {
    case VekCstLength:
      return VekDimLength;
    case VekCstAngle:
      return VekDimAngle;
    case VekCstRadius:
    case VekCstCylinder:
      return radiusOrDiameter >= 2 ? VekDimDiameter : VekDimRadius;
    default:
      return VekDimDistance;
  }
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
  status_ = along && faces ? VekDimGood : VekDimHidden;
}

// ---- What is measured ----

static VekMeasure GetMeasure(const VekFields& dimension) {
  const VekRawColldouble xy = dimension.GetDoubles(kPoints);
  if (xy.Size() < 8) return {};
  return {{xy[1], xy[2]}, {xy[3], xy[4]}, {xy[5], xy[6]}, {xy[7], xy[8]}, dimension.GetDouble(kValue)};
}
static void SetMeasure(const VekFields& dimension, const VekMeasure& measure) {
  VekRawColldouble xy;
  for (const VekMathPoint2D& point : {measure.from, measure.to, measure.lineFrom, measure.lineTo})
    xy.Append(point.GetX()), xy.Append(point.GetY());
  dimension.SetDoubles(kPoints, xy);
  dimension.SetDoubles(kPosition, {(xy[5] + xy[7]) / 2, (xy[6] + xy[8]) / 2});
  dimension.SetDouble(kValue, measure.value);
}

// Reads the edge again, which may have moved. Without it there is no value: an old one would be wrong.
static HRESULT MeasureAgain(VekBaseUnknown* dimension, VekMeasuredEdges& edges) {
  const VekFields fields(dimension);
  const VekMeasure last = GetMeasure(fields);
  std::optional<VekMeasure> now =
      edges.Measure(fields.GetFeature(kEdge), last, IsDiameter(fields.GetInteger(kType)));
  if (!now) {
    fields.Unset(kValue);
    return E_FAIL;
  }
  const VekMathVector2D aside = last.lineFrom - last.from;
  now->lineFrom += aside, now->lineTo += aside;
  SetMeasure(fields, *now);
  return S_OK;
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
                         public VekIDrwProperties {
  VEK_COMPONENT(VekEDrwDimension)
 public:
  VekIDimCst_var GetConstraint() override {
    VekBaseUnknown_var constraint;
    VekISpecObject_var(GetImpl(0))->GetAttribute(kConstraint)->GetExternalObject(0, 0, constraint);
    return constraint;
  }
  int GetStatus() override { return Fields().GetInteger("Forced"); }
  int GetType() override { return Fields().GetInteger(kType); }
  HRESULT SetTolerance(double first, double second, int, int) override {
    return Changed(Fields().SetDoubles(kTolerance, {first, second}));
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
    if (Fields().IsSet(kEdge)) {
      VekIHlrView_var generated;
      if (VekIDftView_var view = VekIDrwEltInView_var(GetImpl(0))->GetView())
        view->GetGenView(VekIHlrView::ClassId(), generated.ReceiveAny());
      VekMeasuredEdges edges(generated);
      return Changed(generated ? MeasureAgain(GetImpl(0), edges) : E_FAIL);
    }
    VekIDimCst_var constraint = GetConstraint();
    VekIParmAsStored_var value = constraint ? constraint->GetValueParameter() : VekBaseUnknown_var();
    if (value) Fields().SetDouble(kValue, value->GetStoredValue());
    return Changed(value ? S_OK : E_FAIL);
  }
  HRESULT SetText(const VekUnicodeString& text) override { return Changed(Fields().SetString(kText, text)); }
  int GetSecondKind() override { return 0; }
  int GetState() override { return Fields().GetInteger("State"); }
  HRESULT SetState(int state) override { return Fields().SetInteger("State", state); }
  HRESULT ChangeView(VekIDftView* view) override {
    VekISpecObject_var self = GetImpl(0), from = self->GetFather(), into = view;
    if (!into || !into->GetAttribute(kViewElements)) return E_INVALIDARG;
    if (from == into) return S_FALSE;
    HRESULT rc =
        self->ChangeFather(from->GetAttribute(kViewElements), into, into->GetAttribute(kViewElements));
    VekDibVisuEventsToolbox::DispatchModify(from);
    VekDibVisuEventsToolbox::DispatchModify(into);
    return rc;
  }
  HRESULT ApplyDefaults(int) override { return S_OK; }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  HRESULT Changed(HRESULT rc) {
    VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
    return rc;
  }
};
VEK_EXTENSION(VekEDrwDimension, VekCodeExtension, kDimension)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDimDimension)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDimValue)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDimDimensionMdl)
VEK_ANSWERS(VekEDrwDimension, VekIDrwDrwDimMdl)
VEK_ANSWERS(VekEDrwDimension, VekIDrwProperties)

// ---- Making dimensions ----

static VekIDrwDimDimension_var MakeDimension(VekBaseUnknown* view, int type, const VekRawColldouble& points,
                                             const VekMathPoint2D& position) {
  VekISpecObject_var made = VekAddViewElement(view, kDimension), info;
  if (!made) return nullptr;
  VekFields fields(made);
  fields.SetInteger(kType, type);
  fields.SetDoubles(kPoints, points);
  fields.SetDoubles(kPosition, {position.GetX(), position.GetY()});
  if (SUCCEEDED(VekOsmSUHandler(kInfo).Instanciate(info, made->GetFeatContainer()))) {
    made->GetAttribute(kOwnInfo)->SetSpecObject(info);
    fields.SetLink(kInfo, info);
  }
  return made;
}

class VekEAnnFactory : public VekIAnnFactory {
  VEK_COMPONENT(VekEAnnFactory)
 public:
  VekIDrwDimDimension_var CreateDimensionFromConstraint(
      VekDrwDimType type, const VekIDimRepresentation_var& representation, const VekISpecObject_var&,
      const VekBaseUnknown_var&, VekIDftLinkableObject* repInstance, int mathIndex,
      const VekMathPoint2D& position, int, const VekMathTransformation& toView, VekISpecObject*) override {
    VekDimMath* math = representation ? representation->GetDimMath(mathIndex) : nullptr;
    VekMathPoint ends[4];
    VekRawColldouble points;
    VekDftGenCoordConvertor convertor(GetImpl(0));
    if (!math) return nullptr;
    math->GetMeasuredPoints(ends[0], ends[1]);
    math->GetDimLinePoints(ends[2], ends[3]);
    for (const VekMathPoint& end : ends) {
      VekMathPoint2D flat;
      if (FAILED(convertor.SpaceToView(toView * end, flat))) return nullptr;
      points.Append(flat.GetX());
      points.Append(flat.GetY());
    }
    VekIDrwDimDimension_var dimension = MakeDimension(GetImpl(0), type, points, position);
    VekIDimCst_var constraint;
    VekBaseUnknown_var e1, e2, e3;
    math->GetElements(constraint, e1, e2, e3);
    if (!dimension || !constraint) return dimension;
    VekIDftLinkableObject_var inContext;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(constraint), repInstance, inContext.Receive());
    VekISpecObject_var(dimension)
        ->GetAttribute(kConstraint)
        ->SetExternalObject(inContext ? VekBaseUnknown_var(inContext) : VekBaseUnknown_var(constraint));
    VekIDrwDimDimensionMdl_var(dimension)->Update();
    return dimension;
  }

  VekIDrwDimDimension_var CreateDimensionFrom(VekIDrwDimDimension* dimension) override {
    VekFields from(dimension);
    VekRawColldouble position = from.GetDoubles(kPosition);
    if (!dimension || position.Size() < 2) return nullptr;
    VekIDrwDimDimension_var copy = MakeDimension(GetImpl(0), from.GetInteger(kType), from.GetDoubles(kPoints),
                                                 {position[1], position[2]});
    VekFields to(copy);
    if (from.IsSet(kValue)) to.SetDouble(kValue, from.GetDouble(kValue));
    if (from.IsSet(kText)) to.SetString(kText, from.GetString(kText));
    if (from.IsSet(kTolerance)) to.SetDoubles(kTolerance, from.GetDoubles(kTolerance));
    if (VekIDimCst_var constraint = dimension->GetConstraint())
      VekISpecObject_var(copy)->GetAttribute(kConstraint)->SetExternalObject(constraint);
    return copy;
  }
};
VEK_EXTENSION(VekEAnnFactory, VekCodeExtension, "View")
VEK_ANSWERS(VekEAnnFactory, VekIAnnFactory)

void VekDimensionDefinition::SetDimElement(int index, VekBaseUnknown* element, const VekMathPoint2D&, int) {
  if (index == 0) element_ = element;
}

VekDrwDimFactory::VekDrwDimFactory(VekIView* view) : view_(view) {}

HRESULT VekDrwDimFactory::CreateDimension(const VekDimensionDefinition& definition,
                                          VekIDrwDimDimension_var& dimension) {
  const VekBaseUnknown_var element = definition.GetElement();
  const std::optional<VekMeasure> measure =
      VekMeasureCurve(element, IsDiameter(definition.GetType()), definition.GetShift());
  if (!measure) return E_FAIL;
  const VekISpecObject_var made = MakeDimension(view_, definition.GetType(), {}, {});
  if (!made) return E_FAIL;
  SetMeasure(VekFields(made), *measure);
  if (VekIDrawItem_var edge = element; edge && definition.IsAssociative()) VekTieToEdge(made, kEdge, edge);
  dimension = made;
  return S_OK;
}

// ---- Dimensions follow their edges ----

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
    VekMeasuredEdges edges(feature);
    for (const VekISpecObject_var& dimension : view->GetDimensions()) {
      if (!VekFields(dimension).IsSet(kEdge)) continue;
      MeasureAgain(dimension, edges);
      VekDibVisuEventsToolbox::DispatchModify(dimension);
    }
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

// ---- How dimensions look ----

class VekDimensionShape : public VekExtElementVisu {
  VEK_COMPONENT(VekDimensionShape, VekExtElementVisu)
 public:
  VekRep* BuildRep() override {
    VekFields fields(GetImpl(0));
    VekRawColldouble xy = fields.GetDoubles(kPoints);
    if (xy.Size() < 8) return nullptr;
    paper_ = 1 / GetScale();
    bag_ = Vek2DBagRep::CreateRep();
    VekMathPoint2D p1(xy[1], xy[2]), p2(xy[3], xy[4]), l1(xy[5], xy[6]), l2(xy[7], xy[8]);
    int type = fields.GetInteger(kType);
    if (IsAngle(type))
      DrawAngle(p1, p2, l1, l2);
    else
      DrawLine(p1, p2, l1, l2, IsRadius(type));
    VekShowObject(*bag_, GetImpl(0));
    return bag_;
  }

 private:
  // Sizes on paper, in millimetres.
  static constexpr double kTextHeight = 3.5, kHead = 3, kGap = 1, kOverrun = 2;

  VekUnicodeString GetText() {
    VekFields fields(GetImpl(0));
    int type = fields.GetInteger(kType);
    char number[40];
    std::snprintf(number, sizeof number, "%.2f", fields.GetDouble(kValue));
    std::string text = number;
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    if (!fields.IsSet(kValue)) text = std::string("?");
    text = (IsDiameter(type) ? "\u2300" : IsRadius(type) ? "R" : "") + text + (IsAngle(type) ? "\u00B0" : "");
    if (fields.IsSet(kText)) text = fields.GetString(kText).ToStdString();
    VekRawColldouble tolerance = fields.GetDoubles(kTolerance);
    if (tolerance.Size() == 2 && (tolerance[1] != 0 || tolerance[2] != 0)) {
      std::snprintf(number, sizeof number, " %+.3g/%+.3g", tolerance[1], tolerance[2]);
      text += number;
    }
    return text;
  }

  static void Narrow(const VekMathPoint2D& point, float out[2]) {
    out[0] = static_cast<float>(point.GetX()), out[1] = static_cast<float>(point.GetY());
  }
  void Add(VekRep* rep) {
    VekGraphicAttributeSet thin;
    thin.SetThickness(1);
    rep->SetGraphicAttributeSet(thin);
    bag_->AddChild(rep);
  }
  void AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to) {
    float a[2], b[2];
    Narrow(from, a), Narrow(to, b);
    Add(Vek2DLineRep::CreateRep(a, b));
  }
  void AddHead(const VekMathPoint2D& tip, const VekMathVector2D& direction) {
    constexpr float kHeadAngle = 30;
    float at[2];
    Narrow(tip, at);
    const float along[] = {static_cast<float>(direction.GetX()), static_cast<float>(direction.GetY())};
    Add(Vek2DArrowSymbolRep::CreateRep(at, along, static_cast<float>(kHead * paper_), kHeadAngle,
                                       VekFilledArrow));
  }
  // Above the line, to be read from below or from the right.
  void AddText(const VekMathPoint2D& middle, const VekMathVector2D& direction) {
    double angle = std::atan2(direction.GetY(), direction.GetX());
    constexpr double kNearlyUpright = 1e-6;
    if (angle > VekPIBY2 + kNearlyUpright) angle -= VekPI;
    if (angle <= -VekPIBY2 + kNearlyUpright) angle += VekPI;
    float at[2];
    Narrow(middle + VekMathVector2D(-std::sin(angle), std::cos(angle)) * (kGap * paper_), at);
    Add(Vek2DTextRep::CreateRep(new Vek2DTextGP(at, GetText(), static_cast<float>(kTextHeight * paper_),
                                                static_cast<float>(angle), Vek2DTextGP::kMiddle)));
  }

  void DrawLine(const VekMathPoint2D& p1, const VekMathPoint2D& p2, const VekMathPoint2D& l1,
                const VekMathPoint2D& l2, bool isRadius) {
    VekMathVector2D along = l2 - l1;
    if (along.SquareNorm() == 0) return;
    for (const auto& [from, to] : {std::pair(p1, l1), std::pair(p2, l2)}) {
      VekMathVector2D extension = to - from;
      double length = extension.Norm();
      if (length <= kGap * paper_) continue;
      extension = extension * (1 / length);
      AddLine(from + extension * (kGap * paper_), to + extension * (kOverrun * paper_));
    }
    AddLine(l1, l2);
    if (!isRadius) AddHead(l1, along * -1);
    AddHead(l2, along);
    // A text that is too long for its line stands behind the end of it.
    double width = Vek2DTextGP::GetWidth(GetText(), kTextHeight * paper_), length = along.Norm();
    VekMathPoint2D middle = l1 + along * 0.5;
    if (width + 2 * kHead * paper_ > length) {
      VekMathVector2D outwards = along * (1 / length);
      AddLine(l2, l2 + outwards * (width + 2 * kHead * paper_));
      middle = l2 + outwards * (width / 2 + 1.5 * kHead * paper_);
    }
    AddText(middle, along);
  }

  // The arc around the point where both sides meet.
  void DrawAngle(const VekMathPoint2D& p1, const VekMathPoint2D& p2, const VekMathPoint2D& l1,
                 const VekMathPoint2D& l2) {
    double t = 0, u = 0;
    if (VekMathLine2D(p1, l1).Intersect(VekMathLine2D(p2, l2), t, u) != 1) return;
    VekMathPoint2D center = VekMathLine2D(p1, l1).Eval(t);
    VekMathVector2D first = l1 - center, second = l2 - center;
    if (first.SquareNorm() == 0 || second.SquareNorm() == 0) return;
    if ((first ^ second) < 0) std::swap(first, second);
    double radius = std::max(first.Norm(), second.Norm()), start = std::atan2(first.GetY(), first.GetX()),
           sweep = std::atan2(first ^ second, first * second);
    float middle[2];
    Narrow(center, middle);
    Add(Vek2DArcCircleRep::CreateRep(middle, static_cast<float>(radius), static_cast<float>(start),
                                     static_cast<float>(start + sweep)));
    auto at = [&](double angle) {
      return center + VekMathVector2D(std::cos(angle), std::sin(angle)) * radius;
    };
    AddHead(at(start), {std::sin(start), -std::cos(start)});
    AddHead(at(start + sweep), {-std::sin(start + sweep), std::cos(start + sweep)});
    double half = start + sweep / 2;
    AddText(at(half), {-std::sin(half), std::cos(half)});
  }

  Vek2DBagRep* bag_ = nullptr;
  double paper_ = 1;
};
VEK_EXTENSION(VekDimensionShape, VekDataExtension, kDimension)
VEK_ANSWERS(VekDimensionShape, VekI2DGeoVisu)
