#pragma once

#include <filesystem>

#include "sync_records.h"

namespace tallowick {

// The ledger tells what was taken from the companion's files, the spool holds what of it the server does not
// have yet. They are saved together: a ledger without its spool would lose records, a spool without its
// ledger would count them twice.
//
// The companion writes the ledger's name into its files, to each character and to each loot award. A record
// with another name was counted on another machine, or came with the settings of somebody else. The companion
// names its recordings, too, so that settings copied to another account go on from what was counted of the
// original.
class SyncStore {
public:
    // Throws a Failure when the ledger is there but cannot be read, as `spool` does. A damaged file counts as
    // empty, and stays beside the new one.
    explicit SyncStore(std::filesystem::path folder);

    // Both or neither. Throws a Failure.
    void save();

    CodexSyncLedger& ledger() { return ledger_.content; }
    // The spool is read when it is first asked for: it can have a hundred megabytes.
    CodexLocalSpool& spool();
    PendingRecords pending() const;

private:
    template <class Content>
    struct Loaded {
        Content content;
        bool isDamaged = false;  // the file did not read, and is kept aside before there is a new one
    };
    template <class Content>
    Loaded<Content> load(const char* name, const std::string& what) const;

    std::filesystem::path folder_;
    Loaded<CodexSyncLedger> ledger_;
    std::optional<Loaded<CodexLocalSpool>> spool_;
};

// The name of the ledger in the folder, which the companion's files repeat. Empty when there is no ledger,
// and nothing when it cannot be read.
std::optional<std::string> ledger_name(const std::filesystem::path& folder);

}  // namespace tallowick
