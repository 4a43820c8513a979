/*
 * Keeps the optional generation properties of a view and the state that one computation carries
 * along, and prepares contexts that reach the style of their view. What a context knows sits in
 * one structure, `fields_`: setters write to it unless the context is locked, copying takes it
 * over without the lock, and Compare goes through it to tell whether two contexts may share cached
 * results. Going down the products means calling Transform, which keeps placement, projection
 * planes and cuts in step. The toolboxes at the end start from GetViews, so the views must be set
 * before they are used.
 */
#include "platform/drafting/generation_context.h"

#include "platform/drafting/generation_spec.h"
#include "platform/features/feature.h"
#include "platform/products/occurrences.h"
#include "platform/styles/style_services.h"

// ---- View properties ----

VEK_EXTENSION(VekDftGenViewProperties, VekStandalone, "VekDftGenViewProperties")

HRESULT VekDftGenViewProperties::GetWireframeExtractionMode(bool& extract, bool& alwaysVisible) const {
  // Both outputs keep their old values on failure, so a caller may fill them with defaults first.
  if (!wireframe_) return E_FAIL;
  std::tie(extract, alwaysVisible) = *wireframe_;
  return S_OK;
}
HRESULT VekDftGenViewProperties::SetWireframeExtractionMode(bool extract, bool alwaysVisible) {
  // The two flags are stored as one pair: once set, the getter answers S_OK even when both are
  // false, which is different from never having been set.
  wireframe_ = {extract, alwaysVisible};
  return S_OK;
}

HRESULT VekDftGenViewProperties::GetSpecificPropertiesForViewFrom3D(bool& updateType, bool& redCross) const {
  if (!viewFrom3D_) return E_FAIL;
  std::tie(updateType, redCross) = *viewFrom3D_;
  return S_OK;
}
HRESULT VekDftGenViewProperties::SetSpecificPropertiesForViewFrom3D(bool updateType, bool redCross) {
  viewFrom3D_ = {updateType, redCross};
  return S_OK;
}

HRESULT VekDftGenViewProperties::GetBckColorPropertyForOp(bool& inherit, int& red, int& green,
                                                          int& blue) const {
  if (!operatorColor_) return E_FAIL;
  inherit = operatorColor_->inherit;
  red = operatorColor_->red;
  green = operatorColor_->green;
  blue = operatorColor_->blue;
  return S_OK;
}
HRESULT VekDftGenViewProperties::SetBckColorPropertyForOp(bool inherit, int red, int green, int blue) {
  // Filled by position in the order of the struct's members. Red, green and blue are all integers,
  // so reordering them there would swap colours without a compile error. The values are stored
  // unchecked, also when `inherit` is true.
  operatorColor_ = {inherit, red, green, blue};
  return S_OK;
}

HRESULT VekDftGenViewProperties::GetRasterParameters(int& mode, int& screenDetail, int& printDetail,
                                                     double& screenDpi, double& printDpi, bool& light) const {
  if (!raster_) return E_FAIL;
  mode = raster_->mode;
  screenDetail = raster_->screenDetail;
  printDetail = raster_->printDetail;
  screenDpi = raster_->screenDpi;
  printDpi = raster_->printDpi;
  light = raster_->light;
  return S_OK;
}
HRESULT VekDftGenViewProperties::SetRasterParameters(int mode, int screenDetail, int printDetail,
                                                     double screenDpi, double printDpi, bool light) {
  // Filled by position, too: the two levels of detail and the two resolutions have the same types
  // and would swap unnoticed. The RepresentationMode property is separate and stays as it was.
  raster_ = {mode, screenDetail, printDetail, screenDpi, printDpi, light};
  return S_OK;
}

// ---- Context ----

VEK_EXTENSION(VekDftGenContext, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenContext, VekIDftGenContext)
VEK_ANSWERS(VekDftGenContext, VekIDftGenRequestInfo)

VekDftGenContext::VekDftGenContext(VekIStringList* keywords) {
  // Stays 0 without a list, so a null argument gives a context without keywords.
  unsigned count = 0;
  if (keywords) keywords->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    char16_t* text = nullptr;
    // A keyword that cannot be read is skipped, and the others are still taken.
    if (FAILED(keywords->Item(i, &text))) continue;
    fields_.keywords.Append(VekUnicodeString().BuildFromUTF16(text));
    // Item hands over an array that is ours to free, but only after the keyword has been built
    // from it.
    delete[] text;
  }
}

