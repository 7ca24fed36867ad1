#pragma once

// Requests to HTTP servers, one after the other, on the thread that makes them. Connections are kept for the next
// request, four at most. The system's proxy settings hold.

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/Error.h"

namespace platform {

struct HttpRequest {
    std::string url{};  // http or https; letters of any script and blanks may stand in it as they are
    std::optional<std::span<const std::byte>> post{};  // posts these bytes; otherwise the resource is fetched
    std::vector<std::string> headers{};                // "Name: value"
    // The first and last byte that are wanted. The receiver gets just these, also from servers that send all.
    std::optional<uint64_t> first{};
    std::optional<uint64_t> last{};
    uint32_t bytesPerSecond = 0;  // how fast the answer may come; 0: as it likes
};

struct HttpAnswer {
    int status = 0;                  // 200 and the like; 0 when there was no answer
    std::optional<uint64_t> size{};  // of what comes; servers need not tell
    std::string type{};              // "text/html; charset=utf-8"
    std::string url{};               // where redirections led
};

// What a request is made for. Each operation ends the request by answering false.
class HttpReceiver {
public:
    virtual ~HttpReceiver() = default;

    // Once, before the first piece of the answer.
    virtual bool Begin(const HttpAnswer&) { return true; }
    virtual bool Take(std::span<const std::byte> piece) = 0;
    // Asked several times a second, and whenever another thread calls HttpClient::Wake.
    virtual bool GoesOn() { return true; }
};

class HttpClient {
public:
    explicit HttpClient(const std::string& userAgent);
    ~HttpClient();

    // True when the answer came whole, whatever its status says. Otherwise LastError tells: Cancelled when the receiver
    // ended the request, ServerSilent, UnknownHost, CannotConnect, ConnectionLost in the middle of the answer, or
    // others of that group. What came before that is received.
    [[nodiscard]] bool Run(const HttpRequest& request, HttpReceiver& receiver, HttpAnswer& answer);
    // From any thread: makes a running request ask its receiver at once.
    void Wake();

    // How many milliseconds to wait for a connection, and for a server that says nothing.
    uint32_t connectPatience = 60'000;
    uint32_t silencePatience = 30'000;

private:
    struct Session;
    struct Transfer;
    Error Drive(Transfer& transfer);

    const std::unique_ptr<Session> session;
};

}  // namespace platform
