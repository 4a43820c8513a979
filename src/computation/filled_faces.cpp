#include "computation/filled_faces.h"

#include <map>
#include <set>
#include <unordered_set>

#include "area_fill/area_scene.h"
#include "computation/contours.h"
#include "interfaces/early_objects.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/tessellation.h"
#include "preprocessing/body_cutter.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/view_errors.h"

namespace {

VekFaceMesh ToMesh(VekTessellation::Face&& face) {
  VekFaceMesh mesh;
  mesh.vertices = std::move(face.vertices);
  mesh.normals = std::move(face.normals);
  mesh.triangles = std::move(face.triangles);
  for (int& vertex : mesh.triangles) vertex *= 3;
  return mesh;
}

VekFaceMesh ToMesh(const VekPolyBody& body, const VekMathPoint& origin) {
  VekFaceMesh mesh;
  for (const VekMathPoint& point : body.GetPoints()) {
    const VekMathVector from = point - origin;
    for (double at : {from.GetX(), from.GetY(), from.GetZ()}) mesh.vertices.push_back(static_cast<float>(at));
  }
  for (int i = 0; i < body.GetNbFaces(); ++i)
    for (const VekPolyTriangle& triangle : body.GetFace(i)->GetTriangles())
      for (int corner : triangle) mesh.triangles.push_back(3 * corner);
  return mesh;
}

constexpr double kFinestSag = 0.01;

// As fine as on the screen.
double FindSag(double size) {
  constexpr double kShare = 1.0 / 5000, kCoarsest = 0.1;
  return std::clamp(size * kShare, kFinestSag, kCoarsest);
}
double GetSize(const VekDrwHLRBodyRecord& record) {
  VekMathBox box;
  if (record.solid->Body) record.solid->Body->GetBoundingBox(box);
  return box.IsEmpty() ? 0 : box.GetDiagonal();
}
// Drawings of tiny parts are enlarged, and so are the parts here: what is taken for one elsewhere would be
// much of them.
double FindEnlargement(double size) {
  constexpr double kLargeEnough = 50, kSmallest = 1e-3;
  return std::exp2(std::ceil(std::log2(std::max(1.0, kLargeEnough / std::max(size, kSmallest)))));
}

bool IsMarked(const VekDrwHLRBodyRecord& record) {
  return record.solid->Geometries.Size() > 0;
}

// All at once: looking at a hundred faces takes little longer than at one. The body of a face hides it like
// any other; on the face itself both are equally near, and the face wins.
class MarkedFaces {
 public:
  using Record = VekDrwHLRBodyRecord;
  // What is left of one marked face.
  struct Mark {
    const Record* record;
    unsigned tag;  // of the face in the model
    std::vector<VekFace*> parts;
    bool isOfDrawnSolid;
  };
  // An area that can be seen, and the face that it shows.
  struct Seen {
    PlanarRegion area;
    const Mark* mark;
  };

  // Whatever is thinner than the tolerance, once enlarged, counts as nothing, unless a marked face is.
  MarkedFaces(const VekMathPlane& plane, double enlargement, double tolerance)
      : enlargement_(enlargement),
        tolerance_(tolerance),
        toView_(
            VekMathTransformation({plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal()},
                                  plane.GetOrigin() - VekMathPoint())
                .Inverse()) {}

