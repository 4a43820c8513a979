// Creation of features, feature types and their keys, deletion, copy, links, undo.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_set>
#include <variant>

#include "platform/features/behaviour.h"
#include "platform/features/feature.h"

class VekBaseUnknown_Associations;
struct VekFeatureStorage;

// ---- Feature types ----

// One attribute that a feature type declares. New features have its value, when there is one.
struct VekDeclaredAttribute {
  const char* name;
  int kind;  // of a list: the kind of its elements
  bool list = false;
  std::variant<std::monostate, int, double, bool, const char*> value = {};
  bool unset = false;          // new features have no value: getters answer this one until somebody writes it
  int count = 1;               // of a list with a value: how many times
  bool input = false;          // changing it marks the feature for the next update
  const char* made = nullptr;  // type of the component that is made with the feature
  int field = 0;               // of an early type: the field that bears this name, of a list the first one
};

// A type is a late type too: its features have the attributes and the extensions of its base.
struct VekFeatureType {
  const char* name;
  const char* base = "";
  const char* catalog = "DraftCatalog.feat";
  std::vector<VekDeclaredAttribute> attributes = {};
  const char* label = "";  // what display names begin with; the type's name when empty
};

// At load. Registering a type again adds attributes to it; a base may be registered later than its types.
void VekRegisterFeatureType(const VekFeatureType& type);

// Registers the types of a service from its .cpp file: VEK_FEATURE_TYPES(sketch, {.name = "Sketch", …}, …)
#define VEK_FEATURE_TYPES(service, ...)                                                          \
  VEK_REGISTRATION(RegisterFeatureTypesOf_##service, ([] {                                       \
                     for (const VekFeatureType& type : std::vector<VekFeatureType>{__VA_ARGS__}) \
                       VekRegisterFeatureType(type);                                             \
                     return 0;                                                                   \
                   }()))

// ---- Creation ----

// Start-up (prototype) of a feature type, from which its features are made.
class VekOsmSUHandler {
 public:
  // A name of the form "type#6@catalog" tells its own catalog. Without a catalog any one will do.
  explicit VekOsmSUHandler(const VekUnicodeString& type, const VekUnicodeString& clientIdentifier = "",
                           const VekUnicodeString& catalog = "");
  // E_FAIL for an unknown type. A start-up is a feature without container, which nobody changes.
  HRESULT RetrieveSU(VekISpecObject_var& startUp) const;
  // A new feature without father, with the attributes of its type and the components that are made with it.
  // Without a name its internal name is made from the type.
  HRESULT Instanciate(VekISpecObject_var& feature, const VekIContainer_var& container,
                      const VekUnicodeString& name = "") const;

 private:
  VekUnicodeString type_, catalog_;
};

// A new early object without father; null for a type that has no emulator. Its internal name is made from the
// type.
VekISpecObject_var VekCreateEarlySpec(const char* type, const char* name, const VekIContainer_var& container);
// A new block; null for an unknown name.
VekEarlyData* VekOsmCreateEarlateBlockByName(const char* blockName);

// A container of features, members in the order of their creation. The containers of drawings and parts
// derive from it, and answer more.
class VekFeatureContainer : public VekContainer {
  VEK_COMPONENT(VekFeatureContainer, VekContainer)
 public:
  VekFeatureContainer();
  ~VekFeatureContainer() override;

  // Identity of a feature in this container, also when it was saved and reopened; 0 for a stranger.
  int GetTag(VekBaseUnknown* feature) const;
  // Null when there is none.
  VekISpecObject_var GetFromTag(int tag) const;
  // Every member with all that it holds, a line for each value.
  std::string Dump() const;

  Role GetRole() const override { return Specification; }
  std::string Save() override;
  void Load(std::string bytes) override;
  VekUnicodeString GetLinkName(VekBaseUnknown* member) override;
  VekBaseUnknown_var FindLinked(const VekUnicodeString& linkName) override;
  VekListValVekBaseUnknown_var ListMembersHere(const char* interfaceName) override;
  HRESULT RemoveObject(VekBaseUnknown* object, int mode = 0) override;

 private:
  friend struct VekFeatureStorage;
  std::unique_ptr<VekFeatureStorage> storage_;
};
VEK_HANDLES(VekFeatureContainer);

// ---- Keys ----

// One accessor for each attribute that a type of the drawing catalogs declares: GetKeyViewAxisSysteme(access)
// is the key of "AxisSysteme" on that feature, null when the feature lacks it.
class VekKeySetDraftCatalog {
 public:
#define VEK_TYPE(...)
#define VEK_ATTRIBUTE(Type, Name, ...)                                        \
  static VekISpecAttrKey_var GetKey##Type##Name(VekISpecAttrAccess* access) { \
    return access ? access->GetAttrKey(#Name) : VekISpecAttrKey_var();        \
  }
#include "platform/features/draft_types.inc"
#undef VEK_TYPE
#undef VEK_ATTRIBUTE
};

