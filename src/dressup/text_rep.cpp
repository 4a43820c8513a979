/*
 * Turns a text that a source has described through setters into a drawn text. The setters record
 * values; CreateInView then finds the tip of the leader and the anchor, lets Make create the text,
 * plain, with a leader or from a template, and applies properties, angle and the attributes that
 * were set. The anchor is a given place or, failing that, the middle of the drawn curves of the
 * replaced geometry, found by FindReplaced. What is set after CreateInView no longer reaches the
 * text it made.
 */
#include "dressup/text_rep.h"

#include <cmath>

#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/links.h"
#include "platform/sketch/curves.h"

VEK_EXTENSION(VekDrwSRGeoReplTextImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwSRGeoReplTextImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwSRGeoReplTextImpl, VekIDftGenSRGeoReplText)
VEK_ANSWERS(VekDrwSRGeoReplTextImpl, VekIDftTextProperties)

using Text = VekDrwSRGeoReplTextImpl;

// ---- What is set and asked ----

HRESULT Text::Place::Set(const VekMathPoint& point) {
  // Clearing the other form keeps at most one of the two set; Find would otherwise let the point
  // in space win over a newer one in the view.
  inView.reset();
  return Write(inSpace, point);
}
HRESULT Text::Place::Set(const VekMathPoint2D& point) {
  inSpace.reset();
  return Write(inView, point);
}

HRESULT Text::SetText(const VekUnicodeString& text) {
  text_ = text;
  return S_OK;
}
HRESULT Text::GetText(VekUnicodeString* text) {
  // The optional made here is always filled, so an empty text reads as a success and a null
  // pointer is the one failure.
  return Read(std::optional(text_), text);
}
HRESULT Text::SetTextProperties(VekBaseUnknown* properties, int range) {
  if (!properties) return E_INVALIDARG;
  properties_ = properties;
  propertyRange_ = range;
  return S_OK;
}
HRESULT Text::GetTextProperties(VekBaseUnknown** properties, int* range) {
  if (!properties_) return E_FAIL;
  if (!properties || !range) return E_INVALIDARG;
  *range = propertyRange_;
  return properties_.GiveTo(properties);
}
HRESULT Text::GetReplacedGeometry(VekBaseUnknown** geometry) {
  return replaced_ ? HandOut(replaced_, geometry) : E_FAIL;
}
HRESULT Text::SetTextAngle(int followsGeometry, double angle) {
  followsGeometry_ = followsGeometry != 0;
  angle_ = angle;
  return S_OK;
}
HRESULT Text::GetTextAngle(int* followsGeometry, double* angle) {
  if (!followsGeometry || !angle) return E_INVALIDARG;
  *followsGeometry = followsGeometry_;
  *angle = angle_;
  return S_OK;
}
HRESULT Text::SetLeaderKind(int kind) {
  leaderKind_ = kind;
  return S_OK;
}
HRESULT Text::SetLeaderSymbol(int symbol) {
  leaderSymbol_ = symbol;
  return S_OK;
}
HRESULT Text::GetLeaderSymbol(int* symbol) {
  return Read(std::optional(leaderSymbol_), symbol);
}

HRESULT Text::SetTemplate(VekBaseUnknown* textTemplate, unsigned char withLinks) {
  return SetTemplateWithParameters(textTemplate, {}, withLinks);
}
HRESULT Text::SetTemplateWithParameters(VekBaseUnknown* textTemplate, const VekListValVekBaseUnknown_var&,
                                        unsigned char withLinks) {
  // A refused template leaves the former one and its link flag untouched.
  if (!textTemplate) return E_INVALIDARG;
  const VekIDrwTextTemplate_var found = textTemplate;
  if (!found) return E_FAIL;
  template_ = found;
  isTemplateLinked_ = withLinks != 0;
  return S_OK;
}

// The caller receives an array to release with delete[], as ApplyTextPropertyValues does through
// its unique_ptr.
HRESULT Text::GetTextWideString(char16_t** text) {
  if (!text) return E_INVALIDARG;
  if (wideString_.IsEmpty()) return E_FAIL;
  *text = wideString_.ConvertToUTF16();
  return S_OK;
}
HRESULT Text::SetTextWideString(const char16_t* text) {
  if (!text) return E_INVALIDARG;
  wideString_.BuildFromUTF16(text);
  return S_OK;
}
HRESULT Text::GetTextString(VekUnicodeString& text) {
  text = string_;
  return S_OK;
}
HRESULT Text::SetTextString(const VekUnicodeString& text) {
  string_ = text;
  return S_OK;
}

