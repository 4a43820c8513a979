// What generated items and the small objects of a generated view promise.
#pragma once

#include "platform/runtime/components.h"

class VekMathBox;
class VekMathBox2D;
class VekMathPlane;
class VekMathTransformation;
enum VekDftGenOcclusionType : int;
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekISpecObject);

// Of the pattern table that marked faces have for themselves: the number that their source gave them.
constexpr char kTagOfMarks[] = "HFRTag";

// Box of a view, in 3D or on the sheet.
class VekIEarlyBox : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIEarlyBox)
  virtual HRESULT SetBox(const VekMathBox& box) = 0;
  // A new box, which the caller deletes. E_FAIL while undefined.
  virtual HRESULT GetBox(VekMathBox** box) = 0;
  virtual void SetUndefined() = 0;
  virtual bool IsDefined() = 0;
};
VEK_HANDLES(VekIEarlyBox);

class VekIEarlyBox2D : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIEarlyBox2D)
  virtual HRESULT SetBox(const VekMathBox2D& box) = 0;
  virtual HRESULT GetBox(VekMathBox2D** box) = 0;
  virtual void SetUndefined() = 0;
  virtual bool IsDefined() = 0;
};
VEK_HANDLES(VekIEarlyBox2D);

class VekIEarlyMathPlane : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIEarlyMathPlane)
  virtual void SetPlane(const VekMathPlane& plane) = 0;
  virtual VekMathPlane GetPlane() = 0;
};
VEK_HANDLES(VekIEarlyMathPlane);

// A generated point. Its provenance is the 3D vertex or edge that it comes from.
class VekIEarlyGenPoint : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIEarlyGenPoint)
  // The temporary provenance serves during one computation and is never stored.
  virtual HRESULT SetTemporaryProv(VekBaseUnknown* geometry) = 0;
  virtual HRESULT GetTemporaryProv(VekBaseUnknown** geometry) = 0;
  virtual HRESULT SetPersistentProv(VekBaseUnknown* geometry) = 0;
  // `load`: handed to the look-up of the 3D document.
  virtual HRESULT GetPersistentProv(VekBaseUnknown** geometry, unsigned char load) = 0;
  virtual void SetCoordinates(double x, double y) = 0;
  // `compose` other than 0 combines the transformation with the present one.
  virtual void SetTransfo(const VekISpecObject_var& transformation, int compose) = 0;
  // Both stay as they are when the point has no data.
  virtual void GetCoordinates(double& x, double& y) = 0;
  // The point's placement: a new transformation, which the caller deletes, or null.
  virtual VekMathTransformation* GetSectionData() = 0;
  virtual HRESULT ResetTemporaryProv() = 0;
  // A new point has no data until this was called.
  virtual HRESULT InitData() = 0;
  virtual HRESULT GetRepInstance(VekIDftLinkableObject** instance) = 0;
};
VEK_HANDLES(VekIEarlyGenPoint);

// Answered by generated edges. One that others cover wholly lives for one update, unless a client keeps it,
// and is not found by way of 3D objects.
class VekICoverableEdge : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekICoverableEdge)
  // Marks it as covered. Kinds 0 to 3.
  virtual HRESULT SetGenerationFlag(int kind) = 0;
  virtual VekDftGenOcclusionType GetOcclusionType() = 0;
};
VEK_HANDLES(VekICoverableEdge);

// Answered by generated areas.
class VekIAreaOfFace : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIAreaOfFace)
  // The persistent tag of the marked face that the area shows, as it is in the model of the last update; 0
  // for other areas, and in older drawings.
  virtual unsigned GetFaceTag() = 0;
  virtual void SetFaceTag(unsigned tag) = 0;
  // Gives it the pattern of all faces that the object's source marked with this tag, a new one for the first.
  virtual void FindPatternOfMarks(VekIDftLinkableObject* object, int tagOfMarks) = 0;
};
VEK_HANDLES(VekIAreaOfFace);

class VekIDftGenHybridItemData : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenHybridItemData)
  // x and y of each point.
  virtual HRESULT SetCoordinates(const double* coordinates, int pointCount) = 0;
  // A new array, which the caller deletes.
  virtual HRESULT GetCoordinates(double** coordinates, int* pointCount) = 0;
  virtual HRESULT Translate(double dx, double dy) = 0;
  // -1 for a tag that is missing.
  virtual HRESULT GetTags(int* bodyTag, int* cellTag) = 0;
};
VEK_HANDLES(VekIDftGenHybridItemData);

// Forgets what was read from the item's curve, after the item got another one.
class VekIDftGenGeomResetData : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenGeomResetData)
  virtual HRESULT ResetGeomData() = 0;
};
VEK_HANDLES(VekIDftGenGeomResetData);

// Forgets links that were resolved, after they were rerouted.
class VekIDftGenResetData : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenResetData)
  virtual HRESULT ResetData() = 0;
};
VEK_HANDLES(VekIDftGenResetData);

// Items keep at hand what they read from their fields. An undo changes these without telling them.
class VekIDftGenReadFields : public virtual VekBaseUnknown {
  VEK_DECLARE_OWN_INTERFACE(VekIDftGenReadFields)
  virtual void ForgetReadFields() = 0;
};
VEK_HANDLES(VekIDftGenReadFields);
