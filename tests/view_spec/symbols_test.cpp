// What a view remembers of the symbols that 3D sources published for it.
#include <gtest/gtest.h>

#include "platform/drafting/generation_requests.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/features/services.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"
#include "tests/support/saved_files.h"

namespace {

// Handed to SetKind as plain numbers 0, 1 and 2, so the order of the names matters.
enum Life { kTemporary, kSavable, kPermanent };

// Plays the part of a 3D source that publishes symbols for a view. Publish fills a specification
// and hands it to the table of the view, Of looks symbols up by their source, and Manager reaches
// the object that prepares and cleans up around an update.
struct ViewWithSymbols : DrawingFixture {
  VekIView_var view = AddView(100, 100, "View");
  VekIDftGenSymbolicRepresentationTable_var table = GenerationOf(view);

  // Static and given the view, so that it also serves a view from a reopened drawing, for which
  // there is no fixture.
  static VekIDftGenSRMgr_var Manager(const VekIView_var& view) {
    VekIDftGenSRMgr_var manager;
    GenerationOf(view)->Get3DMgt(VekIDftGenSRMgr::ClassId(), manager.ReceiveAny());
    return manager;
  }
  // Gives 0 when the list cannot be fetched, so a failure looks the same as an empty view.
  static int Count(const VekIView_var& view) {
    VekIUnknownList_var all;
    unsigned count = 0;
    if (SUCCEEDED(Manager(view)->GetAllSRMappingElements(all.Receive()))) all->Count(&count);
    return count;
  }
  VekBaseUnknown_var Draw() const {
    const double center[] = {10, 10};
    return VekI2DWFFactory_var(view)->CreateCircle(center, 5);
  }
  // As a source does it; null when the view refuses.
  VekIDftGenSymbolicRepresentation_var Publish(Life life, VekBaseUnknown* source, VekBaseUnknown* drawn,
                                               const char* event = "") const {
    VekIDftGenRequestFactory_var factory;
    VekIDftGenSymbolicRepresentationSpecification_var specification;
    VekCreateVekIDftGenRequestFactory(factory.Receive());
    factory->CreateGenSRSpecification(specification);
    specification->SetKind(life);
    // Without a source the reference is left unset, which is how the tests provoke a refusal.
    if (source) specification->SetReference(source);
    specification->SetObject2D(drawn);
    specification->SetFirstText("Welding");
    specification->SetFirstTextList({VekUnicodeString(event)});
    VekIDftGenSymbolicRepresentation_var symbol;
    // The result is not looked at: a refusal shows in the symbol, which then stays null.
    table->AddSymbolicRepresentation(specification, symbol.Receive());
    return symbol;
  }
  VekListValVekIDftGenSymbolicRepresentation_var Of(VekBaseUnknown* source) const {
    VekListValVekIDftGenSymbolicRepresentation_var symbols;
    table->GetSymbolicRepresentations(source, symbols);
    return symbols;
  }
};

}  // namespace

