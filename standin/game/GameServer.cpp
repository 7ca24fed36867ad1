/*
 * Checks logins, keeps a player for each connection by its cookie, and hands events on through
 * functions that others may replace. OnLogin stores account and key once all its checks have
 * passed, and the later methods look them up by the cookie. SendIntoWorld copies the player to the
 * server of the world, under the cookie he will have there.
 */
#include "standin/game/GameServer.h"

#include "core/PackCursor.h"
#include "core/StringHash.h"
#include "platform/CodePage.h"
#include "standin/game/ServerKey.h"
#include "transport/Constants.h"

namespace standin {

namespace {

constexpr uint16_t FirstSecretQueue = 6;
constexpr uint32_t WithTicket = 0x40000002, WithServiceTicket = 0x41000001;  // kinds of proof

// Texts are scrambled; what follows one begins at a multiple of four.
std::string TakeText(Reader& reader) {
    const size_t length = reader.Take<uint16_t>();
    const std::span<const uint8_t> bytes = reader.TakeBytes(length);
    std::string text(bytes.begin(), bytes.end());
    UnscrambleText(text.data(), text.size());
    // The two bytes of the length count as well: a text of 5 bytes makes 7, so 1 is skipped; one
    // of 2 makes 4, and nothing is.
    reader.TakeBytes(-(length + 2) & 3);
    return text;
}

}  // namespace

uint32_t GameServer::OnLogin(Session& client, std::span<const uint8_t> versionText, Reader data) {
    std::string version(versionText.begin(), versionText.end());
    UnscrambleText(version.data(), version.size());
    if (version != transport::GameVersion) return StringHash("ID_ConnectionError_NetVersionMismatch");

    Player player;
    const auto proof = data.Take<uint32_t>();
    const auto flags = data.Take<uint32_t>();
    data.Take<uint32_t>();  // when he came
    player.account = platform::ToUtf8(platform::Widen(TakeText(data)));
    // This text is not used, but must be taken so that the key is found behind it.
    if (flags & 2) TakeText(data);
    const std::span<const uint8_t> key = data.TakeBytes(data.Take<uint32_t>());
    const std::span<const uint8_t> shown = data.TakeBytes(data.Take<uint32_t>());
    Reader ticket(shown);
    // One kind of proof wraps the ticket as a scrambled text with its length, the other is the
    // ticket itself, byte for byte.
    const bool isForged =
        (proof == WithTicket && !isTicketOf(player.account, TakeText(ticket))) ||
        (proof == WithServiceTicket && !isTicketOf(player.account, std::string(shown.begin(), shown.end())));
    if (isForged) tell(player.account, "shows a wrong ticket");
    // Asked after the last take, so a message that breaks off anywhere ends here, before its key
    // is imported.
    if (data.HasFailed() || player.account.empty() || isForged)
        return StringHash("ID_ConnectionError_AccountAuthenticationFailed");
    if (!player.key.Import(key, ServerKey)) return StringHash("ID_ConnectionError_BadCryptoKey");
    tell(player.account, proof == WithTicket || proof == WithServiceTicket ? "logs in with a ticket" : "logs in");
    players[client.cookie] = std::move(player);
    return 0;
}

void GameServer::OnConnected(Session& client) {
    tell(players[client.cookie].account, role == Role::Characters ? "is connected" : "is in the world");
    client.Send(kind::RecipientRole, Writer().Put(++announcements).Put(role).bytes);
    entered(client);
}

// He has left the connection of the last time without a word.
uint64_t GameServer::SendIntoWorld(Session& client) {
    if (!world) return 0;
    Player& player = players[client.cookie];
    // Must come before the cookie is replaced below, as the old one tells which connection to
    // mark. A mark that is already set stays.
    for (const auto& [id, before] : world->Clients())
        before->isLeaving |= before->cookie == player.cookieInWorld;
    player.cookieInWorld = Refer(client, *world, worldAddress);
    // The world's server deciphers and names by its own map, so account and key must lie there
    // under the new cookie.
    world->players[player.cookieInWorld] = player;
    return player.cookieInWorld;
}

void GameServer::OnMessage(Session& client, Message& message) {
    const Player& player = players[client.cookie];
    // Lower queues are taken as they come, among them queue 5, which the DataShelf hears.
    if (message.queue >= FirstSecretQueue) player.key.Apply(message.data);
    tell(player.account,
         "sends " + std::to_string(message.data.size()) + " bytes to queue " + std::to_string(message.queue));
    hear(client, message);
}

void GameServer::OnLeft(Session& client) {
    tell(players[client.cookie].account, "leaves");
    // Before the player is erased, so that whoever listens can still ask for his account.
    left(client);
    players.erase(client.cookie);
}

}  // namespace standin
