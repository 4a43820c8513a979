#include "dressup/part_postprocessor.h"

#include <algorithm>

#include "dressup/axis_segments.h"
#include "dressup/marks_out_of_sight.h"
#include "dressup/record_folder.h"
#include "interfaces/generated_view.h"
#include "links/generation_context.h"
#include "platform/annotation/dimensions.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/tolerances.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/operators.h"
#include "platform/visualisation/events.h"
#include "preprocessing/part_instance.h"
#include "startup/traces.h"

namespace {

using Context = VekDrwDressUpContext;

constexpr int kAxesOnly = 1, kCenterLinesOnly = 2;
constexpr int kFollowsUnfoldedSections = 5018000;
constexpr int kThreadsReplaceAllCenterLines = 5015000;

template <class Interface>
std::vector<VekHandle<Interface>> ListElements(const VekIDrwDressUpContainer_var& container) {
  VekListValVekBaseUnknown_var elements;
  if (container) container->ListElements(Interface::ClassId(), elements);
  return {elements.begin(), elements.end()};
}

// False when it stands for nothing any more.
bool Rebuild(VekIDrwDressUp* element) {
  ZulTkCompatCtx context;
  VekISpecObject_var(element)->Build();
  return element->GetInvalidState() == 0;
}

// Raster views draw the facets of round faces: where these are cut, lines end a little beside the exact ones.
double FindRasterGap(VekIHlrView& generated, double otherwise) {
  constexpr double kPartOfView = 1e-3;
  VekMathBox2D shown;
  if (FAILED(generated.GetBox2D(&shown)) || shown.IsEmpty()) return otherwise;
  return std::max(otherwise, kPartOfView * shown.GetLow().DistanceTo(shown.GetHigh()));
}

// What a 3D source published stands where the source says, and as long.
bool GoesOn(VekIDrwDressUp* element) {
  return VekDrwAxlCtrlThdServices::IsGeneratedSR(element) || Rebuild(element);
}

// Only generated ones, and of those only what nobody protects.
bool MayBeRemoved(VekIDrwDressUp* element) {
  int state = 1;
  VekIGenDrwDelete_var deletable = element;
  return VekDrwAxlCtrlThdServices::IsGenerated(element) && deletable &&
         SUCCEEDED(deletable->GetState(state)) && !state;
}

template <class Interface>
HRESULT RemoveGenerated(const VekIView_var& view, const std::vector<VekHandle<Interface>>& elements) {
  for (auto element = elements.rbegin(); element != elements.rend(); ++element)
    if (MayBeRemoved(*element)) DismissMark(view, *element);
  return elements.empty() ? S_FALSE : S_OK;
}

// It draws itself.
bool IsThreadBody(const VekDrwSolStruct& solid) {
  return solid.BodyClass == VekDrwSolStruct::kThread || solid.BodyClass == VekDrwSolStruct::kThreadInHole;
}

std::vector<VekIDrwCenterLine_var> WithoutThreads(std::vector<VekIDrwCenterLine_var> centerLines) {
  std::erase_if(centerLines, [](const VekIDrwCenterLine_var& line) { return bool(VekIDrwThread_var(line)); });
  return centerLines;
}

}  // namespace

VekDrwPartPostprocessor::VekDrwPartPostprocessor(const VekIView_var& view, const ViewRequest& request)
    : view_(view),
      generated_(FindViewFeature(view)),
      container_(view ? view->GetElementContainer() : VekIDrwDressUpContainer_var()),
      request_(request),
      tolerance_(VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view)),
      gap_(tolerance_) {
  if (generated_ && SUCCEEDED(generated_->IsAResultHRV())) gap_ = FindRasterGap(*generated_, tolerance_);
}

// ---- Clean-up and states ----

static bool HasLines(VekIHlrView& generated) {
  if (FAILED(generated.IsAResultHRV())) return generated.GetDrawItemList().Size() != 0;
  unsigned stabilizers = 0;
  VekIUnknownList_var list;
  if (SUCCEEDED(generated.GetHRVStabilizerList(list.Receive())) && list) list->Count(&stabilizers);
  return stabilizers != 0;
}

void RemoveMarksWithoutLines(const VekIView_var& view) {
  const VekIHlrView_var generated = FindViewFeature(view);
  if (!generated || HasLines(*generated)) return;
  const auto removeAll = [&view](const auto& elements) {
    for (const auto& element : elements)
      if (MayBeRemoved(element) && !VekDrwAxlCtrlThdServices::WaitsForItsFile(element))
        DismissMark(view, element);
  };
  const VekIDrwDressUpContainer_var container = view->GetElementContainer();
  removeAll(ListElements<VekIDrwCenterLine>(container));  // threads too
  removeAll(ListElements<VekIDrwAxisLine>(container));
}

