// What raster results are drawn with.
#pragma once

#include <optional>
#include <unordered_map>

#include "platform/geometry/topology.h"
#include "platform/visualisation/representations.h"

// Visible lines and those that the user hid lie in one node: what is drawn in which space is settled line by
// line.
class VekDrw2DCustomRep : public Vek2DCustomRep {
  VEK_COMPONENT(VekDrw2DCustomRep, Vek2DCustomRep)
 public:
  VekDrw2DCustomRep() = default;
  void DrawShading(VekRender& render, int mode) override;

  // What lies at a position now; null where one was taken out. Each goes on from the one before.
  struct LineChange {
    int index;
    VekGraphicPrimitive_var primitive;
    VekGraphicAttributeSet attributes;
  };
  // Since the last call. Nothing when so much is new that only the whole tells it.
  std::optional<std::vector<LineChange>> TakeChanges();

  using Lines = std::vector<VekGraphicPrimitive_var>;
  // In their order.
  const Lines& GetLinesOfTag(unsigned tag);

 protected:
  void OnChange(Change change, int index) override;

 private:
  bool LiesInHiddenGroup() const;
  void NoteChange(Change change, int index);
  void KeepTags(Change change, int index);

  std::optional<std::vector<LineChange>> changes_;
  // All primitives in their order, and the lines among them. Empty until somebody asks.
  Lines listed_;
  std::unordered_map<unsigned, Lines> linesByTag_;
};

class VekDrwVisuToolBox : public VekBaseUnknown {
  VEK_COMPONENT(VekDrwVisuToolBox)
 public:
  // All faces of the body, each with 1 when it lies in the reference body too. The latter may be null.
  static HRESULT GetIncludedFaces(VekBody* body, VekBody* reference, VekListPtrVekFace& faces,
                                  VekRawCollint& included);
};
