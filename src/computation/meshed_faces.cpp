#include "computation/meshed_faces.h"

#include <memory>

#include "platform/hidden_line/exact.h"

MeshedFaces::MeshedFaces(const VekDrwHLRBodyRecord& record) : record_(record) {
  const VekDrwSolStruct& solid = *record.solid;
  for (const auto& [face, meshed] : solid.MeshedFaces) {
    if (!face || !solid.PolyJournal) continue;
    VekRawCollPV images;
    solid.PolyJournal->FindLast(meshed, images);
    for (int i = 1; i <= images.Size(); ++i) sources_.emplace(images[i], face);
  }
}

std::vector<VekFace*> MeshedFaces::ListFaces(const VekHLRResultBrowser& browser) const {
  std::vector<VekFace*> faces;
  for (int i = 1; i <= browser.GetNbFaces() && !sources_.empty(); ++i)
    if (const VekHLRFace* face = browser.GetFace(i))
      if (const auto source = sources_.find(face->GetPolyFace()); source != sources_.end())
        faces.push_back(source->second);
  return faces;
}

VekEdge* MeshedFaces::FindEdge(const VekHLRResultBrowser& browser) const {
  const std::vector<VekFace*> faces = ListFaces(browser);
  return faces.size() == 2 ? GetCommonEdge(faces[0], faces[1]) : nullptr;
}

void MeshedFaces::AddLine(const VekIDrawItem_var& line, const VekHLRResultBrowser& browser,
                          SharedOutlines& outlines) const {
  std::vector<VekFace*> faces = ListFaces(browser);
  std::erase_if(faces, [](VekFace* face) { return face->GetPlane(); });
  double* coordinates = nullptr;
  int count = 0;
  if (faces.empty() || FAILED(browser.GetPoints2D(coordinates, count))) return;
  const std::unique_ptr<double[]> xy(coordinates);
  if (count != 2) return;  // round ones tell nothing of the axis
  outlines.Add(line, {{faces, record_.owner, record_.solid->ProfileElement, {xy[0], xy[1]}, {xy[2], xy[3]}}});
}