HRESULT VekDrwPartPostprocessor::DeleteGeneratedDressUps(int kind, bool keepThreads) {
  if (!container_) return S_FALSE;
  HRESULT rc = S_OK;
  if (!keepThreads) rc |= RemoveGenerated(view_, ListElements<VekIDrwThread>(container_));
  if (kind < 0 || kind == 1)
    rc |= RemoveGenerated(view_, WithoutThreads(ListElements<VekIDrwCenterLine>(container_)));
  if (kind < 0 || kind == 2) rc |= RemoveGenerated(view_, ListElements<VekIDrwAxisLine>(container_));
  return rc;
}

HRESULT VekDrwPartPostprocessor::RunDressUpMediator() {
  if (!generated_) return E_INVALIDARG;
  generated_->InitSearch(0);
  VekIDrwDressUpMediator_var mediator = container_;
  if (!mediator) return E_FAIL;
  mediator->Run();
  return S_OK;
}

HRESULT VekDrwPartPostprocessor::UpdateDimensionStates() {
  constexpr int kChanged = 8, kTreated = 9;
  if (!container_) return E_FAIL;
  for (const VekIDrwDimDimensionMdl_var& dimension : ListElements<VekIDrwDimDimensionMdl>(container_))
    if (dimension->GetState() == kChanged) dimension->SetState(kTreated);
  return S_OK;
}

// ---- The pass ----

HRESULT VekDrwPartPostprocessor::ComputeAxisAndCenterLines(const DocumentInstances& instances, int mode,
                                                           bool threads) {
  if (!generated_ || !container_) return E_FAIL;
  RecallMarks(view_);
  DeleteGeneratedDressUps(mode, threads);
  parentAxes_.emplace(view_, request_);
  CollectElements(instances);
  definitions_.clear();
  ReconcileExistingThreads(instances);
  if (mode < 0 && !threads) return S_OK;

  hasAxis_ = false;
  created_.clear();
  const int unfoldMode = ReadUnfoldMode(mode);
  for (const auto& instance : instances)
    if (instance->IsOfType("VekPart")) DressUpInstance(*instance, mode, threads, unfoldMode);
  if (mode >= 0 && mode != kAxesOnly) {
    RemoveUnseen(centerLines_);
    FitCenterLinesToWhatIsSeen();
  }
  for (const ParentAxes::Axis& axis : parentAxes_->List())
    if (mode >= 0 && mode != kCenterLinesOnly)
      CreateOrMergeAxisLine({axis.line, {VekFace_var(axis.face)}, {}, axis.body, axis.link});
  if (threads) RemoveUnseen(threads_);
  FitAxesOfThreads();
  for (const AxisLine& axisLine : axisLines_)
    if (axisLine.isExtended) vek::dress_up::PlaceAxisLine(axisLine.element, axisLine.line);
  axisLines_.clear();
  definitions_.clear();
  return hasAxis_ ? S_OK : S_FALSE;
}

// What the last update left, as the model has it now. Elements that lost what they stood for go.
void VekDrwPartPostprocessor::CollectElements(const DocumentInstances& instances) {
  threads_.clear();
  for (const VekIDrwThread_var& thread : ListElements<VekIDrwThread>(container_))
    threads_.emplace_back(thread);
  centerLines_.clear();
  placesOfCenterLines_.Clear();
  for (const VekIDrwCenterLine_var& line : WithoutThreads(ListElements<VekIDrwCenterLine>(container_)))
    if (GoesOn(line))
      Add(CenterLine(line));
    else
      DismissMark(view_, line);
  CutBy cutBy;  // what cuts all of them
  for (const auto& instance : instances)
    for (const auto& solid : instance->GetSolids())
      if (solid) {
        const CutBy ofSolid = FindCutBy(*solid);
        cutBy = {cutBy.boxes && ofSolid.boxes, cutBy.section && ofSolid.section};
      }
  axisLines_.clear();
  placesOfAxes_.Clear();
  for (const VekIDrwAxisLine_var& element : ListElements<VekIDrwAxisLine>(container_)) {
    const AxisLine axisLine = FollowParent(*element) || GoesOn(element) ? Describe(element) : AxisLine();
    const bool isShown =
        axisLine.isUserMade || !axisLine.isValid || IsInFrame(axisLine.line, view_, request_, cutBy);
    if (axisLine.element && isShown)
      Add(axisLine);
    else
      DismissMark(view_, element);
  }
}

