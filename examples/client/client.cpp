// A program of your own. Run it twice in an empty folder:
//   client MODEL.step   draws the model, changes the drawing, saves both, and prints first.svg
//   client              goes on later: moves a part, brings the drawing up to date, and prints second.svg
#include <cstdio>

#include "platform/annotation/texts.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generated_items.h"
#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/view_programming.h"
#include "platform/products/assembly.h"
#include "platform/visualisation/events.h"
#include "platform/visualisation/representations.h"

// One object answers many interfaces: a handle made of another one asks it for its own, and is empty when
// there is none. What a view generates from the model is an object beside it, where VekGetGenerated leads.

void Draw(VekDocument* model, const VekIDftGenViewFactory_var& sheet) {
  VekIDftLinkableObject_var link;  // views take links to the model, not the model itself
  VekDfsLinksToolbox::BuildDftLink(VekProductServices::GetRoot(model), link.Receive());
  const VekHandle<VekIUnknownListImpl> sources = new VekIUnknownListImpl;
  sources->Add(0, link);
  const VekDftGenViewProperties_var axes = new VekDftGenViewProperties;  // views have none without being told
  axes->SetAxisLineExtractionMode(true);
  VekIDftView_var front, cut;
  const VekMathPlane plane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));  // right, up
  sheet->CreateFrontView(120, 180, plane, sources, front.Receive(), "", 1, axes, 0);
  const VekListVal<VekMathPoint2D> line = {{70, -20}, {70, 50}};  // in the front view; seen along X
  sheet->CreateSectionView(300, 180, VekDrwOffsetSection, line, {1, 0, 0}, front, cut.Receive(), "", 1, axes,
                           0);
  // Every edge knows what it comes from. This one gets a colour and a note, which stay with it.
  const VekIDrawItem_var edge = VekGetGenerated<VekIHlrView>(front)->GetDrawItemList()[1];  // counts from 1
  VekVisPropertiesValues red;
  red.SetColor(255, 0, 0);
  VekIVisProperties_var(edge)->SetPropertiesAtt(red, VekPropertyColor, VekGeomLines);
  VekDibVisuEventsToolbox::DispatchModifyVisProperties(edge, VekGeomLines, VekPropertyColor, red);
  VekIDrwLeader_var leader;
  const VekUnicodeString part = VekIAlias_var(edge->GetProduct())->GetAlias();
  VekIAnnBaseFactory_var(front)->CreateTextWithLeader(VekFilledArrow, 10, 50, part, leader.Receive());
  leader->AttachTo(edge);
}

// Each part is a document of its own. Documents only name those that were saved before them.
void Save(VekDocument* model, VekDocument* drawing) {
  int count = 0;
  for (const VekILinkableObject_var part :
       model->GetContainers()[0]->ListMembersHere(VekIPsiRepresentationReference::ClassName()))
    part->GetDocument()->Save("part" + std::to_string(++count));
  model->Save("model");
  drawing->Save("drawing");
}

void MoveAndUpdate(VekDocument* model, const VekISheet_var& sheet) {
  VekListValVekBaseUnknown_var parts;
  VekIPLMProducts_var(VekProductServices::GetRoot(model))->ListChildren(VekIPrdObject::ClassId(), parts);
  const VekMathTransformation down(VekMathVector(0, 0, -10));
  if (parts.Size()) VekProductServices::SetPosition(VekIPrdObject_var(parts[1]), down);
  for (const VekIDftView_var view : sheet->GetViews())  // the first two are for drawing by hand
    if (const auto update = VekGetGenerated<VekIDftGenViewUpdate>(view)) update->UpdateView(0);
}

int main(int count, char** arguments) try {
  const bool isNew = count > 1;
  const VekDocument_var model = isNew ? VekReadStep(arguments[1]) : VekDocument::Open("model");
  const VekDocument_var drawing = isNew ? VekCreateDrawing() : VekDocument::Open("drawing");
  const VekISheet_var sheet = VekGetDrawing(drawing)->GetSheets()[1];
  isNew ? Draw(model, sheet) : MoveAndUpdate(model, sheet);
  if (isNew) Save(model, drawing);
  std::printf("%s", VekPrintSheet(sheet, isNew ? "first.svg" : "second.svg").ConvertToChar());
} catch (const VekErrorPtr<VekError>& error) {  // no std::exception
  std::puts(error->GetNLSMessage().ConvertToChar());
  return 1;
}