  // Answers the records of those that cannot be filled. The marks must outlive this object.
  std::vector<const Record*> Add(const std::vector<Mark>& marks) {
    std::vector<const Mark*> shown;
    std::vector<VekFace*> faces;
    for (const Mark& mark : marks) {
      marksOf_[mark.record].insert(mark.parts.begin(), mark.parts.end());
      if (IsAlongSight(mark)) continue;
      shown.push_back(&mark);
      faces.insert(faces.end(), mark.parts.begin(), mark.parts.end());
    }
    VekPrepareTessellation(faces, tolerance_ / enlargement_);
    std::vector<const Record*> unfilled;
    std::vector<Placed> seen;
    for (const Mark* mark : shown) {
      Body& body = BodyOf(*mark->record);
      const VekMathTransformation toView = GetWayToView(*mark->record, body);
      const auto [known, isNew] = body.marked.try_emplace({TurnOf(toView), mark->parts});
      Face& face = known->second;
      if (isNew) face = Tessellate(mark->parts, body.GetOrigin(), toView);
      if (!face.turned)
        unfilled.push_back(mark->record);
      else if (MayBeSeen(*face.turned, mark->isOfDrawnSolid))
        seen.push_back({*mark, body.GetOrigin(), toView, face});
    }
    FindTolerance(seen);
    scene_.emplace(tolerance_);
    for (const Placed& placed : seen) {
      Refine(placed);
      marks_.push_back(&placed.mark);
      scene_->Add(placed.face.turned, PlaceOf(placed.toView),
                  AreaScene::kSurface + static_cast<int>(marks_.size()) - 1, placed.mark.record);
    }
    return unfilled;
  }

  // After all marked faces: a body that is drawn. Most can hide none, and are left as they are.
  void AddBefore(const Record& record) {
    Body& body = BodyOf(record);
    const VekMathTransformation toView = GetWayToView(record, body);
    const VekMathVector toOrigin = VekMathPoint() - body.GetOrigin();
    std::array<VekMathPoint, 8> corners;
    for (int i = 0; i < 8 && !body.box.IsEmpty(); ++i)
      corners[i] =
          VekMathPoint() + (toView * (body.box.GetCorner(i) + toOrigin) - VekMathPoint()) * enlargement_;
    if (body.box.IsEmpty() || !scene_->MayMatter(corners)) return;
    Rest& rest = body.rests[marksOf_[&record]];
    if (!rest.shape) rest.shape = Tessellate(record, body.GetOrigin()).value_or(TessellatedBody());
    Shape& turned = rest.turned[TurnOf(toView)];
    if (!turned) turned = Turn(*rest.shape, toView);
    if (!turned->triangles.empty()) scene_->Add(turned, PlaceOf(toView), AreaScene::kEmpty, &record);
  }

  std::vector<Seen> Find() {
    std::vector<Seen> seen;
    for (PlanarRegion& area : scene_->FindAreas(true))
      if (const int place = area.kind - AreaScene::kSurface; place >= 0) {
        Reduce(area.outline);
        for (std::vector<VekMathPoint2D>& hole : area.holes) Reduce(hole);
        seen.push_back({std::move(area), marks_[place]});
      }
    return seen;
  }

 private:
  using Shape = std::shared_ptr<const TurnedBody>;  // null for one that makes no sense
  using Axes = std::array<float, 9>;                // those of equal parts may differ in their last digits
  using Faces = std::set<VekFace*>;
  // What a body has besides its marked faces, which are there already.
  struct Rest {
    std::optional<TessellatedBody> shape;
    std::map<Axes, Shape> turned;
  };
  struct Face {
    Shape turned;
    double sag = 0;  // of its triangles, enlarged
  };
  // Each once, however often it is there.
  struct Body {
    // From here its triangles are told, in single precision: it may stand kilometres away.
    VekMathPoint GetOrigin() const { return box.IsEmpty() ? VekMathPoint() : box.GetLow(); }
    VekMathBox box;
    std::map<Faces, Rest> rests;
    std::map<std::pair<Axes, std::vector<VekFace*>>, Face> marked;
  };
  struct Placed {
    const Mark& mark;
    VekMathPoint origin;  // of its body
    VekMathTransformation toView;
    Face& face;
  };

  // That for the thinnest face. A small part may stand beside a building.
  void FindTolerance(const std::vector<Placed>& seen) {
    double thinnest = VekMathInfinite;
    std::unordered_set<const Face*> known;
    for (const Placed& placed : seen)
      if (known.insert(&placed.face).second)
        thinnest = std::min(thinnest, MeasureThickness(*placed.face.turned));
    tolerance_ = std::clamp(thinnest / 4, kFinestSag, tolerance_);
  }
  // The kernel's triangles are kept: as a rule those of the last update are fine enough.
  void Refine(const Placed& placed) const {
    if (placed.face.sag <= tolerance_) return;
    if (Face finer = Tessellate(placed.mark.parts, placed.origin, placed.toView); finer.turned)
      placed.face = std::move(finer);
  }

