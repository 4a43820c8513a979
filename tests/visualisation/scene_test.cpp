#include <gtest/gtest.h>

#include <set>

#include "platform/visualisation/objects.h"
#include "platform/visualisation/renders.h"

VEK_MODULE()

// ---- Life of nodes ----

static std::set<std::string> alive;

class Counted : public Vek2DBagRep {
 public:
  explicit Counted(const char* name) : name_(name) { alive.insert(name); }
  ~Counted() override { alive.erase(name_); }

 private:
  std::string name_;
};

TEST(Scene, NodesLiveWhileSomebodyHoldsThem) {
  auto *a = new Counted("a"), *b = new Counted("b"), *shared = new Counted("shared"),
       *leaf = new Counted("leaf");
  a->AddChild(b);
  a->AddChild(shared);
  b->AddChild(shared);
  b->AddChild(shared);  // a child lies in a group once
  shared->AddChild(leaf);
  auto* other = new Counted("other");
  other->AddChild(leaf);
  EXPECT_EQ(shared->GetParents().Size(), 2);

  b->RemoveChild(shared);
  b->AddChild(shared);
  a->Destroy();
  EXPECT_EQ(alive, (std::set<std::string>{"leaf", "other"}));
  EXPECT_EQ(leaf->GetParents().Size(), 1);
  other->Destroy();
  EXPECT_TRUE(alive.empty());
}

TEST(Scene, GroupsOnTheStackLeaveTheirChildrenAlone) {
  auto* child = new Counted("child");
  {
    Vek2DBagRep bag;
    bag.AddChild(child);
    bag.Empty();
    bag.Destroy();
    bag.AddChild(child);
  }
  EXPECT_EQ(alive.size(), 1u);
  EXPECT_FALSE(child->IsHeld());
  child->Destroy();
  EXPECT_TRUE(alive.empty());
}

// ---- Visualisation of an object ----

static int width = 0;

class PartShape : public VekExtIVisu {
  VEK_COMPONENT(PartShape, VekExtIVisu)
 public:
  VekRep* BuildRep() override {
    const float end[] = {static_cast<float>(width), 0}, start[] = {0, 0};
    return width ? Vek2DLineRep::CreateRep(start, end) : nullptr;
  }
};
VEK_EXTENSION(PartShape, VekDataExtension, "TestPart")
VEK_ANSWERS(PartShape, VekI2DGeoVisu)

class PartProperties : public VekExtIVisProperties {
  VEK_COMPONENT(PartProperties, VekExtIVisProperties)
};
VEK_EXTENSION(PartProperties, VekDataExtension, "TestPart")
VEK_ANSWERS(PartProperties, VekIVisProperties)

class PartEvents : public VekExtIModelEvents {
  VEK_COMPONENT(PartEvents, VekExtIModelEvents)
};
VEK_EXTENSION(PartEvents, VekDataExtension, "TestPart")
VEK_ANSWERS(PartEvents, VekIModelEvents)

static float WidthOf(Vek2DRep& rep) {
  float low[2] = {}, high[2] = {};
  if (!rep.GetBoundingElement().IsEmpty()) rep.GetBoundingElement().GetCorners(low, high);
  return high[0] - low[0];
}

TEST(Scene, RepresentationsFollowTheirObject) {
  width = 10;
  VekBaseUnknown_var part = new VekObject("TestPart");
  Vek2DBagRep* sheet = Vek2DBagRep::CreateRep();
  EXPECT_EQ(VekDftVisuToolbox::RetrieveAndAddRep(sheet, part, 0), S_OK);
  EXPECT_EQ(WidthOf(*sheet), 10);
  VekI2DGeoVisu_var shape = part;
  EXPECT_TRUE(shape->GetRep()->GetModelObject() == part);

  for (int changed : {25, 0, 5}) {  // shows nothing in between, and comes back to its place
    width = changed;
    VekDibVisuEventsToolbox::DispatchModify(part);
    EXPECT_EQ(WidthOf(*sheet), changed);
    EXPECT_EQ(sheet->GetChildren().Size(), 1);
  }

  VekDftVisPropertiesToolbox::SetShowMode(part, 1);
  EXPECT_TRUE(shape->GetRep()->IsHidden());
  VekDftVisPropertiesToolbox::SetShowMode(part, 0);
  EXPECT_FALSE(shape->GetRep()->IsHidden());

  VekDelete notification(part);
  VekIModelEvents_var(part)->Dispatch(notification);
  EXPECT_EQ(sheet->GetChildren().Size(), 0);
  sheet->Destroy();
}

