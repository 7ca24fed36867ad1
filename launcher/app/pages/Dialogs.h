#pragma once

// The launcher's window and pages, as dialog templates, and the ids of what is in them.

#include "platform/win/Resources.h"

namespace launcher {

namespace main_window {
constexpr int32_t Dialog = 101, Quit = 1000, Support = 1001, Phase = 1006, News = 1016, Next = 1017;
}
namespace patch_page {
constexpr int32_t Dialog = 106, TimeLeft = 172, Downloaded = 1014, Status = 1015, Bar = 1028, Group = 1030;
}
namespace login_page {
constexpr int32_t Dialog = 107, Forgot = 1000, Maintain = 1001, UserName = 1008, Password = 1009, NewPlayer = 1018,
                  Next = 1019, DataCenters = 1038, Continents = 1039, Status = 1041;
}
namespace select_page {
constexpr int32_t Dialog = 108, Hint = 1001, Worlds = 1010, Characters = 1011, Shortcut = 1019, Tabs = 1022;
}
namespace licence_page {
constexpr int32_t Dialog = 110, Text = 1009, Accept = 1020;
}

void AddDialogs(platform::Resources& resources);

}  // namespace launcher
