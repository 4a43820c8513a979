// Objects with many faces: components, their interfaces, counted handles, and the dictionary that binds them.
#pragma once

#include <concepts>
#include <cstddef>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/runtime/values.h"

class VekMetaClass;
class VekObjectKind;
struct VekBindings;
template <class T>
class VekHandle;
template <class T>
class VekListVal;
template <class T>
class VekListPtr;

// Declares a component or interface with its handle and lists, so that headers need not include its own.
#define VEK_HANDLES(Type)                                \
  class Type;                                            \
  using Type##_var = VekHandle<Type>;                    \
  using VekListVal##Type = VekListVal<Type##_var>;       \
  using VekListVal##Type##_var = VekListVal<Type##_var>; \
  using VekListPtr##Type = VekListPtr<Type>

VEK_HANDLES(VekBaseUnknown);
using IUnknown = VekBaseUnknown;

// Virtual base of every interface and component.
//
// An extension shares the count and the identity of the object that it extends, so any interface of an object
// leads to every other one. Objects live in handles only: a new object has no reference yet, and dies when
// the last handle lets go. A constructor must therefore make no handle on its own object.
class VekBaseUnknown {
 public:
  VekBaseUnknown();
  VekBaseUnknown(const VekBaseUnknown&) : VekBaseUnknown() {}  // a copy is an object of its own
  VekBaseUnknown& operator=(const VekBaseUnknown&) { return *this; }
  virtual ~VekBaseUnknown();

  // 0 with a reference for the caller, E_NOINTERFACE and null when the object does not answer.
  HRESULT QueryInterface(const IID& iid, void** out);
  // The same by name: with a reference, null when the object does not answer.
  VekBaseUnknown* QueryInterface(const char* interfaceName);
  bool Supports(const IID& iid);

  // Called by handles only.
  unsigned AddRef() { return ++Object()->count_; }
  unsigned Release();

  // Without reference. Level 0: the object itself, one pointer for all its interfaces and extensions.
  // Level 1: the component that answers this interface, castable to its class.
  VekBaseUnknown* GetImpl(int level = 0) { return level == 0 ? Object() : this; }
  // 1 when both are the same object, whatever the interface.
  virtual int IsEqual(const VekBaseUnknown* other) const;
  // Other than 0 once the feature or geometry behind was removed; the memory stays valid while referenced.
  virtual int IsNull() const { return owner_ ? owner_->IsNull() : 0; }

  static const char* ClassName() { return "VekBaseUnknown"; }
  static const IID& ClassId() { return IID_IUnknown; }
  static VekMetaClass* MetaObject();
  virtual VekMetaClass* GetMetaObject() const { return MetaObject(); }
  // Class name; of a feature or product object its late type.
  const char* IsA() const;
  // The class, its registered bases, the late type and the types that it derives from.
  int IsAKindOf(const char* name) const;
  int IsAKindOf(const VekMetaClass* metaclass) const;

  // The extension of this class on the object; made when it has none yet. Without reference.
  VekBaseUnknown* Extension(VekMetaClass* extension);

 protected:
  // Which interfaces the object answers. Objects of a late type of their own hand out that type's kind.
  virtual VekObjectKind* Kind() const;

 private:
  friend class VekBaseUnknown_WR;
  VekBaseUnknown* Object() { return owner_ ? owner_ : this; }
  const VekBaseUnknown* Object() const { return owner_ ? owner_ : this; }
  VekBindings& Bindings();
  void* FindClass(const IID& iid);

  VekBaseUnknown* owner_;            // the object that this extension extends
  VekBindings* bindings_ = nullptr;  // extensions of this object and what they answer, once there are any
  unsigned count_ = 0;
};

[[noreturn]] void VekThrowNullHandle(const char* typeName);

// A counted handle. Made or assigned from another object, it asks that object for its type and is empty when
// the object does not answer. Using an empty handle throws a VekNullHandleError.
template <class T>
class VekHandle {
 public:
  VekHandle() = default;
  VekHandle(std::nullptr_t) {}
  VekHandle(T* object) : object_(object) { Count(); }
  VekHandle(const VekHandle& other) : object_(other.object_) { Count(); }
  VekHandle(VekHandle&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
  VekHandle(U* object) : object_(Ask(object)) {}
  template <class U>
  VekHandle(const VekHandle<U>& other) : object_(Ask(other.Get())) {}
  ~VekHandle() { Let(); }

  VekHandle& operator=(VekHandle other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!object_) VekThrowNullHandle(T::ClassName());
    return *object_;
  }
  T* Get() const { return object_; }
  operator T*() const { return object_; }
  int IsEqual(const VekBaseUnknown* other) const { return object_ ? object_->IsEqual(other) : !other; }

