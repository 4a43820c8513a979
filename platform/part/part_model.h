// How parts are built. Inside this service only.
//
// A part feature holds its bodies, a body its shape features, in the order in which they shape it. Only the
// body's geometry is kept; what features made on the way is remembered, so that a change rebuilds from there
// on.
#pragma once

#include <map>
#include <optional>

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/part/modeling.h"
#include "platform/part/naming.h"
#include "platform/part/shape_operations.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/properties.h"

VEK_HANDLES(VekPrtBody);
VEK_HANDLES(VekGeoFactory);
VEK_HANDLES(VekICkeParm);

namespace vek {

// Three numbers of a feature: a point or direction.
gp_XYZ ReadTriple(VekBaseUnknown* feature, const char* attribute);

// What was set on faces themselves, by geometry type and name. The body keeps it, so that it is saved and
// undone with the body, and outlasts a rebuild.
using FaceProperties = std::map<std::pair<int, std::string>, VekVisPropertiesValues>;
FaceProperties ReadFaceProperties(VekISpecObject* body);
void WriteFaceProperties(VekISpecObject* body, const FaceProperties& all);

// A value of a feature as a parameter: the same one, whoever asks for it.
VekICkeParm_var GetValueOf(const VekISpecObject_var& feature, const VekUnicodeString& attribute);
// Gives a new feature a constraint for each of its values.
void ConstrainValues(const VekISpecObject_var& feature);
bool HasThread(const VekISpecObject_var& feature);

}  // namespace vek

// Answered by every feature that shapes a body.
class VekIShapeBuilder : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIShapeBuilder)
  // The body as it is behind this feature.
  virtual vek::NamedShape Shape(const vek::NamedShape& body) = 0;
  // What it adds to the body as it stands, or takes away; null for features that do neither.
  virtual vek::NamedShape MakeTool(const vek::NamedShape& body) = 0;
  virtual bool AddsMaterial() = 0;
};
VEK_HANDLES(VekIShapeBuilder);

// What shapes a part: a solid body, or a set of surfaces and wireframe. It is out of date as soon as one of
// its features is not as it was when the body was built, whatever the marks say.
class VekPrtBody : public VekSpecObjectExt,
                   public VekIBasicTool,
                   public VekIUserViewComponents,
                   public VekIMechanicalFeature {
  VEK_COMPONENT(VekPrtBody, VekSpecObjectExt)
 public:
  // Of the body itself, or of one of its features; null for anything else.
  static VekPrtBody* Of(VekBaseUnknown* feature);

  // What views get: the whole of a solid, or each element of a set as a body of its own.
  struct Piece {
    VekISpecObject_var feature;  // that an element is; null for a solid
    VekBody_var body;
    const vek::NamedShape* shape;  // names its cells
  };
  virtual std::vector<Piece> ListPieces();
  // Those of this body itself, or the one of a feature.
  virtual std::vector<Piece> ListPiecesOf(VekBaseUnknown* bodyOrFeature);
  virtual std::optional<Piece> FindPiece(VekBody* body);

  // As it was built last; null while there is nothing.
  VekBody_var GetBody();
  const vek::NamedShape& GetShape();
  // What a feature met when it was built.
  const vek::NamedShape& GetShapeBefore(VekBaseUnknown* feature) const;
  // Its sketches and shape features, in their order, without the deactivated ones.
  std::vector<VekISpecObject_var> ListActiveFeatures();
  // The feature that made a cell: of an edge or vertex the latest of those whose faces meet there.
  VekISpecObject_var FindMaker(const std::string& nameOfCell);

  // The last active shape feature; null when there is none.
  VekISpecObject_var FindLastFeature();

  int Build() override;
  bool IsUpToDate(const VekBaseUnknown_var& context) override;
  HRESULT GetComponents(const VekUnicodeString& interfaceName,
                        VekListValVekBaseUnknown_var& components) override;
  HRESULT GetComponents(VekListValVekBaseUnknown_var& components) override;
  VekISpecObject_var GetPart() override;

 protected:
  VekGeoFactory_var GetFactory();
  static bool IsActive(VekISpecObject* feature);
  // The shape that the features make; the same as before when it did not change.
  virtual vek::NamedShape MakeShape(const std::vector<VekISpecObject_var>& features);

 private:
  void Store(const vek::NamedShape& shape);
  void MarkFillets(const vek::NamedShape& shape, VekBody* body);
  int FindLatestStamp();

  struct Step {
    VekBaseUnknown* feature;  // compared only
    int stamp;
    vek::NamedShape shape;
  };
  std::vector<Step> steps_;  // of the last build, as far as it came
  vek::NamedShape shape_;    // of the body with this tag
  int tagOfShape_ = 0;
};

