/*
 * Stores planes and transformations as numbers in the fields of early objects and rebuilds them
 * when asked. The placement of a pattern instance can be had in two ways: computed from the linked
 * pattern and the name of the instance, or read from a second early object that it owns, where a
 * computed one was put. Building computes and stores it; reading asks for an update when nothing
 * is stored yet. Pattern and name therefore have to be set before that.
 */
#include "early_items/early_placements.h"

#include <memory>

#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/features/services.h"
#include "platform/math/transformations.h"
#include "platform/part/features.h"

VEK_EXTENSION(VekEarlyMathPlaneExt, VekDataExtension, "VekEarlyMathPlane")
VEK_ANSWERS(VekEarlyMathPlaneExt, VekIEarlyMathPlane)
VEK_EXTENSION(VekEarlyTransfoExt, VekDataExtension, "VekEarlyTransfo")
VEK_ANSWERS(VekEarlyTransfoExt, VekIDftGenPersistentTransfo)
VEK_EXTENSION(VekEarlyTransfoStableExt, VekDirectExtension, "VekEarlyTransfoStable")
VEK_ANSWERS(VekEarlyTransfoStableExt, VekIDftGen3DTransfoStable)
VEK_EXTENSION(VekEarlyTransfoStableBuildExt, VekDirectExtension, "VekEarlyTransfoStable")
VEK_ANSWERS(VekEarlyTransfoStableBuildExt, VekIBuild)

static void Write(VekIEarlySpec& early, int field, const VekMathVector& triple) {
  // Takes three fields in a row: 4 means 4, 5 and 6. ReadTriple() has to keep the same order.
  early.SetDouble(triple.GetX(), field);
  early.SetDouble(triple.GetY(), field + 1);
  early.SetDouble(triple.GetZ(), field + 2);
}
static VekMathVector ReadTriple(VekIEarlySpec& early, int field) {
  return {early.GetDouble(field), early.GetDouble(field + 1), early.GetDouble(field + 2)};
}

// ---- Planes: origin, first and second direction ----

void VekEarlyMathPlaneExt::SetPlane(const VekMathPlane& plane) {
  VekIEarlySpec_var early = GetImpl();
  if (!early) return;
  // The origin is stored as a vector from the default point, and GetPlane() adds it to that point
  // again.
  Write(*early, 1, plane.GetOrigin() - VekMathPoint());
  Write(*early, 4, plane.GetFirstDirection());
  Write(*early, 7, plane.GetSecondDirection());
}

// Read anew each time: an undo changes the fields behind this extension.
VekMathPlane VekEarlyMathPlaneExt::GetPlane() {
  VekIEarlySpec_var early = GetImpl();
  if (!early) return VekMathPlane();
  return {VekMathPoint() + ReadTriple(*early, 1), ReadTriple(*early, 4), ReadTriple(*early, 7)};
}

// ---- Placements: the matrix row by row, then the vector ----

void VekEarlyTransfoExt::SetTransfo(const VekMathTransformation& transformation) {
  VekIEarlySpec_var early = GetImpl();
  if (!early) return;
  // Row i / 3 + 1, column i % 3 + 1: i = 5 is row 2, column 3, and goes to field 6. GetTransfo()
  // has to count the same way. The vector follows in 10 to 12.
  for (int i = 0; i < 9; ++i)
    early->SetDouble(transformation.GetMatrix().GetCoef(i / 3 + 1, i % 3 + 1), i + 1);
  Write(*early, 10, transformation.GetVector());
}

VekMathTransformation* VekEarlyTransfoExt::GetTransfo() {
  VekIEarlySpec_var early = GetImpl();
  if (!early) return nullptr;
  VekMath3x3Matrix matrix;
  for (int i = 0; i < 9; ++i) matrix.SetCoef(i / 3 + 1, i % 3 + 1, early->GetDouble(i + 1));
  return new VekMathTransformation(matrix, ReadTriple(*early, 10));
}

HRESULT VekEarlyTransfoExt::GetTransfo(VekMathTransformation* transformation) {
  if (!transformation) return E_INVALIDARG;
  // The other overload makes a new object, which is deleted here on each way out.
  std::unique_ptr<VekMathTransformation> stored(GetTransfo());
  if (!stored) return E_FAIL;
  *transformation = *stored;
  return S_OK;
}

// ---- Placements of pattern instances ----

static constexpr int kInstanceName = 1;   // text field
static constexpr int kStoredTransfo = 1;  // owned object
static constexpr int kOctetData = 1;      // octets
static constexpr char kTransfoFeature[] = "TransfoFeature";

HRESULT VekEarlyTransfoStableExt::SetTransfoFeature(VekIDftLinkableObject* pattern) {
  VekIEarlySpec_var early = GetImpl();
  VekISpecAttrAccess_var access = GetImpl();
  if (!pattern || !early || !access) return E_FAIL;
  early->OpenModification();
  // The answer is held until the modification is closed, which has to happen after a failure too.
  HRESULT answer =
      VekDfsLinksToolbox::SetExternalObject(pattern, access, access->GetAttrKey(kTransfoFeature));
  early->CloseModification();
  return answer;
}