  // Takes over the reference that a call hands out: `sheet->GetFormat(format.Receive())`.
  T** Receive() {
    Let();
    object_ = nullptr;
    return &object_;
  }
  // The same for calls that take an identifier: `object->QueryInterface(T::ClassId(), handle.ReceiveAny())`.
  // They answer a T* as void*, so the identifier must be that of this very T: nobody could tell another one.
  // The handle has it at once, also within the same expression.
  void** ReceiveAny() { return reinterpret_cast<void**>(Receive()); }
  // Hands a reference out, also into a void**. E_NOINTERFACE when the handle is empty.
  template <class U>
  HRESULT GiveTo(U** out) const {
    if (!out) return E_INVALIDARG;
    *out = object_;
    if (!object_) return E_NOINTERFACE;
    Count();
    return S_OK;
  }

 private:
  void Count() const {
    if (object_) object_->AddRef();
  }
  void Let() {
    if (object_) object_->Release();
  }
  template <class U>
  static T* Ask(U* object) {
    if constexpr (std::is_convertible_v<U*, T*>) {
      if (object) object->AddRef();
      return object;
    } else {
      void* answer = nullptr;
      if (object) object->QueryInterface(T::ClassId(), &answer);
      return static_cast<T*>(answer);
    }
  }

  T* object_ = nullptr;
};

inline constexpr std::nullptr_t NULL_var = nullptr;

namespace vek {
inline bool SameObject(const VekBaseUnknown* a, const VekBaseUnknown* b) {
  return a == b || (a && b && a->IsEqual(b));
}
}  // namespace vek

// Two handles are equal when they hold the same object, whatever the interface.
template <class T, class U>
bool operator==(const VekHandle<T>& a, const VekHandle<U>& b) {
  return vek::SameObject(a.Get(), b.Get());
}
template <class T, std::derived_from<VekBaseUnknown> U>
bool operator==(const VekHandle<T>& a, U* b) {
  return vek::SameObject(a.Get(), b);
}
template <class T>
bool operator==(const VekHandle<T>& a, std::nullptr_t) {
  return !a.Get();
}

// A weak reference: empty once the object died.
class VekBaseUnknown_WR {
 public:
  VekBaseUnknown_WR() = default;
  explicit VekBaseUnknown_WR(VekBaseUnknown* object);
  VekBaseUnknown_var Get() const { return life_ ? *life_ : nullptr; }

 private:
  std::shared_ptr<VekBaseUnknown*> life_;
};

template <class Class>
Class* VekSysDynamicCast(VekBaseUnknown* object) {
  return dynamic_cast<Class*>(object);
}

// Kinds of registered classes.
enum ENUMTypeOfClass {
  VekStandalone = 1,        // a component of its own
  VekDataExtension = 2,     // extension with data: its fields live as long as the object
  VekCodeExtension = 3,     // extension without data
  VekDirectExtension = 4,   // as 3, registered as derived from its interface
  VekRequestExtension = 5,  // generation request of a 3D late type
  VekInterface = 8,
};

// Late type of standalone components; extensions reach such a component by its class name.
inline constexpr char VekNull[] = "VekNull";

using VekCondition = int (*)(VekBaseUnknown* object);
// Answers the interface of `object`, cast to it; `extension` is the class to find or make on the object, null
// when the object answers by itself.
using VekFactory = void* (*)(VekBaseUnknown* object, VekMetaClass* extension);

// What is known of a class. Built on first use, kept until the process ends.
class VekMetaClass {
 public:
  // Of an interface.
  VekMetaClass(const IID& iid, const char* name, VekMetaClass* base, VekMetaClass* second = nullptr,
               int kind = VekInterface);
  static VekMetaClass* FindOrCreate(const char* className, int kind, VekMetaClass* base, const char* lateType,
                                    const char* framework, std::size_t size);
  static VekMetaClass* Find(const char* name);
  static void Lock();
  static void Unlock();

  // A further late type that this class extends, also after the class was built.
  void SetExtensionOf(const char* lateType);
  void SetFWname(const char* framework) { framework_ = framework; }
  const char* GetName() const { return name_.c_str(); }
  const char* GetFWname() const { return framework_.c_str(); }
  int GetKind() const { return kind_; }
  std::size_t GetSize() const { return size_; }
  VekMetaClass* GetBase() const { return base_; }
  const IID& GetId() const { return id_; }
  int IsAKindOf(const char* name) const;

  // Every class and late type that answers the interface, in a stable order; null when none. The caller
  // deletes the list.
  static VekListVal<VekUnicodeString>* ListOfSupportingClasses(const char* interfaceName);
  // What objects of this class answer that have no late type.
  VekObjectKind* KindOfPlainObjects();

