// The box of what a view shows of the 3D model, in the coordinates of the model.
#pragma once

#include <optional>
#include <vector>

#include "loading/retrieved_view.h"
#include "platform/visualisation/renders.h"

class ContentBox {
 public:
  // The view must outlive the box.
  explicit ContentBox(const RetrievedView& view) : view_(view) {}

  const VekMathBox& Get() const { return box_; }
  void Add(const VekMathBox& box) { box_.AddBox(box); }
  // Turned bodies only count after AddTurnedBodies.
  void AddBody(const VekBody_var& body, const VekMathTransformation& placement);
  void AddTurnedBodies();

  // Of what the picture shows; wires and points only where the view shows such. None when nothing is left.
  std::optional<VekMathBox> Measure(VekRep* picture);

  // What is filtered out counts in some views. The others only know that their box lacks something.
  bool HoldsFiltered() const { return view_.boxHoldsFiltered; }
  void NoteFiltered() { isIncomplete_ |= !HoldsFiltered(); }
  void AddFiltered(const VekMathBox& box) {
    if (HoldsFiltered()) Add(box);
    NoteFiltered();
  }
  bool IsIncomplete() const { return isIncomplete_; }

 private:
  // Its box, turned with it, is too large. What it really takes is only measured where that matters.
  struct TurnedBody {
    VekBody_var body;
    VekMathTransformation placement;
    VekMathBox box;
  };

  const RetrievedView& view_;
  VekMathBox box_;
  bool isIncomplete_ = false;
  std::vector<TurnedBody> turnedBodies_;
  VekHandle<VekSupport> support_;
  VekHandle<Vek3DBoundingBoxRender> render_;  // made when the first picture is measured
};

// Around the box after it was placed: larger than its content when that is turned.
VekMathBox PlaceBox(const VekMathBox& box, const VekMathTransformation& placement);
