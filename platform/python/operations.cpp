#include "platform/python/operations.h"

#include "platform/features/services.h"
#include "platform/runtime/errors.h"

namespace {

// One undo takes the whole operation back, and so does a failure.
class Transaction {
 public:
  explicit Transaction(const char* name) : isOurs_(SUCCEEDED(VekUndoManager::Begin(name))) {}
  Transaction(const Transaction&) = delete;
  ~Transaction() {
    if (isOurs_) VekUndoManager::Abort();
  }
  void Keep() {
    if (std::exchange(isOurs_, false)) VekUndoManager::Commit();
  }

 private:
  bool isOurs_;
};

// As the script wrote it: (10, 20, <Front view>). Long lists are cut.
std::string DescribeValues(const py::tuple& given) {
  constexpr std::size_t kLongest = 60;
  std::string text;
  for (const py::handle one : given) {
    const py::str whole = py::repr(one);
    text += (text.empty() ? "" : ", ") + ReadText(whole[py::slice(0, kLongest, 1)]);
    if (py::len(whole) > kLongest) text += "…";
  }
  return "(" + text + ")";
}

template <class... Types>
std::string DescribeKinds() {
  std::string text;
  [[maybe_unused]] auto add = [&]<class Type>(const Argument<Type>*) {
    if constexpr (Argument<Type>::kIsGiven)
      text += (text.empty() ? "" : ", ") + std::string(Argument<Type>::kind);
  };
  (add(static_cast<const Argument<Types>*>(nullptr)), ...);
  return "(" + text + ")";
}

// Nothing, the one value, or all of them in a row.
template <class... Types>
py::object GiveBack(const std::tuple<Argument<Types>...>& arguments) {
  py::list values;
  auto add = [&](const auto& argument) {
    if constexpr (!std::decay_t<decltype(argument)>::kIsGiven) values.append(argument.Give());
  };
  std::apply([&](const auto&... argument) { (add(argument), ...); }, arguments);
  if (values.empty()) return py::none();
  return values.size() == 1 ? py::object(values[0]) : py::tuple(values);
}

std::string ExplainFailure(HRESULT answer, bool hasValues) {
  if (answer == E_INVALIDARG) return "one of these values makes no sense here.";
  if (answer == E_NOTIMPL) return "there is no such thing for this object.";
  return hasValues ? "it can't be done with them." : "it can't be done as things are.";
}

// What an operation takes and gives back follows from its signature.
template <class Interface, class... Types>
ScriptOperation DescribeOperation(const char* name, HRESULT (Interface::*function)(Types...)) {
  const auto call = [=](VekBaseUnknown& object, const py::tuple& given) {
    std::tuple<Argument<Types>...> arguments;
    std::size_t next = 0;
    auto read = [&](auto& argument) {
      if constexpr (!std::decay_t<decltype(argument)>::kIsGiven)
        return true;
      else
        return next < given.size() && argument.Read(given[next++]);
    };
    const bool fits = std::apply([&](auto&... argument) { return (read(argument) && ...); }, arguments);
    if (!fits || next != given.size())
      RaiseSentence(std::string(name) + " takes " + DescribeKinds<Types...>() + ", and was given " +
                    DescribeValues(given) + ".");

    const VekHandle<Interface> asked = &object;
    std::string reason;
    try {
      Transaction transaction(name);
      const HRESULT answer = std::apply(
          [&](auto&... argument) { return (asked.Get()->*function)(argument.Pass()...); }, arguments);
      if (SUCCEEDED(answer)) {
        transaction.Keep();
        return GiveBack(arguments);
      }
      reason = ExplainFailure(answer, !given.empty());
    } catch (const VekErrorPtr<VekError>& error) {
      reason = error->GetNLSMessage().ToStdString();
    }
    RaiseSentence(std::string(name) + " refuses " + DescribeValues(given) + ": " + reason);
  };
  return {Interface::ClassName(), &Interface::ClassId(), name, call};
}

}  // namespace

