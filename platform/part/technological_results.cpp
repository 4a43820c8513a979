// Holes and threads of a part.
#include <BRepAdaptor_Surface.hxx>
#include <algorithm>
#include <charconv>
#include <map>
#include <regex>

#include "platform/geometry/kernel.h"
#include "platform/knowledge/knowledge.h"
#include "platform/part/part_model.h"
#include "platform/part/threads.h"

bool vek::HasThread(const VekISpecObject_var& feature) {
  return VekFields(feature).GetDouble("ThreadDiameter") > 0;
}
static int IsThreaded(VekBaseUnknown* object) {
  return vek::HasThread(object);
}

// ---- Holes and threads ----

class VekPrtTechResult : public VekITerTechResBase {
  VEK_COMPONENT(VekPrtTechResult)
 public:
  HRESULT GetName(VekString& name) override {
    name = VekString(Self()->GetName().ConvertToChar());
    return S_OK;
  }
  HRESULT GetIdentifier(VekUnicodeString& identifier) override {
    identifier = Self()->GetName();
    return S_OK;
  }

  HRESULT GetFaces(VekListPtrVekFace& faces, const VekUnicodeString& context) override {
    if (context != "" && context != "MfDefault3DView") return S_OK;
    for (VekFace* face : ListWalls()) faces.Append(face);
    return S_OK;
  }

  HRESULT GetAxis(VekMathAxis& axis, const VekUnicodeString&) override {
    const std::vector<VekFace*> walls = ListWalls();
    if (walls.empty()) return E_FAIL;
    gp_Ax3 frame = GetFrame(walls.front());
    frame.Translate(gp_Vec(frame.Direction()) * -ListDepths(walls).front());
    VekMathDirection first = vek::kernel::FromKernel(frame.XDirection());
    VekMathDirection into = vek::kernel::FromKernel(frame.Direction());
    return axis.Set(vek::kernel::FromKernel(frame.Location()), first, into ^ first, into);
  }

 protected:
  VekISpecObject_var Self() { return GetImpl(); }

  // The cylinders of this hole and of its copies in patterns; of a thread the face that bears it.
  std::vector<VekFace*> ListWalls() {
    if (VekFields(Self()).GetBoolean("Deactivated")) return {};  // the bolt of a thread is still there
    VekPrtBody* builder = VekPrtBody::Of(Self());
    VekBody_var body = builder ? builder->GetBody() : nullptr;
    if (!body) return {};
    const vek::NamedShape& shape = builder->GetShape();
    std::vector<TopoDS_Shape> walls;
    if (VekUnicodeString face = VekFields(Self()).GetString("Face"); !face.IsEmpty())
      walls = shape.Find(face.ToStdString());
    else
      walls = shape.FindWithCopies(Self()->GetName().ToStdString() + "/Wall");
    std::vector<VekFace*> faces;
    for (const TopoDS_Shape& wall : walls)
      if (VekFace* face = vek::kernel::FindFace(body, wall)) faces.push_back(face);
    return faces;
  }

  // How deep in its hole each wall begins: cavities may part one in pieces.
  std::vector<double> ListDepths(const std::vector<VekFace*>& walls) {
    std::vector<double> depths(walls.size());
    if (!Self()->IsSubTypeOf("Hole")) return depths;
    const vek::NamedShape& shape = VekPrtBody::Of(Self())->GetShape();
    const std::string own = Self()->GetName().ToStdString() + "/Wall";
    const auto getName = [&](VekFace* wall) {  // one of several, where others drilled the same
      const vek::NamedShape::Names& names = shape.NamesOfFace(vek::kernel::FaceOf(wall));
      return *std::ranges::find_if(names, [&](auto& name) { return vek::IsSameOrCopy(name, own); });
    };
    std::map<std::string, double> mouths;
    for (std::size_t i = 0; i < walls.size(); ++i) {
      const gp_Ax3 frame = GetFrame(walls[i]);
      depths[i] = frame.Location().XYZ().Dot(frame.Direction().XYZ());
      double& mouth = mouths.emplace(getName(walls[i]), depths[i]).first->second;
      mouth = std::min(mouth, depths[i]);
    }
    for (std::size_t i = 0; i < walls.size(); ++i) depths[i] -= mouths.at(getName(walls[i]));
    return depths;
  }

  static bool IsInHole(VekFace* wall) {
    const TopoDS_Face face = vek::kernel::FaceOf(wall);
    const BRepAdaptor_Surface surface(face);
    // Pads that grow along their normal make cylinders with left-handed frames, which look to their axis.
    const bool looksOutwards =
        surface.GetType() != GeomAbs_Cylinder || surface.Cylinder().Position().Direct();
    return looksOutwards == (face.Orientation() == TopAbs_REVERSED);
  }

