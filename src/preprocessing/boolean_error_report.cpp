/*
 * Turns a failed cut into a text and a set of coloured representations for a panel of the host.
 * ReportError does the work in a fixed order: it copies the operands, finds the view, writes the
 * text, gathers the faulty bodies and faces, and then builds the markers from what was gathered.
 * One switch selects between a plain and a detailed style of both text and markers. Show offers
 * the result to the panel; if the panel accepts, the report drops its hold on copies and bags,
 * else the destructor disposes of them.
 */
#include "preprocessing/boolean_error_report.h"

#include <algorithm>
#include <cstdio>

#include "links/data_toolbox.h"
#include "links/generation_context.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/operators.h"
#include "platform/drafting/views.h"
#include "platform/geometry/measures.h"
#include "platform/part/features.h"
#include "platform/part/naming.h"
#include "platform/polyhedral/operators.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"
#include "platform/runtime/paths.h"
#include "platform/sketch/sketches.h"
#include "platform/visualisation/objects.h"
#include "preprocessing/topological_services.h"
#include "startup/alias.h"
#include "startup/switches.h"

VEK_EXTENSION(VekDrwBooleanErrorMgr, VekStandalone, VekNull)

static bool IsDetailed() {
  // Text, diagnoses and markers all follow this one switch, so a report does not mix the two
  // styles.
  return bool(Switch::DRW_VIEW_UPDATE_BOOLEAN_ERROR_WF_LO1);
}

VekDrwBooleanErrorMgr::~VekDrwBooleanErrorMgr() {
  // Bags that a panel took are no longer in the list. Of the others the report gives up its own
  // hold first, and destroys a bag when nobody else holds it.
  for (Vek3DBagRep* bag : bags_) {
    bag->LetGo();
    if (!bag->IsHeld()) bag->Destroy();
  }
  // Show sets both handles to null after a panel took the copies, so what is removed here are
  // copies that nobody wanted.
  for (const VekBody_var& copy : {first_, second_})
    if (copy && !copy->IsNull()) copy->remove(0);
}

HRESULT VekDrwBooleanErrorMgr::ReportError(const BooleanFailure& failure) {
  failure_ = failure;
  // With a default body, the path of features and the marker of last resort have something to
  // start from.
  if (!failure_.body) failure_.body = failure_.first;
  // The panel may own these copies. The originals stay in failure_, where CollectFaultyFaces needs
  // them to tell which operand a face belongs to.
  first_ = CloneBody(failure_.first);
  second_ = CloneBody(failure_.second);
  // A father that is no view ends the report here. The copies exist by then, and the destructor
  // removes them.
  if (const VekISpecObject_var father =
          failure_.viewOperator ? failure_.viewOperator->GetFather() : VekISpecObject_var())
    if (view_ = father; !view_) return E_FAIL;
  // The header ends with the title of the error, so the text of the modeler has to follow
  // directly.
  AppendHeader();
  if (failure_.error) message_ += failure_.error->GetNLSMessage() + "\n";
  AppendPolyBodyDiagnosis();
  // Has to come before the markers: both ways of building them read located_ and the lists of
  // faces filled here.
  CollectFaultyFaces();
  IsDetailed() ? BuildDetailedMarkers() : BuildMarkers();
  return S_OK;
}

bool VekDrwBooleanErrorMgr::Show() {
  VekIDrwBooleanErrorMgr_var panel = this;
  if (!panel) return false;
  // Five entries in a fixed order, nulls included. In the plain style copies_ is null, and
  // markers_ too when no body was located.
  VekRawCollPV shown;
  for (Vek3DRep* rep : std::initializer_list<Vek3DRep*>{top_, operand_, tool_, markers_, copies_})
    shown.Append(rep);
  if (!panel->ShowReport(failure_.viewOperator, failure_.operand != nullptr, first_, second_, located_,
                         faultyReps_, shown, faultyFaces_, facesInFirst_, isInFirst_, message_))
    return false;
  // The panel owns everything now. Forgetting the copies and bags without destroying them keeps
  // the destructor from taking them away under the panel.
  first_ = second_ = nullptr;
  for (Vek3DBagRep* bag : bags_) bag->LetGo();
  bags_.clear();
  return true;
}

// ---- The text ----

