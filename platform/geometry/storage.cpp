// How the geometry of a document is saved: curves on planes as plain numbers, all else in the kernel's own
// form.
#include <BinTools_Curve2dSet.hxx>
#include <BinTools_CurveSet.hxx>
#include <BinTools_ShapeSet.hxx>
#include <BinTools_SurfaceSet.hxx>
#include <algorithm>
#include <locale>
#include <sstream>
#include <unordered_map>

#include "platform/geometry/body.h"
#include "platform/geometry/curves.h"
#include "platform/geometry/factory.h"
#include "platform/geometry/surfaces.h"
#include "platform/runtime/bytes.h"

using namespace vek::geometry;

namespace {

constexpr unsigned kFormat = 1;

enum class Kind {
  PLine = 1,
  PCircle,
  PEllipse,
  PSpline,
  PCurve,
  Curve,
  Plane,
  Surface,
  Point,
  PointOnSurface,
  Body
};

void Put(VekByteWriter& out, std::initializer_list<double> values) {
  for (double value : values) out.Real(value);
}
void Put(VekByteWriter& out, const VekMathCoordinates& p) {
  Put(out, {p.GetX(), p.GetY(), p.GetZ()});
}
void Put(VekByteWriter& out, const VekMathCoordinates2D& p) {
  Put(out, {p.GetX(), p.GetY()});
}

double Finite(VekByteReader& in) {
  double value = in.Real();
  if (!std::isfinite(value)) VekByteReader::ThrowDamaged();
  return value;
}
double Positive(VekByteReader& in) {
  double value = Finite(in);
  if (value <= 0) VekByteReader::ThrowDamaged();
  return value;
}
// In a list that counts from 1; the kernel's lists throw past their end.
int Position(VekByteReader& in) {
  auto position = static_cast<int>(in.Number(0x7fffffff));
  if (position == 0) VekByteReader::ThrowDamaged();
  return position;
}
VekMathPoint2D Point2D(VekByteReader& in) {
  double x = Finite(in);
  return {x, Finite(in)};
}
VekMathPoint Point(VekByteReader& in) {
  double x = Finite(in), y = Finite(in);
  return {x, y, Finite(in)};
}

// The kernel writes its counts as text. In the language of a program 1000 may be "1,000", which no other one
// could read.
template <class Stream>
Stream MakeStream(const std::string& block = {}) {
  Stream stream(block, std::ios::binary);
  stream.imbue(std::locale::classic());
  return stream;
}

// The kernel trusts what it reads: only blocks that arrived whole get there.
void PutBlock(VekByteWriter& out, const std::string& block) {
  out.Number(GUID::FromName(block).low);
  out.Text(block);
}
std::istringstream Block(VekByteReader& in) {
  std::uint64_t check = in.Number();
  std::string_view block = in.Text();
  if (GUID::FromName(block).low != check) VekByteReader::ThrowDamaged();
  return MakeStream<std::istringstream>(std::string(block));
}

// Geometry that several objects may share.
struct KernelSets {
  BinTools_ShapeSet shapes;
  BinTools_Curve2dSet curvesOnSurfaces;
  BinTools_CurveSet curves;
  BinTools_SurfaceSet surfaces;

  template <class Act>
  void ForEach(Act act) {
    act(shapes);
    act(curvesOnSurfaces);
    act(curves);
    act(surfaces);
  }
};

}  // namespace

struct GeometryStorage {
  explicit GeometryStorage(VekGeoCont& container, std::unordered_set<const VekGeometry*> omitted = {})
      : container(container), omitted(std::move(omitted)) {}

  std::string Save();
  void Load(std::string_view bytes);

  // An object once, and none of its parts.
  bool IsWritten(const VekGeoCont::Range& range) const {
    return range.object && range.first == range.object->GetPersistentTag() &&
           !omitted.contains(range.object.Get());
  }
  void Begin(Kind kind, unsigned tag, int state);
  void NumberCells();
  void Write(VekGeometry& object);
  void WritePCurve(VekPCurve& curve, unsigned support);
  void WriteBody(VekCXBody& body);
  unsigned SupportTag(VekSurface* surface);

