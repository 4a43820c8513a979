// Objects of the geometric modeler, the factory in which they live, its configuration and its errors.
//
// Lengths are in millimetres, angles in radians. A pointer that a call returns carries no reference: the
// factory or the body keeps the object; put it into its handle when it must outlive them. The same object is
// answered by the same pointer every time.
#pragma once

#include "platform/geometry/ref_counted.h"
#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/errors.h"
#include "platform/runtime/lists.h"

class VekCrvLimits;
class VekGeoCont;
class VekMathSetOfPointsND;
class VekMathTransformation;
class VekSurParam;
class VekZulJournalList;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekCell);
VEK_HANDLES(VekCircle);
VEK_HANDLES(VekCurve);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekLine);
VEK_HANDLES(VekPCircle);
VEK_HANDLES(VekPCurve);
VEK_HANDLES(VekPEllipse);
VEK_HANDLES(VekPLine);
VEK_HANDLES(VekPSpline);
VEK_HANDLES(VekPlane);
VEK_HANDLES(VekPointOnSurface);
VEK_HANDLES(VekSurface);

inline constexpr double VekGeoInfinite = VekMathInfinite;

// ---- Objects ----

class VekIZulObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIZulObject)
  // Above 0 and below 2³¹, unique in its factory, kept when the document is saved and opened again.
  virtual unsigned GetPersistentTag() = 0;
  // Null once the object was removed. Both numbers are not read.
  virtual VekGeoFactory* GetContainer(int = 1, int = 8) = 0;
  bool IsSameAs(VekIZulObject* other) { return IsEqual(other); }
};
VEK_HANDLES(VekIZulObject);

// What becomes of an object whose provenance was recorded: 0 keep it, 1 or 2 let it go.
class VekIGenericNamed : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGenericNamed)
  virtual void SetState(const int& state) = 0;
};
VEK_HANDLES(VekIGenericNamed);

// Kinds for `IsATypeOf`.
enum VekGeometryKind : int {
  VekKindCircle = 0x3310004,
  VekKindCurve = 0x3400003,
  VekKindPCircle = 0x3710004,
  VekKindPLine = 0x3730004,
  VekKindPoint = 0x4000002,
  VekKindSurface = 0x6000002,
  VekKindCylinder = 0x6051005,
  VekKindCone = 0x6053005,
  VekKindTorus = 0x6054005,
  VekKindFillet = 0x6060004,
  VekKindOffset = 0x6080004,  // wraps another surface
  VekKindPlane = 0x6090004,
  VekKindRevolution = 0x60d0004,
  VekKindTrimmed = 0x6120004,  // wraps another surface
  VekKindVertex = 0x8010005,
};

// Base of curves, surfaces, points, cells and bodies. `remove` takes the object out of its factory, under the
// rules of `VekGeoFactory::Remove`; it then answers IsNull.
class VekGeometry : public VekIZulObject, public VekIGenericNamed, public LifeCycleObject {
  VEK_DECLARE_INTERFACE(VekGeometry, VekIZulObject)
  // One of VekGeometryKind.
  virtual bool IsATypeOf(int kind) = 0;

  unsigned GetPersistentTag() override { return tag_; }
  VekGeoFactory* GetContainer(int = 1, int = 8) override;
  void SetState(const int& state) override;
  int GetState() const { return state_; }
  void remove(int mode = 0) override;
  int IsNull() const override { return !factory_; }

  // A copy that is in no factory yet; null for cells. And the same the other way round: becomes like an
  // object of its own class.
  virtual VekGeometry* Copy() const { return nullptr; }
  virtual void TakeOver(const VekGeometry& other) {}
  // Moves it where it is. Throws a VekGeoObInError for what the object cannot follow, as a circle that is
  // squeezed.
  virtual void Transform(const VekMathTransformation& transformation);

 protected:
  VekGeometry() = default;
  VekGeometry(const VekGeometry&) : VekGeometry() {}
  VekGeometry& operator=(const VekGeometry&) { return *this; }  // identity and place stay
  // Called before it changes what is saved, so that undo can bring that back.
  void AboutToChange();

