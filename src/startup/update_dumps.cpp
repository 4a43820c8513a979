// What the update monitor writes down of the objects that an update works on.
#include <algorithm>

#include "interfaces/view_links.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/features/feature.h"
#include "platform/geometry/objects.h"
#include "platform/geometry/topology.h"
#include "platform/products/structure.h"
#include "platform/visualisation/representations.h"
#include "startup/update_monitor.h"

static VekUnicodeString AliasOf(VekBaseUnknown* object) {
  VekIAlias_var named = object;
  return named ? named->GetAlias() : VekUnicodeString();
}

// ---- Generation properties ----

template <class Recorded, class Property>
static void Add(VekOmxJsonObject& record, const char* key, const VekDftGenViewProperties& properties,
                HRESULT (VekDftGenViewProperties::*get)(Property&) const) {
  Property value{};
  if (SUCCEEDED((properties.*get)(value))) record.Set(key, static_cast<Recorded>(value));
}

// Some keys end in blanks: readers of these files look for them as they are.
HRESULT VekDftUpdateMonitor::DumpGenerSpec(const VekDftGenViewProperties& properties) {
  if (!activated_) return E_INVALIDARG;
  using P = VekDftGenViewProperties;
  VekOmxJsonObject record;
  bool first = false, second = false;
  Add<int>(record, "HiddenLinesMode", properties, &P::GetHiddenLinesMode);
  Add<int>(record, "AutoHiddenLinesMode ", properties, &P::GetAutoHiddenLinesMode);
  Add<int>(record, "CenterlineExtractionMode", properties, &P::GetCenterlineExtractionMode);
  Add<int>(record, "ThreadExtractionMode ", properties, &P::GetThreadExtractionMode);
  Add<int>(record, "AxisLineExtractionMode  ", properties, &P::GetAxisLineExtractionMode);
  if (SUCCEEDED(properties.GetWireframeExtractionMode(first, second))) {
    record.Set("WireframeExtractionMode", int{first});
    record.Set("WireframeAlwaysVisible", int{second});
  }
  Add<bool>(record, "3DPointExtractionMode", properties, &P::Get3DPointExtractionMode);
  Add<bool>(record, "OcclusionCullingMode", properties, &P::GetOcclusionCullingMode);
  Add<bool>(record, "2DLViewGenerationMode ", properties, &P::Get2DLViewGenerationMode);
  if (SUCCEEDED(properties.GetSpecificPropertiesForViewFrom3D(first, second))) {
    record.Set("SpecificPropertiesForViewFrom3D", first);
    record.Set("RedCrossOnAnnotation", second);
  }
  Add<bool>(record, "ClashDetectionMode", properties, &P::GetClashDetectionMode);
  Add<bool>(record, "Shadedbackground", properties, &P::GetShadedbackgroundForExact);
  Add<bool>(record, "PatternGenerationMode", properties, &P::GetPatternGenerationMode);
  Add<int>(record, "3DColorInheritance", properties, &P::Get3DColorInheritance);
  Add<int>(record, "SmoothEdgesGenerationMode", properties, &P::GetSmoothEdgesGenerationMode);
  Add<int>(record, "AnnCalloutGenerationMode", properties, &P::GetAnnCalloutGenerationMode);
  Add<int>(record, "3DPointsSymbol", properties, &P::Get3DPointsSymbol);
  Add<int>(record, "ApproximateParameters ", properties, &P::GetApproximateParameters);
  int red = 0, green = 0, blue = 0;
  if (SUCCEEDED(properties.GetBckColorPropertyForOp(first, red, green, blue))) {
    record.Set("BckColorProperty_Mode", first);
    if (first)
      record.Set("BckColorProperty_RGB", VekUnicodeString(std::to_string(red) + "," + std::to_string(green) +
                                                          "," + std::to_string(blue)));
  }
  Add<double>(record, "LimitBoundingBox", properties, &P::GetLimitRepSize);
  Dump("Other", "VekGenerSpec", record);
  return S_OK;
}

// ---- Scanned products ----

