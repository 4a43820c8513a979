#include "platform/geometry/kernel.h"
#include "platform/part/naming.h"
#include "platform/part/part_model.h"
#include "platform/sketch/planes.h"

VEK_EXTENSION(VekPrtCont, VekStandalone)
VEK_ANSWERS(VekPrtCont, VekIPrtContainer)
VEK_ANSWERS(VekPrtCont, VekIPrtFactory)
VEK_CREATES(VekPrtCont)

// clang-format off
VEK_FEATURE_TYPES(part,
  {.name = "MechanicalPart", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Bodies", .kind = VekComponentAttribute, .list = true, .input = true}},
   .label = "Part"},
  {.name = "PartTool", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Features", .kind = VekComponentAttribute, .list = true, .input = true},
                  {.name = "BodyTag", .kind = VekIntegerAttribute},
                  {.name = "BuiltStamp", .kind = VekIntegerAttribute},
                  {.name = "FaceNames", .kind = VekStringAttribute}}},
  {.name = "MechanicalTool", .base = "PartTool", .catalog = "PartCatalog.feat", .label = "Body"},
  {.name = "HybridBody", .base = "MechanicalTool", .catalog = "PartCatalog.feat", .label = "Hybrid Body"},
  {.name = "GSMTool", .base = "PartTool", .catalog = "PartCatalog.feat", .label = "Geometrical Set"},
  {.name = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Deactivated", .kind = VekBooleanAttribute, .value = false, .input = true}}},
  {.name = "Prism", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Profile", .kind = VekFeatureAttribute, .input = true}}},
  {.name = "PartSketch", .base = "Sketch", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Support", .kind = VekStringAttribute}},
   .label = "Sketch"},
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
   .attributes = {{.name = "Edges", .kind = VekStringAttribute, .input = true},
                  {.name = "Radius", .kind = VekRealAttribute, .input = true}},
   .label = "Fillet"},
  {.name = "RectPattern", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Source", .kind = VekFeatureAttribute, .input = true},
                  {.name = "Step1", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Step2", .kind = VekRealAttribute, .list = true, .input = true},
                  {.name = "Count1", .kind = VekIntegerAttribute, .value = 1, .input = true},
                  {.name = "Count2", .kind = VekIntegerAttribute, .value = 1, .input = true}},
   .label = "Pattern"},
  {.name = "AxisSystem", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "Origin", .kind = VekRealAttribute, .list = true, .input = true}},
   .label = "Axis System"},
  {.name = "Import", .base = "ShapeFeature", .catalog = "PartCatalog.feat",
   .attributes = {{.name = "SourceTag", .kind = VekIntegerAttribute, .input = true}}})
// clang-format on

gp_XYZ vek::ReadTriple(VekBaseUnknown* feature, const char* attribute) {
  VekRawColldouble numbers = VekFields(feature).GetDoubles(attribute);
  return numbers.Size() < 3 ? gp_XYZ() : gp_XYZ(numbers[1], numbers[2], numbers[3]);
}

// ---- Container ----

VekISpecObject_var VekPrtCont::GetPart() {
  constexpr int kFirst = 1;
  return GetFromTag(kFirst);
}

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

VekISketch_var VekPrtCont::CreateSketch(VekISpecObject* body, const VekMathPlane& plane,
                                        VekIBRepAccess* support) {
  VekISpecObject_var sketch = AddFeature(body, "PartSketch");
  if (!sketch) return nullptr;
  VekSetSketchPlane(sketch, plane);
  if (auto* face = VekPrtCellName::Of(support)) VekFields(sketch).SetString("Support", face->GetText());
  return sketch;
}

VekISpecObject_var VekPrtCont::AddPrism(const char* type, VekISketch* profile, const char* extent,
                                        double value) {
  VekISpecObject_var sketch = profile;
  VekISpecObject_var prism = sketch ? AddFeature(sketch->GetFather(), type) : nullptr;
  if (!prism) return nullptr;
  VekFields(prism).SetLink("Profile", sketch);
  VekFields(prism).SetDouble(extent, value);
  vek::ConstrainValues(prism);
  return prism;
}
VekISpecObject_var VekPrtCont::CreatePad(VekISketch* profile, double length) {
  return AddPrism("Pad", profile, "Length", length);
}
VekISpecObject_var VekPrtCont::CreatePocket(VekISketch* profile, double depth) {
  return AddPrism("Pocket", profile, "Depth", depth);
}

