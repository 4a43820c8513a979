// A generative view as scripts change and question it.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/view_scripting.h"
#include "scripting/reported_object.h"

// The script side of one view. Its methods reach the platform through Ask, which fetches the
// interface they name anew at each call, so nothing about the view is stored here. The 32 matches
// the number of methods that scripts can call.
class VekDrwGenViewExt : public ReportedObject<VekIADrawingGenView, 32> {
  VEK_COMPONENT(VekDrwGenViewExt, VekBaseObject)
 public:
  // `points` takes eight numbers. `unused` has no effect but must still be finite.
  HRESULT MakeBreak(SAFEARRAY* points, double direction, double unused) override;
  HRESULT SetCircularDetailProfile(double x, double y, double radius, VARIANT_BOOL computesAnew) override;
  HRESULT SetPolygonalDetailProfile(SAFEARRAY* points, VARIANT_BOOL computesAnew) override;
  // `plane` takes nine numbers and must suit the view's line of sight.
  HRESULT SetProfileInPlane(SAFEARRAY* points, SAFEARRAY* plane) override;
  // Twelve numbers, four points of three coordinates.
  HRESULT SetBox3D(SAFEARRAY* corners) override;
  HRESULT CopyBreakoutsTo(VekIADrawingView* other) override;
  // Also updates the other view, which CopyBreakoutsTo does not do.
  HRESULT CopyBox3DTo(VekIADrawingView* other) override;
  HRESULT SetProjectionPlane(SAFEARRAY* directions) override;
  HRESULT RemoveBreakView() override;
  HRESULT RemoveDetail() override;
  HRESULT RemoveBreakout() override;
  HRESULT GetGenerationProperties(VekIADrawingGenViewProperties** properties) override;
  HRESULT ApplyGenerationProperties(VekIADrawingGenViewProperties* properties) override;
  HRESULT RunUpdate() override;
  HRESULT UpdateView() override;

  HRESULT GetRootProduct(VekIABase** product) override;
  HRESULT GetReferenceView(VekIADrawingView** view) override;
  HRESULT SetAxisSystemReference(VekIABase* product, VekIABase* element) override;
  HRESULT GetAxisSystemReference(VekIABase** product, VekIABase** element) override;
  HRESULT GetLinkCount(int& count) override;
  HRESULT GetLinkObjectCount(int link, int& count) override;
  HRESULT GetLinkObjects(int link, SAFEARRAY** objects) override;
  HRESULT RemoveLinkAt(int link) override;
  HRESULT ReplaceLinks(int unused, SAFEARRAY* objects) override;
  HRESULT SetLink(SAFEARRAY* objects) override;
  HRESULT GetStyleName(BSTR* name) override;
  HRESULT SetStyleName(const char16_t* name) override;
  HRESULT RemoveStyle() override;
  HRESULT GetBrokenLineCount(int& count) override;
  HRESULT GetBreakoutCount(int& count) override;
  HRESULT IsClipping(VARIANT_BOOL& clipping) override;
  HRESULT HasBox3D(VARIANT_BOOL& has) override;

 private:
  // Needs a view that is not null. It keeps a view from being copied onto itself.
  bool IsOther(const VekIDftView_var& view);
  // Hands that to the work. A view without it fails.
  template <class Interface, class Work>
  HRESULT Ask(int operation, Work work) {
    return Report(operation, [&] {
      // The handle keeps the interface for as long as `work` runs. The work gets a plain
      // reference, so it must not store it for later.
      const VekHandle<Interface> asked = VekGetGenerated<Interface>(VekIDftView_var(this));
      return asked ? work(*asked) : E_FAIL;
    });
  }
  // The same for the links of the view, once their 3D is there.
  template <class Work>
  HRESULT AskLinks(int operation, Work work);
};
