// What programs ask about generative views. Each question stands alone.
#include "api/operator_geometry.h"
#include "links/pvs_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/loading.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/system.h"
#include "view_spec/point_projection.h"

// Answers two interfaces with one set of methods and has no fields, so calls may come in any
// order. Questions about operators build an OperatorGeometry around the view for that one call,
// the two counts go through Count, and the filter and style questions are worked out after the
// class.
class VekDftGenerativeToolBoxImpl : public VekIDftGenToolBox, public VekIDftGenerativeToolBox {
  VEK_COMPONENT(VekDftGenerativeToolBoxImpl)
  using Names = VekListValVekUnicodeString;

 public:
  // ---- Filters
  HRESULT ListFilterNames(VekIPrdObject* product, Names& names) override;
  HRESULT ListFilterNamesOfComponent(VekIAdpPLMIdentificator* product, Names& names) override;
  HRESULT GetFilterExpandSpecification(VekIPrdObject* product, const VekUnicodeString& name,
                                       VekAdpPLMExpandSpecification** specification) override;
  HRESULT UpdateDraftingFilter(VekIAdpPLMIdentificator* filter, const VekUnicodeString& name) override;

  // ---- Style files, and what lines stand for
  HRESULT ListGenerativeParameterFiles(Names& names) override;
  HRESULT GetLinkedElementPaths(VekBaseUnknown* element, VekIUnknownList** paths) override;

  // ---- From space to the view
  HRESULT GetUnfoldTransformation(VekBaseUnknown* item, VekMathTransformation* transformation) override {
    // The leading :: is needed here and in the next methods: inside the class the plain name finds
    // the member, which hides the free function of the same name.
    return transformation ? ::GetUnfoldTransformation(item, *transformation) : E_INVALIDARG;
  }
  HRESULT GetTransformationAtPoint(const VekMathPoint2D* point, VekIView* view,
                                   VekMathTransformation* transformation) override {
    if (!point || !view || !transformation) return E_INVALIDARG;
    return ::GetTransformationAtPoint(*point, view, *transformation);
  }
  HRESULT GetProfileLinePlane(VekBaseUnknown* item, VekMathPlane* plane, bool* cut) override {
    return ::GetProfileLinePlane(item, plane, cut);
  }
  HRESULT ProjectPoint(const VekMathPoint* point, VekIView* view, int flags, VekMathPoint2D** points,
                       int* count) override {
    if (!point || !view || !points || !count) return E_INVALIDARG;
    *count = 0;
    // A point with no projection is not an error: the result is S_OK with a count of 0, and
    // *points is left unwritten. So callers must look at the count before they touch the array.
    // When there is a point, it comes as an array of one made with new[], which the caller
    // releases with delete[].
    if (const auto shown = ::ProjectPoint(*point, view, flags)) {
      *points = new VekMathPoint2D[1]{*shown};
      *count = 1;
    }
    return S_OK;
  }

  // ---- Operators of a view, in space
  HRESULT GetSectionProfile(VekIView* view, VekMathPoint** points, int* count, VekMathVector* direction,
                            bool* aligned, bool* sectionCut) override {
    return OperatorGeometry{view}.GetSectionProfile(points, count, direction, aligned, sectionCut);
  }
  HRESULT GetClippingBoxCorners(VekIView* view, VekMathPoint* corner, VekMathPoint* alongI,
                                VekMathPoint* alongJ, VekMathPoint* alongK) override {
    return OperatorGeometry{view}.GetClippingBoxCorners(corner, alongI, alongJ, alongK);
  }
  HRESULT GetClippingSlabPlanes(VekIView* view, VekMathPlane* first, VekMathPlane* second) override {
    return OperatorGeometry{view}.GetClippingSlabPlanes(first, second);
  }
  HRESULT GetClippingPlane(VekIView* view, VekMathPlane* plane) override {
    return OperatorGeometry{view}.GetClippingPlane(plane);
  }
  HRESULT GetBreakoutCount(VekIView* view, int* count) override {
    return Count(view, &VekIDftGenerSpec::GetNbBreakouts, count);
  }
  // The unnamed int, here and in the detail methods, is accepted for the interface and ignored.
  HRESULT GetBreakoutProfile(VekIView* view, int index, VekMathPoint** points, int* count, int,
                             VekMathPlane* first, VekMathPlane* second) override {
    return OperatorGeometry{view}.GetBreakoutProfile(index, points, count, first, second);
  }
  HRESULT GetBrokenLineCount(VekIView* view, int* count) override {
    return Count(view, &VekIDftGenerSpec::GetNbBrokenLines, count);
  }
  HRESULT GetBreakPlanes(VekIView* view, int index, VekMathPlane* first, VekMathPlane* second,
                         VekMathVector* firstShift, VekMathVector* secondShift) override {
    return OperatorGeometry{view}.GetBreakPlanes(index, first, second, firstShift, secondShift);
  }
  HRESULT GetDetailPolygon(VekIView* view, VekMathPoint** points, int* count, int, bool* clipping,
                           bool* quick) override {
    return OperatorGeometry{view}.GetDetailPolygon(points, count, clipping, quick);
  }
  HRESULT GetDetailCircle(VekIView* view, VekMathPoint* center, double* radius, int, bool* clipping,
                          bool* quick) override {
    return OperatorGeometry{view}.GetDetailCircle(center, radius, clipping, quick);
  }

