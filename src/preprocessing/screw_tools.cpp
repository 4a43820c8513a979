#include "preprocessing/screw_tools.h"

static VekMathBox Place(const VekMathBox& box, const VekMathTransformation& toView) {
  VekMathBox placed;
  for (int i = 0; i < 8; ++i) placed.AddPoint(toView * box.GetCorner(i));
  return placed;
}

void VekDrwScrewNutPartTools::Add(const VekBody_var& body, const VekMathTransformation& toView,
                                  const VekDocumentInstance& owner) {
  VekMathBox box;
  body->GetBoundingBox(box);
  if (box.IsEmpty()) return;
  const int kind = kinds_.try_emplace(body, static_cast<int>(kinds_.size())).first->second;
  screws_.push_back({body, kind, toView, Place(box, toView), &owner});
  shapes_.try_emplace(&owner, screws_, &owner, version_);
}

std::vector<CuttingRule::Cut> VekDrwScrewNutPartTools::GetCuts(const VekDocumentInstance& instance,
                                                               const VekDrwSolStruct& solid) {
  using Solid = VekDrwSolStruct;
  const bool staysWhole = solid.Flags & (Solid::kExcluded | Solid::kNoScrewNut | Solid::kUncutInSections |
                                         Solid::kUncutInSections2);
  if (staysWhole) return {{nullptr, ViewRegion::kOutside}};
  const VekDocumentInstance* owner = shapes_.count(&instance) ? &instance : nullptr;
  return {{&shapes_.try_emplace(owner, screws_, owner, version_).first->second, ViewRegion::kOutside}};
}

// ---- Their shape ----

std::vector<const VekDrwScrewNutPartTools::Screw*> VekDrwScrewNutPartTools::Screws::FindNear(
    const VekMathBox& body, const VekMathTransformation& toView) const {
  const VekMathBox inView = Place(body, toView);
  std::vector<const Screw*> near;
  for (const Screw& screw : all_)
    if (screw.owner != except_ && screw.inView.Intersects(inView)) near.push_back(&screw);
  return near;
}

CuttingShape::Meeting VekDrwScrewNutPartTools::Screws::Meet(const VekMathBox& box,
                                                            const VekMathTransformation& toView) const {
  const PlacedBox body(box, toView);
  Meeting meeting{Meeting::kOutside, {}};
  for (const Screw* screw : FindNear(box, toView)) {
    meeting.place = Meeting::kReached;
    const VekMathTransformation& place = screw->toView;
    for (const VekMathVector& axis : {VekMathVector(1, 0, 0), {0, 1, 0}, {0, 0, 1}})
      body.Describe(screw->kind, place * VekMathPoint(), place * axis, 0, meeting.faces);
  }
  return meeting;
}

std::shared_ptr<CuttingTool> VekDrwScrewNutPartTools::Screws::Make(
    const VekGeoFactory_var& factory, const VekMathBox& box, const VekMathTransformation& toView) const {
  auto tool = std::make_shared<CuttingTool>(factory);
  const VekMathTransformation toBody = toView.Inverse();
  const VekBody_var all = factory->CreateBody();
  tool->SetBody(all);
  for (const Screw* screw : FindNear(box, toView)) {
    VekTransfoManager mover(toBody * screw->toView, factory, 10);
    mover.Add(screw->body);
    mover.Run();
    const VekBody_var placed = mover.ReadImage(screw->body);
    for (int domain = 1; placed && domain <= placed->GetNbDomains(); ++domain)
      all->AddDomain(placed->GetDomain(domain));
    if (placed) placed->remove(0);
  }
  VekDrwFacStruct face;
  face.Maker = FaceMaker::kScrew;
  face.GenerationVersion = version_;
  VekListPtrVekFace faces;
  all->GetCells(2, faces);
  for (VekFace* one : faces) tool->NameFaces(one, face);
  return tool;
}
