/*
 * Links, draws, measures and ends the nodes of a scene graph, in the plane and in space. Parents
 * and children know each other through two lists that must stay in step, since Destroy and the
 * destructor follow them. Draw decides on visibility and calls DrawShading: a group hands itself
 * back to the render, which draws its children, while a leaf completes the attributes of its
 * primitives and passes them on. Boxes are gathered from the bottom up, each group applying its
 * matrix to those of its children. Vek3DRepHierarchyIterator walks a tree without any render.
 */
#include "platform/visualisation/representations.h"

#include "platform/images/images.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/graphic_material.h"
#include "platform/visualisation/renders.h"

VEK_EXTENSION(VekRep, VekStandalone)
VEK_EXTENSION(Vek2DRep, VekStandalone)
VEK_EXTENSION(Vek2DBagRep, VekStandalone)
VEK_EXTENSION(Vek2DCustomRep, VekStandalone)
VEK_EXTENSION(Vek2DPrimitiveRep, VekStandalone)
VEK_EXTENSION(Vek2DLineRep, VekStandalone)
VEK_EXTENSION(Vek2DPointRep, VekStandalone)
VEK_EXTENSION(Vek2DPolygonRep, VekStandalone)
VEK_EXTENSION(Vek2DArcCircleRep, VekStandalone)
VEK_EXTENSION(Vek2DTextRep, VekStandalone)
VEK_EXTENSION(Vek2DArrowSymbolRep, VekStandalone)
VEK_EXTENSION(Vek2DPerforatedPolygonRep, VekStandalone)
VEK_EXTENSION(Vek2DImagePixelRep, VekStandalone)
VEK_EXTENSION(VekDrwLeaderRep, VekStandalone)
VEK_EXTENSION(Vek3DRep, VekStandalone)
VEK_EXTENSION(Vek3DBagRep, VekStandalone)
VEK_EXTENSION(Vek3DFinalBagRep, VekStandalone)
VEK_EXTENSION(Vek3DLeafRep, VekStandalone)
VEK_EXTENSION(Vek3DCustomRep, VekStandalone)
VEK_EXTENSION(VekSurfacicRep, VekStandalone)
VEK_EXTENSION(Vek3DPointRep, VekStandalone)
VEK_EXTENSION(Vek3DLightSourceRep, VekStandalone)
VEK_EXTENSION(VekVisFilter, VekStandalone)
VEK_EXTENSION(VekVisClippingFilter, VekStandalone)
VEK_EXTENSION(VekVisPolygonalScissorFilter, VekStandalone)
VEK_EXTENSION(Vek3DFilterBagRep, VekStandalone)
VEK_EXTENSION(VekGraphicMaterial, VekStandalone)
VEK_EXTENSION(VekMaterialApplication, VekStandalone)

// ---- Life of a node ----

// The memory of the node that is about to be made on the heap.
static thread_local struct {
  // Written by operator new and read and cleared by the constructor that follows; each thread has
  // its own, so nodes made at the same time do not mix.
  const char* begin = nullptr;
  const char* end = nullptr;
} newNode;

void* VekRep::operator new(std::size_t size) {
  char* memory = static_cast<char*>(::operator new(size));
  newNode = {memory, memory + size};
  return memory;
}

void VekRep::operator delete(void* memory) {
  ::operator delete(memory);
}

VekRep::VekRep() {
  AddRef();  // handles never end a node: the scene graph does
  // Compares addresses that may belong to unrelated objects, for which the plain operator promises
  // no order.
  std::less<const char*> before;
  const char* self = reinterpret_cast<const char*>(this);
  // A range and not an equal address, because the VekRep part may lie further inside the derived
  // object. With a block from 1000 to 1200, a node at 1016 is on the heap and one at 5000 is not.
  // Without a pending block both ends are null and the answer is false.
  onHeap_ = !before(self, newNode.begin) && before(self, newNode.end);
  // Forgotten at once, so that a node which is a member of this one, and is constructed next
  // within the same block, does not count as a heap object to be deleted on its own.
  newNode = {};
}

