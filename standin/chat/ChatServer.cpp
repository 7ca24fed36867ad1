/*
 * Runs the chat: takes requests from the port, keeps who is in which room under what name, and
 * passes on what is said. Turn reads each datagram, lets Say or Enter act on it, and sends the
 * result back to the sender. Both work on the one map of names, whose order by room and then
 * address lets TellOthers find a room's people in one row.
 */
#include "standin/chat/ChatServer.h"

#include <array>

namespace standin {

namespace {

constexpr int32_t FirstRoom = 1;
constexpr size_t LongestDatagram = 16384, LongestName = 32, MostNames = 1000;
// Whatever is beyond this waits in the port until the next turn.
constexpr int MostInTurn = 100;  // datagrams: each may go to everybody, and the game waits meanwhile

std::u16string CountOf(size_t others) {
    if (others == 0) return u"Nobody else is here.";
    const std::string number = std::to_string(others);
    return std::u16string(number.begin(), number.end()) + (others == 1 ? u" more is here." : u" more are here.");
}

}  // namespace

void ChatServer::Turn() {
    std::array<uint8_t, LongestDatagram> room;
    size_t size = 0;
    platform::SocketAddress from;
    for (int left = MostInTurn; left > 0 && port->Receive(room, size, from) == platform::Arrival::Datagram; left--) {
        ChatRequest request;
        // What is no request gets no answer, but still counts against the turn's limit.
        if (!Read({room.data(), size}, request)) continue;
        const bool isSaid = request.kind == ChatRequest::Say;
        const uint32_t result = isSaid ? Say({request.number, from}, request) : Enter(from, Reader(request.block));
        port->Send(from, WriteAnswer(request, result));
    }
}

uint32_t ChatServer::Say(const Place& place, const ChatRequest& request) {
    const auto found = names.find(place);
    if (found == names.end()) return NotInRoom;
    const Bytes notice = WriteNotice(place.first, found->second, request.text, request.block);
    // The notice also carries the speaker's name, so it can be too long although the request was
    // not.
    if (notice.size() > LongestDatagram) return TooLong;
    TellOthers(place, notice);
    return 0;
}

// The first room tells who comes and goes. Such words have no speaker.
uint32_t ChatServer::Enter(const platform::SocketAddress& from, Reader block) {
    const Place place{block.Take<int32_t>(), from};
    std::u16string name;
    while (block.Left() > 0)
        name += block.Take<char16_t>();
    // Checked before the old entry goes, so somebody who asks for too long a name keeps the one he
    // has.
    if (name.size() > LongestName) return TooLong;
    const auto found = names.find(place);
    // Entering again is leaving and coming: the old entry is removed first, which also frees its
    // place before the limit is checked.
    if (found != names.end()) {
        if (place.first == FirstRoom) TellOthers(place, found->second + u" leaves.");
        names.erase(found);
    }
    if (name.empty()) return 0;
    // The limit is for all rooms together, and somebody in two rooms counts twice.
    if (names.size() >= MostNames) return RoomIsFull;
    if (place.first == FirstRoom) {
        // The count leaves out the newcomer, as CountOf expects. The welcome goes out before the
        // answer to the request, which Turn sends afterwards.
        const size_t others = TellOthers(place, name + u" comes in.");
        port->Send(from, WriteNotice(place.first, {}, u"Welcome, " + name + u". " + CountOf(others), {}));
    }
    names[place] = name;
    return 0;
}

size_t ChatServer::TellOthers(const Place& speaker, const Bytes& notice) {
    size_t count = 0;
    // Starts from an empty address in the room and ends at the first entry of another room.
    for (auto each = names.lower_bound({speaker.first, {}}); each != names.end() && each->first.first == speaker.first;
         ++each) {
        if (each->first == speaker) continue;
        port->Send(each->first.second, notice);
        count++;
    }
    return count;
}

}  // namespace standin
