/*
 * Finds who answers when an object is asked for an interface, and makes objects and their
 * extensions on demand. Registrations fill one Dictionary for the process, and those that can
 * change an answer raise its generation. QueryInterface goes to the object's VekObjectKind, which
 * flattens the dictionary for one late type and class again once the generation has moved on; the
 * Answer found there yields the address of the interface. Extensions are kept in the VekBindings
 * of their object and deleted with it. References are counted on the object, not on its
 * extensions.
 */
#include "platform/runtime/components.h"

#include <atomic>
#include <cstring>
#include <map>
#include <mutex>
#include <typeinfo>
#include <unordered_map>

#include "platform/runtime/errors.h"
#include "platform/runtime/lists.h"

namespace {

// The factory gets the object and the extension that shall answer, null for the object itself, and
// returns the address of the interface, or null to leave the question to the next candidate.
struct DictionaryEntry {
  VekMetaClass* interfaceClass;
  VekFactory factory;
};

// Finds names without making a string of each that is asked for.
struct TextHash : std::hash<std::string_view> {
  using is_transparent = void;
};

// All that was registered. The objects in it live until the process ends.
struct Dictionary {
  // Recursive, because functions that hold it call others that take it: FindOrCreate calls
  // SetExtensionOf, and ListOfSupportingClasses calls Find and KindOf.
  std::recursive_mutex lock;
  std::vector<VekMetaClass*> classes;  // in the order of registration
  std::unordered_map<std::string, VekMetaClass*, TextHash, std::equal_to<>> byName;
  std::unordered_map<const VekMetaClass*, std::vector<DictionaryEntry>> entries;
  std::unordered_map<std::string, std::vector<VekMetaClass*>> extensions;  // by late type or class name
  std::unordered_map<std::string, std::string> lateTypeBases;
  std::vector<std::string> lateTypes;  // in the order in which they were named first
  std::unordered_map<std::string, VekBaseUnknown* (*)()> creations;
  // Held by pointer and never erased, so that metaclasses and objects can keep the address of
  // their kind.
  std::map<std::pair<std::string, const VekMetaClass*>, std::unique_ptr<VekObjectKind>> kinds;
  std::unordered_map<std::uint64_t, VekMetaClass*> classesById;  // without interfaces
  unsigned generation = 1;  // grows with each registration, so that flattened kinds know that they are old

  static Dictionary& Get() {
    // Made at the first use and not destroyed at exit, so that static objects can use it in
    // whatever order they come and go.
    static Dictionary& dictionary = *new Dictionary;
    return dictionary;
  }

  void AddLateType(const std::string& name) {
    if (name == VekNull || name.empty()) return;
    for (const std::string& known : lateTypes)
      if (known == name) return;
    lateTypes.push_back(name);
  }
};

// An extension that is being made learns its object before its constructor runs.
thread_local VekBaseUnknown* objectBeingExtended = nullptr;

// What was entered under the hash of an interface's identifier.
template <class T>
class KeyTable {
 public:
  T* Find(std::uint64_t key) const {
    if (entries_.empty()) return nullptr;
    // In a table of 4, key 6 starts at slot 2, goes on to 3 and wraps to 0. An empty slot ends the
    // search, and its null item is the result.
    for (std::size_t i = key;; ++i) {
      const Entry& entry = entries_[i & (entries_.size() - 1)];
      if (entry.key == key || !entry.item) return entry.item;
    }
  }

  void Add(std::uint64_t key, T* item) {
    // Grows at three quarters, so at least one slot stays empty; without it, Find would circle
    // forever over a key that is not there. Sizes go 0, 4, 8: the fourth item finds 3 of 4 slots
    // used and doubles the table.
    if (used_ * 4 >= entries_.size() * 3) {
      std::vector<Entry> old(entries_.empty() ? 4 : entries_.size() * 2);
      // After the swap `old` has the former entries. Each is added anew, since its slot depends on
      // the size of the table.
      old.swap(entries_);
      used_ = 0;
      for (const Entry& entry : old)
        if (entry.item) Add(entry.key, entry.item);
    }
    std::size_t i = key & (entries_.size() - 1);
    while (entries_[i].item) i = (i + 1) & (entries_.size() - 1);
    entries_[i] = {key, item};
    ++used_;
  }

 private:
  struct Entry {
    std::uint64_t key = 0;
    T* item = nullptr;
  };
  std::vector<Entry> entries_;  // open addressing; the size is a power of two
  unsigned used_ = 0;
};

}  // namespace

