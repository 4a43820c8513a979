/*
 * Stores a document as a list of sections in a one-table SQLite database and reads it back.
 * Writing fills a new file through a connection that is closed again before the file takes its
 * final name, so a failure on the way throws and leaves that last step out. Reading goes from
 * cheap doubts to costly ones: file present, header bytes, format number, schema, then each row's
 * position and checksum. Both directions share the table text, the two identifying numbers and the
 * checksum, so a change to one of these must suit files already written.
 */
#include "platform/runtime/document_file.h"

#include <sqlite3.h>
#include <unistd.h>

#include <bit>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>

#include "platform/runtime/documents.h"
#include "platform/runtime/new_file.h"

namespace {

constexpr int kApplication = 0x506C6E64;  // tells our files from other databases
constexpr int kFormat = 1;                // grows when older versions could not read the file any more
// Compared byte for byte with the schema stored in a file, so even a changed space here makes
// existing files count as damaged.
constexpr char kTable[] =
    "CREATE TABLE sections(position INTEGER PRIMARY KEY, kind TEXT NOT NULL, bytes BLOB NOT NULL, "
    "checksum INTEGER NOT NULL)";

using Database = std::unique_ptr<sqlite3, int (*)(sqlite3*)>;
using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;

// The abort keeps the promise of `[[noreturn]]` should the throw ever come back.
[[noreturn]] void Fail(const char* key, const std::string& path, const std::string& reason = "") {
  VekThrow(new VekDocumentError(key, {path, reason}));
  std::abort();
}

// Every step can be undone, so no change of a single word goes unnoticed.
sqlite3_int64 Checksum(sqlite3_int64 position, const std::string& kind, const char* bytes, std::size_t size) {
  // Position and size go in first: equal bytes in another row, or with zeros added at the end,
  // start from another sum.
  std::uint64_t sum = static_cast<std::uint64_t>(position) + size;
  auto add = [&sum](const char* from, std::size_t length) {
    std::uint64_t word = 0;
    std::memcpy(&word, from, length);
    sum = std::rotl((sum ^ word) * 0x9E3779B97F4A7C15ull, 29);
  };
  auto addAll = [&add](const char* from, std::size_t length) {
    for (; length >= 8; from += 8, length -= 8) add(from, 8);
    // The rest of 0 to 7 bytes, filled up with zeros. A kind of 11 bytes is added as 8 and then 3;
    // one of 8 bytes still adds a zero word.
    add(from, length);
  };
  addAll(kind.data(), kind.size());
  addAll(bytes, size);
  return static_cast<sqlite3_int64>(sum);
}

Database OpenDatabase(const std::string& name, int flags) {
  sqlite3* handle = nullptr;
  int answer = sqlite3_open_v2(name.c_str(), &handle, flags, nullptr);
  // SQLite can hand out a handle even when opening fails, so it gets its owner before the answer
  // is looked at. Callers see null on failure.
  Database database(handle, sqlite3_close);
  if (answer != SQLITE_OK) database.reset();
  return database;
}

Statement Prepare(const Database& database, const char* sql) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database.get(), sql, -1, &statement, nullptr);
  // Null when the SQL does not compile. A statement must go before its database, since
  // `sqlite3_close` refuses while one is left; declaring it after the database ensures that.
  return Statement(statement, sqlite3_finalize);
}

// ---- Writing ----

bool WriteSections(const std::string& path, const std::vector<DocumentSection>& sections,
                   std::string& reason) {
  // Without the create flag, the file must exist already.
  Database database = OpenDatabase(path, SQLITE_OPEN_READWRITE);
  // The calls are chained with `&&`, so the first failure ends the work and its message is still
  // there to be read. The journal mode comes before BEGIN because it cannot change within a
  // transaction.
  auto run = [&](const std::string& sql) {
    return sqlite3_exec(database.get(), sql.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK;
  };
  // No journal: the file is new, and takes its place once it is complete.
  bool done = database && run("PRAGMA journal_mode = OFF") &&
              run("PRAGMA application_id = " + std::to_string(kApplication)) &&
              run("PRAGMA user_version = " + std::to_string(kFormat)) && run("BEGIN") && run(kTable);
  // Asked after a failure, the database would forget what went wrong.
  Statement insert(nullptr, sqlite3_finalize);
  if (done) insert = Prepare(database, "INSERT INTO sections VALUES (?, ?, ?, ?)");
  for (std::size_t i = 0; done && i < sections.size(); ++i) {
    const auto& [kind, bytes] = sections[i];
    auto position = static_cast<sqlite3_int64>(i);
    // SQLITE_STATIC lends the bytes without a copy, which holds because `sections` outlives the
    // statement. The reset at the end is needed before the next row can be bound.
    done = sqlite3_bind_int64(insert.get(), 1, position) == SQLITE_OK &&
           sqlite3_bind_text(insert.get(), 2, kind.data(), kind.size(), SQLITE_STATIC) == SQLITE_OK &&
           sqlite3_bind_blob64(insert.get(), 3, bytes.data(), bytes.size(), SQLITE_STATIC) == SQLITE_OK &&
           sqlite3_bind_int64(insert.get(), 4, Checksum(position, kind, bytes.data(), bytes.size())) ==
               SQLITE_OK &&
           sqlite3_step(insert.get()) == SQLITE_DONE && sqlite3_reset(insert.get()) == SQLITE_OK;
  }
  insert.reset();
  done = done && run("COMMIT");
  // The message belongs to the connection and is copied before that closes. Without a connection
  // only `errno` is left to ask.
  if (!done) reason = database ? sqlite3_errmsg(database.get()) : std::strerror(errno);
  return done;
}

// ---- Reading ----

// Nobody writes into a file once it has its name, so there is neither lock nor journal to look for: a journal
// that lies beside it is a stranger's.
std::string ReadOnlyName(const std::string& path) {
  static constexpr char kDigits[] = "0123456789ABCDEF";
  // In a URI, a `?` or `#` in the path would end the file name. So `a?b` becomes
  // `file:a%3Fb?immutable=1`, from 0x3F split into 3 and F.
  std::string name = "file:";
  for (unsigned char c : path) {
    if (std::isalnum(c) || std::strchr("/._-", c))
      name += static_cast<char>(c);
    else
      name += {'%', kDigits[c >> 4], kDigits[c & 15]};
  }
  return name + "?immutable=1";
}

// Gives -1 when there is no answer. As a format number that is not newer than ours, so such a file
// is left to the schema check.
sqlite3_int64 ReadNumber(const Database& database, const char* sql) {
  Statement statement = Prepare(database, sql);
  return statement && sqlite3_step(statement.get()) == SQLITE_ROW ? sqlite3_column_int64(statement.get(), 0)
                                                                  : -1;
}

// A foreign schema could make a plain question run whatever it likes.
bool HasOurTableOnly(const Database& database) {
  // The schema has one row for each table, index, view or trigger. An INTEGER PRIMARY KEY needs no
  // index of its own, so our file has exactly one row, and a second one is refused. The text is
  // compared before the next step, which would invalidate it.
  Statement schema = Prepare(database, "SELECT sql FROM sqlite_schema");
  if (!schema || sqlite3_step(schema.get()) != SQLITE_ROW) return false;
  auto sql = reinterpret_cast<const char*>(sqlite3_column_text(schema.get(), 0));
  return sql && std::strcmp(sql, kTable) == 0 && sqlite3_step(schema.get()) == SQLITE_DONE;
}

}  // namespace

