// Where a section view cuts, and from which side it looks.
//
// The profile is drawn in the plane of the parent view: each line of its sketch is a segment of the cut. An
// unfolded profile shows its segments side by side in the direction of the first one.
#include <cmath>

#include "interfaces/view_request.h"
#include "operators/profile_sketch.h"
#include "platform/drafting/callouts.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/objects.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"

namespace {

using Keys = VekKeySetDraftCatalog;

// The profile in 3D as ReadProfile finds it. The directions mean something only when there are
// points, so callers test those first.
struct Profile {
  std::vector<VekMathPoint> points;
  int unfoldMode = VekSectionAsDrawn;
  VekMathDirection sight, first;

  // Of a segment, counted from 1.
  VekMathDirection GetDirection(int segment) const { return points[segment] - points[segment - 1]; }
};

// Hands the points out as an array from `new[]`, which the caller then owns. Without points it
// gives null and a count of 0, so the count alone tells whether there is something to free.
template <class Point>
Point* ToArray(const std::vector<Point>& points, int& count) {
  count = static_cast<int>(points.size());
  if (!count) return nullptr;
  Point* array = new Point[points.size()];
  std::copy(points.begin(), points.end(), array);
  return array;
}

}  // namespace

class VekSection : public VekISection, public VekIDrwProjectionDriver, public VekIDftExternalLinkForOpen {
  VEK_COMPONENT(VekSection)
 public:
  void Initialize(const VekISketch_var& sketch, const int* unfold, const int* type,
                  const VekMathVector& sightDirection) override;
  HRESULT GetProfile2D(int& count, VekMathPoint2D*& points) override;
  void GetProfile3D(int& count, VekMathPoint*& points, int* unfoldMode, VekMathVector* sightDirection, int,
                    VekMathVector* firstDirection) override;
  VekISketch_var GetSketch() override { return Fields().GetFeature("Sketch"); }
  void SetType(int type) override { SetIfThere("Type", type); }
  int GetType() override { return Fields().GetInteger("Type"); }
  int GetVersion() override { return Fields().GetInteger("Version"); }
  VekIView_var GetCalloutView() override;
  void SetCalloutView(const VekIView_var& view) override {
    if (Fields().Has("CalloutViewDef")) Fields().SetLink("CalloutViewDef", view);
  }
  HRESULT GetImportedGeometries(VekListValVekISpecObject_var& geometries) override;
  HRESULT SetObject(const VekBaseUnknown_var&) override { return S_OK; }
  HRESULT GetUnfoldTransformation(VekBaseUnknown* line, VekMathTransformation** transformation) override;
  // Both answer E_FAIL also when the link was stored, as does SetBoundingBoxDependent: nobody may rely on the
  // answer.
  HRESULT SetLinkTo3DSketch(const VekISpecObject_var& sketch, const VekIProduct_var& product) override;
  HRESULT SetLinkTo3DSketch(VekIDftLinkableObject* sketch) override;
  HRESULT Get3DSketch(const IID& iid, void** sketch) override;
  HRESULT SetBoundingBoxDependent(bool dependent) override;
  bool IsBoundingBoxDependent() override { return Fields().GetBoolean("BoundingBoxDependent"); }
  void FitProfileToBox(const VekMathBox& box) override;
  // The profile brings the 3D elements along that it was drawn on.
  HRESULT TransferImportedGeometry() override { return ::TransferImportedGeometry(Self(), GetSketch()); }
  void SetCurrentVersion() override { SetIfThere("Version", SectionProfile::kCurrentTools); }
  int IsProfileUpToDate() override;

  VekMathPlane GetProjectionPlane() override;
  HRESULT GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                           unsigned char* mandatory) override;

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  VekISpecObject_var Self() { return GetImpl(0); }
  // A feature without the attribute is left as it is, instead of having the attribute added.
  void SetIfThere(const char* attribute, int value) {
    if (Fields().Has(attribute)) Fields().SetInteger(attribute, value);
  }
  // No points when the profile cannot be read.
  Profile ReadProfile();
  ProfileTurn ChooseTurn();
  void StoreLink(VekIDftLinkableObject* link);
};
VEK_EXTENSION(VekSection, VekCodeExtension, "Section")
VEK_ANSWERS(VekSection, VekISection)
VEK_ANSWERS(VekSection, VekIDrwProjectionDriver)
VEK_ANSWERS(VekSection, VekIDftExternalLinkForOpen)

// ---- The profile ----

