/*
 * Adds up one number from the update stamps of what a view would show, starting from a product or
 * a scene. Walk first goes down the generation requests and lists the products and representations
 * it reaches; GetGlobalUpdateStamp then sums the stamps of each listed object. View version and
 * algorithm bits, carried in Question, decide which stamps count, so numbers are comparable only
 * when both are the same. Reading fails softly: what has no stamp adds 0, and a walk that cannot
 * start gives a total of 0. Traces and the debug record show the single parts.
 */
#include "links/update_stamps.h"

#include "links/generation_context.h"
#include "links/navigation_services.h"
#include "links/scene_services.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_services.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "platform/runtime/system.h"
#include "platform/styles/standards.h"
#include "platform/styles/style_services.h"
#include "startup/switches.h"
#include "startup/traces.h"

using Path = VekListValVekIPrdObject_var;

namespace {

// Older views count persistent graphic properties only when their mask asks for it.
constexpr int kFirstWithGraphics = 6213000;

void Note(const char* what, VekBaseUnknown* object, int stamp) {
  if (!VekDevelopmentStage() || !Trace::DRW_GEN_UPDATE_PHASE2.IsActive()) return;
  Trace::DRW_GEN_UPDATE_PHASE2.TraPutLN(what +
                                        VekDfsLinksServicesDbg::PathAsProdInstanceName(object).ToStdString() +
                                        " TS = " + std::to_string(stamp));
}

// Adds as unsigned because signed overflow is undefined in C++: 2147483647 and 1 give -2147483648.
// The order of the stamps makes no difference to the sum.
int Sum(std::initializer_list<int> stamps) {
  unsigned sum = 0;  // wraps
  for (int stamp : stamps) sum += static_cast<unsigned>(stamp);
  return static_cast<int>(sum);
}

// 0 stands both for an object that is no component and for a failed reading, so neither disturbs a
// sum.
int ComponentStamp(VekBaseUnknown* object) {
  int stamp = 0;
  VekIPLMClientCoreSpecializedEntity_var component = object;
  return component && SUCCEEDED(VekPLMClientCoreProtectedServices::GetCompUpdateStampAsInt(component, &stamp))
             ? stamp
             : 0;
}

int GraphicStamp(VekBaseUnknown* object, const char* what) {
  VekIPrdPGPUpdateStamp_var properties = object;
  int stamp = properties ? properties->GetUpdateStamp() : 0;
  if (properties) Note(what, object, stamp);
  return stamp;
}

struct Related {
  // For an object that is no occurrence the three handles stay null, and instance and reference
  // then add nothing to a stamp.
  explicit Related(VekBaseUnknown* object) : occurrence(object) {
    if (!occurrence) return;
    occurrence->GetRelatedInstance(instance.Receive());
    occurrence->GetRelatedReference(reference.Receive());
  }
  VekIPLMNavOccurrence_var occurrence;
  VekIPLMNavInstance_var instance;
  VekIPLMNavReference_var reference;
};

// ---- The way down, as the retrieval of a view goes it ----

// Lists the products and representations that requests lead to.
class Walk {
 public:
  // False when nothing can be asked.
  bool Start(VekBaseUnknown* object, vekDftGenRepPolicy policy, int viewVersion, int algorithms);

  VekListValVekIPrdObject_var products;  // each behind what stands below it
  VekListValVekBaseUnknown_var representations;

 private:
  VekDftGenContext_var MakeContext(vekDftGenRepPolicy policy, int viewVersion, int algorithms) const;
  // Tells whether a representation was found at this node or below it; only then is the product of
  // the node listed.
  bool Visit(VekDftGenContext* context, VekIDftGenRequestWithMatrix* request);
  bool AddRepresentation(VekDftGenContext* context, const Path& path);
  bool VisitChildren(VekDftGenContext* context, VekIDftGenRequestWithMatrix* request, VekBaseUnknown* object);

