// Listens like a screen reader, and prints what it hears as one line of JSON each: the messages that a
// program announces, and the name of what gets the keyboard focus. With the argument "everything" it reads
// all that the open programs show instead, prints the names, and ends.

#include <gio/gio.h>

#include <iostream>
#include <string>
#include <string_view>
#include <vector>

#include "record.h"

namespace {

constexpr const char* listed = "org.a11y.atspi.Registry";
constexpr const char* events = "org.a11y.atspi.Event.Object";
constexpr const char* accessible = "org.a11y.atspi.Accessible";
constexpr const char* texts = "org.a11y.atspi.Text";

void tell(const std::string& kind, const char* text) {
    std::cout << tallowick::write_json(std::vector<std::string>{kind, text}) << std::endl;
}

// An object on a message bus, such as a part of a window.
struct Object {
    GDBusConnection* bus;
    std::string owner;
    std::string path;

    GVariant* ask(const char* interface, const char* method, GVariant* arguments = nullptr) const {
        return g_dbus_connection_call_sync(bus,
            owner.c_str(),
            path.c_str(),
            interface,
            method,
            arguments,
            nullptr,
            G_DBUS_CALL_FLAGS_NONE,
            -1,
            nullptr,
            nullptr);
    }

    // Asks, but does not wait for the answer.
    void bother(const char* interface, const char* method, GVariant* arguments = nullptr) const {
        g_dbus_connection_call(bus,
            owner.c_str(),
            path.c_str(),
            interface,
            method,
            arguments,
            nullptr,
            G_DBUS_CALL_FLAGS_NONE,
            -1,
            nullptr,
            nullptr,
            nullptr);
    }

    GVariant* property(const char* interface, const char* name) const {
        g_autoptr(GVariant) answer =
            ask("org.freedesktop.DBus.Properties", "Get", g_variant_new("(ss)", interface, name));
        GVariant* value = nullptr;
        if (answer) g_variant_get(answer, "(v)", &value);
        return value;
    }

    bool offers(const std::string& interface) const {
        g_autoptr(GVariant) answer = ask(accessible, "GetInterfaces");
        if (!answer) return false;
        g_autoptr(GVariant) names = g_variant_get_child_value(answer, 0);
        g_autofree const char** all = g_variant_get_strv(names, nullptr);
        return g_strv_contains(all, interface.c_str());
    }

    int number(const char* interface, const char* name) const {
        g_autoptr(GVariant) value = property(interface, name);
        return value ? g_variant_get_int32(value) : 0;
    }
};

// Screen readers have a bus of their own. The session's bus tells where, and starts it.
GDBusConnection* connect() {
    g_autoptr(GDBusConnection) session = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!session) return nullptr;
    const Object directory{session, "org.a11y.Bus", "/org/a11y/bus"};
    g_autoptr(GVariant) answer = directory.ask("org.a11y.Bus", "GetAddress");
    if (!answer) return nullptr;
    const char* address = nullptr;
    g_variant_get(answer, "(&s)", &address);
    constexpr auto asClient = GDBusConnectionFlags(
        G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT | G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    return g_dbus_connection_new_for_address_sync(address, asClient, nullptr, nullptr, nullptr);
}

void tell_name(const std::string& kind, const Object& element) {
    g_autoptr(GVariant) name = element.property(accessible, "Name");
    if (name) tell(kind, g_variant_get_string(name, nullptr));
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
    if (detail == std::string_view("focused") && isNow) tell_name("Focus", {bus, sender, path});
}

// Asks for what screen readers want to know of a text. The web view has mistakes by which some pages crash it
// then.
void question(const Object& element) {
    element.bother(accessible, "GetLocalizedRoleName");
    const int length = element.offers(texts) ? element.number(texts, "CharacterCount") : 0;
    if (length == 0) return;
    element.bother(texts, "GetAttributes", g_variant_new("(i)", 0));
    constexpr int word = 1, line = 3;
    for (const int offset : {0, length - 1}) {
        for (const int part : {word, line})
            element.bother(texts, "GetStringAtOffset", g_variant_new("(iu)", offset, part));
    }
}

// Tells the names of an element and of all in it.
void read_all(const Object& element) {
    tell_name("Name", element);
    question(element);
    const int children = element.number(accessible, "ChildCount");
    for (int index = 0; index < children; index++) {
        g_autoptr(GVariant) child = element.ask(accessible, "GetChildAtIndex", g_variant_new("(i)", index));
        if (!child) continue;
        const char* owner = nullptr;
        const char* path = nullptr;
        g_variant_get(child, "((&s&o))", &owner, &path);
        read_all({element.bus, owner, path});
    }
}

}  // namespace

int main(int count, char**) {
    GDBusConnection* bus = connect();
    if (!bus) return 1;
    if (count > 1) {
        read_all({bus, listed, "/org/a11y/atspi/accessible/root"});
        return 0;
    }
    for (const char* signal : {"Announcement", "StateChanged"}) {
        g_dbus_connection_signal_subscribe(
            bus, nullptr, events, signal, nullptr, nullptr, G_DBUS_SIGNAL_FLAGS_NONE, hear, nullptr, nullptr);
    }
    const Object registry{bus, listed, "/org/a11y/atspi/registry"};
    // Programs only send what somebody has asked for here.
    for (const char* event : {"Object:Announcement", "Object:StateChanged:Focused"}) {
        const char* none[] = {nullptr};
        g_autoptr(GVariant) answer =
            registry.ask(listed, "RegisterEvent", g_variant_new("(s^ass)", event, none, ""));
        if (!answer) return 1;
    }
    tell("listens", "");
    g_main_loop_run(g_main_loop_new(nullptr, false));
}
