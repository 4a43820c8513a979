/*
 * Gathers the bodies that go into the line computation in one bag and shows them in a 3D viewer,
 * for debugging. Each Add picks a look, writes the describing texts and puts the body, or else its
 * representation, into the bag; Show hands over the whole bag, so it belongs after the last Add.
 * While bodies_ is empty, both do nothing.
 */
#include "view_result/body_window.h"

#include <random>

#include "platform/drafting/generation_protocol.h"
#include "platform/geometry/topology.h"
#include "platform/runtime/system.h"
#include "platform/visualisation/renders.h"
#include "preprocessing/topological_services.h"
#include "startup/alias.h"
#include "startup/switches.h"

BodyWindow::BodyWindow() {
  if (VekDevelopmentStage() && Switch::DRW_GEN_VISUAL_DEBUG) bodies_.Reset(Vek3DBagRep::CreateRep());
}

static VekUnicodeString Number(int value) {
  return VekUnicodeString().BuildFromNum(value);
}

// Fillets are yellow. A body without a colour of its own gets some, to be told from those beside it.
static VekVisPropertiesValues ChooseLook(const HlrBodyInput& input) {
  // Static, so that the colours go on from one body to the next instead of starting again. The
  // engine has its default seed, so each run of the program draws the same sequence.
  static std::minstd_rand random;
  std::uniform_int_distribution<unsigned> component(55, 254);
  VekVisPropertiesValues look = input.solid->VisualProperties.value_or(VekVisPropertiesValues());
  unsigned red = 0, green = 0, blue = 0;
  if (input.type & HlrBodyInput::kFillet)
    look.SetColor(255, 255, 0);
  else if (FAILED(look.GetColor(red, green, blue)))
    look.SetColor(component(random), component(random), component(random));
  return look;
}

static VekUnicodeString NameOf(const HlrBodyInput& input) {
  if (input.type & HlrBodyInput::kFillet) return "Fillets";
  const VekBaseUnknown_var& source = input.solid->LinkableFeature;
  VekUnicodeString name = GetAliasOf(source);
  // Without an alias the class name of the feature is taken, if there is a feature.
  if (name.IsEmpty() && source) name = source->GetImpl(0)->IsA();
  if (const VekIDftPublicGenRequest_var request = source)
    name += VekUnicodeString(" (") + request->GetImpl(1)->IsA() + ")";
  return name;
}

static VekListValVekUnicodeString Describe(const HlrBodyInput& input, const VekVisPropertiesValues& look) {
  const VekDrwSolStruct& solid = *input.solid;
  VekListValVekUnicodeString texts;
  texts.Append(NameOf(input));
  // Only a body that is not temporary shows its tag; a solid with nothing but a representation
  // gets neither text.
  if (solid.BodyClass == VekDrwSolStruct::kTemporary)
    texts.Append(" TmpGeom");
  else if (solid.Body)
    texts.Append(VekUnicodeString("Zul tag = ") + Number(int(solid.Body->GetPersistentTag())));
  unsigned red = 0, green = 0, blue = 0, value = 0;
  if (SUCCEEDED(look.GetColor(red, green, blue)))
    texts.Append(VekUnicodeString(" Color=[") + Number(red) + "," + Number(green) + "," + Number(blue) + "]");
  if (SUCCEEDED(look.GetLineType(value))) texts.Append(VekUnicodeString(" Linetype=[") + Number(value) + "]");
  if (SUCCEEDED(look.GetWidth(value))) texts.Append(VekUnicodeString(" Width=[") + Number(value) + "]");
  return texts;
}

void BodyWindow::Add(const HlrBodyInput& input) {
  auto* bag = dynamic_cast<Vek3DBagRep*>(bodies_.Get());
  if (!bag) return;
  const VekVisPropertiesValues look = ChooseLook(input);
  // Holds the addresses of the placement and of look, so both must outlive the calls below.
  const DebugLook shown{&input.placement, &look, Describe(input, look)};
  if (input.solid->Body)
    VekCreateHptFromBody(input.solid->Body, *bag, shown);
  else
    VekCreateHptFromRep(dynamic_cast<Vek3DRep*>(input.solid->Rep.Get()), *bag, shown);
}

void BodyWindow::Show() {
  if (auto* bag = dynamic_cast<Vek3DBagRep*>(bodies_.Get())) Vek3DNavigationViewer().ShowBag(bag);
}
