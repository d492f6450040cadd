#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "record.h"

namespace tallowick {

// Tells whoever shows the program that something happened: the page, or a test that reads lines.
class Events {
public:
    using Sink = std::function<void(std::string_view name, std::string payload)>;

    explicit Events(Sink sink) : sink_(std::move(sink)) {}

    // Sends the event with its payload as compact JSON. May be called from any thread; never fails.
    template <class Payload>
    void emit(std::string_view name, const Payload& payload) const {
        sink_(name, write_json(payload));
    }

private:
    Sink sink_;
};

}  // namespace tallowick
