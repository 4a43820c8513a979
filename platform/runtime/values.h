// Result codes, identifiers, texts and values of any kind.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <variant>

// A result code: 0 done, 1 done with nothing to do or a negative answer, below 0 failed.
using HRESULT = std::int32_t;
inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005u);
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057u);
inline constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFFu);
inline constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002u);
inline constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001u);
inline constexpr HRESULT E_ACCESSDENIED = static_cast<HRESULT>(0x80070005u);
inline constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000Eu);

inline constexpr bool SUCCEEDED(HRESULT code) {
  return code >= 0;
}
inline constexpr bool FAILED(HRESULT code) {
  return code < 0;
}

// Identifier of an interface, 16 bytes compared by value.
struct GUID {
  std::uint64_t low =
      0;  // the first eight bytes in memory: the first three groups of the text, little-endian
  std::uint64_t high = 0;  // the last eight bytes, in the order of the text

  constexpr GUID() = default;
  constexpr GUID(std::uint64_t low, std::uint64_t high) : low(low), high(high) {}
  // The usual text form, with or without braces: "209F24F4-465C-11D3-B802-0008C70FC870".
  constexpr explicit GUID(std::string_view text);
  // The identifier of an interface that has no other: made from its name, the same in every process.
  static constexpr GUID FromName(std::string_view name);

  constexpr bool operator==(const GUID&) const = default;
  constexpr std::uint64_t Hash() const { return low ^ (high * 0x9E3779B97F4A7C15ull); }
};
using IID = GUID;

constexpr GUID::GUID(std::string_view text) {
  auto valueOf = [](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
  };
  std::uint8_t bytes[16] = {};
  int digits = 0;
  for (char c : text) {
    const int value = valueOf(c);
    if (value < 0 || digits == 32) continue;
    bytes[digits / 2] = static_cast<std::uint8_t>(bytes[digits / 2] * 16 + value);
    ++digits;
  }
  constexpr int kMemoryOrder[16] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
  for (int i = 0; i < 8; ++i) {
    low |= std::uint64_t{bytes[kMemoryOrder[i]]} << (8 * i);
    high |= std::uint64_t{bytes[kMemoryOrder[i + 8]]} << (8 * i);
  }
}

constexpr GUID GUID::FromName(std::string_view name) {
  std::uint64_t a = 0xCBF29CE484222325ull, b = 0x84222325CBF29CE4ull;
  for (char c : name) {
    a = (a ^ static_cast<std::uint8_t>(c)) * 0x100000001B3ull;
    b = (b ^ static_cast<std::uint8_t>(c)) * 0x10000000233ull + 1;
  }
  return {a, b};
}

inline constexpr IID IID_IUnknown{"00000000-0000-0000-C000-000000000046"};

// Unicode text, kept as UTF-8. Positions and lengths count characters, from 0.
class VekUnicodeString {
 public:
  VekUnicodeString() = default;
  VekUnicodeString(const char* text) : text_(text ? text : "") {}
  VekUnicodeString(std::string text) : text_(std::move(text)) {}

  bool operator==(const VekUnicodeString&) const = default;
  bool operator==(const char* text) const { return text_ == (text ? text : ""); }
  auto operator<=>(const VekUnicodeString&) const = default;
  VekUnicodeString operator+(const VekUnicodeString& text) const { return text_ + text.text_; }
  VekUnicodeString& operator+=(const VekUnicodeString& text) { return Append(text); }
  VekUnicodeString& Append(const VekUnicodeString& text);

  bool IsEmpty() const { return text_.empty(); }
  int GetLength() const;
  // UTF-8; lives as long as this text and until it changes.
  const char* ConvertToChar() const { return text_.c_str(); }
  const std::string& ToStdString() const { return text_; }

  // `format` is that of printf for the one value; empty takes the shortest usual form.
  VekUnicodeString& BuildFromNum(int value, const char* format = nullptr);
  VekUnicodeString& BuildFromNum(unsigned value, const char* format = nullptr);
  VekUnicodeString& BuildFromNum(double value, const char* format = nullptr);
  // The number of values read: 0 when the text is no number, and `value` is left alone.
  int ConvertToNum(int& value, const char* format = "%d") const;
  int ConvertToNum(double& value, const char* format = "%lf") const;

  // Position of the first occurrence at or behind `start`, or of the last one; -1 when there is none.
  int SearchSubString(const VekUnicodeString& text, int start = 0, bool fromEnd = false) const;
  // Positions and lengths outside the text are cut to it.
  VekUnicodeString SubString(int position, int length) const;
  VekUnicodeString& ReplaceSubString(int position, int length, const VekUnicodeString& text);
  // True when there was an occurrence to take out.
  bool RemoveSubString(const VekUnicodeString& text, bool every = false);

  VekUnicodeString& BuildFromUTF16(const char16_t* text);
  // A new zero-terminated array, which the caller deletes.
  char16_t* ConvertToUTF16() const;
  // Texts of scripts; ConvertToBSTR hands out a new array, which the caller deletes.
  VekUnicodeString& BuildFromBSTR(const char16_t* text) { return BuildFromUTF16(text); }
  void ConvertToBSTR(char16_t** text) const { *text = ConvertToUTF16(); }

  unsigned ComputeHashKey() const { return static_cast<unsigned>(std::hash<std::string>()(text_)); }

 private:
  std::string text_;
};
// An 8-bit text behaves the same: UTF-8 holds both.
using VekString = VekUnicodeString;

template <>
struct std::hash<VekUnicodeString> {
  std::size_t operator()(const VekUnicodeString& text) const {
    return std::hash<std::string>()(text.ToStdString());
  }
};

// Date and time, now when made.
class VekTime {
 public:
  VekTime();
  explicit VekTime(std::int64_t microseconds) : microseconds_(microseconds) {}
  // Since the beginning of 1970, in universal time.
  std::int64_t GetMicroseconds() const { return microseconds_; }
  auto operator<=>(const VekTime&) const = default;
  // `format` is that of strftime, in local time.
  VekUnicodeString ConvertToString(const char* format) const;

 private:
  std::int64_t microseconds_;
};
