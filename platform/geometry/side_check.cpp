#include "platform/geometry/side_check.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>

#include "platform/geometry/tool_reach.h"

namespace vek::geometry {

static bool RunsInto(const TopoDS_Edge& edge, TopAbs_State side, BRepClass3d_SolidClassifier& tool,
                     double beside) {
  constexpr int kSteps = 4;  // a round edge may begin and end in one place
  if (BRep_Tool::Degenerated(edge)) return false;
  const BRepAdaptor_Curve curve(edge);
  const double from = curve.FirstParameter(), way = curve.LastParameter() - from;
  for (int i = 0; i <= kSteps; ++i) {
    tool.Perform(curve.Value(from + way * i / kSteps), beside + BRep_Tool::Tolerance(edge));
    if (tool.State() == side) return true;
  }
  return false;
}

bool StaysOnSide(const TopoDS_Shape& left, Operation operation, const TopoDS_Shape& tool, double fuzz) {
  constexpr double kBeside = 1e-4;
  if (left.IsNull() || !TopExp_Explorer(tool, TopAbs_SOLID).More()) return true;
  const TopAbs_State wrong = operation == Operation::Cut ? TopAbs_IN : TopAbs_OUT;
  const ToolReach reach(tool);
  BRepClass3d_SolidClassifier classifier(tool);
  TopTools_MapOfShape known;
  for (TopExp_Explorer face(left, TopAbs_FACE); face.More(); face.Next()) {
    Bnd_Box box;
    BRepBndLib::Add(face.Current(), box);
    if (!reach.IsNear(box)) continue;
    for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next())
      if (known.Add(edge.Current()) &&
          RunsInto(TopoDS::Edge(edge.Current()), wrong, classifier, kBeside + fuzz))
        return false;
  }
  return true;
}

}  // namespace vek::geometry
