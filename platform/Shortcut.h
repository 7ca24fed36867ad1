#pragma once

// Icons on the user's desktop that start a program.

#include <string>
#include <vector>

namespace platform {

std::string DesktopFolder();  // made when missing; empty when there is no home

struct Shortcut {
    std::string name;     // shown under the icon
    std::string program;  // its file
    std::vector<std::string> arguments;
    std::string icon{};  // a picture file
};

// Replaces the one of the same name.
[[nodiscard]] bool CreateShortcut(const Shortcut& shortcut);

}  // namespace platform
