#include "platform/products/step_solid_readers.h"

#include <BRep_Builder.hxx>
#include <BinTools.hxx>
#include <Interface_InterfaceModel.hxx>
#include <StepShape_ShapeRepresentation.hxx>
#include <StepShape_SolidModel.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <TransferBRep.hxx>
#include <TransferBRep_ShapeBinder.hxx>
#include <Transfer_TransientProcess.hxx>
#include <XSControl_TransferReader.hxx>
#include <XSControl_WorkSession.hxx>
#include <algorithm>
#include <charconv>
#include <span>
#include <sstream>
#include <stdexcept>
#include <thread>
#include <unordered_map>

#include "platform/geometry/tessellation.h"
#include "platform/products/separate_process.h"
#include "platform/products/step_distance.h"
#include "platform/products/step_instances.h"
#include "platform/products/step_solids.h"
#include "platform/runtime/bytes.h"

namespace vek::step {

namespace {

// ---- Who reads which records ----

enum Kind : char { kOther, kSolid, kShell, kFace, kEdge, kVertex, kRepresentation, kStyle };

Kind FindKind(std::string_view type) {
  static const std::unordered_map<std::string_view, Kind> kinds = {
      {"MANIFOLD_SOLID_BREP", kSolid},
      {"BREP_WITH_VOIDS", kSolid},
      {"FACETED_BREP", kSolid},
      {"CLOSED_SHELL", kShell},
      {"ADVANCED_FACE", kFace},
      {"FACE_SURFACE", kFace},
      {"EDGE_CURVE", kEdge},
      {"VERTEX_POINT", kVertex},
      {"SHAPE_REPRESENTATION", kRepresentation},
      {"ADVANCED_BREP_SHAPE_REPRESENTATION", kRepresentation},
      {"FACETED_BREP_SHAPE_REPRESENTATION", kRepresentation},
      {"STYLED_ITEM", kStyle},
      {"OVER_RIDING_STYLED_ITEM", kStyle},
      {"PRESENTATION_LAYER_ASSIGNMENT", kStyle},
  };
  const auto found = kinds.find(type);
  return found == kinds.end() ? kOther : found->second;
}

// Records that are found one through another, each with all that it refers to, or only in brief.
class Choice {
 public:
  struct Found {
    int record;
    bool isWhole;
  };

  explicit Choice(int count) : chosen_(count), whole_(count) {}

  void Add(int record, bool isWhole) {
    if (whole_[record] || (chosen_[record] && !isWhole)) return;
    chosen_[record] = true;
    whole_[record] = isWhole;
    open_.push_back({record, isWhole});
  }
  std::optional<Found> Next() {
    if (open_.empty()) return {};
    const Found next = open_.back();
    open_.pop_back();
    return next;
  }
  std::vector<bool> Take() { return std::move(chosen_); }

 private:
  std::vector<bool> chosen_, whole_;
  std::vector<Found> open_;
};

class Division {
 public:
  struct Share {
    std::vector<int> solids;
    std::size_t size = 0;  // of their text
  };

  explicit Division(const Records& records)
      : records_(records), solidOf_(records.GetCount(), kNone), representationOf_(records.GetCount(), kNone) {
    kinds_.reserve(records.GetCount());
    for (int i = 0; i < records.GetCount(); ++i) kinds_.push_back(FindKind(records.GetType(i)));
  }

  // One for each process; none when they wouldn't pay.
  std::vector<Share> FindShares() {
    if (!LieNear()) return {};
    FindRepresentations();
    std::vector<Share> solids;
    std::size_t size = 0;
    for (int i = 0; i < records_.GetCount(); ++i) {
      if (!IsShared(i)) continue;
      solids.push_back({{i}, TakeOut(i)});
      if (solids.back().size == 0) return {};
      size += solids.back().size;
    }
    constexpr std::size_t kSmallest = 1
                                      << 17;  // takes some hundredths of a second, and starting a process one
    const std::size_t count =
        std::min({size / kSmallest, solids.size(), std::size_t{std::thread::hardware_concurrency()}});
    if (count < 2) return {};
    std::vector<Share> shares(count);
    std::ranges::stable_sort(solids, std::ranges::greater(), &Share::size);
    for (const Share& solid : solids) {
      Share& smallest = *std::ranges::min_element(shares, {}, &Share::size);
      smallest.solids.push_back(solid.solids[0]);
      smallest.size += solid.size;
    }
    return shares;
  }

