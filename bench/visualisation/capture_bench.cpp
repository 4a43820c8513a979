#include <benchmark/benchmark.h>

#include "platform/visualisation/capture.h"
#include "platform/visualisation/renders.h"

// A picture of 64 million pixels with 10,000 small faces, in one tile and in 16 that are drawn at once.
static void CaptureInTiles(benchmark::State& state) {
  constexpr int kSide = 8000, kFaces = 100;
  VekFaceMesh mesh;
  for (int i = 0; i < kFaces * kFaces; ++i) {
    const float x = static_cast<float>(i % kFaces), y = static_cast<float>(i / kFaces);
    for (float at : {x, y, 0.f, x + 0.9f, y, 0.f, x, y + 0.9f, 0.f}) mesh.vertices.push_back(at);
    for (int corner : {0, 1, 2}) mesh.triangles.push_back(3 * (3 * i + corner));
  }
  VekGraphicAttributeSet grey;
  grey.SetColor(200, 200, 200);
  VekSurfacicRep* scene = VekSurfacicRep::CreateRep();
  scene->AddGP(new Vek3DFaceGP(mesh), grey);
  const Vek3DViewer_var viewer = new Vek3DViewer(nullptr, "Viewer", 0, kSide, kSide);
  viewer->ReframeOn({VekMathPointf(kFaces / 2, kFaces / 2, 0), kFaces / 2 / 1.05f});
  viewer->AddRep(scene);
  viewer->SetViewMode(1);
  const int side = kSide / static_cast<int>(state.range(0));
  for (auto _ : state) {
    VekCaptureViewer capture(viewer, 1);
    capture.SetImageFormat(VekPixelImage::kGrey);
    capture.SetMultiThreadMode(state.range(0) > 1);
    capture.SetCaptureViewerViewport(0, 0, side, side);
    const VekPixelImage_var image = capture.GrabTiledViewer(kSide, kSide);
    benchmark::DoNotOptimize(image->GetPixels());
  }
  scene->Destroy();
}
BENCHMARK(CaptureInTiles)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond);
