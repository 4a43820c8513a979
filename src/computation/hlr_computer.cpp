#include "computation/hlr_computer.h"

#include "computation/cut_edges.h"
#include "computation/filled_faces.h"
#include "computation/fillet_edges.h"
#include "computation/line_cutter.h"
#include "computation/line_pieces.h"
#include "computation/remove_item.h"
#include "computation/round_borders.h"
#include "interfaces/view_feature.h"
#include "links/generation_context.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/sheets.h"
#include "platform/features/fields.h"
#include "platform/runtime/documents.h"
#include "platform/sketch/curves.h"
#include "platform/styles/standards.h"
#include "startup/switches.h"
#include "startup/traces.h"
#include "startup/view_errors.h"
#include "view_spec/drawn_lines.h"

VEK_EXTENSION(VekDrwHLRComputer, VekStandalone, VekNull)

VekDrwHLRComputer::~VekDrwHLRComputer() {
  Clean();
}

// ---- Set-up ----

static bool ForcesThreadLineType(VekBaseUnknown* view, VekBaseUnknown* feature, int version) {
  constexpr int kJisThreadsLikeIso = 5014005;
  VekIDftElementWithStandard_var element = view;
  VekUnicodeString standard = "ISO";
  if (element) element->GetStandard()->GetString("Name", standard);
  if (!version || standard == "ISO") return false;
  if (standard != "JIS") return true;
  return version < kJisThreadsLikeIso && !VekFields(feature).Has("DrwForceThreadLinetype");
}

// Client applications look for edges that others cover.
static bool MakesCoveredItems(VekBaseUnknown* feature) {
  int mark = 0;
  if (VekIHlrViewLists_var lists = feature) lists->GetMarkedIdentifier(mark);
  const bool areLookedFor =
      VekFields(feature).GetBoolean("DrwForceHLROcclusionDetection") || Switch::DRW_ForceOcclusionDetection;
  return Switch::DRW_CreateOccluded || (mark == VekFindsCoveredEdges && areLookedFor);
}

HRESULT VekDrwHLRComputer::Init(VekBaseUnknown* view, const ViewRequest& request, int filterMask) {
  if (FAILED(VekDrwComputer::Init(view, request))) return E_INVALIDARG;
  ReadDressup();
  sight_ = -request_.plane.GetNormal();
  if (request_.detail) {
    roundEnds_ = std::make_unique<VekDrwSBreakEdgeGenerator>(VekDrwSBreakEdgeGenerator::kDetail);
    roundEnds_->Init(view_, feature_);
  }
  if (request_.section && !request_.section->segments.empty() && !request_.section->spansModel)
    steps_.emplace(*request_.section, request_.plane);
  manager_ = std::make_unique<VekDrwHLRMgr>(view_, feature_, request_, filterMask);
  feature_->InitSearch(0);

  makesCoveredItems_ = MakesCoveredItems(feature_);
  meshOutlines_.emplace(request_.plane);
  cutAreas_.emplace(view_, request_.plane);
  const int linker = Switch::DRW_NO_HLR_LINKER.Integer();
  mergesEdges_ = linker != 1 && linker != 3;
  threads_.emplace(request_.version, ForcesThreadLineType(view_, feature_, request_.version));
  smoothEdges_.emplace(view_, request_.version);
  parameters_->GetExtractionMode(VekIDrwPattern::ClassName(), &generatesPatterns_);
  return S_OK;
}

HRESULT VekDrwHLRComputer::SetGeoFactory(VekGeoFactory* factory, VekPlane* plane) {
  if (!factory || !plane) return E_INVALIDARG;
  geoFactory_ = factory;
  plane_ = plane;
  return S_OK;
}

// ---- Bodies ----

// Its result asks that nothing hide it. Meshes cannot ask.
static bool IsAlwaysVisible(const VekDrwSolStruct& solid) {
  return solid.Body && solid.Inhibits(VekDftGenEngineOption);
}

// Outlines of meshes are numbered, and keep their number when hidden lines are switched on.
bool VekDrwHLRComputer::NeedsHiddenEdges(const Record& record) const {
  return record.hiddenLines || makesCoveredItems_ || Switch::DRW_ALL_HLR || !record.solid->Body ||
         record.solid->BodyClass == VekDrwSolStruct::kThreadInHole ||
         (generatesPatterns_ && !record.faceInfos.empty());
}

HRESULT VekDrwHLRComputer::Add(const HlrBodyInput& input) {
  if (!input.solid) return E_INVALIDARG;
  if (input.solid->Body || input.solid->PolyBody) return AddBody(input);
  auto* rep = VekSysDynamicCast<Vek3DRep>(input.solid->Rep.Get());
  return rep ? AddRep(rep, input) : S_OK;
}

