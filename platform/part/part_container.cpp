#include "platform/geometry/kernel.h"
#include "platform/part/naming.h"
#include "platform/part/part_model.h"

using vek::Attributes;

VEK_EXTENSION(VekPrtCont, VekStandalone)
VEK_ANSWERS(VekPrtCont, VekIPrtContainer)
VEK_ANSWERS(VekPrtCont, VekIPrtFactory)
VEK_CREATES(VekPrtCont)

// Profile, positions and edges are inputs too: whoever changes them gets a new shape.
// clang-format off
VEK_FEATURE_TYPES(part,
  {.name = "MechanicalPart", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Bodies", .kind = VekComponentAttribute, .list = true, .input = true}},
   .label = "Part"},
  {.name = "MechanicalTool", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Features", .kind = VekComponentAttribute, .list = true, .input = true},
                  {.name = "BodyTag", .kind = VekIntegerAttribute},
                  {.name = "FaceNames", .kind = VekStringAttribute}},
   .label = "Body"},
  {.name = "HybridBody", .base = "MechanicalTool", .catalog = "PartCatalog.feat", .label = "Hybrid Body"},
  {.name = "GSMTool", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Features", .kind = VekComponentAttribute, .list = true, .input = true},
                  {.name = "BodyTag", .kind = VekIntegerAttribute},
                  {.name = "FaceNames", .kind = VekStringAttribute}},
   .label = "Geometrical Set"},
  {.name = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Deactivated", .kind = VekBooleanAttribute, .value = false, .input = true}}},
  {.name = "Prism", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Outline", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Plane", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Support", .kind = VekStringAttribute, .input = true}}},
  {.name = "Pad", .base = "Prism", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Length", .kind = VekRealAttribute, .input = true}}},
  {.name = "Pocket", .base = "Prism", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Depth", .kind = VekRealAttribute, .input = true}}},
  {.name = "ThreadedFeature", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "ThreadText", .kind = VekStringAttribute, .input = true},
                  {.name = "ThreadDiameter", .kind = VekRealAttribute, .input = true},
                  {.name = "ThreadDepth", .kind = VekRealAttribute, .input = true}}},
  {.name = "Hole", .base = "ThreadedFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Position", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Direction", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Diameter", .kind = VekRealAttribute, .input = true},
                  {.name = "Depth", .kind = VekRealAttribute, .input = true}}},
  {.name = "VekTRThread", .base = "ThreadedFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Face", .kind = VekStringAttribute, .input = true}},
   .label = "Thread"},
  {.name = "EdgeFillet", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Edges", .kind = VekStringAttribute, .list = true, .input = true},
                  {.name = "Radius", .kind = VekRealAttribute, .input = true}},
   .label = "Fillet"},
  {.name = "RectPattern", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Source", .kind = VekFeatureAttribute, .input = true},
                  {.name = "Step1", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Step2", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Count1", .kind = VekIntegerAttribute, .value = 1, .input = true},
                  {.name = "Count2", .kind = VekIntegerAttribute, .value = 1, .input = true}},
   .label = "Pattern"},
  {.name = "Import", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "SourceTag", .kind = VekIntegerAttribute, .input = true}}})
// clang-format on

// ---- Attributes ----

std::vector<VekISpecObject_var> Attributes::Features(const char* name) const {
  std::vector<VekISpecObject_var> features;
  if (VekISpecAttribute_var attribute = feature_->GetAttribute(name))
    for (const VekBaseUnknown_var& feature : attribute->ListComponents(VekISpecObject::ClassName()))
      features.emplace_back(feature);
  return features;
}

void Attributes::SetTriple(const char* name, const gp_XYZ& value) {
  VekISpecAttribute_var attribute = feature_->GetAttribute(name);
  for (int i = 1; i <= 3; ++i) attribute->SetDouble(value.Coord(i), i);
}

// ---- Profiles ----

