// A view becomes a projection, section or detail of another one.
#include "api/creation_geometry.h"
#include "api/taken_over.h"
#include "interfaces/operator_place.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/drafting_boxes.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "scripting/generative_view_behavior.h"
#include "scripting/script_profiles.h"
#include "startup/drafting_settings.h"
#include "view_feature/update_operators.h"

namespace {

// A profile is drawn while no other sketch of the sheet is in edition. The current view is afterwards.
class PausedEdition {
 public:
  explicit PausedEdition(const VekIView_var& view) {
    if (const VekISheet_var sheet = view->GetSheet()) sketch_ = sheet->GetCurrentView();
    if (sketch_ && sketch_->IsInEdition()) sketch_->CloseEdition();
  }
  PausedEdition(const PausedEdition&) = delete;
  ~PausedEdition() {
    if (sketch_ && !sketch_->IsInEdition()) sketch_->OpenEdition();
  }

 private:
  VekISketch_var sketch_;
};

constexpr char kIsItself[] = "a view can't be taken from itself";

// Views that scripts name: null for what is none, or can't be generated.
VekIView_var ReadReference(VekIADrawingView* given) {
  const VekIView_var view = given;
  return view && view->GetGenerSpec() ? view : VekIView_var();
}

}  // namespace

// ---- What all of them do ----

// The user's settings tell what a view takes over, and its own style leaves no room for settings.
int VekGenerativeViewBehavior::GetMask() const {
  const int mask = TakenOver::GetCreationPropagationMask(0);
  return m_UseStyle ? mask & ~VekDrwTakeSettings : mask;
}

// It can be taken from one place only. What clips it stays.
static void ForgetOrigin(const VekIGenerSpec_var& parameters) {
  const VekIDetail_var detail = parameters->GetDetail();
  const bool isDetail = detail && detail->IsClipping() != S_OK;
  for (const VekISpecObject_var& viewOperator : {isDetail ? VekISpecObject_var(detail) : VekISpecObject_var(),
                                                 parameters->GetSection(), parameters->GetProjection()})
    if (viewOperator) VekDibProtectedServices::DeleteSpecAndConnection(viewOperator);
}

HRESULT VekGenerativeViewBehavior::Derive(const ReferenceView& reference, const DerivedView& derived) {
  ForgetOrigin(Parameters());
  const HRESULT rc = DeriveView(this, reference, derived);
  const bool isOpened = derived.mask & VekDrwTakeBreakouts && reference.parameters->GetBreakout();
  if (SUCCEEDED(rc) && isOpened) ForceUpdate();  // as whenever breakouts are copied
  return rc;
}

HRESULT VekGenerativeViewBehavior::GetParentView(View** view) {
  if (!view) return E_INVALIDARG;
  *view = nullptr;
  const VekIGenerSpec_var parameters = Parameters();
  if (!parameters) return E_FAIL;
  const VekISpecObject_var detail = parameters->GetDetail(), section = parameters->GetSection();
  if (!detail && !section) return S_OK;
  const VekIView_var parent = FindCalloutView(detail ? detail : section);
  return parent ? VekIADrawingView_var(parent).GiveTo(view) : S_FALSE;
}

// ---- Projections ----

HRESULT VekGenerativeViewBehavior::DefineStandardView(View* referenceView, int kind) {
  constexpr int kSides[] = {VekDrwRightView, VekDrwLeftView, VekDrwTopView, VekDrwBottomView, VekDrwRearView};
  const VekIView_var view = this;
  if (!ReadReference(referenceView) || !Parameters()) return E_INVALIDARG;
  const VekIDftView_var from = referenceView;
  const ReferenceView reference(from);
  VekMathPlane plane;
  int mask = GetMask();
  if (kind >= 0 && kind < static_cast<int>(std::size(kSides))) {
    const UnfoldedSide side(kSides[kind], reference);
    view->SetViewType(side.viewType);
    plane = side.plane;
    if (kSides[kind] == VekDrwRearView) mask &= ~VekDrwTakeBreaks;  // it stands in line with nothing
  }
  ForgetOrigin(Parameters());
  if (HRESULT rc = TakenOver::ApplyCreationOrientation(reference.view, view, mask); FAILED(rc)) return rc;
  const VekMathVector u = plane.GetFirstDirection(), v = plane.GetSecondDirection();
  DefineProjectionPlane(u.GetX(), u.GetY(), u.GetZ(), v.GetX(), v.GetY(), v.GetZ());
  return reference.HandOnCuts(view, mask);
}

