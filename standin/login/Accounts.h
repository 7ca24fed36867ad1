#pragma once

// Who may come in, and where to: read from the texts in sample/online. Whoever is in has a ticket, which proves it from
// then on: to this program, and to all that were started with the same STANDIN_KEY.

#include <map>
#include <span>
#include <string>
#include <vector>

namespace standin {

struct World {
    std::string name;
    std::string id;
    std::string address;  // "host:port"; empty while its server is offline
};

struct Account {
    std::string name;
    std::string password;
    std::vector<std::string> worlds;
    bool isKeeper = false;  // helps players who call for help
};

// What a client proves itself with.
struct Credentials {
    enum Kind : uint32_t { NameOnly = 1, Password = 0x40000001, Ticket = 0x40000002 };

    uint32_t kind = 0;
    std::string name;
    std::string proof;
};

class Accounts {
public:
    // The folder with accounts.ini and worlds.ini.
    [[nodiscard]] bool Load(const std::string& folder);
    // That folder, looked for beside this program and above it; empty when there is none.
    static std::string FindFolder();

    // Null when the credentials prove nothing.
    const Account* Check(const Credentials& credentials) const;
    // Who only said his name gets one that is no proof to Check.
    static std::string IssueTicket(const Account& account, bool isProved = true);
    static bool IsTicketOf(const std::string& name, const std::string& ticket);

    std::vector<World> worlds;

private:
    std::map<std::string, Account> accounts;
};

}  // namespace standin
