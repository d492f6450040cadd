#pragma once

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gio/gio.h>

#include <functional>
#include <string>
#include <vector>

#include "shell.h"

namespace tallowick {

// The icon in the desktop's panel, offered as a StatusNotifierItem. It comes back by itself when the panel
// restarts.
class Tray {
public:
    struct Events {
        std::function<void()> clicked;
        std::function<void(std::string item)> chosen;
        std::function<void(std::string token)> activation_token;  // lets the next window come forward
        std::function<void(bool)> shown;                          // whether a panel holds the icon
    };

    Tray(const ShellSettings& settings, GdkPixbuf* icon, Events events);

    // Finds out whether the icon is really shown: some desktops accept every icon and show none. Only a panel
    // that shows the icon reads it again at once.
    void renew_icon();
    bool icon_was_read() const { return iconWasRead_; }

private:
    void offer_menu(const std::vector<TrayItem>& items);
    void offer_icon(GDBusConnection* bus);
    void look_for_panel(GDBusConnection* bus);
    void register_at(GDBusConnection* bus);
    GVariant* property(const std::string& name) const;

    std::string title_, tooltip_;
    GVariant* pixels_;
    Events events_;
    GDBusConnection* bus_ = nullptr;
    bool iconWasRead_ = false;
};

}  // namespace tallowick
