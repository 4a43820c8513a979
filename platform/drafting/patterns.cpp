// Patterns as features. One stored description stands behind both interfaces of each kind.
#include "platform/drafting/patterns.h"

#include "platform/drafting/dress_up.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/sheets.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/styles/pattern_descriptions.h"
#include "platform/visualisation/events.h"

namespace {
constexpr char kKind[] = "PatternKind";
constexpr char kName[] = "PatternName";
constexpr char kTitle[] = "PatternTitle";
constexpr char kValues[] = "PatternValues";
}  // namespace

VEK_FEATURE_TYPES(
    patterns, {.name = "Pattern"},
    {.name = "DfPattern",
     .base = "Pattern",
     .attributes = {{.name = kKind, .kind = VekIntegerAttribute},  // when it is another than the type's
                    {.name = kName, .kind = VekStringAttribute},
                    {.name = kTitle, .kind = VekStringAttribute},
                    {.name = kValues, .kind = VekRealAttribute, .list = true}}},
    {.name = "DfHatchingPattern", .base = "DfPattern"}, {.name = "DfDottingPattern", .base = "DfPattern"},
    {.name = "DfColoringPattern", .base = "DfPattern"}, {.name = "DfVectorPattern", .base = "DfPattern"})

// ---- All patterns ----

class VekEPattern : public virtual VekIDrwPattern, public virtual VekIDftPattern {
  VEK_COMPONENT(VekEPattern)
 public:
  VekPatternVisu* GetDescription() override { return Read().release(); }
  HRESULT SetFromDescription(const VekPatternVisu* description) override {
    if (!description) return E_INVALIDARG;
    Write(*description);
    return S_OK;
  }
  HRESULT GetName(VekUnicodeString& name) override {
    name = VekFields(GetImpl(0)).GetString(kName);
    return S_OK;
  }
  HRESULT SetName(const VekUnicodeString& name) override {
    return VekFields(GetImpl(0)).SetString(kName, name);
  }
  void SetColor(unsigned) override {}
  unsigned GetColor() override { return 0; }

 protected:
  virtual int KindOfType() { return VekNoPattern; }
  std::unique_ptr<VekPatternVisu> Read() {
    VekFields fields(GetImpl(0));
    auto description =
        VekPatternVisu::FromNumbers(fields.GetInteger(kKind, KindOfType()), fields.GetDoubles(kValues));
    description->SetName(fields.GetString(kName), fields.GetString(kTitle));
    return description;
  }
  void Write(const VekPatternVisu& description) {
    VekFields fields(GetImpl(0));
    fields.SetInteger(kKind, description.GetKind());
    fields.SetString(kName, description.GetName());
    fields.SetString(kTitle, description.GetTitle());
    fields.SetDoubles(kValues, description.ToNumbers());
    // What is filled with it looks different now.
    VekListValVekBaseUnknown_var filled;
    VekISpecAttrAccess_var(GetImpl(0))->ListPointingObjects(VekIDrwAreaFill::ClassName(), filled);
    const VekISpecObject_var father = VekISpecObject_var(GetImpl(0))->GetFather();
    if (VekIDrwAreaFill_var(father)) filled.Append(father);
    if (VekIPatternMappingTable_var(father))
      VekISpecAttrAccess_var(father)->ListPointingObjects(VekIDrawShape::ClassName(), filled);
    for (const VekBaseUnknown_var& area : filled) VekDibVisuEventsToolbox::DispatchModify(area);
  }
  // Reads one description, changes it and stores it.
  template <class Description, class Change>
  void Modify(Change change) {
    std::unique_ptr<VekPatternVisu> read = Read();
    auto* known = dynamic_cast<Description*>(read.get());
    Description description = known ? *known : Description();
    change(description);
    Write(description);
  }
};
VEK_EXTENSION(VekEPattern, VekCodeExtension, "DfPattern")
VEK_ANSWERS(VekEPattern, VekIDrwPattern)
VEK_ANSWERS(VekEPattern, VekIDftPattern)

// ---- Hatching: the setters change the first family of lines ----

