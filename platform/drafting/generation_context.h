// What travels with the requests of one computation: the view, its place in the products, keywords and
// properties.
#pragma once

#include <list>
#include <optional>

#include "platform/drafting/generation_protocol.h"
#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIPrdObject);
VEK_HANDLES(VekIPLMNavOccurrence);
VEK_HANDLES(VekIDftGenView);
VEK_HANDLES(VekIDftGenGVSReader);
VEK_HANDLES(VekIDftGenParamAccess);

// One property: `Get…` answers 0 only when the property was set, else it fails and leaves its output alone.
#define VEK_VIEW_PROPERTY(Type, Name)    \
 public:                                 \
  HRESULT Get##Name(Type& value) const { \
    return Read(value##Name, value);     \
  }                                      \
  HRESULT Set##Name(const Type& value) { \
    value##Name = value;                 \
    return S_OK;                         \
  }                                      \
                                         \
 private:                                \
  std::optional<Type> value##Name;

// The generation properties of a view, or those that a caller wants to change.
class VekDftGenViewProperties : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDftGenViewProperties)

  VEK_VIEW_PROPERTY(int, FilletRep)  // VekFilletRepresentation
  VEK_VIEW_PROPERTY(int, HiddenLinesMode)
  VEK_VIEW_PROPERTY(int, 3DPointsSymbol)
  // 0 exact lines, 2 approximate ones, as `draw --raster` draws them, 3 a picture: that wants
  // `SetRasterParameters`, too, or the view keeps its exact lines.
  VEK_VIEW_PROPERTY(int, RepresentationMode)
  VEK_VIEW_PROPERTY(int, Scan3DRepsMode)
  VEK_VIEW_PROPERTY(int, ApproximateParameters)  // level of detail, 1 to 15
  VEK_VIEW_PROPERTY(int, ShadedbackgroundForExact)
  VEK_VIEW_PROPERTY(double, LimitRepSize)
  VEK_VIEW_PROPERTY(bool, AutoHiddenLinesMode)
  VEK_VIEW_PROPERTY(bool, AxisLineExtractionMode)
  VEK_VIEW_PROPERTY(bool, CenterlineExtractionMode)
  VEK_VIEW_PROPERTY(bool, ThreadExtractionMode)
  VEK_VIEW_PROPERTY(bool, PatternGenerationMode)
  VEK_VIEW_PROPERTY(bool, SmoothEdgesGenerationMode)
  VEK_VIEW_PROPERTY(bool, 3DColorInheritance)
  VEK_VIEW_PROPERTY(bool, 3DPointExtractionMode)
  VEK_VIEW_PROPERTY(bool, OcclusionCullingMode)
  VEK_VIEW_PROPERTY(bool, ClashDetectionMode)
  VEK_VIEW_PROPERTY(bool, PolyhedralDataIntegrationInExact)
  VEK_VIEW_PROPERTY(bool, 2DLViewGenerationMode)
  VEK_VIEW_PROPERTY(bool, AnnCalloutGenerationMode)
  VEK_VIEW_PROPERTY(VekListValVekBaseUnknown_var, AnnCalloutLabels)

 public:
  HRESULT GetWireframeExtractionMode(bool& extract, bool& alwaysVisible) const;
  HRESULT SetWireframeExtractionMode(bool extract, bool alwaysVisible);
  HRESULT GetSpecificPropertiesForViewFrom3D(bool& updateType, bool& redCross) const;
  HRESULT SetSpecificPropertiesForViewFrom3D(bool updateType, bool redCross);
  // Colour of what operators cut: that of the 3D, or its own.
  HRESULT GetBckColorPropertyForOp(bool& inherit, int& red, int& green, int& blue) const;
  HRESULT SetBckColorPropertyForOp(bool inherit, int red, int green, int blue);
  // How a picture looks: 1 shaded, 3 with edges, 9 and 11 the same with textures, 32 lines alone; 0 none. All
  // other modes are ignored. Then levels of detail and resolutions, on the screen and in print.
  HRESULT GetRasterParameters(int& mode, int& screenDetail, int& printDetail, double& screenDpi,
                              double& printDpi, bool& light) const;
  HRESULT SetRasterParameters(int mode, int screenDetail, int printDetail, double screenDpi, double printDpi,
                              bool light);

 private:
  struct OperatorColor {
    bool inherit;
    int red, green, blue;
  };
  struct Raster {
    int mode, screenDetail, printDetail;
    double screenDpi, printDpi;
    bool light;
  };
  template <class T>
  static HRESULT Read(const std::optional<T>& property, T& value) {
    if (!property) return E_FAIL;
    value = *property;
    return S_OK;
  }

  std::optional<std::pair<bool, bool>> wireframe_, viewFrom3D_;
  std::optional<OperatorColor> operatorColor_;
  std::optional<Raster> raster_;
};
VEK_HANDLES(VekDftGenViewProperties);

// The context of one computation. Requests hand it on; whoever needs another placement, path or keyword makes
// a copy, which is free to change even when the original is locked.
class VekDftGenContext : public VekIDftGenContext, public VekIDftGenRequestInfo {
  VEK_COMPONENT(VekDftGenContext)
 public:
  explicit VekDftGenContext(VekIStringList* keywords = nullptr);
  explicit VekDftGenContext(const VekListPtrVekMathPlane& projectionPlanes,
                            VekIStringList* keywords = nullptr);
  VekDftGenContext(const VekDftGenContext& other);

