// An empty window for comparison with the program's window: the same web view with one line of text. With an
// argument it does not use the graphics card's driver, as the program does.

#include <webkit2/webkit2.h>

#include <cstdlib>

int main(int count, char**) {
    if (count > 1) {
        setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", true);
        setenv("WEBKIT_WEB_RENDER_DEVICE_FILE", "none", true);
    }
    gtk_init(nullptr, nullptr);
    WebKitWebContext* context = webkit_web_context_new();
    webkit_web_context_set_automation_allowed(context, true);
    GtkWidget* view = GTK_WIDGET(g_object_new(
        WEBKIT_TYPE_WEB_VIEW, "web-context", context, "is-controlled-by-automation", true, nullptr));
    const auto hand_out = +[](WebKitWebContext*, WebKitAutomationSession* session, gpointer view) {
        g_signal_connect(session,
            "create-web-view",
            G_CALLBACK(+[](WebKitAutomationSession*, gpointer view) { return view; }),
            view);
    };
    g_signal_connect(context, "automation-started", G_CALLBACK(hand_out), view);
    webkit_web_view_load_html(WEBKIT_WEB_VIEW(view), "<title>Empty</title><p>Empty", nullptr);

    GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 1060, 680);
    gtk_container_add(GTK_CONTAINER(window), view);
    gtk_widget_show_all(window);
    gtk_main();
}
