#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <functional>

#include "host/examples.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/math/transformations.h"
#include "platform/products/assembly.h"
#include "platform/products/components.h"
#include "platform/products/loading.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/scripting.h"
#include "platform/visualisation/objects.h"
#include "tests/support/saved_files.h"

using testing::ElementsAre;

namespace {

template <class Interface, class Object, class... Arguments>
VekHandle<Interface> Ask(Object& object, HRESULT (Object::*get)(const IID&, void**)) {
  VekHandle<Interface> answer;
  (object.*get)(Interface::ClassId(), answer.ReceiveAny());
  return answer;
}

std::string NameOf(const VekBaseUnknown_var& object) {
  VekIAlias_var alias = object;
  return alias ? alias->GetAlias().ToStdString() : "";
}
std::vector<std::string> NamesOf(const VekListValVekBaseUnknown_var& objects) {
  std::vector<std::string> names;
  for (const VekBaseUnknown_var& object : objects) names.push_back(NameOf(object));
  return names;
}

VekIPLMNavOccurrence_var RootOccurrence(const VekIPrdObject_var& reference) {
  VekIPLMNavOccurrence_var occurrence;
  VekIDftGenRootOccurrenceMgt_var(reference)->GetRootOccurrence(occurrence.Receive());
  return occurrence;
}
VekListValVekBaseUnknown_var ChildrenOf(const VekIPLMNavOccurrence_var& occurrence) {
  VekListValVekBaseUnknown_var children;
  occurrence->ListChildren(children);
  return children;
}

int StampOf(const VekBaseUnknown_var& component) {
  int stamp = 0;
  VekPLMClientCoreProtectedServices::GetCompUpdateStampAsInt(
      VekIPLMClientCoreSpecializedEntity_var(component), &stamp);
  return stamp;
}

VekMathPoint Place(const VekBaseUnknown_var& movable, const VekMathPoint& point = {}) {
  VekMathTransformation position;
  VekIMovable_var(movable)->GetPosition(position);
  return position * point;
}

}  // namespace

TEST(Products, ThreeRoles) {
  Assembly assembly;
  VekIPrdObject_var bracketReference = Ask<VekIPrdObject>(*assembly.bracket, &VekIPrdObject::GetReference);
  VekIPLMNavOccurrence_var root = RootOccurrence(assembly.root);
  VekListValVekBaseUnknown_var children = ChildrenOf(root);
  EXPECT_THAT(NamesOf(children), ElementsAre("Base plate.1", "Bracket.1", "Bolt.1", "Bolt.2"));
  VekIPrdObject_var occurrence = children[2];

  struct {
    const char* name;
    VekIPrdObject_var object;
    const char* lateType;
    bool isReference, isInContext;
    VekBaseUnknown_var reference, father, root;
  } cases[] = {
      {"reference", bracketReference, "PCCMemQemReference", true, false, bracketReference, nullptr,
       bracketReference},
      {"instance", assembly.bracket, "PCCMemQemInstance", false, false, bracketReference, assembly.root,
       assembly.root},
      {"occurrence", occurrence, "QemOccurrence", false, true, bracketReference, root, root},
      {"root occurrence", root, "QemRootOccurrence", false, false, assembly.root, nullptr, root},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_STREQ(c.object->IsA(), c.lateType);
    EXPECT_EQ(c.object->IsReference(), c.isReference);
    EXPECT_EQ(c.object->IsInContext(), c.isInContext);
    EXPECT_EQ(Ask<VekIPrdObject>(*c.object, &VekIPrdObject::GetReference), c.reference);
    EXPECT_EQ(Ask<VekIPrdObject>(*c.object, &VekIPrdObject::GetFatherProduct), c.father);
    EXPECT_EQ(Ask<VekIPrdObject>(*c.object, &VekIPrdObject::GetRootProduct), c.root);
    EXPECT_TRUE(VekIProduct_var(c.object) && VekILinkableObject_var(c.object) &&
                VekINavigateObject_var(c.object));
    EXPECT_EQ(VekILinkableObject_var(c.object)->GetDocument(), assembly.document);
    VekBaseUnknown_var scripted;
    VekIBaseAccess_var(c.object)->GetObject(scripted.Receive());
    EXPECT_EQ(scripted, c.object);
  }
  EXPECT_FALSE(VekIMovable_var(bracketReference));
  EXPECT_FALSE(VekIPLMComponent_var(occurrence));
}

