// Links of 2D elements out of the drawing.
#include "links/external_link.h"

#include <gtest/gtest.h>

#include "host/examples.h"
#include "interfaces/view_feature.h"
#include "links/link_listeners.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

namespace {

// Checks the feature that links a generated 2D element to products and part features outside the
// drawing. The fixture builds an assembly and a drawing, and puts one link feature into the
// drawing. To and ToHole wrap objects as linkable objects, which the tests hand to the feature and
// then read back as products, features or placements. The tests also change the hole or redirect a
// link from outside, and check when the feature notices.
struct ExternalLinkTest : testing::Test {
  // The external data is created at once, so a test can set links on the result without further
  // preparation.
  VekISpecObject_var Make() {
    VekISpecObject_var made =
        VekCreateEarlySpec("VekDrwExternalLink", "VekDrwExternalLink", drawing.document->GetSpecContainer());
    VekIDftGenExternalLink_var(made)->CreateExternalData(true);
    return made;
  }
  VekIDftLinkableObject_var To(const VekBaseUnknown_var& object) {
    VekIDftLinkableObject_var made;
    VekDfsLinksToolbox::BuildDftLink(object, made.Receive());
    return made;
  }
  // The hole, as it is seen in the assembly.
  VekIDftLinkableObject_var ToHole() {
    // The hole belongs to the part, so the occurrence of the bracket is passed along. That is how
    // GetLinkedFeatures can later name the bracket as its product.
    VekIDftLinkableObject_var made;
    VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(assembly.bracketPart.hole),
                                        VekIProduct_var(bracket), nullptr, made.Receive());
    return made;
  }

  Assembly assembly;
  DrawingFixture drawing;
  VekBaseUnknown_var bracket = FindOccurrence(assembly.root, {assembly.bracket}),
                     bolt = FindOccurrence(assembly.root, {assembly.firstBolt});
  // Members are initialised in the order of their declaration. Make needs the drawing, and the
  // occurrences above need the assembly, so both have to stay ahead.
  VekISpecObject_var feature = Make();
  VekIDftGenExternalLink_var link = feature;
};

}  // namespace

TEST_F(ExternalLinkTest, KindAndFlagShareAWord) {
  for (int kind : {0, 1, 2, 3}) {
    SCOPED_TRACE(kind);
    // The flag is written before the kind and read after it. A SetLinkKind that cleared the flag
    // would show at kinds 1 and 3, where it is on.
    EXPECT_EQ(link->SetFlag(kind % 2), S_OK);
    EXPECT_EQ(link->SetLinkKind(kind), S_OK);
    EXPECT_EQ(link->IsFlagSet(), kind % 2 ? S_OK : S_FALSE);
    // Starts at a value that is no tested kind, so an output left unwritten fails the comparison.
    int read = -1;
    EXPECT_EQ(link->GetLinkKind(&read), S_OK);
    EXPECT_EQ(read, kind);
  }
}

TEST_F(ExternalLinkTest, ProductsAndFeatures) {
  // A product link is accepted only as long as no linked objects are set, so this has to come
  // before SetLinkedObjects.
  EXPECT_EQ(link->SetProductLink(To(bolt)), S_OK);
  EXPECT_EQ(link->GetProduct(), bolt);
  EXPECT_EQ(link->SetLinkedObjects(ToHole(), To(bracket)), S_OK);
  EXPECT_EQ(link->SetProductLink(To(bracket)), E_ACCESSDENIED) << "it leads to objects now";
  VekISpecObject_var first;
  VekIProduct_var firstProduct, secondProduct;
  EXPECT_EQ(
      link->GetLinkedFeatures(first.Receive(), 0, nullptr, firstProduct.Receive(), secondProduct.Receive()),
      S_OK);
  EXPECT_EQ(first, assembly.bracketPart.hole);
  EXPECT_EQ(firstProduct, bracket);
  // The second object is the bracket itself, while the first product is the one in which the hole
  // is seen. Here both are the same occurrence.
  EXPECT_EQ(secondProduct, bracket);
  EXPECT_EQ(link->CheckLinks(), S_OK);

  VekIDftLinkableObject_var further;
  // Until a second link is set, both the question and the getter fail.
  EXPECT_EQ(link->HasSecondLink2(), E_FAIL);
  EXPECT_EQ(link->GetSecondLink2(further.Receive(), 0), E_FAIL);
  EXPECT_EQ(link->SetSecondLink2(To(bolt)), S_OK);
  EXPECT_EQ(link->GetSecondLink2(further.Receive(), 0), S_OK);
  EXPECT_EQ(further->GetLinkedObject(0), bolt);
}

