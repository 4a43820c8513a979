// Faults for each rule of check and clean, put into a drawing that is sound.
#pragma once

#include "host/examples.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/operators.h"
#include "platform/visualisation/properties.h"
#include "tests/support/generated.h"

class FaultMaker {
 public:
  explicit FaultMaker(const VekDocument_var& drawing) : container_(drawing->GetSpecContainer()) {}

  // Neither has a father.
  VekISpecObject_var Make(const char* type) const {
    VekISpecObject_var feature;
    VekOsmSUHandler(type).Instanciate(feature, container_);
    return feature;
  }
  VekISpecObject_var MakeEarly(const char* type) const { return VekCreateEarlySpec(type, type, container_); }

  // A profile that keeps a connector to 3D.
  VekISpecObject_var MakeTiedProfile() const {
    const VekISpecObject_var profile = Make("Sketch"), axis = Make("ProjectedAxis");
    VekFields(axis).AddFeature("Face", Make("DrwConnector"));
    profile->AddListAttribute("Asso3DList", VekComponentAttribute);
    VekFields(profile).AddFeature("Asso3DList", axis);
    return profile;
  }
  VekISpecObject_var AddOperator(const VekIView_var& view, const char* type) const {
    const VekISpecObject_var made = Make(type);
    VekFields(view).AddFeature("Operator", made);
    return made;
  }

  void AddOrphans() const {
    for (const char* type : {"DrwSectionCallout", "GenDimInfo", "HlrViewFeat", "GenItemMappingElt", "Section",
                             "DfHatchingPattern", "PatternMappingTable", "ProjectedAxis"})
      Make(type);
    for (const char* type : {"VekGenDimEarly", "VekEarlyGenShape", "VekEarlyGenPoint", "VekEarlyGenItem"})
      MakeEarly(type);
    VekFields(Make("HlrViewFeat")).AddFeature("ProductList", MakeEarly("VekDrwExternalLink"));
    VekFields(Make("DrwAxisSysteme")).AddFeature("ProductAndAxis", MakeEarly("VekDrwExternalLink"));
  }

  // In a view that shows the model and is sound otherwise.
  void AddEmptyEntry(const VekIView_var& view) const {
    const VekISpecAttribute_var used =
        VekISpecObject_var(GenerationOf(view))->GetAttribute("Internally_used_objects");
    used->SetSpecObject(nullptr, used->GetListSize() + 1);
  }
  void AddUnusedLink(const VekIView_var& view, VekBaseUnknown* object) const {
    VekIDftLinkableObject_var target;
    VekDfsLinksToolbox::BuildDftLink(object, target.Receive());
    const VekIDftGenExternalLink_var link =
        VekIDrwHLREltFactory_var(GenerationOf(view))->CreateExternalLink(target);
    link->SetFlag(true);
  }

  // Into a view that is cut off from 3D.
  void AddConnections(const VekIView_var& view) const {
    VekFields(view).SetInteger("ViewKind", 1);
    const VekISpecObject_var breakout = AddOperator(view, "DrwBreakOut");
    breakout->AddAttribute("ConnectFace", VekComponentAttribute);
    VekFields(breakout).AddFeature("ConnectFace", Make("DrwConnector"));
    for (const char* type : {"Projection", "Section"})
      VekFields(AddOperator(view, type)).AddFeature("Sketch", MakeTiedProfile());
  }

  // Into a view of one part: a change of a line that comes from the other one.
  void AddStrangeChange(const VekIView_var& view, const ExamplePart& shown, const ExamplePart& other) const {
    LinksOf(view)->AddPositiveLink(shown.body);
    const VekISpecObject_var change = Make("LigthGenItemMappingElt");
    VekFields(VekFields(GenerationOf(view)).GetFeature("GMETable")).AddFeature("ListOfGME", change);
    VekISpecAttrAccess_var(change)->SetExternalObject(
        VekISpecAttrAccess_var(change)->GetAttrKey("Link3DGeometry"), other.body);
  }

 private:
  VekIContainer_var container_;
};
