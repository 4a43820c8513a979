/*
 * Wraps the ordered JSON type of nlohmann in value classes for objects, arrays and single values.
 * Each value owns its whole tree, so what goes in or comes out is a copy or is moved, and a change
 * to a nested value reaches its parent only when it is set there again. Lookups that miss and
 * reads of the wrong kind answer an empty or zero value instead of throwing.
 */
#include <nlohmann/json.hpp>

#include "platform/runtime/system.h"

using Json = nlohmann::ordered_json;
// A struct can be declared ahead in namespace vek without the library's header, which its template
// alias cannot.
struct vek::Json {
  nlohmann::ordered_json value;
};

// ---- What the kinds share ----

VekOmxValue::VekOmxValue(vek::Json json) : json_(std::make_unique<vek::Json>(std::move(json))) {}
// Copies the whole tree. A value that was moved from has no json_, so it may only be assigned to
// or destroyed.
VekOmxValue::VekOmxValue(const VekOmxValue& other) : VekOmxValue(*other.json_) {}
VekOmxValue::VekOmxValue(VekOmxValue&& other) noexcept = default;
// The parameter is already a copy or was moved into, so taking its pointer is enough, also when a
// value is assigned to itself.
VekOmxValue& VekOmxValue::operator=(VekOmxValue other) noexcept {
  json_ = std::move(other.json_);
  return *this;
}
// Defined here, where vek::Json is complete, as unique_ptr needs that to delete it.
VekOmxValue::~VekOmxValue() = default;
// Numbers compare by value across kinds, so 1 equals 1.0; objects are equal only with their
// members in the same order.
bool VekOmxValue::operator==(const VekOmxValue& other) const {
  return json_->value == other.json_->value;
}

VekUnicodeString VekOmxValue::ToText() const {
  constexpr int kIndent = 2;
  // Invalid UTF-8 becomes the replacement character; the library's default handler would throw.
  // Other non-ASCII text is written unescaped.
  return json_->value.dump(kIndent, ' ', false, Json::error_handler_t::replace);
}

// ---- Objects ----

VekOmxJsonObject::VekOmxJsonObject() : VekOmxValue(vek::Json{Json::object()}) {}
VekOmxJsonObject::VekOmxJsonObject(std::vector<std::pair<VekOmxKeyString, VekOmxAny>> members)
    : VekOmxJsonObject() {
  // Appends straight to the underlying vector, which saves a search for each member. The keys must
  // therefore differ: of two equal ones, Get would find the first.
  auto& object = json_->value.get_ref<Json::object_t&>();
  for (auto& [key, value] : members) object.emplace_back(key.ToStdString(), std::move(value.json_->value));
}

bool VekOmxJsonObject::Has(const VekOmxKeyString& key) const {
  // Tells a member that holds null from a missing one; Get answers Empty for both.
  return json_->value.contains(key.ToStdString());
}
VekOmxAny VekOmxJsonObject::Get(const VekOmxKeyString& key) const {
  auto member = json_->value.find(key.ToStdString());
  return member == json_->value.end() ? VekOmxAny() : VekOmxAny(vek::Json{*member});
}
void VekOmxJsonObject::Set(const VekOmxKeyString& key, VekOmxAny value) {
  // A known key keeps its place, a new one goes to the end.
  json_->value[key.ToStdString()] = std::move(value.json_->value);
}
void VekOmxJsonObject::Remove(const VekOmxKeyString& key) {
  json_->value.erase(key.ToStdString());
}
int VekOmxJsonObject::Size() const {
  return static_cast<int>(json_->value.size());
}
std::vector<VekOmxKeyString> VekOmxJsonObject::GetKeys() const {
  std::vector<VekOmxKeyString> keys;
  for (const auto& member : json_->value.items()) keys.emplace_back(member.key());
  return keys;
}

// ---- Arrays ----

VekOmxJsonArray::VekOmxJsonArray() : VekOmxValue(vek::Json{Json::array()}) {}

