/*
 * Answers one request of the log-in library by looking up the ids of its message and body in a
 * table of handlers. AnswerLoginRequest reads the envelope and begins the response; the handler
 * that fits reads on from the same reader and appends to the same writer. It returns 0 or a
 * failure code. With a code, what was written so far is dropped and a short failure note goes back
 * instead.
 */
#include "standin/login/LoginRequests.h"

#include <algorithm>

#include "platform/CodePage.h"
#include "platform/Text.h"

namespace standin {

namespace {

constexpr uint32_t ResponseKind = 0x2F00F002, FailureKind = 0x2F00F003;
constexpr uint32_t NoSubscription = 0x8004D003, Unanswerable = 0x8004D007, Offline = 0x8004D010;
constexpr int32_t IsOpen = 4;  // a mark of worlds

constexpr std::string_view PatchService = "{0BD30E02-9160-4EED-B9E4-ADE295DE3820}",
                           GameService = "{F7B12179-EBE6-411F-9DF8-65DD50307D5A}";

using Id = std::array<uint8_t, 16>;

// As it travels: the first three numbers little-endian, the rest byte by byte.
constexpr Id IdOf(std::string_view text) {
    // The place of each written byte in the id: D52561B0-1379 becomes B0 61 25 D5 79 13.
    constexpr int Order[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
    Id id{};
    int digits = 0;
    for (const char each : text) {
        if (each == '-') continue;
        uint8_t& byte = id[Order[digits++ / 2]];
        // Two digits share a byte, the first moving up four bits when the second comes. Letters
        // must be capitals, as they are in Rows.
        byte = static_cast<uint8_t>(byte << 4 | (each <= '9' ? each - '0' : each - 'A' + 10));
    }
    return id;
}

Id TakeId(Reader& reader) {
    Id id{};
    std::ranges::copy(reader.TakeBytes(id.size()), id.begin());
    return id;
}

std::string TakeText(Reader& reader) {
    const std::span<const uint8_t> bytes = reader.TakeBytes(reader.TakeCompact());
    return {bytes.begin(), bytes.end()};
}
std::string TakeWideText(Reader& reader) {
    // Capped by the bytes left, so that a short request which claims four billion characters
    // cannot make the string that long.
    std::u16string text(std::min<size_t>(reader.TakeCompact(), reader.Left()), u'\0');
    for (char16_t& each : text)
        each = reader.Take<char16_t>();
    return platform::ToUtf8(text);
}
void PutText(Writer& writer, const std::string& text) {
    writer.PutCompact(static_cast<uint32_t>(text.size()));
    writer.PutBytes({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}
void PutWideText(Writer& writer, const std::string& text) {
    const std::u16string wide = platform::FromUtf8(text);
    writer.PutCompact(static_cast<uint32_t>(wide.size()));
    for (const char16_t each : wide)
        writer.Put(each);
}

// Whom a request is answered for, and from what.
struct Asker {
    // References only, for the length of one call.
    Accounts& accounts;
    const std::string& patchAddress;
    const Account& account;
};

// Finds a world by name or by id, or gives null. The pointer leads into `accounts.worlds` and
// holds only until that list is changed.
const World* FindWorld(const Accounts& accounts, const std::string& name) {
    const auto found = std::ranges::find_if(
        accounts.worlds, [&name](const World& each) { return each.name == name || each.id == name; });
    return found != accounts.worlds.end() ? &*found : nullptr;
}

// Both write the response's fields, or answer why there is none.
uint32_t ListWorlds(const Asker& asker, Reader&, Writer& response) {
    response.PutCompact(static_cast<uint32_t>(asker.account.worlds.size()));
    for (const std::string& name : asker.account.worlds) {
        const World* const world = FindWorld(asker.accounts, name);
        PutWideText(response, name);
        // A world that only the account knows is listed too, as not open and with an empty id,
        // since the count above includes it.
        response.Put(world && !world->address.empty() ? IsOpen : 0);
        PutText(response, world ? world->id : std::string());
    }
    return 0;
}

uint32_t FindServer(const Asker& asker, Reader& request, Writer& response) {
    const std::string worldName = TakeWideText(request), service = TakeText(request);
    if (request.HasFailed()) return Unanswerable;
    std::string address;
    // CompareNoCase gets plain pointers, so both constants must stay whole literals, which end in
    // a zero.
    const bool isPatch = platform::CompareNoCase(service.c_str(), PatchService.data()) == 0;
    if (isPatch) {
        address = asker.patchAddress;
    } else if (platform::CompareNoCase(service.c_str(), GameService.data()) == 0) {
        const World* const world = FindWorld(asker.accounts, worldName);
        // The request may have given the world's id, but the account lists names, hence
        // `world->name` and not `worldName`.
        if (!world || !std::ranges::count(asker.account.worlds, world->name)) return NoSubscription;
        address = world->address;
    }
    // Reached with no address in three cases: the patch server has none, the world has none at
    // present, or the service is neither of the two.
    if (address.empty()) return Offline;
    PutWideText(response, address);
    // Players show theirs to the game's server, where others may hear it: so it proves nothing here.
    PutText(response, asker.accounts.IssueTicket(asker.account, isPatch));
    PutWideText(response, asker.account.name);
    return 0;
}

// By the classes of the message and its two bodies
constexpr struct {
    Id message, request, response;
    uint32_t (*answer)(const Asker& asker, Reader& request, Writer& response);
} Rows[] = {
    {IdOf("D52561B0-1379-4792-8514-7199BA13526D"), IdOf("137736DC-7F0D-42BC-B4D9-16126DED4FE7"),
     IdOf("2E9B41B9-F505-4CA3-91DA-8FE8057AF377"), ListWorlds},
    {IdOf("18E552C8-972F-4780-8825-C5F16A0AD632"), IdOf("78D789B8-A214-41BF-8203-2792640FF3B6"),
     IdOf("26802A2E-25F7-4880-AAF5-A25CBE8925E9"), FindServer},
};

}  // namespace

std::optional<Note> AnswerLoginRequest(Accounts& accounts, const std::string& patchAddress, const Account& account,
                                       const Note& request) {
    Reader reader(request.data);
    reader.Take<uint8_t>();  // marks
    // The order counts: declarators are evaluated from left to right, so the number is read before
    // the message's id.
    const Id number = TakeId(reader), message = TakeId(reader);
    // Without a body the id stays zero, which fits no row, so the request is unanswerable.
    const Id body = reader.Take<uint8_t>() == 1 ? TakeId(reader) : Id();
    // Only a broken envelope gets no answer at all. Later faults are told in a failure note, as
    // the number to repeat is known by then.
    if (reader.HasFailed()) return {};

    uint32_t failure = Unanswerable;
    Writer response;
    response.Put(uint8_t{0}).PutBytes(number).Put(uint8_t{1});
    for (const auto& row : Rows) {
        // No two rows have the same message, so at most one handler writes to the response.
        if (row.message != message || row.request != body) continue;
        response.PutBytes(row.response);
        failure = row.answer({accounts, patchAddress, account}, reader, response);
    }
    if (failure == 0) return Note{ResponseKind, request.id + 1, response.bytes};
    return Note{FailureKind, request.id + 1, Writer().Put(uint8_t{0}).PutBytes(number).Put(failure).bytes};
}

}  // namespace standin
