/*
 * Turns a tree of text nodes into typed values, where the type of a member decides at compile time
 * how its nodes are read. Read goes through a block, ReadMember finds the member, and ReadBelow
 * picks ReadList, ReadArray, ReadTable or ReadItem; these come back to Read for nested records and
 * end in ReadValue for single values. ReadValue answers false for what it cannot read, and its
 * callers report that at the node. Reading then goes on, so one pass can tell of several mistakes.
 */
#pragma once

// Fills records from documents, by the names that their members have (core/PresentMembers.h):
//
//     scale [ 1 1 1.1 ]                 # a vector, and any array
//     parent [ villager.vd ]            # a number, or a source that stands for its id
//     name [ village.stt:Guard ]        # a text of the language, or else a literal one
//     values [ 7 [ 2 ] 9 [ 1 ] ]        # a table: what stands below a key is its value, also in place of an older one
//     motions [ walk [ motion [ 2 ] ] ] # a list of records, whose own names mean nothing
//
// A word in place of a number is an appearance key, or a member of whatever enumerations the reader is told. What makes
// no sense is told at its node.

#include <functional>
#include <set>

#include "client/data/EnumNames.h"
#include "client/data/text/StringInfo.h"
#include "client/qualities/appearance/AppearanceSet.h"
#include "core/document/PFileNode.h"
#include "core/math/Position.h"

// One reader can serve many records: its methods are const, and it holds no more than the ways to
// look names up. Read returns nothing, so whether the text was good shows only in the errors
// reported.
class RecordText {
public:
    // The id of a source, or 0 after telling that there is none.
    using IdOf = std::function<uint32_t(std::string_view name)>;

    // A list given here replaces the default: whoever wants appearance keys as well must put them
    // in it.
    explicit RecordText(IdOf idOfSource, std::vector<uint32_t> enumerations = {AppliedAppearanceKey::Names})
        : idOf(std::move(idOfSource)), words(std::move(enumerations)) {}

    template <class Record>
    void Read(const PFileNode& block, Record& record) const {
        // Members that the text leaves out keep what the record held before. A list named twice
        // grows, as ReadList appends.
        for (const RefHandle<PFileNode>& node : block.Children())
            ReadMember(*node, record);
    }
    template <class Record>
    void ReadMember(PFileNode& node, Record& record) const {
        bool isKnown = false;
        // The lambda is generic because each member has its own type. It cannot stop Members, so
        // after the first match isKnown makes the remaining calls do nothing.
        Record::Members([&](const char* name, uint64_t, auto member, auto...) {
            if (isKnown || !node.ValueIs(name)) return;
            isKnown = true;
            ReadBelow(node, record.*member);
        });
        if (!isKnown) node.ReportError("\"%s\" has no meaning here", node.GetString());
    }

    // The value, or the many, that stand below a node.
    template <class T>
    void ReadBelow(const PFileNode& node, T& out) const {
        // The first branch that fits is taken, so their order counts: a type with Members is read
        // as a record even if it could pass for a table or a list.
        if constexpr (HasMembers<T>) {
            Read(node, out);
        } else if constexpr (IsTable<T>) {
            ReadTable(node, out);
        } else if constexpr (pack_fields::Vector<T> || pack_fields::DynArray<T> || pack_fields::LinkedList<T> ||
                             std::same_as<T, IconDesc>) {
            ReadList(node, out);
        } else if constexpr (pack_fields::FixedArray<T>) {
            ReadArray(node, out);
        } else if constexpr (std::same_as<T, Vector>) {
            (void)out.ReadFromNode(node);  // tells what is wrong itself
        } else if constexpr (std::same_as<T, Waveform>) {
            if (node.ChildCount() != 1 || !out.ParseText(*node.GetChild(0))) node.ReportError("this needs one wave");
        } else if (PFileNode* const only = node.GetSingleChild()) {
            ReadItem(*only, out);
        } else {
            node.ReportError("this needs one value");
        }
    }