void VekSection::Initialize(const VekISketch_var& sketch, const int* unfold, const int* type,
                            const VekMathVector& sightDirection) {
  if (!sketch) return;
  // A null `type` or `unfold` leaves the stored value alone.
  if (type) SetType(*type);
  AdoptProfile(Self(), sketch);
  if (unfold) SetIfThere("Depli", *unfold);
  // ReadProfile later multiplies the sight by this 1 or -1. For a sketch without lines the stored
  // value stays.
  if (const auto side = FindSide(sketch, sightDirection)) SetIfThere("Rotation", *side);
}

HRESULT VekSection::GetProfile2D(int& count, VekMathPoint2D*& points) {
  points = ToArray(ReadPolyline(GetSketch()), count);
  return count ? S_OK : E_FAIL;
}

Profile VekSection::ReadProfile() {
  Profile profile;
  const std::vector<VekMathPoint2D> points = ReadPolyline(GetSketch());
  // Leaves before GetPlane, which throws without a sketch; a missing sketch has given no points
  // either.
  if (points.empty()) return profile;
  const VekMathPlane plane = GetPlane(GetSketch());
  for (const VekMathPoint2D& point : points) profile.points.push_back(plane.Eval(point.GetX(), point.GetY()));

  profile.unfoldMode = Fields().GetInteger("Depli");
  profile.first = profile.GetDirection(1);
  // A bridge view counts only in a profile that is unfolded as well. Its first direction is that
  // of the plane of the view that owns the operator; when no such view or parameters are found,
  // the direction of the first segment stays.
  if (profile.unfoldMode && Fields().GetInteger("BridgeView")) {
    profile.unfoldMode = VekSectionBridge;
    VekIView_var owner = Self()->GetFather();
    if (VekIGenerSpec_var parameters = owner ? owner->GetGenerSpec() : VekIGenerSpec_var())
      profile.first = parameters->GetProjectionPlane().GetFirstDirection();
  }
  // Has to come after `first` is settled, since the sight is square to it. With z as normal, x as
  // first direction and a rotation of -1, it is -y.
  profile.sight = (plane.GetNormal() ^ profile.first) * Fields().GetInteger("Rotation");
  return profile;
}

void VekSection::GetProfile3D(int& count, VekMathPoint*& points, int* unfoldMode,
                              VekMathVector* sightDirection, int, VekMathVector* firstDirection) {
  const Profile profile = ReadProfile();
  points = ToArray(profile.points, count);
  // Without points the three optional results keep what the caller had in them. With points, each
  // is filled only when its pointer isn't null.
  if (!count) return;
  if (unfoldMode) *unfoldMode = profile.unfoldMode;
  if (sightDirection) *sightDirection = profile.sight;
  if (firstDirection) *firstDirection = profile.first;
}

void VekSection::FitProfileToBox(const VekMathBox& box) {
  const std::vector<VekMathPoint> points = ReadProfile().points;
  // Only a profile with a single segment can be stretched along its line. An empty box has no
  // extent to fit to.
  if (box.IsEmpty() || points.size() != 2) return;
  constexpr double kMargin = 0.05;
  const VekMathLine line(points[0], points[1]);
  // Starting the wrong way round lets the first corner set both limits.
  double low = VekMathInfinite, high = -VekMathInfinite;
  for (int corner = 0; corner < 8; ++corner) {
    // Each corner is dropped onto the line, and the lowest and highest places bound the box,
    // however the line runs through it. From 0 to 100 the margin is 5, and the line then goes from
    // -5 to 105.
    const double at = line.GetParam(box.GetCorner(corner));
    low = std::min(low, at);
    high = std::max(high, at);
  }
  const double margin = kMargin * (high - low);
  VekISketch_var sketch = GetSketch();
  const VekMathPlane plane = GetPlane(sketch);
  double start[2], end[2];
  // The sketch keeps points in its plane, so the new 3D ends are turned back into its two
  // coordinates.
  plane.Project(line.Eval(low - margin), start[0], start[1]);
  plane.Project(line.Eval(high + margin), end[0], end[1]);
  if (!sketch->IsInEdition()) sketch->OpenEdition();
  VekI2DLine_var(ListLines(sketch)[1])->SetEndPoints(start, end);
  sketch->CloseEdition();
}

