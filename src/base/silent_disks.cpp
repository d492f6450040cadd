#include "silent_disks.h"

#include <mntent.h>
#include <sys/statvfs.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string_view>
#include <thread>
#include <vector>

namespace tallowick {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

// Whether another machine or program answers for such a file system.
bool is_played(std::string_view type) {
    constexpr std::string_view kinds[] = {"nfs", "cifs", "smb", "9p", "afs", "ceph", "autofs", "fuse."};
    const auto isOne = [&](std::string_view kind) { return type.starts_with(kind); };
    return type == "fuse" || (type != "fuse.portal" && std::ranges::any_of(kinds, isOne));
}

std::vector<fs::path> played_mounts() {
    const std::unique_ptr<FILE, int (*)(FILE*)> list(::setmntent("/proc/self/mounts", "r"), ::endmntent);
    std::vector<fs::path> mounts;
    while (const auto* mount = list ? ::getmntent(list.get()) : nullptr) {
        const std::string_view folder = mount->mnt_dir;
        if (is_played(mount->mnt_type) && !folder.starts_with("/proc/")) mounts.emplace_back(folder);
    }
    return mounts;
}

// Never destroyed: a thread that is held by a silent disk may come back at any time.
struct Questions {
    std::mutex lock;
    std::condition_variable answered;
    std::map<fs::path, Clock::time_point> open;  // when each question to a disk began
};
Questions& questions() {
    static auto& questions = *new Questions;
    return questions;
}

void ask(const fs::path& mount) {
    struct statvfs ignored;
    ::statvfs(mount.c_str(), &ignored);  // a stat could be answered from a cache, without the server
    const std::lock_guard guard(questions().lock);
    questions().open.erase(mount);
    questions().answered.notify_all();
}

}  // namespace

SilentDisks::SilentDisks() {
    constexpr std::chrono::seconds patience{1};
    static std::mutex reading;  // the list has one buffer for all threads
    std::unique_lock readingGuard(reading);
    const auto mounts = played_mounts();
    readingGuard.unlock();

    auto& [lock, answered, open] = questions();
    std::unique_lock guard(lock);
    auto latest = Clock::time_point::min();
    for (const auto& mount : mounts) {
        const auto [question, isNew] = open.try_emplace(mount, Clock::now());
        if (isNew) std::thread(ask, mount).detach();
        latest = std::max(latest, question->second);
    }
    const auto isOpen = [&](const fs::path& mount) { return open.contains(mount); };
    if (!mounts.empty())
        answered.wait_until(guard, latest + patience, [&] { return std::ranges::none_of(mounts, isOpen); });
    std::ranges::copy_if(mounts, std::inserter(mounts_, mounts_.end()), isOpen);
}

void SilentDisks::wait_for_one() const {
    auto& [lock, answered, open] = questions();
    std::unique_lock guard(lock);
    const auto isOpen = [&](const fs::path& mount) { return open.contains(mount); };
    answered.wait(guard, [&] { return !std::ranges::all_of(mounts_, isOpen); });
}

// The path is followed step by step, since the system would touch the disk to tell where it leads.
bool SilentDisks::hold(const fs::path& path) const {
    constexpr int mostLinks = 40;
    if (mounts_.empty()) return false;
    fs::path folder;
    std::deque<fs::path> ahead(path.begin(), path.end());
    for (int links = 0; !ahead.empty() && links != mostLinks;) {
        auto next = (folder / ahead.front()).lexically_normal();
        if (!next.has_filename()) next = next.parent_path();
        ahead.pop_front();
        if (mounts_.contains(next)) return true;
        std::error_code isNoLink;
        const auto target = fs::read_symlink(next, isNoLink);
        if (isNoLink) {
            folder = std::move(next);
        } else {
            ahead.insert(ahead.begin(), target.begin(), target.end());
            ++links;
        }
    }
    return false;
}

}  // namespace tallowick
