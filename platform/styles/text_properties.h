// How a text looks, as styles set it.
#pragma once

#include "platform/runtime/components.h"

class VekIDrwTextProperties : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwTextProperties)
  // 0x40202 when the text has several sizes.
  virtual HRESULT GetFontSize(double& size) = 0;
  virtual HRESULT SetFontSize(double size) = 0;
  virtual HRESULT GetSizeMode(int& mode) = 0;  // 0 scaled with its source, 1 fixed
  virtual HRESULT SetFontName(const VekUnicodeString& name) = 0;
  virtual HRESULT GetAnchorPoint(int& code) = 0;
  virtual HRESULT SetAnchorPoint(int code) = 0;
  virtual HRESULT SetColor(int red, int green, int blue, int alpha = 255) = 0;
  // Mode 1: lines are broken at the width, in millimetres on paper.
  virtual HRESULT GetWrappingMode(int& mode) = 0;
  virtual HRESULT GetWrappingWidth(double& width) = 0;
  virtual HRESULT SetWrapping(int mode, double width) = 0;
  // All of them.
  virtual HRESULT CopyFrom(VekIDrwTextProperties* other) = 0;
  // Kept for whoever reads them.
  virtual HRESULT SetDisplayMode(int mode) = 0;
  virtual HRESULT SetLayoutMode(int mode) = 0;
  virtual HRESULT SetParameter(int index, double value) = 0;
  virtual HRESULT SetInteger1(const int* value) = 0;
  virtual HRESULT SetInteger3(const int* value) = 0;
  virtual HRESULT SetInteger2(const int* value) = 0;
};
VEK_HANDLES(VekIDrwTextProperties);
