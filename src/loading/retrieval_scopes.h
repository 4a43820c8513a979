// What a retrieval changes around itself, and puts back however it ends.
#pragma once

#include <string>

#include "platform/drafting/generation_context.h"
#include "platform/drafting/links.h"
#include "platform/products/filters.h"
#include "platform/runtime/system.h"
#include "startup/traces.h"

// The links analyzer keeps what it finds out for the time of one use.
class AnalyzerUse {
 public:
  AnalyzerUse(VekIDftGenViewLinks* links, VekDftGenContext* context) : analyzer_(links), context_(context) {
    if (analyzer_) analyzer_->InitUse(context_);
  }
  ~AnalyzerUse() {
    if (analyzer_) analyzer_->EndUse(context_);
  }
  AnalyzerUse(const AnalyzerUse&) = delete;

 private:
  VekIDftGenViewLinksAnalyzer_var analyzer_;
  VekDftGenContext_var context_;
};

// Representations bring their wires along when the view shows wires or points.
class LineicMode {
 public:
  LineicMode(bool isUsed, bool wanted) : before_(VekGetLineicHptMode()) {
    if (isUsed && bool(before_) != wanted) VekSetLineicHptMode(wanted);
  }
  ~LineicMode() { VekSetLineicHptMode(before_); }
  LineicMode(const LineicMode&) = delete;

 private:
  int before_;
};

inline void TraceRetrieval(const std::string& line) {
  if (VekDevelopmentStage() && Trace::GEN_DRW_GETRESULT.IsActive()) Trace::GEN_DRW_GETRESULT.TraPutLN(line);
}

// Frames the requests of one pass in the trace.
class TracedPass {
 public:
  explicit TracedPass(const char* name) : name_(name) {
    TraceRetrieval("=====> STARTING VekIDftPublicGenRequest recursion - " + name_);
  }
  ~TracedPass() { TraceRetrieval("<===== END of VekIDftPublicGenRequest recursion - " + name_); }
  TracedPass(const TracedPass&) = delete;

 private:
  std::string name_;
};
