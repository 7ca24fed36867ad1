#pragma once

// Messages, and the pieces in which packets carry them: in the game's way and in that of the online libraries.

#include <deque>
#include <map>

#include "standin/udp/Wire.h"

namespace standin {

enum class Speech : uint8_t { Game, Online };

struct Message {
    uint64_t id = 0;     // the game's own id; for the online libraries whom the message is for
    uint16_t queue = 0;  // the game's
    // The online libraries' way to order it among others: 1 not at all, 2 and 4 in line, 3 only the newest counts
    uint8_t type = 2;
    uint8_t flags = 0;
    uint16_t stream = 0;
    uint16_t epoch = 0;
    uint16_t sequence = 0;
    uint32_t kind = 0;
    Bytes data;

    // Messages of one line are in order, or replace each other.
    std::pair<uint64_t, uint16_t> Line(Speech speech) const;
    bool IsReplaceable(Speech speech) const;
    uint16_t Age(Speech speech) const;  // of a replaceable one
};

struct Fragment {
    Message message;  // without its data
    uint32_t index = 0;
    uint32_t count = 1;
    std::span<const uint8_t> data;
};

// Adds the sums of header and data to `sum`.
bool ReadFragment(Reader& reader, Speech speech, Fragment& fragment, uint32_t& sum);

// A fragment on its way out.
struct Piece {
    Message message;  // without its data
    Bytes header;
    Bytes data;

    size_t Size() const { return header.size() + data.size(); }
};
std::vector<Piece> Cut(const Message& message, Speech speech);

constexpr bool IsLater(uint16_t a, uint16_t b) {
    return a != b && static_cast<uint16_t>(a - b) < 0x8000;
}

// Joins fragments, and gives the messages out, in their order where they have one.
class Joiner {
public:
    explicit Joiner(Speech spoken) : speech(spoken) {}
    void Add(const Fragment& fragment, std::deque<Message>& whole);
    // More waits here than any client leaves unfinished.
    bool IsFull() const { return held > MostHeld; }

private:
    static constexpr size_t MostHeld = 8 << 20, Record = 128;  // bytes; of what keeps a fragment

    struct Part {
        Message message;
        std::map<uint32_t, Bytes> fragments;
    };
    struct Line {
        uint16_t epoch = 0;
        uint16_t next = 0;                    // the message that is expected, or the newest that came
        std::map<uint16_t, Message> waiting;  // that came before their turn
    };

    const Speech speech;
    std::map<std::tuple<uint64_t, uint32_t, uint32_t>, Part> parts;
    std::map<std::pair<uint64_t, uint16_t>, Line> lines;
    size_t held = 0;  // bytes of messages that are not whole, or wait for their turn
};

}  // namespace standin
