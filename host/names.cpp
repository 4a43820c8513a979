#include "host/names.h"

#include <algorithm>
#include <set>

#include "host/refusal.h"
#include "platform/products/structure.h"
#include "platform/runtime/documents.h"

std::string ListNames(const std::vector<std::string>& names) {
  constexpr std::size_t kMost = 10;
  std::string list;
  for (std::size_t i = 0; i < std::min(names.size(), kMost); ++i) list += (i ? ", " : "") + names[i];
  return names.size() > kMost ? list + " and " + std::to_string(names.size() - kMost) + " more" : list;
}

static std::string InSmallLetters(std::string text) {
  std::transform(text.begin(), text.end(), text.begin(),
                 [](unsigned char letter) { return std::tolower(letter); });
  return text;
}

void RefusePart(const VekIPrdObject_var& model, const std::string& name) {
  std::set<std::string> known;
  for (const VekContainer_var& container : VekILinkableObject_var(model)->GetDocument()->GetContainers())
    for (const VekBaseUnknown_var& product : container->ListMembersHere(VekIPLMProducts::ClassName()))
      known.insert("\"" + VekIAlias_var(product)->GetAlias().ToStdString() + "\"");
  std::vector<std::string> names(known.begin(), known.end());
  std::stable_partition(names.begin(), names.end(), [&](const std::string& one) {
    return InSmallLetters(one).find(InSmallLetters(name)) != std::string::npos;
  });
  throw Refusal("The model has no part of the name \"" + name + "\". Choose one of " + ListNames(names) +
                ".");
}
