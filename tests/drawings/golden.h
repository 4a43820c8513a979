// Golden drawings: what is drawn today, kept as text in this folder. Whoever changes a drawing sees each line
// that changed, and takes the new one over with `./test --accept` once it is right.
#pragma once

#include <string>

// A drawing that differs from the kept one, or was never kept, is left beside it: "bracket.new.svg".
void ExpectGolden(const std::string& name, const std::string& drawing);

std::string ReadFile(const std::string& path);
