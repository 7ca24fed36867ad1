/*
 * Keeps typed lines in a deque without repeats and walks them by an index, where -1 means the text
 * being typed.
 */
#include "client/data/text/CommandHistory.h"

#include <algorithm>

#include "core/PackFields.h"

bool CommandHistory::Add(const wpstring& line) {
    if (line.IsEmpty()) return false;
    place = -1;
    std::erase(lines, line);
    lines.push_front(line);
    if (lines.size() > MostLines) lines.pop_back();
    return true;
}

bool CommandHistory::Show(int newPlace, wpstring& line) {
    // With three lines, asking for place 3 gives 2 again, so the walk stops at the oldest; without
    // lines both bounds are -1.
    place = std::clamp(newPlace, -1, std::max(static_cast<int>(lines.size()) - 1, -1));
    if (place < 0) return false;
    line = lines[static_cast<size_t>(place)];
    return true;
}

bool CommandHistory::Serialize(PackCursor& cursor) {
    if (!PackFields(cursor, lines)) return false;
    if (cursor.IsUnPacking()) place = -1;
    lines.resize(std::min(lines.size(), MostLines));
    return true;
}
