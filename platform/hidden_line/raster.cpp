/*
 * Turns bodies, a view and clipping areas into visible and hidden stretches of line, by drawing
 * the bodies into an image of cells and taking what it finds there back to space. The setters only
 * store into one State; Compute does the work. It fixes the view first, since bodies and areas are
 * placed in its cells, then builds the scenes, one for several bodies where they look alike, draws
 * them and reports to the callbacks. View, placed scenes and image stay afterwards, and Look and
 * LookThrough answer from them until the next Compute.
 */
#include "platform/hidden_line/raster.h"

#include <new>
#include <numbers>
#include <optional>
#include <set>
#include <unordered_map>

#include "platform/hidden_line/parallel.h"
#include "platform/hidden_line/raster_image.h"
#include "platform/hidden_line/repeated.h"
#include "platform/visualisation/renders.h"

using namespace vek::hlr;

namespace {

// Between space and the cells of the image, which begins at 0, 0.
struct View {
  int width = 0, height = 0;
  // Inverse to each other. One scale holds for all three axes, so depth is counted in cells, too,
  // and a greater z is nearer to the eye.
  Frame toSpace, toCells;
};

}  // namespace

struct VekHRVComputer::State {
  struct Body {
    VekRep* rep;
    bool wantsHidden;
    VekMathBox box;  // empty when nobody can tell
  };
  // Counted in its own axes: what has a positive third coordinate goes, within the rectangle.
  struct ClippingArea {
    VekMathAxis axis;
    double halfWidth, halfHeight;
    int number;
    std::set<int> spared;  // bodies
    bool cutsTouched = false;
  };

  View FindView() const;
  std::optional<std::vector<vek::hlr::ClippingArea>> ListAreas(int body) const;
  std::vector<PlacedScene> PlaceBodies() const;
  void Report(const RasterImage::Run& run, int body, const PlacedScene& placed) const;
  void ReportMarker(int marker, int body, const PlacedScene& placed) const;
  std::vector<float> ToSpace(const std::vector<Vec>& points) const;
  Sight ToSpace(Vec point, const RasterImage::Sight& sight) const;

  VekHRVEdgeFunction edgeFunction = nullptr;
  VekHRVPointFunction pointFunction = nullptr;
  void *edgeContext = nullptr, *pointContext = nullptr;
  std::vector<Body> bodies;
  std::vector<ClippingArea> areas;
  // Goes on counting when the areas are removed, so no later area takes over an old number.
  int lastArea = 0;
  VekSupport_var support;
  VekMathPoint target, outputOrigin;
  VekMathVector toEye{0, 0, 1}, up{0, 1, 0};
  int occlusion = 0, tiledMode = 0, tileLevel = 0;
  bool keepsPoints = false, keepsWireframe = false;

  // ---- Of the last computation
  View view;
  std::vector<PlacedScene> placed;
  std::unique_ptr<RasterImage> image;
};

using State = VekHRVComputer::State;

// ---- Where everything lies ----

View State::FindView() const {
  constexpr int kFinest = 5;
  const VekMathVector eye = toEye.Normalized(), right = (up ^ eye).Normalized(), above = eye ^ right;
  // The eye sees 15 degrees to each side, so its distance says how much the image shows.
  const double reach = toEye.Norm() * std::tan(std::numbers::pi / 12);
  // Mode 1 with level 3 gives 1 + 3 - 2 = 2, so 4 times as many cells each way. Sums up to 2 leave
  // the size of the support, and from 7 on it stays at 32 times.
  const int finer = 1 << std::clamp(tiledMode + tileLevel - 2, 0, kFinest);
  View view{support->GetWidth() * finer, support->GetHeight() * finer, {}, {}};
  // The longer side shows twice the reach: at a distance of 1000 the reach is about 268, so with
  // 800 cells one is about 0.67 long. The 1 keeps a support without size from dividing by zero.
  const double cell = 2 * reach / std::max({view.width, view.height, 1});
  // The right factor acts first and brings the middle of the image to the origin, so the cell at
  // half the width and height lies on the target.
  view.toSpace = Frame{ToVec(right) * cell, ToVec(above) * cell, ToVec(eye) * cell, ToVec(target)} *
                 Frame{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {-0.5 * view.width, -0.5 * view.height, 0}};
  view.toCells = view.toSpace.Inverted();
  return view;
}

