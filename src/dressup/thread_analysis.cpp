/*
 * Finds out which threads of one solid a view shows as circles, and keeps threads drawn by earlier
 * updates in step with the model. Both ways build a VekDrwThreadDef for a threadable feature: they
 * ask the thread symbols of the body first (AskSymbols), then the feature itself (AskFeature), and
 * keep the result in the shared Definitions. UpdateExistingThread rebuilds a thread from it or
 * reports the thread invalid; ComputeThreadDefinition drops unseen faces and then collects
 * circles. Faces, values, flags and axis lines correspond by position, and a flag of 1 means
 * hidden.
 */
#include "dressup/thread_analysis.h"

#include <algorithm>

#include "dressup/thread_reps.h"
#include "platform/drafting/connector_services.h"
#include "platform/drafting/dress_up_features.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/operators.h"
#include "platform/features/fields.h"
#include "platform/geometry/measures.h"
#include "platform/geometry/topology.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "platform/part/threads.h"
#include "platform/sketch/curves.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/events.h"
#include "startup/switches.h"

namespace {

// The face of a connector that is tied to a cell; null for one that is tied to a feature.
VekFace_var FindFace(VekIDrwConnector* connector, const VekListPtrVekFace& faces) {
  constexpr int kTiedToFeature = 4;
  VekListPtrVekCell cells;
  if (!connector || connector->GetType() == kTiedToFeature ||
      FAILED(VekCntrTopoUtilities::GetCellsFromConnector(connector, cells)))
    return nullptr;
  for (VekFace* face : faces)
    if (std::find(cells.begin(), cells.end(), face) != cells.end()) return face;
  return nullptr;
}

// An empty list gives false, so a face of which nothing is drawn counts as hidden where this sets
// a flag.
bool IsAnyVisible(const VekListValVekIDrawItem_var& items) {
  return std::any_of(items.begin(), items.end(),
                     [](const VekIDrawItem_var& item) { return item->GetShowMode() == VekDrwVisible; });
}

VekIDrwConnector_var FirstConnector(const VekIDrwThread_var& thread) {
  VekListValVekBaseUnknown_var connectors = thread->GetConnectors();
  return connectors.Size() ? connectors[1] : VekBaseUnknown_var();
}

// Positions count from 1, and 0 stands for a face that is not listed. With the flags (0, 1) the
// second face is hidden; a thread whose face cannot be found counts as visible.
bool IsHidden(const VekIDrwThread_var& thread, const VekListPtrVekFace& faces, const VekRawCollint& flags) {
  VekFace_var face = FindFace(FirstConnector(thread), faces);
  const int position = face ? faces.Locate(face) : 0;
  return position && position <= flags.Size() && flags[position] > 0;
}

// Bodies of technological results draw their threads themselves, unless a sheet-metal part shows them.
bool AreThreadsExcluded(const VekISpecObject_var& tool) {
  VekITerBody_var body = tool;
  VekBaseUnknown_var first, second;
  int isThread = 0;
  // Each missing piece means that the threads are not excluded: no body, no first or second
  // object, or an answer other than exactly 1 from IsThread.
  if (!body || FAILED(body->GetFirstObject(first.Receive())) || !first || FAILED(body->IsThread(&isThread)) ||
      isThread != 1 || FAILED(body->GetSecondObject(second.Receive())))
    return false;
  VekIMechanicalProperties_var properties = second;
  // A deactivated second object does not exclude the threads; an active one does, unless the part
  // kind read below is 1.
  if (!properties || properties->IsDeactivated() == 1) return false;
  VekILinkableObject_var linkable = tool;
  VekDocument* document = linkable ? linkable->GetDocument() : nullptr;
  VekIBRepModeCont* container = document && document->IsAKindOf("VekPart")
                                    ? VekBRepModeServices::GetVekIBRepModeCont(document)
                                    : nullptr;
  int kind = 0;
  return !container || FAILED(container->GetPartKind(&kind)) || kind != 1;
}

}  // namespace

