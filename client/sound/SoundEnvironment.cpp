/*
 * Keeps the reverberation of a room together with a mask of the properties that are present, and
 * carries both between the packed record, text nodes and callers. The table of rows ties each bit
 * to a place in the properties, a kind of value and a keyword, and look-up, packing, reading and
 * writing all go by it. A new property therefore needs a row, and the place of that row settles
 * where it stands in the record. Directions can be set and copied, but are neither packed nor
 * written as text.
 */
#include "client/sound/SoundEnvironment.h"

#include <algorithm>
#include <cstddef>

#include "client/data/EnumNames.h"
#include "core/PackFields.h"
#include "core/document/PFileNode.h"
#include "core/ids/Enumerations.h"

static const DataClass soundEnvironment(SoundEnvironment::Type, NewDataObject<SoundEnvironment>);

namespace {

// How the bytes at a row's place are taken. Named is a number in memory and a name of the
// enumeration in text; Direction is three floats and has no text.
enum class Kind : uint8_t { Integer, Real, Named, Word, Direction };

struct FieldRow {
    SoundEnvironment::Field field;
    Kind kind;
    size_t offset;
    const char* keyword;
};
// A row holds an offset and no pointer, so one constant table serves every object.
#define FIELD(field, kind, member, keyword) \
    { SoundEnvironment::field, Kind::kind, offsetof(ReverbProperties, member), keyword }
// In the order of the record, in which directions have no place.
constexpr FieldRow Fields[] = {
    FIELD(Room, Integer, room, "Room"),
    FIELD(RoomHF, Integer, roomHF, "RoomHF"),
    FIELD(RoomLF, Integer, roomLF, "RoomLF"),
    FIELD(RoomRolloff, Real, roomRolloff, "RoomRolloff"),
    FIELD(DecayTime, Real, decayTime, "Decay"),
    FIELD(DecayHFRatio, Real, decayHFRatio, "DecayRatioHF"),
    FIELD(DecayLFRatio, Real, decayLFRatio, "DecayRatioLF"),
    FIELD(Reflections, Integer, reflections, "Reflection"),
    FIELD(ReflectionsDelay, Real, reflectionsDelay, "ReflectionDelay"),
    FIELD(Reverb, Integer, reverb, "Reverb"),
    FIELD(ReverbDelay, Real, reverbDelay, "ReverbDelay"),
    FIELD(EchoTime, Real, echoTime, "EchoTime"),
    FIELD(EchoDepth, Real, echoDepth, "EchoDepth"),
    FIELD(ModulationTime, Real, modulationTime, "ModulationTime"),
    FIELD(ModulationDepth, Real, modulationDepth, "ModulationDepth"),
    FIELD(Environment, Named, environment, "Environment"),
    FIELD(EnvironmentSize, Real, environmentSize, "EnvironmentSize"),
    FIELD(EnvironmentDiffusion, Real, environmentDiffusion, "EnvironmentDiff"),
    FIELD(AirAbsorptionHF, Real, airAbsorptionHF, "AirAbsorb"),
    FIELD(LFReference, Real, lfReference, "LFReference"),
    FIELD(HFReference, Real, hfReference, "HFReference"),
    FIELD(Flags, Word, flags, "Flags"),
    FIELD(ReflectionsPan, Direction, reflectionsPan, nullptr),
    FIELD(ReverbPan, Direction, reverbPan, nullptr),
};
#undef FIELD

size_t SizeOf(const FieldRow& row) {
    // Every kind but Direction takes four bytes, and Serialize counts on that when it copies. A
    // kind of another width would need a change in both places.
    return row.kind == Kind::Direction ? 3 * sizeof(float) : sizeof(uint32_t);
}

void* ValueOf(const FieldRow& row, ReverbProperties& properties) {
    // The offset counts bytes, so the address has to be a byte pointer before it is added.
    return reinterpret_cast<std::byte*>(&properties) + row.offset;
}

bool ReadValueOf(const FieldRow& row, PFileNode& node, void* value) {
    switch (row.kind) {
        case Kind::Integer: return node.GetInt(*static_cast<int32_t*>(value));
        case Kind::Real: return node.GetFloat(*static_cast<float*>(value));
        case Kind::Word: return node.GetUInt(*static_cast<uint32_t*>(value));
        case Kind::Named:
            return EnumNameToValue(enumeration::SoundEnvironments, node.GetString(), *static_cast<uint32_t*>(value));
        case Kind::Direction: break;
    }
    return false;
}

bool WriteValueOf(const FieldRow& row, const void* value, PFileNode& node) {
    PString name;
    switch (row.kind) {
        case Kind::Integer: node.SetInt(*static_cast<const int32_t*>(value)); return true;
        case Kind::Real: node.SetFloat(*static_cast<const float*>(value)); return true;
        case Kind::Word: node.SetUInt(*static_cast<const uint32_t*>(value)); return true;
        case Kind::Named:
            // A number without a name in the enumeration has no text, so the node is left alone
            // and WriteText reports the keyword.
            if (!EnumValueToName(enumeration::SoundEnvironments, *static_cast<const uint32_t*>(value), name))
                return false;
            node.SetString(name);
            return true;
        case Kind::Direction: break;
    }
    return false;
}

}  // namespace

