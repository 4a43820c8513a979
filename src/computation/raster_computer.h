// Draws the lines of a view on a grid of cells instead of exactly: its time grows least with the size of the
// model. The lines of a body become primitives of one stabilizer, in each slice of the view.
#pragma once

#include <compare>
#include <map>
#include <set>

#include "computation/border_kinks.h"
#include "computation/raster_cuts.h"
#include "computation/section_steps.h"
#include "computation/view_computer.h"
#include "computation/visible_areas.h"
#include "platform/hidden_line/raster.h"
#include "platform/visualisation/representations.h"

class VekDrwFilter;
struct VekDrwSolStruct;

class VekDrwHRVComputer : public VekDrwLineComputer {
  VEK_COMPONENT(VekDrwHRVComputer, VekDrwLineComputer)
 public:
  VekDrwHRVComputer();
  ~VekDrwHRVComputer() override;

  // E_FAIL when something of the view is missing. Lone lines and points of the model are drawn when asked
  // for.
  HRESULT Init(VekBaseUnknown* view, const ViewRequest& request, bool wires, bool points);
  // Takes the representation. S_OK also for a record without one.
  HRESULT Add(const HlrBodyInput& input) override;
  void Compute() override;
  HRESULT Clean() override;

 private:
  using Points = std::vector<VekMathPoint2D>;
  struct Body {
    std::shared_ptr<VekDrwSolStruct> solid;  // keeps the representation alive
    VekIDftLinkableObject_var owner;
    VekMathTransformation placement;
    Vek3DBagRep* bag;  // the representation in its place
    bool showsHidden;
    bool isBefore = false;  // what cuts there: of what a section spares, this is gone all the same
  };
  // A connected stretch of a line, as the engine tells of it.
  struct Stretch {
    int body;
    unsigned group;  // tag of the body of the modeler, or 0
    unsigned tag;    // of the edge or face that it comes from, or 0
    VekHRVVisibility visibility;
    bool isClosed;
    int kind;  // VekHRVEdgeKind
    int area;  // that cuts there
    bool isOfSkin;
    bool isSeamless;  // nobody sees the edge on the part
    std::vector<VekMathPoint> points;
    VekGraphicAttributeSet attributes = {};  // in 3D
  };
  // What a primitive comes from. The operator, or the line of its profile, shows the body, or cuts it there.
  // Without group and tag, it drew the line itself: where the cut body ends in a wall, or two cuts meet.
  struct Source {
    int body;
    unsigned group;
    VekBaseUnknown* drawnBy = nullptr;
    bool isCut = false;
    auto operator<=>(const Source&) const = default;
  };

  // A line at which something ends that goes on in the model.
  struct Wall {
    Points line;
    const VekDrwHRVSlice* slice;
    Source source;
    unsigned tag;
    LineDressup look;
    const ViewRegion* circle = nullptr;  // on which it runs; null for a straight one
  };
  // A straight edge of which some runs along a side of its slice: a wall there takes its place.
  struct BorderEdge {
    Wall edge;
    bool isHidden;
    std::vector<RasterCuts::Span> gaps;  // where the slice shows nothing beside it
  };

  // Of the image, in cells.
  static constexpr int kMargin = 4;
  static constexpr int kUsualLevel = 4;  // of detail

  void ReadLooks();
  void SetUpTiles();

  void Warn(const char* key) const;

  // ---- Slice by slice
  void DrawSlices();
  void DrawSlice(const VekDrwHRVSlice& slice, double cell);
  VekMathBox2D FindExtent(const VekDrwHRVSlice& slice) const;
  double ChooseCell(const VekMathBox2D& seen) const;
  void SetUpImage(const VekDrwHRVSlice& slice, const VekMathBox2D& seen, double cell);
  void SetUpAreas(const VekDrwHRVSlice& slice);
  void SetUpAreasOfSectionCut(const VekDrwHRVSlice& slice);
  int AddArea(const VekMathPlane& side, const VekMathTransformation& toModel);
  void FindWhatIsBefore(std::span<const VekDrwHRVSlice> slices);
  // Null for a body that stays whole.
  static const VekMathPlane* FindCut(const VekDrwHRVSlice& slice, const Body& body);
  // Answers the clipping area; 0 when all bodies stay whole.
  int AddCut(const VekDrwHRVSlice& slice, const VekMathPlane& cut);
  void AddWalls(const RasterCuts& cuts, VekMathBox2D seen, double cell);
  void SnapWalls(double cell);
  void AddFaces(const RasterCuts& cuts);
  void OutlineSteps();
  void UniteWalls(double cell);
  void DrawWhatLiesOnBorders();
  void NoteEnds(const Points& line);
  // `near`: how exactly the ends of lines are known.
  void DrawWall(const Wall& wall, double near);
  void FillFaces();

  // ---- What comes back
  static void TakeStretch(void* computer, int body, unsigned group, int primitiveNumber, int elementNumber,
                          Vek3DRep* rep, VekGraphicPrimitive* primitive, VekGraphicAttributeSet* attributes,
                          int hidden, int kind, int clippingArea, float* xyz, int points, int closed, int,
                          int, VekGraphicAttributeSet* others);
  static void TakePoint(void* computer, int body, unsigned group, int primitiveNumber, Vek3DRep* rep,
                        VekGraphicPrimitive* primitive, VekGraphicAttributeSet* attributes, float* xyz);
  VekMathPoint PlacePoint(const float* xyz) const;
  VekMathPoint2D Project(const VekMathPoint& point) const;
  void Draw(const Stretch& stretch);
  VekBaseUnknown* FindOperator() const;
  bool IsCut(const Stretch& stretch) const;
  // Null for a line that is not to be drawn.
  const LineDressup* ChooseDressup(const Stretch& stretch) const;
  void StoreLine(const Points& points, bool isClosed, unsigned tag, const Source& source,
                 const LineDressup& look);
  void Store(VekGraphicPrimitive* primitive, unsigned tag, const Source& source, const LineDressup& look);
  VekIDftHRVStabilizer* GetStabilizer(const Source& source);

  std::unique_ptr<VekHRVComputer> engine_;
  std::unique_ptr<VekDrwFilter> filter_;
  std::vector<Body> bodies_;
  std::vector<VekDrwHRVSlice> slices_;
  const VekDrwHRVSlice* slice_ = nullptr;  // that is being drawn, and how its lines are cut
  std::unique_ptr<LineCutter> cutter_;
  std::vector<VekMathPlane> boxSides_;
  std::set<int> limits_;  // sides of boxes where the view ends: others show a cut face with its outline
  std::set<int> ends_;    // where a section of limited depth ends, say: no cut to be shown
  std::vector<PlanarLine> faceEdges_;  // all that may bound a cut face of the slice
  std::vector<PlanarRegion> faces_;    // cut ones of all slices; their kind is the body
  std::vector<Wall> walls_;            // of all slices
  std::optional<SectionSteps> steps_;
  std::vector<BorderEdge> onBorders_;
  std::vector<LineEnd> lineEnds_;  // of all that is seen
  std::vector<Points> seenLines_;
  Points crossings_;  // of borders of slices with edges that are seen, and with each other
  ZigZagEnds zigZags_;
  std::map<Source, VekIDftHRVStabilizer_var> stabilizers_;
  bool drawsSmoothEdges_ = false, drawsHiddenLines_ = false, drawsCustomPointsOnly_ = false,
       generatesPatterns_ = false;
  int pointSymbol_ = 1;
  double tolerance_ = 0;  // within which lines are straight
  LineDressup smooth_{1, 1};
};
