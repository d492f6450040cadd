/*
 * Keeps answers by project number under one lock; lookups hand out shared ownership, so a caller's
 * project survives being replaced, expired or forgotten.
 */
#include "checked_projects.h"

#include <algorithm>

namespace tallowick {

const CfFile* CheckedProjects::Project::file(std::uint32_t id) const {
    const auto found = std::ranges::find(files, id, &CfFile::id);
    return found == files.end() ? nullptr : &*found;
}

void CheckedProjects::note(Project project) {
    const std::lock_guard guard(lock_);
    // Taken out first, since the next statement moves the project away.
    const auto id = project.mod.id;
    told_[id] = {std::make_shared<const Project>(std::move(project)), now_()};
}

std::shared_ptr<const CheckedProjects::Project> CheckedProjects::find(std::uint32_t project) {
    constexpr std::chrono::minutes lifetime{10};
    const std::lock_guard guard(lock_);
    // Each lookup clears every expired entry, not only the wanted one; at exactly ten minutes an
    // entry still counts.
    std::erase_if(told_, [&](const auto& entry) { return now_() - entry.second.at > lifetime; });
    const auto found = told_.find(project);
    return found == told_.end() ? nullptr : found->second.project;
}

void CheckedProjects::forget(std::uint32_t project) {
    const std::lock_guard guard(lock_);
    told_.erase(project);
}

}  // namespace tallowick
