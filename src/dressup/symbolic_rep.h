// Base of all symbolic representations: where one comes from, how it looks, and whether the operators of a
// view leave its points.
#pragma once

#include <optional>

#include "dressup/line_of_sight.h"
#include "interfaces/view_request.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/properties.h"

class PointRelimiter;

class VekDrwSRImpl : public VekIDftGenSymbolicRep {
  VEK_COMPONENT(VekDrwSRImpl)
 public:
  VekDrwSRImpl();

  HRESULT CompareSR(VekIDftGenSymbolicRep* other, int* difference) override;
  HRESULT SetUpdateStatus(int status) override {
    updateStatus_ = status;
    return S_OK;
  }
  HRESULT GetUpdateStatus(int* status) override;
  HRESULT GetKindFlag(const void*, int* flag) override;
  HRESULT StoreInView(VekIUnknownList* views, Objects* elements) override {
    return views && elements ? CreateInView(views, elements) : E_INVALIDARG;
  }
  // Each kind draws itself here, from the pieces below.
  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override { return E_NOTIMPL; }
  // Refused once the update status is 0.
  HRESULT SetOwnerName(const char* name) override;
  HRESULT GetOwnerName(VekString& name) override {
    name = ownerName_;
    return S_OK;
  }
  HRESULT SetPlacement(const VekMathTransformation* placement) override;
  HRESULT GetPlacement(VekMathTransformation** placement) override;
  HRESULT SetOriginLinkInfo(VekBaseUnknown* info) override { return Keep(originLinkInfo_, info); }
  HRESULT SetOrigin(VekBaseUnknown* origin) override { return Keep(origin_, origin); }
  HRESULT GetOriginLinkInfo(VekBaseUnknown** info) override { return HandOut(originLinkInfo_, info); }
  HRESULT GetOrigin(VekBaseUnknown** origin) override;
  HRESULT SetGenResult(VekBaseUnknown* result) override { return Keep(generationResult_, result); }
  HRESULT GetGenResult(VekBaseUnknown** result) override { return HandOut(generationResult_, result); }
  HRESULT SetRelimitation(int flag, const VekDftListOfOperatorType* operators) override;
  HRESULT SetGraphicProperties(const VekVisPropertiesPrivateValues& properties) override;
  HRESULT SetInstanceContext(VekBaseUnknown* context) override;
  HRESULT GetInstanceContext(VekBaseUnknown** context) override { return HandOut(instanceContext_, context); }
  HRESULT AddSpecParameter(const char* parameter) override;
  HRESULT SetSpecName(const VekUnicodeString& name) override {
    specification_.name = name;
    return S_OK;
  }
  HRESULT SetSpecKind(const int* kind) override;
  HRESULT GetSpecKind(int* kind) override;
  HRESULT GetSpecName(VekUnicodeString& name) override {
    name = specification_.name;
    return S_OK;
  }
  // From the context of the computation that asked for it.
  HRESULT InitFromGenResult(VekBaseUnknown* result) override;
  // The placement of the origin below its root product, into a VekMathTransformation.
  HRESULT ForwardToOriginLink(void* argument) override;
  HRESULT GetSpecParameters(VekListValVekUnicodeString& parameters) override;

 protected:
  // ---- How a kind draws itself: it takes its views, tests the points on which an element depends, makes the
  // element, and finishes it.
  // One for each item of the list; null for what lies in no view.
  static std::vector<VekIView_var> GetViews(VekIUnknownList* views);
  // False when an operator of the view takes the point away. Breaks and unfolded sections move it. Everything
  // is kept until somebody asks for relimitation.
  bool IsPointKept(const VekIView_var& view, VekMathPoint2D& point,
                   const VekMathPoint* inSpace = nullptr) const;
  bool ArePointsKept(const VekIView_var& view, std::vector<VekMathPoint2D>& points) const;
  bool IsPointKept(PointRelimiter& relimiter, VekMathPoint2D& point, const VekMathPoint* inSpace) const;
  // Marks the element for the next update, which removes what is not updatable, gives it its looks, and adds
  // it to the others. The mark takes the place of the owner name: who looks for elements by that name again
  // marks them only where the update status is 0.
  HRESULT Finish(VekBaseUnknown* element, Objects* elements) const;
  void ApplyGraphicProperties(VekBaseUnknown* element) const;
  HRESULT ApplyOwnerName(VekBaseUnknown* element);
  HRESULT ApplyUpdateStatus(VekBaseUnknown* element, int status) const;

  // ---- Where it comes from
  HRESULT QueryOnInstanceContext(const IID& iid, void** out) const;
  virtual HRESULT BuildOriginLink(VekIDftLinkableObject** link);

  static HRESULT Keep(VekBaseUnknown_var& member, VekBaseUnknown* object);
  // E_FAIL when it was never set.
  static HRESULT HandOut(const VekBaseUnknown_var& member, VekBaseUnknown** out);

  std::optional<VekVisPropertiesPrivateValues> graphicProperties_;
  int relimits_;
  VekHandle<VekDftListOfOperatorType> operators_;  // that relimit; null: all
  VekMathTransformation placement_;                // into the space of the view
  VekString ownerName_ = "GenDrwSR";
  VekBaseUnknown_var instanceContext_, origin_, generationResult_, originLinkInfo_;
  std::optional<int> updateStatus_;  // 1: the elements stay updatable
  VekDrwSRSpecInfo specification_;
};

// Whether the operators of one view leave a point of it. What cannot be found out keeps it. Each operator is
// read once, when the first point asks for it.
class PointRelimiter {
 public:
  explicit PointRelimiter(const VekIView_var& view);

  bool IsInsideViewClipping(const VekMathPoint2D& point);
  // Moves the point to where the break shows it.
  bool IsKeptByBreaks(VekMathPoint2D& point);
  // The last two take the point in space. Where that is not known, all that lies on the line of sight through
  // the point in the view may keep it.
  bool IsInside3DBoxes(const VekMathPoint2D& point, const VekMathPoint* inSpace);
  // Moves the point to where an unfolded section shows it.
  bool IsKeptBySection(VekMathPoint2D& point, const VekMathPoint* inSpace);

 private:
  struct Section {
    VekIView_var parent;  // null: nothing is cut
    SectionProfile profile;
    double extent = 0;                // of the parent
    std::vector<VekMathLine2D> cuts;  // as this view shows them
  };
  std::vector<VekMathBox2D> ReadBreakBands() const;
  std::vector<Cuboid> ReadBoxes() const;
  Section ReadSection() const;
  VekMathPoint Lift(const VekMathPoint2D& point) const;  // into the plane of the view

  VekIView_var view_;
  VekIGenerSpec_var parameters_;
  std::optional<ViewRegion> clipping_;
  std::optional<std::vector<VekMathBox2D>> breakBands_;
  std::optional<std::vector<Cuboid>> boxes_;
  std::optional<Section> section_;
};
