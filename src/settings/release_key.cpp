#include "build_settings.h"

// The key is alone in this file, so that the tests can build a program with their own key.
const std::string_view tallowick::releaseKey = TALLOWICK_RELEASE_KEY;