static VekOmxJsonObject RequestRecord(VekIDftGenRequestWithMatrix& request) {
  VekOmxJsonObject record;
  VekBaseUnknown_var object;
  if (FAILED(request.GetGenRequest(object)) || !object) return record;
  if (VekIAlias_var(object)) record.Set("Alias", AliasOf(object));
  if (VekISpecObject_var feature = object) {
    record.Set("specObjectName", feature->GetName());
    record.Set("specObjectType", feature->GetType());
  }
  if (VekINavigateObject_var navigable = object) {
    std::unique_ptr<VekListValVekUnicodeString> names(navigable->GetIdentificators());
    VekOmxJsonArray identificators;
    if (names)
      for (const VekUnicodeString& name : *names) identificators.Append(name);
    if (identificators.Size()) record.Set("NavigateObjIdentificators", identificators);
  }
  record.Set("getImpl0", object->GetImpl(0)->IsA());
  record.Set("getImpl1", object->GetImpl(1)->IsA());
  return record;
}

static VekOmxJsonObject NodeRecord(VekIDftGenUpdateBufferNode& node) {
  VekOmxJsonObject record;
  VekListValVekIDftGenRequestWithMatrix requests;
  node.GetGenRequests(requests);
  VekOmxJsonArray requestRecords;
  for (const VekIDftGenRequestWithMatrix_var& request : requests)
    if (request) requestRecords.Append(RequestRecord(*request));
  if (requestRecords.Size()) record.Set("_genRequests", requestRecords);

  VekListValVekBaseUnknown* list = nullptr;
  node.GetChildren(&list);
  std::unique_ptr<VekListValVekBaseUnknown> children(list);
  VekOmxJsonArray childRecords;
  if (children)
    for (const VekBaseUnknown_var& object : *children)
      if (VekIDftGenUpdateBufferNode_var child = object) childRecords.Append(NodeRecord(*child));
  if (childRecords.Size()) record.Set("children", childRecords);
  return record;
}

HRESULT VekDftUpdateMonitor::ProcessScanDump(const VekIDftGenUpdateBufferTree_var& tree) {
  if (!activated_) return E_INVALIDARG;
  VekBaseUnknown_var root;
  if (tree) tree->GetRootNode(root);
  VekIDftGenUpdateBufferNode_var node = root;
  Dump("Scan", "bufferTree", node ? NodeRecord(*node) : VekOmxJsonObject());
  return S_OK;
}

// ---- Results of requests ----

static constexpr char kPath[] = "PathElt", kFatherPath[] = "FatherPathElt";

// Takes the requests made under `father` from the front of the list: a request stands behind the one that it
// was made for.
static VekOmxJsonArray PublicResListToTree(std::vector<VekOmxJsonObject>& requests,
                                           const VekUnicodeString& father) {
  std::vector<VekOmxJsonObject> level;
  while (!requests.empty()) {
    VekUnicodeString madeFor = requests.front().Get(kFatherPath).GetText();
    if (madeFor == father) {
      level.push_back(requests.front());
      requests.erase(requests.begin());
    } else if (!level.empty() && level.back().Get(kPath).GetText() == madeFor) {
      level.back().Set("children", PublicResListToTree(requests, madeFor));
    } else {
      break;
    }
  }
  VekOmxJsonArray records;
  for (VekOmxJsonObject& request : level) {
    request.Remove(kPath);
    request.Remove(kFatherPath);
    records.Append(request);
  }
  return records;
}

HRESULT VekDftUpdateMonitor::InitateResDump(const VekIDftGenRequestWithMatrixInternal_var& request) {
  if (!activated_) return E_FAIL;
  VekOmxJsonObject entry;
  VekBaseUnknown_var object;
  if (request) request->GetGenRequest(object);
  if (VekIAlias_var(object)) entry.Set("GenReqAlias", AliasOf(object));
  if (object) entry.Set("GenReqImpl", object->GetImpl(1)->IsA());

  VekListValVekIPrdObject_var* list = nullptr;
  if (request) request->GetAbsolutePathOfInstances(&list);
  std::unique_ptr<VekListValVekIPrdObject_var> path(list);
  int length = path ? path->Size() : 0;
  if (length >= 1) entry.Set(kPath, AliasOf((*path)[length]));
  if (length >= 2) entry.Set(kFatherPath, AliasOf((*path)[length - 1]));
  requests_.push_back(entry);
  return S_OK;
}

