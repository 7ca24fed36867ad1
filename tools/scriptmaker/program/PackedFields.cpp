#include "tools/scriptmaker/program/PackedFields.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <set>

#include "client/script/GlueModule.h"

namespace {

// Records do not tell where their fields end, but reading stops before the first one that is not whole: so each length
// that is cut short shows where one begins. Behind a count, it stops until there is room for all that are counted.
std::set<size_t> FieldStarts(GlueModule& glue, uint32_t type, const std::vector<uint8_t>& bytes) {
    std::set<size_t> starts;
    for (size_t length = 0; length < bytes.size(); length++) {
        PackCursor cursor = PackCursor::ToUnPack({bytes.data(), length});
        glue.Destroy(type, glue.CreateFromBuffer(type, cursor));
        starts.insert(static_cast<size_t>(cursor.Position()));
    }
    return starts;
}

// Words as whole numbers, or as fractions where they look like that.
std::string NumbersText(std::span<const uint8_t> bytes) {
    std::string text = " ";
    for (; bytes.size() >= sizeof(uint32_t); bytes = bytes.subspan(sizeof(uint32_t))) {
        int32_t whole;
        float fraction;
        std::memcpy(&whole, bytes.data(), sizeof(whole));
        std::memcpy(&fraction, bytes.data(), sizeof(fraction));
        const bool isFraction = 1e-6f < std::fabs(fraction) && std::fabs(fraction) < 1e9f;
        char number[32];
        std::snprintf(number, sizeof(number), isFraction ? " %g" : " %.0f",
                      isFraction ? double{fraction} : double(whole));
        text += number;
    }
    return text;
}

}  // namespace

std::vector<uint8_t> PackObject(GlueModule& glue, uint32_t type, void* object, bool& isPacked) {
    PackCursor measure;
    isPacked = glue.Pack(type, object, measure);
    std::vector<uint8_t> bytes(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    isPacked = isPacked && glue.Pack(type, object, cursor) && cursor.Remaining() == 0;
    return bytes;
}

std::string PackedFieldsText(GlueModule& glue, uint32_t type, void* object) {
    bool isPacked = false;
    const std::vector<uint8_t> bytes = PackObject(glue, type, object, isPacked);
    if (!isPacked) return {};
    const std::set<size_t> starts = FieldStarts(glue, type, bytes);
    std::string text;
    for (auto start = starts.begin(); start != starts.end(); ++start) {
        const size_t end = std::next(start) == starts.end() ? bytes.size() : *std::next(start);
        char part[32];
        std::snprintf(part, sizeof(part), "%8zu ", *start);
        text += part;
        for (size_t i = *start; i < end; i++) {
            std::snprintf(part, sizeof(part), " %02x", bytes[i]);
            text += part;
        }
        text += NumbersText({bytes.data() + *start, end - *start}) + "\n";
    }
    return text;
}
