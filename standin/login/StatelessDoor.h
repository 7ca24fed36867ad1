#pragma once

// /stateless: each post is a client's word for itself, enciphered with a key that it brings for the server alone. The
// answer goes back with the same key, grants a session and may bring a message.

#include "standin/http/HttpServer.h"
#include "standin/login/Desk.h"

namespace standin {

class StatelessDoor {
public:
    StatelessDoor(Accounts& knownAccounts, const Desk& requestsDesk) : accounts(knownAccounts), desk(requestsDesk) {}

    HttpReply Answer(const HttpRequest& request);

    int32_t sessionSeconds = 600;
    uint32_t logins = 0;  // and renewals, so far

private:
    Accounts& accounts;
    const Desk& desk;
};

}  // namespace standin
