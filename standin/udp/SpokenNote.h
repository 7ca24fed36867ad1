#pragma once

// What goes with a text from player to player: a version, a number of the game's, and what the speaker's client says
// that he is called. That last is left out when a server passes it on, since it is the server who knows.

#include "standin/udp/Wire.h"

namespace standin {

constexpr uint32_t NoteVersion = 1;

inline Bytes NoteWith(uint32_t number) {
    constexpr uint32_t NoName = 0;
    Writer writer;
    writer.Put(NoteVersion).Put(number).Put(NoName);
    return std::move(writer.bytes);
}
inline Bytes WithoutName(const Bytes& note) {
    Reader reader(note);
    return NoteWith(reader.Take<uint32_t>() == NoteVersion ? reader.Take<uint32_t>() : 0);
}

}  // namespace standin
