#include "online/OrvelleArchive.h"

#include <algorithm>

namespace online {

namespace {

constexpr uint32_t OpenMark = 0x4D676963;  // where a section's word will stand
constexpr uint32_t HasTable = 0x80000000, PlaceMask = 0x3FFFFFFF;

}  // namespace

void OrvelleArchive::Begin(const SmartBuffer& taken, bool writes) {
    if (!objects.empty()) objects.clear();
    sections.clear();
    buffer = taken;
    isWriting = writes;
    hasFailed = false;
    start = at = buffer.Data();
    end = start + buffer.Size();
}

// The room of the last pass serves again when nobody else has it.
void OrvelleArchive::BeginWrite(const SmartBuffer& into) {
    const bool isOwn = buffer.Storage() && buffer.Storage()->Owners() == 1 && buffer.IsGrowable();
    Begin(isOwn && into.Size() == 0 ? SmartBuffer(buffer) : into, true);
}

void OrvelleArchive::BeginRead(const SmartBuffer& from) {
    Begin(from, false);
}

void OrvelleArchive::OpenWriter() {
    BeginWrite();
    OpenSection();
    SetVersion(OwnTag, OwnVersion);
}

void OrvelleArchive::OpenReader(const SmartBuffer& from) {
    BeginRead(from);
    OpenSection();
}

SmartBuffer OrvelleArchive::Finish() {
    CloseSection();
    return hasFailed ? SmartBuffer() : Written();
}

void OrvelleArchive::Fail() {
    hasFailed = true;
    end = at;
}

void OrvelleArchive::SetPosition(uint32_t position) {
    if (hasFailed) return;
    if (position > static_cast<size_t>(end - start)) return Fail();
    at = start + position;
}

bool OrvelleArchive::MakeRoom(uint32_t size) {
    const uint32_t position = Position();
    const uint64_t needed = uint64_t{position} + size;
    if (!hasFailed && isWriting && buffer.IsGrowable() && needed <= UINT32_MAX &&
        buffer.Resize(static_cast<uint32_t>(needed))) {
        (void)buffer.Resize(buffer.Storage()->Capacity());  // all that there is
        start = buffer.Data();
        at = start + position;
        end = start + buffer.Size();
        return true;
    }
    Fail();
    return false;
}

void OrvelleArchive::PadTo(uint32_t multiple) {
    const uint32_t gap = (0 - Position()) % multiple;
    std::byte* const place = gap ? Take(gap) : nullptr;
    if (place && isWriting) std::memset(place, 0, gap);
}

void OrvelleArchive::SerializeBool(bool& value) {
    auto byte = static_cast<uint8_t>(value);
    Plain(byte);
    if (byte > 1) return Fail();
    value = byte != 0;
}

// In one, two or four bytes. The last two of four are a number of 16 bits, with its place.
void OrvelleArchive::SerializeCompact(uint32_t& count) {
    constexpr uint8_t Two = 0x80, Four = 0xC0;
    auto low = static_cast<uint16_t>(count);
    if (isWriting) {
        if (count > MostCompact) return Fail();
        const auto put = [this](uint32_t value) {
            auto byte = static_cast<uint8_t>(value);
            Plain(byte);
        };
        if (count < 0x80) return put(count);
        const bool isLong = count >= 0x4000;
        put(isLong ? Four | count >> 24 : Two | count >> 8);
        put(isLong ? count >> 16 : count);
        if (isLong) Plain(low);
        return;
    }
    uint8_t first = 0, second = 0;
    Plain(first);
    if (first >= Two) Plain(second);
    if (first >= Four) Plain(low);
    if (hasFailed) return;
    count = first < Two ? first : (first & 0x3Fu) << 8 | second;
    if (first >= Four) count = count << 16 | low;
}

template <class Char>
void OrvelleArchive::Text(BasicPSString<Char>& text) {
    if (isWriting) {
        const std::basic_string_view<Char> view = text;
        auto count = static_cast<uint32_t>(std::min<size_t>(view.size(), MostCompact + 1));
        SerializeCompact(count);
        std::byte* const place = hasFailed ? nullptr : Take(count * sizeof(Char));
        if (place && count > 0) std::memcpy(place, view.data(), count * sizeof(Char));
        return;
    }
    uint32_t count = 0;
    SerializeCompact(count);
    if (hasFailed) return;
    if (count > Remaining() / sizeof(Char)) return Fail();
    if (count == 0) {
        text = {};
        return;
    }
    Char* const characters = text.Reserve(count);
    if (!characters) return Fail();
    std::memcpy(characters, Take(count * sizeof(Char)), count * sizeof(Char));
}

template void OrvelleArchive::Text(PSString&);
template void OrvelleArchive::Text(PSWideString&);

void OrvelleArchive::SerializeBlock(SmartBuffer& block) {
    uint32_t size = block.Size();
    Plain(size);
    if (hasFailed) return;
    if (isWriting) {
        std::byte* const place = Take(size);
        if (place && size > 0) std::memcpy(place, block.Data(), size);
        return;
    }
    if (size > Remaining()) return Fail();
    if (block.IsGrowable()) block.Release();
    if (!block.Resize(size)) return Fail();
    block = block.Slice(0, size);
    const std::byte* const place = Take(size);
    if (size > 0) std::memcpy(block.Data(), place, size);
}

Counted* OrvelleArchive::FindObject(uint32_t id) const {
    const auto found = objects.find(id);
    return found != objects.end() ? found->second.Get() : nullptr;
}

// --- sections ---

void OrvelleArchive::OpenSection() {
    Align(sizeof(OpenMark));
    Section section{.start = Position(), .word = OpenMark};
    Plain(section.word);
    if (!isWriting && !hasFailed) ReadFormats(section);
    sections.push_back(std::move(section));
}

void OrvelleArchive::ReadFormats(Section& section) {
    if (!(section.word & HasTable)) {
        section.formats.push_back({OwnTag, section.word & PlaceMask});
        return;
    }
    const uint32_t before = Position();
    uint32_t count = 0;
    SetPosition(section.word & PlaceMask);
    Plain(count);
    if (hasFailed) return;
    if (count > Remaining() / sizeof(Format)) return Fail();
    for (; count > 0; count--) {
        Format format;
        Fields(format.tag, format.version);
        section.formats.push_back(format);
    }
    std::ranges::reverse(section.formats);  // the last one was written first
    SetPosition(before);
}

void OrvelleArchive::CloseSection() {
    if (sections.empty()) return Fail();
    const Section section = std::move(sections.back());
    sections.pop_back();
    if (hasFailed) return;
    auto count = static_cast<uint32_t>(section.formats.size());
    const uint32_t position = Position();
    if (!isWriting) {
        const bool isAtTable = section.word & HasTable && position == (section.word & PlaceMask);
        if (isAtTable) SetPosition(position + static_cast<uint32_t>(sizeof(count) + count * sizeof(Format)));
        return;
    }
    if (count == 0 || position > PlaceMask) return Fail();
    uint32_t word = section.formats.front().version & PlaceMask;
    if (count > 1 || section.formats.front().tag != OwnTag) {
        word = HasTable | position;
        Plain(count);
        for (auto format = section.formats.rbegin(); format != section.formats.rend(); ++format) {
            Format written = *format;
            Fields(written.tag, written.version);
        }
    }
    if (!hasFailed) std::memcpy(start + section.start, &word, sizeof(word));
}

uint32_t OrvelleArchive::GetVersion(uint32_t tag) const {
    if (sections.empty()) return 0;
    const auto& formats = sections.back().formats;
    const auto found = std::ranges::find(formats, tag, &Format::tag);
    return found != formats.end() ? found->version : 0;
}

bool OrvelleArchive::SetVersion(uint32_t tag, uint32_t version) {
    if (sections.empty()) return false;
    auto& formats = sections.back().formats;
    const auto found = std::ranges::find(formats, tag, &Format::tag);
    if (found != formats.end()) return found->version == version;
    formats.push_back({tag, version});
    return true;
}

}  // namespace online
