/*
 * Collects what an update reports about itself and writes it to JSON files in the temporary
 * directory. One shared monitor keeps two separate stores: a tree of folders for data, addressed
 * by tokens that hold a path, and a list of contexts with probes and their timed samples.
 * StartProbe hands out a token that carries the running timer, and StopProbe turns it into a
 * sample. ExportData writes both stores and empties them, so each export covers what came in since
 * the one before. When the monitor is off, collecting and exporting calls return a failure code
 * and record nothing.
 */
#include "startup/update_monitor.h"

#include <algorithm>

#include "platform/runtime/errors.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDftUpdateMonitor, VekStandalone, VekNull)

static const char* const kStages[] = {"Clean",          "Scan", "PreProcessing", "HLR",
                                      "PostProcessing", "Visu", "Other"};

// Made on the first call; C++ guarantees that only one thread builds a local static. The handle
// keeps the monitor, so callers do not own the pointer.
VekDftUpdateMonitor* VekDftUpdateMonitor::GetUpdateMonitor() {
  static VekHandle<VekDftUpdateMonitor> monitor = new VekDftUpdateMonitor;
  return monitor;
}

// InitStorage gives the store its stage folders before the first record arrives.
VekDftUpdateMonitor::VekDftUpdateMonitor()
    : activated_(Switch::DFT_GDUpdateMonitored),
      rawCpuExport_(Switch::DFT_GDUpdateMonitoreRawCpuExport),
      dumpBodies_(Switch::DFT_GDMonitorDumpBodies) {
  InitStorage();
}

HRESULT VekDftUpdateMonitor::SetMonitoredObject(VekBaseUnknown* object) {
  monitoredObject_ = object;
  return S_OK;
}

// One bit for each inhibitor. The remainder keeps the shift within 32 bits, so values that differ
// by 32 share a bit. With inhibitors_ at 8, inhibitor 3 gives 8 >> 3 & 1, which is 1. When the
// monitor is off nothing is inhibited.
bool VekDftUpdateMonitor::GetInhibitorState(VekDftUpdateInhibitor::Enum inhibitor) const {
  return activated_ && (inhibitors_ >> (inhibitor % 32) & 1);
}

HRESULT VekDftUpdateMonitor::SetInhibitorState(VekDftUpdateInhibitor::Enum inhibitor, bool on) {
  if (!activated_) return E_INVALIDARG;
  unsigned bit = 1u << (inhibitor % 32);
  inhibitors_ = on ? inhibitors_ | bit : inhibitors_ & ~bit;
  return S_OK;
}

// ---- Data store ----

void VekDftUpdateMonitor::Dump(const char* stage, const char* key, VekOmxAny record) {
  // Does not ask whether the monitor is active; the dumping methods do that before they come here.
  store_.Set({stage}, key, std::move(record));
}

HRESULT VekDftUpdateMonitor::InitStorage() {
  // Also the reset after an export. Folder tokens hold names and no pointer into the store, so one
  // that a caller still has does not dangle.
  store_ = DataStore();
  for (const char* stage : kStages) store_.MakeFolder({stage});
  return S_OK;
}

// An empty path stands for the root. The local token may go on return, because the overload called
// here copies it.
HRESULT VekDftUpdateMonitor::GetJsonFolder(const VekUnicodeString& name, VekDftFolderToken** folder) {
  VekDftFolderToken root;
  return GetJsonFolder(name, &root, folder);
}

// Both names start from the root: "Views" with parent "Scan" gives the path Scan, Views. The
// parent's token is only needed in between and is deleted on every way out.
HRESULT VekDftUpdateMonitor::GetJsonFolder(const VekUnicodeString& name, const VekUnicodeString& parent,
                                           VekDftFolderToken** folder) {
  VekDftFolderToken* parentFolder = nullptr;
  HRESULT rc = GetJsonFolder(parent, &parentFolder);
  std::unique_ptr<VekDftFolderToken> owner(parentFolder);
  return FAILED(rc) ? rc : GetJsonFolder(name, parentFolder, folder);
}

HRESULT VekDftUpdateMonitor::GetJsonFolder(const VekUnicodeString& name, const VekDftFolderToken* parent,
                                           VekDftFolderToken** folder) {
  if (!activated_) return E_FAIL;
  if (!VekAssert(parent && folder)) return E_UNEXPECTED;
  // The path of the parent plus the new name. The token passes to the caller, who has to delete
  // it, only once the folder exists; on failure it is freed here.
  auto made = std::make_unique<VekDftFolderToken>(*parent);
  made->path.push_back(name);
  if (!store_.MakeFolder(made->path)) return E_FAIL;
  *folder = made.release();
  return S_OK;
}

HRESULT VekDftUpdateMonitor::AddData(const VekOmxKeyString& key, const VekOmxAny& value,
                                     const VekDftFolderToken* folder) {
  if (!activated_) return E_FAIL;
  if (!VekAssert(folder)) return E_UNEXPECTED;
  return store_.Add(folder->path, key, value);
}

