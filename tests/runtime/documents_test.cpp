#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "tests/support/features.h"

namespace fs = std::filesystem;
using testing::HasSubstr;

class Documents : public testing::Test {
 protected:
  Documents() {
    std::string name = (fs::temp_directory_path() / "documents_test.XXXXXX").string();
    folder = mkdtemp(name.data());
  }
  ~Documents() override { fs::remove_all(folder); }
  std::string In(const char* name) const { return (folder / name).string(); }

  fs::path folder;
};

// A view with a section, `edgeCount` edges that point at it, and one of every kind of value.
static void Fill(const FeatureDocument& drawing, int edgeCount) {
  VekISpecObject_var view = drawing.Make("HlrViewFeat", "Front"), section = drawing.Make("Section");
  view->SetDisplayName("Front view");
  view->SetUpToDate(true);
  view->GetAttribute("In_Objects")->SetSpecObject(section);
  view->GetAttribute("GPSName")->SetString("ISO \xE2\x80\x93 fine");
  view->GetAttribute("GenSmallestDimForPart")->SetDouble(-0.1);
  view->AddListAttribute("_AlgorithmConfiguration", VekOctetAttribute)->SetInteger(255, 3);
  section->GetAttribute("NewLink3DSketch")->SetExternalObject(view);
  drawing.Make("DrwGenRep")->GetAttribute("GenRep")->SetOctets({0, 1, 255});
  VekISpecAttribute_var geometry = view->GetAttribute("GeneratedGeometry");
  for (int i = 0; i < edgeCount; ++i) {
    VekIEarlySpec_var edge = drawing.MakeEarly("VekEarlyGenItem");
    edge->SetInteger(i - 5, 5);
    edge->SetInteger(1, 900);
    edge->SetDouble(i * 0.1, 2);
    edge->MarkUndefined(1);
    edge->SetString("Hole." + std::to_string(i), 1);
    edge->SetObject(section, 1);
    geometry->SetSpecObject(edge);
  }
  VekIEarlySpec_var stable = drawing.MakeEarly("VekEarlyTransfoStable");
  stable->SetOwnedObject(drawing.MakeEarly("VekEarlyTransfo"), 1);
}

static VekFeatureContainer_var ContentOf(const VekDocument_var& document) {
  return document->GetSpecContainer();
}

// The sentence with which a file is refused; empty when it opens.
static std::string Refusal(const std::string& path) {
  try {
    VekDocument::Open(path);
    return "";
  } catch (const VekErrorPtr<VekDocumentError>& error) {
    return error->GetNLSMessage().ToStdString();
  }
}

