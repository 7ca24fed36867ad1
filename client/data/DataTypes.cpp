#include "client/data/DataTypes.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "core/Paths.h"
#include "core/TextHelpers.h"

namespace {

constexpr DataTypeInfo types[] = {
    {0x40000050, "", "", 0, 0, DataFileKind::Cell, 128, 128},
    {0x40000051, ".lbi", "lbi", 0, 0, DataFileKind::Cell, 32, 64},
    {0x40000059, ".lightinfo", "lbi", 0, 0, DataFileKind::Cell, 8, 16},
    {0x40000037, ".lbo", "lbo", 0, 0, DataFileKind::None, 32, 64},
    {0x40000038, ".shell", "shell", 0, 0, DataFileKind::None, 32, 64},
    {0x40000058, ".lightcache", "shell", 0, 0, DataFileKind::None, 32, 64},
    {0x40000048, ".entitygroup", "entitygroup", 0x46000000, 0x46FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000049, ".entity", "entity", 0x47000000, 0x47FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000052, "", "", 0, 0, DataFileKind::Cell, 32, 128},
    {0x40000035, ".pathmap", "pathmap", 0, 0, DataFileKind::Cell, 32, 64},
    {0x40000004, ".cellmesh .cellmeshinfo", "cellmesh", 0x01000000, 0x01FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000005, ".scn", "scn", 0x02000000, 0x02FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000006, ".animmap", "animmap", 0x03000000, 0x03FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000008, ".set .setinfo", "setup", 0x04000000, 0x04FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000009, ".anm .cube .amod .acube .anminfo", "anim", 0x05000000, 0x05FFFFFF, DataFileKind::Main, 128, 256},
    {0x4000000a, ".mesh .obj .meshinfo", "mesh", 0x06000000, 0x06FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000018, ".wav", "sound", 0x0C000000, 0x0CFFFFFF, DataFileKind::Main, 128, 256},
    {0x40000046, "", "", 0x0E000003, 0x0E000003, DataFileKind::Main, 32, 64},
    {0x4000004d, ".taboo", "weenie", 0x0EBADA55, 0x0EBADA55, DataFileKind::Main, 32, 64},
    {0x40000054, ".places", "weenie", 0x0E000004, 0x0E000004, DataFileKind::Main, 32, 64},
    {0x4000000b, ".rgn", "landscape", 0x0F000000, 0x0FFFFFFF, DataFileKind::Main, 32, 64},
    {0x4000000c, ".sod", "landscape", 0x10000000, 0x10FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000000d, ".scd", "landscape", 0x11000000, 0x11FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000000e, ".trd", "landscape", 0x12000000, 0x12FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000000f, ".sfd", "landscape", 0x13000000, 0x13FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000010, ".end", "landscape", 0x14000000, 0x14FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000011, ".skd", "landscape", 0x15000000, 0x15FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000013, ".wtd", "landscape", 0x16000000, 0x16FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000014, ".fgd", "landscape", 0x17000000, 0x17FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000012, ".prd", "landscape", 0x18000000, 0x18FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000015, ".bmd", "landscape", 0x19000000, 0x19FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000016, ".dyd", "landscape", 0x1A000000, 0x1AFFFFFF, DataFileKind::Main, 32, 64},
    {0x4000004a, ".keymap", "keymap", 0x1D000000, 0x1DFFFFFF, DataFileKind::Main, 32, 64},
    {0x4000004c, ".fxtable", "fxtable", 0x1E000000, 0x1EFFFFFF, DataFileKind::Main, 32, 64},
    {0x40000021, ".vd", "vdesc", 0x1F000000, 0x1FFFFFFF, DataFileKind::Main, 64, 128},
    {0x40000022, ".apr", "appearance", 0x20000000, 0x20FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000025, ".uil", "ui/layout", 0x22000000, 0x22FFFFFF, DataFileKind::Local, 32, 64},
    {0x4000003f, ".uiscene", "ui/uiscene", 0x21000000, 0x21FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000028, ".emp", "emp", 0x23000000, 0x23FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000029, ".mid .mus .sgt .dls .tpl .cdm .bnd .sty .aud .spt", "sound", 0x24000000, 0x24FFFFFF,
     DataFileKind::Main, 32, 64},
    {0x40000026, ".stt .stt_ansi .stt_bin", "stringtable", 0x25000000, 0x26FFFFFF, DataFileKind::Local, 32, 64},
    {0x40000036, ".fmt", "fmt", 0x27000000, 0x27FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000002a, ".imp", "emp/idmap", 0x28000000, 0x28FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000002b, ".snv", "sound/envinfo", 0x29000000, 0x29FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000002c, ".sif", "sound", 0x2A000000, 0x2AFFFFFF, DataFileKind::Main, 128, 256},
    {0x4000002e, ".mat", "materials", 0x2B000000, 0x2BFFFFFF, DataFileKind::Main, 64, 128},
    {0x4000002d, ".mif", "sound", 0x2C000000, 0x2CFFFFFF, DataFileKind::Main, 128, 256},
    {0x40000030, ".ctp", "animsys", 0x2F000000, 0x2FFFFFFF, DataFileKind::Main, 32, 64},
    {0x40000031, ".mm", "materials", 0x30000000, 0x30FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000032, ".mi", "materials", 0x31000000, 0x31FFFFFF, DataFileKind::Main, 64, 128},
    {0x40000034, ".midesc", "animsys", 0x32000000, 0x32FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000042, ".mpr", "emp/property", 0x34000000, 0x34FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000043, ".gmt", "landscape", 0x35000000, 0x35FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000044, ".lnd", "landscape", 0x36000000, 0x36FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000033, ".pmat", "pmat", 0x37000000, 0x37FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000005b, ".obstacledesc", "obsdesc", 0x38000000, 0x38FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000047, ".psdesc", "particles", 0x39000000, 0x39FFFFFF, DataFileKind::Main, 64, 128},
    {0x4000003d, ".texture", "textures", 0x40000000, 0x400FFFFF, DataFileKind::Main, 128, 256},
    {0x40000062, ".texture_local", "textures", 0x40100000, 0x40FFFFFF, DataFileKind::Local, 128, 256},
    {0x4000003c, ".dds .tga .iff .jpg", "surfaces", 0x41000000, 0x410FFFFF, DataFileKind::Main, 256, 512},
    {0x40000061, ".dds_local .tga_local .iff_local .jpg_local", "surfaces", 0x41100000, 0x41FFFFFF, DataFileKind::Local,
     256, 512},
    {0x4000003e, ".font", "fonts", 0x42000000, 0x42000FFF, DataFileKind::Main, 32, 64},
    {0x40000060, ".font_local", "fonts", 0x42001000, 0x42FFFFFF, DataFileKind::Local, 32, 64},
    {0x4000001d, ".wqf", "weenie/filters", 0x0A000000, 0x0AFFFFFF, DataFileKind::Main, 32, 64},
    {0x40000040, ".behaviortable", "behaviortable", 0x44000000, 0x44FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000004b, ".actionmap", "actionmap", 0x51000000, 0x51FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000001f, ".cdb", "emp/contentor", 0x52000000, 0x527FFFFF, DataFileKind::Main, 32, 64},
    {0x4000005f, ".prf", "emp/perfmon", 0x52800000, 0x52FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000039, ".validmodes", "animsys", 0x54000000, 0x54FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000004e, ".cfx", "anim", 0x55000000, 0x55FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000004f, ".wlib", "weenie/orn", 0x56000000, 0x56FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000055, ".sti", "stringtable", 0x58000000, 0x58FFFFFF, DataFileKind::Local, 32, 64},
    {0x40000056, ".fxscript", "fxscript", 0x57000000, 0x57FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000005a, ".detailmap", "landscape", 0x59000000, 0x59000FFF, DataFileKind::Main, 32, 64},
    {0x4000005e, ".mapnotes", "landscape", 0x5900F000, 0x59FFFFFF, DataFileKind::Main, 32, 64},
    {0x40000057, ".conversation", "conversation", 0x60000000, 0x60FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000005c, ".wv3", "sound", 0x61000000, 0x61FFFFFF, DataFileKind::Local, 1, 32},
    {0x4000005d, ".dbcategories", "emp", 0x62000000, 0x62FFFFFF, DataFileKind::Main, 32, 64},
    {0x4000002f, ".wc", "weenie", 0x6F000000, 0x7FFFFFFF, DataFileKind::Main, 128, 256},
    {0x40000019, "", "", 0x80000000, 0x81FFFFFF, DataFileKind::Main, 128, 256},
    {0x40000053, "", "", 0xFFFF0000, 0xFFFFFFFF, DataFileKind::Main, 32, 64},
};

constexpr uint32_t FirstType = 0x40000000;
constexpr uint32_t TypeSpace = 0x63;

// The places of the types in the table, by their numbers.
constexpr auto placeOfType = [] {
    std::array<uint8_t, TypeSpace> places{};
    for (size_t i = 0; i < std::size(types); i++)
        places[types[i].type - FirstType] = static_cast<uint8_t>(i + 1);
    return places;
}();

struct IdRange {
    DataID first, end;
    uint32_t type;
};
constexpr size_t RangeCount = static_cast<size_t>(
    std::count_if(std::begin(types), std::end(types), [](const auto& each) { return each.first != 0; }));
constexpr auto rangesInOrder = [] {
    std::array<IdRange, RangeCount> ranges{};
    size_t count = 0;
    for (const DataTypeInfo& each : types) {
        if (each.first) ranges[count++] = {each.first, each.last + (each.first == each.last), each.type};
    }
    std::sort(ranges.begin(), ranges.end(), [](const IdRange& a, const IdRange& b) { return a.first < b.first; });
    return ranges;
}();

PString gameRoot, engineRoot;

PString FolderBelow(const PString& root, uint32_t type) {
    const char* folder = GetDataTypeInfo(type).folder;
    return *folder ? PString::Concat(root, folder) : PString();
}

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
    static constexpr DataTypeInfo unknown{0, "", "", 0, 0, DataFileKind::None, 16, 16};
    const uint32_t number = type - FirstType;
    const uint32_t place = number < TypeSpace ? placeOfType[number] : 0;
    return place ? types[place - 1] : unknown;
}

uint32_t TypeOfDataID(DataID id) {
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
        default: return inBlock >= 0x100 && inBlock < 0xF000 ? data_type::Cell : 0;
    }
}

uint32_t TypeOfExtension(const PString& fileName) {
    const size_t dot = fileName.AsView().find('.');
    if (dot == std::string_view::npos) return 0;
    PString wanted(fileName.AsView().substr(dot));
    wanted.ToLower();
    if (wanted.AsView().find(' ') != std::string_view::npos) return 0;
    for (const DataTypeInfo& each : types) {
        for (std::string_view rest = each.extensions; !rest.empty();) {
            const std::string_view extension = rest.substr(0, rest.find(' '));
            if (extension == wanted.AsView()) return each.type;
            rest.remove_prefix(std::min(extension.size() + 1, rest.size()));
        }
    }
    return 0;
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