void* SoundEnvironment::FieldPointer(uint32_t field) {
    // The whole value is compared, so `field` must be a single bit: Room | RoomHF is 3 and finds
    // no row. Writing through the pointer does not mark the field as present; SetField does that.
    const auto* const row = std::ranges::find(Fields, field, &FieldRow::field);
    return row == std::end(Fields) ? nullptr : ValueOf(*row, properties);
}

bool SoundEnvironment::SetField(uint32_t field, const void* value) {
    const auto* const row = std::ranges::find(Fields, field, &FieldRow::field);
    if (row == std::end(Fields)) return false;
    // Nothing tells how much `value` points to: the caller must give four bytes, or twelve for a
    // direction.
    std::memcpy(ValueOf(*row, properties), value, SizeOf(*row));
    present |= field;
    return true;
}

void SoundEnvironment::CopyFrom(const SoundEnvironment& other) {
    properties = other.properties;
    present = other.present;
}

bool SoundEnvironment::CopyTo(DataObject& target) const {
    // The cast is not checked, so the target must be a SoundEnvironment.
    static_cast<SoundEnvironment&>(target).CopyFrom(*this);
    return true;
}

void SoundEnvironment::Reset() {
    properties = {};
    present = 0;
}

bool SoundEnvironment::Serialize(PackCursor& cursor) {
    // What the record leaves out must come out as unset, not with the value of an earlier load.
    if (cursor.IsUnPacking()) Reset();
    if (!DataObject::Serialize(cursor) || !PackFields(cursor, present)) return false;
    // The mask has been read by now and tells which values follow, in the order of the rows and
    // not of the bits. With 0x10009 these are room, decayTime and environment, twelve bytes in
    // all; RoomLF has the highest bit and still comes third. The first copy that fails ends the
    // walk.
    return std::ranges::all_of(Fields, [&](const FieldRow& row) {
        const bool isStored = (present & row.field) != 0 && row.kind != Kind::Direction;
        return !isStored || cursor.Copy(ValueOf(row, properties), sizeof(uint32_t));
    });
}

bool SoundEnvironment::ReadText(PFileNode* node) {
    if (!node) return false;
    const PFileNode* const named = node->FindChild("EAXENV");
    // The node may hold the list as a child, or be the list itself. Nothing is reset beforehand,
    // so a property that the text does not name keeps its value and its bit.
    for (const RefHandle<PFileNode>& child : named ? named->Children() : node->Children()) {
        if (child->ValueIs("PREPROC_HEADER")) continue;
        const auto* const row = std::ranges::find_if(
            Fields, [&](const FieldRow& each) { return each.keyword && child->ValueIs(each.keyword); });
        if (row == std::end(Fields)) {
            child->ReportError("Unrecognized node!");
        } else if (child->ChildCount() != 1 || !ReadValueOf(*row, *child->GetChild(0), ValueOf(*row, properties))) {
            child->ReportError("Bad value for keyword %s", row->keyword);
        } else {
            present |= row->field;
        }
    }
    return true;
}

bool SoundEnvironment::WriteText(PFileNode& parent, PString* problem) {
    PFileNode& list = *parent.AddStringChild("EAXENV");
    bool isWhole = true;
    for (const FieldRow& row : Fields) {
        // A row without a keyword is passed over and does not make the answer false.
        if ((present & row.field) == 0 || !row.keyword) continue;
        RefHandle<PFileNode> value = MakeRef<PFileNode>();
        if (WriteValueOf(row, ValueOf(row, properties), *value)) {
            list.AddStringChild(row.keyword)->AddChild(std::move(value));
            continue;
        }
        // The other properties are still written, so the caller gets all the text there can be
        // along with the keywords that failed.
        isWhole = false;
        if (problem) problem->AppendFormat("%s\n", row.keyword);
    }
    return isWhole;
}
