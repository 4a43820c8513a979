#include "platform/products/step_content.h"

#include <BRep_Builder.hxx>
#include <BinTools.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <sstream>

#include "platform/runtime/bytes.h"

namespace vek::step {

namespace {

// Faces are told by their number among those of all solids.
struct Shapes {
  TopoDS_Compound solids;
  TopTools_IndexedMapOfShape faces;
  void ListFaces() { TopExp::MapShapes(solids, TopAbs_FACE, faces); }
};

void Put(VekByteWriter& out, const VekMathTransformation& position) {
  for (const VekMathVector& vector :
       {position.GetColumn(1), position.GetColumn(2), position.GetColumn(3), position.GetVector()})
    for (double value : {vector.GetX(), vector.GetY(), vector.GetZ()}) out.Real(value);
}
VekMathTransformation TakePosition(VekByteReader& in) {
  auto vector = [&] {
    const double x = in.Real(), y = in.Real();
    return VekMathVector(x, y, in.Real());
  };
  const VekMathVector x = vector(), y = vector(), z = vector();
  return {{x, y, z}, vector()};
}

void Put(VekByteWriter& out, const std::optional<VekSolidColors::Color>& color) {
  out.Integer(color ? std::int64_t(*color) : -1);
}
std::optional<VekSolidColors::Color> TakeColor(VekByteReader& in) {
  const std::int64_t color = in.Integer();
  if (color < 0) return {};
  return static_cast<VekSolidColors::Color>(color);
}

void Put(VekByteWriter& out, const Content::Product& product, const Shapes& shapes) {
  out.Text(product.name);
  out.Text(product.file);
  out.Number(product.solids.size());
  for (const Content::Solid& solid : product.solids) Put(out, solid.color);
  Put(out, product.colors.all);
  out.Number(product.colors.faces.size());
  for (const auto& [face, color] : product.colors.faces) {
    out.Number(static_cast<unsigned>(shapes.faces.FindIndex(face)));
    out.Number(color);
  }
  out.Number(product.instances.size());
  for (const Content::Instance& instance : product.instances) {
    out.Number(static_cast<unsigned>(instance.product));
    Put(out, instance.position);
    out.Text(instance.name);
    Put(out, instance.color);
  }
}
Content::Product TakeProduct(VekByteReader& in, TopoDS_Iterator& solids, const Shapes& shapes) {
  Content::Product product{std::string(in.Text()), {}, {}, {}, {}};
  product.file = in.Text();
  for (std::uint64_t left = in.Number(); left > 0; --left, solids.Next())
    product.solids.push_back({solids.Value(), TakeColor(in), {}});
  product.colors.all = TakeColor(in);
  for (std::size_t left = in.Count(2); left > 0; --left) {
    const auto face = static_cast<int>(in.Number());
    const auto color = static_cast<VekSolidColors::Color>(in.Number());
    // A face that was mended away has none.
    if (face > 0) product.colors.faces.emplace_back(shapes.faces(face), color);
  }
  for (std::size_t left = in.Count(2); left > 0; --left) {
    const auto placed = static_cast<int>(in.Number());
    const VekMathTransformation position = TakePosition(in);
    const std::string name(in.Text());
    product.instances.push_back({placed, position, name, TakeColor(in)});
  }
  return product;
}

TopoDS_Compound MakeCompound() {
  TopoDS_Compound compound;
  BRep_Builder().MakeCompound(compound);
  return compound;
}

// Stands where the solid does.
TopoDS_Shape MakePlaceholder(const TopoDS_Shape& solid) {
  return MakeCompound().Located(solid.Location()).Oriented(solid.Orientation());
}

}  // namespace

std::string WriteShape(const TopoDS_Shape& shape) {
  std::ostringstream bytes(std::ios::binary);
  BinTools::Write(shape, bytes);
  return std::move(bytes).str();
}
TopoDS_Shape ReadShape(std::string_view bytes) {
  std::istringstream stream(std::string(bytes), std::ios::binary);
  TopoDS_Shape shape;
  BinTools::Read(shape, stream);
  return shape;
}

std::vector<TopoDS_Shape> ListParts(const TopoDS_Shape& compound) {
  std::vector<TopoDS_Shape> parts;
  for (TopoDS_Iterator part(compound); part.More(); part.Next()) parts.push_back(part.Value());
  return parts;
}

std::string ToBytes(const Content& content) {
  Shapes shapes{MakeCompound(), {}};
  TopoDS_Compound own = MakeCompound();
  BRep_Builder builder;
  VekByteWriter places;
  for (const Content::Product& product : content.products) {
    for (const Content::Solid& solid : product.solids) {
      builder.Add(shapes.solids, solid.shape);
      builder.Add(own, solid.source.parcel < 0 ? solid.shape : MakePlaceholder(solid.shape));
      places.Number(static_cast<unsigned>(solid.source.parcel + 1));
      places.Number(static_cast<unsigned>(solid.source.number));
    }
  }
  shapes.ListFaces();

  VekByteWriter out;
  out.Text(content.problem);
  out.Number(content.remarks.size());
  for (const Content::Remark& remark : content.remarks) {
    out.Text(remark.key);
    out.Text(remark.about);
  }
  out.Number(content.parcels.size());
  for (const std::string& parcel : content.parcels) out.Text(parcel);
  out.Text(WriteShape(own));
  out.Text(places.Take());
  out.Number(content.products.size());
  for (const Content::Product& product : content.products) Put(out, product, shapes);
  out.Number(content.roots.size());
  for (int root : content.roots) out.Number(static_cast<unsigned>(root));
  return out.Take();
}

Content FromBytes(std::string_view bytes) {
  VekByteReader in(bytes);
  Content content;
  content.problem = in.Text();
  for (std::size_t left = in.Count(2); left > 0; --left) {
    const std::string key(in.Text());
    content.remarks.push_back({key, std::string(in.Text())});
  }
  std::vector<std::vector<TopoDS_Shape>> parcels;
  for (std::size_t left = in.Count(); left > 0; --left)
    parcels.push_back(ListParts(ListParts(ReadShape(in.Text())).back()));
  Shapes shapes{MakeCompound(), {}};
  const TopoDS_Shape own = ReadShape(in.Text());
  VekByteReader places(in.Text());
  for (TopoDS_Iterator solid(own); solid.More(); solid.Next()) {
    const std::uint64_t parcel = places.Number(parcels.size()), number = places.Number();
    const TopoDS_Shape& place = solid.Value();
    if (parcel > 0 && number >= parcels[parcel - 1].size()) VekByteReader::ThrowDamaged();
    BRep_Builder().Add(
        shapes.solids,
        parcel == 0 ? place
                    : parcels[parcel - 1][number].Located(place.Location()).Oriented(place.Orientation()));
  }
  shapes.ListFaces();
  TopoDS_Iterator solid(shapes.solids);
  for (std::size_t left = in.Count(4); left > 0; --left)
    content.products.push_back(TakeProduct(in, solid, shapes));
  for (std::size_t left = in.Count(); left > 0; --left)
    content.roots.push_back(static_cast<int>(in.Number()));
  return content;
}

}  // namespace vek::step
