#include "standin/login/LoginServer.h"

#include <algorithm>

#include "standin/login/LoginRequests.h"
#include "transport/Constants.h"

namespace standin {

namespace {

// The hashes by which the online libraries know errors' names.
constexpr uint32_t VersionMismatch = 0x00A7E948, CannotAuthenticate = 0x00583B44;
constexpr uint8_t Enciphered = 8;  // flag of a message

}  // namespace

// Who proves nothing is let in as well, to hear the verdict.
uint32_t LoginServer::OnLogin(Session& client, std::span<const uint8_t> version, Reader data) {
    constexpr std::string_view Known = transport::OnlineVersion;
    if (version.size() < Known.size() || !std::equal(Known.begin(), Known.end(), version.begin()))
        return VersionMismatch;
    std::optional<LoginData> login = ReadLoginData(data);
    if (!login) return CannotAuthenticate;
    visitors[client.cookie] = {accounts.Check(login->credentials), std::move(login->key)};
    return 0;
}

void LoginServer::OnConnected(Session& client) {
    const Account* const account = visitors[client.cookie].account;
    client.Send(kind::RecipientRole, Writer().Put(++switches).bytes);
    Send(client, MakeVerdict(account ? Desk::Welcome : Desk::WrongAccount));
}

void LoginServer::OnMessage(Session& client, Message& message) {
    Visitor& visitor = visitors[client.cookie];
    size_t size = message.data.size();
    if (message.flags & Enciphered && !visitor.key.Decrypt(std::as_writable_bytes(std::span(message.data)), size)) {
        visitor.account = nullptr;  // or somebody could try out what makes sense, and so read what he has heard
        return;
    }
    message.data.resize(size);
    // Whoever knows what is enciphered can find out what a log-in says, so nobody chooses it who has no key himself.
    const bool isSecret = message.kind == LoginRequestKind && !visitor.key.IsEmpty();
    if (!visitor.account || (isSecret && !(message.flags & Enciphered))) return;
    if (const auto answer = desk.Answer(*visitor.account, {message.kind, message.id, message.data}))
        Send(client, *answer, &visitor.key);
}

// With a key the note is nobody else's to read.
void LoginServer::Send(Session& client, const Note& note, platform::CipherKey* key) {
    Message message;
    message.id = note.id;
    message.type = 1;
    message.kind = note.kind;
    message.data = note.data;
    if (key && !key->IsEmpty()) {
        size_t size = note.data.size();
        message.data.resize(key->PaddedSize(size));
        if (!key->Encrypt(std::as_writable_bytes(std::span(message.data)), size)) return;
        message.flags |= Enciphered;
    }
    if (++sequence == 0) sequence = 1;
    message.sequence = sequence;
    client.Send(message);
}

}  // namespace standin
