/*
 * Keeps a drawing view in step with the 3D view or layout it was made from. Source3DView reads the
 * plane and, for sections, the profile of the source, moved by the transformation of the link.
 * TPSAction compares these with what the drawing view holds, turns the view when the plane moved,
 * and then draws the profile anew where needed. The turn comes first because the profile is laid
 * into a plane that is read afterwards. Outside of an update, a changed view is then marked and
 * updated at once; during one, that is left out.
 */
#include "view_spec/annotation_views.h"

#include <memory>

#include "links/generation_context.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_programming.h"
#include "platform/features/feature.h"
#include "platform/features/services.h"
#include "platform/runtime/any.h"
#include "platform/sketch/planes.h"
#include "view_spec/plane_motion.h"
#include "view_spec/section_profile.h"

// ---- The source ----

static bool AreSame(const VekMathPoint& a, const VekMathPoint& b) {
  // Points within the length tolerance count as one, so rounding from projections does not look
  // like a change.
  return a.DistanceTo(b) <= VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
}

// Sections look straight at the first line of their profile, and lay out the others beside it.
static void FaceProfile(VekMathPlane& plane, const VekListVal<VekMathPoint>& profile) {
  // The profile is drawn at right angles to the view, in the plane of its first direction and its
  // normal.
  const VekMathPlane drawn(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetNormal());
  // Looks for the first point that differs from the start, since a first line without length has
  // no direction. An empty profile skips the loop, so profile[1] is not touched; if all points
  // coincide, the plane stays as it was.
  for (const VekMathPoint& point : profile) {
    const VekMathPoint from = drawn.Project(profile[1]), to = drawn.Project(point);
    if (AreSame(from, to)) continue;
    const VekMathVector along = to - from;
    // The line is reversed when it runs against the old first direction. With first direction
    // (1,0,0) and a line from (5,0,0) to (0,0,0), along is (-5,0,0), the product is -5, and
    // (5,0,0) is taken. As the second direction is kept, the unreversed line would turn the normal
    // round and show the section from behind.
    plane = {plane.GetOrigin(), along * plane.GetFirstDirection() < 0 ? -along : along,
             plane.GetSecondDirection()};
    return;
  }
}

HRESULT Source3DView::Read(VekBaseUnknown* source, const VekMathTransformation& placement) {
  unsigned char section = 0, aligned = 0;
  if (const VekIDftGenSelectTPSView_var selection = source) {
    hasProfile = SUCCEEDED(selection->IsSection(section)) && section;
    if (hasProfile) {
      VekListPtr<VekMathPoint> points;
      const HRESULT rc = selection->GetSectionDefinition(nullptr, view.Receive(), points, &viewKind, aligned);
      for (VekMathPoint* point : points) {
        // The points are owned here. The loop runs before rc is looked at, so those delivered by a
        // failed call are freed too.
        const std::unique_ptr<VekMathPoint> owned(point);
        if (owned) profile.Append(placement * *owned);
      }
      if (FAILED(rc)) return rc;
    } else if (HRESULT rc = selection->GetSelectedView(view.Receive(), &viewKind); FAILED(rc)) {
      return rc;
    }
  } else {
    view = source;  // a layout: what it is made into, the drawing view knows
  }
  isAligned = aligned != 0;
  const std::optional<VekMathPlane> inPart = VekGetSketchPlane(view);
  if (!inPart) return E_FAIL;
  plane = *inPart;
  // Plane and points must have had the same placement before FaceProfile, which projects the one
  // into the other.
  plane.Transform(placement);
  if (IsSection()) FaceProfile(plane, profile);
  return S_OK;
}

// With x as first and y as second direction, the normal is z: a source with a profile gets the
// plane of x and z, one without gets that of z and y.
VekMathPlane Source3DView::GetProfilePlane() const {
  return hasProfile ? VekMathPlane(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetNormal())
                    : VekMathPlane(plane.GetOrigin(), plane.GetNormal(), plane.GetSecondDirection());
}

HRESULT Source3DView::CutIn(const VekMathPlane& drawn, AnnotationSection& section) const {
  return ComputeAnnotationSection(plane, drawn, hasProfile ? &profile : nullptr, section);
}

// ---- The section that it defines ----

