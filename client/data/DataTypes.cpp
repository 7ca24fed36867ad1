/*
 * Answers which type an id, a cell id or a file name belongs to, and where the sources of a type
 * lie. The compiler expands DATA_TYPES into one table and derives from it an index by number,
 * sorted id ranges and sorted extensions, each checked by a static_assert. Lookups at run time
 * only read these. The folder functions also need the two roots, which SetDataRootFolders has to
 * set first.
 */
#include "client/data/DataTypes.h"

#include <algorithm>
#include <array>
#include <functional>
#include <string_view>

#include "core/Paths.h"
#include "core/TextHelpers.h"
#include "platform/Text.h"

namespace {

constexpr DataTypeInfo types[] = {
#define TYPE(name, number, first, last, file, ...) {#name, number, first, last, DataFileKind::file, __VA_ARGS__},
    DATA_TYPES(TYPE)
#undef TYPE
};

// The places of the types in the table, by their numbers.
constexpr auto placeOfType = [] {
    // Holds index plus one, so that 0 can mean an unused number. LandBlock, first in the table
    // with number 0x40000050, puts 1 at place 0x50.
    std::array<uint8_t, data_type::End - data_type::First> places{};
    for (size_t i = 0; i < std::size(types); i++)
        places[types[i].type - data_type::First] = static_cast<uint8_t>(i + 1);
    return places;
}();
// Two types with one number would share a place, leaving fewer filled places than types. Places
// are bytes, hence the limit of 255.
static_assert(std::size(types) <= 255 && std::ranges::count_if(placeOfType, std::identity()) == std::size(types),
              "two types have the same number");

struct IdRange {
    DataID first, end;
    uint32_t type;
};
constexpr size_t RangeCount =
    static_cast<size_t>(std::ranges::count_if(types, [](const auto& each) { return each.first != 0; }));
constexpr auto rangesInOrder = [] {
    std::array<IdRange, RangeCount> ranges{};
    size_t count = 0;
    for (const DataTypeInfo& each : types) {
        // The end is exclusive. A range of one id is widened by one: 0x0E000003 alone becomes
        // 0x0E000003 to 0x0E000004.
        if (each.first) ranges[count++] = {each.first, each.last + (each.first == each.last), each.type};
    }
    std::ranges::sort(ranges, {}, &IdRange::first);
    return ranges;
}();
// Ranges may touch, as those starting at 0x0E000003 and 0x0E000004 do. After sorting, comparing
// neighbours is enough.
constexpr auto meets = [](const IdRange& a, const IdRange& b) { return a.end > b.first; };
static_assert(std::ranges::adjacent_find(rangesInOrder, meets) == rangesInOrder.end(), "ids belong to two types");

struct Extension {
    std::string_view text;
    uint32_t type;
};
// Calls `visit` for each extension of each type.
template <class Visit>
constexpr void ForEachExtension(Visit visit) {
    for (const DataTypeInfo& each : types) {
        for (std::string_view rest = each.extensions; !rest.empty();) {
            const std::string_view extension = rest.substr(0, rest.find(' '));
            visit(Extension{extension, each.type});
            // Skips the blank too; the last extension has none behind it, so the step is capped at
            // what is left.
            rest.remove_prefix(std::min(extension.size() + 1, rest.size()));
        }
    }
}
constexpr size_t ExtensionCount = [] {
    size_t count = 0;
    ForEachExtension([&count](Extension) { count++; });
    return count;
}();
constexpr auto extensionsInOrder = [] {
    std::array<Extension, ExtensionCount> extensions{};
    size_t count = 0;
    ForEachExtension([&](Extension each) { extensions[count++] = each; });
    std::ranges::sort(extensions, {}, &Extension::text);
    return extensions;
}();
static_assert(std::ranges::adjacent_find(extensionsInOrder, {}, &Extension::text) == extensionsInOrder.end(),
              "two types have the same extension");

PString gameRoot, engineRoot;

PString FolderBelow(const PString& root, uint32_t type) {
    const char* folder = GetDataTypeInfo(type).folder;
    return *folder ? PString::Concat(root, folder) : PString();
}

// With a separator behind both, a folder "scn" does not match a path into "scnold".
bool LiesIn(PString path, PString folder) {
    PathAddTrailingSeparator(path);
    PathAddTrailingSeparator(folder);
    return StartsWithNoCase(path.Text(), folder.Text());
}

}  // namespace

std::span<const DataTypeInfo> AllDataTypes() {
    return types;
}

const DataTypeInfo& GetDataTypeInfo(uint32_t type) {
    static constexpr DataTypeInfo unknown{"", 0, 0, 0, DataFileKind::None, 16, 16, "", ""};
    // A type below First wraps round to a huge unsigned number and fails the size check as well.
    const uint32_t number = type - data_type::First;
    const uint32_t place = number < placeOfType.size() ? placeOfType[number] : 0;
    return place ? types[place - 1] : unknown;
}

uint32_t TypeOfDataID(DataID id) {
    // Finds the first range that starts behind the id, so only the one before it can hold the id.
    // For 0x0E000005 that is PlacesTable, whose end is 0x0E000005, and the answer is 0.
    const auto* after = std::upper_bound(rangesInOrder.begin(), rangesInOrder.end(), id,
                                         [](DataID wanted, const IdRange& range) { return wanted < range.first; });
    return after != rangesInOrder.begin() && id < after[-1].end ? after[-1].type : 0;
}

uint32_t TypeOfCellDataID(DataID id) {
    const uint32_t inBlock = id & 0xFFFF;
    switch (inBlock) {
        case 0xFFFC: return data_type::LightInfo;
        case 0xFFFD: return data_type::PathMap;
        case 0xFFFE: return data_type::LandBlockInfo;
        case 0xFFFF: return data_type::LandBlock;
        // 0x12340105 ends in 0x0105 and is a WorldCell; endings 0x00FF and 0xF000 have no type.
        default: return inBlock >= 0x100 && inBlock < 0xF000 ? data_type::WorldCell : 0;
    }
}

uint32_t TypeOfExtension(const PString& fileName) {
    constexpr size_t LongestExtension = 32;
    const std::string_view name = fileName.AsView();
    // Without a dot this is empty and matches nothing, as ForEachExtension yields no empty text.
    const std::string_view written = name.substr(std::min(name.find('.'), name.size()));
    char lower[LongestExtension];
    // Must come before the copy, which would otherwise run past the end of the buffer.
    if (written.size() > LongestExtension) return 0;
    // Only the name is lowered, so extensions in DATA_TYPES have to be written in lower case.
    std::ranges::transform(written, lower, [](char c) { return platform::ToLower(c); });
    const std::string_view wanted(lower, written.size());
    const auto* const found = std::ranges::lower_bound(extensionsInOrder, wanted, {}, &Extension::text);
    return found != extensionsInOrder.end() && found->text == wanted ? found->type : 0;
}

void SetDataRootFolders(const PString& game, const PString& engine) {
    gameRoot = game;
    engineRoot = engine;
}

PString DataTypeFolderPath(uint32_t type) {
    return FolderBelow(gameRoot, type);
}

PString DataTypeSecondFolderPath(uint32_t type) {
    return FolderBelow(engineRoot, type);
}

bool IsPathInTypeFolder(const PString& path, uint32_t type) {
    return LiesIn(path, DataTypeFolderPath(type)) || LiesIn(path, DataTypeSecondFolderPath(type));
}
