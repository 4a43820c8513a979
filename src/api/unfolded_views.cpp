// The other sides of a view: what one sees when the box around the model is unfolded on the sheet. A side is
// called by the type of the view that shows it beside a front view.
#include "api/view_factory.h"

HRESULT VekEDftGenViewFactory::MakeUnfoldedView(const ViewCreation& creation, int side,
                                                VekIDftView* referenceView, int mask, Out out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  if (!referenceView || side < VekDrwLeftView || side > VekDrwRearView) return E_INVALIDARG;
  const ReferenceView reference(referenceView);
  if (!reference.parameters) return E_INVALIDARG;
  if (!reference.links) return E_FAIL;
  const UnfoldedSide shown(side, reference);
  VekIDftView_var view;
  if (HRESULT rc = CreateViewOnSheet(creation, shown.plane, shown.viewType, view); FAILED(rc)) return rc;
  HRESULT rc = reference.HandOnLinks(view);
  if (SUCCEEDED(rc)) rc = reference.HandOnPlacement(view);
  if (SUCCEEDED(rc)) rc = view->SetAngle(0);  // its plane is turned instead
  if (SUCCEEDED(rc)) rc = TakenOver::ApplyCreationOrientation(reference.view, view, mask);
  // A rear view stands in line with nothing, so it may as well be whole.
  if (SUCCEEDED(rc))
    rc = reference.HandOnCuts(view, side == VekDrwRearView ? mask & ~VekDrwTakeBreaks : mask);
  if (FAILED(rc)) {
    CreationGeometry::DeleteView(view);
    return rc;
  }
  if (rc = FinishViewCreation(creation, view, referenceView, mask); FAILED(rc)) return rc;
  if (rc = view->SetPosition(creation.x, creation.y); FAILED(rc)) return rc;
  return view.GiveTo(out);
}

// Beside the reference view they stand in a row with it, above and below in a column. The rear view stands
// anywhere.
HRESULT VekEDftGenViewFactory::CreateUnfoldedViewFromReference(double x, double y, int side,
                                                               VekIDftView* reference, Out out, Style style,
                                                               Flag updateNow, Properties properties,
                                                               int mask) {
  const bool isInLine = side != VekDrwRearView;
  if (isInLine && reference) {
    double ownX = 0, ownY = 0;
    reference->GetPosition(ownX, ownY);
    (side == VekDrwTopView || side == VekDrwBottomView ? x : y) =
        side == VekDrwTopView || side == VekDrwBottomView ? ownX : ownY;
  }
  const ViewCreation creation{x, y, style, updateNow != 0, properties};
  const HRESULT rc = MakeUnfoldedView(creation, side, reference,
                                      TakenOver::ComputeCreationOptions(mask, reference, style), out);
  if (isInLine && out && *out) (*out)->SetReferenceView(reference);
  return GiveToClient(rc, out);
}

HRESULT VekEDftGenViewFactory::CreateUnfoldedViewFromReference(int side, VekIDftView* reference, Out out,
                                                               Style style, int mask) {
  ViewCreation creation{0, 0, style};
  creation.internal = true;
  return MakeUnfoldedView(creation, side, reference, TakenOver::GetCreationPropagationMask(mask), out);
}
