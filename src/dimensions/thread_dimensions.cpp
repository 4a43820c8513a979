// Diameter and depth of a thread, for a dimension command that picked one of its lines.
#include "dimensions/dimension_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/tolerances.h"
#include "platform/drafting/views.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/threads.h"

namespace {

constexpr char kThreadDepth[] = "TRThreadDepth", kThreadDiameter[] = "TRThreadDiameter";

// A thread as a plane that holds its axis shows it.
struct ThreadInPlane {
  ThreadInPlane(VekBaseUnknown* thread, const VekMathVector& normal);
  VekDimMath GetDepth() const;
  VekDimMath GetDiameter() const;

  double depth = 1, diameter = 1;
  VekMathPoint start;
  VekMathVector along, across;

 private:
  // The line runs beside what is measured.
  static VekDimMath Measure(const VekMathPoint& from, const VekMathPoint& to, const VekMathVector& aside);
};

ThreadInPlane::ThreadInPlane(VekBaseUnknown* thread, const VekMathVector& normal) {
  if (const VekIPrtTechResThread_var values = thread) {
    values->GetDiameter(diameter);
    values->GetDepth(depth);
  }
  VekMathAxis axis;
  if (const VekITerTechResBase_var result = thread) result->GetAxis(axis, "");
  start = axis.GetOrigin();
  along = axis.GetThirdDirection();
  const VekMathVector way = along ^ normal;
  across = way.Norm() > 0 ? way.Normalized() : VekMathVector(1, 0, 0);
}

VekDimMath ThreadInPlane::Measure(const VekMathPoint& from, const VekMathPoint& to,
                                  const VekMathVector& aside) {
  constexpr double kLineDistance = 5;
  VekDimMath math;
  math.SetMeasuredPoints(from, to);
  math.SetDirection(aside);
  math.SetDimLinePoints(from + aside * kLineDistance, to + aside * kLineDistance);
  return math;
}

VekDimMath ThreadInPlane::GetDepth() const {
  const VekMathPoint rim = start + across * (diameter / 2);
  return Measure(rim, rim + along * depth, across);
}
VekDimMath ThreadInPlane::GetDiameter() const {
  const VekMathVector reach = across * (diameter / 2);
  return Measure(start - reach, start + reach, -along);
}

// ---- Who asks ----

VekMathPlane FindSupport(const VekDimContext& context, const VekIView_var& view) {
  int count = 0;
  const VekMathPlane* supports = nullptr;
  context.GetSupports(count, supports);
  if (count > 0) return supports[0];
  const VekIGenerSpec_var parameters = view;
  return parameters ? parameters->GetProjectionPlane() : VekMathPlane();
}

// The values are written into the dimension that asks. A view may make parameters for them, too.
class ThreadValues {
 public:
  ThreadValues(const VekDimContextDftDim& asked, const VekIView_var& view, const ThreadInPlane& thread) {
    VekBaseUnknown_var dimension;
    if (SUCCEEDED(asked.GetAppDimension(dimension.Receive())) && dimension) {
      depth_ = diameter_ = dimension;
      return;
    }
    const VekISpecObject_var feature = view;
    const VekICkeParmFactory_var factory = feature ? feature->GetFeatContainer() : VekIContainer_var();
    if (!factory) return;
    depth_ = factory->CreateLength(kThreadDepth, thread.depth * kMetre);
    diameter_ = factory->CreateLength(kThreadDiameter, thread.diameter * kMetre);
  }
  void AddDepth(VekDimSolution& solution, const ThreadInPlane& thread) const {
    Add(solution, thread.GetDepth(), depth_, thread.depth, "Thread Depth", kThreadDepth);
  }
  void AddDiameter(VekDimSolution& solution, const ThreadInPlane& thread) const {
    Add(solution, thread.GetDiameter(), diameter_, thread.diameter, "Thread Diameter", kThreadDiameter);
  }

 private:
  static constexpr double kMetre = 0.001;  // parameters count in metres

  static void Add(VekDimSolution& solution, VekDimMath math, const VekICkeParm_var& value, double length,
                  const char* label, const char* identifier) {
    if (value) value->SetValue(length * kMetre);
    VekDimMathDftDim shown(value, label);
    shown.SetIdentifier(identifier);
    math.SetMathExtension(&shown);
    solution.AddDimMath(math);
  }

  VekICkeParm_var depth_, diameter_;
};

bool HoldsAxis(const VekMathVector& normal, const VekMathVector& axis, const VekIView_var& view) {
  constexpr int kAngles = 10;
  constexpr double kUsual = 0.01;
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, kAngles, kUsual, view);
  return std::abs(normal.GetAngleTo(axis) - VekPIBY2) <= tolerance;
}

}  // namespace

// Answers in place of the platform, whose answer others still get: the sizes that a generation offers.
class VekDrwTRThreadDimExt : public VekDimVisualizationAdapter {
  VEK_COMPONENT(VekDrwTRThreadDimExt, VekDimVisualizationAdapter)
 public:
  HRESULT BuildThreadDimensions(VekDimSolution& solution) override {
    const std::unique_ptr<VekDimContextExtension> asker(solution.GetContext().GetCtxExtension());
    const auto* asked = dynamic_cast<const VekDimContextDftDim*>(asker.get());
    if (!asked) return VekSolveConstraints(VekISpecObject_var(GetImpl(0)), solution);
    const VekIView_var view = asked->GetView();
    const VekMathVector normal = FindSupport(solution.GetContext(), view).GetNormal();
    const ThreadInPlane thread(GetImpl(0), normal);
    const ThreadValues values(*asked, view, thread);
    const std::unique_ptr<VekUnicodeString> wanted(asked->GetIdentifier());
    if (!HoldsAxis(normal, thread.along, view)) return S_OK;
    if (!wanted || *wanted == kThreadDepth) values.AddDepth(solution, thread);
    if (!wanted || *wanted == kThreadDiameter) values.AddDiameter(solution, thread);
    return S_OK;
  }
};
static int IsThreaded(VekBaseUnknown* feature) {
  return VekIPrtTechResThread_var(feature) || VekISpecObject_var(feature)->IsSubTypeOf("VekTRThread");
}
VEK_EXTENSION(VekDrwTRThreadDimExt, VekDirectExtension, "VekTRThread", "Hole")
VEK_ANSWERS(VekDrwTRThreadDimExt, VekIDimVisualization)
VEK_PRECONDITION(VekDrwTRThreadDimExt, IsThreaded)

class VekDrwTmpCreateThreadDimExt : public VekIDrwTmpCreateThreadDim {
  VEK_COMPONENT(VekDrwTmpCreateThreadDimExt)
 public:
  HRESULT CreateThreadDimensions(VekIDrwDimDimension_var& diameter, VekIDrwDimDimension_var& depth) override {
    VekIDrawItem_var item = GetImpl(0);
    return item ? VekGenDimServices::GenerateThreadDimensions(diameter, depth, item) : E_FAIL;
  }
};
VEK_EXTENSION(VekDrwTmpCreateThreadDimExt, VekDirectExtension, "VekEarlyGenItem")
VEK_ANSWERS(VekDrwTmpCreateThreadDimExt, VekIDrwTmpCreateThreadDim)
