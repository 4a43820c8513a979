// Renders, which representations draw themselves into; viewpoints and the offscreen viewer.
#pragma once

#include "platform/visualisation/representations.h"

class VekDlgDialog;
class VekPathElement;
VEK_HANDLES(VekSupport);

// ---- Drawing ----

// The size of a drawing surface that nobody sees.
class VekSupport : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekSupport)
 public:
  VekSupport(int width, int height) : width_(width), height_(height) {}
  void Resize(int width, int height) {
    width_ = width;
    height_ = height;
  }
  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  void SetViewMode(int, int) {}

  float factor = 1.0f;  // captures set it to 1; it changes nothing

 private:
  int width_, height_;
};

// Visits a tree of representations: `rep->Draw(render, 1)`.
//
// A group hands each child to DrawRepresentation. When it has a matrix, its children go to the render that
// PushMatrix answers, which PopMatrix takes back. Attributes that a group forces on its children are settled
// before SetAttributeSet is called.
class VekRender : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekRender)
 public:
  explicit VekRender(int mode = 1) : mode_(mode) {}

  // 0 draws what is hidden too, other values only what is shown.
  int GetMode() const { return mode_; }

  virtual VekRender* PushMatrix() { return this; }
  virtual void PopMatrix(VekRender* pushed) {}
  virtual void PushReference() {}
  virtual void PopReference() {}
  virtual void DrawRepresentation(VekRep& rep) { rep.Draw(*this, 1); }
  virtual bool IsRepToBeDrawn(VekRep& rep, int mode) { return true; }
  virtual void EndRep(VekRep& rep) {}
  // Before each primitive of a representation that has several.
  virtual bool AcceptPrimitive(int index) { return true; }
  virtual void SetAttributeSet(const VekGraphicAttributeSet& attributes) {}

  virtual void DrawPrimitive(VekGraphicPrimitive& primitive) {}
  virtual void DrawImage(Vek2DImagePixelRep& image) {}
  // The area of a primitive filled with an image.
  virtual void DrawImageArea(Vek2DAreaGP& area, VekPixelImage& image) { DrawPrimitive(area); }
  virtual void Draw3DFace(Vek3DFaceGP& face) {}
  virtual void Draw3DLine(Vek3DLineGP& line) {}
  virtual void Draw3DMarker(Vek3DMarkerGP& marker) {}
  virtual void DrawVekViz3DLine(VekViz3DLine& line) { Draw3DLine(line); }
  virtual void DrawVekViz3DMarker(VekViz3DMarker& marker) { Draw3DMarker(marker); }

  // The group whose children are drawn, whose matrix PushMatrix reads; null outside any, or in the other
  // dimension.
  Vek3DBagRep* GetCurrentBag() const { return bag3D_; }
  Vek2DBagRep* GetCurrent2DBag() const { return bag2D_; }

  // For representations that draw themselves.
  void DrawChildren(Vek2DBagRep& bag) { DrawChildren(bag, nullptr, &bag, bag.GetMatrix()); }
  void DrawChildren(Vek3DBagRep& bag) { DrawChildren(bag, &bag, nullptr, bag.GetMatrix()); }
  void UseAttributes(const VekGraphicAttributeSet& attributes) { SetAttributeSet(Settle(attributes)); }

 protected:
  // What the groups above force on all that is drawn now.
  struct Forced {
    unsigned mode = 0;  // inheritance bits
    VekGraphicAttributeSet attributes;
    auto operator<=>(const Forced&) const = default;
  };
  const Forced& GetForced() const { return forced_; }

 private:
  void DrawChildren(VekRep& bag, Vek3DBagRep* bag3D, Vek2DBagRep* bag2D, const void* matrix);
  VekGraphicAttributeSet Settle(VekGraphicAttributeSet attributes) const;

  int mode_;
  Vek3DBagRep* bag3D_ = nullptr;
  Vek2DBagRep* bag2D_ = nullptr;
  Forced forced_;
};

// Knows at any time where 3D objects are drawn.
class VekPlacedRender : public VekRender {
 public:
  VekRender* PushMatrix() override {
    outer_.push_back(matrix_);
    matrix_ = *GetCurrentBag()->GetMatrix() * matrix_;
    return this;
  }
  void PopMatrix(VekRender*) override {
    matrix_ = outer_.back();
    outer_.pop_back();
  }

 protected:
  Vek4x4Matrix matrix_;

 private:
  std::vector<Vek4x4Matrix> outer_;
};

