/*
 * Brings annotations from a 3D document or a 2D layout into a drawing view. The setters only store
 * what is given, and CreateInView does the work: it draws extension, centre and axis lines anew,
 * then copies the annotations and the pairs of text and ditto by extracting and pasting. Single
 * elements pass through Adopt and Adjust, which give them looks, size, owner and place, while
 * pairs go to FitPair. The type of duplication has to be set before CreateInView, and so does the
 * source element when there is something to copy.
 */
#include "dressup/annotation_duplicator.h"

#include <algorithm>
#include <string_view>

#include "links/generation_context.h"
#include "platform/annotation/dimensions.h"
#include "platform/annotation/texts.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/shown_points.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/view_services.h"
#include "platform/features/clipboard.h"
#include "platform/features/services.h"
#include "platform/runtime/paths.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketches.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwADSRDuplicatorImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwADSRDuplicatorImpl, VekIDftGenSymbolicRep)
VEK_ANSWERS(VekDrwADSRDuplicatorImpl, VekIDftGenADSRDuplicator)

using Duplicator = VekDrwADSRDuplicatorImpl;

// ---- What is set ----

static HRESULT Store(bool isValid, auto store) {
  // A value that is refused leaves the one stored before in place.
  if (!VekAssert(isValid)) return E_UNEXPECTED;
  store();
  return S_OK;
}

HRESULT Duplicator::SetSourceElement(const VekBaseUnknown_var& element) {
  return Store(element, [&] { sourceElement_ = element; });
}
HRESULT Duplicator::SetAnnotations(const Objects& annotations) {
  annotations_ = annotations;
  return S_OK;
}
HRESULT Duplicator::SetFramedAnnotations(const Objects& texts, const Objects& dittos,
                                         const VekRawCollint& reposition) {
  const int count = texts.Size();
  // The three lists belong together by position, so their sizes are compared before the former
  // pairs are cleared.
  return Store(IsOfAnnotationView() && dittos.Size() == count && reposition.Size() == count, [&] {
    pairs_.clear();
    for (int i = 1; i <= count; ++i) pairs_.push_back({texts[i], dittos[i], reposition[i] != 0});
  });
}
// That there is one radius for each center is checked only when the lines are drawn, so the lists
// may be set in any state.
HRESULT Duplicator::SetCircles(const VekListVal<VekMathPoint2D>& centers, const VekRawColldouble& radii) {
  centers_.assign(centers.begin(), centers.end());
  radii_.assign(radii.begin(), radii.end());
  return S_OK;
}
// The points are taken two by two, as the ends of an axis; an odd number is refused when drawing.
HRESULT Duplicator::SetAxisPoints(const VekListVal<VekMathPoint2D>& points) {
  axisPoints_.assign(points.begin(), points.end());
  return S_OK;
}

HRESULT Duplicator::SetDuplicationType(const char* type) {
  static constexpr std::pair<std::string_view, Source> kTypes[] = {{"2DL", Source::k2DLayout},
                                                                   {"2DLBckg", Source::kBackgroundOf2DLayout},
                                                                   {"TPS", Source::kAnnotationView},
                                                                   {"TrueTPS", Source::kTrueAnnotationView}};
  // A null type matches no entry, and is refused like an unknown one.
  const auto found = std::find_if(std::begin(kTypes), std::end(kTypes),
                                  [&](const auto& known) { return type && known.first == type; });
  // The entry is read inside the function that Store calls for a valid type only, so the end of
  // the table is not dereferenced.
  return Store(found != std::end(kTypes), [&] { source_ = found->second; });
}

HRESULT Duplicator::SetTransformation(const VekMathTransformation2D& transformation) {
  // An identity leaves this empty, which spares the elements the motion and the renewal of
  // dimensions, and also clears what an earlier call had set.
  transformation_.reset();
  if (!transformation.IsIdentity()) transformation_ = transformation;
  return S_OK;
}
HRESULT Duplicator::SetScale(double scale) {
  // Zero is accepted and means that ScaleText leaves texts as they are.
  return Store(scale >= 0, [&] { scale_ = scale; });
}
HRESULT Duplicator::SetSourceScale(double scale) {
  return Store(scale >= 0, [&] { sourceScale_ = scale; });
}
HRESULT Duplicator::SetLevelOffset(double offset) {
  levelOffset_ = offset;
  return S_OK;
}