HRESULT VekSection::SetBoundingBoxDependent(bool dependent) {
  // Asked before SetBoolean writes the attribute, because the answer at the end depends on how
  // things were before the call.
  const bool isNew = !Fields().Has("BoundingBoxDependent");
  Fields().SetBoolean("BoundingBoxDependent", dependent);
  VekIContainerOfDocument_var document = Self()->GetFeatContainer();
  VekGeoFactory_var factory = document ? document->GetResultContainer() : nullptr;
  if (dependent && factory) {
    // The box reaches twice the model size to either side of the origin: for a size of 1000 it
    // goes from -2000 to 2000 on each axis. When `dependent` is false the profile keeps its
    // length.
    const double size = 2 * factory->GetModelSize();
    FitProfileToBox({VekMathPoint(-size, -size, -size), VekMathPoint(size, size, size)});
  }
  return isNew ? S_FALSE : E_FAIL;
}

// ---- The view that it gives ----

ProfileTurn VekSection::ChooseTurn() {
  constexpr int kUprightStaysUnturned = 5018000;
  const int mode = Fields().GetInteger("SectionMode");
  if (mode != 1 && mode != 2) return ProfileTurn::kNone;
  // Stays 0 for a feature that doesn't tell its version, which is then treated like an old one.
  int version = 0;
  if (VekIDftGenVersion_var versioned = Self()) versioned->GetGenVersion(&version);
  // Mode 2 spares upright lines in every version. Mode 1 does so from 5018000 on; before that it
  // turns them level too.
  return mode == 1 && version < kUprightStaysUnturned ? ProfileTurn::kLevel
                                                      : ProfileTurn::kLevelUnlessUpright;
}

VekMathPlane VekSection::GetProjectionPlane() {
  VekISketch_var sketch = GetSketch();
  const Profile profile = ReadProfile();
  // Has to stand before GetPlane, which throws when there is no sketch.
  if (profile.points.empty()) return {};
  const VekMathPlane parent = GetPlane(sketch);
  // A bridge view keeps the plane in which the profile is drawn, where other sections are turned
  // to look from the line.
  if (profile.unfoldMode == VekSectionBridge) return parent;

  constexpr double kSameDirection = 0.99;
  const VekMathDirection along = profile.GetDirection(1);
  const VekMathDirection first = profile.first * along < kSameDirection ? along : profile.first;
  return LookFromLine(parent, first, profile.sight, ChooseTurn());
}

HRESULT VekSection::GetUnfoldTransformation(VekBaseUnknown* line, VekMathTransformation** transformation) {
  if (!line || !transformation) return E_INVALIDARG;
  const SectionProfile profile = ReadSectionProfile(GetImpl(0));
  if (!VekI2DLine_var(line) || profile.segments.empty()) return E_FAIL;
  // A line that belongs to no segment is given the unfolding of the first one. The transformation
  // is new on each call and passes to the caller.
  const SectionSegment* segment = profile.Find(line);
  *transformation = new VekMathTransformation((segment ? *segment : profile.segments.front()).unfolding);
  return S_OK;
}

// The third view of a sheet is the first that is no background.
VekIView_var VekSection::GetCalloutView() {
  constexpr int kFirstDrawnView = 3;
  // A link that was set goes before the search. Without one, the sheets of the drawing are gone
  // through for a callout that refers to this operator, and the first view with such a callout is
  // the answer.
  if (Fields().IsSet("CalloutViewDef")) return Fields().GetFeature("CalloutViewDef");
  VekIView_var owner = Self()->GetFather();
  VekISheet_var ownSheet = owner ? owner->GetSheet() : VekISheet_var();
  VekIDrawing_var drawing = ownSheet ? ownSheet->GetDrawing() : VekIDrawing_var();
  if (!drawing) return nullptr;
  for (const VekISpecObject_var& feature : drawing->GetSheets()) {
    VekISheet_var sheet = feature;
    const VekListValVekISpecObject_var views = sheet->GetViews();
    // These lists count from 1, so the last index is Size() itself.
    for (int i = kFirstDrawnView; i <= views.Size(); ++i) {
      VekIView_var view = views[i];
      if (!view) continue;
      for (const VekISpecObject_var& element : view->GetCallouts())
        if (VekIDrwCallout_var callout = element; callout && callout->GetFeature() == Self()) return view;
    }
  }
  return nullptr;
}

// ---- Ties to 3D ----

void VekSection::StoreLink(VekIDftLinkableObject* link) {
  VekISpecAttrAccess_var access = Self();
  // The older link is given up only after the new one is stored, so a failure leaves it in place.
  // A null link changes nothing.
  if (link && SUCCEEDED(VekDfsLinksToolbox::SetExternalObject(link, access,
                                                              Keys::GetKeySectionNewLink3DSketch(access))))
    Fields().Unset("LinkTo3DSketch");
}

