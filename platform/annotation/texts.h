// Texts of a view, their leaders, arrows of callouts, and fonts.
//
// One text object answers all interfaces of texts; operations of the same name do the same. Positions are
// those of the view, font sizes and lengths of arrows are millimetres on paper. Angles are in degrees,
// counter-clockwise.
//
// Anchor codes: the last digit tells which point of the text lies at its position, 1 to 9, column by column
// from the left, each from top to bottom: 3 is lower left, 5 the middle. The tens choose the frame measured.
#pragma once

#include "platform/drafting/leaders.h"
#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"
#include "platform/styles/text_properties.h"

VEK_HANDLES(VekI2DDitto);
VEK_HANDLES(VekI2DLine);
VEK_HANDLES(VekICkeParm);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftStyle);
VEK_HANDLES(VekIView);

// ---- Texts ----

class VekIDrwText : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwText)
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
  // Lays the text out anew.
  virtual void Refresh() = 0;
  // Lower left, lower right, upper left, upper right, along the text.
  virtual HRESULT GetBoundingBox(VekMathPoint2D corners[4]) = 0;
  virtual HRESULT GetString(int, int, VekUnicodeString& text) = 0;
  virtual HRESULT SetString(const VekUnicodeString& text) = 0;
  // The text shows the parameter's value from now on.
  virtual HRESULT SetParameterLink(int, VekICkeParm* parameter, const VekUnicodeString& format) = 0;
  virtual HRESULT GetAnchorPoint(int& code) = 0;
  virtual HRESULT SetAnchorPoint(int code) = 0;
  virtual HRESULT ApplyProperties(int length, VekBaseUnknown* properties, const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIDrwText);

// The same text for clients.
class VekIDftText : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftText)
};
VEK_HANDLES(VekIDftText);

class VekIDrwAnnotation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwAnnotation)
  virtual HRESULT GetAngle(double& degrees) = 0;
  virtual HRESULT SetAngle(double degrees) = 0;
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
};
VEK_HANDLES(VekIDrwAnnotation);

class VekIDrwAnnotationComponent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwAnnotationComponent)
  virtual HRESULT GetPosition(double& x, double& y) = 0;
  virtual HRESULT SetPosition(double x, double y) = 0;
  // Fails without a frame.
  virtual HRESULT GetFrame(int& type) = 0;
  virtual HRESULT GetFramePoints(VekMathPoint2D points[4]) = 0;
  virtual HRESULT GetLevelMode(int& mode) = 0;
  virtual HRESULT GetLevel(double& level) = 0;
  virtual HRESULT SetLevel(double level) = 0;
  virtual HRESULT SetDisplayMode(int mode) = 0;
};
VEK_HANDLES(VekIDrwAnnotationComponent);

// Attributes that clients give a text. Getters fail until a value was set.
#define VEK_TEXT_ATTRIBUTE(Name, Type)            \
  virtual HRESULT GetText##Name(Type* value) = 0; \
  virtual HRESULT SetText##Name(Type value) = 0;
class VekIDftTextProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftTextProperties)
  // A new array, which the caller deletes.
  virtual HRESULT GetTextWideString(char16_t** text) = 0;
  virtual HRESULT SetTextWideString(const char16_t* text) = 0;
  VEK_TEXT_ATTRIBUTE(Real, double)
  VEK_TEXT_ATTRIBUTE(Flag1, unsigned char)
  VEK_TEXT_ATTRIBUTE(Flag2, unsigned char)
  VEK_TEXT_ATTRIBUTE(Flag3, unsigned char)
  VEK_TEXT_ATTRIBUTE(Flag4, unsigned char)
  VEK_TEXT_ATTRIBUTE(Flag5, unsigned char)
  VEK_TEXT_ATTRIBUTE(Flag6, unsigned char)
  VEK_TEXT_ATTRIBUTE(Flag7, unsigned char)
  VEK_TEXT_ATTRIBUTE(Integer1, int)
  VEK_TEXT_ATTRIBUTE(Integer2, int)
  VEK_TEXT_ATTRIBUTE(Integer3, int)
  virtual HRESULT GetTextString(VekUnicodeString& text) = 0;
  virtual HRESULT SetTextString(const VekUnicodeString& text) = 0;
  VEK_TEXT_ATTRIBUTE(Color, int)
  VEK_TEXT_ATTRIBUTE(Integer4, int)
  virtual HRESULT Operation95(int) { return E_NOTIMPL; }
};
#undef VEK_TEXT_ATTRIBUTE
VEK_HANDLES(VekIDftTextProperties);

// Parts of a text, and the parameters in it.
class VekIDrwSubString : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwSubString)
  // From the first character up to the last one, which is not in it; (0, 0) is the whole text.
  virtual HRESULT SetRange(int first, int last, int = 0) = 0;
  virtual HRESULT GetText(VekUnicodeString& text) = 0;
  // Each parameter stands at its position as one character.
  virtual HRESULT GetLinkedParameters(VekListValVekBaseUnknown_var& parameters, VekRawCollint& positions) = 0;
  // In the place of the range, or of the parameter that it begins with.
  virtual HRESULT InsertParameter(VekICkeParm* parameter, const VekUnicodeString& format) = 0;
};
VEK_HANDLES(VekIDrwSubString);

// Runs of characters that look alike. Property 7 is the font size.
class VekIDrwPrivateText : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPrivateText)
  virtual int GetGroupCount() = 0;
  virtual HRESULT GetGroupParameter(int group, int property, double& value) = 0;
  virtual HRESULT SetGroupParameter(int group, int property, double value) = 0;
};
VEK_HANDLES(VekIDrwPrivateText);

