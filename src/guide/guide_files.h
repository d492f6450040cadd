#pragma once

#include "guide_store.h"

// The files that the companion's guide module loads. These functions are called with the store's lock held.
namespace tallowick {

fs::path companion_guide_folder(const WowClient& client);

struct CompanionGuideFiles {
    bool loaded = false;   // the game will load the data file
    bool current = false;  // which holds the active guide
};
CompanionGuideFiles look_at_companion_guide(GuideStore& guide, const WowClient& client);
// The files that it looks at.
void add_companion_guide_files(FileStamps& stamps, const WowClient& client);

// Writes the guide and its characters' progress. Without the module's folder there is nothing to do. Throws a
// Failure.
void write_companion_guide_files(GuideStore& guide, const WowClient& client);
// The same for a client, if it has the module. What fails is written another time.
void update_companion_guide_files(GuideStore& guide, const ChosenClient& client);

// Writes the progress alone, as after every change of it, unless the guide is missing too.
void sync_companion_guide_files(GuideStore& guide, const ChosenClient& client);

}  // namespace tallowick
