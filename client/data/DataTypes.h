#pragma once

// All types of data objects. The one list below tells their names and numbers, which ids are theirs, which data file
// holds them, how many unused objects are worth keeping, and in which folder and by which endings their sources are
// known. Everything else about types follows from it. A type told twice or ids of two types do not compile.
//
// A type is named after its class, which takes its number from here:
//
//     class EnumMapper : public DataObject {
//     public:
//         static constexpr uint32_t Type = data_type::EnumMapper;

#include <cstdint>
#include <span>

#include "client/data/DataID.h"
#include "core/PString.h"

// name, number; first and last id (none: 0); data file; soft and hard limit; folder, endings.
//
// The last id is no id itself, unless it is the only one. More unused objects than the soft limit are let go one by
// one, more than the hard limit are never kept. Endings are parted by blanks; the first is the type's own. No class
// stands for Lbo, Shell, LightCache, ObstacleDesc, FmtDataType and Cdb.
// clang-format off
#define DATA_TYPES(TYPE)                                                                                              \
    TYPE(LandBlock,               0x40000050, 0,          0,          Cell,  128, 128, "", "")                        \
    TYPE(LandBlockInfo,           0x40000051, 0,          0,          Cell,  32,  64,  "lbi", ".lbi")                 \
    TYPE(LightInfo,               0x40000059, 0,          0,          Cell,  8,   16,  "lbi", ".lightinfo")           \
    TYPE(Lbo,                     0x40000037, 0,          0,          None,  32,  64,  "lbo", ".lbo")                 \
    TYPE(Shell,                   0x40000038, 0,          0,          None,  32,  64,  "shell", ".shell")             \
    TYPE(LightCache,              0x40000058, 0,          0,          None,  32,  64,  "shell", ".lightcache")        \
    TYPE(EntityGroupDesc,         0x40000048, 0x46000000, 0x46FFFFFF, Main,  32,  64,  "entitygroup", ".entitygroup") \
    TYPE(EntityDesc,              0x40000049, 0x47000000, 0x47FFFFFF, Main,  64,  128, "entity", ".entity")           \
    TYPE(WorldCell,               0x40000052, 0,          0,          Cell,  32,  128, "", "")                        \
    TYPE(PathMap,                 0x40000035, 0,          0,          Cell,  32,  64,  "pathmap", ".pathmap")         \
    TYPE(CellMesh,                0x40000004, 0x01000000, 0x01FFFFFF, Main,  32,  64,  "cellmesh",                    \
         ".cellmesh .cellmeshinfo")                                                                                   \
    TYPE(ScnData,                 0x40000005, 0x02000000, 0x02FFFFFF, Main,  64,  128, "scn", ".scn")                 \
    TYPE(AnimMap,                 0x40000006, 0x03000000, 0x03FFFFFF, Main,  32,  64,  "animmap", ".animmap")         \
    TYPE(SetupData,               0x40000008, 0x04000000, 0x04FFFFFF, Main,  64,  128, "setup", ".set .setinfo")      \
    TYPE(AnimData,                0x40000009, 0x05000000, 0x05FFFFFF, Main,  128, 256, "anim",                        \
         ".anm .cube .amod .acube .anminfo")                                                                          \
    TYPE(Mesh,                    0x4000000A, 0x06000000, 0x06FFFFFF, Main,  64,  128, "mesh",                        \
         ".mesh .obj .meshinfo")                                                                                      \
    TYPE(WaveDataObject,          0x40000018, 0x0C000000, 0x0CFFFFFF, Main,  128, 256, "sound", ".wav")               \
    TYPE(DataIDNameDirectory,     0x40000046, 0x0E000003, 0x0E000003, Main,  32,  64,  "", "")                        \
    TYPE(TabooTable,              0x4000004D, 0x0EBADA55, 0x0EBADA55, Main,  32,  64,  "weenie", ".taboo")            \
    TYPE(PlacesTable,             0x40000054, 0x0E000004, 0x0E000004, Main,  32,  64,  "weenie", ".places")           \
    TYPE(RgnData,                 0x4000000B, 0x0F000000, 0x0FFFFFFF, Main,  32,  64,  "landscape", ".rgn")           \
    TYPE(SodData,                 0x4000000C, 0x10000000, 0x10FFFFFF, Main,  32,  64,  "landscape", ".sod")           \
    TYPE(ScdData,                 0x4000000D, 0x11000000, 0x11FFFFFF, Main,  32,  64,  "landscape", ".scd")           \
    TYPE(TrdData,                 0x4000000E, 0x12000000, 0x12FFFFFF, Main,  32,  64,  "landscape", ".trd")           \
    TYPE(SfdData,                 0x4000000F, 0x13000000, 0x13FFFFFF, Main,  32,  64,  "landscape", ".sfd")           \
    TYPE(EndData,                 0x40000010, 0x14000000, 0x14FFFFFF, Main,  32,  64,  "landscape", ".end")           \
    TYPE(SkdData,                 0x40000011, 0x15000000, 0x15FFFFFF, Main,  32,  64,  "landscape", ".skd")           \
    TYPE(WtdData,                 0x40000013, 0x16000000, 0x16FFFFFF, Main,  32,  64,  "landscape", ".wtd")           \
    TYPE(FgdData,                 0x40000014, 0x17000000, 0x17FFFFFF, Main,  32,  64,  "landscape", ".fgd")           \
    TYPE(PrdData,                 0x40000012, 0x18000000, 0x18FFFFFF, Main,  32,  64,  "landscape", ".prd")           \
    TYPE(BmdData,                 0x40000015, 0x19000000, 0x19FFFFFF, Main,  32,  64,  "landscape", ".bmd")           \
    TYPE(DydData,                 0x40000016, 0x1A000000, 0x1AFFFFFF, Main,  32,  64,  "landscape", ".dyd")           \
    TYPE(KeyMap,                  0x4000004A, 0x1D000000, 0x1DFFFFFF, Main,  32,  64,  "keymap", ".keymap")           \
    TYPE(FxTable,                 0x4000004C, 0x1E000000, 0x1EFFFFFF, Main,  32,  64,  "fxtable", ".fxtable")         \
    TYPE(VisualDesc,              0x40000021, 0x1F000000, 0x1FFFFFFF, Main,  64,  128, "vdesc", ".vd")                \
    TYPE(AppearanceTable,         0x40000022, 0x20000000, 0x20FFFFFF, Main,  64,  128, "appearance", ".apr")          \
    TYPE(UILayout,                0x40000025, 0x22000000, 0x22FFFFFF, Local, 32,  64,  "ui/layout", ".uil")           \
    TYPE(UIScene,                 0x4000003F, 0x21000000, 0x21FFFFFF, Main,  32,  64,  "ui/uiscene", ".uiscene")      \
    TYPE(EnumMapper,              0x40000028, 0x23000000, 0x23FFFFFF, Main,  64,  128, "emp", ".emp")                 \
    TYPE(MusicDataObject,         0x40000029, 0x24000000, 0x24FFFFFF, Main,  32,  64,  "sound",                       \
         ".mid .mus .sgt .dls .tpl .cdm .bnd .sty .aud .spt")                                                         \
    TYPE(StringTable,             0x40000026, 0x25000000, 0x26FFFFFF, Local, 32,  64,  "stringtable",                 \
         ".stt .stt_ansi .stt_bin")                                                                                   \
    TYPE(FmtDataType,             0x40000036, 0x27000000, 0x27FFFFFF, Main,  32,  64,  "fmt", ".fmt")                 \
    TYPE(DIDMapper,               0x4000002A, 0x28000000, 0x28FFFFFF, Main,  32,  64,  "emp/idmap", ".imp")           \
    TYPE(SoundEnvironment,        0x4000002B, 0x29000000, 0x29FFFFFF, Main,  32,  64,  "sound/envinfo", ".snv")       \
    TYPE(SifData,                 0x4000002C, 0x2A000000, 0x2AFFFFFF, Main,  128, 256, "sound", ".sif")               \
    TYPE(Material,                0x4000002E, 0x2B000000, 0x2BFFFFFF, Main,  64,  128, "materials", ".mat")           \
    TYPE(MifData,                 0x4000002D, 0x2C000000, 0x2CFFFFFF, Main,  128, 256, "sound", ".mif")               \
    TYPE(AnimSystemTable,         0x40000030, 0x2F000000, 0x2FFFFFFF, Main,  32,  64,  "animsys", ".ctp")             \
    TYPE(MaterialModifier,        0x40000031, 0x30000000, 0x30FFFFFF, Main,  64,  128, "materials", ".mm")            \
    TYPE(MaterialInstance,        0x40000032, 0x31000000, 0x31FFFFFF, Main,  64,  128, "materials", ".mi")            \
    TYPE(MIDesc,                  0x40000034, 0x32000000, 0x32FFFFFF, Main,  32,  64,  "animsys", ".midesc")          \
    TYPE(PropertyDescriptorTable, 0x40000042, 0x34000000, 0x34FFFFFF, Main,  32,  64,  "emp/property", ".mpr")        \
    TYPE(GameTime,                0x40000043, 0x35000000, 0x35FFFFFF, Main,  32,  64,  "landscape", ".gmt")           \
    TYPE(LndData,                 0x40000044, 0x36000000, 0x36FFFFFF, Main,  32,  64,  "landscape", ".lnd")           \
    TYPE(PMatDesc,                0x40000033, 0x37000000, 0x37FFFFFF, Main,  32,  64,  "pmat", ".pmat")               \
    TYPE(ObstacleDesc,            0x4000005B, 0x38000000, 0x38FFFFFF, Main,  32,  64,  "obsdesc", ".obstacledesc")    \
    TYPE(ParticleEmitterDesc,     0x40000047, 0x39000000, 0x39FFFFFF, Main,  64,  128, "particles", ".psdesc")        \
    TYPE(Texture,                 0x4000003D, 0x40000000, 0x400FFFFF, Main,  128, 256, "textures", ".texture")        \
    TYPE(LocalTexture,            0x40000062, 0x40100000, 0x40FFFFFF, Local, 128, 256, "textures", ".texture_local")  \
    TYPE(Surface,                 0x4000003C, 0x41000000, 0x410FFFFF, Main,  256, 512, "surfaces",                    \
         ".dds .tga .iff .jpg")                                                                                       \
    TYPE(LocalSurface,            0x40000061, 0x41100000, 0x41FFFFFF, Local, 256, 512, "surfaces",                    \
         ".dds_local .tga_local .iff_local .jpg_local")                                                               \
    TYPE(Font,                    0x4000003E, 0x42000000, 0x42000FFF, Main,  32,  64,  "fonts", ".font")              \
    TYPE(LocalFont,               0x40000060, 0x42001000, 0x42FFFFFF, Local, 32,  64,  "fonts", ".font_local")        \
    TYPE(WeenieFilterTable,       0x4000001D, 0x0A000000, 0x0AFFFFFF, Main,  32,  64,  "weenie/filters", ".wqf")      \
    TYPE(BehaviorTable,           0x40000040, 0x44000000, 0x44FFFFFF, Main,  32,  64,  "behaviortable",               \
         ".behaviortable")                                                                                            \
    TYPE(ActionMap,               0x4000004B, 0x51000000, 0x51FFFFFF, Main,  32,  64,  "actionmap", ".actionmap")     \
    TYPE(Cdb,                     0x4000001F, 0x52000000, 0x527FFFFF, Main,  32,  64,  "emp/contentor", ".cdb")       \
    TYPE(PerfMonitorTable,        0x4000005F, 0x52800000, 0x52FFFFFF, Main,  32,  64,  "emp/perfmon", ".prf")         \
    TYPE(ValidModes,              0x40000039, 0x54000000, 0x54FFFFFF, Main,  32,  64,  "animsys", ".validmodes")      \
    TYPE(CameraSettings,          0x4000004E, 0x55000000, 0x55FFFFFF, Main,  32,  64,  "anim", ".cfx")                \
    TYPE(ScriptLibraryData,       0x4000004F, 0x56000000, 0x56FFFFFF, Main,  32,  64,  "weenie/orn", ".wlib")         \
    TYPE(StringTableInfo,         0x40000055, 0x58000000, 0x58FFFFFF, Local, 32,  64,  "stringtable", ".sti")         \
    TYPE(EffectScript,            0x40000056, 0x57000000, 0x57FFFFFF, Main,  32,  64,  "fxscript", ".fxscript")       \
    TYPE(DetailMapData,           0x4000005A, 0x59000000, 0x59000FFF, Main,  32,  64,  "landscape", ".detailmap")     \
    TYPE(MapNotesData,            0x4000005E, 0x5900F000, 0x59FFFFFF, Main,  32,  64,  "landscape", ".mapnotes")      \
    TYPE(ConversationData,        0x40000057, 0x60000000, 0x60FFFFFF, Main,  32,  64,  "conversation",                \
         ".conversation")                                                                                             \
    TYPE(Wave3DataObject,         0x4000005C, 0x61000000, 0x61FFFFFF, Local, 1,   32,  "sound", ".wv3")               \
    TYPE(DBCategories,            0x4000005D, 0x62000000, 0x62FFFFFF, Main,  32,  64,  "emp", ".dbcategories")        \
    TYPE(ScriptClassData,         0x4000002F, 0x6F000000, 0x7FFFFFFF, Main,  128, 256, "weenie", ".wc")               \
    TYPE(Qualities,               0x40000019, 0x80000000, 0x81FFFFFF, Main,  128, 256, "", "")                        \
    TYPE(ReservedIdData,          0x40000053, 0xFFFF0000, 0xFFFFFFFF, Main,  32,  64,  "", "")
