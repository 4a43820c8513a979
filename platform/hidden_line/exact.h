// Hidden lines of exact and polyhedral bodies: two engines of one kind, their result, and the faces of a
// pass.
//
// The eye looks at the plane from the side of U × V, in parallel, with V up; results are (p - origin) · U and
// (p - origin) · V. Bodies are numbered from 1 in the order of adding, and edges come in an order that is the
// same on every run: body by body, in the order of the body's edges, silhouettes last. A computation that
// fails throws a VekError; finding nothing is an empty result.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/geometry/ref_counted.h"
#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekCrvLimits;
class VekMathTransformation;
class VekPolyBody;
class VekPolyEdge;
class VekPolyFace;
class VekSoftwareConfiguration;
VEK_HANDLES(VekCurve);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekPCurve);
VEK_HANDLES(VekPlane);
class VekHLRResultBrowser;

namespace vek::hlr {
struct BrowserState;
struct FaceOfPass;
class Pass;
}  // namespace vek::hlr

// Answered by components that carry a polyhedral body: it can then be added like any other body.
class VekIPolyBodyHolder : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIPolyBodyHolder)
  virtual VekPolyBody* GetPolyBody() = 0;  // borrowed
};
VEK_HANDLES(VekIPolyBodyHolder);

// ---- Faces of a pass ----

// A piece of a loop, in running order.
class VekHLRCoedge {
 public:
  VekCurve* GetCurve() const { return curve_; }  // a line on a polyhedral face
  void GetLimits(VekCrvLimits& limits) const;
  // 1: the loop runs with the curve, -1: against it.
  int GetOrientation() const { return orientation_; }

 private:
  friend struct vek::hlr::FaceOfPass;
  VekCurve_var curve_;
  double start_ = 0, end_ = 0;
  int orientation_ = 1;
};

// Positions count from 1, as those of loops and faces do.
class VekHLRLoop {
 public:
  int GetNbCoedges() const { return static_cast<int>(coedges_.size()); }
  VekHLRCoedge* GetCoedge(int position) { return &coedges_.at(position - 1); }

 private:
  friend struct vek::hlr::FaceOfPass;
  std::vector<VekHLRCoedge> coedges_;
};

// Lives as long as the result of its pass; the same face is the same object.
class VekHLRFace {
 public:
  explicit VekHLRFace(vek::hlr::FaceOfPass& face) : face_(face) {}
  VekFace* Get3DFace() const;         // null on polyhedral bodies
  VekPolyFace* GetPolyFace() const;   // null on exact bodies
  int IsMarked() const { return 0; }  // no face makes its edges smooth
  // The outer loop comes first.
  int GetNbLoops() const;
  VekHLRLoop* GetLoop(int position) const;
  // Normal of the surface at fractions of the face's parameter box.
  HRESULT GetNormal(double a, double b, VekMathVector& normal) const;
  // 1 or -1; the normal times both points out of the material.
  int GetOrientation() const;
  int GetSurfaceOrientation() const { return 1; }

 private:
  vek::hlr::FaceOfPass& face_;
};

// ---- The classic engine ----

enum VekHLRComputerFlag { VekHLROrdinaryBody = 0, VekHLRWireBody = 1 };

class VekHLRComputerBase {
 public:
  VekHLRComputerBase();
  VekHLRComputerBase(const VekHLRComputerBase&) = delete;
  VekHLRComputerBase& operator=(const VekHLRComputerBase&) = delete;
  virtual ~VekHLRComputerBase();

  // Largest distance of a polyline from its curve.
  void SetSag(double sag) {}  // the browser is told again
  // From the eye to the target; 0, the only projection, is parallel.
  void SetViewParameters(const VekMathPoint& eye, const VekMathPoint& target, int projection);
  void SetUpVector(const VekMathVector& up);
  // Bodies are computed as what they are in either mode.
  void SetExactMode() {}
  void SetPolyhedricMode() {}
  // Without it, hidden stretches do not come out.
  void SetOutputHiddenLines();
  void SetClippingWindow(double xmin, double xmax, double ymin, double ymax) {
  }  // drawings hand in no finite ones
  // Stretches exactly under a nearer one then count as visible or hidden instead of covered.
  void DeactivateDRW_HLRemoveBackSuperimposedEdges();
  void SetAdvancedOcclusionComputationMode(int mode) {}

