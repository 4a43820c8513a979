// Models of the older generation: entities, elements and their routines.
//
// Documents of that generation are no longer read, so nothing answers by itself: every routine refuses until
// data are installed. Element numbers and codes are above 0, 0 is none; a status of 0 is good.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class MorvaModel;
class VekMathTransformation;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekFace);

// ---- Interfaces of elements ----

class VekINavigateModel : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekINavigateModel)
  // The objects below this one, in order. The caller receives a reference; null when there are none.
  virtual VekIUnknownList* GetChildren() = 0;
};
VEK_HANDLES(VekINavigateModel);

class VekImplementationMorva : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekImplementationMorva)
  virtual HRESULT GetElementNumber(int& element) = 0;
};
VEK_HANDLES(VekImplementationMorva);

// An element seen through a ditto, which is an instance of a detail.
class VekIK1ElementThroughDitto : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIK1ElementThroughDitto)
  virtual HRESULT GetElement(VekBaseUnknown*& element) = 0;                 // with a reference
  virtual HRESULT GetTransformation(VekMathTransformation& placement) = 0;  // that of the ditto itself
  virtual HRESULT GetPath(VekRawCollint& path) = 0;
};
VEK_HANDLES(VekIK1ElementThroughDitto);

class VekIAEntity : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAEntity)
  virtual MorvaModel* GetModel() = 0;
};
VEK_HANDLES(VekIAEntity);

// ---- Entities ----

class MorvaEntity {
 public:
  virtual ~MorvaEntity() = default;
  // Its number within its owner, and back.
  virtual int CodeNumele(int& code, MorvaEntity*& owner) = 0;
  virtual int DecodeNumele(int code, MorvaEntity*& element) = 0;
  virtual VekBaseUnknown* GetObject() = 0;  // without reference
  virtual int GetJele() = 0;                // element number
  virtual MorvaModel* IsOfModel() = 0;      // null when it is in none
  void PrepareLayers() {}
};

class MorvaModel : public MorvaEntity {
 public:
  virtual int GetMnum() = 0;  // model number
  void InitDuplicate() {}
  void GarbageCollector(int) {}
  void Prepare() {}
};

// Null or 0 when the object is no element.
MorvaEntity* GetMorvaEntity(VekBaseUnknown* object);
int GetMorvaJele(VekBaseUnknown* object);
// The object of an element, without reference; null when the model has none of that number.
VekBaseUnknown* MorvaBindInterface(MorvaModel* model, int element, const char* className);

// ---- Routines by element number ----

// Block 2 holds three axis vectors and the origin: twelve doubles, which stay the model's.
int adresc(int element, int block, double*& data);
int lectyp(int element);  // 0 set; 28 ditto; 5, 17, 63, 64 displayable; -1 for no element
int lecniv(int element);  // layer, which may lie outside 0 to 254
int lecdpa(int ditto, int& firstSet);
// The set behind a set and the element behind an element; from 0 the first one, 0 at the end.
int gisset(int model, int set);
int gisels(int model, int set, int element);
// One flag a layer: 1 shown.
int ReadLayFil(MorvaModel* model, int filter, unsigned char flags[255]);
// While on, members are listed through dittos too.
void SetListMembersOnDittosOn();
void SetListMembersOnDittosOff();

// Always true: the body answers the colour, and the colour table below is not needed.
bool GetColorFromFR(VekFace* face, VekBody* body, int& index);
void SetColorTable(MorvaModel* model);
void ColorK1ToRGB(int index, int& r, int& g, int& b);

// Without effect: whoever changes older models needs no transaction.
inline void FastNumigrTransactionBegin() {}
inline void FastNumigrTransactionEnd() {}

// ---- Data behind the routines ----

// One session's models. What is not overridden refuses.
class VekMorvaData {
 public:
  virtual ~VekMorvaData() = default;
  virtual MorvaEntity* FindEntity(VekBaseUnknown*) { return nullptr; }
  virtual VekBaseUnknown* FindObject(MorvaModel*, int element) { return nullptr; }
  virtual double* FindBlock(int element, int block) { return nullptr; }
  virtual int GetType(int element) { return -1; }
  virtual int GetLayer(int element) { return 0; }
  virtual int GetFirstSet(int ditto) { return 0; }
  virtual int GetNextSet(int model, int set) { return 0; }
  virtual int GetNextElement(int model, int set, int element) { return 0; }
  virtual bool IsLayerShown(MorvaModel*, int filter, int layer) { return true; }
  virtual void ListThroughDittos(bool on) {}

  // Null takes them out again. Not owned.
  static void Install(VekMorvaData* data);
};
