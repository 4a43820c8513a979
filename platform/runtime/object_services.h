// Cut, copy and paste, removal, isolation, upgrade: what the platform does with objects, and asks them about
// it.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekDocument;
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekISpecAttrKey);

// ---- Cut, copy and paste ----

// A clipboard format: what kind of document the copies go to.
class VekFormat {
 public:
  explicit VekFormat(const char* name) : name_(name) {}
  // "VekPrtCont" (part), "VekDrwCont" (drawing), "Vek2DLDrwCont" and "VekTPSDrwCont"; null for any other
  // name. Lives until the process ends.
  static VekFormat* Find(const char* name);
  const VekUnicodeString& GetName() const { return name_; }

 private:
  VekUnicodeString name_;
};
using VekListPtrVekFormat = VekListPtr<VekFormat>;

// Sources and copies of one copy and paste, by object, whatever the interface.
class VekBaseUnknown_Associations {
 public:
  // A null copy says that the source is not copied.
  void SetAssociation(VekBaseUnknown* source, VekBaseUnknown* copy);
  // Without reference; null when the source is unknown or not copied.
  VekBaseUnknown* GetAssociated(VekBaseUnknown* source) const;
  bool IsAssociated(VekBaseUnknown* source) const;
  VekBaseUnknown* WasAssociatedTo(VekBaseUnknown* copy) const;
  // All copies, in the order in which they were made.
  VekListValVekBaseUnknown_var GetIsAssociatedTo() const;

 private:
  struct Pair {
    VekBaseUnknown_var source, copy;
  };
  std::vector<Pair> pairs_;
  std::unordered_map<VekBaseUnknown*, std::size_t> bySource_, byCopy_;
};

// Answered by whatever can be copied, and by containers. Create and Update answer 1 when done, 0 when not.
class VekICutAndPastable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICutAndPastable)
  using Objects = VekListValVekBaseUnknown_var;
  virtual void ListExtractFormats(VekListPtrVekFormat& formats) = 0;
  virtual int BoundaryExtract(Objects& objects, Objects* more, VekFormat* format) = 0;
  virtual int Extract(Objects& extracted, const Objects& objects, VekFormat* format) = 0;
  virtual void ListPasteFormats(VekListPtrVekFormat& formats) = 0;
  // Copies the extracted objects, with their components and links, to where the first target path leads: into
  // this container. Paths are VekPathElement; `pasted` receives one an object.
  virtual int Paste(const Objects& extracted, const Objects* targetPaths, VekFormat* format,
                    Objects& pasted) = 0;
  // Copies this object and associates it with its copy, or with null when it is not to be copied.
  virtual int Create(VekBaseUnknown_Associations& copies, VekFormat* format) = 0;
  // Called on each copy once all are made. Format and landing list, path elements of where the copies land,
  // may be null.
  virtual int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) = 0;
  virtual void ListLinkFormats(VekListPtrVekFormat& formats) = 0;
  virtual int Link(Objects& linked, const Objects& objects, VekFormat* format) = 0;
  virtual void ListRemoveFormats(VekListPtrVekFormat& formats) = 0;
  virtual int BoundaryRemove(Objects& objects, Objects* more, VekFormat* format) = 0;
  virtual int Remove(const Objects& objects, VekFormat* format) = 0;
};
VEK_HANDLES(VekICutAndPastable);

class VekCCP_global_services {
 public:
  // Type of the copy in progress: 0 plain; bits 4, 8 and 16 keep generated items out; 3 during a duplication.
  static unsigned GetCCPType();
  static void SetCCPType(unsigned type);
};

class VekDbiCCPToolbox {
 public:
  // Other than 0 when the format is that of the object's own kind of document.
  static int IsFormatNative(VekBaseUnknown* object, VekFormat* format);
};

// The document that the running paste copies from; null when none runs. Without reference.
VekDocument* VekGetSourceDocument();
// For whoever runs a paste: names its source document as long as it lives.
class VekPasteSource {
 public:
  explicit VekPasteSource(VekDocument* document);
  VekPasteSource(const VekPasteSource&) = delete;
  ~VekPasteSource();

 private:
  VekDocument* outer_;
};
// The document's container of a kind ("VekDrwCont"), asked for the interface; null when it has none. Without
// reference.
VekIContainer* VekGetApplicativeContainer(VekDocument* document, const char* kind, const IID& iid);

// Asked before the platform cuts or copies an object: 1 allows it, and the message says why not. The first
// argument is not read.
class VekICCPable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICCPable)
  virtual HRESULT CanBeDeleted(VekBaseUnknown*, int& allowed, VekUnicodeString& message) = 0;
  virtual HRESULT CanBeCopied(VekBaseUnknown*, int& allowed, VekUnicodeString& message) = 0;
};
VEK_HANDLES(VekICCPable);

// ---- Removal, isolation, upgrade ----

class VekIDbiApplicativeRemove : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDbiApplicativeRemove)
  // Called with 0 when an application removes the feature, while it is still whole.
  virtual HRESULT OnRemove(int flag) = 0;
};
VEK_HANDLES(VekIDbiApplicativeRemove);

class VekIBreakExternal : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIBreakExternal)
  // Called after a link to another document was cut.
  virtual HRESULT OnBreakExternal() = 0;
};
VEK_HANDLES(VekIBreakExternal);

class VekIIsolate : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIIsolate)
  // Makes the element independent of its source; what takes its place is appended to the list.
  virtual HRESULT Isolate(VekListValVekBaseUnknown_var* created = nullptr) = 0;
};
VEK_HANDLES(VekIIsolate);

class VekIUpgrade : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIUpgrade)
  // Brings an object made by an older version to the current algorithms.
  virtual void Upgrade(int = 0) = 0;
};
VEK_HANDLES(VekIUpgrade);

class VekIIcon : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIIcon)
  virtual HRESULT GetIconName(VekUnicodeString& name) = 0;
  virtual HRESULT SetIconName(const VekUnicodeString& name) = 0;
};
VEK_HANDLES(VekIIcon);

// An object, as a rule a connector, that follows a 3D source.
class VekIDbiSynchronizableObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDbiSynchronizableObject)
  // Keys of its links; may be none.
  virtual HRESULT GetKeys(VekListValVekISpecAttrKey& keys) = 0;
};
VEK_HANDLES(VekIDbiSynchronizableObject);
