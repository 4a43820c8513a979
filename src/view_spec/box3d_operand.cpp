// Cuts bodies by the 3D box of their view, and remembers which faces the box made.
#include <array>
#include <string>

#include "interfaces/view_operators.h"
#include "platform/drafting/generation_spec.h"
#include "platform/older_models/older_models.h"
#include "preprocessing/poly_cut.h"
#include "preprocessing/software_configuration.h"
#include "startup/traces.h"
#include "view_spec/operand.h"

namespace {

void Say(const std::string& text) {
  if (Trace::GEN_DRW_RSLT.IsActive())
    Trace::GEN_DRW_RSLT.TraPutLN(
        ("VekDftGenBox3DOperandAdpt::Compute /////////////////BOX3D: " + text).c_str());
}

// The four corners of its base, then those of its top, each in the order origin, I, J, I + J.
using Cuboid = std::array<VekMathPoint, 8>;

void Add(VekMathBox& all, const VekMathBox& box, const VekMathTransformation& placement) {
  if (box.IsEmpty()) return;
  for (int i = 0; i < 8; ++i) all.AddPoint(placement * box.GetCorner(i));
}

}  // namespace

class VekDftGenBox3DOperandAdpt : public VekDftGenOperandAdpt {
  VEK_COMPONENT(VekDftGenBox3DOperandAdpt, VekDftGenOperandAdpt)
 public:
  HRESULT Compute() override;

 private:
  HRESULT ComputeExact(VekIDftGenBox3D& box);
  HRESULT ComputePolyhedral(VekIDftGenBox3D& box);
  bool IsSwitchedOff(VekIDftGenBox3D& box);
  VekMathBox BoxOfBodies() const;
  VekMathBox BoxOfPolyBodies() const;
  // In the coordinates of the bodies. S_FALSE when nothing is there to fit the box to.
  HRESULT GetCuboid(VekIDftGenBox3D& box, const VekMathBox& bodies, Cuboid& cuboid) const;
  HRESULT CutAll(VekGeoFactory& factory, const Cuboid& cuboid);
  VekDrwAdvBody_var Cut(VekDrwAdvBody& body, VekPolyBody* cuboid);

  std::vector<VekHandle<VekPolyBody>> keptBodies_;  // journals of the results know their faces
};
VEK_EXTENSION(VekDftGenBox3DOperandAdpt, VekStandalone, VekNull)

class VekDftGenBox3DOperandExt : public VekDftGenBox3DOperandAdpt {
  VEK_COMPONENT(VekDftGenBox3DOperandExt, VekDftGenBox3DOperandAdpt)
};
VEK_EXTENSION(VekDftGenBox3DOperandExt, VekDataExtension, "VekDftGenOperandImpl")
VEK_ANSWERS(VekDftGenBox3DOperandExt, VekIDftGenBox3DOperand)

HRESULT VekDftGenBox3DOperandAdpt::Compute() {
  Say("Beginning, nb bodies = " + std::to_string(operands_.size()));
  ForgetResults();
  computed_ = true;
  VekIDftGenBox3D_var box = GetOperator();
  HRESULT rc = S_OK;
  if (operands_.empty()) {
    if (box && !polyBodies_.empty()) rc = ComputePolyhedral(*box);
  } else {
    if (box) rc = ComputeExact(*box);
    if (results_.size() != operands_.size()) {  // nobody could tell which result is whose
      results_.clear();
      rc = E_UNEXPECTED;
    }
  }
  Say("End");
  return rc;
}

bool VekDftGenBox3DOperandAdpt::IsSwitchedOff(VekIDftGenBox3D& box) {
  int type = 0, mode = 0;
  box.GetClippingTypeAndMode(type, mode);
  return !IsComputationEnabled() || mode == 1;
}

// ---- The cuboid ----

VekMathBox VekDftGenBox3DOperandAdpt::BoxOfBodies() const {
  VekMathBox all;
  for (const Operand& operand : operands_) {
    if (!operand.body) continue;
    VekMathTransformation placement;
    if (VekIK1ElementThroughDitto_var ditto = operand.body) ditto->GetTransformation(placement);
    VekMathBox box;
    operand.body->GetBoundingBox(box);
    Add(all, box, transformation_ * placement);
  }
  return all;
}
VekMathBox VekDftGenBox3DOperandAdpt::BoxOfPolyBodies() const {
  VekMathBox all;
  for (const VekDrwAdvBody_var& body : polyBodies_) {
    VekIPolyBodyHolder_var holder = body->GetBody();
    VekMathBox box;
    if (holder && holder->GetPolyBody() &&
        SUCCEEDED(VekPolyGetBoundingBox(holder->GetPolyBody(), nullptr, box)))
      Add(all, box, transformation_ * *body->GetTransformation());
  }
  return all;
}

