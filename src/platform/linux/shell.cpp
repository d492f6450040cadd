#include "shell.h"

#include <gdk/gdkx.h>
#include <glib-unix.h>
#include <gtk/gtk.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <thread>
#include <utility>

#include "desktop_call.h"
#include "desktop_entry.h"
#include "files.h"
#include "single_instance.h"
#include "system.h"
#include "text.h"
#include "tray.h"
#include "url.h"
#include "web_page.h"
#include "window_thread.h"
#include "zoom.h"

namespace tallowick {

namespace {

GdkPixbuf* load_icon(const ShellSettings& settings) {
    const auto file = settings.page_file(settings.icon);
    if (!file) return nullptr;
    g_autoptr(GInputStream) stream =
        g_memory_input_stream_new_from_data(file->bytes.data(), gssize(file->bytes.size()), nullptr);
    return gdk_pixbuf_new_from_stream(stream, nullptr, nullptr);
}

void set_background(GtkWidget* widget, const std::string& color) {
    g_autoptr(GtkCssProvider) style = gtk_css_provider_new();
    gtk_css_provider_load_from_data(style, ("* { background: " + color + "; }").c_str(), -1, nullptr);
    gtk_style_context_add_provider(gtk_widget_get_style_context(widget),
        GTK_STYLE_PROVIDER(style),
        GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

// Larger texts need a larger window, as far as the screen has room for it.
double window_scaling(const ShellSettings& settings) {
    GdkRectangle room = {0, 0, settings.width, settings.height};
    auto* screen = gdk_display_get_default();
    auto* monitor = gdk_display_get_primary_monitor(screen);
    if (!monitor) monitor = gdk_display_get_monitor(screen, 0);
    if (monitor) gdk_monitor_get_workarea(monitor, &room);
    const double most = std::min(double(room.width) / settings.width, double(room.height) / settings.height);
    return std::clamp(text_scaling(), 1.0, std::max(most, 1.0));
}

// X11 hears of this before a window is shown, Wayland only afterwards.
void show_minimised(GtkWindow* window) {
    gtk_window_iconify(window);
    gtk_widget_show(GTK_WIDGET(window));
    gtk_window_iconify(window);
}

// Arguments for a restart, so that the window stays hidden or minimised if it was: an update must not bring
// it in front of the game.
constexpr const char *hiddenWord = "--hidden", *minimisedWord = "--minimised";

class Window : public Shell {
public:
    Window(const ShellSettings& settings, const std::vector<std::string>& arguments, ShellEvents events)
        : settings_(settings),
          events_(std::move(events)),
          startsHidden_(std::ranges::count(arguments, hiddenWord) > 0),
          startsMinimised_(startsHidden_ || std::ranges::count(arguments, minimisedWord) > 0),
          startLinks_(links_among(arguments, settings.linkSchemes)),
          page_(settings, events_.called) {}

    void open();

    void emit(std::string_view event, std::string payload) override {
        on_window_thread(
            [this, event = std::string(event), payload = std::move(payload)] { page_.emit(event, payload); });
    }
    void show() override {
        on_window_thread([this] { come_forward(""); });
    }
    void hide() override;
    bool has_tray() override { return trayShown_; }
    void quit(int status) override {
        end([status] { _exit(status); });
    }
    void restart() override;

    std::vector<std::string> start_links() override {
        const std::lock_guard lock(startLinksLock_);
        return std::exchange(startLinks_, {});
    }
    std::optional<fs::path> pick_folder() override {
        // The game mostly lies in a hidden folder, such as ".wine".
        return pick("Choose a folder", GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, [](GtkFileChooser* chooser) {
            gtk_file_chooser_set_current_folder(chooser, home_folder().c_str());
            gtk_file_chooser_set_show_hidden(chooser, true);
        });
    }
    std::optional<fs::path> pick_file(const std::string& filterName, const std::string& extension) override;
    std::optional<fs::path> pick_new_file(const std::string& name) override;
    bool notify(const std::string& title, const std::string& body) override;
    void announce(const std::string& text) override;

private:
    void come_forward(const std::string& startupId);
    void end(std::function<void()> leave);
    void ask_for_patience();
    void restart_with(const char* word);
    std::optional<fs::path> pick(
        const char* title, GtkFileChooserAction action, std::function<void(GtkFileChooser*)> prepare);

    const ShellSettings& settings_;
    const ShellEvents events_;
    const bool startsHidden_, startsMinimised_;
    std::mutex startLinksLock_;
    std::vector<std::string> startLinks_;
    WebPage page_;
    GtkWindow* window_ = nullptr;
    std::optional<GdkPoint> place_;  // where the player left it before it was hidden
    bool wasSeen_ = !startsHidden_;
    int frames_ = 0;  // drawn since the program was asked to restart
    bool isEnding_ = false;
    std::unique_ptr<Tray> tray_;
    std::atomic<bool> trayShown_ = false;
};

void Window::open() {
    page_.load();  // first, since it works in processes of its own
    // Lists of choices and file dialogs are drawn by GTK, over a page that is always dark.
    g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", TRUE, nullptr);
    window_ = GTK_WINDOW(gtk_window_new(GTK_WINDOW_TOPLEVEL));
    gtk_window_set_title(window_, settings_.title.c_str());
    const double scaling = window_scaling(settings_);
    gtk_window_set_default_size(window_, int(settings_.width * scaling), int(settings_.height * scaling));
    gtk_widget_set_size_request(
        page_.widget(), int(settings_.smallestWidth * scaling), int(settings_.smallestHeight * scaling));
    gtk_container_add(GTK_CONTAINER(window_), page_.widget());
    // Otherwise the window would first flash in the theme's grey.
    set_background(GTK_WIDGET(window_), settings_.background);
    g_autoptr(GdkPixbuf) icon = load_icon(settings_);
    if (icon) gtk_window_set_icon(window_, icon);
    const auto close = +[](GtkWidget*, GdkEvent*, Window* window) -> gboolean {
        window->events_.close_requested();
        return true;
    };
    g_signal_connect(window_, "delete-event", G_CALLBACK(close), this);
    gtk_widget_show(page_.widget());
    if (startsMinimised_) show_minimised(window_);
    gtk_widget_show(GTK_WIDGET(window_));
    gtk_widget_grab_focus(page_.widget());

    tray_ = std::make_unique<Tray>(settings_,
        icon,
        Tray::Events{.clicked = [this] { come_forward(""); },
            .chosen = events_.tray_chosen,
            .activation_token = [this](
                                    std::string token) { gtk_window_set_startup_id(window_, token.c_str()); },
            .shown = [this](bool shown) { trayShown_ = shown; }});

    hear_later_starts([this](std::vector<std::string> arguments, std::string startupId) {
        come_forward(startupId);
        events_.started_again(std::move(arguments));
    });
    const auto askedToEnd = +[](gpointer window) -> gboolean {
        static_cast<Window*>(window)->quit(0);
        return G_SOURCE_CONTINUE;
    };
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) g_unix_signal_add(signal, askedToEnd, this);
    std::thread([this, program = program_path()] { register_with_desktop(settings_, program); }).detach();
    if (startsHidden_) hide();
}

void Window::come_forward(const std::string& startupId) {
    if (isEnding_) return;  // its page is closed, and only what it was asked for is still being done
    if (!startupId.empty()) gtk_window_set_startup_id(window_, startupId.c_str());
    // If no place is asked for, window managers put a window that comes back somewhere else.
    if (place_) gtk_window_move(window_, place_->x, place_->y);
    place_.reset();
    wasSeen_ = true;
    page_.load_if_gone();
    gtk_widget_show(GTK_WIDGET(window_));
    gtk_window_deiconify(window_);
    // Window managers refuse the focus to a window that does not name the moment of the user's click.
    GdkWindow* surface = gtk_widget_get_window(GTK_WIDGET(window_));
    gtk_window_present_with_time(
        window_, GDK_IS_X11_WINDOW(surface) ? gdk_x11_get_server_time(surface) : GDK_CURRENT_TIME);
}

void Window::hide() {
    constexpr int panelsTime = 3000;  // milliseconds
    const auto minimiseInstead = +[](gpointer data) -> gboolean {
        const auto self = static_cast<Window*>(data);
        if (self->tray_->icon_was_read() || gtk_widget_get_visible(GTK_WIDGET(self->window_)))
            return G_SOURCE_REMOVE;
        show_minimised(self->window_);
        return G_SOURCE_REMOVE;
    };
    on_window_thread([this, minimiseInstead] {
        if (wasSeen_ && gtk_widget_get_visible(GTK_WIDGET(window_))) {
            place_.emplace();
            gtk_window_get_position(window_, &place_->x, &place_->y);
        }
        gtk_widget_hide(GTK_WIDGET(window_));
        tray_->renew_icon();
        g_timeout_add(panelsTime, minimiseInstead, this);
    });
}

void Window::end(std::function<void()> leave) {
    on_window_thread([this, leave = std::move(leave)] {
        isEnding_ = true;
        let_later_starts_wait([this] { on_window_thread_after(2000, [this] { ask_for_patience(); }); });
        gtk_widget_hide(GTK_WIDGET(window_));
        page_.close([this, leave] { events_.page_closed(leave); });
    });
}

// A player who starts the program again sees no window until this process has ended.
void Window::ask_for_patience() {
    std::thread([this] {
        notify("Tallowick opens in a moment", "It first finishes what you asked for before you closed it.");
    }).detach();
}

void Window::restart() {
    on_window_thread([this] {
        if (!gtk_widget_get_visible(GTK_WIDGET(window_))) return restart_with(hiddenWord);
        GdkWindow* surface = gtk_widget_get_window(GTK_WIDGET(window_));
        if (GDK_IS_X11_WINDOW(surface)) {
            const bool isMinimised = gdk_window_get_state(surface) & GDK_WINDOW_STATE_ICONIFIED;
            return restart_with(isMinimised ? minimisedWord : nullptr);
        }
        // Wayland tells nobody that his window is minimised, but it asks for no more frames of one that
        // cannot be seen. The first two may still be under way.
        constexpr int framesUnderWay = 2;
        constexpr unsigned patience = 500;  // milliseconds
        const auto count = +[](GtkWidget*, GdkFrameClock*, gpointer frames) -> gboolean {
            ++*static_cast<int*>(frames);
            return G_SOURCE_CONTINUE;
        };
        gtk_widget_add_tick_callback(GTK_WIDGET(window_), count, &frames_, nullptr);
        on_window_thread_after(
            patience, [this] { restart_with(frames_ > framesUnderWay ? nullptr : minimisedWord); });
    });
}

void Window::restart_with(const char* word) {
    end([program = program_path().string(), word] {
        execl(program.c_str(), program.c_str(), word, nullptr);
        _exit(1);
    });
}

std::optional<fs::path> Window::pick(
    const char* title, GtkFileChooserAction action, std::function<void(GtkFileChooser*)> prepare) {
    std::promise<std::optional<fs::path>> choice;
    const auto answered = +[](GtkNativeDialog* dialog, int response, decltype(choice)* choice) {
        g_autofree char* path = response == GTK_RESPONSE_ACCEPT
                                    ? gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog))
                                    : nullptr;
        g_object_unref(dialog);
        choice->set_value(path ? std::optional<fs::path>(path) : std::nullopt);
    };
    on_window_thread([&] {
        auto* dialog = gtk_file_chooser_native_new(title, window_, action, nullptr, nullptr);
        gtk_native_dialog_set_modal(GTK_NATIVE_DIALOG(dialog), true);
        prepare(GTK_FILE_CHOOSER(dialog));
        g_signal_connect(dialog, "response", G_CALLBACK(answered), &choice);
        gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
    });
    return choice.get_future().get();
}

std::optional<fs::path> Window::pick_file(const std::string& filterName, const std::string& extension) {
    std::string pattern = "*.";
    for (const char c : extension) pattern += {'[', g_ascii_tolower(c), g_ascii_toupper(c), ']'};
    return pick("Choose a file", GTK_FILE_CHOOSER_ACTION_OPEN, [&](GtkFileChooser* chooser) {
        GtkFileFilter* filter = gtk_file_filter_new();
        gtk_file_filter_set_name(filter, filterName.c_str());
        gtk_file_filter_add_pattern(filter, pattern.c_str());
        gtk_file_chooser_add_filter(chooser, filter);
    });
}

std::optional<fs::path> Window::pick_new_file(const std::string& name) {
    return pick("Save as", GTK_FILE_CHOOSER_ACTION_SAVE, [&](GtkFileChooser* chooser) {
        gtk_file_chooser_set_do_overwrite_confirmation(chooser, true);
        gtk_file_chooser_set_current_name(chooser, name.c_str());
    });
}

bool Window::notify(const std::string& title, const std::string& body) {
    const auto plainBody = escape_html(body);  // the desktop reads tags in it
    GVariantBuilder hints;
    g_variant_builder_init(&hints, G_VARIANT_TYPE_VARDICT);
    g_variant_builder_add(&hints, "{sv}", "desktop-entry", g_variant_new_string(g_get_prgname()));
    // clang-format off
    GVariant* notification = g_variant_new("(susssasa{sv}i)", settings_.title.c_str(), 0, g_get_prgname(),
        title.c_str(), plainBody.c_str(), nullptr, &hints, -1);
    // clang-format on
    return call_desktop(
        "org.freedesktop.Notifications", "/org/freedesktop/Notifications", "Notify", notification);
}

// The web view itself tells screen readers nothing about messages that appear on the page.
void Window::announce(const std::string& text) {
    on_window_thread([this, text] {
        AtkObject* accessible = gtk_widget_get_accessible(GTK_WIDGET(window_));
        if (g_signal_lookup("announcement", G_OBJECT_TYPE(accessible)))  // not in old versions
            g_signal_emit_by_name(accessible, "announcement", text.c_str());
    });
}

// If the web view cannot start its own processes, it reports a fatal error, after which GLib ends this
// process. Nothing more can be shown in it, so it starts again and only tells the player.
constexpr const char* brokenWebView = "TALLOWICK_BROKEN_WEB_VIEW";

GLogWriterOutput write_to_log(GLogLevelFlags level, const GLogField* fields, gsize count, gpointer nothing) {
    const auto output = g_log_writer_default(level, fields, count, nothing);
    // Other libraries name themselves.
    const bool hasName = std::any_of(
        fields, fields + count, [](auto& field) { return field.key == std::string_view("GLIB_DOMAIN"); });
    if ((level & G_LOG_LEVEL_ERROR) && !hasName) {
        ::setenv(brokenWebView, "1", true);
        ::execl("/proc/self/exe", "tallowick", nullptr);
    }
    return output;
}

}  // namespace

int run_shell(const ShellSettings& settings, const std::vector<std::string>& arguments, ShellEvents events,
    const std::function<void(Shell&)>& ready) {
    g_set_prgname("tallowick");
    if (!gtk_init_check(nullptr, nullptr))
        throw std::runtime_error("there is no display to open a window on");
    if (std::getenv(brokenWebView)) throw std::runtime_error(webViewFailure);
    g_log_set_writer_func(write_to_log, nullptr, nullptr);
    auto* window = new Window(settings, arguments, std::move(events));  // the process ends before it does
    ready(*window);
    window->open();
    gtk_main();
    return 0;
}

void show_failure(const std::string& sentence) {
    if (!gtk_init_check(nullptr, nullptr)) return;
    GtkWidget* dialog = gtk_message_dialog_new(
        nullptr, GtkDialogFlags(), GTK_MESSAGE_ERROR, GTK_BUTTONS_CLOSE, "%s", sentence.c_str());
    gtk_window_set_title(GTK_WINDOW(dialog), "Tallowick");
    gtk_dialog_run(GTK_DIALOG(dialog));
    gtk_widget_destroy(dialog);
}

}  // namespace tallowick
