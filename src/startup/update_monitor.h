// Opt-in diagnostics of view updates: how long each stage took, and what it worked on.
#pragma once

#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/system.h"
#include "startup/data_store.h"

class VekDftGenViewProperties;
VEK_HANDLES(VekIDftGenRequestWithMatrixInternal);
VEK_HANDLES(VekIDftGenUpdateBufferTree);
VEK_HANDLES(VekISpecObject);

// Sources of the generation that an outside tool can switch off for experiments, while monitoring is on.
struct VekDftUpdateInhibitor {
  enum Enum {
    SectionOperator = 1,
    DetailOperator = 2,
    BreakoutOperators = 3,
    DisciplineProvider = 4,
    GenericProviders = 5,
    ClientProviders = 6,
    ProviderOverload = 7,  // providers add requests, but replace none
  };
};

// Kinds of results that a generation request gives.
struct VekDftUpdatePublicResType {
  enum Enum { Hybrid, HybridTemporary, Exact, ExactTemporary, Light };
};

// A folder of the data store; the caller deletes it.
struct VekDftFolderToken {
  DataStore::Path path;
};

// A group of probes; the caller deletes it.
struct VekDftContextToken {
  VekOmxKeyString name;
};

// A running probe, from StartProbe to StopProbe.
struct VekDftProbeToken {
  VekOmxKeyString context, name;
  unsigned seconds = 0, ticks = 0;  // when it started
  VekDrwTimer timer;
};

