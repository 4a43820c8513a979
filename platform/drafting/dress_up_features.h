// The features behind dress-up elements: their types and attributes. Lengths are those of the view.
#pragma once

#include <array>
#include <optional>

#include "platform/features/feature.h"
#include "platform/math/basics.h"
#include "platform/visualisation/properties.h"

VEK_HANDLES(VekIDftLinkableObject);

namespace vek::dress_up {

inline constexpr char kDressUp[] = "DrwDressUp";
inline constexpr char kAxisLine[] = "DrwAxisLine";
inline constexpr char kCenterLine[] = "DrwCenterLine";
inline constexpr char kThread[] = "DrwThread";
inline constexpr char kAreaFill[] = "DrwAreaFill";
inline constexpr char kBreakS[] = "DrwGenBreakS";

inline constexpr char kConnector[] = "Connector";                // to the face that the element was made for
inline constexpr char kLinkedObject[] = "LinkedObject";          // what holds the face, as the view shows it
inline constexpr char kReferenceFeature[] = "ReferenceFeature";  // threadable feature, technological result …
inline constexpr char kPoints[] = "Points";                      // that an element drawn by hand follows
inline constexpr char kOverruns[] = "Overruns";                  // how far lines run on; unset: as usual
// Whether an axis line of which the user changed the ends runs the other way than the axis of its face.
inline constexpr char kAgainstFace[] = "AgainstFace";
inline constexpr char kDirection[] = "Direction";
// How far each end may run on before it meets another line: start and end of an axis line, arms of a center
// line in their order. Far below 0 for what another line marks as well. Unset: as far as usual.
inline constexpr char kRoom[] = "Room";

// How far the arms of a center line reach at most where its hole is open to the side, in their order.
inline constexpr char kReaches[] = "Reaches";

// Axis line: both ends. Center line: the centre, then the radius or the four half lengths. Area fill: the
// points of all loops. Break: centre, direction, radius, angle.
inline constexpr char kGeometry[] = "Geometry";
inline constexpr char kThreadRadius[] = "ThreadRadius";
inline constexpr char kOfResult[] = "OfTechnologicalResult";
// Of a thread: the circle around it that its axes cross too. Below 0 a center line draws them for it.
inline constexpr char kAxisReach[] = "AxisReach";
inline constexpr char kLoops[] = "Loops";
inline constexpr char kOwnPattern[] = "Pattern";
inline constexpr char kSharedPattern[] = "SharedPattern";
inline constexpr char kOperator[] = "Operator";
inline constexpr char kSide[] = "SideIndex";
inline constexpr char kHollow[] = "Hollow";
inline constexpr char kReplacedItems[] = "ReplacedItems";
inline constexpr char kBreakEdges[] = "BreakEdges";  // of the generative-view feature
// There, too: what the user changed, and the view doesn't show at present.
inline constexpr char kMarksOutOfSight[] = "MarksOutOfSight";

// Any linkable object; null empties the link.
void StoreLink(VekBaseUnknown* feature, const char* attribute, VekBaseUnknown* object);
VekIDftLinkableObject_var ReadLink(VekBaseUnknown* feature, const char* attribute);

// ---- Whose looks they have ----

// Colour and visibility, each for itself: what the user chose for one line outlasts every update. Older
// drawings don't tell.
bool IsChosenByUser(VekBaseUnknown* mark, VekVisPropertyType type);
bool IsOfProduct(VekBaseUnknown* mark, VekVisPropertyType type);
void SetLookOfProduct(VekBaseUnknown* mark, VekVisPropertyType type, VekVisPropertiesValues& values);
// For one that has no other look than that of its product.
void TakeBackLookOfProduct(VekBaseUnknown* mark, VekVisPropertyType type);

// While it lives, the looks that marks get count as nobody's choice.
class NobodysChoice {
 public:
  NobodysChoice();
  NobodysChoice(const NobodysChoice&) = delete;
  ~NobodysChoice();
};

// ---- Where they lie ----

// Takes centre and radius from the face that a center line or thread was made for; false when it is gone.
bool FollowFace(VekBaseUnknown* centerLine);

// Arms of a generated center line end where its hole opens to the side.
void EndAtOpening(VekBaseUnknown* centerLine);

// Once the user chose how far it runs on at each end, it keeps its direction, whichever way the line runs.
// The view must not have turned since it was placed.
HRESULT PlaceAxisLine(VekBaseUnknown* axisLine, const VekMathLine2D& line);

// `arms`: the radius, or the half lengths to the right, the left, the top and the bottom.
HRESULT PlaceCenterLine(VekBaseUnknown* centerLine, const VekMathPoint2D& center,
                        const VekRawColldouble& arms);

// Both ends of an axis line, with what it runs on; nothing when another line marks all of it.
std::optional<std::array<VekMathPoint2D, 2>> GetDrawnEnds(VekBaseUnknown* axisLine);

// The axes of a center line or thread, without what they run on.
struct Cross {
  VekMathPoint2D center;
  VekMathVector2D right;       // of length 1
  std::array<double, 4> arms;  // to the right, the left, the top and the bottom
};
// Nothing for a thread whose axes a center line draws.
std::optional<Cross> ReadCross(VekBaseUnknown* centerLine);

}  // namespace vek::dress_up