  VekGeometry_var Read(Kind kind, VekByteReader& in);
  VekGeometry_var ReadBody(VekByteReader& in);

  VekGeoCont& container;
  std::unordered_set<const VekGeometry*> omitted;
  KernelSets sets;
  VekByteWriter out;
  unsigned nextTag = 0, count = 0;
  std::vector<std::pair<VekSurface*, unsigned>>
      guests;            // supports from elsewhere, with the tags that they get
  unsigned support = 0;  // tag of the surface below the object that was read last
  std::istringstream shapeRoots;
};

// ---- Saving ----

// Cells get their tags when somebody first asks. Whoever opens the file later may ask in another order, and
// drawings know the cells by these tags: so those that have none yet get them now.
void GeometryStorage::NumberCells() {
  std::vector<VekCXBody*> bodies;
  for (const VekGeoCont::Range& range : container.ranges_)
    if (auto* body = dynamic_cast<VekCXBody*>(range.object.Get()); body && IsWritten(range))
      bodies.push_back(body);
  for (VekCXBody* body : bodies)
    if (const int count = body->CountCells()) body->TagOf(count);
}

std::string GeometryStorage::Save() {
  NumberCells();
  nextTag = container.nextTag_;
  for (const VekGeoCont::Range& range : container.ranges_)
    if (IsWritten(range)) Write(*range.object);
  for (const auto& [guest, tag] : guests) {
    Begin(Kind::Surface, tag, 0);
    out.Number(sets.surfaces.Add(vek::kernel::SurfaceOf(guest)));
  }
  VekByteWriter all;
  all.Number(kFormat);
  all.Number(nextTag);
  sets.ForEach([&](auto& set) {
    auto stream = MakeStream<std::ostringstream>();
    set.Write(stream);
    PutBlock(all, stream.str());
  });
  auto roots = MakeStream<std::ostringstream>();
  for (const VekGeoCont::Range& range : container.ranges_) {
    auto* body = dynamic_cast<VekCXBody*>(range.object.Get());
    if (!body || !IsWritten(range)) continue;
    for (const TopoDS_Shape& part : body->parts_) sets.shapes.Write(part, roots);
  }
  PutBlock(all, roots.str());
  all.Number(count);
  return all.Take() + out.Take();
}

// A support may live in another document, or have left its own.
std::uint32_t GeometryStorage::SupportTag(VekSurface* surface) {
  if (!surface) return 0;
  if (surface->GetContainer() == &container) return surface->GetPersistentTag();
  for (const auto& [guest, tag] : guests)
    if (guest == surface) return tag;
  guests.emplace_back(surface, nextTag++);
  return guests.back().second;
}

void GeometryStorage::Begin(Kind kind, unsigned tag, int state) {
  ++count;
  out.Number(static_cast<unsigned>(kind));
  out.Number(tag);
  out.Integer(state);
}

void GeometryStorage::Write(VekGeometry& object) {
  auto begin = [&](Kind kind) { Begin(kind, object.GetPersistentTag(), object.GetState()); };
  if (auto* curve = dynamic_cast<VekPCurve*>(&object)) {
    unsigned support = SupportTag(curve->GetSurface());
    if (dynamic_cast<VekPLine*>(curve))
      begin(Kind::PLine);
    else if (dynamic_cast<VekPCircle*>(curve))
      begin(Kind::PCircle);
    else if (dynamic_cast<VekPEllipse*>(curve))
      begin(Kind::PEllipse);
    else
      begin(dynamic_cast<VekPSpline*>(curve) ? Kind::PSpline : Kind::PCurve);
    WritePCurve(*curve, support);
  } else if (auto* curve = dynamic_cast<VekCurve*>(&object)) {
    vek::kernel::SpaceCurve form = vek::kernel::CurveInSpace(curve);
    begin(Kind::Curve);
    out.Number(sets.curves.Add(form.curve));
    Put(out, {form.first, form.last});
  } else if (auto* plane = dynamic_cast<VekPlane*>(&object)) {
    VekMathPlane form;
    plane->GetMathPlane(form);
    begin(Kind::Plane);
    Put(out, form.GetOrigin());
    Put(out, form.GetFirstDirection());
    Put(out, form.GetSecondDirection());
  } else if (auto* surface = dynamic_cast<VekSurface*>(&object)) {
    begin(Kind::Surface);
    out.Number(sets.surfaces.Add(vek::kernel::SurfaceOf(surface)));
  } else if (auto* point = dynamic_cast<VekPointOnSurface*>(&object)) {
    unsigned support = SupportTag(point->GetSurface());
    double u, v;
    point->GetSurParam(u, v);
    begin(Kind::PointOnSurface);
    out.Number(support);
    Put(out, {u, v});
  } else if (auto* point = dynamic_cast<VekPoint*>(&object)) {
    VekMathPoint form;
    point->GetMathPoint(form);
    begin(Kind::Point);
    Put(out, form);
  } else if (auto* body = dynamic_cast<VekCXBody*>(&object)) {
    begin(Kind::Body);
    WriteBody(*body);
  }
}

