#include "standin/presence/PresenceWire.h"

namespace standin {

namespace {

void PutText(Writer& writer, const std::u16string& text) {
    writer.Put(static_cast<uint32_t>(text.size()));
    for (const char16_t unit : text)
        writer.Put(unit);
}

std::u16string TakeText(Reader& reader) {
    const std::span<const uint8_t> units = reader.TakeBytes(size_t{reader.Take<uint32_t>()} * 2);
    std::u16string text;
    for (size_t i = 0; i < units.size(); i += 2)
        text += static_cast<char16_t>(units[i] | units[i + 1] << 8);
    return text;
}

void PutNote(Writer& writer, const PresenceNote& note) {
    writer.Put(note.kind).Put(note.request).Put(note.result).Put(note.number);
    PutText(writer, note.name);
    PutText(writer, note.text);
    writer.Put(static_cast<uint32_t>(note.block.size())).PutBytes(note.block);
    writer.Put(static_cast<uint32_t>(note.people.size()));
    for (const PresenceNote::Person& each : note.people) {
        PutText(writer, each.name);
        writer.Put(each.presence);
        PutText(writer, each.text);
    }
}

PresenceNote TakeNote(Reader& reader) {
    PresenceNote note;
    for (uint32_t* const word : {&note.kind, &note.request, &note.result, &note.number})
        *word = reader.Take<uint32_t>();
    note.name = TakeText(reader);
    note.text = TakeText(reader);
    const std::span<const uint8_t> block = reader.TakeBytes(reader.Take<uint32_t>());
    note.block.assign(block.begin(), block.end());
    const auto count = reader.Take<uint32_t>();
    for (uint32_t i = 0; i < count && !reader.HasFailed(); i++) {
        PresenceNote::Person& person = note.people.emplace_back();
        person.name = TakeText(reader);
        person.presence = reader.Take<uint32_t>();
        person.text = TakeText(reader);
    }
    return note;
}

}  // namespace

std::string PresencePost::Write() const {
    Writer writer;
    writer.Put(session).Put(number);
    for (const PresenceNote& each : notes)
        PutNote(writer, each);
    return {writer.bytes.begin(), writer.bytes.end()};
}

bool PresencePost::Read(std::string_view body) {
    Reader reader({reinterpret_cast<const uint8_t*>(body.data()), body.size()});
    session = reader.Take<uint64_t>();
    number = reader.Take<uint32_t>();
    notes.clear();
    while (reader.Left() > 0 && !reader.HasFailed())
        notes.push_back(TakeNote(reader));
    return !reader.HasFailed();
}

}  // namespace standin
