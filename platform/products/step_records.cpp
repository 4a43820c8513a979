#include "platform/products/step_records.h"

#include <Interface_Check.hxx>
#include <Interface_ReportEntity.hxx>
#include <StepData_FileRecognizer.hxx>
#include <StepData_StepReaderData.hxx>
#include <StepData_StepReaderTool.hxx>
#include <StepGeom_Curve.hxx>
#include <StepGeom_Direction.hxx>
#include <StepGeom_Placement.hxx>
#include <StepGeom_Point.hxx>
#include <StepGeom_Surface.hxx>
#include <StepGeom_Vector.hxx>
#include <StepShape_SolidModel.hxx>
#include <StepShape_TopologicalRepresentationItem.hxx>
#include <algorithm>
#include <cstring>
#include <deque>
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

  bool Pass(char letter) {
    SkipBlanks();
    if (*at_ != letter) return false;
    ++at_;
    return true;
  }
  bool Pass(std::string_view word) {
    SkipBlanks();
    if (std::strncmp(at_, word.data(), word.size()) != 0) return false;
    at_ += word.size();
    return true;
  }

  // NAME(…); in the header
  bool PassHeaderRecord() { return PassPart({}) && Pass(';'); }
  // #1 = NAME(…); or #1 = (NAME(…) NAME(…));
  bool PassRecord() {
    SkipBlanks();
    Value id{at_, at_, Interface_ParamIdent};
    if (*at_ != '#' || !PassValue(id) || !Pass('=')) return false;
    if (!Pass('(')) return PassPart(id) && Pass(';');
    for (; !Pass(')'); id = {})
      if (!PassPart(id)) return false;
    return !id.start && Pass(';');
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
    if (name.start == name.end || !Pass('(')) return false;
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
    if (!Pass(')')) {
      do {
        if (!PassItem(depth)) return false;
      } while (Pass(','));
      if (!Pass(')')) return false;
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
      if (!Pass('(')) return false;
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

  // An apostrophe in it stands there twice. Lines may end in it.
  bool PassText() {
    do {
      for (++at_; *at_ != '\''; ++at_)
        if (!*at_) return false;
      ++at_;
    } while (*at_ == '\'');
    return true;
  }

  char* at_;
  Visitor& visitor_;
};

// 0 when it is larger than the kernel can take.
int ReadId(const char* start) {
  int id = 0;
  while (IsDigit(*++start))
    if (__builtin_mul_overflow(id, 10, &id) || __builtin_add_overflow(id, *start - '0', &id)) return 0;
  return id;
}

struct Counter {
  void OpenPart(const Value&, const Value&) { ++lists; }
  void OpenList(const Value&) {
    ++lists;
    ++values;
  }
  void Close() {}
  void Add(const Value& value) {
    ++values;
    if (value.type == Interface_ParamIdent) references.push_back(ReadId(value.start));
  }
  int lists = 0, values = 0;
  std::vector<int> references;
};

// Hands records to the kernel: lists are records, too, and come before what holds them. The kernel borrows
// all texts, and wants a zero behind each.
class Feeder {
 public:
  // Of all records unless `chosen` has some.
  Feeder(StepData_StepReaderData& records, const std::vector<bool>& chosen)
      : records_(records), chosen_(chosen) {}

  void StartRecord(const int* references) {
    lists_ = 0;
    reference_ = references;
  }
  void OpenPart(const Value& id, const Value& name) {
    static char none[] = "#0";
    open_.push_back({id.start ? id : Value{none, nullptr, Interface_ParamIdent}, name, values_.size()});
  }
  void OpenList(const Value& name) {
    if (++lists_ > numbers_.size()) numbers_.push_back("$" + std::to_string(lists_));
    const Value id{numbers_[lists_ - 1].data(), nullptr, Interface_ParamSub};
    open_.push_back({id, name, values_.size()});
  }
  void Add(const Value& value) {
    const bool isInList = open_.size() > 1;
    if (value.type == Interface_ParamIdent && !IsChosen(*reference_++) && isInList) return;
    values_.push_back(value);
  }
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

  bool IsChosen(int record) const { return chosen_.empty() || chosen_[record]; }

  StepData_StepReaderData& records_;
  const std::vector<bool>& chosen_;
  const int* reference_ = nullptr;
  int count_ = 0;
  std::vector<List> open_;
  std::vector<Value> values_;
  std::size_t lists_ = 0;
  std::deque<std::string> numbers_;
};

}  // namespace

std::optional<Records> Records::Find(std::string text) {
  Records found;
  found.text_ = std::move(text);
  Counter counter;
  Walk walk(found.text_.data(), counter);
  auto add = [&](std::vector<Record>& records, auto pass) {
    Record record{static_cast<std::size_t>(walk.GetPlace() - found.text_.data()), counter.lists,
                  counter.values, static_cast<int>(counter.references.size())};
    if (!(walk.*pass)()) return false;
    record.lists = counter.lists - record.lists;
    record.values = counter.values - record.values;
    records.push_back(record);
    return true;
  };
  if (!walk.Pass("ISO-10303-21;") || !walk.Pass("HEADER;")) return {};
  while (!walk.Pass("ENDSEC;"))
    if (!add(found.header_, &Walk<Counter>::PassHeaderRecord)) return {};
  if (!walk.Pass("DATA;")) return {};
  while (!walk.Pass("ENDSEC;"))
    if (!add(found.data_, &Walk<Counter>::PassRecord)) return {};
  if (!walk.Pass("END-ISO-10303-21;") || !walk.IsAtEnd()) return {};
  found.references_ = std::move(counter.references);
  if (!found.FindReferences()) return {};
  return found;
}

