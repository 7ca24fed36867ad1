#pragma once

// Runs something on a thread of its own and waits for it: on this one when there is none to be had. Its windows then
// live apart from the caller's, which stand still.

#include <functional>

void RunOnDialogThread(const std::function<void()>& body);
