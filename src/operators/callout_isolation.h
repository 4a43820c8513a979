// Marks that become plain lines, areas and texts of the view that shows them, and follow no operator any
// more.
#pragma once

#include "platform/math/basics.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekVisPropertiesValues;
struct MarkedBreak;
VEK_HANDLES(VekI2DWFFactory);
VEK_HANDLES(VekIDrwBreakViewCallout);
VEK_HANDLES(VekIDrwCallout);
VEK_HANDLES(VekIDrwDetailCallout);
VEK_HANDLES(VekIDrwProjectionCallout);
VEK_HANDLES(VekIDrwSectionCallout);
VEK_HANDLES(VekIView);

// What was made is appended to the list, which may be null. The callout itself is the caller's to delete. It
// has lost its arrows and letters then, but for those that nothing could replace.
HRESULT IsolateSectionCallout(const VekIView_var& view, const VekIDrwSectionCallout_var& callout,
                              VekListValVekBaseUnknown_var* created);
HRESULT IsolateProjectionCallout(const VekIView_var& view, const VekIDrwProjectionCallout_var& callout,
                                 VekListValVekBaseUnknown_var* created);
HRESULT IsolateDetailCallout(const VekIView_var& view, const VekIDrwDetailCallout_var& callout,
                             VekListValVekBaseUnknown_var* created);
// Its break lines go with it.
HRESULT IsolateBreakViewCallout(const VekIView_var& view, const VekIDrwCallout_var& callout,
                                VekListValVekBaseUnknown_var* created);

// Both lines of a break in another view or sketch, as its mark shows them.
HRESULT CreateBreakLineGeometry(const VekIDrwBreakViewCallout_var& callout, const VekI2DWFFactory_var& target,
                                VekListValVekBaseUnknown_var* created);
