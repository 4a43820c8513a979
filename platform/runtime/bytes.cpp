/*
 * Takes values off the front of the remaining bytes, and throws as soon as these are too few for
 * what is asked.
 */
#include "platform/runtime/bytes.h"

#include "platform/runtime/documents.h"

void VekByteReader::ThrowDamaged() {
  VekThrow(new VekDocumentError("Damaged"));
  std::abort();
}

std::uint64_t VekByteReader::Number() {
  std::uint64_t value = 0;
  // Seven bits a byte, the lowest first, with 128 added while more follow: 172, 2 gives 44 + 2 *
  // 128 = 300.
  for (int shift = 0; shift < 64 && !rest_.empty(); shift += 7) {
    auto byte = static_cast<unsigned char>(rest_.front());
    rest_.remove_prefix(1);
    value |= std::uint64_t{byte & 127u} << shift;
    if (byte < 128) return value;
  }
  ThrowDamaged();
}

std::uint64_t VekByteReader::Number(std::uint64_t most) {
  std::uint64_t value = Number();
  if (value > most) ThrowDamaged();
  return value;
}

double VekByteReader::Real() {
  if (rest_.size() < 8) ThrowDamaged();
  std::uint64_t bits = 0;
  // The lowest byte comes first, whatever the order of the machine.
  for (int i = 7; i >= 0; --i) bits = bits << 8 | static_cast<unsigned char>(rest_[i]);
  rest_.remove_prefix(8);
  return std::bit_cast<double>(bits);
}

std::string_view VekByteReader::Text() {
  std::size_t size = Count();
  std::string_view text = rest_.substr(0, size);
  rest_.remove_prefix(size);
  return text;
}
