/*
 * Turns a script library, a header followed by typed records, into the loader's tables and back
 * into bytes. Reading checks the header, unpacks one record after another and notes their types;
 * writing follows that list, so the records come out in the order in which they were read. Both
 * directions share SerializeSection, which keeps a single description of the layout. Problems are
 * collected as messages. The questions about ancestors at the end rely on the class descriptions
 * and dispatch table having been read.
 */
#include "client/script/OrnLibraryLoader.h"

#include <algorithm>
#include <cstring>

#include "core/Paths.h"
#include "platform/File.h"

namespace {

constexpr size_t HeaderSize = 8;  // of the container, and of each record
constexpr const char* MachineVersion = "13";

constexpr size_t Aligned(size_t length) {
    // Rounds up to a multiple of 4: 5 becomes 8, and 8 stays 8.
    return (length + 3) & ~size_t{3};
}

}  // namespace

bool SymbolList::Serialize(PackCursor& cursor) {
    if (!cursor.IsUnPacking()) {
        for (auto& [name, value] : symbols) {
            // The terminating zero is written too, since reading finds the end of a name by it.
            // The cast is needed because Copy serves both directions; packing only reads the name.
            cursor.Copy(const_cast<char*>(name.Text()), name.Length() + 1);
            PackUInt32(cursor, value);
        }
        // A lone zero byte, read back as an empty name, ends the list, so no symbol may have an
        // empty name.
        char end = 0;
        return cursor.Copy(&end, 1);
    }
    symbols.clear();
    while (cursor.Remaining() > 0) {
        const auto room = static_cast<size_t>(cursor.Remaining());
        const size_t length = strnlen(reinterpret_cast<const char*>(cursor.Next()), room);
        // No zero was found before the section's end, so the name is cut off.
        if (length == room) return false;
        std::string name(length + 1, 0);
        cursor.Copy(name.data(), length + 1);
        // The end mark must be the section's last byte; anything behind it makes the section
        // invalid.
        if (length == 0) return cursor.Remaining() == 0;
        symbols.emplace_back(name.c_str(), 0);
        if (!PackUInt32(cursor, symbols.back().second)) return false;
    }
    // Reached when the bytes run out without an end mark, as in an empty section.
    return false;
}

bool OrnLibraryLoader::Fail(const PString& message) {
    messages.push_back(message);
    return false;
}

