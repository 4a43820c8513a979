// The 3D box of a view: a cuboid, outside of which nothing is drawn.
#include <algorithm>

#include "interfaces/view_operators.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "view_spec/operand.h"

constexpr char kBoxType[] = "ClippingType";
constexpr char kMode[] = "ClippingMode";
constexpr char kFrame[] = "BoundingBox";

// Stored values of the three types. Any other means a box as well.
constexpr int kStoredTypes[] = {0x111111, 0x11, 0x10};
// These values are also the indices into kStoredTypes, so both have to keep the same order.
enum BoxType { kBox, kSlice, kBackPlane };  // the last two are fitted to what the view shows

// All geometry comes from one stored frame. A plain box is answered just as it was set. A slice
// takes from the frame its base plane, directions and height, a back plane only the plane and
// directions; what is left is fitted to a bounding box, which is why a change to the frame affects
// the three types differently.
class VekEDftBox3D : public VekDftGenOperatorAdpt, public VekIDftGenBox3D, public VekIDftInternalGenBox3D {
  VEK_COMPONENT(VekEDftBox3D, VekDftGenOperatorAdpt)
 public:
  HRESULT GetCuboidPoints(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                          VekMathPoint* alongK, unsigned char stored) override;
  HRESULT SetCuboidPoints(const VekMathPoint& corner, const VekMathPoint& alongI, const VekMathPoint& alongJ,
                          const VekMathPoint& alongK) override;
  HRESULT SetClippingTypeAndMode(int type, int mode) override;
  HRESULT GetClippingTypeAndMode(int& type, int& mode) override;
  HRESULT SetPlane(const VekMathPlane& plane, int mode) override;
  HRESULT GetPlane(VekMathPlane& plane) override;
  HRESULT FitCuboidToBox(VekMathPoint& corner, VekMathPoint& alongI, VekMathPoint& alongJ,
                         VekMathPoint& alongK, VekMathBox& box) override;

 private:
  // Origin, directions of the base, and the three lengths; that of the height is negative when it runs
  // against i ^ j.
  struct Frame {
    VekMathPoint origin;
    // Both directions have length 1, since SetCuboidPoints normalises them before it stores them.
    VekMathVector i, j, lengths;
  };
  const IID& GetOperandInterfaceID() override { return VekIDftGenBox3DOperand::ClassId(); }
  Operand AskForOperand(VekBaseUnknown* object) override { return object; }
  VekFields Fields() { return VekFields(GetImpl(0)); }
  HRESULT ReadFrame(Frame& frame);
};
VEK_EXTENSION(VekEDftBox3D, VekDataExtension, "DrwBox3D")
VEK_ANSWERS(VekEDftBox3D, VekIDftGenBox3D)
VEK_ANSWERS(VekEDftBox3D, VekIDftGenOperator)
VEK_ANSWERS(VekEDftBox3D, VekIDftInternalGenBox3D)

// ---- Type and mode ----

HRESULT VekEDftBox3D::SetClippingTypeAndMode(int type, int mode) {
  // An unknown type is stored as 0, which matches none of the special values and so reads back as
  // kBox. In the same way, any mode other than 1 becomes 0.
  Fields().SetInteger(kBoxType, type >= kBox && type <= kBackPlane ? kStoredTypes[type] : 0);
  return Fields().SetInteger(kMode, mode == 1);
}
HRESULT VekEDftBox3D::GetClippingTypeAndMode(int& type, int& mode) {
  const int stored = Fields().GetInteger(kBoxType);
  type = kBox;
  if (stored == kStoredTypes[kSlice]) type = kSlice;
  if (stored == kStoredTypes[kBackPlane]) type = kBackPlane;
  mode = Fields().GetInteger(kMode) == 1;
  return S_OK;
}

// ---- The cuboid as it was set: a placement whose third column holds the lengths ----

HRESULT VekEDftBox3D::SetCuboidPoints(const VekMathPoint& corner, const VekMathPoint& alongI,
                                      const VekMathPoint& alongJ, const VekMathPoint& alongK) {
  VekMathVector u = alongI - corner, v = alongJ - corner, w = alongK - corner;
  // Of the height only its length and side are kept, not its direction: the box is rebuilt upright
  // on its base. With edges (1, 0, 0), (0, 1, 0) and (0, 0, -5) the triple product is -5, so the
  // third length is stored as -5.
  VekMathVector lengths(u.Norm(), v.Norm(), (u ^ v) * w < 0 ? -w.Norm() : w.Norm());
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  // Has to precede the normalising, which needs edges of some length. All checks on the points
  // come before the first write, so rejected points leave the former frame as it was.
  if (lengths.GetX() < tolerance || lengths.GetY() < tolerance || std::abs(lengths.GetZ()) < tolerance)
    return E_FAIL;
  u.Normalize();
  v.Normalize();
  // For unit vectors this is the sine of the angle between them; parallel edges span no base.
  if ((u ^ v).Norm() < tolerance) return E_FAIL;

  VekISpecObject_var feature = GetImpl(0), holder = Fields().GetFeature(kFrame);
  if (!holder) {
    holder = VekCreateEarlySpec("VekEarlyTransfo", "VekEarlyTransfo", feature->GetFeatContainer());
    VekISpecAttribute_var attribute = feature->GetAttribute(kFrame);
    if (!attribute || FAILED(attribute->SetSpecObject(holder))) return E_FAIL;
  }
  VekIDftGenPersistentTransfo_var frame = holder;
  if (!frame) return E_FAIL;
  // Not a transformation to apply to points: a box of 100 by 50 by 20 has (100, 50, 20) as its
  // third column.
  frame->SetTransfo(VekMathTransformation({u, v, lengths}, corner - VekMathPoint()));
  return S_OK;
}

