#pragma once

#include <array>
#include <atomic>
#include <exception>
#include <functional>
#include <semaphore>
#include <thread>
#include <utility>

namespace tallowick {

// Fills batches on another thread, ahead of whoever uses them. The batches take turns, so that their memory
// is used again. `fill` tells whether there is more; what it throws comes in place of its batch.
template <class Batch>
class ReadAhead {
public:
    explicit ReadAhead(std::function<bool(Batch&)> fill)
        : fill_(std::move(fill)), thread_([this] { fill_all(); }) {}

    ~ReadAhead() {
        stopped_ = true;
        free_.release();
        thread_.join();
    }

    // The next batch, which lives until the next call. Behind the last one there is none to ask for.
    Batch& next() {
        if (used_ != 0) free_.release();
        filled_.acquire();
        const auto at = used_++ % ahead;
        if (failures_[at]) std::rethrow_exception(failures_[at]);
        return batches_[at];
    }

private:
    static constexpr std::size_t ahead = 4;

    void fill_all() {
        bool more = true;
        for (std::size_t turn = 0; more; ++turn) {
            free_.acquire();
            if (stopped_) return;
            try {
                more = fill_(batches_[turn % ahead]);
            } catch (...) {
                failures_[turn % ahead] = std::current_exception();
                more = false;
            }
            filled_.release();
        }
    }

    std::function<bool(Batch&)> fill_;
    std::array<Batch, ahead> batches_;
    std::array<std::exception_ptr, ahead> failures_;
    std::size_t used_ = 0;
    std::counting_semaphore<2 * ahead> free_{ahead};
    std::counting_semaphore<2 * ahead> filled_{0};
    std::atomic<bool> stopped_ = false;
    std::thread thread_;  // the last member: it uses the others
};

}  // namespace tallowick
