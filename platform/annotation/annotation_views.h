// Views that the designer of a part puts into the model: a plane of the part with notes, symbols and
// dimensions in it. A drawing can show each of them, and follows it.
#pragma once

#include <vector>

#include "platform/drafting/annotation_context.h"
#include "platform/drafting/views.h"
#include "platform/math/transformations.h"
#include "platform/runtime/documents.h"

// It answers VekIView, so that elements are drawn in it as in any other view, and VekIDftGenSelectTPSView.
class VekAnnotationViews {
 public:
  // The numbers are those that drawings ask for.
  enum Kind { kFront = 1, kSection = 9, kSectionCut = 10, kIsometric = 16 };

  // A new one in the part. The plane is one of the part: a section cuts along it, or along its profile.
  static VekIView_var Create(VekDocument* part, const VekUnicodeString& name, const VekMathPlane& plane,
                             Kind kind = kFront);
  // In the order in which they were made.
  static std::vector<VekIView_var> ListOf(VekDocument* part);

  // At which elements have their size on paper; 1 until it is set.
  static HRESULT SetScale(VekIView* view, double scale);
  // Of a section: where it bends, in the part. An aligned one is laid out flat.
  static HRESULT SetProfile(VekIView* view, const VekListVal<VekMathPoint>& points, bool isAligned = false);
};