namespace {

// As the section would keep them: in the plane of the profile, each once.
std::vector<VekMathPoint> GetDrawnProfile(const Source3DView& source, const VekMathPlane& drawn) {
  // Only neighbours are compared. A, A, B, A becomes A, B, A, so a profile that returns to its
  // start keeps its last point.
  std::vector<VekMathPoint> points;
  for (const VekMathPoint& point : source.profile)
    if (const VekMathPoint projected = drawn.Project(point);
        points.empty() || !AreSame(points.back(), projected))
      points.push_back(projected);
  return points;
}

bool HasChangedProfile(const Source3DView& source, VekISection& section, const VekMathPlane& drawn) {
  // Without a profile there is nothing to compare; such a source can still bring a new plane.
  if (!source.hasProfile) return false;
  VekMathPoint* points = nullptr;
  int count = 0, unfolding = 0;
  section.GetProfile3D(count, points, &unfolding, nullptr);
  // The section hands over an array, which is freed here on return.
  const std::unique_ptr<VekMathPoint[]> owned(points);
  const std::vector<VekMathPoint> wanted = GetDrawnProfile(source, drawn);
  // Any unfolding other than as drawn counts as aligned. The comparison covers length and order as
  // well: three points against two differ, and so do the same points in reverse.
  return (unfolding != VekSectionAsDrawn) != source.isAligned ||
         !std::equal(wanted.begin(), wanted.end(), points, points + count, AreSame);
}

// A section that is marked in another view lies as that one shows it.
VekMathPlane FindPlane(const Source3DView& source, const VekIGenerSpec_var& marked) {
  AnnotationSection cut;
  if (!marked || FAILED(source.CutIn(marked->GetProjectionPlane(), cut))) return source.plane;
  // Only the directions come from the cut. The origin stays that of the source.
  return {source.plane.GetOrigin(), cut.section.GetFirstDirection(), cut.section.GetSecondDirection()};
}

// All is drawn before the section is touched, which keeps its old profile when that fails.
HRESULT RenewProfile(const Source3DView& source, const VekIGenerSpec_var& parameters,
                     const VekMathPlane& drawn) {
  const VekISection_var section = parameters->GetSection();
  const VekISpecObject_var view = parameters;
  const VekISketchFactory_var factory = view->GetFeatContainer();
  AnnotationSection cut;
  if (!section || !factory) return E_FAIL;
  if (HRESULT rc = source.CutIn(drawn, cut); FAILED(rc)) return rc;
  const VekISketch_var sketch = VekCreateSketch(factory, drawn);
  HRESULT rc = DrawProfilePolyline(sketch, cut.profile, false);
  if (SUCCEEDED(rc)) rc = CheckSectionProfile(sketch, source.isAligned);
  if (FAILED(rc)) {
    // The sketch already exists in the container when drawing or checking fails, so it has to be
    // removed, or each failed attempt would leave one behind.
    VekDibProtectedServices::DeleteSpecAndConnection(VekISpecObject_var(sketch));
    return rc;
  }
  sketch->CloseEdition();
  const int unfold = source.isAligned;
  section->Initialize(sketch, &unfold, nullptr, cut.direction);
  section->SetBoundingBoxDependent(!source.hasProfile);  // a drawn one ends where its source says
  // Set last, so the projection plane changes only together with a valid profile.
  parameters->SetProjectionPlane(cut.section);
  return S_OK;
}

}  // namespace

// ---- The drawing view follows ----

bool VekDftGenModelerTPSToolBox::IsViewTPS(const VekIView_var& view) {
  return IsMadeFrom3D(view);
}

// Gives the one shown link whose object is an extractable 3D view. Other links are skipped, and
// two such sources give null just as none does, because the view could not tell which to follow.
VekIDftLinkableObject_var VekDftGenModelerTPSToolBox::FindSource(VekIDftGenView* view) {
  VekIDftGenViewLinks_var links;
  VekListValVekIDftLinkableObject_var shown;
  VekIDftLinkableObject_var source;
  if (!view || FAILED(view->GetViewLinks(links.Receive()))) return nullptr;
  links->GetPositiveLinks(shown);
  for (const VekIDftLinkableObject_var& link : shown) {
    if (!VekIDftExtractable3DView_var(link->GetLinkedObject(1))) continue;
    if (source) return nullptr;
    source = link;
  }
  return source;
}

// Whether the source says that it is another one now.
static bool Synchronize(VekBaseUnknown* source, const VekIView_var& view, bool duringUpdate) {
  const VekIDftGenViewSpecSynchronizer_var synchronizer = source;
  VekIDrwGenerativeToolBox_var toolBox;
  VekDftGenContext_var context;
  bool changed = false;
  // A source that cannot be asked counts as unchanged.
  if (!synchronizer || FAILED(VekCreateVekIDrwGenerativeToolBox(toolBox.Receive())) ||
      FAILED(toolBox->CreateGenContext(view, context.Receive(), nullptr, 0)))
    return false;
  if (duringUpdate) context->AddDescription("SynchroDuringUpdate");
  return SUCCEEDED(synchronizer->Synchronize(context, &changed)) && changed;
}

