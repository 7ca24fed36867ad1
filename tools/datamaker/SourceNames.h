#pragma once

// The ids of sources and of their parts, by name: names.txt, beside the folders of sources.
//
//     23a41c07 actions.emp
//     4003f1d2 oak.tree/bark
//
// A name keeps its id. What follows from that:
//
//  - The file belongs to the sources. The lines of those that are gone stay, so that their ids are not given again.
//  - People add names side by side, each in his own copy of the sources. So the number of a new id follows from the
//    name, and lines stand in the order of the ids: two people hardly ever meet on an id or on neighbouring lines. Two
//    names that have met on an id are told when the file is read.
//  - One maker works at a time: it holds the file from Open until it is gone.

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "platform/FileUpdate.h"

class SourceNames {
public:
    // Waits for other makers. False, after telling it, when the file makes no sense.
    [[nodiscard]] bool Open(const std::string& file);

    const std::string& Path() const { return path; }

    // The id of a name that is in use; 0 when it is not.
    uint32_t Find(std::string_view name) const;
    // Empty when no name has the id.
    std::string NameOf(uint32_t id) const;

    // These bring a name into use. This one gives an id of the type to a name that has none; 0 when the type has no
    // more.
    uint32_t Use(const std::string& name, uint32_t type);
    // With an id that was chosen by hand. False when another name has it.
    [[nodiscard]] bool UseAs(const std::string& name, uint32_t id);

    template <class Visitor>
    void ForEachInUse(Visitor&& visit) const {
        for (const auto& [id, name] : names) {
            if (Find(name)) visit(id, name);
        }
    }

    // Writes the file when there are new names.
    [[nodiscard]] bool Save();

private:
    struct NoCaseLess {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const;
    };
    struct Entry {
        uint32_t id;
        bool isInUse;
    };

    bool Add(const std::string& name, uint32_t id, bool isInUse);

    std::string path;
    std::optional<platform::Descriptor> lock;
    std::map<std::string, Entry, NoCaseLess> ids;
    std::map<uint32_t, std::string> names;
    bool isChanged = false;
};
