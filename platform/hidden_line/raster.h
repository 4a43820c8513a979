// Visible edges of graphic representations, found on a grid of cells instead of exactly.
#pragma once

#include <memory>

#include "platform/math/basics.h"
#include "platform/runtime/components.h"

class VekMathAxis;
class VekSoftwareConfiguration;
struct VekGraphicAttributeSet;
VEK_HANDLES(VekGraphicPrimitive);
VEK_HANDLES(VekSupport);
VEK_HANDLES(VekRep);
VEK_HANDLES(Vek3DRep);

// Which edge a stretch belongs to. Drawings also know 4 and 5, cuts made by their operators.
enum VekHRVEdgeKind {
  VekHRVSharpEdge = 0,
  VekHRVTangentEdge = 1,
  VekHRVSilhouette = 2,
  VekHRVCutEdge = 3,  // where a clipping area cuts material
};

// What `hidden` says of a stretch. Dashes on dashes would look like no dashes.
enum VekHRVVisibility { VekHRVVisible = 0, VekHRVHidden = 1, VekHRVHiddenUnderLine = 2 };

// Called for each connected stretch. `body` is the number that AddBody answered, `group` the tag of the body
// of the modeler that it shows, or 0, `primitiveNumber` the tag of the edge or face that it comes from: 0
// where two clipping areas meet, which no face made. `points` counts the x y z triples, `closed` is 1 when
// the last point joins the first. Everything handed in lives for the call only.
using VekHRVEdgeFunction = void (*)(void* context, int body, unsigned group, int primitiveNumber,
                                    int elementNumber, Vek3DRep* rep, VekGraphicPrimitive* primitive,
                                    VekGraphicAttributeSet* attributes, int hidden, int kind,
                                    int clippingArea, float* xyz, int points, int closed, int, int,
                                    VekGraphicAttributeSet* others);
// Called for each visible lone point.
using VekHRVPointFunction = void (*)(void* context, int body, unsigned group, int primitiveNumber,
                                     Vek3DRep* rep, VekGraphicPrimitive* primitive,
                                     VekGraphicAttributeSet* attributes, float* xyz);

// Computes as often as asked, with other planes and clipping areas; the bodies stay. It calls back from
// inside Compute, in an order that is the same on every run: by body, primitive and element.
class VekHRVComputer {
 public:
  explicit VekHRVComputer(int scaleCategory = 3);
  VekHRVComputer(const VekHRVComputer&) = delete;
  VekHRVComputer& operator=(const VekHRVComputer&) = delete;
  ~VekHRVComputer();

  // Without effect: there is one way to compute.
  void SetZulSoftwareConfiguration(VekSoftwareConfiguration* configuration) {}
  void SetHRVMode() {}
  // The two together: each step more halves the cells of the image, from the third on.
  void SetTiledHRVMode(int mode);
  void SetMaxTileDichotomyLevel(int level);
  void SetOutputContext(VekHRVEdgeFunction function, int trace, int canonic, void* context);
  void SetOutputContextForPoints(VekHRVPointFunction function, int canonic, void* context);
  // Where the points that come out are counted from; the origin of space when nothing is said. They have
  // single precision, so it is to lie near the bodies.
  void SetOutputOrigin(const VekMathPoint& origin);

  // The representation stays the caller's, and must live as long as it is computed. Hidden stretches come
  // only for bodies with `hiddenLines` set, and for all cuts: together they bound the material. Answers the
  // number of the body, from 1; 0 for a null representation.
  int AddBody(VekRep* rep, int hiddenLines);
  const VekMathBox& GetBox(int body) const;
  // Its width times its height is the number of cells.
  void SetSupport(VekSupport* support);
  // From the eye to the target, which is the middle of the image. The eye sees 15 degrees to each side, so
  // its distance says how much the longer side of the image shows; the projection is parallel all the same.
  void SetViewParameters(const VekMathPoint& eye, const VekMathPoint& target, int projection);
  void SetUpVector(const VekMathVector& up);

  // Takes away what stands on the third-direction side of the plane, within the rectangle about the axis'
  // origin. Several may stand at once. Answers the number that edges of kind 3 report.
  int AddPlanarClippingArea(const VekMathAxis& axis, double halfWidth, double halfHeight, int);
  // The area leaves this body whole.
  void SpareBody(int area, int body);
  // Faces of bodies that lie in the plane of the area are cut faces, too, on whichever side the body stands.
  void CutTouchedFaces(int area);
  // Takes all areas away.
  void RemovePlanarClippingArea();

  // 1: only visible stretches come out; 0 and -1: hidden ones, too.
  void SetOcclusion(int occlusion);
  // Lone points and lone lines take part.
  void SetKeepPoints(int keep);
  void SetKeepWireframe(int keep);

  void Compute();

  // What the last computation saw along a line of sight, given by any point of it.
  struct Sight {
    int body = 0;  // 0: nothing
    int cut = 0;   // the clipping area that cut it there; 0: none
    VekMathPoint point;
  };
  Sight Look(const VekMathPoint& at) const;
  // The same as exactly as the bodies are known, for what is smaller than a cell: what would be seen of each
  // body without the others, the nearest first.
  std::vector<Sight> LookThrough(const VekMathPoint& at) const;

  struct State;

 private:
  std::unique_ptr<State> state_;
};

// Hands each call on to a function that knows no clipping areas, for traces.
class VekHRVOutput {
 public:
  using Function = void (*)(void* context, int body, unsigned group, int primitiveNumber, int elementNumber,
                            Vek3DRep* rep, VekGraphicPrimitive* primitive, VekGraphicAttributeSet* attributes,
                            int hidden, int kind, float* xyz, int points, int closed, int, int,
                            VekGraphicAttributeSet* others);
  void SetExternalFunctionForOutputMode(Function function, void* context) {
    function_ = function;
    context_ = context;
  }
  // A VekHRVEdgeFunction; its context is the VekHRVOutput.
  static void HRVTraceOutput(void* output, int body, unsigned group, int primitiveNumber, int elementNumber,
                             Vek3DRep* rep, VekGraphicPrimitive* primitive,
                             VekGraphicAttributeSet* attributes, int hidden, int kind, int clippingArea,
                             float* xyz, int points, int closed, int first, int second,
                             VekGraphicAttributeSet* others);

 private:
  Function function_ = nullptr;
  void* context_ = nullptr;
};
