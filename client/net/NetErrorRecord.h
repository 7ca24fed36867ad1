#pragma once

// Why something failed, as a text for the player: a token of a string table. All zero is success. Servers send such
// records too, and the client passes them on.

#include <cstdint>

#include "core/StringHash.h"
#include "core/ids/StringTables.h"

struct NetErrorRecord {
    uint32_t token = 0;
    uint32_t table = 0;

    bool IsSuccess() const { return token == 0 && table == 0; }
    bool operator==(const NetErrorRecord&) const = default;
};

namespace net_error {

constexpr NetErrorRecord Named(const char* token) {
    return {StringHash(token), string_table::Network};
}

inline constexpr NetErrorRecord BadServerAddress = Named("ID_NetError_BadServerAddress");
inline constexpr NetErrorRecord CantSocket = Named("ID_NetError_CantSocket");
inline constexpr NetErrorRecord CantBind = Named("ID_NetError_CantBind");
inline constexpr NetErrorRecord CantCrypto = Named("ID_NetError_CantCrypto");
inline constexpr NetErrorRecord ClientTimedOutServer = Named("ID_ConnectionError_ClientTimedOutServer");
inline constexpr NetErrorRecord Generic = Named("ID_ConnectionError_Generic");
inline constexpr NetErrorRecord RunningSpeedhack = Named("ID_ConnectionError_RunningSpeedhack");

}  // namespace net_error
