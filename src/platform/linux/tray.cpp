/*
 * Offers an icon, a tooltip and a menu to the desktop's panel over the session bus. The
 * constructor builds the menu and asks for the bus; the rest runs in callbacks of the main loop.
 * Once the bus is there, the icon is exported first and the watcher looked for second, so a panel
 * that hears of the icon can read it at once. Each time the watcher appears, the icon is
 * registered with it anew. The callbacks hold the plain address of the Tray, so it must stay in
 * place as long as they can run.
 */
#include "tray.h"

#include <libdbusmenu-glib/dbusmenu-glib.h>

#include <string_view>
#include <utility>

namespace tallowick {

namespace {

// Serves as the interface name of the NewIcon signal, so it has to match the name in the XML
// below.
constexpr const char* itemName = "org.kde.StatusNotifierItem";
constexpr const char* itemPath = "/StatusNotifierItem";
constexpr const char* menuPath = "/StatusNotifierItem/menu";
constexpr const char* watcherName = "org.kde.StatusNotifierWatcher";
constexpr const char* watcherPath = "/StatusNotifierWatcher";

// GDBus checks calls and property reads against this description before the handlers see them. The
// types have to agree with what property() returns.
constexpr const char* itemInterface = R"xml(<node><interface name="org.kde.StatusNotifierItem">
  <property name="Category" type="s" access="read"/>
  <property name="Id" type="s" access="read"/>
  <property name="Title" type="s" access="read"/>
  <property name="Status" type="s" access="read"/>
  <property name="IconName" type="s" access="read"/>
  <property name="IconPixmap" type="a(iiay)" access="read"/>
  <property name="ToolTip" type="(sa(iiay)ss)" access="read"/>
  <property name="ItemIsMenu" type="b" access="read"/>
  <property name="Menu" type="o" access="read"/>
  <method name="Activate"><arg name="x" type="i"/><arg name="y" type="i"/></method>
  <method name="SecondaryActivate"><arg name="x" type="i"/><arg name="y" type="i"/></method>
  <method name="ContextMenu"><arg name="x" type="i"/><arg name="y" type="i"/></method>
  <method name="Scroll"><arg name="delta" type="i"/><arg name="orientation" type="s"/></method>
  <method name="ProvideXdgActivationToken"><arg name="token" type="s"/></method>
  <signal name="NewIcon"/>
</interface></node>)xml";

// The panel wants ARGB with the first byte being alpha, whatever the machine's byte order.
GVariant* pixels_of(GdkPixbuf* icon) {
    // The builder gets its type up front, so that without an icon it can still end as a valid
    // empty array.
    GVariantBuilder pixmaps;
    g_variant_builder_init(&pixmaps, G_VARIANT_TYPE("a(iiay)"));
    for (const int size : {22, 48}) {
        if (!icon) break;
        g_autoptr(GdkPixbuf) scaled = gdk_pixbuf_scale_simple(icon, size, size, GDK_INTERP_BILINEAR);
        // Adds an opaque alpha channel if there is none, so the loop below can count on four bytes
        // a pixel.
        g_autoptr(GdkPixbuf) rgba = gdk_pixbuf_add_alpha(scaled, false, 0, 0, 0);
        std::string bytes;
        for (int y = 0; y < size; ++y) {
            // Rows may be padded at their end, so each start is computed from the rowstride and
            // not from the width.
            const guint8* row = gdk_pixbuf_read_pixels(rgba) + y * gdk_pixbuf_get_rowstride(rgba);
            for (const guint8* pixel = row; pixel < row + size * 4; pixel += 4) {
                // Moves alpha from last to first: an opaque red pixel, 255 0 0 255, becomes 255
                // 255 0 0.
                bytes += {char(pixel[3]), char(pixel[0]), char(pixel[1]), char(pixel[2])};
            }
        }
        GVariant* data = g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, bytes.data(), bytes.size(), 1);
        g_variant_builder_add(&pixmaps, "(ii@ay)", size, size, data);
    }
    // Sinks the floating reference, so that the Tray owns the value and can hand it out
    // repeatedly.
    return g_variant_ref_sink(g_variant_builder_end(&pixmaps));
}

}  // namespace

Tray::Tray(const ShellSettings& settings, GdkPixbuf* icon, Events events)
    : title_(settings.title),
      tooltip_(settings.trayTooltip),
      pixels_(pixels_of(icon)),
      events_(std::move(events)) {
    offer_menu(settings.trayItems);
    const auto connected = +[](GObject*, GAsyncResult* result, gpointer tray) {
        GDBusConnection* bus = g_bus_get_finish(result, nullptr);
        // The shown event then never fires, and bus_ stays null.
        if (!bus) return;  // a desktop without a message bus has no panel to ask
        static_cast<Tray*>(tray)->bus_ = bus;
        static_cast<Tray*>(tray)->offer_icon(bus);
        static_cast<Tray*>(tray)->look_for_panel(bus);
    };
    g_bus_get(G_BUS_TYPE_SESSION, nullptr, connected, this);
}

