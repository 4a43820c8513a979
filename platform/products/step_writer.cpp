#include <BRep_Builder.hxx>
#include <Quantity_ColorRGBA.hxx>
#include <TopoDS_Compound.hxx>

#include "platform/geometry/kernel.h"
#include "platform/part/exchange.h"
#include "platform/products/assembly.h"
#include "platform/products/product_model.h"
#include "platform/products/step_common.h"

namespace {

class StepWriter {
 public:
  StepWriter()
      : document_(vek::step::MakeDocument()),
        shapes_(XCAFDoc_DocumentTool::ShapeTool(document_->Main())),
        colors_(XCAFDoc_DocumentTool::ColorTool(document_->Main())) {}

  // The label of a product, made once however often it is placed; null when nothing in it has a shape.
  TDF_Label Add(VekPrdReference* product) {
    auto known = labels_.find(product);
    if (known != labels_.end()) return known->second;
    TDF_Label part = AddPart(product), label = part;
    std::vector<std::pair<TDF_Label, VekPrdInstance*>> children;
    for (const VekPrdInstance_var& instance : product->GetInstances())
      if (TDF_Label child = Add(instance->GetPlaced()); !child.IsNull())
        children.emplace_back(child, instance);
    if (!children.empty()) {
      label = shapes_->NewShape();
      if (!part.IsNull()) shapes_->AddComponent(label, part, TopLoc_Location());
      for (const auto& [child, instance] : children) {
        TopLoc_Location place(vek::kernel::ToKernel(instance->GetPlacement()));
        const TDF_Label placed = shapes_->AddComponent(label, child, place);
        SetName(placed, instance->GetAlias());
        if (const auto color = VekToColor(instance->GetLooks())) SetColor(placed, *color);
      }
    }
    if (!label.IsNull()) SetName(label, product->GetAlias());
    return labels_[product] = label;
  }

  bool Write(const VekUnicodeString& path) {
    shapes_->UpdateAssemblies();
    STEPCAFControl_Writer writer;
    return writer.Transfer(document_) && writer.Write(path.ConvertToChar()) == IFSelect_RetDone;
  }

 private:
  TDF_Label AddPart(VekPrdReference* product) {
    std::vector<VekPartBody> bodies;
    for (const VekPrdRepInstance_var& instance : product->GetRepresentations())
      for (VekPartBody& body : VekListPartBodies(instance->GetPlaced()->GetDocument()))
        bodies.push_back(std::move(body));
    if (bodies.empty()) return {};

    TopoDS_Shape shape = vek::kernel::ShapeOf(bodies[0].body);
    // Of a shape that is placed alone the kernel would make an assembly.
    if (bodies.size() > 1 || !shape.Location().IsIdentity()) {
      BRep_Builder builder;
      TopoDS_Compound all;
      builder.MakeCompound(all);
      for (const VekPartBody& body : bodies) builder.Add(all, vek::kernel::ShapeOf(body.body));
      shape = all;
    }
    TDF_Label label = shapes_->AddShape(shape, false);
    for (const VekPartBody& body : bodies) {
      if (body.colors.all) SetColor(label, vek::kernel::ShapeOf(body.body), *body.colors.all);
      for (const auto& [face, color] : body.colors.faces) SetColor(label, face, color);
    }
    return label;
  }

  void SetColor(const TDF_Label& part, const TopoDS_Shape& shape, VekSolidColors::Color color) {
    const TDF_Label label = shapes_->GetShape(part).IsSame(shape) ? part : shapes_->AddSubShape(part, shape);
    if (!label.IsNull()) SetColor(label, color);
  }
  void SetColor(const TDF_Label& label, VekSolidColors::Color color) {
    auto tone = [&](int bit) { return (color >> bit & 255) / 255.0; };
    colors_->SetColor(label,
                      Quantity_ColorRGBA(Quantity_Color(tone(16), tone(8), tone(0), Quantity_TOC_sRGB),
                                         static_cast<float>(1 - tone(24))),
                      XCAFDoc_ColorSurf);
  }

  static void SetName(const TDF_Label& label, const VekUnicodeString& name) {
    TDataStd_Name::Set(label, TCollection_ExtendedString(name.ConvertToChar(), true));
  }

  Handle(TDocStd_Document) document_;
  Handle(XCAFDoc_ShapeTool) shapes_;
  Handle(XCAFDoc_ColorTool) colors_;
  std::map<VekPrdReference*, TDF_Label> labels_;
};

}  // namespace

void VekWriteStep(VekIPrdObject* product, const VekUnicodeString& path) {
  VekIPrdObject_var reference;
  if (product) product->GetReference(VekIPrdObject::ClassId(), reference.ReceiveAny());
  auto* root = reference ? dynamic_cast<VekPrdReference*>(reference->GetImpl()) : nullptr;
  vek::kernel::Run("The product could not be written.", [&] {
    StepWriter writer;
    if (!root || writer.Add(root).IsNull()) vek::step::Throw("NothingToWrite", {path});
    if (!writer.Write(path)) vek::step::Throw("CannotWrite", {path});
  });
}
