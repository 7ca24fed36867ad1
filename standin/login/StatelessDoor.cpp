/*
 * Answers a log-in post in one exchange: takes the key it brings, deciphers the text, checks the
 * credentials and enciphers the answer with the same key. With a payload, the desk answers the
 * note in it; without one, a known account gets a session with a fresh ticket and anybody else the
 * verdict. No client is remembered between posts, so each post needs its own credentials and a key
 * not used before.
 */
#include "standin/login/StatelessDoor.h"

#include "standin/login/LoginData.h"

namespace standin {

namespace {

constexpr uint32_t Format = 2;  // begins every part
// Deciphering takes its time, in which nobody else is served.
constexpr size_t LongestPost = 1 << 17;

Writer Begin() {
    Writer writer;
    // The low byte comes first, and Format must stay below 256 to fit in it.
    writer.bytes = {Format, 0, 0, 0};
    return writer;
}
void PutBlock(Writer& writer, const Bytes& block) {
    writer.Put(static_cast<uint32_t>(block.size())).PutBytes(block);
}
Bytes PackNote(const std::optional<Note>& note) {
    // Nothing becomes an empty block, which the answer still holds with a length of 0.
    if (!note) return {};
    Writer writer = Begin();
    writer.Put(note->kind).Put(note->id);
    PutBlock(writer, note->data);
    return writer.bytes;
}

}  // namespace

HttpReply StatelessDoor::Answer(const HttpRequest& request) {
    const HttpReply senseless{.status = 400, .body = "This makes no sense.\n"};
    Reader outer({reinterpret_cast<const uint8_t*>(request.body.data()), request.body.size()});
    platform::CipherKey key;
    // Looked at before TakeKey, which does the first slow work and also marks the key as seen.
    if (request.body.size() > LongestPost) return senseless;
    if (outer.Take<uint32_t>() != Format || !TakeKey(TakeBlock(outer), key)) return senseless;
    const std::span<const uint8_t> cipher = TakeBlock(outer);
    Bytes text(cipher.begin(), cipher.end());
    size_t size = text.size();
    if (outer.HasFailed() || !key.Decrypt(std::as_writable_bytes(std::span(text)), size)) return senseless;

    Reader inner({text.data(), size});
    if (inner.Take<uint32_t>() != Format) return senseless;
    const bool hasCredentials = inner.Take<uint8_t>() == 1;
    // The log-in may be enciphered once more, but then with another key: the post's own is already
    // known to TakeKey and would be refused.
    const std::optional<LoginData> login = hasCredentials ? ReadLoginData(inner) : std::nullopt;
    const std::span<const uint8_t> payload = TakeBlock(inner);
    if (inner.HasFailed()) return senseless;
    const Account* const account = login ? accounts.Check(login->credentials) : nullptr;

    Bytes session, message;
    if (!payload.empty()) {
        if (!account) return {.status = 403, .body = "Nobody knows you.\n"};
        Reader reader(payload);
        Note note;
        reader.Take<uint32_t>();
        note.kind = reader.Take<uint32_t>();
        note.id = reader.Take<uint64_t>();
        const std::span<const uint8_t> data = TakeBlock(reader);
        note.data.assign(data.begin(), data.end());
        // A note that cannot be read leaves both blocks empty, and the client still gets an
        // enciphered answer.
        if (!reader.HasFailed()) message = PackNote(desk.Answer(*account, note));
    } else if (account) {
        logins++;
        Writer writer = Begin();
        writer.Put(sessionSeconds).Put(uint8_t{1});
        PutLoginData(writer, account->name, accounts.IssueTicket(*account));
        session = writer.bytes;
    } else {
        message = PackNote(MakeVerdict(Desk::WrongAccount));
    }

    Writer answer = Begin();
    PutBlock(answer, session);
    PutBlock(answer, message);
    size = answer.bytes.size();
    // Enciphering works in place and needs the padded room. `size` goes in as the length of the
    // plain answer and comes back as that of the enciphered one.
    answer.bytes.resize(key.PaddedSize(size));
    if (!key.Encrypt(std::as_writable_bytes(std::span(answer.bytes)), size)) return senseless;
    return {.body = {reinterpret_cast<const char*>(answer.bytes.data()), size}, .type = "application/octet-stream"};
}

}  // namespace standin