namespace {

VekUnicodeString Text(const char* key) {
  // The keys of DescribePlainly are looked up in the old catalogue, those of ChooseKey in the
  // other, because each of the two runs in one style alone.
  return VekMsgCatalog::BuildMessage(
      IsDetailed() ? "VekDrwBooleanErrorPanelUI" : "VekDrwBooleanErrorPanelUI_Old", key);
}

// From the top down.
VekUnicodeString Join(const std::vector<VekUnicodeString>& names) {
  VekUnicodeString path;
  // Names A, B, C give A\B\C. The separator depends on the path so far, so empty names at the
  // start leave no trace, while a later one shows as two separators in a row.
  for (const VekUnicodeString& name : names) path += VekUnicodeString(path.IsEmpty() ? "" : "\\") + name;
  return path;
}

VekUnicodeString DescribePlainly(const VekISpecObject_var& viewOperator) {
  const VekUnicodeString type = viewOperator->GetType();
  // The name of the type is compared first; when it differs the handle stays null and the next
  // kind is tried.
  if (VekISection_var section = type == "Section" ? viewOperator : VekISpecObject_var())
    return Text(section->GetType() == VekSectionFacesOnly ? "GenerativeSectionCut" : "GenerativeSection");
  if (VekIDetail_var detail = type == "Detail" ? viewOperator : VekISpecObject_var())
    return Text(detail->IsClipping() == S_OK ? "GenerativeClipping" : "GenerativeDetail");
  if (type == "DrwBreakOut") return Text("GenerativeBreakout");
  if (type == "DrwBox3D") return Text("Generative3DClipping");
  return VekUnicodeString("Other : ") + GetAliasOf(viewOperator);
}

const char* ChooseDetailKey(VekIDetail& detail) {
  const bool isClipping = detail.IsClipping() == S_OK;
  VekListValVekI2DWFGeometry_var lines;
  if (VekISketch_var profile = detail.GetSketch()) profile->GetComponents("VekI2DLine", lines);
  // One line in the sketch is enough to call the profile polygonal. A profile without lines, or a
  // detail without a sketch, counts as circular.
  if (lines.Size()) return isClipping ? "GenerativePolygonalClipping" : "GenerativePolygonalDetail";
  return isClipping ? "GenerativeCircularClipping" : "GenerativeCircularDetail";
}

// Null for an operator of no known kind.
const char* ChooseKey(const VekISpecObject_var& viewOperator) {
  // Here the interfaces decide and not the name of the type. The order matters: an operator that
  // answers several of them is named after the first that fits.
  if (VekISection_var section = viewOperator)
    return section->GetType() == VekSectionFacesOnly ? "GenerativeSectionCut" : "GenerativeSectionView";
  if (VekIDftGenBox3D_var box = viewOperator) {
    static constexpr const char* kTypes[] = {"GenerativeBoxClipping", "GenerativeSliceClipping",
                                             "GenerativeBackClipping"};
    // Starting at -1 and testing the range keeps an unexpected type from indexing outside the
    // table. Type 1 gives GenerativeSliceClipping; a failed query or a type of 3 goes on to the
    // tests below.
    int type = -1, mode = 0;
    if (SUCCEEDED(box->GetClippingTypeAndMode(type, mode)) && type >= 0 && type <= 2) return kTypes[type];
  }
  if (VekIDetail_var detail = viewOperator) return ChooseDetailKey(*detail);
  return VekIDftGenBreakOut_var(viewOperator) ? "GenerativeBreakOut" : nullptr;
}

bool IsOfLayout(const VekIView_var& view) {
  // The name of the owner decides. A view without an owner, or whose owner gives no name, counts
  // as not coming from a layout.
  VekIOwner_var owner = view;
  VekUnicodeString name;
  return owner && SUCCEEDED(owner->GetOwnerName(&name)) && name == "ViewFrom2DLView";
}

// What cuts a layout view was drawn there, details as clippings.
VekUnicodeString DescribeInLayout(std::string key) {
  // The 6 is the length of "Detail". GenerativePolygonalDetail becomes
  // GenerativePolygonalClipping2DL, while GenerativeSectionCut just gets the suffix.
  if (const std::size_t detail = key.find("Detail"); detail != key.npos) key.replace(detail, 6, "Clipping");
  return Text((key + "2DL").c_str());
}

VekUnicodeString DescribeInDetail(const VekISpecObject_var& viewOperator, const VekIView_var& view) {
  const char* key = ChooseKey(viewOperator);
  const VekUnicodeString alias = GetAliasOf(viewOperator);
  // An operator of unknown kind is shown by its alias; without that too, it is undefined.
  if (!key && alias.IsEmpty()) return "\nUndefined\n";
  if (!key) return VekUnicodeString("\n-Generative Drafting : ") + alias + "\n";
  // The label starts with a line break, so it stands below the title of the operator. For a layout
  // view a second line names the operator as it is called there.
  const VekUnicodeString label = VekUnicodeString("\n") + Text(key) + "\n",
                         ofLayout = IsOfLayout(view) ? DescribeInLayout(key) : VekUnicodeString();
  return ofLayout.IsEmpty() ? label : label + ofLayout + "\n";
}

VekUnicodeString GetPathOfInstances(const VekBaseUnknown_var& part) {
  // An empty result, here as in GetPathOfFeatures, tells AppendHeader to keep the name that the
  // caller gave.
  VekIBuildPath_var builder = VekIDftLinkableObject_var(part);
  VekHandle<VekPathElement> path;
  if (!builder || FAILED(builder->ExtractPathElement(nullptr, path.Receive())) || !path) return {};
  std::vector<VekUnicodeString> names;
  for (VekBaseUnknown* element = path->InitToTopElement(); element; element = path->NextChildElement()) {
    VekINavigateObject_var node = element;
    // The list is freed here after use. It counts from 1, so its first name is taken; an element
    // without names still adds an empty one and keeps its level in the path.
    const std::unique_ptr<VekListValVekUnicodeString> all(node ? node->GetIdentificators() : nullptr);
    names.push_back(all && all->Size() ? (*all)[1] : VekUnicodeString());
  }
  return Join(names);
}

// The feature of a part that made the body, and those above it.
VekUnicodeString GetPathOfFeatures(const VekBody_var& body) {
  VekListPtrVekFace faces;
  if (body) body->GetCells(2, faces);
  // The first face stands for the whole body: its name leads to the feature that made it. A body
  // without faces has no path.
  const VekIBRepAccess_var name =
      faces.Size() ? VekBRepDecodeCellInBody(faces[1], body) : VekIBRepAccess_var();
  VekISpecObject_var feature;
  if (!name || FAILED(VekMfProceduralServices::GetMasterFeature(name->GetFeature(), feature.Receive())))
    return {};
  std::vector<VekUnicodeString> names;
  // The climb goes from the feature to the root, so each father is put in front to get the order
  // that Join expects.
  for (; feature; feature = feature->GetFather()) names.insert(names.begin(), GetAliasOf(feature));
  return Join(names);
}

}  // namespace

