#include "startup/switches.h"

#include "platform/runtime/system.h"

namespace Switch {

Value::Value(const char* name) {
  if (const char* text = VekGetEnv(name)) text_ = text;
}

int Value::Integer(int otherwise) const {
  int number = otherwise;
  VekUnicodeString(Text()).ConvertToNum(number);
  return number;
}

double Value::Real(double otherwise) const {
  double number = otherwise;
  VekUnicodeString(Text()).ConvertToNum(number);
  return number;
}

}  // namespace Switch