// Only cuts the links. Children are not destroyed here, as they are in Destroy, so a node that
// ends by going out of scope leaves them alive.
VekRep::~VekRep() {
  LeaveParents();
  DetachAll();
}

// Takes the node out of its parents in any case, but goes on only when nobody holds it. The dying
// flag turns away a second call that arrives while the children are dropped. It is reset because a
// node that is not on the heap lives on, empty, until its owner ends it.
void VekRep::Destroy() {
  if (dying_) return;
  LeaveParents();
  if (holders_ > 0) return;  // its visualisation will destroy it
  dying_ = true;
  DropChildren();
  dying_ = false;
  if (onHeap_) delete this;
}

// Works on a copy of the list, since DetachAll empties the original. Suppose the second child is
// also a child of the first: ending the first would destroy it, and the loop would go on with a
// dead pointer. The hold prevents that until its own turn comes.
void VekRep::DropChildren() {
  const VekListPtrVekRep children = children_;
  for (VekRep* child : children) child->Hold();  // the end of one child must not take another one along
  DetachAll();
  for (VekRep* child : children) {
    child->LetGo();
    if (!child->IsHeld()) child->Destroy();
  }
}

// A node may have several parents but stands only once under each; a repeated call changes
// nothing, and neither does attaching a node to itself.
void VekRep::Attach(VekRep& child) {
  if (&child == this || child.parents_.Locate(this)) return;
  children_.Append(&child);
  child.parents_.Append(this);
}

// The child's list is touched only if the link was there, which keeps both sides in step.
void VekRep::Detach(VekRep& child) {
  if (children_.RemoveValue(&child)) child.parents_.RemoveValue(this);
}

// Removes the far ends first and then clears its own list in one go, so the list does not change
// under the loop.
void VekRep::DetachAll() {
  for (VekRep* child : children_) child->parents_.RemoveValue(this);
  children_.RemoveAll();
}

// Lists count from 1, so this takes the last parent each time: with three parents, numbers 3, 2
// and 1. It ends only because Detach also shortens the list of parents here.
void VekRep::LeaveParents() {
  while (parents_.Size()) parents_[parents_.Size()]->Detach(*this);
}

// Puts the other node in the same position under each parent, so the drawing order stays. The
// children remain with this node. The other node must be a different one and not yet under these
// parents, since nothing here checks that as Attach does.
void VekRep::ReplaceBy(VekRep& other) {
  for (VekRep* parent : parents_) {
    parent->children_[parent->children_.Locate(this)] = &other;
    other.parents_.Append(parent);
  }
  parents_.RemoveAll();
}

// ---- Attributes and drawing ----

void VekRep::SetNewId(const VekModelIdentificator& id) {
  // An identificator without an object clears the link set before.
  object_ = id.GetObject() ? VekBaseUnknown_WR(id.GetObject()) : VekBaseUnknown_WR();
}

void VekRep::SetColor(int index) {
  // Two colours are asked for: marks of debugging pictures, and the cross of a view that is not there.
  if (index == 244)
    attributes_.SetColor(255, 0, 0, attributes_.GetOpacity());
  else
    attributes_.SetColor(0, 0, 0, attributes_.GetOpacity());
}

// A node that is switched off is not drawn in any mode. A hidden one is drawn by a render of mode
// 0, unless it is hidden for good.
void VekRep::Draw(VekRender& render, int mode) {
  if (switchedOff_) return;
  if (IsHidden() &&
      (render.GetMode() != 0 || attributes_.attributes & VekGraphicAttributeSet::kHiddenForGood))
    return;
  // From here on EndRep and PopReference follow even when the render declines the node, so its
  // calls come in pairs.
  render.PushReference();
  if (render.IsRepToBeDrawn(*this, mode)) DrawShading(render, mode);
  render.EndRep(*this);
  render.PopReference();
}

void VekRep::DrawShading(VekRender&, int) {}

// ---- In the plane ----

void Vek2DBagRep::DrawShading(VekRender& render, int) {
  // Back to the render, which handles the matrix and the forced attributes before it draws the
  // children.
  render.DrawChildren(*this);
}

