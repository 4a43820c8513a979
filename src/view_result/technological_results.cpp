// Finds the hole or thread of the 3D part behind what a drawing shows.
#include <algorithm>
#include <vector>

#include "links/navigation_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/views.h"
#include "platform/part/threads.h"
#include "platform/products/occurrences.h"
#include "platform/products/structure.h"

using Results = std::vector<VekITerTechResBase_var>;

// Each request first gathers the results of one representation, or of the representations of a
// product, and then selects one of them by name or by face. Nothing is kept between calls, so each
// call reads the documents again. Null means that nothing matched or that an input was missing.
class VekDrwTechnoResultServicesImpl : public VekIDrwTechnoResultServices {
  VEK_COMPONENT(VekDrwTechnoResultServicesImpl)
 public:
  VekITerTechResBase* GetTechnoResultByName(const VekString& name,
                                            const VekIDftLinkableObject_var& representation,
                                            int holes) override;
  VekITerTechResBase* GetTechnoResultByNameInProduct(const VekString& name, const VekIProduct_var& product,
                                                     int holes) override;
  VekITerTechResBase* GetTechnoResultByFace(VekBaseUnknown*, VekFace* face, const VekIView_var& view,
                                            const VekIDftLinkableObject_var& representation) override;
  VekITerTechResBase* GetTechnoResultByFaceInProduct(VekBaseUnknown*, VekFace* face, const VekIView_var& view,
                                                     const VekIProduct_var& product) override;
  VekITerTechResBase* GetTechnoResultOfDrawItem(VekBaseUnknown*, const VekIDrawItem_var& item) override;
};
VEK_EXTENSION(VekDrwTechnoResultServicesImpl, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwTechnoResultServicesImpl, VekIDrwTechnoResultServices)
VEK_CREATES(VekDrwTechnoResultServicesImpl)

// ---- All results ----

static void AppendResults(const VekILinkableObject_var& data, Results& results) {
  // Data that is null or has no document adds nothing and leaves the list as it is, so callers may
  // pass on what FindData returns without a check.
  const VekITerDocument_var document = data ? data->GetDocument() : nullptr;
  VekIUnknownList_var groups, group;
  if (!document || FAILED(document->GetResultGroups(groups.Receive()))) return;
  // No count is asked for: the first index that Item refuses ends a group, and likewise the walk
  // over the groups.
  VekITerTechResBase_var result;
  for (unsigned i = 0; SUCCEEDED(groups->Item(i, VekIUnknownList::ClassId(), group.ReceiveAny())); ++i)
    for (unsigned j = 0; SUCCEEDED(group->Item(j, VekITerTechResBase::ClassId(), result.ReceiveAny())); ++j)
      results.push_back(result);
}

// Of an occurrence, or of the instance that it stands for.
static VekBaseUnknown_var FindData(VekBaseUnknown* representation) {
  VekBaseUnknown_var data;
  if (VekIPLMNavRepOccurrence_var occurrence = representation)
    VekDftRepManagementToolbox::GetRepresentationReferenceData2(occurrence, data.Receive());
  // Once the occurrence has given data, the instance is initialised with null and this second way
  // is skipped.
  if (VekIPrdRepInstance_var instance = data ? nullptr : representation)
    VekDftRepManagementToolbox::GetRepresentationReferenceData(instance, data.Receive());
  return data;
}

static Results ListResults(const VekIDftLinkableObject_var& representation) {
  Results results;
  if (representation) AppendResults(FindData(representation->GetRepOccurrence()), results);
  return results;
}
static Results ListResults(const VekIProduct_var& product) {
  constexpr auto kFavourites = vekDftGenRepPolicy(2);
  VekListValVekBaseUnknown_var representations;
  // The results of all representations go into one list, so a name or face is looked for across
  // the whole product. If the product is null or cannot be navigated, the list stays empty.
  Results results;
  if (product && SUCCEEDED(VekDftGenNavigationServices::GetFavoriteRepInstancesFromProduct(
                     VekIPrdObject_var(product), representations, kFavourites)))
    for (const VekBaseUnknown_var& each : representations) AppendResults(FindData(each), results);
  return results;
}

// Turns a handle into the raw pointer that the interface returns. GiveTo passes the result on
// before the list that held it goes away; an empty handle gives null.
static VekITerTechResBase* HandOut(const VekITerTechResBase_var& result) {
  VekITerTechResBase* out = nullptr;
  if (result) result.GiveTo(&out);
  return out;
}

