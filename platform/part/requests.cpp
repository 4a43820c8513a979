// What parts and bodies hand to a drawing.
#include "platform/part/requests.h"

#include "platform/geometry/kernel.h"
#include "platform/geometry/tessellation.h"
#include "platform/part/exchange.h"
#include "platform/part/part_model.h"
#include "platform/runtime/bytes.h"
#include "platform/visualisation/objects.h"

namespace {

// There is no sheet metal, so a flat pattern shows nothing.
bool IsAsModelled(const VekUnicodeString& context) {
  return context != "Unfolded" && context != "UnfoldedView";
}

// Of a part container or document; null for anything else.
VekISpecObject_var GetWholePart(VekBaseUnknown* object) {
  VekIPrtContainer_var container = object;
  if (auto* document = dynamic_cast<VekDocument*>(object)) container = document->GetSpecContainer();
  return container ? container->GetPart() : nullptr;
}

// The part of any object that is shown.
VekISpecObject_var FindPart(VekBaseUnknown* object) {
  VekISpecObject_var feature = object;
  return feature ? GetWholePart(feature->GetFeatContainer()) : GetWholePart(object);
}

// The bodies of what a request is made on: a part, one body or feature, a part container or document. Each
// comes with the feature that holds it.
struct HeldBody {
  VekISpecObject_var holder;
  VekBody_var body;
  VekISpecObject_var element;  // of a set, which may be hidden by itself; null for a solid
};
std::vector<HeldBody> ListBodies(VekBaseUnknown* object) {
  std::vector<HeldBody> bodies;
  VekISpecObject_var part = GetWholePart(object);
  if (!part) part = object;
  VekListValVekISpecObject_var tools = {part};
  if (part && part->GetAttribute("Bodies")) tools = VekFields(part).GetFeatures("Bodies");
  for (const VekISpecObject_var& tool : tools) {
    VekPrtBody* builder = VekPrtBody::Of(tool);
    if (!builder) continue;
    for (const VekPrtBody::Piece& piece : builder->ListPiecesOf(tool))
      bodies.push_back({VekIBasicTool_var(tool) ? tool : tool->GetFather(), piece.body, piece.feature});
  }
  return bodies;
}

// By the user, or with the body or set that holds it.
bool IsHidden(VekISpecObject_var feature) {
  for (; feature && !VekIPrtPart_var(feature); feature = feature->GetFather()) {
    const VekIVisProperties_var properties = feature;
    VekVisPropertiesValues values;
    VekShowAttribut shown = VekShown;
    if (properties && SUCCEEDED(properties->GetPropertiesAtt(values, VekPropertyShow, VekGeomObject)) &&
        SUCCEEDED(values.GetShowAttr(shown)) && shown == VekHidden)
      return true;
  }
  return false;
}

std::vector<HeldBody> ListShownBodies(VekBaseUnknown* object) {
  std::vector<HeldBody> bodies = ListBodies(object);
  std::erase_if(bodies,
                [](const HeldBody& held) { return IsHidden(held.element ? held.element : held.holder); });
  return bodies;
}

// Null when there is nothing to be seen.
VekRep* ShowInColors(const HeldBody& held) {
  VekI3DGeoVisu_var visualisation = held.body;
  VekRep* rep = visualisation ? visualisation->BuildRep() : nullptr;
  auto* shown = dynamic_cast<Vek3DRep*>(rep);
  const VekSolidColors colors = VekGetSolidColors(held.holder);
  if (!shown || (!colors.all && colors.faces.empty())) return rep;
  std::map<unsigned, VekSolidColors::Color> ofFaces;
  for (const auto& [face, color] : colors.faces)
    if (VekCell* cell = vek::kernel::FindFace(held.body, face)) ofFaces[cell->GetPersistentTag()] = color;
  VekRep* colored = VekShowInColors(*shown, [&](unsigned tag, VekVisPropertiesValues& values) {
    const auto own = ofFaces.find(tag);
    if (own == ofFaces.end() && !colors.all) return false;
    values = VekGetLooks(own != ofFaces.end() ? own->second : *colors.all);
    return true;
  });
  rep->Destroy();
  return colored;
}

// A new representation of all these bodies, without reference; null when there is none.
VekRep* ShowBodies(VekBaseUnknown* object) {
  Vek3DBagRep* all = nullptr;
  for (const HeldBody& held : ListShownBodies(object)) {
    VekRep* one = ShowInColors(held);
    if (!one) continue;
    one->SetNewId(VekModelIdentificator(held.body));
    if (!all) all = Vek3DBagRep::CreateRep();
    all->AddChild(*one);
  }
  return all;
}

}  // namespace

