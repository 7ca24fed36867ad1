// What the server says of the properties of game objects, and what it has their scripts do.

#include "client/glue/messages/GlueTargets.h"
#include "client/objects/WeenieObject.h"

namespace {

// Target comes first among the parameters, so for an Addressee the header is read before property
// and value, while a PlayersOwn takes no bytes at all. Find has succeeded before this runs, so
// target-> never meets a null object. Since nothing is returned, the message counts as handled
// once the object is found.
template <class Target, PropertyKind kind>
void SetProperty(Target& target, uint32_t property, const PropertyValue<kind>& value) {
    // The value is stored before anyone is told, so that whoever reacts to the change and looks
    // into the qualities finds the new value and not the old one.
    target->GetQualities().template Set<kind>(property, value);
    target->OnPropertyChanged(kind, property);
}
// The message does not say its kind; only the row does. A row with the wrong kind would read a
// value of another type from the same bytes.
template <PropertyKind kind>
constexpr GlueCall PlayersProperty = GlueHandler<SetProperty<PlayersOwn<WeenieObject>, kind>>;
// As above, but with a header in front: 0x1006E reads header, property and float, where 0x1006D
// reads only property and float.
template <PropertyKind kind>
constexpr GlueCall ObjectsProperty = GlueHandler<SetProperty<Addressee<WeenieObject>, kind>>;

// The arguments are handed on as a packed buffer; nothing here looks into them.
template <class Target>
void CallScriptOf(Target& target, uint32_t function, const PackBuffer& arguments) {
    target->CallScriptFunction(function, arguments);
}
constexpr GlueCall PlayersScript = GlueHandler<CallScriptOf<PlayersOwn<WeenieObject>>>;
constexpr GlueCall ObjectsScript = GlueHandler<CallScriptOf<Addressee<WeenieObject>>>;

// An id may stand only once among the rows of all files, not just here, or the table ends the
// program. The names follow the fields on the wire, so the player's rows have no "header".
constexpr GlueMessage PropertyRows[] = {
    {0x1006B, PlayersProperty<PropertyKind::Bool>, "property value"},
    {0x1006C, ObjectsProperty<PropertyKind::Bool>, "header property value"},
    {0x10071, PlayersProperty<PropertyKind::DID>, "property value"},
    {0x10072, ObjectsProperty<PropertyKind::DID>, "header property value"},
    {0x1006D, PlayersProperty<PropertyKind::Float>, "property value"},
    {0x1006E, ObjectsProperty<PropertyKind::Float>, "header property value"},
    {0x10069, PlayersProperty<PropertyKind::Int>, "property value"},
    {0x1006A, ObjectsProperty<PropertyKind::Int>, "header property value"},
    {0x10073, PlayersProperty<PropertyKind::IID>, "property value"},
    {0x10074, ObjectsProperty<PropertyKind::IID>, "header property value"},
    {0x10075, PlayersProperty<PropertyKind::Position>, "property value"},
    {0x10076, ObjectsProperty<PropertyKind::Position>, "header property value"},
    {0x1006F, PlayersProperty<PropertyKind::String>, "property value"},
    {0x10070, ObjectsProperty<PropertyKind::String>, "header property value"},
    {0x10077, PlayersProperty<PropertyKind::TS>, "property value"},
    {0x10078, ObjectsProperty<PropertyKind::TS>, "header property value"},
    {0x100BC, PlayersProperty<PropertyKind::StringInfo>, "property value"},
    {0x100BD, ObjectsProperty<PropertyKind::StringInfo>, "header property value"},
    {0x100D4, PlayersProperty<PropertyKind::LongInt>, "property value"},
    {0x100D5, ObjectsProperty<PropertyKind::LongInt>, "header property value"},

    {0x10068, GlueHandler<[](PlayersOwn<WeenieObject> player, const Qualities& all) { player->ApplyQualities(all); }>,
     "qualities"},

    {0x10066, PlayersScript, "function arguments"},
    {0x100CA, PlayersScript, "function arguments"},
    {0x10067, ObjectsScript, "header function arguments"},
    {0x100C4, ObjectsScript, "header function arguments"},
};
// Joins the list while the program starts. The list's head is constinit, so it is already null
// before the first of these objects is built, and the order of the files does not matter.
const GlueMessageRows propertyMessages(PropertyRows);

}  // namespace
