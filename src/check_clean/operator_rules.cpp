// Connections to 3D that operators of older drawings keep where they no longer belong.
#include "check_clean/rules.h"
#include "interfaces/operator_place.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/features/fields.h"
#include "platform/features/services.h"
#include "platform/sketch/sketches.h"

using Keys = VekKeySetDraftCatalog;
using Connections = std::vector<VekBaseUnknown_var>;

static bool IsCutOffFrom3D(const VekIView_var& view) {
  return view && view->GetViewKind() != 0;
}

static Repair DeleteAll(const Connections& connections) {
  for (const VekBaseUnknown_var& connection : connections)
    VekDibProtectedServices::DeleteSpecAndConnection(connection);
  return connections.empty() ? E_FAIL : S_OK;
}

// What a profile took over from the model.
static Connections ListConnections(const VekISketch_var& profile) {
  Connections connections;
  for (const VekIDrwImportedGeometry_var imported : VekFields(profile).GetFeatures("Asso3DList"))
    if (const VekIConnector_var connector = imported ? imported->GetConnector() : VekIConnector_var())
      connections.push_back(connector);
  return connections;
}

// ---- Breakouts: those of one view are judged and mended together ----

static Connections ListBreakoutConnections(const VekISpecObject_var& breakout) {
  Connections connections;
  const VekIGenerSpec_var view = breakout->GetFather();
  for (const VekISpecObject_var& beside : view ? view->GetBreakouts() : VekIGenerSpec::Features())
    for (const char* attribute : {"ConnectFace", "ConnectOrigin"})
      if (const VekISpecObject_var connection = VekFields(beside).GetFeature(attribute))
        connections.push_back(connection);
  return connections;
}

int HasBreakoutConnections(const VekISpecObject_var& breakout) {
  return IsCutOffFrom3D(breakout->GetFather()) && !ListBreakoutConnections(breakout).empty();
}
Repair DeleteBreakoutConnections(const VekISpecObject_var& breakout) {
  return DeleteAll(ListBreakoutConnections(breakout));
}

// ---- Projections ----

static Connections ListProjectionConnections(const VekISpecObject_var& projection) {
  const VekIGenerSpec_var view = projection->GetFather();
  const VekIProjection_var driver = view ? view->GetProjection() : VekISpecObject_var();
  return driver ? ListConnections(driver->GetSketch()) : Connections();
}

int HasProjectionConnections(const VekISpecObject_var& projection) {
  return IsCutOffFrom3D(projection->GetFather()) && !ListProjectionConnections(projection).empty();
}
Repair DeleteProjectionConnections(const VekISpecObject_var& projection) {
  return DeleteAll(ListProjectionConnections(projection));
}

// ---- Sections ----

// Of views that still follow the model only those are examined that have lost all links to it.
static bool IsToBeExamined(const VekIView_var& view) {
  if (IsCutOffFrom3D(view)) return true;
  const VekIDftView_var drawn = view;
  if (!drawn) return false;
  const auto generated = VekGetGenerated<VekIDftGenView>(drawn);
  return !generated || HasLostAllLinks(generated);
}

static VekDocument* FindDocument(const VekILinkableObject_var& object) {
  return object ? object->GetDocument() : nullptr;
}

// The view that shows its mark must stand in the same drawing.
static bool HasLostCalloutView(const VekISpecObject_var& section) {
  if (!VekFields(section).IsSet("CalloutViewDef")) return false;
  const VekIView_var marked = FindCalloutView(section);
  if (!marked) return true;
  if (!VekILinkableObject_var(marked)) return false;
  const VekDocument* own = FindDocument(section->GetFather());
  return !FindDocument(marked) || (own && own != FindDocument(marked));
}

static bool HasProfileIn3D(const VekISpecObject_var& section) {
  const VekISection_var driver = section;
  VekBaseUnknown_var profile;
  return VekFields(section).IsSet("NewLink3DSketch") ||
         (driver && SUCCEEDED(driver->Get3DSketch(VekBaseUnknown::ClassId(), profile.ReceiveAny())) &&
          profile);
}

int HasSectionConnections(const VekISpecObject_var& section) {
  const VekIView_var view = section->GetFather();
  return view && IsToBeExamined(view) &&
         (HasLostCalloutView(section) || !ListConnections(FindProfile(section)).empty() ||
          HasProfileIn3D(section));
}

Repair DropSectionConnections(const VekISpecObject_var& section) {
  const VekFields fields(section);
  const bool hadCalloutView = fields.IsSet("CalloutViewDef");
  fields.Unset("CalloutViewDef");
  const Repair deleted = DeleteAll(ListConnections(FindProfile(section)));
  fields.Unset("NewLink3DSketch");
  return hadCalloutView ? S_OK : deleted;
}
