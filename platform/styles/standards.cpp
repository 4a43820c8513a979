/*
 * Keeps standards and view styles as features inside a drawing and answers what they say about
 * patterns, texts and lines. A feature stores the whole source text of its sheet, which GetSheet
 * parses when needed and keeps until the text changes. Lookups by category and name go through the
 * manager of the drawing first and then to the standard files. Queries without a name use the
 * standard in force, wrapped in a small object that shares the parsed sheet. New features have to
 * come in through Add, which keeps the manager's cached list complete.
 */
#include "platform/styles/standards.h"

#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/styles/style_services.h"
#include "platform/styles/text_properties.h"
#include "platform/visualisation/properties.h"

using Sheet = std::shared_ptr<const VekStyleSheet>;

// Definition holds the full source, so a drawing does not depend on the file that the standard
// came from. Users lists the views that are attached to it.
VEK_FEATURE_TYPES(standards, {.name = "DrwStandard",
                              .attributes = {{.name = "Category", .kind = VekStringAttribute},
                                             {.name = "StandardName", .kind = VekStringAttribute},
                                             {.name = "Definition", .kind = VekStringAttribute},
                                             {.name = "Users", .kind = VekFeatureAttribute, .list = true}},
                              .label = "Standard"})

// ---- One standard or view style ----

VEK_EXTENSION(VekEDrwStandardProperties, VekDataExtension, "DrwStandard")
VEK_ANSWERS(VekEDrwStandardProperties, VekIDftStdProperties)
VEK_ANSWERS(VekEDrwStandardProperties, VekIDftGVSProperties)

VekISpecAttribute_var VekEDrwStandardProperties::Attribute(const char* name) {
  // Callers use the result without a test, so the name has to be one of the attributes declared
  // for the feature type above.
  return VekISpecObject_var(this)->GetAttribute(name);
}

VekUnicodeString VekEDrwStandardProperties::GetName() {
  return Attribute("StandardName")->GetString();
}
VekUnicodeString VekEDrwStandardProperties::GetCategory() {
  return Attribute("Category")->GetString();
}

// The argument plays no part: the complete list comes back, whichever component is passed.
VekListValVekBaseUnknown_var VekEDrwStandardProperties::ListUsers(const VekBaseUnknown_var&) {
  return Attribute("Users")->ListComponents(VekBaseUnknown::ClassName());
}

HRESULT VekEDrwStandardProperties::AttachTo(const VekBaseUnknown_var& viewFeature) {
  VekISpecObject_var view = viewFeature;
  if (!view) return E_INVALIDARG;
  // Attaching twice succeeds without a second entry and without marking the view as changed.
  // Locate gives 0 for an object that is not in the list.
  if (ListUsers(view).Locate(view)) return S_OK;
  VekMarkStyleChanged(view);
  return Attribute("Users")->SetSpecObject(view);
}

// Fails for a component that is not among the users, before anything is changed.
HRESULT VekEDrwStandardProperties::DetachFrom(const VekBaseUnknown_var& component) {
  if (!component) return E_INVALIDARG;
  // The position is found before the overrides are reset and used after it, so nothing in between
  // may reorder the users.
  int position = ListUsers(component).Locate(component);
  if (!position) return E_FAIL;
  // What the view overrode belongs to this style.
  VekIDftComponentWithGVS_var view = component;
  if (VekIDftGVSOverloadOwner_var owner = view ? view->GetGVSOverloadOwner() : nullptr)
    owner->ResetGVSOverload();
  VekMarkStyleChanged(component);
  return Attribute("Users")->RemoveElement(position);
}

// Raises the counter of the feature by one, for instance from 4 to 5, so that a reader can compare
// it with the value it saw before. Features without the field are left alone.
void VekMarkStyleChanged(VekBaseUnknown* viewFeature) {
  VekFields view(viewFeature);
  if (view.Has("GVS_ts")) view.SetInteger("GVS_ts", view.GetInteger("GVS_ts") + 1);
}