// ---- What features hold ----

// All that answers the interface, at any depth. VekIDescendants leaves out what a component does not tell of
// itself, as views do with most of what was generated.
void VekListAllBelow(VekBaseUnknown* feature, const char* interfaceName, VekListValVekISpecObject_var& found);

// ---- Deletion and copy ----

class VekDibProtectedServices {
 public:
  // Deletes a feature through its father's own Remove, without father through its own remove; then links to
  // it are emptied, and taken out of lists. Deleting twice is harmless. Handles keep answering
  // GetDisplayName.
  static HRESULT DeleteSpecAndConnection(VekBaseUnknown* feature);
};

// A copy without father: attributes, early fields and components, and what VekIFeatureCopied adds. Links
// between copied features lead to the copies. Without a container it lies beside the source; `copies`
// receives each source with its copy. Null when the copy does not answer the interface.
VekISpecObject_var InstanciateForCopy(const VekISpecObject_var& source, const VekUnicodeString& name,
                                      const VekIContainer_var& container, const char* interfaceName,
                                      VekBaseUnknown_Associations* copies = nullptr);

// Answered by features that keep something outside of their attributes, as a sketch does its curves.
class VekIFeatureCopied : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIFeatureCopied)
  // Called on each copy once all copies exist.
  virtual void CopyFrom(VekISpecObject* source, VekBaseUnknown_Associations& copies) = 0;
};
VEK_HANDLES(VekIFeatureCopied);

// Other than 0 for the clipboard's container.
int VekSpecIsClipSource(const VekIContainer_var& container);
// The geometry that copies on the clipboard name by its tags, also when their document was closed. Null when
// it had none.
VekIContainer_var VekGetClipboardGeometry();

// ---- Links ----

class VekOsmSession {
 public:
  // An empty catalog stands for any. E_FAIL when it is registered already, or not at all. The listener is
  // held until it is unregistered.
  static HRESULT RegisterExternalLinkListener(VekOsmLinkListener* listener, const VekUnicodeString& catalog,
                                              const VekUnicodeString& type,
                                              const VekUnicodeString& attribute);
  static HRESULT UnregisterExternalLinkListener(VekOsmLinkListener* listener, const VekUnicodeString& catalog,
                                                const VekUnicodeString& type,
                                                const VekUnicodeString& attribute);
};

// Answered by an object that stands for another one as it is seen from somewhere: a face of a part below a
// root product. An external link to it keeps both.
class VekILinkInContext : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekILinkInContext)
  virtual VekBaseUnknown_var GetElement() = 0;
  // Null when the element stands for itself.
  virtual VekBaseUnknown_var GetContext() = 0;
};
VEK_HANDLES(VekILinkInContext);

class VekSpecLinkServices {
 public:
  // What an external link keeps beside its target; null when it keeps nothing, or that is gone.
  static VekBaseUnknown_var GetContext(const VekISpecAttrAccess_var& access, const VekISpecAttrKey_var& key,
                                       int position, bool mayOpen);
  // Document of an external link's target, known without opening it; null when the link is empty. Position 0
  // is the single link.
  static VekIDocId_var GetPointedDocId(const VekISpecAttrAccess_var& access, const VekISpecAttrKey_var& key,
                                       int position);
  // That of its context; null when it keeps none.
  static VekIDocId_var GetContextDocId(const VekISpecAttrAccess_var& access, const VekISpecAttrKey_var& key,
                                       int position);
};

// The tags of the geometry that early objects have, here and on the clipboard. `container` is any one of the
// document. Nothing when there are no features, or one of a type that is unknown here: it may have any
// geometry.
std::optional<std::unordered_set<int>> VekListGeometryOfFeatures(VekBaseUnknown* container);
// Gives the early objects at and below a feature other geometry: `replace` answers the tag that takes the
// place of theirs, 0 for none.
void VekReplaceGeometryOfFeatures(VekBaseUnknown* feature, const std::function<int(int)>& replace);

// ---- Undo ----

// One transaction at a time; a change outside of any empties both stacks. After an undo, a redo or an abort
// every touched feature that answers VekIDrwUndoRedo is told, then those whose display undoes itself.
class VekUndoManager {
 public:
  // E_FAIL while one is open.
  static HRESULT Begin(const VekUnicodeString& name);
  // E_FAIL without an open one. A transaction without changes leaves nothing to undo.
  static HRESULT Commit();
  static HRESULT Abort();
  // S_FALSE when there is nothing to undo or redo; E_FAIL while a transaction is open.
  static HRESULT Undo();
  static HRESULT Redo();

  // A step of another service, in the open transaction: `forget` is called when it can no longer be undone or
  // redone. Outside of a transaction the step is forgotten at once.
  static void Record(std::function<void()> undo, std::function<void()> redo,
                     std::function<void()> forget = {});
  static bool IsOpen();
  // Of the open transaction: above 0, and another one for each. 0 while none is open.
  static unsigned GetOpenNumber();
};
