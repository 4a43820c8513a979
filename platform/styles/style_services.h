// Standards and generative view styles: where they are read from, and how their values reach those who draw.
//
// A standard or style is an XML file below "resources/standards": one folder a category, "drafting" for
// standards and "generativeparameters" for view styles. Drawings keep a copy of what they use.
#pragma once

#include <memory>

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"
#include "platform/styles/styles.h"

class VekStyleSheet;
VEK_HANDLES(VekDftGenContext);
VEK_HANDLES(VekIDrwTextProperties);
VEK_HANDLES(VekIVisProperties);

// ---- Files ----

class VekStandardFiles {
 public:
  // Makes a file of the user's available under the category and name that it states, in place of any other of
  // that name. Empty when it was read, otherwise a sentence that says what is wrong with it, and where.
  static VekUnicodeString Add(const VekUnicodeString& path);
  // Names without ".xml", sorted.
  static VekListValVekUnicodeString List(const VekUnicodeString& category);
  // Null when there is none, or when it cannot be read, which is logged once.
  static std::shared_ptr<const VekStyleSheet> Find(const VekUnicodeString& category,
                                                   const VekUnicodeString& name);
};

// ---- View styles ----

class VekDftGVSToolbox {
 public:
  // Whether the object's view follows a style. Without object: the user's setting for new views, which is
  // off.
  static HRESULT GetUseGVSSetting(VekBaseUnknown* object, bool& useStyle);

  // One value. It fails, and leaves the output alone, when the style has none of that name and type. With the
  // access of a 3D object the name is looked up below that object's path.
  static HRESULT GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name, int& value);
  static HRESULT GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name, double& value);
  static HRESULT GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                 VekUnicodeString& value);
  // "Yes" is 1, any other text 0.
  static HRESULT GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name,
                                 unsigned char& value);
  // Red, green and blue.
  static HRESULT GetGVSAttribute(VekIDftGenParamAccess* view, const VekUnicodeString& name, int (&value)[3]);
  template <class Value>
  static HRESULT GetGVSAttribute(VekIDftGenParamAccess* view, VekIDftGenParamAccess* object,
                                 const VekUnicodeString& name, Value& value) {
    return GetGVSAttribute(object ? object : view, name, value);
  }

  // Prepares a context for the style values of an object: 0 its parameter access is set, S_FALSE only the
  // reader of the view's style. Fails when the view of the context has no style.
  static HRESULT TransformContextForGVSAccess(VekBaseUnknown* object, VekDftGenContext* context);
  // A copy so prepared.
  static VekDftGenContext_var CreateContextForGVSAccess(VekBaseUnknown* provider, VekDftGenContext* context);
  // The name without ".xml".
  static VekUnicodeString ConvertStandardToGVSNaming(const VekUnicodeString& name);

  // Both are off: no style asks for them.
  static HRESULT GetWeldExtractionContext(VekBaseUnknown* view, bool& extract, int = 1);
  static HRESULT GetFilledFacesExtractionContext(VekBaseUnknown* view, bool& extract);
};

// What a view overrides of its style is kept with its generative-view feature.
class VekDftGVSOverloadServices {
 public:
  // Without `create`, fails when the view overrides nothing.
  static HRESULT GetGVSOverloadAccess(VekBaseUnknown* viewFeature, bool create,
                                      VekIDftGenGVSOverloadAccess** access);
  static HRESULT RemoveGVSOverloadAccess(VekBaseUnknown* viewFeature);
};

// One style value.
struct VekStyleValue;

// Reads one style by full paths, "Drafting." + name, with overloads first. Made by its class name.
class VekDftGenGVSReaderImpl : public VekIDftGenGVSReader, public VekIDftGenGVSReaderInternal {
  VEK_COMPONENT(VekDftGenGVSReaderImpl)
 public:
  // Only bare names, never a path.
  HRESULT DefineAccess(const VekUnicodeString& styleName, VekIStandardManager* manager) override;
  HRESULT SetOverload(const VekIDftGVSOverload_var& overload) override;
  VekIStandardManager_var GetStandardManager() override { return manager_.Get(); }
  HRESULT GetStyleName(VekUnicodeString& name) override;
  HRESULT CreateIntegerDescription(const VekUnicodeString& name, int value,
                                   VekIDftGenGVSAttributeDescription** description) override;
  HRESULT CreateTextDescription(const VekUnicodeString& name, const VekUnicodeString& value,
                                VekIDftGenGVSAttributeDescription** description, int = 0) override;
  HRESULT CreateRealDescription(const VekUnicodeString& name, double value,
                                VekIDftGenGVSAttributeDescription** description) override;
  HRESULT CreateTripleDescription(const VekUnicodeString& name, int first, int second, int third,
                                  VekIDftGenGVSAttributeDescription** description) override;