    // Tries a number, then a word without a dot, then a source. "villager.vd" has a dot and goes
    // to idOf; "walk" is put to the enumerations in their order until one knows it. An id of 0
    // counts as failure.
    bool ReadValue(PFileNode& node, uint32_t& out) const {
        if (node.GetUInt(out)) return true;
        const PString name = node.GetString();
        if (name.Find(".") < 0) {
            return std::ranges::any_of(words, [&](uint32_t each) { return EnumNameToValue(each, name, out); });
        }
        out = idOf(name.AsView());
        return out != 0;
    }
    static bool ReadValue(PFileNode& node, uint16_t& out) {
        uint32_t number = 0;
        // 65535 passes. 65536 gives false and leaves 0 in `out`, as the cast drops the higher
        // bits.
        const bool isNumber = node.GetUInt(number) && number <= UINT16_MAX;
        out = static_cast<uint16_t>(number);
        return isNumber;
    }
    static bool ReadValue(PFileNode& node, int32_t& out) { return node.GetInt(out); }
    static bool ReadValue(PFileNode& node, int64_t& out) { return node.GetInt64(out); }
    static bool ReadValue(PFileNode& node, uint64_t& out) { return node.GetUInt64(out); }
    static bool ReadValue(PFileNode& node, float& out) { return node.GetFloat(out); }
    static bool ReadValue(PFileNode& node, double& out) { return node.GetDouble(out); }
    static bool ReadValue(PFileNode& node, PString& out) { return out = node.GetString(), true; }
    static bool ReadValue(PFileNode& node, Position& out) { return out.FromString(node.GetWideString()); }
    static bool ReadValue(PFileNode& node, InstanceID& out) {
        uint64_t number = 0;
        const bool isNumber = node.GetUInt64(number);
        out = static_cast<InstanceID>(number);
        return isNumber;
    }
    static bool ReadValue(PFileNode& node, ColorWord& out) {
        uint32_t word = 0;
        const bool isNumber = node.GetUInt(word);
        out.FromARGB(word);
        return isNumber;
    }
    // Sets the source's id and leaves the rest of `out` as it was.
    bool ReadValue(PFileNode& node, EntityDesc& out) const { return ReadValue(node, out.sourceId); }
    bool ReadValue(PFileNode& node, StringInfo& out) const {
        const PString text = node.GetString();
        const std::string_view view = text.AsView();
        // In "village.stt:Guard" this finds 7: the first 11 characters, "village.stt", name the
        // table, and what begins at 12, "Guard", is hashed. Case matters, so "village.STT:Guard"
        // becomes a literal text.
        const size_t colon = view.find(".stt:");
        if (colon == view.npos) return out.SetLiteral(text.ToWide(), true), true;
        const DataID table = idOf(view.substr(0, colon + 4));
        out.SetRaw(StringHash(text.Text() + colon + 5), table);
        return table != 0;
    }

    // Of the language that is spoken now.
    bool ReadValue(PFileNode& node, wpstring& out) const {
        // Read as a StringInfo first, so a table's text and a literal one are written here in the
        // same way as there.
        StringInfo text;
        return ReadValue(node, text) && text.Render(out);
    }

private:
    // Asks whether Members takes a callback like the one in ReadMember. A type counts as a record
    // by having that function and needs no base class.
    template <class T>
    static constexpr bool HasMembers = requires {
        T::Members([](const char*, uint64_t, auto...) {});
    };
    template <class T>
    static constexpr bool HasKeys = requires(const T& table) {
        table.BucketCount();
        table.begin()->key;
    };
    template <class T>
    static constexpr bool IsTable = HasKeys<T> || pack_fields::Map<T> || requires(T& table, uint32_t key) {
        table.Find(key);
    };

