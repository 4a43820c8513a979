// Solid prisms that cut the bodies of one instance along a drawn profile: a detail keeps what lies in them, a
// breakout takes it away. The geometry that they make leaves the document again with them.
#pragma once

#include <array>

#include "platform/drafting/views.h"
#include "preprocessing/document_instance.h"

class VekProfilePartTools : public CuttingTools {
 public:
  ~VekProfilePartTools() override;
  // Null when there is no profile, or no prism could be made from it.
  const VekBody_var& GetToolBody() const { return body_; }
  const VekZulJournalList& GetJournal() const { return journal_; }
  std::vector<VekDrwFacStruct> GetFunctionnalFaces() const override;

 protected:
  VekProfilePartTools(const VekIView_var& view, const VekGeoFactory_var& factory,
                      const VekMathTransformation& placement);

  // A curve of the contour, with the element of the profile that it was made from. What closes the profile or
  // ends the prism has none.
  struct Curve {
    VekGeometry* geometry;
    VekBaseUnknown_var element;
    int number;  // of the element, from 1
  };
  // Lines, and whole circles when they are wanted. An open profile is closed with a line.
  void DrawContour(const VekISketch_var& profile, const VekMathPlane& plane, bool withCircles);
  VekListPtrVekGeometry GetContour() const;
  VekPlane* AddPlane(const VekMathPlane& plane);
  void Run(VekPGMDynPrism& prism);
  // What face the element, or a limit, gave the tool.
  virtual VekDrwFacStruct Describe(const Curve& curve) const = 0;
  virtual int GetGenerationVersion() const;

  VekIView_var view_;
  VekGeoFactory_var factory_;
  VekMathTransformation toBodies_;  // from the space of the view
  VekOwned<VekSoftwareConfiguration> configuration_;
  VekZulJournalList journal_;
  std::vector<Curve> curves_;
  VekBody_var body_;

 private:
  void Close(const VekListValVekI2DWFGeometry_var& elements, const VekMathPlane& plane);
  void Remove(VekGeometry* geometry);
};

// Runs along the detail's direction through the whole box of what it cuts.
class VekDetailPartTools : public VekProfilePartTools {
 public:
  VekDetailPartTools(const VekIView_var& view, const VekGeoFactory_var& factory,
                     const VekMathTransformation& placement);
  // The box in the coordinates of the bodies.
  void Build(const VekMathBox& box);

 private:
  VekDrwFacStruct Describe(const Curve& curve) const override;
  VekISpecObject_var detail_;
};

// Lies between the two planes of its operator.
class VekBreakoutPartTools : public VekProfilePartTools {
 public:
  VekBreakoutPartTools(const VekIView_var& view, const VekISpecObject_var& breakout,
                       const VekGeoFactory_var& factory, const VekMathTransformation& placement);
  void Build();

 private:
  VekDrwFacStruct Describe(const Curve& curve) const override;
  int GetGenerationVersion() const override;
  VekISpecObject_var breakout_;
};
