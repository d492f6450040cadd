#include "sync_store.h"

#include "failure.h"
#include "file_stamps.h"
#include "new_file.h"
#include "spool.h"

namespace tallowick {
namespace {

constexpr const char* ledgerName = "codex_sync_ledger.json";
constexpr const char* spoolName = "codex_local_spool.json";

template <class Content>
Content load(const fs::path& path, const std::string& what, bool& isDamaged) {
    std::error_code error;
    const auto text = read_file(path, error);
    if (!text && error != std::errc::no_such_file_or_directory)
        throw Failure("Failed reading " + what + ": " + error.message());
    auto content = text ? try_read_json<Content>(*text) : Content{};
    isDamaged = !content;
    return content ? std::move(*content) : Content{};
}

template <class Content>
void write(NewFile& file, const Content& content) {
    JsonWriter writer(true, [&](std::string_view piece) { file.append(piece); });
    write_value(writer, content);
    file.append(writer.text());
}

void keep_aside(const fs::path& path, bool& isDamaged) {
    if (!isDamaged) return;
    if (const auto error = keep_damaged_file(path)) throw FileFailure(FileFailure::Step::write, path, error);
    isDamaged = false;
}

}  // namespace

SyncStore::SyncStore(fs::path folder)
    : folder_(std::move(folder)),
      ledger(load<CodexSyncLedger>(folder_ / ledgerName, "Codex sync ledger", ledgerIsDamaged_)) {}

CodexLocalSpool& SyncStore::spool() {
    if (!spool_) spool_ = load<CodexLocalSpool>(folder_ / spoolName, "local Codex spool", spoolIsDamaged_);
    return *spool_;
}

PendingRecords SyncStore::pending() {
    static MadeOfFiles<PendingRecords> known;
    return known.get(folder_ / spoolName, [this] { return count_pending(spool()); });
}

void SyncStore::save() {
    std::error_code error;
    fs::create_directories(folder_, error);
    if (error) throw Failure("Failed creating Codex spool dir: " + error.message());
    try {
        NewFile newSpool(folder_ / spoolName), newLedger(folder_ / ledgerName);
        write(newSpool, spool());
        write(newLedger, ledger);
        newSpool.finish();
        newLedger.finish();
        keep_aside(folder_ / spoolName, spoolIsDamaged_);
        keep_aside(folder_ / ledgerName, ledgerIsDamaged_);
        // A crash between the two repeats records rather than losing them.
        newSpool.keep();
        newLedger.keep();
    } catch (const FileFailure& failure) {
        throw Failure("Failed saving local Codex spool: " + std::string(failure.what()));
    }
}

}  // namespace tallowick