// The stamp of the attribute tells whether the text changed since the last parse. A null sheet
// does not count as cached, so a text that failed to parse is tried and logged again at the next
// call. Callers that still hold the former sheet keep it alive through their shared pointer.
Sheet VekEDrwStandardProperties::GetSheet() {
  VekISpecAttribute_var definition = Attribute("Definition");
  if (sheet_ && stamp_ == definition->GetStamp()) return sheet_;
  VekUnicodeString problem;
  sheet_ = VekStyleSheet::Parse(definition->GetString().ToStdString(), GetName(), problem);
  // Stored for a failed parse too, but it takes effect only together with a sheet.
  stamp_ = definition->GetStamp();
  if (!sheet_) VekSysLogError(problem.ConvertToChar());
  return sheet_;
}

// ---- Those of a drawing ----

VEK_EXTENSION(VekEDrwStandardManager, VekDataExtension, "VekDrwCont")
VEK_ANSWERS(VekEDrwStandardManager, VekIStandardManager)
VEK_ANSWERS(VekEDrwStandardManager, VekIDftStdPropsManager)

static VekEDrwStandardProperties* PropertiesOf(VekBaseUnknown* standard) {
  // Goes from the interface to the class behind it, as GetSheet is called on the class. Gives null
  // if the object does not answer the interface or another class implements it.
  VekIDftStdProperties_var properties = standard;
  return properties ? VekSysDynamicCast<VekEDrwStandardProperties>(properties->GetImpl(1)) : nullptr;
}

// Searches the container once and afterwards returns the same list. Entries are not taken out
// again, which is why the readers below skip those for which IsNull holds.
const std::vector<VekISpecObject_var>& VekEDrwStandardManager::Standards() {
  // Containers hold thousands of features, and views ask often.
  if (!listed_)
    for (const VekBaseUnknown_var& one : VekIContainer_var(this)->ListMembersHere("VekIDftStdProperties"))
      standards_.push_back(one);
  // Set even if nothing was found, so that a drawing without standards is not searched at each
  // question.
  listed_ = true;
  return standards_;
}

// Keeps the order of the cached list, on which StandardInForce relies when it takes the first
// usable one.
VekListValVekBaseUnknown_var VekEDrwStandardManager::ListProperties(const VekUnicodeString& category) {
  VekListValVekBaseUnknown_var list;
  for (const VekISpecObject_var& one : Standards())
    if (!one->IsNull() && PropertiesOf(one)->GetCategory() == category) list.Append(one);
  return list;
}

HRESULT VekEDrwStandardManager::ListStandards(VekListValVekUnicodeString& keys) {
  // Keys have the form category, colon, name, the one that ImportStandard takes apart. They are
  // appended to what the caller's list already holds.
  for (const VekISpecObject_var& one : Standards())
    if (!one->IsNull()) keys.Append(PropertiesOf(one)->GetCategory() + ":" + PropertiesOf(one)->GetName());
  return S_OK;
}

VekEDrwStandardProperties* VekEDrwStandardManager::Find(const VekUnicodeString& category,
                                                        const VekUnicodeString& name) {
  for (const VekBaseUnknown_var& one : ListProperties(category))
    if (PropertiesOf(one)->GetName() == name) return PropertiesOf(one);
  return nullptr;
}

// The key "A:ISO" has its colon at 1 and gives category "A" and name "ISO". A standard already
// held is not replaced; S_FALSE reports that and still passes SUCCEEDED.
HRESULT VekEDrwStandardManager::ImportStandard(const VekUnicodeString& key, VekIStandardManager* source) {
  int colon = key.SearchSubString(":");
  if (colon < 0) return E_INVALIDARG;
  VekUnicodeString category = key.SubString(0, colon), name = key.SubString(colon + 1, key.GetLength());
  if (Find(category, name)) return S_FALSE;
  // With a null source, or one that does not hold the standard, the search goes on in the standard
  // files.
  Sheet sheet = VekFindStandard(source, category, name);
  return sheet ? Add(category, name, *sheet) : E_FAIL;
}

