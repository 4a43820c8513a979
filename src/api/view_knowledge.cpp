// What rules and formulas read of a view, and what they may set. A value is written as a client program would
// write it: the view then shows it at once.
#include <algorithm>

#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/products/structure.h"
#include "platform/runtime/errors.h"
#include "platform/styles/styles.h"
#include "view_spec/style_services.h"

using Properties = VekDftGenViewProperties;
using Name = VekUnicodeString;

namespace {

// ---- Generation properties: a row each ----

struct Property {
  // The name as rules write it; FindProperty compares it whole.
  const char* name;
  // Makes a new value under the name that was asked for, from properties that ReadProperty has
  // already filled.
  VekIValue* (*read)(const Name& name, const Properties& properties);
  // Null for those that rules only read.
  void (*write)(Properties& properties, VekIValue& value) = nullptr;
};

// 0 where the view has no such property.
template <class Value>
Value ReadValue(const Properties& properties, HRESULT (Properties::*getter)(Value&) const) {
  // Starts from zero because the answer of the getter is not looked at.
  Value value{};
  (properties.*getter)(value);
  return value;
}

// Any number other than 0 is a yes.
bool IsSet(VekIValue& value) {
  return static_cast<std::int8_t>(value.AsReal()) != 0;
}

// Builds a row for a yes or no. Getter and setter are template arguments, so the lambdas capture
// nothing and turn into the plain function pointers that Property holds. The comparison with 0
// serves getters that give a number as well as those that give a bool.
template <auto getter, auto setter>
constexpr Property Flag(const char* name) {
  return {name,
          [](const Name& name, const Properties& properties) {
            return VekParmDictionary::CreateBoolean(name, ReadValue(properties, getter) != 0);
          },
          [](Properties& properties, VekIValue& value) { (properties.*setter)(IsSet(value)); }};
}

// Rules count choices from 1, and properties from 0.
template <auto getter, auto setter>
constexpr Property Choice(const char* name) {
  // A property of 0 reads as 1, and writing 3 sets 2. The two shifts must stay opposite, or a
  // value that is read and written back would change.
  return {name,
          [](const Name& name, const Properties& properties) {
            return VekParmDictionary::CreateInteger(name, ReadValue(properties, getter) + 1);
          },
          [](Properties& properties, VekIValue& value) { (properties.*setter)(value.AsInteger() - 1); }};
}

// Both wireframe settings come from one getter, so they are read together and each reader picks
// its own.
struct Wires {
  explicit Wires(const Properties& properties) {
    // The members have their defaults before this runs, so both stay false if the getter gives
    // nothing.
    properties.GetWireframeExtractionMode(areExtracted, areAlwaysVisible);
  }
  bool areExtracted = false, areAlwaysVisible = false;
};

// Same pattern as Wires: one getter fills all raster settings, and each reader takes one of them.
struct Raster {
  explicit Raster(const Properties& properties) {
    properties.GetRasterParameters(mode, screenDetail, printDetail, screenDpi, printDpi, isLight);
  }
  // Joins the mode and the light flag into the one number that rules see. Mode 1 gives 2 when
  // light and 4 otherwise, mode 3 gives 3 or 5, and mode 32 gives 1 whatever the flag. Any other
  // mode reads as 0.
  int GetChoice() const {
    switch (mode) {
      case 1:
        return isLight ? 2 : 4;
      case 3:
        return isLight ? 3 : 5;
      case 32:
        return 1;
      default:
        return 0;
    }
  }
  int mode = 0, screenDetail = 0, printDetail = 0;
  double screenDpi = 0, printDpi = 0;
  bool isLight = false;
};

// A plain real number, passed both ways without a shift.
VekIValue* ReadSizeLimit(const Name& name, const Properties& properties) {
  return VekParmDictionary::CreateReal(name, ReadValue(properties, &Properties::GetLimitRepSize));
}
void WriteSizeLimit(Properties& properties, VekIValue& value) {
  properties.SetLimitRepSize(value.AsReal());
}
VekIValue* ReadWires(const Name& name, const Properties& properties) {
  return VekParmDictionary::CreateBoolean(name, Wires(properties).areExtracted);
}
void WriteWires(Properties& properties, VekIValue& value) {
  // The setter takes both settings at once. Writing this one therefore also turns the second off,
  // whether the value is yes or no.
  properties.SetWireframeExtractionMode(IsSet(value), false);
}
VekIValue* ReadVisibleWires(const Name& name, const Properties& properties) {
  return VekParmDictionary::CreateBoolean(name, Wires(properties).areAlwaysVisible);
}
void WriteVisibleWires(Properties& properties, VekIValue& value) {
  // Writing this one turns extraction itself on, even for a no: false sets the pair to true and
  // false. A rule that sets both properties gets a result that depends on their order.
  properties.SetWireframeExtractionMode(true, IsSet(value));
}
VekIValue* ReadRasterMode(const Name& name, const Properties& properties) {
  // Not shifted by 1 like the choices, since GetChoice already gives the number for rules.
  return VekParmDictionary::CreateInteger(name, Raster(properties).GetChoice());
}
VekIValue* ReadScreenDetail(const Name& name, const Properties& properties) {
  // Counted from 1 for rules, as Choice does it; a detail of 0 reads as 1.
  return VekParmDictionary::CreateInteger(name, Raster(properties).screenDetail + 1);
}
VekIValue* ReadPrintDetail(const Name& name, const Properties& properties) {
  return VekParmDictionary::CreateInteger(name, Raster(properties).printDetail + 1);
}
VekIValue* ReadScreenDpi(const Name& name, const Properties& properties) {
  return VekParmDictionary::CreateReal(name, Raster(properties).screenDpi);
}
VekIValue* ReadPrintDpi(const Name& name, const Properties& properties) {
  return VekParmDictionary::CreateReal(name, Raster(properties).printDpi);
}
VekIValue* ReadApproximateDetail(const Name& name, const Properties& properties) {
  // Given as the view has it, without the shift of the two other details.
  return VekParmDictionary::CreateInteger(name, ReadValue(properties, &Properties::GetApproximateParameters));
}

// Names the row in the table and also picks the way in SetValue, so both use this one constant.
constexpr char kCulling[] = "OcclusionCulling";  // written past the view

// One row for each generation property that rules know. Rows without a third entry can only be
// read, and SetValue answers E_NOTIMPL for them. A new property needs just a row here, as long as
// it can be written through WriteProperty.
constexpr Property kProperties[] = {
    {"RepSizeLimit", ReadSizeLimit, WriteSizeLimit},
    Choice<&Properties::GetRepresentationMode, &Properties::SetRepresentationMode>("DftGenerationMode"),
    Flag<&Properties::GetOcclusionCullingMode, &Properties::SetOcclusionCullingMode>(kCulling),
    Flag<&Properties::GetHiddenLinesMode, &Properties::SetHiddenLinesMode>("HiddenLinesMode"),
    Flag<&Properties::GetCenterlineExtractionMode, &Properties::SetCenterlineExtractionMode>(
        "CenterlineExtractionMode"),
    Flag<&Properties::GetPatternGenerationMode, &Properties::SetPatternGenerationMode>(
        "PatternGenerationMode"),
    Flag<&Properties::Get3DColorInheritance, &Properties::Set3DColorInheritance>("ColorInheritance"),
    Flag<&Properties::GetAxisLineExtractionMode, &Properties::SetAxisLineExtractionMode>(
        "AxisLineExtractionMode"),
    Flag<&Properties::GetThreadExtractionMode, &Properties::SetThreadExtractionMode>("ThreadExtractionMode"),
    Choice<&Properties::GetFilletRep, &Properties::SetFilletRep>("FilletRep"),
    Flag<&Properties::Get3DPointExtractionMode, &Properties::Set3DPointExtractionMode>("PointExtractionMode"),
    Choice<&Properties::Get3DPointsSymbol, &Properties::Set3DPointsSymbol>("PointSymbol"),
    {"WireframeExtractionMode", ReadWires, WriteWires},
    {"Wireframes", ReadVisibleWires, WriteVisibleWires},
    {"RasterMode", ReadRasterMode},
    {"LODVisu", ReadScreenDetail},
    {"LODPrint", ReadPrintDetail},
    {"CustDPIValueVisu", ReadScreenDpi},
    {"CustDPIValuePrint", ReadPrintDpi},
    {"LODValueApprox", ReadApproximateDetail}};

// Points into the table, which lives as long as the program, so the result may be kept. Null means
// that the name is no generation property, and callers then try other names.
const Property* FindProperty(const Name& name) {
  const Property* found =
      std::ranges::find_if(kProperties, [&](const Property& property) { return name == property.name; });
  return found == std::end(kProperties) ? nullptr : found;
}

}  // namespace

