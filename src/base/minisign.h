#pragma once

#include <optional>
#include <string_view>

namespace tallowick {

// Whether a minisign signature, in the older or the newer form, belongs to these bytes and was made with the
// secret half of the public key. Key and signature are the texts of minisign's files, as they are or as
// Base64. With a comment, the signature must have been made for that one (minisign's option -t).
bool is_signed(std::string_view bytes, std::string_view signature, std::string_view publicKey,
    std::optional<std::string_view> comment = std::nullopt);

}  // namespace tallowick