// A new profile may need other room for the notes of the source, so they are placed anew.
static void UpdateAtOnce(const VekIDftGenViewUpdate_var& update, const VekIView_var& view, bool isSection) {
  static const VekUnicodeString kLayout = "TPSUpdateType";
  const VekIProperty_var properties = view;
  CORBAAny kept;
  // A layout that cannot be read is neither changed nor restored.
  const bool keepsLayout = isSection && properties && SUCCEEDED(properties->GetProperty(kLayout, kept));
  if (keepsLayout) properties->SetProperty(kLayout, std::int16_t{0});
  // Puts the layout back in its destructor, so that it also happens when UpdateView throws. Its
  // members are references to locals declared before it, which therefore outlive it.
  struct Restore {
    ~Restore() {
      if (keepsLayout) properties->SetProperty(kLayout, kept);
    }
    const bool& keepsLayout;
    const VekIProperty_var& properties;
    const CORBAAny& kept;
  } restore{keepsLayout, properties, kept};
  update->UpdateView(0);
}

// Outside of an update, S_OK means that the view was changed and updated, and S_FALSE that it
// already matched its source. During an update both cases give S_OK.
HRESULT VekDftGenModelerTPSToolBox::TPSAction(const VekIView_var& view, int duringUpdate) {
  const auto generative = VekGetGenerated<VekIDftGenView>(view);
  VekIDftGenViewLinks_var links;
  if (!VekAssert(generative)) return E_UNEXPECTED;
  const VekIDftGenViewUpdate_var update = generative;
  if (!update || FAILED(generative->GetViewLinks(links.Receive()))) return S_OK;
  const VekIDftLinkableObject_var link = FindSource(generative);
  if (!link) return E_FAIL;
  const VekBaseUnknown_var source = link->GetLinkedObject(1);

  const bool saysChanged = Synchronize(source, view, duringUpdate);
  const bool isAnnotationView = VekIDftGenSelectTPSView_var(source) != nullptr;
  // An annotation view is compared below even when it reports no change. For other sources the
  // word of the synchronizer decides.
  if (!isAnnotationView && !saysChanged) return duringUpdate ? S_OK : S_FALSE;
  VekMathTransformation placement;
  Source3DView now;
  link->GetTransformation(placement);
  if (HRESULT rc = now.Read(source, placement); FAILED(rc)) return rc;
  if (!isAnnotationView) now.viewKind = view->GetViewType();

  const VekIGenerSpec_var parameters = view;
  // Stays empty for a source that is no section, which also switches off the marked view and the
  // profile steps below.
  const VekISection_var section = now.IsSection() ? parameters->GetSection() : VekISpecObject_var();
  const VekIGenerSpec_var marked = section ? section->GetCalloutView() : VekIView_var();
  const VekMathPlane plane = FindPlane(now, marked);
  const bool hasMoved = !ComputePlaneMotion(parameters->GetProjectionPlane(), plane).IsIdentity();
  if (hasMoved) TurnWithDependents(view, plane);
  // Read after the turn, so a marking view that was turned along gives its new plane.
  const VekMathPlane drawnIn = marked ? marked->GetProjectionPlane() : now.GetProfilePlane();
  // When the view moved and is marked in another one, the profile is renewed without comparing. If
  // the renewal fails, the old profile stays and this does not count as a change.
  const bool hasOtherProfile = section &&
                               ((hasMoved && marked) || HasChangedProfile(now, *section, drawnIn)) &&
                               SUCCEEDED(RenewProfile(now, parameters, drawnIn));
  // Needed only when the profile alone changed; a moved view went through TurnWithDependents with
  // its dependents.
  if (hasOtherProfile && !hasMoved) MarkWithDependents(view);
  const bool hasChanged = hasMoved || hasOtherProfile || saysChanged;
  // Plane and profile are already set by now. The running update goes on with them, and a second
  // one must not start inside it.
  if (duringUpdate) return S_OK;
  if (!hasChanged) return S_FALSE;
  MarkOutOfDate(generative);
  UpdateAtOnce(update, view, section != nullptr);
  return S_OK;
}
