/*
 * Matches a press to the release before it by action, time and distance, and keeps a bit for each
 * second click still held, so that its release is answered with true as well.
 */
#include "client/input/DoubleClicks.h"

#include <cstdlib>
#include <utility>

bool DoubleClicks::OnPress(uint32_t action, uint32_t time, platform::Point cursor) {
    const platform::DisplayMetrics& metrics = platform::GetDisplayMetrics();
    const platform::Point way = cursor - std::exchange(lastPoint, cursor);
    const bool isNear =
        std::abs(way.x) <= metrics.doubleClick.width / 2 && std::abs(way.y) <= metrics.doubleClick.height / 2;
    // The unsigned difference holds when the clock wraps: 5 - 0xFFFFFFFB is 10.
    const bool isSecond = isNear && action == lastAction && time - lastTime <= metrics.doubleClickTime;
    if (isSecond) heldSecondClicks |= BitOf(action);
    return isSecond;
}

bool DoubleClicks::OnRelease(uint32_t action, uint32_t time, platform::Point cursor) {
    lastPoint = cursor;
    if (heldSecondClicks & BitOf(action)) {
        heldSecondClicks &= ~BitOf(action);
        return true;
    }
    lastAction = action;
    lastTime = time;
    return false;
}
