// What becomes of elements when a drawing is opened or receives copies.
#include <map>
#include <set>
#include <string>

#include "platform/drafting/callouts.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/view_letters.h"
#include "platform/features/fields.h"
#include "platform/geometry/operators.h"
#include "platform/runtime/object_services.h"
#include "platform/sketch/elements.h"
#include "platform/sketch/sketch.h"
#include "platform/styles/standards.h"
#include "platform/visualisation/events.h"

void VekConnectSubscriber(VekBaseUnknown* element) {
  if (VekIDrwSubscriber_var subscriber = element) subscriber->DoConnection();
}

void VekDrwCont::AfterLoad() {
  VekFeatureContainer::AfterLoad();
  for (const VekBaseUnknown_var& subscriber : ListMembersHere(VekIDrwSubscriber::ClassName()))
    VekConnectSubscriber(subscriber);
}

// ---- Copied views ----

namespace {
constexpr char kPlacement[] = "CopiedPlacement";  // position, scale and angle
constexpr char kCopiedReference[] = "CopiedReference";
constexpr char kUpToDate[] = "CopiedUpToDate";  // by these standards
constexpr char kMarks[] = "CopiedMarks";        // in views that stayed behind
}  // namespace

// That decide how the view is drawn.
static VekUnicodeString SummarizeStandards(const VekISpecObject_var& view) {
  const VekIDftComponentWithGVS_var styled = VekFields(view).GetFeature("HlrViewattr");
  const VekIDftGVSProperties_var style = styled ? styled->GetGVS() : VekIDftGVSProperties_var();
  return VekSummarizeStandards(view, style ? style->GetName() : kDefaultViewStyle);
}

static bool TakesGeneratedAlong() {
  constexpr unsigned kWithoutGenerated = 4 | 8 | 16;
  return !(VekCCP_global_services::GetCCPType() & kWithoutGenerated);
}

// Whoever cuts a view takes away its mark in the one that it was taken from, too.
static void TakeMarksAlong(const VekISpecObject_var& source, const VekISpecObject_var& copy,
                           VekBaseUnknown_Associations& copies) {
  for (const VekISpecObject_var& viewOperator : VekFields(source).GetFeatures("Operator")) {
    VekListValVekBaseUnknown_var marks;
    VekISpecAttrAccess_var(viewOperator)->ListPointingObjects(VekIDrwCallout::ClassName(), marks);
    for (const VekISpecObject_var mark : marks) {
      const bool isThere = !VekSpecIsClipSource(mark->GetFeatContainer()) && !copies.GetAssociated(mark);
      const VekISpecObject_var copied = isThere ? InstanciateForCopy(mark, "", copy->GetFeatContainer(),
                                                                     VekISpecObject::ClassName(), &copies)
                                                : VekISpecObject_var();
      if (!copied) continue;
      copy->AddListAttribute(kMarks, VekComponentAttribute);
      VekFields(copy).AddFeature(kMarks, copied);
    }
  }
}

// A copied view has no make-up until a sheet takes it in. Till then it remembers how its source lies there,
// and on which of the views that were copied with it.
class VekECopiedView : public VekIFeatureCopied {
  VEK_COMPONENT(VekECopiedView)
 public:
  void CopyFrom(VekISpecObject* source, VekBaseUnknown_Associations& copies) override {
    const VekIDftViewMakeUp_var makeUp = VekFindViewMakeUp(source);
    if (!makeUp || !VekSpecIsClipSource(VekISpecObject_var(GetImpl(0))->GetFeatContainer())) return;
    double x = 0, y = 0, scale = 1, angle = 0;
    makeUp->GetPosition(x, y);
    makeUp->GetScale(scale);
    makeUp->GetAngle(angle);
    const VekFields fields(GetImpl(0));
    fields.SetDoubles(kPlacement, {x, y, scale, angle});
    VekIDftViewMakeUp_var reference;
    if (SUCCEEDED(makeUp->GetPositionReference(reference.Receive(), nullptr)))
      fields.SetLink(kCopiedReference, copies.GetAssociated(reference->GetView()));
    const VekISpecObject_var generated = VekFields(source).GetFeature("HlrViewattr");
    if (generated && generated->IsUpToDate() && TakesGeneratedAlong())
      fields.SetString(kUpToDate, SummarizeStandards(source));
    TakeMarksAlong(source, GetImpl(0), copies);
  }
};
VEK_EXTENSION(VekECopiedView, VekCodeExtension, "View")
VEK_ANSWERS(VekECopiedView, VekIFeatureCopied)