// The box about the eight turned corners, so it may be larger than needed. An empty box stays
// empty, which the callers take as unknown.
static Box FindBox(const VekMathBox& box, const Frame& frame) {
  Box placed;
  for (int i = 0; i < 8 && !box.IsEmpty(); ++i) placed.Add(frame.Place(ToVec(box.GetCorner(i))));
  return placed;
}

// Those that take something of the body, as far as its box can tell. Nothing when one of them takes all of
// it.
std::optional<std::vector<vek::hlr::ClippingArea>> State::ListAreas(int body) const {
  constexpr double kTouches = 1e-3;  // points of bodies are rounded
  const double cell = view.toSpace.Scale();
  std::vector<vek::hlr::ClippingArea> reaching;
  for (const ClippingArea& area : areas) {
    if (area.spared.count(body + 1)) continue;
    // In cells. With a cell of 0.01 long the rounding of 1e-3 comes to 0.1 cells, so a finer image
    // needs a greater tolerance.
    const double near = std::max(vek::hlr::ClippingArea::kNear, area.cutsTouched ? kTouches / cell : 0);
    const VekMathAxis& axis = area.axis;
    const Frame place = {ToVec(axis.GetFirstDirection()), ToVec(axis.GetSecondDirection()),
                         ToVec(axis.GetThirdDirection()), ToVec(axis.GetOrigin())};
    const Box own = FindBox(bodies[body].box, place.Inverted());
    const bool isWithin = own.low.x > -area.halfWidth && own.high.x < area.halfWidth &&
                          own.low.y > -area.halfHeight && own.high.y < area.halfHeight;
    const bool isBeside = own.low.x > area.halfWidth || own.high.x < -area.halfWidth ||
                          own.low.y > area.halfHeight || own.high.y < -area.halfHeight;
    // The sign decides about bodies that end in the plane. Without touched faces the limit is just
    // below 0: a body that begins at z = 0 goes as a whole, and one that ends there is not cut at
    // all. With them it is just above 0, and both bodies stay and get the area, for the sake of
    // their faces in the plane.
    const double touched = area.cutsTouched ? near * cell : -near * cell;
    if (!own.IsEmpty() && isWithin && own.low.z > touched) return std::nullopt;
    // An unknown box counts as reached. The half sizes stay in units of space, as the axes of the
    // frame carry the scale.
    if (own.IsEmpty() || !(isBeside || own.high.z < -touched))
      reaching.push_back(
          {view.toCells * place, area.halfWidth, area.halfHeight, area.number, area.cutsTouched, near});
  }
  return reaching;
}

namespace {

// Of what a scene is built.
struct Recipe {
  std::vector<ShownPrimitive> primitives;
  std::vector<ClippingArea> areas;
  Box image;