  // Back to its true size.
  void Reduce(std::vector<VekMathPoint2D>& loop) const {
    for (VekMathPoint2D& point : loop)
      point = VekMathPoint2D() + (point - VekMathPoint2D()) * (1 / enlargement_);
  }

  // Of what is told from the body's origin on.
  VekMathTransformation GetWayToView(const Record& record, const Body& body) const {
    return toView_ * record.placement * VekMathTransformation(body.GetOrigin() - VekMathPoint());
  }
  VekMathVector PlaceOf(const VekMathTransformation& toView) const {
    return toView.GetVector() * enlargement_;
  }
  static Axes TurnOf(const VekMathTransformation& toView) {
    double coefficients[9];
    toView.GetCoef(coefficients, 9);
    Axes axes;
    std::copy(std::begin(coefficients), std::end(coefficients), axes.begin());
    return axes;
  }
  // Walls and holes that nobody sees need no triangles to tell.
  bool IsAlongSight(const Mark& mark) const {
    constexpr double kParallel = 1e-6;
    const VekMathTransformation toView = toView_ * mark.record->placement;
    return std::all_of(mark.parts.begin(), mark.parts.end(), [&](VekFace* part) {
      VekSurface* surface = part->GetSurface();
      if (auto* cylinder = dynamic_cast<VekCylinder*>(surface)) {
        const VekMathVector axis = toView * VekMathVector(cylinder->GetAxisDirection());
        return std::hypot(axis.GetX(), axis.GetY()) < kParallel;
      }
      VekMathPlane plane;
      if (!surface->IsPlane()) return false;
      static_cast<VekPlane*>(surface)->GetMathPlane(plane);
      return std::abs((toView * plane.GetNormal()).GetZ()) < kParallel;
    });
  }
  // Nobody sees a face from the side, and a solid hides those of its own that look away.
  static bool MayBeSeen(const TurnedBody& face, bool isOfDrawnSolid) {
    return std::any_of(face.triangles.begin(), face.triangles.end(), [&](const TurnedBody::Triangle& one) {
      return one.facing && !(isOfDrawnSolid && one.facing < 0);
    });
  }
  // As it looks: a strip has twice its area for so much border.
  static double MeasureThickness(const TurnedBody& face) {
    auto step = [&](int from, int to) {
      const VekMathVector way = face.points[to] - face.points[from];
      return VekMathVector2D(way.GetX(), way.GetY());
    };
    double doubledArea = 0, border = 0;
    for (const TurnedBody::Triangle& triangle : face.triangles) {
      const auto& [a, b, c] = triangle.corners;
      doubledArea += std::abs(step(a, b) ^ step(a, c));
    }
    for (const TurnedBody::Outline& outline : face.outlines) {
      for (std::size_t i = 1; i < outline.points.size(); ++i)
        border += step(outline.points[i - 1], outline.points[i]).Norm();
      if (outline.isClosed) border += step(outline.points.back(), outline.points.front()).Norm();
    }
    // What is thinner than this stays invisible anyway.
    return doubledArea > kFinestSag * border ? doubledArea / border : VekMathInfinite;
  }
  static Shape Turn(const std::optional<TessellatedBody>& body, const VekMathTransformation& toView) {
    return body ? std::make_shared<TurnedBody>(*body, toView) : nullptr;
  }
  Body& BodyOf(const Record& record) {
    const VekDrwSolStruct& solid = *record.solid;
    const VekBaseUnknown_var key =
        solid.Body ? VekBaseUnknown_var(solid.Body) : VekBaseUnknown_var(solid.PolyBody);
    const auto [known, isNew] = bodies_.try_emplace(key.Get());
    if (isNew) known->second.box = GetBoxOf(solid);
    return known->second;
  }

