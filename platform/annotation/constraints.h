// The mathematics of the dimensions that show constraints of parts.
//
// Lengths are in millimetres. Mathematics count from 0, support planes from 1.
#pragma once

#include <memory>
#include <optional>

#include "platform/math/basics.h"
#include "platform/part/constraints.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekICkeParm);
VEK_HANDLES(VekISpecObject);

// Whether its dimension is a diameter. Twice the value, then, when that is a radius.
struct VekShownRoundness {
  bool isDiameter;
  double factor;
};
VekShownRoundness VekGetShownRoundness(const VekIDimCst_var& constraint);

// ---- One dimension in 3D ----

// What a dimension of a drawing adds.
class VekDimMathDftDim {
 public:
  VekDimMathDftDim(VekICkeParm* value, const VekUnicodeString& label);
  void SetIdentifier(const VekUnicodeString& identifier) { identifier_ = identifier; }
  VekBaseUnknown_var GetValue() const { return value_; }
  const VekUnicodeString& GetLabel() const { return label_; }
  const VekUnicodeString& GetIdentifier() const { return identifier_; }

 private:
  VekBaseUnknown_var value_;
  VekUnicodeString label_, identifier_;
};

class VekDimMath {
 public:
  void SetElements(VekIDimCst* constraint, const VekBaseUnknown_var& e1, const VekBaseUnknown_var& e2,
                   const VekBaseUnknown_var& e3);
  void GetElements(VekIDimCst_var& constraint, VekBaseUnknown_var& e1, VekBaseUnknown_var& e2,
                   VekBaseUnknown_var& e3) const;
  void SetMeasuredPoints(const VekMathPoint& p1, const VekMathPoint& p2) {
    measured_[0] = p1;
    measured_[1] = p2;
  }
  void GetMeasuredPoints(VekMathPoint& p1, VekMathPoint& p2) const {
    p1 = measured_[0];
    p2 = measured_[1];
  }
  // The direction that is measured along.
  void SetDirection(const VekMathVector& direction) { direction_ = direction; }
  void GetDirection(VekMathVector& direction) const { direction = direction_; }
  // Of the plane that it lies in; null when any plane along its direction will do.
  void SetNormal(const VekMathVector& normal) { normal_ = normal; }
  const VekMathVector& GetNormal() const { return normal_; }
  // The middle follows, until it is set too.
  void SetDimLinePoints(const VekMathPoint& l1, const VekMathPoint& l2);
  void GetDimLinePoints(VekMathPoint& l1, VekMathPoint& l2) const {
    l1 = line_[0];
    l2 = line_[1];
  }
  void SetDimLineMiddle(const VekMathPoint& middle) { middle_ = middle; }
  void GetDimLineMiddle(VekMathPoint& middle) const { middle = middle_; }
  void SetMathExtension(const VekDimMathDftDim* extension);
  const VekDimMathDftDim* GetMathExtension() const { return extension_ ? &*extension_ : nullptr; }

 private:
  VekBaseUnknown_var constraint_, elements_[3];
  VekMathPoint measured_[2], line_[2], middle_;
  VekMathVector direction_, normal_;
  std::optional<VekDimMathDftDim> extension_;
};

// The dimension of one constraint in a plane of its part; false when it cannot be seen there.
bool VekSolveConstraint(const VekIDimCst_var& constraint, const VekMathPlane& plane, VekDimMath& math);
// The same in whatever plane shows it, those of the part's axes first.
bool VekSolveConstraint(const VekIDimCst_var& constraint, VekDimMath& math);

// Leads from a dimension of a drawing back to its mathematics.
class VekIDimRepresentation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDimRepresentation)
  // Lives as long as the representation; null past the end.
  virtual VekDimMath* GetDimMath(int index) = 0;
};
VEK_HANDLES(VekIDimRepresentation);

// ---- The dimensions of one feature ----

// Who asks for them.
class VekDimContextExtension {
 public:
  virtual ~VekDimContextExtension() = default;
  virtual const char* GetClassName() const = 0;
  virtual VekDimContextExtension* Clone() const = 0;
};

// A dimension of a drawing asks.
class VekDimContextDftDim : public VekDimContextExtension {
 public:
  VekDimContextDftDim(const VekUnicodeString& identifier, VekBaseUnknown* view, VekBaseUnknown* dimension,
                      int type = 0)
      : identifier_(identifier), view_(view), dimension_(dimension), type_(type) {}
  const char* GetClassName() const override { return "VekDimContextDftDim"; }
  VekDimContextExtension* Clone() const override { return new VekDimContextDftDim(*this); }
  // "TRThreadDepth" or "TRThreadDiameter", as a new text; null when there is none.
  VekUnicodeString* GetIdentifier() const {
    return identifier_.IsEmpty() ? nullptr : new VekUnicodeString(identifier_);
  }
  VekBaseUnknown_var GetView() const { return view_; }
  HRESULT GetAppDimension(VekBaseUnknown** dimension) const {
    return dimension_ ? dimension_.GiveTo(dimension) : E_FAIL;
  }
  int GetDimensionType() const { return type_; }