Vek2DBoundingBox Vek2DBagRep::ComputeBox() const {
  Vek2DBoundingBox box;
  for (VekRep* child : GetChildren()) {
    auto* rep = dynamic_cast<Vek2DRep*>(child);
    Vek2DBoundingBox part = rep ? rep->GetBoundingElement() : Vek2DBoundingBox();
    if (part.IsEmpty()) continue;
    float corners[2][2];
    part.GetCorners(corners[0], corners[1]);
    // Bit 0 of i picks the x and bit 1 the y, so i = 2 is the low x with the high y. All four
    // corners are needed because a matrix may turn the box: of a unit square turned by 45 degrees,
    // two opposite corners alone could span a width of 0.
    for (int i = 0; i < 4; ++i) {
      float x = corners[i & 1][0], y = corners[i >> 1][1];
      if (hasMatrix_) matrix_.Apply(x, y);
      box.AddPoint(x, y);
    }
  }
  return box;
}

// Null is ignored. As with the other changes below, OnChange comes after the entries were altered,
// here with the index of the new one.
void Vek2DCustomRep::AddGP(VekGraphicPrimitive* primitive, const VekGraphicAttributeSet& attributes) {
  if (!primitive) return;
  entries_.push_back({primitive, attributes});
  OnChange(Change::kAdded, GetSize() - 1);
}
void Vek2DCustomRep::RemoveAllGP() {
  entries_.clear();
  OnChange(Change::kEmptied, 0);
}

VekGraphicPrimitive* Vek2DCustomRep::GetGP(int index) const {
  return index >= 0 && index < GetSize() ? entries_[index].primitive.Get() : nullptr;
}

// Begins beside the last one: whoever goes through thousands, in either direction, finds each at once.
int Vek2DCustomRep::Find(const VekGraphicPrimitive* primitive) const {
  // With 5 entries and the last find at 3, the order is 2, 3, 4, 0, 1. The clamp also covers an
  // index left over from before entries were removed, and the inner maximum keeps its range valid
  // when there are no entries.
  const int size = GetSize(), first = std::clamp(lastFound_ - 1, 0, std::max(size - 1, 0));
  for (int i = 0; i < size; ++i) {
    const int index = first + i < size ? first + i : first + i - size;
    if (entries_[index].primitive.Get() == primitive) return lastFound_ = index;
  }
  // A failed search leaves the remembered place alone.
  return -1;
}

// An index out of range leaves the caller's attributes untouched; the overload below relies on
// that when Find answers -1.
void Vek2DCustomRep::GetAttribut(int index, VekGraphicAttributeSet& attributes) const {
  if (index >= 0 && index < GetSize()) attributes = entries_[index].attributes;
}

void Vek2DCustomRep::GetAttribut(const VekGraphicPrimitive* primitive,
                                 VekGraphicAttributeSet& attributes) const {
  GetAttribut(Find(primitive), attributes);
}

VekGraphicPrimitive_var Vek2DCustomRep::RemoveGP(VekGraphicPrimitive* primitive) {
  int index = Find(primitive);
  if (index < 0) return nullptr;
  // Taken before the entry goes, so that the primitive can still be handed to the caller.
  VekGraphicPrimitive_var removed = primitive;
  entries_.erase(entries_.begin() + index);
  // The index is where the primitive was; those behind it have already moved down by one.
  OnChange(Change::kRemoved, index);
  return removed;
}

// The new primitive takes the index of the old one and with it the place in the drawing order. If
// the old one is not found or the new one is null, nothing changes and the answer is null.
VekGraphicPrimitive_var Vek2DCustomRep::ModifyGP(VekGraphicPrimitive* old, VekGraphicPrimitive* primitive,
                                                 const VekGraphicAttributeSet& attributes) {
  int index = Find(old);
  if (index < 0 || !primitive) return nullptr;
  VekGraphicPrimitive_var replaced = old;
  entries_[index] = {primitive, attributes};
  OnChange(Change::kReplaced, index);
  return replaced;
}

