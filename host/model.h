// What is drawn: a 3D model from a file, or the example.
#pragma once

#include <memory>
#include <string>

#include "host/examples.h"
#include "platform/products/assembly.h"

struct Model {
  // A STEP file, or a part or product that was saved; the example when the path is empty. Throws a VekError
  // or a Refusal when there is no model to be had from the file; what had to be mended is told on the way.
  explicit Model(const std::string& path);

  std::unique_ptr<Bracket> example;
  VekDocument_var document;
  VekIPrdObject_var root;

 private:
  void ReadStep(const std::string& path);
  void Open(const std::string& path);
  void Show(const VekDocument_var& part);
};
