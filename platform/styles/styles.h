// Drafting standards, generative view styles with what a view overrides of them, and styles of elements.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

VEK_HANDLES(VekIDftGVSOverloadOwner);
VEK_HANDLES(VekIDftGVSProperties);
VEK_HANDLES(VekIStandardManager);

// ---- Standards ----
// Names are paths with dots. Every read fails, with its output unchanged, when the parameter is missing.

class VekIDftStandard : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftStandard)
  virtual HRESULT GetString(const VekUnicodeString& name, VekUnicodeString& value, int = 1) = 0;
  virtual HRESULT GetInteger(const VekUnicodeString& name, int& value) = 0;
  // Positions count from 1.
  virtual HRESULT GetDouble(const VekUnicodeString& name, int position, double& value) = 0;
  virtual HRESULT GetListSize(const VekUnicodeString& name, int& size) = 0;
  // Type 6: texts.
  virtual HRESULT GetParameterInfo(const VekUnicodeString& name, int& type, int& count) = 0;
  virtual HRESULT GetParameterValues(const VekUnicodeString& name, int count,
                                     VekListValVekUnicodeString& values, int = 0) = 0;
};
VEK_HANDLES(VekIDftStandard);

// The same object under the name by which views ask for it.
class VekIDrwStandard : public virtual VekIDftStandard {
  VEK_DECLARE_INTERFACE(VekIDrwStandard)
};
VEK_HANDLES(VekIDrwStandard);

// Answered by the drawing, its sheets and views, and what these hold.
class VekIDftElementWithStandard : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftElementWithStandard)
  // The standard in force: there always is one.
  virtual VekIDftStandard_var GetStandard() = 0;
};
VEK_HANDLES(VekIDftElementWithStandard);

// Standards and view styles that a drawing holds; on its container.
class VekIStandardManager : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIStandardManager)
  // Keys: the category, a colon and the name, such as "generativeparameters:MyStyle".
  virtual HRESULT ListStandards(VekListValVekUnicodeString& keys) = 0;
  // Copies one from another drawing, or from the standards' folder when the source is null.
  virtual HRESULT ImportStandard(const VekUnicodeString& key, VekIStandardManager* source) = 0;
};

class VekIDftStdPropsManager : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftStdPropsManager)
  // What the drawing holds of a category: objects that answer VekIDftStdProperties.
  virtual VekListValVekBaseUnknown_var ListProperties(const VekUnicodeString& category) = 0;
};
VEK_HANDLES(VekIDftStdPropsManager);

// Also answers VekIDftGVSProperties.
class VekIDftStdProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftStdProperties)
  virtual VekListValVekBaseUnknown_var ListUsers(const VekBaseUnknown_var& viewFeature) = 0;
};
VEK_HANDLES(VekIDftStdProperties);

// ---- Generative view styles ----

// On the container of a drawing.
class VekIDftGVSManager : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGVSManager)
  // Brings a style of the standards' folder into the drawing; null when there is no such style.
  virtual VekIDftGVSProperties_var AddViewStyleProperties(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveViewStyleProperties(const VekIDftGVSProperties_var& style) = 0;
  virtual VekListValVekBaseUnknown_var ListEmbededViewStyles() = 0;
  // Names of the styles that can be brought in.
  virtual VekListValVekUnicodeString ListExternalViewStyles() = 0;
  virtual VekListValVekBaseUnknown_var ListUnusedViewStyles() = 0;
};
VEK_HANDLES(VekIDftGVSManager);

// A view style of the drawing.
class VekIDftGVSProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGVSProperties)
  virtual VekUnicodeString GetName() = 0;
  virtual VekListValVekBaseUnknown_var ListUsers(const VekBaseUnknown_var& container) = 0;
  virtual HRESULT AttachTo(const VekBaseUnknown_var& viewFeature) = 0;
  virtual HRESULT DetachFrom(const VekBaseUnknown_var& component) = 0;
};

class VekIDftComponentWithGVS : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftComponentWithGVS)
  // False when the style comes from a 3D view.
  virtual bool IsGVSModifiable() = 0;
  virtual VekIDftGVSProperties_var GetGVS() = 0;
  virtual int GetGVSTimeStamp() = 0;
  virtual VekIDftGVSOverloadOwner_var GetGVSOverloadOwner() = 0;
};
VEK_HANDLES(VekIDftComponentWithGVS);

