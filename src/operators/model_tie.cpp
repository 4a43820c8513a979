/*
 * Reads a connector to the 3D model: the cell it leads to, whether that cell is gone for good, and
 * the placement for a view. The constructor updates the connector before it reads the first cell,
 * and the other methods rest on what it kept.
 */
#include "operators/model_tie.h"

#include "platform/drafting/connector_services.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/features/services.h"
#include "platform/runtime/errors.h"

ModelTie::ModelTie(const VekISpecObject_var& connector) : connector_(connector) {
  if (!connector_) return;
  try {
    VekISpecObject_var(connector)->Update();
  } catch (const VekErrorPtr<VekError>&) {
    // It is read as it is.
  }
  VekListPtrVekCell cells;
  VekCntrTopoUtilities::GetTopology(connector_, cells);
  if (cells.Size()) cell_ = cells[1];
}

bool ModelTie::IsLost() const {
  VekIDbiSynchronizableObject_var links = connector_;
  VekListValVekISpecAttrKey keys;
  if (cell_ || !links || FAILED(links->GetKeys(keys))) return false;
  for (VekISpecAttrKey* key : keys) {
    VekIDocId_var document = VekSpecLinkServices::GetPointedDocId(connector_, key, 0);
    VekUnicodeString identifier;
    // A cell missing while its document is closed may come back, so one such link is enough to
    // keep the tie. A link without a document identifier does not count.
    if (document && SUCCEEDED(document->GetIdentifier(identifier)) && !VekDocument::FindOpen(identifier))
      return false;
  }
  return true;
}

VekMathTransformation ModelTie::GetPlacement(const VekIView_var& view) const {
  VekMathTransformation placement;
  VekIDrwGenerativeToolBox_var toolbox;
  if (connector_ && SUCCEEDED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive())))
    toolbox->GetTransfoFromElemAccordingToView(view, connector_->GetLinkedElement(), placement);
  return placement;
}
