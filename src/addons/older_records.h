#pragma once

#include <vector>

#include "toc.h"
#include "tracked_addons.h"

namespace tallowick {

// Whether the first version of the program wrote this record, which then lacks the main folder, or the
// version before this one, which did not store the number at CurseForge.
bool is_older_record(const TrackedAddon& addon);

// Turns such records into today's. `all` are the client's folders. Those of an add-on may be missing now: its
// record then stays as it is.
std::vector<TrackedAddon> with_older_records(
    std::vector<TrackedAddon> tracked, const std::vector<TocInfo>& all);

}  // namespace tallowick