HRESULT VekDrwHLRComputer::AddBody(const HlrBodyInput& input) {
  if (!manager_ || !input.solid) return E_FAIL;
  isExact_ = true;
  const VekDrwSolStruct& solid = *input.solid;
  VekBaseUnknown_var object = solid.Body;
  if (!object) object = solid.PolyBody;
  if (!object || !solid.LinkableFeature) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::AddBody -----> Arguments null");
    return E_INVALIDARG;
  }
  Record record(input);
  record.managerIndex = manager_->AddBody(
      object, input.placement, input.hiddenLines, solid.PriorityGroup.value_or(0),
      solid.Body ? VekBaseUnknown_var(solid.RetrievedBody) : VekBaseUnknown_var(), IsAlwaysVisible(solid));
  if (!record.managerIndex) return S_OK;
  if (!NeedsHiddenEdges(record)) manager_->SkipHidden(record.managerIndex);
  records_.push_back(std::move(record));
  return S_OK;
}

HRESULT VekDrwHLRComputer::AddRep(Vek3DRep* rep, const HlrBodyInput& input) {
  if (!manager_ || !input.solid) return E_FAIL;
  isExact_ = false;
  if (!rep || !input.solid->LinkableFeature) {
    Trace::GEN_DRW_ERR.TraPutLN("GEN_DRW_ERR : VekDrwHLRComputer::AddRep -----> Arguments null");
    return E_INVALIDARG;
  }
  Record record(input);
  record.managerIndex = manager_->AddBody(rep, input.placement, input.hiddenLines, 0, nullptr, false);
  if (record.managerIndex) records_.push_back(std::move(record));
  return S_OK;
}

void VekDrwHLRComputer::AddUndrawn(const HlrBodyInput& input) {
  if (input.solid && input.solid->Geometries.Size()) undrawn_.emplace_back(input);
}

// ---- Computation ----

void VekDrwHLRComputer::Compute() {
  if (!manager_ || failed_) VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), "UnspecifiedViewError"));
  failed_ = true;  // unless all comes to its end
  if (!records_.empty()) ComputePasses();
  NoteUnfilled(FillMarkedFaces(view_, request_, records_, undrawn_, cutAreas_->GetZigZags()));
  WarnOf(unfilled_, "UnfilledFacesWarning", feature_);
  failed_ = false;
  VekListValVekBaseUnknown_var none;
  if (roundEnds_) roundEnds_->GenerateEdges(none, none);
}

// By their parts, each once.
void VekDrwHLRComputer::NoteUnfilled(const std::vector<const Record*>& records) {
  for (const Record* record : records)
    if (const VekUnicodeString name = GetNodeName(record->owner); !unfilled_.Locate(name))
      unfilled_.Append(name);
}

void VekDrwHLRComputer::ComputePasses() {
  manager_->SetGeoFactory(geoFactory_, plane_);
  manager_->Prepare();
  for (;;) {
    const VekDrwHLRMgr::Pass pass = manager_->NextPass();
    if (pass == VekDrwHLRMgr::kEnd) break;
    browser_ = manager_->GetBrowser();
    if (pass == VekDrwHLRMgr::kNothing || !browser_) continue;
    partialEdges_.emplace(view_, request_, dressup_.wavy, plane_);
    edgeDressup_.emplace(request_, dressup_, *browser_, roundEnds_.get(), *partialEdges_);
    KeepLinesApart();
    Project();
    LinePieces lines(view_, plane_, items_, *cutAreas_);
    MoveKinks(std::exchange(borderLines_, {}), lines, VekGetScaleOnPaper(view_));
    for (const std::vector<int>& borders : std::exchange(chordsOfBodies_, {}))
      if (request_.detail->region.IsCircle())
        DrawBorderOnce(SeeFrom(request_.plane, request_.detail->region), borders, lines);
    if (steps_) steps_->Draw(lines, *edgeDressup_);
    partialEdges_->Draw();
    if (generatesPatterns_) NoteUnfilled(cutAreas_->Make(*browser_, items_, partialEdges_->ListStrokes()));
    if (MovesNoLines()) sharedCurves_.MoveOutlinesTo(*SharedOutlines::Of(view_));
  }
  browser_ = nullptr;
}

static bool BoundsDetail(const VekDrwHLRBodyRecord& record, const VekHLRResultBrowser& browser) {
  for (int i = 1; i <= browser.GetNbFaces(); ++i) {
    VekHLRFace* face = browser.GetFace(i);
    const VekDrwHLRBodyRecord::FaceInfo* info = face ? record.FindInfo(*face) : nullptr;
    if (info && VekIDetail_var(info->tool)) return true;
  }
  return false;
}