  // Null when it makes no sense. What is too thin for a triangle does, and has none.
  template <class AddMeshes>
  std::optional<TessellatedBody> Tessellate(const AddMeshes& addMeshes) const {
    const Vek4x4Matrix enlarging({enlargement_, 0, 0}, {0, enlargement_, 0}, {0, 0, enlargement_}, {});
    std::vector<VekFaceMesh> meshes;
    TessellatedBody body;
    try {
      addMeshes(meshes);
    } catch (const VekErrorPtr<VekError>&) {
      return {};
    }
    const bool hasTriangles = std::any_of(meshes.begin(), meshes.end(),
                                          [](const VekFaceMesh& mesh) { return !mesh.triangles.empty(); });
    if (!hasTriangles || FAILED(MakeBody(meshes, enlarging, body))) return {};
    return body;
  }
  // Answers how far they may lie off the true surface.
  double AddMeshes(VekGeometry* geometry, double wantedSag, const VekMathPoint& origin,
                   std::vector<VekFaceMesh>& meshes) const {
    double sag = 0;
    for (VekTessellation::Face& face : VekTessellateFaces(geometry, wantedSag / enlargement_, origin)) {
      sag = std::max(sag, face.sag * enlargement_);
      meshes.push_back(ToMesh(std::move(face)));
    }
    return sag;
  }
  Face Tessellate(const std::vector<VekFace*>& parts, const VekMathPoint& origin,
                  const VekMathTransformation& toView) const {
    Face face;
    const std::optional<TessellatedBody> body = Tessellate([&](std::vector<VekFaceMesh>& meshes) {
      for (VekFace* part : parts) face.sag = std::max(face.sag, AddMeshes(part, tolerance_, origin, meshes));
    });
    face.turned = Turn(body, toView);
    return face;
  }
  std::optional<TessellatedBody> Tessellate(const Record& record, const VekMathPoint& origin) {
    return Tessellate([&](std::vector<VekFaceMesh>& meshes) {
      const double sag = std::max(tolerance_, FindSag(GetSize(record) * enlargement_));
      const Faces& marked = marksOf_[&record];
      if (record.solid->PolyBody && !record.solid->Body)
        meshes.push_back(ToMesh(*record.solid->PolyBody->GetPolyBody(), origin));
      else if (marked.empty())
        AddMeshes(record.solid->Body, sag, origin, meshes);
      else
        AddUnmarked(*record.solid->Body, marked, sag, origin, meshes);
    });
  }
  void AddUnmarked(VekBody& body, const Faces& marked, double sag, const VekMathPoint& origin,
                   std::vector<VekFaceMesh>& meshes) const {
    VekListPtrVekFace all;
    body.GetCells(2, all);
    std::vector<VekFace*> others;
    std::copy_if(all.begin(), all.end(), std::back_inserter(others),
                 [&](VekFace* face) { return !marked.count(face); });
    VekPrepareTessellation(others, sag / enlargement_);
    for (VekFace* face : others) AddMeshes(face, sag, origin, meshes);
  }

  const double enlargement_;
  double tolerance_;
  std::optional<AreaScene> scene_;
  const VekMathTransformation toView_;
  std::unordered_map<const void*, Body> bodies_;
  std::vector<const Mark*> marks_;  // by the kind of their area
  std::unordered_map<const Record*, Faces> marksOf_;
};

}  // namespace

// All that operators left of each face that the record's source marked.
static void AddMarks(const VekDrwHLRBodyRecord& record, bool isOfDrawnSolid,
                     std::vector<MarkedFaces::Mark>& marks) {
  for (VekGeometry* marked : record.solid->Geometries) {
    MarkedFaces::Mark mark{&record, marked->GetPersistentTag(), {}, isOfDrawnSolid};
    auto add = [&](VekGeometry* object) {
      if (auto* face = dynamic_cast<VekFace*>(object); face && face->BelongsTo(record.solid->Body))
        mark.parts.push_back(face);
    };
    VekListPtrVekGeometry left;
    if (const VekZulJournalList* journal = record.Journal())
      journal->FindLasts(marked, left);
    else
      add(marked);
    for (VekGeometry* object : left) add(object);
    if (!mark.parts.empty()) marks.push_back(std::move(mark));
  }
}