  friend class VekGeoCont;
  // Null when it leaves its factory. Overridden by what has parts.
  virtual void SetFactory(VekGeoCont* factory) { factory_ = factory; }
  // The object on which this one stands.
  virtual VekGeometry* GetSupport() { return nullptr; }
  // Itself, or the part of it that has the tag.
  virtual VekGeometry* FindPart(unsigned tag) { return tag == tag_ ? this : nullptr; }
  // The first tag of each block that its parts have.
  virtual std::vector<unsigned> GetPartTags() const { return {}; }

  VekGeoCont* factory_ = nullptr;
  unsigned tag_ = 0;
  signed char state_ = 0;
  int users_ = 0;  // geometry of the factory that stands on this object
};
VEK_HANDLES(VekGeometry);

using VekListPtrVekListPtrVekFace = VekListPtr<VekListPtr<VekFace>>;

// ---- Factory ----

// The geometry of one document. What is made in it lives until it is removed; after that the last handle
// frees it. Arguments that make no sense (a radius of zero, two equal points) throw a
// VekGeoObInError.
class VekGeoFactory : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekGeoFactory)
  // By persistent tag; empty when there is none, or no more.
  virtual VekGeometry_var FindObject(unsigned tag, int = 1) = 0;
  // Mode 1 also takes what only this object used. Throws while other geometry stands on the object. A journal
  // keeps what it knows of the object.
  virtual void Remove(VekIZulObject* object, int mode = 0, VekZulJournalList* journal = nullptr) = 0;
  virtual VekIContainer* GetContainer() = 0;
  // Forgets what was let go (see VekIGenericNamed) and no feature has any more. What an undo may bring back
  // stays until it no longer can. Call it when a lot was let go, and nobody works with it: a few objects may
  // wait for the next call, and for the next save at the latest.
  virtual void DropReleased() = 0;

  // From the first point to the second; `limits` receives the limits of that segment.
  virtual VekLine* CreateLine(const VekMathPoint& from, const VekMathPoint& to,
                              VekCrvLimits* limits = nullptr) = 0;
  // About the origin of the plane, starting on its first direction. Not full: a half circle, to be limited.
  virtual VekCircle* CreateCircle(const VekMathPlane& plane, double radius, bool full = true) = 0;
  // Through the points in their order; the numbers say which coordinates of the points are x, y and z.
  virtual VekCurve* CreateCurveThroughPoints(const VekMathSetOfPointsND& points, int x = 0, int y = 1,
                                             int z = 2) = 0;

  // The first direction is kept, the second one turned in the plane until they stand at right angles.
  virtual VekPlane* CreatePlane(const VekMathPlane& plane) = 0;
  VekPlane* CreatePlane(const VekMathPoint& origin, const VekMathVector& u, const VekMathVector& v) {
    return CreatePlane(VekMathPlane(origin, u, v));
  }
  // First direction towards `a`.
  VekPlane* CreatePlane(const VekMathPoint& origin, const VekMathPoint& a, const VekMathPoint& b) {
    return CreatePlane(VekMathPlane(origin, a - origin, b - origin));
  }

  // Curves on a surface may be made without one and get it later.
  virtual VekPLine* CreatePLine(const VekSurParam& start, const VekSurParam& end, VekSurface* support) = 0;
  virtual VekPCircle* CreatePCircle(const VekSurParam& start, const VekSurParam& middle,
                                    const VekSurParam& end, VekSurface* support) = 0;
  // Counter-clockwise from the start angle to the end angle; a full circle when they are a turn apart.
  virtual VekPCircle* CreatePCircle(const VekSurParam& center, double radius, double startAngle,
                                    double endAngle, VekSurface* support) = 0;
  // Start and end are angles of the ellipse's own parametrisation, counted from its major axis.
  virtual VekPEllipse* CreatePEllipse(const VekSurParam& center, double majorRadius, double minorRadius,
                                      double majorAxisAngle, double start, double end,
                                      VekSurface* support) = 0;
  // Through the points in their order; the numbers say which coordinates of the points are u and v.
  virtual VekPSpline* CreatePSpline(const VekMathSetOfPointsND& points, VekSurface* support, int u = 0,
                                    int v = 1) = 0;
  virtual VekPointOnSurface* CreatePointOnSurface(VekSurface* support, const VekSurParam& point) = 0;

  // Empty; domains are added to it.
  virtual VekBody* CreateBody(const char* name = "Unknown") = 0;

  double GetResolution() const { return 0.001; }  // the smallest length
  double GetModelSize() const { return 10000; }   // of the largest model
  // Null: the default tolerance holds.
  const VekTolerance* GetTolerance() const { return nullptr; }
  // Without effect: a converted body knows all that it needs.
  void AttachConvertedSkin(VekBody*, VekZulJournalList*) {}
};