// ---- The view ----

class VekHlrViewInstanceExt : public VekDrwInstanceAdapt {
  VEK_COMPONENT(VekHlrViewInstanceExt, VekDrwInstanceAdapt)
 public:
  VekUnicodeString GetTypeName() override { return "HlrView"; }
  VekUnicodeString GetPackageName() override { return "TivDftPackage"; }
  VekIValue* GetValue(const VekUnicodeString& name) override;
  HRESULT SetValue(const VekUnicodeString& name, VekIValue* value) override;

 private:
  // These two serve all rows of the table, except that culling is written by WriteCulling.
  VekIValue* ReadProperty(const Property& property, const Name& name);
  HRESULT WriteProperty(const Property& property, VekIValue& value);
  HRESULT WriteCulling(VekIValue& value);

  VekIDftGenViewLinks_var GetLinks();
  // The judge turns the answer and the number of broken links into the yes or no for the rule.
  VekIValue* ReadLinks(const Name& name, bool (*judge)(HRESULT answer, unsigned broken));
  VekIValue* ReadRoot();
  VekIValue* ReadStyle(const Name& name);
  HRESULT WriteStyle(VekIValue* value);
  VekIValue* ReadLineCount(const Name& name);
  VekIValue* ReadViewType(const Name& name);
};
VEK_EXTENSION(VekHlrViewInstanceExt, VekDataExtension, "HlrViewFeat")
VEK_ANSWERS(VekHlrViewInstanceExt, VekIInstance)
VEK_ANSWERS(VekHlrViewInstanceExt, VekIInstanceAttributes)

