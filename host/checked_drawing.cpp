#include "host/checked_drawing.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "host/error_list.h"
#include "host/kept_drawing.h"
#include "host/names.h"
#include "host/refusal.h"
#include "platform/check_clean/check_clean.h"
#include "platform/drafting/drawing_model.h"
#include "platform/drafting/generation_requests.h"
#include "platform/drafting/generation_spec.h"
#include "platform/drafting/view_programming.h"
#include "platform/drafting/views.h"
#include "platform/features/feature.h"
#include "platform/knowledge/knowledge.h"
#include "platform/products/assembly.h"

namespace fs = std::filesystem;

// ---- Views that lack something ----

static VekIValue_var Ask(const VekIInstance_var& object, const char* attribute) {
  return object ? object->GetValue(attribute) : nullptr;
}

static bool CanBeOpened(const VekUnicodeString& file) {
  try {
    return VekDocument::Open(file) != nullptr;
  } catch (const VekErrorPtr<VekDocumentError>&) {
    return false;
  }
}

// Missing or damaged.
static std::vector<VekUnicodeString> ListLostFiles(const VekIDftView_var& view, const fs::path& folder) {
  const auto shown = VekGetGenerated<VekIInstance>(view);
  if (!shown) return {};
  const VekUnicodeString product = (folder / kKeptProduct).c_str();
  if (const VekIValue_var isBroken = Ask(shown, "IsLinkBroken"); isBroken && isBroken->AsBoolean())
    return CanBeOpened(product) ? std::vector<VekUnicodeString>() : std::vector{product};
  const VekIValue_var root = Ask(shown, "PrdLink");
  return VekProductServices::ListMissingParts(VekIPrdObject_var(root ? root->AsObject() : nullptr));
}

// Files are known by where they were when they were kept: the folder may have been moved since.
static std::string AdviseOnFiles(const std::vector<VekUnicodeString>& lost, const fs::path& folder) {
  std::vector<std::string> missing, locked, damaged;
  for (const VekUnicodeString& file : lost) {
    const fs::path name = fs::path(file.ToStdString()).filename(), here = folder / name;
    std::error_code error;
    if (!fs::exists(here, error))
      missing.push_back(name);
    else
      (access(here.c_str(), R_OK) == 0 ? damaged : locked).push_back(name);
  }
  std::string advice;
  const auto advise = [&](const std::vector<std::string>& files, const char* what, const char* remedy) {
    if (!files.empty()) advice += what + folder.filename().string() + ": " + ListNames(files) + ". " + remedy;
  };
  advise(missing, "Put this back into ", "");
  advise(locked, "You may not read this in ", "Ask its owner for the right to. ");
  advise(damaged, "This is damaged in ", "Put a sound copy in its place. ");
  return advice.empty() ? "" : advice + "Until then the view stays as it is.";
}

static void TellWhatIsOutOfDate(const VekListValVekISpecObject_var& views) {
  std::string names;
  for (const VekISpecObject_var& view : views) {
    const auto update = VekGetGenerated<VekIDftGenViewUpdate>(VekIDftView_var(view));
    bool isUpToDate = true;
    if (!update || VekIView_var(view)->GetViewKind() != 0) continue;
    if (SUCCEEDED(update->IsViewUpToDate(&isUpToDate)) && !isUpToDate)
      names += (names.empty() ? "" : ", ") + view->GetDisplayName().ToStdString();
  }
  if (!names.empty())
    std::fprintf(stderr,
                 "Not up to date with the model: %s. They are printed as they were kept. Update them in a "
                 "program of your own, or draw the model anew.\n",
                 names.c_str());
}