// What the objects of one late type and class answer, flattened: one probe finds it.
class VekObjectKind {
 public:
  VekObjectKind(std::string lateType, VekMetaClass* objectClass)
      : lateType_(std::move(lateType)), objectClass_(objectClass) {}

  struct Candidate {
    VekFactory factory;
    VekMetaClass* extension;  // null when the object answers by itself
  };
  class Answer {
   public:
    std::vector<Candidate> candidates;  // the most special first
    bool conditional = false;

    // Where the object answers; null when it does not. Nearly all do as the first one did, and little is read
    // of them: thousands come from memory.
    void* FindIn(VekBaseUnknown* object) {
      // Pairs with the release in SearchIn: who sees the class also sees `extension_` and
      // `offset_`. The factory is skipped, but WhoAnswers still makes the extension for an object
      // that doesn't have it yet.
      const std::type_info* known = exactClass_.load(std::memory_order_acquire);
      return known && *known == typeid(*object)
                 ? reinterpret_cast<char*>(WhoAnswers(object, extension_)) + offset_
                 : SearchIn(object);
    }

   private:
    static VekBaseUnknown* WhoAnswers(VekBaseUnknown* object, VekMetaClass* extension) {
      return extension ? object->Extension(extension) : object;
    }
    void* SearchIn(VekBaseUnknown* object);

    // Of the first object that answered, and of all others like it.
    std::atomic<const std::type_info*> exactClass_ = nullptr;
    VekMetaClass* extension_ = nullptr;
    std::ptrdiff_t offset_ = 0;  // of the interface
  };

  // A kind starts at generation 0 and the dictionary at 1, so the first question flattens. The
  // pointer is good only until the next flattening, which throws all answers away.
  Answer* Find(const IID& iid) {
    if (generation_ != Dictionary::Get().generation) Flatten();
    return byKey_.Find(iid.Hash());
  }

  // The extension that is of this class, null when no extension of these objects is.
  VekMetaClass* FindExtension(const VekMetaClass* wanted) {
    if (generation_ != Dictionary::Get().generation) Flatten();
    for (VekMetaClass* extension : extensions_)
      if (extension->IsAKindOf(wanted->GetName())) return extension;
    return nullptr;
  }

  const std::string& LateType() const { return lateType_; }

  bool IsAKindOf(const char* name) const {
    return !lateType_.empty() && VekLateType::IsDerivedFrom(lateType_.c_str(), name);
  }

 private:
  // The order of the three loops is the priority of the candidates: first the extensions of the
  // late type and its bases, then the object's own class and its bases, last the extensions made
  // for those classes.
  void Flatten() {
    Dictionary& dictionary = Dictionary::Get();
    std::lock_guard guard(dictionary.lock);
    answers_.clear();
    byKey_ = {};
    extensions_.clear();
    for (std::string type = lateType_; !type.empty(); type = BaseOf(type)) AddExtensionsOf(type);
    for (VekMetaClass* level = objectClass_; level; level = level->GetBase()) AddEntriesOf(level, nullptr);
    for (VekMetaClass* level = objectClass_; level; level = level->GetBase())
      AddExtensionsOf(level->GetName());
    // The table points into the nodes of `answers_`, which stay where they are when the map grows.
    // That is why both are emptied together above.
    for (auto& [key, answer] : answers_) byKey_.Add(key, &answer);
    generation_ = dictionary.generation;
  }

  static std::string BaseOf(const std::string& type) {
    auto& bases = Dictionary::Get().lateTypeBases;
    auto found = bases.find(type);
    return found == bases.end() ? std::string() : found->second;
  }

  void AddExtensionsOf(const std::string& type) {
    auto& extensions = Dictionary::Get().extensions;
    auto found = extensions.find(type);
    if (found == extensions.end()) return;
    extensions_.insert(extensions_.end(), found->second.begin(), found->second.end());
    // An interface entered for a base of the extension is answered too, but by the extension
    // itself: it is `extension` that gets made, not `level`.
    for (VekMetaClass* extension : found->second)
      for (VekMetaClass* level = extension; level; level = level->GetBase()) AddEntriesOf(level, extension);
  }

