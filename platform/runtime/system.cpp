#include "platform/runtime/system.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>

// ---- Environment ----

const char* VekGetEnv(const char* name) {
  return std::getenv(name);
}

HRESULT VekGetEnvValue(const char* name, char** out) {
  const char* value = std::getenv(name);
  if (!out) return E_INVALIDARG;
  if (!value) return E_FAIL;
  *out = strdup(value);
  return S_OK;
}

int VekPutEnv(const char* assignment) {
  const char* equals = std::strchr(assignment, '=');
  if (!equals) return -1;
  return setenv(std::string(assignment, equals).c_str(), equals + 1, 1);
}

int VekDevelopmentStage() {
  static const bool isAsked = std::getenv("VEK_DEVELOPMENT");
  return isAsked;
}
int VekGetBatchMode() {
  return 1;
}

// ---- Settings ----

VekSysSettingRepository* VekSysSettingRepository::GetRepository(const char* name, int, int, void*) {
  static VekSysSettingRepository& drafting = *new VekSysSettingRepository;
  return name && std::strcmp(name, "DraftingOptions") == 0 ? &drafting : nullptr;
}

int VekSysSettingRepository::ReadSetting(const char* key, double* value, int count) const {
  for (const auto& [known, setting] : settings_)
    if (value && count > 0 && known == key) {
      *value = setting;
      return 1;
    }
  return 0;
}

int VekSysSettingRepository::ReadSetting(const char* key, int* value, int count) const {
  double number = 0;
  if (!value || !ReadSetting(key, &number, count)) return 0;
  *value = static_cast<int>(number);
  return 1;
}

void VekSysSettingRepository::WriteSetting(const char* key, double value) {
  RemoveSetting(key);
  settings_.emplace_back(key, value);
}

void VekSysSettingRepository::RemoveSetting(const char* key) {
  std::erase_if(settings_, [&](const auto& setting) { return setting.first == key; });
}

VekListValVekUnicodeString* VekStdServices::GetStandardFiles(const char* kind) {
  std::vector<std::string> names;
  std::error_code error;
  std::filesystem::path folder = VekGetResourceDirectory().ToStdString() + "standards/" + kind;
  for (const auto& file : std::filesystem::directory_iterator(folder, error))
    if (file.path().extension() == ".xml") names.push_back(file.path().filename());
  if (names.empty()) return nullptr;
  std::sort(names.begin(), names.end());
  auto* list = new VekListValVekUnicodeString;
  for (const std::string& name : names) list->Append(name);
  return list;
}

// ---- Time ----

template <class Clock>
static std::int64_t Microseconds() {
  return std::chrono::duration_cast<std::chrono::microseconds>(Clock::now().time_since_epoch()).count();
}

static std::int64_t ProcessorMicroseconds() {
  timespec time{};
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return std::int64_t{time.tv_sec} * 1000000 + time.tv_nsec / 1000;
}

void VekGetCurrentTime(unsigned& seconds, unsigned& ticks) {
  std::int64_t now = Microseconds<std::chrono::system_clock>();
  seconds = static_cast<unsigned>(now / 1000000);
  ticks = static_cast<unsigned>(now % 1000000 / 10);
}

// A handle is the time at which the timer was started, in milliseconds since the first one and from 1:
// nothing to keep.
static unsigned MillisecondsSinceFirst() {
  static const std::int64_t first = Microseconds<std::chrono::steady_clock>();
  return static_cast<unsigned>((Microseconds<std::chrono::steady_clock>() - first) / 1000) + 1;
}
unsigned VekResetTimes(unsigned) {
  return MillisecondsSinceFirst();
}
void VekGetTimes(unsigned handle, unsigned& elapsed, unsigned& seconds) {
  elapsed = MillisecondsSinceFirst() - handle;
  seconds = elapsed / 1000;
}

void VekDrwTimer::Start() {
  if (running_) return;
  running_ = true;
  elapsedStart_ = Microseconds<std::chrono::steady_clock>();
  processorStart_ = ProcessorMicroseconds();
}

void VekDrwTimer::Stop() {
  if (!running_) return;
  running_ = false;
  processor_ += ProcessorMicroseconds() - processorStart_;
  elapsed_ += Microseconds<std::chrono::steady_clock>() - elapsedStart_;
}

// ---- Files ----

// A folder of that name may be somebody else's trap: only one that belongs to the user alone will do.
static bool IsPrivateFolder(const char* path) {
  struct stat status{};
  return lstat(path, &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
         (status.st_mode & 077) == 0;
}

VekUnicodeString VekGetTempDirectory() {
  const char* root = std::getenv("TMPDIR");
  std::string path = (root && *root ? std::string(root) : "/tmp") + "/plendor-" + std::to_string(geteuid());
  mkdir(path.c_str(), 0700);
  if (IsPrivateFolder(path.c_str())) return path + "/";

  static const std::string own = [&path] {
    std::string made = path + "-XXXXXX";
    return mkdtemp(made.data()) ? made + "/" : std::string("./");
  }();
  return own;
}

HRESULT VekCreateDirectory(const VekUnicodeString& path) {
  if (mkdir(path.ConvertToChar(), 0700) == 0) return S_OK;
  std::error_code error;
  return errno == EEXIST && std::filesystem::is_directory(path.ToStdString(), error) ? S_OK : E_FAIL;
}

// Looked up while the library is loaded: its path may count from the folder that the program started in.
static const std::string kResources = [] {
  Dl_info library{};
  dladdr(reinterpret_cast<void*>(&VekGetResourceDirectory), &library);
  std::error_code error;
  const std::filesystem::path file = std::filesystem::canonical(library.dli_fname, error);
  return (file.parent_path() / RESOURCES).lexically_normal().string();
}();

VekUnicodeString VekGetResourceDirectory() {
  return kResources;
}

bool VekHasResources() {
  std::error_code error;
  return std::filesystem::exists(kResources + "messages", error) &&
         std::filesystem::exists(kResources + "standards", error);
}

HRESULT VekOmxTextStream::Open(const VekUnicodeString& path) {
  Close();
  file_ = open(path.ConvertToChar(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600);
  return file_ >= 0 ? S_OK : E_FAIL;
}

HRESULT VekOmxTextStream::Write(const VekUnicodeString& text) {
  const std::string& bytes = text.ToStdString();
  for (std::size_t written = 0; written < bytes.size();) {
    ssize_t count = write(file_, bytes.data() + written, bytes.size() - written);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return E_FAIL;
    written += static_cast<std::size_t>(count);
  }
  return file_ >= 0 ? S_OK : E_FAIL;
}

void VekOmxTextStream::Close() {
  if (file_ >= 0) close(file_);
  file_ = -1;
}
