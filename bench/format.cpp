// Texts as the client formats them by the thousand, beside the C library's snprintf.

#include "platform/Format.h"

#include <cstdio>

#include "bench/Bench.h"

namespace {

constexpr int Texts = 200000;

// The loop counter is passed before the given arguments, so each format must begin with a
// conversion for an int. It also makes the text differ from turn to turn.
template <class... Arguments>
void Compare(const char* name, const char* format, Arguments... arguments) {
    char text[256];
    bench::Compare(
        name,
        [&] {
            for (int i = 0; i < Texts; i++) {
                // The list is built anew for each text, since snprintf also receives its arguments
                // at each call.
                const platform::FormatArgument list[] = {i, arguments...};
                platform::FormatTo(text, sizeof(text), format, list);
                bench::Keep(text);
            }
        },
        [&] {
            for (int i = 0; i < Texts; i++) {
                std::snprintf(text, sizeof(text), format, i, arguments...);
                bench::Keep(text);
            }
        });
}

}  // namespace

int main() {
    Compare("a number", "%d");
    Compare("a number and a name", "%d %s", "Tovar");
    // The first conversion prints the counter, the second the id.
    Compare("an id", "%08X: 0x%08x", 0x4000001du);
    Compare("a sentence", "%d of %d enemies of %s remain near %s.", 12, "the northern march", "Orvelle");
    Compare("a place", "%u [%.2f %.2f %.2f]", 123.456, -98.7, 0.25);
    Compare("a stored number", "%d %.8g", 1.0 / 3);
}
