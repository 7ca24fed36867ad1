// What a region has by blocks and by keys. Maps are those of its land.
//
// lanthorp.wtd: kinds of water.
//
//     levels [ lanthorp.land/water_level ]  types [ lanthorp.land/water_type ]
//     waters [ 1 [ surface [ sea.mi ] repeat [ 24 ] colour [ 4F8089 ] layers [ 0 [ PROFILE ] 8 [ PROFILE ] ] ]
//              other [ dry ] ]                           # for all keys that have none
//
// lanthorp.fgd: light and fog of places.
//
//     map [ lanthorp.land/fog ]  fogs [ 1 [ PROFILE ] ]  references [ a.bmd b.bmd c.bmd ]
//
// A PROFILE says what a place makes of the sky's light. Its fog is there in every weather; without one, all is the
// sky's:
//
//     fog [ 2 40 27505F 0.3 ]  sun [ 0.5 4F8089 ]  shade [ 0.7 4F8089 ]
//     takes [ 0 0 0 0 2 2 3 ]    # the strength of the shade, its colour, strength and colour of the sun, -, the fog's
//                                # colour from the light, and the last: 0 times, 2 the sky's, 3 the place's, 4 the larger
//
// lanthorp.prd: properties of places.
//
//     regions [ BlockEntry [ map [ lanthorp.land/entry ] by_block [ 1 ] values [ 0x80000002 0x80000001 ] ] ]
//
// lanthorp.sod: what is heard, by the sounds that the ground names.
//
//     sounds [ 1 [ set [ wind.sif [ 5 0.5 0.9 1.1 ] ] point [ lark.sif [ 1 0.6 0.4 0.9 1.1 8 30 5 20 ] ] ] ]
//
// lanthorp.detailmap and coast.mapnotes: the player's map.
//
//     map [ lanthorp.land/areas ]  areas [ 1 [ picture [ south.texture ] blocks [ 9 9 16 8 ] notes [ coast.mapnotes ] ] ]
//     region [ lanthorp.rgn ]  origin [ 9 9 ]  table [ 0x40000007 ]      # the texts of the notes are tokens there
//     notes [ Lanthorp [ icon [ village.texture ] at [ 1655 1300 ] ] ]

#include "client/data/properties/ColorValue.h"
#include "client/scene/land/DetailMapData.h"
#include "client/scene/land/EndData.h"
#include "client/scene/land/FgdData.h"
#include "client/scene/land/PrdData.h"
#include "client/scene/land/SodData.h"
#include "client/scene/land/WtdData.h"
#include "core/math/LandDefs.h"
#include "tools/datamaker/kinds/land/LandPlan.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

// Each behind its key, or behind "other".
template <class Record, class Read>
bool ReadRecords(PFileNode& node, KeyedRecords<Record>& records, Read read) {
    return std::ranges::all_of(node.Children(), [&](const auto& each) {
        // This one has no key, so the word is looked for before a number is asked of the node.
        if (each->ValueIs("other")) return read(*each, records.other.emplace());
        Record& record = records.records.emplace_back();
        // The node's own value is the key and its children are the record: 1 [ ... ] is stored
        // under key 1.
        return each->GetUInt(record.key) && read(*each, record);
    });
}

// --- profiles ---