VekDftGenContext::VekDftGenContext(const VekListPtrVekMathPlane& projectionPlanes, VekIStringList* keywords)
    : VekDftGenContext(keywords) {
  // The planes are copied and null entries skipped. A later Transform therefore moves the
  // context's own planes and leaves those of the caller alone.
  for (const VekMathPlane* plane : projectionPlanes)
    if (plane) fields_.planes.push_back(*plane);
}

// `locked_` is left out on purpose of the copied state and starts as false, which makes the copy
// writable. Planes and cuts are duplicated, while views, links, operators and view properties are
// handles: both contexts refer to the same objects.
VekDftGenContext::VekDftGenContext(const VekDftGenContext& other)
    : VekBaseUnknown(), VekIDftGenContext(), VekIDftGenRequestInfo(), fields_(other.fields_) {}

HRESULT VekDftGenContext::AddDescription(const VekUnicodeString& keyword) {
  if (locked_) return E_ACCESSDENIED;
  // Duplicates are not filtered out, and they count in Compare.
  fields_.keywords.Append(keyword);
  return S_OK;
}

HRESULT VekDftGenContext::GetDescription(VekIStringList** keywords) const {
  if (!keywords) return E_INVALIDARG;
  VekIStringList_var list = new VekIStringListImpl;
  for (const VekUnicodeString& keyword : fields_.keywords) {
    std::unique_ptr<char16_t[]> text(keyword.ConvertToUTF16());
    list->Add(~0u, text.get());
  }
  return list.GiveTo(keywords);
}

HRESULT VekDftGenContext::IsStringContainedInDescription(const VekUnicodeString& keyword) const {
  return fields_.keywords.Locate(keyword) ? S_OK : E_FAIL;
}

HRESULT VekDftGenContext::SetViews(VekIUnknownList* views) {
  return Set(fields_.views, views);
}

// Asks each view for the interface and collects those that answer, in their order. The result
// holds the views themselves, not the interface pointers, so a caller still has to ask an item for
// the interface.
HRESULT VekDftGenContext::GetViews(const IID& iid, VekIUnknownList** views) const {
  if (!views) return E_INVALIDARG;
  VekIUnknownList_var answering = new VekIUnknownListImpl;
  unsigned count = 0;
  if (fields_.views) fields_.views->Count(&count);
  for (unsigned i = 0; i < count; ++i) {
    // Declared inside the loop so that both references are released after each round, also when
    // the view is skipped.
    VekBaseUnknown_var view, answer;
    void* face = nullptr;
    fields_.views->Item(i, view.Receive());
    if (!view || FAILED(view->QueryInterface(iid, &face))) continue;
    *answer.Receive() = view;  // takes over the reference that the question brought
    answering->Add(~0u, view);
  }
  // `count` now means the number of views that answered. With none, the output is not written.
  answering->Count(&count);
  return count ? answering.GiveTo(views) : E_FAIL;
}

HRESULT VekDftGenContext::GetView(const IID& iid, void** view) const {
  if (!view) return E_INVALIDARG;
  VekBaseUnknown_var first;
  // Covers both a context without views and a list that has no first item.
  if (!fields_.views || FAILED(fields_.views->Item(0, first.Receive()))) return E_FAIL;
  // The generative view is a component of the drawing view.
  VekISpecObject_var feature = first;
  VekISpecObject_var father = feature ? feature->GetFather() : nullptr;
  // A view that is no spec object, or has no father, is asked itself.
  return father ? father->QueryInterface(iid, view) : first->QueryInterface(iid, view);
}

HRESULT VekDftGenContext::SetLinkList(VekIUnknownList* links) {
  return Set(fields_.links, links);
}
HRESULT VekDftGenContext::GetLinkList(VekIUnknownList** links) const {
  // Unlike GetViews, this hands out the held list itself with a reference, so changes that a
  // caller makes to it show in the context.
  return fields_.links ? fields_.links.GiveTo(links) : E_FAIL;
}

