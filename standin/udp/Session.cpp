/*
 * Keeps one client's stream whole over datagrams that may be lost, doubled or out of order. Accept
 * checks a packet, notes the gaps before it in `missing`, and passes headers to Handle and
 * fragments to the joiner, which fills `received`. Turn sets the clock first, because Answer and
 * Probe go by it; these queue headers, then wanted packets are repeated, and Fill and Transmit
 * send new ones. What must arrive stays in `sent` until the client acknowledges it. Place 0 means
 * that a packet has no number of its own.
 */
#include "standin/udp/Session.h"

#include <algorithm>
#include <bit>

#include "platform/RandomBytes.h"

namespace standin {

namespace {

constexpr size_t Room = 464, MostFragments = 20, MostAtOnce = 8, MostSent = 30000, MostListed = 114;
constexpr size_t MostMissing = 32767;    // no client has more on their way
constexpr size_t MostWaiting = 200'000;  // pieces, when the client takes none
constexpr size_t MostUnheard = 1000, MostHeaders = 100;

// Which optional headers need not arrive, and which have their packet for themselves.
constexpr uint32_t Handshake = kind::Disconnect | kind::LoginRequest | kind::ReferralConnect | kind::ConnectResponse |
                               kind::ConnectAck | kind::NetErrorReport | kind::PortPing;
// These may come and go without a number, and Turn strikes them from a repetition, where an old
// acknowledgement or list would be out of date.
constexpr uint32_t Loose = Handshake | kind::RequestRetransmit | kind::RejectRetransmit | kind::AckSequence;
constexpr uint32_t Alone = Handshake | kind::Referral | kind::NetErrorDisconnect;

uint32_t RandomSeed() {
    uint32_t seed = 0;
    (void)platform::RandomBytes(std::as_writable_bytes(std::span(&seed, 1)));
    return seed;
}

Bytes ListOf(const std::set<uint32_t>& places, auto numberOf) {
    Writer list;
    list.Put(static_cast<uint32_t>(std::min(places.size(), MostListed)));
    // The count takes 4 bytes and each number 4 more, so at 456 bytes there are 113 numbers and
    // one last is added. The set yields the oldest places first; newer ones wait for a later list.
    for (auto each = places.begin(); each != places.end() && list.bytes.size() <= 4 * MostListed; ++each)
        list.Put(numberOf(*each));
    return list.bytes;
}

}  // namespace

Session::Session(Speech spoken, uint16_t clientId, const platform::SocketAddress& where)
    : speech(spoken),
      id(clientId),
      address(where),
      inSeed(RandomSeed()),
      outSeed(RandomSeed()),
      inKeys(inSeed),
      outKeys(outSeed),
      joiner(spoken) {}

// Skips 0 when the sum wraps: with `first` at 0xFFFFFFFE, place 1 is 0xFFFFFFFF and place 2 is 1.
uint32_t Session::NumberOf(uint32_t place) const {
    const uint32_t number = first + place;
    return number < first ? number + 1 : number;
}

// Undoes NumberOf: with the same `first`, number 1 gives a difference of 3, less the skipped 0, so
// place 2. Number 0 has no place, so Accept looks for it beforehand.
uint32_t Session::PlaceOf(uint32_t number) const {
    return number - first - (number < first);
}

// --- in ---

bool Session::Accept(const Packet& packet) {
    const bool isSequenced = packet.flags & flag::Sequenced;
    const uint32_t place = packet.sequence == 0 ? 0 : PlaceOf(packet.sequence);
    if (place > highest && place - highest + missing.size() > MostMissing) return false;
    // Without a number anybody could have sent it who knows the client's address.
    const bool needsNumber = !packet.fragments.empty() || std::ranges::any_of(packet.headers, [](const Header& each) {
        return !(each.kind & Loose);
    });
    if (needsNumber && !isSequenced) return false;
    // He says more than is heard. It is asked for again when there is room.
    if (!packet.fragments.empty() && received.size() >= MostUnheard) return false;
    // A place up to `highest` that is not missing was dealt with before. Place 0 must go too, or
    // place - 1 would wrap and have Word generate thousands of millions of words.
    if (isSequenced && (place == 0 || (place <= highest && !missing.contains(place)))) return false;
    const uint32_t key = isSequenced ? inKeys.Word(place - 1) : 0;
    // Nothing but the key book has changed so far, so a packet that fails here leaves its place
    // open for the right one.
    if ((packet.givenSum ^ key) != packet.contentSum) return false;

    // With `highest` at 4, a sequenced packet at 7 leaves 5 and 6 missing. One without the flag
    // leaves 7 missing as well: it names a place but does not fill it.
    while (highest < place)
        missing.insert(++highest);
    if (isSequenced) missing.erase(place);
    for (const Header& each : packet.headers)
        Handle(each);
    for (const Fragment& each : packet.fragments)
        joiner.Add(each, received);
    isLeaving |= joiner.IsFull();
    return true;
}

void Session::Handle(const Header& header) {
    Reader body(header.body);
    switch (header.kind) {
        // One number acknowledges everything up to and including its place.
        case kind::AckSequence: sent.erase(sent.begin(), sent.upper_bound(PlaceOf(body.Take<uint32_t>()))); break;
        case kind::RequestRetransmit: HandleRequest(body); break;
        case kind::RejectRetransmit:
            for (uint32_t count = body.Take<uint32_t>(); count > 0; count--)
                missing.erase(PlaceOf(body.Take<uint32_t>()));
            break;
        case kind::EchoRequest: {
            // Answered within the turn, so it is held for no time.
            if (headers.size() < MostHeaders)
                Send(kind::EchoResponse, Writer().Put(body.Take<uint32_t>()).Put(uint32_t{0}).bytes);
            break;
        }
        case kind::EchoResponse:
            if (speech == Speech::Game) {
                const auto asked = body.Take<float>();
                // The echo brings back our own time and how long it was held: sent at 10.0, held
                // for 0.1 and here at 10.5 makes 0.4.
                roundTrip = now - asked - body.Take<float>();
            }
            break;
        case kind::ConnectAck: isConfirmed |= body.Take<uint64_t>() == cookie; break;
        case kind::Disconnect:
        case kind::NetErrorDisconnect: isLeaving = true; break;
        default: break;
    }
}

// The client lists the oldest that it misses, so it has whatever else lies before the last of them.
void Session::HandleRequest(Reader list) {
    std::set<uint32_t> gone;
    uint32_t before = 0;
    for (uint32_t count = list.Take<uint32_t>(); count > 0; count--) {
        const uint32_t place = PlaceOf(list.Take<uint32_t>());
        if (place > last || place <= before) break;  // it will come; or this is no such list
        // With 1 to 6 in `sent`, a list of 3 and 5 erases 1 and 2, then 4, and keeps 6, of which
        // it says nothing. Places must rise, or this range would run backwards.
        sent.erase(sent.upper_bound(before), sent.lower_bound(place));
        (sent.contains(place) ? wanted : gone).insert(place);
        before = place;
    }
    if (!gone.empty()) Send(kind::RejectRetransmit, ListOf(gone, [this](uint32_t place) { return NumberOf(place); }));
}

void Session::Answer() {
    const double passed = now - lastAnswer;
    if (!missing.empty() && passed > 0.6) {
        Send(kind::RequestRetransmit, ListOf(missing, [this](uint32_t place) { return NumberOf(place); }));
    } else if (missing.empty() && passed >= 2) {
        // Sent only while nothing is missing, because it vouches for every place up to this one.
        Send(kind::AckSequence, Writer().Put(NumberOf(highest)).bytes);
    } else {
        return;
    }
    lastAnswer = now;
}

// --- out ---

void Session::Send(const Message& message) {
    if (message.IsReplaceable(speech)) newest[message.Line(speech)] = message.Age(speech);
    for (Piece& piece : Cut(message, speech))
        outgoing.push_back(std::move(piece));
}

void Session::Turn(double seconds, platform::DatagramPort& port) {
    now = seconds;
    isLeaving |= outgoing.size() > MostWaiting && sent.size() >= MostSent;
    Answer();
    Probe();
    for (const uint32_t place : wanted) {
        const auto held = sent.find(place);
        if (held == sent.end()) continue;
        Sent& content = held->second;
        std::erase_if(content.headers, [](const Header& each) { return each.kind & Loose; });
        // A message that a newer one on its line has replaced is not worth repeating. Transmit
        // sums what remains afresh, under the key of the same place.
        std::erase_if(content.pieces, [this](const Piece& each) {
            const Message& message = each.message;
            return message.IsReplaceable(speech) && newest[message.Line(speech)] != message.Age(speech);
        });
        if (content.headers.empty() && content.pieces.empty()) {
            // Nothing is left to repeat, so the client is told to stop waiting for this place.
            Send(kind::RejectRetransmit, Writer().Put(uint32_t{1}).Put(NumberOf(place)).bytes);
        } else {
            Transmit(content, place, flag::Again, port);
        }
    }
    wanted.clear();

    // More at once would find no room at the client. What the connection itself has to say does not wait.
    Sent content;
    // Fill takes at least the first header whenever there is one, so the loop ends even when
    // headers carry it past eight packets.
    for (size_t count = 0; (count < MostAtOnce || !headers.empty()) && Fill(content); count++) {
        const bool isReliable = !content.pieces.empty() || std::ranges::any_of(content.headers, [](const Header& each) {
            return !(each.kind & Loose);
        });
        Transmit(content, isReliable ? ++last : 0, 0, port);
        if (isReliable) sent[last] = std::move(content);
        content = {};
    }
}

// Each kind once in a packet, in their order, then as many fragments as there is room for.
bool Session::Fill(Sent& content) {
    // Read expects the bodies in the order of their flag bits. Sorting also puts equal kinds side
    // by side, so a look at the last one taken is enough to leave a second for the next packet.
    std::ranges::stable_sort(headers, {}, &Header::kind);
    size_t size = 0;
    for (auto each = headers.begin(); each != headers.end();) {
        const bool isAlone = each->kind & Alone;
        const bool fits = content.headers.empty() ||
                          (!isAlone && content.headers.back().kind != each->kind && size + each->body.size() <= Room);
        if (!fits) {
            ++each;
            continue;
        }
        size += each->body.size();
        content.headers.push_back(std::move(*each));
        each = headers.erase(each);
        if (isAlone) return true;
    }
    // With too many packets unacknowledged, fragments wait here while headers still go.
    while (!outgoing.empty() && sent.size() < MostSent && content.pieces.size() < MostFragments &&
           size + outgoing.front().Size() <= Room) {
        size += outgoing.front().Size();
        content.pieces.push_back(std::move(outgoing.front()));
        outgoing.pop_front();
    }
    return !content.headers.empty() || !content.pieces.empty();
}

void Session::Transmit(const Sent& content, uint32_t place, uint32_t flags, platform::DatagramPort& port) {
    Writer body;
    uint32_t sum = 0;
    Packet packet;
    packet.flags = flags;
    for (const Header& each : content.headers) {
        packet.flags |= each.kind;
        body.PutBytes(each.body);
        sum += Sum(each.body);
    }
    for (const Piece& each : content.pieces) {
        packet.flags |= flag::Fragments;
        body.PutBytes(each.header).PutBytes(each.data);
        sum += Sum(each.header) + Sum(each.data);
    }
    if (place != 0) {
        packet.flags |= flag::Sequenced;
        sum ^= outKeys.Word(place - 1);
    }
    // A packet without a place bears the newest number that went, from which the client can tell
    // that it missed the end.
    packet.sequence = NumberOf(place != 0 ? place : last);
    packet.recipient = ownId;
    packet.interval = interval;
    packet.iteration = iteration;
    port.Send(address, Write(packet, body.bytes, sum));
}

// Every half second has its number; every sixth tells the time and asks for an echo.
void Session::Probe() {
    if (nextInterval == 0) nextInterval = now;
    for (; now > nextInterval; nextInterval += 0.5) {
        // `interval` begins at 1, so 7 is the first to pass and 13 the next, three seconds later.
        if (++interval % 6 != 1) continue;
        Send(kind::TimeSync, Writer().Put(now).bytes);
        if (speech == Speech::Game) {
            Send(kind::EchoRequest, Writer().Put(static_cast<float>(now)).bytes);
        } else {
            Send(kind::EchoRequest, Writer().Put(static_cast<uint32_t>(now * 1000)).bytes);
        }
    }
}

}  // namespace standin
