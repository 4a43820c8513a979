// Pictures, technological specifications, settings, ties to faces, and all of it saved with the drawing.
#include "platform/drafting/elements.h"

#include <gmock/gmock.h>

#include "host/examples.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dress_up.h"
#include "platform/drafting/dressup_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/patterns.h"
#include "platform/features/fields.h"
#include "platform/images/images.h"
#include "platform/sketch/curves.h"
#include "platform/styles/styles.h"
#include "platform/visualisation/objects.h"
#include "tests/support/copied_views.h"
#include "tests/support/drawings.h"

// Builds small drawings through DrawingFixture, acts on their features through one interface and
// reads the outcome back through another or through the feature's fields. Where the platform calls
// back, extension classes registered here under a type name take the call and note it in static
// members, since the platform makes their instances itself; tests that count such calls set the
// counter to zero first. MarkedViews adds a parent view that receives marks, and TiedToAHole adds
// a 3D bracket with a centre line tied to its hole. Tests that reopen a drawing save it, let go of
// its handles and then open the file. The platform's lists count from 1.
VEK_MODULE()

namespace {

// Makes an image whose bytes are all known. At 300 pixels of 3 bytes a row takes 900: byte 900
// falls in row 1 and is 255, byte 1800 falls in row 2 and is 1800 % 7 = 1. The low values of row 2
// therefore start at another remainder than those of row 0, so rows that change places show up.
// The width of 300 does not fit in one byte.
VekPixelImage_var Checkered() {
  VekPixelImage_var image = new VekPixelImage(300, 4, VekPixelImage::kRGB);
  for (int i = 0; i < 300 * 4 * 3; ++i)
    image->GetPixels()[i] = i / 900 % 2 ? 255 : static_cast<unsigned char>(i % 7);
  return image;
}

TEST(Elements, APictureKeepsItsPixels) {
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "V");
  VekPixelImage_var image = Checkered(), back;
  VekIDrwPicture_var picture = VekIDrwPictureFactory_var(view)->CreatePicture(image, 3, 4);
  ASSERT_TRUE(picture);
  ASSERT_EQ(S_OK, picture->GetPixelImage(back.Receive()));
  // Asserted, not just expected, because the comparison below reads 3600 bytes from the returned
  // image.
  ASSERT_EQ(300, back->GetWidth());
  EXPECT_TRUE(std::equal(image->GetPixels(), image->GetPixels() + 300 * 4 * 3, back->GetPixels()));
  // A width of zero is refused, while the next call with two positive sizes is accepted and leaves
  // the position at (3, 4).
  EXPECT_TRUE(FAILED(picture->SetSize(0, 5)));
  EXPECT_EQ(S_OK, picture->SetSize(30, 5));
  double x = 0, y = 0, width = 0, height = 0;
  picture->GetPosition(x, y);
  picture->GetSize(width, height);
  EXPECT_EQ(VekMathPoint2D(3, 4), VekMathPoint2D(x, y));
  EXPECT_EQ(30, width);

  // The representation has to follow the new size, not the one the picture was created with.
  auto* shown = dynamic_cast<Vek2DRep*>(VekI2DGeoVisu_var(picture)->GetRep());
  ASSERT_TRUE(shown);
  float corners[4];
  shown->GetBoundingElement().GetCorners(corners, corners + 2);
  // The first pair is the low corner and the second the high one: 3 + 30 = 33 and 4 + 5 = 9.
  EXPECT_THAT(corners, testing::Pointwise(testing::FloatEq(), {3.0f, 4.0f, 33.0f, 9.0f}));

  // Pixels of a damaged file are no picture, however large they claim to be.
  VekOctets damaged(12, 0x7F);
  // The ninth octet gets a valid format value, so the refusal does not hang on an unknown format.
  damaged[8] = VekPixelImage::kRGB;
  damaged[9] = damaged[10] = damaged[11] = 0;
  // Written straight into the attribute, because the factory takes a ready image and offers no way
  // to store octets like these.
  VekISpecObject_var(picture)->GetAttribute("Pixels")->SetOctets(damaged);
  EXPECT_TRUE(FAILED(picture->GetPixelImage(back.Receive())));
  // The frame holds x, y, width and height. Writing the field directly goes round the check in
  // SetSize, so the getters must judge the stored values themselves. NaN needs its own case: it
  // compares false with every number, so a test such as width <= 0 would let it pass. One bad
  // width makes the position unreadable too.
  for (double width : {-30., 0., 1e300, std::nan("")}) {
    VekFields(picture).SetDoubles("Frame", {3, 4, width, 5});
    EXPECT_TRUE(FAILED(picture->GetPosition(x, y)) && FAILED(picture->GetSize(width, height))) << width;
  }
}