// ---- By name ----

// Names that fit exactly count before those that only hold the text.
static VekITerTechResBase* SelectByName(const VekString& name, const Results& results, bool holes) {
  const std::string wanted = name.ConvertToChar();
  // An empty text is contained in every name, so without this check the search would return some
  // arbitrary result.
  if (wanted.empty()) return nullptr;
  Results exact, partly;
  // Runs from the back, so of several results with the same name the last one listed is found
  // first.
  for (auto result = results.rbegin(); result != results.rend(); ++result) {
    VekString text;
    (*result)->GetName(text);
    const std::string known = text.ConvertToChar();
    // A name that fits exactly also contains the text and enters both lists. For "Hole.1" among
    // "Hole.1" and "Hole.10", exact holds one and partly two; partly counts only if exact is
    // empty, as when "Hole.10" stands alone.
    if (known == wanted) exact.push_back(*result);
    if (known.find(wanted) != std::string::npos) partly.push_back(*result);
  }
  const Results& matches = exact.empty() ? partly : exact;
  if (matches.empty()) return nullptr;
  // The kind asked for is a preference among the matches and no condition: if none is of that
  // kind, the first match is returned all the same. Callers that need a hole or a thread must
  // therefore check what they get. An exact name of the other kind also goes before a partial name
  // of the right kind.
  const auto found = std::find_if(matches.begin(), matches.end(), [&](const VekITerTechResBase_var& match) {
    return holes ? bool(VekIPrtTechResHole_var(match)) : bool(VekIPrtTechResThread_var(match));
  });
  return HandOut(found == matches.end() ? matches.front() : *found);
}

VekITerTechResBase* VekDrwTechnoResultServicesImpl::GetTechnoResultByName(
    const VekString& name, const VekIDftLinkableObject_var& representation, int holes) {
  return SelectByName(name, ListResults(representation), holes != 0);
}
VekITerTechResBase* VekDrwTechnoResultServicesImpl::GetTechnoResultByNameInProduct(
    const VekString& name, const VekIProduct_var& product, int holes) {
  return SelectByName(name, ListResults(product), holes != 0);
}

// ---- By face ----

static VekITerTechResBase* SelectByFace(VekFace* face, const VekIView_var& view, const Results& results) {
  // The view takes no part in the choice, but a face without a view is refused.
  if (!view || !face) return nullptr;
  // Runs from the front, unlike the search by name: if several results share the face, the first
  // listed is returned. A result whose faces cannot be read is passed over.
  for (const VekITerTechResBase_var& result : results) {
    VekListPtrVekFace faces;
    if (SUCCEEDED(result->GetFaces(faces, "")) && faces.Locate(face)) return HandOut(result);
  }
  return nullptr;
}

VekITerTechResBase* VekDrwTechnoResultServicesImpl::GetTechnoResultByFace(
    VekBaseUnknown*, VekFace* face, const VekIView_var& view,
    const VekIDftLinkableObject_var& representation) {
  return SelectByFace(face, view, ListResults(representation));
}
VekITerTechResBase* VekDrwTechnoResultServicesImpl::GetTechnoResultByFaceInProduct(
    VekBaseUnknown*, VekFace* face, const VekIView_var& view, const VekIProduct_var& product) {
  return SelectByFace(face, view, ListResults(product));
}

// An item lies two levels below its view.
VekITerTechResBase* VekDrwTechnoResultServicesImpl::GetTechnoResultOfDrawItem(VekBaseUnknown* unread,
                                                                              const VekIDrawItem_var& item) {
  VekIDftLinkableObject_var instance;
  if (!item || FAILED(item->GetRepInstance(instance.Receive()))) return nullptr;
  // Lists of this kind count from 1, so faces[1] below is the first face, and the check for an
  // empty list has to come before it.
  const VekListPtrVekFace faces = item->GetProvFaces(0, 0);
  // The first of the two levels is checked before its own father is asked for. If the second is
  // missing, the search by face gets no view and returns null.
  const VekISpecObject_var feature = VekISpecObject_var(item)->GetFather();
  if (!faces.Size() || !feature) return nullptr;
  return GetTechnoResultByFace(unread, faces[1], feature->GetFather(), instance);
}
