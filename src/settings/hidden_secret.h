#pragma once

#include <optional>
#include <string>

namespace tallowick {

// The page never sees a secret that is kept, only dots in its place. What it sends back is the secret to
// keep: dots stand for the old one, unless a new one was pasted beside them.
std::optional<std::string> hide_secret(const std::optional<std::string>& kept);
std::optional<std::string> read_hidden_secret(
    const std::optional<std::string>& sent, const std::optional<std::string>& kept);

}  // namespace tallowick