TEST_F(ExternalLinkTest, FollowsItsFeature) {
  link->SetLinkedObjects(ToHole(), nullptr);
  // The stamp is recorded before the hole changes. The new diameter and the update of the part
  // then have to put the feature out of date.
  link->SetFeatureStamp(assembly.bracketPart.hole->GetUpdateStamp());
  feature->SetUpToDate(true);
  EXPECT_TRUE(feature->IsUpToDate());
  VekFields(assembly.bracketPart.hole).SetDouble("Diameter", 7);
  assembly.bracketPart.Update();
  EXPECT_FALSE(feature->IsUpToDate());
}

TEST_F(ExternalLinkTest, PlacementsAreKeptOnce) {
  link->SetLinkedObjects(ToHole(), nullptr);
  VekBaseUnknown_var first, again, other;
  auto add = [&](const char* name, VekBaseUnknown_var& out) {
    // The link to the hole is built again for each call, so a placement has to be recognised by
    // its target and name, not by the link object passed in.
    return link->AddTransfoStable(ToHole(), name, VekBaseUnknown::ClassId(), out.ReceiveAny(), nullptr);
  };
  EXPECT_EQ(add("Copy.1", first), S_OK);
  EXPECT_EQ(add("Copy.1", again), S_OK);
  EXPECT_EQ(add("Copy.2", other), S_OK);
  EXPECT_EQ(first, again);
  EXPECT_FALSE(first == other);
  // Go by the answers, not by the name: S_OK means that everything matches, S_FALSE that something
  // differs. Product, hole and "Copy.1" match, while another product or "Copy.2" does not,
  // although that placement was added too.
  EXPECT_EQ(link->IsDifferentFrom(To(bracket), ToHole(), ToHole(), "Copy.1"), S_OK);
  EXPECT_EQ(link->IsDifferentFrom(To(bracket), ToHole(), ToHole(), "Copy.2"), S_FALSE);
  EXPECT_EQ(link->IsDifferentFrom(To(bracket), ToHole(), nullptr, ""), S_FALSE);
  EXPECT_EQ(link->IsDifferentFrom(To(bolt), ToHole(), ToHole(), "Copy.1"), S_FALSE);
  EXPECT_EQ(link->IsDifferentFromLink(link), S_OK);
  // A new feature without links gives E_FAIL, not S_FALSE.
  EXPECT_EQ(link->IsDifferentFromLink(VekIDftGenExternalLink_var(Make())), E_FAIL);
}

// A view whose reference is led elsewhere forgets what its links were resolved to.
TEST_F(ExternalLinkTest, ListenersTellTheView) {
  const VekIHlrView_var view = GenerationOf(drawing.AddView(100, 100, "View"));
  VekIDftGenViewLinks_var links;
  view->GetViewLinks(links.Receive());
  links->AddPositiveLink(bolt);
  VekIDftGenListener_var listener;
  ASSERT_EQ(VekDftGenListenerServices::VekGetDftGenViewLinksListener(listener.Receive()), S_OK);
  EXPECT_EQ(listener->AddObserver(nullptr), E_INVALIDARG);

  // From here on the test works with the feature that the view made for the bolt, in place of the
  // one from the fixture.
  feature = VekIHlrViewLists_var(view)->AddProduct(To(bolt));
  link = feature;
  ASSERT_TRUE(link);
  EXPECT_EQ(link->GetProduct(), bolt);
  VekISpecAttrAccess_var access = feature;
  // Redirects the attribute directly, past the link interface, so the link goes on answering with
  // the product it had resolved.
  VekDfsLinksToolbox::SetExternalObject(To(bracket), access, access->GetAttrKey("Product"));
  EXPECT_EQ(link->GetProduct(), bolt) << "kept until somebody tells";

  EXPECT_EQ(listener->AddObserver(view), S_OK);
  // This change reaches the view through the listener, and the link then resolves its attribute
  // again.
  links->SetReferenceFeature(bracket, false);
  EXPECT_EQ(link->GetProduct(), bracket);
  // The listener comes from a service and not from the view, so the view is taken off again before
  // the test ends.
  EXPECT_EQ(listener->RemoveObserver(view), S_OK);
}