void VekDrwBooleanErrorMgr::AppendHeader() {
  VekUnicodeString view = GetAliasOf(view_), part = failure_.partName, body = failure_.bodyName, label;
  if (view.IsEmpty()) view = "Title";
  if (IsDetailed()) {
    if (const VekUnicodeString path = GetPathOfInstances(failure_.part); !path.IsEmpty()) part = path;
    if (const VekUnicodeString path = GetPathOfFeatures(failure_.body); !path.IsEmpty()) body = path;
    label = failure_.viewOperator ? DescribeInDetail(failure_.viewOperator, view_)
                                  : VekUnicodeString("Undefined");
  } else if (failure_.viewOperator) {
    label = DescribePlainly(failure_.viewOperator);
  }
  // Assigns the message, where the later steps append, so the header must come first. A label from
  // DescribeInDetail brings its own final line break; the plain style needs the extra blank line
  // instead.
  message_ = Text("ViewNameTitle") + view + "\n" + Text("PartNameTitle") + part + "\n" +
             Text("BodyNameTitle") + body + "\n \n" + Text("GenOperTitle") + label + "\n" +
             (IsDetailed() ? "" : " \n") + Text("BooleanErrorTitle") + "\n";
}

void VekDrwBooleanErrorMgr::AppendPolyBodyDiagnosis() {
  VekPolyBody* body = failure_.operand;
  if (!body) return;
  // Each call adds one line, cut at 199 characters. The values go through C varargs, so their
  // types must match the format; all of them here are int.
  auto add = [&](const char* format, auto... values) {
    char line[200];
    std::snprintf(line, sizeof line, format, values...);
    message_ += VekUnicodeString(line) + "\n";
  };
  auto describe = [&](const char* format, VekPolyDiagnosis* diagnosis) {
    // Takes over the diagnosis and frees it. A null one is written as error 0 with 0 cell errors.
    const std::unique_ptr<VekPolyDiagnosis> owned(diagnosis);
    add(format, owned ? owned->GetErrorCode() : 0, owned ? owned->GetNbCellErrors() : 0);
  };
  int openBars = 0;
  // Called for the number of open bars, which is printed further down; the answer itself is not
  // used.
  VekPolyBodyIsClosed::IsBodyClosed(body, openBars);
  // This title comes from the same catalogue in both styles, unlike those fetched through Text.
  message_ += VekUnicodeString("\n") +
              VekMsgCatalog::BuildMessage("VekDrwBooleanErrorPanelUI", "HybrideModeDiagnosis") + "\n";
  add(SUCCEEDED(VekPolyIsSolidBody(body)) ? "Polybody #%d is Solid." : "Polybody #%d is NOT a Solid.",
      failure_.number);
  describe("Polybody diag: error = %d ,  nb Cell Errors = %d", Poly::GetDiagnosis(body));
  describe("Polybody Geo diag: error = %d ,  nb Cell Errors = %d", Poly::GetGeoDiagnosis(body));
  add("Polybody Closure diag: nb open bars = %d", openBars);
  add("Polybody closure surgeries done: %d", failure_.closureSurgeries);
  const int orientation = VekPolyBodySolidOrientationChecker(VekGetDefaultTolerance()).Run(body, 2);
  if (orientation == 0)
    add("Polybody Orientation OK");
  else if (orientation == 1)
    add("Polybody Orientation is invalid");
  else
    add("Polybody Orientation computation Error");
  // A valid body ends the text here; for an invalid one the code of the diagnosis follows.
  if (SUCCEEDED(Poly::IsValid(body))) return add("Polybody successfully checked");
  add("Invalid Polybody");
  const std::unique_ptr<VekPolyDiagnosis> diagnosis(Poly::GetDiagnosis(body));
  if (diagnosis) add("Invalid code = %d", diagnosis->GetErrorCode());
}