class VekEHatchingPattern : public VekEPattern,
                            public virtual VekIDrwHatchingPattern,
                            public virtual VekIDftHatchingPattern {
  VEK_COMPONENT(VekEHatchingPattern, VekEPattern)
 public:
  using VekEPattern::SetFromDescription;
  HRESULT SetFromDescription(const VekHatchingPattern* description, const VekIContainer_var&,
                             const VekISpecObject_var&) override {
    return VekEPattern::SetFromDescription(description);
  }
  void SetOffset(double offset) override {
    Change([=](Hatch& hatch) { hatch.offset = offset; });
  }
  double GetAngle() override { return First().angle; }
  void SetAngle(double degrees) override {
    Change([=](Hatch& hatch) { hatch.angle = degrees; });
  }
  void SetPitch(double pitch) override {
    Change([=](Hatch& hatch) { hatch.pitch = pitch; });
  }
  void SetLineType(int lineType) override {
    Change([=](Hatch& hatch) { hatch.lineType = lineType; });
  }
  void SetThickness(int thickness) override {
    Change([=](Hatch& hatch) { hatch.thickness = thickness; });
  }
  void SetColor(unsigned color) override {
    Change([=](Hatch& hatch) { hatch.color = color; });
  }
  unsigned GetColor() override { return First().color; }

 protected:
  int KindOfType() override { return VekHatching; }

 private:
  // Until something is set: thin lines to the upper right.
  struct Hatch {
    double offset = 0, angle = 45, pitch = 3;
    int lineType = 1, thickness = 1;
    unsigned color = 0;
  };
  Hatch First() {
    std::unique_ptr<VekPatternVisu> read = Read();
    Hatch hatch;
    if (auto* description = dynamic_cast<VekHatchingPattern*>(read.get()))
      description->GetHatch(0, hatch.offset, hatch.angle, hatch.pitch, hatch.lineType, hatch.thickness,
                            hatch.color);
    return hatch;
  }
  template <class Function>
  void Change(Function change) {
    Hatch hatch = First();
    change(hatch);
    Modify<VekHatchingPattern>([&](VekHatchingPattern& description) {
      if (!description.GetNbHatches()) description.InitHatch(1);
      description.SetHatch(0, hatch.offset, hatch.angle, hatch.pitch, hatch.lineType, hatch.thickness,
                           hatch.color);
    });
  }
};
VEK_EXTENSION(VekEHatchingPattern, VekCodeExtension, "DfHatchingPattern")
VEK_ANSWERS(VekEHatchingPattern, VekIDrwPattern)
VEK_ANSWERS(VekEHatchingPattern, VekIDftPattern)
VEK_ANSWERS(VekEHatchingPattern, VekIDrwHatchingPattern)
VEK_ANSWERS(VekEHatchingPattern, VekIDftHatchingPattern)

// ---- Dots ----

class VekEDottingPattern : public VekEPattern,
                           public virtual VekIDrwDottingPattern,
                           public virtual VekIDftDottingPattern {
  VEK_COMPONENT(VekEDottingPattern, VekEPattern)
 public:
  void SetPitch(double pitch) override {
    Change([=](Dots& dots) { dots.pitch = pitch; });
  }
  void SetDotting1(int value) override {
    Change([=](Dots& dots) { dots.kind = value; });
  }
  void SetDotting2(int value) override {
    Change([=](Dots& dots) { dots.shifted = value; });
  }
  void SetColor(unsigned color) override {
    Change([=](Dots& dots) { dots.color = color; });
  }
  unsigned GetColor() override {
    Dots dots;
    std::unique_ptr<VekPatternVisu> read = Read();
    if (auto* description = dynamic_cast<VekDottingPattern*>(read.get())) dots = DotsOf(*description);
    return dots.color;
  }

 protected:
  int KindOfType() override { return VekDotting; }

 private:
  struct Dots {
    double pitch = 0;
    int kind = 0, shifted = 0;
    unsigned color = 0;
  };
  static Dots DotsOf(const VekDottingPattern& description) {
    Dots dots;
    description.GetDotting(dots.pitch, dots.kind, dots.color, dots.shifted);
    return dots;
  }
  template <class Function>
  void Change(Function change) {
    Modify<VekDottingPattern>([&](VekDottingPattern& description) {
      Dots dots = DotsOf(description);
      change(dots);
      description.SetDotting(dots.pitch, dots.kind, dots.color, dots.shifted);
    });
  }
};
VEK_EXTENSION(VekEDottingPattern, VekCodeExtension, "DfDottingPattern")
VEK_ANSWERS(VekEDottingPattern, VekIDrwPattern)
VEK_ANSWERS(VekEDottingPattern, VekIDftPattern)
VEK_ANSWERS(VekEDottingPattern, VekIDrwDottingPattern)
VEK_ANSWERS(VekEDottingPattern, VekIDftDottingPattern)

// ---- One colour ----

