// The file of a document: named sections of bytes, in order, each with a checksum.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct DocumentSection {
  std::string kind;
  std::string bytes;
};

// Writes a new file beside the old one, then puts it in its place. Writing and reading throw a
// VekDocumentError.
void WriteDocumentFile(const std::string& path, const std::vector<DocumentSection>& sections);
// Whether it says so itself; it may be damaged all the same.
bool IsDocumentFile(const std::string& path);
// All sections, or the first ones.
std::vector<DocumentSection> ReadDocumentFile(const std::string& path, std::size_t most = SIZE_MAX);
