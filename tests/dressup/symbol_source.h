// A 3D source that publishes symbols for a view: whatever a test says, for each instance of its part.
//
// It registers classes: one file of a program includes it, and some file says VEK_MODULE().
#pragma once

#include <functional>

#include "platform/drafting/generation_context.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/link_services.h"
#include "platform/drafting/symbolic_representations.h"
#include "platform/products/assembly.h"

// Lets a test decide which symbols a view is given while it is generated. Of stores the test's
// callback in a static slot and marks the product; SymbolProvider then answers with a request on a
// TestSymbolSource object, which SymbolSource extends. SymbolSource passes the callback a Request,
// whose Make creates symbols and whose Publish draws or reuses their 2D element and appends a
// specification to the list being filled. The slot is shared by the whole program, so only one Of
// can be in effect at a time.
class SymbolSource : public VekDftGenRequestAdpt {
  VEK_COMPONENT(SymbolSource, VekDftGenRequestAdpt)
 public:
  using Specifications = VekListValVekIDftGenSymbolicRepresentationSpecification_var;

  // What is asked for one instance.
  class Request {
   public:
    Request(VekDftGenContext* context, const Factory& factory, Specifications& specifications)
        : context_(context), factory_(factory), specifications_(specifications) {
      // The transformation is owned here: its value is copied to `placement` and the object is
      // deleted at the end of the constructor. On null, `placement` keeps its default value.
      const std::unique_ptr<VekMathTransformation> owned(context->GetTransformation());
      if (owned) placement = *owned;
      context->GetViews(VekIDftGenView::ClassId(), views_.Receive());
      // The factory and the table both come from the first view, while Publish draws in the whole
      // list.
      views_->Item(0, VekIDftGenSRFactory::ClassId(), representations_.ReceiveAny());
      views_->Item(0, VekIDftGenSymbolicRepresentationTable::ClassId(), table_.ReceiveAny());
    }
    // The argument chooses the creation method:
    // Make<VekIDftGenSRThread>(&VekIDftGenSRFactory::CreateThreadSR) asks for a thread symbol.
    template <class Interface>
    VekHandle<Interface> Make(HRESULT (VekIDftGenSRFactory::*create)(const IID&, void**)) const {
      VekHandle<Interface> made;
      (representations_.Get()->*create)(Interface::ClassId(), made.ReceiveAny());
      return made;
    }
    // For a feature of the part. What was kept under that name is handed back, with what the user made of it.
    // The view records these events.
    HRESULT Publish(const VekIDftGenSymbolicRep_var& symbol, VekBaseUnknown* feature, int kind,
                    const char* name = "", const VekListValVekUnicodeString& events = {}) const {
      // Comes before Locate, which reads the instance context that the symbol takes over from the
      // generation result.
      symbol->InitFromGenResult(context_);
      if (kind != VekDftGenSRType::kTemporary) symbol->SetUpdateStatus(1);
      const VekIDftLinkableObject_var reference = Locate(symbol, feature);
      // An empty name skips the search, so such a symbol is drawn anew at each call.
      VekBaseUnknown_var element = *name ? FindKept(reference, name) : VekBaseUnknown_var();
      if (!element) {
        VekIDftGenSymbolicRep::Objects drawn;
        const HRESULT rc = symbol->CreateInView(views_, &drawn);
        // A call that succeeds but draws nothing returns its success code and adds no
        // specification. Otherwise the first element, at index 1, stands for the symbol.
        if (FAILED(rc) || !drawn.Size()) return rc;  // the view does not show its place
        element = drawn[1];
      }
      VekIDftGenSymbolicRepresentationSpecification_var specification;
      factory_->CreateGenSRSpecification(specification);
      specification->SetKind(kind);
      specification->SetSecondText(name);
      specification->SetFirstTextList(events);
      specification->SetReference(reference);
      specification->SetObject2D(element);
      specifications_.Append(specification);
      return S_OK;
    }

    VekMathTransformation placement;

   private:
    static VekIDftLinkableObject_var Locate(const VekIDftGenSymbolicRep_var& symbol,
                                            VekBaseUnknown* feature) {
      // The link is built in two steps: first one to the instance, then one to the feature as it
      // occurs in that instance. Two instances of a part thus get separate references for the same
      // feature.
      VekBaseUnknown_var context;
      VekIDftLinkableObject_var instance, located;
      symbol->GetInstanceContext(context.Receive());
      VekDfsLinksToolbox::BuildDftLink(context, instance.Receive());
      VekDfsLinksToolbox::BuildDftLinkOcc(VekILinkableObject_var(feature), instance, located.Receive());
      return located;
    }
    VekBaseUnknown_var FindKept(VekIDftLinkableObject* reference, const VekUnicodeString& name) const {
      VekListValVekIDftGenSymbolicRepresentation_var known;
      table_->GetSymbolicRepresentations(reference, known);
      for (const VekIDftGenSymbolicRepresentation_var& symbol : known) {
        VekUnicodeString ofSymbol;
        VekBaseUnknown_var element;
        // Symbols whose tag cannot be read are passed over. The first one with the right name ends
        // the search, and only its pending mark is reset.
        if (FAILED(symbol->GetApplicationTag(ofSymbol)) || ofSymbol != name) continue;
        symbol->SetPendingMark(0);
        symbol->GetFirstImpact(element.Receive());
        return element;
      }
      return nullptr;
    }

    VekDftGenContext* context_;
    Factory factory_;
    // A reference to the caller's list, so a Request must not be kept beyond the callback.
    Specifications& specifications_;
    VekIUnknownList_var views_;
    VekIDftGenSRFactory_var representations_;
    VekIDftGenSymbolicRepresentationTable_var table_;
  };

  static inline std::function<HRESULT(const Request&)> publish;

  // Of the instances of this product, while it lives.
  struct Of {
    Of(const VekIPrdObject_var& product, std::function<HRESULT(const Request&)> publishes) {
      publish = std::move(publishes);
      // The value matches the end of the name under which SymbolProvider is registered; change
      // both together.
      VekProductServices::SetAttribute(product, "V_discipline", "TestSymbols");
    }
    // Later requests then answer E_FAIL instead of running a callback whose captured variables may
    // be gone.
    ~Of() { publish = nullptr; }
    Of(const Of&) = delete;
  };

  HRESULT GetPublicSymbolicRepresentations(const Context& context, const Info&, const Factory& factory,
                                           Specifications& specifications) override {
    return publish
               ? publish({VekSysDynamicCast<VekDftGenContext>(context->GetImpl()), factory, specifications})
               : E_FAIL;
  }
};
VEK_EXTENSION(SymbolSource, VekDataExtension, "TestSymbolSource")
VEK_ANSWERS(SymbolSource, VekIDftPublicGenRequest)

class SymbolProvider : public VekIDftGenRequestProvider {
  VEK_COMPONENT(SymbolProvider)
 public:
  HRESULT GetGenRequest(VekBaseUnknown*, VekDftGenContext*, VekDftGenRequestWithMatrix** requests, int* count,
                        bool* overload) override {
    *requests = new VekDftGenRequestWithMatrix[1];
    (*requests)->SetGenRequest(VekBaseUnknown_var(new VekObject("TestSymbolSource")));
    *count = 1;
    *overload = false;
    return S_OK;
  }
};
VEK_EXTENSION(SymbolProvider, VekCodeExtension, "DftGenDiscipline_TestSymbols")
VEK_ANSWERS(SymbolProvider, VekIDftGenRequestProvider)