TEST(Elements, AViewTellsItsAnnotationsHowItLies) {
  DrawingFixture f;
  VekIDftView_var view = f.AddView(0, 0, "V");
  view->SetScale(0.5);
  view->SetAngle(1);
  // The context is reached through what the view generated, although scale and angle were set on
  // the view itself.
  const auto generated = VekGetGenerated<VekIAnnEltInContext>(view);
  ASSERT_TRUE(generated);
  VekIAnn2DPresentationContext_var context;
  ASSERT_EQ(S_OK, generated->Get2DPresentationContext(context.Receive()));
  double scale = 0, second = 0, angle = 0;
  EXPECT_EQ(S_OK, context->GetScale(scale, second));
  EXPECT_EQ(0.5, scale);
  EXPECT_EQ(S_OK, context->GetAngle(angle));
  EXPECT_EQ(1, angle);
}

// ---- Technological specifications ----

VekListValVekBaseUnknown_var Tables(const VekBaseUnknown_var& holder, int mode) {
  // Lists what a holder answers for a mode. In the test below mode 0 gives the tables a view has,
  // its own or attached ones, and mode 2 gives those waiting at the drawing that this view has not
  // taken yet.
  VekListValVekBaseUnknown_var tables;
  VekIDrwTechnoSpec_var(holder)->ListTechnoSpecs("VekISpecObject", mode, tables);
  return tables;
}

TEST(TechnologicalSpecifications, ViewsShareTheirTables) {
  DrawingFixture f;
  // Each call creates a fresh table. The factory hands it back through an untyped pointer, so the
  // class id passed in must match the handle that receives it.
  auto makeTable = [&] {
    VekISpecObject_var table;
    f.factory->CreatePatternMappingTable(VekISpecObject::ClassId(),
                                         reinterpret_cast<void**>(table.Receive()));
    return table;
  };
  VekIView_var one = f.AddView(0, 0, "One"), two = f.AddView(0, 0, "Two");
  VekISpecObject_var generated = VekFields(one).GetFeature("HlrViewattr"), table = makeTable(),
                     pasted = makeTable();
  // The table is added to the view's generated feature, which becomes its father; the view is its
  // grandfather.
  ASSERT_EQ(S_OK, VekIDrwTechnoSpec_var(generated)->AddTechnoSpec(table));
  EXPECT_TRUE(table->GetFather()->GetFather() == one);
  EXPECT_EQ(1, Tables(one, 0).Size());  // a view and its generation list the same ones

  // Attaching shares a table without moving it. The second call succeeds but adds no second entry,
  // and the father stays the generated feature of the first view.
  ASSERT_EQ(S_OK, VekIDrwTechnoSpec_var(two)->AttachTechnoSpec(table));
  ASSERT_EQ(S_OK, VekIDrwTechnoSpec_var(two)->AttachTechnoSpec(table));
  EXPECT_EQ(1, Tables(two, 0).Size());
  EXPECT_TRUE(table->GetFather() == generated);

  // A pasted one waits at the drawing until a view takes it.
  ASSERT_EQ(S_OK, VekIDrwTechnoSpec_var(f.drawing)->AddTechnoSpec(pasted));
  ASSERT_EQ(1, Tables(two, 2).Size());
  // Taking the table removes it from what this view is offered, while the other view can still
  // take it.
  VekIDrwTechnoSpec_var(two)->AttachTechnoSpec(pasted);
  EXPECT_EQ(0, Tables(two, 2).Size());
  EXPECT_EQ(1, Tables(one, 2).Size());

  // Releasing undoes the attachment, so a second release finds nothing and fails. The one table
  // left in the list is the pasted one.
  EXPECT_EQ(S_OK, VekIDrwTechnoSpec_var(two)->ReleaseElement(table));
  EXPECT_TRUE(FAILED(VekIDrwTechnoSpec_var(two)->ReleaseElement(table)));
  EXPECT_EQ(1, Tables(two, 0).Size());
}

