#pragma once

// A random but repeatable life of a data file, told twice: to the file, and to a model that a test can trust.
//
// The set of files grows and shrinks in long waves, so the directory gains and loses levels, and nodes split, borrow
// and join all the time.

#include <map>
#include <random>
#include <vector>

#include "client/data/file/DatFile.h"

struct Change {
    uint32_t fileId;
    uint32_t length;  // 0: the file is removed
    uint32_t number;
};

inline std::vector<uint8_t> BytesOf(const Change& change) {
    std::vector<uint8_t> bytes(change.length);
    uint32_t next = change.fileId * 31 + change.number;
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>((next += 0x9E3779B9) >> 24);
    return bytes;
}

class Changes {
public:
    Changes(uint32_t seed, uint32_t mostFiles, uint32_t mostBytes)
        : random(seed), mostFiles(mostFiles), mostBytes(mostBytes) {}

    Change Next() {
        if (files.size() >= mostFiles) isGrowing = false;
        if (files.size() <= mostFiles / 16) isGrowing = true;
        Change change{Pick(), 0, number++};
        const bool isKnown = files.contains(change.fileId);
        const bool isRemoved = isKnown && Random(8) < (isGrowing ? 1 : 6);
        if (!isRemoved) change.length = 1 + Random(mostBytes);
        if (isRemoved) {
            files.erase(change.fileId);
        } else {
            files[change.fileId] = change;
        }
        return change;
    }
    const std::map<uint32_t, Change>& Files() const { return files; }

private:
    uint32_t Random(uint32_t below) { return static_cast<uint32_t>(random() % below); }

    // Mostly a new file while the set grows, else one that is there. Ids lie on both sides of the sign.
    uint32_t Pick() {
        const uint32_t fileId = Random(UINT32_MAX - 1) + 1;
        if (files.empty() || Random(8) < (isGrowing ? 6 : 1)) return fileId;
        const auto found = files.lower_bound(fileId);
        return (found == files.end() ? files.begin() : found)->first;
    }

    std::mt19937 random;
    uint32_t mostFiles, mostBytes;
    std::map<uint32_t, Change> files;
    uint32_t number = 0;
    bool isGrowing = true;
};

inline bool Apply(DatFile& file, const Change& change) {
    return change.length == 0 ? file.RemoveFile(change.fileId) : file.WriteFile(change.fileId, BytesOf(change));
}
