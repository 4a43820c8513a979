// Area patterns. A pattern feature answers two interfaces of its kind, which show one set of stored values.
//
// Colours are packed: red · 2^24 + green · 2^16 + blue · 2^8; the lowest byte is ignored. Angles are in
// degrees.
#pragma once

#include "platform/runtime/components.h"

class VekHatchingPattern;
class VekPatternVisu;
class VekSO;
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekILinkableObject);
VEK_HANDLES(VekIProduct);
VEK_HANDLES(VekISpecObject);
VEK_HANDLES(VekPixelImage);

class VekIDrwPattern : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPattern)
  // A new one, which the caller deletes.
  virtual VekPatternVisu* GetDescription() = 0;
  virtual HRESULT SetFromDescription(const VekPatternVisu* description) = 0;
  virtual HRESULT GetName(VekUnicodeString& name) = 0;
  virtual HRESULT SetName(const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIDrwPattern);

// One hatch set directly, several by description.
class VekIDrwHatchingPattern : public virtual VekIDrwPattern {
  VEK_DECLARE_INTERFACE(VekIDrwHatchingPattern)
  using VekIDrwPattern::SetFromDescription;
  virtual void SetOffset(double offset) = 0;
  virtual double GetAngle() = 0;
  virtual void SetAngle(double degrees) = 0;
  virtual void SetPitch(double pitch) = 0;
  virtual void SetLineType(int lineType) = 0;
  virtual void SetThickness(int thickness) = 0;
  virtual void SetColor(unsigned color) = 0;
  virtual HRESULT SetFromDescription(const VekHatchingPattern* description,
                                     const VekIContainer_var& container,
                                     const VekISpecObject_var& startup) = 0;
};
VEK_HANDLES(VekIDrwHatchingPattern);

class VekIDrwDottingPattern : public virtual VekIDrwPattern {
  VEK_DECLARE_INTERFACE(VekIDrwDottingPattern)
};
VEK_HANDLES(VekIDrwDottingPattern);

class VekIDrwColoringPattern : public virtual VekIDrwPattern {
  VEK_DECLARE_INTERFACE(VekIDrwColoringPattern)
  virtual void SetColor(unsigned color) = 0;
};
VEK_HANDLES(VekIDrwColoringPattern);

class VekIDrwMotifPattern : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwMotifPattern)
  virtual VekPixelImage* GetImage(double scale) = 0;  // null when there is none
};
VEK_HANDLES(VekIDrwMotifPattern);

// ---- The same patterns as clients see them ----

class VekIDftPattern : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftPattern)
  virtual void SetColor(unsigned color) = 0;
  virtual unsigned GetColor() = 0;
};
VEK_HANDLES(VekIDftPattern);

class VekIDftColoringPattern : public virtual VekIDftPattern {
  VEK_DECLARE_INTERFACE(VekIDftColoringPattern)
};
VEK_HANDLES(VekIDftColoringPattern);

class VekIDftHatchingPattern : public virtual VekIDftPattern {
  VEK_DECLARE_INTERFACE(VekIDftHatchingPattern)
  virtual void SetOffset(double offset) = 0;
  virtual void SetAngle(double degrees) = 0;
  virtual void SetPitch(double pitch) = 0;
  virtual void SetLineType(int lineType) = 0;
  virtual void SetThickness(int thickness) = 0;
};
VEK_HANDLES(VekIDftHatchingPattern);

class VekIDftDottingPattern : public virtual VekIDftPattern {
  VEK_DECLARE_INTERFACE(VekIDftDottingPattern)
  virtual void SetPitch(double pitch) = 0;
  virtual void SetDotting1(int value) = 0;
  virtual void SetDotting2(int value) = 0;
};
VEK_HANDLES(VekIDftDottingPattern);

class VekIDftVectorPattern : public virtual VekIDftPattern {
  VEK_DECLARE_INTERFACE(VekIDftVectorPattern)
  virtual void SetVectorName(const VekUnicodeString& name) = 0;
  virtual void SetAngle(double degrees) = 0;
  virtual void SetScale(double scale) = 0;
  virtual void SetThickness(int thickness) = 0;
  virtual void SetLineType(int lineType) = 0;
};
VEK_HANDLES(VekIDftVectorPattern);

// Hands the pattern of the painted element on to others.
class VekIDrwPainterProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPainterProperties)
  // Takes what cannot be painted out of the selection.
  virtual HRESULT ApplyPainterProperties(VekSO* selection) = 0;
};
VEK_HANDLES(VekIDrwPainterProperties);

// On the drawing's feature container.
class VekIDftFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftFactory)
  virtual VekIDftColoringPattern_var CreateColoringPattern() = 0;
  virtual VekIDftHatchingPattern_var CreateHatchingPattern() = 0;
  virtual VekIDftDottingPattern_var CreateDottingPattern() = 0;
  virtual VekIDftVectorPattern_var CreateVectorPattern() = 0;
};
VEK_HANDLES(VekIDftFactory);

// The pattern that a view gives to one part.
class VekIPatternMappingTable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPatternMappingTable)
  virtual HRESULT GetDftLink(VekIDftLinkableObject** link) = 0;
  virtual VekILinkableObject_var GetPart() = 0;
  virtual VekIProduct_var GetProduct() = 0;
  virtual VekISpecObject_var GetPattern() = 0;
  // Other than 0 when somebody chose the pattern; else it follows the material.
  virtual int IsPatternNotFromMaterial() = 0;
  virtual void SetDftLink(VekIDftLinkableObject* link) = 0;
  virtual void SetPattern(const VekISpecObject_var& pattern) = 0;
  virtual void SetPatternNotFromMaterial(int chosen) = 0;
  virtual void SetMaterStamp(int stamp) = 0;
  virtual int GetMaterStamp() = 0;
  virtual HRESULT UpdateMaterStamp() = 0;
  // 0 the material's pattern changed, 1 it did not, 2 it cannot be reached.
  virtual int IsPatternUpToDate() = 0;
  virtual int CompareMaterStamp() = 0;
  virtual int GetCutPatternOrigin() = 0;
  virtual HRESULT GetNbPointingElements(int* count) = 0;
  virtual int IsSameTable(VekBaseUnknown* other) = 0;
  virtual HRESULT MigrateImportedPart() = 0;
};
VEK_HANDLES(VekIPatternMappingTable);
