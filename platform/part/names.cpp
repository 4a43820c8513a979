#include <sstream>

#include "platform/geometry/kernel.h"
#include "platform/part/part_model.h"

VEK_EXTENSION(VekPrtCellName, VekStandalone)
VEK_ANSWERS(VekPrtCellName, VekIBRepAccess)
VEK_ANSWERS(VekPrtCellName, VekIVisProperties)
VEK_ANSWERS(VekPrtCellName, VekILinkableObject)
VEK_ANSWERS(VekPrtCellName, VekIRSur)
VEK_ANSWERS(VekPrtCellName, VekINameOfFace)

VekPrtCellName* VekPrtCellName::Of(VekBaseUnknown* object) {
  return object ? dynamic_cast<VekPrtCellName*>(object->GetImpl()) : nullptr;
}

int VekPrtCellName::IsEqual(const VekBaseUnknown* other) const {
  auto* name = dynamic_cast<const VekPrtCellName*>(other);
  return name && name->text_ == text_ && name->body_ == body_;
}

HRESULT VekPrtCellName::GetCells(VekListPtrVekCell& cells) {
  VekPrtBody* builder = VekPrtBody::Of(body_);
  if (!builder) return S_OK;
  for (const VekPrtBody::Piece& piece : builder->ListPieces())
    for (const TopoDS_Shape& cell : piece.shape->Find(text_))
      if (VekCell* found = vek::kernel::FindCell(piece.body, cell)) cells.Append(found);
  return S_OK;
}

HRESULT VekPrtCellName::GetEdges(VekListPtrVekEdge& edges) {
  VekListPtrVekCell cells;
  GetCells(cells);
  for (VekCell* cell : cells)
    if (auto* edge = dynamic_cast<VekEdge*>(cell)) edges.Append(edge);
  return S_OK;
}

VekFace_var VekPrtCellName::GetFace() {
  VekListPtrVekCell cells;
  GetCells(cells);
  return cells.Size() ? VekFace_var(cells[1]) : nullptr;
}

VekBody_var VekPrtCellName::GetBody() {
  VekPrtBody* builder = VekPrtBody::Of(body_);
  if (!builder) return nullptr;
  for (const VekPrtBody::Piece& piece : builder->ListPieces())
    if (!piece.shape->Find(text_).empty()) return piece.body;
  return builder->GetBody();
}

VekISpecObject_var VekPrtCellName::GetFeature() {
  VekPrtBody* builder = VekPrtBody::Of(body_);
  return builder ? builder->FindMaker(text_) : nullptr;
}

VekDocument* VekPrtCellName::GetDocument() {
  VekILinkableObject_var body = body_;
  return body ? body->GetDocument() : nullptr;
}
VekIContainer* VekPrtCellName::GetContainer() {
  VekILinkableObject_var body = body_;
  return body ? body->GetContainer() : nullptr;
}

// ---- Graphic properties ----

// A line each: geometry type, properties, name.
static constexpr char kFaceProperties[] = "FaceProperties";

vek::FaceProperties vek::ReadFaceProperties(VekISpecObject* body) {
  FaceProperties all;
  std::istringstream lines(VekFields(body).GetString(kFaceProperties).ToStdString());
  for (std::string line; std::getline(lines, line);) {
    std::istringstream fields(line);
    int geomType = 0;
    std::string values, name;
    if (fields >> geomType && fields.ignore() && std::getline(fields, values, '\t') &&
        std::getline(fields, name))
      all[{geomType, name}] = VekVisPropertiesValues::FromText(values);
  }
  return all;
}

// Of the body that was asked last: all its faces ask, one after the other, and there may be thousands.
namespace {
struct KnownProperties {
  VekBaseUnknown_WR body;
  int stamp = 0;
  vek::FaceProperties all;
};
thread_local KnownProperties theKnown;
}  // namespace

static const vek::FaceProperties& RecallFaceProperties(VekISpecObject* body) {
  const VekISpecAttribute_var kept = body->GetAttribute(kFaceProperties);
  const int stamp = kept ? kept->GetStamp() : 0;
  if (theKnown.body.Get().Get() != body->GetImpl(0) || theKnown.stamp != stamp)
    theKnown = {VekBaseUnknown_WR(body->GetImpl(0)), stamp, vek::ReadFaceProperties(body)};
  return theKnown.all;
}

void vek::WriteFaceProperties(VekISpecObject* body, const FaceProperties& all) {
  std::ostringstream lines;
  for (const auto& [key, values] : all)
    if (!values.IsEmpty()) lines << key.first << '\t' << values.ToText() << '\t' << key.second << '\n';
  body->AddAttribute(kFaceProperties, VekStringAttribute)->SetString(VekUnicodeString(lines.str()));
}

HRESULT VekPrtCellName::SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                         unsigned, int) {
  if (!body_) return E_FAIL;
  vek::FaceProperties all = vek::ReadFaceProperties(body_);
  if (!all[{geomType, text_}].Take(values, propertyType)) return E_FAIL;
  vek::WriteFaceProperties(body_, all);
  return S_OK;
}

