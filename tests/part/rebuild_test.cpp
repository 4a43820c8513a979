#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/examples.h"

TEST(Scratch, Bracket) {
  Bracket bracket;
  VekBody_var body = bracket.GetBody();
  VekListPtrVekFace faces;
  body->GetCells(2, faces);
  for (VekFace* face : faces) {
    VekIBRepAccess_var name = VekBRepDecodeCellInBody(face, body);
    ASSERT_TRUE(name);
    std::cout << name->GetFeature()->GetDisplayName().ConvertToChar() << "\n";
  }
  Assembly a;
  std::cout << a.firstBolt << a.secondBolt << "\n";
}
