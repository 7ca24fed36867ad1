/*
 * Finds the handler for a request's kind in a table and returns its answer, or nothing when the
 * kind is unknown or the handler declines. The constructor enters the two built-in kinds, and Add
 * can enter more or replace them.
 */
#include "standin/login/Desk.h"

#include "standin/login/LoginRequests.h"

namespace standin {

namespace {

// Requests begin with a byte of marks and their number, which the answer repeats.
struct RequestHead {
    // Members are initialized in the order of their declaration, which must therefore stay that of
    // the bytes: marks, then number.
    explicit RequestHead(Reader& reader) : marks(reader.Take<uint8_t>()), number(reader.Take<uint32_t>()) {}
    const uint8_t marks;
    const uint32_t number;
};

}  // namespace

Desk::Desk(Accounts& accounts) {
    Add(WorldNames, [](const Account& account, const Note& request) -> std::optional<Note> {
        Reader reader(request.data);
        const RequestHead head(reader);
        if (reader.HasFailed()) return {};
        Writer answer;
        answer.Put(uint8_t{0}).Put(head.number).PutCompact(static_cast<uint32_t>(account.worlds.size()));
        for (const std::string& each : account.worlds) {
            answer.PutCompact(static_cast<uint32_t>(each.size()));
            answer.PutBytes({reinterpret_cast<const uint8_t*>(each.data()), each.size()});
        }
        // The kind becomes 0x2E100001, and the id is the next after the request's.
        return Note{WorldNames | AnswerBits, request.id + 1, answer.bytes};
    });
    // Keeps references to this desk and the accounts, so both must stay in place. The patch
    // address is read at each request and may be set later.
    Add(LoginRequestKind, [this, &accounts](const Account& account, const Note& request) {
        return AnswerLoginRequest(accounts, patchAddress, account, request);
    });
}

std::optional<Note> Desk::Answer(const Account& account, const Note& request) const {
    const auto handler = handlers.find(request.kind);
    return handler != handlers.end() ? handler->second(account, request) : std::nullopt;
}

Note MakeVerdict(uint32_t result) {
    return {Desk::Verdict, 0, Writer().Put(uint8_t{0}).Put(result).bytes};
}

}  // namespace standin