bool ReadProfile(DataMaker& maker, PFileNode& node, LightingProfile& profile) {
    Fields<LightingProfile> fields(maker);
    // Off until the keyword is met, whatever the profile held before. The handler of "fog" turns
    // it on, so a profile without that keyword leaves the fog off.
    profile.fog.isOn = 0;
    fields
        .AddWith("fog",
                 [](LightingProfile& made, PFileNode& each) {
                     made.fog.isOn = 1;
                     return ReadValues(each, made.fog.start, made.fog.end, made.fog.color, made.fog.tint);
                 })
        .AddWith("sun", [](LightingProfile& made,
                           PFileNode& each) { return ReadValues(each, made.light.sunIntensity, made.light.sunColor); })
        .AddWith("shade",
                 [](LightingProfile& made, PFileNode& each) {
                     return ReadValues(each, made.light.ambientIntensity, made.light.ambientColor);
                 })
        .AddWith("takes", [](LightingProfile& made, PFileNode& each) {
            // ReadField fills every place or fails, so no unset number is used below. The text
            // must give exactly SlotCount of them.
            std::array<uint32_t, LightingProfile::SlotCount> modes;
            if (!ReadField(each, modes)) return false;
            for (size_t i = 0; i < modes.size(); i++)
                made.slots[i].mode = static_cast<BlendMode>(modes[i]);
            // Tested after the modes are stored, but a number above 4 still makes the keyword
            // fail: 0 0 0 0 2 2 3 has 3 as its largest and passes, a 5 in any place does not.
            return std::ranges::max(modes) <= 4;
        });
    return fields.Read(node, profile);
}

// --- water ---

bool ReadWater(DataMaker& maker, PFileNode& node, WaterTypeEntry& water) {
    Fields<WaterTypeEntry> fields(maker);
    // These three may be left out, but a name that is given must lead to an id other than 0.
    fields.AddId("surface", &WaterTypeEntry::material)
        .AddId("shore", &WaterTypeEntry::shoreMaterial)
        .AddId("splash", &WaterTypeEntry::physicsMaterial)
        .Add("repeat", &WaterTypeEntry::textureLength)
        .Add("colour", &WaterTypeEntry::color)
        .AddWith("dry", [](WaterTypeEntry& made, PFileNode&) { return made.isDisabled = 1; })
        .AddList("layers", &WaterTypeEntry::layers, [&maker](PFileNode& each, WaterLayer& layer) {
            // The node of a layer is both: its own value is the depth, its children are the
            // keywords of the profile. So 8 [ fog [ ... ] ] is a layer at depth 8.
            return each.GetFloat(layer.depth) && ReadProfile(maker, each, layer.profile);
        });
    // Water needs at least one layer unless it is dry. No single keyword can tell that, so it is
    // tested once the whole block is read.
    return fields.Read(node, water) && (water.isDisabled || !water.layers.empty());
}

const RecordKind<WtdData> waterKind([](DataMaker& maker, PFileNode& document, WtdData& made) {
    Fields<WtdData> fields(maker);
    fields.AddId("levels", &WtdData::levelMap, Needed)
        .AddId("types", &WtdData::typeMap, Needed)
        .AddWith(
            "waters",
            [&maker](WtdData& target, PFileNode& node) {
                return ReadRecords(node, target.entries, [&maker](PFileNode& each, WaterTypeEntry& water) {
                    return ReadWater(maker, each, water);
                });
            },
            Needed);
    return fields.Read(document, made);
});

// --- fog ---

const RecordKind<FgdData> fogKind([](DataMaker& maker, PFileNode& document, FgdData& made) {
    Fields<FgdData> fields(maker);
    fields.AddId("map", &FgdData::profileMap, Needed)
        .AddWith(
            "fogs",
            [&maker](FgdData& target, PFileNode& node) {
                return ReadRecords(node, target.entries, [&maker](PFileNode& each, FogProfileEntry& entry) {
                    return ReadProfile(maker, each, entry.profile);
                });
            },
            Needed);
    return fields.Read(document, made);
});

// --- properties ---

// As the property's type asks for it.
bool ReadProperty(PFileNode& node, BasePropertyValue& value) {
    // The argument only picks the type: int32_t() selects the ReadValue for whole numbers, and its
    // zero is overwritten before Set sees it.
    const auto set = [&](auto held) { return ReadValue(node, held) && value.Set(held); };
    // The value must already have its type here. ReadRegion sees to that by assigning the property
    // first.
    switch (value.GetType()) {
        case PropertyType::Int: return set(int32_t());
        case PropertyType::Float: return set(float());
        case PropertyType::Enum: {
            uint32_t number = 0;
            return ReadValue(node, number) && value.Set(EnumValue{number});
        }
        case PropertyType::Quaternion: {
            PackedColor color;
            return ReadValue(node, color) && SetColor(value, color);
        }
        default: return false;
    }
}

