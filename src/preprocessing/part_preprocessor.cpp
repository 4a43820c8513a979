#include "preprocessing/part_preprocessor.h"

#include <map>

#include "platform/sketch/sketches.h"
#include "preprocessing/fillet_operator.h"
#include "preprocessing/profile_tools.h"
#include "preprocessing/screw_tools.h"
#include "preprocessing/section_tools.h"
#include "startup/update_monitor.h"
#include "startup/view_errors.h"

void VekDrwPartPreprocessor::Fail(const char* reason) const {
  auto* error = new VekDrwViewError(VekBaseUnknown_var(view_), "UnspecifiedViewError");
  error->SetMoreInfo(reason);
  VekThrow(error);
}

// Of all bodies, where the view shows them.
static VekMathBox GetModelBox(const DocumentInstances& instances) {
  VekMathBox model;
  for (const auto& instance : instances) {
    if (!instance) continue;
    for (const auto& solid : instance->GetSolids()) {
      const VekMathBox box = solid ? GetBoxOf(*solid) : VekMathBox();
      for (int i = 0; i < 8 && !box.IsEmpty(); ++i)
        model.AddPoint(instance->GetPlacementOf(*solid) * box.GetCorner(i));
    }
  }
  return model;
}

// In the order in which they cut.
VekDrwPartPreprocessor::Rules VekDrwPartPreprocessor::ListRules(const DocumentInstances& instances) const {
  VekDftUpdateMonitor* monitor = VekDftUpdateMonitor::GetUpdateMonitor();
  auto isOn = [&](VekDftUpdateInhibitor::Enum kind) { return !monitor->GetInhibitorState(kind); };
  Rules rules;
  if (isOn(VekDftUpdateInhibitor::SectionOperator) && request_.section) {
    const SectionProfile& section = *request_.section;
    if (!HasLength(section)) VekThrow(new VekDrwViewError(VekBaseUnknown_var(view_), "SectionProfileError"));
    const VekMathBox model = GetModelBox(instances);
    if (section.type == VekSectionFacesOnly)
      rules.push_back(std::make_unique<VekDrwSectionCutOperator>(section, model, request_.version));
    else if (section.version & SectionProfile::kCurrentTools)
      rules.push_back(std::make_unique<VekDrwSectionPartTools>(section, model, request_.version));
    else
      rules.push_back(std::make_unique<VekSectionPartTools>(section, model, request_.version));
  }
  // Quick details cut the drawn lines, not the bodies.
  if (isOn(VekDftUpdateInhibitor::DetailOperator) && request_.detail && !request_.detail->isQuick) {
    if (request_.detail->region.IsEmpty()) Fail("The profile of the detail is not closed, or missing.");
    rules.push_back(std::make_unique<VekDetailPartTools>(*request_.detail, request_.version));
  }
  if (isOn(VekDftUpdateInhibitor::BreakoutOperators))
    for (const BreakoutRequest& breakout : request_.breakouts) {
      if (breakout.region.IsEmpty()) Fail("The profile of a breakout is not closed, or missing.");
      rules.push_back(std::make_unique<VekBreakoutPartTools>(breakout, view_, request_.version));
    }
  return rules;
}

// Where nothing is opened, no thread shows.
std::unique_ptr<CuttingRule> VekDrwPartPreprocessor::FindScrewsIn(const Rules& cuts) const {
  auto isCut = [&](const VekDocumentInstance& owner, const VekDrwSolStruct& screw) {
    const VekMathTransformation toView = owner.GetPlacementOf(screw);
    return std::any_of(cuts.begin(), cuts.end(), [&](const auto& rule) {
      const std::vector<CuttingRule::Cut> made = rule->GetCuts(owner, screw);
      return std::any_of(made.begin(), made.end(), [&](const CuttingRule::Cut& cut) {
        return cut.shape && cut.shape->Meet(GetBoxOf(screw), toView).place == CuttingShape::Meeting::kReached;
      });
    });
  };
  auto screws = std::make_unique<VekDrwScrewNutPartTools>(request_.version);
  for (std::size_t i = 0; i < threads_.simplifiedBodies.size(); ++i) {
    VekDrwSolStruct screw;
    screw.Body = threads_.simplifiedBodies[i];
    const VekDocumentInstance& owner = *threads_.simplifiedOwners[i];
    if (isCut(owner, screw)) screws->Add(screw.Body, owner.GetPlacementOf(screw), owner);
  }
  return screws;
}

// Meshes may come without a document that could hold the tools.
static VekGeoFactory_var FindFactory(const VekDocumentInstance& instance,
                                     const VekGeoFactory_var& ofDrawing) {
  const VekGeoFactory_var ofPart = instance.GetGeoFactory();
  return ofPart ? ofPart : ofDrawing;
}

// A source may want no part in a bridge view: then its own is drawn as it is, where it is. Raster views show
// all in pieces.
bool VekDrwPartPreprocessor::StaysOut(const VekDocumentInstance& instance) const {
  const SolidRecords& solids = instance.GetSolids();
  return request_.section && request_.section->unfolding == VekSectionBridge &&
         request_.mode != VekDrwApproximateMode &&
         std::any_of(solids.begin(), solids.end(),
                     [](const auto& solid) { return solid && solid->Inhibits(VekDftGenUnfoldedSection); });
}

