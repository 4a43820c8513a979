// Prisms, skins, wires and shells.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepProj_Projection.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <ShapeFix_Face.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeFix_ShapeTolerance.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Pln.hxx>

#include "platform/geometry/operations.h"

namespace vek::geometry {

using kernel::MadeFrom;
using kernel::ToKernel;

namespace {

// The abort keeps the promise of noreturn should VekThrow ever come back; callers go on as if the
// failed case were ruled out.
[[noreturn]] void Fail(const char* text) {
  VekThrow(new VekTopOpInError(text));
  std::abort();
}

// ---- Prism ----

class Prism : public VekPGMDynPrism {
 public:
  // The contour's elements are copied into a list of its own, so the caller's list may go before
  // Run. The journal is a plain pointer and has to live until then.
  Prism(VekGeoFactory* factory, VekZulJournalList* journal, const VekMathDirection& direction,
        const VekListPtrVekGeometry& contour, VekSurface* support)
      : factory_(factory),
        journal_(journal),
        direction_(direction),
        contour_(contour.begin(), contour.end()),
        support_(support) {}

  // Zero means the start, and any other number the end. Without a plane the offset counts from the
  // support: SetLimit(1, 20) ends the prism 20 along the direction from it.
  void SetLimit(int which, double offset) override { limits_[which == 0 ? 0 : 1] = {nullptr, offset}; }
  void SetLimit(int which, VekPlane* upTo, double offset) override {
    limits_[which == 0 ? 0 : 1] = {upTo, offset};
  }

  // Nothing is computed before this call, so limits can be set in any order until then, and
  // GetResult is of use only afterwards.
  void Run() override {
    result_ =
        kernel::Run("The contour could not be swept. Close it, and keep its curves from crossing each other.",
                    [&] { return Sweep(); });
  }
  VekBody* GetResult() override { return result_; }

 private:
  // The offset is measured along the direction of the prism, not along the normal of the plane.
  struct Limit {
    VekPlane_var plane;  // null: the support
    double offset = 0;
  };

  // Builds the profile near the origin, sweeps it from one limit to the other, cuts oblique ends
  // and carries the result back. Alongside, parts pairs each source with the shape that came from
  // it, and has to follow every move and cut so that the journal can find the shapes in the body.
  VekBody* Sweep() {
    Chain contour;
    for (const VekGeometry_var& element : contour_) contour.Add(VekCurve_var(element));
    TopoDS_Wire wire = contour.Join(true);
    if (!contour.IsClosed()) Fail("The contour is open: close it before it is swept.");
    // From here to the creation of the body all shapes are in the moved position. The way back is
    // applied at the end to the solid and to the parts alike.
    const TopLoc_Location way = kernel::FindWayTo(wire), toOrigin = way.Inverted();
    // The flag allows only a flat face, so a contour that leaves its plane is reported here
    // instead of getting a curved surface.
    BRepBuilderAPI_MakeFace inside(TopoDS::Wire(wire.Moved(toOrigin)), true);
    if (!inside.IsDone()) Fail("The contour does not lie in one plane.");
    TopoDS_Face profile = inside.Face();

    // The limits are given in the place of the model, so they have to make the same move as the
    // profile before distances are taken.
    gp_Pln planes[] = {PlaneOf(limits_[0]), PlaneOf(limits_[1])};
    for (gp_Pln& plane : planes) plane.Transform(toOrigin.Transformation());
    // Signed distances along the direction, from the profile to each limit. With the profile at
    // height 0, the direction upwards and limits at 5 and 20, they are 5 and 20; a limit below
    // gives a negative one.
    double steps[] = {StepTo(profile, planes[0]), StepTo(profile, planes[1])};
    bool isStraight = IsParallel(profile, planes[0]) && IsParallel(profile, planes[1]);
    if (!isStraight) Widen(profile, planes, steps);
    // Only parallel limits can end up here, since Widen leaves its two steps at least 2 apart.
    if (std::abs(steps[0] - steps[1]) < Precision::Confusion())
      Fail("Both limits of the prism lie in one plane.");

    gp_Vec along(ToKernel(direction_));
    gp_Trsf move;
    move.SetTranslation(along * steps[0]);
    TopLoc_Location toStart(move);  // one for all: the kernel tells places apart by their origin
    // The length is signed as well: steps of 20 and 5 start at 20 and sweep 15 backwards.
    BRepPrimAPI_MakePrism sweep(profile.Moved(toStart), along * (steps[1] - steps[0]));
    TopoDS_Shape solid = sweep.Shape();
    std::vector<MadeFrom> parts;
    // The kernel looks an edge up by its shape and its place, so each edge has to make the same
    // two moves as the profile did. Otherwise no side would be found for it.
    for (const ChainEdge& edge : contour.GetEdges())
      for (const TopoDS_Shape& side : sweep.Generated(edge.edge.Moved(toOrigin).Moved(toStart)))
        parts.push_back({edge.source, side});
    // With parallel limits the two ends of the sweep already lie in the limits. A limit without a
    // plane of its own adds no entry.
    if (isStraight) {
      if (limits_[0].plane) parts.push_back({limits_[0].plane, sweep.FirstShape()});
      if (limits_[1].plane) parts.push_back({limits_[1].plane, sweep.LastShape()});
    } else {
      // The second cut works on what the first has left, and both rewrite parts as they go.
      for (int which = 0; which < 2; ++which) Trim(solid, parts, which, planes[which], steps[1] > steps[0]);
    }
    TopoDS_Solid outside = TopoDS::Solid(TopExp_Explorer(solid, TopAbs_SOLID).Current());
    // A sweep against the normal of the profile can come out inside out; this turns the shell so
    // that the material is within.
    BRepLib::OrientClosedSolid(outside);
    VekBody* body = kernel::CreateBody(factory_, outside.Moved(way));
    // The parts take the same way as the solid, or they would no longer match the faces of the
    // body.
    for (MadeFrom& part : parts) part.part.Move(way);
    kernel::RecordCreation(journal_, parts, body);
    return body;
  }

