#include "platform/runtime/values.h"

#include <locale.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>

namespace {

bool StartsCharacter(char c) {
  return (static_cast<unsigned char>(c) & 0xC0) != 0x80;
}

// Byte at which character `position` begins; the end when there are fewer.
std::size_t ByteOf(const std::string& text, int position) {
  if (position <= 0) return 0;
  for (std::size_t i = 0; i < text.size(); ++i)
    if (StartsCharacter(text[i]) && position-- == 0) return i;
  return text.size();
}

int CharactersBefore(const std::string& text, std::size_t byte) {
  return static_cast<int>(std::count_if(text.begin(), text.begin() + byte, StartsCharacter));
}

// Programs with windows follow the user's language, in which a comma may stand for the point. Documents are
// read elsewhere, too.
class PlainNumbers {
 public:
  PlainNumbers() : outer_(uselocale(GetPlain())) {}
  ~PlainNumbers() { uselocale(outer_); }
  PlainNumbers(const PlainNumbers&) = delete;

 private:
  static locale_t GetPlain() {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return plain;
  }
  locale_t outer_;
};

template <class Number>
std::string Format(Number value, const char* format) {
  const PlainNumbers plain;
  char buffer[400];  // the longest double in "%f" takes 317
  std::snprintf(buffer, sizeof buffer, format, value);
  return buffer;
}

void AppendUtf8(std::string& out, char32_t c) {
  if (c < 0x80) {
    out += static_cast<char>(c);
  } else if (c < 0x800) {
    out += {static_cast<char>(0xC0 | c >> 6), static_cast<char>(0x80 | (c & 0x3F))};
  } else if (c < 0x10000) {
    out += {static_cast<char>(0xE0 | c >> 12), static_cast<char>(0x80 | (c >> 6 & 0x3F)),
            static_cast<char>(0x80 | (c & 0x3F))};
  } else {
    out += {static_cast<char>(0xF0 | c >> 18), static_cast<char>(0x80 | (c >> 12 & 0x3F)),
            static_cast<char>(0x80 | (c >> 6 & 0x3F)), static_cast<char>(0x80 | (c & 0x3F))};
  }
}

constexpr char32_t kReplacement = 0xFFFD;  // stands for what is no character

char32_t NextCharacter(const std::string& text, std::size_t& i) {
  unsigned char lead = text[i++];
  if (lead < 0x80) return lead;
  int more = (lead >= 0xC0) + (lead >= 0xE0) + (lead >= 0xF0);
  if (more == 0) return kReplacement;
  char32_t c = lead & (0x3F >> more);
  for (; more > 0; --more) {
    if (i == text.size() || StartsCharacter(text[i])) return kReplacement;
    c = c << 6 | (text[i++] & 0x3F);
  }
  return c > 0x10FFFF ? kReplacement : c;
}

}  // namespace

VekUnicodeString& VekUnicodeString::Append(const VekUnicodeString& text) {
  text_ += text.text_;
  return *this;
}

int VekUnicodeString::GetLength() const {
  return CharactersBefore(text_, text_.size());
}

VekUnicodeString& VekUnicodeString::BuildFromNum(int value, const char* format) {
  text_ = Format(value, format ? format : "%d");
  return *this;
}
VekUnicodeString& VekUnicodeString::BuildFromNum(unsigned value, const char* format) {
  text_ = Format(value, format ? format : "%u");
  return *this;
}
VekUnicodeString& VekUnicodeString::BuildFromNum(double value, const char* format) {
  text_ = Format(value, format ? format : "%g");
  return *this;
}

int VekUnicodeString::ConvertToNum(int& value, const char* format) const {
  const PlainNumbers plain;
  return std::max(0, std::sscanf(text_.c_str(), format, &value));
}
int VekUnicodeString::ConvertToNum(double& value, const char* format) const {
  const PlainNumbers plain;
  return std::max(0, std::sscanf(text_.c_str(), format, &value));
}

int VekUnicodeString::SearchSubString(const VekUnicodeString& text, int start, bool fromEnd) const {
  std::size_t from = ByteOf(text_, start);
  std::size_t found = fromEnd ? text_.rfind(text.text_) : text_.find(text.text_, from);
  if (found == std::string::npos || found < from) return -1;
  return CharactersBefore(text_, found);
}

VekUnicodeString VekUnicodeString::SubString(int position, int length) const {
  if (length <= 0) return {};
  position = std::max(position, 0);
  std::size_t begin = ByteOf(text_, position), end = ByteOf(text_, position + length);
  return text_.substr(begin, end - begin);
}

VekUnicodeString& VekUnicodeString::ReplaceSubString(int position, int length, const VekUnicodeString& text) {
  position = std::max(position, 0);
  std::size_t begin = ByteOf(text_, position), end = ByteOf(text_, position + std::max(length, 0));
  text_.replace(begin, end - begin, text.text_);
  return *this;
}

bool VekUnicodeString::RemoveSubString(const VekUnicodeString& text, bool every) {
  if (text.IsEmpty()) return false;
  std::size_t at = text_.find(text.text_);
  if (at == std::string::npos) return false;
  do {
    text_.erase(at, text.text_.size());
    at = text_.find(text.text_, at);
  } while (every && at != std::string::npos);
  return true;
}

VekUnicodeString& VekUnicodeString::BuildFromUTF16(const char16_t* text) {
  text_.clear();
  for (; text && *text; ++text) {
    char32_t c = *text;
    if (c >= 0xD800 && c < 0xDC00 && text[1] >= 0xDC00 && text[1] < 0xE000)
      c = 0x10000 + ((c - 0xD800) << 10) + (*++text - 0xDC00);
    else if (c >= 0xD800 && c < 0xE000)
      c = kReplacement;
    AppendUtf8(text_, c);
  }
  return *this;
}

char16_t* VekUnicodeString::ConvertToUTF16() const {
  std::u16string wide;
  for (std::size_t i = 0; i < text_.size();) {
    char32_t c = NextCharacter(text_, i);
    if (c >= 0x10000) {
      wide += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
      wide += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
    } else {
      wide += static_cast<char16_t>(c);
    }
  }
  char16_t* out = new char16_t[wide.size() + 1];
  std::copy_n(wide.c_str(), wide.size() + 1, out);
  return out;
}

VekTime::VekTime()
    : microseconds_(std::chrono::duration_cast<std::chrono::microseconds>(
                        std::chrono::system_clock::now().time_since_epoch())
                        .count()) {}

VekUnicodeString VekTime::ConvertToString(const char* format) const {
  std::time_t seconds = microseconds_ / 1000000;
  std::tm local{};
  localtime_r(&seconds, &local);
  char buffer[200];
  buffer[std::strftime(buffer, sizeof buffer, format, &local)] = 0;
  return buffer;
}