void GeometryStorage::WritePCurve(VekPCurve& curve, std::uint32_t support) {
  VekCrvLimits limits;
  curve.GetLimits(limits);
  out.Number(support);
  Put(out, {limits.GetStart(), limits.GetEnd()});
  if (auto* line = dynamic_cast<VekPLine*>(&curve)) {
    VekSurParam origin;
    VekMathVector2D along;
    line->EvalOnSurface(0, &origin, &along);
    Put(out, origin);
    Put(out, along);
  } else if (auto* circle = dynamic_cast<VekPCircle*>(&curve)) {
    Put(out, circle->GetCenter());
    out.Real(circle->GetRadius());
  } else if (auto* ellipse = dynamic_cast<VekPEllipse*>(&curve)) {
    Put(out, ellipse->GetCenter());
    Put(out, {ellipse->GetMajorRadius(), ellipse->GetMinorRadius(), ellipse->GetMajorAxisAngle()});
  } else {
    out.Number(sets.curvesOnSurfaces.Add(vek::kernel::CurveOnSurface(&curve).curve));
  }
}

void GeometryStorage::WriteBody(VekCXBody& body) {
  out.Number(body.parts_.size());
  for (const TopoDS_Shape& part : body.parts_) sets.shapes.Add(part);
  out.Number(body.tags_.size());
  for (const VekCXBody::TagBlock& block : body.tags_) {
    out.Number(block.firstTag);
    out.Number(block.firstIndex);
    out.Number(block.count);
  }
  out.Number(body.fillets_.size());
  for (int face : body.fillets_) out.Number(face);
}

// ---- Loading ----

void GeometryStorage::Load(std::string_view bytes) {
  VekByteReader in(bytes);
  if (in.Number() != kFormat) VekByteReader::ThrowDamaged();
  container.nextTag_ = static_cast<unsigned>(in.Number(0x7fffffff));
  sets.ForEach([&](auto& set) {
    std::istringstream stream = Block(in);
    set.Read(stream);
  });
  shapeRoots = Block(in);
  // What stands on a surface can be put there once all surfaces exist.
  struct Standing {
    VekGeometry* object;
    unsigned tag, support;
  };
  std::vector<Standing> standing;
  for (std::size_t left = in.Count(); left > 0; --left) {
    auto kind = static_cast<Kind>(in.Number(static_cast<unsigned>(Kind::Body)));
    auto tag = static_cast<unsigned>(in.Number(container.nextTag_ - 1));
    int state = static_cast<int>(in.Integer());
    VekGeometry_var object = Read(kind, in);
    object->SetState(state);
    container.ranges_.push_back({tag, 1, object});
    if (support)
      standing.push_back({object.Get(), tag, std::exchange(support, 0u)});
    else
      VekGeoCont::PlacePart(object, &container, tag);
    if (state != 0) container.released_.push_back(tag);
    if (auto* body = dynamic_cast<VekCXBody*>(object.Get()))
      for (const VekCXBody::TagBlock& block : body->tags_)
        container.ranges_.push_back({block.firstTag, 2 * unsigned(block.count), object});
  }
  std::sort(container.ranges_.begin(), container.ranges_.end(),
            [](const VekGeoCont::Range& a, const VekGeoCont::Range& b) { return a.first < b.first; });
  for (const Standing& one : standing) {
    VekSurface_var surface = container.FindObject(one.support);
    if (!surface) VekByteReader::ThrowDamaged();
    if (auto* curve = dynamic_cast<VekPCurve*>(one.object))
      curve->SetSurface(surface);
    else
      static_cast<VekPointOnSurfaceZul*>(one.object)->SetSurface(surface);
    VekGeoCont::PlacePart(one.object, &container, one.tag);
    VekGeoCont::ChangeSupport(*one.object, nullptr, surface);
  }
}