  // Falls back on the support when the limit has no plane, and fails when that gives none either.
  // The origin is then shifted along the direction: with a direction of (0, 0, 1) and an offset of
  // 5, an origin at height 10 goes to 15.
  gp_Pln PlaneOf(const Limit& limit) const {
    VekMathPlane plane;
    if (VekPlane_var support = limit.plane ? limit.plane : VekPlane_var(support_))
      support->GetMathPlane(plane);
    else
      Fail("A prism needs a plane to start from.");
    plane.SetOrigin(plane.GetOrigin() + direction_ * limit.offset);
    return gp_Pln(ToKernel(plane));
  }
  static gp_Pln PlaneOf(const TopoDS_Face& profile) { return BRepAdaptor_Surface(profile).Plane(); }
  // Planes that face opposite ways count as parallel too.
  static bool IsParallel(const TopoDS_Face& profile, const gp_Pln& plane) {
    return PlaneOf(profile).Axis().IsParallel(plane.Axis(), 1.0e-9);
  }
  // How far the direction leads from a point to the plane.
  double StepTo(const gp_Pnt& point, const gp_Pln& plane) const {
    // The slope is the cosine between the direction and the normal. Dividing the distance along
    // the normal by it gives the distance along the direction: 10 at a slope of 0.5 makes 20. Near
    // zero the direction would hardly ever reach the plane, hence the failure.
    double slope = gp_Vec(ToKernel(direction_)) * gp_Vec(plane.Axis().Direction());
    if (std::abs(slope) < 1.0e-6) Fail("The direction of the prism runs along one of its limits.");
    return gp_Vec(point, plane.Location()) * gp_Vec(plane.Axis().Direction()) / slope;
  }
  // Any point of the profile serves when the plane is parallel. For an oblique plane this is the
  // distance from one point only; Sweep then uses it just to tell which limit comes first.
  double StepTo(const TopoDS_Face& profile, const gp_Pln& plane) const {
    return StepTo(PlaneOf(profile).Location(), plane);
  }

  // With oblique limits the prism is first made long enough to cross both.
  void Widen(const TopoDS_Face& profile, const gp_Pln (&planes)[2], double (&steps)[2]) const {
    // Each corner of the box around the profile is measured to both planes, and the extremes
    // become the new ends. The box encloses the profile, so no point of it can reach a limit
    // outside that range.
    Bnd_Box box;
    BRepBndLib::Add(profile, box);
    // Has to be read before the steps are overwritten, as it keeps the sweep running the same way.
    bool isForward = steps[1] >= steps[0];
    double low = VekGeoInfinite, high = -VekGeoInfinite;
    gp_Pnt corners[] = {box.CornerMin(), box.CornerMax()};
    // The three bits of the number choose the lower or upper value for X, Y and Z: 5, binary 101,
    // takes the upper X, the lower Y and the upper Z.
    for (int corner = 0; corner < 8; ++corner)
      for (const gp_Pln& plane : planes) {
        double step = StepTo(
            gp_Pnt(corners[corner & 1].X(), corners[corner >> 1 & 1].Y(), corners[corner >> 2].Z()), plane);
        low = std::min(low, step);
        high = std::max(high, step);
      }
    // With low at 10 and high at 30 the margin is 3, so a forward prism runs from 7 to 33. The
    // added 1 leaves some length even when both extremes are equal.
    double margin = 0.1 * (high - low) + 1;
    steps[0] = isForward ? low - margin : high + margin;
    steps[1] = isForward ? high + margin : low - margin;
  }

