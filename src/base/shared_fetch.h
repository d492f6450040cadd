#pragma once

#include <chrono>
#include <future>
#include <mutex>
#include <utility>

namespace tallowick {

// A value from outside that is fetched once for many callers: those who ask while it is on its way wait for
// the same answer. A failed fetch throws in everyone who waited, and the next caller tries again.
template <class Value>
class SharedFetch {
public:
    // Returns the kept value if `usable` accepts it, else the result of `fetch`. No lock is held while that
    // runs.
    template <class Usable, class Fetch>
    Value get(Usable usable, Fetch fetch) {
        std::promise<Value> promise;
        {
            std::unique_lock lock(lock_);
            if (value_.valid() && (!arrived() || usable(value_.get()))) {
                const auto shared = value_;
                lock.unlock();
                return shared.get();
            }
            value_ = promise.get_future().share();
        }
        try {
            Value value = fetch();
            promise.set_value(value);
            return value;
        } catch (...) {
            std::lock_guard lock(lock_);
            value_ = {};
            promise.set_exception(std::current_exception());
            throw;
        }
    }

    // Replaces the kept value, if there is one, by `change(value)`.
    template <class Change>
    void replace(Change change) {
        std::lock_guard lock(lock_);
        if (!value_.valid() || !arrived()) return;
        std::promise<Value> promise;
        promise.set_value(change(value_.get()));
        value_ = promise.get_future().share();
    }

private:
    bool arrived() const { return value_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }

    std::mutex lock_;
    std::shared_future<Value> value_;
};

}  // namespace tallowick
