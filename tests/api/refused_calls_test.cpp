// What cannot be done leaves drawing and model as they were.
#include <gtest/gtest.h>

#include <functional>

#include "interfaces/view_creation.h"
#include "platform/annotation/texts.h"
#include "platform/features/services.h"
#include "platform/products/choices.h"
#include "platform/products/components.h"
#include "platform/products/occurrences.h"
#include "tests/support/front_view.h"
#include "tests/support/products.h"

namespace {

struct RefusedCalls : testing::Test, FrontViewFixture {
  static VekIDftLinkableObject_var LinkTo(const VekBaseUnknown_var& product) {
    VekIDftLinkableObject_var link;
    VekDfsLinksToolbox::BuildDftLink(product, link.Receive());
    return link;
  }
  RefusedCalls() { sources->Add(0, LinkTo(assembly.root)); }
  std::string Read() const {
    std::string content = VekFeatureContainer_var(document->GetSpecContainer())->Dump();
    for (const VekContainer_var& container : assembly.document->GetContainers()) content += container->Save();
    return content + std::to_string(document->GetResultContainer()->ListMembersHere("VekGeometry").Size());
  }
  struct Call {
    const char* name;
    std::function<HRESULT()> make;
  };
  void ExpectRefused(const std::vector<Call>& calls) {
    for (const Call& call : calls) {
      SCOPED_TRACE(call.name);
      const std::string before = Read();
      EXPECT_TRUE(FAILED(call.make()));
      const std::string after = Read();
      EXPECT_TRUE(after == before) << after.substr(0, after.find('\0'));
    }
  }

