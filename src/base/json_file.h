#pragma once

#include <functional>
#include <mutex>
#include <optional>

#include "files.h"
#include "record.h"

namespace tallowick {

// A file that holds one value. It is read afresh on every use and replaced whole.
template <class Content>
class JsonFile {
public:
    explicit JsonFile(fs::path path, std::optional<Secrets> secrets = std::nullopt)
        : path_(std::move(path)), secrets_(std::move(secrets)) {}

    // An empty value when the file is missing or does not read.
    Content read() {
        std::error_code ignored;
        return read(ignored);
    }

    // The same for who must know whether there is a file that cannot be opened.
    Content read(std::error_code& error) {
        const auto text = read_file(path_, error);
        if (error == std::errc::no_such_file_or_directory) error.clear();
        return try_read_json<Content>(text.value_or(""), protection()).value_or(Content{});
    }

    // Reads, changes and replaces the file, one change at a time. What did not parse is kept beside the new
    // file, and what cannot be opened is not overwritten.
    std::error_code change(const std::function<void(Content&)>& change) {
        static std::mutex lock;  // of all files with such a content; never held across a wait on the network
        const std::lock_guard guard(lock);
        std::error_code error;
        const auto text = read_file(path_, error);
        if (!text && error != std::errc::no_such_file_or_directory) return error;

        auto content = text ? try_read_json<Content>(*text, protection()) : Content{};
        const bool damaged = !content;
        if (damaged) content.emplace();
        change(*content);
        const auto written = write_pretty_json(*content, protection());
        if (text == written) return {};
        if (damaged && (error = keep_damaged_file(path_))) return error;
        return replace_file(path_, written);
    }

private:
    Secrets* protection() { return secrets_ ? &*secrets_ : nullptr; }

    fs::path path_;
    std::optional<Secrets> secrets_;
};

}  // namespace tallowick