  // Keywords, compared whole: 0 = present, E_FAIL = absent.
  HRESULT AddDescription(const VekUnicodeString& keyword);
  HRESULT GetDescription(VekIStringList** keywords) const;
  HRESULT IsStringContainedInDescription(const VekUnicodeString& keyword) const;

  HRESULT SetViews(VekIUnknownList* views);
  // A new list of the views that answer the interface; fails when none does.
  HRESULT GetViews(const IID& iid, VekIUnknownList** views) const;
  // The drawing view of the first one.
  HRESULT GetView(const IID& iid, void** view) const;
  HRESULT SetLinkList(VekIUnknownList* links);
  HRESULT GetLinkList(VekIUnknownList** links) const;

  HRESULT SetPLMReferenceProduct(VekIPrdObject* product);
  VekIPrdObject_var GetPLMReferenceProduct() const;
  HRESULT SetRootOccurrence(VekIPLMNavOccurrence* root);
  VekIPLMNavOccurrence_var GetRootOccurrence() const;
  HRESULT SetCurrentDrawing(VekBaseUnknown* drawing);
  VekBaseUnknown_var GetCurrentDrawing() const { return fields_.drawing; }

  // Where the present object hangs below the root. The getters hand out a new list; they fail until one was
  // set.
  HRESULT SetCurrentPathOfInstances(const VekListValVekIPrdObject_var& path);
  HRESULT GetCurrentPathOfInstances(VekListValVekIPrdObject_var** path) const;
  HRESULT GetAbsolutePathOfInstances(VekListValVekIPrdObject_var** path) const override;
  // Goes one placement down: the context's becomes its product with this one, and the projection planes are
  // carried into the new frame.
  HRESULT Transform(const VekMathTransformation& placement);
  // Replaces the placement, and leaves the projection planes alone.
  HRESULT SetTransformation(const VekMathTransformation& placement);
  // New, for the caller; null when there is none.
  VekMathTransformation* GetTransformation() const;

  HRESULT AddProjectionPlane(const VekMathPlane& plane);
  // The planes live as long as the context.
  VekListPtrVekMathPlane GetProjectionPlanes();
  // Where sections and breakouts cut at right angles to the sight. They are carried along like those planes.
  HRESULT AddCut(const VekMathPlane& plane);
  const std::vector<VekMathPlane>& GetCuts() const { return fields_.cuts; }
  HRESULT Set3DOperatorList(VekIUnknownList* operators);
  VekIUnknownList_var Get3DOperatorList() const;

  HRESULT SetCurrentViewVersion(int version);
  HRESULT GetCurrentViewVersion(int& version) const;  // 0 until set
  HRESULT SetTimeStampAlgo(int algorithm);
  HRESULT GetTimeStampAlgo(int& algorithm) const;  // fails until set, as those below do
  HRESULT SetCurrentViewScale(double scale);
  HRESULT GetCurrentViewScale(double& scale) const;
  HRESULT SetRepresentationMode(int mode);
  HRESULT GetRepresentationMode(int& mode) const;  // VekDftRepresentationMode, 0 until set
  // Smallest and largest dimension of the bodies wanted; a smallest of 1 asks for wires, of 2 for none.
  HRESULT SetMinMaxDim(int min, int max);
  HRESULT GetMinMaxDim(int& min, int& max) const;
  HRESULT Set3DPointGeneration(int points);
  HRESULT Get3DPointGeneration(int& points) const;  // 1 = points wanted

  HRESULT SetMonoRepContext(bool mono);
  bool IsMonoRepContext() const { return fields_.monoRep; }
  HRESULT SetLastShapeFeature(VekBaseUnknown* feature);
  VekBaseUnknown_var GetLastShapeFeature() const { return fields_.lastShapeFeature; }
  HRESULT SetViewProperties(VekDftGenViewProperties* properties);
  VekDftGenViewProperties_var GetViewProperties() const { return fields_.viewProperties; }
  HRESULT SetGVSAccess(VekIDftGenGVSReader* reader);
  HRESULT GetGVSAccess(VekIDftGenGVSReader** reader) const;
  HRESULT SetGenParamAccess(VekIDftGenParamAccess* access);
  HRESULT GetGenParamAccess(VekIDftGenParamAccess** access) const;

  // 0 when every field is equal: caches are shared by it.
  int Compare(const VekDftGenContext* other) const;
  // Later changes are refused with E_ACCESSDENIED: a cache relies on what the context holds now.
  void Lock() { locked_ = true; }

 private:
  struct Fields {
    VekListValVekUnicodeString keywords;
    VekIUnknownList_var views, links, operators;
    VekBaseUnknown_var product, rootOccurrence, drawing, lastShapeFeature;
    std::optional<VekListValVekIPrdObject_var> path;
    std::optional<VekMathTransformation> placement;
    std::list<VekMathPlane> planes;  // whoever got one keeps it
    std::vector<VekMathPlane> cuts;
    int version = 0, representationMode = 0;
    std::optional<int> stampAlgorithm, pointGeneration;
    std::optional<double> scale;
    std::optional<std::pair<int, int>> dimensions;
    bool monoRep = false;
    VekDftGenViewProperties_var viewProperties;
    VekBaseUnknown_var styleReader, parameterAccess;
  };
  template <class T, class Value>
  HRESULT Set(T& field, const Value& value) {
    if (locked_) return E_ACCESSDENIED;
    field = value;
    return S_OK;
  }

  Fields fields_;
  bool locked_ = false;
};
VEK_HANDLES(VekDftGenContext);

class VekDftGenContextToolbox {
 public:
  // The first view of the context.
  static HRESULT GetGenerativeView(VekDftGenContext* context, VekIDftGenView** view);
};
