#pragma once

#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

namespace tallowick {

// As long as it lives, the test's machine is in this time zone, wherever it really stands.
class TimeZone {
public:
    explicit TimeZone(const char* name) {
        if (const char* own = std::getenv("TZ")) own_ = own;
        ::setenv("TZ", name, true);
        ::tzset();
    }
    ~TimeZone() {
        own_ ? ::setenv("TZ", own_->c_str(), true) : ::unsetenv("TZ");
        ::tzset();
    }
    TimeZone(const TimeZone&) = delete;

private:
    std::optional<std::string> own_;
};

}  // namespace tallowick
