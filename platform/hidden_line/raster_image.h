// The cells of the raster engine, drawn tile by tile, and what of the lines is to be seen there.
// Inside this service only.
#pragma once

#include <list>
#include <memory>
#include <mutex>

#include "platform/hidden_line/raster_scene.h"
#include "platform/images/depth_buffer.h"

namespace vek::hlr {

// Equal bodies that stand alike share their scene.
struct PlacedScene {
  std::shared_ptr<const RasterScene> scene;  // null for a body that is not in the image
  Vec offset;
  bool showsHidden = true;
  int firstSolid = 0;  // of all in the image
};

class RasterImage {
 public:
  // `isLookedAt`: somebody asks for single cells afterwards. The last tiles are kept then.
  RasterImage(int width, int height, std::vector<PlacedScene> bodies, bool isLookedAt);
  ~RasterImage();

  // A stretch of a line that is alike in visibility. A ring ends where it begins.
  struct Run {
    int line;  // of the scene
    VekHRVVisibility visibility;
    std::vector<Vec> points;
  };
  struct Seen {
    std::vector<Run> runs;     // by line
    std::vector<int> markers;  // the visible ones, by position in the scene
  };
  // One for each body.
  std::vector<Seen> FindWhatIsSeen();

  struct Sight {
    int body = -1;  // -1: nothing
    int cut = -1;   // which of the areas cut the body there; -1: none
    double depth = 0;
  };
  Sight Look(double x, double y);
  // Exactly there, however small a cell is: what is seen of each body without the others, the nearest first.
  std::vector<Sight> LookThrough(double x, double y) const;

 private:
  class Tile;
  class Overlaps;
  struct Mark;
  class Marks;
  enum Exposure { kFree, kFreeOnOneSide, kCovered, kUnderLine };
  // Of a line, between two of the looks at it.
  struct Stretch {
    int line, first, end;
    Exposure exposure;
  };

  bool Contains(double x, double y) const { return x >= 0 && y >= 0 && x < width_ && y < height_; }
  int FindTile(double x, double y) const {
    return static_cast<int>(y) / tileHeight_ * columns_ + static_cast<int>(x) / tileWidth_;
  }
  int GetLeft(int tile) const { return tile % columns_ * tileWidth_; }
  int GetLow(int tile) const { return tile / columns_ * tileHeight_; }
  void SortIntoTiles();
  std::shared_ptr<Tile> GetTile(int number);
  std::unique_ptr<VekDepthBuffer> TakeCells();
  std::unique_ptr<Marks> TakeMarks();
  void GiveBack(std::unique_ptr<Marks> marks);
  static void Add(const Stretch& look, std::vector<Stretch>& stretches);
  // Where a hidden line comes right behind an outline, one side of it seems to be free for a few looks. So
  // does its own side of an outline where it goes behind another body. Takes all stretches of a body.
  static void HideMoments(const RasterScene& scene, std::vector<Stretch*> pieces);
  std::vector<Run> JoinRuns(const PlacedScene& body, std::vector<Stretch> stretches) const;

  int width_, height_, columns_, rows_;  // the latter two of tiles
  int tileWidth_, tileHeight_;           // they are equally large, and reach hardly beyond the image
  std::vector<PlacedScene> bodies_;
  std::vector<std::vector<int>> bodiesOfTiles_;
  bool isLookedAt_;
  std::mutex mutex_;                                       // for what follows
  std::list<std::pair<int, std::shared_ptr<Tile>>> kept_;  // by number, the latest first
  std::vector<std::unique_ptr<VekDepthBuffer>> spareCells_;
  std::vector<std::unique_ptr<Marks>> spareMarks_;
};

}  // namespace vek::hlr