// What the detail shows of its face may be too little to tell where the axis runs.
bool VekDrwPartPostprocessor::FollowParent(VekIDrwAxisLine& element) const {
  const ParentAxes::Axis* known = parentAxes_->Find(element);
  return known && SUCCEEDED(vek::dress_up::PlaceAxisLine(&element, known->line));
}

VekDrwPartPostprocessor::AxisLine VekDrwPartPostprocessor::Describe(
    const VekIDrwAxisLine_var& element) const {
  AxisLine axisLine;
  axisLine.element = element;
  axisLine.isUserMade =
      !VekDrwAxlCtrlThdServices::IsGenerated(element) || VekDrwAxlCtrlThdServices::IsGeneratedSR(element);
  VekCell_var cell;
  VekBody_var body;
  VekIDftLinkableObject_var link;
  unsigned char valid = 0;
  element->GetReference(cell, body, link, axisLine.line, valid);
  axisLine.isValid = valid;
  return axisLine;
}

// Other than 0 in a section view that shows the pieces of its section side by side.
int VekDrwPartPostprocessor::ReadUnfoldMode(int mode) const {
  const int type = view_->GetViewType();
  if (mode < 0 || request_.version <= kFollowsUnfoldedSections || !request_.section ||
      (type != VekDrwSectionView && type != VekDrwSectionCut))
    return VekSectionAsDrawn;
  return request_.section->unfolding;
}

static bool DrawsThreads(VekBody& body, int viewType) {
  int dimension = 3;
  try {
    ZulTkCompatCtx context;
    dimension = body.GetDimension();
  } catch (const VekErrorPtr<VekError>&) {
  }
  return dimension == 3 || (dimension == 2 && viewType == VekDrwSectionCut);
}

void VekDrwPartPostprocessor::DressUpInstance(VekDocumentInstance& instance, int mode, bool threads,
                                              int unfoldMode) {
  const VekIDftLinkableObject_var link = instance.GetDftLinkableObject();
  const RecordFolder folder(GetNodeName(link), "PostProcessing");
  auto* part = dynamic_cast<VekPartInstance*>(&instance);
  generated_->InitSearch(0);
  int position = 0;
  for (const auto& solid : instance.GetSolids()) {
    ++position;
    if (!solid || IsThreadBody(*solid) || !solid->RetrievedBody) continue;
    const RecordFolder ofBody(VekUnicodeString("Solstruct").Append(VekUnicodeString().BuildFromNum(position)),
                              folder);
    ofBody.Add(".Iteration", position);
    ofBody.Add(".Initial Body Tag", static_cast<int>(solid->RetrievedBody->GetPersistentTag()));
    if (!solid->Body && solid->MeshedFaces.empty()) continue;

    const ShownBody body{*solid, link, instance.GetPlacementOf(*solid), part && part->IsUnfolded()};
    if (threads && solid->Body && DrawsThreads(*solid->Body, view_->GetViewType())) CreateThreadsOfBody(body);
    if (mode >= 0) DressUpFaces(body, mode, unfoldMode, ofBody);
  }
}

// ---- Threads ----

// What stands for a hole or thread that the view shows no longer, say because a breakout or a detail took it
// away: a view that was made this way has no mark there, either.
template <class Mark>
void VekDrwPartPostprocessor::RemoveUnseen(std::vector<Mark>& marks) {
  for (Mark& mark : marks) {
    if (mark.isSeen || !mark.element || mark.isPublished || !MayBeRemoved(mark.element) ||
        VekDrwAxlCtrlThdServices::WaitsForItsFile(mark.element))
      continue;
    DismissMark(view_, mark.element);
    mark.element = nullptr;
    mark.radius = -1;
  }
}

