#pragma once

#include <filesystem>

#include "sync_records.h"

namespace tallowick {

// The ledger tells what was taken from the companion's files, the spool holds what of it the server does not
// have yet. They are saved together: a ledger without its spool would lose records, a spool without its
// ledger would count them twice.
class SyncStore {
public:
    // Throws a Failure when the ledger is there but cannot be read, as `spool` does. A damaged file counts as
    // empty, and stays beside the new one.
    explicit SyncStore(std::filesystem::path folder);

    // Both or neither. Throws a Failure.
    void save();

    // The spool is read when it is first asked for: it can have a hundred megabytes.
    CodexLocalSpool& spool();
    PendingRecords pending();

private:
    std::filesystem::path folder_;
    bool ledgerIsDamaged_ = false, spoolIsDamaged_ = false;
    std::optional<CodexLocalSpool> spool_;

public:
    CodexSyncLedger ledger;  // after the members that reading it sets
};

}  // namespace tallowick