VekGeometry_var GeometryStorage::Read(Kind kind, VekByteReader& in) {
  if (kind <= Kind::PCurve || kind == Kind::PointOnSurface)
    support = static_cast<unsigned>(in.Number(container.nextTag_));
  switch (kind) {
    case Kind::PLine: {
      double start = Finite(in), end = Finite(in);
      VekMathPoint2D origin = Point2D(in);
      return new VekPLineZul(nullptr, origin, Point2D(in) - VekMathPoint2D(), start, end);
    }
    case Kind::PCircle: {
      double start = Finite(in), end = Finite(in);
      VekMathPoint2D center = Point2D(in);
      double radius = Positive(in);
      return new VekPCircleZul(nullptr, center, radius, start / radius, end / radius);
    }
    case Kind::PEllipse: {
      double start = Finite(in), end = Finite(in);
      VekMathPoint2D center = Point2D(in);
      double major = Positive(in), minor = Positive(in);
      return new VekPEllipseZul(nullptr, center, major, minor, Finite(in), start / major, end / major);
    }
    case Kind::PSpline:
    case Kind::PCurve: {
      double start = Finite(in), end = Finite(in);
      Handle(Geom2d_Curve) curve = sets.curvesOnSurfaces.Curve2d(Position(in));
      if (kind == Kind::PSpline) return new VekPSplineZul(nullptr, curve, start, end);
      return NewPCurve(curve, start, end, nullptr);
    }
    case Kind::Curve: {
      Handle(Geom_Curve) curve = sets.curves.Curve(Position(in));
      double first = Finite(in);
      return NewCurve(curve, first, Finite(in));
    }
    case Kind::Plane: {
      VekMathPoint origin = Point(in);
      VekMathVector first = Point(in) - VekMathPoint();
      return new VekPlaneZul({origin, first, Point(in) - VekMathPoint()});
    }
    case Kind::Surface:
      return NewSurface(sets.surfaces.Surface(Position(in)));
    case Kind::Point:
      return new VekPointZul(Point(in));
    case Kind::PointOnSurface:
      if (support == 0) VekByteReader::ThrowDamaged();
      return new VekPointOnSurfaceZul(nullptr, Point2D(in));
    case Kind::Body:
      return ReadBody(in);
  }
  VekByteReader::ThrowDamaged();
}

VekGeometry_var GeometryStorage::ReadBody(VekByteReader& in) {
  VekHandle<VekCXBody> body = new VekCXBody;
  for (std::uint64_t parts = in.Number(); parts > 0; --parts) {
    TopoDS_Shape part;
    sets.shapes.ReadSubs(part, shapeRoots, sets.shapes.NbShapes());
    if (part.IsNull()) VekByteReader::ThrowDamaged();
    body->AddShape(part);
  }
  for (std::size_t blocks = in.Count(3); blocks > 0; --blocks) {
    auto tag = static_cast<unsigned>(in.Number(container.nextTag_ - 1));
    int first = Position(in), cells = Position(in);
    if (tag == 0 || tag + 2ull * cells > container.nextTag_) VekByteReader::ThrowDamaged();
    body->tags_.push_back({tag, first, cells});
  }
  for (std::size_t fillets = in.Count(); fillets > 0; --fillets) body->fillets_.push_back(Position(in));
  return body;
}

// ---- Container ----

std::string VekGeoCont::Save() {
  DropUnused();
  return GeometryStorage(*this, ListKeptForUndo()).Save();
}

void VekGeoCont::Load(std::string bytes) {
  try {
    GeometryStorage(*this).Load(bytes);
  } catch (const Standard_Failure&) {
    VekByteReader::ThrowDamaged();
  }
}
