// What a capture draws: each body once, and every place where it stands. Inside this service only.
#pragma once

#include <deque>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>

#include "platform/images/depth_buffer.h"
#include "platform/visualisation/renders.h"
#include "platform/visualisation/texture.h"

namespace vek::capture {

enum ViewMode { kShaded = 0x1, kEdges = 0x2, kTextures = 0x8, kLinesOnly = 0x20, kHiddenEdges = 0x40 };

constexpr unsigned kOpaque = 255;

struct Color {
  float red = 0, green = 0, blue = 0;
};

// ---- Bodies, as they were made ----

// Of a face or an edge.
struct PrimitiveShape {
  std::span<const float> points, normals;  // three numbers each
  std::vector<int> corners;                // of triangles: where their points begin
  VekMathBox box;
  std::vector<float> coarsePoints;  // what `points` shows of a shape that was made coarser
};

struct Face {
  const PrimitiveShape* shape;
  Color color;
  unsigned char opacity;
  int firstTriangle;  // its number in the body
};
struct Edge {
  const PrimitiveShape* shape;
  Color color;
  int width;
};
struct Body {
  std::vector<Face> faces;
  std::vector<Edge> edges;
  VekMathBox box;
};

// What the groups above say of a body.
struct Substance {
  const VekGraphicMaterial* material = nullptr;
  const VekMaterialApplication* application = nullptr;
  VekMathTransformation toImage;  // from space
  int surface = 0;
  bool isForced = false, wantsImage = false, showsImage = false;
};

// A body at one of its places.
struct Instance {
  const Body* body;
  Vek4x4Matrix matrix;
  Substance substance;
  VekMathBox2D extent;  // in the picture
};

// ---- Triangles, as they are seen ----

// In pixels of the whole picture, the depth too.
struct Vertex {
  VekMathVector GetNormal() const { return {normal[0], normal[1], normal[2]}; }

  VekDepthBuffer::Point place;
  float normal[3];
};

// What a body is made of.
struct Surface {
  float shine = 1;
  int sharpness = 20;
  const VekTexture* texture = nullptr;
};

// What falls on a spot: as much of its own colour is seen, and this much is thrown back as by a mirror.
struct Light {
  Color share;
  float shine;
  Color On(const Color& own) const {
    return {own.red * share.red + shine, own.green * share.green + shine, own.blue * share.blue + shine};
  }
};

// The part of a texture that a triangle shows.
struct LaidPicture {
  VekTexturePlace origin, alongRow, alongColumn;  // at the first corner, and its change from pixel to pixel
  int size;                                       // of the texture
  Light light;                                    // on even triangles
};

struct Triangle {
  Vertex corners[3];
  Color color;
  unsigned char opacity;
  const Surface* surface;
  std::optional<LaidPicture> picture;  // else it shows its colour
  bool isEven;                         // as bright everywhere: this is its colour in the light
};

// ---- All of it ----

// Where the eye stands, and how large things are drawn.
struct Camera {
  VekMathVector right, up, back;  // back points to the eye
  VekMathVector center;
  double scale, middleX, middleY;

  Camera(const Vek3DViewer& viewer, int width, int height) {
    const Vek3DViewpoint& viewpoint = *viewer.GetMain3DViewpoint();
    back = viewpoint.GetSightDirection() * -1;
    right = VekMathDirection(viewpoint.GetUpDirection() ^ back);
    up = back ^ right;
    VekMathPoint c = viewer.GetFrame().GetCenter();
    center = c - VekMathPoint();
    scale = std::min(width, height) / (2 * 1.05 * std::max<double>(viewer.GetFrame().GetRadius(), 1e-6));
    middleX = width / 2.0;
    middleY = height / 2.0;
  }

  VekDepthBuffer::Point Project(const VekMathPoint& point) const {
    VekMathVector p = (point - VekMathPoint() - center) * scale;
    return {p * right + middleX, p * up + middleY, p * back};
  }
  VekMathVector Turn(const VekMathVector& v) const { return {v * right, v * up, v * back}; }
};

class Lighting {
 public:
  explicit Lighting(const Vek3DViewer& viewer)
      : lights_(viewer.GetLights()), ambient_(viewer.GetAmbientLight()) {}

  bool DependsOnNormal() const { return !lights_.empty(); }
  Light Fall(VekMathVector normal, const Surface& surface) const;

 private:
  const std::vector<Vek3DViewer::Light>& lights_;
  const float* ambient_;
};

// Reads what the viewer shows. Triangles are placed only where they are drawn: together they might fill the
// memory, and few of them are seen.
class Scene : public VekPlacedRender {
 public:
  // A rough one leaves out what is much smaller than a pixel.
  Scene(const Vek3DViewer& viewer, int width, int height, bool isRough);

  const std::vector<Instance>& GetInstances() const { return instances_; }
  bool HasFaces() const { return hasFaces_; }
  bool HasGlass() const { return hasGlass_; }            // faces through which others are seen
  int GetOutlineWidth() const { return outlineWidth_; }  // that of edges
  const Lighting& GetLighting() const { return lighting_; }

  VekMathBox2D FindExtent(const Instance& instance, const VekMathBox& box) const;
  // Where the points of a shape are seen.
  void Project(const Instance& instance, const PrimitiveShape& shape,
               std::vector<VekDepthBuffer::Point>& points) const;
  // A triangle of the body as it is seen and lit.
  Triangle Look(const Instance& instance, int triangle) const;

  void DrawRepresentation(VekRep& rep) override;
  void SetAttributeSet(const VekGraphicAttributeSet& attributes) override { attributes_ = attributes; }
  void Draw3DFace(Vek3DFaceGP& face) override;
  void Draw3DLine(Vek3DLineGP& line) override;

 private:
  // A representation looks the same wherever these are.
  struct Looks {
    const VekRep* rep;
    Forced forced;
    int fixedWidth;
    const VekGraphicMaterial* material;
    auto operator<=>(const Looks&) const = default;
  };

  void AddInstance(VekRep& rep);
  template <class Read>
  const PrimitiveShape& GetShape(const Vek3DBoundingGP& primitive, Read read);
  void EnterMaterial(const Vek3DBagRep& bag);
  int FindSurface(const VekGraphicMaterial& material);
  unsigned GetOpacity() const;
  Color GetColorOfFace() const;
  Color GetColor() const;

  VekDepthBuffer::Point Project(const Instance& instance, const float* point) const;
  void Turn(const Instance& instance, const float* normal, float* turned) const;
  std::optional<LaidPicture> LayPicture(const Triangle& triangle, const Instance& instance,
                                        const PrimitiveShape& shape, const int* corners,
                                        const Light& light) const;

  const Camera camera_;
  const Lighting lighting_;
  const int viewMode_;
  const double cell_;  // what lies in the same one of this size cannot be told apart; 0 in exact scenes

  std::unordered_map<const Vek3DBoundingGP*, PrimitiveShape> shapes_;
  std::map<Looks, Body> bodies_;
  std::vector<Instance> instances_;
  std::vector<Surface> surfaces_{{}};  // the first one is that of bodies without material
  std::map<const VekGraphicMaterial*, int> surfaceOf_;
  std::deque<VekTexture> textures_;
  bool hasFaces_ = false, hasGlass_ = false;
  int outlineWidth_ = 1;

  // Of what is read now.
  VekGraphicAttributeSet attributes_;
  int fixedWidth_ = 0;
  Substance substance_;
  Body* body_ = nullptr;
};

}  // namespace vek::capture
