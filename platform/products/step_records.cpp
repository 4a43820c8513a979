#include "platform/products/step_records.h"

#include <StepData_FileRecognizer.hxx>
#include <StepData_StepReaderData.hxx>
#include <StepData_StepReaderTool.hxx>
#include <cstring>
#include <deque>
#include <fstream>
#include <string_view>

namespace vek::step {

namespace {

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}
bool IsLetter(char c) {
  return c >= 'A' && c <= 'Z';
}
bool IsOfName(char c) {
  return IsLetter(c) || c == '_' || IsDigit(c);
}

struct Value {
  char* start;
  char* end;
  Interface_ParamType type;
};

// Goes through the text, and tells a visitor what it meets. It fails at all that sound files don't have.
template <class Visitor>
class Walk {
 public:
  Walk(char* start, Visitor& visitor) : at_(start), visitor_(visitor) {}

  char* GetPlace() const { return at_; }
  bool IsAtEnd() {
    SkipBlanks();
    return !*at_;
  }

  bool Pass(std::string_view word) {
    SkipBlanks();
    if (std::strncmp(at_, word.data(), word.size()) != 0) return false;
    at_ += word.size();
    return true;
  }

  // NAME(…); in the header
  bool PassHeaderRecord() { return PassPart({}) && Pass(";"); }
  // #1 = NAME(…); or #1 = (NAME(…) NAME(…));
  bool PassRecord() {
    SkipBlanks();
    Value id{at_, at_, Interface_ParamIdent};
    if (*at_ != '#' || !PassValue(id) || !Pass("=")) return false;
    if (!Pass("(")) return PassPart(id) && Pass(";");
    for (; !Pass(")"); id = {})
      if (!PassPart(id)) return false;
    return !id.start && Pass(";");
  }

 private:
  void SkipBlanks() {
    for (;; ++at_) {
      while (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t') ++at_;
      if (at_[0] != '/' || at_[1] != '*') return;
      for (at_ += 2; *at_ && !(at_[0] == '*' && at_[1] == '/');) ++at_;
      if (!*at_) return;
      ++at_;
    }
  }

  bool PassPart(const Value& id) {
    SkipBlanks();
    const Value name = PassName();
    if (name.start == name.end || !Pass("(")) return false;
    visitor_.OpenPart(id, name);
    return PassList(0);
  }

  Value PassName() {
    char* const start = at_;
    while (IsOfName(*at_)) ++at_;
    return {start, at_, Interface_ParamSub};
  }

  bool PassList(int depth) {
    constexpr int kDeepest = 50;
    if (depth > kDeepest) return false;
    if (!Pass(")")) {
      do {
        if (!PassItem(depth)) return false;
      } while (Pass(","));
      if (!Pass(")")) return false;
    }
    visitor_.Close();
    return true;
  }

  // A value, a list, or a value that tells its type: NAME(…)
  bool PassItem(int depth) {
    SkipBlanks();
    Value value{at_, at_, Interface_ParamMisc};
    if (*at_ == '(' || IsLetter(*at_)) {
      const Value name = PassName();
      if (!Pass("(")) return false;
      visitor_.OpenList(name);
      return PassList(depth + 1);
    }
    if (!PassValue(value)) return false;
    visitor_.Add(value);
    return true;
  }

  bool PassValue(Value& value) {
    switch (*at_) {
      case '#':
        value.type = Interface_ParamIdent;
        ++at_;
        if (!PassDigits()) return false;
        break;
      case '\'':
        value.type = Interface_ParamText;
        if (!PassText()) return false;
        break;
      case '.':
        value.type = Interface_ParamEnum;
        ++at_;
        if (!IsLetter(*at_)) return false;
        PassName();
        if (*at_++ != '.') return false;
        break;
      case '$':
        value.type = Interface_ParamVoid;
        ++at_;
        break;
      case '*':
        value.type = Interface_ParamMisc;
        ++at_;
        break;
      default:
        if (!PassNumber(value.type)) return false;
    }
    value.end = at_;
    return true;
  }

  bool PassDigits() {
    char* const start = at_;
    while (IsDigit(*at_)) ++at_;
    return at_ != start;
  }

  bool PassNumber(Interface_ParamType& type) {
    if (*at_ == '-' || *at_ == '+') ++at_;
    if (!PassDigits()) return false;
    type = Interface_ParamInteger;
    if (*at_ != '.') return true;
    type = Interface_ParamReal;
    ++at_;
    PassDigits();
    if (*at_ != 'E') return true;
    ++at_;
    if (*at_ == '-' || *at_ == '+') ++at_;
    return PassDigits();
  }

  // An apostrophe in it stands there twice.
  bool PassText() {
    do {
      for (++at_; *at_ != '\''; ++at_)
        if (static_cast<unsigned char>(*at_) < ' ') return false;
      ++at_;
    } while (*at_ == '\'');
    return true;
  }

  char* at_;
  Visitor& visitor_;
};

struct Counter {
  void OpenPart(const Value&, const Value&) { ++lists; }
  void OpenList(const Value&) {
    ++lists;
    ++values;
  }
  void Close() {}
  void Add(const Value&) { ++values; }
  int lists = 0, values = 0;
};

// Hands records to the kernel: lists are records, too, and come before what holds them. The kernel borrows
// all texts, and wants a zero behind each.
class Feeder {
 public:
  explicit Feeder(StepData_StepReaderData& records) : records_(records) {}