  // Takes away what lies beyond an oblique limit.
  void Trim(TopoDS_Shape& solid, std::vector<MadeFrom>& parts, int which, const gp_Pln& plane,
            bool isForward) const {
    Bnd_Box box;
    BRepBndLib::Add(solid, box);
    // Twice the diagonal of the box plus the way from the plane's origin to a corner, so that a
    // square around that origin reaches past the solid on all sides. A box of 3 by 4 by 12 has a
    // diagonal of 13 and so contributes 26.
    double size = 2 * std::sqrt(box.SquareExtent()) + gp_Vec(plane.Location(), box.CornerMin()).Magnitude();
    TopoDS_Face cap = BRepBuilderAPI_MakeFace(plane, -size, size, -size, size);
    gp_Vec beyond(ToKernel(direction_));
    // The tool must lie on the far side of the limit. For a forward prism that is backwards at the
    // start and forwards at the end; for a backward one it is the other way round.
    if ((which == 0) == isForward) beyond.Reverse();
    BRepPrimAPI_MakePrism tool(cap, beyond * 2 * size);
    Outcome cut = Combine(Operation::Cut, solid, tool.Shape());
    if (cut.shape.IsNull()) Fail("Nothing of the prism lies between its limits.");
    // Goes in before the history is read, so that the loop below replaces the large cap by the
    // piece of it that remains on the solid.
    if (limits_[which].plane) parts.push_back({limits_[which].plane, tool.FirstShape()});
    if (!cut.history.IsNull()) {
      std::vector<MadeFrom> kept;
      // A part that was cut into several pieces gets an entry for each, all with the same source.
      // An untouched part stays as it is, and one that was removed altogether drops out.
      for (const MadeFrom& one : parts) {
        const TopTools_ListOfShape& images = cut.history->Modified(one.part);
        for (const TopoDS_Shape& image : images) kept.push_back({one.source, image});
        if (images.IsEmpty() && !cut.history->IsRemoved(one.part)) kept.push_back(one);
      }
      parts = std::move(kept);
    }
    solid = cut.shape;
  }

  VekGeoFactory_var factory_;
  VekZulJournalList* journal_;
  VekMathDirection direction_;
  std::vector<VekGeometry_var> contour_;
  VekSurface_var support_;
  Limit limits_[2];
  VekBody_var result_;
};

// ---- Skin ----

class Skin : public VekPGMSkin {
 public:
  Skin(VekGeoFactory* factory, VekZulJournalList* journal, VekSurface* surface)
      : factory_(factory), journal_(journal), surface_(surface) {}

  // The first loop becomes the outer boundary and later ones become holes, so the order of the
  // calls matters. Limits, when given, hold one entry for each curve.
  void AddLoop(int count, VekPCurve** curves, const VekCrvLimits* limits) override {
    Chain& loop = loops_.emplace_back();
    for (int i = 0; i < count; ++i) loop.Add(curves[i], limits ? &limits[i] : nullptr);
  }
  void Run() override {
    result_ =
        kernel::Run("The curves do not bound a face. Close each loop, and keep it from crossing itself.",
                    [&] { return Bound(); });
  }
  VekBody* GetResult() override { return result_; }

 private:
  // Joins each loop into a wire, starts the face with the first and adds the others to it, then
  // records the surface as the source of the face and the curves as those of the edges.
  VekBody* Bound() {
    BRepBuilderAPI_MakeFace face;
    Handle(Geom_Surface) surface = kernel::SurfaceOf(surface_);
    for (Chain& loop : loops_) {
      TopoDS_Wire wire = loop.Join(true);
      if (!loop.IsClosed()) Fail("A face needs closed loops: one of them is open.");
      // Comes before the wire goes into the face, so that the face is built from edges which
      // already carry the given curves.
      AddCurvesOnSurface(loop, surface);
      if (&loop == &loops_.front())
        face = BRepBuilderAPI_MakeFace(surface, wire, true);
      else
        face.Add(wire);
      if (!face.IsDone()) Fail("The curves do not bound a face on their surface.");
    }
    Handle(ShapeFix_Face) fix = new ShapeFix_Face(face.Face());
    fix->FixOrientation();  // holes run against the outer loop
    VekBody* body = kernel::CreateBody(factory_, fix->Face(), true);
    // Uses the face that the fix gives back, the same one that the body is made from, and not the
    // one that went into it.
    std::vector<MadeFrom> parts{{surface_, fix->Face()}};
    for (const Chain& loop : loops_)
      for (const ChainEdge& edge : loop.GetEdges()) parts.push_back({edge.source, edge.edge});
    kernel::RecordCreation(journal_, parts, body);
    return body;
  }

