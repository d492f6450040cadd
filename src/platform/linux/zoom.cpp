#include "zoom.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "files.h"
#include "system.h"
#include "text.h"
#include "window_thread.h"

namespace tallowick {
namespace {

constexpr int smallest = 50, usual = 100, largest = 300, step = 10;  // percent

fs::path memory() { return data_home() / "tallowick/zoom"; }

int remembered_zoom() {
    const auto text = read_file(memory()).value_or("");
    return std::clamp(parse_whole<unsigned>(text).value_or(usual), unsigned(smallest), unsigned(largest));
}

// How much the web view enlarges the page by itself. On Wayland that is the desktop's text size, on X11
// usually nothing. It only tells when it moves its whole zoom from the page to the text and back.
double own_scaling(WebKitWebView* view) {
    auto* settings = webkit_web_view_get_settings(view);
    const double zoom = webkit_web_view_get_zoom_level(view);
    webkit_settings_set_zoom_text_only(settings, true);
    const double wholeZoom = webkit_web_view_get_zoom_level(view);
    webkit_settings_set_zoom_text_only(settings, false);
    return wholeZoom / zoom;
}

void apply(WebKitWebView* view, int percent) {
    webkit_web_view_set_zoom_level(view, text_scaling() * percent / 100 / own_scaling(view));
}

void apply_remembered(WebKitWebView* view) { apply(view, remembered_zoom()); }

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
    constexpr double usualResolution = 96;
    const double resolution = gdk_screen_get_resolution(gdk_screen_get_default());
    return resolution > 0 ? std::clamp(resolution / usualResolution, 0.5, 3.0) : 1;
}

void follow_zoom(WebKitWebView* view) {
    // The web view finds the text size when it starts its process for the page, and hears of changes when
    // everybody does.
    const auto loading = +[](WebKitWebView* view, WebKitLoadEvent event) {
        if (event == WEBKIT_LOAD_STARTED) apply_remembered(view);
    };
    const auto changed = +[](WebKitWebView* view) { on_window_thread([view] { apply_remembered(view); }); };
    g_signal_connect(view, "load-changed", G_CALLBACK(loading), nullptr);
    g_signal_connect_swapped(gtk_settings_get_default(), "notify::gtk-xft-dpi", G_CALLBACK(changed), view);
    g_signal_connect(view, "key-press-event", G_CALLBACK(pressed), nullptr);
}

}  // namespace tallowick
