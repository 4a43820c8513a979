// Graphic properties of objects: colour, line type, width, layer, show and pick.
#pragma once

#include <cstdint>

#include "platform/runtime/components.h"

VEK_HANDLES(VekIDrawItem);
class VekPathElement;
class VekPixelImage;

enum VekVisPropertyType {
  VekPropertyColor = 0,
  VekPropertyOpacity = 1,
  VekPropertySymbol = 2,
  VekPropertyLineType = 3,
  VekPropertyWidth = 4,
  VekPropertyInheritance = 5,
  VekPropertyLayer = 6,
  VekPropertyShow = 7,
  VekPropertyPick = 8,
  VekPropertyLowIntensity = 9,
  VekPropertyRenderingStyle = 10,
  VekPropertyAll = 12,  // every value at once; a write touches only the values that are set
};

enum VekVisGeomType {
  VekGeomObject = 0,  // the object as a whole: layer, show and pick
  VekGeomFaces = 1,   // faces and edges of the 3D model
  VekGeomEdges = 2,
  VekGeomLines = 3,  // lines and curves
  VekGeomPoints = 4,
  VekGeomDittos = 5,
};

enum VekShowAttribut { VekShown = 0, VekHidden = 1, VekAlwaysShown = 2, VekInvisible = 3 };

// Symbol of a point; kept unchecked, 1 is the usual one.
using VekSymbolType = int;
inline constexpr VekSymbolType VekDotSymbol = 5;  // of dotted patterns; others are drawn as crosses

struct VekLayerNumber {
  static constexpr unsigned GetNoneLayerNumber() { return 0xFFFFFFFFu; }
};

// A set of graphic properties, each set or not. A getter of an unset one fails and leaves its outputs alone.
class VekVisPropertiesValues {
 public:
  void SetColor(unsigned red, unsigned green, unsigned blue, int inheritance = 0);
  HRESULT GetColor(unsigned& red, unsigned& green, unsigned& blue, int* inheritance = nullptr) const;
  void SetOpacity(unsigned opacity, int inheritance = 0) { Set(kOpacity, opacity, inheritance); }
  HRESULT GetOpacity(unsigned& opacity, int* inheritance = nullptr) const {
    return Get(kOpacity, opacity, inheritance);
  }
  void SetLineType(unsigned type, int inheritance = 0) { Set(kLineType, type, inheritance); }
  HRESULT GetLineType(unsigned& type, int* inheritance = nullptr) const {
    return Get(kLineType, type, inheritance);
  }
  void SetWidth(unsigned width, int inheritance = 0) { Set(kWidth, width, inheritance); }
  HRESULT GetWidth(unsigned& width, int* inheritance = nullptr) const {
    return Get(kWidth, width, inheritance);
  }
  void SetSymbolType(VekSymbolType symbol) { Set(kSymbol, symbol); }
  HRESULT GetSymbolType(VekSymbolType& symbol) const { return Get(kSymbol, symbol); }
  void SetLayer(unsigned layer) { Set(kLayer, layer); }
  HRESULT GetLayer(unsigned& layer) const { return Get(kLayer, layer); }
  void SetShowAttr(VekShowAttribut show) { Set(kShow, show); }
  HRESULT GetShowAttr(VekShowAttribut& show) const { return Get(kShow, show); }
  void SetPickAttr(int pick) { Set(kPick, pick); }  // 1 can be picked, 0 not
  HRESULT GetPickAttr(int& pick) const { return Get(kPick, pick); }

  void ResetOpacity() { Reset(kOpacity); }
  void ResetShowAttr() { Reset(kShow); }
  void ResetPickAttr() { Reset(kPick); }
  void ResetInheritance() { inherited_ = 0; }
  void ResetShow() { Reset(kShow); }
  void ResetPick() { Reset(kPick); }
  void ResetLowInt() {}  // nothing sets these two
  void ResetRenderingStyle() {}

  // Takes from `other` the values of this property type that are set there, or all of them; true when there
  // was one.
  bool Take(const VekVisPropertiesValues& other, int propertyType);
  // Makes the values of this property type unset, or all of them.
  void Forget(int propertyType);
  bool IsEmpty() const { return !set_; }

  // Both sets; a value of the right one wins.
  VekVisPropertiesValues& operator+=(const VekVisPropertiesValues& other) {
    Take(other, VekPropertyAll);
    return *this;
  }
  VekVisPropertiesValues operator+(const VekVisPropertiesValues& other) const {
    return VekVisPropertiesValues(*this) += other;
  }
  bool operator==(const VekVisPropertiesValues& other) const;

  // A short text that a document can keep.
  std::string ToText() const;
  static VekVisPropertiesValues FromText(const std::string& text);

