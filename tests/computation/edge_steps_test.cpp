// The steps from an edge to what is drawn of it, each tried alone on the edges of one body.
#include <gtest/gtest.h>

#include <set>

#include "computation/cut_face_areas.h"
#include "computation/edge_provenance.h"
#include "computation/hlr_manager.h"
#include "computation/thread_edges.h"
#include "preprocessing/cutting_tool.h"
#include "tests/support/dump.h"
#include "tests/support/generated.h"

namespace {

// A plate of 40 × 30 × 10 with a hole, seen from above with its hidden edges.
struct ComputedPlate {
  // Takes the plate through the hidden-line computation, so that tests can walk over its edges.
  // The input is filled only in part: a test completes it and then builds its record from it.
  ComputedPlate() {
    part.factory->CreatePad(ExampleSketch(part, 0).AddRectangle(0, 0, 40, 30).AddCircle(20, 15, 5), 10);
    part.Update();
    input.solid = std::make_shared<VekDrwSolStruct>();
    input.solid->Body = input.solid->RetrievedBody = part.GetBody();
    const VekGeoFactory_var factory = GetDrawingFactory(view);
    manager.SetGeoFactory(factory, factory->CreatePlane(request.plane));
    body = manager.AddBody(input.solid->Body, {}, VekDrwAllHiddenLines, 0, input.solid->Body, false);
    manager.Prepare();
    // EXPECT, since a failing ASSERT returns from its function in a way that a constructor does
    // not allow.
    EXPECT_EQ(manager.NextPass(), VekDrwHLRMgr::kReady);
  }
  // The side that lies at this height.
  VekFace_var FindFace(double height) const {
    VekListPtrVekFace faces;
    input.solid->Body->GetCells(2, faces);
    for (VekFace* face : faces) {
      // A wall spans the heights from 0 to 10, so only a flat side has both ends of its box at the
      // height asked for. The result is null when there is none.
      VekMathBox box;
      face->GetBoundingBox(box);
      if (std::abs(box.GetZMin() - height) < 0.01 && std::abs(box.GetZMax() - height) < 0.01) return face;
    }
    return nullptr;
  }
  // As if a tool had made the face.
  void SayOf(double height, FaceMaker maker) {
    const VekHandle<VekDrwHLRInfoTools> made = new VekDrwHLRInfoTools(part.body, maker, 0, nullptr);
    input.infos.push_back(new VekDrwHLRInfo(FindFace(height), made));
  }
  // Calls `visit(browser, whether the edge belongs to the upper side)`.
  template <class Visit>
  void ForEachEdge(const Visit& visit) {
    // On failure only this method is left; the test itself goes on, without a single visit.
    ASSERT_TRUE(manager.SetCurrentBody(body));
    VekHLRResultBrowser& browser = *manager.GetBrowser();
    const VekFace_var upper = FindFace(10);
    do {
      do {
        // The faces beside an edge are counted from 1. One of them being the upper side is enough,
        // so its rim counts as upper although it bounds the walls, too.
        bool isUpper = false;
        for (int i = 1; i <= browser.GetNbFaces(); ++i)
          isUpper |= upper->IsEqual(browser.GetFace(i)->Get3DFace()) != 0;
        visit(browser, isUpper);
      } while (browser.NextEdge());
    } while (browser.NextEdgeGroup());
  }

  // The view comes from the drawing, the request from the view, and the manager from both, so
  // these fields must keep their order.
  DrawingFixture drawing;
  ExamplePart part{"Plate"};
  VekIView_var view = drawing.AddView(100, 100, "View");
  ViewRequest request = ReadViewRequest(view);
  VekDrwHLRMgr manager{view, GenerationOf(view), request, 0};
  HlrBodyInput input;
  int body = 0;
};

std::string Describe(const std::optional<EdgeProvenance>& provenance) {
  if (!provenance) return "not drawn";
  return std::to_string(provenance->faces.size()) + " faces" + (provenance->edge ? ", edge" : "") +
         (provenance->info ? ", tool" : "");
}

}  // namespace

