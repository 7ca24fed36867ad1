#pragma once

// The window layer's side of scripts; see Script.h for what they can say.

#include "platform/win/Script.h"

namespace platform {

class WindowThread;

// Called when a thread has nothing to do. True when a step was played, so that there may be messages now.
bool PlayScriptStep(WindowThread& thread);

}  // namespace platform
