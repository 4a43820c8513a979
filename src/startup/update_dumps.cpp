// What the update monitor writes down of the objects that an update works on.
#include <algorithm>

#include "interfaces/mapping.h"
#include "interfaces/view_links.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_protocol.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/geometry/objects.h"
#include "platform/geometry/topology.h"
#include "platform/products/structure.h"
#include "platform/visualisation/properties.h"
#include "platform/visualisation/representations.h"
#include "startup/alias.h"
#include "startup/update_monitor.h"

// Decimal numbers with commas and no blanks: 255, 128, 0 becomes "255,128,0". The background
// colour and the colour of an item both pass through here and so share one format.
static VekUnicodeString RgbText(int red, int green, int blue) {
  return std::to_string(red) + "," + std::to_string(green) + "," + std::to_string(blue);
}

// ---- Generation properties ----

template <class Recorded, class Property>
static void Add(VekOmxJsonObject& record, const char* key, const VekDftGenViewProperties& properties,
                HRESULT (VekDftGenViewProperties::*get)(Property&) const) {
  // Property is deduced from the getter, while the caller names Recorded, the type that the file
  // shows. A getter that fails leaves its key out, so a missing key means "could not be read" and
  // never stands for 0 or false.
  Property value{};
  if (SUCCEEDED((properties.*get)(value))) record.Set(key, static_cast<Recorded>(value));
}

// Some keys end in blanks: readers of these files look for them as they are.
HRESULT VekDftUpdateMonitor::DumpGenerSpec(const VekDftGenViewProperties& properties) {
  if (!activated_) return E_INVALIDARG;
  using P = VekDftGenViewProperties;
  VekOmxJsonObject record;
  // Scratch for the getters that return two flags at once. They are used again further down, which
  // is harmless because they are recorded only after the getter that fills them has succeeded.
  bool first = false, second = false;
  Add<int>(record, "HiddenLinesMode", properties, &P::GetHiddenLinesMode);
  Add<int>(record, "AutoHiddenLinesMode ", properties, &P::GetAutoHiddenLinesMode);
  Add<int>(record, "CenterlineExtractionMode", properties, &P::GetCenterlineExtractionMode);
  Add<int>(record, "ThreadExtractionMode ", properties, &P::GetThreadExtractionMode);
  Add<int>(record, "AxisLineExtractionMode  ", properties, &P::GetAxisLineExtractionMode);
  // Two results do not fit Add, which takes getters with a single one. These flags are written as
  // the numbers 0 and 1, whereas the pair from GetSpecificPropertiesForViewFrom3D is written as
  // true and false; readers depend on the type.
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
  // The colour is recorded only when the mode is on. With the mode off the record has
  // BckColorProperty_Mode alone, so nobody mistakes unused components for black.
  if (SUCCEEDED(properties.GetBckColorPropertyForOp(first, red, green, blue))) {
    record.Set("BckColorProperty_Mode", first);
    if (first) record.Set("BckColorProperty_RGB", RgbText(red, green, blue));
  }
  Add<double>(record, "LimitBoundingBox", properties, &P::GetLimitRepSize);
  Dump("Other", "VekGenerSpec", record);
  return S_OK;
}

// Works on the object given to SetMonitoredObject, which therefore has to be called first. The
// time is stored even when the generation properties cannot be had; the caller then gets E_FAIL,
// but the entry "Time" is there.
HRESULT VekDftUpdateMonitor::DumpComputerData() {
  if (!activated_) return E_INVALIDARG;
  const VekIDftView_var view = monitoredObject_;
  const auto specification = VekGetGenerated<VekIDftGenerSpec>(view);
  VekDftGenViewProperties_var properties = new VekDftGenViewProperties;
  // The order of the tests matters: the specification is asked for its properties only when there
  // is one, and DumpGenerSpec sees the properties only when that call has filled them.
  HRESULT rc = specification && SUCCEEDED(specification->GetGenerationProperties(properties))
                   ? DumpGenerSpec(*properties)
                   : E_FAIL;
  Dump("Other", "Time", VekTime().ConvertToString("%Y-%m-%d %H:%M:%S"));
  return rc;
}

// ---- Mapping table ----