// Does not look for duplicates: both callers ask Find first, and a new caller has to do the same.
HRESULT VekEDrwStandardManager::Add(const VekUnicodeString& category, const VekUnicodeString& name,
                                    const VekStyleSheet& sheet) {
  VekISpecObject_var standard;
  HRESULT rc = VekOsmSUHandler("DrwStandard").Instanciate(standard, VekIContainer_var(this));
  if (FAILED(rc)) return rc;
  standard->GetAttribute("Category")->SetString(category);
  standard->GetAttribute("StandardName")->SetString(name);
  // Stores the text and not the parsed sheet; GetSheet of the new feature parses it on first use.
  standard->GetAttribute("Definition")->SetString(sheet.GetSource());
  // Before the first listing nothing is appended, because that listing will find the new feature
  // in the container, and it would then appear twice.
  if (listed_) standards_.push_back(standard);
  return S_OK;
}

static VekEDrwStandardManager* ManagerOf(VekIStandardManager* manager) {
  return manager ? VekSysDynamicCast<VekEDrwStandardManager>(manager->GetImpl(1)) : nullptr;
}

// Gives E_FAIL without a manager of the drawing's own class, and S_FALSE if the name is taken, in
// which case the sheet passed is ignored.
HRESULT VekAddStandard(VekIStandardManager* manager, const VekUnicodeString& category,
                       const VekUnicodeString& name, const VekStyleSheet& sheet) {
  VekEDrwStandardManager* drawing = ManagerOf(manager);
  if (!drawing) return E_FAIL;
  return drawing->Find(category, name) ? S_FALSE : drawing->Add(category, name, sheet);
}

Sheet VekFindStandard(VekIStandardManager* manager, const VekUnicodeString& category,
                      const VekUnicodeString& name) {
  VekEDrwStandardManager* drawing = ManagerOf(manager);
  // A standard held by the drawing hides a file of the same name. This is so even if its text
  // cannot be parsed: the result is then null and the files are not asked.
  if (VekEDrwStandardProperties* held = drawing ? drawing->Find(category, name) : nullptr)
    return held->GetSheet();
  return VekStandardFiles::Find(category, name);
}

// Accepts the container itself or a feature in it. The result is null for an object that is
// neither.
VekIStandardManager_var VekGetStandardManager(VekBaseUnknown* object) {
  if (VekIStandardManager_var manager = object) return manager;
  VekISpecObject_var feature = object;
  return feature ? VekIStandardManager_var(feature->GetFeatContainer()) : nullptr;
}

// ---- The standard in force ----

// What a standard says.
class VekDrwStandard : public VekIDrwStandard {
  VEK_COMPONENT(VekDrwStandard)
 public:
  // The sheet must not be null, since the readers use it without a test; StandardInForce makes
  // sure of that.
  explicit VekDrwStandard(Sheet sheet) : sheet_(std::move(sheet)) {}
  const Sheet& GetSheet() const { return sheet_; }

  HRESULT GetString(const VekUnicodeString& name, VekUnicodeString& value, int) override {
    return Read(name, 1, value);
  }
  HRESULT GetInteger(const VekUnicodeString& name, int& value) override { return Read(name, 1, value); }
  // Positions count from 1, and the position chooses among values that repeat the same name.
  HRESULT GetDouble(const VekUnicodeString& name, int position, double& value) override {
    return Read(name, position, value);
  }
  HRESULT GetListSize(const VekUnicodeString& name, int& size) override;
  HRESULT GetParameterInfo(const VekUnicodeString& name, int& type, int& count) override;
  HRESULT GetParameterValues(const VekUnicodeString& name, int count, VekListValVekUnicodeString& values,
                             int) override;

 private:
  template <class T>
  HRESULT Read(const VekUnicodeString& name, int position, T& value) const {
    // Fails both for a name that is missing and for a value that cannot be read as the type asked
    // for.
    const VekStyleValue* found = sheet_->Find(name.ToStdString(), position);
    return found && found->Read(value) ? S_OK : E_FAIL;
  }
  Sheet sheet_;
};
VEK_EXTENSION(VekDrwStandard, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwStandard, VekIDrwStandard)
VEK_ANSWERS(VekDrwStandard, VekIDftStandard)

