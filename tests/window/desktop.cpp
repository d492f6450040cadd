// Plays the parts of a desktop that Tallowick talks to over the message bus: the panel that shows tray icons, the
// notifications and the file manager. Prints each call as one line of JSON, the method and the texts in its arguments.

#include <gio/gio.h>

#include <iostream>
#include <string>
#include <vector>

#include "record.h"

namespace {

constexpr struct {
    const char* name;
    const char* path;
    const char* xml;
} parts[] = {
    {"org.kde.StatusNotifierWatcher", "/StatusNotifierWatcher",
     R"(<node><interface name="org.kde.StatusNotifierWatcher">
            <method name="RegisterStatusNotifierItem"><arg name="service" type="s"/></method>
        </interface></node>)"},
    {"org.freedesktop.Notifications", "/org/freedesktop/Notifications",
     R"(<node><interface name="org.freedesktop.Notifications"><method name="Notify">
            <arg type="s"/><arg type="u"/><arg type="s"/><arg type="s"/><arg type="s"/><arg type="as"/>
            <arg type="a{sv}"/><arg type="i"/><arg type="u" direction="out"/>
        </method></interface></node>)"},
    {"org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
     R"(<node><interface name="org.freedesktop.FileManager1">
            <method name="ShowItems"><arg type="as"/><arg type="s"/></method>
        </interface></node>)"},
};

void collect_texts(GVariant* value, std::vector<std::string>& texts) {
    if (g_variant_is_of_type(value, G_VARIANT_TYPE_STRING)) texts.push_back(g_variant_get_string(value, nullptr));
    if (!g_variant_is_container(value)) return;
    for (gsize i = 0; i < g_variant_n_children(value); ++i) {
        g_autoptr(GVariant) child = g_variant_get_child_value(value, i);
        collect_texts(child, texts);
    }
}

void answer(GDBusConnection*, const char*, const char*, const char*, const char* method, GVariant* arguments,
            GDBusMethodInvocation* call, gpointer) {
    std::vector<std::string> line{method};
    collect_texts(arguments, line);
    std::cout << tallowick::write_json(line) << std::endl;
    const bool numbered = std::string_view(method) == "Notify";
    g_dbus_method_invocation_return_value(call, numbered ? g_variant_new("(u)", 1) : nullptr);
}

}  // namespace

int main() {
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!bus) return 1;
    constexpr GDBusInterfaceVTable calls{answer, nullptr, nullptr, {}};
    for (const auto& [name, path, xml] : parts) {
        g_autoptr(GDBusNodeInfo) node = g_dbus_node_info_new_for_xml(xml, nullptr);
        g_dbus_connection_register_object(bus, path, node->interfaces[0], &calls, nullptr, nullptr, nullptr);
        g_bus_own_name_on_connection(bus, name, G_BUS_NAME_OWNER_FLAGS_NONE, nullptr, nullptr, nullptr, nullptr);
    }
    std::cout << R"(["ready"])" << std::endl;
    g_main_loop_run(g_main_loop_new(nullptr, false));
}
