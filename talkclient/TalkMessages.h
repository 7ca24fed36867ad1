#pragma once

// What the chat client and its engine say to each other. Each datagram is an envelope with one message in it. Numbers
// lie at multiples of their size, counted from the start of the envelope, and so from that of the message too.

#include "online/OrvelleArchive.h"

namespace online {

enum class TalkType : int32_t { Notification = 1, Request = 3, Reply = 5 };

// Plain requests carry nothing but their payload; the others have a number and a text.
enum class TalkKind : int32_t { Plain = 1, Extended = 2 };

struct TalkEnvelope {
    static constexpr uint32_t Size = 32;

    void Serialize(OrvelleArchive& archive) {
        archive.Fields(type, kind, version, reserved[0], reserved[1], reserved[2], reserved[3], length);
    }

    TalkType type{};
    TalkKind kind{};
    int32_t version = 1;
    int32_t reserved[4]{};
    uint32_t length = 0;  // of the message
};

struct TalkRequest {
    void Serialize(OrvelleArchive& archive);

    uint32_t id = 0;
    TalkKind kind{};
    int32_t value = 0;
    PSWideString text{};
    SmartBuffer payload{};
};

struct TalkReply {
    void Serialize(OrvelleArchive& archive) { archive.Fields(id, kind, form, result); }

    uint32_t id = 0;
    TalkKind kind{};
    int32_t form = 0;
    Result result = Unexpected;
};

struct TalkNotification {
    void Serialize(OrvelleArchive& archive) { archive.Fields(value, text1, text2, payload); }

    int32_t value = 0;
    PSWideString text1, text2;
    SmartBuffer payload;
};

// The datagram is the archive's then. False when the message is too long.
[[nodiscard]] bool WriteDatagram(OrvelleArchive& archive, TalkRequest& request);
// The message is a part of the datagram. False for what is no envelope, or not all of it.
[[nodiscard]] bool ReadEnvelope(const SmartBuffer& datagram, TalkEnvelope& envelope, SmartBuffer& message);

}  // namespace online
