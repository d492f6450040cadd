#include "digest.h"

#include <gtest/gtest.h>

#include <fstream>
#include <system_error>

#include "files.h"

using namespace tallowick;

TEST(Digest, OfTextAndOfAFileAgree) {
    const std::string text(1'000'000, 'a');
    const auto digest = "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0";
    EXPECT_EQ(sha256_hex(text), digest);

    const TemporaryFolder folder;
    const auto file = folder.path() / "digest";
    std::ofstream(file) << text;
    EXPECT_EQ(sha256_hex_of_file(file), digest);
    EXPECT_THROW(sha256_hex_of_file(folder.path() / "missing"), std::system_error);
    EXPECT_THROW(sha256_hex_of_file(folder.path()), std::system_error);
}

// Files are found by this number, so it must not change with an update.
TEST(Digest, ForFileNamesStaysWhatItWas) {
    EXPECT_EQ(fnv1a_hex(""), "cbf29ce484222325");
    EXPECT_EQ(fnv1a_hex("foobar"), "85944171f73967e8");
}

TEST(Base64, ReadsOnlyWhatItWrites) {
    struct {
        std::string_view bytes, text;
    } cases[] = {{"", ""},
        {"f", "Zg=="},
        {"fo", "Zm8="},
        {"foo", "Zm9v"},
        {"foob", "Zm9vYg=="},
        {"\xff\xfe\xfd", "//79"}};
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(to_base64(bytes), text);
        EXPECT_EQ(from_base64(text), bytes);
    }
    for (const auto* damaged :
        {"Zg", "Zg=", "Zh==", "Zm9=", "Zm 9v", "Zm9v\n", "__79", "====", "Z===", "=", "Zg==Zg=="})
        EXPECT_EQ(from_base64(damaged), std::nullopt) << damaged;
}