HRESULT VekGenerativeViewBehavior::DefineProjectionView(double x1, double y1, double x2, double y2,
                                                        std::int16_t side, View* referenceView) {
  const VekIView_var view = this;
  const VekMathPoint2D start(x1, y1), end(x2, y2);
  if (!ReadReference(referenceView) || !view || !VekDemand(!view->IsEqual(referenceView), kIsItself) ||
      !AreFinite({x1, y1, x2, y2}) || !VekDemand(start.DistanceTo(end) > 0, "the two points are the same"))
    return E_INVALIDARG;
  if (!Parameters()) return E_FAIL;
  const PausedEdition paused(view);
  const VekIDftView_var from = referenceView;
  const ReferenceView reference(from);
  NewProfile profile(view->GetSheet(), reference);
  if (HRESULT rc = profile.DrawLines({start, end}, false); FAILED(rc)) return E_FAIL;
  const VekMathVector sight = LookAcross(end - start, reference.plane, side == 1);
  return Derive(reference, ProjectionOf(from, profile, sight, GetMask()));
}

// ---- Sections ----

namespace {

// What a script says of a section. None for texts or lines that make none.
struct AskedSection {
  static std::optional<AskedSection> Read(SAFEARRAY* array, const char16_t* sectionKind,
                                          const char16_t* profileKind, std::int16_t side) {
    const auto points = ReadPoints(array);
    const VekUnicodeString profile = VekUnicodeString().BuildFromBSTR(profileKind);
    const bool isAligned = profile == "Aligned";
    if (!points || !VekDemand(points->Size() >= 2, "a line needs two points") ||
        !VekDemand(isAligned || profile == "Offset", "the profile must be \"Offset\" or \"Aligned\""))
      return std::nullopt;
    const bool isCut = VekUnicodeString().BuildFromBSTR(sectionKind) == "SectionCut";
    const SectionMode mode(isAligned ? VekAlignedSectionProfile : VekOffsetSectionProfile,
                           isCut ? VekSectionFacesOnly : VekSectionAndBehind);
    return AskedSection{*points, mode, side == 1};
  }
  VekMathVector LookFrom(const VekMathPlane& plane) const {
    return LookAcross(points[2] - points[1], plane, looksLeft);
  }

  VekListValVekMathPoint2D points;
  SectionMode mode;
  bool looksLeft;
};

}  // namespace

HRESULT VekGenerativeViewBehavior::DefineSectionFromParent(SAFEARRAY* points, const char16_t* sectionKind,
                                                           const char16_t* profileKind, std::int16_t side,
                                                           View* parentView) {
  const auto asked = AskedSection::Read(points, sectionKind, profileKind, side);
  const VekIView_var view = this;
  if (!asked || !ReadReference(parentView) || !view) return E_INVALIDARG;
  view->SetViewType(VekDrwSectionView);
  if (!Parameters() || !VekDemand(!view->IsEqual(parentView), kIsItself)) return E_INVALIDARG;
  const PausedEdition paused(view);
  const VekIDftView_var from = parentView;
  const ReferenceView parent(from);
  NewProfile profile(view->GetSheet(), parent);
  if (FAILED(DrawSectionLine(static_cast<VekISketch*>(profile), asked->points, !asked->mode.isAligned)))
    return E_FAIL;
  DerivedView section = SectionOf(from, profile, asked->mode, asked->LookFrom(parent.plane), GetMask());
  section.viewType = VekDrwSectionView;  // also for a cut
  return SUCCEEDED(Derive(parent, section)) ? S_OK : E_FAIL;
}

