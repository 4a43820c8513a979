// Faces that their source marked, filled wherever they can be seen.
#include <map>

#include "area_fill/area_scene.h"
#include "computation/contours.h"
#include "computation/hlr_computer.h"
#include "interfaces/early_objects.h"
#include "links/data_toolbox.h"
#include "links/link_table.h"
#include "links/view_links_toolbox.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/geometry/tessellation.h"
#include "preprocessing/body_cutter.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/view_errors.h"

namespace {

VekFaceMesh ToMesh(const VekTessellation::Face& face) {
  VekFaceMesh mesh;
  mesh.vertices = face.vertices;
  mesh.normals = face.normals;
  for (int vertex : face.triangles) mesh.triangles.push_back(3 * vertex);
  return mesh;
}

VekFaceMesh ToMesh(const VekPolyBody& body) {
  VekFaceMesh mesh;
  for (const VekMathPoint& point : body.GetPoints())
    for (double at : {point.GetX(), point.GetY(), point.GetZ()})
      mesh.vertices.push_back(static_cast<float>(at));
  for (int i = 0; i < body.GetNbFaces(); ++i)
    for (const VekPolyTriangle& triangle : body.GetFace(i)->GetTriangles())
      for (int corner : triangle) mesh.triangles.push_back(3 * corner);
  return mesh;
}

// As fine as on the screen.
double FindSag(const std::vector<const VekDrwHLRBodyRecord*>& records) {
  double size = 0;
  for (const VekDrwHLRBodyRecord* record : records) {
    VekMathBox box;
    if (record->solid->Body) record->solid->Body->GetBoundingBox(box);
    if (!box.IsEmpty()) size = std::max(size, box.GetDiagonal());
  }
  return std::clamp(size / 5000, 0.01, 0.1);
}

bool IsMarked(const VekDrwHLRBodyRecord& record) {
  return record.solid->Geometries.Size() > 0;
}

VekMathBox2D FindExtent(const VekDrwHLRBodyRecord& record, const VekMathPlane& plane) {
  VekMathBox2D extent;
  const VekMathBox box = GetBoxOf(*record.solid);
  for (int i = 0; i < 8 && !box.IsEmpty(); ++i) {
    double x = 0, y = 0;
    plane.Project(record.placement * box.GetCorner(i), x, y);
    extent.AddPoint({x, y});
  }
  return extent;
}

// All at once: looking at a hundred faces takes little longer than at one. The body of a face hides it like
// any other; on the face itself both are equally near, and the face wins.
class MarkedFaces {
 public:
  using Record = VekDrwHLRBodyRecord;
  // An area that can be seen, and the body whose source marked it.
  struct Seen {
    PlanarRegion area;
    const Record* record;
  };

  MarkedFaces(const VekMathPlane& plane, double sag)
      : sag_(sag),
        scene_(sag),
        toView_(plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal(), plane.GetOrigin()) {
    toView_.Invert();
  }

  // `isDrawn`: it hides others. `findAncestors` leads from a face of the body, as it was cut, to those that
  // it had. False when a marked face cannot be filled.
  template <class FindAncestors>
  bool Add(const Record& record, bool isDrawn, const FindAncestors& findAncestors) {
    const VekListValVekGeometry_var& marked = record.solid->Geometries;
    Body& body = Tessellate(*record.solid);
    Vek4x4Matrix toView;
    VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(&record.placement, toView);
    toView = toView * toView_;
    const VekMathVector place = toView * VekMathPoint() - VekMathPoint();
    Turned& turned = body.turned[TurnOf(toView)];
    if (isDrawn && body.isSound && !turned.whole)
      turned.whole = std::make_shared<TurnedBody>(body.whole, toView);
    const int carrier = isDrawn && body.isSound ? scene_.Add(turned.whole, place, AreaScene::kEmpty) : -1;
    if (!marked.Size()) return true;
    std::vector<std::vector<int>> parts(marked.Size());  // of each marked face
    for (int i = 0; i < static_cast<int>(body.faces.size()); ++i)
      for (VekGeometry* ancestor : findAncestors(body.faces[i].first))
        if (const int number = marked.Locate(ancestor)) parts[number - 1].push_back(i);
    bool isSound = body.isSound;
    for (const std::vector<int>& faces : parts) {
      if (faces.empty()) continue;  // cut away
      const auto [known, isNew] = turned.marked.try_emplace(faces);
      if (isNew) known->second = Turn(body, faces, toView);
      if (known->second) {
        records_.push_back(&record);
        scene_.Add(known->second, place, AreaScene::kSurface + static_cast<int>(records_.size()) - 1,
                   carrier);
      } else {
        isSound = false;
      }
    }
    return isSound;
  }

