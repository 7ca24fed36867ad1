#pragma once

// What scripts do with texts: the native functions of both string types, and those of the class StringFunctions.

#include <span>

#include "client/script/NativeCall.h"

std::span<const NativeEntry> StringNatives();
