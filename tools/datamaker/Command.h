#pragma once

// What the data maker can be asked to do. One such object for each command, in the file that does its work; a command
// that needs a library of its own lies beside the kinds of sources, in kinds/LIBRARY.

#include <cstddef>
#include <string>
#include <vector>

#include "client/data/names/DIDNameService.h"

using Arguments = std::vector<std::string>;

struct Command {
    // Answers false after telling what went wrong.
    using Run = bool (*)(const Arguments& arguments);

    // Where `usage` ends in "..." there may be more arguments than `count`.
    Command(const char* commandName, const char* usage, const char* whatItDoes, size_t count, Run work)
        : name(commandName), arguments(usage), purpose(whatItDoes), least(count), run(work) {
        All().push_back(this);
    }

    bool Accepts(size_t count) const {
        return count == least || (count > least && std::string(arguments).ends_with("..."));
    }
    static std::vector<const Command*>& All() {
        static std::vector<const Command*> commands;
        return commands;
    }

    const char* const name;
    const char* const arguments;
    const char* const purpose;
    const size_t least;
    const Run run;
};

// The names that lie beside a data file, for people: they say "actions.emp", or its id "23000010".
class ObjectNames {
public:
    // Without such a file there are no names.
    explicit ObjectNames(const std::string& dataFile);
    // 0 when there is no such object.
    DataID Find(const std::string& object) const;

private:
    DIDNameService names;
};
