// Axis and center lines that a 3D source publishes. They are kept from update to update.
#pragma once

#include "dressup/symbolic_rep.h"
#include "platform/drafting/dress_up.h"

// What both have: the element that they stand for, in its instance.
class VekDrwSRLineImpl : public VekDrwSRImpl {
 public:
  // Status 1 is what IsKeptForNextUpdate looks for, so lines are kept unless the source sets
  // another status.
  VekDrwSRLineImpl() { SetUpdateStatus(1); }

 protected:
  HRESULT BuildOriginLink(VekIDftLinkableObject** link) override;
  VekIDftLinkableObject_var LinkToInstance() const;
  // An unset status counts as kept. Only kept lines look for an earlier one to take over; the
  // others get their status applied right after creation.
  bool IsKeptForNextUpdate() const { return updateStatus_.value_or(1) == 1; }

  VekBaseUnknown_var element_;
};

// SetElement and SetAxis have to come before CreateInView, which fails without either. Looks and
// overruns are optional.
class VekDrwSRAxisLineWithProvImpl : public VekDrwSRLineImpl, public VekIDftGenAxisLineWithProvSR {
  VEK_COMPONENT(VekDrwSRAxisLineWithProvImpl, VekDrwSRImpl)
 public:
  // By default the section front and the border of the view may take away an axis or part of it.
  VekDrwSRAxisLineWithProvImpl() { relimits_ = 1; }

  HRESULT SetElement(VekBaseUnknown* element) override;
  HRESULT GetElement(VekBaseUnknown** element) override;
  HRESULT SetAxis(const VekMathLine* line, VekBaseUnknown* secondary, VekBaseUnknown* primary) override;
  HRESULT GetAxis(VekMathLine** line, VekBaseUnknown** secondary, VekBaseUnknown** primary) override;
  // What is below 0 stays as the style has it.
  void SetColor(int red, int green, int blue) override;
  void SetLineType(int type) override;
  void SetThickness(int thickness) override;
  HRESULT SetOverruns(const VekRawColldouble& values) override;

  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;

 private:
  // Reads axis_ without a check, so the caller has to make sure that it is set.
  std::optional<VekMathLine2D> Project(const VekIView_var& view) const;
  VekIDrwAxisLine_var Create(const VekIView_var& view, VekIDftLinkableObject* instance,
                             const VekMathLine2D& line);
  void Update(VekIDrwAxisLine& axisLine, const VekMathLine2D& line, double tolerance);
  void ApplyOverruns(VekIDrwAxisLine& axisLine) const;

  std::optional<VekMathLine> axis_;
  // The cell also helps to find the earlier line; either may be null.
  VekBaseUnknown_var primary_, secondary_;  // a cell, and the body that it belongs to
  // Empty without a wish, otherwise two values, counted from 1.
  VekRawColldouble overruns_;
  VekVisPropertiesValues looks_;
};

// Needs an element and a circle before CreateInView. It may be shown in several views at once, so
// nothing about a single view is kept in its fields.
class VekDrwSRCenterLineImpl : public VekDrwSRLineImpl, public VekIDftGenSRCenterLine {
  VEK_COMPONENT(VekDrwSRCenterLineImpl, VekDrwSRImpl)
 public:
  HRESULT SetCircle(const VekMathCircle* circle) override;
  HRESULT GetCircle(VekMathCircle** circle) override;
  HRESULT SetDefaultExtensions(bool byDefault) override;
  HRESULT GetDefaultExtensions(bool& byDefault) override;
  HRESULT SetElement(VekBaseUnknown* element) override { return Keep(element_, element); }
  HRESULT GetElement(VekBaseUnknown** element) override { return HandOut(element_, element); }
  HRESULT SetExtensions(const VekRawColldouble& values) override;
  HRESULT SetReferencePoint(const VekMathPoint2D& point) override;
  HRESULT SetReferenceDirection(const VekMathVector2D& direction) override;

  // A center line stands where its hole is, or nowhere.
  HRESULT SetRelimitation(int, const VekDftListOfOperatorType*) override { return E_NOTIMPL; }
  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;

 private:
  // Needs circle_. The result is in the view's plane, after breaks have moved it.
  std::optional<VekMathPoint2D> FindCenter(const VekIView_var& view) const;
  HRESULT Show(const VekIView_var& view, VekIDftLinkableObject* instance, Objects& elements);
  void ApplyBranches(VekIDrwCenterLine& centerLine) const;

  std::optional<VekMathCircle> circle_;
  // Empty without a wish, otherwise four values, counted from 1.
  VekRawColldouble extensions_;
  // At most one of these two is set, since each setter clears the other.
  std::optional<VekMathPoint2D> referencePoint_;
  std::optional<VekMathVector2D> referenceDirection_;
  // When false, a newly made line starts with extensions of 0.
  bool hasDefaultExtensions_ = true;
};
