// Calls a function of a library by its name: runlibrary LIBRARY,FUNCTION TEXT

#include <cstdio>
#include <string>

#include "platform/Process.h"

int main(int count, char** arguments) {
    const std::string names = count > 1 ? arguments[1] : "";
    // The last comma divides, so a library's path may hold commas itself: "a,b.so,Run" calls Run
    // in "a,b.so".
    const size_t comma = names.rfind(',');
    if (comma == names.npos) {
        std::fputs("runlibrary LIBRARY,FUNCTION TEXT\n", stderr);
        return 2;
    }
    const platform::Library library(names.substr(0, comma));
    // The function's answer becomes the exit code. TEXT must be a single argument, since later
    // ones are not passed on.
    if (const auto function = library.Find<int(const char* text)>(names.substr(comma + 1).c_str()))
        return function(count > 2 ? arguments[2] : "");
    std::fprintf(stderr, "There is no %s\n", names.c_str());
    return 1;
}
