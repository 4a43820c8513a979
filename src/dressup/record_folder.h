// A folder in the data store of the update monitor. While the monitor is off there is none, and nothing is
// recorded.
#pragma once

#include <memory>

#include "startup/update_monitor.h"

class RecordFolder {
 public:
  // Below the one of a stage.
  RecordFolder(const VekUnicodeString& name, const char* stage) { Open(name, stage); }
  RecordFolder(const VekUnicodeString& name, const RecordFolder& father) {
    if (father) Open(name, father.folder_.get());
  }
  explicit operator bool() const { return folder_ != nullptr; }

  void Add(const VekUnicodeString& key, int value) const {
    if (folder_) Monitor().AddInteger(key, value, folder_.get());
  }
  void Add(const VekUnicodeString& key, double value) const {
    if (folder_) Monitor().AddDouble(key, value, folder_.get());
  }
  void Add(const VekUnicodeString& key, const char* value) const {
    if (folder_) Monitor().AddString(key, VekUnicodeString(value), folder_.get());
  }

 private:
  static VekDftUpdateMonitor& Monitor() { return *VekDftUpdateMonitor::GetUpdateMonitor(); }
  template <class Father>
  void Open(const VekUnicodeString& name, Father father) {
    VekDftFolderToken* folder = nullptr;
    if (Monitor().IsActivated() && SUCCEEDED(Monitor().GetJsonFolder(name, father, &folder)))
      folder_.reset(folder);
  }

  std::unique_ptr<VekDftFolderToken> folder_;
};