// The array holds a list of points for each annotation, and all is ours now.
std::vector<Duplicator::Anchors> Duplicator::TakeOver(VekRawCollPV* anchors) {
  // The array and its entries are deleted here once they are copied, so the caller must have made
  // them with new and may not use them afterwards.
  const std::unique_ptr<VekRawCollPV> owned(anchors);
  std::vector<Anchors> taken;
  if (!owned) return taken;
  for (void* entry : *owned) {
    const std::unique_ptr<Anchors> points(static_cast<Anchors*>(entry));
    // A null entry becomes an empty list instead of being dropped, so that positions still agree
    // with the annotations.
    taken.push_back(points ? *points : Anchors());
  }
  return taken;
}
HRESULT Duplicator::SetLeaderAnchors(VekRawCollPV* anchors) {
  // A null array clears the anchors of an earlier call.
  anchors_ = TakeOver(anchors);
  return S_OK;
}
HRESULT Duplicator::SetDittoLeaderAnchors(VekRawCollPV* anchors) {
  pairAnchors_ = TakeOver(anchors);
  return S_OK;
}

// ---- In the view ----

HRESULT Duplicator::CreateInView(VekIUnknownList* views, Objects* elements) {
  if (!VekAssert(views && elements)) return E_UNEXPECTED;
  if (!VekAssert(source_ != Source::kUnknown)) return E_FAIL;
  // The list may hold several views, but only the first is drawn in.
  const std::vector<VekIView_var> shown = GetViews(views);
  if (!VekAssert(!shown.empty() && shown.front())) return E_UNEXPECTED;
  const VekIView_var& view = shown.front();

  Objects lines;
  // The first failure stops the steps after it, while the lines made up to then remain in the
  // list.
  HRESULT rc = DrawExtensionLines(view, lines);
  if (SUCCEEDED(rc)) rc = DrawCenterLines(view, lines);
  if (SUCCEEDED(rc)) rc = DrawAxisLines(view, lines);
  // Those that were made get their owner in any case: else no update would remove them.
  Objects adopted;
  for (const VekBaseUnknown_var& line : lines) Adopt(line, {}, adopted);
  // The caller's list receives the lines only when all three steps have succeeded.
  if (FAILED(rc)) return E_UNEXPECTED;
  elements->Append(adopted);

  // Nothing can be copied without a source element, which is in order only when nothing was to be
  // copied.
  if (!sourceElement_) return VekAssert(!annotations_.Size() && pairs_.empty()) ? S_OK : E_UNEXPECTED;
  return Copy(view, *elements);
}

HRESULT Duplicator::Adopt(VekBaseUnknown* element, const LeaderEnds& ends, Objects& elements) const {
  VekBaseUnknown_var adopted = element;
  if (!VekAssert(adopted)) return E_UNEXPECTED;
  // A failed adjustment does not keep the element out of the list, since it is in the drawing
  // already. Adjust may put a new dimension in its place, so the handle is passed by reference and
  // appended afterwards.
  VekAssert(Adjust(adopted, ends));
  elements.Append(adopted);
  return S_OK;
}

// ---- What is drawn anew ----