// Follows a symbol through one update: Prepare marks what has to be published again, a source may
// clear the mark, and Clean removes what is still marked. Permanent symbols get through without
// being published again, but not without their source.
TEST(Symbols, LiveAsLongAsTheirSourceSays) {
  enum { kNothing, kKeep, kDeleteSource };
  const struct {
    const char* name;
    Life life;
    int meanwhile;
    bool stays;
  } cases[] = {{"temporary", kTemporary, kNothing, false},
               {"savable", kSavable, kNothing, false},
               {"savable, published again", kSavable, kKeep, true},
               {"savable, without its source", kSavable, kDeleteSource, false},
               {"permanent", kPermanent, kNothing, true},
               {"permanent, without its source", kPermanent, kDeleteSource, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ViewWithSymbols v;
    const Bracket bracket;
    const VekISpecObject_var circle = v.Draw();
    ASSERT_TRUE(v.Publish(c.life, bracket.hole, circle));
    if (c.meanwhile == kDeleteSource) VekDibProtectedServices::DeleteSpecAndConnection(bracket.hole);
    v.Manager(v.view)->PrepareSRMappingForUpdate();
    // Clears the mark, which stands for a source that published the symbol again during the
    // update. The list counts from 1.
    if (c.meanwhile == kKeep) v.Of(bracket.hole)[1]->SetPendingMark(0);
    v.Manager(v.view)->CleanSRMappingAfterUpdate();
    // The flag converts to 1 or 0, which is the number of symbols expected.
    EXPECT_EQ(v.Count(v.view), c.stays);
    EXPECT_EQ(!circle->IsNull(), c.stays) << "the drawn object goes with it";
  }
}

TEST(Symbols, AreFoundByWhatTheyStandForAndByWhatIsDrawn) {
  const ViewWithSymbols v;
  const Bracket bracket;
  EXPECT_EQ(v.Of(bracket.hole).Size(), 0);
  const VekBaseUnknown_var circle = v.Draw(), other = v.Draw();
  const VekIDftGenSymbolicRepresentation_var first = v.Publish(kPermanent, bracket.hole, circle);
  VekIDftGenSymbolicRepresentation_var found;
  EXPECT_EQ(v.table->GetSymbolicRepresentationFromElement(circle, found.Receive()), S_OK);
  EXPECT_EQ(found, first);
  // The drawn object decides what counts as the same symbol. Publishing the circle again for
  // another source returns the first symbol and leaves its source unchanged, so nothing is found
  // for the boss.
  EXPECT_EQ(v.Publish(kTemporary, bracket.boss, circle), first) << "drawn once, remembered once";
  EXPECT_EQ(v.Of(bracket.hole).Size(), 1);
  EXPECT_EQ(v.Of(bracket.boss).Size(), 0);

  // The second symbol is published inside a transaction of its own, so Undo takes back this one
  // and leaves the first.
  VekUndoManager::Begin("Second symbol");
  v.Publish(kPermanent, bracket.hole, other);
  VekUndoManager::Commit();
  EXPECT_EQ(v.Of(bracket.hole).Size(), 2);
  VekUndoManager::Undo();
  EXPECT_EQ(v.Of(bracket.hole).Size(), 1);
  VekUndoManager::Redo();
  ASSERT_EQ(v.Of(bracket.hole).Size(), 2);
  // Symbols come in the order of publishing, so the second is the one drawn as other. With true
  // the drawn object is deleted along with it.
  EXPECT_EQ(v.table->RemoveSymbolicRepresentation(v.Of(bracket.hole)[2], true), S_OK);
  EXPECT_EQ(v.Of(bracket.hole).Size(), 1);
  EXPECT_TRUE(VekISpecObject_var(other)->IsNull());
}

TEST(Symbols, AreRefusedWithoutWhatTheyNeed) {
  const ViewWithSymbols v;
  const VekBaseUnknown_var circle = v.Draw();
  // A symbol without a source is refused, and the drawn object handed over with it is deleted.
  EXPECT_FALSE(v.Publish(kPermanent, nullptr, circle));
  EXPECT_TRUE(VekISpecObject_var(circle)->IsNull()) << "nobody would ever delete it";
  EXPECT_FALSE(v.Publish(kTemporary, nullptr, nullptr));
  EXPECT_EQ(v.Count(v.view), 0);
}

TEST(Symbols, RecordWhatTheUserDidToThem) {
  const ViewWithSymbols v;
  const Bracket bracket;
  const VekBaseUnknown_var circle = v.Draw();
  const VekIDftGenSymbolicRepresentation_var symbol =
      v.Publish(kPermanent, bracket.hole, circle, VekModify::ClassName());
  VekListValVekUnicodeString journal;
  // There is no journal before the first event, and asking for it is an error rather than an empty
  // list.
  EXPECT_EQ(symbol->GetEventsJournal(journal), E_FAIL);
  // The event is of the class named at publishing. The handle keeps it alive until the dispatch
  // has returned.
  VekIModelEvents_var(circle)->Dispatch(*VekHandle<VekModify>(new VekModify(circle)));
  ASSERT_EQ(symbol->GetEventsJournal(journal), S_OK);
  EXPECT_EQ(journal[1], VekModify::ClassName());
}

TEST(Symbols, GoOnRecordingWhenAnUndoBringsThemBack) {
  const ViewWithSymbols v;
  const Bracket bracket;
  const VekISpecObject_var circle = v.Draw();
  const VekIDftGenSymbolicRepresentation_var symbol =
      v.Publish(kPermanent, bracket.hole, circle, VekModify::ClassName());
  // Removal and undo must bring back more than the symbol: it has to listen to the circle again,
  // or the event sent below would go unrecorded.
  VekUndoManager::Begin("Delete");
  v.table->RemoveSymbolicRepresentation(symbol, true);
  VekUndoManager::Commit();
  VekUndoManager::Undo();
  VekIModelEvents_var(circle)->Dispatch(*VekHandle<VekModify>(new VekModify(circle)));
  VekListValVekUnicodeString journal;
  ASSERT_EQ(v.Of(bracket.hole)[1]->GetEventsJournal(journal), S_OK);
  // One entry, for the event sent after the undo; neither the removal nor its undo leaves one.
  EXPECT_EQ(journal.Size(), 1);
}

TEST(Symbols, WaitForAMissingFile) {
  const SavedFiles path("symbols");
  {
    const ViewWithSymbols v;
    const Bracket bracket;
    ASSERT_TRUE(v.Publish(kPermanent, bracket.hole, v.Draw()));
    bracket.document->Save(path("part"));
    v.document->Save(path("drawing"));
  }
  // The part cannot be found under its saved name when the drawing is opened. That differs from a
  // deleted source, with which a permanent symbol goes: here it is kept, also when an update is
  // prepared.
  path.Rename("part", "away");
  const VekDocument_var drawing = VekDocument::Open(path("drawing"));
  const VekIView_var view = FindView(drawing);
  EXPECT_EQ(ViewWithSymbols::Count(view), 1);
  ViewWithSymbols::Manager(view)->PrepareSRMappingForUpdate();
  EXPECT_EQ(ViewWithSymbols::Count(view), 1);
}