// What the primitive leaves open, the node gives: its colour until one was given, and a thickness of 0.
static VekGraphicAttributeSet Complete(VekGraphicAttributeSet own, const VekGraphicAttributeSet& node) {
  // The whole colour word is taken, opacity included. Under a node of thickness 2, a primitive
  // with thickness 0 gets 2, and one with 3 keeps 3.
  if (own.attributes >> 24 != 255) own.color = node.color;
  if (own.GetThickness() == 0) own.SetThickness(node.GetThickness());
  return own;
}

void Vek2DCustomRep::DrawShading(VekRender& render, int) {
  DrawPrimitives(render, {.shown = true, .hidden = render.GetMode() == 0});
}

void Vek2DCustomRep::DrawPrimitives(VekRender& render, Drawn drawn) {
  // Comes before the node's attributes and the entries are read, so what it changes there already
  // counts in this pass.
  OkToDraw(render);
  const VekGraphicAttributeSet node = GetGraphicAttributeSet();
  for (int i = 0; i < GetSize(); ++i) {
    const Entry& entry = entries_[i];
    // The render is asked only about entries that pass the test for hiding, and it gets their
    // index in the full list, so the numbers it sees may have gaps.
    if (!(entry.attributes.IsHidden() ? drawn.hidden : drawn.shown) || !render.AcceptPrimitive(i)) continue;
    render.UseAttributes(Complete(entry.attributes, node));
    entry.primitive->Draw(render);
  }
}

// Hidden primitives count as well. No test for null is needed, since AddGP and ModifyGP refuse it.
Vek2DBoundingBox Vek2DCustomRep::ComputeBox() const {
  Vek2DBoundingBox box;
  for (const Entry& entry : entries_) box.Add(entry.primitive->GetBox());
  return box;
}

void Vek2DPrimitiveRep::DrawShading(VekRender& render, int) {
  if (!primitive_ || !render.AcceptPrimitive(0)) return;
  render.UseAttributes(GetGraphicAttributeSet());
  primitive_->Draw(render);
}

Vek2DLineRep* Vek2DLineRep::CreateRep(const float start[2], const float end[2]) {
  const float xy[] = {start[0], start[1], end[0], end[1]};
  return new Vek2DLineRep(new Vek2DLineGP(xy, 2));
}

Vek2DLineRep* Vek2DLineRep::CreateRep(const float* xy, int count, int, int, int) {
  // Two points make a single segment, three or more an open line that is marked as a polyline.
  auto* line = new Vek2DLineGP(xy, count, 1, count > 2 ? Vek2DLineGP::kOpen : Vek2DLineGP::kSegments);
  line->SetPolyline(count > 2);
  return new Vek2DLineRep(line);
}

Vek2DPointRep* Vek2DPointRep::CreateRep(double x, double y, VekSymbolType symbol) {
  const float xy[] = {static_cast<float>(x), static_cast<float>(y)};
  return new Vek2DPointRep(new Vek2DMarkerGP(xy, 1, symbol));
}

Vek2DPolygonRep* Vek2DPolygonRep::CreateRep(const float* xy, int count, int) {
  return new Vek2DPolygonRep(new Vek2DLineGP(xy, count, 1, Vek2DLineGP::kClosed));
}

Vek2DArcCircleRep* Vek2DArcCircleRep::CreateRep(const float center[2], float radius, float start, float end,
                                                int, int) {
  return new Vek2DArcCircleRep(new Vek2DArcCircleGP(center, radius, start, end));
}

// ---- Arrows ----