HRESULT VekDftGenContext::SetPLMReferenceProduct(VekIPrdObject* product) {
  return Set(fields_.product, product);
}
VekIPrdObject_var VekDftGenContext::GetPLMReferenceProduct() const {
  return fields_.product;
}
HRESULT VekDftGenContext::SetRootOccurrence(VekIPLMNavOccurrence* root) {
  return Set(fields_.rootOccurrence, root);
}
VekIPLMNavOccurrence_var VekDftGenContext::GetRootOccurrence() const {
  return fields_.rootOccurrence;
}
HRESULT VekDftGenContext::SetCurrentDrawing(VekBaseUnknown* drawing) {
  return Set(fields_.drawing, drawing);
}

HRESULT VekDftGenContext::SetCurrentPathOfInstances(const VekListValVekIPrdObject_var& path) {
  return Set(fields_.path, path);
}
// The new list belongs to the caller, who deletes it. An empty path that was set still answers
// S_OK with an empty list; only a path that was never set gives E_FAIL.
HRESULT VekDftGenContext::GetCurrentPathOfInstances(VekListValVekIPrdObject_var** path) const {
  if (!path) return E_INVALIDARG;
  if (!fields_.path) return E_FAIL;
  *path = new VekListValVekIPrdObject_var(*fields_.path);
  return S_OK;
}
HRESULT VekDftGenContext::GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) const {
  return GetCurrentPathOfInstances(path);
}

HRESULT VekDftGenContext::Transform(const VekMathTransformation& placement) {
  if (locked_) return E_ACCESSDENIED;
  VekMathTransformation inverse;
  // Inverted before anything is changed, so a placement without inverse leaves the context as it
  // was.
  if (!placement.Invert(inverse)) return E_INVALIDARG;
  // The new placement is multiplied on the right, since it is given in the frame reached so far.
  // The planes already stand in that frame and need only the inverse of this one step. Example:
  // with a plane at x = 25, a shift by 10 gives placement 10 and plane 15; a further shift by 5
  // gives placement 15 and plane 10, and their sum is still 25.
  fields_.placement = fields_.placement ? *fields_.placement * placement : placement;
  for (VekMathPlane& plane : fields_.planes) plane.Transform(inverse);
  for (VekMathPlane& plane : fields_.cuts) plane.Transform(inverse);
  return S_OK;
}
HRESULT VekDftGenContext::SetTransformation(const VekMathTransformation& placement) {
  return Set(fields_.placement, placement);
}
VekMathTransformation* VekDftGenContext::GetTransformation() const {
  return fields_.placement ? new VekMathTransformation(*fields_.placement) : nullptr;
}

HRESULT VekDftGenContext::AddProjectionPlane(const VekMathPlane& plane) {
  if (locked_) return E_ACCESSDENIED;
  fields_.planes.push_back(plane);
  return S_OK;
}
VekListPtrVekMathPlane VekDftGenContext::GetProjectionPlanes() {
  VekListPtrVekMathPlane planes;
  // These point to the context's own planes. The list type keeps their addresses when planes are
  // added later, and Transform changes them in place, so a holder sees the moved plane.
  for (VekMathPlane& plane : fields_.planes) planes.Append(&plane);
  return planes;
}

HRESULT VekDftGenContext::AddCut(const VekMathPlane& plane) {
  if (locked_) return E_ACCESSDENIED;
  fields_.cuts.push_back(plane);
  return S_OK;
}

HRESULT VekDftGenContext::Set3DOperatorList(VekIUnknownList* operators) {
  return Set(fields_.operators, operators);
}
VekIUnknownList_var VekDftGenContext::Get3DOperatorList() const {
  return fields_.operators;
}

// For fields that can be unset: the output is written only when there is a value. The version and
// the representation mode are plain integers instead, so their getters succeed from the start.
template <class T>
static HRESULT Get(const std::optional<T>& field, T& value) {
  if (!field) return E_FAIL;
  value = *field;
  return S_OK;
}