HRESULT VekDftUpdateMonitor::AddData(const VekOmxKeyString& key, const VekOmxAny& value,
                                     const VekUnicodeString& folder) {
  // The name means a folder directly below the root. Any failure comes back as E_FAIL, whereas the
  // overload with a token passes on the code it got.
  VekDftFolderToken* token = nullptr;
  HRESULT rc = GetJsonFolder(folder, &token);
  std::unique_ptr<VekDftFolderToken> owner(token);
  return FAILED(rc) || FAILED(AddData(key, value, token)) ? E_FAIL : S_OK;
}

// This and the five functions below only fix the type of the value and forward to AddData; the
// last argument decides which overload is meant.
HRESULT VekDftUpdateMonitor::AddInteger(const VekUnicodeString& key, int value,
                                        const VekUnicodeString& folder) {
  return AddData(key, value, folder);
}
HRESULT VekDftUpdateMonitor::AddDouble(const VekUnicodeString& key, double value,
                                       const VekUnicodeString& folder) {
  return AddData(key, value, folder);
}
HRESULT VekDftUpdateMonitor::AddString(const VekUnicodeString& key, const VekUnicodeString& value,
                                       const VekUnicodeString& folder) {
  return AddData(key, value, folder);
}
HRESULT VekDftUpdateMonitor::AddInteger(const VekUnicodeString& key, int value,
                                        const VekDftFolderToken* folder) {
  return AddData(key, value, folder);
}
HRESULT VekDftUpdateMonitor::AddDouble(const VekUnicodeString& key, double value,
                                       const VekDftFolderToken* folder) {
  return AddData(key, value, folder);
}
HRESULT VekDftUpdateMonitor::AddString(const VekUnicodeString& key, const VekUnicodeString& value,
                                       const VekDftFolderToken* folder) {
  return AddData(key, value, folder);
}

// ---- Probes ----

template <class Named>
static Named& FindOrAdd(std::vector<Named>& list, const VekOmxKeyString& name) {
  // Keeps the order of first use, which the reports follow. The reference is valid only until the
  // list grows.
  auto known = std::find_if(list.begin(), list.end(), [&](const Named& item) { return item.name == name; });
  return known != list.end() ? *known : list.emplace_back(Named{name, {}});
}

HRESULT VekDftUpdateMonitor::GetContext(const VekUnicodeString& name, VekDftContextToken** context) {
  if (!activated_) return E_FAIL;
  if (!VekAssert(context)) return E_UNEXPECTED;
  // Registers the name at once, so a context without samples still appears in the report.
  FindOrAdd(contexts_, name);
  *context = new VekDftContextToken{name};
  return S_OK;
}

HRESULT VekDftUpdateMonitor::StartProbe(const VekUnicodeString& name, const VekUnicodeString& context,
                                        VekDftProbeToken** probe) {
  if (!activated_) return E_INVALIDARG;
  // A token on the stack will do, since the probe copies the name of its context.
  VekDftContextToken token{context};
  return FAILED(StartProbe(name, &token, probe)) ? E_FAIL : S_OK;
}

HRESULT VekDftUpdateMonitor::StartProbe(const VekUnicodeString& name, const VekDftContextToken* context,
                                        VekDftProbeToken** probe) {
  if (!activated_) return E_FAIL;
  if (!VekAssert(context && probe)) return E_UNEXPECTED;
  FindOrAdd(contexts_, context->name);
  *probe = new VekDftProbeToken{context->name, name, 0, 0, {}};
  VekGetCurrentTime((*probe)->seconds, (*probe)->ticks);
  (*probe)->timer.Start();  // last, so that the monitor's own work is not measured
  return S_OK;
}

HRESULT VekDftUpdateMonitor::StopProbe(VekDftProbeToken* probe) {
  if (!probe) return E_FAIL;
  // Stopped before anything else, so that the bookkeeping below is not measured.
  probe->timer.Stop();
  // The token is used up here, even when the monitor is off; the caller must not touch it again.
  std::unique_ptr<VekDftProbeToken> owner(probe);
  if (!activated_) return E_FAIL;
  // A probe is entered when it stops, not when it starts, so each one listed has at least one
  // sample, which Summary relies on. Looking up by name also lets a probe that ran across an
  // export find its context again.
  FindOrAdd(FindOrAdd(contexts_, probe->context).probes, probe->name)
      .samples.push_back(
          {probe->seconds, probe->ticks, probe->timer.GetCPU(), probe->timer.GetElapsed(), probe->name});
  return S_OK;
}

// ---- Reports ----

static void WriteFile(const char* name, const VekOmxJsonObject& content) {
  VekOmxTextStream file;
  if (SUCCEEDED(file.Open(VekGetTempDirectory() + name))) file.Write(content.ToText());
}

