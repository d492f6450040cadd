/*
 * Keeps the ledger and the spool as two JSON files that change as a pair. The ledger is read at
 * once, the spool only when it is asked for, and a save needs both because it writes both anew.
 * New contents first go to files with names of their own. Two renames then put them in place, the
 * spool's before the ledger's, and the constructor relies on that order to finish a save that was
 * cut short.
 */
#include "sync_store.h"

#include "damaged_files.h"
#include "failure.h"
#include "new_file.h"
#include "people.h"
#include "spool.h"

namespace tallowick {
namespace {

constexpr const char* ledgerName = "codex_sync_ledger.json";
constexpr const char* spoolName = "codex_local_spool.json";
constexpr const char* nextLedgerName = "codex_sync_ledger.json.next";
constexpr const char* nextSpoolName = "codex_local_spool.json.next";

struct LedgerName {
    std::string id;
};

constexpr auto describe(Type<LedgerName>) { return record(field<&LedgerName::id>(or_default)); }

template <class Content>
void write(NewFile& file, const Content& content) {
    JsonWriter writer(true, [&](std::string_view piece) { file.append(piece); });
    write_value(writer, content);
    file.append(writer.text());
}

void rename_or_fail(const fs::path& file, const fs::path& target) {
    if (const auto error = rename_for_good(file, target))
        throw FileFailure(FileFailure::Step::write, target, error);
}

// The mark must be cleared, or the next save would set aside the good file that this one writes.
void keep_aside(const fs::path& path, bool& isDamaged) {
    if (!isDamaged) return;
    if (const auto error = keep_damaged_file(path)) throw FileFailure(FileFailure::Step::write, path, error);
    isDamaged = false;
}

}  // namespace

template <class Content>
SyncStore::Loaded<Content> SyncStore::load(const char* name, const std::string& what) const {
    std::error_code error;
    const auto text = read_file(folder_ / name, error);
    // A missing file is a fresh start and gives empty content that is not damaged. Other read
    // errors must stop here, because a later save would replace a file that may be intact.
    if (!text && error != std::errc::no_such_file_or_directory)
        throw Failure("Failed reading " + what + ": " + error.message());
    auto content = text ? try_read_json<Content>(*text) : Content{};
    const bool isDamaged = !content;
    return {isDamaged ? Content{} : std::move(*content), isDamaged};
}

SyncStore::SyncStore(fs::path folder) : folder_(std::move(folder)) {
    // The process may have been killed between the last two steps of `save`.
    std::error_code error;
    // If both new files are there, no rename was done and the old pair still counts. A new ledger
    // alone means that the spool already has its final name and only the ledger's rename is left.
    const bool isHalfSaved =
        fs::exists(folder_ / nextLedgerName, error) && !fs::exists(folder_ / nextSpoolName, error);
    if (isHalfSaved) error = rename_for_good(folder_ / nextLedgerName, folder_ / ledgerName);
    if (isHalfSaved && error) throw Failure("Failed reading Codex sync ledger: " + error.message());
    ledger_ = load<CodexSyncLedger>(ledgerName, "Codex sync ledger");
}

CodexLocalSpool& SyncStore::spool() {
    if (!spool_) {
        spool_ = load<CodexLocalSpool>(spoolName, "local Codex spool");
        mend_older_spool(spool_->content, ledger());
    }
    return spool_->content;
}

PendingRecords SyncStore::pending() const {
    return spool_ ? count_pending(spool_->content) : ledger_.content.pending.value_or(PendingRecords());
}

void SyncStore::save() {
    std::error_code error;
    fs::create_directories(folder_, error);
    if (error) throw Failure("Failed creating Codex spool dir: " + error.message());
    // This also loads the spool, so `spool_` is set for the lines below. The count must be in the
    // ledger before that is written, because `pending` answers from it until the spool is loaded.
    ledger_.content.pending = count_pending(spool());
    try {
        NewFile newSpool(folder_ / nextSpoolName), newLedger(folder_ / nextLedgerName);
        write(newSpool, spool());
        write(newLedger, ledger_.content);
        newSpool.finish();
        newLedger.finish();
        keep_aside(folder_ / spoolName, spool_->isDamaged);
        keep_aside(folder_ / ledgerName, ledger_.isDamaged);
        newSpool.keep();
        newLedger.keep();
        // As soon as the spool has its final name, the ledger counts, too. After a crash, the constructor
        // gives the ledger its final name.
        rename_or_fail(folder_ / nextSpoolName, folder_ / spoolName);
        rename_or_fail(folder_ / nextLedgerName, folder_ / ledgerName);
    } catch (const FileFailure& failure) {
        throw Failure("Failed saving local Codex spool: " + std::string(failure.what()));
    }
}

std::optional<std::string> ledger_name(const fs::path& folder) {
    std::error_code error;
    const auto text = read_file(folder / ledgerName, error);
    if (!text) return error == std::errc::no_such_file_or_directory ? std::optional("") : std::nullopt;
    const auto ledger = try_read_json<LedgerName>(*text);
    // A ledger without a name gives an empty text, like a missing one, but a damaged ledger gives
    // nothing.
    return ledger ? std::optional(ledger->id) : std::nullopt;
}

}  // namespace tallowick
