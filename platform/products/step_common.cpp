#include "platform/products/step_common.h"

#include <Message.hxx>
#include <Message_Messenger.hxx>

#include "platform/runtime/errors.h"

Handle(TDocStd_Document) vek::step::MakeDocument() {
  Message::DefaultMessenger()->ChangePrinters().Clear();
  Handle(TDocStd_Document) document = new TDocStd_Document("BinXCAF");
  XCAFDoc_DocumentTool::Set(document->Main());
  return document;
}

void vek::step::Throw(const char* key, std::vector<VekUnicodeString> parameters) {
  auto* error = new VekError(key, "VekProducts");
  error->SetNLSParameterList(std::move(parameters));
  VekThrow(error);
  std::abort();  // never reached
}