HRESULT VekDftGenBox3DOperandAdpt::GetCuboid(VekIDftGenBox3D& box, const VekMathBox& bodies,
                                             Cuboid& cuboid) const {
  int type = 0, mode = 0;
  box.GetClippingTypeAndMode(type, mode);
  VekMathPoint corner, alongI, alongJ, alongK;
  HRESULT rc = S_OK;
  if (type == 1 || type == 2) {
    VekIDftInternalGenBox3D_var fitted = VekBaseUnknown_var(box.GetImpl(0));
    VekMathBox around = bodies;
    if (!fitted || around.IsEmpty()) return S_FALSE;
    rc = fitted->FitCuboidToBox(corner, alongI, alongJ, alongK, around);
  } else {
    rc = box.GetCuboidPoints(&corner, &alongI, &alongJ, &alongK, 0);
  }
  if (FAILED(rc)) return rc;
  const VekMathTransformation toBodies = transformation_.Inverse();
  const VekMathVector height = alongK - corner;
  const VekMathPoint base[] = {corner, alongI, alongJ, alongI + (alongJ - corner)};
  for (int i = 0; i < 4; ++i) {
    cuboid[i] = toBodies * base[i];
    cuboid[i + 4] = toBodies * (base[i] + height);
  }
  return S_OK;
}

// ---- Exact bodies ----

HRESULT VekDftGenBox3DOperandAdpt::ComputeExact(VekIDftGenBox3D& box) {
  if (IsSwitchedOff(box)) {
    for (const Operand& operand : operands_) results_.push_back(operand.body);
    return S_FALSE;
  }
  VekGeoFactory_var factory = GetFactory();
  if (!factory) return E_FAIL;
  Cuboid cuboid;
  HRESULT rc = GetCuboid(box, BoxOfBodies(), cuboid);
  if (rc == S_FALSE) results_.resize(operands_.size());
  return rc == S_OK ? CutAll(*factory, cuboid) : rc;
}

// The tool of a cut, which leaves the factory again: the bodies often belong to a part.
class CuboidBody {
 public:
  CuboidBody(VekGeoFactory& factory, const Cuboid& corners, VekSoftwareConfiguration* configuration)
      : factory_(factory), journal_(configuration) {
    try {
      Build(corners, configuration);
    } catch (const VekErrorPtr<VekError>& error) {
      Say("Error: failed to compute prism operator to get resulting body");
    }
  }
  ~CuboidBody() {
    if (body_) Remove(body_);
    for (VekGeometry* geometry : construction_) Remove(geometry);
  }
  VekBody* GetBody() const { return body_; }
  const VekZulJournalList& GetJournal() const { return journal_; }
  VekListPtrVekGeometry GetFaces() const {
    VekListPtrVekGeometry faces;
    for (VekZulJournalItem* item = journal_.GetFirst(); item; item = item->GetNext())
      if (item->GetType() == VekZulJournalItem::kMadeFace && item->GetConstructedObject())
        faces.Append(item->GetConstructedObject());
    return faces;
  }

 private:
  void Remove(VekGeometry* geometry) {
    try {
      factory_.Remove(geometry);
    } catch (const VekErrorPtr<VekError>&) {  // a result stands on it
    }
  }
  void Build(const Cuboid& corners, VekSoftwareConfiguration* configuration) {
    constexpr int kAround[] = {0, 1, 3, 2, 0};
    VekListPtrVekGeometry contour;
    for (int i = 0; i < 4; ++i)
      contour.Append(factory_.CreateLine(corners[kAround[i]], corners[kAround[i + 1]]));
    construction_.Append(contour);
    const VekMathVector i = corners[1] - corners[0], j = corners[2] - corners[0],
                        height = corners[4] - corners[0];
    VekPlane* base = factory_.CreatePlane(VekMathPlane(corners[0], i, j));
    construction_.Append(base);
    VekPlane* top = factory_.CreatePlane(VekMathPlane(corners[4], i, j));
    construction_.Append(top);

    VekTopData data(configuration, &journal_);
    VekOwned<VekPGMDynPrism> prism(VekPGMCreateDynPrism(&factory_, &data, height, contour, base));
    if (!prism) return;
    prism->SetOption(1);
    prism->SetLimit(0, base);
    prism->SetLimit(1, top);
    prism->Run();
    body_ = prism->GetResult();
  }

