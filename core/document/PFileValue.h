#pragma once

// What a node of a text document may hold, and how that looks as text and as bytes.

#include <cstdint>
#include <variant>
#include <vector>

#include "core/PString.h"
#include "core/PackCursor.h"
#include "core/RefCounted.h"

// Scripts and packed documents know these numbers.
enum class PFileKind : uint8_t {
    String = 0,
    UInt = 1,
    Int = 2,
    Double = 3,
    Float = 4,
    Hex64 = 6,
    Bool = 7,
    Hex32 = 8,
    Binary = 9,
    UInt64 = 11,
    Int64 = 12,
    None = 0xFF,

    // Only members of packed records have these.
    PackedNumber = 5,     // read as UInt
    PackedConstant = 14,  // the member's own text; takes no bytes
};

// Numbers that are written in hexadecimal.
enum class Hex32 : uint32_t {};
enum class Hex64 : uint64_t {};

// Filled once, before its node is copied: copies share it.
struct PFileBinaryValue final : RefCounted {
    uint32_t tag = 0;
    std::vector<uint8_t> bytes;
};

// A value as it stands in the text that was read. It becomes a PString when someone asks for it.
struct TextPiece {
    uint32_t start;
    uint32_t length;

    bool operator==(const TextPiece&) const = default;
};

using PFileValue = std::variant<std::monostate, TextPiece, PString, uint32_t, int32_t, double, float, Hex64, bool,
                                Hex32, RefHandle<PFileBinaryValue>, uint64_t, int64_t>;

PFileKind KindOf(const PFileValue& value);

// The following know no pieces of text, because these need their source.

PString FormatValue(const PFileValue& value);
// Turns the text into a value of the kind that `value` has; false, and nothing changes, when it is none.
[[nodiscard]] bool ReadValue(const PString& text, PFileValue& value);
// The bytes do not tell the kind: reading, too, is done by a value of the right one.
bool PackValue(PackCursor& cursor, PFileValue& value);
