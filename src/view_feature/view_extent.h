// The 2D and 3D extent of a view: cached, kept in the drawing, and computed when neither knows it.
#pragma once

#include <memory>

#include "platform/drafting/drafting_boxes.h"
#include "platform/features/feature.h"

class ResultLists;

// Boxes given are taken over, boxes answered are new; null when there is none. Who asks for one changes
// nothing in the drawing, or looking at a view would end undo.
class ViewExtent {
 public:
  ViewExtent(VekISpecObject& viewFeature, ResultLists& results)
      : viewFeature_(viewFeature), results_(results) {}

  // ---- Of what is drawn, in the view's plane
  void SetBox2D(VekDraftingBox2D* box);
  VekDraftingBox2D* GetBox2D();
  void ComputeBox2D();  // and keeps it

  // ---- Of what the view's links show
  void SetBox3D(VekDraftingBox3D* box);
  VekDraftingBox3D* GetBox3D();

  // ---- Of what the last update drew, in space. Never computed here.
  void SetResultBox3D(VekDraftingBox3D* box);
  HRESULT GetResultBox3D(VekMathBox* box);

  // Drops what is cached.
  void Forget();
  // The drawing knows no extent either, until the next one is computed.
  void Clear(bool alsoIn3D);

 private:
  std::unique_ptr<VekDraftingBox2D> MeasureResult() const;
  std::unique_ptr<VekDraftingBox3D> MeasureSources() const;
  int GeometryStamp() const;
  template <class EarlyBox, class Box>
  bool Keep(const char* attribute, const char* earlyType, const Box& box);

  VekISpecObject& viewFeature_;
  ResultLists& results_;
  std::unique_ptr<VekDraftingBox2D> box2D_;
  std::unique_ptr<VekDraftingBox3D> box3D_, resultBox3D_;
  int geometryStamp_ = 0;  // of the generated geometry when the 2D box was stored; 0 none
};
