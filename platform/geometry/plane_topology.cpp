// Edges cut by the boundary of a face, in the parameters of its surface.
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <BndLib_Add2dCurve.hxx>
#include <Bnd_Box2d.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <GeomProjLib.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>

#include "platform/geometry/operations.h"

namespace vek::geometry {

namespace {

constexpr double kNear = 1.0e-5;  // parameters and points that are one

// A stretch of a curve on one side of the boundary, in the kernel's parameters.
struct SidedStretch {
  double first, last;
  short side;  // -1 inside, 0 on the boundary, 1 outside
};

// What is kept of a face: many edges are cut by the same one.
class Region {
 public:
  explicit Region(VekFace* face)
      : face_(face),
        surface_(face->GetSurface()),
        shape_(TopoDS::Face(face->InKernel()->shape)),
        classifier_(shape_, kNear) {
    for (TopExp_Explorer edge(shape_, TopAbs_EDGE); edge.More(); edge.Next()) {
      Side side;
      side.curve = BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), shape_, side.first, side.last);
      if (!side.curve.IsNull()) sides_.push_back(Boxed(side));
    }
  }
  VekFace* GetFace() const { return face_; }

  std::vector<SidedStretch> Split(VekCurve* curve, double first, double last) const {
    Side edge = Boxed({OnSurface(curve, first, last), first, last, {}});
    std::vector<double> cuts{first, last};
    for (const Side& side : sides_)
      if (!side.box.IsOut(edge.box)) AddCuts(edge, side, cuts);
    std::sort(cuts.begin(), cuts.end());
    std::vector<SidedStretch> pieces;
    for (double cut : cuts) {
      if (!pieces.empty() && cut - pieces.back().first <= kNear) continue;
      if (!pieces.empty()) pieces.back().last = cut;
      if (last - cut > kNear) pieces.push_back({cut, last, 0});
    }
    if (!pieces.empty()) pieces.back().last = last;
    for (SidedStretch& piece : pieces) piece.side = SideOf(edge.curve->Value((piece.first + piece.last) / 2));
    return pieces;
  }

 private:
  struct Side {
    Handle(Geom2d_Curve) curve;
    double first, last;
    Bnd_Box2d box;
  };
  static Side Boxed(Side side) {
    BndLib_Add2dCurve::Add(side.curve, side.first, side.last, kNear, side.box);
    return side;
  }

  Handle(Geom2d_Curve) OnSurface(VekCurve* curve, double first, double last) const {
    VekPCurve_var known = curve;
    if (known && (known->GetSurface() == surface_.Get() || IsSamePlane(known->GetSurface())))
      return kernel::CurveOnSurface(known).curve;
    Handle(Geom2d_Curve) projected =
        GeomProjLib::Curve2d(kernel::CurveInSpace(curve).curve, first, last, kernel::SurfaceOf(surface_));
    if (projected.IsNull())
      VekThrow(new VekTopOpInError("The edge does not lie on the surface of the face."));
    return projected;
  }
  bool IsSamePlane(VekSurface* other) const {
    if (!other || !other->IsPlane() || !surface_->IsPlane()) return false;
    VekMathPlane a, b;
    static_cast<VekPlane*>(other)->GetMathPlane(a);
    static_cast<VekPlane*>(surface_.Get())->GetMathPlane(b);
    return a.GetOrigin().DistanceTo(b.GetOrigin()) < kNear &&
           (a.GetFirstDirection() - b.GetFirstDirection()).Norm() < 1.0e-9 &&
           (a.GetSecondDirection() - b.GetSecondDirection()).Norm() < 1.0e-9;
  }

  static void AddCuts(const Side& edge, const Side& side, std::vector<double>& cuts) {
    for (const kernel::Crossing& crossing : kernel::FindCrossings(
             {{edge.curve, edge.first, edge.last}}, {{side.curve, side.first, side.last}}, kNear))
      cuts.push_back(std::clamp(crossing.first, edge.first, edge.last));
  }

  short SideOf(const gp_Pnt2d& point) const {
    switch (classifier_.Perform(point)) {
      case TopAbs_IN:
        return -1;
      case TopAbs_ON:
        return 0;
      default:
        return 1;
    }
  }

