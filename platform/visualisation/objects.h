// How objects get their representation.
#pragma once

#include <functional>

#include "platform/visualisation/events.h"
#include "platform/visualisation/representations.h"

VEK_HANDLES(VekIAnn2DPresentationContext);
VEK_HANDLES(VekISpecObject);
class VekZulJournalList;

// What both dimensions share.
class VekIGeoVisu : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIGeoVisu)
  // A fresh one; null when the object shows nothing.
  virtual VekRep* BuildRep() = 0;
  // The object changed: brings the representation that exists up to date. 1 when it took care itself.
  virtual int ModifyRep(VekNotification& notification) = 0;
  virtual HRESULT BuildRepPath(VekPathElement& path, VekRepPath& reps) = 0;
  // What is drawn over the object while it is selected.
  virtual HRESULT BuildHighlightLook(VekPathElement& path, VekRepPath& reps) = 0;
  // Finds the objects below this one that a pick hit.
  virtual HRESULT DecodeGraphic(VekPickPath& pick, VekPathElement& path) = 0;
  // The representation, made when there is none yet; it stays the visualisation's.
  virtual VekRep* GetRep() = 0;
  // Only what exists.
  virtual VekRep* GiveRep() = 0;
  // Lets go of the representation, which belongs to whoever took it.
  virtual void UnreferenceRep() = 0;
};

class VekI2DGeoVisu : public virtual VekIGeoVisu {
  VEK_DECLARE_INTERFACE(VekI2DGeoVisu)
};
VEK_HANDLES(VekI2DGeoVisu);

class VekI3DGeoVisu : public virtual VekIGeoVisu {
  VEK_DECLARE_INTERFACE(VekI3DGeoVisu)
};
VEK_HANDLES(VekI3DGeoVisu);

// How far the triangles and edges that stand for a body of this size may lie off it.
double VekGetSagOfShapes(double size);

// Ties a fresh representation to its object, and gives it the object's attributes.
void VekShowObject(VekRep& rep, VekBaseUnknown* object);

// Base of visualisation extensions. One registers the interface that it answers, and overrides BuildRep.
class VekExtIVisu : public virtual VekI2DGeoVisu, public virtual VekI3DGeoVisu {
  VEK_COMPONENT(VekExtIVisu)
 public:
  ~VekExtIVisu() override;
  VekRep* BuildRep() override { return nullptr; }
  // Applies changes of show, layer and pick to the representation; builds it anew for all others.
  int ModifyRep(VekNotification& notification) override;
  HRESULT BuildRepPath(VekPathElement& path, VekRepPath& reps) override;
  HRESULT BuildHighlightLook(VekPathElement& path, VekRepPath& reps) override;
  // Adds the object to the path.
  HRESULT DecodeGraphic(VekPickPath& pick, VekPathElement& path) override;
  VekRep* GetRep() override;
  VekRep* GiveRep() override { return rep_; }
  void UnreferenceRep() override;

 protected:
  // Holds this one from now on, and destroys the former one when nobody else does.
  void Keep(VekRep* rep);
  // Builds it anew; it takes the place of the old one in every group.
  virtual void Renew();

 private:
  VekRep* rep_ = nullptr;
};
VEK_HANDLES(VekExtIVisu);

// Base for features, which are changed and undone without an event: whoever asks for the representation gets
// one of the feature as it is now.
class VekExtFeatureVisu : public VekExtIVisu {
  VEK_COMPONENT(VekExtFeatureVisu, VekExtIVisu)
 public:
  VekRep* GetRep() override;

 protected:
  // Another one for each state of what is shown: of the feature, and of others that it shows.
  virtual int GetStamp();
  // For what is not as large in every view.
  virtual double GetScale() { return 1; }
  // One stamp for all of them. The latest would not do: undo takes back older changes, too.
  static int MixStamps(const VekListValVekISpecObject_var& features);
  static int MixStamps(int first, int second);
  void Renew() override;

 private:
  void Remember();

  int stamp_ = 0;
  double scale_ = 1;
};

class VekIDrwPrintable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrwPrintable)
  // A new one, which the caller destroys.
  virtual VekRep* BuildPrintRep() = 0;
};
VEK_HANDLES(VekIDrwPrintable);

// Print visualisation of an object: GetRep gives what is printed.
class VekIDibPrintGeoVisu : public virtual VekIGeoVisu {
  VEK_DECLARE_INTERFACE(VekIDibPrintGeoVisu)
};
VEK_HANDLES(VekIDibPrintGeoVisu);

// Prints the object's VekIDrwPrintable representation, else a fresh one like that on the screen.
class VekDftPrintGeoVisuAdapter : public VekExtIVisu, public virtual VekIDibPrintGeoVisu {
  VEK_COMPONENT(VekDftPrintGeoVisuAdapter, VekExtIVisu)
 public:
  VekRep* BuildRep() override;
  VekRep* GetRep() override;
};

// Representation of a whole document.
class VekIHptVisuAccess : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIHptVisuAccess)
  // Kind 8 a part, 16 a part container. The document keeps it.
  virtual HRESULT GetRep(int, VekRep*& rep, int kind, int) = 0;
};
VEK_HANDLES(VekIHptVisuAccess);

struct VekDftVisuToolbox {
  // Adds the object's own representation to the group. Mode 0 screen, 2 print.
  static HRESULT RetrieveAndAddRep(Vek2DBagRep* bag, VekBaseUnknown* object, int mode, int = 0,
                                   const IID& visualisation = VekI2DGeoVisu::ClassId(), void* = nullptr);
  // Removes all children, and destroys those that nobody else holds.
  static void EmptyRepAndDestroyOrphans(VekRep* rep);
  static void DispatchModify(VekBaseUnknown* object, const IID& what = VekBaseUnknown::ClassId()) {
    VekDibVisuEventsToolbox::DispatchModify(object, what);
  }
  // From 0 to 1. `noColor` is not 0 when the sheet has no colour of its own.
  static HRESULT GetSheetBackgroundColor(VekBaseUnknown* sheet, float rgb[3], int& noColor);
  // Without effect: there are no reviews, and representations may change at any time.
  static void SetReviewDecoration(VekRep* rep, VekBaseUnknown* object) {}
  static void BeginTransaction() {}
  static void EndTransaction() {}
};

// The order in which things are drawn over each other, by type of object. Groups keep the order of their
// children, so there is nothing to note.
struct VekDibVisuToolbox {
  static void SetVisualPriority(VekRep* rep, int objectType) {}
  static void SetVisualPriority(VekGraphicAttributeSet& attributes, int objectType) {}
};

// The same primitives in other colours. It is asked for colour and opacity of each face, by the tag of the
// primitive; without colour the face stays as it is.
Vek3DRep* VekShowInColors(const Vek3DRep& shown,
                          const std::function<bool(unsigned tag, VekVisPropertiesValues& looks)>& find);
