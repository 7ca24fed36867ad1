#pragma once

// Texts that the interface says by itself.

#include "client/data/text/StringInfo.h"
#include "core/ids/StringTables.h"

// What somebody typed, or nothing.
inline StringInfo LiteralText(const wpstring& words = {}) {
    StringInfo text;
    text.SetLiteral(words, true);
    return text;
}

// A text of the interface's own table.
inline StringInfo InterfaceText(const char* token) {
    StringInfo text;
    text.Set(StringHash(token), string_table::Interface);
    return text;
}
