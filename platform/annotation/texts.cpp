/*
 * Keeps the texts of a drawing view as features with named fields, and lets callers place, fill,
 * style and draw them together with their leaders. The objects here hold hardly any state of their
 * own: they read and write the fields of the feature, and setters that change the picture then
 * dispatch a modification. To draw, Layout turns the fields into lines, sizes and two axes, and
 * VekTextShape makes the letters, frame and leaders from that. A stored string has one mark for
 * each linked parameter, in the order of the parameter list, so string and list have to change
 * together. Leaders are features below their text; they move with it, and the text draws them.
 */
#include "platform/annotation/texts.h"

#include <cmath>
#include <sstream>

#include "platform/annotation/leader_shape.h"
#include "platform/annotation/tied_leaders.h"
#include "platform/drafting/annotation_context.h"
#include "platform/drafting/element_shapes.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/knowledge/knowledge.h"
#include "platform/sketch/point_motion.h"
#include "platform/sketch/sketch.h"
#include "platform/styles/styles.h"

namespace {

constexpr char kAnnotation[] = "DrwAnnotation";
constexpr char kText[] = "DrwText";
constexpr char kLeader[] = "DrwLeader";
constexpr char kArrow[] = "MarkupArrow";

// The type table and the methods below find fields by these strings, so a name has to be the same
// wherever a field is written and read.
constexpr char kPosition[] = "Position";
constexpr char kAngle[] = "Angle";
constexpr char kString[] = "Text";  // with one kPlaceholder for each parameter
constexpr char kParameters[] = "Parameters";
constexpr char kLeaders[] = "Leaders";
constexpr char kAnchor[] = "AnchorPoint";
constexpr char kFontSize[] = "FontSize";
constexpr char kFontName[] = "FontName";
constexpr char kSizeMode[] = "SizeMode";
constexpr char kColor[] = "Color";
constexpr char kWrapping[] = "WrappingMode";
constexpr char kWrappingWidth[] = "WrappingWidth";
constexpr char kFrame[] = "FrameType";
constexpr char kLayoutMode[] = "LayoutMode";
constexpr char kPoints[] = "Points";
constexpr char kHeadType[] = "HeadType";
constexpr char kElement[] = "Element";

// The Unicode object replacement character. It is one character long, and the code that swaps a
// mark for a value relies on that by replacing a length of 1.
constexpr char kPlaceholder[] = "\uFFFC";
constexpr double kUsualFontSize = 3.5;
constexpr double kLineSpacing = 1.6;  // of the font size, as ISO 3098 has it

}  // namespace

// A text takes Position and Angle from the annotation it is based on. Fields such as Color,
// FontName and WrappingMode are not listed, so a new text starts without them, which is why
// CopyFrom asks whether a field is set before it copies it.
VEK_FEATURE_TYPES(annotations,
                  {.name = kAnnotation,
                   .attributes = {{.name = kPosition, .kind = VekRealAttribute, .list = true},
                                  {.name = kAngle, .kind = VekRealAttribute, .value = 0.0}}},
                  {.name = kText,
                   .base = kAnnotation,
                   .attributes = {{.name = kString, .kind = VekStringAttribute},
                                  {.name = kParameters, .kind = VekFeatureAttribute, .list = true},
                                  {.name = kLeaders, .kind = VekComponentAttribute, .list = true},
                                  {.name = kAnchor, .kind = VekIntegerAttribute, .value = 1},
                                  {.name = kFontSize, .kind = VekRealAttribute, .value = kUsualFontSize}}},
                  {.name = kLeader,
                   .attributes = {{.name = kPoints, .kind = VekRealAttribute, .list = true},
                                  {.name = kHeadType, .kind = VekIntegerAttribute, .value = VekFilledArrow},
                                  {.name = kElement, .kind = VekFeatureAttribute}}},
                  {.name = kArrow,
                   .attributes = {{.name = kPosition, .kind = VekRealAttribute, .list = true},
                                  {.name = kAngle, .kind = VekRealAttribute, .value = 0.0},
                                  {.name = "Length", .kind = VekRealAttribute, .value = 15.0},
                                  {.name = kHeadType, .kind = VekIntegerAttribute, .value = VekFilledArrow},
                                  {.name = "HeadLength", .kind = VekRealAttribute, .value = 3.0},
                                  {.name = "HeadAngle", .kind = VekRealAttribute, .value = 30.0},
                                  {.name = "Thickness", .kind = VekIntegerAttribute, .value = 1}}})

// ---- What is written, and where ----

namespace {

// Gives the string as a reader sees it: the first mark is replaced by what the first parameter
// says, the second by the second, and so on. The stored string keeps its marks, so the next call
// picks up new values.
VekUnicodeString StringOf(VekBaseUnknown* text) {
  VekFields fields(text);
  VekUnicodeString shown = fields.GetString(kString);
  VekISpecAttribute_var parameters = VekISpecObject_var(text)->GetAttribute(kParameters);
  int at = 0;
  for (int i = 1; (at = shown.SearchSubString(kPlaceholder, at)) >= 0; ++i) {
    VekICkeParm_var parameter = parameters->GetSpecObject(i);
    // A parameter that can't be reached leaves nothing in its place, and the marks after it still
    // meet their own parameters.
    VekUnicodeString value = parameter ? parameter->AsString() : VekUnicodeString();
    shown.ReplaceSubString(at, 1, value);
    // The search goes on behind the value, so a mark that happens to be inside a value is not
    // taken for one of the text's own.
    at += value.GetLength();
  }
  return shown;
}

// Lines of a text in the coordinates of its view.
struct Layout {
  explicit Layout(VekBaseUnknown* text);
  // Takes a place measured from the lower left corner along and across the lines, and gives it in
  // the view. Whoever uses it need not care how the text is turned.
  VekMathPoint2D At(double x, double y) const { return lowerLeft + along * x + up * y; }

