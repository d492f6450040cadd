/*
 * Checks one fixed public key against two signatures of the same nine bytes, so the test makes no
 * keys and runs no other program. Each signature first has to pass and then has to fail once the
 * bytes, the comment, the key or its own text is altered.
 */
#include "minisign.h"

#include <gtest/gtest.h>

#include "digest.h"
#include "text.h"

using namespace tallowick;

namespace {

// Made with the minisign program for the bytes "tallowick".
constexpr std::string_view key =
    "untrusted comment: minisign public key BCD9770F5907B8AE\n"
    "RWSuuAdZD3fZvHUZagiL7YCt6xzPC+XRFk8cdZnDGEHWECe+jJTJWKxa\n";
constexpr std::string_view newer =
    "untrusted comment: signature from minisign secret key\n"
    "RUSuuAdZD3fZvEQDS5ZVSqJ6f5cpmLqGhQtAJlHiIuuK0Qi6kT3ovi1MLPiNrwcsoO3rFr5OqKYuvLQO1Vh0rZShCPcPZljLXgQ=\n"
    "trusted comment: release 1\n"
    "n2faxlWDbzUQUp0qgmMiHZr3Lse+0wkkLpxYHonD94ltU+XJnKGc2zwYHHA7yr2hxOqGAWYoDHD5G9fNBLUEAw==\n";
constexpr std::string_view older =
    "untrusted comment: signature from minisign secret key\n"
    "RWSuuAdZD3fZvHGyvaoyp4tmQ3c9rJsfyedQh2OxhA/Ir9/hlsjii46EK/eIXLXOYlWaSO+2/JlHIyVnds+5VcMNs3nQERmaPw4=\n"
    "trusted comment: release 1\n"
    "2w/uPtIlIxWZjcLns460t/ccqTF0+cM910pVt90fM/wK13SO7vAtpc7oHlQZFFDg69qfvF/5TxtAHZ0X7e3yAg==\n";

}  // namespace

TEST(Minisign, AcceptsOnlyTheSignedBytesAndComment) {
    for (const auto signature : {newer, older}) {
        EXPECT_TRUE(is_signed("tallowick", signature, key));
        // Both texts are also accepted when they are wrapped whole in Base64 once more, comment
        // lines included.
        EXPECT_TRUE(is_signed("tallowick", to_base64(signature), to_base64(key)));
        EXPECT_TRUE(is_signed("tallowick", signature, key, "release 1"));
        EXPECT_FALSE(is_signed("tallowick", signature, key, "release 2"));
        EXPECT_FALSE(is_signed("tallowicK", signature, key));
        // The trusted comment is signed too, so editing it fails even where no expected comment is
        // given.
        EXPECT_FALSE(is_signed("tallowick", replace_all(signature, "release 1", "release 2"), key));
        EXPECT_FALSE(is_signed("tallowick", signature, replace_all(key, "WKxa", "WKxb")));
        // 160 characters end inside the third line, so the signature of the trusted comment is
        // missing.
        EXPECT_FALSE(is_signed("tallowick", signature.substr(0, 160), key));
    }
    EXPECT_FALSE(is_signed("", "", ""));
}
