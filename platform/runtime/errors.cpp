#include "platform/runtime/errors.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>

#include "platform/runtime/system.h"

VEK_EXTENSION(VekError, VekStandalone, VekNull)
VEK_EXTENSION(VekNullHandleError, VekStandalone, VekNull)
VEK_EXTENSION(VekDrwError, VekStandalone, VekNull)

// ---- VekError ----

VekError::VekError(int number) : number_(number) {}
VekError::VekError(int number, const char* key, const char* catalog)
    : number_(number), key_(key), catalog_(catalog) {}
VekError::VekError(const char* key, const char* catalog) : key_(key), catalog_(catalog) {}

VekUnicodeString VekError::GetNLSMessage() const {
  return VekMsgCatalog::BuildMessage(catalog_, key_, parameters_.data(), GetNbNLSParameters(), key_);
}

VekUnicodeString VekError::GetNLSParameter(int position) const {
  return position >= 1 && position <= GetNbNLSParameters() ? parameters_[position - 1] : VekUnicodeString();
}

VekError* VekError::Setup(const char* file, int line) {
  file_ = file;
  line_ = line;
  return this;
}

HRESULT VekError::GetSourceFile(VekUnicodeString* file) const {
  if (!file) return E_INVALIDARG;
  if (file_.IsEmpty()) return E_FAIL;
  *file = file_;
  return S_OK;
}

static VekError_var& LastError() {
  static VekError_var& last = *new VekError_var;
  return last;
}

void VekError::Throw(VekError* error, const char* file, int line) {
  if (!error) return;
  VekUnicodeString known;
  if (FAILED(error->GetSourceFile(&known))) error->Setup(file, line);
  LastError() = error;
  error->OnBeforeThrow();
  error->raise();
}

VekError* VekError::VekGetLastError(HRESULT code, VekBaseUnknown*) {
  return FAILED(code) ? LastError().Get() : nullptr;
}

VekError* VekError::CloneSelf() const {
  return new VekError(*this);
}
void VekError::raise() {
  throw VekErrorPtr<VekError>(this);
}
void VekError::raise_ptr() {
  throw this;
}
void VekError::GetErrorTable(int* count, void** table) const {
  if (count) *count = 0;
  if (table) *table = nullptr;
}
void VekError::OnBeforeThrow() {}

VekNullHandleError::VekNullHandleError(const char* typeName) : VekError("EmptyHandle", "VekRuntime") {
  SetNLSParameters(1, typeName);
}

VekDrwError::VekDrwError(const char* key, const char* catalog, int) : VekError(key, catalog) {}
void VekDrwError::ThrowOrShow() {
  VekSysLogError(GetNLSMessage().ConvertToChar());
}

// ---- Assertions and logs ----

static std::vector<std::string>& ErrorLog() {
  static std::vector<std::string>& log = *new std::vector<std::string>;
  return log;
}

static void Log(const char* kind, const char* text) {
  constexpr std::size_t kKept = 1000;  // enough for tests, and no growth in a long session
  std::string line = text ? text : "";
  while (!line.empty() && line.back() == '\n') line.pop_back();
  std::fprintf(stderr, "%s%s\n", kind, line.c_str());
  if (ErrorLog().size() < kKept) ErrorLog().push_back(line);
}

void VekAssertionFailed(const char* kind, const char* expression, const char* file, int line) {
  char text[287];
  std::snprintf(text, sizeof text, ">> ASSERTION FAILED %.32s: %.40s [File: %.128s:%4d].<<\n", kind,
                expression, file, line);
  VekDevelopmentStage() ? VekSysLogAbend(text) : VekSysLogError(text);
}

void VekSysLogAbend(const char* text) {
  Log("Abnormal end: ", text);
}
void VekSysLogError(const char* text) {
  Log("Error: ", text);
}
std::vector<std::string> VekTakeErrorLog() {
  return std::exchange(ErrorLog(), {});
}

void VekFatalError(const char* text, const char* file, int line) {
  std::fprintf(stderr, "%s [%s:%d]\n", text ? text : "", file, line);
  std::abort();
}

// ---- Traces ----

static bool IsNamedInEnvironment(const char* name) {
  const char* channels = VekGetEnv("VEK_TRACE");
  if (!channels) return false;
  std::string list = std::string(",") + channels + ",";
  return list == ",*," || list.find("," + std::string(name) + ",") != std::string::npos;
}

VekTrace::VekTrace(const char* name, const char*, int, const char*, int)
    : active_(IsNamedInEnvironment(name)) {}

void VekTrace::TraPut(const void* pointer) const {
  char text[32];
  std::snprintf(text, sizeof text, "%p", pointer);
  Write(text, "");
}

void VekTrace::Write(const char* text, const char* end) const {
  if (active_) std::fprintf(stderr, "%s%s", text, end);
}

// ---- Messages ----

using Messages = std::map<std::string, std::string>;

static std::string Unescape(const std::string& text) {
  std::string out;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\\' && i + 1 < text.size() && text[i + 1] == 'n') {
      out += '\n';
      ++i;
    } else {
      out += text[i];
    }
  }
  return out;
}

// Instead of all others.
static VekUnicodeString TellMissingResources() {
  VekUnicodeString text = "The library draws nothing without its resources, which are missing in ";
  return text + VekGetResourceDirectory() + ". Install it anew, as a whole.";
}

static Messages ReadCatalog(const std::string& catalog) {
  Messages messages;
  if (catalog.find('/') != std::string::npos) return messages;  // a name, never a path
  std::ifstream file(VekGetResourceDirectory().ToStdString() + "messages/" + catalog + ".txt");
  for (std::string line; std::getline(file, line);) {
    std::size_t separator = line.find(" = ");
    if (line.empty() || line[0] == '#' || separator == std::string::npos) continue;
    std::string text = line.substr(separator + 3);
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
    messages[line.substr(0, separator)] = Unescape(text);
  }
  return messages;
}

VekUnicodeString VekMsgCatalog::BuildMessage(const VekUnicodeString& catalog, const VekUnicodeString& key,
                                             const VekUnicodeString* parameters, int count,
                                             const VekUnicodeString& defaultText) {
  static std::map<std::string, Messages>& catalogs = *new std::map<std::string, Messages>;
  auto known = catalogs.find(catalog.ToStdString());
  if (known == catalogs.end())
    known = catalogs.emplace(catalog.ToStdString(), ReadCatalog(catalog.ToStdString())).first;
  auto message = known->second.find(key.ToStdString());
  if (message == known->second.end()) return VekHasResources() ? defaultText : TellMissingResources();

  // One pass from left to right: a parameter that itself holds "{1}" stays as it is.
  const std::string& text = message->second;
  std::string out;
  for (std::size_t i = 0; i < text.size(); ++i) {
    bool placeholder = text[i] == '{' && i + 2 < text.size() && text[i + 1] >= '1' && text[i + 1] <= '9' &&
                       text[i + 2] == '}';
    if (!placeholder) {
      out += text[i];
      continue;
    }
    int number = text[i + 1] - '0';
    if (parameters && number <= count) out += parameters[number - 1].ToStdString();
    i += 2;
  }
  return out;
}
