#include "platform/part/exchange.h"

#include "platform/geometry/kernel.h"
#include "platform/part/part_model.h"

VekVisPropertiesValues VekGetLooks(VekSolidColors::Color color) {
  VekVisPropertiesValues values;
  values.SetColor(color >> 16 & 255, color >> 8 & 255, color & 255);
  if (const unsigned transparency = color >> 24) values.SetOpacity(255 - transparency);
  return values;
}

std::optional<VekSolidColors::Color> VekToColor(const VekVisPropertiesValues& values) {
  unsigned red = 0, green = 0, blue = 0, opacity = 255;
  if (FAILED(values.GetColor(red, green, blue))) return {};
  values.GetOpacity(opacity);
  return (255 - opacity) << 24 | red << 16 | green << 8 | blue;
}

void VekImportSolid(VekDocument* part, const TopoDS_Shape& solid, const VekSolidColors& colors) {
  auto* container = dynamic_cast<VekPrtCont*>(VekIPrtContainer_var(part->GetSpecContainer())->GetImpl());
  VekISpecObject_var body = VekPartServices::GetMainBody(part);
  if (VekFields(body).GetFeatures("Features").Size()) body = container->CreateBody("");
  VekGeoFactory_var elsewhere = VekCreateGeoFactory();
  constexpr bool kMarksEdges = true;  // the body that is built of it does
  VekISpecObject_var feature =
      container->CreateImport(body, vek::kernel::CreateBody(elsewhere, solid, kMarksEdges));

  if (colors.all) {
    VekVisPropertiesValues values = VekGetLooks(*colors.all);
    VekIVisProperties_var(feature)->SetPropertiesAtt(values, VekPropertyAll, VekGeomFaces);
  }
  if (colors.faces.empty()) return;
  vek::NamedShape names = VekIShapeBuilder_var(feature)->MakeTool({});
  vek::FaceProperties all = vek::ReadFaceProperties(body);
  for (const auto& [face, color] : colors.faces)
    if (const std::string name = names.NameOf(face); !name.empty())  // else it is another solid's
      all[{VekGeomFaces, name}] = VekGetLooks(color);
  vek::WriteFaceProperties(body, all);
}

VekSolidColors VekGetSolidColors(VekISpecObject* body) {
  VekSolidColors colors;
  VekPrtBody* builder = VekPrtBody::Of(body);
  if (!builder) return colors;
  VekVisPropertiesValues values;
  VekIVisProperties_var properties = builder->FindLastFeature();
  // Any other answer is the standard colour, which was never chosen.
  if (properties && properties->GetPropertiesAtt(values, VekPropertyColor, VekGeomFaces) == S_OK) {
    properties->GetPropertiesAtt(values, VekPropertyOpacity, VekGeomFaces);
    colors.all = VekToColor(values);
  }
  for (const auto& [key, own] : vek::ReadFaceProperties(body))
    for (const TopoDS_Shape& face : builder->GetShape().Find(key.second))
      if (auto color = VekToColor(own); color && key.first == VekGeomFaces)
        colors.faces.emplace_back(face, *color);
  return colors;
}

std::vector<VekPartBody> VekListPartBodies(VekDocument* part) {
  std::vector<VekPartBody> bodies;
  VekIPrtContainer_var container = part ? part->GetSpecContainer() : nullptr;
  if (!container) return bodies;
  for (const VekISpecObject_var& feature : VekFields(container->GetPart()).GetFeatures("Bodies"))
    if (VekPrtBody* builder = VekPrtBody::Of(feature); builder && builder->GetBody())
      bodies.push_back({builder->GetBody(), VekGetSolidColors(feature)});
  return bodies;
}
