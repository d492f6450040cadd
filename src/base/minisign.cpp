/*
 * Checks minisign signatures with OpenSSL's Ed25519. is_signed() takes both texts apart into
 * lines, compares form, comment and key id, and only then verifies two signatures: one over the
 * content and one that ties the trusted comment to it. Every failure gives the same answer, false.
 */
#include "minisign.h"

#include <openssl/evp.h>

#include <memory>
#include <string>
#include <vector>

#include "digest.h"
#include "text.h"

namespace tallowick {
namespace {

// Decoded, a key has 2 + 8 + 32 = 42 bytes and a signature 2 + 8 + 64 = 74.
constexpr std::size_t nameSize = 2, keyIdSize = 8, keySize = 32, signatureSize = 64;

// The lines of one of minisign's files, which release manifests carry as Base64 of the whole.
std::vector<std::string> written_lines(std::string_view text) {
    // A bare key line can be valid Base64 too, so the decoded text is used only when it begins
    // like one of minisign's files.
    const auto unwrapped = from_base64(trim_ascii(text));
    const bool wrapped = unwrapped && unwrapped->starts_with("untrusted comment:");
    std::vector<std::string> lines;
    for (const auto line : split(wrapped ? std::string_view(*unwrapped) : text, '\n'))
        if (!trim_ascii(line).empty()) lines.emplace_back(trim_ascii(line));
    return lines;
}

bool verifies(std::string_view bytes, std::string_view signature, std::string_view key) {
    const auto data = [](std::string_view text) {
        return reinterpret_cast<const unsigned char*>(text.data());
    };
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> ed25519(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, data(key), key.size()), EVP_PKEY_free);
    // No digest is named in the call below, since Ed25519 takes the message itself in one piece.
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    return ed25519 && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, ed25519.get()) == 1 &&
           EVP_DigestVerify(context.get(), data(signature), signature.size(), data(bytes), bytes.size()) == 1;
}

std::string blake2b(std::string_view bytes) {
    std::string digest(64, '\0');
    EVP_Digest(bytes.data(),
        bytes.size(),
        reinterpret_cast<unsigned char*>(digest.data()),
        nullptr,
        EVP_blake2b512(),
        nullptr);
    return digest;
}

}  // namespace

bool is_signed(std::string_view bytes, std::string_view signature, std::string_view publicKey,
    std::optional<std::string_view> comment) {
    const auto keyLines = written_lines(publicKey);
    const auto lines = written_lines(signature);
    constexpr std::string_view commentMark = "trusted comment: ";
    // The four lines are the untrusted comment, the signature, the trusted comment and the
    // signature over that comment. Of the key's lines only the last is used, so its comment line
    // may be absent.
    if (keyLines.empty() || lines.size() != 4 || !lines[2].starts_with(commentMark)) return false;
    const auto signedFor = std::string_view(lines[2]).substr(commentMark.size());
    if (comment && signedFor != *comment) return false;

    // Text that is not Base64 becomes empty here; for the key and the signature, the length checks
    // below then refuse it.
    const auto key = from_base64(keyLines.back()).value_or("");
    const auto signedBytes = from_base64(lines[1]).value_or("");
    const auto signedComment = from_base64(lines[3]).value_or("");
    if (key.size() != nameSize + keyIdSize + keySize || !key.starts_with("Ed")) return false;
    if (signedBytes.size() != nameSize + keyIdSize + signatureSize) return false;
    // The id tells which key made the signature; with another one the verification need not be
    // tried.
    if (signedBytes.substr(nameSize, keyIdSize) != key.substr(nameSize, keyIdSize)) return false;

    const auto keyBytes = key.substr(nameSize + keyIdSize);
    const auto ownSignature = signedBytes.substr(nameSize + keyIdSize);
    const bool hashed = signedBytes.starts_with("ED");  // the newer form signs the digest
    if (!hashed && !signedBytes.starts_with("Ed")) return false;
    // The second signature covers the 64 raw bytes of the first, followed by the comment without
    // its mark. Without this check, the comment could be exchanged while the content still
    // verified.
    return verifies(hashed ? blake2b(bytes) : std::string(bytes), ownSignature, keyBytes) &&
           verifies(ownSignature + std::string(signedFor), signedComment, keyBytes);
}

}  // namespace tallowick
