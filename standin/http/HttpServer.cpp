/*
 * Serves its clients in short turns, so that the caller's loop goes on. A turn gathers bytes in
 * the client's in, TakeRequest cuts one whole request out of them, Answer lets the handler of the
 * path reply and writes the text to out, and sending empties out again. The next request is looked
 * at only when out is empty, so answers keep the order of the requests. A reply with goesOn is
 * fetched piece by piece over as many turns as it takes.
 */
#include "standin/http/HttpServer.h"

#include <algorithm>
#include <charconv>

#include "platform/Clock.h"
#include "platform/Text.h"

namespace standin {

namespace {

// The game waits while this works, so nobody gets more of its time and room than he needs.
constexpr uint32_t Slice = 5;  // milliseconds
constexpr size_t MostClients = 100, MostAtOnce = 256 << 10, LongestHead = 64 << 10, MostBytes = 4 << 20;

// Stops at the first character that is no digit, and gives 0 when there is none at the start or
// the number does not fit.
uint64_t NumberIn(std::string_view text) {
    uint64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// Takes the mark away too, but does not return it. Without a mark the whole text is taken and
// nothing is left, which ends the loops over it.
std::string_view TakeUpTo(std::string_view& text, std::string_view mark) {
    const size_t at = std::min(text.find(mark), text.size());
    const std::string_view taken = text.substr(0, at);
    text.remove_prefix(std::min(at + mark.size(), text.size()));
    return taken;
}

// "bytes=1000-1999", with or without the second number.
void CutToRange(HttpReply& reply, std::string_view range) {
    constexpr std::string_view Unit = "bytes=";
    if (!range.starts_with(Unit)) return;
    range.remove_prefix(Unit.size());
    const uint64_t first = NumberIn(TakeUpTo(range, "-")), size = reply.body.size();
    // An empty body always ends here, so size - 1 below cannot wrap round.
    if (first >= size) {
        reply = {.status = 416};
        return;
    }
    // Both ends are inclusive: of 1500 bytes, "bytes=1000-1999" gives 1000 to 1499, which are 500
    // bytes.
    const uint64_t last = range.empty() ? size - 1 : std::min(NumberIn(range), size - 1);
    reply.status = 206;
    reply.headers.push_back("Content-Range: bytes " + std::to_string(first) + "-" + std::to_string(last) + "/" +
                            std::to_string(size));
    reply.body = reply.body.substr(first, last - first + 1);
}

}  // namespace

void HttpServer::Turn() {
    while (auto connection = server.Accept()) {
        if (clients.size() >= MostClients) {
            // The front of the list has waited longest for a turn, so it has to go when nobody is
            // idle.
            const auto idle = std::ranges::find_if(clients, &Client::IsIdle);
            clients.erase(idle != clients.end() ? idle : clients.begin());
        }
        clients.push_back({std::move(connection)});
        connections++;
    }
    // Whose turn does not come now is among the first the next time.
    const uint32_t start = platform::Ticks();
    for (size_t left = clients.size(); left > 0 && platform::Ticks() - start < Slice; left--) {
        // Moved to the back before its turn, the client is the one that pop_back removes. As left
        // is counted beforehand, nobody comes twice in one call.
        clients.splice(clients.end(), clients, clients.begin());
        if (!Turn(clients.back())) clients.pop_back();
    }
}

// False when the client is done with.
bool HttpServer::Turn(Client& client) {
    // The result counts only at the end, so a request that came with the last bytes is still
    // tried.
    const bool isThere = client.connection->Receive(client.in, MostAtOnce);
    // Whoever does not take his answer gets no other one.
    HttpRequest request;
    if (client.out.empty() && !client.isLast && TakeRequest(client, request)) Answer(client, request);
    if (!client.connection->Send(client.out)) return false;
    const uint32_t start = platform::Ticks();
    // The next piece is asked for only when the one before is gone, so no more than one waits in
    // memory. An empty piece ends the connection.
    while (client.out.empty() && client.goesOn && platform::Ticks() - start < Slice) {
        client.out = client.goesOn();
        if (client.out.empty() || !client.connection->Send(client.out)) return false;
    }
    return isThere && client.in.size() < MostBytes && !(client.isLast && client.out.empty() && !client.goesOn);
}

bool HttpServer::TakeRequest(Client& client, HttpRequest& request) {
    constexpr std::string_view HeadEnd = "\r\n\r\n";
    if (client.in.size() < client.awaited) return false;
    const size_t end = client.in.find(HeadEnd);
    // Until at least one more byte has come, another search would find the same.
    client.awaited = client.in.size() + 1;
    // Without an end of the head, all that has come counts as head. One that is too long sets
    // isLast with nothing to send, and so Turn drops the client without an answer.
    client.isLast = std::min(end, client.in.size()) > LongestHead;
    if (client.isLast || end == client.in.npos) return false;
    std::string_view head = std::string_view(client.in).substr(0, end);
    std::string_view line = TakeUpTo(head, "\r\n");
    request = {};
    request.method = TakeUpTo(line, " ");
    line = TakeUpTo(line, " ");
    request.path = TakeUpTo(line, "?");
    while (!head.empty()) {
        // A repeated name keeps its last value, and a line without a colon becomes a name with an
        // empty value.
        std::string_view value = TakeUpTo(head, "\r\n");
        std::string name(TakeUpTo(value, ":"));
        std::ranges::transform(name, name.begin(), [](char c) { return platform::ToLower(c); });
        value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
        request.headers[name] = value;
    }
    const uint64_t size = NumberIn(request.headers["content-length"]);
    const size_t start = end + HeadEnd.size();
    // With the head's end at 100 and a size of 50, the body starts at 104 and 154 bytes are
    // awaited. The limit keeps a huge size from overflowing the sum.
    client.awaited = start + std::min<uint64_t>(size, MostBytes);
    if (client.in.size() - start < size) return false;
    request.body = client.in.substr(start, size);
    // What follows the body is the start of the next request and stays. The views into client.in
    // are void from here on, but the request has its own copies.
    client.in.erase(0, start + size);
    client.awaited = 0;
    return true;
}

void HttpServer::Answer(Client& client, const HttpRequest& request) {
    const Handler* handler = nullptr;
    for (const auto& [path, each] : handlers) {  // longer ones come later
        if (request.path == path || (path.ends_with('/') && request.path.starts_with(path))) handler = &each;
    }
    HttpReply reply = handler ? (*handler)(request) : HttpReply{.status = 404, .body = "There is nothing here.\n"};
    if (reply.isSilent) return;
    const auto range = request.headers.find("range");
    if (reply.status == 200 && range != request.headers.end() && !reply.ignoresRange && !reply.goesOn)
        CutToRange(reply, range->second);
    // These replies may have no true length, so only closing the connection can end them. A silent
    // one returned earlier and leaves it open.
    client.isLast = reply.isCut || reply.isRaw || reply.goesOn;
    client.goesOn = std::move(reply.goesOn);
    if (!reply.isRaw) {
        client.out += "HTTP/1.1 " + std::to_string(reply.status) + " .\r\nContent-Type: " + reply.type + "\r\n";
        for (const std::string& each : reply.headers)
            client.out += each + "\r\n";
        // A cut body of 10 bytes is announced as 11. With goesOn the handler's own size is kept,
        // and without one no length is sent.
        if (!client.goesOn) reply.size = reply.body.size() + reply.isCut;
        if (reply.size) client.out += "Content-Length: " + std::to_string(*reply.size) + "\r\n";
        client.out += client.isLast ? "Connection: close\r\n\r\n" : "\r\n";
    }
    if (request.method != "HEAD") client.out += reply.body;
}

}  // namespace standin
