#pragma once

// What the libraries do with texts beside PSString's own operations. Parts of a text are views into it.

#include <string_view>

#include "online/GrowArray.h"
#include "online/PSString.h"
#include "online/SmartBuffer.h"

namespace online {

using PSStringArray = GrowArray<PSString>;

// What follows the last "\" or "/" of a path, or the ":" of its drive, and what goes up to it.
std::string_view FileNamePart(std::string_view path);
std::u16string_view FileNamePart(std::u16string_view path);
std::string_view DirectoryPart(std::string_view path);
std::u16string_view DirectoryPart(std::u16string_view path);
// Cuts at the last dot of the file's name.
std::string_view StripExtension(std::string_view path);

// Appends the pieces between the separators, empty ones too.
void SplitAtChar(std::string_view text, char separator, PSStringArray& pieces);
// Appends the names of a buffer in which each ends with a zero. An empty one ends the list.
void SplitNulList(std::string_view buffer, PSStringArray& names);

PSString HexText(const SmartBuffer& bytes);  // in capitals
// Skips white space between pairs of digits and ends at anything else.
SmartBuffer HexToBuffer(std::string_view text);

PSString ExecutablePath();
PSString ExecutableFileName();

}  // namespace online
