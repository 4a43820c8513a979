// Representations: nodes of the scene graph that shows objects in the plane and in space.
//
// Nobody counts references on a node. It lives while a parent, or the visualisation that made it, holds it;
// `Destroy` drops it with every child that nobody else holds. Children count from 1 in their lists,
// primitives from 0.
#pragma once

#include <cstddef>

#include "platform/runtime/lists.h"
#include "platform/visualisation/primitives.h"

class VekModelIdentificator;
class VekRender;
enum class VekDrawnKind : unsigned char;
VEK_HANDLES(VekGraphicMaterial);
VEK_HANDLES(VekMaterialApplication);
VEK_HANDLES(VekPixelImage);
VEK_HANDLES(VekRep);
VEK_HANDLES(Vek2DRep);
VEK_HANDLES(Vek3DRep);

// Which attributes of a node are forced on its children.
enum VekInheritanceMode : unsigned {
  VekInheritShow = 0x1,
  VekInheritColor = 0x4,
  VekInheritThickness = 0x10,
  VekInheritLineType = 0x40,
  VekInheritOpacity = 0x1000,
};

// Base of all nodes. Make no handle that outlives `Destroy`.
class VekRep : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekRep)
 public:
  VekRep();
  VekRep(const VekRep&) = delete;
  VekRep& operator=(const VekRep&) = delete;
  ~VekRep() override;
  // Notes which nodes can be deleted: one on the stack is only emptied by Destroy.
  static void* operator new(std::size_t size);
  static void operator delete(void* memory);

  virtual void Destroy();
  // Takes all children out, and destroys those that nobody else holds.
  void DropChildren();
  // For the visualisation that made the node. Letting go destroys nothing.
  void Hold() { ++holders_; }
  void LetGo() { --holders_; }
  bool IsHeld() const { return holders_ > 0 || parents_.Size() > 0; }

  const VekListPtrVekRep& GetParents() const { return parents_; }
  // Empty for a leaf.
  const VekListPtrVekRep& GetChildren() const { return children_; }

  // Takes the node out of all its groups.
  void LeaveParents();
  // Puts another node into its place in all its groups.
  void ReplaceBy(VekRep& other);

  // The model object that the node stands for.
  void SetNewId(const VekModelIdentificator& id);
  VekBaseUnknown_var GetModelObject() const { return object_.Get(); }
  // What the node shows on a drawing, when its model object does not tell.
  void SetDrawnKind(VekDrawnKind kind) { drawnKind_ = kind; }
  VekDrawnKind GetDrawnKind() const { return drawnKind_; }

  VekGraphicAttributeSet GetGraphicAttributeSet() const { return attributes_; }
  void SetGraphicAttributeSet(const VekGraphicAttributeSet& attributes) { attributes_ = attributes; }
  void SetColorRGBA(unsigned red, unsigned green, unsigned blue, unsigned opacity) {
    attributes_.SetColor(red, green, blue, opacity);
  }
  void SetColor(int index);  // of the fixed palette
  void SetLineType(int type) { attributes_.SetLineType(type); }
  void SetThickness(int thickness) { attributes_.SetThickness(thickness); }
  // Adds its bits; 0 clears them all.
  void SetInheritanceMode(unsigned mode) { inheritance_ = mode ? inheritance_ | mode : 0; }
  unsigned GetInheritanceMode() const { return inheritance_; }

  // 1 hides, and 0 shows.
  void SetShowMode(int hidden, int = 0) { attributes_.SetHidden(hidden); }
  bool IsHidden() const { return attributes_.IsHidden(); }
  // 1 keeps it from being picked.
  void SetPickMode(int unpickable) { unpickable_ = unpickable; }
  int GetPickMode() const { return unpickable_; }
  bool IsSwitchedOff() const { return switchedOff_; }
  void SetSwitchedOff(bool off) { switchedOff_ = off; }

  virtual bool IsA3DRep() const { return false; }
  // Without an extent.
  virtual bool IsInvalid() const { return false; }
  // Extents follow their content, so there is nothing to renew.
  void ComputeBoundingElement(int = 1) {}

  // Where every drawing and measurement starts.
  virtual void Draw(VekRender& render, int mode);
  // The content: primitives, or children.
  virtual void DrawShading(VekRender& render, int mode);

 protected:
  void Attach(VekRep& child);
  void Detach(VekRep& child);
  void DetachAll();

 private:
  VekListPtrVekRep parents_, children_;
  VekBaseUnknown_WR object_;
  VekGraphicAttributeSet attributes_;
  unsigned inheritance_ = 0;
  int holders_ = 0, unpickable_ = 0;
  bool onHeap_, switchedOff_ = false, dying_ = false;
  VekDrawnKind drawnKind_{};
};

