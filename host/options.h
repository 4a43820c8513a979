// What ./draw is asked to do. Each option is a row of a table, from which parsing, usage text and errors
// follow.
#pragma once

#include <functional>
#include <string>
#include <tuple>
#include <vector>

#include "host/drawing.h"
#include "host/values.h"

struct Request {
  std::string model, drawing = "drawing.svg";
  std::string cleaning;  // the rule whose faults are to be mended; empty for none
  bool help = false;
  std::string script;  // draws all by itself
  DrawingWork work;
};

struct Option {
  std::string name;
  std::string value;  // what it looks like in the usage text; empty for a switch
  std::string help;
  std::function<void(const std::string& value, Request& request)> read;
};

// Reads an option whose work one function does: `void AddDetail(Drawing&, const Spot&)` makes or changes
// views, `void ShowHiddenLines(DrawnView&)` changes each new view, `void KeepWhole(VekIPrdObject&, const
// std::string&)` the model. The value is read as the function takes it.
template <class Subject, class... Value>
auto Calls(void (*function)(Subject&, const Value&...)) {
  return [function](const std::string& text, Request& request) {
    std::tuple<Value...> values;
    std::apply([&](Value&... value) { (ReadValue(text, value), ...); }, values);
    request.work.Add([=](Subject& subject) {
      std::apply([&](const Value&... value) { function(subject, value...); }, values);
    });
  };
}

// In the order in which their work is done: first what takes the place of a main view, then what changes it.
const std::vector<Option>& ListOptions();

// Refuses arguments that make no sense.
Request ReadArguments(const std::vector<std::string>& arguments, const std::vector<Option>& options);
std::string DescribeUsage(const std::vector<Option>& options);
