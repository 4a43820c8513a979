// Area patterns: their descriptions, the standard ones, and what fills an outline with them.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"
#include "platform/visualisation/representations.h"

VEK_HANDLES(Vek2DAreaGP);
VEK_HANDLES(VekIContainer);
VEK_HANDLES(VekIDrwFactory);
VEK_HANDLES(VekIDrwPattern);

enum VekPatternKind : int {
  VekNoPattern,
  VekHatching,
  VekDotting,
  VekColoring,
  VekImagePattern,
  VekNamedHatching = 6
};

// Description of an area pattern, handed out as a new object that the caller deletes. Colours are packed: red
// in the highest byte, then green and blue; the lowest byte is not read.
class VekPatternVisu {
 public:
  explicit VekPatternVisu(int = 0) {}
  virtual ~VekPatternVisu() = default;
  virtual VekPatternVisu* Clone() const { return new VekPatternVisu(*this); }

  int GetKind() const { return kind_; }
  void SetName(const VekUnicodeString& name, const VekUnicodeString& title = "") {
    name_ = name;
    title_ = title;
  }
  const VekUnicodeString& GetName() const { return name_; }
  const VekUnicodeString& GetTitle() const { return title_; }
  // Same kind and parameters, whatever the name. Reals are stored in single precision, and compared so.
  bool IsEqual(const VekPatternVisu& other) const;

  // All parameters in one row of numbers, for a feature to keep, and the description that they make.
  VekRawColldouble ToNumbers() const;
  static std::unique_ptr<VekPatternVisu> FromNumbers(int kind, const VekRawColldouble& numbers);

  // An image with its offset, scale and angle.
  void SetImage(const double parameters[4]);
  HRESULT GetImage(double parameters[4]) const;
  // One of the standard's named hatchings.
  void SetNamedHatching(double angle, double length, int lineType, int thickness, unsigned color);
  HRESULT GetNamedHatching(double& angle, double& length, int& lineType, int& thickness,
                           unsigned& color) const;
  // All that it draws gets this color.
  void Paint(unsigned color);

 protected:
  // One family of lines, or what stands for it in the other kinds.
  struct Values {
    std::array<float, 4> reals{};
    std::array<int, 3> numbers{};
    unsigned color = 0;
    bool operator==(const Values&) const = default;
  };
  explicit VekPatternVisu(VekPatternKind kind, int count) : kind_(kind), values_(count) {}

  VekPatternKind kind_ = VekNoPattern;
  std::vector<Values> values_;

 private:
  VekUnicodeString name_, title_;
};

// Families of parallel lines; positions count from 0.
class VekHatchingPattern : public VekPatternVisu {
 public:
  explicit VekHatchingPattern(int hatches = 1) : VekPatternVisu(VekHatching, 0) { InitHatch(hatches); }
  VekHatchingPattern(const VekUnicodeString& name, int hatches) : VekHatchingPattern(hatches) {
    SetName(name);
  }
  VekPatternVisu* Clone() const override { return new VekHatchingPattern(*this); }

  void InitHatch(int hatches);
  int GetNbHatches() const { return static_cast<int>(values_.size()); }
  // Angle in degrees, pitch and offset in millimetres on paper. E_INVALIDARG for a position that does not
  // exist.
  HRESULT SetHatch(int position, double offset, double angle, double pitch, int lineType, int thickness,
                   unsigned color);
  HRESULT GetHatch(int position, double& offset, double& angle, double& pitch, int& lineType, int& thickness,
                   unsigned& color) const;
};

class VekDottingPattern : public VekPatternVisu {
 public:
  explicit VekDottingPattern(int = 0) : VekPatternVisu(VekDotting, 1) {}
  VekPatternVisu* Clone() const override { return new VekDottingPattern(*this); }
  // Pitch, kind of the dots, and whether every second row is shifted.
  void SetDotting(double pitch, int dots, unsigned color, int shifted);
  void GetDotting(double& pitch, int& dots, unsigned& color, int& shifted) const;
};

class VekColoringPattern : public VekPatternVisu {
 public:
  explicit VekColoringPattern(int = 0) : VekPatternVisu(VekColoring, 1) {}
  VekPatternVisu* Clone() const override { return new VekColoringPattern(*this); }
  void SetColor(unsigned color) { values_[0].color = color; }
  unsigned GetColor() const { return values_[0].color; }
};

