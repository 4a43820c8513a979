/*
 * Shows the fillets of a body as coloured shapes in a scene and writes that scene to disk.
 * WriteHptReport hangs groups for the body, the three kinds of fillet and the lines under one
 * scene, and writes it a second time, reduced, when some fillet failed or was rejected. GetPrefix
 * chooses the folder and the start of the file names. The scene is built and destroyed within one
 * call.
 */
#include "preprocessing/fillet_report.h"

#include <cstdio>
#include <filesystem>

#include "platform/runtime/system.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/representations.h"
#include "startup/switches.h"

namespace {

struct Color {
  unsigned red, green, blue, opacity = 255;
};
constexpr Color kFailed{255, 0, 0}, kRepresented{0, 0, 255}, kRejected{255, 128, 0};
constexpr unsigned kOwnLook = VekInheritShow | VekInheritColor | VekInheritThickness;

// Null when the geometry has no visualisation or its representation is of another kind; the
// callers then leave it out.
Vek3DRep* GetShape(VekGeometry* geometry) {
  VekI3DGeoVisu_var visualisation = geometry;
  return visualisation ? VekSysDynamicCast<Vek3DRep>(visualisation->GetRep()) : nullptr;
}

Vek3DRep* WriteTag(VekGeometry& face, const VekMathPoint& place) {
  constexpr int kCentered = 4;
  const float position[] = {float(place.GetX()), float(place.GetY()), float(place.GetZ())};
  const VekUnicodeString tag = VekUnicodeString().BuildFromNum(int(face.GetPersistentTag()));
  Vek3DCustomRep* text = Vek3DCustomRep::CreateRep();
  text->AddGP(new Vek3DAnnotationTextGP(position, tag, kCentered), VekGraphicAttributeSet());
  return text;
}

// Null when there is none.
Vek3DBagRep* BuildFacesRep(const std::vector<VekFace*>& faces, const Color& color, bool withTags) {
  if (faces.empty()) return nullptr;
  Vek3DBagRep* set = Vek3DBagRep::CreateRep();
  set->SetInheritanceMode(kOwnLook | VekInheritOpacity | VekInheritLineType);
  set->SetColorRGBA(color.red, color.green, color.blue, color.opacity);
  for (VekFace* face : faces) {
    Vek3DRep* shape = GetShape(face);
    // A face without a shape gets no tag either, since the tag sits at the center of the shape's
    // box.
    if (!shape) continue;
    set->AddChild(*shape);
    if (withTags) set->AddChild(*WriteTag(*face, shape->GetBox().GetCenter()));
  }
  return set;
}

// A test run says where its files go. The name of its log must not lead elsewhere.
VekUnicodeString GetPrefix() {
  const std::string log = Switch::XTU_LOG_NAME.Text();
  const bool isName = log.find_first_of("/\\") == std::string::npos && log.find("..") == std::string::npos;
  if (!Switch::BRQ_XTU_IN || !Switch::XTU_LOG_NAME || !isName) return VekGetTempDirectory();
  // The file name follows directly, so a log called run1 gives run1_FILLETS_Body_Tag_7.hpt for a
  // body with tag 7.
  return (Switch::BRQ_XTU_TMP.Text() + Switch::BRQ_XTU_SLASH.Text() + log + "_").c_str();
}

void Write(VekRep* scene, const VekUnicodeString& path, const char* announcement) {
  if (std::filesystem::is_symlink(path.ToStdString())) return;  // anybody may leave one in a shared folder
  VekHptSetting setting;
  setting.SetLineic(1);
  // The path is printed only once the file is written; a failure is not passed on to the caller.
  if (SUCCEEDED(VekWriteHpt(scene, path, setting))) std::printf("%s%s\n", announcement, path.ConvertToChar());
}

}  // namespace

HRESULT WriteHptReport(VekBody* body, VekBody* lines, const FilletsOfBody& fillets) {
  // The arguments come before the switch, so a null body gives E_INVALIDARG even while the report
  // is off.
  if (!body || !lines) return E_INVALIDARG;
  if (!Switch::DRW_FILLET_DEBUG) return E_UNEXPECTED;
  Vek3DBagRep *scene = Vek3DBagRep::CreateRep(), *ofBody = Vek3DBagRep::CreateRep(),
              *ofLines = Vek3DBagRep::CreateRep();
  ofBody->SetInheritanceMode(kOwnLook | VekInheritOpacity);
  ofBody->SetTransparentMode(1);
  ofBody->SetColorRGBA(200, 200, 255, 1);
  ofBody->SetThickness(1);
  ofLines->SetInheritanceMode(kOwnLook);
  ofLines->SetThickness(1);
  ofLines->SetColor(244);
  if (Vek3DRep* shape = GetShape(body)) ofBody->AddChild(*shape);
  if (Vek3DRep* shape = GetShape(lines)) ofLines->AddChild(*shape);
  Vek3DBagRep* failed = BuildFacesRep(fillets.failed, kFailed, true);
  Vek3DBagRep* represented = BuildFacesRep(fillets.represented, kRepresented, false);
  Vek3DBagRep* rejected = BuildFacesRep(fillets.rejected, kRejected, true);
  // Groups without faces are null and are passed over here.
  for (Vek3DBagRep* part : {ofBody, failed, represented, rejected, ofLines})
    if (part) scene->AddChild(*part);

  const VekUnicodeString prefix = GetPrefix();
  const VekUnicodeString tag = VekUnicodeString().BuildFromNum(int(body->GetPersistentTag()));
  Write(scene, prefix + "FILLETS_Body_Tag_" + tag + ".hpt", " Fillet Hpt report generated : ");
  if (failed || rejected) {
    // The second file reuses the scene: without the lines and the represented fillets, the body is
    // left with the failed and rejected ones. What is taken out is destroyed here, as the scene no
    // longer holds it.
    for (Vek3DBagRep* part : {ofLines, represented}) {
      if (!part) continue;
      scene->RemoveChild(*part);
      part->Destroy();
    }
    Write(scene, prefix + "FILLETS_ERRORS_Body_Tag_" + tag + ".hpt", " Errors stored in file : ");
  }
  scene->Destroy();
  return S_OK;
}
