#pragma once

#include <cstdlib>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "files.h"
#include "loopback_server.h"
#include "record.h"

namespace tallowick {

// A single server plays all catalogues. Each test sets the answers. Everything else is "not found".
class PlayedServices {
public:
    using Answers =
        std::map<std::string, std::string>;  // whole answers by the beginning of "GET /service/path"

    // The program only reads the services' addresses once, so all tests use the same server.
    static PlayedServices& get() {
        static PlayedServices services;
        return services;
    }

    void play(Answers answers) {
        const std::lock_guard guard(lock_);
        answers_ = std::move(answers);
        requests_.clear();
    }

    std::string address(std::string_view path) const { return server_.address(path); }

    std::vector<std::string> requests(std::string_view beginning = "") {
        const std::lock_guard guard(lock_);
        std::vector<std::string> found;
        for (const auto& request : requests_) {
            if (request.starts_with(beginning)) found.push_back(request);
        }
        return found;
    }

private:
    PlayedServices() {
        std::map<std::string, std::string> addresses;
        for (const char* name :
            {"curseforge", "curseforge_keys", "github_api", "wowinterface", "tukui", "server"}) {
            addresses[name] = server_.address("/" + std::string(name));
        }
        const auto file = folder_.path() / "services.json";
        replace_file(file, write_json(addresses));
        setenv("TALLOWICK_SERVICES", file.c_str(), 1);
    }

    std::string answer(const std::string& request) {
        const std::lock_guard guard(lock_);
        requests_.push_back(request);
        // If several paths match, the longest one is used.
        for (auto row = answers_.rbegin(); row != answers_.rend(); ++row) {
            if (request.starts_with(row->first)) return row->second;
        }
        return LoopbackServer::answer(404, "{}");
    }

    std::mutex lock_;
    Answers answers_;
    std::vector<std::string> requests_;
    TemporaryFolder folder_;
    LoopbackServer server_{[this](const std::string& request) { return answer(request); }};
};

}  // namespace tallowick
