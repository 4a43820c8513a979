// One break of a view: the two lines between which it leaves something out.
//
// Both are chains of curves in the sketch of their broken view. "SketchElem" links to them in a row, and
// "IndexElem" tells where each of the two begins.
#include <memory>

#include "interfaces/view_operators.h"
#include "platform/drafting/operators.h"
#include "platform/features/behaviour.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/math/basics.h"
#include "platform/sketch/curves.h"

using Curves = VekListValVekISpecObject_var;

class VekDrwBrokenLinesImpl : public VekIDrwBrokenLines, public VekIDftInternalBreakLines {
  VEK_COMPONENT(VekDrwBrokenLinesImpl)
 public:
  HRESULT SetTranslation(double x, double y) override {
    return Fields().Has("Translation") ? Fields().SetDoubles("Translation", {x, y}) : E_FAIL;
  }
  HRESULT GetTranslation(double* x, double* y) override {
    const VekRawColldouble moves = Fields().GetDoubles("Translation");
    if (moves.Size() < 2) return E_FAIL;
    *x = moves[1];
    *y = moves[2];
    return S_OK;
  }
  HRESULT GetSketchElements(Curves** first, Curves** second) override;
  HRESULT SetSketchElements(const Curves& first, const Curves& second) override;
  HRESULT SetLinesVisuMode(int mode) override { return Fields().SetInteger("LinesVisuMode", mode); }
  HRESULT GetLinesVisuMode(int* mode) override {
    *mode = Fields().GetInteger("LinesVisuMode");
    return S_OK;
  }
  HRESULT GetGapSize(double* gap) override {
    constexpr double kUsual = 5;
    *gap = Fields().GetDouble("GapSize", kUsual);
    return S_OK;
  }
  HRESULT SetGapSize(double gap) override {
    constexpr double kLeast = 1;
    return gap >= kLeast ? Fields().SetDouble("GapSize", gap) : E_FAIL;
  }

  HRESULT SetShowFlag(bool endsInS) override {
    return Fields().GetBoolean(kEndsInS) == endsInS ? S_OK : Fields().SetBoolean(kEndsInS, endsInS);
  }
  HRESULT GetShowFlag(unsigned char* endsInS) override {
    *endsInS = Fields().GetBoolean(kEndsInS);
    return S_OK;
  }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }

  // Reopened drawings have to know it before their next update.
  static constexpr char kEndsInS[] = "EndsInS";
};
VEK_EXTENSION(VekDrwBrokenLinesImpl, VekDataExtension, "BrokenLines")
VEK_ANSWERS(VekDrwBrokenLinesImpl, VekIDrwBrokenLines)
VEK_ANSWERS(VekDrwBrokenLinesImpl, VekIDftInternalBreakLines)

HRESULT VekDrwBrokenLinesImpl::GetSketchElements(Curves** first, Curves** second) {
  VekISpecAttribute_var starts = VekISpecObject_var(GetImpl(0))->GetAttribute("IndexElem");
  const Curves curves = Fields().GetFeatures("SketchElem");
  if (!starts || !curves.Size()) return E_FAIL;
  const int secondStart = starts->GetListSize() > 1 ? starts->GetInteger(2) : 1;
  *first = new Curves;
  *second = new Curves;
  for (int i = 1; i <= curves.Size(); ++i) (i <= secondStart ? *first : *second)->Append(curves[i]);
  return S_OK;
}

HRESULT VekDrwBrokenLinesImpl::SetSketchElements(const Curves& first, const Curves& second) {
  VekISpecObject_var self = GetImpl(0);
  VekISpecAttribute_var elements = self->GetAttribute("SketchElem"), starts = self->GetAttribute("IndexElem");
  if (!elements || !starts) return E_FAIL;
  elements->Unset();
  starts->Unset();
  starts->SetInteger(0);
  starts->SetInteger(first.Size());
  for (const Curves* curves : {&first, &second})
    for (const VekISpecObject_var& curve : *curves) elements->SetSpecObject(curve);
  return S_OK;
}

// ---- Copies ----

// A copy keeps where its lines were: the curves may not come along into the view where it is pasted.
class VekEBrokenLinesCCP : public ObjectCCP_SPEC, public VekIDftCopiedBreakLines {
  VEK_COMPONENT(VekEBrokenLinesCCP, ObjectCCP_SPEC)
 public:
  int Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) override;
  const VekListVal<VekMathPoint2D>& GetPoints() override { return points_; }

 private:
  VekListVal<VekMathPoint2D> points_;
};
VEK_EXTENSION(VekEBrokenLinesCCP, VekDataExtension, "BrokenLines")
VEK_ANSWERS(VekEBrokenLinesCCP, VekICutAndPastable)
VEK_ANSWERS(VekEBrokenLinesCCP, VekIDftCopiedBreakLines)

// The ends of the first curve of each line; none when one is missing.
static VekListVal<VekMathPoint2D> ReadEnds(VekIDrwBrokenLines& lines) {
  VekListVal<VekMathPoint2D> ends;
  Curves *first = nullptr, *second = nullptr;
  if (FAILED(lines.GetSketchElements(&first, &second))) return ends;
  const std::unique_ptr<Curves> ownedFirst(first), ownedSecond(second);
  for (const Curves* line : {first, second}) {
    VekI2DCurve_var curve = line->Size() ? (*line)[1] : VekISpecObject_var();
    double start[2], end[2];
    if (!curve || FAILED(curve->GetEndPoints(start, end))) return {};
    ends.Append(VekMathPoint2D(start[0], start[1]));
    ends.Append(VekMathPoint2D(end[0], end[1]));
  }
  return ends;
}

int VekEBrokenLinesCCP::Update(VekBaseUnknown_Associations& copies, VekFormat* format, Objects* landing) {
  const VekISpecObject_var source = copies.WasAssociatedTo(GetImpl(0));
  if (const VekIDrwBrokenLines_var lines = source) {
    // On the clipboard nothing changes any more, though the lines themselves may.
    const bool isCopy = VekSpecIsClipSource(source->GetFeatContainer());
    if (!isCopy) points_ = ReadEnds(*lines);
    // A copy whose lines stayed behind knows no more than where they were.
    if (const VekIDftCopiedBreakLines_var copied = source; copied && !points_.Size())
      points_ = copied->GetPoints();
  }
  return ObjectCCP_SPEC::Update(copies, format, landing);
}