// Nodes from the root to a leaf; positions count from 0.
class VekRepPath {
 public:
  virtual ~VekRepPath() = default;
  void AddRep(VekRep* rep) {
    if (rep) reps_.push_back(rep);
  }
  int GetSize() const { return static_cast<int>(reps_.size()); }
  VekRep* GetRep(int position) const {
    return position >= 0 && position < GetSize() ? reps_[position] : nullptr;
  }
  void Reset() { reps_.clear(); }

 private:
  std::vector<VekRep*> reps_;
};
using VekListPtrVekRepPath = VekListPtr<VekRepPath>;

// What a pick hands to DecodeGraphic. It stands on one of its nodes, at first on the root.
class VekPickPath : public VekRepPath {
 public:
  VekRep* GoToNextRep() { return GetRep(++position_); }
  VekRep* GoToLeafRep() { return GetRep(position_ = GetSize() - 1); }
  VekRep* GetRepAboveLeaf() const { return GetRep(GetSize() - 2); }
  // Primitives of the leaf that were hit.
  void AddSubElement(int primitive) { subElements_.Append(primitive); }
  int GetSubElement() const { return subElements_.Size() ? subElements_[1] : -1; }
  VekRawCollint* GetSubElements() { return &subElements_; }

 private:
  int position_ = 0;
  VekRawCollint subElements_;
};

// ---- In the plane ----

class Vek2DRep : public VekRep {
  VEK_COMPONENT(Vek2DRep, VekRep)
 public:
  // As it was set, else that of the content.
  Vek2DBoundingBox GetBoundingElement() const { return hasBox_ ? box_ : ComputeBox(); }
  void SetBoundingElement(const Vek2DBoundingBox& box) {
    box_ = box;
    hasBox_ = true;
  }

 protected:
  virtual Vek2DBoundingBox ComputeBox() const { return {}; }

 private:
  Vek2DBoundingBox box_;
  bool hasBox_ = false;
};

// A group, which may have a placement.
class Vek2DBagRep : public Vek2DRep {
  VEK_COMPONENT(Vek2DBagRep, Vek2DRep)
 public:
  static Vek2DBagRep* CreateRep() { return new Vek2DBagRep; }
  // A child may lie in several groups.
  void AddChild(VekRep* child) {
    if (child) Attach(*child);
  }
  // Without destroying anything.
  void RemoveChild(VekRep* child) {
    if (child) Detach(*child);
  }
  void Empty() { DetachAll(); }
  void SetMatrix(const Vek3x3Matrix& matrix) {
    matrix_ = matrix;
    hasMatrix_ = true;
  }
  // Null until one was set.
  Vek3x3Matrix* GetMatrix() { return hasMatrix_ ? &matrix_ : nullptr; }
  void ResetMatrix() { hasMatrix_ = false; }
  void DrawShading(VekRender& render, int mode) override;

 protected:
  Vek2DBoundingBox ComputeBox() const override;

 private:
  Vek3x3Matrix matrix_;
  bool hasMatrix_ = false;
};