  const Assembly elsewhere;
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl, none = new VekIUnknownListImpl;
  const double kNan = std::nan("");
  const VekMathPlane flat{VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(kNan, 0, 1)};
};

TEST_F(RefusedCalls, OfTheFactoryMakeNoView) {
  VekIDftView_var view;
  const auto out = [&] { return view.Receive(); };
  VekIDftView* nobody = nullptr;
  ExpectRefused({
      {"front view nowhere",
       [&] { return views->CreateFrontView(kNan, 0, Front(), sources, out(), "", 1, nullptr, 0); }},
      {"front view in no plane",
       [&] { return views->CreateFrontView(0, 0, flat, sources, out(), "", 1, nullptr, 0); }},
      {"isometric view of nothing",
       [&] { return views->CreateIsometricView(0, 0, Front(), none, out(), "", 1, nullptr); }},
      {"projection at the eye",
       [&] {
         return views->CreateProjectionView(0, 0, {0, 1, 0}, front, out(), "", 1, nullptr, nullptr, 0);
       }},
      {"projection nowhere",
       [&] {
         return views->CreateProjectionView(kNan, 0, {1, 0, 0}, front, out(), "", 1, nullptr, nullptr, 0);
       }},
      {"projection of nobody",
       [&] {
         return views->CreateProjectionView(0, 0, {1, 0, 0}, nobody, out(), "", 1, nullptr, nullptr, 0);
       }},
      {"section along a point",
       [&] {
         return views->CreateSectionView(0, 0, 0, {{5, 5}, {5, 5}}, {1, 0, 0}, front, out(), "", 1, nullptr,
                                         0);
       }},
      {"section along no numbers",
       [&] {
         return views->CreateSectionView(0, 0, 0, {{5, kNan}, {5, 5}}, {1, 0, 0}, front, out(), "", 1,
                                         nullptr, 0);
       }},
      {"section looking nowhere",
       [&] {
         return views->CreateSectionView(0, 0, 0, {{5, 0}, {5, 50}}, {kNan, 0, 0}, front, out(), "", 1,
                                         nullptr, 0);
       }},
      {"section of an unknown kind",
       [&] {
         return views->CreateSectionView(0, 0, 9, {{5, 0}, {5, 50}}, {1, 0, 0}, front, out(), "", 1, nullptr,
                                         0);
       }},
      {"detail without size",
       [&] {
         return views->CreateDetailViewFromCircle(0, 0, 0, {5, 5}, 0, front, out(), "", 1, nullptr, 0);
       }},
      {"detail nowhere",
       [&] {
         return views->CreateDetailViewFromCircle(0, 0, 0, {kNan, 5}, 5, front, out(), "", 1, nullptr, 0);
       }},
      {"detail that crosses itself",
       [&] {
         return views->CreateDetailViewFromPolygon(0, 0, 0, {{0, 0}, {9, 9}, {9, 0}, {0, 9}}, front, out(),
                                                   "", 1, nullptr, 0);
       }},
      {"section from a plane that is none",
       [&] {
         return views->CreateSectionViewFromSketch(0, 0, 0, &flat, nullptr, {0, 1, 0}, sources, out(), "", 1,
                                                   nullptr);
       }},
      {"section in a plane, looking nowhere",
       [&] {
         const VekMathPlane cut = Front();
         return views->CreateSectionViewFromSketch(0, 0, 0, &cut, nullptr, {kNan, 1, 0}, sources, out(), "",
                                                   1, nullptr);
       }},
      {"section in a plane, standing nowhere",
       [&] {
         const VekMathPlane cut = Front();
         return views->CreateSectionViewFromSketch(kNan, 0, 0, &cut, nullptr, {0, 1, 0}, sources, out(), "",
                                                   1, nullptr);
       }},
      {"clipping by nothing",
       [&] {
         return views->CreateClippingViewFromSketch(0, 0, 0, assembly.root, nullptr, sources, out(), "", 1,
                                                    nullptr);
       }},
      {"side that there is not",
       [&] { return views->CreateUnfoldedViewFromReference(0, 0, 99, front, out(), "", 1, nullptr, 0); }},
      {"side nowhere",
       [&] {
         return views->CreateUnfoldedViewFromReference(kNan, kNan, 2, front, out(), "", 1, nullptr, 0);
       }},
  });
}

TEST_F(RefusedCalls, LeaveTheViewAsItWas) {
  const VekIDftGenViewModification_var change = VekGetGenerated<VekIDftGenViewModification>(front);
  const VekIDftGenerSpec_var spec = VekGetGenerated<VekIDftGenerSpec>(front);
  const VekIDftGenView_var generation = VekGetGenerated<VekIDftGenView>(front);
  const VekIDftGenMultiFilteredView_var filters = VekGetGenerated<VekIDftGenMultiFilteredView>(front);
  const VekIGenerSpec_var parameters = front;
  const VekIDftView_var sheetsOwn = sheet->GetViews()[1];
  const VekIDftLinkableObject_var bolt = LinkTo(FindOccurrence(assembly.root, {assembly.firstBolt}));
  const VekBaseUnknown_var foreign = VekChoiceServices::AddFilter(
      elsewhere.root, "Foreign", {FindOccurrence(elsewhere.root, {elsewhere.firstBolt})},
      VekFilterKind::kAdvanced);
  const VekIDrwText_var note = VekIAnnBaseFactory_var(front)->CreateText(20, 30, "Note");
  ExpectRefused({
      {"text nowhere", [&] { return note->SetPosition(kNan, 5); }},
      {"text at no angle", [&] { return VekIDrwAnnotation_var(note)->SetAngle(kNan); }},
      {"plane that is none", [&] { return generation->SetProjectionPlane(&flat); }},
      {"break nowhere", [&] { return change->AddBreak({kNan, 0}, {9, 0}, 0, true, true); }},
      {"break in unknown direction", [&] { return change->AddBreak({5, 0}, {9, 0}, 7, true, true); }},
      {"clipping by two points", [&] { return change->ClipByPolygon(0, {{0, 0}, {9, 9}}, true); }},
      {"clipping by no numbers", [&] { return change->ClipByPolygon(0, {{0, kNan}, {9, 9}, {0, 9}}, true); }},
      {"clipping that crosses itself",
       [&] { return change->ClipByPolygon(0, {{0, 0}, {9, 9}, {9, 0}, {0, 9}}, true); }},
      {"clipping by a point", [&] { return change->ClipByCircle(0, {0, 0}, 0, true); }},
      {"clipping nowhere", [&] { return change->ClipByCircle(0, {kNan, 0}, 5, true); }},
      {"clipping of an unknown kind", [&] { return change->ClipByCircle(9, {0, 0}, 5, true); }},
      {"breakout by two points",
       [&] { return change->AddBreakoutFromPolygon({{0, 0}, {9, 9}}, Front(), true); }},
      {"breakout to no plane",
       [&] { return change->AddBreakoutFromPolygon({{0, 0}, {9, 9}, {0, 9}}, flat, true); }},
      {"box of no numbers",
       [&] { return change->SetBox3D({kNan, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}, true); }},
      {"flat box", [&] { return change->SetBox3D({}, {9, 0, 0}, {0, 9, 0}, {}, true); }},
      {"box along one line", [&] { return change->SetBox3D({}, {9, 0, 0}, {5, 0, 0}, {0, 0, 9}, true); }},
      {"mode of a box that there is not", [&] { return change->SetBox3DClipping(0, 0); }},
      {"copy of a box that there is not", [&] { return change->CopyBox3DTo(front, true); }},
      {"removal of a box that there is not", [&] { return change->RemoveBox3D(); }},
      {"removal of breaks that there are not", [&] { return change->RemoveBreakView(true); }},
      {"sources of two products",
       [&] {
         const VekHandle<VekIUnknownListImpl> mixed = new VekIUnknownListImpl;
         mixed->Add(0, bolt);
         mixed->Add(1, LinkTo(elsewhere.root));
         return change->ReplaceLinks(mixed, true);
       }},
      {"no sources", [&] { return change->ReplaceLinks(none, true); }},
      {"origin of a sheet's own view", [&] { return change->ChangeCreationOrigin(sheetsOwn, true); }},
      {"changes for a sheet's own view", [&] { return change->CopyGraphicOverloadsTo(sheetsOwn, true); }},
      {"breakouts that there are not", [&] { return change->CopyBreakoutsTo(VekIView_var(front), true); }},
      {"no plane", [&] { return change->ChangeProjectionPlane(flat, true, false); }},
      {"no properties", [&] { return change->SetGenerationProperties(nullptr, true); }},
      {"foreign filter", [&] { return filters->ApplyComponentFilters(foreign, true); }},
      {"filter that is none", [&] { return filters->ApplyComponentFilters(front, true); }},
      {"removal of filters that there are not", [&] { return filters->RemoveFilters(true); }},
      {"axis system that is none", [&] { return spec->SetAxisSystem(nullptr); }},
      {"clipping object that is none", [&] { return spec->Set3DClippingObject(nullptr); }},
      {"clipping by a bolt", [&] { return parameters->Set3DClippingElement(bolt); }},
      {"removal of a clipping that there is not", [&] { return spec->Remove3DClipping(); }},
      {"position nowhere", [&] { return front->SetPosition(kNan, 5); }},
      {"no scale", [&] { return front->SetScale(0); }},
      {"negative scale", [&] { return front->SetScale(-2); }},
      {"scale that is no number", [&] { return front->SetScale(kNan); }},
      {"angle that is no number", [&] { return front->SetAngle(kNan); }},
      {"view beside itself", [&] { return front->SetReferenceView(front); }},
      {"box points of no numbers",
       [&] { return generation->SetBox3DPoints({kNan, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}); }},
  });
  EXPECT_TRUE(IsUpToDate(front));
}

}  // namespace
