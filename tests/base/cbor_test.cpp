#include "cbor.h"

#include <gmock/gmock.h>

namespace tallowick {
namespace {

std::string bytes(std::initializer_list<int> values) {
    std::string bytes;
    for (const int value : values) bytes += static_cast<char>(value);
    return bytes;
}

TEST(Cbor, ReadsNumbersOfEveryKind) {
    struct {
        std::string item;
        std::optional<std::uint64_t> number;
    } cases[] = {
        {bytes({0x18, 0x7D}), 125},
        {bytes({0x1B, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}), 18446744073709551615u},
        {bytes({0xF9, 0x41, 0x00}), 3},              // 2.5
        {bytes({0xFA, 0x40, 0x19, 0x99, 0x9A}), 2},  // 2.4
        {bytes({0xF9, 0x80, 0x00}), 0},              // -0.0
        {bytes({0xC1, 0x05}), 5},                    // a value with a tag
        {bytes({0xF9, 0xBC, 0x00}), std::nullopt},   // -1.0
        {bytes({0xF9, 0x7C, 0x00}), std::nullopt},   // an infinite number
        {bytes({0x20}), std::nullopt},               // -1
        {bytes({0x19, 0x01}), std::nullopt},         // the data end too early
        {"", std::nullopt},
    };
    for (const auto& [item, number] : cases) EXPECT_EQ(CborReader(item).cbor_read_number(), number);
}

TEST(Cbor, ReadsTextsWholeAndInPieces) {
    const auto pieces = bytes({0x7F, 0x61, 'a', 0x62, 'b', 'c', 0xFF});
    EXPECT_EQ(CborReader(pieces).cbor_read_text(), "abc");
    EXPECT_EQ(CborReader(bytes({0x19, 0x30, 0x39})).cbor_read_text(), "12345");
    EXPECT_EQ(CborReader(bytes({0x7F, 0x41, 'a', 0xFF})).cbor_read_text(), std::nullopt);
    EXPECT_EQ(CborReader(bytes({0x45, 'a'})).cbor_read_text(), std::nullopt);
}

TEST(Cbor, SkipsWhatIsWholeAndNothingElse) {
    EXPECT_TRUE(
        CborReader(bytes({0x9F, 0xA1, 0x01, 0x82, 0xF6, 0xC1, 0x02, 0xBF, 0xFF, 0xFF})).cbor_skip_item());
    EXPECT_FALSE(CborReader(bytes({0x5B, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF})).cbor_skip_item());
    EXPECT_FALSE(CborReader(bytes({0x9B, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF})).cbor_skip_item());
    EXPECT_TRUE(CborReader(std::string(200, '\x81') + '\x01').cbor_skip_item());
    EXPECT_FALSE(CborReader(std::string(1 << 20, '\x81')).cbor_skip_item());  // lists in lists
}

}  // namespace
}  // namespace tallowick