HRESULT VekDftUpdateMonitor::PublicResDump(const VekListValVekBaseUnknown_var& results,
                                           VekDftUpdatePublicResType::Enum kind, HRESULT answer) {
  if (!activated_) return E_INVALIDARG;
  if (!VekAssert(!requests_.empty())) return E_UNEXPECTED;
  if (answer == E_NOTIMPL) return S_OK;  // the request knows no such results
  constexpr const char* kLabels[] = {"Hybrid Bodies", "HybridTemp Bodies", "Exact Bodies", "ExactTemp Bodies",
                                     "Light  Bodies"};
  std::string label = kind >= 0 && kind <= VekDftUpdatePublicResType::Light ? kLabels[kind] : "";
  VekOmxJsonObject& request = requests_.back();
  request.Set(label + "_HR", answer == S_OK ? "S_OK" : answer == E_FAIL ? "E_FAIL" : "");
  request.Set(label, results.Size());
  if (dumpBodies_) DumpResBodies(results, kind, request);
  return S_OK;
}

HRESULT VekDftUpdateMonitor::FinalizePublicResDump() {
  if (!activated_) return E_INVALIDARG;
  if (!VekAssert(!requests_.empty())) return E_UNEXPECTED;
  Dump("Scan", "PublicResultDump", PublicResListToTree(requests_, ""));
  requests_.clear();
  return S_OK;
}

// ---- Files of bodies ----

void VekDftUpdateMonitor::FolderGeneration() {
  if (!dumpBodies_) return;
  bodyFolder_ = VekGetTempDirectory() + "VekGDBodyDump-" + VekTime().ConvertToString("%Y-%m-%d-%H%M%S");
  VekCreateDirectory(bodyFolder_);
}

// A name from a document as one component of a path: it must not lead out of the folder, and not be too long.
static std::string SafeFileName(std::string name) {
  constexpr std::size_t kLongest = 200;
  for (char& c : name)
    if (c == '/' || c == '\\' || static_cast<unsigned char>(c) < ' ') c = '_';
  if (name.size() > kLongest) name.resize(kLongest);
  return name == "." || name == ".." ? "_" : name;
}

static VekBody_var ExactBodyOf(VekBaseUnknown* result) {
  VekBody_var body;
  if (VekIDftGenResult_var exact = result)
    exact->GetBody(body.Receive());
  else if (VekIDftGenHybridResult_var hybrid = result)
    hybrid->GetExactBody(body.Receive());
  return body;
}

void VekDftUpdateMonitor::DumpResBodies(const VekListValVekBaseUnknown_var& results,
                                        VekDftUpdatePublicResType::Enum kind,
                                        const VekOmxJsonObject& request) const {
  std::string name;
  for (const char* key : {"GenReqAlias", "GenReqImpl", kPath, kFatherPath})
    name += (key == std::string("GenReqAlias") ? "" : "-") + request.Get(key).GetText().ToStdString();
  VekUnicodeString folder = bodyFolder_ + "/" + SafeFileName(name);
  if (FAILED(VekCreateDirectory(folder))) return;

  VekGeoRecorder::SetDirectory(folder);
  for (int i = 1; i <= results.Size(); ++i) {
    VekIDftGenLightResult_var light = results[i];
    VekRep* representation = nullptr;
    if (kind != VekDftUpdatePublicResType::Light) {
      if (VekBody_var body = ExactBodyOf(results[i])) VekGeoRecorder::Save(body, "Body");
    } else if (light && SUCCEEDED(light->GetRep(&representation)) && representation) {
      VekWriteHpt(representation, folder + "/" + std::to_string(i) + ".hpt", VekHptSetting(7));
    }
  }
}
