/*
 * Keeps a 3D document's solids with its place in the view, and finds which faces of the cut bodies
 * come from operators. GetFunctionnalFaces takes the faces of the tools and of the operators,
 * FollowIntoSolid traces them through the journals of a solid, and IsCutFace sorts out the images
 * that are no cut. The model variant also finds a container for Booleans and tidies up the model
 * when it is destroyed.
 */
#include "preprocessing/document_instance.h"

#include <algorithm>

#include "platform/older_models/older_models.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/system.h"
#include "preprocessing/cutting_tool.h"
#include "startup/traces.h"

VekDocumentInstance::VekDocumentInstance(const char* type, const VekBaseUnknown_var& linkable,
                                         const VekBaseUnknown_var& product,
                                         const VekMathTransformation* transformation)
    : type_(type), linkable_(linkable), product_(product) {
  if (transformation) transformation_ = *transformation;
}

VekDocumentInstance::~VekDocumentInstance() = default;

VekILinkableObject_var VekDocumentInstance::GetLinkableObject() {
  // Without a linkable object of its own the document falls back on its container, and keeps that
  // answer for later calls. SetContainer should therefore come first.
  if (!linkable_) linkable_ = VekILinkableObject_var(container_);
  return linkable_;
}

void VekDocumentInstance::SetDftLinkableObject(const VekBaseUnknown_var& object) {
  // A null object leaves an earlier link in place.
  if (object) dftLinkableObject_ = object;
}

VekIProduct_var VekDocumentInstance::GetProduct() const {
  // The product given at construction goes before the one that the link leads to.
  if (product_) return product_;
  return dftLinkableObject_ ? dftLinkableObject_->GetProduct(0) : VekIProduct_var();
}

// In the document, then with its piece of an unfolded section, then where the document stands.
VekMathTransformation VekDocumentInstance::GetPlacementOf(const VekDrwSolStruct& solid) const {
  VekMathTransformation placement = transformation_;
  // Factors on the right act first on a point: Placement, then ToolTransformation, then
  // transformation_. Swapping them would turn the piece about the wrong origin.
  if (solid.ToolTransformation) placement = placement * *solid.ToolTransformation;
  if (solid.Placement) placement = placement * *solid.Placement;
  return placement;
}

void VekDocumentInstance::RemoveCreatedBodies(bool threadsToo) {
  // Without threadsToo the bodies are only let go of here, and not removed.
  if (threadsToo)
    for (const VekBody_var& body : created_)
      if (!body->IsNull()) body->remove(0);
  created_.clear();
}

// ---- Functional faces ----

std::vector<VekDrwFacStruct> VekDocumentInstance::GetFunctionnalFaces(int solid) const {
  std::vector<VekDrwFacStruct> faces;
  const int count = static_cast<int>(solids_.size());
  // Any number outside 1 to count means all solids. With three of them, 2 looks at solids_[1]
  // alone, while 0 or 7 goes through all three.
  const bool isOne = solid >= 1 && solid <= count;
  const int last = isOne ? solid : count;
  for (int i = isOne ? solid : 1; i <= last; ++i) {
    for (const auto& tool : solids_[i - 1]->Tools)
      for (const VekDrwFacStruct& face : tool->GetFaces()) FollowIntoSolid(face, *solids_[i - 1], faces);
    for (const VekDrwFacStruct& face : solids_[i - 1]->OperatorFaces)
      FollowIntoSolid(face, *solids_[i - 1], faces);
  }
  Trace::GEN_DRW_RSLT.TraPutXLN(4, VekUnicodeString("GEN_DRW_RSLT : VekDocumentInstance::GetFunctionnalFaces "
                                                    "-----> Nbr de Faces Fonctionnelles retournees : ") +
                                       VekUnicodeString().BuildFromNum(static_cast<int>(faces.size())));
  return faces;
}