// Primitives in order, each with attributes of its own.
class Vek2DCustomRep : public Vek2DRep {
  VEK_COMPONENT(Vek2DCustomRep, Vek2DRep)
 public:
  static Vek2DCustomRep* CreateRep() { return new Vek2DCustomRep; }
  // Counts the primitive: a new one needs no other holder.
  void AddGP(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes);
  VekGraphicPrimitive* GetGP(int index) const;  // null outside
  int GetSize() const { return static_cast<int>(entries_.size()); }
  // An unknown primitive leaves the attributes as they are.
  void GetAttribut(int index, VekGraphicAttributeSet& attributes) const;
  void GetAttribut(const VekGraphicPrimitive* primitive, VekGraphicAttributeSet& attributes) const;
  // Later ones move down. The answer holds the primitive, which dies with it unless somebody else holds it
  // too.
  VekGraphicPrimitive_var RemoveGP(VekGraphicPrimitive* primitive);
  void RemoveAllGP();
  // Puts `primitive` in the place of `old`, which may be the same. The answer holds the old one; it is empty,
  // and nothing changes, when the old one is not here.
  VekGraphicPrimitive_var ModifyGP(VekGraphicPrimitive* old, VekGraphicPrimitive* primitive,
                                   const VekGraphicAttributeSet& attributes);
  // Where the primitive lies now; -1 when it is not here.
  int Find(const VekGraphicPrimitive* primitive) const;
  void DrawShading(VekRender& render, int mode) override;
  // Called once before the primitives are drawn.
  void OkToDraw(VekRender&) {}

 protected:
  // Which of the primitives, by their own attributes.
  struct Drawn {
    bool shown, hidden;
  };
  void DrawPrimitives(VekRender& render, Drawn drawn);
  Vek2DBoundingBox ComputeBox() const override;

  // Told after each of them.
  enum class Change { kAdded, kReplaced, kRemoved, kEmptied };
  virtual void OnChange(Change, int /*index*/) {}

 private:
  struct Entry {
    VekGraphicPrimitive_var primitive;
    VekGraphicAttributeSet attributes;
  };
  std::vector<Entry> entries_;
  mutable int lastFound_ = 0;
};

// A leaf of one primitive, drawn with the attributes of the node.
class Vek2DPrimitiveRep : public Vek2DRep {
  VEK_COMPONENT(Vek2DPrimitiveRep, Vek2DRep)
 public:
  explicit Vek2DPrimitiveRep(VekGraphicPrimitive* primitive) : primitive_(primitive) {}
  VekGraphicPrimitive* GetGP() const { return primitive_; }
  void DrawShading(VekRender& render, int mode) override;

 protected:
  Vek2DBoundingBox ComputeBox() const override {
    return primitive_ ? primitive_->GetBox() : Vek2DBoundingBox();
  }

 private:
  VekGraphicPrimitive_var primitive_;
};

class Vek2DLineRep : public Vek2DPrimitiveRep {
  VEK_COMPONENT(Vek2DLineRep, Vek2DPrimitiveRep)
 public:
  using Vek2DPrimitiveRep::Vek2DPrimitiveRep;
  static Vek2DLineRep* CreateRep(const float start[2], const float end[2]);
  static Vek2DLineRep* CreateRep(const float* xy, int count, int = 1, int = 1, int tessellation = 0);
  // Through the arcs of a smooth curve.
  static Vek2DLineRep* CreateRep(Vek2DCurveGP* curve) { return new Vek2DLineRep(curve); }
  void SetSmooth() {}  // without effect: the attributes tell how the line looks
};

class Vek2DPointRep : public Vek2DPrimitiveRep {
  VEK_COMPONENT(Vek2DPointRep, Vek2DPrimitiveRep)
 public:
  using Vek2DPrimitiveRep::Vek2DPrimitiveRep;
  static Vek2DPointRep* CreateRep(double x, double y, VekSymbolType symbol = 1);
};

