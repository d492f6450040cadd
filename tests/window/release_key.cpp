#include "build_settings.h"

// The tests' public key, in place of the program's own. The secret key is in release.mjs.
const std::string_view tallowick::releaseKey =
    "untrusted comment: the release key of the tests\n"
    "RWRvZiB0ZXN0c7b6SnWWckMNOJRhCVnrfJXz4eW/DOViOwKv7D00RZI3\n";
