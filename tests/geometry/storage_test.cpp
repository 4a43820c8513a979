// Geometry is saved with its document, and takes part in undo.
#include <filesystem>
#include <locale>
#include <map>

#include "platform/features/services.h"
#include "platform/runtime/documents.h"
#include "tests/geometry/shapes.h"

namespace {

class Storage : public testing::Test, protected Shapes {
 protected:
  // The factory of a document that was written and read.
  VekGeoFactory_var Reopen() {
    std::string path = std::filesystem::temp_directory_path() / "geometry_storage_test.doc";
    {
      VekDocument_var document = new VekDocument("VekPart");
      document->AddContainer(VekContainer_var(factory));
      document->Save(path);
    }
    opened_ = VekDocument::Open(path);
    std::filesystem::remove(path);
    return opened_->GetResultContainer();
  }
  VekDocument_var opened_;
};

std::vector<double> Sample(VekCurve* curve) {
  VekCrvLimits limits;
  curve->GetLimits(limits);
  std::vector<double> values{limits.GetStart(), limits.GetEnd()};
  for (double ratio : {0.0, 0.3, 1.0}) {
    VekMathPoint p = curve->EvalPoint(limits.GetParam(ratio));
    values.insert(values.end(), {p.GetX(), p.GetY(), p.GetZ()});
  }
  return values;
}

}  // namespace

TEST_F(Storage, EverythingComesBackUnderItsTag) {
  VekPlane* view = factory->CreatePlane({10, 20, 30}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  VekMathSetOfPointsND wave(2);
  for (int i = 0; i < 6; ++i) {
    double p[] = {10.0 * i, i % 2 ? 5.0 : 0.0};
    wave.AddPoint(p);
  }
  VekBody* cylinder = Cylinder({0, 0, 0}, 10, 40);
  VekListPtrVekFace faces;
  cylinder->GetCells(2, faces);
  VekFace* side = nullptr;
  for (VekFace* face : faces)
    if (!face->GetPlane()) side = face;
  VekCurve* curves[] = {factory->CreatePLine({1, 2}, {3, 5}, view),
                        factory->CreatePCircle({1, 2}, 7, 1, 8, view),
                        factory->CreatePEllipse({1, 2}, 7, 3, 0.5, 1, 2, view),
                        factory->CreatePSpline(wave, view),
                        factory->CreatePLine({0, 1}, {3, 20}, side->GetSurface()),
                        factory->CreateLine({0, 0, 0}, {1, 2, 3}),
                        factory->CreateCircle(VekMathPlane(), 5)};
  curves[0]->SetLimits(0.5, 2);
  curves[0]->SetState(2);
  VekPointOnSurface* point = factory->CreatePointOnSurface(view, {4, 5});
  factory->Remove(factory->CreateLine({0, 0, 0}, {9, 9, 9}));
  unsigned latest = factory->CreateLine({0, 0, 0}, {1, 1, 1})->GetPersistentTag();

  VekGeoFactory_var read = Reopen();
  ASSERT_TRUE(read);
  for (VekCurve* curve : curves) {
    SCOPED_TRACE(curve->IsA());
    VekCurve_var same = read->FindObject(curve->GetPersistentTag());
    ASSERT_TRUE(same);
    EXPECT_STREQ(same->IsA(), curve->IsA());
    std::vector<double> before = Sample(curve), after = Sample(same);
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1e-9);
  }
  EXPECT_EQ(VekGeometry_var(read->FindObject(curves[0]->GetPersistentTag()))->GetState(), 2);
  VekPCurve_var onView = read->FindObject(curves[0]->GetPersistentTag());
  EXPECT_EQ(onView->GetSurface(), read->FindObject(view->GetPersistentTag()));
  EXPECT_THROW(read->Remove(onView->GetSurface()), VekErrorPtr<VekGeoObInError>);
  double u = 0, v = 0;
  VekPointOnSurface_var(read->FindObject(point->GetPersistentTag()))->GetSurParam(u, v);
  EXPECT_EQ(VekMathPoint2D(u, v), VekMathPoint2D(4, 5));

  // Cells keep their tags and their order, and a curve on one finds it again.
  VekBody_var body = read->FindObject(cylinder->GetPersistentTag());
  VekFace_var sameSide = read->FindObject(side->GetPersistentTag());
  ASSERT_TRUE(body && sameSide && sameSide->BelongsTo(body));
  EXPECT_EQ(VekPCurve_var(read->FindObject(curves[4]->GetPersistentTag()))->GetSurface(),
            sameSide->GetSurface());
  VekListPtrVekCell cells;
  body->GetCells(2, cells);
  for (int i = 1; i <= cells.Size(); ++i)
    EXPECT_EQ(cells[i]->GetPersistentTag(), faces[i]->GetPersistentTag());
  // New tags go on behind the old ones.
  EXPECT_GT(read->CreateLine({0, 0, 0}, {1, 0, 0})->GetPersistentTag(), latest);
}

// Nobody had asked for them when it was saved, and each session asks in another order.
TEST_F(Storage, CellsHaveTheSameTagsInEachSession) {
  const unsigned first = Cylinder({0, 0, 0}, 10, 40)->GetPersistentTag(),
                 second = Cylinder({50, 0, 0}, 10, 40)->GetPersistentTag();
  Reopen();
  const VekDocument_var saved = opened_;
  const std::string path = std::filesystem::temp_directory_path() / "geometry_tags_test.doc";
  saved->Save(path);
  auto readTags = [&](std::initializer_list<unsigned> bodies) {
    opened_ = nullptr;
    const VekDocument_var copy = VekDocument::Open(path);
    std::map<unsigned, unsigned> tags;
    for (unsigned tag : bodies) {
      VekListPtrVekFace faces;
      VekBody_var(VekGeoFactory_var(copy->GetResultContainer())->FindObject(tag))->GetCells(2, faces);
      tags[tag] = faces[1]->GetPersistentTag();
    }
    return tags;
  };
  EXPECT_EQ(readTags({first, second}), readTags({second, first}));
  std::filesystem::remove(path);
}