  std::vector<VekUnicodeString> lines;
  // These are lengths in the view, with the scale on paper already taken out.
  double size, width = 0, height;
  VekMathPoint2D lowerLeft;
  // Unit vectors, square to each other: the way the letters run, and the way from the foot of a
  // line to its top.
  VekMathVector2D along, up;
};

// Each word is measured once: a text may have a hundred thousand.
void Wrap(const std::string& line, double size, double room, std::vector<VekUnicodeString>& lines) {
  // Reading by words drops the spaces between them, so several in a row come out as one. A line
  // without words still gives one empty line, which keeps blank lines in the text.
  std::istringstream words(line);
  std::string current;
  double width = 0;
  for (std::string word; words >> word;) {
    // The space is measured with the word that follows it, since it takes room only if that word
    // stays on the line.
    const std::string next = current.empty() ? word : " " + word;
    const double more = Vek2DTextGP::GetWidth(next, size);
    // With room for 10, and words that measure 4 alone and 5 with the space, two fit: 4, then 9,
    // and the third would make 14. A word wider than the room is not cut: it gets a line of its
    // own, because an empty line takes whatever comes.
    if (!current.empty() && width + more > room) {
      lines.push_back(current);
      current = word;
      width = Vek2DTextGP::GetWidth(word, size);
    } else {
      current += next;
      width += more;
    }
  }
  lines.push_back(current);
}

Layout::Layout(VekBaseUnknown* text) {
  VekFields fields(text);
  double scale = VekGetScaleOnPaper(text);
  // The font size is meant on paper, the layout is in the view: 3.5 at a scale of 0.5 becomes 7.
  // The wrapping width is divided in the same way.
  size = fields.GetDouble(kFontSize, kUsualFontSize) / scale;
  std::istringstream all(StringOf(text).ToStdString());
  // A line break at the very end adds no empty line, and an empty string gives no lines at all.
  for (std::string line; std::getline(all, line);)
    if (fields.GetInteger(kWrapping) == 1 && fields.GetDouble(kWrappingWidth) > 0)
      Wrap(line, size, fields.GetDouble(kWrappingWidth) / scale, lines);
    else
      lines.push_back(line);
  for (const VekUnicodeString& line : lines) width = std::max(width, Vek2DTextGP::GetWidth(line, size));
  // The first line takes the font size and each further one 1.6 times that: three lines of 3.5 are
  // 3.5 * (1 + 1.6 * 2) = 14.7 high. Without lines the size minus one would wrap around to a huge
  // unsigned number, hence the test.
  height = lines.empty() ? 0 : size * (1 + kLineSpacing * (lines.size() - 1));
  constexpr int kFitsFrame = 2;  // one line high and as wide as it wraps, whatever is written
  // This comes after the lines were measured and overrides both results, so the box no longer
  // depends on the string.
  if (fields.GetInteger(kLayoutMode) == kFitsFrame) {
    const VekFont* font = VekFont::sGetFont(fields.GetString(kFontName));
    width = fields.GetDouble(kWrappingWidth) / scale;
    height = size * (font->GetAscent() - font->GetDescent()) / font->GetUnitsPerEm();
  }

  double angle = fields.GetDouble(kAngle) * VekPI / 180;
  along = {std::cos(angle), std::sin(angle)};
  up = {-std::sin(angle), std::cos(angle)};
  VekRawColldouble position = fields.GetDoubles(kPosition);
  if (position.Size() == 2) lowerLeft = {position[1], position[2]};
  // The last digit of the code says which point of the box lies at the position. The digits 1, 2
  // and 3 are the left side from top to bottom, 4 to 6 the middle and 7 to 9 the right side. A
  // last digit of 0 counts as 1.
  int anchor = std::max(fields.GetInteger(kAnchor, 1) % 10, 1) - 1;
  // Goes back from the anchor to the lower left corner. Code 5 gives 4 here, so column 4 / 3 = 1
  // and row 2 - 4 % 3 = 1: half the width back and half the height down, which makes the position
  // the centre. Code 1 goes down the full height and not sideways.
  lowerLeft = lowerLeft - along * (width * (anchor / 3) / 2) - up * (height * (2 - anchor % 3) / 2);
}

}  // namespace

// ---- Texts ----