// Views of older versions show marked faces whole, whatever stands before them. Those that were once filled
// only where they are seen stay so.
static bool FillsWhatIsSeen(VekBaseUnknown* feature, int version) {
  constexpr char kBySight[] = "DrwGenFilledFacesHFRAlgo";
  constexpr int kFirstBySight = 6419000;
  const VekFields fields(feature);
  if (Switch::DRW_AreaFromFilledFaces_Old) {
    fields.Unset(kBySight);
    return false;
  }
  if (fields.GetInteger(kBySight) == 1) return true;
  if (version < kFirstBySight) return false;
  fields.SetInteger(kBySight, 1);
  return true;
}

// What one source marked looks alike, and unlike its cut faces: the first area finds the table of their
// pattern, which goes to the others.
static VekIDrawShape_var FillArea(const VekDrwHLRBodyRecord& record, const Contours& contours,
                                  const VekIView_var& view, VekBaseUnknown_var& table) {
  const PackedContours packed(contours);
  const VekIDrwHLREltFactory_var factory = FindViewFeature(view);
  const VekIDrawShape_var shape = factory->CreateDrawShapeInView(
      packed.Size(), packed.pointCounts.data(), packed.coordinates.data(), 0, 0, nullptr, view, 1);
  if (!shape) return nullptr;
  if (!table) {
    VekIAreaOfFace_var(shape)->FindPatternOfMarks(record.MakeLink(), record.solid->Tag);
    table = shape->GetPatternMappingTable();
  } else {
    shape->SetPatternMappingTable(table);
  }
  return shape;
}

std::vector<const VekDrwHLRBodyRecord*> FillMarkedFaces(const VekIView_var& view, const ViewRequest& request,
                                                        const BodyRecords& drawn, const BodyRecords& undrawn,
                                                        const ZigZagEnds& zigZags) {
  if (undrawn.empty() && std::none_of(drawn.begin(), drawn.end(), IsMarked)) return {};
  const bool fillsWhatIsSeen = FillsWhatIsSeen(FindViewFeature(view), request.version);
  double size = 0;
  std::vector<MarkedFaces::Mark> marked;
  auto list = [&](const BodyRecords& records, bool areDrawn) {
    for (const VekDrwHLRBodyRecord& record : records) {
      size = std::max(size, GetSize(record));
      if (!IsMarked(record)) continue;
      const bool isDrawnSolid = fillsWhatIsSeen && areDrawn && record.GetBodyDimension() == 3;
      AddMarks(record, isDrawnSolid, marked);
    }
  };
  list(drawn, true);
  list(undrawn, false);

  const double enlargement = FindEnlargement(size), tolerance = FindSag(size * enlargement);
  MarkedFaces faces(request.plane, enlargement, tolerance);
  std::vector<const VekDrwHLRBodyRecord*> unfilled = faces.Add(marked);
  if (fillsWhatIsSeen)
    for (const VekDrwHLRBodyRecord& record : drawn) faces.AddBefore(record);
  // By the 3D object that marked them.
  std::map<std::tuple<VekBaseUnknown*, VekBaseUnknown*, int>, VekBaseUnknown_var> tables;
  for (auto& [area, mark] : faces.Find()) {
    const VekDrwHLRBodyRecord& record = *mark->record;
    const VekDrwSolStruct& solid = *record.solid;
    Contours contours = std::move(area.holes);
    contours.insert(contours.begin(), std::move(area.outline));
    for (std::vector<VekMathPoint2D>& contour : contours) zigZags.Follow(contour);
    VekBaseUnknown_var& table = tables[{record.owner.Get(), solid.LinkableFeature.Get(), solid.Tag}];
    try {
      if (const VekIAreaOfFace_var shown = FillArea(record, contours, view, table))
        shown->SetFaceTag(mark->tag);
    } catch (const VekErrorPtr<VekError>&) {
      Trace::GEN_DRW_ERR.TraPutLN(
          "GEN_DRW_ERR : VekDrwHLRComputer::ComputeFilledFaces -----> Face not filled");
      unfilled.push_back(&record);
    }
  }
  return unfilled;
}
