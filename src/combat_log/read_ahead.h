#pragma once

#include <array>
#include <atomic>
#include <exception>
#include <functional>
#include <semaphore>
#include <thread>
#include <utility>

namespace tallowick {

// Prepares batches on another thread, before they are needed. The batches are used in turn, so that their
// memory is used again. `fill` returns whether there are more. If it throws, the exception comes in place of
// its batch.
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

    // Returns the next batch, which is valid until the next call. Must not be called after the last one.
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
    std::thread thread_;  // must be the last member, because its thread uses the others
};

}  // namespace tallowick