HRESULT VekDftGenContext::SetCurrentViewVersion(int version) {
  return Set(fields_.version, version);
}
HRESULT VekDftGenContext::GetCurrentViewVersion(int& version) const {
  version = fields_.version;
  return S_OK;
}
HRESULT VekDftGenContext::SetTimeStampAlgo(int algorithm) {
  return Set(fields_.stampAlgorithm, algorithm);
}
HRESULT VekDftGenContext::GetTimeStampAlgo(int& algorithm) const {
  return Get(fields_.stampAlgorithm, algorithm);
}
HRESULT VekDftGenContext::SetCurrentViewScale(double scale) {
  return Set(fields_.scale, scale);
}
HRESULT VekDftGenContext::GetCurrentViewScale(double& scale) const {
  return Get(fields_.scale, scale);
}
HRESULT VekDftGenContext::SetRepresentationMode(int mode) {
  return Set(fields_.representationMode, mode);
}
HRESULT VekDftGenContext::GetRepresentationMode(int& mode) const {
  mode = fields_.representationMode;
  return S_OK;
}
HRESULT VekDftGenContext::SetMinMaxDim(int min, int max) {
  // Stored as given: the order of the two numbers is not checked.
  return Set(fields_.dimensions, std::pair(min, max));
}
HRESULT VekDftGenContext::GetMinMaxDim(int& min, int& max) const {
  if (!fields_.dimensions) return E_FAIL;
  std::tie(min, max) = *fields_.dimensions;
  return S_OK;
}
HRESULT VekDftGenContext::Set3DPointGeneration(int points) {
  return Set(fields_.pointGeneration, points);
}
HRESULT VekDftGenContext::Get3DPointGeneration(int& points) const {
  return Get(fields_.pointGeneration, points);
}

HRESULT VekDftGenContext::SetMonoRepContext(bool mono) {
  return Set(fields_.monoRep, mono);
}
HRESULT VekDftGenContext::SetLastShapeFeature(VekBaseUnknown* feature) {
  return Set(fields_.lastShapeFeature, feature);
}
HRESULT VekDftGenContext::SetViewProperties(VekDftGenViewProperties* properties) {
  return Set(fields_.viewProperties, properties);
}
HRESULT VekDftGenContext::SetGVSAccess(VekIDftGenGVSReader* reader) {
  return Set(fields_.styleReader, reader);
}
HRESULT VekDftGenContext::GetGVSAccess(VekIDftGenGVSReader** reader) const {
  VekIDftGenGVSReader_var held = fields_.styleReader;
  return held ? held.GiveTo(reader) : E_FAIL;
}
HRESULT VekDftGenContext::SetGenParamAccess(VekIDftGenParamAccess* access) {
  return Set(fields_.parameterAccess, access);
}
HRESULT VekDftGenContext::GetGenParamAccess(VekIDftGenParamAccess** access) const {
  VekIDftGenParamAccess_var held = fields_.parameterAccess;
  return held ? held.GiveTo(access) : E_FAIL;
}

// ---- Comparison ----

static bool SameList(VekIUnknownList* a, VekIUnknownList* b) {
  unsigned sizeA = 0, sizeB = 0;
  if (a) a->Count(&sizeA);
  if (b) b->Count(&sizeB);
  // A missing list counts as an empty one. With null on one side and an empty list on the other
  // both sizes are 0, so the loop does not run and neither pointer is used.
  if (sizeA != sizeB) return false;
  for (unsigned i = 0; i < sizeA; ++i) {
    VekBaseUnknown_var x, y;
    a->Item(i, x.Receive());
    b->Item(i, y.Receive());
    // Position matters: A, B against B, A differs at the first item.
    if (!vek::SameObject(x, y)) return false;
  }
  return true;
}

static bool SamePlacement(const std::optional<VekMathTransformation>& a,
                          const std::optional<VekMathTransformation>& b) {
  // Two missing placements are equal, one missing is not. A context without placement thus differs
  // from one whose placement was set to the identity.
  if (!a || !b) return !a == !b;
  double x[12], y[12];
  a->GetCoef(x);
  b->GetCoef(y);
  // Compared exactly, without tolerance: a rounding difference in one of the 12 coefficients makes
  // the placements different.
  return std::equal(x, x + 12, y);
}