  // Planes need none; elsewhere the kernel wants the curves as they were given.
  void AddCurvesOnSurface(const Chain& loop, const Handle(Geom_Surface) & surface) const {
    if (surface_->IsPlane()) return;
    for (const ChainEdge& edge : loop.GetEdges()) {
      VekPCurve_var source = edge.source;
      // An edge only refers to data that it shares with its copies, so the curve also reaches the
      // wire that was joined before, although the loop is const here.
      BRep_Builder().UpdateEdge(edge.edge, kernel::CurveOnSurface(source).curve, surface, TopLoc_Location(),
                                Precision::Confusion());
    }
  }

  VekGeoFactory_var factory_;
  VekZulJournalList* journal_;
  VekSurface_var surface_;
  std::vector<Chain> loops_;
  VekBody_var result_;
};

}  // namespace

// ---- Wires, shells, projections, copies ----

static VekBody* MakeWire(VekGeoFactory* factory, VekZulJournalList* journal, Chain chain) {
  // The chain came by value, so joining it leaves the one kept in the operator as it was. A wire
  // may stay open, so nothing asks here whether it is closed.
  TopoDS_Wire wire = chain.Join(false);
  VekBody* body = kernel::CreateBody(factory, wire, true);
  std::vector<MadeFrom> parts;
  for (const ChainEdge& edge : chain.GetEdges()) {
    // The edge in the body also gets its source curve back, with the range multiplied by the
    // scale: 0 to 2 at a scale of 10 becomes 0 to 20.
    parts.push_back({edge.source, edge.edge});
    // Parameters on the edge are those of the curve that it was made from.
    kernel::FindEdge(body, edge.edge)
        ->SetCurve(edge.source, edge.curve.first * edge.curve.scale, edge.curve.last * edge.curve.scale);
  }
  kernel::RecordCreation(journal, parts, body);
  return body;
}

static VekBody* SewFaces(VekGeoFactory* factory, const std::vector<VekFace_var>& faces) {
  if (faces.empty()) return nullptr;
  BRepBuilderAPI_Sewing sewing(VekGetDefaultTolerance().GetLength());
  // Sewing works on copies, so the bodies that the faces belong to keep their own edges. The flag
  // leaves the geometry shared, as only the topology changes.
  for (const VekFace_var& face : faces) sewing.Add(BRepBuilderAPI_Copy(kernel::ShapeOf(face), false).Shape());
  sewing.Perform();
  TopoDS_Shape sewn = sewing.SewedShape();
  if (sewn.IsNull()) Fail("The faces could not be sewn together.");
  // A single face comes back bare and is wrapped, so that the caller gets a shell in this case
  // too.
  if (sewn.ShapeType() == TopAbs_FACE) {
    TopoDS_Shell shell;
    BRep_Builder().MakeShell(shell);
    BRep_Builder().Add(shell, sewn);
    sewn = shell;
  }
  return kernel::CreateBody(factory, sewn);
}

static VekBody* ProjectWire(VekGeoFactory* factory, VekBody* wire, VekBody* shell,
                            const VekMathDirection& direction) {
  TopoDS_Compound found;
  BRep_Builder().MakeCompound(found);
  // Each edge is projected by itself and may meet the shell in several places, such as the front
  // and the back of a closed one. All the pieces are collected in one compound.
  for (TopExp_Explorer edge(kernel::ShapeOf(wire), TopAbs_EDGE); edge.More(); edge.Next())
    for (BRepProj_Projection projection(edge.Current(), kernel::ShapeOf(shell), ToKernel(direction));
         projection.More(); projection.Next())
      BRep_Builder().Add(found, projection.Current());
  // The kernel may hold them to be as rough as they are long: nothing could hide such an edge.
  ShapeFix_ShapeTolerance().SetTolerance(found, VekGetDefaultTolerance().GetLength());
  // An empty compound is not a null shape, so a miss is recognised by the lack of edges and gives
  // no body.
  return TopExp_Explorer(found, TopAbs_EDGE).More() ? kernel::CreateBody(factory, found, true) : nullptr;
}

}  // namespace vek::geometry