void VekDocumentInstance::FollowIntoSolid(const VekDrwFacStruct& toolFace, const VekDrwSolStruct& solid,
                                          std::vector<VekDrwFacStruct>& faces) const {
  // What is said of the tool face is carried over, while the geometry becomes that of the solid.
  // Body is set to RetrievedBody, not to the cut result.
  auto add = [&](VekFace* face, VekPolyFace* polyFace) {
    VekDrwFacStruct made = toolFace;
    made.Face = face;
    made.PolyFace = polyFace;
    made.Body = solid.RetrievedBody;
    made.LinkableFeature = solid.LinkableFeature;
    faces.push_back(made);
  };
  // Mesh and exact geometry have separate journals, and a solid may have both. Faces from the mesh
  // are added without the test of IsCutFace, which needs exact geometry.
  if (solid.PolyJournal && toolFace.PolyFace) {
    VekRawCollPV lasts;
    solid.PolyJournal->FindLast(toolFace.PolyFace, lasts);
    for (void* last : lasts) add(nullptr, static_cast<VekPolyFace*>(last));
  }
  if (!solid.JournalList || !solid.Body) return;
  VekListPtrVekGeometry images;
  solid.JournalList->FindLasts(toolFace.Face, images);
  for (VekGeometry* image : images)
    if (IsCutFace(toolFace, image, solid)) add(VekFace_var(image), nullptr);
}

// Where the body only touched the tool, a face of its own lies there: no material was cut.
static bool IsFaceOfBody(VekGeometry* face, const VekDrwSolStruct& solid) {
  VekListPtrVekGeometry ancestors;
  // Traces the face back to its origins. One origin that is a face of RetrievedBody is enough;
  // without a RetrievedBody the answer is false.
  solid.JournalList->FindFirsts(face, ancestors);
  return std::any_of(ancestors.begin(), ancestors.end(), [&](VekGeometry* ancestor) {
    const VekFace_var own = ancestor;
    return own && solid.RetrievedBody && solid.RetrievedBody->BelongsTo(own);
  });
}

// A tool face that no cut has touched stands for itself: it then lies in no body, unless that is a skin.
bool VekDocumentInstance::IsCutFace(const VekDrwFacStruct& toolFace, VekGeometry* image,
                                    const VekDrwSolStruct& solid) const {
  constexpr int kSkinsKeepToolFaces = 5015002;
  VekFace_var face = image;
  // The journal may also return images that are no faces.
  if (!face) return false;
  // It came with the body.
  if (toolFace.Maker == FaceMaker::kBox) return solid.Body->BelongsTo(face) && !IsFaceOfBody(face, solid);
  const bool isSkin = !IsOfType("model") && solid.Body->GetDimension() == 2;
  const bool isUntouched = face.IsEqual(toolFace.Face);
  // With several solids, a tool face that one of them left untouched would otherwise be reported
  // for that solid too. Skins are exempt from kSkinsKeepToolFaces on.
  if (solids_.size() > 1 && isUntouched && (!isSkin || toolFace.GenerationVersion < kSkinsKeepToolFaces))
    return false;
  // A skin keeps whatever image got this far. In a solid the face must belong to the result and
  // must not descend from the body itself.
  return isSkin || (solid.Body->BelongsTo(face) && !IsFaceOfBody(face, solid));
}

// ---- Models of the older generation ----

VekModelInstance::VekModelInstance(const VekBaseUnknown_var& model, const VekBaseUnknown_var& product,
                                   const VekMathTransformation* placement)
    : VekDocumentInstance("model", VekILinkableObject_var(model), product, placement), model_(model) {}

int VekModelInstance::PrepareForBoolean() {
  VekPutEnv("PAS_DUPLI_SOLIDE=1");
  VekIContainerOfDocument_var document = model_;
  VekGeoFactory_var factory = document ? document->GetResultContainer() : VekIContainer_var();
  // The destructor reads this flag, and leaves the model alone when no container was found.
  hasContainer_ = factory != nullptr;
  if (hasContainer_)
    SetContainer(factory);
  else
    VekSysLogAbend(">>> FATAL ERROR in VekModelInstance::PrepareForBoolean - Suppression de VekSOLCR.\n");
  return 1;
}

VekModelInstance::~VekModelInstance() {
  // The bodies go first, so that the collection in the model runs after their removal. It has to
  // happen here, because the destructor of the base class does not call RemoveCreatedBodies.
  RemoveCreatedBodies(true);
  MorvaEntity* entity = hasContainer_ ? GetMorvaEntity(model_) : nullptr;
  if (MorvaModel* model = entity ? entity->IsOfModel() : nullptr) {
    model->InitDuplicate();
    model->GarbageCollector(1);
  }
}
