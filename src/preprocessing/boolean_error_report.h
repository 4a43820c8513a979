// Explains to the user why an operator could not cut a body.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/features/feature.h"
#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "platform/runtime/errors.h"
#include "platform/visualisation/representations.h"

class VekPolyBody;
VEK_HANDLES(VekIView);

// What is known of the failure. All may be missing.
struct BooleanFailure {
  VekISpecObject_var viewOperator;
  VekBaseUnknown_var part;  // as the view links to it
  VekUnicodeString partName, bodyName;
  VekBody_var first, second;  // the operands of the modeler
  VekBody_var body;           // the one at fault; else the first
  VekError_var error;
  VekListPtrVekBody located;  // at fault, as far as somebody knows more than the error tells

  // Of meshes, where they stand.
  VekPolyBody *operand = nullptr, *tool = nullptr;
  VekMathTransformation operandPlace, toolPlace;
  int number = 0;
  int closureSurgeries = 0;  // before the operation
};

// A text, and the bodies with their faulty faces marked. It is shown by a panel of the host, if there is one:
// an extension of this class that answers VekIDrwBooleanErrorMgr. Then the panel owns the copies of the
// bodies and what shows them; else they go with the report.
class VekDrwBooleanErrorMgr : public virtual VekBaseUnknown {
  VEK_COMPONENT(VekDrwBooleanErrorMgr)
 public:
  ~VekDrwBooleanErrorMgr() override;
  // Fails when the operator belongs to no view.
  HRESULT ReportError(const BooleanFailure& failure);
  const VekUnicodeString& GetMessage() const { return message_; }
  // False when nobody showed it.
  bool Show();

 private:
  void AppendHeader();
  void AppendPolyBodyDiagnosis();
  void CollectFaultyFaces();
  void BuildMarkers();
  void BuildDetailedMarkers();
  void MarkBody(VekBody& located, double size);
  void MarkWhole(VekBody& body, double size);
  Vek3DBagRep* NewBag();

  BooleanFailure failure_;
  VekIView_var view_;
  VekUnicodeString message_;
  VekBody_var first_, second_;  // copies
  VekListPtrVekBody located_;
  VekListPtrVekFace faultyFaces_, facesInFirst_;
  VekRawCollint isInFirst_;  // of each faulty face
  int faultyReps_ = 0;
  std::vector<Vek3DBagRep*> bags_;  // all that were made
  Vek3DRep *operand_ = nullptr, *tool_ = nullptr;
  Vek3DBagRep *top_ = nullptr, *markers_ = nullptr, *copies_ = nullptr;
};
VEK_HANDLES(VekDrwBooleanErrorMgr);
