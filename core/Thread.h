#pragma once

#include "platform/Thread.h"

using Thread = platform::Thread;