TEST_F(Storage, LinksNameGeometryByItsTag) {
  VekLine* line = factory->CreateLine({0, 0, 0}, {1, 2, 3});
  VekContainer_var container = factory;
  VekILinkableObject_var linkable = line;
  ASSERT_TRUE(linkable);
  EXPECT_EQ(linkable->GetContainer(), container.Get());
  VekUnicodeString name = container->GetLinkName(line);
  VekGeoFactory_var read = Reopen();
  EXPECT_TRUE(VekLine_var(VekContainer_var(read)->FindLinked(name)));
  EXPECT_EQ(VekILinkableObject_var(read->FindObject(line->GetPersistentTag()))->GetDocument(), opened_.Get());
  EXPECT_FALSE(VekContainer_var(read)->FindLinked("999"));
  EXPECT_EQ(container->ListMembersHere("VekCurve").Size(), 1);
  EXPECT_EQ(container->ListMembersHere("VekBody").Size(), 0);
}

TEST_F(Storage, IsReadInEveryLanguage) {
  struct Commas : std::numpunct<char> {
    std::string do_grouping() const override { return "\1"; }  // 12 is "1,2"
  };
  Box({0, 0, 0}, {10, 10, 10});
  const std::locale outer = std::locale::global(std::locale(std::locale::classic(), new Commas));
  const std::string bytes = VekContainer_var(factory)->Save();
  std::locale::global(outer);
  EXPECT_EQ(bytes, VekContainer_var(factory)->Save());
}

TEST_F(Storage, DamageIsNoticed) {
  Box({0, 0, 0}, {10, 10, 10});
  std::string bytes = VekContainer_var(factory)->Save();
  for (std::size_t i = 0; i < bytes.size(); i += 1 + bytes.size() / 300) {
    std::string damaged = bytes, cut = bytes.substr(0, i);
    damaged[i] ^= 0x15;
    for (const std::string& bad : {damaged, cut}) {
      VekGeoFactory_var read = VekCreateGeoFactory();
      try {
        VekContainer_var(read)->Load(bad);
      } catch (const VekErrorPtr<VekDocumentError>&) {
      }
    }
  }
  EXPECT_THROW(VekContainer_var(VekCreateGeoFactory())->Load(bytes.substr(0, bytes.size() / 2)),
               VekErrorPtr<VekDocumentError>);
}

TEST_F(Storage, UndoBringsBackWhatATransactionChanged) {
  VekPlane* plane = Level(0);
  VekPLine_var kept = factory->CreatePLine({0, 0}, {10, 0}, plane),
               removed = factory->CreatePLine({0, 0}, {0, 10}, plane);
  VekBody_var body = Box({0, 0, 0}, {10, 10, 10});
  VekListPtrVekCell faces;
  body->GetCells(2, faces);
  unsigned removedTag = removed->GetPersistentTag(), faceTag = faces[1]->GetPersistentTag();

  ASSERT_EQ(VekUndoManager::Begin("edit"), S_OK);
  unsigned madeTag = factory->CreatePLine({5, 5}, {6, 6}, plane)->GetPersistentTag();
  VekBody* passing = Box({0, 0, 0}, {1, 1, 1});  // made and gone: nothing is to come back
  unsigned passingTag = passing->GetPersistentTag();
  factory->Remove(passing);
  factory->Remove(removed);
  factory->Remove(body);
  kept->SetLimits(2, 3);
  kept->Transform(VekMathTransformation(VekMathVector(0, 7, 0)));
  ASSERT_EQ(VekUndoManager::Commit(), S_OK);

  for (int round = 0; round < 2; ++round) {
    SCOPED_TRACE(round);
    ASSERT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_FALSE(factory->FindObject(madeTag) || factory->FindObject(passingTag));
    EXPECT_EQ(factory->FindObject(removedTag), removed);
    EXPECT_EQ(factory->FindObject(faceTag), faces[1]);
    EXPECT_FALSE(removed->IsNull() || body->IsNull() || faces[1]->IsNull());
    ExpectNear(kept->GetEnd(), VekMathPoint2D(10, 0));

    ASSERT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_TRUE(factory->FindObject(madeTag));
    EXPECT_FALSE(factory->FindObject(passingTag) || factory->FindObject(removedTag) ||
                 factory->FindObject(faceTag));
    EXPECT_TRUE(removed->IsNull() && body->IsNull());
    ExpectNear(kept->GetEnd(), VekMathPoint2D(3, 7));
  }
  // Curves count on their plane again, in every state.
  ASSERT_EQ(VekUndoManager::Undo(), S_OK);
  factory->Remove(kept);
  EXPECT_THROW(factory->Remove(plane), VekErrorPtr<VekGeoObInError>);
  factory->Remove(removed);
  factory->Remove(plane);

  // A transaction may outlive the document that it changed.
  ASSERT_EQ(VekUndoManager::Begin("last"), S_OK);
  Level(1);
  ASSERT_EQ(VekUndoManager::Commit(), S_OK);
  factory = nullptr;
  VekUndoManager::Undo();
}