// ---- Marks of other views ----

class BuiltCallout : public VekIBuild {
  // Stands in for the builder of break callouts and counts how often the platform asks for a
  // build.
  VEK_COMPONENT(BuiltCallout)
 public:
  int Build() override {
    ++times;
    return 0;
  }
  // Static, because the tests have no hold on the instance that gets built. It outlives a test, so
  // a test that reads it must reset it first.
  inline static int times = 0;
};
VEK_EXTENSION(BuiltCallout, VekCodeExtension, "DrwBreakCallout")
VEK_ANSWERS(BuiltCallout, VekIBuild)

struct MarkedViews : DrawingFixture {
  // Receives all the marks. Its own name takes part in the lettering too, as the test of the
  // letters shows.
  VekIView_var parent = AddView(0, 0, "Parent");
  // A view that its operator makes what it is, marked in the parent.
  VekIView_var AddMarked(const char* type) {
    VekIView_var view = AddView(0, 0, "View");
    VekISpecObject_var viewOperator;
    VekOsmSUHandler(type).Instanciate(viewOperator, document->GetSpecContainer());
    // The operator joins its view before the callout is asked for, since CreateCallout is given
    // the operator alone and not the view it belongs to.
    VekIDftGenSpecsOwner_var(view)->AddSpec(viewOperator);
    // EXPECT rather than ASSERT: a fatal assertion returns without a value, which does not compile
    // in a function that returns a handle.
    EXPECT_EQ(parent->CreateCallout(viewOperator), S_OK);
    return view;
  }
  static std::string LetterOf(const VekIView_var& view) {
    // The letter sits three steps down: the view's name feature, its identifier, and the text of
    // that.
    return VekFields(VekFields(VekFields(view).GetFeature("ViewName")).GetFeature("Ident"))
        .GetString("Text")
        .ToStdString();
  }
};

TEST(Marks, AreShownAndBuilt) {
  MarkedViews f;
  BuiltCallout::times = 0;
  VekIView_var broken = f.AddMarked("DrwBreakOut");
  ASSERT_EQ(f.parent->GetCallouts().Size(), 1);
  EXPECT_EQ(VekFields(f.parent->GetCallouts()[1]).GetInteger("VisibilityMode"), 1);
  EXPECT_EQ(BuiltCallout::times, 1);

  // Whoever asks again gets it built anew, as it is: users may have changed its look.
  EXPECT_EQ(f.parent->CreateCallout(VekFields(broken).GetFeatures("Operator")[1]), S_OK);
  EXPECT_EQ(f.parent->GetCallouts().Size(), 1);
  EXPECT_EQ(BuiltCallout::times, 2);
}

TEST(Marks, GiveEachViewALetterOfItsOwn) {
  MarkedViews f;
  EXPECT_EQ(f.LetterOf(f.AddMarked("Section")), "A");
  EXPECT_EQ(f.LetterOf(f.AddMarked("Detail")), "B");
  // Names the parent by hand. The letter C is thereby taken without any mark having asked for it.
  VekDbiViewToolbox::SetViewName(f.parent, "", "C", "", "");
  VekIView_var gone = f.AddMarked("Section");
  EXPECT_EQ(f.LetterOf(gone), "D") << "the user has taken C";
  // The whole make-up of the view is deleted, not just the view. Its letter D must stay used up
  // all the same.
  VekDibProtectedServices::DeleteSpecAndConnection(VekFindViewMakeUp(gone));
  EXPECT_EQ(f.LetterOf(f.AddMarked("Section")), "E") << "papers may still speak of D";
  std::string last;
  // E was the last letter given, so the twenty run F, G, H, J to N, P and R to Z, which makes 18,
  // and then AA and AB. With I, O and Q allowed the last would be Y.
  for (int i = 0; i < 20; ++i) last = f.LetterOf(f.AddMarked("Detail"));
  EXPECT_EQ(last, "AB") << "no I, O or Q, and AA follows Z";
  // Lettering the others has not renamed the parent.
  EXPECT_EQ(f.LetterOf(f.parent), "C");
}

