// Shows data, and lets things be tried alone: show VERB ARGUMENTS

#include <cstdio>
#include <cstring>

#include "tools/show/Verb.h"

// Walks the linked list of verbs to the one that is named, hands it the words behind its name, and
// returns its result as the exit code. Without a match, the usage of each verb is printed.
int main(int count, char** arguments) {
    const char* const wanted = count > 1 ? arguments[1] : "";
    for (const Verb* verb = Verb::first; verb; verb = verb->next) {
        if (std::strcmp(verb->name, wanted) != 0) continue;
        const int result = verb->run({arguments + 2, arguments + count});
        if (result == Verb::Misused) std::fprintf(stderr, "show %s %s\n", verb->name, verb->usage);
        return result;
    }
    for (const Verb* verb = Verb::first; verb; verb = verb->next)
        std::fprintf(stderr, "show %s %s\n", verb->name, verb->usage);
    return Verb::Misused;
}
