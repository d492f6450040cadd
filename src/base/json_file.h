#pragma once

#include <functional>
#include <mutex>
#include <optional>

#include "damaged_files.h"
#include "readable_parts.h"
#include "record.h"

namespace tallowick {

// A file that holds one value. It is read again on every use and replaced as a whole. If the file is damaged,
// it is replaced by the parts that can still be read, and the damaged file is kept beside it.
template <class Content>
class JsonFile {
public:
    explicit JsonFile(fs::path path, std::optional<Secrets> secrets = std::nullopt)
        : path_(std::move(path)), secrets_(std::move(secrets)) {}

    // An empty value when the file is missing or cannot be opened.
    Content read() {
        std::error_code error;
        auto content = read(error);
        if (error) note_closed_file(path_);
        return content;
    }

    // The same, but `error` tells whether there is a file that cannot be opened.
    Content read(std::error_code& error) {
        const auto text = read_text(error);
        if (auto content = parse(text)) return std::move(*content);
        const std::lock_guard guard(lock());  // another thread may have mended it by now
        std::error_code unwritten;  // if the disk takes no mended file, the caller still gets the value
        return open(unwritten).content;
    }

    // Reads, changes and replaces the file, one change at a time. What cannot be opened is not overwritten.
    std::error_code change(const std::function<void(Content&)>& change) {
        const std::lock_guard guard(lock());
        std::error_code error;
        auto [text, content] = open(error);
        if (error) return error;
        change(content);
        const auto written = write_pretty_json(content, protection());
        return text == written ? std::error_code() : replace_file(path_, written);
    }

private:
    struct Opened {
        std::string text;
        Content content;
    };

    // One lock for all files with this type of content. It is never held during a wait for the network.
    static std::mutex& lock() {
        static std::mutex lock;
        return lock;
    }

    std::string read_text(std::error_code& error) const {
        auto text = read_file(path_, error);
        if (error == std::errc::no_such_file_or_directory) error.clear();
        return std::move(text).value_or("");
    }

    std::optional<Content> parse(std::string_view text) {
        return text.empty() ? Content{} : try_read_json<Content>(text, protection());
    }

    Opened open(std::error_code& error) {
        auto text = read_text(error);
        if (auto content = parse(text)) return {std::move(text), std::move(*content)};
        const auto reads = [&](const JsonValue& value) { return parse(write_json(value)).has_value(); };
        const auto damaged = try_read_json<JsonValue>(text).value_or(JsonValue());
        const auto parts = readable_parts(damaged, read_json<JsonValue>(write_json(Content{})), reads);
        auto content = *parse(write_json(parts));
        if (has_members_of(parts, damaged)) return {std::move(text), std::move(content)};  // nothing is lost
        try {
            text = write_pretty_json(content, protection());
            error = replace_damaged_file(path_, text);
        } catch (const std::system_error& failed) {  // no secret can be protected
            error = failed.code();
        }
        return {std::move(text), std::move(content)};
    }

    Secrets* protection() { return secrets_ ? &*secrets_ : nullptr; }

    fs::path path_;
    std::optional<Secrets> secrets_;
};

}  // namespace tallowick