  void Move(const Vec& offset) {
    for (ShownPrimitive& primitive : primitives) primitive.place.o = primitive.place.o + offset;
    for (ClippingArea& area : areas) {
      area.place.o = area.place.o + offset;
      // An endless plane begins anywhere. So it does the same to bodies that stand side by side.
      const Vec normal = area.place.z.Unit();
      // Takes the point of the plane that is nearest to the origin: the plane z = 5 given at (7,
      // 3, 5) gets (0, 0, 5). A bounded rectangle keeps its own origin, since its borders are
      // counted from there.
      if (area.halfWidth >= VekMathInfinite && area.halfHeight >= VekMathInfinite)
        area.place.o = normal * (area.place.o * normal);
    }
  }
};

// Finds bodies that show the same, stand alike and are cut alike: what they show is read once. Their recipes
// begin at their own places.
class EqualBodies {
 public:
  // Answers the number of the first one of them, or -1.
  int Find(const Recipe& recipe, int number) {
    // The mark only narrows the search, the full comparison decides. Each recipe is compared with
    // the first of its kind, so small differences do not add up from body to body.
    const std::size_t mark = FindMark(recipe);
    const auto [known, end] = byMark_.equal_range(mark);
    for (auto each = known; each != end; ++each)
      if (AreAlike(each->second.recipe.areas, recipe.areas) &&
          AreAlike(each->second.recipe.primitives, recipe.primitives))
        return each->second.number;
    byMark_.emplace(mark, Known{recipe, number});
    return -1;
  }

 private:
  // Thousands of equal bodies may all stand or be cut in ways of their own.
  static std::size_t FindMark(const Recipe& recipe) {
    // Two origins close to each other may still round to different numbers. Such a body is then
    // not recognised and gets a scene of its own, which costs time only.
    constexpr double kRoughly = 0.1;
    const ShownPrimitive& first = recipe.primitives.front();
    std::size_t mark = std::hash<VekGraphicPrimitive*>()(first.primitive);
    auto add = [&](double value) { mark = 31 * mark + std::hash<double>()(value); };
    for (const Vec& axis : {first.place.x, first.place.y}) add(axis.x + 2 * axis.y + 4 * axis.z);
    for (const ClippingArea& area : recipe.areas)
      for (double at : {area.place.o.x, area.place.o.y, area.place.o.z}) add(std::round(at / kRoughly));
    return mark;
  }
  // Directions must agree exactly, as a small turn grows with the distance from the origin.
  // Origins may differ by rounding.
  static bool AreAlike(const Frame& a, const Frame& b) {
    constexpr double kNear = 1e-3;
    auto areSame = [](const Vec& one, const Vec& other) {
      return one.x == other.x && one.y == other.y && one.z == other.z;
    };
    return areSame(a.x, b.x) && areSame(a.y, b.y) && areSame(a.z, b.z) && (a.o - b.o).Length() < kNear;
  }
  static bool AreAlike(const std::vector<ShownPrimitive>& list, const std::vector<ShownPrimitive>& other) {
    return std::equal(list.begin(), list.end(), other.begin(), other.end(),
                      [](const ShownPrimitive& a, const ShownPrimitive& b) {
                        // Representation, group and attributes count, too, because a shared scene
                        // hands them to the callbacks for each of its bodies.
                        return a.primitive == b.primitive && a.rep == b.rep && a.group == b.group &&
                               a.attributes.attributes == b.attributes.attributes &&
                               a.attributes.color == b.attributes.color && AreAlike(a.place, b.place);
                      });
  }
  static bool AreAlike(const std::vector<ClippingArea>& list, const std::vector<ClippingArea>& other) {
    return std::equal(list.begin(), list.end(), other.begin(), other.end(),
                      [](const ClippingArea& a, const ClippingArea& b) {
                        // Within one computation the number also stands for the sizes and the
                        // touched faces, so only the place is left to compare.
                        return a.number == b.number && AreAlike(a.place, b.place);
                      });
  }

  struct Known {
    Recipe recipe;
    int number;
  };
  std::unordered_multimap<std::size_t, Known> byMark_;
};

// Lone points hide nothing.
void LeaveOutRepeated(std::vector<PlacedScene>& bodies) {
  // Kept apart, as a body without hidden lines must not take away those of an equal one behind it.
  std::vector<PlacedPart> parts[2];  // without their hidden lines, and with them
  std::vector<PlacedScene*> bodyOf[2];
  for (PlacedScene& body : bodies) {
    if (!body.scene || !body.scene->markers.empty()) continue;
    parts[body.showsHidden].push_back({body.scene.get(), body.offset});
    bodyOf[body.showsHidden].push_back(&body);
  }
  for (int kind : {0, 1}) {
    const std::vector<int> foremost = FindForemost(parts[kind], 1e-6);  // of a cell
    // A body goes only if the foremost one is nearer by more than 1e-3 cells, so equal bodies at
    // the same depth all stay.
    for (std::size_t i = 0; i < foremost.size(); ++i)
      if (parts[kind][i].place.z < parts[kind][foremost[i]].place.z - 1e-3) bodyOf[kind][i]->scene.reset();
  }
}

}  // namespace