// ---- What is at fault ----

void VekDrwBooleanErrorMgr::CollectFaultyFaces() {
  // Any other kind of error, or none, gives no diagnoses. Then just the bodies that the caller
  // located count.
  auto* error = dynamic_cast<VekTopOpInError*>(failure_.error.Get());
  const VekListPtrVekZulDiagnosis diagnoses =
      error ? error->GetDiagnosisList(IsDetailed()) : VekListPtrVekZulDiagnosis();
  VekListPtrVekBody others;
  // Of several diagnoses the first is used. Its bodies come in two lists, which are joined with
  // those of the caller.
  if (diagnoses.Size()) diagnoses[1]->GetLocation(others, located_);
  located_.Append(others);
  located_.Append(failure_.located);
  for (VekBody* body : located_) {
    VekListPtrVekFace faces;
    if (body) body->GetCells(2, faces);
    for (VekFace* face : faces) {
      // Asks the original operand and not its copy. For three faces of which the second belongs to
      // it, isInFirst_ is 0, 1, 0 and facesInFirst_ holds one face. One flag for each face keeps
      // the indices of isInFirst_ and faultyFaces_ equal.
      const bool isInFirst = failure_.first && failure_.first->BelongsTo(face);
      faultyFaces_.Append(face);
      isInFirst_.Append(isInFirst);
      if (isInFirst) facesInFirst_.Append(face);
    }
  }
}

// ---- Representations ----