class VekDftPatternToolBox {
 public:
  // Patterns that the standard of the view names; may be none.
  static HRESULT GetStdPatternList(VekListValVekUnicodeString& names, int, VekBaseUnknown* view);
  // Deletes the description given and puts a new one in its place. Fails, with the description unchanged, for
  // a name that the standard does not know.
  static HRESULT GetStdPattern(const VekUnicodeString& name, VekBaseUnknown* view,
                               VekPatternVisu*& description);
  // A new pattern feature; null for no pattern.
  static VekIDrwPattern_var CreatePatternFromPatternVisu(const VekPatternVisu* description,
                                                         VekIDrwFactory* factory);
};

class VekAnnViewContAccessTool {
 public:
  // The drawing container that a feature lives in.
  static VekIContainer_var GetDrwCont(VekBaseUnknown* feature);
};

// ---- Representations: closed loops filled with a pattern, on the screen and in print ----

// Loops one after another, each with its number of points. What lies inside an odd number of them is filled.
class Vek2DPatternRep : public Vek2DCustomRep {
  VEK_COMPONENT(Vek2DPatternRep, Vek2DCustomRep)
 public:
  Vek2DPatternRep(int loops, const int* pointsOfLoop, const double* xy,
                  const VekGraphicAttributeSet& attributes);

 protected:
  const Vek2DAreaGP_var& GetArea() const { return area_; }
  // The area, however few lines cross it.
  Vek2DBoundingBox ComputeBox() const override { return area_->GetBox(); }

 private:
  Vek2DAreaGP_var area_;
};

// One family of parallel lines: angle in degrees, pitch and offset in the units of the view. With a name and
// no pitch it draws the named hatching of the view's standard, the factor being its scale.
class Vek2DHatchingRep : public Vek2DPatternRep {
  VEK_COMPONENT(Vek2DHatchingRep, Vek2DPatternRep)
 public:
  Vek2DHatchingRep(int loops, const int* pointsOfLoop, const double* xy,
                   const VekGraphicAttributeSet& attributes, int lastFamily, double angle, double pitch,
                   double offset, int = 1, int = 0, VekBaseUnknown* view = nullptr,
                   const VekUnicodeString& name = "", double factor = 1);

 private:
  void AddFamily(const VekGraphicAttributeSet& attributes, double angle, double pitch, double offset);
};

// Dots on the crossings of a grid.
class Vek2DDottingRep : public Vek2DPatternRep {
  VEK_COMPONENT(Vek2DDottingRep, Vek2DPatternRep)
 public:
  Vek2DDottingRep(int loops, const int* pointsOfLoop, const double* xy,
                  const VekGraphicAttributeSet& attributes, double angle, double pitch, int dots, int = 1,
                  int symbol = VekDotSymbol, VekBaseUnknown* view = nullptr);
};

class Vek2DColoringRep : public Vek2DPatternRep {
  VEK_COMPONENT(Vek2DColoringRep, Vek2DPatternRep)
 public:
  Vek2DColoringRep(int loops, const int* pointsOfLoop, const double* xy,
                   const VekGraphicAttributeSet& attributes, int, unsigned color, int = 1, int = 1);
};

// An area without pattern: it has an extent and shows nothing.
class Vek2DShapeRep : public Vek2DPatternRep {
  VEK_COMPONENT(Vek2DShapeRep, Vek2DPatternRep)
 public:
  Vek2DShapeRep(int loops, const int* pointsOfLoop, const double* xy,
                const VekGraphicAttributeSet& attributes, int = 0)
      : Vek2DPatternRep(loops, pointsOfLoop, xy, attributes) {}
};

// Closed loops filled with the pattern, one representation each family of lines. Lengths of the pattern are
// millimetres on paper, which the scale of the view turns into those of the view, and angles are those on
// paper too: `turn` is that of the view, in degrees.
VekRep* VekFillLoops(const VekPatternVisu& pattern, const std::vector<int>& pointsOfLoop, const double* xy,
                     double scale, double turn, VekBaseUnknown* view);
