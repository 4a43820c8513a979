#include "platform/python/python.h"

#include <pybind11/embed.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <set>
#include <sstream>

#include "platform/python/operations.h"
#include "platform/runtime/documents.h"

// The module by which Python knows our objects, and the exceptions of their operations.
static constexpr char kModule[] = "plendor", kError[] = "DrawingError";

void RaiseSentence(const std::string& sentence) {
  PyErr_SetString(py::module_::import(kModule).attr(kError).ptr(), sentence.c_str());
  throw py::error_already_set();
}

// ---- Objects ----

static std::string DescribeObject(const PythonObject& self) {
  const VekIAlias_var named = self.object;
  return "<" + (named ? named->GetAlias().ToStdString() : std::string(self.object->IsA())) + ">";
}

static std::string CountValues(std::size_t count) {
  return std::to_string(count) + (count == 1 ? " value" : " values");
}

// In the order of the operation, whether a script gives them by place or by name.
static std::vector<py::handle> PlaceValues(const ScriptOperation& operation, const py::tuple& byPlace,
                                           const py::kwargs& byName) {
  std::vector<py::handle> values(byPlace.begin(), byPlace.end());
  std::string missing;
  for (std::size_t i = values.size(); i < operation.taken.size(); ++i) {
    const char* const name = operation.taken[i].name.c_str();
    if (byName.contains(name))
      values.push_back(byName[name].ptr());
    else
      missing += (missing.empty() ? "" : ", ") + operation.taken[i].name;
  }
  if (!missing.empty()) RaiseSentence(std::string(operation.name) + " was not given " + missing + ".");
  if (byPlace.size() + byName.size() != operation.taken.size())
    RaiseSentence(std::string(operation.name) + " takes " + CountValues(operation.taken.size()) +
                  ", and was given " + std::to_string(byPlace.size() + byName.size()) + ".");
  return values;
}

static py::object CallOperation(const ScriptOperation& operation, const py::args& given,
                                const py::kwargs& byName) {
  if (!given.size() || !py::isinstance<PythonObject>(given[0]))
    RaiseSentence(std::string(operation.interfaceName) + "." + operation.name +
                  " needs an object as its first value.");
  const PythonObject& self = given[0].cast<PythonObject&>();
  if (self.object->IsNull()) RaiseSentence("What " + std::string(operation.name) + " is to work on is gone.");
  if (!self.object->Supports(*operation.interfaceId))
    RaiseSentence(DescribeObject(self) + " has no operation " + operation.interfaceName + "." +
                  operation.name + ".");
  return operation.call(*self.object, PlaceValues(operation, given[py::slice(1, given.size(), 1)], byName));
}

// Python finds the operations of an object here: `plendor.VekIADrawingScale.SetScale`.
static void AddOperations(const py::module_& module) {
  const py::object newNamespace = py::module_::import("types").attr("SimpleNamespace");
  py::options options;
  options.disable_function_signatures();  // the manual has better ones
  for (const ScriptOperation& operation : ListScriptOperations()) {
    if (!py::hasattr(module, operation.interfaceName)) module.attr(operation.interfaceName) = newNamespace();
    module.attr(operation.interfaceName).attr(operation.name) = py::cpp_function(
        [&operation](const py::args& given, const py::kwargs& byName) {
          return CallOperation(operation, given, byName);
        },
        py::name(operation.name), py::doc(WriteManual(operation).c_str()));
  }
}

// Those that a plain name means.
static std::vector<const ScriptOperation*> ListOperationsOf(const PythonObject& self) {
  std::vector<const ScriptOperation*> operations;
  std::set<std::string> names;
  for (const ScriptOperation& operation : ListScriptOperations())
    if (self.object->Supports(*operation.interfaceId) && names.insert(operation.name).second)
      operations.push_back(&operation);
  return operations;
}

static py::list ListNamesOf(const PythonObject& self) {
  py::list names;
  for (const ScriptOperation* operation : ListOperationsOf(self)) names.append(operation->name);
  return names;
}

