#include "host/values.h"

#include <charconv>
#include <cmath>

#include "host/refusal.h"

// From the origin, in millimetres: 1000 km. No angle needs more, either.
constexpr double kFarthest = 1e9;

static double ReadNumber(const std::string& text) {
  double number = 0;
  const char* end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc() || rest != end || !std::isfinite(number))
    throw Refusal("\"" + text + "\" is no number.");
  if (std::abs(number) > kFarthest)
    throw Refusal("\"" + text + "\" is too large: no model reaches farther than 1e9.");
  return number;
}

static std::vector<double> ReadNumbers(const std::string& text) {
  std::vector<double> numbers;
  for (std::size_t start = 0, end = 0; end != std::string::npos; start = end + 1) {
    end = text.find(',', start);
    numbers.push_back(ReadNumber(text.substr(start, end - start)));
  }
  return numbers;
}
static std::vector<double> ReadNumbers(const std::string& text, std::size_t count) {
  std::vector<double> numbers = ReadNumbers(text);
  if (numbers.size() != count)
    throw Refusal("\"" + text + "\" has too " + (numbers.size() < count ? "few" : "many") + " numbers.");
  return numbers;
}

void ReadValue(const std::string& text, std::string& name) {
  name = text;
}
void ReadValue(const std::string& text, Angle& angle) {
  angle.degrees = ReadNumbers(text, 1)[0];
}
void ReadValue(const std::string& text, Range& range) {
  const std::vector<double> ends = ReadNumbers(text, 2);
  range = {std::min(ends[0], ends[1]), std::max(ends[0], ends[1])};
  if (range.from == range.to) throw Refusal("Nothing lies within \"" + text + "\".");
}
void ReadValue(const std::string& text, Spot& spot) {
  const std::vector<double> numbers = ReadNumbers(text, 3);
  spot = {{numbers[0], numbers[1]}, numbers[2]};
  if (!(spot.radius > 0))
    throw Refusal("Nothing lies within \"" + text + "\": the radius must be more than 0.");
}
void ReadValue(const std::string& text, VekMathBox2D& box) {
  const std::vector<double> corners = ReadNumbers(text, 4);
  box = {{corners[0], corners[1]}, {corners[2], corners[3]}};
  if (corners[0] == corners[2] || corners[1] == corners[3])
    throw Refusal("Nothing lies within \"" + text + "\".");
}
void ReadValue(const std::string& text, ProfileLine& line) {
  const std::vector<double> numbers = ReadNumbers(text);
  if (numbers.size() < 4 || numbers.size() % 2)
    throw Refusal("\"" + text + "\" is no line: it takes two points at least, with two numbers each.");
  line.clear();
  for (std::size_t i = 0; i < numbers.size(); i += 2) {
    const VekMathPoint2D point(numbers[i], numbers[i + 1]);
    if (i && point.DistanceTo(line.back()) == 0)
      throw Refusal("\"" + text + "\" has the same point twice in a row.");
    line.push_back(point);
  }
}