TEST_F(Documents, AreReopenedUnchanged) {
  std::string saved, identifier;
  {
    FeatureDocument drawing;
    Fill(drawing, 100'000);
    drawing.document->Save(In("big.drawing"));
    EXPECT_EQ(VekDocument::Open(In("big.drawing")), drawing.document);  // it is open
    saved = drawing.container->Dump();
    identifier = drawing.document->GetIdentifier().ToStdString();
  }
  VekDocument_var document = VekDocument::Open(In("big.drawing"));
  EXPECT_EQ(document->GetType(), "VekDrawing");
  EXPECT_TRUE(document->IsAKindOf("VekDrawing"));
  EXPECT_EQ(document->GetIdentifier(), identifier.c_str());
  EXPECT_TRUE(ContentOf(document)->Dump() == saved);

  // It goes on as if it had never been closed.
  VekISpecObject_var view = ContentOf(document)->GetFromTag(1), section;
  EXPECT_EQ(view->GetName(), "Front");
  VekOsmSUHandler("Section").Instanciate(section, document->GetSpecContainer(), "Front");
  EXPECT_EQ(section->GetDisplayName(), "Section.2");
  EXPECT_NE(section->GetName(), "Front");
  EXPECT_TRUE(view->IsOlderThan(section));
  VekBaseUnknown_var target;
  VekISpecObject_var first = ContentOf(document)->ListMembersHere("VekISpecObject")[7];
  EXPECT_EQ(first->GetAttribute("NewLink3DSketch")->GetExternalObject(0, 2, target), S_OK);
  EXPECT_EQ(target, view);
}

TEST_F(Documents, LinksFindTheirTargetWhereTheFolderWent) {
  fs::create_directory(folder / "old");
  {
    FeatureDocument part, drawing;
    VekISpecObject_var links = drawing.Make("DrwGenViewLinks");
    part.document->Save(In("old/bracket.part"));
    links->GetAttribute("RefElt")->SetExternalObject(part.Make("Section"));
    links->GetAttribute("PositiveLinks")->SetExternalObject(part.container);  // no member of anything
    EXPECT_FALSE(links->GetAttribute("PositiveLinks")->HasValue());
    part.document->Save(In("old/bracket.part"));
    drawing.document->Save(In("old/bracket.drawing"));
  }
  fs::rename(folder / "old", folder / "new");
  VekBaseUnknown_var target;
  {
    VekDocument_var drawing = VekDocument::Open(In("new/bracket.drawing"));
    VekISpecAttrAccess_var links = ContentOf(drawing)->GetFromTag(1);
    VekISpecAttrKey_var key = links->GetAttrKey("RefElt");
    VekIDocId_var id = VekSpecLinkServices::GetPointedDocId(links, key, 0);
    EXPECT_EQ(id->GetType(), "VekDrawing");
    EXPECT_TRUE(FAILED(links->GetExternalObject(key, 0, 2, target)));  // its document is closed
    EXPECT_EQ(links->GetExternalObject(key, 0, 0, target), S_OK);
    EXPECT_EQ(VekISpecObject_var(target)->GetType(), "Section");
    VekUnicodeString identifier;
    id->GetIdentifier(identifier);
    EXPECT_EQ(VekILinkableObject_var(target)->GetDocument()->GetIdentifier(), identifier);

    VekDibProtectedServices::DeleteSpecAndConnection(target);
    EXPECT_TRUE(FAILED(links->GetExternalObject(key, 0, 0, target)));
    EXPECT_TRUE(links->HasValue(key));  // it stays, and no longer resolves
  }
  fs::remove(folder / "new/bracket.part");
  VekDocument_var drawing = VekDocument::Open(In("new/bracket.drawing"));
  VekISpecAttrAccess_var links = ContentOf(drawing)->GetFromTag(1);
  EXPECT_TRUE(FAILED(links->GetExternalObject(links->GetAttrKey("RefElt"), 0, 0, target)));
}

// Also what was away while the document that names it was saved in a new place.
TEST_F(Documents, LinksFindTheirTargetInOtherFoldersOfAProjectThatMoves) {
  for (const char* name : {"first/sheets", "first/parts"}) fs::create_directories(folder / name);
  {
    const FeatureDocument part, drawing;
    part.Make("Section");
    part.document->Save(In("first/parts/bracket"));
    drawing.Make("DrwGenViewLinks")->GetAttribute("RefElt")->SetExternalObject(part.container->GetFromTag(1));
    drawing.document->Save(In("first/sheets/bracket"));
  }
  const auto findsPart = [&](const char* drawing) {
    const VekDocument_var opened = VekDocument::Open(In(drawing));
    const VekISpecAttrAccess_var links = ContentOf(opened)->GetFromTag(1);
    VekBaseUnknown_var target;
    const bool found = SUCCEEDED(links->GetExternalObject(links->GetAttrKey("RefElt"), 0, 0, target));
    opened->Save(In(drawing));
    return found;
  };
  fs::rename(folder / "first", folder / "second");
  fs::rename(folder / "second/parts", folder / "away");
  EXPECT_FALSE(findsPart("second/sheets/bracket"));
  fs::rename(folder / "away", folder / "second/parts");
  fs::rename(folder / "second", folder / "third");
  EXPECT_TRUE(findsPart("third/sheets/bracket"));
}

// Each drawing shows the part beside it, whichever is open already, and also once it was saved.
TEST_F(Documents, LinksStayInCopiedFoldersWhileTheOriginalIsOpen) {
  fs::create_directory(folder / "first");
  {
    const FeatureDocument part, drawing;
    part.Make("Section");
    part.document->Save(In("first/part"));
    drawing.Make("DrwGenViewLinks")->GetAttribute("RefElt")->SetExternalObject(part.container->GetFromTag(1));
    drawing.document->Save(In("first/drawing"));
  }
  fs::copy(folder / "first", folder / "second");
  const auto shown = [&](const VekDocument_var& drawing) -> VekUnicodeString {
    const VekISpecAttrAccess_var links = ContentOf(drawing)->GetFromTag(1);
    VekBaseUnknown_var target;
    links->GetExternalObject(links->GetAttrKey("RefElt"), 0, 0, target);
    return target ? VekILinkableObject_var(target)->GetDocument()->GetPath() : "nothing";
  };
  VekDocument::Open(In("second/drawing"))->Save(In("second/drawing"));  // nobody asked for its part
  for (const auto& [own, other] : {std::pair("first", "second"), {"second", "first"}}) {
    const fs::path parts[] = {folder / own / "part", folder / other / "part"};
    const VekDocument_var otherPart = VekDocument::Open(parts[1].string());
    const VekDocument_var drawing = VekDocument::Open((folder / own / "drawing").string());
    EXPECT_EQ(shown(drawing), parts[0].c_str());
    drawing->Save(drawing->GetPath());
  }
  // Who saves all documents elsewhere goes on with these.
  const VekDocument_var drawing = VekDocument::Open(In("first/drawing"));
  const VekDocument_var part = VekDocument::Open(In("first/part"));
  part->Save(In("variant"));
  EXPECT_EQ(shown(drawing), In("variant").c_str());
}

static std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}
static void WriteFile(const std::string& path, const std::string& bytes) {
  std::ofstream(path, std::ios::binary) << bytes;
}

