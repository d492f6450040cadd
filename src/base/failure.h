#pragma once

#include <stdexcept>
#include <string>

namespace tallowick {

// What a player is told when something did not work: one sentence, shown as it stands.
class Failure : public std::runtime_error {
public:
    // For code that acts on the reason, so that it need not read the sentence.
    enum class Kind { other, offline, missing, refused, called_off, no_copy, game_gone };

    explicit Failure(const std::string& sentence, Kind kind = Kind::other)
        : std::runtime_error(sentence), kind(kind) {}

    Kind kind;
};

}  // namespace tallowick