  VekFace_var face_;
  VekSurface_var surface_;
  TopoDS_Face shape_;
  BRepTopAdaptor_FClass2d classifier_;
  std::vector<Side> sides_;
};

class PlaneTopology : public VekIPGMTopologicalOperator {
 public:
  PlaneTopology(VekGeoFactory* factory, VekZulJournalList* journal) : factory_(factory), journal_(journal) {}

  void SetSkin(VekBody*) override {}

  void RelimitWireByFace(VekBody* wire, VekFace* face, int& count, short*& codes) override {
    count = 0;
    codes = nullptr;
    if (!wire || !face) return;
    VekListPtrVekEdge edges;
    wire->GetCells(1, edges);
    Chain chain;
    std::vector<short> sides;
    struct Stretch {
      VekCurve_var curve;
      VekCrvLimits limits;
    };
    std::vector<Stretch> stretches;
    for (VekEdge* edge : edges)
      ForEachPiece(edge, face, [&](VekCurve* curve, const VekCrvLimits& limits, short side) {
        chain.Add(curve, &limits);
        stretches.push_back({curve, limits});
        sides.push_back(side);
      });
    if (sides.empty()) return;
    static_cast<VekCXBody*>(wire)->ReplaceShape({chain.Join(false)});
    edges.RemoveAll();
    wire->GetCells(1, edges);
    for (int i = 1; i <= edges.Size(); ++i)
      edges[i]->SetCurve(stretches[i - 1].curve, stretches[i - 1].limits.GetStart(),
                         stretches[i - 1].limits.GetEnd());
    count = static_cast<int>(sides.size());
    codes = new short[count];
    std::copy(sides.begin(), sides.end(), codes);
  }

  void SplitEdgeByFace(VekEdge* edge, VekFace* face, int& count, VekEdge**& pieces, short*& codes,
                       int) override {
    count = 0;
    pieces = nullptr;
    codes = nullptr;
    if (!edge || !face) return;
    std::vector<VekEdge*> made;
    std::vector<short> sides;
    ForEachPiece(edge, face, [&](VekCurve* curve, const VekCrvLimits& limits, short side) {
      VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(factory_, nullptr, curve, limits));
      wire->Run();
      VekListPtrVekEdge edges;
      wire->GetResult()->GetCells(1, edges);
      made.push_back(edges[1]);
      sides.push_back(side);
    });
    count = static_cast<int>(made.size());
    pieces = new VekEdge*[count];
    codes = new short[count];
    std::copy(made.begin(), made.end(), pieces);
    std::copy(sides.begin(), sides.end(), codes);
  }

  VekBody* Intersect(VekBody* skin, VekBody* face) override {
    return CombineBodies(factory_, journal_, Operation::Common, face, skin);
  }
  VekBody* Subtract(VekBody* face, VekBody* skin) override {
    return CombineBodies(factory_, journal_, Operation::Cut, face, skin);
  }
  void Detach(VekBody*, VekEdge*) override {}
  void Remove(VekBody* body) override {
    if (body) body->remove();
  }

 private:
  template <class Act>
  void ForEachPiece(VekEdge* edge, VekFace* face, Act act) {
    VekCurve* curve = edge->GetCurve();
    if (!curve) return;
    VekCrvLimits limits;
    edge->GetLimits(limits);
    if (!region_ || region_->GetFace() != face) region_ = std::make_unique<Region>(face);
    kernel::Run("The edge could not be cut by the face.", [&] {
      double scale = kernel::CurveInSpace(curve).scale;
      for (const SidedStretch& piece :
           region_->Split(curve, limits.GetStart() / scale, limits.GetEnd() / scale))
        act(curve, VekCrvLimits(piece.first * scale, piece.last * scale), piece.side);
    });
  }

  VekGeoFactory_var factory_;
  VekZulJournalList* journal_;
  std::unique_ptr<Region> region_;
};

}  // namespace
}  // namespace vek::geometry

VekIPGMTopologicalOperator* VekPGMCreateTopologicalOperator(VekGeoFactory* factory, VekTopData* data,
                                                            VekBody*) {
  return factory ? new vek::geometry::PlaneTopology(factory, vek::geometry::JournalOf(data)) : nullptr;
}
