/*
 * Lets 3D show the outcome of a cut through filters on groups of representations. CreateSection
 * walks the profile, has ShowSlice build a group with three clipping planes for each cutting
 * segment, and in an unfolded profile chains rotations from segment to segment.
 * ModifyPolygonalClipping exchanges the filters of a group that exists already. Both pass
 * coordinates through Narrow, since the filters take plain arrays of floats.
 */
#include "operators/preview_toolbox.h"

VEK_EXTENSION(VekDrw3DPreviewToolbox, VekStandalone, VekNull)

static std::vector<float> Narrow(std::initializer_list<VekMathCoordinates> values) {
  std::vector<float> narrow;
  for (const VekMathCoordinates& value : values)
    for (double coordinate : {value.GetX(), value.GetY(), value.GetZ()})
      narrow.push_back(static_cast<float>(coordinate));
  return narrow;
}

// Behind the cut, and between the ends of the segment.
static Vek3DFilterBagRep* ShowSlice(const VekMathPoint& start, const VekMathPoint& end,
                                    const VekMathDirection& normal, VekRep* shown) {
  const VekMathDirection along(end - start), back(start - end);
  // Plane i goes through point i with normal i: the cut itself at `start`, then one plane at each
  // end that faces the other end. A segment from x = 0 to x = 10 has +x at 0 and -x at 10, which
  // leaves the stretch between.
  const std::vector<float> points = Narrow({start, start, end}), normals = Narrow({normal, along, back});
  Vek3DFilterBagRep* group = Vek3DFilterBagRep::CreateRep();
  group->AddFilter(VekVisClippingFilter::Create(3, points.data(), normals.data()));
  if (shown) group->AddChild(*shown);
  return group;
}

VekListPtrVek3DFilterBagRep VekDrw3DPreviewToolbox::CreateSection(int count, const VekMathPoint* points,
                                                                  VekSectionUnfolding unfolding,
                                                                  const VekMathDirection& normal,
                                                                  VekRep* shown) {
  VekListPtrVek3DFilterBagRep groups;
  if (count < 2 || !points) return groups;
  const bool isUnfolded = unfolding == VekSectionUnfolded;
  // The order of the factors makes `segment ^ axis` give `normal` again for the first segment:
  // with x as segment and y as normal, the axis is -z, and x ^ -z = y.
  const VekMathDirection axis = (points[0] - points[1]) ^ normal;
  VekMathTransformation unfolded;
  // Unfolded, neighbouring segments share a point, so i runs 0, 1, 2. Otherwise points are taken
  // in pairs: of four points, 0-1 and 2-3 cut, and the joining piece 1-2 gets no group.
  for (int i = 0; i + 1 < count; i += isUnfolded ? 1 : 2) {
    const VekMathVector segment = points[i + 1] - points[i];
    Vek3DFilterBagRep* group =
        ShowSlice(points[i], points[i + 1], i == 0 ? normal : VekMathDirection(segment ^ axis), shown);
    if (isUnfolded && i > 0) {
      // Turns the segment about its start into the direction of the one before. As the new turn is
      // multiplied on the right, it acts first and the turns of earlier segments then carry the
      // result on.
      const double angle = segment.GetAngleTo(points[i] - points[i - 1], axis);
      unfolded = unfolded * VekMathTransformation(angle, points[i], axis);
      group->SetMatrix({unfolded.GetColumn(1), unfolded.GetColumn(2), unfolded.GetColumn(3),
                        VekMathPoint() + unfolded.GetVector()});
    }
    groups.Append(group);
  }
  return groups;
}

HRESULT VekDrw3DPreviewToolbox::ModifyPolygonalClipping(Vek3DFilterBagRep* group, int count,
                                                        const VekMathPoint2D* polygon,
                                                        const VekMathPoint& origin,
                                                        const VekMathDirection& first,
                                                        const VekMathDirection& second) {
  if (count < 3 || !polygon) return E_FAIL;
  if (!group) return S_OK;
  std::vector<float> corners;
  for (int i = 0; i < count; ++i)
    for (double coordinate : {polygon[i].GetX(), polygon[i].GetY()})
      corners.push_back(static_cast<float>(coordinate));
  // Without this the former filters would go on hiding things beside the new one.
  group->EmptyFilters();
  group->AddFilter(VekVisPolygonalScissorFilter::Create(count, corners.data(), Narrow({origin}).data(),
                                                        Narrow({first}).data(), Narrow({second}).data(), {}));
  return S_OK;
}
