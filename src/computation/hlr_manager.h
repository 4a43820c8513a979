// Drives the hidden-line engines of one view: which bodies are computed together, which alone, and where the
// reader of the result stands.
#pragma once

#include <memory>
#include <vector>

#include "computation/engine_buffer.h"
#include "interfaces/view_request.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "platform/visualisation/representations.h"
#include "preprocessing/solid_record.h"

class VekDrwHLRMgr {
 public:
  enum Pass { kReady, kNothing, kEnd };

  // The request must outlive the manager. `filterMask`: which kinds of operators may hide bodies, as
  // VekDrwFilter::Mask.
  VekDrwHLRMgr(VekIView* view, VekIHlrView* feature, const ViewRequest& request, int filterMask);
  ~VekDrwHLRMgr();

  // The body's number, from 1; 0 when it can be nothing that has edges. `source`: the body that it was cut
  // from. What is always visible hides behind nothing, as wires do.
  int AddBody(VekBaseUnknown* object, const VekMathTransformation& placement, int hiddenLines, int option,
              VekBaseUnknown* source, bool alwaysVisible);
  // Nobody asks for the hidden edges of the body, which takes time when there are thousands.
  void SkipHidden(int body) { bodies_[body - 1].skipsHidden = true; }
  void SetGeoFactory(VekGeoFactory* factory, VekPlane* plane) {
    factory_ = factory;
    plane_ = plane;
  }
  int GetNbBodies() const { return static_cast<int>(bodies_.size()); }

  // Tells bodies apart by the view's operators, and answers the number of passes.
  int Prepare();
  // Computes the next pass. A failure throws a view error.
  Pass NextPass();

  // ---- The edge that the reader stands on
  // False when the body is not in this pass.
  bool SetCurrentBody(int body);
  VekHLRResultBrowser* GetBrowser() const { return browser_; }
  // 0 visible, 1 hidden, 3 covered by a nearer edge.
  int GetVisibility() const;

 private:
  enum State { kOut = 1, kAlone = 4, kCommon = 5, kWire = 6 };
  struct Body {
    VekBaseUnknown_var object, source;
    VekMathTransformation placement;
    int hiddenLines = 0, option = 0;
    bool skipsHidden = false;
    int state = kCommon;
    int engineIndex = 0;            // in the pass under way; 0: not in it
    std::unique_ptr<OwnedRep> bag;  // its representation, placed
  };

  void Classify(int mask);
  int ChooseFilterMask() const;
  bool PrepareBags(bool areMeasured);
  int HandOver(Body& body);
  Pass ComputeTogether();
  Pass ComputeAlone(int number);
  void StartEngine(bool hiddenLines);
  void Evaluate();

  VekIView_var view_;
  VekIHlrView_var feature_;
  const ViewRequest& request_;
  int filterMask_;
  VekGeoFactory_var factory_;
  VekPlane_var plane_;
  std::vector<Body> bodies_;
  bool isPolyhedral_ = false, hasCutBodies_ = false;
  const bool wiresStandAlone_;
  int passes_ = 0, pass_ = 0, currentBody_ = 0;
  VekDrwHLRMediator_var engine_;
  VekHLRResultBrowser* browser_ = nullptr;  // the engine's
};
