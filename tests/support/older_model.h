// A small model of the older generation, in memory. Models, containers and elements are one class, told apart
// by the late types "Vek_<type>_<subtype>": "Vek_1000_1" is a model, "Vek_1001_1" a container in it,
// "Vek_28_1" a ditto.
//
//   OlderModel model;
//   OlderObject* solid = model.Add(16, 1);
//   solid->body = …;
//
// It registers classes: one file of a test program includes it, and says VEK_MODULE().
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "platform/geometry/topology.h"
#include "platform/math/transformations.h"
#include "platform/older_models/older_models.h"
#include "platform/runtime/documents.h"
#include "platform/visualisation/objects.h"

class OlderModel;

// Answers everything that an element can be asked for; what it does not have comes out empty.
class OlderObject : public VekIContainer,
                    public VekINavigateModel,
                    public VekImplementationMorva,
                    public VekIGraphicProperties,
                    public VekExtIVisu,
                    public MorvaEntity {
  VEK_COMPONENT(OlderObject)
 public:
  OlderObject(OlderModel& model, int number, int type, int subtype);

  int number, type, subtype;
  int layer = 0;
  bool isShown = true, isPickable = true;
  double placement[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};  // three axes and the origin
  int set = 0;                                                  // in which set of a detail it stands
  int firstSet = 0;                                             // of a ditto: where its detail begins
  VekBody_var body;
  VekRep* rep = nullptr;  // not owned
  std::vector<VekHandle<OlderObject>> children;

  VekListValVekBaseUnknown_var ListMembersHere(const char* interfaceName) override;
  HRESULT RemoveObject(VekBaseUnknown* object, int) override;
  VekIUnknownList* GetChildren() override;
  HRESULT GetElementNumber(int& element) override {
    element = number;
    return S_OK;
  }
  int GetShowMode() override { return isShown; }
  int GetPickMode() override { return isPickable; }
  VekRep* GetRep() override { return rep; }

  int CodeNumele(int& code, MorvaEntity*& owner) override;
  int DecodeNumele(int code, MorvaEntity*& element) override;
  VekBaseUnknown* GetObject() override { return GetImpl(); }
  int GetJele() override { return number; }
  MorvaModel* IsOfModel() override;

 protected:
  VekObjectKind* Kind() const override { return kind_; }

 private:
  OlderModel& model_;
  VekObjectKind* kind_;
};

// Installed while it lives. Elements are numbered from 1; sets are elements of type 0.
class OlderModel : public VekMorvaData, public MorvaModel {
 public:
  OlderModel() { Install(this); }
  ~OlderModel() override { Install(nullptr); }

  // Below the container; with a set, as a part of a detail, which dittos alone show.
  OlderObject* Add(int type, int subtype, int set = 0);
  OlderObject* GetRoot() { return root_; }
  OlderObject* Find(int element) const {
    return element >= 1 && element <= static_cast<int>(elements_.size()) ? elements_[element - 1].Get()
                                                                         : nullptr;
  }
  std::vector<int> hiddenLayers;
  bool listsThroughDittos = false;

  MorvaEntity* FindEntity(VekBaseUnknown* object) override {
    return object ? dynamic_cast<OlderObject*>(object->GetImpl()) : nullptr;
  }
  VekBaseUnknown* FindObject(MorvaModel*, int element) override {
    return Find(element) ? Find(element)->GetImpl() : nullptr;
  }
  double* FindBlock(int element, int block) override {
    return block == 2 && Find(element) ? Find(element)->placement : nullptr;
  }
  int GetType(int element) override { return Find(element) ? Find(element)->type : -1; }
  int GetLayer(int element) override { return Find(element) ? Find(element)->layer : 0; }
  int GetFirstSet(int ditto) override { return Find(ditto) ? Find(ditto)->firstSet : 0; }
  int GetNextSet(int, int set) override {
    return FindBehind(set, [](const OlderObject& element) { return element.type == 0; });
  }
  int GetNextElement(int, int set, int element) override {
    return FindBehind(
        element, [&](const OlderObject& candidate) { return candidate.set == set && candidate.type != 0; });
  }
  bool IsLayerShown(MorvaModel*, int, int layer) override {
    return std::find(hiddenLayers.begin(), hiddenLayers.end(), layer) == hiddenLayers.end();
  }
  void ListThroughDittos(bool on) override { listsThroughDittos = on; }

  int GetMnum() override { return 1; }
  int CodeNumele(int& code, MorvaEntity*& owner) override {
    code = 1;
    owner = this;
    return 0;
  }
  int DecodeNumele(int code, MorvaEntity*& element) override;
  VekBaseUnknown* GetObject() override { return root_->GetImpl(); }
  int GetJele() override { return 0; }
  MorvaModel* IsOfModel() override { return this; }