HRESULT SetThreadQuadrant(const VekIDrwThread_var& thread, bool isHidden) {
  constexpr int kVisible = 0x100, kHidden = 0x200;
  if (!thread) return E_INVALIDARG;
  VekFields fields(thread);
  // Keeps the low byte and replaces the visibility bits: 0x203 becomes 0x103 when the thread is
  // visible. Exactly one of the two bits is set afterwards.
  return fields.SetInteger("Quadrant",
                           (fields.GetInteger("Quadrant") & 0xFF) | (isHidden ? kHidden : kVisible));
}

void SetAxisReach(const VekIDrwThread_var& thread, double reach) {
  VekFields fields(thread);
  // Equal values stop here, so an unchanged thread is not written and sends no modify event.
  if (fields.GetDouble(vek::dress_up::kAxisReach) == reach) return;
  fields.SetDouble(vek::dress_up::kAxisReach, reach);
  VekDibVisuEventsToolbox::DispatchModify(thread);
}

// Looks through a request decorator to the feature it wraps, because tool_ is later asked for the
// interfaces of the feature itself.
VekISpecObject_var VekDrwThreadContext::GetTool(const VekDrwSolStruct& solid) {
  if (VekI2DLGenRequestDecorator_var decorator = solid.LinkableFeature) return decorator->GetDecorated();
  return solid.LinkableFeature;
}

VekDrwThreadContext::VekDrwThreadContext(const VekIView_var& view, const ViewRequest& request,
                                         const VekIDftLinkableObject_var& link, const VekDrwSolStruct* solid)
    : VekDrwDressUpContext(view, request, link, solid),
      tool_(solid ? GetTool(*solid) : VekISpecObject_var()) {
  if (VekIMechanicalTool_var tool = tool_) toolResult_ = tool->GetLastShape();
}

VekListValVekISpecObject_var VekDrwThreadContext::ListThreadables() const {
  if (!tool_ || (!VekIMechanicalTool_var(tool_) && VekMmrSetServices::IsAGSOrAnOGS(tool_, 0)) ||
      AreThreadsExcluded(tool_))
    return {};
  VekListValVekISpecObject_var threadables;
  // The descendants are asked only when the tool does not answer VekIUserViewComponents; an empty
  // component list does not lead there.
  if (VekIUserViewComponents_var body = tool_) {
    VekListValVekBaseUnknown_var components;
    body->GetComponents(VekIGenDrwThreadableList::ClassName(), components);
    for (const VekBaseUnknown_var& component : components) threadables.Append(component);
  } else if (VekIDescendants_var descendants = tool_) {
    descendants->GetAllChildren(VekIGenDrwThreadableList::ClassName(), threadables);
  }
  return threadables;
}

// ---- What a feature says ----

VekDrwThreadDef* VekDrwThreadContext::FindDefinition(VekBaseUnknown* threadable,
                                                     const Definitions& definitions) const {
  // Several features can share one link, so the key gives a range and the threadable picks the
  // entry. Links compare by pointer here.
  const auto [first, last] = definitions.equal_range(GetLink().Get());
  for (auto known = first; known != last; ++known)
    if (known->second->GetThreadable() == threadable) return known->second.get();
  return nullptr;
}

HRESULT VekDrwThreadContext::AskFeature(const VekIGenDrwThreadableList_var& threadable, Data& data) const {
  const VekUnicodeString keyword = VekFields(GetView()).GetInteger("UnfoldedView") ? "UnfoldedView" : "";
  VekListPtrVekFace* list = nullptr;
  VekRawColldouble unused;
  // GetThreadFaces runs as the argument, so list is filled before this body starts. The body takes
  // the list over, frees it and leaves list null for a second call.
  auto takeFaces = [&](HRESULT rc) {
    std::unique_ptr<VekListPtrVekFace> owned(std::exchange(list, nullptr));
    data.faces = owned ? *owned : VekListPtrVekFace();
    for (VekFace* face : data.faces) data.flags.Append(IsAnyVisible(FindItems(face)) ? 0 : 1);
    return rc;
  };
  VekIDftGenThreadListWithAxis_var withAxis = threadable;
  if (withAxis && Switch::DrawsThreadsAccurately(GetRequest().version)) {
    VekListPtr<VekMathLine> axes;
    const HRESULT rc = takeFaces(
        withAxis->GetThreadFaces(GetSight(), keyword, toolResult_, &list, data.diameters, unused, axes));
    // The lines are copied by value and then deleted, since nothing else frees them here.
    for (VekMathLine* axis : axes) {
      data.axes.Append(*axis);
      delete axis;
    }
    if (SUCCEEDED(rc) && data.faces.Size()) return rc;
    // The query with axes failed or found no face; what it left in the diameters and flags must
    // not mix with what the plain query adds.
    data = Data();
  }
  return takeFaces(
      threadable->GetThreadFaces(GetSight(), keyword, toolResult_, &list, data.diameters, unused));
}