static void TellWhatViewsLack(const VekDocument_var& drawing) {
  VekListValVekISpecObject_var features;
  VekIDftDrawing_var(VekGetDrawing(drawing))->ListViews(features);
  VekListValVekBaseUnknown_var views, found;
  for (const VekISpecObject_var& view : features) views.Append(view);
  VekIDrwGenerativeToolBox_var toolbox;
  if (!views.Size() || FAILED(VekCreateVekIDrwGenerativeToolBox(toolbox.Receive()))) return;
  toolbox->OpenViewSpec(views, &found);
  const fs::path folder = fs::absolute(drawing->GetPath().ToStdString()).lexically_normal().parent_path();
  std::vector<VekDrwViewError_var> errors;
  for (const VekBaseUnknown_var& object : found) {
    auto* error = VekSysDynamicCast<VekDrwViewError>(object);
    if (!error) continue;
    errors.emplace_back(error);
    const std::string advice = AdviseOnFiles(ListLostFiles(error->GetView(), folder), folder);
    if (!advice.empty()) error->SetMoreInfo(advice.c_str());
  }
  ListErrors(errors, VekLoadErrors);
  if (errors.empty()) TellWhatIsOutOfDate(features);
}

// ---- Faults ----

// The text names the object itself, before or behind what it says, and says it once for each finding.
static std::string LeaveOutName(std::string text, const std::string& name) {
  const std::string before = "'" + name + "' : ", behind = " : " + name;
  if (text.starts_with(before)) text.erase(0, before.size());
  return text.substr(0, std::min(text.find(before), text.rfind(behind)));
}

// The part that a line shows, and the view that the object stands in.
static std::string NamePlace(const VekISpecObject_var& feature) {
  const VekIValue_var part = Ask(feature, "InstanceNameGenItem");
  std::string place = part ? " of " + part->AsString().ToStdString() : "";
  VekISpecObject_var father = feature->GetFather();
  while (father && !VekIView_var(father)) father = father->GetFather();
  if (father) place += " in " + father->GetDisplayName().ToStdString();
  return place;
}

static void Tell(const VekCheckReport::Fault& fault) {
  const VekISpecObject_var feature = fault.object;
  const std::string name = feature->GetDisplayName().ToStdString();
  std::fprintf(stderr, "%s: %s%s: %s\n", fault.rule->code.ConvertToChar(), name.c_str(),
               NamePlace(feature).c_str(), LeaveOutName(fault.rule->errorText.ToStdString(), name).c_str());
}

void TellFaults(const VekDocument_var& drawing) {
  TellWhatViewsLack(drawing);
  VekCheckReport report;
  report.SetActive(VekListCheckRules());
  VekCheckDocument(drawing, report);
  for (const VekCheckReport::Fault& fault : report.GetFaults()) Tell(fault);
  if (!report.GetFaults().empty())
    std::fprintf(stderr, "To mend what a rule found, draw again with --clean and its name.\n");
}

// ---- Repair ----

void CheckIsRule(const std::string& code) {
  const VekListValVekUnicodeString rules = VekListCheckRules();
  if (rules.Locate(code)) return;
  std::string known;
  for (const VekUnicodeString& rule : rules) known += (known.empty() ? "" : ", ") + rule.ToStdString();
  throw Refusal("No rule is called " + code + ". Choose one of " + known + ".");
}

static std::size_t CountFaults(const VekDocument_var& drawing, const std::string& code) {
  VekCheckReport report;
  report.SetActive(code, true);
  VekCheckDocument(drawing, report);
  return report.GetFaults().size();
}

// Not all repairs tell what they did.
bool MendFaults(const VekDocument_var& drawing, const std::string& code) {
  const std::size_t before = CountFaults(drawing, code);
  VekCheckReport report;
  VekCleanDocument(drawing, code, report);
  for (const VekUnicodeString& message : report.GetCleanMessages()) {
    std::string line = message.ToStdString();
    while (line.ends_with('\n')) line.pop_back();
    std::printf("%s\n", line.c_str());
  }
  if (!report.GetCleanMessages().empty()) return true;
  const bool isMended = CountFaults(drawing, code) < before;
  std::printf(isMended ? "%s mended what it had found.\n" : "%s found nothing that it can clean.\n",
              code.c_str());
  return isMended;
}
