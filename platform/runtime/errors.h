// Errors, assertions, logs, traces and messages.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

template <class Error>
class VekErrorPtr;

// How bad an error is.
enum VekErrorSeverity : int {
  VekErrorUnrated = 0,
  VekErrorCritical = 1,
  VekErrorFatal = 2,
  VekErrorWarning = 3,
  VekErrorInformation = 4,
};

// Base of all errors: number, message key with its catalog and parameters, severity, source position.
//
// Errors are C++ exceptions: `try { … } catch (const VekErrorPtr<VekError>& error) { …; throw; }`. A handler
// of a base class catches its derived errors too. They are no std::exception, and a program that catches none
// ends without a word.
class VekError : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekError)
 public:
  explicit VekError(int number);
  VekError(int number, const char* key, const char* catalog);
  VekError(const char* key, const char* catalog);
  VekError(const VekError&) = default;

  // The catalog's text with the parameters put in; the key itself when the catalog lacks it.
  VekUnicodeString GetNLSMessage() const;
  VekUnicodeString GetMsgId() const { return key_; }
  VekUnicodeString GetNLSCatalog() const { return catalog_; }
  int GetNumber() const { return number_; }

  template <class... Text>
  void SetNLSParameters(int count, const Text&... texts) {
    SetNLSParameterList({VekUnicodeString(texts)...});
    parameters_.resize(std::min<std::size_t>(parameters_.size(), std::max(count, 0)));
  }
  void SetNLSParameterList(std::vector<VekUnicodeString> texts) { parameters_ = std::move(texts); }
  int GetNbNLSParameters() const { return static_cast<int>(parameters_.size()); }
  // From 1; empty past the end.
  VekUnicodeString GetNLSParameter(int position) const;

  // A VekErrorSeverity.
  void SetInformationOnErrorType(int severity) { severity_ = severity; }
  int GetInformationOnErrorType() const { return severity_; }

  VekError* Setup(const char* file, int line);
  // E_FAIL when no source file is known.
  HRESULT GetSourceFile(VekUnicodeString* file) const;
  void SetSourceFile(const VekUnicodeString& file) { file_ = file; }
  int GetSourceLine() const { return line_; }  // -1 when unset
  void SetSourceLine(int line) { line_ = line; }

  static void Throw(VekError* error, const char* file, int line);
  // The last error thrown for a result code, or null. Without reference.
  static VekError* VekGetLastError(HRESULT code, VekBaseUnknown* object = nullptr);

  virtual VekError* CloneSelf() const;
  virtual void raise();      // throws the error in a VekErrorPtr of its class
  virtual void raise_ptr();  // throws the bare pointer
  virtual void GetErrorTable(int* count, void** table) const;
  virtual void OnBeforeThrow();

 private:
  int number_ = 0, severity_ = VekErrorUnrated, line_ = -1;
  VekUnicodeString key_, catalog_, file_;
  std::vector<VekUnicodeString> parameters_;
};
VEK_HANDLES(VekError);

#define VekThrow(error) VekError::Throw(error, __FILE__, __LINE__)

// What `raise` throws: counts the error, and is caught by handlers of every base class of it.
template <>
class VekErrorPtr<VekError> {
 public:
  VekErrorPtr(VekError* error) : error_(error) {}
  VekError* operator->() const { return error_.Get(); }
  VekError& operator*() const { return *error_; }
  VekError* Get() const { return error_.Get(); }

 private:
  VekError_var error_;
};
template <class Error>
class VekErrorPtr : public VekErrorPtr<typename Error::VekBaseComponent> {
  using Base = VekErrorPtr<typename Error::VekBaseComponent>;

 public:
  VekErrorPtr(Error* error) : Base(error) {}
  Error* operator->() const { return Get(); }
  Error& operator*() const { return *Get(); }
  Error* Get() const { return static_cast<Error*>(Base::Get()); }
};

// In the body of a class derived from VekError, instead of VEK_COMPONENT: it clones and throws itself as what
// it is.
#define VEK_ERROR(Class, Base)           \
  VEK_COMPONENT(Class, Base)             \
 public:                                 \
  VekError* CloneSelf() const override { \
    return new Class(*this);             \
  }                                      \
  void raise() override {                \
    throw VekErrorPtr<Class>(this);      \
  }                                      \
  void raise_ptr() override {            \
    throw this;                          \
  }                                      \
                                         \
 private:

// A call through an empty handle.
class VekNullHandleError : public VekError {
  VEK_ERROR(VekNullHandleError, VekError)
 public:
  explicit VekNullHandleError(const char* typeName);
};

// A drafting error. A key that the catalog lacks is itself the text.
class VekDrwError : public VekError {
  VEK_ERROR(VekDrwError, VekError)
 public:
  VekDrwError(const char* key, const char* catalog, int behaviour = 0);
  // Writes the message to the log and returns: no panel opens in batch, callers go on.
  void ThrowOrShow();
};

// False reports the broken invariant and goes on.
#define VekAssert(condition) \
  ((condition) ? true : (VekAssertionFailed("BOOL IS FALSE", "", __FILE__, __LINE__), false))
void VekAssertionFailed(const char* kind, const char* expression, const char* file, int line);

// One line in the error log, which goes to the standard error stream.
void VekSysLogAbend(const char* text = nullptr);
void VekSysLogError(const char* text);
// The lines logged since the last call, for tests.
std::vector<std::string> VekTakeErrorLog();
// Writes the text and stops the process.
[[noreturn]] void VekFatalError(const char* text, const char* file, int line);

// A trace channel, silent unless switched on. Ask IsActive before you build a text.
class VekTrace {
 public:
  VekTrace(const char* name, const char* description, int mode = 0, const char* destination = "STDERR",
           int size = 1024);
  // VEK_TRACE in the environment names the channels to switch on, separated by commas, "*" for all.
  bool IsActive(int level = 0) const { return active_; }

  void TraPut(const VekUnicodeString& text) const { Write(text, ""); }
  void TraPut(const char* text) const { Write(text, ""); }
  void TraPut(int value) const { Write(VekUnicodeString().BuildFromNum(value), ""); }
  void TraPut(const void* pointer) const;
  void TraPutLN(const VekUnicodeString& text) const { Write(text, "\n"); }
  void TraPutLN(const char* text = "") const { Write(text, "\n"); }
  void TraPutLN(int value) const { Write(VekUnicodeString().BuildFromNum(value), "\n"); }
  void TraPutX(int, const VekUnicodeString& text) const { Write(text, ""); }
  void TraPutX(int, const char* text) const { Write(text, ""); }
  void TraPutXLN(int, const VekUnicodeString& text) const { Write(text, "\n"); }
  void TraPutXLN(int, const char* text) const { Write(text, "\n"); }

 private:
  void Write(const VekUnicodeString& text, const char* end) const { Write(text.ConvertToChar(), end); }
  void Write(const char* text, const char* end) const;
  bool active_;
};

// Texts for the user, by catalog and key: "resources/messages/<catalog>.txt" holds a line "key = text" for
// each.
// "{1}" stands for the first parameter, "\n" for a new line. A text in quotes keeps the blanks at its ends.
class VekMsgCatalog {
 public:
  // The default text when the catalog or the key is missing.
  static VekUnicodeString BuildMessage(const VekUnicodeString& catalog, const VekUnicodeString& key,
                                       const VekUnicodeString* parameters = nullptr, int count = 0,
                                       const VekUnicodeString& defaultText = "");
};
