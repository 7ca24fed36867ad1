#pragma once

#include "platform/CriticalSection.h"

using CriticalSection = platform::CriticalSection;