#define OPERATION(Interface, name) DescribeOperation(#name, &Interface::name),
#define PROPERTY(Type, name)                          \
  OPERATION(VekIADrawingGenViewProperties, Get##name) \
  OPERATION(VekIADrawingGenViewProperties, Set##name)

const std::vector<ScriptOperation>& ListScriptOperations() {
  // clang-format off
  static const std::vector<ScriptOperation> operations = {
      OPERATION(VekIADrawingDefineGenView, MakeFrontView)
      OPERATION(VekIADrawingDefineGenView, MakeIsometricView)
      OPERATION(VekIADrawingDefineGenView, MakeProjectionView)
      OPERATION(VekIADrawingDefineGenView, MakeSectionFromPoints)
      OPERATION(VekIADrawingDefineGenView, MakeCircularDetailView)
      OPERATION(VekIADrawingDefineGenView, MakePolygonalDetailView)
      OPERATION(VekIADrawingDefineGenView, MakeAuxiliaryView)
      OPERATION(VekIADrawingDefineGenView, MakeViewFromPlane)
      OPERATION(VekIADrawingDefineGenView, MakeSectionFromSketch)

      OPERATION(VekIADrawingScale, GetScale)
      OPERATION(VekIADrawingScale, SetScale)
      OPERATION(VekIADrawingView, get_ReferenceView)
      OPERATION(VekIADrawingView, GetAngle)
      OPERATION(VekIADrawingView, SetAngle)
      OPERATION(VekIALinkedView, GetViewLinks)

      OPERATION(VekIADrawingGenView, MakeBreak)
      OPERATION(VekIADrawingGenView, SetCircularDetailProfile)
      OPERATION(VekIADrawingGenView, SetPolygonalDetailProfile)
      OPERATION(VekIADrawingGenView, SetProfileInPlane)
      OPERATION(VekIADrawingGenView, SetBox3D)
      OPERATION(VekIADrawingGenView, CopyBreakoutsTo)
      OPERATION(VekIADrawingGenView, CopyBox3DTo)
      OPERATION(VekIADrawingGenView, SetProjectionPlane)
      OPERATION(VekIADrawingGenView, RemoveBreakView)
      OPERATION(VekIADrawingGenView, RemoveDetail)
      OPERATION(VekIADrawingGenView, RemoveBreakout)
      OPERATION(VekIADrawingGenView, GetGenerationProperties)
      OPERATION(VekIADrawingGenView, ApplyGenerationProperties)
      OPERATION(VekIADrawingGenView, RunUpdate)
      OPERATION(VekIADrawingGenView, UpdateView)
      OPERATION(VekIADrawingGenView, GetRootProduct)
      OPERATION(VekIADrawingGenView, GetReferenceView)
      OPERATION(VekIADrawingGenView, SetAxisSystemReference)
      OPERATION(VekIADrawingGenView, GetAxisSystemReference)
      OPERATION(VekIADrawingGenView, GetLinkCount)
      OPERATION(VekIADrawingGenView, GetLinkObjectCount)
      OPERATION(VekIADrawingGenView, GetLinkObjects)
      OPERATION(VekIADrawingGenView, RemoveLinkAt)
      OPERATION(VekIADrawingGenView, ReplaceLinks)
      OPERATION(VekIADrawingGenView, SetLink)
      OPERATION(VekIADrawingGenView, GetStyleName)
      OPERATION(VekIADrawingGenView, SetStyleName)
      OPERATION(VekIADrawingGenView, RemoveStyle)
      OPERATION(VekIADrawingGenView, GetBrokenLineCount)
      OPERATION(VekIADrawingGenView, GetBreakoutCount)
      OPERATION(VekIADrawingGenView, IsClipping)
      OPERATION(VekIADrawingGenView, HasBox3D)

      OPERATION(VekIAGenerativeViewBehavior, UpdateView)
      OPERATION(VekIAGenerativeViewBehavior, ForceUpdate)
      OPERATION(VekIAGenerativeViewBehavior, GetDocument)
      OPERATION(VekIAGenerativeViewBehavior, SetDocument)
      OPERATION(VekIAGenerativeViewBehavior, GetHiddenLinesMode)
      OPERATION(VekIAGenerativeViewBehavior, SetHiddenLinesMode)
      OPERATION(VekIAGenerativeViewBehavior, GetFilletRepresentation)
      OPERATION(VekIAGenerativeViewBehavior, SetFilletRepresentation)
      OPERATION(VekIAGenerativeViewBehavior, GetParentView)
      OPERATION(VekIAGenerativeViewBehavior, SetGenerativeParameters)
      OPERATION(VekIAGenerativeViewBehavior, GetRasterMode)
      OPERATION(VekIAGenerativeViewBehavior, SetRasterMode)
      OPERATION(VekIAGenerativeViewBehavior, DefineProjectionPlane)
      OPERATION(VekIAGenerativeViewBehavior, GetProjectionPlaneDirections)
      OPERATION(VekIAGenerativeViewBehavior, GetProjectionPlaneNormal)
      OPERATION(VekIAGenerativeViewBehavior, DefineType1View)
      OPERATION(VekIAGenerativeViewBehavior, DefineType8View)
      OPERATION(VekIAGenerativeViewBehavior, DefineStandardView)
      OPERATION(VekIAGenerativeViewBehavior, DefineSectionFromParent)
      OPERATION(VekIAGenerativeViewBehavior, DefineCircleDetail)
      OPERATION(VekIAGenerativeViewBehavior, DefinePolygonDetail)
      OPERATION(VekIAGenerativeViewBehavior, DefineProjectionView)
      OPERATION(VekIAGenerativeViewBehavior, DefineUnfoldedFromDirections)
      OPERATION(VekIAGenerativeViewBehavior, AddBreak)
      OPERATION(VekIAGenerativeViewBehavior, CopyBreakoutsTo)
      OPERATION(VekIAGenerativeViewBehavior, DefineBreakoutFromProfile)
      OPERATION(VekIAGenerativeViewBehavior, ClipByCircle)
      OPERATION(VekIAGenerativeViewBehavior, ClipByPolygonAlternate)
      OPERATION(VekIAGenerativeViewBehavior, ClipByPolygon)
      OPERATION(VekIAGenerativeViewBehavior, DefineSectionOnPlane)
      OPERATION(VekIAGenerativeViewBehavior, SetStyle)
      OPERATION(VekIAGenerativeViewBehavior, GetStyle)
      OPERATION(VekIAGenerativeViewBehavior, GetSmallestPartSize)
      OPERATION(VekIAGenerativeViewBehavior, SetSmallestPartSize)

      VEK_SCRIPTED_VIEW_PROPERTIES(PROPERTY)
      OPERATION(VekIADrawingGenViewProperties, GetBckColorPropertyForOp)
      OPERATION(VekIADrawingGenViewProperties, SetBckColorPropertyForOp)

      OPERATION(VekIAGenerativeViewLinks, AddLink)
      OPERATION(VekIAGenerativeViewLinks, GetFirstLink)
      OPERATION(VekIAGenerativeViewLinks, GetNextLink)
      OPERATION(VekIAGenerativeViewLinks, RemoveAllLinks)
      OPERATION(VekIAGenerativeViewLinks, CopyLinksTo)

      OPERATION(VekIADrawingDomain, CreateHatchingPattern)
      OPERATION(VekIADrawingDomain, CreateDottingPattern)
      OPERATION(VekIADrawingDomain, CreateColoringPattern)
      OPERATION(VekIADrawingDomain, CreateNonePattern)

      OPERATION(VekIABase, get_Name)
      OPERATION(VekIABase, put_Name)
      OPERATION(VekIABase, GetItem)
  };
  // clang-format on
  return operations;
}