HRESULT VekSection::SetLinkTo3DSketch(const VekISpecObject_var& sketch, const VekIProduct_var& product) {
  if (!sketch) return E_INVALIDARG;
  VekIDftLinkableObject_var link;
  // The result isn't checked here: when no link comes out, StoreLink gets null and does nothing.
  VekDfsLinksToolbox::BuildDftLink(VekILinkableObject_var(sketch), product, nullptr, link.Receive());
  StoreLink(link);
  return E_FAIL;
}
HRESULT VekSection::SetLinkTo3DSketch(VekIDftLinkableObject* sketch) {
  if (!sketch) return E_INVALIDARG;
  StoreLink(sketch);
  return E_FAIL;
}

HRESULT VekSection::Get3DSketch(const IID& iid, void** sketch) {
  if (!sketch) return E_INVALIDARG;
  VekISpecAttrAccess_var access = Self();
  VekISpecAttrKey_var key = Keys::GetKeySectionNewLink3DSketch(access);
  VekIDftLinkableObject_var link;
  // A missing key, an empty value and a link that can't be resolved are all answered alike, with
  // E_FAIL.
  if (!key || !access->HasValue(key) ||
      FAILED(VekDfsLinksToolbox::GetExternalObject(access, key, 0, 0, 0, nullptr, link.Receive())) || !link)
    return E_FAIL;
  // The link itself is asked first for the interface, and only if it doesn't answer, the object
  // that it leads to.
  return SUCCEEDED(link->QueryInterface(iid, sketch)) ? S_OK : link->GetLinkedObject(1, iid, sketch);
}

HRESULT VekSection::GetExternalLinks(VekISpecAttrAccess** access, VekISpecAttrKey*** keys, int* count,
                                     unsigned char* mandatory) {
  if (!access || !keys || !count || !mandatory) return E_INVALIDARG;
  *access = nullptr;
  VekISpecAttrAccess_var own = Self();
  VekISpecAttrKey_var key = Keys::GetKeySectionNewLink3DSketch(own);
  // An operator without a link ends here with `*access` null and the other results untouched.
  if (!key || !own->HasValue(key)) return E_FAIL;
  *keys = new VekISpecAttrKey*[1];
  // Fills the single place of the array, which passes to the caller together with the key. The
  // link is reported as not mandatory.
  key.GiveTo(*keys);
  *count = 1;
  *mandatory = 0;
  // Handed over last, so that whoever sees an access also finds keys and count filled in.
  return own.GiveTo(access);
}

HRESULT VekSection::GetImportedGeometries(VekListValVekISpecObject_var& geometries) {
  geometries = Fields().GetFeatures("ImportedGeomList");
  // The answer tells whether the attribute exists, not whether the list holds anything: an empty
  // list can come with S_OK.
  return Fields().Has("ImportedGeomList") ? S_OK : E_FAIL;
}

// The body that the face belongs to: a face also moves when what it stands on does.
static VekISpecObject_var FindBodyOf(VekIDrwConnector& connector) {
  VekIRSur_var surface;
  // The way goes from the connector to its surface, to the face, to the feature that made it and
  // to that feature's father. Where one of them is missing, the result is null.
  connector.GetElement(VekIRSur::ClassId(), surface.ReceiveAny());
  VekIBRepAccess_var face = surface;
  VekISpecObject_var maker = face ? face->GetFeature() : VekISpecObject_var();
  return maker ? maker->GetFather() : VekISpecObject_var();
}

int VekSection::IsProfileUpToDate() {
  VekISpecObject_var profile = GetSketch(), source;
  // A 3D sketch that can be reached decides alone, and the imported geometry isn't looked at.
  // Without a profile the answer is then 1.
  if (SUCCEEDED(Get3DSketch(VekISpecObject::ClassId(), source.ReceiveAny())) && source)
    return profile && profile->IsOlderThan(source) ? 0 : 1;
  for (const VekIDrwImportedGeometry_var geometry : Fields().GetFeatures("ImportedGeomList")) {
    VekISpecObject_var feature = geometry ? geometry->GetConnector() : VekIConnector_var();
    VekIDrwConnector_var connector = feature;
    // One connector older than its body is enough for 0. A profile without a 3D sketch and without
    // connected geometry has nothing to lag behind, so it counts as up to date.
    if (connector && feature->IsOlderThan(FindBodyOf(*connector))) return 0;
  }
  return 1;
}