// Renders that look for what was picked; the second one looks inside a polygon.
class VekPickingInsideRender : public VekRender {
  VEK_COMPONENT(VekPickingInsideRender, VekRender)
};
class VekPickingInsidePolygonRender : public VekPickingInsideRender {
  VEK_COMPONENT(VekPickingInsidePolygonRender, VekPickingInsideRender)
};

// Measures the box in space of what is drawn into it.
class Vek3DBoundingBoxRender : public VekRender {
  VEK_COMPONENT(Vek3DBoundingBoxRender, VekRender)
 public:
  Vek3DBoundingBoxRender(VekSupport* support, const Vek4x4Matrix& matrix);

  // Fails when nothing was drawn.
  HRESULT GetBox(float low[3], float high[3]) const;
  // As exact as it was measured, and empty when nothing was drawn.
  VekMathBox GetBox() const;
  void Reset() { empty_ = true; }
  void DisableLineicElements() { lineicElements_ = false; }
  void EnableLineicElements() { lineicElements_ = true; }
  void DisableMarkerElements() { markerElements_ = false; }
  void EnableMarkerElements() { markerElements_ = true; }

  VekRender* PushMatrix() override;
  void PopMatrix(VekRender* pushed) override;
  void Draw3DFace(Vek3DFaceGP& face) override;
  void Draw3DLine(Vek3DLineGP& line) override;
  void Draw3DMarker(Vek3DMarkerGP& marker) override;
  void DrawPrimitive(VekGraphicPrimitive& primitive) override;

 protected:
  // Every vertex goes to the first one while the box is empty, then to the second; both apply the matrix.
  virtual void InitializeExtremities(const float point[3]);
  virtual void EvaluateAsNewExtremityPoint(const float point[3]);
  void EvaluatePoint(const float point[3]);
  virtual void EvaluateBoundsFor2D(const float* xy, int count);
  virtual bool Asks2DBounds() const { return false; }
  virtual bool IsInAlternativeMode() const { return false; }

  Vek4x4Matrix matrix_;  // places what is drawn now
  double low_[3] = {}, high_[3] = {};
  bool empty_ = true, lineicElements_ = true, markerElements_ = true;

 private:
  VekSupport_var support_;
};

// Largest surface that can be drawn on.
void GetMaxViewportSize(int* width, int* height);
void GetMaxPBufferSize(int* width, int* height);

// Whether wires take part in the representations of bodies, for the whole process.
int VekGetLineicHptMode();
void VekSetLineicHptMode(int mode);

// ---- Looking ----

// Holds what is attached to it.
class VekViewpoint : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekViewpoint)
 public:
  void AddRep(VekRep* rep) {
    if (rep && !reps_.Locate(rep)) reps_.Append(rep);
  }
  void RemoveRep(VekRep* rep) { reps_.RemoveValue(rep); }
  const VekListPtrVekRep& GetReps() const { return reps_; }

 private:
  VekListPtrVekRep reps_;
};
VEK_HANDLES(VekViewpoint);

class Vek2DViewpoint : public VekViewpoint {
  VEK_COMPONENT(Vek2DViewpoint, VekViewpoint)
};
VEK_HANDLES(Vek2DViewpoint);

class Vek3DViewpoint : public VekViewpoint {
  VEK_COMPONENT(Vek3DViewpoint, VekViewpoint)
 public:
  void Set(const VekMathPoint& origin, const VekMathDirection& sight, const VekMathDirection& up) {
    origin_ = origin;
    sight_ = sight;
    up_ = up;
  }
  void SetOrigin(const VekMathPoint& origin) { origin_ = origin; }
  void SetSightDirection(const VekMathDirection& sight) { sight_ = sight; }
  void SetUpDirection(const VekMathDirection& up) { up_ = up; }
  void SetFocus(float distance) { focus_ = distance; }
  // Without effect: all projections are parallel, and changes hold from the next picture on.
  void SetParallelProjection() {}
  void SetProjectionType(int) {}
  void BeginModification() {}
  void EndModification(int) {}

  const VekMathPoint& GetOrigin() const { return origin_; }
  const VekMathDirection& GetSightDirection() const { return sight_; }
  const VekMathDirection& GetUpDirection() const { return up_; }
  float GetFocus() const { return focus_; }
  float GetAngle() const { return 30; }  // of view, in degrees

 private:
  VekMathPoint origin_;
  VekMathDirection sight_{0, 0, -1}, up_{0, 1, 0};
  float focus_ = 1;
};
VEK_HANDLES(Vek3DViewpoint);