  void StartRecord() { lists_ = 0; }
  void OpenPart(const Value& id, const Value& name) {
    static char none[] = "#0";
    open_.push_back({id.start ? id : Value{none, nullptr, Interface_ParamIdent}, name, values_.size()});
  }
  void OpenList(const Value& name) {
    if (++lists_ > numbers_.size()) numbers_.push_back("$" + std::to_string(lists_));
    const Value id{numbers_[lists_ - 1].data(), nullptr, Interface_ParamSub};
    open_.push_back({id, name, values_.size()});
  }
  void Add(const Value& value) { values_.push_back(value); }
  void Close() {
    const List list = open_.back();
    open_.pop_back();
    const bool hasName = list.name.start != list.name.end;
    records_.SetRecord(++count_, GetText(list.id), hasName ? GetText(list.name) : "/* (SUB) */",
                       values_.size() > list.first);
    for (std::size_t i = list.first; i < values_.size(); ++i)
      records_.AddStepParam(count_, GetText(values_[i]), values_[i].type);
    records_.InitParams(count_);
    values_.resize(list.first);
    if (list.id.type == Interface_ParamSub) values_.push_back(list.id);
  }

 private:
  struct List {
    Value id, name;
    std::size_t first;  // of its values
  };

  static const char* GetText(const Value& value) {
    if (value.end) *value.end = 0;
    return value.start;
  }

  StepData_StepReaderData& records_;
  int count_ = 0;
  std::vector<List> open_;
  std::vector<Value> values_;
  std::size_t lists_ = 0;
  std::deque<std::string> numbers_;
};

std::string ReadText(const char* path) {
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  const std::streamoff size = file.tellg();
  std::string text(size > 0 ? static_cast<std::size_t>(size) : 0, ' ');
  file.seekg(0);
  file.read(text.data(), size);
  return text;
}

}  // namespace

std::optional<Records> Records::Find(std::string text) {
  Records found;
  found.text_ = std::move(text);
  Counter counter;
  Walk walk(found.text_.data(), counter);
  auto add = [&](auto pass) {
    Record record{static_cast<std::size_t>(walk.GetPlace() - found.text_.data()), counter.lists,
                  counter.values};
    if (!(walk.*pass)()) return false;
    record.lists = counter.lists - record.lists;
    record.values = counter.values - record.values;
    found.records_.push_back(record);
    return true;
  };
  if (!walk.Pass("ISO-10303-21;") || !walk.Pass("HEADER;")) return {};
  while (!walk.Pass("ENDSEC;"))
    if (!add(&Walk<Counter>::PassHeaderRecord)) return {};
  found.inHeader_ = found.records_.size();
  if (!walk.Pass("DATA;")) return {};
  while (!walk.Pass("ENDSEC;"))
    if (!add(&Walk<Counter>::PassRecord)) return {};
  if (!walk.Pass("END-ISO-10303-21;") || !walk.IsAtEnd()) return {};
  return found;
}

Handle(StepData_StepModel) Records::Load(const Handle(StepData_Protocol) & protocol) {
  int headerLists = 0, lists = 0, values = 0;
  for (std::size_t i = 0; i < records_.size(); ++i) {
    if (i == inHeader_) headerLists = lists;
    lists += records_[i].lists;
    values += records_[i].values;
  }
  Handle(StepData_StepModel) model = new StepData_StepModel;
  Handle(StepData_StepReaderData) data =
      new StepData_StepReaderData(headerLists, lists, values, model->SourceCodePage());
  Feeder feeder(*data);
  for (std::size_t i = 0; i < records_.size(); ++i) {
    feeder.StartRecord();
    Walk walk(text_.data() + records_[i].start, feeder);
    i < inHeader_ ? walk.PassHeaderRecord() : walk.PassRecord();
  }
  StepData_StepReaderTool tool(data, protocol);
  tool.SetErrorHandle(true);
  tool.PrepareHeader({});
  tool.Prepare({});
  tool.LoadModel(model);
  tool.Clear();
  model->SetProtocol(protocol);
  return model;
}

int RecordReader::ReadFile(const char* path, Handle(Interface_InterfaceModel) & model,
                           const Handle(Interface_Protocol) & protocol) const {
  const auto known = Handle(StepData_Protocol)::DownCast(protocol);
  std::optional<Records> records = known.IsNull() ? std::nullopt : Records::Find(ReadText(path));
  if (!records) return StepSelect_WorkLibrary::ReadFile(path, model, protocol);
  model = records->Load(known);
  return 0;
}

}  // namespace vek::step
