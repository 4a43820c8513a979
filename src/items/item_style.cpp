/*
 * Finds an item's view and the style it follows, and settles from both how 3D points are drawn.
 * The view's own symbol goes first; the style is asked only when the view has none.
 */
#include "items/item_style.h"

#include "platform/styles/style_services.h"

VekIView_var VekGetViewOfItem(VekBaseUnknown* item) {
  VekIDrwEltInView_var element = item;
  return element ? element->GetView() : VekIView_var();
}

VekIDftGenParamAccess_var VekGetStyleOfItem(const VekIView_var& view, VekBaseUnknown* item) {
  bool useStyle = false;
  if (!view || FAILED(VekDftGVSToolbox::GetUseGVSSetting(view, useStyle)) || !useStyle) return nullptr;
  VekISpecObject_var feature = VekISpecObject_var(item)->GetFather();
  VekIHlrView_var generated = feature;
  VekUnicodeString name = "DefaultGenerativeStyle.xml";
  // The name is not used: that it can be read is the condition, and the feature itself is handed
  // back.
  return generated && SUCCEEDED(generated->GetGPSName(&name)) ? feature : VekISpecObject_var();
}

bool VekStyleSaysYes(const VekIDftGenParamAccess_var& style, const char* name, bool& read) {
  unsigned char on = 0;
  if (FAILED(VekDftGVSToolbox::GetGVSAttribute(style, name, on))) return false;
  // Left untouched on failure, so the caller sets it to false beforehand.
  read = true;
  return on;
}

HRESULT VekFindPointSymbol(VekBaseUnknown* item, int& symbol, int& ofStyle) {
  symbol = 1;
  ofStyle = 0;
  VekIView_var view = VekGetViewOfItem(item);
  VekIGenerSpec_var parameters = view;
  if (!parameters) return E_FAIL;
  bool ownSymbol = false, read = false;
  parameters->Get3DPointsSymbol(&symbol, &ownSymbol);
  VekIDftGenParamAccess_var style = ownSymbol ? nullptr : VekGetStyleOfItem(view, item).Get();
  if (!style) return S_OK;
  // A number other than 0 goes only to ofStyle: with 3 and inheritance off, symbol keeps its
  // earlier value.
  if (SUCCEEDED(VekDftGVSToolbox::GetGVSAttribute(style, "ViewDressup.GeneratedGeometry.3DPoints.Symbol",
                                                  ofStyle)) &&
      ofStyle == 0)
    symbol = 0;
  if (VekStyleSaysYes(style, "ViewDressup.3DInheritance.3DPoints.Symbol", read)) symbol = 0;
  return S_OK;
}
