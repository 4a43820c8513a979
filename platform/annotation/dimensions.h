// Dimensions of a view.
#pragma once

#include "platform/annotation/constraints.h"
#include "platform/math/transformations.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekIDrwDimDimension);
VEK_HANDLES(VekIDrwDimValueComponent);
VEK_HANDLES(VekIView);

// Other values are distances.
enum VekDrwDimType : int {
  VekDimLength = 2,
  VekDimAngle = 4,
  VekDimRadius = 5,
  VekDimDiameter = 9,
  VekDimThreadDiameter = 11,
  VekDimChamfer = 14,
  VekDimDistance = 20,
  VekDimSecondAngle = 21
};

// Several types look alike.
inline bool VekDimIsAngle(int dimensionType) {
  return dimensionType == VekDimAngle || dimensionType == VekDimSecondAngle;
}
inline bool VekDimIsRadius(int dimensionType) {
  return (dimensionType >= VekDimRadius && dimensionType < VekDimDiameter) || dimensionType == 23;
}
inline bool VekDimIsDiameter(int dimensionType) {
  return dimensionType >= VekDimDiameter && dimensionType <= 12;
}
// Those of a thread may show its text in place of the value.
inline bool VekDimMayNameThread(int dimensionType) {
  return dimensionType == VekDimDiameter || dimensionType == VekDimThreadDiameter;
}

enum VekDrwDimStatus : int { VekDimHidden = 0, VekDimPoor = 1, VekDimGood = 2 };

// ---- Whether and how a dimension shows in a view ----

class VekAnnDescription {
 public:
  virtual ~VekAnnDescription() = default;
  VekDrwDimType GetMode() const { return mode_; }

 protected:
  VekDrwDimType mode_ = VekDimDistance;
};

class VekGenDimDescription : public VekAnnDescription {
 public:
  // The transformation places the feature below the root that the view shows.
  VekGenDimDescription(const VekDimMath* math, VekIView* view, VekISpecObject* feature, VekBaseUnknown*,
                       const VekMathTransformation& toRoot);
  VekDrwDimStatus GetStatus() const { return status_; }

 private:
  VekDrwDimStatus status_ = VekDimHidden;
};

// ---- Making dimensions ----

// Answered by every view.
class VekIAnnFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAnnFactory)
  // A dimension that remembers its constraint; null when it cannot be made. The position is that of its text.
  virtual VekIDrwDimDimension_var CreateDimensionFromConstraint(
      VekDrwDimType type, const VekIDimRepresentation_var& representation, const VekISpecObject_var& feature,
      const VekBaseUnknown_var&, VekIDftLinkableObject* repInstance, int mathIndex,
      const VekMathPoint2D& position, int, const VekMathTransformation& toView,
      VekISpecObject* sectionData) = 0;
  // The dimension made anew.
  virtual VekIDrwDimDimension_var CreateDimensionFrom(VekIDrwDimDimension* dimension) = 0;
};
VEK_HANDLES(VekIAnnFactory);

// A dimension of generated items.
class VekDimensionDefinition {
 public:
  explicit VekDimensionDefinition(int dimensionType) : type_(dimensionType) {}  // 11 diameter, 2 length
  // Element 0: an edge, whose own length or diameter it tells. Distances between two have no dimension yet:
  // whoever gives a second one is refused by `CreateDimension`.
  void SetDimElement(int index, VekBaseUnknown* element, const VekMathPoint2D& point, int = 0);
  void SetDimLineOrientation(int, int, VekBaseUnknown*, double) {}
  // Follows a generated edge through the updates of its view, unless told otherwise.
  void SetAssociativityMode(bool associative) { isAssociative_ = associative; }
  void SetDimLineShift(double shift) { shift_ = shift; }
  void SetDimensionType(int type) { type_ = type; }

  int GetType() const { return type_; }
  VekBaseUnknown_var GetElement() const { return element_; }
  bool HasSecondElement() const { return hasSecondElement_; }
  double GetShift() const { return shift_; }
  bool IsAssociative() const { return isAssociative_; }

 private:
  int type_;
  VekBaseUnknown_var element_;
  bool hasSecondElement_ = false;
  double shift_ = 10;
  bool isAssociative_ = true;
};