TEST_F(Documents, ThatAreNoneAreRefusedWithASentence) {
  EXPECT_THAT(Refusal(In("nothing")), HasSubstr("no such file"));
  EXPECT_THAT(Refusal(folder.string()), HasSubstr("no such file"));
  const VekDocument_var neverSaved = new VekDocument("VekDrawing");
  EXPECT_THAT(Refusal(""), HasSubstr("no such file"));
  for (std::string content : {std::string(), std::string("ISO-10303-21;"), std::string(5000, '\0')}) {
    WriteFile(In("foreign"), content);
    EXPECT_THAT(Refusal(In("foreign")), HasSubstr("is no document of this program"));
  }

  auto makeDatabase = [&](const char* sql) {
    fs::remove(In("foreign"));
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open(In("foreign").c_str(), &database), SQLITE_OK);
    EXPECT_EQ(sqlite3_exec(database, sql, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
  };
  makeDatabase("CREATE TABLE notes(text)");
  EXPECT_THAT(Refusal(In("foreign")), HasSubstr("is no document"));
  // A view by the name of the table could run without end.
  makeDatabase(
      "PRAGMA application_id = 0x506C6E64; CREATE VIEW sections AS WITH RECURSIVE n(position) AS (SELECT 0 "
      "UNION ALL SELECT position FROM n) SELECT position, 'VekPart' AS kind, x'' AS bytes, 0 AS checksum "
      "FROM n");
  EXPECT_THAT(Refusal(In("foreign")), HasSubstr("is damaged"));

  FeatureDocument drawing;
  drawing.document->Save(In("own"));
  sqlite3* database = nullptr;
  sqlite3_open(In("own").c_str(), &database);
  sqlite3_exec(database, "PRAGMA user_version = 99", nullptr, nullptr, nullptr);
  sqlite3_close(database);
  fs::rename(In("own"), In("newer"));
  EXPECT_THAT(Refusal(In("newer")), HasSubstr("newer version"));
}

TEST_F(Documents, ThatAreDamagedAreRefusedOrWhole) {
  std::string content;
  {
    FeatureDocument drawing;
    Fill(drawing, 40);
    drawing.document->Save(In("whole"));
    content = drawing.container->Dump();
  }
  std::string bytes = ReadFile(In("whole"));
  auto openDamaged = [&](const std::string& damaged) {
    WriteFile(In("damaged"), damaged);
    std::string refusal = Refusal(In("damaged"));
    if (!refusal.empty()) return true;
    EXPECT_TRUE(ContentOf(VekDocument::Open(In("damaged")))->Dump() == content);
    return false;
  };
  for (std::size_t size = 0; size < bytes.size(); size += 97) EXPECT_TRUE(openDamaged(bytes.substr(0, size)));

  // Flips in unused space harm nothing.
  std::mt19937 random(1);
  int refused = 0, count = 400;
  for (int i = 0; i < count; ++i) {
    std::string damaged = bytes;
    damaged[random() % bytes.size()] ^= 1 << random() % 8;
    refused += openDamaged(damaged);
  }
  EXPECT_GT(refused, count / 4);
}

// What no checksum stops: a file that somebody made.
TEST_F(Documents, WithForgedContentAreRefusedOrSound) {
  FeatureDocument drawing;
  Fill(drawing, 5);
  std::string bytes = drawing.container->Save();
  std::mt19937 random(2);
  int refused = 0;
  for (int i = 0; i < 5'000; ++i) {
    std::string forged = bytes;
    for (int changes = random() % 3; changes >= 0; --changes)
      forged[random() % bytes.size()] = static_cast<char>(random());
    if (random() % 8 == 0) forged.resize(random() % forged.size());
    VekFeatureContainer_var container = new VekFeatureContainer;
    try {
      container->Load(forged);
    } catch (const VekErrorPtr<VekDocumentError>&) {
      ++refused;
      continue;
    }
    container->Dump();
    VekListValVekBaseUnknown_var members = container->ListMembersHere("VekISpecObject");
    for (const VekISpecObject_var member : members) {
      member->GetRootFeature()->GetDisplayName();
      VekListValVekISpecObject_var children;
      VekIDescendants_var(member)->GetAllChildren("", children);
    }
    for (int j = 1; j <= members.Size(); j += 3) VekDibProtectedServices::DeleteSpecAndConnection(members[j]);
    container->Save();
  }
  EXPECT_GT(refused, 500);
}

TEST_F(Documents, StayWholeWhenASaveFailsOrIsKilled) {
  FeatureDocument drawing;
  Fill(drawing, 2000);
  drawing.document->Save(In("drawing"));
  try {
    drawing.document->Save(In("nowhere/drawing"));
    ADD_FAILURE() << "saved to a folder that is not there";
  } catch (const VekErrorPtr<VekDocumentError>& error) {
    EXPECT_THAT(error->GetNLSMessage().ToStdString(), HasSubstr("could not be saved"));
  }
  ASSERT_EQ(mkfifo(In("pipe").c_str(), 0600), 0);
  EXPECT_THROW(drawing.document->Save(In("pipe")), VekErrorPtr<VekDocumentError>);
  EXPECT_TRUE(fs::is_fifo(In("pipe")));

  std::mt19937 random(3);
  for (int i = 0; i < 30; ++i) {
    pid_t child = fork();
    if (child == 0) {
      for (;;) drawing.document->Save(In("drawing"));
    }
    usleep(1000 + random() % 15000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    fs::copy_file(In("drawing"), In("copy"), fs::copy_options::overwrite_existing);
    EXPECT_EQ(Refusal(In("copy")), "");
  }
}

// Of a product without a file, nothing would be left.
TEST_F(Documents, AreSavedAfterTheProductThatTheyShow) {
  const FeatureDocument drawing;
  const VekDocument_var product = new VekDocument("VekProduct");
  const VekFeatureContainer_var content = new VekFeatureContainer;
  product->AddContainer(content);
  VekISpecObject_var shown;
  VekOsmSUHandler("Section").Instanciate(shown, content, "");
  drawing.Make("DrwGenViewLinks")->GetAttribute("RefElt")->SetExternalObject(shown);
  const auto save = [&](const VekDocument_var& document, const char* name) -> std::string {
    try {
      document->Save(In(name));
      return "";
    } catch (const VekErrorPtr<VekDocumentError>& error) {
      return error->GetNLSMessage().ToStdString();
    }
  };
  EXPECT_THAT(save(drawing.document, "drawing"), HasSubstr("holds Section.1"));
  EXPECT_FALSE(fs::exists(In("drawing")));
  EXPECT_EQ(save(product, "product"), "");
  EXPECT_THAT(save(drawing.document, "product"), HasSubstr("another open document"));
  EXPECT_EQ(save(drawing.document, "drawing"), "");
}

TEST_F(Documents, KeepTheirRightsAndTheLinkThatLeadsToThem) {
  FeatureDocument drawing;
  drawing.document->Save(In("real"));
  fs::permissions(In("real"), fs::perms::owner_read | fs::perms::owner_write);
  fs::create_symlink("real", In("link"));
  drawing.document->Save(In("link"));
  EXPECT_TRUE(fs::is_symlink(In("link")));
  EXPECT_EQ(fs::status(In("real")).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2);  // nothing is left behind

  const mode_t mask = umask(027);
  drawing.document->Save(In("new"));
  umask(mask);
  EXPECT_EQ(fs::status(In("new")).permissions(), fs::perms(0640));
}
