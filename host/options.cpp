#include "host/options.h"

#include <algorithm>

#include "host/refusal.h"

static const Option* Find(const std::vector<Option>& options, const std::string& name) {
  for (const Option& option : options)
    if (option.name == name) return &option;
  return nullptr;
}

static void Read(const Option& option, const std::string& value, Request& request) {
  try {
    if (value.empty() && !option.value.empty()) throw Refusal("\"\" is empty.");
    option.read(value, request);
  } catch (const Refusal& reason) {
    throw Refusal("Write " + option.name + " " + option.value + ". " + reason.what());
  }
}

Request ReadArguments(const std::vector<std::string>& arguments, const std::vector<Option>& options) {
  Request request;
  std::vector<std::pair<const Option*, std::string>> given;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string& argument = arguments[i];
    const std::size_t equals = argument.starts_with("--") ? argument.find('=') : std::string::npos;
    const std::string name = argument.substr(0, equals);
    if (argument == "-h" || argument == "--help") {
      request.help = true;
      return request;
    }
    if (const Option* option = Find(options, name)) {
      const bool takesValue = !option->value.empty(), hasValue = equals != std::string::npos;
      if (hasValue && !takesValue) throw Refusal("Write " + name + " alone: it takes no value.");
      if (takesValue && !hasValue && (i + 1 == arguments.size() || Find(options, arguments[i + 1])))
        throw Refusal("Write " + name + " " + option->value + ".");
      if (hasValue)
        given.emplace_back(option, argument.substr(equals + 1));
      else
        given.emplace_back(option, takesValue ? arguments[++i] : "");
    } else if (argument.size() > 1 && argument[0] == '-') {
      throw Refusal("There is no option " + name + ".");
    } else if (argument.empty()) {
      throw Refusal("The name of the model is empty. Leave it out to draw the example.");
    } else if (!request.model.empty()) {
      throw Refusal("Only one model can be drawn at a time: " + request.model + " or " + argument + ".");
    } else {
      request.model = argument;
    }
  }
  // Their work is done in the order of the table, whichever the user wrote first.
  std::stable_sort(given.begin(), given.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  for (const auto& [option, value] : given) Read(*option, value, request);
  return request;
}

std::string DescribeUsage(const std::vector<Option>& options) {
  // Letters beyond ASCII take several bytes.
  auto countLetters = [](const std::string& text) {
    return std::count_if(text.begin(), text.end(), [](char byte) { return (byte & 0xC0) != 0x80; });
  };
  auto describe = [](const Option& option) {
    return option.name + (option.value.empty() ? "" : " " + option.value);
  };
  std::ptrdiff_t width = 0;
  for (const Option& option : options) width = std::max(width, countLetters(describe(option)));
  std::string usage =
      "Usage: ./draw [MODEL] [OPTION]...\n"
      "Draws a 3D model: a STEP file, or a saved part or product. Without one, an example.\n"
      "A drawing that was kept is printed again.\n";
  for (const Option& option : options) {
    const std::string call = describe(option);
    usage += "  " + call + std::string(width - countLetters(call) + 3, ' ') + option.help + "\n";
  }
  return usage;
}