// ---- In the view ----

static double AngleOf(const VekMathVector2D& direction) {
  // In degrees, to match angle_: (1, 1) gives 45 and (1, -1) gives -45.
  return std::atan2(direction.GetY(), direction.GetX()) * 180 / VekPI;
}

// Needs a place, which is an anchor or replaced geometry, and a content, which is a text or a
// template; lacking either is E_INVALIDARG, as is a list that does not hold exactly one view. A
// place that cannot be found or a text that cannot be made gives E_FAIL.
HRESULT Text::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!views || !elements || (!replaced_ && !anchor_.IsSet()) || (text_.IsEmpty() && !template_))
    return E_INVALIDARG;
  const std::vector<VekIView_var> shown = GetViews(views);
  if (shown.size() != 1) return E_INVALIDARG;
  const VekIView_var& view = shown.front();
  if (!view) return E_FAIL;

  std::optional<VekMathPoint2D> tip;
  // Any answer but S_OK stops here, S_FALSE included: a text whose leader would point at something
  // the view does not keep is not drawn.
  if (attachment_.IsSet() && Find(view, attachment_, tip.emplace()) != S_OK) return E_FAIL;
  Anchor anchor;
  if (!anchor_.IsSet()) {
    const std::optional<Anchor> replaced = FindReplaced(*views);
    if (!replaced) return E_FAIL;
    anchor = *replaced;
  }
  // What is drawn has passed the operators of the view, and stands in its place.
  const HRESULT kept = anchor_.IsSet() ? Find(view, anchor_, anchor.point) : S_OK;
  // With its leader a text may stand beside what is shown.
  if (FAILED(kept) || (kept == S_FALSE && !tip)) return E_FAIL;

  const Made made = Make(view, anchor.point, tip);
  if (!made.text) return E_FAIL;
  if (properties_) {
    // A negative range stands for the whole text: for a text of 5 characters 6 is passed on, and
    // for a set range of 3 it is 4.
    const int range = propertyRange_ < 0 ? text_.GetLength() : propertyRange_;
    made.text->ApplyProperties(range + 1, properties_, "");
  }
  // An anchor that was given has the direction (1, 0), which adds 0. For replaced geometry along
  // (1, 1) and an angle_ of 10 the text stands at 55 degrees.
  const double angle = angle_ + (followsGeometry_ ? AngleOf(anchor.along) : 0);
  if (angle != 0) VekIDrwAnnotation_var(made.text)->SetAngle(angle);
  ApplyTextPropertyValues(made);
  return Finish(made.text, elements);
}

HRESULT Text::Find(const VekIView_var& view, const Place& place, VekMathPoint2D& point) const {
  point = place.inView.value_or(VekMathPoint2D());
  if (place.inSpace && FAILED(VekDftGenCoordConvertor(view).SpaceToView(*place.inSpace, point)))
    return E_FAIL;
  return IsPointKept(view, point, place.inSpace ? &*place.inSpace : nullptr) ? S_OK : S_FALSE;
}

// In the middle of what is drawn of it in its instance, along the longest piece, and never upside down.
std::optional<Text::Anchor> Text::FindReplaced(VekIUnknownList& views) const {
  VekIDftGenGeomAccess_var geometry;
  VekIUnknownList_var curves;
  if (FAILED(views.Item(0, VekIDftGenGeomAccess::ClassId(), geometry.ReceiveAny())) ||
      geometry->GetGeneratedItemsFromGeometry(IDMCurve2D::ClassId(), replaced_, instanceContext_,
                                              curves.Receive()) != S_OK)
    return std::nullopt;
  VekMathVector2D sum, longest;
  int count = 0;
  IDMCurve2D_var curve;
  for (; SUCCEEDED(curves->Item(count, IDMCurve2D::ClassId(), curve.ReceiveAny())); ++count) {
    double start[2], end[2];
    if (FAILED(curve->GetEndPoints(start, end))) return std::nullopt;
    // Both ends are summed, hence the division by 2 * count below. Pieces from (0, 0) to (10, 0)
    // and on to (10, 4) sum to (30, 4), which over 4 gives the anchor (7.5, 1).
    sum = sum + VekMathVector2D(start[0] + end[0], start[1] + end[1]);
    const VekMathVector2D along(end[0] - start[0], end[1] - start[1]);
    if (along.SquareNorm() > longest.SquareNorm()) longest = along;
  }
  if (!count) return std::nullopt;
  // A direction that points left is reversed, so AngleOf stays between -90 and 90 degrees.
  if (longest.GetX() < 0) longest = longest * -1.0;
  Anchor anchor{VekMathPoint2D() + sum / (2 * count)};
  // A closed curve has no chord; if all pieces are such, the default direction (1, 0) remains.
  if (longest.SquareNorm() > 0) anchor.along = longest;
  return anchor;
}