TEST(Products, OnePartInTwoPlaces) {
  Assembly assembly;
  EXPECT_EQ(Ask<VekIPrdObject>(*assembly.firstBolt, &VekIPrdObject::GetReference),
            Ask<VekIPrdObject>(*assembly.secondBolt, &VekIPrdObject::GetReference));
  VekListValVekBaseUnknown_var children = ChildrenOf(RootOccurrence(assembly.root));
  EXPECT_LT(Place(children[3], {0, 0, -25}).DistanceTo({30, 30, -3}), 1e-9);
  EXPECT_LT(Place(children[4], {0, 0, -25}).DistanceTo({110, 70, 25}), 1e-9);  // from below

  // As the bracket sees it.
  VekMathTransformation relative;
  VekIMovable_var(children[4])->GetRelativePosition(relative, children[2]);
  EXPECT_LT((relative * VekMathPoint(0, 0, -25)).DistanceTo({90, 50, 13}), 1e-9);
}

// What was deleted stays in the document, and may stand before its root there.
TEST(Products, KeepTheirRootWhateverIsDeleted) {
  const VekDocument_var document = VekProductServices::CreateDocument();
  const auto make = [&](const char* name) { return VekProductServices::CreateProduct(document, name); };
  const VekIPrdObject_var bolt = make("Bolt"), spare = make("Spare"), wheel = make("Wheel"),
                          car = make("Car");
  const auto add = [](const VekIPrdObject_var& father, const VekIPrdObject_var& part) {
    return VekProductServices::AddInstance(father, part, {});
  };
  const auto expectRoot = [&](const VekIPrdObject_var& root) {
    EXPECT_EQ(VekProductServices::GetRoot(document), root);
    const std::string path = testing::TempDir() + "Car.product";
    document->Save(path.c_str());
    const VekDocument_var copy = VekDocument::Open(path.c_str());
    EXPECT_EQ(VekIAlias_var(VekProductServices::GetRoot(copy))->GetAlias(), VekIAlias_var(root)->GetAlias());
  };
  add(wheel, bolt);
  expectRoot(wheel);
  const VekIPrdObject_var inCar = add(car, wheel), second = add(car, wheel), inner = add(car, bolt);
  expectRoot(car);
  VekProductServices::Remove(inner);
  VekProductServices::Remove(second);
  ASSERT_EQ(VekUndoManager::Begin("Delete"), S_OK);
  VekProductServices::Remove(inCar);
  VekUndoManager::Commit();
  add(car, spare);
  expectRoot(car);
}

TEST(Products, OccurrencesBelowEachOther) {
  Assembly assembly;
  VekIPrdObject_var machine = VekProductServices::CreateProduct(assembly.document, "Machine");
  VekMathTransformation up(VekMathVector(0, 0, 100)),
      quarter(VekPI / 2, VekMathPoint(), VekMathDirection(0, 0, 1));
  VekProductServices::AddInstance(machine, assembly.root, up);
  VekIPrdObject_var second = VekProductServices::AddInstance(machine, assembly.root, up * quarter);
  EXPECT_EQ(VekProductServices::GetRoot(assembly.document), machine);

  VekIPLMNavOccurrence_var root = RootOccurrence(machine);
  VekIPLMNavOccurrence_var inner = ChildrenOf(root)[2];
  VekBaseUnknown_var bolt = ChildrenOf(inner)[3];
  EXPECT_LT(Place(bolt).DistanceTo({-30, 30, 122}), 1e-9);
  EXPECT_EQ(ChildrenOf(ChildrenOf(root)[2])[3], bolt);  // the same object as long as it is held

  VekListValVekBaseUnknown_var path;
  VekGetOccurrenceServices()->GetPathOfFirstInstances(bolt, path);
  EXPECT_THAT(NamesOf(path), ElementsAre("Assembly.2", "Bolt.1"));
  VekPLMOccurrenceWrapper found(root, VekListValVekIPrdObject_var{path[1], path[2]});
  EXPECT_EQ(found.GetOccurrence(), bolt);
  EXPECT_FALSE(VekPLMOccurrenceWrapper(root, VekListValVekIPrdObject_var{path[2]}).IsValid());

  EXPECT_EQ(bolt->IsNull(), 0);
  VekProductServices::Remove(second);
  EXPECT_NE(bolt->IsNull(), 0);
  EXPECT_EQ(ChildrenOf(root).Size(), 1);
}

