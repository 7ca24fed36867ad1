/*
 * Turns network events into one line of text about the server and its state. OnNetEvent chooses
 * the state, and Tell words it with the host's name, logs it and notes whether it is a failure.
 * OnConnectionLost relies on that note to keep a reason given earlier.
 */
#include "client/app/ConnectionReport.h"

#include "client/data/text/StringInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/services/CrashReporter.h"

namespace {

constexpr NetErrorRecord Connecting = net_error::Named("ID_Connection_Connecting");
constexpr NetErrorRecord Connected = net_error::Named("ID_Connection_Connected");
constexpr NetErrorRecord Lost = net_error::Named("ID_Connection_Lost");

}  // namespace

void ConnectionReport::Tell(const NetErrorRecord& state) {
    hasFailed = state != Connecting && state != Connected;
    StringInfo info;
    info.SetVariableLiteral(StringHash("HOST"), host);
    info.Set(state.token, state.table);
    // Repeated log-in packets produce the same text, so it is logged only when it changes.
    const wpstring before = std::exchange(text, info.ToString());
    if (text != before) CrashReporter::DebugPrint("Connection: %s", text.ToNarrow());
}

void ConnectionReport::OnNetEvent(NetEvent event, uint32_t a, uint32_t b, const NetErrorRecord& why) {
    switch (event) {
        case NetEvent::LoginSent:
            CrashReporter::DebugPrint("Connection: log-in %u of %u", a, b);
            return Tell(Connecting);
        case NetEvent::ConfirmationSent: return;
        case NetEvent::Connected: return Tell(Connected);
        case NetEvent::ConnectFailed:
        // A reason that reports success explains nothing, so the general text stands in.
        case NetEvent::ServerLeft: return Tell(why.IsSuccess() ? Lost : why);
    }
}

// Of a server that took leave, it stays what that said.
void ConnectionReport::OnConnectionLost() {
    if (!hasFailed) Tell(Lost);
    GameEventRegistry::Tell(game_event::ConnectionLost);
}