namespace {

// Low opacity alone does not switch the transparent mode on in Give; the flag does.
struct Look {
  unsigned red, green, blue, opacity;
  bool isTransparent = true;
};
constexpr Look kFaulty{255, 0, 0, 255, false};

void Give(Vek3DRep& rep, const Look& look) {
  // The detailed style relies on this: it colours a bag, and the shapes put into it get no look of
  // their own.
  rep.SetInheritanceMode(VekInheritColor | VekInheritOpacity);
  rep.SetColorRGBA(look.red, look.green, look.blue, look.opacity);
  if (look.isTransparent) rep.SetTransparentMode(1);
}

// What the visualisation shows of it; null for nothing.
Vek3DRep* GetShape(const VekBody_var& body) {
  VekI3DGeoVisu_var visualisation = body;
  auto* rep = visualisation ? VekSysDynamicCast<Vek3DRep>(visualisation->GetRep()) : nullptr;
  return rep && !rep->IsInvalid() ? rep : nullptr;
}

Vek3DRep* Export(VekPolyBody* body, const VekMathTransformation& place) {
  if (!body) return nullptr;
  Vek4x4Matrix matrix;
  VekDrwGenDataToolBox::Get4x4MatrixFromTransfo(&place, matrix);
  return VekPolyBodyRepExporter::Export(body, matrix);
}

struct ArrowSize {
  int length = 500, head = 50;
  ArrowSize() = default;
  // In proportion to a body.
  explicit ArrowSize(double size) {
    // A size of zero, as GetSize gives for an empty box, would make an arrow of no length, so 100
    // is used: length 75, head 10.
    if (size <= 1e-5) size = 100;
    length = static_cast<int>(size * 0.75);
    head = static_cast<int>(size / 10);
  }
};

// Its tip touches the point, which is marked too.
void AddArrow(Vek3DBagRep& bag, const VekMathPoint& tip, const VekMathVector& along, const ArrowSize& size) {
  constexpr VekSymbolType kMark = 7;
  // `along` must have length 1, or the tip misses the point. With the tip at (0, 0, 10), direction
  // (0, 0, 1) and length 75, the tail is at (0, 0, -65).
  const VekMathPoint tail = tip - along * size.length;
  const float origin[] = {float(tail.GetX()), float(tail.GetY()), float(tail.GetZ())},
              direction[] = {float(along.GetX()), float(along.GetY()), float(along.GetZ())};
  Vek3DCustomRep* arrow = Vek3DCustomRep::CreateRep();
  arrow->AddGP(new Vek3DArrowGP(origin, direction, size.length, size.head), VekGraphicAttributeSet());
  bag.AddChild(*arrow);
  bag.AddChild(*Vek3DPointRep::CreateRep({float(tip.GetX()), float(tip.GetY()), float(tip.GetZ())}, kMark));
}

bool MarkFace(Vek3DBagRep& bag, VekFace* face, const ArrowSize& size) {
  const std::unique_ptr<VekTopMathEvalToolKit> toolKit(VekPGMCreateTopMathEvalToolKit(face->GetContainer()));
  VekMathPoint point;
  VekMathVector normal;
  // The evaluation picks a point of the face and the normal there. If it fails the face gets no
  // arrow, and the rest of the report goes on.
  if (!toolKit || FAILED(toolKit->Evaluate(face, point, normal))) return false;
  AddArrow(bag, point, normal, size);
  return true;
}

double GetSize(const VekBody_var& body) {
  VekMathBox box;
  if (body) body->GetBoundingBox(box);
  if (box.IsEmpty()) return 0;
  const VekMathVector size = box.GetHigh() - box.GetLow();
  // The longest side of the box: 30 by 80 by 20 gives 80, hence an arrow of length 60 with a head
  // of 8.
  return std::max({size.GetX(), size.GetY(), size.GetZ()});
}

}  // namespace

// Gone with the report, unless a panel takes it.
Vek3DBagRep* VekDrwBooleanErrorMgr::NewBag() {
  bags_.push_back(Vek3DBagRep::CreateRep());
  // This hold is matched by LetGo, either in Show or in the destructor.
  bags_.back()->Hold();
  return bags_.back();
}

static bool MarksAllFaces() {
  return bool(Switch::DRW_VIEW_UPDATE_BOOLEAN_ERROR_CREATE_ALL_ARROWS);
}

void VekDrwBooleanErrorMgr::BuildMarkers() {
  top_ = NewBag();
  if (located_.Size()) {
    markers_ = NewBag();
    // These lists count from 1. The arrows have the fixed default size here, whatever the size of
    // the body.
    for (int i = 1; i <= faultyFaces_.Size(); ++i)
      if (isInFirst_[i] || MarksAllFaces()) MarkFace(*markers_, faultyFaces_[i], {});
    for (VekBody* body : located_)
      if (Vek3DRep* shape = GetShape(body)) {
        // In this style the bag has no colour, so each shape gets its own.
        Give(*shape, kFaulty);
        markers_->AddChild(*shape);
        ++faultyReps_;
      }
    top_->AddChild(*markers_);
  }
  // The copy of an exact body has a visualisation of its own. A mesh has no such copy and is
  // exported instead; the operand below is treated alike.
  tool_ = GetShape(second_);
  if (!tool_) tool_ = Export(failure_.tool, failure_.toolPlace);
  operand_ = GetShape(first_);
  if (!operand_) operand_ = Export(failure_.operand, failure_.operandPlace);
  if (tool_) {
    Give(*tool_, {250, 250, 0, 50});
    tool_->SetPickMode(1);
    tool_->SetShowMode(faultyReps_ > 0);  // it would cover them
    top_->AddChild(*tool_);
  }
  if (operand_) {
    Give(*operand_, {50, 50, 255, 60});
    top_->AddChild(*operand_);
  }
}

