/*
 * Keeps a view item as a flat list of doubles with two tags and answers the drawing-item interface
 * from them. The number of points decides whether the item is a point, a line or a spline. The
 * provenance methods take the representation instance from the linked product and look a tag up in
 * the part behind it; faces, edges, vertex and 3D looks build on that lookup. Values are read from
 * the feature's fields at each call, except the body, which stays in body_ once found. The item
 * needs a father view before its product can be set.
 */
#include "items/hybrid_item.h"

#include "interfaces/view_feature.h"
#include "items/item_adapter.h"
#include "items/item_style.h"
#include "platform/drafting/links.h"
#include "platform/products/structure.h"

VEK_EXTENSION(VekDrwHybridItemExt, VekDataExtension, "DrwGenHybridItem")
VEK_ANSWERS(VekDrwHybridItemExt, VekIDrawItem)
VEK_ANSWERS(VekDrwHybridItemExt, VekIDftGenHybridItemData)

// ---- Coordinates ----

static constexpr char kData[] = "Data", kBodyTag[] = "BodyTag", kCellTag[] = "ZulTag";

std::vector<VekMathPoint2D> VekGetHybridPoints(VekBaseUnknown* item) {
  std::vector<VekMathPoint2D> points;
  const VekRawColldouble data = VekFields(item).GetDoubles(kData);
  // An odd count cannot be split into pairs, so the list counts as damaged and gives no points.
  if (data.Size() % 2 != 0) return points;
  points.reserve(data.Size() / 2);
  // These collections count from 1: four values give the pairs (1, 2) and (3, 4).
  for (int i = 1; i < data.Size(); i += 2) points.emplace_back(data[i], data[i + 1]);
  return points;
}

HRESULT VekDrwHybridItemExt::SetCoordinates(const double* coordinates, int pointCount) {
  if (!coordinates || pointCount < 2) return E_INVALIDARG;
  if (!Fields().Has(kData)) return E_FAIL;
  VekRawColldouble data;
  for (int i = 0; i < 2 * pointCount; ++i) data.Append(coordinates[i]);
  return Fields().SetDoubles(kData, data);
}

HRESULT VekDrwHybridItemExt::GetCoordinates(double** coordinates, int* pointCount) {
  if (!coordinates || !pointCount) return E_INVALIDARG;
  *coordinates = nullptr;
  *pointCount = 0;
  const std::vector<VekMathPoint2D> points = VekGetHybridPoints(GetImpl(0));
  // A lone point is refused here and read through GetMathPoint instead; both outputs are already
  // null and 0.
  if (points.size() < 2) return E_FAIL;
  *pointCount = static_cast<int>(points.size());
  // The array passes to the caller, who frees it with delete[], as Translate does through its
  // unique_ptr.
  double* out = *coordinates = new double[2 * points.size()];
  for (const VekMathPoint2D& point : points) {
    *out++ = point.GetX();
    *out++ = point.GetY();
  }
  return S_OK;
}

HRESULT VekDrwHybridItemExt::Translate(double dx, double dy) {
  double* coordinates = nullptr;
  int count = 0;
  if (FAILED(GetCoordinates(&coordinates, &count))) return E_FAIL;
  std::unique_ptr<double[]> owned(coordinates);
  for (int i = 0; i < 2 * count; i += 2) {
    coordinates[i] += dx;
    coordinates[i + 1] += dy;
  }
  return SetCoordinates(coordinates, count);
}

// A missing tag reads as -1, which FindInPart refuses like any value below 1.
HRESULT VekDrwHybridItemExt::GetTags(int* bodyTag, int* cellTag) {
  if (!bodyTag || !cellTag) return E_INVALIDARG;
  *bodyTag = Fields().GetInteger(kBodyTag, -1);
  *cellTag = Fields().GetInteger(kCellTag, -1);
  return S_OK;
}

VekMathBox2D VekDrwHybridItemExt::Get2DBox() {
  VekMathBox2D box;
  for (const VekMathPoint2D& point : VekGetHybridPoints(GetImpl(0))) box.AddPoint(point);
  return box;
}

