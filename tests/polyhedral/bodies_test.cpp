// Bodies made face by face, their cells, representations, stitching and checks.
#include "platform/visualisation/representations.h"
#include "tests/polyhedral/meshes.h"

// Six faces with points of their own, joined by the numbers that their vertices and edges get in the body.
TEST(PolyhedralBody, FacesFromMeshesJoin) {
  struct {
    const char* name;
    bool joinsVertices, joinsEdges;
  } cases[] = {{"by vertices", true, false}, {"by edges", false, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekMathPoint corners[8];
    for (int i = 0; i < 8; ++i) corners[i] = VekMathBox({0, 0, 0}, {100, 60, 40}).GetCorner(i);
    const int faces[6][4] = {{0, 1, 2, 3}, {1, 5, 3, 7}, {5, 4, 7, 6},
                             {4, 0, 6, 2}, {2, 3, 6, 7}, {4, 5, 0, 1}};
    Body body(VekPolyBody::CreateNative());
    for (const auto& face : faces) {
      VekPolyMeshImpl mesh(1, true, true);
      for (int corner : face) mesh.AddVertex(corners[corner]);
      mesh.AddTriangle(0, 2, 1);
      mesh.AddTriangle(1, 2, 3);
      mesh.SetPlaneSupport(corners[face[0]], corners[face[2]] - corners[face[0]],
                           corners[face[1]] - corners[face[0]]);
      const int lines[4][2] = {{0, 2}, {2, 3}, {1, 3}, {0, 1}};
      for (const auto& line : lines)
        mesh.AddBoundaryLine(line, 2, corners[face[line[0]]],
                             corners[face[line[1]]] - corners[face[line[0]]]);
      VekPolyFace* made = body->CreateFaceFromMesh(&mesh);
      for (int i = 0; i < 4 && c.joinsVertices; ++i) body->AddFaceVertex(made, i, face[i]);
      for (int i = 0; i < 4 && c.joinsEdges; ++i) {
        int a = face[lines[i][0]], b = face[lines[i][1]];
        body->AddFaceEdge(made, i, 8 * std::min(a, b) + std::max(a, b));
      }
    }
    EXPECT_EQ(OpenEdgesOf(body.get()), 0);
    EXPECT_EQ(body->GetNbFaces(), 6);
    EXPECT_EQ(body->GetNbEdges(), 12);
    EXPECT_EQ(body->GetNbVertices(), 8);
    EXPECT_EQ(VekPolyIsSolidBody(body.get()), S_OK);
    EXPECT_EQ(body->GetEdge(0)->GetIncidentFaces().size(), 2u);
    VekPolyVertexPointIterator points(body->GetVertex(0));
    ASSERT_TRUE(points.More());
    EXPECT_EQ(points.GetPoint()->GetNbEdges(), 3);
    EXPECT_EQ(points.GetPoint()->GetNbFaces(), 3);
    EXPECT_GE(points.GetPoint()->GetNbTriangles(), 3);
    points.Next();
    EXPECT_FALSE(points.More());
  }
}

TEST(PolyhedralBody, SurfacesHaveNumbersOfTheirOwn) {
  Body a = MakeBox({0, 0, 0}, {1, 1, 1}), b = MakeBox({0, 0, 0}, {1, 1, 1});
  EXPECT_GT(VekPolyGetID(a->GetFace(0)->GetSurface()), 0u);
  EXPECT_NE(VekPolyGetID(a->GetFace(0)->GetSurface()), VekPolyGetID(b->GetFace(0)->GetSurface()));
  EXPECT_EQ(VekPolyGetID(nullptr), 0u);
  EXPECT_EQ(VekPolyGetID(a->GetFace(0)), 0u);
}

// A file of triangles knows no faces: where they meet at an angle there are edges all the same.
TEST(PolyhedralBody, CreasesInsideAFaceAreEdges) {
  Body box = MakeBox({0, 0, 0}, {100, 60, 40}), body(VekPolyBody::CreateNative());
  std::vector<VekPolyTriangle> all;
  for (const VekMathPoint& point : box->GetPoints()) body->AddPoint(point);
  for (int i = 0; i < box->GetNbFaces(); ++i)
    all.insert(all.end(), box->GetFace(i)->GetTriangles().begin(), box->GetFace(i)->GetTriangles().end());
  body->AddFace(all);
  EXPECT_EQ(body->GetNbEdges(), 12);
  EXPECT_EQ(body->GetNbVertices(), 8);
}

// Drawings keep these numbers: they must be the same in each session and version, and whatever else changes.
TEST(PolyhedralBody, CellsKeepTheirNumbers) {
  Body box = MakeBox({0, 0, 0}, {100, 60, 40});
  std::map<int, VekPolyCell*> cells;
  for (int i = 0; i < box->GetNbFaces(); ++i) cells[box->GetFace(i)->GetTag()] = box->GetFace(i);
  for (int i = 0; i < box->GetNbEdges(); ++i) cells[box->GetEdge(i)->GetTag()] = box->GetEdge(i);
  for (int i = 0; i < box->GetNbVertices(); ++i) cells[box->GetVertex(i)->GetTag()] = box->GetVertex(i);
  EXPECT_EQ(cells.size(), 6u + 12 + 8);
  EXPECT_GT(cells.begin()->first, 0);
  EXPECT_EQ(box->GetEdge(0)->GetTag(), 1499945155);
  EXPECT_EQ(box->GetFace(0)->GetTag(), 896260816);

  // A corner is cut off: what it leaves of an edge is that edge, the faces too.
  Body tool = MakeBox({80, -10, -10}, {110, 70, 20});
  VekPolyBody* out = nullptr;
  ASSERT_EQ(
      VekPolyBodyBoolean().Run(box.get(), nullptr, tool.get(), nullptr, VekPolyDifference, nullptr, out),
      S_OK);
  Body cut(out);
  int kept = 0, made = 0;
  for (int i = 0; i < cut->GetNbEdges(); ++i) {
    VekPolyEdge* edge = cut->GetEdge(i);
    auto source = cells.find(edge->GetTag());
    source == cells.end() ? ++made : ++kept;
    if (source == cells.end()) continue;
    const VekPolyEdge* old = source->second->CastToEdge();
    ASSERT_TRUE(old);
    const VekMathLine line(box->GetPoints()[old->GetPoints().front()],
                           box->GetPoints()[old->GetPoints().back()]);
    for (int point : edge->GetPoints()) EXPECT_LT(line.DistanceTo(cut->GetPoints()[point]), 1e-3);
  }
  EXPECT_EQ(kept, 11) << "one lies wholly inside the tool";
  EXPECT_EQ(made, 7);
}

// A closed edge has no vertex: the rim of a cylinder whose side is one face.
TEST(PolyhedralBody, RoundRimsAreClosedEdges) {
  Body prism = MakeCylinder({0, 0}, 10, 24, 0, 5), body(VekPolyBody::CreateNative());
  for (const VekMathPoint& point : prism->GetPoints()) body->AddPoint(point);
  std::vector<VekPolyTriangle> side;
  for (int i = 2; i < prism->GetNbFaces(); ++i)
    side.insert(side.end(), prism->GetFace(i)->GetTriangles().begin(),
                prism->GetFace(i)->GetTriangles().end());
  body->AddFace(prism->GetFace(0)->GetTriangles());
  body->AddFace(prism->GetFace(1)->GetTriangles());
  body->AddFace(side);
  ASSERT_EQ(body->GetNbEdges(), 2);
  EXPECT_EQ(body->GetNbVertices(), 0);
  EXPECT_EQ(body->GetEdge(0)->GetPoints().size(), 25u);
  EXPECT_EQ(body->GetEdge(0)->GetPoints().front(), body->GetEdge(0)->GetPoints().back());
}

// A representation holds faces with points of their own, the lines of its edges, and things that stand alone.
TEST(PolyhedralBody, RepresentationsComeAndGo) {
  Body box = MakeBox({0, 0, 0}, {100, 60, 40});
  Vek3DRep* exported = VekPolyBodyRepExporter::Export(box.get(), {});
  auto* leaf = dynamic_cast<Vek3DLeafRep*>(exported->GetChildren()[1]);
  ASSERT_TRUE(leaf);
  const float lone[] = {200, 0, 0}, wire[] = {0, 0, 0, 0, 0, -50, 0, 50, -50};
  leaf->AddGP(new Vek3DMarkerGP(lone, 1, 1), {});
  leaf->AddGP(new Vek3DLineGP(wire, 3), {});

  VekPolyBody* out = nullptr;
  VekPolyDiagnosis* diagnosis = nullptr;
  VekPolyBodyRepAdapter adapter;
  ASSERT_EQ(adapter.Run(leaf, out, diagnosis), S_OK);
  Body read(out);
  EXPECT_EQ(diagnosis, nullptr);
  EXPECT_EQ(read->GetNbFaces(), 6);
  EXPECT_NEAR(VolumeOf(out), 240000, 1e-3);
  ASSERT_TRUE(read->GetAttributes());
  EXPECT_TRUE(read->GetAttributes()->HasVolumes() && read->GetAttributes()->HasWires() &&
              read->GetAttributes()->HasPoints());
  int lonePoints = 0, wires = 0;
  for (int i = 0; i < read->GetNbVertices(); ++i) {
    const VekIPolyPoint& point = read->GetVertex(i)->GetPoint();
    lonePoints += point.GetNbEdges() + point.GetNbFaces() + point.GetNbTriangles() == 0;
  }
  for (int i = 0; i < read->GetNbEdges(); ++i) wires += !read->GetEdge(i)->HasIncidentFaces();
  EXPECT_EQ(lonePoints, 1);
  EXPECT_EQ(wires, 1);
  // A group has no geometry of its own.
  ASSERT_EQ(adapter.Run(exported, out, diagnosis), S_OK);
  EXPECT_EQ(out, nullptr);

  // Of the wire, a tool around its first half takes just that.
  Body tool = MakeBox({-10, -10, -60}, {10, 25, -1});
  ASSERT_EQ(VekPolyBodyBoolean().Run(read.get(), nullptr, tool.get(), nullptr, VekPolyCommon, nullptr, out),
            S_OK);
  Body cut(out);
  ASSERT_EQ(cut->GetNbEdges(), 1);
  EXPECT_EQ(cut->GetPoints()[cut->GetEdge(0)->GetPoints().back()], VekMathPoint(0, 25, -50));
  exported->Destroy();
}

// Faces that were meshed apart: points a little off, and a corner of one in the middle of its neighbour's
// edge.
TEST(PolyhedralBody, StitchingClosesGaps) {
  Body box = MakeBox({0, 0, 0}, {100, 60, 40}), loose(VekPolyBody::CreateNative());
  for (int i = 0; i < box->GetNbFaces(); ++i) {
    std::vector<VekPolyTriangle> triangles;
    for (const VekPolyTriangle& t : box->GetFace(i)->GetTriangles()) {
      int corners[3];
      for (int k = 0; k < 3; ++k)
        corners[k] = loose->AddPoint(box->GetPoints()[t[k]] + VekMathVector(0, 0, 0.0002 * i));
      if (i != 1) {
        triangles.push_back({corners[0], corners[1], corners[2]});
        continue;
      }
      // The top is divided more finely than its neighbours.
      VekMathPoint a = loose->GetPoints()[corners[0]], b = loose->GetPoints()[corners[1]];
      int middle = loose->AddPoint(a + (b - a) * 0.5);
      triangles.push_back({corners[0], middle, corners[2]});
      triangles.push_back({middle, corners[1], corners[2]});
    }
    loose->AddFace(triangles, box->GetSupport(box->GetFace(i)));
  }
  EXPECT_GT(OpenEdgesOf(loose.get()), 0);
  std::unique_ptr<VekPolyDiagnosis> diagnosis(Poly::GetDiagnosis(loose.get()));
  ASSERT_TRUE(diagnosis);
  EXPECT_EQ(diagnosis->GetErrorCode(), 1);

  VekPolyBodyJoinDecimateBuilder builder;
  EXPECT_EQ(builder.Run(), nullptr);
  builder.Add(loose.get());
  builder.SetStitchTolerance(0.01);
  Body joined(builder.Run());
  EXPECT_EQ(OpenEdgesOf(joined.get()), 0);
  EXPECT_NEAR(VolumeOf(joined.get()), 240000, 20);
  EXPECT_EQ(VekPolyGetID(joined->GetFace(1)->GetSurface()), VekPolyGetID(box->GetFace(1)->GetSurface()));
}

TEST(PolyhedralBody, KnowsWhichWayItsTrianglesLook) {
  Body box = MakeBox({10, 10, 10}, {20, 20, 20});
  VekPolyBodySolidOrientationChecker checker(VekGetDefaultTolerance());
  EXPECT_EQ(checker.Run(box.get(), 2), 0);
  VekPolyBodyFlipTrianglesOper(box.get()).Run();
  EXPECT_EQ(checker.Run(box.get(), 2), 1);
  EXPECT_LT(checker.Run(nullptr, 2), 0);
  EXPECT_EQ(Poly::IsValid(box.get()), S_OK);
  std::unique_ptr<VekPolyDiagnosis> diagnosis(Poly::GetGeoDiagnosis(box.get()));
  ASSERT_TRUE(diagnosis);
  EXPECT_EQ(diagnosis->GetErrorCode(), 2);
}
