#include "gzip.h"

#include <gtest/gtest.h>

namespace tallowick {
namespace {

TEST(Gzip, GivesBackWhatWasPackedUpToALimit) {
    const std::string text(100'000, 'a');
    const auto stream = to_gzip(text, 9);
    EXPECT_LT(stream.size(), 1000);
    EXPECT_EQ(from_gzip(stream, text.size()), text);
    EXPECT_EQ(from_gzip(stream, text.size() - 1), std::nullopt);
    EXPECT_EQ(from_gzip(to_gzip("", 1), 0), "");
    for (std::size_t size = 0; size != stream.size(); ++size)
        EXPECT_EQ(from_gzip(std::string_view(stream).substr(0, size), 1 << 20), std::nullopt) << size;
}

}  // namespace
}  // namespace tallowick
