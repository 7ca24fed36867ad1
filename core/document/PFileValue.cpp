#include "core/document/PFileValue.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "core/TextHelpers.h"
#include "core/document/WholeNumber.h"

namespace {

constexpr uint32_t BinaryLineWidth = 100;

template <class... Arguments>
PString Formatted(const char* format, const Arguments&... arguments) {
    PString text;
    text.Format(format, arguments...);
    return text;
}

struct Format {
    PString operator()(std::monostate) const { return {}; }
    PString operator()(TextPiece) const { return {}; }
    PString operator()(const PString& text) const { return text; }
    PString operator()(uint32_t number) const { return Formatted("%lu", number); }
    PString operator()(int32_t number) const { return Formatted("%ld", number); }
    PString operator()(double number) const { return Formatted("%.16g", number); }
    PString operator()(float number) const { return Formatted("%.8g", number); }
    PString operator()(Hex64 number) const { return Formatted("0x%016I64X", number); }
    PString operator()(bool flag) const { return flag ? "true" : "false"; }
    PString operator()(Hex32 number) const { return Formatted("0x%08x", number); }
    PString operator()(uint64_t number) const { return Formatted("%I64u", number); }
    PString operator()(int64_t number) const { return Formatted("%I64d", number); }
    PString operator()(const RefHandle<PFileBinaryValue>& binary) const {
        std::vector<uint8_t> all(sizeof(binary->tag));
        std::memcpy(all.data(), &binary->tag, sizeof(binary->tag));
        all.insert(all.end(), binary->bytes.begin(), binary->bytes.end());
        PString text;
        BytesToHex(all, text);
        WrapFixedWidth(text, BinaryLineWidth);
        return text;
    }
};

struct Read {
    const PString& text;

    bool operator()(std::monostate) const { return false; }
    bool operator()(TextPiece) const { return false; }
    bool operator()(PString& value) const { return value = text, true; }
    bool operator()(Hex64& value) const { return ReadAs<uint64_t>(value); }
    bool operator()(Hex32& value) const { return ReadAs<uint32_t>(value); }
    bool operator()(bool& value) const {
        value = text.EqualsCase("true", false) || text == "1";
        return true;
    }
    bool operator()(auto& number) const { return ReadWholeNumber(text, number); }

    // Two digits a byte: the tag's four, then the data.
    bool operator()(RefHandle<PFileBinaryValue>& value) const {
        PString digits(text);
        digits.Replace("\n", "");
        constexpr std::string_view Digits = "0123456789abcdefABCDEF";
        auto binary = MakeRef<PFileBinaryValue>();
        std::vector<uint8_t>& bytes = binary->bytes;
        bytes.resize((digits.Length() + 1) / 2);
        uint32_t length;
        if (bytes.size() < sizeof(binary->tag) || digits.AsView().find_first_not_of(Digits) != std::string_view::npos ||
            !HexToBytes(digits, bytes, length)) {
            return false;
        }
        std::memcpy(&binary->tag, bytes.data(), sizeof(binary->tag));
        bytes.erase(bytes.begin(), bytes.begin() + sizeof(binary->tag));
        value = std::move(binary);
        return true;
    }

    template <class Number, class Hex>
    bool ReadAs(Hex& value) const {
        Number number;
        if (!ReadWholeNumber(text, number)) return false;
        value = Hex(number);
        return true;
    }
};

struct Pack {
    PackCursor& cursor;

    bool operator()(std::monostate) const { return true; }
    bool operator()(TextPiece) const { return false; }
    bool operator()(PString& text) const { return PackString(cursor, text); }
    bool operator()(bool& flag) const { return PackBool32(cursor, flag); }
    bool operator()(auto& number) const { return PackRaw(cursor, number); }
    bool operator()(RefHandle<PFileBinaryValue>& binary) const {
        if (cursor.IsUnPacking()) binary = MakeRef<PFileBinaryValue>();  // copies of the old one may be about
        uint32_t length = static_cast<uint32_t>(binary->bytes.size());
        if (!PackUInt32(cursor, length) || !PackUInt32(cursor, binary->tag)) return false;
        if (cursor.IsUnPacking()) {
            if (length > cursor.Remaining()) return false;
            binary->bytes.resize(length);
        }
        return cursor.Copy(binary->bytes.data(), length);
    }
};

}  // namespace

PFileKind KindOf(const PFileValue& value) {
    using enum PFileKind;
    constexpr PFileKind kinds[] = {None,  String, String, UInt,   Int,    Double, Float,
                                   Hex64, Bool,   Hex32,  Binary, UInt64, Int64};
    static_assert(std::size(kinds) == std::variant_size_v<PFileValue>);
    return kinds[value.index()];
}

PString FormatValue(const PFileValue& value) {
    return std::visit(Format(), value);
}

bool ReadValue(const PString& text, PFileValue& value) {
    return std::visit(Read{text}, value);
}

bool PackValue(PackCursor& cursor, PFileValue& value) {
    return std::visit(Pack{cursor}, value);
}
