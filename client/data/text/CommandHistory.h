#pragma once

// The lines that were typed last, the newest first, and a place among them from which the history keys go on. Without a
// place, the entry shows what is being typed.

#include <deque>

#include "core/PackObj.h"

class CommandHistory : public PackObj {
public:
    static constexpr size_t MostLines = 20;

    // A line that is here already comes to the front. False for an empty one.
    bool Add(const wpstring& line);
    // False when there is no such line: the entry then shows the typed text.
    bool Older(wpstring& line) { return Show(place + 1, line); }
    bool Newer(wpstring& line) { return Show(place - 1, line); }

    bool Serialize(PackCursor& cursor) override;

private:
    bool Show(int newPlace, wpstring& line);

    std::deque<wpstring> lines;
    int place = -1;
};
