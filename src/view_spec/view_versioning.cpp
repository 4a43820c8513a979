// Which algorithms a view is computed with, and its way to the current ones.
//
// A view that lacks a flag was made before the algorithm changed, and keeps its old result. So reading
// creates nothing.
#include "links/view_links_toolbox.h"
#include "platform/drafting/adapters.h"
#include "platform/drafting/display_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/sheets.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/geometry/objects.h"
#include "platform/part/features.h"
#include "platform/runtime/object_services.h"
#include "startup/switches.h"
#include "view_spec/drawn_lines.h"

// These texts are the names under which the values are stored in the view. If one is changed,
// existing drawings lose that value: their views look as if they had never been given it.
constexpr char kNoShow[] = "Fix_PGP_NoShow_ApplicativeProduct";
constexpr char kHiddenBySlide[] = "NewHiddenBySlideAlgo";
constexpr char kSlideProperties[] = "Fix_Slide_GraphicProps_Extraction";
constexpr char kFiltering[] = "DftGenFilteringAlgoVersion";
constexpr char kStamps[] = "TSAlgoComputation";
constexpr char kUpdateVersion[] = "DftGenUpdateVersion";
constexpr char kConfiguration[] = "_AlgorithmConfiguration";
constexpr char kForceWireframe[] = "DrwApproxForceWF";
constexpr char kOcclusion[] = "DrwForceHLROcclusionDetection";
constexpr char kClash[] = "DrwClashDetection";
constexpr char kShapeOverloads[] = "DrwGenShapeOVPV5Mode";
constexpr char kFilteredBox[] = "NewBBoxComputationWhenFiltering";
constexpr char kTransformations[] = "SoftConfigUsedInTransfoMgr";

// Which variants the stamps of a view are computed with, a bit each.
constexpr int kStampVariants = 509;
// Kept out of the common value: 509 is 511 without the bit 2, so an imported view gets 509 | 2 =
// 511.
constexpr int kStampVariantOfImports = 2;  // views that came from the older platform

// Each value lives in the view feature, and nothing is cached here. The getters differ in how they
// treat a view without the value: those that use Read or GetInteger succeed all the same, while
// those that use ReadIfThere report E_FAIL. The setters create the value if needed, except where
// they test for it first.
class VekEDftGenViewVersioning : public VekIDftGenViewVersioning {
  VEK_COMPONENT(VekEDftGenViewVersioning)
 public:
  HRESULT GetFixPGPNoShowApplicativeProduct(bool& value) override { return Read(kNoShow, value); }
  HRESULT SetFixPGPNoShowApplicativeProduct() override { return Fields().SetBoolean(kNoShow, true); }
  HRESULT GetNewHiddenBySlideAlgo(bool& value) override { return Read(kHiddenBySlide, value); }
  HRESULT SetNewHiddenBySlideAlgo() override { return Fields().SetBoolean(kHiddenBySlide, true); }
  HRESULT GetFixSlideGraphicPropsExtraction(bool& value) override { return Read(kSlideProperties, value); }
  HRESULT SetFixSlideGraphicPropsExtraction() override { return Fields().SetBoolean(kSlideProperties, true); }
  HRESULT GetFilteringAlgoVersion(int& version) override {
    version = Fields().GetInteger(kFiltering);
    return S_OK;
  }
  HRESULT SetFilteringAlgoVersion() override { return Fields().SetInteger(kFiltering, 1); }
  HRESULT GetTSAlgoComputation(int& variants) override {
    variants = Fields().GetInteger(kStamps);
    return S_OK;
  }
  HRESULT UpgradeTSAlgoComputation() override;
  // Replaces the stored variants, including the bit of imported views. UpgradeTSAlgoComputation
  // adds to them instead.
  HRESULT SetTSAlgoComputation() override { return Fields().SetInteger(kStamps, kStampVariants); }

  HRESULT GetUpdateVersion(int& version) override;
  HRESULT SetUpdateVersion() override;
  HRESULT UpgradeGenVersion() override;
  HRESULT GetGenVersion(int& version) override;
  HRESULT HasAlgorithmConfiguration() override { return Fields().Has(kConfiguration) ? S_OK : E_FAIL; }
  HRESULT InitAlgorithmConfiguration() override;

