/*
 * Runs the log-in service at one port number, with HTTP for posts, pages and patch files and a
 * LoginServer for lasting connections. Both ways in share the same accounts and desk, so a change
 * to the worlds' addresses shows in both. The factory binds the datagram socket, then Open loads
 * the data and opens HTTP; if a step fails, the caller gets null. Turn has to be called again and
 * again, as it drives both servers and looks whether the worlds may open.
 */
#include "standin/login/LoginService.h"

#include <cstdio>

#include "platform/File.h"
#include "standin/login/LoginServer.h"
#include "standin/login/StatelessDoor.h"
#include "standin/patch/PatchShelf.h"

namespace standin {

namespace {

class LoginService final : public Service {
public:
    LoginService(std::unique_ptr<platform::DatagramPort> port, const std::string& openedBy)
        : isOpenedBy(openedBy), server(1, std::move(port), accounts, desk) {
        // The handlers keep `this`, so the service must stay where it was built.
        http.Serve("/stateless", [this](const HttpRequest& request) { return door.Answer(request); });
        http.Serve("/news/", [this](const HttpRequest& request) { return ReadPage(request); });
        http.Serve("/patch/", [this](const HttpRequest& request) { return shelf.Serve(request); });
        for (const uint32_t kind : {PatchShelf::BeginSession, PatchShelf::CheckDataFiles}) {
            // The account is not looked at: the shelf's answers are the same for everybody who is
            // logged in.
            desk.Add(kind, [this, kind](const Account&, const Note& request) -> std::optional<Note> {
                return Note{kind | Desk::AnswerBits, request.id + 1, shelf.Answer(kind, request.data)};
            });
        }
    }
    bool Open(uint16_t port) {
        const std::string server = "127.0.0.1:" + std::to_string(port);
        desk.patchAddress = server;
        if (!accounts.Load(folder)) return false;
        // Copied before OpenWorlds, which may empty the addresses in `accounts`.
        worlds = accounts.worlds;
        OpenWorlds();
        return shelf.Load(folder + "/patch", "http://" + server + "/patch") && http.Open(port, true);
    }
    void Turn(double now) override {
        OpenWorlds();
        http.Turn();
        server.Turn(now);
    }

private:
    // A filled `worlds` means that the file is still awaited. Once it is there the list is emptied
    // and the file is not looked for again, so removing it later closes nothing.
    void OpenWorlds() {
        if (worlds.empty()) return;
        const bool isOpen = isOpenedBy.empty() || platform::FileExists(isOpenedBy);
        // Put back whole each time; the loop below then empties addresses in this copy only, and
        // `worlds` keeps them.
        accounts.worlds = worlds;
        if (isOpen) return worlds.clear();
        for (World& each : accounts.worlds)
            each.address.clear();
    }

    // By the last part of its address; without one, the news, which before there is a game are that it is being built.
    // In German for who likes that best.
    HttpReply ReadPage(const HttpRequest& request) const {
        // What follows the last slash of either kind, so "/news/a/b" asks for b. Without a slash,
        // npos + 1 is 0 and the whole path is taken.
        const std::string asked = request.path.substr(request.path.find_last_of("/\\") + 1);
        const std::string name = !asked.empty() ? asked : worlds.empty() ? "index" : "building";
        const auto language = request.headers.find("accept-language");
        const bool isGerman = language != request.headers.end() && language->second.starts_with("de");
        HttpReply reply{.type = "text/html; charset=utf-8"};
        const std::string file = folder + (isGerman ? "/news/de/" : "/news/") + name + ".html";
        if (!platform::ReadWholeFile(file, reply.body)) reply = {.status = 404, .body = "There is no such page.\n"};
        return reply;
    }

    const std::string folder = Accounts::FindFolder();
    const std::string isOpenedBy;
    std::vector<World> worlds;  // as they are once they are open; none afterwards
    // The order of these members matters: they are built from top to bottom, and the desk, the
    // door and the server are given references to ones above them.
    Accounts accounts;
    Desk desk{accounts};
    PatchShelf shelf;
    StatelessDoor door{accounts, desk};
    HttpServer http;
    LoginServer server;
};

}  // namespace

std::unique_ptr<Service> MakeLoginService(uint16_t gamePort) {
    return MakeEarlyLoginService(gamePort, {});
}

std::unique_ptr<Service> MakeEarlyLoginService(uint16_t gamePort, const std::string& openedBy) {
    const auto port = static_cast<uint16_t>(gamePort + 6);
    auto socket = std::make_unique<platform::UdpSocket>();
    // Datagram and TCP ports are counted apart, so HTTP can open the same number afterwards.
    if (socket->Open() && socket->Bind({platform::LocalHost, port})) {
        auto service = std::make_unique<LoginService>(std::move(socket), openedBy);
        if (service->Open(port)) {
            std::printf("login: ready at port %d\n", port);
            return service;
        }
    }
    std::fprintf(stderr, "login: port %d cannot be had, or there are no accounts in sample/online\n", port);
    return nullptr;
}

}  // namespace standin
