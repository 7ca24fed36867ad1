#include "core/document/PackedDocument.h"

#include <algorithm>

#include "core/MappedFileReader.h"
#include "core/Paths.h"
#include "core/Services.h"
#include "core/document/PFileParser.h"

namespace {

// A value of the kind, which then reads itself. Without value: there is no such kind.
PFileValue EmptyValue(PFileKind kind) {
    switch (kind) {
        case PFileKind::String: return PString();
        case PFileKind::UInt:
        case PFileKind::PackedNumber: return uint32_t{0};
        case PFileKind::Int: return int32_t{0};
        case PFileKind::Double: return 0.0;
        case PFileKind::Float: return 0.0f;
        case PFileKind::Hex64: return Hex64();
        case PFileKind::Bool: return false;
        case PFileKind::Hex32: return Hex32();
        case PFileKind::Binary: return RefHandle<PFileBinaryValue>();
        default: return {};
    }
}

struct PackedReader {
    const RecordFormats& formats;
    PackCursor cursor;
    uint64_t nodesLeft;  // constants take no bytes, so the bytes alone bound nothing

    bool ReadRecord(PFileNode& owner, uint32_t id) {
        const auto found = formats.records.find(id);
        if (found == formats.records.end()) return false;
        const auto& [members, isChoice] = found->second;
        const auto read = [&](const RecordMember& member) { return ReadMember(owner, member); };
        if (!isChoice) return std::all_of(members.begin(), members.end(), read);
        uint32_t chosen = 0;
        return PackUInt32(cursor, chosen) && chosen < members.size() && read(members[chosen]);
    }

    bool ReadMember(PFileNode& owner, const RecordMember& member) {
        uint32_t count = member.least;
        if ((member.least != member.most && !PackUInt32(cursor, count)) || count > nodesLeft) return false;
        nodesLeft -= count;
        for (; count > 0; count--) {
            PFileNode* const node = owner.NewChild();
            if (!node || !ReadValue(*node, member)) return false;
            if (member.record && !ReadRecord(*node, member.record)) return false;
        }
        return true;
    }

    bool ReadValue(PFileNode& node, const RecordMember& member) {
        if (member.kind == PFileKind::PackedConstant) {
            node.SetString(member.constant);
            return true;
        }
        PFileValue value = EmptyValue(member.kind);
        if (KindOf(value) == PFileKind::None || !PackValue(cursor, value)) return false;
        node.SetValue(std::move(value));
        return true;
    }
};

}  // namespace

bool ReadPackedDocument(PFileNode& root, const RecordFormats& formats, uint32_t record,
                        std::span<const uint8_t> bytes) {
    constexpr uint64_t MostConstants = 1'000'000;
    return PackedReader{formats, PackCursor::ToUnPack(bytes), bytes.size() + MostConstants}.ReadRecord(root, record);
}

RefHandle<PFileNode> LoadDocument(const PString& path) {
    MappedFileReader file;
    if (file.Open(path) != platform::Error::None) return {};
    auto root = MakeRef<PFileNode>();
    PackCursor cursor = PackCursor::ToUnPack(file.Bytes());
    uint32_t mark = 0;
    if (!PackUInt32(cursor, mark) || mark != PackedDocumentMark) {
        return PFileParser().ParseFile(*root, path) ? root : RefHandle<PFileNode>();
    }

    PString name(path);
    PathStripDirectory(name);
    PathSetExtension(name, ".fmt");
    const auto formats = Services::Get().FindRecordFormats(name);
    uint32_t record = 0;
    const bool isRead =
        formats && PackUInt32(cursor, record) &&
        ReadPackedDocument(*root, *formats, record, file.Bytes().subspan(sizeof(mark) + sizeof(record)));
    return isRead ? root : RefHandle<PFileNode>();
}