  void Compute();
  void ReleaseResult();

 protected:
  std::unique_ptr<vek::hlr::Pass> pass_;

 private:
  VekMathPoint target_;
  VekMathVector toEye_{0, 0, 1}, up_{0, 1, 0};
};

class VekHLRComputer : public VekHLRComputerBase {
 public:
  explicit VekHLRComputer(VekSoftwareConfiguration* configuration = nullptr, int scaleCategory = 0);

  // A VekBody, a component that answers VekIPolyBodyHolder or, in polyhedral mode, a Vek3DBagRep with its own
  // matrix. Answers the number of the body, 0 when it is refused.
  int AddBody(VekBaseUnknown* body, const VekMathTransformation* placement = nullptr,
              VekHLRComputerFlag flag = VekHLROrdinaryBody);
  // The object as it was given, without reference; `found` is 1, or 0 for an unknown number.
  VekBaseUnknown* GetBody(int index, int* found) const;
  // `Compute` then only lists the faces of the bodies.
  void SetNoRealComputation();
  // Appends each VekHLRFace* once.
  void GetFaces(VekRawCollPV& faces);
  // Stays the engine's; null before `Compute`.
  VekHLRResultBrowser* GetResult();
  // Forgets bodies and result, and keeps the settings.
  void Reset();
};

// ---- The advanced engine ----

class VekAdvancedHLRResult;

// The same engine for ordinary views; its hidden stretches come out unless a body does without.
class VekAdvancedExactHLR : public VekZulRefCounted {
 public:
  explicit VekAdvancedExactHLR(bool clashDetection);
  int AddBody(VekBaseUnknown* body, const VekMathTransformation* placement, int option);
  int AddBody(VekPolyBody* body, const VekMathTransformation* placement, int option);
  void SkipHidden(int body);
  void SetView(VekPlane* plane);
  void DeactivateRemoveBackSuperimposedEdges();
  void SetAutoHideMode(unsigned char mode) {}
  void SetAdvancedOcclusion(int mode) {}

  void Compute();
  VekHLRResultBrowser* GetResult();
  VekAdvancedHLRResult* GetAdvancedResult() { return nullptr; }  // callers then take the browser
  void ReleaseResult();

 private:
  ~VekAdvancedExactHLR() override;
  std::unique_ptr<vek::hlr::Pass> pass_;
};

// With one reference for the caller. Option 1: lines where bodies run into each other come out as edges.
VekAdvancedExactHLR* VekCreateAdvancedExactHLR(VekGeoFactory* factory,
                                               VekSoftwareConfiguration* configuration, int option);

// ---- The result ----

// Walks the drawn edges of a pass: set it up, `Prepare`, `Evaluate`, then for each body `MoveToBody`, and
// `NextEdge` until it answers 0, and `NextEdgeGroup` for the next group until that answers 0 too. After
// `MoveToBody` it stands on the body's first stretch already, when there is one.
class VekHLRResultBrowser {
 public:
  explicit VekHLRResultBrowser(vek::hlr::Pass& pass);
  VekHLRResultBrowser(const VekHLRResultBrowser&) = delete;
  VekHLRResultBrowser& operator=(const VekHLRResultBrowser&) = delete;
  ~VekHLRResultBrowser();

  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {}
  // Where 2D curves are made.
  void SetProjectionDatas(VekGeoFactory* factory, VekPlane* plane);
  // 0: a curve for each edge. Otherwise stretches that cover or continue each other on one line or circle,
  // alike in visibility, share one curve.
  void SetUnificationMode(int mode);
  void Prepare();
  void Evaluate(double sag);
  // From the next `Evaluate` on, the current stretch shares a curve only with those of its group, and goes on
  // only in those of its part. All begin in group and part 0.
  void KeepApart(int group, int part);

  // False, and no current edge, when nothing of the body is drawn.
  bool MoveToBody(int index);
  // A group holds the stretches of one edge or silhouette. 0 at the end of the group, or of the body.
  int NextEdge();
  int NextEdgeGroup();