std::vector<VekMathBox> VekListBodyBoxes(VekBaseUnknown* object) {
  std::vector<VekMathBox> boxes;
  for (const HeldBody& held : ListShownBodies(object)) {
    if (held.body->GetDimension() < 2) return {};
    held.body->GetBoundingBox(boxes.emplace_back());
  }
  return boxes;
}

void VekPreparePictures(const std::vector<VekBaseUnknown_var>& objects) {
  std::vector<HeldBody> shown;
  for (const VekBaseUnknown_var& object : objects)
    for (HeldBody& held : ListShownBodies(object)) shown.push_back(std::move(held));
  std::vector<std::pair<VekBody*, double>> bodies;
  for (const HeldBody& held : shown) {
    VekMathBox box;
    held.body->GetBoundingBox(box);
    if (!box.IsEmpty()) bodies.emplace_back(held.body, VekGetSagOfShapes(box.GetDiagonal()));
  }
  VekPrepareTessellation(bodies);
}

// ---- Lists of parts and bodies ----

class VekPrtPartRequest : public VekIPrtPart, public VekIPartRequest {
  VEK_COMPONENT(VekPrtPartRequest)
 public:
  using List = VekListValVekBaseUnknown_var;
  HRESULT GetSolidBodies(const VekUnicodeString& context, List& bodies) override {
    return Append(context, bodies, [](VekISpecObject* body) { return body->GetType() == "MechanicalTool"; });
  }
  HRESULT GetBodies(const VekUnicodeString& context, List& bodies) override {
    return Append(context, bodies, [](VekISpecObject* body) { return body->IsSubTypeOf("MechanicalTool"); });
  }
  HRESULT GetHybridBodies(const VekUnicodeString& context, List& bodies) override {
    return Append(context, bodies, [](VekISpecObject* body) { return body->IsSubTypeOf("HybridBody"); });
  }
  HRESULT GetGeometricalSets(const VekUnicodeString& context, List& sets) override {
    return Append(context, sets, [](VekISpecObject* body) { return body->IsSubTypeOf("GSMTool"); });
  }

 private:
  template <class Wanted>
  HRESULT Append(const VekUnicodeString& context, List& list, Wanted isWanted) {
    if (!IsAsModelled(context)) return S_OK;
    for (const VekISpecObject_var& body : VekFields(GetImpl()).GetFeatures("Bodies"))
      if (isWanted(body)) list.Append(body);
    return S_OK;
  }
};
VEK_EXTENSION(VekPrtPartRequest, VekCodeExtension, "MechanicalPart")
VEK_ANSWERS(VekPrtPartRequest, VekIPrtPart)
VEK_ANSWERS(VekPrtPartRequest, VekIPartRequest)

// The last feature stands for the shape of its body; in a set each stands for its own.
class VekPrtBodyRequest : public VekIBodyRequest {
  VEK_COMPONENT(VekPrtBodyRequest)
 public:
  HRESULT GetResults(const VekUnicodeString& context, VekListValVekBaseUnknown_var& results) override {
    VekPrtBody* body = VekPrtBody::Of(GetImpl());
    if (IsAsModelled(context))
      for (const VekPrtBody::Piece& piece : body->ListPieces())
        results.Append(piece.feature ? piece.feature : body->FindLastFeature());
    return S_OK;
  }
};
VEK_EXTENSION(VekPrtBodyRequest, VekCodeExtension, "PartTool")
VEK_ANSWERS(VekPrtBodyRequest, VekIBodyRequest)

// ---- The operator of a request ----