TEST(Scene, UnreferencedRepresentationBelongsToItsTaker) {
  width = 10;
  VekBaseUnknown_var part = new VekObject("TestPart");
  VekI2DGeoVisu_var shape = part;
  VekRep* taken = shape->GetRep();
  shape->UnreferenceRep();
  EXPECT_EQ(shape->GiveRep(), nullptr);
  VekRep* next = shape->GetRep();
  EXPECT_NE(next, taken);
  taken->Destroy();
  next->Destroy();  // only leaves its groups: the object shows it still
  EXPECT_EQ(shape->GiveRep(), next);
}

// ---- Measurement ----

TEST(Scene, BoxesHoldWhatIsPlacedInThem) {
  const float line[] = {0, 0, 0, 10, 0, 0}, marker[] = {0, 50, 0};
  Vek3DCustomRep* leaf = Vek3DCustomRep::CreateRep();
  leaf->AddGP(new Vek3DLineGP(line, 2), {});
  leaf->AddGP(new Vek3DMarkerGP(marker, 1, 1), {});
  leaf->AddGP(nullptr, {});
  Vek3DBagRep *inner = Vek3DBagRep::CreateRep(), *outer = Vek3DBagRep::CreateRep();
  inner->AddChild(*leaf);
  outer->AddChild(*inner);
  inner->SetMatrix(
      {{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, VekMathPoint(5, 0, 0)});  // a quarter turn, then 5 along x
  outer->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, VekMathPoint(0, 0, 7)});

  VekSupport_var support = new VekSupport(100, 100);
  Vek3DBoundingBoxRender render(support, Vek4x4Matrix());
  float low[3], high[3];
  EXPECT_TRUE(FAILED(render.GetBox(low, high)));
  render.DisableMarkerElements();
  outer->Draw(render, 1);
  ASSERT_EQ(render.GetBox(low, high), S_OK);
  EXPECT_EQ((std::vector<float>{low[0], low[1], low[2]}), (std::vector<float>{5, 0, 7}));
  EXPECT_EQ((std::vector<float>{high[0], high[1], high[2]}), (std::vector<float>{5, 10, 7}));
  EXPECT_NEAR(outer->GetBoundingElement().GetRadius(), std::hypot(50, 10) / 2, 1e-4);

  Vek3DRepHierarchyIterator walk(outer);
  EXPECT_EQ(walk.Next(), outer);
  EXPECT_EQ(walk.Next(), inner);
  EXPECT_EQ((*walk.GetMatrix() * VekMathPoint(10, 0, 0)).GetY(), 10);
  EXPECT_EQ((*walk.GetMatrix() * VekMathPoint(10, 0, 0)).GetZ(), 7);
  EXPECT_EQ(walk.Next(), leaf);
  EXPECT_EQ(walk.Next(), nullptr);
  outer->Destroy();
}

// ---- Hatching ----

TEST(Scene, HatchingFillsAreasAndLeavesHoles) {
  const float xy[] = {0, 0, 10, 0, 10, 10, 0, 10, 4, 4, 6, 4, 6, 6, 4, 6};
  const int loops[] = {4, 4};
  Vek2DAreaGP area(xy, loops, 2);
  VekHandle<Vek2DLineGP> lines = area.CreateHatching(0, 1, 0.5);
  ASSERT_TRUE(lines);
  const float* p = nullptr;
  int count = 0;
  double length = 0;
  lines->GetPoints(p, count);
  for (int i = 0; i < count; i += 2)
    length += std::hypot(p[2 * i + 2] - p[2 * i], p[2 * i + 3] - p[2 * i + 1]);
  EXPECT_EQ(count, 2 * (8 + 2 * 2));
  EXPECT_NEAR(length, 100 - 4, 1e-4);  // at a pitch of 1, as long as the area is large
  for (double pitch : {0.0, -1.0, 1e-9, 1e9}) EXPECT_EQ(area.CreateHatching(0, pitch, 0.5), nullptr) << pitch;
}

// ---- Storage ----

