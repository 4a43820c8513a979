// Generated dress-up of a view: axis lines, center lines, threads and S-breaks, tied to the 3D that they
// stand for.
#pragma once

#include <array>
#include <vector>

#include "platform/drafting/connector_services.h"
#include "platform/drafting/round_face.h"
#include "platform/drafting/shown_length.h"
#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekIDrawItem);
VEK_HANDLES(VekIDrwAxisLine);
VEK_HANDLES(VekIDrwBreakS);
VEK_HANDLES(VekIDrwCenterLine);
VEK_HANDLES(VekIDrwDressUp);
VEK_HANDLES(VekIDrwThread);
VEK_HANDLES(VekIHlrView);

// Makes generated dress-up. The specifications of the cell and the feature may be null; the element gets the
// owner name "GenDrw", or "GenDrwSR" when it stands for a feature or a technological result that draws
// itself.
class VekDrwAxlCtrlThdServices {
 public:
  // Each can fail and still hand out an element, which the caller then removes.
  static HRESULT CreateGenDrwAxisLine(CntrFactCtx& context, CntrFactTopoSpecK1* k1, CntrFactTopoSpecK2* k2,
                                      VekBaseUnknown* feature, int, const VekMathLine2D& line,
                                      VekIDrwAxisLine** out);
  static HRESULT CreateGenDrwCenterLine(CntrFactCtx& context, CntrFactTopoSpecK1* k1, CntrFactTopoSpecK2* k2,
                                        VekBaseUnknown* feature, int, const VekMathPoint2D& center,
                                        double radius, VekIDrwCenterLine** out);
  // Without centre and radii the thread takes them from its feature when it is built.
  static HRESULT CreateGenDrwThread(CntrFactCtx& context, CntrFactTopoSpecK1* k1, CntrFactTopoSpecK2* k2,
                                    VekBaseUnknown* feature, int, const VekMathPoint2D* center,
                                    const double* radius, const double* secondRadius, VekIDrwThread** out);
  // Mode 1 at the border of a detail, 0 at a break.
  static HRESULT CreateGenDrwBreakS(CntrFactCtx& context, CntrFactTopoSpecK2* k2, CntrFactTopoSpecK1* k1,
                                    VekBaseUnknown* viewOperator, int, const VekMathPoint2D& center,
                                    const VekMathVector2D& direction, double radius, double angle,
                                    int sideIndex, int mode, bool hollow, bool filled, int ratio,
                                    VekIDrwBreakS** out);

  // An existing center line or thread gets another cell, body or feature.
  static HRESULT ReplaceReference(VekIDrwCenterLine* element, CntrFactCtx& context, CntrFactTopoSpecK1* k1,
                                  CntrFactTopoSpecK2* k2, VekBaseUnknown* feature,
                                  const VekMathPoint2D& center, double radius, int = 0);

  // By the owner name: "GenDrw" anywhere in it, or exactly "GenDrwSR".
  static bool IsGenerated(VekBaseUnknown* element);
  static bool IsGeneratedSR(VekBaseUnknown* element);
  // The file of the part that it marks is missing: nobody can tell whether it still stands for something.
  static bool WaitsForItsFile(VekIDrwDressUp* element);
};

class VekDrwAxisLineServices {
 public:
  // Moves a center line. Sizes are half lengths, from the centre to the right, the left, the top and the
  // bottom; a missing one is the first.
  static HRESULT ModifyCenterLine(VekIDrwCenterLine* centerLine, const VekMathPoint2D& center, double size1,
                                  const double* size2 = nullptr, const double* size3 = nullptr,
                                  const double* size4 = nullptr);
};

class VekDrwThreadServices {
 public:
  // Bits: 0x10 a technological result, 4 a face, 8 a feature.
  static int GetLinkType(VekIDrwThread* thread);
  // Rebuilds the thread on faces and diameters that are known, without asking its feature again.
  static HRESULT BuildFast(VekIDrwThread* thread, const VekListPtrVekFace& faces,
                           const VekRawColldouble& diameters);
  // Drops the faces that the view shows nothing of, keeps the values in step, and puts concentric faces side
  // by side.
  static HRESULT RemoveInvalidFacesArrangeFaceListSequence(VekListPtrVekFace& faces, VekRawColldouble& values,
                                                           VekIHlrView* generatedView,
                                                           VekIDftLinkableObject* link, VekBaseUnknown* view,
                                                           const VekMathTransformation* transformation,
                                                           const VekMathPlane& plane);
};

// One face as a view shows it. Each operation answers 0 on success.
class VekDrwFaceAnalyzer {
 public:
  // The transformation places the body in the space of the view; null = none.
  VekDrwFaceAnalyzer(VekFace* face, const VekMathPlane& plane, VekBaseUnknown* view,
                     VekIDftLinkableObject* link, const VekMathTransformation* transformation,
                     int indicator = 0, int = 0);

  // An unfolded section shows a body once for each line of its profile: only what stands behind this one
  // counts.
  void KeepToPiece(const VekBaseUnknown_var& line) { piece_ = line; }
  // A line along which a section cuts, where the view shows it.
  struct CutLine {
    VekMathPoint start, end;
  };
  void SetCuts(std::vector<CutLine> cuts) { cuts_ = std::move(cuts); }
  // Generated items of the face.
  VekListValVekIDrawItem_var FindItems() const;
  // What was turned or drilled with it about one axis. `asSeen`: up to the next face that has an axis of its
  // own, or that the view shows nothing of. Nothing when the face has no axis.
  VekListPtrVekFace ListTurned(bool asSeen) const;