class VekPrtRequestOperator : public VekIMmiDftGenRequestOperator {
  VEK_COMPONENT(VekPrtRequestOperator)
 public:
  HRESULT IsExcludedFromGeneration(const VekBaseUnknown_var& element, unsigned char& excluded) override {
    if (!element) return E_INVALIDARG;
    excluded = 0;
    return S_OK;
  }
  HRESULT GetBodyOfElement(const VekBaseUnknown_var& element, VekBody_var& body) override {
    const std::vector<HeldBody> bodies = ListBodies(element);
    if (bodies.empty()) return E_FAIL;
    body = bodies.front().body;
    return S_OK;
  }
  HRESULT GetObjectForGeneration(const VekBaseUnknown_var& element, VekBaseUnknown** object) override {
    return element.GiveTo(object);
  }
  HRESULT AdjustPartChildren(VekListValVekBaseUnknown_var&) override { return S_OK; }
  HRESULT GetRequestElements(const VekBaseUnknown_var&, VekListValVekBaseUnknown_var&) override {
    return S_OK;
  }
  HRESULT PrepareResults(const VekBaseUnknown_var&, const VekUnicodeString&) override { return S_OK; }
  HRESULT IsGeometryRequestedByOwner(const VekBaseUnknown_var&, unsigned char& requested) override {
    requested = 0;
    return S_OK;
  }
  HRESULT ClassifyResultElement(const VekBaseUnknown_var&, const VekUnicodeString&, int& kind) override {
    kind = 0;
    return S_OK;
  }

  // Owned by the operator, which the request holds as long as it works with them.
  HRESULT GetContainerScopes(const VekBaseUnknown_var& container, const VekUnicodeString& context,
                             VekBaseUnknown*, int&, VekListPtrVekBrpScope& scopes,
                             VekIBrpIdentifierService** identifiers, VekGeoFactory** factory) override {
    VekIPrtContainer_var part = container;
    if (!part || !identifiers || !factory) return E_INVALIDARG;
    *identifiers = nullptr;
    scopes_.clear();
    if (IsAsModelled(context))
      for (const VekISpecObject_var& body : VekFields(part->GetPart()).GetFeatures("Bodies"))
        for (const VekPrtBody::Piece& piece : VekPrtBody::Of(body)->ListPieces())
          if (const VekISpecObject_var feature = piece.feature ? piece.feature : body; !IsHidden(feature))
            scopes_.push_back(std::make_unique<VekBrpScope>(piece.body->GetPersistentTag(), feature));
    for (const auto& scope : scopes_) scopes.Append(scope.get());
    return VekGeoFactory_var(part->GetGeometricContainer()).GiveTo(factory);
  }

  HRESULT GetLightRep(const VekBaseUnknown_var& object, VekRep** rep) override {
    if (!rep) return E_INVALIDARG;
    *rep = ShowBodies(object);
    return *rep ? S_OK : E_FAIL;
  }

 private:
  std::vector<std::unique_ptr<VekBrpScope>> scopes_;
};
VEK_EXTENSION(VekPrtRequestOperator, VekStandalone)
VEK_ANSWERS(VekPrtRequestOperator, VekIMmiDftGenRequestOperator)

HRESULT VekIMmiDftGenRequestOperatorFactory::CreateVekIMmiDftGenRequestOperator(
    const VekBaseUnknown_var& request, VekIMmiDftGenRequestOperator** requestOperator) {
  if (!request) return E_INVALIDARG;
  return VekIMmiDftGenRequestOperator_var(new VekPrtRequestOperator).GiveTo(requestOperator);
}

class VekPrtVisibility : public VekIMechanicalVisu {
  VEK_COMPONENT(VekPrtVisibility)
 public:
  int IsInactiveVisu() override { return IsHidden(GetImpl()); }
};
VEK_EXTENSION(VekPrtVisibility, VekCodeExtension, "ShapeFeature", "PartTool")
VEK_ANSWERS(VekPrtVisibility, VekIMechanicalVisu)

// ---- Representations ----

class VekPrtShow : public VekExtFeatureVisu {
  VEK_COMPONENT(VekPrtShow, VekExtFeatureVisu)
 public:
  VekRep* BuildRep() override { return ShowBodies(GetImpl()); }
  VekRep* GiveRep() override { return GetRep(); }

 protected:
  int GetStamp() override { return FindPart(GetImpl())->GetUpdateStamp(); }
};
VEK_EXTENSION(VekPrtShow, VekDataExtension, "ShapeFeature", "PartTool", "MechanicalPart", "VekPrtCont",
              "VekPart")
VEK_ANSWERS(VekPrtShow, VekI3DGeoVisu)

class VekPrtProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekPrtProperties, VekExtIVisProperties)
 protected:
  int GetOneStandardProperty(VekVisPropertiesValues& values, int propertyType, int geomType) override {
    if (propertyType != VekPropertyColor || geomType != VekGeomFaces)
      return VekExtIVisProperties::GetOneStandardProperty(values, propertyType, geomType);
    values.SetColor(210, 210, 220);
    return 1;
  }
};
VEK_EXTENSION(VekPrtProperties, VekDataExtension, "ShapeFeature", "PartTool")
VEK_ANSWERS(VekPrtProperties, VekIVisProperties)