// ---- Values of a style ----

// One named value.
class VekIDftGenGVSAttributeDescription : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSAttributeDescription)
  virtual HRESULT GetName(VekUnicodeString& name) = 0;
  // 0 integer, 1 real, 2 text, 3 three integers. The getters of another type fail.
  virtual HRESULT GetType(int& type) = 0;
  virtual HRESULT GetIntegerValue(int& value) = 0;
  virtual HRESULT GetRealValue(double& value) = 0;
  virtual HRESULT GetStringValue(VekUnicodeString& value) = 0;
  virtual HRESULT GetTripleValue(int& first, int& second, int& third) = 0;
};
VEK_HANDLES(VekIDftGenGVSAttributeDescription);

// What a view overrides of its style.
class VekIDftGVSOverload : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGVSOverload)
  // A new list, which the caller deletes.
  virtual HRESULT ListAttributeDescriptions(VekListValVekIDftGenGVSAttributeDescription** descriptions) = 0;
};
VEK_HANDLES(VekIDftGVSOverload);

class VekIDftGenGVSOverloadAccess : public virtual VekIDftGVSOverload {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSOverloadAccess)
  virtual HRESULT SetIntegerOverload(const VekUnicodeString& name, int value) = 0;
  virtual HRESULT SetRealOverload(const VekUnicodeString& name, double value) = 0;
  virtual HRESULT SetStringOverload(const VekUnicodeString& name, const VekUnicodeString& value) = 0;
  virtual HRESULT SetTripleOverload(const VekUnicodeString& name, int first, int second, int third) = 0;
};
VEK_HANDLES(VekIDftGenGVSOverloadAccess);

// On the drawing view.
class VekIDftGVSOverloadOwner : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGVSOverloadOwner)
  // Null when the view overrides nothing.
  virtual VekIDftGVSOverload_var GetGVSOverload() = 0;
  virtual HRESULT ResetGVSOverload() = 0;
};

// Values that a 3D source, or the user of a reader, puts in place of those of the style.
class VekIDftGenGVSOverload : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSOverload)
  virtual HRESULT HasAttribute(const VekUnicodeString& name, bool& has) = 0;
  virtual HRESULT GetAttributeDescription(const VekUnicodeString& name,
                                          VekIDftGenGVSAttributeDescription_var& description) = 0;
  // A new list, which the caller deletes. S_FALSE when there is nothing to hand out.
  virtual HRESULT GetAttributeDescriptions(VekListValVekIDftGenGVSAttributeDescription** descriptions) = 0;
  virtual HRESULT GetIntegerAttribute(const VekUnicodeString& name, int& value) = 0;
  virtual HRESULT GetTextAttribute(const VekUnicodeString& name, VekUnicodeString& value) = 0;
  virtual HRESULT GetRealAttribute(const VekUnicodeString& name, double& value) = 0;
  virtual HRESULT GetTripleAttribute(const VekUnicodeString& name, int& first, int& second, int& third) = 0;
  virtual HRESULT SetIntegerAttribute(const VekUnicodeString& name, int value) = 0;
  virtual HRESULT SetTextAttribute(const VekUnicodeString& name, const VekUnicodeString& value) = 0;
  virtual HRESULT SetRealAttribute(const VekUnicodeString& name, double value) = 0;
  virtual HRESULT SetTripleAttribute(const VekUnicodeString& name, int first, int second, int third) = 0;
  virtual HRESULT RemoveAttribute(const VekUnicodeString& name) = 0;
  virtual HRESULT RemoveAllAttributes() = 0;
};
VEK_HANDLES(VekIDftGenGVSOverload);

// ---- Readers of a style ----

// Only handed on, and asked for the internal one.
class VekIDftGenGVSReader : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSReader)
};
VEK_HANDLES(VekIDftGenGVSReader);

