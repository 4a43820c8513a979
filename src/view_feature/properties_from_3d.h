// Colours, line types and the like that the items of a view inherit from 3D. What the product gives comes
// first, then what the cell itself has; both are kept in the entries of the provenance tables.
#pragma once

#include "platform/visualisation/properties.h"
#include "view_feature/provenance_index.h"

// What the 3D shows of an edge or a face: a face by its lasting name, whatever has no answer of its own as
// its feature.
HRESULT ReadPropertiesIn3D(VekCell* cell, VekBody* body, VekVisPropertyType type,
                           VekVisPropertiesValues& values);

class PropertiesFrom3D {
 public:
  PropertiesFrom3D(VekISpecObject& viewFeature, ProvenanceIndex& provenance)
      : viewFeature_(viewFeature), provenance_(provenance) {}

  // A computation tells anew what the products hand down: nothing so far.
  void BeginComputation();
  // What a product or representation hands down to all that it shows. The first properties of one count.
  HRESULT KeepProduct(const VekIDftLinkableObject_var& representation, const VekVisPropertiesValues* values);

  // To be called before the first question. E_FAIL when the view inherits nothing.
  HRESULT Decide(bool followsStyle);
  // After the tables were dropped, or the view's parameters changed.
  void Forget() { state_ = kUndecided; }
  // Also what was read of cells. That of products stays: the view shows it until it is computed anew.
  void Release();
  // The result is another one, and was not computed just now: the products will be asked.
  void ForgetProducts();

  HRESULT Find(VekCell* cell, const VekBody_var& body, const VekIDftLinkableObject_var& representation,
               VekVisPropertyType type, VekVisPropertiesValues& values);
  HRESULT FindOfProduct(VekCell* cell, const VekIDftLinkableObject_var& representation,
                        VekVisPropertyType type, VekVisPropertiesValues& values);

 private:
  enum State { kUndecided, kInherits, kRefused };
  bool Inherits(bool followsStyle);
  void AskProducts(const VekEdgeProvenanceTable& instances);
  HRESULT ReadRepresentation(VekIDftLinkableObject* representation, VekGeometry* cell,
                             VekVisPropertyType type, VekVisPropertiesValues& values);
  HRESULT ReadCell(VekBody* body, VekGeometry* cell, VekDrawEdgeProv& key, VekVisPropertyType type,
                   VekVisPropertiesValues& values);

  VekISpecObject& viewFeature_;
  ProvenanceIndex& provenance_;
  std::unique_ptr<VekEdgeProvenanceTable> products_;  // null: nobody has told yet
  State state_ = kUndecided;
};