class VekPrtDocumentShow : public VekIHptVisuAccess {
  VEK_COMPONENT(VekPrtDocumentShow)
 public:
  HRESULT GetRep(int, VekRep*& rep, int, int) override {
    rep = VekI3DGeoVisu_var(GetImpl())->GetRep();
    return rep ? S_OK : E_FAIL;
  }
};
VEK_EXTENSION(VekPrtDocumentShow, VekCodeExtension, "VekPart")
VEK_ANSWERS(VekPrtDocumentShow, VekIHptVisuAccess)

// ---- Algorithm configurations ----

// Kept as a list of bytes: both levels, then the name.
namespace {

constexpr char kConfiguration[] = "_AlgorithmConfiguration";

VekISpecAttribute_var FindConfiguration(VekBaseUnknown* feature) {
  VekISpecObject_var object = feature;
  return object ? object->GetAttribute(kConfiguration) : nullptr;
}

}  // namespace

HRESULT VekMfAlgoConfigServices::CreateConfigurationData(VekBaseUnknown* feature) {
  VekISpecObject_var object = feature;
  return object && object->AddListAttribute(kConfiguration, VekOctetAttribute) ? S_OK : E_FAIL;
}

HRESULT VekMfAlgoConfigServices::StoreConfiguration(VekBaseUnknown* feature,
                                                    VekSoftwareConfiguration* configuration) {
  VekISpecAttribute_var attribute = FindConfiguration(feature);
  if (!attribute || !configuration) return E_INVALIDARG;
  VekByteWriter bytes;
  bytes.Integer(configuration->GetFirstLevel());
  bytes.Integer(configuration->GetSecondLevel());
  bytes.Text(configuration->GetName().ToStdString());
  attribute->Unset();
  for (char byte : bytes.Take())
    if (HRESULT answer = attribute->SetInteger(static_cast<unsigned char>(byte)); FAILED(answer))
      return answer;
  return S_OK;
}

HRESULT VekMfAlgoConfigServices::GetConfiguration(VekBaseUnknown* feature,
                                                  VekSoftwareConfiguration** configuration, int* isNew) {
  VekISpecAttribute_var attribute = FindConfiguration(feature);
  if (!attribute || !configuration || !isNew) return E_INVALIDARG;
  std::string stored;
  for (int i = 1; i <= attribute->GetListSize(); ++i) stored += static_cast<char>(attribute->GetInteger(i));
  *isNew = stored.empty();
  if (*isNew) {
    *configuration = new VekSoftwareConfiguration;
    return S_OK;
  }
  VekByteReader bytes(stored);
  int first = static_cast<int>(bytes.Integer()), second = static_cast<int>(bytes.Integer());
  *configuration = new VekSoftwareConfiguration(VekUnicodeString(std::string(bytes.Text())), first, second);
  return S_OK;
}

// ---- Services ----

int VekMmrSetServices::IsAnOrderedSet(VekBaseUnknown*, int) {
  return 0;
}
int VekMmrSetServices::IsAGSOrAnOGS(VekBaseUnknown* feature, int) {
  VekISpecObject_var set = feature;
  return set && set->IsSubTypeOf("GSMTool");
}

HRESULT VekMfProceduralServices::GetMasterFeature(VekBaseUnknown* feature, VekISpecObject** master) {
  return VekISpecObject_var(feature).GiveTo(master);
}

int VekMfPartGraphicTimeStamp(VekBaseUnknown*) {
  return 0;
}
int VekMmrGraphicPersistentServices::GetGraphicTimeStamp(VekBaseUnknown*) {
  return 0;
}

class VekMmuPartInfrastructureSettingCtrl : public VekIMmiPartInfrastructureSettingAtt {
  VEK_COMPONENT(VekMmuPartInfrastructureSettingCtrl)
 public:
  HRESULT GetVolatileNoShowMode(int* value) override {
    if (!value) return E_INVALIDARG;
    *value = 0;
    return S_OK;
  }
};
VEK_EXTENSION(VekMmuPartInfrastructureSettingCtrl, VekStandalone)
VEK_ANSWERS(VekMmuPartInfrastructureSettingCtrl, VekIMmiPartInfrastructureSettingAtt)
VEK_CREATES(VekMmuPartInfrastructureSettingCtrl)