// How many generated items an element stands for; -1 when that cannot be told.
static int CountImpactedItems(const VekIDftGen2DTo3DStabilizerTable_var& table, VekISpecObject* element) {
  // The list that the table returns is owned here and deleted on return. An empty list gives 0,
  // which callers record; -1 makes them leave the key out, so "none" and "unknown" stay distinct.
  // pointFlag is only there because the call needs it.
  int pointFlag = 0;
  std::unique_ptr<VekListValVekIDrawItem_var> items(table ? table->FindDrawItemFromGME(element, pointFlag)
                                                          : nullptr);
  return items ? items->Size() : -1;
}

// An element of the older kind: a change of one item, or properties of a product.
static VekOmxJsonObject OldElementRecord(const VekISpecObject_var& element,
                                         const VekIDftGen2DTo3DStabilizerTable_var& table) {
  VekOmxJsonObject record;
  // The version tells a reader which layout follows: 1 here, 2 in LightElementRecord.
  record.Set("V.", 1);
  VekIDftGen2DTo3DStabilizer_var stabilizer = element;
  VekIDftLinkableObject_var link;
  // GetProduct may succeed and still hand over no link, hence the second test. A link to something
  // that is not a product ends in this branch too, and its record then has no GMEtype.
  if (stabilizer && SUCCEEDED(stabilizer->GetProduct(link.Receive())) && link) {
    VekBaseUnknown_var linked = link->GetLinkedObject(0);
    VekIPrdObject_var product = linked;
    if (product) record.Set("GMEtype", "OverLoadProperty");
    if (product && VekIAlias_var(linked)) {
      record.Set("RefProduct_name", GetAliasOf(linked));
      record.Set("RefProduct_type", product->IsReference() ? "Reference" : "Instance");
    }
  } else {
    // Bits of DrawItemSpecs. A value of 3 means hidden and from a section, 2 means from a section
    // only. The light elements use other bits for the same marks, so the two enums cannot be
    // merged.
    enum { kHidden = 1, kFromSection = 2 };
    VekISpecAttrAccess_var access = element;
    int marks = access->GetInteger(access->GetAttrKey("DrawItemSpecs"));
    record.Set("GMEtype", "OldGME");
    record.Set("IsHidden", (marks & kHidden) != 0);
    // In this older kind DeletedByUser is a plain flag, and any value but 0 means deleted.
    // LightElementRecord reads an attribute of the same name as a word of marks.
    record.Set("IsDeleted", access->GetInteger(access->GetAttrKey("DeletedByUser")) != 0);
    record.Set("IsFromThread", access->GetSpecObject(access->GetAttrKey("ThreadStabilizer")) != nullptr);
    record.Set("IsFromSection", (marks & kFromSection) != 0);
    if (int items = CountImpactedItems(table, element); items >= 0) record.Set("InpactedGIE", items);
  }
  // One variable serves the three getters. Since each value is recorded only after its own getter
  // succeeded, what an earlier one left behind is not written under a later key. This part applies
  // to both branches above.
  int specification = 0;
  if (stabilizer && SUCCEEDED(stabilizer->GetUseSpec(&specification))) record.Set("SpecUse", specification);
  if (stabilizer && SUCCEEDED(stabilizer->GetCutSpec(&specification))) record.Set("SpecCut", specification);
  if (stabilizer && SUCCEEDED(stabilizer->GetHiddenSpec(&specification)))
    record.Set("SpecHidden", specification);
  return record;
}

// Null cells are skipped, so the array can be shorter than the list and a position in it says
// nothing about the position in the list.
template <class Cell>
static VekOmxJsonArray Tags(const VekListPtr<Cell>& cells) {
  VekOmxJsonArray tags;
  for (Cell* cell : cells)
    if (cell) tags.Append(cell->GetPersistentTag());
  return tags;
}

// Holds only what was found, and nothing at all without a provenance. LightElementRecord tests the
// size and leaves "Origin" out when it is 0.
static VekOmxJsonObject OriginRecord(const VekIDftGenMappingProvenance_var& provenance) {
  VekOmxJsonObject record;
  if (!provenance) return record;
  if (VekOmxJsonArray faces = Tags(provenance->GetProvFaces()); faces.Size()) record.Set("Faces", faces);
  if (VekOmxJsonArray edges = Tags(provenance->GetProvEdges()); edges.Size()) record.Set("Edges", edges);
  if (VekVertex* vertex = provenance->GetProvVertex()) record.Set("Vertex", vertex->GetPersistentTag());
  return record;
}