// A closed outline.
class Vek2DPolygonRep : public Vek2DPrimitiveRep {
  VEK_COMPONENT(Vek2DPolygonRep, Vek2DPrimitiveRep)
 public:
  using Vek2DPrimitiveRep::Vek2DPrimitiveRep;
  static Vek2DPolygonRep* CreateRep(const float* xy, int count, int flag = 0);
};

class Vek2DArcCircleRep : public Vek2DPrimitiveRep {
  VEK_COMPONENT(Vek2DArcCircleRep, Vek2DPrimitiveRep)
 public:
  using Vek2DPrimitiveRep::Vek2DPrimitiveRep;
  static Vek2DArcCircleRep* CreateRep(const float center[2], float radius, float start, float end, int = 0,
                                      int = 0);
};

class Vek2DTextRep : public Vek2DPrimitiveRep {
  VEK_COMPONENT(Vek2DTextRep, Vek2DPrimitiveRep)
 public:
  using Vek2DPrimitiveRep::Vek2DPrimitiveRep;
  static Vek2DTextRep* CreateRep(Vek2DTextGP* text) { return new Vek2DTextRep(text); }
};

// Heads of arrows. Other types are drawn as a filled one.
enum VekArrowSymbol { VekSimpleArrow = 14, VekClosedArrow = 15, VekBlankedArrow = 16, VekFilledArrow = 17 };

// An arrowhead alone.
class Vek2DArrowSymbolRep : public Vek2DCustomRep {
  VEK_COMPONENT(Vek2DArrowSymbolRep, Vek2DCustomRep)
 public:
  // The tip is at the position, and the head points along the direction. The angle is that between its sides,
  // in degrees.
  static Vek2DArrowSymbolRep* CreateRep(const float position[2], const float direction[2], float length,
                                        float angle, int type, int = 1);
};

// A polygon with holes, filled with an image or the node's colour.
class Vek2DPerforatedPolygonRep : public Vek2DPrimitiveRep {
  VEK_COMPONENT(Vek2DPerforatedPolygonRep, Vek2DPrimitiveRep)
 public:
  // Points of all loops one after another; dimension 2.
  static Vek2DPerforatedPolygonRep* CreateRep(const float* xy, const int* pointsOfLoop, int loops,
                                              int dimension = 2);
  void SetGraphicMaterial(VekPixelImage* image);
  VekPixelImage* GetGraphicMaterial() const { return image_; }
  explicit Vek2DPerforatedPolygonRep(VekGraphicPrimitive* area);
  ~Vek2DPerforatedPolygonRep() override;
  void DrawShading(VekRender& render, int mode) override;

 private:
  VekPixelImage_var image_;
};

// A picture, one unit a pixel: the matrix of the group above gives it its size.
class Vek2DImagePixelRep : public Vek2DRep {
  VEK_COMPONENT(Vek2DImagePixelRep, Vek2DRep)
 public:
  static Vek2DImagePixelRep* CreateRep(VekPixelImage* image, const float position[2], int = 2, int = 0,
                                       int = 0, int = 0);
  ~Vek2DImagePixelRep() override;
  VekPixelImage* GetImage() const { return image_; }
  void GetPosition(float position[2]) const { std::copy_n(position_, 2, position); }
  void DrawShading(VekRender& render, int mode) override;

 protected:
  Vek2DBoundingBox ComputeBox() const override;

 private:
  Vek2DImagePixelRep(VekPixelImage* image, const float position[2]);
  VekPixelImage_var image_;
  float position_[2];
};
// An image that fills a rectangle.
Vek2DBagRep* VekShowImage(VekPixelImage* image, double x, double y, double width, double height);

