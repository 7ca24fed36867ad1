#pragma once

// What travels between the chat engine and those who speak there. A datagram is eight words (type, kind, version 1,
// four that are 0, the message's length) and a message:
//
//     request  type 3  id, kind, kind again; kind 1: two texts, kind 2: a number and a text; then a block
//     answer   type 5  id, kind, kind again, result
//     notice   type 1  a number, two texts, a block
//
// Numbers lie at multiples of their size, in the datagram as in the message. A text is a count of UTF-16 units and the
// units; a block is a length and the bytes.

#include <string>

#include "standin/udp/Wire.h"

namespace standin {

// Where the engine lies, from the game's first port on.
constexpr uint16_t ChatPort = 8;

struct ChatRequest {
    static constexpr uint32_t Enter = 1;  // the block: a room's number and the own name there, or none to leave it
    static constexpr uint32_t Say = 2;    // the number: that of the room

    uint32_t id = 0;
    uint32_t kind = 0;
    int32_t number = 0;
    std::u16string text{};
    Bytes block{};
};

// The request for Enter.
ChatRequest MakeEnter(uint32_t id, int32_t room, const std::u16string& name);

Bytes Write(const ChatRequest& request);
// False for all that is no request.
bool Read(std::span<const uint8_t> datagram, ChatRequest& request);
Bytes WriteAnswer(const ChatRequest& request, uint32_t result);
// Who says it; empty when nobody does.
std::u16string SpeakerOf(std::span<const uint8_t> datagram);
Bytes WriteNotice(int32_t number, const std::u16string& text1, const std::u16string& text2, const Bytes& block);

}  // namespace standin