// Adds the head, and answers how far its back is from the tip along the direction.
static float AddArrowhead(Vek2DCustomRep& rep, const float tip[2], const float direction[2], float length,
                          float angle, int type) {
  float norm = std::hypot(direction[0], direction[1]);
  // Written as negations so that a value that is not a number also ends here, along with zero.
  // Then there is no head, and 0 tells the leader to keep its line whole.
  if (!(norm > 0) || !(length > 0)) return 0;
  float u = direction[0] / norm, v = direction[1] / norm;
  // Half the width of the back. The clamp keeps the tangent away from 0 and from its jump to
  // infinity at 180 degrees. For length 3 and angle 90 the half is 3; with the tip at (10, 0) and
  // direction (1, 0) the corners are (7, 3), (10, 0) and (7, -3).
  float half = length * std::tan(std::clamp(angle, 1.0f, 170.0f) / 2 * static_cast<float>(VekPI) / 180);
  const float xy[] = {tip[0] - length * u - half * v, tip[1] - length * v + half * u, tip[0], tip[1],
                      tip[0] - length * u + half * v, tip[1] - length * v - half * u};
  const VekGraphicAttributeSet inherited;
  const int corners = 3;
  if (type == VekSimpleArrow)
    rep.AddGP(new Vek2DPolylineGP(xy, 3), inherited);
  else if (type == VekClosedArrow || type == VekBlankedArrow)
    rep.AddGP(new Vek2DLineGP(xy, 3, 1, Vek2DLineGP::kClosed), inherited);
  else
    rep.AddGP(new Vek2DAreaGP(xy, &corners, 1), inherited);
  // A simple arrow is two open strokes, so a line that ends in it must reach the tip.
  return type == VekSimpleArrow ? 0 : length;
}

Vek2DArrowSymbolRep* Vek2DArrowSymbolRep::CreateRep(const float position[2], const float direction[2],
                                                    float length, float angle, int type, int) {
  auto* rep = new Vek2DArrowSymbolRep;
  AddArrowhead(*rep, position, direction, length, angle, type);
  return rep;
}

VekDrwLeaderRep* VekDrwLeaderRep::CreateRep(const float* xy, int count, void*, int,
                                            const VekDrwLeaderAndArrowVisuData& data, void*) {
  if (!xy || count < 2) return nullptr;
  auto* rep = new VekDrwLeaderRep;
  std::vector<float> line(xy, xy + 2 * count);
  // The first point is the tip, so the head looks from the second point towards the first.
  const float direction[] = {xy[0] - xy[2], xy[1] - xy[3]};
  float back = AddArrowhead(*rep, xy, direction, data.symbolLength, data.symbolAngle, data.symbolType);
  // The line begins inside the head, so that its blunt end does not widen the tip.
  float length = std::hypot(direction[0], direction[1]);
  // A first leg from (0, 0) to the tip (10, 0) with a head of 3 begins at (7, 0) instead. A leg no
  // longer than the head stays whole, as the start would otherwise pass the second point. Two
  // equal points give no head and so never reach the division.
  if (back > 0 && length > back)
    for (int k = 0; k < 2; ++k) line[k] -= direction[k] / length * back;
  rep->AddGP(new Vek2DPolylineGP(line.data(), count), {});
  return rep;
}

// Changes a copy and sets it once at the end; properties that were not given keep their present
// value. The opacity is applied together with a colour.
void VekDrwLeaderRep::ApplyVisProperties(const VekVisPropertiesValues& values) {
  VekGraphicAttributeSet set = GetGraphicAttributeSet();
  unsigned red = 0, green = 0, blue = 0, opacity = 255, value = 0;
  VekShowAttribut show = VekShown;
  values.GetOpacity(opacity);
  if (SUCCEEDED(values.GetColor(red, green, blue))) set.SetColor(red, green, blue, opacity);
  if (SUCCEEDED(values.GetLineType(value))) set.SetLineType(value);
  if (SUCCEEDED(values.GetWidth(value))) set.SetThickness(value);
  if (SUCCEEDED(values.GetShowAttr(show))) set.SetHidden(show == VekHidden);
  SetGraphicAttributeSet(set);
}

// ---- Pictures and filled areas ----

Vek2DPerforatedPolygonRep::Vek2DPerforatedPolygonRep(VekGraphicPrimitive* area) : Vek2DPrimitiveRep(area) {}
Vek2DPerforatedPolygonRep::~Vek2DPerforatedPolygonRep() = default;

Vek2DPerforatedPolygonRep* Vek2DPerforatedPolygonRep::CreateRep(const float* xy, const int* pointsOfLoop,
                                                                int loops, int) {
  return new Vek2DPerforatedPolygonRep(new Vek2DAreaGP(xy, pointsOfLoop, loops));
}

