#include "preprocessing/poly_cut.h"

#include "preprocessing/operator_body.h"

PolyCut CutPolyBody(VekPolyBody* body, const VekMathTransformation& placement, VekPolyBody* tool,
                    const VekMathTransformation& toolPlacement, int operation) {
  constexpr int kAttempts = 4;
  PolyBodyCorrections corrections;
  double tolerance = -1;
  int openEdges = -1;
  PolyCut cut;
  cut.operand = body;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    if (attempt) {
      VekPolyBody* repaired = nullptr;
      cut.operand.GiveTo(&repaired);
      AutoCorrectPolyBody(repaired, tolerance, openEdges, corrections);
      *cut.operand.Receive() = repaired;
    }
    cut.journal = new VekDrwPolyBodyJournal;
    VekDrwPolyBodyJournalObserver observer(cut.journal);
    if (cut.operand)
      VekPolyBodyBoolean().Run(cut.operand, &placement, tool, &toolPlacement, operation, &observer,
                               *cut.result.Receive());
    if (cut.result) {
      if (attempt) ShowPolyBodyCorrectionInfo(corrections);
      return cut;
    }
    if (ArePolyBodyBoxesDisjoint(cut.operand, &placement, tool, &toolPlacement) == 1) return cut;
    if (openEdges == 0) break;
  }
  cut.failed = true;
  return cut;
}
