// The tree of places that an update goes through.
#include "links/scanned_tree.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/examples.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/products/assembly.h"
#include "tests/support/drawings.h"
#include "tests/support/generated.h"
#include "tests/support/products.h"

using testing::ElementsAre;

namespace {

using Path = VekListValVekIPrdObject_var;
using Node = VekIDftGenUpdateBufferNode_var;

// A group that holds the assembly twice.
struct ScannedTreeTest : testing::Test {
  // Puts an instance under the top product without moving it. The initialisers of left and right
  // call this, so top has to be declared before them.
  VekIPrdObject_var Place(const VekIPrdObject_var& reference) {
    return VekProductServices::AddInstance(top, reference, VekMathTransformation());
  }
  // Without a filter each place is accepted. The tree is rooted at top, so paths given to it begin
  // with an instance directly below top, such as left or right.
  VekHandle<VekDftGenUpdateBufferTreeImpl> MakeTree(
      const VekDftGenUpdateBufferTreeImpl::FilterResults* filter = nullptr) {
    return new VekDftGenUpdateBufferTreeImpl(top, nullptr, view, nullptr, filter);
  }
  // The object to generate and the absolute path are both derived from the same argument, so they
  // name one place. Each call makes a new request, even for a path used before; the tests need
  // this to tell the same request from an equal one.
  VekIDftGenRequestWithMatrix_var Request(const Path& path) {
    VekIDftGenRequestFactory_var factory;
    VekCreateVekIDftGenRequestFactory(factory.Receive());
    VekIDftGenRequestWithMatrix_var request;
    factory->CreateGenRequestWithMatrix(request);
    request->SetGenRequest(FindOccurrence(top, path));
    request->SetAbsolutePathOfInstances(&path);
    return request;
  }
  VekIHlrView_var MakeView() { return GenerationOf(drawing.AddView(100, 100, "View")); }

  // Members are initialised in this order, and it matters: top needs the assembly's document, left
  // and right need top, and the view needs the drawing.
  Assembly assembly;
  VekIPrdObject_var top = VekProductServices::CreateProduct(assembly.document, "Top");
  // Both refer to the same product, so one bracket instance stands at two places, left/bracket and
  // right/bracket, which the tree has to keep apart.
  VekIPrdObject_var left = Place(assembly.root), right = Place(assembly.root);
  DrawingFixture drawing;
  VekIHlrView_var view = MakeView();
};

// What a workspace filter selected.
class Selected : public VekIWSPPVSResult {
 public:
  // Each inner list is one path from the root product down to the selected part, the root
  // included.
  explicit Selected(std::vector<std::vector<VekIPLMComponent_var>> paths) : paths_(std::move(paths)) {}
  // Builds new lists on each call and leaves paths_ as it is, so one result can serve several
  // filters, as good does below.
  HRESULT GetComponentPaths(VekListPtr<VekListPtrVekIPLMComponent>& paths) override {
    for (const auto& path : paths_) {
      paths.Append(new VekListPtrVekIPLMComponent);
      for (const VekIPLMComponent_var& component : path) {
        VekIPLMComponent* handedOut = nullptr;
        component.GiveTo(&handedOut);
        // These lists count from 1, so the index Size() is the path that was just appended.
        paths[paths.Size()]->Append(handedOut);
      }
    }
    return S_OK;
  }
  // This and the next method only refuse, so a tree that takes this result has to manage with the
  // component paths alone.
  HRESULT GetElementsToOpen(VekListPtrVekIAdpPLMIdentificator&) override { return E_NOTIMPL; }
  HRESULT GetUpdateStamp(int*) override { return E_NOTIMPL; }

 private:
  std::vector<std::vector<VekIPLMComponent_var>> paths_;
};

// Goes from the node to its linkable object and reads the alias there, without asking the tree.
// That is why it can still be used after the tree was reset.
std::string NameOf(const Node& node) {
  VekBaseUnknown_var link;
  node->GetLinkableObject(link);
  return VekIAlias_var(link)->GetAlias().ToStdString();
}

}  // namespace

