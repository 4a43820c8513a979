// Copies the annotations of a 3D view into a drawing view, each as it lies there.
#pragma once

#include "dressup/symbolic_rep.h"
#include "platform/math/transformations.h"

VEK_HANDLES(VekI2DDitto);
class AnnotationCopier;

class VekDrwADSRDuplicatorImpl : public VekDrwSRImpl, public VekIDftGenADSRDuplicator {
  VEK_COMPONENT(VekDrwADSRDuplicatorImpl, VekDrwSRImpl)
 public:
  using Objects = VekListValVekBaseUnknown_var;
  HRESULT SetSourceElement(const VekBaseUnknown_var& element) override;
  HRESULT SetAnnotations(const Objects& annotations) override;
  HRESULT SetFramedAnnotations(const Objects& texts, const Objects& dittos,
                               const VekRawCollint& reposition) override;
  HRESULT SetCircles(const VekListVal<VekMathPoint2D>& centers, const VekRawColldouble& radii) override;
  HRESULT SetAxisPoints(const VekListVal<VekMathPoint2D>& points) override;
  HRESULT SetDuplicationType(const char* type) override;
  HRESULT SetTransformation(const VekMathTransformation2D& transformation) override;
  HRESULT SetScale(double scale) override;
  HRESULT SetSourceScale(double scale) override;
  HRESULT SetLevelOffset(double offset) override;
  HRESULT SetLeaderAnchors(VekRawCollPV* anchors) override;
  HRESULT SetDittoLeaderAnchors(VekRawCollPV* anchors) override;

  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;

 private:
  enum class Source { kUnknown, k2DLayout, kBackgroundOf2DLayout, kAnnotationView, kTrueAnnotationView };
  // Of the leaders of one annotation, in space.
  using Anchors = VekListVal<VekMathPoint>;
  // Where the leaders of a copy end, and what was copied: that alone knows which of its leaders are tied.
  struct LeaderEnds {
    const Anchors* anchors = nullptr;  // null: where they lie in the source
    VekBaseUnknown* source = nullptr;
  };
  // A text, whose frame tells place and size, and the ditto that is drawn there.
  struct Pair {
    VekBaseUnknown_var text, ditto;
    bool movesText = false;
  };
  // Of a ditto as it is drawn.
  struct Extent {
    VekMathVector2D center;  // from its origin
    double width = 0, height = 0;
  };
  bool IsOfAnnotationView() const {
    return source_ == Source::kAnnotationView || source_ == Source::kTrueAnnotationView;
  }
  static std::vector<Anchors> TakeOver(VekRawCollPV* anchors);

  // ---- What is drawn anew
  HRESULT DrawExtensionLines(const VekIView_var& view, Objects& lines) const;
  HRESULT DrawCenterLines(const VekIView_var& view, Objects& lines) const;
  HRESULT DrawAxisLines(const VekIView_var& view, Objects& lines) const;

  // ---- What is copied
  HRESULT Copy(const VekIView_var& view, Objects& elements) const;
  HRESULT CopyPair(const Pair& pair, const Anchors* anchors, AnnotationCopier& copier,
                   Objects& elements) const;
  HRESULT Adopt(VekBaseUnknown* element, const LeaderEnds& ends, Objects& elements) const;

  // ---- Each element: false when a step fails, and the rest of them is left out
  bool Adjust(VekBaseUnknown_var& element, const LeaderEnds& ends) const;
  bool ApplyLooks(VekBaseUnknown* element) const;
  bool ScaleText(VekBaseUnknown* element) const;
  static bool RenewDimension(VekBaseUnknown_var& element);
  static bool MoveLeaders(VekBaseUnknown* element, const LeaderEnds& ends);
  static void FollowBreaks(VekBaseUnknown* element);

  // ---- Text and ditto agree again
  HRESULT FitPair(const VekBaseUnknown_var& text, const VekI2DDitto_var& ditto, bool movesText,
                  const LeaderEnds& ends, Objects& elements) const;
  std::optional<double> ScaleRatio() const;  // none when the scales give no number
  void RescaleDitto(VekI2DDitto& ditto) const;
  static std::optional<Extent> Measure(VekBaseUnknown* ditto);
  void FitText(VekBaseUnknown* text, const Extent& extent) const;
  void MoveText(VekBaseUnknown* text, const Extent& extent, const LeaderEnds& ends) const;
  // `degrees`: the text's own angle in its source. What turned all copies has turned the ditto, too.
  void PlaceDitto(VekI2DDitto& ditto, VekBaseUnknown* text, const Extent& extent, double degrees) const;
  std::optional<VekMathPoint2D> FindMiddleOfFrame(VekBaseUnknown* text, double& degrees) const;

  VekISpecObject_var sourceElement_;
  Objects annotations_;
  std::vector<Pair> pairs_;
  std::vector<Anchors> anchors_, pairAnchors_;  // none, or one for each
  std::vector<VekMathPoint2D> centers_, axisPoints_;
  std::vector<double> radii_;
  Source source_ = Source::kUnknown;
  std::optional<VekMathTransformation2D> transformation_;
  double scale_ = 0, sourceScale_ = 1, levelOffset_ = 0;  // scale 0: sizes stay
};