TEST(Products, AProductIsNeverPutIntoItself) {
  Assembly assembly;
  VekIPrdObject_var machine = VekProductServices::CreateProduct(assembly.document, "Machine");
  ASSERT_TRUE(VekProductServices::AddInstance(machine, assembly.root, {}));
  EXPECT_FALSE(VekProductServices::AddInstance(assembly.root, machine, {}));
  EXPECT_FALSE(VekProductServices::AddInstance(machine, machine, {}));
  Assembly other;
  EXPECT_FALSE(VekProductServices::AddInstance(machine, other.root, {}));  // another document
}

TEST(Products, NothingIsPlacedNowhere) {
  const Assembly assembly;
  const VekIPrdObject_var nut = VekProductServices::CreateProduct(assembly.document, "Nut");
  const VekMathTransformation nowhere(VekMathVector(std::nan(""), 0, 0));
  EXPECT_FALSE(VekProductServices::AddInstance(assembly.root, nut, nowhere));
  EXPECT_EQ(VekProductServices::SetPosition(assembly.bracket, nowhere), E_INVALIDARG);
}

TEST(Products, RepresentationsLeadToThePart) {
  Assembly assembly;
  VekIPLMNavOccurrence_var bolt = ChildrenOf(RootOccurrence(assembly.root))[3];
  VekIPLMNavRepOccurrence_var occurrence;
  ASSERT_EQ(bolt->GetRepOccurrence(occurrence.Receive()), S_OK);
  EXPECT_STREQ(occurrence->IsA(), "QemRepOccurrence");
  VekIPsiRepresentationReference_var content =
      Ask<VekIPsiRepresentationReference>(*occurrence, &VekIPLMNavRepOccurrence::GetRepReference);
  VekUnicodeString type;
  content->GetType(type);
  EXPECT_EQ(type, "VekPart");
  EXPECT_TRUE(content->Is3DRepresentation());
  EXPECT_EQ(VekILinkableObject_var(content)->GetDocument(), assembly.boltPart.document);
  EXPECT_EQ(VekIContainerOfDocument_var(content)->GetSpecContainer(), assembly.boltPart.factory);
  VekIValue_var nature;
  ASSERT_EQ(VekIPsiPLMProperties_var(content)->GetValue("V_nature", nature.Receive()), S_OK);
  EXPECT_EQ(nature->AsString(), "Definition");

  VekPLMOccurrenceIterator representations;
  VekPLMOccurrenceWrapper wrapper(bolt), child;
  wrapper.ScanChildren(1, 3, representations);
  ASSERT_EQ(representations.Next(child), S_OK);
  EXPECT_EQ(child.GetOccurrence(), occurrence);
  EXPECT_NE(representations.Next(child), S_OK);
}