// What the user made of the item's look.
static VekOmxJsonObject VisPropertiesRecord(const VekIVisProperties_var& properties, int geomType) {
  VekOmxJsonObject record;
  // Fills `values` for one property, and answers false when there are no properties at all, so
  // that the record then stays empty. As `values` is shared, each attribute has to be taken out
  // before the next read.
  auto read = [&](int propertyType, int type, VekVisPropertiesValues& values) {
    return properties && SUCCEEDED(properties->GetPropertiesAtt(values, propertyType, type));
  };
  VekVisPropertiesValues values;
  VekShowAttribut show = VekShown;
  unsigned number = 0, red = 0, green = 0, blue = 0;
  VekSymbolType symbol = 0;
  // Show and layer are asked for the object as a whole; colour, width, line type and symbol depend
  // on the kind of geometry, so they use geomType.
  if (read(VekPropertyShow, VekGeomObject, values) && SUCCEEDED(values.GetShowAttr(show))) {
    // Indexed by the enumerator, so the names must keep the order from VekShown to VekInvisible.
    // The range check keeps a value outside it from reading past the table.
    constexpr const char* kNames[] = {"Show", "NoShow", "PermanentShow", "Invisible"};
    record.Set("showNoShow", show >= VekShown && show <= VekInvisible ? kNames[show] : "");
  }
  if (read(VekPropertyLayer, VekGeomObject, values) && SUCCEEDED(values.GetLayer(number)))
    record.Set("Layer", static_cast<int>(number));
  if (read(VekPropertyColor, geomType, values) && SUCCEEDED(values.GetColor(red, green, blue)))
    record.Set("Color_RGB", RgbText(red, green, blue));
  if (read(VekPropertyWidth, geomType, values) && SUCCEEDED(values.GetWidth(number)))
    record.Set("Width", static_cast<int>(number));
  if (read(VekPropertyLineType, geomType, values) && SUCCEEDED(values.GetLineType(number)))
    record.Set("LineType", static_cast<int>(number));
  if (read(VekPropertySymbol, geomType, values) && SUCCEEDED(values.GetSymbolType(symbol)))
    record.Set("Symbol", symbol);
  return record;
}

// "Data" is written for every element. Origin, operator, number of items and look are added only
// when there is something to say, so readers must expect those keys to be missing.
static VekOmxJsonObject LightElementRecord(const VekISpecObject_var& element,
                                           const VekIDftGen2DTo3DStabilizerTable_var& table) {
  // The word holds every mark, whatever its name says.
  enum {
    // Each mark is one bit. A word of 0x209 is kExactOperator, kHidden and kDeleted together:
    // IsHidden and IsDeleted become true, the other flags false, and the mode of the operator is
    // "Exact".
    kDeleted = 0x1,
    kFromFillet = 0x2,
    kFromSection = 0x4,
    kHidden = 0x8,
    kFromK1 = 0x10,
    kBodyFilter = 0x100,
    kExactOperator = 0x200,
    kRasterOperator = 0x400
  };
  VekISpecAttrAccess_var access = element;
  VekIDftGenMappingProvenance_var provenance = element;
  int marks = access->GetInteger(access->GetAttrKey("DeletedByUser"));

  VekOmxJsonObject record, data;
  record.Set("V.", 2);
  data.Set("IsHidden", (marks & kHidden) != 0);
  data.Set("IsDeleted", (marks & kDeleted) != 0);
  data.Set("IsFromFillet", (marks & kFromFillet) != 0);
  data.Set("IsFromSelection", (marks & kFromSection) != 0);
  data.Set("IsFromK1", (marks & kFromK1) != 0);
  // Readers expect the filtered body under this key.
  VekBody_var body = marks & kBodyFilter && provenance ? provenance->GetBody() : nullptr;
  // The value is text in both cases: the tag of the body, or "No". "No" covers an element without
  // the mark kBodyFilter as well as one with the mark whose body cannot be found.
  data.Set("IsFromWireOnly", body ? VekUnicodeString().BuildFromNum(body->GetPersistentTag()) : "No");
  record.Set("Data", data);

  if (VekOmxJsonObject origin = OriginRecord(provenance); origin.Size()) record.Set("Origin", origin);

  VekISpecObject_var viewOperator = access->GetSpecObject(access->GetAttrKey("OperatorReference"));
  // A mark alone is not enough, as the reference to the operator can be null. When both marks are
  // set the exact one wins: the segment number is written and the mode is "Exact".
  if (marks & (kExactOperator | kRasterOperator) && viewOperator) {
    VekOmxJsonObject related;
    related.Set("Type", viewOperator->IsA());
    if (marks & kExactOperator)
      related.Set("Segment_No", access->GetInteger(access->GetAttrKey("SegmentNo")));
    related.Set("Mode", marks & kExactOperator ? "Exact" : "Approximate");
    record.Set("OperatorRelated", related);
  }
  // For elements of a raster operator the table is not searched at all; the -1 leaves the key out,
  // just as a failed search does.
  if (int items = marks & kRasterOperator ? -1 : CountImpactedItems(table, element); items >= 0)
    record.Set("ImpactedGIE", items);

  // Points and lines keep their look under different types. An element that comes from a vertex is
  // read as a point, and all others as lines, those without a provenance included.
  int geomType = provenance && provenance->GetProvVertex() ? VekGeomPoints : VekGeomLines;
  if (VekOmxJsonObject look = VisPropertiesRecord(element, geomType); look.Size())
    record.Set("VekVisProperties", look);
  return record;
}