HRESULT Duplicator::DrawExtensionLines(const VekIView_var& view, Objects& lines) const {
  const VekIAnnBaseFactory_var factory = view;
  if (!VekAssert(factory)) return E_UNEXPECTED;
  bool complete = true;
  for (const VekBaseUnknown_var& annotation : annotations_) {
    if (!VekIDrwAnnotation_var(annotation) && !VekIDrwLeader_var(annotation)) continue;
    VekListVal<VekMathPoint2D> points;
    VekRawCollint thicknesses;
    const VekIVisProperties_var properties = annotation;
    // Each thickness needs two points, and the looks are needed only if there is a line to draw.
    // An annotation that fails this is skipped without making the whole step fail.
    if (!VekAssert(
            SUCCEEDED(VekDrwAnnToolbox::GetExtensionLinePropOnObj(annotation, 0, points, thicknesses)) &&
            points.Size() == 2 * thicknesses.Size() && (!points.Size() || properties)))
      continue;
    for (int i = 1; i <= thicknesses.Size(); ++i) {
      constexpr int kOwnWidth = -1;
      VekVisPropertiesValues looks;
      properties->GetPropertiesAtt(looks, VekPropertyColor, VekGeomLines);
      properties->GetPropertiesAtt(looks, VekPropertyWidth, VekGeomLines);
      // A width of -1 keeps that of the annotation, which was read just before.
      if (thicknesses[i] != kOwnWidth) looks.SetWidth(thicknesses[i], 0);
      // Points count from 1, so the first line joins points 1 and 2, and the second one points 3
      // and 4.
      const VekBaseUnknown_var line = factory->CreateLine(points[2 * i - 1], points[2 * i]);
      const VekIVisProperties_var drawn = line;
      // One line that cannot be made spoils the result but not the loop, so the others are still
      // drawn.
      complete &= VekAssert(drawn);
      if (!drawn) continue;
      drawn->SetPropertiesAtt(looks, VekPropertyColor, VekGeomLines);
      drawn->SetPropertiesAtt(looks, VekPropertyWidth, VekGeomLines);
      lines.Append(line);
    }
  }
  return complete ? S_OK : E_FAIL;
}

namespace {

// Points and circles on which a line is constructed, and which go when it is there.
class Construction {
 public:
  explicit Construction(const VekIView_var& view) : sketch_(view), factory_(view) {
    // A sketch that is being edited already is neither opened nor closed here, so that the edition
    // of the caller goes on.
    opens_ = sketch_ && !sketch_->IsInEdition();
    if (opens_) sketch_->OpenEdition();
  }
  ~Construction() {
    // The elements are deleted while the edition is still open.
    for (const VekBaseUnknown_var& element : elements_)
      VekDibProtectedServices::DeleteSpecAndConnection(element);
    if (opens_) sketch_->CloseEdition();
  }
  // A second object would delete the same elements and close the edition once more.
  Construction(const Construction&) = delete;
  VekBaseUnknown_var AddPoint(const VekMathPoint2D& at) {
    return Keep(factory_->CreatePoint(at.GetX(), at.GetY()));
  }
  VekBaseUnknown_var AddCircle(const VekMathPoint2D& center, double radius) {
    const double at[] = {center.GetX(), center.GetY()};
    return Keep(factory_->CreateCircle(at, radius));
  }

 private:
  // What is created is noted at once, so the destructor finds it on each way out.
  VekBaseUnknown_var Keep(const VekBaseUnknown_var& element) { return elements_.emplace_back(element); }
  VekISketch_var sketch_;
  VekI2DWFFactory_var factory_;
  std::vector<VekBaseUnknown_var> elements_;
  bool opens_;
};

}  // namespace

HRESULT Duplicator::DrawCenterLines(const VekIView_var& view, Objects& lines) const {
  const VekIDrwDressUpFactory_var factory = view;
  if (!VekAssert(factory && centers_.size() == radii_.size())) return E_UNEXPECTED;
  constexpr double kHalfCross = 3.75;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
  for (std::size_t i = 0; i < centers_.size(); ++i) {
    const VekMathPoint2D& center = centers_[i];
    const double radius = radii_[i];
    // Made anew in each pass, so that its point and circle are gone before the next center line is
    // begun.
    Construction construction(view);
    VekIDrwCenterLine_var line;
    // A circle no larger than the tolerance is treated as a point; the size of the cross then
    // comes from the constant, as there is no circle to give it.
    if (radius <= tolerance) {
      line = factory->CreateCenterLine(construction.AddPoint(center));
      if (line) VekDrwAxisLineServices::ModifyCenterLine(line, center, kHalfCross);
    } else {
      line = factory->CreateCenterLine(construction.AddPoint(center), construction.AddCircle(center, radius));
    }
    // A center line that cannot be made is passed over, and the result stays S_OK.
    if (!VekAssert(line)) continue;
    // The reference is cleared while the construction still exists, as its elements are deleted at
    // the end of the pass.
    line->SetReferenceFeature(nullptr);
    lines.Append(line);
  }
  return S_OK;
}

