/*
 * Writes a set's properties as text, one section for each level. DumpProperties picks the kind and
 * DumpWeenieDesc the descriptions; both hand DumpLevels a function that writes one level, and
 * DumpLevels walks from the LOCAL set down the BASE chain. Property dumps read the tables alone,
 * so what a description holds appears in DumpWeenieDesc instead. Without a set, both return an
 * error message.
 */
#include "client/qualities/QualitiesDump.h"

#include "client/data/EnumNames.h"

namespace {

// What scripts call each dump; it stands in messages.
constexpr struct {
    PropertyKind kind;
    const char* name;
    const char* marks;
} Dumps[] = {
    {PropertyKind::Bool, "DumpBoolsToString", "!!"},        {PropertyKind::DID, "DumpDIDsToString", "!!"},
    {PropertyKind::Float, "DumpFloatsToString", "!!"},      {PropertyKind::IID, "DumpIIDsToString", "!!"},
    {PropertyKind::Int, "DumIntsToString", "!!"},           {PropertyKind::LongInt, "DumLongIntsToString", "!!"},
    {PropertyKind::String, "DumpStringsToString", "!"},     {PropertyKind::TS, "DumpTSsToString", "!"},
    {PropertyKind::Position, "DumpPositionsToString", "!"}, {PropertyKind::StringInfo, "DumpStringInfosToString", "!"},
};

PString MissingText(const char* name, const char* marks) {
    PString text;
    text.Format("WREPOSITORY::%s: ERROR: missing qualities%s", name, marks);
    return text;
}

template <PropertyKind kind>
PString ValueText(const PropertyValue<kind>& value) {
    PString text;
    // The choice is made at compile time because the value's type differs by kind, and a branch
    // for one type need not compile for another.
    if constexpr (kind == PropertyKind::Bool) {
        text = value ? "true" : "false";
    } else if constexpr (kind == PropertyKind::DID) {
        text.Format("0x%08X", value);
    } else if constexpr (kind == PropertyKind::Float || kind == PropertyKind::TS) {
        text.Format("%.2lf", static_cast<double>(value));
    } else if constexpr (kind == PropertyKind::IID) {
        text = ToString(value);
    } else if constexpr (kind == PropertyKind::LongInt) {
        text.Format("%I64u", value);
    } else if constexpr (kind == PropertyKind::String) {
        text = value;
    } else if constexpr (kind == PropertyKind::Position) {
        text = value.ToString().ToNarrow();
    } else if constexpr (kind == PropertyKind::StringInfo) {
        wpstring shown;
        // A text that cannot be rendered still gets its line, so the lines match the count in the
        // heading.
        text = value.Render(shown) ? shown.ToNarrow() : PString("Unable to display StringInfo");
    } else {
        text.Format("%lu", value);
    }
    return text;
}

template <PropertyKind kind>
void DumpLevel(PString& text, const Qualities& set, const char* level, uint32_t number) {
    // A set without a table still gets its heading, with a count of 0, and the blank line after
    // it.
    const StatHashTable<kind>* const table = set.GetTable<kind>();
    text.AppendFormat("%lu %s stats in %s qualities level %lu\n", table ? table->Count() : 0,
                      PropertyKindInfo<kind>::Word, level, number);
    if (table) {
        for (const auto& node : *table) {
            PString name;
            EnumValueToName(NamesOf(kind), node.key, name);
            text.AppendFormat("%s(%lu): %s\n", name, node.key, ValueText<kind>(node.value));
        }
    }
    text.Append("\n");
}

template <class Dump>
PString DumpLevels(const Qualities& qualities, bool allLevels, Dump&& dump) {
    PString text;
    uint32_t number = 0;
    // The first set is visited whatever allLevels says. With two sets below it and allLevels true,
    // the headings read LOCAL 0, BASE 1, BASE 2; with false, LOCAL 0 alone.
    for (const Qualities* set = &qualities; set && (number == 0 || allLevels); set = set->Base()) {
        dump(text, *set, number == 0 ? "LOCAL" : "BASE", number);
        number++;
    }
    return text;
}

}  // namespace

PString DumpProperties(PropertyKind wanted, const Qualities* qualities, bool allLevels) {
    PString text;
    // Runs before any set is read, since the message needs the name and marks of the wanted kind.
    // A kind that is not listed would give empty text here.
    for (const auto& [kind, name, marks] : Dumps) {
        if (kind == wanted && !qualities) return MissingText(name, marks);
    }
    // The wanted kind is known at run time, but DumpLevel needs it as a template argument; going
    // through all kinds and comparing bridges the two.
    ForEachPropertyKind([&]<PropertyKind kind>() {
        if (kind == wanted && qualities) text = DumpLevels(*qualities, allLevels, DumpLevel<kind>);
    });
    return text;
}

PString DumpWeenieDesc(const Qualities* qualities, bool allLevels) {
    if (!qualities) return MissingText("DumpWeenieDesc", "!");
    return DumpLevels(*qualities, allLevels,
                      [](PString& text, const Qualities& set, const char* level, uint32_t number) {
                          text.AppendFormat("WeenieDesc contents in %s qualities level %lu\n", level, number);
                          set.DumpWeenieDesc(text);
                          text.Append("\n");
                      });
}
