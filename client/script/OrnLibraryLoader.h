#pragma once

// A compiled script library: a container of records, read into tables and written back from them to the same bytes. It
// knows nothing of the machine that runs it, so tools use it too.

#include <cstdint>
#include <span>
#include <vector>

#include "client/script/OrnLibraryRecords.h"

class OrnLibraryLoader {
public:
    static constexpr uint32_t Magic = 0x1A015342;
    static constexpr uint32_t BytestreamVersion = 15;

    enum RecordType : uint32_t {
        Code = 1,
        Strings = 2,
        Parts = 3,
        Classes = 4,
        Properties = 5,
        Dispatch = 6,
        WordMap = 7,
        Symbols = 256,
        Sources = 257,
        Lines = 258,
        Named = 259,
    };
    // In the order in which a new library holds them.
    static constexpr RecordType RecordTypes[] = {Properties, Code,    Strings, Parts, Classes, Dispatch,
                                                 WordMap,    Symbols, Sources, Lines, Named};

    // False when the file cannot be read, is damaged, or was compiled for another machine. `messages` then say why, and
    // may hold a warning after a success.
    [[nodiscard]] bool ReadFile(const PString& path);
    [[nodiscard]] bool ReadBytestream(std::span<const uint8_t> bytes);
    std::vector<uint8_t> WriteBytestream() const;
    void Reset() { *this = {}; }

    // One record's body.
    [[nodiscard]] bool ReadSection(uint32_t type, std::span<const uint8_t> body);
    std::vector<uint8_t> WriteSection(uint32_t type) const;

    // Whether the class, or one that it derives from, has this index; has this name; has a member with this value.
    bool IsA(int32_t classIndex, int32_t wanted) const;
    bool IsNamed(int32_t classIndex, const PString& name) const;
    bool HasMemberValue(int32_t classIndex, uint32_t value) const;

    PString fileName;
    std::vector<PString> messages;
    uint32_t version = BytestreamVersion;
    std::vector<uint32_t> recordTypes{std::begin(RecordTypes), std::end(RecordTypes)};  // as they stand in the library

    std::vector<uint8_t> code;
    StringConstants constants;
    std::vector<PartsRecord> parts;
    std::vector<ClassDescription> classDescriptions;
    std::vector<std::pair<PString, PString>> properties;
    DispatchTables dispatch;
    PackedTable<uint32_t, uint32_t> wordMap;
    SymbolList symbols;
    std::vector<std::pair<PString, PString>> sources;  // file and text
    std::vector<LineTable> lines;
    std::vector<NamedRecord> namedRecords;

private:
    bool SerializeSection(uint32_t type, PackCursor& cursor);
    bool CheckProperty(const PString& key, const PString& value);
    bool Fail(const PString& message);
    template <class Test>
    bool AnyAncestor(int32_t classIndex, Test&& test) const;
};
