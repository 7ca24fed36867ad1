#include "standin/login/Accounts.h"

#include <array>
#include <sstream>

#include "platform/File.h"
#include "platform/FileUpdate.h"
#include "platform/Format.h"
#include "platform/IniFile.h"
#include "platform/Process.h"
#include "platform/RandomBytes.h"

namespace standin {

std::string Accounts::FindFolder() {
    std::string folder = platform::FolderPart(platform::ProgramPath());
    while (!folder.empty()) {
        const std::string found = folder + "sample/online";
        if (platform::IsFolder(found)) return found;
        folder = platform::FolderPart(folder.substr(0, folder.size() - 1));
    }
    return {};
}

bool Accounts::Load(const std::string& folder) {
    platform::IniFile people, places;
    const bool isThere = platform::FileExists(folder + "/accounts.ini") && platform::FileExists(folder + "/worlds.ini");
    if (!isThere || !people.Load(folder + "/accounts.ini") || !places.Load(folder + "/worlds.ini")) return false;
    for (const std::string& name : people.Sections()) {
        Account account{name, people.Get(name, "password"), {}, people.Get(name, "keeper") == "1"};
        std::istringstream names(people.Get(name, "worlds"));
        for (std::string world; std::getline(names, world, ',');)
            account.worlds.push_back(world);
        accounts[name] = account;
    }
    for (const std::string& name : places.Sections())
        worlds.push_back({name, places.Get(name, "id"), places.Get(name, "address")});
    return true;
}

const Account* Accounts::Check(const Credentials& credentials) const {
    const auto account = accounts.find(credentials.name);
    if (account == accounts.end()) return nullptr;
    // A password may be shown as a ticket, for clients that have no other way.
    const bool isPassword = credentials.kind != Credentials::NameOnly && credentials.proof == account->second.password;
    const bool isTicket = credentials.kind == Credentials::Ticket && IsTicketOf(credentials.name, credentials.proof) &&
                          tickets[credentials.proof].isProved;
    return isPassword || isTicket ? &account->second : nullptr;
}

bool Accounts::IsTicketOf(const std::string& name, const std::string& ticket) {
    const auto found = tickets.find(ticket);
    return found != tickets.end() && found->second.name == name;
}

std::string Accounts::IssueTicket(const Account& account, bool isProved) {
    std::array<std::byte, 16> bytes;
    std::string ticket;
    if (!platform::RandomBytes(bytes)) return ticket;
    for (const std::byte each : bytes)
        ticket += platform::Format("%02x", static_cast<uint8_t>(each));
    tickets[ticket] = {account.name, isProved};
    return ticket;
}

}  // namespace standin