// Gives 0 or 1 and no order, so it cannot serve for sorting. The lock is not compared. A field
// added to the structure must be added here as well, or contexts that differ in it would share
// cached results.
int VekDftGenContext::Compare(const VekDftGenContext* other) const {
  if (!other) return 1;
  const Fields &a = fields_, &b = other->fields_;
  // A plane is compared by its origin and both directions, so the same plane described from
  // another origin counts as different.
  auto samePlane = [](const VekMathPlane& p, const VekMathPlane& q) {
    return p.GetOrigin() == q.GetOrigin() && p.GetFirstDirection() == q.GetFirstDirection() &&
           p.GetSecondDirection() == q.GetSecondDirection();
  };
  auto sameItems = [](const auto& x, const auto& y) {
    return std::equal(x.begin(), x.end(), y.begin(), y.end());
  };
  // Only two paths that are both set are compared by their items. An empty path against none is a
  // difference.
  bool samePath = a.path && b.path ? sameItems(*a.path, *b.path) : !a.path == !b.path;
  return !(sameItems(a.keywords, b.keywords) && samePath && SameList(a.views, b.views) &&
           SameList(a.links, b.links) && SameList(a.operators, b.operators) && a.product == b.product &&
           a.rootOccurrence == b.rootOccurrence && a.drawing == b.drawing &&
           a.lastShapeFeature == b.lastShapeFeature && SamePlacement(a.placement, b.placement) &&
           std::equal(a.planes.begin(), a.planes.end(), b.planes.begin(), b.planes.end(), samePlane) &&
           std::equal(a.cuts.begin(), a.cuts.end(), b.cuts.begin(), b.cuts.end(), samePlane) &&
           a.version == b.version && a.representationMode == b.representationMode &&
           a.stampAlgorithm == b.stampAlgorithm && a.pointGeneration == b.pointGeneration &&
           a.scale == b.scale && a.dimensions == b.dimensions && a.monoRep == b.monoRep &&
           a.viewProperties == b.viewProperties && a.styleReader == b.styleReader &&
           a.parameterAccess == b.parameterAccess);
}

HRESULT VekDftGenContextToolbox::GetGenerativeView(VekDftGenContext* context, VekIDftGenView** view) {
  const IID& kGenerativeView = VekIDftGenView::ClassId();
  VekIUnknownList_var views;
  if (!context || !view) return E_INVALIDARG;
  // GetViews fails rather than give an empty list, so the first item below exists. It is the first
  // view that answers this interface, which need not be the first one of the context.
  if (FAILED(context->GetViews(kGenerativeView, views.Receive()))) return E_FAIL;
  return views->Item(0, kGenerativeView, reinterpret_cast<void**>(view));
}

// ---- With the style of its view ----

HRESULT VekDftGVSToolbox::TransformContextForGVSAccess(VekBaseUnknown* object, VekDftGenContext* context) {
  // The context must not be locked, as both accesses are written into it. The reader comes from
  // the first view that has a style, and `object` is then told to use that same view, so that
  // style and parameters agree.
  VekIUnknownList_var views;
  VekBaseUnknown_var view;
  if (!context) return E_INVALIDARG;
  if (FAILED(context->GetViews(VekIDftGenGVSSpecsAccess::ClassId(), views.Receive()))) return E_FAIL;
  views->Item(0, view.Receive());
  VekIDftGenGVSSpecsAccess_var style = view;
  VekIDftGenGVSReader_var reader;
  if (!style || FAILED(style->GetGVSReader(reader)) || !reader) return E_FAIL;
  context->SetGVSAccess(reader);

  VekIDftGenParamAccess_var access = object;
  // S_FALSE tells that the object gives no parameter access or did not accept the view; the
  // context's parameter access then stays as it was.
  if (!access || FAILED(access->SetViewForGVSAccess(view))) return S_FALSE;
  return context->SetGenParamAccess(access);
}

VekDftGenContext_var VekDftGVSToolbox::CreateContextForGVSAccess(VekBaseUnknown* provider,
                                                                 VekDftGenContext* context) {
  if (!context) return nullptr;
  VekDftGenContext_var copy = new VekDftGenContext(*context);
  // The result is not passed on: the copy is returned even when no style is found, and then keeps
  // the accesses it took over from the original. Null comes back only for a null context.
  TransformContextForGVSAccess(provider, copy);
  return copy;
}
