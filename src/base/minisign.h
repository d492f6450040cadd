#pragma once

#include <string_view>

namespace tallowick {

// Whether a minisign signature, in the older or the newer form, belongs to these bytes and was made with the
// secret half of the public key. Key and signature are the texts of minisign's files, as they are or as
// Base64.
bool is_signed(std::string_view bytes, std::string_view signature, std::string_view publicKey);

}  // namespace tallowick
