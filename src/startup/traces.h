// Trace channels of the library. They stay silent unless VEK_TRACE names them; ask IsActive before you build
// a text.
#pragma once

#include "platform/runtime/errors.h"

namespace Trace {

// An inline variable is one object shared by the source files that include this header, where a
// plain const would give each its own copy. The identifier does not exist at run time, so only the
// string can be matched with VEK_TRACE; rename both together.
inline const VekTrace GEN_DRW_RSLT("GEN_DRW_RSLT", "");
inline const VekTrace GEN_DRW_ERR("GEN_DRW_ERR", "");
inline const VekTrace GEN_DRW_PERF("GEN_DRW_PERF", "");
inline const VekTrace GEN_DRW_FILLET("GEN_DRW_FILLET", "");
inline const VekTrace GEN_DRW_TAG("GEN_DRW_TAG", "");
inline const VekTrace GEN_DRW_PMT("GEN_DRW_PMT", "");
inline const VekTrace DRW_GEN_UPDATE_STATUS("DRW_GEN_UPDATE_STATUS", "");

// These five carry a readable title and agree in their last three arguments.
inline const VekTrace GEN_DRW_GETRESULT("GEN_DRW_GETRESULT", "GetResult Generative Drafting", 0, "STDERR", 2);
inline const VekTrace DRW_GEN_UPDATE_PHASE2("DRW_GEN_UPDATE_PHASE2",
                                            "Drafting view update status computation", 0, "STDERR", 2);
inline const VekTrace DRW_DEBUG_TIMESTAMP("DRW_DEBUG_TIMESTAMP", "Drafting view timestamp debugging", 0,
                                          "STDERR", 2);
inline const VekTrace DRW_PVS("DRW_PVS", "PVS Drafting Traces", 0, "STDERR", 2);
inline const VekTrace DRW_OPEN_VIEWSPEC("DRW_OPEN_VIEWSPEC", "Generative Drafting open3D data", 0, "STDERR",
                                        2);

// The second argument repeats the channel's name in brackets with a blank behind it, so a renamed
// channel needs the change in three places.
inline const VekTrace DRWRSLT("DRWRSLT", "[DRWRSLT] ");
inline const VekTrace DRWERROR("DRWERROR", "[DRWERROR] ");
inline const VekTrace DRWPolyBody("DRWPolyBody", "[DRWPolyBody] ");
inline const VekTrace DrwOper("DrwOper", "[DrwOper] ");
inline const VekTrace DrwRimbelTrace("DrwRimbelTrace", "[DrwRimbelTrace] ");

}  // namespace Trace