class VekDrwDimFactory {
 public:
  explicit VekDrwDimFactory(VekIView* view);
  // Of a line that stands for a thread, the diameter or depth of that thread, whatever line it is.
  HRESULT CreateDimension(const VekDimensionDefinition& definition, VekIDrwDimDimension_var& dimension);

 private:
  HRESULT CreateThreadDimension(const VekDimensionDefinition& definition, const VekIDrawItem_var& line,
                                const VekIDftLinkableObject_var& thread, VekIDrwDimDimension_var& dimension);

  VekBaseUnknown_var view_;
};

// ---- One dimension ----

class VekIDrwDimTolerance : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDimTolerance)
  // Name of its format: sixteen blanks on a new dimension.
  virtual HRESULT GetName(VekUnicodeString& name) = 0;
  virtual HRESULT SetName(const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIDrwDimTolerance);

class VekIDrwDimValueComponent : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDimValueComponent)
  virtual VekIDrwDimTolerance_var GetTolerance() = 0;
};

// What is shown: a main value, and perhaps a second one.
class VekIDrwDimValue : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDimValue)
  virtual VekIDrwDimValueComponent_var GetMainComponent() = 0;
  // Null until it was added.
  virtual VekIDrwDimValueComponent_var GetDualComponent() = 0;
  virtual HRESULT AddComponent(const VekIDrwDimValueComponent_var&) = 0;
};
VEK_HANDLES(VekIDrwDimValue);

class VekIDrwDimDimension : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDimDimension)
  // Null once it is deleted.
  virtual VekIDimCst_var GetConstraint() = 0;
  // Or the place where its part stood. Only what was made from one can lose it; one whose file is missing may
  // come back.
  virtual bool IsConstraintDeleted() = 0;
  // Whether its view shows what it measures. Nothing is drawn of it meanwhile: the part may be hidden, say.
  virtual bool IsInSight() = 0;
  // When no view can show it. It returns with what it measures. S_FALSE when its own view does show it.
  virtual HRESULT PutOutOfSight() = 0;
  virtual int GetStatus() = 0;  // 1: forced, and left alone by a generation
  virtual int GetType() = 0;
  virtual HRESULT SetTolerance(double first, double second, int, int) = 0;
  virtual VekIDrwDimValue_var GetValue() = 0;
};

class VekIDrwDimDimensionMdl : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDimDimensionMdl)
  // Reads the value again.
  virtual HRESULT Update() = 0;
  // In the place of the value: "M10".
  virtual HRESULT SetText(const VekUnicodeString& text) = 0;
  virtual int GetSecondKind() = 0;
  virtual int GetState() = 0;
  virtual HRESULT SetState(int state) = 0;
};
VEK_HANDLES(VekIDrwDimDimensionMdl);

class VekIDrwDrwDimMdl : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwDrwDimMdl)
  // Moves the dimension, with its father.
  virtual HRESULT ChangeView(VekIDftView* view) = 0;
  // Measures the same part in another place of the product.
  virtual HRESULT ChangePlace(VekIDftLinkableObject* place) = 0;
  // Goes on for another constraint of the same part, with all that was changed on it.
  virtual HRESULT ChangeConstraint(VekIDimCst* constraint) = 0;
  // Another constraint that measures the same, and has no dimension for that: this one can go on for it when
  // its own is deleted or deactivated. Null when there is none.
  virtual VekIDimCst_var GetSubstitute() = 0;
  virtual HRESULT SetSubstitute(VekIDimCst* constraint) = 0;
};
VEK_HANDLES(VekIDrwDrwDimMdl);

class VekIDrwProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwProperties)
  virtual HRESULT ApplyDefaults(int) = 0;
};
VEK_HANDLES(VekIDrwProperties);

// Toolbar of an editor: nothing answers it without one.
class VekIDrwPropTBManager : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPropTBManager)
  virtual bool IsActive() = 0;
  virtual void SetTypes(const VekListValVekUnicodeString& types, const VekUnicodeString& text,
                        bool active) = 0;
  virtual void Apply(VekBaseUnknown* dimension, int flag, int) = 0;
};
VEK_HANDLES(VekIDrwPropTBManager);

struct VekDrwDimServices {
  static HRESULT GetAnalysisType(VekIDrwDimDimension*, VekRawCollint&, bool) { return S_OK; }
};