void WriteDocumentFile(const std::string& path, const std::vector<DocumentSection>& sections) {
  vek::NewFile file(path);
  if (file.GetName().empty()) Fail("CannotSave", path, std::strerror(errno));
  std::string reason;
  if (!WriteSections(file.GetName(), sections, reason)) Fail("CannotSave", path, reason);
  if (!file.TakePlace()) Fail("CannotSave", path, std::strerror(errno));
}

// Asked of the bytes: of a file that breaks off the database says nothing.
bool IsDocumentFile(const std::string& path) {
  // Its 16 bytes include the closing zero, which is part of the SQLite header too.
  constexpr char kDatabase[] = "SQLite format 3";
  constexpr std::size_t kApplicationAt = 68;
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return false;
  // Zeroed, so a file shorter than 72 bytes fails the comparison instead of reading leftovers.
  unsigned char start[kApplicationAt + 4] = {};
  std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(start), sizeof start);
  int application = 0;
  // The header stores the number with its highest byte first: 50 6C 6E 64 grows from 0x50 over
  // 0x506C to 0x506C6E64.
  for (std::size_t i = kApplicationAt; i < sizeof start; ++i) application = application << 8 | start[i];
  return std::memcmp(start, kDatabase, sizeof kDatabase) == 0 && application == kApplication;
}

// Stops after `most` sections, and rows beyond these are neither read nor checked.
std::vector<DocumentSection> ReadDocumentFile(const std::string& path, std::size_t most) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) Fail("Missing", path);
  if (access(path.c_str(), R_OK) != 0) Fail("Missing", path);
  Database database = OpenDatabase(ReadOnlyName(path), SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
  if (!database) Fail("Missing", path);
  // Set before the first query, so that it already holds when the schema is read.
  sqlite3_exec(database.get(), "PRAGMA trusted_schema = OFF; PRAGMA cell_size_check = ON", nullptr, nullptr,
               nullptr);
  if (!IsDocumentFile(path)) Fail("Foreign", path);
  if (ReadNumber(database, "PRAGMA user_version") > kFormat) Fail("Newer", path);
  if (!HasOurTableOnly(database)) Fail("Damaged", path);

  std::vector<DocumentSection> sections;
  Statement select =
      Prepare(database, "SELECT position, kind, bytes, checksum FROM sections ORDER BY position");
  int answer = SQLITE_ERROR;
  // The limit is tested before the step: with `most` at 2 and five rows, the third is never
  // fetched.
  while (select && sections.size() < most && (answer = sqlite3_step(select.get())) == SQLITE_ROW) {
    auto text = [&](int column) {
      // SQLite gives null for an empty blob, which becomes an empty string. The bytes are copied
      // because the next step invalidates them.
      auto from = static_cast<const char*>(sqlite3_column_blob(select.get(), column));
      return std::string(from ? from : "", from ? sqlite3_column_bytes(select.get(), column) : 0);
    };
    DocumentSection section{text(1), text(2)};
    auto position = static_cast<sqlite3_int64>(sections.size());
    // Rows must count up from 0 without a gap: with positions 0, 1, 3 the third row is refused, as
    // 2 was due.
    if (sqlite3_column_int64(select.get(), 0) != position ||
        sqlite3_column_int64(select.get(), 3) !=
            Checksum(position, section.kind, section.bytes.data(), section.bytes.size()))
      Fail("Damaged", path);
    sections.push_back(std::move(section));
  }
  // Below the limit, only SQLITE_DONE proves that the rows ended properly and not by a read error.
  // A file without sections counts as damaged as well.
  if (sections.empty() || (sections.size() < most && answer != SQLITE_DONE)) Fail("Damaged", path);
  return sections;
}