class VekEColoringPattern : public VekEPattern,
                            public virtual VekIDrwColoringPattern,
                            public virtual VekIDftColoringPattern {
  VEK_COMPONENT(VekEColoringPattern, VekEPattern)
 public:
  void SetColor(unsigned color) override {
    Modify<VekColoringPattern>([=](VekColoringPattern& description) { description.SetColor(color); });
  }
  unsigned GetColor() override {
    std::unique_ptr<VekPatternVisu> read = Read();
    auto* description = dynamic_cast<VekColoringPattern*>(read.get());
    return description ? description->GetColor() : 0;
  }

 protected:
  int KindOfType() override { return VekColoring; }
};
VEK_EXTENSION(VekEColoringPattern, VekCodeExtension, "DfColoringPattern")
VEK_ANSWERS(VekEColoringPattern, VekIDrwPattern)
VEK_ANSWERS(VekEColoringPattern, VekIDftPattern)
VEK_ANSWERS(VekEColoringPattern, VekIDrwColoringPattern)
VEK_ANSWERS(VekEColoringPattern, VekIDftColoringPattern)

// ---- A hatching of the standard, by its name ----

class VekEVectorPattern : public VekEPattern, public virtual VekIDftVectorPattern {
  VEK_COMPONENT(VekEVectorPattern, VekEPattern)
 public:
  void SetVectorName(const VekUnicodeString& name) override { SetName(name); }
  void SetAngle(double degrees) override {
    Change([=](Hatching& hatching) { hatching.angle = degrees; });
  }
  void SetScale(double scale) override {
    Change([=](Hatching& hatching) { hatching.scale = scale; });
  }
  void SetThickness(int thickness) override {
    Change([=](Hatching& hatching) { hatching.thickness = thickness; });
  }
  void SetLineType(int lineType) override {
    Change([=](Hatching& hatching) { hatching.lineType = lineType; });
  }
  void SetColor(unsigned color) override {
    Change([=](Hatching& hatching) { hatching.color = color; });
  }
  unsigned GetColor() override { return Get().color; }

 protected:
  int KindOfType() override { return VekNamedHatching; }

 private:
  struct Hatching {
    double angle = 0, scale = 1;
    int lineType = 1, thickness = 1;
    unsigned color = 0;
  };
  Hatching Get() {
    Hatching hatching;
    if (VekFields(GetImpl(0)).IsSet(kValues))
      Read()->GetNamedHatching(hatching.angle, hatching.scale, hatching.lineType, hatching.thickness,
                               hatching.color);
    return hatching;
  }
  template <class Function>
  void Change(Function change) {
    Hatching hatching = Get();
    change(hatching);
    std::unique_ptr<VekPatternVisu> description = Read();
    description->SetNamedHatching(hatching.angle, hatching.scale, hatching.lineType, hatching.thickness,
                                  hatching.color);
    Write(*description);
  }
};
VEK_EXTENSION(VekEVectorPattern, VekCodeExtension, "DfVectorPattern")
VEK_ANSWERS(VekEVectorPattern, VekIDrwPattern)
VEK_ANSWERS(VekEVectorPattern, VekIDftPattern)
VEK_ANSWERS(VekEVectorPattern, VekIDftVectorPattern)

// ---- Factories ----

class VekEDftFactory : public VekIDftFactory {
  VEK_COMPONENT(VekEDftFactory)
 public:
  VekIDftColoringPattern_var CreateColoringPattern() override { return Make(VekColoring); }
  VekIDftHatchingPattern_var CreateHatchingPattern() override { return Make(VekHatching); }
  VekIDftDottingPattern_var CreateDottingPattern() override { return Make(VekDotting); }
  VekIDftVectorPattern_var CreateVectorPattern() override { return Make(VekNamedHatching); }

 private:
  VekIDftPattern_var Make(int kind) {
    VekIDftPattern_var pattern;
    VekIDrwFactory_var(GetImpl(0))
        ->CreatePattern(kind, VekIDftPattern::ClassId(), reinterpret_cast<void**>(pattern.Receive()));
    return pattern;
  }
};
VEK_EXTENSION(VekEDftFactory, VekCodeExtension, "VekDrwCont")
VEK_ANSWERS(VekEDftFactory, VekIDftFactory)

VekIDrwPattern_var VekDftPatternToolBox::CreatePatternFromPatternVisu(const VekPatternVisu* description,
                                                                      VekIDrwFactory* factory) {
  VekIDrwPattern_var pattern;
  if (!description || description->GetKind() == VekNoPattern || !factory) return pattern;
  factory->CreatePattern(description->GetKind(), VekIDrwPattern::ClassId(),
                         reinterpret_cast<void**>(pattern.Receive()));
  if (pattern) pattern->SetFromDescription(description);
  return pattern;
}
