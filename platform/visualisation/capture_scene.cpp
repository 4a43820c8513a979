/*
 * Reads the representations of a viewer once, in the constructor of the scene, and then answers
 * questions about them. Reading goes down through the bags and leaves bodies, which hold faces and
 * edges in their own coordinates, and instances, which place a body in space with a material. The
 * second half projects instances into the picture and works out the colour, light and image of one
 * triangle on demand. Those methods are const and rest on lists that no longer grow, so tiles
 * drawn at the same time share one scene.
 */
#include "platform/visualisation/capture_scene.h"

#include <cmath>

namespace vek::capture {

// ---- Light ----

// Much faster than that of real exponents.
static double Power(double base, int exponent) {
  // Squares the base and halves the exponent: for 10, the rounds see 10, 5, 2 and 1, and multiply
  // in base^2 and base^8. An exponent of zero or less gives 1.
  double power = 1;
  for (; exponent > 0; exponent /= 2, base *= base)
    if (exponent % 2) power *= base;
  return power;
}

// Ambient and diffuse light go into one sum for all three colours; shine is kept apart. Shine
// depends on the angle between normal and source, not on where the eye is.
Light Lighting::Fall(VekMathVector normal, const Surface& surface) const {
  double light = 0, shine = 0;
  if (normal.GetZ() < 0) normal = normal * -1;  // the back of a face is lit as its front
  for (const Vek3DViewer::Light& source : lights_) {
    // The direction runs from the source to the body, hence the minus. Faces turned away get 0
    // rather than taking light from the others.
    const double facing = std::max(0.0, -(normal * source.direction));
    light += source.ambient + source.diffuse * facing;
    shine += source.specular * Power(facing, surface.sharpness);
  }
  auto add = [&](float base) { return static_cast<float>(base + light); };
  return {{add(ambient_[0]), add(ambient_[1]), add(ambient_[2])},
          static_cast<float>(255 * shine * surface.shine)};
}

// ---- Reading ----

static double FindCell(const Camera& camera) {
  constexpr double kOfPixel = 0.5;
  // At a scale of 10 a cell is 0.05 units wide.
  return kOfPixel / camera.scale;
}

// The cell is computed from the camera, so camera_ must be declared before cell_. A cell of 0
// means that shapes stay as they are.
Scene::Scene(const Vek3DViewer& viewer, int width, int height, bool isRough)
    : camera_(viewer, width, height),
      lighting_(viewer),
      viewMode_(viewer.GetViewMode()),
      cell_(isRough ? FindCell(camera_) : 0) {
  for (VekRep* rep : viewer.GetMain3DViewpoint()->GetReps()) DrawRepresentation(*rep);
}

void Scene::DrawRepresentation(VekRep& rep) {
  // Both are put back at the end: what a bag sets holds for what is inside it, not for what
  // follows it.
  const int width = fixedWidth_;
  const Substance around = substance_;
  const auto* rep3D = dynamic_cast<Vek3DRep*>(&rep);
  // The outermost thickness wins; those further inside are passed over.
  if (rep3D && rep3D->GetFixedThickness() > 0 && !fixedWidth_) fixedWidth_ = rep3D->GetFixedThickness();
  if (const auto* bag = dynamic_cast<Vek3DBagRep*>(&rep)) {
    EnterMaterial(*bag);
    // Named with its class, or this method would call itself without end. The material must be
    // entered before, since the children take it from substance_.
    VekRender::DrawRepresentation(rep);
  } else {
    AddInstance(rep);
  }
  substance_ = around;
  fixedWidth_ = width;
}

void Scene::AddInstance(VekRep& rep) {
  // The key holds what the colours and widths of a body are read with. The same representation met
  // again under another matrix therefore gets a new instance of the known body.
  const auto [known, isNew] = bodies_.try_emplace({&rep, GetForced(), fixedWidth_, substance_.material});
  Body& body = known->second;
  if (isNew) {
    // Draw3DFace and Draw3DLine add to body_, so it must point here while the representation is
    // read.
    Body* outer = std::exchange(body_, &body);
    VekRender::DrawRepresentation(rep);
    body_ = outer;
  }
  // An empty body stays known, so it is not read again, but gets no instance. Instances keep the
  // address of their body: bodies_ must not move its elements.
  if (body.box.IsEmpty()) return;
  Instance& instance = instances_.emplace_back(Instance{&body, matrix_, substance_, {}});
  instance.extent = FindExtent(instance, body.box);
}

// Moves each point to the middle of its cell and drops what falls together. With a cell of 0.05,
// 0.12 lies in cell 2 and becomes 0.125. Corners count floats, not points: corner 6 is the third
// point.
static void MakeCoarser(PrimitiveShape& shape, double cell) {
  std::vector<float> moved(shape.points.begin(), shape.points.end());
  for (float& value : moved) value = static_cast<float>((std::floor(value / cell) + 0.5) * cell);
  auto isSame = [&](int a, int b) { return std::equal(&moved[a], &moved[a] + 3, &moved[b]); };
  std::vector<float>& kept = shape.coarsePoints;
  auto keep = [&](int point) { kept.insert(kept.end(), &moved[point], &moved[point] + 3); };
  if (shape.corners.empty()) {
    // Only neighbours are compared, so a line may come back to a place. A line within one cell
    // keeps a single point, and Draw3DLine leaves it out.
    for (int i = 0; i < static_cast<int>(moved.size()); i += 3)
      if (!i || !isSame(i, i - 3)) keep(i);
  } else {
    std::vector<int> corners, placeOf(moved.size() / 3, -1);
    for (std::size_t i = 0; i + 2 < shape.corners.size(); i += 3) {
      const int a = shape.corners[i], b = shape.corners[i + 1], c = shape.corners[i + 2];
      // With two corners in one place nothing is left to fill.
      if (isSame(a, b) || isSame(b, c) || isSame(c, a)) continue;
      for (int corner : {a, b, c}) {
        int& place = placeOf[corner / 3];
        // A point is kept when a triangle first uses it; points of dropped triangles vanish.
        if (place < 0) {
          place = static_cast<int>(kept.size());
          keep(corner);
        }
        corners.push_back(place);
      }
    }
    shape.corners = std::move(corners);
  }
  // A view of coarsePoints, taken only now because growing would move them. The old normals no
  // longer match the points; without them, Look lights each triangle flat.
  shape.points = kept;
  shape.normals = {};
}

template <class Read>
const PrimitiveShape& Scene::GetShape(const Vek3DBoundingGP& primitive, Read read) {
  // Shapes are known by the address of their primitive, and points may still lie in its memory:
  // primitives must outlive the scene.
  const auto [known, isNew] = shapes_.try_emplace(&primitive);
  PrimitiveShape& shape = known->second;
  if (!isNew) return shape;
  read(shape);
  if (cell_ > 0) MakeCoarser(shape, cell_);
  // After coarsening, so that the box fits the points that are drawn.
  for (std::size_t i = 0; i + 2 < shape.points.size(); i += 3)
    shape.box.AddPoint({shape.points[i], shape.points[i + 1], shape.points[i + 2]});
  return shape;
}

void Scene::Draw3DFace(Vek3DFaceGP& face) {
  // Limited before it is narrowed: 256 would wrap to 0 and the face would be left out.
  const auto opacity = static_cast<unsigned char>(std::min(GetOpacity(), kOpaque));
  if (!opacity) return;
  const PrimitiveShape& shape = GetShape(face, [&](PrimitiveShape& shape) {
    shape.points = face.GetMesh().vertices;
    shape.normals = face.GetMesh().normals;
    shape.corners = face.ListTriangles();
  });
  if (shape.corners.empty()) return;
  hasFaces_ = true;
  hasGlass_ |= opacity < kOpaque;
  outlineWidth_ = std::max(outlineWidth_, fixedWidth_);
  // Triangles are numbered through the whole body: faces of 2, 12 and 5 triangles begin at 0, 2
  // and 14. Faces without triangles were turned away above, so the beginnings strictly rise, as
  // the search in Look needs.
  int triangles = 0;
  if (!body_->faces.empty()) {
    const Face& last = body_->faces.back();
    triangles = last.firstTriangle + static_cast<int>(last.shape->corners.size()) / 3;
  }
  body_->faces.push_back({&shape, GetColorOfFace(), opacity, triangles});
  body_->box.AddBox(shape.box);
}

void Scene::Draw3DLine(Vek3DLineGP& line) {
  const bool drawsEdges = viewMode_ & (kEdges | kLinesOnly);
  // Without edges, lines count only in a scene that has no faces. Those read before the first face
  // stay in the list, but the tiles then pass over them.
  if (!drawsEdges && hasFaces_) return;
  const PrimitiveShape& shape = GetShape(line, [&](PrimitiveShape& shape) {
    const float* xyz = nullptr;
    int count = 0;
    line.GetPoints(xyz, count);
    shape.points = {xyz, 3 * std::size_t(count)};
  });
  // Counted in floats: a line needs two points.
  if (shape.points.size() <= 3) return;
  // The colour of a whole body goes over its edges too, which nobody would see then.
  const bool standsOut = viewMode_ & kEdges && !body_->faces.empty();
  body_->edges.push_back({&shape, standsOut ? Color() : GetColor(),
                          fixedWidth_ ? fixedWidth_ : std::max<int>(attributes_.GetThickness(), 1)});
  body_->box.AddBox(shape.box);
}

// ---- Materials ----

void Scene::EnterMaterial(const Vek3DBagRep& bag) {
  // Before the return below, so that a bag without a material can ask for images too.
  substance_.wantsImage |= (bag.GetViewMode() & kTextures) != 0;
  const VekGraphicMaterial* material = bag.GetGraphicMaterial();
  // A forced material from further outside stays in place of this one.
  if (!material || substance_.isForced) return;
  substance_.material = material;
  substance_.application = bag.GetMaterialApplication();
  substance_.surface = FindSurface(*material);
  substance_.isForced = bag.GetMaterialInheritance() != 0;
  const VekMaterialApplication* application = substance_.application;
  substance_.showsImage = surfaces_[substance_.surface].texture && application && application->width > 0 &&
                          application->height > 0 && (substance_.wantsImage || viewMode_ & kTextures);
  // toImage is read only where an image is shown, so it may stay as it was.
  if (!substance_.showsImage) return;
  // The matrix of the bag is not yet part of matrix_ here. The image is laid out in space for the
  // whole bag, so parts with matrices of their own share one image.
  const Vek4x4Matrix body = bag.GetMatrix() ? *bag.GetMatrix() * matrix_ : matrix_;
  VekMathVector axes[3];
  VekMathPoint origin;
  body.GetComponents(axes[0], axes[1], axes[2], origin);
  const VekMathTransformation inSpace({axes[0], axes[1], axes[2]}, origin - VekMathPoint());
  substance_.toImage = (inSpace * application->place).Inverse();
}

int Scene::FindSurface(const VekGraphicMaterial& material) {
  // The number is taken before the surface is added, so it is the index the surface will get.
  // Triangles point to textures through their surface: textures_ must not move its elements.
  const auto [known, isNew] = surfaceOf_.try_emplace(&material, static_cast<int>(surfaces_.size()));
  if (!isNew) return known->second;
  Surface surface{material.shine, material.sharpness, nullptr};
  if (material.image && material.image->GetWidth() > 0)
    surface.texture = &textures_.emplace_back(*material.image);
  surfaces_.push_back(surface);
  return known->second;
}

unsigned Scene::GetOpacity() const {
  unsigned opacity = attributes_.GetOpacity();
  if (substance_.material) substance_.material->looks.GetOpacity(opacity);
  return opacity;
}
// Edges call GetColor instead and so never take the colour of the material.
Color Scene::GetColorOfFace() const {
  unsigned red = 0, green = 0, blue = 0;
  if (!substance_.material || FAILED(substance_.material->looks.GetColor(red, green, blue)))
    return GetColor();
  return {float(red), float(green), float(blue)};
}

Color Scene::GetColor() const {
  unsigned red = 0, green = 0, blue = 0;
  attributes_.GetColor(red, green, blue);
  return {float(red), float(green), float(blue)};
}

// ---- Looking ----

VekDepthBuffer::Point Scene::Project(const Instance& instance, const float* point) const {
  return camera_.Project(instance.matrix * VekMathPoint(point[0], point[1], point[2]));
}
void Scene::Project(const Instance& instance, const PrimitiveShape& shape,
                    std::vector<VekDepthBuffer::Point>& points) const {
  // Point i comes from floats 3 * i onwards, which is why callers divide a corner by 3.
  points.resize(shape.points.size() / 3);
  for (std::size_t i = 0; i < points.size(); ++i) points[i] = Project(instance, &shape.points[3 * i]);
}

// Made from the corners of the box, so it may be larger than what the body fills.
VekMathBox2D Scene::FindExtent(const Instance& instance, const VekMathBox& box) const {
  VekMathBox2D extent;
  for (int i = 0; i < 8; ++i) {
    const VekDepthBuffer::Point corner = camera_.Project(instance.matrix * box.GetCorner(i));
    extent.AddPoint({corner.x, corner.y});
  }
  return extent;
}

void Scene::Turn(const Instance& instance, const float* normal, float* turned) const {
  // Brought back to length 1 after the matrix, which may scale; the light takes products of
  // normals as cosines.
  const VekMathVector seen =
      camera_.Turn(VekMathDirection(instance.matrix * VekMathVector(normal[0], normal[1], normal[2])));
  turned[0] = static_cast<float>(seen.GetX());
  turned[1] = static_cast<float>(seen.GetY());
  turned[2] = static_cast<float>(seen.GetZ());
}

static VekMathVector GetFlatNormal(const Vertex& a, const Vertex& b, const Vertex& c) {
  auto way = [&](const Vertex& to) {
    return VekMathVector(to.place.x - a.place.x, to.place.y - a.place.y, to.place.depth - a.place.depth);
  };
  // Its sign depends on the order of the corners; Fall turns it towards the eye.
  return VekMathDirection(way(b) ^ way(c));
}
std::optional<LaidPicture> Scene::LayPicture(const Triangle& triangle, const Instance& instance,
                                             const PrimitiveShape& shape, const int* corners,
                                             const Light& light) const {
  VekMathPoint inImage[3];
  VekTexturePlace places[3];
  for (int k = 0; k < 3; ++k) {
    const float* point = &shape.points[corners[k]];
    inImage[k] = instance.substance.toImage * (instance.matrix * VekMathPoint(point[0], point[1], point[2]));
  }
  VekLayImage(*instance.substance.application, inImage, places);
  const auto &a = triangle.corners[0].place, &b = triangle.corners[1].place, &c = triangle.corners[2].place;
  // Twice the signed area. With corners at (0, 0), (10, 0) and (0, 10) and u of 0, 1 and 0, it is
  // 100; u then grows by 0.1 a pixel along the row and by 0 along the column.
  const double area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
  auto change = [&](double bx, double cx) {
    return VekTexturePlace{((places[1].u - places[0].u) * cx - (places[2].u - places[0].u) * bx) / area,
                           ((places[1].v - places[0].v) * cx - (places[2].v - places[0].v) * bx) / area};
  };
  const VekTexturePlace alongRow = change(b.y - a.y, c.y - a.y), alongColumn = change(a.x - b.x, a.x - c.x);
  // An area of 0 gives infinities or NaN, and the sum of all four lets none of them through.
  if (!std::isfinite(alongRow.u + alongRow.v + alongColumn.u + alongColumn.v))
    return {};  // seen from the side
  return LaidPicture{places[0], alongRow, alongColumn,
                     triangle.surface->texture->ChooseSize(alongRow, alongColumn), light};
}

Triangle Scene::Look(const Instance& instance, int index) const {
  const std::vector<Face>& faces = instance.body->faces;
  // The last face that begins at or before the index. With beginnings 0, 2 and 14, index 5 is
  // triangle 3 of the second face, and its corners start at 9.
  const Face& face =
      *(std::upper_bound(faces.begin(), faces.end(), index,
                         [](int index, const Face& face) { return index < face.firstTriangle; }) -
        1);
  const PrimitiveShape& shape = *face.shape;
  const int* corners = &shape.corners[3 * (index - face.firstTriangle)];
  const Surface& surface = surfaces_[instance.substance.surface];
  const bool isLit = lighting_.DependsOnNormal();
  const bool hasNormals = isLit && shape.normals.size() == shape.points.size();
  Triangle triangle{{}, face.color, face.opacity, &surface, {}, !hasNormals};
  for (int k = 0; k < 3; ++k) {
    Vertex& vertex = triangle.corners[k];
    vertex.place = Project(instance, &shape.points[corners[k]]);
    if (hasNormals) Turn(instance, &shape.normals[corners[k]], vertex.normal);
  }
  const auto& [a, b, c] = triangle.corners;
  // Equal normals at all corners need no blending either, as on plane faces.
  triangle.isEven |=
      std::equal(a.normal, a.normal + 3, b.normal) && std::equal(a.normal, a.normal + 3, c.normal);
  Light light{};
  // An even triangle is lit once here and its colour is final. Otherwise the colour stays unlit,
  // and the tile finds the light for each pixel.
  if (triangle.isEven) {
    const bool isFlat = isLit && !hasNormals;
    light = lighting_.Fall(isFlat ? GetFlatNormal(a, b, c) : a.GetNormal(), surface);
    triangle.color = light.On(triangle.color);
  }
  // After the light, which the picture takes along: its tones replace the colour and must be lit
  // themselves. Where no picture can be laid, the colour remains.
  if (instance.substance.showsImage) triangle.picture = LayPicture(triangle, instance, shape, corners, light);
  return triangle;
}

}  // namespace vek::capture