// The count alone decides: three points or more give a spline, and so does an empty list.
Drw2DType VekDrwHybridItemExt::Get2DType() {
  switch (VekGetHybridPoints(GetImpl(0)).size()) {
    case 1:
      return Drw2DPoint;
    case 2:
      return Drw2DLine;
    default:
      return Drw2DSpline;
  }
}

HRESULT VekDrwHybridItemExt::GetMathPoint(VekMathPoint2D** point) {
  const std::vector<VekMathPoint2D> points = VekGetHybridPoints(GetImpl(0));
  if (!point || points.size() != 1) return E_FAIL;
  *point = new VekMathPoint2D(points.front());
  return S_OK;
}

HRESULT VekDrwHybridItemExt::SetMathPoint(VekMathPoint2D* point) {
  // Moves an item that already is a point; it does not turn a line into one.
  if (!point || Get2DType() != Drw2DPoint) return E_FAIL;
  return Fields().SetDoubles(kData, {point->GetX(), point->GetY()});
}

// ---- Where it comes from ----

HRESULT VekDrwHybridItemExt::GetRepInstance(VekIDftLinkableObject** instance) {
  if (!instance) return E_INVALIDARG;
  *instance = nullptr;
  VekIDftGenExternalLink_var link = Fields().GetFeature("Product");
  return link ? link->GetProductLink(instance) : E_FAIL;
}
VekIDftLinkableObject_var VekDrwHybridItemExt::RepInstance() {
  VekIDftLinkableObject_var instance;
  GetRepInstance(instance.Receive());
  return instance;
}
HRESULT VekDrwHybridItemExt::SetRepInstance(VekIDftLinkableObject* instance) {
  if (!instance) return E_INVALIDARG;
  VekISpecObject_var item = GetImpl(0);
  // The view makes the link feature, and the field stores that link, not the instance. Without a
  // father nothing is stored.
  VekIHlrViewLists_var view = item ? item->GetFather() : VekISpecObject_var();
  VekISpecObject_var link = view ? view->AddProduct(instance) : VekISpecObject_var();
  return link ? Fields().SetLink("Product", link) : E_FAIL;
}
VekIPrdObject_var VekDrwHybridItemExt::GetProduct() {
  VekIDftLinkableObject_var instance = RepInstance();
  return instance ? instance->GetProduct(0) : VekIProduct_var();
}

VekGeometry_var VekDrwHybridItemExt::FindByTag(const char* tag, unsigned char load) {
  return FindInPart(RepInstance(), Fields().GetInteger(tag), load);
}

HRESULT VekDrwHybridItemExt::GetPersistentProvBody(VekBody_var& body, unsigned char load, unsigned char) {
  // A body once found is kept. A failed lookup is not remembered, so a later call with load set
  // can still succeed.
  if (!body_) body_ = FindByTag(kBodyTag, load);
  body = body_;
  return body ? S_OK : E_FAIL;
}
VekBody_var VekDrwHybridItemExt::GetBody(unsigned char load, unsigned char compute,
                                         unsigned char* temporary) {
  if (temporary) *temporary = 0;
  VekBody_var body;
  GetPersistentProvBody(body, load, compute);
  return body;
}

// An edge stands for the faces that it bounds.
VekListPtrVekFace VekDrwHybridItemExt::GetProvFaces(unsigned char load, unsigned char) {
  const VekGeometry_var cell = FindByTag(kCellTag, load);
  // A face answers for itself. The body is fetched just for an edge, whose neighbouring faces can
  // be found only within a body.
  return ListFacesAt(cell, VekEdge_var(cell) ? GetBody(1, 0) : VekBody_var());
}

HRESULT VekDrwHybridItemExt::GetProvFacesList(Objects** faces, unsigned char load) {
  return HandOutCells(GetProvFaces(load, 0), faces);
}

// The list is new and belongs to the caller; null when the tag leads to no edge.
VekListPtrVekEdge* VekDrwHybridItemExt::GetProvEdges(unsigned char load, unsigned char) {
  VekEdge_var edge = FindByTag(kCellTag, load);
  return edge ? new VekListPtrVekEdge{edge.Get()} : nullptr;
}
HRESULT VekDrwHybridItemExt::GetProvEdgesList(Objects** edges, unsigned char load) {
  std::unique_ptr<VekListPtrVekEdge> found(GetProvEdges(load, 0));
  return HandOutCells(found ? *found : VekListPtrVekEdge(), edges);
}

