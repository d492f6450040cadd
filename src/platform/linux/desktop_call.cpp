#include "desktop_call.h"

namespace tallowick {

bool call_desktop(const char* service, const char* path, const char* method, GVariant* arguments) {
    constexpr int patience = 5000;  // milliseconds: the desktop may have to start that part first
    g_autoptr(GVariant) kept = g_variant_ref_sink(arguments);
    g_autoptr(GDBusConnection) bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!bus) return false;
    // clang-format off
    g_autoptr(GVariant) answer = g_dbus_connection_call_sync(bus, service, path, service, method, kept, nullptr,
        G_DBUS_CALL_FLAGS_NONE, patience, nullptr, nullptr);
    // clang-format on
    return answer != nullptr;
}

}  // namespace tallowick
