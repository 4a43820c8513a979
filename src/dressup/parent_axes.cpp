#include "dressup/parent_axes.h"

#include "computation/line_cutter.h"
#include "platform/drafting/broken_view.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/view_services.h"
#include "platform/drafting/views.h"

static VekIView_var FindParent(const ViewRequest& request) {
  if (!request.detail || request.detail->isClipping || request.detail->region.IsEmpty() || request.breaks)
    return nullptr;
  return request.detail->detail->GetCalloutView();
}

static bool IsUpToDate(const VekIView_var& view) {
  int status = VekDftNotUpToDate;
  return SUCCEEDED(VekDfuDSVToolbox::GetViewUpdateStatus(view, status)) && status == VekDftUpToDate;
}

// Generated for the parent's own lines. What a 3D source published comes to the detail by itself.
static bool IsOfView(VekIDrwAxisLine* element) {
  return VekDrwAxlCtrlThdServices::IsGenerated(element) && !VekDrwAxlCtrlThdServices::IsGeneratedSR(element);
}

// The part of the line that lies in the region, as the other view shows it.
static std::optional<VekMathLine2D> Show(const VekMathLine2D& line, const VekIView_var& parent,
                                         const VekIView_var& view, const LineCutter& cutter) {
  LineCutter::Points ends;
  for (const VekMathPoint2D& end : {line.GetOrigin(), line.Eval(1)}) {
    VekMathPoint2D unbroken;
    VekMathPoint inSpace;
    GetPointInUnbreakView(parent, end, unbroken);
    VekDftGenCoordConvertor(parent).ViewToSpace(unbroken, inSpace);
    VekDftGenCoordConvertor(view).SpaceToView(inSpace, ends.emplace_back());
  }
  const std::vector<LineCutter::Points> pieces = cutter.Cut(ends);
  VekMathLine2D shown;
  if (pieces.empty() || FAILED(shown.Set(pieces.front().front(), pieces.back().back()))) return {};
  return shown;
}

ParentAxes::ParentAxes(const VekIView_var& view, const ViewRequest& request) {
  const VekIView_var parent = FindParent(request);
  const VekIDrwDressUpContainer_var container =
      parent && !parent->IsEqual(view) ? parent->GetElementContainer() : VekIDrwDressUpContainer_var();
  if (!container) return;
  VekListValVekBaseUnknown_var elements;
  container->ListElements(VekIDrwAxisLine::ClassId(), elements);
  // To look whether a view is up to date takes as long as its model is large.
  if (!elements.Size() || !IsUpToDate(parent)) return;
  const LineCutter cutter({request.detail->region}, request.plane);
  const VekReadBreaksOnce breaks(parent);
  for (const VekIDrwAxisLine_var element : elements) {
    VekListVal<VekMathLine2D> lines;
    VekRawColldouble starts, ends;
    if (!IsOfView(element) || FAILED(element->GetLines(lines, starts, ends)) || lines.Size() != 1) continue;
    const std::optional<VekMathLine2D> shown = Show(lines[1], parent, view, cutter);
    Axis axis;
    unsigned char isValid = 0;
    if (!shown || FAILED(element->GetReference(axis.face, axis.body, axis.link, axis.line, isValid)) ||
        !VekFace_var(axis.face))
      continue;
    axis.line = *shown;
    byFace_.emplace(axis.face->GetImpl(0), axes_.size());
    axes_.push_back(axis);
  }
}

const ParentAxes::Axis* ParentAxes::Find(VekIDrwAxisLine& element) const {
  Axis sought;
  unsigned char isValid = 0;
  if (axes_.empty() || !IsOfView(&element) ||
      FAILED(element.GetReference(sought.face, sought.body, sought.link, sought.line, isValid)) ||
      !sought.face || !sought.link)
    return nullptr;
  auto [first, end] = byFace_.equal_range(sought.face->GetImpl(0));
  for (; first != end; ++first)
    if (const Axis& axis = axes_[first->second]; axis.link && axis.link->Compare(sought.link) == S_OK)
      return &axis;
  return nullptr;
}
