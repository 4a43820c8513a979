/*
 * Carries a render through a tree of representations, measures boxes in space, and gets from model
 * objects to their representations and back from a pick. DrawChildren is the centre: it saves the
 * render's state, adds what the group forces, lets PushMatrix place the children, draws them and
 * restores the state. Vek3DBoundingBoxRender builds on that path by measuring each group that has
 * a matrix in a copy of itself, which PopMatrix merges. The rest fills in the offscreen viewer,
 * chiefly its background and lights.
 */
#include "platform/visualisation/renders.h"

#include "platform/visualisation/events.h"
#include "platform/visualisation/objects.h"

// One line for each class that the header marks with VEK_COMPONENT; VekPlacedRender has no such
// mark and so no line here.
VEK_EXTENSION(VekSupport, VekStandalone)
VEK_EXTENSION(VekRender, VekStandalone)
VEK_EXTENSION(VekPickingInsideRender, VekStandalone)
VEK_EXTENSION(VekPickingInsidePolygonRender, VekStandalone)
VEK_EXTENSION(Vek3DBoundingBoxRender, VekStandalone)
VEK_EXTENSION(VekViewpoint, VekStandalone)
VEK_EXTENSION(Vek2DViewpoint, VekStandalone)
VEK_EXTENSION(Vek3DViewpoint, VekStandalone)
VEK_EXTENSION(VekNeonMap, VekStandalone)
VEK_EXTENSION(Vek3DViewer, VekStandalone)

// ---- Drawing ----

// Writes those attributes of `from` that the inheritance bits name over the ones of `to`.
static void Force(unsigned mode, const VekGraphicAttributeSet& from, VekGraphicAttributeSet& to) {
  // The opacity is the lowest byte of the colour word, so either part is replaced without the
  // other: 0x11223344 forced on 0xAABBCCDD gives 0x112233DD for the colour alone and 0xAABBCC44
  // for the opacity alone.
  if (mode & VekInheritColor) {
    to.color = (from.color & ~255u) | (to.color & 255);
    // A top byte of 255 marks a colour as given; Complete in representations.cpp tests for it.
    to.attributes |= 0xFF000000;
  }
  if (mode & VekInheritOpacity) to.color = (to.color & ~255u) | (from.color & 255);
  if (mode & VekInheritThickness) to.SetThickness(from.GetThickness());
  if (mode & VekInheritLineType) to.SetLineType(from.GetLineType());
}

VekGraphicAttributeSet VekRender::Settle(VekGraphicAttributeSet attributes) const {
  Force(forced_.mode, forced_.attributes, attributes);
  return attributes;
}

// A group among the children leads back into this method, so the outer state waits on the stack
// and is put back at the end. If an outer group forces the colour and an inner one colour and
// thickness, only the thickness is taken from the inner one.
void VekRender::DrawChildren(VekRep& bag, Vek3DBagRep* bag3D, Vek2DBagRep* bag2D, const void* matrix) {
  struct State {
    Vek3DBagRep* bag3D;
    Vek2DBagRep* bag2D;
    Forced forced;
  } outer{bag3D_, bag2D_, forced_};

  // Must be set before PushMatrix, which finds the group's matrix through GetCurrentBag.
  bag3D_ = bag3D;
  bag2D_ = bag2D;
  // What an outer group forces holds against the inner ones.
  Force(bag.GetInheritanceMode() & ~forced_.mode, bag.GetGraphicAttributeSet(), forced_.attributes);
  // Only after the call above, whose mask needs the bits of the outer groups alone; added earlier,
  // they would leave it nothing to force.
  forced_.mode |= bag.GetInheritanceMode();

  VekRender* render = matrix ? PushMatrix() : this;
  // A copy, so the loop does not depend on the group's own list while children draw.
  const VekListPtrVekRep children = bag.GetChildren();
  for (VekRep* child : children) render->DrawRepresentation(*child);
  if (matrix) PopMatrix(render);

  bag3D_ = outer.bag3D;
  bag2D_ = outer.bag2D;
  forced_ = outer.forced;
}

Vek3DBoundingBoxRender::Vek3DBoundingBoxRender(VekSupport* support, const Vek4x4Matrix& matrix)
    : matrix_(matrix), support_(support) {}

HRESULT Vek3DBoundingBoxRender::GetBox(float low[3], float high[3]) const {
  if (empty_) return E_FAIL;
  for (int i = 0; i < 3; ++i) {
    low[i] = static_cast<float>(low_[i]);
    high[i] = static_cast<float>(high_[i]);
  }
  return S_OK;
}
VekMathBox Vek3DBoundingBoxRender::GetBox() const {
  return empty_ ? VekMathBox() : VekMathBox({low_[0], low_[1], low_[2]}, {high_[0], high_[1], high_[2]});
}