  // Of the thin line: the bottom of the thread, which lies in the material of a hole, and in that of a bolt.
  // It does so too where these have changed, and don't match their thread.
  double GetDrawnDiameter(VekFace* wall) {
    constexpr double kCore = 0.85;  // of the nominal diameter, near enough for every pitch
    const double nominal = VekFields(Self()).GetDouble("ThreadDiameter");
    const BRepAdaptor_Surface surface(vek::kernel::FaceOf(wall));
    const double ofFace = surface.GetType() == GeomAbs_Cylinder ? 2 * surface.Cylinder().Radius() : 0;
    if (IsInHole(wall)) return nominal > ofFace ? nominal : ofFace / kCore;
    return kCore * (ofFace > 0 ? ofFace : nominal);
  }

  // On the axis where the thread begins. A hole is drilled from its mouth; a bolt is threaded from its free
  // end, the one farther from the middle of the body.
  gp_Ax3 GetFrame(VekFace* wall) {
    BRepAdaptor_Surface surface(vek::kernel::FaceOf(wall));
    gp_Ax3 frame = surface.GetType() == GeomAbs_Cylinder ? surface.Cylinder().Position() : gp_Ax3();
    double from = surface.FirstVParameter(), to = surface.LastVParameter();
    gp_Dir into = frame.Direction();
    bool fromEnd;
    if (Self()->IsSubTypeOf("Hole")) {
      into = gp_Dir(vek::ReadTriple(Self(), "Direction"));
      fromEnd = into.Dot(frame.Direction()) < 0;
    } else {
      VekMathBox box;
      VekPrtBody::Of(Self())->GetBody()->GetBoundingBox(box);
      gp_Pnt middle = vek::kernel::ToKernel(box.GetCenter());
      auto end = [&](double v) { return frame.Location().Translated(gp_Vec(frame.Direction()) * v); };
      fromEnd = end(to).Distance(middle) > end(from).Distance(middle);
      if (fromEnd) into.Reverse();
    }
    gp_Pnt origin = frame.Location().Translated(gp_Vec(frame.Direction()) * (fromEnd ? to : from));
    return gp_Ax3(origin, into, frame.XDirection());
  }
};
VEK_EXTENSION(VekPrtTechResult, VekCodeExtension, "ThreadedFeature")
VEK_ANSWERS(VekPrtTechResult, VekITerTechResBase)

class VekPrtHoleResult : public VekIPrtTechResHole, public VekINewHole {
  VEK_COMPONENT(VekPrtHoleResult)
 public:
  HRESULT GetDirection(double direction[3]) override {
    vek::ReadTriple(GetImpl(), "Direction").Coord(direction[0], direction[1], direction[2]);
    return S_OK;
  }
};
VEK_EXTENSION(VekPrtHoleResult, VekCodeExtension, "Hole")
VEK_ANSWERS(VekPrtHoleResult, VekIPrtTechResHole)
VEK_ANSWERS(VekPrtHoleResult, VekINewHole)

// Metric threads are called after their diameter: "M10x1.25" becomes "M12x1.25" with it. Any other name is
// the designer's own.
static VekUnicodeString TellThread(std::string text, double diameter) {
  // No endless number: the search goes as deep as it is long.
  static const std::regex kMetric("(M|MJ|Tr|Rd|S) {0,3}([0-9]{1,6}[.,]?[0-9]{0,6})(?![/0-9])");
  constexpr double kNextSize = 0.02;  // nearer than any two sizes: a diameter may be told with its deviation
  const std::string now = VekUnicodeString().BuildFromNum(diameter).ToStdString();
  if (text.empty()) return ("M" + now).c_str();
  std::smatch found;
  if (!std::regex_search(text, found, kMetric, std::regex_constants::match_continuous)) return text.c_str();
  std::string number = found[2];
  std::replace(number.begin(), number.end(), ',', '.');
  double named = 0;
  std::from_chars(number.data(), number.data() + number.size(), named);
  if (std::abs(named - diameter) > kNextSize * diameter)
    text.replace(found.position(2), found.length(2), now);
  return text.c_str();
}

