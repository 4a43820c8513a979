// Early types: objects of which a view has many, each one block of numbered fields.
#pragma once

#include "platform/features/behaviour.h"
#include "platform/features/services.h"

// An early type whose new objects get their block at once. Make one global object a type.
class VekEarlyType : public VekOsmEarlyEmulator {
 public:
  struct Names {
    const char* type;
    const char* block;      // null: the block comes later
    const char* attribute;  // under which it is attached
    int mode;
    const char* variable;  // in the message, should an object turn out to be no early one
    const char* source;
    int line;
    int geometry = 0;  // the field with the tag of its geometry
  };
  explicit VekEarlyType(const Names& names) : names_(names) { Register(names.type); }
  void OnInit(const VekBaseUnknown_var& object) override;
  int GetGeometryField() const override { return names_.geometry; }

 protected:
  // What new objects need beside their block.
  virtual void Prepare(VekIEarlySpec& object) {}

 private:
  Names names_;
};

// The class of a block, named after it.
#define VEK_EARLY_DATA(Block)                        \
  class VekEarlyData##Block : public VekEarlyData {  \
   public:                                           \
    static VekEarlyData* Create() {                  \
      return VekOsmCreateEarlateBlockByName(#Block); \
    }                                                \
  };

VEK_EARLY_DATA(VekEarlyGenDataEvol)
VEK_EARLY_DATA(VekEarlyBoxData)
VEK_EARLY_DATA(VekEarlyBox2DData)
VEK_EARLY_DATA(VekEarlyGenPointData2)
VEK_EARLY_DATA(VekEarlyShapeData)
VEK_EARLY_DATA(VekEarlyHRVData)
VEK_EARLY_DATA(VekMathPlaneData)
VEK_EARLY_DATA(VekTransfoData)
VEK_EARLY_DATA(VekEarlyTransfoStableData)
VEK_EARLY_DATA(VekGenDimEarlyData)