VekProfile& VekProfile::AddLine(const VekMathPoint2D& from, const VekMathPoint2D& to) {
  pieces_.push_back({false, {from.GetX(), from.GetY(), to.GetX(), to.GetY()}});
  return *this;
}
VekProfile& VekProfile::AddArc(const VekMathPoint2D& center, double radius, double from, double to) {
  pieces_.push_back({true, {center.GetX(), center.GetY(), radius, from, to}});
  return *this;
}
VekProfile& VekProfile::AddPolygon(const std::vector<VekMathPoint2D>& corners) {
  for (std::size_t i = 0; i < corners.size(); ++i) AddLine(corners[i], corners[(i + 1) % corners.size()]);
  return *this;
}
VekProfile& VekProfile::AddRectangle(const VekMathPoint2D& low, const VekMathPoint2D& high) {
  return AddPolygon({low, {high.GetX(), low.GetY()}, high, {low.GetX(), high.GetY()}});
}

// ---- Container ----

VekISpecObject_var VekPrtCont::GetPart() {
  return GetFromTag(1);
}  // the first feature of every part

VekISpecObject_var VekPrtCont::AddTool(const char* type, const VekUnicodeString& name) {
  VekISpecObject_var tool;
  if (FAILED(VekOsmSUHandler(type).Instanciate(tool, this))) return nullptr;
  GetPart()->GetAttribute("Bodies")->SetSpecObject(tool);
  if (!name.IsEmpty()) tool->SetDisplayName(name);
  return tool;
}
VekISpecObject_var VekPrtCont::CreateBody(const VekUnicodeString& name) {
  return AddTool("MechanicalTool", name);
}
VekISpecObject_var VekPrtCont::CreateGeometricalSet(const VekUnicodeString& name) {
  return AddTool("GSMTool", name);
}

VekISpecObject_var VekPrtCont::AddFeature(VekISpecObject* body, const char* type) {
  if (!VekIBasicTool_var(body) || !GetTag(body)) return nullptr;
  VekISpecObject_var feature;
  if (FAILED(VekOsmSUHandler(type).Instanciate(feature, this))) return nullptr;
  body->GetAttribute("Features")->SetSpecObject(feature);
  return feature;
}

namespace {

void SetProfile(VekISpecObject* feature, const VekProfile& profile) {
  VekISpecAttribute_var outline = feature->GetAttribute("Outline"), plane = feature->GetAttribute("Plane");
  for (const VekProfile::Piece& piece : profile.GetPieces()) {
    outline->SetDouble(piece.isArc);
    for (double number : piece.numbers) outline->SetDouble(number);
  }
  gp_Ax3 axes = vek::kernel::ToKernel(profile.GetPlane());
  for (const gp_XYZ& triple : {axes.Location().XYZ(), axes.Direction().XYZ(), axes.XDirection().XYZ()})
    for (int i = 1; i <= 3; ++i) plane->SetDouble(triple.Coord(i));
  if (auto* support = VekPrtCellName::Of(profile.GetSupport()))
    Attributes(feature).Set("Support", support->GetText());
}

void SetThread(VekISpecObject* feature, const VekThreadData& thread) {
  Attributes values(feature);
  values.Set("ThreadText", thread.text);
  values.Set("ThreadDiameter", thread.diameter);
  values.Set("ThreadDepth", thread.depth);
}

}  // namespace

VekISpecObject_var VekPrtCont::CreatePad(VekISpecObject* body, const VekProfile& profile, double length) {
  VekISpecObject_var pad = AddFeature(body, "Pad");
  if (!pad) return nullptr;
  SetProfile(pad, profile);
  Attributes(pad).Set("Length", length);
  return pad;
}

VekISpecObject_var VekPrtCont::CreatePocket(VekISpecObject* body, const VekProfile& profile, double depth) {
  VekISpecObject_var pocket = AddFeature(body, "Pocket");
  if (!pocket) return nullptr;
  SetProfile(pocket, profile);
  Attributes(pocket).Set("Depth", depth);
  return pocket;
}

VekISpecObject_var VekPrtCont::CreateHole(VekISpecObject* body, const VekMathPoint& position,
                                          const VekMathDirection& intoMaterial, double diameter, double depth,
                                          const VekThreadData* thread) {
  VekISpecObject_var hole = AddFeature(body, "Hole");
  if (!hole) return nullptr;
  Attributes values(hole);
  values.SetTriple("Position", vek::kernel::ToKernel(position).XYZ());
  values.SetTriple("Direction", vek::kernel::ToKernel(intoMaterial).XYZ());
  values.Set("Diameter", diameter);
  values.Set("Depth", depth);
  if (thread) SetThread(hole, *thread);
  return hole;
}