  HRESULT UpgradeApproxForceWF() override { return Fields().SetBoolean(kForceWireframe, true); }
  HRESULT GetApproxForceWF(bool& value) override { return ReadIfThere(kForceWireframe, value); }
  // Stores what the switch says at this moment. If the switch changes later, the view keeps this
  // value until it is upgraded again.
  HRESULT UpgradeForceHLROcclusionDetection() override {
    return Fields().SetBoolean(kOcclusion, Switch::ForcesHlrOcclusionDetection());
  }
  HRESULT GetForceHLROcclusionDetection(bool& value) override { return ReadIfThere(kOcclusion, value); }
  // An existing value is the user's.
  HRESULT UpgradeClashDetection() override {
    return Fields().Has(kClash) ? S_OK : Fields().SetBoolean(kClash, false);
  }
  HRESULT GetClashDetection(bool& value) override { return ReadIfThere(kClash, value); }
  HRESULT RemoveToolTimeStamps() override;
  HRESULT InitGenShapeOVPV5Mode() override {
    // Only a view without a value gets 4; an existing one stays, so repeated upgrades do not reset
    // it.
    return Fields().Has(kShapeOverloads) ? S_OK : Fields().SetInteger(kShapeOverloads, 4);
  }
  HRESULT UpgradeNewBBoxComputationWhenFiltering() override {
    return Fields().SetBoolean(kFilteredBox, true);
  }
  HRESULT GetNewBBoxComputationWhenFiltering(bool& value) override {
    return ReadIfThere(kFilteredBox, value);
  }
  HRESULT ResetUpdateStatus() override;
  HRESULT GetSoftConfigUsedInTransfoMgr(bool& value) override { return ReadIfThere(kTransformations, value); }
  HRESULT SetSoftConfigUsedInTransfoMgr(bool value) override {
    // Changes the flag only where it exists. A view without it is refused, so that an older view
    // does not get the flag by accident; UpgradeSoftConfigUsedInTransfoMgr is what creates it.
    return Fields().Has(kTransformations) ? Fields().SetBoolean(kTransformations, value) : E_FAIL;
  }
  HRESULT UpgradeSoftConfigUsedInTransfoMgr() override { return Fields().SetBoolean(kTransformations, true); }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
  HRESULT Read(const char* flag, bool& value) {
    value = Fields().GetBoolean(flag);
    return S_OK;
  }
  HRESULT ReadIfThere(const char* flag, bool& value) {
    // On E_FAIL, value is not touched, so a caller can set its default beforehand.
    if (!Fields().Has(flag)) return E_FAIL;
    value = Fields().GetBoolean(flag);
    return S_OK;
  }
};
VEK_EXTENSION(VekEDftGenViewVersioning, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenViewVersioning, VekIDftGenViewVersioning)

HRESULT VekEDftGenViewVersioning::UpgradeTSAlgoComputation() {
  // Bits already stored are never lost. With nothing stored, an import value of 3 or 4 gives 511
  // and any other gives 509; a stored 512 would stay on top of either.
  int import = Fields().GetInteger("PX1ToPX2Imported");
  int variants = kStampVariants | (import == 3 || import == 4 ? kStampVariantOfImports : 0);
  return Fields().SetInteger(kStamps, variants | Fields().GetInteger(kStamps));
}

HRESULT VekEDftGenViewVersioning::GetUpdateVersion(int& version) {
  if (!Fields().IsSet(kUpdateVersion)) return E_FAIL;
  // The last digit of the stored version is dropped: 325 is read as 32. SetUpdateVersion stores
  // the full number, so the two are not symmetric.
  version = Fields().GetInteger(kUpdateVersion) / 10;
  return S_OK;
}
HRESULT VekEDftGenViewVersioning::SetUpdateVersion() {
  int version = 0;
  HRESULT rc = VekDftGenVersionAdpt::GetCurrentSoftwareVersion(&version);
  // If the current version cannot be found, the stored one stays as it is.
  return FAILED(rc) ? rc : Fields().SetInteger(kUpdateVersion, version);
}
HRESULT VekEDftGenViewVersioning::UpgradeGenVersion() {
  // The version belongs to another extension of the same feature, VekEDftGenVersion below, and is
  // reached through its interface.
  VekIDftGenVersion_var version = GetImpl(0);
  if (!version) return E_FAIL;
  version->Upgrade();
  return S_OK;
}
HRESULT VekEDftGenViewVersioning::GetGenVersion(int& value) {
  VekIDftGenVersion_var version = GetImpl(0);
  if (!version) return E_FAIL;
  version->GetGenVersion(&value);
  return S_OK;
}

// A new configuration is bound to the modeler that runs now: what it computes stays the same from here on.
HRESULT VekEDftGenViewVersioning::InitAlgorithmConfiguration() {
  HRESULT rc = VekMfAlgoConfigServices::CreateConfigurationData(GetImpl(0));
  if (FAILED(rc)) return rc;
  VekHandle<VekSoftwareConfiguration> configuration;
  int isNew = 0;
  rc = VekMfAlgoConfigServices::GetConfiguration(GetImpl(0), configuration.Receive(), &isNew);
  // A configuration that was there before is left alone and the successful rc returned. So a
  // second upgrade does not bind the view to a newer modeler.
  if (FAILED(rc) || !isNew) return rc;
  ForceVUVLevelInSoftwareConfiguration(configuration.Get(), GetBSFCGMLevel());
  // Stored last, so that what is written already carries the level forced above.
  return VekMfAlgoConfigServices::StoreConfiguration(GetImpl(0), configuration.Get());
}

