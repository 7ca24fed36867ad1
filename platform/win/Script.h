#pragma once

// Plays a user: a text of steps that run one by one while the program waits for messages.
//
//   wait 107                  until a window or control of that id can be seen; wait "Login" for a window of that title
//   click 1019                the left button on a control; click 120 45 on a point of the active window
//   double 1019, press 1019, release 1019, move 1019
//   menu 1019                 the right button
//   type 1008 "ann"           clicks a control and types; type "ann" types where the focus is
//   key Alt+N                 presses and releases keys; names as in Keys.h, letters and digits
//   hold W, drop W            presses keys, and releases them
//   wheel -2                  turns the wheel at the mouse
//   pick 1010 "Ash"           selects an item of a drop-down list by keyboard
//   close, minimize, restore  the buttons of the active window; restore also its place in the task bar
//   drag 40 -30               moves the window by its title, that far
//   leave, return             to another program, and back to this one
//   lose                      the graphics device, as when another program takes the display
//   pause 200                 that many milliseconds
//   await server.log "ann"    for a minute, until another program has written that into its file; the next time, until it
//                             has written it again
//   expect 1008 "ann"         the text of a control; a difference is told, and ends the program with 1
//   shot worlds.png           the screen as a picture
//   follow steps.txt          goes on with what is written into that file from then on, line by line, so that somebody can
//                             play while he looks at the pictures; what cannot be done is told, and left out
//   quit                      ends the program with 0
//
// "#" begins a comment; ";" parts two steps on a line. Ids are looked for in the active window first. A step that
// cannot be done within ten seconds, where it says nothing else, ends the program with 1, so that no run hangs.

#include <functional>
#include <string>
#include <string_view>

namespace platform {

// Takes the place of a running script. False, with a line on the error output, when a step is unknown.
[[nodiscard]] bool StartScript(std::string_view text);
bool IsScriptRunning();

// The graphics device tells how it is lost; null when there is none any more.
void SetScriptLoss(std::function<void()> lose);

}  // namespace platform