// The copy takes over the switches and the forced attributes but starts empty. Its matrix already
// includes the outer ones, so its box comes out in the same coordinates as this one and can be
// merged without another transformation.
VekRender* Vek3DBoundingBoxRender::PushMatrix() {
  auto* pushed = new Vek3DBoundingBoxRender(*this);
  pushed->empty_ = true;
  if (GetCurrentBag() && GetCurrentBag()->GetMatrix())
    pushed->matrix_ = *GetCurrentBag()->GetMatrix() * matrix_;
  return pushed;
}

// Ends the render that PushMatrix made. A derived class whose PushMatrix answers itself must
// override this too, or it would be deleted here. A group that drew nothing leaves the box as it
// was; 0 to 5 merged with 3 to 9 gives 0 to 9.
void Vek3DBoundingBoxRender::PopMatrix(VekRender* render) {
  std::unique_ptr<VekRender> pushed(render);
  auto* box = dynamic_cast<Vek3DBoundingBoxRender*>(render);
  if (!box || box->empty_) return;
  for (int i = 0; i < 3; ++i) {
    low_[i] = empty_ ? box->low_[i] : std::min(low_[i], box->low_[i]);
    high_[i] = empty_ ? box->high_[i] : std::max(high_[i], box->high_[i]);
  }
  // Cleared after the loop, because all three axes ask for it.
  empty_ = false;
}

// Keeps the empty flag itself, so overrides of the two hooks need not touch it.
void Vek3DBoundingBoxRender::EvaluatePoint(const float point[3]) {
  if (empty_)
    InitializeExtremities(point);
  else
    EvaluateAsNewExtremityPoint(point);
  empty_ = false;
}

static VekMathPoint Place(const Vek4x4Matrix& matrix, const float point[3]) {
  return matrix * VekMathPoint(point[0], point[1], point[2]);
}

void Vek3DBoundingBoxRender::InitializeExtremities(const float point[3]) {
  const VekMathPoint p = Place(matrix_, point);
  low_[0] = high_[0] = p.GetX();
  low_[1] = high_[1] = p.GetY();
  low_[2] = high_[2] = p.GetZ();
}

void Vek3DBoundingBoxRender::EvaluateAsNewExtremityPoint(const float point[3]) {
  const VekMathPoint p = Place(matrix_, point);
  const double placed[] = {p.GetX(), p.GetY(), p.GetZ()};
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::min(low_[i], placed[i]);
    high_[i] = std::max(high_[i], placed[i]);
  }
}

// Takes count pairs of x and y and sets them at height 0, before the matrix places them.
void Vek3DBoundingBoxRender::EvaluateBoundsFor2D(const float* xy, int count) {
  for (int i = 0; i < count; ++i) {
    const float point[] = {xy[2 * i], xy[2 * i + 1], 0};
    EvaluatePoint(point);
  }
}

static void EvaluateAll(const Vek3DBoundingGP& primitive, const auto& evaluate) {
  const float* xyz = nullptr;
  int count = 0;
  primitive.GetVertices(xyz, count);
  for (int i = 0; i < count; ++i) evaluate(xyz + 3 * i);
}

void Vek3DBoundingBoxRender::Draw3DFace(Vek3DFaceGP& face) {
  EvaluateAll(face, [&](const float* point) { EvaluatePoint(point); });
}
void Vek3DBoundingBoxRender::Draw3DLine(Vek3DLineGP& line) {
  if (lineicElements_) EvaluateAll(line, [&](const float* point) { EvaluatePoint(point); });
}
void Vek3DBoundingBoxRender::Draw3DMarker(Vek3DMarkerGP& marker) {
  if (markerElements_) EvaluateAll(marker, [&](const float* point) { EvaluatePoint(point); });
}
// Primitives in space that arrive here follow the switch for lineic elements. Those of the plane
// count only where a derived class answers true from Asks2DBounds, and then through two corners of
// their box.
void Vek3DBoundingBoxRender::DrawPrimitive(VekGraphicPrimitive& primitive) {
  if (auto* other = dynamic_cast<Vek3DBoundingGP*>(&primitive)) {
    if (lineicElements_) EvaluateAll(*other, [&](const float* point) { EvaluatePoint(point); });
  } else if (Asks2DBounds() && !primitive.GetBox().IsEmpty()) {
    float corners[4];
    primitive.GetBox().GetCorners(corners, corners + 2);
    EvaluateBoundsFor2D(corners, 2);
  }
}

// ---- Limits of the surfaces ----

void GetMaxViewportSize(int* width, int* height) {
  // Either pointer may be null when only one side is wanted.
  if (width) *width = 8192;
  if (height) *height = 8192;
}
void GetMaxPBufferSize(int* width, int* height) {
  GetMaxViewportSize(width, height);
}