bool ReadRegion(DataMaker& maker, PFileNode& node, PropertyRegionEntry& entry) {
    // Declared before the fields, as the handler of "values" holds a reference to it until the
    // block is read.
    BaseProperty property;
    // The word before the bracket names the property, as BlockEntry does. It is looked up before
    // anything else because it decides how the values are read.
    if (!property.InitFromNameText(node.GetString())) return node.ReportError("there is no such property"), false;
    entry.property = property.GetName();
    Fields<PropertyRegionEntry> fields(maker);
    fields.AddId("map", &PropertyRegionEntry::valueMap, Needed)
        .Add("by_block", &PropertyRegionEntry::isByBlock)
        .AddList(
            "values", &PropertyRegionEntry::values,
            [&property](PFileNode& each, BaseProperty& value) {
                // Each value starts as the property itself, since ReadProperty then asks it for
                // its type. Without this line it would be a default BaseProperty that knows
                // nothing of the one named.
                value = property;
                return ReadProperty(each, value.Value());
            },
            Needed);
    return fields.Read(node, entry);
}

const RecordKind<PrdData> propertyKind([](DataMaker& maker, PFileNode& document, PrdData& made) {
    Fields<PrdData> fields(maker);
    fields.AddList(
        "regions", &PrdData::entries,
        [&maker](PFileNode& each, PropertyRegionEntry& entry) { return ReadRegion(maker, each, entry); }, Needed);
    return fields.Read(document, made);
});

// --- sounds ---

bool ReadSounds(DataMaker& maker, PFileNode& node, AmbientSoundEntry& entry) {
    using Point = AmbientSoundEntry::Point;
    using Set = AmbientSoundEntry::Set;
    Fields<AmbientSoundEntry> fields(maker);
    fields
        .AddList("set", &AmbientSoundEntry::sets,
                 [&maker](PFileNode& each, Set& set) {
                     set.sound = maker.PlannedIdOf(each.GetString().AsView());
                     return ReadValues(each, set.flags, set.volume, set.pitchMin, set.pitchMax);
                 })
        .AddList("point", &AmbientSoundEntry::points, [&maker](PFileNode& each, Point& point) {
            point.sound = maker.PlannedIdOf(each.GetString().AsView());
            // Nine values, none of which can be left out: lark.sif [ 1 0.6 0.4 0.9 1.1 8 30 5 20 ]
            // gives flags 1, volume 0.6, probability 0.4, pitch 0.9 to 1.1, delay 8 to 30 and
            // height 5 to 20.
            return ReadValues(each, point.flags, point.volume, point.probability, point.pitchMin, point.pitchMax,
                              point.delayMin, point.delayMax, point.heightMin, point.heightMax);
        });
    return node.GetUInt(entry.key) && fields.Read(node, entry);
}

const RecordKind<SodData> soundKind([](DataMaker& maker, PFileNode& document, SodData& made) {
    Fields<SodData> fields(maker);
    fields.AddList(
        "sounds", &SodData::entries,
        [&maker](PFileNode& each, AmbientSoundEntry& entry) { return ReadSounds(maker, each, entry); }, Needed);
    return fields.Read(document, made);
});

// --- the player's map ---