    // An item of a list stands there itself, or below a name.
    template <class T>
    void ReadItem(PFileNode& node, T& out) const {
        // For "walk [ motion [ 2 ] ]" in a list, `node` is "walk" and Read begins below it, which
        // is how the name is passed over.
        if constexpr (HasMembers<T>) {
            Read(node, out);
        } else if constexpr (requires { ReadValue(node, out); }) {
            if (!ReadValue(node, out)) node.ReportError("\"%s\" does not fit here", node.GetString());
        } else {
            // Reached by types that have no ReadValue. This is an error of the text and not of the
            // build, so a record with such a member can still be read while the text does not name
            // it.
            node.ReportError("texts cannot tell this");
        }
    }

    template <class List>
    void ReadList(const PFileNode& block, List& list) const {
        for (const RefHandle<PFileNode>& node : block.Children()) {
            // Added even after an error was reported for it, and then it may hold no more than its
            // initial value.
            typename pack_fields::Element<List>::Type item{};
            ReadItem(*node, item);
            if constexpr (pack_fields::Vector<List>) {
                list.push_back(std::move(item));
            } else if constexpr (pack_fields::LinkedList<List>) {
                list.Append(std::move(item));
            } else {
                (void)list.Add(std::move(item));
            }
        }
    }

    template <class Array>
    void ReadArray(const PFileNode& block, Array& array) const {
        // The count must match exactly; otherwise the array stays as it was and is not filled in
        // part.
        if (block.ChildCount() != std::size(array))
            return block.ReportError("there are %u values here", std::size(array));
        for (uint32_t i = 0; i < std::size(array); i++)
            ReadItem(*block.GetChild(i), array[i]);
    }

    template <class Table>
    void ReadTable(const PFileNode& block, Table& table) const {
        auto known = KeysOf(table);  // those of this text
        for (const RefHandle<PFileNode>& node : block.Children()) {
            typename decltype(known)::key_type key{};
            // What stands below a bad key is not read, so mistakes in it are not told until the
            // key is right.
            if (!ReadValue(*node, key)) {
                node->ReportError("\"%s\" is no key", node->GetString());
                continue;
            }
            using Value = std::remove_cvref_t<decltype(ValueOf(*table.begin()))>;
            // Starts fresh, so a value that replaces an older one takes nothing over from it.
            // ValueOf is named just above inside decltype alone, so begin() of an empty table is
            // not dereferenced.
            Value value{};
            ReadBelow(*node, value);
            // The set carries its own key too. Writing it after the reading makes both agree,
            // whatever the text says.
            if constexpr (std::same_as<Value, AppearanceSet>) value.id = key;
            // `known` catches a key that comes twice in this block, which Set would replace
            // without a word. With "7 [ 2 ] 7 [ 3 ]" the second insert fails, Put is not called,
            // and 2 stays.
            if (!known.insert(key).second || !Put(table, key, std::move(value)))
                node->ReportError("this key is there already");
        }
    }
    template <class Table>
    static auto KeysOf(const Table& table) {
        if constexpr (HasKeys<Table>) {
            return std::set<std::remove_cvref_t<decltype(table.begin()->key)>>();
        } else {
            // Such tables are read with 32-bit keys; for maps, Put builds the map's own key type
            // from them.
            return std::set<uint32_t>();
        }
    }
    template <class Node>
    static auto& ValueOf(Node& node) {
        if constexpr (requires { node.second; }) {
            return node.second;
        } else {
            return node.value;
        }
    }
    template <class Table, class Key, class Value>
    static bool Put(Table& table, const Key& key, Value&& value) {
        // A map refuses a key that it held before this text, while Set replaces the value. In the
        // last case the answer of Insert decides.
        if constexpr (pack_fields::Map<Table>) {
            return table.emplace(typename Table::key_type{key}, std::move(value)).second;
        } else if constexpr (requires { table.Set(key, std::move(value)); }) {
            table.Set(key, std::move(value));
            return true;
        } else {
            return table.Insert(key, std::move(value));
        }
    }

    const IdOf idOf;
    const std::vector<uint32_t> words;
};
