// A filled area as a symbolic representation: a closed contour of the view and its pattern.
#pragma once

#include "dressup/symbolic_rep.h"

class VekPatternVisu;

class VekDrwSRAreaFillImpl : public VekDrwSRImpl, public VekIDftGenSRAreaFill {
  VEK_COMPONENT(VekDrwSRAreaFillImpl, VekDrwSRImpl)
 public:
  VekDrwSRAreaFillImpl();
  ~VekDrwSRAreaFillImpl() override;

  // The last one set counts.
  HRESULT SetColoringPattern(unsigned color) override;
  HRESULT SetHatchingPattern(double offset, double angle, double pitch, int lineType, int thickness,
                             unsigned color) override;
  HRESULT SetDottingPattern(double pitch, int dotting1, int dotting2, unsigned color) override;
  HRESULT SetVectorPattern(const VekUnicodeString& name, double angle, double scale, int thickness,
                           int lineType, unsigned color) override;
  HRESULT SetContour(const VekListVal<VekMathPoint2D>& points) override;
  HRESULT GetContour(VekListVal<VekMathPoint2D>& points) override;

  HRESULT CreateInView(VekIUnknownList* views, Objects* elements) override;
  HRESULT GetKindFlag(const void*, int* flag) override;
  // An area looks as its pattern says.
  HRESULT SetGraphicProperties(const VekVisPropertiesPrivateValues&) override { return E_NOTIMPL; }

 private:
  std::vector<VekMathPoint2D> contour_;
  std::unique_ptr<VekPatternVisu> pattern_;
};