void Vek2DPerforatedPolygonRep::SetGraphicMaterial(VekPixelImage* image) {
  image_ = image;
}

// The cast needs the primitive to be an area, which CreateRep provides; whoever uses the
// constructor and sets an image must do the same.
void Vek2DPerforatedPolygonRep::DrawShading(VekRender& render, int mode) {
  if (!image_) return Vek2DPrimitiveRep::DrawShading(render, mode);
  render.UseAttributes(GetGraphicAttributeSet());
  render.DrawImageArea(static_cast<Vek2DAreaGP&>(*GetGP()), *image_);
}

Vek2DImagePixelRep::Vek2DImagePixelRep(VekPixelImage* image, const float position[2])
    : image_(image), position_{position[0], position[1]} {}
Vek2DImagePixelRep::~Vek2DImagePixelRep() = default;

Vek2DImagePixelRep* Vek2DImagePixelRep::CreateRep(VekPixelImage* image, const float position[2], int, int,
                                                  int, int) {
  return new Vek2DImagePixelRep(image, position);
}

void Vek2DImagePixelRep::DrawShading(VekRender& render, int) {
  if (image_) render.DrawImage(*this);
}

// One unit for each pixel: an image of 640 by 480 at (10, 20) reaches to (650, 500). Other sizes
// come from the matrix of a group, as in VekShowImage.
Vek2DBoundingBox Vek2DImagePixelRep::ComputeBox() const {
  if (!image_) return {};
  const float end[] = {position_[0] + static_cast<float>(image_->GetWidth()),
                       position_[1] + static_cast<float>(image_->GetHeight())};
  return {position_, end};
}

// The image sits at the origin of a new group, whose matrix scales and moves it: 200 by 100 pixels
// shown as 50 by 50 get the factors 0.25 and 0.5. The image must exist and have a size above 0
// both ways, since it is divided by.
Vek2DBagRep* VekShowImage(VekPixelImage* image, double x, double y, double width, double height) {
  const float corner[] = {0, 0}, origin[] = {static_cast<float>(x), static_cast<float>(y)};
  Vek2DBagRep* rep = Vek2DBagRep::CreateRep();
  rep->AddChild(Vek2DImagePixelRep::CreateRep(image, corner));
  rep->SetMatrix(Vek3x3Matrix(static_cast<float>(width / image->GetWidth()),
                              static_cast<float>(height / image->GetHeight()), origin));
  return rep;
}

// ---- In space ----

Vek3DBoundingSphere Vek3DRep::GetBoundingElement() const {
  VekMathBox box = GetBox();
  if (box.IsEmpty()) return {};
  return {box.GetCenter(), static_cast<float>(box.GetDiagonal() / 2)};
}

Vek3DBagRep::Vek3DBagRep() = default;
Vek3DBagRep::~Vek3DBagRep() = default;

void Vek3DBagRep::AddMaterialApplication(VekMaterialApplication* application) {
  application_ = application;
}
void Vek3DBagRep::SetGraphicMaterial(VekGraphicMaterial* material) {
  material_ = material;
}

// Groups below have applied their matrices already, so only this one's is left to do. Turning the
// corners of a box can give more room than turning the vertices, as Vek3DBoundingBoxRender does,
// so this box may be larger than the one measured there.
VekMathBox Vek3DBagRep::GetBox() const {
  VekMathBox box;
  for (VekRep* child : GetChildren()) {
    auto* rep = dynamic_cast<Vek3DRep*>(child);
    VekMathBox part = rep ? rep->GetBox() : VekMathBox();
    if (part.IsEmpty()) continue;
    for (int i = 0; i < 8; ++i) box.AddPoint(hasMatrix_ ? matrix_ * part.GetCorner(i) : part.GetCorner(i));
  }
  return box;
}

// A null primitive still takes an index, and DrawShading passes over it. The vertices are read
// here once, so the box does not follow a primitive that changes later.
void Vek3DLeafRep::AddGP(Vek3DBoundingGP* primitive, const VekGraphicAttributeSet& attributes) {
  entries_.push_back({primitive, attributes});
  const float* xyz = nullptr;
  int count = 0;
  if (primitive) primitive->GetVertices(xyz, count);
  for (int i = 0; i < count; ++i) box_.AddPoint(VekMathPoint(xyz[3 * i], xyz[3 * i + 1], xyz[3 * i + 2]));
}