  // Axis of a cylinder or cone seen from the side, as far as the view shows the face. 0x40202: seen along its
  // axis, or not to be seen; E_FAIL: no such face, or one that goes less than halfway around. Nobody reads
  // the other arguments.
  HRESULT GetRelimitedAxis2D(VekMathLine2D& axis, int& mode, int generationVersion,
                             VekListValVekMathPoint2D* profilePoints = nullptr);
  // Of a cylinder or cone seen along its axis. 0x40202: seen in another way; E_FAIL: no such face.
  HRESULT GetRadius(double& radius);
  HRESULT GetCenter(VekMathPoint2D& center);
  // How far it reaches from there in a direction of the view: less than the radius where a hole is open.
  double GetReach(const VekMathVector2D& way) const;
  // How much of the circle the view shows, in radians: the largest arc (mode 0), or all arcs together (1).
  HRESULT GetAngle(double& angle, int mode);

 private:
  bool IsSeenAlong(const RoundFace& face) const;
  bool IsSeenAcross(const RoundFace& face) const;
  // Where the view shows the point; false when a break left it out.
  bool FindInView(const VekMathPoint& point, VekMathPoint2D& inView) const;
  std::array<ShownLength::Rim, 2> FindEnds(const RoundFace& face, const VekMathLine2D& axis) const;
  bool IsMouth(const RoundFace& face, const RoundFace::SmoothRim& rim) const;
  ShownLength::SmoothEdge PlaceEdge(const RoundFace& face, const RoundFace::SmoothRim& rim,
                                    const VekMathLine2D& axis) const;
  // Whether all faces that it comes from are round ones about the axis.
  bool IsOfAxisOnly(VekIDrawItem& item, const RoundFace& face) const;
  // How a cut parts the face. Half-round ends are often cut exactly through their axis.
  enum CutThrough { kElsewhere, kTakesAll, kLeavesAll };
  CutThrough FindCutThrough(const RoundFace& face) const;
  void PassCaps(const RoundFace& face, const VekMathLine2D& axis, ShownLength::Range& range) const;
  bool ShowsBothSides(const RoundFace& face, const VekMathLine2D& axis) const;
  // Whether the axis runs in the gap of a break, from end to end.
  bool IsInGap(const RoundFace& face) const;
  VekISpecObject_var FindView() const;
  VekListValVekIDrawItem_var FindItems(VekFace* face) const;
  std::vector<VekIDrawItem_var> ListDrawn(VekFace* face) const;

  VekFace_var face_;
  VekBaseUnknown_var view_, link_, piece_;
  VekMathPlane plane_;
  VekMathTransformation placement_;
  std::vector<CutLine> cuts_;
};

// The threads of one feature in one link, gathered once for a view.
class VekDrwThreadDef {
 public:
  // One diameter, face and flag (above 0: nothing of the face is visible) for each thread, and one axis line
  // or none.
  VekDrwThreadDef(VekBaseUnknown* threadable, VekBaseUnknown* link, const VekRawColldouble& diameters,
                  const VekListPtrVekFace& faces, const VekListVal<VekMathLine>& axisLines,
                  const VekRawCollint& flags)
      : threadable_(threadable),
        link_(link),
        diameters_(diameters),
        faces_(faces),
        axisLines_(axisLines),
        flags_(flags) {}

  const VekBaseUnknown_var& GetThreadable() const { return threadable_; }
  const VekBaseUnknown_var& GetLink() const { return link_; }
  VekRawColldouble& GetValues() { return diameters_; }
  VekListPtrVekFace& GetFaces() { return faces_; }
  VekListVal<VekMathLine>& GetAxisLines() { return axisLines_; }
  VekRawCollint& GetFlags() { return flags_; }

  // One entry in each for every face that gives a thread: centre and radius in the view, a mark, position of
  // the face.
  VekListVal<VekMathLine2D>& GetCircles() { return circles_; }
  VekRawCollint& GetMarks() { return marks_; }
  VekRawCollint& GetFacePositions() { return facePositions_; }

 private:
  VekBaseUnknown_var threadable_, link_;
  VekRawColldouble diameters_;
  VekListPtrVekFace faces_;
  VekListVal<VekMathLine> axisLines_;
  VekRawCollint flags_;
  VekListVal<VekMathLine2D> circles_;
  VekRawCollint marks_, facePositions_;
};
using VekListPtrVekDrwThreadDef = VekListPtr<VekDrwThreadDef>;

// A dress-up element that a new update may use again.
class VekDftGenDrsupTags {
 public:
  VekDftGenDrsupTags() = default;
  explicit VekDftGenDrsupTags(VekBaseUnknown* element) : element_(element) {}
  const VekBaseUnknown_var& GetElement() const { return element_; }
  bool IsReused() const { return reused_; }
  void SetReused(bool reused = true) { reused_ = reused; }
  bool operator==(const VekDftGenDrsupTags& other) const { return element_ == other.element_; }

 private:
  VekBaseUnknown_var element_;
  bool reused_ = false;
};
using VekListValVekDftGenDrsupTags = VekListVal<VekDftGenDrsupTags>;
