#pragma once

// Documents in bytes. The bytes tell neither kinds nor structure: both are in record formats, a data object of its own.

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "core/PString.h"
#include "core/RefCounted.h"
#include "core/document/PFileNode.h"

// So many nodes of one kind, with the members of another record below each of them.
struct RecordMember {
    PFileKind kind = PFileKind::String;
    PString constant = {};
    uint32_t record = 0;  // 0 for none
    uint32_t least = 1;
    uint32_t most = 1;  // when it is not `least`, the number of nodes stands before them
};

struct RecordFormat {
    std::vector<RecordMember> members;
    bool isChoice = false;  // one of the members, whose number stands before it
};

struct RecordFormats {
    std::map<uint32_t, RecordFormat> records;
};

constexpr uint32_t PackedDocumentMark = 0xAAAAAAAA;

// A document in either form. A packed one begins with the mark and the number of its record, and its formats are named
// like the file, with the extension ".fmt". Null when it cannot be read.
RefHandle<PFileNode> LoadDocument(const PString& path);

// What stands behind mark and number.
[[nodiscard]] bool ReadPackedDocument(PFileNode& root, const RecordFormats& formats, uint32_t record,
                                      std::span<const uint8_t> bytes);