  // Null when the style has no such value. Valid until the reader is bound anew.
  const VekStyleValue* Find(const VekUnicodeString& fullName) const;

 private:
  HRESULT Describe(const VekUnicodeString& name, const VekStyleValue& value,
                   VekIDftGenGVSAttributeDescription** description) const;

  VekBaseUnknown_WR manager_;  // its document has the views that keep readers
  VekUnicodeString name_;
  std::shared_ptr<const VekStyleSheet> style_, overloads_;
};

// Base of whatever gives an object its style values: it reads "path.name" from the style that it is bound to.
class VekDftGenGVSAccessAdpt : public VekIDftGenParamAccess {
  VEK_COMPONENT(VekDftGenGVSAccessAdpt)
 public:
  HRESULT GetName(VekUnicodeString* name) override;
  HRESULT DefineAccess(const VekUnicodeString& styleName, VekIStandardManager* manager) override;
  HRESULT GetAttribute(const VekUnicodeString& name, int& first, int& second, int& third) override;
  HRESULT GetAttribute(const VekUnicodeString& name, int& value) override;
  HRESULT GetAttribute(const VekUnicodeString& name, long& value) override;
  HRESULT GetAttribute(const VekUnicodeString& name, VekUnicodeString& value) override;
  HRESULT GetAttribute(const VekUnicodeString& name, double& value) override;
  // What GetGPSName gives.
  HRESULT GetPathToObject(VekUnicodeString* path) override;
  HRESULT GetLineicGraphicProperties(const VekUnicodeString& name, int& lineType, int& thickness,
                                     int color[3]) override;
  HRESULT GetStdManager(VekIStandardManager** manager) override;
  // Binds to the style of the view.
  HRESULT SetViewForGVSAccess(VekBaseUnknown* view) override;
  virtual HRESULT GetGPSName(VekUnicodeString* name) { return E_NOTIMPL; }

 protected:
  // 1: the reader of a view may be one that others use too.
  virtual int AllowBuffer() { return 1; }
  VekIDftGenGVSReaderInternal_var GetCurrentAccess() const { return reader_; }

 private:
  const VekStyleValue* Find(const VekUnicodeString& name);

  VekIDftGenGVSReaderInternal_var reader_;
};

// Base of the style manager of a drawing's container.
class VekDftGVSManagerAdapter : public VekIDftGVSManager {
  VEK_COMPONENT(VekDftGVSManagerAdapter)
 public:
  VekIDftGVSProperties_var AddViewStyleProperties(const VekUnicodeString& name) override;
  HRESULT RemoveViewStyleProperties(const VekIDftGVSProperties_var& style) override;
  VekListValVekBaseUnknown_var ListEmbededViewStyles() override;
  VekListValVekUnicodeString ListExternalViewStyles() override;
  VekListValVekBaseUnknown_var ListUnusedViewStyles() override;

 protected:
  // For drawings that make styles by other means than files.
  virtual VekIDftGVSProperties_var CreateLegacyStyle(const VekUnicodeString& name) { return nullptr; }
  virtual void OnStyleAdded(const VekIDftGVSProperties_var& style) {}
  virtual void OnStyleRemoved(const VekIDftGVSProperties_var& style) {}
  virtual VekListValVekBaseUnknown_var ListStandardProperties();
};

// ---- Standards and styles of elements ----

class VekDftStandardToolbox {
 public:
  // The standard of the object's drawing.
  static HRESULT GetCurrentStandard(VekBaseUnknown* object, const IID& iid, void** standard);
};

class VekDftStyleToolbox {
 public:
  // The default style of that type in the element's standard; null when there is none.
  static VekIDftStyle_var GetStyle(VekBaseUnknown* element, const VekUnicodeString& type);
  // Gives it to the element.
  static HRESULT ApplyStyle(VekBaseUnknown* element, const VekUnicodeString& type,
                            const VekUnicodeString& = "", const VekUnicodeString& = "", int = 0, int = 0);
};

// Base of elements that take a style.
class VekDftElementWithStyle : public VekIDftElementWithStyle {
  VEK_COMPONENT(VekDftElementWithStyle)
 protected:
  // Font of a text from a group of parameters ("Text.Font"), and properties of lines; what the style lacks
  // stays.
  static HRESULT SetFontProperties(VekIDftStyle* style, const VekUnicodeString& group,
                                   VekIDrwTextProperties* text, int = 0, int = 0);
  static HRESULT SetGraphicProperties(VekIDftStyle* style, const VekUnicodeString& group,
                                      VekIVisProperties* properties, int = 0, int = 0);
};
