// A text that a 3D source publishes for a view: at a point, or in the place of an edge of the model. Until
// there is a text it keeps the attributes that its source wants.
#pragma once

#include "dressup/symbolic_rep.h"
#include "platform/annotation/texts.h"
#include "platform/math/basics.h"

class VekDrwSRGeoReplTextImpl : public VekDrwSRImpl,
                                public VekIDftGenSRGeoReplText,
                                public VekIDftTextProperties {
  VEK_COMPONENT(VekDrwSRGeoReplTextImpl, VekDrwSRImpl)
 public:
  // The setters check little beyond null pointers; whether place and content suffice is decided in
  // CreateInView.
  HRESULT SetText(const VekUnicodeString& text) override;
  HRESULT GetText(VekUnicodeString* text) override;
  HRESULT SetTextProperties(VekBaseUnknown* properties, int range) override;
  HRESULT GetTextProperties(VekBaseUnknown** properties, int* range) override;
  HRESULT SetReplacedGeometry(VekBaseUnknown* geometry) override { return Keep(replaced_, geometry); }
  HRESULT GetReplacedGeometry(VekBaseUnknown** geometry) override;
  HRESULT SetTextAngle(int followsGeometry, double angle) override;
  HRESULT GetTextAngle(int* followsGeometry, double* angle) override;
  // The last of the two calls counts: after SetAnchor3D, GetAnchor2D answers E_FAIL until a point
  // in the view is set again.
  HRESULT SetAnchor3D(const VekMathPoint& point) override { return anchor_.Set(point); }
  HRESULT SetAnchor2D(const VekMathPoint2D& point) override { return anchor_.Set(point); }
  HRESULT GetAnchor3D(VekMathPoint* point) override { return anchor_.Get(point); }
  HRESULT GetAnchor2D(VekMathPoint2D* point) override { return anchor_.Get(point); }
  HRESULT SetLeaderKind(int kind) override;
  // The attachment is where the leader points. With one set, the anchor itself may lie where the
  // view keeps nothing.
  HRESULT SetAttachment3D(const VekMathPoint& point) override { return attachment_.Set(point); }
  HRESULT SetAttachment2D(const VekMathPoint2D& point) override { return attachment_.Set(point); }
  HRESULT GetAttachment3D(VekMathPoint* point) override { return attachment_.Get(point); }
  HRESULT GetAttachment2D(VekMathPoint2D* point) override { return attachment_.Get(point); }
  HRESULT SetLeaderSymbol(int symbol) override;
  HRESULT GetLeaderSymbol(int* symbol) override;
  // No template can be instantiated: such a text is not made, whatever its parameters.
  HRESULT SetTemplate(VekBaseUnknown* textTemplate, unsigned char withLinks) override;
  HRESULT SetTemplateWithParameters(VekBaseUnknown* textTemplate,
                                    const VekListValVekBaseUnknown_var& parameters,
                                    unsigned char withLinks) override;

// Attributes of the text. Getters fail until a value was set.
#define VEK_KEPT_INTEGER(Number)                                                                      \
  HRESULT GetDrwTextInteger##Number(int& value) override { return Read(drawing##Number##_, &value); } \
  HRESULT SetDrwTextInteger##Number(const int& value) override { return Write(drawing##Number##_, value); }
  // Each value is kept as given, -1 too, unlike the integers of VEK_KEPT, where -1 takes the value
  // away again.
  VEK_KEPT_INTEGER(1)
  VEK_KEPT_INTEGER(2)
  VEK_KEPT_INTEGER(3)
#undef VEK_KEPT_INTEGER
#define VEK_KEPT(Name, Type, isUnset)                                                \
  HRESULT GetText##Name(Type* value) override { return Read(text##Name##_, value); } \
  HRESULT SetText##Name(Type value) override {                                       \
    text##Name##_.reset();                                                           \
    return isUnset ? S_OK : Write(text##Name##_, value);                             \
  }
#define VEK_KEPT_FLAG(Number)                                                                            \
  HRESULT GetTextFlag##Number(unsigned char* value) override { return Read(flags_[Number - 1], value); } \
  HRESULT SetTextFlag##Number(unsigned char value) override {                                            \
    return Write(flags_[Number - 1], static_cast<unsigned char>(value != 0));                            \
  }
  VEK_KEPT(Real, double, value == 0)
  VEK_KEPT(Color, int, false)
  VEK_KEPT(Integer1, int, value == -1)
  VEK_KEPT(Integer2, int, value == -1)
  VEK_KEPT(Integer3, int, value == -1)
  VEK_KEPT(Integer4, int, value == -1)
  VEK_KEPT_FLAG(1)
  VEK_KEPT_FLAG(2)
  VEK_KEPT_FLAG(3)
  VEK_KEPT_FLAG(4)
  VEK_KEPT_FLAG(5)
  VEK_KEPT_FLAG(6)
  VEK_KEPT_FLAG(7)