#define VEK_TEXT_ATTRIBUTE(Name, Type, Kind)                     \
  HRESULT GetText##Name(Type* value) override {                  \
    VekFields fields(GetImpl(0));                                \
    if (!value) return E_INVALIDARG;                             \
    if (!fields.IsSet("Text" #Name)) return E_FAIL;              \
    *value = static_cast<Type>(fields.Get##Kind("Text" #Name));  \
    return S_OK;                                                 \
  }                                                              \
  HRESULT SetText##Name(Type value) override {                   \
    return VekFields(GetImpl(0)).Set##Kind("Text" #Name, value); \
  }

// One object answers for all interfaces of a text, so what is set through one is seen through the
// others. Everything but the range of characters lives in the fields of the feature and is read
// anew at each call.
class VekEDrwText : public VekIDrwText,
                    public VekIDftText,
                    public VekIDrwAnnotation,
                    public VekIDrwAnnotationComponent,
                    public VekIDrwTextProperties,
                    public VekIDftTextProperties,
                    public VekIDrwSubString,
                    public VekIDrwPrivateText,
                    public VekIDrwEltWithLeader,
                    public VekIDftElementWithLeader,
                    public VekIMove2D,
                    public VekIMovePoints2D {
  VEK_COMPONENT(VekEDrwText)
 public:
  // ---- Place
  HRESULT GetPosition(double& x, double& y) override {
    // These lists count from 1, and a place that was not set reads as the origin.
    VekRawColldouble position = Fields().GetDoubles(kPosition);
    x = position.Size() == 2 ? position[1] : 0;
    y = position.Size() == 2 ? position[2] : 0;
    return S_OK;
  }
  HRESULT SetPosition(double x, double y) override;
  HRESULT GetAngle(double& degrees) override {
    degrees = Fields().GetDouble(kAngle);
    return S_OK;
  }
  HRESULT SetAngle(double degrees) override {
    // A value that is not finite would spoil the axes of the layout, so it is refused before
    // anything is written or redrawn.
    return std::isfinite(degrees) ? Changed(Fields().SetDouble(kAngle, degrees)) : E_INVALIDARG;
  }
  HRESULT Move(const VekMathTransformation2D& transformation) override;
  HRESULT MovePoints(const VekPointMotion& move) override;
  HRESULT GetAnchorPoint(int& code) override {
    code = Fields().GetInteger(kAnchor, 1);
    return S_OK;
  }
  HRESULT SetAnchorPoint(int code) override {
    // Refuses codes that end in 0 and negative ones, whose remainder is negative too. The code is
    // stored whole although the layout uses its last digit: 15 is given back as 15 and acts like
    // 5.
    return code % 10 < 1 ? E_INVALIDARG : Changed(Fields().SetInteger(kAnchor, code));
  }
  void Refresh() override { Changed(S_OK); }
  HRESULT GetBoundingBox(VekMathPoint2D corners[4]) override {
    Layout layout(GetImpl(0));
    if (!corners) return E_INVALIDARG;
    // The corners come in rows, lower left, lower right, upper left, upper right, and not in a
    // round. They turn with the text, so the box need not be parallel to the axes of the view.
    corners[0] = layout.At(0, 0);
    corners[1] = layout.At(layout.width, 0);
    corners[2] = layout.At(0, layout.height);
    corners[3] = layout.At(layout.width, layout.height);
    return S_OK;
  }
  HRESULT GetFrame(int& type) override {
    type = Fields().GetInteger(kFrame);
    // A text without a frame gives type 0 and a failure; callers must not take that for an error
    // in reading.
    return type ? S_OK : E_FAIL;
  }
  HRESULT GetFramePoints(VekMathPoint2D points[4]) override { return GetBoundingBox(points); }
  HRESULT GetLevelMode(int& mode) override { return Read("LevelMode", mode); }
  HRESULT GetLevel(double& level) override {
    level = Fields().GetDouble("Level");
    return S_OK;
  }
  HRESULT SetLevel(double level) override { return Fields().SetDouble("Level", level); }

  // ---- Content
  HRESULT GetString(int, int, VekUnicodeString& text) override {
    text = StringOf(GetImpl(0));
    return S_OK;
  }
  HRESULT SetString(const VekUnicodeString& text) override {
    VekUnicodeString plain = text;
    // Marks in the given string would have no parameter behind them. They are taken out and the
    // old links dropped, so that the number of marks and of parameters is the same again.
    plain.RemoveSubString(kPlaceholder, true);
    Fields().Unset(kParameters);
    return Changed(Fields().SetString(kString, plain));
  }
  HRESULT SetParameterLink(int, VekICkeParm* parameter, const VekUnicodeString& format) override {
    SetString("");
    // InsertParameter writes at the start of the range, and one that was left from the old text
    // would point to the wrong place. So the range is put back first.
    SetRange(0, 0, 0);
    return InsertParameter(parameter, format);
  }
  // All characters look alike.
  HRESULT ApplyProperties(int, VekBaseUnknown* properties, const VekUnicodeString&) override {
    VekIDrwTextProperties_var looks = properties;
    return looks ? CopyFrom(looks) : E_NOINTERFACE;
  }
  HRESULT SetRange(int first, int last, int) override {
    // A negative start becomes 0, and an end before the start gives an empty range: 5 and 2 become
    // 5 and 5. The end is the first character that no longer belongs to the range.
    first_ = std::max(first, 0);
    last_ = std::max(last, first_);
    return S_OK;
  }
  HRESULT GetText(VekUnicodeString& text) override {
    text = StringOf(GetImpl(0));
    // An end of 0 means that no range was chosen, and the whole text is given. The range 2 to 5
    // gives three characters, from the third on, counted after the parameters were written out.
    if (last_) text = text.SubString(first_, last_ - first_);
    return S_OK;
  }
  HRESULT GetLinkedParameters(VekListValVekBaseUnknown_var& parameters, VekRawCollint& positions) override {
    VekUnicodeString text = Fields().GetString(kString);
    VekISpecAttribute_var linked = VekISpecObject_var(GetImpl(0))->GetAttribute(kParameters);
    // Positions count from 0 in the stored string, where a parameter takes one character whatever
    // its value. Marks behind one letter and then behind another give 1 and 3. Both lists are
    // added to, not cleared.
    int at = -1;
    for (int i = 1; (at = text.SearchSubString(kPlaceholder, at + 1)) >= 0; ++i) {
      parameters.Append(linked->GetSpecObject(i));
      positions.Append(at);
    }
    return S_OK;
  }
  HRESULT InsertParameter(VekICkeParm* parameter, const VekUnicodeString&) override;

  // ---- Looks
  HRESULT GetFontSize(double& size) override {
    size = Fields().GetDouble(kFontSize, kUsualFontSize);
    return S_OK;
  }
  HRESULT SetFontSize(double size) override {
    // The comparison also refuses a value that is not a number.
    return size > 0 ? Changed(Fields().SetDouble(kFontSize, size)) : E_INVALIDARG;
  }
  HRESULT GetSizeMode(int& mode) override { return Read(kSizeMode, mode); }
  HRESULT SetFontName(const VekUnicodeString& name) override { return Fields().SetString(kFontName, name); }
  HRESULT SetColor(int red, int green, int blue, int) override {
    // Packs the colour as red, green and blue from the high byte to the low: 255, 128, 0 becomes
    // 16744448. Each part is cut to its low eight bits, so that it can't spill into its neighbour.
    // The readers below unpack it in the same order.
    return Changed(Fields().SetInteger(kColor, (red & 255) << 16 | (green & 255) << 8 | (blue & 255)));
  }
  HRESULT GetWrappingMode(int& mode) override { return Read(kWrapping, mode); }
  HRESULT GetWrappingWidth(double& width) override {
    width = Fields().GetDouble(kWrappingWidth);
    return S_OK;
  }
  HRESULT SetWrapping(int mode, double width) override {
    // Both values are written before the one redraw, as the layout needs them together: it wraps
    // in mode 1 and with a width above zero.
    Fields().SetInteger(kWrapping, mode);
    return Changed(Fields().SetDouble(kWrappingWidth, width));
  }
  HRESULT CopyFrom(VekIDrwTextProperties* other) override;
  HRESULT SetDisplayMode(int mode) override { return Fields().SetInteger("DisplayMode", mode); }
  HRESULT SetLayoutMode(int mode) override { return Changed(Fields().SetInteger(kLayoutMode, mode)); }
  HRESULT SetParameter(int index, double value) override {
    return Fields().SetDouble(("Parameter" + std::to_string(index)).c_str(), value);
  }
  HRESULT SetInteger1(const int* value) override { return Keep("Integer1", value); }
  HRESULT SetInteger2(const int* value) override { return Keep("Integer2", value); }
  HRESULT SetInteger3(const int* value) override { return Keep("Integer3", value); }
  // All characters look alike.
  int GetGroupCount() override { return 1; }
  HRESULT GetGroupParameter(int group, int property, double& value) override {
    return group == 1 && property == kFontSizeOfGroup ? GetFontSize(value) : E_INVALIDARG;
  }
  HRESULT SetGroupParameter(int group, int property, double value) override {
    return group == 1 && property == kFontSizeOfGroup ? SetFontSize(value) : E_INVALIDARG;
  }

  HRESULT GetTextWideString(char16_t** text) override {
    if (!text) return E_INVALIDARG;
    // A string that was not set is a failure, which tells it from one that was set to nothing.
    if (!Fields().IsSet("TextWideString")) return E_FAIL;
    *text = Fields().GetString("TextWideString").ConvertToUTF16();
    return S_OK;
  }
  HRESULT SetTextWideString(const char16_t* text) override {
    return text ? Fields().SetString("TextWideString", VekUnicodeString().BuildFromUTF16(text))
                : E_INVALIDARG;
  }
  HRESULT GetTextString(VekUnicodeString& text) override {
    // A field of its own, apart from the one that StringOf reads. Setting it leaves the drawn text
    // as it is.
    text = Fields().GetString("TextString");
    return S_OK;
  }
  HRESULT SetTextString(const VekUnicodeString& text) override {
    return Fields().SetString("TextString", text);
  }
  HRESULT Operation95(int) override { return S_OK; }
  // Each of these lines makes a getter and a setter for a field whose name is Text followed by the
  // first argument. The getter fails as long as the field was not set.
  VEK_TEXT_ATTRIBUTE(Real, double, Double)
  VEK_TEXT_ATTRIBUTE(Flag1, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Flag2, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Flag3, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Flag4, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Flag5, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Flag6, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Flag7, unsigned char, Integer)
  VEK_TEXT_ATTRIBUTE(Integer1, int, Integer)
  VEK_TEXT_ATTRIBUTE(Integer2, int, Integer)
  VEK_TEXT_ATTRIBUTE(Integer3, int, Integer)
  VEK_TEXT_ATTRIBUTE(Integer4, int, Integer)
  HRESULT GetTextColor(int* color) override {
    if (!color) return E_INVALIDARG;
    if (!Fields().IsSet("TextColor")) return E_FAIL;
    *color = Fields().GetInteger("TextColor");
    return S_OK;
  }
  HRESULT SetTextColor(int color) override {
    int red, green, blue, fourth;
    DecodeRGB(color, red, green, blue, fourth);
    // The number is kept as it came, so that GetTextColor gives the same one back, while its parts
    // go to SetColor, whose field is the one that is drawn.
    Fields().SetInteger("TextColor", color);
    return SetColor(red, green, blue, fourth);
  }

  // ---- Leaders
  int GetLeaderCount() override { return Fields().GetFeatures(kLeaders).Size(); }
  VekIDrwLeader_var GetLeader(int index) override {
    VekListValVekISpecObject_var leaders = Fields().GetFeatures(kLeaders);
    // Leaders count from 1. An index outside the list gives null, and RemoveLeader uses this to
    // test its own index.
    return index > 0 && index <= leaders.Size() ? VekIDrwLeader_var(leaders[index]) : VekIDrwLeader_var();
  }
  HRESULT CreateLeader(int pointCount, const double* points, int headType, VekIDrwLeader** leader) override;
  HRESULT RemoveLeader(int index) override {
    return GetLeader(index)
               ? Changed(VekISpecObject_var(GetImpl(0))->GetAttribute(kLeaders)->RemoveElement(index))
               : E_INVALIDARG;
  }

 private:
  static constexpr int kFontSizeOfGroup = 7;
  VekFields Fields() { return VekFields(GetImpl(0)); }
  // Callers pass the result of their last write, so the field is already written when the redraw
  // is asked for. The result goes through unchanged, and the redraw is asked for even when it is a
  // failure.
  HRESULT Changed(HRESULT rc) {
    VekDibVisuEventsToolbox::DispatchModify(GetImpl(0));
    return rc;
  }
  HRESULT Read(const char* name, int& value) {
    value = Fields().GetInteger(name);
    return S_OK;
  }
  HRESULT Keep(const char* name, const int* value) {
    return value ? Fields().SetInteger(name, *value) : E_INVALIDARG;
  }

  // Kept in this object and not in the feature. SetRange sees to it that 0 <= first_ <= last_.
  int first_ = 0, last_ = 0;  // the range that is worked on
};
#undef VEK_TEXT_ATTRIBUTE
VEK_EXTENSION(VekEDrwText, VekDataExtension, kText)
VEK_ANSWERS(VekEDrwText, VekIDrwText)
VEK_ANSWERS(VekEDrwText, VekIDftText)
VEK_ANSWERS(VekEDrwText, VekIDrwAnnotation)
VEK_ANSWERS(VekEDrwText, VekIDrwAnnotationComponent)
VEK_ANSWERS(VekEDrwText, VekIDrwTextProperties)
VEK_ANSWERS(VekEDrwText, VekIDftTextProperties)
VEK_ANSWERS(VekEDrwText, VekIDrwSubString)
VEK_ANSWERS(VekEDrwText, VekIDrwPrivateText)
VEK_ANSWERS(VekEDrwText, VekIDrwEltWithLeader)
VEK_ANSWERS(VekEDrwText, VekIDftElementWithLeader)
VEK_ANSWERS(VekEDrwText, VekIMove2D)
VEK_ANSWERS(VekEDrwText, VekIMovePoints2D)

// Leaders go on starting beside the text.
HRESULT VekEDrwText::SetPosition(double x, double y) {
  if (!std::isfinite(x) || !std::isfinite(y)) return E_INVALIDARG;
  double oldX = 0, oldY = 0;
  // The old place has to be read before the new one is written, as the leaders move by the
  // difference.
  GetPosition(oldX, oldY);
  for (const VekISpecObject_var& leader : Fields().GetFeatures(kLeaders)) {
    VekRawColldouble points = VekFields(leader).GetDoubles(kPoints);
    if (points.Size() < 2) continue;
    // The first point moves and the others stay, so the tip goes on showing the same thing. When
    // the text goes from (10, 20) to (15, 20), a leader that starts at (12, 20) starts at (17, 20)
    // afterwards.
    points[1] += x - oldX;
    points[2] += y - oldY;
    VekFields(leader).SetDoubles(kPoints, points);
  }
  return Changed(Fields().SetDoubles(kPosition, {x, y}));
}

// Moves the text as one rigid whole: unlike SetPosition, this takes the tips of the leaders along.
HRESULT VekEDrwText::Move(const VekMathTransformation2D& transformation) {
  auto moved = [&](const VekRawColldouble& xy) {
    return VekMovePoints(xy, xy.Size() / 2,
                         [&](const VekMathPoint2D& point) { return transformation * point; });
  };
  for (const VekISpecObject_var& leader : Fields().GetFeatures(kLeaders))
    VekFields(leader).SetDoubles(kPoints, moved(VekFields(leader).GetDoubles(kPoints)));
  // Where the transformation sends the direction of the x axis shows how far it turns. A quarter
  // turn to the left gives (0, 1), and 90 degrees are added to the angle.
  VekMathVector2D x = transformation * VekMathVector2D(1, 0);
  Fields().SetDouble(kAngle, Fields().GetDouble(kAngle) + std::atan2(x.GetY(), x.GetX()) * 180 / VekPI);
  VekRawColldouble position = Fields().GetDoubles(kPosition);
  // A text without a place counts as one at the origin, so that moving it gives it a place.
  return Changed(Fields().SetDoubles(kPosition, moved(position.Size() ? position : VekRawColldouble{0, 0})));
}

// A note stands beside what it is about, and its leaders end there.
HRESULT VekEDrwText::MovePoints(const VekPointMotion& move) {
  // The new tips are worked out from the old points before anything moves, because Move shifts
  // whole leaders and the old places would be lost.
  std::vector<std::pair<VekIDrwLeader_var, VekMathPoint2D>> tips;
  for (const VekIDrwLeader_var leader : Fields().GetFeatures(kLeaders)) {
    VekListVal<VekMathPoint2D> points;
    if (leader && SUCCEEDED(leader->GetPoints(points)) && points.Size())
      tips.emplace_back(leader, move(points[points.Size()]));
  }
  double x = 0, y = 0;
  GetPosition(x, y);
  const VekMathPoint2D place(x, y), moved = move(place);
  // The text follows its own point and is not turned or bent. When that point stays, the text is
  // left alone and just the tips are set.
  if (moved.DistanceTo(place) > 0) Move(VekMathTransformation2D(moved - place));
  for (const auto& [leader, tip] : tips) {
    VekListVal<VekMathPoint2D> points;
    leader->GetPoints(points);
    // Puts the tip where its own spot went and not where the text took it. If the text moves by 10
    // and the spot stays, this takes the 10 back. SetPoint counts from 0, so the last point is the
    // size minus one.
    leader->SetPoint(points.Size() - 1, tip.GetX(), tip.GetY());
  }
  return S_OK;
}

// Puts a parameter at the start of the range, in the stored string. If a mark is there already,
// its parameter is exchanged; otherwise the characters of the range give way to a new mark.
HRESULT VekEDrwText::InsertParameter(VekICkeParm* parameter, const VekUnicodeString&) {
  constexpr char kDefaultText[] = "SetAsDefault";  // stands for a parameter that nobody set yet
  if (!parameter) return E_INVALIDARG;
  VekUnicodeString text = Fields().GetString(kString);
  VekISpecAttribute_var linked = VekISpecObject_var(GetImpl(0))->GetAttribute(kParameters);
  if (text == kDefaultText) {
    first_ = 0;
    last_ = text.GetLength();
  }
  bool replaces = text.SubString(first_, 1) == kPlaceholder;
  // Counts the marks before the range, which tells where the new parameter belongs in the list.
  // With marks at 1 and 3 and a range that starts at 2, one lies before, so the parameter becomes
  // the second.
  int before = 0;
  for (int at = -1; (at = text.SearchSubString(kPlaceholder, at + 1)) >= 0 && at < first_;) ++before;

  // Parameters that belong to no feature are written down as they are.
  VekISpecObject_var feature = parameter;
  if (!feature) {
    // The value goes in as plain letters and will not follow the parameter later. If it takes the
    // place of a mark, the link of that mark goes too, or the later marks would show the wrong
    // parameters.
    text.ReplaceSubString(first_, replaces ? 1 : last_ - first_, parameter->AsString());
    if (replaces) linked->RemoveElement(before + 1);
    return Changed(Fields().SetString(kString, text));
  }
  // The new list is collected in full before the old one is cleared. With P and Q linked and one
  // mark before, an insertion gives P, new, Q, and an exchange gives P, new.
  VekListValVekISpecObject_var all;
  for (int i = 1; i <= linked->GetListSize(); ++i) {
    if (i == before + 1) all.Append(feature);
    if (i != before + 1 || !replaces) all.Append(linked->GetSpecObject(i));
  }
  // Behind the last mark the loop never reaches the new place, so the parameter is added here.
  if (before == linked->GetListSize()) all.Append(feature);
  linked->Unset();
  for (const VekISpecObject_var& one : all) linked->SetSpecObject(one);
  // In an exchange the mark stays where it is, and just the list behind it has changed.
  if (!replaces) text.ReplaceSubString(first_, last_ - first_, kPlaceholder);
  return Changed(Fields().SetString(kString, text));
}

// Takes over what the other text has set; where it has nothing, this text keeps its own. Place,
// angle and content are not touched, and one redraw at the end serves for all fields.
HRESULT VekEDrwText::CopyFrom(VekIDrwTextProperties* other) {
  VekISpecAttrAccess_var from = other, to = GetImpl(0);
  if (!from) return E_INVALIDARG;
  for (const char* name : {kAnchor, kSizeMode, kColor, kWrapping, kFrame})
    if (VekFields(from).IsSet(name)) Fields().SetInteger(name, VekFields(from).GetInteger(name));
  for (const char* name : {kFontSize, kWrappingWidth})
    if (VekFields(from).IsSet(name)) Fields().SetDouble(name, VekFields(from).GetDouble(name));
  if (VekFields(from).IsSet(kFontName)) Fields().SetString(kFontName, VekFields(from).GetString(kFontName));
  return Changed(S_OK);
}

HRESULT VekAnnStyleToolbox::ApplyFrameStyle(VekIDftStyle* style, const VekUnicodeString& group,
                                            VekIDrwTextProperties* text, int) {
  int frame = 0;
  if (!style || !text) return E_INVALIDARG;
  // When the style has no such value its error is passed on, and the text keeps the frame it had.
  if (HRESULT rc = style->GetInteger(group + ".Frame.Type", 1, frame); FAILED(rc)) return rc;
  return VekFields(text).SetInteger(kFrame, frame);
}

// ---- Leaders ----

class VekEDrwLeader : public VekIDrwLeader {
  VEK_COMPONENT(VekEDrwLeader)
 public:
  HRESULT GetPoint(int index, double& x, double& y) override {
    VekRawColldouble points = VekFields(GetImpl(0)).GetDoubles(kPoints);
    // Both numbers of the point must be there. Three points are six numbers: index 2 needs 6 and
    // passes, index 3 needs 8 and is refused.
    if (index < 0 || 2 * index + 2 > points.Size()) return E_INVALIDARG;
    x = points[2 * index + 1];
    y = points[2 * index + 2];
    return S_OK;
  }
  HRESULT SetPoint(int index, double x, double y) override {
    VekRawColldouble points = VekFields(GetImpl(0)).GetDoubles(kPoints);
    if (index < 0 || 2 * index + 2 > points.Size()) return E_INVALIDARG;
    points[2 * index + 1] = x;
    points[2 * index + 2] = y;
    HRESULT rc = VekFields(GetImpl(0)).SetDoubles(kPoints, points);
    CompleteLayout();
    return rc;
  }
  HRESULT GetPoints(VekListVal<VekMathPoint2D>& points) override {
    VekRawColldouble xy = VekFields(GetImpl(0)).GetDoubles(kPoints);
    // Adds to the list of the caller without clearing it. A single number left over at the end is
    // dropped, since it makes no point.
    for (int i = 1; i < xy.Size(); i += 2) points.Append(VekMathPoint2D(xy[i], xy[i + 1]));
    return S_OK;
  }
  HRESULT SetHeadType(int type) override { return VekFields(GetImpl(0)).SetInteger(kHeadType, type); }
  // A leader holds on in one of two ways: by a link to a feature, or by a tie to an edge of the
  // view. AttachTo sees that the two don't stand side by side.
  int IsAnchored() override { return VekFields(GetImpl(0)).IsSet(kElement) || vek::IsTiedToEdge(GetImpl(0)); }
  bool HasElement() override { return VekFields(GetImpl(0)).IsSet(kElement) || vek::HasTie(GetImpl(0)); }
  HRESULT AttachToSingleCurve(VekBaseUnknown* element) override { return AttachTo(element); }
  HRESULT AttachTo(VekBaseUnknown* element) override {
    const VekIDrwEltInView_var text = VekISpecObject_var(GetImpl(0))->GetFather();
    const VekIDrawItem_var edge = element;
    const VekFields fields(GetImpl(0));
    // The old link goes first whichever way is taken. If the tie then fails, the leader is left
    // without a link.
    fields.SetLink(kElement, nullptr);
    // Edges are made anew when the view is updated, so they get a tie that can find them again and
    // not a plain link. An edge whose text has no view takes the other way, below.
    if (edge && text) return vek::TieLeader(text->GetView(), GetImpl(0), edge);
    vek::UntieLeader(GetImpl(0));
    // A null element ends up here with the tie gone and an empty link, which sets the leader free.
    return fields.SetLink(kElement, element);
  }
  void CompleteLink() override {}
  void CompleteLayout() override {
    // The text is told and not the leader, because the picture of the leader is part of the
    // picture of the text.
    VekDibVisuEventsToolbox::DispatchModify(VekISpecObject_var(GetImpl(0))->GetFather());
  }
};
VEK_EXTENSION(VekEDrwLeader, VekCodeExtension, kLeader)
VEK_ANSWERS(VekEDrwLeader, VekIDrwLeader)

HRESULT VekEDrwText::CreateLeader(int pointCount, const double* points, int headType,
                                  VekIDrwLeader** leader) {
  VekISpecObject_var text = GetImpl(0), made;
  if (pointCount < 1 || !points) return E_INVALIDARG;
  if (HRESULT rc = VekOsmSUHandler(kLeader).Instanciate(made, text->GetFeatContainer()); FAILED(rc))
    return rc;
  VekRawColldouble xy;
  // A single point is the tip, and the leader starts at the position of the text: (40, 50) for a
  // text at (10, 20) is stored as 10, 20, 40, 50. With two or more points the first one is the
  // start.
  if (pointCount == 1) {
    double x = 0, y = 0;
    GetPosition(x, y);
    xy = {x, y};
  }
  for (int i = 0; i < 2 * pointCount; ++i) xy.Append(points[i]);
  VekFields(made).SetDoubles(kPoints, xy);
  VekFields(made).SetInteger(kHeadType, headType);
  // The leader is added once its points and head are written, so a redraw that this sets off finds
  // it complete.
  Changed(Fields().AddFeature(kLeaders, made));
  return leader ? VekIDrwLeader_var(made).GiveTo(leader) : S_OK;
}

// ---- Arrows of callouts ----

class VekEMarkupArrow : public VekIDrwMarkupArrow {
  VEK_COMPONENT(VekEMarkupArrow)
 public:
  void GetPoint(double& x, double& y) override {
    VekRawColldouble point = Fields().GetDoubles(kPosition);
    x = point.Size() == 2 ? point[1] : 0;
    y = point.Size() == 2 ? point[2] : 0;
  }
  double GetAngle() override { return Fields().GetDouble(kAngle); }
  double GetLength() override { return Fields().GetDouble("Length"); }
  int GetHeadType() override { return Fields().GetInteger(kHeadType); }
  double GetHeadLength() override { return Fields().GetDouble("HeadLength"); }
  double GetHeadAngle() override { return Fields().GetDouble("HeadAngle"); }
  int GetThickness() override { return Fields().GetInteger("Thickness"); }
  void SetPoint(double x, double y) override { Fields().SetDoubles(kPosition, {x, y}); }
  void SetAngle(double degrees) override { Fields().SetDouble(kAngle, degrees); }
  void SetLength(double length) override { Fields().SetDouble("Length", length); }
  void SetHeadType(int type) override { Fields().SetInteger(kHeadType, type); }
  void SetHeadLength(double length) override { Fields().SetDouble("HeadLength", length); }
  void SetHeadAngle(double degrees) override { Fields().SetDouble("HeadAngle", degrees); }
  void SetThickness(int thickness) override { Fields().SetInteger("Thickness", thickness); }

 private:
  VekFields Fields() { return VekFields(GetImpl(0)); }
};
VEK_EXTENSION(VekEMarkupArrow, VekCodeExtension, kArrow)
VEK_ANSWERS(VekEMarkupArrow, VekIDrwMarkupArrow)

// ---- Factories ----

VekIDrwText_var VekDrwTextFactory::CreateIsolatedText(VekIView* view) {
  return view ? VekIDrwText_var(VekAddViewElement(view, kText)) : VekIDrwText_var();
}
void VekDrwTextFactory::SendEvent(VekIDrwText* text, int event) {
  // A new text is announced together with its father, whereas a change needs the text alone. Every
  // event other than kCreated counts as a change.
  if (event == kCreated)
    VekDibVisuEventsToolbox::DispatchCreate(text, VekISpecObject_var(text)->GetFather());
  else
    VekDibVisuEventsToolbox::DispatchModify(text);
}

// Extends the view itself, so GetImpl gives the view that the new texts and lines go into.
class VekEAnnotationFactory : public VekIDrwAnnotationFactory, public VekIAnnBaseFactory {
  VEK_COMPONENT(VekEAnnotationFactory)
 public:
  VekIDrwText_var CreateText(double x, double y, const VekUnicodeString& text) override {
    VekIDrwText_var made = VekDrwTextFactory::CreateIsolatedText(VekIView_var(GetImpl(0)));
    if (!made) return nullptr;
    made->SetPosition(x, y);
    made->SetString(text);
    return made;
  }
  // The leader starts at the text; its tip is the caller's to set.
  VekIDrwText_var CreateTextWithLeader(int symbol, double x, double y, const VekUnicodeString& text,
                                       VekIDrwLeader** leader) override {
    VekIDrwText_var made = CreateText(x, y, text);
    // Start and tip fall together at first. AddLeader leaves out lines and heads without length,
    // so nothing is seen of the leader until its tip is set.
    const double tip[] = {x, y};
    if (made) VekIDrwEltWithLeader_var(made)->CreateLeader(1, tip, symbol, leader);
    return made;
  }
  VekI2DLine_var CreateLine(const VekMathPoint2D& from, const VekMathPoint2D& to) override {
    const double start[] = {from.GetX(), from.GetY()}, end[] = {to.GetX(), to.GetY()};
    return VekI2DWFFactory_var(GetImpl(0))->CreateLine(start, end);
  }
};
VEK_EXTENSION(VekEAnnotationFactory, VekCodeExtension, "View")
VEK_ANSWERS(VekEAnnotationFactory, VekIDrwAnnotationFactory)
VEK_ANSWERS(VekEAnnotationFactory, VekIAnnBaseFactory)

// ---- How texts look ----

// Where a leader that begins beside the text is clear of the letters.
static VekMathPoint2D KeepOffLetters(const VekMathPoint2D& start, const VekMathVector2D& way,
                                     const double* size, const double* at, const double* step, double gap) {
  // The share of the way at which the line leaves the box around the letters, widened by the gap.
  // It stays 1 if the line ends inside, and then the start is left where it is.
  double leaves = 1;
  for (int i = 0; i < 2; ++i) {
    // A start that is already outside the widened box is clear of the letters.
    if (at[i] <= -gap || at[i] >= size[i] + gap) return start;
    // With a width of 20, a gap of 1 and a start on the right side at 20, a step of 10 to the
    // right gives (21 - 20) / 10 = 0.1: the start moves on by 1. The side that is reached first
    // counts.
    if (step[i] != 0) leaves = std::min(leaves, ((step[i] > 0 ? size[i] + gap : -gap) - at[i]) / step[i]);
  }
  return leaves < 1 ? start + way * leaves : start;
}

// A leader that would run across the letters starts on the side of the text that it leaves.
static VekMathPoint2D FindLeaderStart(const Layout& layout, const VekMathPoint2D& start,
                                      const VekMathPoint2D& next) {
  // Start and way are measured along the axes of the text, so its box has straight sides here
  // however the text is turned.
  const VekMathVector2D from = start - layout.lowerLeft, way = next - start;
  const double size[] = {layout.width, layout.height}, at[] = {from * layout.along, from * layout.up},
               step[] = {way * layout.along, way * layout.up};
  const double gap = layout.size / 4;
  double enters = 0, leaves = 1;
  for (int i = 0; i < 2; ++i) {
    // A line parallel to two sides that runs outside or along one of them can't cross the box, and
    // a division by its step would fail.
    if (step[i] == 0 && (at[i] <= 0 || at[i] >= size[i]))
      return KeepOffLetters(start, way, size, at, step, gap);
    if (step[i] == 0) continue;
    // The shares of the way at which the line meets the two opposite sides. Which comes first
    // depends on the direction, hence the minimum and maximum below. What remains between enters
    // and leaves lies inside in both directions.
    const double low = -at[i] / step[i], high = (size[i] - at[i]) / step[i];
    enters = std::max(enters, std::min(low, high));
    leaves = std::min(leaves, std::max(low, high));
  }
  // The length of line within the box, negative when it misses. A line that merely clips a corner
  // keeps its start, apart from the gap.
  if ((leaves - enters) * std::hypot(step[0], step[1]) < gap)
    return KeepOffLetters(start, way, size, at, step, gap);
  // Takes the point of the widened box nearest to the next point. For a box of 20 by 3.5 with a
  // gap of 0.875, a leader from the upper left corner to (50, 1) would cross all letters; it
  // starts at (20.875, 1) instead, on the right.
  return layout.At(std::clamp(at[0] + step[0], -gap, size[0] + gap),
                   std::clamp(at[1] + step[1], -gap, size[1] + gap));
}

VekLeaderShape VekReadLeaderShape(VekIDrwText* text, VekIDrwLeader* leader) {
  constexpr double kHeadLength = 3, kHeadAngle = 30;
  VekListVal<VekMathPoint2D> points;
  leader->GetPoints(points);
  // Changes the copy that is drawn and not the stored points, so the start is found anew when text
  // or tip move. It needs a second point to know the way.
  if (points.Size() > 1) points[1] = FindLeaderStart(Layout(text), points[1], points[2]);
  return {{points.begin(), points.end()},
          VekFields(leader).GetInteger(kHeadType),
          kHeadLength / VekGetScaleOnPaper(text),
          kHeadAngle};
}

// A text has one colour, whichever way it was given.
class VekTextProperties : public VekExtIVisProperties {
  VEK_COMPONENT(VekTextProperties, VekExtIVisProperties)
 public:
  HRESULT SetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned first,
                           int second) override {
    unsigned red = 0, green = 0, blue = 0;
    if (IsColor(propertyType, geomType) && SUCCEEDED(values.GetColor(red, green, blue)))
      VekIDrwTextProperties_var(GetImpl(0))->SetColor(red, green, blue);
    return VekExtIVisProperties::SetPropertiesAtt(values, propertyType, geomType, first, second);
  }
  HRESULT GetPropertiesAtt(VekVisPropertiesValues& values, int propertyType, int geomType, unsigned first,
                           int second) override {
    // The general properties are read first, so that the colour of the text replaces theirs.
    const HRESULT rc = VekExtIVisProperties::GetPropertiesAtt(values, propertyType, geomType, first, second);
    const int color = VekFields(GetImpl(0)).GetInteger(kColor);
    if (IsColor(propertyType, geomType)) values.SetColor(color >> 16 & 255, color >> 8 & 255, color & 255);
    return rc;
  }
  HRESULT ResetPropertiesAtt(int propertyType, int geomType) override {
    if (IsColor(propertyType, geomType)) VekFields(GetImpl(0)).Unset(kColor);
    return VekExtIVisProperties::ResetPropertiesAtt(propertyType, geomType);
  }

 private:
  static bool IsColor(int propertyType, int geomType) {
    // The colour of a text goes by the lines, either asked for alone or along with all other
    // properties.
    return geomType == VekGeomLines && (propertyType == VekPropertyColor || propertyType == VekPropertyAll);
  }
};
VEK_EXTENSION(VekTextProperties, VekDataExtension, kText)
VEK_ANSWERS(VekTextProperties, VekIVisProperties)