VekDrwThreadDef* VekDrwThreadContext::AddDefinition(VekBaseUnknown* threadable, const Data& data,
                                                    Definitions& definitions) const {
  auto definition = std::make_unique<VekDrwThreadDef>(threadable, GetLink(), data.diameters, data.faces,
                                                      data.axes, data.flags);
  // The container owns the definition through a unique_ptr, so the pointer returned here stays
  // valid while further entries are added.
  return definitions.emplace(GetLink().Get(), std::move(definition))->second.get();
}

// ---- What the symbols of the body say ----

HRESULT VekDrwThreadContext::AskSymbols(VekBaseUnknown* threadable,
                                        const VekMathTransformation* transformation, bool all, Data& data) {
  // S_FALSE means that no symbol belongs to the feature, and both callers then ask the feature
  // itself. A failure means that a symbol exists but has nothing to show in the view, and the
  // feature is not asked.
  HRESULT rc = S_FALSE;
  if (!GetSolid()) return rc;
  for (const VekBaseUnknown_var& object : GetSolid()->ThreadSymbols) {
    VekIDftGenSymbolicRep_var representation = object;
    VekIDftGenSRThread2DSymbol_var symbol = object;
    VekBaseUnknown_var origin;
    auto* own = VekSysDynamicCast<VekDrwSRThread2DSymbolImpl>(object ? object->GetImpl(0) : nullptr);
    if (!representation || !symbol || !own || FAILED(representation->GetOrigin(origin.Receive())) ||
        !vek::SameObject(origin, threadable))
      continue;
    // Must come before GetSymbolValues: it can take faces without a circle out of the symbol, and
    // it appends the flags that are read below.
    rc = UpdateThreadSymbolFlags(*own, transformation);
    if (rc == S_OK) {
      int kind = 0;
      Data found;
      VekRawColldouble unused;
      VekListPtr<VekMathLine> lines;
      symbol->GetSymbolValues(&kind, &found.faces, &unused, &found.diameters, &lines);
      data.faces.Append(found.faces);
      data.diameters.Append(found.diameters);
      data.flags.Append(own->GetFlags());
      for (const VekMathLine* line : lines)
        if (line) data.axes.Append(*line);
    }
    // An existing thread makes do with the first matching symbol; a new definition gathers the
    // faces of all of them.
    if (!all) break;
  }
  return rc;
}

HRESULT VekDrwThreadContext::UpdateThreadSymbolFlags(VekDrwSRThread2DSymbolImpl& symbol,
                                                     const VekMathTransformation* transformation) {
  VekListPtrVekBody* list = nullptr;
  VekListPtrVekFace* faces = nullptr;
  VekBody_var single;
  GetGenerated()->InitSearch(0);
  // A symbol with a single body needs no matching: its faces share the visibility of what that
  // body shows. Without any item it is not in the view, hence E_FAIL.
  if (symbol.GetSymbolBody(single.Receive(), &faces) == S_OK) {
    delete faces;
    const Items items = GetGenerated()->SearchListDrawItemFromBody(single, GetLink());
    if (!items.Size()) return E_FAIL;
    int kind = 0;
    VekListPtrVekFace symbolFaces;
    VekRawColldouble first, second;
    VekListPtr<VekMathLine> lines;
    symbol.GetSymbolValues(&kind, &symbolFaces, &first, &second, &lines);
    VekRawCollint flags;
    for (int i = 0; i < symbolFaces.Size(); ++i) flags.Append(IsAnyVisible(items) ? 0 : 1);
    symbol.AppendFlags(flags);
    return symbolFaces.Size() ? S_OK : E_FAIL;
  }

  symbol.GetSymbolBodies(&list, &faces);
  const std::unique_ptr<VekListPtrVekBody> bodies(list);
  delete faces;
  // centers and hidden grow together, but the vector counts from 0 and the list from 1, which
  // MatchSymbolsToCircles allows for.
  std::vector<VekMathPoint2D> centers;
  VekRawCollint hidden;
  bool hasItems = false;
  for (VekBody* body : *bodies) {
    const Items items = GetGenerated()->SearchListDrawItemFromBody(body, GetLink());
    hasItems |= items.Size() > 0;
    for (const VekIDrawItem_var& item : items) {
      double center[2], radius = 0;
      IDMCircle2D_var circle = item;
      if (!circle || FAILED(circle->GetCenterAndRadius(center, &radius))) continue;
      centers.emplace_back(center[0], center[1]);
      hidden.Append(IsAnyVisible(items) ? 0 : 1);
    }
  }
  return hasItems ? MatchSymbolsToCircles(symbol, centers, hidden, transformation) : E_FAIL;
}