// clang-format on

namespace data_type {

#define TYPE(name, number, ...) constexpr uint32_t name = number;
DATA_TYPES(TYPE)
#undef TYPE

constexpr uint32_t First = 0x40000000;
constexpr uint32_t End = [] {  // behind the greatest number
    uint32_t end = First;
#define TYPE(name, ...) end = end > name ? end : name + 1;
    DATA_TYPES(TYPE)
#undef TYPE
    return end;
}();

}  // namespace data_type

enum class DataFileKind : uint8_t { None, Main, Cell, Local };

struct DataTypeInfo {
    const char* name;
    uint32_t type;
    DataID first;
    DataID last;
    DataFileKind file;
    uint16_t softLimit;
    uint16_t hardLimit;
    const char* folder;
    const char* extensions;

    std::string_view OwnExtension() const {
        return std::string_view(extensions).substr(0, std::string_view(extensions).find(' '));
    }
    // A second word stands in the header of their records.
    bool HasExtraPackWord() const { return type == data_type::Surface || type == data_type::LocalSurface; }
    // Loading reuses the oldest unused object.
    bool RecyclesObjects() const { return type == data_type::LandBlock; }
};

std::span<const DataTypeInfo> AllDataTypes();
// A type that nobody knows lies in no file and may keep 16 unused objects.
const DataTypeInfo& GetDataTypeInfo(uint32_t type);

// By the last 16 bits of an id inside a landblock; 0 when there is none.
uint32_t TypeOfCellDataID(DataID id);
// By everything from the first dot on, without regard to case; 0 when there is none.
uint32_t TypeOfExtension(const PString& fileName);

// Where developers keep the sources: folders of the game and of the engine, with a separator at the end.
void SetDataRootFolders(const PString& game, const PString& engine);
// The type's folders below them; empty for a type without sources.
PString DataTypeFolderPath(uint32_t type);
PString DataTypeSecondFolderPath(uint32_t type);
// Without regard to case. A type without a folder has its sources anywhere.
bool IsPathInTypeFolder(const PString& path, uint32_t type);