// ---- Elements that hear of their drawing ----

class Listener : public VekIDrwSubscriber, public VekIDrwElement {
  // A test feature that counts its connections and remembers the view it was pasted into. It
  // answers both interfaces because connecting goes through the subscriber and pasting through the
  // element; the remaining methods do just enough to satisfy them.
  VEK_COMPONENT(Listener)
 public:
  HRESULT DoConnection() override {
    ++connections;
    return S_OK;
  }
  HRESULT RemoveConnection() override { return S_OK; }
  int IsConnected() override { return 1; }
  void OnEventCalled(const VekUnicodeString&, void*, VekNotification*, void*, int) override {}
  HRESULT UpdateAfterPaste(const VekBaseUnknown_var& target) override {
    // A counted handle in a static member, so it keeps the view alive until someone clears it.
    receiver = target;
    return S_OK;
  }
  HRESULT GetPointedElements(VekListValVekBaseUnknown_var&) override { return S_OK; }
  inline static int connections = 0;
  inline static VekBaseUnknown_var receiver;
};
// Declares the feature type itself. The extension below attaches to it by name, so both strings
// must stay the same.
VEK_FEATURE_TYPES(listeners, {.name = "TestListener"})
VEK_EXTENSION(Listener, VekCodeExtension, "TestListener")
VEK_ANSWERS(Listener, VekIDrwSubscriber)
VEK_ANSWERS(Listener, VekIDrwElement)

TEST(Elements, AreConnectedWhenMadePastedAndOpened) {
  Listener::connections = 0;
  DrawingFixture f;
  VekIView_var view = f.AddView(0, 0, "V"), other = f.AddView(0, 0, "Other");
  VekISpecObject_var callout;
  VekOsmSUHandler("TestListener").Instanciate(callout, f.document->GetSpecContainer());
  // Adding the callout to a view is what connects it; instantiating the feature alone is not
  // enough to be counted on here.
  VekIDftGenCalloutOwner_var(view)->AddCallout(callout);
  EXPECT_EQ(1, Listener::connections);

  VekICutAndPastable_var source = callout, clipboard = f.document->GetSpecContainer();
  ASSERT_TRUE(source && clipboard);
  // The target of a paste is given as a path, and this one consists of the receiving view alone.
  VekPathElement_var into = new VekPathElement;
  into->AddChildElement(other);
  VekListValVekBaseUnknown_var extracted, targets, pasted;
  targets.Append(into);
  // Copying takes two steps: Extract puts the callout into the list in the named format, and Paste
  // makes a new feature from that list. Both must name the same format.
  ASSERT_TRUE(clipboard->Extract(extracted, {VekBaseUnknown_var(callout)}, VekFormat::Find("VekDrwCont")));
  ASSERT_TRUE(clipboard->Paste(extracted, &targets, VekFormat::Find("VekDrwCont"), pasted));
  EXPECT_EQ(1, pasted.Size());
  // The copy has been connected as well: one for the original and one for the copy.
  EXPECT_EQ(2, Listener::connections);
  EXPECT_TRUE(Listener::receiver == other);
  VekListValVekBaseUnknown_var elements;
  other->ListElements(VekIDrwElement::ClassId(), elements);
  EXPECT_EQ(1, elements.Size());
  elements.RemoveAll();
  // Cleared along with the local handles below, as it would otherwise hold a view of the old
  // document beyond the test.
  Listener::receiver = nullptr;

  VekUnicodeString path = testing::TempDir() + "listeners.drawing";
  f.document->Save(path);
  // The handles into the drawing go first and the document last, so that what is opened next comes
  // from the file.
  source = nullptr;
  clipboard = nullptr;
  callout = nullptr;
  view = other = nullptr;
  into = nullptr;
  extracted.RemoveAll();
  targets.RemoveAll();
  pasted.RemoveAll();
  f.sheet = nullptr;
  f.drawing = nullptr;
  f.factory = nullptr;
  f.document = nullptr;
  VekDocument_var reopened = VekDocument::Open(path);
  // Two connections from before, plus one for each of the two listeners in the file, the original
  // and its copy.
  EXPECT_EQ(4, Listener::connections);
}

