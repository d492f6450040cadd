#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "clock.h"
#include "curseforge_records.h"

namespace tallowick {

// What a check for updates told of CurseForge's projects. Each question takes its time there and counts, so
// an installation that follows within minutes does not ask again.
class CheckedProjects {
public:
    struct Project {
        CfMod mod;
        std::vector<CfFile> files;  // the newest ones for each game

        const CfFile* file(std::uint32_t id) const;
    };
    using Clock = SleeplessClock;
    explicit CheckedProjects(std::function<Clock::time_point()> now = Clock::now) : now_(std::move(now)) {}

    void note(Project project);
    std::shared_ptr<const Project> find(std::uint32_t project);  // nothing when it is not known any more
    void forget(std::uint32_t project);                          // for what has turned out to be out of date

private:
    struct Told {
        std::shared_ptr<const Project> project;
        Clock::time_point at;
    };
    const std::function<Clock::time_point()> now_;
    std::mutex lock_;
    std::map<std::uint32_t, Told> told_;  // guarded by the lock
};

}  // namespace tallowick
