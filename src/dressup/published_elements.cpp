#include "dressup/published_elements.h"

#include <algorithm>
#include <optional>

#include "dressup/axis_segments.h"
#include "dressup/face_analysis.h"
#include "dressup/thread_analysis.h"
#include "interfaces/generated_view.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/tolerances.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"

using Services = VekDrwAxlCtrlThdServices;

// What the view remembers of it.
static VekIDftGenSymbolicRepresentation_var FindSymbol(const VekIView_var& view, VekBaseUnknown* element) {
  const VekIDftGenSymbolicRepresentationTable_var table = FindViewFeature(view);
  VekIDftGenSymbolicRepresentation_var symbol;
  if (table) table->GetSymbolicRepresentationFromElement(element, symbol.Receive());
  return symbol;
}

bool IsKeptBySource(const VekIView_var& view, VekBaseUnknown* element) {
  const VekIDftGenSymbolicRepresentation_var symbol = FindSymbol(view, element);
  int type = 0;
  unsigned mark = 0;
  if (!symbol || FAILED(symbol->GetSRType(&type))) return false;
  return type == VekDftGenSRType::kPermanent || (SUCCEEDED(symbol->GetPendingMark(&mark)) && !mark);
}

bool ForgetPublished(const VekIView_var& view, VekBaseUnknown* element) {
  const VekIDftGenSymbolicRepresentation_var symbol = FindSymbol(view, element);
  VekListValVekUnicodeString events;
  if (!symbol) return true;
  if (SUCCEEDED(symbol->GetEventsToListen(events))) return false;
  VekIDftGenSymbolicRepresentationTable_var(FindViewFeature(view))
      ->RemoveSymbolicRepresentation(symbol, false);
  return true;
}

void KeepPublished(const VekIView_var& view, VekBaseUnknown* element) {
  if (const VekIDftGenSymbolicRepresentation_var symbol = FindSymbol(view, element))
    symbol->SetPendingMark(0);
}

void RemovePublished(const VekIView_var& view, VekBaseUnknown* element) {
  ForgetPublished(view, element);
  VekDibProtectedServices::DeleteSpecAndConnection(element);
}

// ---- Lines that the view drew by itself ----

// A center line leads from its centre to the right.
static std::optional<VekMathLine2D> ReadLine(const VekISpecObject_var& element) {
  const VekRawColldouble values = VekFields(element).GetDoubles(vek::dress_up::kGeometry);
  if (values.Size() < 3) return std::nullopt;
  const VekMathPoint2D start(values[1], values[2]);
  if (VekIDrwCenterLine_var(element)) return VekMathLine2D(start, VekMathVector2D(values[3], 0));
  return VekMathLine2D(start, VekMathPoint2D(values[3], values[4]));
}

// Where one was published that changed after the stamp.
template <class Interface, class Test>
static std::vector<VekISpecObject_var> FindReplaced(const VekIView_var& view, int stamp, Test isSamePlace) {
  VekListValVekBaseUnknown_var elements;
  view->ListElements(Interface::ClassId(), elements);
  std::vector<VekMathLine2D> published;
  std::vector<VekISpecObject_var> own;
  for (const VekISpecObject_var element : elements) {
    if (!Services::IsGeneratedSR(element) || VekIDrwThread_var(element)) {
      if (Services::IsGenerated(element)) own.push_back(element);
    } else if (element->GetUpdateStamp() > stamp) {
      if (const auto line = ReadLine(element)) published.push_back(*line);
    }
  }
  std::erase_if(own, [&](const VekISpecObject_var& element) {
    const auto line = published.empty() ? std::nullopt : ReadLine(element);
    return !line || std::none_of(published.begin(), published.end(),
                                 [&](const VekMathLine2D& other) { return isSamePlace(*line, other); });
  });
  return own;
}

void ReplaceOwnLines(const VekIView_var& view, int stamp) {
  const double tolerance = VekDftGenEScaleServices::GetNewDftGenTolerance(0, VekLengthTolerance, view);
  const int version = ReadGenerationVersion(view);
  auto overlap = [&](VekMathLine2D a, const VekMathLine2D& b) {
    return LieOnOneAxis(a, b, tolerance) && UniteSegments(a, b, tolerance, tolerance, version);
  };
  for (const VekISpecObject_var& line : FindReplaced<VekIDrwAxisLine>(view, stamp, overlap))
    VekDibProtectedServices::DeleteSpecAndConnection(line);

  auto haveOneCenter = [&](const VekMathLine2D& a, const VekMathLine2D& b) {
    return a.GetOrigin().DistanceTo(b.GetOrigin()) < tolerance;
  };
  for (const VekISpecObject_var& line : FindReplaced<VekIDrwCenterLine>(view, stamp, haveOneCenter)) {
    if (const VekIDrwThread_var thread = line)
      SetAxisReach(thread, kAxesOfCenterLine);
    else
      VekDibProtectedServices::DeleteSpecAndConnection(line);
  }
}