// A drawing is out of date exactly when one of these stamps grew.
TEST(Products, StampsGrowExactlyWithChanges) {
  struct {
    const char* name;
    std::function<void(Assembly&)> change;
    std::vector<int> grown;  // of root, bracket, first bolt, content of the bolt
  } cases[] = {
      {"nothing", [](Assembly&) {}, {0, 0, 0, 0}},
      {"reading",
       [](Assembly& a) {
         ChildrenOf(RootOccurrence(a.root));
         a.boltPart.Update();
       },
       {0, 0, 0, 0}},
      {"placement", [](Assembly& a) { VekProductServices::SetPosition(a.firstBolt, {}); }, {0, 0, 1, 0}},
      {"name", [](Assembly& a) { VekIAlias_var(a.bracket)->SetAlias("Left bracket"); }, {0, 1, 0, 0}},
      {"same name", [](Assembly& a) { VekIAlias_var(a.bracket)->SetAlias("Bracket.1"); }, {0, 0, 0, 0}},
      {"attribute",
       [](Assembly& a) { VekProductServices::SetAttribute(a.root, "V_usage", "Machine"); },
       {1, 0, 0, 0}},
      {"one instance less", [](Assembly& a) { VekProductServices::Remove(a.secondBolt); }, {1, 0, 0, 0}},
      {"the part",
       [](Assembly& a) {
         a.boltPart.shaft->GetAttribute("Length")->SetDouble(-30);
         a.boltPart.Update();
       },
       {0, 0, 0, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Assembly assembly;
    VekIPLMNavRepOccurrence_var occurrence;
    VekIPLMNavOccurrence_var(ChildrenOf(RootOccurrence(assembly.root))[3])
        ->GetRepOccurrence(occurrence.Receive());
    VekIPrdObject_var content = Ask<VekIPrdObject>(*occurrence, &VekIPLMNavRepOccurrence::GetRepReference);
    std::vector<VekBaseUnknown_var> components = {assembly.root, assembly.bracket, assembly.firstBolt,
                                                  content};
    std::vector<int> before, grown;
    for (const VekBaseUnknown_var& component : components) before.push_back(StampOf(component));
    c.change(assembly);
    for (std::size_t i = 0; i < components.size(); ++i) grown.push_back(StampOf(components[i]) > before[i]);
    EXPECT_EQ(grown, c.grown);
  }
}

TEST(Products, ChangesCanBeUndone) {
  Assembly assembly;
  VekIPLMNavOccurrence_var root = RootOccurrence(assembly.root);
  const int stamp = StampOf(assembly.firstBolt);
  VekUndoManager::Begin("Rearrange");
  VekProductServices::SetPosition(assembly.firstBolt, VekMathTransformation(VekMathVector(1, 2, 3)));
  VekProductServices::Remove(assembly.bracket);
  VekUndoManager::Commit();
  EXPECT_THAT(NamesOf(ChildrenOf(root)), ElementsAre("Base plate.1", "Bolt.1", "Bolt.2"));
  const int changed = StampOf(assembly.firstBolt);
  EXPECT_GT(changed, stamp);
  VekUndoManager::Undo();
  EXPECT_THAT(NamesOf(ChildrenOf(root)), ElementsAre("Base plate.1", "Bracket.1", "Bolt.1", "Bolt.2"));
  EXPECT_EQ(Place(assembly.firstBolt), VekMathPoint(30, 30, 22));
  EXPECT_EQ(StampOf(assembly.firstBolt), stamp) << "views of it are as they were";
  VekUndoManager::Redo();
  EXPECT_EQ(StampOf(assembly.firstBolt), changed);
  EXPECT_EQ(Place(assembly.firstBolt), VekMathPoint(1, 2, 3));
}

TEST(Products, ObjectsInContext) {
  Assembly assembly;
  VekIPLMComponent_var bracket = assembly.bracket;
  VekListPtrVekIPLMComponent path;
  VekOmbObjectInContext_var alone, placed, face;
  VekIPLMComponent_var reference = Ask<VekIPLMComponent>(*assembly.bracket, &VekIPrdObject::GetReference);
  ASSERT_EQ(VekOmbObjectInContext::CreateObjectInContext(path, reference, alone.Receive()), S_OK);
  VekBaseUnknown_var stands;
  alone->QueryInterface(IID_IUnknown, stands.ReceiveAny());
  EXPECT_EQ(stands, reference);

  path.Append(bracket);
  ASSERT_EQ(VekOmbObjectInContext::CreateObjectInContext(path, bracket, placed.Receive()), S_OK);
  placed->QueryInterface(IID_IUnknown, stands.ReceiveAny());
  EXPECT_EQ(stands, ChildrenOf(RootOccurrence(assembly.root))[2]);
  VekIPrdObject_var root;
  placed->GetRootContext(VekIPrdObject::ClassId(), root.ReceiveAny());
  EXPECT_EQ(root, assembly.root);
  VekIPLMComponent_var component;
  EXPECT_EQ(placed->GetPLMComponent(component.Receive()), S_OK);
  EXPECT_EQ(component, bracket);
  VekListValVekIPrdObject_var steps;
  VekGetPLOFactory()->GetProductPath(assembly.bracket, steps);
  ASSERT_GT(steps.Size(), 0);
  EXPECT_EQ(steps[steps.Size()], assembly.bracket);

  VekListPtrVekFace faces;
  assembly.bracketPart.GetBody()->GetCells(2, faces);
  ASSERT_EQ(VekOmbObjectInContext::CreateElementInContext(path, faces[1], face.Receive()), S_OK);
  VekIPLOInfo_var picked;
  VekGetPLOFactory()->CreatePLOInfo(face, picked.Receive());
  EXPECT_EQ(picked->Check(), S_OK);
  picked->GetObject(stands.Receive());
  EXPECT_EQ(stands, faces[1]);
  VekIPrdObject_var product;
  picked->GetProduct(product.Receive());
  EXPECT_EQ(NameOf(product), "Bracket.1");
}

TEST(Products, ComponentsAreFoundByTheirIdentity) {
  Assembly assembly;
  VekIAdpPLMIdentificator_var identificator;
  VekAdpAccessToolbox::GetAdpIdentificatorFromLoaded(assembly.bracket, identificator.Receive());
  VekPLMID id;
  VekPLMID::GetPLMIDFromAdpIdentificator(identificator, id);
  VekIPLMComponent_var object, component;
  VekQemNavPLMServices::CreateSimpleObj(id, object.Receive());
  EXPECT_EQ(VekQemNavPLMServices::GetCompInTOSFromNavPLMComp(object, component.Receive()), S_OK);
  EXPECT_EQ(component, assembly.bracket);

  VekAdpProtectedOpener opener(VekAdpProtectedCompletionParametersFactory::Integrity());
  opener.AddElement(id);
  VekPLMComponentData data;
  VekOmbLifeCycleRootsBag roots;
  EXPECT_EQ(opener.CompleteAndOpen(data, roots, nullptr), S_OK);
  EXPECT_EQ(data.GetComponent(identificator, component.Receive()), S_OK);
  EXPECT_EQ(component, assembly.bracket);

  // Whoever lists all may let go of all.
  auto countHandles = [&] {
    assembly.bracket->AddRef();
    return assembly.bracket->Release();
  };
  const auto before = countHandles();
  VekListPtrVekIPLMComponent all;
  VekPLMComponentInterfacesServices::GetPLMComponentsInSession(all);
  EXPECT_GT(countHandles(), before);
  for (VekIPLMComponent* one : all) one->Release();
  EXPECT_EQ(countHandles(), before);
}

TEST(Products, RepresentationsShowTheirContent) {
  Assembly assembly;
  VekIPLMNavRepOccurrence_var shown;
  VekIPLMNavOccurrence_var(ChildrenOf(RootOccurrence(assembly.root))[2])->GetRepOccurrence(shown.Receive());
  VekI3DGeoVisu_var shape = shown;
  ASSERT_TRUE(shape);
  EXPECT_EQ(shape->GetRep(), VekI3DGeoVisu_var(assembly.bracketPart.document)->GetRep());
}

// Whoever looks for a component by its identity gets that of his own project.
TEST(Products, CopiesThatAreOpenAtOnceAreToldApart) {
  const SavedFiles original("original"), copy("copy");
  original.Save(Assembly());
  std::filesystem::copy(original.folder, copy.folder);
  const VekDocument_var documents[] = {VekDocument::Open(original("products")),
                                       VekDocument::Open(copy("products"))};
  for (const VekDocument_var& document : documents) {
    const VekIPrdObject_var root = VekProductServices::GetRoot(document);
    VekIPLMComponent_var found;
    EXPECT_EQ(VekQemNavPLMServices::GetCompInTOSFromNavPLMComp(VekIPLMComponent_var(root), found.Receive()),
              S_OK);
    EXPECT_EQ(found, root);
  }
}

TEST(Products, AssembliesAreReopenedWithTheirParts) {
  std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "products_saved";
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder);
  auto path = [&](const char* name) { return VekUnicodeString((folder / name).string()); };
  auto valuesOf = [](VekBaseUnknown* occurrence) {
    VekIPLMNavRepOccurrence_var shown;
    VekIPLMNavOccurrence_var(occurrence)->GetRepOccurrence(shown.Receive());
    auto reference = Ask<VekIPsiRepresentationReference>(*shown, &VekIPLMNavRepOccurrence::GetRepReference);
    VekBaseUnknown_var extension;
    VekDbiPLMExtensionServices::CreateExtension(reference, extension.Receive());
    return std::unique_ptr<VekDbiPLMExtensionAttrAccess>(
        VekDbiPLMExtensionAttrAccess::CreatePLMExtensionAttrAccessor(reference));
  };
  VekUnicodeString linkName, status;
  VekTime computed, read(0);
  int stamp = 0;
  {
    Assembly assembly;
    auto values = valuesOf(ChildrenOf(RootOccurrence(assembly.root))[2]);
    values->SetString("V_UpdateStatus", "UpToDate");
    values->SetDate("V_UpdateStatusComputationDate", computed);
    EXPECT_THROW(assembly.document->Save(path("assembly.product")), VekErrorPtr<VekDocumentError>);
    assembly.bracketPart.document->Save(path("bracket.part"));
    assembly.boltPart.document->Save(path("bolt.part"));
    assembly.basePart.document->Save(path("base.part"));
    assembly.document->Save(path("assembly.product"));
    auto* container = dynamic_cast<VekContainer*>(VekILinkableObject_var(assembly.root)->GetContainer());
    linkName = container->GetLinkName(ChildrenOf(RootOccurrence(assembly.root))[4]);
    stamp = StampOf(assembly.firstBolt);
  }
  std::filesystem::path moved = folder.string() + "_moved";
  std::filesystem::remove_all(moved);
  std::filesystem::rename(folder, moved);

  VekDocument_var document = VekDocument::Open((moved / "assembly.product").string());
  VekIPrdObject_var root = VekProductServices::GetRoot(document);
  VekListValVekBaseUnknown_var children = ChildrenOf(RootOccurrence(root));
  EXPECT_THAT(NamesOf(children), ElementsAre("Base plate.1", "Bracket.1", "Bolt.1", "Bolt.2"));
  VekIPrdObject_var related;
  VekIPLMNavOccurrence_var(children[3])->GetRelatedObject(VekIPrdObject::ClassId(), related.ReceiveAny());
  EXPECT_EQ(StampOf(related), stamp);
  EXPECT_LT(Place(children[4], {0, 0, -25}).DistanceTo({110, 70, 25}), 1e-9);
  auto* container = dynamic_cast<VekContainer*>(VekILinkableObject_var(root)->GetContainer());
  EXPECT_EQ(container->FindLinked(linkName), children[4]);

  VekIPLMNavRepOccurrence_var occurrence;
  VekIPLMNavOccurrence_var(children[2])->GetRepOccurrence(occurrence.Receive());
  VekIContainerOfDocument_var content =
      Ask<VekIContainerOfDocument>(*occurrence, &VekIPLMNavRepOccurrence::GetRepReference);
  VekIPrtContainer_var part = content->GetSpecContainer();
  ASSERT_TRUE(part);
  EXPECT_EQ(part->GetPart()->GetDisplayName(), "Bracket");

  auto values = valuesOf(children[2]);
  EXPECT_EQ(values->GetString("V_UpdateStatus", status), S_OK);
  EXPECT_EQ(status, "UpToDate");
  EXPECT_EQ(values->GetDate("V_UpdateStatusComputationDate", read), S_OK);
  EXPECT_EQ(read, computed);
}