TEST_F(ScannedTreeTest, PlacesAreMadeOnce) {
  auto tree = MakeTree();
  Node first, again, inOther, wrong;
  EXPECT_EQ(tree->InsertPath({left, assembly.bracket}, first), S_OK);
  EXPECT_EQ(tree->InsertPath({left, assembly.bracket}, again), S_OK);
  EXPECT_EQ(tree->InsertPath({right, assembly.bracket}, inOther), S_OK);
  // The same path leads back to the same node, while the same bracket reached through right gets
  // one of its own: the path identifies a place, not the last instance in it.
  EXPECT_EQ(first, again);
  EXPECT_FALSE(first == inOther);
  EXPECT_EQ(NameOf(first), "Bracket.1");
  EXPECT_EQ(tree->InsertPath({assembly.bracket}, wrong), E_INVALIDARG) << "it does not stand in the root";
  // The path is counted from the root even though a node is given. {right, bracket} does not lead
  // through first and is refused; {left, bracket} ends exactly at first, so first itself is
  // returned.
  EXPECT_EQ(tree->InsertPathUnder(first, {right, assembly.bracket}, wrong), E_INVALIDARG);
  EXPECT_EQ(tree->InsertPathUnder(first, {left, assembly.bracket}, wrong), S_OK);
  EXPECT_EQ(wrong, first);

  VekBaseUnknown_var root;
  tree->GetRootNode(root);
  Node rootNode = root, child;
  // left got its node when the paths were inserted, hence S_FALSE. The bolt is no child of top,
  // hence an error.
  EXPECT_EQ(rootNode->AddChild(nullptr, left, child), S_FALSE);
  EXPECT_EQ(rootNode->AddChild(nullptr, assembly.firstBolt, child), E_FAIL);
  VekListValVekBaseUnknown* children = nullptr;
  // A node without children answers with an error and not with an empty list.
  EXPECT_EQ(first->GetChildren(&children), E_FAIL);
  EXPECT_EQ(rootNode->GetChildren(&children), S_OK);
  // The caller owns the returned list. It has two entries, left and right, although left was part
  // of two insertions.
  std::unique_ptr<VekListValVekBaseUnknown> owned(children);
  EXPECT_EQ(children->Size(), 2);

  tree->Reset();
  // The old list belongs to owned, so the pointer is cleared before it is passed again. After the
  // reset there is still a root node, but it has no children.
  children = nullptr;
  tree->GetRootNode(root);
  EXPECT_EQ(Node(root)->GetChildren(&children), E_FAIL);
  EXPECT_EQ(NameOf(first), "Bracket.1") << "a node outlives its tree";
}

TEST_F(ScannedTreeTest, RequestsAreFiledOnce) {
  auto tree = MakeTree();
  Node node, none;
  const Path path{left, assembly.firstBolt};
  VekIDftGenRequestWithMatrix_var request = Request(path);
  EXPECT_EQ(tree->AddGenRequest(request, node), S_OK);
  // Filing the same request again is no error, but it gives no node back. A different request for
  // the same object is refused by the node below.
  EXPECT_EQ(tree->AddGenRequest(request, none), S_FALSE);
  EXPECT_FALSE(none);
  EXPECT_EQ(node->AddGenRequest(Request(path)), E_FAIL) << "it generates the same object";
  EXPECT_EQ(tree->AddGenRequest(Request({left}), none), S_OK);
  EXPECT_EQ(tree->FindNodeForGenRequest(nullptr, none = nullptr), E_INVALIDARG);

  VekIDftGenUpdateBufferTree::Requests all, unprocessed;
  tree->GetAllGenRequests(all);
  EXPECT_EQ(all.Size(), 2);
  // Two requests are filed, one for the bolt and one for left. Excluding the first leaves it filed
  // but no longer unprocessed, so only one remains to be done.
  VekIDftGenRequestWithMatrixInternal_var(request)->SetExcluded();
  tree->GetAllUnprocessedGenRequests(unprocessed);
  EXPECT_EQ(unprocessed.Size(), 1);
}

