// What ties an operator to the 3D model, so that it follows when the model changes.
#pragma once

#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"

// Reads a connector that the operator holds. It looks again at the model whenever it is made.
class ModelTie {
 public:
  explicit ModelTie(const VekISpecObject_var& connector);

  // Null when the cell cannot be read.
  const VekCell_var& GetCell() const { return cell_; }
  // The cell is gone for good: its document is open, and lacks it. One that cannot be opened keeps its ties.
  bool IsLost() const;
  // From the coordinates of the cell's body into those of what the view shows.
  VekMathTransformation GetPlacement(const VekIView_var& view) const;

 private:
  VekIDrwConnector_var connector_;
  VekCell_var cell_;
};