std::vector<PlacedScene> State::PlaceBodies() const {
  constexpr double kFar = 1e300;
  const Box image = {{0, 0, -kFar}, {double(view.width), double(view.height), kFar}};
  const int count = static_cast<int>(bodies.size());
  std::vector<Recipe> recipes;
  std::vector<int> recipeOf(count, -1);
  std::vector<PlacedScene> result(count);
  for (int i = 0; i < count; ++i) result[i].showsHidden = occlusion != 1 && bodies[i].wantsHidden;
  EqualBodies equal;
  for (int i = 0; i < count; ++i) {
    std::optional<std::vector<vek::hlr::ClippingArea>> areas = ListAreas(i);
    const Box box = FindBox(bodies[i].box, view.toCells);
    if (!areas || (!box.IsEmpty() && !box.Meets(image))) continue;
    Recipe recipe{{}, std::move(*areas), image};
    recipe.primitives = ListPrimitives(*bodies[i].rep, view.toCells);
    if (recipe.primitives.empty()) continue;
    // Only a body that the border of the image leaves whole may share its scene: at another place
    // the border would cut it differently.
    const bool isWhole = !box.IsEmpty() && box.low.x >= 0 && box.low.y >= 0 && box.high.x <= view.width &&
                         box.high.y <= view.height;
    recipeOf[i] = static_cast<int>(recipes.size());
    if (isWhole) {
      // The first primitive serves as origin, depth included, so copies that differ by a shift
      // alone give the same recipe.
      result[i].offset = recipe.primitives.front().place.o;
      recipe.image = {{-kFar, -kFar, -kFar}, {kFar, kFar, kFar}};
      recipe.Move(result[i].offset * -1);
      // The number handed in is the index that the recipe gets below if it is new. A known one is
      // not stored again.
      if (const int known = equal.Find(recipe, recipeOf[i]); known >= 0) {
        recipeOf[i] = known;
        continue;
      }
    }
    recipes.push_back(std::move(recipe));
  }

  std::vector<std::shared_ptr<const RasterScene>> scenes(recipes.size());
  // Each call empties its own recipe and fills its own scene, so the calls share nothing that
  // changes.
  ForEach(static_cast<int>(recipes.size()), 1, [&](int i) {
    scenes[i] = BuildRasterScene(std::move(recipes[i].primitives), std::move(recipes[i].areas),
                                 recipes[i].image, {keepsPoints, keepsWireframe});
  });
  for (int i = 0; i < count; ++i)
    if (recipeOf[i] >= 0) result[i].scene = scenes[recipeOf[i]];
  LeaveOutRepeated(result);
  return result;
}

// ---- Report ----

std::vector<float> State::ToSpace(const std::vector<Vec>& points) const {
  std::vector<float> xyz;
  xyz.reserve(3 * points.size());
  for (const Vec& point : points) {
    // Subtracted in double precision, before the digits are cut: near 100000 a float has steps of
    // about 0.008.
    const Vec p = view.toSpace.Place(point) - ToVec(outputOrigin);
    for (double value : {p.x, p.y, p.z}) xyz.push_back(static_cast<float>(value));
  }
  return xyz;
}