static VekISpecObject_var MakeMakeUp(const VekISpecObject_var& view, const VekMathVector2D& shift) {
  VekISpecObject_var makeUp;
  VekOsmSUHandler("ViewMakeUp").Instanciate(makeUp, view->GetFeatContainer());
  const VekRawColldouble placement = VekFields(view).GetDoubles(kPlacement);
  if (placement.Size() == 4) {
    const VekIDftViewMakeUp_var placed = makeUp;
    placed->SetPosition(placement[1] + shift.GetX(), placement[2] + shift.GetY());
    placed->SetScale(placement[3]);
    placed->SetAngle(placement[4]);
  }
  VekFields(makeUp).AddFeature("ViewList", view);
  return makeUp;
}

static VekUnicodeString LetterOf(const VekISpecObject_var& view) {
  return VekFields(VekFields(VekFields(view).GetFeature("ViewName")).GetFeature("Ident")).GetString("Text");
}

// The next view of the drawing must not be taken for a copy.
static void KeepLetter(const VekISpecObject_var& view) {
  VekIDrawing_var drawing;
  VekIDftView_var(view)->GetDrawing(VekIDrawing::ClassId(), drawing.ReceiveAny());
  VekKeepViewLetter(drawing, LetterOf(view));
}

// Puts the marks of pasted views back. Where the source or another copy is still marked, one mark stands for
// all.
class ReturningMarks {
 public:
  void PutBack(const VekISpecObject_var& view) {
    const VekFields fields(view);
    const std::string letter = LetterOf(view).ToStdString();
    for (const VekISpecObject_var& mark : fields.GetFeatures(kMarks)) {
      const VekIView_var place =
          VekFields(VekFields(mark).GetFeature("FeatureDef")).GetFeature("CalloutViewDef");
      if (place && GetLetters(place).insert(letter).second)
        VekIDftGenCalloutOwner_var(place)->AddCallout(mark);
    }
    fields.Remove(kMarks);
  }

 private:
  // Of the marks in this view, which may be thousands.
  std::set<std::string>& GetLetters(const VekIView_var& place) {
    const auto [known, isNew] = letters_.try_emplace(place->GetImpl(0));
    if (isNew)
      for (const VekISpecObject_var& mark : place->GetCallouts())
        if (const VekISpecObject_var marked = VekFields(mark).GetFeature("FeatureDef"))
          known->second.insert(LetterOf(marked->GetFather()).ToStdString());
    return known->second;
  }

  std::map<const VekBaseUnknown*, std::set<std::string>> letters_;
};

// Once all have one.
static void LinkMakeUp(const VekISpecObject_var& view) {
  const VekFields fields(view);
  if (const VekIDftView_var reference = fields.GetFeature(kCopiedReference))
    VekIDftView_var(view)->SetReferenceView(reference);
  // Another drawing may have another standard.
  if (TakesGeneratedAlong() && fields.IsSet(kUpToDate) &&
      fields.GetString(kUpToDate) == SummarizeStandards(view))
    fields.GetFeature("HlrViewattr")->SetUpToDate(true);
  for (const char* name : {kPlacement, kCopiedReference, kUpToDate}) fields.Remove(name);
}

// Where views come back to the sheet of their sources, all are shifted by the same way, so that they can be
// seen.
static VekMathVector2D FindShift(const VekISheet_var& sheet, const VekISpecObject_var& firstView) {
  const VekMathVector2D step(10, -10);
  VekMathVector2D shift(0, 0);
  const VekRawColldouble placement = VekFields(firstView).GetDoubles(kPlacement);
  if (!sheet || placement.Size() != 4) return shift;
  std::set<std::pair<double, double>> taken;
  for (const VekISpecObject_var& view : sheet->GetViews()) {
    double x = 0, y = 0;
    VekFindViewMakeUp(view)->GetPosition(x, y);
    taken.insert({x, y});
  }
  while (taken.count({placement[1] + shift.GetX(), placement[2] + shift.GetY()})) shift = shift + step;
  return shift;
}

using CopiedObjects = VekListValVekBaseUnknown_var;

static VekISpecObject_var LeafOf(VekBaseUnknown* path) {
  const VekPathElement_var known = path;
  return known ? known->InitToLeafElement() : nullptr;
}

// Curves belong to their drawing: in another one, copied lines get their own.
static void BringCurves(const CopiedObjects& paths, const VekIContainerOfDocument_var& drawing) {
  const VekGeoFactory_var here = drawing->GetResultContainer(), there = VekGetClipboardGeometry();
  if (!here || here == there) return;
  VekCloneManager copier(here, 100);
  const auto find = [&](int tag) { return there ? there->FindObject(tag) : VekGeometry_var(); };
  const auto replace = [&](const std::function<int(int)>& answer) {
    for (const VekBaseUnknown_var& path : paths) VekReplaceGeometryOfFeatures(LeafOf(path), answer);
  };
  replace([&](int tag) {
    if (const VekGeometry_var curve = find(tag)) copier.Add(curve);
    return tag;
  });
  copier.Run();
  replace([&](int tag) {
    VekGeometry* curve = copier.ReadImage(find(tag));
    return curve ? static_cast<int>(curve->GetPersistentTag()) : 0;
  });
}