static int lineicHptMode = 0;
int VekGetLineicHptMode() {
  return lineicHptMode;
}
void VekSetLineicHptMode(int mode) {
  lineicHptMode = mode;
}

// ---- Looking ----

VekVisManager* VekVisManager::GetVisManager() {
  static VekVisManager manager;
  return &manager;
}

// Appends to what the path already holds, so success means that it grew: 2 before and 2 after is a
// failure. An object that can be shown both ways gives its representation in space.
HRESULT VekVisManager::GenerateRepPath(VekPathElement& path, VekViewpoint&, VekRepPath& reps) {
  int before = reps.GetSize();
  for (VekBaseUnknown* object = path.InitToTopElement(); object; object = path.NextChildElement()) {
    if (VekI3DGeoVisu_var inSpace = object)
      reps.AddRep(inSpace->GetRep());
    else if (VekI2DGeoVisu_var inPlane = object)
      reps.AddRep(inPlane->GetRep());
  }
  return reps.GetSize() > before ? S_OK : E_FAIL;
}

// Asks for the plane first, the other way round from GenerateRepPath. The object is tied to the
// representation only when one was built.
VekRep* VekVisManager::BuildRep(const VekModelIdentificator& id) {
  VekRep* rep = nullptr;
  if (VekI2DGeoVisu_var inPlane = id.GetObject())
    rep = inPlane->BuildRep();
  else if (VekI3DGeoVisu_var inSpace = id.GetObject())
    rep = inSpace->BuildRep();
  if (rep) VekShowObject(*rep, id.GetObject());
  return rep;
}

// Passes over representations whose object has neither visualisation and answers whatever the
// first suitable object answers. A pick that runs out is a success too, with nothing decoded here.
HRESULT VekVisManager::DecodeNextGraphicElement(VekPickPath& pick, VekPathElement& path) {
  while (VekRep* rep = pick.GoToNextRep()) {
    VekBaseUnknown_var object = rep->GetModelObject();
    if (VekI2DGeoVisu_var inPlane = object) return inPlane->DecodeGraphic(pick, path);
    if (VekI3DGeoVisu_var inSpace = object) return inSpace->DecodeGraphic(pick, path);
  }
  return S_OK;
}

// Adds to the list without clearing it, so a second call appends the paths again. A representation
// without children adds none.
void VekComputeHardOcclusion::Compute() {
  for (VekRep* group : viewpoint_->GetReps())
    for (VekRep* child : group->GetChildren()) {
      auto* path = new VekRepPath;
      // The child is always the fourth element; the group itself fills the three places before it.
      for (VekRep* rep : {group, group, group, child}) path->AddRep(rep);
      visible_.Append(path);
    }
}

// ---- The offscreen viewer ----

Vek3DViewer::Vek3DViewer(VekDlgDialog*, const VekUnicodeString&, int, int width, int height, int)
    : viewpoint_(new Vek3DViewpoint), support_(new VekSupport(width, height)) {
  for (int light : {1, 2})
    lights_.push_back({VekGetDirection(light), VekGetAmbientCoefficient(light),
                       VekGetDiffuseCoefficient(light), VekGetSpecularCoefficient(light)});
}

void Vek3DViewer::SetBackgroundColor(float red, float green, float blue, int) {
  background_[0] = red;
  background_[1] = green;
  background_[2] = blue;
}

void Vek3DViewer::SetGlobalAmbientLight(float red, float green, float blue) {
  ambient_[0] = red;
  ambient_[1] = green;
  ambient_[2] = blue;
}

// Copies the values out, so later changes to the representations do not reach the viewer. Null
// entries are skipped, and an empty list removes the two default lights as well.
void Vek3DViewer::SetLightSourceReps(const VekListPtr<Vek3DLightSourceRep>& lights) {
  lights_.clear();
  for (const Vek3DLightSourceRep* light : lights)
    if (light)
      lights_.push_back(
          {light->GetDirection(), light->GetAmbient(), light->GetDiffuse(), light->GetSpecular()});
}

// A strong light over the left shoulder and a weak one from the right, as draughtsmen shade.
VekMathDirection VekGetDirection(int light) {
  // Here and in the coefficients below, each number other than 1 means the second light.
  return light == 1 ? VekMathDirection(0.5, -0.6, -1) : VekMathDirection(-1, 0.2, -0.6);
}
float VekGetAmbientCoefficient(int light) {
  return light == 1 ? 0.15f : 0.05f;
}
float VekGetDiffuseCoefficient(int light) {
  return light == 1 ? 0.65f : 0.25f;
}
float VekGetSpecularCoefficient(int light) {
  return light == 1 ? 0.1f : 0.0f;
}