void VekDrwPartPostprocessor::ReconcileExistingThreads(const DocumentInstances& instances) {
  ThreadsByPlace byPlace;
  for (Thread& thread : threads_)
    if (const VekIDftLinkableObject_var link = thread.element->GetLinkableObject())
      byPlace.FindOrAdd(link).push_back(&thread);
  for (const auto& instance : instances) {
    if (!instance->IsOfType("VekPart")) continue;
    const std::vector<Thread*>* threads = byPlace.Find(instance->GetDftLinkableObject());
    if (!threads) continue;
    VekISpecObject_var firstTool;
    for (const auto& solid : instance->GetSolids()) {
      if (!solid || IsThreadBody(*solid)) continue;
      VekISpecObject_var tool = VekDrwThreadContext::GetTool(*solid);
      if (!VekIMechanicalTool_var(tool) || tool == firstTool) continue;
      if (!firstTool) firstTool = tool;
      VekDrwThreadContext context(view_, request_, instance->GetDftLinkableObject(), solid.get());
      for (auto thread = threads->rbegin(); thread != threads->rend(); ++thread)
        if ((*thread)->state == Thread::kOpen) ReconcileThread(context, **thread);
    }
  }
  DropUnconfirmedThreads();
}

void VekDrwPartPostprocessor::ReconcileThread(VekDrwThreadContext& context, Thread& thread) {
  constexpr int kNeverTiesAgain = 6418000;
  const VekIDrwThread_var element = thread.element;
  bool invalid = false;
  if (FAILED(context.UpdateExistingThread(element, definitions_, invalid))) return;
  if (invalid && request_.version < kNeverTiesAgain) {
    context.ReReferenceThread(element);
    if (FAILED(context.UpdateExistingThread(element, definitions_, invalid))) invalid = true;
  }
  if (!invalid) {
    thread = Thread(element);
    thread.state = Thread::kConfirmed;
  } else if (VekDrwAxlCtrlThdServices::IsGenerated(element)) {
    DismissMark(view_, element);
    thread.state = Thread::kRemoved;
  }
}

// Their part may have left the view: a thread that can still be built stays.
void VekDrwPartPostprocessor::DropUnconfirmedThreads() {
  std::erase_if(threads_, [&](Thread& thread) {
    if (thread.state != Thread::kOpen) return thread.state == Thread::kRemoved;
    if (Rebuild(thread.element)) {
      thread = Thread(thread.element);
      return false;
    }
    DismissMark(view_, thread.element);
    return true;
  });
  placesOfThreads_.Clear();
  for (std::size_t i = 0; i < threads_.size(); ++i) placesOfThreads_.Add(threads_[i].center, i);
}

void VekDrwPartPostprocessor::CreateThreadsOfBody(const ShownBody& body) {
  VekDrwThreadContext context(view_, request_, body.link, &body.solid);
  for (const VekISpecObject_var& threadable : context.ListThreadables()) {
    VekDrwThreadDef* definition = context.ComputeThreadDefinition(threadable, &body.placement, definitions_);
    if (!definition) continue;
    for (int i = 1; i <= definition->GetCircles().Size(); ++i) {
      const VekMathLine2D& circle = definition->GetCircles()[i];
      const int position = definition->GetFacePositions()[i];
      const double radius = definition->GetValues()[position] / 2;
      const VekRawCollint& flags = definition->GetFlags();
      CreateOneThread({circle.GetOrigin(), circle.GetLength(), definition->GetFaces()[position], threadable,
                       &radius, position <= flags.Size() && flags[position] > 0},
                      body);
    }
  }
}

// The axes of a thread cross the boss that it is tapped in. Where a screw stands in its hole, the center line
// of the hole marks both: two chain lines on top of each other look like a solid one.
void VekDrwPartPostprocessor::FitAxesOfThreads() {
  for (const Thread& thread : threads_) {
    if (!thread.element || VekDrwAxlCtrlThdServices::WaitsForItsFile(thread.element)) continue;
    const CenterLine* line = FindCenterLine(thread.center);
    const bool drawsAxes = !line || (line->radius < thread.radius && !line->isPublished);
    SetAxisReach(thread.element, drawsAxes ? thread.reach : kAxesOfCenterLine);
  }
}

// ---- Faces of one body ----

// What is still to be found out about a face; nothing when all is known.
static std::optional<Context::Kind> ChooseKind(int mode, VekFace* face, const Context::Done& done) {
  const bool axis = mode != 2 && !done.axis.Has(face), center = mode != 1 && !done.center.Has(face);
  if (axis && center) return Context::kUndecided;
  if (axis) return Context::kAxis;
  if (center) return Context::kCenter;
  return std::nullopt;
}

