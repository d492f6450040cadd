#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

namespace tallowick {

// Runs jobs one after another, in the order in which they were added, on a single thread. The thread lives as
// long as the program.
class Queue {
public:
    Queue();
    void add(std::function<void()> job);

private:
    void work();

    std::mutex lock_;
    std::condition_variable added_;
    std::deque<std::function<void()>> jobs_;
};

}  // namespace tallowick
