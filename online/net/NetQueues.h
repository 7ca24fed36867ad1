#pragma once

// What the network thread and its owner tell each other. They meet nowhere else: each queue has one end on either
// thread.

#include <memory>
#include <variant>

#include "online/RingQueue.h"
#include "online/net/ErrorId.h"
#include "online/net/NetBlob.h"
#include "transport/NetStatistics.h"

namespace online {

// From the owner

struct StartLogin {};
struct ShutDown {};     // take leave of everybody
struct CloseOthers {};  // keep the current server alone
struct ClosePeer {
    uint16_t id = 0;
    ErrorId why;
};

// Both ways

struct AdjustClock {
    double peerTime = 0;
    double arrival = 0;  // by our clock
};

// From the network thread

enum class NetEventKind : uint32_t {
    LoginSent = 1,         // which attempt, of how many
    ConfirmationSent = 2,  // which
    LoggedIn = 3,          // the server's address and port
    ServerConnected = 4,   // another server's
    LoginFailed = 5,       // an ErrorId
    ServerLeft = 6,        // the current server said farewell, or a referral led nowhere; an ErrorId
    AllGone = 7,
};
struct NetworkEvent {
    NetEventKind kind{};
    uint32_t a = 0;
    uint32_t b = 0;
};
struct LoginStarted {};
struct StatisticsTaken {
    std::unique_ptr<const transport::NetStatistics> statistics;
};
struct ServerLost {
    uint16_t id = 0;
};
struct ConnectionClosed {
    uint16_t id = 0;
    ErrorId why;
    bool wasCurrent = false;
};

using OwnerMessage = std::variant<StartLogin, ShutDown, CloseOthers, ClosePeer, AdjustClock, Ref<NetBlob>>;
using ThreadMessage =
    std::variant<LoginStarted, NetworkEvent, StatisticsTaken, ServerLost, ConnectionClosed, AdjustClock, Ref<NetBlob>>;

struct NetQueues {
    RingQueue<OwnerMessage> toThread{256};
    RingQueue<ThreadMessage> toOwner{256};
};

}  // namespace online