HRESULT VekDftUpdateMonitor::ExportData() {
  if (!activated_) return E_FAIL;
  GenerateJsonFile();
  GenerateCPUReport();
  return S_OK;
}

HRESULT VekDftUpdateMonitor::GenerateJsonFile() {
  if (!activated_) return E_INVALIDARG;
  WriteFile("VekGDDataDump.json", GetStorage());
  return InitStorage();
}

HRESULT VekDftUpdateMonitor::GenerateCPUReport() {
  if (!activated_) return E_INVALIDARG;
  VekOmxJsonObject trees, summaries, rawSamples;
  for (const Context& context : contexts_) {
    // Sorted once for both uses: the tree needs this order, and the raw samples are listed in it.
    std::vector<Sample> samples = SortedSamples(context);
    trees.Set(context.name, SortedProbesToMap(samples.data(), samples.data() + samples.size(), 0));

    VekOmxJsonObject summary;
    for (const Probe& probe : context.probes) summary.Set(probe.name, Summary(probe));
    summaries.Set(context.name, summary);

    VekOmxJsonArray raw;
    for (const Sample& sample : samples) {
      // A bare array, so readers go by position: seconds, ticks, processor time, elapsed time,
      // probe.
      VekOmxJsonArray values;
      for (const VekOmxAny& value :
           {VekOmxAny(sample.seconds), VekOmxAny(sample.ticks), VekOmxAny(sample.processor),
            VekOmxAny(sample.elapsed), VekOmxAny(sample.probe)})
        values.Append(value);
      raw.Append(values);
    }
    rawSamples.Set(context.name, raw);
  }
  VekOmxJsonObject report;
  report.Set("CPUMaps", trees);
  report.Set("ProbesData", summaries);
  WriteFile("VekGDCPUDump.json", report);
  if (rawCpuExport_) WriteFile("VekGDRawCPUDump.json", rawSamples);
  contexts_.clear();
  return S_OK;
}

// Of all probes, by the time when they started. At the same time the probe that was started first comes
// first, and of one probe the last sample.
std::vector<VekDftUpdateMonitor::Sample> VekDftUpdateMonitor::SortedSamples(const Context& context) {
  std::vector<Sample> samples;
  // Samples are stored in the order of stopping. When a probe runs inside itself the outer one
  // stops last; reversed, it comes first, and the stable sort keeps it there if both have the same
  // start. So it becomes the parent.
  for (const Probe& probe : context.probes)
    samples.insert(samples.end(), probe.samples.rbegin(), probe.samples.rend());
  std::stable_sort(samples.begin(), samples.end(),
                   [](const Sample& a, const Sample& b) { return a.Start() < b.Start(); });
  return samples;
}

// A sample that starts while another one runs is a child of it.
VekOmxJsonArray VekDftUpdateMonitor::SortedProbesToMap(const Sample* first, const Sample* end,
                                                       int parentProcessor) {
  // Needs samples sorted by start. With A from 0 to 100, B from 10 to 30, C from 20 to 25 and D
  // from 120, A takes B and C, the nested call puts C below B, and D stands beside A.
  VekOmxJsonArray nodes;
  while (first != end) {
    const Sample& sample = *first++;
    const Sample* children = first;
    while (first != end && first->Start() < sample.End()) ++first;

    VekOmxJsonObject node;
    node.Set("_probe", sample.probe);
    node.Set("_cpu", sample.processor);
    // Guards the division: no share is given at the top level or below a parent with no measured
    // processor time. 30 of 120 gives 25; 100LL keeps the product from overflowing an int.
    if (parentProcessor != 0)
      node.Set("_perCentCpu", static_cast<int>(sample.processor * 100LL / parentProcessor));
    if (children != first) node.Set("children", SortedProbesToMap(children, first, sample.processor));
    nodes.Append(node);
  }
  return nodes;
}

VekOmxJsonObject VekDftUpdateMonitor::Summary(const Probe& probe) {
  auto range = [&](int Sample::* time, const char* minimum, const char* maximum, const char* average,
                   VekOmxJsonObject& out) {
    // Starts from the first sample, so the list must not be empty. The sum is a double, so 3 and 4
    // average to 3.5.
    double sum = 0, least = probe.samples[0].*time, most = least;
    for (const Sample& sample : probe.samples) {
      sum += sample.*time;
      least = std::min<double>(least, sample.*time);
      most = std::max<double>(most, sample.*time);
    }
    out.Set(minimum, least);
    out.Set(maximum, most);
    out.Set(average, sum / probe.samples.size());
  };
  VekOmxJsonObject summary, elapsed;
  summary.Set("nbCall", static_cast<int>(probe.samples.size()));
  range(&Sample::processor, "minCPU", "maxCPU", "avgCPU", summary);
  range(&Sample::elapsed, "minElaps", "maxElaps", "avgElaps", elapsed);
  summary.Set("ElapsedTime", elapsed);
  return summary;
}