 private:
  enum Value { kColor, kOpacity, kSymbol, kLineType, kWidth, kLayer, kShow, kPick, kCount };
  static unsigned MaskOf(int propertyType);
  template <class T>
  void Set(Value value, T content, int inheritance = 0) {
    values_[value] = static_cast<std::uint32_t>(content);
    set_ |= 1u << value;
    inherited_ = inheritance ? inherited_ | 1u << value : inherited_ & ~(1u << value);
  }
  template <class T>
  HRESULT Get(Value value, T& content, int* inheritance = nullptr) const {
    if (!(set_ >> value & 1)) return E_FAIL;
    content = static_cast<T>(values_[value]);
    if (inheritance) *inheritance = inherited_ >> value & 1;
    return S_OK;
  }
  void Reset(Value value) { set_ &= ~(1u << value); }

  std::uint32_t values_[kCount] = {};
  std::uint32_t set_ = 0, inherited_ = 0;
};

// The form in which records keep a copy of their own.
class VekVisPropertiesPrivateValues : public VekVisPropertiesValues {
 public:
  VekVisPropertiesPrivateValues() = default;
  VekVisPropertiesPrivateValues(const VekVisPropertiesValues& values) : VekVisPropertiesValues(values) {}
};

// Width in millimetres of a thickness index of the standard.
double VekGetMMThickness(int thicknessIndex, int = 1);

// Graphic attributes of a representation or primitive, packed into two words.
//
// Attributes: bit 3 hidden; 4 and 5 the kind of a 3D representation; 6 hidden for good, until its show state
// changes; 12 to 17 thickness; 18 to 23 line type, 0 for the zig-zag form; 24 to 31 all set once a colour was
// given. Colour: red in the highest byte, then green, blue and opacity.
struct VekGraphicAttributeSet {
  enum Kind { kNone = 0, kSectionLine = 1, kSkin = 2, kSolid = 3 };
  static constexpr std::uint32_t kHidden = 0x8, kHiddenForGood = 0x40;

  std::uint32_t attributes = 0xFD040400, color = 0x000000FF;

  constexpr VekGraphicAttributeSet() = default;
  constexpr VekGraphicAttributeSet(std::uint32_t attributes, std::uint32_t color)
      : attributes(attributes), color(color) {}
  auto operator<=>(const VekGraphicAttributeSet&) const = default;

  unsigned GetLineType() const { return attributes >> 18 & 63; }
  void SetLineType(unsigned type) { Put(18, type > 63 ? 1 : type); }
  // Index of a line width in the drafting standard.
  unsigned GetThickness() const { return attributes >> 12 & 63; }
  void SetThickness(unsigned thickness) { Put(12, thickness > 55 ? 1 : thickness); }
  void GetColor(unsigned& red, unsigned& green, unsigned& blue) const {
    red = color >> 24;
    green = color >> 16 & 255;
    blue = color >> 8 & 255;
  }
  unsigned GetOpacity() const { return color & 255; }
  // A component above 255 counts as 0.
  void SetColor(unsigned red, unsigned green, unsigned blue, unsigned opacity = 255) {
    auto byte = [](unsigned component) { return component > 255 ? 0 : component; };
    color = byte(red) << 24 | byte(green) << 16 | byte(blue) << 8 | byte(opacity);
    attributes |= 0xFF000000;
  }
  bool IsHidden() const { return attributes & kHidden; }
  void SetHidden(bool hidden) {
    attributes = (attributes & ~(kHidden | kHiddenForGood)) | (hidden ? kHidden : 0);
  }
  Kind GetKind() const { return static_cast<Kind>(attributes >> 4 & 3); }
  void SetKind(Kind kind) { attributes = (attributes & ~0x30u) | kind << 4; }

 private:
  void Put(int bit, std::uint32_t value) { attributes = (attributes & ~(63u << bit)) | value << bit; }
};

// Components of a packed colour, red in the highest byte.
void DecodeRGB(unsigned packed, int& red, int& green, int& blue, int& fourth);

// Graphic properties of a displayed object. Property and geometry types are those of the enumerations above.
//
// Whoever changes a property announces it: `VekDibVisuEventsToolbox::DispatchModifyVisProperties` (events.h),
// with the values that were set. Views remember what was announced of their generated items. All else is
// shown until the next update, and then forgotten.
class VekIVisProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIVisProperties)
  // Stores the values of this type that are set. To be announced.
  virtual HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                   unsigned = 0, int = 0) = 0;
  // 0 for a stored value; for an unset one what the standard gives: 0 or 1 with a value, below 0 without.
  virtual HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                   unsigned = 0, int = 0) = 0;
  // What a reset restores.
  virtual HRESULT GetStandardProperties(VekVisPropertiesValues& values, int propertyType, int geomType) = 0;
  virtual HRESULT GetSubTypeFromPath(VekPathElement& path, int propertyType, int& geomType, int& subType) = 0;
  // 0 when the object has properties of this geometry type, E_FAIL when not.
  virtual HRESULT IsGeomTypeDefined(int geomType) = 0;
  // Forgets what was stored.
  virtual HRESULT ResetPropertiesAtt(int propertyType, int geomType) = 0;
  // Writes the object's properties into the set; those that it lacks stay as they are.
  virtual HRESULT GetGraphicAttributSet(VekGraphicAttributeSet& set, int geomType, int = 0) = 0;
};
VEK_HANDLES(VekIVisProperties);

