/*
 * Walks a tree of representations and converts its visible nodes to polyhedral bodies, each with
 * its placement, and tests such bodies for loose vertices and edges. A switch selects between an
 * importer that heals and a plain adapter; both deliver through Convert.
 */
#include "preprocessing/cell_helpers.h"

#include <memory>

#include "platform/polyhedral/operators.h"
#include "platform/visualisation/representations.h"
#include "startup/switches.h"

static HRESULT Convert(VekPolyBodyRepAdapter& adapter, VekRep& rep, std::size_t number,
                       VekPolyBody_var& body) {
  auto* node = VekSysDynamicCast<Vek3DRep>(&rep);
  if (Switch::DRW_PolyData_HealingRepImport) {
    VekPolyBody* healed = nullptr;
    HRESULT answer = VekPolyBodyWithHealingRepImporter::CleanRep(node, healed);
    // The healing importer gets no number, so it is set here; the adapter numbers by itself.
    if (healed) healed->SetIdentifier(static_cast<int>(number));
    *body.Receive() = healed;
    return answer;
  }
  VekPolyBody* converted = nullptr;
  VekPolyDiagnosis* diagnosis = nullptr;
  HRESULT answer = adapter.Run(node, converted, diagnosis);
  delete diagnosis;
  *body.Receive() = converted;
  return answer;
}

static bool IsEmpty(const VekPolyBody* body) {
  return !body || !(body->GetNbFaces() || body->GetNbEdges() || body->GetNbVertices());
}

std::vector<PlacedPolyBody> GetPolyBodiesFromRep(VekRep* rep, HRESULT* answer) {
  HRESULT last = rep ? S_OK : E_INVALIDARG;
  // S_FALSE also keeps the walk below from starting, so a hidden root gives no bodies.
  if (rep && rep->IsHidden()) last = S_FALSE;
  std::vector<PlacedPolyBody> bodies;
  if (last == S_OK) {
    VekPolyBodyRepAdapter adapter;  // one for all: it numbers the bodies
    Vek3DRepHierarchyIterator nodes(rep);
    while (VekRep* node = nodes.Next()) {
      if (node->IsHidden()) continue;
      VekPolyBody_var body;
      last = Convert(adapter, *node, bodies.size() + 1, body);
      // Just an empty mesh that converted well is skipped. A failed conversion keeps its entry, so
      // that the caller learns of the damaged mesh.
      if (SUCCEEDED(last) && IsEmpty(body)) continue;
      VekMathTransformation placement;
      // A node without a matrix keeps the default placement.
      if (const Vek4x4Matrix* matrix = nodes.GetMatrix())
        VekPolyVisuUtils::ToTransformation(*matrix, placement);
      bodies.push_back({body, placement});
    }
  }
  if (answer) *answer = last;
  return bodies;
}

bool HasIsolatedPolyVertices(const VekPolyBody* body) {
  for (int i = 0; body && i < body->GetNbVertices(); ++i) {
    // A vertex is isolated when no edge, face or triangle uses its point.
    const VekIPolyPoint& point = body->GetVertex(i)->GetPoint();
    if (!point.GetNbEdges() && !point.GetNbFaces() && !point.GetNbTriangles()) return true;
  }
  return false;
}

bool HasWirePolyEdges(const VekPolyBody* body) {
  for (int i = 0; body && i < body->GetNbEdges(); ++i)
    if (VekPolyEdge* edge = body->GetEdge(i); edge && !edge->HasIncidentFaces()) return true;
  return false;
}
