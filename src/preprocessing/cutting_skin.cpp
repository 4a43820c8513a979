/*
 * Cuts with a flat rectangle that spans two points and runs along a direction as far as the body's
 * box reaches. Meet compares the box with the strip in the space of the view and never answers
 * kInside, since a surface has no inside. Make draws the rectangle in the plane's own parameters,
 * in body coordinates, and turns it into a skin.
 */
#include "preprocessing/cutting_skin.h"

#include "preprocessing/placed_box.h"
#include "preprocessing/topological_services.h"
#include "startup/traces.h"

CuttingShape::Meeting CuttingSkin::Meet(const VekMathBox& box, const VekMathTransformation& toView) const {
  const PlacedBox body(box, toView);
  if (!body.IsTouchedByStrip(start_, end_, direction_)) return {Meeting::kOutside, {}};
  Meeting meeting{Meeting::kReached, {}};
  const VekMathDirection along = end_ - start_;
  body.Describe(0, start_, direction_ ^ along, 0, meeting.faces);
  // Where it ends within the body.
  int number = 0;
  // The number goes up even for an end that is skipped, so 1 stands for start_ and 2 for end_ in
  // each description.
  for (const VekMathPoint& end : {start_, end_})
    if (++number; !body.IsApart(along, end)) body.Describe(number, end, along, 0, meeting.faces);
  return meeting;
}

std::shared_ptr<CuttingTool> CuttingSkin::Make(const VekGeoFactory_var& factory, const VekMathBox& body,
                                               const VekMathTransformation& toView) const {
  const VekMathTransformation toBody = toView.Inverse();
  const VekMathPoint start = toBody * start_;
  const VekMathVector along = toBody * (end_ - start_);
  const VekMathDirection direction = toBody * direction_;
  const auto [low, high] = GetDepth(body, start, direction);
  auto tool = std::make_shared<CuttingTool>(factory);
  try {
    VekPlane* plane = factory->CreatePlane(start, along, direction);
    tool->Own(plane);
    const double length = along.Norm();
    // The first parameter runs along the line, the second along the direction. Points 30 apart
    // with depths -5 and 20 give (0, -5), (30, -5), (30, 20), (0, 20).
    const VekSurParam corners[] = {{0, low}, {length, low}, {length, high}, {0, high}};
    std::vector<VekPCurve*> outline;
    for (int i = 0; i < 4; ++i) {
      // The modulo joins the last corner to the first, which closes the outline.
      outline.push_back(factory->CreatePLine(corners[i], corners[(i + 1) % 4], plane));
      tool->Own(outline.back());
    }
    const VekBody_var skin = CreateSkinFromPCurves(outline, factory);
    if (!skin) return nullptr;
    tool->SetBody(skin);
    VekListPtrVekFace faces;
    skin->GetCells(2, faces);
    for (VekFace* face : faces) tool->NameFaces(face, face_);
  } catch (const VekErrorPtr<VekError>&) {
    Trace::DRWERROR.TraPutLN("DRWERROR : CuttingSkin::Make -----> Skin KO");
    return nullptr;
  }
  return tool;
}