TEST_F(ScannedTreeTest, UncutParts) {
  VekIPrdObject_var bracket;
  // The attribute is set on the reference product and not on the instance, and the node of the
  // instance has to find it there. It is set before the tree is made.
  assembly.bracket->GetReference(VekIPrdObject::ClassId(), bracket.ReceiveAny());
  VekProductServices::SetAttribute(bracket, "V_SupplierName", "DRW_Uncut");
  auto tree = MakeTree();
  Node uncut, cut;
  tree->InsertPath({left, assembly.bracket}, uncut);
  tree->InsertPath({left, assembly.base}, cut);
  EXPECT_EQ(uncut->GetUncutInSections(), 0);
  EXPECT_EQ(cut->GetUncutInSections(), -1);
}

// What is said of the whole holds for its parts.
TEST_F(ScannedTreeTest, ColoursComeFromAbove) {
  auto colour = [](unsigned red) {
    VekVisPropertiesValues values;
    // The last argument decides whether a value is passed on to the node: colour and width are set
    // with 1 and arrive, the line type below is set with 0 and does not.
    values.SetColor(red, 0, 0, 1);
    return values;
  };
  VekVisPropertiesValues wide;
  wide.SetWidth(3, 1);
  wide.SetLineType(4, 0);
  VekProductServices::SetLooks(left, colour(200));
  VekProductServices::SetLooks(assembly.bracket, colour(100) + wide);
  auto tree = MakeTree();
  tree->InitGraphicalPropertiesServices();
  // The colour of left wins over that of its bracket, 200 over 100, but left sets no width, so the
  // bracket keeps its 3. Under right, which sets nothing, the same bracket keeps its own 100.
  struct {
    Path path;
    unsigned red, width;
  } cases[] = {{{left}, 200, 0},
               {{left, assembly.bracket}, 200, 3},
               {{right, assembly.bracket}, 100, 3},
               {{right}, 0, 0}};
  for (const auto& c : cases) {
    Node node;
    EXPECT_EQ(tree->InsertPath(c.path, node), S_OK);
    VekVisPropertiesValues values;
    // Red and width start at 0 so that a place without looks, such as right, compares equal to the
    // zeros in the table.
    unsigned red = 0, green, blue, width = 0, lineType = 0;
    EXPECT_EQ(node->GetVisProperties(values), S_OK);
    values.GetColor(red, green, blue);
    values.GetWidth(width);
    EXPECT_EQ(red, c.red);
    EXPECT_EQ(width, c.width);
    EXPECT_NE(values.GetLineType(lineType), S_OK) << "it is for the instance itself";
  }
}

TEST_F(ScannedTreeTest, WorkspaceFilters) {
  // Takes out what was logged earlier, so the count of the first case starts at zero. The call in
  // the loop does the same for the cases that follow.
  VekTakeErrorLog();
  // The first path begins at top, the root of the tree; the second begins at the assembly, which
  // is another product.
  VekIWSPPVSResult_var good = new Selected({{top, left, assembly.bracket}}),
                       foreign = new Selected({{assembly.root, assembly.bracket}});
  VekDftGenUpdateBufferTreeImpl::FilterResults selected{good}, spoilt{good, foreign};
  struct {
    const char* name;
    const VekDftGenUpdateBufferTreeImpl::FilterResults* filter;
    HRESULT bracket, group, other;
    // With one part selected, left passes too because it lies on the way to the bracket, while the
    // same bracket under right is left out. One foreign result spoils the whole filter: even the
    // path that good selected is refused, and three errors are logged.
    std::size_t logged;
  } cases[] = {{"none", nullptr, S_OK, S_OK, S_OK, 0},
               {"one part", &selected, S_OK, S_OK, S_FALSE, 0},
               {"one result of another product", &spoilt, S_FALSE, S_FALSE, S_FALSE, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each case needs a new tree, since S_FALSE would also be the answer for a request filed
    // before.
    auto tree = MakeTree(c.filter);
    EXPECT_EQ(VekTakeErrorLog().size(), c.logged);
    Node bracket, group, other;
    EXPECT_EQ(tree->AddGenRequest(Request({left, assembly.bracket}), bracket), c.bracket);
    EXPECT_EQ(tree->AddGenRequest(Request({left}), group), c.group);
    EXPECT_EQ(tree->AddGenRequest(Request({right, assembly.bracket}), other), c.other);
  }
}