TEST(EdgeProvenance, TellsFacesOfTheModelFromThoseOfATool) {
  // A face made by a section drops out of the faces of its edges but leaves them its tool, hence 1
  // face in place of 2; one made by a screw takes its edges out of the drawing altogether.
  const struct {
    const char* name;
    FaceMaker maker;
    bool wantsUpperSide;
    const char *ofUpperSide, *ofOthers;
  } cases[] = {
      {"no cut", FaceMaker::kNone, false, "2 faces, edge", "2 faces, edge"},
      {"a section made the upper side", FaceMaker::kSection, false, "1 faces, tool", "2 faces, edge"},
      {"a screw made it", FaceMaker::kScrew, false, "not drawn", "2 faces, edge"},
      {"only edges of the upper side", FaceMaker::kNone, true, "2 faces, edge", "not drawn"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ComputedPlate plate;
    // Without a tool, no info is added at all.
    if (c.maker != FaceMaker::kNone) plate.SayOf(10, c.maker);
    const VekFace_var upper = plate.FindFace(10);
    if (c.wantsUpperSide) plate.input.facesToRelateTo.Append(upper);
    const VekDrwHLRBodyRecord record(plate.input);
    // These hold the distinct answers: a single entry means that all edges of the group agree, and
    // an empty set, from no edge at all, would fail.
    std::set<std::string> ofUpperSide, ofOthers;
    plate.ForEachEdge([&](const VekHLRResultBrowser& browser, bool isUpper) {
      (isUpper ? ofUpperSide : ofOthers).insert(Describe(EdgeProvenance::Find(record, browser)));
    });
    EXPECT_EQ(ofUpperSide, std::set<std::string>{c.ofUpperSide});
    EXPECT_EQ(ofOthers, std::set<std::string>{c.ofOthers});
  }
}

// The thread ends at the upper side, and runs down to the lower one, where its edges are hidden.
TEST(ThreadEdges, AreThoseOfItsFacesAndHiddenOnlyWhereWanted) {
  for (const bool showsHidden : {false, true}) {
    SCOPED_TRACE(showsHidden);
    ComputedPlate plate;
    plate.input.solid->BodyClass = VekDrwSolStruct::kThreadInHole;
    plate.input.hiddenLines = showsHidden ? VekDrwAllHiddenLines : VekDrwNoHiddenLines;
    const VekFace_var upper = plate.FindFace(10);
    // The thread consists of the upper side alone, so edges that do not touch it must not be
    // chosen.
    plate.input.solid->Faces.Append(upper);
    const VekDrwHLRBodyRecord record(plate.input);
    const VekIHlrView_var feature = GenerationOf(plate.view);
    ThreadEdges threads(plate.request.version, false);
    ASSERT_TRUE(threads.BeginBody(record));
    int drawn = 0;
    plate.ForEachEdge([&](VekHLRResultBrowser& browser, bool isUpper) {
      // Alternates between visible and hidden, so of five edges the first, third and fifth are
      // visible. All five become items, but without hidden lines only those three may remain in
      // the view.
      const char showMode = drawn % 2 ? VekDrwHidden : VekDrwVisible;
      EXPECT_EQ(threads.Choose(browser, showMode) != ThreadEdges::kNotDrawn, isUpper);
      if (!isUpper) return;
      VekPCurve* curve = nullptr;
      double start = 0, end = 0;
      ASSERT_EQ(browser.GetCurve(curve, start, end, 1), S_OK);
      threads.Add(VekIDrwHLREltFactory_var(feature)->CreateGenItem(curve, nullptr, showMode, plate.view));
      ++drawn;
    });
    threads.EndBody();
    EXPECT_EQ(drawn, 5) << "four sides and the hole";
    EXPECT_EQ(feature->GetDrawItemList().Size(), showsHidden ? 5 : 3);
  }
}

TEST(CutFaceAreas, ShowTheSideThatLooksAtTheEye) {
  ComputedPlate plate;
  // Both the lower and the upper side count as cut, yet one area is expected: the lower side looks
  // away from the eye.
  for (double height : {0, 10}) plate.SayOf(height, FaceMaker::kSection);
  const VekDrwHLRBodyRecord record(plate.input);
  CutFaceAreas areas(plate.view, plate.request.plane);
  plate.ForEachEdge([&](const VekHLRResultBrowser& browser, bool) { areas.AddEdge(record, browser, -1); });
  EXPECT_TRUE(areas.Make(*plate.manager.GetBrowser(), {}, {}).empty());
  EXPECT_EQ(GenerationOf(plate.view)->GetShapeList().Size(), 1);
  EXPECT_NE(Dump(plate.view).find("in 0,0 40,30 with 1 hole"), std::string::npos) << Dump(plate.view);
}
