// Loads the 3D data that views lead to, as after a drawing was opened.
#pragma once

#include "platform/drafting/generation_spec.h"

// As VekIDrwGenerativeToolBox::OpenViewSpec.
HRESULT OpenSpecifications(const VekListValVekBaseUnknown_var& objects, VekListValVekBaseUnknown_var* errors,
                           const VekVUDNavOpenParameters* parameters);

// As VekIDrwGenerativeToolBox::OpenOrLoadRootsWithEditor.
HRESULT OpenRoots(const VekListPtrVekIPLMComponent& roots, VekIDrawing* drawing, bool withEditors);
