#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "record.h"

namespace tallowick {

// What can be told: its name, and the type of what it carries. Each stands beside that type, and all of them
// in the table beside the commands.
template <class Payload>
struct Event {
    std::string_view name;
};

// Tells whoever shows the program that something happened: the page, or a test that reads lines.
class Events {
public:
    using Sink = std::function<void(std::string_view name, std::string payload)>;

    explicit Events(Sink sink) : sink_(std::move(sink)) {}

    // Sends the event with its payload as compact JSON. May be called from any thread; never fails.
    template <class Payload>
    void emit(const Event<Payload>& event, const std::type_identity_t<Payload>& payload) const {
        sink_(event.name, write_json(payload));
    }

private:
    Sink sink_;
};

}  // namespace tallowick
