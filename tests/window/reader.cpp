// Listens like a screen reader, and prints what it hears as one line of JSON each: the messages that a
// program announces, and the name of what gets the keyboard focus.

#include <gio/gio.h>

#include <iostream>
#include <string>
#include <string_view>
#include <vector>

#include "record.h"

namespace {

constexpr const char* listed = "org.a11y.atspi.Registry";
constexpr const char* events = "org.a11y.atspi.Event.Object";

void tell(const std::string& kind, const char* text) {
    std::cout << tallowick::write_json(std::vector<std::string>{kind, text}) << std::endl;
}

GVariant* ask(GDBusConnection* bus, const char* owner, const char* path, const char* interface,
    const char* method, GVariant* arguments) {
    return g_dbus_connection_call_sync(bus,
        owner,
        path,
        interface,
        method,
        arguments,
        nullptr,
        G_DBUS_CALL_FLAGS_NONE,
        -1,
        nullptr,
        nullptr);
}

// Screen readers have a bus of their own. The session's bus tells where, and starts it.
GDBusConnection* connect() {
    g_autoptr(GDBusConnection) session = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!session) return nullptr;
    g_autoptr(GVariant) answer =
        ask(session, "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", nullptr);
    if (!answer) return nullptr;
    const char* address = nullptr;
    g_variant_get(answer, "(&s)", &address);
    constexpr auto asClient = GDBusConnectionFlags(
        G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT | G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    return g_dbus_connection_new_for_address_sync(address, asClient, nullptr, nullptr, nullptr);
}

void hear(GDBusConnection* bus, const char* sender, const char* path, const char*, const char* signal,
    GVariant* arguments, gpointer) {
    const char* detail = nullptr;
    int isNow = 0;
    g_variant_get_child(arguments, 0, "&s", &detail);
    g_variant_get_child(arguments, 1, "i", &isNow);
    if (signal == std::string_view("Announcement")) {
        g_autoptr(GVariant) text = nullptr;
        g_variant_get_child(arguments, 3, "v", &text);
        return tell("Announcement", g_variant_get_string(text, nullptr));
    }
    if (detail != std::string_view("focused") || !isNow) return;
    g_autoptr(GVariant) answer = ask(bus,
        sender,
        path,
        "org.freedesktop.DBus.Properties",
        "Get",
        g_variant_new("(ss)", "org.a11y.atspi.Accessible", "Name"));
    if (!answer) return;
    g_autoptr(GVariant) name = nullptr;
    g_variant_get(answer, "(v)", &name);
    tell("Focus", g_variant_get_string(name, nullptr));
}

}  // namespace

int main() {
    GDBusConnection* bus = connect();
    if (!bus) return 1;
    for (const char* signal : {"Announcement", "StateChanged"}) {
        g_dbus_connection_signal_subscribe(
            bus, nullptr, events, signal, nullptr, nullptr, G_DBUS_SIGNAL_FLAGS_NONE, hear, nullptr, nullptr);
    }
    // Programs only send what somebody has asked for here.
    for (const char* event : {"Object:Announcement", "Object:StateChanged:Focused"}) {
        const char* none[] = {nullptr};
        g_autoptr(GVariant) answer = ask(bus,
            listed,
            "/org/a11y/atspi/registry",
            listed,
            "RegisterEvent",
            g_variant_new("(s^ass)", event, none, ""));
        if (!answer) return 1;
    }
    tell("listens", "");
    g_main_loop_run(g_main_loop_new(nullptr, false));
}