HRESULT Duplicator::DrawAxisLines(const VekIView_var& view, Objects& lines) const {
  const VekIDrwDressUpFactory_var factory = view;
  if (!VekAssert(axisPoints_.size() % 2 == 0)) return E_UNEXPECTED;
  // Points 0 and 1 make the first axis, points 2 and 3 the second.
  for (std::size_t i = 0; i < axisPoints_.size(); i += 2) {
    Construction construction(view);
    const VekIDrwAxisLine_var line = factory->CreateAxisLine(construction.AddPoint(axisPoints_[i]),
                                                             construction.AddPoint(axisPoints_[i + 1]));
    if (!VekAssert(line)) continue;
    // Without overruns the line ends at the two points given.
    line->SetOverruns({0.0}, {0.0});
    line->SetReferenceFeature(nullptr);
    lines.Append(line);
  }
  return S_OK;
}

// ---- What is copied ----

// From the 3D document into the drawing. While it lives, all that copies knows what kind of copy it is.
class AnnotationCopier {
 public:
  using Objects = VekListValVekBaseUnknown_var;
  // The type of copy in force is read before it is replaced below, so that the destructor can
  // bring it back. The state is global: copying done elsewhere while this object lives is affected
  // as well.
  AnnotationCopier(const VekISpecObject_var& source, const VekIView_var& view, const char* format)
      : from_(source->GetFeatContainer()),
        into_(VekISpecObject_var(view)->GetFeatContainer()),
        format_(VekFormat::Find(format)),
        type_(VekCCP_global_services::GetCCPType()),
        isLight_(Switch::VEK_2DCLW_GEN_LA && !VekDfsDetailServices::IsActive()) {
    constexpr unsigned kDuplication = 3;
    // The path leads to the view, which makes the view the target of each paste.
    VekPathElement_var path = new VekPathElement;
    path->AddChildElement(view);
    target_.Append(path);
    VekCCP_global_services::SetCCPType(kDuplication);
    if (isLight_) VekDfsDetailServices::Activate();
  }
  // Undoes the constructor in reverse order, also when a copy has failed.
  ~AnnotationCopier() {
    if (isLight_) VekDfsDetailServices::Deactivate();
    VekCCP_global_services::SetCCPType(type_);
  }
  AnnotationCopier(const AnnotationCopier&) = delete;

  // To be asked before Copy, which uses both containers without a check.
  bool IsReady() const { return from_ && into_; }
  // The copies, in the order of what was copied.
  Objects Copy(const Objects& annotations) {
    Objects extracted, pasted, copies;
    from_->Extract(extracted, annotations, format_);
    // When nothing could be extracted, nothing is pasted and the result is empty.
    if (extracted.Size()) into_->Paste(extracted, &target_, format_, pasted);
    // Each pasted path leads to its copy, the leaf. A null path is dropped, so there may be fewer
    // copies than annotations.
    for (const VekPathElement_var path : pasted)
      if (VekAssert(path)) copies.Append(path->InitToLeafElement());
    return copies;
  }

 private:
  // Declared first, so it is made before the other members and released after them.
  VekKeptClipboard ofUser_;  // notes are copied through the clipboard, too
  VekICutAndPastable_var from_, into_;
  VekFormat* format_;
  Objects target_;
  unsigned type_;
  bool isLight_;
};