Text::Made Text::Make(const VekIView_var& view, const VekMathPoint2D& anchor,
                      const std::optional<VekMathPoint2D>& tip) {
  // A template decides alone: text_ and the leader settings are not read here.
  if (template_) return {MakeFromTemplate(view, anchor), nullptr};
  const VekIAnnBaseFactory_var factory = view;
  if (!factory) return {};
  if (leaderKind_ == 0) return {factory->CreateText(anchor.GetX(), anchor.GetY(), text_), nullptr};
  Made made;
  made.text = factory->CreateTextWithLeader(leaderSymbol_, anchor.GetX(), anchor.GetY(), text_,
                                            made.leader.Receive());
  VekListVal<VekMathPoint2D> points;
  if (made.leader && SUCCEEDED(made.leader->GetPoints(points)) && points.Size()) {
    const VekMathPoint2D end = tip.value_or(anchor);
    // The last point of the leader is its tip: with 3 points, index 2 is moved to the attachment,
    // or to the anchor when none was set.
    made.leader->SetPoint(points.Size() - 1, end.GetX(), end.GetY());
  }
  return made;
}

VekIDrwText_var Text::MakeFromTemplate(const VekIView_var& view, const VekMathPoint2D& anchor) {
  VekIDrwText_var text;
  VekIDftLinkableObject_var origin;
  // A catalog template needs the link to its origin; if that cannot be built, the template is
  // instantiated directly, like one from no catalog.
  if (!template_->IsCatalogTemplate() || FAILED(BuildOriginLink(origin.Receive())))
    VekAnnTemplateInstantiationServices::Instantiate(template_, view, anchor, text.Receive());
  else if (isTemplateLinked_)
    VekDrwTextTemplateInstantiationServices::InstantiateWithLinks(template_, origin, view, anchor,
                                                                  text.Receive());
  else
    VekDrwTextTemplateInstantiationServices::InstantiateFromCatalog(template_, origin, view, anchor,
                                                                    text.Receive());
  return text;
}

// What was not set stays as the style of texts has it.
void Text::ApplyTextPropertyValues(const Made& made) const {
  const VekIDftTextProperties_var text = made.text;
  if (!text) return;
  if (textColor_) {
    text->SetTextColor(*textColor_);
    int red, green, blue, fourth;
    DecodeRGB(*textColor_, red, green, blue, fourth);
    if (VekILineicGraphicProperties_var leader = made.leader) leader->SetColor(red, green, blue);
  }
  using SetFlag = HRESULT (VekIDftTextProperties::*)(unsigned char);
  static constexpr SetFlag kFlags[] = {
      &VekIDftTextProperties::SetTextFlag1, &VekIDftTextProperties::SetTextFlag2,
      &VekIDftTextProperties::SetTextFlag3, &VekIDftTextProperties::SetTextFlag4,
      &VekIDftTextProperties::SetTextFlag5, &VekIDftTextProperties::SetTextFlag6,
      &VekIDftTextProperties::SetTextFlag7};
  auto flag = std::begin(flags_);
  // kFlags and flags_ run side by side, so their order must agree: the first setter belongs to
  // flags_[0]. A flag that was set to 0 is treated like one that was not set.
  for (const SetFlag set : kFlags)
    if ((flag++)->value_or(0)) (text.Get()->*set)(1);
  if (textInteger1_) text->SetTextInteger1(*textInteger1_);
  if (textInteger2_) text->SetTextInteger2(*textInteger2_);
  if (textInteger3_) text->SetTextInteger3(*textInteger3_);
  if (textInteger4_) text->SetTextInteger4(*textInteger4_);
  if (!wideString_.IsEmpty()) {
    const std::unique_ptr<char16_t[]> wide(wideString_.ConvertToUTF16());
    text->SetTextWideString(wide.get());
  }
  if (textReal_) text->SetTextReal(*textReal_);
  if (const VekIDrwTextProperties_var drawing = made.text) {
    if (drawing1_) drawing->SetInteger1(&*drawing1_);
    if (drawing2_) drawing->SetInteger2(&*drawing2_);
    if (drawing3_) drawing->SetInteger3(&*drawing3_);
  }
  text->Operation95(0);
}