  void AddEntriesOf(VekMetaClass* implementation, VekMetaClass* extension) {
    // The brackets add an empty list for an implementation without entries, so this changes the
    // dictionary and needs the lock that Flatten holds.
    for (const DictionaryEntry& entry : Dictionary::Get().entries[implementation]) {
      Answer& answer = answers_[entry.interfaceClass->GetId().Hash()];
      answer.candidates.push_back({entry.factory, extension});
      // One conditional extension is enough to keep SearchIn from remembering an answer, because
      // the next object of the same class may fail the condition.
      answer.conditional |= extension && extension->condition;
    }
  }

  std::string lateType_;
  VekMetaClass* objectClass_;
  unsigned generation_ = 0;
  std::unordered_map<std::uint64_t, Answer> answers_;
  KeyTable<Answer> byKey_;
  std::vector<VekMetaClass*> extensions_;
};

// The extensions of one object, in the order in which they were made: they follow in the same piece of
// memory. Few objects have more than three, which are read from one line of it.
struct alignas(16) VekBindings {
  struct Extension {
    const VekMetaClass* kind;
    VekBaseUnknown* object;
  };
  explicit VekBindings(unsigned room) : room(room) {}
  // The extensions begin right behind this header. With 8-byte pointers it takes 16 bytes and each
  // extension 16, so the first block, with room for 3, has 64.
  Extension* begin() { return reinterpret_cast<Extension*>(this + 1); }
  Extension* end() { return begin() + size; }

  // With room for one more; what was there before moves.
  static VekBindings* MakeRoom(VekBindings* old) {
    if (old && old->size < old->room) return old;
    constexpr unsigned kLine = 4;  // extensions
    // Room goes 3, 7, 11: each step adds four extensions.
    const unsigned room = old ? old->room + kLine : kLine - 1;
    auto* next = new (::operator new(sizeof(VekBindings) + room * sizeof(Extension))) VekBindings(room);
    if (!old) return next;
    // The slot of the weak references moves along, so that those handed out before still learn of
    // the object's death.
    next->life = std::move(old->life);
    next->size = old->size;
    std::copy(old->begin(), old->end(), next->begin());
    Delete(old);
    return next;
  }
  static void Delete(VekBindings* bindings) {
    std::destroy_at(bindings);
    ::operator delete(bindings);
  }

  std::unique_ptr<std::shared_ptr<VekBaseUnknown*>> life;  // for weak references
  unsigned size = 0;
  const unsigned room;
};

// Asks the candidates in order until one gives an address. A condition is tested before the
// factory runs, so a refused extension isn't made for nothing.
void* VekObjectKind::Answer::SearchIn(VekBaseUnknown* object) {
  for (const Candidate& candidate : candidates) {
    if (candidate.extension && candidate.extension->condition && !candidate.extension->condition(object))
      continue;
    void* found = candidate.factory(object, candidate.extension);
    if (!found) continue;
    std::lock_guard guard(Dictionary::Get().lock);
    // Only the first class to answer is remembered. Objects of other classes come here each time,
    // since the interface may lie elsewhere in them.
    if (!conditional && !exactClass_) {
      extension_ = candidate.extension;
      // Measured from whoever answers, the object or its extension: an interface 16 bytes into an
      // extension gives 16, and FindIn adds that to the extension of the next object.
      offset_ = static_cast<char*>(found) - reinterpret_cast<char*>(WhoAnswers(object, extension_));
      // Stored last, because a reader takes the class as the sign that the two fields above are
      // ready.
      exactClass_.store(&typeid(*object), std::memory_order_release);
    }
    return found;
  }
  return nullptr;
}

// ---- VekBaseUnknown ----

VekBaseUnknown::VekBaseUnknown() : owner_(std::exchange(objectBeingExtended, nullptr)) {}

VekBaseUnknown::~VekBaseUnknown() {
  if (!bindings_) return;
  // Covers objects that are deleted without Release, and weak references first made while the
  // extensions were dying.
  if (bindings_->life) **bindings_->life = nullptr;
  VekBindings::Delete(bindings_);
}

// On an extension this releases the object it belongs to. Returns the references that are left.
unsigned VekBaseUnknown::Release() {
  VekBaseUnknown* object = Object();
  if (--object->count_ > 0) return object->count_;
  object->count_ = 1u << 30;  // handles made while the object dies must not delete it again
  // Done before the extensions die, so that weak references no longer lead to an object that is
  // half gone.
  if (object->bindings_ && object->bindings_->life) **object->bindings_->life = nullptr;
  // The last one first. What they still ask for while they die may make others.
  while (object->bindings_ && object->bindings_->size)
    delete object->bindings_->begin()[--object->bindings_->size].object;
  // Its extensions are gone by now; the destructor only frees the block that held them.
  delete object;
  return 0;
}