static void SetThread(VekISpecObject* feature, const VekThreadData& thread) {
  VekFields values(feature);
  values.SetString("ThreadText", thread.text);
  values.SetDouble("ThreadDiameter", thread.diameter);
  values.SetDouble("ThreadDepth", thread.depth);
}

static VekRawColldouble ListOf(const VekMathCoordinates& triple) {
  return {triple.GetX(), triple.GetY(), triple.GetZ()};
}

VekISpecObject_var VekPrtCont::CreateHole(VekISpecObject* body, const VekMathPoint& position,
                                          const VekMathDirection& intoMaterial, double diameter, double depth,
                                          const VekThreadData* thread) {
  VekISpecObject_var hole = AddFeature(body, "Hole");
  if (!hole) return nullptr;
  VekFields values(hole);
  values.SetDoubles("Position", ListOf(position));
  values.SetDoubles("Direction", ListOf(intoMaterial));
  values.SetDouble("Diameter", diameter);
  values.SetDouble("Depth", depth);
  if (thread) SetThread(hole, *thread);
  vek::ConstrainValues(hole);
  return hole;
}

VekISpecObject_var VekPrtCont::CreateThread(VekIBRepAccess* cylinder, const VekThreadData& thread) {
  auto* name = VekPrtCellName::Of(cylinder);
  VekISpecObject_var feature = name ? AddFeature(name->GetBodyFeature(), "VekTRThread") : nullptr;
  if (!feature) return nullptr;
  VekFields(feature).SetString("Face", name->GetText());
  SetThread(feature, thread);
  vek::ConstrainValues(feature);
  return feature;
}

VekISpecObject_var VekPrtCont::CreateFillet(const VekListValVekIBRepAccess_var& edges, double radius) {
  auto* first = edges.Size() ? VekPrtCellName::Of(edges[1]) : nullptr;
  VekISpecObject_var fillet = first ? AddFeature(first->GetBodyFeature(), "EdgeFillet") : nullptr;
  if (!fillet) return nullptr;
  std::string names;  // a line each
  for (const VekIBRepAccess_var& edge : edges)
    if (auto* name = VekPrtCellName::Of(edge)) names += name->GetText() + "\n";
  VekFields(fillet).SetString("Edges", names);
  VekFields(fillet).SetDouble("Radius", radius);
  vek::ConstrainValues(fillet);
  return fillet;
}

VekISpecObject_var VekPrtCont::CreatePattern(VekISpecObject* feature, const VekPatternRow& first,
                                             const VekPatternRow& second) {
  VekISpecObject_var pattern = feature ? AddFeature(feature->GetFather(), "RectPattern") : nullptr;
  if (!pattern) return nullptr;
  VekFields values(pattern);
  values.SetLink("Source", feature);
  values.SetDoubles("Step1", ListOf(first.step));
  values.SetDoubles("Step2", ListOf(second.step));
  values.SetInteger("Count1", first.count);
  values.SetInteger("Count2", second.count);
  return pattern;
}

VekISpecObject_var VekPrtCont::CreateImport(VekISpecObject* body, VekBody* source) {
  VekISpecObject_var feature = source ? AddFeature(body, "Import") : nullptr;
  if (!feature) return nullptr;
  VekGeoFactory_var factory = GetGeometricContainer();
  constexpr bool kRegular = true;  // as every body is
  VekBody_var copy = vek::kernel::CreateBody(factory, vek::kernel::ShapeOf(source), kRegular);
  VekFields(feature).SetInteger("SourceTag", static_cast<int>(copy->GetPersistentTag()));
  return feature;
}

VekISpecObject_var VekPrtCont::CreateAxisSystem(VekISpecObject* body, const VekMathPoint& origin) {
  VekISpecObject_var axes = AddFeature(body, "AxisSystem");
  if (axes) VekFields(axes).SetDoubles("Origin", ListOf(origin));
  return axes;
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
  return container ? VekFields(container->GetPart()).GetFeature("Bodies", 1) : nullptr;
}

HRESULT VekPartServices::SetActive(VekISpecObject* feature, bool active) {
  if (!VekIMechanicalProperties_var(feature)) return E_INVALIDARG;
  VekFields(feature).SetBoolean("Deactivated", !active);
  return S_OK;
}
