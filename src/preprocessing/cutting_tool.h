// What bodies are cut with: a shape in the space of the view, and the solid that it becomes where a body
// stands.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "preprocessing/solid_record.h"

VEK_HANDLES(VekIView);

// The same body as a mesh; null when it has no triangles. Told of each face is what it became.
VekHandle<VekPolyBody> MeshBody(VekBody* body,
                                const std::function<void(VekFace*, VekPolyFace*)>& onFace = nullptr);

// A solid in the coordinates of the bodies that it cuts, and what its faces stand for. All geometry that was
// made for it or with it leaves the document with whoever holds it last.
class CuttingTool {
 public:
  explicit CuttingTool(const VekGeoFactory_var& factory);
  ~CuttingTool();
  CuttingTool(const CuttingTool&) = delete;

  const VekGeoFactory_var& GetFactory() const { return factory_; }
  const VekBody_var& GetBody() const { return body_; }
  VekZulJournalList& GetJournal() { return journal_; }
  const std::vector<VekDrwFacStruct>& GetFaces() const { return faces_; }
  // The same solid as a mesh; null when it has no triangles.
  VekPolyBody* GetMesh();

  void SetBody(VekBody* body);
  // The faces that the geometry gave the solid, as the journal tells, are what `like` says.
  void NameFaces(VekGeometry* source, const VekDrwFacStruct& like);
  void NameAllFaces(const VekDrwFacStruct& like);
  void Own(VekGeometry* geometry) { geometry_.emplace_back(geometry); }

 private:
  VekGeoFactory_var factory_;
  VekZulJournalList journal_;
  VekBody_var body_;
  VekHandle<VekPolyBody> mesh_;
  std::vector<VekDrwFacStruct> faces_;
  std::vector<VekGeometry_var> geometry_;
};

// The drawing's own, for what belongs to no 3D document. Null without a view.
VekGeoFactory_var GetDrawingFactory(const VekIView_var& view);

// What an operator cuts with, wherever the bodies stand.
class CuttingShape {
 public:
  // How a body lies to the shape, as far as its box can tell.
  struct Meeting {
    enum Place { kOutside, kInside, kReached } place;  // kReached: some face may touch it
    // The faces that may touch it, as numbers: two equal bodies with equal numbers are cut alike.
    std::vector<double> faces;
  };

  virtual ~CuttingShape() = default;
  // `toView` leads there from the coordinates of the body.
  virtual Meeting Meet(const VekMathBox& body, const VekMathTransformation& toView) const = 0;
  // For a body that is reached. Null when the shape is none that a solid can have.
  virtual std::shared_ptr<CuttingTool> Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                            const VekMathTransformation& toView) const = 0;
};