void Tray::offer_menu(const std::vector<TrayItem>& items) {
    DbusmenuMenuitem* root = dbusmenu_menuitem_new();
    const auto chosen = +[](DbusmenuMenuitem* item, guint, Tray* tray) {
        tray->events_.chosen(static_cast<const char*>(g_object_get_data(G_OBJECT(item), "id")));
    };
    for (const auto& [id, text] : items) {
        DbusmenuMenuitem* item = dbusmenu_menuitem_new();
        dbusmenu_menuitem_property_set(item, DBUSMENU_MENUITEM_PROP_LABEL, text.c_str());
        // The item keeps its own copy of the id and frees it with itself, so the settings need not
        // outlive the constructor.
        g_object_set_data_full(G_OBJECT(item), "id", g_strdup(id.c_str()), g_free);
        g_signal_connect(item, DBUSMENU_MENUITEM_SIGNAL_ITEM_ACTIVATED, G_CALLBACK(chosen), this);
        dbusmenu_menuitem_child_append(root, item);
    }
    dbusmenu_server_set_root(dbusmenu_server_new(menuPath), root);  // both live as long as the process
}

GVariant* Tray::property(const std::string& name) const {
    if (name == "Category") return g_variant_new_string("ApplicationStatus");
    if (name == "Id") return g_variant_new_string(g_get_prgname());
    if (name == "Title") return g_variant_new_string(title_.c_str());
    if (name == "Status") return g_variant_new_string("Active");
    // GDBus drops one reference to whatever the getter returns. Without the extra one, the first
    // read would use up that of the Tray.
    if (name == "IconPixmap") return g_variant_ref(pixels_);
    // The @ takes a reference of its own here, so none has to be added.
    if (name == "ToolTip") return g_variant_new("(s@a(iiay)ss)", "", pixels_, tooltip_.c_str(), "");
    if (name == "ItemIsMenu") return g_variant_new_boolean(false);
    if (name == "Menu") return g_variant_new_object_path(menuPath);
    // IconName ends here: an empty name leaves the panel with the pixmap.
    return g_variant_new_string("");
}

void Tray::offer_icon(GDBusConnection* bus) {
    GDBusInterfaceVTable calls{};
    calls.method_call = [](GDBusConnection*,
                            const char*,
                            const char*,
                            const char*,
                            const char* method,
                            GVariant* arguments,
                            GDBusMethodInvocation* call,
                            gpointer tray) {
        const Events& events = static_cast<Tray*>(tray)->events_;
        if (std::string_view(method) == "Activate") events.clicked();
        if (std::string_view(method) == "ProvideXdgActivationToken") {
            const char* token = nullptr;
            // The & borrows the text from the arguments; the event's string parameter then copies
            // it.
            g_variant_get(arguments, "(&s)", &token);
            events.activation_token(token);
        }
        // Every declared method returns nothing, so this one empty answer fits them all, including
        // those that have no effect here, such as Scroll.
        g_dbus_method_invocation_return_value(call, nullptr);
    };
    calls.get_property = [](GDBusConnection*,
                             const char*,
                             const char*,
                             const char*,
                             const char* name,
                             GError**,
                             gpointer data) {
        const auto tray = static_cast<Tray*>(data);
        // A request for all properties at once also comes through here, one by one, and so counts
        // as a read.
        if (std::string_view(name) == "IconPixmap") tray->iconWasRead_ = true;
        return tray->property(name);
    };
    g_autoptr(GDBusNodeInfo) node = g_dbus_node_info_new_for_xml(itemInterface, nullptr);
    // GDBus copies the table and keeps its own reference to the interface, so both locals may go.
    g_dbus_connection_register_object(bus, itemPath, node->interfaces[0], &calls, this, nullptr, nullptr);
}

void Tray::renew_icon() {
    // Cleared before the signal goes out, so that a later true can only come from a read after
    // this call.
    iconWasRead_ = false;
    if (bus_) g_dbus_connection_emit_signal(bus_, nullptr, itemPath, itemName, "NewIcon", nullptr, nullptr);
}

void Tray::look_for_panel(GDBusConnection* bus) {
    const auto appeared = +[](GDBusConnection* bus, const char*, const char*, gpointer tray) {
        static_cast<Tray*>(tray)->register_at(bus);
    };
    const auto vanished =
        +[](GDBusConnection*, const char*, gpointer tray) { static_cast<Tray*>(tray)->events_.shown(false); };
    // Reports the present state soon after this call and then every change, so a missing watcher
    // gives shown(false) at the start too.
    g_bus_watch_name_on_connection(
        bus, watcherName, G_BUS_NAME_WATCHER_FLAGS_NONE, appeared, vanished, this, nullptr);
}

void Tray::register_at(GDBusConnection* bus) {
    const auto registered = +[](GObject* bus, GAsyncResult* result, gpointer tray) {
        g_autoptr(GVariant) answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr);
        // A failed call gives no answer, and so counts as not shown.
        static_cast<Tray*>(tray)->events_.shown(answer != nullptr);
    };
    // The unique name of the connection is enough, without owning a well-known one; the panel then
    // looks for the item at its standard path, which is itemPath.
    g_dbus_connection_call(bus,
        watcherName,
        watcherPath,
        watcherName,
        "RegisterStatusNotifierItem",
        g_variant_new("(s)", g_dbus_connection_get_unique_name(bus)),
        nullptr,
        G_DBUS_CALL_FLAGS_NONE,
        -1,
        nullptr,
        registered,
        this);
}

}  // namespace tallowick
