#include "platform/products/step_solid_readers.h"

#include <BRep_Builder.hxx>
#include <Interface_InterfaceModel.hxx>
#include <Interface_Static.hxx>
#include <ShapeFix.hxx>
#include <StepShape_ShapeRepresentation.hxx>
#include <StepShape_SolidModel.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Compound.hxx>
#include <TransferBRep.hxx>
#include <TransferBRep_ShapeBinder.hxx>
#include <Transfer_TransientProcess.hxx>
#include <XSControl_TransferReader.hxx>
#include <XSControl_WorkSession.hxx>
#include <stdexcept>

#include "platform/geometry/kernel_releases.h"
#include "platform/products/separate_process.h"
#include "platform/products/step_distance.h"
#include "platform/products/step_division.h"
#include "platform/products/step_edge_ends.h"
#include "platform/products/step_instances.h"
#include "platform/products/step_solids.h"
#include "platform/runtime/bytes.h"

namespace vek::step {

namespace {

// Calls `use` with each chosen record, and what the session's model has for it.
template <class Use>
void ForEachRecord(const XSControl_WorkSession& session, const std::vector<bool>& chosen, const Use& use) {
  int number = 0;
  for (std::size_t i = 0; i < chosen.size(); ++i)
    if (chosen[i]) use(static_cast<int>(i), session.Model()->Value(++number));
}

bool IsSolid(const Handle(Standard_Transient) & entity) {
  return entity->IsKind(STANDARD_TYPE(StepShape_SolidModel));
}

// What a reader sends: a parcel of shapes, and a list that tells to which records they belong, with a verdict
// on each solid. Last in the parcel stands what can be drawn of the solids.
class Sender {
 public:
  explicit Sender(const TopLoc_Location& wayBack) {
    for (int i = 1; i <= 3; ++i) list_.Real(wayBack.Transformation().TranslationPart().Coord(i));
    builder_.MakeCompound(shapes_);
    builder_.MakeCompound(solids_);
  }

  void Add(int record, const TopoDS_Shape& shape) {
    list_.Number(static_cast<unsigned>(record));
    builder_.Add(shapes_, shape);
  }
  void Add(const Verdict& verdict) {
    list_.Number(verdict.state);
    list_.Number(verdict.isFaulty);
    list_.Number(verdict.solids.size());
    for (const TopoDS_Shape& solid : verdict.solids) builder_.Add(solids_, solid);
  }
  std::string Finish() {
    builder_.Add(shapes_, solids_);
    VekByteWriter out;
    out.Text(WriteShape(shapes_));
    out.Text(list_.Take());
    return out.Take();
  }

 private:
  VekByteWriter list_;
  BRep_Builder builder_;
  TopoDS_Compound shapes_, solids_;
};

// The kernel does so last of all, when it has the whole.
void MarkSmoothEdges(const TopoDS_Shape& shape) {
  ShapeFix::EncodeRegularity(shape, Interface_Static::RVal("read.encoderegularity.angle"));
}

std::string ReadSolids(STEPCAFControl_Reader& reader, const std::vector<bool>& chosen,
                       const std::vector<bool>& rest, const VekMathBox& extent) {
  if (reader.ReadFile("") != IFSelect_RetDone) throw std::runtime_error("No model");
  XSControl_WorkSession& session = *reader.Reader().WS();
  if (HasGuessedShapes(*session.Model())) throw std::runtime_error("Records are damaged");
  ExchangeWrongEnds(*session.Model());
  Sender sender(BringPartsNear(session, extent));
  const Handle(STEPControl_ActorRead) actor = StartTransfer(session);
  const Handle(Transfer_TransientProcess) results = session.TransferReader()->TransientProcess();
  ForEachRecord(session, chosen, [&](int, const Handle(Standard_Transient) & entity) {
    if (entity->IsKind(STANDARD_TYPE(StepShape_ShapeRepresentation)))
      kernel::TransferShape(*actor, entity, results);
  });

  ForEachRecord(session, chosen, [&](int record, const Handle(Standard_Transient) & entity) {
    // A representation may have more solids than these.
    if (!rest[record] || entity->IsKind(STANDARD_TYPE(StepRepr_Representation))) return;
    const TopoDS_Shape shape = TransferBRep::ShapeResult(results, entity);
    if (shape.IsNull() && IsSolid(entity)) throw std::runtime_error("A solid is damaged");
    if (shape.IsNull()) return;
    if (IsSolid(entity)) MarkSmoothEdges(shape);
    sender.Add(record, shape);
    if (!IsSolid(entity)) return;
    for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next())
      sender.Add(Judge(solid.Current()));
  });
  return sender.Finish();
}

}  // namespace