HRESULT VekEDftGenViewVersioning::RemoveToolTimeStamps() {
  HRESULT rc = E_FAIL;
  // Either stamp is enough for S_OK. E_FAIL only says that there was none to remove, which is
  // normal for a view that has already been upgraded.
  for (const char* stamp : {"DrwNewToolTS", "DrwOldToolTS"})
    if (Fields().Has(stamp)) {
      Fields().Remove(stamp);
      rc = S_OK;
    }
  return rc;
}

HRESULT VekEDftGenViewVersioning::ResetUpdateStatus() {
  return MarkOutOfDate(GetImpl(0));
}

// ---- Version of views and operators ----

class VekEDftGenVersion : public VekDftGenVersionAdpt {
  VEK_COMPONENT(VekEDftGenVersion, VekDftGenVersionAdpt)
};
// One class serves the view and its operators alike. This is why UpgradeGenVersion and
// UpgradeOperator can both ask for the same interface, each on its own object.
VEK_EXTENSION(VekEDftGenVersion, VekCodeExtension, "HlrViewFeat", "Section", "Detail", "Projection",
              "DrwBreakOut", "DrwBreakView", "DrwBox3D", "DrwGen3DClipping")
VEK_ANSWERS(VekEDftGenVersion, VekIDftGenVersion)

// ---- Upgrade ----

class VekEDftGenViewUpgrade : public VekIUpgrade {
  VEK_COMPONENT(VekEDftGenViewUpgrade)
 public:
  void Upgrade(int = 0) override;
};
VEK_EXTENSION(VekEDftGenViewUpgrade, VekCodeExtension, "HlrViewFeat")
VEK_ANSWERS(VekEDftGenViewUpgrade, VekIUpgrade)

static void UpgradeAlgorithms(VekIDftGenViewVersioning& view) {
  // The results are ignored on purpose of the sequence: a step that fails does not keep the later
  // ones from running.
  view.UpgradeGenVersion();
  view.SetTSAlgoComputation();
  view.InitAlgorithmConfiguration();
  view.SetFilteringAlgoVersion();
  view.SetFixPGPNoShowApplicativeProduct();
  view.SetNewHiddenBySlideAlgo();
  view.SetFixSlideGraphicPropsExtraction();
  view.UpgradeApproxForceWF();
  view.UpgradeForceHLROcclusionDetection();
  view.UpgradeClashDetection();
  view.InitGenShapeOVPV5Mode();
  view.RemoveToolTimeStamps();
  view.UpgradeSoftConfigUsedInTransfoMgr();
  view.UpgradeNewBBoxComputationWhenFiltering();
  EndLinesWithParts(&view);
}

static void UpgradeOperator(const VekISpecObject_var& viewOperator) {
  // A missing operator converts to null in both lines and is passed over, so callers need not test
  // for it. A section has a version of its own besides the common one, and gets both.
  if (VekIDftGenVersion_var version = viewOperator) version->Upgrade();
  if (VekISection_var section = viewOperator) section->SetCurrentVersion();
}
static void UpgradeOperators(VekIGenerSpec& parameters) {
  UpgradeOperator(parameters.GetDetail());
  UpgradeOperator(parameters.GetProjection());
  UpgradeOperator(parameters.GetBreakView());
  UpgradeOperator(parameters.GetSection());
  // A view can have several of these, unlike the single operators above.
  for (const VekISpecObject_var& breakout : parameters.GetBreakouts()) UpgradeOperator(breakout);
  for (const VekISpecObject_var& clipping : parameters.Get3DOperators()) UpgradeOperator(clipping);
}

// View, sheet and drawing.
static void Redraw(const VekIView_var& view) {
  // Goes upwards one level at a time and stops at the first that is missing or cannot be redrawn.
  if (!view || FAILED(VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(view))) return;
  VekISheet_var sheet = view->GetSheet();
  if (!sheet || FAILED(VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(sheet))) return;
  VekDfuSpecsTreeToolbox::RedrawSpecsTreeItem(sheet->GetDrawing());
}

void VekEDftGenViewUpgrade::Upgrade(int) {
  VekIDftGenViewVersioning_var versioning = GetImpl(0);
  // The versioning is on this feature, but the operators hang on its father, so the two halves of
  // the upgrade start from different objects and either can be missing.
  VekISpecObject_var view = VekISpecObject_var(GetImpl(0))->GetFather();
  if (versioning) UpgradeAlgorithms(*versioning);
  if (VekIGenerSpec_var parameters = view) UpgradeOperators(*parameters);
  // Comes after the flags and the operators have changed: the view is marked out of date once
  // everything that its next computation depends on is in place.
  if (versioning) versioning->ResetUpdateStatus();
  Redraw(view);
}
