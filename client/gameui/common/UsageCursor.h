#pragma once

#include "client/ui/UIElement.h"

// While the player has something in hand that he can use on others, the mouse shows that over them: over the land, and
// over things in his windows. Their layout names the picture. He may take one thing in hand after the other.
inline void ShowUsageCursor(UIElement& element, bool isShown) {
    const UICursorImage cursor{element.GetDataIdProperty(UIName("usage_cursor")),
                               static_cast<uint32_t>(element.GetIntProperty(UIName("usage_cursor_x"))),
                               static_cast<uint32_t>(element.GetIntProperty(UIName("usage_cursor_y")))};
    if (!cursor.image || isShown == (element.GetCursor() == cursor)) return;
    if (!isShown) return element.RestoreCursor();
    element.SaveCursor();
    element.SetCursor(cursor);
}
