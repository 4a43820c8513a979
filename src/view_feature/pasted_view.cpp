// What becomes of the generation of a view that is copied: it is pasted only where the model has the same
// scale, takes its style along, and leaves behind the pattern tables of its first drawing.
#include <iostream>

#include "interfaces/view_feature.h"
#include "platform/drafting/elements.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/knowledge/knowledge.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/errors.h"
#include "startup/switches.h"

class VekHLRViewForCCPExt : public ObjectCCP_SPEC, public VekIDrwCCPViewExtension {
  VEK_COMPONENT(VekHLRViewForCCPExt, ObjectCCP_SPEC)
 public:
  int BoundaryExtract(Objects&, Objects*, VekFormat*) override { return 0; }
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override;
  void CheckPaste(VekBaseUnknown_Associations& copies) override;
};
VEK_EXTENSION(VekHLRViewForCCPExt, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHLRViewForCCPExt, VekICutAndPastable)
VEK_ANSWERS(VekHLRViewForCCPExt, VekIDrwCCPViewExtension)

// ---- Whether it may be pasted ----

static VekBaseUnknown_var LastOf(const VekListValVekBaseUnknown_var& objects) {
  return objects.Size() ? objects[objects.Size()] : VekBaseUnknown_var();
}

// Where nobody can tell the scales, they count as the same.
static bool HaveSameScale(VekBaseUnknown* drawing, VekBaseUnknown* place) {
  VekIScalesServices* scales = VekGlobalFunctions2::GetScalesServices();
  int ofDrawing = 1, ofPlace = 1;
  if (!drawing || !place || !scales) return true;
  const bool isKnown =
      SUCCEEDED(scales->GetScale(drawing, &ofDrawing)) && SUCCEEDED(scales->GetScale(place, &ofPlace));
  return !isKnown || ofDrawing == ofPlace;
}

void VekHLRViewForCCPExt::CheckPaste(VekBaseUnknown_Associations& copies) {
  VekIContainer* source =
      VekGetApplicativeContainer(VekGetSourceDocument(), "VekDrwCont", VekIContainer::ClassId());
  if (Switch::ALLOW_DRW_CCP_INTERSCALE || HaveSameScale(source, LastOf(copies.GetIsAssociatedTo()))) return;
  VekThrow(new VekDrwError("VekDrwError.GenerativeViewPasteRangeError", "VekDrwError", 2));
}

// ---- What it takes along ----

static void DropPatternTables(const VekISpecObject_var& feature) {
  const VekISpecAttribute_var used = feature->GetAttribute("Internally_used_objects");
  const int count = used ? used->GetListSize() : 0;
  if (!count) return;
  std::cout << " VekHLRViewForCCPExt::Update      PMTS links !!!!   : " << count << std::endl;
  used->Unset();
}

int VekHLRViewForCCPExt::Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) {
  const int done = ObjectCCP_SPEC::Update(copies, format, landing);
  if (!done) return 0;
  const VekIDftGenHlrViewGVSCCP_var own = GetImpl(0), source = copies.WasAssociatedTo(GetImpl(0));
  if (own && source) own->SynchronizeGVSWith(source);
  DropPatternTables(GetImpl(0));
  return done;
}