  // The solids of a share, each with its representation, which tells its units.
  std::vector<bool> Choose(const Share& share) const {
    Choice choice(records_.GetCount());
    for (const int solid : share.solids) {
      choice.Add(solid, true);
      choice.Add(representationOf_[solid], false);
    }
    while (const auto next = choice.Next()) {
      const std::span<const int> references = records_.GetReferences(next->record);
      for (const int reference : next->isWhole ? references : references.last(1)) choice.Add(reference, true);
    }
    return choice.Take();
  }

  // All that doesn't belong to the solids. Of these it needs only what else refers to: a solid without its
  // faces, or a face that has a colour, without its edges.
  std::vector<bool> ChooseRest() const {
    Choice choice(records_.GetCount());
    for (int i = 0; i < records_.GetCount(); ++i)
      if (solidOf_[i] == kNone) choice.Add(i, true);
    while (const auto next = choice.Next()) {
      const auto [record, isWhole] = *next;
      const Kind kind = kinds_[record];
      std::span<const int> references = records_.GetReferences(record);
      if (!isWhole && kind == kShell) continue;
      if (!isWhole && kind == kFace && !references.empty()) references = references.last(1);  // its surface
      for (const int reference : references)
        choice.Add(reference, isWhole && kind != kStyle && !IsShared(reference));
    }
    return choice.Take();
  }

 private:
  static constexpr int kNone = -1, kSeveral = -2;

  bool IsShared(int record) const { return representationOf_[record] >= 0; }

  bool IsCell(int record) const { return kinds_[record] >= kShell && kinds_[record] <= kVertex; }

  // Else they are moved, all by the same way.
  bool LieNear() const {
    VekMathBox box;
    for (int i = 0; i < records_.GetCount(); ++i) {
      if (kinds_[i] != kVertex || records_.GetReferences(i).empty()) continue;
      const std::optional<VekMathPoint> corner = ReadPoint(records_.GetText(records_.GetReferences(i)[0]));
      if (!corner) return false;
      if (corner->DistanceTo({}) < kFarthest) box.AddPoint(*corner);
    }
    return VekChooseOrigin(box) == VekMathPoint();
  }
  static std::optional<VekMathPoint> ReadPoint(std::string_view text) {
    double place[3];
    const char* at = text.data() + text.rfind('(');
    const char* const end = text.data() + text.size();
    for (double& coordinate : place) {
      while (++at < end && *at <= ' ') {
      }
      const auto [stop, error] = std::from_chars(at, end, coordinate);
      if (error != std::errc()) return {};
      at = stop;
    }
    return VekMathPoint(place[0], place[1], place[2]);
  }

  void FindRepresentations() {
    for (int i = 0; i < records_.GetCount(); ++i) {
      if (kinds_[i] != kRepresentation) continue;
      for (const int item : records_.GetReferences(i))
        if (kinds_[item] == kSolid) representationOf_[item] = representationOf_[item] == kNone ? i : kSeveral;
    }
  }

  // The size of its text; 0 when it has faces or corners in common with another one.
  std::size_t TakeOut(int solid) {
    std::size_t size = 0;
    std::vector<int> open{solid};
    solidOf_[solid] = solid;
    while (!open.empty()) {
      const int record = open.back();
      open.pop_back();
      size += records_.GetText(record).size();
      for (const int reference : records_.GetReferences(record)) {
        int& owner = solidOf_[reference];
        if (owner == kNone)
          open.push_back(reference);
        else if (owner != solid && IsCell(reference))
          return 0;
        owner = solid;
      }
    }
    return size;
  }