// Keeps what is set on an object with the object, and gives the standard value for the rest. Complete by
// itself; extensions override what differs.
class VekExtIVisProperties : public virtual VekIVisProperties {
  VEK_COMPONENT(VekExtIVisProperties)
 public:
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned = 0,
                           int = 0) override;
  HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned = 0,
                           int = 0) override;
  HRESULT GetStandardProperties(VekVisPropertiesValues& values, int propertyType, int geomType) override;
  // The object as a whole.
  HRESULT GetSubTypeFromPath(VekPathElement& path, int propertyType, int& geomType, int& subType) override;
  HRESULT IsGeomTypeDefined(int geomType) override;  // every type
  HRESULT ResetPropertiesAtt(int propertyType, int geomType) override;
  HRESULT GetGraphicAttributSet(VekGraphicAttributeSet& set, int geomType, int = 0) override;

 protected:
  // Standard value of one property. 1: computed, and may be kept; 0: computed; below 0: none. Here: black,
  // line type 1, width 1, symbol 1, no layer, shown, can be picked.
  virtual int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType);

 private:
  VekVisPropertiesValues Stored(int geomType);
  void Store(int geomType, const VekVisPropertiesValues& values);

  std::vector<std::pair<int, VekVisPropertiesValues>> stored_;  // of objects that are no features
};
VEK_HANDLES(VekExtIVisProperties);

// The older interfaces. Here other than 0 means shown, and can be picked.
class VekIGraphicProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGraphicProperties)
  virtual int GetShowMode() = 0;
  virtual int GetPickMode() = 0;
};
VEK_HANDLES(VekIGraphicProperties);

// What it sets is to be announced, as with VekIVisProperties.
class VekILineicGraphicProperties : public virtual VekIGraphicProperties {
  VEK_DECLARE_INTERFACE(VekILineicGraphicProperties)
  virtual HRESULT SetColor(int red, int green, int blue) = 0;
  virtual HRESULT SetThickness(int thickness) = 0;
  virtual HRESULT GetThickness(int& thickness) = 0;
  virtual HRESULT SetLineType(int type) = 0;
  virtual HRESULT GetLineType(int& type) = 0;
};
VEK_HANDLES(VekILineicGraphicProperties);

// Both stand on the object's VekIVisProperties.
class VekElementGraphicProperties : public virtual VekIGraphicProperties {
  VEK_COMPONENT(VekElementGraphicProperties)
 public:
  int GetShowMode() override;
  int GetPickMode() override;
};
class VekExtILineicGraphicProperties : public VekElementGraphicProperties,
                                       public virtual VekILineicGraphicProperties {
  VEK_COMPONENT(VekExtILineicGraphicProperties, VekElementGraphicProperties)
 public:
  HRESULT SetColor(int red, int green, int blue) override;
  HRESULT SetThickness(int thickness) override;
  HRESULT GetThickness(int& thickness) override;
  HRESULT SetLineType(int type) override;
  HRESULT GetLineType(int& type) override;
};

// Image that fills an object.
class VekIGraphicMaterial : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGraphicMaterial)
  virtual HRESULT SetImage(VekPixelImage* image, int, const char* name) = 0;
  virtual VekPixelImage* GetImage(const char* name) = 0;  // without reference; null when there is none
  virtual HRESULT Remove(const char* name, int) = 0;
};
VEK_HANDLES(VekIGraphicMaterial);

// Draws one colour as another.
class VekI2DSubstituteColor : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekI2DSubstituteColor)
  virtual HRESULT Substitute(unsigned fromRed, unsigned fromGreen, unsigned fromBlue, unsigned fromOpacity,
                             unsigned toRed, unsigned toGreen, unsigned toBlue, unsigned toOpacity) = 0;
};
VEK_HANDLES(VekI2DSubstituteColor);

// Short cuts on an object's VekIVisProperties. They fail when the object has none. The show mode is announced
// here, the layer by the caller.
struct VekDftVisPropertiesToolbox {
  static HRESULT GetColor(VekBaseUnknown* object, int& red, int& green, int& blue);
  static HRESULT GetLineType(VekBaseUnknown* object, int& type);
  static HRESULT GetShowMode(VekBaseUnknown* object, int& mode);  // 1 hidden, 0 shown
  static HRESULT SetShowMode(VekBaseUnknown* object, int mode, int = 1);
  static HRESULT SetLayer(VekBaseUnknown* object, int kind, int layer, int = 0);
  // Current layer of the item's drawing.
  static HRESULT GetCurrentLayer(VekBaseUnknown* item, unsigned& layer);
};

// Copies all properties of one geometry type; `applied` receives what was written.
HRESULT ApplyVisPropertiesFromObjectToObject(VekBaseUnknown* source, VekBaseUnknown* target, int geomType,
                                             VekVisPropertiesValues* applied = nullptr);

struct VekLP3DVisuServices {
  // 0: products do not force their colour on what they hold.
  static int getProductColorInheritanceMode() { return 0; }
};
