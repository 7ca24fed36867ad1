#pragma once

// Writes what travels or is kept, and reads it back. Whatever can be serialised has one Serialize for both ways, so the
// bytes are laid out in one place:
//
//     void Serialize(OrvelleArchive& archive) { archive.Fields(id, name, block); }
//
// Numbers are little-endian and stand behind one another; an archive that aligns puts those of 16 bits at even places
// and larger ones at multiples of four. Texts stand behind their compact count, blocks behind their length.
//
// The first fault ends the pass: from then on nothing is written or read, and fields keep their values. Callers look at
// HasFailed when they are done.

#include <concepts>
#include <cstdint>
#include <cstring>
#include <map>
#include <type_traits>
#include <vector>

#include "online/Counted.h"
#include "online/PSString.h"
#include "online/Result.h"
#include "online/SmartBuffer.h"

namespace online {

class OrvelleArchive {
public:
    static constexpr uint32_t MostCompact = 0x3FFFFFFF;

    explicit OrvelleArchive(bool aligns = false) : isAligning(aligns) {}
    OrvelleArchive(const OrvelleArchive&) = delete;
    OrvelleArchive& operator=(const OrvelleArchive&) = delete;

    // One pass over an object. An archive can be used again and again.
    template <class Object>
    bool Write(Object& object, const SmartBuffer& into = {}) {
        BeginWrite(into);
        object.Serialize(*this);
        return !HasFailed();
    }
    template <class Object>
    bool Read(Object& object, const SmartBuffer& from) {
        BeginRead(from);
        object.Serialize(*this);
        return !HasFailed();
    }
    void BeginWrite(const SmartBuffer& into = {});
    void BeginRead(const SmartBuffer& from);
    // The same, within a section that records the library's own format. Finish closes it and answers the written bytes.
    void OpenWriter();
    void OpenReader(const SmartBuffer& from);
    SmartBuffer Finish();

    bool IsWriting() const { return isWriting; }
    bool HasFailed() const { return hasFailed; }
    Result GetResult() const { return hasFailed ? Failure : Ok; }
    void Fail();
    // A word from whoever starts the pass to the objects in it.
    bool Mode() const { return mode; }
    void SetModeFlag(bool on) { mode = on; }

    uint32_t Position() const { return static_cast<uint32_t>(at - start); }
    void SetPosition(uint32_t position);
    uint32_t Remaining() const { return static_cast<uint32_t>(end - at); }  // to be read
    SmartBuffer Written() const { return buffer.Slice(0, Position()); }

    // The place of the next bytes; null when there are not so many.
    std::byte* Take(uint32_t size) {
        if (size > static_cast<size_t>(end - at) && !MakeRoom(size)) return nullptr;
        std::byte* const place = at;
        at += size;
        return place;
    }
    void Align(uint32_t size) {
        if (isAligning && size > 1) PadTo(size > 2 ? 4 : 2);
    }

    template <class... Types>
    void Fields(Types&... fields) {
        (Field(fields), ...);
    }
    void SerializeByte(uint8_t& value) { Plain(value); }
    void SerializeBool(bool& value);  // anything but 0 and 1 is a fault
    void SerializeU32(uint32_t& value) { Plain(value); }
    void SerializeCompact(uint32_t& count);  // one, two or four bytes
    void SerializeNarrow(PSString& text) { Text(text); }
    void SerializeWide(PSWideString& text) { Text(text); }
    // Reading copies the bytes, so a block can be changed or kept.
    void SerializeBlock(SmartBuffer& block);

    // Objects of this pass, for others that refer to them.
    void RegisterObject(uint32_t id, Ref<Counted> object) { objects[id] = std::move(object); }
    Counted* FindObject(uint32_t id) const;

    // A section begins with a word that tells the versions of the formats in it: that of the library's own, or the
    // place of a table, which then stands at the section's end. Sections may lie in one another.
    void OpenSection();
    void CloseSection();
    // Of the innermost section; 0 for formats that are not in it. One format cannot have two versions.
    uint32_t GetVersion(uint32_t tag) const;
    bool SetVersion(uint32_t tag, uint32_t version);

    static constexpr uint32_t OwnTag = 0x4F72766C;
    static constexpr uint32_t OwnVersion = 2;

private:
    struct Format {
        uint32_t tag;
        uint32_t version;
    };
    struct Section {
        uint32_t start;
        uint32_t word = 0;
        std::vector<Format> formats{};
    };

    template <class Type>
    void Field(Type& field) {
        if constexpr (std::is_same_v<Type, bool>) {
            SerializeBool(field);
        } else if constexpr (std::is_arithmetic_v<Type> || std::is_enum_v<Type>) {
            Plain(field);
        } else if constexpr (std::is_same_v<Type, PSString> || std::is_same_v<Type, PSWideString>) {
            Text(field);
        } else if constexpr (std::is_same_v<Type, SmartBuffer>) {
            SerializeBlock(field);
        } else {
            field.Serialize(*this);
        }
    }
    template <class Type>
    void Plain(Type& value) {
        Align(sizeof(value));
        std::byte* const place = Take(sizeof(value));
        if (!place) return;
        if (isWriting) {
            std::memcpy(place, &value, sizeof(value));
        } else {
            std::memcpy(&value, place, sizeof(value));
        }
    }
    template <class Char>
    void Text(BasicPSString<Char>& text);

    void Begin(const SmartBuffer& taken, bool writes);
    bool MakeRoom(uint32_t size);
    void PadTo(uint32_t multiple);
    void ReadFormats(Section& section);

    SmartBuffer buffer;
    // The bytes of the buffer. When writing, the end is that of its room.
    std::byte* start = nullptr;
    std::byte* at = nullptr;
    std::byte* end = nullptr;
    bool isWriting = false;
    bool hasFailed = false;
    bool mode = false;
    const bool isAligning;
    std::map<uint32_t, Ref<Counted>> objects;
    std::vector<Section> sections;
};

}  // namespace online