static Vek2DBagRep* MakeTree() {
  const float xy[] = {0, 0, 1, 0, 1, 1, 0, 1};
  const int loop = 4;
  Vek2DCustomRep* custom = Vek2DCustomRep::CreateRep();
  VekGraphicAttributeSet set;
  set.SetLineType(2);
  set.SetColor(1, 2, 3, 4);
  auto* closed = new Vek2DLineGP(xy, 4, 1, Vek2DLineGP::kClosed);
  closed->SetTag(77);
  custom->AddGP(closed, set);
  custom->AddGP(new Vek2DCurveGP(xy, 1), {});
  custom->AddGP(new Vek2DMarkerGP(xy, 2, 3), {});
  custom->AddGP(new Vek2DArcCircleGP(xy, 2, 0.5f, 1), {});
  custom->AddGP(new Vek2DArcEllipseGP(xy, 2, 1, 0.5f, 1, 0.1f), {});
  custom->AddGP(new Vek2DAreaGP(xy, &loop, 1), {});
  custom->AddGP(new Vek2DTextGP(xy, "ø", 3.5f), {});
  Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
  bag->SetMatrix(Vek3x3Matrix(xy + 2));
  bag->SetInheritanceMode(0x1004);
  bag->AddChild(custom);
  bag->AddChild(Vek2DLineRep::CreateRep(xy, 2));

  VekFaceMesh mesh;
  mesh.vertices = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0};
  mesh.normals = {0, 0, 1};
  mesh.strips = {0, 3, 6, 9};
  mesh.stripSizes = {4};
  VekSurfacicRep* body = VekSurfacicRep::CreateRep();
  body->AddGP(new Vek3DFaceGP(mesh), {});
  body->AddGP(nullptr, {});
  bag->AddChild(body);
  return bag;
}

static std::string WriteTree(VekRep* rep) {
  char* buffer = nullptr;
  int length = 0;
  EXPECT_EQ(VekWriteSceneGraph(rep, 32, buffer, length), S_OK);
  std::string bytes(buffer, length);
  std::free(buffer);
  return bytes;
}

TEST(Scene, StorageKeepsTheTree) {
  VekRep* tree = MakeTree();
  std::string bytes = WriteTree(tree);
  tree->Destroy();
  VekRep* copy = VekReadSceneGraph(bytes.data(), static_cast<int>(bytes.size()));
  ASSERT_TRUE(copy);
  EXPECT_EQ(WriteTree(copy), bytes);

  auto* custom = dynamic_cast<Vek2DCustomRep*>(copy->GetChildren()[1]);
  ASSERT_TRUE(custom);
  VekGraphicAttributeSet set;
  custom->GetAttribut(0, set);
  EXPECT_EQ(set.color, 0x01020304u);
  EXPECT_EQ(set.GetLineType(), 2u);
  EXPECT_EQ(custom->GetGP(0)->GetTag(), 77u);
  EXPECT_TRUE(copy->GetChildren()[3]->IsAKindOf("VekSurfacicRep"));
  auto* face = dynamic_cast<Vek3DFaceGP*>(dynamic_cast<VekSurfacicRep*>(copy->GetChildren()[3])->GetGP(0));
  EXPECT_EQ(face->ListTriangles(), (std::vector<int>{0, 3, 6, 3, 9, 6}));
  copy->Destroy();
}

TEST(Scene, DamagedBytesAreRefusedOrHarmless) {
  VekRep* tree = MakeTree();
  const std::string bytes = WriteTree(tree);
  tree->Destroy();
  for (std::size_t length = 0; length < bytes.size(); ++length)
    EXPECT_EQ(VekReadSceneGraph(std::string(bytes, 0, length).data(), static_cast<int>(length)), nullptr)
        << length;
  for (std::size_t at = 0; at < bytes.size(); ++at)
    for (char flip : {'\x01', '\x80', '\xFF'}) {
      std::string damaged = bytes;
      damaged[at] = static_cast<char>(damaged[at] ^ flip);
      if (VekRep* rep = VekReadSceneGraph(damaged.data(), static_cast<int>(damaged.size()))) {
        Vek3DBoundingBoxRender render(nullptr, Vek4x4Matrix());
        rep->Draw(render, 1);
        rep->Destroy();
      }
    }
}
