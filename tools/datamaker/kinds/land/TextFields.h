/*
 * Turns nodes of a text document into members of structs. A caller fills a Fields with keywords,
 * each bound to a member or a handler, and Read then runs a block through the parser, whose
 * handlers write into the target. The free functions convert: ReadValue takes one node's own
 * value, while ReadField and ReadValues go through a keyword's children and hand them to
 * ReadValue. Failure comes back as false, and the target may then be half filled.
 */
#pragma once

// Records as text: a keyword for each field, and behind it what the field's type asks for.
//
//     Fields<Bell> fields(maker);
//     fields.Add("weight", &Bell::weight);      # weight [ 12.5 ]
//     fields.AddId("sound", &Bell::sound);      # sound [ bell.sif ]
//     return fields.Read(node, bell);

#include "client/scene/sky/PackedColor.h"
#include "core/document/KeywordBlockParser.h"
#include "core/math/Vector.h"
#include "tools/datamaker/DataMaker.h"

constexpr KeywordRules Needed{.isRequired = true};

// A value by itself.
inline bool ReadValue(PFileNode& value, float& out) {
    return value.GetFloat(out);
}
inline bool ReadValue(PFileNode& value, double& out) {
    return value.GetDouble(out);
}
inline bool ReadValue(PFileNode& value, int32_t& out) {
    return value.GetInt(out);
}
inline bool ReadValue(PFileNode& value, uint32_t& out) {
    return value.GetUInt(out);
}
inline bool ReadValue(PFileNode& value, PString& out) {
    out = value.GetString();
    return true;
}
// "7D8A4A"
inline bool ReadValue(PFileNode& value, PackedColor& out) {
    const PString text = value.GetString();
    // strtoul would take a sign, blanks or 0x and stop quietly at a wrong character, so only
    // exactly six hex digits get as far as that.
    if (text.Length() != 6 || text.AsView().find_first_not_of("0123456789ABCDEFabcdef") != std::string_view::npos)
        return false;
    // The top byte is a full alpha: 7D8A4A becomes 0xFF7D8A4A.
    out.FromARGB(0xFF000000 | static_cast<uint32_t>(std::strtoul(text.Text(), nullptr, 16)));
    return true;
}

// What stands behind a keyword.
template <class T>
bool ReadField(PFileNode& keyword, T& out) {
    return keyword.ChildCount() == 1 && ReadValue(*keyword.GetChild(0), out);
}
template <class T, size_t Count>
bool ReadField(PFileNode& keyword, std::array<T, Count>& out) {
    // A missing child ends the loop, and the count at the end catches one too many: three numbers
    // for two places fail, though both places are filled by then.
    for (size_t i = 0; i < Count; i++) {
        PFileNode* const value = keyword.GetChild(static_cast<uint32_t>(i));
        if (!value || !ReadValue(*value, out[i])) return false;
    }
    return keyword.ChildCount() == Count;
}
template <class T>
bool ReadField(PFileNode& keyword, std::vector<T>& out) {
    // The text replaces what the field held. Empty brackets give an empty list and succeed.
    out.clear();
    for (const RefHandle<PFileNode>& value : keyword.Children()) {
        if (!ReadValue(*value, out.emplace_back())) return false;
    }
    return true;
}
inline bool ReadField(PFileNode& keyword, Vector& out) {
    std::array<float, 3> members;
    if (!ReadField(keyword, members)) return false;
    out = {members[0], members[1], members[2]};
    return true;
}

// Values of several types, one behind the other.
template <class... Values>
bool ReadValues(PFileNode& node, Values&... values) {
    // The count is tested before a child is fetched, and the fold over && runs left to right, so
    // next++ hands out the children in the order of the arguments.
    uint32_t next = 0;
    return node.ChildCount() == sizeof...(Values) && (ReadValue(*node.GetChild(next++), values) && ...);
}

template <class Target>
class Fields {
public:
    explicit Fields(DataMaker& dataMaker) : maker(dataMaker) {}

    template <class T>
    Fields& Add(const char* keyword, T Target::*field, KeywordRules rules = {}) {
        return AddWith(
            keyword, [field](Target& target, PFileNode& node) { return ReadField(node, target.*field); }, rules);
    }
    // Another source, which may still have to be made.
    Fields& AddId(const char* keyword, DataID Target::*field, KeywordRules rules = {}) {
        // The handler keeps this, so the object has to stay in place once a keyword is added here.
        // Only the first child is looked at.
        return AddWith(
            keyword,
            [this, field](Target& target, PFileNode& node) {
                target.*field = maker.PlannedIdOf(node.GetChildString(0).AsView());
                return target.*field != 0;
            },
            rules);
    }
    // One element for each node that the keyword holds.
    template <class T, class Read>
    Fields& AddList(const char* keyword, std::vector<T> Target::*field, Read read, KeywordRules rules = {}) {
        return AddWith(
            keyword,
            [field, read](Target& target, PFileNode& node) {
                // One failed element does not end the loop: those behind it are still read, and
                // the result stays false.
                bool isGood = true;
                for (const RefHandle<PFileNode>& each : node.Children())
                    isGood &= read(*each, (target.*field).emplace_back());
                return isGood;
            },
            rules);
    }
    Fields& AddWith(const char* keyword, typename KeywordBlockParser<Target>::Handler handler,
                    KeywordRules rules = {}) {
        parser.AddKeyword(keyword, std::move(handler), rules);
        return *this;
    }

    [[nodiscard]] bool Read(PFileNode& block, Target& target) const { return parser.Parse(block, target); }

private:
    DataMaker& maker;
    KeywordBlockParser<Target> parser;
};
