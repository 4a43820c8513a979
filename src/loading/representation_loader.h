// Loads the representations that a view shows, as far as it needs them and no further.
#pragma once

#include <set>
#include <vector>

#include "loading/retrieved_view.h"
#include "preprocessing/selective_loading.h"

// How far a view needs them.
struct LoadingNeed {
  VekIPrdWorkMode::RepMode mode = VekIPrdWorkMode::VisualisationMode;  // EditionMode is everything
  // What only EditionMode has.
  bool unfolded = false, threads = false, filledFaces = false, patterns = false;
};
LoadingNeed FindLoadingNeed(const RetrievedView& view);

// Made for one load. A look at what is loaded already comes first.
class RepresentationLoader {
 public:
  using Mode = VekIPrdWorkMode::RepMode;
  using Items = std::vector<VekDrwSelectiveLoadingItem>;
  // The modes follow what it loads.
  RepresentationLoader(const RetrievedView& view, const LoadingNeed& need, Items& items,
                       RepLoadingModes& modes);

  bool IsEmpty() const { return isEmpty_; }  // there are no representations
  // So that a filter can see where they lie.
  void LoadMissingPictures();
  // What is filtered out stays as it is. Ends the update where somebody must choose what to load.
  void Load();

 private:
  enum Choice { kAll, kThoseThatAsk };

  void FindLacks();
  bool IsLacking(Mode wanted, Mode current) const;
  void LoadUpTo(Mode mode, Choice choice);
  bool IsChosen(const VekDrwSelectiveLoadingCondition& condition, Mode mode, Choice choice) const;

  const RetrievedView& view_;
  const LoadingNeed need_;
  Items& items_;
  RepLoadingModes& modes_;
  bool isEmpty_ = true, lacksPictures_ = false;
  std::set<Mode> lacking_;  // modes that some representation must still be loaded in
};
