// A symbol that a 3D source publishes for a view: a sketch, drawn where a point of the model is seen.
#pragma once

#include "dressup/symbolic_rep.h"
#include "platform/math/basics.h"

class VekDrwSRSymbolImpl : public VekDrwSRImpl, public VekIDftGenSRSymbol {
  VEK_COMPONENT(VekDrwSRSymbolImpl, VekDrwSRImpl)
 public:
  ~VekDrwSRSymbolImpl() override;
  HRESULT SetSymbolSketch(VekISketch* sketch) override;
  HRESULT GetSymbolSketch(VekISketch** sketch) override;
  HRESULT SetSymbolPosition(const VekMathPoint& position) override;
  HRESULT GetSymbolPosition(VekMathPoint* position) override;
  // Both are directions of the model; the symbol is drawn as it is without them.
  HRESULT SetSymbolFrame(const VekMathVector& first, const VekMathVector& second) override;
  HRESULT GetSymbolFrame(VekMathVector* first, VekMathVector* second) override;
  // 0: the scale is meant on paper, otherwise in the view.
  HRESULT SetScaleMode(int mode) override;
  HRESULT GetScaleMode(int* mode) override;
  HRESULT SetSymbolScale(double scale) override;
  HRESULT GetSymbolScale(double* scale) override;
  HRESULT SetSymbolProperties(const VekVisPropertiesValues& properties) override;
  HRESULT GetSymbolProperties(VekVisPropertiesValues* properties) override;

  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;

 private:
  struct Frame {
    VekMathVector first, second;
  };
  HRESULT Place(const VekIView_var& view, VekI2DDitto& ditto, const VekMathPoint2D& position) const;
  HRESULT ApplySymbolProperties(VekBaseUnknown* ditto) const;

  VekISketch_var sketch_;
  std::optional<VekMathPoint> position_;
  std::optional<Frame> frame_;
  std::optional<VekVisPropertiesValues> properties_;
  double scale_ = 1;
  int scaleMode_ = 0;
};
