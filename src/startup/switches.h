// Environment switches: every variable that the library reads, stated once, with the moment when it is read.
//
//   if (Switch::DRW_ALL_REPS) …                          // on when the variable is set, whatever its value
//   double sag = Switch::DRW_POLYOP_SAG.Real(usualSag);  // its value, when it has one
#pragma once

#include <mutex>
#include <optional>
#include <string>

namespace Switch {

// The value of a variable, or that there is none.
class Value {
 public:
  Value() = default;
  explicit Value(const char* name);
  explicit operator bool() const { return text_.has_value(); }
  // Empty when not set.
  std::string Text() const { return text_.value_or(""); }
  // `otherwise` when the variable is not set or holds no number.
  int Integer(int otherwise = 0) const;
  double Real(double otherwise = 0) const;

 private:
  std::optional<std::string> text_;
};

// Read when the library is loaded: what the environment becomes later has no effect.
class AtLoad : public Value {
 public:
  explicit AtLoad(const char* name) : Value(name), name_(name) {}
  // For the few readers that ask anew each time.
  Value Now() const { return Value(name_); }

 private:
  const char* name_;
};

// Read once, when first asked.
class OnFirstUse {
 public:
  explicit constexpr OnFirstUse(const char* name) : name_(name) {}
  explicit operator bool() const { return bool(Read()); }
  std::string Text() const { return Read().Text(); }

 private:
  const Value& Read() const {
    std::call_once(read_, [this] { value_ = Value(name_); });
    return value_;
  }
  const char* name_;
  mutable std::once_flag read_;
  mutable Value value_;
};

// Read whenever asked.
class AtEachUse {
 public:
  explicit constexpr AtEachUse(const char* name) : name_(name) {}
  explicit operator bool() const { return bool(Value(name_)); }
  std::string Text() const { return Value(name_).Text(); }

