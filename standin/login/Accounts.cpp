/*
 * Knows the accounts and worlds from two ini files, checks credentials against them and makes
 * tickets. No ticket is stored: IssueTicket signs random letters together with the account's name,
 * and IsTicketOf signs them again and compares. Check finds nobody before Load has succeeded,
 * while tickets need only the key.
 */
#include "standin/login/Accounts.h"

#include <algorithm>
#include <array>
#include <span>
#include <sstream>

#include "platform/CipherKey.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"
#include "platform/Format.h"
#include "platform/IniFile.h"
#include "platform/Process.h"
#include "platform/RandomBytes.h"

namespace standin {

namespace {

// A ticket is some letters, of which the first tells whether a proof was given, and their signature with the name.
constexpr char Proved = 'p', Unproved = 'n';
// The first letter and 16 random bytes in hex: 1 + 2 * 16. Halved in IssueTicket, 33 gives these
// 16 again.
constexpr size_t LettersSize = 33;

std::string HexOf(std::span<const std::byte> bytes) {
    std::string text;
    for (const std::byte each : bytes)
        text += platform::Format("%02x", static_cast<uint8_t>(each));
    return text;
}

const platform::CipherKey& SigningKey() {
    // Made at the first use and the same from then on, since another key would void the tickets
    // already issued. Of a given key only the first 24 bytes count; a generated one is known to
    // this process alone.
    static const platform::CipherKey key = [] {
        platform::CipherKey made;
        std::string given;
        constexpr size_t MostSecret = 24;
        if (platform::ReadEnvironment("STANDIN_KEY", given) && !given.empty())
            return platform::CipherKey(platform::Algorithm::StreamCipher,
                                       std::as_bytes(std::span(given).first(std::min(given.size(), MostSecret))));
        (void)made.Generate(platform::Algorithm::StreamCipher);
        return made;
    }();
    return key;
}

// Empty without a key.
std::string Sign(const std::string& letters, const std::string& name) {
    if (SigningKey().IsEmpty()) return {};
    platform::Digest digest(platform::Algorithm::Sha1, &SigningKey());
    // The letters have a fixed length, so no other pair of letters and name gives the same text.
    const std::string text = letters + name;
    return digest.Add(std::as_bytes(std::span(text))) ? HexOf(digest.Finish()) : std::string();
}

}  // namespace

std::string Accounts::FindFolder() {
    std::string folder = platform::FolderPart(platform::ProgramPath());
    while (!folder.empty()) {
        const std::string found = folder + "sample/online";
        if (platform::IsFolder(found)) return found;
        // Without its last character, the separator, the path leads FolderPart to the folder
        // above.
        folder = platform::FolderPart(folder.substr(0, folder.size() - 1));
    }
    return {};
}

bool Accounts::Load(const std::string& folder) {
    platform::IniFile people, places;
    // Both files must be there and readable before anything is taken over, so a failure leaves the
    // accounts and worlds as they were.
    const bool isThere = platform::FileExists(folder + "/accounts.ini") && platform::FileExists(folder + "/worlds.ini");
    if (!isThere || !people.Load(folder + "/accounts.ini") || !places.Load(folder + "/worlds.ini")) return false;
    for (const std::string& name : people.Sections()) {
        Account account{name, people.Get(name, "password"), {}, people.Get(name, "keeper") == "1"};
        std::istringstream names(people.Get(name, "worlds"));
        // Spaces beside a comma stay part of the name.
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
    // IsTicketOf comes first because it makes sure that there is a first letter to look at. A
    // ticket with 'n' passes it and still proves nothing here.
    const bool isTicket = credentials.kind == Credentials::Ticket && IsTicketOf(credentials.name, credentials.proof) &&
                          credentials.proof.front() == Proved;
    return isPassword || isTicket ? &account->second : nullptr;
}

bool Accounts::IsTicketOf(const std::string& name, const std::string& ticket) {
    // Without a key the signature is empty, and bare letters would equal themselves; something
    // must follow them.
    if (ticket.size() <= LettersSize) return false;
    const std::string letters = ticket.substr(0, LettersSize);
    // The first letter is signed too, so an 'n' changed into a 'p' no longer matches.
    return ticket == letters + Sign(letters, name);
}

std::string Accounts::IssueTicket(const Account& account, bool isProved) {
    std::array<std::byte, LettersSize / 2> bytes;
    if (!platform::RandomBytes(bytes)) return {};
    const std::string letters = (isProved ? Proved : Unproved) + HexOf(bytes), signature = Sign(letters, account.name);
    return signature.empty() ? signature : letters + signature;
}

}  // namespace standin