void State::Report(const RasterImage::Run& run, int body, const PlacedScene& placed) const {
  const RasterScene::Line& line = placed.scene->lines[run.line];
  const bool comesHidden = occlusion != 1 && (bodies[body].wantsHidden || line.kind == VekHRVCutEdge);
  if (!edgeFunction || (run.visibility != VekHRVVisible && !comesHidden)) return;
  // A copy, since the callback gets a pointer through which it can change the attributes, while
  // the scene may belong to several bodies.
  ShownPrimitive primitive = placed.scene->primitives[line.primitive];
  std::vector<Vec> points = run.points;
  // A square comes as 5 points with the first one repeated, and goes out as 4 with `closed` set.
  // Three points that return to their beginning only run there and back, so they stay open.
  const bool isClosed = points.size() > 3 && Length2(points.front() - points.back()) == 0;
  if (isClosed) points.pop_back();
  std::vector<float> xyz = ToSpace(points);
  const unsigned tag = line.isBetweenAreas ? 0 : primitive.primitive->GetTag();
  edgeFunction(edgeContext, body + 1, primitive.group, static_cast<int>(tag), line.element, primitive.rep,
               primitive.primitive, &primitive.attributes, run.visibility, line.kind, line.area, xyz.data(),
               static_cast<int>(points.size()), isClosed, 0, 0, &primitive.attributes);
}

void State::ReportMarker(int marker, int body, const PlacedScene& placed) const {
  if (!pointFunction) return;
  const auto& [number, point] = placed.scene->markers[marker];
  ShownPrimitive primitive = placed.scene->primitives[number];
  // Markers are counted from the place of their scene, so the offset of the body is added. Report
  // adds none, as runs come in the cells of the image.
  std::vector<float> xyz = ToSpace({point + placed.offset});
  pointFunction(pointContext, body + 1, primitive.group, static_cast<int>(primitive.primitive->GetTag()),
                primitive.rep, primitive.primitive, &primitive.attributes, xyz.data());
}

// ---- The computer ----

VekHRVComputer::VekHRVComputer(int) : state_(std::make_unique<State>()) {}
// Here State is complete, which the unique_ptr needs to delete it.
VekHRVComputer::~VekHRVComputer() = default;

void VekHRVComputer::SetOutputContext(VekHRVEdgeFunction function, int, int, void* context) {
  state_->edgeFunction = function;
  state_->edgeContext = context;
}
void VekHRVComputer::SetOutputContextForPoints(VekHRVPointFunction function, int, void* context) {
  state_->pointFunction = function;
  state_->pointContext = context;
}
void VekHRVComputer::SetOutputOrigin(const VekMathPoint& origin) {
  state_->outputOrigin = origin;
}

int VekHRVComputer::AddBody(VekRep* rep, int hiddenLines) {
  if (!rep) return 0;
  // For other representations the box stays empty: no area or image border can rule the body out
  // early, and it gets a scene of its own.
  auto* shown = dynamic_cast<Vek3DRep*>(rep);
  state_->bodies.push_back({rep, hiddenLines != 0, shown ? shown->GetBox() : VekMathBox()});
  return static_cast<int>(state_->bodies.size());
}
const VekMathBox& VekHRVComputer::GetBox(int body) const {
  return state_->bodies[body - 1].box;
}
void VekHRVComputer::SetSupport(VekSupport* support) {
  state_->support = support;
}
void VekHRVComputer::SetViewParameters(const VekMathPoint& eye, const VekMathPoint& target, int) {
  state_->target = target;
  // Not brought to length 1, because FindView reads the scale from it.
  state_->toEye = eye - target;
}
void VekHRVComputer::SetUpVector(const VekMathVector& up) {
  state_->up = up;
}

int VekHRVComputer::AddPlanarClippingArea(const VekMathAxis& axis, double halfWidth, double halfHeight, int) {
  state_->areas.push_back({axis, halfWidth, halfHeight, ++state_->lastArea, {}});
  return state_->lastArea;
}
void VekHRVComputer::SpareBody(int area, int body) {
  for (State::ClippingArea& each : state_->areas)
    if (each.number == area) each.spared.insert(body);
}
void VekHRVComputer::CutTouchedFaces(int area) {
  for (State::ClippingArea& each : state_->areas) each.cutsTouched |= each.number == area;
}
void VekHRVComputer::RemovePlanarClippingArea() {
  state_->areas.clear();
}

