// Cuts the bodies of a view with its detail and breakouts.
#pragma once

#include "platform/drafting/generation_spec.h"
#include "platform/drafting/views.h"
#include "preprocessing/document_instance.h"

class VekProfilePartTools;

class VekDrwPartPreprocessor {
 public:
  explicit VekDrwPartPreprocessor(const VekIView_var& view) : view_(view) {}
  // S_FALSE when a mesh could not be cut: the view then keeps a warning. Throws a view error when a body
  // cannot be cut, and for sections, which cannot be computed yet.
  HRESULT ProcessParts(const DocumentInstances& instances);

 private:
  struct Operators {
    VekISpecObject_var detail;
    VekListValVekISpecObject_var breakouts;
  };
  Operators GatherOperators() const;
  void CutInstance(VekDocumentInstance& instance, const Operators& operators);
  // `keeps`: what lies in the tool stays, else the rest.
  void Cut(VekDocumentInstance& instance, const VekProfilePartTools& tools, bool keeps);
  void CutExact(VekDocumentInstance& instance, VekDrwSolStruct& record, const VekProfilePartTools& tools,
                bool keeps);
  void CutPolyhedral(VekDocumentInstance& instance, VekDrwSolStruct& record, const VekProfilePartTools& tools,
                     bool keeps);
  void WarnOfMesh(VekDocumentInstance& instance, unsigned number);
  void Fail(const char* message, const char* more = nullptr) const;

  VekIView_var view_;
  bool warned_ = false;
};
