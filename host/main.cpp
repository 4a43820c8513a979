#include <cstdio>

int main() {
  std::fprintf(stderr, "Views cannot be generated yet, so there is nothing to draw.\n");
  return 1;
}
