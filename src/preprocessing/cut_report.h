// Tells the user of bodies that the operators of a view could not cut.
#pragma once

#include "platform/drafting/drafting_errors.h"
#include "platform/drafting/views.h"
#include "preprocessing/body_cutter.h"
#include "preprocessing/document_instance.h"

class CutReport {
 public:
  explicit CutReport(const VekIView_var& view) : view_(view) {}
  // A mesh is left out, with one warning for all of them. An exact body ends the computation: throws a view
  // error with its name. Both are explained to whoever looks at panels.
  void Add(const VekDocumentInstance& instance, const VekDrwSolStruct& solid, const FailedCut& cut,
           const VekISpecObject_var& viewOperator = nullptr);
  // An exact body of which only the mesh could be cut: one warning for all of them.
  void AddMeshed(const VekDocumentInstance& instance, const VekDrwSolStruct& solid);
  bool LeftOutMeshes() const { return leftOut_ != nullptr; }

 private:
  void Warn(VekDrwViewUpdateError_var& warning, const char* key, const VekUnicodeString& part,
            const VekUnicodeString& body);

  VekIView_var view_;
  VekDrwViewUpdateError_var leftOut_, meshed_;
};
