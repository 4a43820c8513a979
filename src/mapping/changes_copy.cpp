#include "mapping/changes_copy.h"

#include <unordered_map>
#include <unordered_set>

#include "interfaces/mapping.h"
#include "interfaces/view_feature.h"
#include "links/link_table.h"
#include "links/view_links_toolbox.h"
#include "mapping/element_list.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/patterns.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/geometry/topology.h"

namespace {

VekISpecObject_var TableOf(const VekIHlrView_var& view) {
  return VekFields(view).GetFeature("GMETable");
}

// ---- Links to 3D, which belong to the view that made them

class LinksOfTarget {
 public:
  explicit LinksOfTarget(const VekIHlrView_var& target) : view_(target) {}

  void Replace(const VekFields& element, const char* attribute) {
    if (VekISpecObject_var link = element.GetFeature(attribute))
      element.SetLink(attribute, FindCounterpart(link));
  }

 private:
  VekISpecObject_var FindCounterpart(const VekISpecObject_var& link) {
    VekISpecObject_var& known = known_[link->GetImpl(0)];
    if (!known) known = Make(link);
    return known;
  }
  VekISpecObject_var Make(const VekISpecObject_var& link) {
    if (VekIDftGen3DTransfoStable_var stable = link) return MakeStable(*stable, link->GetFather());
    VekIDftGenExternalLink_var external = link;
    VekIDftLinkableObject_var object;
    if (!external || !view_) return nullptr;
    VekISpecObject_var made;
    if (SUCCEEDED(external->GetLinkedObjects(object.Receive(), 0, nullptr)) && object)
      made = view_->AddExternalSpec(object);
    else if (SUCCEEDED(external->GetProductLink(object.Receive())) && object)
      made = view_->AddProduct(object);
    if (VekIDftGenExternalLink_var own = made) own->SetFlag(true);  // it is in use
    return made;
  }
  // One instance of a pattern.
  VekISpecObject_var MakeStable(VekIDftGen3DTransfoStable& stable, const VekISpecObject_var& ownerLink) {
    VekIDftGenExternalLink_var owner = ownerLink ? FindCounterpart(ownerLink) : VekISpecObject_var();
    VekIDftLinkableObject_var pattern;
    VekString name;
    VekISpecObject_var made;
    if (owner && SUCCEEDED(stable.GetInstanceName(&name)) &&
        SUCCEEDED(stable.GetTransfoFeatureLink(pattern.Receive())))
      owner->AddTransfoStable(pattern, name, VekISpecObject::ClassId(), made.ReceiveAny(), nullptr);
    return made;
  }

