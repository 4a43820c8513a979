// Axis lines, center lines and threads that a view draws by itself for the parts that it shows.
//
// Elements of the last update are kept, and with them whatever the user changed on them, as long as the model
// still has what they stand for.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "dressup/near_places.h"
#include "dressup/parent_axes.h"
#include "dressup/thread_analysis.h"
#include "links/link_table.h"
#include "platform/drafting/dress_up.h"
#include "preprocessing/document_instance.h"

class RecordFolder;

// Where an update found no lines, axis lines, center lines and threads have nothing to belong to. What the
// user changed on them waits.
void RemoveMarksWithoutLines(const VekIView_var& view);

// It lives for one call of its owner.
class VekDrwPartPostprocessor {
 public:
  // The request must outlive the postprocessor.
  VekDrwPartPostprocessor(const VekIView_var& view, const ViewRequest& request);

  // Mode 0 axis and center lines, 1 axis lines, 2 center lines, -1 none of them; what is not wanted any more
  // goes. S_FALSE when no axis was found.
  HRESULT ComputeAxisAndCenterLines(const DocumentInstances& instances, int mode, bool threads);

  // Kind 1 spares axis lines, 2 center lines, -1 neither; threads go unless `keepThreads`. S_FALSE for a view
  // without elements.
  HRESULT DeleteGeneratedDressUps(int kind, bool keepThreads);
  HRESULT RunDressUpMediator();
  // Dimensions that the update found changed are now marked as treated.
  HRESULT UpdateDimensionStates();

 private:
  struct AxisLine {
    VekIDrwAxisLine_var element;
    bool isUserMade = false;  // or published by a 3D source: not ours to change
    bool isValid = false, isExtended = false;
    VekMathLine2D line;
  };
  // What a center line may be tied to.
  struct ShownCircle {
    VekMathPoint2D center;
    double radius = 0;
    VekFace* face = nullptr;
    VekBody_var body;
    VekIDftLinkableObject_var link;
  };
  // A center line or thread, with its place: asking the element for it means to look for its face.
  template <class Interface>
  struct Centered {
    explicit Centered(const VekHandle<Interface>& element);
    VekHandle<Interface> element;
    VekMathPoint2D center;
    double radius = -1;        // below 0: it has no place
    double reach = 0;          // radius of the largest circle around it that has no center line of its own
    bool isPublished = false;  // by a 3D source: not ours to change
    bool isSeen = false;       // what it stands for, in this update
    ShownCircle widest;        // that a center line was found for in this update
    // What the model says now of an element of an earlier update.
    enum State { kOpen, kConfirmed, kRemoved };
    State state = kOpen;
  };
  using CenterLine = Centered<VekIDrwCenterLine>;
  using Thread = Centered<VekIDrwThread>;
  using ThreadsByPlace = VekLinkTable<std::vector<Thread*>>;
  struct AxisCandidate {
    VekMathLine2D line;
    std::vector<VekFace*> faces;  // that it is the axis of; a new element stands for the first one
    FaceSet madeWith;
    VekBody_var body;
    VekIDftLinkableObject_var link;
  };
  // The body under work, at its place in the view.
  struct ShownBody {
    const VekDrwSolStruct& solid;
    VekIDftLinkableObject_var link;
    VekMathTransformation placement;
    bool isUnfolded;  // its faces give no axes of their own
  };
  // What is known of its faces so far.
  struct FaceScan {
    const ShownBody& body;
    VekDrwDressUpContext context;
    VekDrwDressUpContext::Done done = {};
    std::vector<AxisCandidate> axes = {};
    std::size_t recordedAxis = 0, recordedCenter = 0;  // of those done, what the monitor knows
  };
  // What a new center line or thread stands for.
  struct Circle {
    VekMathPoint2D center;
    double radius;
    VekFace* face;
    VekBaseUnknown_var feature = nullptr;
    const double* threadRadius = nullptr;
    bool isHidden = false;
  };

  // ---- Elements
  void CollectElements(const DocumentInstances& instances);
  bool FollowParent(VekIDrwAxisLine& element) const;
  AxisLine Describe(const VekIDrwAxisLine_var& element) const;
  int ReadUnfoldMode(int mode) const;
  void DressUpInstance(VekDocumentInstance& instance, int mode, bool threads, int unfoldMode);
  void DressUpFaces(const ShownBody& body, int mode, int unfoldMode, const RecordFolder& folder);
  void DressUpFace(VekFace* face, VekDrwDressUpContext::Kind kind, FaceScan& scan,
                   const RecordFolder& folder);
  static void Record(const RecordFolder& folder, const std::optional<VekMathLine2D>& line,
                     const FaceSet& visited, FaceScan& scan);
  FaceSet ListMadeWith(const AxisCandidate& axis) const;
  bool Unite(AxisCandidate& axis, const AxisCandidate& other) const;
  void MergeAxes(std::vector<AxisCandidate> axes);
  HRESULT CreateOrMergeAxisLine(const AxisCandidate& axis);
  void Add(const AxisLine& axisLine);
  void Add(const CenterLine& line);
  void Add(const Thread& thread);
  VekIDrwAxisLine_var CreateOneAxisLine(const AxisCandidate& axis);
  HRESULT CreateOneCenterLine(const Circle& circle, const ShownBody& body);
  void TieTo(CenterLine& line, const ShownCircle& circle);
  void FitCenterLinesToWhatIsSeen();
  HRESULT CreateOneThread(const Circle& circle, const ShownBody& body);
  // Null when there is none.
  CenterLine* FindCenterLine(const VekMathPoint2D& center);
  Thread* FindThread(const Circle& circle);

  // ---- Threads
  void ReconcileExistingThreads(const DocumentInstances& instances);
  void ReconcileThread(VekDrwThreadContext& context, Thread& thread);
  void DropUnconfirmedThreads();
  void CreateThreadsOfBody(const ShownBody& body);
  void FitAxesOfThreads();
  template <class Mark>
  void RemoveUnseen(std::vector<Mark>& marks);

  VekIView_var view_;
  VekIHlrView_var generated_;
  VekIDrwDressUpContainer_var container_;
  const ViewRequest& request_;
  double tolerance_;
  double gap_;  // between two axes that are one
  // What was removed while bodies are dressed up stays, without its element: positions last as long.
  std::vector<AxisLine> axisLines_;
  std::vector<CenterLine> centerLines_;  // without threads
  std::vector<VekIDrwCenterLine_var> created_;
  std::vector<Thread> threads_;
  NearPlaces placesOfAxes_, placesOfCenterLines_, placesOfThreads_;
  VekDrwThreadContext::Definitions definitions_;
  std::optional<ParentAxes> parentAxes_;
  bool hasAxis_ = false;
};
