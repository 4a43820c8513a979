// A 3D document at its place in a view: its bodies, the tools that cut them, and the faces that those made.
#pragma once

#include <memory>
#include <vector>

#include "platform/drafting/links.h"
#include "platform/products/structure.h"
#include "preprocessing/solid_record.h"

class VekDocumentInstance {
 public:
  virtual ~VekDocumentInstance();
  VekDocumentInstance(const VekDocumentInstance&) = delete;

  bool IsOfType(const char* type) const { return type_ == type; }
  const VekUnicodeString& GetType() const { return type_; }
  VekILinkableObject_var GetLinkableObject();
  // Where the link of the view leads to.
  void SetDftLinkableObject(const VekBaseUnknown_var& object);
  VekIDftLinkableObject_var GetDftLinkableObject() const { return dftLinkableObject_; }
  VekIProduct_var GetProduct() const;
  const VekMathTransformation& GetTransformation() const { return transformation_; }
  // Where the view shows one of its solids. All that is drawn of it stands there: lines, points and axes.
  VekMathTransformation GetPlacementOf(const VekDrwSolStruct& solid) const;
  VekIContainer_var GetContainer() const { return container_; }
  void SetContainer(const VekBaseUnknown_var& container) { container_ = container; }
  // Null when the document has none.
  VekGeoFactory_var GetGeoFactory() const { return container_; }

  const SolidRecords& GetSolids() const { return solids_; }
  void SetSolids(SolidRecords solids) { solids_ = std::move(solids); }
  void AddSolid(std::shared_ptr<VekDrwSolStruct> solid) { solids_.push_back(std::move(solid)); }
  // Made for the view: it leaves the document at the end.
  void AddCreatedBody(VekBody* body) { created_.emplace_back(body); }

  // The faces that operators made in one body, by its position from 1, or in all of them. Those of polyhedral
  // bodies have no Face.
  std::vector<VekDrwFacStruct> GetFunctionnalFaces(int solid) const;

 protected:
  VekDocumentInstance(const char* type, const VekBaseUnknown_var& linkable, const VekBaseUnknown_var& product,
                      const VekMathTransformation* transformation);
  void RemoveCreatedBodies(bool threadsToo);
  std::vector<VekBody_var> created_;

 private:
  void FollowIntoSolid(const VekDrwFacStruct& toolFace, const VekDrwSolStruct& solid,
                       std::vector<VekDrwFacStruct>& faces) const;
  bool IsCutFace(const VekDrwFacStruct& toolFace, VekGeometry* image, const VekDrwSolStruct& solid) const;

  VekUnicodeString type_;
  VekBaseUnknown_var linkable_, product_, container_;
  VekIDftLinkableObject_var dftLinkableObject_;
  VekMathTransformation transformation_;
  SolidRecords solids_;
};
using DocumentInstances = std::vector<std::unique_ptr<VekDocumentInstance>>;

// Stands for a model of the older generation.
class VekModelInstance : public VekDocumentInstance {
 public:
  VekModelInstance(const VekBaseUnknown_var& model, const VekBaseUnknown_var& product,
                   const VekMathTransformation* placement);
  ~VekModelInstance() override;
  // Finds the container in which Booleans can work. It never fails: a model without one is drawn uncut.
  int PrepareForBoolean();

 private:
  VekBaseUnknown_var model_;
  bool hasContainer_ = false;
};
