#pragma once

// Answers the requests of those who are logged in, whichever way these came. Every kind of request has its row.

#include <functional>
#include <map>
#include <optional>

#include "standin/login/Accounts.h"
#include "standin/udp/Wire.h"

namespace standin {

struct Note {
    uint32_t kind = 0;
    uint64_t id = 0;  // the service that it is for; of an answer the client's part, whose id is the next one
    Bytes data;
};

class Desk {
public:
    using Handler = std::function<std::optional<Note>(const Account& account, const Note& request)>;

    explicit Desk(Accounts& accounts);

    // Nothing for kinds that nobody answers.
    std::optional<Note> Answer(const Account& account, const Note& request) const;
    void Add(uint32_t kind, Handler handler) { handlers[kind] = std::move(handler); }

    std::string patchAddress;  // "host:port" of the patch server, when there is one

    // The worlds of the account: a count and their names.
    static constexpr uint32_t WorldNames = 0x2E000001;
    // Message kinds of answers have these bits besides.
    static constexpr uint32_t AnswerBits = 0x20100000;
    // The server's verdict on a log-in.
    static constexpr uint32_t Verdict = 0x20000001;
    static constexpr uint32_t Welcome = 0, WrongAccount = 0x8004100E;

private:
    std::map<uint32_t, Handler> handlers;
};

Note MakeVerdict(uint32_t result);

}  // namespace standin