HRESULT VekEarlyTransfoStableExt::GetTransfoFeatureLink(VekIDftLinkableObject** link) {
  VekISpecAttrAccess_var access = GetImpl();
  if (!access) return E_FAIL;
  return VekDfsLinksToolbox::GetExternalObject(access, access->GetAttrKey(kTransfoFeature), 0, 3, 0, nullptr,
                                               link);
}

HRESULT VekEarlyTransfoStableExt::GetTransfoFeature(VekISpecObject** pattern) {
  VekIDftLinkableObject_var link;
  if (FAILED(GetTransfoFeatureLink(link.Receive())) || !link) return E_FAIL;
  return VekISpecObject_var(link->GetLinkedObject(3)).GiveTo(pattern);
}

HRESULT VekEarlyTransfoStableExt::SetInstanceName(const VekString& name) {
  VekIEarlySpec_var early = GetImpl();
  if (!early) return E_FAIL;
  early->SetString(name, kInstanceName);
  return S_OK;
}

HRESULT VekEarlyTransfoStableExt::GetInstanceName(VekString* name) {
  VekIEarlySpec_var early = GetImpl();
  if (!name || !early) return E_FAIL;
  *name = early->GetString(kInstanceName);
  return S_OK;
}

HRESULT VekEarlyTransfoStableExt::GetTransfo(VekMathTransformation* transformation) {
  if (!transformation) return E_INVALIDARG;
  VekIEarlySpec_var early = GetImpl();
  if (!early) return E_FAIL;
  // With nothing stored yet, the object is told to update, and the field is then read a second
  // time. If it is still empty, the answer is E_FAIL.
  if (!early->GetOwnedObject(kStoredTransfo)) VekISpecObject_var(GetImpl())->Update();
  VekIDftGenPersistentTransfo_var stored = early->GetOwnedObject(kStoredTransfo);
  return stored ? stored->GetTransfo(transformation) : E_FAIL;
}

// Only reads: the result goes to the caller, and StoreTransfo() is what keeps it. The caller's
// transformation is written only on success.
HRESULT VekEarlyTransfoStableExt::ComputeTransfo(VekMathTransformation* transformation) {
  if (!transformation) return E_INVALIDARG;
  VekISpecObject_var feature;
  VekString instance;
  if (FAILED(GetTransfoFeature(feature.Receive())) || FAILED(GetInstanceName(&instance))) return E_UNEXPECTED;
  VekIPattern_var pattern = feature;
  if (!pattern) return E_UNEXPECTED;

  VekListPtrVekMathTransformation placements;
  HRESULT answer = pattern->GetInstanceTransformations({instance}, placements);
  // Just one instance is asked for, so its placement is the first, and this list counts from 1. A
  // null entry counts as not found.
  bool isFound = SUCCEEDED(answer) && placements.Size() > 0 && placements[1];
  if (isFound) *transformation = *placements[1];
  // The placements in the list have to be deleted here, whether one was found or not, and only
  // after the copy above has been made.
  for (VekMathTransformation* placement : placements) delete placement;
  return isFound ? S_OK : E_UNEXPECTED;
}

HRESULT VekEarlyTransfoStableExt::StoreTransfo(const VekMathTransformation& transformation) {
  VekIEarlySpec_var early = GetImpl();
  if (!early) return E_FAIL;
  // Each call makes another object, in the container of this one. It becomes the owned one only
  // after it has been filled.
  VekIDftGenPersistentTransfo_var stored =
      VekCreateEarlySpec("VekEarlyTransfo", "VekEarlyTransfo", early->GetContainer());
  if (!stored) return E_FAIL;
  stored->SetTransfo(transformation);
  early->SetOwnedObject(stored, kStoredTransfo);
  return S_OK;
}

HRESULT VekEarlyTransfoStableExt::GetOctetData(VekOctets* data) {
  VekIEarlySpec_var early = GetImpl();
  // An object without this field answers E_FAIL, and the caller's data stays as it was.
  if (!data || !early || !early->HasField(VekExternalAttribute, kOctetData)) return E_FAIL;
  *data = early->GetOctets(kOctetData);
  return S_OK;
}

int VekEarlyTransfoStableBuildExt::Build() {
  VekIDftGen3DTransfoStable_var placement = GetImpl();
  if (!placement) return E_FAIL;
  VekMathTransformation computed;
  // When the pattern cannot be reached or does not give the instance, the stored placement stays
  // as it was, and the build still answers S_OK.
  if (SUCCEEDED(placement->ComputeTransfo(&computed))) placement->StoreTransfo(computed);
  return S_OK;
}
