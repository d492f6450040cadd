#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <memory>
#include <system_error>

#include "files.h"
#include "system.h"

// A protected secret is a fresh nonce, the AES-256-GCM ciphertext and its tag. The key is a random file that
// only the user can read; it lives apart from the settings, so that copied settings carry no readable secret.

namespace tallowick {

namespace {

constexpr int keySize = 32, nonceSize = 12, tagSize = 16;

using Key = std::array<unsigned char, keySize>;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

[[noreturn]] void fail(const fs::path& path) {
    throw std::system_error(errno, std::generic_category(), path.string());
}

void fill_randomly(unsigned char* bytes, int size) {
    if (RAND_bytes(bytes, size) != 1) {
        throw std::system_error(std::make_error_code(std::errc::io_error), "no random numbers");
    }
}

fs::path key_path() { return data_home() / "tallowick" / "secret.key"; }

std::optional<Key> read_key() {
    Key key;
    const int file = open(key_path().c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return std::nullopt;
    const bool whole = read(file, key.data(), key.size()) == keySize;
    close(file);
    return whole ? std::optional(key) : std::nullopt;
}

// Two processes may make the first key at once: whoever links first wins, and both read that one. A damaged
// key is useless, so it is replaced. A key file that just cannot be opened now stays, since it may be
// readable later.
Key make_key() {
    const fs::path path = key_path();
    if (OpenFile(path, O_RDONLY).number < 0 && errno != ENOENT) fail(path);
    std::error_code ignored;
    fs::create_directories(path.parent_path().parent_path(), ignored);
    if (mkdir(path.parent_path().c_str(), 0700) != 0 && errno != EEXIST) fail(path.parent_path());

    Key key;
    fill_randomly(key.data(), keySize);
    std::string draft = path.string() + ".XXXXXX";
    const int file = mkostemp(draft.data(), O_CLOEXEC);  // made with mode 0600
    if (file < 0) fail(path);
    const bool written = write(file, key.data(), key.size()) == keySize && fsync(file) == 0;
    close(file);
    if (written && link(draft.c_str(), path.c_str()) != 0 && !read_key()) rename(draft.c_str(), path.c_str());
    unlink(draft.c_str());
    if (const auto stored = read_key()) return *stored;
    throw std::system_error(std::make_error_code(std::errc::io_error), path.string());
}

Cipher cipher() { return {EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free}; }

}  // namespace

std::string protect_secret(std::string_view secret) {
    const auto stored = read_key();
    const Key key = stored ? *stored : make_key();
    std::string result(nonceSize + secret.size() + tagSize, '\0');
    auto* bytes = reinterpret_cast<unsigned char*>(result.data());
    fill_randomly(bytes, nonceSize);

    int length = 0;
    const auto context = cipher();
    const bool done =
        EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, key.data(), bytes) == 1 &&
        EVP_EncryptUpdate(context.get(),
            bytes + nonceSize,
            &length,
            reinterpret_cast<const unsigned char*>(secret.data()),
            int(secret.size())) == 1 &&
        EVP_EncryptFinal_ex(context.get(), bytes + nonceSize + length, &length) == 1 &&
        EVP_CIPHER_CTX_ctrl(
            context.get(), EVP_CTRL_GCM_GET_TAG, tagSize, bytes + nonceSize + secret.size()) == 1;
    if (!done) throw std::system_error(std::make_error_code(std::errc::io_error), "encryption failed");
    return result;
}

std::optional<std::string> unprotect_secret(std::string_view protectedBytes) {
    const auto key = read_key();
    if (!key || protectedBytes.size() < nonceSize + tagSize) return std::nullopt;
    std::string bytes(protectedBytes);
    auto* nonce = reinterpret_cast<unsigned char*>(bytes.data());
    const int size = int(bytes.size()) - nonceSize - tagSize;
    std::string secret(size, '\0');

    int length = 0;
    auto* out = reinterpret_cast<unsigned char*>(secret.data());
    const auto context = cipher();
    const bool genuine =
        EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, key->data(), nonce) == 1 &&
        EVP_DecryptUpdate(context.get(), out, &length, nonce + nonceSize, size) == 1 &&
        EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, tagSize, nonce + nonceSize + size) == 1 &&
        EVP_DecryptFinal_ex(context.get(), out + length, &length) == 1;
    return genuine ? std::optional(std::move(secret)) : std::nullopt;
}

}  // namespace tallowick