// Faces of which no circle was drawn leave the symbol.
HRESULT VekDrwThreadContext::MatchSymbolsToCircles(VekDrwSRThread2DSymbolImpl& symbol,
                                                   const std::vector<VekMathPoint2D>& centers,
                                                   const VekRawCollint& hidden,
                                                   const VekMathTransformation* transformation) {
  int kind = 0;
  VekListPtrVekFace faces;
  VekRawColldouble first, second;
  VekListPtr<VekMathLine> lines;
  VekRawCollint flags;
  symbol.GetSymbolValues(&kind, &faces, &first, &second, &lines);
  if (!faces.Size()) return E_FAIL;
  // Runs backwards, since removing a position moves the later ones. Without any centre the loop is
  // skipped and all faces stay.
  for (int i = centers.empty() ? 0 : faces.Size(); i > 0; --i) {
    VekDrwFaceAnalyzer analyzer = Look(faces[i], transformation);
    double radius = 0;
    VekMathPoint2D center;
    if (analyzer.GetRadius(radius) != S_OK || analyzer.GetCenter(center) != S_OK) continue;
    auto found = std::find_if(centers.begin(), centers.end(), [&](const VekMathPoint2D& other) {
      return other.DistanceTo(center) < 10 * GetTolerance();
    });
    if (found != centers.end()) {
      // Inserting at the front undoes the backward order, so the flags follow the order of the
      // faces. The + 1 turns an index from 0 into a list position: index 0 reads hidden[1].
      flags.Insert(hidden[static_cast<int>(found - centers.begin()) + 1], 1);
      continue;
    }
    // The four lists correspond by position, so a face leaves together with its two values and its
    // line.
    faces.RemovePosition(i);
    first.RemovePosition(i);
    second.RemovePosition(i);
    lines.RemovePosition(i);
  }
  symbol.SetSymbolValues(&kind, &faces, &first, &second, &lines);
  symbol.AppendFlags(flags);
  return S_OK;
}

// ---- Threads of earlier updates ----