  // ---- Known to the library's own toolbox
  HRESULT OpenViewSpecifications(VekListValVekBaseUnknown_var& views) override {
    // The library's toolbox is created for this call and let go on return; the list of views is
    // passed on as it is.
    VekIDrwGenerativeToolBox_var toolbox;
    return SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive())) ? toolbox->OpenViewSpec(views)
                                                                           : E_FAIL;
  }
  HRESULT IsPlanarFacePerpendicularToView(VekOmbObjectInContext* face, VekIDftView* view,
                                          unsigned char* perpendicular, VekMathDirection* normal) override {
    VekIDrwGenerativeToolBox_var toolbox;
    if (FAILED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive()))) return E_FAIL;
    return toolbox->IsPlanarFacePerpendicularToGenView(face, view, perpendicular, normal);
  }

 private:
  // Shared by the two counts, which differ only in the method they call. A null view is
  // E_INVALIDARG, while a view with no generation spec gives S_FALSE and leaves *count unwritten.
  // Callers therefore need S_OK before they read the number. A null count is left to the operation
  // to refuse.
  static HRESULT Count(const VekIDftView_var& view, HRESULT (VekIDftGenerSpec::*operation)(int*),
                       int* count) {
    if (!view) return E_INVALIDARG;
    const auto spec = VekGetGenerated<VekIDftGenerSpec>(view);
    return spec ? (spec.Get()->*operation)(count) : S_FALSE;
  }
};
VEK_EXTENSION(VekDftGenerativeToolBoxImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDftGenerativeToolBoxImpl, VekIDftGenToolBox)
VEK_ANSWERS(VekDftGenerativeToolBoxImpl, VekIDftGenerativeToolBox)
VEK_CREATES(VekDftGenerativeToolBoxImpl)

using Toolbox = VekDftGenerativeToolBoxImpl;

// ---- Filters ----

static VekUnicodeString NameOfConnection(const VekBaseUnknown_var& connection) {
  const VekIAlias_var named = connection;
  // A connection without an alias interface still gets a name, so the list of names has one entry
  // per connection.
  return named ? named->GetAlias() : "UNKNOWN";
}

// To be changed; null when it cannot be had.
template <class Interface>
static VekHandle<Interface> OpenForAuthoring(VekIAdpPLMIdentificator* identificator) {
  VekAdpProtectedOpener opener(VekAdpProtectedCompletionParametersFactory::Authoring());
  VekOmbLoadingModeRuleSet rules;
  rules.ApplyPredefinedRules(VekOmbLoadingModeRuleSet::Mode0);
  VekPLMComponentData opened;
  VekOmbLifeCycleRootsBag roots;
  VekHandle<Interface> component;
  // The element must be registered before the opener can complete and open, and && stops the
  // sequence at the first failure. In that case component is still null, which is the only sign of
  // failure the callers get.
  if (SUCCEEDED(opener.AddElement(identificator)) && SUCCEEDED(opener.CompleteAndOpen(opened, roots, &rules)))
    opened.GetComponent(Interface::ClassId(), component.ReceiveAny());
  return component;
}

HRESULT Toolbox::ListFilterNames(VekIPrdObject* product, Names& names) {
  VekListValVekBaseUnknown_var connections;
  if (!product) return E_INVALIDARG;
  if (FAILED(VekDftGenPVSServices::GetAllPVSConnections(product, connections))) return E_FAIL;
  // Names are added to what the caller's list already holds, and equal names are not merged.
  for (const VekBaseUnknown_var& connection : connections) names.Append(NameOfConnection(connection));
  return S_OK;
}

HRESULT Toolbox::ListFilterNamesOfComponent(VekIAdpPLMIdentificator* identificator, Names& names) {
  if (!identificator) return E_INVALIDARG;
  const auto product = OpenForAuthoring<VekIPrdObject>(identificator);
  // Opens the component first and then goes the same way as ListFilterNames, so the same names
  // come back for either kind of argument.
  return product ? ListFilterNames(product, names) : E_FAIL;
}

