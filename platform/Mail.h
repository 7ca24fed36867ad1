#pragma once

// Mail by the user's own mail system. Texts are UTF-8. Where the environment variable PLATFORM_MAIL names a folder,
// mails are written there as files instead.

#include <string>

namespace platform {

struct Mail {
    std::string to;  // one address
    std::string subject;
    std::string body;
    bool isShownFirst = false;  // by the user's mail program, where there is one
};

// Hands the mail to the machine's mail service or else to the user's mail program, which shows it first. True once one
// of them has taken it; otherwise `error` says what was wrong.
[[nodiscard]] bool SendMail(const Mail& mail, std::string& error);

}  // namespace platform