HRESULT VekDrwThreadContext::UpdateExistingThread(const VekIDrwThread_var& thread, Definitions& definitions,
                                                  bool& invalid) {
  // The result has two parts: the return code tells whether the update worked, invalid whether the
  // thread has lost its ground. A thread can be invalid with S_OK, so callers have to look at
  // both.
  invalid = false;
  VekIDftLinkableObject_var link = thread->GetLinkableObject();
  if (!link || !GetLink() || link->Compare(GetLink()) != S_OK) return E_INVALIDARG;
  VekBaseUnknown_var object;
  thread->GetLinkedObject(object);
  VekIGenDrwThreadableList_var threadable = object;
  // A thread tied to something other than a threadable feature rebuilds itself and judges its own
  // state.
  if (!threadable) {
    const HRESULT built = VekIBuild_var(thread)->Build();
    invalid = thread->GetInvalidState() != 0;
    return built;
  }

  VekDrwThreadDef* definition = FindDefinition(threadable, definitions);
  // Stays S_FALSE when the definition was already known, and is then returned at the end as well.
  HRESULT rc = S_FALSE;
  if (!definition) {
    Data data;
    VekMathTransformation placement;
    GetLink()->GetTransformation(placement);
    rc = AskSymbols(threadable, &placement, false, data);
    if (FAILED(rc)) {
      invalid = true;
      return S_OK;
    }
    if (rc == S_FALSE) rc = AskFeature(threadable, data);
    if (FAILED(rc)) return rc;
    definition = AddDefinition(threadable, data, definitions);
  }
  VekListPtrVekFace& faces = definition->GetFaces();
  // A section may have taken away all that an earlier update showed of them.
  const bool isShown =
      std::any_of(faces.begin(), faces.end(), [&](VekFace* face) { return FindItems(face).Size() > 0; });
  // Either nothing of the faces is drawn any more, or faces and values do not pair up; the thread
  // is reported invalid instead of being rebuilt from them.
  if (!isShown || faces.Size() != definition->GetValues().Size()) {
    invalid = true;
    return S_OK;
  }
  if (const HRESULT built = VekDrwThreadServices::BuildFast(thread, faces, definition->GetValues());
      FAILED(built))
    return built;
  SetThreadQuadrant(thread, IsHidden(thread, faces, definition->GetFlags()));
  return rc;
}

void VekDrwThreadContext::ReReferenceThread(const VekIDrwThread_var& thread) {
  VekCell_var cell;
  VekBody_var body;
  VekIDftLinkableObject_var link;
  VekMathPoint2D center;
  double radius = 0;
  VekIDrwConnectorFeatureAccess_var access = FirstConnector(thread);
  VekIShapeFeatureBody_var feature = access ? access->GetFeature() : VekISpecObject_var();
  if (FAILED(thread->GetReference(cell, body, link, center, radius)) || !cell) return;
  VekListValVekBody_var bodies;
  // The cell still lies in the first body of the feature that the connector names, so the
  // reference holds and nothing changes.
  if (feature && SUCCEEDED(feature->GetBodies(bodies)) && bodies.Size() &&
      VekBRepDecodeCellInBody(cell, bodies[1]))
    return;
  // The first feature whose first body contains the cell becomes the new reference. If none does,
  // the thread keeps the old one.
  for (const VekISpecObject_var& threadable : ListThreadables()) {
    VekIShapeFeatureBody_var shape = threadable;
    bodies.RemoveAll();
    if (!shape || FAILED(shape->GetBodies(bodies)) || !bodies.Size() || !bodies[1]->BelongsTo(cell)) continue;
    CntrFactCtx context(GetView(), GetLink());
    CntrFactTopoSpecK2 topology(cell, bodies[1]);
    VekDrwAxlCtrlThdServices::ReplaceReference(thread, context, nullptr, &topology, threadable, center,
                                               radius);
    return;
  }
}

// ---- Threads that the view shows ----

VekDrwThreadDef* VekDrwThreadContext::ComputeThreadDefinition(const VekIGenDrwThreadableList_var& threadable,
                                                              const VekMathTransformation* transformation,
                                                              Definitions& definitions) {
  if (!threadable) return nullptr;
  VekDrwThreadDef* definition = FindDefinition(threadable, definitions);
  if (!definition) {
    Data data;
    HRESULT rc = AskSymbols(threadable, transformation, true, data);
    if (rc == S_FALSE) rc = AskFeature(threadable, data);
    if (rc != S_OK || !data.faces.Size()) return nullptr;
    definition = AddDefinition(threadable, data, definitions);
  }
  // In this order, because FindCircles records positions in the face list, which DropUnseenFaces
  // may shorten and reorder.
  DropUnseenFaces(*definition, transformation);
  FindCircles(*definition, transformation);
  // Null when there is no circle, yet the definition stays in definitions and is found there when
  // the feature comes up again.
  return definition->GetCircles().Size() ? definition : nullptr;
}