// Unlike the other dumps, this one answers S_OK when the monitor is off. An empty table gives S_OK
// as well, and in both cases nothing is stored.
HRESULT VekDftUpdateMonitor::DumpGMT(const VekISpecObject_var& table) {
  VekISpecAttrAccess_var access = table;
  // A feature without attribute access, or without the list, counts as empty: the null key gives a
  // count of 0 and the method returns before `access` is used again.
  VekISpecAttrKey_var key = access ? access->GetAttrKey("ListOfGME") : nullptr;
  int count = key ? access->GetListSize(key) : 0;
  if (!activated_ || count == 0) return S_OK;
  VekOmxJsonArray records;
  // Positions in the list start at 1, so the last one is `count` itself.
  for (int i = 1; i <= count; ++i) {
    VekISpecObject_var element = access->GetSpecObject(key, i);
    // Null elements and those of other types get no record. GMECount still counts them: a list of
    // 5 with one null gives GMECount 5 and at most 4 records in GMTDump. The type names are
    // compared at run time, so the compiler does not notice a misspelling.
    if (element && element->IsSubTypeOf("GenItemMappingElt"))
      records.Append(OldElementRecord(element, table));
    else if (element && element->IsSubTypeOf("LigthGenItemMappingElt"))
      records.Append(LightElementRecord(element, table));
  }
  VekOmxJsonObject record;
  record.Set("GMECount", count);
  record.Set("GMTDump", records);
  Dump("PostProcessing", "GenItemMappingTable", record);
  return S_OK;
}

// ---- Scanned products ----

static VekOmxJsonObject RequestRecord(VekIDftGenRequestWithMatrix& request) {
  VekOmxJsonObject record;
  VekBaseUnknown_var object;
  // NodeRecord appends the empty record as well, so a request without an object still shows in its
  // node.
  if (FAILED(request.GetGenRequest(object)) || !object) return record;
  if (VekIAlias_var(object)) record.Set("Alias", GetAliasOf(object));
  if (VekISpecObject_var feature = object) {
    record.Set("specObjectName", feature->GetName());
    record.Set("specObjectType", feature->GetType());
  }
  // Alias, feature and navigation are separate interfaces, and an object may have any of them or
  // none; each is therefore tested by itself. The list of names is owned here and may be null.
  if (VekINavigateObject_var navigable = object) {
    std::unique_ptr<VekListValVekUnicodeString> names(navigable->GetIdentificators());
    VekOmxJsonArray identificators;
    if (names)
      for (const VekUnicodeString& name : *names) identificators.Append(name);
    if (identificators.Size()) record.Set("NavigateObjIdentificators", identificators);
  }
  record.Set("getImpl0", object->GetImpl(0)->IsA());
  // The same name that InitateResDump records as GenReqImpl, which helps to find a request of this
  // dump in the other one.
  record.Set("getImpl1", object->GetImpl(1)->IsA());
  return record;
}

