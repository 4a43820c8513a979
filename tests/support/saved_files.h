// Drawings and models in files, to be opened again.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/generated.h"

// An empty folder for the files of one test.
struct SavedFiles {
  explicit SavedFiles(const char* name) : folder(std::filesystem::path(testing::TempDir()) / name) {
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
  }
  VekUnicodeString operator()(const char* name) const { return (folder / name).string(); }

  // Before the drawings that show it.
  void Save(const Assembly& model) const {
    model.bracketPart.document->Save((*this)("bracket"));
    model.boltPart.document->Save((*this)("bolt"));
    model.basePart.document->Save((*this)("base"));
    model.document->Save((*this)("products"));
  }

  void Rename(const char* from, const char* to) const { std::filesystem::rename(folder / from, folder / to); }

  std::filesystem::path folder;
};

// The generative view of a reopened drawing.
inline VekIView_var FindView(const VekDocument_var& drawing) {
  for (const VekIView_var view : VekISheet_var(VekGetDrawing(drawing)->GetSheets()[1])->GetViews())
    if (GenerationOf(view)) return view;
  return nullptr;
}