// Flags and axis lines stay with their faces.
void VekDrwThreadContext::DropUnseenFaces(VekDrwThreadDef& definition,
                                          const VekMathTransformation* transformation) const {
  // A copy, since the service changes the face list in place and the old positions are needed
  // afterwards.
  const VekListPtrVekFace before = definition.GetFaces();
  VekDrwThreadServices::RemoveInvalidFacesArrangeFaceListSequence(
      definition.GetFaces(), definition.GetValues(), GetGenerated(), GetLink(), GetView(), transformation,
      GetRequest().plane);
  auto follow = [&](auto& list) {
    // A list that did not correspond to the faces is left alone. Otherwise each face takes its
    // entry along: faces A, B, C with flags 0, 1, 0 that become B, A end with 1, 0.
    if (list.Size() != before.Size()) return;
    const auto old = list;
    list.RemoveAll();
    for (VekFace* face : definition.GetFaces()) list.Append(old[before.Locate(face)]);
  };
  follow(definition.GetFlags());
  follow(definition.GetAxisLines());
}

// Faces that the view splits count together: enough arcs around one centre are a circle.
void VekDrwThreadContext::FindCircles(VekDrwThreadDef& definition,
                                      const VekMathTransformation* transformation) {
  VekListPtrVekFace& faces = definition.GetFaces();
  const int count = std::min(faces.Size(), definition.GetValues().Size());
  double arcs = 0;
  VekBaseUnknown_var lastItem;
  for (int i = 1; i <= count; ++i) {
    Items items = FindItems(faces[i]);
    VekDrwFaceAnalyzer analyzer = Look(faces[i], transformation);
    double radius = 0, angle = 0;
    VekMathPoint2D center;
    if (!items.Size() || analyzer.GetRadius(radius) != S_OK || analyzer.GetAngle(angle, 0) != S_OK ||
        analyzer.GetCenter(center) != S_OK)
      continue;
    bool isFull = IsFullCircle(analyzer);
    if (!isFull) {
      // The view can draw several faces as one item; its angle counts once, as long as these faces
      // follow one another.
      if (arcs == 0 || lastItem != items[1]) {
        arcs += angle;
        lastItem = items[1];
      }
      isFull = IsFullCircle(arcs);
      double nextRadius = 0;
      VekMathPoint2D next;
      // The group goes on if the next face has the same centre and radius within tolerance. i <
      // count is tested first, which keeps faces[i + 1] inside the list.
      const bool goesOn = i < count && Look(faces[i + 1], transformation).GetRadius(nextRadius) == S_OK &&
                          Look(faces[i + 1], transformation).GetCenter(next) == S_OK &&
                          next.DistanceTo(center) < GetTolerance() &&
                          std::abs(nextRadius - radius) < GetTolerance();
      if (!isFull && goesOn) continue;
    }
    // Take two half-circle faces drawn as separate items: the first adds half a turn and goes on,
    // the second completes the circle, which is recorded with position 2. Here the sum starts anew
    // for the next group, whether or not a circle came out.
    arcs = 0;
    // A face without an axis line of its own passes without the axis test.
    if (!isFull ||
        (i <= definition.GetAxisLines().Size() && !IsOnAxis(faces[i], definition.GetAxisLines()[i])))
      continue;
    // The circle is coded as a line: its origin is the centre and the length of its direction the
    // radius, so centre (5, 2) and radius 3 give (5, 2) and (3, 0).
    definition.GetCircles().Append(VekMathLine2D(center, VekMathVector2D(radius, 0)));
    definition.GetMarks().Append(1);
    definition.GetFacePositions().Append(i);
  }
}

// Whether the view shows something of the face that has a place along its axis.
bool VekDrwThreadContext::IsOnAxis(VekFace* face, const VekMathLine& axis) const {
  for (const VekIDrawItem_var& item : FindItems(face)) {
    std::unique_ptr<VekListPtrVekEdge> edges(item->GetProvEdges(0, 1));
    if (edges && edges->Size()) {
      VekMathPoint point;
      VekPoint *start = nullptr, *end = nullptr;
      (*edges)[1]->GetEndPoints(start, end);
      // The first item whose first edge has a start point decides the answer; items after it are
      // not looked at.
      if (start) return SUCCEEDED(VekTopMathEvalToolKit().Evaluate(start, point));
      continue;
    }
    // An item without edges can still count, if its section data is both a 2D line and a sketch
    // element.
    if (VekISpecObject_var data = item->GetSectionData(); VekI2DLine_var(data) && VekISketchElement_var(data))
      return true;
  }
  return false;
}
