// Features as text, for tests and debugging.
#include <sstream>

#include "platform/features/storage.h"

using vek::Box;
using vek::Value;

static void Write(std::ostream& out, const Value& value) {
  std::visit(vek::Cases{[&](std::monostate) { out << "-"; }, [&](const auto& number) { out << number; },
                        [&](const Box<std::string>& text) { out << '"' << *text << '"'; },
                        [&](const Box<VekOctets>& octets) { out << octets->size() << " octets"; },
                        [&](const Box<vek::FeatureLink>& link) { out << "->#" << link->target->tag; },
                        [&](const vek::Component& component) { out << "#" << component.child->tag; },
                        [&](const vek::Shared<vek::ExternalLink>& link) {
                          out << "->" << link->container << " " << link->name;
                        },
                        [&](const Box<vek::ValueList>& list) {
                          out << "[";
                          const char* separator = "";
                          list->ForEach([&](const Value& element) {
                            out << std::exchange(separator, " ");
                            Write(out, element);
                          });
                          out << "]";
                        }},
             value);
}

static void Write(std::ostream& out, VekFeature& feature) {
  out << "#" << feature.tag << " " << feature.DisplayName().ConvertToChar() << " (" << feature.type->name
      << ")";
  if (feature.father) out << " in #" << feature.father->tag;
  out << (feature.isUpToDate ? "" : " marked") << " stamp " << feature.stamp << "\n";
  for (const vek::Attribute& attribute : feature.attributes) {
    out << "  " << attribute.key->name << " = ";
    Write(out, attribute.value);
    out << "\n";
  }
  if (feature.block) {
    for (auto& field : feature.block->integers.All())
      out << "  integer " << field.number << " = " << field.value << "\n";
    for (auto& field : feature.block->reals.All())
      out << "  real " << field.number << " = " << field.value << (field.isUndefined ? " undefined" : "")
          << "\n";
    for (auto& field : feature.block->others.All()) {
      out << "  field " << (field.number >> 24) << "." << (field.number & 0xFFFFFF) << " = ";
      Write(out, field.value);
      out << "\n";
    }
  }
  std::vector<VekFeature*> pointing = feature.PointingFeatures();
  if (pointing.empty()) return;
  out << "  pointed at by";
  for (const VekFeature* source : pointing) out << " #" << source->tag;
  out << "\n";
}

std::string VekFeatureContainer::Dump() const {
  std::ostringstream out;
  out.precision(17);
  storage_->members.ForEach([&](const VekHandle<VekFeature>& member) { Write(out, *member); });
  return out.str();
}