// The name of cells of a body. It keeps the text alone, and looks the cells up whenever it is asked.
class VekPrtCellName : public VekExtIVisProperties,
                       public VekIBRepAccess,
                       public VekILinkableObject,
                       public VekIRSur,
                       public VekINameOfFace {
  VEK_COMPONENT(VekPrtCellName, VekExtIVisProperties)
 public:
  VekPrtCellName() = default;
  VekPrtCellName(const VekISpecObject_var& body, const std::string& text) : body_(body), text_(text) {}
  // Null when the object is no such name.
  static VekPrtCellName* Of(VekBaseUnknown* object);
  const VekISpecObject_var& GetBodyFeature() const { return body_; }
  const std::string& GetText() const { return text_; }

  // Equal names of one body are the same.
  int IsEqual(const VekBaseUnknown* other) const override;
  HRESULT GetCells(VekListPtrVekCell& cells) override;
  HRESULT GetEdges(VekListPtrVekEdge& edges) override;
  VekBody_var GetBody() override;
  VekFace_var GetFace() override;
  VekISpecObject_var GetFeature() override;
  VekDocument* GetDocument() override;
  VekIContainer* GetContainer() override;
  // What was set on the faces themselves; it fails for what was not: then their feature tells.
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned,
                           int) override;
  HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned,
                           int) override;
  HRESULT ResetPropertiesAtt(int propertyType, int geomType) override;

 private:
  VekISpecObject_var body_;
  std::string text_;
};

// What the cells of a body were called when its part was built anew. Views that were not updated since still
// show that body, and users pick on them.
class VekPrtFormerBody : public VekBaseUnknown {
  VEK_COMPONENT(VekPrtFormerBody)
 public:
  static VekPrtFormerBody& Of(VekBody* body);
  void Keep(VekBaseUnknown* feature, const vek::NamedShape& shape);
  // Null when the cell has none, or its part is gone.
  VekIBRepAccess_var FindName(VekCell* cell) const;

 private:
  VekBaseUnknown_WR feature_;
  vek::NamedShape shape_;
};

// The features of a part document.
class VekPrtCont : public VekFeatureContainer, public VekIPrtContainer, public VekIPrtFactory {
  VEK_COMPONENT(VekPrtCont, VekFeatureContainer)
 public:
  VekISpecObject_var GetPart() override;
  VekIContainer_var GetGeometricContainer() override { return GetResultContainer(); }

  VekISpecObject_var CreateBody(const VekUnicodeString& name) override;
  VekISpecObject_var CreateGeometricalSet(const VekUnicodeString& name) override;
  VekISpecObject_var CreateImport(VekISpecObject* body, VekBody* source) override;
  VekISpecObject_var CreateAxisSystem(VekISpecObject* body, const VekMathPoint& origin) override;
  VekISketch_var CreateSketch(VekISpecObject* body, const VekMathPlane& plane,
                              VekIBRepAccess* support) override;
  VekISpecObject_var CreatePad(VekISketch* profile, double length) override;
  VekISpecObject_var CreatePocket(VekISketch* profile, double depth) override;
  VekISpecObject_var CreateHole(VekISpecObject* body, const VekMathPoint& position,
                                const VekMathDirection& intoMaterial, double diameter, double depth,
                                const VekThreadData* thread) override;
  VekISpecObject_var CreateThread(VekIBRepAccess* cylinder, const VekThreadData& thread) override;
  VekISpecObject_var CreateFillet(const VekListValVekIBRepAccess_var& edges, double radius) override;
  VekISpecObject_var CreatePattern(VekISpecObject* feature, const VekPatternRow& first,
                                   const VekPatternRow& second) override;

  // Names of cells are linked by their text, so that links outlast a rebuild.
  VekUnicodeString GetLinkName(VekBaseUnknown* member) override;
  VekBaseUnknown_var FindLinked(const VekUnicodeString& linkName) override;

  VekISpecObject_var AddPrism(const char* type, VekISketch* profile, const char* extent, double value);
  VekISpecObject_var AddTool(const char* type, const VekUnicodeString& name);
  // A new feature at the end of a body; null when it is no body of this part.
  VekISpecObject_var AddFeature(VekISpecObject* body, const char* type);
};
