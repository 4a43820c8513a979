// Printing: a sheet as SVG, PDF or PNG.
#pragma once

#include <memory>

#include "platform/runtime/values.h"
#include "platform/visualisation/primitives.h"

class VekRep;

// What an element of a drawing is. Each kind has a pen of its own, and its name as class in SVG.
enum class VekDrawnKind : unsigned char {
  Unknown,  // asks the model object, then the group above, then the line type
  Visible,
  Hidden,
  Smooth,
  Axis,
  Thread,
  Hatch,
  Area,
  Text,
  Dimension,
  Callout,
  Point,
  Picture,
  Frame,  // these two belong to the sheet
  TitleBlock,
};
const char* VekGetName(VekDrawnKind kind);

// Answered by what stands in a drawing.
class VekIDrawnObject : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDrawnObject)
  virtual VekDrawnKind GetDrawnKind() = 0;
  // Where many edges lie in one representation, only their width sets the smooth ones apart.
  virtual bool AreThinLinesSmooth() = 0;
};
VEK_HANDLES(VekIDrawnObject);

// Lengths in millimetres on the sheet.
struct VekSheetFormat {
  double width = 420, height = 297;
  // In the title block; what is empty is left out.
  VekUnicodeString drawing, scale = "1:1", format = "A3", date;
  bool hasFrame = true;
};

// Collects the views of a sheet, then writes them as often as asked. Equal sheets give equal files.
class VekSheetPrinter {
 public:
  explicit VekSheetPrinter(const VekSheetFormat& format);
  VekSheetPrinter(VekSheetPrinter&&) noexcept;
  ~VekSheetPrinter();
  // Places the representation on the sheet, whose origin is at the lower left. It is drawn at once, and may
  // go afterwards.
  void AddView(const VekUnicodeString& name, VekRep& rep, const Vek3x3Matrix& placement);

  // The ending of the path tells the format: ".svg", ".pdf" or ".png". Empty when it is written, otherwise a
  // sentence that says why not.
  VekUnicodeString Write(const VekUnicodeString& path, double dotsPerInch = 200) const;
  std::string ToSvg() const;
  // What is known beforehand to be in the way of writing there, as such a sentence, or empty. Ask before long
  // work.
  static VekUnicodeString FindProblem(const VekUnicodeString& path);
  // Whether the ending of the path tells one.
  static bool HasFormat(const VekUnicodeString& path);

 private:
  struct Content;
  std::unique_ptr<Content> content_;
};