// Calls itself for each child, so the record has the shape of the buffer tree and the recursion is
// as deep as that tree. It relies on the nodes forming no cycle.
static VekOmxJsonObject NodeRecord(VekIDftGenUpdateBufferNode& node) {
  VekOmxJsonObject record;
  VekListValVekIDftGenRequestWithMatrix requests;
  node.GetGenRequests(requests);
  VekOmxJsonArray requestRecords;
  for (const VekIDftGenRequestWithMatrix_var& request : requests)
    if (request) requestRecords.Append(RequestRecord(*request));
  if (requestRecords.Size()) record.Set("_genRequests", std::move(requestRecords));

  // GetChildren hands over a list that is deleted here. The pointer starts as null, so a node that
  // sets nothing simply has no children.
  VekListValVekBaseUnknown* list = nullptr;
  node.GetChildren(&list);
  std::unique_ptr<VekListValVekBaseUnknown> children(list);
  VekOmxJsonArray childRecords;
  if (children)
    for (const VekBaseUnknown_var& object : *children)
      if (VekIDftGenUpdateBufferNode_var child = object) childRecords.Append(NodeRecord(*child));
  // Moved, not copied: otherwise every level would copy the whole subtree below it once more.
  if (childRecords.Size()) record.Set("children", std::move(childRecords));
  return record;
}

// Without a tree or a root an empty record is stored, so that "bufferTree" is in the file after
// each scan that was reported.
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

// Takes the requests made under `father`, from `next` on: a request stands behind the one that it was made
// for.
static VekOmxJsonArray PublicResListToTree(std::vector<VekOmxJsonObject>& requests, std::size_t& next,
                                           const VekUnicodeString& father) {
  // Suppose requests A, B, C, D, where A and D were made for `father`, B and C for A. A joins the
  // level; B names A, so the call for A takes B and C and stops at D; D then joins the level
  // behind A. `next` is shared by all calls, so each request is taken once.
  std::vector<VekOmxJsonObject> level;
  while (next < requests.size()) {
    // A copy, since the request is moved away below while the nested call still uses this text as
    // its `father`.
    const VekUnicodeString madeFor = requests[next].Get(kFatherPath).GetText();
    if (madeFor == father)
      level.push_back(std::move(requests[next++]));
    else if (!level.empty() && level.back().Get(kPath).GetText() == madeFor)
      level.back().Set("children", PublicResListToTree(requests, next, madeFor));
    else
      break;
  }
  // The path keys can go only now: the loop above compares kPath of the last request of the level.
  // They serve to build the tree and do not reach the file.
  VekOmxJsonArray records;
  for (VekOmxJsonObject& request : level) {
    request.Remove(kPath);
    request.Remove(kFatherPath);
    records.Append(std::move(request));
  }
  return records;
}

// Opens the entry that the following calls of PublicResDump fill in, until FinalizePublicResDump
// writes them all. An entry is added even for a null request, because otherwise the results would
// land in the entry before it.
HRESULT VekDftUpdateMonitor::InitateResDump(const VekIDftGenRequestWithMatrixInternal_var& request) {
  if (!activated_) return E_FAIL;
  VekOmxJsonObject entry;
  VekBaseUnknown_var object;
  if (request) request->GetGenRequest(object);
  if (VekIAlias_var(object)) entry.Set("GenReqAlias", GetAliasOf(object));
  if (object) entry.Set("GenReqImpl", object->GetImpl(1)->IsA());

  VekListValVekIPrdObject_var* list = nullptr;
  if (request) request->GetAbsolutePathOfInstances(&list);
  std::unique_ptr<VekListValVekIPrdObject_var> path(list);
  // The list counts from 1 and ends with the instance itself. A path of Root, Arm, Bolt gives
  // "Bolt" as the element and "Arm" as its father; a path of one instance has no father.
  int length = path ? path->Size() : 0;
  if (length >= 1) entry.Set(kPath, GetAliasOf((*path)[length]));
  if (length >= 2) entry.Set(kFatherPath, GetAliasOf((*path)[length - 1]));
  requests_.push_back(entry);
  return S_OK;
}