void VekDrwPartPostprocessor::DressUpFaces(const ShownBody& body, int mode, int unfoldMode,
                                           const RecordFolder& folder) {
  FaceScan scan{body, Context(view_, request_, body.link, &body.solid)};
  if (unfoldMode) scan.context.KeepToPiece(body.solid.ProfileElement);
  VekListPtrVekFace faces;
  body.solid.RetrievedBody->GetCells(2, faces);
  int iteration = 0;
  for (VekFace* face : faces) {
    const std::optional<Context::Kind> kind = ChooseKind(mode, face, scan.done);
    const RecordFolder ofFace(folder ? "Face-" + std::to_string(face->GetPersistentTag()) : "", folder);
    ofFace.Add(".Iteration", ++iteration);
    if (kind)
      DressUpFace(face, *kind, scan, ofFace);
    else
      ofFace.Add("AlreadyComputedFace", "TRUE");
  }
  MergeAxes(std::move(scan.axes));
}

// A body that stands several times in an unfolded section has one record for each: only what is left of the
// face there counts. Section cuts leave lines of it, which know their segment.
static bool IsLeftInRecord(VekFace* face, const VekDrwSolStruct& solid) {
  if (!solid.Body || !solid.JournalList || !solid.ToolTransformation || solid.ProvenanceObject) return true;
  VekListPtrVekGeometry images;
  solid.JournalList->FindLasts(face, images, 1);
  return std::any_of(images.begin(), images.end(), [&](VekGeometry* image) {
    VekCell_var cell = image;
    return cell && solid.Body->BelongsTo(cell);
  });
}

static void RecordFaces(const RecordFolder& folder, const char* name, const char* prefix,
                        const FaceSet& faces, std::size_t first = 0) {
  const RecordFolder list(name, folder);
  for (std::size_t i = first; i < faces.List().size(); ++i)
    list.Add(prefix + std::to_string(faces.List()[i]->GetPersistentTag()), static_cast<int>(i) + 1);
}

// Each face lists what was done since the one before: all that is done would make the record of a plate with
// thousands of holes grow with the square of their number.
void VekDrwPartPostprocessor::Record(const RecordFolder& folder, const std::optional<VekMathLine2D>& line,
                                     const FaceSet& visited, FaceScan& scan) {
  if (!folder) return;
  if (line) {
    const RecordFolder geometry(".AxisCenterLine", folder), origin("Origin", geometry),
        vector("Vector", geometry);
    geometry.Add("Length", line->GetLength());
    origin.Add("X", line->GetOrigin().GetX());
    origin.Add("Y", line->GetOrigin().GetY());
    vector.Add("X", line->GetDirection().GetX());
    vector.Add("Y", line->GetDirection().GetY());
  }
  RecordFaces(folder, "Adjacent-Faces", "AdjacentFace-", visited);
  RecordFaces(folder, "AlreadyComputedFacesAxis", "Face-", scan.done.axis, scan.recordedAxis);
  RecordFaces(folder, "AlreadyComputedFacesCenter", "Face-", scan.done.center, scan.recordedCenter);
  scan.recordedAxis = scan.done.axis.List().size();
  scan.recordedCenter = scan.done.center.List().size();
}

// Of the faces around one center that which is as wide as the mark: this takes its size from there.
static VekFace* FindWidest(VekFace* first, const FaceSet& visited, double radius,
                           VekDrwDressUpContext& context, const VekMathTransformation& placement) {
  constexpr double kSame = 1e-6;
  for (VekFace* face : visited.List()) {
    double own = 0;
    if (context.Look(face, &placement).GetRadius(own) == S_OK && own > radius - kSame) return face;
  }
  return first;
}

void VekDrwPartPostprocessor::DressUpFace(VekFace* face, Context::Kind kind, FaceScan& scan,
                                          const RecordFolder& folder) {
  const ShownBody& body = scan.body;
  if (!IsLeftInRecord(face, body.solid)) return;
  const Context::Items items = scan.context.FindItems(face);  // none when other lines cover them
  if (request_.version < kFollowsUnfoldedSections && body.isUnfolded) scan.done.axis.Add(face);

  std::optional<VekMathLine2D> line;
  FaceSet visited;
  try {
    ZulTkCompatCtx compatibility;
    visited = scan.context.AnalyseFaceAndNeighbours(face, items, scan.done, line, kind, &body.placement);
  } catch (const VekErrorPtr<VekError>&) {
    return;  // a face that cannot be analysed gets nothing
  }
  Record(folder, line, visited, scan);
  if (!line) return;
  if (kind == Context::kAxis) {
    scan.axes.push_back({*line, visited.List(), {}, body.solid.RetrievedBody, body.link});
    hasAxis_ = true;
  } else if (kind == Context::kCenter) {
    const double radius = line->GetLength();
    CreateOneCenterLine(
        {line->GetOrigin(), radius, FindWidest(face, visited, radius, scan.context, body.placement)}, body);
  }
}

