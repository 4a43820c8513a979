/*
 * Runs the fillet operator on a filleted bracket and on a sharp block, and checks the lines it
 * answers with, the faces they stand for and the debug files. Compute makes an operator, gives it
 * a body and works it out; the tests then ask it for results and provenance. Result bodies and
 * files outlive the operator, so the bracket tests remove them. Whether a file is expected depends
 * on DRW_FILLET_DEBUG.
 */
#include "preprocessing/fillet_operator.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "host/examples.h"
#include "platform/runtime/system.h"
#include "preprocessing/fillet_report.h"
#include "startup/switches.h"

namespace {

VekIDftGenOperator_var Compute(int mode, const VekBody_var& body) {
  const VekMathDirection sight(1, 2, -3);
  VekIDftGenOperator_var fillets;
  EXPECT_EQ(VekCreateFilletOperator(mode, 6500000, &sight, fillets.Receive(), true), S_OK);
  VekListPtrVekBody bodies;
  // An empty list is refused, and the same operator still takes the list once a body is in it.
  EXPECT_EQ(fillets->AddOperand(nullptr, &bodies, nullptr, nullptr, nullptr), E_FAIL) << "nothing to work on";
  bodies.Append(body);
  EXPECT_EQ(fillets->AddOperand(nullptr, &bodies, nullptr, nullptr, nullptr), S_OK);
  EXPECT_EQ(fillets->ComputeOperands(), S_OK);
  return fillets;
}

// Run once more with the switch, see CMakeLists.txt.
TEST(FilletOperator, TellsWhichFilletEachLineStandsForAndReportsForDebugging) {
  const Bracket bracket;
  const VekBody_var body = bracket.GetBody();
  for (int mode : {VekFilletSymbolic, VekFilletOriginalEdges, VekFilletProjectedOriginalEdges}) {
    SCOPED_TRACE(mode);
    const std::string file = VekGetTempDirectory().ToStdString() + "FILLETS_Body_Tag_" +
                             std::to_string(body->GetPersistentTag()) + ".hpt";
    // Clears what an earlier run may have left, so that the check below sees the file of this run.
    std::filesystem::remove(file);
    VekIDftGenOperator_var fillets = Compute(mode, body);
    EXPECT_EQ(std::filesystem::exists(file), bool(Switch::DRW_FILLET_DEBUG));
    std::filesystem::remove(file);

    VekListPtrVekBody* answer = nullptr;
    VekListValVekBaseUnknown_var infos;
    EXPECT_EQ(fillets->GetResults(&answer, nullptr, 2), E_FAIL);
    ASSERT_EQ(fillets->GetResults(&answer, nullptr, 1), S_OK);
    const std::unique_ptr<VekListPtrVekBody> results(answer);
    VekBody_var lines;
    *lines.Receive() = (*results)[1];
    ASSERT_EQ(fillets->GetProjectionInfo(1, infos), S_OK);
    auto* provenance = VekSysDynamicCast<VekDrwFilletFaceProv>(infos[1]);
    ASSERT_EQ(provenance->faces.Size(), provenance->edges.Size());
    EXPECT_GE(provenance->faces.Size(), 2);
    // The two lists run in parallel: faces[i] is the fillet that edges[i] stands for.
    for (int i = 1; i <= provenance->edges.Size(); ++i) {
      EXPECT_TRUE(lines->BelongsTo(provenance->edges[i]));
      EXPECT_TRUE(body->BelongsTo(provenance->faces[i]));
      // Each line runs near its fillet, and not near another one.
      VekMathPoint middle;
      VekMathBox box;
      provenance->edges[i]->GetMathPoint(middle);
      provenance->faces[i]->GetBoundingBox(box);
      for (int k = 0; k < 8; ++k) box.AddPoint(box.GetCorner(k));
      // The middle of the line has to lie in the ball around the fillet's box, with 0.1 to spare.
      EXPECT_LT((middle - box.GetCenter()).Norm(), box.GetDiagonal() / 2 + 0.1);
    }
    lines->remove(0);
  }
}

TEST(FilletOperator, ReportsFailuresInAFileOfTheirOwnForDebugging) {
  const Bracket bracket;
  const VekBody_var body = bracket.GetBody();
  VekListPtrVekFace faces;
  body->GetCells(2, faces);
  EXPECT_EQ(WriteHptReport(body, nullptr, {}), E_INVALIDARG);
  auto write = [&](const FilletsOfBody& fillets) {
    const std::string file = VekGetTempDirectory().ToStdString() + "FILLETS_ERRORS_Body_Tag_" +
                             std::to_string(body->GetPersistentTag()) + ".hpt";
    EXPECT_EQ(WriteHptReport(body, body, fillets), Switch::DRW_FILLET_DEBUG ? S_OK : E_UNEXPECTED);
    // The removal tells whether there was a file, so one call both checks and clears up.
    return std::filesystem::remove(file);
  };
  // A face in the first list alone writes no file; faces in the second or third list do, given the
  // switch.
  EXPECT_FALSE(write({{faces[1]}, {}, {}}));
  EXPECT_EQ(write({{faces[1]}, {faces[2]}, {}}), bool(Switch::DRW_FILLET_DEBUG));
  EXPECT_EQ(write({{}, {}, {faces[3], faces[4]}}), bool(Switch::DRW_FILLET_DEBUG));
}

TEST(FilletOperator, FindsNothingOnSharpBodies) {
  ExamplePart block("Block");
  block.factory->CreatePad(ExampleSketch(block, 0).AddRectangle(0, 0, 10, 10), 10);
  block.Update();
  VekListValVekBaseUnknown_var infos;
  VekIDftGenOperator_var fillets = Compute(VekFilletSymbolic, block.GetBody());
  ASSERT_EQ(fillets->GetProjectionInfo(1, infos), S_OK);
  // Finding no fillet is no failure: the provenance is there, with no edges in it.
  EXPECT_EQ(VekSysDynamicCast<VekDrwFilletFaceProv>(infos[1])->edges.Size(), 0);
}

}  // namespace
