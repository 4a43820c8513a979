// What is drawn: the 3D model of a STEP file, or the example.
#pragma once

#include <memory>
#include <string>

#include "host/examples.h"
#include "platform/products/assembly.h"

struct Model {
  // The example when the path is empty. Throws a VekError when the file can't be read; what had to be mended
  // is told on the way.
  explicit Model(const std::string& path);

  std::unique_ptr<Bracket> example;
  VekDocument_var document;
  VekIPrdObject_var root;
};