HRESULT Duplicator::Copy(const VekIView_var& view, Objects& elements) const {
  AnnotationCopier copier(sourceElement_, view,
                          source_ == Source::kTrueAnnotationView ? "VekTPSDrwCont" : "Vek2DLDrwCont");
  if (!VekAssert(copier.IsReady())) return E_UNEXPECTED;
  // S_OK is 0 and a failure has its highest bit set, so joining the results by bits keeps any
  // failure, though not always its exact code.
  HRESULT rc = S_OK;
  // When the numbers differ, no anchor can be assigned to an annotation with certainty, and the
  // leaders stay as they were copied.
  const bool hasAnchors = static_cast<int>(anchors_.size()) == annotations_.Size();
  // Without anchors one extraction serves all annotations. With them, annotation 3 takes
  // anchors_[2], since the list counts from 1 and the vector from 0.
  if (anchors_.empty()) {
    for (const VekBaseUnknown_var& copy : copier.Copy(annotations_)) rc |= Adopt(copy, {}, elements);
  } else {
    // One by one, so that each keeps the anchors that are its own.
    for (int i = 1; i <= annotations_.Size(); ++i)
      for (const VekBaseUnknown_var& copy : copier.Copy({annotations_[i]}))
        rc |= Adopt(copy, {hasAnchors ? &anchors_[i - 1] : nullptr, annotations_[i]}, elements);
  }
  // A pair that cannot be copied is reported by the assertion only; the others follow, and the
  // result does not change.
  for (std::size_t i = 0; i < pairs_.size(); ++i)
    VekAssert(SUCCEEDED(CopyPair(pairs_[i], pairAnchors_.size() == pairs_.size() ? &pairAnchors_[i] : nullptr,
                                 copier, elements)));
  return rc;
}

HRESULT Duplicator::CopyPair(const Pair& pair, const Anchors* anchors, AnnotationCopier& copier,
                             Objects& elements) const {
  // Both are copied in one go and come back in this order. With any other number than two it would
  // be unclear which copy is the text.
  const Objects copies = copier.Copy({pair.text, pair.ditto});
  if (copies.Size() != 2) return E_UNEXPECTED;
  return FitPair(copies[1], copies[2], pair.movesText, {anchors, pair.text}, elements);
}

// ---- Each element ----

bool Duplicator::Adjust(VekBaseUnknown_var& element, const LeaderEnds& ends) const {
  // The steps below depend on their order, and the first that fails ends the adjustment with what
  // was done so far.
  constexpr int kFixedLevel = 1;
  if (!ApplyLooks(element)) return false;
  if (VekI2DSubstituteColor_var colors = element) colors->Substitute(255, 255, 255, 255, 0, 0, 0, 255);
  // A level of 5 with an offset of 2 becomes 3; an element whose level cannot be read keeps it.
  auto lower = [&](auto& leveled) {
    double level = 0;
    if (SUCCEEDED(leveled.GetLevel(level))) leveled.SetLevel(level - levelOffset_);
  };
  int mode = 0;
  const VekIDrwAnnotationComponent_var component = element;
  // Only the background of a layout is lowered here, and a mode that cannot be read counts as not
  // fixed.
  if (source_ == Source::kBackgroundOf2DLayout && component &&
      (FAILED(component->GetLevelMode(mode)) || mode != kFixedLevel))
    lower(*component);
  if (IsOfAnnotationView()) {
    const VekIDrwTextProperties_var text = element;
    const HRESULT rc = text ? text->SetDisplayMode(1) : S_OK;
    // A text that does not implement the display mode is accepted as it is; other failures are
    // not.
    if (FAILED(rc) && rc != E_NOTIMPL) return false;
    if (component) component->SetDisplayMode(1);
  }
  if (!ScaleText(element)) return false;
  // This may replace the element, so it stands before the owner's name is set: the name has to be
  // on the one that stays.
  if (transformation_ && !RenewDimension(element)) return false;

  static const VekUnicodeString kOwner = "AnnotFromTPSView";
  const VekIOwner_var owner = element;
  if (!owner || FAILED(owner->SetOwnerName(&kOwner))) return false;
  if (!MoveLeaders(element, ends)) return false;
  if (transformation_) {
    const VekIMove2D_var movable = element;
    if (!VekAssert(movable)) return false;
    movable->Move(*transformation_);
  }
  // Breaks displace points according to where they lie in the view, so this waits until the
  // leaders and the whole element have been moved.
  if (source_ != Source::kBackgroundOf2DLayout) FollowBreaks(element);
  // Pictures have their own interface for levels, and are lowered whatever the source is.
  if (VekIDibPicture_var picture = element; picture && picture->GetLevelMode() != kFixedLevel)
    picture->SetLevel(picture->GetLevel() - levelOffset_);
  return true;
}