using namespace vek::geometry;

VekPGMDynPrism* VekPGMCreateDynPrism(VekGeoFactory* factory, VekTopData* data,
                                     const VekMathDirection& direction, const VekListPtrVekGeometry& contour,
                                     VekSurface* support) {
  // The support may be null as long as both limits get planes of their own before Run.
  return factory && contour.Size() ? new Prism(factory, JournalOf(data), direction, contour, support)
                                   : nullptr;
}

VekPGMSkin* VekPGMCreateTopOldSkin(VekGeoFactory* factory, VekTopData* data, VekSurface* surface, int count,
                                   VekPCurve** curves, VekBody*) {
  if (!factory || !surface || count < 1 || !curves) return nullptr;
  auto* skin = new Skin(factory, JournalOf(data), surface);
  // These curves form the outer loop; holes follow through AddLoop on the returned operator.
  skin->AddLoop(count, curves, nullptr);
  return skin;
}

VekPGMOperator* VekPGMCreateTopWire(VekGeoFactory* factory, VekTopData* data, int count, VekCurve** curves,
                                    const VekCrvLimits* limits, const short*) {
  if (!factory || count < 1 || !curves) return nullptr;
  Chain chain;
  // The arrays are read now and not when the operator runs, so the caller may release them after
  // this call.
  for (int i = 0; i < count; ++i) chain.Add(curves[i], limits ? &limits[i] : nullptr);
  return new Deferred<VekPGMOperator>([=, factory = VekGeoFactory_var(factory), journal = JournalOf(data)] {
    return vek::kernel::Run("The curves could not be made a wire.",
                            [&] { return MakeWire(factory, journal, chain); });
  });
}
VekPGMOperator* VekPGMCreateTopOldWire(VekGeoFactory* factory, VekTopData* data, int count, VekCurve** curves,
                                       const VekCrvLimits* limits, const short* orientations) {
  return VekPGMCreateTopWire(factory, data, count, curves, limits, orientations);
}
VekPGMOperator* VekPGMCreateEdgeOperator(VekGeoFactory* factory, VekTopData* data, VekCurve* curve,
                                         const VekCrvLimits& limits) {
  // The address of a parameter is enough here, because the curve is read before the call returns.
  return curve ? VekPGMCreateTopWire(factory, data, 1, &curve, &limits) : nullptr;
}

VekPGMOperator* VekPGMDynCreateShellBody(VekGeoFactory* factory, VekTopData*,
                                         const VekListPtrVekFace& faces) {
  if (!factory) return nullptr;
  // Holds the faces in a list of its own until the operator runs. The journal is left out: this
  // operator records nothing.
  return new Deferred<VekPGMOperator>(
      [factory = VekGeoFactory_var(factory), faces = std::vector<VekFace_var>(faces.begin(), faces.end())] {
        return vek::kernel::Run("The faces could not be sewn together.",
                                [&] { return SewFaces(factory, faces); });
      });
}

VekPGMOperator* VekZulCreateTopProject(VekGeoFactory* factory, VekTopData*, VekBody* wire, VekBody* shell,
                                       const VekMathDirection& direction) {
  if (!factory || !wire || !shell) return nullptr;
  return new Deferred<VekPGMOperator>([factory = VekGeoFactory_var(factory), wire = VekBody_var(wire),
                                       shell = VekBody_var(shell), direction] {
    return vek::kernel::Run("The wire could not be projected.",
                            [&] { return ProjectWire(factory, wire, shell, direction); });
  });
}

VekPGMOperator* VekPGMCreateDynTransformation(VekGeoFactory* factory, VekTopData* data,
                                              const VekMathTransformation& transformation, VekBody* body) {
  if (!factory || !body) return nullptr;
  return new Deferred<VekPGMOperator>([factory = VekGeoFactory_var(factory), journal = JournalOf(data),
                                       transformation, body = VekBody_var(body)] {
    VekBody* moved = vek::kernel::CreateBody(
        factory, vek::kernel::Moved(vek::kernel::ShapeOf(body), vek::kernel::ToKernel(transformation)), true);
    // Pairs the original with the moved body, since the cells of a transformed body come from
    // another body and not from curves or surfaces.
    vek::kernel::RecordCopy(journal, body, moved);
    return moved;
  });
}
