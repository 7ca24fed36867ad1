// place TEXT...: what a place is called in each of the world's ways of saying it.
//
//     place "49.8S, 0.4E" "17 9" "0x02010001 [1.5 2 -3] 90"
//
// The world is one of the default landscape, as large as worlds can be.

#include <cstdio>

#include "core/math/Position.h"

namespace {

void Print(const char* name, const wpstring& text) {
    std::printf("  %-9s %s\n", name, text.ToNarrow().Text());
}

bool Show(const PString& text) {
    const wpstring wide = text.ToWide();
    Position place;
    if (!place.FromString(wide) && !place.FromMapText(wide) && !place.FromGlobalXYText(wide)) {
        std::fprintf(stderr, "place: \"%s\" is no place in the world\n", text.Text());
        return false;
    }
    std::printf("%s\n", text.Text());
    Print("position", place.ToString());
    Print("map", place.ToMapText());
    Print("cell", place.ToGlobalXYText());
    return true;
}

}  // namespace

int main(int count, char** texts) {
    (void)LandDefs::SetMeasures({});
    (void)LandDefs::SetWorldSize(LandDefs::MaxBlocksPerSide, LandDefs::MaxBlocksPerSide);
    if (count < 2) {
        std::fprintf(stderr, "usage: place TEXT...\n");
        return 2;
    }
    bool allFound = true;
    for (int i = 1; i < count; i++)
        allFound &= Show(texts[i]);
    return allFound ? 0 : 1;
}