  VekIPrdObject_var root_;
  VekIDftGenRequestFactory_var factory_;
};

bool Walk::Start(VekBaseUnknown* linked, vekDftGenRepPolicy policy, int viewVersion, int algorithms) {
  VekBaseUnknown_var object = linked;
  // An instance shows what it places; its own changes count with the path of the link.
  if (VekIPLMNavInstance_var instance = linked)
    instance->GetReference(VekBaseUnknown::ClassId(), object.ReceiveAny());
  VekIPLMState_var scene = object;
  VekIPLMNavReference_var reference = object;
  VekIPLMNavOccurrence_var occurrence = object;
  VekIPrdObject_var product = object;
  VekIDftPublicGenRequest_var source = object;
  // Needs a generation request and a place to begin: a scene, an occurrence of a product, or a
  // product that is itself a reference. Other objects are turned down.
  if (!source || !(scene || (product && (occurrence || (reference && product->IsReference()))))) return false;

  if (product)
    product->GetRootProduct(VekIPrdObject::ClassId(), root_.ReceiveAny());
  else
    VekDftGenSceneServices::GetSceneRoot(scene, root_);
  if (!root_) {
    VekSysLogAbend(
        "VekDftGenUpdateStampServices::GetRepAndProductListsForUpdateStamp ERROR : Impossible to retrieve "
        "the root context.");
    return false;
  }

  // Stays empty when the start is no occurrence. AddRepresentation then finds nothing at the first
  // node, and the walk goes on with its children.
  Path path;
  if (occurrence) {
    VekListValVekBaseUnknown_var instances;
    VekGetOccurrenceServices()->GetPathOfFirstInstances(occurrence, instances);
    for (const VekBaseUnknown_var& instance : instances) path.Append(instance);
    if (!path.Size() && product->IsInContext())
      VekSysLogAbend(
          "VekDftGenUpdateStampServices::GetRepAndProductListsForUpdateStamp ERROR : Impossible to retrieve "
          "the path of first instances for a product occurrence.");
  }

  VekIDftGenRequestWithMatrix_var request;
  if (FAILED(VekCreateVekIDftGenRequestFactory(factory_.Receive())) || !factory_ ||
      FAILED(factory_->CreateGenRequestWithMatrix(request)) || !request)
    return false;
  request->SetGenRequest(source);
  request->SetAbsolutePathOfInstances(&path);
  // False here means that no representation was found; both lists are then empty and the total
  // stays 0.
  return Visit(MakeContext(policy, viewVersion, algorithms), request);
}

// The style of the active drawing, on which sources may depend.
VekIDftGenGVSReader_var ReadDefaultStyle() {
  bool usesStyles = false;
  if (FAILED(VekDftGVSToolbox::GetUseGVSSetting(nullptr, usesStyles)) || !usesStyles) return nullptr;
  VekBaseUnknown_var drawing;
  VekDftEditorToolbox::GetActiveWorkingForm(VekBaseUnknown::ClassId(), drawing.ReceiveAny());
  VekIStandardManager_var manager = drawing ? VekGetStandardManager(drawing) : VekIStandardManager_var();
  VekIDftGenGVSReader_var reader = new VekDftGenGVSReaderImpl;
  // Null comes back when styles are off, no drawing is active, it has no standard manager, or the
  // style cannot be bound. MakeContext then leaves the context without style access.
  if (!manager ||
      FAILED(VekIDftGenGVSReaderInternal_var(reader)->DefineAccess("DefaultGenerativeStyle.xml", manager)))
    return nullptr;
  return reader;
}

VekDftGenContext_var Walk::MakeContext(vekDftGenRepPolicy policy, int viewVersion, int algorithms) const {
  VekDftGenContext_var context = new VekDftGenContext;
  AddRepPolicyToGenContext(context, nullptr, &policy);
  context->SetCurrentViewVersion(viewVersion);
  context->SetTimeStampAlgo(algorithms);
  context->AddDescription("DrwUpdateStatus");
  using Stamps = VekDftGenUpdateStampServices;
  if (Stamps::DecodeAlgoTS(algorithms, VekDftTSReferenceProduct)) context->SetPLMReferenceProduct(root_);
  if (!Stamps::DecodeAlgoTS(algorithms, VekDftTSNoStyle))
    if (VekIDftGenGVSReader_var style = ReadDefaultStyle()) context->SetGVSAccess(style);
  return context;
}

bool Walk::Visit(VekDftGenContext* context, VekIDftGenRequestWithMatrix* request) {
  VekBaseUnknown_var object;
  if (FAILED(request->GetGenRequest(object)) || !object) return false;
  VekListValVekIPrdObject_var* instances = nullptr;
  request->GetAbsolutePathOfInstances(&instances);
  // The list arrives as a raw pointer that this method has to delete; the unique_ptr does so on
  // every way out.
  std::unique_ptr<Path> owned(instances);
  if (!owned)
    VekSysLogAbend(
        "VekDftGenUpdateStampServices::RecursiveComputeRepAndProductListsForUpdateStamp ERROR : Unknown path "
        "of first instances for a GenRequest.");
  const Path path = owned ? *owned : Path();

  bool found = AddRepresentation(context, path);
  if (VekIPLMNavRepOccurrence_var(object) || VekIPLMNavRepInstance_var(object)) return found;
  // The children must be visited even when this node has a representation of its own. A
  // short-circuiting || would leave theirs out of the lists.
  found |= VisitChildren(context, request, object);
  VekIPrdObject_var product = object;
  // Appended after the children, and ProductStamp multiplies by the position, so this order is
  // part of the result. A root with products A and B, each showing a representation, gives A, B,
  // root at positions 1, 2, 3. A branch without a representation is left out.
  if (found && product && (VekIPLMNavOccurrence_var(object) || VekIPLMNavReference_var(object)))
    products.Append(product);
  return found;
}

bool Walk::AddRepresentation(VekDftGenContext* context, const Path& path) {
  if (!path.Size()) return false;
  const VekIPrdObject_var& last = path[path.Size()];
  VekIPLMNavRepOccurrence_var representation = last;
  if (!representation && VekIPLMNavRepInstance_var(last)) {
    // A representation instance does not tell where it is placed, so its occurrence is found from
    // the root occurrence and the whole path. The root of the context is preferred; root_ serves
    // when there is none.
    VekIPLMNavOccurrence_var root = context->GetRootOccurrence();
    if (!root) VekDftGenNavigationServices::GetOccurrenceFromPrdObject(root_, root);
    VekPLMOccurrenceWrapper(root, path)
        .GetPLMNavRepOccurrenceObject(VekIPLMNavRepOccurrence::ClassId(), representation.ReceiveAny());
    if (!representation)
      VekSysLogAbend(
          "VekDftGenUpdateStampServices::RecursiveComputeRepAndProductListsForUpdateStamp ERROR : Failed to "
          "retrieve the rep occurrence.");
  }
  if (representation) representations.Append(representation);
  return representation;
}

// Binds the style values of an object to the style of the context.
void TransformStyleAccess(VekBaseUnknown* object, VekDftGenContext* context) {
  VekIDftGenGVSReader_var style;
  VekIDftGenParamAccess_var values = object;
  if (!values || FAILED(context->GetGVSAccess(style.Receive())) || !style) return;
  VekIDftGenGVSReaderInternal_var reader = style;
  VekIStandardManager_var manager = reader ? reader->GetStandardManager() : VekIStandardManager_var();
  if (!manager) return;
  VekUnicodeString name = "DefaultGenerativeStyle.xml";
  reader->GetStyleName(name);
  // The values must be bound to a style before anybody reads them, so this comes before the
  // context receives them. The default name holds unless the reader supplies another.
  values->DefineAccess(name, manager);
  context->SetGenParamAccess(values);
}

bool Walk::VisitChildren(VekDftGenContext* context, VekIDftGenRequestWithMatrix* request,
                         VekBaseUnknown* object) {
  // The changes go into a copy that serves only to ask for the children. Made in the given
  // context, they would reach the visits of the children too, and placements would be applied
  // again at each level.
  VekDftGenContext_var own = new VekDftGenContext(*context);
  VekDftGenRequestServices::TransformContext(own, request);
  TransformStyleAccess(object, own);
  VekListValVekIDftGenRequestWithMatrix_var children;
  VekDftGenRequestServices::GetPublicGenRequest(own, factory_, request, children);
  bool found = false;
  // With the context that this node was given: placements are absolute.
  for (const VekIDftGenRequestWithMatrix_var& child : children)
    if (child) found |= Visit(context, child);
  return found;
}

// ---- What each object adds ----

struct Question {
  VekIPLMState_var scene;
  int version, algorithms;
  bool Asks(int kind) const { return VekDftGenUpdateStampServices::DecodeAlgoTS(algorithms, kind); }
  // A view of version 6212999 counts them only with the VekDftTSGraphics bit in the mask; from
  // 6213000 on they count without it.
  bool CountsGraphics() const {
    return version >= kFirstWithGraphics || (algorithms & 1 << VekDftTSGraphics);
  }
};

int SceneStamp(const Question& question, VekIPLMNavOccurrence* occurrence) {
  constexpr int kStateCodes[] = {2, 8};
  if (!question.scene) return 0;
  int stamp = 0;
  for (int code : kStateCodes)
    if (SUCCEEDED(question.scene->HasState(occurrence, code))) {
      // One matching state is enough: an occurrence that has both still adds its stamp once.
      stamp = VekUSMTimeStampServices(question.scene).GetTimeStamp(occurrence);
      break;
    }
  Note("TS de l'instance en contexte de scene ", occurrence, stamp);
  return stamp;
}

// Of an instance its graphic properties count for it while they have a stamp.
int InstanceStamp(const Question& question, VekBaseUnknown* instance) {
  if (!instance) return 0;
  // In newer views the graphic stamp stands in for the component stamp: with 7 and 5 the result is
  // 7. If it is 0, or if VekDftTSInstances is asked for, the component stamp counts, here 5.
  if (question.version >= kFirstWithGraphics && VekIPrdPGPUpdateStamp_var(instance)) {
    int stamp = GraphicStamp(instance, "TS PGP Related instance ");
    if (stamp && !question.Asks(VekDftTSInstances)) return stamp;
  }
  int stamp = ComponentStamp(instance);
  Note("TS Product Instance ", instance, stamp);
  return stamp;
}

int ExtensionStamp(VekIDftPLMExtensionServices* services, VekIPrdObject* object) {
  VekBaseUnknown_var reference;
  if (!services || FAILED(object->GetReference(VekBaseUnknown::ClassId(), reference.ReceiveAny())) ||
      !reference)
    return 0;
  VekBaseUnknown_var extension = services->GetDraftingExtension(reference);
  // Starting from -1, a product without an extension gives 0. States 0 and 1 give 1 + 1 + 4 * 1 =
  // 6. Pairs stay distinct while second + 1 lies between 0 and 3.
  int first = -1, second = -1;
  if (extension) services->GetStates(extension, first, second);
  return second + 1 + 4 * (first + 1);
}

int ProductStamp(const Question& question, VekIPrdObject* product, int position,
                 VekIDftPLMExtensionServices* extensions) {
  Related related(product);
  int scene = SceneStamp(question, related.occurrence), graphics = 0, instance = 0;
  // With VekDftTSAllGraphics, the graphic stamps of product, instance and reference are summed in
  // graphics, and the instance adds its component stamp. Otherwise graphics holds that of the
  // product alone, and the instance part may take in the graphic stamps of instance and reference.
  if (question.Asks(VekDftTSAllGraphics)) {
    graphics =
        VekDftGenUpdateStampServices::GetPrdGraphicPropsTS(product, question.version, question.algorithms);
    instance = related.instance ? ComponentStamp(related.instance) : 0;
    Note("TS Product Instance ", related.instance, instance);
  } else {
    if (question.CountsGraphics()) graphics = GraphicStamp(product, "TS PGP Root or Occurrence ");
    instance = InstanceStamp(question, related.instance);
    if (question.version >= kFirstWithGraphics || question.Asks(VekDftTSInstances))
      instance = Sum({instance, GraphicStamp(related.reference, "TS PGP Related reference ")});
  }
  // The position gives equal states a different weight in each product: 6 becomes 48 for the first
  // and 96 for the second, so exchanging states between these two changes the sum. Positions have
  // to start at 1, or the states of the first product would vanish.
  int extension = ExtensionStamp(extensions, product) * position * 8;
  if (VekDebugTimestamp_var record = VekGetTimestampRecord())
    record->AddProductTSInfo(graphics, instance, scene, extension,
                             VekDfsLinksServicesDbg::PathAsProdInstanceName(product).ToStdString().c_str());
  return Sum({extension, graphics, scene, instance});
}

// Counts the reference behind the occurrence, so a representation placed twice adds its stamp
// twice.
int RepresentationStamp(const VekIPLMNavRepOccurrence_var& representation) {
  VekIPsiRepresentationReference_var reference;
  if (FAILED(representation->GetRepReference(VekIPsiRepresentationReference::ClassId(),
                                             reference.ReceiveAny())) ||
      !reference) {
    VekAssertionFailed("", "Rep ref is not accessible !!!", "VekDftGenUpdateStampServices", __LINE__);
    return 0;
  }
  int stamp = ComponentStamp(reference);
  VekDebugTimestamp_var record = VekGetTimestampRecord();
  // The identifier is looked up only for the trace and the record; the stamp does not depend on
  // it.
  if (!record && !Trace::DRW_GEN_UPDATE_PHASE2.IsActive()) return stamp;
  VekUnicodeString identifier = "UnknownID";
  if (VekIPLMIdentifierSet_var identified = reference) identified->GetIdentifier(identifier);
  Trace::DRW_GEN_UPDATE_PHASE2.TraPutLN("- Favorite rep ref is " + identifier.ToStdString() +
                                        " TS = " + std::to_string(stamp));
  if (record) record->AddRepTSInfo(stamp, identifier.ToStdString().c_str());
  return stamp;
}

}  // namespace

