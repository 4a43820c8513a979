#include <BRepGProp.hxx>
#include <GProp_GProps.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <set>
#include <sstream>

#include "platform/geometry/kernel.h"
#include "platform/part/part_model.h"

using vek::NamedShape;

VEK_EXTENSION(VekPrtBody, VekDataExtension)
VEK_ANSWERS(VekPrtBody, VekISpecObject)
VEK_ANSWERS(VekPrtBody, VekIBasicTool)
VEK_ANSWERS(VekPrtBody, VekIUserViewComponents)
VEK_ANSWERS(VekPrtBody, VekIMechanicalFeature)

class VekPrtSolidBody : public VekPrtBody, public VekIMechanicalTool {
  VEK_COMPONENT(VekPrtSolidBody, VekPrtBody)
 public:
  VekISpecObject_var GetLastShape() override { return FindLastFeature(); }
};
VEK_EXTENSION(VekPrtSolidBody, VekDataExtension, "MechanicalTool")
VEK_ANSWERS(VekPrtSolidBody, VekIMechanicalTool)

class VekPrtSet : public VekPrtBody, public VekIGSMTool {
  VEK_COMPONENT(VekPrtSet, VekPrtBody)
 public:
  // Surfaces, wires and points stay what they are: in one body only those of the highest dimension count.
  std::vector<Piece> ListPieces() override {
    std::vector<Piece> pieces;
    for (const VekISpecObject_var& feature : ListActiveFeatures())
      if (const std::optional<Piece> piece = GetPiece(feature)) pieces.push_back(*piece);
    return pieces;
  }
  // A set may hold thousands of elements, and be asked for each.
  std::vector<Piece> ListPiecesOf(VekBaseUnknown* bodyOrFeature) override {
    if (VekIBasicTool_var(bodyOrFeature)) return ListPieces();
    const std::optional<Piece> piece = GetPiece(bodyOrFeature);
    return piece ? std::vector{*piece} : std::vector<Piece>();
  }
  std::optional<Piece> FindPiece(VekBody* body) override {
    const auto known = elements_.find(static_cast<int>(body->GetPersistentTag()));
    if (known != elements_.end())
      if (const std::optional<Piece> piece = GetPiece(known->second.feature); piece && piece->body == body)
        return piece;
    return VekPrtBody::FindPiece(body);
  }

 protected:
  // Elements that only lie beside each other are put together at once: one after the other, each would copy
  // all those before it.
  NamedShape MakeShape(const std::vector<VekISpecObject_var>& features) override {
    std::vector<NamedShape> shapes;
    for (const VekISpecObject_var& feature : features)
      if (feature->IsSubTypeOf("Import"))
        shapes.push_back(VekIShapeBuilder_var(feature)->MakeTool({}));
      else if (!feature->IsSubTypeOf("AxisSystem"))
        return VekPrtBody::MakeShape(features);
    return HasOnly(shapes) ? GetShape() : vek::PutTogether(shapes);
  }

 private:
  // Whether the set was built of them, and of nothing else.
  bool HasOnly(const std::vector<NamedShape>& shapes) {
    const TopoDS_Shape& known = GetShape().Shape();
    if (shapes.size() < 2 || known.IsNull() || known.ShapeType() != TopAbs_COMPOUND) return false;
    TopoDS_Iterator element(known);
    for (const NamedShape& shape : shapes) {
      if (!element.More() || !element.Value().IsEqual(shape.Shape())) return false;
      for (const auto& [face, names] : shape.Faces())
        if (GetShape().NamesOfFace(face) != names) return false;
      element.Next();
    }
    return !element.More();
  }

  struct Element {
    VekISpecObject_var feature;
    NamedShape shape;
  };
  // None for a feature that does not count, or shapes nothing.
  std::optional<Piece> GetPiece(const VekISpecObject_var& feature) {
    if (!feature || !IsActive(feature) || !(feature->GetFather() == GetImpl())) return std::nullopt;
    const int tag = VekFields(feature).GetInteger("SourceTag");
    const VekGeoFactory_var factory = tag ? GetFactory() : nullptr;
    const VekBody_var body = factory ? factory->FindObject(tag) : VekGeometry_var();
    if (!body) return std::nullopt;
    Element& element = elements_[tag];
    element.feature = feature;
    if (element.shape.IsNull()) element.shape = VekIShapeBuilder_var(feature)->MakeTool({});
    return Piece{feature, body, &element.shape};
  }

