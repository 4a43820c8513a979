// How the products of a document are saved and opened again.
#include "platform/products/product_model.h"
#include "platform/runtime/bytes.h"

namespace {

enum AttributeKind { kText, kInteger, kReal };

void Write(VekByteWriter& bytes, const CORBAAny& value) {
  VekUnicodeString text;
  std::int32_t integer = 0;
  double real = 0;
  if (SUCCEEDED(value.GetString(text))) {
    bytes.Number(kText);
    bytes.Text(text.ToStdString());
  } else if (SUCCEEDED(value.GetLong(integer))) {
    bytes.Number(kInteger);
    bytes.Integer(integer);
  } else {
    value.GetDouble(real);
    bytes.Number(kReal);
    bytes.Real(real);
  }
}

CORBAAny ReadValue(VekByteReader& bytes) {
  switch (bytes.Number(kReal)) {
    case kText:
      return VekUnicodeString(std::string(bytes.Text()));
    case kInteger:
      return static_cast<std::int32_t>(bytes.Integer());
    default:
      return bytes.Real();
  }
}

void Write(VekByteWriter& bytes, VekPrdComponent* component) {
  bytes.Number(component->GetNumber());
  bytes.Number(component->VekPrdComponent::GetUpdateStamp());
  bytes.Text(component->GetAlias().ToStdString());
  bytes.Number(component->GetAttributes().size());
  for (const auto& [name, value] : component->GetAttributes()) {
    bytes.Text(name.ToStdString());
    Write(bytes, value);
  }
}

void Write(VekByteWriter& bytes, VekPrdExtension* extension) {
  bytes.Number(extension ? 1 : 0);
  if (!extension) return;
  bytes.Number(extension->texts.size());
  for (const auto& [name, text] : extension->texts) {
    bytes.Text(name.ToStdString());
    bytes.Text(text.ToStdString());
  }
  bytes.Number(extension->dates.size());
  for (const auto& [name, date] : extension->dates) {
    bytes.Text(name.ToStdString());
    bytes.Integer(date.GetMicroseconds());
  }
}

}  // namespace

std::string VekPrdContainer::Save() {
  VekByteWriter bytes;
  bytes.Number(references_.size());
  for (const VekPrdReference_var& reference : references_) Write(bytes, reference.Get());
  for (const VekPrdReference_var& reference : references_) {
    bytes.Number(reference->GetInstances().size());
    for (const VekPrdInstance_var& instance : reference->GetInstances()) {
      Write(bytes, instance.Get());
      bytes.Number(instance->GetPlaced()->GetNumber());
      double coefficients[12];
      instance->GetPlacement().GetCoef(coefficients);
      for (double coefficient : coefficients) bytes.Real(coefficient);
    }
    bytes.Number(reference->GetRepresentations().size());
    for (const VekPrdRepInstance_var& instance : reference->GetRepresentations()) {
      Write(bytes, instance.Get());
      Write(bytes, instance->GetPlaced());
      VekPrdRepReference::SavedContent content = instance->GetPlaced()->GetSavedContent();
      // Its own drawings can only be saved after it.
      if (content.path.IsEmpty() && instance->GetPlaced()->Is3DRepresentation() &&
          VekDocument::FindOpen(content.identifier))
        GetDocument()->NoteLackOfFile(instance->GetPlaced()->GetAlias());
      for (const VekUnicodeString& text : {content.type, content.identifier, content.path})
        bytes.Text(text.ToStdString());
      Write(bytes, instance->GetPlaced()->extension.Get());
    }
  }
  return bytes.Take();
}

// Makes components as they were saved, with their numbers, stamps and attributes.
class VekPrdReader {
 public:
  VekPrdReader(VekPrdContainer* container, std::string_view bytes) : container_(container), bytes_(bytes) {}

  void ReadAll() {
    for (std::size_t i = bytes_.Count(); i > 0; --i)
      container_->Keep(Read<VekPrdReference>([] { return std::tuple(); }));
    for (const VekPrdReference_var& reference : container_->GetReferences()) ReadChildren(*reference);
    container_->lastNumber_ = container_->components_.empty() ? 0 : container_->components_.rbegin()->first;
  }

 private:
  VekUnicodeString ReadText() { return std::string(bytes_.Text()); }

  void ReadChildren(VekPrdReference& father) {
    for (std::size_t i = bytes_.Count(); i > 0; --i)
      father.Restore(Read<VekPrdInstance>([&] {
        auto* placed =
            dynamic_cast<VekPrdReference*>(container_->Find(static_cast<int>(bytes_.Number(1 << 30))));
        if (!placed || placed->Contains(&father)) VekByteReader::ThrowDamaged();
        double coefficients[12];
        for (double& coefficient : coefficients) coefficient = bytes_.Real();
        VekMathTransformation position;
        position.SetCoef(coefficients);
        return std::tuple(placed, position);
      }));
    for (std::size_t i = bytes_.Count(); i > 0; --i)
      father.Restore(Read<VekPrdRepInstance>([&] {
        VekHandle<VekPrdExtension> extension;
        VekHandle<VekPrdRepReference> representation = Read<VekPrdRepReference>([&] {
          VekPrdRepReference::SavedContent content;
          content.type = ReadText();
          content.identifier = ReadText();
          content.path = container_->GetDocument()->TakeLink(content.identifier, ReadText());
          extension = ReadExtension();
          return std::tuple(content);
        });
        representation->extension = extension;
        return std::tuple(representation);
      }));
  }

  VekHandle<VekPrdExtension> ReadExtension() {
    if (!bytes_.Number(1)) return nullptr;
    VekHandle<VekPrdExtension> extension = new VekPrdExtension;
    for (std::size_t i = bytes_.Count(); i > 0; --i) {
      VekUnicodeString name = ReadText();
      extension->texts[name] = ReadText();
    }
    for (std::size_t i = bytes_.Count(); i > 0; --i) {
      VekUnicodeString name = ReadText();
      extension->dates[name] = VekTime(bytes_.Integer());
    }
    return extension;
  }

  // `readMore` reads what follows the common part: the further arguments of the constructor.
  template <class Component, class ReadMore>
  VekHandle<Component> Read(ReadMore&& readMore) {
    int number = static_cast<int>(bytes_.Number(1 << 30)), stamp = static_cast<int>(bytes_.Number(1 << 30));
    VekUnicodeString name = ReadText();
    std::map<VekUnicodeString, CORBAAny> attributes;
    for (std::size_t i = bytes_.Count(); i > 0; --i) {
      VekUnicodeString attribute = ReadText();
      attributes[attribute] = ReadValue(bytes_);
    }
    auto more = readMore();  // which may make a component itself
    if (number < 1 || container_->Find(number)) VekByteReader::ThrowDamaged();
    container_->lastNumber_ = number - 1;
    VekHandle<Component> component =
        std::apply([&](auto&&... arguments) { return new Component(container_, name, arguments...); }, more);
    component->attributes_ = std::move(attributes);
    component->RestoreStamp(stamp);
    return component;
  }

  VekPrdContainer* container_;
  VekByteReader bytes_;
};

void VekPrdContainer::Load(std::string bytes) {
  VekPrdReader(this, bytes).ReadAll();
}