  VekIHlrViewLists_var view_;
  std::unordered_map<const void*, VekISpecObject_var> known_;
};

// ---- Lines and hatchings that took their colour from an element

struct Links {
  bool Has(VekIDftLinkableObject* link) const {
    if (!link) return false;
    const auto [first, last] = all.equal_range(VekHashOfTarget(*link));
    return std::any_of(first, last, [&](const auto& entry) { return entry.second->Compare(link) == S_OK; });
  }
  std::unordered_multimap<unsigned, VekIDftLinkableObject_var> all;
};

template <class Line>
void BlackenLines(const VekIDftView_var& view, const Links& objects) {
  VekListValVekBaseUnknown_var lines;
  view->ListElements(Line::ClassId(), lines);
  for (const VekHandle<Line> line : lines) {
    VekIDftLinkableObject_var object;
    VekCell_var cell;
    VekBody_var body;
    if constexpr (std::is_same_v<Line, VekIDrwAxisLine>) {
      VekMathLine2D axis;
      unsigned char valid = 0;
      line->GetReference(cell, body, object, axis, valid);
    } else {
      VekMathPoint2D center;
      double radius = 0;
      line->GetReference(cell, body, object, center, radius);
    }
    VekVisPropertiesValues black;
    black.SetColor(0, 0, 0);
    const VekIVisProperties_var properties = line;
    if (!properties || !objects.Has(object)) continue;
    properties->ResetPropertiesAtt(VekPropertyColor, VekGeomLines);
    const vek::dress_up::NobodysChoice choice;
    properties->SetPropertiesAtt(black, VekPropertyColor, VekGeomLines);
  }
}

void Blacken(const VekIHlrView_var& view, const Links& objects) {
  constexpr unsigned kBlack = 255;  // opaque
  for (const VekIDrawShape_var shape : view->GetShapeList()) {
    VekIDftLinkableObject_var object;
    VekIDrwHatchingPattern_var pattern = shape ? shape->GetPattern() : VekIDrwPattern_var();
    if (pattern && SUCCEEDED(shape->GetLinkableObject(object.Receive())) && objects.Has(object))
      pattern->SetColor(kBlack);
  }
  VekIDftView_var drawn = VekISpecObject_var(view)->GetFather();
  if (!drawn) return;
  BlackenLines<VekIDrwCenterLine>(drawn, objects);
  BlackenLines<VekIDrwAxisLine>(drawn, objects);
}

void NoteColored(const VekISpecObject_var& feature, Links& colored) {
  VekIDftLinkableObject_var object;
  VekVisPropertiesValues values;
  const VekIDftGen2DTo3DStabilizer_var element = feature;
  if (!element || FAILED(element->GetProduct(object.Receive())) || !object) return;
  if (VekIVisProperties_var looks = feature;
      looks && SUCCEEDED(looks->GetPropertiesAtt(values, VekPropertyColor, VekGeomLines)))
    colored.all.emplace(VekHashOfTarget(*object), object);
}

void RemoveElements(const VekIHlrView_var& view, const VekISpecObject_var& table) {
  const VekUnicodeString ofLine = "LigthGenItemMappingElt";
  Links colored;
  const VekISpecAttribute_var elements = table->GetAttribute(ElementList::kAttribute);
  for (int i = elements ? elements->GetListSize() : 0; i > 0; --i) {
    const VekISpecObject_var feature = elements->GetSpecObject(i);
    // Only those of products, which are few, can have coloured more than the lines that change now.
    if (!feature->IsSubTypeOf(ofLine)) NoteColored(feature, colored);
    VekDibProtectedServices::DeleteSpecAndConnection(feature);
  }
  if (!colored.all.empty()) Blacken(view, colored);
}

}  // namespace

void CopyChanges(const VekIHlrView_var& source, const VekIHlrView_var& target) {
  constexpr char kShapeMode[] = "DrwGenShapeOVPK2Mode";
  constexpr int kShapesFollowElements = 3;
  const VekISpecObject_var from = TableOf(source), to = TableOf(target);
  if (!from || !to) return;
  VekIGenItemMappingTable_var(from)->KeepBreaksOfOlderChanges();
  RemoveElements(target, to);
  LinksOfTarget links(target);
  const VekISpecAttribute_var elements = from->GetAttribute(ElementList::kAttribute),
                              copies = to->AddListAttribute(ElementList::kAttribute, VekFeatureAttribute);
  const int count = elements ? elements->GetListSize() : 0;
  const VekUnicodeString unnamed;
  for (int i = 1; i <= count; ++i) {
    const VekISpecObject_var copy =
        InstanciateForCopy(elements->GetSpecObject(i), unnamed, nullptr, VekISpecObject::ClassName());
    if (!copy) continue;
    copies->SetSpecObject(copy);
    const VekFields fields(copy);
    for (const char* link : {"RefProduct", "ThreadStabilizer"}) links.Replace(fields, link);
  }
  if (VekIGenItemMappingTable_var table = to) {
    table->RemoveHashTables();
    table->Init(1);
  }
  if (VekFields(source).GetInteger(kShapeMode))
    VekFields(target).SetInteger(kShapeMode, kShapesFollowElements);
}