VekISpecObject_var VekPrtCont::CreateThread(VekIBRepAccess* cylinder, const VekThreadData& thread) {
  auto* name = VekPrtCellName::Of(cylinder);
  VekISpecObject_var feature = name ? AddFeature(name->GetBodyFeature(), "VekTRThread") : nullptr;
  if (!feature) return nullptr;
  Attributes(feature).Set("Face", name->GetText());
  SetThread(feature, thread);
  return feature;
}

VekISpecObject_var VekPrtCont::CreateFillet(const VekListValVekIBRepAccess_var& edges, double radius) {
  auto* first = edges.Size() ? VekPrtCellName::Of(edges[1]) : nullptr;
  VekISpecObject_var fillet = first ? AddFeature(first->GetBodyFeature(), "EdgeFillet") : nullptr;
  if (!fillet) return nullptr;
  VekISpecAttribute_var names = fillet->GetAttribute("Edges");
  for (const VekIBRepAccess_var& edge : edges)
    if (auto* name = VekPrtCellName::Of(edge)) names->SetString(name->GetText());
  Attributes(fillet).Set("Radius", radius);
  return fillet;
}

VekISpecObject_var VekPrtCont::CreatePattern(VekISpecObject* feature, const VekPatternRow& first,
                                             const VekPatternRow& second) {
  VekISpecObject_var pattern = feature ? AddFeature(feature->GetFather(), "RectPattern") : nullptr;
  if (!pattern) return nullptr;
  Attributes values(pattern);
  values.Set("Source", feature);
  values.SetTriple("Step1", vek::kernel::ToKernel(first.step).XYZ());
  values.SetTriple("Step2", vek::kernel::ToKernel(second.step).XYZ());
  values.Set("Count1", first.count);
  values.Set("Count2", second.count);
  return pattern;
}

VekISpecObject_var VekPrtCont::CreateImport(VekISpecObject* body, VekBody* source) {
  VekISpecObject_var feature = source ? AddFeature(body, "Import") : nullptr;
  if (!feature) return nullptr;
  VekGeoFactory_var factory = GetGeometricContainer();
  VekBody_var copy = vek::kernel::CreateBody(factory, vek::kernel::ShapeOf(source));
  Attributes(feature).Set("SourceTag", static_cast<int>(copy->GetPersistentTag()));
  return feature;
}

VekUnicodeString VekPrtCont::GetLinkName(VekBaseUnknown* member) {
  auto* name = VekPrtCellName::Of(member);
  if (!name) return VekFeatureContainer::GetLinkName(member);
  return VekFeatureContainer::GetLinkName(name->GetBodyFeature()) + ":" + name->GetText();
}

VekBaseUnknown_var VekPrtCont::FindLinked(const VekUnicodeString& linkName) {
  const std::string& text = linkName.ToStdString();
  std::size_t colon = text.find(':');
  VekBaseUnknown_var member = VekFeatureContainer::FindLinked(text.substr(0, colon));
  if (colon == std::string::npos || !member) return member;
  return new VekPrtCellName(VekISpecObject_var(member), text.substr(colon + 1));
}

// ---- Services ----

VekDocument_var VekPartServices::CreatePart(const VekUnicodeString& name) {
  VekDocument_var document = new VekDocument("VekPart");
  VekHandle<VekPrtCont> container = new VekPrtCont;
  document->AddContainer(container);
  document->AddContainer(VekContainer_var(VekCreateGeoFactory()));
  VekISpecObject_var part;
  VekOsmSUHandler("MechanicalPart").Instanciate(part, container);
  part->SetDisplayName(name);
  container->CreateBody("");
  return document;
}

VekISpecObject_var VekPartServices::GetMainBody(VekDocument* part) {
  VekIPrtContainer_var container = part ? part->GetSpecContainer() : nullptr;
  return container ? Attributes(container->GetPart()).Feature("Bodies") : nullptr;
}

HRESULT VekPartServices::SetActive(VekISpecObject* feature, bool active) {
  if (!VekIShapeBuilder_var(feature)) return E_INVALIDARG;
  Attributes(feature).Set("Deactivated", !active);
  return S_OK;
}