  // Set by the registration macros.
  VekBaseUnknown* (*make)() = nullptr;                // null for classes without default constructor
  void* (*cast)(VekBaseUnknown*) = nullptr;           // the object as this class, null when it is another
  VekBaseUnknown* (*fromInterface)(void*) = nullptr;  // back from a pointer that `QueryInterface` gave
  VekCondition condition = nullptr;                   // asked at each binding of this extension

 private:
  VekMetaClass() = default;
  std::string name_, framework_ = "Plendor";
  int kind_ = VekStandalone;
  VekMetaClass* base_ = nullptr;
  std::size_t size_ = 0;
  IID id_;
  std::vector<std::string> lateTypes_;
  VekObjectKind* kindOfPlainObjects_ = nullptr;
};

// Late types: names by which extensions reach the objects of a feature or product type.
struct VekLateType {
  // `name` has the extensions of `base` too. Declaring the same again changes nothing.
  static void Derive(const char* name, const char* base);
  static bool IsDerivedFrom(const char* name, const char* base);
  // Whether any extension or base was ever declared for it. Ask before you make an object of a name that
  // comes from a document.
  static bool IsKnown(const char* name);
  // What objects of this late type and this class answer; kept until the process ends.
  static VekObjectKind* KindOf(const char* name, VekMetaClass* objectClass);
};

// One registration, done by its constructor.
struct VekFillDictionary {
  VekFillDictionary(VekMetaClass* implementation, VekMetaClass* interfaceClass, VekFactory factory,
                    VekCondition condition = nullptr, int = 1);
  static void RegisterFunctionCreation(const char* className, VekBaseUnknown* (*create)());
};

// The module of a library: names its table of registrations, which is walked when the module is made.
class VekOMModule;
using VekRegistration = const VekOMModule* (*)();
struct VekOMModuleInfo {
  VekRegistration* first;
  VekRegistration* end;
};
class VekOMModule {
 public:
  explicit VekOMModule(const VekOMModuleInfo& info);
  // The module whose table is being walked.
  static const VekOMModule* Current();
};

// Makes a component through its creation function, or an object of that late type, and asks it for the
// interface. Fails when the name or the interface is unknown; never loads a library by name.
HRESULT VekInstantiateComponent(const char* className, const IID& iid, void** out);

// An object of a late type that is known by name only. It answers what that type's extensions answer.
class VekObject : public VekBaseUnknown {
 public:
  explicit VekObject(const char* lateType);

 protected:
  VekObjectKind* Kind() const override { return kind_; }

 private:
  VekObjectKind* kind_;
};

// ---- Registration: a class states its facts once, in its own .cpp file ----