bool OrnLibraryLoader::ReadFile(const PString& path) {
    Reset();
    // Set before anything can fail, because the messages name the file.
    fileName = path;
    PathNormalizeSlashes(fileName);
    std::string bytes;
    if (!platform::ReadWholeFile(fileName.Text(), bytes)) {
        PString message;
        message.Format("Cannot read the script library \"%s\".", fileName);
        return Fail(message);
    }
    return ReadBytestream({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

bool OrnLibraryLoader::ReadBytestream(std::span<const uint8_t> bytes) {
    PString message;
    uint32_t header[2];
    // Copied instead of cast, as the bytes need not be aligned for uint32_t.
    if (bytes.size() >= HeaderSize) std::memcpy(header, bytes.data(), HeaderSize);
    if (bytes.size() < HeaderSize || header[0] != Magic) {
        message.Format("\"%s\" is no script library.", fileName);
        return Fail(message);
    }
    version = header[1];
    if (version != BytestreamVersion) {
        message.Format("Bytestream version mismatch in \"%s\".\nThe bytestream is version %d, but I am version %d. %s",
                       fileName, version, BytestreamVersion,
                       version < BytestreamVersion ? "The bytestream is too old for this version of the interpreter."
                                                   : "The bytestream is too new for this version of the interpreter!");
        // A different version only leaves a message and reading goes on, so the answer can be true
        // although there are messages.
        messages.push_back(message);
    }

    recordTypes.clear();
    for (auto rest = bytes.subspan(HeaderSize); !rest.empty();) {
        uint32_t record[2] = {0, UINT32_MAX};
        if (rest.size() >= HeaderSize) std::memcpy(record, rest.data(), HeaderSize);
        const auto [type, length] = record;
        // The order matters: with fewer than 8 bytes left the subtraction would wrap, so the
        // header's size is tested first. ReadSection then sees no more than its own record.
        if (rest.size() < HeaderSize || length > rest.size() - HeaderSize ||
            !ReadSection(type, rest.subspan(HeaderSize, length))) {
            message.Format("\"%s\" is damaged in the record at byte %lu.", fileName, bytes.size() - rest.size());
            return Fail(message);
        }
        recordTypes.push_back(type);
        // The last record may lack its padding. With length 5 and 13 bytes left, 8 + 8 = 16 is cut
        // to 13 and the loop ends.
        rest = rest.subspan(std::min(rest.size(), HeaderSize + Aligned(length)));
    }
    return true;
}

std::vector<uint8_t> OrnLibraryLoader::WriteBytestream() const {
    std::vector<uint8_t> bytes;
    const auto append = [&bytes](uint32_t first, uint32_t second) {
        const uint32_t header[] = {first, second};
        const auto* const start = reinterpret_cast<const uint8_t*>(header);
        bytes.insert(bytes.end(), start, start + HeaderSize);
    };
    append(Magic, version);
    for (const uint32_t type : recordTypes) {
        const std::vector<uint8_t> body = WriteSection(type);
        // The stored length leaves out the padding, which reading works out again with Aligned.
        append(type, static_cast<uint32_t>(body.size()));
        bytes.insert(bytes.end(), body.begin(), body.end());
        // Everything before the record is already a multiple of 4 long, so rounding the total pads
        // just this body: 16 + 8 + 5 = 29 grows to 32 with zeros.
        bytes.resize(Aligned(bytes.size()));
    }
    return bytes;
}

bool OrnLibraryLoader::ReadSection(uint32_t type, std::span<const uint8_t> body) {
    PackCursor cursor = PackCursor::ToUnPack(body);
    if (!SerializeSection(type, cursor)) return false;
    // Properties can unpack well and still be refused. CheckProperty then leaves its own message,
    // and ReadBytestream adds that the record is damaged.
    return type != Properties || std::all_of(properties.begin(), properties.end(), [this](const auto& property) {
               return CheckProperty(property.first, property.second);
           });
}

// Packs twice: first with a cursor that has no buffer, to learn the size, then into a body of that
// size. Both passes must therefore produce the same number of bytes.
std::vector<uint8_t> OrnLibraryLoader::WriteSection(uint32_t type) const {
    auto& self = const_cast<OrnLibraryLoader&>(*this);  // packing changes nothing
    PackCursor measure;
    self.SerializeSection(type, measure);
    std::vector<uint8_t> body(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(body);
    self.SerializeSection(type, cursor);
    return body;
}

bool OrnLibraryLoader::SerializeSection(uint32_t type, PackCursor& cursor) {
    switch (type) {
        case Code: return PackField(cursor, code);
        case Strings: return PackField(cursor, constants);
        case Parts: return PackField(cursor, parts);
        case Classes: return PackField(cursor, classDescriptions);
        case Properties: return PackField(cursor, properties);
        case Dispatch: return PackField(cursor, dispatch);
        case WordMap: return PackField(cursor, wordMap);
        case Symbols: return PackField(cursor, symbols);
        case Sources: return PackField(cursor, sources);
        case Lines: return PackField(cursor, lines);
        case Named: return PackField(cursor, namedRecords);
        // An unknown type fails, which makes reading give up on the whole library.
        default: return false;
    }
}

bool OrnLibraryLoader::CheckProperty(const PString& key, const PString& value) {
    // A library without this property passes, since only a value that is present gets compared.
    if (key != "$pyx" || value == MachineVersion) return true;
    PString message;
    message.Format("\"%s\" : Pyx virtual-machine version incompatible. File's version is %s, but my version is %s.\n",
                   fileName, value, MachineVersion);
    return Fail(message);
}

// Climbs from the class itself through its parents, so a class also counts as its own ancestor.
template <class Test>
bool OrnLibraryLoader::AnyAncestor(int32_t classIndex, Test&& test) const {
    // A negative index turns into a huge size_t, so one comparison refuses both ends of the range.
    if (static_cast<size_t>(classIndex) >= dispatch.classRows.size()) return false;
    // Only the starting class needs translating from index to row; parents are already given as
    // rows.
    auto row = static_cast<int32_t>(dispatch.classRows[static_cast<size_t>(classIndex)]);
    // No class has more ancestors than there are classes, unless parents form a ring.
    for (size_t steps = 0; steps < classDescriptions.size(); steps++) {
        // A parent row outside the list, such as a negative one, ends the climb.
        if (static_cast<size_t>(row) >= classDescriptions.size()) return false;
        const ClassDescription& description = classDescriptions[static_cast<size_t>(row)];
        if (test(description)) return true;
        row = description.parentRow;
    }
    return false;
}

bool OrnLibraryLoader::IsA(int32_t classIndex, int32_t wanted) const {
    return AnyAncestor(classIndex, [&](const ClassDescription& each) { return each.classIndex == wanted; });
}

bool OrnLibraryLoader::IsNamed(int32_t classIndex, const PString& name) const {
    return AnyAncestor(classIndex, [&](const ClassDescription& each) { return each.name == name; });
}

// Values of inherited members count as well, since every ancestor's list is searched.
bool OrnLibraryLoader::HasMemberValue(int32_t classIndex, uint32_t value) const {
    return AnyAncestor(classIndex, [&](const ClassDescription& each) {
        return std::any_of(each.memberValues.begin(), each.memberValues.end(),
                           [&](const auto& member) { return member.second == value; });
    });
}