HRESULT VekDftUpdateMonitor::PublicResDump(const VekListValVekBaseUnknown_var& results,
                                           VekDftUpdatePublicResType::Enum kind, HRESULT answer) {
  if (!activated_) return E_INVALIDARG;
  // Results belong to the last entry, so InitateResDump must have come first.
  if (!VekAssert(!requests_.empty())) return E_UNEXPECTED;
  if (answer == E_NOTIMPL) return S_OK;  // the request knows no such results
  // In the order of VekDftUpdatePublicResType, with Light last; a new kind needs its label at the
  // same place. The labels become keys in the file, blanks included.
  constexpr const char* kLabels[] = {"Hybrid Bodies", "HybridTemp Bodies", "Exact Bodies", "ExactTemp Bodies",
                                     "Light  Bodies"};
  std::string label = kind >= 0 && kind <= VekDftUpdatePublicResType::Light ? kLabels[kind] : "";
  VekOmxJsonObject& request = requests_.back();
  const char* answerName = "";
  if (answer == S_OK) answerName = "S_OK";
  if (answer == E_FAIL) answerName = "E_FAIL";
  // Two keys for each kind: three exact bodies give "Exact Bodies_HR" with "S_OK" and "Exact
  // Bodies" with 3.
  request.Set(label + "_HR", answerName);
  request.Set(label, results.Size());
  if (dumpBodies_) DumpResBodies(results, kind, request);
  return S_OK;
}

HRESULT VekDftUpdateMonitor::FinalizePublicResDump() {
  if (!activated_) return E_INVALIDARG;
  if (!VekAssert(!requests_.empty())) return E_UNEXPECTED;
  // Building the tree moves the entries out of requests_, so the list is of no use afterwards and
  // is cleared for the next scan.
  std::size_t next = 0;
  Dump("Scan", "PublicResultDump", PublicResListToTree(requests_, next, ""));
  requests_.clear();
  return S_OK;
}

// ---- Files of bodies ----

void VekDftUpdateMonitor::FolderGeneration() {
  if (!dumpBodies_) return;
  // DumpResBodies writes below this folder, so it must be made before the first results arrive.
  // The time has no colons here, as Windows does not allow them in file names.
  bodyFolder_ = VekGetTempDirectory() + "VekGDBodyDump-" + VekTime().ConvertToString("%Y-%m-%d-%H%M%S");
  VekCreateDirectory(bodyFolder_);
}

// A name from a document as one component of a path: it must not lead out of the folder, and not be too long.
static std::string SafeFileName(std::string name) {
  constexpr std::size_t kLongest = 200;
  // The cast matters where char is signed: bytes above 0x7F, as in UTF-8 letters, would be
  // negative there, count as control characters and turn into "_". "A/B" becomes "A_B".
  for (char& c : name)
    if (c == '/' || c == '\\' || static_cast<unsigned char>(c) < ' ') c = '_';
  if (name.size() > kLongest) name.resize(kLongest);
  // These two names have no separator and pass the loop unchanged, but as a component they mean
  // the folder itself and its parent.
  return name == "." || name == ".." ? "_" : name;
}

// The hybrid interface is tried only when the result lacks the first one. The body stays null when
// neither fits, and the caller tests for that.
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
  // The four texts are joined by "-", for example alias, implementation, "Bolt" and "Arm".
  // Requests that agree in all four write to the same folder. The path keys are still there
  // because FinalizePublicResDump has not run yet.
  std::string name;
  for (const char* key : {"GenReqAlias", "GenReqImpl", kPath, kFatherPath})
    name += (key == std::string("GenReqAlias") ? "" : "-") + request.Get(key).GetText().ToStdString();
  VekUnicodeString folder = bodyFolder_ + "/" + SafeFileName(name);
  // Gives up on the files only; the answer and the count are already in the entry.
  if (FAILED(VekCreateDirectory(folder))) return;

  // A setting of the recorder as a whole, not of one call, so it is made anew for each request
  // before Save is used.
  VekGeoRecorder::SetDirectory(folder);
  // The position, from 1, is also the name of a light result's file. A result without a
  // representation is skipped and leaves a gap in the numbers.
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