class VekTextShape : public VekExtElementVisu {
  VEK_COMPONENT(VekTextShape, VekExtElementVisu)
 public:
  VekRep* BuildRep() override {
    Layout layout(GetImpl(0));
    VekFields fields(GetImpl(0));
    int color = fields.GetInteger(kColor);
    attributes_ = VekGraphicAttributeSet();
    // This has to be done before the first Add, which gives these attributes to each part.
    attributes_.SetColor(color >> 16 & 255, color >> 8 & 255, color & 255);
    attributes_.SetThickness(1);
    Vek2DBagRep* bag = Vek2DBagRep::CreateRep();
    // The lines go from top to bottom, measured from the lower edge. Three lines of 3.5 are 14.7
    // high, so they stand at 11.2, 5.6 and 0, the last one on the edge itself.
    double baseLine = layout.height - layout.size;
    for (const VekUnicodeString& line : layout.lines) {
      float position[2];
      Narrow(layout.At(0, baseLine), position);
      Add(*bag, Vek2DTextRep::CreateRep(
                    new Vek2DTextGP(position, line, static_cast<float>(layout.size),
                                    static_cast<float>(fields.GetDouble(kAngle) * VekPI / 180))));
      baseLine -= kLineSpacing * layout.size;
    }
    if (fields.GetInteger(kFrame)) AddFrame(*bag, layout);
    for (const VekIDrwLeader_var leader : fields.GetFeatures(kLeaders)) AddLeader(*bag, leader);
    VekShowObject(*bag, GetImpl(0));
    return bag;
  }