 private:
  VekUnicodeString identifier_;
  VekBaseUnknown_var view_, dimension_;
  int type_;
};

class VekDimContext {
 public:
  VekDimContext() = default;
  VekDimContext(const VekDimContext& other) { *this = other; }
  VekDimContext& operator=(const VekDimContext& other);
  // The planes that dimensions may lie in.
  void SetSupports(int count, const VekMathPlane* planes) { supports_.assign(planes, planes + count); }
  void GetSupports(int& count, const VekMathPlane*& planes) const {
    count = static_cast<int>(supports_.size());
    planes = supports_.data();
  }
  void SetCtxExtension(const VekDimContextExtension* extension) {
    extension_.reset(extension ? extension->Clone() : nullptr);
  }
  // A new one, which the caller deletes; null when there is none.
  VekDimContextExtension* GetCtxExtension() const { return extension_ ? extension_->Clone() : nullptr; }

 private:
  std::vector<VekMathPlane> supports_;
  std::unique_ptr<VekDimContextExtension> extension_;
};

class VekDimSolution {
 public:
  enum Flags { M_DIMMATH = 1, M_ELEMENTS = 2 };
  VekDimSolution(const VekDimContext& context, VekBaseUnknown* container, int = M_DIMMATH | M_ELEMENTS)
      : context_(context), container_(container) {}
  const VekDimContext& GetContext() const { return context_; }
  VekBaseUnknown* GetContainer() const { return container_; }
  // Keeps a copy.
  void AddDimMath(const VekDimMath& math);
  int GetDimMathCount() const { return static_cast<int>(representations_.size()); }
  // Null for a position that does not exist.
  VekDimMath* GetDimMath(int index) const;
  VekIDimRepresentation_var GetDimRepresentation(int index) const;
  // For each mathematics the support in whose plane it lies.
  void SetListIndex(const VekRawCollint& supports) { supports_ = supports; }
  void GetListIndex(VekRawCollint& supports) const { supports = supports_; }

 private:
  VekDimContext context_;
  VekBaseUnknown_var container_;
  std::vector<VekIDimRepresentation_var> representations_;
  VekRawCollint supports_;
};

// Adds the mathematics of each constraint of a feature, once for every support plane that it lies in.
HRESULT VekSolveConstraints(const VekISpecObject_var& feature, VekDimSolution& solution);

// Answered by features of a part and sketches that have constraints.
class VekIDimVisualization : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDimVisualization)
  virtual HRESULT Operation1(const VekBaseUnknown_var&) = 0;
  // As VekSolveConstraints. Threads tell their diameter and depth to a dimension of a drawing that asks.
  virtual HRESULT BuildThreadDimensions(VekDimSolution& solution) = 0;
  // Nobody calls the others.
  virtual HRESULT GetElements(void* = nullptr) = 0;
  virtual HRESULT Operation4(void* = nullptr) = 0;
  virtual HRESULT Operation5(void* = nullptr) = 0;
  virtual HRESULT GetThreadPrefix(void* = nullptr) = 0;
  virtual HRESULT ModifyDimension(void* = nullptr) = 0;
  virtual HRESULT BeginModifyDimension(void* = nullptr) = 0;
  virtual HRESULT EndModifyDimension(void* = nullptr) = 0;
  virtual HRESULT ListConstraintHere(void* = nullptr) = 0;
};
VEK_HANDLES(VekIDimVisualization);

class VekDimVisualizationAdapter : public VekIDimVisualization {
  VEK_COMPONENT(VekDimVisualizationAdapter)
 public:
  HRESULT Operation1(const VekBaseUnknown_var&) override { return E_NOTIMPL; }
  HRESULT BuildThreadDimensions(VekDimSolution& solution) override { return E_NOTIMPL; }
  HRESULT GetElements(void*) override { return E_NOTIMPL; }
  HRESULT Operation4(void*) override { return E_NOTIMPL; }
  HRESULT Operation5(void*) override { return E_NOTIMPL; }
  HRESULT GetThreadPrefix(void*) override { return E_NOTIMPL; }
  HRESULT ModifyDimension(void*) override { return E_NOTIMPL; }
  HRESULT BeginModifyDimension(void*) override { return E_NOTIMPL; }
  HRESULT EndModifyDimension(void*) override { return E_NOTIMPL; }
  HRESULT ListConstraintHere(void*) override { return E_NOTIMPL; }
};
