// The log-in alone, with the launcher's pages and patches, for players who come before the game is built.
//
//     standin_door PORT FILE
//
// It serves what `standin --port PORT --behind-door` then leaves out. The worlds are open as soon as the file is there.

#include <cstdio>
#include <cstdlib>

#include "platform/Clock.h"
#include "standin/login/LoginService.h"

int main(int count, char** arguments) {
    if (count != 3) return std::fputs("standin_door PORT FILE\n", stderr), 2;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const auto service = standin::MakeEarlyLoginService(static_cast<uint16_t>(std::atoi(arguments[1])), arguments[2]);
    if (!service) return 1;
    for (;;) {
        service->Turn(static_cast<double>(platform::Counter()) / static_cast<double>(platform::CounterFrequency()));
        platform::Sleep(2);
    }
}