void VekOmxJsonArray::Append(VekOmxAny value) {
  json_->value.push_back(std::move(value.json_->value));
}
VekOmxAny VekOmxJsonArray::Get(int position) const {
  // Positions count from 1: of three elements, 3 reads index 2, while 0 and 4 give Empty. The
  // check must come first, because the library's operator[] would grow the array to reach an index
  // past its end.
  return position < 1 || position > Size() ? VekOmxAny() : VekOmxAny(vek::Json{json_->value[position - 1]});
}
// A position out of range is ignored; only Append makes the array longer.
void VekOmxJsonArray::Set(int position, const VekOmxAny& value) {
  if (position >= 1 && position <= Size()) json_->value[position - 1] = value.json_->value;
}
void VekOmxJsonArray::RemovePosition(int position) {
  if (position >= 1 && position <= Size()) json_->value.erase(position - 1);
}
int VekOmxJsonArray::Size() const {
  return static_cast<int>(json_->value.size());
}

// ---- Values ----

VekOmxAny::VekOmxAny(vek::Json json) : VekOmxValue(std::move(json)) {}
VekOmxAny::VekOmxAny() : VekOmxValue(vek::Json{}) {}
VekOmxAny::VekOmxAny(bool value) : VekOmxValue(vek::Json{value}) {}
VekOmxAny::VekOmxAny(int value) : VekOmxValue(vek::Json{value}) {}
VekOmxAny::VekOmxAny(unsigned value) : VekOmxValue(vek::Json{value}) {}
VekOmxAny::VekOmxAny(double value) : VekOmxValue(vek::Json{value}) {}
// Without this overload a text literal would convert to bool.
VekOmxAny::VekOmxAny(const char* text) : VekOmxAny(VekUnicodeString(text)) {}
VekOmxAny::VekOmxAny(const VekUnicodeString& text) : VekOmxValue(vek::Json{text.ToStdString()}) {}
VekOmxAny::VekOmxAny(VekOmxJsonArray array) : VekOmxValue(std::move(array)) {}
VekOmxAny::VekOmxAny(VekOmxJsonObject object) : VekOmxValue(std::move(object)) {}

VekOmxAny::Kind VekOmxAny::GetKind() const {
  switch (json_->value.type()) {
    case Json::value_t::boolean:
      return Boolean;
    case Json::value_t::number_integer:
      return Integer;
    case Json::value_t::number_unsigned:
      return Unsigned;
    case Json::value_t::number_float:
      return Double;
    case Json::value_t::string:
      return Text;
    case Json::value_t::array:
      return Array;
    case Json::value_t::object:
      return Object;
    // Null, as the default constructor leaves it, ends here.
    default:
      return Empty;
  }
}

template <class Value>
static Value As(const Json& json, bool fits) {
  // The library throws on a wrong type but converts silently between numbers, so the kind is
  // checked first: an int 5 reads as 0 through GetUnsigned.
  return fits ? json.get<Value>() : Value();
}
bool VekOmxAny::GetBoolean() const {
  return As<bool>(json_->value, GetKind() == Boolean);
}
int VekOmxAny::GetInteger() const {
  return As<int>(json_->value, GetKind() == Integer);
}
unsigned VekOmxAny::GetUnsigned() const {
  return As<unsigned>(json_->value, GetKind() == Unsigned);
}
double VekOmxAny::GetDouble() const {
  return As<double>(json_->value, GetKind() == Double);
}
VekUnicodeString VekOmxAny::GetText() const {
  return As<std::string>(json_->value, GetKind() == Text);
}
VekOmxJsonArray VekOmxAny::GetArray() const {
  VekOmxJsonArray array;
  if (GetKind() == Array) *array.json_ = *json_;
  return array;
}
VekOmxJsonObject VekOmxAny::GetObject() const {
  VekOmxJsonObject object;
  if (GetKind() == Object) *object.json_ = *json_;
  return object;
}
