#include "standin/udp/Messages.h"

#include <algorithm>

namespace standin {

namespace {

constexpr uint8_t HasTarget = 0x01, IsPartial = 0x10;
constexpr size_t GameData = 448, OnlineData = 432;
constexpr size_t GameHeader = 16;

void WriteHeader(Writer& out, const Message& message, uint32_t index, uint32_t count, size_t size, Speech speech) {
    if (speech == Speech::Game) {
        out.Put(message.id).Put(static_cast<uint16_t>(count)).Put(static_cast<uint16_t>(GameHeader + size));
        out.Put(static_cast<uint16_t>(index)).Put(message.queue);
        return;
    }
    const uint8_t flags = message.flags | (count > 1 ? IsPartial : 0);
    out.Put(message.type).Put(flags);
    if (message.type == 3) out.PutCompact(message.stream);
    if (message.type >= 3) out.Put(message.epoch);
    if (message.type == 2 || message.type == 4 || (message.type == 1 && count > 1)) out.Put(message.sequence);
    if (count > 1) out.PutCompact(index).PutCompact(count);
    out.Put(message.id);
    if (index == 0) out.PutCompact(message.kind);
    out.PutCompact(static_cast<uint32_t>(size));
    if (out.bytes.size() % 2) out.Put(uint8_t{0});
}

size_t ReadHeader(Reader& reader, Speech speech, Fragment& fragment) {
    Message& message = fragment.message;
    if (speech == Speech::Game) {
        message.id = reader.Take<uint64_t>();
        fragment.count = reader.Take<uint16_t>();
        const size_t size = reader.Take<uint16_t>();
        fragment.index = reader.Take<uint16_t>();
        message.queue = reader.Take<uint16_t>();
        if (size < GameHeader || size > GameHeader + GameData) reader.Fail();
        return size - GameHeader;
    }
    const uint8_t* const start = reader.Place();
    message.type = reader.Take<uint8_t>();
    message.flags = reader.Take<uint8_t>();
    const bool isPartial = message.flags & IsPartial;
    message.stream = message.type == 3 ? static_cast<uint16_t>(reader.TakeCompact()) : 0;
    message.epoch = message.type >= 3 ? reader.Take<uint16_t>() : 0;
    if (message.type == 2 || message.type == 4 || (message.type == 1 && isPartial))
        message.sequence = reader.Take<uint16_t>();
    fragment.index = isPartial ? reader.TakeCompact() : 0;
    fragment.count = isPartial ? reader.TakeCompact() : 1;
    message.id = reader.Take<uint64_t>();
    message.kind = fragment.index == 0 ? reader.TakeCompact() : 0;
    const size_t size = reader.TakeCompact();
    if ((reader.Place() - start) % 2 && reader.Take<uint8_t>() != 0) reader.Fail();
    if (message.type < 1 || message.type > 4 || size > OnlineData) reader.Fail();
    return size;
}

}  // namespace

std::pair<uint64_t, uint16_t> Message::Line(Speech speech) const {
    if (speech == Speech::Game) return {id & 0x00FF0000FFFFFFFF, 0};
    return {flags & HasTarget ? id : 0, type == 3 ? stream : type};
}

bool Message::IsReplaceable(Speech speech) const {
    return speech == Speech::Game ? id >> 63 : type == 3;
}

uint16_t Message::Age(Speech speech) const {
    return speech == Speech::Game ? static_cast<uint16_t>(id >> 32) : epoch;
}

bool ReadFragment(Reader& reader, Speech speech, Fragment& fragment, uint32_t& sum) {
    const uint8_t* const start = reader.Place();
    const size_t size = ReadHeader(reader, speech, fragment);
    if (reader.HasFailed()) return false;
    sum += Sum({start, reader.Place()});
    fragment.data = reader.TakeBytes(size);
    sum += Sum(fragment.data);
    return !reader.HasFailed() && fragment.index < fragment.count;
}

std::vector<Piece> Cut(const Message& message, Speech speech) {
    const size_t most = speech == Speech::Game ? GameData : OnlineData;
    const size_t count = std::max<size_t>((message.data.size() + most - 1) / most, 1);
    std::vector<Piece> pieces(count);
    Message bare = message;
    bare.data.clear();
    for (size_t i = 0; i < count; i++) {
        const size_t at = i * most, size = std::min(most, message.data.size() - at);
        Writer header;
        WriteHeader(header, message, static_cast<uint32_t>(i), static_cast<uint32_t>(count), size, speech);
        const auto data = message.data.begin() + static_cast<ptrdiff_t>(at);
        pieces[i] = {bare, std::move(header.bytes), Bytes(data, data + static_cast<ptrdiff_t>(size))};
    }
    return pieces;
}

void Joiner::Add(const Fragment& fragment, std::deque<Message>& whole) {
    const Message& message = fragment.message;
    const auto line = message.Line(speech);
    const bool isInOrder = speech == Speech::Online && (message.type == 2 || message.type == 4);
    const uint32_t which = message.IsReplaceable(speech) ? message.Age(speech) : message.sequence;
    const auto key = speech == Speech::Game
                         ? std::tuple(message.id, 0u, 0u)
                         : std::tuple(line.first, uint32_t{line.second} << 16 | message.epoch, which);
    Part& part = parts[key];
    if (fragment.index == 0) part.message = message;
    const Bytes bytes(fragment.data.begin(), fragment.data.end());
    if (part.fragments.emplace(fragment.index, bytes).second) held += bytes.size() + Record;
    if (part.fragments.size() < fragment.count) return;
    Message done = std::move(part.message);
    for (const auto& [index, data] : part.fragments)
        done.data.insert(done.data.end(), data.begin(), data.end());
    held -= done.data.size() + part.fragments.size() * Record;
    parts.erase(key);

    if (message.IsReplaceable(speech)) {
        const auto [newest, isNew] = lines.try_emplace(line);
        held += isNew * Record;
        if (!isNew && !IsLater(message.Age(speech), newest->second.next)) return;
        newest->second.next = message.Age(speech);
    }
    if (!isInOrder) return whole.push_back(std::move(done));

    const auto [found, isNew] = lines.try_emplace(line);
    held += isNew * Record;
    Line& expected = found->second;
    if (message.epoch != expected.epoch) {
        if (!IsLater(message.epoch, expected.epoch)) return;
        for (const auto& [sequence, each] : expected.waiting)
            held -= each.data.size() + Record;
        expected = {message.epoch, 0, {}};
    }
    const size_t size = done.data.size() + Record;
    if (expected.waiting.emplace(message.sequence, std::move(done)).second) held += size;
    for (auto next = expected.waiting.find(expected.next); next != expected.waiting.end();
         next = expected.waiting.find(++expected.next)) {
        held -= next->second.data.size() + Record;
        whole.push_back(std::move(next->second));
        expected.waiting.erase(next);
    }
}

}  // namespace standin