void VekDrwBooleanErrorMgr::BuildDetailedMarkers() {
  top_ = NewBag();
  markers_ = NewBag();
  copies_ = NewBag();
  // Red is for bodies known to be at fault. If none was located the whole body is marked, in pale
  // blue.
  const Look look = located_.Size() ? kFaulty : Look{51, 204, 255, 60, false};
  Give(*markers_, look);
  Give(*copies_, look);
  // The largest body sets one size for all arrows, so those on a tiny located edge are still
  // visible beside the operand.
  double size = std::max(GetSize(first_), GetSize(failure_.body));
  for (VekBody* body : located_) size = std::max(size, GetSize(body));
  for (VekBody* body : located_)
    if (body) MarkBody(*body, size);
  if (!located_.Size() && failure_.body) MarkWhole(*failure_.body, size);
  top_->AddChild(*markers_);
  // Copied after all markers are in place, since the copy should hold them all. It is not put
  // below top_; the panel gets it separately.
  if (Vek3DRep* copy = CopyRep(*markers_)) copies_->AddChild(*copy);

  // Returns the bag even if there is no shape, so tool_ and operand_ are never null in this style
  // and need no test below. An empty bag is not added to top_.
  auto show = [&](Vek3DRep* shape, const Look& look) {
    Vek3DBagRep* bag = NewBag();
    Give(*bag, look);
    if (shape) bag->AddChild(*shape);
    if (shape) top_->AddChild(*bag);
    return bag;
  };
  Vek3DRep *first = GetShape(first_), *second = GetShape(second_);
  tool_ = show(second ? second : Export(failure_.tool, failure_.toolPlace), {250, 250, 0, 75});
  tool_->SetPickMode(1);
  tool_->SetShowMode(faultyReps_ > 0);
  operand_ = show(first ? first : Export(failure_.operand, failure_.operandPlace), {51, 204, 255, 100});
}

// Faces, else an edge, else the point that it is.
void VekDrwBooleanErrorMgr::MarkBody(VekBody& located, double size) {
  if (Vek3DRep* shape = GetShape(&located)) {
    markers_->AddChild(*shape);
    ++faultyReps_;
  }
  VekListPtrVekFace faces;
  located.GetCells(2, faces);
  // Arrows go to the faces of the first operand, unless the switch asks for all.
  for (VekFace* face : faces)
    if (facesInFirst_.Locate(face) || MarksAllFaces()) MarkFace(*markers_, face, ArrowSize(size));
  if (!faces.Size()) MarkWhole(located, size);
}

// At the cell next to its middle.
void VekDrwBooleanErrorMgr::MarkWhole(VekBody& body, double size) {
  VekMathBox box;
  body.GetBoundingBox(box);
  if (box.IsEmpty()) return;
  const VekMathPoint middle = box.GetCenter();
  // MarkBody has already added the shape of a located body; without this test it would be added
  // and counted twice.
  if (Vek3DRep* shape = GetShape(&body); shape && !located_.Size()) {
    markers_->AddChild(*shape);
    ++faultyReps_;
  }
  // Compares the centres of the boxes, not true distances: enough to choose a cell near the
  // middle.
  auto distance = [&](VekCell* cell) {
    VekMathBox ofCell;
    cell->GetBoundingBox(ofCell);
    return ofCell.GetCenter().DistanceTo(middle);
  };
  auto isNearer = [&](VekCell* a, VekCell* b) { return distance(a) < distance(b); };
  VekListPtrVekFace faces;
  VekListPtrVekEdge edges;
  body.GetCells(2, faces);
  body.GetCells(1, edges);
  // Stays the middle of the box if there is neither a face nor an edge.
  VekMathPoint point = middle;
  if (faces.Size()) {
    MarkFace(*markers_, *std::min_element(faces.begin(), faces.end(), isNearer), ArrowSize(size));
  } else {
    if (edges.Size()) (*std::min_element(edges.begin(), edges.end(), isNearer))->GetMathPoint(point);
    // An edge or a point has no normal to follow, so the arrow runs along x.
    AddArrow(*markers_, point, {1, 0, 0}, ArrowSize(size));
  }
}
