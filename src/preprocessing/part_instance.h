// A part in a view, with the bodies that stand for its threads.
#pragma once

#include <map>

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/drafting/views.h"
#include "platform/part/features.h"
#include "preprocessing/document_instance.h"

// What the threads of all parts of a view are prepared with, and what comes of it.
struct ThreadPreparation {
  VekIDftGenSRFactory_var factory;
  VekIView_var view;
  std::vector<VekMathPlane> planes;  // that the view projects on
  bool screwsAsWhole = false;        // "Screw" instead of "Thread"
  bool simplifiedScrews = false;
  bool isCut = false;              // some section or breakout may open a thread
  std::vector<VekMathPlane> cuts;  // of those, in the model
  // Drawn when the hidden lines are there.
  VekIUnknownList_var threadTops = new VekIUnknownListImpl;
  // Simplified screws and nuts, which keep sections from cutting them, and the instances that they belong to.
  std::vector<VekBody_var> simplifiedBodies;
  std::vector<VekDocumentInstance*> simplifiedOwners;

  // Parts that stand alike share the bodies of their threads: they are cut and drawn as one.
  struct OfPart {
    SolidRecords records;
    std::vector<VekBody_var> simplifiedBodies;
  };
  std::map<std::vector<double>, OfPart> known;
  bool hasBegun = false;  // what the last update left is gone
};

class VekPartInstance : public VekDocumentInstance {
 public:
  // The part's container, or a feature of the part. Without placement it stands at the origin.
  VekPartInstance(const VekBaseUnknown_var& part, const VekBaseUnknown_var& product,
                  const VekMathTransformation* placement);
  ~VekPartInstance() override;

  VekIPrtContainer_var GetPrtContainer() const { return partContainer_; }
  void SetUnfolded() { unfolded_ = true; }
  bool IsUnfolded() const { return unfolded_; }

  // Adds a record for each thread, screw and thread symbol of the part, so that they are drawn like bodies.
  void PrepareThreads(ThreadPreparation& preparation);
  // Their bodies are in the part as long as the instance lives.
  const std::vector<VekBaseUnknown_var>& GetThreadSymbols() const { return threadSymbols_; }

 private:
  class Threads;

  VekIPrtContainer_var partContainer_;
  std::vector<VekBaseUnknown_var> threadSymbols_;
  bool unfolded_ = false;
  const VekBaseUnknown* threadsAreKeptFor_ = nullptr;  // the view whose points lead to their bodies
};
