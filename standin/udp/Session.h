#pragma once

// One client of a server: its packets in, ours out, each once.
//
// Packets are numbered, from the one after a first number that both ends know; 0 is no number. Here they are counted by
// their places behind that first number, which never wrap.

#include <set>

#include "platform/UdpSocket.h"
#include "standin/udp/Packet.h"

namespace standin {

class Session {
public:
    Session(Speech speech, uint16_t id, const platform::SocketAddress& address);

    // Who it is
    const Speech speech;
    const uint16_t id;  // by which we know the client, and its packets bear
    const platform::SocketAddress address;
    uint16_t ownId = 1;      // by which it knows us
    uint16_t iteration = 1;  // which of its connections this is
    uint64_t cookie = 0;     // that it shows to confirm
    uint32_t inSeed, outSeed;
    bool isConfirmed = false;
    bool isLeaving = false;
    double silence = 0;  // seconds for which nothing has come, while we listened
    double mayAsk = 0;   // so many of its messages are heard now
    double roundTrip = 0;

    // False for what is damaged, was here before or cannot be this client's.
    bool Accept(const Packet& packet);
    // The messages that became whole.
    std::deque<Message> received;

    void Send(const Message& message);
    void Send(uint32_t kind, Bytes body) { headers.push_back({kind, std::move(body)}); }
    void Send(Piece piece) { outgoing.push_back(std::move(piece)); }
    // Sends what is due.
    void Turn(double seconds, platform::DatagramPort& port);
    // Whether the client has all.
    bool IsIdle() const { return outgoing.empty() && sent.empty(); }
    // Pieces that have not gone yet.
    size_t Waiting() const { return outgoing.size(); }

    // For tests that want numbers to wrap; before the first packet.
    void StartAt(uint32_t number) { first = number; }

private:
    struct Sent {
        std::vector<Header> headers;
        std::vector<Piece> pieces;
    };

    uint32_t NumberOf(uint32_t place) const;
    uint32_t PlaceOf(uint32_t number) const;
    void Handle(const Header& header);
    void HandleRequest(Reader list);
    void Answer();
    void Probe();
    // The next packet's content; false when there is none.
    bool Fill(Sent& content);
    void Transmit(const Sent& content, uint32_t place, uint32_t flags, platform::DatagramPort& port);

    double now = 0;
    uint32_t first = 1;

    KeyBook inKeys, outKeys;
    uint32_t highest = 0;        // the place of the newest packet that came
    std::set<uint32_t> missing;  // places
    Joiner joiner;
    double lastAnswer = 0;

    std::vector<Header> headers;
    std::deque<Piece> outgoing;
    uint32_t last = 0;              // the place of the newest packet that went
    std::map<uint32_t, Sent> sent;  // until the client has them
    std::set<uint32_t> wanted;
    std::map<std::pair<uint64_t, uint16_t>, uint16_t> newest;  // ages of messages that replace older ones
    uint16_t interval = 1;
    double nextInterval = 0;
};

}  // namespace standin
