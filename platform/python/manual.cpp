// What `help` shows in scripts.
#include <algorithm>
#include <map>
#include <sstream>

#include "platform/python/operations.h"

namespace {

constexpr std::size_t kIndent = 4;

// In lines of a width that terminals have.
std::string Wrap(const std::string& text, std::size_t indent, std::size_t indentOfLater) {
  constexpr std::size_t kWidth = 96;
  std::string wrapped, line(indent, ' ');
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    if (line.size() + 1 + word.size() > kWidth) {
      wrapped += line + "\n";
      line = std::string(indentOfLater, ' ') + word;
    } else {
      line += (line.size() > indent ? " " : "") + word;
    }
  }
  return wrapped + line + "\n";
}

std::string ListNames(const std::vector<ScriptValue>& values) {
  std::string names;
  for (const ScriptValue& value : values) names += (names.empty() ? "" : ", ") + value.name;
  return names;
}

// Values that mean the same together, as X and Y do.
std::string ExplainValues(const std::vector<ScriptValue>& values) {
  std::string text;
  for (auto first = values.begin(), next = first; first != values.end(); first = next) {
    next = std::find_if(first, values.end(), [&](const ScriptValue& value) {
      return value.meaning != first->meaning || value.kind != first->kind;
    });
    const std::string names = ListNames({first, next}),
                      kind = first->kind + (next - first > 1 ? " each" : "");
    text +=
        Wrap(names + " (" + kind + ")" + (first->meaning.empty() ? "" : ": ") + first->meaning, 0, kIndent);
  }
  return text;
}

std::string GetFirstSentence(const std::string& text) {
  const std::size_t end = text.find(". ");
  return end == std::string::npos ? text : text.substr(0, end + 1);
}

// What sets a single value says nothing else than what that means.
std::string Summarise(const ScriptOperation& operation) {
  if (!operation.text.empty()) return GetFirstSentence(operation.text);
  return operation.taken.size() == 1 ? operation.taken[0].meaning : "";
}

const char* DescribeInterface(const std::string& name) {
#define INTERFACE(name, text) {#name, text},
#define OPERATION(...)
  static const std::map<std::string, const char*> texts = {
#include "platform/python/operation_list.inc"
  };
#undef INTERFACE
#undef OPERATION
  return texts.at(name);
}

}  // namespace

std::string WriteManual(const ScriptOperation& operation) {
  const std::string names = ListNames(operation.taken);
  // Python takes the first line for the signature, by which `help` and editors name the values.
  std::string manual =
      operation.name + std::string("(self") + (names.empty() ? "" : ", ") + names + ")\n--\n\n";
  if (!operation.text.empty()) manual += Wrap(operation.text, 0, 0) + "\n";
  manual += ExplainValues(operation.taken);
  if (operation.givenBack.empty()) return manual;
  const std::string& meaning = operation.givenBack[0].meaning;
  return manual +
         Wrap("Gives back " + ListNames(operation.givenBack) + (meaning.empty() ? "" : ": ") + meaning, 0,
              kIndent);
}

std::string WriteManual(const std::vector<const ScriptOperation*>& operations) {
  std::string manual = "It has these operations. Ask for help on one to learn what its values mean.\n";
  const char* interfaceName = "";
  for (const ScriptOperation* operation : operations) {
    if (interfaceName != operation->interfaceName)
      manual += "\n" + Wrap(DescribeInterface(operation->interfaceName), 0, 0);
    interfaceName = operation->interfaceName;
    manual +=
        Wrap(std::string(operation->name) + "(" + ListNames(operation->taken) + ")", kIndent, 3 * kIndent);
    const std::string text = Summarise(*operation);
    if (!text.empty()) manual += Wrap(text, 2 * kIndent, 2 * kIndent);
  }
  return manual;
}
