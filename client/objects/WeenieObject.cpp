#include "client/objects/WeenieObject.h"

#include "core/ids/OtherProperties.h"
#include "core/ids/TextProperties.h"

namespace {

constexpr uint32_t FirstEntityScript = 0x71000000;
constexpr DataID FirstClassQualities = 0x80000000;
constexpr DataID FirstEntityQualities = 0x81000000;

// What is described belongs to a class of things, unless it has an entity of its own: that number among those of the
// entities, or 0 when it is none.
uint32_t EntityNumber(uint32_t first, DataID entity) {
    return TypeOfDataID(entity) == data_type::EntityDesc ? first | (entity & 0xFFFFFF) : 0;
}

DataID BaseOf(const GameObjectDescription& description) {
    return description.entityDataId ? EntityNumber(FirstEntityQualities, description.entityDataId)
                                    : FirstClassQualities | (static_cast<uint32_t>(description.weenieClass) & 0xFFFF);
}

StringInfo Literal(const char16_t* text) {
    StringInfo info;
    info.SetLiteral(text);
    return info;
}

}  // namespace

std::unique_ptr<WeenieObject> WeenieObject::Create(InstanceID id, const gmWeenieDesc& given) {
    const GameObjectDescription description{id, static_cast<int32_t>(given.GetHeaderWord1()), given.GetHeaderWord2()};
    if (!ScriptHost::Global()) return std::make_unique<WeenieObject>(description);
    // The game's host makes no others.
    return std::unique_ptr<WeenieObject>(static_cast<WeenieObject*>(ScriptHost::CreateObject(description).release()));
}

WeenieObject::WeenieObject(const GameObjectDescription& description, OrnInterpreter* machine)
    : id(description.id), qualities(BaseOf(description)) {
    (void)qualities.LoadBase();  // not every sort of things has one
    if (!machine) return;
    const uint32_t stored = EntityNumber(FirstEntityScript, description.entityDataId);
    if (stored) process = OrnProcess::CreateFromStored(*machine, stored, this);
    if (!process) process = OrnProcess::Create(*machine, description.weenieClass, this, true);
}

WeenieObject::~WeenieObject() = default;

void WeenieObject::ApplyWeenieDesc(const gmWeenieDesc& description) {
    qualities.SetWeenieDesc(&description);
}

void WeenieObject::ApplyQualities(const Qualities& received) {
    qualities.Assign(received);
    if (GameEventRegistry* const game = GameEventRegistry::Get()) game->Fire(game_event::WorldEntered);
}

void WeenieObject::OnPropertyChanged(PropertyKind, uint32_t) {}

StringInfo WeenieObject::GetDisplayName() const {
    return GetStringInfo(text_property::Name, Literal(u"I have no name!"));
}

StringInfo WeenieObject::GetPluralName() const {
    return GetStringInfo(text_property::Description, Literal(u"I have no plural name!"));
}

PString WeenieObject::GetDescription() const {
    const gmWeenieDesc* const description = qualities.WeenieDesc();
    PString text = "No Weenie Desc.";
    if (description) text.Clear(), description->Dump(text);
    return text;
}

DataID WeenieObject::GetWorldDataID() const {
    return GetDID(other_property::Looks);
}

void WeenieObject::OnDeletedByServer() {}

void WeenieObject::OnLeaving(bool isKept) {
    events.Fire(game_event::ObjectLeft, *this, isKept);
}