// How a leader and its arrow look. Only symbol type, angle, length and mode change what is drawn.
struct VekDrwLeaderAndArrowVisuData {
  unsigned char flag1 = 1;
  int symbolType = VekFilledArrow;
  float symbolAngle = 0, symbolLength = 0;  // degrees; millimetres
  int values1[2] = {0, 0};
  unsigned char flag2 = 0;
  int values2[5] = {0, 12, 11, 3, 0};
  float width = 3.0f;
  int value3 = 0;
  VekMathDirection2D direction;
  unsigned char flag3 = 0;
  double value4 = 0;
  unsigned char flag4 = 0;
  int value5 = 0;
  unsigned char flag5 = 0;
  double values6[3] = {0, 0, 2.0};
  int mode = 0;  // 0, or 5: the line ends at the back of the head
  int value7 = 0;
  unsigned char zeros[16] = {};
  int value8 = 0;
  float values9[3] = {1, 1, 1};
  unsigned char flag6 = 0;
  VekMathPlane plane;
  int value10 = 0;
  float values11[2] = {0, 1};
};

// A line with an arrowhead at its first point.
class VekDrwLeaderRep : public Vek2DCustomRep {
  VEK_COMPONENT(VekDrwLeaderRep, Vek2DCustomRep)
 public:
  static VekDrwLeaderRep* CreateRep(const float* xy, int count, void*, int,
                                    const VekDrwLeaderAndArrowVisuData& data, void*);
  // Colour, line type, width and show state, as far as they are set.
  void ApplyVisProperties(const VekVisPropertiesValues& values);
};

// ---- In space ----

class Vek3DRep : public VekRep {
  VEK_COMPONENT(Vek3DRep, VekRep)
 public:
  bool IsA3DRep() const override { return true; }
  bool IsInvalid() const override { return !GetBoundingElement().IsValid(); }
  Vek3DBoundingSphere GetBoundingElement() const;
  virtual VekMathBox GetBox() const { return {}; }
  // 1 plain, 9 with the images of materials, 3 for debugging.
  void SetViewMode(int mode, int = 1, int = 0) { viewMode_ = mode; }
  int GetViewMode() const { return viewMode_; }
  void SetTransparentMode(int mode) { transparent_ = mode; }
  int GetTransparentMode() const { return transparent_; }
  // Width of lines in pixels.
  void SetFixedThickness(int thickness) { fixedThickness_ = thickness; }
  int GetFixedThickness() const { return fixedThickness_; }
  void SetPolyhedralOptions(unsigned, int) {}  // without effect: there is one way to cut meshes

 private:
  int viewMode_ = 1, transparent_ = 0, fixedThickness_ = 0;
};

class Vek3DBagRep : public Vek3DRep {
  VEK_COMPONENT(Vek3DBagRep, Vek3DRep)
 public:
  Vek3DBagRep();
  ~Vek3DBagRep() override;
  static Vek3DBagRep* CreateRep() { return new Vek3DBagRep; }
  void AddChild(VekRep& child) { Attach(child); }
  // Without destroying anything.
  void RemoveChild(VekRep& child) { Detach(child); }
  void Empty() { DetachAll(); }
  void SetMatrix(const Vek4x4Matrix& matrix) {
    matrix_ = matrix;
    hasMatrix_ = true;
  }
  // Null until one was set.
  const Vek4x4Matrix* GetMatrix() const { return hasMatrix_ ? &matrix_ : nullptr; }
  VekMathBox GetBox() const override;
  void DrawShading(VekRender& render, int mode) override;

  // What its children are made of, unless they have a material of their own. The last application counts.
  void AddMaterialApplication(VekMaterialApplication* application);
  void SetGraphicMaterial(VekGraphicMaterial* material);
  VekMaterialApplication* GetMaterialApplication() const { return application_; }
  VekGraphicMaterial* GetGraphicMaterial() const { return material_; }
  // 1 forces it on them.
  void SetMaterialInheritance(int inheritance) { materialInheritance_ = inheritance; }
  int GetMaterialInheritance() const { return materialInheritance_; }

