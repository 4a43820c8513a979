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

// As the script wrote it, but no more of it than one can read at a glance.
std::string DescribeValue(py::handle given) {
  constexpr std::size_t kLongest = 60;
  const py::str whole = py::repr(given);
  const std::string text = ReadText(whole[py::slice(0, kLongest, 1)]);
  return py::len(whole) > kLongest ? text + "…" : text;
}
// A sentence that follows on others; empty when nothing was given.
std::string DescribeValues(const std::vector<py::handle>& given) {
  std::string text;
  for (const py::handle one : given) text += (text.empty() ? "" : ", ") + DescribeValue(one);
  return text.empty() ? "" : " It was given (" + text + ").";
}

// The likeliest mistake: each point, or direction, as a list of its own.
bool IsListOfLists(py::handle given) {
  if (!PySequence_Check(given.ptr()) || py::isinstance<py::str>(given)) return false;
  const auto first = py::reinterpret_steal<py::object>(PySequence_GetItem(given.ptr(), 0));
  PyErr_Clear();  // it may be empty, or odd
  return first && PySequence_Check(first.ptr()) && !py::isinstance<py::str>(first);
}

// Sorts them by the types of the operation: those that scripts give, and those that they get back.
template <class... Types>
void AddValues(const std::vector<ScriptValue>& values, ScriptOperation& operation) {
  [[maybe_unused]] auto next = values.begin();
  [[maybe_unused]] auto add = [&]<class Type>(const Argument<Type>*) {
    ScriptValue value = *next++;
    if constexpr (Argument<Type>::kIsGiven) {
      value.kind = Argument<Type>::kind;
      if (value.kind == "a list") value.kind += value.name == "objects" ? " of objects" : " of numbers";
      operation.taken.push_back(value);
    } else {
      operation.givenBack.push_back(value);
    }
  };
  (add(static_cast<const Argument<Types>*>(nullptr)), ...);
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

std::string ExplainFailure(HRESULT answer, std::size_t given) {
  if (answer == E_INVALIDARG && given == 1) return "its value makes no sense here.";
  if (answer == E_INVALIDARG) return "one of its values makes no sense here.";
  if (answer == E_NOTIMPL) return "there is no such thing for this object.";
  return given ? "it can't be done with these values." : "it can't be done as things are.";
}

// What an operation takes and gives back follows from its signature, their names and meaning from its header.
template <class Interface, class... Types>
ScriptOperation DescribeOperation(const char* name, HRESULT (Interface::*function)(Types...),
                                  const char* text, const std::vector<ScriptValue>& values) {
  ScriptOperation operation{Interface::ClassName(), &Interface::ClassId(), name, text, {}, {}, {}};
  AddValues<Types...>(values, operation);
  operation.call = [=, taken = operation.taken](VekBaseUnknown& object,
                                                const std::vector<py::handle>& given) {
    std::tuple<Argument<Types>...> arguments;
    std::size_t next = 0;
    auto read = [&](auto& argument) {
      if constexpr (std::decay_t<decltype(argument)>::kIsGiven) {
        const std::size_t place = next++;
        if (!argument.Read(given[place]))
          RaiseSentence("Value " + std::to_string(place + 1) + " of " + name + ", " + taken[place].name +
                        ", must be " + taken[place].kind + ", and not " + DescribeValue(given[place]) +
                        (IsListOfLists(given[place]) ? ". Write all of them in one row." : "."));
      }
    };
    std::apply([&](auto&... argument) { (read(argument), ...); }, arguments);

    const VekHandle<Interface> asked = &object;
    std::string reason;
    try {
      Transaction transaction(name);
      VekTakeRefusal();
      const HRESULT answer = std::apply(
          [&](auto&... argument) { return (asked.Get()->*function)(argument.Pass()...); }, arguments);
      if (SUCCEEDED(answer)) {
        transaction.Keep();
        return GiveBack(arguments);
      }
      reason = VekTakeRefusal().ToStdString();
      reason = reason.empty() ? ExplainFailure(answer, given.size()) : reason + ".";
    } catch (const VekErrorPtr<VekError>& error) {
      reason = error->GetNLSMessage().ToStdString();
    }
    RaiseSentence(std::string(name) + " refuses: " + reason + DescribeValues(given));
  };
  return operation;
}

}  // namespace

// The rows that list_operations.py makes of the headers, and those of the properties.
#define INTERFACE(Interface, text)
#define OPERATION(Interface, name, text, ...) DescribeOperation(#name, &Interface::name, text, {__VA_ARGS__}),
#define PROPERTY(Type, name, meaning)                                             \
  OPERATION(VekIADrawingGenViewProperties, Get##name, "", {"value", meaning, ""}) \
  OPERATION(VekIADrawingGenViewProperties, Set##name, "", {"value", meaning, ""})

const std::vector<ScriptOperation>& ListScriptOperations() {
  static const std::vector<ScriptOperation> operations = {VEK_SCRIPTED_VIEW_PROPERTIES(PROPERTY)
#include "platform/python/operation_list.inc"
  };
  return operations;
}
#undef INTERFACE
#undef OPERATION
#undef PROPERTY
