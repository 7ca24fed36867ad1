#pragma once

// What the log-in library asks: which worlds an account may enter, and where a server lies, with a ticket for it. Its
// requests come in envelopes with an id, which the answer's envelope repeats.

#include <optional>

#include "standin/login/Desk.h"

namespace standin {

constexpr uint32_t LoginRequestKind = 0x2F00F001;

// The patch server lies at `patchAddress`.
std::optional<Note> AnswerLoginRequest(Accounts& accounts, const std::string& patchAddress, const Account& account,
                                       const Note& request);

}  // namespace standin