// ---- Axis lines ----

// Axes that share one of them were made at one go: a wider bore across a hole parts its face, and other
// profiles lie between the cylinders of a turned part. All holes of a plate share its flat faces. But no axis
// runs over the hatching of what hides the middle of a bolt.
FaceSet VekDrwPartPostprocessor::ListMadeWith(const AxisCandidate& axis) const {
  const bool hasCuts = request_.section || !request_.breakouts.empty();
  VekListPtrVekFace near =
      VekDrwFaceAnalyzer(axis.faces.front(), request_.plane, view_, axis.link, nullptr).ListTurned(hasCuts);
  for (VekFace* face : axis.faces) near.Append(ListFacesBeside(face));
  FaceSet found;
  for (VekFace* face : near)
    if (!face->GetPlane()) found.Add(face);
  return found;
}

bool VekDrwPartPostprocessor::Unite(AxisCandidate& axis, const AxisCandidate& other) const {
  const bool isMadeWith =
      std::ranges::any_of(other.madeWith.List(), [&](VekFace* face) { return axis.madeWith.Has(face); });
  if (!UniteSegments(axis.line, other.line, tolerance_, isMadeWith ? VekMathInfinite : gap_,
                     request_.version))
    return false;
  for (VekFace* face : other.madeWith.List()) axis.madeWith.Add(face);
  return true;
}

// Axes of several holes in one row become one where they touch.
void VekDrwPartPostprocessor::MergeAxes(std::vector<AxisCandidate> axes) {
  std::vector<std::vector<AxisCandidate>> groups;
  for (const AxisCandidate& axis : axes) {
    auto group = std::find_if(groups.begin(), groups.end(), [&](const auto& candidate) {
      return LieOnOneAxis(candidate.front().line, axis.line, tolerance_);
    });
    if (group == groups.end())
      groups.push_back({axis});
    else
      group->push_back(axis);
  }
  // Groups come in as long as one falls apart.
  for (std::size_t i = 0; i < groups.size(); ++i) {
    if (groups[i].size() > 1)
      for (AxisCandidate& axis : groups[i]) axis.madeWith = ListMadeWith(axis);
    while (groups[i].size() > 1) {
      bool merged = false;
      for (std::size_t member = groups[i].size() - 1; member > 0; --member)
        if (Unite(groups[i].front(), groups[i][member])) {
          groups[i].erase(groups[i].begin() + member);
          merged = true;
        }
      if (merged) continue;
      groups.push_back({groups[i].front()});
      groups[i].erase(groups[i].begin());
    }
  }
  for (const auto& group : groups) CreateOrMergeAxisLine(group.front());
}

void VekDrwPartPostprocessor::Add(const AxisLine& axisLine) {
  placesOfAxes_.Add(axisLine.line, axisLines_.size());
  axisLines_.push_back(axisLine);
}
void VekDrwPartPostprocessor::Add(const CenterLine& line) {
  placesOfCenterLines_.Add(line.center, centerLines_.size());
  centerLines_.push_back(line);
}
void VekDrwPartPostprocessor::Add(const Thread& thread) {
  placesOfThreads_.Add(thread.center, threads_.size());
  threads_.push_back(thread);
}

// S_FALSE when existing axis lines take the axis in. Those of the user stay as they are, and replace
// generated ones.
HRESULT VekDrwPartPostprocessor::CreateOrMergeAxisLine(const AxisCandidate& axis) {
  std::vector<std::size_t> matches;
  bool isUserMade = false;
  for (std::size_t i : placesOfAxes_.Find(axis.line, tolerance_, gap_)) {
    const AxisLine& known = axisLines_[i];
    if (!known.isValid || !LieOnOneAxis(known.line, axis.line, tolerance_)) continue;
    VekMathLine2D united = known.line;
    if (!UniteSegments(united, axis.line, tolerance_, gap_, request_.version)) continue;
    matches.push_back(i);
    isUserMade |= known.isUserMade;
  }
  if (matches.empty()) {
    VekIDrwAxisLine_var created = CreateOneAxisLine(axis);
    if (!created) return E_FAIL;
    AxisLine made = Describe(created);
    made.isUserMade = false;
    Add(made);
    return S_OK;
  }
  if (!isUserMade) {
    if (matches.size() > 1) {
      const auto changed = std::ranges::find_if(
          matches, [&](std::size_t match) { return IsChangedByUser(axisLines_[match].element); });
      if (changed != matches.end()) std::swap(*changed, matches.front());
    }
    AxisLine& first = axisLines_[matches.front()];
    UniteSegments(first.line, axis.line, tolerance_, gap_, request_.version);
    for (std::size_t match : matches)
      UniteSegments(first.line, axisLines_[match].line, tolerance_, gap_, request_.version);
    first.isExtended = true;
    placesOfAxes_.Add(first.line, matches.front());
    matches.erase(matches.begin());
  }
  for (auto match = matches.rbegin(); match != matches.rend(); ++match) {
    if (axisLines_[*match].isUserMade) continue;
    DismissMark(view_, axisLines_[*match].element);
    axisLines_[*match] = {};
  }
  return S_FALSE;
}

