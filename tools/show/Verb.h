#pragma once

// What the program can show. A verb is a file of its own, in the folder of the library that it shows something of:
//
//     static int Show(Verb::Arguments arguments) { ... }
//     static const Verb colours("colours", "FILE: the colours of a picture", Show);

#include <span>

class Verb {
public:
    using Arguments = std::span<char* const>;  // those behind the verb

    // `run` answers the program's exit code; Misused shows the usage.
    Verb(const char* verbName, const char* verbUsage, int (*verbRun)(Arguments arguments))
        : name(verbName), usage(verbUsage), run(verbRun), next(first) {
        first = this;
    }
    static constexpr int Misused = 2;

    const char* const name;
    const char* const usage;
    int (*const run)(Arguments arguments);
    const Verb* const next;

    static inline const Verb* first = nullptr;
};
