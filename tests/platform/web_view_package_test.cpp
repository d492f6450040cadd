/*
 * Checks the advice for installing WebKitGTK that is derived from the text of a Linux system's
 * os-release file.
 */
#include "linux/web_view_package.h"

#include <gmock/gmock.h>

using namespace tallowick;
using testing::HasSubstr;

TEST(WebViewPackage, IsThatOfThePlayersSystem) {
    // A system's own ID goes before what it resembles: bazzite is like fedora but needs another
    // command. Names may have double, single or no quotes, and an unknown system gets general
    // advice.
    struct {
        const char* osRelease;
        const char* advice;
    } cases[] = {
        {"PRETTY_NAME=\"Debian GNU/Linux 13 (trixie)\"\nID=debian\n", "the package libwebkit2gtk-4.1-0 and"},
        {"ID=linuxmint\nID_LIKE=\"ubuntu debian\"\n", "the package libwebkit2gtk-4.1-0 and"},
        {"ID=nobara\nID_LIKE=\"rhel centos fedora\"\nVERSION_ID=43", "the package webkit2gtk4.1 and"},
        {"ID_LIKE=arch\nID='cachyos'\n", "the package webkit2gtk-4.1 and"},
        {"ID=\"opensuse-tumbleweed\"\nID_LIKE=\"opensuse suse\"\n", "the package libwebkit2gtk-4_1-0 and"},
        {"ID=bazzite\nID_LIKE=\"fedora\"\n", "rpm-ostree install webkit2gtk4.1"},
        {"ID=steamos\nID_LIKE=arch\n", "read-only"},
        {"ID=gentoo\n", "WebKitGTK with the API 4.1"},
        {"", "WebKitGTK with the API 4.1"},
    };
    for (const auto& [osRelease, advice] : cases)
        EXPECT_THAT(how_to_get_web_view(osRelease), HasSubstr(advice)) << osRelease;
}