SolidReaders::SolidReaders(STEPCAFControl_Reader& reader, Records& records) {
  Division division(records);
  const std::vector<Division::Share> shares = division.FindShares();
  if (shares.empty()) return;
  rest_ = division.ChooseRest();
  extent_ = division.GetExtent();
  for (const Division::Share& share : shares)
    readers_.push_back(std::make_unique<SeparateProcess>(LimitReading(records.GetSize()), [&] {
      const std::vector<bool> chosen = division.Choose(share);
      reader.Reader().WS()->SetLibrary(new RecordReader(records, chosen));
      return ReadSolids(reader, chosen, rest_, extent_);
    }));
}

SolidReaders::~SolidReaders() = default;

bool SolidReaders::HandOver(XSControl_WorkSession& session, const TopLoc_Location& wayBack) {
  StartTransfer(session);
  std::vector<Handle(Standard_Transient)> entities(rest_.size());
  ForEachRecord(session, rest_,
                [&](int record, const Handle(Standard_Transient) & entity) { entities[record] = entity; });
  for (const std::unique_ptr<SeparateProcess>& reader : readers_) {
    const std::optional<std::string> bytes = reader->HasStarted() ? reader->Wait() : std::nullopt;
    // Alone it would take longer still.
    if (reader->HasRunOut()) throw std::runtime_error("The file is damaged");
    if (!bytes || !Receive(*bytes, wayBack, entities, *session.TransferReader()->TransientProcess()))
      return false;
  }
  return true;
}

bool SolidReaders::Receive(std::string_view bytes, const TopLoc_Location& wayBack,
                           const std::vector<Handle(Standard_Transient)>& entities,
                           Transfer_TransientProcess& results) {
  VekByteReader in(bytes);
  const std::string_view parcel = in.Text();
  const std::vector<TopoDS_Shape> shapes = ListParts(ReadShape(parcel)), solids = ListParts(shapes.back());
  VekByteReader list(in.Text());
  for (int i = 1; i <= 3; ++i)
    if (list.Real() != wayBack.Transformation().TranslationPart().Coord(i)) return false;
  auto nextSolid = solids.begin();
  for (auto shape = shapes.begin(); !list.AtEnd(); ++shape) {
    const Handle(Standard_Transient) entity = entities[list.Number(entities.size() - 1)];
    results.Bind(entity, new TransferBRep_ShapeBinder(*shape));
    if (!IsSolid(entity)) continue;
    for (TopExp_Explorer solid(*shape, TopAbs_SOLID); solid.More(); solid.Next()) {
      Verdict verdict{static_cast<Verdict::State>(list.Number(Verdict::kDamaged)), {}, list.Number(1) == 1};
      for (std::size_t left = list.Number(solids.end() - nextSolid); left > 0; --left)
        verdict.solids.push_back(*nextSolid++);
      verdicts_.Bind(solid.Current(), verdict);
    }
  }
  const int number = static_cast<int>(parcels_.size());
  for (std::size_t i = 0; i < solids.size(); ++i)
    sources_.Bind(solids[i].Located({}), {number, static_cast<int>(i)});
  parcels_.emplace_back(parcel);
  return true;
}

Verdict SolidReaders::Judge(const TopoDS_Shape& solid) const {
  const Verdict* known = verdicts_.Seek(solid);
  return known ? *known : step::Judge(solid);
}

void SolidReaders::Trace(Content::Solid& solid) const {
  if (const Content::Source* source = sources_.Seek(solid.shape.Located({}))) solid.source = *source;
}

}  // namespace vek::step