TEST(Elements, ACopiedViewLiesOnTheSheetThatReceivedIt) {
  const DrawingFixture f, other;
  const VekIView_var view = f.AddView(70, 80, "V");
  const double a[2] = {0, 0}, b[2] = {5, 5};
  VekI2DWFFactory_var(view)->CreateLine(a, b);
  const IDMCurve2D_var ellipse = VekI2DWFFactory_var(view)->CreateEllipse(b, b, 20, 10, 0, 3);
  // Gives the upper y of a curve's bounding box, a single number that changes if the curve is
  // moved or resized vertically.
  auto highestOf = [](const IDMCurve2D_var& curve) {
    double low[2] = {}, high[2] = {};
    curve->GetBoundingBox(low, high);
    return high[1];
  };
  const double highest = highestOf(ellipse);
  // Copies once within the same drawing and once into another. The first round is the one in which
  // a copy could share geometry with its original.
  for (const DrawingFixture* target : {&f, &other}) {
    const VekIView_var copy = Copy(f, {view}, target)[0];
    EXPECT_TRUE(copy->GetSheet() == target->sheet);
    VekListValVekBaseUnknown_var curves;
    copy->ListElements(VekI2DCurve::ClassId(), curves);
    ASSERT_EQ(2, curves.Size());
    // The curves come in the order they were drawn, so the second is the ellipse.
    EXPECT_EQ(highestOf(curves[2]), highest);
    // Deleting the copy must leave the original's ellipse whole, which the next line reads again.
    VekDibProtectedServices::DeleteSpecAndConnection(copy);
    EXPECT_EQ(highestOf(ellipse), highest) << "it went with its copy";
  }
}

// ---- Settings ----

class SettingsWatcher : public VekI2DbSettingsObserver {
  // Notes the value of setting 6 and then leaves, so it hears of one change at most for each time
  // it is added.
  VEK_COMPONENT(SettingsWatcher)
 public:
  HRESULT SettingChanged(VekI2DbSettingsObservable* settings) override {
    settings->GetIntSetting(6, value);
    // It leaves from within the call, so the settings must cope with an observer list that changes
    // while they notify.
    settings->RemoveObserver(this);
    return S_OK;
  }
  int value = 0;
};
VEK_EXTENSION(SettingsWatcher, VekStandalone)
VEK_ANSWERS(SettingsWatcher, VekI2DbSettingsObserver)

TEST(DraftingSettings, ObserversHearOfWhatTheyAskedFor) {
  DrawingFixture f;
  VekI2DbSettingsObservable_var settings = f.document->GetSpecContainer();
  // A handle to the class itself and not to its interface, as the test reads the value member.
  VekHandle<SettingsWatcher> watcher = new SettingsWatcher;
  settings->AddObserver(watcher, 6);
  // Setting 5 was not asked for, so the watcher stays at 0.
  VekChangeDraftingSetting(f.document, 5, 1);
  EXPECT_EQ(0, watcher->value);
  VekChangeDraftingSetting(f.document, 6, 3);
  EXPECT_EQ(3, watcher->value);
  VekChangeDraftingSetting(f.document, 6, 4);  // it left when it was called
  EXPECT_EQ(3, watcher->value);
  int red = 0, green = 0, blue = 0;
  // A colour is one integer with a byte for each part: 0x102030 gives red 0x10, green 0x20 and
  // blue 0x30.
  VekChangeDraftingSetting(f.document, 2, 0x102030);
  EXPECT_EQ(S_OK, settings->GetColorSetting(2, red, green, blue));
  EXPECT_EQ(0x10, red);
  EXPECT_EQ(0x30, blue);
}

// ---- Ties to 3D faces ----

