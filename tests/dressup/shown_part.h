// A part in a view that is updated as often as the part changes.
#pragma once

#include <algorithm>
#include <cstdio>

#include "host/examples.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/features/fields.h"
#include "platform/products/assembly.h"
#include "tests/support/generated.h"

inline VekMathPlane Look(const VekMathVector& right, const VekMathVector& up) {
  return {VekMathPoint(), right, up};
}
inline VekMathPlane FromAbove() {
  return Look({1, 0, 0}, {0, 1, 0});
}
inline VekMathPlane FromTheFront() {
  return Look({1, 0, 0}, {0, 0, 1});
}

class ShownPart {
 public:
  ShownPart(const ExamplePart& part, const VekMathPlane& plane)
      : view(drawing.AddView(100, 100, "View", plane)) {
    VekIPrdObject_var product = VekProductServices::CreateProduct(products_, "Part");
    VekProductServices::AddRepresentation(product, part.document);
    Show(product);
  }
  ShownPart(const Assembly& assembly, const VekMathPlane& plane)
      : view(drawing.AddView(100, 100, "View", plane)) {
    Show(assembly.root);
  }

  void Update() const {
    VekIHlrView_var feature = GenerationOf(view);
    feature->BeginUpdate();
    VekISpecObject_var(feature)->SetUpToDate(false);
    VekISpecObject_var(feature)->Update();
    feature->EndUpdate();
  }

  template <class Interface>
  VekListValVekISpecObject_var List() const {
    VekListValVekBaseUnknown_var elements;
    view->ListElements(Interface::ClassId(), elements);
    VekListValVekISpecObject_var features;
    for (const VekBaseUnknown_var& element : elements) features.Append(element);
    return features;
  }

  // "axis 72,12 72,25", "center 10,10 3.3", "thread 72,30 5": sorted, one a line. Ends of an axis come lower
  // left first.
  std::string Dump() const {
    std::vector<std::string> lines;
    for (const VekISpecObject_var& axis : List<VekIDrwAxisLine>()) {
      VekRawColldouble ends = VekFields(axis).GetDoubles(vek::dress_up::kGeometry);
      if (std::pair(ends[3], ends[4]) < std::pair(ends[1], ends[2]))
        std::swap(ends[1], ends[3]), std::swap(ends[2], ends[4]);
      lines.push_back(Format("axis %g,%g %g,%g\n", {ends[1], ends[2], ends[3], ends[4]}));
    }
    for (const VekISpecObject_var& line : List<VekIDrwCenterLine>()) {
      const VekRawColldouble place = VekFields(line).GetDoubles(vek::dress_up::kGeometry);
      const double radius = VekFields(line).GetDouble(vek::dress_up::kThreadRadius, place[3]);
      lines.push_back(Format(VekIDrwThread_var(line) ? "thread %g,%g %g\n" : "center %g,%g %g\n",
                             {place[1], place[2], radius}));
    }
    std::sort(lines.begin(), lines.end());
    std::string all;
    for (const std::string& line : lines) all += line;
    return all;
  }

  DrawingFixture drawing;
  VekIView_var view;

 private:
  void Show(VekBaseUnknown* object) const {
    VekIDftGenViewLinks_var links;
    GenerationOf(view)->GetViewLinks(links.Receive());
    links->AddPositiveLink(object);
    Update();
  }
  static std::string Format(const char* format, std::array<double, 4> values) {
    for (double& value : values) value = std::round(value * 1000) / 1000 + 0.0;
    char text[100];
    std::snprintf(text, sizeof text, format, values[0], values[1], values[2], values[3]);
    return text;
  }

  VekDocument_var products_ = VekProductServices::CreateDocument();
};