 private:
  const char* name_;
};

#define PLENDOR_SWITCH(When, name) inline const When name{#name};

// clang-format off
PLENDOR_SWITCH(AtLoad, DRW_AdvancedHLRMotor)  // see HlrEngineMode
PLENDOR_SWITCH(AtLoad, DRW_ALL_BOUNDARIES)
PLENDOR_SWITCH(AtLoad, DRW_ALL_HLR)
PLENDOR_SWITCH(AtLoad, DRW_ALL_REPS)
PLENDOR_SWITCH(AtLoad, DRW_ALWAYS_DISPLAY_ERROR_PANEL)
PLENDOR_SWITCH(AtLoad, DRW_APPROXIMATE_QUICK_TILING)  // number of a tile
PLENDOR_SWITCH(AtLoad, DRW_AreaFromFilledFaces_Old)
PLENDOR_SWITCH(AtLoad, DRW_AutoHideCheck)
PLENDOR_SWITCH(AtLoad, DRW_Boolean_Debug_Mode)
PLENDOR_SWITCH(AtLoad, DRW_BREAKOUT_HATCHING_R13)
PLENDOR_SWITCH(AtLoad, DRW_CALLOUT_DIMENSION)
PLENDOR_SWITCH(AtLoad, DRW_CALLOUT_LEADER_FREE_ORIENT)
PLENDOR_SWITCH(AtLoad, DRW_CREATE_ANN_CALLOUTS)
PLENDOR_SWITCH(AtLoad, DRW_EDGECURV_FILTER)
PLENDOR_SWITCH(AtLoad, DRW_EXHIBIT_GME_BENDLINES)
PLENDOR_SWITCH(AtLoad, DRW_FILLET_DEBUG)
PLENDOR_SWITCH(AtLoad, DRW_FILLET_K1)
PLENDOR_SWITCH(AtLoad, DRW_FIX_PGP_NOSHOW_APPLICATIVEPRODUCT)
PLENDOR_SWITCH(AtLoad, DRW_FIX_SLIDE_GRAPHICPROPS_EXTRACTION)
PLENDOR_SWITCH(AtLoad, DRW_FORCE_NEWTSALGO)
PLENDOR_SWITCH(AtLoad, DRW_FORCE_SR_OP)
PLENDOR_SWITCH(AtLoad, DRW_Force_sType)
PLENDOR_SWITCH(AtLoad, Drw_ForceBBSimplified)
PLENDOR_SWITCH(AtLoad, DRW_ForceBrouillonBB)
PLENDOR_SWITCH(AtLoad, DRW_ForceHLROcclusionDetection)  // see ForcesHlrOcclusionDetection
PLENDOR_SWITCH(AtLoad, Drw_ForceScrewNut)
PLENDOR_SWITCH(AtLoad, DRW_ForceVisuMode)
PLENDOR_SWITCH(AtLoad, DRW_GEN_CALLOUT_NOT_ISOLATED)
PLENDOR_SWITCH(AtLoad, DRW_GEN_DETAIL_ARROW_LENGTH)
PLENDOR_SWITCH(AtLoad, DRW_GEN_DisablePos)
PLENDOR_SWITCH(AtLoad, DRW_GEN_FORCE_REDCALLOUT)
PLENDOR_SWITCH(AtLoad, DRW_GEN_HRV_OLD_ACCURACY)
PLENDOR_SWITCH(AtLoad, DRW_GEN_NO_ERROR_MGT_FROM_PVS)
PLENDOR_SWITCH(AtLoad, DRW_GEN_NoFilterQueryAtLoad3DData)
PLENDOR_SWITCH(AtLoad, DRW_GEN_NOLOAD3DFORAPPLI)
PLENDOR_SWITCH(AtLoad, DRW_GEN_VALID_PX2)
PLENDOR_SWITCH(AtLoad, DRW_GEN_VBFORCELOAD)
PLENDOR_SWITCH(AtLoad, DRW_GEN_VISUAL_DEBUG)
PLENDOR_SWITCH(AtLoad, DRW_GenShapeNOOverloadPropMode)
PLENDOR_SWITCH(AtLoad, DRW_grantGRAttrStore)
PLENDOR_SWITCH(AtLoad, DRW_GVS_SPEC_FEATURE_UNCUT_HL_UNUSE)
PLENDOR_SWITCH(AtLoad, DRW_HATCHING_PRECISION)  // see HatchingPrecision
PLENDOR_SWITCH(AtLoad, DRW_HIDDENBYSLIDE)
PLENDOR_SWITCH(AtLoad, DRW_HYB_LINEAR_SIMPLIFY)
PLENDOR_SWITCH(AtLoad, DRW_InitCacheForHLRVisu)
PLENDOR_SWITCH(AtLoad, DRW_NO_EXACT_PROJECTION)
PLENDOR_SWITCH(AtLoad, DRW_NO_FILLET_RELIMIT)
PLENDOR_SWITCH(AtLoad, DRW_No_GenItemDecoration)
PLENDOR_SWITCH(AtLoad, DRW_NO_GRAttrAtUpdate)
PLENDOR_SWITCH(AtLoad, DRW_NO_HLR_LINKER)  // 1 and 3 switch the linker off; also read at each use
PLENDOR_SWITCH(AtLoad, DRW_NO_K1_DITTO)
PLENDOR_SWITCH(AtLoad, DRW_NO_PriorityVP_FORCED)
PLENDOR_SWITCH(AtLoad, DRW_NoCIDUpdate)
PLENDOR_SWITCH(AtLoad, DRW_NoHybridColor)
PLENDOR_SWITCH(AtLoad, DRW_NoNewRefLink)
PLENDOR_SWITCH(AtLoad, DRW_NoPolyedralInExact)
PLENDOR_SWITCH(AtLoad, DRW_NUMBER_PIXEL_SIMPLIFIEDVIEW)  // a count, 400
PLENDOR_SWITCH(AtLoad, DRW_OLD_CURVATURE_STEP_TOLERANCE)
PLENDOR_SWITCH(AtLoad, DRW_OLD_OCC)
PLENDOR_SWITCH(AtLoad, DRW_OLD_POE_MODE)
PLENDOR_SWITCH(AtLoad, DRW_PolyData_ExtractBadDim)
PLENDOR_SWITCH(AtLoad, DRW_PolyData_HealingRepImport)
PLENDOR_SWITCH(AtLoad, DRW_POLYOP_SAG)  // a length: the sag of polyhedral conversions
PLENDOR_SWITCH(AtLoad, DRW_PriorityVP_FORCED)
PLENDOR_SWITCH(AtLoad, DRW_SMOOTHEDGE_LIMIT)  // a number, 0.04
PLENDOR_SWITCH(AtLoad, DRW_SURGERY_INFO_DISPLAY)
PLENDOR_SWITCH(AtLoad, DRW_THREAD_REP_ACCURACY)  // see DrawsThreadsAccurately
PLENDOR_SWITCH(AtLoad, DRW_UPD_TRA_EXT)
PLENDOR_SWITCH(AtLoad, DRW_VALIDATE_SWITCH)
PLENDOR_SWITCH(AtLoad, DRW_VIEW_UPDATE_BOOLEAN_ERROR_CREATE_ALL_ARROWS)
PLENDOR_SWITCH(AtLoad, DRW_VIEW_UPDATE_BOOLEAN_ERROR_WF_LO1)
PLENDOR_SWITCH(AtLoad, DRW_VOLUMEK1)
PLENDOR_SWITCH(AtLoad, DRW_WARN_FORCED)
PLENDOR_SWITCH(AtLoad, DRW_WARN_TOPO)
PLENDOR_SWITCH(AtLoad, DRW_WF_3DPTS_FILTER)
PLENDOR_SWITCH(AtLoad, DRWColorApproximateInternal)
PLENDOR_SWITCH(AtLoad, DRWFilterPoints)
PLENDOR_SWITCH(AtLoad, DRWK1IDisableFilterPoints)
PLENDOR_SWITCH(AtLoad, DRWNOCleanPRDLinks)
PLENDOR_SWITCH(AtLoad, FILLET_EDGE_ENHANCED_FILTER)
PLENDOR_SWITCH(AtLoad, Gen_Dbg_NoWeirdClip)  // a number: clippings are drawn that much smaller

PLENDOR_SWITCH(OnFirstUse, ALLOW_DRW_CCP_INTERSCALE)
PLENDOR_SWITCH(OnFirstUse, DFT_GDMonitorDumpBodies)
PLENDOR_SWITCH(OnFirstUse, DFT_GDUpdateMonitored)
PLENDOR_SWITCH(OnFirstUse, DFT_GDUpdateMonitoreRawCpuExport)
PLENDOR_SWITCH(OnFirstUse, DRW_GENREP_SPEC)  // "DESIGN" or "ALL"
PLENDOR_SWITCH(OnFirstUse, DRW_TOOLS_DUMP)  // name of the file to write
PLENDOR_SWITCH(OnFirstUse, DrwDemoSplitGenItems)
PLENDOR_SWITCH(OnFirstUse, DrwDemoSplitGenItems2)
PLENDOR_SWITCH(OnFirstUse, DrwNoAxisLineGeneration)
PLENDOR_SWITCH(OnFirstUse, DRWNoDeleteUser)
PLENDOR_SWITCH(OnFirstUse, MM_DRW_TPS)
PLENDOR_SWITCH(OnFirstUse, VEK_2DCLW_GEN_LA)
PLENDOR_SWITCH(OnFirstUse, VEK_DrawingUpdateGlobalCache_LA)

PLENDOR_SWITCH(AtEachUse, BRQ_XTU_IN)  // a test run
PLENDOR_SWITCH(AtEachUse, BRQ_XTU_SLASH)
PLENDOR_SWITCH(AtEachUse, BRQ_XTU_TMP)  // folder, separator and name of the log of a test run
PLENDOR_SWITCH(AtEachUse, DISABLE_COPY_FILTERS)
PLENDOR_SWITCH(AtEachUse, DRW_CreateOccluded)
PLENDOR_SWITCH(AtEachUse, DRW_FORCE_DEBUG_TS)
PLENDOR_SWITCH(AtEachUse, DRW_ForceOcclusionDetection)
PLENDOR_SWITCH(AtEachUse, DRW_GD_NOFILTER)
PLENDOR_SWITCH(AtEachUse, DRW_KeepOccludedGenItems)
PLENDOR_SWITCH(AtEachUse, DRW_NOHLROcclusionDetection)
PLENDOR_SWITCH(AtEachUse, DRW_OLD_POSITIONING)  // on when not empty
PLENDOR_SWITCH(AtEachUse, DRW_PYR_NO_PLANE_PROPAGATION)
PLENDOR_SWITCH(AtEachUse, GPS_TEST)
PLENDOR_SWITCH(AtEachUse, XTU_LOG_NAME)

// Hosts may set these, too; nothing depends on them.
PLENDOR_SWITCH(AtLoad, Drw_HRV_ComputeCanonic)
PLENDOR_SWITCH(AtLoad, Drw_HRV_ComputeRaboute)
PLENDOR_SWITCH(AtLoad, DRW_NO_HLR_ITERATOR)
PLENDOR_SWITCH(AtLoad, DRWK1IFILTERWIREFRAME)
PLENDOR_SWITCH(AtLoad, DRWK1IHlrFiltersInHrv)
// clang-format on
#undef PLENDOR_SWITCH

// ---- Values with a meaning of their own ----

// Of the hidden-line engine: 1, 2 or 7.
inline int HlrEngineMode(const Value& value = DRW_AdvancedHLRMotor) {
  if (value.Text() == "1") return 1;
  return value.Text() == "7" ? 7 : 2;
}

inline int HatchingPrecision(const Value& value = DRW_HATCHING_PRECISION) {
  int hundreds = value.Integer();
  return hundreds >= 1 && hundreds <= 30 ? hundreds * 100 : 3000;
}

inline bool ForcesHlrOcclusionDetection(const Value& value = DRW_ForceHLROcclusionDetection) {
  return value.Text() != "0";
}

// Threads are accurate unless switched off; in views made before that became usual, only when switched on.
inline bool DrawsThreadsAccurately(int generationVersion, const Value& value = DRW_THREAD_REP_ACCURACY) {
  constexpr int kAccurateThreads = 6215000;
  return generationVersion >= kAccurateThreads ? value.Text() != "-1" : bool(value);
}

}  // namespace Switch