static bool IsLoaded(HRESULT answer, unsigned broken) {
  // S_OK is enough alone, whatever the count. S_FALSE counts as loaded only with no broken link:
  // S_FALSE with 0 gives true, with 2 it gives false.
  return answer == S_OK || (answer == S_FALSE && broken == 0);
}
static bool IsBroken(HRESULT answer, unsigned broken) {
  // Not the opposite of IsLoaded: a failure makes both false.
  return SUCCEEDED(answer) && broken != 0;
}

VekIValue* VekHlrViewInstanceExt::GetValue(const VekUnicodeString& name) {
  // The table goes first, then the names that need more than the generation properties. What
  // neither knows is left to the base class.
  if (const Property* property = FindProperty(name)) return ReadProperty(*property, name);
  if (name == "IsLinkLoaded") return ReadLinks(name, IsLoaded);
  if (name == "IsLinkBroken") return ReadLinks(name, IsBroken);
  if (name == "GVSName") return ReadStyle(name);
  if (name == "PrdLink") return ReadRoot();
  if (name == "DrwItemListSize") return ReadLineCount(name);
  if (name == "ViewType") return ReadViewType(name);
  return VekDrwInstanceAdapt::GetValue(name);
}

HRESULT VekHlrViewInstanceExt::SetValue(const VekUnicodeString& name, VekIValue* value) {
  // The style is no row of the table, so it has to be caught before the search. It also comes
  // before the null check below; WriteStyle tests the value itself.
  if (name == "GVSName") return WriteStyle(value);
  const Property* property = FindProperty(name);
  // Names that GetValue handles outside the table, such as ViewType or PrdLink, end up here as
  // well.
  if (!property) return VekCkeBasicAdapter::SetValue(name, value);
  // Tested before the value, so a property that rules only read gives E_NOTIMPL even for a null
  // value.
  if (!property->write) return E_NOTIMPL;
  if (!value) return E_INVALIDARG;
  return name == kCulling ? WriteCulling(*value) : WriteProperty(*property, *value);
}

VekIValue* VekHlrViewInstanceExt::ReadProperty(const Property& property, const Name& name) {
  const VekIDftGenerSpec_var parameters = this;
  if (!VekAssert(parameters)) return nullptr;
  // The view fills a fresh set with all its properties, and the row then picks the one it needs.
  const VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
  parameters->GetGenerationProperties(properties);
  return property.read(name, *properties);
}

// One property alone: all others stay.
HRESULT VekHlrViewInstanceExt::WriteProperty(const Property& property, VekIValue& value) {
  const VekIDftGenViewModification_var view = this;
  if (!VekAssert(view)) return E_UNEXPECTED;
  // Not filled from the view first, unlike in ReadProperty: it carries just what the writer of the
  // row sets. For the wireframe rows that is two settings.
  const VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
  property.write(*properties, value);
  return view->SetGenerationProperties(properties, true);
}

