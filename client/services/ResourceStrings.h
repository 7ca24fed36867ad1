#pragma once

// The client's own messages by number, from the library textbank, and the boxes that show them.

#include <cstdint>

#include "core/PString.h"
#include "platform/win/MessageBox.h"

// A text that says what is missing when the library or the string is.
wpstring LoadResourceString(uint16_t id);
// With %1, %2 and %3 replaced, one after the other.
wpstring FormatResourceString(uint16_t id, const wpstring& p1 = {}, const wpstring& p2 = {}, const wpstring& p3 = {});

enum class BoxKind : uint8_t { Error, Warning, Information };
enum class BoxButtons : uint8_t { Ok = 1, OkCancel = 2 };

platform::BoxAnswer ShowMessageBox(const wpstring& text, BoxKind kind = BoxKind::Error,
                                   BoxButtons buttons = BoxButtons::Ok);
// How many boxes there have been. Whoever is about to give up looks whether the user has been told why.
uint32_t CountMessageBoxes();
platform::BoxAnswer ShowErrorMessage(uint16_t id, const wpstring& p1 = {}, const wpstring& p2 = {},
                                     const wpstring& p3 = {}, BoxKind kind = BoxKind::Error,
                                     BoxButtons buttons = BoxButtons::Ok);
