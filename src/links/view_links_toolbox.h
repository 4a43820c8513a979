// From the links of a view to names, contexts and documents.
#pragma once

#include "platform/drafting/links.h"
#include "platform/runtime/documents.h"

VEK_HANDLES(VekBody);
VEK_HANDLES(VekIDftGenView);
VEK_HANDLES(VekIDftView);
VEK_HANDLES(VekIView);
VEK_HANDLES(VekIWSPPVS);
VEK_HANDLES(VekPathElement);

// The next update takes the view for changed, whatever its links lead to. E_FAIL, with nothing changed, for
// what has no links.
HRESULT MarkOutOfDate(const VekIDftGenView_var& view);

// Whether both lists lead to the same objects, in whatever order.
bool LeadToTheSame(const VekListValVekIDftLinkableObject_var& first,
                   const VekListValVekIDftLinkableObject_var& second);

// The product from which the link leads on; of a workspace filter or a scene the one that has it.
VekIPrdObject_var GetRootOfLink(VekIDftLinkableObject* link);

// The first body of a linked feature, or the body that is linked itself; null when there is none.
VekBody_var GetLinkedBody(VekIDftLinkableObject& link);

class VekDftGenViewLinksToolBox {
 public:
  using Links = VekListValVekIDftLinkableObject_var;

  // ---- What the user reads

  // Statuses: 0 found, 1 not loaded, 2 lost. A link that cannot be followed has the name that its relation
  // remembers.
  static HRESULT GetContextName(VekIDftGenView* view, VekUnicodeString& context, int& contextStatus,
                                VekListValVekUnicodeString& links, VekRawCollint& linkStatuses);
  // The object's name, then the instances that lead to it.
  static VekUnicodeString GetDisplayName(VekIDftLinkableObject* link);

  // ---- From views to their links
  static HRESULT GetAnalyzerFromGenView(VekIDftGenView* view, VekIDftGenViewLinksAnalyzer** analyzer);
  static HRESULT GetAnalyzerFromView(VekIDftView* view, VekIDftGenViewLinksAnalyzer** analyzer);
  static HRESULT GetViewRootContext(VekIView* view, VekIPrdObject** root);
  static bool HaveSameRootContext(VekIDftGenView* first, VekIDftGenView* second);
  // Whether both products stand just below the root.
  static bool HaveSameRootContext(VekIPrdObject* root, VekIPrdObject* first, VekIPrdObject* second);
  // The link leads to the only representation of a part.
  static bool IsAMonoRepInstanceContext(VekIDftLinkableObject* link);
  // The view shows exactly one object, and that answers the interface; `object` may be null.
  static bool IsAViewOf(VekIDftGenView* view, const IID& iid, void** object = nullptr);

  // ---- To other products. What users changed in the views goes along; without success nothing changes.

  // The view's product stands below the present root, and takes its place, in all views of the drawing.
  static HRESULT RabottageAssociatedBundledView(VekIDftGenView* view, VekIPrdObject* newRoot);
  // To another instance of the same product. `isOldRootPlaced`: the view shows a root product, which stands
  // below another root now: all views of the drawing that show it move. Otherwise this view moves alone.
  static HRESULT RerouteToSameInstanceAssociatedBundledView(VekIDftGenView* view, VekIPrdObject* newFather,
                                                            VekIPrdObject* instance, bool isOldRootPlaced);
  // Whatever in the view leads to one instance below its root leads to the other one then.
  static HRESULT RerouteExistingLinkToAnotherOneAssociatedBundledView(VekIDftGenView* view,
                                                                      VekIPrdObject* from, VekIPrdObject* to);
  // Cuts the link to what the view was defined from.
  static HRESULT IsolateAssociatedBundledView(VekIDftGenView* view);
  static HRESULT DumpRelationsFromBundledView(VekIDftGenView*) { return E_INVALIDARG; }

  // ---- What they show

  // Workspace filters are replaced by what they select. S_FALSE when there are more or fewer objects than
  // links.
  static HRESULT GetObjectInView(VekIDftGenViewLinks* links, Links& objects);
  static HRESULT GetObjectInViewFromPVS(VekIWSPPVS* filter, VekIPrdObject* root,
                                        VekIPLMNavOccurrence* rootOccurrence, Links& objects);
  // One path an object, to find it in 3D. E_FAIL when one of them has none.
  static HRESULT DftLinkableObjToPathElement(VekIPLMNavOccurrence* rootOccurrence, const Links& links,
                                             VekListValVekPathElement_var& paths);
  // Loads what can be seen of representations that are not loaded at all.
  static HRESULT LoadVisuMode(VekIPLMNavOccurrence* rootOccurrence, const Links& links);
  // The document that the link's representation points to, without reference; null when there is none. A
  // `load` other than 0 may change the representation's loading mode to find it.
  static VekDocument* GetPointedDocInCaseOfProduct(VekIDftLinkableObject* link, unsigned char load,
                                                   unsigned char* inner = nullptr);
};
