// The servers that the client and its libraries talk to until real ones exist.
//
//     standin [--port N]
//
// The game's servers lie at N and N + 2 (7304 when not given), each with a second port for confirmations, that of the
// online libraries at N + 4, the log-in and the launcher's pages at N + 6, the chat at N + 8.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "platform/Clock.h"
#include "standin/chat/ChatService.h"
#include "standin/game/GameService.h"
#include "standin/login/LoginService.h"
#include "standin/online/OnlineService.h"
#include "transport/Constants.h"

namespace {

using namespace standin;

// Each answers null, having said why, when it cannot begin.
constexpr std::unique_ptr<Service> (*Services[])(uint16_t port) = {
    [](uint16_t port) { return MakeGameService(port); }, MakeOnlineService, MakeLoginService, MakeChatService};

double Seconds() {
    return static_cast<double>(platform::Counter()) / static_cast<double>(platform::CounterFrequency());
}

}  // namespace

int main(int count, char** arguments) {
    uint16_t port = transport::GamePort;
    if (count == 3 && std::strcmp(arguments[1], "--port") == 0) {
        port = static_cast<uint16_t>(std::atoi(arguments[2]));
    } else if (count != 1) {
        std::fputs("standin [--port N]\n", stderr);
        return 2;
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::vector<std::unique_ptr<Service>> running;
    for (const auto make : Services) {
        running.push_back(make(port));
        if (!running.back()) return 1;
    }
    for (;;) {
        for (const std::unique_ptr<Service>& each : running)
            each->Turn(Seconds());
        platform::Sleep(2);
    }
}