HRESULT VekPrtCellName::GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType,
                                         unsigned, int) {
  if (!body_) return E_FAIL;
  const vek::FaceProperties& all = RecallFaceProperties(body_);
  const auto own = all.find({geomType, text_});
  return own != all.end() && values.Take(own->second, propertyType) ? S_OK : E_FAIL;
}

HRESULT VekPrtCellName::ResetPropertiesAtt(int propertyType, int geomType) {
  if (!body_) return E_FAIL;
  vek::FaceProperties all = vek::ReadFaceProperties(body_);
  all[{geomType, text_}].Forget(propertyType);
  vek::WriteFaceProperties(body_, all);
  return S_OK;
}

// ---- From a cell to its name ----

VekIBRepAccess_var VekBRepDecode(VekIContainer* featureContainer, VekCell* cell, VekBody* body, int, int) {
  VekIPrtContainer_var part = VekBaseUnknown_var(featureContainer);
  if (!part || !cell || !body) return nullptr;
  for (const VekISpecObject_var& feature : VekFields(part->GetPart()).GetFeatures("Bodies")) {
    VekPrtBody* builder = VekPrtBody::Of(feature);
    const std::optional<VekPrtBody::Piece> piece = builder ? builder->FindPiece(body) : std::nullopt;
    if (!piece) continue;
    std::string name = piece->shape->NameOf(vek::kernel::ShapeOf(cell));
    return name.empty() ? VekIBRepAccess_var() : new VekPrtCellName(feature, name);
  }
  return nullptr;
}

VEK_EXTENSION(VekPrtFormerBody, VekDataExtension, "VekBody")

VekPrtFormerBody& VekPrtFormerBody::Of(VekBody* body) {
  return *static_cast<VekPrtFormerBody*>(body->Extension(MetaObject()));
}
void VekPrtFormerBody::Keep(VekBaseUnknown* feature, const vek::NamedShape& shape) {
  feature_ = VekBaseUnknown_WR(feature);
  shape_ = shape;
}
VekIBRepAccess_var VekPrtFormerBody::FindName(VekCell* cell) const {
  const VekISpecObject_var feature = feature_.Get();
  const std::string name = feature ? shape_.NameOf(vek::kernel::ShapeOf(cell)) : "";
  return name.empty() ? VekIBRepAccess_var() : new VekPrtCellName(feature, name);
}

VekIBRepAccess_var VekBRepDecodeCellInBody(VekCell* cell, VekBody* body, VekIContainer* featureContainer) {
  if (!cell || !body || !body->BelongsTo(cell)) return nullptr;
  if (body->IsNull()) return VekPrtFormerBody::Of(body).FindName(cell);
  if (featureContainer) return VekBRepDecode(featureContainer, cell, body);
  VekILinkableObject_var linkable = VekBaseUnknown_var(body);
  VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
  return document ? VekBRepDecode(document->GetSpecContainer(), cell, body) : nullptr;
}

VekISpecObject_var VekPartServices::FindFeatureOf(VekBody* body) {
  const VekILinkableObject_var linkable = VekBaseUnknown_var(body);
  VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
  const VekIPrtContainer_var part = document ? document->GetSpecContainer() : nullptr;
  if (!part) return nullptr;
  for (const VekISpecObject_var& feature : VekFields(part->GetPart()).GetFeatures("Bodies"))
    if (VekPrtBody* builder = VekPrtBody::Of(feature); builder && builder->FindPiece(body)) return feature;
  return nullptr;
}

namespace {
VekIBRepAccess_var Pick(VekISpecObject* feature, TopAbs_ShapeEnum type, const VekMathPoint& point) {
  VekPrtBody* builder = VekPrtBody::Of(feature);
  if (!builder) return nullptr;
  const TopoDS_Shape nearest = builder->GetShape().FindNearest(type, vek::kernel::ToKernel(point));
  if (nearest.IsNull()) return nullptr;
  return new VekPrtCellName(feature, builder->GetShape().NameOf(nearest));
}
}  // namespace

VekIBRepAccess_var VekPartServices::PickFace(VekISpecObject* body, const VekMathPoint& point) {
  return Pick(body, TopAbs_FACE, point);
}
VekIBRepAccess_var VekPartServices::PickEdge(VekISpecObject* body, const VekMathPoint& point) {
  return Pick(body, TopAbs_EDGE, point);
}

VekIBRepModeCont* VekBRepModeServices::GetVekIBRepModeCont(VekDocument*) {
  return nullptr;
}

HRESULT VekMfGNServices::GetBody(VekBrpScope* scope, VekBody_var& body) {
  VekPrtBody* builder = scope ? VekPrtBody::Of(scope->GetTool()) : nullptr;
  const auto pieces = builder ? builder->ListPiecesOf(scope->GetTool()) : std::vector<VekPrtBody::Piece>();
  body = pieces.empty() ? VekBody_var() : pieces.front().body;
  return body ? S_OK : E_FAIL;
}