  std::map<int, Element> elements_;  // by the tag of their body
};
VEK_EXTENSION(VekPrtSet, VekDataExtension, "GSMTool")
VEK_ANSWERS(VekPrtSet, VekIGSMTool)

VekPrtBody* VekPrtBody::Of(VekBaseUnknown* feature) {
  VekIBasicTool_var tool = feature;
  if (VekISpecObject_var shape = feature; shape && !tool) tool = shape->GetFather();
  return tool ? dynamic_cast<VekPrtBody*>(tool->GetImpl(1)) : nullptr;
}

std::vector<VekPrtBody::Piece> VekPrtBody::ListPieces() {
  VekBody_var body = GetBody();
  if (!body) return {};
  return {{nullptr, body, &GetShape()}};
}

std::vector<VekPrtBody::Piece> VekPrtBody::ListPiecesOf(VekBaseUnknown*) {
  return ListPieces();
}
std::optional<VekPrtBody::Piece> VekPrtBody::FindPiece(VekBody* body) {
  for (const Piece& piece : ListPieces())
    if (piece.body == body) return piece;
  return std::nullopt;
}

VekGeoFactory_var VekPrtBody::GetFactory() {
  VekIPrtContainer_var container = VekISpecObject_var(GetImpl())->GetFeatContainer();
  return container ? VekGeoFactory_var(container->GetGeometricContainer()) : nullptr;
}

VekBody_var VekPrtBody::GetBody() {
  int tag = VekFields(GetImpl()).GetInteger("BodyTag");
  VekGeoFactory_var factory = tag ? GetFactory() : nullptr;
  return factory ? VekBody_var(factory->FindObject(tag)) : nullptr;
}

// After an undo, or when the document was opened, the shape is that of another body: the names come from the
// feature.
const NamedShape& VekPrtBody::GetShape() {
  VekFields values(GetImpl());
  int tag = values.GetInteger("BodyTag");
  if (tag == tagOfShape_) return shape_;
  shape_ = NamedShape(vek::kernel::ShapeOf(GetBody()));
  tagOfShape_ = tag;
  std::istringstream lines(values.GetString("FaceNames").ToStdString());
  std::string line;
  for (const TopoDS_Shape& face : vek::NamedCellsOf(shape_.Shape())) {
    if (!std::getline(lines, line)) break;  // older parts have no names for lone edges and points
    std::istringstream names(line);
    for (std::string name; std::getline(names, name, '\t');) shape_.Name(face, name);
  }
  return shape_;
}

// A short fillet looks like any other rounded face.
void VekPrtBody::MarkFillets(const NamedShape& shape, VekBody* body) {
  std::set<std::string> fillets;
  for (const VekISpecObject_var& feature : VekFields(GetImpl()).GetFeatures("Features"))
    if (feature->IsSubTypeOf("EdgeFillet")) fillets.insert(feature->GetName().ToStdString());
  if (fillets.empty()) return;
  for (const TopoDS_Shape& face : vek::CellsOf(shape.Shape(), TopAbs_FACE))
    for (const std::string& name : shape.NamesOfFace(face))
      if (fillets.contains(name.substr(0, name.find('/'))))
        vek::kernel::MarkFillet(vek::kernel::FindFace(body, face));
}

void VekPrtBody::Store(const NamedShape& shape) {
  VekFields values(GetImpl());
  VekGeoFactory_var factory = GetFactory();
  VekBody_var old = GetBody();
  if (old) {
    VekPrtFormerBody::Of(old).Keep(GetImpl(), GetShape());
    factory->Remove(old);
  }

  VekBody_var body = shape.IsNull() ? nullptr : vek::kernel::CreateBody(factory, shape.Shape());
  if (body) MarkFillets(shape, body);
  std::ostringstream names;
  for (const TopoDS_Shape& face : vek::NamedCellsOf(shape.Shape())) {
    for (const std::string& name : shape.NamesOfFace(face)) names << name << '\t';
    names << '\n';
  }
  values.SetString("FaceNames", VekUnicodeString(names.str()));
  values.SetInteger("BodyTag", body ? static_cast<int>(body->GetPersistentTag()) : 0);
  shape_ = shape;
  tagOfShape_ = values.GetInteger("BodyTag");
}