void Vek3DBagRep::DrawShading(VekRender& render, int) {
  render.DrawChildren(*this);
}

void Vek3DLeafRep::DrawShading(VekRender& render, int) {
  const VekGraphicAttributeSet node = GetGraphicAttributeSet();
  for (int i = 0; i < GetSize(); ++i) {
    const Entry& entry = entries_[i];
    // AcceptPrimitive stands last, so the render is asked only about primitives that would
    // otherwise be drawn.
    if (!entry.primitive || (entry.attributes.IsHidden() && render.GetMode() != 0) ||
        !render.AcceptPrimitive(i))
      continue;
    render.UseAttributes(Complete(entry.attributes, node));
    entry.primitive->Draw(render);
  }
}

Vek3DPointRep* Vek3DPointRep::CreateRep(const VekMathPointf& point, VekSymbolType symbol) {
  auto* rep = new Vek3DPointRep;
  const float xyz[] = {point.x, point.y, point.z};
  rep->AddGP(new Vek3DMarkerGP(xyz, 1, symbol), {});
  return rep;
}

Vek3DLightSourceRep* Vek3DLightSourceRep::CreateRep(int, int, const VekMathPointf&,
                                                    const VekMathDirection& direction, float) {
  auto* rep = new Vek3DLightSourceRep;
  // Of the arguments only the direction is kept.
  rep->direction_ = direction;
  return rep;
}

// ---- Filters ----

VekVisClippingFilter* VekVisClippingFilter::Create(int planes, const float* points, const float* normals,
                                                   const int*, const int*, int) {
  auto* filter = new VekVisClippingFilter;
  // Three floats for each plane, so two planes copy 6 points' coordinates and 6 of the normals; a
  // negative count copies nothing.
  filter->points_.assign(points, points + 3 * std::max(planes, 0));
  filter->normals_.assign(normals, normals + 3 * std::max(planes, 0));
  return filter;
}

VekVisPolygonalScissorFilter* VekVisPolygonalScissorFilter::Create(int count, const float* xy,
                                                                   const float origin[3],
                                                                   const float first[3],
                                                                   const float second[3],
                                                                   const VekGraphicAttributeSet&) {
  auto* filter = new VekVisPolygonalScissorFilter;
  filter->xy_.assign(xy, xy + 2 * std::max(count, 0));
  // The nine floats of the frame are the origin at 0 to 2, the first vector at 3 to 5 and the
  // second at 6 to 8.
  std::copy_n(origin, 3, filter->frame_);
  std::copy_n(first, 3, filter->frame_ + 3);
  std::copy_n(second, 3, filter->frame_ + 6);
  return filter;
}

// ---- Walk ----

Vek3DRepHierarchyIterator::Vek3DRepHierarchyIterator(VekRep* start) {
  if (start) pending_.push_back({start, {}, false});
}

// Answers each parent before its children and null at the end. The stack of pending nodes replaces
// recursion, and a node with two parents in the tree is met once under each.
VekRep* Vek3DRepHierarchyIterator::Next() {
  if (pending_.empty()) return nullptr;
  current_ = pending_.back();
  pending_.pop_back();
  auto* bag = dynamic_cast<Vek3DBagRep*>(current_.rep);
  if (const Vek4x4Matrix* matrix = bag ? bag->GetMatrix() : nullptr) {
    // The same order of factors as in the renders' PushMatrix, so both place a node alike. For a
    // group, the current matrix thus already includes its own.
    current_.matrix = *matrix * current_.matrix;
    current_.placed = true;
  }
  const VekListPtrVekRep& children = current_.rep->GetChildren();
  // Pushed from last to first, because the stack gives back the latest: children a, b, c go in as
  // c, b, a and come out as a, b, c.
  for (int i = children.Size(); i >= 1; --i)
    pending_.push_back({children[i], current_.matrix, current_.placed});
  return current_.rep;
}
