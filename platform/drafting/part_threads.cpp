// How drawings show the threads of a part.
#include "platform/drafting/dress_up.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/geometry/operators.h"
#include "platform/part/threads.h"

static int IsThreaded(VekBaseUnknown* object) {
  return VekIThreadedFaces_var(object) ? 1 : 0;
}

// ---- Seen along their axis ----

class VekPrtThreadableList : public VekIGenDrwThreadableList {
  VEK_COMPONENT(VekPrtThreadableList)
 public:
  HRESULT GetThreadFaces(const VekMathDirection&, const VekUnicodeString& keyword, VekBaseUnknown*,
                         VekListPtrVekFace** faces, VekRawColldouble& diameters, VekRawColldouble&) override {
    if (!faces) return E_INVALIDARG;
    *faces = new VekListPtrVekFace;
    VekITerTechResBase_var(GetImpl(0))->GetFaces(**faces, keyword);
    for (const VekThreadedFace& thread : VekIThreadedFaces_var(GetImpl(0))->ListThreadedFaces())
      if ((*faces)->Locate(thread.face)) diameters.Append(thread.drawnDiameter);
    return S_OK;
  }
};
VEK_EXTENSION(VekPrtThreadableList, VekCodeExtension, "ThreadedFeature")
VEK_ANSWERS(VekPrtThreadableList, VekIGenDrwThreadableList)
VEK_PRECONDITION(VekPrtThreadableList, IsThreaded)

// ---- Seen from the side ----

// Two thin lines along the bottom of the thread, and a thick one where it ends. They are wires: those of a
// bolt lie before it, or they would be hidden by it.
class VekPrtThreadRequest : public VekDftGenRequestAdpt {
  VEK_COMPONENT(VekPrtThreadRequest, VekDftGenRequestAdpt)
 public:
  HRESULT GetSymbolicRep(VekDftGenContext* context, VekIDftGenSRFactory* factory, const IID&,
                         VekIUnknownList** representations) override {
    if (!context || !factory || !representations) return E_INVALIDARG;
    VekIUnknownList_var all = new VekIUnknownListImpl;
    if (SUCCEEDED(context->IsStringContainedInDescription("BeforeHlr")))
      for (const VekThreadedFace& thread : VekIThreadedFaces_var(GetImpl(0))->ListThreadedFaces())
        for (const VekMathPlane* plane : context->GetProjectionPlanes())
          if (VekIDftGenSRThread_var shown = Describe(thread, -plane->GetNormal(), *factory))
            all->Add(~0u, shown);
    return all.GiveTo(representations);
  }

 private:
  // Null when nothing of the thread shows from there.
  VekIDftGenSRThread_var Describe(const VekThreadedFace& thread, const VekMathVector& sight,
                                  VekIDftGenSRFactory& factory) {
    constexpr double kGap = 0.01, kSeenFromTheTop = 1e-3;
    VekMathVector across = thread.along ^ sight;
    if (thread.length == 0 || across.Norm() < kSeenFromTheTop) return nullptr;

    double radius = thread.drawnDiameter / 2, before = thread.diameterOfFace / 2 + kGap;
    VekMathVector shift = thread.inHole ? VekMathVector() : sight * (-before / across.Norm());

    VekGeoFactory_var geometry = thread.face->GetContainer();
    VekBody_var body = geometry->CreateBody();
    for (double side : {-radius, radius}) {
      VekMathPoint from = thread.start + VekMathDirection(across) * side + shift;
      VekCrvLimits limits;
      AddWire(*geometry, *body, geometry->CreateLine(from, from + thread.along * thread.length, &limits),
              limits);
    }
    int lines = body->GetNbDomains();
    if (thread.endsBeforeFace) {
      VekMathPlane plane(thread.start + thread.along * thread.length, across, thread.along ^ across);
      VekCurve* circle = geometry->CreateCircle(plane, thread.inHole ? radius : before);
      VekCrvLimits limits;
      circle->GetLimits(limits);
      AddWire(*geometry, *body, circle, limits);
    }

    VekIDftGenSRThread_var shown;
    if (FAILED(factory.CreateThreadSR(VekIDftGenSRThread::ClassId(), shown.ReceiveAny()))) return nullptr;
    VekListPtrVekEdge edges, thin, thick;
    body->GetCells(1, edges);
    for (VekEdge* edge : edges) (thin.Size() < lines ? thin : thick).Append(edge);
    shown->SetThreadObjects(body, nullptr, GetImpl(0));
    shown->SetThreadMode(thread.inHole ? 0 : 1);
    shown->SetFirstEdges(&thin);
    shown->SetSecondEdges(&thick);
    shown->SetQueryObject(GetImpl(0));
    return shown;
  }

  // The body has a copy: nothing else stays in the part.
  static void AddWire(VekGeoFactory& factory, VekBody& body, VekCurve* curve, const VekCrvLimits& limits) {
    VekOwned<VekPGMOperator> wire(VekPGMCreateEdgeOperator(&factory, nullptr, curve, limits));
    wire->Run();
    VekBody_var made = wire->GetResult();
    body.AddDomain(made->GetDomain(1));
    made->remove(0);
    curve->remove(0);
  }
};
VEK_EXTENSION(VekPrtThreadRequest, VekCodeExtension, "ThreadedFeature")
VEK_ANSWERS(VekPrtThreadRequest, VekIDftGenRequest)
VEK_PRECONDITION(VekPrtThreadRequest, IsThreaded)