class VekIDftGenGVSReaderInternal : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSReaderInternal)
  // Binds the reader to a style, of the drawing when its manager holds one of that name, else of the
  // standards' folder.
  virtual HRESULT DefineAccess(const VekUnicodeString& styleName, VekIStandardManager* manager) = 0;
  // Its values win over those of the style. Null takes it away.
  virtual HRESULT SetOverload(const VekIDftGVSOverload_var& overload) = 0;
  virtual VekIStandardManager_var GetStandardManager() = 0;
  virtual HRESULT GetStyleName(VekUnicodeString& name) = 0;
  // Fail for a value that the style would not take.
  virtual HRESULT CreateIntegerDescription(const VekUnicodeString& name, int value,
                                           VekIDftGenGVSAttributeDescription** description) = 0;
  virtual HRESULT CreateTextDescription(const VekUnicodeString& name, const VekUnicodeString& value,
                                        VekIDftGenGVSAttributeDescription** description, int = 0) = 0;
  virtual HRESULT CreateRealDescription(const VekUnicodeString& name, double value,
                                        VekIDftGenGVSAttributeDescription** description) = 0;
  virtual HRESULT CreateTripleDescription(const VekUnicodeString& name, int first, int second, int third,
                                          VekIDftGenGVSAttributeDescription** description) = 0;
};
VEK_HANDLES(VekIDftGenGVSReaderInternal);

// How a view finds its style.
class VekIDftGenGVSSpecsAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSSpecsAccess)
  virtual HRESULT GetGVSName(VekUnicodeString& name) = 0;
  virtual HRESULT GetGVSReader(VekIDftGenGVSReader_var& reader) = 0;
  virtual HRESULT GetGVSOverloadAccess(VekIDftGenGVSOverloadAccess_var& access, bool create) = 0;
  virtual HRESULT RemoveGVSOverloadAccess() = 0;
};
VEK_HANDLES(VekIDftGenGVSSpecsAccess);

class VekIDftGenGVSSpecsAccessInternal : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenGVSSpecsAccessInternal)
  // Past the cache that an update keeps.
  virtual HRESULT GetGVSReaderNoCache(VekIDftGenGVSReader_var& reader) = 0;
};
VEK_HANDLES(VekIDftGenGVSSpecsAccessInternal);

// Style values as one object sees them: names are looked up below the object's own path. Bind it with
// DefineAccess or SetViewForGVSAccess before reading.
class VekIDftGenParamAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenParamAccess)
  virtual HRESULT GetName(VekUnicodeString* name) = 0;
  virtual HRESULT DefineAccess(const VekUnicodeString& styleName, VekIStandardManager* manager) = 0;
  virtual HRESULT GetAttribute(const VekUnicodeString& name, int& first, int& second, int& third) = 0;
  virtual HRESULT GetAttribute(const VekUnicodeString& name, int& value) = 0;
  virtual HRESULT GetAttribute(const VekUnicodeString& name, long& value) = 0;
  virtual HRESULT GetAttribute(const VekUnicodeString& name, VekUnicodeString& value) = 0;
  virtual HRESULT GetAttribute(const VekUnicodeString& name, double& value) = 0;
  virtual HRESULT GetPathToObject(VekUnicodeString* path) = 0;
  virtual HRESULT GetLineicGraphicProperties(const VekUnicodeString& name, int& lineType, int& thickness,
                                             int color[3]) = 0;
  virtual HRESULT GetStdManager(VekIStandardManager** manager) = 0;
  virtual HRESULT SetViewForGVSAccess(VekBaseUnknown* view) = 0;
};
VEK_HANDLES(VekIDftGenParamAccess);

// ---- Styles of elements ----

// Of a kind of elements in a standard: "SectionCallout", "ProjectionCallout", "DetailCallout".
class VekIDftStyle : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftStyle)
  virtual HRESULT GetString(const VekUnicodeString& name, int, VekUnicodeString& value) = 0;
  virtual HRESULT GetInteger(const VekUnicodeString& name, int, int& value) = 0;
  virtual HRESULT GetDouble(const VekUnicodeString& name, int, double& value) = 0;
  virtual HRESULT GetIntegerArray(const VekUnicodeString& name, int, VekRawCollint& values) = 0;
};
VEK_HANDLES(VekIDftStyle);

class VekIDftElementWithStyle : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftElementWithStyle)
  virtual HRESULT ApplyStyle(VekIDftStyle* style, VekBaseUnknown*) = 0;
  // A new array of new texts, which the caller deletes.
  virtual HRESULT GetStyleTypes(char16_t*** types, int* count) = 0;
};
VEK_HANDLES(VekIDftElementWithStyle);