// In the body of an interface of the platform; its identifier follows from its name. A second argument names
// the interface that it derives from, when objects are asked whether they are a kind of that one.
#define VEK_DECLARE_INTERFACE(...) VEK_DECLARE_INTERFACE_(__VA_ARGS__, VekBaseUnknown, )
#define VEK_DECLARE_INTERFACE_(Interface, Base, ...)                                \
 public:                                                                            \
  static const char* ClassName() {                                                  \
    return #Interface;                                                              \
  }                                                                                 \
  static const IID& ClassId() {                                                     \
    static constexpr IID id = GUID::FromName(#Interface);                           \
    return id;                                                                      \
  }                                                                                 \
  static VekMetaClass* MetaObject() {                                               \
    static VekMetaClass* meta = vek::BuildInterface<Interface>(Base::MetaObject()); \
    return meta;                                                                    \
  }

// In the body of an interface of the library, whose identifier VEK_INTERFACE gives in one .cpp file.
#define VEK_DECLARE_OWN_INTERFACE(Interface) \
 public:                                     \
  static const char* ClassName() {           \
    return #Interface;                       \
  }                                          \
  static const IID& ClassId();               \
  static VekMetaClass* MetaObject();

#define VEK_INTERFACE(Interface, identifier)                      \
  extern const IID IID_##Interface;                               \
  constexpr IID IID_##Interface{identifier};                      \
  const IID& Interface::ClassId() {                               \
    return IID_##Interface;                                       \
  }                                                               \
  VekMetaClass* Interface::MetaObject() {                         \
    static VekMetaClass* meta = vek::BuildInterface<Interface>(); \
    return meta;                                                  \
  }                                                               \
  VEK_REGISTRATION(Register##Interface, Interface::MetaObject())

// In the body of a component or extension; the second argument names its base component when it has one.
#define VEK_COMPONENT(...) VEK_COMPONENT_(__VA_ARGS__, VekBaseUnknown, )
#define VEK_COMPONENT_(Class, Base, ...)         \
 public:                                         \
  using VekBaseComponent = Base;                 \
  static const char* ClassName() {               \
    return #Class;                               \
  }                                              \
  static const IID& ClassId() {                  \
    return MetaObject()->GetId();                \
  }                                              \
  static VekMetaClass* MetaObject();             \
  VekMetaClass* GetMetaObject() const override { \
    return MetaObject();                         \
  }                                              \
                                                 \
 private:

// In the .cpp file: what kind of class it is and which late types it extends, VekNull for none.
#define VEK_EXTENSION(Class, kind, ...)                                                  \
  VekMetaClass* Class::MetaObject() {                                                    \
    static VekMetaClass* meta = vek::BuildMetaClass<Class>(#Class, kind, {__VA_ARGS__}); \
    return meta;                                                                         \
  }                                                                                      \
  VEK_REGISTRATION(RegisterClass##Class, Class::MetaObject())

// One interface that the class answers. The exported factory bears both names by which hosts look factories
// up.
#define VEK_ANSWERS(Class, Interface)                                                             \
  extern "C" void* CreateTIE##Interface##Class(VekBaseUnknown* object, VekMetaClass* extension) { \
    return vek::Bind<Class, Interface>(object, extension);                                        \
  }                                                                                               \
  extern "C" void* CreateBOA##Interface##Class(VekBaseUnknown*, VekMetaClass*)                    \
      __attribute__((alias("CreateTIE" #Interface #Class)));                                      \
  VEK_REGISTRATION(                                                                               \
      Register##Interface##Class,                                                                 \
      VekFillDictionary(Class::MetaObject(), Interface::MetaObject(), CreateTIE##Interface##Class))

// The class can be made by its name.
#define VEK_CREATES(Class)                                                               \
  VEK_REGISTRATION(RegisterCreation##Class, VekFillDictionary::RegisterFunctionCreation( \
                                                #Class, []() -> VekBaseUnknown* { return new Class; }))

// `function` decides at each binding whether the extension answers: 1 yes, 0 no. It takes the object, or
// nothing.
#define VEK_PRECONDITION(Extension, function) \
  VEK_REGISTRATION(RegisterPrecondition##Extension, vek::SetCondition<function>(Extension::MetaObject()))

#define VEK_REGISTRATION(name, action) \
  static const VekOMModule* name() {   \
    static_cast<void>(action);         \
    return VekOMModule::Current();     \
  }                                    \
  __attribute__((section("vek_registrations"), used)) static VekRegistration name##Entry = name;

// Once in every library or program that registers classes; made before its other globals.
#define VEK_MODULE()                                                                                  \
  extern "C" __attribute__((visibility("hidden"), weak)) VekRegistration __start_vek_registrations[]; \
  extern "C" __attribute__((visibility("hidden"), weak)) VekRegistration __stop_vek_registrations[];  \
  __attribute__((init_priority(101))) static const VekOMModule theModule(                             \
      {__start_vek_registrations, __stop_vek_registrations});

namespace vek {

template <class Interface>
VekMetaClass* BuildInterface(VekMetaClass* base = VekBaseUnknown::MetaObject()) {
  auto* meta = new VekMetaClass(Interface::ClassId(), Interface::ClassName(), base);
  meta->fromInterface = [](void* face) -> VekBaseUnknown* { return static_cast<Interface*>(face); };
  return meta;
}

template <class Class>
VekMetaClass* BuildMetaClass(const char* name, int kind, std::initializer_list<const char*> lateTypes) {
  VekMetaClass::Lock();
  VekMetaClass* meta =
      VekMetaClass::FindOrCreate(name, kind, Class::VekBaseComponent::MetaObject(),
                                 lateTypes.size() ? *lateTypes.begin() : VekNull, "Plendor", sizeof(Class));
  for (const char* lateType : lateTypes)
    if (lateType != *lateTypes.begin()) meta->SetExtensionOf(lateType);
  meta->cast = [](VekBaseUnknown* object) -> void* { return dynamic_cast<Class*>(object); };
  if constexpr (std::is_default_constructible_v<Class> && !std::is_abstract_v<Class>)
    meta->make = []() -> VekBaseUnknown* { return new Class; };
  VekMetaClass::Unlock();
  return meta;
}

template <class Class, class Interface>
void* Bind(VekBaseUnknown* object, VekMetaClass* extension) {
  VekBaseUnknown* component = extension ? object->Extension(extension) : object;
  return static_cast<Interface*>(dynamic_cast<Class*>(component));
}

template <auto function>
VekMetaClass* SetCondition(VekMetaClass* extension) {
  if constexpr (std::is_invocable_v<decltype(function), VekBaseUnknown*>)
    extension->condition = [](VekBaseUnknown* object) -> int { return function(object); };
  else
    extension->condition = [](VekBaseUnknown*) -> int { return function(); };
  return extension;
}

}  // namespace vek

// Answered by every feature and geometric object.
class LifeCycleObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(LifeCycleObject)
  // Deletes the feature, or takes the geometry out of its factory. The memory stays valid while it is
  // referenced.
  virtual void remove(int mode = 0) = 0;
};
VEK_HANDLES(LifeCycleObject);