// Documents number what enters them, and so take their instances one after another: where several operators
// cut, no round has two of one document.
std::vector<VekDrwPartPreprocessor::Round> VekDrwPartPreprocessor::FormRounds(
    const DocumentInstances& instances, std::size_t operators) const {
  const VekGeoFactory_var ofDrawing = GetDrawingFactory(view_);
  std::vector<Round> rounds;
  std::map<const void*, std::size_t> next;  // of each factory
  for (const auto& instance : instances) {
    if (!instance || StaysOut(*instance)) continue;
    const VekGeoFactory_var factory = FindFactory(*instance, ofDrawing);
    const std::size_t round = operators > 1 ? next[factory.Get()]++ : 0;
    if (round == rounds.size()) rounds.emplace_back();
    rounds[round].emplace_back(instance.get(), factory);
  }
  return rounds;
}

void VekDrwPartPreprocessor::Announce(CuttingRule& rule, const Round& round, BodyCutter& cutter) {
  for (const auto& [instance, factory] : round)
    for (const auto& solid : instance->GetSolids()) {
      if (!solid) continue;
      for (const CuttingRule::Cut& cut : rule.GetCuts(*instance, *solid))
        if (cut.shape && !cut.within)
          cutter.Announce(solid, factory, instance->GetPlacementOf(*solid), *cut.shape, cut.stays);
    }
}

HRESULT VekDrwPartPreprocessor::ProcessParts(const DocumentInstances& instances) {
  Rules rules = ListRules(instances);
  // They stand in the folded model, and so come first.
  if (!threads_.simplifiedBodies.empty()) rules.insert(rules.begin(), FindScrewsIn(rules));
  const std::vector<Round> rounds = FormRounds(instances, rules.size());
  BodyCutter cutter;
  FilletLines fillets(view_, request_);
  // The first operator finds all bodies as they are.
  for (const Round& round : rounds)
    if (!rules.empty()) Announce(*rules.front(), round, cutter);
  for (const Round& round : rounds) {
    for (const auto& rule : rules) {
      if (rule != rules.front()) Announce(*rule, round, cutter);
      cutter.WorkOutAnnounced();
      for (const auto& [instance, factory] : round) ApplyRule(*rule, *instance, factory, cutter, report_);
    }
    for (const auto& [instance, factory] : round) fillets.AddTo(*instance);
  }
  return report_.LeftOutMeshes() ? S_FALSE : S_OK;
}

// ---- One pass ----

// Corners and the middles of edges tell at once what the modeler needs seconds for.
static bool HasPointIn(const VekDrwSolStruct& solid, const VekMathTransformation& toView,
                       const CuttingShape& shape) {
  for (int dimension = 0; solid.Body && dimension < 2; ++dimension) {
    VekListPtrVekCell cells;
    solid.Body->GetCells(dimension, cells);
    for (VekCell* cell : cells) {
      VekMathPoint point;
      VekMathBox box;
      if (FAILED(cell->GetMathPoint(point))) continue;
      box.AddPoint(point);
      if (shape.Meet(box, toView).place == CuttingShape::Meeting::kInside) return true;
    }
  }
  return false;
}

void ApplyRule(CuttingRule& rule, VekDocumentInstance& instance, const VekGeoFactory_var& factory,
               BodyCutter& cutter, CutReport& report) {
  SolidRecords results;
  auto liesIn = [&](const std::shared_ptr<VekDrwSolStruct>& solid, const CuttingShape& shape) {
    if (HasPointIn(*solid, instance.GetPlacementOf(*solid), shape)) return true;
    try {
      return cutter.Cut(solid, factory, instance.GetPlacementOf(*solid), shape, ViewRegion::kInside) !=
             nullptr;
    } catch (const VekErrorPtr<VekDrwCutError>&) {
      return true;  // it needs no cut to be drawn
    }
  };
  auto cutOne = [&](const std::shared_ptr<VekDrwSolStruct>& solid, const CuttingRule::Cut& cut) {
    if (cut.within && !liesIn(cut.carrier ? cut.carrier : solid, *cut.within)) return;
    auto result = solid;
    if (cut.shape) try {
        result = cutter.Cut(solid, factory, instance.GetPlacementOf(*solid), *cut.shape, cut.stays);
      } catch (const VekErrorPtr<VekDrwCutError>& error) {
        report.Add(instance, *solid, error->cut, rule.GetOperator());
        return;
      }
    if (solid->Body && result && !result->Body) report.AddMeshed(instance, *solid);
    if (result && (cut.unfolding || cut.profileElement)) {
      result = std::make_shared<VekDrwSolStruct>(*result);
      result->ToolTransformation = cut.unfolding;
      result->ProfileElement = cut.profileElement;
      if (cut.provenance) result->ProvenanceObject = cut.provenance;
    }
    if (result) results.push_back(result);
  };
  for (const auto& solid : instance.GetSolids())
    if (solid)
      for (const CuttingRule::Cut& cut : rule.GetCuts(instance, *solid)) cutOne(solid, cut);
  instance.SetSolids(std::move(results));
}