  std::vector<Seen> Find() {
    std::vector<Seen> seen;
    for (PlanarRegion& area : scene_.FindAreas(true))
      if (const int place = area.kind - AreaScene::kSurface; place >= 0)
        seen.push_back({std::move(area), records_[place]});
    return seen;
  }

 private:
  using Shape = std::shared_ptr<const TurnedBody>;
  struct Turned {
    Shape whole;
    std::map<std::vector<int>, Shape> marked;  // by their faces; null for those that cannot be filled
  };
  using Axes = std::array<double, 9>;
  struct Body {
    TessellatedBody whole;
    std::vector<std::pair<VekFace*, VekFaceMesh>> faces;
    std::map<Axes, Turned> turned;
    bool isSound = false;
  };

  static Axes TurnOf(const Vek4x4Matrix& matrix) {
    VekMathVector x, y, z;
    VekMathPoint origin;
    matrix.GetComponents(x, y, z, origin);
    return {x.GetX(), x.GetY(), x.GetZ(), y.GetX(), y.GetY(), y.GetZ(), z.GetX(), z.GetY(), z.GetZ()};
  }

  static Shape Turn(const Body& body, const std::vector<int>& faces, const Vek4x4Matrix& toView) {
    std::vector<VekFaceMesh> meshes;
    for (int face : faces) meshes.push_back(body.faces[face].second);
    TessellatedBody shape;
    if (FAILED(MakeBody(meshes, {}, shape)) || shape.triangles.empty()) return nullptr;
    return std::make_shared<TurnedBody>(shape, toView);
  }

  // Each body once, however often it is there.
  Body& Tessellate(const VekDrwSolStruct& solid) {
    const VekBaseUnknown_var object =
        solid.Body ? VekBaseUnknown_var(solid.Body) : VekBaseUnknown_var(solid.PolyBody);
    const auto [known, isNew] = bodies_.try_emplace(object.Get());
    Body& body = known->second;
    if (!isNew) return body;
    std::vector<VekFaceMesh> meshes;
    try {
      if (solid.Body)
        for (const VekTessellation::Face& face : VekTessellate(solid.Body, sag_).faces)
          meshes.push_back(body.faces.emplace_back(face.face, ToMesh(face)).second);
      else if (solid.PolyBody)
        meshes.push_back(ToMesh(*solid.PolyBody->GetPolyBody()));
      body.isSound = SUCCEEDED(MakeBody(meshes, {}, body.whole));
    } catch (const VekErrorPtr<VekError>&) {
    }
    return body;
  }