 private:
  Vek4x4Matrix matrix_;
  bool hasMatrix_ = false;
  VekMaterialApplication_var application_;
  VekGraphicMaterial_var material_;
  int materialInheritance_ = 0;
};

// Selection does not look into it.
class Vek3DFinalBagRep : public Vek3DBagRep {
  VEK_COMPONENT(Vek3DFinalBagRep, Vek3DBagRep)
};

// A leaf of 3D primitives; positions count from 0.
class Vek3DLeafRep : public Vek3DRep {
  VEK_COMPONENT(Vek3DLeafRep, Vek3DRep)
 public:
  // Counts the primitive. A slot may be null.
  void AddGP(Vek3DBoundingGP* primitive, const VekGraphicAttributeSet& attributes);
  int GetSize() const { return static_cast<int>(entries_.size()); }
  Vek3DBoundingGP* GetGP(int index) const {
    return index >= 0 && index < GetSize() ? entries_[index].primitive.Get() : nullptr;
  }
  void GetAttribut(int index, VekGraphicAttributeSet& attributes) const {
    if (index >= 0 && index < GetSize()) attributes = entries_[index].attributes;
  }
  VekMathBox GetBox() const override { return box_; }
  void DrawShading(VekRender& render, int mode) override;

 private:
  struct Entry {
    Vek3DBoundingGP_var primitive;
    VekGraphicAttributeSet attributes;
  };
  std::vector<Entry> entries_;
  VekMathBox box_;
};

class Vek3DCustomRep : public Vek3DLeafRep {
  VEK_COMPONENT(Vek3DCustomRep, Vek3DLeafRep)
 public:
  static Vek3DCustomRep* CreateRep() { return new Vek3DCustomRep; }
};

// A body or a face.
class VekSurfacicRep : public Vek3DLeafRep {
  VEK_COMPONENT(VekSurfacicRep, Vek3DLeafRep)
 public:
  static VekSurfacicRep* CreateRep() { return new VekSurfacicRep; }
};

class Vek3DPointRep : public Vek3DLeafRep {
  VEK_COMPONENT(Vek3DPointRep, Vek3DLeafRep)
 public:
  static Vek3DPointRep* CreateRep(const VekMathPointf& point, VekSymbolType symbol = 1);
};

// A light; it has no extent and draws nothing. Colours are those of ambient, diffuse and specular light.
class Vek3DLightSourceRep : public Vek3DRep {
  VEK_COMPONENT(Vek3DLightSourceRep, Vek3DRep)
 public:
  static Vek3DLightSourceRep* CreateRep(int, int, const VekMathPointf& origin,
                                        const VekMathDirection& direction, float angle = 180);
  void SetColorParameters(float ambient, float diffuse, float specular) {
    ambient_ = ambient;
    diffuse_ = diffuse;
    specular_ = specular;
  }
  const VekMathDirection& GetDirection() const { return direction_; }
  float GetAmbient() const { return ambient_; }
  float GetDiffuse() const { return diffuse_; }
  float GetSpecular() const { return specular_; }

 private:
  VekMathDirection direction_;
  float ambient_ = 0.2f, diffuse_ = 0.8f, specular_ = 0;
};

// ---- Filters: kept with the group that they restrict, for viewers that can apply them ----

class VekVisFilter : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekVisFilter)
};
VEK_HANDLES(VekVisFilter);

// Half spaces: a point and a normal for each plane.
class VekVisClippingFilter : public VekVisFilter {
  VEK_COMPONENT(VekVisClippingFilter, VekVisFilter)
 public:
  static VekVisClippingFilter* Create(int planes, const float* points, const float* normals,
                                      const int* = nullptr, const int* = nullptr, int mode = 124);
  int GetNbPlanes() const { return static_cast<int>(points_.size()) / 3; }
  const float* GetPoint(int plane) const { return &points_[3 * plane]; }
  const float* GetNormal(int plane) const { return &normals_[3 * plane]; }

