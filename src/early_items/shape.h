// Generated areas: closed contours of a view, filled with the pattern of the 3D object that they were cut
// from.
//
// The pattern belongs to the table that the view keeps for the object, and an area only points at that table:
// all areas of one object look alike, in every view.
#pragma once

#include <vector>

#include "interfaces/early_objects.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/links.h"
#include "platform/drafting/patterns.h"
#include "platform/features/feature.h"

class PatternIndex;

class VekEarlyGenShapeDrawShapeExt : public VekIDrawShape, public VekIAreaOfFace {
  VEK_COMPONENT(VekEarlyGenShapeDrawShapeExt)
 public:
  ~VekEarlyGenShapeDrawShapeExt() override;

  // ---- Contours: the outer one first, then its holes
  void SetContours(int count, const int* pointCounts, const double* coordinates) override;
  void GetContours(int& count, const int*& pointCounts, const double*& coordinates) override;
  VekMathBox2D GetBox2D() override;

  // ---- The 3D object
  void SetLinkableObject(VekIDftLinkableObject* object, unsigned char noTableSearch) override;
  HRESULT GetLinkableObject(VekIDftLinkableObject** object) override;
  VekBaseUnknown_var GetLinkedElement() override;
  VekIProduct_var GetProduct() override;
  HRESULT GetLinkOccurrence(VekIDftLinkableObject** occurrence) override;
  void SetLinkOccurrence(VekIDftLinkableObject* occurrence) override;
  HRESULT GetDrwMaterial(VekIDrwMaterial** material) override;

  // ---- Its pattern
  VekIPatternMappingTable_var GetPatternMappingTable() override;
  HRESULT SetPatternMappingTable(const VekBaseUnknown_var& table) override;
  void ComputePattern(const VekIView_var& view = nullptr) override;
  VekIDrwPattern_var GetPattern() override;

  // ---- Changes of the user
  void ReplacePattern(const VekIDrwPattern_var& pattern, const int* chosen) override;
  void SetPattern(const VekIDrwPattern_var& pattern) override;
  HRESULT SetStandardPattern(const VekUnicodeString& name, int propagate) override;
  HRESULT PropagatePattern() override;
  HRESULT SetHFRTag(int tag) override;
  HRESULT GetHFRTag(int& tag) override;

  unsigned GetFaceTag() override;
  void SetFaceTag(unsigned tag) override;
  void FindPatternOfMarks(VekIDftLinkableObject* object, int tagOfMarks) override;

 private:
  VekIEarlySpec_var Early() { return GetImpl(0); }
  VekIView_var View();
  VekIDftLinkableObject_var Object();
  // Null when the object has none yet.
  VekIDrwPattern_var FindPattern();

  std::vector<int> pointCounts_;  // of the contours that were asked for last
  std::vector<double> coordinates_;
  VekIDftLinkableObject_var object_, occurrence_;
};
