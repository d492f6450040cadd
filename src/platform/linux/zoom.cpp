#include "zoom.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "files.h"
#include "system.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr int smallest = 50, usual = 100, largest = 300, step = 10;  // percent

fs::path memory() { return data_home() / "tallowick/zoom"; }

int remembered_zoom() {
    const auto text = read_file(memory()).value_or("");
    return std::clamp(parse_whole<unsigned>(text).value_or(usual), unsigned(smallest), unsigned(largest));
}

void apply(WebKitWebView* view, int percent) {
    webkit_web_view_set_zoom_level(view, text_scaling() * percent / 100);
}

// Whether the key that was pressed has this sign on it, with or without Shift.
bool has_sign(const GdkEventKey& event, guint sign) {
    g_autofree GdkKeymapKey* keys = nullptr;
    gint count = 0;
    auto* keymap = gdk_keymap_get_for_display(gdk_window_get_display(event.window));
    gdk_keymap_get_entries_for_keyval(keymap, sign, &keys, &count);
    return std::any_of(
        keys, keys + count, [&](const auto& key) { return key.keycode == event.hardware_keycode; });
}

std::optional<int> wished_zoom(const GdkEventKey& event) {
    constexpr auto others = GDK_MOD1_MASK | GDK_SUPER_MASK;
    if (!(event.state & GDK_CONTROL_MASK) || (event.state & others)) return std::nullopt;
    const auto isOne = [&](guint sign, guint onNumberPad) {
        return event.keyval == onNumberPad || has_sign(event, sign);
    };
    if (isOne(GDK_KEY_plus, GDK_KEY_KP_Add)) return std::min(remembered_zoom() + step, largest);
    if (isOne(GDK_KEY_minus, GDK_KEY_KP_Subtract)) return std::max(remembered_zoom() - step, smallest);
    if (isOne(GDK_KEY_0, GDK_KEY_KP_0)) return usual;
    return std::nullopt;
}

gboolean pressed(WebKitWebView* view, GdkEventKey* event, gpointer) {
    const auto zoom = wished_zoom(*event);
    if (!zoom) return false;
    replace_file(memory(), std::to_string(*zoom));
    apply(view, *zoom);
    return true;
}

}  // namespace

double text_scaling() {
    constexpr double usualResolution = 96 * 1024;
    int resolution = 0;
    g_object_get(gtk_settings_get_default(), "gtk-xft-dpi", &resolution, nullptr);
    return resolution > 0 ? std::clamp(resolution / usualResolution, 0.5, 3.0) : 1;
}

void follow_zoom(WebKitWebView* view) {
    const auto changed = +[](WebKitWebView* view) { apply(view, remembered_zoom()); };
    changed(view);
    g_signal_connect_swapped(gtk_settings_get_default(), "notify::gtk-xft-dpi", G_CALLBACK(changed), view);
    g_signal_connect(view, "key-press-event", G_CALLBACK(pressed), nullptr);
}

}  // namespace tallowick
