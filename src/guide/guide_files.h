#pragma once

#include "guide_store.h"

// Writes the files that the companion's guide module loads. These functions are called while the store's lock
// is held.
namespace tallowick {

fs::path companion_guide_folder(const WowClient& client);

struct CompanionGuideFiles {
    bool loaded = false;   // the game can load the data file
    bool current = false;  // the data file has the active guide
};
CompanionGuideFiles look_at_companion_guide(GuideStore& guide, const WowClient& client);
// Adds the files that look_at_companion_guide() reads.
void add_companion_guide_files(FileStamps& stamps, const WowClient& client);

// Writes the guide and its characters' progress. Does nothing if the module is not installed. Throws a
// Failure.
void write_companion_guide_files(GuideStore& guide, const WowClient& client);
// Writes the guide and its progress for a client that has the module. If writing fails, it is tried again
// later.
void update_companion_guide_files(GuideStore& guide, const ChosenClient& client);

// Writes only the progress, as after every change of it. If the guide's file is missing, it is written as
// well.
void sync_companion_guide_files(GuideStore& guide, const ChosenClient& client);

}  // namespace tallowick