// With room for one more.
VekBindings& VekBaseUnknown::Bindings() {
  bindings_ = VekBindings::MakeRoom(bindings_);
  return *bindings_;
}

// On success the caller owns one reference, counted on the object even when an extension answers.
// `out` is null on E_NOINTERFACE.
HRESULT VekBaseUnknown::QueryInterface(const IID& iid, void** out) {
  if (!out) return E_INVALIDARG;
  *out = nullptr;
  VekBaseUnknown* object = Object();
  if (iid == IID_IUnknown) {
    *out = object;
  } else if (VekObjectKind::Answer* answer = object->Kind()->Find(iid)) {
    *out = answer->FindIn(object);
  }
  // Classes are tried only when no interface was found.
  if (!*out) *out = FindClass(iid);
  if (!*out) return E_NOINTERFACE;
  object->AddRef();
  return S_OK;
}

// An object can be asked for one of its classes, too: its own, or that of an extension.
void* VekBaseUnknown::FindClass(const IID& iid) {
  auto& classes = Dictionary::Get().classesById;
  auto wanted = classes.find(iid.Hash());
  if (wanted == classes.end() || !wanted->second->cast) return nullptr;
  VekBaseUnknown* object = Object();
  // The object's own class goes first; an extension is looked for, and made if need be, only when
  // that cast fails.
  if (void* own = wanted->second->cast(object)) return own;
  VekMetaClass* extension = object->Kind()->FindExtension(wanted->second);
  return extension ? wanted->second->cast(object->Extension(extension)) : nullptr;
}

// The caller owns the reference that the other overload added. Null for an unknown name as well as
// for an interface that the object lacks.
VekBaseUnknown* VekBaseUnknown::QueryInterface(const char* interfaceName) {
  if (!interfaceName) return nullptr;
  VekMetaClass* wanted = VekMetaClass::Find(interfaceName);
  void* out = nullptr;
  if (!wanted || FAILED(QueryInterface(wanted->GetId(), &out))) return nullptr;
  // `out` is the address of the interface, which need not be that of its VekBaseUnknown.
  return wanted->fromInterface ? wanted->fromInterface(out) : static_cast<VekBaseUnknown*>(out);
}

bool VekBaseUnknown::Supports(const IID& iid) {
  void* answer = nullptr;
  if (FAILED(QueryInterface(iid, &answer))) return false;
  // Gives back the reference that QueryInterface added. An extension made for the question stays
  // with the object.
  Release();
  return true;
}

// Returns the one extension of this class that the object has, and makes it at the first call. No
// reference is added: the object owns it.
VekBaseUnknown* VekBaseUnknown::Extension(VekMetaClass* extension) {
  VekBaseUnknown* object = Object();
  if (object->bindings_)
    for (const VekBindings::Extension& known : *object->bindings_)
      if (known.kind == extension) return known.object;
  if (!extension->make) return nullptr;
  // The constructor of VekBaseUnknown takes this as its owner and clears it, so objects that the
  // extension creates as it is built don't become extensions too.
  objectBeingExtended = object;
  VekBaseUnknown* made = extension->make();
  // Needed when `make` built no new VekBaseUnknown: the next object made on this thread would
  // otherwise take this owner.
  objectBeingExtended = nullptr;
  // Asked for only after `make`, whose constructor may have added extensions of its own and so
  // moved the block.
  VekBindings& bindings = object->Bindings();
  *bindings.end() = {extension, made};
  ++bindings.size;
  return made;
}

// Compares the owning objects, so an object equals its extensions, and these equal each other.
int VekBaseUnknown::IsEqual(const VekBaseUnknown* other) const {
  return other && Object() == other->Object();
}

const char* VekBaseUnknown::IsA() const {
  const std::string& lateType = Object()->Kind()->LateType();
  return lateType.empty() ? GetMetaObject()->GetName() : lateType.c_str();
}

int VekBaseUnknown::IsAKindOf(const char* name) const {
  // Asks the class of this part first, then that of the object it belongs to, then the object's
  // late type with its bases.
  return name && (GetMetaObject()->IsAKindOf(name) || Object()->GetMetaObject()->IsAKindOf(name) ||
                  Object()->Kind()->IsAKindOf(name));
}
int VekBaseUnknown::IsAKindOf(const VekMetaClass* metaclass) const {
  return metaclass && IsAKindOf(metaclass->GetName());
}