class VekPrtThreadResult : public VekPrtTechResult,
                           public VekIPrtTechResThread,
                           public VekIPrtThreadStandard,
                           public VekIPrtThread,
                           public VekIThreadedFaces {
  VEK_COMPONENT(VekPrtThreadResult, VekPrtTechResult)
 public:
  HRESULT GetText(VekUnicodeString& text) override {
    const VekFields thread(Self());
    text = TellThread(thread.GetString("ThreadText").ToStdString(), thread.GetDouble("ThreadDiameter"));
    return S_OK;
  }
  HRESULT GetDiameter(double& diameter) override {
    diameter = VekFields(Self()).GetDouble("ThreadDiameter");
    return S_OK;
  }
  HRESULT GetDepth(double& depth) override {
    depth = VekFields(Self()).GetDouble("ThreadDepth");
    if (depth > 0) return S_OK;
    std::vector<VekFace*> walls = ListWalls();
    if (walls.empty()) return E_FAIL;
    BRepAdaptor_Surface surface(vek::kernel::FaceOf(walls.front()));
    depth = surface.LastVParameter() - surface.FirstVParameter();
    return S_OK;
  }
  int GetStandardIndicator() override { return 1; }
  VekICkeParm_var GetParameter() override { return vek::GetValueOf(Self(), "ThreadDiameter"); }
  HRESULT GetDirection(double direction[3]) override {
    VekMathAxis axis;
    if (HRESULT answer = GetAxis(axis, ""); FAILED(answer)) return answer;
    axis.GetThirdDirection().GetCoord(direction[0], direction[1], direction[2]);
    return S_OK;
  }

  std::vector<VekThreadedFace> ListThreadedFaces() override {
    std::vector<VekThreadedFace> faces;
    const std::vector<VekFace*> walls = ListWalls();
    const std::vector<double> depths = ListDepths(walls);
    const double depth = VekFields(Self()).GetDouble("ThreadDepth");
    for (std::size_t i = 0; i < walls.size(); ++i)
      if (depth <= 0 || depths[i] < depth - Precision::Confusion())
        faces.push_back(Describe(walls[i], depths[i], depth));
    return faces;
  }

 private:
  VekThreadedFace Describe(VekFace* wall, double fromMouth, double depth) {
    VekThreadedFace thread{.face = wall, .inHole = IsInHole(wall), .drawnDiameter = GetDrawnDiameter(wall)};
    BRepAdaptor_Surface surface(vek::kernel::FaceOf(wall));
    if (surface.GetType() != GeomAbs_Cylinder) return thread;
    gp_Ax3 frame = GetFrame(wall);
    thread.start = vek::kernel::FromKernel(frame.Location());
    thread.along = vek::kernel::FromKernel(frame.Direction());
    thread.diameterOfFace = 2 * surface.Cylinder().Radius();
    thread.length = surface.LastVParameter() - surface.FirstVParameter();
    thread.fromMouth = fromMouth;
    thread.endsBeforeFace = depth > 0 && depth < fromMouth + thread.length - Precision::Confusion();
    if (thread.endsBeforeFace) thread.length = depth - fromMouth;
    return thread;
  }
};
VEK_EXTENSION(VekPrtThreadResult, VekCodeExtension, "ThreadedFeature")
VEK_ANSWERS(VekPrtThreadResult, VekIPrtTechResThread)
VEK_ANSWERS(VekPrtThreadResult, VekIPrtThreadStandard)
VEK_ANSWERS(VekPrtThreadResult, VekIPrtThread)
VEK_ANSWERS(VekPrtThreadResult, VekIThreadedFaces)
VEK_PRECONDITION(VekPrtThreadResult, IsThreaded)

// ---- Documents ----

class VekPrtTechDocument : public VekITerDocument {
  VEK_COMPONENT(VekPrtTechDocument)
 public:
  // One group a body.
  HRESULT GetResultGroups(VekIUnknownList** groups) override {
    if (!groups) return E_INVALIDARG;
    VekIUnknownList_var all = new VekIUnknownListImpl;
    VekIPrtContainer_var container = VekIContainerOfDocument_var(GetImpl())->GetSpecContainer();
    for (const VekISpecObject_var& body : VekFields(container->GetPart()).GetFeatures("Bodies")) {
      VekIUnknownList_var results = new VekIUnknownListImpl;
      for (const VekISpecObject_var& feature : VekFields(body).GetFeatures("Features"))
        if (VekITerTechResBase_var(feature) && !VekFields(feature).GetBoolean("Deactivated"))
          results->Add(~0u, feature);
      all->Add(~0u, results);
    }
    return all.GiveTo(groups);
  }
};
VEK_EXTENSION(VekPrtTechDocument, VekCodeExtension, "VekPart")
VEK_ANSWERS(VekPrtTechDocument, VekITerDocument)