  // ---- The current stretch ----
  int GetVisibility() const;  // 0 visible, 1 hidden, 3 covered by a nearer one; 2 without a current stretch
  // The limits are the curve's own. `exact` 0 allows a spline where 1 asks for the curve's own kind. Fails
  // without a factory and for polyhedral edges.
  HRESULT GetCurve(VekPCurve*& curve, double& start, double& end, int exact);
  // Of any edge: a new array of n pairs x, y, which the caller deletes.
  HRESULT GetPoints2D(double*& xy, int& n) const;
  int GetNbFaces() const;
  VekHLRFace* GetFace(int position) const;  // from 1
  VekEdge* Get3DEdge() const;               // null for a silhouette and on polyhedral bodies
  VekPolyEdge* GetPolyEdge() const;
  VekPolyFace* GetPolyFace() const;
  int IsSilhouette() const;  // also an edge between tangent faces where the body turns away from the eye
  int IsTangent() const;     // an edge between tangent faces
  // Of what a cut left of an edge, the whole edge may tell otherwise.
  bool IsTangencyDoubtful() const;
  int IsExcluded() const { return 0; }
  int GetOrientation() const { return 1; }
  double GetCurvatureStep(double tolerance) const;  // as VekPGMTopTools; 0 without a 3D edge
  int GetOcclusionType() const { return 0; }

  // ---- The whole pass ----
  // Whether a body stands between the eye and the point in space. What the point lies on does not. Null right
  // behind the edge of two faces, where nothing can be told: ask at another place.
  std::optional<bool> IsCovered(const VekMathPoint& point) const;

 private:
  std::unique_ptr<vek::hlr::BrowserState> state_;
};

// The same content through iterators. No engine hands one out: callers take the browser instead.
class VekAdvancedHLREdgeIterator {
 public:
  VekAdvancedHLREdgeIterator() = delete;
  int Next() { return 0; }
  int GetVisibility() const { return 0; }  // 1 hidden, 2 covered, others visible
  HRESULT GetCurve(VekPCurve*&, double&, double&, int) { return E_FAIL; }
  HRESULT GetPoints2D(double*&, int&) const { return E_FAIL; }
  int GetNbFaces() const { return 0; }
  VekHLRFace* GetFace(int) const { return nullptr; }
  VekEdge* Get3DEdge() const { return nullptr; }
  VekPolyEdge* GetPolyEdge() const { return nullptr; }
  VekPolyFace* GetPolyFace() const { return nullptr; }
  void* GetPolyCell(int& dimension) const {
    dimension = 0;
    return nullptr;
  }
  int IsSilhouette() const { return 0; }
  int IsTangent() const { return 0; }
  int IsExcluded() const { return 0; }
  int GetOrientation() const { return 1; }
  double GetCurvatureStep(double) const { return 0; }
  int GetOcclusionType() const { return 0; }
};
class VekAdvancedHLRBodyIterator {
 public:
  VekAdvancedHLRBodyIterator() = delete;
  int Next() { return 0; }
  int GetBodyIndex() const { return 0; }
  int IsToBeSkipped() const { return 0; }
  int IsRepresentationEdge() const { return 0; }
  VekAdvancedHLREdgeIterator* GetEdgeIterator() { return nullptr; }
};
class VekAdvancedHLRResult {
 public:
  VekAdvancedHLRResult() = delete;
  VekAdvancedHLRBodyIterator* GetBodyIterator(int, int) { return nullptr; }
};

// ---- Helpers of those who read the result ----

// Points along a curve, both ends included, at most 0.1 off it.
class VekHLRDiscretizer {
 public:
  VekHLRDiscretizer(VekCurve* curve, double start, double end);
  int GetNbPoints() const { return static_cast<int>(points_.size()); }
  const VekMathPoint* GetPoints() const { return points_.data(); }

 private:
  std::vector<VekMathPoint> points_;
};

// From a curve or an item, by its pointer, to an object. It owns neither.
class VekHLRObjectLinker {
 public:
  explicit VekHLRObjectLinker(int entries = 97, int growth = 1) { objects_.reserve(entries); }
  void* Find(const void* key) const {
    auto found = objects_.find(key);
    return found == objects_.end() ? nullptr : found->second;
  }
  void Add(const void* key, void* object) { objects_[key] = object; }

 private:
  std::unordered_map<const void*, void*> objects_;
};

// Times in seconds, for traces.
class VekTimer {
 public:
  void Start();
  void Stop();
  double GetCPUTime() const { return cpu_; }
  double GetElapsedTime() const { return elapsed_; }

 private:
  std::chrono::steady_clock::time_point start_;
  double cpuStart_ = 0, cpu_ = 0, elapsed_ = 0;
};