// For a name that is nearly right, the one that may be meant.
static std::string Propose(const PythonObject& self, const std::string& name) {
  if (name.starts_with("_")) return "";  // Python asks for many of those itself
  const py::list found = py::module_::import("difflib").attr("get_close_matches")(name, ListNamesOf(self), 1);
  return found.empty() ? "" : ", but " + found[0].cast<std::string>();
}

static py::object FindOperation(const py::object& self, const std::string& name) {
  const PythonObject& object = self.cast<PythonObject&>();
  for (const ScriptOperation* operation : ListOperationsOf(object))
    if (operation->name == name) {
      const py::object function =
          py::module_::import(kModule).attr(operation->interfaceName).attr(operation->name);
      return py::reinterpret_steal<py::object>(PyMethod_New(function.ptr(), self.ptr()));
    }
  throw py::attribute_error(DescribeObject(object) + " has no operation " + name + Propose(object, name));
}

PYBIND11_EMBEDDED_MODULE(plendor, module) {
  module.doc() = "Ask for help on the objects that a script finds: sheet, model, material and properties.";
  py::class_<PythonObject>(module, "Object")
      .def("__getattr__", &FindOperation)
      .def("__dir__", &ListNamesOf)
      .def_property_readonly("__doc__",
                             [](const PythonObject& self) { return WriteManual(ListOperationsOf(self)); })
      .def("__repr__", &DescribeObject)
      .def("__hash__", [](const PythonObject& self) { return std::hash<void*>()(self.object->GetImpl(0)); })
      .def("__eq__", [](const PythonObject& self, const py::object& other) {
        return py::isinstance<PythonObject>(other) && self.object == other.cast<PythonObject&>().object;
      });
  const std::string error = std::string(kModule) + "." + kError;
  module.attr(kError) =
      py::reinterpret_steal<py::object>(PyErr_NewException(error.c_str(), PyExc_ValueError, nullptr));
  AddOperations(module);
}

// ---- A run ----

static std::string WriteSentence(const std::string& place, std::string text) {
  std::replace(text.begin(), text.end(), '\n', ' ');
  if (text.empty() || text.back() != '.') text += '.';
  return place + ": " + text;
}

// The file that is run, and where its author's modules lie: beside the script itself, also when a link led to
// it. A script may change the current folder.
struct Script {
  explicit Script(const std::string& path)
      : path(path),
        folder(FindFolder(path)),
        namedFolder(std::filesystem::is_symlink(path) ? folder
                                                      : std::filesystem::path(path).parent_path().string()) {}
  // As the author would name it. Empty for a file that others wrote.
  std::string NameOwnFile(const std::string& file) const {
    if (file == path) return path;
    const std::string inside = std::filesystem::path(file).lexically_relative(folder);
    const bool isInstalled = inside.find("-packages/") != std::string::npos;
    if (inside.empty() || inside.starts_with("..") || isInstalled) return "";
    return std::filesystem::path(namedFolder) / inside;
  }

  const std::string path, folder, namedFolder;

 private:
  static std::string FindFolder(const std::string& path) {
    std::error_code error;
    const std::filesystem::path file = std::filesystem::canonical(path, error);
    return (error ? std::filesystem::absolute(path) : file).parent_path();  // a pipe has no place
  }
};

// Where the script was when it happened, or the innermost of the modules that its author wrote.
static std::string FindPlace(const Script& script, const py::object& trace) {
  std::string place = script.path;
  for (py::object at = trace; at && !at.is_none(); at = at.attr("tb_next")) {
    const std::string file =
        script.NameOwnFile(ReadText(at.attr("tb_frame").attr("f_code").attr("co_filename")));
    if (!file.empty()) place = file + ", line " + ReadText(at.attr("tb_lineno"));
  }
  return place;
}

// Authors make exceptions of their own, of which anything may fail: then there is nothing.
static py::object Ask(const py::object& value, const char* name) {
  const auto answer = py::reinterpret_steal<py::object>(PyObject_GetAttrString(value.ptr(), name));
  PyErr_Clear();
  return answer;
}