// The points lie in a view that is gone afterwards: no other one marks the section.
HRESULT VekGenerativeViewBehavior::DefineSectionOnPlane(SAFEARRAY* points, const char16_t* sectionKind,
                                                        const char16_t* profileKind, SAFEARRAY* planeArray,
                                                        std::int16_t side) {
  const auto asked = AskedSection::Read(points, sectionKind, profileKind, side);
  const auto plane = ReadPlane(planeArray, "plane");
  const VekIView_var view = this;
  const VekIGenerSpec_var parameters = Parameters();
  if (!asked) return E_INVALIDARG;
  if (!plane || !parameters) return E_FAIL;
  const VekIDrwFactory_var factory = VekISpecObject_var(view)->GetFeatContainer();
  NewProfile drawn(CreationGeometry::CreateSketch(view->GetSheet(), *plane)),
      parent(CreationGeometry::CreateSketch(view->GetSheet(), *plane));
  view->SetViewType(VekDrwSectionView);
  const VekISketch_var profile = static_cast<VekISketch*>(drawn);
  if (!profile || FAILED(DrawSectionLine(profile, asked->points, !asked->mode.isAligned))) return E_FAIL;
  VekIView_var(profile)->SetViewType(VekDrwProfileSketch);

  constexpr int kLevel = 2;
  const VekMathVector sight = asked->LookFrom(*plane);
  const VekMathVector2D first = asked->points[2] - asked->points[1];
  const VekMathDirection along =
      plane->GetFirstDirection() * first.GetX() + plane->GetSecondDirection() * first.GetY();
  ForgetOrigin(parameters);
  parameters->SetProjectionPlane(LookFromLine(*plane, along, sight, ProfileTurn::kNone));
  const HRESULT rc =
      parameters->CreateSection(profile, asked->mode.isAligned, asked->mode.isCut, sight,
                                VekIView_var(static_cast<VekISketch*>(parent)),
                                ReadDraftingSetting("ViewOrientation", 0) ? kLevel : 0, nullptr, nullptr);
  profile->CloseEdition();
  return SUCCEEDED(rc) ? S_OK : E_FAIL;
}

// ---- Details ----

// A detail of a detail shows no more than that one: the box of what it shows is kept with the new profile.
static void KeepBoxOfDetail(const ReferenceView& parent, VekISketch* profile) {
  const std::unique_ptr<VekDraftingBox2D> box(parent.parameters->GetDetail() ? parent.parameters->GetBox2D()
                                                                             : nullptr);
  const VekISpecObject_var view = profile;
  const VekIGenerSpec_var parameters = profile;
  VekISpecObject_var kept;
  if (!box || !parameters || FAILED(parameters->CreateClipping(nullptr, nullptr, 0)) ||
      FAILED(VekOsmSUHandler("HlrViewFeat").Instanciate(kept, view->GetFeatContainer())))
    return;
  view->GetAttribute("HlrViewattr")->SetSpecObject(kept);
  if (const VekIHlrView_var feature = kept) feature->SetBox2D(new VekDraftingBox2D(*box));
}

HRESULT VekGenerativeViewBehavior::DefineDetail(View* parentView,
                                                const std::function<HRESULT(NewProfile&)>& draw) {
  if (!ReadReference(parentView)) return E_INVALIDARG;
  const VekIView_var view = this;
  const VekIGenerSpec_var parameters = Parameters();
  if (!parameters) return E_FAIL;
  view->SetViewType(VekDrwDetailView);
  const PausedEdition paused(view);
  const VekIDftView_var from = parentView;
  const ReferenceView parent(from);
  NewProfile profile(view->GetSheet(), parent);
  if (!static_cast<VekISketch*>(profile)) return E_FAIL;
  KeepBoxOfDetail(parent, profile);
  if (FAILED(draw(profile)) || FAILED(CheckOutline(static_cast<VekISketch*>(profile)))) return S_OK;
  if (view->IsEqual(parentView)) {
    parameters->CreateClipping(static_cast<VekISketch*>(profile), nullptr, 0);
    static_cast<VekISketch*>(profile)->CloseEdition();
    return S_OK;
  }
  constexpr bool kHasStyle = true;  // of hidden lines, the settings decide
  Derive(parent, DetailOf(from, profile, VekDrwExactDetail, kHasStyle, GetMask() & VekDrwTakeSettings));
  return S_OK;
}

HRESULT VekGenerativeViewBehavior::DefineCircleDetail(double x, double y, double radius, View* parent) {
  if (!AreFinite({x, y, radius}) || !IsRadius(radius)) return E_INVALIDARG;
  return DefineDetail(parent,
                      [&](NewProfile& profile) { return profile.DrawCircle({x, y}, std::abs(radius)); });
}
HRESULT VekGenerativeViewBehavior::DefinePolygonDetail(SAFEARRAY* array, View* parent) {
  const auto points = ReadOutline(array);
  return DefineDetail(
      parent, [&](NewProfile& profile) { return points ? profile.DrawLines(*points, true) : E_INVALIDARG; });
}