// An area is coloured by its pattern.
static void ColorPattern(const VekIDrwAreaFill_var& area, unsigned red, unsigned green, unsigned blue) {
  // Red takes the highest byte and the lowest stays 0: 255, 128, 0 gives 0xFF800000.
  const unsigned packed = red << 24 | green << 16 | blue << 8;
  const VekBaseUnknown_var pattern = area->GetPattern();
  // The kinds are tried in turn, and the general interface serves only when neither of the two
  // special ones answers.
  if (VekIDrwHatchingPattern_var hatching = pattern)
    hatching->SetColor(packed);
  else if (VekIDrwColoringPattern_var coloring = pattern)
    coloring->SetColor(packed);
  else if (VekIDftPattern_var other = pattern)
    other->SetColor(packed);
}

bool Duplicator::ApplyLooks(VekBaseUnknown* element) const {
  const VekIVisProperties_var properties = element;
  // Having no looks to apply is a success, so the adjustment goes on.
  if (!graphicProperties_ || !properties) return true;
  VekVisPropertiesValues values = *graphicProperties_;
  unsigned red = 0, green = 0, blue = 0;
  VekShowAttribut show;
  if (SUCCEEDED(values.GetColor(red, green, blue))) {
    // Other elements take the colour as a property, for the object and for its lines.
    if (VekIDrwAreaFill_var area = element)
      ColorPattern(area, red, green, blue);
    else
      for (int geometry : {VekGeomObject, VekGeomLines})
        properties->SetPropertiesAtt(values, VekPropertyColor, geometry);
  }
  // Only colour and visibility are carried over, each only if it is set; all else keeps the looks
  // of the copy.
  if (SUCCEEDED(values.GetShowAttr(show)))
    properties->SetPropertiesAtt(values, VekPropertyShow, VekGeomObject);
  return true;
}

bool Duplicator::ScaleText(VekBaseUnknown* element) const {
  constexpr int kScaledWithSource = 0, kFixed = 1, kWrapsAtWidth = 1, kFontSizeOfGroup = 7;
  constexpr HRESULT kSeveralSizes = 0x40202;
  const VekIDrwTextProperties_var text = element;
  if (scale_ == 0 || !text) return true;
  int mode = kFixed;
  // A mode that cannot be read counts as fixed, so the font size is not touched.
  if (FAILED(text->GetSizeMode(mode))) mode = kFixed;
  if (!VekAssert(mode == kScaledWithSource || mode == kFixed)) return false;
  double size = 0;
  if (mode == kScaledWithSource) {
    // This status is a success code, so it has to be compared by value. It says that no single
    // size holds for the text, and each group is scaled by itself.
    if (text->GetFontSize(size) == kSeveralSizes) {
      const VekIDrwPrivateText_var groups = element;
      // Groups count from 1, and a group whose size cannot be read is left alone.
      for (int group = groups ? groups->GetGroupCount() : 0; group > 0; --group)
        if (SUCCEEDED(groups->GetGroupParameter(group, kFontSizeOfGroup, size)))
          groups->SetGroupParameter(group, kFontSizeOfGroup, size * scale_);
    } else {
      // A size of 3.5 with a scale of 2 becomes 7.
      text->SetFontSize(size * scale_);
    }
  }
  double width = 0;
  int wrapping = 0;
  // The width at which lines wrap is scaled even if the font size is fixed; without wrapping at a
  // width there is nothing to scale.
  if (SUCCEEDED(text->GetWrappingMode(wrapping)) && wrapping == kWrapsAtWidth &&
      SUCCEEDED(text->GetWrappingWidth(width)))
    text->SetWrapping(kWrapsAtWidth, width * scale_);
  return true;
}