 protected:
  // A linked parameter can change while no field of the text does. Its stamp is mixed in so that
  // the stamp of the text changes too.
  int GetStamp() override {
    return MixStamps(VekExtElementVisu::GetStamp(),
                     MixStamps(VekFields(GetImpl(0)).GetFeatures(kParameters)));
  }

 private:
  static void Narrow(const VekMathPoint2D& point, float out[2]) {
    out[0] = static_cast<float>(point.GetX());
    out[1] = static_cast<float>(point.GetY());
  }
  void Add(Vek2DBagRep& bag, VekRep* rep) {
    rep->SetGraphicAttributeSet(attributes_);
    bag.AddChild(rep);
  }
  void AddLine(Vek2DBagRep& bag, const VekMathPoint2D& from, const VekMathPoint2D& to) {
    float a[2], b[2];
    Narrow(from, a);
    Narrow(to, b);
    Add(bag, Vek2DLineRep::CreateRep(a, b));
  }
  void AddFrame(Vek2DBagRep& bag, const Layout& layout) {
    // The frame keeps half a font size away from the letters on all four sides. The corners go
    // round in order, and the remainder joins the last one to the first.
    double margin = layout.size / 2, right = layout.width + margin, top = layout.height + margin;
    const VekMathPoint2D corners[] = {layout.At(-margin, -margin), layout.At(right, -margin),
                                      layout.At(right, top), layout.At(-margin, top)};
    for (int i = 0; i < 4; ++i) AddLine(bag, corners[i], corners[(i + 1) % 4]);
  }
  void AddLeader(Vek2DBagRep& bag, VekIDrwLeader* leader) {
    const VekLeaderShape shape = VekReadLeaderShape(VekIDrwText_var(GetImpl(0)), leader);
    const double shortest = VekGetDefaultTolerance().GetLength();  // what is shorter would be a speck
    for (std::size_t i = 1; i < shape.points.size(); ++i)
      if (shape.points[i - 1].DistanceTo(shape.points[i]) > shortest)
        AddLine(bag, shape.points[i - 1], shape.points[i]);
    // Type 0 means no head, and a single point has no direction for one.
    if (!shape.headType || shape.points.size() < 2) return;
    // The head follows the last stretch of the leader, even where it has bends. A stretch that is
    // too short gives no usable direction, so the head is left out.
    const VekMathVector2D last = shape.points.back() - shape.points[shape.points.size() - 2];
    if (last.Norm() <= shortest) return;
    float tip[2];
    Narrow(shape.points.back(), tip);
    const float direction[] = {static_cast<float>(last.GetX()), static_cast<float>(last.GetY())};
    Add(bag, Vek2DArrowSymbolRep::CreateRep(tip, direction, static_cast<float>(shape.headLength),
                                            static_cast<float>(shape.headAngle), shape.headType));
  }
  VekGraphicAttributeSet attributes_;
};
VEK_EXTENSION(VekTextShape, VekDataExtension, kText)
VEK_ANSWERS(VekTextShape, VekI2DGeoVisu)

// ---- Fonts ----

HRESULT VekDrwFontList::GetRegularVariant(const VekUnicodeString& font, VekUnicodeString& name) const {
  // The font counts as its own regular variant, whatever its name.
  name = font;
  return S_OK;
}
VekFont* VekFont::sGetFont(const VekUnicodeString&, unsigned, bool) {
  // One object, made at the first call, serves for all names and styles, so the measures used by
  // Layout don't depend on the font name. It lives as long as the program, and callers must not
  // delete it.
  static VekFont lettering;
  return &lettering;
}