class VekVisManager {
 public:
  // Lives until the process ends.
  static VekVisManager* GetVisManager();

  // Objects make their representations when they are asked for them: nothing to do here.
  HRESULT AttachTo(VekPathElement& path, VekViewpoint& viewpoint, const VekListVal<IID>& interfaces) {
    return S_OK;
  }
  HRESULT DetachFrom(VekPathElement& path, VekViewpoint& viewpoint) { return S_OK; }
  // The representations of the objects along the path, those that have none left out.
  HRESULT GenerateRepPath(VekPathElement& path, VekViewpoint& viewpoint, VekRepPath& reps);
  // Through the object's own visualisation; null when it shows nothing.
  VekRep* BuildRep(const VekModelIdentificator& id);
  // Lets the object of the next representation of the pick go on with it.
  HRESULT DecodeNextGraphicElement(VekPickPath& pick, VekPathElement& path);
};

// Tells which children of the groups in a viewpoint can be seen: here, all of them.
class VekComputeHardOcclusion {
 public:
  // The new paths are the caller's: root, group, its group, child.
  VekComputeHardOcclusion(Vek3DViewpoint& viewpoint, VekListPtrVekRepPath& visible)
      : viewpoint_(&viewpoint), visible_(visible) {}
  void SetSize(int, int) {}
  void Compute();

 private:
  Vek3DViewpoint_var viewpoint_;
  VekListPtrVekRepPath& visible_;
};

// ---- The offscreen viewer ----

// A kind of texture that a viewer might have; none has.
class VekNeonMap : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekNeonMap)
};

// Shows representations in space to a capture: shaded faces, visible edges, hidden ones dashed.
class Vek3DViewer : public virtual VekBaseUnknown {
  VEK_COMPONENT(Vek3DViewer)
 public:
  Vek3DViewer(VekDlgDialog* parent, const VekUnicodeString& name, int style, int width, int height, int = 0);

  void SetBackgroundColor(float red, float green, float blue, int = 1);
  // Bits of what is drawn: 0x1 shaded faces, 0x2 edges, 0x8 the images of materials, 0x20 edges with hidden
  // lines removed, 0x40 hidden edges.
  void SetViewMode(int mode, int = 1) { viewMode_ = mode; }
  int GetViewMode() const { return viewMode_; }
  void Resize(int width, int height) { support_->Resize(width, height); }
  // The shorter side of the surface shows a little more than the sphere.
  void ReframeOn(const Vek3DBoundingSphere& sphere) { frame_ = sphere; }
  const Vek3DBoundingSphere& GetFrame() const { return frame_; }
  void Draw() {}  // captures draw

  void AddRep(VekRep* rep) { viewpoint_->AddRep(rep); }
  void RemoveRep(VekRep* rep) { viewpoint_->RemoveRep(rep); }
  Vek3DViewpoint* GetMain3DViewpoint() const { return viewpoint_; }
  VekSupport* GetSupport() const { return support_; }

  // Without lights only the ambient light is left. The lights stay the caller's.
  void SetLightSourceReps(const VekListPtr<Vek3DLightSourceRep>& lights);
  void SetLightSourceReps(std::nullptr_t) { SetLightSourceReps(VekListPtr<Vek3DLightSourceRep>()); }
  void SetGlobalAmbientLight(float red, float green, float blue);
  // Null, and without effect: only materials have textures.
  VekBaseUnknown* GetTexture() const { return nullptr; }
  void ResetTexture() {}

  struct Light {
    VekMathDirection direction;
    float ambient, diffuse, specular;
  };
  const std::vector<Light>& GetLights() const { return lights_; }
  const float* GetAmbientLight() const { return ambient_; }
  const float* GetBackgroundColor() const { return background_; }

 private:
  Vek3DViewpoint_var viewpoint_;
  VekSupport_var support_;
  Vek3DBoundingSphere frame_;
  std::vector<Light> lights_;
  float ambient_[3] = {0.2f, 0.2f, 0.2f}, background_[3] = {1, 1, 1};
  int viewMode_ = 1;
};
VEK_HANDLES(Vek3DViewer);

// The two lights of a technical picture, 1 and 2.
VekMathDirection VekGetDirection(int light);
float VekGetAmbientCoefficient(int light);
float VekGetDiffuseCoefficient(int light);
float VekGetSpecularCoefficient(int light);

// Window for debugging. There is no screen: it leaves a picture in the temporary folder, and says where.
class Vek3DNavigationViewer {
 public:
  void ShowBag(Vek3DBagRep* bag);
};
