// How scripts generate a view, and make it one of another kind.
#pragma once

#include "api/derived_view.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_scripting.h"

class VekGenerativeViewBehavior : public VekIAGenerativeViewBehavior {
  VEK_COMPONENT(VekGenerativeViewBehavior)
 public:
  VekGenerativeViewBehavior();

  HRESULT UpdateView() override;
  HRESULT ForceUpdate() override;
  HRESULT GetDocument(VekIABase** object) override;
  HRESULT SetDocument(VekIABase* object) override;

  // ---- Its parameters
  HRESULT GetHiddenLinesMode(int& mode) override;
  HRESULT SetHiddenLinesMode(int mode) override;
  HRESULT GetFilletRepresentation(int& representation) override;
  HRESULT SetFilletRepresentation(int representation) override;
  HRESULT SetGenerativeParameters(int mode) override;
  HRESULT GetRasterMode(int& mode) override;
  HRESULT SetRasterMode(int mode) override;
  HRESULT SetStyle(const char16_t* name) override;
  HRESULT GetStyle(BSTR* name) override;
  HRESULT GetSmallestPartSize(double& size) override;
  HRESULT SetSmallestPartSize(double size) override;

  // ---- Its plane
  HRESULT DefineProjectionPlane(double ux, double uy, double uz, double vx, double vy, double vz) override;
  HRESULT GetProjectionPlaneDirections(double& ux, double& uy, double& uz, double& vx, double& vy,
                                       double& vz) override;
  HRESULT GetProjectionPlaneNormal(double& x, double& y, double& z) override;
  HRESULT DefineType1View(double ux, double uy, double uz, double vx, double vy, double vz) override;
  HRESULT DefineType8View(double ux, double uy, double uz, double vx, double vy, double vz) override;
  HRESULT DefineUnfoldedFromDirections(double ux, double uy, double uz, double vx, double vy,
                                       double vz) override;

  // ---- A view of another one
  HRESULT GetParentView(View** view) override;
  HRESULT DefineStandardView(View* reference, int kind) override;
  HRESULT DefineProjectionView(double x1, double y1, double x2, double y2, std::int16_t side,
                               View* reference) override;
  HRESULT DefineSectionFromParent(SAFEARRAY* points, const char16_t* sectionKind, const char16_t* profileKind,
                                  std::int16_t side, View* parent) override;
  HRESULT DefineSectionOnPlane(SAFEARRAY* points, const char16_t* sectionKind, const char16_t* profileKind,
                               SAFEARRAY* plane, std::int16_t side) override;
  HRESULT DefineCircleDetail(double x, double y, double radius, View* parent) override;
  HRESULT DefinePolygonDetail(SAFEARRAY* points, View* parent) override;

  // ---- What it leaves out
  HRESULT AddBreak(SAFEARRAY* lines, double dx, double dy) override;
  HRESULT CopyBreakoutsTo(View* target) override;
  HRESULT DefineBreakoutFromProfile(SAFEARRAY* points, SAFEARRAY* depth, SAFEARRAY* front) override;
  HRESULT ClipByCircle(double x, double y, double radius) override;
  HRESULT ClipByPolygonAlternate(SAFEARRAY* points) override;
  HRESULT ClipByPolygon(SAFEARRAY* points) override;

 private:
  // The generation parameters, or null.
  VekIGenerSpec_var Parameters();
  // What the view shows was computed with other parameters: the next update computes it anew.
  void Outdate();
  // Hands the parameters to the work, which changes them.
  template <class Work>
  HRESULT Change(Work work);
  // S_FALSE when the view is not to be updated now.
  HRESULT StartUpdateStep();
  // What a view that becomes another one takes over from its reference: VekDrwTakenOver.
  int GetMask() const;
  // As DeriveView, for a view that may have been derived before.
  HRESULT Derive(const ReferenceView& reference, const DerivedView& derived);
  HRESULT DefineTypedView(int viewType, const double (&directions)[6]);
  HRESULT DefineDetail(View* parent, const std::function<HRESULT(NewProfile&)>& draw);

  int m_Forced = 0;
  bool m_UseStyle = false;
};