HRESULT VekDrwStandard::GetListSize(const VekUnicodeString& name, int& size) {
  // A group that holds the entries, or one name that is repeated.
  int entries = static_cast<int>(sheet_->GetNames(name.ToStdString()).size());
  // A group with three entries gives 3; a name without entries that occurs four times gives 4.
  // With neither, `size` keeps its former value.
  if (!entries) entries = sheet_->GetNumberOf(name.ToStdString());
  if (!entries) return E_FAIL;
  size = entries;
  return S_OK;
}

HRESULT VekDrwStandard::GetParameterInfo(const VekUnicodeString& name, int& type, int& count) {
  // Indexed by the alternative that the value holds, so the order here must follow the order of
  // the alternatives in VekStyleValue.
  constexpr int kTypes[] = {1, 2, 6, 3};  // integers, reals, texts, colours
  // The first value decides the type reported for all that share the name.
  const VekStyleValue* first = sheet_->Find(name.ToStdString());
  if (!first) return E_FAIL;
  type = kTypes[first->value.index()];
  count = sheet_->GetNumberOf(name.ToStdString());
  return S_OK;
}

HRESULT VekDrwStandard::GetParameterValues(const VekUnicodeString& name, int count,
                                           VekListValVekUnicodeString& values, int) {
  VekUnicodeString text;
  // Tells a missing name from a short list: without a first value the call fails, whereas asking
  // for 5 of 3 values appends those 3 and succeeds.
  if (FAILED(Read(name, 1, text))) return E_FAIL;
  for (int position = 1; position <= count && SUCCEEDED(Read(name, position, text)); ++position)
    values.Append(text);
  return S_OK;
}

// The first standard that the drawing holds, else the built-in one.
static VekHandle<VekDrwStandard> StandardInForce(VekIStandardManager* manager) {
  VekIDftStdPropsManager_var held = manager;
  // Without a manager the loop is skipped and the built-in standard applies. Held standards whose
  // sheet is null are passed over, so one bad definition does not hide the next.
  if (held)
    for (const VekBaseUnknown_var& one : held->ListProperties(kStandards))
      if (Sheet sheet = PropertiesOf(one)->GetSheet()) return new VekDrwStandard(sheet);
  Sheet sheet = VekStandardFiles::Find(kStandards, "ISO");
  // An empty sheet stands in if the built-in one cannot be found, so callers may use the sheet
  // without a test and get their own defaults.
  return new VekDrwStandard(sheet ? sheet : std::make_shared<VekStyleSheet>());
}

// Hashes the source texts of the standard in force and the view style, so a change in either is
// expected to change the result. A style that is not found adds nothing. Compare results within
// one run of the program, as std::hash promises no more than that.
VekUnicodeString VekSummarizeStandards(VekBaseUnknown* object, const VekUnicodeString& viewStyle) {
  const VekIStandardManager_var manager = VekGetStandardManager(object);
  const Sheet style =
      VekFindStandard(manager, kViewStyles, VekDftGVSToolbox::ConvertStandardToGVSNaming(viewStyle));
  std::string texts = StandardInForce(manager)->GetSheet()->GetSource();
  if (style) texts += style->GetSource();
  return std::to_string(std::hash<std::string>()(texts));
}

// Creates a new answer at each call. One that is kept goes on showing the sheet it was made with,
// even after the standard changes.
class VekEDrwElementWithStandard : public VekIDftElementWithStandard {
  VEK_COMPONENT(VekEDrwElementWithStandard)
 public:
  VekIDftStandard_var GetStandard() override { return StandardInForce(VekGetStandardManager(this)); }
};
VEK_EXTENSION(VekEDrwElementWithStandard, VekCodeExtension, "DrwDrawing", "Sheet", "View", "HlrViewFeat",
              "DrwCallout", "DrwDimension")
