#include "early_items/item_pieces.h"

#include "early_items/gen_item_data.h"
#include "interfaces/early_objects.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/geometry/operators.h"
#include "platform/math/transformations.h"

VekPCurve* VekCopyCurve(VekPCurve& curve, const VekCrvLimits* stretch) {
  VekTransfoManager copier(VekMathTransformation(), VekGeoFactory_var(curve.GetContainer()), 10);
  copier.Add(&curve);
  copier.Run();
  auto* copy = dynamic_cast<VekPCurve*>(copier.ReadImage(&curve));
  if (copy && stretch) copy->SetLimits(*stretch);
  return copy;
}

using Objects = VekIDrawItem::Objects;

// Hands a list over that the source answers as a new one.
template <class Read, class Write>
static void CopyCells(Read read, Write write) {
  Objects* list = nullptr;
  read(&list);
  const std::unique_ptr<Objects> owned(list);
  if (owned && owned->Size()) write(*owned);
}

static void CopyProvenance(VekIDrawItem& from, VekIDrawItem& to, unsigned char load) {
  VekBody_var body;
  if (SUCCEEDED(from.GetPersistentProvBody(body, load, 0))) to.SetPersistentProvBody(body);
  CopyCells([&](Objects** list) { from.GetProvFacesList(list, load); },
            [&](const Objects& faces) { to.AddPersistentProvFaces(faces); });
  CopyCells([&](Objects** list) { from.GetProvEdgesList(list, load); },
            [&](const Objects& edges) { to.AddPersistentProvEdges(edges); });
  VekBody_var cutBody;
  if (SUCCEEDED(from.GetTemporaryProvBody(cutBody))) to.SetTemporaryProvBody(cutBody);
  CopyCells([&](Objects** list) { from.GetTemporaryProvFaceList(list); },
            [&](const Objects& faces) { to.AddTemporaryProvFaces(faces); });
  CopyCells([&](Objects** list) { from.GetTemporaryProvEdgeList(list); },
            [&](const Objects& edges) { to.AddTemporaryProvEdges(edges); });
  bool isClosed = false;
  if (SUCCEEDED(from.IsProvenanceClosed(&isClosed)) && isClosed) to.ActivatePersistentProvApplicativeFlag();
}

void VekTakeOverItem(VekIDrawItem& from, VekIDrawItem& to, const VekIHlrView_var& view, unsigned char load) {
  to.CopyGraphicPropertiesDef(VekIDrawItem_var(&from));
  to.SetTypeDoc(from.GetTypeDoc());
  VekIDftLinkableObject_var instance, feature, placed;
  if (SUCCEEDED(from.GetRepInstance(instance.Receive())) && instance) to.SetRepInstance(instance);
  CopyProvenance(from, to, load);
  const std::unique_ptr<VekMathTransformation> placement(from.GetTransfo());
  if (placement) to.SetTransfo(view->AddTransfo(*placement));
  VekString name;
  VekMathTransformation inPattern;
  if (SUCCEEDED(from.Get3DSpec(feature.Receive(), placed.Receive(), &name, &inPattern)) && feature)
    to.Set3DSpec(feature, placed, name, &inPattern);
  VekISpecObject_var section;
  int isCut = 1;
  if (SUCCEEDED(from.GetSectionDataCut(section.Receive(), isCut)) && section) to.SetSectionData(section);
  if (!isCut) to.SetDataNoCut();
  if (const int segment = from.GetOperatorSegmentNumber()) to.SetOperatorSegmentNumber(segment);
  VekIEarlySpec_var source = &from, copy = &to;
  if (!source || !copy || VekIEarlyGenPoint_var(source)) return;
  copy->OpenModification();
  copy->SetInteger(source->GetInteger(VekGenItemData::kFlags), VekGenItemData::kFlags);
  if (const int fillet = VekGenItemData(source).GetFilletFace()) VekGenItemData(copy).SetFilletFace(fillet);
  copy->CloseModification();
}
