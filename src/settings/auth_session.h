#pragma once

#include <cstdint>
#include <string>

#include "record.h"

namespace tallowick {

struct TallowickAuthUser {
    std::int64_t id = 0;
    std::string bnetSub;
    std::string battletag;
    std::int64_t createdAt = 0;
};

constexpr auto describe(Type<TallowickAuthUser>) {
    return record(field<&TallowickAuthUser::id>,
        field<&TallowickAuthUser::bnetSub>(mayBeNull),
        field<&TallowickAuthUser::battletag>,
        field<&TallowickAuthUser::createdAt>(mayBeNull));
}

struct TallowickAuthSession {
    std::string token;
    TallowickAuthUser user;
    std::uint64_t loggedInAt = 0;
    // The server that issued the token; the token must not be sent to any other; older versions did not store
    // it.
    std::string server;
};

constexpr auto describe(Type<TallowickAuthSession>) {
    return record(field<&TallowickAuthSession::token>(secret),
        field<&TallowickAuthSession::user>,
        field<&TallowickAuthSession::loggedInAt>,
        field<&TallowickAuthSession::server>(or_default | left_out));
}

}  // namespace tallowick
