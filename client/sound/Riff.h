#pragma once

// The form of wave files and of much that music is stored in: chunks, each a name of four letters, a size and so many
// bytes, padded to an even number. Chunks named "RIFF" and "LIST" hold a name of their own, and then chunks again.

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

#include "core/PackFields.h"

// Bytes that the main thread has loaded and the music thread reads; nobody changes them.
using SharedBytes = std::shared_ptr<const std::vector<uint8_t>>;

// Their number, then the bytes.
inline bool PackSharedBytes(PackCursor& cursor, SharedBytes& bytes) {
    if (!cursor.IsUnPacking()) return PackFields(cursor, const_cast<std::vector<uint8_t>&>(*bytes));
    auto read = std::make_shared<std::vector<uint8_t>>();
    if (!PackFields(cursor, *read)) return false;
    bytes = std::move(read);
    return true;
}

constexpr uint32_t RiffName(const char (&name)[5]) {
    uint32_t word = 0;
    for (int i = 3; i >= 0; i--)
        word = word << 8 | static_cast<uint8_t>(name[i]);
    return word;
}

struct RiffChunk {
    uint32_t name = 0;
    uint32_t listName = 0;  // of "RIFF" and "LIST"
    std::span<const uint8_t> data;

    // A value at an offset, which the writer may have left out.
    template <class T>
    bool Read(size_t offset, T& out) const {
        if (offset > data.size() || data.size() - offset < sizeof(T)) return false;
        std::memcpy(&out, data.data() + offset, sizeof(T));
        return true;
    }
};

class RiffReader {
public:
    explicit RiffReader(std::span<const uint8_t> chunks) : rest(chunks) {}
    explicit RiffReader(const RiffChunk& list) : rest(list.data) {}

    // False at the end, and at a chunk that claims more bytes than there are.
    bool Next(RiffChunk& out) {
        uint32_t header[2];
        if (rest.size() < sizeof(header)) return false;
        std::memcpy(header, rest.data(), sizeof(header));
        rest = rest.subspan(sizeof(header));
        if (header[1] > rest.size()) return false;
        out = {header[0], 0, rest.first(header[1])};
        rest = rest.subspan(std::min<size_t>(rest.size(), header[1] + size_t{header[1] & 1}));
        if (out.name != RiffName("RIFF") && out.name != RiffName("LIST")) return true;
        if (!out.Read(0, out.listName)) return false;
        out.data = out.data.subspan(sizeof(out.listName));
        return true;
    }
    // The next one of that name, which may be that of a list.
    bool Find(uint32_t name, RiffChunk& out) {
        while (Next(out)) {
            if (out.name == name || out.listName == name) return true;
        }
        return false;
    }

private:
    std::span<const uint8_t> rest;
};

// Writes chunks one behind another. What is added between Begin and End stands in a list.
class RiffWriter {
public:
    void Reserve(size_t size) { bytes.reserve(size); }
    void Add(uint32_t name, const void* data, size_t size) {
        BeginChunk(name, size);
        const auto* const first = static_cast<const uint8_t*>(data);
        bytes.insert(bytes.end(), first, first + size);
    }
    template <class T>
    void Add(uint32_t name, const T& value) {
        Add(name, &value, sizeof(value));
    }
    // Answers what End has to be told.
    [[nodiscard]] size_t Begin(uint32_t name, uint32_t listName) {
        BeginChunk(name, 0);
        AddWord(listName);
        return bytes.size() - sizeof(listName);
    }
    void End(size_t list) {
        const auto size = static_cast<uint32_t>(bytes.size() - list);
        std::memcpy(&bytes[list - sizeof(size)], &size, sizeof(size));
    }

    std::vector<uint8_t> bytes;

private:
    void BeginChunk(uint32_t name, size_t size) {
        if (bytes.size() % 2 != 0) bytes.push_back(0);
        AddWord(name);
        AddWord(static_cast<uint32_t>(size));
    }
    void AddWord(uint32_t word) {
        const auto* const first = reinterpret_cast<const uint8_t*>(&word);
        bytes.insert(bytes.end(), first, first + sizeof(word));
    }
};