  const double sag_;
  AreaScene scene_;
  Vek4x4Matrix toView_;
  std::unordered_map<VekBaseUnknown*, Body> bodies_;
  std::vector<const Record*> records_;  // by the kind of their area
};

// As the last update left them, with what the user changed since.
class TablesOfMarks {
 public:
  explicit TablesOfMarks(const VekIHlrView_var& feature) {
    VekListValVekBaseUnknown_var tables;
    if (VekIDrwTechnoSpec_var holder = feature)
      holder->ListTechnoSpecs(VekIPatternMappingTable::ClassName(), 0, tables);
    for (const VekIPatternMappingTable_var table : tables) Add(table);
  }
  void Add(const VekIPatternMappingTable_var& table) {
    const VekFields fields(table);
    VekIDftLinkableObject_var object;
    if (table && fields.Has(kTagOfMarks) && SUCCEEDED(table->GetDftLink(object.Receive())) && object)
      tables_.emplace(VekHashOfTarget(*object), Entry{object, fields.GetInteger(kTagOfMarks), table});
  }
  VekBaseUnknown_var Find(const VekIDftLinkableObject_var& object, int tag) const {
    if (!object) return nullptr;
    const auto [begin, end] = tables_.equal_range(VekHashOfTarget(*object));
    const auto found = std::find_if(begin, end, [&](const auto& entry) {
      return entry.second.tag == tag && SUCCEEDED(object->Compare(entry.second.object));
    });
    return found == end ? VekBaseUnknown_var() : VekBaseUnknown_var(found->second.table);
  }

 private:
  struct Entry {
    VekIDftLinkableObject_var object;
    int tag;
    VekIPatternMappingTable_var table;
  };
  std::unordered_multimap<std::size_t, Entry> tables_;
};

}  // namespace

void VekDrwHLRComputer::ComputeFilledFaces() {
  if (undrawn_.empty() && std::none_of(records_.begin(), records_.end(), IsMarked)) return;
  std::vector<const Record*> records;
  for (const Record& record : records_) records.push_back(&record);
  const std::size_t drawn = records.size();
  for (const Record& record : undrawn_) records.push_back(&record);
  std::vector<VekMathBox2D> marked;
  for (const Record* record : records)
    if (IsMarked(*record)) marked.push_back(FindExtent(*record, request_.plane));
  const auto mayHideOne = [&](const Record& record) {
    const VekMathBox2D extent = FindExtent(record, request_.plane);
    return std::any_of(marked.begin(), marked.end(),
                       [&](const VekMathBox2D& one) { return one.Intersects(extent); });
  };

  MarkedFaces faces(request_.plane, FindSag(records));
  for (std::size_t i = 0; i < records.size(); ++i)
    if ((IsMarked(*records[i]) || mayHideOne(*records[i])) &&
        !faces.Add(*records[i], i < drawn, [&](VekFace* face) { return GetAncestors(*records[i], face); }))
      AddName(*records[i], unfilled_);
  TablesOfMarks marks(feature_);
  std::unordered_map<const Record*, VekBaseUnknown_var> tables;
  for (const auto& [area, record] : faces.Find()) {
    const auto [known, isNew] = tables.try_emplace(record);
    if (isNew) known->second = marks.Find(LinkToBody(*record), record->solid->Tag);
    if (VekIDrawShape_var shape = FillArea(*record, area, known->second); shape && !known->second) {
      known->second = shape->GetPatternMappingTable();
      marks.Add(known->second);  // for other bodies of the same source
    }
  }
}

// What one source marked looks alike, and unlike its cut faces: the first area gets a pattern of its own,
// whose table goes to the others.
VekIDrawShape_var VekDrwHLRComputer::FillArea(const Record& record, const PlanarRegion& area,
                                              const VekBaseUnknown_var& table) {
  Contours contours{area.outline};
  contours.insert(contours.end(), area.holes.begin(), area.holes.end());
  for (std::vector<VekMathPoint2D>& contour : contours) zigZags_.Follow(contour);
  const PackedContours packed(contours);
  try {
    const VekIDftLinkableObject_var object = table ? VekIDftLinkableObject_var() : LinkToBody(record);
    VekIDrawShape_var shape = factory_->CreateDrawShapeInView(
        packed.Size(), packed.pointCounts.data(), packed.coordinates.data(), 0, 0, object, view_, 1);
    if (shape && table) shape->SetPatternMappingTable(table);
    if (shape && !table) shape->SetHFRTag(record.solid->Tag);
    return shape;
  } catch (const VekErrorPtr<VekError>&) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::ComputeFilledFaces -----> Face not filled");
    AddName(record, unfilled_);
    return nullptr;
  }
}