// Null unless the switch is on or the trace is active in the development stage, so callers test
// the handle before they add to it.
VekDebugTimestamp_var VekGetTimestampRecord() {
  bool records =
      Switch::DRW_FORCE_DEBUG_TS || (VekDevelopmentStage() && Trace::DRW_DEBUG_TIMESTAMP.IsActive());
  return records ? VekDebugTimestamp::GetDebugTimestampContainer() : nullptr;
}

// Tells whether the mask asks for a kind. DRW_FORCE_NEWTSALGO turns VekDftTSInstances on whatever
// the mask holds. The four kinds listed together test the bit at their own number: a kind numbered
// 3 would test 8. An unknown kind is never asked for.
bool VekDftGenUpdateStampServices::DecodeAlgoTS(int algorithms, int kind) {
  switch (kind) {
    case VekDftTSInstances:
      return (algorithms & 0x01) || Switch::DRW_FORCE_NEWTSALGO;
    case VekDftTSGraphics:
    case VekDftTSReferenceProduct:
    case VekDftTSAllGraphics:
    case VekDftTSPath:
      return algorithms & (1 << kind);
    case VekDftTSNoStyle:
      return algorithms & 0x40;  // 0x20 has no meaning
    default:
      return false;
  }
}

int VekDftGenUpdateStampServices::GetGlobalUpdateStamp(const VekIPrdObject_var& product,
                                                       vekDftGenRepPolicy policy, VekIPLMState* scene,
                                                       int viewVersion, int algorithms) {
  int stamp = 0;
  Walk walk;
  // A scene takes precedence: the product is used only when scene is null.
  if (walk.Start(scene ? VekBaseUnknown_var(scene) : VekBaseUnknown_var(product), policy, viewVersion,
                 algorithms)) {
    const Question question{scene, viewVersion, algorithms};
    // Created once for all products. If that fails the handle stays null, and ExtensionStamp gives
    // 0 for each.
    VekIDftPLMExtensionServices_var extensions;
    VekInstantiateComponent("VekDftPLMExtensionServices", VekIDftPLMExtensionServices::ClassId(),
                            extensions.ReceiveAny());
    int position = 0;
    for (const VekIPrdObject_var& shown : walk.products)
      stamp = Sum({stamp, ProductStamp(question, shown, ++position, extensions)});
    // No position enters here, so the order in which representations were found does not affect
    // the total.
    for (const VekBaseUnknown_var& shown : walk.representations)
      stamp = Sum({stamp, RepresentationStamp(shown)});
  }
  if (Trace::DRW_GEN_UPDATE_PHASE2.IsActive())
    Trace::DRW_GEN_UPDATE_PHASE2.TraPutLN("VekDftGenUpdateStampServices::GetGlobalUpdateStamp() = " +
                                          std::to_string(stamp));
  return stamp;
}

// Gives the component stamp of the object itself, without its graphic properties or anything below
// it. A null handle raises an assertion and gives 0.
int VekDftGenUpdateStampServices::GetPrdObjectTS(const VekIPrdObject_var& object) {
  if (object) return ComponentStamp(object);
  VekAssertionFailed("ON POINTER ", "NULL handler", "VekDftGenUpdateStampServices", __LINE__);
  return 0;
}

// ProductStamp takes its graphic part from here under VekDftTSAllGraphics. An object that is no
// occurrence counts with its own properties alone, and the result is 0 when version and mask leave
// graphics out.
int VekDftGenUpdateStampServices::GetPrdGraphicPropsTS(VekIPrdObject* object, int viewVersion,
                                                       int algorithms) {
  if (!Question{nullptr, viewVersion, algorithms}.CountsGraphics()) return 0;
  Related related(object);
  return Sum({GraphicStamp(object, "TS PGP Root or Occurrence "),
              GraphicStamp(related.instance, "TS PGP Related instance "),
              GraphicStamp(related.reference, "TS PGP Related reference ")});
}