// Else edges of the model that go on where a border or a step of a section ends would look like it, or the
// other way round. And a line that runs on from one piece of an unfolded section into the next, or from one
// part into a flush one, would belong to the first one alone, and so would what the user changes on it.
// Borders run through all parts.
void VekDrwHLRComputer::KeepLinesApart() {
  hasBorders_ = !request_.breakouts.empty() || request_.operators3D.Size();
  const bool hasPieces = request_.section && request_.section->IsUnfolded();
  const bool hasSteps = steps_ && !hasPieces;
  std::unordered_map<VekBaseUnknown*, int> parts;
  if (DoLinesEndWithParts(feature_))
    for (const Record& record : records_)
      if (record.owner) parts.try_emplace(record.owner->GetImpl(0), static_cast<int>(parts.size()));
  if (!hasBorders_ && !hasPieces && !hasSteps && parts.size() < 2) return;
  for (Record& record : records_) {
    const auto known = record.owner ? parts.find(record.owner->GetImpl(0)) : parts.end();
    const int part = known == parts.end() ? 0 : known->second;
    const SectionSegment* segment = FindPieceOfSection(record, request_);
    const int piece = segment ? static_cast<int>(segment - request_.section->segments.data()) + 1 : 0;
    const bool isCut = !record.faceInfos.empty();
    if ((!piece && !isCut && !part) || !manager_->SetCurrentBody(record.managerIndex)) continue;
    do {
      do {
        const bool isBorder = hasBorders_ && LiesAtBorder(record, *browser_, sight_);
        const bool isAtStep = hasSteps && steps_->LiesAtStep(record, *browser_);
        const int ownPiece = piece && !LiesBetweenPieces(record, *browser_, request_) ? piece : 0;
        const bool runsThrough = isBorder || (request_.detail && isCut && BoundsDetail(record, *browser_));
        browser_->KeepApart(4 * ownPiece + 2 * isAtStep + isBorder, runsThrough ? 0 : part);
      } while (browser_->NextEdge());
    } while (browser_->NextEdgeGroup());
  }
  browser_->Evaluate(0);
}

void VekDrwHLRComputer::Project() {
  // Fillets come last: they are cut back at the edges of the others.
  for (bool fillets : {false, true})
    for (Record& record : records_)
      if (record.Is(Record::kFillet) == fillets) ProjectBody(record);
  Trace::GEN_DRW_RSLT.TraPutXLN(
      4, VekUnicodeString("GEN_DRW_RSLT : VekDrwHLRComputer::Project -----> Nb GenItem "
                          "Generes : ") +
             VekUnicodeString().BuildFromNum(static_cast<int>(items_.size())));
}

void VekDrwHLRComputer::ProjectBody(Record& record) {
  if (!manager_->SetCurrentBody(record.managerIndex)) return;
  if (record.solid->BodyClass == VekDrwSolStruct::kThread && record.hiddenLines == VekDrwAutomaticHiddenLines)
    return;
  if (record.IsThread() && !threads_->BeginBody(record)) return;

  const bool isMesh = !record.solid->Body && record.solid->PolyBody;
  std::vector<int> chords;  // that end a detail
  if (isMesh) meshOutlines_->BeginBody(record.solid->PolyBody->GetPolyBody(), record.placement);
  meshedFaces_.emplace(record);
  do {
    if (isMesh && browser_->IsSilhouette()) outlineTag_ = meshOutlines_->FindTag(*browser_);
    do {
      const VekIDrawItem_var item = CreateItem(record);
      const int position = item ? static_cast<int>(items_.size()) : -1;
      if (generatesPatterns_) cutAreas_->AddEdge(record, *browser_, position);
      if (steps_) steps_->AddEdge(record, *browser_, position);
      if (!item) continue;
      if (record.IsThread()) {
        threads_->Add(item);
        cutAreas_->PassOver(position);
      }
      if (hasBorders_ && LiesAtBorder(record, *browser_, sight_)) borderLines_.push_back(position);
      items_.push_back(item);
      edgeDressup_->Dress(record, *item);
      if (isMesh && MovesNoLines()) meshedFaces_->AddLine(item, *browser_, *SharedOutlines::Of(view_));
      // Round ones that the modeler could not cut have many plane sides.
      const bool isChord = isMesh || IDMLine2D_var(item);
      if (isChord && edgeDressup_->IsBorderOfDetail()) chords.push_back(position);
      if (record.Is(Record::kFillet) && !FinishFilletLine(record, browser_->Get3DEdge(), item, feature_))
        RemoveItem(item);
    } while (browser_->NextEdge());
  } while (browser_->NextEdgeGroup());
  if (record.IsThread()) threads_->EndBody();
  if (!chords.empty()) chordsOfBodies_.push_back(std::move(chords));
}

// Else it would stay with the drawing for ever: it goes along with the last curve that stands on it.
void VekDrwHLRComputer::RemoveUnusedPlane() {
  if (!geoFactory_ || !plane_ || !items_.empty()) return;
  try {
    geoFactory_->Remove(plane_);
  } catch (const VekErrorPtr<VekError>&) {  // something does stand on it
  }
}

HRESULT VekDrwHLRComputer::Clean() {
  browser_ = nullptr;
  RemoveUnusedPlane();
  sharedCurves_ = {};
  edgeDressup_.reset();
  meshedFaces_.reset();
  partialEdges_.reset();
  threads_.reset();
  items_.clear();
  borderLines_.clear();
  chordsOfBodies_.clear();
  steps_.reset();
  records_.clear();
  undrawn_.clear();
  cutAreas_.reset();
  unfilled_.RemoveAll();
  manager_.reset();
  roundEnds_.reset();
  geoFactory_ = nullptr;
  plane_ = nullptr;
  failed_ = false;
  return S_OK;
}