HRESULT VekEDftBox3D::ReadFrame(Frame& frame) {
  VekIDftGenPersistentTransfo_var holder = Fields().GetFeature(kFrame);
  // This form of GetTransfo hands over an object that has to be deleted here.
  std::unique_ptr<VekMathTransformation> stored(holder ? holder->GetTransfo() : nullptr);
  if (!stored) return E_FAIL;
  frame = {VekMathPoint() + stored->GetVector(), stored->GetColumn(1), stored->GetColumn(2),
           stored->GetColumn(3)};
  return S_OK;
}

HRESULT VekEDftBox3D::GetCuboidPoints(VekMathPoint* corner, VekMathPoint* alongI, VekMathPoint* alongJ,
                                      VekMathPoint* alongK, unsigned char stored) {
  if (!corner || !alongI || !alongJ || !alongK) return E_INVALIDARG;
  int type = kBox, mode = 0;
  GetClippingTypeAndMode(type, mode);
  // A caller that passes a nonzero `stored` gets the frame as set, whatever the type.
  if (type != kBox && !stored) {  // no bodies are at hand, so it has to hold the largest model
    VekIDrwAccessContainer_var access = GetImpl(0);
    if (!access) access = VekISpecObject_var(GetImpl(0))->GetFeatContainer();
    VekGeoFactory_var factory;
    if (!access || FAILED(access->GetContainer(VekGeoFactory::ClassId(), factory.ReceiveAny())) || !factory)
      return E_FAIL;
    // The cube is centred on the origin: a model size of 1000 gives -500 to 500 on each axis.
    const double half = factory->GetModelSize() / 2;
    VekMathBox all({-half, -half, -half}, {half, half, half});
    return FitCuboidToBox(*corner, *alongI, *alongJ, *alongK, all);
  }
  Frame frame;
  if (FAILED(ReadFrame(frame))) return E_FAIL;
  *corner = frame.origin;
  *alongI = frame.origin + frame.i * frame.lengths.GetX();
  *alongJ = frame.origin + frame.j * frame.lengths.GetY();
  *alongK = frame.origin + (frame.i ^ frame.j) * frame.lengths.GetZ();
  return S_OK;
}

// ---- Fitted around what the view shows ----

HRESULT VekEDftBox3D::FitCuboidToBox(VekMathPoint& corner, VekMathPoint& alongI, VekMathPoint& alongJ,
                                     VekMathPoint& alongK, VekMathBox& box) {
  constexpr double kLeastHeight = 10, kMargin = 1.05;
  int type = kBox, mode = 0;
  Frame frame;
  GetClippingTypeAndMode(type, mode);
  if (type == kBox || FAILED(ReadFrame(frame)) || box.IsEmpty()) return E_FAIL;

  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance);
  VekMathVector size = box.GetHigh() - box.GetLow();
  // A flat or thin box has next to no volume and is widened on all sides. The box is the caller's
  // own, so the caller sees it grow.
  if (size.GetX() * size.GetY() * size.GetZ() < tolerance) box.Inflate(1000 * tolerance);

  const VekMathVector normal = frame.i ^ frame.j, diagonal = box.GetHigh() - box.GetLow();
  // No two points of the box are farther apart than its diagonal, so a square with that side,
  // centred on the box, covers it however the base is turned. A box of 3 by 4 by 12 gives a side
  // of 13, thus 6.5 each way from the centre.
  const double side = diagonal.Norm();
  VekMathPoint center = box.GetLow() + diagonal * 0.5;
  // Drops the centre along the normal into the plane of the frame, so that the base lies in that
  // plane and not in the middle of the box.
  center = center - normal * ((center - frame.origin) * normal);
  corner = center - (frame.i + frame.j) * (side / 2);
  alongI = corner + frame.i * side;
  alongJ = corner + frame.j * side;
  // A slice keeps the height it was set with, sign included.
  double height = frame.lengths.GetZ();
  if (type == kBackPlane) {
    height = kLeastHeight;
    // The corner lies in the plane, so this is the distance of each box corner in front of it. If
    // the farthest is 200, the height becomes 210; if all lie behind the plane, the least height
    // holds and gives 10.5.
    for (int i = 0; i < 8; ++i) height = std::max(height, (box.GetCorner(i) - corner) * normal);
    height *= kMargin;
  }
  alongK = corner + normal * height;
  return S_OK;
}

// ---- Back plane ----

HRESULT VekEDftBox3D::SetPlane(const VekMathPlane& plane, int mode) {
  SetClippingTypeAndMode(kBackPlane, mode);
  const VekMathPoint origin = plane.GetOrigin();
  const VekMathVector i = plane.GetFirstDirection(), j = plane.GetSecondDirection();
  // Only the position and directions matter here, since fitting replaces the lengths. The height
  // goes along i ^ j, so the side that the normal points to is the one inside the box.
  return SetCuboidPoints(origin, origin + i, origin + j, origin + (i ^ j));
}
HRESULT VekEDftBox3D::GetPlane(VekMathPlane& plane) {
  int type = kBox, mode = 0;
  GetClippingTypeAndMode(type, mode);
  VekMathPoint corner, alongI, alongJ, alongK;
  if (type != kBackPlane || FAILED(GetCuboidPoints(&corner, &alongI, &alongJ, &alongK, 0))) return E_FAIL;
  // The same plane as was set, but with the corner of the fitted square as its origin. For the
  // plane z = 0 and a model size of 1000 the side is about 1732, so the origin comes out near
  // (-866, -866, 0).
  plane = VekMathPlane(corner, alongI - corner, alongJ - corner);
  return S_OK;
}