// Texts of old drawings, made of lines: no new text is one.
class VekIDrwSubText : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwSubText)
  virtual HRESULT GetString(VekUnicodeString& text) = 0;
};
VEK_HANDLES(VekIDrwSubText);
class VekIDrwSimpleText : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwSimpleText)
  virtual int GetSubTextCount() = 0;
  virtual VekIDrwSubText_var GetSubText(int index) = 0;
};
VEK_HANDLES(VekIDrwSimpleText);

// ---- Arrows ----

// Arrow of a callout. Its point is the tip; head types are 14 simple, 15 closed, 16 blanked, 17 filled.
class VekIDrwMarkupArrow : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwMarkupArrow)
  virtual void GetPoint(double& x, double& y) = 0;
  virtual double GetAngle() = 0;
  virtual double GetLength() = 0;
  virtual int GetHeadType() = 0;
  virtual double GetHeadLength() = 0;
  virtual double GetHeadAngle() = 0;  // between its sides
  virtual int GetThickness() = 0;
  virtual void SetPoint(double x, double y) = 0;
  virtual void SetAngle(double degrees) = 0;
  virtual void SetLength(double length) = 0;
  virtual void SetHeadType(int type) = 0;
  virtual void SetHeadLength(double length) = 0;
  virtual void SetHeadAngle(double degrees) = 0;
  virtual void SetThickness(int thickness) = 0;
};
VEK_HANDLES(VekIDrwMarkupArrow);

// ---- Factories ----

struct VekDrwTextFactory {
  // Empty, at the origin of the view.
  static VekIDrwText_var CreateIsolatedText(VekIView* view);
  enum Event { kCreated = 0, kModified = 1 };
  static void SendEvent(VekIDrwText* text, int event);
};

// Both are answered by every view. `symbol` is a VekArrowSymbol (platform/visualisation/representations.h).
class VekIDrwAnnotationFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwAnnotationFactory)
  virtual VekIDrwText_var CreateText(double x, double y, const VekUnicodeString& text) = 0;
};
VEK_HANDLES(VekIDrwAnnotationFactory);
class VekIAnnBaseFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnnBaseFactory)
  virtual VekIDrwText_var CreateText(double x, double y, const VekUnicodeString& text) = 0;
  virtual VekIDrwText_var CreateTextWithLeader(int symbol, double x, double y, const VekUnicodeString& text,
                                               VekIDrwLeader** leader) = 0;
  virtual VekI2DLine_var CreateLine(const VekMathPoint2D& from, const VekMathPoint2D& to) = 0;
};
VEK_HANDLES(VekIAnnBaseFactory);

// ---- Templates: none can be instantiated here ----

class VekIDrwTextTemplate : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwTextTemplate)
  virtual int IsCatalogTemplate() = 0;
  virtual HRESULT GetParameters(VekListValVekBaseUnknown_var& parameters) = 0;
};
VEK_HANDLES(VekIDrwTextTemplate);

struct VekDrwTextTemplateInstantiationServices {
  static HRESULT InstantiateFromCatalog(VekIDrwTextTemplate*, VekIDftLinkableObject* origin, VekIView*,
                                        const VekMathPoint2D& anchor, VekIDrwText** text) {
    return E_NOTIMPL;
  }
  static HRESULT InstantiateWithLinks(VekIDrwTextTemplate*, VekIDftLinkableObject* origin, VekIView*,
                                      const VekMathPoint2D& anchor, VekIDrwText** text) {
    return E_NOTIMPL;
  }
};
struct VekAnnTemplateInstantiationServices {
  static HRESULT Instantiate(VekIDrwTextTemplate*, VekIView*, const VekMathPoint2D& anchor,
                             VekIDrwText** text) {
    return E_NOTIMPL;
  }
};
struct VekAnnTextTemplateServices {
  static HRESULT SolveLinkTextsInDitto(VekI2DDitto*, VekIDftLinkableObject* origin) { return E_NOTIMPL; }
};

struct VekAnnStyleToolbox {
  // Frame parameters of the style's group "Text".
  static HRESULT ApplyFrameStyle(VekIDftStyle* style, const VekUnicodeString& group,
                                 VekIDrwTextProperties* text, int = 0);
};

struct VekDrwAnnToolbox {
  // Two points a line; thickness -1 is the annotation's own. No annotation has such lines.
  static HRESULT GetExtensionLinePropOnObj(VekBaseUnknown* annotation, int strategy,
                                           VekListVal<VekMathPoint2D>& points, VekRawCollint& thicknesses) {
    return S_OK;
  }
};
struct VekDrwAnnComponentServices {
  static HRESULT UnsetLinkToK1Object(VekIDrwAnnotationComponent*) { return S_OK; }
};

// ---- Fonts ----

class VekDrwFontList {
 public:
  // Every font stands for its own regular variant.
  HRESULT GetRegularVariant(const VekUnicodeString& font, VekUnicodeString& name) const;
};

// Sizes are in font units; the descent is below 0.
class VekFont {
 public:
  // Lives until the process ends. All texts are drawn with the lettering of drawings, whatever the name.
  static VekFont* sGetFont(const VekUnicodeString& name, unsigned = 0xFFFFFFFF, bool = false);
  double GetUnitsPerEm() const { return 1000; }
  double GetAscent() const { return 900; }
  double GetDescent() const { return -200; }
};
