#pragma once

#include <optional>
#include <string>

namespace tallowick {

// The page never gets a stored secret, only dots in its place. When the page sends the field back, dots mean
// that the old secret is kept. If the player pasted a new secret beside the dots, that one is stored.
std::optional<std::string> hide_secret(const std::optional<std::string>& kept);
std::optional<std::string> read_hidden_secret(
    const std::optional<std::string>& sent, const std::optional<std::string>& kept);

}  // namespace tallowick
