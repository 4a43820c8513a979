/*
 * Keeps a box as plain numbers in the fields of an early object, in 3D and in 2D. Setting writes
 * the corners and takes the mark off the first field; reading looks at that mark before it makes a
 * new box from the numbers. The extensions hold nothing themselves and fetch the early object in
 * each call.
 */
#include "early_items/early_boxes.h"

#include "platform/features/feature.h"
#include "platform/math/basics.h"

VEK_EXTENSION(VekEarlyBoxExt, VekDirectExtension, "VekEarlyBox")
VEK_ANSWERS(VekEarlyBoxExt, VekIEarlyBox)
VEK_EXTENSION(VekEarlyBox2DExt, VekDirectExtension, "VekEarlyBox2D")
VEK_ANSWERS(VekEarlyBox2DExt, VekIEarlyBox2D)

// The real fields hold the low corner, then the high one; a mark on the first says that there is no box.
// Corners the wrong way round are an empty box.
static constexpr int kMark = 1;

static bool IsDefinedIn(const VekIEarlySpec_var& early) {
  return early && !early->IsMarkedUndefined(kMark);
}

static void MarkUndefined(const VekIEarlySpec_var& early) {
  // The numbers stay in their fields; the mark alone says that they no longer count.
  if (early) early->MarkUndefined(kMark);
}

static HRESULT Write(const VekIEarlySpec_var& early, std::initializer_list<double> corners) {
  if (!early) return E_FAIL;
  int field = 0;
  // Fields count from 1, so the increment comes first: a 3D box fills 1 to 6, a 2D box 1 to 4.
  for (double coordinate : corners) early->SetDouble(coordinate, ++field);
  early->UnmarkUndefined(kMark);
  return S_OK;
}

HRESULT VekEarlyBoxExt::SetBox(const VekMathBox& box) {
  return Write(GetImpl(),
               {box.GetXMin(), box.GetYMin(), box.GetZMin(), box.GetXMax(), box.GetYMax(), box.GetZMax()});
}

HRESULT VekEarlyBoxExt::GetBox(VekMathBox** box) {
  if (!box) return E_INVALIDARG;
  VekIEarlySpec_var early = GetImpl();
  if (!IsDefinedIn(early)) return E_FAIL;
  // corner(1) reads fields 1 to 3, corner(4) reads 4 to 6. Only x is compared below: 5 in field 1
  // and 2 in field 4 give an empty box.
  auto corner = [&](int field) {
    return VekMathPoint(early->GetDouble(field), early->GetDouble(field + 1), early->GetDouble(field + 2));
  };
  *box = corner(1).GetX() > corner(4).GetX() ? new VekMathBox : new VekMathBox(corner(1), corner(4));
  return S_OK;
}

void VekEarlyBoxExt::SetUndefined() {
  MarkUndefined(GetImpl());
}
bool VekEarlyBoxExt::IsDefined() {
  return IsDefinedIn(GetImpl());
}

HRESULT VekEarlyBox2DExt::SetBox(const VekMathBox2D& box) {
  return Write(GetImpl(), {box.GetXMin(), box.GetYMin(), box.GetXMax(), box.GetYMax()});
}

HRESULT VekEarlyBox2DExt::GetBox(VekMathBox2D** box) {
  if (!box) return E_INVALIDARG;
  VekIEarlySpec_var early = GetImpl();
  if (!IsDefinedIn(early)) return E_FAIL;
  // A corner takes two fields here, so the high one starts at 3.
  auto corner = [&](int field) {
    return VekMathPoint2D(early->GetDouble(field), early->GetDouble(field + 1));
  };
  *box = corner(1).GetX() > corner(3).GetX() ? new VekMathBox2D : new VekMathBox2D(corner(1), corner(3));
  return S_OK;
}

void VekEarlyBox2DExt::SetUndefined() {
  MarkUndefined(GetImpl());
}
bool VekEarlyBox2DExt::IsDefined() {
  return IsDefinedIn(GetImpl());
}
