#include "yaml.h"

#include <gtest/gtest.h>

namespace tallowick {

// The form that most launchers' library writes: long lines are divided, and letters of other alphabets are
// escaped.
TEST(Yaml, ReadsTheTextsOfSettings) {
    constexpr std::string_view settings = R"(---
# Written by hand
game:
  args: ''
  exe: "/home/maerwyn/\u0418\u0433\u0440\u044B/drive_c/Program Files (x86)/Battle.net/Battle.net\
    \ Launcher.exe"

  prefix: /home/maerwyn/Games/a long folder name with many words that goes on/and
    on and on/battlenet
name: 'Battle.net: ''old'' # 1'
script:
  game:
    prefix: $GAMEDIR
slug: battlenet  # by hand
emoji: "\U0001F43B\x21")";
    struct {
        std::initializer_list<std::string_view> path;
        std::optional<std::string> text;
    } cases[] = {
        {{"game", "exe"},
            "/home/maerwyn/Игры/drive_c/Program Files (x86)/Battle.net/Battle.net Launcher.exe"},
        {{"game", "prefix"},
            "/home/maerwyn/Games/a long folder name with many words that goes on/and on and on/battlenet"},
        {{"game", "args"}, ""},
        {{"name"}, "Battle.net: 'old' # 1"},
        {{"slug"}, "battlenet"},
        {{"emoji"}, "🐻!"},
        {{"script", "game", "prefix"}, "$GAMEDIR"},
        {{"prefix"}, std::nullopt},
        {{"game", "slug"}, std::nullopt},
        {{"nam"}, std::nullopt},
    };
    for (const auto& [path, text] : cases) EXPECT_EQ(yaml_text(settings, path), text) << *path.begin();
    for (std::size_t length = 0; length != settings.size(); ++length) {
        // A file that was cut off can still be read up to that place.
        yaml_text(settings.substr(0, length), {"game", "exe"});
        yaml_text(settings.substr(0, length), {"emoji"});
    }
}

}  // namespace tallowick
