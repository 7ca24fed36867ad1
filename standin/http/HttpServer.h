#pragma once

// A small HTTP server: pages, files and whatever else answers to a path.

#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/TcpServer.h"

namespace standin {

struct HttpRequest {
    std::string method;
    std::string path;                            // without what follows "?"
    std::map<std::string, std::string> headers;  // names in small letters
    std::string body;
};

struct HttpReply {
    int status = 200;
    std::string body{};
    std::string type = "text/plain; charset=utf-8";
    std::vector<std::string> headers{};  // further ones, "Name: value"

    // For clients that are to be tried
    std::function<std::string()> goesOn{};  // gives more and more; an empty text ends it
    std::optional<uint64_t> size{};         // of all that this gives
    bool isCut = false;                     // promises one byte more than comes
    bool isRaw = false;                     // the body is all that is sent
    bool isSilent = false;                  // nothing is sent at all
    bool ignoresRange = false;
};

class HttpServer {
public:
    using Handler = std::function<HttpReply(const HttpRequest& request)>;

    [[nodiscard]] bool Open(uint16_t port, bool isLocal = false) { return server.Open(port, isLocal); }
    void Close() {
        server.Close();
        clients.clear();
    }
    uint16_t Port() const { return server.Port(); }
    // Answers a path, or one that ends with "/" and all below it. The longest path wins.
    void Serve(const std::string& path, Handler handler) { handlers[path] = std::move(handler); }

    // Reads what came, and answers it.
    void Turn();
    void Wait(uint32_t milliseconds) const { server.Wait(milliseconds); }

    uint32_t connections = 0;  // that there have been

private:
    struct Client {
        std::unique_ptr<platform::TcpConnection> connection;
        std::string in{}, out{};
        size_t awaited = 0;  // before so much is there, a look at it would find nothing
        std::function<std::string()> goesOn{};
        bool isLast = false;  // gets no further answer

        bool IsIdle() const { return in.empty() && out.empty() && !goesOn; }
    };

    bool Turn(Client& client);
    bool TakeRequest(Client& client, HttpRequest& request);
    void Answer(Client& client, const HttpRequest& request);

    platform::TcpServer server;
    std::map<std::string, Handler> handlers;
    std::list<Client> clients;
};

}  // namespace standin
