// Texts that scripts make of values, and what they ask and change of texts that are numbers or paths.

#include "client/script/NativeCall.h"
#include "client/script/ValueText.h"
#include "core/Paths.h"
#include "core/StringHash.h"

namespace {

// The value stands behind the label, or before it.
template <class T>
constexpr NativeFunction Join = Plain<[](StaticReceiver, const wpstring& label, T value, bool isBehind) {
    // Scripts say whether the value stands behind, ConcatValue asks whether it comes first, hence
    // the negation. The label "hp" and the value 5 give "hp5" with isBehind and "5hp" without.
    return ConcatValue(label, value, !isBehind);
}>;
constexpr NativeFunction IntText = Plain<[](StaticReceiver, int32_t value) { return ValueText(value); }>;

constexpr NativeMethod FormatMethods[] = {
    {1, "Join", Plain<[](StaticReceiver, const wpstring& a, const wpstring& b) { return wpstring::Concat(a, b); }>},
    {2, "JoinInt", Join<int32_t>},
    {3, "JoinUInt", Join<uint32_t>},
    {4, "JoinFloat", Join<float>},
    {5, "JoinHex64", Plain<[](StaticReceiver, const wpstring& label, uint64_t value, bool isBehind) {
         // Join would write the value in decimal, as ValueText does, so the order is chosen here
         // instead. 255 becomes "0x00000000000000FF".
         const wpstring number = HexText(value);
         return isBehind ? wpstring::Concat(label, number) : wpstring::Concat(number, label);
     }>},
    {6, "JoinInt64", Join<int64_t>},
    {7, "JoinDouble", Join<double>},
    {8, "IntText", IntText},
    {9, "Int64Text", Plain<[](StaticReceiver, int64_t value) { return ValueText(value); }>},
    {10, "GroupsText", Plain<[](StaticReceiver, uint64_t value) { return GroupsText(value); }>},
    {11, "IntText", IntText},
};

// Makes a script function of any test on a text; the test is a template argument, so each one gets
// a function of its own.
template <bool (*test)(const wpstring&)>
constexpr NativeFunction Is = Plain<[](StaticReceiver, const wpstring& text) { return test(text); }>;
constexpr NativeFunction IsDouble = Is<IsDoubleText>;

// The path of a variable.
template <void (*change)(wpstring&)>
constexpr NativeFunction Changed = Plain<[](StaticReceiver, OrnReferred<wpstring> path) {
    // Works on the script's own variable. The answer is true even when the path had nothing to
    // remove.
    change(*path);
    return true;
}>;

void RemoveFileName(wpstring& path) {
    const std::u16string_view whole = path.AsView();
    // The separator stays: "a/b.txt" becomes "a/". Without one, find_last_of gives npos, and
    // adding 1 wraps it to 0, which leaves an empty path. The view looks into `path`, so the new
    // text is made in full before it is assigned.
    path = wpstring(whole.substr(0, whole.find_last_of(u"\\/:") + 1));
}

constexpr NativeMethod ToolMethods[] = {
    {1, "GetCurrentDirectory", Plain<[](StaticReceiver, OrnReferred<wpstring> path) {
         const PString current = GetCurrentDirectoryPath();
         // Without a current directory the variable keeps the text that it had, and the answer is
         // false.
         if (!current.IsEmpty()) *path = current.ToWide();
         return !current.IsEmpty();
     }>},
    {2, "MakeDirectoryPath", Plain<[](StaticReceiver, OrnReferred<wpstring> path, bool hasBackslashes) {
         PathAddTrailingSeparator(*path, hasBackslashes ? Slash::Back : Slash::Forward);
         return true;
     }>},
    {3, "IsLong", Is<IsLongText>},
    {4, "IsUnsigned", Is<IsUnsignedText>},
    {5, "IsInt64", Is<IsInt64Text>},
    {6, "IsUInt64", Is<IsUInt64Text>},
    {7, "IsDouble", IsDouble},
    {8, "IsDouble", IsDouble},
    {9, "RemoveExtension", Changed<PathRemoveExtension>},
    {10, "RemoveFileName", Changed<RemoveFileName>},
};

// Scripts get the hash as a signed number: one of 0xFFFFFFFF arrives as -1.
constexpr NativeMethod HashMethods[] = {
    {1, "HashName",
     Plain<[](StaticReceiver, const wpstring& text) { return static_cast<int32_t>(StringHashW(text.Text())); }>},
};

const NativeType ValueFormat(116, "ValueFormat", FormatMethods);
const NativeType TextTools(93, "TextTools", ToolMethods);
const NativeType NameHash(109, "NameHash", HashMethods);

}  // namespace
