// Scripts read and change the properties of game objects. The same functions serve each kind of property; a row gives a
// kind its numbers.

#include "client/glue/natives/PropertyFunctions.h"
#include "client/glue/natives/WeenieNatives.h"
#include "client/qualities/QualitiesDump.h"

namespace {

// The functions that the rows name, such as Inq, Get and Set, come from PropertyFunctions, made
// anew for each kind. Dump is added here because it needs the object's qualities as a whole.
template <PropertyKind kind>
struct WeenieProperties : PropertyFunctions<WeenieObject, kind> {
    // For developers: of the object's own level, or of all.
    static wpstring Dump(WeenieObject& object, int32_t allLevels) {
        return DumpProperties(kind, &object.GetQualities(), allLevels != 0).ToWide();
    }
};

// The script's name is put together from action and kind: FUNCTION(9, Adjust, Int) becomes 9,
// "AdjustInt" and WeenieProperties<PropertyKind::Int>::Adjust. The kind must therefore be spelled
// exactly as in PropertyKind, and renaming it there changes what scripts see.
#define FUNCTION(number, action, Kind) \
    { number, #action #Kind, Native<WeenieProperties<PropertyKind::Kind>::action> }
// Mind the order of the numbers, in which hasLocal comes before set although its number is the
// higher one in most rows. KIND(Int, 1, 3, 5, 8, 6) gives InqInt 1, GetInt 3, HasInt 5,
// HasLocalInt 8 and SetInt 6.
#define KIND(Kind, inquire, get, has, hasLocal, set)                                  \
    FUNCTION(inquire, Inq, Kind), FUNCTION(get, Get, Kind), FUNCTION(has, Has, Kind), \
        FUNCTION(hasLocal, HasLocal, Kind), FUNCTION(set, Set, Kind)

// Written without the macro, which would name it GetPosition, the name that WeenieScript has for
// another question. For the same reason the position has single rows below and no KIND.
constexpr NativeFunction PositionProperty = Native<WeenieProperties<PropertyKind::Position>::Get>;

// The rows stand by kind and not by number, and no number may be used twice. Before adding one,
// look through the whole table, as the numbers of a kind are scattered: Get for Int is both 3 and
// 4, and its Dump is 90.
constexpr NativeMethod QualityMethods[] = {
    KIND(Int, 1, 3, 5, 8, 6),
    KIND(LongInt, 97, 99, 101, 104, 102),
    KIND(Bool, 15, 17, 19, 22, 20),
    KIND(Float, 23, 25, 27, 30, 28),
    KIND(TS, 107, 65, 66, 69, 67),
    KIND(String, 33, 35, 37, 40, 38),
    KIND(DID, 41, 43, 45, 48, 46),
    KIND(IID, 49, 51, 53, 56, 54),
    FUNCTION(57, Inq, Position),
    FUNCTION(61, Has, Position),
    FUNCTION(64, HasLocal, Position),
    FUNCTION(62, Set, Position),
    KIND(StringInfo, 70, 71, 73, 75, 74),
    KIND(Dword, 76, 77, 79, 81, 80),
    // GetPosition answers where the object is.
    {59, "GetPositionProperty", PositionProperty},
    // Older libraries know some by another number.
    {60, "GetPositionProperty", PositionProperty},
    FUNCTION(4, Get, Int),
    FUNCTION(100, Get, LongInt),
    FUNCTION(18, Get, Bool),
    FUNCTION(26, Get, Float),
    FUNCTION(36, Get, String),
    FUNCTION(44, Get, DID),
    FUNCTION(52, Get, IID),
    FUNCTION(72, Get, StringInfo),
    FUNCTION(78, Get, Dword),

    FUNCTION(9, Adjust, Int),
    FUNCTION(105, Adjust, LongInt),
    FUNCTION(31, Adjust, Float),
    FUNCTION(10, AdjustClamped, Int),
    FUNCTION(106, AdjustClamped, LongInt),
    FUNCTION(32, AdjustClamped, Float),

    FUNCTION(90, Dump, Int),
    FUNCTION(108, Dump, LongInt),
    FUNCTION(87, Dump, Bool),
    FUNCTION(89, Dump, Float),
    FUNCTION(94, Dump, TS),
    FUNCTION(93, Dump, String),
    FUNCTION(88, Dump, DID),
    FUNCTION(91, Dump, IID),
    FUNCTION(92, Dump, Position),
    FUNCTION(95, Dump, StringInfo),
    {96, "DumpWeenieDesc", Native<[](WeenieObject& object, int32_t allLevels) {
         // This describes the object's qualities altogether, where the Dump rows above each take a
         // single kind.
         return DumpWeenieDesc(&object.GetQualities(), allLevels != 0).ToWide();
     }>},

    {11, "GetInt64FromInts",
     Native<[](WeenieObject& object, OrnVariable<InstanceID> into, uint32_t lowProperty, uint32_t highProperty) {
         // The value has no meaning until GetIIDFromInts answers true, so it is handed to the
         // script only then.
         InstanceID value;
         const bool isThere = object.GetIIDFromInts(value, lowProperty, highProperty);
         if (isThere) into.Set(value);
         return isThere;
     }>},
    {12, "SetInt64AsInts",
     Native<[](WeenieObject& object, InstanceID value, uint32_t lowProperty, uint32_t highProperty) {
         // The counterpart of GetInt64FromInts: the value is spread over two properties, and a
         // script must name them in the same order, low then high, to get it back. The answer is
         // true whatever happens.
         object.SetIIDAsInts(value, lowProperty, highProperty);
         return true;
     }>},
    {13, "SetStaysOnGround", Native<[](WeenieObject& object, bool on) { return object.SetStaysOnGround(on); }>},
    {14, "StaysOnGround", Native<[](WeenieObject& object) { return object.StaysOnGround(); }>},
    {82, "SetScale", Native<[](WeenieObject& object, float scale) { return object.SetScale(scale); }>},
    {83, "GetScale", Native<[](WeenieObject& object) { return object.GetScale(); }>},
    {84, "SetDIDByName", Native<[](WeenieObject& object, uint32_t property, const wpstring& name) {
         return object.SetDIDByName(property, name.ToNarrow());
     }>},
    {86, "GetID", Native<[](WeenieObject& object) { return object.GetID(); }>},
};
#undef KIND
#undef FUNCTION

const NativeType weenieQualities(129, "WeenieQualities", QualityMethods, NativeType::OfScriptClass);

}  // namespace