 private:
  template <class Test>
  int FindBehind(int element, Test test) const {
    for (int next = element + 1; Find(next); ++next)
      if (test(*Find(next))) return next;
    return 0;
  }
  VekHandle<OlderObject> root_ = new OlderObject(*this, 0, 1000, 1),
                         container_ = new OlderObject(*this, 0, 1001, 1);
  std::vector<VekHandle<OlderObject>> elements_;
};

// ---- OlderObject ----

VEK_EXTENSION(OlderObject, VekStandalone)
VEK_ANSWERS(OlderObject, VekIContainer)
VEK_ANSWERS(OlderObject, VekINavigateModel)
VEK_ANSWERS(OlderObject, VekImplementationMorva)
VEK_ANSWERS(OlderObject, VekIGraphicProperties)
VEK_ANSWERS(OlderObject, VekI3DGeoVisu)

inline OlderObject::OlderObject(OlderModel& model, int number, int type, int subtype)
    : number(number),
      type(type),
      subtype(subtype),
      model_(model),
      kind_(VekLateType::KindOf(("Vek_" + std::to_string(type) + "_" + std::to_string(subtype)).c_str(),
                                MetaObject())) {}

// Containers are listed as such, elements by all that they answer.
inline VekListValVekBaseUnknown_var OlderObject::ListMembersHere(const char* interfaceName) {
  VekListValVekBaseUnknown_var members;
  for (const VekHandle<OlderObject>& child : children) {
    VekBaseUnknown_var answer;
    *answer.Receive() = child->QueryInterface(interfaceName);
    if (answer && (child->type >= 1000 || std::string(interfaceName) != "VekIContainer"))
      members.Append(answer);
  }
  return members;
}
inline HRESULT OlderObject::RemoveObject(VekBaseUnknown* object, int) {
  return std::erase_if(children, [&](const auto& child) { return child == object; }) ? S_OK : E_INVALIDARG;
}
inline VekIUnknownList* OlderObject::GetChildren() {
  if (children.empty()) return nullptr;
  VekHandle<VekIUnknownListImpl> list = new VekIUnknownListImpl;
  for (const VekHandle<OlderObject>& child : children) list->Add(~0u, child->GetImpl());
  VekIUnknownList* out = nullptr;
  VekIUnknownList_var(list).GiveTo(&out);
  return out;
}
inline int OlderObject::CodeNumele(int& code, MorvaEntity*& owner) {
  code = number;
  owner = &model_;
  return number > 0 ? 0 : 1;
}
inline int OlderObject::DecodeNumele(int code, MorvaEntity*& element) {
  return model_.DecodeNumele(code, element);
}
inline MorvaModel* OlderObject::IsOfModel() {
  return &model_;
}

// What a solid element answers as a body: its exact one.
class OlderSolid : public VekBody {
  VEK_COMPONENT(OlderSolid)
 public:
  bool IsATypeOf(int kind) override { return Exact().IsATypeOf(kind); }
  void GetBoundingBox(VekMathBox& box) override { Exact().GetBoundingBox(box); }
  int GetDimension() override { return Exact().GetDimension(); }
  bool GetInfinite() override { return Exact().GetInfinite(); }
  void GetCells(int dimension, VekListPtrVekCell& cells) override { Exact().GetCells(dimension, cells); }
  int GetNbCells() override { return Exact().GetNbCells(); }
  int BelongsTo(VekCell* cell) override { return Exact().BelongsTo(cell); }
  int GetNeighbours(VekCell* cell, int dimension, VekListPtrVekCell& neighbours) override {
    return Exact().GetNeighbours(cell, dimension, neighbours);
  }
  int GetNbDomains() override { return Exact().GetNbDomains(); }
  VekDomain* GetDomain(int position) override { return Exact().GetDomain(position); }
  void AddDomain(VekDomain* domain) override { Exact().AddDomain(domain); }
  const TopoDS_Shape* InKernel() override { return Exact().InKernel(); }

 private:
  VekBody& Exact() { return *dynamic_cast<OlderObject*>(GetImpl())->body; }
};
VEK_EXTENSION(OlderSolid, VekDataExtension, "Vek_16_1", "Vek_17_2", "Vek_13_1", "Vek_24_1", "Vek_6_1",
              "Vek_7_1")
VEK_ANSWERS(OlderSolid, VekBody)

// ---- OlderModel ----

inline OlderObject* OlderModel::Add(int type, int subtype, int set) {
  elements_.emplace_back(new OlderObject(*this, static_cast<int>(elements_.size()) + 1, type, subtype));
  OlderObject* added = elements_.back().Get();
  added->set = set;
  if (root_->children.empty()) root_->children.push_back(container_);
  if (set == 0 && type != 0) container_->children.push_back(elements_.back());
  return added;
}
inline int OlderModel::DecodeNumele(int code, MorvaEntity*& element) {
  element = Find(code);
  return element ? 0 : 1;
}