HRESULT Toolbox::GetFilterExpandSpecification(VekIPrdObject* product, const VekUnicodeString& name,
                                              VekAdpPLMExpandSpecification** specification) {
  VekListValVekBaseUnknown_var connections;
  // An empty name has to be refused, since it would otherwise match a connection with an empty
  // alias or one called just "_Drafting".
  if (!product || name.IsEmpty() || !specification) return E_INVALIDARG;
  if (FAILED(VekDftGenPVSServices::GetAllPVSConnections(product, connections))) return E_FAIL;
  for (const VekBaseUnknown_var& connection : connections) {
    const VekUnicodeString known = NameOfConnection(connection);
    // Either the name itself or its drafting copy will do: "Wheels" finds "Wheels" as well as
    // "Wheels_Drafting", whichever comes first among the connections. It does not work the other
    // way round, as asking for "Wheels_Drafting" does not find "Wheels".
    if (known == name || known == name + "_Drafting")
      return VekDftGenPVSServices::NewExpandSpecification(VekIWSPPVS_var(connection), specification);
  }
  // No connection has that name. This differs from the E_FAIL above, which means the connections
  // could not be read.
  return E_INVALIDARG;
}

HRESULT Toolbox::UpdateDraftingFilter(VekIAdpPLMIdentificator* identificator, const VekUnicodeString& name) {
  if (!identificator) return E_INVALIDARG;
  // A component that could not be opened arrives in UpdateCopy as null, and the code it returns is
  // the answer.
  return VekDftGenPVSServices::UpdateCopy(OpenForAuthoring<VekIWSPPVS>(identificator), name);
}

// ---- Style files, and what lines stand for ----

HRESULT Toolbox::ListGenerativeParameterFiles(Names& names) {
  // Unlike the filter lists, this one is emptied first, so after a failure the caller holds an
  // empty list.
  names.RemoveAll();
  // The list comes back as a plain pointer that this method has to delete; unique_ptr does so on
  // each way out.
  const std::unique_ptr<Names> files(VekStdServices::GetStandardFiles("generativeparameters"));
  if (!files) return E_FAIL;
  // Taken by value because the ending is cut off the copy.
  for (VekUnicodeString name : *files) {
    name.RemoveSubString(".xml", true);
    names.Append(name);
  }
  // Has to follow the cutting: "iso" and "iso.xml" become equal only once the ending is gone.
  names.RemoveDuplicates();
  return S_OK;
}

// The path of the element in what the line is linked to, as entry `position` of the list.
static HRESULT AddPath(const VekITechnoLink_var& link, VekBaseUnknown* element, unsigned position,
                       VekIUnknownList& paths) {
  // Everything is fetched with null passed along, so the single test below covers an absent link,
  // factory, object or element.
  VekIPathObjectFactory* factory = link ? link->GetPathObjectFactory() : nullptr;
  VekBaseUnknown* object = link ? link->GetObject() : nullptr;
  if (!factory || !element || !object) return E_FAIL;
  const VekIUnknownList_var steps = new VekIUnknownListImpl;
  // The order carries the meaning: the element comes first, then the object that contains it.
  steps->Add(0, element);
  steps->Add(1, object);
  VekBaseUnknown_var path;
  const HRESULT rc = factory->CreatePathObject(steps, path.Receive());
  return FAILED(rc) ? rc : paths.Add(position, path);
}

HRESULT Toolbox::GetLinkedElementPaths(VekBaseUnknown* element, VekIUnknownList** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  const VekITechnoLink_var link = element;
  const VekIUnknownList_var paths = new VekIUnknownListImpl;
  // Stays as it is for an element that is neither a center line nor an axis line.
  HRESULT rc = E_INVALIDARG;
  // A thread is looked for only among center lines, as it has the same two axes and a circle
  // besides: entries 0, 1 and 2 instead of 0 and 1.
  if (VekIDrwCenterLine_var(element)) {
    std::vector<const char*> names = {"FirstAxis", "SecondAxis"};
    if (VekIDrwThread_var(element)) names.push_back("ThreadCircle");
    rc = S_OK;
    // All or nothing: the first element without a path ends the loop with its error, and the paths
    // found so far are dropped. Entry i belongs to names[i], so callers can tell the axes apart by
    // position.
    for (unsigned i = 0; i < names.size() && SUCCEEDED(rc); ++i)
      rc = AddPath(link, link ? link->GetLinkedElement(names[i]) : nullptr, i, *paths);
  } else if (VekIDrwAxisLine_var(element)) {
    // An axis line is itself the linked element, so the list has one entry.
    rc = AddPath(link, element, 0, *paths);
  }
  // The list is handed over only on success; otherwise *out remains null.
  return FAILED(rc) ? rc : paths.GiveTo(out);
}
