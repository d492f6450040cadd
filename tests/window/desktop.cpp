// Plays the parts of a desktop that Tallowick uses over the message bus: the panel that shows tray icons,
// notifications, the file manager and file dialogs. Prints each call as one line of JSON, with the method and
// the texts in its arguments. File dialogs choose the address that is in the file "chosen" of the runtime
// folder. While the file "no-panel" exists, the panel accepts icons but does not show them.

#include <gio/gio.h>

#include <filesystem>
#include <iostream>
#include <memory>
#include <string>
#include <vector>

#include "files.h"
#include "record.h"
#include "text.h"

namespace {

constexpr struct {
    const char* name;
    const char* path;
    const char* xml;
} parts[] = {
    {"org.kde.StatusNotifierWatcher",
        "/StatusNotifierWatcher",
        R"(<node><interface name="org.kde.StatusNotifierWatcher">
            <method name="RegisterStatusNotifierItem"><arg name="service" type="s"/></method>
        </interface></node>)"},
    {"org.freedesktop.Notifications",
        "/org/freedesktop/Notifications",
        R"(<node><interface name="org.freedesktop.Notifications"><method name="Notify">
            <arg type="s"/><arg type="u"/><arg type="s"/><arg type="s"/><arg type="s"/><arg type="as"/>
            <arg type="a{sv}"/><arg type="i"/><arg type="u" direction="out"/>
        </method></interface></node>)"},
    {"org.freedesktop.FileManager1",
        "/org/freedesktop/FileManager1",
        R"(<node><interface name="org.freedesktop.FileManager1">
            <method name="ShowItems"><arg type="as"/><arg type="s"/></method>
        </interface></node>)"},
    {"org.freedesktop.portal.Desktop",
        "/org/freedesktop/portal/desktop",
        R"(<node><interface name="org.freedesktop.portal.FileChooser">
            <method name="OpenFile"><arg type="s"/><arg type="s"/><arg type="a{sv}"/><arg type="o" direction="out"/></method>
            <method name="SaveFile"><arg type="s"/><arg type="s"/><arg type="a{sv}"/><arg type="o" direction="out"/></method>
            <property name="version" type="u" access="read"/>
        </interface></node>)"},
    {"org.freedesktop.portal.Desktop",
        "/org/freedesktop/portal/desktop",
        R"(<node><interface name="org.freedesktop.portal.NetworkMonitor">
            <method name="GetStatus"><arg type="a{sv}" direction="out"/></method>
            <method name="ChangeNetwork"/>
            <property name="version" type="u" access="read"/>
        </interface></node>)"},
    {"org.freedesktop.portal.Desktop",
        "/org/freedesktop/portal/desktop",
        R"(<node><interface name="org.freedesktop.portal.Settings">
            <method name="ReadAll"><arg type="as"/><arg type="a{sa{sv}}" direction="out"/></method>
            <method name="ChangeTextSize"><arg type="d"/></method>
            <property name="version" type="u" access="read"/>
        </interface></node>)"},
};

constexpr const char* appearance = "org.gnome.desktop.interface";
constexpr const char* textSize = "text-scaling-factor";
double textScaling = 1;

void collect_texts(GVariant* value, std::vector<std::string>& texts) {
    if (g_variant_is_of_type(value, G_VARIANT_TYPE_STRING))
        texts.push_back(g_variant_get_string(value, nullptr));
    if (!g_variant_is_container(value)) return;
    for (gsize i = 0; i < g_variant_n_children(value); ++i) {
        g_autoptr(GVariant) child = g_variant_get_child_value(value, i);
        collect_texts(child, texts);
    }
}

// An open file dialog. Its answer is a signal. Both sides can compute the signal's path from the caller's
// name and its token.
struct Dialog {
    GDBusConnection* bus;
    std::string asker;
    std::string request;
};

gboolean choose(gpointer data) {
    const std::unique_ptr<Dialog> dialog(static_cast<Dialog*>(data));
    const auto chosen = tallowick::read_file(std::string(g_get_user_runtime_dir()) + "/chosen").value_or("");
    const char* addresses[] = {chosen.empty() ? nullptr : chosen.c_str(), nullptr};
    GVariantBuilder results;
    g_variant_builder_init(&results, G_VARIANT_TYPE_VARDICT);
    // GTK crashes if the list is missing, also if no file was chosen.
    g_variant_builder_add(&results, "{sv}", "uris", g_variant_new_strv(addresses, -1));
    g_dbus_connection_emit_signal(dialog->bus,
        dialog->asker.c_str(),
        dialog->request.c_str(),
        "org.freedesktop.portal.Request",
        "Response",
        g_variant_new("(ua{sv})", chosen.empty() ? 1 : 0, &results),
        nullptr);
    return G_SOURCE_REMOVE;
}

void open_dialog(
    GDBusConnection* bus, const std::string& asker, GVariant* arguments, GDBusMethodInvocation* call) {
    const char* token = nullptr;
    g_autoptr(GVariant) options = g_variant_get_child_value(arguments, 2);
    g_variant_lookup(options, "handle_token", "&s", &token);
    const std::string place = tallowick::replace_all(asker.substr(1), ".", "_") + "/" + token;
    const std::string request = "/org/freedesktop/portal/desktop/request/" + place;
    g_dbus_method_invocation_return_value(call, g_variant_new("(o)", request.c_str()));
    // The answer comes after a short time, as from a player. GTK crashes if it arrives before the reply that
    // says the dialog is open.
    g_timeout_add(100, choose, new Dialog{bus, asker, request});
}

void read_icon(GDBusConnection* bus, const char* owner, const char* path, const char* interface, const char*,
    GVariant*, gpointer) {
    if (std::filesystem::exists(std::string(g_get_user_runtime_dir()) + "/no-panel")) return;
    g_dbus_connection_call(bus,
        owner,
        path,
        "org.freedesktop.DBus.Properties",
        "Get",
        g_variant_new("(ss)", interface, "IconPixmap"),
        nullptr,
        G_DBUS_CALL_FLAGS_NONE,
        -1,
        nullptr,
        nullptr,
        nullptr);
}

GVariant* version(GDBusConnection*, const char*, const char*, const char*, const char*, GError**, gpointer) {
    return g_variant_new_uint32(3);
}

// Every call returns another status, so that it looks like a change of the network.
GVariant* network_status() {
    static bool isMetered = false;
    isMetered = !isMetered;
    GVariantBuilder status;
    g_variant_builder_init(&status, G_VARIANT_TYPE_VARDICT);
    g_variant_builder_add(&status, "{sv}", "available", g_variant_new_boolean(true));
    g_variant_builder_add(&status, "{sv}", "metered", g_variant_new_boolean(isMetered));
    g_variant_builder_add(&status, "{sv}", "connectivity", g_variant_new_uint32(4));
    return g_variant_new("(a{sv})", &status);
}

// The settings that programs on Wayland ask for. On X11 they come from the X server.
GVariant* settings() {
    GVariantBuilder settings;
    g_variant_builder_init(&settings, G_VARIANT_TYPE_VARDICT);
    g_variant_builder_add(&settings, "{sv}", textSize, g_variant_new_double(textScaling));
    GVariant* ofSchema = g_variant_new("{s@a{sv}}", appearance, g_variant_builder_end(&settings));
    GVariant* all = g_variant_new_array(nullptr, &ofSchema, 1);
    return g_variant_new_tuple(&all, 1);
}

void answer(GDBusConnection* bus, const char* caller, const char* path, const char* interface,
    const char* method, GVariant* arguments, GDBusMethodInvocation* call, gpointer) {
    std::vector<std::string> line{method};
    collect_texts(arguments, line);
    std::cout << tallowick::write_json(line) << std::endl;
    if (std::string_view(method).ends_with("File")) return open_dialog(bus, caller, arguments, call);
    if (std::string_view(method) == "GetStatus")
        return g_dbus_method_invocation_return_value(call, network_status());
    if (std::string_view(method) == "ReadAll") return g_dbus_method_invocation_return_value(call, settings());
    if (std::string_view(method) == "ChangeTextSize") {
        g_variant_get(arguments, "(d)", &textScaling);
        GVariant* change = g_variant_new("(ssv)", appearance, textSize, g_variant_new_double(textScaling));
        g_dbus_connection_emit_signal(bus, nullptr, path, interface, "SettingChanged", change, nullptr);
    }
    if (std::string_view(method) == "ChangeNetwork")
        g_dbus_connection_emit_signal(bus, nullptr, path, interface, "changed", nullptr, nullptr);
    const bool numbered = std::string_view(method) == "Notify";
    g_dbus_method_invocation_return_value(call, numbered ? g_variant_new("(u)", 1) : nullptr);
}

}  // namespace

int main() {
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!bus) return 1;
    constexpr GDBusInterfaceVTable calls{answer, version, nullptr, {}};
    for (const auto& [name, path, xml] : parts) {
        g_autoptr(GDBusNodeInfo) node = g_dbus_node_info_new_for_xml(xml, nullptr);
        g_dbus_connection_register_object(bus, path, node->interfaces[0], &calls, nullptr, nullptr, nullptr);
        g_bus_own_name_on_connection(
            bus, name, G_BUS_NAME_OWNER_FLAGS_NONE, nullptr, nullptr, nullptr, nullptr);
    }
    g_dbus_connection_signal_subscribe(bus,
        nullptr,
        "org.kde.StatusNotifierItem",
        "NewIcon",
        nullptr,
        nullptr,
        G_DBUS_SIGNAL_FLAGS_NONE,
        read_icon,
        nullptr,
        nullptr);
    std::cout << R"(["ready"])" << std::endl;
    g_main_loop_run(g_main_loop_new(nullptr, false));
}