struct TiedToAHole : testing::Test, DrawingFixture {
  // The through hole of the bracket, seen from above.
  TiedToAHole() {
    VekListPtrVekCell cells;
    // Picks the face at (13, 10, 5), 3 beside the centre of the hole and 5 up. The pick gives a
    // name, from which the cells are then fetched.
    VekIBRepAccess_var name = VekPartServices::PickFace(bracket.body, {center.GetX() + 3, center.GetY(), 5});
    name->GetCells(cells);
    CntrFactCtx context(view, VekBaseUnknown_var(bracket.body));
    CntrFactTopoSpecK2 cell(cells[1], bracket.GetBody());
    // Of the elements that may be passed only the face of the hole is given; the others stay null.
    VekDrwAxlCtrlThdServices::CreateGenDrwCenterLine(context, nullptr, &cell, nullptr, 0, {0, 0}, 1,
                                                     centerLine.Receive());
  }
  Bracket bracket;
  // Initialised, like the view below, before the constructor's body runs, which uses both. The
  // fixture is a base class and so is ready before either.
  VekMathPoint center{10, 10, 0};
  VekIView_var view = AddView(100, 100, "Top");
  VekIDrwCenterLine_var centerLine;
};

TEST_F(TiedToAHole, AConnectorFindsItsFaceAfterTheCellsWereMadeAnew) {
  ASSERT_TRUE(centerLine);
  VekIDrwConnector_var connector = VekFields(centerLine).GetFeature("Connector");
  ASSERT_TRUE(connector);
  VekCell_var before, after;
  ASSERT_EQ(S_OK, connector->GetCell(before));
  // Changing the plate and updating rebuilds the body, so the cell fetched before is out of date.
  VekFields(bracket.plate).SetDouble("Length", 14);
  bracket.Update();
  ASSERT_EQ(S_OK, connector->GetCell(after));
  EXPECT_TRUE(VekFace_var(after));
  // Shows that the update really replaced the cell. Without it the test would also pass if nothing
  // had been rebuilt.
  EXPECT_FALSE(after == before);
  EXPECT_EQ(0, connector->GetType());
  VekBody_var body;
  EXPECT_EQ(S_OK, VekCntrTopoUtilities::GetBodyFromConnector(connector, body.Receive()));
  // The connector leads to the body as it is now, after the update.
  EXPECT_TRUE(body == bracket.GetBody());
}

TEST(ClippingVolumes, AreCopiesOfABody) {
  Bracket bracket;
  VekIDftGen3DClipping3DGeometry_var volume = bracket.body;
  ASSERT_TRUE(volume);
  VekBody_var copy;
  ASSERT_EQ(S_OK, volume->GetBody(copy.Receive()));
  // Another body with the same number of cells: the volume gives out a copy, not the bracket's
  // own.
  EXPECT_FALSE(copy == bracket.GetBody());
  EXPECT_EQ(bracket.GetBody()->GetNbCells(), copy->GetNbCells());
}

// A profile that was drawn in a make-up belongs to its operator from then on.
TEST(Operators, TakeTheirProfileOver) {
  DrawingFixture f;
  // The make-up is fetched here because the profile has a different father after CreateClipping.
  VekISpecObject_var profile = f.AddView(0, 0, "Profile"), makeUp = profile->GetFather(), detail;
  f.factory->CreateClipping(profile, f.sheet->GetViews()[1], VekISpecObject::ClassId(),
                            reinterpret_cast<void**>(detail.Receive()));
  ASSERT_TRUE(detail);
  EXPECT_TRUE(profile->GetFather() == detail);
  // The old make-up must let go of the profile, or two owners would list it.
  EXPECT_FALSE(VekFields(makeUp).GetFeature("ViewList"));
}

// ---- Saving, and undo ----