// The last of its points.
static void SetTip(VekIDrwLeader& leader, const VekMathPoint2D& tip) {
  VekListVal<VekMathPoint2D> points;
  // SetPoint counts from 0, unlike the lists: of three points the last has the index 2. A leader
  // without points is left as it is.
  if (SUCCEEDED(leader.GetPoints(points)) && points.Size())
    leader.SetPoint(points.Size() - 1, tip.GetX(), tip.GetY());
}

// These kinds keep their place in a way that no motion reaches.
bool Duplicator::RenewDimension(VekBaseUnknown_var& element) {
  constexpr int kAngle = 3, kFirstKind = 6, kLastKind = 7;
  const VekIDrwDimDimension_var dimension = element;
  const VekIDrwDimDimensionMdl_var model = element;
  // All but angles of these two kinds pass unchanged, and that counts as success.
  if (!dimension || !model || dimension->GetType() != kAngle || model->GetSecondKind() < kFirstKind ||
      model->GetSecondKind() > kLastKind)
    return true;
  const VekIDrwEltInView_var inView = element;
  const VekIAnnFactory_var factory = inView ? inView->GetView() : VekIView_var();
  const VekIDrwDimDimension_var renewed = factory ? factory->CreateDimensionFrom(dimension) : nullptr;
  if (!VekAssert(renewed)) return false;
  // The old dimension is deleted only when the new one exists, so a failure loses nothing. The
  // caller goes on with the new one through the reference.
  VekDibProtectedServices::DeleteSpecAndConnection(element);
  element = renewed;
  return true;
}

// A copy is tied to nothing in the drawing.
bool Duplicator::MoveLeaders(VekBaseUnknown* element, const LeaderEnds& ends) {
  // Elements that were drawn anew, and copies without anchors, arrive with nothing here and pass.
  if (!ends.anchors || !ends.anchors->Size()) return true;
  const VekIDftElementWithLeader_var annotation = element, source = ends.source;
  const VekIDrwEltInView_var inView = element;
  // Leaders are matched by position alone, so the copy, its source and the anchors must agree in
  // number.
  if (!VekAssert(annotation && source && inView && annotation->GetLeaderCount() == ends.anchors->Size() &&
                 source->GetLeaderCount() == ends.anchors->Size()))
    return false;
  for (int i = 1; i <= ends.anchors->Size(); ++i) {
    const VekIDrwLeader_var leader = annotation->GetLeader(i), original = source->GetLeader(i);
    // Whether a leader is anchored is asked of the original, since the copy has lost its ties; one
    // that was free keeps its place.
    if (!leader || !original || !original->IsAnchored()) continue;
    const VekMathPoint& anchor = (*ends.anchors)[i];
    const VekIView_var view = inView->GetView();
    VekMathPoint2D tip;  // breaks follow at the end, for all of the copy
    // The anchor is a point in space: it is first unfolded as the view shows it there, then
    // brought into the coordinates of the view. If that fails, the tip stays.
    if (SUCCEEDED(VekDftGenCoordConvertor(view).SpaceToView(VekGetUnfoldingAt(view, anchor) * anchor, tip)))
      SetTip(*leader, tip);
  }
  return true;
}

// What breaks brought nearer takes its notes along.
void Duplicator::FollowBreaks(VekBaseUnknown* element) {
  const VekIMovePoints2D_var movable = element;
  const VekIView_var view = FindView(element);
  const VekIGenerSpec_var parameters = view;
  // A view without breaks shows its points where they are, so there is nothing to follow.
  if (!movable || !parameters || !parameters->GetBreakView()) return;
  movable->MovePoints([&](const VekMathPoint2D& point) {
    // Starts as the point itself, so one that the breaks do not displace is given back unchanged.
    VekMathPoint2D shown = point;
    GetPointInBrokenView(view, point, shown);
    return shown;
  });
}