VEK_ANSWERS(VekEDrwElementWithStandard, VekIDftElementWithStandard)

HRESULT VekDftStandardToolbox::GetCurrentStandard(VekBaseUnknown* object, const IID& iid, void** standard) {
  // Without a manager this fails instead of giving the built-in standard. QueryInterface adds a
  // reference for the caller, so the result outlives the temporary handle.
  VekIStandardManager_var manager = VekGetStandardManager(object);
  return manager ? StandardInForce(manager)->QueryInterface(iid, standard) : E_FAIL;
}

// ---- Patterns that a standard names ----
// <group name="HatchingPatterns"><group name="Steel"> holds Angle, Pitch, Offset, LineType, Thickness and
// Color; repeated, they make several families of lines.

static constexpr char kPatterns[] = "HatchingPatterns";

HRESULT VekDftPatternToolBox::GetStdPatternList(VekListValVekUnicodeString& names, int,
                                                VekBaseUnknown* view) {
  Sheet sheet = StandardInForce(VekGetStandardManager(view))->GetSheet();
  for (const std::string& name : sheet->GetNames(kPatterns)) names.Append(name);
  return S_OK;
}

HRESULT VekDftPatternToolBox::GetStdPattern(const VekUnicodeString& name, VekBaseUnknown* view,
                                            VekPatternVisu*& description) {
  Sheet sheet = StandardInForce(VekGetStandardManager(view))->GetSheet();
  std::string group = std::string(kPatterns) + "." + name.ToStdString() + ".";
  // The number of Angle values sets the number of families, so a pattern without one counts as
  // unknown. This is tested before the description is touched, which leaves it unchanged on
  // failure.
  int families = sheet->GetNumberOf(group + "Angle");
  if (!families) return E_FAIL;

  auto* hatching = new VekHatchingPattern(name, families);
  for (int i = 1; i <= families; ++i) {
    // Reads the value with the number of the family, and leaves the default if there is none.
    // Values are matched by count: with two Angles and one Pitch, the first family gets that pitch
    // and the second keeps 2.
    auto read = [&](const char* value, auto& out) {
      const VekStyleValue* found = sheet->Find(group + value, i);
      if (found) found->Read(out);
    };
    double offset = 0, angle = 0, pitch = 2;
    int lineType = 1, thickness = 1;
    std::array<int, 3> color{0, 0, 0};
    read("Offset", offset);
    read("Angle", angle);
    read("Pitch", pitch);
    read("LineType", lineType);
    read("Thickness", thickness);
    read("Color", color);
    // Red goes to the highest byte: 255, 128, 0 becomes 0xFF800000. The mask keeps a value beyond
    // 255 out of its neighbours, and the unsigned constant makes the shift by 24 well defined.
    unsigned packed = (color[0] & 255u) << 24 | (color[1] & 255u) << 16 | (color[2] & 255u) << 8;
    // Sheets count from 1, hatches from 0.
    hatching->SetHatch(i - 1, offset, angle, pitch, lineType, thickness, packed);
  }
  // Done last, once the new pattern is complete. A null description is fine here, and the caller
  // owns the new one.
  delete description;
  description = hatching;
  return S_OK;
}

VekIContainer_var VekAnnViewContAccessTool::GetDrwCont(VekBaseUnknown* feature) {
  VekISpecObject_var object = feature;
  return object ? object->GetFeatContainer() : nullptr;
}

// ---- Styles of elements ----

