#include "window.h"

#include "services.h"
#include "url.h"

namespace tallowick {
namespace {

std::string origin_of(Service service) {
    const auto url = parse_url(service_address(service));
    if (!url || !url->host) return {};
    return url->scheme + "://" + *url->host + (url->port ? ":" + std::to_string(*url->port) : "");
}

// Scripts must come from the program itself, or from a downloaded interface through a blob. The page can only
// reach our own site and server directly. For all others it must use the core.
std::string content_security_policy() {
    const auto server = origin_of(Service::server);  // the page also loads icons and maps from there
    return "default-src 'self'; script-src 'self' blob:; style-src 'self' 'unsafe-inline'; "
           "img-src 'self' data: blob: https: " +
           server + "; font-src 'self' data:; connect-src 'self' " + origin_of(Service::website) + " " +
           server +
           " http://localhost:* http://127.0.0.1:* ws://localhost:*; "
           "object-src 'none'; base-uri 'self'; frame-ancestors 'none'";
}

}  // namespace

ShellSettings main_window(std::span<const EmbeddedFile> pageFiles) {
    ShellSettings settings;
    settings.title = "Tallowick";
    settings.width = 1060;
    settings.height = 680;
    settings.smallestWidth = 780;
    settings.smallestHeight = 520;
    settings.content_security_policy = content_security_policy();
    settings.page_file = [pageFiles](std::string_view path) { return page_file(pageFiles, path); };
    for (const auto& file : pageFiles) {
        if (file.path.starts_with("/assets/app-entry-")) settings.earlyFiles.emplace_back(file.path);
    }
    settings.trayTooltip = "Tallowick — WoW Addon Manager";
    settings.trayItems = {
        {"tray_show", "Open Tallowick"},
        {"tray_check", "Check Addon Updates"},
        {"tray_quit", "Quit Tallowick"},
    };
    settings.linkSchemes = {"curseforge", "tallowick"};
    return settings;
}

}  // namespace tallowick