bool VekPrtBody::IsActive(VekISpecObject* feature) {
  return VekIShapeBuilder_var(feature) && !VekFields(feature).GetBoolean("Deactivated");
}
std::vector<VekISpecObject_var> VekPrtBody::ListActiveFeatures() {
  std::vector<VekISpecObject_var> active;
  for (const VekISpecObject_var& feature : VekFields(GetImpl()).GetFeatures("Features"))
    if (IsActive(feature)) active.push_back(feature);
  return active;
}

// Features that were deleted or added mark the body themselves.
int VekPrtBody::FindLatestStamp() {
  int latest = 0;
  for (const VekISpecObject_var& feature : VekFields(GetImpl()).GetFeatures("Features"))
    latest = std::max(latest, feature->GetUpdateStamp());
  return latest;
}

bool VekPrtBody::IsUpToDate(const VekBaseUnknown_var& context) {
  return VekSpecObjectExt::IsUpToDate(context) &&
         VekFields(GetImpl()).GetInteger("BuiltStamp") == FindLatestStamp();
}

NamedShape VekPrtBody::MakeShape(const std::vector<VekISpecObject_var>& features) {
  auto isAsBefore = [](const VekISpecObject_var& feature, const Step& step) {
    return feature->GetImpl() == step.feature && feature->GetUpdateStamp() == step.stamp;
  };
  auto changed = std::mismatch(features.begin(), features.end(), steps_.begin(), steps_.end(), isAsBefore);
  steps_.erase(changed.second, steps_.end());
  for (auto feature = changed.first; feature != features.end(); ++feature) {
    NamedShape shape = steps_.empty() ? NamedShape() : steps_.back().shape;
    try {
      shape = VekIShapeBuilder_var(*feature)->Shape(shape);
    } catch (const Standard_Failure&) {
      vek::ThrowFeatureError("CannotBuild", (*feature)->GetDisplayName());
    }
    steps_.push_back({(*feature)->GetImpl(), (*feature)->GetUpdateStamp(), shape});
  }
  return steps_.empty() ? NamedShape() : steps_.back().shape;
}

int VekPrtBody::Build() {
  const NamedShape shape = MakeShape(ListActiveFeatures());
  // An undo may have brought another body back since.
  if (!GetShape().Shape().IsEqual(shape.Shape())) Store(shape);
  VekFields(GetImpl()).SetInteger("BuiltStamp", FindLatestStamp());
  return 1;
}

const NamedShape& VekPrtBody::GetShapeBefore(VekBaseUnknown* feature) const {
  static const NamedShape kNothing;
  for (std::size_t i = 1; i < steps_.size(); ++i)
    if (steps_[i].feature == feature->GetImpl()) return steps_[i - 1].shape;
  return kNothing;
}

VekISpecObject_var VekPrtBody::FindLastFeature() {
  VekISpecObject_var last;
  for (const VekISpecObject_var& feature : ListActiveFeatures())
    if (feature->IsSubTypeOf("ShapeFeature")) last = feature;
  return last;
}

VekISpecObject_var VekPrtBody::FindMaker(const std::string& nameOfCell) {
  std::vector<std::string> makers = vek::ListMakers(nameOfCell);
  VekISpecObject_var latest;
  for (const VekISpecObject_var& feature : VekFields(GetImpl()).GetFeatures("Features"))
    if (std::find(makers.begin(), makers.end(), feature->GetName().ToStdString()) != makers.end())
      latest = feature;
  return latest;
}

HRESULT VekPrtBody::GetComponents(const VekUnicodeString& interfaceName,
                                  VekListValVekBaseUnknown_var& components) {
  VekISpecAttribute_var features = VekISpecObject_var(GetImpl())->GetAttribute("Features");
  components.Append(features->ListComponents(interfaceName.ConvertToChar()));
  return S_OK;
}
HRESULT VekPrtBody::GetComponents(VekListValVekBaseUnknown_var& components) {
  return GetComponents(VekISpecObject::ClassName(), components);
}

VekISpecObject_var VekPrtBody::GetPart() {
  return VekISpecObject_var(GetImpl())->GetFather();
}

double VekPartServices::GetVolume(VekISpecObject* body) {
  VekPrtBody* builder = VekPrtBody::Of(body);
  if (!builder || builder->GetShape().IsNull()) return 0;
  GProp_GProps properties;
  vek::kernel::Run([&] { BRepGProp::VolumeProperties(builder->GetShape().Shape(), properties); });
  return properties.Mass();
}
