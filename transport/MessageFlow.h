#pragma once

// The messages to and from one peer, and how they are cut into fragments and joined again. Each user of the frame has
// its own way; packets ask it for the next fragment as they have room.

#include <cstdint>
#include <span>

namespace transport {

class MessageFlow {
public:
    virtual ~MessageFlow() = default;

    // The size of the next fragment, with its header; 0 when there is none.
    virtual uint32_t NextSize() = 0;
    // Writes it, and goes on to the next.
    virtual void WriteNext(uint8_t* place) = 0;
    // Whether a newer message has taken the place of the one that this fragment belongs to. It was sent before.
    virtual bool IsSuperseded(std::span<const uint8_t> fragment) const = 0;

    // Of one packet, one behind the other. Each comes once, and all are sound.
    virtual void Receive(std::span<const uint8_t> fragments) = 0;
};

}  // namespace transport
