#pragma once

// All that clients and the log-in service can say to each other: kinds of messages, each a request with its response.
//
// A row of the table tells a kind whole: by which ids its message and their two bodies are made and known, which
// service answers it, and the fields of the bodies in the order in which they travel. MessageBody and LoginMessage
// serve every row alike. This library asks for worlds and servers itself; the others it can only read and write.

#include <array>

#include "online/IObject.h"
#include "online/message/TargetId.h"

namespace online {

// Who the log-in service is to its clients' messages.
constexpr TargetId LoginService = TargetId::Endpoint(403);

// An id as it is written: "9473EE29-1A69-4362-A416-197233DE8185"
struct TextId : InterfaceId {
    consteval TextId(const char* text) {
        const auto take = [&text](int digits) {
            uint32_t value = 0;
            for (; digits > 0; digits--, text++)
                value = value << 4 | static_cast<uint32_t>(*text <= '9' ? *text - '0' : *text - 'A' + 10);
            if (*text == '-') text++;
            return value;
        };
        first = take(8);
        second = static_cast<uint16_t>(take(4));
        third = static_cast<uint16_t>(take(4));
        for (uint8_t& each : rest)
            each = static_cast<uint8_t>(take(2));
    }
};

enum class FieldType : uint8_t {
    None,
    Int,
    Text,
    Wide,  // text
    Tail,  // a text at the end, which older services leave out
    Worlds,
    Texts,
    Records,
    MaybeRecords,
};

struct BodyKind {
    TextId classId;
    TextId interfaceId;
    FieldType fields[5]{};
};

struct HandlerService {
    TextId id;
    TextId interfaceId;
};

struct MessageKind {
    const char* name;
    TextId classId;
    TextId interfaceId;
    const HandlerService& service;
    BodyKind request;
    BodyKind response;
};

extern const std::array<MessageKind, 12> MessageKinds;

// The kinds that this library asks for, and where their fields are.
inline const MessageKind& ServerInfoKind = MessageKinds[4];
namespace server_info {
enum Request : uint8_t { WorldId, ServiceId, Subscription };
enum Response : uint8_t { Host, Ticket, SubscriptionName };
}  // namespace server_info

inline const MessageKind& WorldListKind = MessageKinds[5];
namespace world_list {
enum Request : uint8_t { Subscription };
enum Response : uint8_t { Worlds };
}  // namespace world_list

}  // namespace online