// The one monitor of the process. While it is off, which is usual, its operations record and write nothing,
// and answer a failure. Callers need not ask first.
class VekDftUpdateMonitor : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDftUpdateMonitor)
 public:
  // Switched on by the environment when first asked for.
  static VekDftUpdateMonitor* GetUpdateMonitor();

  bool IsActivated() const { return activated_; }
  void SetActivation(bool on) { activated_ = on; }
  bool RawCPUExportState() const { return rawCpuExport_; }
  void SetRawCPUExport(bool on) { rawCpuExport_ = on; }
  bool DumpBodiesState() const { return dumpBodies_; }
  void SetDumpBodies(bool on) { dumpBodies_ = on; }

  // The view that is being updated, or null.
  HRESULT SetMonitoredObject(VekBaseUnknown* object);

  bool GetInhibitorState(VekDftUpdateInhibitor::Enum inhibitor) const;
  HRESULT SetInhibitorState(VekDftUpdateInhibitor::Enum inhibitor, bool on);

  // ---- Data store: a tree of folders, written to a file at the end of each update ----

  // Back to the seven empty folders of the stages.
  HRESULT InitStorage();
  // A folder of the store, or below another one; made when there is none.
  HRESULT GetJsonFolder(const VekUnicodeString& name, VekDftFolderToken** folder);
  HRESULT GetJsonFolder(const VekUnicodeString& name, const VekUnicodeString& parent,
                        VekDftFolderToken** folder);
  HRESULT GetJsonFolder(const VekUnicodeString& name, const VekDftFolderToken* parent,
                        VekDftFolderToken** folder);
  // A key that is added again holds the list of its values. All of them must be of one kind.
  HRESULT AddInteger(const VekUnicodeString& key, int value, const VekUnicodeString& folder);
  HRESULT AddDouble(const VekUnicodeString& key, double value, const VekUnicodeString& folder);
  HRESULT AddString(const VekUnicodeString& key, const VekUnicodeString& value,
                    const VekUnicodeString& folder);
  HRESULT AddInteger(const VekUnicodeString& key, int value, const VekDftFolderToken* folder);
  HRESULT AddDouble(const VekUnicodeString& key, double value, const VekDftFolderToken* folder);
  HRESULT AddString(const VekUnicodeString& key, const VekUnicodeString& value,
                    const VekDftFolderToken* folder);

  // ---- Probes ----

  HRESULT GetContext(const VekUnicodeString& name, VekDftContextToken** context);
  HRESULT StartProbe(const VekUnicodeString& name, const VekUnicodeString& context, VekDftProbeToken** probe);
  HRESULT StartProbe(const VekUnicodeString& name, const VekDftContextToken* context,
                     VekDftProbeToken** probe);
  // Deletes the token in every case. The null that a refused start leaves behind has no effect.
  HRESULT StopProbe(VekDftProbeToken* probe);

  // ---- Files, in the temporary directory ----

  // Both, at the end of an update.
  HRESULT ExportData();
  // "VekGDDataDump.json"; empties the store.
  HRESULT GenerateJsonFile();
  // "VekGDCPUDump.json" and, when asked for, the raw samples "VekGDRawCPUDump.json"; forgets the probes.
  HRESULT GenerateCPUReport();

  // ---- Dumps of what an update works on, into the data store ----

  // How the monitored view is generated, and the time.
  HRESULT DumpComputerData();
  HRESULT DumpGenerSpec(const VekDftGenViewProperties& properties);
  // What the user changed on generated items. `table`: the view's table of such changes.
  HRESULT DumpGMT(const VekISpecObject_var& table);
  // The products to generate, with their requests.
  HRESULT ProcessScanDump(const VekIDftGenUpdateBufferTree_var& tree);

  // What each request gives. The retrieval of 3D data calls these in this order: FolderGeneration; for each
  // request InitateResDump, then PublicResDump for each kind of results that it asked for;
  // FinalizePublicResDump. When bodies are dumped, they go to a folder of this update in the temporary
  // directory.
  void FolderGeneration();
  HRESULT InitateResDump(const VekIDftGenRequestWithMatrixInternal_var& request);
  HRESULT PublicResDump(const VekListValVekBaseUnknown_var& results, VekDftUpdatePublicResType::Enum kind,
                        HRESULT answer);
  HRESULT FinalizePublicResDump();

  // What the store holds now.
  VekOmxJsonObject GetStorage() const { return store_.ToJson(); }

 private:
  struct Sample {
    unsigned seconds, ticks;
    int processor, elapsed;  // milliseconds
    VekOmxKeyString probe;

    // In ticks of 10 microseconds.
    std::int64_t Start() const { return std::int64_t{seconds} * 100000 + ticks; }
    std::int64_t End() const { return Start() + std::int64_t{elapsed} * 100; }
  };
  struct Probe {
    VekOmxKeyString name;
    std::vector<Sample> samples;
  };
  struct Context {
    VekOmxKeyString name;
    std::vector<Probe> probes;
  };

  VekDftUpdateMonitor();
  void Dump(const char* stage, const char* key, VekOmxAny record);
  void DumpResBodies(const VekListValVekBaseUnknown_var& results, VekDftUpdatePublicResType::Enum kind,
                     const VekOmxJsonObject& request) const;
  HRESULT AddData(const VekOmxKeyString& key, const VekOmxAny& value, const VekDftFolderToken* folder);
  HRESULT AddData(const VekOmxKeyString& key, const VekOmxAny& value, const VekUnicodeString& folder);
  static std::vector<Sample> SortedSamples(const Context& context);
  static VekOmxJsonArray SortedProbesToMap(const Sample* first, const Sample* end, int parentProcessor);
  static VekOmxJsonObject Summary(const Probe& probe);

  bool activated_, rawCpuExport_, dumpBodies_;
  DataStore store_;
  std::vector<Context> contexts_;
  std::vector<VekOmxJsonObject> requests_;  // whose results are being dumped
  VekUnicodeString bodyFolder_;
  unsigned inhibitors_ = 0;
  VekBaseUnknown_var monitoredObject_;
};

// Measures a stage of the update for as long as it lives.
class UpdateProbe {
 public:
  explicit UpdateProbe(const char* stage) {
    VekDftUpdateMonitor::GetUpdateMonitor()->StartProbe(stage, "Global", &token_);
  }
  ~UpdateProbe() { VekDftUpdateMonitor::GetUpdateMonitor()->StopProbe(token_); }
  UpdateProbe(const UpdateProbe&) = delete;

 private:
  VekDftProbeToken* token_ = nullptr;
};
