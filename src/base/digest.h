#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace tallowick {

// SHA-256 of bytes that arrive piece by piece.
class Sha256 {
public:
    Sha256();
    ~Sha256();
    void update(std::string_view bytes);
    // The digest as lower-case hexadecimal. Ends the object's use.
    std::string finish_hex();

private:
    struct Context;
    std::unique_ptr<Context> context_;
};

std::string sha256_hex(std::string_view bytes);

// Reads the file in pieces. Throws std::system_error when it cannot be read.
std::string sha256_hex_of_file(const std::filesystem::path& file);

// A short digest, for the names of files that belong to something with a long name.
std::string fnv1a_hex(std::string_view text);

// Two lower-case digits a byte.
std::string to_hex(std::string_view bytes);

// Standard alphabet with padding, on one line.
std::string to_base64(std::string_view bytes);

// Takes only what to_base64 can have written: full padding, no white space, unused bits zero.
std::optional<std::string> from_base64(std::string_view text);

// Unguessable bytes from the system.
std::string random_bytes(std::size_t count);

}  // namespace tallowick