  VekGeoFactory& factory_;
  VekZulJournalList journal_;
  VekBody_var body_;
  VekListPtrVekGeometry construction_;
};

// A second operator takes over where the first one fails.
static VekBody_var Intersect(VekGeoFactory& factory, VekTopData& data, VekBody* cuboid, VekBody* body) {
  try {
    VekOwned<VekPGMOperator> relimitation(VekPGMCreateTopRelimitBody(&factory, &data, cuboid, body, 1));
    if (relimitation) {
      relimitation->Run();
      return relimitation->GetResult();
    }
  } catch (const VekErrorPtr<VekError>& error) {
    Say("Error: relimitation failed, trying a Boolean");
  }
  VekOwned<VekIZulDynBoolean> boolean(VekPGMCreateDynBoolean(&factory, &data, VekDynCommon, body, cuboid));
  if (!boolean) return nullptr;
  boolean->Run();
  return boolean->GetResult();
}

HRESULT VekDftGenBox3DOperandAdpt::CutAll(VekGeoFactory& factory, const Cuboid& corners) {
  VekOwned<VekSoftwareConfiguration> configuration(GetGenSoftwareConfiguration());
  CuboidBody cuboid(factory, corners, configuration.get());
  if (!cuboid.GetBody()) return E_FAIL;
  const VekListPtrVekGeometry toolFaces = cuboid.GetFaces();
  Say("Found " + std::to_string(toolFaces.Size()) + " faces on tool");
  try {
    for (const Operand& operand : operands_) {
      if (!operand.journal) continue;
      VekTopData data(configuration.get(), operand.journal.get());
      cuboid.GetJournal().Duplicate(operand.journal.get());
      results_.push_back(Intersect(factory, data, cuboid.GetBody(), operand.body));
      if (results_.back()) AddToolGeometry(toolFaces, *operand.journal);
    }
  } catch (const VekErrorPtr<VekError>& error) {
    Say(std::string("Error: ") + error->GetNLSMessage().ToStdString());
    return E_FAIL;
  }
  return S_OK;
}

// ---- Polyhedral bodies ----

HRESULT VekDftGenBox3DOperandAdpt::ComputePolyhedral(VekIDftGenBox3D& box) {
  if (IsSwitchedOff(box)) {
    polyResults_ = polyBodies_;
    return S_FALSE;
  }
  Cuboid corners;
  if (HRESULT rc = GetCuboid(box, BoxOfPolyBodies(), corners); rc != S_OK) return FAILED(rc) ? rc : E_FAIL;
  double coordinates[24];
  for (int i = 0; i < 8; ++i)
    corners[i].GetCoord(coordinates[3 * i], coordinates[3 * i + 1], coordinates[3 * i + 2]);
  VekOwned<VekPolyBody> cuboid(CreatePolyBodyFromBox(coordinates, true));
  if (!cuboid) return S_OK;
  keptBodies_ = {cuboid.get()};
  for (const VekDrwAdvBody_var& body : polyBodies_)
    if (VekDrwAdvBody_var cut = Cut(*body, cuboid.get())) polyResults_.push_back(cut);
  return S_OK;
}

VekDrwAdvBody_var VekDftGenBox3DOperandAdpt::Cut(VekDrwAdvBody& body, VekPolyBody* cuboid) {
  auto* holder = VekSysDynamicCast<VekDrwPolyBody>(body.GetBody());
  if (!holder || !holder->GetPolyBody()) return nullptr;
  const PolyCut cut = CutPolyBody(holder->GetPolyBody(), transformation_ * *body.GetTransformation(), cuboid,
                                  transformation_, VekPolyCommon);
  if (!cut.result) return nullptr;
  if (cut.operand != holder->GetPolyBody()) keptBodies_.push_back(cut.operand);
  return new VekDrwAdvBody(VekBaseUnknown_var(new VekDrwPolyBody(cut.result, holder->GetTag())), cut.journal,
                           *body.GetTransformation());
}
