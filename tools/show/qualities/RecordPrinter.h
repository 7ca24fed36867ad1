/*
 * Turns a record into a tree of named nodes and prints the tree as UTF-8 text. Write goes through
 * a record's members and hands each to WriteBelow, which picks a form by the member's type: nested
 * record, table, map, sequence or single value. WriteValue handles the single values and returns
 * false for the rest, which sends AddField and WriteEntry back to WriteBelow. Members that equal
 * their defaults leave no node, while entries of tables and numbered elements keep at least their
 * name.
 */
#pragma once

// Writes records in the form that tools/datamaker/RecordText.h reads: what differs from a fresh record, by its name.

#include <cstdio>

#include "core/document/PFileParser.h"
#include "platform/CodePage.h"
#include "tools/datamaker/RecordText.h"

class RecordPrinter {
public:
    template <class Record>
    static void Print(const Record& record) {
        PFileNode document;
        Write(document, record);
        std::printf("%s\n", ToText(document).c_str());
    }
    static std::string ToText(const PFileNode& document) {
        PString text;
        PFileParser().WriteToString(document, text);
        return platform::ToUtf8(text.ToWide().AsView());
    }
    // Under its name, even if it says nothing.
    template <class T>
    static void AddField(PFileNode& block, const PString& name, const T& value) {
        // The child count tells whether WriteBelow has added a node of its own. If it has not,
        // either the value already sits in this node or there was nothing to tell; in both cases
        // this node is added, in the second as a bare name.
        const uint32_t before = block.ChildCount();
        const auto node = MakeRef<PFileNode>();
        node->SetString(name);
        if (!WriteValue(*node, value)) WriteBelow(block, name, value);
        if (block.ChildCount() == before) block.AddChild(node);
    }

private:
    template <class Record>
    static void Write(PFileNode& block, const Record& record) {
        // There is one fresh record for each record type, built at the first use and kept as the
        // measure for all later ones.
        [[maybe_unused]] static const Record fresh{};  // used where the record has members
        Record::Members([&](const char* name, uint64_t, auto member, auto...) {
            WriteBelow(block, PString(name), record.*member, fresh.*member);
        });
    }

    // Nothing when there is nothing to tell.
    template <class T>
    static void WriteBelow(PFileNode& block, PString name, const T& value, const T& fresh = {}) {
        const auto node = MakeRef<PFileNode>();
        node->SetString(std::move(name));
        if constexpr (requires { T::Members([](const char*, uint64_t, auto...) {}); }) {
            // A nested record is measured member by member against a fresh one of its own type;
            // the default that the enclosing record gives it is not consulted.
            Write(*node, value);
        } else if constexpr (requires { value.BucketCount(); }) {
            // Tables and maps can be iterated too, so these two branches must stand before the one
            // for sequences. Otherwise their entries would be numbered instead of named by their
            // keys.
            for (const auto& each : value)
                WriteEntry(*node, each.key, each.value);
        } else if constexpr (pack_fields::Map<const T> || requires { value.begin()->second; }) {
            for (const auto& [key, each] : value)
                WriteEntry(*node, key, each);
        } else if constexpr (requires { std::begin(value); }) {
            // A sequence whose elements can be compared is left out when it equals the default
            // one. Where they cannot be compared, each element is written.
            if constexpr (std::equality_comparable<typename pack_fields::Element<const T>::Type>) {
                if (std::equal(std::begin(value), std::end(value), std::begin(fresh), std::end(fresh))) return;
            }
            uint32_t number = 0;
            for (const auto& each : value) {
                PString own;
                own.Format("%u", ++number);
                // Single values stand side by side without numbers; anything else goes under its
                // position, counted from 1. If the second of three records is all defaults, it
                // still leaves a bare "2", and the third stays "3".
                if (!WriteValue(*node, each)) AddField(*node, own, each);  // the others keep their places
            }
        } else if constexpr (requires { value.IsEqual(fresh); } || std::equality_comparable<T>) {
            if (Differs()(value, fresh)) WriteValue(*node, value);
        }
        // The node joins the block only if something was written into it, which is how unchanged
        // members and empty nested records vanish from the text.
        if (node->ChildCount()) block.AddChild(node);
    }
    template <class Key, class T>
    static void WriteEntry(PFileNode& block, const Key& key, const T& value) {
        const auto node = MakeRef<PFileNode>();
        node->SetString(NameOf(key));
        if (WriteValue(*node, value)) {
            block.AddChild(node);
            return;
        }
        // An entry must show that its key exists even when its value is all defaults. If
        // WriteBelow adds nothing, the key is therefore written alone.
        const uint32_t before = block.ChildCount();
        WriteBelow(block, NameOf(key), value);
        if (block.ChildCount() == before) block.AddStringChild(NameOf(key));
    }
    static PString NameOf(const wpstring& key) { return key.ToNarrow(); }
    static PString NameOf(InstanceID key) { return ToString(key); }
    // Several keys are named by the first one, and an empty list by 0.
    static PString NameOf(const std::vector<uint32_t>& keys) { return NameOf(keys.empty() ? 0 : keys[0]); }
    static PString NameOf(uint32_t key) {
        PString name;
        // Small keys are decimal and large ones hexadecimal with eight digits: 65535 gives
        // "65535", and 65536 gives "0x00010000".
        name.Format(key < 0x10000 ? "%u" : "0x%08X", key);
        return name;
    }

    // False for what is no single value.
    template <class T>
    static bool WriteValue(PFileNode& node, const T& value) {
        // The order matters: uint32_t is an integral type as well, and would lose its hexadecimal
        // form if the general branch came first.
        if constexpr (std::same_as<T, uint32_t>) {
            value < 0x10000 ? node.NewChild()->SetUInt(value) : node.NewChild()->SetHex32(value);
        } else if constexpr (std::integral<T>) {
            // A bool comes out as 0 or 1, and negative numbers keep their sign.
            node.NewChild()->SetInt64(static_cast<int64_t>(value));
        } else if constexpr (std::same_as<T, float>) {
            node.NewChild()->SetFloat(value);
        } else if constexpr (std::same_as<T, double>) {
            node.NewChild()->SetDouble(value);
        } else if constexpr (std::same_as<T, wpstring>) {
            node.NewChild()->SetWideString(value);
        } else if constexpr (std::same_as<T, StringInfo>) {
            node.NewChild()->SetWideString(value.ToString());  // as a player reads it
        } else if constexpr (std::same_as<T, InstanceID>) {
            node.NewChild()->SetHex64(static_cast<uint64_t>(value));
        } else if constexpr (std::same_as<T, ColorWord>) {
            node.NewChild()->SetHex32(value.ToARGB());
        } else if constexpr (std::same_as<T, Vector>) {
            (void)value.WriteToNode(node);
        } else if constexpr (std::same_as<T, Position>) {
            node.NewChild()->SetWideString(value.ToString());
        } else if constexpr (std::same_as<T, PString>) {
            node.NewChild()->SetString(value);
        } else {
            return false;
        }
        return true;
    }
};
