#pragma once

#include <filesystem>

#include "sync_records.h"

namespace tallowick {

// The ledger notes what was read from the companion's files. The spool has those data that the server does
// not have yet. They must be saved together: without the spool, records would be lost, and without the
// ledger, they would be counted twice.
//
// The companion writes the ledger's name into its files, for each character and each loot award. A record
// with another name was counted on another machine, or came with somebody else's settings. The companion's
// recordings have a name, too. So if settings are copied to another account, counting continues from the
// original.
class SyncStore {
public:
    // Throws a Failure if the ledger exists but cannot be read. So does `spool`. A damaged file counts as
    // empty and is kept beside the new one.
    explicit SyncStore(std::filesystem::path folder);

    // Saves the ledger and the spool together, or neither of them. Throws a Failure.
    void save();

    CodexSyncLedger& ledger() { return ledger_.content; }
    // The spool is only read when it is needed, because it can have a hundred megabytes.
    CodexLocalSpool& spool();
    PendingRecords pending() const;

private:
    template <class Content>
    struct Loaded {
        Content content;
        bool isDamaged = false;  // the file is damaged and must be kept before a new one is written
    };
    template <class Content>
    Loaded<Content> load(const char* name, const std::string& what) const;

    std::filesystem::path folder_;
    Loaded<CodexSyncLedger> ledger_;
    std::optional<Loaded<CodexLocalSpool>> spool_;
};

// The name of the ledger in the folder, which the companion's files also contain. An empty text if there is
// no ledger; nothing if it cannot be read.
std::optional<std::string> ledger_name(const std::filesystem::path& folder);

}  // namespace tallowick