TEST_F(TiedToAHole, AllOfItIsSavedWithTheDrawing) {
  VekIDrwDressUpFactory_var dressUp = view;
  VekIDftFactory_var patterns = document->GetSpecContainer();
  VekIDftHatchingPattern_var hatching = patterns->CreateHatchingPattern();
  hatching->SetAngle(60);
  dressUp->CreateAreaFill({VekMathPoint2D(0, 0), VekMathPoint2D(9, 0), VekMathPoint2D(0, 9)}, hatching);
  VekIDrwPictureFactory_var(view)->CreatePicture(Checkered(), 3, 4);
  // The second view becomes the reference of the first, to check after reopening that this link
  // was saved as well.
  VekIDftView_var(view)->SetReferenceView(VekIDftView_var(AddView(7, 8, "Reference")));

  VekUnicodeString partPath = testing::TempDir() + "hole.part",
                   path = testing::TempDir() + "dressed_up.drawing";
  // The part gets a file of its own before the drawing is saved, since the centre line in the
  // drawing points to a face of it.
  bracket.document->Save(partPath);
  document->Save(path);
  centerLine = nullptr;
  view = nullptr;
  sheet = nullptr;
  drawing = nullptr;
  factory = nullptr;
  document = nullptr;

  VekDocument_var reopened = VekDocument::Open(path);
  VekISheet_var again = VekGetDrawing(reopened)->GetSheets()[1];
  // Two views belong to the sheet from the start, so the view of the hole is the third and its
  // reference the fourth.
  ASSERT_EQ(4, again->GetViews().Size());
  VekIView_var saved = again->GetViews()[3];
  VekListValVekBaseUnknown_var areas, pictures, lines;
  saved->ListElements(VekIDrwAreaFill::ClassId(), areas);
  saved->ListElements(VekIDrwPicture::ClassId(), pictures);
  saved->ListElements(VekIDrwCenterLine::ClassId(), lines);
  ASSERT_EQ(1, areas.Size());
  ASSERT_EQ(1, pictures.Size());
  ASSERT_EQ(1, lines.Size());
  // The angle set before saving comes back through the area, which shows that the fill kept its
  // own pattern.
  EXPECT_EQ(60, VekIDrwHatchingPattern_var(VekIDrwAreaFill_var(areas[1])->GetPattern())->GetAngle());
  VekPixelImage_var image;
  EXPECT_EQ(S_OK, VekIDrwPicture_var(pictures[1])->GetPixelImage(image.Receive()));
  VekCell_var cell;
  // The tie to the face works from the reopened drawing too, not just the centre line's place on
  // the sheet.
  EXPECT_EQ(S_OK, VekIDrwConnector_var(VekFields(lines[1]).GetFeature("Connector"))->GetCell(cell));

  // Its reference still takes it along.
  VekIDftView_var(again->GetViews()[4])->SetPosition(17, 8);
  double x = 0, y = 0;
  VekIDftView_var(saved)->GetPosition(x, y);
  // The reference went from (7, 8) to (17, 8), a step of (10, 0), and the view follows from (100,
  // 100) to (110, 100).
  EXPECT_EQ(VekMathPoint2D(110, 100), VekMathPoint2D(x, y));
}

TEST_F(TiedToAHole, ElementsAreUndone) {
  // Counts every element of the view, whatever its type. At the start the centre line is the only
  // one.
  auto count = [&] {
    VekListValVekBaseUnknown_var all;
    view->ListElements(VekBaseUnknown::ClassId(), all);
    return all.Size();
  };
  // Creating the fill and removing the centre line form one step, so one Undo takes back both.
  VekUndoManager::Begin("Fill");
  VekIDrwAreaFill_var area = VekIDrwDressUpFactory_var(view)->CreateAreaFill(
      {VekMathPoint2D(0, 0), VekMathPoint2D(9, 0), VekMathPoint2D(0, 9)},
      VekIDftFactory_var(document->GetSpecContainer())->CreateColoringPattern());
  view->RemoveElement(VekISpecObject_var(centerLine));
  VekUndoManager::Commit();
  // One goes as one comes, so the count is 1 before, after and once undone. That is why the type
  // is checked after the undo.
  EXPECT_EQ(1, count());
  EXPECT_EQ(S_OK, VekUndoManager::Undo());
  ASSERT_EQ(1, count());
  VekListValVekBaseUnknown_var lines;
  view->ListElements(VekIDrwCenterLine::ClassId(), lines);
  EXPECT_EQ(1, lines.Size());
  EXPECT_EQ(S_OK, VekUndoManager::Redo());
  // The handle from before the undo must reach the restored fill, pattern included.
  EXPECT_TRUE(area->GetPattern());
}

}  // namespace