const RecordKind<DetailMapData> mapKind([](DataMaker& maker, PFileNode& document, DetailMapData& made) {
    // Built once and used for every area, since reading does not change it. The handler of "areas"
    // refers to it, so it has to live until the document is read.
    Fields<DetailMapEntry> area(maker);
    area.AddId("picture", &DetailMapEntry::picture, Needed)
        .AddWith(
            "blocks",
            [](DetailMapEntry& target, PFileNode& node) {
                // 9 9 16 8 is the block at 9, 9 with 16 columns and 8 rows.
                return ReadValues(node, target.blockX, target.blockY, target.columns, target.rows);
            },
            Needed)
        .AddList("notes", &DetailMapEntry::notes, [&maker](PFileNode& each, DataID& notes) {
            return (notes = maker.IdOf(each.GetString().AsView())) != 0;
        });
    Fields<DetailMapData> fields(maker);
    fields.AddId("map", &DetailMapData::areaMap, Needed)
        .AddList(
            "areas", &DetailMapData::entries,
            [&area](PFileNode& each, DetailMapEntry& entry) {
                return each.GetUInt(entry.key) && area.Read(each, entry);
            },
            Needed);
    return fields.Read(document, made);
});

// What the notes share while they are read. The table and the origin reach the record only through
// ReadNote, which works them into each note.
struct NotesText {
    MapNotesData& made;
    uint32_t table = 0;
    std::array<int32_t, 2> origin{};
};

// Needs text.table and text.origin to be filled already. The note is added before it is read, so a
// failed one stays in the list and the caller has to give up the whole record.
bool ReadNote(DataMaker& maker, const NotesText& text, PFileNode& node) {
    MapNote& note = text.made.notes.emplace_back();
    // Of the note's name only the hash is kept, which is the token to look up in textTable.
    note.text = StringHash(node.GetString().Text());
    note.textTable = text.table;
    Fields<MapNote> fields(maker);
    fields.AddId("icon", &MapNote::icon, Needed)
        .AddWith(
            "at",
            [&text](MapNote& target, PFileNode& each) {
                std::array<float, 2> place;
                if (!ReadField(each, place)) return false;
                // Metres count from the start of the origin block: with origin 9 and 1655 metres
                // it is 9 times the cells of a block side, plus the whole cells in 1655. floor
                // rounds down below zero too, so half a cell before the start is cell -1, where a
                // bare cast would give 0.
                const auto cell = [](int32_t block, float metres) {
                    return block * LandDefs::CellsPerBlockSide() +
                           static_cast<int32_t>(std::floor(metres / LandDefs::CellLength()));
                };
                target.cellId =
                    LandDefs::CellIdFromGlobalXY(cell(text.origin[0], place[0]), cell(text.origin[1], place[1]));
                // An id of 0 counts as no place, and the note fails.
                return target.cellId != 0;
            },
            Needed);
    return fields.Read(node, note);
}

const RecordKind<MapNotesData> notesKind([](DataMaker& maker, PFileNode& document, MapNotesData& made) {
    // ReadNote copies the table and reckons from the origin, so both have to be known before
    // "notes" is handled, wherever they stand in the text.
    constexpr KeywordRules first{.isRequired = true, .isFirstPass = true};
    Fields<NotesText> fields(maker);
    fields.Add("table", &NotesText::table, first)
        .Add("origin", &NotesText::origin, first)
        .AddWith(
            "region",
            [&maker](NotesText&, PFileNode& node) {
                // The region is brought into use here and not kept in the target. Only whether
                // that worked is passed on.
                return static_cast<bool>(UseRegion(maker.IdOf(node.GetChildString(0).AsView())));
            },
            first)
        .AddWith("notes", [&maker](NotesText& text, PFileNode& node) {
            return std::ranges::all_of(node.Children(), [&](const auto& each) { return ReadNote(maker, text, *each); });
        });
    NotesText text{made};
    return fields.Read(document, text);
});

// --- environments ---

// environments [ coast [ 1 ] moor [ 2 ] ]
const RecordKind<EndData> environmentKind([](DataMaker& maker, PFileNode& document, EndData& made) {
    Fields<EndData> fields(maker);
    fields.AddList("environments", &EndData::entries, [](PFileNode& each, EnvironmentEntry& entry) {
        // coast [ 1 ] is the name coast with the key 1.
        entry.name = each.GetString();
        return ReadField(each, entry.key);
    });
    return fields.Read(document, made);
});

}  // namespace
