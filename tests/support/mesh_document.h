// Documents without exact geometry, as scans and files of triangles are. They show the mesh of a body.
#pragma once

#include "platform/geometry/topology.h"
#include "platform/products/assembly.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/objects.h"
#include "platform/visualisation/primitives.h"

struct MeshDocument {
  // What documents show that have no representation yet, those that will be opened included. A whole mesh in
  // one face has no edges of its own: creases alone tell them.
  static inline VekBody_var shown;
  static inline VekFaceMesh triangles;  // shown when there is no body
  static inline bool inOneFace = false;
  static inline bool isDamaged = false, isInsideOut = false;
  static inline VekGraphicAttributeSet look;  // of each face

  explicit MeshDocument(VekBody* body);
  VekDocument_var mesh = new VekDocument("TestMesh"), products = VekProductServices::CreateDocument();
  VekIPrdObject_var product;
};
