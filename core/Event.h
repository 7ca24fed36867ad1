#pragma once

#include "platform/Thread.h"

using Event = platform::WaitEvent;
