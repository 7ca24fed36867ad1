/*
 * Translates the service's result codes into names for the log and into error numbers for scripts.
 * The two lookups are independent: NameOf splits a code into a family and an offset and finds the
 * offset in groups of consecutive names, while ErrorNumberOf searches a flat table for the whole
 * code. Either may know a code that the other does not. Both only read constant tables.
 */
#include "client/outside/presence/VaskResult.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace vask_result {

namespace {

// The service's own results: successes and failures that count up from a first one. An empty name is a gap.
constexpr online::Result Failures = 0xC1120000, Successes = 0x41120000;

// A name's number is first plus its place in the list, so a gap must keep its entry: without it,
// every later name in the group would move down by one.
struct Group {
    uint32_t first;
    std::initializer_list<std::string_view> names;  // without what they begin with
};

// The first group runs from 0x01 to 0x1A and the next begins at 0x1D, because 0x1B and 0x1C are
// successes, which NameOf handles by itself. Groups must not overlap, as the first that fits is
// taken.
const Group Groups[] = {
    {0x0001,
     {"VERSION_NOT_AVAIL",
      "BUFFER_TOO_SMALL",
      "INTERNAL",
      "INVALID_STATUS",
      "STR_TOO_LONG",
      "PENDING",
      "ATTR_NOT_FOUND",
      "NOT_INITED",
      "ALREADY_INITED",
      "WRONG_THREAD",
      "",
      "INVALID_CHARACTER",
      "READONLY",
      "MISSING_OBJECT",
      "INVALID_OP",
      "TIMEOUT",
      "NOT_LOGGED_IN",
      "INVALID_USER",
      "INVALID_ARG",
      "ALREADY_EXISTS",
      "ALREADY_CLOSED",
      "ALREADY_LOGGED_IN",
      "ATTRIBUTE_NOT_SET",
      "REQUEST_DENIED",
      "INVALID_NAME_LENGTH",
      "TOO_MANY"}},
    {0x001D, {"INI_READ_ERROR"}},
    {0x0400,
     {"CANNOT_INIT_WINSOCK", "FAILED_TO_CONNECT", "CONNECTION_CLOSED", "SEND_FAILED", "NO_ADAPTER", "NOT_CONNECTED",
      "WINSOCK_ERROR", "RECEIVE_FAILED", "WAITMAX_EXCEEDED", "CONNECTION_DROPPED", "CONNECTION_CLOSED_SERVERINITIATED",
      "CONNECTION_CLOSED_CLIENTINITIATED", "CONNECTION_SERVERBOOT", "CONNECTION_CLIENTDISCONNECT",
      "CONNECTION_DROPPED_GONE", "CONNECTION_DROPPED_LOST"}},
    {0x0800,
     {"AUTH_INVALID_STATUS", "AUTH_PENDING", "AUTH_TIMEOUT", "AUTH_INVALID_PACKET", "AUTH_USER_CANCEL", "AUTH_DENIED",
      "AUTH_INVALID_TICKET", "AUTH_NO_CACHE", "AUTH_NO_LOGIN_INFO", "NOT_AUTHORIZED", "", "NOT_TICKETED",
      "ALREADY_TICKETED", "TICKET_EXPIRED", "KELLET_NAME_CHANGED"}},
    {0x0C00,
     {"MATCH_NO_KEY", "MATCH_NO_PLAYER", "MATCH_PLAYER_EXISTS", "MATCH_RONLY_ATTR", "PROTOCOL_ERROR",
      "BAD_PROTOCOL_VER", "NO_QUERYSERVER", "ALREADY_RUNNING", "CLOSED", "INVALID_COLUMN", "DISCONNECTED", "NOT_READY",
      "CANNOT_DELETE"}},
    {0x1000,
     {"USERNAME_ALREADY_TAKEN", "INVALID_USERNAME_LENGTH", "INVALID_USERNAME_OBSCENE", "INVALID_PASSWORD",
      "INVALID_USERID", "ACCOUNT_BANNED", "MAC_BANNED", "AUTHENTICATION_FAILURE", "CHANGED_TOO_RECENTLY",
      "ALREADY_IN_LIST"}},
    {0x1400, {"FAILED_LIST_ADD", "NOT_IN_LIST", "NOT_REQUESTED", "DO_NOT_DISTURB", "ALREADY_PENDING"}},
    {0x1800, {"INVALID_ROOM", "ALREADY_IN_ROOM", "NOT_INVITED", "ROOM_LIMIT"}},
    {0x1C00,
     {"XML_SYNTAX_ERROR", "TOO_MANY_ATTRIBUTES", "MISMATCHED_XML_TAGS", "INDEX_TOO_GREAT", "NOT_FOUND",
      "NESTING_TOO_DEEP", "BAD_AMP_CODE"}},
    {0x2000, {"INVALID_PERSONA", "ALREADY_IN_PERSONA", "PERSONA_ALREADY_TAKEN", "INVALID_SHARDID", "INVALID_OWNERID"}},
};

// Two of the service's successes are listed too: scripts get 51012 for 0x4112001B and 51021 for
// 0x4112001C, not 0. Different results may share a number, as 0xC1120014 and 0x4112001B do.
constexpr struct {
    online::Result result;
    uint32_t error;
} ErrorNumbers[] = {
    {online::Ok, 0},     {0x8000000A, 51004}, {0x80070005, 51023}, {0xC1120005, 51016}, {0xC112000C, 200},
    {0xC112000F, 51011}, {0xC1120010, 51022}, {0xC1120011, 51003}, {0xC1120012, 51005}, {0xC1120014, 51012},
    {0x4112001B, 51012}, {0xC1120018, 51007}, {0xC1121003, 51014}, {0xC1121009, 51008}, {0xC1121401, 51006},
    {0xC1121800, 51010}, {0xC1121802, 51015}, {0xC1121803, 51013}, {0xC1121C04, 51017}, {0xC1122000, 51019},
    {0xC1122002, 51018}, {0xC1122003, 51020}, {0x4112001C, 51021},
};
// For every result without a row, a success included. Banned, 0xC1121005, has a name but no row,
// so scripts see 51009.
constexpr uint32_t OtherError = 51009;

}  // namespace

PString NameOf(online::Result result) {
    if (result == (Successes | 0x1B)) return "QX_S_ALREADY_EXISTS";
    if (result == (Successes | 0x1C)) return "QX_S_DOESNT_EXIST";
    // The upper half must match exactly, so codes of other families, such as 0x80070005, get no
    // name even when they have an error number.
    if ((result & 0xFFFF0000) != Failures) return {};
    const uint32_t number = result & 0xFFFF;
    for (const Group& group : Groups) {
        // The first test also keeps the unsigned subtraction from wrapping below zero.
        if (number < group.first || number - group.first >= group.names.size()) continue;
        // For 0xC1120012 the number is 0x12 and the group begins at 1, so entry 17 is taken and
        // the result is QX_E_INVALID_USER.
        const std::string_view name = group.names.begin()[number - group.first];
        return name.empty() ? PString() : PString::Concat("QX_E_", PString(name));
    }
    return {};
}

uint32_t ErrorNumberOf(online::Result result) {
    const auto found = std::ranges::find(ErrorNumbers, result, [](const auto& row) { return row.result; });
    return found == std::end(ErrorNumbers) ? OtherError : found->error;
}

}  // namespace vask_result