 private:
  std::vector<float> points_, normals_;
};

// The prism over a polygon, which lies in the plane of the origin and the two directions.
class VekVisPolygonalScissorFilter : public VekVisFilter {
  VEK_COMPONENT(VekVisPolygonalScissorFilter, VekVisFilter)
 public:
  static VekVisPolygonalScissorFilter* Create(int count, const float* xy, const float origin[3],
                                              const float first[3], const float second[3],
                                              const VekGraphicAttributeSet& attributes);
  const std::vector<float>& GetPolygon() const { return xy_; }

 private:
  std::vector<float> xy_;
  float frame_[9];
};

class Vek3DFilterBagRep : public Vek3DBagRep {
  VEK_COMPONENT(Vek3DFilterBagRep, Vek3DBagRep)
 public:
  static Vek3DFilterBagRep* CreateRep() { return new Vek3DFilterBagRep; }
  void AddFilter(VekVisFilter* filter) {
    if (filter) filters_.emplace_back(filter);
  }
  void EmptyFilters() { filters_.clear(); }
  int GetNbFilters() const { return static_cast<int>(filters_.size()); }
  VekVisFilter_var GetFilter(int filter) const { return filters_[filter]; }  // from 0

 private:
  std::vector<VekVisFilter_var> filters_;
};
using VekListPtrVek3DFilterBagRep = VekListPtr<Vek3DFilterBagRep>;

// ---- Walks, and storage ----

// Parents first, the start included.
class Vek3DRepHierarchyIterator {
 public:
  explicit Vek3DRepHierarchyIterator(VekRep* start);
  VekRep* Next();  // null at the end
  // What places the present node in the frame of the start; null when nothing does. The node's own matrix is
  // part of it. Valid until the next step.
  const Vek4x4Matrix* GetMatrix() const { return current_.placed ? &current_.matrix : nullptr; }

 private:
  struct Entry {
    VekRep* rep = nullptr;
    Vek4x4Matrix matrix;
    bool placed = false;
  };
  std::vector<Entry> pending_;
  Entry current_;
};

// Writes a tree into a new buffer, which the caller frees with `free`. Kinds of nodes and primitives, their
// tags, attributes and placements are kept; pictures are not. The setting changes nothing.
HRESULT VekWriteSceneGraph(VekRep* rep, int setting, char*& buffer, int& length);
// A new tree, or null when the bytes are damaged.
VekRep* VekReadSceneGraph(const char* buffer, int length);

// The graphic file format: the same bytes, in a file or a buffer.
class VekHptSetting {
 public:
  VekHptSetting(int setting = 7) : setting_(setting) {}
  void SetLineic(int lineic) { lineic_ = lineic; }
  int GetLineic() const { return lineic_; }
  int GetSetting() const { return setting_; }

 private:
  int setting_, lineic_ = 1;
};
HRESULT VekWriteHpt(VekRep* rep, const VekUnicodeString& path, const VekHptSetting& setting,
                    void* colorMap = nullptr, int option = 0, int access = 32);
HRESULT VekWriteHpt(VekRep* rep, char*& buffer, int& length, const VekHptSetting& setting,
                    void* colorMap = nullptr, int option = 0, int access = 32);
VekRep* VekReadHpt(const VekUnicodeString& path);
VekRep* VekReadHpt(const char* buffer, int length);

// Older stream form of 2D representations, asked for by their class name; nothing answers it.
class VekProtocolDmuStream : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekProtocolDmuStream)
  virtual HRESULT Read(const char* buffer, int length, int version, int option, VekRep* into) = 0;
};
VEK_HANDLES(VekProtocolDmuStream);

// A scope without effect: every scene graph is compatible.
class VekVisSceneGraphCompatibilitySection {
 public:
  explicit VekVisSceneGraphCompatibilitySection(int) {}
  ~VekVisSceneGraphCompatibilitySection() {}
};