namespace {

// The 3D that a new element is tied to.
class Tie {
 public:
  Tie(const VekIView_var& view, const VekIDftLinkableObject_var& link, VekFace* face, const VekBody_var& body)
      : context(view, link) {
    if (VekCntrTopoUtilities::IsK1ZulObject(face))
      k1.emplace(face, body);
    else
      k2.emplace(face, body);
  }
  CntrFactTopoSpecK1* K1() { return k1 ? &*k1 : nullptr; }
  CntrFactTopoSpecK2* K2() { return k2 ? &*k2 : nullptr; }
  CntrFactCtx context;

 private:
  std::optional<CntrFactTopoSpecK1> k1;
  std::optional<CntrFactTopoSpecK2> k2;
};

}  // namespace

VekIDrwAxisLine_var VekDrwPartPostprocessor::CreateOneAxisLine(const AxisCandidate& axis) {
  Trace::DRWRSLT.TraPutLN("VekDrwPartPostprocessor::CreateOneAxisLine -----> On cree une AxisLine ");
  Tie tie(view_, axis.link, axis.faces.front(), axis.body);
  VekIDrwAxisLine_var created;
  VekDrwAxlCtrlThdServices::CreateGenDrwAxisLine(tie.context, tie.K1(), tie.K2(), nullptr, 0, axis.line,
                                                 created.Receive());
  return created;
}

// ---- Center lines and threads ----

template <class Interface>
VekDrwPartPostprocessor::Centered<Interface>::Centered(const VekHandle<Interface>& line) : element(line) {
  VekCell_var cell;
  VekBody_var body;
  VekIDftLinkableObject_var link;
  if (FAILED(line->GetReference(cell, body, link, center, radius))) radius = -1;
  isPublished = VekDrwAxlCtrlThdServices::IsGeneratedSR(line);
}

// A part that comes back brings the mark that the user changed to where the hole behind it has a new one.
template <class Mark>
static Mark* ChooseMark(Mark* known, Mark& other) {
  const bool isBetter = known && known != &other && !IsChangedByUser(known->element);
  return !known || (isBetter && IsChangedByUser(other.element)) ? &other : known;
}

VekDrwPartPostprocessor::CenterLine* VekDrwPartPostprocessor::FindCenterLine(const VekMathPoint2D& center) {
  CenterLine* found = nullptr;
  for (std::size_t i : placesOfCenterLines_.Find(center, tolerance_))
    if (CenterLine& line = centerLines_[i]; line.radius >= 0 && line.center.DistanceTo(center) < tolerance_)
      found = ChooseMark(found, line);
  return found;
}

// Of several threads with one centre the one with that radius, else the first.
VekDrwPartPostprocessor::Thread* VekDrwPartPostprocessor::FindThread(const Circle& circle) {
  Thread *first = nullptr, *same = nullptr;
  for (std::size_t i : placesOfThreads_.Find(circle.center, tolerance_)) {
    Thread& thread = threads_[i];
    if (thread.radius < 0 || thread.center.DistanceTo(circle.center) >= tolerance_) continue;
    if (std::abs(thread.radius - circle.radius) < tolerance_) same = ChooseMark(same, thread);
    if (!first) first = &thread;
  }
  return same ? same : first;
}

void VekDrwPartPostprocessor::TieTo(CenterLine& line, const ShownCircle& circle) {
  Trace::DRWRSLT.TraPutLN(
      "VekDrwPartPostprocessor::ReplaceReference -----> On change la reference d'une CenterLine existante");
  Tie tie(view_, circle.link, circle.face, circle.body);
  VekDrwAxlCtrlThdServices::ReplaceReference(line.element, tie.context, tie.K1(), tie.K2(), nullptr,
                                             circle.center, circle.radius);
  line.center = circle.center;
  placesOfCenterLines_.Add(line.center, &line - centerLines_.data());
  line.radius = circle.radius;
}

