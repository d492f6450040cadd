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

// The answers about CurseForge's projects from the last check for updates. Requests are slow and limited. So
// an installation some minutes later uses these answers.
class CheckedProjects {
public:
    struct Project {
        CfMod mod;
        std::vector<CfFile> files;  // the newest files for each game

        const CfFile* file(std::uint32_t id) const;
    };
    using Clock = SleeplessClock;
    explicit CheckedProjects(std::function<Clock::time_point()> now = Clock::now) : now_(std::move(now)) {}

    void note(Project project);
    std::shared_ptr<const Project> find(std::uint32_t project);  // empty if the answer is too old
    // Called if an answer turned out to be out of date.
    void forget(std::uint32_t project);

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