// One group of a standard.
class VekDrwStandardStyle : public VekIDftStyle {
  // The group is a path such as "Styles." and the type, to which Read adds a dot and the name. The
  // integer arguments are ignored, so the first value of a name is the one returned.
  VEK_COMPONENT(VekDrwStandardStyle)
 public:
  VekDrwStandardStyle(Sheet sheet, std::string group) : sheet_(std::move(sheet)), group_(std::move(group)) {}
  HRESULT GetString(const VekUnicodeString& name, int, VekUnicodeString& value) override {
    return Read(name, value);
  }
  HRESULT GetInteger(const VekUnicodeString& name, int, int& value) override { return Read(name, value); }
  HRESULT GetDouble(const VekUnicodeString& name, int, double& value) override { return Read(name, value); }
  HRESULT GetIntegerArray(const VekUnicodeString& name, int, VekRawCollint& values) override {
    std::array<int, 3> color;
    if (FAILED(Read(name, color))) return E_FAIL;
    // The collection counts from 1, so callers find red, green and blue at 1, 2 and 3.
    values = {color[0], color[1], color[2]};
    return S_OK;
  }

 private:
  template <class T>
  HRESULT Read(const VekUnicodeString& name, T& value) const {
    const VekStyleValue* found = sheet_->Find(group_ + "." + name.ToStdString());
    return found && found->Read(value) ? S_OK : E_FAIL;
  }
  Sheet sheet_;
  std::string group_;
};
VEK_EXTENSION(VekDrwStandardStyle, VekStandalone, VekNull)
VEK_ANSWERS(VekDrwStandardStyle, VekIDftStyle)

VekIDftStyle_var VekDftStyleToolbox::GetStyle(VekBaseUnknown* element, const VekUnicodeString& type) {
  Sheet sheet = StandardInForce(VekGetStandardManager(element))->GetSheet();
  std::string group = "Styles." + type.ToStdString();
  // Null for a group without entries, so that ApplyStyle can report a missing style rather than
  // apply an empty one.
  return sheet->GetNames(group).empty() ? nullptr : new VekDrwStandardStyle(sheet, group);
}

HRESULT VekDftStyleToolbox::ApplyStyle(VekBaseUnknown* element, const VekUnicodeString& type,
                                       const VekUnicodeString&, const VekUnicodeString&, int, int) {
  VekIDftElementWithStyle_var styled = element;
  // E_NOINTERFACE means that the element cannot take styles at all, E_FAIL that the standard has
  // none for this type.
  if (!styled) return E_NOINTERFACE;
  VekIDftStyle_var style = GetStyle(element, type);
  return style ? styled->ApplyStyle(style, nullptr) : E_FAIL;
}

VEK_EXTENSION(VekDftElementWithStyle, VekStandalone, VekNull)

HRESULT VekDftElementWithStyle::SetFontProperties(VekIDftStyle* style, const VekUnicodeString& group,
                                                  VekIDrwTextProperties* text, int, int) {
  if (!style || !text) return E_INVALIDARG;
  VekUnicodeString name;
  VekRawCollint color;
  double size = 0;
  // Each property stands alone: one that the style lacks leaves the text as it was.
  if (SUCCEEDED(style->GetString(group + ".Name", 1, name))) text->SetFontName(name);
  if (SUCCEEDED(style->GetIntegerArray(group + ".Color", 1, color)))
    text->SetColor(color[1], color[2], color[3]);
  // The result is that of setting the size; without a size in the style the call succeeds,
  // whatever else was found.
  return SUCCEEDED(style->GetDouble(group + ".Size", 1, size)) ? text->SetFontSize(size) : S_OK;
}

HRESULT VekDftElementWithStyle::SetGraphicProperties(VekIDftStyle* style, const VekUnicodeString& group,
                                                     VekIVisProperties* properties, int, int) {
  if (!style || !properties) return E_INVALIDARG;
  constexpr int kLines = 3, kAll = 12;
  // Collects the properties that the style has, so that they are applied in one call at the end,
  // whose result is returned.
  VekVisPropertiesValues values;
  VekRawCollint color;
  int number = 0;
  if (SUCCEEDED(style->GetIntegerArray(group + ".Color", 1, color)))
    values.SetColor(color[1], color[2], color[3]);
  if (SUCCEEDED(style->GetInteger(group + ".LineType", 1, number))) values.SetLineType(number);
  if (SUCCEEDED(style->GetInteger(group + ".Thickness", 1, number))) values.SetWidth(number);
  return properties->SetPropertiesAtt(values, kAll, kLines);
}