// The next update will follow it.
HRESULT VekHlrViewInstanceExt::WriteCulling(VekIValue& value) {
  const VekIDrwResult_var result = this;
  // The attribute lies on the feature that the result interface names, not on this object. Without
  // that interface the handle stays null and the assertion below ends the call.
  const VekISpecAttrAccess_var generation = result ? result->GetViewFeature() : VekISpecObject_var();
  if (!VekAssert(generation)) return E_UNEXPECTED;
  // Sets the attribute itself instead of going through SetGenerationProperties, so nothing here
  // updates the view.
  return generation->SetBoolean(VekKeySetDraftCatalog::GetKeyHlrViewFeatGenOcclusionCulling(generation),
                                value.AsBoolean());
}

// ---- What it shows ----

VekIDftGenViewLinks_var VekHlrViewInstanceExt::GetLinks() {
  const VekIDftGenView_var view = this;
  VekIDftGenViewLinks_var links;
  if (view) view->GetViewLinks(links.Receive());
  // The assertion only reports; a null handle still goes back, and ReadLinks and ReadRoot test it.
  VekAssert(links);
  return links;
}

VekIValue* VekHlrViewInstanceExt::ReadLinks(const Name& name, bool (*judge)(HRESULT, unsigned)) {
  const VekIDftGenViewLinks_var links = GetLinks();
  unsigned broken = 0;
  // E_UNEXPECTED also stands for a view without links, and gives the rule no value at all. Any
  // other failure does reach the judge and reads as false.
  const HRESULT answer = links ? links->GetNbBrokenLinks(&broken) : E_UNEXPECTED;
  return answer == E_UNEXPECTED ? nullptr : VekParmDictionary::CreateBoolean(name, judge(answer, broken));
}

VekIValue* VekHlrViewInstanceExt::ReadRoot() {
  const VekIDftGenViewLinks_var links = GetLinks();
  VekIPrdObject_var root;
  if (links) links->GetRootContext(root.Receive());
  // The value is made from the object alone, which is why this reader takes no name. A view
  // without a root gives null.
  return root ? VekParmDictionary::CreateObject(root) : nullptr;
}

VekIValue* VekHlrViewInstanceExt::ReadLineCount(const Name& name) {
  const VekIHlrView_var view = this;
  // The size is a whole number but is handed to rules as a real.
  return VekAssert(view) ? VekParmDictionary::CreateReal(name, view->GetDrawItemList().Size()) : nullptr;
}

VekIValue* VekHlrViewInstanceExt::ReadViewType(const Name& name) {
  const VekISpecObject_var generation = this;
  // The type belongs to the view above this feature, hence the step to the father.
  const VekIView_var view = generation ? generation->GetFather() : VekISpecObject_var();
  // Shifted by 1 like the choices, so a type of 0 reads as 1.
  return VekAssert(view) ? VekParmDictionary::CreateInteger(name, view->GetViewType() + 1) : nullptr;
}

// ---- Its style ----

VekIValue* VekHlrViewInstanceExt::ReadStyle(const Name& name) {
  const VekIDftComponentWithGVS_var view = this;
  const VekIDftGVSProperties_var style = view ? view->GetGVS() : VekIDftGVSProperties_var();
  // A rule gets a text in each case: a view without a style, or one that cannot have any, reads as
  // NoGVS.
  return VekParmDictionary::CreateString(name, style ? style->GetName() : "NoGVS");
}

HRESULT VekHlrViewInstanceExt::WriteStyle(VekIValue* value) {
  const VekIDftGenView_var view = this;
  // A null value gives E_UNEXPECTED here, while SetValue answers E_INVALIDARG for the properties
  // of the table.
  if (!VekAssert(value) || !VekAssert(view)) return E_UNEXPECTED;
  const std::string name = value->AsString().ToStdString();
  // Separators are refused anywhere in the name, but two dots only when they are the whole of it:
  // "a/b" and ".." are turned down, "a..b" goes on.
  if (name.find_first_of("/\\") != std::string::npos || name == "..") return E_INVALIDARG;  // a path
  return VekDftGVSModelerServices::ApplyGVSToView(name, view);
}
