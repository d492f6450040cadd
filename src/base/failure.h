#pragma once

#include <stdexcept>
#include <string>

namespace tallowick {

// What a player is told when something did not work: one sentence, shown as it stands.
class Failure : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

}  // namespace tallowick