void VekHRVComputer::SetOcclusion(int occlusion) {
  state_->occlusion = occlusion;
}
void VekHRVComputer::SetKeepPoints(int keep) {
  state_->keepsPoints = keep != 0;
}
void VekHRVComputer::SetKeepWireframe(int keep) {
  state_->keepsWireframe = keep != 0;
}

void VekHRVComputer::SetTiledHRVMode(int mode) {
  state_->tiledMode = mode;
}
void VekHRVComputer::SetMaxTileDichotomyLevel(int level) {
  state_->tileLevel = level;
}

void VekHRVComputer::Compute() {
  // Without a support nothing is computed, and the last result goes on answering.
  if (!state_->support) return;
  state_->image.reset();  // before the next one takes as much memory
  try {
    state_->view = state_->FindView();
    state_->placed = state_->PlaceBodies();
    state_->image = std::make_unique<RasterImage>(state_->view.width, state_->view.height, state_->placed,
                                                  !state_->areas.empty());
    const std::vector<RasterImage::Seen> seen = state_->image->FindWhatIsSeen();
    for (int body = 0; body < static_cast<int>(seen.size()); ++body) {
      const PlacedScene& placed = state_->placed[body];
      for (const RasterImage::Run& run : seen[body].runs) state_->Report(run, body, placed);
      for (int marker : seen[body].markers) state_->ReportMarker(marker, body, placed);
    }
  } catch (const std::bad_alloc&) {
    // If memory ran out before the new image stood, there is none, and Look answers nothing.
    VekThrow(new VekMathInNoMoreMemory());
  }
}

VekHRVComputer::Sight State::ToSpace(Vec point, const RasterImage::Sight& sight) const {
  if (sight.body < 0) return {};
  // The projection is parallel, so x and y in cells hold at every depth and only z has to be
  // filled in.
  point.z = sight.depth;
  const Vec seen = view.toSpace.Place(point);
  // The cut is an index into the areas of this body's scene, which lacks those that do not reach
  // it: if area 1 spares the body, index 0 may mean number 2.
  const int cut = sight.cut < 0 ? 0 : placed[sight.body].scene->areas[sight.cut].number;
  return {sight.body + 1, cut, {seen.x, seen.y, seen.z}};
}

VekHRVComputer::Sight VekHRVComputer::Look(const VekMathPoint& at) const {
  if (!state_->image) return {};
  const Vec point = state_->view.toCells.Place(ToVec(at));
  return state_->ToSpace(point, state_->image->Look(point.x, point.y));
}

std::vector<VekHRVComputer::Sight> VekHRVComputer::LookThrough(const VekMathPoint& at) const {
  std::vector<Sight> sights;
  if (!state_->image) return sights;
  const Vec point = state_->view.toCells.Place(ToVec(at));
  for (const RasterImage::Sight& sight : state_->image->LookThrough(point.x, point.y))
    sights.push_back(state_->ToSpace(point, sight));
  return sights;
}

void VekHRVOutput::HRVTraceOutput(void* output, int body, unsigned group, int primitiveNumber,
                                  int elementNumber, Vek3DRep* rep, VekGraphicPrimitive* primitive,
                                  VekGraphicAttributeSet* attributes, int hidden, int kind, int, float* xyz,
                                  int points, int closed, int first, int second,
                                  VekGraphicAttributeSet* others) {
  auto* self = static_cast<VekHRVOutput*>(output);
  if (self && self->function_)
    self->function_(self->context_, body, group, primitiveNumber, elementNumber, rep, primitive, attributes,
                    hidden, kind, xyz, points, closed, first, second, others);
}
