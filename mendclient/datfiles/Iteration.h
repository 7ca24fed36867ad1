#pragma once

// One step of a game's data files, as it lies on the file server: "iterations/000012.mend".
//
//     md5         16 bytes, of all that follows
//     number      from 1 on, without gaps
//     files       a count; each: its name, a count of changes; each change: a stored file's id and its new contents,
//                 none for one that goes
//
// A data file knows from its history which it has had. Numbers have 32 bits, texts and contents their lengths in front.

#include <vector>

#include "client/data/file/DatFile.h"
#include "online/OrvelleArchive.h"

namespace online {

struct Iteration {
    static constexpr const char* Folder = "iterations";

    struct Change {
        uint32_t fileId = 0;
        SmartBuffer contents;
        void Serialize(OrvelleArchive& archive) { archive.Fields(fileId, contents); }
    };
    struct DataFile {
        PSString name;
        std::vector<Change> changes;
        void Serialize(OrvelleArchive& archive);
    };

    uint32_t number = 0;
    std::vector<DataFile> files;

    void Serialize(OrvelleArchive& archive);
    // Both empty or false for what is damaged.
    SmartBuffer Pack();
    [[nodiscard]] bool UnPack(const SmartBuffer& packed);

    static PSString NameOf(uint32_t number) { return PSString::Format("%s/%06u.mend", Folder, number); }
    // What makes the new data file of the old one.
    static DataFile Compare(const PSString& name, DatFile& before, DatFile& after);
};

// Which data files the iterations concerned, as far as they came through here. So one that somebody has made anew needs
// none that hold nothing for it. Lies beside the data files; when it is lost they are fetched again.
struct SeenIterations {
    static constexpr const char* File = "iterationcache.bin";

    struct DataFile {
        PSString name;
        uint32_t last = 0;  // that concerned it
        void Serialize(OrvelleArchive& archive) { archive.Fields(name, last); }
    };

    uint32_t first = 1, last = 0;
    std::vector<DataFile> files;

    void Serialize(OrvelleArchive& archive);
    SmartBuffer Pack();
    [[nodiscard]] bool UnPack(const SmartBuffer& packed);

    // These follow, or take the place of what does not join them.
    void Extend(uint32_t from, uint32_t to);
    void Note(const Iteration& iteration);
    // Up to which iteration a data file lacks nothing that concerns it, when its history ends with `had`.
    uint32_t Reach(const std::string& name, uint32_t had) const;
};

// What the server answers: how many iterations behind the last one that a folder has, and their size.
struct IterationPlan {
    static constexpr uint32_t PageBits = 22, Page = 4096, MostIterations = 1023;

    explicit IterationPlan(uint32_t word) : count(word >> PageBits), bytes(uint64_t{word & 0x3FFFFF} * Page) {}

    uint32_t count;
    uint64_t bytes;
};

// The last iteration up to which a data file has had all.
uint32_t LastIteration(DatFile& file);

}  // namespace online