// The widest circle of the last update may be hidden now, and a narrower one still be there.
void VekDrwPartPostprocessor::FitCenterLinesToWhatIsSeen() {
  for (CenterLine& line : centerLines_)
    if (line.element && line.widest.face && line.widest.radius < line.radius - tolerance_ &&
        VekDrwAxlCtrlThdServices::IsGenerated(line.element) &&
        !VekDrwAxlCtrlThdServices::WaitsForItsFile(line.element))
      TieTo(line, line.widest);
}

HRESULT VekDrwPartPostprocessor::CreateOneCenterLine(const Circle& circle, const ShownBody& body) {
  VekIModelEvents_var events = container_;
  if (!events) return S_FALSE;
  CenterLine* existing = FindCenterLine(circle.center);
  Thread* thread = FindThread(circle);
  // What an earlier update left may come later, or not at all: a new view does not know it yet.
  if (thread && !thread->isSeen && VekDrwAxlCtrlThdServices::IsGenerated(thread->element)) thread = nullptr;
  constexpr int kOfTechnologicalResult = 0x10;
  VekBaseUnknown_var result;
  if (thread && (VekDrwThreadServices::GetLinkType(thread->element) & kOfTechnologicalResult) &&
      (FAILED(thread->element->GetLinkedObject(result)) || !result))
    thread = nullptr;

  const ShownCircle shown{circle.center, circle.radius, circle.face, body.solid.RetrievedBody, body.link};
  // Beside a thread a new view would have no mark here, either: its hole may be covered by now, or was not
  // threaded before.
  if (existing && (existing->isSeen || !thread || !MayBeRemoved(existing->element))) {
    existing->isSeen = true;
    if (existing->isPublished || !VekDrwAxlCtrlThdServices::IsGenerated(existing->element)) return S_FALSE;
    if (circle.radius > existing->widest.radius) existing->widest = shown;
    if (circle.radius > existing->radius + tolerance_) TieTo(*existing, shown);
    return S_FALSE;
  }
  if (thread) {
    thread->reach = std::max(thread->reach, circle.radius);
    return S_FALSE;
  }

  Trace::DRWRSLT.TraPutLN("VekDrwPartPostprocessor::CreateOneCenterLine -----> On cree une CenterLine ");
  Tie tie(view_, body.link, circle.face, body.solid.RetrievedBody);
  VekIDrwCenterLine_var created;
  VekDrwAxlCtrlThdServices::CreateGenDrwCenterLine(tie.context, tie.K1(), tie.K2(), nullptr, 0, circle.center,
                                                   circle.radius, created.Receive());
  if (!created) return E_FAIL;
  events->ConnectTo(created);
  VekCreate notification(created, container_);
  events->Dispatch(notification);
  Add(CenterLine(created));
  centerLines_.back().isSeen = true;
  centerLines_.back().widest = shown;
  created_.push_back(created);
  return S_OK;
}

// A thread brings a center line of its own.
HRESULT VekDrwPartPostprocessor::CreateOneThread(const Circle& circle, const ShownBody& body) {
  if (CenterLine* existing = FindCenterLine(circle.center);
      existing && !existing->isPublished && existing->radius <= circle.radius &&
      VekDrwAxlCtrlThdServices::IsGenerated(existing->element) &&
      (request_.version >= kThreadsReplaceAllCenterLines ||
       std::find(created_.begin(), created_.end(), existing->element) != created_.end())) {
    DismissMark(view_, existing->element);
    std::erase(created_, existing->element);
    existing->element = nullptr;
    existing->radius = -1;
  }
  if (Thread* thread = FindThread(circle); thread && std::abs(thread->radius - circle.radius) < tolerance_) {
    thread->isSeen = true;
    return S_FALSE;
  }

  Trace::DRWRSLT.TraPutLN("VekDrwPartPostprocessor::CreateOneCenterLine -----> On cree une CenterLine ");
  Tie tie(view_, body.link, circle.face, body.solid.RetrievedBody);
  VekIDrwThread_var created;
  VekDrwAxlCtrlThdServices::CreateGenDrwThread(tie.context, tie.K1(), tie.K2(), circle.feature, 0,
                                               &circle.center, &circle.radius, circle.threadRadius,
                                               created.Receive());
  if (!created) return E_FAIL;
  SetThreadQuadrant(created, circle.isHidden);
  Add(Thread(created));
  threads_.back().isSeen = true;
  return S_OK;
}