  const Records& records_;
  std::vector<Kind> kinds_;
  std::vector<int> solidOf_;  // the last one, if any, that needs it
  std::vector<int> representationOf_;
};

// ---- Reading, and handing over ----

// Calls `use` with each chosen record, and what the session's model has for it.
template <class Use>
void ForEachRecord(const XSControl_WorkSession& session, const std::vector<bool>& chosen, const Use& use) {
  int number = 0;
  for (std::size_t i = 0; i < chosen.size(); ++i)
    if (chosen[i]) use(static_cast<int>(i), session.Model()->Value(++number));
}

TopoDS_Compound MakeCompound() {
  TopoDS_Compound compound;
  BRep_Builder().MakeCompound(compound);
  return compound;
}

// The shapes of all records that are also among `rest`, and after them the solids without fault.
std::string ReadShapes(STEPCAFControl_Reader& reader, const std::vector<bool>& chosen,
                       const std::vector<bool>& rest) {
  if (reader.ReadFile("") != IFSelect_RetDone) throw std::runtime_error("No model");
  XSControl_WorkSession& session = *reader.Reader().WS();
  const Handle(STEPControl_ActorRead) actor = StartTransfer(session);
  const Handle(Transfer_TransientProcess) results = session.TransferReader()->TransientProcess();
  ForEachRecord(session, chosen, [&](int, const Handle(Standard_Transient) & entity) {
    if (entity->IsKind(STANDARD_TYPE(StepShape_ShapeRepresentation))) actor->TransferShape(entity, results);
  });

  VekByteWriter out;
  TopoDS_Compound shapes = MakeCompound(), sound = MakeCompound();
  BRep_Builder builder;
  ForEachRecord(session, chosen, [&](int record, const Handle(Standard_Transient) & entity) {
    if (!rest[record]) return;
    const TopoDS_Shape shape = TransferBRep::ShapeResult(results, entity);
    const bool isSolid = entity->IsKind(STANDARD_TYPE(StepShape_SolidModel));
    if (shape.IsNull() && isSolid) throw std::runtime_error("A solid is damaged");
    if (shape.IsNull()) return;
    out.Number(record + 1);
    builder.Add(shapes, shape);
    if (!isSolid) return;
    for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next())
      if (IsInShape(solid.Current()) && IsClosed(solid.Current()) && !IsFaulty(solid.Current()))
        builder.Add(sound, solid.Current());
  });
  out.Number(0);
  builder.Add(shapes, sound);
  std::ostringstream bytes(std::ios::binary);
  BinTools::Write(shapes, bytes);
  out.Text(bytes.str());
  return out.Take();
}

}  // namespace

SolidReaders::SolidReaders(STEPCAFControl_Reader& reader, Records& records) {
  if (!records.FindReferences()) return;
  Division division(records);
  const std::vector<Division::Share> shares = division.FindShares();
  if (shares.empty()) return;
  rest_ = division.ChooseRest();
  for (const Division::Share& share : shares)
    readers_.push_back(std::make_unique<SeparateProcess>(LimitReading(records.GetSize()), [&] {
      const std::vector<bool> chosen = division.Choose(share);
      reader.Reader().WS()->SetLibrary(new RecordReader(records, chosen));
      return ReadShapes(reader, chosen, rest_);
    }));
}

SolidReaders::~SolidReaders() = default;

bool SolidReaders::HandOver(XSControl_WorkSession& session) {
  StartTransfer(session);
  std::vector<Handle(Standard_Transient)> entities(rest_.size());
  ForEachRecord(session, rest_,
                [&](int record, const Handle(Standard_Transient) & entity) { entities[record] = entity; });
  const Handle(Transfer_TransientProcess) results = session.TransferReader()->TransientProcess();
  for (const std::unique_ptr<SeparateProcess>& reader : readers_) {
    const std::optional<std::string> bytes = reader->HasStarted() ? reader->Wait() : std::nullopt;
    // Alone it would take longer still.
    if (reader->HasRunOut()) throw std::runtime_error("The file is damaged");
    if (!bytes) return false;
    VekByteReader in(*bytes);
    std::vector<int> records;
    while (const std::uint64_t record = in.Number(rest_.size()))
      records.push_back(static_cast<int>(record) - 1);
    TopoDS_Shape shapes;
    std::istringstream stream(std::string(in.Text()), std::ios::binary);
    BinTools::Read(shapes, stream);
    TopoDS_Iterator shape(shapes);
    for (const int record : records) {
      results->Bind(entities[record], new TransferBRep_ShapeBinder(shape.Value()));
      shape.Next();
    }
    for (TopoDS_Iterator solid(shape.Value()); solid.More(); solid.Next()) sound_.Add(solid.Value());
  }
  return true;
}

}  // namespace vek::step