#undef VEK_KEPT
#undef VEK_KEPT_FLAG
  HRESULT GetTextWideString(char16_t** text) override;
  // The string is set on the text once that is made. An empty one counts as not set, and the
  // getter then fails.
  HRESULT SetTextWideString(const char16_t* text) override;
  HRESULT GetTextString(VekUnicodeString& text) override;
  HRESULT SetTextString(const VekUnicodeString& text) override;

  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;

 private:
  // In space or in the view, as it was set last.
  struct Place {
    HRESULT Set(const VekMathPoint& point);
    HRESULT Set(const VekMathPoint2D& point);
    HRESULT Get(VekMathPoint* point) const { return Read(inSpace, point); }
    HRESULT Get(VekMathPoint2D* point) const { return Read(inView, point); }
    bool IsSet() const { return inSpace || inView; }
    // At most one of the two is filled, as each Set clears the other; both empty means that no
    // place was given.
    std::optional<VekMathPoint> inSpace;
    std::optional<VekMathPoint2D> inView;
  };
  // Where the text stands, and its direction: that of what it replaces.
  struct Anchor {
    VekMathPoint2D point;
    // The default lies along the horizontal axis of the view, so an anchor given as a point turns
    // the text by nothing more than angle_.
    VekMathVector2D along = {1, 0};
  };
  struct Made {
    VekIDrwText_var text;
    // Filled when Make creates a text with a leader; it stays null for templates and plain texts,
    // and ApplyTextPropertyValues then has no leader to colour.
    VekIDrwLeader_var leader;
  };
  // A null pointer is reported before a missing value: E_INVALIDARG first, E_FAIL after. On the
  // latter the target keeps what it held.
  template <class T>
  static HRESULT Read(const std::optional<T>& kept, T* value);
  template <class T>
  static HRESULT Write(std::optional<T>& kept, const T& value);

  // S_FALSE when an operator of the view takes the place away.
  HRESULT Find(const VekIView_var& view, const Place& place, VekMathPoint2D& point) const;
  std::optional<Anchor> FindReplaced(VekIUnknownList& views) const;
  Made Make(const VekIView_var& view, const VekMathPoint2D& anchor, const std::optional<VekMathPoint2D>& tip);
  VekIDrwText_var MakeFromTemplate(const VekIView_var& view, const VekMathPoint2D& anchor);
  void ApplyTextPropertyValues(const Made& made) const;

  // text_ is what the factory writes; wideString_ goes in afterwards as an attribute, unless it is
  // empty.
  VekUnicodeString text_, wideString_, string_;
  VekBaseUnknown_var replaced_, properties_;
  int propertyRange_ = -1;
  // When true, angle_ is added to the direction of the replaced geometry; otherwise it is the
  // whole angle in the view.
  bool followsGeometry_ = true;
  double angle_ = 0;  // in degrees
  Place anchor_, attachment_;
  // leaderKind_ is compared with 0 alone: 0 makes a plain text, anything else one with a leader
  // that is created with leaderSymbol_.
  int leaderKind_ = 0, leaderSymbol_ = 0;
  VekIDrwTextTemplate_var template_;
  bool isTemplateLinked_ = false;

  // An empty optional leaves the style of the text alone. Setting a real of 0 or an integer of -1
  // empties the field again; the colour takes every value.
  std::optional<double> textReal_;
  std::optional<int> textColor_, textInteger1_, textInteger2_, textInteger3_, textInteger4_;
  std::optional<int> drawing1_, drawing2_, drawing3_;
  // Flag n lives at index n - 1 and is stored as 0 or 1, whatever nonzero value was set.
  std::optional<unsigned char> flags_[7];
};

template <class T>
HRESULT VekDrwSRGeoReplTextImpl::Read(const std::optional<T>& kept, T* value) {
  if (!value) return E_INVALIDARG;
  if (!kept) return E_FAIL;
  *value = *kept;
  return S_OK;
}
template <class T>
HRESULT VekDrwSRGeoReplTextImpl::Write(std::optional<T>& kept, const T& value) {
  kept = value;
  return S_OK;
}
