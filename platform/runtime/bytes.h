// Values written into a string of bytes, and read back with every length checked.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

// Small numbers take one byte. The order is the reader's business: there are no names.
class VekByteWriter {
 public:
  void Number(std::uint64_t value) {
    for (; value > 127; value >>= 7) bytes_ += static_cast<char>(value | 128);
    bytes_ += static_cast<char>(value);
  }
  void Integer(std::int64_t value) {  // the sign goes last, so that small negative numbers are short too
    Number(static_cast<std::uint64_t>(value) << 1 ^ static_cast<std::uint64_t>(value >> 63));
  }
  void Real(double value) {
    auto bits = std::bit_cast<std::uint64_t>(value);
    char raw[8];
    for (char& byte : raw) {
      byte = static_cast<char>(bits);
      bits >>= 8;
    }
    bytes_.append(raw, 8);
  }
  void Text(std::string_view text) {
    Number(text.size());
    bytes_ += text;
  }
  std::string Take() { return std::move(bytes_); }

 private:
  std::string bytes_;
};

// Throws a VekDocumentError, "Damaged", when the bytes end too early or cannot be what was written.
class VekByteReader {
 public:
  // The bytes must live as long as the reader.
  explicit VekByteReader(std::string_view bytes) : rest_(bytes) {}

  std::uint64_t Number();
  std::int64_t Integer() {
    std::uint64_t value = Number();
    return static_cast<std::int64_t>(value >> 1 ^ (~(value & 1) + 1));
  }
  double Real();
  std::string_view Text();
  // A number up to `most`.
  std::uint64_t Number(std::uint64_t most);
  // How many items follow, each of which takes `smallest` bytes at least: never more than the bytes can hold.
  std::size_t Count(std::size_t smallest = 1) {
    std::uint64_t count = Number();
    if (count > rest_.size() / smallest) ThrowDamaged();
    return count;
  }
  bool AtEnd() const { return rest_.empty(); }
  [[noreturn]] static void ThrowDamaged();

 private:
  std::string_view rest_;
};
