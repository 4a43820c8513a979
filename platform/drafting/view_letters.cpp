/*
 * Counts the views of a drawing and writes the numbers as letters, in a base of 23 without a zero.
 * Taking a letter moves the stored last number to the next one that nobody chose. Keeping a letter
 * stores its number only if it lies above that last one, because lower ones are not given again
 * anyway.
 */
#include "platform/drafting/view_letters.h"

#include <string_view>

#include "platform/features/fields.h"

namespace {

constexpr std::string_view kLetters = "ABCDEFGHJKLMNPRSTUVWXYZ";
constexpr int kCount = kLetters.size();
constexpr char kLast[] = "LastViewLetter";
constexpr char kChosen[] = "ChosenViewLetters";  // those that come after the last one

// 24 gives A for 23 % 23, then 23 / 23 leaves 1, another A: "AA".
std::string Write(int number) {
  std::string letters;
  for (; number > 0; number = (number - 1) / kCount)
    letters.insert(letters.begin(), kLetters[(number - 1) % kCount]);
  return letters;
}
// 0 for what is never given.
int Read(const std::string& letters) {
  // Four letters reach 292560 at most, so the sum below cannot overflow.
  constexpr std::size_t kLongest = 4;
  int number = 0;
  if (letters.size() > kLongest) return 0;
  for (char letter : letters) {
    const std::size_t position = kLetters.find(letter);
    if (position == std::string_view::npos) return 0;
    number = number * kCount + static_cast<int>(position) + 1;
  }
  return number;
}

}  // namespace

VekUnicodeString VekTakeViewLetter(VekBaseUnknown* drawing) {
  const VekFields fields(drawing);
  const VekRawColldouble chosen = fields.GetDoubles(kChosen);
  int number = fields.GetInteger(kLast) + 1;
  while (chosen.Locate(number)) ++number;
  fields.SetInteger(kLast, number);
  return Write(number).c_str();
}

void VekKeepViewLetter(VekBaseUnknown* drawing, const VekUnicodeString& letter) {
  const VekFields fields(drawing);
  const int number = Read(letter.ToStdString());
  VekRawColldouble chosen = fields.GetDoubles(kChosen);
  // Read's 0 ends here too.
  if (!drawing || number <= fields.GetInteger(kLast) || chosen.Locate(number)) return;
  chosen.Append(number);
  fields.SetDoubles(kChosen, chosen);
}
