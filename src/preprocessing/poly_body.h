// Polyhedral bodies on their way through the preprocessing: their holder, and the record of what became of
// which face.
#pragma once

#include <unordered_map>
#include <vector>

#include "platform/hidden_line/exact.h"
#include "platform/polyhedral/body.h"

// Carries a polyhedral body where components are expected.
class VekDrwPolyBody : public VekIPolyBodyHolder {
  VEK_COMPONENT(VekDrwPolyBody)
 public:
  // The tag tells the results of one request apart; cuts hand it on.
  VekDrwPolyBody(VekPolyBody* body, unsigned tag) : body_(body), tag_(tag) {}
  VekPolyBody* GetPolyBody() override { return body_; }
  unsigned GetTag() const { return tag_; }

 private:
  VekHandle<VekPolyBody> body_;
  unsigned tag_;
};
VEK_HANDLES(VekDrwPolyBody);

// What polyhedral Booleans made: for each face of a result, the faces that it comes from. Faces belong to
// their bodies, which must outlive the journal: let it keep those that nobody else does.
class VekDrwPolyBodyJournal : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwPolyBodyJournal)
 public:
  VekDrwPolyBodyJournal() = default;
  // Goes on where the other one ends, which may be null.
  explicit VekDrwPolyBodyJournal(const VekDrwPolyBodyJournal* earlier);
  void Keep(VekPolyBody* body) { kept_.emplace_back(body); }
  // Either source may be null.
  HRESULT AddOperation(VekPolyFace* result, VekPolyFace* operand, VekPolyFace* tool);
  // Appends what the face has become in the end, in the order of the records; a face that is reached in two
  // ways is there twice. 0 when nothing was made from it.
  int FindLast(VekPolyFace* face, VekRawCollPV& lasts) const;
  // To the trace, in development only.
  HRESULT DUMP(const VekUnicodeString& title) const;

 private:
  struct Source {
    VekPolyFace* face;
    unsigned surface;
  };
  struct Operation {
    Source result, operand, tool;
  };
  bool Follow(VekPolyFace* face, std::vector<VekPolyFace*>& way, VekRawCollPV& lasts) const;
  std::vector<Operation> operations_;
  std::unordered_map<const VekPolyFace*, std::vector<std::size_t>> ofSource_;  // operations, in their order
  std::vector<VekHandle<VekPolyBody>> kept_;
};
VEK_HANDLES(VekDrwPolyBodyJournal);

// 0 when the cell is no face or has no surface.
unsigned GetPolyFaceSurfaceID(VekPolyCell* cell);

// A closed box, for cutting. Corners 0 to 3 are one end, 4 to 7 the other in the same order, as x, y, z; 0-1,
// 2-3, 0-2 and 1-3 are sides of an end.
VekPolyBody* CreatePolyBodyFromBox(const double corners[24], bool solid);

// Repairs of one computation: those of the first attempt, and the later, bolder ones.
struct PolyBodyCorrections {
  int level0 = 0, level1 = 0;
};
// Closes gaps, more of them at each call. Start with the tolerance -1 and go on with the one that comes back.
// The body keeps its reference; the count of open edges only sinks.
void AutoCorrectPolyBody(VekPolyBody*& body, double& tolerance, int& openEdges,
                         PolyBodyCorrections& corrections);
// In development only.
void ShowPolyBodyCorrectionInfo(const PolyBodyCorrections& corrections);
