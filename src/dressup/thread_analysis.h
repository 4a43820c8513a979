// The threads of one body as a view shows them, and the elements that stand for them.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "dressup/face_analysis.h"
#include "platform/drafting/dress_up.h"

class VekDrwSRThread2DSymbolImpl;

class VekDrwThreadContext : public VekDrwDressUpContext {
 public:
  // What is known of each threaded feature, by the link of its instance; whatever was found out once serves
  // the whole pass.
  using Definitions = std::unordered_multimap<VekIDftLinkableObject*, std::unique_ptr<VekDrwThreadDef>>;

  // The feature of the body that the record comes from; null when it has none, or one without threads.
  static VekISpecObject_var GetTool(const VekDrwSolStruct& solid);

  VekDrwThreadContext(const VekIView_var& view, const ViewRequest& request,
                      const VekIDftLinkableObject_var& link, const VekDrwSolStruct* solid);

  // Rebuilds a thread of an earlier update on what its feature says now. Fails when it is none of this
  // document, or when its face is no thread any more; `invalid` is set when the feature has no sound threads
  // left. An earlier update may have found the thread itself invalid: that counts no more.
  HRESULT UpdateExistingThread(const VekIDrwThread_var& thread, Definitions& definitions, bool& invalid);
  // Ties a thread to the feature that bears its face now.
  void ReReferenceThread(const VekIDrwThread_var& thread);
  // Null when the view shows no thread of the feature. It stays with the definitions.
  VekDrwThreadDef* ComputeThreadDefinition(const VekIGenDrwThreadableList_var& threadable,
                                           const VekMathTransformation* transformation,
                                           Definitions& definitions);

  // Threaded features of the body; none when its threads are not to be drawn.
  VekListValVekISpecObject_var ListThreadables() const;

 private:
  struct Data {
    VekListPtrVekFace faces;
    VekRawColldouble diameters;
    VekListVal<VekMathLine> axes;
    VekRawCollint flags;
  };
  VekDrwThreadDef* FindDefinition(VekBaseUnknown* threadable, const Definitions& definitions) const;
  // Both append. S_FALSE when the body has no symbols of the feature; fails when the view shows nothing of
  // them.
  HRESULT AskSymbols(VekBaseUnknown* threadable, const VekMathTransformation* transformation, bool all,
                     Data& data);
  HRESULT AskFeature(const VekIGenDrwThreadableList_var& threadable, Data& data) const;
  HRESULT UpdateThreadSymbolFlags(VekDrwSRThread2DSymbolImpl& symbol,
                                  const VekMathTransformation* transformation);
  HRESULT MatchSymbolsToCircles(VekDrwSRThread2DSymbolImpl& symbol,
                                const std::vector<VekMathPoint2D>& centers, const VekRawCollint& hidden,
                                const VekMathTransformation* transformation);
  VekDrwThreadDef* AddDefinition(VekBaseUnknown* threadable, const Data& data,
                                 Definitions& definitions) const;
  void DropUnseenFaces(VekDrwThreadDef& definition, const VekMathTransformation* transformation) const;
  void FindCircles(VekDrwThreadDef& definition, const VekMathTransformation* transformation);
  bool IsOnAxis(VekFace* face, const VekMathLine& axis) const;

  VekISpecObject_var tool_;
  VekBaseUnknown_var toolResult_;
};

// A thread of which nothing is visible is drawn dashed.
HRESULT SetThreadQuadrant(const VekIDrwThread_var& thread, bool isHidden);
// Radius of the largest circle around it that its axes cross too.
void SetAxisReach(const VekIDrwThread_var& thread, double reach);
inline constexpr double kAxesOfCenterLine = -1;  // which stands in the same place