HRESULT VekDrwHybridItemExt::GetPersistentProvVertex(VekVertex_var& vertex, unsigned char load) {
  vertex = FindByTag(kCellTag, load);
  return vertex ? S_OK : E_FAIL;
}
VekVertex* VekDrwHybridItemExt::GetProvVertex(unsigned char load, unsigned char) {
  VekVertex_var vertex;
  VekVertex* out = nullptr;
  if (SUCCEEDED(GetPersistentProvVertex(vertex, load))) vertex.GiveTo(&out);
  return out;
}

// ---- Show mode and section data ----

static constexpr struct {
  int bit;
  char letter;
} kShowModes[] = {{0x1, VekDrwVisible},  {0x2, VekDrwHidden},  {0x4, VekDrwHiddenByClient},
                  {0x8, VekDrwNotDrawn}, {0x40, VekDrwZigZag}, {0x100, VekDrwReplaced}};

// Replaces the mode bit but keeps 0x30: word 0x12 set to visible becomes (0x12 & 0x30) | 0x1 =
// 0x11. The unmarked mode writes 0 and so clears the kept bits too; a letter outside the table
// changes nothing.
void VekDrwHybridItemExt::SetShowMode(const char& mode) {
  constexpr int kKept = 0x30;
  if (!Fields().Has("Showmode")) return;
  const int word = Fields().GetInteger("Showmode");
  if (mode == VekDrwUnmarked) Fields().SetInteger("Showmode", 0);
  for (const auto& [bit, letter] : kShowModes)
    if (letter == mode) Fields().SetInteger("Showmode", (word & kKept) | bit);
}
char VekDrwHybridItemExt::GetShowMode() {
  if (!Fields().Has("Showmode")) return ' ';
  const int word = Fields().GetInteger("Showmode");
  if (word == 0) return VekDrwUnmarked;
  // The order of the table decides when several bits are set: 0x3 reads as visible. A word with
  // kept bits alone, such as 0x10, matches no entry and gives a blank.
  for (const auto& [bit, letter] : kShowModes)
    if (word & bit) return letter;
  return ' ';
}

void VekDrwHybridItemExt::SetSectionData(const VekISpecObject_var& sectionData) {
  Fields().SetLink("SketchElem", sectionData);
}
HRESULT VekDrwHybridItemExt::GetSectionDataCut(VekISpecObject** sectionData, int& cut) {
  cut = 1;
  if (!sectionData) return E_INVALIDARG;
  VekISpecObject_var data = GetSectionData();
  return data ? data.GiveTo(sectionData) : E_FAIL;
}

// ---- How it looks ----

HRESULT VekDrwHybridItemExt::GetTypeFrom3D(int& symbol) {
  int found = 0, ofStyle = 0;
  if (FAILED(VekFindPointSymbol(GetImpl(0), found, ofStyle)) || found < 0) return E_FAIL;
  symbol = found == 0 ? 1 : found;  // points of meshes have no symbol of their own
  return S_OK;
}

HRESULT VekDrwHybridItemExt::GetPropertyFrom3D(VekVisPropertyType type, VekVisPropertiesValues& values) {
  VekISpecObject_var item = GetImpl(0);
  if (!item) return E_FAIL;
  VekIHlrView_var view = item->GetFather();
  if (!view) return E_UNEXPECTED;
  const HRESULT ready = view->InitColorTable();
  VekIDftLinkableObject_var instance = RepInstance();
  // With no instance there is nothing to look up, and the result of preparing the colour table is
  // the answer.
  if (!instance) return ready;
  const VekListPtrVekFace faces = GetProvFaces(1, 0);
  // The first face stands for all of them, as the list counts from 1. With no face, the instance
  // alone is asked about.
  return faces.Size() ? view->FindPropertyFrom3DGeom(faces[1], GetBody(1, 0), instance, type, values)
                      : view->FindPropertyFrom3DGeom(nullptr, nullptr, instance, type, values);
}
