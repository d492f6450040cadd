#include "build_settings.h"

// Alone in its file, so that a program of the tests can be linked with a key of theirs.
const std::string_view tallowick::releaseKey = TALLOWICK_RELEASE_KEY;
