// Pictures of the offscreen viewer.
#pragma once

#include "platform/images/images.h"

VEK_HANDLES(Vek3DViewer);

// Takes a picture of what a viewer shows.
class VekCaptureViewer {
 public:
  // The function is called once a tile, from inside the capture.
  VekCaptureViewer(Vek3DViewer* viewer, int mode, void (*progress)(int) = nullptr);
  ~VekCaptureViewer();
  void SetImageFormat(int format) { format_ = format; }
  // Without effect: the function above tells how far it is.
  void SetProgessIndicator(int) {}
  // 1 draws several tiles at the same time.
  void SetMultiThreadMode(int mode) { tilesAtOnce_ = mode == 1 ? 8 : 1; }
  // What is smaller than a pixel may be left out, for pictures of thousands of bodies that nobody looks at
  // closely.
  void SetRough(bool isRough) { isRough_ = isRough; }
  // Size of a tile.
  void SetCaptureViewerViewport(int x, int y, int width, int height) {
    tileWidth_ = width;
    tileHeight_ = height;
  }
  // A new image of exactly this size; null when it cannot be made.
  VekPixelImage* GrabTiledViewer(int width, int height);

 private:
  Vek3DViewer_var viewer_;
  void (*progress_)(int);
  int format_ = VekPixelImage::kRGB, tileWidth_ = 0, tileHeight_ = 0, tilesAtOnce_ = 1;
  bool isRough_ = false;
};
