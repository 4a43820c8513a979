// The geometry of one document.
#pragma once

#include <memory>
#include <unordered_set>

#include "platform/geometry/curves_surfaces.h"
#include "platform/runtime/documents.h"

class VekGeoCont : public VekContainer, public VekGeoFactory {
  VEK_COMPONENT(VekGeoCont, VekContainer)
 public:
  VekGeoCont() = default;
  ~VekGeoCont() override;

  // Takes a new object in and gives it its tag.
  template <class Object>
  Object* Adopt(Object* object) {
    TakeIn(object);
    return object;
  }
  // Tags for the parts of an object; the first of them.
  unsigned ReserveTags(VekGeometry* owner, unsigned count);
  // For objects that hold others: cells and their geometry.
  static void PlacePart(VekGeometry* part, VekGeoCont* factory, unsigned tag) {
    part->tag_ = tag;
    part->SetFactory(factory);
  }
  static void MovePart(VekGeometry* part, VekGeoCont* factory) { part->SetFactory(factory); }
  // Undo brings back what the object is now, when it is older than the open transaction.
  void KeepState(VekGeometry* object);
  // Nobody needs it any more but a feature that has it, too, or an undo.
  void NoteRelease(VekGeometry& object);
  // Curves count on the surfaces below them.
  static void ChangeSupport(VekGeometry& user, VekGeometry* from, VekGeometry* to);

  VekGeometry_var FindObject(unsigned tag, int = 1) override;
  void Remove(VekIZulObject* object, int mode = 0, VekZulJournalList* journal = nullptr) override;
  VekIContainer* GetContainer() override { return this; }
  void DropReleased() override;

  VekLine* CreateLine(const VekMathPoint& from, const VekMathPoint& to, VekCrvLimits* limits) override;
  VekCircle* CreateCircle(const VekMathPlane& plane, double radius, bool full) override;
  VekCurve* CreateCurveThroughPoints(const VekMathSetOfPointsND& points, int x, int y, int z) override;
  VekPlane* CreatePlane(const VekMathPlane& plane) override;
  VekPLine* CreatePLine(const VekSurParam& start, const VekSurParam& end, VekSurface* support) override;
  VekPCircle* CreatePCircle(const VekSurParam& start, const VekSurParam& middle, const VekSurParam& end,
                            VekSurface* support) override;
  VekPCircle* CreatePCircle(const VekSurParam& center, double radius, double startAngle, double endAngle,
                            VekSurface* support) override;
  VekPEllipse* CreatePEllipse(const VekSurParam& center, double majorRadius, double minorRadius,
                              double majorAxisAngle, double start, double end, VekSurface* support) override;
  VekPSpline* CreatePSpline(const VekMathSetOfPointsND& points, VekSurface* support, int u, int v) override;
  VekPointOnSurface* CreatePointOnSurface(VekSurface* support, const VekSurParam& point) override;
  VekBody* CreateBody(const char* name) override;

  Role GetRole() const override { return Result; }
  std::string Save() override;
  void Load(std::string bytes) override;
  VekUnicodeString GetLinkName(VekBaseUnknown* member) override;
  VekBaseUnknown_var FindLinked(const VekUnicodeString& linkName) override;
  VekListValVekBaseUnknown_var ListMembersHere(const char* interfaceName) override;
  HRESULT RemoveObject(VekBaseUnknown* object, int mode) override;

 private:
  friend struct GeometryStorage;
  // Tags of an object, or of its parts. In ascending order: new tags are always the highest.
  struct Range {
    unsigned first, count;
    VekGeometry_var object;  // null where one was removed
  };
  struct Step;  // what one transaction did

  void TakeIn(VekGeometry* object);
  std::vector<Range> TakeOut(VekGeometry* object);
  void PutBack(std::vector<Range> ranges);
  // The range that holds the tag; the end when there is none.
  std::vector<Range>::iterator FindRange(unsigned tag);
  // Null outside of a transaction.
  Step* OpenStep();
  void DropUnused();
  // Released objects that only an undo would need, and what only they stand on.
  std::unordered_set<const VekGeometry*> ListKeptForUndo();

  std::vector<Range> ranges_;
  std::size_t gaps_ = 0;
  unsigned nextTag_ = 1;
  std::shared_ptr<Step> step_;  // of the latest transaction
  std::vector<std::weak_ptr<Step>> steps_;
  std::vector<unsigned> released_;  // once no undo can bring back who had them
  std::vector<unsigned> shared_;    // the same, when last looked at copies had them still
};