// ---- The clipboard ----

class VekEDrawingClipboard : public ObjectCCP_SPEC {
  VEK_COMPONENT(VekEDrawingClipboard, ObjectCCP_SPEC)
 public:
  int Paste(const Objects& extracted, const Objects* targetPaths, VekFormat* format,
            Objects& pasted) override {
    const VekBaseUnknown_var target =
        targetPaths && targetPaths->Size() ? LeafOf((*targetPaths)[1]) : VekISpecObject_var();
    if (extracted.Size()) shift_ = FindShift(target, extracted[1]);
    Objects paths;
    ObjectCCP_SPEC::Paste(extracted, targetPaths, format, paths);
    BringCurves(paths, GetImpl(0));
    ReturningMarks marks;
    for (const VekBaseUnknown_var& path : paths)
      if (const VekIView_var view = LeafOf(path)) {
        LinkMakeUp(view);
        KeepLetter(view);
        marks.PutBack(view);
      }
    for (const VekBaseUnknown_var& path : paths) Arrive(LeafOf(path), target);
    bool hasGenerated = false;
    for (const VekBaseUnknown_var& path : paths) {
      const VekISpecObject_var copy = LeafOf(path);
      // What found no place would stay in the drawing, seen by nobody.
      if (target && !copy->IsNull() && !copy->GetFather())
        VekDibProtectedServices::DeleteSpecAndConnection(copy);
      if (copy->IsNull()) continue;
      pasted.Append(path);
      hasGenerated = hasGenerated || IsGenerated(copy);
    }
    // Shown once for all: the view may have received thousands.
    if (hasGenerated) VekDibVisuEventsToolbox::DispatchModify(VekFields(target).GetFeature("HlrViewattr"));
    return pasted.Size() > 0;
  }

 protected:
  // A view's generation may refuse to come to where it is pasted: it throws.
  void CheckPaste(const Objects& extracted, VekBaseUnknown* target) override {
    for (const VekISpecObject_var view : extracted) {
      if (!view || !view->GetAttribute("HlrViewattr")) continue;
      VekBaseUnknown_Associations places;
      places.SetAssociation(view, target ? target : GetImpl(0));
      if (VekIDrwCCPViewExtension_var extension = VekFields(view).GetFeature("HlrViewattr"))
        extension->CheckPaste(places);
    }
  }

  // A view lies on a sheet in a make-up of its own; in a view every kind of element has its list.
  void Adopt(const VekISpecObject_var& copy, VekBaseUnknown* target) override {
    const VekISheet_var sheet = target;
    const VekIView_var view = target;
    if (!sheet && !view)
      ObjectCCP_SPEC::Adopt(copy, target);
    else if (sheet && VekIView_var(copy))
      sheet->AddViewMakeUp(MakeMakeUp(copy, shift_));
    else if (view && !FindsItsOwnPlace(copy))
      VekFields(view).AddFeature(VekIDrwPicture_var(copy) ? "PictureList" : kViewElements, copy);
  }

 private:
  static bool IsGenerated(const VekISpecObject_var& copy) {
    return VekIDrawItem_var(copy) || VekIDrawShape_var(copy);
  }
  // Operators and marks look at the view first, which must not count them among its own while they do. What
  // was generated enters itself into what the view shows of its model.
  static bool FindsItsOwnPlace(const VekISpecObject_var& copy) {
    return copy->IsSubTypeOf("DrwCallout") || VekIDftGenSpecs_var(copy) || VekIDrwBreakView_var(copy) ||
           IsGenerated(copy);
  }

  // Each element adapts to its new place, and what is in it too. Without one the caller will find it.
  static void Arrive(const VekISpecObject_var& copy, const VekBaseUnknown_var& target) {
    VekListValVekISpecObject_var all;
    if (target) all.Append(copy);
    if (target) VekListAllBelow(copy, VekIDrwElement::ClassName(), all);
    for (const VekISpecObject_var& one : all) {
      const bool cameWithItsView = one != copy && VekIDftGenSpecs_var(one);
      if (one->IsNull() || cameWithItsView) continue;  // some go, with what is in them
      if (VekIDrwElement_var element = one) element->UpdateAfterPaste(target);
    }
    all.RemoveAll();
    all.Append(copy);
    VekListAllBelow(copy, VekIDrwSubscriber::ClassName(), all);
    for (const VekISpecObject_var& one : all) VekConnectSubscriber(one);
  }

  VekMathVector2D shift_;  // of the views that are being pasted
};
VEK_EXTENSION(VekEDrawingClipboard, VekDataExtension, "VekDrwCont")
VEK_ANSWERS(VekEDrawingClipboard, VekICutAndPastable)
