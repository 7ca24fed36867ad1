// The servers that the client and its libraries talk to until real ones exist.
//
//     standin [--port N] [--tale TEXT DATA SOURCES]
//
// The game's servers lie at N and N + 2 (7304 when not given), each with a second port for confirmations, that of the
// online libraries at N + 4, the log-in and the launcher's pages at N + 6, the chat at N + 8.
//
// The tale is what happens in the game's world (sample/messages/lanthorp.txt), with the folders of the data files and of their
// sources.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

#include "core/document/PFileParser.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "standin/chat/ChatService.h"
#include "standin/game/GameService.h"
#include "standin/login/LoginService.h"
#include "standin/online/OnlineService.h"
#include "tools/show/gluemessages/MessageTape.h"
#include "tools/show/qualities/Delivery.h"
#include "tools/show/qualities/Stage.h"
#include "transport/Constants.h"

namespace {

using namespace standin;

// Each answers null, having said why, when it cannot begin.
constexpr std::unique_ptr<Service> (*OtherServices[])(uint16_t port) = {MakeOnlineService, MakeLoginService,
                                                                        MakeChatService};

double Seconds() {
    return static_cast<double>(platform::Counter()) / static_cast<double>(platform::CounterFrequency());
}

bool ReadTale(const char* file, const char* dataFolder, const char* sourceFolder, std::vector<TaleMessage>& tale) {
    const unsigned ownPage = platform::DefaultCodePage();
    const Stage stage(dataFolder, sourceFolder);
    PFileNode document;
    if (!stage.IsReady() || !PFileParser().ParseFile(document, file)) return false;
    const RecordText text([&](std::string_view name) { return stage.IdOf(name); });
    for (TapedMessage& each : ReadMessageTape(document, text))
        tale.push_back({each.pause, each.kind, std::move(each.data)});
    platform::SetDefaultCodePage(ownPage);
    return IsSound(document);
}

}  // namespace

int main(int count, char** arguments) {
    uint16_t port = transport::GamePort;
    std::vector<TaleMessage> tale;
    for (int i = 1; i < count;) {
        const auto is = [&](const char* option, int values) {
            return std::strcmp(arguments[i], option) == 0 && count - i > values;
        };
        if (is("--port", 1)) {
            port = static_cast<uint16_t>(std::atoi(arguments[i + 1]));
            i += 2;
        } else if (is("--tale", 3)) {
            if (!ReadTale(arguments[i + 1], arguments[i + 2], arguments[i + 3], tale)) return 1;
            i += 4;
        } else {
            std::fputs("standin [--port N] [--tale TEXT DATA SOURCES]\n", stderr);
            return 2;
        }
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::vector<std::unique_ptr<Service>> running;
    running.push_back(MakeGameService(port, std::move(tale)));
    for (const auto make : OtherServices) {
        if (running.back()) running.push_back(make(port));
    }
    if (!running.back()) return 1;
    for (;;) {
        for (const std::unique_ptr<Service>& each : running)
            each->Turn(Seconds());
        platform::Sleep(2);
    }
}
