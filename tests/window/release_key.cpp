#include "build_settings.h"

// Takes the place of the program's own key. Its secret half is in release.mjs.
const std::string_view tallowick::releaseKey =
    "untrusted comment: the release key of the tests\n"
    "RWRvZiB0ZXN0c7b6SnWWckMNOJRhCVnrfJXz4eW/DOViOwKv7D00RZI3\n";
