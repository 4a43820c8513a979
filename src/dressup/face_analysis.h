// What the faces of one body give the dress-up of a view: axes of cylinders and cones seen from the side,
// centres of those seen face-on.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "interfaces/view_request.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/views.h"
#include "preprocessing/solid_record.h"

// Faces in the order in which they came, each once.
class FaceSet {
 public:
  void Add(VekFace* face) {
    if (known_.insert(face).second) faces_.push_back(face);
  }
  bool Has(VekFace* face) const { return known_.count(face) > 0; }
  const std::vector<VekFace*>& List() const { return faces_; }

 private:
  std::unordered_set<VekFace*> known_;
  std::vector<VekFace*> faces_;
};

class VekDrwDressUpContext {
 public:
  enum Kind { kUndecided = 0, kAxis = 1, kCenter = 2 };
  // Faces that need not be looked at again for the one or the other.
  struct Done {
    FaceSet axis, center;
    void AddToBoth(VekFace* face) {
      axis.Add(face);
      center.Add(face);
    }
  };
  using Items = VekListValVekIDrawItem_var;

  // Request and record must outlive the context; the record may be null.
  VekDrwDressUpContext(const VekIView_var& view, const ViewRequest& request,
                       const VekIDftLinkableObject_var& link, const VekDrwSolStruct* solid);

  // Walks from a face over those that share generated items with it, as long as they are about the same axis
  // or centre. The line becomes the axis in the view, or has the centre as origin and the largest radius as
  // length; it stays empty when the kind stays undecided. `kind` tells what to look for.
  FaceSet AnalyseFaceAndNeighbours(VekFace* face, const Items& items, Done& done,
                                   std::optional<VekMathLine2D>& line, Kind& kind,
                                   const VekMathTransformation* transformation);
  // One face. S_OK when it decided the kind, or goes with what is there already.
  HRESULT AnalyseFace(VekFace* face, Done& done, std::optional<VekMathLine2D>& line, Kind& kind,
                      const VekMathTransformation* transformation);

  VekDrwFaceAnalyzer Look(VekFace* face, const VekMathTransformation* transformation);
  // Whether the view shows at least half of the circle.
  static bool IsFullCircle(VekDrwFaceAnalyzer& analyzer);
  static bool IsFullCircle(double arc);
  // An unfolded section shows a body once for each line of its profile: only what stands behind this one
  // counts.
  void KeepToPiece(const VekBaseUnknown_var& line) { piece_ = line; }
  // Where the section cuts the record.
  std::vector<VekDrwFaceAnalyzer::CutLine> ListCuts() const;
  // Generated items of one face.
  Items FindItems(VekFace* face) const;
  // Both ends, unfolded, of what the section's profile cut the record with; none for others.
  VekListValVekMathPoint2D GetProfileSegmentPoints() const;
  // Unfold mode of the section that a quick detail shows a part of; 0 in all other views.
  int GetQuickDetailIndicator() const;

  const VekIHlrView_var& GetGenerated() const { return generated_; }
  const ViewRequest& GetRequest() const { return request_; }
  // From the eye.
  VekMathDirection GetSight() const { return -request_.plane.GetNormal(); }
  double GetTolerance() const { return tolerance_; }
  const VekIView_var& GetView() const { return view_; }
  const VekIDftLinkableObject_var& GetLink() const { return link_; }
  const VekDrwSolStruct* GetSolid() const { return solid_; }

 private:
  HRESULT AddAxis(const VekMathLine2D& axis, std::optional<VekMathLine2D>& line) const;
  HRESULT AddCircle(const VekMathPoint2D& center, double radius, std::optional<VekMathLine2D>& line) const;

  VekIView_var view_;
  VekIHlrView_var generated_;
  const ViewRequest& request_;
  double tolerance_;
  VekIDftLinkableObject_var link_;
  const VekDrwSolStruct* solid_;
  VekBaseUnknown_var piece_;
  std::optional<int> quickDetailIndicator_;
};

// Which operators cut a body: some stay whole in the view.
struct CutBy {
  bool boxes = true, section = true;
  VekBaseUnknown_var line = nullptr;  // of the section's profile, when it cuts a body there only
};
CutBy FindCutBy(const VekDrwSolStruct& solid);

// Whether some of the line lies within what a detail, a clipping, a 3D box or a partial section shows. Of a
// bore that its frame cuts off beside the axis, one side can be seen, but not the axis.
bool IsInFrame(const VekMathLine2D& line, const VekIView_var& view, const ViewRequest& request, CutBy cutBy);