VekMetaClass* VekBaseUnknown::MetaObject() {
  static VekMetaClass* meta =
      new VekMetaClass(IID_IUnknown, "VekBaseUnknown", nullptr, nullptr, VekStandalone);
  return meta;
}

VekObjectKind* VekBaseUnknown::Kind() const {
  return GetMetaObject()->KindOfPlainObjects();
}

void VekThrowNullHandle(const char* typeName) {
  (new VekNullHandleError(typeName))->raise();
  std::abort();
}

// All weak references to an object share one slot with its address. The object nulls it when it
// dies, and the slot itself lives as long as someone holds it. For an extension the slot is that
// of its owner.
VekBaseUnknown_WR::VekBaseUnknown_WR(VekBaseUnknown* object) {
  if (!object) return;
  object = object->Object();
  auto& life = object->Bindings().life;
  if (!life)
    life = std::make_unique<std::shared_ptr<VekBaseUnknown*>>(std::make_shared<VekBaseUnknown*>(object));
  life_ = *life;
}

// ---- VekMetaClass ----

VekMetaClass::VekMetaClass(const IID& iid, const char* name, VekMetaClass* base, VekMetaClass*, int kind)
    : name_(name), kind_(kind), base_(base), id_(iid) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  // Entered by name only: FindClass and ListOfSupportingClasses, which go through the other
  // tables, don't meet metaclasses made here.
  dictionary.byName.emplace(name_, this);
}

VekMetaClass* VekMetaClass::FindOrCreate(const char* className, int kind, VekMetaClass* base,
                                         const char* lateType, const char* framework, std::size_t size) {
  // A class that is known comes back as it is; the other arguments are then ignored.
  if (VekMetaClass* known = Find(className)) return known;
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  auto* meta = new VekMetaClass;
  meta->name_ = className;
  meta->kind_ = kind;
  meta->base_ = base;
  meta->framework_ = framework;
  meta->size_ = size;
  // Derived from the name, so that FindClass can find the class when an object is asked for it.
  meta->id_ = GUID::FromName(className);
  dictionary.byName.emplace(className, meta);
  dictionary.classes.push_back(meta);
  dictionary.classesById.emplace(meta->id_.Hash(), meta);
  meta->SetExtensionOf(lateType);
  return meta;
}

VekMetaClass* VekMetaClass::Find(const char* name) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  // The name must not be null; QueryInterface tests this before it calls.
  auto found = dictionary.byName.find(std::string_view(name));
  return found == dictionary.byName.end() ? nullptr : found->second;
}

void VekMetaClass::Lock() {
  Dictionary::Get().lock.lock();
}
void VekMetaClass::Unlock() {
  Dictionary::Get().lock.unlock();
}

// Null and VekNull mean no late type, and a repeated one changes nothing. A class can extend
// several, by one call for each.
void VekMetaClass::SetExtensionOf(const char* lateType) {
  if (!lateType || std::strcmp(lateType, VekNull) == 0) return;
  for (const std::string& known : lateTypes_)
    if (known == lateType) return;
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  lateTypes_.push_back(lateType);
  dictionary.extensions[lateType].push_back(this);
  dictionary.AddLateType(lateType);
  ++dictionary.generation;
}

int VekMetaClass::IsAKindOf(const char* name) const {
  for (const VekMetaClass* level = this; level; level = level->base_)
    if (level->name_ == name) return 1;
  return 0;
}

VekObjectKind* VekMetaClass::KindOfPlainObjects() {
  if (!kindOfPlainObjects_) kindOfPlainObjects_ = VekLateType::KindOf("", this);
  return kindOfPlainObjects_;
}