static std::string Explain(const Script& script, const py::error_already_set& error) {
  const py::object value = error.value();
  if (const py::object line = error.matches(PyExc_SyntaxError) ? Ask(value, "lineno") : py::object();
      line && !line.is_none()) {
    const std::string file = script.NameOwnFile(ReadText(Ask(value, "filename")));
    if (!file.empty()) return WriteSentence(file + ", line " + ReadText(line), ReadText(Ask(value, "msg")));
  }
  const std::string place = FindPlace(script, error.trace()), text = ReadText(value),
                    type = reinterpret_cast<PyTypeObject*>(error.type().ptr())->tp_name;
  if (error.matches(py::module_::import(kModule).attr(kError))) return WriteSentence(place, text);
  return WriteSentence(place, text.empty() ? type : type + ": " + text);
}

// Scripts may end themselves: without a word, or with 0, all is well.
static bool IsGoodEnd(const py::error_already_set& error) {
  if (!error.matches(PyExc_SystemExit)) return false;
  const py::object code = Ask(error.value(), "code");
  Argument<int> number;
  return code && (code.is_none() || (number.Read(code) && number.value == 0));
}

static std::string Run(const Script& script, const std::string& source,
                       const std::vector<VekNamedObject>& objects) {
  try {
    const py::module_ module = py::module_::import(kModule), builtins = py::module_::import("builtins");
    py::module_::import("sys").attr("path").attr("insert")(0, script.folder);
    py::dict names = py::module_::import("__main__").attr("__dict__");
    names["__file__"] = script.path;
    for (const ScriptOperation& operation : ListScriptOperations())
      names[operation.interfaceName] = module.attr(operation.interfaceName);
    for (const VekNamedObject& one : objects) names[one.name.c_str()] = ToPython(one.object);
    builtins.attr("exec")(builtins.attr("compile")(py::bytes(source), script.path, "exec"), names);
    return "";
  } catch (const py::error_already_set& error) {
    return IsGoodEnd(error) ? "" : Explain(script, error);
  }
}

// Texts are UTF-8, as ours are, whatever the language of the machine: a script may print a Ø.
static void ChooseEncoding() {
  PyPreConfig config;
  PyPreConfig_InitPythonConfig(&config);
  config.coerce_c_locale = 0;  // other programs may read the environment
  config.utf8_mode = 1;
  Py_PreInitialize(&config);
}

// Without empty folders, as `PYTHONPATH=$PYTHONPATH:more` leaves them: they would mean the current one.
static std::string ReadModuleFolders() {
  const char* const given = std::getenv("PYTHONPATH");
  std::istringstream all(given ? given : "");
  std::string folders;
  for (std::string one; std::getline(all, one, ':');)
    if (!one.empty()) folders += (folders.empty() ? "" : ":") + one;
  return folders;
}

// Ctrl+C goes on ending the whole program. Modules come from the script's folder, and not from the one that
// the user happens to be in: what lies there may be a stranger's.
static PyConfig Configure() {
  PyConfig config;
  PyConfig_InitIsolatedConfig(&config);
  config.isolated = 0;
  config.use_environment = 1;
  PyConfig_SetBytesString(&config, &config.pythonpath_env, ReadModuleFolders().c_str());
  return config;
}

VekUnicodeString VekRunPython(const VekUnicodeString& path, const std::vector<VekNamedObject>& objects) {
  std::ifstream file(path.ToStdString(), std::ios::binary);
  if (!file || std::filesystem::is_directory(path.ToStdString()))
    return path + " can't be read. Choose a file that holds a script.";
  const std::string source{std::istreambuf_iterator<char>(file), {}};
  if (source.empty()) return path + " is empty. Choose a file that holds a script.";
  ChooseEncoding();
  std::error_code error;
  const std::filesystem::path folder = std::filesystem::current_path(error);
  std::optional<py::scoped_interpreter> python;
  try {
    PyConfig config = Configure();
    python.emplace(&config, 0, nullptr, false);
  } catch (const std::runtime_error& problem) {
    return VekUnicodeString("Python can't start: ") + problem.what() +
           ". Unset PYTHONHOME and PYTHONPATH, or let them lead to Python " PY_VERSION ".";
  }
  const std::string problem = Run(Script(path.ToStdString()), source, objects);
  std::filesystem::current_path(folder, error);
  return problem;
}