// A factory of its own, as tests and conversions need it. That of a document comes with the document.
VekGeoFactory_var VekCreateGeoFactory();

// ---- Configuration ----

// Which version of the modeler's algorithms an operator is to use.
class VekSoftwareConfiguration : public VekZulRefCounted {
 public:
  VekSoftwareConfiguration() = default;
  VekSoftwareConfiguration(const VekSoftwareConfiguration& other)
      : VekZulRefCounted(), name_(other.name_), levels_{other.levels_[0], other.levels_[1]} {}
  VekSoftwareConfiguration(const VekUnicodeString& name, int first, int second)
      : name_(name), levels_{first, second} {}

  const VekUnicodeString& GetName() const { return name_; }
  int GetFirstLevel() const { return levels_[0]; }
  int GetSecondLevel() const { return levels_[1]; }
  void SetFirstLevel(int level) { levels_[0] = level; }
  bool IsEqual(const VekSoftwareConfiguration& other) const {
    return name_ == other.name_ && levels_[0] == other.levels_[0] && levels_[1] == other.levels_[1];
  }

 private:
  VekUnicodeString name_;
  int levels_[2] = {0, 0};
};

// The level of the running build.
int GetBSFCGMLevel();
void ForceVUVLevelInSoftwareConfiguration(VekSoftwareConfiguration* configuration, int level);

enum VekZulVersionLevel { VekZulVersionLevel_FilletCrvCrv_ConstraintSign = 1 };
// A new configuration of that level.
VekSoftwareConfiguration* GetZulSoftwareConfiguration(VekZulVersionLevel level);

// Stands before and after geometric work. Errors thrown inside pass through unchanged.
class ZulTkCompatCtx {
 public:
  ZulTkCompatCtx() {}
  ~ZulTkCompatCtx() {}
  ZulTkCompatCtx(const ZulTkCompatCtx&) = delete;
};

// Brackets around a batch of geometry, deleted at its end.
class VekGeometricModelTransaction {
 public:
  static VekGeometricModelTransaction* Create(int = 1) { return new VekGeometricModelTransaction; }
};
class VekZulTransaction {
 public:
  static VekZulTransaction* Create(int = 1, int = 0) { return new VekZulTransaction; }
};

// ---- Errors ----

// Where an operation failed.
class VekZulDiagnosis {
 public:
  VekZulDiagnosis(const VekListPtrVekBody& a, const VekListPtrVekBody& b) : a_(a), b_(b) {}
  void GetLocation(VekListPtrVekBody& a, VekListPtrVekBody& b, bool = false) const {
    a = a_;
    b = b_;
  }

 private:
  VekListPtrVekBody a_, b_;
};
using VekListPtrVekZulDiagnosis = VekListPtr<VekZulDiagnosis>;

// A curve, surface or point that cannot be, or cannot be removed.
class VekGeoObInError : public VekError {
  VEK_ERROR(VekGeoObInError, VekError)
 public:
  explicit VekGeoObInError(const char* text) : VekError(text, "") {}
};
// A body or a cell that cannot be.
class VekTopObInError : public VekError {
  VEK_ERROR(VekTopObInError, VekError)
 public:
  explicit VekTopObInError(const char* text) : VekError(text, "") {}
};
// An operation that failed on sound arguments.
class VekTopOpInError : public VekError {
  VEK_ERROR(VekTopOpInError, VekError)
 public:
  explicit VekTopOpInError(const char* text) : VekError(text, "") {}
  VekListPtrVekZulDiagnosis GetDiagnosisList(bool = false) const { return {}; }
};
// The modeler itself.
class VekZulInternalError : public VekError {
  VEK_ERROR(VekZulInternalError, VekError)
 public:
  explicit VekZulInternalError(const char* text) : VekError(text, "") {}
};

// Throws the VekZulInternalError of a missing object.
[[noreturn]] void VekZulnull();

// Writes bodies to files, to look at when a view came out wrong.
class VekGeoRecorder {
 public:
  static void SetDirectory(const VekUnicodeString& path);
  static void Save(VekGeometry* object, const char* name);
};