// The caller owns the list; null when the interface is unknown or nobody has an entry for it. An
// entry is enough here: with a particular object, a condition or factory may still refuse.
VekListVal<VekUnicodeString>* VekMetaClass::ListOfSupportingClasses(const char* interfaceName) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  VekMetaClass* wanted = Find(interfaceName);
  if (!wanted) return nullptr;
  auto names = std::make_unique<VekListVal<VekUnicodeString>>();
  // Classes that extend something are skipped, since they answer through the names they extend,
  // which the next loop asks.
  for (VekMetaClass* supporting : dictionary.classes)
    if (supporting->lateTypes_.empty() && VekLateType::KindOf("", supporting)->Find(wanted->GetId()))
      names->Append(supporting->GetName());
  for (const std::string& lateType : dictionary.lateTypes)
    if (VekLateType::KindOf(lateType.c_str(), VekBaseUnknown::MetaObject())->Find(wanted->GetId()))
      names->Append(lateType.c_str());
  // A class that has extensions stands among the late types as well, so both loops can name it.
  names->RemoveDuplicates();
  return names->Size() ? names.release() : nullptr;
}

// ---- Late types, dictionary, modules ----

void VekLateType::Derive(const char* name, const char* base) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  dictionary.AddLateType(name);
  // Refuses what would close a circle: once B derives from A, deriving A from B does nothing.
  // Flatten and IsDerivedFrom follow the bases to their end and would never stop. Otherwise a
  // later base replaces the former one.
  if (!base || !*base || std::strcmp(name, base) == 0 || IsDerivedFrom(base, name)) return;
  std::string& known = dictionary.lateTypeBases[name];
  if (known == base) return;
  known = base;
  ++dictionary.generation;
}

// A type counts as derived from itself; an empty name derives from nothing.
bool VekLateType::IsDerivedFrom(const char* name, const char* base) {
  auto& bases = Dictionary::Get().lateTypeBases;
  for (std::string type = name; !type.empty();) {
    if (type == base) return true;
    auto found = bases.find(type);
    if (found == bases.end()) return false;
    type = found->second;
  }
  return false;
}

bool VekLateType::IsKnown(const char* name) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  return std::find(dictionary.lateTypes.begin(), dictionary.lateTypes.end(), name) !=
         dictionary.lateTypes.end();
}

// One kind for each pair of name and class, shared by all such objects. It is made empty and
// flattened at its first question.
VekObjectKind* VekLateType::KindOf(const char* name, VekMetaClass* objectClass) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  std::unique_ptr<VekObjectKind>& kind = dictionary.kinds[{name, objectClass}];
  if (!kind) kind = std::make_unique<VekObjectKind>(name, objectClass);
  return kind.get();
}

VekFillDictionary::VekFillDictionary(VekMetaClass* implementation, VekMetaClass* interfaceClass,
                                     VekFactory factory, VekCondition condition, int) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  // The condition belongs to the implementation, not to this one interface: it holds for all its
  // interfaces, and a later registration without one leaves it in place.
  if (condition) implementation->condition = condition;
  dictionary.entries[implementation].push_back({interfaceClass, factory});
  ++dictionary.generation;
}

void VekFillDictionary::RegisterFunctionCreation(const char* className, VekBaseUnknown* (*create)()) {
  Dictionary& dictionary = Dictionary::Get();
  std::lock_guard guard(dictionary.lock);
  // The last registration of a name wins. Flattened kinds don't depend on it, so the generation
  // stays.
  dictionary.creations[className] = create;
}

static const VekOMModule* currentModule = nullptr;

VekOMModule::VekOMModule(const VekOMModuleInfo& info) {
  currentModule = this;
  // The registrations run in order, null entries are skipped, and Current() gives this module to
  // those that ask meanwhile.
  for (VekRegistration* entry = info.first; entry != info.end; ++entry)
    if (*entry) (*entry)();
  currentModule = nullptr;
}

const VekOMModule* VekOMModule::Current() {
  return currentModule;
}

VEK_MODULE()

HRESULT VekInstantiateComponent(const char* className, const IID& iid, void** out) {
  if (!className || !out) return E_INVALIDARG;
  *out = nullptr;
  Dictionary& dictionary = Dictionary::Get();
  VekBaseUnknown_var object;
  // A creation function goes first. Otherwise a name that something extends is enough to make a
  // VekObject of that late type; a name with neither gives E_FAIL.
  if (auto creation = dictionary.creations.find(className); creation != dictionary.creations.end())
    object = creation->second();
  else if (dictionary.extensions.count(className))
    object = new VekObject(className);
  return object ? object->QueryInterface(iid, out) : E_FAIL;
}

// A null name becomes the empty one, which has no extensions by late type, only those of
// VekBaseUnknown.
VekObject::VekObject(const char* lateType)
    : kind_(VekLateType::KindOf(lateType ? lateType : "", VekBaseUnknown::MetaObject())) {}
