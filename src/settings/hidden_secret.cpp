/*
 * Replaces a stored secret with a fixed row of dots, which does not give away its length, and
 * decides from the text that comes back which secret to store.
 */
#include "hidden_secret.h"

#include "text.h"

namespace tallowick {

std::optional<std::string> hide_secret(const std::optional<std::string>& kept) {
    return kept ? std::optional<std::string>("••••••••••••") : std::nullopt;
}

std::optional<std::string> read_hidden_secret(
    const std::optional<std::string>& sent, const std::optional<std::string>& kept) {
    if (!sent) return std::nullopt;
    // With "abc" kept, "••• xyz" gives "xyz", "•••" gives "abc", and an empty field gives no
    // secret.
    const auto without_dots = replace_all(*sent, "•", "");
    const auto secret = trim(without_dots);
    if (!secret.empty()) return std::string(secret);
    return without_dots == *sent ? std::nullopt : kept;
}

}  // namespace tallowick
