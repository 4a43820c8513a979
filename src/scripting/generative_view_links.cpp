// The links of a view as scripts add and walk through them.
#include "platform/drafting/link_services.h"
#include "platform/drafting/links.h"
#include "platform/drafting/view_scripting.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/products/structure.h"
#include "scripting/reported_object.h"
#include "scripting/script_arguments.h"
#include "scripting/scripted_object.h"

class VekGenerativeViewLinks : public VekBaseObject, public VekIAGenerativeViewLinks {
  VEK_COMPONENT(VekGenerativeViewLinks, VekBaseObject)
 public:
  HRESULT AddLink(VekIABase* product) override;
  HRESULT GetFirstLink(VekIABase** object) override;
  HRESULT GetNextLink(VekIABase** object) override;
  HRESULT RemoveAllLinks() override;
  HRESULT CopyLinksTo(VekIAGenerativeViewLinks* other) override;

 private:
  // Hands the view links to the work.
  template <class Work>
  HRESULT Ask(int operation, Work work) {
    return ReportCall(GetImpl(0), operation, [&] {
      const VekIDftGenViewLinks_var links = this;
      return links ? work(*links) : E_NOINTERFACE;
    });
  }
  HRESULT GiveNext(VekIABase** object);

  int m_Index = -1;  // of the next one, from 0; -1 while nobody walks
  VekIUnknownList_var m_Links;
};
VEK_EXTENSION(VekGenerativeViewLinks, VekDataExtension, "DrwGenViewLinks", "VekDftGenTmpViewLinks")
VEK_ANSWERS(VekGenerativeViewLinks, VekIAGenerativeViewLinks)

HRESULT VekGenerativeViewLinks::AddLink(VekIABase* product) {
  return Ask(1, [&](VekIDftGenViewLinks& links) {
    if (!VekDemand(VekIPrdObject_var(product), "product must be the model, or a part of it"))
      return E_INVALIDARG;
    VekIDftLinkableObject_var link;
    const HRESULT rc = VekDfsLinksToolbox::BuildDftLink(product->GetImpl(0), link.Receive());
    return SUCCEEDED(rc) ? links.AddPositiveLink(link) : rc;
  });
}

// ---- A walk ----

HRESULT VekGenerativeViewLinks::GiveNext(VekIABase** object) {
  VekBaseUnknown_var linked;
  const HRESULT rc = m_Links->Item(m_Index, linked.Receive());
  if (!VekDemand(SUCCEEDED(rc), "there are no more links")) return rc;
  if (!linked) return E_FAIL;
  ++m_Index;
  return GiveScripted(linked, object);
}

HRESULT VekGenerativeViewLinks::GetFirstLink(VekIABase** object) {
  m_Index = -1;
  m_Links = nullptr;
  return Ask(2, [&](VekIDftGenViewLinks& links) {
    if (!object) return E_INVALIDARG;
    *object = nullptr;
    if (HRESULT rc = links.GetPositiveLinks(IID_IUnknown, m_Links.Receive()); FAILED(rc)) return rc;
    m_Index = 0;
    const HRESULT rc = m_Links ? GiveNext(object) : E_FAIL;
    if (FAILED(rc)) m_Index = -1;
    return rc;
  });
}
HRESULT VekGenerativeViewLinks::GetNextLink(VekIABase** object) {
  return ReportCall(GetImpl(0), 3, [&] {
    if (!object) return E_INVALIDARG;
    *object = nullptr;
    if (!VekDemand(m_Index >= 0 && m_Links, "GetFirstLink begins a walk")) return E_FAIL;
    return GiveNext(object);
  });
}

// ---- All of them ----

HRESULT VekGenerativeViewLinks::RemoveAllLinks() {
  return Ask(4, [](VekIDftGenViewLinks& links) { return links.RemoveAllLinks(); });
}

// The object that views of older drawings keep beside their links.
static VekILinkableObject_var FindLinkedObject(const VekISpecObject_var& links) {
  const VekISpecObject_var generated = links ? links->GetFather() : VekISpecObject_var();
  const VekIView_var view = generated ? generated->GetFather() : VekISpecObject_var();
  return view ? view->GetLinkedObject() : VekILinkableObject_var();
}

HRESULT VekGenerativeViewLinks::CopyLinksTo(VekIAGenerativeViewLinks* other) {
  return Ask(5, [&](VekIDftGenViewLinks& links) {
    const VekIDftGenViewLinks_var target = other;
    if (!target) return E_INVALIDARG;
    const HRESULT rc = links.CopyLinksTo(target);
    if (FAILED(rc)) {
      if (const VekILinkableObject_var object = FindLinkedObject(this)) {
        target->RemoveAllLinks();
        target->AddPositiveLink(object);
      }
    }
    return rc;
  });
}
