/*
 * Draws a 3D group in a temporary viewer of its own, seen obliquely on white, and writes what it
 * grabs as a PNG into the temporary directory. The group is in the viewer only for the duration of
 * the call.
 */
#include <cstdio>
#include <fstream>

#include "platform/runtime/system.h"
#include "platform/visualisation/capture.h"
#include "platform/visualisation/painter.h"
#include "platform/visualisation/renders.h"

void Vek3DNavigationViewer::ShowBag(Vek3DBagRep* bag) {
  constexpr int kSide = 800, kShadedWithEdges = 3;
  static int count = 0;
  if (!bag || bag->IsInvalid()) return;
  const Vek3DViewer_var viewer = new Vek3DViewer(nullptr, "Preview", 0, kSide, kSide);
  viewer->SetBackgroundColor(1, 1, 1);
  viewer->SetViewMode(kShadedWithEdges);
  // Both directions are perpendicular, as 1 + 1 - 2 = 0, so neither has to be corrected for the
  // other.
  viewer->GetMain3DViewpoint()->SetSightDirection(VekMathVector(1, 1, -1));
  viewer->GetMain3DViewpoint()->SetUpDirection(VekMathVector(1, 1, 2));
  viewer->AddRep(bag);
  viewer->ReframeOn(bag->GetBoundingElement());
  VekCaptureViewer capture(viewer, 1);
  capture.SetCaptureViewerViewport(0, 0, kSide, kSide);
  const VekPixelImage_var image = capture.GrabTiledViewer(kSide, kSide);
  viewer->RemoveRep(bag);
  const std::string path =
      VekGetTempDirectory().ToStdString() + "preview_" + std::to_string(++count) + ".png";
  if (image && std::ofstream(path, std::ios::binary) << vek::EncodePng(*image))
    std::fprintf(stderr, "%s shows what is being debugged.\n", path.c_str());
}
