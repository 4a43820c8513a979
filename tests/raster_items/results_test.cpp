/*
 * Checks how a stabilizer keeps its primitives: what it was created from, how it measures, stores,
 * copies, undoes and draws them, and how items and clicks stay tied to them. Edits change the live
 * representation, and StoreRep then writes it to the first object that the stabilizer owns. There
 * the attribute GenRep holds the whole and Changes holds what was edited since. GetGenRep builds a
 * fresh representation from both, which the caller must destroy, so tests compare it with the live
 * one to see whether the store is complete.
 */
#include <gtest/gtest.h>

#include "interfaces/view_feature.h"
#include "platform/dialogs/application.h"
#include "platform/drafting/coordinate_services.h"
#include "platform/drafting/elements.h"
#include "platform/features/services.h"
#include "platform/visualisation/objects.h"
#include "tests/raster_items/raster_result.h"

namespace {

TEST(RasterResult, KeepsWhatItComesFrom) {
  const RasterResult result;
  VekMathTransformation placement;
  int tag = 0, cut = 0;
  EXPECT_EQ(result.stabilizer->GetTransformation(&placement), S_OK);
  EXPECT_EQ(placement.GetVector(), VekMathVector(1, 2, 3));
  // The fixture gave one placement, so there is no second one to return.
  EXPECT_EQ(result.stabilizer->GetSecondTransformation(&placement), E_FAIL);
  EXPECT_EQ(result.stabilizer->GetBodyTag(&tag), S_OK);
  EXPECT_EQ(tag, 7);
  VekBaseUnknown_var data;
  // Fails until section data has been set; the same call then gives back both the object and the
  // number.
  EXPECT_EQ(result.stabilizer->GetSectionData(data.Receive(), &cut), E_FAIL);
  EXPECT_EQ(result.stabilizer->SetSectionData(result.feature, 1), S_OK);
  EXPECT_EQ(result.stabilizer->GetSectionData(data.Receive(), &cut), S_OK);
  EXPECT_TRUE(data == result.feature);
  EXPECT_EQ(cut, 1);
}

TEST(RasterResult, MeasuresItsLines) {
  const RasterResult result;
  Vek2DBoundingBox box;
  // An empty result has no box, and the call says so instead of giving an empty one.
  EXPECT_EQ(result.stabilizer->ComputeBox(&box), E_FAIL);
  result.Add({-1, 0, 2, 5}, Vek2DLineGP::kSegments);
  const float origin[] = {0, 0};
  // The arc runs from 0 to 1.5 only, yet the box reaches x = -3 and y = -1: the whole ellipse with
  // radii 3 and 1 counts, not just the part that is drawn. The line adds the upper limit of y = 5.
  result.stabilizer->AddPrimitive(new Vek2DArcEllipseGP(origin, 3, 1, 0, 1.5f, 0), {});
  result.stabilizer->AddPrimitive(new Vek2DArcCircleGP(origin, 1, 1e20f, 1e20f), {});  // as in damaged files
  EXPECT_EQ(result.stabilizer->ComputeBox(&box), S_OK);
  float low[2], high[2];
  box.GetCorners(low, high);
  EXPECT_FLOAT_EQ(low[0], -3);
  EXPECT_FLOAT_EQ(low[1], -1);
  EXPECT_FLOAT_EQ(high[0], 3);
  EXPECT_FLOAT_EQ(high[1], 5);
}

TEST(RasterResult, ComesBackFromTheDrawing) {
  const RasterResult result;
  result.Add({0, 0, 4, 0, 4, 4}, Vek2DLineGP::kOpen, 5);
  // This line and the next have coordinates that no drawing can place, one not a number and one
  // far too large. The live result takes them, but they must be gone after the store.
  result.Add({0, 0, std::nanf(""), 0}, Vek2DLineGP::kSegments);
  result.Add({0, 0, 1e30f, 0}, Vek2DLineGP::kSegments);
  result.stabilizer->SetStoreLock(1);
  // While the lock is set, StoreRep refuses and the caller learns it from the result.
  EXPECT_EQ(result.stabilizer->StoreRep(), E_INVALIDARG);
  result.stabilizer->SetStoreLock(0);
  EXPECT_EQ(result.stabilizer->StoreRep(), S_OK);

  // What another result reads is the same, less the lines that have no place.
  VekIDftGenRep_var kept = VekIEarlySpec_var(result.stabilizer)->GetOwnedObject(1);
  VekRep* read = nullptr;
  ASSERT_EQ(kept->GetGenRep(&read), S_OK);
  // GetGenRep was called just to show that the store can be read; what it made still has to be
  // destroyed.
  read->Destroy();
  const VekOctets bytes = VekISpecObject_var(kept)->GetAttribute("GenRep")->GetOctets();
  const RasterResult other;
  VekIDftGenRep_var otherKept = VekIEarlySpec_var(other.stabilizer)->GetOwnedObject(1);
  const auto length = static_cast<unsigned>(bytes.size());
  // Setting the stream doesn't judge the bytes. They are read later, when the representation is
  // asked for.
  EXPECT_EQ(otherKept->SetGenRepStream(bytes.data(), length), S_OK);
  EXPECT_EQ(other.stabilizer->GetRep(), nullptr);  // as in a view of an older format
  // From here on the same bytes are read, as the feature now says which form they have.
  VekIHlrViewLists_var(other.feature)->SetVersionStreamHpt(1);
  // Damaged bytes are refused.
  for (unsigned cut : {0u, 3u, length / 2, length - 1}) {
    // The lengths are none, 3 bytes, half and one byte short of the whole: a stream counts only if
    // it is complete.
    otherKept->SetGenRepStream(bytes.data(), cut);
    EXPECT_EQ(other.stabilizer->GetRep(), nullptr);
  }
  // Others may still mean something: then that has a place.
  for (unsigned i = 0; i < length; ++i)
    for (unsigned char mask : {1, 0x80, 0xFF}) {
      // Each byte in turn gets its lowest bit, its highest bit or all of its bits flipped, always
      // starting from the intact bytes.
      VekOctets damaged = bytes;
      damaged[i] ^= mask;
      otherKept->SetGenRepStream(damaged.data(), length);
      Vek2DBoundingBox box;
      // The answer is left open, since both a refusal and a box are fine here. What must hold is
      // that the box is finite and that each item listed is a curve.
      other.stabilizer->ComputeBox(&box);
      EXPECT_FALSE(box.IsInfinite());
      for (const VekIDrawItem_var& item : other.stabilizer->GetDrawItems()) EXPECT_TRUE(IDMCurve2D_var(item));
    }
  otherKept->SetGenRepStream(bytes.data(), length);
  // Of the three lines, the one with tag 5 is left, together with its colour.
  ASSERT_EQ(other.Count(), 1);
  VekGraphicAttributeSet attributes;
  other.stabilizer->GetPrimitiveAttributes(0, &attributes);
  unsigned red = 0, green = 0, blue = 0;
  attributes.GetColor(red, green, blue);
  EXPECT_EQ(green, 20u);
  EXPECT_EQ(other.stabilizer->GetPrimitive(0)->GetTag(), 5u);
}

TEST(RasterResult, IsCopiedWithLinesOfItsOwn) {
  const RasterResult source, target;
  source.Add({0, 0, 4, 0, 4, 4}, Vek2DLineGP::kOpen, 5);
  target.Add({0, 0, 1, 1}, Vek2DLineGP::kSegments);
  // Stores the target's own line first, so that the copy has something older to replace.
  target.stabilizer->StoreRep();
  EXPECT_EQ(target.stabilizer->CopyRep(source.stabilizer), S_OK);
  const VekIDrawItem_var original = source.stabilizer->GetDrawItems()[1];
  // The copied line has the same tag but is another item, so work on the source can't reach the
  // target through it.
  EXPECT_FALSE(target.stabilizer->GetDrawItemsOfTag(5)[1] == original);
  original->SetColor(VekLookOfItem, 255, 0, 0);
  target.stabilizer->StoreRep();
  VekRep* read = nullptr;
  ASSERT_EQ(VekIDftGenRep_var(VekIEarlySpec_var(target.stabilizer)->GetOwnedObject(1))->GetGenRep(&read),
            S_OK);
  auto& stored = dynamic_cast<Vek2DCustomRep&>(*read);
  // One line with tag 5: the copy replaced the target's line rather than joining it, and StoreRep
  // wrote the new state.
  EXPECT_EQ(stored.GetSize(), 1);
  EXPECT_EQ(stored.GetGP(0)->GetTag(), 5u);
  read->Destroy();
  // Copying an empty result empties the target. The temporary source lives until the end of this
  // statement, long enough for the call.
  EXPECT_EQ(target.stabilizer->CopyRep(RasterResult().stabilizer), S_OK);
  EXPECT_EQ(target.stabilizer->GetRep(), nullptr);
}

// Each change is kept, undone and redone alone, and none of them stores all other lines.
TEST(RasterResult, StoresWhatChanged) {
  const RasterResult result;
  // Each line has its own tag, by which it can still be found when deletions move the indices.
  for (unsigned tag = 1; tag <= 20; ++tag) result.Add({0, 0, 50, float(tag)}, Vek2DLineGP::kSegments, tag);
  result.stabilizer->StoreRep();
  const VekISpecObject_var kept = VekIEarlySpec_var(result.stabilizer)->GetOwnedObject(1);
  const VekISpecAttribute_var whole = kept->GetAttribute("GenRep");
  // The stamp changes when the attribute is written. As long as it stays the same, the whole was
  // not stored again.
  const int stamp = whole->GetStamp();
  // Puts a representation into words so that two states compare as text, for example "1, 3 red
  // zigzag, 4, ". The colour 0xFF0000FF is full red, with red in the highest byte, and more than
  // one segment means kinks.
  auto describe = [](Vek2DCustomRep& rep) {
    std::string lines;
    for (int i = 0; i < rep.GetSize(); ++i) {
      VekGraphicAttributeSet look;
      rep.GetAttribut(i, look);
      lines += std::to_string(rep.GetGP(i)->GetTag()) + (look.color == 0xFF0000FF ? " red" : "") +
               (ReadPolyline(rep.GetGP(i)).CountSegments() > 1 ? " zigzag, " : ", ");
    }
    return lines;
  };
  // Reads the stored state, not the live one; both must describe the same lines.
  auto reopened = [&] {
    VekRep* read = nullptr;
    EXPECT_EQ(VekIDftGenRep_var(kept)->GetGenRep(&read), S_OK);
    const std::string lines = describe(dynamic_cast<Vek2DCustomRep&>(*read));
    read->Destroy();
    return lines;
  };
  // Looks the item up anew on each call, since the changes in between delete lines.
  auto itemOf = [&](int tag) { return result.stabilizer->GetDrawItemsOfTag(tag)[1]; };
  const std::function<void()> changes[] = {
      [&] { itemOf(3)->SetColor(VekLookOfItem, 255, 0, 0); },
      [&] { VekIDftDelegatedDelete_var(itemOf(2))->Delete(); },
      [&] { itemOf(3)->SetLineType(VekLookOfItem, 0); },
      [&] { VekIDftDelegatedDelete_var(itemOf(20))->Delete(); },
  };
  // states[0] is the start and states[n] the state after n changes, which is what undo and redo
  // are compared with.
  std::vector<std::string> states{describe(*result.stabilizer->GetRep())};
  for (const auto& change : changes) {
    // The edit and its store form one step, so a single undo takes back both.
    VekUndoManager::Begin("Change");
    change();
    result.stabilizer->StoreRep();
    VekUndoManager::Commit();
    states.push_back(describe(*result.stabilizer->GetRep()));
    EXPECT_EQ(reopened(), states.back());
  }
  // Four edits were stored and read back, yet the whole was never rewritten.
  EXPECT_EQ(whole->GetStamp(), stamp);
  EXPECT_EQ(states.back().substr(0, 21), "1, 3 red zigzag, 4, 5");
  // Four steps back, from states[3] down to the untouched states[0].
  for (int i = 3; i >= 0; --i) {
    EXPECT_EQ(VekUndoManager::Undo(), S_OK);
    EXPECT_EQ(describe(*result.stabilizer->GetRep()), states[i]);
  }
  for (int i = 1; i <= 4; ++i) {
    EXPECT_EQ(VekUndoManager::Redo(), S_OK);
    EXPECT_EQ(describe(*result.stabilizer->GetRep()), states[i]);
    // Redo must bring back the stored changes too, not just the live lines.
    EXPECT_EQ(reopened(), states[i]);
  }

  for (int tag = 4; tag < 12; ++tag) {  // so many that all is written anew
    itemOf(tag)->SetColor(VekLookOfItem, 255, 0, 0);
    result.stabilizer->StoreRep();
    EXPECT_EQ(reopened(), describe(*result.stabilizer->GetRep()));
  }
  // By now the whole has been written again, which keeps the list of changes from growing with
  // each edit.
  EXPECT_NE(whole->GetStamp(), stamp);

  const VekISpecAttribute_var later = kept->GetAttribute("Changes");
  // The edits after the rewrite are in the list again. It counts from 1, so the first entry exists
  // once the size is above 0.
  ASSERT_GT(later->GetListSize(), 0);
  const VekOctets change = later->GetOctets(1);
  VekRep* read = nullptr;
  for (std::size_t i = 0; i < change.size(); ++i) {
    later->SetOctets(VekOctets(change.begin(), change.begin() + i), 1);
    // One byte alone is a complete entry, one that deletes a line, so it reads well. The other
    // lengths, including 0, break off in the middle and must fail.
    const bool isDeletion = i == 1;
    const HRESULT answer = VekIDftGenRep_var(kept)->GetGenRep(&read);
    EXPECT_EQ(answer, isDeletion ? S_OK : E_FAIL) << i;
    if (isDeletion) read->Destroy();
    for (unsigned char mask : {1, 0x80, 0xFF}) {
      VekOctets damaged = change;
      damaged[i] ^= mask;
      later->SetOctets(damaged, 1);
      // A flipped byte may still give a valid change, so both answers are accepted, and there is
      // something to destroy only on success.
      if (SUCCEEDED(VekIDftGenRep_var(kept)->GetGenRep(&read))) read->Destroy();
    }
  }
}

TEST(RasterResult, IsDrawnInAGroupThatLeavesItAlone) {
  const RasterResult result;
  // Nothing to draw gives no group at all, not an empty one.
  EXPECT_EQ(result.stabilizer->BuildBagRep(), nullptr);
  result.Add({0, 0, 1, 1}, Vek2DLineGP::kSegments);
  Vek2DBagRep* group = result.stabilizer->BuildBagRep();
  ASSERT_TRUE(group);
  EXPECT_EQ(group->GetChildren().Size(), 1);
  // The group is the caller's to destroy. The primitive it showed must stay in the stabilizer, as
  // the count shows.
  group->Destroy();
  EXPECT_EQ(result.Count(), 1);
  EXPECT_TRUE(VekI2DGeoVisu_var(result.stabilizer)->GetRep());
}

TEST(RasterResult, HoldsZigZagsInTheirOwnForm) {
  const RasterResult result;
  // The last argument is line type 0, so the line that comes back has its kinks as real corners:
  // more than the 2 points put in, under the same tag.
  auto* line = dynamic_cast<Vek2DLineGP*>(result.Add({0, 0, 100, 0}, Vek2DLineGP::kSegments, 3, 0));
  const float* xy = nullptr;
  int count = 0;
  line->GetPoints(xy, count);
  EXPECT_GT(count, 2);
  EXPECT_EQ(line->GetTag(), 3u);
}

// They kept the size that they had on paper when their line got its type.
TEST(RasterResult, ZigZagsFollowTheScale) {
  const RasterResult result;
  result.Add({0, 0, 100, 0}, Vek2DLineGP::kSegments, 3, 0);
  // The line runs along y = 0, so the height of its box is the height of the kinks alone. The view
  // is asked for its representation before the measuring, and the primitive is fetched anew each
  // time.
  const auto getHeight = [&] {
    VekI2DGeoVisu_var(result.view)->GetRep();
    const Vek2DBoundingBox box = result.stabilizer->GetPrimitive(0)->GetBox();
    float low[2], high[2];
    box.GetCorners(low, high);
    return high[1] - low[1];
  };
  // Made before the scale changes, to find out at the end whether it still reaches its line.
  const VekDrwItem_var item = MakeRasterItem(result.stabilizer->GetPrimitive(0), 0, result.stabilizer);
  const float height = getHeight();
  // Makes sure that there are kinks; with a height of 0 the comparisons below would hold for any
  // scale.
  EXPECT_GT(height, 1);
  result.stabilizer->CreateGenRep();
  result.stabilizer->StoreRep();
  for (double scale : {2.0, 0.5, 1.0}) {
    VekUndoManager::Begin("Scale");
    VekFindViewMakeUp(result.view)->SetScale(scale);
    result.stabilizer->StoreRep();
    VekUndoManager::Commit();
    // Height times scale stays the same: at scale 2 the kinks are half as high in the view and
    // look unchanged on paper.
    EXPECT_NEAR(getHeight() * scale, height, 1e-4);
    VekUndoManager::Undo();
    // Undo goes back to the scale of the pass before, so it is read from the view. After 0.5 is
    // undone that is 2, not 1.
    EXPECT_NEAR(getHeight() * VekGetScaleOnPaper(result.view), height, 1e-4);
    VekUndoManager::Redo();
    EXPECT_NEAR(getHeight() * scale, height, 1e-4);
  }
  EXPECT_EQ(item->SetShow(VekHidden), S_OK);
  VekGraphicAttributeSet attributes;
  result.stabilizer->GetPrimitiveAttributes(0, &attributes);
  EXPECT_TRUE(attributes.IsHidden()) << "whoever holds the line goes on to change it";
}

// ---- Items ----

TEST(RasterItem, FitsItsPrimitive) {
  const float center[] = {0, 0};
  const float xy[] = {0, 0, 1, 1, 2, 0};
  // An item that is null means that the primitive gets none, as with a line of one point or a
  // rectangle. Two corners make a line item when open but a curve item when closed.
  struct {
    VekGraphicPrimitive* primitive;
    const char* item;
  } cases[] = {
      {new Vek2DLineGP(xy, 2), "VekDrwItemLine"},
      {new Vek2DLineGP(xy, 2, 1, Vek2DLineGP::kClosed), "VekDrwItemCurve"},
      {new Vek2DLineGP(xy, 3, 1, Vek2DLineGP::kOpen), "VekDrwItemCurve"},
      {new Vek2DLineGP(xy, 1), nullptr},
      {new Vek2DArcCircleGP(center, 1, 0, 1), "VekDrwItemCircle"},
      {new Vek2DArcEllipseGP(center, 2, 1, 0, 1, 0), "VekDrwItemEllipse"},
      {new Vek2DMarkerGP(xy, 1, 1), "VekDrwItemPoint"},
      {new Vek2DRectangleGP(xy, xy + 2, 1), nullptr},
  };
  for (const auto& c : cases) {
    const VekGraphicPrimitive_var held = c.primitive;
    const VekDrwItem_var item = MakeRasterItem(c.primitive, 0, nullptr);
    // EXPECT_STREQ takes two null pointers as equal, so the rows without an item need no branch.
    EXPECT_STREQ(item ? item->IsA() : nullptr, c.item);
  }
}

// Whoever removes a line must not change the look of its neighbour.
TEST(RasterItem, StaysWithItsPrimitive) {
  const RasterResult result;
  for (float x : {0.f, 1.f, 2.f}) result.Add({x, 0, x, 1}, Vek2DLineGP::kSegments);
  const VekDrwItem_var first = MakeRasterItem(result.stabilizer->GetPrimitive(0), 0, result.stabilizer);
  const VekDrwItem_var last = MakeRasterItem(result.stabilizer->GetPrimitive(2), 2, result.stabilizer);
  // Made with index 0 for the primitive at index 2, yet equal to the item above: the primitive
  // decides which item it is, not the index.
  const VekDrwItem_var same = MakeRasterItem(result.stabilizer->GetPrimitive(2), 0, result.stabilizer);
  EXPECT_TRUE(last == same);
  EXPECT_FALSE(last == first);
  Vek2DCustomRep* highlight = first->GetHLRep();
  EXPECT_EQ(highlight->GetSize(), 1);
  // The highlight is made once and then reused, so the pointer is the same.
  EXPECT_EQ(highlight, first->GetHLRep());
  EXPECT_EQ(first->RemoveGP(), S_OK);
  EXPECT_EQ(first->RemoveGP(), E_FAIL);
  // The removal moved this line from index 2 to 1. The item has to find its primitive again before
  // it writes, or it would hide whatever lies at the old place.
  EXPECT_EQ(last->SetShow(VekHidden), S_OK);
  VekShowAttribut show = VekShown;
  same->GetShow(show);
  EXPECT_EQ(show, VekHidden);
  EXPECT_EQ(last->GetGPIndex(), 1);
  // Index 0 now holds the middle line, which must still be shown.
  VekGraphicAttributeSet attributes;
  result.stabilizer->GetPrimitiveAttributes(0, &attributes);
  EXPECT_FALSE(attributes.IsHidden());
}

// A click selects the line that it hits, and the same one again.
TEST(RasterItem, IsWhatAClickSelects) {
  const RasterResult result;
  // The selection belongs to an editor, so one has to exist before the first click.
  const VekHandle<VekFrmEditor> editor = new VekFrmEditor;
  result.Add({0, 0, 1, 1}, Vek2DLineGP::kSegments);
  // Plays a click on the view. A negative number stands for a pick that names no primitive, and
  // the path then gets no item.
  auto click = [&](int primitive) {
    VekPickPath pick;
    if (primitive >= 0) pick.AddSubElement(primitive);
    VekPathElement path(result.view);
    EXPECT_EQ(VekI2DGeoVisu_var(result.stabilizer)->DecodeGraphic(pick, path), S_OK);
    return path;
  };
  // Without a primitive the path has two elements and the selection stays empty.
  EXPECT_EQ(click(-1).GetSize(), 2);
  EXPECT_EQ(editor->GetCSO()->GetSize(), 0);
  VekPathElement first = click(0), second = click(0);
  EXPECT_EQ(editor->GetCSO()->GetSize(), 1);
  // Both clicks give the very same object, which is why the second adds nothing to the selection.
  EXPECT_EQ(first.InitToLeafElement(), second.InitToLeafElement());
  VekRepPath look;
  EXPECT_EQ(VekI2DGeoVisu_var(result.stabilizer)->BuildHighlightLook(first, look), S_OK);
  // What lights up in the view is the item's own highlight, not a second one made for the path.
  EXPECT_EQ(dynamic_cast<VekDrwItem*>(first.InitToLeafElement())->GetHLRep(), look.GetRep(0));
  editor->GetCSO()->RemoveElement((*editor->GetCSO())[1]);
  EXPECT_EQ(editor->GetCSO()->GetSize(), 0);
  // Once removed from the selection, the line can be selected again by the next click.
  click(0);
  EXPECT_EQ(editor->GetCSO()->GetSize(), 1);
}

}  // namespace
