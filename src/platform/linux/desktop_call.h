#pragma once

#include <gio/gio.h>

namespace tallowick {

// Asks a part of the desktop over the message bus to do something. Its interface has the name of the service.
// Takes the arguments. False when nobody is there or it fails.
bool call_desktop(const char* service, const char* path, const char* method, GVariant* arguments);

}  // namespace tallowick
