// The example assembly on a sheet, seen from the front: a view to derive others from, and to change.
#pragma once

#include "host/examples.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_programming.h"
#include "platform/geometry/curves_surfaces.h"
#include "tests/support/drawings.h"

// Projects an example assembly while the fixture is constructed, so that each test starts with a
// front view at 100,100. NewView makes more views of the same root product, on any plane. The
// static helpers read the view or item they are given and keep nothing between calls.
struct FrontViewFixture : DrawingFixture {
  // Model x runs to the right and model z upwards, so y drops out: the point 3,7,5 appears at 3,5.
  static VekMathPlane Front() { return {VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)}; }

  FrontViewFixture() : front(NewView(100, 100, Front())) {}
  VekIDftView_var NewView(double x, double y, const VekMathPlane& plane, bool withAxisSystem = false,
                          bool update = true) const {
    VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(assembly.root, link.Receive());
    sources->Add(0, link);
    VekIDftView_var view;
    views->CreateFrontView(x, y, plane, sources, view.Receive(), "", update, nullptr, withAxisSystem);
    return view;
  }

  static int CountLines(const VekIDftView_var& view) {
    return VekGetGenerated<VekIHlrView>(view)->GetDrawItemList().Size();
  }
  // Of a drawn line, in the view's coordinates.
  static std::pair<VekMathPoint2D, VekMathPoint2D> EndsOf(const VekIDrawItem_var& item) {
    // The curve lies on a surface, and its ends are read as parameters of that surface. U and V
    // serve as the view's x and y.
    VekPCurve* curve = item->GetGeom();
    VekSurParam start, end;
    curve->EvalOnSurface(curve->GetStartParam(), &start);
    curve->EvalOnSurface(curve->GetEndParam(), &end);
    return {{start.GetU(), start.GetV()}, {end.GetU(), end.GetV()}};
  }
  static bool IsUpToDate(const VekIDftView_var& view) {
    bool upToDate = false;
    VekGetGenerated<VekIDftGenViewUpdate>(view)->IsViewUpToDate(&upToDate);
    return upToDate;
  }
  static VekMathPoint2D OnSheet(const VekIDftView_var& view, const VekMathPoint& point) {
    const VekDftGenCoordConvertor convertor(view);
    VekMathPoint2D inView;
    double x = 0, y = 0;
    convertor.SpaceToView(point, inView);
    convertor.ViewToSheet(inView.GetX(), inView.GetY(), x, y);
    return {x, y};
  }

  // The order of these three matters: front is initialized by NewView, which already uses the
  // assembly and the view factory.
  Assembly assembly;
  VekIDftGenViewFactory_var views = sheet;
  VekIDftView_var front;
};
