#pragma once

// Paths and what lies behind them. Inside the program paths have forward slashes; when one is taken apart, "\\", "/"
// and ":" all separate.

#include "core/List.h"
#include "core/PString.h"
#include "platform/File.h"

enum class Slash : char { Forward = '/', Back = '\\' };

template <class Unit>
void PathNormalizeSlashes(BasicPString<Unit>& path, Slash slash = Slash::Forward);
// Normalizes too. An empty path stays empty.
template <class Unit>
void PathAddTrailingSeparator(BasicPString<Unit>& path, Slash slash = Slash::Forward);

// Up to and with the last separator; empty when there is none.
PString PathGetDirectory(const PString& path);
// Leaves the file name alone.
template <class Unit>
void PathStripDirectory(BasicPString<Unit>& path);
// Puts another folder in front of the file name.
void PathSetDirectory(PString& path, const PString& directory);

// From the last dot on, wherever it stands: a folder's dot counts when the file name has none.
PString PathGetExtension(const PString& path);
template <class Unit>
void PathRemoveExtension(BasicPString<Unit>& path);
// With or without its dot. An empty extension removes the old one.
void PathSetExtension(PString& path, const PString& extension);

// The running program's file.
PString GetModulePath();
// Empty when it cannot be told or has more than 1,023 characters.
PString GetCurrentDirectoryPath();
// The absolute form. False when it has more than 1,023 characters.
[[nodiscard]] bool FullPath(const PString& path, PString& out);

bool FileExists(const PString& path);
// Whether it is a file that this program may open so.
bool FileExists(const PString& path, platform::Access access);
// Makes every folder on the path that is missing.
[[nodiscard]] bool CreateDirectoryPath(const PString& path);
// Appends the paths of the entries in the pattern's folder whose names match its last part (see WildcardMatch), and,
// where asked, those of all folders there. `recurse` goes on in them, but never into a folder that it is already in:
// links may lead back.
void FindFiles(const PString& pattern, StringList& files, StringList* folders = nullptr, bool recurse = false);

// False when the variable is not set.
[[nodiscard]] bool GetEnvironmentString(const PString& name, PString& out);
// A file in the folder that a variable names.
[[nodiscard]] bool EnvPathJoin(const PString& variable, const PString& file, PString& out);
// The same for "VARIABLE/file".
[[nodiscard]] bool ExpandEnvPath(const PString& text, PString& out);