std::string_view Records::GetText(int record) const {
  const std::size_t start = data_[record].start;
  const std::size_t end = record + 1 < GetCount() ? data_[record + 1].start : text_.size();
  return std::string_view(text_).substr(start, end - start);
}

std::string_view Records::GetType(int record) const {
  const std::string_view text = GetText(record);
  const std::size_t start = text.find_first_not_of(" \t\r\n", text.find('=') + 1);
  std::size_t end = start;
  while (IsOfName(text[end])) ++end;
  return text.substr(start, end - start);
}

// From numbers to records. False when one has none, or several.
bool Records::FindReferences() {
  constexpr std::size_t kSparsest = 100;  // of a hundred numbers, one has a record
  std::vector<int> recordOf;
  for (int i = 0; i < GetCount(); ++i) {
    const std::string_view text = GetText(i);
    const auto id = static_cast<std::size_t>(ReadId(text.data()));
    if (id == 0 || id / kSparsest > data_.size()) return false;
    if (id >= recordOf.size()) recordOf.resize(std::max(id + 1, recordOf.size() * 2), -1);
    if (recordOf[id] >= 0) return false;
    recordOf[id] = i;
  }
  for (int& reference : references_) {
    if (static_cast<std::size_t>(reference) >= recordOf.size() || recordOf[reference] < 0) return false;
    reference = recordOf[reference];
  }
  return true;
}

std::span<const int> Records::GetReferences(int record) const {
  const int first = data_[record].firstReference;
  const std::size_t end = record + 1 < GetCount() ? data_[record + 1].firstReference : references_.size();
  return std::span(references_).subspan(first, end - first);
}

Handle(StepData_StepModel) Records::Load(const Handle(StepData_Protocol) & protocol,
                                         const std::vector<bool>& chosen) {
  auto isChosen = [&](int record) { return chosen.empty() || chosen[record]; };
  int headerLists = 0, lists = 0, values = 0;
  for (const Record& record : header_) {
    headerLists += record.lists;
    values += record.values;
  }
  lists = headerLists;
  for (int i = 0; i < GetCount(); ++i) {
    if (!isChosen(i)) continue;
    lists += data_[i].lists;
    values += data_[i].values;
  }

  Handle(StepData_StepModel) model = new StepData_StepModel;
  Handle(StepData_StepReaderData) data =
      new StepData_StepReaderData(headerLists, lists, values, model->SourceCodePage());
  Feeder feeder(*data, chosen);
  auto feed = [&](const Record& record, auto pass) {
    feeder.StartRecord(references_.data() + record.firstReference);
    Walk walk(text_.data() + record.start, feeder);
    (walk.*pass)();
  };
  for (const Record& record : header_) feed(record, &Walk<Feeder>::PassHeaderRecord);
  for (int i = 0; i < GetCount(); ++i)
    if (isChosen(i)) feed(data_[i], &Walk<Feeder>::PassRecord);

  StepData_StepReaderTool tool(data, protocol);
  tool.SetErrorHandle(true);
  tool.PrepareHeader({});
  tool.Prepare({});
  tool.LoadModel(model);
  tool.Clear();
  model->SetProtocol(protocol);
  return model;
}

static bool IsOfShape(const Standard_Transient& record) {
  return record.IsKind(STANDARD_TYPE(StepShape_TopologicalRepresentationItem)) ||
         record.IsKind(STANDARD_TYPE(StepShape_SolidModel)) || record.IsKind(STANDARD_TYPE(StepGeom_Curve)) ||
         record.IsKind(STANDARD_TYPE(StepGeom_Surface)) || record.IsKind(STANDARD_TYPE(StepGeom_Point)) ||
         record.IsKind(STANDARD_TYPE(StepGeom_Placement)) || record.IsKind(STANDARD_TYPE(StepGeom_Vector)) ||
         record.IsKind(STANDARD_TYPE(StepGeom_Direction));
}

static bool IsAboutTexts(std::string_view complaint) {
  return complaint.find("quoted String") != std::string_view::npos;
}

bool HasLostRecords(const Interface_InterfaceModel& records) {
  const Handle(Interface_Check) check = records.GlobalCheck();
  for (int fail = 1; fail <= check->NbFails(); ++fail) {
    // Complaints about parameters stand with their record, unless that is one of the header.
    const std::string_view complaint = check->CFail(fail);
    if (!complaint.starts_with("Parameter") && !complaint.starts_with("Count of Parameters")) return true;
  }
  return false;
}

bool HasGuessedShapes(const Interface_InterfaceModel& records) {
  for (int i = 1; i <= records.NbEntities(); ++i) {
    if (!records.IsReportEntity(i) || !IsOfShape(*records.Value(i))) continue;
    const Handle(Interface_Check) check = records.ReportEntity(i)->Check();
    for (int fail = 1; fail <= check->NbFails(); ++fail)
      if (!IsAboutTexts(check->CFail(fail))) return true;
  }
  return false;
}

int RecordReader::ReadFile(const char*, Handle(Interface_InterfaceModel) & model,
                           const Handle(Interface_Protocol) & protocol) const {
  model = records_.Load(Handle(StepData_Protocol)::DownCast(protocol), chosen_);
  return 0;
}

}  // namespace vek::step
